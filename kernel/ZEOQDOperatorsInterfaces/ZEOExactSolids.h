#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOSurface;
struct ZEOSurLimits;

// Create bodies from numbers. A run creates one exact body, and reports each face as created from nothing. Without a
// factory, there is no operator.

// Creates a rectangle on a plane: one shell with one face, whose border runs counter-clockwise about the plane's
// normal. The limits are in the plane's (u, v), in either order. The face uses the given plane. Returns null for any
// other surface. If a side is shorter than the resolution, `Run` returns 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateSkin(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOSurface* surface,
                                                    const ZEOSurLimits& limits);
inline ZEOIPQDTopOperator* ZEOPQDCreateTopSkin(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOSurface* surface,
                                               const ZEOSurLimits& limits) {
  return ZEOPQDCreateSkin(factory, topData, surface, limits);
}

// Creates a solid with six faces from a corner and its three neighbours, in any order. If an edge is shorter than the
// resolution, or the corner is flat, `Run` returns 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateSolidCuboid(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           const ZEOMathPoint& p0, const ZEOMathPoint& p1,
                                                           const ZEOMathPoint& p2, const ZEOMathPoint& p3);
inline ZEOIPQDTopOperator* ZEOPQDTopCreateSolidCuboid(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                      const ZEOMathPoint& p0, const ZEOMathPoint& p1,
                                                      const ZEOMathPoint& p2, const ZEOMathPoint& p3) {
  return ZEOPQDCreateSolidCuboid(factory, topData, p0, p1, p2, p3);
}

// Creates a solid cylinder with its axis from a to b. c lies on the circle about a. The faces are two halves and two
// caps.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDTopCreateSolidCylinder(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                const ZEOMathPoint& a, const ZEOMathPoint& b,
                                                                const ZEOMathPoint& c);

// Creates a solid sphere, with two halves between two poles.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDTopCreateSolidSphere(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              const ZEOMathPoint& centre, double radius);
