#include "public/ZEOQDPolySplitShellTopOper.h"

#include <algorithm>
#include <vector>

#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBasicSplitShellTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

class ZEOQDPolySplitShellTopExt : public ZEOQDPolyBasicSplitShellTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySplitShellTopExt, "PolySplitShell")

  ZEOQDPolySplitShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& splitter,
                            short side)
      : ZEOQDPolyBasicSplitShellTopExt(factory, topData, body, splitter, side) {}

  int RunOperator() override;

 private:
  HRESULT FailWithoutCut();
  HRESULT FailWhereCutsEnd();
  HRESULT FailWithWires(const ZEOListPtrZEOBody& wires);
  template <class Visit>
  void VisitEndsInside(ZEOBody& wires, ZEOBody& support, Visit&& visit);
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySplitShellTopExt::RunOperator() {
  Clear();
  const bool isWire = _Operands[1]->IsHomogeneous(1),
             isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
  if (_HalfSpaceMode && !isWire && !isPlane) {
    return Fail("TopOpInHybOpSplitHalfSpace_ERR_7565", "ZEOTopologicalOperators");
  }
  // Cuts that end inside the body can't be made longer yet.
  if (_ExtrapolOperand[0] && !isPlane && FailWhereCutsEnd() < 0) return E_FAIL;

  const bool isOneSide = _Options.side == 1 || _Options.side == -1;
  const HRESULT code = Split(static_cast<short>(isWire && isOneSide ? -_Options.side : _Options.side));
  if (code == S_FALSE && !GetResult()) return FailWithoutCut();
  if (code >= 0) return S_OK;
  if (GetPendingError() || HasBeenInterrupted()) return E_FAIL;
  if (ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[0])) {
    return Fail("TopOpInHybOpInvalidSideSplitInput_ERR_7566", "ZEOTopologicalOperators");
  }
  FailWhereCutsEnd();
  return E_FAIL;
}

HRESULT ZEOQDPolySplitShellTopExt::FailWithoutCut() {
  const bool isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
  return Fail(isPlane ? "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560" : "TopOpInHybOpBodyNotIntersecting_ERR_6601",
              "ZEOTopologicalOperators");
}

// Leaves an error that shows the wires along which the splitter ends inside the body, or says that they don't meet.
HRESULT ZEOQDPolySplitShellTopExt::FailWhereCutsEnd() {
  ZEOBody* cut = _Operands[1];
  ZEOQDPolySubOperator intersect(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return cut->IsHomogeneous(1) ? nullptr
                                 : ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, _Operands[0], cut);
  });
  if (intersect) {
    if (RunSubOperator(intersect, 0.0, 5.0) < 0) return E_FAIL;
    cut = intersect.GetResult();
    if (!cut) return FailWithoutCut();
  }
  // An end that lies inside both bodies is none of the splitter.
  std::vector<ZEOMathPoint> floating;
  if (intersect) {
    VisitEndsInside(*cut, *_Operands[1], [&](const ZEOMathPoint& end, ZEODomain&) { floating.push_back(end); });
  }
  ZEOListPtrZEODomain wires;
  ZEOListPtrZEOBody located;
  VisitEndsInside(*cut, *_Operands[0], [&](const ZEOMathPoint& end, ZEODomain& wire) {
    const auto isHere = [&](const ZEOMathPoint& other) { return end.DistanceTo(other) < GetOverlayTolerance(); };
    if (wires.Locate(&wire) || std::ranges::any_of(floating, isHere)) return;
    wires.Append(&wire);
    located.Append(ZEOTopTools::CreateBodyWithTheSameTypeOf(wire, &_PolyFactory));
    located[located.Size()]->AddDomain(wire);
  });
  return located.Size() > 0 ? FailWithWires(located) : S_OK;
}

// Of the open wires that lie on the support all ends that don't lie on its free border.
template <class Visit>
void ZEOQDPolySplitShellTopExt::VisitEndsInside(ZEOBody& wires, ZEOBody& support, Visit&& visit) {
  ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &wires, &support);
  });
  ZEOListPtrZEOCell ends;
  ZEOListPtrZEODomain domains;
  if (!layDown || TrySubOperator(layDown, 0.0, 5.0) != S_OK) return;
  layDown->IsResultDisconnectingTargetBody(ends, domains);
  for (int i = 1; i <= ends.Size(); ++i) {
    ZEOMathPoint place;
    if (static_cast<const ZEOVertex*>(ends[i])->GetPoint(place) >= 0) visit(place, *domains[i]);
  }
}

// The bodies hold one wire each.
HRESULT ZEOQDPolySplitShellTopExt::FailWithWires(const ZEOListPtrZEOBody& wires) {
  constexpr const char *catalogue = "QDPolyOperators", *failure = "QDPolyInPolyBodySplitShells_ERR_9205";
  const ZEOUnicodeString message = ZEOMsgCatalog::BuildMessage(catalogue, failure);
  ZEORef<ZEOKVXDiagnosis> diagnosis(new ZEOKVXDiagnosis(failure, catalogue));
  diagnosis->SetNLSRequestParams(message);
  diagnosis->SetLocation(wires, {});
  auto* error = new ZEOTopOpInError("QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216", catalogue);
  error->SetNLSRequestParams(message);
  error->SetDiagnosisList({diagnosis.Get()});
  SetPendingError(error);
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySplitShellTopOper)

using Oper = ZEOQDPolySplitShellTopOper;

void Oper::SetExtrapolationMode(unsigned char on) { GetExtension().SetExtrapolationMode(on); }
void Oper::SetKeepHalfSpaceMode(unsigned char on) { GetExtension().SetKeepHalfSpaceMode(on); }
void Oper::SetLyingOnMode(unsigned char on) { GetExtension().SetLyingOnMode(on); }
void Oper::SetUntouchedDomainsRemoveMode(unsigned char on) { GetExtension().SetUntouchedDomainsRemoveMode(on); }
void Oper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}
void Oper::SetContactThreshold(double threshold) { GetExtension().SetContactThreshold(threshold); }
void Oper::DisableOperandsPersistency() { GetExtension().DisableOperandsPersistency(); }

ZEOQDPolySplitShellTopOper* ZEOCreatePolySplitShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                           ZEOBody* splitter, short side) {
  if (!factory || !body || !splitter) return nullptr;
  const bool isPolyhedral = ZEOQDPolyArePolyhedral(body), isSplitterPolyhedral = ZEOQDPolyArePolyhedral(splitter);
  if (isSplitterPolyhedral ? !isPolyhedral && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(body) : !isPolyhedral) {
    return nullptr;
  }
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  if (!isSplitterPolyhedral && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(splitter) &&
      !ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, splitter)) {
    return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySplitShellTopOper>(factory, topData, *body, *splitter, side);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySplitShell(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* loaded = ZEOCreatePolySplitShellTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1), 0);
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolySplitShellTopExt&>(loaded->GetPolyOperExtension());
    extension.recordedCells = ZEOQDPolyTopLoader::Select<ZEOCell>(loader.GetReadInputs());
  }
  return loader.Finish(loaded);
}
