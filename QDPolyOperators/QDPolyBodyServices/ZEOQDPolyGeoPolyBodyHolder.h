#pragma once

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"

// A polyhedral body as an object of its factory. It goes with its holder until it is handed over.
class ZEOQDPolyGeoPolyBodyHolder {
 public:
  ZEOQDPolyGeoPolyBodyHolder() = default;
  ZEOQDPolyGeoPolyBodyHolder(const ZEOQDPolyGeoPolyBodyHolder&) = delete;
  ZEOQDPolyGeoPolyBodyHolder& operator=(const ZEOQDPolyGeoPolyBodyHolder&) = delete;
  ~ZEOQDPolyGeoPolyBodyHolder() { Set(nullptr); }

  void Set(ZEOGeoPolyBody* body) {
    if (_Body && _IsOwned) _Body->GetContainer()->Remove(_Body);
    _Body = body;
    _IsOwned = true;
  }
  ZEOGeoPolyBody* Get() const { return _Body; }
  // It can still be asked for.
  ZEOGeoPolyBody* HandOver() {
    _IsOwned = false;
    return _Body;
  }

 private:
  ZEOGeoPolyBody* _Body = nullptr;
  bool _IsOwned = false;
};
