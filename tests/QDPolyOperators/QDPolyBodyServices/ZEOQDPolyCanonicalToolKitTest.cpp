/*
 * Converts surfaces and curves between exact geometry and the mathematical supports of polyhedral
 * geometry. Most tests send a shape one way or both ways and compare axes, radii, points or
 * limits. A mesh or polyline can be passed along to tell how far an unbounded support should
 * extend. The last test looks for supports that are attached to edges, or can be made for them.
 */
#include "QDPolyBodyServices/ZEOQDPolyCanonicalToolKit.h"

#include <gmock/gmock.h>

#include "QDPolyBodyServices/ZEOQDPolyEdgeCurveIterator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

namespace {

class CanonicalToolKit : public Test {
 protected:
  Factory factory;
  // Has to be declared after factory, because members are initialized in this order and the kit
  // takes the factory's pointer.
  ZEOQDPolyCanonicalToolKit kit{factory.Get(), nullptr, nullptr};
};

// The origin isn't zero and the directions are permuted, so a conversion that loses the position
// or falls back to the standard axes is noticed.
ZEOMathAxis MakeAxis() {
  ZEOMathAxis axis;
  axis.Set({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
  return axis;
}

// Projects the point onto the surface and measures the distance to the foot. The limits have to be
// read first, as the projection takes them.
double GetDistance(const ZEOMathPoint& point, const ZEOSurface& surface) {
  ZEOSurLimits limits;
  ZEOSurParam foot;
  ZEOMathPoint onSurface;
  surface.GetLimits(limits);
  surface.ProjectPoint(point, limits, foot);
  surface.EvalPoint(foot, onSurface);
  return point.DistanceTo(onSurface);
}

}  // namespace

TEST_F(CanonicalToolKit, SurfacesComeBack) {
  const ZEOMathAxis axis = MakeAxis();
  ZEOSurface* const surfaces[] = {
      factory->CreatePlane(ZEOMathPlane(axis.GetOrigin(), {1, 0, 0}, {0, 0, 1})),
      factory->CreateCylinder(axis, 2, -3, 4, 0, ZEOPI),
      factory->CreateSphere(axis, 2),
      factory->CreateCone(axis, 2, 1.1, 0, ZEOPI, -1, 3),
      factory->CreateTorus(axis, 5, 0, ZEOPI, 2, 0, ZEOPI),
  };
  for (ZEOSurface* surface : surfaces) {
    SCOPED_TRACE(surface->GetTypeName());
    const ZEORef support(kit.CreatePolyMathSurfLayerFromKVXSurface(surface));
    ASSERT_TRUE(support);
    const ZEOSurface* back = kit.CreateKVXSurfaceFromPolyMathSurfLayer(support.Get(), nullptr);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->GetKind(), surface->GetKind());
    ZEOMathAxis before, after;
    surface->GetAxis(before);
    back->GetAxis(after);
    EXPECT_EQ(before, after);
    // Points are compared rather than parameters, so the surface that comes back may be
    // parametrized differently. For u = 1.2, the point is taken at v = 0.7.
    for (const double u : {0.0, 0.3, 1.2}) {
      ZEOMathPoint point;
      surface->EvalPoint(ZEOSurParam(u, u - 0.5, surface), point);
      EXPECT_LT(GetDistance(point, *back), 1e-9);
    }
  }
  // Without a surface, or without a factory to create one, the answer is null and not a crash.
  EXPECT_FALSE(kit.CreatePolyMathSurfLayerFromKVXSurface(nullptr));
  EXPECT_FALSE(ZEOQDPolyCanonicalToolKit(nullptr, nullptr, nullptr)
                   .CreateKVXSphereFromPolyMathSphere(ZEOPolyMathSphereSurface(1, {0, 0, 0})));
}

TEST_F(CanonicalToolKit, MeshTellsTheExtent) {
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  mesh->AddVertex({0, 0, -5});
  mesh->AddVertex({1, 0, 7});
  const ZEOPolyMathCylinderSurface cylinder(1, {0, 0, 0}, ZEOMathK);
  ZEOSurLimits limits;
  kit.CreateKVXCylinderFromPolyMathCylinder(cylinder, mesh.Get())->GetLimits(limits);
  // With only two vertices the mesh is not used: the upper limit is 10, although the highest
  // vertex is at 7.
  EXPECT_DOUBLE_EQ(limits.vmax, 10) << "two points tell nothing";
  // Its height 2 lies between the other two, so this vertex changes the number of points but not
  // their extent, which now gives the limits -5 and 7.
  mesh->AddVertex({0, 1, 2});
  kit.CreateKVXCylinderFromPolyMathCylinder(cylinder, mesh.Get())->GetLimits(limits);
  EXPECT_DOUBLE_EQ(limits.vmin, -5);
  EXPECT_DOUBLE_EQ(limits.vmax, 7);

  // On a cone, the limits are measured along its lines.
  ZEOPolyMathConeSurface cone({0, 0, -10}, ZEOPI / 3, ZEOMathK);
  cone.SetBaseAxes({0, 0, 0}, ZEOMathI, ZEOMathJ);
  kit.CreateKVXConeFromPolyMathCone(cone, mesh.Get())->GetLimits(limits);
  // The half angle is 60 degrees, and the lines of the cone are 1 / cos(60) = 2 times as long as
  // their height. The heights -5 and 7, measured from the base origin, become -10 and 14.
  EXPECT_NEAR(limits.vmin, -10, 1e-12);
  EXPECT_NEAR(limits.vmax, 14, 1e-12);
}

TEST_F(CanonicalToolKit, ConesNeedAFrameInside) {
  // At 45 degrees, the radius equals the height above the apex, so an origin 3 above it gives 3.
  // An origin beside the axis or behind the apex can't be the centre of a base circle; the cone is
  // then built with radius 10 instead, with its apex where it was. Angles near 0 or at 90 degrees
  // give no cone.
  const struct {
    const char* name;
    double halfAngle;
    ZEOMathPoint origin;
    double radius;  // 0 if there is no cone
  } cases[] = {
      {"on the axis", ZEOPI / 4, {0, 0, 3}, 3},
      {"beside the axis", ZEOPI / 4, {0, 0.1, 3}, 10},
      {"behind the apex", ZEOPI / 4, {0, 0, -3}, 10},
      {"flat", ZEOPIBY2, {0, 0, 3}, 0},
      {"needle", 1e-4, {0, 0, 3}, 0},
  };
  for (const auto& [name, halfAngle, origin, radius] : cases) {
    SCOPED_TRACE(name);
    ZEOPolyMathConeSurface cone({0, 0, 0}, halfAngle, ZEOMathK);
    // The same cone is asked for before and after its base axes are set, so the missing axes alone
    // explain the null.
    EXPECT_FALSE(kit.CreateKVXConeFromPolyMathCone(cone, nullptr)) << "no base axes";
    cone.SetBaseAxes(origin, ZEOMathI, ZEOMathJ);
    const ZEOCone* exact = kit.CreateKVXConeFromPolyMathCone(cone, nullptr);
    ASSERT_EQ(exact != nullptr, radius > 0);
    // Null is the expected answer for the flat cone and the needle, and there is nothing more to
    // compare.
    if (!exact) continue;
    EXPECT_NEAR(exact->GetRadius(), radius, 1e-9);
    EXPECT_LT(exact->GetApex().DistanceTo({0, 0, 0}), 1e-9);
  }
}

TEST_F(CanonicalToolKit, Curves) {
  const ZEORef extent(ZEOPolyCreatePolyLine({{0, 5, 0}, {7, 5, 0}, {3, 5, 0}}));
  const ZEOLine* line = kit.CreateKVXLineFromPolyMathLine({{1, 5, 0}, {3, 5, 0}}, extent.Get());
  // The ends are the extremes of the polyline along the line, 0 and 7. Neither its last point, at
  // 3, nor the points that define the line, at 1 and 3, limit it.
  EXPECT_EQ(line->PointAt(line->GetStart()), ZEOMathPoint(0, 5, 0));
  EXPECT_EQ(line->PointAt(line->GetEnd()), ZEOMathPoint(7, 5, 0));

  // A line that is too short to give a direction is extended.
  const auto support = kit.CreatePolyMathLineFromKVXLine(*factory->CreateLine({1, 0, 0}, ZEOMathPoint(1, 1e-4, 0)));
  // The given line is only 1e-4 long, the support 0.02.
  EXPECT_NEAR(support->GetStart().DistanceTo(support->GetEnd()), 0.02, 1e-12);

  const ZEOCircle* circle = factory->CreateCircle(ZEOMathPlane({1, 2, 3}, {0, 1, 0}, {0, 0, 1}), 4);
  const ZEORef layer(kit.CreatePolyMathCurveLayerFromKVXCurve(circle));
  const auto* back = ZEOKVXCast<ZEOCircle>(kit.CreateKVXCurveFromPolyMathCurveLayer(layer.Get(), nullptr));
  ASSERT_TRUE(back);
  EXPECT_EQ(back->GetPlane().GetAxis(), circle->GetPlane().GetAxis());
  EXPECT_EQ(back->GetRadius(), 4);
}

TEST_F(CanonicalToolKit, SupportsAreFound) {
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({{0, 0, 0}, {1, 0, 0}}));
  ZEOEdge* edge = factory->CreateEdge();
  // Puts the returned pointer into a ZEORef at once, so that no call in this test has to release
  // it by hand.
  const auto retrieve = [&](bool create) { return ZEORef(kit.RetrieveMathSupportAssociatedToKVXEdge(*edge, create)); };
  EXPECT_FALSE(retrieve(true)) << "no polyhedral geometry";
  // From here on the edge has a polyline that is paired with an exact line, but no support yet.
  // That is why the next call finds nothing unless it may create one.
  edge->SetGeometry(polyFactory.CreateCurve(*line, factory->CreateLine({0, 0, 0}, ZEOMathPoint(1, 0, 0))));
  EXPECT_FALSE(retrieve(false));
  EXPECT_TRUE(retrieve(true)->GetCurve().CastToLine());

  // The third curve of a polyhedral edge, in its second orbit, has the support.
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeCube(1), Kind::Skin);
  ZEOPolyEdge* polyEdge = body->GetEdge(1);
  EXPECT_FALSE(kit.RetrieveMathSupportAssociatedToPolyEdge(*polyEdge));
  // A curve on the mesh of the first face, through its vertices 1 and 2. It gets the support that
  // the edge's own curves lack.
  const ZEORef third(ZEOPolySurfaceVertexLine::New(body->GetFace(1)->GetSurface()->GetMesh()));
  third->Append(1);
  third->Append(2);
  third->SetMathSupport(retrieve(true).Get());
  // The cast gives the null argument a type, which a bare nullptr doesn't have.
  ASSERT_EQ(body->FaceAddEdge(body->GetFace(1), polyEdge, third.Get(), static_cast<ZEOPolyFace*>(nullptr)), S_OK);
  int nbCurves = 0;
  for (ZEOQDPolyEdgeCurveIterator it(polyEdge); !it.End(); ++it) ++nbCurves;
  // An edge of a closed skin has a curve for each of its two faces, and the added one makes three.
  // A search that stopped after the first two would miss the support.
  EXPECT_EQ(nbCurves, 3);
  EXPECT_TRUE(ZEORef(kit.RetrieveMathSupportAssociatedToPolyEdge(*polyEdge)));
  EXPECT_TRUE(ZEOQDPolyEdgeCurveIterator(nullptr).End());
}
