/*
 * Fills closed wires with plane faces and checks the areas, the sense of the normal and the origin
 * of the result. Wires that cross end in an error in modes 0 and 1 and are divided in modes 2 and
 * 3, while open wires and wires too far off the plane fail in each mode. A second test covers how
 * long the plane lives, for this operator and for two others that put their results on a given
 * plane.
 */
#include "public/ZEOQDPolyShellFromClosedWireTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyOperators/planar/PlanarTest.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

namespace {

class ShellFromClosedWire : public PlanarTest {};

}  // namespace

TEST_F(ShellFromClosedWire, FillsWhatTheWiresBound) {
  // The wires bound 36, 16 and 4. Unless all faces are kept, every second region is left out,
  // which gives 36 - 16 = 20 and 4. With all faces, the middle one adds 16 - 4 = 12.
  const Points outer = Rectangle(0, 0, 6, 6), middle = Rectangle(1, 1, 4, 4), inner = Rectangle(2, 2, 2, 2);
  // The diagonals cross at (2, 2), which leaves two triangles of base 4 and height 2, so 4 each.
  const Points eight = {{0, 0, 0}, {4, 4, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 0}};
  constexpr const char* crossing = "TopOpInShellFromClosedWireOperator_ERR_6880";
  // The first distance still counts as lying on the plane, the second one doesn't.
  const double near = 0.0005, far = 0.01;
  const struct {
    const char* name;
    std::vector<std::vector<Points>> bodies;
    std::string faces;  // or the error
    std::vector<int> modes = {0, 1, 2, 3};
    bool keepsAllFaces = false;
    bool hasCrossings = false;
  } cases[] = {
      {"one wire", {{outer}}, "36"},
      {"nested", {{outer, middle, inner}}, "20 4"},
      {"nested, all faces", {{outer, middle, inner}}, "20 12 4", {0, 1, 2, 3}, true},
      {"two bodies", {{outer}, {middle}}, "20"},
      {"off the plane, within the resolution", {{Rectangle(0, 0, 6, 6, near)}, {middle}}, "20"},
      {"farther off", {{Rectangle(0, 0, 6, 6, far)}}, "QDPolyInPolyBody_InvalidInput_ERR_9230"},
      {"a figure of eight", {{eight}}, crossing, {0, 1}, false, true},
      {"a figure of eight, divided", {{eight}}, "4 4", {2, 3}, true, true},
      {"a hole at the border, divided", {{outer}, {Rectangle(0, 1, 2, 2)}}, "32", {2, 3}, false, true},
      {"drawn twice, once from another corner",
       {{outer, middle}, {{{6, 6, 0}, {0, 6, 0}, {0, 0, 0}, {6, 0, 0}, {6, 6, 0}}}},
       "20",
       {2, 3},
       false,
       true},
      {"open", {{{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}}}, "TopOpInCloseInvalidOpening"},
  };
  for (const auto& each : cases) {
    for (const int mode : each.modes) {
      for (const bool createsWires : {true, false}) {
        SCOPED_TRACE(testing::Message() << each.name << ", mode " << mode << (createsWires ? "" : ", own edges"));
        ZEOListPtrZEOBody bodies;
        ZEOListPtrZEOCell edges;
        for (const auto& lines : each.bodies) {
          bodies.Append(MakeWires(lines));
          edges.Append(bodies[bodies.Size()]->GetCells(1));
        }
        // The plane is made before the objects are counted, as it belongs to the caller and has to
        // outlive the operator.
        ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
        const int nbObjects = factory->GetNbObjects();
        auto* oper = ZEOCreatePolyShellFromClosedWireTopOper(factory.Get(), NewTopData(), bodies, *plane);
        oper->SetKeepAllFaces(each.keepsAllFaces);
        oper->SetInputClashMode(mode);
        oper->SetWiresCreationMode(createsWires);
        int nbCrossings = 0;
        const ZEOBody* result = Run(oper, [&] { nbCrossings = oper->GetNbAutoCrossing(); });
        EXPECT_EQ(nbCrossings > 0, each.hasCrossings);
        EXPECT_FALSE(plane->IsRemoved());
        if (!result) {
          EXPECT_EQ(error->GetMsgId().CStr(), each.faces);
          // An error can carry locations that hold objects. They are removed first, as the count
          // would otherwise be too high.
          ZEOQDPolyRemoveLocations(error.Get());
          EXPECT_EQ(factory->GetNbObjects(), nbObjects);
          continue;
        }
        EXPECT_EQ(DescribeFaces(result), each.faces);
        EXPECT_EQ(GetSense(*result, ZEOMathK), 1);
        for (ZEOCell* face : result->GetCells(2)) EXPECT_TRUE(ComesFrom(*face, edges));
      }
    }
  }
}

// Results lie on the plane. It is only removed with the last of them if the caller has given it up.
TEST_F(ShellFromClosedWire, LeavesThePlaneToItsCaller) {
  ZEOBody* wire = MakeWires({Rectangle(0, 0, 4, 4)});
  using Create = std::function<ZEOQDPolyTopOperator*(ZEOPlane&)>;
  const Create creators[] = {
      [&](ZEOPlane& plane) { return ZEOCreatePolyShellFromClosedWireTopOper(factory.Get(), nullptr, *wire, plane); },
      [&](ZEOPlane& plane) { return ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), nullptr, wire, &plane); },
      [&](ZEOPlane& plane) {
        auto* projection = ZEOCreatePolyPlanarProjectionTopOper(factory.Get(), nullptr, {wire}, &plane);
        projection->GetPolyOperExtension().EnablePlanarModeling();
        return projection;
      }};
  for (const Create& create : creators) {
    for (const bool isGivenUp : {false, true}) {
      // Each run needs a plane of its own, as one that was given up is gone with its result.
      ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
      ZEOBody* result = Run(create(*plane));
      ASSERT_TRUE(result);
      if (isGivenUp) {
        // S_FALSE tells that the plane isn't removed yet, as the result still lies on it. Removing
        // the result then takes the plane along.
        EXPECT_EQ(factory->Remove(plane), S_FALSE);
      }
      factory->Remove(result);
      EXPECT_EQ(plane->IsRemoved(), isGivenUp);
    }
  }
}
