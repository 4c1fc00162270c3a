#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOPolyBody;
class ZEOPolyBodyGeoCheckerObserver;
class ZEOTolerance;

// Tells its observers which triangles of a body pass through each other by more than the resolution.
class ZEO_KERNEL_API ZEOPolyBodyGeoChecker {
 public:
  ZEOPolyBodyGeoChecker();
  ~ZEOPolyBodyGeoChecker();

  void RegisterObserver(ZEOPolyBodyGeoCheckerObserver* observer);
  void UnregisterObserver(ZEOPolyBodyGeoCheckerObserver* observer);

  // 0 clean, 1 crossings were told. The only distance is -1: what comes near without crossing does not count.
  HRESULT FullCheck(ZEOPolyBody* body, double distance, const ZEOTolerance& tolerance);

 private:
  std::vector<ZEORef<ZEOPolyBodyGeoCheckerObserver>> _observers;
};
