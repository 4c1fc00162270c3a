#include "ZEOQDPolyRibbonMesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"

namespace {

using Line = std::span<const ZEOMathPoint>;
using Triangles = std::vector<std::array<int, 3>>;  // corners are numbered from 0

// The points of both lines, and the border around them: along the first line, and back along the second one.
struct Outline {
  Outline(Line first, Line second) : points(first.begin(), first.end()), nbFirst(first.size()) {
    points.insert(points.end(), second.begin(), second.end());
    for (std::size_t k = 0; k < first.size(); ++k) border.push_back(static_cast<int>(k));
    for (std::size_t k = points.size(); k > first.size(); --k) border.push_back(static_cast<int>(k) - 1);
  }

  // Returns Newell's normal. Its length is twice the area.
  ZEOMathVector GetNormal() const {
    ZEOMathVector normal;
    for (std::size_t k = 1; k + 1 < border.size(); ++k) {
      normal = normal + ((points[border[k]] - points[border[0]]) ^ (points[border[k + 1]] - points[border[0]]));
    }
    return normal;
  }

  std::vector<ZEOMathPoint> points;
  std::size_t nbFirst;  // on the first line
  std::vector<int> border;
};

std::optional<ZEOMathPlane> FindPlane(const Outline& outline, double tolerance) {
  const ZEOMathVector normal = outline.GetNormal();
  if (normal.Norm() <= tolerance * tolerance) return std::nullopt;
  const ZEOMathPlane plane(outline.points[0], normal);
  const auto isOnPlane = [&](const ZEOMathPoint& p) { return std::fabs(plane.GetSignedDistance(p)) <= tolerance; };
  if (!std::ranges::all_of(outline.points, isOnPlane)) return std::nullopt;
  return plane;
}

// Returns false if the outline crosses itself. If a line returns to its start, a tiny slit keeps both ends apart.
bool CutFlatStrip(const Outline& outline, const ZEOMathPlane& plane, double tolerance, Triangles& triangles) {
  ZEOPolyOutline2D flat;
  for (const ZEOMathPoint& point : outline.points) flat.places.push_back(plane.Project(point));
  const std::size_t count = flat.places.size();
  for (const auto& [start, end] : {std::pair(std::size_t{0}, outline.nbFirst), {outline.nbFirst, count}}) {
    if (end - start < 3 || flat.places[start].DistanceTo(flat.places[end - 1]) >= tolerance) continue;
    const ZEOMathDirection2D way(flat.places[start + 1] - flat.places[start]);
    flat.places[start] = flat.places[end - 1] + tolerance / 100 * way;
  }
  for (std::size_t k = 0; k < outline.border.size(); ++k) {
    flat.bars.push_back({outline.border[k], outline.border[(k + 1) % outline.border.size()], true});
  }
  return ZEOPolyTriangulateOutline(flat, triangles);
}

// Replaces triangles between points of one line that aren't higher than the tolerance (ears) by triangles between both
// lines. A surface that ends at this line may have the same triangles, and would coincide with the strip there.
class EarTurner {
 public:
  EarTurner(const Outline& outline, int nbFirst, double tolerance, Triangles& triangles)
      : _Outline(outline), _NbFirst(nbFirst), _Tolerance(tolerance), _Triangles(triangles) {}
  void Run();

 private:
  using Bar = std::array<int, 2>;  // in the direction of the triangle on its left

  bool AreOnOneLine(int a, int b) const { return (a < _NbFirst) == (b < _NbFirst); }
  bool IsEar(const std::array<int, 3>& corner) const {
    return AreOnOneLine(corner[0], corner[1]) && AreOnOneLine(corner[1], corner[2]);
  }
  ZEOMathVector GetNormal(int a, int b, int c) const {
    const std::vector<ZEOMathPoint>& points = _Outline.points;
    return (points[b] - points[a]) ^ (points[c] - points[a]);
  }
  void Link(int triangle);
  int TurnEarBehind(int triangle);

  const Outline& _Outline;
  const int _NbFirst;
  const double _Tolerance;
  Triangles& _Triangles;
  std::map<Bar, int> _TriangleAt;
};

void EarTurner::Run() {
  if (std::ranges::none_of(_Triangles, [this](const auto& corner) { return IsEar(corner); })) return;
  std::vector<int> open;
  for (int triangle = 0; triangle < std::ssize(_Triangles); ++triangle) {
    Link(triangle);
    if (!IsEar(_Triangles[triangle])) open.push_back(triangle);
  }
  while (!open.empty()) {
    const int ear = TurnEarBehind(open.back());
    if (ear < 0) {
      open.pop_back();
    } else {
      open.push_back(ear);  // both may be followed by other ears
    }
  }
}

void EarTurner::Link(int triangle) {
  const auto& [a, b, c] = _Triangles[triangle];
  for (const Bar& bar : {Bar{a, b}, Bar{b, c}, Bar{c, a}}) _TriangleAt[bar] = triangle;
}

// Replaces the ear behind the bar that this triangle has on one of the lines. Returns -1 if there is no ear to replace.
int EarTurner::TurnEarBehind(int triangle) {
  std::array<int, 3> corner = _Triangles[triangle];
  while (!AreOnOneLine(corner[0], corner[1])) std::ranges::rotate(corner, corner.begin() + 1);
  const auto [a, b, tip] = corner;
  const auto found = _TriangleAt.find({b, a});
  if (found == _TriangleAt.end() || !IsEar(_Triangles[found->second])) return -1;
  const int ear = found->second;
  const int middle = _Triangles[ear][0] + _Triangles[ear][1] + _Triangles[ear][2] - a - b;
  const ZEOMathVector normal = GetNormal(a, b, tip);
  const double length = _Outline.points[a].DistanceTo(_Outline.points[b]);
  if (GetNormal(b, a, middle).Norm() > _Tolerance * length || GetNormal(a, middle, tip) * normal <= 0 ||
      GetNormal(middle, b, tip) * normal <= 0) {
    return -1;
  }
  _Triangles[triangle] = {a, middle, tip};
  _Triangles[ear] = {middle, b, tip};
  Link(triangle);
  Link(ear);
  return ear;
}

// The strip with the smallest area, from rung to rung. Each triangle leads to the next point of one of the lines.
class AreaStrip {
 public:
  AreaStrip(Line first, Line second, double tolerance);

  // In a plane, a strip of rungs folds back where a line does, seen from the other one. Such parts are divided like
  // flat outlines.
  Triangles CutWithoutFolds() const;

 private:
  ZEOMathVector GetNormal(int triangle) const;
  bool IsFolded(int triangle) const;  // over the next one
  bool IsOnPlane(int triangle, const ZEOMathPlane& plane) const;
  Triangles CutFlatPart(int begin, int end) const;  // empty if it can't be divided
  const ZEOMathPoint& GetPoint(int corner) const {
    const int nbFirst = static_cast<int>(_First.size());
    return corner < nbFirst ? _First[corner] : _Second[corner - nbFirst];
  }

  const Line _First, _Second;
  const double _Tolerance;
  const Triangles _Triangles;
  std::vector<int> _OnFirst = {0};  // where the rung before each triangle begins, and the last rung
};

AreaStrip::AreaStrip(Line first, Line second, double tolerance)
    : _First(first), _Second(second), _Tolerance(tolerance), _Triangles(ZEOPolyCutStrip(first, second)) {
  for (const auto& [a, b, c] : _Triangles) _OnFirst.push_back(_OnFirst.back() + (b < std::ssize(first)));
}

Triangles AreaStrip::CutWithoutFolds() const {
  const int count = static_cast<int>(_Triangles.size());
  Triangles triangles;
  int done = 0;
  for (int fold = 0; fold + 1 < count; ++fold) {
    if (!IsFolded(fold)) continue;
    const int larger = GetNormal(fold).Norm() > GetNormal(fold + 1).Norm() ? fold : fold + 1;
    const ZEOMathPlane plane(GetPoint(_Triangles[larger][0]), GetNormal(larger));
    int begin = fold, end = fold + 2;
    while (begin > done && IsOnPlane(begin - 1, plane)) --begin;
    while (end < count && IsOnPlane(end, plane)) ++end;
    fold = end - 1;
    const Triangles part = CutFlatPart(begin, end);
    if (part.empty()) continue;
    triangles.insert(triangles.end(), _Triangles.begin() + done, _Triangles.begin() + begin);
    triangles.insert(triangles.end(), part.begin(), part.end());
    done = end;
  }
  triangles.insert(triangles.end(), _Triangles.begin() + done, _Triangles.end());
  return triangles;
}

bool AreaStrip::IsFolded(int triangle) const {
  const ZEOMathVector normal = GetNormal(triangle), next = GetNormal(triangle + 1);
  return normal * next < -0.9 * normal.Norm() * next.Norm();
}

ZEOMathVector AreaStrip::GetNormal(int triangle) const {
  const auto& [a, b, c] = _Triangles[triangle];
  return (GetPoint(b) - GetPoint(a)) ^ (GetPoint(c) - GetPoint(a));
}

bool AreaStrip::IsOnPlane(int triangle, const ZEOMathPlane& plane) const {
  return std::ranges::all_of(_Triangles[triangle], [&](int corner) {
    return std::fabs(plane.GetSignedDistance(GetPoint(corner))) <= _Tolerance;
  });
}

Triangles AreaStrip::CutFlatPart(int begin, int end) const {
  const int first = _OnFirst[begin], nbFirst = _OnFirst[end] - first + 1;
  const int second = begin - first, nbSecond = end - begin + 2 - nbFirst;
  const Outline part(_First.subspan(first, nbFirst), _Second.subspan(second, nbSecond));
  const std::optional<ZEOMathPlane> plane = FindPlane(part, _Tolerance);
  Triangles triangles;
  if (!plane || !CutFlatStrip(part, *plane, _Tolerance, triangles)) return {};
  const int toSecond = static_cast<int>(_First.size()) + second - nbFirst;
  for (std::array<int, 3>& triangle : triangles) {
    for (int& corner : triangle) corner += corner < nbFirst ? first : toSecond;
  }
  return triangles;
}

// Returns the points at which a line turns, without its ends.
std::vector<std::size_t> FindCorners(Line line, double tolerance) {
  std::vector<std::size_t> corners;
  for (std::size_t k = 1; k + 1 < line.size(); ++k) {
    const ZEOMathVector before = line[k] - line[k - 1], behind = line[k + 1] - line[k];
    const bool isStraight =
        (before ^ behind).Norm() <= tolerance * std::max(before.Norm(), behind.Norm()) && before * behind > 0;
    if (!isStraight) corners.push_back(k);
  }
  return corners;
}

// If one line is a copy of the other one, returns their corners that face each other. The strip is flat between them.
// At both ends, a line may have an additional corner. Returns nothing if the lines differ otherwise.
std::vector<std::array<std::size_t, 2>> FindFacingCorners(Line first, Line second, double tolerance) {
  const std::vector<std::size_t> onFirst = FindCorners(first, tolerance), onSecond = FindCorners(second, tolerance);
  for (const auto& [i, j] : {std::pair<std::size_t, std::size_t>(0, 0), {0, 1}, {1, 0}}) {
    if (i >= onFirst.size() || j >= onSecond.size()) continue;
    const std::size_t count = std::min(onFirst.size() - i, onSecond.size() - j);
    if (std::max(onFirst.size() - i, onSecond.size() - j) > count + 1) continue;
    const ZEOMathVector way = second[onSecond[j]] - first[onFirst[i]], start = second.front() - first.front(),
                        end = second.back() - first.back();
    if (std::max((way ^ start).Norm(), (way ^ end).Norm()) > tolerance * way.Norm()) continue;
    std::vector<std::array<std::size_t, 2>> facing;
    for (std::size_t k = 0; k < count; ++k) facing.push_back({onFirst[i + k], onSecond[j + k]});
    const auto isCopy = [&](const std::array<std::size_t, 2>& corners) {
      return (second[corners[1]] - first[corners[0]] - way).Norm() < tolerance;
    };
    if (std::ranges::all_of(facing, isCopy)) return facing;
  }
  return {};
}

// Divides a quadrangle into two triangles. Its corners a and b are on the first line, d and c on the second one.
Triangles CutFourPoints(const std::vector<ZEOMathPoint>& points, ZEOQDPolyRibbonCut cut, double tolerance) {
  const ZEOMathPoint &a = points[0], &b = points[1], &c = points[3], &d = points[2];
  const auto getNormal = [](const ZEOMathPoint& p, const ZEOMathPoint& q, const ZEOMathPoint& r) {
    return (q - p) ^ (r - q);
  };
  const ZEOMathVector abd = getNormal(a, b, d), dbc = getNormal(d, b, c);
  const ZEOMathVector dac = getNormal(d, a, c), abc = getNormal(a, b, c);
  const double alongBD = abd * dbc, alongAC = dac * abc;
  const bool foldsAlongBD = alongBD < 0 && alongAC > alongBD, foldsAlongAC = alongAC < 0 && alongBD > alongAC;
  bool takesAC = foldsAlongBD;
  if (cut == ZEOQDPolyRibbonCut::FromStart) takesAC = !foldsAlongAC;
  if (cut == ZEOQDPolyRibbonCut::SmallerArea) {
    takesAC =
        (alongBD < 0) != (alongAC < 0) ? alongBD < 0 : dac.Norm() + abc.Norm() - abd.Norm() - dbc.Norm() < -tolerance;
  }
  return takesAC ? Triangles{{0, 1, 3}, {0, 3, 2}} : Triangles{{0, 1, 2}, {2, 1, 3}};
}

Triangles CutBetweenCorners(Line first, Line second, std::vector<std::array<std::size_t, 2>> corners,
                            double tolerance) {
  corners.push_back({first.size() - 1, second.size() - 1});
  Triangles triangles;
  std::size_t i = 0, j = 0;
  for (const auto& [nextOnFirst, nextOnSecond] : corners) {
    const Line onFirst = first.subspan(i, nextOnFirst - i + 1), onSecond = second.subspan(j, nextOnSecond - j + 1);
    const int nbOnFirst = static_cast<int>(onFirst.size()), ofFirst = static_cast<int>(i),
              ofSecond = static_cast<int>(first.size() + j) - nbOnFirst;
    if (onFirst.size() + onSecond.size() > 2) {
      for (std::array<int, 3> triangle : AreaStrip(onFirst, onSecond, tolerance).CutWithoutFolds()) {
        for (int& corner : triangle) corner += corner < nbOnFirst ? ofFirst : ofSecond;
        triangles.push_back(triangle);
      }
    }
    i = nextOnFirst;
    j = nextOnSecond;
  }
  return triangles;
}

// Sets the normals at the vertices of a strip. If it isn't flat, they are perpendicular to the lines.
void SetNormals(ZEOPolyCompactMeshConst& mesh, Line first, Line second, const std::optional<ZEOMathPlane>& plane) {
  if (plane) {
    const int count = static_cast<int>(first.size() + second.size());
    for (int vertex = 1; vertex <= count; ++vertex) mesh.SetVertexNormal(vertex, plane->GetNormal());
    return;
  }
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(&mesh);
  int vertex = 0;
  for (const Line& line : {first, second}) {
    for (std::size_t k = 0; k < line.size(); ++k) {
      ++vertex;
      ZEOMathVector normal;
      if (line.size() < 2 || mesh.GetVertexNormal(vertex, normal) < 0) continue;
      const ZEOMathPoint &before = line[k > 0 ? k - 1 : 0], &behind = line[std::min(k + 1, line.size() - 1)];
      const ZEOMathDirection tangent(behind - before);
      const ZEOMathVector upright = normal - (normal * tangent) * tangent;
      if (upright.Norm() > 0.1) mesh.SetVertexNormal(vertex, ZEOMathDirection(upright));
    }
  }
}

}  // namespace

ZEOQDPolyRibbonMesh ZEOQDPolyCreateRibbonMesh(Line first, Line second, ZEOQDPolyRibbonCut cut, double tolerance) {
  if (first.empty() || second.empty() || first.size() + second.size() < 3) {
    return {ZEORef<ZEOPolyCompactMeshConst>(), {}};
  }
  const Outline outline(first, second);
  std::optional<ZEOMathPlane> plane = FindPlane(outline, tolerance);
  Triangles triangles;
  const std::vector<std::array<std::size_t, 2>> corners =
      plane ? std::vector<std::array<std::size_t, 2>>() : FindFacingCorners(first, second, tolerance);
  if (!corners.empty()) {
    triangles = CutBetweenCorners(first, second, corners, tolerance);
  } else if (first.size() == 2 && second.size() == 2) {
    triangles = CutFourPoints(outline.points, cut, tolerance);
  } else if (!plane || !CutFlatStrip(outline, *plane, tolerance, triangles)) {
    triangles = AreaStrip(first, second, tolerance).CutWithoutFolds();
    if (triangles.empty()) return {ZEORef<ZEOPolyCompactMeshConst>(), {}};
  }
  const auto hasArea = [&](const std::array<int, 3>& corners) {
    const auto& [a, b, c] = corners;
    const std::vector<ZEOMathPoint>& points = outline.points;
    return ((points[b] - points[a]) ^ (points[c] - points[a])).Norm() > tolerance * tolerance;
  };
  if (std::ranges::none_of(triangles, hasArea)) return {ZEORef<ZEOPolyCompactMeshConst>(), {}};
  const int nbFirst = static_cast<int>(first.size());
  EarTurner(outline, nbFirst, tolerance, triangles).Run();
  // If the lines meet at a point, a triangle connects them there.
  const auto isPinched = [&](const std::array<int, 3>& corners) {
    const auto& [a, b, c] = corners;
    const auto doMeet = [&](int p, int q) {
      return (p < nbFirst) != (q < nbFirst) &&
             outline.points[p].SquareDistanceTo(outline.points[q]) < tolerance * tolerance;
    };
    return doMeet(a, b) || doMeet(b, c) || doMeet(c, a);
  };

  ZEOQDPolyRibbonMesh result{ZEORef<ZEOPolyCompactMeshConst>(ZEOPolyCompactMeshConst::New()), plane,
                             std::ranges::any_of(triangles, isPinched)};
  result.mesh->Initialize(1, static_cast<int>(outline.points.size()), static_cast<int>(triangles.size()), 1, 0);
  for (const ZEOMathPoint& point : outline.points) result.mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles) result.mesh->AddTriangle(a + 1, b + 1, c + 1);
  SetNormals(*result.mesh, first, second, plane);
  result.mesh->Finalize();
  return result;
}
