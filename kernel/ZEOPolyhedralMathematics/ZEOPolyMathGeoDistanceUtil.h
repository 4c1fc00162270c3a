#pragma once

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// SQUARED distances between points, segments, triangles and planes. Segments and triangles may be degenerate. Epsilon
// is a length: a foot point closer than this to an end of its segment becomes exactly that end.
class ZEO_KERNEL_API ZEOPolyMathGeoDistanceUtil {
 public:
  static double SqDistanceMin_PointSegment(const ZEOMathPoint& p, const ZEOMathPoint& s0, const ZEOMathPoint& s1,
                                           double epsilon, ZEOMathPoint* nearest = nullptr);

  // Uses the infinite line through l0 and l1, or the point l0 if their distance doesn't exceed epsilon.
  static double SqDistanceMin_PointLine(const ZEOMathPoint& p, const ZEOMathPoint& l0, const ZEOMathPoint& l1,
                                        double epsilon);

  // Uses the plane normal * x = constant, with a normal of any length. If the normal is null, the distance is 0.
  static double SqDistanceMin_PointPlane(const ZEOMathPoint& p, const ZEOMathVector& normal, double constant,
                                         ZEOMathPoint* projection = nullptr);

  // The nearest position is the sum of weights[k] * corners[k]. Weights are exactly 0 where it lies on a bar or corner.
  static double SqDistanceMin_PointTriangle(const ZEOMathPoint& p, const ZEOMathPoint corners[3], double weights[3]);

  // For hot loops: the triangle a, a + ab, a + ac must not be a needle (Ericson, Real-Time Collision Detection).
  static double SqDistanceMin_PointTriangle(const ZEOMathPoint& p, const ZEOMathPoint& a, const ZEOMathVector& ab,
                                            const ZEOMathVector& ac);
  // Returns the vector to p from the nearest position on such a triangle.
  static ZEOMathVector GetWayFromTriangle(const ZEOMathPoint& p, const ZEOMathPoint& a, const ZEOMathVector& ab,
                                          const ZEOMathVector& ac);

  static double SqDistanceMin_SegmentSegment(const ZEOMathPoint& a0, const ZEOMathPoint& a1, const ZEOMathPoint& b0,
                                             const ZEOMathPoint& b1, double epsilon, ZEOMathPoint* onA = nullptr,
                                             ZEOMathPoint* onB = nullptr);

  // Returns 0 if they cross. The epsilons have no effect, as no foot points are returned.
  static double SqDistanceMin_SegmentTriangle(const ZEOMathPoint& s0, const ZEOMathPoint& s1, const ZEOMathPoint& t0,
                                              const ZEOMathPoint& t1, const ZEOMathPoint& t2, double epsilon1,
                                              double epsilon2);

  // Returns 0 and a common position if they cross.
  static double SqDistanceMin_TriangleTriangle(const ZEOMathPoint a[3], const ZEOMathPoint b[3],
                                               ZEOMathPoint* onA = nullptr, ZEOMathPoint* onB = nullptr);
};

inline double ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(const ZEOMathPoint& p, const ZEOMathPoint& a,
                                                                      const ZEOMathVector& ab,
                                                                      const ZEOMathVector& ac) {
  return GetWayFromTriangle(p, a, ab, ac).SquareNorm();
}

inline ZEOMathVector ZEOPolyMathGeoDistanceUtil::GetWayFromTriangle(const ZEOMathPoint& p, const ZEOMathPoint& a,
                                                                    const ZEOMathVector& ab, const ZEOMathVector& ac) {
  const ZEOMathVector ap = p - a;
  const double d1 = ab * ap, d2 = ac * ap;
  if (d1 <= 0 && d2 <= 0) return ap;
  const ZEOMathVector bp = ap - ab;
  const double d3 = ab * bp, d4 = ac * bp;
  if (d3 >= 0 && d4 <= d3) return bp;
  const double vc = d1 * d4 - d3 * d2;
  if (vc <= 0 && d1 >= 0 && d3 <= 0) return ap - d1 / (d1 - d3) * ab;
  const ZEOMathVector cp = ap - ac;
  const double d5 = ab * cp, d6 = ac * cp;
  if (d6 >= 0 && d5 <= d6) return cp;
  const double vb = d5 * d2 - d1 * d6;
  if (vb <= 0 && d2 >= 0 && d6 <= 0) return ap - d2 / (d2 - d6) * ac;
  const double va = d3 * d6 - d5 * d4;
  if (va <= 0 && d4 >= d3 && d5 >= d6) return bp - (d4 - d3) / ((d4 - d3) + (d5 - d6)) * (ac - ab);
  const double share = 1 / (va + vb + vc);
  return ap - vb * share * ab - vc * share * ac;
}
