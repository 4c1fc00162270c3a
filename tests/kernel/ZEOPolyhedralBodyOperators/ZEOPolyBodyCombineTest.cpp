/*
 * Trims two surfaces against each other and checks which pieces are kept. Both become skins and
 * operands of one combine object, which is run once and then asked for results by mode; the mode
 * tells on which side of the other surface the pieces of each one must lie. Areas, positions and
 * normals of the kept pieces are compared with values worked out by hand. Cuts that don't divide
 * the surfaces, common areas and pieces without a clear side have tests of their own.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCombine.h"

#include <gtest/gtest.h>

#include <numbers>

#include "Random.h"
#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakePolyBody;
using support::Triangles;

namespace {

// Return a square around the origin: in the plane z = 0, facing up, or in the plane x = 0, facing along x.
Triangles MakeFlat(double size) { return support::MakeSquare(size).Move(-size / 2, -size / 2, 0); }
Triangles MakeStanding(double size) { return MakeFlat(size).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2); }

// Adds up the area vectors of the triangles. For a flat piece the sum points along its normal and
// is as long as its area, so it shows both the size and the orientation; a reversed piece changes
// its sign.
ZEOMathVector GetNormalSum(const Triangles& mesh) {
  ZEOMathVector sum(0, 0, 0);
  for (const auto& [a, b, c] : mesh.corners)
    sum = sum + 0.5 * ((mesh.points[b] - mesh.points[a]) ^ (mesh.points[c] - mesh.points[a]));
  return sum;
}

// Modes 1 and 4 keep what is in front of both squares or behind both. Mode 2 keeps the flat piece
// in front of the standing square and the standing piece behind the flat one, mode 3 the opposite.
// In these two the standing piece comes reversed, so that the normals of the result agree. Each
// mode keeps half of each square, 2 + 2 = 4 in area, and the four results come from a single run.
TEST(ZEOPolyBodyCombine, KeepsTheSidesAskedFor) {
  const ZEORef<ZEOPolyBody> flat = MakePolyBody(MakeFlat(2), Kind::Skin),
                            standing = MakePolyBody(MakeStanding(2), Kind::Skin);
  ZEOPolyBodyCombine combine{ZEOPolyBodyOverlayOptions()};
  combine.AddOperand(flat.Get());
  combine.AddOperand(standing.Get());
  ASSERT_EQ(combine.Run(), S_OK);
  // Behind the flat square is below it, behind the standing one is at lower x.
  const struct {
    int mode;
    double x, z;         // where the pieces of both squares lie
    int standingNormal;  // along x
  } cases[] = {{1, 1, 1, 1}, {2, 1, -1, -1}, {3, -1, 1, -1}, {4, -1, -1, 1}};
  for (const auto& test : cases) {
    SCOPED_TRACE("mode " + std::to_string(test.mode));
    ZEORef<ZEOPolyBody> result;
    Reports reports;
    ASSERT_EQ(combine.GetResult(result.Out(), &reports, test.mode), S_OK);
    const Triangles mesh = support::GetTriangles(*result);
    EXPECT_EQ(result->GetNbFaces(), 2);
    EXPECT_NEAR(mesh.GetArea(), 4, 1e-9);
    for (const ZEOMathPoint& point : mesh.points) {
      EXPECT_GE(point.GetX() * test.x, -1e-9);
      EXPECT_GE(point.GetZ() * test.z, -1e-9);
    }
    const ZEOMathVector normal = GetNormalSum(mesh);
    EXPECT_NEAR(normal.GetX(), 2 * test.standingNormal, 1e-9);
    EXPECT_NEAR(normal.GetZ(), 2, 1e-9);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    CheckSources(*result, reports, {flat.Get(), standing.Get()});
  }
}

// A cut must divide both surfaces. The standing square of size 4 divides the flat one, but the cut
// is only 2 long and ends inside the larger square, so there is no result. A closed line needs no
// border to end on. Where the second square merely ends on the first, mode 4 finds a piece only if
// that square is behind it, thus below. Run succeeds in each case; it is GetResult that returns
// S_FALSE and leaves the result empty.
TEST(ZEOPolyBodyCombine, NeedsCutsThatGoThrough) {
  const struct {
    const char* name;
    Triangles second;
    HRESULT code;
  } cases[] = {{"apart", MakeStanding(1).Move(0, 0, 3), S_FALSE},
               {"ending inside the first", MakeStanding(1), S_FALSE},
               {"holding the first", MakeStanding(4), S_FALSE},
               {"a closed line", support::MakeBox({-0.5, -0.5, -0.5}, {0.5, 0.5, 0.5}), S_OK},
               {"ending on the first, on its inner side", MakeStanding(2).Move(0, 0, -1), S_OK},
               {"on the other side", MakeStanding(2).Move(0, 0, 1), S_FALSE},
               {"touching it with an edge",
                support::MakeBox({-1, -1, 0}, {1, 1, 2}).Turn({0, 1, 0}, std::numbers::pi / 4), S_FALSE},
               {"in a part of it", MakeStanding(1).Move(0, 0, -0.5), S_FALSE}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEORef<ZEOPolyBody> flat = MakePolyBody(MakeFlat(2), Kind::Skin),
                              second = MakePolyBody(test.second, Kind::Skin);
    ZEOPolyBodyCombine combine{ZEOPolyBodyOverlayOptions()};
    combine.AddOperand(flat.Get());
    combine.AddOperand(second.Get());
    ASSERT_EQ(combine.Run(), S_OK);
    ZEORef<ZEOPolyBody> result;
    EXPECT_EQ(combine.GetResult(result.Out(), nullptr, 4), test.code);
    EXPECT_EQ(bool(result), test.code == S_OK);
  }
}

// The second surface lies on one half of the first one, and then bends upwards. The common half bounds the space that
// is on the same side of both.
TEST(ZEOPolyBodyCombine, KeepsCommonAreasAsBorders) {
  Triangles bent;
  for (const auto& [x, z] : {std::pair{-1, 0}, {0, 0}, {0, 1}}) {
    for (const int y : {-1, 1}) bent.AddPoint(ZEOMathPoint(x, y, z));
  }
  // The corners run so that the lying half faces up, like the flat square, and the upright one
  // faces towards lower x. The space in front of the bent surface is therefore the corner above
  // the common half.
  bent.AddQuad(0, 2, 3, 1, 0);
  bent.AddQuad(2, 4, 5, 3, 1);
  const ZEORef<ZEOPolyBody> flat = MakePolyBody(MakeFlat(2), Kind::Skin), second = MakePolyBody(bent, Kind::Skin);
  ZEOPolyBodyCombine combine{ZEOPolyBodyOverlayOptions()};
  combine.AddOperand(flat.Get());
  combine.AddOperand(second.Get());
  ASSERT_EQ(combine.Run(), S_OK);
  // The surfaces are 2 wide along y, so the area is 2 * (high - low + top). Mode 1 keeps the
  // common half and the upright part, 2 * (1 + 1) = 4; mode 4 keeps the whole flat square, 2 * (2
  // + 0) = 4. Nothing is both in front of the bent surface and below the flat one, hence no result
  // in mode 2.
  const struct {
    int mode;
    double low, high;  // range along x
    double top;
  } cases[] = {{1, -1, 0, 1}, {3, 0, 1, 1}, {4, -1, 1, 0}};
  for (const auto& [mode, low, high, top] : cases) {
    SCOPED_TRACE(mode);
    ZEORef<ZEOPolyBody> result;
    ASSERT_EQ(combine.GetResult(result.Out(), nullptr, mode), S_OK);
    const Triangles mesh = support::GetTriangles(*result);
    EXPECT_NEAR(mesh.GetArea(), 2 * (high - low + top), 1e-9);
    for (const ZEOMathPoint& point : mesh.points) {
      EXPECT_TRUE(point.GetX() >= low && point.GetX() <= high && point.GetZ() <= top);
    }
  }
  ZEORef<ZEOPolyBody> nothing;
  EXPECT_EQ(combine.GetResult(nothing.Out(), nullptr, 2), S_FALSE);
}

// Where the bars are short, snapping leaves needles along the cut.
TEST(ZEOPolyBodyCombine, TrimsFineSheets) {
  Random random(4);
  for (int i = 0; i < GetNbCases(60, 400) && !HasFailure(); ++i) {
    SCOPED_TRACE("pair " + std::to_string(i));
    const Triangles one = random.WavySheet(3),
                    two = random.WavySheet(3).Turn(ZEOMathVector(1, 0, 0), random.Real(1, 2)).Move(0, 0.1, 0);
    const ZEORef<ZEOPolyBody> first = MakePolyBody(one, Kind::Skin), second = MakePolyBody(two, Kind::Skin);
    ZEOPolyBodyCombine combine{ZEOPolyBodyOverlayOptions()};
    combine.AddOperand(first.Get());
    combine.AddOperand(second.Get());
    ASSERT_EQ(combine.Run(), S_OK);
    // What mode 1 leaves of each sheet is what mode 4 keeps, so the two results together have the
    // area of both sheets. A lost or doubled piece would show in the sum.
    double area = 0;
    for (int mode : {1, 4}) {
      ZEORef<ZEOPolyBody> result;
      ASSERT_EQ(combine.GetResult(result.Out(), nullptr, mode), S_OK);
      area += support::GetTriangles(*result).GetArea();
    }
    EXPECT_NEAR(area, one.GetArea() + two.GetArea(), 0.01);
  }
}

// A piece between two walls that face the same way lies in front of one and behind the other.
TEST(ZEOPolyBodyCombine, TellsWhatIsUndecided) {
  Triangles walls = MakeStanding(2).Move(-0.5, 0, 0);
  walls.Append(MakeStanding(2).Move(0.5, 0, 0));
  const ZEORef<ZEOPolyBody> flat = MakePolyBody(MakeFlat(2), Kind::Skin), second = MakePolyBody(walls, Kind::Skin);
  ZEOPolyBodyCombine combine{ZEOPolyBodyOverlayOptions()};
  combine.AddOperand(flat.Get());
  combine.AddOperand(second.Get());
  ASSERT_EQ(combine.Run(), S_OK);
  ZEORef<ZEOPolyBody> whole, partial;
  ZEORawCollPV undecided;
  ASSERT_EQ(combine.GetResult(whole.Out(), nullptr, 4), S_OK);
  ASSERT_EQ(combine.GetPartialResult(partial.Out(), 4, undecided, nullptr), S_OK);
  // The lower halves of the walls give 4. Of the flat square, the strip behind both walls has an
  // area of 1 and the one between them 2. GetResult keeps the strip between them, while
  // GetPartialResult leaves it out and names the face it comes from.
  EXPECT_NEAR(support::GetTriangles(*whole).GetArea(), 3 + 4, 1e-9);
  EXPECT_NEAR(support::GetTriangles(*partial).GetArea(), 1 + 4, 1e-9);
  EXPECT_EQ(undecided, ZEORawCollPV{flat->GetFace(1)});
}

}  // namespace
