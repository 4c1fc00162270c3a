#pragma once

#include <array>
#include <optional>
#include <vector>

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

class ZEOTolerance;
struct ZEOTessPatch;

// A face that is a rectangle in the (u, v) of a cylinder, cone or sphere. It is meshed as a grid of inner points, which
// is connected with the polylines of its four sides, whatever points these have.
class ZEOTessRectangle {
 public:
  // Returns nothing for any other face, and for one that extends all around its axis.
  static std::optional<ZEOTessRectangle> Of(const ZEOFace& face);

  // Returns the parameters for chords along u and v, including those of edges, that make the triangles satisfy
  // `parameters`.
  ZEOKVXTessellateParam GetChordParameters(const ZEOKVXTessellateParam& parameters) const;

  // Returns false if the lines of the patch aren't the sides of the rectangle.
  bool Fill(const ZEOKVXTessellateParam& parameters, ZEOTessPatch& patch) const;

 private:
  // Points of the patch at the same v, by ascending u; or at the same u, by ascending v. A pole is a row of one point.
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
  const ZEOSphere* _Sphere;  // null on other surfaces, where v is a length
  const ZEOSurLimits _Limits;
  const ZEOTolerance& _Tolerance;
  ZEOMathAxis _Axis;
  bool _IsRightHanded;  // whether (u, v) is counter-clockwise seen from the tip of the normal
};
