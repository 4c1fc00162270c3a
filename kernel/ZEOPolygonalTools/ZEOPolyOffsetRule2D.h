#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Answers what an offset asks about the elements of the polygon that it offsets. The offset of a rough outline is made
// in steps: then it asks about those of the step before, too. Their attributes are what the observers gave them.
class ZEO_KERNEL_API ZEOPolyOffsetRule2D {
 public:
  // The gap is the largest sagitta of the bars on an arc.
  explicit ZEOPolyOffsetRule2D(double gap) : _gap(gap) {}
  double GetGap() const { return _gap; }

  // No: each vertex has an offset of its own.
  virtual unsigned char IsOffsetConstant();
  // The value is signed like the distance, and valid with either answer.
  virtual unsigned char GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset);

  // Yes: an arc around an outer corner. No: the corner stays sharp.
  virtual unsigned char ApplyRoundOffset(ZEOPolyVertex2D* vertex);
  virtual unsigned char ApplyCircleRadiusWithGap(ZEOPolyVertex2D* vertex, double& radius);  // never asked
  // Yes: an arc gets an even number of bars, so that a vertex stands in its middle.
  virtual unsigned char AuthorizeEvenNumberOfBars(ZEOPolyVertex2D* vertex);
  // Yes: an outer corner stays sharp. Flag 1: the vertex is no true corner, both sides end on its bisector. But where a
  // rough outline turns there by clearly more than a right angle, it gets an arc.
  virtual unsigned char ApplySharpOffset(ZEOPolyVertex2D* vertex, unsigned char& flag);

  // No: bars have values. A value is the angle from the normal of the offset side to the way in which both ends of the
  // bar move, counter-clockwise, within a quarter turn.
  virtual unsigned char HasNoBarValues();
  virtual unsigned char GetBarValue(ZEOPolyBar2D* bar, double& value);

  virtual ~ZEOPolyOffsetRule2D();

  // Yes: the bars come from different things, so the place where they meet may not slide along an arc.
  virtual unsigned char IsJoint(ZEOPolyBar2D* before, ZEOPolyBar2D* after);
  // Like GetVertexOffset, but of a vertex where steps before have cut the bar.
  virtual unsigned char GetOffsetOnBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, double& offset);

 private:
  double _gap;
};
