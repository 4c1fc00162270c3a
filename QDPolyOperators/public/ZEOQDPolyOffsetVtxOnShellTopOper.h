#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOQDPolyOffsetVtxOnShellTopExt;

// Moves vertices over the shell on which they lie, by a length measured on it. They move straight on, as seen along the
// normal of the shell at their start.
class ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnShellTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyOffsetVtxOnShellTopOper, ZEOQDPolyTopOperator, ZEOQDPolyOffsetVtxOnShellTopExt)

  // The new vertices lie on the cells of the shell, and refer to them.
  void SetLayDown(unsigned char on);
};

// A negative length leads against the direction. Returns null unless both bodies are polyhedral and the first one holds
// only vertices.
ZEO_OPERATORS_API ZEOQDPolyOffsetVtxOnShellTopOper* ZEOCreatePolyOffsetVtxOnShellTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* vertexBody, ZEOBody* shellBody, double length,
    const ZEOMathDirection& direction);
