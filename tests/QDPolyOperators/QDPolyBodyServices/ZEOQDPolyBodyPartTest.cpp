/*
 * Finds the faces of a body that are near a box, a plane or a wire. A part is made from a body,
 * and SetPlace must be called before near faces are asked for; a further call replaces the earlier
 * place. The first test compares the answers with the bounding boxes of the faces, the others with
 * numbers worked out by hand.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"

#include <gtest/gtest.h>

#include "support/Bodies.h"

using namespace support;

namespace {

TEST(ZEOQDPolyBodyPart, KnowsWhichFacesAreNear) {
  const Factory factory;
  const ZEOMathBox corner({10.5, 0.5, 0.5}, {12, 2, 2});
  for (const bool isByPlane : {false, true}) {
    ZEOBody* cubes = MakeBody(factory, MakeCube(2).Append(MakeCube(2).Move(10, 0, 0)));
    const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::New(*cubes);
    ASSERT_TRUE(part);
    part->SetPlace(ZEOMathPlane({0, 0, 0}, {1, 0, 0}), 0.5);  // has no effect after the next call
    isByPlane ? part->SetPlace(ZEOMathPlane({10, 0, 0}, {1, 0, 0}), 0.5) : part->SetPlace(corner);
    // The second cube is centred at x = 10 and spans 9 to 11. The plane cuts four sides; the other
    // two are 1 away, more than 0.5. The box holds the corner (11, 1, 1), where three faces meet.
    EXPECT_EQ(part->GetNbNearFaces(), isByPlane ? 4 : 3);
    // Runs on from shell to shell. Places start at 1, so that 0 can stand for a face that isn't
    // near.
    int place = 0;
    for (const ZEOQDPolyBodyPart::Shell& shell : part->GetShells()) {
      int nbNear = 0;
      for (const ZEOFace* face : shell.shell->GetOrientedCells<ZEOFace>()) {
        ++place;
        ZEOMathBox box;
        face->GetBoundingBox(box);
        const bool isNear =
            isByPlane ? box.GetLow().GetX() < 10 && box.GetHigh().GetX() > 10 : box.IsIntersecting(corner);
        EXPECT_EQ(part->GetPlace(*face), isNear ? place : 0);
        nbNear += isNear;
      }
      EXPECT_EQ(std::ssize(part->GetNearFaces(*shell.shell)), nbNear);
      EXPECT_EQ(part->IsNear(*shell.volume), nbNear > 0);
    }
    EXPECT_EQ(place, 12);
  }
}

TEST(ZEOQDPolyBodyPart, TakesShellsOnlyToReadThem) {
  const Factory factory;
  ZEOBody* shell = MakeBody(factory, MakeCube(2), Kind::Skin);
  EXPECT_FALSE(ZEOQDPolyBodyPart::New(*shell));
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(*shell);
  ASSERT_TRUE(part);
  part->SetPlace(ZEOMathPlane({1, 0, 0}, {1, 0, 0}), 0.5);
  // The cube spans -1 to 1. The plane contains one side and touches the edges of four more; only
  // the side at x = -1 is too far away.
  EXPECT_EQ(part->GetNbNearFaces(), 5);
}

TEST(ZEOQDPolyBodyPart, KnowsTheFacesUnderAWireThatRunsAslant) {
  const Factory factory;
  ZEOBody* tiles = MakeBody(factory, MakeSquare(10, 10, 1), Kind::Skin);
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(*tiles);
  part->SetPlace(*MakeWire(factory, {{0.5, 0.5, 0}, {9.5, 9.5, 0}}), 0.01);
  // The wire crosses the 10 tiles on the diagonal. At each of the 9 inner corners it passes
  // through, it also touches the two tiles beside the diagonal.
  EXPECT_EQ(part->GetNbNearFaces(), 10 + 2 * 9);
}

}  // namespace
