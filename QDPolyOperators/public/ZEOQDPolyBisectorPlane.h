#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOSoftwareConfiguration;
class ZEOVertex;

// Computes the plane that bisects a wire at a vertex, which lies on it or near it, and contains `direction`. Also
// returns half the angle by which the wire turns there. Returns E_FAIL if the wire runs along `direction` there.
ZEO_OPERATORS_API HRESULT ZEOComputeBisectorPlaneFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                                ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                                ZEOMathPlane& plane, double& halfAngle);
// These return the bisecting plane as an infinite planar body, or null on failure. Both names call the same function.
ZEO_OPERATORS_API ZEOBody* ZEOCreateBisectorBodyFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                               ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                               double& halfAngle);
ZEO_OPERATORS_API ZEOBody* ZEOCreateBisectorBodyFromPolyhedralWire(ZEOSoftwareConfiguration* configuration,
                                                                   ZEOBody* wire, ZEOVertex* vertex,
                                                                   const ZEOMathDirection& direction,
                                                                   double& halfAngle);
