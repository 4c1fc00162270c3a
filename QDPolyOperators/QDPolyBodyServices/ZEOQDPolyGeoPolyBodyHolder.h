#pragma once

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"

// Holds a polyhedral body that is an object of its factory, and removes it unless it is handed over.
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
  // The caller owns the body from now on. `Get` still returns it.
  ZEOGeoPolyBody* HandOver() {
    _IsOwned = false;
    return _Body;
  }

 private:
  ZEOGeoPolyBody* _Body = nullptr;
  bool _IsOwned = false;
};
