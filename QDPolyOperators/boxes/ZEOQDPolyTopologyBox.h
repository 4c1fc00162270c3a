#pragma once

#include <array>
#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOGeoFactory;
class ZEOSoftwareConfiguration;

// The box that encloses a body, domain or cell most tightly: one along the axes of the model, an oriented one, or a
// cloud with an oriented box for each domain of the body.
struct ZEOQDPolyTopologyBox {
  std::unique_ptr<ZEOMathAdvancedBox> box;  // null when there is nothing to enclose
  double margin = 0.0;                      // by which it is wider than the meshes
};
ZEO_OPERATORS_API ZEOQDPolyTopologyBox ZEOQDPolyMakeTopologyBox(ZEOTopology& topology,
                                                                ZEOSoftwareConfiguration* configuration);

// A solid for each part of a box. E_FAIL for a box of another kind, or without parts.
ZEO_OPERATORS_API HRESULT ZEOQDPolyMakeCuboids(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration,
                                               const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids);

// For developers: saves what is enclosed with these solids when the environment asks for it, and shows them on demand.
// They stay in the factory.
void ZEOQDPolyShowCuboids(ZEOTopology& enclosed, ZEOSoftwareConfiguration* configuration, const ZEOMathAdvancedBox& box,
                          const char* operatorId, int isShown, const std::array<int, 3>& colour);
