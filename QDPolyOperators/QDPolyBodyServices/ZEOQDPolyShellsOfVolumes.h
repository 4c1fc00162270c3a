#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBody;
class ZEOError;
class ZEOQDPolyAdvancedToolKit;
class ZEOTolerance;

// Volumes that were made of shells, each of which is sound, need not be sound together.

// Whether two of the shells come so near to each other that they may overlap.
ZEO_OPERATORS_API bool ZEOQDPolyMayShellsOverlap(const ZEOBody& solid, const ZEOTolerance& tolerance);
// Whether they do.
ZEO_OPERATORS_API bool ZEOQDPolyDoShellsOverlap(ZEOBody& solid, const ZEOTolerance& tolerance,
                                                const ZEOQDPolyAdvancedToolKit& toolKit);
// The error of an operation, by the message with its name, that such shells or volumes of these bodies make fail.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyMakeOverlapError(const char* operation, const ZEOListPtrZEOBody& bodies);
