// Makes the result body, and reports it in the journal.

#include <array>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartitionCavityEngine.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

// Builds the candidate bodies, picks one as the result and then reports it. Container volumes to
// keep win over `_ExteriorWrap`; without either, the interior body is the result. The result
// leaves `_Created` for the caller, the other bodies stay there. The return value is that of
// CheckMatter, so a body can come back together with E_FAIL; without a body it is S_FALSE,
// whatever the check found.
HRESULT ZEOQDPolyPartitionCavityEngine::ComposeResultBody(ZEOKVXJournalList* journal, ZEOBody*& result) {
  const bool keepsContainers = _Containers.AreRequested();
  const bool hasCavities = keepsContainers ? !_ContainersWithoutCavities : !_ExteriorWrap;
  ZEOMapOfPtrToPtr wrappedVolumes;
  ZEOBody* wrapped = _ExteriorWrap || _StreamDir ? BuildWrappedVolume(wrappedVolumes) : nullptr;
  ZEOBody* interior = BuildInteriorBody();
  if (_AdditionalFaces.Size() > 0) ClassifyAdditionalFaces();

  if (keepsContainers) {
    result = ComposeContainerVolumes(hasCavities ? interior : nullptr, journal);
  } else {
    result = _ExteriorWrap ? wrapped : interior;
  }
  Capture(wrapped);
  Capture(interior);
  // Capture doesn't look for duplicates, so a result that is one of the two bodies above is not
  // captured again.
  if (result != wrapped && result != interior) Capture(result);
  CaptureCells(_MatterVolumes, IsOnHealingRoad() ? "PH_HealedSolidVolume" : "PH_PWSolidVolume", {10, 10, 10});

  // Runs before the test for a result, so that a loss of matter is traced even if no body came
  // out.
  const HRESULT code = CheckMatter();
  if (!result) return S_FALSE;
  _Created.Release(result);
  if (journal && _VolumeJournalMode && result == wrapped) {
    ReportWrappedVolumeCreations(*result, wrappedVolumes, *journal);
  }
  if (journal && _VolumeJournalMode && hasCavities && interior) ReportCavityCreations(interior->GetCells(3), *journal);
  // The table must be made after the wrapped volumes are reported, because that step can replace
  // volumes of the body. A table made earlier would still hold the old ones and hide their loss
  // from the deletion report.
  const ZEORef cells(result->CreateCellTable());
  if (journal) ReportDeletions(*cells, *journal);
  RemoveDeletedFacesFromOutputLists(*cells);
  return code;
}

// `volumeMap` leads from volumes of the partition to those of the new body;
// ReportWrappedVolumeCreations follows it to find which matter went where.
ZEOBody* ZEOQDPolyPartitionCavityEngine::BuildWrappedVolume(ZEOMapOfPtrToPtr& volumeMap) {
  ZEOBody* wrapped = _Created.Add(ZEOQDPolySimplifyTools::SimplifyPartitionBody(*_Kit, nullptr, &volumeMap));
  PutNameAndColor(wrapped, IsOnHealingRoad() ? "PH_HealedWrappedVolume" : "PH_PW_WrappedVolume", {5, 10, 2});
  return wrapped;
}

// Container volumes to keep

// Merges the images of each container volume, as far as they are connected. Cavities, if given, come before them.
ZEOBody* ZEOQDPolyPartitionCavityEngine::ComposeContainerVolumes(ZEOBody* interior, ZEOKVXJournalList* journal) {
  ZEOBody* composition = _Created.Add(_Kit->CreateBodyFromVolumes(_Containers.GetAllImages(), 0));
  if (!composition) return nullptr;
  PutNameAndColor(composition, "PH_PW_VOCO", {7, 8, 9});
  _Containers.MakeResults();
  composition = MergeContainerVolumes(*composition, journal);
  if (!composition || !interior) return composition;

  ZEOListPtrZEOCell volumes = interior->GetCells(3);
  volumes.Append(composition->GetCells(3));
  ZEOBody* all = _Created.Add(_ToolKit.CreateBodyFromListOfCells(volumes));
  PutNameAndColor(all, "PH_FinalVolComposition", {13, 2, 7});
  return all;
}

// Returns the composition itself if there is nothing to merge, and null on failure.
ZEOBody* ZEOQDPolyPartitionCavityEngine::MergeContainerVolumes(ZEOBody& composition, ZEOKVXJournalList* journal) {
  ZEOQDPolySimplifyTools tools(composition, _Configuration.Get());
  if (!_Containers.AddToMerge(tools)) return &composition;
  ZEOMapOfPtrToPtr volumeMap;
  ZEOBody* simplified = _Created.Add(tools.BuildSimplifiedVolumicBody(nullptr, &volumeMap));
  if (!simplified) return nullptr;
  PutNameAndColor(simplified, "PH_SimplifiedVOCO", {8, 3, 14});
  _Containers.FollowMerging(volumeMap, _VolumeJournalMode ? journal : nullptr);
  return simplified;
}

// The check of the matter

namespace {

// Returns six times the signed volume between the triangles of the face and a point.
double SumPyramids(const ZEOFace& face, const ZEOMathPoint& tip) {
  short orientation = 1;
  const ZEOGeoPolySurface* surface = face.GetPolySurface(&orientation);
  if (!surface) return 0.0;
  const ZEOPolyMeshView view = surface->GetMesh()->GetView();
  double sum = 0.0;
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(k));
    const auto getLeg = [&](int corner) { return view.position[corners[corner]] - tip; };
    // Dot and cross product give the triple product of the three legs, which is six times the
    // signed volume of the pyramid. With legs (1,0,0), (0,1,0) and (0,0,1) it is 1, for a volume
    // of 1/6.
    sum += getLeg(0) * (getLeg(1) ^ getLeg(2));
  }
  return orientation * sum;
}

}  // namespace

// Adds up the signed pyramids from an inner point to the boundary triangles of each volume. For a
// cube with edge 2 and its centre as tip, each of 12 triangles gives 4, so the sum is 48 and the
// volume 8.
double ZEOQDPolyPartitionCavityEngine::GetVolumeOf(const ZEOListPtrZEOCell& volumes) {
  double total = 0.0;
  for (const ZEOCell* volume : volumes) {
    ZEOMathPoint tip;  // near the volume, so that small volumes far from the origin are measured correctly
    volume->GetInnerPoint(tip);
    double sum = 0.0;
    for (const auto& [shell, location] : volume->GetLocatedDomains()) {
      // Shells inside the volume don't bound it, so they add nothing to its size.
      if (location == ZEOLocationInside) continue;
      for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
        sum += orientation * SumPyramids(*face, tip);
      }
    }
    // The absolute value is taken for each volume and not for the total, so that volumes with
    // opposite orientation can't cancel each other.
    total += std::abs(sum) / 6;
  }
  return total;
}

// Returns E_FAIL if the matter of the partition differs from that of the operands. If these overlap, the partition has
// less.
HRESULT ZEOQDPolyPartitionCavityEngine::CheckMatter() const {
  constexpr char stars[] = " *=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*=*\n";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const auto trace = [&](const char* text) { out << stars << " PolyCavityExtract " << text << "\n" << stars; };
  if (!_HasMatter) return S_FALSE;
  if (_MatterVolumes.Size() == 0) {
    if (_SolidMatter.Size() == 0) return S_FALSE;
    trace("ERROR after PreciseWrap computation : input solid matter has been completely lost");
    return E_FAIL;
  }
  const double before = GetVolumeOf(_SolidMatter), after = GetVolumeOf(_MatterVolumes);
  const double least = GetLeastVolume();
  // Matter below the cube of the chordal error counts as none, for instance below 0.001 with an
  // error of 0.1. No ratio is formed from so small a divisor.
  if (before < least) {
    if (after <= least) return S_FALSE;
    trace("ERROR after PreciseWrap computation : output solid matter but no input solid matter");
    return E_FAIL;
  }
  const double ratio = after / before;
  out << "PolyCavityTracker voldev " << (ratio - 1) * 100
      << " @ ZEOQDPolyPartitionCavityEngine::BuildOutputMatterBody # % of difference comparing output vs input\n";
  if (ratio >= 0.98 && ratio <= 1.02) return S_FALSE;
  // A ratio of 0.97 is traced as a warning and 0.85 as an error, but the wording has no influence
  // on the return value, which is decided below.
  trace(ratio < 0.9 || ratio > 1.1 ? "ERROR after PreciseWrap computation : more than 10 % of difference comparing "
                                     "output & input solid volumes"
                                   : "WARNING after PreciseWrap computation : more than 2 % of difference comparing "
                                     "output & input solid volumes");
  if (!IsOnHealingRoad()) return S_FALSE;
  // More matter than before fails on the healing road. Less fails only with a single operand,
  // because several may overlap: 0.97 gives E_FAIL for one body and S_FALSE for two.
  return ratio > 1 || _ContainersAndLids.Size() == 1 ? E_FAIL : S_FALSE;
}

// The journal

// Each wrapped volume comes from the matter in it and from the faces around it. If it is a volume of the partition, its
// shells are given to a new volume, so that the two can be distinguished.
void ZEOQDPolyPartitionCavityEngine::ReportWrappedVolumeCreations(ZEOBody& wrapped, const ZEOMapOfPtrToPtr& volumeMap,
                                                                  ZEOKVXJournalList& journal) {
  // Ranks start at 1, and 0 means that the volume isn't in the wrapped body; `sources` therefore
  // has one unused entry at the front.
  ZEOMapOfPtrToInt rankOfVolume;
  ZEOListPtrZEOCell volumes = wrapped.GetCells(3);
  for (int rank = 1; rank <= volumes.Size(); ++rank) rankOfVolume.Insert(volumes[rank], rank);
  std::vector<ZEOListPtrZEOGeometry> sources(volumes.Size() + 1);
  for (ZEOCell* matter : _MatterVolumes) {
    ZEOCell* target = matter;
    volumeMap.Locate(matter, target);
    const int rank = rankOfVolume.Get(target);
    if (rank == 0) continue;
    sources[rank].Append(matter);
    ZEODomain* lump = target == matter ? wrapped.GetSingleDomain(*matter) : nullptr;
    // Only a volume that is alone in its lump is replaced; otherwise its neighbours would be
    // removed together with the lump.
    if (!lump || lump->GetNbCells() != 1) continue;
    ZEOVolume* copy = _PolyFactory.CreateVolume();
    // The copy takes the same shells, so the faces of the body stay the same cells and can still
    // be found in the result.
    for (const auto& [shell, location] : matter->GetLocatedDomains()) copy->AddDomain(*shell, location);
    ZEOLump* newLump = _PolyFactory.CreateLump();
    newLump->AddCell(*copy, 1);
    wrapped.RemoveDomain(*lump);
    wrapped.AddDomain(*newLump);
    volumes[rank] = copy;
  }
  for (int rank = 1; rank <= volumes.Size(); ++rank) journal.ReportCreation(sources[rank], volumes[rank]);
  ReportCavityCreations(volumes, journal);
}

// Reports the lid faces around each volume as its source. A volume that no lid face bounds isn't
// reported.
void ZEOQDPolyPartitionCavityEngine::ReportCavityCreations(const ZEOListPtrZEOCell& volumes,
                                                           ZEOKVXJournalList& journal) const {
  ZEOSetOfPtr lids;
  for (const ZEOFace* face : _LidFaces) lids.Insert(face);
  for (ZEOCell* volume : volumes) {
    ZEOListPtrZEOGeometry around;
    for (ZEOCell* face : volume->GetCells(2)) {
      if (lids.Contains(face)) around.Append(face);
    }
    if (around.Size() > 0) journal.ReportCreation(around, volume);
  }
}

// Reports as deleted the cells of the partition that come from the operands, or that the journal names, and that aren't
// in the result.
void ZEOQDPolyPartitionCavityEngine::ReportDeletions(const ZEOCellHashTable& result, ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOGeometry deleted, named;
  const auto addLost = [&](ZEOCell* cell) {
    if (cell && !result.Locate(cell) && GetInputBody().IsHolding(*cell)) deleted.Append(cell);
  };
  for (ZEOFace* face : _LidFaces) addLost(face);
  for (ZEOCell* volume : _SolidMatter) {
    if (_VolumeJournalMode) addLost(volume);
  }
  for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    item->GetLastObjs(named);
    for (ZEOGeometry* object : named) addLost(ZEOKVXCast<ZEOCell>(object));
  }
  // A lid face can also be named by the journal and would then be listed twice.
  deleted.RemoveDuplicates();
  // The deletion is added only now, when the walk through the journal is over, so that the list
  // doesn't change under it.
  if (deleted.Size() > 0) journal.ReportDeletion(deleted);
}

void ZEOQDPolyPartitionCavityEngine::RemoveDeletedFacesFromOutputLists(const ZEOCellHashTable& result) {
  const ZEOListPtrZEOFace faces = std::move(_OutputAdditionalFaces);
  const ZEORawCollint kinds = std::move(_OutputAdditionalKinds);
  // A moved-from list has no guaranteed content, so both are emptied before they are filled again,
  // in step, with a face and its kind at the same rank.
  _OutputAdditionalFaces.RemoveAll();
  _OutputAdditionalKinds.RemoveAll();
  for (int rank = 1; rank <= faces.Size(); ++rank) {
    if (!result.Locate(faces[rank])) continue;
    _OutputAdditionalFaces.Append(faces[rank]);
    _OutputAdditionalKinds.Append(kinds[rank]);
  }
}
