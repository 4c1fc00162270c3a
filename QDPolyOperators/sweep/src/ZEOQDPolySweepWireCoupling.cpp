/*
 * Records how the wires of one body face those of another, and chains such records into a single
 * coupling. A record is addressed by its rank, counted from 1, and a negative rank uses it
 * backwards. ComputeCouplingFromRanks turns ranks into steps, Compose appends them one after the
 * other, and the outcome stays in _Result until GetCoupling translates its pairs of places into
 * couples of points. So records come first, then the computation, then GetCoupling.
 */
#include "sweep/ZEOQDPolySweepWireCoupling.h"

#include <algorithm>
#include <cstdlib>

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"

namespace {

// Returns whether several points of an edge face a single one.
bool LosesPoints(const ZEOQDPolyCouple& couple) {
  const auto* first = couple[0] ? couple[0]->SafeCastToSetOfEdgePtPositions() : nullptr;
  const auto* last = couple[1] ? couple[1]->SafeCastToSetOfEdgePtPositions() : nullptr;
  if (!first || !last) return false;
  const ZEORawCollint &from = first->GetEdgeCurvePositions(), &to = last->GetEdgeCurvePositions();
  // Positions count from 1 and are compared with their predecessor. With 1, 2, 3 facing 1, 4, 4
  // the third pair shows the loss: 4 repeats while 2 and 3 differ.
  for (int k = 2; k <= std::min(from.Size(), to.Size()); ++k) {
    if (to[k] == to[k - 1] && from[k] != from[k - 1]) return true;
  }
  return false;
}

bool LosesEdges(const ZEOQDPolyFacingWires& facing) {
  using Pair = ZEOQDPolyWirePairs::Pair;
  const auto isLost = [](const Pair& a, const Pair& b) { return a.target == b.target && a.reference != b.reference; };
  return std::ranges::adjacent_find(facing.GetPairs(), isLost) != facing.GetPairs().end();
}

}  // namespace

// Returns the rank of the new record. On failure it returns 0 and records nothing;
// ComputeCouplingFromRanks skips a rank of 0.
int ZEOQDPolySweepWireCoupling::RecordCoupling(ZEOBody& from, ZEOBody& to,
                                               const std::vector<ZEOQDPolyCouple>& couples) {
  Record record{&from, &to, {}, false, false};
  if (ZEOQDPolyFacingWires::Find(from, to, couples, {}, record.facing) < 0) return 0;
  for (ZEOQDPolyFacingWires& facing : record.facing) {
    if (facing.CompleteCoupling() < 0) return 0;
  }
  record.losesParts = std::ranges::any_of(couples, LosesPoints) || std::ranges::any_of(record.facing, LosesEdges);
  _Records.push_back(std::move(record));
  return static_cast<int>(_Records.size());
}

// Links two bodies without any pairs of places. One such step makes the whole composed coupling
// loose.
int ZEOQDPolySweepWireCoupling::RecordLooseStep(ZEOBody& from, ZEOBody& to) {
  _Records.push_back({&from, &to, {}, true, true});
  return static_cast<int>(_Records.size());
}

int ZEOQDPolySweepWireCoupling::RecordCopy(ZEOBody& wires, ZEOBody& copy, const ZEOCloneManager& copier) {
  std::vector<ZEOQDPolyCouple> couples;
  for (ZEOCell* cell : wires.GetCells(0)) {
    // The image is dereferenced below, so the copier must know a vertex for each vertex of the
    // wires.
    auto* image = ZEOKVXCast<ZEOVertex>(copier.ReadImage(cell));
    couples.push_back({ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(static_cast<ZEOVertex&>(*cell))),
                       ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(*image))});
  }
  return RecordCoupling(wires, copy, couples);
}

// Ranks {2, -1} run through record 2 forwards, then through record 1 backwards. Ranks without a
// record are skipped.
HRESULT ZEOQDPolySweepWireCoupling::ComputeCouplingFromRanks(const ZEORawCollint& ranks) {
  std::vector<Step> steps;
  for (const int rank : ranks) {
    const int position = std::abs(rank);
    if (position >= 1 && position <= std::ssize(_Records)) steps.push_back(MakeStep(_Records[position - 1], rank < 0));
  }
  // The first record that loses parts decides: if it is used backwards, the coupling leads back.
  // If none loses parts, it doesn't.
  const auto first = std::ranges::find_if(ranks, [&](int rank) { return rank != 0 && LosesParts(std::abs(rank)); });
  _LeadsBack = first != ranks.end() && *first < 0;
  return Compose(steps);
}

ZEOQDPolySweepWireCoupling::Step ZEOQDPolySweepWireCoupling::MakeStep(const Record& record, bool isReversed) {
  Step step{isReversed ? record.to : record.from, isReversed ? record.from : record.to, {}, record.isLoose};
  const int first = isReversed ? 1 : 0;
  for (const ZEOQDPolyFacingWires& facing : record.facing) {
    // The links keep addresses of wires and layouts, not copies. GetCoupling still reads the
    // layouts, so they must exist until then.
    step.links.push_back({{&facing.GetWire(first), &facing.GetWire(1 - first)},
                          {&facing.GetLayout(first), &facing.GetLayout(1 - first)},
                          isReversed ? facing.GetWirePairs().Reverse() : facing.GetWirePairs()});
  }
  return step;
}

HRESULT ZEOQDPolySweepWireCoupling::Compose(const std::vector<Step>& steps) {
  // Cleared first, so that after a failure GetCoupling finds no body and fails too.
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
  step.isLoose = step.isLoose || next.isLoose;
  // Pairs can't be followed across a loose step, so they are dropped for good and just the bodies
  // are chained.
  if (step.isLoose) {
    step.links.clear();
    step.to = next.to;
    return S_OK;
  }
  for (Link& link : step.links) {
    // The next step has to continue from the very wire where this link ends. A failure may leave
    // the step half changed, but Compose then discards it.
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
  // A loose coupling succeeds with an empty list of couples.
  return from ? S_OK : E_FAIL;
}
