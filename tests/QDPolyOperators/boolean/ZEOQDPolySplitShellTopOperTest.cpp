/*
 * Splits sheets and other skins by walls, planes, solids, wires and exact bodies, and compares the
 * areas that stay. Tests build meshes from points, pass them through the operator and measure the
 * triangles of the result, partly within a range of x. Side 1 keeps what lies before the front of
 * a wall or plane or inside a solid, -1 the rest and 0 both, while 2 names no side and needs
 * selected cells or the half space mode. Further tests cover errors, the journal and the number of
 * objects left in the factory.
 */
#include "public/ZEOQDPolySplitShellTopOper.h"

#include <cmath>
#include <numbers>
#include <set>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Walls.h"

namespace {

using namespace support;

// Sheets lie in z = 0, walls stand across x and face lower x.
class SplitShell : public OperatorTest {
 protected:
  using Set = void (*)(ZEOQDPolySplitShellTopOper&);

  // The settings have to be made between creation and Run, and only if there is an operator. A
  // null result can mean an error, which the fixture then holds, or just that nothing is left.
  ZEOBody* Split(
      ZEOBody* body, ZEOBody* splitter, short side, Set set = [](auto&) {}) {
    auto* oper = ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), body, splitter, side);
    if (oper) set(*oper);
    return Run(oper);
  }

  // The wall is centred at y = 2, like the first sheet. So the default size cuts right through it,
  // from y = -8 to 12, while size 2 only spans 1 to 3 and ends inside.
  static Triangles MakeWall(double x, double size = 20) {
    return MakeSquare(size)
        .Move(-size / 2, -size / 2, 0)
        .Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2)
        .Move(x, 2, 0);
  }
  ZEOBody* MakePlane(double x, const ZEOMathDirection& normal = {-1, 0, 0}) {
    return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, normal));
  }

  // Returns the area between two positions along x.
  static double GetArea(const ZEOBody* body, double from, double to) {
    if (!body) return 0;
    Triangles mesh = GetTriangles(*body), part;
    // All points are kept, as the corners are indices into them.
    part.points = mesh.points;
    for (const auto& [a, b, c] : mesh.corners) {
      const double middle = (mesh.points[a].GetX() + mesh.points[b].GetX() + mesh.points[c].GetX()) / 3;
      if (middle > from && middle < to) part.AddTriangle(a, b, c, 0);
    }
    return part.GetArea();
  }

  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
  ZEOBody* sheets = MakeBody(factory, MakeSquare(4).Append(MakeSquare(4).Move(10, 0, 0)), Kind::Skin);
};

// In this mode a plane sorts all domains, even those it doesn't touch: on side 1 of x = 1, the
// sheet that starts at 10 is dropped.
void HalfSpace(ZEOQDPolySplitShellTopOper& oper) { oper.SetKeepHalfSpaceMode(1); }
// Domains that the splitter doesn't cut are dropped on both sides instead of kept on both.
void WithoutOthers(ZEOQDPolySplitShellTopOper& oper) { oper.SetUntouchedDomainsRemoveMode(1); }

// Lines that end inside the body are extended to its border, where the split would otherwise fail.
void MakeLonger(ZEOQDPolySplitShellTopOper& oper) { oper.SetExtrapolationMode(1); }

// The last walls are connected. They cut a ring twice and continue far outside it. They end at the first walls, in the
// hole.
TEST_F(SplitShell, FollowsWallsBeyondTheBody) {
  // The ring reaches from half side 5 to a hole of half side 1, which makes 100 - 4 = 96. Points 0
  // to 3 are the outer corners, 4 to 7 the inner ones.
  Triangles ring;
  for (const double x : {5, 1}) {
    for (const auto& [a, b] : {std::pair{-x, -x}, {x, -x}, {x, x}, {-x, x}}) ring.AddPoint({a, b, 0});
  }
  for (int k = 0; k < 4; ++k) ring.AddQuad(k, (k + 1) % 4, 4 + (k + 1) % 4, 4 + k, k);
  Triangles walls = MakeWalls({{-0.5, -0.6}, {-0.5, 0}, {-0.5, 0.6}, {0, 0.5}, {0, 8}, {-8, 8}, {-8, 0}}, -1, 1);
  // Each wall has two triangles, so these are the third wall, which leads from the first walls to
  // the last ones. The two groups only meet again through the quad added below, which joins the
  // last place of the path to the second one, at (-0.5, 0).
  walls.corners.erase(walls.corners.begin() + 4, walls.corners.begin() + 6);  // between them
  walls.groups.erase(walls.groups.begin() + 4, walls.groups.begin() + 6);
  walls.AddQuad(12, 2, 3, 13, 12);
  ZEOBody *body = MakeBody(factory, ring, Kind::Skin), *splitter = MakeBody(factory, walls, Kind::Skin);
  std::set<long> areas;
  for (const short side : {1, -1}) {
    const ZEOBody* piece = Split(body, splitter, side);
    ASSERT_TRUE(piece);
    areas.insert(std::lround(GetTriangles(*piece).GetArea()));
  }
  // The walls cut along x = 0 and y = 0, which parts a quarter of the ring: 96 / 4 = 24 and 72.
  // The set leaves open which side gets which.
  EXPECT_EQ(areas, (std::set<long>{24, 72}));
}

// The splitters are at x = 1. The second sheet starts at x = 10.
TEST_F(SplitShell, KeepsTheSideOfEachSplitter) {
  ZEOBody* wall = MakeBody(factory, MakeWall(1), Kind::Skin);
  ZEOBody* line = Run(ZEOCreatePolyBodyIntersectTopOper(factory.Get(), NewTopData(), sheets, wall));
  Triangles torn;  // a wall that faces the other way before y = 1 and beyond 3.2
  for (const double y : {-9.0, 1.0, 3.2, 9.0})
    for (const double z : {-9, 9}) torn.AddPoint({1, y, z});
  // The three quads span 1, 2.2 and 0.8 of the sheet's width of 4, so the direction changes twice
  // along the line. The sides still have to be those of the plain wall.
  torn.AddQuad(0, 1, 3, 2, 1);
  torn.AddQuad(2, 4, 5, 3, 2);
  torn.AddQuad(4, 5, 7, 6, 3);
  ZEOBody* lineOfTorn =
      Run(ZEOCreatePolyBodyIntersectTopOper(factory.Get(), NewTopData(), sheets, MakeBody(factory, torn, Kind::Skin)));
  ASSERT_TRUE(line && lineOfTorn);
  const struct {
    const char* name;
    ZEOBody* splitter;
    Set set;
    double other[2];  // what stays of the second sheet on side 1 and on the other one
  } cases[] = {{"wall", wall, [](auto&) {}, {16, 16}},
               {"wall alone", wall, WithoutOthers, {0, 0}},
               {"wall, and one at the border",
                MakeBody(factory, MakeWall(1).Append(MakeWall(4)), Kind::Skin),
                [](auto&) {},
                {16, 16}},
               {"its line", line, [](auto&) {}, {16, 16}},
               {"line of a wall that turns round", lineOfTorn, [](auto&) {}, {16, 16}},
               {"exact wall", MakeExactBody(factory, MakeWall(1), Kind::Skin), [](auto&) {}, {16, 16}},
               {"plane", MakePlane(1), [](auto&) {}, {16, 16}},
               {"half space", MakePlane(1), HalfSpace, {0, 16}}};
  for (const auto& test : cases) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << test.name << ", side " << side);
      const int nbObjects = factory->GetNbObjects();
      ZEOBody* result = Split(sheets, test.splitter, side, test.set);
      ASSERT_TRUE(result);
      // The cut at x = 1 leaves 1 * 4 before it and 3 * 4 behind it, whatever the splitter is.
      EXPECT_NEAR(GetArea(result, -1, 1), side == 1 ? 4 : 0, 1e-9);
      EXPECT_NEAR(GetArea(result, 1, 5), side == 1 ? 0 : 12, 1e-9);
      EXPECT_NEAR(GetArea(result, 9, 15), test.other[side == 1 ? 0 : 1], 1e-9);
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

TEST_F(SplitShell, PartsWhatAWireEncloses) {
  Triangles roof;  // with its ridge at y = 2
  roof.points = {{0, 0, 0}, {4, 0, 0}, {4, 2, 1}, {0, 2, 1}, {4, 4, 0}, {0, 4, 0}};
  roof.AddQuad(0, 1, 2, 3, 1);
  roof.AddQuad(3, 2, 4, 5, 1);
  Triangles fork;  // open towards y
  for (const double y : {0, 1, 2})
    for (const double x : {0, 1, 2, 3}) fork.AddPoint({x, y, 0});
  // Points are numbered by 4 * y + x. The quads fill the row up to y = 1, and from there to y = 2
  // only the tiles at both ends, so the gap lies between x = 1 and 2.
  for (const int corner : {0, 1, 2, 4, 6}) fork.AddQuad(corner, corner + 1, corner + 5, corner + 4, 1);
  const struct {
    const char* name;
    Triangles body;
    std::vector<ZEOMathPoint> wire;
    double enclosed;
    // The count shows whether tiny steps are merged: the wire at the ridge has seven edges, but
    // the one of length 0.0002 must not come back, so six are left.
    int nbEdges;
  } cases[] = {
      {"corner a few resolutions beside a vertex",
       MakeSquare(100, 7),
       {{14.2814, 14.2790, 0}, {82.59, 25.44, 0}, {84.787, 84.782, 0}, {28.15, 85.288, 0}, {14.2814, 14.2790, 0}},
       4028.9,
       4},
      {"bar below the resolution beside the ridge",
       roof,
       {{1, 1, 0.5},
        {3, 1, 0.5},
        {3, 2, 1},
        {3, 2.004, 0.998},
        {3, 2.004, 0.9982},
        {1, 2.5, 0.75},
        {1, 2, 1},
        {1, 1, 0.5}},
       2.8,
       6},
      {"corner a few resolutions beyond a bar",
       MakeSquare(4),
       {{1.997, 2.003, 0}, {1.997, 0.5, 0}, {3.8, 0.5, 0}, {3.8, 2.003, 0}, {1.997, 2.003, 0}},
       1.803 * 1.503,
       4},
      {"along the border, past both ends of a fork",
       fork,
       {{3, 2, 0}, {0, 2, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}},
       2,
       5},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ZEOBody *body = MakeBody(factory, test.body, Kind::Skin), *wire = MakeWire(factory, test.wire);
    const ZEOBody *one = Split(body, wire, 1), *other = Split(body, wire, -1);
    ASSERT_TRUE(one && other);
    const double areas[] = {GetTriangles(*one).GetArea(), GetTriangles(*other).GetArea()};
    EXPECT_NEAR(areas[0] + areas[1], test.body.GetArea(), 1e-5 * test.body.GetArea());
    // The smaller part is the enclosed one, whichever side it is on. Together, both must still
    // cover the whole body, so nothing is lost or counted twice.
    EXPECT_NEAR(std::min(areas[0], areas[1]), test.enclosed, 1e-3 * test.enclosed);
    EXPECT_EQ(other->GetCells(1).Size(), test.nbEdges);
  }
}

TEST_F(SplitShell, AnswersWhenNothingIsCut) {
  ZEOBody* wall = MakeBody(factory, MakeWall(1), Kind::Skin);
  const struct {
    const char* name;
    ZEOBody* splitter;
    short side;
    Set set;
    // Null stands for success, even if nothing is left. A half space that holds no part of the
    // sheet is an answer with area 0, while a plane beside it as a mere splitter is an error.
    const char* error;
    double area;
  } cases[] = {
      {"all pieces", wall, 0, [](auto&) {}, nullptr, 16},
      {"no side", wall, 2, [](auto&) {}, "QDPolyInternalError", 0},
      {"beside", MakeBody(factory, MakeWall(7), Kind::Skin), 1, [](auto&) {},
       "TopOpInHybOpBodyNotIntersecting_ERR_6601", 0},
      {"plane beside", MakePlane(7), 1, [](auto&) {}, "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", 0},
      {"half space around it", MakePlane(7), 1, HalfSpace, nullptr, 16},
      {"half space beside", MakePlane(7), -1, HalfSpace, nullptr, 0},
      {"half space under it", MakePlane(0, {0, 0, 1}), 1, HalfSpace, nullptr, 16},
      {"plane under it, without side", MakePlane(0, {0, 0, 1}), 2, HalfSpace, nullptr, 16},
      {"half space over it", MakePlane(0, {0, 0, 1}), -1, HalfSpace, nullptr, 0},
      {"half space of a wall", wall, 1, HalfSpace, "TopOpInHybOpSplitHalfSpace_ERR_7565", 0},
      {"ending inside", MakeBody(factory, MakeWall(1, 2), Kind::Skin), 1, [](auto&) {},
       "QDPolyInPolySplitTrimShellsNoExtrapol_ERR_9216", 0},
      {"wire above it", MakeWire(factory, {{1, 0, 5}, {1, 4, 5}}), 1, [](auto&) {},
       "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", 0},
      {"wire beside, to be made longer", MakeWire(factory, {{7, 1, 0}, {7, 2, 0}}), 1, MakeLonger,
       "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEOBody* result = Split(sheet, test.splitter, test.side, test.set);
    EXPECT_STREQ(error ? error->GetMsgId().CStr() : "", test.error ? test.error : "");
    EXPECT_NEAR(GetArea(result, -1, 15), test.area, 1e-9);
  }
}

// The splitter lies on a part of the front, and ends inside the back, from which it can't be extended to a border.
TEST_F(SplitShell, LinesThatCantBeMadeLongerDivideNothing) {
  Triangles crate = MakeBox({0, 1, -5}, {3, 2, -2});
  // Without its last two triangles, the box loses one side and gets a border.
  crate.corners.resize(10);
  crate.Turn(ZEOMathJ, -std::numbers::pi / 2);
  ZEOBody* body = MakeBody(factory, crate, Kind::Skin);
  ZEOBody* splitter = MakeBody(factory, MakeWalls({{1, 1}, {3, 1}, {3, 3}, {0, 3}}, 2, 3), Kind::Skin);
  double area = 0;
  // Whichever side a part falls on, the two areas must add up to the whole, so nothing may be in
  // both or in neither.
  for (const short side : {1, -1}) area += GetTriangles(*Split(body, splitter, side, MakeLonger)).GetArea();
  EXPECT_NEAR(area, crate.GetArea(), 1e-9);
}

TEST_F(SplitShell, RemovesTheWiresOfAnErrorThatNobodyTakes) {
  ZEOBody* wall = MakeBody(factory, MakeWall(1, 2), Kind::Skin);
  const int nbObjects = factory->GetNbObjects();
  {
    // The operator fails, and what its error holds still counts as objects inside this block. The
    // end of the block, where the sub-operator is destroyed, has to remove them.
    ZEOQDPolySubOperator split(ZEOTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolySplitShellTopOper(factory.Get(), topData, sheet, wall, 1);
    });
    EXPECT_EQ(split.Run(), E_FAIL);
    EXPECT_GT(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// The splitters are at x = 1, and end inside the first sheet at one end or at both.
TEST_F(SplitShell, MakesSplittersLongerThatEndInside) {
  ZEOBody* wall = MakeBody(factory, MakeWall(1), Kind::Skin);
  ZEOBody* line = Run(ZEOCreatePolyBodyIntersectTopOper(factory.Get(), NewTopData(), sheet, wall));
  ASSERT_TRUE(line);
  ZEOMathPoint start;
  static_cast<ZEOWire*>(line->GetDomain(1))->GetVertex(0)->GetPoint(start);
  // The side of a wire depends on its direction. The lines made by hand therefore run the way the
  // intersection with the wall does, so that side 1 means lower x for all splitters.
  const bool isRising = start.GetY() < 2;
  const auto makeLine = [&](double from, double to) {
    return MakeWire(factory, isRising ? std::vector<ZEOMathPoint>{{1, from, 0}, {1, to, 0}}
                                      : std::vector<ZEOMathPoint>{{1, to, 0}, {1, from, 0}});
  };
  const struct {
    const char* name;
    ZEOBody* splitter;
  } cases[] = {{"wall", MakeBody(factory, MakeWall(1, 2), Kind::Skin)},
               {"wall over one border", MakeBody(factory, MakeWall(1, 2).Move(0, 2, 0), Kind::Skin)},
               {"whole wall", wall},
               {"exact wall", MakeExactBody(factory, MakeWall(1, 2), Kind::Skin)},
               {"line", makeLine(1, 3)},
               {"line over one border", makeLine(1, 5)},
               {"whole line", line}};
  for (const auto& test : cases) {
    for (const short side : {1, -1, 0}) {
      SCOPED_TRACE(testing::Message() << test.name << ", side " << side);
      const int nbObjects = factory->GetNbObjects();
      ZEOBody* result = Split(sheets, test.splitter, side, MakeLonger);
      ASSERT_TRUE(result);
      // Side 0 keeps both parts, so a part is only missing for the opposite side. The tolerance is
      // wider than for the second sheet, which no splitter reaches.
      EXPECT_NEAR(GetArea(result, -1, 1), side == -1 ? 0 : 4, 5e-3);
      EXPECT_NEAR(GetArea(result, 1, 5), side == 1 ? 0 : 12, 5e-3);
      EXPECT_NEAR(GetArea(result, 9, 15), 16, 1e-9);
      for (ZEOCell* face : result->GetCells(2)) {
        // The untouched sheet is checked as well, and its faces too must lead to exactly one
        // source.
        const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
        ASSERT_EQ(sources.Size(), 1);
        EXPECT_TRUE(sheets->IsHolding(static_cast<ZEOCell&>(*sources[1])));
      }
      for (const Item& item : GetItems()) {  // no intermediate cells are left
        for (ZEOGeometry* first : item.firsts) {
          const auto& cell = static_cast<ZEOCell&>(*first);
          EXPECT_TRUE(sheets->IsHolding(cell) || test.splitter->IsHolding(cell)) << item.type;
        }
        for (ZEOGeometry* last : item.lasts) EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*last))) << item.type;
      }
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// Walls between cubes. On one side of the plane, the remaining walls would make a surface with only one side.
TEST_F(SplitShell, LeavesNoOneSidedShells) {
  Triangles walls;
  for (const ZEOMathPoint& corner : {ZEOMathPoint(1, 1, 0),
                                     {1, 2, 0},
                                     {0, 1, 2},
                                     {0, 2, 2},
                                     {1, 1, 1},
                                     {1, 2, 1},
                                     {1, 1, 2},
                                     {1, 2, 2},
                                     {2, 1, 1},
                                     {2, 2, 1},
                                     {2, 1, 2},
                                     {2, 2, 2}}) {
    walls.AddPoint(corner);
  }
  int group = 0;
  // Points 4 and 5 are the edge where the first three walls meet. Only the last wall reaches below
  // x = 1, so the plane at 0.5 cuts no other.
  for (const auto& [a, b, c, d] : {std::array{0, 1, 5, 4}, {6, 7, 5, 4}, {4, 8, 9, 5}, {8, 9, 11, 10}, {2, 6, 7, 3}}) {
    walls.AddQuad(a, b, c, d, group++);
  }
  ZEOBody* body = MakeBody(factory, walls, Kind::Skin);
  // The body has to pass the same check first, or a failure afterwards would say nothing about the
  // split.
  ASSERT_TRUE(kit.IsZEOBodyReady(*body));
  for (const short side : {1, -1}) {
    ZEOBody* result = Split(body, MakePlane(0.5, ZEOMathI), side);
    ASSERT_TRUE(result);
    EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  }
}

// The wire runs up and back within the resolution.
TEST_F(SplitShell, FollowsAWireThatTouchesItself) {
  Triangles line;
  line.points = {{0, 6.6, 0},           {7.99758, 6.84169, 0}, {7.99841, 6.84103, 0}, {7.99923, 6.84081, 0},
                 {7.99935, 7.20408, 0}, {8.00026, 6.79208, 0}, {10, 6.7, 0}};
  // Body and wire are turned alike, which leaves the area as it is but takes the sheet out of the
  // planes of the axes.
  const auto place = [](Triangles mesh) { return mesh.Turn({1, 2, 3}, 0.5); };
  ZEOBody* result =
      Split(MakeBody(factory, place(MakeSquare(10, 5)), Kind::Skin), MakeWire(factory, place(line).points), 1);
  ASSERT_TRUE(result);
  // The kept part lies below the line: about 53.75 up to the spike, 0.02 under it and 13.49 behind
  // it.
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 67.259, 0.01);
}

// The plane cuts a plate, but neither the rib nor the skins of boxes that stand on it.
TEST_F(SplitShell, CutsEachOfPartsThatTouch) {
  Triangles parts = MakeSquare(4);
  parts.Append(MakeSquare(2).Turn(ZEOMathI, std::numbers::pi / 2).Move(1, 2, 0));
  parts.Append(MakeBox({0, 0, 0}, {1, 1, 1})).Append(MakeBox({1, 0, 0}, {2, 1, 1}));
  ZEOBody* body = MakeBody(factory, parts, Kind::Skin);
  for (const short side : {1, -1}) {
    const auto leaveOthers = [](auto& oper) { oper.SetUntouchedDomainsRemoveMode(1); };
    ZEOBody* result = Split(body, MakePlane(3.5, ZEOMathI), side, leaveOthers);
    ASSERT_TRUE(result);
    // Beyond x = 3.5 lies 0.5 * 4 = 2 of the plate, before it 14. The rib, which ends at 3, and
    // the boxes are not cut and so are dropped.
    EXPECT_NEAR(GetTriangles(*result).GetArea(), side == 1 ? 2 : 14, 1e-9);
    ExpectOrigins(*journal, {body}, *result);
  }
}

// The second page is shorter than the first one, or as long.
TEST_F(SplitShell, CutsBothPagesOfAFoldedSheet) {
  for (const double width : {3.0, 4.0}) {
    Triangles pages;
    pages.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {width, 0, 0}, {width, 4, 0}};
    pages.AddQuad(0, 1, 2, 3, 0);
    pages.AddQuad(3, 5, 4, 0, 1);
    ZEOBody* folded = MakeBody(factory, pages, Kind::Skin);
    // Below x = 1, both pages give 4. Above it, the first gives 12 and the second 4 * (width - 1),
    // so 20 or 24 in all.
    EXPECT_NEAR(GetArea(Split(folded, MakePlane(1), 1), -1, 5), 8, 1e-6);
    EXPECT_NEAR(GetArea(Split(folded, MakePlane(1), -1), -1, 5), 8 + 4 * width, 1e-6);
  }
}

TEST_F(SplitShell, SolidsThatTouchHaveOneInside) {
  ZEOBody* boxes = MakeBody(factory, MakeBox({-1, -1, -1}, {2, 3, 1}).Append(MakeBox({2, -1, -1}, {5, 2, 1})));
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
  for (const short side : {1, -1}) {
    ZEOBody* result = Split(sheet, boxes, side);
    ASSERT_TRUE(result);
    // The boxes cover 2 * 3 and 2 * 2 of the sheet, which makes 10 inside and 6 outside.
    EXPECT_NEAR(GetTriangles(*result).GetArea(), side == 1 ? 10 : 6, 1e-9);
  }
}

// Nine rooms, and a floor that ends at their outer walls or continues beyond them.
TEST_F(SplitShell, SkinsThatTouchHaveOneInside) {
  Triangles rooms = MakeBox({0, 0, -1}, {1, 1, 1});
  for (int i = 1; i < 9; ++i) rooms.Append(MakeBox({0, 0, -1}, {1, 1, 1}).Move(i % 3, i / 3, 0));
  for (const short inside : {1, -1}) {
    // Inverted skins exchange the sides, so -1 is the inside from here on. The rooms stay inverted
    // after the loop, and the checks below depend on it.
    if (inside < 0) rooms.Invert();
    for (const double beyond : {0, 1}) {
      ZEOBody* floor = MakeBody(factory, MakeSquare(3 + 2 * beyond).Move(-beyond, -beyond, 0), Kind::Skin);
      EXPECT_NEAR(GetArea(Split(floor, MakeBody(factory, rooms, Kind::Skin), inside), 0, 3), 9, 1e-9) << beyond;
    }
  }
  // Open halves only enclose the rooms together. The first skin lies far away.
  Triangles halves = MakeBox({50, 60, 70}, {51, 61, 71});
  // A box has twelve triangles, so each step takes half of one as a mesh of its own. Every half
  // copies all points, which keeps the corner indices valid.
  for (std::size_t t = 0; t < rooms.corners.size(); t += 6) {
    Triangles half{rooms.points, {}, {}};
    for (std::size_t k = t; k < t + 6; ++k)
      half.AddTriangle(rooms.corners[k][0], rooms.corners[k][1], rooms.corners[k][2], rooms.groups[k]);
    halves.Append(half);
  }
  ZEOBody* wide = MakeBody(factory, MakeSquare(5).Move(-1, -1, 0), Kind::Skin);
  EXPECT_NEAR(GetArea(Split(wide, MakeBody(factory, halves, Kind::Skin), -1), 0, 3), 9, 1e-9);
  // A floor that lies inside as a whole leaves nothing outside.
  ZEOBody* floors = MakeBody(factory, MakeSquare(3).Append(MakeSquare(5).Move(-1, -1, 0.5)), Kind::Skin);
  // The small floor lies within the rooms and disappears, while the wide one leaves 25 - 9 = 16.
  EXPECT_NEAR(GetArea(Split(floors, MakeBody(factory, rooms, Kind::Skin), 1), -1, 4), 16, 1e-9);
  // A box in a corner of the first room faces the other way.
  rooms.Append(MakeBox({0.75, 0, -1}, {1, 1, 1}));
  ZEOBody* floor = MakeBody(factory, MakeSquare(3), Kind::Skin);
  // The added box takes 0.25 * 1 from the inside of the first room, hence 9 - 0.25.
  EXPECT_NEAR(GetArea(Split(floor, MakeBody(factory, rooms, Kind::Skin), -1), 0, 3), 8.75, 1e-9);
}

// Two boxes without a side lie in each other's planes. One ends inside a side of the other.
TEST_F(SplitShell, PartsCommonAreasAlsoInTiles) {
  // Drops the triangles whose three corners all lie at this x, which opens one side of a box.
  const auto open = [](Triangles mesh, double x) {
    Triangles left;
    left.points = mesh.points;
    for (std::size_t t = 0; t < mesh.corners.size(); ++t) {
      const auto [a, b, c] = mesh.corners[t];
      const auto isThere = [&](int corner) { return std::abs(mesh.points[corner].GetX() - x) < 1e-9; };
      if (!isThere(a) || !isThere(b) || !isThere(c)) left.AddTriangle(a, b, c, mesh.groups[t]);
    }
    return left;
  };
  ZEOBody* splitter = MakeBody(factory, open(MakeBox({1, 0, 2}, {3, 4, 3}), 1), Kind::Skin);
  for (const int tile : {0, 1}) {
    ZEOBody* body = MakeBody(factory, open(MakeTiledCube(3, 3, tile).Move(1.5, 1.5, 1.5), 3), Kind::Skin);
    for (const short side : {1, -1}) {
      // Five sides of 3 * 3 are left of the cube, so the two results share 45 = 8 + 37. The tiling
      // must not change this.
      EXPECT_NEAR(GetArea(Split(body, splitter, side), -1, 4), side == 1 ? 8 : 37, 1e-6) << tile;
    }
  }
}

// Reversing the cutter exchanges the sides.
TEST_F(SplitShell, PartsWallsThatRunAlongTheCutter) {
  const struct {
    const char* name;
    Triangles body, cutter;
    // A wall that the cutter only touches counts in full for both sides, as the 16 in the last
    // case.
    double areas[2];
  } cases[] = {
      {"the cutter ends in the wall",
       MakeWalls({{4, 2}, {1, 2}}, 1, 4),
       MakeWalls({{4, 1}, {2, 1}, {2, 2}, {3, 2}}, 0, 3),
       {7, 2}},
      {"it goes on in line with a wall where another one turns off",
       MakeWalls({{1, 3}, {1, 4}, {3, 4}}, 2, 4),
       MakeWalls({{1, 4}, {0, 4}, {0, 2}, {1, 2}, {1, 3}}, 2, 5),
       {2, 4}},
      {"it only touches another wall of the body, which stays whole",
       MakeWalls({{2, 0}, {2, 4}}, 1, 2).Append(MakeWalls({{0, 2}, {4, 2}}, 0, 4)),
       MakeWalls({{1, 1}, {2, 2}, {3, 1}}, 0, 3),
       {2 + 16, 2 + 16}},
  };
  for (const auto& [name, mesh, cutter, areas] : cases) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << name << (isTurned ? ", turned" : ""));
      ZEOBody* splitter = MakeBody(factory, isTurned ? Triangles(cutter).Invert() : cutter, Kind::Skin);
      for (const short side : {1, -1}) {
        const ZEOBody* result = Split(MakeBody(factory, mesh, Kind::Skin), splitter, side);
        ASSERT_TRUE(result);
        // Side 1 takes the first area if the cutter isn't turned and the second if it is, side -1
        // the other way round.
        EXPECT_NEAR(GetTriangles(*result).GetArea(), areas[(side == 1) == isTurned], 1e-9);
      }
    }
  }
}

// The wall cuts the two tiles at lower x.
TEST_F(SplitShell, KeepsWhatHoldsSelectedCells) {
  ZEOBody *tiles = MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin),
          *wall = MakeBody(factory, MakeWall(1), Kind::Skin);
  ZEOListPtrZEOCell none, selected;
  for (ZEOCell* face : tiles->GetCells(2)) {
    ZEOMathPoint middle;
    ASSERT_EQ(kit.EstimateCenterPointOnTopologicalObject(*face, middle), S_OK);
    if (middle.GetX() > 2) selected.Append(face);
  }
  ASSERT_EQ(selected.Size(), 2);
  for (const bool isKept : {true, false}) {
    auto* oper = ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), tiles, wall, 2);
    // The first list names cells whose pieces are removed, the second cells whose pieces are kept.
    // This goes by whole pieces: the two selected tiles have an area of 8, but their piece starts
    // at the wall at x = 1 and has 12.
    oper->SetSelectedCells(isKept ? none : selected, isKept ? selected : none);
    EXPECT_NEAR(GetArea(Run(oper), 0, 4), isKept ? 12 : 4, 1e-9);
    EXPECT_FALSE(error);
  }
  // The selected cells lie on the side that is removed.
  for (const bool isKept : {true, false}) {
    auto* oper = ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), tiles, wall, 1);
    oper->SetSelectedCells(isKept ? none : selected, isKept ? selected : none);
    // Both conditions apply: side 1 leaves only the 4 before the wall, and none of it holds a
    // selected cell.
    EXPECT_NEAR(GetArea(Run(oper), 0, 4), isKept ? 0 : 4, 1e-9);
    EXPECT_FALSE(error);
  }
  // The wall stands between the tiles, which are all removed.
  auto* oper =
      ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), tiles, MakeBody(factory, MakeWall(2), Kind::Skin), 2);
  ZEOListPtrZEOCell all = tiles->GetCells(2);
  oper->SetSelectedCells(all, none);
  // An empty result is no error here. The journal then has to tell that each face was deleted.
  EXPECT_FALSE(Run(oper));
  EXPECT_FALSE(error);
  for (const ZEOCell* face : all) EXPECT_TRUE(journal->IsDeleted(face));
}

// The edge lies between two coplanar triangles. Without an edge, they would be cut as one.
TEST_F(SplitShell, CutsEdgesInsideFaces) {
  ZEOBody* body = MakeBody(factory, MakeSquare(9, 3), Kind::Skin);
  auto* face = static_cast<ZEOFace*>(body->GetDomain(1)->GetCell(1));
  const ZEOPolyMeshView mesh = face->GetPolySurface()->GetMesh()->GetView();
  std::vector<int> diagonal;
  for (int i = 0; i < mesh.count; ++i) {
    const std::array<int, 3> corner = mesh.GetVertices(mesh.GetTriangleId(i));
    for (int k = 0; k < 3; ++k) {
      const ZEOMathPoint &from = mesh.position[corner[k]], &to = mesh.position[corner[(k + 1) % 3]];
      // The middle of the central tile identifies its diagonal, whichever way the tile is divided.
      // Both triangles find it, and the last one sets the direction.
      if ((from + 0.5 * (to - from)).DistanceTo({4.5, 4.5, 0}) < 1e-9) diagonal = {corner[k], corner[(k + 1) % 3]};
    }
  }
  ASSERT_EQ(diagonal.size(), 2u);
  AddSlit(*factory.Get(), *face, diagonal);
  const ZEOBody* result = Split(body, MakeBody(factory, MakeWall(4), Kind::Skin), 1);
  ASSERT_TRUE(result);
  int nbInside = 0;
  for (ZEOCell* edge : result->GetCells(1)) {
    const double width = static_cast<ZEOEdge*>(edge)->GetLength() / std::numbers::sqrt2;
    // The diagonal spans 3 to 6 in x and is cut at 4, into widths 1 and 2, of which one stays. The
    // outline of the result is 4 by 9 and has no edge of such a length.
    nbInside += std::fabs(width - 1) < 1e-6 || std::fabs(width - 2) < 1e-6;
  }
  EXPECT_EQ(nbInside, 1);
}

}  // namespace
