#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyCropTopExt;

// Keeps the faces of a body between two heights: the operator on which the framework is tested.
class ZEOQDPolyCropTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyCropTopOper, ZEOQDPolyTopOperator, ZEOQDPolyCropTopExt)

  void SetHighest(double height);
  void SetPiecewise(unsigned char piecewise);
};

ZEOQDPolyCropTopOper* ZEOCreatePolyCropTopOper(ZEOGeoFactory* factory, const ZEOTopData* topData, ZEOBody* body,
                                               double lowest);
