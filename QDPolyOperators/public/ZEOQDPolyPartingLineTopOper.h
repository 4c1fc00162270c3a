#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolyPartingLineTopExt;

// Finds where a body turns from facing a viewer to facing away from him. Faces that do both are parted along new edges.
//
// The result is the body with these parts; the body itself when no face is parted. Sign 1 means that the side away from
// the matter faces the viewer, -1 that it faces away, 0 that he sees the face edgewise. Parting edges are those between
// faces of different signs, so all around a wall that is seen edgewise, and the free border of the body; their side is
// where the viewer sees the shadow.
class ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPartingLineTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPartingLineTopExt)

  // The result is a wire body of the parting edges, of their own edges alone; without any the run fails. The filter
  // leaves only those inside faces; the links tell on which cells of the body the new ones lie. Neither counts in
  // superface mode.
  void EnableWireMode(unsigned char filterBorderSolution, unsigned char generateLyingOnLinks);
  // Also groups connected faces of one sign into superfaces. The parting edges are then their borders.
  void EnableSuperfaceMode();

  // After a run. Lists run parallel.

  // None in wire mode. An orientation is 1 when the face's own normal points out of the matter, else -1.
  void GetSignedOutputFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& signs,
                            ZEORawCollint* orientations = nullptr) const;
  void GetOutputPartingEdges(ZEOListPtrZEOEdge& edges, ZEOListValShort* sides = nullptr) const;

  // The sign of each superface. Superfaces count from 1; for any other number the lists below are empty.
  void GetOutputListOfSuperfaces(ZEORawCollint& signs) const;
  // None in wire mode.
  void GetOutputFacesInSuperface(int superface, ZEOListPtrZEOFace& faces, ZEORawCollint* orientations = nullptr) const;
  // Loop by loop, each with the superface on its left, seen from outside the matter; and where each loop begins in the
  // list.
  void GetOutputEdgesBoundingSuperface(int superface, ZEOListPtrZEOEdge& edges, ZEORawCollint* orientations = nullptr,
                                       ZEORawCollint* firstEdges = nullptr) const;
};

// All answer null unless the body is polyhedral. The angle changes nothing.
// The direction leads to the viewer.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathDirection& direction,
                                                                               double angle);
// The viewer stands in the point.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathPoint& viewPoint,
                                                                               double angle);
// The direction leads along the normal of the plane.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathPlane& plane);
