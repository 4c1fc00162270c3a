#pragma once

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"

// Adds services on polyhedral curves, wires and boxes.
class ZEO_OPERATORS_API ZEOQDPolyAdvancedToolKit : public ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyAdvancedToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyAdvancedToolKit() override;
};
