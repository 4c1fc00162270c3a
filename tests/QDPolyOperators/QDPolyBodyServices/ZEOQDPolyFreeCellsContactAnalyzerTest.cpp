/*
 * Brings pairs of operands into contact along their free cells and checks what the analyzer tells
 * about it: whether their directions agree, which cells touch, and whether an operand touches as a
 * whole. Results can be asked for after Compute, per operand, with operands counted from 1. Each
 * analyzer in the table test is destroyed before the objects in the factory are counted, since it
 * may hold temporary ones until then.
 */
#include "QDPolyBodyServices/ZEOQDPolyFreeCellsContactAnalyzer.h"

#include "ToolKitTest.h"

namespace {

class FreeCellsContact : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  // Makes a unit square that starts at (x, 0), with one edge on each side.
  ZEOBody* MakeSquare(double x) {
    const ZEOBody* box = support::MakeBody(factory, support::MakeBox({x, 0, -1}, {x + 1, 1, 0}));
    for (ZEOCell* face : box->GetCells(2)) {
      ZEOMathPoint middle;
      face->GetInnerPoint(middle);
      // The box reaches from z = -1 to 0, so the face whose middle is at 0 is its top.
      if (middle.GetZ() == 0) return kit.CreateBodyFromListOfCells({face});
    }
    return nullptr;
  }
  ZEOBody* MakeWire(const std::vector<ZEOMathPoint>& points) { return support::MakeWire(factory, points); }
};

TEST_F(FreeCellsContact, TellsWhetherNeighboursAgree) {
  // One bit per answer, in the order in which the analyzer returns them, so that a single number
  // tells which answers are set and which aren't.
  enum Answers { Agreeing = 1, Opposing = 2, Undetermined = 4, Without = 8 };
  ZEOBody* square = MakeSquare(0);
  ZEOBody* closed = MakeWire({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}});
  // The cell counts include vertices. Two neighbours share an edge with its two ends, which makes
  // 3 on each side, and the closed wire along the border gives 4 edges and 4 vertices. A wire
  // within one side of the square touches with its edge and both ends, but the square only with
  // the edge.
  const struct {
    const char* name;
    ZEOTopology* first;
    ZEOTopology* second;
    int answers;
    bool isFully[2];
    int nbCells[2];
  } cases[] = {
      {"neighbours", square, MakeSquare(1), Agreeing, {false, false}, {3, 3}},
      {"one turned",
       square,
       kit.CreateShellBodyWithReverseOrientation(*MakeSquare(1)),
       Opposing,
       {false, false},
       {3, 3}},
      {"a face alone", square->GetDomain(1)->GetCell(1), MakeSquare(1), Agreeing, {false, false}, {3, 3}},
      {"a shell alone", square->GetDomain(1), MakeSquare(1), Agreeing, {false, false}, {3, 3}},
      {"apart", square, MakeSquare(1.1), Without, {false, false}, {0, 0}},
      {"along the border", square, closed, Agreeing, {true, true}, {8, 8}},
      {"against the border", square, MakeWire({{1, 0.9, 0}, {1, 0.1, 0}}), Opposing, {false, true}, {1, 3}},
      {"across the border", MakeWire({{0.5, 0.2, 0}, {1.5, 0.4, 0}}), square, Agreeing, {false, false}, {1, 0}},
      {"across it the other way", MakeWire({{0.5, 0.4, 0}, {1.5, 0.2, 0}}), square, Agreeing, {false, false}, {1, 0}},
      {"partly", MakeWire({{-1, 0, 0}, {0, 0, 0}, {1, 0, 0}}), square, Agreeing, {false, false}, {3, 3}},
      {"edge", square, MakeWire({{0.9, 0, 0}, {0.1, 0, 0}})->GetDomain(1)->GetCell(1), Opposing, {false, true}, {1, 3}},
      {"vertex", square, At({0.3, 0, 0}), Undetermined, {false, true}, {0, 1}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    {
      ZEOQDPolyFreeCellsContactAnalyzer analyzer(*test.first, *test.second, nullptr);
      ASSERT_EQ(analyzer.Compute(), S_OK);
      unsigned char answers[4];
      ASSERT_EQ(analyzer.RetrieveRelativeOrientationsFromContacts(answers[0], answers[1], answers[2], answers[3]),
                S_OK);
      int all = 0;
      // Shifting works because each answer is 0 or 1. If just the second one is set, the sum of
      // bits is 2, which is Opposing.
      for (const int k : {0, 1, 2, 3}) all |= answers[k] << k;
      EXPECT_EQ(all, test.answers);
      for (const int k : {0, 1}) {
        unsigned char isFully = 2;
        // Without contact the query still succeeds, with S_FALSE, and isFully is set to 0.
        EXPECT_EQ(analyzer.IsOperandInContact(k + 1, &isFully), test.answers == Without ? S_FALSE : S_OK);
        EXPECT_EQ(isFully, test.isFully[k]);
        ZEOListPtrZEOCell cells;
        analyzer.GetOperandFreeCellsInContact(k + 1, cells);
        EXPECT_EQ(cells.Size(), test.nbCells[k]);
      }
    }
    EXPECT_EQ(factory->GetNbObjects(), nbObjects) << "nothing is left behind, and nothing lost";
  }
}

TEST_F(FreeCellsContact, OneOperand) {
  ZEOBody* square = MakeSquare(0);
  ZEOBody* wires = MakeWire({{0, 0, 0}, {1, 0, 0}});
  ZEODomain* apart = MakeWire({{0, 0, 1}, {1, 0, 1}})->GetDomain(1);
  wires->AddDomain(*apart);
  ZEOQDPolyFreeCellsContactAnalyzer analyzer(*square, *wires, nullptr);
  // Cells are collected for the second operand only. Asking for those of the first one fails even
  // after Compute.
  analyzer.AnalyseOnlyFreeCellsFromOneOperand(2);
  ZEOListPtrZEOCell cells;
  EXPECT_EQ(analyzer.GetOperandFreeCellsInContact(2, cells), E_FAIL) << "not computed";
  ASSERT_EQ(analyzer.Compute(), S_OK);
  EXPECT_EQ(analyzer.GetOperandFreeCellsInContact(1, cells), E_FAIL);
  // The last argument restricts the cells to edges, so the ends of the wire aren't listed.
  EXPECT_EQ(analyzer.GetOperandFreeCellsInContact(2, cells, 1), S_OK);
  EXPECT_THAT(cells, testing::ElementsAre(wires->GetDomain(1)->GetCell(1)));
  unsigned char isFully = 2;
  ZEOListPtrZEOTopology withoutContact;
  EXPECT_EQ(analyzer.IsOperandInContact(2, &isFully, &withoutContact), S_OK);
  EXPECT_FALSE(isFully);
  EXPECT_THAT(withoutContact, testing::ElementsAre(apart));

  // The second wire is 1 above the square. The larger tolerance takes effect with the next Compute
  // and brings that wire into contact too.
  analyzer.SetContactTolerance(1.5);
  ASSERT_EQ(analyzer.Compute(), S_OK);
  analyzer.IsOperandInContact(2, &isFully);
  EXPECT_TRUE(isFully);
}

TEST_F(FreeCellsContact, NoFreeCells) {
  ZEOBody* wire = MakeWire({{0, 0, 0}, {1, 0, 0}});
  // The cube is closed as a solid and as a skin, so it has no free cells to touch. Compute fails,
  // and so do the queries after it.
  for (const support::Kind kind : {support::Kind::Solid, support::Kind::Skin}) {
    ZEOQDPolyFreeCellsContactAnalyzer analyzer(*wire, *support::MakeBody(factory, support::MakeCube(1), kind), nullptr);
    EXPECT_EQ(analyzer.Compute(), E_FAIL);
    EXPECT_EQ(analyzer.IsOperandInContact(1), E_FAIL);
  }
}

}  // namespace
