#pragma once

#include <array>
#include <deque>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyTriangulateOper2D.h"
#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"

// Where a plane cuts surfaces, and what is between these lines. Used to find what closes openings.
class PlaneCut {
 public:
  using Triangle = std::array<ZEOMathPoint, 3>;
  // Beside the end of a surface, or beside a bend.
  struct Place {
    ZEOMathPoint point;
    bool isBesideSheet, isWide;
    int opening;
    bool isAtBend = false, isAtCorner = false;
  };
  // What is around some places.
  struct Region {
    std::vector<Triangle> triangles;
    std::vector<const Place*> places;
  };

  // What lies nearer than the resolution to the plane is in it.
  PlaneCut(const ZEOMathPlane& plane, double resolution) : _plane(plane), _resolution(resolution) {}

  void Add(const Triangle& surface);
  void AddBar(const ZEOMathPoint& from, const ZEOMathPoint& to);
  // Without regions that are open. Their triangles have the points that were added, also those beside the plane. Can be
  // called once.
  std::vector<Region> FillAround(const std::vector<Place>& places);

 private:
  ZEOPolyVertex2D* AddVertex(const ZEOMathPoint& point);
  std::vector<Triangle> Fill(ZEOPolyFace2D& face);

  const ZEOMathPlane _plane;
  const double _resolution;
  std::deque<ZEOMathPoint> _points;  // Vertices lead back to these.
  ZEOPolyPolygon2D _polygon;
  ZEOPolyTriangulateOper2D _triangulate{ZEOPolyExactArithmetic(2), nullptr};
};
