#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyDisconnectShellBoundaryTopExt;

// Cuts the border edges of shells where the vertices of another body touch them. The faces there get new meshes with
// these vertices. Where edges of several shells coincide, all of them are cut. The result is the shell body itself if
// no vertex lies inside a border edge. The run fails if a vertex doesn't lie on the border.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectShellBoundaryTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectShellBoundaryTopOper, ZEOQDPolyTopOperator,
                    ZEOQDPolyDisconnectShellBoundaryTopExt)

  // After a run, returns the vertex of the result's border at this position, or null if there is none.
  ZEOVertex* GetImageOfDisconnectingVertex(ZEOVertex* vertex);
  // Returns the border edges of the result along an edge, in the order and direction of its wire, even if they belong
  // to several shells. The list is empty unless they lead from one end of the edge to the other.
  void GetImageOfDisconnectingEdge(ZEOEdge* edge, ZEOListPtrZEOEdge& images);
};

// The first body consists of polyhedral shells, the other one of vertices, or of wires on their border, which may also
// be straight exact ones. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolyDisconnectShellBoundaryTopOper* ZEOCreatePolyDisconnectShellBoundaryTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, ZEOBody* bodyOnBoundary);
