#pragma once

#include <span>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOProgressCallbackAdapter;
class ZEOSoftwareConfiguration;
class ZEOTolerance;

// Checks whether a polyhedral body can become a valid body. Returns 0 if it can, 1 if it can't, a negative value if the
// check itself failed.
//
// The findings are stored in the diagnoses among the body's attributes. If the body is ready, these are only warnings:
// needles, and cells that touch. Cells that pass through each other by less than the resolution only touch. A ready
// body is certified, and isn't checked again until it changes. With `force`, it is checked in any case, also for cells
// that touch within a connected part. That takes several times as long, and never changes the result.
ZEO_KERNEL_API HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                                             ZEOSoftwareConfiguration* configuration,
                                             ZEOProgressCallbackAdapter* callback);
// Checks a body whose triangles are known not to pass through each other, unless one of them has a corner at one of the
// `doubtfulPlaces`. Looking everywhere would take most of the time.
ZEO_KERNEL_API HRESULT ZEOPolyIsZEOBodyReady(ZEOPolyBody& body, const ZEOTolerance& tolerance,
                                             std::span<const ZEOMathPoint> doubtfulPlaces,
                                             ZEOSoftwareConfiguration* configuration);
