#include "SurfaceClosure.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "Mouths.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathematics/ZEOMathArea.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Triangle = SurfaceClosure::Triangle;
using Stretch = SurfaceClosure::Stretch;

constexpr int NbFarVertices = 4;
constexpr std::size_t MaxNbPieces = 4'000'000;
constexpr int Many = 4096;  // number of cells after which the user can interrupt the run
// Surfaces may reach into the ball by a hundredth of its radius; otherwise there would have to be too many vertices on
// them. The ball is slightly enlarged, so that an opening exactly as wide as the ball is still closed.
constexpr double Inside = 0.99, Enlargement = 1.011;

// Gives exactly the same point if `a` and `b` are exchanged.
ZEOMathPoint GetMiddle(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  return {(a.GetX() + b.GetX()) / 2, (a.GetY() + b.GetY()) / 2, (a.GetZ() + b.GetZ()) / 2};
}

ZEOMathPoint GetMiddle(const Triangle& triangle) {
  return triangle[0] + 1.0 / 3 * ((triangle[1] - triangle[0]) + (triangle[2] - triangle[0]));
}

double GetSquareDistance(const ZEOMathPoint& point, const Triangle& triangle) {
  double weights[3];
  return ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, triangle.data(), weights);
}

ZEOMathBox GetBox(const Triangle& triangle) {
  ZEOMathBox box;
  for (const ZEOMathPoint& corner : triangle) box.Add(corner);
  return box;
}

// Returns the centre of the circle through the corners.
ZEOMathPoint GetCircumcentre(const Triangle& triangle, const ZEOMathVector& normal) {
  const ZEOMathVector u = triangle[1] - triangle[0], v = triangle[2] - triangle[0];
  return triangle[0] + 0.5 / (normal * normal) * ((u * u) * (v ^ normal) + (v * v) * (normal ^ u));
}

// Returns the corner at which the longest bar starts. Both triangles at a bar get the same length for it.
int FindLongestBar(const Triangle& triangle) {
  int longest = 0;
  double largest = -1.0;
  for (int k = 0; k < 3; ++k) {
    const ZEOMathVector bar = triangle[(k + 1) % 3] - triangle[k];
    if (bar * bar > largest) {
      largest = bar * bar;
      longest = k;
    }
  }
  return longest;
}

// Returns the common part of two triangles in one plane, by clipping at one bar after the other.
std::vector<ZEOMathPoint> Clip(const Triangle& clipped, const Triangle& by) {
  const ZEOMathVector normal = (by[1] - by[0]) ^ (by[2] - by[0]);
  std::vector<ZEOMathPoint> polygon(clipped.begin(), clipped.end()), next;
  for (int k = 0; k < 3 && !polygon.empty(); ++k) {
    const ZEOMathVector inwards = normal ^ (by[(k + 1) % 3] - by[k]);
    next.clear();
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const ZEOMathPoint &start = polygon[i], &end = polygon[(i + 1) % polygon.size()];
      const double atStart = (start - by[k]) * inwards, atEnd = (end - by[k]) * inwards;
      if (atStart >= 0) next.push_back(start);
      if ((atStart < 0) != (atEnd < 0)) next.push_back(start + atStart / (atStart - atEnd) * (end - start));
    }
    std::swap(polygon, next);
  }
  return polygon;
}

// Returns the interval in which a bar runs on a triangle.
Stretch GetCommon(const ZEOMathPoint& start, const ZEOMathVector& way, double length, const Triangle& triangle,
                  double tolerance) {
  const ZEOMathVector normal = (triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0]);
  const double height = (start - triangle[0]) * normal, change = way * normal, highest = tolerance * normal.Norm();
  Stretch stretch = {0.0, length};
  stretch.Clip(highest - height, -change);
  stretch.Clip(highest + height, change);
  for (int k = 0; k < 3; ++k) {
    const ZEOMathVector inwards = normal ^ (triangle[(k + 1) % 3] - triangle[k]);
    stretch.Clip((start - triangle[k]) * inwards, way * inwards);
  }
  return stretch;
}

}  // namespace

SurfaceClosure::SurfaceClosure(const std::vector<Triangle>& surfaces, double diameter, double resolution, bool hasHoods)
    : _box(GetCommonBox(surfaces)),
      _radius(Enlargement * diameter / 2),
      _resolution(resolution),
      _hasHoods(hasHoods),
      _nbSurfaces(static_cast<int>(surfaces.size())),
      _cells(_box) {
  ZEOBarOfRun::CheckForCancel();
  std::vector<ZEOMathBox> boxes;
  boxes.reserve(surfaces.size());
  for (const Triangle& triangle : surfaces) boxes.push_back(GetBox(triangle));
  ZEOBarOfRun::CheckForCancel();
  _pieces.reserve(surfaces.size());
  for (const int surface : _tree.Build(boxes)) _pieces.push_back({surfaces[surface], static_cast<int>(_pieces.size())});
  ZEOBarOfRun::CheckForCancel();
  std::vector<ZEOMathPoint> points;
  points.reserve(3 * surfaces.size());
  for (const SurfacePart& piece : _pieces) points.insert(points.end(), piece.corners.begin(), piece.corners.end());
  for (const int vertex : _cells.AddPoints(points)) _vertices.emplace_back(vertex, std::ssize(_vertices) / 3);
}

ZEOMathBox SurfaceClosure::GetCommonBox(const std::vector<Triangle>& surfaces) {
  ZEOMathBox box;
  for (const Triangle& triangle : surfaces) box.Add(GetBox(triangle));
  return box;
}

bool SurfaceClosure::Run() {
  if (!Roll()) return false;
  FindOpenings();
  // Where the ball barely fits, there may be too few points for it to rest on, so that it stops where it could pass.
  // Then roll it again with a finer triangulation.
  const auto isTried = [&](const Opening& opening) {
    return opening.fit == Fit::Wide && IsReachedBeside(opening.mouth.triangles, _radius);
  };
  if (std::ranges::any_of(_openings, isTried)) {
    _fineness = 0.3;
    _answers.clear();
    if (!Roll()) return false;
  }
  CollectCaps();
  return true;
}

bool SurfaceClosure::Roll() {
  do {
    if (_pieces.size() > MaxNbPieces) return false;
    Flood();
  } while (HalvePieces());
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// The ball

// Cells with a far vertex lie outside, so the ball starts there.
void SurfaceClosure::Flood() {
  const auto& cells = _cells.GetCells();
  _answers.resize(cells.size());
  ZEOBarOfRun::CheckForCancel();
  _centres.resize(cells.size());
  ZEOBarOfRun::CheckForCancel();
  _isMarked.assign(_pieces.size(), 0);
  _isReached.assign(cells.size(), 0);
  std::vector<int> stack;
  const auto reach = [&](int cell) {
    _isReached[cell] = 1;
    stack.push_back(cell);
  };
  for (int cell = 1; cell < std::ssize(cells); ++cell) {
    const auto& vertices = cells[cell].vertex;
    if (vertices[0] != 0 && std::ranges::min(vertices) <= NbFarVertices) reach(cell);
  }
  for (int nbDone = 1; !stack.empty(); ++nbDone) {
    if (nbDone % Many == 0) ZEOBarOfRun::CheckForCancel();
    const int cell = stack.back();
    stack.pop_back();
    for (int side = 0; side < 4; ++side) {
      const int next = cells[cell].neighbour[side];
      if (next != 0 && !_isReached[next] && Passes(cell, side)) reach(next);
    }
  }
}

bool SurfaceClosure::Passes(int cell, int side) {
  const auto& cells = _cells.GetCells();
  const int births[2] = {cells[cell].birth, cells[cells[cell].neighbour[side]].birth};
  Answer& answer = _answers[cell][side];
  if (answer.births[0] == births[0] && answer.births[1] == births[1]) return answer.passes;
  const Way way = TryWay(cell, side);
  if (way != Unclear) answer = {{births[0], births[1]}, way == Free};
  return way == Free;
}

SurfaceClosure::Way SurfaceClosure::TryWay(int cell, int side) {
  const Triangle corners = GetSide(cell, side);
  const ZEOMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  const double length = std::sqrt(normal * normal);
  if (length == 0.0) return Closed;
  // The path runs along the axis of the triangle. All points on it are equally far from its corners.
  const ZEOMathPoint middle = GetCircumcentre(corners, normal);
  const ZEOMathVector axis = 1 / length * normal;
  const double from = (GetCentre(cell) - middle) * axis;
  const double to = (GetCentre(_cells.GetCells()[cell].neighbour[side]) - middle) * axis;
  const double narrowest = from * to <= 0 ? 0.0 : std::abs(from) < std::abs(to) ? from : to;
  const ZEOMathVector leg = corners[0] - middle;
  const bool isNarrow = leg * leg + narrowest * narrowest <= _radius * _radius;
  if (IsOnSurface(corners)) {
    // Where an edge is missing among the cells, their sides extend over it.
    bool isOpen = false;
    for (int k = 0; k < 3; ++k) isOpen |= MarkAtOpening(corners[k], corners[(k + 1) % 3]);
    return isOpen ? Unclear : Closed;
  }
  if (isNarrow) {
    // The ball rests on the corners, unless a long edge stops it earlier.
    const double height = std::sqrt(std::max(_radius * _radius - leg * leg, 0.0));
    const ZEOMathPoint place = middle + (from > 0 ? height : -height) * axis;
    const int surface = FindSurface(place, Inside * _radius);
    return surface >= 0 && MarkToHalve(surface, place, _fineness * _radius) ? Unclear : Closed;
  }

  const Stretch way = GetStretchNearBox(middle, axis, {std::min(from, to), std::max(from, to)});
  // Negative if the path stays away from all surfaces, even below the range of `int`.
  const double nbSteps = std::min(std::ceil((way.to - way.from) / _radius), 1e6);
  const double nearest = Inside * _radius;
  for (int k = -1; k <= nbSteps; ++k) {  // the narrowest position first
    const double at = k < 0 ? narrowest : std::min(way.from + k * _radius, way.to), rest = k < 0 ? 0.0 : way.to - at;
    const ZEOMathPoint place = middle + at * axis;
    const int surface = FindSurface(place, nearest + rest);
    const double distance =
        surface < 0 ? nearest + rest : std::sqrt(GetSquareDistance(place, _pieces[surface].corners));
    if (distance < nearest) return MarkToHalve(surface, place, std::min(_fineness, 0.5) * _radius) ? Unclear : Closed;
    // On a long way through the open, most steps are too far from all surfaces to be tried.
    k += static_cast<int>((distance - nearest) / _radius);
  }
  return Free;
}

// Limits the interval to the surroundings of the surfaces, because nothing is in the way of the ball elsewhere.
Stretch SurfaceClosure::GetStretchNearBox(const ZEOMathPoint& origin, const ZEOMathVector& axis,
                                          Stretch stretch) const {
  for (int i = 0; i < 3; ++i) {
    const double start = origin.GetCoord(i), change = axis.GetCoord(i);
    stretch.Clip(start - _box.GetLow().GetCoord(i) + _radius, change);
    stretch.Clip(_box.GetHigh().GetCoord(i) + _radius - start, -change);
  }
  return stretch;
}

std::array<int, 3> SurfaceClosure::GetCorners(int cell, int side) const {
  std::array<int, 3> corners;
  for (int k = 0, corner = 0; k < 4; ++k) {
    if (k != side) corners[corner++] = _cells.GetCells()[cell].vertex[k];
  }
  if (side % 2 == 1) std::swap(corners[1], corners[2]);
  return corners;
}

Triangle SurfaceClosure::GetSide(int cell, int side) const {
  const auto [a, b, c] = GetCorners(cell, side);
  return {_cells.GetPosition(a), _cells.GetPosition(b), _cells.GetPosition(c)};
}

const ZEOMathPoint& SurfaceClosure::GetCentre(int cell) {
  Centre& centre = _centres[cell];
  const auto& [vertices, neighbours, birth] = _cells.GetCells()[cell];
  if (centre.birth == birth) return centre.place;
  const ZEOMathPoint origin = _cells.GetPosition(vertices[0]);
  const ZEOMathVector a = _cells.GetPosition(vertices[1]) - origin, b = _cells.GetPosition(vertices[2]) - origin,
                      c = _cells.GetPosition(vertices[3]) - origin;
  const double scale = 0.5 / (a * (b ^ c));
  centre = {birth, origin + scale * ((a * a) * (b ^ c) + (b * b) * (c ^ a) + (c * c) * (a ^ b))};
  return centre.place;
}

// ---------------------------------------------------------------------------------------------------------------------
// The surfaces

// Returns the nearest surface, or -1 if none is nearer than the limit.
int SurfaceClosure::FindSurface(const ZEOMathPoint& point, double limit) const {
  int nearest = -1;
  double best = limit * limit;
  _tree.FindSmallest(
      best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(point); },
      [&](int surface) {
        const double distance = GetSquareDistance(point, _pieces[surface].corners);
        if (distance >= best) return;
        best = distance;
        nearest = surface;
      });
  return nearest;
}

// Returns whether a side of a cell lies on a surface. It isn't enough to check its corners: a side over a hole has them
// in the same plane, too.
bool SurfaceClosure::IsOnSurface(const Triangle& side) const {
  const int surface = FindSurface(GetMiddle(side), _resolution);
  if (surface < 0) return false;
  const Triangle& corners = _pieces[surface].corners;
  const ZEOMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
  const double largest = _resolution * std::sqrt(normal * normal);
  return std::ranges::all_of(
      side, [&](const ZEOMathPoint& corner) { return std::abs((corner - corners[0]) * normal) <= largest; });
}

// Returns whether a bar in the plane of a surface crosses an opening that the ball can pass, and there is something
// left to halve.
bool SurfaceClosure::MarkAtOpening(const ZEOMathPoint& start, const ZEOMathPoint& end) {
  const double length = start.DistanceTo(end), width = 2 * Inside * _radius;
  if (length < width) return false;
  const ZEOMathVector way = 1 / length * (end - start);
  std::vector<Stretch> covered = {{length, length}};
  const ZEOMathBox box(start, end);
  _tree.ForEach([&](const ZEOMathBox& other) { return box.SquareDistanceTo(other) <= _resolution * _resolution; },
                [&](int surface) {
                  const Stretch stretch = GetCommon(start, way, length, _pieces[surface].corners, _resolution);
                  if (stretch.from < stretch.to) covered.push_back(stretch);
                });
  std::ranges::sort(covered, {}, &Stretch::from);
  bool isMarked = false;
  double last = 0.0;
  for (const auto& [from, to] : covered) {
    if (from - last >= width && FindSurface(start + (last + from) / 2 * way, Inside * _radius) < 0) {
      for (const double rim : {last, from}) {
        const ZEOMathPoint place = start + rim * way;
        const int surface = FindSurface(place, 2 * _resolution);
        isMarked |= surface >= 0 && MarkToHalve(surface, place, _radius);
      }
    }
    last = std::max(last, to);
  }
  return isMarked;
}

// Adds a cap on a side of a cell at which the ball stops, unless surfaces and mouths cover it. A side may lie on
// surfaces in part, and extend over a slit between them, or over a mouth. It may also lie slightly beside a surface:
// the space between would stay open if it were wider than the least tolerance with which caps and surfaces are joined.
// Mouths on such a side aren't inside.
void SurfaceClosure::AddCap(const Triangle& side) {
  const ZEOMathVector normal = (side[1] - side[0]) ^ (side[2] - side[0]);
  const double size = std::sqrt(normal * normal);
  const ZEOMathBox box = GetBox(side);
  ZEOMathPoint low, high;
  box.GetExtremities(low, high);
  const auto isNear = [&](const ZEOMathBox& other) {
    ZEOMathPoint otherLow, otherHigh;
    other.GetExtremities(otherLow, otherHigh);
    for (int i = 0; i < 3; ++i) {
      if (otherLow.GetCoord(i) > high.GetCoord(i) + _resolution) return false;
      if (otherHigh.GetCoord(i) < low.GetCoord(i) - _resolution) return false;
    }
    return true;
  };
  const auto getCovered = [&](const Triangle& corners, double nearness) {
    const bool isInPlane = std::ranges::all_of(
        corners, [&](const ZEOMathPoint& corner) { return std::abs((corner - side[0]) * normal) <= nearness * size; });
    return isInPlane ? ZEOMathGetArea(Clip(side, corners)).Norm() : 0.0;
  };
  double uncovered = size / 2, inMouths = 0.0;
  _tree.ForEach(isNear, [&](int surface) { uncovered -= getCovered(_pieces[surface].corners, 0.01 * _resolution); });
  _treeOfMouths.ForEach(isNear, [&](int place) {
    const auto& [corners, mouth] = _mouthsInTree[place];
    const double covered = getCovered(corners, _resolution);
    inMouths += covered;
    if (covered > 0.0) _mouths[mouth].isInside = false;
  });
  uncovered -= inMouths;
  // Even a needle that is on no surface closes something, and so does a tiny corner of a large side. Mouths fit less
  // exactly.
  constexpr double Rounding = 1e-4, RoundingAtMouths = 1e-2;
  const bool isCovered = uncovered <= std::min(Rounding * size / 2, _resolution * _resolution) ||
                         (inMouths > 0.0 && uncovered <= RoundingAtMouths * size / 2);
  if (!isCovered) _caps.push_back(side);
}

// Marks the piece of the surface that is nearest to the point. Returns false if its longest bar is shorter than
// `length`.
bool SurfaceClosure::MarkToHalve(int surface, const ZEOMathPoint& point, double length) {
  int piece = surface;
  while (const int half = _pieces[piece].half) {
    const bool isSecond =
        GetSquareDistance(point, _pieces[half + 1].corners) < GetSquareDistance(point, _pieces[half].corners);
    piece = half + isSecond;
  }
  const Triangle& corners = _pieces[piece].corners;
  const int longest = FindLongestBar(corners);
  const ZEOMathVector bar = corners[(longest + 1) % 3] - corners[longest];
  if (bar * bar < length * length) return false;
  if (!std::exchange(_isMarked[piece], 1)) _toHalve.push_back(piece);
  return true;
}

// Returns false if there is nothing to halve.
bool SurfaceClosure::HalvePieces() {
  std::vector<ZEOMathPoint> middles;
  std::vector<int> surfaces;
  for (const int piece : _toHalve) {
    const Triangle corners = _pieces[piece].corners;
    const int k = FindLongestBar(corners);
    const ZEOMathPoint &start = corners[k], &end = corners[(k + 1) % 3], &tip = corners[(k + 2) % 3];
    const ZEOMathPoint middle = GetMiddle(start, end);
    _pieces[piece].half = static_cast<int>(_pieces.size());
    const int surface = _pieces[piece].surface;
    _pieces.push_back({{start, middle, tip}, surface});
    _pieces.push_back({{middle, end, tip}, surface});
    middles.push_back(middle);
    surfaces.push_back(surface);
  }
  _toHalve.clear();
  const std::vector<int> vertices = _cells.AddPoints(middles);
  for (std::size_t k = 0; k < vertices.size(); ++k) _vertices.emplace_back(vertices[k], surfaces[k]);
  return !middles.empty();
}

// Where a flat surface ends around an opening, the mouth replaces the caps there. What the ball can't reach in front of
// the mouth is no part of the room behind it.
void SurfaceClosure::CollectCaps() {
  CollectMouths();
  const auto& cells = _cells.GetCells();
  for (int cell = 1; cell < std::ssize(cells); ++cell) {
    if (cell % Many == 0) ZEOBarOfRun::CheckForCancel();
    if (cells[cell].vertex[0] == 0) continue;
    if (!_isReached[cell]) _enclosed.volume += GetVolume(cell);
    for (int side = 0; side < 4 && _isReached[cell]; ++side) {
      const int next = cells[cell].neighbour[side];
      if (next == 0 || _isReached[next]) continue;
      const auto [a, b, c] = GetCorners(cell, side);
      const Triangle corners = {_cells.GetPoint(a), _cells.GetPoint(b), _cells.GetPoint(c)};
      _enclosed.area += ZEOMathGetArea(corners).Norm();
      AddCap(corners);
    }
  }
}

void SurfaceClosure::FindOpenings() {
  std::vector<Triangle> surfaces;
  surfaces.reserve(_nbSurfaces);
  for (int k = 0; k < _nbSurfaces; ++k) surfaces.push_back(_pieces[k].corners);
  const auto isReached = [&](const ZEOMathPoint& place) { return IsReached(place); };
  for (Mouth& mouth : FindMouths(surfaces, _tree, _radius, _resolution, {isReached, FindSurfacesOutside()})) {
    if (mouth.isAroundCorner && !_hasHoods) continue;
    const Fit fit = GetFit(mouth);
    const bool isTried = fit == Fit::Wide && mouth.rim.empty();
    if (isTried || (fit != Fit::Wide && !mouth.isWide)) _openings.push_back({std::move(mouth), fit});
  }
}

// Returns, by surface, whether it has a vertex at a cell that the ball reaches, or at one not far behind an opening.
std::vector<char> SurfaceClosure::FindSurfacesOutside() const {
  constexpr double Far = 8.0;  // in radii
  const auto& cells = _cells.GetCells();
  std::vector<char> isFound = _isReached, isNear(std::ranges::max(_vertices).first + 1), isOutside(_nbSurfaces);
  struct Found {
    int cell;
    std::optional<ZEOMathPoint> opening;  // the opening through which the cell was found
  };
  std::vector<Found> found;
  for (int cell = 1; cell < std::ssize(cells); ++cell) {
    if (_isReached[cell]) found.push_back({cell, {}});
  }
  for (std::size_t k = 0; k < found.size(); ++k) {
    if (k % Many == 0) ZEOBarOfRun::CheckForCancel();
    const auto [cell, opening] = found[k];
    for (const int vertex : cells[cell].vertex) isNear[vertex] = true;
    for (int side = 0; side < 4; ++side) {
      const int next = cells[cell].neighbour[side];
      if (next == 0 || isFound[next]) continue;
      const Triangle corners = GetSide(cell, side);
      const ZEOMathPoint place = GetMiddle(corners);
      if ((opening && place.DistanceTo(*opening) > Far * _radius) || IsOnSurface(corners)) continue;
      isFound[next] = true;
      found.push_back({next, opening.value_or(place)});
    }
  }
  for (const auto& [vertex, surface] : _vertices) isOutside[surface] |= isNear[vertex];
  return isOutside;
}

// Into an opening as wide as itself, the ball may sink slightly without passing. Whether it reached the other side
// shows that. Mouths in a sheet face the side where the ball is.
void SurfaceClosure::CollectMouths() {
  for (auto& [mouth, fit] : _openings) {
    std::vector<Triangle>& triangles = mouth.triangles;
    if (fit == Fit::Wide || triangles.empty()) continue;
    if (fit == Fit::Tight && IsReachedBeside(triangles, -_radius)) continue;
    if (mouth.isInSheet && !IsReachedBeside(triangles, _radius) && IsReachedBeside(triangles, -_radius)) {
      for (Triangle& triangle : triangles) std::swap(triangle[1], triangle[2]);
    }
    mouth.isInside = !IsReachedBeside(triangles, 0.0);
    for (const Triangle& triangle : triangles) _mouthsInTree.emplace_back(triangle, std::ssize(_mouths));
    _mouths.push_back(std::move(mouth));
  }
  _treeOfMouths.BuildAndSort(_mouthsInTree, [](const auto& entry) { return GetBox(entry.first); });
}

// Compares the ball with the point in the opening that is farthest from all surfaces, or from the opening's rim.
SurfaceClosure::Fit SurfaceClosure::GetFit(const Mouth& opening) const {
  const double least = 0.98 * _radius, enough = 1.02 * _radius, smallest = 0.001 * _radius;
  std::vector<ZEOMathBox> boxes;
  for (const auto& [start, end] : opening.rim) boxes.emplace_back(start, end);
  ZEOBoxTree rim;
  const std::vector<int> order = rim.Build(boxes);
  const auto getDistance = [&](const ZEOMathPoint& place, int neighbour) {
    if (opening.rim.empty()) return std::sqrt(GetSquareDistance(place, _pieces[neighbour].corners));
    const auto& [start, end] = opening.rim[neighbour];
    double share = 0.0;
    return std::sqrt(ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, start, end, share));
  };
  // Returns -1 if no neighbour is nearer than `enough`.
  const auto findNearest = [&](const ZEOMathPoint& place) {
    if (opening.rim.empty()) return FindSurface(place, enough);
    int nearest = -1;
    double best = enough * enough;
    rim.FindSmallest(
        best, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(place); },
        [&](int bar) {
          const double distance = getDistance(place, order[bar]);
          if (distance * distance >= best) return;
          best = distance * distance;
          nearest = order[bar];
        });
    return nearest;
  };

  Fit fit = Fit::Narrow;
  std::vector<Triangle> open = opening.triangles;
  while (!open.empty()) {
    const Triangle triangle = open.back();
    open.pop_back();
    const ZEOMathPoint middle = GetMiddle(triangle);
    const int nearest = findNearest(middle);
    if (nearest < 0) return Fit::Wide;
    if (getDistance(middle, nearest) >= least) fit = Fit::Tight;
    const double wanted = fit == Fit::Narrow ? least : enough;
    // Distances from a convex neighbour are largest at a corner of the triangle, and so is the sum of two of them. No
    // position is farther from both neighbours than half of that sum.
    const auto getFromNearest = [&](const ZEOMathPoint& corner) { return getDistance(corner, nearest); };
    const ZEOMathPoint& farthest = *std::ranges::max_element(triangle, {}, getFromNearest);
    if (getFromNearest(farthest) < wanted) continue;
    const int opposite = findNearest(farthest);
    if (opposite < 0) return Fit::Wide;
    const auto isBetween = [&](const ZEOMathPoint& corner) {
      return getFromNearest(corner) + getDistance(corner, opposite) < 2 * wanted;
    };
    if (std::ranges::all_of(triangle, isBetween)) continue;
    const int longest = FindLongestBar(triangle);
    const ZEOMathPoint &start = triangle[longest], &end = triangle[(longest + 1) % 3],
                       &tip = triangle[(longest + 2) % 3];
    if (start.DistanceTo(end) < smallest) continue;
    const ZEOMathPoint half = GetMiddle(start, end);
    open.insert(open.end(), {{start, half, tip}, {half, end, tip}});
  }
  return fit;
}

// Returns whether the ball reaches a point beside the mouth: in front of it if `distance` is positive, otherwise behind
// it.
bool SurfaceClosure::IsReachedBeside(const std::vector<Triangle>& mouth, double distance) {
  return std::ranges::any_of(mouth, [&](const Triangle& triangle) {
    const ZEOMathDirection up((triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0]));
    return IsReached(GetMiddle(triangle) + distance * up);
  });
}

bool SurfaceClosure::IsReached(const ZEOMathPoint& place) {
  return !_box.IsContaining(place) || _isReached[_cells.FindCell(place)];
}

double SurfaceClosure::GetVolume(int cell) const {
  const auto& vertices = _cells.GetCells()[cell].vertex;
  const ZEOMathPoint origin = _cells.GetPosition(vertices[0]);
  const auto getLeg = [&](int k) { return _cells.GetPosition(vertices[k]) - origin; };
  return std::abs(getLeg(1) * (getLeg(2) ^ getLeg(3))) / 6;
}
