/*
 * Builds indexed triangle meshes, changes them in place and measures them. The shape makers first
 * lay out points in a regular numbering, then join them by computed numbers, so neighbouring
 * triangles use the same points and run along their common bar in opposite directions. GetVolume
 * and IsClosed depend on this orientation. Triangles and groups are parallel lists that grow
 * together in AddTriangle, which the other methods and makers go through.
 */
#include "support/Triangles.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace support {

// Equal points aren't merged. Two triangles are connected only if they use the same number, so
// callers keep the result to share a point.
int Triangles::AddPoint(const ZEOMathPoint& point) {
  points.push_back(point);
  return static_cast<int>(points.size()) - 1;
}

void Triangles::AddTriangle(int a, int b, int c, int group) {
  corners.push_back({a, b, c});
  groups.push_back(group);
}

// Splits along the diagonal from a to c, so that diagonal has to lie inside the quadrangle. Both
// halves keep its orientation and group.
void Triangles::AddQuad(int a, int b, int c, int d, int group) {
  AddTriangle(a, b, c, group);
  AddTriangle(a, c, d, group);
}

Triangles& Triangles::Append(const Triangles& other) {
  const int firstPoint = static_cast<int>(points.size());
  // Groups of the other mesh start after the highest one here: if this mesh uses 0 to 5, group 0
  // of the other becomes 6.
  const int firstGroup = groups.empty() ? 0 : *std::max_element(groups.begin(), groups.end()) + 1;
  points.insert(points.end(), other.points.begin(), other.points.end());
  for (std::size_t t = 0; t < other.corners.size(); ++t) {
    const auto [a, b, c] = other.corners[t];
    AddTriangle(a + firstPoint, b + firstPoint, c + firstPoint, other.groups[t] + firstGroup);
  }
  return *this;
}

Triangles& Triangles::Move(const ZEOMathTransformation& transformation) {
  for (ZEOMathPoint& point : points) point = transformation * point;
  if (transformation.GetMatrix().GetDeterminant() < 0) Invert();
  return *this;
}

Triangles& Triangles::Move(double x, double y, double z) { return Move(ZEOMathTransformation(ZEOMathVector(x, y, z))); }

Triangles& Triangles::Turn(const ZEOMathVector& axis, double angle) {
  return Move(ZEOMathTransformation(ZEOMath3x3Matrix(axis, angle), ZEOMathVector()));
}

Triangles& Triangles::Invert() {
  // Swapping two corners reverses the direction of all three bars and leaves the first corner in
  // place.
  for (auto& corner : corners) std::swap(corner[1], corner[2]);
  return *this;
}

ZEOMathVector Triangles::GetNormal(std::size_t triangle) const {
  const auto& [a, b, c] = corners[triangle];
  return (points[b] - points[a]) ^ (points[c] - points[a]);
}

// Sums signed tetrahedra from points[0] to each triangle; the cross product times the distance
// vector is six times such a volume. For a unit box, the three sides that touch points[0] give 0
// and the six triangles of the others give 1 each, so 6 / 6 = 1. The result is negative if a
// closed mesh faces inwards, and depends on the choice of points[0] if the mesh is open.
double Triangles::GetVolume() const {
  if (points.empty()) return 0;
  double sixfold = 0;
  for (const auto& [a, b, c] : corners)
    sixfold += ((points[b] - points[a]) ^ (points[c] - points[a])) * (points[a] - points[0]);
  return sixfold / 6;
}

double Triangles::GetArea() const {
  double twofold = 0;
  for (std::size_t t = 0; t < corners.size(); ++t) twofold += GetNormal(t).Norm();
  return twofold / 2;
}

bool Triangles::IsClosed() const {
  std::vector<std::pair<std::uint64_t, int>> bars;
  bars.reserve(3 * corners.size());
  for (const auto& corner : corners)
    for (int k = 0; k < 3; ++k) {
      const std::uint64_t a = corner[k], b = corner[(k + 1) % 3];
      // The key holds the lower number in the high half, so both directions of a bar get the same
      // key. A bar from 2 to 7 counts 1, from 7 to 2 it counts -1.
      bars.emplace_back(std::min(a, b) << 32 | std::max(a, b), a < b ? 1 : -1);
    }
  std::sort(bars.begin(), bars.end());
  for (std::size_t i = 0, end; i < bars.size(); i = end) {
    int sum = 0;
    // Sorting has put equal keys side by side, so one run holds all uses of a bar. Four triangles
    // around a bar pass too, if two run each way; two in the same direction give 2 or -2 and fail.
    for (end = i; end < bars.size() && bars[end].first == bars[i].first; ++end) sum += bars[end].second;
    if (sum != 0) return false;
  }
  return !corners.empty();
}

Triangles MakeBox(const ZEOMathPoint& low, const ZEOMathPoint& high) {
  Triangles box;
  // Bits 0, 1 and 2 of the number choose the high x, y and z: corner 5 has high x, low y and high
  // z. The sides below face outwards only if low is below high in each coordinate.
  for (int i = 0; i < 8; ++i)
    box.AddPoint({(i & 1 ? high : low).GetX(), (i & 2 ? high : low).GetY(), (i & 4 ? high : low).GetZ()});
  const int sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (int side = 0; side < 6; ++side) {
    const auto& s = sides[side];
    box.AddQuad(s[0], s[1], s[2], s[3], side);
  }
  return box;
}

Triangles MakeCube(double size) {
  const double half = size / 2;
  return MakeBox({-half, -half, -half}, {half, half, half});
}

Triangles MakePrism(const std::vector<ZEOMathPoint>& outline, double height) {
  Triangles prism;
  const int n = static_cast<int>(outline.size());
  for (const double z : {0.0, height})
    for (const ZEOMathPoint& point : outline) prism.AddPoint({point.GetX(), point.GetY(), z});
  for (int i = 2; i < n; ++i) {
    // The fan at the bottom runs backwards to face down, the one at the top forwards to face up.
    // Both start at the first point of the outline.
    prism.AddTriangle(0, i, i - 1, 0);
    prism.AddTriangle(n, n + i - 1, n + i, 1);
  }
  for (int i = 0; i < n; ++i) {
    const int next = (i + 1) % n;
    prism.AddQuad(i, next, n + next, n + i, 2 + i);
  }
  return prism;
}

Triangles MakeCylinder(double radius, double height, int segments) {
  std::vector<ZEOMathPoint> circle;
  for (int i = 0; i < segments; ++i) {
    const double angle = 2 * std::numbers::pi * i / segments;
    circle.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  Triangles cylinder = MakePrism(circle, height);
  // The prism gives each side its own group from 2 on. Merging these leaves bottom 0, top 1 and
  // one face around.
  for (int& group : cylinder.groups) group = std::min(group, 2);
  return cylinder;
}

Triangles MakeSphere(double radius, int rings, int segments) {
  Triangles sphere;
  const int south = sphere.AddPoint({0, 0, -radius});
  for (int ring = 1; ring < rings; ++ring) {
    // Measured from the south pole, not the equator: 0 would be south and pi north. The poles are
    // single points outside this loop.
    const double latitude = std::numbers::pi * ring / rings;
    for (int i = 0; i < segments; ++i) {
      const double angle = 2 * std::numbers::pi * i / segments;
      sphere.AddPoint({radius * std::sin(latitude) * std::cos(angle), radius * std::sin(latitude) * std::sin(angle),
                       -radius * std::cos(latitude)});
    }
  }
  const int north = sphere.AddPoint({0, 0, radius});
  // Point 0 is the south pole, hence the 1. The remainder closes each ring: with 8 segments, at(2,
  // 8) is 9, the first point of ring 2. There have to be at least 2 rings, or no point lies
  // between the poles.
  const auto at = [&](int ring, int i) { return 1 + (ring - 1) * segments + i % segments; };
  for (int i = 0; i < segments; ++i) {
    sphere.AddTriangle(south, at(1, i + 1), at(1, i), 0);
    for (int ring = 1; ring + 1 < rings; ++ring)
      sphere.AddQuad(at(ring, i), at(ring, i + 1), at(ring + 1, i + 1), at(ring + 1, i), 0);
    sphere.AddTriangle(north, at(rings - 1, i), at(rings - 1, i + 1), 0);
  }
  return sphere;
}

Triangles MakeSphere(double radius, int nbTriangles) {
  // With twice as many segments as rings, there are 4 * rings * (rings - 1) triangles, roughly 4 *
  // rings². For 1000, this gives 16 rings and 960 triangles; the minimum of 3 rings gives 24.
  const int rings = std::max(3, static_cast<int>(std::lround(std::sqrt(nbTriangles / 4.0))));
  return MakeSphere(radius, rings, 2 * rings);
}

Triangles MakeTorus(double mainRadius, double secondRadius, int segments, int secondSegments) {
  Triangles torus;
  for (int i = 0; i < segments; ++i)
    for (int j = 0; j < secondSegments; ++j) {
      const double a = 2 * std::numbers::pi * i / segments, b = 2 * std::numbers::pi * j / secondSegments;
      const double distance = mainRadius + secondRadius * std::cos(b);
      torus.AddPoint({distance * std::cos(a), distance * std::sin(a), secondRadius * std::sin(b)});
    }
  // Wraps in both directions, so the last strips join the first points and no seam stays open.
  const auto at = [&](int i, int j) { return i % segments * secondSegments + j % secondSegments; };
  for (int i = 0; i < segments; ++i)
    for (int j = 0; j < secondSegments; ++j) torus.AddQuad(at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1), 0);
  return torus;
}

namespace {

// Adds a square lattice of (divisions + 1)² points, given by `point(i, j)` from 0 on, as divisions² quadrangles.
template <class Point>
void AddLattice(Triangles& mesh, int divisions, int tile, int firstGroup, Point point) {
  // Rounds up, so the last tiles may be narrower. With 5 divisions and tiles of 2 there are 3 a
  // side, and the square i = 4, j = 3 gets group 2 * 3 + 1 = 7.
  const int tilesASide = tile > 0 ? (divisions + tile - 1) / tile : 1;
  for (int i = 0; i < divisions; ++i)
    for (int j = 0; j < divisions; ++j) {
      const int group = tile > 0 ? i / tile * tilesASide + j / tile : 0;
      mesh.AddQuad(point(i, j), point(i + 1, j), point(i + 1, j + 1), point(i, j + 1), firstGroup + group);
    }
}

}  // namespace

Triangles MakeSquare(double size, int divisions, int tile) {
  Triangles square;
  for (int i = 0; i <= divisions; ++i)
    for (int j = 0; j <= divisions; ++j) square.AddPoint({size * i / divisions, size * j / divisions, 0});
  AddLattice(square, divisions, tile, 0, [&](int i, int j) { return i * (divisions + 1) + j; });
  return square;
}

Triangles MakeTiledCube(double size, int divisions, int tile) {
  Triangles cube;
  // By point of the lattice: its number, assigned when it is first used.
  const int side = divisions + 1;
  // Also has places for the inside of the cube, which stay -1, so memory grows with the cube of
  // the divisions. Sides that meet find the same number here, which connects them along the edges.
  std::vector<int> number(static_cast<std::size_t>(side) * side * side, -1);
  const auto at = [&](const std::array<int, 3>& place) {
    int& known = number[(static_cast<std::size_t>(place[0]) * side + place[1]) * side + place[2]];
    if (known < 0)
      known = cube.AddPoint({size * place[0] / divisions - size / 2, size * place[1] / divisions - size / 2,
                             size * place[2] / divisions - size / 2});
    return known;
  };
  const int tilesASide = tile > 0 ? (divisions + tile - 1) / tile : 1;
  for (int axis = 0; axis < 3; ++axis)
    for (const bool top : {false, true}) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      // Each side reserves tilesASide² groups, so tilesASide has to be computed as in AddLattice.
      // With 4 divisions and tiles of 2, the top for axis 1 starts at 3 * 4 = 12.
      AddLattice(cube, divisions, tile, (2 * axis + top) * tilesASide * tilesASide, [&](int i, int j) {
        std::array<int, 3> place;
        place[axis] = top ? divisions : 0;
        // A lattice faces along i cross j. At the top, u cross v points along the axis; at the
        // bottom, the exchange turns it the other way, so both face outwards.
        place[top ? u : v] = i;
        place[top ? v : u] = j;
        return at(place);
      });
    }
  return cube;
}

}  // namespace support
