#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "public/ZEOAdvancedBoundingBoxOper.h"

class ZEOQDPolyAdvancedBoxGeoExt;

// Implements ZEOAdvancedBoundingBoxOper.
class ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxGeoOper : public ZEOAdvancedBoundingBoxOper {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyAdvancedBoxGeoOper, ZEOAdvancedBoundingBoxOper, ZEOQDPolyAdvancedBoxGeoExt)

  void SetAdvancedModeDirection(const ZEOMathDirection& direction) override;
  ZEOMathAdvancedBox* GetResult() override;

  // These static functions work on boxes of the three kinds, and return E_FAIL, or null, for others. The first one
  // appends the volume of each part, and sets the total.
  static HRESULT Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box, ZEORawColldouble& volumes, double& total);
  // These make a solid for each part, or one body with all these solids. `volume` may be null.
  static HRESULT CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                              const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids,
                                              double* volume);
  static ZEOBody* CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                   const ZEOMathAdvancedBox& box, double* volume);
};

ZEO_OPERATORS_API ZEOQDPolyAdvancedBoxGeoOper* ZEOCreatePolyAdvancedBoxGeoOper(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOTopology* topology);
