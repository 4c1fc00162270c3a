#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOTolerance;

// An oriented box around points in a plane, along their principal axes.
class ZEO_OPERATORS_API ZEOQDPolyOBB2D : public ZEOMathAdvancedBox {
 public:
  // Creates an undefined box. `tolerance` must outlive it.
  explicit ZEOQDPolyOBB2D(const ZEOTolerance& tolerance) : _Tolerance(tolerance) {}
  // `axes` are orthogonal unit vectors, `halfExtents` half the lengths of the box along them.
  ZEOQDPolyOBB2D(const ZEOTolerance& tolerance, const ZEOMathVector2D axes[2], const ZEOMathVector2D& halfExtents,
                 const ZEOMathPoint2D& centre);
  ZEOQDPolyOBB2D(const ZEOQDPolyOBB2D&) = default;
  // Copies the box, but keeps this object's tolerance.
  ZEOQDPolyOBB2D& operator=(const ZEOQDPolyOBB2D& other);

  // Returns E_FAIL for fewer than two points.
  HRESULT DefineOBB2D(const ZEOMathPoint2D* points, int count);
  void Clear() { _Frame = Frame(); }
  unsigned char IsDefined() const { return _Frame.isDefined; }

  // The centre, the unit axes, and half the lengths along them. All are 0 while the box is undefined.
  const ZEOMathPoint2D& CenterPoint() const { return _Frame.centre; }
  const ZEOMathVector2D& UDir() const { return _Frame.axes[0]; }
  const ZEOMathVector2D& VDir() const { return _Frame.axes[1]; }
  ZEOMathVector2D BoxDiagonal() const { return {_Frame.halfExtents[0], _Frame.halfExtents[1]}; }
  // Gets the corners in their order around the box. Returns E_FAIL and none if the box is undefined.
  HRESULT GetCorners(ZEOListValZEOMathPoint2D& corners) const;
  // Points on the border are inside.
  unsigned char IsContaining(const ZEOMathPoint2D& point, double tolerance) const;
  // Returns false only if there is a gap larger than the tolerance.
  unsigned char IsIntersecting(const ZEOQDPolyOBB2D& other, double tolerance) const;

  // Returns an undefined box unless the transformation preserves angles.
  ZEOQDPolyOBB2D operator*(const ZEOMathTransformation2D& transformation) const;

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBB2DType; }
  // Adds `d` to half of each length.
  void Inflate(double d) override;
  ZEOQDPolyOBB2D* Duplicate() const override { return new ZEOQDPolyOBB2D(*this); }

 private:
  // All values are 0 while the box is undefined.
  struct Frame {
    bool isDefined = false;
    ZEOMathPoint2D centre;
    ZEOMathVector2D axes[2];
    double halfExtents[2] = {0, 0};
  };
  bool IsApartAlongAxes(const ZEOQDPolyOBB2D& other, double tolerance) const;

  const ZEOTolerance& _Tolerance;
  Frame _Frame;
};
