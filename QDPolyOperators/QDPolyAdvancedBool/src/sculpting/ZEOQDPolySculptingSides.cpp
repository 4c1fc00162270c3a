// Sculpting: what lies between the skin and the bodies to sew, side by side.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyVolumeByTrimTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

HRESULT Ext::ComputeCutAndFillBodies() {
  const double share = 45.0 / (2.0 * _BodiesToSew.size() + 1.0);
  for (const BodyToSew& sewn : _BodiesToSew) {
    for (const Side side : {Cut, Fill}) {
      if (sewn.connecting[side] && TrimSide(sewn, side, share) < 0) return E_FAIL;
    }
    // Of a split skin nothing of them is left.
    if (!SplitsSkin()) continue;
    for (ZEOBody* body : {sewn.body, sewn.connecting[Cut], sewn.connecting[Fill]}) {
      if (body) _DeletedCells.Append(CollectCells(*body));
    }
  }
  return S_OK;
}

// The volume that skin, body to sew and connecting body enclose. Its faces of the connecting body belong to the new
// skin. So do those of the body to sew when there is no connecting body on the other side, else the whole body does.
HRESULT Ext::TrimSide(const BodyToSew& sewn, Side side, double share) {
  ZEOBody& connecting = *sewn.connecting[side];
  const bool isAlone = !sewn.connecting[Cut] || !sewn.connecting[Fill];
  const short sign = side == Cut ? 1 : -1, skinOrientation = _IsVolumic ? -1 : 1;
  ZEOQDPolySubOperator trim(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyVolumeByTrimTopOper(&_PolyFactory, topData, _Skin, sewn.body, sign * sewn.orientation,
                                            -sign * skinOrientation);
  });
  if (!trim) return E_FAIL;
  const SideOptions& asked = options.sides[side];
  if (options.footprintMode == 0) {
    trim->SetBodyToJoin(&connecting, !asked.isOnlyForInlay, asked.ignoresUnconnectedLumps);
  } else {
    const int mode = GetFootprintMode(side);
    const double* minLength = options.footprintMinLength ? &*options.footprintMinLength : nullptr;
    trim->SetConnectingShape(connecting, options.footprintDirection, side == Fill, asked.angles.data(),
                             mode != 0 ? mode : -1, minLength, mode == 0 && !asked.isOnlyForInlay,
                             asked.ignoresUnconnectedLumps);
  }
  if (_Stopper) trim->AddStopperBody(_Stopper, _AnchoringLength, {}, {});

  ZEOListPtrZEOCell origins, faces;
  ZEORawCollint orientations;
  trim->RequestResultFacesFromBody(connecting, origins, faces, orientations, 0);
  if (isAlone) trim->RequestResultFacesFromBody(*sewn.body, origins, faces, orientations, 0);

  const double start = std::exchange(_Progress, _Progress + share);
  TrySubOperator(trim, start, _Progress);
  if (FailToTrim(trim.TakeError()) < 0 || HasBeenInterrupted()) return E_FAIL;
  ZEOBody* volume = _Working.Add(trim.TakeResult());
  ReportTrimmedFaces(origins, faces);
  ReportUnusedCells(connecting, origins, volume);
  if (isAlone) ReportUnusedCells(*sewn.body, origins, volume);
  if (!volume) return S_OK;
  _Sides[side].pieces.Append(volume);
  _Sides[side].faces.Append(faces);
  TransferSideJournal(side, *trim.GetJournal(), *volume);
  return S_OK;
}

// Bodies that don't meet are no failure. Others show where they don't fit together.
HRESULT Ext::FailToTrim(ZEOError* taken) {
  constexpr int NotIntersecting = 6601;
  ZEORef<ZEOError> error(taken);
  if (!error || error->GetId() == NotIntersecting) return S_OK;
  const auto* ofInput = dynamic_cast<const ZEOTopOpInError*>(error.Get());
  if (!ofInput) {
    SetPendingError(error.Detach());
    return E_FAIL;
  }
  std::vector<ZEORef<ZEOKVXDiagnosis>> held;
  ZEOListPtrZEOKVXDiagnosis diagnoses;
  for (const ZEOKVXDiagnosis* diagnosis : ofInput->GetDiagnosisList()) {
    ZEOListPtrZEOBody first, second;
    diagnosis->GetLocation(first, second);
    held.emplace_back(new ZEOKVXDiagnosis("QDPolyInPolySculptingOpInconsistentOperand_ERR_9213", "QDPolyOperators"));
    held.back()->SetLocation(first, second);
    diagnoses.Append(held.back().Get());
  }
  ZEOTopOpInError* restriction = MakeRestrictionError();
  restriction->SetDiagnosisList(diagnoses);
  SetPendingError(restriction);
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// What the journals tell of it

// The faces become those of the new skin. Faces without origin were made by the trim.
void Ext::ReportTrimmedFaces(const ZEOListPtrZEOCell& origins, const ZEOListPtrZEOCell& faces) {
  for (int i = 1; i <= faces.Size(); ++i) {
    if (!origins[i]) _NewFaces.Insert(faces[i]);
    if (origins[i] == faces[i]) continue;
    for (ZEOKVXJournalList* journal : GetSkinJournals()) {
      if (origins[i]) journal->Report(ZEOKVXJournal::Modification, {origins[i]}, {faces[i]});
      if (!origins[i]) journal->ReportCreation({}, faces[i]);
    }
  }
}

void Ext::ReportUnusedCells(ZEOBody& body, const ZEOListPtrZEOCell& origins, const ZEOBody* volume) {
  ZEOSetOfPtr used;
  for (const ZEOCell* origin : origins) used.Insert(origin);
  ZEOListPtrZEOGeometry unused;
  for (ZEOGeometry* cell : CollectCells(body)) {
    const bool isUsed = used.Contains(cell) || (volume && volume->IsHolding(static_cast<const ZEOCell&>(*cell)));
    if (!isUsed) unused.Append(cell);
  }
  if (unused.Size() == 0) return;
  for (ZEOKVXJournalList* journal : GetSkinJournals()) journal->ReportDeletion(unused);
}

// Of the journal that made the volume only that counts which leads to its faces.
void Ext::TransferSideJournal(Side side, const ZEOKVXJournalList& journal, const ZEOBody& volume) {
  SideState& state = _Sides[side];
  for (ZEOCell* face : volume.GetCells(2)) {
    ZEOListPtrZEOGeometry origins;
    journal.FindFirsts(face, origins);
    for (const ZEOGeometry* origin : origins) state.sources.Insert(origin);
    if (origins.Size() == 0) {
      state.journal->ReportCreation({}, face);
      _NewFaces.Insert(face);
    } else if (origins.Size() > 1 || origins[1] != face) {
      state.journal->Report(ZEOKVXJournal::Modification, origins, {face});
    }
  }
}
