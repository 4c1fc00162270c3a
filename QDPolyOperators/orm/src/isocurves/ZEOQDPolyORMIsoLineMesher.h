#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Cuts the triangles of a surface mesh along iso-values. The density is linear in a triangle, so what lies between two
// values is a convex polygon: its corners are the nodes and iso-nodes on the border whose values lie between them or
// are one of them. Frozen triangles are not cut, but take the iso-nodes that neighbours have on common bars.
class ZEOQDPolyORMIsoLineMesher {
 public:
  static constexpr int FrozenArea = -1;

  struct Triangle {
    std::array<int, 3> corners;  // Vertices of the new mesh.
    int area;                    // From 1; 0 without iso-values.
    const ZEOQDPolyORMElement* element;
  };

  // The values rise.
  ZEOQDPolyORMIsoLineMesher(const ZEORawColldouble& isoValues, ZEOQDPolyORMMesh& mesh)
      : _IsoValues(isoValues), _Mesh(mesh), _NumberOfNode(mesh.GetNbPositions()) {}

  [[nodiscard]] HRESULT Run();

  // Once: it takes the positions over.
  ZEORef<ZEOPolyCompactMeshConst> MakeMesh();
  // In the order of their numbers in that mesh, from 1.
  const std::vector<Triangle>& GetTriangles() const { return _Triangles; }
  // 0 when there is none.
  int GetMeshVertex(const ZEOQDPolyORMVertex* vertex) const {
    return vertex->IsIsoNode() ? _NumberOfIsoNode.Get(vertex) : _NumberOfNode[GetPosition(vertex)];
  }
  // From the first node of a bar to the second, the points that the new mesh has on it.
  std::vector<int> GetMeshVerticesOf(ZEOQDPolyORMEdge& edge) const;

 private:
  // A point on the border of a triangle, with the sides on which it lies as bits: two for a corner.
  struct Point {
    const ZEOQDPolyORMVertex* vertex;
    int sides;
    int rank;  // Of its iso-value, 0 for a node.
  };
  using Polygon = std::vector<Point>;

  HRESULT TriangulateByIsoValues(const ZEOQDPolyORMElement& element);
  HRESULT GetBoundaryVertices(const ZEOQDPolyORMElement& element, Polygon& border) const;
  bool IsInArea(const Point& point, int area) const;
  // Of a triangle that lies at an iso-value all over; 0 when all around does.
  int GetAreaOfPlateau(const ZEOQDPolyORMElement& element, int rank);
  void AddPolygon(Polygon&& polygon, int area, const ZEOQDPolyORMElement& element);
  int GetOrCreateMeshVertex(const ZEOQDPolyORMVertex* vertex);
  static int GetPosition(const ZEOQDPolyORMVertex* node) {
    return static_cast<const ZEOQDPolyORMNode*>(node)->GetPositionInMesh();
  }

  const ZEORawColldouble& _IsoValues;
  ZEOQDPolyORMMesh& _Mesh;
  ZEOPolyRawVector<ZEOMathPoint> _Positions = {ZEOMathPoint()};  // By number, from 1.
  std::vector<int> _NumberOfNode;                                // By the position in the old mesh.
  ZEOMapOfPtrToInt _NumberOfIsoNode;
  std::vector<Triangle> _Triangles;
  ZEOMapOfPtrToInt _AreaOfPlateau;  // By element.
};
