#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

class ZEOGeoFactory;
class ZEOGeoPolyFactory;
class ZEOTolerance;

// Builds bodies and cells and answers questions on topology. Cheap to make: on the stack, or as a member of whoever
// needs it for long. What it creates belongs to the factory.
class ZEO_OPERATORS_API ZEOQDPolyBasicToolKit {
 public:
  ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyBasicToolKit(const ZEOQDPolyBasicToolKit&) = delete;
  ZEOQDPolyBasicToolKit& operator=(const ZEOQDPolyBasicToolKit&) = delete;
  virtual ~ZEOQDPolyBasicToolKit();

  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration);

 protected:
  ZEOGeoPolyFactory& _GeoPolyFactory;
  ZEOGeoFactory* _GeoFactory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;  // may be null
  mutable ZEOTopMathEvalToolKit _EvalToolKit;

  // Thresholds of the factory, the same for all services.
  const ZEOTolerance* _Tolerance;
  double _Resolution;
  double _SquareResolution;
  double _EpsgForLengthTest;
  double _LargeEpsgForLengthTest;
};
