#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyClashTopExt;

// Finds out whether two bodies intersect or touch. On request, it also makes what they have in common: the part inside
// the volume, the line between two shells, or the points where a wire meets the other body.
class ZEO_OPERATORS_API ZEOQDPolyClashTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyClashTopOper, ZEOQDPolyTopOperator, ZEOQDPolyClashTopExt)

  // With 1 (the default), the run only computes what `GetDiagnostic` returns, and has no result. Two exact bodies never
  // have a result.
  void SetOnlyDiagnosticRequired(unsigned char on);
  // Also counts a body that lies deep inside a volume as a clash. Otherwise such a body only counts if a result is
  // requested.
  void SetTestVolumeInclusion(unsigned char on);

  // Returns 1 if the bodies of the last run intersect or touch.
  unsigned char GetDiagnostic() const;
};

// Returns null unless all domains of each body have the same dimension. Lone points are only tested against volumes;
// for other bodies this returns null, too.
ZEO_OPERATORS_API ZEOQDPolyClashTopOper* ZEOCreatePolyClashTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody& first, ZEOBody& second);
