/*
 * Runs decimators of polyhedral bodies on small bodies and compares the results with the inputs.
 * Decimate sets up and runs an operator with one deviation, and CountEdgePoints measures how far
 * the edges were thinned out. The tests check both sides of the contract: triangles and edge
 * points get fewer within the tolerances, while the cells, the area and the link from new to old
 * faces are kept. The test with separate limits for faces and edges creates its operator directly,
 * since Decimate takes one deviation for both.
 */
#include "public/ZEOQDPolyBodyDecimateTopOper.h"

#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

namespace {

using namespace support;
using std::numbers::pi;

struct ZEOQDPolyBodyDecimateTopOperTest : OperatorTest {
  // The deviation reaches faces and edges alike, as the diagnostic in the last test shows with -1
  // for both.
  ZEOBody* Decimate(ZEOBody* body, double deviation, bool isFrozen = false) {
    auto* oper = ZEOCreatePolyBodyDecimateTopOper(factory.Get(), NewTopData(), body);
    oper->SetChordalDeviation(deviation);
    oper->DoFreezeBoundaryBars(isFrozen);
    return Run(oper);
  }
  static int CountEdgePoints(const ZEOBody& body) {
    // End points count for each edge, so a vertex between two edges counts twice. The sums can
    // still be compared, because a body and its result have the same number of edges.
    int count = 0;
    for (const ZEOCell* edge : body.GetCells(1)) {
      count += static_cast<const ZEOEdge*>(edge)->GetPolyCurve()->GetNbPoints();
    }
    return count;
  }
};

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, KeepsCellsAndTracesThem) {
  const struct {
    const char* name;
    ZEOBody* body;
    int mostTriangles;
  } cases[] = {
      {"cylinder", MakeBody(factory, MakeCylinder(3, 5, 500)), 500},
      {"skin", MakeBody(factory, MakeSquare(10, 20, 10), Kind::Skin), 8},
      {"common walls", Row(factory).body, 100},
      {"inner cells", MakeFilledCube(factory), 100},
      {"hollow", MakeBody(factory, MakeSphere(5, 5000).Append(MakeSphere(3, 5000).Invert())), 7500},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    const Triangles before = GetTriangles(*tried.body);
    ZEOBody* result = Decimate(tried.body, 0.01);
    ASSERT_TRUE(result);
    EXPECT_NE(result, tried.body);
    const Triangles after = GetTriangles(*result);
    EXPECT_LE(std::ssize(after.corners), tried.mostTriangles);
    // The area may change by 1 % of its old value, so a result that loses part of the surface
    // fails even if it has few triangles.
    EXPECT_NEAR(after.GetArea(), before.GetArea(), 0.01 * before.GetArea());
    for (int dimension = 0; dimension <= 3; ++dimension) {
      EXPECT_EQ(result->GetCells(dimension).Size(), tried.body->GetCells(dimension).Size());
    }
    for (ZEOCell* face : result->GetCells(2)) {
      // Exactly one source means that no face was merged with another one or lost its origin in
      // the journal.
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*face, ZEOKVXJournal::ItselfWithoutOrigin);
      EXPECT_EQ(sources.Size(), 1);
    }
  }
}

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, FreezesBorders) {
  ZEOBody* disc = MakeBody(factory, MakeSquare(10, 20), Kind::Skin);
  const int nbPoints = CountEdgePoints(*disc);
  EXPECT_LT(CountEdgePoints(*Decimate(disc, 0.01)), nbPoints);
  EXPECT_EQ(CountEdgePoints(*Decimate(disc, 0.01, true)), nbPoints);
}

// The cylinder has two borders of 64 bars. These lose points only as far as both deviations, and the angle between
// bars, allow.
TEST_F(ZEOQDPolyBodyDecimateTopOperTest, LimitsEdgesOnTheirOwn) {
  ZEOBody* cylinder = MakeBody(factory, MakeCylinder(3, 5, 64));
  const int nbPoints = CountEdgePoints(*cylinder);
  // A border of 64 bars turns by pi / 32 at each point. If bars may turn by pi / 4, a full circle
  // needs 2 pi / (pi / 4) = 8 points, so two borders keep at least 16. The upper bounds leave room
  // for twice as many. With 1e-6 for either the face or the edge, no point may go.
  const struct {
    double face, edge, angle;
    int leastPoints, mostPoints;
  } cases[] = {{1, 1, 0, 0, 20},
               {1, 1e-6, 0, nbPoints, nbPoints},
               {1e-6, 1, 0, nbPoints, nbPoints},
               {1, 1, pi / 4, 2 * 8, 2 * 16},
               {1, 1, pi / 8, 2 * 16, 2 * 32}};
  for (const auto& [face, edge, angle, leastPoints, mostPoints] : cases) {
    SCOPED_TRACE(testing::Message() << face << " " << edge << " " << angle);
    ZEOPolyhedralBodyDecimator* oper = ZEOCreatePolyhedralBodyDecimator(factory.Get(), NewTopData(), cylinder);
    oper->SetChordalDeviations(face, edge);
    // An angle of 0 in the table stands for an operator whose limiter is never set.
    if (angle > 0) oper->SetEdgeBarAngleLimiter(angle);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_GE(CountEdgePoints(*result), leastPoints);
    EXPECT_LE(CountEdgePoints(*result), mostPoints);
  }
}

// The result for wires is always a new body, even if it contains the same wires.
TEST_F(ZEOQDPolyBodyDecimateTopOperTest, ThinsOutWires) {
  ZEOBody* wire = MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  ZEOBody* result = Decimate(wire, 0.01);
  ASSERT_TRUE(result);
  EXPECT_NE(result, wire);
  EXPECT_EQ(result->GetDomain(1), wire->GetDomain(1));
}

TEST_F(ZEOQDPolyBodyDecimateTopOperTest, RefusesWhatItCannotThinOut) {
  EXPECT_FALSE(Decimate(MakeLoneVertices(factory, {{0, 0, 0}}), 0.01));
  EXPECT_TRUE(error);
  // The operator is created and accepts a negative deviation at first. The run then fails, and the
  // diagnostic repeats the options.
  EXPECT_FALSE(Decimate(MakeBody(factory, MakeCube(1)), -1));
  EXPECT_EQ(error->GetNLSDiagnosticParams(),
            "Operator: PolyBodyDecimate. Its bodies hold volumes. Its options: Face Chordal Deviation -1, Edge Chordal "
            "Deviation -1.");
  EXPECT_FALSE(ZEOCreatePolyhedralBodyDecimator(factory.Get(), nullptr, nullptr));
}

}  // namespace
