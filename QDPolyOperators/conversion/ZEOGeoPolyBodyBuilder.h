#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

class ZEOIPolySurface;

// Puts polyhedral bodies and single meshes into a factory. What the factory cannot take as it is gets copied, once for
// the builder's life unless caching is turned off. The objects made belong to the caller; null when nothing was made.
class ZEO_OPERATORS_API ZEOGeoPolyBodyBuilder : public ZEOPQDGeoPolyBodyBuilder {
 public:
  // A skin of one face.
  virtual ZEOGeoPolyBody* CreateFromSurface(ZEOIPolySurface* surface, void* extra, unsigned char noCache) = 0;
};

// Null without factory.
ZEO_OPERATORS_API ZEOGeoPolyBodyBuilder* ZEOCreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration);
