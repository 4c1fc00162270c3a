#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyOffsetVtxOnWireTopExt;
class ZEOVertex;
class ZEOWire;

// Places vertices on a wire, at lengths along it from a reference vertex, which lies on the wire or near it. On a
// closed wire the lengths go round. The result holds one domain for each vertex.
class ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyOffsetVtxOnWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyOffsetVtxOnWireTopExt)

  // Goes on straight beyond the ends of an open wire. Without, the lengths end where the wire does, and the run fails
  // when no vertex lies on it.
  void SetExtrapolationMode(unsigned char on);
  // The vertices lie on the cells of the wire. The body is the one that holds it.
  void SetLayDown(unsigned char on, ZEOBody* wireBody);

  // After a run, as parallel lists, each of which may be null. Tangents run along the wire, beyond its ends away from
  // it; at a corner along the edge by which the lengths reach it.
  void GetOffsetVtxInformation(ZEOListPtrZEOVertex* vertices, ZEOListValZEOMathPoint* points,
                               ZEOListValZEOMathVector* tangents) const;
  // Yes when a vertex lies beyond an end of the wire, with the length from there to the last of these.
  unsigned char IsOffsetVtxOnWire(double& extrapolatedLength) const;
};

// Null unless the wire is polyhedral. At all these lengths, or with `repeatLastOnly` at the reference vertex and at all
// multiples of the last one that fit onto the wire. They run along the wire, or against it when the direction is
// reversed. By so many resolutions as the factor says, they may lie beyond its ends.
ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper* ZEOCreatePolyOffsetVtxOnWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire, ZEOVertex* reference,
    const ZEORawColldouble& arcLengths, unsigned char repeatLastOnly, unsigned char reverseDirection,
    double toleranceFactor);
// At one length, which may be negative: an absolute one, or a share of the wire's.
ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper* ZEOCreatePolyOffsetVtxOnWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire, ZEOVertex* reference, double length,
    ZEOLengthType type);
