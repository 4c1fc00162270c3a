#pragma once

#include <vector>

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOEdge;
class ZEOFace;
class ZEOMathPlane;
class ZEOSurface;

// Returns the point of a bounded exact edge that is nearest to the given one.
ZEOMathPoint ZEOExactFootOnEdge(const ZEOEdge& edge, const ZEOMathPoint& point);

// The part of its surface that an exact face covers: a rectangle, or any region of a plane.
class ZEOExactRegion {
 public:
  explicit ZEOExactRegion(const ZEOFace& face);

  // Finds the projection of the point to the surface. Returns false if it lies outside the face.
  bool FindFoot(const ZEOMathPoint& point, ZEOMathPoint& foot) const;
  // For points on the surface.
  bool Holds(const ZEOMathPoint& point) const;
  bool IsNear(const ZEOMathPoint& point, double tolerance) const;

  // Finds the projection to the whole surface. Returns the surface's normal there.
  ZEOMathDirection FindSurfacePoint(const ZEOMathPoint& point, ZEOMathPoint& foot) const;

 private:
  // A piece of the border on which v only rises or only falls: a line, or an arc on one side of its centre.
  struct Piece {
    ZEOMathPoint2D from, to;
    ZEOMathPoint2D centre;
    double radius;  // 0 if straight
    bool isRightOfCentre;

    double GetU(double v) const;
  };
  void AddEdge(const ZEOEdge& edge, const ZEOMathPlane& plane);
  void AddLine(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPlane& plane);

  const ZEOFace& _Face;
  const ZEOSurface& _Surface;
  ZEOSurLimits _Limits;
  std::vector<Piece> _Border;  // of a planar face
};
