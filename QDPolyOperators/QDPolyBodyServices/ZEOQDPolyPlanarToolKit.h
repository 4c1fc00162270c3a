#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOGeoPolyFactory;
class ZEOPlane;

// Finds the plane in which wires lie.
class ZEO_OPERATORS_API ZEOQDPolyPlanarToolKit {
 public:
  ZEOQDPolyPlanarToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  void SetSoftwareConfig(ZEOSoftwareConfiguration& configuration);

  // A plane on which the curve of an edge was made and near which all points of the wires lie; null when there is none.
  // The flag tells that all curves were made on it.
  ZEOPlane* RetrieveOriginalPlaneContainingAllInputWires(const ZEOListPtrZEOWire& wires,
                                                         unsigned char& isSupport) const;

 private:
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
};
