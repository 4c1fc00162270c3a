/*
 * Creates a factory with the tolerances of another one, and closes a registered factory on
 * destruction. CreateLike doesn't register what it creates: that takes a call of
 * SetFactoryToClose.
 */
#include "framework/ZEOQDPolyCrossFactory.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

ZEOQDPolyCrossFactory::ZEOQDPolyCrossFactory() = default;

ZEOQDPolyCrossFactory::~ZEOQDPolyCrossFactory() {
  // Runs before the members are destroyed, so the reference still holds the factory while it is
  // closed.
  if (_FactoryToClose) ZEOCloseKVXContainer(_FactoryToClose.Get());
}

ZEOGeoFactory* ZEOQDPolyCrossFactory::CreateLike(const ZEOGeoFactory& original) {
  const ZEOTolerance& tolerance = original.GetTolerance();
  ZEOGeoFactory* factory = ZEOCreateKVXContainer(tolerance.GetResolution());
  ZEOGeoFactoryProtected::GetFactoryProtectedInterface(factory)->SetTolerance(tolerance);
  return factory;
}

void ZEOQDPolyCrossFactory::SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory) {
  _OriginalBeforeCrossFactory = ZEORef<ZEOGeoFactory>::Share(factory);
}
void ZEOQDPolyCrossFactory::SetFactoryToClose(ZEOGeoFactory* factory) {
  _FactoryToClose = ZEORef<ZEOGeoFactory>::Share(factory);
}
