#include "ZEOQDPolyRibbonRungs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPlane.h"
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

// Both wires, and the rungs at the ends of open ones: what lies around the ribbon.
class Outline {
 public:
  explicit Outline(const ZEOQDPolyFacingWires& wires);

  // The rung lies between the wires, as far as that can be told. It may touch them at its ends alone, and in a plane it
  // must not lie outside.
  bool Encloses(const Bar& rung) const;

 private:
  void PutOnPlane(std::vector<Bar>& bars);
  Bar GetOnPlane(const Bar& bar) const;
  static bool DoTouch(const Bar& rung, const Bar& bar, double tolerance);
  bool IsInside(const ZEOMathPoint& place) const;

  const double _Tolerance;
  std::optional<ZEOMathPlane> _Plane;  // Where all lies in one. Then the bars stand in its frame.
  ZEOBoxTree _Boxes;
  std::vector<Bar> _Bars;  // in the order of the tree
};

// The bars run around the ribbon.
Outline::Outline(const ZEOQDPolyFacingWires& wires) : _Tolerance(wires.GetLayout(0).GetResolution()) {
  std::vector<Bar> bars;
  for (const int side : {0, 1}) {
    const Layout& layout = wires.GetLayout(side);
    for (const Layout::Stretch& stretch : layout.GetStretches(0, layout.GetLength())) {
      const ZEOListValZEOMathPoint points = stretch.edge->GetPolyPoints(stretch.orientation);
      for (int k = 2; k <= points.Size(); ++k) {
        const Bar bar{points[k - 1], points[k]};
        bars.push_back(side == 0 ? bar : Bar{bar.to, bar.from});
      }
    }
  }
  if (!wires.IsClosed()) {
    const Bar start = GetRung(wires, wires.GetPairs().front());
    bars.push_back({start.to, start.from});
    bars.push_back(GetRung(wires, wires.GetPairs().back()));
  }
  PutOnPlane(bars);
  std::vector<ZEOMathBox> boxes;
  boxes.reserve(bars.size());
  for (const Bar& bar : bars) boxes.push_back(bar.GetBox());
  for (const int number : _Boxes.Build(boxes)) _Bars.push_back(bars[number]);
}

void Outline::PutOnPlane(std::vector<Bar>& bars) {
  const ZEOMathPoint origin = bars.front().from;
  ZEOMathVector area;
  for (const Bar& bar : bars) area = area + ((bar.from - origin) ^ (bar.to - origin));
  if (area.Norm() <= _Tolerance * _Tolerance) return;
  const ZEOMathPlane plane(origin, area);
  const auto isOnPlane = [&](const Bar& bar) { return std::fabs(plane.GetSignedDistance(bar.from)) <= _Tolerance; };
  if (!std::ranges::all_of(bars, isOnPlane)) return;
  _Plane = plane;
  for (Bar& bar : bars) bar = GetOnPlane(bar);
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

// By the bars to the right of the place.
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

// At an end they may meet, but not run along each other.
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

// Closed wires may have few vertices, or one, none of which sees what it faces. Then points of their polylines serve,
// the nearest ones that see each other. Empty when vertices are needed.
std::vector<Pair> FindNearestRung(const ZEOQDPolyFacingWires& wires, const Outline& outline) {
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
    if (!reference || !outline.Encloses({reference->point, target.point})) continue;
    least = square;
    nearest = {{reference->place, target.place}};
  }
  return nearest;
}

// Inside an edge, to a point of its polyline when that is nearer than the resolution: a cut beside it would leave a bar
// that is too short.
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
  const Outline outline(wires);
  const std::vector<Pair>& pairs = wires.GetPairs();
  std::vector<Pair> rungs;
  for (const Pair& pair : pairs) {
    const bool isEnd = &pair == &pairs.front() || &pair == &pairs.back();
    if (isEnd && wires.IsClosed() && &pair == &pairs.back()) continue;
    const Bar rung = GetRung(wires, pair);
    const bool hasLength = rung.from.DistanceTo(rung.to) >= wires.GetLayout(0).GetResolution();
    if ((isEnd && !wires.IsClosed()) || !hasLength || outline.Encloses(rung)) rungs.push_back(pair);
  }
  if (rungs.empty()) rungs = FindNearestRung(wires, outline);
  if (rungs.empty()) return pairs;
  for (Pair& rung : rungs) {
    rung = {MoveToPoint(wires.GetLayout(0), rung.reference), MoveToPoint(wires.GetLayout(1), rung.target)};
  }
  if (wires.IsClosed()) CloseTurn(wires, rungs);
  return rungs;
}
