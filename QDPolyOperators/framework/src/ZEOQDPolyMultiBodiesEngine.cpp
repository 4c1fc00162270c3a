/*
 * Hands the factory and the configuration to the base engine and initialises the list of input
 * bodies from the caller's.
 */
#include "framework/ZEOQDPolyMultiBodiesEngine.h"

ZEOQDPolyMultiBodiesEngine::ZEOQDPolyMultiBodiesEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                                                       ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBasicEngine(factory, configuration), _InputBodies(bodies) {}

ZEOQDPolyMultiBodiesEngine::~ZEOQDPolyMultiBodiesEngine() = default;
