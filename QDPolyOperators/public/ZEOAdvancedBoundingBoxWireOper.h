#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOBody;
class ZEOMathAdvancedBox;
class ZEOMathDirection;
class ZEOMathPoint;

// Encloses wires, exact or polyhedral, in a chain of oriented boxes, each of which holds a stretch that is nearly
// straight. With a direction all boxes stand upright on a plane across it, and only there the stretches are straight.
class ZEO_OPERATORS_API ZEOAdvancedBoundingBoxWireOper : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOAdvancedBoundingBoxWireOper, ZEOQDPolyGeoOperator)

 public:
  // These fail for values that make no sense, and then the run does, too.

  // How far a stretch may be from a straight one: at least ten thousand resolutions, which is the default.
  virtual HRESULT SetFixedMaxDeviation(double deviation) = 0;
  // One direction can be given. An axis of the model; the boxes may reach to the end of the model on either side.
  virtual HRESULT SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                        unsigned char upToHighInfinite) = 0;
  // Any direction, and how far along it from the origin all boxes begin and end. A limit that is null is where the
  // stretch begins or ends.
  virtual HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                         double* top) = 0;
  // By how much the boxes are larger than the wires. Below and above, along the direction, it may be another value,
  // unless there are limits.
  virtual HRESULT SetInflateValues(double value, double* bottom, double* top) = 0;
  // An oriented box or a cloud of them. It belongs to the caller from then on: the next answer is null, as it is
  // without a successful run.
  virtual ZEOMathAdvancedBox* GetResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Null unless the body is made of wires alone.
ZEO_OPERATORS_API ZEOAdvancedBoundingBoxWireOper* ZEOCreateAdvancedBoundingBoxWireOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOBody* body);
