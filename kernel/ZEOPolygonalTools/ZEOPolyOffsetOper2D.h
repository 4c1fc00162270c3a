#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyOffsetObserver2D;
class ZEOPolyOffsetRule2D;
class ZEOPolyPolygon2D;
class ZEOSoftwareConfiguration;
namespace Planar {
struct OffsetStep;
struct Stretch;
}  // namespace Planar

// Moves the outlines of a polygon sideways into a new polygon, whose parts are then joined, cut or gone where they
// meet.
class ZEO_KERNEL_API ZEOPolyOffsetOper2D {
 public:
  ZEOPolyOffsetOper2D(ZEOPolyPolygon2D& polygon, const ZEOTolerance& tolerance, ZEOSoftwareConfiguration*)
      : _polygon(polygon), _tolerance(tolerance) {}

  HRESULT RegisterObserver(ZEOPolyOffsetObserver2D* observer);
  HRESULT UnregisterObserver(ZEOPolyOffsetObserver2D* observer);

  // A positive distance moves each bar away from the face: to the right in a polygon of mark 1, else to the left. A
  // loop that runs along an open wire and back gives the outline around it; with a negative distance this is a hole of
  // the face in which the wire lies. The new polygon is the caller's, also after a failure;
  // its loops run like their sources, and it has their mark.
  HRESULT Run(double distance, ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset);

 private:
  HRESULT Move(std::vector<std::vector<Planar::Stretch>>& outlines, const Planar::OffsetStep& step,
               ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset) const;

  ZEOPolyPolygon2D& _polygon;
  ZEOTolerance _tolerance;
  std::vector<ZEOPolyOffsetObserver2D*> _observers;
};
