#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"

#include <algorithm>

void ZEOPolyBodyOverlayOptions::SetQDTolerance(const ZEOTolerance& tolerance) {
  _tolerance = tolerance;
  _overlayTolerance = tolerance.GetResolution();
}

double ZEOPolyBodyOverlayOptions::GetEffectiveTolerance() const {
  return _isTolerant ? _overlayTolerance : std::min(_overlayTolerance, _tolerance.EpsgForLengthTest());
}
