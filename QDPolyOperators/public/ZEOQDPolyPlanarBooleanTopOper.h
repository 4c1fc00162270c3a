#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyPlanarBooleanTopExt;

// Combines planar surfaces that lie in one plane, whichever way they look; the result looks as the first body does.
// What a body covers twice counts once. An empty union is a failure, any other empty result is none.
class ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyPlanarBooleanTopOper, ZEOQDPolyTopOperator, ZEOQDPolyPlanarBooleanTopExt)

  // The union at first. The removal takes all other bodies from the first one.
  void SetBooleanType(ZEODynBooleanType type);
  // Keeps what exactly one of the bodies covers, in place of a Boolean type.
  void EnableDeltaMode();
  // Faces side by side become one.
  void EnableSimplificationMode();
};

// Null unless all bodies are polyhedral and made of faces alone.
ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
// Either body may be null.
ZEO_OPERATORS_API ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* first,
                                                                                   ZEOBody* second);
