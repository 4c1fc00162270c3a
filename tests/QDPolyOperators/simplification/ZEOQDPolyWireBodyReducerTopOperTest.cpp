#include "public/ZEOQDPolyWireBodyReducerTopOper.h"

#include "QDPolyOperators/planar/PlanarTest.h"

namespace {

class WireBodyReducer : public PlanarTest {
 protected:
  ZEOQDPolyWireBodyReducerTopOper* Create(ZEOBody* body, double distance, bool isCurvilinear = false) {
    auto* oper = ZEOCreatePolyWireBodyReducerTopOper(factory.Get(), NewTopData(), body, 0);
    oper->SetMinimalDistance(distance, isCurvilinear);
    return oper;
  }
  // Makes two uprights of height 8, connected in the middle by a bar of the given width.
  ZEOBody* MakeH(double width) {
    return MakeWires(
        {{{0, 0, 0}, {0, 4, 0}, {0, 8, 0}}, {{width, 0, 0}, {width, 4, 0}, {width, 8, 0}}, {{0, 4, 0}, {width, 4, 0}}});
  }
};

TEST_F(WireBodyReducer, MergesJunctions) {
  ZEOBody* h = MakeH(0.5);
  ZEOBody* result = Run(Create(h, 1));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 4);
  EXPECT_EQ(result->GetCells(0).Size(), 5);
  EXPECT_NEAR(support::GetLength(*result), 4 * std::hypot(4, 0.25), 1e-9);
  int nbInMiddle = 0;
  for (const ZEOCell* cell : result->GetCells(0)) {
    ZEOMathPoint point;
    static_cast<const ZEOVertex*>(cell)->GetPoint(point);
    nbInMiddle += point.DistanceTo({0.25, 4, 0}) < 1e-9;
  }
  EXPECT_EQ(nbInMiddle, 1);
  for (const ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, h->GetCells(1)));
}

TEST_F(WireBodyReducer, LeavesLongWiresAlone) {
  ZEOBody* h = MakeH(2);
  EXPECT_EQ(Run(Create(h, 1)), h);
}

// Records may contain such wires.
TEST_F(WireBodyReducer, RefusesEdgesWithoutEnds) {
  ZEOBody* body = factory->CreateBody();
  ZEOWire* wire = factory->CreateWire();
  ZEOEdge* edge = factory->CreateEdge();
  edge->SetGeometry(MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})->GetCells(1)[1]->GetGeometry());
  wire->AddCell(*edge, 1);
  body->AddDomain(*wire);
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePolyWireBodyReducerTopOper(factory.Get(), NewTopData(), body, 1));
  ZEOBody* result = nullptr;
  ASSERT_TRUE(oper);
  EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), E_FAIL);
}

// The distance between the ends of the detour is short, but the detour itself is long. If only the distance counts, its
// ends are merged, and it stays as a closed wire.
TEST_F(WireBodyReducer, MeasuresAlongWires) {
  const Points detour = {{0, 4, 0}, {0, 4, 5}, {0.5, 4, 5}, {0.5, 4, 0}};
  ZEOBody* network = MakeWires({{{0, 0, 0}, {0, 4, 0}, {0, 8, 0}}, {{0.5, 0, 0}, {0.5, 4, 0}, {0.5, 8, 0}}, detour});
  EXPECT_EQ(Run(Create(network, 1, true)), network);
  ZEOBody* result = Run(Create(network, 1));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 5);
}

// Two short wires between the same ends are both removed.
TEST_F(WireBodyReducer, RemovesDoubleWires) {
  ZEOBody* network = MakeWires({{{0, 0, 0}, {0, 4, 0}, {0, 8, 0}},
                                {{0.5, 0, 0}, {0.5, 4, 0}, {0.5, 8, 0}},
                                {{0, 4, 0}, {0.5, 4, 0}},
                                {{0, 4, 0}, {0.25, 4.1, 0}, {0.5, 4, 0}}});
  ZEOBody* result = Run(Create(network, 1));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 4);
}

// Two wires that cross after the merge are cut in the plane of the network.
TEST_F(WireBodyReducer, RepairsInThePlane) {
  ZEOBody* network = MakeWires({{{0, 0, 0}, {0, 4, 0}, {0, 8, 0}},
                                {{0.8, 0, 0}, {0.8, 4, 0}, {0.8, 8, 0}},
                                {{0, 4, 0}, {0.8, 4, 0}},
                                {{0.2, 3, 0}, {0.2, 1, 0}}});
  for (const bool isPlanar : {false, true}) {
    ZEOQDPolyWireBodyReducerTopOper* oper = Create(network, 1);
    if (isPlanar) oper->SetRefMathPlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), isPlanar ? 7 : 5);
  }
}

// Edges bend towards their new end, either along their whole length or only near it. If an edge starts and ends there,
// only its ends move.
TEST_F(WireBodyReducer, BendsWires) {
  Points upright;
  for (int k = 0; k <= 8; ++k) upright.emplace_back(0, 0.5 * k, 0);
  ZEOEdge* bar = Connect({{0, 4, 0}, {0.5, 4, 0}});
  ZEOVertex *left = bar->GetStartVertex(), *right = bar->GetEndVertex();
  ZEOBody* network = kit.CreateBodyFromListOfCells(
      {Connect(upright, nullptr, left), Connect({{0, 4, 0}, {-3, 4, 0}, {0, 7, 0}, {0, 4, 0}}, left, left), bar,
       Connect({{0.5, 4, 0}, {3, 5, 0}}, right), Connect({{0.5, 4, 0}, {3, 3, 0}}, right)});
  for (const bool isLimited : {false, true}) {
    ZEOQDPolyWireBodyReducerTopOper* oper = Create(network, 1);
    oper->SetTransfoModeNoLimit();
    if (isLimited) oper->SetImpactLimitDistance(1.2);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), 4);
    ZEOListValZEOMathPoint points;
    static_cast<ZEOWire&>(*result->GetDomain(1)).GetEdge(1)->GetPolyCurve()->GetPoints(&points);
    ASSERT_GE(points.Size(), 9);
    const auto isMoved = [](const ZEOMathPoint& point) { return point.GetX() > 0.01; };
    EXPECT_NEAR(points.Last().GetX(), 0.25, 1e-9);
    EXPECT_TRUE(isMoved(points[points.Size() - 1]));
    EXPECT_EQ(isMoved(points[5]), !isLimited);
  }
}

// The third junction is only near the other two when these are merged. A further pass only follows if moved wires cross
// others in the plane, here the last one.
TEST_F(WireBodyReducer, GoesOnAfterARepair) {
  const ZEOMathPoint a(0, 0, 0), b(0.9, 0, 0), c(0.45, 0.95, 0);
  ZEOBody* network = MakeWires({{a, {-3, 0, 0}},
                                {a, {-3, -3, 0}},
                                {b, {4, 0, 0}},
                                {b, {4, -3, 0}},
                                {c, {-3, 4, 0}},
                                {c, {3, 4, 0}},
                                {a, b},
                                {a, c},
                                {{-1, -1.1, 0}, {-1, -1.5, 0}}});
  const struct {
    bool isPlanar;
    int nbPasses, nbWires;
  } cases[] = {{false, 1, 8}, {false, 9, 8}, {true, 1, 10}, {true, 2, 9}, {true, 9, 9}};
  for (const auto& [isPlanar, nbPasses, nbWires] : cases) {
    SCOPED_TRACE(testing::Message() << nbPasses << (isPlanar ? " passes in the plane" : " passes"));
    ZEOQDPolyWireBodyReducerTopOper* oper = Create(network, 1);
    oper->SetNbMaxIterations(nbPasses);
    if (isPlanar) oper->SetRefMathPlane(ZEOMathPlane({0, 0, 0}, ZEOMathK));
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetNbDomains(), nbWires);
    for (ZEOCell* edge : result->GetCells(1)) {
      EXPECT_TRUE(network->GetCells(1).Locate(edge) > 0 || ComesFrom(*edge, network->GetCells(1)));
    }
  }
}

// A wire that is longer than the distance is also removed if its ends are merged, and nothing is left of it.
TEST_F(WireBodyReducer, LeavesNoEmptyWires) {
  const ZEOMathPoint a(0, 0, 0), b(0.9, 0, 0), c(1.6, 0.3, 0);
  ZEOBody* network = MakeWires({{a, {-3, 0, 0}}, {b, {1, -4, 0}}, {c, {4, 3, 0}}, {a, b}, {b, c}, {a, c}});
  ZEOBody* result = Run(Create(network, 1));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetNbDomains(), 3);
}

TEST_F(WireBodyReducer, HasNoResultWithoutWires) {
  const ZEOMathPoint a(0, 0, 0), b(0.5, 0, 0), c(0, 0.5, 0), d(0.2, 0.2, 0);
  const int nbObjects = factory->GetNbObjects();
  ZEOBody* network = MakeWires({{a, b, c, a}, {a, d, b}, {c, d}});
  const int nbOwn = factory->GetNbObjects() - nbObjects;
  EXPECT_FALSE(Run(Create(network, 1)));
  EXPECT_EQ(factory->GetNbObjects(), nbObjects + nbOwn);
}

TEST_F(WireBodyReducer, RefusesOtherBodies) {
  ZEOBody* cube = MakeBody(factory, support::MakeCube(1));
  EXPECT_FALSE(ZEOCreatePolyhedralWireBodyReducer(factory.Get(), nullptr, cube, 0));
  EXPECT_FALSE(ZEOCreatePlanarPolyWireBodyReducer(factory.Get(), nullptr, nullptr));
}

}  // namespace
