#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Divides the triangles of a surface mesh along iso-values. The density is linear in a triangle, so the part between
// two values is a convex polygon. Its corners are the nodes and iso-nodes on the border of the triangle whose values
// lie between the two, or are equal to one of them. Frozen triangles aren't divided, but get the iso-nodes that
// neighbours have on common bars.
class ZEOQDPolyORMIsoLineMesher {
 public:
  static constexpr int FrozenArea = -1;

  struct Triangle {
    std::array<int, 3> corners;  // vertices of the new mesh
    int area;                    // from 1; 0 without iso-values
    const ZEOQDPolyORMElement* element;
  };

  // The iso-values must rise.
  ZEOQDPolyORMIsoLineMesher(const ZEORawColldouble& isoValues, ZEOQDPolyORMMesh& mesh)
      : _IsoValues(isoValues), _Mesh(mesh), _NumberOfNode(mesh.GetNbPositions()) {}

  [[nodiscard]] HRESULT Run();

  // Returns the new mesh. Can only be called once, as it takes over the positions.
  ZEORef<ZEOPolyCompactMeshConst> MakeMesh();
  // Returns the triangles in the order of their numbers in that mesh, from 1.
  const std::vector<Triangle>& GetTriangles() const { return _Triangles; }
  // Returns 0 if the new mesh doesn't have the vertex.
  int GetMeshVertex(const ZEOQDPolyORMVertex* vertex) const {
    return vertex->IsIsoNode() ? _NumberOfIsoNode.Get(vertex) : _NumberOfNode[GetPosition(vertex)];
  }
  // Returns the points of the new mesh on a bar, from its first node to its second.
  std::vector<int> GetMeshVerticesOf(ZEOQDPolyORMEdge& edge) const;

 private:
  // A point on the border of a triangle. `sides` has a bit for each side on which it lies: two for a corner.
  struct Point {
    const ZEOQDPolyORMVertex* vertex;
    int sides;
    int rank;  // of its iso-value, 0 for a node
  };
  using Polygon = std::vector<Point>;

  HRESULT TriangulateByIsoValues(const ZEOQDPolyORMElement& element);
  HRESULT GetBoundaryVertices(const ZEOQDPolyORMElement& element, Polygon& border) const;
  bool IsInArea(const Point& point, int area) const;
  // Returns the number of the area to which a triangle belongs whose density is equal to an iso-value everywhere.
  int GetAreaOfPlateau(const ZEOQDPolyORMElement& element, int rank);
  void AddPolygon(Polygon&& polygon, int area, const ZEOQDPolyORMElement& element);
  int GetOrCreateMeshVertex(const ZEOQDPolyORMVertex* vertex);
  static int GetPosition(const ZEOQDPolyORMVertex* node) {
    return static_cast<const ZEOQDPolyORMNode*>(node)->GetPositionInMesh();
  }

  const ZEORawColldouble& _IsoValues;
  ZEOQDPolyORMMesh& _Mesh;
  ZEOPolyRawVector<ZEOMathPoint> _Positions = {ZEOMathPoint()};  // by number, from 1
  std::vector<int> _NumberOfNode;                                // by position in the old mesh
  ZEOMapOfPtrToInt _NumberOfIsoNode;
  std::vector<Triangle> _Triangles;
  ZEOMapOfPtrToInt _AreaOfPlateau;  // by element
};
