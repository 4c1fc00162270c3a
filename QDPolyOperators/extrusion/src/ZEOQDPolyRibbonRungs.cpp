#include "ZEOQDPolyRibbonRungs.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>
#include <optional>
#include <tuple>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "extrusion/ZEOQDPolyFacingWires.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;
using Layout = ZEOQDPolyWireLayout;
using Pair = ZEOQDPolyWirePairs::Pair;
using Rung = ZEOQDPolyRibbonRung;

struct Bar {
  ZEOMathPoint from, to;

  ZEOMathBox GetBox() const { return {from, to}; }
  bool IsNear(const ZEOMathPoint& point, double tolerance) const {
    return Distance::SqDistanceMin_PointSegment(point, from, to, 0) < tolerance * tolerance;
  }
  bool EndsNear(const ZEOMathPoint& point, double tolerance) const {
    return std::min(point.DistanceTo(from), point.DistanceTo(to)) < tolerance;
  }
};

ZEOMathPoint GetPoint(const Layout& layout, double place) {
  ZEOMathPoint point;
  if (const ZEOVertex* vertex = layout.GetVertexAt(place)) {
    vertex->GetPoint(point);
  } else {
    ZEOCrvParam param;
    layout.GetEdgeAt(place, param)->GetPolyCurve()->EvalPoint(param, point);
  }
  return point;
}

Bar GetRung(const ZEOQDPolyFacingWires& wires, const Pair& pair) {
  return {GetPoint(wires.GetLayout(0), pair.reference), GetPoint(wires.GetLayout(1), pair.target)};
}

// The outline of the ribbon: both wires and, if they are open, the rungs at their ends.
class Outline {
 public:
  explicit Outline(const ZEOQDPolyFacingWires& wires);

  // Returns whether the rung lies between the wires, as far as this can be determined. It may only touch them at its
  // ends, and in a plane, it mustn't lie outside.
  bool Encloses(const Bar& rung) const;
  bool IsFlat() const { return _Plane.has_value(); }

 private:
  void PutOnPlane();
  Bar GetOnPlane(const Bar& bar) const;
  static bool DoTouch(const Bar& rung, const Bar& bar, double tolerance);
  bool IsInside(const ZEOMathPoint& place) const;

  const double _Tolerance;
  std::optional<ZEOMathPlane> _Plane;  // if everything lies in one; bars then have its coordinates
  ZEOBoxTree _Boxes;
  std::vector<Bar> _Bars;  // in the order of the tree
};

// The bars run around the ribbon.
Outline::Outline(const ZEOQDPolyFacingWires& wires) : _Tolerance(wires.GetLayout(0).GetResolution()) {
  for (const int side : {0, 1}) {
    const Layout& layout = wires.GetLayout(side);
    for (const Layout::Stretch& stretch : layout.GetStretches(0, layout.GetLength())) {
      const ZEOListValZEOMathPoint points = stretch.edge->GetPolyPoints(stretch.orientation);
      for (int k = 2; k <= points.Size(); ++k) {
        const Bar bar{points[k - 1], points[k]};
        _Bars.push_back(side == 0 ? bar : Bar{bar.to, bar.from});
      }
    }
  }
  if (!wires.IsClosed()) {
    const Bar start = GetRung(wires, wires.GetPairs().front());
    _Bars.push_back({start.to, start.from});
    _Bars.push_back(GetRung(wires, wires.GetPairs().back()));
  }
  PutOnPlane();
  _Boxes.BuildAndSort(_Bars, [](const Bar& bar) { return bar.GetBox(); });
}

void Outline::PutOnPlane() {
  const ZEOMathPoint origin = _Bars.front().from;
  ZEOMathVector area;
  for (const Bar& bar : _Bars) area = area + ((bar.from - origin) ^ (bar.to - origin));
  if (area.Norm() <= _Tolerance * _Tolerance) return;
  const ZEOMathPlane plane(origin, area);
  const auto isOnPlane = [&](const Bar& bar) { return std::fabs(plane.GetSignedDistance(bar.from)) <= _Tolerance; };
  if (!std::ranges::all_of(_Bars, isOnPlane)) return;
  _Plane = plane;
  for (Bar& bar : _Bars) bar = GetOnPlane(bar);
}

Bar Outline::GetOnPlane(const Bar& bar) const {
  const ZEOMathPoint2D from = _Plane->Project(bar.from), to = _Plane->Project(bar.to);
  return {{from.GetX(), from.GetY(), 0}, {to.GetX(), to.GetY(), 0}};
}

bool Outline::Encloses(const Bar& bar) const {
  const Bar rung = _Plane ? GetOnPlane(bar) : bar;
  const ZEOMathBox box = rung.GetBox();
  bool isTouched = false;
  _Boxes.ForEach([&](const ZEOMathBox& other) { return !isTouched && box.IsIntersecting(other, _Tolerance); },
                 [&](int place) { isTouched = isTouched || DoTouch(rung, _Bars[place], _Tolerance); });
  return !isTouched && (!_Plane || IsInside(rung.from + 0.5 * (rung.to - rung.from)));
}

// Counts the bars on the right of the point.
bool Outline::IsInside(const ZEOMathPoint& place) const {
  bool isInside = false;
  const ZEOMathBox ray(place, {_Boxes.GetBox().GetHigh().GetX(), place.GetY(), 0});
  _Boxes.ForEach([&](const ZEOMathBox& box) { return ray.IsIntersecting(box); },
                 [&](int number) {
                   const auto& [from, to] = _Bars[number];
                   if ((from.GetY() > place.GetY()) == (to.GetY() > place.GetY())) return;
                   const double share = (place.GetY() - from.GetY()) / (to.GetY() - from.GetY());
                   if (std::lerp(from.GetX(), to.GetX(), share) > place.GetX()) isInside = !isInside;
                 });
  return isInside;
}

// At an end of the rung, both may meet, but not run along each other.
bool Outline::DoTouch(const Bar& rung, const Bar& bar, double tolerance) {
  const bool meetsStart = bar.IsNear(rung.from, tolerance), meetsEnd = bar.IsNear(rung.to, tolerance);
  if (meetsStart && meetsEnd) return true;
  if (!meetsStart && !meetsEnd) {
    return Distance::SqDistanceMin_SegmentSegment(rung.from, rung.to, bar.from, bar.to, 0) < tolerance * tolerance;
  }
  const auto isOnRung = [&](const ZEOMathPoint& end) {
    return rung.IsNear(end, tolerance) && !rung.EndsNear(end, tolerance);
  };
  return isOnRung(bar.from) || isOnRung(bar.to);
}

// Returns whether the rungs certainly lie between the wires. This is true for most ribbons, and saves a search. Between
// two neighbouring rungs, both wires have to be straight, or one of them is an arc around a point of the other one. All
// these faces have to turn in the same direction around the ribbon's normal, so that none covers another one.
bool AreSideBySide(const ZEOQDPolyFacingWires& wires, const std::vector<Rung>& all, const std::vector<Bar>& rungs) {
  const double tolerance = wires.GetLayout(0).GetResolution();
  const std::size_t count = wires.IsClosed() ? rungs.size() : rungs.size() - 1;
  ZEOMathVector area;
  const auto getNext = [&](std::size_t k) -> const Bar& { return rungs[(k + 1) % rungs.size()]; };
  for (std::size_t k = 0; k < count; ++k) {
    area = area + ((getNext(k).to - rungs[k].from) ^ (rungs[k].to - getNext(k).from));
  }
  const ZEOMathDirection normal(area);
  // A triangle without a side doesn't count.
  const auto isSound = [&](const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
    const ZEOMathVector side = b - a;
    return side.Norm() < tolerance || (side ^ (c - a)) * normal > tolerance * std::max(side.Norm(), c.DistanceTo(a));
  };
  // Checks one side from rung k to the next one, together with an end of these rungs on the other wire.
  const auto isSideSound = [&](std::size_t k, int side, const ZEOMathPoint& other, bool isOtherStill) {
    const Layout& layout = wires.GetLayout(side);
    double Pair::*const place = side == 0 ? &Pair::reference : &Pair::target;
    const double start = all[k].pair.*place,
                 end = all[(k + 1) % rungs.size()].pair.*place + (k + 1 < rungs.size() ? 0 : layout.GetLength());
    const auto isSoundBar = [&](const ZEOMathPoint& from, const ZEOMathPoint& to) {
      return side == 0 ? isSound(from, to, other) : isSound(to, from, other);
    };
    const ZEOMathPoint &from = side == 0 ? rungs[k].from : rungs[k].to,
                       &to = side == 0 ? getNext(k).from : getNext(k).to;
    if (std::fabs(end - start - from.DistanceTo(to)) < tolerance) return isSoundBar(from, to);
    for (const Layout::Stretch& stretch : layout.GetStretches(start, end)) {
      if (!isOtherStill || !stretch.isWhole) return false;
      const ZEOListValZEOMathPoint points = stretch.edge->GetPolyPoints(stretch.orientation);
      for (int point = 2; point <= points.Size(); ++point) {
        if (!isSoundBar(points[point - 1], points[point])) return false;
      }
    }
    return true;
  };
  for (std::size_t k = 0; k < count; ++k) {
    const Bar &rung = rungs[k], &next = getNext(k);
    if (!isSideSound(k, 0, rung.to, rung.to.DistanceTo(next.to) < tolerance) ||
        !isSideSound(k, 1, next.from, rung.from.DistanceTo(next.from) < tolerance)) {
      return false;
    }
  }
  return true;
}

// A point of a polyline, with its place on the wire.
struct Place {
  ZEOMathPoint point;
  double place;
};

// Returns the points of one turn, without the end.
std::vector<Place> GetPlaces(const Layout& layout) {
  std::vector<Place> places;
  double start = 0;
  for (const Layout::Stretch& edge : layout.GetStretches(0, layout.GetLength())) {
    const ZEOListValZEOMathPoint points = edge.edge->GetPolyPoints(edge.orientation);
    double place = start;
    for (int k = 1; k < points.Size(); ++k) {
      places.push_back({points[k], place});
      place += points[k].DistanceTo(points[k + 1]);
    }
    start += std::fabs(edge.to.GetParam() - edge.from.GetParam());
  }
  return places;
}

// Closed wires may have so few vertices that none of them sees its counterpart. In this case, returns the nearest
// points of the polylines that see each other. Returns nothing if vertices are required.
std::vector<Pair> FindNearestRung(const ZEOQDPolyFacingWires& wires, const Outline& outline) {
  std::vector<Place> places[2];
  for (const int side : {0, 1}) {
    if (wires.KeepsToVertices(side)) return {};
    places[side] = GetPlaces(wires.GetLayout(side));
  }
  std::vector<ZEOMathBox> boxes;
  for (const Place& place : places[0]) boxes.push_back({place.point, place.point});
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(boxes);
  std::vector<Pair> nearest;
  double least = std::numeric_limits<double>::infinity();
  for (const Place& target : places[1]) {
    const Place* reference = nullptr;
    double square = least;
    tree.FindSmallest(
        square, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(target.point); },
        [&](int place) {
          const Place& candidate = places[0][order[place]];
          const double squareHere = candidate.point.SquareDistanceTo(target.point);
          if (squareHere >= square) return;
          square = squareHere;
          reference = &candidate;
        });
    if (!reference || !outline.Encloses({reference->point, target.point})) continue;
    least = square;
    nearest = {{reference->place, target.place}};
  }
  return nearest;
}

// Inside an edge, returns the place of a polyline's point if it is nearer than the resolution. A cut beside it would
// leave a bar that is too short.
double MoveToPoint(const Layout& layout, double place) {
  if (layout.GetVertexAt(place)) return place;
  ZEOCrvParam param;
  const ZEOGeoPolyCurve* curve = layout.GetEdgeAt(place, param)->GetPolyCurve();
  for (const int rank : {param.GetArcNumber(), param.GetArcNumber() + 1}) {
    ZEOCrvParam point;
    if (curve->GetPointParam(rank, point) < 0) continue;
    const double distance = point.GetParam() - param.GetParam();
    if (std::fabs(distance) >= layout.GetResolution()) continue;
    const double end = *std::ranges::upper_bound(layout.GetVertexPlaces(), place);
    return place + (layout.GetStretch(place, end).to < param ? -distance : distance);
  }
  return place;
}

// Returns whether two rungs and everything between them lie on one line.
bool HasNoArea(const ZEOQDPolyFacingWires& wires, const Pair& from, const Pair& to) {
  const double tolerance = wires.GetLayout(0).GetResolution();
  const Bar first = GetRung(wires, from), second = GetRung(wires, to);
  const ZEOMathVector way = first.to - first.from;
  const double length = way.Norm();
  if (length < tolerance || second.from.DistanceTo(second.to) < tolerance) return false;
  const auto isInLine = [&](const ZEOMathPoint& point) {
    return ((point - first.from) ^ way).Norm() < tolerance * length;
  };
  const auto isStraight = [&](double stretch, const ZEOMathPoint& start, const ZEOMathPoint& end) {
    return std::fabs(stretch - start.DistanceTo(end)) < tolerance;
  };
  return isInLine(second.from) && isInLine(second.to) &&
         isStraight(to.reference - from.reference, first.from, second.from) &&
         isStraight(to.target - from.target, first.to, second.to);
}

// Returns the common part of two rungs on one line.
std::optional<Pair> FindCommonPart(const ZEOQDPolyFacingWires& wires, const Pair& from, const Pair& to) {
  const Bar before = GetRung(wires, from), behind = GetRung(wires, to);
  const ZEOMathDirection way(before.to - before.from);
  const double length = before.from.DistanceTo(before.to), low = (behind.from - before.from) * way,
               high = (behind.to - before.from) * way;
  if (std::min(length, high) - std::max(0.0, low) <= wires.GetLayout(0).GetResolution()) return std::nullopt;
  return Pair{low > 0 ? to.reference : from.reference, high > length ? from.target : to.target};
}

// Removes points at which the line is straight, as a copy of the line may have lost them.
void RemoveStraightPlaces(std::vector<Place>& places, double tolerance) {
  std::vector<Place> kept{places.front()};
  for (std::size_t k = 1; k + 1 < places.size(); ++k) {
    const ZEOMathPoint &before = kept.back().point, &point = places[k].point, &behind = places[k + 1].point;
    const bool isStraight = (point - before) * (behind - point) > 0 &&
                            Distance::SqDistanceMin_PointSegment(point, before, behind, 0) < tolerance * tolerance;
    if (!isStraight) kept.push_back(places[k]);
  }
  kept.push_back(places.back());
  places = std::move(kept);
}

// A copy of a wire may have been moved along some legs inside its edges. Adds pairs at the ends of these legs.
std::vector<Pair> AddEndsOfLegs(const ZEOQDPolyFacingWires& wires) {
  const std::vector<Pair>& pairs = wires.GetPairs();
  if (wires.KeepsToVertices(0) || wires.KeepsToVertices(1)) return pairs;
  const double tolerance = wires.GetLayout(0).GetResolution();
  std::vector<Place> all[2];
  for (const int side : {0, 1}) {
    all[side] = GetPlaces(wires.GetLayout(side));
    const std::size_t count = wires.IsClosed() ? all[side].size() : 0;
    for (std::size_t k = 0; k < count; ++k) {
      const Place place = all[side][k];
      all[side].push_back({place.point, place.place + wires.GetLayout(side).GetLength()});
    }
  }
  std::vector<Pair> result;
  for (std::size_t step = 0; step + 1 < pairs.size(); ++step) {
    const Pair &from = pairs[step], &to = pairs[step + 1];
    result.push_back(from);
    const Bar start = GetRung(wires, from), end = GetRung(wires, to);
    const auto getBetween = [&](int side, const Place& first, const Place& last) {
      std::vector<Place> between{first};
      const auto begin = std::ranges::upper_bound(all[side], first.place + tolerance, {}, &Place::place);
      between.insert(between.end(), begin,
                     std::ranges::lower_bound(begin, all[side].end(), last.place - tolerance, {}, &Place::place));
      between.push_back(last);
      RemoveStraightPlaces(between, tolerance);
      return between;
    };
    if (to.reference - from.reference < 2 * tolerance || to.target - from.target < 2 * tolerance) continue;
    const auto references = getBetween(0, {start.from, from.reference}, {end.from, to.reference}),
               targets = getBetween(1, {start.to, from.target}, {end.to, to.target});
    const ZEOMathVector way = start.to - start.from;
    const auto isCopy = [&](const Place& place, const Place& copy) {
      return (copy.point - place.point - way).Norm() < tolerance;
    };
    if (way.Norm() < tolerance || !std::ranges::equal(references, targets, isCopy)) continue;
    const auto isAlongWay = [&](std::size_t bar) {
      const ZEOMathVector leg = references[bar + 1].point - references[bar].point;
      return (leg ^ way).Norm() < tolerance * way.Norm();
    };
    for (std::size_t k = 1; k + 1 < references.size(); ++k) {
      if (isAlongWay(k - 1) != isAlongWay(k)) result.push_back({references[k].place, targets[k].place});
    }
  }
  result.push_back(pairs.back());
  return result;
}

// Returns the pairs of one turn, beginning with the given one.
std::vector<Pair> Rotate(const ZEOQDPolyFacingWires& wires, const std::vector<Pair>& pairs, std::size_t start) {
  std::vector<Pair> rotated;
  for (std::size_t k = 0; k + 1 < pairs.size(); ++k) {
    Pair pair = pairs[(start + k) % (pairs.size() - 1)];
    for (const auto& [side, place] : {std::pair(0, &Pair::reference), {1, &Pair::target}}) {
      const Layout& layout = wires.GetLayout(side);
      pair.*place = layout.GetInFirstTurn(pair.*place);
      if (k > 0 && pair.*place < rotated.back().*place) pair.*place += layout.GetLength();
    }
    rotated.push_back(pair);
  }
  return rotated;
}

std::vector<Rung> PassLegsAlongRungs(const ZEOQDPolyFacingWires& wires) {
  std::vector<Pair> pairs = AddEndsOfLegs(wires);
  if (wires.IsClosed()) {
    std::size_t start = 0;
    while (start + 2 < pairs.size() && HasNoArea(wires, pairs[start], pairs[start + 1])) ++start;
    const bool isInLeg = pairs.size() > 2 && HasNoArea(wires, pairs[pairs.size() - 2], pairs.back());
    pairs = Rotate(wires, pairs, isInLeg ? start + 1 : 0);
  }
  std::vector<Rung> rungs;
  for (std::size_t first = 0, last; first < pairs.size(); first = last + 1) {
    last = first;
    while (last + 1 < pairs.size() && HasNoArea(wires, pairs[last], pairs[last + 1])) ++last;
    const Pair &from = pairs[first], &to = pairs[last];
    const bool isStart = !wires.IsClosed() && first == 0, isEnd = !wires.IsClosed() && last + 1 == pairs.size();
    if (first == last) {
      rungs.push_back({from});
      continue;
    }
    if (isStart || isEnd) {
      if (isEnd) rungs.push_back({from});
      if (isStart) rungs.push_back({to});
      continue;
    }
    if (const std::optional<Pair> common = FindCommonPart(wires, from, to)) {
      rungs.push_back({*common});
    } else {
      rungs.push_back({from, true});
      rungs.push_back({to});
    }
  }
  return rungs;
}

std::vector<Rung> GetRungs(const ZEOQDPolyFacingWires& wires) {
  std::vector<Rung> rungs;
  for (const Pair& pair : wires.GetPairs()) rungs.push_back({pair});
  if (wires.IsClosed()) rungs.pop_back();
  return rungs;
}

// Replaces the rungs at both ends of a leg by one, if the leg runs along them. It then lies between two faces, which
// meet where these rungs have a part in common.
std::vector<Rung> JoinRungsAlongLegs(const ZEOQDPolyFacingWires& wires, const std::vector<Rung>& all) {
  std::vector<Rung> rungs = {all.front()};
  for (std::size_t k = 1; k < all.size(); ++k) {
    const bool isBesideEnd = !wires.IsClosed() && (rungs.size() == 1 || k + 1 == all.size());
    Rung& last = rungs.back();
    std::optional<Pair> common;
    if (!isBesideEnd && !last.isBeforeGap && HasNoArea(wires, last.pair, all[k].pair)) {
      common = FindCommonPart(wires, last.pair, all[k].pair);
    }
    if (common) {
      last = {*common, all[k].isBeforeGap};
    } else {
      rungs.push_back(all[k]);
    }
  }
  return rungs;
}

// Removes rungs that lead across the wires.
std::vector<Rung> KeepRungsBetween(const ZEOQDPolyFacingWires& wires, std::vector<Rung> all) {
  std::vector<Bar> bars;
  const auto findBars = [&] {
    bars.clear();
    for (const Rung& rung : all) bars.push_back(GetRung(wires, rung.pair));
  };
  findBars();
  if (AreSideBySide(wires, all, bars)) return all;
  const Outline outline(wires);
  if (!outline.IsFlat()) {
    all = JoinRungsAlongLegs(wires, all);
    findBars();
  }
  std::vector<Rung> rungs;
  for (std::size_t k = 0; k < all.size(); ++k) {
    if (k % 1024 == 1023) ZEOBarOfRun::CheckForCancel();
    const bool isEnd = !wires.IsClosed() && (k == 0 || k + 1 == all.size());
    const bool isBesideGap = all[k].isBeforeGap || (!rungs.empty() && rungs.back().isBeforeGap);
    const bool hasLength = bars[k].from.DistanceTo(bars[k].to) >= wires.GetLayout(0).GetResolution();
    if (isEnd || isBesideGap || !hasLength || outline.Encloses(bars[k])) rungs.push_back(all[k]);
  }
  if (rungs.empty()) {
    for (const Pair& pair : FindNearestRung(wires, outline)) rungs.push_back({pair});
  }
  return rungs.empty() ? all : rungs;
}

// Adds the first rung again, a turn later.
void CloseTurn(const ZEOQDPolyFacingWires& wires, std::vector<Rung>& rungs) {
  Pair turn{};
  for (const auto& [side, place] : {std::pair(0, &Pair::reference), {1, &Pair::target}}) {
    const Layout& layout = wires.GetLayout(side);
    turn.*place = layout.GetLength();
    if (rungs.front().pair.*place < turn.*place) continue;
    for (Rung& rung : rungs) rung.pair.*place = layout.GetInFirstTurn(rung.pair.*place);
  }
  const Pair& first = rungs.front().pair;
  rungs.push_back({{first.reference + turn.reference, first.target + turn.target}});
}

// If a wire begins along the end of an open ribbon, there is nothing between them. The ribbon then begins after this
// leg.
void PassLegsAlongEnds(const ZEOQDPolyFacingWires& wires, std::vector<Rung>& rungs) {
  if (wires.IsClosed() || rungs.size() < 3) return;
  const double tolerance = wires.GetLayout(0).GetResolution();
  for (int end = 0; end < 2; ++end) {
    const Bar side = GetRung(wires, rungs.front().pair);
    for (const auto& [place, from, to] :
         {std::tuple(&Pair::reference, &Bar::from, &Bar::to), {&Pair::target, &Bar::to, &Bar::from}}) {
      const ZEOMathVector way = side.*to - side.*from;
      std::size_t first = 0;
      while (first + 2 < rungs.size()) {
        const ZEOMathVector leg = GetRung(wires, rungs[first + 1].pair).*from - side.*from;
        const bool isAlong =
            leg * way > 0 && leg.Norm() < way.Norm() - tolerance && (leg ^ way).Norm() < tolerance * way.Norm();
        if (!isAlong) break;
        ++first;
      }
      for (std::size_t k = 0; k < first; ++k) rungs[k].pair.*place = rungs[first].pair.*place;
    }
    std::ranges::reverse(rungs);  // for the other end, and back again
  }
}

// Returns whether places never decrease from rung to rung. Due to rounding, the last one may step back a little.
[[maybe_unused]] bool GoOn(const ZEOQDPolyFacingWires& wires, const std::vector<Rung>& rungs) {
  const double least = -wires.GetLayout(0).GetResolution();
  return std::ranges::adjacent_find(rungs, [least](const Rung& rung, const Rung& next) {
           return std::min(next.pair.reference - rung.pair.reference, next.pair.target - rung.pair.target) < least;
         }) == rungs.end();
}

}  // namespace

std::vector<Rung> ZEOQDPolyFindRibbonRungs(const ZEOQDPolyFacingWires& wires) {
  // On closed wires, these are the rungs of one turn.
  std::vector<Rung> rungs = wires.MayHaveGaps() ? PassLegsAlongRungs(wires) : GetRungs(wires);
  PassLegsAlongEnds(wires, rungs);
  rungs = KeepRungsBetween(wires, rungs);
  for (auto& [pair, isBeforeGap] : rungs) {
    pair = {MoveToPoint(wires.GetLayout(0), pair.reference), MoveToPoint(wires.GetLayout(1), pair.target)};
  }
  if (wires.IsClosed()) CloseTurn(wires, rungs);
  assert(GoOn(wires, rungs));
  return rungs;
}
