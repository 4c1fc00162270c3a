#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyBodyIntersectTopExt;

// Finds where the skins of two bodies meet, as wires and vertices, or cuts a body by an infinite plane. Bodies that
// don't meet give no result. Where faces lie on each other the result is their common border, with the lines in which
// walls of a skin stand there; those between the volumes of a solid give none. Of a shell an infinite plane gives all
// edges that lie in it. The faces of a section are what ZEOCreatePolyClippingTopOper keeps of a sheet inside the solid.
class ZEO_OPERATORS_API ZEOQDPolyBodyIntersectTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyIntersectTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyIntersectTopExt)

  // The wires run where the product of the oriented normals of body 1 and body 2 points; at first they run against it.
  void SetDirectAxisSystem(unsigned char on);
  // These take the number of the operand, 1 or 2. The result can be laid down on it; the other flag is only kept.
  void SetLyingOnOperand(unsigned char on, int operand);
  void SetExtrapolOnOperand(unsigned char on, int operand);
  // The curves of a result in an infinite plane know their places in it.
  void EnablePlanarModeling();
  // Accepts a result that fails the check.
  void AuthorizeNotReadyBody();
  // Shells and solids are cut by an infinite plane without an arrangement: exactly in the plane. All but old
  // configurations do so by themselves.
  void EnablePolyPlanarSection();
};

// One body is polyhedral, the other one, too, or made of planes and lines. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectTopOper* ZEOCreatePolyBodyIntersectTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* first,
                                                                                   ZEOBody* second);
