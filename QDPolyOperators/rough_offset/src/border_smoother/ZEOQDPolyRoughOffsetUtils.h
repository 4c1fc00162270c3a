#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

// Places on one mesh, each at a vertex, on a bar or inside a triangle: what lies around them, and what lies between two
// of them. It reads the mesh through flat arrays, so the mesh must not change meanwhile.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetUtils {
 public:
  explicit ZEOQDPolyRoughOffsetUtils(const ZEOIPolyMesh& mesh);

  const ZEOIPolyMesh& GetMesh() const { return *_Mesh; }
  const ZEOMathPoint& GetPosition(int vertex) const { return _View.position[vertex]; }
  std::array<int, 3> GetVertices(int triangle) const { return _View.GetVertices(triangle); }
  std::array<ZEOMathPoint, 3> GetTrianglePoints(int triangle) const;

  // By increasing number: one triangle for a place inside it, else all at the bar or vertex.
  std::vector<int> GetTrianglesAroundElement(const ZEOPolyMeshPointDef& place) const;
  std::vector<int> GetTrianglesAroundBar(int a, int b) const;
  // Those in which both places lie, corners and sides included.
  std::vector<int> GetCommonTriangles(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b) const;
  bool IsElementOnTriangle(const ZEOPolyMeshPointDef& place, int triangle) const;
  bool IsElementOnBorder(const ZEOPolyMeshPointDef& place) const;

  // The place of a position on the segment between two places of one triangle: on their bar when both lie on one, else
  // inside the triangle, which it names. Without triangle the first common one. E_FAIL when there is none.
  HRESULT ConstructMeshPointDefOnSegment(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b,
                                         const ZEOMathPoint& position, ZEOPolyMeshPointDef& place,
                                         int triangle = 0) const;

 private:
  ZEORef<const ZEOIPolyMesh> _Mesh;
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> _Neighborhood;
  ZEOPolyMeshView _View;
};
