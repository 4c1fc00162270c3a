// Sculpting: finds what lies between the skin and the bodies to sew, or in the imprints.

#include <algorithm>
#include <memory>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingVolumes.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "public/ZEOQDPolyVolumeByTrimTopOper.h"

using Ext = ZEOQDPolySculptingVolumes;

static constexpr int NotIntersecting = 6601;

// ---------------------------------------------------------------------------------------------------------------------
// Bodies to sew

HRESULT Ext::ComputeCutAndFillBodies() {
  const double end = 45.0, share = (end - _Progress) / std::max<std::size_t>(_Inputs.bodiesToSew.size(), 1);
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    for (const Side side : {Cut, Fill}) {
      if (sewn.connecting[side] && TrimSide(sewn, side, share / 2) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

// Makes the volume that the skin, the body to sew and the connecting body enclose.
HRESULT Ext::TrimSide(const BodyToSew& sewn, Side side, double share) {
  ZEOBody& connecting = *sewn.connecting[side];
  const short sign = side == Cut ? 1 : -1;
  ZEOQDPolySubOperator trim(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyVolumeByTrimTopOper(&_PolyFactory, topData, _Inputs.skin, sewn.body, sign * sewn.orientation,
                                            -sign * GetSkinOrientation());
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
  if (_Inputs.stopper) trim->AddStopperBody(_Inputs.stopper, _Inputs.anchoringLength, {}, {});

  const double start = std::exchange(_Progress, _Progress + share);
  TrySubOperator(trim, start, _Progress);
  if (HasBeenInterrupted()) return E_FAIL;
  ZEORef<ZEOError> error(trim.TakeError());
  _LiesOnSkin = _LiesOnSkin || (!error && !trim.GetResult());
  if (FailToTrim(error.Detach()) < 0) return E_FAIL;
  AddPiece(side, trim, _Sides[side].pieces);
  return S_OK;
}

// Returns what the tools cut off from voids of the body.
ZEOListPtrZEOBody Ext::TrimVoids(ZEOBody& voids) {
  ZEOListPtrZEOBody pieces;
  const auto trimBy = [&](ZEOBody* tool, short orientation, ZEOBody* connecting) {
    ZEOQDPolySubOperator trim(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyVolumeByTrimTopOper(&_PolyFactory, topData, &voids, tool, orientation, GetSkinOrientation());
    });
    if (trim && connecting) trim->SetBodyToJoin(connecting, 1, 0);
    if (TryRunStep(trim, 1.0) == S_OK) pieces.Append(_Working.Add(trim.TakeResult()));
  };
  for (const BodyToSew& sewn : _Inputs.bodiesToSew) {
    if (sewn.connecting[Cut]) trimBy(sewn.body, sewn.orientation, sewn.connecting[Cut]);
  }
  for (const ImprintBody& imprint : _Inputs.imprints[Cut]) {
    if (imprint.body->GetDimension() == 2) trimBy(imprint.body, imprint.orientation, nullptr);
  }
  return pieces;
}

// Bodies that don't meet are no failure. For other errors, the locations show where the bodies don't fit together.
HRESULT Ext::FailToTrim(ZEOError* taken) {
  ZEORef<ZEOError> error(taken);
  if (!error || error->GetId() == NotIntersecting) return S_OK;
  const auto* ofInput = dynamic_cast<const ZEOTopOpInError*>(error.Get());
  if (!ofInput) {
    SetPendingError(error.Detach());
    return E_FAIL;
  }
  std::vector<ZEOQDPolyErrorLocation> locations;
  for (const ZEOKVXDiagnosis* diagnosis : ofInput->GetDiagnosisList()) {
    ZEOQDPolyErrorLocation& location = locations.emplace_back();
    diagnosis->GetLocation(location.first, location.second);
  }
  if (locations.empty()) locations.emplace_back();  // so that the reason is reported
  return FailToFit(locations);
}

HRESULT Ext::FailToFit(const std::vector<ZEOQDPolyErrorLocation>& locations) {
  ZEOQDPolyReason reason = Restriction;
  reason.atLocations = "QDPolyInPolySculptingOpInconsistentOperand_ERR_9213";
  SetPendingError(ZEOQDPolyCreateError(reason, locations));
  return E_FAIL;
}

// Takes over only that part of the step's journal that leads to the faces of its result: what is deleted here may be
// needed elsewhere.
void Ext::AddPiece(Side side, ZEOQDPolySubOperatorBase& step, ZEOListPtrZEOBody& pieces) {
  ZEOBody* piece = _Working.Add(step.TakeResult());
  if (!piece) return;
  pieces.Append(piece);
  for (ZEOCell* face : piece->GetCells(2)) {
    const ZEOListPtrZEOGeometry origins = step.GetJournal()->GetFirsts(*face, ZEOKVXJournal::OrItself);
    if (origins.Size() == 0) _Sides[side].journal->ReportCreation({}, face);
    if (origins.Size() == 0 || (origins.Size() == 1 && origins[1] == face)) continue;
    _Sides[side].journal->Report(ZEOKVXJournal::Modification, origins, {face});
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Imprints

// An imprint that has nothing in common with the body has no effect. What a stopper has in common with it is cut out.
HRESULT Ext::ImprintBodies() {
  for (const Side side : {Cut, Fill}) {
    for (const ImprintBody& imprint : _Inputs.imprints[side]) {
      if (Imprint(side, imprint, _Sides[side].pieces) < 0) return E_FAIL;
    }
  }
  for (ZEOBody* stopper : _Inputs.stoppers) {
    if (Imprint(Cut, {stopper, ZEOOrientationUnknown}, _StopperPieces) < 0) return E_FAIL;
  }
  return S_OK;
}

// Closed shells count as what they enclose.
HRESULT Ext::Imprint(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces) {
  ZEOBody* volume = imprint.body->GetDimension() == 3 ? imprint.body : nullptr;
  if (!volume) volume = FillWithMatter(*imprint.body);
  if (!volume) return ImprintSurface(side, imprint, pieces);
  const int nbPieces = pieces.Size();
  if (ImprintVolume(side, *volume, pieces) < 0) return E_FAIL;
  if (&pieces != &_Sides[side].pieces) return S_OK;
  _Sides[side].imprintVolumes.Append(volume);
  if (pieces.Size() == nbPieces) _Sides[side].unusedImprints.Append(volume);
  return S_OK;
}

ZEOBody* Ext::FillWithMatter(ZEOBody& shells) {
  for (const ZEODomain* shell : shells.GetDomains(2)) {
    if (!static_cast<const ZEOShell&>(*shell).IsClosed()) return nullptr;
  }
  ZEOQDPolySubOperator fill(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, topData, &shells);
  });
  return TryRunStep(fill, 1.0) == S_OK ? _Working.Add(fill.TakeResult()) : nullptr;
}

// Cuts out what lies in the matter, or fills in the rest. The oriented normals of volumes point into the matter, those
// of surfaces out of it.
HRESULT Ext::ImprintVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces) {
  if (HasWalls()) return ImprintTouchingVolume(side, volume, pieces);
  const ZEODynSplitType kept = (side == Cut) == _Inputs.isVolumic ? ZEOSplitPositiveSideOnly : ZEOSplitNegativeSideOnly;
  ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, &volume, _Inputs.body, kept);
  });
  if (!split) return E_FAIL;
  split->SetSelectionMode(ZEODynRemoveMode);
  split->DisableSimplifMode();
  split->DisableOperandsPersistency();
  split->EnableCopyModeForCutting();
  ZEOBody* uncut = &volume;
  if (TryRunStep(split, 1.0) == S_OK) {
    uncut = TakeUncutLumps(volume, split);
    AddPiece(side, split, pieces);
  }
  if (HasBeenInterrupted()) return E_FAIL;
  return uncut && _Inputs.isVolumic ? ImprintTouchingVolume(side, *uncut, pieces) : S_OK;
}

// Returns the lumps of which the split has left nothing, or null if there are none.
ZEOBody* Ext::TakeUncutLumps(const ZEOBody& volume, const ZEOQDPolySubOperatorBase& split) {
  ZEOSetOfPtr sources;
  for (const ZEOGeometry* source : FindSources(split.GetResult()->GetCells(2), *split.GetJournal())) {
    sources.Insert(source);
  }
  ZEOBody* uncut = nullptr;
  for (ZEODomain* lump : volume.GetDomains(3)) {
    const ZEOListPtrZEOCell faces = lump->GetCells(2);
    if (std::ranges::any_of(faces, [&](const ZEOCell* face) { return sources.Contains(face); })) continue;
    if (!uncut) uncut = _Working.Add(_PolyFactory.CreateBody());
    uncut->AddDomain(*lump);
  }
  return uncut;
}

// The skin doesn't cut an imprint that ends in it, but bounds it, and an imprint inside the matter becomes a void.
// Walls between volumes mustn't cut the imprint, either.
HRESULT Ext::ImprintTouchingVolume(Side side, ZEOBody& volume, ZEOListPtrZEOBody& pieces) {
  ZEOQDPolySubOperator choose(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, side == Cut ? ZEOBoolIntersection : ZEOBoolRemoval,
                                       &volume, _Inputs.body);
  });
  if (TryRunStep(choose, 1.0) != S_OK) return HasBeenInterrupted() ? E_FAIL : S_OK;
  const auto isOnSkin = [&](const ZEOCell* face) {
    const ZEOListPtrZEOGeometry origins = choose.GetJournal()->GetFirsts(*face, ZEOKVXJournal::OrItself);
    return std::ranges::any_of(origins, [&](const ZEOGeometry* origin) {
      return _Inputs.body->IsHolding(static_cast<const ZEOCell&>(*origin));
    });
  };
  ZEOBody& chosen = *choose.GetResult();
  for (ZEODomain* lump : chosen.GetDomains()) {
    if (side == Fill && std::ranges::none_of(lump->GetCells(2), isOnSkin)) chosen.RemoveDomain(*lump, 1);
  }
  if (chosen.GetNbDomains() > 0) AddPiece(side, choose, pieces);
  return S_OK;
}

// Treats the surface like a body to sew that needs no connecting body.
HRESULT Ext::ImprintSurface(Side side, const ImprintBody& imprint, ZEOListPtrZEOBody& pieces) {
  const short sign = side == Cut ? 1 : -1;
  ZEOQDPolySubOperator trim(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyVolumeByTrimTopOper(&_PolyFactory, topData, _Inputs.skin, imprint.body,
                                            sign * imprint.orientation, -sign * GetSkinOrientation());
  });
  if (!trim) return E_FAIL;
  if (TryRunStep(trim, 1.0) == S_OK) AddPiece(side, trim, pieces);
  return HasBeenInterrupted() ? E_FAIL : S_OK;
}
