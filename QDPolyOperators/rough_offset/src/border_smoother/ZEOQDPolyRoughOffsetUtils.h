#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshPointDef.h"

// Queries about points on a mesh, which lie at a vertex, on a bar or inside a triangle: the triangles around them, and
// points between two of them. Reads the mesh through flat arrays, so the mesh must not change in the meantime.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetUtils {
 public:
  explicit ZEOQDPolyRoughOffsetUtils(const ZEOIPolyMesh& mesh);

  const ZEOIPolyMesh& GetMesh() const { return *_Mesh; }
  const ZEOMathPoint& GetPosition(int vertex) const { return _View.position[vertex]; }
  std::array<int, 3> GetVertices(int triangle) const { return _View.GetVertices(triangle); }
  std::array<ZEOMathPoint, 3> GetTrianglePoints(int triangle) const;

  // Returns the triangles in ascending order: one for a point inside it, otherwise all around the bar or vertex.
  std::vector<int> GetTrianglesAroundElement(const ZEOPolyMeshPointDef& place) const;
  std::vector<int> GetTrianglesAroundBar(int a, int b) const;
  // Returns the triangles that contain both points, including their corners and sides.
  std::vector<int> GetCommonTriangles(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b) const;
  bool IsElementOnTriangle(const ZEOPolyMeshPointDef& place, int triangle) const;
  bool IsElementOnBorder(const ZEOPolyMeshPointDef& place) const;

  // Sets `place` to a position on the segment between two points in the same triangle. It is on a bar if both points
  // lie on that bar, otherwise inside the triangle. If `triangle` is 0, the first common one is used. Returns E_FAIL if
  // there is none.
  HRESULT ConstructMeshPointDefOnSegment(const ZEOPolyMeshPointDef& a, const ZEOPolyMeshPointDef& b,
                                         const ZEOMathPoint& position, ZEOPolyMeshPointDef& place,
                                         int triangle = 0) const;

 private:
  ZEORef<const ZEOIPolyMesh> _Mesh;
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood> _Neighborhood;
  ZEOPolyMeshView _View;
};
