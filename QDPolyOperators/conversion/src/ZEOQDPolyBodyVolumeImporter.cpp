/*
 * Turns the faces already made for a polyhedral volume into a ZEOVolume. ComputeVolume sorts the
 * cells of the orbits into bounding faces, inner edges and inner vertices. BuildVolume groups the
 * faces into shells, one side after the other, and puts them into a new volume or takes over an
 * equal one that the smart data finds. Both kinds collect in _Volumes, and _InputLumps also
 * remembers the lumps of those taken over. CreateLumps reads these two members, so it has to
 * follow the ComputeVolume calls whose results the body should get.
 */
#include "ZEOQDPolyBodyVolumeImporter.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

namespace {

// Only used for messages. Whatever is neither outer nor void prints as FULL, which here means a
// wall inside the matter.
const char* GetName(short side) {
  return side == ZEOLocationOuter ? "OUTER" : side == ZEOLocationVoid ? "INNER" : "FULL";
}

const char* GetDeclaration(short side) {
  if (side == ZEOLocationInside) return " with unexpected Location Qualifier";
  return side == ZEOLocationOuter ? " declared as OUTER" : " declared as INNER";
}

// Returns on which sides of the faces in an orbit the volume lies.
short GetSide(const ZEOPolyCellOrbit& orbit) {
  // Location 3 gives inside and 2 gives void. Any other location counts as outer, so an unexpected
  // value isn't noticed here.
  return orbit.GetLocation() == 3 ? ZEOLocationInside : orbit.GetLocation() == 2 ? ZEOLocationVoid : ZEOLocationOuter;
}

// The cast is unchecked, so only domains made from faces may be passed.
bool IsOpen(const ZEODomain* shell) { return !static_cast<const ZEOShell*>(shell)->IsClosed(); }

ZEOKVXOutput& operator<<(ZEOKVXOutput& out, const ZEOTopology& topology) {
  return out << topology.GetTypeName() << "#" << topology.GetTag();
}

// Writes the end of an error line.
ZEOKVXOutput& operator<<(ZEOKVXOutput& out, const ZEOPolyVolume& polyVolume) {
  return out << " for PolyVolume(Tag=" << polyVolume.GetCellTag() << ")\n";
}

// Leaves the line unfinished. The caller has to end it, either with "\n" or by writing the
// polyhedral volume last.
ZEOKVXOutput& WriteError(const char* step) {
  return ZEOKVXOutput::GetOut() << "\n ERROR in ZEOQDPolyBodyVolumeImporter::" << step << " - ";
}

}  // namespace

ZEOQDPolyBodyVolumeImporter::ZEOQDPolyBodyVolumeImporter(ZEOQDPolyBodyPrivateImporter& importer)
    : _Importer(importer), _Factory(importer._Factory) {
  // Without such bodies _SmartData stays null. BuildVolume then creates each volume, and
  // RetrieveInputLump finds nothing.
  if (importer._SmartVolumeBodies.Size() == 0) return;
  _SmartData = std::make_unique<ZEOQDPoly3DPartSmartData>(importer._SmartVolumeBodies);
  _SmartData->ComputeSmartData();
}

// Only collects the contents. No shell exists yet when a face is refused, so the early return has
// nothing to remove.
ZEOVolume* ZEOQDPolyBodyVolumeImporter::ComputeVolume(ZEOPolyVolume& polyVolume) {
  Content input{polyVolume, {}, {}, {}};
  for (ZEOPolyCellOrbit* orbit = polyVolume.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
      ZEOPolyCell& cell = *it.GetCell();
      ZEOPolyFace* polyFace = cell.CastToFace();
      if (polyFace && !AddBound(*orbit, *polyFace, it.GetFaceOrientation(), input.bounds)) return nullptr;
      if (cell.CastToEdge()) input.innerEdges.push_back(cell.CastToEdge());
      if (cell.CastToVertex()) input.innerVertices.push_back(cell.CastToVertex());
    }
  }
  return BuildVolume(input);
}

ZEOVolume* ZEOQDPolyBodyVolumeImporter::BuildVolume(const Content& input) {
  std::vector<Shell> shells;
  if (!BuildVolShells(input, shells)) {
    // These shells belong to no volume yet, so nothing else would remove them. The list includes
    // the groups of the side that failed.
    for (const Shell& shell : shells) _Factory.Remove(shell.domain, 0);
    return nullptr;
  }

  // Reached only once the shells are accepted, so a refused volume doesn't update its faces here.
  for (const Bound& bound : input.bounds) _Importer.UpdatePolyFaceInfoInDomain(*bound.polyFace);
  // A volume of another body can only be reused as it is.
  const bool hasOnlyShells = input.innerEdges.empty() && input.innerVertices.empty();
  // This call changes `shells` even if it returns null. The volume created below may therefore
  // consist of reused and new shells together.
  ZEOVolume* volume = _SmartData ? TakeOverShells(shells, hasOnlyShells) : nullptr;
  if (!volume) {
    volume = _Factory.CreateVolume();
    for (const Shell& shell : shells) volume->AddDomain(*shell.domain, shell.side);
    _Importer.CreateQDWiresInTopObject(*volume, input.innerEdges);
    for (ZEOPolyVertex* polyVertex : input.innerVertices) _Importer.AddLoneVertex(*volume, *polyVertex);
  }
  // Reused volumes are appended too, since CreateLumps groups new and reused ones together.
  _Volumes.Append(volume);
  return volume;
}

// ---------------------------------------------------------------------------------------------------------------------
// Shells

bool ZEOQDPolyBodyVolumeImporter::AddBound(const ZEOPolyCellOrbit& orbit, ZEOPolyFace& polyFace, int meshVsVolume,
                                           std::vector<Bound>& bounds) const {
  // The side comes from the orbit and not from the single face, so all faces of an orbit get the
  // same one.
  const short side = GetSide(orbit);
  short meshVsFace;
  ZEOFace* face = _Importer.GetImage(polyFace, &meshVsFace);
  if (!face) return false;
  // Both factors must be 1 or -1, or their negated product wouldn't be a plain orientation. For
  // example, 1 for the mesh in the volume and -1 for the mesh on the face give -(1 * -1) = 1.
  if (meshVsVolume == 0 || meshVsFace == 2) {
    WriteError("ComputeVolume") << "unexpected NULL orientation for PolyFace(Tag=" << polyFace.GetCellTag()
                                << ") in PolyVolume(Tag=" << orbit.GetCell()->GetCellTag() << ")" << *face
                                << GetDeclaration(side) << "\n";
    return false;
  }
  // Triangles point out of the matter, oriented normals into it.
  bounds.push_back({&polyFace, face, -meshVsVolume * meshVsFace, side});
  return true;
}

// There must be one outer shell. After a failure, `shells` contains whatever was built before.
bool ZEOQDPolyBodyVolumeImporter::BuildVolShells(const Content& input, std::vector<Shell>& shells) const {
  if (input.bounds.empty()) {
    WriteError("BuildVolShells") << "no group of bounding faces built" << input.polyVolume;
    return false;
  }
  // The outer side comes first. If its shell is missing or ambiguous, the other sides aren't
  // grouped at all, and after a success the first entry of `shells` is the outer one.
  for (const short side : {ZEOLocationOuter, ZEOLocationVoid, ZEOLocationInside}) {
    ZEOListPtrZEODomain groups;
    // Walls inside the matter skip CloseShells because they are expected to be open.
    bool isSound = GroupFaces(input, side, groups) && (side == ZEOLocationInside || CloseShells(input, side, groups));
    // Only the skin has to be a single shell. Several void shells are normal, as each can bound
    // its own cavity.
    if (isSound && side == ZEOLocationOuter && groups.Size() > 1) JoinTouchingShells(groups);
    isSound = isSound && CheckShells(input, side, groups);
    // Appended before the test, so that BuildVolume can remove the groups of a failed side as
    // well.
    for (ZEODomain* group : groups) shells.push_back({group, side});
    if (!isSound) return false;
  }
  return true;
}

// The faces of each side are grouped separately, so that a wall that ends on the skin doesn't cut the skin into pieces.
bool ZEOQDPolyBodyVolumeImporter::GroupFaces(const Content& input, short side, ZEOListPtrZEODomain& groups) const {
  // The two lists run in parallel: the orientation at a position belongs to the face at the same
  // position.
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations;
  for (const Bound& bound : input.bounds) {
    if (bound.side != side) continue;
    faces.Append(bound.face);
    orientations.Append(bound.orientation);
  }
  // A side without faces succeeds with no groups. CheckShells then refuses this for the outer side
  // and accepts it for the other two.
  if (faces.Size() == 0 || _Importer.CreateDomains(faces, &orientations, groups) >= 0) return true;
  WriteError("BuildVolShells") << "inconsistent orientations returned by PolyVolumeFaceIterator" << input.polyVolume;
  return false;
}

// Joins open shells to closed ones: a shell may only be open because it ends where more than two faces meet. Returns
// false if that isn't possible.
bool ZEOQDPolyBodyVolumeImporter::CloseShells(const Content& input, short side, ZEOListPtrZEODomain& shells) const {
  ZEOListPtrZEODomain closed, open, grouped;
  // Closed shells are set apart and stay as they are. Only the open ones take part in the new
  // grouping.
  for (ZEODomain* shell : shells) (IsOpen(shell) ? open : closed).Append(shell);
  if (open.Size() == 0) return true;
  if (ZEOQDPolySimplifyTools::GroupIntoClosedShells(_Importer.GetConfig(), open, grouped) >= 0) {
    // The new groups replace the open shells, which are removed so that their faces aren't left in
    // two shells. On failure `shells` keeps its contents, and BuildVolume still finds them all.
    for (ZEODomain* shell : open) _Factory.Remove(shell, 0);
    shells = closed;
    shells.Append(grouped);
    return true;
  }
  WriteError("GroupIntoClosedShells") << "from groups of bounding " << GetName(side) << " faces" << input.polyVolume;
  DumpShells(open, input.bounds);
  if (closed.Size() == 0) return false;
  ZEOKVXOutput::GetOut() << " ... in addition of " << closed.Size() << " succeeded closed groups of bounding "
                         << GetName(side) << " faces" << input.polyVolume;
  DumpShells(closed, input.bounds);
  return false;
}

// A skin that touches itself along edges may be split into several closed shells there. They are joined again.
void ZEOQDPolyBodyVolumeImporter::JoinTouchingShells(ZEOListPtrZEODomain& shells) const {
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations;
  for (ZEODomain* shell : shells) {
    // Faces and orientations have to be copied out before the shell that lists them is removed.
    // Until the assignment at the end, `shells` holds removed shells.
    for (const auto& [face, orientation] : shell->GetOrientedCells()) {
      faces.Append(face);
      orientations.Append(orientation);
    }
    _Factory.Remove(shell, 0);
  }
  shells = ZEOListPtrZEODomain(ZEOQDPolyDomainTools::CreateShells(faces, orientations));
}

// A closed wall would be the skin of another volume.
bool ZEOQDPolyBodyVolumeImporter::CheckShells(const Content& input, short side, const ZEOListPtrZEODomain& shells) {
  // No outer shell is as wrong as two. The count is taken after JoinTouchingShells, so shells that
  // only touch have been joined by then.
  if (side == ZEOLocationOuter && shells.Size() != 1) {
    WriteError("BuildVolShells") << "Nb groups of OUTER faces = " << shells.Size() << " different from 1"
                                 << input.polyVolume;
  } else if (side == ZEOLocationInside && !std::all_of(shells.begin(), shells.end(), IsOpen)) {
    WriteError("BuildVolShells") << "unexpected closed group of FULL faces" << input.polyVolume;
  } else {
    return true;
  }
  DumpShells(shells, input.bounds);
  return false;
}

void ZEOQDPolyBodyVolumeImporter::DumpShells(const ZEOListPtrZEODomain& shells, const std::vector<Bound>& bounds) {
  // Maps each face to its position in `bounds`. The shells must consist of faces from `bounds`,
  // since the position is used below as an index without a check.
  ZEOMapOfPtrToInt positions;
  for (std::size_t i = 0; i < bounds.size(); ++i) positions.Insert(bounds[i].face, static_cast<int>(i));
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  for (const ZEODomain* shell : shells) {
    out << " Begin ZEOQDPolyBodyVolumeImporter::DumpShell " << *shell << (IsOpen(shell) ? " OPEN" : " CLOSED")
        << ", containing " << shell->GetNbCells() << " faces\n";
    for (const auto& [face, orientation] : shell->GetOrientedCells()) {
      const Bound& bound = bounds[positions.Get(face)];
      out << *bound.face << " built from PolyFace(Tag=" << bound.polyFace->GetCellTag() << ")";
      // Grouping may turn a face to fit its neighbours. If the shell has 1 where the volume
      // expected -1, both are written, which shows where the orientations contradict each other.
      if (orientation != bound.orientation) {
        out << " has a propagated orientation = " << orientation
            << " different from the expected volume orientation = " << bound.orientation;
      }
      out << " with location " << GetName(bound.side) << "\n";
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Reuse of shells, volumes and lumps

// Replaces shells by equal ones of other bodies. With `takesVolume`, returns the volume that consists of all of them,
// or null.
ZEOVolume* ZEOQDPolyBodyVolumeImporter::TakeOverShells(std::vector<Shell>& shells, bool takesVolume) {
  // Gets one entry per shell: the volume of the equal shell, or 0 if there is none. It decides
  // below whether one volume covers them all.
  ZEOQDPoly3DPartSmartData::CommonIndex volumeIndex;
  for (Shell& shell : shells) {
    int same, opposite, volumeOfShell = 0;
    _SmartData->RetrieveShellsContainingSetOfFaces(static_cast<ZEOShell&>(*shell.domain), same, opposite);
    ZEOShell* input = _SmartData->GetInputShell(same, shell.domain->GetNbCells(), shell.side, &volumeOfShell);
    volumeIndex.Add(input ? volumeOfShell : 0);
    // The reused shell takes the place of the new one, and the new one is removed in the same
    // step. BuildVolume removes shells only before this point, so it never removes a reused one.
    if (input) _Factory.Remove(std::exchange(shell.domain, input), 0);
  }
  // The shells have been replaced by now even if the volume can't be. Inner edges or vertices need
  // a new volume to hold them.
  if (!takesVolume) return nullptr;
  int lumpIndex = 0;
  ZEOVolume* volume = _SmartData->GetInputVolume(volumeIndex.Get(), static_cast<int>(shells.size()), &lumpIndex);
  // Kept for RetrieveInputLump, which has to find out whether the volumes of a lump all come from
  // the same one.
  if (volume) _InputLumps.Insert(volume, lumpIndex);
  return volume;
}

// Works like TakeOverShells one level higher: the lump indices of the volumes are combined, and
// the number of volumes is passed along to find an equal lump.
ZEOLump* ZEOQDPolyBodyVolumeImporter::RetrieveInputLump(const ZEODomain& lump) const {
  if (!_SmartData) return nullptr;
  ZEOQDPoly3DPartSmartData::CommonIndex index;
  for (ZEOCell* cell : lump.GetOrientedCells()) index.Add(_InputLumps.Get(cell));
  return _SmartData->GetInputLump(index.Get(), lump.GetNbCells());
}

HRESULT ZEOQDPolyBodyVolumeImporter::CreateLumps(ZEOBody& body) {
  // Without volumes the body stays untouched, and this counts as a success.
  if (_Volumes.Size() == 0) return S_OK;
  ZEOListPtrZEODomain lumps;
  // The status is only returned at the end, so lumps delivered along with a failure are still
  // added to the body.
  const HRESULT status = _Importer.CreateDomains(_Volumes, nullptr, lumps);
  for (ZEODomain* lump : lumps) {
    ZEOLump* input = RetrieveInputLump(*lump);
    body.AddDomain(input ? *input : *lump);
    // The new lump served only for the comparison. Its volumes reach the body through the reused
    // lump.
    if (input) _Factory.Remove(lump, 0);
  }
  return status;
}
