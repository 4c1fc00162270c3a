#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"

class ZEOMathAdvancedBox;
class ZEOMathDirection;
class ZEOTopology;

// Encloses a body, domain or cell, exact or polyhedral, in the tightest of three boxes: one along the axes of the
// model, one oriented box, or a cloud with an oriented box for each domain. Boxes have some room on all sides, ten
// resolutions at least.
class ZEO_OPERATORS_API ZEOAdvancedBoundingBoxOper : public ZEOQDPolyGeoOperator {
  ZEO_META_CLASS(ZEOAdvancedBoundingBoxOper, ZEOQDPolyGeoOperator)

 public:
  // Recorded, but without effect on the box.
  virtual void SetAdvancedModeDirection(const ZEOMathDirection& direction) = 0;
  // Belongs to the caller from then on: the next answer is null, as it is without a successful run.
  virtual ZEOMathAdvancedBox* GetResult() = 0;

 protected:
  using ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator;
};

// Null without factory or topology.
ZEO_OPERATORS_API ZEOAdvancedBoundingBoxOper* ZEOCreateAdvancedBoundingBoxOper(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOTopology* topology);
