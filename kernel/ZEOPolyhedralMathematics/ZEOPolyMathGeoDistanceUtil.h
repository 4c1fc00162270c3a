#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// SQUARED distances between points, segments, triangles and planes. Segments and triangles may be degenerate.
// Epsilon is a length: a foot point nearer than it to an end of its segment IS that end, bit for bit.
class ZEO_KERNEL_API ZEOPolyMathGeoDistanceUtil {
 public:
  static double SqDistanceMin_PointSegment(const ZEOMathPoint& p, const ZEOMathPoint& s0, const ZEOMathPoint& s1,
                                           double epsilon, ZEOMathPoint* nearest = nullptr);

  // The infinite line through l0 and l1; l0 alone when they are not farther apart than epsilon.
  static double SqDistanceMin_PointLine(const ZEOMathPoint& p, const ZEOMathPoint& l0, const ZEOMathPoint& l1,
                                        double epsilon);

  // The plane normal * x = constant, with a normal of any length. Without normal the point counts as lying on it.
  static double SqDistanceMin_PointPlane(const ZEOMathPoint& p, const ZEOMathVector& normal, double constant,
                                         ZEOMathPoint* projection = nullptr);

  // The nearest place is the sum of weights[k] * corners[k]; weights are exactly 0 where it lies on a bar or corner.
  static double SqDistanceMin_PointTriangle(const ZEOMathPoint& p, const ZEOMathPoint corners[3], double weights[3]);

  static double SqDistanceMin_SegmentSegment(const ZEOMathPoint& a0, const ZEOMathPoint& a1, const ZEOMathPoint& b0,
                                             const ZEOMathPoint& b1, double epsilon, ZEOMathPoint* onA = nullptr,
                                             ZEOMathPoint* onB = nullptr);

  // 0 when they cross. Without foot points to hand out, the epsilons change nothing.
  static double SqDistanceMin_SegmentTriangle(const ZEOMathPoint& s0, const ZEOMathPoint& s1, const ZEOMathPoint& t0,
                                              const ZEOMathPoint& t1, const ZEOMathPoint& t2, double epsilon1,
                                              double epsilon2);

  // 0 and a common place when they cross.
  static double SqDistanceMin_TriangleTriangle(const ZEOMathPoint a[3], const ZEOMathPoint b[3],
                                               ZEOMathPoint* onA = nullptr, ZEOMathPoint* onB = nullptr);
};
