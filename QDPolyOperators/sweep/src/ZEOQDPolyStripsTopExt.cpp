#include "ZEOQDPolyStripsTopExt.h"

#include <algorithm>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "sweep/ZEOQDPolySweepWireCoupling.h"

using Ext = ZEOQDPolyStripsTopExt;

std::unique_ptr<Ext::Engine> Ext::MakeEngineBetween(const ZEORawCollint& steps,
                                                    ZEOQDPolySweepWireCoupling& coupling) const {
  ZEOBody *from = nullptr, *to = nullptr;
  std::vector<ZEOQDPolyCouple> couples;
  if (coupling.ComputeCouplingFromRanks(steps) < 0 || coupling.GetCoupling(from, to, couples) < 0) return nullptr;
  auto engine = std::make_unique<Engine>(_PolyFactory, *from, _ProfilePlane, GetSoftwareConfiguration());
  engine->SetOffsetWire(*to);
  engine->SetCouples(couples);
  engine->options.leadsBack = coupling.LeadsBack();
  return engine;
}

bool Ext::DoesShellTouchItself(ZEOBody& shells) const {
  if (shells.GetNbDomains() == 1) return _ToolKit.IsSelfIntersecting(shells, 1);
  ZEOQDPolyWorkingObjects alone;
  return std::ranges::any_of(shells.GetDomains(), [&](const ZEODomain* shell) {
    ZEOBody* const body = alone.Add(CreateBodyFromListOfCells(shell->GetCells(2)));
    return !body || _ToolKit.IsSelfIntersecting(*body, 1);
  });
}

HRESULT Ext::TakeFailure(Engine& engine) {
  if (ZEOError* error = engine.TakeError()) SetPendingError(error);
  if (engine.HasBeenInterrupted()) Interrupt();
  return ExplainError("QDPolyInPolySweepDraftOpe_ERR_9201");
}
