/*
 * Ties the points of mesh curves to two places at once: where they lie on the offset mesh, and
 * which position on a border of the input they belong to. Added points get their position on the
 * border by interpolation, and positions wrap around where the closed border begins again. Curves
 * hold only the numbers of points; adding a point may move the vector `points`, so no reference
 * into it is used after an addition. ExtractBorderLoops works apart from this and fills the pieces
 * of the offset mesh.
 */
#include "MeshCurves.h"

#include <algorithm>
#include <memory>

#include "MeshGeodesic.h"
#include "ZEOFuzzyPolyOper/ZEOPolySubMeshInclusionTree.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

// A position on a vertex belongs to the bar that starts there: with `along` = {0, 4, 7, 10}, 4
// gives bar 1. The length must be at least 0 and less than the whole border, as 10 would give 3,
// which is no bar.
int InputBorder::FindBar(double length) const {
  return static_cast<int>(std::ranges::upper_bound(along, length) - along.begin()) - 1;
}

// Wraps once at most, so `distance` must not exceed one round. With a border of length 10, 9 + 3
// gives 2. The upper check comes second because a tiny negative end plus the length can round to
// the length itself, which has to become 0.
double InputBorder::GetEndOfWay(double from, double distance) const {
  const double length = along.back();
  double end = from + distance;
  if (end < 0) end += length;
  if (end >= length) end -= length;
  return end;
}

int MeshCurves::AddPointBetween(int a, int b, const ZEOMathPoint& position, int triangle) {
  const MCPoint &start = points[a], &end = points[b];
  MCPoint point;
  point.position = position;
  if (offset.ConstructMeshPointDefOnSegment(start.place, end.place, position, point.place, triangle) < 0) return -1;
  // Between different borders, or two crossings, the point keeps the border -1.
  if (start.border == end.border && start.border >= 0) {
    const InputBorder& border = borders[start.border];
    const double toStart = position.DistanceTo(start.position), toEnd = position.DistanceTo(end.position);
    // Ends that coincide give the ratio 0 instead of a division by zero.
    const double ratio = toStart + toEnd > 0 ? toStart / (toStart + toEnd) : 0;
    point.border = start.border;
    point.along = border.GetEndOfWay(start.along, ratio * border.GetWay(start.along, end.along));
  }
  points.push_back(point);
  return static_cast<int>(points.size()) - 1;
}

HRESULT MeshCurves::AppendPath(int from, int to, double wayOnBorder, MeshCurve& path) {
  std::vector<ZEOPolyMeshPointDef> places;
  if (FindGeodesic(offset, points[from].place, points[to].place, places) < 0) return E_FAIL;
  std::vector<ZEOMathPoint> positions = {points[from].position};
  for (const ZEOPolyMeshPointDef& place : places) offset.GetMesh().ComputePosition(place, positions.emplace_back());
  positions.push_back(points[to].position);
  double length = 0;
  // `positions` also holds both ends, so positions[k + 1] belongs to places[k].
  for (std::size_t k = 0; k + 1 < positions.size(); ++k) length += positions[k].DistanceTo(positions[k + 1]);

  const int border = points[from].border;
  const double start = points[from].along;
  double passed = 0;
  for (std::size_t k = 0; k < places.size(); ++k) {
    passed += positions[k].DistanceTo(positions[k + 1]);
    // The way on the border is shared out by the length passed: after 1 of 4 units, with
    // wayOnBorder = 2, a point belongs 0.5 behind the start. The first point needs a border, so it
    // can't be a crossing.
    const double ratio = length > 0 ? passed / length : 0;
    path.push_back(static_cast<int>(points.size()));
    points.push_back({positions[k + 1], places[k], border, borders[border].GetEndOfWay(start, ratio * wayOnBorder)});
  }
  return S_OK;
}

void MeshCurves::AppendWithVertices(int point, MeshCurve& curve) {
  const int before = curve.back();
  // These are copies because AddPointBetween adds to `points` while they are still in use.
  const MCPoint from = points[before], to = points[point];
  const InputBorder& border = borders[from.border];
  // With different borders, or a way against the border's direction, the length isn't positive, so
  // the loop stops at once and only the point itself is appended.
  const double length = from.border == to.border ? border.GetWay(from.along, to.along) : 0;
  for (std::size_t k = border.FindBar(from.along) + 1;; ++k) {
    // On a border with vertices at 0, 4 and 7 and length 10, the way from 3 to 8 passes 4 (ratio
    // 0.2) and 7 (ratio 0.8). The next vertex is 0 again, at a way of -3, which ends the loop.
    const double vertex = border.along[k % border.vertices.size()], toVertex = border.GetWay(from.along, vertex);
    if (toVertex <= 0 || toVertex >= length) break;
    const double ratio = toVertex / length;
    const int facing = AddPointBetween(before, point, (1 - ratio) * from.position + ratio * to.position);
    if (facing < 0) continue;
    // Replaces the interpolated position by the exact one of the vertex, free of rounding.
    points[facing].along = vertex;
    curve.push_back(facing);
  }
  curve.push_back(point);
}

ZEOMathPoint MeshCurves::GetPlaceOnBorder(const MCPoint& point) const {
  const InputBorder& border = borders[point.border];
  const int bar = border.FindBar(point.along);
  // FindBar takes the last start that isn't beyond the position, so the divisor is positive even
  // beside bars without length. `along` has one more entry than `vertices`, so only the vertex
  // index has to wrap.
  const double ratio = (point.along - border.along[bar]) / (border.along[bar + 1] - border.along[bar]);
  const int start = border.vertices[bar], end = border.vertices[(bar + 1) % border.vertices.size()];
  return (1 - ratio) * input.GetPosition(start) + ratio * input.GetPosition(end);
}

void MeshCurves::ExtractBorderLoops() {
  subMeshes.clear();
  const std::unique_ptr<ZEOPolySubMeshInclusionTree> pieces(ZEOCreatePolySubMeshInclusionTree(&_OffsetMesh, tolerance));
  pieces->GenerateSubmeshes();
  for (int k = 0; k < pieces->GetNbSubMeshes(); ++k) {
    OffsetSubMesh& piece = subMeshes.emplace_back();
    piece.mesh = ZEORef<ZEOIPolyMesh>::Share(&pieces->GetSubMesh(k));
    ZEOPolySurfaceBorderLoopsExtractor extractor(piece.mesh.Get());
    extractor.Run();  // borders that can't be closed are left out
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator loop(extractor); !loop.End(); ++loop) {
      std::vector<int>& vertices = piece.borderLoops.emplace_back();
      for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator vertex(loop); !vertex.End(); ++vertex) {
        vertices.push_back(vertex.GetVertexId());
      }
    }
    // Needs the loops from above, as a piece counts as closed if it has none.
    piece.isUseful = piece.IsClosed();
  }
}

double MeshCurves::GetLength(const MeshCurve& curve) const {
  double length = 0;
  for (std::size_t k = 1; k < curve.size(); ++k) {
    length += points[curve[k - 1]].position.DistanceTo(points[curve[k]].position);
  }
  return length;
}

int MeshCurves::FindBorderBelow(const MeshCurve& curve) const {
  std::vector<double> lengths(borders.size(), 0);
  for (std::size_t k = 1; k < curve.size(); ++k) {
    const MCPoint &from = points[curve[k - 1]], &to = points[curve[k]];
    // A crossing has the border -1, so the maximum takes the border of the other end. Between two
    // crossings there is none, and the bar isn't counted.
    const int border = std::max(from.border, to.border);
    if (border >= 0) lengths[border] += from.position.DistanceTo(to.position);
  }
  return static_cast<int>(std::ranges::max_element(lengths) - lengths.begin());
}
