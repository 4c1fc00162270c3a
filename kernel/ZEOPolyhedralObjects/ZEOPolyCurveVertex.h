/*
 * Identifies a point by a curve and a rank on it instead of by coordinates; both are set at
 * construction, and no member declared here changes them afterwards.
 */
#pragma once

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"

// A vertex of a polyline.
class ZEO_KERNEL_API ZEOPolyCurveVertex : public ZEOIPolyPoint {
 public:
  // Returns null if the curve has no such vertex.
  static ZEOPolyCurveVertex* New(ZEOIPolyCurve* curve, int rank);

  ZEOIPolyCurve* GetCurve() const { return _curve.Get(); }
  int GetRank() const { return _rank; }

  HRESULT GetPosition(ZEOMathPoint& position) const override;
  using ZEOIPolyPoint::IsOn;
  // Compares identity, not geometry: another curve through the same position, even an exact copy,
  // gives 0.
  unsigned char IsOn(const ZEOIPolyCurve& curve) const override { return _curve.Get() == &curve; }
  ZEOPolyCurveVertex* CastToCurveVertex() override { return this; }

 private:
  ZEOPolyCurveVertex(ZEOIPolyCurve* curve, int rank);

  ZEORef<ZEOIPolyCurve> _curve;
  int _rank;
};
