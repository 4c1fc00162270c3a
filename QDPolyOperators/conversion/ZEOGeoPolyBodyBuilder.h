#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOSystemDoors.h"

class ZEOIPolySurface;

// Turns polyhedral bodies and single meshes into objects of a factory. Whatever the factory can't use as it is gets
// copied, once in the lifetime of the builder, unless caching is turned off. The caller owns the created objects. Null
// is returned if nothing was created.
class ZEO_OPERATORS_API ZEOGeoPolyBodyBuilder : public ZEOPQDGeoPolyBodyBuilder {
 public:
  // Creates a skin of one face.
  virtual ZEOGeoPolyBody* CreateFromSurface(ZEOIPolySurface* surface, void* extra, unsigned char noCache) = 0;
};

// Returns null without a factory.
ZEO_OPERATORS_API ZEOGeoPolyBodyBuilder* ZEOCreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration);
