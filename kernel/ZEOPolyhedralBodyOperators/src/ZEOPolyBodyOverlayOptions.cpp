/*
 * Sets the tolerances of an overlay and limits the one in effect.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"

#include <algorithm>

void ZEOPolyBodyOverlayOptions::SetQDTolerance(const ZEOTolerance& tolerance) {
  _tolerance = tolerance;
  // Replaces any overlay tolerance set before, so a special one has to be set afterwards.
  _overlayTolerance = tolerance.GetResolution();
}

double ZEOPolyBodyOverlayOptions::GetEffectiveTolerance() const {
  // The overlay tolerance can lower this limit but not raise it.
  return std::min(_overlayTolerance, _isTolerant ? _tolerance.ModelSize() : _tolerance.EpsgForLengthTest());
}
