/*
 * Finds the closest pair of elements of two trees. PairSearch works with a Metric, which supplies
 * lower bounds for pairs of nodes and distances for pairs of elements. The winning pair is then
 * measured once more without a limit, and its nearest points are computed.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"

#include "PairSearch.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

// Also returns the nearest points. Points need no test for crossing, which is slow where everything is flat.
double GetSquareDistance(const ZEOBVHTree::Element& one, const ZEOBVHTree::Element& other,
                         ZEOMathPoint* onOne = nullptr, ZEOMathPoint* onOther = nullptr) {
  // Swaps the arguments along with their outputs, so that a point comes first. The swapped call
  // can't swap again, as its first element is a point.
  if (other.kind == ZEOBVHTree::Point && one.kind != ZEOBVHTree::Point) {
    return GetSquareDistance(other, one, onOther, onOne);
  }
  if (one.kind != ZEOBVHTree::Point) {
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(one.p, other.p, onOne, onOther);
  }
  double weights[3];
  const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(one.p[0], other.p, weights);
  if (onOne) *onOne = one.p[0];
  // Written as an offset from the first corner, this gives exactly that corner if all three
  // coincide.
  if (onOther) {
    *onOther = other.p[0] + (weights[1] * (other.p[1] - other.p[0]) + weights[2] * (other.p[2] - other.p[0]));
  }
  return square;
}

// Each bound is the square of a gap between the extents of two things in some direction.
class Metric {
 public:
  Metric(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, const ZEOTolerance& tolerance)
      : _tree1(tree1),
        _tree2(tree2),
        _bundles1(tree1.GetBundles()),
        _bundles2(tree2.GetBundles()),
        _contact(tolerance.EpsilonForLengthTest() * tolerance.EpsilonForLengthTest()) {}

  double GetBound(int node1, int node2, double limit) const {
    const ZEOBoxTree &boxes1 = _tree1.GetBoxes(), &boxes2 = _tree2.GetBoxes();
    const double square = boxes1.GetNodes()[node1].box.SquareDistanceTo(boxes2.GetNodes()[node2].box);
    // The box gap alone already reaches the limit, so the bundle boxes needn't be compared.
    // Otherwise the larger of the two lower bounds holds.
    if (square >= limit) return square;
    return std::max(square, _bundles1[node1].box.GetSquareBound(_bundles2[node2].box));
  }

  double Measure(int place1, int place2, double limit) const {
    const ZEOMathPoint(&a)[3] = _tree1.GetElement(place1).p, (&b)[3] = _tree2.GetElement(place2).p;
    // Tries three cheap separating directions before the exact distance: between the centres, and
    // along each normal. A pair that is apart by the limit or more yields the limit itself, not
    // its distance.
    if (AreApart(a, b, (b[0] - a[0]) + (b[1] - a[1]) + (b[2] - a[2]), limit)) return limit;
    if (AreApart(a, b, (a[1] - a[0]) ^ (a[2] - a[0]), limit)) return limit;
    if (AreApart(a, b, (b[1] - b[0]) ^ (b[2] - b[0]), limit)) return limit;
    const double square = GetSquareDistance(_tree1.GetElement(place1), _tree2.GetElement(place2));
    return square > _contact ? square : 0;
  }

 private:
  // Returns whether the gap between the triangles along the direction reaches the limit. The direction may have any
  // length.
  static bool AreApart(const ZEOMathPoint (&a)[3], const ZEOMathPoint (&b)[3], const ZEOMathVector& direction,
                       double limit) {
    // All extents are taken relative to a[0], which therefore counts as 0. For example, with
    // direction (0, 0, 2), a at z = 0 and b at z = 3, the gap is 6 and the square norm 4, so a
    // limit of 9 is just reached: 36 >= 9 * 4.
    const double a1 = direction * (a[1] - a[0]), a2 = direction * (a[2] - a[0]);
    const double b0 = direction * (b[0] - a[0]), b1 = direction * (b[1] - a[0]), b2 = direction * (b[2] - a[0]);
    const double gap =
        std::max(std::min({b0, b1, b2}) - std::max({0.0, a1, a2}), std::min({0.0, a1, a2}) - std::max({b0, b1, b2}));
    const double square = direction.SquareNorm();
    // A negative gap means overlap, and its square would mislead. A flat triangle can give a zero
    // direction, which proves nothing.
    return gap >= 0 && square > 0 && gap * gap >= limit * square;
  }

  const ZEOBVHTree &_tree1, &_tree2;
  const std::span<const ZEOBVHTree::Bundle> _bundles1, _bundles2;
  const double _contact;
};

}  // namespace

bool ZEOPolyBVHMinimalDistance::Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const {
  const Metric metric(tree1, tree2, _tolerance);
  const ClosestPair closest = PairSearch(tree1, tree2, metric).Run();
  const int place1 = closest.GetPlace1(), place2 = closest.GetPlace2();
  // With an infinite limit AreApart is never true, so this is the distance itself, or 0 within the
  // contact tolerance.
  result.squareDistance = metric.Measure(place1, place2, std::numeric_limits<double>::infinity());
  GetSquareDistance(tree1.GetElement(place1), tree2.GetElement(place2), &result.on1, &result.on2);
  return true;
}
