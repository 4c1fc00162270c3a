#include "public/ZEOQDPolyPadPocketTopOper.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// Two plates, 10 x 10 x 1, at z = 0 and z = 5.
class PadPocket : public OperatorTest {
 protected:
  ZEOBody* MakePlates() {
    return MakeBody(factory, MakeBox({-5, -5, 0}, {5, 5, 1}).Append(MakeBox({-5, -5, 5}, {5, 5, 6})));
  }
  ZEOBody* MakeProfile(double x, double z, double size = 2) {
    return MakeBody(factory, MakeSquare(size).Move(x - size / 2, -size / 2, z), Kind::Skin);
  }
  ZEOQDPolyPadPocketTopOper* Create(ZEOBody* body, ZEOBody* profile, ZEOBody* start = nullptr, ZEOBody* end = nullptr) {
    ZEOBody* const limits[] = {start, end};
    return ZEOCreatePolyPadPocketTopOper(factory.Get(), NewTopData(), body, profile, limits, ZEOMathK);
  }
};

enum Limit { Offset, Next, Last };

TEST_F(PadPocket, EndsWhereItsLimitsAre) {
  const struct {
    const char* name;
    ZEODynBooleanType type;
    double x, z;  // of the profile, 2 x 2
    Limit limit;
    double offset;
    double volume;  // 0 for a failure
    bool isInvariant = false;
    bool mayReverse = false, isReversed = false;
  } cases[] = {
      {"pad to the next plate", ZEOBoolUnion, 0, -5, Next, 0, 220},
      {"pad to the last plate", ZEOBoolUnion, 0, -5, Last, 0, 236},
      {"pocket in the next plate", ZEOBoolRemoval, 0, -5, Next, 0, 196},
      {"pocket in both", ZEOBoolRemoval, 0, -5, Last, 0, 192},
      {"common with the next plate", ZEOBoolIntersection, 0, -5, Next, 0, 4},
      {"pad between the plates", ZEOBoolUnion, 0, 3, Next, 0, 208},
      {"pad by an offset", ZEOBoolUnion, 0, 1, Offset, 3, 212},
      {"pad apart from both", ZEOBoolUnion, 0, 2, Offset, 1, 204},
      {"pocket by an offset", ZEOBoolRemoval, 0, 0.5, Offset, 5, 194},
      {"pad over the rim", ZEOBoolUnion, 5, -5, Next, 0, 220},
      {"pad inside", ZEOBoolUnion, 0, 0.25, Offset, 0.5, 200, true},
      {"pocket in the air", ZEOBoolRemoval, 0, 2, Offset, 1, 0, true},
      {"pocket beside", ZEOBoolRemoval, 20, -5, Last, 0, 0, true},
      {"pad to nothing", ZEOBoolUnion, 0, 8, Next, 0, 0},
      {"pad to nothing, then down", ZEOBoolUnion, 0, 8, Next, 0, 208, false, true, true},
      {"pocket in nothing, then down", ZEOBoolRemoval, 0, 8, Next, 0, 196, false, true, true},
      {"pocket that may go down", ZEOBoolRemoval, 0, -5, Next, 0, 196, false, true, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(MakePlates(), MakeProfile(test.x, test.z));
    ASSERT_TRUE(oper);
    oper->SetBooleanType(test.type);
    if (test.limit == Offset) oper->SetLimitToOffsetValue(1, test.offset, 0);
    if (test.limit == Next) oper->SetLimitToNextAlongAxis(1, 0);
    if (test.limit == Last) oper->SetLimitToLastAlongAxis(1, 0);
    if (test.mayReverse) oper->AllowAutomaticDirectionReversal();
    const ZEOBody* result = Run(oper, [&] {
      EXPECT_EQ(oper->IsResultInvariant(), test.isInvariant);
      EXPECT_EQ(oper->GetDirectionReversalStatus(), test.isReversed);
    });
    EXPECT_EQ(result != nullptr, test.volume > 0);
    if (!result) continue;
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
    EXPECT_TRUE(GetTriangles(*result).IsClosed());
  }
}

}  // namespace
