/*
 * Computes the space that a flow can fill, by cutting a room and the flow bodies against one
 * another and sorting the resulting volumes. The flow bodies are prepared first, as they decide
 * whether the base engine's cavities are already the answer. Otherwise ComputeFlowResult merges
 * the operands into one body, and its journal and tool kit, bundled as an Overlay, lead from old
 * cells to new ones. The stored faces and containers have to be moved to the overlay before
 * volumes are chosen, since the choice looks them up there. The caller's journal is completed
 * last, when the final cells are known.
 */
#include "ZEOQDPolyFlowCavityEngine.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"

using Engine = ZEOQDPolyFlowCavityEngine;

namespace {

// Gives an operator a journal list of its own, so that its entries reach the caller's journal only
// if they are copied there afterwards.
ZEOTopData MakeTopData(ZEOSoftwareConfiguration* configuration) {
  return {configuration, ZEORef(new ZEOKVXJournalList(configuration)).Get()};
}

bool HoldsAny(const ZEOSetOfPtr& set, const ZEOListPtrZEOGeometry& objects) {
  return std::ranges::any_of(objects, [&](const ZEOGeometry* object) { return set.Contains(object); });
}

// A null body gives an empty set, so callers can pass an absent flow box or absent other matter
// without a check.
ZEOSetOfPtr GetSetOfVolumes(const ZEOBody* body) {
  ZEOSetOfPtr volumes;
  if (!body) return volumes;
  for (const ZEOCell* volume : body->GetCells(3)) volumes.Insert(volume);
  return volumes;
}

}  // namespace

// Without any usable flow body, the cavities are the result. The flow is computed even if the matter has lost some of
// its volume, as that says nothing about the flow.
HRESULT Engine::Compute(ZEOKVXJournalList* journal, ZEOBody*& result) {
  PrepareFlowBodies(journal);
  // _FlowSides is counted here, not _ReadFlowSides. A side that ReadFlowSide rejected therefore
  // still leads to ComputeFlowResult, which returns null, instead of to plain cavities.
  if (!_WorkingFlowBox && _WorkingFlowPartition.Size() + _FlowSides.Size() == 0) {
    return ZEOQDPolyPartitionCavityEngine::Compute(journal, result);
  }
  // With an exterior wrap or containers the flow is sought around or in the base result, so the
  // base journal has to lead there. Otherwise the room is the partition itself, and entries about
  // a base result that is not used would mislead, so the base gets no journal.
  const bool startsFromResult = _ExteriorWrap || _Containers.AreRequested();
  const HRESULT code = ZEOQDPolyPartitionCavityEngine::Compute(startsFromResult ? journal : nullptr, result);
  ZEOBody* room = startsFromResult ? _Created.Add(result) : &GetInputBody();
  // The base result isn't the room in this case, but its pointer is about to be overwritten, so it
  // is handed over here.
  if (!startsFromResult) _Created.Add(result);
  result = room && _Kit ? _Created.Release(ComputeFlowResult(*room, journal)) : nullptr;
  // This is the code of the base step. A flow that couldn't be computed shows as a null result,
  // and in _Error if the overlay operator failed.
  return code;
}

// ---------------------------------------------------------------------------------------------------------------------
// The flow bodies

void Engine::PrepareFlowBodies(ZEOKVXJournalList* journal) {
  const auto leaveOut = [&](const ZEOBody& body) {
    if (journal) journal->ReportDeletion(ZEOListPtrZEOGeometry(body.GetCells(2)));
  };
  // The box comes before the partition, because the loop below asks whether there is a working
  // box.
  if (_FlowBox) {
    ZEOBody* box = PrepareFlowBody(*_FlowBox, "CX_FlowBoxBody", "PH_FlowBoxBody", journal);
    if (box) _WorkingFlowBox = CloseFlowBox(*box, journal);
    if (box && !_WorkingFlowBox) leaveOut(*box);
  }
  for (ZEOBody* body : _FlowPartition) {
    if (!body) continue;
    ZEOBody* working = PrepareFlowBody(*body, "CX_FlowPartitionBody", "PH_FlowPartitionBody", journal);
    if (!working) continue;
    if (_WorkingFlowBox || !_ExteriorWrap) {
      _WorkingFlowPartition.Append(working);
    } else {
      leaveOut(*working);
    }
  }
  for (int rank = 1; rank <= _FlowSides.Size(); ++rank) {
    // A null body may be passed: it adds no read side, which ComputeFlowResult notices by the
    // count. An orientation of zero counts as negative.
    ReadFlowSide(_FlowSides[rank], _FlowSideOrientations.Get(rank) > 0 ? 1 : -1);
    if (!_FlowSides[rank]) continue;
    ZEOBodyPutName(_FlowSides[rank], _FlowSideOrientations.Get(rank) > 0 ? "Pos_FlowSideBody" : "Neg_FlowSideBody");
    Capture(_FlowSides[rank]);
  }
}

// Accepts a body only if it has a single domain with a single cell that lies on a plane. Anything
// else leaves _ReadFlowSides as it is.
void Engine::ReadFlowSide(ZEOBody* body, int sign) {
  const ZEOListPtrZEODomain shells = body ? body->GetDomains() : ZEOListPtrZEODomain();
  short inShell = 1, onSurface = 1;
  ZEOCell* face = shells.Size() == 1 && shells[1]->GetNbCells() == 1 ? shells[1]->GetCell(1, &inShell) : nullptr;
  const auto* plane = face ? ZEOKVXCast<ZEOPlane>(face->GetGeometry(&onSurface)) : nullptr;
  // The requested side refers to the shell, but later tests use the normal of the plane, so both
  // orientations on the way are taken into account. If the face is reversed in the shell (-1) but
  // not on its surface (1), a requested 1 is stored as -1.
  if (plane) _ReadFlowSides.push_back({*body, *face, plane->GetPlane(), inShell == onSurface ? sign : -sign});
}

// Returns infinite planes as they are, and null if another exact body can't be converted.
ZEOBody* Engine::PrepareFlowBody(ZEOBody& body, const char* exactName, const char* polyName,
                                 ZEOKVXJournalList* journal) {
  const bool isExact = ZEOTopTools::IsAKVXExactTopology(&body);
  ZEOBodyPutName(&body, isExact ? exactName : polyName);
  Capture(&body);
  // The body itself is returned here, so it isn't added to _Created as a converted one is.
  if (!isExact || body.IsInfinite()) return &body;
  ZEOTopData topData = MakeTopData(_Configuration.Get());
  ZEOBody* converted = _Created.Add(
      ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(body.GetContainer(), topData, &body, ZEOKVXJournal::Modification));
  // Links the exact cells to the polyhedral ones, so that later entries about the converted body
  // can be traced back to the input.
  if (converted && journal) journal->InsertCopy(*topData.GetJournal());
  return converted;
}

// Returns null if the body encloses nothing.
ZEOBody* Engine::CloseFlowBox(ZEOBody& box, ZEOKVXJournalList* journal) {
  // A solid needs no closing. A skin has to consist of faces only and be finite, as nothing else
  // can be closed to a volume.
  if (box.GetDimension() == 3) return &box;
  if (!box.IsHomogeneous(2) || box.IsInfinite()) return nullptr;
  ZEOQDPolySubOperator close(MakeTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, topData, &box);
  });
  // Nothing is copied from the journal of a failed closing. The caller then reports the faces of
  // the skin as deleted.
  if (close.Run() != S_OK) return nullptr;
  if (journal) journal->InsertCopy(*close.GetJournal());
  return _Created.Add(close.TakeResult());
}

// ---------------------------------------------------------------------------------------------------------------------
// The overlay

ZEOListPtrZEOCell Engine::Overlay::GetImages(ZEOCell& cell) const {
  const ZEOListPtrZEOGeometry lasts = journal.GetLasts(cell, ZEOKVXJournal::OrItself);
  ZEOListPtrZEOCell images;
  for (ZEOGeometry* last : lasts) {
    auto* image = ZEOKVXCast<ZEOCell>(last);
    // The journal can also lead to cells of another dimension, for instance from faces to a volume
    // created from them. Those aren't images in the sense needed here.
    if (image && image->GetDimension() == cell.GetDimension()) images.Append(image);
  }
  return images;
}

// `faces` and `kinds` run in parallel and must stay so. If a face of kind 1 is split into three,
// three faces and three entries of 1 replace it; a face without images drops out together with its
// kind.
void Engine::Overlay::Follow(ZEOListPtrZEOFace& faces, ZEORawCollint* kinds) const {
  const ZEOListPtrZEOFace old = std::move(faces);
  const ZEORawCollint oldKinds = kinds ? std::move(*kinds) : ZEORawCollint();
  // A list that was moved from is in no particular state, so it is emptied before it is filled
  // again.
  faces.RemoveAll();
  if (kinds) kinds->RemoveAll();
  for (int rank = 1; rank <= old.Size(); ++rank) {
    for (ZEOCell* image : GetImages(*old[rank])) {
      faces.Append(static_cast<ZEOFace*>(image));
      if (kinds) kinds->Append(oldKinds[rank]);
    }
  }
}

// Returns null if nothing is left.
ZEOBody* Engine::ComputeFlowResult(ZEOBody& room, ZEOKVXJournalList* journal) {
  // An entry of _FlowSides adds at most one read side, so a smaller count means that a null or
  // unsuitable one was among them.
  if (std::ssize(_ReadFlowSides) < _FlowSides.Size()) return nullptr;
  ZEOBody* otherMatter = GetOtherMatter();
  ZEOListPtrZEOBody operands = {&room};
  if (otherMatter) {
    operands.Append(otherMatter);
    // The other matter wasn't part of the result, but the flow may touch it.
    if (journal) journal->ForgetObjects(ZEOListPtrZEOGeometry(otherMatter->GetCells()));
  }
  if (_WorkingFlowBox) operands.Append(_WorkingFlowBox);
  operands.Append(_WorkingFlowPartition);
  // Determined before the flow sides join, so that these sheets alone don't ask for space filling
  // when there is a flow box.
  const bool hasSkin = std::ranges::any_of(operands, [](ZEOBody* body) { return body->GetDimension() < 3; });
  ZEOListPtrZEOBody all = operands;
  // The sides go into `all` but not into `operands`, because ReportOverlay treats them differently
  // from the bodies that contribute volumes.
  all.Append(GetCuttingSides(operands));
  ZEOBody* context = Enclose(all);

  ZEOQDPolySubOperator compatible(MakeTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCompatibleTopOper(&_PolyFactory, topData, all, context);
  });
  if (!compatible) return nullptr;
  // Needed even if the caller wants no volumes in the journal: BuildFlowBody and the containers
  // trace volumes through it. ReportOverlay leaves those entries out when they weren't requested.
  compatible->SetVolumeJournalMode(1);
  if (!_WorkingFlowBox || hasSkin) compatible->RequestSpaceFillingWithVolumes();
  const bool isDiagnosed = _GeoDiagnosis || _TopoDiagnosis;
  // Has to precede the run, as the tracker that FollowDefects uses is only fetched afterwards.
  if (isDiagnosed) compatible->EnableCellTracker();
  if (TrySubOperator(compatible, 0.0, 90.0) != S_OK) {
    _Error.Reset(compatible.TakeError());
    return nullptr;
  }
  ZEOBody* body = _Created.Add(compatible.TakeResult());
  ZEOBodyPutName(body, "FlowCompatibleBody");
  Capture(body);
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(body, _Configuration.Get()));
  if (!kit) return nullptr;
  // The overlay consists of references to the body, the operator's journal and the local kit. It
  // must not be kept beyond this call.
  const Overlay overlay{*body, *compatible.GetJournal(), *kit};
  if (const ZEORef tracker(isDiagnosed ? compatible->CreateCellTracker() : nullptr); tracker) {
    FollowDefects(*tracker, room, *body);
  }
  return TakeFlow(overlay, operands, room, otherMatter, journal);
}

ZEOBody* Engine::TakeFlow(const Overlay& overlay, const ZEOListPtrZEOBody& operands, const ZEOBody& room,
                          const ZEOBody* otherMatter, ZEOKVXJournalList* journal) {
  // Must come first: BuildFlowBody compares lids and box faces with faces of the overlay, and the
  // containers are narrowed to its volumes below.
  FollowOutputs(overlay);
  ZEOBody* flow = BuildFlowBody(overlay, room, otherMatter);
  if (!flow) return nullptr;
  _Containers.ForgetAllBut(GetSetOfVolumes(flow));
  // Reported before container volumes are merged, since the merge starts from volumes of the
  // overlay and writes to the same journal.
  if (journal) ReportOverlay(overlay, operands, *journal);
  if (_WorkingFlowPartition.Size() > 0) flow = MergeContainerVolumes(*flow, journal);
  if (!flow) return nullptr;
  ZEOBodyPutName(flow, "FlowResultBody");
  Capture(flow);

  const ZEORef cells(flow->CreateCellTable());
  if (journal) {
    // The lids are copied before _LidFaces grows below. For the flow box and the partition the
    // input faces are listed instead of their images, so that an input face the journal doesn't
    // mention is still noticed if it is lost.
    ZEOListPtrZEOCell ofInputs(_LidFaces);
    if (_VolumeJournalMode) ofInputs.Append(_SolidMatter);
    if (_WorkingFlowBox) ofInputs.Append(_WorkingFlowBox->GetCells(2));
    for (const ZEOBody* body : _WorkingFlowPartition) ofInputs.Append(body->GetCells(2));
    _LidFaces.Append(_BoxFaces);
    _LidFaces.Append(_DividingFaces);
    if (_VolumeJournalMode) ReportCavityCreations(flow->GetCells(3), *journal);
    // Walks the whole journal, so it has to follow the last step that adds entries about the cells
    // of the flow.
    ReportLostCells(*cells, ofInputs, *journal);
    journal->Tass();
  }
  RemoveDeletedFacesFromOutputLists(*cells);
  return flow;
}

// Adds the images of defects in `room` to the known defects: the flow hasn't introduced them.
void Engine::FollowDefects(const ZEOKVXCellTracker& tracker, ZEOBody& room, ZEOBody& body) {
  ZEOListPtrZEOCell images;
  for (ZEOCell* cell : room.GetCells()) {
    // A cell can have defects of both sorts, so the sets are looked at separately and the images
    // go into the set that held the cell.
    for (ZEOSetOfPtr* defects : {&_InputGeometricDefects, &_InputTopologicalDefects}) {
      if (!defects->Contains(cell)) continue;
      tracker.GetImages(cell, &room, &body, images);
      for (const ZEOCell* image : images) defects->Insert(image);
    }
  }
}

// Returns the matter of the partition outside all container volumes to keep. The body that is searched doesn't contain
// it, but nothing flows through it, either.
ZEOBody* Engine::GetOtherMatter() {
  // With _ContainersWithoutCavities this matter isn't needed as an obstacle, because BuildFlowBody
  // then drops whatever doesn't come from the room.
  if (!_Containers.AreRequested() || _ContainersWithoutCavities) return nullptr;
  ZEOListPtrZEOCell volumes;
  for (ZEOCell* volume : _MatterVolumes) {
    if (!_Containers.HasClaimsOn(volume)) volumes.Append(volume);
  }
  return volumes.Size() > 0 ? _Created.Add(_Kit->CreateBodyFromVolumes(volumes, 0)) : nullptr;
}

// Returns the flow sides whose planes have parts of the bodies on both sides.
ZEOListPtrZEOBody Engine::GetCuttingSides(const ZEOListPtrZEOBody& bodies) const {
  // The corners of all bounding boxes are pooled, so the test is coarse: a plane that passes
  // between two bodies, with corners at distances 1 and -1, counts as cutting although it meets
  // neither. A corner within the resolution of the plane lies on neither side.
  ZEOListValZEOMathPoint corners;
  for (const ZEOBody* body : bodies) {
    ZEOMathBox box;
    ZEOListValZEOMathPoint ofBody;
    if (body->GetBoundingBox(box) >= 0 && box.GetCorners(ofBody) >= 0) corners.Append(ofBody);
  }
  ZEOListPtrZEOBody cutting;
  for (const FlowSide& side : _ReadFlowSides) {
    const auto isBeyond = [&](int sign) {
      return std::ranges::any_of(corners, [&](const ZEOMathPoint& corner) {
        return sign * side.plane.GetSignedDistance(corner) > _Tolerance.GetResolution();
      });
    };
    if (isBeyond(1) && isBeyond(-1)) cutting.Append(&side.body);
  }
  return cutting;
}

// Returns a body around all finite bodies, outside of which infinite planes are cut off, or null if there are no
// infinite ones.
ZEOBody* Engine::Enclose(const ZEOListPtrZEOBody& bodies) {
  ZEOListPtrZEOBody finite;
  for (ZEOBody* body : bodies) {
    if (!body->IsInfinite()) finite.Append(body);
  }
  if (finite.Size() == bodies.Size()) return nullptr;
  ZEOQDPolySubOperator enclosure(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyEnclosureTopOper(&_PolyFactory, topData, finite);
  });
  if (!enclosure) return nullptr;
  // Grows with the resolution: 0.001 gives a thickness of 1.
  enclosure->SetThicknessValue(1000 * _Tolerance.GetResolution());
  return enclosure.Run() == S_OK ? _Created.Add(enclosure.TakeResult()) : nullptr;
}

// Replaces the stored cells of the partition by their images in the overlay.
void Engine::FollowOutputs(const Overlay& overlay) {
  overlay.Follow(_OutputAdditionalFaces, &_OutputAdditionalKinds);
  overlay.Follow(_AdditionalFaces);
  overlay.Follow(_LidFaces);
  const auto addFaces = [&](const ZEOBody& body, ZEOListPtrZEOFace& faces) {
    for (ZEOCell* face : body.GetCells(2)) faces.Append(static_cast<ZEOFace*>(face));
  };
  // The lists first receive the faces of the flow bodies, because the overlay's journal starts
  // from those. Follow then replaces them by what they became. A side that was left out of the
  // overlay has no entry there and stays in the list as itself.
  if (_WorkingFlowBox) addFaces(*_WorkingFlowBox, _BoxFaces);
  for (const ZEOBody* body : _WorkingFlowPartition) addFaces(*body, _DividingFaces);
  for (const FlowSide& side : _ReadFlowSides) addFaces(side.body, _DividingFaces);
  overlay.Follow(_BoxFaces);
  overlay.Follow(_DividingFaces);
  _Containers.Follow([&](ZEOCell& volume) { return overlay.GetImages(volume); });
}

// ---------------------------------------------------------------------------------------------------------------------
// The volumes of the flow

ZEOBody* Engine::BuildFlowBody(const Overlay& overlay, const ZEOBody& room, const ZEOBody* otherMatter) {
  const ZEOSetOfPtr inBox = GetSetOfVolumes(_WorkingFlowBox), inRoom = GetSetOfVolumes(&room);
  const ZEOSetOfPtr inOtherMatter = GetSetOfVolumes(otherMatter);
  // What blocks the flow depends on the room. With containers the room is what they yielded, so
  // only the other matter blocks. Around an exterior wrap the volumes of the wrap block. Otherwise
  // the room is the whole partition, and its volumes known as matter do.
  const ZEOSetOfPtr& matter = _Containers.AreRequested() ? inOtherMatter : _ExteriorWrap ? inRoom : _SetOfMatterVolumes;
  const ZEOMapOfPtrToInt nbSides = CountFlowSides(overlay);

  ZEOListPtrZEOCell kept;
  for (ZEOCell* volume : overlay.body.GetCells(3)) {
    ZEOListPtrZEOGeometry origins = overlay.journal.GetFirsts(*volume, ZEOKVXJournal::OrItself);
    // The volume may belong to an operand. The journal then only names what the other operands had there.
    origins.Append(volume);
    // A volume must lie on the requested side of all planes: with three flow sides, a count of 2
    // isn't enough.
    if (_FlowSides.Size() > 0 && nbSides.Get(volume) != _FlowSides.Size()) continue;
    if (_WorkingFlowBox && !HoldsAny(inBox, origins)) continue;
    // The second condition confines the flow to the room if containers are wanted without
    // cavities, even where the flow box reaches further.
    if (HoldsAny(matter, origins) || (_ContainersWithoutCavities && !HoldsAny(inRoom, origins))) continue;
    kept.Append(volume);
  }
  ZEOBody* flow = _Created.Add(overlay.kit.CreateBodyFromVolumes(kept, 0));
  if (flow && _KeepOnlyLidCavities) flow = KeepLumpsWithLids(*flow);
  return flow && !_ExteriorWrap ? MergeCavitiesSharingNewFaces(*flow) : flow;
}

// Returns for each volume the number of flow sides on whose requested side it lies.
ZEOMapOfPtrToInt Engine::CountFlowSides(const Overlay& overlay) const {
  ZEOMapOfPtrToInt counts;
  for (const FlowSide& side : _ReadFlowSides) {
    ZEOSetOfPtr cutLumps;
    ZEOListPtrZEOCell volumes = GetVolumesBeside(side, overlay, cutLumps);
    for (const ZEODomain* lump : overlay.body.GetDomains(3)) {
      ZEOMathPoint middle;
      // Cut lumps are skipped so that their volumes aren't counted twice for one side. A lump
      // without an inner point isn't counted, so its volumes don't reach the full number.
      if (cutLumps.Contains(lump) || lump->GetInnerPoint(middle) < 0) continue;
      // With sign -1, a point at distance -5 gives 5 and is on the requested side, while one at 5
      // gives -5 and is not.
      if (side.sign * side.plane.GetSignedDistance(middle) <= _Tolerance.GetResolution()) continue;
      for (ZEOCell* volume : lump->GetOrientedCells()) volumes.Append(volume);
    }
    for (const ZEOCell* volume : volumes) counts.Set(volume, counts.Get(volume) + 1);
  }
  return counts;
}

// Returns the volumes on the requested side of the plane: from the faces that the plane has left in the overlay, all
// that can be reached without crossing it. `cutLumps` receives the lumps that the plane cuts.
ZEOListPtrZEOCell Engine::GetVolumesBeside(const FlowSide& side, const Overlay& overlay, ZEOSetOfPtr& cutLumps) const {
  ZEOTopMathEvalToolKit evalToolKit(_Tolerance, _Configuration.Get());
  const ZEOListPtrZEOCell faces = overlay.GetImages(side.face);
  ZEOSetOfPtr border, reached;
  // The border is complete before the search starts, so that it can't slip through a face of the
  // plane that hasn't been visited yet.
  for (const ZEOCell* face : faces) border.Insert(face);
  ZEOListPtrZEOCell volumes;
  const auto reach = [&](ZEOVolume* volume) {
    // The null check covers a face with no volume on that side. Insert returns S_OK only for a new
    // volume, which keeps the list free of duplicates and lets the search end.
    if (volume && reached.Insert(volume) == S_OK) volumes.Append(volume);
  };
  for (ZEOCell* cell : faces) {
    const auto& face = static_cast<const ZEOFace&>(*cell);
    const ZEOLump* lump = overlay.kit.GetLump(face);
    ZEOMathPoint point;
    ZEOMathDirection normal;
    if (!lump || !evalToolKit.EstimateCenterPointAndNormalOnFaceSupport(face, point, normal)) continue;
    cutLumps.Insert(lump);
    ZEOVolume *first = nullptr, *second = nullptr;
    overlay.kit.GetVolumesOfFace(face, first, second);
    // `first` is the volume that the normal of the face points to. If that normal opposes the
    // plane's and the sign is -1, the product is positive and `first` is on the requested side.
    reach(side.sign * (normal * side.plane.GetNormal()) > 0 ? first : second);
  }
  // The list grows while it is read, so its size is asked for again in each pass. The loop ends
  // when no volume has an unreached neighbour.
  for (int rank = 1; rank <= volumes.Size(); ++rank) {
    ZEOListPtrZEOVolume neighbours;
    ZEOListPtrZEOFace between;
    overlay.kit.GetNeighbours(static_cast<const ZEOVolume&>(*volumes[rank]), neighbours, between);
    for (int next = 1; next <= neighbours.Size(); ++next) {
      // The two lists run in parallel: between[next] is the face that leads to neighbours[next].
      if (!border.Contains(between[next])) reach(neighbours[next]);
    }
  }
  return volumes;
}

// Faces that close an opening, and the border of the flow box, also count as lids.
ZEOBody* Engine::KeepLumpsWithLids(ZEOBody& flow) {
  ZEOSetOfPtr lids;
  for (const ZEOFace* face : _LidFaces) lids.Insert(face);
  for (int rank = 1; rank <= _OutputAdditionalFaces.Size(); ++rank) {
    if (_OutputAdditionalKinds[rank] == 1) lids.Insert(_OutputAdditionalFaces[rank]);
  }
  for (const ZEOFace* face : _BoxFaces) lids.Insert(face);
  for (ZEODomain* lump : flow.GetDomains()) {
    const ZEOListPtrZEOCell faces = lump->GetCells(2);
    if (std::ranges::none_of(faces, [&](const ZEOCell* face) { return lids.Contains(face); })) flow.RemoveDomain(*lump);
  }
  // Lumps are removed from the body that was passed in. Null makes TakeFlow end without a result.
  return flow.IsUsable() ? &flow : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

// Transfers the journal of the overlay. Flow sides stay as they are. Volumes are only named if that was requested;
// those that come from no container have no sources. A container that stays whole has no other source, even if it lies
// in the flow box.
void Engine::ReportOverlay(const Overlay& overlay, const ZEOListPtrZEOBody& operands,
                           ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOGeometry firsts, lasts;
  ZEOSetOfPtr ofContainers;
  for (const ZEOCell* volume : _SolidMatter) ofContainers.Insert(volume);
  // Gives volumes of the operands an entry of their own before the overlay's entries lead on from
  // them. Volumes that the journal already traces to a source keep it.
  for (const ZEOBody* body : operands) {
    if (!_VolumeJournalMode) break;
    for (ZEOCell* volume : body->GetCells(3)) {
      if (journal.FindFirsts(volume, firsts) == S_OK) continue;
      ofContainers.Contains(volume) ? journal.ReportKeeping(volume) : journal.ReportCreation({}, volume);
    }
  }
  ZEOSetOfPtr sides;
  for (const ZEOBody* side : _FlowSides) {
    for (const ZEOCell* cell : side->GetCells()) sides.Insert(cell);
  }
  for (const ZEOKVXJournal* item = overlay.journal.Next(nullptr); item; item = overlay.journal.Next(item)) {
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    const auto isVolume = [](ZEOGeometry* object) { return ZEOKVXCast<ZEOVolume>(object) != nullptr; };
    if (!_VolumeJournalMode && (std::ranges::any_of(firsts, isVolume) || std::ranges::any_of(lasts, isVolume)))
      continue;
    // Counts down because RemoveAt moves up the entries behind the removed one.
    for (int rank = lasts.Size(); rank > 0; --rank) {
      if (ofContainers.Contains(lasts[rank])) lasts.RemoveAt(rank);
    }
    // What a flow side leaves in the overlay is reported as created from it, since any other type
    // would say that the side itself was changed. An entry in which nothing came from the side is
    // dropped for the same reason.
    const bool isFromSide = HoldsAny(sides, firsts);
    if (isFromSide && lasts.Size() == 0) continue;
    journal.Report(isFromSide ? ZEOKVXJournal::Creation : item->GetType(), firsts, lasts);
  }
}

// Reports as deleted what the journal leads to, or doesn't mention, and the result doesn't contain.
void Engine::ReportLostCells(const ZEOCellHashTable& result, const ZEOListPtrZEOCell& ofInputs,
                             ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOGeometry lost, named, ends;
  const auto addLost = [&](ZEOGeometry* object) {
    const auto* cell = ZEOKVXCast<ZEOCell>(object);
    if (!cell || result.Locate(cell) || journal.IsDeleted(cell)) return;
    // Volumes are created from faces, which still exist.
    journal.FindLasts(cell, ends, ZEOKVXJournal::OrItself);
    // A cell with a successor of its own dimension isn't lost; its successor is checked instead.
    // If a face is split in two and only one part is in the result, the other part is reported and
    // the original face is not.
    const bool isReplaced = std::ranges::any_of(ends, [&](const ZEOGeometry* end) {
      return end != object && static_cast<const ZEOCell*>(end)->GetDimension() == cell->GetDimension();
    });
    if (!isReplaced) lost.Append(object);
  };
  for (ZEOCell* cell : ofInputs) addLost(cell);
  for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    item->GetLastObjs(named);
    for (ZEOGeometry* object : named) addLost(object);
  }
  // Deletions are gathered first, so the journal doesn't change while it is walked. The same cell
  // can be named by several entries, hence the duplicates.
  lost.RemoveDuplicates();
  if (lost.Size() > 0) journal.ReportDeletion(lost);
}
