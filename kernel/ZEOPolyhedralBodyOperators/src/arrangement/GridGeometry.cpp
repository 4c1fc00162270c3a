/*
 * Computes intersections of lines and planes through grid points without rounding, as homogeneous
 * points. Meeting a line with a plane or another line comes down to weighting two points by their
 * signed distances, while three planes are solved directly.
 */
#include "GridGeometry.h"

#include <cassert>

namespace Arrangement {

namespace {

// Returns the point (a * shareA + b * shareB) / (shareA + shareB).
ExactPoint Weigh(const GridPoint& a, Int128 shareA, const GridPoint& b, Int128 shareB) {
  Int128 sum = shareA + shareB;
  // Negating all three leaves the quotient unchanged but keeps w positive, as ExactPoint demands.
  if (sum < 0) {
    sum = -sum;
    shareA = -shareA;
    shareB = -shareB;
  }
  ExactPoint point;
  for (int i = 0; i < 3; ++i) {
    const FixedInteger<4> x =
        FixedInteger<2>(shareA) * FixedInteger<2>(a[i]) + FixedInteger<2>(shareB) * FixedInteger<2>(b[i]);
    for (int k = 0; k < 4; ++k) point.x[i].limb[k] = x.limb[k];
    point.x[i].limb[4] = x.IsNegative() ? ~0ull : 0;
  }
  point.w = FixedInteger<4>(sum);
  return point;
}

}  // namespace

ExactPoint MakeExact(const GridPoint& p) { return {{Int128(p[0]), Int128(p[1]), Int128(p[2])}, Int128(1)}; }

ExactPoint MeetPlane(const GridPoint& a, const GridPoint& b, const GridPoint& p, const GridPoint& q,
                     const GridPoint& r) {
  const Normal normal = Cross(q - p, r - p);
  const auto heightOfA = Dot(normal, a - p), heightOfB = Dot(normal, b - p);
  assert(heightOfA != heightOfB);
  // Each end is weighted by the other's height: with heights 2 and -6, the shares become 6 and 2
  // of 8, a quarter of the way from a to b.
  return Weigh(a, heightOfB, b, -heightOfA);
}

ExactPoint MeetLine(const GridPoint& a, const GridPoint& b, const GridPoint& c, const GridPoint& d) {
  const Projection on(Cross(b - a, d - c));
  const GridPoint along = d - c;
  // The distances carry a common factor from the length of `along`, which cancels in the quotient.
  const auto distance = [&](const GridPoint& p) {
    const GridPoint to = p - c;
    return Int128(along[on.u]) * to[on.v] - Int128(along[on.v]) * to[on.u];
  };
  return Weigh(a, distance(b), b, -distance(a));
}

ExactPoint MeetPlanes(const std::array<Normal, 3>& normal, const std::array<GridPoint, 3>& onPlane) {
  // By Cramer's rule, relative to the grid's origin.
  ExactPoint point;
  for (int i = 0; i < 3; ++i) {
    const Normal &m = normal[(i + 1) % 3], &n = normal[(i + 2) % 3];
    const FixedInteger<2> offset = Dot(normal[i], onPlane[i]);
    for (int axis = 0; axis < 3; ++axis) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      const FixedInteger<4> cross =
          FixedInteger<2>(m[u]) * FixedInteger<2>(n[v]) - FixedInteger<2>(m[v]) * FixedInteger<2>(n[u]);
      const FixedInteger<6> part = offset * cross;
      // Dropping the top limb loses nothing: with normals of 80 bits, the sums stay below 320
      // bits.
      FixedInteger<5> kept;
      for (int k = 0; k < 5; ++k) kept.limb[k] = part.limb[k];
      point.x[axis] += kept;
      // The denominator, normal[0] * (normal[1] x normal[2]), is the same for all coordinates, so
      // the first round completes it. It is zero if the normals are linearly dependent.
      if (i > 0) continue;
      const FixedInteger<6> volume = FixedInteger<2>(normal[0][axis]) * cross;
      FixedInteger<4> keptVolume;
      for (int k = 0; k < 4; ++k) keptVolume.limb[k] = volume.limb[k];
      point.w += keptVolume;
    }
  }
  if (point.w.IsNegative()) {
    point.w = -point.w;
    for (auto& x : point.x) x = -x;
  }
  return point;
}

}  // namespace Arrangement
