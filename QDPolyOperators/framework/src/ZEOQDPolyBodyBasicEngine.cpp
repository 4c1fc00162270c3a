/*
 * Adds the input body to the basic engine, which gets the factory and the configuration unchanged.
 */
#include "framework/ZEOQDPolyBodyBasicEngine.h"

ZEOQDPolyBodyBasicEngine::ZEOQDPolyBodyBasicEngine(ZEOGeoPolyFactory& factory, ZEOBody& body,
                                                   ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBasicEngine(factory, configuration), _InputBody(body) {}

ZEOQDPolyBodyBasicEngine::~ZEOQDPolyBodyBasicEngine() = default;
