#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

ZEOQDPolyAdvancedToolKit::ZEOQDPolyAdvancedToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBasicToolKit(factory, configuration) {}

ZEOQDPolyAdvancedToolKit::~ZEOQDPolyAdvancedToolKit() = default;
