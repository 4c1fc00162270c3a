/*
 * Checks the exact and polyhedral geometry that a factory creates, from the tags and attributes of
 * its objects to curves, surfaces and points. Each test builds its objects in a factory of its
 * own, evaluates or projects at chosen parameters and compares with values worked out by hand.
 * Polyhedral objects come from a second interface of the same factory, and their parameters name a
 * bar, counted from 1, and a length along it. Several tests also show that impossible input is
 * refused with E_FAIL or a null pointer.
 */
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"

#include <gmock/gmock.h>

#include <climits>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDGeometricInterfaces/ZEOGiveUniqueAttributeKey.h"
#include "support/Bodies.h"

using namespace testing;
using support::Factory;

namespace {

// The result is dereferenced without a check, so the factory must offer the polyhedral interface.
ZEOGeoPolyFactory& Poly(ZEOGeoFactory& factory) { return *ZEOGeoPolyFactory::GetPolyFactory(&factory); }

ZEOGeoPolyCurve* MakeCurve(ZEOGeoFactory& factory, const ZEOListValZEOMathPoint& points) {
  // The reference held here ends with the statement. Tests reach the line later through the curve,
  // with GetPolyCurve.
  return Poly(factory).CreateCurve(*ZEORef<ZEOPolyLine>(ZEOPolyCreatePolyLine(points)));
}

// Meant for computed points, where rounding rules out an exact comparison.
MATCHER_P(IsNear, expected, "") { return arg.DistanceTo(expected) < 1e-9; }

}  // namespace

// Tags from records can be set in any order, and no tag is given twice.
TEST(ZEOGeoFactory, RecordedTags) {
  Factory factory;
  auto& records = *ZEOGeoFactoryProtected::GetFactoryProtectedInterface(factory.Get());
  // The factory takes tag 1000 before it has any objects, so numbering goes on from there: the
  // point gets 1001 and the macro point 1002.
  ASSERT_EQ(records.SetTag(factory.Get(), 1000), S_OK);
  ZEOPoint* point = factory->CreateCartesianPoint({});
  ZEOMacroPoint* second = factory->CreateMacroPoint();
  EXPECT_EQ(point->GetTag(), 1001u);
  EXPECT_EQ(records.SetTag(second, 700), S_OK);
  EXPECT_EQ(records.SetTag(point, 700), E_FAIL);
  EXPECT_EQ(records.SetTag(point, 70), S_OK);
  EXPECT_EQ(records.SetTag(point, UINT_MAX), E_FAIL);
  EXPECT_EQ(records.SetTag(factory.Get(), 5), E_FAIL) << "objects have tags above it";
  // After the changes above the tags in use are 70, 700 and the factory's own 1000. The last tag
  // therefore falls back to 1000, and the next object gets 1001 again.
  EXPECT_EQ(records.GetLastTag(), 1000u);
  EXPECT_EQ(factory->GetObjectFromTag(70), point);
  EXPECT_EQ(factory->GetObjectFromTag(1001), nullptr);
  EXPECT_EQ(factory->CreateMacroPoint()->GetTag(), 1001u);
  ZEOListPtrZEOIKVXObject objects;
  factory->GetObjects(objects);
  ASSERT_EQ(objects.Size(), 3);
  // The list counts from 1.
  EXPECT_EQ(objects[1], point);
  EXPECT_EQ(objects[2], second);

  // INT_MAX is still accepted, unlike UINT_MAX above. Numbering can't go on past it, so the next
  // object takes the lowest gap: 1 belongs to the point, which leaves 2.
  EXPECT_EQ(records.SetTag(second, INT_MAX), S_OK);
  EXPECT_EQ(records.SetTag(point, 1), S_OK);
  EXPECT_EQ(factory->CreateMacroPoint()->GetTag(), 2u) << "the first one that is free";

  Factory other;
  // A factory removes only its own objects.
  EXPECT_EQ(other->Remove(point), E_FAIL);
}

TEST(ZEOGeometry, Attributes) {
  Factory factory;
  ZEOPoint* point = factory->CreateCartesianPoint({});
  const unsigned int key = ZEOGiveUniqueAttributeKey();
  EXPECT_NE(key, ZEOGiveUniqueAttributeKey());
  double value = 7;
  // A missing attribute is S_FALSE, not an error, and the caller's value stays as it was.
  EXPECT_EQ(point->GetAttribute(key, &value, sizeof value), S_FALSE);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(point->SetAttribute(key, &value, sizeof value), S_OK);
  int number = 3;
  EXPECT_EQ(point->GetAttribute(key, &number, sizeof number), E_FAIL) << "of another size";
  // Reading needs the stored size, but setting may replace a value by one of another size.
  EXPECT_EQ(point->SetAttribute(key, &number, sizeof number), S_OK);
  number = 0;
  EXPECT_EQ(point->GetAttribute(key, &number, sizeof number), S_OK);
  EXPECT_EQ(number, 3);
  EXPECT_EQ(point->RemoveAttribute(key), S_OK);
  EXPECT_EQ(point->RemoveAttribute(key), S_FALSE);
}

// On each surface, a point that is moved along the normal is projected back to where it came from.
TEST(ZEOSurface, FeetAndBoxes) {
  Factory factory;
  ZEOMathAxis axis;
  // The axis of the round surfaces runs along x, and their u starts at y and turns towards z. This
  // decides the order of the box sizes below: the half cylinder is 5 long in x, 4 wide in y and,
  // with u up to pi, only 2 high in z.
  ASSERT_EQ(axis.Set({1, 2, 3}, ZEOMathVector(0, 1, 0), ZEOMathVector(0, 0, 1), ZEOMathVector(1, 0, 0)), S_OK);
  const double full = 2 * ZEOPI;
  const struct {
    const char* name;
    ZEOSurface* surface;
    ZEOSurLimits limits;
    double sizes[3];  // of the box around the part within `limits`
  } cases[] = {
      {"plane", factory->CreatePlane(ZEOMathPlane({1, 2, 3}, ZEOMathVector(0, 0, 1))), {-1, 2, 0, 5}, {3, 5, 0}},
      {"half cylinder", factory->CreateCylinder(axis, 2, 0, 5, 0, full), {0, ZEOPI, 0, 5}, {5, 4, 2}},
      {"sphere", factory->CreateSphere(axis, 3), {0, full, -ZEOPIBY2, ZEOPIBY2}, {6, 6, 6}},
      {"cone",
       factory->CreateCone(axis, 2, ZEOPI / 4, 0, full, 0, std::sqrt(2)),
       {0, full, 0, std::sqrt(2)},
       {1, 6, 6}},
      {"torus", factory->CreateTorus(axis, 5, 0, full, 1, 0, full), {0, full, 0, full}, {2, 12, 12}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_TRUE(c.surface);
    // A place off the middle and away from the limits, so that swapped or mirrored parameters show
    // up. For the plane, u = 0.3 * -1 + 0.7 * 2 = 1.1 and v = 0.6 * 5 = 3.
    const double u = 0.3 * c.limits.umin + 0.7 * c.limits.umax, v = 0.4 * c.limits.vmin + 0.6 * c.limits.vmax;
    ZEOMathPoint point;
    ZEOMathDirection normal;
    ZEOSurParam foot;
    c.surface->EvalPoint(ZEOSurParam(u, v, c.surface), point);
    c.surface->EvalNormal(ZEOSurParam(u, v, c.surface), normal);
    // The step of 0.5 is shorter than the smallest radius, 1 in the tube of the torus, so the foot
    // stays the same whichever way the normal points.
    EXPECT_EQ(c.surface->ProjectPoint(point + 0.5 * normal, c.limits, foot), S_OK);
    EXPECT_NEAR(foot.GetU(), u, 1e-12);
    EXPECT_NEAR(foot.GetV(), v, 1e-12);
    ZEOMathBox box;
    c.surface->AddToBox(c.limits, box);
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(box.GetSize(k), c.sizes[k], 1e-9) << k;
  }
  // With a radius of 2 and an angle of 45 degrees, the apex lies 2 behind the origin of the axis,
  // at x = 1 - 2.
  EXPECT_THAT(static_cast<ZEOCone*>(cases[3].surface)->GetApex(), IsNear(ZEOMathPoint(-1, 2, 3)));
  EXPECT_EQ(factory->CreateSphere(axis, 0), nullptr);
  EXPECT_EQ(factory->CreateLine(ZEOMathPoint(1, 1, 1), ZEOMathPoint(1, 1, 1)), nullptr);
  EXPECT_EQ(factory->CreateCartesianPoint({2e6, 0, 0}), nullptr) << "outside the model size";
}

// On a half sphere with u from pi to 2 pi, a meridian at u = 0 is given as 2 pi. Its poles get the u of its middle,
// because any u fits there.
TEST(ZEOCurve, OnSurface) {
  Factory factory;
  ZEOSphere* sphere = factory->CreateSphere(ZEOMathAxis(), 2);
  // The limits leave out u = 0 itself but contain 2 pi, which is the same meridian.
  const ZEOSurLimits half{ZEOPI, 2 * ZEOPI, -ZEOPIBY2, ZEOPIBY2};
  // A meridian from the south to the north pole at u = 0.
  ZEOCircle* circle = factory->CreateCircle(ZEOMathPlane({}, ZEOMathVector(0, 0, -1), ZEOMathVector(1, 0, 0)), 2);
  // The circle starts at (0, 0, -2), passes (2, 0, 0) at pi / 2 and reaches (0, 0, 2) at pi. Its
  // parameter is therefore v + pi / 2.
  ZEOEdgeCurve* meridian =
      factory->CreateEdgeCurve(*circle, ZEOCrvLimits(ZEOCrvParam(circle, 1, 0), ZEOCrvParam(circle, 1, ZEOPI)), 1);
  ZEOCurveOnSurface* onSurface = ZEOCreateCurveOnSurface(*factory.Get(), *meridian, *sphere, half);
  // The ratios 0 and 1 are the two poles, and 0.25 gives v = -pi / 4.
  for (const double ratio : {0.0, 0.25, 1.0}) {
    ZEOCrvParam param;
    ZEOSurParam place;
    EXPECT_EQ(meridian->ConvertParam(ZEOCrvParam(meridian, 1, ratio * ZEOPI), *onSurface, param), S_OK);
    EXPECT_EQ(onSurface->EvalSurParam(param, place), S_OK);
    EXPECT_NEAR(place.GetU(), 2 * ZEOPI, 1e-9);
    EXPECT_NEAR(place.GetV(), (ratio - 0.5) * ZEOPI, 1e-9);
  }
  ZEOCrvParam param;
  EXPECT_EQ(meridian->ConvertParam(param, *circle, param), E_FAIL) << "another curve";
  EXPECT_EQ(meridian->GetBaseGeometry(), circle);

  // A macro point gets its position from the exact curves that end there.
  ZEOMacroPoint* pole = factory->CreateMacroPoint();
  ZEOMathPoint point(7, 7, 7);
  // Without a curve that ends there, the macro point has no position to give.
  EXPECT_EQ(pole->GetPoint(point), E_FAIL);
  // The side -1 stands for the end of the curve, which is the north pole here.
  EXPECT_EQ(pole->AddEnd(*meridian, -1), S_OK);
  EXPECT_EQ(pole->GetPoint(point), S_OK);
  EXPECT_THAT(point, IsNear(ZEOMathPoint(0, 0, 2)));
  // The flag 1 takes along what nothing else uses. The sphere goes with the curve, while the macro
  // point keeps the meridian.
  EXPECT_EQ(factory->Remove(onSurface, 1), S_OK);
  EXPECT_TRUE(sphere->IsRemoved());
  EXPECT_FALSE(meridian->IsRemoved()) << "the point uses it";
}

TEST(ZEOGeoPolyCurve, TangentsAndPieces) {
  Factory factory;
  // Points 2 and 3 coincide, so bar 2 has no length and no direction of its own.
  ZEOGeoPolyCurve* corner = MakeCurve(factory, {{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 4, 0}});
  int count = 0, computed = 7;
  ZEOMathDirection tangent, tangents[2];
  corner->EvalTangents(ZEOCrvParam(corner, 2, 0), count, tangents);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(tangents[0], ZEOMathI);
  EXPECT_EQ(tangents[1], ZEOMathJ) << "over the repeated point";
  corner->EvalTangents(ZEOCrvParam(corner, 3, 1), count, tangents);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(tangents[0], ZEOMathJ);
  // At a corner the single tangent is the mean of the two, and `computed` tells that it was not
  // given at creation.
  corner->EvalTangent(ZEOCrvParam(corner, 2, 0), tangent, &computed);
  EXPECT_EQ(tangent, ZEOMathDirection(1, 1, 0));
  EXPECT_EQ(computed, 1);

  // Tangents given for the ends may have any length, as the result is a unit vector.
  ZEOGeoPolyCurve* given =
      Poly(*factory.Get()).CreateCurve(*corner->GetPolyCurve(), ZEOMathVector(0, 0, 2), ZEOMathVector(0, 0, 3));
  given->EvalTangent(ZEOCrvParam(given, 1, 0), tangent, &computed);
  EXPECT_EQ(tangent, ZEOMathK);
  EXPECT_EQ(computed, 0);

  // The repeated point inside the piece is kept, so the piece has four points.
  const ZEOGeoPolyCurve* piece =
      Poly(*factory.Get()).CreateCurveBetween(*corner, ZEOCrvParam(corner, 1, 1.5), ZEOCrvParam(corner, 4, 0));
  ZEOListValZEOMathPoint points;
  EXPECT_EQ(piece->GetPoints(&points), 4);
  EXPECT_EQ(points, (ZEOListValZEOMathPoint{{1.5, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 4, 0}}));
  // Bars without length are left out.
  piece =
      Poly(*factory.Get()).CreateCurveBetween(*corner, ZEOCrvParam(corner, 1, 2 - 1e-12), ZEOCrvParam(corner, 3, 1));
  EXPECT_EQ(piece->GetPoints(&points), 2);
}

TEST(ZEOGeoPolyCurve, ConvertedParameters) {
  Factory factory;
  ZEOGeoPolyFactory& polyFactory = Poly(*factory.Get());
  ZEOGeoPolyCurve* curve = MakeCurve(factory, {{0, 0, 0}, {1, 0, 0}, {5, 0, 0}});
  ZEOGeoPolyCurve* reversed = MakeCurve(factory, {{5, 0, 0}, {1, 0, 0}, {0, 0, 0}});
  ZEOGeoPolyCurve* finer = MakeCurve(factory, {{0, 1, 0}, {1, 1, 0}, {2, 1, 0}, {10, 1, 0}});
  ZEOGeoPolyCurve* closed = MakeCurve(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}});
  ZEOGeoPolyCurve* turned = MakeCurve(factory, {{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {0, 0, 0}});
  // Points 1, 2 and 3 of `curve` are paired with points 1, 3 and 4 of `finer`, which splits both
  // into two matching stretches.
  ZEOGeoPolyCouplingCurve* coupling = polyFactory.CreateCouplingCurve(
      *curve, *finer, 1, {ZEOCrvParam(curve, 1, 0), ZEOCrvParam(curve, 2, 0), ZEOCrvParam(curve, 3, 0)},
      {ZEOCrvParam(finer, 1, 0), ZEOCrvParam(finer, 3, 0), ZEOCrvParam(finer, 4, 0)});
  const struct {
    const char* name;
    const ZEOGeoPolyCurve *from, *to;
    ZEOCrvParam param;
    double converted;
  } cases[] = {
      {"other sense, at a point", curve, reversed, ZEOCrvParam(curve, 2, 0), 4},
      {"other sense, in a bar", curve, reversed, ZEOCrvParam(curve, 2, 1), 3},
      {"other number of points", curve, finer, ZEOCrvParam(curve, 2, 1.5), 5},
      {"closed and turned", closed, turned, ZEOCrvParam(closed, 2, 0), 1 + std::sqrt(2)},
      {"coupled", coupling, finer, ZEOCrvParam(curve, 2, 1), 4},
      {"coupled, at a pair", coupling, finer, ZEOCrvParam(curve, 2, 0), 2},
  };
  for (const auto& c : cases) {
    ZEOCrvParam converted;
    ASSERT_EQ(c.from->ConvertParam(c.param, *c.to, converted), S_OK) << c.name;
    EXPECT_DOUBLE_EQ(converted.GetParam(), c.converted) << c.name;
    EXPECT_EQ(converted.GetCurve(), c.to) << c.name;
  }
  ZEOCrvParam converted;
  EXPECT_EQ(curve->ConvertParam(ZEOCrvParam(finer, 1, 0), *reversed, converted), E_FAIL) << "of a third curve";
  // The widest gap is at the last pair, from (5, 0, 0) to (10, 1, 0).
  EXPECT_DOUBLE_EQ(coupling->GetMaxGap(), std::sqrt(26));
  // One plane point can't serve a curve of three points.
  EXPECT_EQ(polyFactory.CreateCurveOnPlane(*curve, *factory->CreatePlane(ZEOMathPlane()), {ZEOMathPoint2D()}), nullptr);
}

// On the ridge and at the corners of a roof, normals are averaged, unless they were given.
TEST(ZEOGeoPolySurface, PlacesAndNormals) {
  Factory factory;
  const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 4, 2, 0, 0);
  // The ridge runs from vertex 1 to vertex 2, with an eave on each side. The vertex order of both
  // triangles below makes their normals point up.
  for (const ZEOMathPoint& point : {ZEOMathPoint(0, 0, 1), {0, 4, 1}, {1, 2, 0}, {-1, 2, 0}}) mesh->AddVertex(point);
  mesh->AddTriangle(1, 3, 2);
  mesh->AddTriangle(1, 2, 4);
  ZEOGeoPolySurface* surface = Poly(*factory.Get()).CreateSurface(*mesh, nullptr, 0);
  EXPECT_EQ(mesh->AddVertex({}), 0) << "the mesh is fixed now";

  ZEOPolySurfParam place;
  ZEOMathPoint point;
  ZEOMathDirection normal;
  const struct {
    ZEOMathPoint asked, found;
    // The type tells where the foot lies: 1 at a vertex, 2 on a bar and 3 inside a triangle.
    int type;
    ZEOMathDirection normal;
  } cases[] = {
      {{0, 1, 5}, {0, 1, 1}, 2, {0, 0, 1}},
      {{0, -3, 5}, {0, 0, 1}, 1, {0, 0, 1}},
      {{1.5, 2, 1.5}, {0.5, 2, 0.5}, 3, {1, 0, 1}},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(surface->ProjectPoint(c.asked, place), S_OK);
    EXPECT_EQ(place.GetMeshPoint().GetType(), c.type);
    surface->EvalPoint(place, point);
    EXPECT_THAT(point, IsNear(c.found));
    ASSERT_EQ(surface->EvalNormal(place, normal), S_OK);
    EXPECT_LT(normal.GetAngleTo(c.normal), 1e-9);
  }

  const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(mesh.Get()));
  line->Append(1);
  line->Append(2);
  const ZEOMathDirection side(1, 0, 0);
  ZEOGeoPolyCurveOnSurface* ridge = Poly(*factory.Get()).CreateCurveOnSurface(*line, *surface, &side);
  ridge->EvalNormal(ZEOCrvParam(ridge, 1, 0), normal);
  EXPECT_EQ(normal, side) << "given at creation";
  // One unit along the bar the given direction no longer holds, and the mean of the two slopes is
  // back.
  ridge->EvalNormal(ZEOCrvParam(ridge, 1, 1), normal);
  EXPECT_LT(normal.GetAngleTo(ZEOMathK), 1e-9);
}
