/*
 * Computes the volumes of skins and checks whether a surface encloses a skin and whether the
 * matter of two skins overlaps. Tests refer to a skin by the number that AddSkin returned. A
 * surface lists such numbers with orientations, so that open skins can close it together.
 */
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

#include <gmock/gmock.h>

#include "kernel/ZEOPolyhedralObjects/Meshes.h"

namespace {

using support::MakeCube;

class SkinNesting : public testing::Test {
 protected:
  int Add(const support::Triangles& triangles, short orientation = 1) {
    const int skin = nesting.AddSkin();
    meshes.push_back(MakeMesh(triangles));
    nesting.AddMesh(*meshes.back(), orientation);
    return skin;
  }

  // Keeps the meshes alive. A test also uses the number of a skin as an index here, which fits
  // only while every skin comes from Add.
  std::vector<ZEORef<ZEOPolyMeshImpl>> meshes;
  ZEOPolySkinNesting nesting{0.001};
};

TEST_F(SkinNesting, ClosedSkins) {
  const int cube = Add(MakeCube(4)), turned = Add(MakeCube(4), -1);
  EXPECT_NEAR(nesting.GetVolume({{cube, 1}}), 64, 1e-9);
  EXPECT_NEAR(nesting.GetVolume({{turned, 1}}), -64, 1e-9);
  const struct {
    const char* name;
    int skin;
    HRESULT inside;
  } cases[] = {
      {"inside", Add(MakeCube(1)), S_OK},
      {"inside, with one side on the cube's", Add(MakeCube(1).Move(1.5, 0, 0)), S_OK},
      {"outside, with one side on the cube's", Add(MakeCube(1).Move(0, 0, 2.5)), S_FALSE},
      {"around it", Add(MakeCube(5)), S_FALSE},
      {"in the same place", turned, E_FAIL},
      {"on one side", Add(support::MakeSquare(1).Move(0, 0, 2)), E_FAIL},
  };
  for (int repeat = 0; repeat < 10; ++repeat) {  // later queries use a tree
    for (const auto& [name, skin, inside] : cases) EXPECT_EQ(nesting.IsEnclosing({{cube, 1}}, skin), inside) << name;
  }
}

TEST_F(SkinNesting, MatterInMatter) {
  const int cube = Add(MakeCube(4)), ball = Add(support::MakeSphere(1, 100000));
  const int pierced = Add(MakeCube(4));
  // AddMesh extends the skin that was added last. The reversed ball makes a hole in the cube,
  // which the ball just fills.
  nesting.AddMesh(*meshes[ball], -1);
  EXPECT_FALSE(nesting.AreOverlapping(ball, pierced)) << "Few places of the cube don't touch the ball.";
  EXPECT_TRUE(nesting.AreOverlapping(ball, cube));
  // Shifts of 0.0005 are below the tolerance of 0.001. Below, cubes that share a layer of only 4 -
  // 3.9995 = 0.0005 don't overlap.
  EXPECT_TRUE(nesting.AreOverlapping(cube, Add(MakeCube(4).Move(0, 0, 0.0005)))) << "a copy";
  EXPECT_TRUE(nesting.AreOverlapping(cube, Add(MakeCube(4).Move(0.0005, 0, 2)))) << "with sides beside each other";
  EXPECT_FALSE(nesting.AreOverlapping(cube, Add(MakeCube(4).Move(0, 0, 3.9995)))) << "one on the other";
}

TEST_F(SkinNesting, OpenSkinsThatCloseTogether) {
  // The top of a cube, reversed, and the rest of it.
  support::Triangles top = MakeCube(4), rest = top;
  const auto isOnTop = [&](const std::array<int, 3>& corners) {
    // The top lies at z = 2, so only its triangles reach 3 * 2 = 6.
    return top.points[corners[0]].GetZ() + top.points[corners[1]].GetZ() + top.points[corners[2]].GetZ() == 6;
  };
  std::erase_if(top.corners, [&](const auto& corners) { return !isOnTop(corners); });
  std::erase_if(rest.corners, isOnTop);
  // The top is reversed twice, in its skin and in the surface, so it faces outwards like the rest.
  const ZEOPolySkinNesting::Surface surface = {{Add(top, -1), -1}, {Add(rest), 1}};
  EXPECT_NEAR(nesting.GetVolume(surface), 64, 1e-9);
  const int point = nesting.AddSkin();
  nesting.AddPoint({1, 1, 1});
  EXPECT_EQ(nesting.IsEnclosing(surface, point), S_OK);
  EXPECT_EQ(nesting.IsEnclosing(surface, Add(MakeCube(1).Move(1, 2, 4))), S_FALSE);
}

}  // namespace
