#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

// A point inside a bar of a polyline.
class ZEO_KERNEL_API ZEOPolyCurvePoint : public ZEOIPolyPoint {
 public:
  static ZEOPolyCurvePoint* New(ZEOIPolyCurve* curve);

  // The point lies on the bar from vertex `startRank` to the next one. `weight` is that of the first of these.
  HRESULT SetCurvePoint(int startRank, double weight);

  ZEOIPolyCurve* GetCurve() const { return _curve.Get(); }
  int GetStartRank() const { return _startRank; }
  double GetWeight() const { return _weight; }

  HRESULT GetPosition(ZEOMathPoint& position) const override;
  using ZEOIPolyPoint::IsOn;
  unsigned char IsOn(const ZEOIPolyCurve& curve) const override { return _curve.Get() == &curve; }
  ZEOPolyCurvePoint* CastToCurvePoint() override { return this; }

 private:
  explicit ZEOPolyCurvePoint(ZEOIPolyCurve* curve);

  ZEORef<ZEOIPolyCurve> _curve;
  int _startRank = 0;
  double _weight = 0.0;
};
