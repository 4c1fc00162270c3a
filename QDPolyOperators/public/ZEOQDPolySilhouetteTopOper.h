#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOQDPolySilhouetteTopExt;
class ZEOWire;

// Finds the shadow that bodies cast on a screen, an infinite plane. The result lies on the screen: the faces of the
// shadow, which look at the viewer, or in wire mode their borders.
//
// The viewer stands in the view point when there is one; else he looks along the view direction; else straight at the
// screen, from the side that was given with it. The run fails without a screen, for a view along it, when no body
// casts a shadow, and when one lies behind the view point. Bodies without faces cast none.
class ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySilhouetteTopOper, ZEOQDPolyTopOperator, ZEOQDPolySilhouetteTopExt)

  // The light stands on the side to which the screen's normal points, or behind the screen. A screen body has one
  // planar face without limits.
  void SetProjectionScreenForShadows(const ZEOMathPlane& screen, unsigned char lightSourceInFront);
  void SetProjectionScreenForShadows(ZEOBody* screen, unsigned char lightSourceInFront);
  // Dimension 1 gives wires, 2 faces. A view side above 0 is a view along the normal, below 0 against it, 0 none.
  void SetShadowScreen(ZEOBody* screen, int outputDimension, int viewSide);

  void SetViewDirection(const ZEOMathDirection& direction);
  void SetViewPoint(const ZEOMathPoint& point);

  // A sum of types. ZEOExternalSilhType alone fills the holes of the shadow; everything else keeps them.
  void SetSilhouetteSelectionMode(int silhTypes);
  // The cells of the result lie on the face of the screen body.
  void SetLyingOnMode(unsigned char mode);
  // The borders of the shadow, as with the output dimension 1.
  void EnableWireMode();
  // The curves of the result know their places in the screen.
  void EnablePlanarModeling();

  // 1 for every wire.
  void GetOutputDomainType(ZEOWire* wire, int& type) const;
};

// Null without bodies, and unless all are polyhedral.
ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             const ZEOListPtrZEOBody& bodies);
ZEO_OPERATORS_API ZEOQDPolySilhouetteTopOper* ZEOCreatePolySilhouetteTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* body);
