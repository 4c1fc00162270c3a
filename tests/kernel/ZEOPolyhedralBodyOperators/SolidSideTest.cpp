// Where the matter of a body is.

#include <gmock/gmock.h>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyInclusion.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIsClosed.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySolidOrientationChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"

using support::Kind;
using support::Triangles;

namespace {

// Keeps only the first ten triangles of the cube, which leaves a hole in its skin.
Triangles MakeOpenBox() {
  Triangles box = support::MakeCube(4);
  box.corners.resize(10);
  return box;
}
// The inner cube is inverted so that its skin faces the void, as the outer skin faces the space
// around the body.
Triangles MakeHollow() { return support::MakeCube(4).Append(support::MakeCube(2).Invert()); }

}  // namespace

// The checker answers S_OK if the skin has the matter behind it, S_FALSE if it is inside out, and
// E_FAIL if there is no side to tell. The collapsed box shows that a closed skin isn't enough:
// without volume it has no inside.
TEST(ZEOPolyBodySolidOrientationChecker, TellsTheSideOfTheMatter) {
  const struct {
    const char* name;
    Triangles mesh;
    HRESULT isClosed, side;
  } cases[] = {
      {"cube", support::MakeCube(4), S_OK, S_OK},
      {"inverted cube", support::MakeCube(4).Invert(), S_OK, S_FALSE},
      {"hollow", MakeHollow(), S_OK, S_OK},
      {"open box", MakeOpenBox(), S_FALSE, E_FAIL},
      {"collapsed box", support::MakeBox({0, 0, 0}, {4, 4, 0}), S_OK, E_FAIL},
      {"nothing", {}, S_FALSE, E_FAIL},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The answers must not depend on the origin being near the body. Move changes the object on
    // which it is called, so it works on a copy of the mesh in the table.
    const ZEORef<ZEOPolyBody> body = support::MakePolyBody(Triangles(c.mesh).Move(1e5, 0, 0), Kind::Skin);
    EXPECT_EQ(ZEOPolyBodyIsClosed::IsBodyClosed(body.Get()), c.isClosed);
    EXPECT_EQ(ZEOPolyBodySolidOrientationChecker(ZEOTolerance()).Run(*body), c.side);
  }
}

// A wall inside the body is only left out once it is marked as two-sided.
TEST(ZEOPolyBodySolidOrientationChecker, LeavesTwoSidedFacesOut) {
  // Points 0 to 3 lie at x = 0, points 4 to 7 at x = 2 and points 8 to 11 at x = 4. The first quad
  // is the wall in the middle, and the others are the outer skin of both rooms.
  Triangles rooms;
  for (const double x : {0, 2, 4})
    for (const auto& [y, z] : {std::pair(0, 0), {4, 0}, {4, 4}, {0, 4}}) rooms.AddPoint({x, 1.0 * y, 1.0 * z});
  rooms.AddQuad(4, 5, 6, 7, 1);
  rooms.AddQuad(3, 2, 1, 0, 2);
  rooms.AddQuad(8, 9, 10, 11, 3);
  for (int x = 0; x < 2; ++x)
    for (int k = 0; k < 4; ++k)
      rooms.AddQuad(4 * x + k, 4 * x + (k + 1) % 4, 4 * x + 4 + (k + 1) % 4, 4 * x + 4 + k, 4 + k);
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(rooms, Kind::Skin);
  const ZEOPolyBodySolidOrientationChecker checker{ZEOTolerance()};
  EXPECT_EQ(checker.Run(*body), E_FAIL);
  // With relative orientation 0 the wall counts as two-sided, and the remaining skin is closed.
  body->GetFace(1)->SetRelativeOrientation(0);
  EXPECT_EQ(checker.Run(*body), S_OK);
  // The point lies in the wall itself, and is still inside the matter rather than on the skin.
  EXPECT_EQ(ZEOPolyBodyInclusion(ZEOTolerance()).Run({2, 2, 2}, *body), S_OK);
}

TEST(ZEOPolyBodyInclusion, LeavesVoidsOutAndTellsTheSkin) {
  const ZEOPolyBodyInclusion inclusion{ZEOTolerance()};
  // The void reaches from -1 to 1 and the cube from -2 to 2. E_FAIL stands for a point on the
  // skin, even 0.0005 away from it, and for any point if the body is open.
  const struct {
    ZEOMathPoint point;
    HRESULT inCube, inHollow, inOpenBox;
  } cases[] = {
      {{0, 0, 0}, S_OK, S_FALSE, E_FAIL},       {{1.5, 0, 0}, S_OK, S_OK, E_FAIL},
      {{3, 0, 0}, S_FALSE, S_FALSE, E_FAIL},    {{2, 0, 0}, E_FAIL, E_FAIL, E_FAIL},
      {{2.0005, 1, 1}, E_FAIL, E_FAIL, E_FAIL}, {{2.3, 2.1, 2.2}, S_FALSE, S_FALSE, E_FAIL},
      {{1, 0.5, 0.5}, S_OK, E_FAIL, E_FAIL},
  };
  // One table serves for all four combinations, because neither the direction of the skin nor the
  // kind of body may change an answer.
  for (const bool isInverted : {false, true})
    for (const Kind kind : {Kind::Skin, Kind::Solid}) {
      const auto make = [&](Triangles mesh) { return support::MakePolyBody(isInverted ? mesh.Invert() : mesh, kind); };
      const ZEORef<ZEOPolyBody> cube = make(support::MakeCube(4)), hollow = make(MakeHollow());
      const ZEORef<ZEOPolyBody> openBox = support::MakePolyBody(MakeOpenBox(), Kind::Skin);
      for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.point.GetX() << " " << c.point.GetY() << " " << isInverted);
        EXPECT_EQ(inclusion.Run(c.point, *cube), c.inCube);
        EXPECT_EQ(inclusion.Run(c.point, *hollow), c.inHollow);
        EXPECT_EQ(inclusion.Run(c.point, *openBox), c.inOpenBox);
      }
    }
}
