#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPlane;
class ZEOPolyBody;
class ZEOPolyPolygon2D;

// Cuts the faces of a body with a plane.
class ZEO_KERNEL_API ZEOPolyBodyPlanarSectionOper {
 public:
  explicit ZEOPolyBodyPlanarSectionOper(const ZEOPolyBody& body) : _body(body) {}

  // What is this near the plane lies in it, and what is this near each other is one.
  void SetTolerance(double tolerance) { _tolerance = tolerance; }

  // Fills an empty polygon, in the coordinates of the plane. Seen from the tip of its normal, the bars keep on their
  // left what the triangles look away from: the matter of a solid; with weight -1 on their right, and with 0 nothing
  // tells: faces lie on each other there, or a ridge or the free border of a body only touches the plane. What lies in
  // the plane gives its edges. The attribute of each vertex and bar is the lowest cell there, as ZEOPolyCell*. 1 when
  // there is no section.
  [[nodiscard]] HRESULT Run(const ZEOMathPlane& plane, ZEOPolyPolygon2D& polygon);
  // Whether the plane holds more of the body than these lines: triangles, or points in which it only touches them.
  bool HasMoreThanLines() const { return _hasMoreThanLines; }

 private:
  const ZEOPolyBody& _body;
  double _tolerance = 0.0;
  bool _hasMoreThanLines = false;
};
