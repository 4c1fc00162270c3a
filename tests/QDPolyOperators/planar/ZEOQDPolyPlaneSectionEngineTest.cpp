/*
 * Cuts faceted bodies with a horizontal plane and compares the wires, edges, length and enclosed
 * area of the section with figures worked out by hand. A cut hands back the engine, which still
 * holds its result; a test either takes the result and removes it itself, or drops the engine with
 * the result inside. Both ways the number of objects in the factory must return to what it was
 * before the cut. Each shape is cut with both orientations, which must only flip the sign of the
 * area.
 */
#include "planar/ZEOQDPolyPlaneSectionEngine.h"

#include <numbers>

#include "PlanarTest.h"

namespace {

using support::Kind;

class ZEOQDPolyPlaneSectionEngineTest : public PlanarTest {
 protected:
  // Cuts the body at a height. The result stays in the engine.
  std::unique_ptr<ZEOQDPolyPlaneSectionEngine> Cut(ZEOBody& body, double height, short orientation = 1) {
    const ZEOMathPlane plane({0, 0, height}, ZEOMathK);
    auto engine = std::make_unique<ZEOQDPolyPlaneSectionEngine>(polyFactory, body, nullptr, plane, orientation);
    NewTopData();
    engine->SetJournal(journal.Get());
    EXPECT_EQ(engine->Run(), S_OK);
    return engine;
  }
};

// Makes a saddle around the origin, with a pit on each side along the x axis.
support::Triangles MakeSaddle() {
  support::Triangles saddle;
  saddle.points = {{0, 0, 0}, {1, 0, -1}, {0, 1, 1}, {-1, 0, -1}, {0, -1, 1}, {2, 0, 1}, {-2, 0, 1}};
  // The modulo closes the fan: k = 4 joins point 4 to point 1 again.
  for (const int k : {1, 2, 3, 4}) saddle.AddTriangle(0, k, k % 4 + 1, 0);
  // At height 0 each loop has two edges in face 0 and a bent one across its pit, so 3 edges and a
  // length of 2 * 0.7071 + 2 * 1.1180 = 3.6503.
  saddle.AddQuad(1, 4, 5, 2, 1);
  saddle.AddQuad(3, 2, 6, 4, 2);
  return saddle;
}

}  // namespace

TEST_F(ZEOQDPolyPlaneSectionEngineTest, CutsShells) {
  const double side = std::numbers::sqrt2;
  const struct {
    const char* name;
    support::Triangles mesh;
    double height;
    const char* result;  // wires, edges, length
    double twiceArea;    // from vertex to vertex; the normals of closed shells point inwards
  } cases[] = {
      {"cube", support::MakeCube(2), 0.3, "1 4 8", -8},
      {"in its top", support::MakeCube(2), 1, "1 4 8", -8},
      {"in its bottom", support::MakeCube(2), -1, "1 4 8", -8},
      {"through its edges", support::MakeCube(side).Turn(ZEOMathI, std::numbers::pi / 4), 0, "1 4 6.8284", -4 * side},
      {"along a ridge", support::MakeCube(side).Turn(ZEOMathI, std::numbers::pi / 4), 1, "1 1 1.4142", 0},
      {"beside", support::MakeCube(2), 2, "nothing", 0},
      {"a sheet", support::MakeSquare(2).Turn(ZEOMathI, 1), 0.5, "1 1 2", 0},
      {"a sheet that stands on it", support::MakeSquare(2).Turn(ZEOMathI, 1), 0, "1 1 2", 0},
      {"a box in the corner of its top", support::MakeCube(2).Append(support::MakeBox({0, 0, 1}, {1, 1, 2})), 1,
       "3 8 10", 0},
      {"a box across its rim", support::MakeCube(2).Append(support::MakeBox({0, -0.5, 1}, {2, 0.5, 2})), 1, "4 12 14",
       0},
      {"loops that touch inside a face", MakeSaddle(), 0, "2 6 7.3006", 1},
      {"a common wall", support::MakeCube(2).Append(support::MakeCube(2).Move(2, 0, 0)), 0.3, "3 7 14", 0},
  };
  for (const auto& each : cases) {
    for (const short orientation : {1, -1}) {
      SCOPED_TRACE(testing::Message() << each.name << " " << orientation);
      ZEOBody* body = support::MakeBody(factory, each.mesh, Kind::Skin);
      const int nbObjects = factory->GetNbObjects();
      auto engine = Cut(*body, each.height, orientation);
      // Null when the plane misses the body. The result is used after the engine is gone, so it
      // must not depend on it.
      ZEOBody* result = engine->TakeResult();
      engine.reset();
      std::ostringstream text;
      if (result) {
        text << result->GetNbDomains() << " " << result->GetCells(1).Size() << " "
             << std::round(1e4 * support::GetLength(*result)) / 1e4;
        // An expected area of 0 switches the comparison off, as for open wires or several wires
        // that share nodes.
        EXPECT_NEAR(each.twiceArea == 0 ? 0 : 2 * support::GetEnclosedArea(*result), orientation * each.twiceArea,
                    1e-9);
        for (ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, body->GetCells()));
        EXPECT_TRUE(kit.IsZEOBodyReady(*result));
        factory->Remove(result);
      } else {
        text << "nothing";
      }
      EXPECT_EQ(text.str(), each.result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

TEST_F(ZEOQDPolyPlaneSectionEngineTest, LeavesNothingThatNobodyTakes) {
  ZEOBody* body = support::MakeBody(factory, support::MakeSphere(1, 2000), Kind::Skin);
  const int nbObjects = factory->GetNbObjects();
  // The returned engine is a temporary, so it dies here with its result untaken.
  Cut(*body, 0);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}
