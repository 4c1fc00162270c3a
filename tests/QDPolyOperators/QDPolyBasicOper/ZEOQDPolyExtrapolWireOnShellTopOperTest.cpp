/*
 * Checks the operator that lengthens a wire lying on a shell until it meets the shell's border.
 * Lay puts a polyline on the shell, and Extend hands the chosen end vertices of the laid wire to
 * the operator under test. Extend leaves its input vertices and its outcome in the fixture, where
 * the first test reads them again. The tests go from a flat sheet to a notched one, a curved one
 * and a closed cube without a border.
 */
#include "public/ZEOQDPolyExtrapolWireOnShellTopOper.h"

#include <cmath>

#include "public/ZEOQDPolyLayDownTopOper.h"
#include "support/OperatorTest.h"

using support::Kind;
using Points = std::vector<ZEOMathPoint>;

namespace {

class ZEOQDPolyExtrapolWireOnShellTopOperTest : public support::OperatorTest {
 protected:
  ZEOBody* Lay(const Points& points, ZEOBody& shell) {
    ZEOBody* wire = support::MakeWire(factory, points);
    return Run(ZEOCreatePolyLayDownTopOper(factory.Get(), NewTopData(), wire, &shell));
  }
  // Extends the wire at its start, its end, or both.
  ZEOWire* Extend(ZEOBody& body, ZEOBody& shell, bool atStart, bool atEnd) {
    auto& wire = static_cast<ZEOWire&>(*body.GetDomain(1));
    ends = {};
    if (atStart) ends.Append(wire.GetVertex(0));
    // Vertices are ranked from 0, so the rank of the last one equals the number of edges.
    if (atEnd) ends.Append(wire.GetVertex(wire.GetNbEdges()));
    ZEOListPtrZEODomain wires;
    // The lists run in parallel: the wire is repeated for each end to extend.
    for (int rank = 1; rank <= ends.Size(); ++rank) wires.Append(&wire);
    result = Run(ZEOCreatePolyExtrapolWireOnShellTopOper(factory.Get(), NewTopData(), &body, &shell, ends, wires));
    // A null result passes here, so that a test can expect the failure itself.
    EXPECT_TRUE(!result || result->GetNbDomains() == 1);
    return result ? static_cast<ZEOWire*>(result->GetDomain(1)) : nullptr;
  }
  static double GetLength(const ZEODomain& wire) {
    double length = 0;
    for (ZEOCell* edge : wire.GetCells(1)) length += static_cast<ZEOEdge*>(edge)->GetLength();
    return length;
  }

  ZEOListPtrZEOCell ends;
  ZEOBody* result = nullptr;
};

}  // namespace

TEST_F(ZEOQDPolyExtrapolWireOnShellTopOperTest, LeadsWiresStraightToTheBorder) {
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4, 8, 2), Kind::Skin);
  ZEOBody* body = Lay({{1, 1, 0}, {2.1, 1, 0}, {2.1, 2.2, 0}}, *sheet);
  // The laid wire is 1.1 + 1.2 = 2.3 long. Its start is 1 away from the side x = 0 and its end 1.8
  // away from the side y = 4, hence 2.3 + 1 + 1.8 = 5.1 for both.
  const struct {
    bool atStart, atEnd;
    ZEOMathPoint start, end;
    double length;
  } cases[] = {{true, true, {0, 1, 0}, {2.1, 4, 0}, 5.1},
               {true, false, {0, 1, 0}, {2.1, 2.2, 0}, 3.3},
               {false, true, {1, 1, 0}, {2.1, 4, 0}, 4.1}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.length);
    // The same body serves all cases, so a run must leave it usable and, once the result is
    // removed, leave no other objects behind.
    const int nbObjects = factory->GetNbObjects();
    ZEOWire* wire = Extend(*body, *sheet, each.atStart, each.atEnd);
    ASSERT_TRUE(wire);
    ZEOMathPoint start, end;
    wire->GetVertex(0)->GetPoint(start);
    wire->GetVertex(wire->GetNbEdges())->GetPoint(end);
    EXPECT_LT(start.DistanceTo(each.start), 2e-3);
    EXPECT_LT(end.DistanceTo(each.end), 2e-3);
    EXPECT_NEAR(GetLength(*wire), each.length, 5e-3);
    for (ZEOCell* cell : result->GetCells()) EXPECT_TRUE(cell->IsLyingOn(*sheet));
    // The former ends are still held by the result, although the journal reports them as deleted.
    for (ZEOCell* vertex : ends) {
      EXPECT_TRUE(result->IsHolding(*vertex));
      EXPECT_TRUE(journal->IsDeleted(vertex));
    }
    for (ZEOCell* edge : result->GetCells(1)) {
      // Edges taken over from the input are skipped; a new one must be traced to at least two
      // sources.
      if (body->IsHolding(*edge)) continue;
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*edge);
      EXPECT_GE(sources.Size(), 2);
    }
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
}

// The wire reaches the corner of a notch. Along the side of the notch, it could continue to the next arm of the sheet.
TEST_F(ZEOQDPolyExtrapolWireOnShellTopOperTest, EndsWhereItFirstMeetsTheBorder) {
  support::Triangles notched = support::MakeSquare(4, 4);
  // The sums are three times the centroid, so this removes triangles with x > 2 and 1 < y < 3. The
  // notch has its corner at (2, 3).
  std::erase_if(notched.corners, [&](const std::array<int, 3>& corners) {
    ZEOMathVector sum;
    for (const int corner : corners) sum = sum + (notched.points[corner] - ZEOMathPoint());
    return sum.GetX() > 6 && std::abs(sum.GetY() - 6) < 3;
  });
  notched.groups.resize(notched.corners.size());
  ZEOBody* sheet = support::MakeBody(factory, notched, Kind::Skin);
  const ZEOWire* wire = Extend(*Lay({{2, 4, 0}, {2, 3.5, 0}}, *sheet), *sheet, false, true);
  ASSERT_TRUE(wire);
  // From y = 4 to the notch at y = 3 is 1; going on along x = 2 to y = 0 would give 4.
  EXPECT_NEAR(GetLength(*wire), 1, 5e-3);
}

// A wave across x, and a line from x = 1.9 to 2.1 at y = 1.3.
TEST_F(ZEOQDPolyExtrapolWireOnShellTopOperTest, FollowsCurvedShells) {
  const auto bend = [](const ZEOMathPoint& flat) {
    return ZEOMathPoint(flat.GetX(), flat.GetY(), 0.2 * std::sin(2 * flat.GetX()));
  };
  support::Triangles wave = support::MakeSquare(4, 80);
  for (ZEOMathPoint& point : wave.points) point = bend(point);
  ZEOBody* shell = support::MakeBody(factory, wave, Kind::Skin);
  double expected = 0;
  // The height depends on x alone, so the chords of the 80 cells add up to the exact length of the
  // mesh's section at y = 1.3.
  for (int k = 0; k < 80; ++k) expected += bend({k / 20.0, 1.3, 0}).DistanceTo(bend({(k + 1) / 20.0, 1.3, 0}));

  ZEOBody* body = Lay({bend({1.9, 1.3, 0}), bend({1.95, 1.3, 0}), bend({2, 1.3, 0})}, *shell);
  const ZEOWire* wire = Extend(*body, *shell, true, true);
  ASSERT_TRUE(wire);
  EXPECT_NEAR(GetLength(*wire), expected, 5e-3);
  for (ZEOCell* vertex : wire->GetCells(0)) {
    ZEOMathPoint place;
    static_cast<ZEOVertex*>(vertex)->GetPoint(place);
    EXPECT_NEAR(place.GetY(), 1.3, 2e-3);
  }
}

// A closed shell has no border.
TEST_F(ZEOQDPolyExtrapolWireOnShellTopOperTest, FailsWithoutWayToTheBorder) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2), Kind::Skin);
  ZEOBody* body = Lay({{0, 0, 1}, {0.5, 0, 1}}, *cube);
  const int nbObjects = factory->GetNbObjects();
  EXPECT_FALSE(Extend(*body, *cube, true, true));
  EXPECT_TRUE(error);
  // A failed run must not leave half-built objects in the factory.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}
