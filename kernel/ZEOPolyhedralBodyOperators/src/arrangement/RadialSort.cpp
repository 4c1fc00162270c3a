#include "RadialSort.h"

#include <algorithm>
#include <cmath>

namespace Arrangement {

namespace {

int GetAxis(const std::vector<Normal>& normals, int first) {
  const auto real = [](const Normal& n) { return Real3{double(n[0]), double(n[1]), double(n[2])}; };
  Real3 longest{};
  for (const Normal& normal : normals) {
    const Real3 cross = Cross(real(normals[first]), real(normal));
    if (Dot(cross, cross) > Dot(longest, longest)) longest = cross;
  }
  int axis = 0;
  for (int i = 1; i < 3; ++i)
    if (std::fabs(longest[i]) > std::fabs(longest[axis])) axis = i;
  return axis;
}

// Returns normals from the positions of the corners, rounded to a grid made for them.
std::vector<Normal> GetNormalsByPlace(const Mesh& mesh, const std::vector<BarUse>& uses) {
  const ZEOMathPoint middle = mesh.GetPosition(uses[0].bar.a);
  std::vector<std::array<ZEOMathPoint, 3>> corners;
  double extent = 1e-300;
  for (const BarUse& use : uses) {
    corners.push_back(mesh.GetCorners(mesh.GetVertices(use.triangle)));
    for (const ZEOMathPoint& corner : corners.back())
      for (int i = 0; i < 3; ++i) extent = std::max(extent, std::fabs(corner.GetCoord(i) - middle.GetCoord(i)));
  }
  const Grid grid(middle, extent);
  std::vector<Normal> normals;
  for (const auto& corner : corners) {
    const GridPoint origin = grid.Round(corner[0]);
    normals.push_back(Cross(grid.Round(corner[1]) - origin, grid.Round(corner[2]) - origin));
  }
  return normals;
}

// Returns 1 if the bar runs along the axis, -1 if it runs against it. The positions of its ends may be equal after
// rounding, so they are compared exactly.
int GetSenseInBand(const Mesh& mesh, const BarUse& use, int axis) {
  const auto& vertex = mesh.GetElement(use.triangle).vertex;
  for (int k = 0; k < 3; ++k) {
    const int next = vertex[(k + 1) % 3], from = mesh.GetBandVertex(vertex[k]), to = mesh.GetBandVertex(next);
    if (Bar(from, to) != use.bar) continue;
    return from < to ? mesh.band.Compare(next, vertex[k], axis) : mesh.band.Compare(vertex[k], next, axis);
  }
  return 1;
}

// The normals of triangles around a bar, as if all ran from its lower to its higher end. They are perpendicular to the
// bar, so their cross products run along it.
struct NormalsAround {
  std::vector<Normal> normal;
  int first = 0;  // one that isn't null; triangles without area have null
  int axis = 0;   // along which these cross products are longest
  int sense = 1;  // 1 if the bar runs along that axis, otherwise -1

  // Returns 1 if the turn from i to j is less than half a turn counter-clockwise, seen from the end of the bar.
  int Turn(int i, int j) const {
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    const Normal &m = normal[i], &n = normal[j];
    return sense * SignOfSum({{{m[u], n[v]}, {-m[v], n[u]}, {0, 0}}});
  }
  bool IsAlike(int i, int j) const {
    const Normal &m = normal[i], &n = normal[j];
    return SignOfSum({{{m[0], n[0]}, {m[1], n[1]}, {m[2], n[2]}}}) > 0;
  }
};

NormalsAround GetNormalsAround(const Mesh& mesh, const std::vector<BarUse>& uses) {
  NormalsAround around;
  const bool havePlanes = !mesh.band.plane.empty() &&
                          std::ranges::all_of(uses, [&](const BarUse& use) { return mesh.IsInBand(use.triangle); });
  if (havePlanes)
    for (const BarUse& use : uses) around.normal.push_back(mesh.band.GetNormal(mesh.GetElement(use.triangle).plane));
  else
    around.normal = GetNormalsByPlace(mesh, uses);
  for (std::size_t i = 0; i < uses.size(); ++i)
    if (uses[i].isReversed)
      for (Int128& x : around.normal[i]) x = -x;
  const auto isNull = [](const Normal& normal) { return normal == Normal{}; };
  const auto first = std::ranges::find_if_not(around.normal, isNull);
  if (first != around.normal.end()) around.first = static_cast<int>(first - around.normal.begin());
  around.axis = GetAxis(around.normal, around.first);
  const auto& [from, to] = uses[0].bar;
  if (havePlanes)
    around.sense = GetSenseInBand(mesh, uses[0], around.axis);
  else
    around.sense = mesh.GetPosition(to).GetCoord(around.axis) > mesh.GetPosition(from).GetCoord(around.axis) ? 1 : -1;
  return around;
}

}  // namespace

void SortAroundBar(const Mesh& mesh, std::vector<BarUse>& uses) {
  if (uses.size() < 3) return;
  const NormalsAround around = GetNormalsAround(mesh, uses);
  std::vector<std::pair<int, int>> order;  // quarter as seen from the first: same direction, left, opposite, right
  for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
    const int turn = around.Turn(around.first, i);
    order.emplace_back(turn > 0 ? 1 : turn < 0 ? 3 : around.IsAlike(around.first, i) ? 0 : 2, i);
  }
  std::sort(order.begin(), order.end(), [&](const auto& one, const auto& two) {
    if (one.first != two.first) return one.first < two.first;
    const int turn = one.second == two.second ? 0 : around.Turn(one.second, two.second);
    return turn != 0 ? turn > 0 : one.second < two.second;
  });
  std::vector<BarUse> sorted;
  for (const auto& entry : order) sorted.push_back(uses[entry.second]);
  uses = std::move(sorted);
}

}  // namespace Arrangement
