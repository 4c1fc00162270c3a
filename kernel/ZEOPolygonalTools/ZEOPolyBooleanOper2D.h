#pragma once

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonOverlayOptions2D.h"

class ZEOPolyExactArithmetic;

// These two classes only pass on the tolerance.
class ZEO_KERNEL_API ZEOPolyIntersectionPoint2D {
 public:
  explicit ZEOPolyIntersectionPoint2D(double tolerance) : _tolerance(tolerance) {}
  double GetTolerance() const { return _tolerance; }

 private:
  double _tolerance;
};
class ZEO_KERNEL_API ZEOPolyBarDefaultIntersector2D {
 public:
  ZEOPolyBarDefaultIntersector2D(const ZEOPolyExactArithmetic&, const ZEOPolyIntersectionPoint2D& point)
      : _tolerance(point.GetTolerance()) {}
  double GetTolerance() const { return _tolerance; }

 private:
  double _tolerance;
};

// Overlays a polygon with itself.
class ZEO_KERNEL_API ZEOPolyBooleanOper2D {
 public:
  explicit ZEOPolyBooleanOper2D(const ZEOPolyPolygonOverlayOptions2D& options) : _options(options) {}
  ZEOPolyBooleanOper2D(const ZEOPolyExactArithmetic&, void* /*spatialPartition*/,
                       ZEOPolyBarDefaultIntersector2D& intersector) {
    _options.SetOverlayingTolerance(intersector.GetTolerance());
  }

  // The only operand is 0. The observer is called during runs, in addition to those of the polygon.
  HRESULT Set(ZEOPolyPolygon2D& polygon, int operand, ZEOPolyPolygonObserver2D* observer = nullptr);
  HRESULT AddVertex(int operand, const ZEOMathPoint2D& position, ZEOPolyVertex2D*& vertex);
  HRESULT AddBar(int operand, ZEOPolyVertex2D* start, ZEOPolyVertex2D* end, ZEOPolyBar2D*& bar, int flag);

  // `orientation` receives 1 if the polygon encloses more area counter-clockwise than clockwise, otherwise -1.
  HRESULT Preprocess(int& orientation, int& unused);
  HRESULT SetOrientation(int operand, int orientation);

  // Operation 0 keeps everything and creates all faces, including the unbounded one. Operation 3 keeps the outline of
  // the area that is enclosed in the set orientation, and its faces; their loops have that orientation, and so has the
  // polygon's mark. Both may be run again on their results.
  HRESULT Run(int operation, ZEOPolyPolygonObserver2D* observer = nullptr);

 private:
  HRESULT KeepOutline();

  ZEOPolyPolygonOverlayOptions2D _options;
  ZEOPolyPolygon2D* _polygon = nullptr;
  ZEOPolyPolygonObserver2D* _observer = nullptr;
  int _orientation = 1;
};
