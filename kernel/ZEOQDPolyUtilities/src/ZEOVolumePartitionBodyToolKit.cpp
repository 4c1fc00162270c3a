/*
 * Records which volumes lie on the two sides of a body's faces, and uses this to answer queries
 * and build new bodies. The constructor numbers the volumes lump by lump and fills the table of
 * sides. Queries walk the shells of a volume again and look up what lies behind a face; a face
 * with an empty side belongs to the skin. As shells are read anew but sides aren't, the topology
 * of the body must not change between construction and the last query.
 */
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOTopologicalObjects/ZEOCellGraph.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

// Calls visit(face, orientation, location) for the faces of all shells.
template <class Visit>
void ForEachFace(const ZEOVolume& volume, Visit&& visit) {
  for (const ZEOLocatedDomain& part : volume.GetLocatedDomains()) {
    const ZEOShell* shell = ZEOKVXCast<ZEOShell>(part.domain);
    if (!shell) continue;
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) visit(*face, orientation, part.location);
  }
}

}  // namespace

ZEOVolumePartitionBodyToolKit::ZEOVolumePartitionBodyToolKit(ZEOBody& body, ZEOSoftwareConfiguration* configuration)
    : _Body(body), _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {
  for (ZEODomain* domain : body.GetDomains()) {
    auto* lump = ZEOKVXCast<ZEOLump>(domain);
    if (!lump) continue;
    for (ZEOVolume* volume : lump->GetOrientedCells<ZEOVolume>()) {
      // Volumes of one lump get consecutive numbers, on which CreateBodyFromVolumes relies.
      // Numbers start at 1, because the lookups read 0 as "not in the table".
      _Volumes.push_back({volume, lump});
      _NumberOfVolume.Insert(volume, static_cast<int>(_Volumes.size()));
      AddFaces(*volume);
    }
  }
}

void ZEOVolumePartitionBodyToolKit::AddFaces(ZEOVolume& volume) {
  ForEachFace(volume, [&](ZEOFace& face, short orientation, short location) {
    AddSide(face, orientation, volume);
    // A face inside the volume has this volume on both sides. Without the second call, its other
    // slot would stay empty and the face would count as skin.
    if (location == ZEOLocationInside) AddSide(face, static_cast<short>(-orientation), volume);
  });
}

void ZEOVolumePartitionBodyToolKit::AddSide(ZEOFace& face, short orientation, ZEOVolume& volume) {
  if (_NumberOfFace.Insert(&face, static_cast<int>(_Faces.size()) + 1) == S_OK) _Faces.push_back({&face, {}});
  FaceSides& sides = _Faces[_NumberOfFace.Get(&face) - 1];
  // Oriented normals in a shell point into the volume.
  short onSurface = 1;
  face.GetGeometry(&onSurface);
  // Slot 0 is the side into which the surface normal points. With orientation -1 in the shell and
  // -1 on the surface, the product is 1, so both normals agree and the volume goes to slot 0; with
  // -1 and 1, it goes to slot 1.
  sides.volumes[orientation * onSurface > 0 ? 0 : 1] = &volume;
}

const ZEOVolumePartitionBodyToolKit::FaceSides* ZEOVolumePartitionBodyToolKit::FindSides(const ZEOCell& face) const {
  const int number = _NumberOfFace.Get(&face);
  return number ? &_Faces[number - 1] : nullptr;
}

void ZEOVolumePartitionBodyToolKit::GetVolumesOfFace(const ZEOFace& face, ZEOVolume*& first, ZEOVolume*& second) const {
  const FaceSides* sides = FindSides(face);
  first = sides ? sides->volumes[0] : nullptr;
  second = sides ? sides->volumes[1] : nullptr;
}

// Returns null for skin faces and unknown faces, and the volume itself for a face inside it. The
// volume must be on one side of the face, since the result is slot 0 whenever slot 0 isn't this
// volume.
ZEOVolume* ZEOVolumePartitionBodyToolKit::GetOtherVolume(const ZEOCell& face, const ZEOVolume& volume) const {
  const FaceSides* sides = FindSides(face);
  if (!sides) return nullptr;
  return sides->volumes[0] == &volume ? sides->volumes[1] : sides->volumes[0];
}

// Accepts a volume or a face. A face is replaced by the volume in slot 0, or in slot 1 if slot 0
// is empty, so slot 0 decides for a face between two lumps.
ZEOLump* ZEOVolumePartitionBodyToolKit::GetLump(const ZEOCell& cell) const {
  const ZEOCell* volume = &cell;
  if (const FaceSides* sides = FindSides(cell)) volume = sides->volumes[0] ? sides->volumes[0] : sides->volumes[1];
  const int number = _NumberOfVolume.Get(volume);
  return number ? _Volumes[number - 1].lump : nullptr;
}

// The lists run in parallel: each neighbour lies behind the face at the same position. A neighbour
// that shares three faces with the volume is listed three times.
void ZEOVolumePartitionBodyToolKit::GetNeighbours(const ZEOVolume& volume, ZEOListPtrZEOVolume& neighbours,
                                                  ZEOListPtrZEOFace& faces) const {
  neighbours.RemoveAll();
  faces.RemoveAll();
  ForEachFace(volume, [&](ZEOFace& face, short, short) {
    ZEOVolume* other = GetOtherVolume(face, volume);
    if (!other || other == &volume) return;
    neighbours.Append(other);
    faces.Append(&face);
  });
}

void ZEOVolumePartitionBodyToolKit::GetFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces,
                                                     ZEORawCollint* locations) const {
  faces.RemoveAll();
  if (locations) locations->RemoveAll();
  ForEachFace(volume, [&](ZEOFace& face, short, short location) {
    faces.Append(&face);
    if (locations) locations->Append(location);
  });
}

void ZEOVolumePartitionBodyToolKit::GetSkinFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces) const {
  faces.RemoveAll();
  ForEachFace(volume, [&](ZEOFace& face, short, short) {
    if (!GetOtherVolume(face, volume)) faces.Append(&face);
  });
}

void ZEOVolumePartitionBodyToolKit::GetSkinFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& orientations) const {
  faces.RemoveAll();
  orientations.RemoveAll();
  for (const LumpVolume& entry : _Volumes) AppendSkin(*entry.volume, faces, orientations);
}

// Doesn't clear the lists, so that callers can collect the skin of several volumes. The
// orientations are those in the shells.
void ZEOVolumePartitionBodyToolKit::AppendSkin(const ZEOVolume& volume, ZEOListPtrZEOFace& faces,
                                               ZEORawCollint& orientations) const {
  ForEachFace(volume, [&](ZEOFace& face, short orientation, short) {
    if (GetOtherVolume(face, volume)) return;
    faces.Append(&face);
    orientations.Append(orientation);
  });
}

void ZEOVolumePartitionBodyToolKit::GetInternalFaces(ZEOListPtrZEOFace& faces, ZEOListPtrZEOVolume* first,
                                                     ZEOListPtrZEOVolume* second) const {
  faces.RemoveAll();
  if (first) first->RemoveAll();
  if (second) second->RemoveAll();
  // Going through the table lists each face once. A face inside a single volume is included, with
  // that volume on both sides.
  for (const FaceSides& sides : _Faces) {
    if (!sides.volumes[0] || !sides.volumes[1]) continue;
    faces.Append(sides.face);
    if (first) first->Append(sides.volumes[0]);
    if (second) second->Append(sides.volumes[1]);
  }
}

// Proposes one part per connected group of a lump: if A and B are connected and C is apart, the
// parts are {A, B} with a boundary and {C} without one. If one boundary can't be built, the result
// is 0 and both lists are empty.
unsigned char ZEOVolumePartitionBodyToolKit::GetMergeProposal(std::vector<MergeableVolumes>& parts,
                                                              ZEOListPtrZEOFace& removedFaces) const {
  parts.clear();
  GetInternalFaces(removedFaces);
  for (const ZEODomain* lump : _Body.GetDomains(3)) {
    ZEOCellGraph graph;
    for (ZEOCell* volume : lump->GetOrientedCells()) graph.AddCell(*volume);
    for (const std::vector<int>& group : graph.GetConnectedGroups()) {
      MergeableVolumes& part = parts.emplace_back();
      for (const int volume : group) part.volumes.Append(&graph.GetCell(volume));
      part.boundary = group.size() > 1 ? CreateBoundary(part.volumes) : nullptr;
      if (group.size() == 1 || part.boundary) continue;
      // Earlier lumps have their boundaries in `parts` too, so they are all removed here, before
      // clearing the list loses the pointers.
      for (const MergeableVolumes& built : parts) _Body.GetContainer()->Remove(built.boundary, 1);
      parts.clear();
      removedFaces.RemoveAll();
      return 0;
    }
  }
  return 1;
}

// Returns null if a shell isn't closed.
ZEOBody* ZEOVolumePartitionBodyToolKit::CreateBoundary(const ZEOListPtrZEOCell& volumes) const {
  ZEOListPtrZEOFace faces;
  ZEORawCollint orientations;
  for (const ZEOCell* volume : volumes) AppendSkin(*ZEOKVXCast<ZEOVolume>(volume), faces, orientations);
  ZEOBody* boundary = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body);
  // Volumes without any skin face give no shell that could fail the test below, so they must be
  // ruled out here.
  bool closes = faces.Size() > 0;
  for (ZEOShell* shell : ZEOQDPolyDomainTools::CreateShells(ZEOListPtrZEOCell(faces), orientations)) {
    boundary->AddDomain(*shell);
    if (!shell->IsClosed()) closes = false;
  }
  if (closes) return boundary;
  _Body.GetContainer()->Remove(boundary, 1);
  return nullptr;
}

ZEOBody* ZEOVolumePartitionBodyToolKit::CreateBodyFromVolumes(const ZEOListPtrZEOCell& volumes, unsigned char remove,
                                                              ZEOListPtrZEOFace* lostFaces) const {
  ZEOSetOfPtr listed;
  for (const ZEOCell* volume : volumes) listed.Insert(volume);
  std::vector<LumpVolume> kept;
  for (const LumpVolume& entry : _Volumes) {
    // With `remove` 0, the listed volumes are kept; otherwise, the others are. Listed volumes that
    // aren't in the table have no effect.
    if (listed.Contains(entry.volume) != (remove != 0)) kept.push_back(entry);
  }
  // Must come before the return for an empty result, so that the caller gets the lost faces even
  // if no volume is left.
  if (lostFaces) GetLostFaces(kept, *lostFaces);
  if (kept.empty()) return nullptr;

  ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body);
  // The volumes of a lump form one run in `kept`. If two of the three volumes of lump A and the
  // only one of B are kept, the runs are 0 to 2 and 2 to 3: A is rebuilt, B is reused as it is.
  for (std::size_t first = 0, end = 0; first < kept.size(); first = end) {
    ZEOLump* lump = kept[first].lump;
    while (end < kept.size() && kept[end].lump == lump) ++end;
    if (static_cast<int>(end - first) == lump->GetNbCells()) {
      body->AddDomain(*lump);
      continue;
    }
    // Without the dropped volumes, the rest of the lump may fall apart, so each connected group
    // gets a lump of its own.
    ZEOCellGraph graph;
    for (std::size_t k = first; k < end; ++k) graph.AddCell(*kept[k].volume);
    for (const std::vector<int>& group : graph.GetConnectedGroups()) {
      ZEOLump* piece = _Body.GetContainer()->CreateLump();
      for (const int volume : group) piece->AddCell(graph.GetCell(volume), 1);
      body->AddDomain(*piece);
    }
  }
  return body;
}

// A face between a kept and a dropped volume isn't lost, as the shell of the kept one still
// contains it.
void ZEOVolumePartitionBodyToolKit::GetLostFaces(const std::vector<LumpVolume>& kept, ZEOListPtrZEOFace& faces) const {
  ZEOSetOfPtr keptFaces;
  for (const LumpVolume& entry : kept) {
    ForEachFace(*entry.volume, [&](const ZEOFace& face, short, short) { keptFaces.Insert(&face); });
  }
  faces.RemoveAll();
  for (ZEOCell* face : _Body.GetCells(2)) {
    if (!keptFaces.Contains(face)) faces.Append(ZEOKVXCast<ZEOFace>(face));
  }
}

ZEOVolumePartitionBodyToolKit* ZEOCreateVolumePartitionBodyToolKit(ZEOBody* body,
                                                                   ZEOSoftwareConfiguration* configuration) {
  if (!body || body->GetDimension() != 3) return nullptr;
  return new ZEOVolumePartitionBodyToolKit(*body, configuration);
}
