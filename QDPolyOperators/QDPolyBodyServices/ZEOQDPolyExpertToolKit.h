#pragma once

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

class ZEOIPolyMeshTriangleIterator;
class ZEOPolyBody;

// Adds the services that run polyhedral algorithms. Every implementation object and every engine holds one.
class ZEO_OPERATORS_API ZEOQDPolyExpertToolKit : public ZEOQDPolyAdvancedToolKit {
 public:
  ZEOQDPolyExpertToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyExpertToolKit() override;

  // Inside and outside. Orientations are 1 when the triangles face outwards, -1 inwards, and 2 when nobody can tell.
  // Points: 0 inside, 1 outside, E_FAIL undecided; a point outside the box, if any, is not tested.

  // Of the body as a whole.
  HRESULT ComputePolyBodySolidOrientation(ZEOPolyBody& polyBody, short& orientation) const;
  HRESULT IsPolyBodyEnclosingPoint(ZEOPolyBody& polyBody, const ZEOMathPoint& point,
                                   const ZEOMathBox* box = nullptr) const;
  // The same, and when that is undecided, of one mesh of all its faces. The mesh may be given for repeated questions;
  // one that is made here is handed back, and the caller releases it.
  HRESULT ComputePolyDataSolidOrientation(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh, const ZEOMathPoint* reference,
                                          short& orientation) const;
  HRESULT IsPolyDataEnclosingPoint(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh, const ZEOMathPoint& point,
                                   const ZEOMathBox* box = nullptr) const;
  // 1 and orientation 2 for a mesh that encloses nothing. The reference point is any place near the mesh.
  HRESULT ComputeMeshSolidOrientation(const ZEOIPolyMesh& mesh, const ZEOMathPoint* reference,
                                      short& orientation) const;
  // With an iterator only its triangles count.
  HRESULT IsMeshEnclosingPoint(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point, const ZEOMathBox* box = nullptr,
                               ZEOIPolyMeshTriangleIterator* triangles = nullptr) const;

  // Where an object is.

  // Side 1 where the normal points, -1 behind the plane. E_FAIL and side 2 within the resolution of it.
  HRESULT EvaluateDomainLocationVsPlane(const ZEODomain& domain, const ZEOMathPoint& origin,
                                        const ZEOMathDirection& normal, short& side) const;
  // A point of the cell in the middle of the domain or of the body's first domain.
  HRESULT EstimateCenterPointOnTopologicalObject(const ZEOTopology& topology, ZEOMathPoint& point) const;
  // The vertex, or face without border, at the end of the way down along first domains and cells. Null for what is
  // empty.
  static ZEOCell* FindLowestCell(const ZEOTopology& topology);

  // Bodies that lie on a support.

  // No when the cell lies on anything of the support but its free border. Also tells whether it lies on it at all.
  static bool LiesOnFreeBorder(const ZEOCell& cell, const ZEOBody& support, bool& isTouching);
  // All that the body lies on is free border of the support. The flag tells whether it lies on any of it.
  unsigned char IsOverlaidBodyBoundingSupport(const ZEOBody& overlaid, const ZEOBody& support,
                                              unsigned char& isTouching) const;
  // The open wires of the body end on the free border of the support, so they cut it through. Ends that don't are
  // listed with their wires.
  unsigned char IsOverlaidBodyDisconnectingSupport(const ZEOBody& overlaid, const ZEOBody& support,
                                                   ZEOListPtrZEOCell& faultyCells,
                                                   ZEOListPtrZEODomain& faultyDomains) const;

  // Cuts. What was cut stays as it is: new edges take its place.

  // The pieces of the edge from start to end. The vertices are those at the points, in the order of the points; points
  // closer than the resolution to each other or to an end have one vertex. With each piece comes the count of the
  // curve's inner points before it. E_FAIL without points, and for an edge that cannot be cut.
  HRESULT DisconnectPolyEdgeByPoints(ZEOEdge& edge, const ZEORawCollPV& points, ZEOListPtrZEOEdge& pieces,
                                     ZEOListPtrZEOVertex* vertices = nullptr,
                                     ZEORawCollint* nbsRemoved = nullptr) const;
  // A new body with the wires cut where the vertices touch them; the body itself when they only touch its vertices. The
  // other list receives the vertices of the result there. E_FAIL when a vertex touches nothing: then the result is cut
  // at those before it.
  HRESULT DisconnectPolyWireBodyByVertices(ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices, ZEOBody*& result,
                                           ZEOKVXJournalList* journal = nullptr,
                                           ZEOListPtrZEOVertex* verticesOfResult = nullptr) const;

  // As BuildWireBodyBetweenPolyVertices, but the first and last edge change their shape so that they reach the new
  // vertices. An edge moves as a whole; with the flag its points move the less the farther they are from the moved end,
  // with a length only those within that distance. The edge turns about the normal of the plane, if there is one.
  HRESULT TransformAndBuildWireBodyBetweenPolyVertices(const ZEOListPtrZEOCell& edges,
                                                       const ZEORawCollint& orientations, ZEOVertex* const vertices[2],
                                                       ZEOBody*& body, unsigned char spread,
                                                       const double* zoneLength = nullptr,
                                                       const ZEOMathPlane* plane = nullptr,
                                                       ZEOListPtrZEOCell* cells = nullptr) const;

 private:
  class TouchedEdges;
  ZEOBody* BuildBodyOfPieces(const ZEOBody& wireBody, const TouchedEdges& touchedEdges) const;

  // A point that lies on the object for certain.
  static HRESULT ComputeRefPointOnTopologicalObject(const ZEOTopology& topology, ZEOMathPoint& point);
  ZEOEdge* DeformEdge(const ChainEdge& link, bool spread, const double* zoneLength, const ZEOMathPlane* plane) const;
};
