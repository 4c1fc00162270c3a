#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

class ZEOTolerance;

// An oriented box of points in a plane, along their principal axes.
class ZEO_OPERATORS_API ZEOQDPolyOBB2D : public ZEOMathAdvancedBox {
 public:
  // Undefined. The tolerance outlives the box.
  explicit ZEOQDPolyOBB2D(const ZEOTolerance& tolerance) : _Tolerance(tolerance) {}
  // Two orthogonal unit axes, and half the extents along them.
  ZEOQDPolyOBB2D(const ZEOTolerance& tolerance, const ZEOMathVector2D axes[2], const ZEOMathVector2D& halfExtents,
                 const ZEOMathPoint2D& centre);
  ZEOQDPolyOBB2D(const ZEOQDPolyOBB2D&) = default;
  // Keeps the tolerance.
  ZEOQDPolyOBB2D& operator=(const ZEOQDPolyOBB2D& other);

  // E_FAIL for fewer than two points.
  HRESULT DefineOBB2D(const ZEOMathPoint2D* points, int count);
  void Clear() { _Frame = Frame(); }
  unsigned char IsDefined() const { return _Frame.isDefined; }

  // Its centre, its unit axes, and half the extents along them; all 0 while it is undefined.
  const ZEOMathPoint2D& CenterPoint() const { return _Frame.centre; }
  const ZEOMathVector2D& UDir() const { return _Frame.axes[0]; }
  const ZEOMathVector2D& VDir() const { return _Frame.axes[1]; }
  ZEOMathVector2D BoxDiagonal() const { return {_Frame.halfExtents[0], _Frame.halfExtents[1]}; }
  // One after the other around the box; E_FAIL and none when it is undefined.
  HRESULT GetCorners(ZEOListValZEOMathPoint2D& corners) const;
  // The border counts.
  unsigned char IsContaining(const ZEOMathPoint2D& point, double tolerance) const;
  // No only when a gap exceeds the tolerance.
  unsigned char IsIntersecting(const ZEOQDPolyOBB2D& other, double tolerance) const;

  // Undefined unless the transformation keeps all angles.
  ZEOQDPolyOBB2D operator*(const ZEOMathTransformation2D& transformation) const;

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBB2DType; }
  // Adds d to the half extents.
  void Inflate(double d) override;
  ZEOQDPolyOBB2D* Duplicate() const override { return new ZEOQDPolyOBB2D(*this); }

 private:
  // All 0 while undefined.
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
