#include "sweep/ZEOQDPolySweepWireCoupling.h"

#include <algorithm>
#include <cstdlib>

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"

int ZEOQDPolySweepWireCoupling::RecordCoupling(ZEOBody& from, ZEOBody& to,
                                               const std::vector<ZEOQDPolyCouple>& couples) {
  Record record{&from, &to, {}};
  std::array<ZEOListPtrZEOWire, 2> wires;
  for (const int side : {0, 1}) {
    for (ZEODomain* domain : (side == 0 ? from : to).GetDomains(1)) {
      if (auto* wire = ZEOKVXCast<ZEOWire>(domain)) wires[side].Append(wire);
    }
  }
  if (ZEOQDPolyFacingWires::Find(wires, couples, {}, record.facing) < 0) return 0;
  for (ZEOQDPolyFacingWires& facing : record.facing) {
    if (facing.CompleteCoupling() < 0) return 0;
  }
  _Records.push_back(std::move(record));
  return static_cast<int>(_Records.size());
}

HRESULT ZEOQDPolySweepWireCoupling::ComputeCouplingFromRanks(const ZEORawCollint& ranks) {
  if (ranks.Size() == 0) return ComputeTotalCoupling();
  std::vector<Step> steps;
  for (const int rank : ranks) {
    const int position = std::abs(rank);
    if (position >= 1 && position <= std::ssize(_Records)) steps.push_back(MakeStep(_Records[position - 1], rank < 0));
  }
  return Compose(steps);
}

HRESULT ZEOQDPolySweepWireCoupling::ComputeTotalCoupling() {
  _Result = {};
  if (_Records.empty() || _Records.front().from != &_StartWire) return E_FAIL;
  if (_Records.size() == 1) return S_FALSE;
  std::vector<Step> steps;
  for (const Record& record : _Records) steps.push_back(MakeStep(record, false));
  return Compose(steps);
}

ZEOQDPolySweepWireCoupling::Step ZEOQDPolySweepWireCoupling::MakeStep(const Record& record, bool isReversed) {
  Step step{isReversed ? record.to : record.from, isReversed ? record.from : record.to, {}};
  const int first = isReversed ? 1 : 0;
  for (const ZEOQDPolyFacingWires& facing : record.facing) {
    step.links.push_back({{&facing.GetWire(first), &facing.GetWire(1 - first)},
                          {&facing.GetLayout(first), &facing.GetLayout(1 - first)},
                          isReversed ? facing.GetWirePairs().Reverse() : facing.GetWirePairs()});
  }
  return step;
}

HRESULT ZEOQDPolySweepWireCoupling::Compose(const std::vector<Step>& steps) {
  _Result = {};
  if (steps.empty()) return E_FAIL;
  Step composed = steps.front();
  for (std::size_t k = 1; k < steps.size(); ++k) {
    if (Append(composed, steps[k]) < 0) return E_FAIL;
  }
  _Result = std::move(composed);
  return S_OK;
}

HRESULT ZEOQDPolySweepWireCoupling::Append(Step& step, const Step& next) {
  if (step.to != next.from) return E_FAIL;
  for (Link& link : step.links) {
    const auto follower = std::ranges::find_if(next.links, [&](const Link& l) { return l.wires[0] == link.wires[1]; });
    if (follower == next.links.end()) return E_FAIL;
    link.pairs = link.pairs.Follow(follower->pairs);
    link.wires[1] = follower->wires[1];
    link.layouts[1] = follower->layouts[1];
    if (link.pairs.Complete(*link.layouts[0], *link.layouts[1], 0) < 0) return E_FAIL;
  }
  step.to = next.to;
  return S_OK;
}

HRESULT ZEOQDPolySweepWireCoupling::GetCouplingFromStart(ZEOBody*& to, std::vector<ZEOQDPolyCouple>& couples) const {
  ZEOBody* from = nullptr;
  return GetCoupling(from, to, couples) == S_OK && from == &_StartWire ? S_OK : E_FAIL;
}

HRESULT ZEOQDPolySweepWireCoupling::GetCoupling(ZEOBody*& from, ZEOBody*& to,
                                                std::vector<ZEOQDPolyCouple>& couples) const {
  from = _Result.from;
  to = _Result.to;
  couples.clear();
  const auto makePoint = [](const ZEOQDPolyWireLayout& layout, double place) {
    if (ZEOVertex* vertex = layout.GetVertexAt(place)) {
      return ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(*vertex));
    }
    ZEOCrvParam param;
    ZEOEdge* edge = layout.GetEdgeAt(place, param);
    return ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyEdgePointParameter(*edge, param));
  };
  for (const Link& link : _Result.links) {
    for (const auto& [first, last] : link.pairs.GetPairs()) {
      couples.push_back({makePoint(*link.layouts[0], first), makePoint(*link.layouts[1], last)});
    }
  }
  return from ? S_OK : E_FAIL;
}
