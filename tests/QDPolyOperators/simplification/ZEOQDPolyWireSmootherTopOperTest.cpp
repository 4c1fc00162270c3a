/*
 * Smooths small wires whose result can be foreseen, and compares the new points with bounds and
 * with the input. The fixture builds the wires and the operator, and Run returns the new body, or
 * null where the operator refuses. Images of edges and wires are asked for in the callback passed
 * to Run, after EnableGeometryMapping has been called on the operator. The point numbers returned
 * there count from 1, while the vectors of points used beside them count from 0.
 */
#include "public/ZEOQDPolyWireSmootherTopOper.h"

#include "QDPolyOperators/planar/PlanarTest.h"

namespace {

class WireSmoother : public PlanarTest {
 protected:
  // Makes bars along x. The points between them lie alternately above and below the axis.
  static Points MakeZigzag(int nbBars, double height) {
    // There is one point more than bars, at x = 0 to nbBars. Both ends lie on the axis, and odd
    // points get `height`, even ones its opposite. A negative height therefore gives the mirrored
    // zigzag with the same ends.
    Points points;
    for (int k = 0; k <= nbBars; ++k) {
      points.emplace_back(k, k == 0 || k == nbBars ? 0 : k % 2 ? height : -height, 0);
    }
    return points;
  }
  ZEOQDPolyWireSmootherTopOper* Create(ZEOBody* body, bool isPlanar = false) {
    return ZEOCreatePolyWireSmootherTopOper(factory.Get(), NewTopData(), body, isPlanar);
  }
  static Points GetPoints(const ZEOEdge& edge) {
    ZEOListValZEOMathPoint points;
    edge.GetPolyCurve()->GetPoints(&points);
    return {points.begin(), points.end()};
  }
  // Cells are numbered from 1 in the order of the result's list. The cast isn't checked, but cells
  // of dimension 1 are edges.
  static ZEOEdge& GetEdge(const ZEOBody& body, int number) { return static_cast<ZEOEdge&>(*body.GetCells(1)[number]); }
};

// The inner points lie 0.4 off the axis. A deviation of 0.5 lets them reach it, so the length
// falls from about 50.8 to less than 40.1. With 0.2 they must stop on the way, and the wire merely
// becomes shorter.
TEST_F(WireSmoother, DrawsZigzagsStraight) {
  const Points zigzag = MakeZigzag(40, 0.4);
  ZEOBody* body = kit.CreateBodyFromListOfCells({Connect(zigzag)});
  for (const double deviation : {0.5, 0.2}) {
    for (const bool decimates : {false, true}) {
      ZEOQDPolyWireSmootherTopOper* oper = Create(body);
      oper->SetChordalDeviation(deviation);
      oper->EnableGeometryMapping();
      if (decimates) oper->EnableOutputDecimation();
      ZEORawCollint before, after;
      ZEOEdge* image = nullptr;
      ZEOBody* result = Run(oper, [&] { image = oper->GetEdgeImage(GetEdge(*body, 1), &before, &after); });
      ASSERT_TRUE(result);
      ASSERT_EQ(image, &GetEdge(*result, 1));
      EXPECT_TRUE(ComesFrom(*image, body->GetCells(1)));
      EXPECT_LT(support::GetLength(*result), deviation > 0.4 ? 40.1 : support::GetLength(*body));
      const Points points = GetPoints(*image);
      // Decimation drops points only where the wire has become straight. After a deviation of 0.2
      // the zigzag remains, and with it its 41 points.
      EXPECT_EQ(decimates && deviation > 0.4, points.size() < zigzag.size());
      for (const ZEOMathPoint& point : points) EXPECT_LT(std::fabs(point.GetY()), deviation > 0.4 ? 0.03 : 0.4);
      // Without this, an empty mapping would let the loop below pass unnoticed.
      ASSERT_GT(before.Size(), 1);
      for (int k = 1; k <= before.Size(); ++k) {
        EXPECT_LE(zigzag[before[k] - 1].DistanceTo(points[after[k] - 1]), deviation + 1e-9);
      }
    }
  }
}

TEST_F(WireSmoother, StopsWhenSmoothEnough) {
  ZEOBody* body = kit.CreateBodyFromListOfCells({Connect(MakeZigzag(40, 0.4))});
  double heights[2];
  for (const bool isCoarse : {false, true}) {
    ZEOQDPolyWireSmootherTopOper* oper = Create(body);
    // A larger angle is reached sooner, so smoothing ends earlier and the second point, which
    // starts at 0.4, stays higher.
    oper->SetMaxAngleStopCriterion(isCoarse ? 3 : 0.01);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    heights[isCoarse] = GetPoints(GetEdge(*result, 1))[1].GetY();
  }
  EXPECT_LT(heights[0], heights[1]);
}

// Long bars are divided. Each new point belongs to the nearer end of its bar, and one in the middle to both ends.
TEST_F(WireSmoother, CutsLongBars) {
  ZEOBody* body = kit.CreateBodyFromListOfCells({Connect({{0, 0, 0}, {3, 0, 0}, {4, 0, 0}})});
  ZEOQDPolyWireSmootherTopOper* oper = Create(body);
  oper->EnableInputSubdivision(1e-9);
  // The later call replaces the earlier one. With 1e-9 the wire would get billions of points, not
  // six.
  oper->EnableInputSubdivision(1);
  oper->EnableGeometryMapping();
  ZEORawCollint before, after;
  ZEOBody* result = Run(oper, [&] { oper->GetEdgeImage(GetEdge(*body, 1), &before, &after); });
  ASSERT_TRUE(result);
  EXPECT_EQ(GetPoints(GetEdge(*result, 1)).size(), 6u);
  // The bar of length 3 is cut into four and the bar of length 1 stays whole, which makes six
  // points. New point 3 is the middle of the long bar, so it appears twice, with old points 1 and
  // 2.
  EXPECT_EQ(before, (ZEORawCollint{1, 1, 1, 2, 2, 2, 3}));
  EXPECT_EQ(after, (ZEORawCollint{1, 2, 3, 3, 4, 5, 6}));
}

TEST_F(WireSmoother, LeavesBarsAlone) {
  ZEOBody* body = MakeWires({Rectangle(0, 0, 4, 4)});
  // The same pointer is expected, not an equal copy.
  EXPECT_EQ(Run(Create(body, true)), body);
}

// The two sides of a narrow loop become one edge. Its wire remains, and so does the wire that ends there.
TEST_F(WireSmoother, MergesEdges) {
  // The zigzags mirror each other and share both end vertices, so opposite points are at most
  // 0.003 apart.
  Points upper = MakeZigzag(20, 0.0015), lower = MakeZigzag(20, -0.0015);
  ZEOEdge* first = Connect(upper);
  ZEOEdge* second = Connect(lower, first->GetStartVertex(), first->GetEndVertex());
  ZEOEdge* tail = Connect({{20, 0, 0}, {30, 5, 0}}, first->GetEndVertex());
  ZEOBody* body = kit.CreateBodyFromListOfCells({first, second, tail});
  const int nbObjects = factory->GetNbObjects();
  ZEOQDPolyWireSmootherTopOper* oper = Create(body);
  oper->EnableGeometryMapping();
  ZEORawCollint before, after;
  const ZEOEdge* images[2];
  ZEOWire* wireImage = nullptr;
  ZEOBody* result = Run(oper, [&] {
    wireImage = oper->GetWireImage(static_cast<ZEOWire&>(*body->GetDomain(1)));
    images[0] = oper->GetEdgeImage(*first);
    images[1] = oper->GetEdgeImage(*second, &before, &after);
  });
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(1).Size(), 2);
  EXPECT_EQ(images[0], images[1]);
  EXPECT_EQ(wireImage, result->GetDomain(1));
  ASSERT_EQ(before.Size(), 21);
  // Both sides have 21 points, and each is mapped to the point with its own number on the common
  // edge.
  for (int k = 1; k <= 21; ++k) EXPECT_EQ(before[k], after[k]);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
  // Removing the result must take away whatever the operator had added to the factory.
  factory->Remove(result);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

// Common end vertices alone are no reason to merge: the middle points are 2 apart.
TEST_F(WireSmoother, MergesNoEdgesThatPartOnTheWay) {
  ZEOEdge* first = Connect({{0, 0, 0}, {10, 0, 0}, {20, 0, 0}});
  ZEOEdge* second = Connect({{0, 0, 0}, {10, 2, 0}, {20, 0, 0}}, first->GetStartVertex(), first->GetEndVertex());
  const ZEOBody* result = Run(Create(kit.CreateBodyFromListOfCells({first, second})));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(1).Size(), 2);
}

// An arch that would sink through the top of a post.
TEST_F(WireSmoother, KeepsEdgesApart) {
  Points arch;
  // The arch runs from x = -5 to 5 with its top at y = 5. The post ends at y = 4 below it.
  for (int k = -10; k <= 10; ++k) arch.emplace_back(0.5 * k, 5 - 0.05 * k * k, 0);
  ZEOBody* body = kit.CreateBodyFromListOfCells({Connect(arch), Connect({{0, -1, 0}, {0, 4, 0}})});
  for (const bool isPlanar : {false, true}) {
    ZEOBody* result = Run(isPlanar ? ZEOCreatePlanarPolyWireSmoother(factory.Get(), NewTopData(), body) : Create(body));
    ASSERT_TRUE(result);
    // Index 10 is the arch's top, where k = 0. It sinks in both cases, but only the planar
    // smoother stops it above the post.
    const double top = GetPoints(GetEdge(*result, 1))[10].GetY();
    EXPECT_LT(top, 4.9);
    EXPECT_EQ(top > 4, isPlanar);
  }
}

TEST_F(WireSmoother, RefusesWhatCrosses) {
  ZEOBody* body = kit.CreateBodyFromListOfCells(
      {Connect({{-2, 0, 0}, {0, 0.1, 0}, {2, 0, 0}}), Connect({{0, -2, 0}, {0.1, 0, 0}, {0, 2, 0}})});
  // The two edges cross near (0.1, 0.1). The general smoother accepts this, so the error read
  // below comes from the planar one.
  EXPECT_TRUE(Run(Create(body)));
  EXPECT_FALSE(Run(Create(body, true)));
  EXPECT_STREQ(error->GetMsgId().CStr(), "TopOpInShellFromClosedWireOperator_ERR_6880");
  // A cube has faces and isn't a body of wires, so no operator is created at all.
  EXPECT_FALSE(ZEOCreatePolyhedralWireSmoother(factory.Get(), nullptr, MakeBody(factory, support::MakeCube(1)), 0));
}

}  // namespace
