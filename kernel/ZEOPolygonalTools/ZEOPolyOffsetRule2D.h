#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Determines how an offset treats the elements of its polygon. Rough outlines are offset in steps. The functions are
// then also called for elements of the previous step, whose attributes are those set by the observers.
class ZEO_KERNEL_API ZEOPolyOffsetRule2D {
 public:
  // `gap` is the largest sagitta of the bars on an arc.
  explicit ZEOPolyOffsetRule2D(double gap) : _gap(gap) {}
  double GetGap() const { return _gap; }

  // Returns whether all vertices have the same offset, the distance; otherwise each has its own.
  virtual unsigned char IsOffsetConstant();
  // `offset` has the sign of the distance. It is valid whatever the function returns.
  virtual unsigned char GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset);

  // Returns whether an outer corner gets an arc; otherwise it stays sharp.
  virtual unsigned char ApplyRoundOffset(ZEOPolyVertex2D* vertex);
  virtual unsigned char ApplyCircleRadiusWithGap(ZEOPolyVertex2D* vertex, double& radius);  // never called
  // Returns whether an arc gets an even number of bars, and thus a vertex in its middle.
  virtual unsigned char AuthorizeEvenNumberOfBars(ZEOPolyVertex2D* vertex);
  // Returns whether an outer corner stays sharp. `flag` 1 means that the vertex isn't a true corner, so both sides end
  // on its bisector. If a rough outline turns there by clearly more than a right angle nevertheless, it gets an arc.
  virtual unsigned char ApplySharpOffset(ZEOPolyVertex2D* vertex, unsigned char& flag);

  // Returns whether bars have no values. The value of a bar is the angle from its normal on the offset side to the
  // direction in which both its ends move, counter-clockwise, within a quarter turn.
  virtual unsigned char HasNoBarValues();
  virtual unsigned char GetBarValue(ZEOPolyBar2D* bar, double& value);

  virtual ~ZEOPolyOffsetRule2D();

  // Returns whether the bars come from different sources, so that the point where they meet must not slide along an
  // arc.
  virtual unsigned char IsJoint(ZEOPolyBar2D* before, ZEOPolyBar2D* after);
  // Like `GetVertexOffset`, but for a vertex where earlier steps have cut the bar.
  virtual unsigned char GetOffsetOnBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* vertex, double& offset);

 private:
  double _gap;
};
