/*
 * Converts lines, circles, planes, cylinders, spheres, cones and tori between exact geometry and
 * the mathematical supports of polyhedral geometry. General methods find the type by casts, pass
 * the object to the method for that type and give null for other types. Making exact objects needs
 * the factory and gives null without it; making supports doesn't. Supports don't store limits, so
 * exact lines, cylinders and cones can take theirs from a polyhedral extent projected onto their
 * line or axis. The Retrieve methods prefer a stored support and turn to the exact geometry if
 * there is none.
 */
#include "QDPolyBodyServices/ZEOQDPolyCanonicalToolKit.h"

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyEdgeCurveIterator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Size of exact surfaces without a mesh, in resolutions. Supports don't store how far they extend.
constexpr double DefaultExtent = 10000.0;

// The interval of a line onto which points are projected.
class Stretch {
 public:
  explicit Stretch(const ZEOMathLine& line) : _line(line) {}

  void Add(const ZEOMathPoint& point) {
    const double foot = _line.Project(point);
    // The first point sets both ends, so the initial zeros don't count. Feet at 5, 2 and 9 give 2
    // to 9; starting from zero would give 0 to 9.
    _low = _nbPoints ? std::min(_low, foot) : foot;
    _high = _nbPoints ? std::max(_high, foot) : foot;
    ++_nbPoints;
  }
  // Returns false, and writes nothing, if there were fewer points.
  bool GetEnds(int leastPoints, double& low, double& high) const {
    if (_nbPoints < leastPoints) return false;
    low = _low;
    high = _high;
    return true;
  }

 private:
  // Kept by reference, so the line must outlive this object.
  const ZEOMathLine& _line;
  double _low = 0.0, _high = 0.0;
  int _nbPoints = 0;
};

// Vertices without a readable position are passed over. At least two must remain, or low and high
// are left as they were.
bool ProjectPolyCurveOnLine(const ZEOIPolyCurve& curve, const ZEOMathLine& line, double& low, double& high) {
  Stretch stretch(line);
  ZEOMathPoint point;
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    if (curve.GetVertexPosition(rank, point) == S_OK) stretch.Add(point);
  }
  return stretch.GetEnds(2, low, high);
}

// Gives false without a mesh or with fewer than three readable vertices, the least that a triangle
// needs. Callers then keep their own limits.
bool ProjectPolySurfOnLine(const ZEOIPolySurface& surface, const ZEOMathLine& line, double& low, double& high) {
  const ZEOIPolyMesh* mesh = surface.GetMesh();
  if (!mesh) return false;
  Stretch stretch(line);
  ZEOMathPoint point;
  ZEORef<ZEOIPolyMeshVertexIterator> vertex;
  for (mesh->GetVertexIterator(vertex.Out()); !vertex->End(); ++*vertex) {
    if (mesh->GetVertexPosition(vertex->GetVertexId(), point) == S_OK) stretch.Add(point);
  }
  return stretch.GetEnds(3, low, high);
}

// Returns the frame about the axis of a cylinder or torus: its base axes if they are valid, otherwise any.
template <class Support>
ZEOMathAxis GetAxisOf(const Support& support) {
  ZEOMathDirection first, second;
  support.GetBaseAxes(first, second);
  ZEOMathAxis axis;
  // The axes are read above in any case but used only if the support declares them and they form a
  // frame. The other frame has the same centre and axis, but its angles may start elsewhere.
  const bool fits = support.HasBaseAxes() && axis.Set(support.GetCentre(), first, second, support.GetAxis()) == S_OK;
  return fits ? axis : ZEOMathPlane(support.GetCentre(), support.GetAxis()).GetAxis();
}

}  // namespace

// Without a factory the default tolerance applies. _Resolution is read from _Tolerance, so
// _Tolerance has to be declared first in the class.
ZEOQDPolyCanonicalToolKit::ZEOQDPolyCanonicalToolKit(ZEOGeoFactory* factory, ZEOGeoPolyFactory*,
                                                     ZEOSoftwareConfiguration* configuration)
    : _GeoFactory(factory),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Tolerance(factory ? factory->GetTolerance() : ZEOGetDefaultTolerance()),
      _Resolution(_Tolerance.GetResolution()) {}

void ZEOQDPolyCanonicalToolKit::SetSoftwareConfig(ZEOSoftwareConfiguration& configuration) {
  _SoftwareConfig = ZEORef<ZEOSoftwareConfiguration>::Share(&configuration);
}

// ---------------------------------------------------------------------------------------------------------------------
// Exact curves

ZEOCurve* ZEOQDPolyCanonicalToolKit::CreateKVXCurveFromPolyMathCurveLayer(const ZEOPolyMathCurveSupport* layer,
                                                                          const ZEOIPolyCurve* extent) const {
  return layer ? CreateKVXCurveFromPolyMathCurve(layer->GetCurve(), extent) : nullptr;
}

// Curves other than lines and circles give null.
ZEOCurve* ZEOQDPolyCanonicalToolKit::CreateKVXCurveFromPolyMathCurve(const ZEOPolyMathCurve& curve,
                                                                     const ZEOIPolyCurve* extent) const {
  if (auto* line = curve.CastToLine()) return CreateKVXLineFromPolyMathLine(*line, extent);
  if (auto* circle = curve.CastToCircle()) return CreateKVXCircleFromPolyMathCircle(*circle, extent);
  return nullptr;
}

// Without a usable extent the line keeps its own ends. Otherwise it is shortened or lengthened to
// the extent: a line from x = 0 to 1 with vertices at -2 and 5 becomes one from -2 to 5.
ZEOLine* ZEOQDPolyCanonicalToolKit::CreateKVXLineFromPolyMathLine(const ZEOPolyMathLineCurve& line,
                                                                  const ZEOIPolyCurve* extent) const {
  if (!_GeoFactory) return nullptr;
  ZEOMathPoint start = line.GetStart(), end = line.GetEnd();
  ZEOMathLine mathLine;
  double low, high;
  // The order of these tests matters: low and high have no value until the projection succeeds,
  // and it needs the line set before.
  if (extent && mathLine.Set(start, end) == S_OK && ProjectPolyCurveOnLine(*extent, mathLine, low, high)) {
    mathLine.EvalPoint(low, start);
    mathLine.EvalPoint(high, end);
  }
  return _GeoFactory->CreateLine(start, end);
}

// Makes the circle without using the extent.
ZEOCircle* ZEOQDPolyCanonicalToolKit::CreateKVXCircleFromPolyMathCircle(const ZEOPolyMathCircleCurve& circle,
                                                                        const ZEOIPolyCurve*) const {
  if (!_GeoFactory) return nullptr;
  ZEOMathDirection first, second;
  circle.GetBaseAxes(first, second);
  ZEOMathPlane plane;
  // The base axes set where angles start, but they also set the normal of the plane. If it doesn't
  // agree with the axis of the circle, the circle would be tilted or run the other way round, so
  // the axes are given up and centre and axis alone define the plane.
  const bool fits = circle.HasBaseAxes() && plane.Set(circle.GetCentre(), first, second) == S_OK &&
                    plane.GetNormal().GetAngleTo(circle.GetAxis()) <= _Tolerance.LargeEpsgForAngleTest();
  if (!fits) plane = ZEOMathPlane(circle.GetCentre(), circle.GetAxis());
  return _GeoFactory->CreateCircle(plane, circle.GetRadius());
}

// ---------------------------------------------------------------------------------------------------------------------
// Exact surfaces

ZEOSurface* ZEOQDPolyCanonicalToolKit::CreateKVXSurfaceFromPolyMathSurfLayer(const ZEOPolyMathSurfaceSupport* layer,
                                                                             const ZEOIPolySurface* extent) const {
  return layer ? CreateKVXSurfaceFromPolyMathSurface(layer->GetSurface(), extent) : nullptr;
}

// The extent goes to cylinders and cones, which need limits along their axis. The other types are
// made without it.
ZEOSurface* ZEOQDPolyCanonicalToolKit::CreateKVXSurfaceFromPolyMathSurface(const ZEOPolyMathSurface& surface,
                                                                           const ZEOIPolySurface* extent) const {
  if (auto* plane = surface.CastToPlane()) return CreateKVXPlaneFromPolyMathPlane(*plane);
  if (auto* cylinder = surface.CastToCylinder()) return CreateKVXCylinderFromPolyMathCylinder(*cylinder, extent);
  if (auto* sphere = surface.CastToSphere()) return CreateKVXSphereFromPolyMathSphere(*sphere);
  if (auto* torus = surface.CastToTorus()) return CreateKVXTorusFromPolyMathTorus(*torus);
  if (auto* cone = surface.CastToCone()) return CreateKVXConeFromPolyMathCone(*cone, extent);
  return nullptr;
}

ZEOPlane* ZEOQDPolyCanonicalToolKit::CreateKVXPlaneFromPolyMathPlane(const ZEOPolyMathPlaneSurface& plane) const {
  if (!_GeoFactory) return nullptr;
  return _GeoFactory->CreatePlane(ZEOMathPlane(plane.GetOrigin(), plane.GetU(), plane.GetV()));
}

ZEOCylinder* ZEOQDPolyCanonicalToolKit::CreateKVXCylinderFromPolyMathCylinder(
    const ZEOPolyMathCylinderSurface& cylinder, const ZEOIPolySurface* extent) const {
  // A radius within the resolution can't be told from a line, so no cylinder is made.
  if (!_GeoFactory || cylinder.GetRadius() <= _Resolution) return nullptr;
  const ZEOMathAxis axis = GetAxisOf(cylinder);
  // These limits hold unless the extent gives others. With a resolution of 0.001 they are -10 and
  // 10.
  double low = -DefaultExtent * _Resolution, high = -low;
  // The result needs no test, because a failed projection leaves low and high unchanged. The line
  // starts at the origin of the axis, so the limits are measured from there.
  if (extent) ProjectPolySurfOnLine(*extent, ZEOMathLine(axis.GetOrigin(), axis.GetThirdDirection()), low, high);
  return _GeoFactory->CreateCylinder(axis, cylinder.GetRadius(), low, high, 0.0, 2 * ZEOPI);
}

ZEOSphere* ZEOQDPolyCanonicalToolKit::CreateKVXSphereFromPolyMathSphere(const ZEOPolyMathSphereSurface& sphere) const {
  if (!_GeoFactory || sphere.GetRadius() <= _Resolution) return nullptr;
  ZEOMathDirection first, second, third;
  sphere.GetBaseAxes(first, second, third);
  ZEOMathAxis axis;
  const bool fits = sphere.HasBaseAxes() && axis.Set(sphere.GetCentre(), first, second, third) == S_OK;
  // Any frame describes the same sphere; only its angles start elsewhere.
  if (!fits) axis.Set(sphere.GetCentre(), ZEOMathI, ZEOMathJ, ZEOMathK);
  return _GeoFactory->CreateSphere(axis, sphere.GetRadius());
}

ZEOTorus* ZEOQDPolyCanonicalToolKit::CreateKVXTorusFromPolyMathTorus(const ZEOPolyMathTorusSurface& torus) const {
  // Both radii must exceed the resolution, since the torus would otherwise shrink to a circle or
  // lose its ring.
  if (!_GeoFactory || torus.GetMainRadius() <= _Resolution || torus.GetSecondRadius() <= _Resolution) return nullptr;
  return _GeoFactory->CreateTorus(GetAxisOf(torus), torus.GetMainRadius(), 0.0, 2 * ZEOPI, torus.GetSecondRadius(), 0.0,
                                  2 * ZEOPI);
}

// Gives null for a cone without base axes, even though a frame could be made from apex and axis.
// The result is placed by a frame on the axis, with the radius that the cone has there.
ZEOCone* ZEOQDPolyCanonicalToolKit::CreateKVXConeFromPolyMathCone(const ZEOPolyMathConeSurface& cone,
                                                                  const ZEOIPolySurface* extent) const {
  const double halfAngle = cone.GetHalfAngle(), angleTolerance = _Tolerance.LargeEpsgForAngleTest();
  if (!_GeoFactory || !cone.HasBaseAxes()) return nullptr;
  // Near a right angle the cone flattens into a plane, and its tangent and slant grow without
  // bound. Near zero it closes onto its axis.
  if (ZEOPIBY2 - halfAngle <= angleTolerance || halfAngle <= angleTolerance) return nullptr;

  // Uses the base axes if their origin lies on the cone's axis, inside the cone, otherwise a frame far from the apex.
  const ZEOMathPlane atApex(cone.GetApex(), cone.GetAxis());
  ZEOMathPoint origin;
  ZEOMathDirection first, second;
  cone.GetBaseAxes(origin, first, second);
  // The height is signed: a negative value means that the origin lies behind the apex, where the
  // axis points away from it.
  double u, v, height = (origin - cone.GetApex()) * cone.GetAxis();
  atApex.Project(origin, u, v);
  ZEOMathAxis axis;
  // The projections u and v show how far the origin lies off the axis. A height below the
  // resolution would put the frame at the apex, where the radius vanishes.
  const bool fits = std::fabs(u) <= _Resolution && std::fabs(v) <= _Resolution && height >= _Resolution &&
                    axis.Set(origin, first, second, cone.GetAxis()) == S_OK;
  if (!fits) {
    // The height must change along with the frame, as the radius and the lower limit are computed
    // from it.
    height = DefaultExtent * _Resolution;
    ZEOMathPlane far = atApex;
    far.SetOrigin(cone.GetApex() + height * atApex.GetNormal());
    axis = far.GetAxis();
  }

  // Limits are measured along the lines of the cone.
  const double slant = 1.0 / std::cos(halfAngle);
  // The lower limit is the apex itself: with a height of 3 and a factor of 2, it lies 6 back from
  // the frame along the line.
  double start = -height * slant, end = DefaultExtent * _Resolution;
  double low, high;
  const ZEOMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  // The feet are measured from the origin of the frame. Feet at -1 and 4 with a factor of 2 give
  // limits of -2 and 8.
  if (extent && ProjectPolySurfOnLine(*extent, line, low, high)) {
    start = low * slant;
    end = high * slant;
  }
  // The radius belongs to the frame's origin, not to the limits. The half angle is turned into the
  // angle to the plane across the axis, and CreatePolyMathConeFromKVXCone turns it back.
  return _GeoFactory->CreateCone(axis, height * std::tan(halfAngle), ZEOPIBY2 - halfAngle, 0.0, 2 * ZEOPI, start, end);
}

// ---------------------------------------------------------------------------------------------------------------------
// Supports of exact curves

ZEOPolyMathCurveSupport* ZEOQDPolyCanonicalToolKit::CreatePolyMathCurveLayerFromKVXCurve(const ZEOCurve* curve) const {
  // The release passes ownership of the curve on to New. For a type without a support, New is
  // given null.
  return ZEOPolyMathCurveSupport::New(CreatePolyMathCurveFromKVXCurve(curve).release());
}

std::unique_ptr<ZEOPolyMathCurve> ZEOQDPolyCanonicalToolKit::CreatePolyMathCurveFromKVXCurve(
    const ZEOCurve* curve) const {
  // RetrieveMathSupportAssociatedToPolyCurve can pass null down to here, so the casts have to cope
  // with it.
  if (auto* line = ZEOKVXCast<ZEOLine>(curve)) return CreatePolyMathLineFromKVXLine(*line);
  if (auto* circle = ZEOKVXCast<ZEOCircle>(curve)) return CreatePolyMathCircleFromKVXCircle(*circle);
  return nullptr;
}

// Lines that are too short are lengthened, as two points that nearly coincide give no reliable
// direction.
std::unique_ptr<ZEOPolyMathLineCurve> ZEOQDPolyCanonicalToolKit::CreatePolyMathLineFromKVXLine(
    const ZEOLine& line) const {
  ZEOMathPoint start = line.PointAt(line.GetStart()), end = line.PointAt(line.GetEnd());
  if (start.SquareDistanceTo(end) < _Tolerance.SquareResolutionForLengthTest()) {
    const ZEOMathPoint middle = 0.5 * start + 0.5 * end;
    // The direction comes from the exact line, not from its ends. The new line is centred on the
    // old one and twice the large resolution long.
    const ZEOMathVector half = _Tolerance.LargeResolutionForLengthTest() * line.GetLine().GetDirection();
    start = middle - half;
    end = middle + half;
  }
  return std::make_unique<ZEOPolyMathLineCurve>(start, end);
}

std::unique_ptr<ZEOPolyMathCircleCurve> ZEOQDPolyCanonicalToolKit::CreatePolyMathCircleFromKVXCircle(
    const ZEOCircle& circle) const {
  const ZEOMathPlane& plane = circle.GetPlane();
  auto support = std::make_unique<ZEOPolyMathCircleCurve>(plane.GetOrigin(), plane.GetNormal(), circle.GetRadius());
  // Keeps the start of the angles, so that CreateKVXCircleFromPolyMathCircle can restore the same
  // plane.
  support->SetBaseAxes(plane.GetFirstDirection(), plane.GetSecondDirection());
  return support;
}

// ---------------------------------------------------------------------------------------------------------------------
// Supports of exact surfaces

ZEOPolyMathSurfaceSupport* ZEOQDPolyCanonicalToolKit::CreatePolyMathSurfLayerFromKVXSurface(
    const ZEOSurface* surface) const {
  return ZEOPolyMathSurfaceSupport::New(CreatePolyMathSurfaceFromKVXSurface(surface).release());
}

std::unique_ptr<ZEOPolyMathSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathSurfaceFromKVXSurface(
    const ZEOSurface* surface) const {
  // The type is taken from the base geometry, not from the surface itself. A null surface gives a
  // null base.
  const ZEOGeometry* base = surface ? surface->GetBaseGeometry() : nullptr;
  if (auto* plane = ZEOKVXCast<ZEOPlane>(base)) return CreatePolyMathPlaneFromKVXPlane(*plane);
  if (auto* cylinder = ZEOKVXCast<ZEOCylinder>(base)) return CreatePolyMathCylinderFromKVXCylinder(*cylinder);
  if (auto* sphere = ZEOKVXCast<ZEOSphere>(base)) return CreatePolyMathSphereFromKVXSphere(*sphere);
  if (auto* cone = ZEOKVXCast<ZEOCone>(base)) return CreatePolyMathConeFromKVXCone(*cone);
  if (auto* torus = ZEOKVXCast<ZEOTorus>(base)) return CreatePolyMathTorusFromKVXTorus(*torus);
  return nullptr;
}

std::unique_ptr<ZEOPolyMathPlaneSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathPlaneFromKVXPlane(
    const ZEOPlane& plane) const {
  const ZEOMathPlane& mathPlane = plane.GetPlane();
  return std::make_unique<ZEOPolyMathPlaneSurface>(mathPlane.GetOrigin(), mathPlane.GetFirstDirection(),
                                                   mathPlane.GetSecondDirection());
}

// The limits along the axis are not carried over, so converting back needs an extent to restore
// them. The base axes keep the start of the angles.
std::unique_ptr<ZEOPolyMathCylinderSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathCylinderFromKVXCylinder(
    const ZEOCylinder& cylinder) const {
  ZEOMathAxis axis;
  cylinder.GetAxis(axis);
  auto support =
      std::make_unique<ZEOPolyMathCylinderSurface>(cylinder.GetRadius(), axis.GetOrigin(), axis.GetThirdDirection());
  support->SetBaseAxes(axis.GetFirstDirection(), axis.GetSecondDirection());
  return support;
}

std::unique_ptr<ZEOPolyMathSphereSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathSphereFromKVXSphere(
    const ZEOSphere& sphere) const {
  ZEOMathAxis axis;
  sphere.GetAxis(axis);
  auto support = std::make_unique<ZEOPolyMathSphereSurface>(sphere.GetRadius(), axis.GetOrigin());
  support->SetBaseAxes(axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection());
  return support;
}

std::unique_ptr<ZEOPolyMathConeSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathConeFromKVXCone(
    const ZEOCone& cone) const {
  ZEOMathAxis axis;
  cone.GetAxis(axis);
  // An exact cone stores the angle between its lines and the plane perpendicular to its axis.
  auto support =
      std::make_unique<ZEOPolyMathConeSurface>(cone.GetApex(), ZEOPIBY2 - cone.GetAngle(), axis.GetThirdDirection());
  // The origin is passed along with the directions because the frame of a cone needn't lie at its
  // apex. CreateKVXConeFromPolyMathCone uses its height above the apex to find the radius.
  support->SetBaseAxes(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection());
  return support;
}

std::unique_ptr<ZEOPolyMathTorusSurface> ZEOQDPolyCanonicalToolKit::CreatePolyMathTorusFromKVXTorus(
    const ZEOTorus& torus) const {
  ZEOMathAxis axis;
  torus.GetAxis(axis);
  auto support = std::make_unique<ZEOPolyMathTorusSurface>(torus.GetMainRadius(), torus.GetSecondRadius(),
                                                           axis.GetOrigin(), axis.GetThirdDirection());
  // GetAxisOf reads these axes on the way back, which keeps the start of the angles around the
  // axis.
  support->SetBaseAxes(axis.GetFirstDirection(), axis.GetSecondDirection());
  return support;
}

// ---------------------------------------------------------------------------------------------------------------------
// Supports stored with polyhedral geometry

ZEOPolyMathCurveSupport* ZEOQDPolyCanonicalToolKit::RetrieveMathSupportAssociatedToPolyEdge(ZEOPolyEdge& edge) const {
  for (ZEOQDPolyEdgeCurveIterator it(&edge); !it.End(); ++it) {
    if (auto* support = RetrieveMathSupportAssociatedToPolyCurve(*it.GetCurve(), nullptr)) return support;
  }
  return nullptr;
}

// Gives null for an edge without a polyhedral curve. The reference curve is handed over only if
// create is set; otherwise a stored support is what the search can find.
ZEOPolyMathCurveSupport* ZEOQDPolyCanonicalToolKit::RetrieveMathSupportAssociatedToKVXEdge(ZEOEdge& edge,
                                                                                           unsigned char create) const {
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  if (!curve) return nullptr;
  return RetrieveMathSupportAssociatedToPolyCurve(*curve->GetPolyCurve(),
                                                  create ? curve->GetReferenceCurve() : nullptr);
}

ZEOPolyMathCurveSupport* ZEOQDPolyCanonicalToolKit::RetrieveMathSupportAssociatedToPolyCurve(const ZEOIPolyCurve& curve,
                                                                                             ZEOCurve* exact) const {
  ZEOPolyMathCurveSupport* support = nullptr;
  // A stored support wins even if an exact curve is given, so the exact curve isn't looked at in
  // that case.
  return curve.GetMathSupport(support) == S_OK ? support : CreatePolyMathCurveLayerFromKVXCurve(exact);
}

ZEOPolyMathSurfaceSupport* ZEOQDPolyCanonicalToolKit::RetrieveMathSupportAssociatedToPolySurface(
    const ZEOIPolySurface& surface, ZEOSurface* exact) const {
  ZEOPolyMathSurfaceSupport* support = nullptr;
  // The exact surface serves only if the polyhedral one has no support, and may be null, as
  // CreatePolyMathSurfaceFromKVXSurface tests for that.
  return surface.GetMathSupport(support) == S_OK ? support : CreatePolyMathSurfLayerFromKVXSurface(exact);
}
