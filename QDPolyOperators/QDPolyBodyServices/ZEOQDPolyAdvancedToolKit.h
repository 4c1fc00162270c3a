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

  // Creates a curve from `first` to `last` with the points of `curve` between the two parameters. An end without a
  // parameter is the end of `curve`; without both, `curve` itself is returned. A curve on a plane stays on it.
  // `nbRemoved` receives the number of inner points of `curve` before the first parameter.
  ZEOGeoPolyCurve* CutCurveBetweenParams(ZEOGeoPolyCurve& curve, const ZEOMathPoint& first, const ZEOMathPoint& last,
                                         const ZEOCrvParam* firstParam, const ZEOCrvParam* lastParam,
                                         int* nbRemoved = nullptr) const;
  // Creates a curve on the plane: `curve`, with the projection of each of its points.
  ZEOGeoPolyCurve* ProjectCurveOnPlane(ZEOGeoPolyCurve& curve, ZEOSurface& planar, const ZEOMathPlane& plane) const;
  // Copies the curve to a mesh with the same numbering, in the same order or reversed. The caller releases the copy.
  // Returns null if a point can't be read.
  static ZEOIPolyMeshCurve* ClonePolyCurveOnMesh(const ZEOIPolyMeshCurve& curve, ZEOIPolyMesh& mesh,
                                                 unsigned char reverse = 0);
  static ZEOPolySurfaceVertexLine* ClonePolyCurveOnMesh(const ZEOPolySurfaceVertexLine& line, ZEOIPolyMesh& mesh,
                                                        unsigned char reverse = 0);

  // Wires between other vertices. Edges that keep their vertices are shared. The others are replaced by new edges,
  // whose curves end at the new vertices.

  // Makes a wire of a chain of edges, from one vertex to the other, and adds it to `body`, or to a new body if that is
  // null. With `duplicate`, all edges are new. `points` on the first and the last edge define where the chain is cut.
  // Without a point, or if it is at a vertex, the whole edge is used, and its end is moved to the new vertex.
  HRESULT BuildWireBodyBetweenPolyVertices(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations,
                                           ZEOVertex* const vertices[2], ZEOQDPolyCellPoint* const points[2],
                                           unsigned char duplicate, ZEOBody*& body,
                                           ZEOListPtrZEOCell* cells = nullptr) const;
  // Copies a body that consists of one open wire, with other end vertices. Null keeps the wire's own vertex. Returns
  // null for any other body.
  ZEOBody* ClonePolyWireBodyWithSpecVertices(const ZEOBody& wireBody, ZEOVertex* const vertices[2]) const;
  ZEOEdge* DuplicateEdgeBetweenPolyVertices(const ZEOEdge& edge, ZEOVertex* const vertices[2]) const;
  // Creates an edge through `points` between the same vertices. If the curve of `edge` lies on a plane, the new one
  // lies on it, too.
  ZEOEdge* CreateEdgeThroughPoints(const ZEOEdge& edge, const ZEOListValZEOMathPoint& points) const;
  // Creates an edge on the part of the edge's curve between two parameters, which are given in the direction of the
  // edge. `nbRemoved` is as for `CutCurveBetweenParams`.
  ZEOEdge* CreateEdgeOfPiece(const ZEOEdge& edge, ZEOVertex* const vertices[2], const ZEOCrvParam params[2],
                             int* nbRemoved = nullptr) const;

  // Makes the curves of a polyhedral body also store their positions in a plane (ZEOGeoPolyCurveOnPlane). Returns 1 if
  // all do so already. Returns E_FAIL if an edge is farther away than `maxDistance` or has no polyhedral curve, or if
  // the surface isn't a plane.
  HRESULT UpdateBodyEdgesOnReferencePlane(ZEOBody& body, const ZEOSurface& reference,
                                          const double* maxDistance = nullptr) const;

  // Bounding boxes along the axes, after a transformation. The result is added to `box`. With `exact`, all points are
  // transformed, otherwise only the corners of the object's own box.

  HRESULT UpdateBoxTransfoAABB(const ZEOMathBox& added, const ZEOMathTransformation& transformation,
                               ZEOMathBox& box) const;
  HRESULT ComputeEdgeTransfoAABB(const ZEOEdge& edge, const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                 unsigned char exact) const;
  HRESULT ComputeBodyTransfoAABB(const ZEOBody& body, const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                 unsigned char exact) const;
  // Computes the box in the frame of the plane. `transformation` receives the transformation into that frame. `axis`
  // receives 1, 2 or 3 if the normal runs along x, y or z, otherwise 0. The box is exact only if `axis` is 0.
  HRESULT ComputeBodyAABBVsPlane(const ZEOBody& body, const ZEOMathPlane& plane, ZEOMathBox& box,
                                 ZEOMathTransformation& transformation, int& axis) const;

  // Finds the cells of `body` on which `cell` lies, and its geometry on each of them, which may be null. A cell of the
  // body lies on itself. Returns whether there are any.
  static unsigned char FindSupports(const ZEOCell& cell, const ZEOBody& body, ZEOListPtrZEOCell& supports,
                                    ZEOListPtrZEOGeometry* geometries = nullptr);

  // Normals and tangents of a body at an edge or vertex that lies on it. The modes and lists are those of
  // `EvalNormalsAlongEdge` and its neighbours, which take cells of the body. Returns E_FAIL and empty lists if the cell
  // doesn't lie on the body.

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
  // Returns E_FAIL also if the vertex lies inside a face.
  HRESULT RetrieveTangentsAtVertexLyingOn(const ZEOVertex& vertex, const ZEOBody& body, ZEOListPtrZEOEdge& edges,
                                          ZEOListValZEOMathDirection& tangents, int mode) const;

  // Checks of a polyhedral body.

  // Returns whether the body passes the body-ready check. Bodies that can't be checked pass.
  unsigned char IsZEOBodyReady(ZEOBody& body) const;
  // Returns whether faces pass through each other; with `contacts` 1 also whether they touch, with 2 whether they
  // overlap. With groups, faces of different groups are compared, and faces of one group only if its flag is set.
  // Without groups, all faces are compared.
  unsigned char IsSelfIntersecting(ZEOBody& body, unsigned char contacts = 0, int nbGroups = 0,
                                   const ZEOListPtrZEOCell* groups = nullptr,
                                   const unsigned char* flags = nullptr) const;

 protected:
  // An edge of a chain, with the start and end vertex that it will have.
  struct ChainEdge {
    ZEOEdge* edge;
    ZEOVertex* vertices[2];

    bool KeepsVertices() const;
  };
  // Returns E_FAIL if an edge isn't polyhedral, or doesn't start where the previous one ended.
  static HRESULT ReadChain(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations,
                           ZEOVertex* const vertices[2], std::vector<ChainEdge>& chain);
  // Puts the edges that were made for a chain into a wire. If one is missing, the new edges are removed, and E_FAIL is
  // returned.
  HRESULT CompleteWire(const std::vector<ChainEdge>& chain, const ZEOListPtrZEOEdge& made,
                       const ZEORawCollint& orientations, ZEOBody*& body, ZEOListPtrZEOCell* cells) const;

  // Creates a curve that replaces another one. If that one lies on a plane, so does the new one.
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
