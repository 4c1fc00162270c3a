#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOBody;
class ZEOMathAdvancedBox;
class ZEOMathDirection;
class ZEOMathPoint;

// Encloses wires, exact or polyhedral, in a chain of oriented boxes, one for each stretch that is nearly straight. With
// a direction, all boxes stand upright on a plane perpendicular to it, and a stretch only has to be straight as
// projected onto that plane.
class ZEO_OPERATORS_API ZEOAdvancedBoundingBoxWireOper : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOAdvancedBoundingBoxWireOper, ZEOQDPolyGeoOperator)

 public:
  // The setters return E_FAIL for invalid values. The run fails then, too.

  // Sets how far a stretch may deviate from a straight line. Values below ten thousand resolutions, which is the
  // default, are raised to that.
  virtual HRESULT SetFixedMaxDeviation(double deviation) = 0;
  // Sets an axis of the model as the direction. With `upToLowInfinite` and `upToHighInfinite`, the boxes reach to the
  // end of the model on that side. For a direction that is no axis only this call fails, and the run ignores it. Only
  // one direction can be set, by this function or by the next one.
  virtual HRESULT SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                        unsigned char upToHighInfinite) = 0;
  // Sets any direction, and the distances along it from `origin` at which all boxes begin and end. Where a limit is
  // null, a box begins or ends with its stretch.
  virtual HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                         double* top) = 0;
  // Sets how much larger the boxes are than the wires. `bottom` and `top` replace `value` below and above the wires,
  // along the direction, unless there are limits; both may be null.
  virtual HRESULT SetInflateValues(double value, double* bottom, double* top) = 0;
  // Returns an oriented box or a cloud of them. It then belongs to the caller: the next call returns null. Returns
  // null, too, if no run succeeded.
  virtual ZEOMathAdvancedBox* GetResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Returns null unless the body is made of wires alone.
ZEO_OPERATORS_API ZEOAdvancedBoundingBoxWireOper* ZEOCreateAdvancedBoundingBoxWireOper(
    ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration, ZEOBody* body);
