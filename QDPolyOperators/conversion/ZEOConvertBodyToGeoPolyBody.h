#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

// Puts the polyhedral images of bodies into a factory; exact bodies are tessellated. Each body is converted once for
// the converter's life unless caching is turned off. The objects made belong to the caller; null when nothing was made.
class ZEO_OPERATORS_API ZEOConvertBodyToGeoPolyBody : public ZEOPQDConvertBodyToGeoPolyBody {
 public:
  // As in ZEOQDPolyBodyAdapter, but 1 unless set.
  virtual void SetMeshOrientationVsSurfacicShell(short orientation) = 0;
};

// Null without factory.
ZEO_OPERATORS_API ZEOConvertBodyToGeoPolyBody* ZEOCreateConvertBodyToGeoPolyBody(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration);
