#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyPlanarToolKit::ZEOQDPolyPlanarToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : _Factory(factory), _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

void ZEOQDPolyPlanarToolKit::SetSoftwareConfig(ZEOSoftwareConfiguration& configuration) {
  _SoftwareConfig = ZEORef<ZEOSoftwareConfiguration>::Share(&configuration);
}

namespace {

// The plane on which the curve was made, or null.
ZEOPlane* GetSupport(const ZEOGeoPolyCurve* curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(curve)) onPlane->GetSupports(planar, plane);
  return plane;
}

bool IsNearPlane(const ZEOGeoPolyCurve* curve, const ZEOMathPlane& plane, double tolerance) {
  if (!curve) return false;
  ZEOListValZEOMathPoint points;
  curve->GetPoints(&points);
  for (const ZEOMathPoint& point : points) {
    if (std::fabs(plane.GetSignedDistance(point)) > tolerance) return false;
  }
  return true;
}

}  // namespace

ZEOPlane* ZEOQDPolyPlanarToolKit::RetrieveOriginalPlaneContainingAllInputWires(const ZEOListPtrZEOWire& wires,
                                                                               unsigned char& isSupport) const {
  isSupport = 0;
  ZEOColl<const ZEOGeoPolyCurve*> curves;
  ZEOColl<ZEOPlane*> planes;
  int nbOnPlane = 0;
  for (const ZEOWire* wire : wires) {
    for (int i = 1; wire && i <= wire->GetNbEdges(); ++i) {
      curves.Append(wire->GetEdge(i)->GetPolyCurve());
      ZEOPlane* plane = GetSupport(curves.Last());
      if (!plane) continue;
      planes.AppendOnce(plane);
      ++nbOnPlane;
    }
  }
  if (planes.Size() == 1 && nbOnPlane == curves.Size()) {
    isSupport = 1;
    return planes[1];
  }
  for (ZEOPlane* plane : planes) {
    bool holdsAll = true;
    for (const ZEOGeoPolyCurve* curve : curves) {
      holdsAll = holdsAll && (GetSupport(curve) == plane ||
                              IsNearPlane(curve, plane->GetPlane(), _Factory.GetTolerance().GetResolution()));
    }
    if (holdsAll) return plane;
  }
  return nullptr;
}
