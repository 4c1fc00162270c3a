#include "OpenWireParallel.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

void OpenWireParallel::Choose(std::vector<Step>& steps, bool hasHoles) {
  if (IsLeftOver(steps)) {
    for (Step& step : steps) step.source = nullptr;
    return;
  }
  const auto endsRun = [](const Step& a, const Step& b) { return a.source && !b.source; };
  const auto end = std::ranges::adjacent_find(steps, endsRun);
  if (end == steps.end()) return;
  std::ranges::rotate(steps, end + 1);
  if (std::ranges::adjacent_find(steps, endsRun) == steps.end()) return;
  const Crossing crossing = FindCrossing();
  if (crossing == ThereAndBack || (crossing == InLoops && hasHoles)) return;

  std::ranges::rotate(steps, steps.begin() + FindWayAround(steps, true).first);
  const Stretch parallel = FindParallel(steps);
  for (int k = 0; k < std::ssize(steps); ++k) {
    if (k < parallel.first || k >= parallel.behind) {
      steps[k].source = nullptr;
    } else if (!steps[k].source) {
      Source& between = _sources.emplace_back(*steps[k - 1].source);
      between.from = between.to;
      between.start = between.end;
      between.couplesStart = between.couplesEnd = 0;
      steps[k].source = &between;
    }
  }
}

// Returns whether the loop is shorter than the offset everywhere on it.
bool OpenWireParallel::IsLeftOver(const std::vector<Step>& steps) const {
  if (!_isOnBisectors) return false;
  const double length = FindLongest(steps, [](int) { return true; }).length;
  return std::ranges::all_of(
      steps, [length](const Step& step) { return !step.source || length < std::abs(step.source->start.offset); });
}

// Finds whether the wire crosses itself, and how. Ignores most loops that the offset fills.
OpenWireParallel::Crossing OpenWireParallel::FindCrossing() {
  if (_crossing) return *_crossing;
  ZEOPolyPolygon2D wire;
  ZEOPolyVertex2D *last = nullptr, *next;
  ZEOPolyBar2D* copy;
  for (const ZEOPolyBar2D& bar : _wire.GetBars()) {
    const Source& source = *static_cast<const Source*>(Poly::GetAttribute(&bar));
    if (!source.cell) break;  // the way back
    if (!last) wire.AddVertex(source.start.place, last);
    const auto* end = static_cast<const Source*>(Poly::GetAttribute(bar.GetEnd()));
    if (!end->isEnd && source.end.place.DistanceTo(last->position) < 2 * std::abs(source.end.offset)) continue;
    wire.AddVertex(source.end.place, next);
    wire.AddBar(last, next, copy);
    last = next;
  }
  ZEOQDPolyOffsetWireEngineObserver2D observer(_sources);
  wire.RegisterObserver(&observer);
  const bool isArranged = ZEOPolyArrangement2D({}).Run(wire) >= 0;
  _crossing = !isArranged || observer.HasMergedBars() ? ThereAndBack : observer.HasChanges() ? InLoops : Nowhere;
  return *_crossing;
}

// `steps` must begin with the part around the start of the open wire.
OpenWireParallel::Stretch OpenWireParallel::FindParallel(const std::vector<Step>& steps) const {
  int first = 0, behind = FindWayAround(steps, false).behind;
  while (first < behind && !steps[first].source) ++first;
  while (first < behind && !steps[behind - 1].source) --behind;
  const auto isBetween = [&](int k) { return first <= k && k < behind; };
  const Stretch between = FindLongest(steps, isBetween);
  const Stretch around = FindLongest(steps, [&](int k) { return steps[k].source && !isBetween(k); });
  // If the ends of a bend cross, the part between them is shorter than the part around it. On bisectors, the other side
  // of the outline is the wire itself.
  return !_isOnBisectors && around.length > 2 * between.length ? around : between;
}

// Finds where the outline runs around the start of an open wire, or around its end, or around what is left nearest to
// that.
OpenWireParallel::Stretch OpenWireParallel::FindWayAround(const std::vector<Step>& steps, bool isStart) {
  const auto getPlace = [&](int k) {
    const auto* source = static_cast<const Source*>(Poly::GetAttribute(steps[k].bar));
    return !source ? std::numeric_limits<int>::max() : isStart ? source->place : -source->place;
  };
  int nearest = std::numeric_limits<int>::max();
  for (int k = 0; k < std::ssize(steps); ++k) nearest = std::min(nearest, getPlace(k));
  return FindLongest(steps, [&](int k) { return getPlace(k) == nearest; });
}

// Returns the longest stretch whose steps are all inside.
template <class Predicate>
OpenWireParallel::Stretch OpenWireParallel::FindLongest(const std::vector<Step>& steps, const Predicate& isInside) {
  const int count = static_cast<int>(steps.size());
  Stretch longest, stretch;
  for (int k = 0; k < count; ++k) {
    if (!isInside(k)) {
      stretch = {k + 1, k + 1, 0};
      continue;
    }
    stretch.behind = k + 1;
    stretch.length += steps[k].start->position.DistanceTo(steps[(k + 1) % count].start->position);
    if (longest.behind == 0 || stretch.length > longest.length) longest = stretch;
  }
  return longest;
}
