/*
 * Sets up the data that collapsers share, splits the points into parts, and takes chosen collapses
 * back. The constructor links corners, old vertices and edges and sums the quadrics;
 * DivideIntoParts relies on these lists. TakeBack marks collapses in the history, undoes them from
 * the newest to the oldest, and then rebuilds the corner and edge lists, which Undo leaves
 * outdated. FindActivePoints reads the resulting flags and gives the points for the next attempt.
 */
#include "SharedState.h"

#include <tbb/parallel_invoke.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace Decimation {

SharedState::SharedState(ZEOPolyMeshComplex& complex, double maxDeviation, double height,
                         const std::vector<char>& isKept, bool withOldBars)
    : mesh(complex), deviation(maxDeviation), leastHeight(height) {
  const std::size_t nbPoints = mesh.position.size();
  isRemovable.resize(nbPoints);
  for (std::size_t p = 0; p < nbPoints; ++p) isRemovable[p] = !mesh.isFixed[p] && !isKept[p];
  hadTurn.resize(nbPoints);
  refusals.resize(nbPoints);
  isSettled.resize(nbPoints);
  nbJoined.resize(nbPoints);
  moveOf.assign(mesh.pointOf.size(), -1);
  allowance.assign(mesh.pointOf.size(), 1);
  // Each task fills its own arrays.
  const auto linkOldBars = [&] {
    if (withOldBars) LinkOldBars();
  };
  tbb::parallel_invoke([this] { LinkCorners(); }, [this] { LinkOldVertices(); }, linkOldBars,
                       [this] { SumQuadrics(); });
  // Has to wait for LinkCorners, because it reads `first` to tell which points still have corners.
  LinkEdges();
}

void SharedState::LinkCorners() {
  first.assign(mesh.position.size(), -1);
  next.resize(3 * mesh.corner.size());
  for (int t = 0; t < std::ssize(mesh.corner); ++t) {
    if (IsRemoved(t)) continue;
    // Puts the corner at the head of its point's list, so each list runs from the highest corner
    // number down and ends with -1.
    for (int k = 0; k < 3; ++k) next[3 * t + k] = std::exchange(first[PointAt(t, k)], 3 * t + k);
  }
}

// Skips the points that were removed.
void SharedState::LinkEdges() {
  before.assign(mesh.position.size(), -1);
  behind.assign(mesh.position.size(), -1);
  for (const std::vector<int>& edge : mesh.edges) {
    int last = edge.front();
    for (std::size_t k = 1; k < edge.size(); ++k) {
      const int point = edge[k];
      const bool isEnd = k + 1 == edge.size();
      // Inner points without corners are passed over, and the ends get no neighbours from this
      // edge. For 5, 8, 3, 9 with 8 removed, before[3] is 5 and behind[3] is 9.
      if (!isEnd && first[point] < 0) continue;
      if (!isEnd) before[point] = last;
      if (last != edge.front()) behind[last] = point;
      last = point;
    }
  }
}

void SharedState::LinkOldVertices() {
  triangleOf.assign(mesh.pointOf.size(), -1);
  firstOld.assign(mesh.corner.size(), -1);
  nextOld.assign(mesh.pointOf.size(), -1);
  distance.assign(mesh.pointOf.size(), 0);
  for (int t = 0; t < std::ssize(mesh.corner); ++t) {
    if (IsRemoved(t)) continue;
    for (const int vertex : mesh.corner[t]) {
      // The first triangle that uses the vertex gets it; a second link would break the lists,
      // since a vertex has just one `nextOld`.
      if (triangleOf[vertex] >= 0) continue;
      triangleOf[vertex] = t;
      nextOld[vertex] = std::exchange(firstOld[t], vertex);
    }
  }
}

void SharedState::LinkOldBars() {
  // Each triangle lists the bars from its corners to the next ones. The opposite directions come from the neighbouring
  // triangles.
  barStart.assign(mesh.pointOf.size() + 1, 0);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (const int vertex : corner) ++barStart[vertex + 1];
  }
  // Turns the counts into starts. Triangles (0, 1, 2) and (0, 2, 3) give the counts 2, 1, 2, 1 and
  // so the starts 0, 2, 3, 5, 6, where the last is the total.
  for (std::size_t v = 1; v < barStart.size(); ++v) barStart[v] += barStart[v - 1];
  bars.resize(barStart.back());
  std::vector<int> filled(barStart.begin(), barStart.end() - 1);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (int k = 0; k < 3; ++k) bars[filled[corner[k]]++] = corner[(k + 1) % 3];
  }
}

// Returns twice the area of the triangle.
double SharedState::FindNormal(int triangle) {
  const auto& [a, b, c] = mesh.corner[triangle];
  const ZEOMathVector cross = (PlaceOf(b) - PlaceOf(a)) ^ (PlaceOf(c) - PlaceOf(a));
  const double length = cross.Norm();
  normal[triangle] = length > 0 ? cross / length : ZEOMathVector();
  return length;
}

void SharedState::SumQuadrics() {
  quadric.assign(mesh.position.size(), Quadric());
  ZEOMathBox box;
  for (const ZEOMathPoint& place : mesh.position) box.Add(place);
  box.GetBoxCenter(origin);
  normal.resize(mesh.corner.size());
  double area = 0;
  for (int t = 0; t < std::ssize(mesh.corner); ++t) {
    const auto& corner = mesh.corner[t];
    if (corner[0] < 0) continue;
    const double twiceArea = FindNormal(t);
    if (twiceArea <= 0) continue;
    // The plane is taken relative to `origin`, so a place must have `origin` subtracted before the
    // quadric is evaluated there.
    const double height = normal[t] * (PlaceOf(corner[0]) - origin);
    for (const int vertex : corner) quadric[mesh.pointOf[vertex]].AddPlane(normal[t], -height, twiceArea);
    area += twiceArea;
  }
  // In planar regions, where all quadric errors are equal, short bars are collapsed first.
  lengthWeight = 1e-6 * area / std::max<double>(1, static_cast<double>(mesh.corner.size()));
}

void SharedState::DivideIntoParts() {
  std::vector<int> points(mesh.position.size());
  std::iota(points.begin(), points.end(), 0);
  partOf.resize(points.size());
  Divide(points);
  if (nbParts > 1) FindOwners();
}

// Halves the set of points by position until the parts are small.
void SharedState::Divide(std::span<int> points) {
  constexpr std::size_t MaxSize = 16000;
  // A set of 40000 points is halved to 20000 and again to 10000, which gives 4 parts.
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
  // Equal coordinates are decided by point number, so that ties can't change which points fall
  // into the lower half.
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

bool SharedState::TakeBack(std::span<const int> triangles, Remedy remedy) {
  std::vector<char> isTouched(mesh.corner.size()), isLast(history.GetCount());
  if (remedy == Remedy::OtherPoint) {
    isLast = history.MarkLast(triangles, mesh.corner.size());
  } else {
    for (const int t : triangles) isTouched[t] = 1;
    HalveDeviation(triangles);
  }
  std::vector<char> goes = isLast;
  // One pass forward in time finds all dependent collapses. If collapse 0 changed triangles 1 and
  // 2, and collapse 1 changed 2 and 3, taking back 0 takes 1 as well, because a recorded corner
  // can only be restored once later changes to its triangle are gone.
  for (int k = 0; k < history.GetCount(); ++k) {
    const auto corners = history.Get(k).corners;
    const auto touches = [&](const History::Corner& changed) { return isTouched[changed.corner / 3] != 0; };
    if (!goes[k] && !std::ranges::any_of(corners, touches)) continue;
    goes[k] = 1;
    for (const auto& [corner, vertex] : corners) isTouched[corner / 3] = 1;
  }
  if (std::ranges::find(goes, 1) == goes.end()) return false;

  // Newest first, so that each triangle passes back through its earlier states and ends with the
  // oldest recorded vertex.
  for (int k = history.GetCount() - 1; k >= 0; --k) {
    if (!goes[k]) continue;
    const History::Collapse collapse = history.Get(k);
    Undo(collapse);
    // With OtherPoint, just the directly marked collapses lock their point, while those dragged
    // along become removable again. With HalfDeviation, `isLast` is all 0, so every restored point
    // may be tried again.
    isRemovable[collapse.from] = !isLast[k] && remedy != Remedy::Nothing;
  }
  for (int t = 0; t < std::ssize(mesh.corner); ++t) {
    for (int k = 0; k < 3 && isTouched[t]; ++k) hadTurn[PointAt(t, k)] = isSettled[PointAt(t, k)] = 0;
  }
  history.Remove(goes);
  LinkCorners();
  LinkEdges();
  return true;
}

// Halves the allowed deviation of the old vertices that are assigned to these triangles and the ones around them.
void SharedState::HalveDeviation(std::span<const int> triangles) {
  std::vector<char> isNear(mesh.position.size());
  for (const int t : triangles) {
    for (int k = 0; k < 3; ++k) isNear[PointAt(t, k)] = 1;
  }
  for (std::size_t vertex = 0; vertex < triangleOf.size(); ++vertex) {
    const int t = triangleOf[vertex];
    // Uses the assignment from before the undoing. Repeated calls take a vertex from 1 to 0.5 to
    // 0.25.
    if (t >= 0 && (isNear[PointAt(t, 0)] || isNear[PointAt(t, 1)] || isNear[PointAt(t, 2)])) allowance[vertex] /= 2;
  }
}

void SharedState::Undo(const History::Collapse& collapse) {
  const auto& [from, to, corners] = collapse;
  std::vector<std::pair<int, std::size_t>> olds;  // old vertices, each with the number of its triangle
  for (std::size_t k = 0; k < corners.size(); ++k) {
    const auto& [corner, vertex] = corners[k];
    mesh.corner[corner / 3][corner % 3] = vertex;
    // Empties the lists of all changed triangles first, because relinking below overwrites
    // `nextOld`.
    for (int old = std::exchange(firstOld[corner / 3], -1); old >= 0; old = nextOld[old]) olds.emplace_back(old, k);
  }
  for (const auto& [corner, vertex] : corners) FindNormal(corner / 3);
  for (const auto& [old, number] : olds) {
    const int face = mesh.face[triangleOf[old]];
    double best = HUGE_VAL;
    // Begins with the triangle that the vertex had, which lies on its face, so `best` becomes
    // finite. With 5 corners and number 3, the order is 3, 4, 0, 1, 2; a tie keeps the earlier
    // triangle.
    for (std::size_t i = 0; i < corners.size() && best > 0; ++i) {
      const int t = corners[(number + i) % corners.size()].corner / 3;
      if (mesh.face[t] != face) continue;
      const ZEOMathPoint& a = PlaceOf(mesh.corner[t][0]);
      const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(
          PlaceOf(old), a, PlaceOf(mesh.corner[t][1]) - a, PlaceOf(mesh.corner[t][2]) - a);
      if (square >= best) continue;
      best = square;
      triangleOf[old] = t;
    }
    distance[old] = static_cast<float>(std::sqrt(best));
    nextOld[old] = std::exchange(firstOld[triangleOf[old]], old);
  }
  // Subtracts what the merge added, which presumes that the quadric of `from` has stayed the same
  // since.
  quadric[to].Add(quadric[from], -1);
}

std::vector<int> SharedState::FindActivePoints(bool all) const {
  std::vector<int> active;
  for (int point = 0; point < std::ssize(isRemovable); ++point) {
    // Points without corners have `first` at -1 and are left out, even if they are marked as
    // removable.
    if (isRemovable[point] && first[point] >= 0 && (all ? !isSettled[point] : !hadTurn[point])) active.push_back(point);
  }
  return active;
}

}  // namespace Decimation
