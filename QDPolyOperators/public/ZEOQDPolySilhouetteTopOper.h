#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolySilhouetteTopExt;
class ZEOWire;

// Computes the shadow that bodies cast on a screen, which is an infinite plane. The result lies on the screen: the
// faces of the shadow, whose normals point to the viewer, or in wire mode their borders.
//
// The viewer stands at the view point, if there is one. Otherwise the viewer looks along the view direction or, without
// one, perpendicularly at the screen, from the side that was given with it. The run fails without a screen, for a view
// along the screen, if no body casts a shadow, and if a body lies behind the view point. Bodies without faces cast no
// shadow.
class ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySilhouetteTopOper, ZEOQDPolyTopOperator, ZEOQDPolySilhouetteTopExt)

  // The light stands on the side to which the normal of the screen points or, without `lightSourceInFront`, behind the
  // screen. A screen body has one planar face without limits.
  void SetProjectionScreenForShadows(const ZEOMathPlane& screen, unsigned char lightSourceInFront);
  void SetProjectionScreenForShadows(ZEOBody* screen, unsigned char lightSourceInFront);
  // Dimension 1 gives wires, 2 faces. A positive `viewSide` sets a view along the normal, a negative one a view against
  // it, and 0 none.
  void SetShadowScreen(ZEOBody* screen, int outputDimension, int viewSide);

  void SetViewDirection(const ZEOMathDirection& direction);
  void SetViewPoint(const ZEOMathPoint& point);

  // Sets a sum of types. ZEOExternalSilhType alone fills the holes of the shadow; any other value keeps them.
  void SetSilhouetteSelectionMode(int silhTypes);
  // The cells of the result lie on the face of the screen body, and refer to it.
  void SetLyingOnMode(unsigned char mode);
  // The result consists of the borders of the shadow, as with output dimension 1.
  void EnableWireMode();
  // The curves of the result also store their positions on the screen (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();

  // Sets `type` to 1 for every wire.
  void GetOutputDomainType(ZEOWire* wire, int& type) const;
};

// Return null unless there are bodies, all of them polyhedral.
ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             const ZEOListPtrZEOBody& bodies);
ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body);
