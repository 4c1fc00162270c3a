/*
 * Compares two polyline edges along a direction and checks how far each covers the other and how
 * far apart they are. An edge is made from a list of points, a matching from two edges and a
 * direction, and its answers are read after a run. The diagnosis is 2 for an edge that is matched
 * entirely, 1 for a part, 0 for nothing, and -1 before a run or after a failed one. Distances come
 * with a sign, counted from source to image along the direction, and without one.
 */
#include "projection/ZEOQDPolyDirProjectEdgeMatching.h"

#include <gtest/gtest.h>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using Points = ZEOListValZEOMathPoint;

namespace {

// The list counts from 1, and its first and last points become the vertices. A closed polyline
// thus gets two vertices at one place, not a shared one.
ZEOEdge& MakeEdge(ZEOGeoFactory& factory, const Points& points) {
  ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(&factory);
  const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
  return *kit.CreateEdge(*kit.BuildPolyVertexInSpace(points[1]), *kit.BuildPolyVertexInSpace(points[points.Size()]),
                         *polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points))), 1);
}

}  // namespace

// Each pair is matched along z and, after a rotation, along x.
TEST(ZEOQDPolyDirProjectEdgeMatching, TellsHowEdgesCoverEachOther) {
  const Points bent{{0, 0, 0}, {2, 0, 0}, {4, 2, 0}};
  const struct {
    const char* name;
    Points source, image;
    int sourceDiag, imageDiag;
    // An image that passes through the source has signed distances from -1 to 3, but unsigned ones
    // from 0, because the edges meet in between. Offsets of 0.0005 keep their sign in the first
    // pair and count as 0 in the second. Points of one edge are also measured against bars of the
    // other: the source point at height 1 under a bar at height 5 gives 4.
    double signedMin, signedMax, min, max;
  } cases[] = {
      {"moved along the direction", bent, {{0, 0, 3}, {2, 0, 3}, {4, 2, 3}}, 2, 2, 3, 3, 3, 3},
      {"moved back", bent, {{0, 0, -2}, {2, 0, -1}, {4, 2, -1}}, 2, 2, -2, -1, 1, 2},
      {"reversed", bent, {{4, 2, 3}, {2, 0, 3}, {0, 0, 3}}, 2, 2, 3, 3, 3, 3},
      {"through the source", bent, {{0, 0, -1}, {2, 0, 1}, {4, 2, 3}}, 2, 2, -1, 3, 0, 3},
      {"within the resolution", bent, {{0, 0, 0.0005}, {2, 0, 0}, {4, 2, -0.0005}}, 2, 2, -0.0005, 0.0005, 0, 0},
      {"with other points", bent, {{0, 0, 1}, {1, 0, 1}, {2, 0, 1}, {3, 1, 1}, {4, 2, 1}}, 2, 2, 1, 1, 1, 1},
      {"with fewer points", {{0, 0, 0}, {1, 0, 1}, {2, 0, 0}}, {{0, 0, 5}, {2, 0, 5}}, 2, 2, 4, 5, 4, 5},
      {"fewer points, reversed", {{0, 0, 0}, {1, 0, 1}, {2, 0, 0}}, {{2, 0, 5}, {0, 0, 5}}, 2, 2, 4, 5, 4, 5},
      {"the middle alone", bent, {{1, 0, 1}, {2, 0, 1}, {3, 1, 1}}, 1, 2, 1, 1, 1, 1},
      {"the middle alone, reversed", bent, {{3, 1, 1}, {2, 0, 1}, {1, 0, 1}}, 1, 2, 1, 1, 1, 1},
      {"within one bar", bent, {{1.5, 0, 1}, {1, 0, 1}, {0.5, 0, 1}}, 1, 2, 1, 1, 1, 1},
      {"with a point beside", bent, {{0, 0, 1}, {1, 1, 1}, {2, 0, 1}, {4, 2, 1}}, 2, 1, 1, 1, 1, 1},
      {"round and back to the start",
       {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}},
       {{0, 0, 1}, {2, 0, 1}, {2, 2, 1}, {0, 0, 1}},
       2,
       2,
       1,
       1,
       1,
       1},
      {"round and back, reversed",
       {{0, 0, 0}, {2, 0, 1}, {2, 2, 2}, {0, 2, 3}, {0, 0, 0}},
       {{0, 0, 5}, {0, 2, 8}, {2, 2, 7}, {2, 0, 6}, {0, 0, 5}},
       2,
       2,
       5,
       5,
       5,
       5},
  };
  const support::Factory factory;
  for (const auto& each : cases) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << each.name << (isTurned ? ", along x" : ""));
      // Takes the points by value, so the table stays as it is for the second pass. The turn sends
      // z to x, and the shift by 7 applies to both edges, so no distance changes.
      const auto place = [&](Points points) {
        for (ZEOMathPoint& point : points)
          if (isTurned) point = {point.GetZ() + 7, point.GetX(), point.GetY()};
        return points;
      };
      ZEOQDPolyDirProjectEdgeMatching matching(MakeEdge(factory, place(each.source)),
                                               MakeEdge(factory, place(each.image)), isTurned ? ZEOMathI : ZEOMathK,
                                               nullptr);
      EXPECT_EQ(matching.GetImageEdgeMatchingDiag(), -1);
      ASSERT_EQ(matching.Run(), S_OK);
      EXPECT_EQ(matching.GetSourceEdgeMatchingDiag(), each.sourceDiag);
      EXPECT_EQ(matching.GetImageEdgeMatchingDiag(), each.imageDiag);
      double min = 0, max = 0;
      EXPECT_EQ(matching.GetSignedProjectionDistances(min, max), S_OK);
      EXPECT_NEAR(min, each.signedMin, 1e-12);
      EXPECT_NEAR(max, each.signedMax, 1e-12);
      EXPECT_EQ(matching.GetProjectionDistances(min, max), S_OK);
      EXPECT_NEAR(min, each.min, 1e-12);
      EXPECT_NEAR(max, each.max, 1e-12);
    }
  }
}

TEST(ZEOQDPolyDirProjectEdgeMatching, TellsWhatDoesNotMatch) {
  const support::Factory factory;
  ZEOEdge& source = MakeEdge(factory, {{0, 0, 0}, {2, 0, 0}});
  // An offset of 5 across the direction leaves nothing to match. That is a valid outcome of the
  // run, and only the question for distances fails.
  ZEOQDPolyDirProjectEdgeMatching beside(source, MakeEdge(factory, {{0, 5, 0}, {2, 5, 0}}), ZEOMathK, nullptr);
  double min = 1, max = 1;
  EXPECT_EQ(beside.Run(), S_OK);
  EXPECT_EQ(beside.GetSourceEdgeMatchingDiag(), 0);
  EXPECT_EQ(beside.GetImageEdgeMatchingDiag(), 0);
  EXPECT_EQ(beside.GetProjectionDistances(min, max), E_FAIL);

  // An edge without curve and vertices makes the run itself fail, so the diagnosis stays at -1.
  ZEOQDPolyDirProjectEdgeMatching empty(source, *factory->CreateEdge(), ZEOMathK, nullptr);
  EXPECT_EQ(empty.Run(), E_FAIL);
  EXPECT_EQ(empty.GetImageEdgeMatchingDiag(), -1);
}
