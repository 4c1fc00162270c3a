#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "CuttingSurface.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralMathematics/ZEOPolyTriangleIntersector.h"

// The cutting surface of a border is a closed strip of quads. Where it passes through the offset mesh, each pair of
// triangles gives a segment. Each end of a segment lies on a side of one triangle and inside the other one. Exact
// predicates determine on which, so that neighbouring pairs give their common end the same name. So segments are
// chained by names alone.

namespace {

// The name of an end: the corners of what it lies on, in the offset mesh and in the strip. Each part is in ascending
// order and padded with 0.
using EndName = std::array<int, 6>;

struct Segment {
  int triangle, quad, half;  // triangle of the offset mesh, quad of the border, first or second triangle of the quad
  EndName ends[2];
};

struct StripPoint {
  ZEOMathPoint position;
  ZEOPolyMeshPointDef place;
  double along = 0;           // position on the border
  bool isOnDiagonal = false;  // on the diagonal of a quad, where no curve needs a point
};

class StripCutter {
 public:
  StripCutter(MeshCurves& curves, int border)
      : _Curves(curves),
        _Border(border),
        _Quads(curves.borders[border].quads),
        _Count(static_cast<int>(_Quads.size())),
        _Intersector(ZEOPolyExactArithmetic(2)) {}

  void AddPair(int triangle, int quad, int half);
  BorderCurves Chain();

 private:
  // Corners of the strip are numbered: 2 k + 1 and 2 k + 2 are the lower and the upper one at the start of quad k.
  std::array<int, 3> GetCorners(int quad, int half) const;
  const ZEOMathPoint& GetCorner(int corner) const {
    const auto& start = _Quads[(corner - 1) / 2].GetStart();
    return corner % 2 == 1 ? start.low : start.high;
  }
  std::array<ZEOMathPoint, 3> GetStripTriangle(int quad, int half) const {
    const auto [a, b, c] = GetCorners(quad, half);
    return {GetCorner(a), GetCorner(b), GetCorner(c)};
  }
  StripPoint Locate(const Segment& segment, const EndName& end) const;
  ZEOMathPoint GetPosition(const Segment& segment, const EndName& end) const;
  void LocateOnMesh(const Segment& segment, const EndName& end, StripPoint& point) const;
  bool IsOnStrip(const Segment& segment, const ZEOMathPoint& place) const;
  void LocateOnStrip(const Segment& segment, const EndName& end, StripPoint& point) const;
  double GetProgress(const Segment& segment, const StripPoint& from, const StripPoint& to) const;
  void Store(std::vector<StripPoint> points, bool isClosed, BorderCurves& curves);

  MeshCurves& _Curves;
  const int _Border;
  const std::vector<ZEOQDPolyRoughOffsetQuadBox>& _Quads;
  const int _Count;
  ZEOPolyTriangleIntersector _Intersector;
  std::vector<Segment> _Segments;
};

void StripCutter::AddPair(int triangle, int quad, int half) {
  const std::array<int, 3> vertices = _Curves.offset.GetVertices(triangle), corners = GetCorners(quad, half);
  const std::array<ZEOMathPoint, 3> onMesh = _Curves.offset.GetTrianglePoints(triangle);
  const std::array<ZEOMathPoint, 3> onStrip = GetStripTriangle(quad, half);
  if (_Intersector.Run(onMesh.data(), onStrip.data()) != 2) return;
  Segment segment{triangle, quad, half, {}};
  for (int k = 0; k < 2; ++k) {
    for (int side = 0; side < 2; ++side) {
      const std::array<int, 3>& names = side == 0 ? vertices : corners;
      int index = 0;
      const int feature = _Intersector.GetFeature(k + 1, side + 1, index);
      int* name = &segment.ends[k][3 * side];
      for (int j = 0; j < feature; ++j) name[j] = names[(index + j) % 3];
      std::sort(name, name + feature);
    }
  }
  _Segments.push_back(segment);
}

std::array<int, 3> StripCutter::GetCorners(int quad, int half) const {
  const int start = 2 * quad + 1, end = 2 * ((quad + 1) % _Count) + 1;
  return half == 0 ? std::array{start, end, end + 1} : std::array{start, end + 1, start + 1};
}

// Returns the position at which the line between two points, which lie on different sides of a triangle's plane, passes
// that plane: 0 at `from`, 1 at `to`.
double GetCrossing(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPoint& a, const ZEOMathPoint& b,
                   const ZEOMathPoint& c) {
  const ZEOMathVector normal = (b - a) ^ (c - a);
  const double before = normal * (from - a), behind = normal * (to - a);
  return before == behind ? 0.5 : std::clamp(before / (before - behind), 0.0, 1.0);
}

int CountCorners(const int* name) { return (name[0] != 0) + (name[1] != 0) + (name[2] != 0); }

BorderCurves StripCutter::Chain() {
  // Ends with the same name belong together. Segment s has the ends 2 s and 2 s + 1.
  const int nbEnds = 2 * static_cast<int>(_Segments.size());
  const auto nameOf = [&](int end) -> const EndName& { return _Segments[end / 2].ends[end % 2]; };
  std::vector<int> order(nbEnds), partner(nbEnds, -1);
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, nameOf);
  for (int k = 0; k + 1 < nbEnds; ++k) {
    if (nameOf(order[k]) != nameOf(order[k + 1])) continue;
    partner[order[k]] = order[k + 1];
    partner[order[k + 1]] = order[k];
    ++k;
  }

  BorderCurves curves;
  std::vector<char> isTaken(_Segments.size(), 0);
  const InputBorder& border = _Curves.borders[_Border];
  const auto follow = [&](int first) {
    std::vector<StripPoint> points = {Locate(_Segments[first / 2], nameOf(first))};
    double progress = 0, turned = 0;
    int end = first;
    do {
      const Segment& segment = _Segments[end / 2];
      isTaken[end / 2] = 1;
      points.push_back(Locate(segment, nameOf(end ^ 1)));
      const StripPoint &from = points[points.size() - 2], &to = points.back();
      progress += GetProgress(segment, from, to);
      turned += border.GetWay(from.along, to.along);
      end = partner[end ^ 1];
    } while (end >= 0 && end != first);
    // A line that is shorter than a pass through the strip isn't a curve along it. Neither is a loop that doesn't run
    // around the whole strip.
    const double reach = _Quads[0].GetStart().low.DistanceTo(_Quads[0].GetStart().high);
    if (std::abs(progress) < reach || (end == first && std::abs(turned) < border.along.back() / 2)) return;
    if (progress < 0) std::ranges::reverse(points);
    Store(std::move(points), end == first, curves);
  };
  for (int end = 0; end < nbEnds; ++end) {
    if (partner[end] < 0 && !isTaken[end / 2]) follow(end);
  }
  for (int segment = 0; segment < nbEnds / 2; ++segment) {
    if (!isTaken[segment]) follow(2 * segment);
  }
  std::ranges::stable_sort(curves, {}, [&](const MeshCurve& curve) { return _Curves.points[curve.front()].along; });
  return curves;
}

StripPoint StripCutter::Locate(const Segment& segment, const EndName& end) const {
  StripPoint point;
  point.position = GetPosition(segment, end);
  LocateOnMesh(segment, end, point);
  LocateOnStrip(segment, end, point);
  return point;
}

// Returns the position of an end: a vertex or corner, or the point where a bar of one side passes through the triangle
// of the other.
ZEOMathPoint StripCutter::GetPosition(const Segment& segment, const EndName& end) const {
  const ZEOQDPolyRoughOffsetUtils& mesh = _Curves.offset;
  const int *vertices = end.data(), *corners = end.data() + 3;
  const int nbVertices = CountCorners(vertices);
  if (nbVertices == 1) return mesh.GetPosition(vertices[0]);
  if (CountCorners(corners) == 1) return GetCorner(corners[0]);

  const bool isBar = nbVertices == 2;
  const ZEOMathPoint from = isBar ? mesh.GetPosition(vertices[0]) : GetCorner(corners[0]);
  const ZEOMathPoint to = isBar ? mesh.GetPosition(vertices[1]) : GetCorner(corners[1]);
  const std::array<ZEOMathPoint, 3> plane =
      isBar ? GetStripTriangle(segment.quad, segment.half) : mesh.GetTrianglePoints(segment.triangle);
  const double ratio = GetCrossing(from, to, plane[0], plane[1], plane[2]);
  return (1 - ratio) * from + ratio * to;
}

// Finds where an end lies on the offset mesh. If the curve ran just beside bars of a flat offset, the split would join
// it with them only in parts. So it passes through vertices that are close enough to the strip.
void StripCutter::LocateOnMesh(const Segment& segment, const EndName& end, StripPoint& point) const {
  const ZEOQDPolyRoughOffsetUtils& mesh = _Curves.offset;
  const int* vertices = end.data();
  const int nbVertices = CountCorners(vertices);
  if (nbVertices == 3) {
    const std::array<ZEOMathPoint, 3> triangle = mesh.GetTrianglePoints(segment.triangle);
    double weights[3] = {1.0 / 3, 1.0 / 3, 1.0 / 3};
    ZEOMathGetBarycentricWeights(point.position, triangle.data(), 3, weights);
    point.place.SetTriangle(segment.triangle, mesh.GetVertices(segment.triangle).data(), weights);
    return;
  }
  const auto getWay = [&](int vertex) { return point.position.SquareDistanceTo(mesh.GetPosition(vertex)); };
  const int vertex = *std::ranges::min_element(vertices, vertices + nbVertices, {}, getWay);
  if (nbVertices == 1 || IsOnStrip(segment, mesh.GetPosition(vertex))) {
    point.place.SetVertex(vertex);
    point.position = mesh.GetPosition(vertex);
  } else {
    const double length = mesh.GetPosition(vertices[0]).DistanceTo(mesh.GetPosition(vertices[1]));
    const double weight = point.position.DistanceTo(mesh.GetPosition(vertices[0])) / length;
    point.place.SetBar(vertices[0], vertices[1], 1 - weight, weight);
  }
  point.place.SetTriangleId(segment.triangle);
}

bool StripCutter::IsOnStrip(const Segment& segment, const ZEOMathPoint& place) const {
  const std::array<ZEOMathPoint, 3> triangle = GetStripTriangle(segment.quad, segment.half);
  double weights[3];
  const double reach = _Curves.tolerance.ReachOfWiresOnShells();
  return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(place, triangle.data(), weights) <= reach * reach;
}

void StripCutter::LocateOnStrip(const Segment& segment, const EndName& end, StripPoint& point) const {
  const auto &start = _Quads[segment.quad].GetStart(), &last = _Quads[segment.quad].GetEnd();
  const int* corners = end.data() + 3;
  const int nbCorners = CountCorners(corners), startCorner = 2 * segment.quad + 1;
  const auto isAtStart = [&](int corner) { return corner == startCorner || corner == startCorner + 1; };
  const int nbAtStart = static_cast<int>(std::count_if(corners, corners + nbCorners, isAtStart));
  point.isOnDiagonal = CountCorners(end.data()) == 3 && nbCorners == 2 && nbAtStart == 1;
  if (nbCorners < 3 && nbAtStart == nbCorners) {
    point.along = start.along;
  } else if (nbCorners < 3 && nbAtStart == 0) {
    point.along = last.along;
  } else {
    const auto distanceTo = [&](const ZEOQDPolyRoughOffsetQuadBox::End& side) {
      return std::sqrt(ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point.position, side.low, side.high,
                                                                              _Curves.tolerance.EpsgForLengthTest()));
    };
    const double toStart = distanceTo(start), toEnd = distanceTo(last);
    const double ratio = toStart + toEnd > 0 ? toStart / (toStart + toEnd) : 0;
    point.along = start.along + ratio * (last.along - start.along);
  }
  if (point.along >= _Curves.borders[_Border].along.back()) point.along = 0;
}

// Returns how far a segment advances in the direction of the strip.
double StripCutter::GetProgress(const Segment& segment, const StripPoint& from, const StripPoint& to) const {
  const auto &start = _Quads[segment.quad].GetStart(), &end = _Quads[segment.quad].GetEnd();
  return ZEOMathDirection((end.low - start.low) + (end.high - start.high)) * (to.position - from.position);
}

void StripCutter::Store(std::vector<StripPoint> points, bool isClosed, BorderCurves& curves) {
  if (isClosed) points.pop_back();
  // Points inside triangles are left out if they are too near to others. Points on bars are kept, because the curve
  // needs a point on each bar that it passes.
  const double resolution = _Curves.tolerance.ResolutionForLengthTest();
  std::vector<StripPoint> kept;
  for (std::size_t k = 0; k < points.size(); ++k) {
    const StripPoint& point = points[k];
    const StripPoint& next = points[(k + 1) % points.size()];
    const bool isEnd = !isClosed && (k == 0 || k + 1 == points.size());
    const bool isInside = point.place.GetType() == 3;
    const auto isNear = [&](const StripPoint& other) {
      return point.position.DistanceTo(other.position) < resolution && other.place.GetType() != 3;
    };
    if (!isEnd && isInside && (point.isOnDiagonal || isNear(next) || (!kept.empty() && isNear(kept.back())))) continue;
    const bool isSameVertex = !kept.empty() && point.place.GetType() == 1 && kept.back().place.GetType() == 1 &&
                              point.place.GetVertexId(0) == kept.back().place.GetVertexId(0);
    if (!isSameVertex) kept.push_back(point);
  }
  if (kept.size() < 2) return;
  MeshCurve& curve = curves.emplace_back();
  for (const StripPoint& point : kept) {
    curve.push_back(static_cast<int>(_Curves.points.size()));
    _Curves.points.push_back({point.position, point.place, _Border, point.along});
  }
  if (isClosed) curve.push_back(curve.front());
}

// Returns whether the offset of the border runs backwards in the quad. It does beside a concave corner if the bar is
// shorter than the offset distance. No curve follows it.
bool IsTwisted(const MeshCurves& curves, int border, const ZEOQDPolyRoughOffsetQuadBox& quad) {
  const auto &start = quad.GetStart(), &end = quad.GetEnd();
  if (start.along == end.along) return false;  // the quad turns around a corner
  const auto getPlace = [&](double along) {
    return curves.GetPlaceOnBorder({{}, {}, border, along < curves.borders[border].along.back() ? along : 0});
  };
  return (end.high - start.high) * (getPlace(end.along) - getPlace(start.along)) < 0;
}

}  // namespace

std::vector<BorderCurves> ComputeMeshCurvePoints(MeshCurves& curves) {
  struct Half {
    int border, quad, half;
  };
  std::vector<Half> halves;
  std::vector<ZEOMathBox> boxes;
  std::vector<StripCutter> strips;
  for (int border = 0; border < std::ssize(curves.borders); ++border) {
    strips.emplace_back(curves, border);
    const auto& quads = curves.borders[border].quads;
    for (int quad = 0; quad < std::ssize(quads); ++quad) {
      if (IsTwisted(curves, border, quads[quad])) continue;
      const auto triangles = quads[quad].GetTriangles();
      for (int half = 0; half < 2; ++half) {
        halves.push_back({border, quad, half});
        ZEOMathBox& box = boxes.emplace_back();
        for (const ZEOMathPoint& corner : triangles[half]) box.Add(corner);
      }
    }
  }
  ZEOBoxTree tree;
  const std::vector<int> numbers = tree.Build(boxes);
  const ZEOPolyMeshView view = curves.offset.GetMesh().GetView();
  for (int k = 0; k < view.count; ++k) {
    const int triangle = view.GetTriangleId(k);
    ZEOMathBox box;
    for (const ZEOMathPoint& corner : curves.offset.GetTrianglePoints(triangle)) box.Add(corner);
    tree.ForEach([&](const ZEOMathBox& other) { return box.IsIntersecting(other); },
                 [&](int place) {
                   const auto [border, quad, half] = halves[numbers[place]];
                   if (box.IsIntersecting(boxes[numbers[place]])) strips[border].AddPair(triangle, quad, half);
                 });
  }
  std::vector<BorderCurves> result;
  for (StripCutter& strip : strips) result.push_back(strip.Chain());
  return result;
}
