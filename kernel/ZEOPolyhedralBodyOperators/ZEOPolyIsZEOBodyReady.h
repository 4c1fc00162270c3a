#pragma once

#include <span>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOProgressCallbackAdapter;
class ZEOSoftwareConfiguration;
class ZEOTolerance;

// Can the polyhedral body become a valid body? 0 yes, 1 no, negative when the check itself failed.
//
// What it finds stands in the diagnoses among the body's attributes afterwards; after a yes these hold warnings alone:
// needles, and cells that touch. Cells that pass through each other by less than the resolution only touch.
// A ready body is certified and not checked again until it changes. A forced check does it anyway, and also looks for
// cells that touch within a connected part: that costs several times as much, and never changes the answer.
ZEO_KERNEL_API HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                                             ZEOSoftwareConfiguration* configuration,
                                             ZEOProgressCallbackAdapter* callback);
// The same for a body whose triangles are known not to pass through each other, unless one of them has a corner at one
// of these places. To look everywhere takes most of the time.
ZEO_KERNEL_API HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody& body, const ZEOTolerance& tolerance,
                                             std::span<const ZEOMathPoint> doubtfulPlaces,
                                             ZEOSoftwareConfiguration* configuration);
