#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyLinearExtrusionTopExt;

// Sweeps a body along a direction, from one offset to another. Vertices become straight edges, wires become shells with
// a face for each edge, and open shells become volumes between their two copies. The input isn't changed. The run fails
// if the result would intersect itself.
class ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyLinearExtrusionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyLinearExtrusionTopExt)
};

// The sweep starts at the first offset, which may be the larger one. Returns null if the body is missing or not
// polyhedral.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathDirection& direction,
    const double offsets[2]);
// For a body that lies in a plane: sweeps it along the normal of the plane, so that the result can't intersect itself.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathPlane& plane, const double offsets[2]);
// Sweeps up to other bodies: the first target limits the end at the first offset, the second target the other end. An
// offset is ignored where there is a target. At a volume, the sweep ends where it enters it, but it also fills the
// space behind an overhang if that is connected to the space in front. One of the targets may be null; they are
// polyhedral, exact with planar faces, or infinite planes. The body may also be an exact one of points, lines or
// planes.
ZEO_OPERATORS_API ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionUpToTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, const ZEOMathDirection& direction,
    const double offsets[2], ZEOBody* const targets[2]);
