#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOQDPolyDirectionalParallelTopExt;

// Moves wires sideways on the support on which they lie, by a distance that is right as seen along a direction.
class ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDirectionalParallelTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDirectionalParallelTopExt)

  // 0 unless set. A negative one leads to the other side.
  void SetOffsetValue(double value);
  // ZEOSideLeft or ZEOSideRight (the default) of the wires, seen from the side to which the normals of the support
  // point.
  void SetParallelSide(short side);
  // On at first. Off: where the wires have corners, the parallels have them too, in place of arcs.
  void SetRoundedMode(unsigned char on);
  // The new edges lie on the support.
  void SetLyingOnMode(unsigned char on);
  // The curves of a result in an infinite plane know their places in it.
  void EnablePlanarModeling();
};

// In an infinite plane, seen along its normal. Null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper* ZEOCreatePolyDirectionalParallelTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, ZEOBody* infinitePlanarBody);
// The support is polyhedral or an infinite plane. Along the wires its normals must all point to one side of the
// direction.
ZEO_OPERATORS_API ZEOQDPolyDirectionalParallelTopOper* ZEOCreatePolyDirectionalParallelTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody, ZEOBody* support,
    const ZEOMathDirection& direction);
