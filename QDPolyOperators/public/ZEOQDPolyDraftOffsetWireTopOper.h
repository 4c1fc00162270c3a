#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolyDraftOffsetWireTopExt;
class ZEOVertex;

// Offsets wires by a draft: a surface leaves each wire at an angle to the draft direction, and the offset lies on that
// surface.
//
// With a direction, every point moves by the offset value along the surface. With a plane, it moves to where the
// surface reaches the plane, unless an offset value is set. Wires keep their order. The run fails if none is left. Each
// wire is offset separately, so that several offsets may cross.
class ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDraftOffsetWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDraftOffsetWireTopExt)

  // Sets the angle of the surface: 0 (the default) leads against the draft direction, pi/2 perpendicular to it, and pi
  // along it.
  void SetDraftAngle(double angle);
  // Sets the side of the wires, ZEOSideLeft or ZEOSideRight (the default), seen from the tip of the draft direction.
  void SetDraftSide(short side);
  // Sets the length along the surface; a negative value leads backwards. By default, it is 0 with a direction; with a
  // plane, the surface ends at the plane.
  void SetOffsetValue(double value);
  // Rounds the offsets by arcs where the wires have corners. On by default. Otherwise the offsets have corners, too.
  void SetRoundedMode(unsigned char on);
  // Between vertices with local values, interpolates the movement in the plane that results from the draft, not the
  // values themselves.
  void SetPlanarInterpolationMode(unsigned char on);
  // The surface is the envelope of the cones that stand on the wire.
  void EnableConeEnvelopeBehavior();
  // Keeps only the longest offset of each wire.
  void EnableInnerLoopsRemoval();
  // Required for `GetOffsetVerticesFiliation`.
  void EnableOffsetVerticesFiliation();
  // Offsets of smooth points end on their bisector, without an arc.
  void EnableSmoothBisectorMode();
  // The journal adds this number to created cells, unless it is 0.
  void SetAdditionalJournalInfo(int number);

  // These set values at single vertices of the wires, in place of the values above.
  void AppendLocalDraftAngle(ZEOVertex& vertex, double angle);
  void AppendLocalOffsetValue(ZEOVertex& vertex, double value);
  // Sets the direction in which the vertex moves, as projected onto the plane.
  void AppendLocalPlanarDirection(ZEOVertex& vertex, const ZEOMathDirection& direction);
  // Moves the offset of this end of an open wire to `target`. Type 0 only moves the end. With -1, 1 and 2, the offset
  // is also cut, or continues around the end of the wire.
  void AppendLocalDeviation(ZEOVertex& vertex, const ZEOMathPoint& target, int type);

  // After a run, returns each vertex with its images, as parallel lists.
  void GetCouplingVertices(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const;
  // Returns corresponding points on edges, as ZEOQDPolySetOfEdgePtPositions. They then belong to the caller: the next
  // call returns none.
  void GetCouplingPointsOnEdges(ZEORawCollPV& input, ZEORawCollPV& offset);
  // Returns each offset vertex with the one or two points of the input from which it was moved, as ZEOQDPolyPointOnWire
  // or null. The points belong to the caller, too.
  void GetOffsetVerticesFiliation(ZEOListPtrZEOVertex& offset, ZEORawCollPV& first, ZEORawCollPV& second);
};

// Return null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper* ZEOCreatePolyDraftOffsetWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, const ZEOMathDirection& direction);
ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper* ZEOCreatePolyDraftOffsetWireTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* wireBody,
                                                                                       const ZEOMathPlane& screenPlane);
