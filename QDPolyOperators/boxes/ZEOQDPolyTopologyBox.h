#pragma once

#include <array>
#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOGeoFactory;
class ZEOSoftwareConfiguration;

// The tightest box around a body, domain or cell: a box along the axes of the model, an oriented box, or a cloud with
// an oriented box for each domain of the body.
struct ZEOQDPolyTopologyBox {
  std::unique_ptr<ZEOMathAdvancedBox> box;  // null if there is nothing to enclose
  double margin = 0.0;                      // by which the box is larger than the meshes
};
ZEO_OPERATORS_API ZEOQDPolyTopologyBox ZEOQDPolyMakeTopologyBox(ZEOTopology& topology,
                                                                ZEOSoftwareConfiguration* configuration);

// Makes a solid for each part of a box. Returns E_FAIL for a box of another kind, or without parts.
ZEO_OPERATORS_API HRESULT ZEOQDPolyMakeCuboids(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration,
                                               const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids);

// For developers: saves `enclosed` together with these solids if the environment asks for it, and shows the solids if
// `isShown` is set. They remain in the factory.
void ZEOQDPolyShowCuboids(ZEOTopology& enclosed, ZEOSoftwareConfiguration* configuration, const ZEOMathAdvancedBox& box,
                          const char* operatorId, int isShown, const std::array<int, 3>& colour);
