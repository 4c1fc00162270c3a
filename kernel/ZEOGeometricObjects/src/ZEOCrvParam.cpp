#include "ZEOGeometricObjects/ZEOCrvParam.h"

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"

void ZEOCrvParam::Set(const ZEOGeometry* curve, int arcNumber, double localParam) {
  _curve = curve;
  _arcNumber = arcNumber;
  _localParam = localParam;
  _param = localParam;
  if (const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(curve)) {
    _param = polyCurve->Normalize(_arcNumber, _localParam);
  }
}

void ZEOCrvParam::SetParam(double ratio, const ZEOCrvParam& a, const ZEOCrvParam& b) {
  if (ratio == 0 || ratio == 1) {
    *this = ratio == 0 ? a : b;
    return;
  }
  const ZEOGeometry* curve = a._curve;
  const double param = (1 - ratio) * a._param + ratio * b._param;
  const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(curve);
  if (polyCurve) {
    *this = polyCurve->ParamAtLength(param);
  } else {
    Set(curve, 1, param);
  }
}
