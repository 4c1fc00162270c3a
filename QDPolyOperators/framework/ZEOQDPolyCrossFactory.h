#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;

// The factories of an operator that works in another one than its inputs: in a replay the loader makes that one, and it
// must go with the operator.
class ZEO_OPERATORS_API ZEOQDPolyCrossFactory {
 public:
  ZEOQDPolyCrossFactory();
  ZEOQDPolyCrossFactory(const ZEOQDPolyCrossFactory&) = delete;
  ZEOQDPolyCrossFactory& operator=(const ZEOQDPolyCrossFactory&) = delete;
  ~ZEOQDPolyCrossFactory();

  // A new factory with the tolerance of another one.
  static ZEOGeoFactory* CreateLike(const ZEOGeoFactory& original);

  // That of the inputs, which stays alive, and the one that is closed in the end.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);

 private:
  ZEORef<ZEOGeoFactory> _OriginalBeforeCrossFactory;
  ZEORef<ZEOGeoFactory> _FactoryToClose;
};
