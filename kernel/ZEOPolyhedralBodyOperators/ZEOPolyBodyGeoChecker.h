#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOPolyBody;
class ZEOPolyBodyGeoCheckerObserver;
class ZEOTolerance;

// Reports to its observers which triangles of a body pass through each other by more than the resolution.
class ZEO_KERNEL_API ZEOPolyBodyGeoChecker {
 public:
  ZEOPolyBodyGeoChecker();
  ~ZEOPolyBodyGeoChecker();

  void RegisterObserver(ZEOPolyBodyGeoCheckerObserver* observer);
  void UnregisterObserver(ZEOPolyBodyGeoCheckerObserver* observer);

  // Returns 0 if the body is clean, 1 if crossings were reported. The only valid distance is -1: triangles that come
  // near without crossing don't count.
  HRESULT FullCheck(ZEOPolyBody* body, double distance, const ZEOTolerance& tolerance);

 private:
  std::vector<ZEORef<ZEOPolyBodyGeoCheckerObserver>> _observers;
};
