/*
 * Default answers for an offset rule: one constant offset, round corners, no values on bars and no
 * joints. Two answers are derived from others, so a rule that changes those changes both together.
 */
#include "ZEOPolygonalTools/ZEOPolyOffsetRule2D.h"

unsigned char ZEOPolyOffsetRule2D::IsOffsetConstant() { return 1; }
// Returning 0 leaves the offset untouched, so a caller must not read it.
unsigned char ZEOPolyOffsetRule2D::GetVertexOffset(ZEOPolyVertex2D*, double&) { return 0; }
unsigned char ZEOPolyOffsetRule2D::ApplyRoundOffset(ZEOPolyVertex2D*) { return 1; }
unsigned char ZEOPolyOffsetRule2D::ApplyCircleRadiusWithGap(ZEOPolyVertex2D*, double& radius) { return radius = 0, 0; }
unsigned char ZEOPolyOffsetRule2D::AuthorizeEvenNumberOfBars(ZEOPolyVertex2D*) { return 1; }
unsigned char ZEOPolyOffsetRule2D::ApplySharpOffset(ZEOPolyVertex2D* vertex, unsigned char& flag) {
  // Sharp is the exact opposite of round here.
  flag = 0;
  return !ApplyRoundOffset(vertex);
}
unsigned char ZEOPolyOffsetRule2D::HasNoBarValues() { return 1; }
unsigned char ZEOPolyOffsetRule2D::GetBarValue(ZEOPolyBar2D*, double& value) { return value = 0, 0; }
ZEOPolyOffsetRule2D::~ZEOPolyOffsetRule2D() = default;
unsigned char ZEOPolyOffsetRule2D::IsJoint(ZEOPolyBar2D*, ZEOPolyBar2D*) { return 0; }
unsigned char ZEOPolyOffsetRule2D::GetOffsetOnBar(ZEOPolyBar2D*, ZEOPolyVertex2D* vertex, double& offset) {
  return GetVertexOffset(vertex, offset);
}
