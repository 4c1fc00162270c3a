#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyPlanarBooleanTopExt;

// Combines planar surfaces that lie in one plane, whatever their orientation. The result is oriented like the first
// body. Areas that a body covers twice count once. An empty union makes the run fail; any other empty result is no
// failure.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarBooleanTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarBooleanTopExt)

  // The union by default. A removal subtracts all other bodies from the first one.
  void SetBooleanType(ZEODynBooleanType type);
  // Keeps the areas that exactly one of the bodies covers, instead of a Boolean operation.
  void EnableDeltaMode();
  // Merges adjacent faces.
  void EnableSimplificationMode();
};

// Returns null unless all bodies are polyhedral and made of faces alone.
ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
// Either body may be null.
ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* first,
                                                                                   ZEOBody* second);
