/*
 * Unrolls wires from a shell onto its flat counterpart and checks the number of pieces, their
 * length and their place. An operator is created from wire, shell and flat body, then gets pairs
 * of corresponding faces, with or without a table of 2D transformations, and only then is run. The
 * fixture pairs the curved faces of a cylinder of radius 2 with one rectangular sheet, while the
 * plate test builds its own bodies. The expected values follow from x = 2 * angle and y = height
 * on the sheet.
 */
#include "public/ZEOQDPolyUnfoldWireTopOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "PlanarTest.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "support/ExactBodies.h"

namespace {

constexpr double Pi = std::numbers::pi, Radius = 2;

// A cylinder about z that is cut open at the x axis, and the sheet that it becomes, from x = 0 to the circumference.
class ZEOQDPolyUnfoldWireTopOperTest : public PlanarTest {
 protected:
  // The initializers of the members below have run before this body, so cylinder and sheet already
  // exist here.
  ZEOQDPolyUnfoldWireTopOperTest() {
    for (double& coef : coefs) coef = 0;
    coefs[0] = Radius;  // the parameters of the cylinder are angle and height
    coefs[3] = 1;
    for (ZEOMathTransformation2D& entry : table) entry.SetCoef(coefs);
    // Skips the flat caps. Both lists grow together, so that equal positions form a pair; every
    // curved face is paired with the same single face of the sheet.
    for (ZEOCell* face : cylinder->GetCells(2)) {
      if (face->GetGeometry()->GetTypeName() == std::string("ZEOPlane")) continue;
      faces.Append(static_cast<ZEOFace*>(face));
      flatFaces.Append(static_cast<ZEOFace*>(sheet->GetCells(2)[1]));
    }
  }

  // Makes a helix on the cylinder, between two angles and heights.
  static Points MakeHelix(double from, double to, double start, double end, double step = 0.05) {
    // Rounding the number of bars up keeps each bar within the step. The two angles must differ,
    // because the ratio divides by that number.
    Points points;
    const int nbBars = static_cast<int>(std::ceil(std::abs(to - from) / step));
    for (int i = 0; i <= nbBars; ++i) {
      const double ratio = double(i) / nbBars, angle = from + ratio * (to - from);
      points.emplace_back(Radius * std::cos(angle), Radius * std::sin(angle), start + ratio * (end - start));
    }
    return points;
  }

  ZEOQDPolyUnfoldWireTopOper* Create(ZEOBody* wire) {
    return ZEOCreatePolyUnfoldWireTopOper(factory.Get(), NewTopData(), wire, cylinder, sheet);
  }

  ZEOBody* cylinder =
      support::GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {0, 0, 0}, {0, 0, 3}, {Radius, 0, 0}));
  // The sheet is 4 * Pi wide, about 12.566, and as high as the cylinder.
  ZEOBody* sheet = support::GetResultOf(
      ZEOPQDCreateSkin(factory.Get(), nullptr, factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI, ZEOMathJ)),
                       {0, 2 * Pi* Radius, 0, 3}));
  ZEOListPtrZEOFace faces, flatFaces;
  double coefs[6];
  ZEOMathTransformation2D table[2];
};

}  // namespace

TEST_F(ZEOQDPolyUnfoldWireTopOperTest, CarriesWiresOntoTheSheet) {
  // The 2 radians give 40 bars, and point 20 is the middle one. Moving it away takes its two bars
  // off the cylinder, which leaves 38 of 40 bars in two wires.
  Points away = MakeHelix(1, 3, 1, 1);
  away[20] = {5, 5, 1};
  Points closed = MakeHelix(0, 2 * Pi, 1, 1);
  // The sine of 2 * Pi is not exactly 0 in floating point, so the last point is copied from the
  // first to close the wire exactly.
  closed.back() = closed.front();
  const struct {
    const char* name;
    std::vector<Points> wires;
    int nbWires;
    // For the first helix, angles 0.5 to 5.5 become x = 1 to 11 and the height grows by 2, hence
    // hypot(10, 2). Coarse bars must give the same length, although a chord over 0.5 radians is
    // only 0.9896 long where the arc is 1. Angles below 0 land at the far end of the sheet: from
    // -1 to 1, one wire covers 4 * Pi - 2 to 4 * Pi and the other one 0 to 2.
    double length, from, to;  // along x
  } cases[] = {
      {"helix", {MakeHelix(0.5, 5.5, 0.5, 2.5)}, 1, std::hypot(10, 2), 1, 11},
      {"helix with few points", {MakeHelix(0.5, 5.5, 0.5, 2.5, 0.5)}, 1, std::hypot(10, 2), 1, 11},
      {"all around", {closed}, 1, 4 * Pi, 0, 4 * Pi},
      {"across the cut", {MakeHelix(-1, 1, 1, 1)}, 2, 4, 0, 4 * Pi},
      {"across the cut with no point there", {MakeHelix(-1.1, 1, 1, 1, 0.3)}, 2, 4.2, 0, 4 * Pi},
      {"along the rim", {MakeHelix(-1.1, 1, 0, 0, 0.3)}, 2, 4.2, 0, 4 * Pi},
      {"crossing itself", {MakeHelix(1, 2, 1, 2), MakeHelix(2, 1, 1, 2)}, 4, 2 * std::hypot(2, 1), 2, 4},
      {"partly beside the cylinder", {away}, 2, 4 * 38 / 40.0, 2, 6},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* wire = MakeWires(each.wires);
    auto* oper = Create(wire);
    oper->SetUnfoldMappingOfFaces(faces, flatFaces, table);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), each.nbWires);
    // Only the edges of the wire are accepted as sources here, not its other cells.
    for (ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, wire->GetCells(1)));
    EXPECT_NEAR(support::GetLength(*result), each.length, 1e-3);
    ZEOMathBox box;
    result->GetBoundingBox(box);
    EXPECT_NEAR(box.GetLow().GetX(), each.from, 1e-3);
    EXPECT_NEAR(box.GetHigh().GetX(), each.to, 1e-3);
  }
}

TEST_F(ZEOQDPolyUnfoldWireTopOperTest, LetsWiresRunAsTheyDo) {
  ZEOBody* wire = MakeWires({MakeHelix(0.5, 5.5, 0.5, 2.5)});
  // Angle 0.5 lies at x = 1 and angle 5.5 at x = 11. The wire is inverted at the end of the first
  // pass, so the second result has to start at the other end.
  for (const double start : {1, 11}) {
    auto* oper = Create(wire);
    oper->SetUnfoldMappingOfFaces(faces, flatFaces, table);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    ZEOMathPoint point;
    static_cast<ZEOWire*>(result->GetDomain(1))->GetVertex(0)->GetPoint(point);
    EXPECT_NEAR(point.GetX(), start, 1e-3);
    static_cast<ZEOWire*>(wire->GetDomain(1))->Invert();
  }
}

// A plate of 4 x 4 tiles, which belong to several faces. In the flat body, the faces are apart from each other. Over a
// bent plate, the bar leaves the shell, and comes near its border. Unfolded, it is as long as over a flat plate.
TEST_F(ZEOQDPolyUnfoldWireTopOperTest, CutsABarAtEveryEdge) {
  const struct {
    const char* name;
    std::array<int, 16> faceOf;
    ZEOMathPoint start, end;
    int nbWires;
    // The number of wires is one more than the number of crossings. The first bar crosses x = 1,
    // 2, 3 and y = 1, 2, 3 at six different places, which makes 7; the one through vertices meets
    // both lines at once in (1, 1) and (2, 2), which makes 3.
    double bend = 0;  // at each edge
  } cases[] = {
      {"many tiles", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, {0.3, 0.2, 0}, {3.7, 3.1, 0}, 7},
      {"through vertices", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, {0.5, 0.5, 0}, {2.5, 2.5, 0}, 3},
      {"a face inside another one", {0, 0, 0, 0, 0, 1, 1, 0, 0, 1, 1, 0, 0, 0, 0, 0}, {0.5, 1.2, 0}, {3.5, 2.4, 0}, 3},
      {"a bent plate", {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3}, {0.7, 3.2, 0}, {3.3, 3.7, 0}, 4, 0.5},
      {"far from the shell", {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3}, {0.7, 0.2, 0}, {3.6, 3.7, 0}, 4, 0.9},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // Walks along x in steps of one tile, each step steeper by the bend than the one before. For x
    // = 2.5 and a bend of 0.5 it adds a full step at angle 0, a full one at 0.5 and half a step at
    // 1 radian. Without a bend the place is just (x, y, 0).
    const auto bend = [&](double x, double y) {
      ZEOMathPoint place(0, y, 0);
      for (int k = 0; k < x; ++k) {
        place = place + std::min(x - k, 1.0) * ZEOMathVector(std::cos(k * test.bend), 0, std::sin(k * test.bend));
      }
      return place;
    };
    support::Triangles joined, apart;
    // Points are numbered in grids of 25, x first and then y, with integer division. The flat body
    // has one grid for each possible face, 10 apart in x, while the joined shell uses only the
    // first grid, so its tiles share points.
    for (int point = 0; point < 16 * 25; ++point) {
      const double x = point % 25 / 5, y = point % 5;
      if (point < 25) joined.AddPoint(bend(x, y));
      apart.AddPoint({x + point / 25 * 10, y, 0});
    }
    for (int tile = 0; tile < 16; ++tile) {
      // Tile 6 has its corner at x = 1, y = 2, which is point 7 of a grid; in face 1 of the flat
      // body it is point 32.
      const int face = test.faceOf[tile], corner = tile / 4 * 5 + tile % 4, moved = 25 * face + corner;
      joined.AddQuad(corner, corner + 5, corner + 6, corner + 1, face);
      apart.AddQuad(moved, moved + 5, moved + 6, moved + 1, face);
    }
    ZEOBody *shell = support::MakeExactBody(factory, joined, support::Kind::Skin),
            *flat = support::MakeExactBody(factory, apart, support::Kind::Skin);
    // Only the ends lie on the shell. Between them the bar is straight, so over a bent plate it is
    // shorter than the expected length, which is measured in the flat plate.
    const ZEOMathPoint start = bend(test.start.GetX(), test.start.GetY()), end = bend(test.end.GetX(), test.end.GetY());
    auto* oper = ZEOCreatePolyUnfoldWireTopOper(factory.Get(), NewTopData(), MakeWires({{start, end}}), shell, flat);
    // Both bodies got their tiles in the same order with the same face numbers, so their lists of
    // faces correspond by position.
    const auto getFaces = [](const ZEOBody& body) {
      ZEOListPtrZEOFace found;
      for (ZEOCell* face : body.GetCells(2)) found.Append(static_cast<ZEOFace*>(face));
      return found;
    };
    oper->SetUnfoldMappingOfFaces(getFaces(*shell), getFaces(*flat), nullptr);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), test.nbWires);
    EXPECT_NEAR(support::GetLength(*result), test.start.DistanceTo(test.end), 1e-9);
  }
}

TEST_F(ZEOQDPolyUnfoldWireTopOperTest, ReplaysAtAnotherSize) {
  comparesRecords = false;
  table[0].GetCoef(coefs);
  coefs[4] = coefs[5] = 0.5;  // a position in the plane
  for (ZEOMathTransformation2D& entry : table) entry.SetCoef(coefs);
  auto* oper = Create(MakeWires({MakeHelix(0.5, 5.5, 0.5, 2.5)}));
  oper->SetUnfoldMappingOfFaces(faces, flatFaces, table);
  // The scale is static and outlives this operator, so it is set back to 1 after the run for the
  // tests that follow.
  ZEOKVXTQBScaleManager::SetReplayScale(10);
  EXPECT_TRUE(Run(oper));
  ZEOKVXTQBScaleManager::SetReplayScale(1);
}

TEST_F(ZEOQDPolyUnfoldWireTopOperTest, ForgetsTransformationsOfFewerFaces) {
  auto* oper = Create(MakeWires({MakeHelix(0.5, 5.5, 0.5, 2.5)}));
  oper->SetUnfoldMappingOfFaces({faces[1]}, {flatFaces[1]}, table);
  // The second call has to replace the first one entirely. If the table survived, the length would
  // be hypot(10, 2), about 10.2, instead of hypot(5, 2), about 5.39.
  oper->SetUnfoldMappingOfFaces(faces, flatFaces, nullptr);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(support::GetLength(*result), std::hypot(5, 2), 1e-3) << "Angles count as lengths.";
}

TEST_F(ZEOQDPolyUnfoldWireTopOperTest, FailsWithoutImage) {
  ZEOBody* wire = MakeWires({MakeHelix(1, 2, 1, 2)});
  // No faces have been paired at all, so the run has to end with an error code.
  EXPECT_FALSE(Run(Create(wire)));
  EXPECT_EQ(code, E_FAIL);
  auto* oper = Create(wire);
  // A single flat face is offered for the whole list of curved faces.
  oper->SetUnfoldMappingOfFaces(faces, {flatFaces[1]}, nullptr);
  EXPECT_FALSE(Run(oper));
  oper =
      ZEOCreatePolyUnfoldWireTopOper(factory.Get(), NewTopData(), MakeWires({{{1, 1, 0}, {-0.5, 1, 0}}}), sheet, sheet);
  oper->SetUnfoldMappingOfFaces({flatFaces[1]}, {flatFaces[1]}, nullptr);
  EXPECT_FALSE(Run(oper)) << "One end lies beside the sheet, in its plane.";
  // Unsuitable input is refused on creation with a null pointer: a solid in place of the wire, and
  // below a wire in place of the shell. The unique_ptr frees an operator that is made
  // nevertheless.
  EXPECT_FALSE(std::unique_ptr<ZEOQDPolyTopOperator>(Create(cylinder)));
  EXPECT_FALSE(std::unique_ptr<ZEOQDPolyTopOperator>(
      ZEOCreatePolyUnfoldWireTopOper(factory.Get(), NewTopData(), wire, wire, sheet)));
}
