/*
 * Compares vertex contacts by the identity of their vertex, which is why IsEquivalentTo ignores
 * its second argument.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"

unsigned char ZEOQDPolyVertexPoint::IsEquivalentTo(ZEOQDPolyCellPoint& other, const double*) {
  return other.GetEquivalentVertex() == &GetVertex();
}

unsigned char ZEOQDPolyVertexPoint::GetMathPoint(ZEOMathPoint& point) const {
  GetVertex().GetPoint(point);
  return 1;
}
