#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

// Converts bodies into polyhedral bodies that are objects of a factory. Exact bodies are tessellated. Each body is
// converted once in the lifetime of the converter, unless caching is turned off. The caller owns the created objects.
// Null is returned if nothing was created.
class ZEO_OPERATORS_API ZEOConvertBodyToGeoPolyBody : public ZEOPQDConvertBodyToGeoPolyBody {
 public:
  // As in ZEOQDPolyBodyAdapter, but 1 by default.
  virtual void SetMeshOrientationVsSurfacicShell(short orientation) = 0;
};

// Returns null without a factory.
ZEO_OPERATORS_API ZEOConvertBodyToGeoPolyBody* ZEOCreateConvertBodyToGeoPolyBody(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration);
