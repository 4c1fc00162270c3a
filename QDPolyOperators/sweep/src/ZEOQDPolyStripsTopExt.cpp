/*
 * Splits wires into groups, sets up an engine for the strip between two bodies of wires, tests
 * shells for contact with themselves and passes an engine's failure on to the operator. The
 * grouping works with disjoint sets, where shared vertices, equal heights and common sheets each
 * join wires. These links add up: if A touches B, and B borders a sheet with C, all three form one
 * group.
 */
#include "ZEOQDPolyStripsTopExt.h"

#include <algorithm>
#include <cmath>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "sweep/ZEOQDPolySweepWireCoupling.h"

using Ext = ZEOQDPolyStripsTopExt;

std::unique_ptr<Ext::Engine> Ext::MakeEngineBetween(const ZEORawCollint& steps,
                                                    ZEOQDPolySweepWireCoupling& coupling) const {
  ZEOBody *from = nullptr, *to = nullptr;
  std::vector<ZEOQDPolyCouple> couples;
  // The coupling has to be computed before it is read. If either call fails, the result is null.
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
    // In a body of its own, a shell isn't tested against its neighbours. If that body can't be
    // created, the shell counts as touching itself.
    ZEOBody* const body = alone.Add(CreateBodyFromListOfCells(shell->GetCells(2)));
    return !body || _ToolKit.IsSelfIntersecting(*body, 1);
  });
}

std::vector<ZEOBody*> Ext::GroupWiresByLevel(ZEOBody& wires, const ZEOBody* sheets, bool haveOneProfile,
                                             ZEOQDPolyWorkingObjects& made) const {
  const ZEOListPtrZEODomain all = wires.GetDomains();
  if (all.Size() < 2) return {&wires};
  const double resolution = _Tolerance.ResolutionForLengthTest();
  ZEODisjointSets sets(all.Size());
  ZEOMapOfPtrToInt wireAt;
  std::vector<std::pair<double, int>> levels;  // height and index of each closed wire that lies at one height
  for (int k = 1; k <= all.Size(); ++k) {
    for (const ZEOCell* vertex : all[k]->GetCells(0)) {
      // The map numbers wires from 1, as 0 stands for no wire below, but the sets count from 0.
      if (wireAt.Insert(vertex, k) != S_OK) sets.Join(k - 1, wireAt.Get(vertex) - 1);
    }
    const auto* wire = ZEOKVXCast<ZEOWire>(all[k]);
    if (!haveOneProfile || !wire || !wire->IsClosed()) continue;
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (const ZEOCell* edge : wire->GetCells(1)) {
      for (const ZEOMathPoint& point : static_cast<const ZEOEdge*>(edge)->GetPolyPoints()) {
        low = std::min(low, _ProfilePlane.GetSignedDistance(point));
        high = std::max(high, _ProfilePlane.GetSignedDistance(point));
      }
    }
    if (high - low <= resolution) levels.emplace_back(low, k - 1);
  }
  std::ranges::sort(levels);
  for (std::size_t k = 1; k < levels.size(); ++k) {
    // Only neighbours in height are compared, so small steps add up: with a resolution of 0.001,
    // heights 0, 0.0008 and 0.0016 make one group.
    if (levels[k].first - levels[k - 1].first <= resolution) sets.Join(levels[k].second, levels[k - 1].second);
  }
  for (const ZEODomain* sheet : sheets ? sheets->GetDomains() : ZEOListPtrZEODomain()) {
    int first = 0;
    for (const ZEOCell* vertex : sheet->GetCells(0)) {
      const int wire = wireAt.Get(vertex);
      // Joining each wire found to the previous one is enough to link all wires of the sheet.
      if (wire > 0 && first > 0) sets.Join(wire - 1, first - 1);
      if (wire > 0) first = wire;
    }
  }
  std::vector<ZEOBody*> groups;
  std::vector<ZEOBody*> groupOf(all.Size());
  for (int k = 0; k < all.Size(); ++k) {
    ZEOBody*& group = groupOf[sets.Find(k)];
    if (!group) groups.push_back(group = made.Add(_PolyFactory.CreateBody()));
    group->AddDomain(*all[k + 1]);
  }
  // If everything ended up in one group, the caller gets its own body back.
  return groups.size() < 2 ? std::vector<ZEOBody*>{&wires} : groups;
}

HRESULT Ext::TakeFailure(Engine& engine) {
  if (ZEOError* error = engine.TakeError()) SetPendingError(error);
  if (engine.HasBeenInterrupted()) Interrupt();
  return ExplainError("QDPolyInPolySweepDraftOpe_ERR_9201");
}
