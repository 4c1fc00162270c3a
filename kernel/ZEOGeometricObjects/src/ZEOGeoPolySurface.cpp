#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace {

// The normal of a triangle, of twice its area as length.
ZEOMathVector TriangleNormal(const ZEOMathPoint corners[3]) {
  return (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
}

// The mean over the triangles that hold all the given vertices of a mesh, weighted by their angles at the first of one
// vertex; at a bar all count the same.
ZEOMathVector MeanNormal(const ZEOIPolyMesh& mesh, int vertex, int barVertex) {
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  ZEORawCollint triangles;
  ZEOMathVector sum;
  if (mesh.GetVertexFacetNeighborhood(neighborhood.Out()) != S_OK) return sum;
  neighborhood->GetTrianglesAroundVertex(vertex, triangles);
  for (const int triangle : triangles) {
    int vertices[3];
    mesh.GetTriangle(triangle, vertices);
    ZEOMathPoint corners[3];
    for (int k = 0; k < 3; ++k) mesh.GetVertexPosition(vertices[k], corners[k]);
    const ZEOMathVector normal = TriangleNormal(corners);
    if (normal.SquareNorm() == 0) continue;
    for (int k = 0; k < 3; ++k) {
      const int next = (k + 1) % 3, last = (k + 2) % 3;
      if (vertices[k] != vertex) continue;
      if (barVertex == 0) {
        const double angle = (corners[next] - corners[k]).GetAngleTo(corners[last] - corners[k]);
        sum = sum + angle / normal.Norm() * normal;
      } else if (vertices[next] == barVertex || vertices[last] == barVertex) {
        sum = sum + 1 / normal.Norm() * normal;
      }
    }
  }
  return sum;
}

}  // namespace

ZEOGeoPolySurface::ZEOGeoPolySurface(ZEOGeoFactory& factory, ZEOIPolyMesh& mesh, ZEOSurface* reference,
                                     short orientation)
    : ZEOGeometry(factory, ZEOKVXKind::GeoPolySurface),
      _mesh(ZEORef<ZEOIPolyMesh>::Share(&mesh)),
      _reference(reference),
      _orientation(orientation) {}

ZEOGeoPolySurface::~ZEOGeoPolySurface() = default;

void ZEOGeoPolySurface::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeometry::Empty(used);
  _mesh.Reset();
  _reference.GiveUp(used);
}

ZEOIPolySurface* ZEOGeoPolySurface::GetPolySurface() const { return _mesh.Get(); }

ZEOGeometry* ZEOGeoPolySurface::GetBaseGeometry() const { return _reference.Get(); }

ZEOSurface* ZEOGeoPolySurface::GetReferenceSurface(short* orientation) const {
  if (orientation && !IsRemoved()) *orientation = _orientation;
  return _reference.Get();
}

HRESULT ZEOGeoPolySurface::ProjectPoint(const ZEOMathPoint& point, ZEOPolySurfParam& param) const {
  if (!_mesh) return E_FAIL;
  const ZEOPolyMeshView view = _mesh->GetView();
  double nearest = ZEOMathInfinite;
  int nearestTriangle = 0;
  double nearestWeights[3];
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
    const ZEOMathPoint corners[3] = {view.position[vertices[0]], view.position[vertices[1]],
                                     view.position[vertices[2]]};
    double weights[3];
    const double distance = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners, weights);
    if (distance >= nearest) continue;
    nearest = distance;
    nearestTriangle = view.GetTriangleId(k);
    std::copy(weights, weights + 3, nearestWeights);
  }
  if (nearestTriangle == 0) return E_FAIL;
  param = ZEOPolySurfParam(ZEOPolyMeshPointDef::InTriangle(nearestTriangle, view.GetVertices(nearestTriangle).data(), nearestWeights), this);
  return S_OK;
}

HRESULT ZEOGeoPolySurface::EvalPoint(const ZEOPolySurfParam& param, ZEOMathPoint& point) const {
  return _mesh ? _mesh->ComputePosition(param.GetMeshPoint(), point) : E_FAIL;
}

HRESULT ZEOGeoPolySurface::EvalNormal(const ZEOPolySurfParam& param, ZEOMathDirection& normal) const {
  const ZEOPolyMeshPointDef& place = param.GetMeshPoint();
  ZEOMathPoint corners[3];
  for (int k = 0; k < place.GetType(); ++k) {
    if (!_mesh || _mesh->GetVertexPosition(place.GetVertexId(k), corners[k]) < 0) return E_FAIL;
  }
  ZEOMathVector sum;
  if (place.GetType() == 3) {
    sum = TriangleNormal(corners);
  } else if (_mesh->HasVertexNormals()) {
    for (int k = 0; k < place.GetType(); ++k) {
      ZEOMathVector ofVertex;
      _mesh->GetVertexNormal(place.GetVertexId(k), ofVertex);
      sum = sum + place.GetWeight(k) * ofVertex;
    }
  } else if (place.GetType() != 0) {
    sum = MeanNormal(*_mesh, place.GetVertexId(0), place.GetVertexId(1));
  }
  if (sum.SquareNorm() == 0) return E_FAIL;
  normal = ZEOMathDirection(sum);
  return S_OK;
}

ZEOGeoPolyBody::ZEOGeoPolyBody(ZEOGeoFactory& factory, ZEOPolyBody& body)
    : ZEOGeometry(factory, ZEOKVXKind::GeoPolyBody), _body(ZEORef<ZEOPolyBody>::Share(&body)) {}

ZEOGeoPolyBody::~ZEOGeoPolyBody() = default;

void ZEOGeoPolyBody::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOGeometry::Empty(used);
  _body.Reset();
}
