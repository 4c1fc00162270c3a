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

// Offsets the outlines of a polygon: moves them sideways into a new polygon, and then unites or removes parts where
// they overlap.
class ZEO_KERNEL_API ZEOPolyOffsetOper2D {
 public:
  ZEOPolyOffsetOper2D(ZEOPolyPolygon2D& polygon, const ZEOTolerance& tolerance, ZEOSoftwareConfiguration*)
      : _polygon(polygon), _tolerance(tolerance) {}

  HRESULT RegisterObserver(ZEOPolyOffsetObserver2D* observer);
  HRESULT UnregisterObserver(ZEOPolyOffsetObserver2D* observer);

  // A positive distance moves each bar away from the face: to the right in a polygon of mark 1, otherwise to the left.
  // A loop that runs along an open wire and back gives the outline around the wire; with a negative distance, this is a
  // hole in the face that contains the wire. The new polygon belongs to the caller, also after a failure. Its loops
  // have the orientation of their sources, and it has the same mark.
  HRESULT Run(double distance, ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset);

 private:
  HRESULT Move(std::vector<std::vector<Planar::Stretch>>& outlines, const Planar::OffsetStep& step,
               ZEOPolyOffsetRule2D& rule, ZEOPolyPolygon2D*& offset) const;

  ZEOPolyPolygon2D& _polygon;
  ZEOTolerance _tolerance;
  std::vector<ZEOPolyOffsetObserver2D*> _observers;
};
