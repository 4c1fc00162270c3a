#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"

class ZEOMathAdvancedBox;
class ZEOMathDirection;
class ZEOTopology;

// Encloses a body, domain or cell, exact or polyhedral, in the tightest of three boxes: one along the axes of the
// model, one oriented box, or a cloud with an oriented box for each domain. All boxes have a margin of at least ten
// resolutions.
class ZEO_OPERATORS_API ZEOAdvancedBoundingBoxOper : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOAdvancedBoundingBoxOper, ZEOQDPolyGeoOperator)

 public:
  // Recorded, but without effect on the box.
  virtual void SetAdvancedModeDirection(const ZEOMathDirection& direction) = 0;
  // Returns the box of the last run. It then belongs to the caller: the next call returns null. Returns null, too, if
  // no run succeeded.
  virtual ZEOMathAdvancedBox* GetResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Returns null if the factory or the topology is missing.
ZEO_OPERATORS_API ZEOAdvancedBoundingBoxOper* ZEOCreateAdvancedBoundingBoxOper(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOTopology* topology);
