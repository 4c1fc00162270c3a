#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOCircle;
class ZEOCone;
class ZEOCurve;
class ZEOCylinder;
class ZEOEdge;
class ZEOGeoFactory;
class ZEOGeoPolyFactory;
class ZEOIPolyCurve;
class ZEOIPolySurface;
class ZEOLine;
class ZEOPlane;
class ZEOPolyEdge;
class ZEOPolyMathCircleCurve;
class ZEOPolyMathConeSurface;
class ZEOPolyMathCurve;
class ZEOPolyMathCurveSupport;
class ZEOPolyMathCylinderSurface;
class ZEOPolyMathLineCurve;
class ZEOPolyMathPlaneSurface;
class ZEOPolyMathSphereSurface;
class ZEOPolyMathSurface;
class ZEOPolyMathSurfaceSupport;
class ZEOPolyMathTorusSurface;
class ZEOSphere;
class ZEOSurface;
class ZEOTolerance;
class ZEOTorus;

// Converts canonical supports (lines, circles, planes, cylinders …), which polylines and meshes can carry, into exact
// geometry and back, and finds these supports. Functions return null if there is no counterpart.
class ZEO_OPERATORS_API ZEOQDPolyCanonicalToolKit {
 public:
  // Without `factory`, no exact geometry can be created.
  ZEOQDPolyCanonicalToolKit(ZEOGeoFactory* factory, ZEOGeoPolyFactory* polyFactory,
                            ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyCanonicalToolKit(const ZEOQDPolyCanonicalToolKit&) = delete;
  ZEOQDPolyCanonicalToolKit& operator=(const ZEOQDPolyCanonicalToolKit&) = delete;

  void SetSoftwareConfig(ZEOSoftwareConfiguration& configuration);

  // Create exact geometry in the factory. `extent`, if given, is the polyline or mesh that defines how far it reaches.
  ZEOLine* CreateKVXLineFromPolyMathLine(const ZEOPolyMathLineCurve& line, const ZEOIPolyCurve* extent) const;
  ZEOCircle* CreateKVXCircleFromPolyMathCircle(const ZEOPolyMathCircleCurve& circle, const ZEOIPolyCurve* extent) const;
  ZEOCurve* CreateKVXCurveFromPolyMathCurve(const ZEOPolyMathCurve& curve, const ZEOIPolyCurve* extent) const;
  ZEOCurve* CreateKVXCurveFromPolyMathCurveLayer(const ZEOPolyMathCurveSupport* layer,
                                                 const ZEOIPolyCurve* extent) const;
  ZEOPlane* CreateKVXPlaneFromPolyMathPlane(const ZEOPolyMathPlaneSurface& plane) const;
  ZEOCylinder* CreateKVXCylinderFromPolyMathCylinder(const ZEOPolyMathCylinderSurface& cylinder,
                                                     const ZEOIPolySurface* extent) const;
  ZEOCone* CreateKVXConeFromPolyMathCone(const ZEOPolyMathConeSurface& cone, const ZEOIPolySurface* extent) const;
  ZEOSphere* CreateKVXSphereFromPolyMathSphere(const ZEOPolyMathSphereSurface& sphere) const;
  ZEOTorus* CreateKVXTorusFromPolyMathTorus(const ZEOPolyMathTorusSurface& torus) const;
  ZEOSurface* CreateKVXSurfaceFromPolyMathSurface(const ZEOPolyMathSurface& surface,
                                                  const ZEOIPolySurface* extent) const;
  ZEOSurface* CreateKVXSurfaceFromPolyMathSurfLayer(const ZEOPolyMathSurfaceSupport* layer,
                                                    const ZEOIPolySurface* extent) const;

  // Create supports for exact geometry. Layers are returned with a reference for the caller.
  std::unique_ptr<ZEOPolyMathLineCurve> CreatePolyMathLineFromKVXLine(const ZEOLine& line) const;
  std::unique_ptr<ZEOPolyMathCircleCurve> CreatePolyMathCircleFromKVXCircle(const ZEOCircle& circle) const;
  std::unique_ptr<ZEOPolyMathCurve> CreatePolyMathCurveFromKVXCurve(const ZEOCurve* curve) const;
  ZEOPolyMathCurveSupport* CreatePolyMathCurveLayerFromKVXCurve(const ZEOCurve* curve) const;
  std::unique_ptr<ZEOPolyMathPlaneSurface> CreatePolyMathPlaneFromKVXPlane(const ZEOPlane& plane) const;
  std::unique_ptr<ZEOPolyMathCylinderSurface> CreatePolyMathCylinderFromKVXCylinder(const ZEOCylinder& cylinder) const;
  std::unique_ptr<ZEOPolyMathConeSurface> CreatePolyMathConeFromKVXCone(const ZEOCone& cone) const;
  std::unique_ptr<ZEOPolyMathSphereSurface> CreatePolyMathSphereFromKVXSphere(const ZEOSphere& sphere) const;
  std::unique_ptr<ZEOPolyMathTorusSurface> CreatePolyMathTorusFromKVXTorus(const ZEOTorus& torus) const;
  std::unique_ptr<ZEOPolyMathSurface> CreatePolyMathSurfaceFromKVXSurface(const ZEOSurface* surface) const;
  ZEOPolyMathSurfaceSupport* CreatePolyMathSurfLayerFromKVXSurface(const ZEOSurface* surface) const;

  // Return the support that polyhedral geometry carries, otherwise one made from the exact geometry, if that is given.
  // Return it with a reference for the caller.
  ZEOPolyMathCurveSupport* RetrieveMathSupportAssociatedToPolyCurve(const ZEOIPolyCurve& curve, ZEOCurve* exact) const;
  ZEOPolyMathSurfaceSupport* RetrieveMathSupportAssociatedToPolySurface(const ZEOIPolySurface& surface,
                                                                        ZEOSurface* exact) const;
  ZEOPolyMathCurveSupport* RetrieveMathSupportAssociatedToPolyEdge(ZEOPolyEdge& edge) const;
  // For a polyhedral edge. With `create`, the support may be made from the edge's reference curve.
  ZEOPolyMathCurveSupport* RetrieveMathSupportAssociatedToKVXEdge(ZEOEdge& edge, unsigned char create) const;

 private:
  ZEOGeoFactory* _GeoFactory;                        // may be null
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;  // may be null
  const ZEOTolerance& _Tolerance;
  double _Resolution;
};
