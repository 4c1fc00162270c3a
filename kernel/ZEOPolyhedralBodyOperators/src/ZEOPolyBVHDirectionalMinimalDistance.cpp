#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHDirectionalMinimalDistance.h"

#include "PairSearch.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Distances = ZEOPolyMathGeoDistanceUtil;

constexpr double Infinite = std::numeric_limits<double>::infinity();

// A triangle seen along a direction, with the heights of its corners.
struct View {
  View(const ZEOMathPoint (&p)[3], const ZEOMathVector& direction) {
    for (int k = 0; k < 3; ++k) {
      height[k] = ZEOMathVector(p[k]) * direction;
      corner[k] = p[k] - height[k] * direction;
    }
  }
  static int Next(int k) { return (k + 1) % 3; }
  // Returns the height at a point that is seen on the bar from corner `k` to the next one.
  double GetHeight(int k, const ZEOMathPoint& seen) const {
    const double length = corner[k].DistanceTo(corner[Next(k)]);
    const double share = length > 0 ? corner[k].DistanceTo(seen) / length : 0;
    return height[k] + share * (height[Next(k)] - height[k]);
  }

  ZEOMathPoint corner[3];
  double height[3];
};

// The gaps between two triangles, on all lines that meet both. Their lengths form one interval. Its ends lie at
// corners, or where bars seem to cross. A triangle seen edge-on has two heights at a point, so its bars are checked,
// too.
class Gaps {
 public:
  Gaps(const ZEOMathPoint (&a)[3], const ZEOMathPoint (&b)[3], const ZEOMathVector& direction, double tolerance)
      : _direction(direction), _near(tolerance * tolerance) {
    const View viewA(a, direction), viewB(b, direction);
    for (int k = 0; k < 3; ++k) {
      FindHeights(viewA.corner[k], viewB, [&](double height) { Add(height - viewA.height[k], a[k]); });
      FindHeights(viewB.corner[k], viewA, [&](double height) {
        const double gap = viewB.height[k] - height;
        Add(gap, b[k] - gap * direction);
      });
      for (int m = 0; m < 3; ++m) AddBars(viewA, k, viewB, m);
    }
  }

  // Returns infinity if no line meets both triangles.
  double GetSmallest() const { return _low > 0 ? _low : _high < 0 ? -_high : 0; }
  // Return the points at the ends of the smallest gap. They aren't valid if it is 0, because the triangles cross then.
  ZEOMathPoint GetPlaceOnA() const { return _low > 0 ? _atLow : _atHigh; }
  ZEOMathPoint GetPlaceOnB() const { return _low > 0 ? _atLow + _low * _direction : _atHigh + _high * _direction; }

 private:
  template <class Add>
  void FindHeights(const ZEOMathPoint& seen, const View& view, Add&& add) const {
    double weights[3];
    if (Distances::SqDistanceMin_PointTriangle(seen, view.corner, weights) > _near) return;
    add(weights[0] * view.height[0] + weights[1] * view.height[1] + weights[2] * view.height[2]);
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &start = view.corner[k], &end = view.corner[View::Next(k)];
      ZEOMathPoint foot;
      if (Distances::SqDistanceMin_PointSegment(seen, start, end, 0, &foot) <= _near) add(view.GetHeight(k, foot));
    }
  }

  void AddBars(const View& a, int k, const View& b, int m) {
    ZEOMathPoint onA, onB;
    const double square = Distances::SqDistanceMin_SegmentSegment(a.corner[k], a.corner[View::Next(k)], b.corner[m],
                                                                  b.corner[View::Next(m)], 0, &onA, &onB);
    if (square > _near) return;
    const double height = a.GetHeight(k, onA);
    Add(b.GetHeight(m, onB) - height, onA + height * _direction);
  }

  void Add(double gap, const ZEOMathPoint& onA) {
    if (gap < _low) {
      _low = gap;
      _atLow = onA;
    }
    if (gap > _high) {
      _high = gap;
      _atHigh = onA;
    }
  }

  const ZEOMathVector _direction;
  const double _near;
  double _low = Infinite, _high = -Infinite;
  ZEOMathPoint _atLow, _atHigh;
};

class Metric {
 public:
  Metric(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, const ZEOMathVector& direction,
         const ZEOTolerance& tolerance)
      : _tree1(tree1),
        _tree2(tree2),
        _direction(direction),
        _resolution(tolerance.GetResolution()),
        _contact(tolerance.EpsilonForLengthTest()) {}

  double GetBound(int node1, int node2, double) const {
    return GetSquareGap(_tree1.GetBoxes().GetNodes()[node1].box, _tree2.GetBoxes().GetNodes()[node2].box);
  }
  double Measure(int place1, int place2, double limit) const {
    const double bound = GetSquareGap(_tree1.GetElement(place1).GetBox(), _tree2.GetElement(place2).GetBox());
    if (bound >= limit) return bound;
    const double gap = GetGaps(place1, place2).GetSmallest();
    return gap > _contact ? gap * gap : 0;
  }
  Gaps GetGaps(int place1, int place2) const {
    return Gaps(_tree1.GetElement(place1).p, _tree2.GetElement(place2).p, _direction, _resolution);
  }

 private:
  // Returns the square of the shortest length by which the first box has to be moved along the direction, either way,
  // to meet the other one. Infinity if it never does.
  double GetSquareGap(const ZEOMathBox& box1, const ZEOMathBox& box2) const {
    double low = -Infinite, high = Infinite;
    for (int axis = 0; axis < 3; ++axis) {
      const double speed = _direction.GetCoord(axis);
      double from = box2.GetLow().GetCoord(axis) - box1.GetHigh().GetCoord(axis) - _resolution;
      double to = box2.GetHigh().GetCoord(axis) - box1.GetLow().GetCoord(axis) + _resolution;
      if (speed == 0 && (from > 0 || to < 0)) return Infinite;
      if (speed == 0) continue;
      if (speed < 0) std::swap(from, to);
      low = std::max(low, from / speed);
      high = std::min(high, to / speed);
    }
    const double gap = std::max({low, -high, 0.0});
    return low > high ? Infinite : gap * gap;
  }

  const ZEOBVHTree &_tree1, &_tree2;
  const ZEOMathVector _direction;
  const double _resolution, _contact;
};

}  // namespace

bool ZEOPolyBVHDirectionalMinimalDistance::Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2,
                                                   Result& result) const {
  const Metric metric(tree1, tree2, _direction, _tolerance);
  const ClosestPair closest = PairSearch(tree1, tree2, metric).Run();
  if (!closest.Exists()) return false;
  const int place1 = closest.GetPlace1(), place2 = closest.GetPlace2();
  result.squareDistance = metric.Measure(place1, place2, Infinite);
  if (result.squareDistance > 0) {
    const Gaps gaps = metric.GetGaps(place1, place2);
    result.on1 = gaps.GetPlaceOnA();
    result.on2 = gaps.GetPlaceOnB();
  } else {
    Distances::SqDistanceMin_TriangleTriangle(tree1.GetElement(place1).p, tree2.GetElement(place2).p, &result.on1,
                                              &result.on2);
  }
  return true;
}
