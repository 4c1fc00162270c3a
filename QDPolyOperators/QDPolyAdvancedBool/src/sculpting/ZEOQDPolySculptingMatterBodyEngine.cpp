/*
 * Divides a body into what stays and what is removed, following the cut that a sculpting has made
 * in another body. Compute first locates the body by an intersection with the cut volume. If it
 * lies wholly on one side, a copy is the only result, and nothing is reported. Otherwise one
 * partitioning body after another splits it, and the volumes are sorted into two results. A local
 * journal collects all splits and serves both the sorting and the reports, so the cut volume and
 * the partitioning bodies must be set before Compute.
 */
#include "ZEOQDPolySculptingMatterBodyEngine.h"

#include <algorithm>
#include <optional>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumePartitionJournaling.h"
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"

using Engine = ZEOQDPolySculptingMatterBodyEngine;

// The order of the two journals must match the enum Side, as Compute and ReportResult use the side
// as their index.
Engine::ZEOQDPolySculptingMatterBodyEngine(ZEOBody& matterBody, ZEOGeoPolyFactory& factory,
                                           ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* journalToKeep,
                                           ZEOKVXJournalList* journalToRemove)
    : ZEOQDPolyBodyBasicEngine(factory, matterBody, configuration),
      _Journals{ZEORef<ZEOKVXJournalList>::Share(journalToKeep), ZEORef<ZEOKVXJournalList>::Share(journalToRemove)} {}

// Bodies and orientations are appended together, since SortMatterVolumes finds the orientation by
// the rank of the body. A single journal is kept: a later one replaces it, and a null one leaves
// it.
void Engine::AddPartitioningBody(ZEOBody* body, ZEOKVXJournalList* journal, short orientation) {
  if (body) {
    _PartitioningBodies.Append(body);
    _PartitioningOrientations.Append(orientation);
    for (const ZEOCell* face : body->GetCells(2)) _PartitioningFaces.Insert(face);
  }
  if (journal) _PartitioningJournal = ZEORef<ZEOKVXJournalList>::Share(journal);
}

HRESULT Engine::Compute() {
  const Place place = LocateMatterVsCutBody();
  if (place != Crossing) {
    // The results belong to the caller and the input body doesn't, so even an undivided body is
    // returned as a copy.
    _Results[place == Apart ? Kept : Removed] = CopyBody(GetInputBody());
    return S_OK;
  }
  ZEOQDPolyWorkingObjects working;
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOBody* split = SplitMatterBody(working, *journal);
  if (!split) return E_FAIL;
  const std::array<ZEOListPtrZEOCell, 2> volumes = SortMatterVolumes(*split, *journal);
  std::array<ZEOBody*, 2> results{};
  // Both bodies are made before either is released. If the second one fails, the first still
  // belongs to the working objects, and the results stay null.
  for (const Side side : {Kept, Removed}) {
    if (volumes[side].Size() == 0) continue;
    results[side] = working.Add(_ToolKit.CreateBodyFromListOfCells(volumes[side]));
    if (!results[side]) return E_FAIL;
  }
  for (const Side side : {Kept, Removed}) {
    // ReportResult reads the body from _Results, so this assignment has to come first.
    _Results[side] = working.Release(results[side]);
    if (_Results[side] && _Journals[side]) ReportResult(side, *journal);
  }
  return S_OK;
}

ZEOBody* Engine::CopyBody(ZEOBody& body) const {
  ZEOBody* copy = ZEOTopTools::CreateBodyWithTheSameTypeOf(body, body.GetContainer());
  for (ZEODomain* domain : body.GetDomains()) copy->AddDomain(*domain);
  return copy;
}

// The matter body lies inside the cut if none of its faces is cut or lost in the intersection of both.
Engine::Place Engine::LocateMatterVsCutBody() {
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator intersection(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return _CutVolume
               ? ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, ZEOBoolIntersection, &GetInputBody(), _CutVolume)
               : nullptr;
  });
  const HRESULT code = TrySubOperator(intersection, 0.0, 30.0);
  // A negative code means that the place is unknown. Crossing is then the answer that assumes
  // nothing, as the full division follows. A positive code means that both have nothing in common.
  if (code != S_OK) return code < 0 ? Crossing : Apart;
  const bool isIntact = std::ranges::all_of(GetInputBody().GetCells(2), [&](const ZEOCell* face) {
    // An untouched face has itself as its one image. A face cut in two has two images, and a
    // trimmed one has a new face, so both make the body count as crossing.
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*face, ZEOKVXJournal::OrItself);
    return images.Size() == 1 && images[1] == face;
  });
  return isIntact ? Inside : Crossing;
}

// Returns the matter body itself if nothing divides it, and null on failure.
ZEOBody* Engine::SplitMatterBody(ZEOQDPolyWorkingObjects& working, ZEOKVXJournalList& journal) {
  ZEOBody* current = &GetInputBody();
  for (ZEOBody* partitioningBody : _PartitioningBodies) {
    // Each step has its own journal, which is added to the common one only if the step has divided
    // something.
    const ZEORef<ZEOKVXJournalList> ofStep(new ZEOKVXJournalList(_Configuration.Get()));
    ZEOQDPolySubOperator split(ZEOTopData(_Configuration.Get(), ofStep.Get()), [&](ZEOTopData* topData) {
      return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, current, partitioningBody, ZEOSplitBothSides);
    });
    if (!split) return nullptr;
    split->SetSelectionMode(ZEODynKeepMode);
    split->DisableSimplifMode();
    split->DisableOperandsPersistency();
    split->EnableCopyModeForCutting();
    const HRESULT code = TrySubOperator(split, 30.0, 90.0);
    if (code < 0) return nullptr;
    // This body divides nothing, so the next one is applied to the same volumes as before.
    if (code != S_OK) continue;
    current = working.Add(split.TakeResult());
    journal.InsertCopy(*ofStep);
  }
  return current;
}

// Sorts the volumes by the sides of the partitioning bodies on which they lie. If these are unknown, or contradict each
// other, the cut volume decides.
std::array<ZEOListPtrZEOCell, 2> Engine::SortMatterVolumes(ZEOBody& split, ZEOKVXJournalList& journal) const {
  ZEOQDPolyVolumePartitionJournaling journaling(GetInputBody(), split, journal, _Configuration.Get());
  journaling.SetListOfPartitioningBodies(_PartitioningBodies);
  journaling.Compute();
  std::optional<ZEOQDPolyCutterSide> cut;
  if (_CutVolume) cut.emplace(*_CutVolume, nullptr);
  std::array<ZEOListPtrZEOCell, 2> sorted;
  for (int i = 1; i <= journaling.GetNbImageVolumes(); ++i) {
    ZEOVolume* source = nullptr;
    ZEOListPtrZEOFace faces;
    ZEORawCollint bodies, sides;
    ZEOVolume* volume = journaling.GetImageVolumePartitioningInfo(i, source, faces, bodies, sides, nullptr);
    // A volume that can't be traced to one of the input body goes into neither result.
    if (!source) continue;
    bool isOnSide[2] = {};
    for (int k = 1; k <= sides.Size(); ++k) {
      // With orientation 1, side 1 is removed and side -1 stays. With orientation -1, it is the
      // other way round.
      isOnSide[sides[k] == _PartitioningOrientations[bodies[k]] ? Removed : Kept] = true;
    }
    const bool isDecided = isOnSide[Kept] != isOnSide[Removed];
    // If both flags are equal, the sides are unknown or contradictory, and the cut volume is
    // asked. Without a cut volume, the volume stays.
    sorted[(isDecided ? isOnSide[Removed] : cut && IsInCut(*volume, *cut)) ? Removed : Kept].Append(volume);
  }
  return sorted;
}

// Tests points just behind the skin of the volume. If nothing divides the matter, only a part of it may lie in the cut.
bool Engine::IsInCut(const ZEOVolume& volume, const ZEOQDPolyCutterSide& cut) const {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, nullptr);
  // The distance takes the point clearly off the face: with a resolution of 0.001, it lies 0.01
  // behind it. On the face itself, the side would be ambiguous.
  const double depth = 10 * _Tolerance.GetResolution();
  for (const ZEODomain* shell : volume.GetDomains()) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      ZEOMathPoint point;
      ZEOMathDirection normal;
      if (evaluation.EvalPointAndNormalInFace(*face, point, normal) < 0) continue;
      // One point in the cut is enough. Faces that can't be evaluated are skipped, and if no point
      // lies in the cut, the volume counts as outside.
      if (cut.GetSide(point + orientation * depth * normal) == 1) return true;
    }
  }
  return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journals of the results

void Engine::ReportResult(Side side, const ZEOKVXJournalList& split) const {
  ZEOSetOfPtr reached;
  for (ZEOCell* face : _Results[side]->GetCells(2)) {
    ZEOListPtrZEOGeometry origins, sources;
    split.FindFirsts(face, origins, ZEOKVXJournal::OrItself);
    bool isCreated = false;
    for (ZEOGeometry* origin : origins) {
      ZEOGeometry* source = origin;
      // A face that comes from a partitioning body is new to the matter body. It is reported with
      // the cell from which the sculpting made it, so that the journal leads back beyond the
      // intermediate skin.
      if (_PartitioningFaces.Contains(origin)) {
        isCreated = !_ModificationMode;
        source = GetSourceOfPartitioningFace(origin);
        if (source == face) _Journals[side]->ReportKeeping(face);
      } else {
        reached.Insert(origin);
      }
      // A face that is its own source has not changed, and needs no item with sources.
      if (source != face) sources.Append(source);
    }
    if (sources.Size() > 0) {
      _Journals[side]->Report(isCreated ? ZEOKVXJournal::Creation : ZEOKVXJournal::Modification, sources, {face});
    }
  }
  ZEOListPtrZEOGeometry lost;
  // Faces without an image in this result are deleted for this side only. A face wholly in the cut
  // is deleted in the journal of what stays, but not in the other one. A face cut in two is
  // deleted in neither.
  for (ZEOCell* face : GetInputBody().GetCells(2)) {
    if (!reached.Contains(face)) lost.Append(face);
  }
  if (lost.Size() > 0) _Journals[side]->ReportDeletion(lost);
}

// Returns the cell from which the sculpting made the face, or the face itself if there is none, or several.
ZEOGeometry* Engine::GetSourceOfPartitioningFace(ZEOGeometry* face) const {
  ZEOListPtrZEOGeometry origins;
  // Without a journal, the list stays empty and the face stands for itself.
  if (_PartitioningJournal) _PartitioningJournal->FindFirsts(face, origins, ZEOKVXJournal::ItselfWithoutOrigin);
  return origins.Size() == 1 ? origins[1] : face;
}
