/*
 * Cuts shells and the walls of volumes along wires and checks the resulting faces. Disconnect
 * makes the wire, runs the operator with its extra reports switched on, and keeps the groups of
 * output cells and the map of edges for the test to read. Tests that take their wire from another
 * operator, such as a section or a join, call the cutting operator directly and count faces.
 */
#include "public/ZEOQDPolyDisconnectShellTopOper.h"

#include "ZEOMathematics/ZEOMathTransformation.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;

class DisconnectShell : public OperatorTest {
 protected:
  using Points = std::vector<ZEOMathPoint>;

  // Returns null if the operator can't be created or gives no result. The wire stays in a member,
  // so that the test can remove it.
  ZEOBody* Disconnect(ZEOBody* body, const Points& line) {
    packs.clear();
    wire = MakeWire(factory, line);
    auto* oper = ZEOCreatePolyDisconnectShellTopOper(factory.Get(), NewTopData(), body, wire);
    if (!oper) return nullptr;
    // These reports have to be requested before the run, as the callback reads them afterwards.
    oper->ActivateMapping();
    oper->ActivateCellPacks(1);
    oper->ReportInternalEdges();
    return Run(oper, [&] {
      ZEOListPtrZEOCell cells, cuts, ofCuts;
      ZEORawCollint orientations, counts, sides;
      oper->GetAllOutputList(cells, orientations, counts, sides, cuts, ofCuts);
      oper->GetBackwardMapOfDisconnectingEdges(sources);
      // The cells of all packs are in one list, and the counts tell how many belong to each. So k
      // isn't reset between packs, and it is raised before use because the lists count from 1.
      for (int pack = 1, k = 0; pack <= counts.Size(); ++pack) {
        Pack& own = packs.emplace_back(Pack{sides[pack], 1e9});
        for (int last = k + counts[pack]; k < last;) {
          ZEOMathPoint inner;
          cells[++k]->GetInnerPoint(inner);
          own.from = std::min(own.from, inner.GetX());
        }
      }
      // Sorting by position makes the expected sides independent of the order in which the
      // operator numbers the packs.
      std::ranges::sort(packs, {}, &Pack::from);
    });
  }

  std::vector<int> GetSides() const {
    std::vector<int> sides;
    for (const Pack& pack : packs) sides.push_back(pack.side);
    return sides;
  }

  struct Pack {
    // -1 and 1 are the two sides of the wire, 0 is a piece that has the wire on both sides, and 2
    // is one that the wire doesn't touch.
    int side;
    double from;  // lowest x
  };
  std::vector<Pack> packs;
  ZEOMapOfPtrToPtr sources;  // of the edges
  ZEOBody* wire = nullptr;
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
};

TEST_F(DisconnectShell, NumbersThePiecesAndTheirSides) {
  // Going up at x = 1, the piece with lower x is on side -1. Reversing the line swaps the signs. A
  // line that ends inside doesn't separate the sheet, so one pack of side 0 is left.
  const struct {
    const char* name;
    Points line;
    std::vector<int> sides;  // by rising x
  } cases[] = {{"across", {{1, 0, 0}, {1, 4, 0}}, {-1, 1}},
               {"backwards", {{1, 4, 0}, {1, 0, 0}}, {1, -1}},
               {"bent", {{1, 0, 0}, {1, 2, 0}, {3, 2, 0}, {3, 4, 0}}, {-1, 1}},
               {"ends inside", {{1, 0, 0}, {1, 2, 0}}, {0}}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    ZEOBody* result = Disconnect(sheet, test.line);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), 16, 1e-9);
    EXPECT_EQ(GetSides(), test.sides);
    // Each segment of the line has an entry, for example three for the bent one.
    EXPECT_EQ(sources.Size(), static_cast<int>(test.line.size()) - 1);
    for (const Item& item : GetItems()) {
      if (item.type != ZEOKVXJournal::Creation) continue;
      EXPECT_EQ(static_cast<ZEOCell*>(item.lasts[1])->GetDimension(), 1) << "Vertices are not reported.";
    }
    factory->Remove(result);
    // The wire was made after the count, so it has to go as well.
    factory->Remove(wire);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// A ring around the middle box of three cuts its four outer walls.
TEST_F(DisconnectShell, KeepsVolumesApart) {
  const Row row(factory);
  for (const bool backwards : {false, true}) {
    SCOPED_TRACE(backwards);
    Points ring{{1.5, 0, 0}, {1.5, 1, 0}, {1.5, 1, 1}, {1.5, 0, 1}, {1.5, 0, 0}};
    if (backwards) std::ranges::reverse(ring);
    ZEOBody* result = Disconnect(row.body, ring);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(3).Size(), 3);
    // Each of the four walls falls into two faces, while the three volumes stay whole.
    EXPECT_EQ(result->GetCells(2).Size(), row.body->GetCells(2).Size() + 4);
    EXPECT_EQ(sources.Size(), 4);
    const int lower = backwards ? -1 : 1;
    EXPECT_EQ(GetSides(), (std::vector{2, 2, lower, -lower, 2, 2}));  // the common walls are packs, too
  }
}

TEST_F(DisconnectShell, CutsABallThatHasNoEdges) {
  const ZEOBody* result =
      Disconnect(MakeBody(factory, MakeSphere(1, 2, 4)), {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}});
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 2);
}

// The section has fewer points than the ball has bars there, so it runs below the diagonal of a flat part.
TEST_F(DisconnectShell, CutsABallAlongItsSection) {
  ZEOBody* ball = MakeBody(factory, MakeSphere(8, 16, 32));
  // The plane x = 3 cuts the ball of radius 8 off its centre, and the section itself becomes the
  // cutting wire.
  wire = Run(ZEOCreatePolyBodyIntersectTopOper(factory.Get(), NewTopData(), ball,
                                               MakeInfinitePlane(ZEOMathPlane({3, 0, 0}, ZEOMathI))));
  const ZEOBody* result = Run(ZEOCreatePolyDisconnectShellTopOper(factory.Get(), NewTopData(), ball, wire));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 2);
}

// The lines have some common ends, but rounding moves the other ends beside the lines.
TEST_F(DisconnectShell, TakesLinesThatRunOverEachOtherAsOne) {
  const ZEOMathTransformation turn(ZEOMath3x3Matrix({1, 2, 3}, 0.7), {9, 3, 6});
  const auto makeLine = [&](Points points) {
    for (ZEOMathPoint& point : points) point = turn * point;
    return MakeWire(factory, points);
  };
  // Before the turn, all three run along the x axis between 0 and 7, and the last one has a corner
  // at its end. Together they are one open line within the plate, which can't separate anything.
  // Any gap between them would show up as another face.
  const ZEOListPtrZEOBody lines{makeLine({{0, 0, 0}, {2, 0, 0}}), makeLine({{1, 0, 0}, {7, 0, 0}}),
                                makeLine({{0, 0, 0}, {7, 0, 0}, {7, 1, 0}})};
  wire = Run(ZEOCreatePolyBodyJoinWiresTopOper(factory.Get(), NewTopData(), lines));
  ZEOBody* plate = MakeBody(factory, MakeSquare(10).Move(-1, -1, 0).Move(turn), Kind::Skin);
  const ZEOBody* result = Run(ZEOCreatePolyDisconnectShellTopOper(factory.Get(), NewTopData(), plate, wire));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 1);
}

// One line ends on the other one, a few resolutions beside a diagonal of the sheet.
TEST_F(DisconnectShell, CutsAlongLinesThatEndOnOthers) {
  // The second line starts on the first one, where that has no vertex, and forms a T. It divides
  // the sheet into the part below and two parts above.
  wire = Run(ZEOCreatePolyBodyJoinWiresTopOper(
      factory.Get(), NewTopData(),
      {MakeWire(factory, {{0, 1, 0}, {4, 1, 0}}), MakeWire(factory, {{1.004, 1, 0}, {1.004, 4, 0}})}));
  const ZEOBody* result = Run(ZEOCreatePolyDisconnectShellTopOper(factory.Get(), NewTopData(), sheet, wire));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 3);
}

TEST_F(DisconnectShell, TakesShellsAndWiresAlone) {
  // A shell can't serve as the cutting body.
  EXPECT_FALSE(ZEOCreatePolyDisconnectShellTopOper(factory.Get(), nullptr, sheet, sheet));
}

}  // namespace
