/*
 * Tests whether two bodies clash, and computes what they have in common. Each pair in the table
 * goes through three operators: two that give only a diagnostic, without and with the inclusion
 * test, and one that builds the common body. The pairs mix volumes, shells, wires, points, exact
 * bodies and infinite planes. A last test covers inputs for which no operator is created.
 */
#include "public/ZEOQDPolyClashTopOper.h"

#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;

class Clash : public OperatorTest {
 protected:
  ZEOBody* MakePlane(double x) { return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, ZEOMathDirection(1, 0, 0))); }
};

// The cube extends from -1 to 1.
TEST_F(Clash, FindsWhatBodiesHaveInCommon) {
  // Shifts a cube of edge 2, so move(1, 1, 1) spans 0 to 2 and has the unit cube from 0 to 1 in
  // common with the unmoved one.
  const auto move = [](double x, double y = 0, double z = 0) { return MakeCube(2).Move(x, y, z); };
  ZEOBody *cube = MakeBody(factory, MakeCube(2)), *skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  // Contact counts as a clash but leaves no common body, as with the common face. The two skins
  // meet in six edges of length 1, and the skin has three unit squares within the moved volume.
  // The boxes around the wires beside each other overlap, though the wires don't touch.
  const struct {
    const char* name;
    ZEOBody *first, *second;
    // The diagnostic without and with the inclusion test. They differ where one body lies wholly
    // within the other.
    bool isClash, withInclusion;
    int dimension;    // of the result; -1: none
    double size = 0;  // its volume, area or length
  } cases[] = {
      {"volumes", cube, MakeBody(factory, move(1, 1, 1)), true, true, 3, 1},
      {"common face", cube, MakeBody(factory, move(2)), true, true, -1},
      {"apart", cube, MakeBody(factory, move(3)), false, false, -1},
      {"inside", MakeBody(factory, MakeBox({1.4, 0.4, 0.4}, {1.6, 0.6, 0.6})), Row(factory).body, false, true, 3,
       0.008},
      {"in a void", MakeBody(factory, MakeCube(6).Append(MakeCube(4))), cube, false, false, -1},
      {"shells", skin, MakeBody(factory, move(1, 1, 1), Kind::Skin), true, true, 1, 6},
      {"shell and volume", skin, MakeBody(factory, move(1, 1, 1)), true, true, 2, 3},
      {"wire and volume", cube, MakeWire(factory, {{-1, 0.5, 0.5}, {1, 0.5, 0.5}}), true, true, 1, 2},
      {"wire and shell", skin, MakeWire(factory, {{-1, 0.5, 0.5}, {1, 0.5, 0.5}}), true, true, 0},
      {"wires", MakeWire(factory, {{-1, 0, 0}, {1, 0, 0}}), MakeWire(factory, {{0, -1, 0}, {0, 1, 0}}), true, true, 0},
      {"wires beside", MakeWire(factory, {{0, 0, 0}, {2, 2, 0}}), MakeWire(factory, {{1, 0, 0}, {2, 0, 0}, {2, 1, 0}}),
       false, false, -1},
      {"point in volume", MakeLoneVertices(factory, {{0.5, 0.5, 0.5}}), cube, false, true, 0},
      {"exact volume", cube, MakeExactBody(factory, move(1, 1, 1)), true, true, 3, 1},
      {"exact volumes", MakeExactBody(factory, MakeCube(2)), MakeExactBody(factory, move(1, 1, 1)), true, true, -1},
      {"plane", cube, MakePlane(0.5), true, true, 2, 4},
      {"plane beside", cube, MakePlane(7), false, false, -1},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    for (const bool withInclusion : {false, true}) {
      auto* oper = ZEOCreatePolyClashTopOper(factory.Get(), NewTopData(), *test.first, *test.second);
      ASSERT_TRUE(oper);
      oper->SetTestVolumeInclusion(withInclusion);
      bool isClash = false;
      // A diagnostic run gives no body, which must not be taken for a failure, so the error is
      // checked separately.
      EXPECT_FALSE(Run(oper, [&] { isClash = oper->GetDiagnostic(); }));
      EXPECT_FALSE(error);
      EXPECT_EQ(isClash, withInclusion ? test.withInclusion : test.isClash);
    }
    auto* oper = ZEOCreatePolyClashTopOper(factory.Get(), NewTopData(), *test.first, *test.second);
    // The inclusion test isn't switched on here, yet a body inside another one is still expected
    // as the common part.
    oper->SetOnlyDiagnosticRequired(0);
    ZEOBody* result = Run(oper);
    EXPECT_FALSE(error);
    EXPECT_EQ(result ? result->GetDimension() : -1, test.dimension);
    if (result) {
      const Triangles mesh = GetTriangles(*result);
      // Indexed by dimension. Points have no size, which matches the default of 0 in the table.
      const double sizes[] = {0, GetLength(*result), mesh.GetArea(), mesh.GetVolume()};
      EXPECT_NEAR(sizes[test.dimension], test.size, 1e-6);
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(Clash, RefusesPointsBesideVolumes) {
  ZEOBody *point = MakeLoneVertices(factory, {{0, 0, 0}}), *skin = MakeBody(factory, MakeCube(2), Kind::Skin);
  // The table accepts a point with a volume, but a point with a skin gets no operator.
  EXPECT_FALSE(ZEOCreatePolyClashTopOper(factory.Get(), nullptr, *point, *skin));
  EXPECT_FALSE(ZEOCreatePolyClashTopOper(nullptr, nullptr, *skin, *skin));
}

}  // namespace
