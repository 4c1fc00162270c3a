#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyDisconnectShellBoundaryTopExt;

// Cuts the border edges of shells where the vertices of another body touch them, and gives the faces there new meshes
// with these vertices. Where edges of several shells pass, all are cut. The result is the shell body itself when no
// vertex lies inside a border edge; one off the border makes the run fail.
class ZEO_OPERATORS_API ZEOQDPolyDisconnectShellBoundaryTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDisconnectShellBoundaryTopOper, ZEOQDPolyTopOperator,
                    ZEOQDPolyDisconnectShellBoundaryTopExt)

  // After a run. The vertex of the result's border at that place; null when there is none.
  ZEOVertex* GetImageOfDisconnectingVertex(ZEOVertex* vertex);
  // The border edges of the result along an edge, one after the other as its wire runs, also from one shell to the
  // next. Empty unless they lead from one end to the other.
  void GetImageOfDisconnectingEdge(ZEOEdge* edge, ZEOListPtrZEOEdge& images);
};

// The first body consists of polyhedral shells, the other one of vertices or of wires on their border, which may also
// be straight exact ones. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyDisconnectShellBoundaryTopOper* ZEOCreatePolyDisconnectShellBoundaryTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, ZEOBody* bodyOnBoundary);
