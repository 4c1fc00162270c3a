/*
 * Trims pairs of straight wires where they cross and checks which pieces are left, by length,
 * bounding box and origins. Two ways to create the operator are run: one takes a side as before or
 * after the crossing, the other as left or right on a supporting sheet. Selected cells can take
 * the place of a side, and wires that don't cross must end in an error and no result.
 */
#include "public/ZEOQDPolyTrimWiresTopOper.h"

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"

namespace {

using namespace support;

class TrimWires : public OperatorTest {};

// One wire runs 6 along x, the other one 8 along y. They cross at (2, 3).
TEST_F(TrimWires, KeepsASideOfEach) {
  const std::vector<ZEOMathPoint> alongX{{0, 3, 0}, {6, 3, 0}}, alongY{{2, 0, 0}, {2, 8, 0}};
  ZEOBody *first = MakeWire(factory, alongX), *second = MakeWire(factory, alongY),
          *exact = MakeExactWire(factory, alongY),
          *sheet = MakeBody(factory, MakeSquare(8).Invert(), Kind::Skin);  // faces up
  // Without a sheet, 1 keeps the part after the crossing in the direction of the wire, -1 the part
  // before it and 0 the whole wire, so "ends" leaves a length of 4 + 5. On the sheet, 1 keeps what
  // lies left of the other wire: the first wire keeps x from 0 to 2, because the second one runs
  // towards higher y.
  const struct {
    const char* name;
    ZEOBody *second, *support;
    short side1, side2;
    double lowX, highX, lowY, highY;
  } cases[] = {
      {"ends", second, nullptr, 1, 1, 2, 6, 3, 8},          {"starts", second, nullptr, -1, -1, 0, 2, 0, 3},
      {"exact end", exact, nullptr, -1, 1, 0, 2, 3, 8},     {"all", second, nullptr, 0, 0, 0, 6, 0, 8},
      {"left on a sheet", second, sheet, 1, 1, 0, 2, 3, 8}, {"right on a sheet", second, sheet, -1, -1, 2, 6, 0, 3},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    ZEOQDPolyTopOperator* oper;
    if (test.support) {
      oper = ZEOCreatePolyTrimWiresOnSupportTopOper(factory.Get(), NewTopData(), first, test.second, sheet, test.side1,
                                                    test.side2);
    } else {
      oper = ZEOCreatePolyTrimWiresTopOper(factory.Get(), NewTopData(), first, test.second, test.side1, test.side2);
    }
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    double length = 0;
    ZEOMathBox box;
    ZEOMathPoint low, high;
    for (ZEOCell* edge : result->GetCells(1)) length += static_cast<ZEOEdge*>(edge)->GetLength();
    ASSERT_EQ(result->GetBoundingBox(box), S_OK);
    box.GetExtremities(low, high);
    EXPECT_NEAR(length, test.highX - test.lowX + test.highY - test.lowY, 1e-6);
    EXPECT_LT(low.DistanceTo({test.lowX, test.lowY, 0}), 1e-2);
    EXPECT_LT(high.DistanceTo({test.highX, test.highY, 0}), 1e-2);
    ExpectOrigins(*journal, {first, test.second}, *result);
    // With the result gone, the count shows whether the operator left temporary objects in the
    // factory.
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// If only cells of the first wire are selected, all of the other wire is kept.
TEST_F(TrimWires, FollowsSelectedCells) {
  const std::vector<ZEOMathPoint> alongY{{2, 0, 0}, {2, 8, 0}};
  ZEOBody* first = MakeWire(factory, {{0, 3, 0}, {1, 3, 0}, {6, 3, 0}});
  for (ZEOBody* second : {MakeWire(factory, alongY), MakeExactWire(factory, alongY)}) {
    SCOPED_TRACE(ZEOTopTools::IsAKVXPolyhedralTopology(second) ? "polyhedral" : "exact");
    auto* oper = ZEOCreatePolyTrimWiresTopOper(factory.Get(), NewTopData(), first, second, 1, 1);
    // The second list holds the cells to keep. It overrules side 1, which would keep x from 2 to
    // 6: the selected edge lies before the crossing, so a length of 2 is left.
    ZEOListPtrZEOCell none, start{first->GetCells(1)[1]};
    oper->SetSelectedCells(none, start);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetLength(*result), 2 + 8, 1e-3);
  }
}

TEST_F(TrimWires, NeedsACrossing) {
  ZEOBody *first = MakeWire(factory, {{0, 3, 0}, {6, 3, 0}}), *second = MakeWire(factory, {{0, 4, 0}, {6, 4, 0}}),
          *sheet = MakeBody(factory, MakeSquare(8), Kind::Skin);
  ZEOQDPolyTopOperator* const trims[] = {
      ZEOCreatePolyTrimWiresTopOper(factory.Get(), NewTopData(), first, second, 1, 1),
      ZEOCreatePolyTrimWiresOnSupportTopOper(factory.Get(), nullptr, first, second, sheet, 1, 1)};
  for (ZEOQDPolyTopOperator* trim : trims) {
    EXPECT_FALSE(Run(trim));
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetMsgId().CStr(), "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
  }
  // An exact wire can be the second one, as above, but for two exact wires no operator is created
  // at all.
  ZEOBody* exact = MakeExactWire(factory, {{0, 4, 0}, {6, 4, 0}});
  EXPECT_FALSE(ZEOCreatePolyTrimWiresTopOper(factory.Get(), NewTopData(), exact, exact, 1, 1));
}

}  // namespace
