/*
 * Tests the operator that divides wires, sheets and volumes along a grid of planes, from the
 * layout of the grid to the cells of the result. The tests build a body in the factory, create an
 * operator on it, set its options and run it. The layout is read from the cutter, while the
 * division is checked by the number, size and area of the resulting cells. The error flag tells a
 * run that has nothing to divide from one that failed.
 */
#include "public/ZEOQDPolyBodyCellDividerTopOper.h"

#include <numbers>

#include "ZEOMathematics/ZEOMathBox.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Row.h"

namespace {

using namespace support;
using testing::ElementsAre;
using Oper = ZEOQDPolyBodyCellDividerTopOper;

class BodyCellDivider : public OperatorTest {
 protected:
  static Triangles MakeSlab(double x, double y, double z) { return MakeBox({0, 0, 0}, {x, y, z}); }
};

// Returns the number of planes of a grid for each axis, from the positions of its faces.
std::vector<int> CountPlanes(const ZEOBody& grid) {
  // A face lies in a plane across an axis if its box has no thickness there. Many faces share a
  // plane, so positions are rounded to multiples of 1e-6 to make them compare equal despite
  // numeric noise.
  std::vector<double> places[3];
  for (const ZEOCell* face : grid.GetCells(2)) {
    ZEOMathBox box;
    face->GetBoundingBox(box);
    for (int axis = 0; axis < 3; ++axis) {
      if (box.GetSize(axis) < 1e-9) places[axis].push_back(std::round(1e6 * box.GetLow().GetCoord(axis)));
    }
  }
  std::vector<int> counts;
  for (std::vector<double>& own : places) {
    std::ranges::sort(own);
    // Only adjacent duplicates are dropped, hence the sort before. The returned range starts where
    // the distinct positions end.
    counts.push_back(static_cast<int>(std::ranges::unique(own).begin() - own.begin()));
  }
  return counts;
}

TEST_F(BodyCellDivider, LaysGridsOverBoxes) {
  const double slant = std::numbers::pi / 4;
  // A step of 20 cuts 100 into five pieces, hence 4 planes, while 30 holds only 1.5 steps, hence
  // 1. Equal lengths count as one direction, so a limit of 1 can still divide two or three axes.
  // Where the cell limit bites, 21 cubed is 9261 but 22 cubed is 10648; likewise 9 cubed is 729,
  // while 10 cubed would reach 1000. The turned slab spans 110 / sqrt(2), about 77.8, in x and y,
  // so a step of 30 gives 2 planes in each.
  const struct {
    const char* name;
    Triangles body;
    double step;
    int boxMode, nbDirections, limit;
    std::vector<int> nbPlanes;
  } cases[] = {
      {"longest direction", MakeSlab(100, 10, 1), 20, 1, 1, 10000, {4, 0, 0}},
      {"two equal ones", MakeSlab(100, 100, 1), 20, 1, 1, 10000, {4, 4, 0}},
      {"two longest", MakeSlab(100, 90, 80), 20, 1, 2, 10000, {4, 4, 0}},
      {"all equal", MakeSlab(60, 60, 60), 20, 1, 1, 10000, {2, 2, 2}},
      {"not a multiple", MakeSlab(30, 10, 1), 20, 1, -1, 10000, {1, 0, 0}},
      {"too many", MakeSlab(100, 100, 100), 1, 1, -1, 10000, {21, 21, 21}},
      {"far too many", MakeSlab(100, 100, 100), 1e-3, 1, -1, 1000, {9, 9, 9}},
      {"along the axes", MakeSlab(100, 10, 10).Turn({0, 0, 1}, slant), 30, 1, -1, 10000, {2, 2, 0}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *MakeBody(factory, test.body));
    oper->SetStepLength(test.step);
    oper->SetBBoxMode(test.boxMode);
    oper->SetNbHighestBoxDirections(test.nbDirections);
    oper->SetMaxNPQ(test.limit);
    oper->EnablePreviewMode();
    ZEOBody* grid = nullptr;
    // A preview returns no body, so the grid is fetched in the callback.
    EXPECT_FALSE(Run(oper, [&] { grid = oper->GetChipCutter(); }));
    ASSERT_TRUE(grid);
    EXPECT_EQ(CountPlanes(*grid), test.nbPlanes);
  }
}

TEST_F(BodyCellDivider, MayLieAlongTheBody) {
  ZEOBody* body = MakeBody(factory, MakeSlab(100, 10, 10).Turn({0, 0, 1}, std::numbers::pi / 4));
  for (const int boxMode : {2, 3}) {
    auto* oper = ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *body);
    oper->SetStepLength(30);
    oper->SetBBoxMode(boxMode);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetDimension(), 2);
    // The box follows the turned slab here: 100 / 30 gives 3 planes across its length, so the four
    // long sides fall into 4 faces each and the 2 ends stay whole.
    EXPECT_EQ(result->GetCells(2).Size(), 2 + 4 * 4);
  }
}

// The box that a run chose doesn't become an option of the next run. Previews show the same grid that divides the body.
TEST_F(BodyCellDivider, LaysTheSameGridAgain) {
  const std::unique_ptr<ZEOQDPolyBodyCellDividerTopOper> oper(
      ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *MakeBody(factory, MakeSlab(60, 60, 60))));
  oper->SetStepLength(20);
  oper->SetBBoxMode(3);
  double sizes[2];
  for (double& size : sizes) {
    ASSERT_EQ(oper->Run(), 0);
    ZEOMathBox box;
    ASSERT_EQ(oper->GetChipCutter()->GetBoundingBox(box), S_OK);
    size = box.GetSize(0);
    // Takes effect in the second pass, so the first size comes from a real division and the second
    // from a preview.
    oper->EnablePreviewMode();
  }
  EXPECT_EQ(sizes[0], sizes[1]);
}

TEST_F(BodyCellDivider, DividesBodies) {
  const Row row(factory);
  const double slant = std::numbers::pi / 4;
  const auto asVolumes = [](Oper& oper) { oper.EnableVolumeDivider(); };
  const auto asUsual = [](Oper&) {};
  ZEOBody* twoWires = MakeWire(factory, {{0, 0, 0}, {0, 10, 0}});
  twoWires->AddDomain(*MakeWire(factory, {{5, 0, 0}, {5, 10, 0}})->GetDomain(1));
  // The slanting sheet spans 1 in y and about 0.707 in x and z. That gives 4 strips one way and 3
  // the other, as the x and z planes meet the sheet in the same lines. Where two parts leave a gap
  // from 1 to 4, the only plane lies at 2.5 and cuts nothing: volumes still give a result, sheets
  // don't. The two wires are cut by the y planes alone, into 4 edges each.
  const struct {
    const char* name;
    ZEOBody* body;
    double step;
    void (*set)(Oper&);
    int nbCells;  // 0: no result
    double area;
  } cases[] = {
      {"wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 0.1, 0}}), 0.25, asUsual, 5, 0},
      {"sheet of four faces", MakeBody(factory, MakeSquare(4, 2, 1), Kind::Skin), 0.5, asUsual, 64, 16},
      {"slanting sheet", MakeBody(factory, MakeSquare(1).Turn({0, 1, 0}, slant), Kind::Skin), 0.25, asUsual, 12, 1},
      {"volumes with common faces", row.body, 0.5, asVolumes, 24, 25},
      {"planes between volumes", MakeBody(factory, MakeSlab(1, 1, 1).Append(MakeSlab(1, 1, 1).Move(4, 0, 0))), 2.5,
       asVolumes, 2, 12},
      {"planes between sheets", MakeBody(factory, MakeSquare(1).Append(MakeSquare(1).Move(4, 0, 0)), Kind::Skin), 2.5,
       asUsual, 0, 0},
      {"planes between wires", twoWires, 2.5, [](Oper& oper) { oper.SetNbHighestBoxDirections(2); }, 8, 0},
      {"small body", MakeBody(factory, MakeSquare(4), Kind::Skin), 5, asUsual, 0, 0},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // Taken before the operator exists, so that the comparison at the end reveals a grid or other
    // helper object left in the factory.
    const int nbObjects = factory->GetNbObjects();
    auto* oper = ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *test.body);
    oper->SetStepLength(test.step);
    test.set(*oper);
    ZEOBody* result = Run(oper);
    EXPECT_FALSE(error);
    ASSERT_EQ(result != nullptr, test.nbCells > 0);
    if (result) {
      // Cells are counted in the dimension of the input: edges for wires, faces for sheets,
      // volumes for solids.
      EXPECT_EQ(result->GetCells(test.body->GetDimension()).Size(), test.nbCells);
      EXPECT_NEAR(GetTriangles(*result).GetArea(), test.area, 1e-6);
      if (result->GetDimension() < 3) ExpectOrigins(*journal, {test.body}, *result);
      factory->Remove(result);
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// The corners of the grid lie on the ball, or next to it.
TEST_F(BodyCellDivider, LeavesNoLongCell) {
  const Triangles ball = MakeSphere(1, 2000);
  auto* oper = ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *MakeBody(factory, ball, Kind::Skin));
  oper->SetStepLength(0.02);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 1);
  EXPECT_NEAR(GetTriangles(*result).GetArea(), ball.GetArea(), 1e-3);
  double longest = 0;
  for (const ZEOCell* face : result->GetCells(2)) {
    ZEOMathBox box;
    face->GetBoundingBox(box);
    for (int axis = 0; axis < 3; ++axis) longest = std::max(longest, box.GetSize(axis));
  }
  // A step of 0.02 would ask for 100 slices across the diameter of 2. The operator's preset limit
  // holds them to 22.
  EXPECT_NEAR(longest, 2.0 / 22, 4e-3);
}

TEST_F(BodyCellDivider, FailsWithoutRoomForCells) {
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
  // The unary plus turns both lambdas into plain function pointers, as the list needs elements of
  // one type.
  for (void (*set)(Oper&) : {+[](Oper& oper) { oper.SetMaxNPQ(0); }, +[](Oper& oper) { oper.SetStepLength(0); }}) {
    auto* oper = ZEOCreatePolyBodyCellDividerTopOper(factory.Get(), NewTopData(), *sheet);
    set(*oper);
    EXPECT_FALSE(Run(oper));
    EXPECT_TRUE(error);
  }
}

}  // namespace
