#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;

// Holds the factories of an operator that doesn't work in the factory of its inputs. In a replay, the loader creates
// its factory, which must be closed with the operator.
class ZEO_OPERATORS_API ZEOQDPolyCrossFactory {
 public:
  ZEOQDPolyCrossFactory();
  ZEOQDPolyCrossFactory(const ZEOQDPolyCrossFactory&) = delete;
  ZEOQDPolyCrossFactory& operator=(const ZEOQDPolyCrossFactory&) = delete;
  ~ZEOQDPolyCrossFactory();

  // Creates a factory with the tolerance of another one.
  static ZEOGeoFactory* CreateLike(const ZEOGeoFactory& original);

  // Set the factory of the inputs, which is kept alive, and the one that is closed in the end.
  void SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory);
  void SetFactoryToClose(ZEOGeoFactory* factory);

 private:
  ZEORef<ZEOGeoFactory> _OriginalBeforeCrossFactory;
  ZEORef<ZEOGeoFactory> _FactoryToClose;
};
