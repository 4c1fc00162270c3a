/*
 * Joins wires whose ends lie within a tolerance and checks the topology, length and journal of the
 * result. The first test runs a table of wires, once without and once with duplication, through an
 * operator that is set up before Run and whose result is removed again. The second test closes a
 * single edge on itself.
 */
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace support;

class JoinWires : public OperatorTest {
 protected:
  using Points = std::vector<ZEOMathPoint>;
  ZEOBody* Wire(const Points& points) { return MakeWire(factory, points); }
};

TEST_F(JoinWires, EndsMeetAtTheirMean) {
  // In "two", the ends lie 0.06 apart and meet at (1, 0.03, 0), so the length is sqrt(1 + 0.03 *
  // 0.03) + 0.97 = 1.97045. A tolerance of 0.05 leaves them apart, with 1 + 0.94. Where three ends
  // meet, the wires share a vertex but stay three wires. The edge of length 0.02 is shorter than
  // the tolerance and vanishes.
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    double tolerance;
    int nbWires, nbEdges, nbVertices;
    double length;
  } cases[] = {
      {"two", {Wire({{0, 0, 0}, {1, 0, 0}}), Wire({{1, 0.06, 0}, {1, 1, 0}})}, 0.1, 1, 2, 3, 1.97045},
      {"too far", {Wire({{0, 0, 0}, {1, 0, 0}}), Wire({{1, 0.06, 0}, {1, 1, 0}})}, 0.05, 2, 2, 4, 1.94},
      {"head to head", {Wire({{0, 0, 0}, {1, 0, 0}}), Wire({{2, 0, 0}, {1, 0, 0}})}, 0.1, 1, 2, 3, 2},
      {"three",
       {Wire({{0, 0, 0}, {1, 0, 0}}), Wire({{1, 0, 0}, {1, 1, 0}}), Wire({{1, 0, 0}, {2, 0, 0}})},
       0.1,
       3,
       3,
       4,
       3},
      {"a square", {Wire({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}), Wire({{1, 1, 0}, {0, 1, 0}, {0, 0, 0}})}, 0.1, 1, 4, 4, 4},
      {"a short one between",
       {Wire({{0, 0, 0}, {1, 0, 0}}), Wire({{1, 0, 0}, {1.02, 0, 0}}), Wire({{1.02, 0, 0}, {2, 0, 0}})},
       0.1,
       1,
       2,
       3,
       2},
      {"exact", {Wire({{0, 0, 0}, {1, 0, 0}}), MakeExactWire(factory, {{1, 0, 0}, {1, 1, 0}})}, 0.1, 1, 2, 3, 2},
  };
  for (const auto& test : cases) {
    for (const bool isDuplicated : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << isDuplicated);
      // Counted before the operator exists, so that whatever it leaves behind besides the result
      // shows up below.
      const int nbObjects = factory->GetNbObjects();
      auto* oper = ZEOCreatePolyBodyJoinWiresTopOper(factory.Get(), NewTopData(), test.bodies);
      ASSERT_TRUE(oper);
      oper->SetTolerance(test.tolerance);
      oper->SetDuplication(isDuplicated);
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetNbDomains(), test.nbWires);
      EXPECT_EQ(result->GetCells(1).Size(), test.nbEdges);
      EXPECT_EQ(result->GetCells(0).Size(), test.nbVertices);
      EXPECT_NEAR(GetLength(*result), test.length, 1e-4);
      for (const ZEOBody* body : test.bodies) {
        for (const ZEOCell* edge : body->GetCells(1)) {
          // An edge without images passes here, as the loop then has nothing to check.
          for (ZEOGeometry* image : journal->GetLasts(*edge, ZEOKVXJournal::OrItself))
            EXPECT_TRUE(result->IsHolding(*static_cast<ZEOCell*>(image)));
        }
        // Duplication must not put the end vertices of the inputs into the result. Without it,
        // they may be reused.
        for (const ZEOCell* vertex : body->GetCells(0))
          EXPECT_FALSE(isDuplicated && result->IsHolding(*vertex) && vertex->IsOnBorder(*body));
      }
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// An edge whose ends meet is closed, however long it is.
TEST_F(JoinWires, AnEdgeWhoseEndsMeetCloses) {
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
  const ZEOQDPolyExpertToolKit kit(polyFactory, nullptr);
  ZEOListValZEOMathPoint circle;
  // The last point is at the angle 99 * 0.0634 = 6.2766, so the gap to the first one is about
  // 0.0066. Neighbouring points are also closer than the tolerance of 0.1, but the edge must not
  // collapse.
  for (int k = 0; k < 100; ++k) circle.Append({std::cos(0.0634 * k), std::sin(0.0634 * k), 0});
  ZEOVertex *start = kit.BuildPolyVertexInSpace(circle[1]), *end = kit.BuildPolyVertexInSpace(circle[100]);
  ZEOEdge* edge = kit.CreateEdge(*start, *end, *polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(circle))), 1);
  auto* oper = ZEOCreatePolyBodyJoinWiresTopOper(factory.Get(), NewTopData(), {kit.CreateBodyFromListOfCells({edge})});
  oper->SetTolerance(0.1);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  ASSERT_EQ(result->GetCells(1).Size(), 1);
  EXPECT_TRUE(static_cast<ZEOWire*>(result->GetDomain(1))->IsClosed());
  EXPECT_NEAR(GetLength(*result), edge->GetLength(), 0.1);
}
