#include "QDPolyBodyServices/ZEOQDPolyDisassembleResultBody.h"

#include <map>

#include "ToolKitTest.h"

namespace {

using testing::UnorderedElementsAre;

// A sheet of 2 x 2 faces as the result. The left half comes from the one face of the first operand, the right half from
// two faces of the second one; the last face also comes from another body. The third operand left nothing.
class DisassembleResultBody : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  DisassembleResultBody() {
    for (ZEOCell* face : result->GetCells(2)) (IsLeft(*face) ? left : right).Append(face);
    journal->Report(ZEOKVXJournal::Subdivision, {source}, {left[1], left[2]});
    ZEOListPtrZEOCell ofSecond;
    for (ZEOCell* face : operands[2]->GetCells(2)) {
      if (!IsLeft(*face)) ofSecond.Append(face);
    }
    journal->Report(ZEOKVXJournal::Modification, {ofSecond[1]}, {right[1]});
    journal->Report(ZEOKVXJournal::Absorption, {ofSecond[2], otherSource}, {right[2]});
  }
  static bool IsLeft(const ZEOCell& face) {
    ZEOMathPoint middle;
    face.GetInnerPoint(middle);
    return middle.GetX() < 1;
  }
  ZEOBody* MakeSheet(int divisions) {
    return support::MakeBody(factory, support::MakeSquare(2, divisions, 1), support::Kind::Skin);
  }
  // Counts the items of each type that lead to a cell of this dimension.
  static std::map<int, int> CountItems(const ZEOKVXJournalList& journal, int dimension) {
    std::map<int, int> counts;
    for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
      ZEOListPtrZEOGeometry lasts;
      item->GetLastObjs(lasts);
      if (static_cast<ZEOCell*>(lasts[1])->GetDimension() == dimension) ++counts[item->GetType()];
    }
    return counts;
  }

  ZEOBody* result = MakeSheet(2);
  const ZEOListPtrZEOBody operands{MakeSheet(1), MakeSheet(2), MakeSheet(1)};
  const ZEORef<ZEOKVXJournalList> journal{new ZEOKVXJournalList(nullptr)};
  ZEOBody* other = MakeSheet(1);
  ZEOCell *source = operands[1]->GetCells(2)[1], *otherSource = other->GetCells(2)[1];
  ZEOListPtrZEOCell left, right;
};

// On each half, two edges lie on the border of the sources, and two between the halves. The latter lie inside the only
// face of the first operand, but on an edge of the second one.
TEST_F(DisassembleResultBody, OneBodyAnOperand) {
  using Counts = std::map<int, int>;
  constexpr int Created = ZEOKVXJournal::Creation, Modified = ZEOKVXJournal::Modification,
                Merged = ZEOKVXJournal::Absorption;
  const struct {
    int type;
    Counts faces[2], edges[2];
  } cases[] = {
      {Modified,
       {{{Modified, 2}}, {{Modified, 1}, {Merged, 1}}},
       {{{Created, 2}, {Modified, 2}}, {{Created, 1}, {Modified, 2}, {Merged, 1}}}},
      {Created, {{{Created, 2}}, {{Created, 2}}}, {{{Created, 4}}, {{Created, 4}}}},
  };
  for (const auto& [type, faces, edges] : cases) {
    ZEOListPtrZEOBody bodies;
    ZEOListPtrZEOKVXJournalList journals;
    {
      ZEOQDPolyDisassembleResultBody separator(*result, *journal, operands, 0, nullptr);
      separator.AddOtherOperands({other});
      separator.EnableJournalMode(type);
      ASSERT_EQ(separator.Compute(), S_OK);
      ASSERT_EQ(separator.GetSeparatedResultBodies(bodies, &journals), S_OK);
    }
    ASSERT_EQ(bodies.Size(), 3);
    EXPECT_THAT(bodies[1]->GetCells(2), UnorderedElementsAre(left[1], left[2]));
    EXPECT_THAT(bodies[2]->GetCells(2), UnorderedElementsAre(right[1], right[2]));
    EXPECT_FALSE(bodies[3]);
    EXPECT_FALSE(journals[3]);
    for (const int k : {0, 1}) {
      const ZEORef<ZEOKVXJournalList> ofOperand(journals[k + 1]);
      EXPECT_EQ(CountItems(*ofOperand, 2), faces[k]);
      EXPECT_EQ(CountItems(*ofOperand, 1), edges[k]);
    }
  }
}

// The result is one half of the operand itself, so only the border edges that were removed are reported.
TEST_F(DisassembleResultBody, SharedCells) {
  ZEOBody* half = kit.CreateBodyFromListOfCells(left);
  const ZEORef<ZEOKVXJournalList> nothing(new ZEOKVXJournalList(nullptr));
  ZEOQDPolyDisassembleResultBody separator(*half, *nothing, {result}, 1, nullptr);
  separator.EnableJournalMode(ZEOKVXJournal::Modification);
  ASSERT_EQ(separator.Compute(), S_OK);
  ZEOListPtrZEOBody bodies;
  ZEOListPtrZEOKVXJournalList journals;
  separator.GetSeparatedResultBodies(bodies, &journals);
  EXPECT_EQ(bodies[1]->GetCells(2), left);
  const ZEORef<ZEOKVXJournalList> ofOperand(journals[1]);
  const ZEOKVXJournal* item = ofOperand->Next(nullptr);
  ASSERT_TRUE(item);
  EXPECT_FALSE(ofOperand->Next(item));
  EXPECT_EQ(item->GetType(), ZEOKVXJournal::Deletion);
  ZEOListPtrZEOGeometry deleted;
  item->GetFirstObjs(deleted);
  EXPECT_EQ(deleted.Size(), 2);
  for (ZEOGeometry* edge : deleted) EXPECT_FALSE(half->IsHolding(static_cast<ZEOCell&>(*edge)));
}

TEST_F(DisassembleResultBody, WhatNobodyTakesIsRemoved) {
  const int nbObjects = factory->GetNbObjects();
  {
    ZEOQDPolyDisassembleResultBody separator(*result, *journal, operands, 0, nullptr);
    EXPECT_EQ(separator.Compute(), S_OK);
    EXPECT_GT(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  result->AddDomain(*support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})->GetDomain(1));
  EXPECT_EQ(ZEOQDPolyDisassembleResultBody(*result, *journal, operands, 0, nullptr).Compute(), E_FAIL);
}

}  // namespace
