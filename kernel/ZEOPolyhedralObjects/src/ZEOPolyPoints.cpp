/*
 * Implements points that are either free or tied to a vertex or bar of a curve or to a mesh. The
 * New functions return null when given a null curve or mesh or a rank out of range, so the
 * constructors can take their arguments as valid. Tied points share ownership of their curve or
 * mesh, and the curve ones read positions from it at each call instead of storing them.
 */
#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"

// ZEOPolyPoint

ZEOPolyPoint* ZEOPolyPoint::New(const ZEOMathPoint& position) { return new ZEOPolyPoint(position); }

HRESULT ZEOPolyPoint::GetPosition(ZEOMathPoint& position) const {
  position = _position;
  return S_OK;
}

// ZEOPolyCurveVertex

ZEOPolyCurveVertex* ZEOPolyCurveVertex::New(ZEOIPolyCurve* curve, int rank) {
  // Ranks run from 1 up to and including the number of vertices.
  return curve && rank >= 1 && rank <= curve->GetNbVertices() ? new ZEOPolyCurveVertex(curve, rank) : nullptr;
}

ZEOPolyCurveVertex::ZEOPolyCurveVertex(ZEOIPolyCurve* curve, int rank)
    : _curve(ZEORef<ZEOIPolyCurve>::Share(curve)), _rank(rank) {}

HRESULT ZEOPolyCurveVertex::GetPosition(ZEOMathPoint& position) const {
  return _curve->GetVertexPosition(_rank, position);
}

// ZEOPolyCurvePoint

ZEOPolyCurvePoint* ZEOPolyCurvePoint::New(ZEOIPolyCurve* curve) {
  return curve ? new ZEOPolyCurvePoint(curve) : nullptr;
}

ZEOPolyCurvePoint::ZEOPolyCurvePoint(ZEOIPolyCurve* curve) : _curve(ZEORef<ZEOIPolyCurve>::Share(curve)) {}

HRESULT ZEOPolyCurvePoint::SetCurvePoint(int startRank, double weight) {
  // The last vertex is refused as a start because GetPosition also reads the vertex after it.
  if (startRank < 1 || startRank >= _curve->GetNbVertices()) return E_FAIL;
  _startRank = startRank;
  _weight = weight;
  return S_OK;
}

HRESULT ZEOPolyCurvePoint::GetPosition(ZEOMathPoint& position) const {
  ZEOMathPoint start, end;
  if (_curve->GetVertexPosition(_startRank, start) < 0) return E_FAIL;
  if (_curve->GetVertexPosition(_startRank + 1, end) < 0) return E_FAIL;
  // The weight belongs to the start: 1 gives the start and 0 the end. With weight 0.25 between x =
  // 0 and x = 8, x becomes 0.25 * 0 + 0.75 * 8 = 6.
  position = _weight * start + (1.0 - _weight) * end;
  return S_OK;
}

// ZEOPolySurfaceVertex

ZEOPolySurfaceVertex* ZEOPolySurfaceVertex::New(ZEOIPolyMesh* mesh, int vertex) {
  // The mesh is not asked here whether it has the vertex; a number of 0 or less gives null.
  return mesh && vertex > 0 ? new ZEOPolySurfaceVertex(mesh, vertex) : nullptr;
}

ZEOPolySurfaceVertex::ZEOPolySurfaceVertex(ZEOIPolyMesh* mesh, int vertex)
    : _mesh(ZEORef<ZEOIPolyMesh>::Share(mesh)), _vertex(vertex) {}

ZEOPolyMeshVertex* ZEOPolyMeshVertex::New(ZEOIPolyMesh* mesh, int vertex) {
  return mesh && vertex > 0 ? new ZEOPolyMeshVertex(mesh, vertex) : nullptr;
}

// ZEOPolyMeshPoint

ZEOPolyMeshPoint* ZEOPolyMeshPoint::New(ZEOIPolyMesh* mesh) { return mesh ? new ZEOPolyMeshPoint(mesh) : nullptr; }

ZEOPolyMeshPoint::ZEOPolyMeshPoint(ZEOIPolyMesh* mesh) : _mesh(ZEORef<ZEOIPolyMesh>::Share(mesh)) {}

// Checks the whole definition before storing it, so a refused one leaves the former definition in
// place. The type serves as the number of vertices to check.
HRESULT ZEOPolyMeshPoint::SetDef(const ZEOPolyMeshPointDef& def) {
  const int count = def.GetType();
  if (count == 0) return E_FAIL;
  for (int k = 0; k < count; ++k) {
    if (!_mesh->HasVertex(def.GetVertexId(k))) return E_FAIL;
  }
  // Triangle 0 means that none is given. Otherwise each vertex of the definition must be a corner
  // of that triangle.
  if (const int triangle = def.GetTriangleId()) {
    int corners[3];
    if (_mesh->GetTriangle(triangle, corners) < 0) return E_FAIL;
    for (int k = 0; k < count; ++k) {
      if (std::find(corners, corners + 3, def.GetVertexId(k)) == corners + 3) return E_FAIL;
    }
  }
  _def = def;
  return S_OK;
}
