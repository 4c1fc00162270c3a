#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance1To2.h"

#include <algorithm>
#include <cmath>
#include <queue>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

// Searches by branch and bound: from the boxes of tree 1 to its triangles, and to pieces of these. It always continues
// where the distance can be largest, until no part can exceed the best point so far by more than the resolution.
class Search {
 public:
  // A point of tree 1, with the element of tree 2 that is nearest to it.
  struct Place {
    ZEOMathPoint point;
    int nearest = 0;
    double distance = 0;
  };

  Search(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, const ZEOTolerance& tolerance)
      : _tree1(tree1),
        _tree2(tree2),
        _nodes(tree1.GetBoxes().GetNodes()),
        _doLeavesOverlap(tree2.GetBoxes().DoLeavesOverlap()),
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
  ZEOMathPoint GetFoot(const ZEOMathPoint& point, int element) const {
    const ZEOMathPoint(&p)[3] = _tree2.GetElement(element).p;
    double weights[3];
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, p, weights);
    return weights[0] * p[0] + weights[1] * p[1] + weights[2] * p[2];
  }

 private:
  using Corners = std::vector<Place>;  // corners of a convex polygon or a bar, in their order
  struct Part {
    double limit;  // upper bound of the distances in the part
    int node;      // -1 for a piece of an element
    Corners corners;
    // The corner that fits worst to the nearest element of another corner, and that other corner.
    int misfit = 0, rival = 0;

    bool operator<(const Part& other) const { return limit < other.limit; }
  };

  // Measures the distance at each vertex. This comes first, in the order of the vertices: of several equally far
  // points, the first one is kept.
  void TryVertices() {
    std::vector<std::pair<int, int>> vertices;  // rank and number of the element
    for (int place = 0; place < _tree1.GetNbElements(); ++place)
      if (_tree1.GetElement(place).kind == ZEOBVHTree::Point) vertices.emplace_back(_tree1.GetRank(place), place);
    std::sort(vertices.begin(), vertices.end());
    for (const auto& [rank, place] : vertices) TryCorner(_tree1.GetElement(place).p[0], _best.nearest);
  }

  void AddNode(int node) {
    const ZEOMathBox& box = _nodes[node].box;
    const ZEOMathVector toCorner = 0.5 * (box.GetHigh() - box.GetLow());
    const Place middle = FindNearest(box.GetLow() + toCorner, _best.nearest);
    AddPart({middle.distance + toCorner.Norm(), node, {}});
  }
  void AddPart(Part&& part) {
    if (part.limit > _best.distance + _resolution) _parts.push(std::move(part));
  }
  // Adds a piece of an element, with an upper bound of its distances. This follows from the fact that the distance from
  // a single element of tree 2 is largest at a corner.
  void AddPiece(Corners&& corners) {
    Part piece{HUGE_VAL, -1, std::move(corners)};
    const int count = static_cast<int>(piece.corners.size());
    double largestLoss = 0;
    for (int rival = 0; rival < count; ++rival) {
      double farthest = 0;
      for (int k = 0; k < count; ++k) {
        const Place &corner = piece.corners[k], &other = piece.corners[rival];
        const double distance =
            corner.nearest == other.nearest ? corner.distance : GetDistance(corner.point, other.nearest);
        farthest = std::max(farthest, distance);
        if (distance - corner.distance <= largestLoss) continue;
        largestLoss = distance - corner.distance;
        piece.misfit = k;
        piece.rival = rival;
      }
      piece.limit = std::min(piece.limit, farthest);
      if (piece.limit <= _best.distance + _resolution) return;
    }
    piece.limit = std::min(piece.limit, TryMiddle(piece.corners));
    AddPart(std::move(piece));
  }
  // Returns the largest distance from the corners to the element that is nearest to their middle.
  double TryMiddle(const Corners& corners) {
    ZEOMathPoint middle;
    for (const Place& corner : corners) middle = middle + 1.0 / static_cast<double>(corners.size()) * corner.point;
    const int nearest = Try(middle, corners[0].nearest).nearest;
    double farthest = 0;
    for (const Place& corner : corners) farthest = std::max(farthest, GetDistance(corner.point, nearest));
    return farthest;
  }

  void Open(const ZEOBoxTree::Node& node) {
    if (node.child) {
      AddNode(node.child);
      AddNode(node.child + 1);
      return;
    }
    for (int place = node.first; place < node.first + node.count; ++place) {
      Corners corners;
      for (const ZEOMathPoint& point : _tree1.GetElement(place).p) {
        const Place& former = corners.empty() ? _best : corners.back();
        if (corners.empty() || point != former.point) corners.push_back(TryCorner(point, former.nearest));
      }
      AddPiece(std::move(corners));
    }
  }

  // Cuts the piece with a plane between the two corners that fit each other worst. The farthest point is where their
  // nearest elements are equally near. If the cut passes there, each half may have a single nearest element, and needs
  // no further division.
  void Divide(const Part& piece) {
    const Place &a = piece.corners[piece.rival], &b = piece.corners[piece.misfit];
    const ZEOMathPoint origin = a.point + FindShare(a, b) * (b.point - a.point);
    const ZEOMathVector normal = FindNormal(a, b);
    const std::size_t count = piece.corners.size();
    Corners halves[2];
    for (std::size_t k = 0; k < count; ++k) {
      const Place &corner = piece.corners[k], &next = piece.corners[(k + 1) % count];
      const double height = (corner.point - origin) * normal, nextHeight = (next.point - origin) * normal;
      halves[height > 0].push_back(corner);
      const bool isWayBack = count == 2 && k == 1;
      if ((height > 0) == (nextHeight > 0) || isWayBack) continue;
      const Place cut =
          Try(corner.point + height / (height - nextHeight) * (next.point - corner.point), corner.nearest);
      for (Corners& half : halves) half.push_back(cut);
    }
    for (Corners& half : halves) AddPiece(std::move(half));
  }
  // Returns the normal of the plane halfway between the two elements. If that hardly separates the corners, returns the
  // direction from one corner to the other.
  ZEOMathVector FindNormal(const Place& a, const Place& b) const {
    constexpr double MinCosine = 0.1;
    const ZEOMathVector way = b.point - a.point;
    const ZEOMathVector normal = ZEOMathDirection(b.point - GetFoot(b.point, a.nearest)) -
                                 ZEOMathDirection(a.point - GetFoot(a.point, b.nearest));
    return normal * way > MinCosine * normal.Norm() * way.Norm() ? normal : way;
  }
  double FindShare(const Place& a, const Place& b) const {
    constexpr double Margin = 0.03;  // from the ends, so that all pieces shrink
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

  // Remembers results, because thousands of triangles may share a corner and be equally near to it.
  const Place& TryCorner(const ZEOMathPoint& point, int hint) {
    const auto [known, isNew] = _corners.try_emplace(point);
    if (isNew) known->second = Try(point, hint);
    return known->second;
  }

  // Finds the nearest element. `hint` is an element that may be near.
  Place FindNearest(const ZEOMathPoint& point, int hint) {
    ++_nbSearches;
    Place place{point, hint, 0};
    double best = GetSquareDistance(point, hint);
    const ZEOBoxTree& boxes = _tree2.GetBoxes();
    const auto tryElement = [&](int element) {
      ++_nbTried;
      const double square = GetSquareDistance(point, element);
      if (square >= best) return;
      best = square;
      place.nearest = element;
    };
    const auto getBound = [&](const ZEOBoxTree::Node& node) { return node.box.SquareDistanceTo(point); };
    const auto getCloseBound = [&](const ZEOBoxTree::Node& node) {
      const ZEOBVHTree::Bundle& bundle = _tree2.GetBundles()[&node - boxes.GetNodes().data()];
      return std::max(getBound(node), bundle.box.GetSquareBound(point));
    };
    // Keeps the order of the boxes, so that the same one of several nearest elements is found.
    const auto getBoundUnlessFar = [&](const ZEOBoxTree::Node& node) {
      constexpr double Rounding = 1e-12;
      const double square = getBound(node);
      return square > best || (1 - Rounding) * getCloseBound(node) <= best ? square : HUGE_VAL;
    };
    // Thousands of slivers or sheets may be almost equally near.
    if (_doLeavesOverlap)
      boxes.FindOneSmallest(best, getCloseBound, tryElement);
    else if (AreCloseBoundsFaster())
      boxes.FindSmallest(best, getBoundUnlessFar, tryElement);
    else
      boxes.FindSmallest(best, getBound, tryElement);
    place.distance = std::sqrt(best);
    return place;
  }
  // Returns whether close bounds save time. They take time to make and to evaluate, so they are only used once many
  // elements have been tried for each search, as happens from the middle of a sphere, and many times more in total than
  // there are elements.
  bool AreCloseBoundsFaster() const {
    constexpr long long Many = 48;
    return _nbTried > Many * (_nbSearches + _tree2.GetNbElements());
  }
  double GetDistance(const ZEOMathPoint& point, int element) const {
    return std::sqrt(GetSquareDistance(point, element));
  }
  double GetSquareDistance(const ZEOMathPoint& point, int element) const {
    double weights[3];
    return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, _tree2.GetElement(element).p, weights);
  }

  const ZEOBVHTree &_tree1, &_tree2;
  const std::span<const ZEOBoxTree::Node> _nodes;
  const bool _doLeavesOverlap;  // of tree 2
  const double _resolution, _rounding;
  std::priority_queue<Part> _parts;
  ZEOMathPointMap<Place> _corners;  // results for corners of elements
  Place _best;
  long long _nbSearches = 0, _nbTried = 0;  // number of searches for a nearest element, and of elements tried in them
};

}  // namespace

bool ZEOPolyBVHMaximalDistance1To2::Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const {
  Search search(tree1, tree2, _tolerance);
  const Search::Place farthest = search.Run();
  const double contact = _tolerance.EpsilonForLengthTest();
  result.squareDistance = farthest.distance > contact ? farthest.distance * farthest.distance : 0;
  result.on1 = farthest.point;
  result.on2 = search.GetFoot(farthest.point, farthest.nearest);
  return true;
}
