#pragma once

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

class ZEOIPolyMeshTriangleIterator;
class ZEOPolyBody;

// Adds the services that run polyhedral algorithms. Every implementation object and every engine has one.
class ZEO_OPERATORS_API ZEOQDPolyExpertToolKit : public ZEOQDPolyAdvancedToolKit {
 public:
  ZEOQDPolyExpertToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyExpertToolKit() override;

  // Inside and outside. Orientations are 1 if the triangles face outwards, -1 if they face inwards, and 2 if that can't
  // be determined. Functions for points return 0 inside, 1 outside, and E_FAIL if undecided. If a box is given, a point
  // outside it isn't tested.

  // For the body as a whole.
  HRESULT ComputePolyBodySolidOrientation(ZEOPolyBody& polyBody, short& orientation) const;
  HRESULT IsPolyBodyEnclosingPoint(ZEOPolyBody& polyBody, const ZEOMathPoint& point,
                                   const ZEOMathBox* box = nullptr) const;
  // Try the body first. If that gives no result, use a single mesh of all its faces. `mesh` may be given for repeated
  // questions. A mesh that is created here is returned in it, and the caller releases it.
  HRESULT ComputePolyDataSolidOrientation(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh, const ZEOMathPoint* reference,
                                          short& orientation) const;
  HRESULT IsPolyDataEnclosingPoint(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh, const ZEOMathPoint& point,
                                   const ZEOMathBox* box = nullptr) const;
  // Returns 1 and orientation 2 for a mesh that encloses nothing. `reference` is any point near the mesh.
  HRESULT ComputeMeshSolidOrientation(const ZEOIPolyMesh& mesh, const ZEOMathPoint* reference,
                                      short& orientation) const;
  // With `triangles`, only these are used.
  HRESULT IsMeshEnclosingPoint(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point, const ZEOMathBox* box = nullptr,
                               ZEOIPolyMeshTriangleIterator* triangles = nullptr) const;

  // Where an object is.

  // `side` receives 1 if the domain is where the normal points, and -1 if it is behind the plane. Returns E_FAIL and
  // side 2 if the domain lies within the resolution of the plane.
  HRESULT EvaluateDomainLocationVsPlane(const ZEODomain& domain, const ZEOMathPoint& origin,
                                        const ZEOMathDirection& normal, short& side) const;
  // Gets a point of the middle cell of the domain, or of the body's first domain.
  HRESULT EstimateCenterPointOnTopologicalObject(const ZEOTopology& topology, ZEOMathPoint& point) const;
  // Returns the vertex (or face without border) that is found by going down through first domains and cells. Returns
  // null for an empty object.
  static ZEOCell* FindLowestCell(const ZEOTopology& topology);

  // Bodies that lie on a support.

  // Returns false if the cell lies on anything of the support other than its free border. `isTouching` receives whether
  // it lies on the support at all.
  static bool LiesOnFreeBorder(const ZEOCell& cell, const ZEOBody& support, bool& isTouching);
  // Returns whether the body lies on nothing of the support but its free border. `isTouching` receives whether it lies
  // on the support at all.
  unsigned char IsOverlaidBodyBoundingSupport(const ZEOBody& overlaid, const ZEOBody& support,
                                              unsigned char& isTouching) const;
  // Returns whether the open wires of the body end on the free border of the support, so that they cut it completely.
  // Ends that don't are listed with their wires.
  unsigned char IsOverlaidBodyDisconnectingSupport(const ZEOBody& overlaid, const ZEOBody& support,
                                                   ZEOListPtrZEOCell& faultyCells,
                                                   ZEOListPtrZEODomain& faultyDomains) const;

  // Cuts. The objects that are cut stay unchanged: new edges replace them.

  // Cuts the edge into pieces, from its start to its end. `vertices` receives the vertex at each point, in the order of
  // the points. Points closer than the resolution to each other, or to an end, get the same vertex. `nbsRemoved`
  // receives for each piece the number of inner points of the curve before it. Returns E_FAIL if there are no points,
  // and if the edge can't be cut.
  HRESULT DisconnectPolyEdgeByPoints(ZEOEdge& edge, const ZEORawCollPV& points, ZEOListPtrZEOEdge& pieces,
                                     ZEOListPtrZEOVertex* vertices = nullptr,
                                     ZEORawCollint* nbsRemoved = nullptr) const;
  // Creates a body with the wires cut where the vertices touch them. `result` is the body itself if they only touch its
  // vertices. `verticesOfResult` receives the vertices of the result at these points. If a vertex touches nothing,
  // returns E_FAIL, and the result is cut only at the vertices before it.
  HRESULT DisconnectPolyWireBodyByVertices(ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices, ZEOBody*& result,
                                           ZEOKVXJournalList* journal = nullptr,
                                           ZEOListPtrZEOVertex* verticesOfResult = nullptr) const;

  // Makes a wire of a chain of edges as `BuildWireBodyBetweenPolyVertices` does, but deforms the first and the last
  // edge so that they reach the new vertices. By default, an edge is transformed as a whole. With `spread`, its points
  // are moved less the farther they are from the moved end; with `zoneLength`, only those within that distance. The
  // edge is rotated about the normal of the plane, if one is given.
  HRESULT TransformAndBuildWireBodyBetweenPolyVertices(const ZEOListPtrZEOCell& edges,
                                                       const ZEORawCollint& orientations, ZEOVertex* const vertices[2],
                                                       ZEOBody*& body, unsigned char spread,
                                                       const double* zoneLength = nullptr,
                                                       const ZEOMathPlane* plane = nullptr,
                                                       ZEOListPtrZEOCell* cells = nullptr) const;

 private:
  class TouchedEdges;
  ZEOBody* BuildBodyOfPieces(const ZEOBody& wireBody, const TouchedEdges& touchedEdges) const;

  // Gets a point that is certain to lie on the object.
  static HRESULT ComputeRefPointOnTopologicalObject(const ZEOTopology& topology, ZEOMathPoint& point);
  ZEOEdge* DeformEdge(const ChainEdge& link, bool spread, const double* zoneLength, const ZEOMathPlane* plane) const;
};
