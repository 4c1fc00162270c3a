/*
 * Finds a plane for wires or for a whole topology. RetrieveMathPlaneFromTopo first looks for a
 * plane on which curves of the wires were made and which holds all the others, since this gives
 * the exact original. Failing that, it estimates a plane from the smallest box around the
 * topology. The flag isInPlane tells whether the topology lies in the plane found or the plane
 * only passes through its middle.
 */
#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyPlanarToolKit::ZEOQDPolyPlanarToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : _Factory(factory), _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

void ZEOQDPolyPlanarToolKit::SetSoftwareConfig(ZEOSoftwareConfiguration& configuration) {
  _SoftwareConfig = ZEORef<ZEOSoftwareConfiguration>::Share(&configuration);
}

namespace {

// Returns the plane on which the curve was made, or null.
ZEOPlane* GetSupport(const ZEOGeoPolyCurve* curve) {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(curve)) onPlane->GetSupports(planar, plane);
  return plane;
}

// Judges the curve by its points alone, on both sides of the plane. A missing curve fails.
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

// Returns null if no curve has a plane or no plane holds all curves. isSupport is set only if
// every curve was made on the plane returned, not if some are merely close to it.
ZEOPlane* ZEOQDPolyPlanarToolKit::RetrieveOriginalPlaneContainingAllInputWires(const ZEOListPtrZEOWire& wires,
                                                                               unsigned char& isSupport) const {
  isSupport = 0;
  ZEOColl<const ZEOGeoPolyCurve*> curves;
  ZEOColl<ZEOPlane*> planes;
  int nbOnPlane = 0;
  for (const ZEOWire* wire : wires) {
    // The test of the wire in the loop condition skips null entries.
    for (int i = 1; wire && i <= wire->GetNbEdges(); ++i) {
      curves.Append(wire->GetEdge(i)->GetPolyCurve());
      ZEOPlane* plane = GetSupport(curves.Last());
      if (!plane) continue;
      planes.AppendOnce(plane);
      ++nbOnPlane;
    }
  }
  // With four edges all made on one plane, nbOnPlane and the number of curves are both 4, and no
  // points need testing. If only three were made on it, the loop below tests the points of the
  // fourth.
  if (planes.Size() == 1 && nbOnPlane == curves.Size()) {
    isSupport = 1;
    return planes[1];
  }
  // Candidates are tried in the order in which the edges brought them, and the first that holds
  // all curves wins.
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

unsigned char ZEOQDPolyPlanarToolKit::RetrieveMathPlaneFromTopo(const ZEOTopology& topology, ZEOMathPlane& plane,
                                                                unsigned char& isInPlane) const {
  ZEOListPtrZEOWire wires;
  if (auto* wire = ZEOKVXCast<ZEOWire>(const_cast<ZEOTopology*>(&topology))) wires.Append(wire);
  if (const auto* body = ZEOKVXCast<ZEOBody>(&topology)) {
    // A domain that isn't a wire adds null. One null empties the list, because a plane found from
    // the wires alone might not hold the rest of the body. An empty list yields no original plane
    // and leads to the estimate.
    for (ZEODomain* domain : body->GetDomains()) wires.Append(ZEOKVXCast<ZEOWire>(domain));
    if (wires.Locate(nullptr)) wires.RemoveAll();
  }
  unsigned char isSupport = 0;
  if (const ZEOPlane* original = RetrieveOriginalPlaneContainingAllInputWires(wires, isSupport)) {
    plane = original->GetPlane();
    isInPlane = 1;
    return 1;
  }
  return EstimateMathPlaneFromTopo(topology, _Factory.GetTolerance().LargeResolutionForLengthTest(), plane, isInPlane);
}

// Writes the plane only on success; if no median plane is found, it returns 0 with isInPlane at 0
// and the plane unchanged.
unsigned char ZEOQDPolyPlanarToolKit::EstimateMathPlaneFromTopo(const ZEOTopology& topology, double tolerance,
                                                                ZEOMathPlane& plane, unsigned char& isInPlane) const {
  isInPlane = 1;
  ZEOMathPlane found;
  ZEOMathPoint point;
  ZEOMathLine line;
  ZEOMathOBB box;
  switch (ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(_SoftwareConfig.Get(), topology, tolerance, &point,
                                                                    &line, &found, &box)) {
    // All is in one point, so any plane through it will do: the default one is moved there.
    case 0:
      found.SetOrigin(point);
      break;
    case 1: {
      // All is on one line. The plane normal to the line supplies a direction across it, and with
      // the line's own direction this spans a plane that contains the line.
      const ZEOMathPlane across(line.GetOrigin(), line.GetDirection());
      found.Set(line.GetOrigin(), line.GetDirection(), across.GetFirstDirection());
      break;
    }
    // The topology has thickness, so no plane holds it. Dimension 2 has no case, as `found` was
    // already handed to the computation of the box.
    case 3:
      isInPlane = 0;
      if (!ZEOQDPolyBasicGeoServices::ComputeMedianPlane(_SoftwareConfig.Get(), box, tolerance, found)) return 0;
      break;
  }
  plane = found;
  return 1;
}
