/*
 * Checks which part of a body lies furthest along a direction, for the lowest and the highest end
 * in turn. A table gives bodies of dimensions 0 to 3, with the dimension of the part that should
 * be found and its number of cells. The loop takes the expected height from the bounding box of
 * the body, runs the operator and compares dimension, cell count, distance and position. It then
 * removes the result and expects the factory to hold as many objects as before.
 */
#include "public/ZEOQDPolyBodyExtremumTopOper.h"

#include <numbers>

#include "ZEOMathematics/ZEOMathBox.h"
#include "support/InnerCells.h"
#include "support/Row.h"
#include "support/StripTest.h"

namespace {

using namespace support;

class BodyExtremum : public StripTest {};

// The extremum is searched along z, and distances are measured from z = 1.
TEST_F(BodyExtremum, FindsTheHighestDimension) {
  const double quarter = std::numbers::pi / 4;
  const Triangles cube = MakeCube(2);
  const struct {
    const char* name;
    ZEOBody* body;
    // Only cells of this dimension are counted. One is expected for the lone vertices at the top
    // too, though two of them share z = 3.
    int dimension, nbCells;
  } cases[] = {
      {"faces", MakeBody(factory, cube), 2, 1},
      {"volumes", Row(factory).body, 2, 3},
      {"face with an edge and a vertex in it", FilledFace(factory).body, 2, 1},
      {"edge", MakeBody(factory, MakeCube(2).Turn({1, 0, 0}, quarter)), 1, 1},
      {"line in a face", MakeBody(factory, MakeCylinder(2, 3, 32).Turn({1, 0, 0}, 2 * quarter)), 1, 1},
      {"edge beside a corner",
       MakeBody(factory, MakeCube(2).Turn({1, 0, 0}, quarter).Append(MakeSphere(std::sqrt(2.0), 2, 4).Move(5, 0, 0))),
       1, 1},
      {"corner", MakeBody(factory, MakeBox({0, 0, 0}, {1, 1, 1}).Turn({1, 1, 0}, 0.5), Kind::Skin), 0, 1},
      {"wire", support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 0, 3}, {4, 0, 3}}), 1, 1},
      {"wire of one edge", MakeWire({{{0, 0, 0}, {1, 0, 0}, {1, 0, 3}, {4, 0, 3}}}), 1, 1},
      {"lone vertices", MakeLoneVertices(factory, {{0, 0, 0}, {1, 0, 3}, {4, 0, 3}}), 0, 1},
  };
  for (const auto& test : cases) {
    for (const ZEOMinMax type : {ZEOMinimum, ZEOMaximum}) {
      SCOPED_TRACE(testing::Message() << test.name << " " << type);
      ZEOMathBox box;
      test.body->GetBoundingBox(box);
      const double place = (type == ZEOMinimum ? box.GetLow() : box.GetHigh()).GetZ();
      const int nbObjects = factory->GetNbObjects();
      auto* oper = ZEOCreatePolyBodyExtremumTopOper(factory.Get(), NewTopData(), test.body, type, {0, 0, 2}, {5, 5, 1});
      double distance = 0;
      ZEOBody* result = Run(oper, [&] { distance = oper->GetDistanceFromOriginAlongDirection(); });
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetDimension(), test.dimension);
      EXPECT_EQ(result->GetCells(test.dimension).Size(), test.nbCells);
      // The direction has length 2, which must not scale the distance: a roof at z = 1 gives 0,
      // and a floor at z = -1 gives -2.
      EXPECT_NEAR(distance, place - 1, 1e-6);
      ZEOMathBox found;
      result->GetBoundingBox(found);
      EXPECT_NEAR(found.GetLow().GetZ(), place, 1e-3);
      EXPECT_NEAR(found.GetHigh().GetZ(), place, 1e-3);
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

}  // namespace
