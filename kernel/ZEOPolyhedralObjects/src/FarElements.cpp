#include "FarElements.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Elements = std::span<const ZEOBVHTree::Element>;

constexpr double Infinite = std::numeric_limits<double>::infinity();

// A grid over a box that finds out which cells are touched by other boxes. The cost of a box doesn't depend on its
// size: it is only added, and queried, at the eight corners of its range of cells (a summed-volume table).
class TouchedCells {
 public:
  TouchedCells(const ZEOMathBox& space, std::size_t nbCells)
      : _space(space), _nbOnAxis(1 + std::max(1, static_cast<int>(std::cbrt(nbCells)))) {
    _sums.resize(_nbOnAxis * _nbOnAxis * _nbOnAxis);
    for (int axis = 0; axis < 3; ++axis)
      _scale[axis] = space.GetSize(axis) > 0 ? (_nbOnAxis - 1) / space.GetSize(axis) : 0;
  }

  // All boxes have to be added before `Complete`.
  void Add(const ZEOMathBox& box) {
    if (box.IsIntersecting(_space)) ForEachCorner(box, [this](int cell, int sign) { _sums[cell] += sign; });
  }
  void Complete() {
    ForEachStep([this](int first, int count, int stride) {
      for (int k = first + stride; k < first + count; ++k) _sums[k] += _sums[k - stride];
    });
    for (int& sum : _sums) sum = sum > 0;
    ForEachStep([this](int first, int count, int stride) {
      for (int k = first + count - stride - 1; k >= first; --k) _sums[k] += _sums[k + stride];
    });
  }
  bool AreTouchedBy(const ZEOMathBox& box) const {
    int count = 0;
    ForEachCorner(box, [&](int cell, int sign) { count += sign * _sums[cell]; });
    return count > 0;
  }

  int GetNbCells() const { return static_cast<int>(_sums.size()); }
  // Returns the cell around a point, which must lie in the space.
  int GetCell(const ZEOMathPoint& point) const {
    return (GetPlace(0, point) * _nbOnAxis + GetPlace(1, point)) * _nbOnAxis + GetPlace(2, point);
  }

 private:
  // Returns the place of the point's cell along an axis. The last cell stays empty: it only serves as the end of
  // ranges.
  int GetPlace(int axis, const ZEOMathPoint& point) const {
    const double place = (point.GetCoord(axis) - _space.GetLow().GetCoord(axis)) * _scale[axis];
    // The result is also 0 if the coordinate isn't a number.
    return place > 0 ? static_cast<int>(std::min(place, _nbOnAxis - 2.0)) : 0;
  }

  // Visits the corners of the range of cells that the box touches, with the signs that they have in the sum over this
  // range.
  template <class Use>
  void ForEachCorner(const ZEOMathBox& box, Use&& use) const {
    const auto getEnds = [&](int axis) {
      return std::array{GetPlace(axis, box.GetLow()), GetPlace(axis, box.GetHigh()) + 1};
    };
    const std::array x = getEnds(0), y = getEnds(1), z = getEnds(2);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j)
        for (int k = 0; k < 2; ++k) use((x[i] * _nbOnAxis + y[j]) * _nbOnAxis + z[k], (i + j + k) % 2 == 0 ? 1 : -1);
  }

  // Visits the rows of cells along each axis; neighbours in a row are `stride` apart.
  template <class Use>
  void ForEachStep(Use&& use) const {
    for (int stride = 1; stride < GetNbCells(); stride *= _nbOnAxis)
      for (int first = 0; first < GetNbCells(); first += stride * _nbOnAxis) use(first, stride * _nbOnAxis, stride);
  }

  const ZEOMathBox _space;
  const int _nbOnAxis;
  double _scale[3];
  std::vector<int> _sums;
};

// Returns the position on any of the elements that is nearest to the point. First a few corners are tested, to get a
// limit beyond which elements can be skipped.
ZEOMathPoint FindNearestPlace(Elements elements, const ZEOMathPoint& point) {
  ZEOMathPoint nearest = elements[0].p[0];
  for (std::size_t k = 0; k < elements.size(); k += 16)
    if (elements[k].p[0].SquareDistanceTo(point) < nearest.SquareDistanceTo(point)) nearest = elements[k].p[0];
  double least = nearest.SquareDistanceTo(point);
  for (const ZEOBVHTree::Element& element : elements) {
    if (element.GetBox().SquareDistanceTo(point) >= least) continue;
    double weights[3];
    const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, element.p, weights);
    if (square >= least) continue;
    least = square;
    nearest = weights[0] * element.p[0] + weights[1] * element.p[1] + weights[2] * element.p[2];
  }
  return nearest;
}

// Returns a corner that is near the others, as one of them lies in the same cell; if there is none, the middle of the
// box.
ZEOMathPoint FindCornerNear(Elements elements, Elements others, const TouchedCells& cells, const ZEOMathBox& box) {
  std::vector<const ZEOMathPoint*> otherInCell(cells.GetNbCells());
  for (const ZEOBVHTree::Element& other : others)
    if (box.IsContaining(other.p[0])) otherInCell[cells.GetCell(other.p[0])] = &other.p[0];
  ZEOMathPoint nearest = 0.5 * (box.GetLow() + box.GetHigh());
  double least = Infinite;
  for (const ZEOBVHTree::Element& element : elements) {
    const ZEOMathPoint* other = otherInCell[cells.GetCell(element.p[0])];
    const double square = other ? other->SquareDistanceTo(element.p[0]) : Infinite;
    if (square >= least) continue;
    least = square;
    nearest = element.p[0];
  }
  return nearest;
}

}  // namespace

void EraseFarElements(ZEOBVHTree::Elements& elements, Elements others, double margin) {
  // Building the tree of a few elements is faster than looking at many others.
  if (elements.size() * 8 < others.size() || others.empty()) return;
  ZEOMathBox box;
  for (const ZEOBVHTree::Element& element : elements) box.Add(element.GetBox());
  TouchedCells cells(box, elements.size());

  // Find two positions that are almost the nearest ones. The smallest distance is at most theirs.
  ZEOMathPoint here = FindCornerNear(elements, others, cells, box), there;
  for (int step = 0; step < 2; ++step) {
    there = FindNearestPlace(others, here);
    here = FindNearestPlace(elements, there);
  }
  const double limit = here.DistanceTo(there) + margin;

  // Everything that is too far from the others is removed. They are enclosed by a box, by certain cells of the grid,
  // and by a plane that faces these elements.
  const ZEOMathVector way = there - here;
  const ZEOMathVector direction = way.Norm() > 0 ? 1 / way.Norm() * way : way;
  const auto getHeight = [&](const ZEOMathPoint& corner) { return (corner - here) * direction; };
  double plane = Infinite;
  ZEOMathBox ofOthers;
  for (const ZEOBVHTree::Element& other : others) {
    ofOthers.Add(other.GetBox());
    for (const ZEOMathPoint& corner : other.p) plane = std::min(plane, getHeight(corner));
    ZEOMathBox reach = other.GetBox();
    reach.Inflate(limit);
    cells.Add(reach);
  }
  cells.Complete();
  std::erase_if(elements, [&](const ZEOBVHTree::Element& element) {
    const auto isFar = [&](const ZEOMathPoint& corner) { return getHeight(corner) < plane - limit; };
    if (std::ranges::all_of(element.p, isFar)) return true;
    const ZEOMathBox box = element.GetBox();
    return box.SquareDistanceTo(ofOthers) > limit * limit || !cells.AreTouchedBy(box);
  });
}
