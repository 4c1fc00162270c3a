/*
 * Checks the shadows that an operator casts from bodies onto a screen, against areas, lengths and
 * face counts worked out by hand. The fixture turns meshes into bodies, creates the operator and
 * measures the result, while the tests choose screen, view and mode before they run it. The
 * journal of the base fixture then tells which input cells the edges and faces of a shadow come
 * from. The last test covers views that must fail without leaving new objects in the factory.
 */
#include "public/ZEOQDPolySilhouetteTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using support::Kind;
using support::Triangles;

namespace {

struct ZEOQDPolySilhouetteTopOperTest : support::OperatorTest {
  ZEOQDPolySilhouetteTopOper* Create(const ZEOListPtrZEOBody& bodies) {
    return ZEOCreatePolySilhouetteTopOper(factory.Get(), NewTopData(), bodies);
  }
  // Returns the shadow on a screen below all bodies, with light from above.
  ZEOBody* GetShadow(const ZEOListPtrZEOBody& bodies, int types = ZEODefaultSilhType) {
    ZEOQDPolySilhouetteTopOper* oper = Create(bodies);
    oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
    oper->SetSilhouetteSelectionMode(types);
    return Run(oper);
  }
  // Returns -1 if no measuring operator could be made, which matches none of the areas in the
  // table of cases.
  double GetArea(ZEOBody* body) {
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, body));
    return measure ? measure->GetWetArea() : -1;
  }
  ZEOBody* Make(const Triangles& mesh) { return MakeBody(factory, mesh); }
};

constexpr int Segments = 400;

TEST_F(ZEOQDPolySilhouetteTopOperTest, CastsShadows) {
  const double tilt = 0.6, r = 2, h = 5, main = 6, second = 1.5, ball = 3;
  const Triangles cube = support::MakeCube(4), ring = support::MakeTorus(main, second, Segments, 40);
  Triangles hollow = support::MakeCube(4);
  hollow.Append(support::MakeCube(2).Invert());
  // Together with a box that ends at y = 0, this sheet leaves a hole as high as the resolution.
  Triangles notched;
  notched.points = {{-2, 0, 1}, {-0.005, 0, 1}, {0.0005, 0.001, 1}, {0.005, 0, 1}, {2, 0, 1}, {0, 3, 1}};
  // Four triangles share the tip at (0, 3). The two middle ones meet 0.001 above y = 0, which cuts
  // a notch of 0.01 * 0.001 / 2 = 0.000005 out of the sheet. Sheet and box thus cover 6 + 8 = 14,
  // and the notch is too small to count in the area.
  for (int k = 0; k < 4; ++k) notched.AddTriangle(5, k, k + 1, 0);
  // The walls of a comb. They lean so far that those of its 201 teeth hide all gaps, except for a corner at each tip.
  std::vector<ZEOMathPoint> outline{{0, 0, 0}, {401, 0, 0}};
  for (double x = 401; x > 0; x -= 2) {
    outline.insert(outline.end(), {{x, 80, 0}, {x - 1, 80, 0}, {x - 1, 9, 0}, {x - 2, 9, 0}});
  }
  // The last step adds (0, 9) and (-1, 9), the start of a gap outside the comb. Without them the
  // outline closes from (0, 80) to (0, 0).
  outline.resize(outline.size() - 2);
  Triangles comb = support::MakePrism(outline, 10);
  // A cap with n corners takes n - 2 triangles. The outline has 2 + 4 * 201 - 2 = 804 points, so
  // the two caps have 1604 triangles. They must come first in the prism for this to leave just the
  // walls.
  const std::size_t ends = 2 * (outline.size() - 2);
  comb.corners.erase(comb.corners.begin(), comb.corners.begin() + ends);
  comb.groups.erase(comb.groups.begin(), comb.groups.begin() + ends);
  // Shifts a point in proportion to its height, so the top at z = 10 ends up 80 further in x and
  // 20 further in y.
  for (ZEOMathPoint& point : comb.points) point = point + point.GetZ() * ZEOMathVector(8, 2, 0);
  Triangles rod = support::MakeBox({0, 0, 0}, {0.5, 0.5, 1e4});  // leans a little
  // The top at z = 10000 moves by 0.9 in x, so the shadow is 1.4 long and 0.5 wide.
  for (ZEOMathPoint& point : rod.points) point = point + point.GetZ() * ZEOMathVector(0.9e-4, 0, 0);
  // The ring covers pi * (7.5 * 7.5 - 4.5 * 4.5) = 36 * pi, and the ball of radius 3 fits in its
  // opening, which gives two faces. With the outer border alone, the whole disc of radius 7.5
  // counts. The boxes behind each other share a square of 2 by 2, hence 16 + 16 - 4 = 28. The
  // comb's outline swept by (80, 20) covers 46500, minus a triangle of 1 * 0.25 / 2 = 0.125 at
  // each of the 200 gaps.
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    double area;
    int nbFaces = 1;
    int types = ZEODefaultSilhType;
  } cases[] = {
      {"cube", {Make(cube)}, 16},
      {"cube along its diagonal",
       {Make(Triangles(cube).Turn({0, 0, 1}, ZEOPI / 4).Turn({1, 0, 0}, std::atan(std::sqrt(2.0))))},
       16 * std::sqrt(3.0)},
      {"cylinder",
       {Make(support::MakeCylinder(r, h, Segments).Turn({1, 0, 0}, tilt))},
       2 * r * h * std::sin(tilt) + ZEOPI * r * r * std::cos(tilt)},
      {"ring and ball",
       {Make(ring), Make(support::MakeSphere(ball, 40, Segments))},
       4 * ZEOPI * main * second + ZEOPI * ball * ball,
       2},
      {"ring and ball, outside alone",
       {Make(ring), Make(support::MakeSphere(ball, 40, Segments))},
       ZEOPI * (main + second) * (main + second),
       1,
       ZEOExternalSilhType},
      {"cube with a void", {Make(hollow)}, 16},
      {"cube with walls in it", {support::MakeFilledCube(factory)}, 100},
      {"three boxes with common walls", {support::Row(factory).body}, 3},
      {"boxes behind each other", {Make(cube), Make(Triangles(cube).Move(2, 2, 7))}, 28},
      {"boxes beside each other", {Make(cube), Make(Triangles(cube).Move(9, 0, 1))}, 32, 2},
      {"skin", {MakeBody(factory, support::MakeSquare(4, 4), Kind::Skin)}, 16},
      {"a very narrow hole",
       {MakeBody(factory, notched, Kind::Skin), Make(support::MakeBox({-2, -2, 0}, {2, 0, 0.5}))},
       14},
      {"cube beside a wire and a point",
       {support::MakeWire(factory, {{5, 0, 0}, {6, 0, 0}}), Make(cube),
        support::MakeLoneVertices(factory, {{5, 5, 5}})},
       16},
      {"rod", {Make(rod)}, 0.5 * (0.5 + 0.9)},
      {"comb", {MakeBody(factory, comb, Kind::Skin)}, 401 * 80 + 401 * 20 + 80 * 80 - 200 * 0.125},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOBody* shadow = GetShadow(tried.bodies, tried.types);
    ASSERT_TRUE(shadow);
    // For the comb the tolerance is about 23.2, less than the 25 that its open corners add up to,
    // so a shadow that fills them fails.
    EXPECT_NEAR(GetArea(shadow), tried.area, 5e-4 * tried.area);
    EXPECT_EQ(shadow->GetCells(2).Size(), tried.nbFaces);
    // Each edge leads to edges or faces of the bodies.
    for (ZEOCell* edge : shadow->GetCells(1)) {
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*edge);
      EXPECT_GT(sources.Size(), 0);
      for (ZEOGeometry* source : sources) {
        // The cast is unchecked and relies on the journal naming cells as sources. A hit in one of
        // the bodies is enough.
        const auto isOf = [&](const ZEOBody* body) { return body->IsHolding(static_cast<ZEOCell&>(*source)); };
        EXPECT_TRUE(std::ranges::any_of(tried.bodies, isOf));
      }
    }
  }
}

// This holds for each side of the viewer, and each orientation of the screen.
TEST_F(ZEOQDPolySilhouetteTopOperTest, TurnsFacesToTheViewer) {
  ZEOBody* body = Make(support::MakeTorus(6, 2, 40, 20));
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  for (const int turn : {1, -1}) {
    for (const int view : {1, -1}) {
      for (const bool isBody : {false, true}) {
        SCOPED_TRACE(testing::Message() << "screen " << turn << " view " << view << " body " << isBody);
        const ZEOMathPlane plane({0, 0, -20}, turn * ZEOMathK);
        ZEOQDPolySilhouetteTopOper* oper = Create({body});
        ZEOBody* screen = nullptr;
        // Only the last screen has an effect.
        oper->SetProjectionScreenForShadows(MakeInfinitePlane(ZEOMathPlane({-20, 0, 0}, ZEOMathI)), 1);
        if (isBody) {
          oper->SetProjectionScreenForShadows(ZEOMathPlane({0, -20, 0}, ZEOMathJ), 1);
          kit.BuildPlanarBody(*factory->CreatePlane(plane), screen);
          oper->SetShadowScreen(screen, 2, view);
        } else {
          oper->SetProjectionScreenForShadows(plane, view < 0);
        }
        ZEOBody* shadow = Run(oper);
        ASSERT_TRUE(shadow);
        for (const auto& [face, orientation] : shadow->GetDomain(1)->GetOrientedCells<ZEOFace>()) {
          short onSurface = 1;
          const ZEOPolyMeshView mesh = face->GetPolySurface(&onSurface)->GetMesh()->GetView();
          const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(0));
          const ZEOMathVector normal = (mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]);
          // The triangle's normal has to be corrected by how the surface lies in the face and the
          // face in the domain. With turn 1 and view -1 the product is negative only if the
          // corrected normal points up, towards the torus.
          EXPECT_LT(orientation * onSurface * normal.GetZ() * turn * view, 0);
          const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face);
          // A screen given as a body is the one source of the face, while a plane leaves none.
          EXPECT_EQ(sources.Size(), isBody);
        }
      }
    }
  }
}

// Seen from a point, the shadow grows with the distance. The wires are its border.
TEST_F(ZEOQDPolySilhouetteTopOperTest, SeesFromAPoint) {
  ZEOBody* body = Make(support::MakeCube(2));
  for (const bool isWire : {false, true}) {
    ZEOQDPolySilhouetteTopOper* oper = Create({body});
    oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -3}, ZEOMathK), 1);
    // The top of the cube at z = 1 is 4 below the eye and the screen is 8 below it, so the side of
    // 2 grows to 4. The area 4 * 4 and the border 4 + 4 + 4 + 4 are both 16.
    oper->SetViewPoint({0, 0, 5});
    if (isWire) oper->EnableWireMode();
    ZEOBody* shadow = Run(oper);
    ASSERT_TRUE(shadow);
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, shadow));
    EXPECT_NEAR(isWire ? measure->GetLength() : measure->GetWetArea(), 16, 1e-9);
  }
}

// The sheet casts no shadow, but its line is shown, except where it is in the shadow of other bodies.
TEST_F(ZEOQDPolySilhouetteTopOperTest, ShowsTheWiresOfASheetSeenEdgewise) {
  // The square covers y from 0 to 2 and the centred cube of 2 covers -1 to 1. Half of the sheet's
  // line therefore stays visible, which adds 1 to the cube's border of 8. The cube of 6 hides the
  // line altogether and leaves 24.
  ZEOBody* sheet = MakeBody(factory, support::MakeSquare(2), Kind::Skin);
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    double length;
  } cases[] = {{"alone", {sheet}, 2},
               {"beside a cube", {sheet, Make(support::MakeCube(2).Move(0, 5, 0))}, 2 + 8},
               {"beside a cube that comes first", {Make(support::MakeCube(2).Move(0, 5, 0)), sheet}, 2 + 8},
               {"half behind a cube", {sheet, Make(support::MakeCube(2))}, 1 + 8},
               {"behind a cube", {sheet, Make(support::MakeCube(6))}, 24}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOQDPolySilhouetteTopOper* oper = Create(each.bodies);
    oper->SetProjectionScreenForShadows(ZEOMathPlane({-9, 0, 0}, ZEOMathI), 1);
    oper->EnableWireMode();
    const ZEOBody* wire = Run(oper);
    ASSERT_TRUE(wire);
    EXPECT_NEAR(support::GetLength(*wire), each.length, 1e-9);
  }
}

// Older configurations find the shadows among the faces of the partition in another way: with rays on all of them, or
// by picking them one by one.
TEST_F(ZEOQDPolySilhouetteTopOperTest, GivesTheSameInFormerConfigurations) {
  const ZEORef<ZEOSoftwareConfiguration> former(GetKVXSoftwareConfiguration(8000));
  const ZEOListPtrZEOBody bodies{Make(support::MakeTorus(6, 2, 40, 20).Turn({1, 0, 0}, 0.3)),
                                 Make(support::MakeCube(3).Turn({1, 2, 3}, 1))};
  const double expected = GetArea(GetShadow(bodies));
  for (const char* picking : {"2", "1"}) {
    SCOPED_TRACE(picking);
    ZEOQDPolyVariables::pickingSIL = picking;
    // The configuration must be in the top data before the operator is created, so Create, which
    // asks for new data, can't be used here.
    NewTopData();
    topData.SetSoftwareConfiguration(former.Get());
    ZEOQDPolySilhouetteTopOper* oper = ZEOCreatePolySilhouetteTopOper(factory.Get(), &topData, bodies);
    oper->SetProjectionScreenForShadows(ZEOMathPlane({0, 0, -20}, ZEOMathK), 1);
    ZEOBody* shadow = Run(oper);
    // The variable is global. It is reset before the assertion, because a failure there leaves the
    // test and would carry the choice into later ones.
    ZEOQDPolyVariables::pickingSIL = nullptr;
    ASSERT_TRUE(shadow);
    EXPECT_NEAR(GetArea(shadow), expected, 1e-6);
  }
}

TEST_F(ZEOQDPolySilhouetteTopOperTest, RefusesViewsWithoutShadow) {
  ZEOBody* cube = Make(support::MakeCube(2));
  ZEOBody* sheet = MakeBody(factory, support::MakeSquare(2), Kind::Skin);
  Triangles walls;  // around a room without floor and roof
  for (const double z : {0, 3}) {
    for (const auto& [x, y] : {std::pair(0, 0), {4, 0}, {4, 4}, {0, 4}}) walls.AddPoint({double(x), double(y), z});
  }
  // Points 0 to 3 lie at the bottom and 4 to 7 above them. The modulo joins the last wall to the
  // first, with corners 0, 4, 7 and 3.
  for (int k = 0; k < 4; ++k) walls.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, k);
  ZEOBody* room = MakeBody(factory, walls, Kind::Skin);
  const ZEOMathPlane screen({0, 0, -3}, ZEOMathK);
  const struct {
    const char* name;
    ZEOBody* body;
    std::function<void(ZEOQDPolySilhouetteTopOper&)> prepare;
  } cases[] = {
      {"no screen", cube, [](auto&) {}},
      {"screen too far away", cube,
       [](auto& oper) {
         oper.SetProjectionScreenForShadows(ZEOMathPlane({0, 0, 1e30}, ZEOMathK), 1);
       }},
      {"along the screen", cube,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(screen, 1);
         oper.SetViewDirection(ZEOMathI);
       }},
      {"from the screen", cube,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(screen, 1);
         oper.SetViewPoint({1, 2, -3});
       }},
      {"from inside the body", cube,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(screen, 1);
         oper.SetViewPoint({0, 0, 0});
       }},
      {"behind the view point", cube,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(screen, 1);
         oper.SetViewPoint({0, 0, -2});
       }},
      {"edgewise", sheet,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(ZEOMathPlane({-3, 0, 0}, ZEOMathI), 1);
       }},
      {"edgewise all round", room, [&](auto& oper) { oper.SetProjectionScreenForShadows(screen, 1); }},
      {"without dimension", cube,
       [&](auto& oper) {
         oper.SetProjectionScreenForShadows(screen, 1);
         // Replaces the valid screen set just before, so the operator must not fall back on that
         // one.
         oper.SetShadowScreen(nullptr, 3, -1);
       }},
  };
  // Counted after the bodies are made, so that an object left behind by a refused run shows up.
  const int nbObjects = factory->GetNbObjects();
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    ZEOQDPolySilhouetteTopOper* oper = Create({tried.body});
    tried.prepare(*oper);
    EXPECT_FALSE(Run(oper));
    EXPECT_EQ(code, E_FAIL);
    EXPECT_TRUE(error);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace
