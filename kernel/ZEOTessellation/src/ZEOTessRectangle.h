#pragma once

#include <array>
#include <optional>
#include <vector>

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

class ZEOTolerance;
struct ZEOTessPatch;

// A face that is a rectangle in the (u, v) of a cylinder, cone or sphere. It is meshed as a grid of inner points that
// is sewn to the polylines of its four sides, whatever points these have.
class ZEOTessRectangle {
 public:
  // Nothing for any other face, and for one that goes all round its axis.
  static std::optional<ZEOTessRectangle> Of(const ZEOFace& face);

  // What chords along u and v must keep, those of the edges too, for the triangles to keep the parameters.
  ZEOKVXTessellateParam GetChordParameters(const ZEOKVXTessellateParam& parameters) const;

  // No when the lines of the patch are not the sides of the rectangle.
  bool Fill(const ZEOKVXTessellateParam& parameters, ZEOTessPatch& patch) const;

 private:
  // Points of the patch at the same v, by rising u; or at the same u, by rising v. A pole is a row of one point.
  struct Spot {
    double param;
    int point;
  };
  using Row = std::vector<Spot>;
  enum Side { LowU, HighU, LowV, HighV };
  using Sides = std::array<Row, 4>;

  ZEOTessRectangle(const ZEOSurface& surface, const ZEOSurLimits& limits);

  bool AddToSide(const std::vector<int>& line, Sides& sides, ZEOTessPatch& patch) const;
  bool CloseSides(Sides& sides) const;
  void SewGrid(const Sides& sides, int nbColumns, int nbRows, ZEOTessPatch& patch) const;
  void Sew(const Row& right, const Row& left, ZEOTessPatch& patch) const;

  ZEOSurParam GetFoot(const ZEOMathPoint& point) const;
  ZEOSurParam MoveOntoSide(const ZEOSurParam& param, int side) const;
  ZEOMathPoint GetPoint(const ZEOSurParam& param) const;
  ZEOMathDirection GetNormal(const ZEOSurParam& param) const;
  double GetDistanceFromAxis(double v) const;

  const ZEOSurface& _Surface;
  const ZEOSphere* _Sphere;  // Null on the others, where v is a length.
  const ZEOSurLimits _Limits;
  const ZEOTolerance& _Tolerance;
  ZEOMathAxis _Axis;
  bool _IsRightHanded;  // The normal looks at (u, v) as at (x, y).
};
