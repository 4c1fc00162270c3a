/*
 * Answers which triangles touch a point of the mesh, and makes new points between two others. The
 * queries build on each other: the triangles around one point are filtered by whether they contain
 * the second, and a point on a segment is then expressed by the corners of such a triangle. They
 * share the neighborhood and the view that the constructor takes from the mesh once.
 */
#include "ZEOQDPolyRoughOffsetUtils.h"

#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"

using Utils = ZEOQDPolyRoughOffsetUtils;

Utils::ZEOQDPolyRoughOffsetUtils(const ZEOIPolyMesh& mesh)
    : _Mesh(ZEORef<const ZEOIPolyMesh>::Share(&mesh)), _View(mesh.GetView()) {
  mesh.GetVertexFacetNeighborhood(_Neighborhood.Out());
}

std::array<ZEOMathPoint, 3> Utils::GetTrianglePoints(int triangle) const {
  const std::array<int, 3> vertices = GetVertices(triangle);
  return {GetPosition(vertices[0]), GetPosition(vertices[1]), GetPosition(vertices[2])};
}

std::vector<int> Utils::GetTrianglesAroundBar(int a, int b) const {
  ZEORawCollint triangles;
  ZEOPolyMeshGetFacetNeighborsOfBar(*_Mesh, *_Neighborhood, a, b, triangles);
  return {triangles.begin(), triangles.end()};
}

std::vector<int> Utils::GetTrianglesAroundElement(const ZEOPolyMeshPointDef& place) const {
  // The type is also the number of vertices that define the place: 3 inside a triangle, 2 on a
  // bar, 1 at a vertex.
  if (place.GetType() == 3) return {place.GetTriangleId()};
  if (place.GetType() == 2) return GetTrianglesAroundBar(place.GetVertexId(0), place.GetVertexId(1));
  ZEORawCollint triangles;
  _Neighborhood->GetTrianglesAroundVertex(place.GetVertexId(0), triangles);
  return {triangles.begin(), triangles.end()};
}

std::vector<int> Utils::GetCommonTriangles(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b) const {
  std::vector<int> common = GetTrianglesAroundElement(a);
  // Filtering keeps the order, so the first common triangle is the first one around `a` that also
  // contains `b`.
  std::erase_if(common, [&](int triangle) { return !IsElementOnTriangle(b, triangle); });
  return common;
}

bool Utils::IsElementOnTriangle(const ZEOPolyMeshPointDef& place, int triangle) const {
  if (place.GetType() == 3) return place.GetTriangleId() == triangle;
  const std::array<int, 3> vertices = GetVertices(triangle);
  // A bar lies on the triangle only if both of its vertices are corners, a vertex if it is one
  // itself.
  for (int k = 0; k < place.GetType(); ++k) {
    if (std::ranges::find(vertices, place.GetVertexId(k)) == vertices.end()) return false;
  }
  return true;
}

bool Utils::IsElementOnBorder(const ZEOPolyMeshPointDef& place) const {
  if (place.GetType() == 3) return false;
  if (place.GetType() == 2) return _Neighborhood->IsBorderBar(place.GetVertexId(0), place.GetVertexId(1));
  return _Neighborhood->IsBorderVertex(place.GetVertexId(0));
}

HRESULT Utils::ConstructMeshPointDefOnSegment(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b,
                                              const ZEOMathPoint& position, ZEOPolyMeshPointDef& place,
                                              int triangle) const {
  // A triangle given by the caller is used without a check that both points lie on it.
  if (triangle == 0) {
    const std::vector<int> common = GetCommonTriangles(a, b);
    if (common.empty()) return E_FAIL;
    triangle = common.front();
  }
  const std::array<int, 3> vertices = GetVertices(triangle);
  // The corners that define the elements on which both ends lie.
  int corners[3], count = 0;
  for (const int vertex : vertices) {
    const auto names = [&](const ZEOPolyMeshPointDef& end) {
      for (int k = 0; k < end.GetType(); ++k) {
        if (end.GetVertexId(k) == vertex) return true;
      }
      return false;
    };
    // Example with corners 4, 5 and 9: vertex 4 and a point on bar 4-5 give corners 4 and 5, so
    // the place is on that bar. Vertex 4 and a point on bar 5-9 give all three, so it is inside
    // the triangle.
    if (names(a) || names(b)) corners[count++] = vertex;
  }
  ZEOMathPoint points[3];
  for (int k = 0; k < count; ++k) points[k] = GetPosition(corners[k]);
  double weights[3] = {1, 0, 0};
  // One corner means that both ends are at the same vertex. The position then isn't looked at and
  // needs no weights. On failure `place` is still unchanged.
  if (count == 0 || (count > 1 && ZEOMathGetBarycentricWeights(position, points, count, weights) < 0)) return E_FAIL;
  if (count == 1) place.SetVertex(corners[0]);
  if (count == 2) place.SetBar(corners[0], corners[1], weights[0], weights[1]);
  if (count == 3) place.SetTriangle(triangle, corners, weights);
  // A vertex or bar belongs to several triangles in general, so the one used here is recorded as
  // well.
  place.SetTriangleId(triangle);
  return S_OK;
}
