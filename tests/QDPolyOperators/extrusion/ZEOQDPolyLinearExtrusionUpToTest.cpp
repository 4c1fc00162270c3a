/*
 * Runs the extrusion up to targets over a table of bodies and targets, and checks the size of the
 * result, the name of the error and that the factory is left as it was. The bodies are built once,
 * in the fixture's factory, and several of them serve more than one case, so a run must not change
 * or remove them. The loop therefore counts the factory's objects before a run and again after the
 * result is removed. The expected sizes are worked out by hand, so a change to a body also changes
 * the numbers of the cases that use it.
 */
#include <numbers>
#include "ZEOGeometricObjects/ZEOSurface.h"

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

class LinearExtrusionUpTo : public OperatorTest {
 protected:
  // The height shifts just the origin, so it has no effect with a horizontal normal: MakePlane(0,
  // {1, 0, 0}) is the plane x = 0, which contains the direction of extrusion.
  ZEOBody* MakePlane(double z, const ZEOMathDirection& normal = {0, 0, 1}) {
    return MakeInfinitePlane(ZEOMathPlane({0, 0, z}, normal));
  }
  // Makes a valley. It is lowest at x = 2, with z = 5, and rises by 2 on 3 to both sides.
  ZEOBody* MakeValley() {
    Triangles plate;
    // The points come in pairs, the even ones at y = -1 and the odd ones at y = 5, and the quads
    // below rely on that order. At x = -1 the height is 5 + 3 * 2 / 3 = 7.
    for (const double x : {-1, 2, 5}) {
      plate.AddPoint(ZEOMathPoint(x, -1, 5 + std::abs(x - 2) * 2 / 3));
      plate.AddPoint(ZEOMathPoint(x, 5, 5 + std::abs(x - 2) * 2 / 3));
    }
    plate.AddQuad(0, 2, 3, 1, 0);
    plate.AddQuad(2, 4, 5, 3, 0);
    return MakeBody(factory, plate, Kind::Skin);
  }
  // Returns the volume, area or length.
  double GetSize(ZEOBody& body) {
    if (body.GetDimension() == 3) {
      return std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper>(
                 ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, &body))
          ->GetVolume();
    }
    if (body.GetDimension() == 2) return GetTriangles(body).GetArea();
    // What remains is the line that comes from an extruded point. It runs along z, so the height
    // of its box is its length.
    ZEOMathBox box;
    body.GetBoundingBox(box);
    return box.GetSize(2);
  }
};

// Extrudes upwards from z = 0: a square from 0 to 4, or a wire or point in it.
TEST_F(LinearExtrusionUpTo, EndsAtTargets) {
  ZEOBody *square = MakeBody(factory, MakeSquare(4), Kind::Skin),
          *wire = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}), *point = MakeLoneVertices(factory, {{2, 1, 0}});
  ZEOBody *valley = MakeValley(), *plane = MakePlane(3), *lower = MakePlane(-2);
  ZEOBody* slope = MakeBody(  // z = 3 + x, far down and up
      factory, MakeSquare(60).Move(-30, -30, 0).Turn({0, 1, 0}, -std::numbers::pi / 4).Move(0, 0, 3), Kind::Skin);
  // Makes a wall in the plane of the extruded wire, up to z = 3.
  const auto makeWall = [&](int tile) {
    // The turned square stands at y = 0 and reaches from z = -1 to 3, so a wire of length 4 gets a
    // wall of 4 * 3 = 12.
    const Triangles wall = MakeSquare(4, 4, tile).Turn({1, 0, 0}, std::numbers::pi / 2).Move(0, 0, -1);
    return MakeBody(factory, wall, Kind::Skin);
  };
  // The lower solid ends at z = 0, where the extrusion starts, so the gap up to the other solid at
  // z = 3 is filled: 16 * 3 = 48.
  const Triangles below = MakeBox({-1, -1, -2}, {5, 5, 0}), above = MakeBox({-1, -1, 0}, {5, 5, 5});
  ZEOBody *on = MakeBody(factory, above),
          *between = MakeBody(factory, Triangles(below).Append(Triangles(above).Move(0, 0, 3)));
  // Makes two faces with a common edge at x = 1.
  const auto makePair = [&](const ZEOMathPoint& low, const ZEOMathPoint& high) {
    Triangles faces;
    // Both pairs have their joint at x = 1, so the wall above the lower joint meets the upper
    // joint exactly. The height comes from the low point alone.
    for (const double x : {low.GetX(), 1.0, high.GetX()}) {
      for (const double y : {low.GetY(), high.GetY()}) faces.AddPoint({x, y, low.GetZ()});
    }
    faces.AddQuad(0, 2, 3, 1, 1);
    faces.AddQuad(2, 4, 5, 3, 2);
    return MakeBody(factory, faces, Kind::Skin);
  };
  // Two walls that meet in a T.
  ZEOBody* walls = MakeWire(factory, {{0, 0, 0}, {4, 0, 0}});
  // The second wire starts inside the first one's edge, at x = 2, where that edge has no vertex.
  walls->AddDomain(*MakeWire(factory, {{2, 0, 0}, {2, 3, 0}})->GetDomain(1));
  ZEOBody* touching = MakeBody(factory, MakeBox({0, 0, 3}, {2, 4, 5}).Append(MakeBox({2, 0, 3}, {4, 4, 5})));
  // The first target is the start and the second one the end; where a target is null, the offset
  // counts. The valley's mean height over the square is 5 + 1 * 2 / 3 = 17 / 3, which gives 16 *
  // 17 / 3 = 272 / 3. The slope has the mean height 5 and the end is below it, at 1, yet the size
  // is positive. Cases with an error expect no result, hence their size 0.
  const struct {
    const char* name;
    ZEOBody *body, *targets[2];
    double size;
    const char* error = nullptr;
  } cases[] = {
      {"valley", square, {nullptr, valley}, 272. / 3},
      {"plane", square, {nullptr, plane}, 48},
      {"two planes", square, {lower, plane}, 80},
      {"planes from above", square, {plane, lower}, 80},
      {"start at a plane", square, {lower, nullptr}, 16 * (2 + 1)},
      {"start at a slope above", square, {slope, nullptr}, 16 * (5 - 1)},
      {"exact square", MakeExactBody(factory, MakeSquare(4), Kind::Skin), {nullptr, plane}, 48},
      {"wire", wire, {nullptr, plane}, 24},
      {"wire between planes", wire, {lower, plane}, 40},
      {"wall along the wire", MakeWire(factory, {{0, 0, 0}, {4, 0, 0}}), {nullptr, makeWall(0)}, 12},
      {"the same in tiles", MakeWire(factory, {{0, 0, 0}, {4, 0, 0}}), {nullptr, makeWall(1)}, 12},
      {"faces over each other", makePair({0.5, 0, 0}, {3, 1, 0}), {nullptr, makePair({-1, -1, 6}, {5, 5, 6})}, 15},
      {"walls that end on each other", walls, {nullptr, plane}, 12 + 9},
      {"line under the joint of two solids", MakeWire(factory, {{2, 1, 0}, {2, 3, 0}}), {nullptr, touching}, 6},
      {"point", point, {lower, valley}, 7},
      {"near side of a solid", square, {nullptr, MakeBody(factory, MakeBox({-1, -1, 3}, {5, 5, 5}))}, 48},
      {"between two solids", square, {nullptr, between}, 48},
      {"into a solid at once", square, {nullptr, on}, 0, "TopOpInNoIntersection"},
      {"wire into a solid at once", wire, {nullptr, on}, 0, "TopOpInNoIntersection"},
      {"point into a solid at once", point, {nullptr, on}, 0, "TopOpInNoIntersection"},
      {"partly into a solid at once",
       square,
       {nullptr, MakeBody(factory, MakeBox({-1, -1, 0}, {1, 5, 5}))},
       0,
       "TopObInBoolIncompleteSplit_ERR_4500"},
      {"plane along the direction", square, {nullptr, MakePlane(0, {1, 0, 0})}, 0, "TopOpInNoIntersection"},
      {"small target in the way",
       square,
       {nullptr, MakeBody(factory, MakeBox({1, 1, 2}, {2, 2, 3}))},
       0,
       "TopObInBoolIncompleteSplit_ERR_4500"},
      {"beside", square, {nullptr, MakeBody(factory, MakeBox({8, 8, 2}, {9, 9, 3}))}, 0, "TopOpInNoIntersection"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    // With the lower plane as the start and no second target, the body runs from -2 to the offset
    // 1.
    const double offsets[2] = {0, 1};
    auto* oper = ZEOCreatePolyLinearExtrusionUpToTopOper(factory.Get(), NewTopData(), test.body,
                                                         ZEOMathDirection(0, 0, 1), offsets, test.targets);
    ZEOBody* result = Run(oper);
    // Without an error the name is empty, so this also checks that the good cases report nothing.
    EXPECT_EQ(error ? error->GetMsgId().CStr() : std::string(), test.error ? test.error : "");
    EXPECT_NEAR(result ? GetSize(*result) : 0, test.size, 1e-6);
    // What the items name as the outcome must be in the result itself, not in a body that was used
    // on the way.
    for (const Item& item : result ? GetItems() : std::vector<Item>()) {
      for (ZEOGeometry* created : item.lasts) EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*created)));
    }
    if (result) factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

}  // namespace
