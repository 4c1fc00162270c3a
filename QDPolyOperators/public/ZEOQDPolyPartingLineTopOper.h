#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolyPartingLineTopExt;

// Finds where a body turns from facing a viewer to facing away. Faces that do both are divided along new edges.
//
// The result is the body with the divided faces, or the body itself if no face is divided. Each face has a sign: 1 if
// its outer side faces the viewer, -1 if it faces away, and 0 if the face is seen edge-on. Parting edges are the edges
// between faces of different signs, including all edges around a wall that is seen edge-on, and the free border of the
// body. The side of a parting edge is the one on which the viewer sees the shadow.
class ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPartingLineTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPartingLineTopExt)

  // The result is a wire body of the parting edges, with new edges of its own. The run fails if there are none. With
  // `filterBorderSolution`, only parting edges inside faces are kept; with `generateLyingOnLinks`, the new edges refer
  // to the cells of the body on which they lie. Superface mode ignores both.
  void EnableWireMode(unsigned char filterBorderSolution, unsigned char generateLyingOnLinks);
  // Also groups connected faces of the same sign into superfaces. The parting edges are then the borders of these.
  void EnableSuperfaceMode();

  // The results of a run, as parallel lists.

  // Returns no faces in wire mode. The orientation of a face is 1 if its own normal points out of the matter, and -1
  // otherwise.
  void GetSignedOutputFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& signs,
                            ZEORawCollint* orientations = nullptr) const;
  void GetOutputPartingEdges(ZEOListPtrZEOEdge& edges, ZEOListValShort* sides = nullptr) const;

  // Returns the sign of each superface. Superfaces are numbered from 1; for any other number the lists below are empty.
  void GetOutputListOfSuperfaces(ZEORawCollint& signs) const;
  // Returns no faces in wire mode.
  void GetOutputFacesInSuperface(int superface, ZEOListPtrZEOFace& faces, ZEORawCollint* orientations = nullptr) const;
  // Returns the edges loop by loop, each loop with the superface on its left, seen from outside the matter.
  // `firstEdges` receives the position at which each loop begins.
  void GetOutputEdgesBoundingSuperface(int superface, ZEOListPtrZEOEdge& edges, ZEORawCollint* orientations = nullptr,
                                       ZEORawCollint* firstEdges = nullptr) const;
};

// All three functions return null unless the body is polyhedral. `angle` has no effect. In the first one, the direction
// leads to the viewer.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathDirection& direction,
                                                                               double angle);
// The viewer stands at a point.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathPoint& viewPoint,
                                                                               double angle);
// The direction to the viewer is the normal of the plane.
ZEO_OPERATORS_API ZEOQDPolyPartingLineTopOper* ZEOCreatePolyPartingLineTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               const ZEOMathPlane& plane);
