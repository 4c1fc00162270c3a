#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolyDraftOffsetWireTopExt;
class ZEOVertex;

// Offsets wires as the traces of a draft: a surface leaves each wire at an angle to the draft direction.
//
// With a direction, every point moves by the offset value along that surface. With a plane, it moves to where the
// surface reaches the plane, unless there is an offset value. Wires keep their order; the run fails when none is left.
// Each wire moves by itself, so that several may cross afterwards.
class ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDraftOffsetWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDraftOffsetWireTopExt)

  // Of the surface: 0, as at first, leads against the draft direction, pi/2 across it, and pi along it.
  void SetDraftAngle(double angle);
  // ZEOSideLeft or ZEOSideRight (the default) of the wires, seen from the tip of the draft direction.
  void SetDraftSide(short side);
  // Along the surface, or backwards when it is negative. Unless set, 0 with a direction, and up to the plane with one.
  void SetOffsetValue(double value);
  // On at first. Off: where the wires have corners, their offsets have them too, in place of arcs.
  void SetRoundedMode(unsigned char on);
  // Between vertices with values of their own, what the draft does in the plane is interpolated, not the values.
  void SetPlanarInterpolationMode(unsigned char on);
  // The surface touches the cones that stand on the wire.
  void EnableConeEnvelopeBehavior();
  // Only the longest offset of each wire stays.
  void EnableInnerLoopsRemoval();
  // For GetOffsetVerticesFiliation.
  void EnableOffsetVerticesFiliation();
  // Smooth points end on their bisector instead of an arc.
  void EnableSmoothBisectorMode();
  // Goes with what the journal tells of created cells, unless it is 0.
  void SetAdditionalJournalInfo(int number);

  // At vertices of the wires, in place of the values above.
  void AppendLocalDraftAngle(ZEOVertex& vertex, double angle);
  void AppendLocalOffsetValue(ZEOVertex& vertex, double value);
  // The way in which the vertex moves, as the plane shows it.
  void AppendLocalPlanarDirection(ZEOVertex& vertex, const ZEOMathDirection& direction);
  // Brings the offset of that end of an open wire to a point. Type 0 only moves it; -1, 1 and 2 also cut the offset, or
  // go on around the end of the wire.
  void AppendLocalDeviation(ZEOVertex& vertex, const ZEOMathPoint& target, int type);

  // After a run, as parallel lists: each vertex with its images.
  void GetCouplingVertices(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const;
  // Places on edges, ZEOQDPolySetOfEdgePtPositions, which now belong to the caller: the next call gives none.
  void GetCouplingPointsOnEdges(ZEORawCollPV& input, ZEORawCollPV& offset);
  // Offset vertices with the one or two places on the input, ZEOQDPolyPointOnWire or null, from which each was moved
  // away. These belong to the caller, too.
  void GetOffsetVerticesFiliation(ZEOListPtrZEOVertex& offset, ZEORawCollPV& first, ZEORawCollPV& second);
};

// Null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper* ZEOCreatePolyDraftOffsetWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, const ZEOMathDirection& direction);
ZEO_OPERATORS_API ZEOQDPolyDraftOffsetWireTopOper* ZEOCreatePolyDraftOffsetWireTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody* wireBody,
                                                                                       const ZEOMathPlane& screenPlane);
