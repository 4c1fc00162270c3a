#pragma once

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

// Determines how two triangles intersect, and on which of their features.
//
// All decisions are exact signs, never distances. So two triangles that share a bar both report "on that bar" for the
// same crossing, and pieces of an intersection curve can be chained. The caller computes the coordinates. A triangle
// without area intersects nothing.
class ZEO_KERNEL_API ZEOPolyTriangleIntersector {
 public:
  explicit ZEOPolyTriangleIntersector(const ZEOPolyExactArithmetic& arithmetic) : _arithmetic(arithmetic) {}

  // Returns 0 if they are disjoint, 1 for one common point, 2 for a common segment, 3 if they are coplanar and overlap.
  int Run(const ZEOMathPoint first[3], const ZEOMathPoint second[3]);

  // The points are the common point, the ends of the segment, or the corners of the common area in any order.
  int GetNbPoints() const { return _nbPoints; }
  // Returns where a point (counted from 1) lies on triangle 1 or 2: 1 at a vertex, 2 on an edge, 3 in the interior.
  // `index` counts from 0; edge k joins vertices k and k + 1. Returns 0 for an invalid point or triangle.
  int GetFeature(int point, int triangle, int& index) const;

 private:
  struct Place {
    int feature, index;
    bool operator==(const Place&) const = default;
  };
  struct Point {
    Place on[2];
    bool operator==(const Point&) const = default;
  };
  static constexpr int MaxPoints = 6;

  template <class Sign>
  static Place Locate(Sign&& signAtEdge);
  void AddPoint(int triangle, const Place& on, const Place& onOther);
  void CrossBorder(int triangle, const ZEOMathPoint corners[3], const int sides[3], const ZEOMathPoint other[3]);
  int RunInPlane(const ZEOMathPoint first[3], const ZEOMathPoint second[3]);

  ZEOPolyExactArithmetic _arithmetic;
  int _nbPoints = 0;
  Point _points[MaxPoints];
};
