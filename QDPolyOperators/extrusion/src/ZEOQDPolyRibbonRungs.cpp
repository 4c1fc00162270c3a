#include "ZEOQDPolyRibbonRungs.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "extrusion/ZEOQDPolyFacingWires.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;
using Layout = ZEOQDPolyWireLayout;
using Pair = ZEOQDPolyWirePairs::Pair;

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

// The bars of both wires, to be asked what comes near them.
class Wires {
 public:
  explicit Wires(const ZEOQDPolyFacingWires& wires);

  // Somewhere between its ends.
  bool IsTouchedBy(const Bar& rung) const;

 private:
  static bool DoTouch(const Bar& rung, const Bar& bar, double tolerance);

  const double _Tolerance;
  ZEOBoxTree _Boxes;
  std::vector<Bar> _Bars;  // in the order of the tree
};

Wires::Wires(const ZEOQDPolyFacingWires& wires) : _Tolerance(wires.GetLayout(0).GetResolution()) {
  std::vector<Bar> bars;
  for (const int side : {0, 1}) {
    for (const auto& [edge, orientation] : wires.GetWire(side).GetOrientedCells<ZEOEdge>()) {
      const ZEOListValZEOMathPoint points = edge->GetPolyPoints();
      for (int k = 2; k <= points.Size(); ++k) bars.push_back({points[k - 1], points[k]});
    }
  }
  std::vector<ZEOMathBox> boxes;
  boxes.reserve(bars.size());
  for (const Bar& bar : bars) boxes.push_back(bar.GetBox());
  for (const int number : _Boxes.Build(boxes)) _Bars.push_back(bars[number]);
}

bool Wires::IsTouchedBy(const Bar& rung) const {
  const ZEOMathBox box = rung.GetBox();
  bool isTouched = false;
  _Boxes.ForEach([&](const ZEOMathBox& other) { return !isTouched && box.IsIntersecting(other, _Tolerance); },
                 [&](int place) { isTouched = isTouched || DoTouch(rung, _Bars[place], _Tolerance); });
  return isTouched;
}

// At an end they may meet, but not run along each other.
bool Wires::DoTouch(const Bar& rung, const Bar& bar, double tolerance) {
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

// Closed wires may have few vertices, or one, none of which sees what it faces. Then points of their polylines serve,
// the nearest ones that see each other. Empty when vertices are needed.
std::vector<Pair> FindNearestRung(const ZEOQDPolyFacingWires& wires, const Wires& bars) {
  struct Place {
    ZEOMathPoint point;
    double place;
  };
  std::vector<Place> places[2];
  for (const int side : {0, 1}) {
    if (wires.KeepsToVertices(side)) return {};
    const Layout& layout = wires.GetLayout(side);
    double start = 0;
    for (const Layout::Stretch& stretch : layout.GetStretches(0, layout.GetLength())) {
      const ZEOListValZEOMathPoint points = stretch.edge->GetPolyPoints(stretch.orientation);
      double place = start;
      for (int k = 1; k < points.Size(); ++k) {
        places[side].push_back({points[k], place});
        place += points[k].DistanceTo(points[k + 1]);
      }
      start += std::fabs(stretch.to.GetParam() - stretch.from.GetParam());
    }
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
          const double own = candidate.point.SquareDistanceTo(target.point);
          if (own >= square) return;
          square = own;
          reference = &candidate;
        });
    if (!reference || bars.IsTouchedBy({reference->point, target.point})) continue;
    least = square;
    nearest = {{reference->place, target.place}};
  }
  return nearest;
}

// From the first pair to the same one a turn later.
void CloseTurn(const ZEOQDPolyFacingWires& wires, std::vector<Pair>& pairs) {
  Pair turn{};
  for (const auto& [side, place] : {std::pair(0, &Pair::reference), {1, &Pair::target}}) {
    const Layout& layout = wires.GetLayout(side);
    turn.*place = layout.GetLength();
    if (pairs.front().*place < turn.*place) continue;
    for (Pair& pair : pairs) pair.*place = layout.GetInFirstTurn(pair.*place);
  }
  pairs.push_back({pairs[0].reference + turn.reference, pairs[0].target + turn.target});
}

}  // namespace

std::vector<Pair> ZEOQDPolyFindRibbonRungs(const ZEOQDPolyFacingWires& wires) {
  const Wires bars(wires);
  const std::vector<Pair>& pairs = wires.GetPairs();
  std::vector<Pair> rungs;
  for (const Pair& pair : pairs) {
    const bool isEnd = &pair == &pairs.front() || &pair == &pairs.back();
    if (isEnd && wires.IsClosed() && &pair == &pairs.back()) continue;
    const Bar rung{GetPoint(wires.GetLayout(0), pair.reference), GetPoint(wires.GetLayout(1), pair.target)};
    const bool hasLength = rung.from.DistanceTo(rung.to) >= wires.GetLayout(0).GetResolution();
    if ((isEnd && !wires.IsClosed()) || !hasLength || !bars.IsTouchedBy(rung)) rungs.push_back(pair);
  }
  if (rungs.empty()) rungs = FindNearestRung(wires, bars);
  if (rungs.empty()) return pairs;
  if (wires.IsClosed()) CloseTurn(wires, rungs);
  return rungs;
}
