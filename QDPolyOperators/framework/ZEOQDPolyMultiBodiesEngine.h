/*
 * Adds several input bodies to the basic engine, kept in a private list that derived engines can
 * read through the const getter but can't replace.
 */
#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "framework/ZEOQDPolyBasicEngine.h"

// An engine that works on several bodies.
class ZEO_OPERATORS_API ZEOQDPolyMultiBodiesEngine : public ZEOQDPolyBasicEngine {
 public:
  ~ZEOQDPolyMultiBodiesEngine() override;
  const ZEOListPtrZEOBody& GetInputBodies() const { return _InputBodies; }

 protected:
  ZEOQDPolyMultiBodiesEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                             ZEOSoftwareConfiguration* configuration);

 private:
  ZEOListPtrZEOBody _InputBodies;
};
