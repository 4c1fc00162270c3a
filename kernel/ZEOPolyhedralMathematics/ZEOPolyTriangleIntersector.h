#pragma once

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

// Finds out how two triangles meet, and on which of their features.
//
// Everything is read from exact signs and nothing from distances. So two triangles that share a bar both say "on that
// bar" for the same crossing, and pieces of an intersection curve chain. Coordinates are the caller's work.
// A triangle without area meets nothing.
class ZEO_KERNEL_API ZEOPolyTriangleIntersector {
 public:
  explicit ZEOPolyTriangleIntersector(const ZEOPolyExactArithmetic& arithmetic) : _arithmetic(arithmetic) {}

  // 0 apart, 1 one common point, 2 a common segment, 3 in one plane and overlapping.
  int Run(const ZEOMathPoint first[3], const ZEOMathPoint second[3]);

  // The point, the ends of the segment, or the corners of the common area in any order.
  int GetNbPoints() const { return _nbPoints; }
  // Where point 1, 2 … lies on triangle 1 or 2: 1 vertex, 2 edge, 3 interior; the index counts from 0, edge k joins
  // vertices k and k + 1. 0 for other points.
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
