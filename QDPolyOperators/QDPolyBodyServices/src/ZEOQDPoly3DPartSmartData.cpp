/*
 * Numbers the lumps, volumes, shells and faces of the input bodies, and finds shells again from
 * their faces. ComputeSmartData walks the bodies once, from lump to volume to shell to face, and
 * fills one table for each kind, in which the entries refer to their holders by index. Indices
 * begin at 1, and 0 means none. The lookups only read these tables and don't start the walk, so it
 * has to run before them.
 */
#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Returns the entry with this index, or null.
template <class T>
const T* Find(const std::vector<T>& entries, int index) {
  return index >= 1 && index <= std::ssize(entries) ? &entries[index - 1] : nullptr;
}

// Returns the object if it has the expected size, and gets the index of its holder.
template <class T>
T* Answer(T* object, int size, int expectedSize, int holder, int* holderOut) {
  // An expected size below 1 accepts any size. On a mismatch, the holder keeps the 0 that the
  // callers have set before.
  if (expectedSize >= 1 && size != expectedSize) return nullptr;
  if (holderOut) *holderOut = holder;
  return object;
}

}  // namespace

void ZEOQDPoly3DPartSmartData::ComputeSmartData() {
  if (_IsComputed) return;
  _IsComputed = true;
  for (int body = 1; body <= _Bodies->Size(); ++body) {
    const ZEOBody* input = (*_Bodies)[body];
    for (int k = 1; input && k <= input->GetNbDomains(); ++k) {
      ZEODomain* domain = input->GetDomain(k);
      if (auto* shell = ZEOKVXCast<ZEOShell>(domain)) AddShell(*shell, 0, FreeShell);
      if (auto* lump = ZEOKVXCast<ZEOLump>(domain)) AddLump(*lump, body);
    }
  }
}

void ZEOQDPoly3DPartSmartData::AddLump(ZEOLump& lump, int body) {
  _Lumps.push_back({&lump, body});
  const int lumpIndex = static_cast<int>(_Lumps.size());
  for (ZEOCell* cell : lump.GetOrientedCells()) {
    auto* volume = ZEOKVXCast<ZEOVolume>(cell);
    _Volumes.push_back({volume, lumpIndex});
    const int volumeIndex = static_cast<int>(_Volumes.size());
    for (const auto& [domain, side] : volume->GetLocatedDomains()) {
      if (auto* shell = ZEOKVXCast<ZEOShell>(domain)) AddShell(*shell, volumeIndex, side);
    }
  }
}

void ZEOQDPoly3DPartSmartData::AddShell(ZEOShell& shell, int volume, short side) {
  _Shells.push_back({&shell, volume, side});
  const int shellIndex = static_cast<int>(_Shells.size());
  for (const auto& [face, orientation] : shell.GetOrientedCells()) {
    // Insert returns S_OK only for a face that isn't in the map yet, so the map and the table grow
    // together. With 4 faces known, a new one gets index 5 and the entry at position 4.
    if (_IndexOfFace.Insert(face, static_cast<int>(_Faces.size()) + 1) == S_OK) _Faces.push_back({});
    Face& entry = _Faces[_IndexOfFace.Get(face) - 1];
    // Each orientation of a face has its own slot. A face between two volumes, used with 1 by
    // shell 2 and with -1 by shell 5, gets 2 and 5. A shell inside a volume has that volume on
    // both sides of its faces, so it takes both slots.
    if (orientation == 1 || side == ZEOLocationInside) entry.shells[0] = shellIndex;
    if (orientation == -1 || side == ZEOLocationInside) entry.shells[1] = shellIndex;
  }
}

const ZEOQDPoly3DPartSmartData::Face* ZEOQDPoly3DPartSmartData::FindFace(const ZEOCell& face) const {
  return Find(_Faces, _IndexOfFace.Get(&face));
}

ZEOLump* ZEOQDPoly3DPartSmartData::GetInputLump(int lump, int nbVolumes, int* body) const {
  if (body) *body = 0;
  const Lump* found = Find(_Lumps, lump);
  return found ? Answer(found->lump, found->lump->GetNbCells(), nbVolumes, found->body, body) : nullptr;
}

ZEOVolume* ZEOQDPoly3DPartSmartData::GetInputVolume(int volume, int nbDomains, int* lump) const {
  if (lump) *lump = 0;
  const Volume* found = Find(_Volumes, volume);
  return found ? Answer(found->volume, found->volume->GetNbDomains(), nbDomains, found->lump, lump) : nullptr;
}

ZEOShell* ZEOQDPoly3DPartSmartData::GetInputShell(int shell, int nbFaces, short side, int* volume) const {
  if (volume) *volume = 0;
  const Shell* found = Find(_Shells, shell);
  if (!found || (side != AnyShell && side != found->side)) return nullptr;
  return Answer(found->shell, found->shell->GetNbCells(), nbFaces, found->volume, volume);
}

ZEOShell* ZEOQDPoly3DPartSmartData::RetrieveInputShellFromSpec(const ZEOListPtrZEOFace& faces,
                                                               const ZEORawCollint& orientations, short side,
                                                               int* volume) const {
  if (volume) *volume = 0;
  CommonIndex shell;
  for (int rank = 1; rank <= faces.Size(); ++rank) {
    const Face* face = faces[rank] ? FindFace(*faces[rank]) : nullptr;
    if (!face) return nullptr;
    shell.Add(face->GetShell(orientations.Get(rank)));
  }
  // The size check makes the match exact: three faces of a shell with six give null, though they
  // share that shell.
  return GetInputShell(shell.Get(), faces.Size(), side, volume);
}

void ZEOQDPoly3DPartSmartData::RetrieveShellsContainingSetOfFaces(const ZEOShell& shell, int& same,
                                                                  int& opposite) const {
  same = opposite = 0;
  CommonIndex withSame, withOpposite;
  for (const auto& [cell, orientation] : shell.GetOrientedCells()) {
    const Face* face = FindFace(*cell);
    if (!face) return;
    withSame.Add(face->GetShell(orientation));
    withOpposite.Add(face->GetShell(-orientation));
    // Stops once no shell has all faces so far in either sense. The sizes aren't compared, so a
    // shell that is found may have more faces.
    if (withSame.Get() == 0 && withOpposite.Get() == 0) return;
  }
  same = withSame.Get();
  opposite = withOpposite.Get();
}
