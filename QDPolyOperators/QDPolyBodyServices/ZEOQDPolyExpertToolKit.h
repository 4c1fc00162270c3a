#pragma once

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

// Adds the services that run polyhedral algorithms. Every implementation object and every engine holds one.
class ZEO_OPERATORS_API ZEOQDPolyExpertToolKit : public ZEOQDPolyAdvancedToolKit {
 public:
  ZEOQDPolyExpertToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyExpertToolKit() override;
};
