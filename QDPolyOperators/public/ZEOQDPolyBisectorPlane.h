#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOSoftwareConfiguration;
class ZEOVertex;

// The plane that bisects a wire at a vertex on it, or near it, and contains the direction; with half the angle by which
// the wire turns there. E_FAIL where the wire has no way across the direction.
ZEO_OPERATORS_API HRESULT ZEOComputeBisectorPlaneFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                                ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                                ZEOMathPlane& plane, double& halfAngle);
// The same as an infinite planar body; null on failure. Both names are one function.
ZEO_OPERATORS_API ZEOBody* ZEOCreateBisectorBodyFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                               ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                               double& halfAngle);
ZEO_OPERATORS_API ZEOBody* ZEOCreateBisectorBodyFromPolyhedralWire(ZEOSoftwareConfiguration* configuration,
                                                                   ZEOBody* wire, ZEOVertex* vertex,
                                                                   const ZEOMathDirection& direction,
                                                                   double& halfAngle);
