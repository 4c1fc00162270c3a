#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOError;
class ZEOQDPolyAdvancedToolKit;
class ZEOTolerance;

// Volumes that are made of valid shells can still overlap each other.

// Returns whether two of the shells are so close that they may overlap.
ZEO_OPERATORS_API bool ZEOQDPolyMayShellsOverlap(const ZEOBody& solid, const ZEOTolerance& tolerance);
// Returns whether shells overlap.
ZEO_OPERATORS_API bool ZEOQDPolyDoShellsOverlap(ZEOBody& solid, const ZEOTolerance& tolerance,
                                                const ZEOQDPolyAdvancedToolKit& toolKit);
// Creates the error of an operation that fails because shells or volumes of these bodies overlap. `operation` is the id
// of the message with its name.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyMakeOverlapError(const char* operation, const ZEOListPtrZEOBody& bodies);
