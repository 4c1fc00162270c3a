#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyBodyIntersectTopExt;

// Finds where the skins of two bodies meet, as wires and vertices, or cuts a body by an infinite plane. Bodies that
// don't meet give no result. Walls between the volumes of a solid are cut, too, so more than two wires may end at a
// vertex.
//
// Where faces coincide, the result is the border of the common area, with the lines where inner walls of a skin end
// there. Walls between the volumes of a solid give no lines there. For a shell, an infinite plane gives all edges that
// lie in it.
//
// To get the faces of a section, clip a sheet by the solid with ZEOCreatePolyClippingTopOper. To get a face for each
// volume, divide the clipped sheet by these lines with ZEOQDPolyPartitioningTopOper.
// ZEOCreatePolyShellFromClosedWireTopOper can't make them from the lines alone, since it takes volumes in the middle of
// others for holes.
class ZEO_OPERATORS_API ZEOQDPolyBodyIntersectTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyIntersectTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyIntersectTopExt)

  // The wires run in the direction of the cross product of the oriented normals of body 1 and body 2. By default they
  // run against it.
  void SetDirectAxisSystem(unsigned char on);
  // `operand` is the number of the body, 1 or 2. The first function lays the result down on that body; the second one
  // is only recorded.
  void SetLyingOnOperand(unsigned char on, int operand);
  void SetExtrapolOnOperand(unsigned char on, int operand);
  // The curves of a result in an infinite plane also store their positions in that plane (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();
  // Accepts a result that fails the check.
  void AuthorizeNotReadyBody();
  // Cuts shells and solids exactly in the infinite plane, without a general intersection of faces. All configurations
  // except old ones do so anyway.
  void EnablePolyPlanarSection();
};

// Returns null unless one body is polyhedral, and the other one is, too, or consists of planes and lines.
ZEO_OPERATORS_API ZEOQDPolyBodyIntersectTopOper* ZEOCreatePolyBodyIntersectTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* first,
                                                                                   ZEOBody* second);
