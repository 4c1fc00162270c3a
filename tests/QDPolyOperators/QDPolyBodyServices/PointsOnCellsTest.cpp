/*
 * Checks points on vertices and edges, and sets of points on one edge: how they compare, find
 * their edge, sort, and survive being written to a record and read back. The fixture builds small
 * edges, and the `On` overloads turn a vertex, a bar with a length, or a polyline point number
 * into a cell point. Bars and polyline points count from 1 in the direction of the curve, which
 * may run against the edge. The record tests depend on reading the fields in the order in which
 * they were written.
 */
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "ToolKitTest.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

using testing::ElementsAre;

using Point = ZEORef<ZEOQDPolyCellPoint>;

class PointsOnCells : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  static Point On(ZEOVertex* vertex) { return Point(new ZEOQDPolyVertexPoint(*vertex)); }
  // The length is measured from the start of the bar. Bar 2 of `edge` runs from x = 1 to x = 3, so
  // length 1.995 is at x = 2.995.
  static Point On(ZEOEdge* edge, int bar, double length) {
    return Point(new ZEOQDPolyEdgePointParameter(*edge, ZEOCrvParam(edge->GetPolyCurve(), bar, length)));
  }
  static Point On(ZEOEdge* edge, int position) { return Point(new ZEOQDPolyEdgePointPosition(*edge, position)); }

  // Edges along their curve and against it.
  ZEOEdge* edge = MakeEdge({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}});
  // The curve gets the points in reverse, so its positions 1, 2 and 3 are at x = 6, 4 and 3.
  // `edge` has to be declared before this member, which takes its end vertex.
  ZEOEdge* reversed = MakeEdge({{3, 0, 0}, {4, 0, 0}, {6, 0, 0}}, edge->GetEndVertex(), At({6, 0, 0}), -1);
  ZEOVertex* middle = edge->GetEndVertex();
  ZEOEdge* closed = MakeEdge({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}}, middle, middle);
};

TEST_F(PointsOnCells, SamePlace) {
  const double tolerance = 0.01;
  // The near parameters are at x = 0.995 and x = 1.002, so their gap of 0.007 is within the
  // tolerance. A vertex and an edge point 0.005 away from it stay different even with the
  // tolerance.
  const struct {
    const char* name;
    Point first, second;
    bool exactly, nearly;
  } cases[] = {
      {"vertex and end of edge", On(middle), On(edge, 3, 0), true, true},
      {"vertex and last position", On(middle), On(edge, 3), true, true},
      {"vertex and near place", On(middle), On(edge, 2, 1.995), false, false},
      {"parameter and position", On(edge, 2, 0), On(edge, 2), true, true},
      {"near parameters", On(edge, 1, 0.995), On(edge, 2, 0.002), false, true},
      {"neighbours at their vertex", On(edge, 3, 0), On(reversed, 3, 0), true, true},
      {"neighbours near their vertex", On(edge, 2, 1.995), On(reversed, 2, 1.995), false, true},
      {"positions of neighbours", On(edge, 3), On(reversed, 3), true, true},
      {"other end of neighbour", On(edge, 3), On(reversed, 1), false, false},
      {"positions", On(edge, 2), On(edge, 3), false, false},
      {"ends of closed edge", On(closed, 1, 0), On(middle), false, false},
  };
  for (const auto& [name, first, second, exactly, nearly] : cases) {
    EXPECT_EQ(first->IsEquivalentTo(*second), exactly) << name;
    EXPECT_EQ(second->IsEquivalentTo(*first), exactly) << name;
    EXPECT_EQ(first->IsEquivalentTo(*second, &tolerance), nearly) << name;
  }
  // The curve starts at position 1, but the edge ends there because its orientation is -1.
  EXPECT_EQ(On(reversed, 1)->GetEquivalentVertex(), reversed->GetEndVertex());
  ZEOMathPoint place;
  EXPECT_TRUE(On(reversed, 2)->GetMathPoint(place));
  EXPECT_THAT(place, IsNear(4, 0, 0));
}

TEST_F(PointsOnCells, Supports) {
  ZEOListValZEOCrvParam params;
  EXPECT_EQ(On(edge, 2)->GetEdgeSupport(&params), edge);
  EXPECT_EQ(params.Size(), 1);
  // The curve has three points, so position 4 can't be turned into a parameter.
  EXPECT_FALSE(On(edge, 4)->GetEdgePointSupport(params[1]));
  const ZEORef<ZEOQDPolySetOfEdgePtPositions> sound(new ZEOQDPolySetOfEdgePtPositions(*edge, {3, 1})),
      outside(new ZEOQDPolySetOfEdgePtPositions(*edge, {1, 4}));
  sound->GetEdgeSupport(&params);
  ASSERT_EQ(params.Size(), 2);
  EXPECT_EQ(params[1].GetParam(), 3);
  // One position out of range empties the whole list, while the edge is still returned. A caller
  // must check the size too.
  EXPECT_EQ(outside->GetEdgeSupport(&params), edge);
  EXPECT_EQ(params.Size(), 0);
}

TEST_F(PointsOnCells, OrderAlongEdge) {
  const auto sort = [](const std::vector<Point>& points) {
    ZEORawCollPV list, sorted;
    // The list holds raw pointers, so `points` must keep the objects alive until the sort is done.
    for (const Point& point : points) list.Append(point->SafeCastToEdgePoint());
    ZEORawCollint ranks;
    EXPECT_EQ(ZEOQDPolyEdgePoint::SortListOfEdgePoints(list, sorted, nullptr, &ranks), S_OK);
    // A rank is the place in the input, counted from 1, of the point that was sorted to place i.
    for (int i = 1; i <= ranks.Size(); ++i) EXPECT_EQ(sorted[i], list[ranks[i]]);
    return ranks;
  };
  const Point start = On(edge, 1, 0.5), same = On(edge, 1, 0.5), end = On(edge, 2, 0.5);
  // Equal points keep their input order: 1 comes before 3.
  EXPECT_THAT(sort({start, end, same}), ElementsAre(1, 3, 2));
  EXPECT_THAT(sort({end, On(edge, 3), start, On(edge, 1)}), ElementsAre(4, 3, 1, 2));
  // The order follows the edge, not its curve. The points are at x = 5.5, 4 and 3.5, and the edge
  // starts at x = 3.
  EXPECT_THAT(sort({On(reversed, 1, 0.5), On(reversed, 2), On(reversed, 2, 0.5)}), ElementsAre(3, 2, 1));
  EXPECT_THAT(sort({end, On(reversed, 1)}), ElementsAre(1, 2));
}

// Points are read as they were written, even if the record is replayed at another size.
TEST_F(PointsOnCells, RecordsKeepPoints) {
  const ZEOListValZEOCrvParam params{ZEOCrvParam(edge->GetPolyCurve(), 1, 0.5),
                                     ZEOCrvParam(edge->GetPolyCurve(), 3, 0)};
  const ZEORef<ZEOQDPolyPointDataOnCell> written[] = {
      ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyVertexPoint(*middle)),
      ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyEdgePointParameter(*edge, params[1])),
      ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolyEdgePointPosition(*edge, 2)),
      ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolySetOfEdgePtParameters(*edge, params)),
      ZEORef<ZEOQDPolyPointDataOnCell>(new ZEOQDPolySetOfEdgePtPositions(*edge, {1, 3}))};
  // Parameters are printed as lengths from the start of the curve, after scaling by 2: 0.5 becomes
  // 1, and point 3 at length 3 becomes 6. Positions don't change with the scale.
  const char* dumps[] = {"#", " param=     1 ", " position= 2 ", " ( 2 param =      1 ,      6 ) ",
                         " ( 2 pos =  1 ,  3 ) "};
  ZEOKVXStream stream;
  {
    ZEOIKVXObject* body = kit.CreateBodyFromListOfCells({edge});
    stream.WriteGeometryK2(&body, 1, "Body");
    ZEOQDPolyRecord record(stream, 1);
    for (const auto& point : written) point->Stream(record);
  }
  stream.Rewind();

  // The replay scale is static. It is set just for the construction of `scaling` and then put back
  // to 1, so that it doesn't reach other tests.
  ZEOKVXTQBScaleManager::SetReplayScale(2);
  ZEOKVXTQBScaleManager scaling;
  ZEOKVXTQBScaleManager::SetReplayScale(1);
  scaling.SetFactory(stream.ReadGeometryK2("Body")->GetContainer());
  ASSERT_TRUE(scaling.ApplyScale());
  ZEOQDPolyRecord record(stream, 1, scaling);
  for (int i = 0; i < 5; ++i) {
    const ZEORef<ZEOQDPolyPointDataOnCell> read(ZEOQDPolyPointDataOnCell::Unstream(record));
    ASSERT_TRUE(read) << i;
    EXPECT_EQ(read->GetType(), i + 1);
    // The cell must come from the scaled copy, not from the body that was read from the stream.
    EXPECT_EQ(read->GetCell().GetContainer(), scaling.GetScaledFactory());
    ZEOUnicodeString text;
    ZEOKVXOutput out(text);
    read->Dump(out);
    EXPECT_TRUE(text.SearchSubString(dumps[i]) > 0) << text.CStr();
  }
}

TEST_F(PointsOnCells, BadRecords) {
  // Each case spoils one thing in a record of version 1. The two set types also get a count that
  // is negative or far larger than the data in the stream.
  const struct {
    const char* name;
    short version, type;
    ZEOIKVXObject* cell;
    int count;
  } cases[] = {{"version", 2, 1, middle, 0},      {"vertex as edge point", 1, 2, middle, 0},
               {"edge as vertex", 1, 1, edge, 0}, {"unknown type", 1, 6, edge, 0},
               {"no cell", 1, 2, nullptr, 0},     {"count", 1, 5, edge, 1 << 30},
               {"negative count", 1, 4, edge, -1}};
  for (const auto& [name, version, type, cell, count] : cases) {
    ZEOKVXStream stream;
    ZEOIKVXObject* object = cell;
    stream.WriteShort("", version);
    stream.WriteShort("", type);
    stream.WriteGeometryK2(&object, 1, "");
    stream.WriteLong("", count);
    stream.Rewind();
    const ZEOKVXTQBScaleManager scaling;
    ZEOQDPolyRecord record(stream, 1, scaling);
    EXPECT_FALSE(ZEOQDPolyPointDataOnCell::Unstream(record)) << name;
  }
}

}  // namespace
