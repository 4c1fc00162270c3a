/*
 * Places on a wire, given by a vertex or by a position on an edge, are compared, sorted, measured
 * and asked for their tangents. The fixture builds a triangle with sides 3, 4 and 5. Its first two
 * edges form the open wire of length 7, and all three the closed one of length 12. Positions on
 * edges refer to the curve, while order, lengths and tangents follow the wire, so edges used
 * backwards are where the two differ.
 */
#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"

#include "ToolKitTest.h"

namespace {

using testing::ElementsAre;

using Point = ZEORef<ZEOQDPolyPointOnWire>;

// From (0, 0, 0) over (3, 0, 0) and (3, 4, 0); the second edge is used backwards, and the third one, which closes the
// wire, runs against its curve.
class PointOnWire : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  // `bar` and `length` are counted along the curve of the edge, from the start of this bar. The
  // orientation is read from the wire.
  Point OnEdge(ZEOWire& wire, int rank, int bar, double length) {
    short orientation = 1;
    ZEOEdge& edge = *wire.GetEdge(rank, &orientation);
    const ZEOCrvParam param(edge.GetPolyCurve(), bar, length);
    return Point(ZEOQDPolyPointOnWire::CreatePointOnWireEdge(wire, edge, param, rank, orientation));
  }
  // Rank 0 is the start of the wire. In a closed wire the first and the last rank mean the same
  // vertex but different places.
  static Point OnVertex(ZEOWire& wire, int rank) {
    return Point(ZEOQDPolyPointOnWire::CreatePointOnWireVertex(wire, *wire.GetVertex(rank), rank));
  }
  ZEOWire& MakeWire(const ZEOListPtrZEOEdge& edges, const std::vector<short>& orientations) {
    ZEOWire& wire = *polyFactory.CreateWire();
    for (int i = 1; i <= edges.Size(); ++i) wire.AddCell(*edges[i], orientations[i - 1]);
    return wire;
  }

  // The edges share vertices, and each takes them from the ones before. The order of these members
  // is therefore also the order in which they must be built.
  ZEOEdge* first = MakeEdge({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}});
  ZEOEdge* second = MakeEdge({{3, 4, 0}, {3, 0, 0}}, At({3, 4, 0}), first->GetEndVertex());
  ZEOEdge* third = MakeEdge({{3, 4, 0}, {0, 0, 0}}, second->GetStartVertex(), first->GetStartVertex(), -1);
  ZEOWire& open = MakeWire({first, second}, {1, -1});
  ZEOWire& closed = MakeWire({first, second, third}, {1, -1, 1});
};

TEST_F(PointOnWire, OrderAndLengths) {
  // In the order of the wire, with the lengths from its start.
  const struct {
    // On the second edge, 3 along the curve is 1 before its end. The wire passes this edge
    // backwards, so the place is at 3 + 1 = 4.
    Point point;
    double length;
  } places[] = {{OnVertex(closed, 0), 0},     {OnEdge(closed, 1, 1, 0.5), 0.5}, {OnEdge(closed, 1, 2, 1), 2},
                {OnVertex(closed, 1), 3},     {OnEdge(closed, 2, 1, 3), 4},     {OnEdge(closed, 2, 1, 1), 6},
                {OnEdge(closed, 3, 1, 4), 8}, {OnEdge(closed, 3, 1, 1), 11},    {OnVertex(closed, 3), 12}};
  constexpr int count = std::size(places);
  for (int i = 0; i < count; ++i) {
    EXPECT_DOUBLE_EQ(places[i].point->ComputeLengthFromStart(), places[i].length) << i;
    EXPECT_DOUBLE_EQ(places[i].point->ComputeLengthToEnd(), 12 - places[i].length) << i;
    for (int k = 0; k < count; ++k) {
      // The table is sorted, so comparing the indices gives the expected order.
      const int order = i < k ? -1 : i > k ? 1 : 0;
      EXPECT_EQ(ZEOQDPolyPointOnWire::CompareLocationsOfPointsOnWire(*places[i].point, *places[k].point), order);
      double length = 7;
      EXPECT_EQ(places[i].point->ComputeLengthFromLeftPointOnWire(*places[k].point, length), S_OK);
      // Measured forwards from the left point, round the closed wire if needed: from 2 to 0.5 it
      // is 0.5 - 2 + 12 = 10.5.
      EXPECT_DOUBLE_EQ(length, places[i].length - places[k].length + (order < 0 ? 12 : 0));
    }
  }
  double length = 7;
  // An open wire offers no way round, and points on different wires have no distance.
  EXPECT_EQ(OnEdge(open, 1, 1, 0)->ComputeLengthFromLeftPointOnWire(*OnVertex(open, 2), length), E_FAIL);
  EXPECT_EQ(OnVertex(open, 2)->ComputeLengthFromLeftPointOnWire(*OnVertex(closed, 0), length), E_FAIL);
}

TEST_F(PointOnWire, SortsAlongTheWire) {
  // `near` lies 0.0001 behind `early`. Places this close count as equal and keep their order from
  // the input, so `near` stays in front.
  const Point late = OnEdge(open, 2, 1, 1), early = OnEdge(open, 1, 1, 0.5), near = OnEdge(open, 1, 1, 0.5001);
  ZEORawCollPV sorted;
  ZEOQDPolyPointOnWire::SortListOfPointsOnWire({late.Get(), near.Get(), early.Get()}, sorted);
  EXPECT_THAT(sorted, ElementsAre(near.Get(), early.Get(), late.Get()));
}

TEST_F(PointOnWire, Tangents) {
  // An end of the open wire has one direction. Where the closed wire closes, both are returned
  // even if one side is asked for, the arriving one first. Inside a straight edge both sides give
  // the same direction.
  const struct {
    Point point;
    bool bothSides;
    std::vector<ZEOMathDirection> expected;
  } cases[] = {{OnVertex(open, 0), false, {{1, 0, 0}}},
               {OnVertex(open, 2), false, {{0, 1, 0}}},
               {OnVertex(open, 1), true, {{1, 0, 0}, {0, 1, 0}}},
               {OnVertex(closed, 0), false, {{-3, -4, 0}, {1, 0, 0}}},
               {OnVertex(closed, 3), true, {{-3, -4, 0}, {1, 0, 0}}},
               {OnEdge(closed, 3, 1, 2), false, {{-3, -4, 0}}},
               {OnEdge(open, 1, 2, 0), true, {{1, 0, 0}, {1, 0, 0}}}};
  for (const auto& [point, bothSides, expected] : cases) {
    ZEOMathDirection directions[2];
    int count = 7;
    EXPECT_EQ(point->RetrieveTangentDirections(bothSides, directions, count), S_OK);
    // The loop indexes `expected` up to `count`, so a wrong count must stop the test here.
    ASSERT_EQ(count, expected.size());
    for (int i = 0; i < count; ++i) {
      EXPECT_THAT(directions[i], IsNear(expected[i].GetX(), expected[i].GetY(), expected[i].GetZ()));
    }
  }

  // Both bars of a corner, in the order in which the wire passes them.
  ZEOEdge* corner = MakeEdge({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  ZEOWire& backwards = MakeWire({corner}, {-1});
  ZEOMathDirection directions[2];
  int count = 0;
  // The place is the corner (1, 0, 0). Passed backwards, the wire comes down from (1, 1, 0) and
  // then goes on to the origin.
  EXPECT_EQ(OnEdge(backwards, 1, 2, 0)->RetrieveTangentDirections(1, directions, count), S_OK);
  ASSERT_EQ(count, 2);
  EXPECT_THAT(directions[0], IsNear(0, -1, 0));
  EXPECT_THAT(directions[1], IsNear(-1, 0, 0));
}

}  // namespace
