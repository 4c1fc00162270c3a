/*
 * Evaluates positions on a triangle mesh. ProjectPoint turns a point in space into a parameter
 * that names a triangle, its vertices and their weights; EvalPoint and EvalNormal take such a
 * parameter back to a position or a normal. Normals come from those stored in the mesh or, failing
 * that, from the triangles around the position. The surface and the body each share ownership of
 * the polyhedral object they wrap until Empty lets it go.
 */
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace {

// Returns the unit normal of a triangle of the mesh, or a null vector if it has no area. If a vertex is given, the
// normal is multiplied by the triangle's angle there.
ZEOMathVector TriangleNormal(const ZEOIPolyMesh& mesh, int triangle, int vertex = 0) {
  int vertices[3];
  if (mesh.GetTriangle(triangle, vertices) < 0) return {};
  // Brings the given vertex to the front without changing the sense of rotation, so the normal
  // keeps its side: 7, 4, 9 with vertex 4 becomes 4, 9, 7. With 0 nothing is found and the order
  // stays.
  std::rotate(vertices, std::find(vertices, vertices + 3, vertex), vertices + 3);
  ZEOMathPoint corners[3];
  for (int k = 0; k < 3; ++k) mesh.GetVertexPosition(vertices[k], corners[k]);
  const ZEOMathVector first = corners[1] - corners[0], second = corners[2] - corners[0], normal = first ^ second;
  // Guards the division below. The test is exact, so a very thin triangle still counts with a full
  // unit normal.
  if (normal.SquareNorm() == 0) return {};
  return (vertex == 0 ? 1 : first.GetAngleTo(second)) / normal.Norm() * normal;
}

// Tells whether a triangle has all the vertices of a position. The type is their number: 1 at a
// vertex, 2 on an edge, 3 inside a triangle.
bool Holds(const ZEOIPolyMesh& mesh, int triangle, const ZEOPolyMeshPointDef& place) {
  int vertices[3];
  if (mesh.GetTriangle(triangle, vertices) < 0) return false;
  for (int k = 0; k < place.GetType(); ++k) {
    if (std::find(vertices, vertices + 3, place.GetVertexId(k)) == vertices + 3) return false;
  }
  return true;
}

// Sums the normals of all triangles that contain a position: weighted by their angles at a vertex, otherwise with equal
// weights. Their orientation is taken from the mesh, as the vertices of a position can be in any order.
ZEOMathVector MeanNormal(const ZEOIPolyMesh& mesh, const ZEOPolyMeshPointDef& place) {
  // The stored triangle is used only if it still has the three vertices; otherwise the search
  // below looks for one that does.
  if (place.GetType() == 3 && Holds(mesh, place.GetTriangleId(), place)) {
    return TriangleNormal(mesh, place.GetTriangleId());
  }
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> neighborhood;
  ZEORawCollint triangles;
  ZEOMathVector sum;
  if (mesh.GetVertexFacetNeighborhood(neighborhood.Out()) != S_OK) return sum;
  // A triangle that contains the position also contains its first vertex, so those around that
  // vertex are enough. Holds then narrows them down, for an edge to the triangles on its sides.
  neighborhood->GetTrianglesAroundVertex(place.GetVertexId(0), triangles);
  // Angles make the result independent of how flat faces are split: at a cube corner, two
  // triangles of 45 degrees on one face weigh as much as one of 90 degrees on another.
  const int vertex = place.GetType() == 1 ? place.GetVertexId(0) : 0;
  for (const int triangle : triangles) {
    if (Holds(mesh, triangle, place)) sum = sum + TriangleNormal(mesh, triangle, vertex);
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
  // From here on the null mesh makes ProjectPoint, EvalPoint and EvalNormal answer E_FAIL.
  _mesh.Reset();
  _reference.GiveUp(used);
}

ZEOIPolySurface* ZEOGeoPolySurface::GetPolySurface() const { return _mesh.Get(); }

ZEOGeometry* ZEOGeoPolySurface::GetBaseGeometry() const { return _reference.Get(); }

ZEOSurface* ZEOGeoPolySurface::GetReferenceSurface(short* orientation) const {
  // On a removed surface the caller's variable keeps its old value.
  if (orientation && !IsRemoved()) *orientation = _orientation;
  return _reference.Get();
}

// Tries the triangles of the view one after another, so the cost of a call grows with the size of
// the mesh.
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
    // Squared distances are enough for comparing. On a tie, such as a point nearest to a shared
    // edge, the first triangle found wins.
    if (distance >= nearest) continue;
    nearest = distance;
    nearestTriangle = view.GetTriangleId(k);
    std::copy(weights, weights + 3, nearestWeights);
  }
  // Triangle 0 stands for none found, as with a mesh that has no triangles. The parameter is then
  // left unchanged.
  if (nearestTriangle == 0) return E_FAIL;
  param = ZEOPolySurfParam(
      ZEOPolyMeshPointDef::InTriangle(nearestTriangle, view.GetVertices(nearestTriangle).data(), nearestWeights), this);
  return S_OK;
}

HRESULT ZEOGeoPolySurface::EvalPoint(const ZEOPolySurfParam& param, ZEOMathPoint& point) const {
  return _mesh ? _mesh->ComputePosition(param.GetMeshPoint(), point) : E_FAIL;
}

HRESULT ZEOGeoPolySurface::EvalNormal(const ZEOPolySurfParam& param, ZEOMathDirection& normal) const {
  const ZEOPolyMeshPointDef& place = param.GetMeshPoint();
  if (!_mesh || place.GetType() == 0) return E_FAIL;
  for (int k = 0; k < place.GetType(); ++k) {
    // A parameter may name vertices that the mesh no longer has.
    if (!_mesh->HasVertex(place.GetVertexId(k))) return E_FAIL;
  }
  ZEOMathVector sum;
  // Stored normals serve at vertices and on edges, blended by weight: 0.25 and 0.75 on an edge
  // give a quarter of one and three quarters of the other. Inside a triangle its own flat normal
  // is used.
  if (place.GetType() < 3 && _mesh->HasVertexNormals()) {
    for (int k = 0; k < place.GetType(); ++k) {
      ZEOMathVector ofVertex;
      _mesh->GetVertexNormal(place.GetVertexId(k), ofVertex);
      sum = sum + place.GetWeight(k) * ofVertex;
    }
  } else {
    sum = MeanNormal(*_mesh, place);
  }
  // Opposite normals can cancel out, and triangles without area add nothing; neither leaves a
  // direction. The result follows the mesh, without _orientation being applied.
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
