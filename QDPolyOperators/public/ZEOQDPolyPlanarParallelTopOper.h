#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;
class ZEOQDPolyPlanarParallelTopExt;

// Moves wires sideways in a plane, onto which they are laid first, all by the same distance. Where the parallels of
// several wires meet they are joined, or cut off. An open wire that crosses a closed one keeps its parallel on both
// sides of it. A wire that the distance swallows is missing from the result; the run fails when none is left.
class ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarParallelTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarParallelTopExt)

  // 0 unless set. A negative one leads to the other side.
  void SetOffsetValue(double value);
  // ZEOSideLeft or ZEOSideRight (the default) of the wires, seen from the tip of the plane's normal.
  void SetParallelSide(short side);
  // On at first. Off: where the wires have corners, the parallels have them too, in place of arcs. All corners become
  // round when sharp ones would reach through what is left.
  void SetRoundedMode(unsigned char on);
  // The new edges lie on the face of the planar body.
  void SetLyingOnMode(unsigned char on);
  // The curves of a result in a planar body know their places in it.
  void EnablePlanarModeling();
};

// The plane is given, or that of a body of one planar face without limits. Null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* wireBody,
                                                                                     ZEOBody* infinitePlanarBody);
ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* wireBody,
                                                                                     const ZEOMathPlane& plane);
