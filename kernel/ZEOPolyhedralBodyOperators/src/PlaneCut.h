#pragma once

#include <array>
#include <deque>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

// Cuts surfaces with a plane, and fills the areas between the resulting lines. Used to find what closes openings.
class PlaneCut {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;
  // A point beside the end of a surface, or beside a bend.
  struct Place {
    ZEOMathPoint point;
    bool isBesideSheet, isWide;
    int opening;
    bool isAtBend = false, isAtCorner = false;
  };
  // An area between the lines, with the given points in it.
  struct Region {
    std::vector<Triangle> triangles;
    std::vector<const Place*> places;
  };

  // Points nearer to the plane than the resolution lie in it.
  PlaneCut(const ZEOMathPlane& plane, double resolution) : _plane(plane), _resolution(resolution) {}

  void Add(const Triangle& surface);
  void AddBar(const ZEOMathPoint& from, const ZEOMathPoint& to);
  // Returns the areas that contain at least one of the points, except for open ones. Their triangles use the points
  // that were added, even if these lie slightly beside the plane. Can only be called once.
  std::vector<Region> FillAround(const std::vector<Place>& places);

 private:
  ZEOPolyVertex2D* AddVertex(const ZEOMathPoint& point);
  std::vector<Triangle> Fill(ZEOPolyFace2D& face);

  const ZEOMathPlane _plane;
  const double _resolution;
  std::deque<ZEOMathPoint> _points;  // the vertices' attributes point to these
  ZEOPolyPolygon2D _polygon;
  ZEOPolyTriangulateOper2D _triangulate{ZEOPolyExactArithmetic(2), nullptr};
};
