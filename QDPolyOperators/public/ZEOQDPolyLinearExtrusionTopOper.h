#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyLinearExtrusionTopExt;

// Sweeps a body along a direction, from one offset to another: vertices become straight edges, wires shells with a face
// for each edge, and open shells volumes between their two copies. The input stays as it is. A result that meets itself
// makes the run fail.
class ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyLinearExtrusionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyLinearExtrusionTopExt)
};

// The first offset is where the sweep starts; it may be the larger one. Null when the body is missing or not
// polyhedral.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathDirection& direction,
    const double offsets[2]);
// For a body that lies in a plane: along the plane's normal, where the result cannot meet itself.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathPlane& plane, const double offsets[2]);
// Up to other bodies: the first target cuts off the end at the first offset, the second one the other end. Where there
// is a target the offset doesn't count, and at a volume the sweep ends where it enters it. One of them may be null;
// targets are polyhedral, straight, or infinite planes.
// Here the body may be an exact one of points, lines or planes, too.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionUpToTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathDirection& direction,
    const double offsets[2], ZEOBody* const targets[2]);
