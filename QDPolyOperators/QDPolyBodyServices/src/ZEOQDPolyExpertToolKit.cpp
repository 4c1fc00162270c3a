#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"

ZEOQDPolyExpertToolKit::ZEOQDPolyExpertToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyAdvancedToolKit(factory, configuration) {}

ZEOQDPolyExpertToolKit::~ZEOQDPolyExpertToolKit() = default;
