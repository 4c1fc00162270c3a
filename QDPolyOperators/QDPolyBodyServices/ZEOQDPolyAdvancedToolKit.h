#pragma once

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"

class ZEOIPolyMesh;
class ZEOIPolyMeshCurve;
class ZEOMathBox;
class ZEOPolySurfaceVertexLine;
class ZEOQDPolyCellPoint;
class ZEOSurface;

// Adds services on polyhedral curves, wires and boxes.
class ZEO_OPERATORS_API ZEOQDPolyAdvancedToolKit : public ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyAdvancedToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyAdvancedToolKit() override;

  // Polyhedral curves.

  // A new curve from the first to the last point, with the points of the given one between the two parameters; an end
  // without parameter is that of the curve. Without any parameter the curve itself. A curve on a plane stays on it.
  // The count is that of the curve's inner points before the first parameter.
  ZEOGeoPolyCurve* CutCurveBetweenParams(ZEOGeoPolyCurve& curve, const ZEOMathPoint& first, const ZEOMathPoint& last,
                                         const ZEOCrvParam* firstParam, const ZEOCrvParam* lastParam,
                                         int* nbRemoved = nullptr) const;
  // The curve with a place in the plane for each of its points.
  ZEOGeoPolyCurve* ProjectCurveOnPlane(ZEOGeoPolyCurve& curve, ZEOSurface& planar, const ZEOMathPlane& plane) const;
  // The same places by their numbers on another mesh, in the same order or the opposite one. The caller releases the
  // curve; null when one cannot be read.
  static ZEOIPolyMeshCurve* ClonePolyCurveOnMesh(const ZEOIPolyMeshCurve& curve, ZEOIPolyMesh& mesh,
                                                 unsigned char reverse = 0);
  static ZEOPolySurfaceVertexLine* ClonePolyCurveOnMesh(const ZEOPolySurfaceVertexLine& line, ZEOIPolyMesh& mesh,
                                                        unsigned char reverse = 0);

  // Wires between other vertices. Edges that keep their vertices are shared, the others are new, on curves that end at
  // the new vertices.

  // A new wire of the chain of edges, from one vertex to the other, in the given body or in a new one. The flag asks
  // for new edges everywhere. Points on the first and last edge tell where the chain is cut; without them, or at a
  // vertex point, the whole edge is taken and its end moved to the new vertex.
  HRESULT BuildWireBodyBetweenPolyVertices(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations,
                                           ZEOVertex* const vertices[2], ZEOQDPolyCellPoint* const points[2],
                                           unsigned char duplicate, ZEOBody*& body,
                                           ZEOListPtrZEOCell* cells = nullptr) const;
  // A new body of the one open wire of a body; null for a vertex keeps the wire's own.
  ZEOBody* ClonePolyWireBodyWithSpecVertices(const ZEOBody& wireBody, ZEOVertex* const vertices[2]) const;
  ZEOEdge* DuplicateEdgeBetweenPolyVertices(const ZEOEdge& edge, ZEOVertex* const vertices[2]) const;
  // Through other points, on the same plane when the edge's curve lies on one.
  ZEOEdge* CreateEdgeThroughPoints(const ZEOEdge& edge, const ZEOListValZEOMathPoint& points) const;
  // A new edge on the piece of an edge's curve between two of its parameters, which follow in the edge's direction.
  ZEOEdge* CreateEdgeOfPiece(const ZEOEdge& edge, ZEOVertex* const vertices[2], const ZEOCrvParam params[2],
                             int* nbRemoved = nullptr) const;

  // Gives the polyhedral edges curves on a plane. 1 when all have one; E_FAIL when an edge lies farther away than
  // allowed, or has no polyhedral curve, or the surface is no plane.
  HRESULT UpdateBodyEdgesOnReferencePlane(ZEOBody& body, const ZEOSurface& reference,
                                          const double* maxDistance = nullptr) const;

  // Boxes along the axes, after a transformation. What is found is added to the box. Exact ones enclose the transformed
  // points, the others the transformed box of the object.

  HRESULT UpdateBoxTransfoAABB(const ZEOMathBox& added, const ZEOMathTransformation& transformation,
                               ZEOMathBox& box) const;
  HRESULT ComputeEdgeTransfoAABB(const ZEOEdge& edge, const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                 unsigned char exact) const;
  HRESULT ComputeBodyTransfoAABB(const ZEOBody& body, const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                 unsigned char exact) const;
  // In the frame of the plane, with the transformation into it. The axis is 1, 2 or 3 when the normal runs along x, y
  // or z, else 0; only then the box is an exact one.
  HRESULT ComputeBodyAABBVsPlane(const ZEOBody& body, const ZEOMathPlane& plane, ZEOMathBox& box,
                                 ZEOMathTransformation& transformation, int& axis) const;

  // The cells of the body on which the cell lies, with its geometry on each, which may be null. A cell of the body lies
  // on itself.
  static unsigned char FindSupports(const ZEOCell& cell, const ZEOBody& body, ZEOListPtrZEOCell& supports,
                                    ZEOListPtrZEOGeometry* geometries = nullptr);

  // Normals and tangents of a body at an edge or vertex that lies on it. Modes and lists are those of the evaluations
  // on the body's own cells. E_FAIL and empty lists when the cell lies on nothing.

  HRESULT RetrieveNormalsAlongEdgeLyingOn(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                                          ZEOListPtrZEOFace& faces, std::vector<ZEOListValZEOMathDirection>& normals,
                                          int mode) const;
  HRESULT RetrieveNormalsAtParamOnEdgeLyingOn(const ZEOEdge& edge, const ZEOCrvParam& param, const ZEOBody& body,
                                              ZEOListPtrZEOFace& faces, ZEOListValZEOMathDirection& normals,
                                              int mode) const;
  HRESULT AverageNormalsOnShellAlongEdgeLyingOn(const ZEOEdge& edge, const ZEOBody& body, ZEOListValZEOCrvParam* params,
                                                ZEOListValZEOMathDirection& normals) const;
  HRESULT RetrieveNormalsAtVertexLyingOn(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOFace& faces,
                                         ZEOListValZEOMathDirection& normals, int mode) const;
  // E_FAIL for a vertex inside a face.
  HRESULT RetrieveTangentsAtVertexLyingOn(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOEdge& edges,
                                          ZEOListValZEOMathDirection& tangents, int mode) const;

  // Checks of a polyhedral body.

  // Yes when it passes the body-ready check.
  unsigned char IsZEOBodyReady(ZEOBody& body) const;
  // Whether faces cross each other, or touch with contacts 1, or lie on each other with contacts 2. With groups, faces
  // of different groups are compared, and those within a group when its flag is set; without groups, all.
  unsigned char IsSelfIntersecting(ZEOBody& body, unsigned char contacts = 0, int nbGroups = 0,
                                   const ZEOListPtrZEOCell* groups = nullptr,
                                   const unsigned char* flags = nullptr) const;

 protected:
  // An edge of a chain, with the start and end vertex that it is to get.
  struct ChainEdge {
    ZEOEdge* edge;
    ZEOVertex* vertices[2];

    bool KeepsVertices() const;
  };
  // E_FAIL when an edge is not polyhedral or does not go on where the one before ended.
  static HRESULT ReadChain(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations,
                           ZEOVertex* const vertices[2], std::vector<ChainEdge>& chain);
  // Puts the edges that were made for a chain into a wire. When one is missing, the new ones are removed.
  HRESULT CompleteWire(const std::vector<ChainEdge>& chain, const ZEOListPtrZEOEdge& made,
                       const ZEORawCollint& orientations, ZEOBody*& body, ZEOListPtrZEOCell* cells) const;

  // A new curve in the place of another one: on the same plane when that lies on one.
  ZEOGeoPolyCurve* CreateCurveInPlaceOf(const ZEOGeoPolyCurve& replaced, const ZEOListValZEOMathPoint& points,
                                        const ZEOMathVector& startTangent, const ZEOMathVector& endTangent) const;
  ZEOGeoPolyCurve* PutOnPlaneOf(const ZEOGeoPolyCurve& replaced, ZEOGeoPolyCurve& curve) const;

 private:
  HRESULT AppendNormalsOfSupport(const ZEOEdge& edge, const ZEOListValZEOCrvParam& params, ZEOCell& support,
                                 const ZEOGeometry* onSupport, const ZEOBody& body, ZEOListPtrZEOFace& faces,
                                 std::vector<ZEOListValZEOMathDirection>& normals, int mode) const;
  HRESULT ComputeWireTransfoAABB(const ZEODomain& wire, const ZEOMathTransformation& transformation,
                                 ZEOMathBox& box) const;
  HRESULT ComputeShellTransfoAABB(const ZEODomain& shell, const ZEOMathTransformation& transformation,
                                  ZEOMathBox& box) const;
};
