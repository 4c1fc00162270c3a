/*
 * Implements three kinds of curves that differ in where their positions come from. `ZEOPolyLine`
 * stores points itself, `ZEOPolySurfaceVertexLine` stores vertex numbers of a mesh, and
 * `ZEOPolyMeshCurve` stores places on a mesh; the last two ask the mesh for a position whenever
 * one is needed. Ranks start at 1 in all of them, and their append methods call `LengthsChanged`
 * after the curve has grown.
 */
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// ZEOPolyLine

ZEOPolyLine* ZEOPolyLine::New(int, int, unsigned char withTangents) { return new ZEOPolyLine(withTangents); }

HRESULT ZEOPolyLine::AppendVertex(const ZEOMathPoint& position) {
  _positions.push_back(position);
  // Keeps the tangents as long as the positions, so that a rank valid for one is valid for the
  // other. The tangent itself is set later with `SetVertexTangent`.
  if (_withTangents) _tangents.emplace_back();
  LengthsChanged();
  return S_OK;
}

HRESULT ZEOPolyLine::SetVertexTangent(int rank, const ZEOMathVector& tangent) {
  if (!_withTangents || rank < 1 || rank > GetNbVertices()) return E_FAIL;
  _tangents[rank - 1] = tangent;
  return S_OK;
}

HRESULT ZEOPolyLine::GetVertexPosition(int rank, ZEOMathPoint& position) const {
  if (rank < 1 || rank > GetNbVertices()) return E_FAIL;
  position = _positions[rank - 1];
  return S_OK;
}

HRESULT ZEOPolyLine::GetVertexTangent(int rank, ZEOMathVector& tangent) const {
  // Tested before the rank, so a line without tangents answers S_FALSE even for an invalid rank.
  // S_FALSE counts as success in a test for negative values, so callers have to compare with S_OK.
  if (!_withTangents) return S_FALSE;
  if (rank < 1 || rank > GetNbVertices()) return E_FAIL;
  tangent = _tangents[rank - 1];
  return S_OK;
}

ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOListValZEOMathPoint& points) {
  if (points.Size() < 2) return nullptr;
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, 0);
  for (const ZEOMathPoint& point : points) line->AppendVertex(point);
  return line;
}

ZEOPolyLine* ZEOPolyCreatePolyLine(const ZEOIPolyCurve& curve, const ZEOMathTransformation* transformation) {
  if (curve.GetNbVertices() < 2) return nullptr;
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, curve.HasVertexTangents());
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    ZEOMathPoint position;
    curve.GetVertexPosition(rank, position);
    line->AppendVertex(transformation ? *transformation * position : position);
    ZEOMathVector tangent;
    if (curve.GetVertexTangent(rank, tangent) != S_OK) continue;
    if (transformation) {
      const double length = tangent.Norm();
      tangent = *transformation * tangent;
      // Restores the length that the tangent had before the transformation. If scaling turns a
      // length of 2 into 6, the factor is 2 / 6 and the length is 2 again. A tangent of length 0
      // is left alone to avoid a division by zero.
      if (tangent.Norm() > 0) tangent = length / tangent.Norm() * tangent;
    }
    line->SetVertexTangent(rank, tangent);
  }
  return line;
}

// ZEOPolySurfaceVertexLine

ZEOPolySurfaceVertexLine* ZEOPolySurfaceVertexLine::New(ZEOIPolyMesh* mesh, int, int) {
  return mesh ? new ZEOPolySurfaceVertexLine(mesh) : nullptr;
}

ZEOPolySurfaceVertexLine* ZEOPolySurfaceVertexLine::NewThrough(ZEOIPolyMesh* mesh, std::span<const int> vertices) {
  ZEOPolySurfaceVertexLine* line = New(mesh);
  if (!line) return nullptr;
  line->_vertices.reserve(vertices.size());
  for (const int vertex : vertices) {
    // Skipping moves the later ranks: from 4, 0, 7 the vertex 7 gets rank 2.
    if (vertex >= 1) line->_vertices.push_back(vertex);  // like `Append`, ignores invalid numbers
  }
  return line;
}

ZEOPolySurfaceVertexLine::ZEOPolySurfaceVertexLine(ZEOIPolyMesh* mesh) : _mesh(ZEORef<ZEOIPolyMesh>::Share(mesh)) {}

HRESULT ZEOPolySurfaceVertexLine::Append(int vertex) {
  if (vertex < 1) return E_FAIL;
  _vertices.push_back(vertex);
  LengthsChanged();
  return S_OK;
}

int ZEOPolySurfaceVertexLine::GetVertexId(int rank) const {
  // 0 can't be confused with a vertex of the line, because numbers below 1 are never stored.
  return rank >= 1 && rank <= GetNbVertices() ? _vertices[rank - 1] : 0;
}

HRESULT ZEOPolySurfaceVertexLine::GetVertexPosition(int rank, ZEOMathPoint& position) const {
  return _mesh->GetVertexPosition(GetVertexId(rank), position);
}

// Gives one entry per bar in both lists, so n vertices yield n - 1 entries, with 0 where a side
// has no triangle. Either list may be null. If several triangles lie on the same side of a bar,
// the first one found is kept.
HRESULT ZEOPolySurfaceVertexLine::GetTriangles(ZEORawCollint* left, ZEORawCollint* right) const {
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  _mesh->GetVertexFacetNeighborhood(neighborhood.Out());
  if (left) left->RemoveAll();
  if (right) right->RemoveAll();

  ZEORawCollint around;
  for (std::size_t bar = 1; bar < _vertices.size(); ++bar) {
    const int start = _vertices[bar - 1], end = _vertices[bar];
    int onLeft = 0, onRight = 0;
    neighborhood->GetTrianglesAroundVertex(start, around);
    for (const int triangle : around) {
      int corner[3];
      _mesh->GetTriangle(triangle, corner);
      // A triangle lies on the left of its own half-bars.
      const int place = corner[0] == start ? 0 : corner[1] == start ? 1 : 2;
      // For the triangle (5, 8, 9) and the bar from 5 to 8, `place` is 0 and the next corner is 8,
      // so it is on the left. For the bar from 8 to 5, `place` is 1 and corner (1 + 2) % 3 = 0 is
      // 5, so it is on the right.
      if (corner[(place + 1) % 3] == end && !onLeft) onLeft = triangle;
      if (corner[(place + 2) % 3] == end && !onRight) onRight = triangle;
    }
    if (left) left->Append(onLeft);
    if (right) right->Append(onRight);
  }
  return S_OK;
}

// ZEOPolyMeshCurve

ZEOPolyMeshCurve* ZEOPolyMeshCurve::New(ZEOIPolyMesh* mesh) { return mesh ? new ZEOPolyMeshCurve(mesh) : nullptr; }

ZEOPolyMeshCurve::ZEOPolyMeshCurve(ZEOIPolyMesh* mesh) : _mesh(ZEORef<ZEOIPolyMesh>::Share(mesh)) {}

HRESULT ZEOPolyMeshCurve::Append(const ZEOPolyMeshPointDef& place) {
  // Places of type 0 are refused, so the stored ones all have another type.
  if (place.GetType() == 0) return E_FAIL;
  _places.push_back(place);
  LengthsChanged();
  return S_OK;
}

HRESULT ZEOPolyMeshCurve::GetMeshPoint(int rank, ZEOPolyMeshPointDef& place) const {
  if (rank < 1 || rank > GetNbVertices()) return E_FAIL;
  place = _places[rank - 1];
  return S_OK;
}

HRESULT ZEOPolyMeshCurve::GetVertexPosition(int rank, ZEOMathPoint& position) const {
  ZEOPolyMeshPointDef place;
  return GetMeshPoint(rank, place) < 0 ? E_FAIL : _mesh->ComputePosition(place, position);
}
