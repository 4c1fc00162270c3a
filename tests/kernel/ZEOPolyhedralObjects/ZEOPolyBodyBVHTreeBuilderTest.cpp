/*
 * Checks the search trees built from polyhedral bodies, and the filter that thins two sets of
 * elements down to where they are near each other. The tree tests run a nearest-element search in
 * which boxes rule out far places, exact distances decide among the rest and ranks settle ties.
 * The trees are searched after the body's reference has been released.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

namespace {

// Returns the nearest element, or that of the lowest cell if several are equally near.
int FindNearest(const ZEOBVHTree& tree, const ZEOMathPoint& p, double& square) {
  int nearest = -1;
  square = std::numeric_limits<double>::infinity();
  // `square` is both the limit given to the search and the value that the callback lowers. A box
  // is never farther away than its contents, so a box beyond the limit can be skipped.
  tree.GetBoxes().FindSmallest(
      square, [&](const ZEOMathBox& box) { return box.SquareDistanceTo(p); },
      [&](int place) {
        const ZEOBVHTree::Element& element = tree.GetElement(place);
        double weights[3];
        // For anything but a triangle, the kind serves as the index of the segment's second end. A
        // kind of 0 thus gives a segment of no length, a point.
        const double found =
            element.kind == ZEOBVHTree::Triangle
                ? ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(p, element.p, weights)
                : ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(p, element.p[0], element.p[element.kind], 0);
        // At equal distance the lower rank wins, whatever the order of visits. The test of
        // `nearest` keeps GetRank from being asked about place -1.
        if (found > square || (found == square && nearest >= 0 && tree.GetRank(nearest) < tree.GetRank(place))) return;
        square = found;
        nearest = place;
      });
  return nearest;
}

TEST(ZEOPolyBodyBVHTreeBuilder, NamesTheLowestCellAtAPlace) {
  ZEORef<ZEOPolyBody> body = support::MakePolyBody(support::MakeCube(2));
  const ZEOMathTransformation moved(ZEOMathVector(10, 0, 0));
  ZEORef<ZEOBVHTree> all, faces;
  ZEOPolyBodyBVHTreeBuilder builder(1, 2, 100, 0.0);
  ASSERT_EQ(builder.Run(body.Get(), &moved, 0, all.Out(), 0), S_OK);
  ASSERT_EQ(builder.Run(body.Get(), nullptr, 1, faces.Out(), 0), S_OK);
  EXPECT_EQ(all->GetNbElements(), 8 + 12 + 12);
  EXPECT_EQ(faces->GetNbElements(), 12);
  body.Reset();  // the trees keep what they need

  struct Case {
    ZEOMathPoint point;
    int dimension;
    double distance;
  };
  // The moved cube spans 9 to 11 in x and -1 to 1 in y and z. From (13, 0.25, 3) the nearest spot
  // is (11, 0.25, 1), at sqrt(4 + 4). It lies on an edge and on triangles alike, so the tie rule
  // must pick the edge.
  for (const Case& c :
       {Case{{10.5, 0.25, 4}, 2, 3}, Case{{13, 0.25, 3}, 1, std::sqrt(8)}, Case{{12, 2, 2}, 0, std::sqrt(3)}}) {
    double square;
    const ZEOBVHTree::Element& element = all->GetElement(FindNearest(*all, c.point, square));
    EXPECT_EQ(static_cast<ZEOPolyCell*>(element.cell)->GetDimension(), c.dimension);
    EXPECT_DOUBLE_EQ(square, c.distance * c.distance);
  }
  double square;
  const ZEOBVHTree::Element& element = faces->GetElement(FindNearest(*faces, {2, 2, 2}, square));
  int vertices[3];
  EXPECT_EQ(static_cast<ZEOIPolyMesh*>(element.support)->GetTriangle(element.index, vertices), S_OK);

  // Starts non-null, so that the last check proves that a failed Run clears its output.
  ZEOBVHTree* none = faces.Get();
  EXPECT_EQ(builder.Run(nullptr, nullptr, 1, none, 0), E_FAIL);
  EXPECT_EQ(none, nullptr);
}

// A ball in a room, just above its floor.
TEST(ZEOBVHElements, OnlyWhatIsNearStays) {
  const auto add = [](const support::Triangles& mesh, ZEOBVHElements& elements) {
    const ZEORef<ZEOPolyBody> body = support::MakePolyBody(mesh);
    for (int i = 1; i <= body->GetNbFaces(); ++i)
      elements.AddMesh(body->GetFace(i), *body->GetFace(i)->GetSurface()->GetMesh());
    return elements.Get().size();
  };
  ZEOBVHElements ball, room;
  const std::size_t nbInBall = add(support::MakeSphere(10, 5000).Move(0, 0, 10.1), ball);
  const std::size_t nbInRoom = add(support::MakeTiledCube(30, 20, 0).Move(0, 0, 15), room);
  // The room is then compared with what is left of the ball, not with the whole ball.
  ball.KeepNearestTo(room.Get(), 0.01);
  room.KeepNearestTo(ball.Get(), 0.01);
  EXPECT_LT(ball.Get().size(), nbInBall / 5);
  EXPECT_LT(room.Get().size(), nbInRoom / 5);
  const auto isAtFloor = [](const ZEOBVHTree::Element& element) {
    return element.p[0].DistanceTo({0, 0, 0}) < 1.5 && std::abs(element.p[0].GetZ() - element.p[1].GetZ()) < 0.1;
  };
  // An empty result would pass the size checks, so these ask that the parts near the floor
  // survive.
  EXPECT_TRUE(std::ranges::any_of(ball.Get(), isAtFloor));
  EXPECT_TRUE(std::ranges::any_of(room.Get(), isAtFloor));
}

}  // namespace
