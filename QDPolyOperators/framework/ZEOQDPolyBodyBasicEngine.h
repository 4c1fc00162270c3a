/*
 * Adds one input body to the basic engine, held by reference, so the body must exist for as long
 * as it's used.
 */
#pragma once

#include "framework/ZEOQDPolyBasicEngine.h"

class ZEOBody;

// An engine that works on one body.
class ZEO_OPERATORS_API ZEOQDPolyBodyBasicEngine : public ZEOQDPolyBasicEngine {
 public:
  ~ZEOQDPolyBodyBasicEngine() override;
  ZEOBody& GetInputBody() const { return _InputBody; }

 protected:
  ZEOQDPolyBodyBasicEngine(ZEOGeoPolyFactory& factory, ZEOBody& body, ZEOSoftwareConfiguration* configuration);

 private:
  ZEOBody& _InputBody;
};
