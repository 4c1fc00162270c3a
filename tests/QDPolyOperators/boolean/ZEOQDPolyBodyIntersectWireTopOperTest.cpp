/*
 * Intersects wires and arcs with other wires, solids and a plane, and expects a vertex wherever
 * they meet. The bodies are built first, and a table pairs them with their meeting points, where
 * an empty list stands for no result. For each pair the operator runs with the tracker, and the
 * number of domains and the places and origins of the vertices are checked. Once a result is
 * removed, the factory must hold as many objects as before. At the end, lone vertices must be
 * refused as an operand.
 */
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "TrackerTest.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"

namespace {

using namespace support;

class WireIntersection : public TrackerTest {
 protected:
  // This is initialised from the factory of the base class, which therefore has to exist once the
  // base is constructed; SetUp would be too late.
  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

TEST_F(WireIntersection, FindsWhereWiresMeetOthers) {
  ZEOBody *wire = MakeWire(factory, {{-3, 0.2, 0.1}, {0.3, 0.2, 0.1}, {3, 0.2, 0.1}}),
          *lying = MakeWire(factory, {{-3, 0.2, 1}, {3, 0.2, 1}}), *cube = MakeBody(factory, MakeCube(2)),
          *plane = nullptr;
  kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({1, 0, 0}, ZEOMathDirection(1, 0, 0))), plane);
  // Its radius is 1 about the z axis, so the wire at y = 0.2 meets it at x = -sqrt(1 - 0.04) and
  // sqrt(1 - 0.04), the sqrt(0.96) of the table.
  ZEOBody* cylinder =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, -1}, {0, 0, 3}, {1, 0, 0}));
  // The halves of a circle of radius 1.2 at z = 0.5.
  ZEOBody* barrel =
      GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0.5}, {0, 0, 3}, {1.2, 0, 0.5}));
  ZEOBody* arcs = factory->CreateBody();
  for (ZEOCell* edge : barrel->GetCells(1)) {
    ZEOMathBox box;
    edge->GetBoundingBox(box);
    // Edges of the upper circle, and those that run up to it, reach z = 3 and are left out. The
    // limit lies above 0.5, so a box that is slightly too large doesn't exclude the lower arcs.
    if (box.GetHigh().GetZ() > 0.6) continue;
    ZEOWire* half = factory->CreateWire();
    half->AddCell(*edge, 1);
    arcs->AddDomain(*half);
  }
  // A circle of radius 1.2 passes x = 1 at y = 0.663 and -0.663. The same holds at the other three
  // sides of the cube, which makes eight points.
  const double side = std::sqrt(1.44 - 1);
  // Each wire meets the others as if it were alone.
  const auto makeNet = [&](const std::vector<std::vector<ZEOMathPoint>>& lines) {
    ZEOBody* net = factory->CreateBody();
    for (const auto& line : lines) net->AddDomain(*MakeWire(factory, line)->GetDomain(1));
    return net;
  };
  const struct {
    const char* name;
    ZEOBody *first, *second;
    // Wires that run along each other yield no points there, not even at the ends of the common
    // stretch. A wire that lies in a face or plane yields the ends of the stretch instead, and a
    // closed ring in a face yields the one point where it starts.
    std::vector<ZEOMathPoint> points;
  } cases[] = {
      {"wire", wire, MakeWire(factory, {{1, -2, 0.1}, {1, 2, 0.1}}), {{1, 0.2, 0.1}}},
      {"exact wire", wire, MakeExactWire(factory, {{1, -2, 0.1}, {1, 2, 0.1}}), {{1, 0.2, 0.1}}},
      {"wire along it", wire, MakeWire(factory, {{-1, 0.2, 0.1}, {1, 0.2, 0.1}}), {}},
      {"wire that crosses it and runs along it",
       wire,
       MakeWire(factory, {{-2, -2, 0.1}, {-2, 2, 0.1}, {-1, 0.2, 0.1}, {1, 0.2, 0.1}, {1, 2, 0.1}}),
       {{-2, 0.2, 0.1}}},
      {"wires of which one is the same",
       makeNet({{{0, 0, 0}, {0, 4, 0}}, {{-1, 1, 0}, {3, 1, 0}}}),
       MakeWire(factory, {{0, 0, 0}, {0, 4, 0}}),
       {{0, 1, 0}}},
      {"wire that crosses where another one begins to run along it",
       makeNet({{{-2, 0, 0}, {0, 0, 0}, {0, 2, 0}}, {{-1, 0, 0}, {1, 0, 0}}}),
       MakeWire(factory, {{0, -3, 0}, {0, 3, 0}}),
       {{0, 0, 0}}},
      {"wires that end in one place on a face",
       makeNet({{{-0.5, 0, 1}, {0, 0, 1}}, {{0, 0, 1}, {0.5, 0, 1}}}),
       cube,
       {{-0.5, 0, 1}, {0, 0, 1}, {0.5, 0, 1}}},
      {"wire beside", wire, MakeWire(factory, {{-1, 3, 0.1}, {1, 3, 0.1}}), {}},
      {"solid", wire, cube, {{-1, 0.2, 0.1}, {1, 0.2, 0.1}}},
      {"face under it", lying, cube, {{-1, 0.2, 1}, {1, 0.2, 1}}},
      {"face under a ring",
       MakeWire(factory, {{0.5, -0.5, 1}, {0.5, 0.5, 1}, {-0.5, 0, 1}, {0.5, -0.5, 1}}),
       cube,
       {{0.5, -0.5, 1}}},
      {"plane", wire, plane, {{1, 0.2, 0.1}}},
      {"plane in which one lies",
       makeNet({{{1, 0, 0}, {1, 2, 0}}, {{0, 1, 1}, {3, 1, 1}}}),
       plane,
       {{1, 0, 0}, {1, 2, 0}, {1, 1, 1}}},
      {"curved solid", wire, cylinder, {{-std::sqrt(0.96), 0.2, 0.1}, {std::sqrt(0.96), 0.2, 0.1}}},
      {"exact wire and polyhedral solid",
       MakeExactWire(factory, {{-3, 0.2, 0.1}, {3, 0.2, 0.1}}),
       cube,
       {{-1, 0.2, 0.1}, {1, 0.2, 0.1}}},
      {"arcs and polyhedral solid",
       arcs,
       cube,
       {{-1, side, 0.5},
        {-side, 1, 0.5},
        {side, 1, 0.5},
        {1, side, 0.5},
        {-1, -side, 0.5},
        {-side, -1, 0.5},
        {side, -1, 0.5},
        {1, -side, 0.5}}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result =
        RunWithTracker(ZEOCreatePolyBodyIntersectWireTopOper(factory.Get(), NewTopData(), test.first, test.second));
    EXPECT_FALSE(error);
    // No points means no result at all, rather than an empty body.
    ASSERT_EQ(result != nullptr, !test.points.empty());
    if (!result) continue;
    // Each vertex forms a domain of its own.
    EXPECT_EQ(result->GetNbDomains(), static_cast<int>(test.points.size()));
    // Whether the result is exact depends on the first operand alone: an exact second wire still
    // gives a polyhedral result.
    EXPECT_EQ(ZEOTopTools::IsAKVXExactTopology(result), ZEOTopTools::IsAKVXExactTopology(test.first));
    for (ZEOCell* vertex : result->GetCells(0)) {
      ZEOMathPoint place;
      static_cast<ZEOVertex*>(vertex)->GetPoint(place);
      EXPECT_TRUE(std::ranges::any_of(test.points, [&](const auto& point) { return point.DistanceTo(place) < 2e-3; }));
      ZEOListPtrZEOGeometry sources;
      EXPECT_EQ(journal->FindFirsts(vertex, sources), S_OK);
      // There can be more than two sources, as several wires or edges may pass through one point.
      EXPECT_GE(sources.Size(), 2);
      for (ZEOBody* operand : {test.first, test.second}) EXPECT_TRUE(HasOrigin(vertex, operand, result));
    }
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_FALSE(
      ZEOCreatePolyBodyIntersectWireTopOper(factory.Get(), NewTopData(), wire, MakeLoneVertices(factory, {{0, 0, 0}})));
}

}  // namespace
