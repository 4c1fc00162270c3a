#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyOffsetVtxOnWireTopExt;
class ZEOVertex;
class ZEOWire;

// Places vertices on a wire, at given lengths along it from a reference vertex, which lies on the wire or near it. On a
// closed wire, lengths continue beyond its start. The result has one domain for each vertex.
class ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyOffsetVtxOnWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyOffsetVtxOnWireTopExt)

  // Continues straight beyond the ends of an open wire. Otherwise vertices beyond its ends are left out, and the run
  // fails if none is left.
  void SetExtrapolationMode(unsigned char on);
  // The vertices lie on the cells of the wire, and refer to them. `wireBody` is the body that holds the wire.
  void SetLayDown(unsigned char on, ZEOBody* wireBody);

  // After a run, returns parallel lists, each of which may be null. Tangents run along the wire, and away from it
  // beyond its ends. At a corner they follow the edge from which the vertex is reached.
  void GetOffsetVtxInformation(ZEOListPtrZEOVertex* vertices, ZEOListValZEOMathPoint* points,
                               ZEOListValZEOMathVector* tangents) const;
  // Returns whether a vertex lies beyond an end of the wire. `extrapolatedLength` is the distance from that end to the
  // last such vertex.
  unsigned char IsOffsetVtxOnWire(double& extrapolatedLength) const;
};

// Places vertices at all these lengths or, with `repeatLastOnly`, at the reference vertex and at all multiples of the
// last length that fit on the wire. Lengths are measured along the wire, or against it with `reverseDirection`.
// Vertices may lie beyond the ends by `toleranceFactor` resolutions. Returns null unless the wire is polyhedral.
ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper* ZEOCreatePolyOffsetVtxOnWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire, ZEOVertex* reference,
    const ZEORawColldouble& arcLengths, unsigned char repeatLastOnly, unsigned char reverseDirection,
    double toleranceFactor);
// Places a vertex at one length, which may be negative: an absolute length, or a fraction of the length of the wire.
ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnWireTopOper* ZEOCreatePolyOffsetVtxOnWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOWire* wire, ZEOVertex* reference, double length,
    ZEOLengthType type);
