#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathBox;

// An infinite line: origin + t * vector, where t is the parameter in all functions. The vector isn't normalized. So t
// is a length if the vector is a direction, and 0 and 1 at the two points from which a line was set.
class ZEO_KERNEL_API ZEOMathLine {
 public:
  constexpr ZEOMathLine() : _vector(1, 0, 0) {}
  constexpr ZEOMathLine(const ZEOMathPoint& origin, const ZEOMathVector& vector) : _origin(origin), _vector(vector) {}
  // Returns E_FAIL if the points are equal up to rounding.
  HRESULT Set(const ZEOMathPoint& first, const ZEOMathPoint& second);

  constexpr const ZEOMathPoint& GetOrigin() const { return _origin; }
  constexpr const ZEOMathVector& GetDirection() const { return _vector; }
  constexpr void SetOrigin(const ZEOMathPoint& origin) { _origin = origin; }
  constexpr void SetLineDirection(const ZEOMathVector& vector) { _vector = vector; }
  // Returns the length of one unit of the parameter.
  double GetScale() const { return _vector.Norm(); }

  constexpr void EvalPoint(double t, ZEOMathPoint& point) const { point = _origin + t * _vector; }
  // Returns the parameter of the point's projection, or 0 if the vector is null.
  double Project(const ZEOMathPoint& point) const;
  double SquareDistanceTo(const ZEOMathPoint& point) const;
  // Returns whether the point lies within `tolerance` of the line, and |t| doesn't exceed `bound`. Only then sets t.
  unsigned char GetParam(const ZEOMathPoint& point, double tolerance, double bound, double& t) const;

 private:
  ZEOMathPoint _origin;
  ZEOMathVector _vector;
};

// A frame: an origin and three orthogonal unit directions, right- or left-handed.
class ZEO_KERNEL_API ZEOMathAxis {
 public:
  constexpr ZEOMathAxis() : _directions{ZEOMathI, ZEOMathJ, ZEOMathK} {}
  // Returns E_FAIL if a vector is null, or two aren't orthogonal.
  HRESULT Set(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second,
              const ZEOMathVector& third);

  constexpr const ZEOMathPoint& GetOrigin() const { return _origin; }
  constexpr const ZEOMathDirection& GetFirstDirection() const { return _directions[0]; }
  constexpr const ZEOMathDirection& GetSecondDirection() const { return _directions[1]; }
  constexpr const ZEOMathDirection& GetThirdDirection() const { return _directions[2]; }

 private:
  friend class ZEOMathPlane;
  ZEOMathPoint _origin;
  ZEOMathDirection _directions[3];
};

// The absolute frame.
inline constexpr ZEOMathAxis ZEOMathOIJK;

// An infinite plane with a frame in it. The first direction, the second direction and the normal are always orthogonal
// unit vectors (right-handed). So u and v are lengths, and angles run counter-clockwise seen from the tip of the
// normal.
class ZEO_KERNEL_API ZEOMathPlane {
 public:
  constexpr ZEOMathPlane() = default;
  // The directions in the plane depend only on the normal.
  ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& normal);
  // Keeps the first direction, and makes the second one orthogonal to it. Unit vectors that are orthogonal up to
  // rounding are kept bit for bit.
  ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second);

  // Like the constructor, but returns E_FAIL for parallel or null vectors, and then changes nothing.
  HRESULT Set(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second);
  HRESULT SetVectors(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second) {
    return Set(origin, first, second);
  }
  // Sets the plane through three points, with origin a and the first direction toward b.
  HRESULT Set(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) { return Set(a, b - a, c - a); }
  // Like `Set` with the same origin, but returns 1 on success and 0 on failure.
  unsigned char SetDirections(const ZEOMathVector& first, const ZEOMathVector& second) {
    return Set(_origin, first, second) == 0;
  }

  constexpr const ZEOMathPoint& GetOrigin() const { return _origin; }
  constexpr const ZEOMathDirection& GetFirstDirection() const { return _first; }
  constexpr const ZEOMathDirection& GetSecondDirection() const { return _second; }
  constexpr const ZEOMathDirection& GetNormal() const { return _normal; }
  constexpr ZEOMathAxis GetAxis() const;
  constexpr void SetOrigin(const ZEOMathPoint& origin) { _origin = origin; }
  // Reverses the second direction and the normal.
  constexpr void Reverse();

  constexpr void EvalPoint(double u, double v, ZEOMathPoint& point) const {
    point = _origin + (u * _first + v * _second);
  }
  constexpr void Project(const ZEOMathPoint& point, double& u, double& v) const;
  constexpr ZEOMathPoint2D Project(const ZEOMathPoint& point) const;
  constexpr void Project(const ZEOMathPoint& point, ZEOMathPoint& image) const {
    image = point - GetSignedDistance(point) * _normal;
  }
  // Positive on the side of the normal.
  constexpr double GetSignedDistance(const ZEOMathPoint& point) const { return (point - _origin) * _normal; }

  // Returns 1 for one common point, 0 if the line is parallel to the plane and apart from it, and 2 if it lies in the
  // plane. The outputs are only set for 1. `tolerance` is the sine of the angle below which they are parallel.
  int Intersect(const ZEOMathLine& line, double& t, double& u, double& v, double tolerance) const;
  // Returns 1 for one common line, 0 if the planes are parallel and apart, and 2 if they coincide. `line` is only set
  // for 1, with a unit vector.
  int Intersect(const ZEOMathPlane& other, ZEOMathLine& line) const;
  // Returns whether the plane crosses or touches the box.
  unsigned char IsIntersecting(const ZEOMathBox& box) const;

 private:
  ZEOMathPoint _origin;
  ZEOMathDirection _first = ZEOMathI;
  ZEOMathDirection _second = ZEOMathJ;
  ZEOMathDirection _normal = ZEOMathK;
};

// A circle. Its angle runs from the first to the second direction.
class ZEO_KERNEL_API ZEOMathCircle {
 public:
  constexpr ZEOMathCircle(const ZEOMathPoint& centre, const ZEOMathDirection& first, const ZEOMathDirection& second,
                          double radius)
      : _centre(centre), _first(first), _second(second), _radius(radius) {}

  // Returns the number of common points within both ranges, 0 to 2. They are sorted by the parameter on the line, and
  // nothing is written beyond them. A line that misses the circle by no more than the tolerance touches it.
  int Intersect(const ZEOMathLine& line, double lineMin, double lineMax, double circleMin, double circleMax,
                double tolerance, double* lineParams, double* circleParams) const;

 private:
  ZEOMathPoint _centre;
  ZEOMathDirection _first, _second;
  double _radius;
};

constexpr bool operator==(const ZEOMathAxis& a, const ZEOMathAxis& b) {
  return a.GetOrigin() == b.GetOrigin() && a.GetFirstDirection() == b.GetFirstDirection() &&
         a.GetSecondDirection() == b.GetSecondDirection() && a.GetThirdDirection() == b.GetThirdDirection();
}

constexpr ZEOMathAxis ZEOMathPlane::GetAxis() const {
  ZEOMathAxis axis;
  axis._origin = _origin;
  axis._directions[0] = _first;
  axis._directions[1] = _second;
  axis._directions[2] = _normal;
  return axis;
}

constexpr void ZEOMathPlane::Reverse() {
  _second.Reverse();
  _normal.Reverse();
}

constexpr void ZEOMathPlane::Project(const ZEOMathPoint& point, double& u, double& v) const {
  const ZEOMathVector toPoint = point - _origin;
  u = toPoint * _first;
  v = toPoint * _second;
}

constexpr ZEOMathPoint2D ZEOMathPlane::Project(const ZEOMathPoint& point) const {
  double u = 0, v = 0;
  Project(point, u, v);
  return {u, v};
}
