#pragma once

#include <vector>

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOEdge;
class ZEOFace;
class ZEOMathPlane;
class ZEOSurface;

// The nearest place on a bounded exact edge.
ZEOMathPoint ZEOExactFootOnEdge(const ZEOEdge& edge, const ZEOMathPoint& point);

// The part of its surface that an exact face covers: a rectangle, or any region of a plane.
class ZEOExactRegion {
 public:
  explicit ZEOExactRegion(const ZEOFace& face);

  // The foot of the perpendicular; no when it lies outside the face.
  bool FindFoot(const ZEOMathPoint& point, ZEOMathPoint& foot) const;
  // For points on the surface.
  bool Holds(const ZEOMathPoint& point) const;
  bool IsNear(const ZEOMathPoint& point, double tolerance) const;

  // The foot on the whole surface; answers the surface's normal there.
  ZEOMathDirection FindSurfacePoint(const ZEOMathPoint& point, ZEOMathPoint& foot) const;

 private:
  // A piece of the border that rises or falls in v all the way: straight, or an arc on one side of its centre.
  struct Piece {
    ZEOMathPoint2D from, to;
    ZEOMathPoint2D centre;
    double radius;  // 0 when straight.
    bool isRightOfCentre;

    double GetU(double v) const;
  };
  void AddEdge(const ZEOEdge& edge, const ZEOMathPlane& plane);
  void AddLine(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPlane& plane);

  const ZEOFace& _Face;
  const ZEOSurface& _Surface;
  ZEOSurLimits _Limits;
  std::vector<Piece> _Border;  // Of a planar face.
};
