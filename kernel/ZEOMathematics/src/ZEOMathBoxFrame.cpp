#include "ZEOMathBoxFrame.h"

#include <Eigen/Eigenvalues>
#include <algorithm>
#include <cstdint>
#include <limits>
#include <numeric>
#include <vector>

#include "ZEOMathConvexHull.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

namespace {

// Thickness relative to the size of the points, and relative gain of volume, that count as none.
constexpr double Negligible = 1e-9;

// Thickness that rounding errors may cause, relative to the distance from the origin.
constexpr double Rounding = 1e-13;

// Drops the last digits before values are compared. Round objects have many equally small boxes. Which one is found
// mustn't depend on the last digits. Otherwise the same object would get a different box at another size.
float Round(double value) { return static_cast<float>(value); }

template <class Measure>
int FindFarthest(const ZEOMathPoint* points, int count, const Measure& measure) {
  int farthest = 0;
  double largest = measure(points[0]);
  for (int i = 1; i < count; ++i) {
    const double value = measure(points[i]);
    if (Round(value) > Round(largest)) largest = value, farthest = i;
  }
  return farthest;
}

// Turns the frame about its third axis, so that the first one runs along the side.
ZEOMathBoxFrame Turn(const ZEOMathBoxFrame& frame, const ZEOMathDirection2D& side) {
  const ZEOMathDirection first(side.GetX() * frame[0] + side.GetY() * frame[1]);
  return {first, ZEOMathDirection(frame[2] ^ first), frame[2]};
}

// ---- The smallest rectangle around points in a plane: it has a side along an edge of their convex hull.

struct Rectangle {
  ZEOMathDirection2D side;
  double area;
};

// A point on a grid that is finer than double precision. Tests on it are exact in 128 bits, so the hull is always
// convex, and walks along it can't get stuck.
struct GridPoint {
  std::int64_t x, y;
  int point;
  auto operator<=>(const GridPoint&) const = default;
};

__int128 Cross(const GridPoint& a, const GridPoint& b, const GridPoint& c) {
  return static_cast<__int128>(b.x - a.x) * (c.y - a.y) - static_cast<__int128>(b.y - a.y) * (c.x - a.x);
}

// Most points lie inside the polygon of those that are extreme in eight directions, so they aren't corners of the hull.
// Tests with rounded numbers find nearly all of them; a few more points don't matter.
void RemoveInnerPoints(std::vector<GridPoint>& points) {
  constexpr std::int64_t Ways[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  std::vector<GridPoint> extremes;
  for (const auto& [x, y] : Ways) {
    const GridPoint* extreme = nullptr;
    std::int64_t farthest = std::numeric_limits<std::int64_t>::min();
    for (const GridPoint& p : points) {
      if (const std::int64_t distance = x * p.x + y * p.y; distance > farthest) farthest = distance, extreme = &p;
    }
    extremes.push_back(*extreme);
  }
  struct Side {
    double dx, dy, offset;
  };
  std::vector<Side> sides;
  for (std::size_t k = 0; k < extremes.size(); ++k) {
    const GridPoint &from = extremes[k], &to = extremes[k + 1 < extremes.size() ? k + 1 : 0];
    const double x = from.x, y = from.y, dx = to.x - from.x, dy = to.y - from.y;
    if (from.point != to.point)
      sides.push_back({dx, dy, dx * y - dy * x + 0x1p72});  // with a margin for rounding errors
  }
  const auto isInside = [&](const GridPoint& p) {
    const double x = p.x, y = p.y;
    double least = ZEOMathInfinite;
    for (const Side& side : sides) least = std::min(least, side.dx * y - side.dy * x - side.offset);
    return least > 0;
  };
  if (extremes[0].point != extremes[4].point) std::erase_if(points, isInside);
}

// Outline: each point is a corner of the convex hull, or nearly one.
enum class Kind { Any, Outline };

// Computes the corners of the convex hull, counter-clockwise, as two monotone chains.
std::vector<GridPoint> ComputeHull(const std::vector<ZEOMathPoint2D>& points, Kind kind) {
  double size = 0;
  for (const ZEOMathPoint2D& p : points) {
    size = std::max({size, std::fabs(p.GetX() - points[0].GetX()), std::fabs(p.GetY() - points[0].GetY())});
  }
  std::vector<GridPoint> sorted;
  sorted.reserve(points.size());
  for (const ZEOMathPoint2D& p : points) {
    const ZEOMathVector2D v = (p - points[0]) / size * 0x1p59;
    sorted.push_back({std::llround(v.GetX()), std::llround(v.GetY()), static_cast<int>(sorted.size())});
  }
  if (kind == Kind::Any) RemoveInnerPoints(sorted);
  std::sort(sorted.begin(), sorted.end());

  // The lower side from left to right, then the upper one back.
  std::vector<GridPoint> hull;
  hull.reserve(sorted.size() + 2);
  for (int side = 0; side < 2; ++side) {
    const std::size_t first = hull.size();
    for (const GridPoint& p : sorted) {
      while (hull.size() >= first + 2 && Cross(hull[hull.size() - 2], hull.back(), p) <= 0) hull.pop_back();
      if (hull.size() == first + 1 && hull.back().x == p.x && hull.back().y == p.y) continue;
      hull.push_back(p);
    }
    hull.pop_back();
    std::reverse(sorted.begin(), sorted.end());
  }
  return hull;
}

// Rotating calipers. Tries the given axes first; an edge of the hull has to be better.
Rectangle FindSmallestRectangle(const std::vector<ZEOMathPoint2D>& points, Kind kind) {
  ZEOMathBox2D box;
  for (const ZEOMathPoint2D& p : points) box.Add(p);
  double umin = 0, umax = 0, vmin = 0, vmax = 0;
  box.GetLimits(umin, umax, vmin, vmax);
  Rectangle best = {ZEOMathDirection2D(), (umax - umin) * (vmax - vmin)};

  const std::vector<GridPoint> hull = ComputeHull(points, kind);
  const std::size_t count = hull.size();
  if (count < 3) return best;
  const auto next = [count](std::size_t corner) { return corner + 1 < count ? corner + 1 : 0; };
  // Returns how far the hull's edge after the corner leads in the direction (dx, dy).
  const auto advance = [&](std::size_t corner, std::int64_t dx, std::int64_t dy) {
    const GridPoint &from = hull[corner], &to = hull[next(corner)];
    return static_cast<__int128>(to.x - from.x) * dx + static_cast<__int128>(to.y - from.y) * dy;
  };

  // The corners farthest ahead, to the left and behind move around the hull together with the edge.
  std::size_t ahead = 1, left = 1, behind = 1;
  for (std::size_t edge = 0; edge < count; ++edge) {
    const GridPoint &from = hull[edge], &to = hull[next(edge)];
    const std::int64_t dx = to.x - from.x, dy = to.y - from.y;
    while (advance(ahead, dx, dy) > 0) ahead = next(ahead);
    if (edge == 0) left = ahead;
    while (advance(left, -dy, dx) > 0) left = next(left);
    if (edge == 0) behind = left;
    while (advance(behind, dx, dy) < 0) behind = next(behind);

    const ZEOMathDirection2D side(static_cast<double>(dx), static_cast<double>(dy));
    const double length = (points[hull[ahead].point] - points[hull[behind].point]) * side;
    const double width = side ^ (points[hull[left].point] - points[from.point]);
    if (length * width < (1 - Negligible) * best.area) best = {side, length * width};
  }
  return best;
}

// ---- The three kinds of point sets.

ZEOMathBoxFrame FindStraightFrame(const ZEOMathDirection& along) {
  if (ZEOMathFindModelAxis(along, Negligible) >= 0) return ZEOMathModelFrame;
  const ZEOMathPlane across(ZEOMathPoint(), along);
  return {along, across.GetFirstDirection(), across.GetSecondDirection()};
}

ZEOMathBoxFrame FindPlanarFrame(const ZEOMathPoint* points, int count, const ZEOMathDirection& normal) {
  ZEOMathPlane plane(points[0], normal);
  const int axis = ZEOMathFindModelAxis(normal, Negligible);
  if (axis >= 0) plane = ZEOMathPlane(points[0], ZEOMathModelFrame[(axis + 1) % 3], ZEOMathModelFrame[(axis + 2) % 3]);

  std::vector<ZEOMathPoint2D> projected(count);
  for (int i = 0; i < count; ++i) projected[i] = plane.Project(points[i]);
  const ZEOMathBoxFrame frame = {plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal()};
  return Turn(frame, FindSmallestRectangle(projected, Kind::Any).side);
}

// Tries the model's axes, a box on each face of the convex hull, and the principal axes. The smallest box may have no
// side along a face, so a search over directions follows.
class SolidFrameSearch {
 public:
  // `hull` refers to positions in `points`.
  SolidFrameSearch(const ZEOMathPoint* points, int count, const std::vector<ZEOMathHullTriangle>& hull);
  ZEOMathBoxFrame Run();

 private:
  struct Box {
    ZEOMathBoxFrame frame;
    double volume;
  };
  std::vector<int> ChooseFaces() const;
  // Returns the smallest box with a side perpendicular to this direction. If the box can't be smaller than `limit`, its
  // volume may be infinite.
  Box FindBoxAcross(const ZEOMathDirection& normal, double limit = ZEOMathInfinite);
  void Try(const ZEOMathBoxFrame& frame);
  void SearchDirections();

  struct Edge {
    int from, to;     // corners, in the order of the first face
    int face, other;  // triangles on both sides
  };

  std::vector<ZEOMathPoint> _corners;    // corners of the hull
  std::vector<Edge> _edges;              // edges of the hull, once each
  std::vector<ZEOMathVector> _normals;   // by triangle: pointing out, twice as long as its area
  std::vector<char> _isFacing;           // by triangle: whether it faces the normal that is being tried
  std::vector<ZEOMathPoint2D> _outline;  // seen along that normal
  ZEOMathBoxFrame _best = ZEOMathModelFrame;
  double _smallestVolume = 0;
  double _hullVolume = 0;
};

SolidFrameSearch::SolidFrameSearch(const ZEOMathPoint* points, int count, const std::vector<ZEOMathHullTriangle>& hull)
    : _isFacing(hull.size()) {
  std::vector<int> corners(count, -1);  // by point: its position among the corners
  for (const ZEOMathHullTriangle& triangle : hull) {
    for (const int point : triangle.corner) {
      if (corners[point] >= 0) continue;
      corners[point] = static_cast<int>(_corners.size());
      _corners.push_back(points[point]);
    }
  }
  for (const ZEOMathHullTriangle& triangle : hull) {
    const auto [a, b, c] = triangle.corner;
    const int face = static_cast<int>(_normals.size());
    _normals.push_back((points[b] - points[a]) ^ (points[c] - points[a]));
    _hullVolume += (points[a] - _corners[0]) * _normals.back() / 6;
    for (int k = 0; k < 3; ++k) {
      if (triangle.neighbour[k] < face) continue;
      _edges.push_back(
          {corners[triangle.corner[k]], corners[triangle.corner[(k + 1) % 3]], face, triangle.neighbour[k]});
    }
  }
}

ZEOMathBoxFrame SolidFrameSearch::Run() {
  _smallestVolume = ZEOMathMeasureBox(_best, _corners.data(), static_cast<int>(_corners.size())).Volume();
  for (const int face : ChooseFaces()) {
    const Box box = FindBoxAcross(ZEOMathDirection(_normals[face]), _smallestVolume);
    if (box.volume < (1 - Negligible) * _smallestVolume) Try(box.frame);
  }
  Try(ZEOMathFindPrincipalFrame(_corners.data(), static_cast<int>(_corners.size())));
  const bool isFilled = _hullVolume > (1 - 1e-6) * _smallestVolume;
  if (!isFilled) SearchDirections();
  return _best;
}

// Returns the largest faces first, and for large hulls only those.
std::vector<int> SolidFrameSearch::ChooseFaces() const {
  std::vector<int> faces(_normals.size());
  std::iota(faces.begin(), faces.end(), 0);
  std::stable_sort(faces.begin(), faces.end(),
                   [this](int a, int b) { return Round(_normals[a].SquareNorm()) > Round(_normals[b].SquareNorm()); });
  const std::size_t affordable = std::max<std::size_t>(16, 2'000'000 / _corners.size());
  if (faces.size() > affordable) faces.resize(affordable);
  return faces;
}

SolidFrameSearch::Box SolidFrameSearch::FindBoxAcross(const ZEOMathDirection& normal, double limit) {
  double lowest = 0, highest = 0;
  for (const ZEOMathPoint& corner : _corners) {
    const double height = (corner - _corners[0]) * normal;
    lowest = std::min(lowest, height);
    highest = std::max(highest, height);
  }

  // Seen along the normal, the outline of the hull runs between faces that face the normal and faces that don't.
  double shadow = 0;
  std::transform(_normals.begin(), _normals.end(), _isFacing.begin(), [&](const ZEOMathVector& other) {
    const double area = other * normal;
    shadow += std::max(area, 0.0);
    return area > 0;
  });
  if (shadow / 2 * (highest - lowest) > (1 - Negligible / 2) * limit) return {_best, ZEOMathInfinite};
  const ZEOMathPlane plane(_corners[0], normal);
  _outline.clear();
  for (const Edge& edge : _edges) {
    if (_isFacing[edge.face] == _isFacing[edge.other]) continue;
    _outline.push_back(plane.Project(_corners[_isFacing[edge.face] ? edge.from : edge.to]));
  }
  if (_outline.empty()) return {_best, ZEOMathInfinite};  // the hull is so thin that its normals are rounding errors

  const Rectangle rectangle = FindSmallestRectangle(_outline, Kind::Outline);
  return {Turn({plane.GetFirstDirection(), plane.GetSecondDirection(), normal}, rectangle.side),
          rectangle.area * (highest - lowest)};
}

void SolidFrameSearch::Try(const ZEOMathBoxFrame& frame) {
  const double volume = ZEOMathMeasureBox(frame, _corners.data(), static_cast<int>(_corners.size())).Volume();
  if (volume >= (1 - Negligible) * _smallestVolume) return;
  _best = frame;
  _smallestVolume = volume;
}

// A local search with decreasing steps, from the best of 13 directions. Directions are combinations of the sides of the
// best box so far, so that thin objects are searched as finely as round ones.
void SolidFrameSearch::SearchDirections() {
  constexpr int nbStarts = 4, nbHalvings = 7;
  constexpr double gain = 1e-6;  // a smaller gain isn't worth a frame that fits no face
  const ZEOMathBox present = ZEOMathMeasureBox(_best, _corners.data(), static_cast<int>(_corners.size()));
  const ZEOMathVector sides[3] = {present.GetSize(0) * _best[0], present.GetSize(1) * _best[1],
                                  present.GetSize(2) * _best[2]};
  struct Candidate {
    ZEOMathDirection place;  // in units of the sides
    Box box;
  };
  const auto measure = [&](const ZEOMathVector& place, double limit = ZEOMathInfinite) {
    const ZEOMathDirection normal(place.GetX() * sides[0] + place.GetY() * sides[1] + place.GetZ() * sides[2]);
    return Candidate{ZEOMathDirection(place), FindBoxAcross(normal, limit)};
  };
  const auto isSmaller = [](const Candidate& a, const Candidate& b) {
    return Round(a.box.volume) < Round(b.box.volume);
  };

  std::vector<Candidate> starts;
  for (int code = 14; code < 27; ++code)
    starts.push_back(measure({code / 9 - 1.0, code / 3 % 3 - 1.0, code % 3 - 1.0}));
  std::stable_sort(starts.begin(), starts.end(), isSmaller);
  for (int k = 0; k < nbStarts; ++k) {
    Candidate& best = starts[k];
    double step = 0.5;
    for (int halvings = 0; halvings < nbHalvings;) {
      const ZEOMathPlane around(ZEOMathPoint(), best.place);
      Candidate next = best;
      for (int code = 0; code < 9; ++code) {
        const double u = step * (code / 3 - 1), v = step * (code % 3 - 1);
        if (code == 4) continue;
        const ZEOMathVector place = best.place + u * around.GetFirstDirection() + v * around.GetSecondDirection();
        next = std::min(next, measure(place, (1 + gain) * next.box.volume), isSmaller);
      }
      if (next.box.volume < (1 - Negligible) * best.box.volume) {
        best = next;
      } else {
        step /= 2;
        ++halvings;
      }
    }
    if (best.box.volume < (1 - gain) * _smallestVolume) Try(best.box.frame);
  }
}

// Returns the frame of the smallest box around points that don't lie in one plane. `start` contains four such points,
// the first three of which lie in `plane`.
ZEOMathBoxFrame FindSolidFrame(const ZEOMathPoint* points, int count, const ZEOMathPlane& plane,
                               const std::array<int, 4>& start) {
  // The points are stretched to fill a cube, so that thin objects get a sound hull, too. Stretching doesn't change
  // which points are corners.
  std::vector<ZEOMathPoint> stretched(count);
  ZEOMathBox box;
  for (int i = 0; i < count; ++i) {
    double u = 0, v = 0;
    plane.Project(points[i], u, v);
    stretched[i] = ZEOMathPoint(u, v, plane.GetSignedDistance(points[i]));
    box.Add(stretched[i]);
  }
  ZEOMathPoint centre;
  box.GetBoxCenter(centre);
  for (ZEOMathPoint& point : stretched) {
    for (int i = 0; i < 3; ++i) point.SetCoord(i, 2 * (point.GetCoord(i) - centre.GetCoord(i)) / box.GetSize(i));
  }
  return SolidFrameSearch(points, count, ZEOMathComputeConvexHull(stretched, start)).Run();
}

}  // namespace

ZEOMathBoxFrame ZEOMathFindSmallestFrame(const ZEOMathPoint* points, int count) {
  ZEOMathBox box;
  for (int i = 0; i < count; ++i) box.Add(points[i]);
  const double size = std::hypot(box.GetSize(0), box.GetSize(1), box.GetSize(2));
  const double thin = std::max(Negligible * size, Rounding * points[0].GetMagnitude());
  if (size <= thin) return ZEOMathModelFrame;

  const auto findFarthestFrom = [&](const ZEOMathPoint& from) {
    return FindFarthest(points, count, [&](const ZEOMathPoint& p) { return p.SquareDistanceTo(from); });
  };
  const int a = findFarthestFrom(points[0]), b = findFarthestFrom(points[a]);
  const ZEOMathDirection along(points[b] - points[a]);
  const ZEOMathLine line(points[a], along);
  const int c = FindFarthest(points, count, [&](const ZEOMathPoint& p) { return line.SquareDistanceTo(p); });
  if (line.SquareDistanceTo(points[c]) <= thin * thin) return FindStraightFrame(along);

  // The perpendicular from the line to c: on long strips, c - a would give an inaccurate normal.
  ZEOMathPoint foot;
  line.EvalPoint(line.Project(points[c]), foot);
  const ZEOMathPlane plane(points[a], along, points[c] - foot);
  const auto getDistance = [&](const ZEOMathPoint& p) { return std::fabs(plane.GetSignedDistance(p)); };
  const int d = FindFarthest(points, count, getDistance);
  if (getDistance(points[d]) <= thin) return FindPlanarFrame(points, count, plane.GetNormal());
  return FindSolidFrame(points, count, plane, {a, b, c, d});
}

ZEOMathBoxFrame ZEOMathFindPrincipalFrame(const ZEOMathPoint* points, int count) {
  ZEOMathVector sum;
  for (int i = 0; i < count; ++i) sum = sum + (points[i] - points[0]);
  const ZEOMathPoint mean = points[0] + sum / count;

  Eigen::Matrix3d moments = Eigen::Matrix3d::Zero();
  for (int i = 0; i < count; ++i) {
    const ZEOMathVector v = points[i] - mean;
    const Eigen::Vector3d column(v.GetX(), v.GetY(), v.GetZ());
    moments += column * column.transpose();
  }
  const Eigen::Matrix3d axes = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(moments).eigenvectors();
  const ZEOMathPlane plane(mean, ZEOMathVector(axes(0, 2), axes(1, 2), axes(2, 2)),
                           ZEOMathVector(axes(0, 1), axes(1, 1), axes(2, 1)));
  return {plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal()};
}

int ZEOMathFindModelAxis(const ZEOMathDirection& direction, double angle) {
  for (int axis = 0; axis < 3; ++axis) {
    if ((direction ^ ZEOMathModelFrame[axis]).Norm() <= angle) return axis;
  }
  return -1;
}

ZEOMathBox ZEOMathMeasureBox(const ZEOMathBoxFrame& frame, const ZEOMathPoint* points, int count) {
  ZEOMathBox box;
  for (int i = 0; i < count; ++i) {
    const ZEOMathVector v = points[i] - points[0];
    box.Add(ZEOMathPoint(v * frame[0], v * frame[1], v * frame[2]));
  }
  return box;
}
