/*
 * Runs the pad and pocket operator on small triangulated bodies whose volumes can be worked out by
 * hand, and compares the measured volume with the expected one. Nearly every test follows the same
 * path: build a body and a profile, create the operator with Create, choose the operation and the
 * limits, call Run, then look at the result, the error and the journal. The setters come before
 * Run, and questions to the operator itself are asked in the callback given to Run. Two tables
 * hold the bulk of the cases; the tests after them cover the intermediate body, the short cut, a
 * pocket that leaves nothing, and bodies that Create turns down.
 */
#include "public/ZEOQDPolyPadPocketTopOper.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;

// Two plates, 10 x 10 x 1, at z = 0 and z = 5.
class PadPocket : public OperatorTest {
 protected:
  // Each plate has a volume of 100, so 200 is the starting point for the expected volumes. The
  // plates fill z = 0 to 1 and z = 5 to 6, which leaves a gap of 4.
  ZEOBody* MakePlates() {
    return MakeBody(factory, MakeBox({-5, -5, 0}, {5, 5, 1}).Append(MakeBox({-5, -5, 5}, {5, 5, 6})));
  }
  // The square is centred on x and on y = 0, so MakeProfile(5, -5) spans x = 4 to 6 and hangs half
  // over the rim of the plates. With the default size its area is 4, and each unit of height adds
  // or removes 4.
  ZEOBody* MakeProfile(double x, double z, double size = 2) {
    return MakeBody(factory, MakeSquare(size).Move(x - size / 2, -size / 2, z), Kind::Skin);
  }
  // The direction is upward. The position in the array is the number that the limit setters take:
  // 0 for the start and 1 for the end. A null entry leaves that limit without a target body. Cases
  // that set no Boolean type expect the volumes of a removal.
  ZEOQDPolyPadPocketTopOper* Create(ZEOBody* body, ZEOBody* profile, ZEOBody* start = nullptr, ZEOBody* end = nullptr) {
    ZEOBody* const limits[] = {start, end};
    return ZEOCreatePolyPadPocketTopOper(factory.Get(), NewTopData(), body, profile, limits, ZEOMathK);
  }
};

enum Limit { Offset, Next, Last };

// Expected volumes are 200 plus or minus 4 times a height. A pad from z = -5 to the next plate
// adds 5 * 4 and gives 220; up to the last plate it also fills the gap of 4, so 200 + 9 * 4 = 236.
// A pocket counts only the height inside the plates: from z = 0.5 by 5 it cuts half of each plate,
// which gives 196.
TEST_F(PadPocket, EndsWhereItsLimitsAre) {
  const struct {
    const char* name;
    ZEODynBooleanType type;
    double x, z;  // of the profile, 2 x 2
    Limit limit;
    double offset;
    double volume;  // 0 for a failure
    // Set where the operation changes nothing. A pad that stays inside the material still returns
    // a body of 200, but a pocket that meets no material returns none, so its volume is 0 here as
    // well.
    bool isInvariant = false;
    // From z = 8 nothing lies upward, so the reversed pad runs down to z = 6 and adds 2 * 4. The
    // last case allows a reversal but expects none, because there is a plate in the first
    // direction.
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
      {"pocket by an offset", ZEOBoolRemoval, 0, 0.5, Offset, 5, 196},
      {"pad past the rim", ZEOBoolUnion, 5, -5, Next, 0, 0},
      {"pad inside", ZEOBoolUnion, 0, 0.25, Offset, 0.5, 200, true},
      {"pad from inside on", ZEOBoolUnion, 0, 5.25, Last, 0, 200, true},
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
    // Only the end limit is set, so the start stays at the profile. The final 0 means along the
    // direction; 1 means against it.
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

TEST_F(PadPocket, TakesOtherLimitsAndProfiles) {
  ZEOBody *plates = MakePlates(), *square = MakeProfile(0, 3),
          *wire = MakeWire(factory, {{-1, -1, 3}, {1, -1, 3}, {1, 1, 3}, {-1, 1, 3}, {-1, -1, 3}}),
          *openWire = MakeWire(factory, {{-1, -1, 3}, {1, -1, 3}, {1, 1, 3}}),
          *sheet = MakeBody(factory, MakeSquare(4).Move(-2, -2, 4), Kind::Skin),
          *wall = MakeBody(factory, MakeSquare(2).Turn(ZEOMathI, std::acos(0.0)).Move(0, 0, 3), Kind::Skin),
          *exactBox = MakeExactBody(factory, MakeBox({-5, -5, 0}, {5, 5, 1}));
  // Solids that touch side by side and one above the other under the profile, and one apart from them.
  ZEOBody* blocks = MakeBody(factory, MakeBox({-5, -5, 0}, {0, 5, 1})
                                          .Append(MakeBox({0, -5, 0}, {5, 5, 1}))
                                          .Append(MakeBox({-5, -5, 1}, {5, 5, 2}))
                                          .Append(MakeBox({-5, -5, 3}, {5, 5, 4})));
  // Two ribs under a ceiling: 1 x 10 x 2, and 2 x 10 x 2 that lies 1 higher.
  ZEOBody* ribs = MakeBody(factory, MakeBox({-4, -5, 0}, {-3, 5, 2})
                                        .Append(MakeBox({0, -5, 1}, {2, 5, 3}))
                                        .Append(MakeBox({-5, -5, 4}, {5, 5, 5.8})));
  // A post that carries a beam, and a block under the beam.
  ZEOBody* gallows = MakeBody(
      factory,
      MakeBox({-3, -5, 0}, {0, 5, 4}).Append(MakeBox({-5, -5, 4}, {5, 5, 5})).Append(MakeBox({0.5, -5, 0}, {5, 5, 1})));
  // The volumes are 70, 9 and 27. The two boards are only 0.1 apart, from z = 2.5 to 2.6, which
  // tests that the next limit stops in so small a gap.
  ZEOBody* boards = MakeBody(factory, MakeBox({-2, -5, 0}, {0, 5, 3.5})
                                          .Append(MakeBox({0.5, -5, 2.6}, {5, 5, 2.8}))
                                          .Append(MakeBox({0.5, -5, 1.9}, {5, 5, 2.5})));
  Triangles acrossRim;  // three faces, inside the lower plate and beside it
  // Each turn adds one row of two points, and from the second row on a quad joins it to the row
  // before, whose indices are lower by 2. Four rows therefore give three faces that share edges.
  for (const double y : {0, -1, -2, -3}) {
    const int left = acrossRim.AddPoint({-6, y, 0.5}), right = acrossRim.AddPoint({-4, y, 0.5});
    if (y < 0) acrossRim.AddQuad(left, right, right - 2, left - 2, left);
  }
  ZEOBody* outlines = MakeWire(factory, {{-3, -3, 3}, {3, -3, 3}, {3, 3, 3}, {-3, 3, 3}, {-3, -3, 3}});
  // The first square, from -1 to 1, lies inside the 6 x 6 outline and counts as a hole in it. The
  // second, from 4 to 5, lies outside and counts as an area of its own. The pocket thus has an
  // area of 36 - 4 + 1 = 33.
  for (const auto& [x, size] : {std::pair(-1, 2), {4, 1}}) {
    const double low = x, high = x + size;
    outlines->AddDomain(
        *MakeWire(factory, {{low, low, 3}, {high, low, 3}, {high, high, 3}, {low, high, 3}, {low, low, 3}})
             ->GetDomain(1));
  }
  using Oper = ZEOQDPolyPadPocketTopOper;
  // The bodies are shared by the cases and built before the loop, so a case must leave them as
  // they are. A null error means that a result is expected.
  const struct {
    const char* name;
    ZEOBody *body, *profile, *start, *end;
    void (*set)(Oper& oper);
    double volume;
    const char* error = nullptr;
  } cases[] = {
      {"pad from plate to plate", plates, square, nullptr, nullptr,
       [](Oper& oper) {
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToNextAlongAxis(0, 1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       216},
      {"pocket both ways", plates, square, nullptr, nullptr,
       [](Oper& oper) {
         oper.SetLimitToLastAlongAxis(0, 1);
         oper.SetLimitToLastAlongAxis(1, 0);
       },
       192},
      {"pocket to the next plate both ways, from a side of one", plates, MakeProfile(0, 5), nullptr, nullptr,
       [](Oper& oper) {
         // The profile lies on the lower side of the upper plate. Only 4 is removed, the share of
         // one plate, although both directions are asked for.
         oper.SetLimitToNextAlongAxis(0, 1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       196},
      {"pocket to the next both ways, between a beam and a block below", gallows, square, nullptr, nullptr,
       [](Oper& oper) {
         // The square at z = 3 lies half in the post. The post loses 1 * 2 * 4 = 8 over its full
         // height, the beam above loses 4, and the block below loses 0.5 * 2 * 1 = 1.
         oper.SetLimitToNextAlongAxis(0, 1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       265 - 8 - 4 - 1},
      {"pocket to the next both ways, beside a post and above two boards", boards, square, nullptr, nullptr,
       [](Oper& oper) {
         // The post loses 1 * 2 * 3.5 = 7 and the upper board 0.5 * 2 * 0.2 = 0.2. The lower board
         // stays whole, since the upper one is already the next below the profile.
         oper.SetLimitToNextAlongAxis(0, 1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       70 + 9 + 27 - 7 - 0.2},
      {"pocket from an offset back up to next, across the rim", plates, MakeBody(factory, acrossRim, Kind::Skin),
       nullptr, nullptr,
       [](Oper& oper) {
         // Only the strip from x = -5 to -4 lies in the plate. Its area is 3, and the pocket is
         // 0.75 high there.
         oper.SetLimitToOffsetValue(0, -0.25, 0);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       200 - 3 * 0.75},
      {"next behind an offset", plates, MakeProfile(0, -3), nullptr, nullptr,
       [](Oper& oper) {
         oper.SetLimitToOffsetValue(0, 5, 1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       196},
      {"pad from a sheet to the next plate", plates, square, sheet, nullptr,
       [](Oper& oper) {
         // The pad begins at the sheet, z = 4, and not at the profile, z = 3, so it adds 1 * 4.
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       204},
      {"pad down from a sheet", plates, square, nullptr, sheet,
       [](Oper& oper) {
         // Here the sheet is the end and the start goes down to the lower plate: z = 1 to 4 adds 3
         // * 4.
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToNextAlongAxis(0, 1);
       },
       212},
      {"wire", plates, wire, nullptr, nullptr, [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 196},
      {"wire in no plane", plates, MakeWire(factory, {{-1, -1, 3}, {1, -1, 3}, {1, 1, 4}, {-1, 1, 3}, {-1, -1, 3}}),
       nullptr, nullptr, [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 196},
      {"narrow slot", plates, MakeWire(factory, {{-1, 0, 3}, {1, 0, 3}, {1, 0.1, 3}, {-1, 0.1, 3}, {-1, 0, 3}}),
       nullptr, nullptr, [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 200 - 0.2},
      {"outlines, one of them in another", plates, outlines, nullptr, nullptr,
       [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 200 - (36 - 4 + 1)},
      {"pocket in the next of solids that touch", blocks, MakeProfile(0, -5), nullptr, nullptr,
       [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 300 - 4 * 2},
      {"pocket in ribs side by side", ribs, MakeProfile(0, -5, 8), nullptr, nullptr,
       [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 240 - 8 * (2 + 4)},
      {"pad on both sides of a rib under a plate",
       MakeBody(factory, MakeBox({0, -5, 0}, {2, 5, 4}).Append(MakeBox({-5, -5, 4}, {5, 5, 5}))),
       MakeProfile(1, 1.5, 6), nullptr, nullptr,
       [](Oper& oper) {
         // The profile spans x = -2 to 4 and the rib x = 0 to 2. New material appears only beside
         // the rib, 2 wide on each side, 6 long and 2.5 high up to the plate.
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       180 + 2 * (2 * 6 * 2.5)},
      {"complement", plates, square, nullptr, nullptr,
       [](Oper& oper) {
         // The pocket takes what lies outside the profile. The upper plate keeps just 4 of its
         // 100, and the lower one is untouched.
         oper.SetComplementaryProfileMode(1);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       104},
      {"the last setter counts", plates, MakeProfile(0, -5), nullptr, sheet,
       [](Oper& oper) {
         // This setter takes the limit off the sheet, so the offset that follows counts from the
         // profile: -5 + 5.5 = 0.5 cuts half a plate, 2 in volume. In the next case the offset is
         // set alone and the sheet at z = 4 still ends the pocket; an end at -5 + 11 = 6 would cut
         // both plates and give 192.
         oper.SetLimitToLastAlongAxis(1, 0);
         oper.SetLimitToOffsetValue(1, 5.5, 0);
       },
       198},
      {"offset for a limit with a target", plates, MakeProfile(0, -5), nullptr, sheet,
       [](Oper& oper) { oper.SetLimitToOffsetValue(1, 11, 0); }, 196},
      {"pad up to a solid", plates, MakeProfile(0, 6), nullptr, MakeBody(factory, MakeBox({-5, -5, 8}, {5, 5, 9})),
       [](Oper& oper) { oper.SetBooleanType(ZEOBoolUnion); }, 208},
      {"pad on the body and beside it", plates,
       MakeBody(factory, MakeSquare(2).Move(0, 0, 6).Append(MakeSquare(2).Move(9, 0, 6)), Kind::Skin), nullptr, nullptr,
       [](Oper& oper) {
         // The second square lies beside the plates, and its pad of 4 is kept as a separate piece.
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToOffsetValue(1, 1, 0);
       },
       208},
      {"pad up to a plate that a part of it passes", plates,
       MakeBody(factory, MakeSquare(2).Move(0, 0, -5).Append(MakeSquare(2).Move(9, 0, -5)), Kind::Skin), nullptr,
       nullptr,
       [](Oper& oper) {
         // The square at x = 9 meets no plate and adds nothing, while the other adds 5 * 4. That
         // differs from a single face that hangs over the rim, which fails in the first table.
         oper.SetBooleanType(ZEOBoolUnion);
         oper.SetLimitToNextAlongAxis(1, 0);
       },
       220},
      {"exact body", exactBox, square, nullptr, nullptr, [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 1); }, 96},
      {"open wire", plates, openWire, nullptr, nullptr, [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 0,
       "QDPolyInPolyBody_InvalidInput_ERR_9230"},
      {"profile along the direction", plates, wall, nullptr, nullptr,
       [](Oper& oper) { oper.SetLimitToNextAlongAxis(1, 0); }, 0, "TopOpInProfileParallelToDirection"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // Counted before the operator exists, so that objects left behind by it show up at the end of
    // the case.
    const int nbObjects = factory->GetNbObjects();
    auto* oper = Create(test.body, test.profile, test.start, test.end);
    ASSERT_TRUE(oper);
    test.set(*oper);
    ZEOBody* result = Run(oper);
    EXPECT_EQ(result != nullptr, !test.error);
    EXPECT_STREQ(error ? error->GetMsgId().CStr() : "", test.error ? test.error : "");
    if (result) {
      EXPECT_NEAR(GetTriangles(*result).GetVolume(), test.volume, 1e-6);
      for (ZEOCell* face : result->GetCells(2)) {
        // Each face of the result must lead back to a cell of the inputs, not to one of a
        // temporary body. A face without an entry in the journal stands for itself and so has to
        // belong to an input too.
        for (const ZEOGeometry* source : journal->GetFirsts(*face, ZEOKVXJournal::OrItself)) {
          const auto& cell = static_cast<const ZEOCell&>(*source);
          EXPECT_TRUE(test.body->IsHolding(cell) || test.profile->IsHolding(cell) ||
                      (test.start && test.start->IsHolding(cell)) || (test.end && test.end->IsHolding(cell)));
        }
      }
      factory->Remove(result);
    }
    // The result and the locations of an error have to go before the count, or they would be taken
    // for leftovers.
    ZEOQDPolyRemoveLocations(error.Get());
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// The walls of the hole come from the border of the profile, first in the intermediate body, then in the result.
TEST_F(PadPocket, HandsOverTheIntermediateBody) {
  ZEOBody *plates = MakePlates(), *profile = MakeProfile(0, -5);
  auto* oper = Create(plates, profile);
  oper->SetLimitToLastAlongAxis(1, 0);
  // The first list leads from the inputs to the intermediate body, the second from there to the
  // result. The journal of the operator covers both steps at once.
  const ZEORef<ZEOKVXJournalList> first(new ZEOKVXJournalList(nullptr)), second(new ZEOKVXJournalList(nullptr));
  oper->RequestIntermediateResult(first.Get(), second.Get());
  ZEOBody* intermediate = nullptr;
  const ZEOBody* result = Run(oper, [&] {
    intermediate = oper->GetIntermediateResult();
    // The body is handed over once, so a second call must give null.
    EXPECT_FALSE(oper->GetIntermediateResult());
  });
  ASSERT_TRUE(result && intermediate);
  // The intermediate body holds only what lies in the plates, 2 * 4 * 1, and not the whole prism
  // from the profile up.
  EXPECT_NEAR(GetTriangles(*intermediate).GetVolume(), 8, 1e-6);
  for (const ZEOCell* edge : profile->GetCells(1)) {
    ZEOListPtrZEOGeometry walls, holes;
    first->FindLasts(edge, walls);
    // One wall per plate. Each wall becomes one side of a hole, so the journal must lead from the
    // edge to two faces.
    EXPECT_EQ(walls.Size(), 2);
    for (const ZEOGeometry* wall : walls) {
      EXPECT_TRUE(intermediate->IsHolding(static_cast<const ZEOCell&>(*wall)));
      // The same list serves both walls and has size 1 each time, so the call must replace the old
      // content.
      second->FindLasts(wall, holes);
      EXPECT_EQ(holes.Size(), 1);
    }
    journal->FindLasts(edge, holes);
    EXPECT_EQ(holes.Size(), 2);
  }
}

// With the short cut, the result has the pieces as separate volumes.
TEST_F(PadPocket, PutsPiecesTogetherOnDemand) {
  checksJournal = false;  // the short cut doesn't report sides inside the plates
  const Forced<int> isShort(ZEOQDPolyVariables::PolyPadPocket_EnableShortCut, 1);
  // Indexed by type - 1, so the order must follow the values of the enumeration. The prism from z
  // = -5 to 6 has a volume of 44, with 8 of it in the plates: 200 + 44 - 8 = 236, then 8, then 200
  // - 8 = 192.
  const double volumes[] = {236, 8, 192};  // union, intersection, removal
  for (const ZEODynBooleanType type : {ZEOBoolUnion, ZEOBoolIntersection, ZEOBoolRemoval}) {
    SCOPED_TRACE(type);
    ZEOBody *plates = MakePlates(), *profile = MakeProfile(0, -5);
    auto* oper = Create(plates, profile);
    oper->SetBooleanType(type);
    oper->SetLimitToOffsetValue(1, 11, 0);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, result));
    EXPECT_NEAR(measure->GetVolume(), volumes[type - 1], 1e-6);
    for (const ZEOCell* face : plates->GetCells(2)) {
      for (const ZEOGeometry* image : journal->GetLasts(*face, ZEOKVXJournal::OrItself))
        EXPECT_TRUE(result->IsHolding(static_cast<const ZEOCell&>(*image)));
    }
  }
}

// The profile has the outline of the plates, so nothing remains. That is not an error: there is no
// body, the code is S_FALSE, and the journal must report every face of the plates as deleted.
TEST_F(PadPocket, MayTakeAll) {
  ZEOBody* plates = MakePlates();
  auto* oper = Create(plates, MakeProfile(0, 0, 10));
  oper->SetLimitToLastAlongAxis(1, 0);
  EXPECT_FALSE(Run(oper));
  EXPECT_EQ(code, S_FALSE);
  EXPECT_FALSE(error);
  for (const ZEOCell* face : plates->GetCells(2)) EXPECT_TRUE(journal->IsDeleted(face));
}

// Create returns null when the body or the profile is missing, when a skin is given as the body,
// when a solid is given as the profile, and when a wire is given as a limit.
TEST_F(PadPocket, RefusesOtherBodies) {
  ZEOBody *plates = MakePlates(), *profile = MakeProfile(0, -5), *wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  EXPECT_FALSE(Create(nullptr, profile));
  EXPECT_FALSE(Create(plates, nullptr));
  EXPECT_FALSE(Create(profile, profile));
  EXPECT_FALSE(Create(plates, plates));
  EXPECT_FALSE(Create(plates, profile, nullptr, wire));
}

}  // namespace
