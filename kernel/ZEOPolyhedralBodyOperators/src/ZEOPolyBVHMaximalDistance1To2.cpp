#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance1To2.h"

#include <algorithm>
#include <queue>

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

// Goes on where the distance can be largest, from the boxes of tree 1 to its triangles and to pieces of these, until it
// can't be larger than at the best place so far by more than the resolution.
class Search {
 public:
  // A place of tree 1, and where tree 2 is nearest to it.
  struct Place {
    ZEOMathPoint point;
    int nearest = 0;
    double distance = 0;
  };

  Search(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, const ZEOTolerance& tolerance)
      : _tree1(tree1),
        _tree2(tree2),
        _nodes(tree1.GetBoxes().GetNodes()),
        _resolution(tolerance.GetResolution()),
        _rounding(tolerance.EpsilonForLengthTest()) {
    _best.distance = -HUGE_VAL;
  }

  Place Run() {
    TryVertices();
    AddNode(0);
    while (!_parts.empty() && _parts.top().limit > _best.distance + _resolution) {
      const Part part = _parts.top();
      _parts.pop();
      part.node < 0 ? Divide(part) : Open(_nodes[part.node]);
    }
    return _best;
  }
  ZEOMathPoint GetFoot(const Place& place) const {
    const ZEOMathPoint(&p)[3] = _tree2.GetElement(place.nearest).p;
    double weights[3];
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(place.point, p, weights);
    return weights[0] * p[0] + weights[1] * p[1] + weights[2] * p[2];
  }

 private:
  struct Part {
    double limit;  // No place of the part is farther away.
    int node;      // -1 for a piece of a triangle.
    Place corners[3];
    bool operator<(const Part& other) const { return limit < other.limit; }
  };

  // First of all, and in their order: the first of several farthest ones stays the best place.
  void TryVertices() {
    std::vector<std::pair<int, int>> vertices;  // Rank and place.
    for (int place = 0; place < _tree1.GetNbElements(); ++place)
      if (_tree1.GetElement(place).kind == ZEOBVHTree::Point) vertices.emplace_back(_tree1.GetRank(place), place);
    std::sort(vertices.begin(), vertices.end());
    for (const auto& [rank, place] : vertices) Try(_tree1.GetElement(place).p[0], _best.nearest);
  }

  void AddNode(int node) {
    const ZEOMathBox& box = _nodes[node].box;
    const ZEOMathVector toCorner = 0.5 * (box.GetHigh() - box.GetLow());
    const Place middle = FindNearest(box.GetLow() + toCorner, _best.nearest);
    AddPart({middle.distance + toCorner.Norm(), node, {}});
  }
  void AddPart(const Part& part) {
    if (part.limit > _best.distance + _resolution) _parts.push(part);
  }
  // The distance from one element of tree 2 is largest at a corner.
  void AddPiece(const Place& a, const Place& b, const Place& c) {
    const Place middle = Try(1.0 / 3 * (a.point + b.point + c.point), a.nearest);
    double limit = HUGE_VAL;
    for (const int element : {middle.nearest, a.nearest, b.nearest, c.nearest})
      limit = std::min(limit, std::max({GetSquareDistance(a.point, element), GetSquareDistance(b.point, element),
                                        GetSquareDistance(c.point, element)}));
    AddPart({std::sqrt(limit), -1, {a, b, c}});
  }

  void Open(const ZEOBoxTree::Node& node) {
    if (node.child) {
      AddNode(node.child);
      AddNode(node.child + 1);
      return;
    }
    for (int place = node.first; place < node.first + node.count; ++place) {
      const ZEOMathPoint(&p)[3] = _tree1.GetElement(place).p;
      const Place a = Try(p[0], _best.nearest), b = Try(p[1], a.nearest), c = Try(p[2], b.nearest);
      AddPiece(a, b, c);
    }
  }

  // Where two elements of tree 2 are equally near is the best place: then each half may have a single one, and nothing
  // is left to divide. A bar repeats its last corner, and so do its halves.
  void Divide(const Part& piece) {
    const bool isBar = piece.corners[1].point == piece.corners[2].point;
    const int side = isBar ? 0 : ChooseSide(piece.corners);
    const Place &a = piece.corners[side], &b = piece.corners[(side + 1) % 3], &c = piece.corners[(side + 2) % 3];
    const double share = GetChange(a, b) > _rounding ? FindShare(a, b) : 0.5;
    const Place between = Try(a.point + share * (b.point - a.point), a.nearest);
    AddPiece(a, between, isBar ? between : c);
    AddPiece(between, b, c);
  }
  // The side along which the nearest element changes most. Short sides don't count, else thin pieces would not shrink.
  int ChooseSide(const Place (&corners)[3]) const {
    double lengths[3], changes[3];
    for (int k = 0; k < 3; ++k) lengths[k] = corners[k].point.DistanceTo(corners[(k + 1) % 3].point);
    const double shortest = 0.5 * *std::max_element(lengths, lengths + 3);
    for (int k = 0; k < 3; ++k) changes[k] = lengths[k] < shortest ? -1 : GetChange(corners[k], corners[(k + 1) % 3]);
    return static_cast<int>(std::max_element(changes, changes + 3) - changes);
  }
  // How much farther away than its own is the other one's nearest element?
  double GetChange(const Place& a, const Place& b) const {
    return std::max(std::sqrt(GetSquareDistance(a.point, b.nearest)) - a.distance,
                    std::sqrt(GetSquareDistance(b.point, a.nearest)) - b.distance);
  }
  double FindShare(const Place& a, const Place& b) const {
    constexpr double Margin = 0.03;  // From the ends, so that all pieces shrink.
    double low = Margin, high = 1 - Margin;
    for (int step = 0; step < 20; ++step) {
      const double middle = 0.5 * (low + high);
      const ZEOMathPoint point = a.point + middle * (b.point - a.point);
      (GetSquareDistance(point, a.nearest) < GetSquareDistance(point, b.nearest) ? low : high) = middle;
    }
    return high;
  }

  Place Try(const ZEOMathPoint& point, int hint) {
    const Place place = FindNearest(point, hint);
    if (place.distance > _best.distance + _rounding) _best = place;
    return place;
  }

  // Begins with an element that may be near.
  Place FindNearest(const ZEOMathPoint& point, int hint) const {
    Place place{point, hint, 0};
    double best = GetSquareDistance(point, hint);
    _tree2.GetBoxes().FindSmallest(
        best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
        [&](int element) {
          const double square = GetSquareDistance(point, element);
          if (square >= best) return;
          best = square;
          place.nearest = element;
        });
    place.distance = std::sqrt(best);
    return place;
  }
  double GetSquareDistance(const ZEOMathPoint& point, int element) const {
    double weights[3];
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, _tree2.GetElement(element).p, weights);
  }

  const ZEOBVHTree &_tree1, &_tree2;
  const std::vector<ZEOBoxTree::Node>& _nodes;
  const double _resolution, _rounding;
  std::priority_queue<Part> _parts;
  Place _best;
};

}  // namespace

bool ZEOPolyBVHMaximalDistance1To2::Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const {
  Search search(tree1, tree2, _tolerance);
  const Search::Place farthest = search.Run();
  const double contact = _tolerance.EpsilonForLengthTest();
  result.squareDistance = farthest.distance > contact ? farthest.distance * farthest.distance : 0;
  result.on1 = farthest.point;
  result.on2 = search.GetFoot(farthest);
  return true;
}
