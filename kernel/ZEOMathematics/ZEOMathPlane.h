#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathBox;

// An infinite line. Its vector stays as given, and parameter t means origin + t * vector in every operation:
// a length when the vector is a direction, 0 and 1 at the ends when the line was set from two points.
class ZEO_KERNEL_API ZEOMathLine {
 public:
  constexpr ZEOMathLine() : _vector(1, 0, 0) {}
  constexpr ZEOMathLine(const ZEOMathPoint& origin, const ZEOMathVector& vector) : _origin(origin), _vector(vector) {}
  // E_FAIL when the points are equal up to rounding.
  HRESULT Set(const ZEOMathPoint& first, const ZEOMathPoint& second);

  constexpr const ZEOMathPoint& GetOrigin() const { return _origin; }
  constexpr const ZEOMathVector& GetDirection() const { return _vector; }
  constexpr void SetOrigin(const ZEOMathPoint& origin) { _origin = origin; }
  constexpr void SetLineDirection(const ZEOMathVector& vector) { _vector = vector; }
  // Length of one unit of the parameter.
  double GetScale() const { return _vector.Norm(); }

  constexpr void EvalPoint(double t, ZEOMathPoint& point) const { point = _origin + t * _vector; }
  // Parameter of the foot point; 0 for a null vector.
  double Project(const ZEOMathPoint& point) const;
  double SquareDistanceTo(const ZEOMathPoint& point) const;
  // Yes, with t, when the point lies within the tolerance of the line and |t| does not exceed the bound.
  unsigned char GetParam(const ZEOMathPoint& point, double tolerance, double bound, double& t) const;

 private:
  ZEOMathPoint _origin;
  ZEOMathVector _vector;
};

// A frame: an origin and three orthogonal unit directions, right- or left-handed.
class ZEO_KERNEL_API ZEOMathAxis {
 public:
  constexpr ZEOMathAxis() : _directions{ZEOMathI, ZEOMathJ, ZEOMathK} {}
  // E_FAIL when a vector is null or two are not orthogonal.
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

// An infinite plane with a frame in it. First direction, second direction and normal are always unit, orthogonal and
// right-handed, so u and v are lengths and turn counter-clockwise seen from the tip of the normal.
class ZEO_KERNEL_API ZEOMathPlane {
 public:
  constexpr ZEOMathPlane() = default;
  // The directions in the plane depend on the normal alone.
  ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& normal);
  // The first direction is kept, the second made orthogonal. Directions that fit up to rounding stay bit for bit.
  ZEOMathPlane(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second);

  // As the constructor, but E_FAIL for parallel or null vectors, and then nothing changes.
  HRESULT Set(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second);
  HRESULT SetVectors(const ZEOMathPoint& origin, const ZEOMathVector& first, const ZEOMathVector& second) {
    return Set(origin, first, second);
  }
  // Through three points: origin a, first direction toward b.
  HRESULT Set(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) { return Set(a, b - a, c - a); }
  // As Set with the same origin, but 1 for done and 0 for refused.
  unsigned char SetDirections(const ZEOMathVector& first, const ZEOMathVector& second) {
    return Set(_origin, first, second) == 0;
  }

  constexpr const ZEOMathPoint& GetOrigin() const { return _origin; }
  constexpr const ZEOMathDirection& GetFirstDirection() const { return _first; }
  constexpr const ZEOMathDirection& GetSecondDirection() const { return _second; }
  constexpr const ZEOMathDirection& GetNormal() const { return _normal; }
  constexpr ZEOMathAxis GetAxis() const;
  constexpr void SetOrigin(const ZEOMathPoint& origin) { _origin = origin; }
  // Second direction and normal change sign.
  constexpr void Reverse();

  constexpr void EvalPoint(double u, double v, ZEOMathPoint& point) const {
    point = _origin + (u * _first + v * _second);
  }
  constexpr void Project(const ZEOMathPoint& point, double& u, double& v) const;
  constexpr ZEOMathPoint2D Project(const ZEOMathPoint& point) const;
  constexpr void Project(const ZEOMathPoint& point, ZEOMathPoint& image) const {
    image = point - GetSignedDistance(point) * _normal;
  }
  // Positive on the normal's side.
  constexpr double GetSignedDistance(const ZEOMathPoint& point) const { return (point - _origin) * _normal; }

  // 1 one point; 0 parallel and apart; 2 line in the plane. The outputs are written for 1 only.
  // The tolerance is a relative one: the sine below which line and plane are parallel.
  int Intersect(const ZEOMathLine& line, double& t, double& u, double& v, double tolerance) const;
  // 1 one line, with a unit vector; 0 parallel and apart; 2 same plane. The output is written for 1 only.
  int Intersect(const ZEOMathPlane& other, ZEOMathLine& line) const;
  // Crossing or touching.
  unsigned char IsIntersecting(const ZEOMathBox& box) const;

 private:
  ZEOMathPoint _origin;
  ZEOMathDirection _first = ZEOMathI;
  ZEOMathDirection _second = ZEOMathJ;
  ZEOMathDirection _normal = ZEOMathK;
};

// A circle; its angle runs from the first to the second direction.
class ZEO_KERNEL_API ZEOMathCircle {
 public:
  constexpr ZEOMathCircle(const ZEOMathPoint& centre, const ZEOMathDirection& first, const ZEOMathDirection& second,
                          double radius)
      : _centre(centre), _first(first), _second(second), _radius(radius) {}

  // Number of common points within both ranges, 0 to 2, by rising line parameter; nothing is written beyond it.
  // A line that misses the circle by no more than the tolerance touches it.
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
