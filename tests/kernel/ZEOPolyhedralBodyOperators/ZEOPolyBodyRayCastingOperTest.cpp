/*
 * Casts rays at sets of triangulated bodies and checks which bodies are hit and how far away. The
 * fixture builds a tree per mesh and stores it under an id in a common set, which has to be filled
 * before casting. Cast turns the hits of one ray into pairs of id and distance. The second test
 * sends many rays at once, through the bars and vertices of a ball.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRayCastingOper.h"

#include <gmock/gmock.h>

#include <random>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "support/Bodies.h"

using namespace support;

namespace {

const ZEOTolerance Tolerance;

struct RayCasting : testing::Test {
  void Add(int id, const Triangles& mesh, const ZEOMathTransformation* transformation = nullptr) {
    ZEORef<ZEOBVHTree> tree;
    ZEOPolyBodyBVHTreeBuilder(1, 2, 4, 0.0).Run(MakePolyBody(mesh).Get(), nullptr, 0, tree.Out(), 0);
    trees.AddTree(id, tree.Get(), transformation);
  }
  // Returns the bodies that the ray passes, with the distances.
  std::vector<std::pair<int, double>> Cast(const ZEOMathPoint& origin, const ZEOMathVector& direction,
                                           double length = -1.0) const {
    // Stays null if nothing is hit, which yields an empty list. Otherwise the caller owns the
    // hits, so a unique_ptr takes them over.
    ZEOPolyBodyRayCastingIntersection* hits = nullptr;
    EXPECT_EQ(ZEOPolyBodyRayCastingOper(const_cast<ZEOBVHTreeSet*>(&trees), -1, Tolerance)
                  .CastRay(origin, direction, hits, length),
              S_OK);
    const std::unique_ptr<ZEOPolyBodyRayCastingIntersection> owner(hits);
    std::vector<std::pair<int, double>> found;
    if (hits) {
      // The hits object is its own cursor: Begin rewinds it, ++ moves on, and GetBodyId and
      // GetPoint refer to the current hit.
      for (hits->Begin(); !hits->End(); ++*hits)
        found.push_back({hits->GetBodyId(), origin.DistanceTo(hits->GetPoint())});
    }
    return found;
  }
  ZEOBVHTreeSet trees{1, 2, 0};
};

using Hits = std::vector<std::pair<int, double>>;

TEST_F(RayCasting, TellsWhatLiesBehindEachOther) {
  Add(7, MakeCube(2));
  const ZEOMathTransformation moved(ZEOMathVector(10, 0, 0));
  Add(3, MakeCube(4), &moved);
  // The cubes span x from -1 to 1 and from 8 to 12, so from x = -5 the distances are 4, 6, 13 and
  // 17. The direction's length of 2 doesn't scale them.
  EXPECT_EQ(Cast({-5, 0.3, 0.2}, {2, 0, 0}), (Hits{{7, 4}, {7, 6}, {3, 13}, {3, 17}}));
  // The length is a distance, not a multiple of the direction: 5 ends before the far side at 6,
  // whereas 5 * 2 would pass it.
  EXPECT_EQ(Cast({-5, 0.3, 0.2}, {2, 0, 0}, 5), (Hits{{7, 4}}));
  EXPECT_EQ(Cast({-5, 0.3, 0.2}, {-1, 0, 0}), Hits());
  // A direction of length zero is no error and hits nothing.
  EXPECT_EQ(Cast({-5, 0.3, 0.2}, {0, 0, 0}), Hits());
  EXPECT_EQ(Cast({-1, 0.3, 0.2}, {1, 0, 0}, 3), (Hits{{7, 2}}));        // starts on a face
  EXPECT_EQ(Cast({-5, 1, 0.2}, {1, 0, 0}, 9), (Hits{{7, 4}, {7, 6}}));  // runs along a face
  trees.RemoveTree(7);
  EXPECT_EQ(Cast({-5, 0.3, 0.2}, {2, 0, 0}), (Hits{{3, 13}, {3, 17}}));
}

// Rays from the middle of a ball leave it exactly once, also through its bars and vertices.
TEST_F(RayCasting, NeverSlipsBetweenTriangles) {
  const Triangles ball = MakeSphere(3, 20, 30).Turn({1, 2, 3}, 0.7);
  Add(1, ball);
  std::mt19937 random(1);
  std::uniform_real_distribution<double> share(0, 1);
  ZEOMathSetOfPoints origins;
  ZEOMathSetOfVectors directions;
  for (const std::array<int, 3>& corners : ball.corners) {
    const ZEOMathPoint &a = ball.points[corners[0]], &b = ball.points[corners[1]];
    // Aims at the start of the bar, its middle and a random point on it, where neighbouring
    // triangles meet.
    for (const double t : {0.0, 0.5, share(random)}) {
      const int ray = origins.GetSize();
      origins.SetSize(ray + 1);
      directions.SetSize(ray + 1);
      directions.SetVector(ray, ZEOMathVector(a) + t * (b - a));
    }
  }
  ZEOPolyBodyRayCastingIntersections* answers = nullptr;
  ASSERT_EQ(ZEOPolyBodyRayCastingOper(&trees, -1, Tolerance).CastMultipleRays(origins, directions, answers, -1.0, -1),
            S_OK);
  const std::unique_ptr<ZEOPolyBodyRayCastingIntersections> owner(answers);
  for (int ray = 0; ray < origins.GetSize(); ++ray) {
    ZEOPolyBodyRayCastingIntersection* hit = answers->Get(ray);
    ASSERT_TRUE(hit) << ray;
    // The direction ends on the bar it aims at, so its length is the expected distance from the
    // centre.
    EXPECT_NEAR(hit->GetPoint().DistanceTo({}), directions.GetVector(ray).Norm(), 1e-9);
    // A second hit would mean that triangles sharing the bar or vertex were reported separately.
    EXPECT_TRUE((++*hit).End()) << ray;
  }
}

}  // namespace
