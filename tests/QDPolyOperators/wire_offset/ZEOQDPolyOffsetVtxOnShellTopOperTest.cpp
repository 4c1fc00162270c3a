#include "public/ZEOQDPolyOffsetVtxOnShellTopOper.h"

#include "QDPolyOperators/planar/PlanarTest.h"

namespace {

class OffsetVtxOnShell : public PlanarTest {
 protected:
  ZEOBody* MakeVertices(const Points& places) {
    ZEOBody* body = polyFactory.CreateBody();
    for (const ZEOMathPoint& place : places) {
      ZEOVertexInVolume* domain = polyFactory.CreateVertexInVolume();
      domain->AddCell(*kit.BuildPolyVertexInSpace(place), 1);
      body->AddDomain(*domain);
    }
    return body;
  }
  Points Move(ZEOBody* vertices, ZEOBody* shell, double length, const ZEOMathVector& direction, bool liesOn = false) {
    auto* oper = ZEOCreatePolyOffsetVtxOnShellTopOper(factory.Get(), NewTopData(), vertices, shell, length,
                                                      ZEOMathDirection(direction));
    oper->SetLayDown(liesOn);
    result = Run(oper);
    Points places;
    for (ZEOCell* vertex : result ? result->GetCells(0) : ZEOListPtrZEOCell()) {
      static_cast<ZEOVertex*>(vertex)->GetPoint(places.emplace_back());
      EXPECT_TRUE(ComesFrom(*vertex, vertices->GetCells(0)));
      ZEOListPtrZEOCell supports;
      ZEOListPtrZEOGeometry geometries;
      vertex->GetSupports(supports, geometries);
      EXPECT_GE(supports.Size(), liesOn);
    }
    return places;
  }
  ZEOBody* result = nullptr;
};

TEST_F(OffsetVtxOnShell, MovesOverAPlane) {
  ZEOBody* shell = MakeBody(factory, support::MakeSquare(10, 5, 1), support::Kind::Skin);
  ZEOBody* vertices = MakeVertices({{3, 2, 0}, {4, 5, 0}, {7, 7.5, 0}});
  for (const double length : {2, -2, 0}) {
    for (const bool liesOn : {false, true}) {
      // The length is measured on the shell, however steep the direction is.
      const Points places = Move(vertices, shell, length, {1, 0, 1}, liesOn);
      ASSERT_EQ(places.size(), 3u);
      EXPECT_LT(places[0].DistanceTo({3 + length, 2, 0}), 1e-9);
      EXPECT_LT(places[2].DistanceTo({7 + length, 7.5, 0}), 1e-9);
    }
  }
  EXPECT_TRUE(Move(vertices, shell, 2, {0, 0, 1}).empty());
  EXPECT_TRUE(Move(vertices, shell, 2, {0, 0, -1}).empty());
  EXPECT_TRUE(Move(vertices, shell, 9, {1, 0, 0}).empty());
  EXPECT_TRUE(Move(MakeVertices({{3, 2, 1}}), shell, 2, {1, 0, 0}).empty());
}

TEST_F(OffsetVtxOnShell, FollowsABall) {
  ZEOBody* ball = MakeBody(factory, support::MakeSphere(10, 40000), support::Kind::Skin);
  const Points places = Move(MakeVertices({{0, 0, 10}}), ball, 5, {1, 0, 0});
  ASSERT_EQ(places.size(), 1u);
  EXPECT_LT(places[0].DistanceTo({10 * std::sin(0.5), 0, 10 * std::cos(0.5)}), 0.02);
}

}  // namespace
