#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOAdvancedBoundingBoxOper.h"

class ZEOQDPolyAdvancedBoxGeoExt;

// The operator behind ZEOAdvancedBoundingBoxOper.
class ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxGeoOper : public ZEOAdvancedBoundingBoxOper {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyAdvancedBoxGeoOper, ZEOAdvancedBoundingBoxOper, ZEOQDPolyAdvancedBoxGeoExt)

  void SetAdvancedModeDirection(const ZEOMathDirection& direction) override;
  ZEOMathAdvancedBox* GetResult() override;

  // Services on any box of the three kinds; E_FAIL for others.
  // Appends the volume of each part and sets the total.
  static HRESULT Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box, ZEORawColldouble& volumes, double& total);
  // A solid for each part, and one body with all of them. The volume may be null.
  static HRESULT CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                              const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids,
                                              double* volume);
  static ZEOBody* CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                   const ZEOMathAdvancedBox& box, double* volume);
};

ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxGeoOper* ZEOCreatePolyAdvancedBoxGeoOper(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOTopology* topology);
