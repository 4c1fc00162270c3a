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

  // Points that are this near to the plane lie in it, and points that are this near to each other are merged.
  void SetTolerance(double tolerance) { _tolerance = tolerance; }

  // Adds the section to an empty polygon, in the coordinates of the plane. Seen from the tip of the plane's normal, a
  // bar has on its left the side from which the triangles look away, which is the matter of a solid. With weight -1 it
  // has that on its right. With weight 0 neither side is known: faces coincide there, or a ridge or a free border of
  // the body only touches the plane. Faces in the plane contribute their edges. The attribute of each vertex and bar is
  // the lowest cell there, as ZEOPolyCell*. Returns 1 if there is no section.
  [[nodiscard]] HRESULT Run(const ZEOMathPlane& plane, ZEOPolyPolygon2D& polygon);
  // Returns whether the plane contains more of the body than these lines: triangles, or points in which the body only
  // touches it.
  bool HasMoreThanLines() const { return _hasMoreThanLines; }

 private:
  const ZEOPolyBody& _body;
  double _tolerance = 0.0;
  bool _hasMoreThanLines = false;
};
