#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathPlane;
class ZEOQDPolyPlanarParallelTopExt;

// Moves wires sideways in a plane, onto which they are projected first, all by the same distance. Where the parallels
// of several wires meet, they are joined or cut off. An open wire that crosses a closed one keeps its parallel on both
// sides of it. A closed wire that encloses nothing, such as the core of a slot, has one parallel around it, whatever
// the side. A wire that is too small for the distance has no parallel; the run fails if none is left.
class ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarParallelTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarParallelTopExt)

  // Sets the distance; 0 by default. A negative distance leads to the other side.
  void SetOffsetValue(double value);
  // Sets the side of the wires, ZEOSideLeft or ZEOSideRight (the default), seen from the tip of the plane's normal.
  void SetParallelSide(short side);
  // Rounds the parallels by arcs where the wires have corners. On by default. Otherwise the parallels have corners,
  // too. All corners are rounded if sharp ones would cross the remaining parallels.
  void SetRoundedMode(unsigned char on);
  // The new edges lie on the face of the planar body, and refer to it.
  void SetLyingOnMode(unsigned char on);
  // The curves of a result in a planar body also store their positions in its plane (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();
};

// The plane is given directly, or as a body of one planar face without limits. Return null unless the wires are
// polyhedral.
ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* wireBody,
                                                                                     ZEOBody* infinitePlanarBody);
ZEO_OPERATORS_API ZEOQDPolyPlanarParallelTopOper* ZEOCreatePolyPlanarParallelTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* wireBody,
                                                                                     const ZEOMathPlane& plane);
