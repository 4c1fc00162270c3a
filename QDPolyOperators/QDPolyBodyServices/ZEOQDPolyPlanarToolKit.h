#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOGeoPolyFactory;
class ZEOMathPlane;
class ZEOPlane;

// Finds the plane in which wires and other things lie.
class ZEO_OPERATORS_API ZEOQDPolyPlanarToolKit {
 public:
  ZEOQDPolyPlanarToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  void SetSoftwareConfig(ZEOSoftwareConfiguration& configuration);

  // A plane on which the curve of an edge was made and near which all points of the wires lie; null when there is none.
  // The flag tells that all curves were made on it.
  ZEOPlane* RetrieveOriginalPlaneContainingAllInputWires(const ZEOListPtrZEOWire& wires,
                                                         unsigned char& isSupport) const;

  // The plane in which a thing lies, or the nearest to it. The flag tells whether it really lies there.

  // For wires first the plane on which they were made.
  unsigned char RetrieveMathPlaneFromTopo(const ZEOTopology& topology, ZEOMathPlane& plane,
                                          unsigned char& isInPlane) const;
  // By its oriented box alone: for a volume across the shortest length, and no when there is none. Some plane through a
  // point or line; the default one for what has no box.
  unsigned char EstimateMathPlaneFromTopo(const ZEOTopology& topology, double tolerance, ZEOMathPlane& plane,
                                          unsigned char& isInPlane) const;

 private:
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
};
