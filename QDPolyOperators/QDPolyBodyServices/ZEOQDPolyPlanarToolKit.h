#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOGeoPolyFactory;
class ZEOMathPlane;
class ZEOPlane;

// Finds the plane in which wires and other objects lie.
class ZEO_OPERATORS_API ZEOQDPolyPlanarToolKit {
 public:
  ZEOQDPolyPlanarToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  void SetSoftwareConfig(ZEOSoftwareConfiguration& configuration);

  // Returns a plane on which the curve of an edge was made, if all points of the wires lie near it. Returns null if
  // there is none. `isSupport` receives whether all curves were made on that plane.
  ZEOPlane* RetrieveOriginalPlaneContainingAllInputWires(const ZEOListPtrZEOWire& wires,
                                                         unsigned char& isSupport) const;

  // Get the plane in which an object lies, or the nearest one to it. `isInPlane` receives whether the object really
  // lies there.

  // For wires, tries the plane on which they were made first.
  unsigned char RetrieveMathPlaneFromTopo(const ZEOTopology& topology, ZEOMathPlane& plane,
                                          unsigned char& isInPlane) const;
  // Uses only the oriented box of the object. For a volume, gets the plane perpendicular to the shortest side; returns
  // false if there is no single one. For a point or line, gets any plane through it, and for an object without a box
  // the default plane.
  unsigned char EstimateMathPlaneFromTopo(const ZEOTopology& topology, double tolerance, ZEOMathPlane& plane,
                                          unsigned char& isInPlane) const;

 private:
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
};
