#include "conversion/ZEOQDPolyOperUtil.h"

#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"

using namespace testing;
using namespace support;

namespace {

using OperUtil = OperatorTest;
using Util = ZEOQDPolyOperUtil;

}  // namespace

TEST_F(OperUtil, ThereAndBack) {
  ZEOBody* exact = MakeExactWire(factory, {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}});
  ZEOBody* poly = Util::ConvertExactBodyToPolyBody(factory.Get(), *NewTopData(), exact, ZEOKVXJournal::Modification);
  ASSERT_TRUE(poly);
  EXPECT_TRUE(ZEOTopTools::IsAKVXPolyhedralTopology(poly));
  EXPECT_FALSE(GetItems().empty());
  ZEOListPtrZEOGeometry created;
  const ZEOBody* back =
      Util::ConvertPolyBodyToExactBody(factory.Get(), *NewTopData(), poly, ZEOKVXJournal::Creation, &created);
  ASSERT_TRUE(back);
  EXPECT_EQ(back->GetCells(1).Size(), 2);
  EXPECT_EQ(created.Size(), 2 + 2);

  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  EXPECT_EQ(Util::ConvertPolyBodyToExactBody(factory.Get(), topData, cube, ZEOKVXJournal::Creation, &created), nullptr);
  EXPECT_EQ(created.Size(), 0);
  EXPECT_EQ(Util::ConvertExactBodyToPolyBody(factory.Get(), topData, nullptr, ZEOKVXJournal::Creation), nullptr);

  const ZEOGeoPolyBody* asObject = Util::ConvertBodyToGeoPolyBody(cube, nullptr, nullptr);
  ASSERT_TRUE(asObject);
  EXPECT_EQ(Util::ConvertPolyBodyToGeoPolyBody(asObject->GetPolyBody(), factory.Get(), nullptr)->GetPolyBody(),
            asObject->GetPolyBody());
  EXPECT_EQ(Util::ConvertPolyBodyToGeoPolyBody(asObject->GetPolyBody(), nullptr, nullptr), nullptr);
}

// The plane may have any origin and normal.
TEST_F(OperUtil, InfinitePlanesBecomeFacesThatCoverTheModel) {
  for (const ZEOMathDirection& normal : {ZEOMathK, -ZEOMathJ, ZEOMathDirection(1, 2, -2)}) {
    const ZEOMathPlane plane({3, 4, 5}, normal);
    ZEOBody* exact = MakeInfinitePlane(plane);
    ZEOBody* poly = Util::ConvertExactBodyToPolyBody(factory.Get(), *NewTopData(), exact, ZEOKVXJournal::Modification);
    ASSERT_TRUE(poly);
    short orientation = 0;
    EXPECT_EQ(Util::EstimateTopoAreaOrientation(nullptr, poly->GetCells(2)[1], normal, orientation), S_OK);
    EXPECT_EQ(orientation, 1);
    const Triangles square = GetTriangles(*poly);
    EXPECT_GT(square.GetArea(), 1e12);
    for (const ZEOMathPoint& corner : square.points) {
      EXPECT_NEAR(plane.GetSignedDistance(corner), 0, 1e-6);
      EXPECT_LE(std::max({std::abs(corner.GetX()), std::abs(corner.GetY()), std::abs(corner.GetZ())}), 1e6 + 1e-6);
    }
    const ZEOListPtrZEOGeometry images = journal->GetLasts(*exact->GetCells(2)[1]);
    EXPECT_TRUE(images.Size() == 1 && images[1] == poly->GetCells(2)[1]);
  }
  ZEOBody* beyond = MakeInfinitePlane(ZEOMathPlane({0, 0, 2e6}, ZEOMathK));
  EXPECT_FALSE(Util::ConvertExactBodyToPolyBody(factory.Get(), *NewTopData(), beyond, ZEOKVXJournal::Modification));
}

TEST_F(OperUtil, FindsBoxAndTurningSense) {
  ZEOBody* square = MakeBody(factory, MakeSquare(2), Kind::Skin);
  const std::unique_ptr<ZEOMathAdvancedBox> box(Util::ComputeTopMathAdvancedBox(nullptr, square));
  ASSERT_TRUE(box);
  EXPECT_EQ(box->GetType(), ZEOMathAABBType);
  EXPECT_EQ(Util::ComputeTopMathAdvancedBox(nullptr, nullptr), nullptr);

  short orientation = 0;
  EXPECT_EQ(Util::EstimateTopoAreaOrientation(nullptr, square->GetCells(2)[1], ZEOMathK, orientation), S_OK);
  EXPECT_EQ(orientation, 1);
  EXPECT_EQ(Util::EstimateTopoAreaOrientation(nullptr, square, ZEOMathI, orientation), S_FALSE);
  EXPECT_EQ(orientation, 2);
  EXPECT_EQ(Util::EstimateTopoAreaOrientation(nullptr, nullptr, ZEOMathK, orientation), E_FAIL);
}
