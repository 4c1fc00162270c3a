#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyClashTopExt;

// Tells whether two bodies run into each other or touch, and makes what they have in common when it is asked to: the
// part inside the volume, the line between two shells, or the points in which a wire meets the other body.
class ZEO_OPERATORS_API ZEOQDPolyClashTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyClashTopOper, ZEOQDPolyTopOperator, ZEOQDPolyClashTopExt)

  // 1 unless this is called: there is no result, only the answer below. Nor is there one of two exact bodies.
  void SetOnlyDiagnosticRequired(unsigned char on);
  // A body deep inside a volume clashes with it, too. Without it such a body counts only when a result is asked for.
  void SetTestVolumeInclusion(unsigned char on);

  // Of the last run: 1 when they run into each other or touch.
  unsigned char GetDiagnostic() const;
};

// The domains of each body have one dimension. Lone points are only tested against volumes. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyClashTopOper* ZEOCreatePolyClashTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody& first, ZEOBody& second);
