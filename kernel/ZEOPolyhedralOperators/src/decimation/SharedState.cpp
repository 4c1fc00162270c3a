#include "SharedState.h"

#include <tbb/parallel_invoke.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "ZEOMathematics/ZEOMathBox.h"

namespace Decimation {

SharedState::SharedState(ZEOPolyMeshComplex& complex, double maxDeviation, double height,
                         const std::vector<char>& isKept)
    : mesh(complex), deviation(maxDeviation), leastHeight(height) {
  const std::size_t nbPoints = mesh.position.size();
  canGo.resize(nbPoints);
  for (std::size_t p = 0; p < nbPoints; ++p) canGo[p] = !mesh.isFixed[p] && !isKept[p];
  hadTurn.resize(nbPoints);
  refusals.resize(nbPoints);
  nbJoined.resize(nbPoints);
  moveOf.assign(mesh.pointOf.size(), -1);
  // Each fills arrays of its own.
  tbb::parallel_invoke([this] { LinkCorners(); }, [this] { LinkEdges(); }, [this] { LinkOldBars(); },
                       [this] { SumQuadrics(); });
}

void SharedState::LinkCorners() {
  const int nbTriangles = static_cast<int>(mesh.corner.size());
  first.assign(mesh.position.size(), -1);
  next.resize(3 * mesh.corner.size());
  triangleOf.assign(mesh.pointOf.size(), -1);
  firstOld.assign(mesh.corner.size(), -1);
  nextOld.assign(mesh.pointOf.size(), -1);
  distance.assign(mesh.pointOf.size(), 0);
  for (int t = 0; t < nbTriangles; ++t) {
    if (IsGone(t)) continue;
    for (int k = 0; k < 3; ++k) {
      const int vertex = mesh.corner[t][k], point = mesh.pointOf[vertex];
      next[3 * t + k] = std::exchange(first[point], 3 * t + k);
      if (triangleOf[vertex] >= 0) continue;
      triangleOf[vertex] = t;
      nextOld[vertex] = std::exchange(firstOld[t], vertex);
    }
  }
}

void SharedState::LinkEdges() {
  before.assign(mesh.position.size(), -1);
  behind.assign(mesh.position.size(), -1);
  for (const std::vector<int>& edge : mesh.edges) {
    for (std::size_t k = 1; k + 1 < edge.size(); ++k) {
      before[edge[k]] = edge[k - 1];
      behind[edge[k]] = edge[k + 1];
    }
  }
}

void SharedState::LinkOldBars() {
  // Each triangle names the bars from its corners to the next ones; the other way comes from the triangle beside it.
  barStart.assign(mesh.pointOf.size() + 1, 0);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (const int vertex : corner) ++barStart[vertex + 1];
  }
  for (std::size_t v = 1; v < barStart.size(); ++v) barStart[v] += barStart[v - 1];
  bars.resize(barStart.back());
  std::vector<int> filled(barStart.begin(), barStart.end() - 1);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (int k = 0; k < 3; ++k) bars[filled[corner[k]]++] = corner[(k + 1) % 3];
  }
}

void SharedState::SumQuadrics() {
  quadric.assign(mesh.position.size(), Quadric());
  ZEOMathBox box;
  for (const ZEOMathPoint& place : mesh.position) box.Add(place);
  box.GetBoxCenter(origin);
  double area = 0;
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    const ZEOMathPoint &a = PlaceOf(corner[0]), &b = PlaceOf(corner[1]), &c = PlaceOf(corner[2]);
    const ZEOMathVector normal = (b - a) ^ (c - a);
    const double length = normal.Norm();
    if (length <= 0) continue;
    const ZEOMathVector unit = normal / length;
    for (const int vertex : corner) quadric[mesh.pointOf[vertex]].AddPlane(unit, -(unit * (a - origin)), length);
    area += length;
  }
  // Where planes don't tell, short bars go first.
  lengthWeight = 1e-6 * area / std::max<double>(1, static_cast<double>(mesh.corner.size()));
}

void SharedState::DivideIntoParts() {
  std::vector<int> points(mesh.position.size());
  std::iota(points.begin(), points.end(), 0);
  partOf.resize(points.size());
  Divide(points);
  if (nbParts > 1) FindOwners();
}

// Halves the points by place until the parts are small.
void SharedState::Divide(std::span<int> points) {
  constexpr std::size_t MaxSize = 16000;
  if (points.size() <= MaxSize) {
    for (const int point : points) partOf[point] = nbParts;
    ++nbParts;
    return;
  }
  ZEOMathBox box;
  for (const int point : points) box.Add(mesh.position[point]);
  const ZEOMathVector size = box.GetHigh() - box.GetLow();
  const int axis = size.GetX() >= std::max(size.GetY(), size.GetZ()) ? 0 : size.GetY() >= size.GetZ() ? 1 : 2;
  const auto half = points.begin() + points.size() / 2;
  std::nth_element(points.begin(), half, points.end(), [&](int a, int b) {
    const double x = mesh.position[a].GetCoord(axis), y = mesh.position[b].GetCoord(axis);
    return x != y ? x < y : a < b;
  });
  Divide({points.begin(), half});
  Divide({half, points.end()});
}

void SharedState::FindOwners() {
  ownerOf.assign(mesh.pointOf.size(), -1);
  for (std::size_t vertex = 0; vertex < ownerOf.size(); ++vertex) {
    const int t = triangleOf[vertex];
    if (t < 0) continue;
    const int part = partOf[PointAt(t, 0)];
    if (partOf[PointAt(t, 1)] == part && partOf[PointAt(t, 2)] == part) ownerOf[vertex] = part;
  }
}

std::vector<int> SharedState::FindActivePoints(bool all) const {
  std::vector<int> active;
  for (int point = 0; point < std::ssize(canGo); ++point) {
    if (canGo[point] && first[point] >= 0 && (all || !hadTurn[point])) active.push_back(point);
  }
  return active;
}

}  // namespace Decimation
