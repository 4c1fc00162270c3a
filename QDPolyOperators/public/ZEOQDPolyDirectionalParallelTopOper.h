#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOQDPolyDirectionalParallelTopExt;

// Moves wires sideways on the support on which they lie. The distance is measured as seen along a direction.
class ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDirectionalParallelTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDirectionalParallelTopExt)

  // Sets the distance; 0 by default. A negative distance leads to the other side.
  void SetOffsetValue(double value);
  // Sets the side of the wires, ZEOSideLeft or ZEOSideRight (the default), seen from the side to which the normals of
  // the support point.
  void SetParallelSide(short side);
  // Rounds the parallels by arcs where the wires have corners. On by default. Otherwise the parallels have corners,
  // too.
  void SetRoundedMode(unsigned char on);
  // The new edges lie on the support, and refer to it.
  void SetLyingOnMode(unsigned char on);
  // The curves of a result in an infinite plane also store their positions in that plane (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();
};

// The support is an infinite plane, and the direction its normal. Returns null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper* ZEOCreatePolyDirectionalParallelTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, ZEOBody* infinitePlanarBody);
// The support is polyhedral or an infinite plane. Along the wires, all its normals must point to the same side of the
// direction.
ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper* ZEOCreatePolyDirectionalParallelTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, ZEOBody* support,
    const ZEOMathDirection& direction);
