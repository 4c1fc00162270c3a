/*
 * Moves wires sideways on shells, solids and planes and compares where they end up. Most checks go
 * through Describe, which sets up an operator, runs it and turns the first edge of the outcome
 * into text, so that a refusal, an empty outcome and a position can be compared in the same way.
 * It also keeps the body in a field, which the tests read afterwards for journal, supports and
 * length.
 */
#include "public/ZEOQDPolyDirectionalParallelTopOper.h"

#include "QDPolyOperators/planar/PlanarTest.h"

namespace {

// The text for a null operator is "refused", and for a run without a body it is "none". After
// "refused" the field still holds the body of the run before.
class DirectionalParallel : public PlanarTest {
 protected:
  // Returns the ends of the first edge as "x,y,z x,y,z".
  std::string Describe(ZEOQDPolyDirectionalParallelTopOper* oper, short side = ZEOSideLeft) {
    if (!oper) return "refused";
    oper->SetOffsetValue(2);
    oper->SetParallelSide(side);
    oper->SetLyingOnMode(1);
    result = Run(oper);
    if (!result) return "none";
    const auto& edge = static_cast<const ZEOEdge&>(*result->GetCells(1)[1]);
    std::ostringstream text;
    for (const ZEOVertex* vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      ZEOMathPoint point;
      vertex->GetPoint(point);
      text << (text.str().empty() ? "" : " ");
      for (int axis = 0; axis < 3; ++axis) {
        // Rounding to three digits keeps noise out of the text. Adding 0.0 turns a negative zero
        // into a plain one, which would otherwise print as "-0".
        text << (axis > 0 ? "," : "") << std::round(1e3 * point.GetCoord(axis)) / 1e3 + 0.0;
      }
    }
    return text.str();
  }
  ZEOBody* result = nullptr;
};

// On a slope, the distance is measured as seen from above. The side refers to the normals of the slope, whichever way
// the direction points.
TEST_F(DirectionalParallel, MovesWiresOnAShell) {
  // Turned by 45 degrees, the square satisfies z = x and reaches from 0 to 10 in x, so the wire at
  // x = 5, z = 5 lies on it.
  ZEOBody* slope = MakeBody(factory, support::MakeSquare(10 * std::sqrt(2), 4).Turn(-1 * ZEOMathJ, ZEOPI / 4).Invert(),
                            support::Kind::Skin);
  ZEOBody* wire = MakeWires({{{5, 2, 5}, {5, 8, 5}}});
  for (const double up : {1, -1}) {
    const ZEOMathDirection direction(ZEOMathVector(0, 0, up));
    const auto create = [&] {
      return ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, slope, direction);
    };
    // A distance of 2 seen from above leads from x = 5 to 3, and z follows the slope. Measured
    // along the slope, the way is 2.83.
    EXPECT_EQ(Describe(create()), "3,2,3 3,8,3");
    ASSERT_TRUE(result);
    EXPECT_TRUE(ComesFrom(*result->GetCells(1)[1], wire->GetCells(1)));
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry geometries;
    result->GetCells(1)[1]->GetSupports(supports, geometries);
    EXPECT_EQ(supports.Size(), 1);
    EXPECT_EQ(Describe(create(), ZEOSideRight), "7,2,7 7,8,7");
  }
  // Projected wires may lie slightly beside the slope.
  ZEOBody* near = MakeWires({{{5, 2, 5.0015}, {5, 8, 5.0015}}});
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), near, slope, ZEOMathK)),
            "3,2,3 3,8,3");
  // If the direction runs along the slope, the normals define no side.
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, slope,
                                                             ZEOMathDirection(ZEOMathVector(1, 0, 1)))),
            "none");
  ZEOBody* above = MakeWires({{{5, 2, 6}, {5, 8, 6}}});
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), above, slope, ZEOMathK)),
            "none");
}

// There is no result on the far side, even if one face runs all around, nor on other sheets above or below the wires.
TEST_F(DirectionalParallel, StaysOnTheSheetUnderTheWires) {
  // Forty-eight strips go around the x axis at radius 10. Each adds two points, one per end, and
  // the remainder by 96 joins the last strip to the first.
  support::Triangles tube;
  for (int k = 0; k < 48; ++k) {
    const double angle = ZEOPI * k / 24;
    for (const double x : {0, 30}) tube.AddPoint({x, 10 * std::cos(angle), 10 * std::sin(angle)});
    tube.AddQuad(2 * k, 2 * k + 1, (2 * k + 3) % 96, (2 * k + 2) % 96, 0);
  }
  // The room is a box within a box, with level faces at heights -9, -8, 8 and 10. The direction
  // from a wire meets all of them, but just the one that holds the wire may be used.
  const support::Triangles room =
      support::MakeBox({0, -9, -9}, {30, 9, 10}).Append(support::MakeBox({1, -8, -8}, {29, 8, 8}));
  const struct {
    const char* name;
    support::Triangles support;
    support::Kind kind;
    double height;
  } cases[] = {{"tube", tube, support::Kind::Skin, 10},
               {"roof", room, support::Kind::Solid, 10},
               {"floor", room, support::Kind::Solid, -8}};
  for (const auto& [name, mesh, kind, height] : cases) {
    SCOPED_TRACE(name);
    ZEOBody *wire = MakeWires({{{5, 0, height}, {25, 0, height}}}), *body = MakeBody(factory, mesh, kind);
    const int nbObjects = factory->GetNbObjects();
    // The text is not needed here; the call is made for the body it leaves in the field.
    Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, body, ZEOMathK));
    ASSERT_TRUE(result);
    // The moved wire is as long as the original, 20. A second copy on another sheet would add to
    // that.
    EXPECT_NEAR(support::GetLength(*result), 20, 1e-6);
    factory->Remove(result);
    // Once the body is removed, the factory must hold as many objects as before the run, so
    // nothing temporary may stay behind.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

TEST_F(DirectionalParallel, MovesWiresInAPlane) {
  ZEOBody* plane = MakeInfinitePlane(ZEOMathPlane({0, 0, 5}, ZEOMathK));
  ZEOBody* wire = MakeWires({{{5, 2, 5}, {5, 8, 5}}});
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, plane)), "3,2,5 3,8,5");
  // The distance is measured across the direction, which is tilted by 45 degrees against the
  // plane. Within the plane the wire therefore moves by 2 * 1.414 = 2.828, from 5 to 2.172.
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, plane,
                                                             ZEOMathDirection(ZEOMathVector(1, 0, -1)))),
            "2.172,2,5 2.172,8,5");
  // A wire offers no surface to move on, so not even an operator is created.
  EXPECT_EQ(Describe(ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), wire, wire)), "refused");
}

// The plane is given with and without a direction.
TEST_F(DirectionalParallel, KeepsCornersSharp) {
  ZEOBody *plane = MakeInfinitePlane(ZEOMathPlane({0, 0, 5}, ZEOMathK)),
          *corner = MakeWires({{{0, 0, 5}, {9, 0, 5}, {9, 9, 5}}});
  for (const bool isRounded : {true, false}) {
    for (const bool hasDirection : {true, false}) {
      auto* oper = hasDirection
                       ? ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), corner, plane, ZEOMathK)
                       : ZEOCreatePolyDirectionalParallelTopOper(factory.Get(), NewTopData(), corner, plane);
      oper->SetOffsetValue(1);
      oper->SetRoundedMode(isRounded);
      oper->EnablePlanarModeling();
      result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetCells(1).Size(), isRounded ? 3 : 2);
      // No side is set, and the lengths are those of the outer side. Two pieces of 9 and a quarter
      // circle of radius 1 give 19.57 with three edges. With a sharp corner both pieces grow to
      // 10, which gives 20 with two edges.
      EXPECT_NEAR(support::GetLength(*result), isRounded ? 18 + ZEOPI / 2 : 20, 0.05);
      for (const ZEOCell* edge : result->GetCells(1)) {
        EXPECT_TRUE(ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(edge->GetGeometry()));
      }
    }
  }
}

}  // namespace
