#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOSurface;
struct ZEOSurLimits;

// Bodies made from numbers. A run makes one exact body and reports each face as created from nothing. A missing factory
// gives no operator.

// A rectangle on a plane, as one shell with one face that turns counter-clockwise about the plane's normal. The limits
// are in the plane's (u, v), in either order. The face rests on the given plane. Null for any other surface; a side
// below the resolution: `Run` answers 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateSkin(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOSurface* surface,
                                                    const ZEOSurLimits& limits);
inline ZEOIPQDTopOperator* ZEOPQDCreateTopSkin(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOSurface* surface,
                                               const ZEOSurLimits& limits) {
  return ZEOPQDCreateSkin(factory, topData, surface, limits);
}

// A solid with six faces from a corner and its three neighbours, in any order. An edge below the resolution or a flat
// corner: `Run` answers 1.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDCreateSolidCuboid(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                           const ZEOMathPoint& p0, const ZEOMathPoint& p1,
                                                           const ZEOMathPoint& p2, const ZEOMathPoint& p3);
inline ZEOIPQDTopOperator* ZEOPQDTopCreateSolidCuboid(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                      const ZEOMathPoint& p0, const ZEOMathPoint& p1,
                                                      const ZEOMathPoint& p2, const ZEOMathPoint& p3) {
  return ZEOPQDCreateSolidCuboid(factory, topData, p0, p1, p2, p3);
}

// A solid cylinder with its axis from a to b; c lies on the circle about a. Two halves and two caps.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDTopCreateSolidCylinder(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                const ZEOMathPoint& a, const ZEOMathPoint& b,
                                                                const ZEOMathPoint& c);

// A solid sphere of two halves between two poles.
ZEO_KERNEL_API ZEOIPQDTopOperator* ZEOPQDTopCreateSolidSphere(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              const ZEOMathPoint& centre, double radius);
