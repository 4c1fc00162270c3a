#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// Registers an observer, which may be null, at a polygon for the duration of a run.
class ObserverScope {
 public:
  ObserverScope(ZEOPolyPolygon2D& polygon, ZEOPolyPolygonObserver2D* observer)
      : _polygon(polygon), _observer(observer) {
    if (_observer) _polygon.RegisterObserver(_observer);
  }
  ~ObserverScope() {
    if (_observer) _polygon.UnregisterObserver(_observer);
  }
  ObserverScope(const ObserverScope&) = delete;
  ObserverScope& operator=(const ObserverScope&) = delete;

 private:
  ZEOPolyPolygon2D& _polygon;
  ZEOPolyPolygonObserver2D* _observer;
};

}  // namespace Planar
