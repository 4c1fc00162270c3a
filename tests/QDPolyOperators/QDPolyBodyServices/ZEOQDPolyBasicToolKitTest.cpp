/*
 * Checks how the basic tool kit builds bodies: from loose cells, from cells of another body, by
 * merging, from two vertices, from a plane and by turning a shell round. Most inputs are cubes,
 * whose signed volume and closedness show whether the faces were joined and oriented correctly.
 * Refused input is tested beside the valid cases, including whether output arguments are emptied.
 */
#include <algorithm>
#include <random>

#include "ToolKitTest.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "support/ExactBodies.h"

namespace {

using BasicToolKit = ToolKitTest<ZEOQDPolyBasicToolKit>;

// The result follows the order of the cells, so it fits only the list it was made from. Reordering
// that list afterwards would assign the values to the wrong faces.
ZEORawCollint OrientationsOf(const ZEOListPtrZEOCell& cells, const ZEODomain& domain) {
  ZEORawCollint orientations;
  for (const ZEOCell* cell : cells) {
    short orientation = 0;
    domain.Locate(*cell, &orientation);
    orientations.Append(orientation);
  }
  return orientations;
}

TEST_F(BasicToolKit, BodyFromCells) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeTiledCube(6, 6, 2));
  const ZEODomain& skin = *static_cast<ZEOVolume*>(cube.GetCells(3)[1])->GetDomain(1);
  ZEOListPtrZEOCell faces = cube.GetCells(2);
  // Shuffled so that neighbouring faces needn't follow each other in the list. The fixed seed
  // keeps the order repeatable, and the orientations are read only after this step.
  std::shuffle(faces.begin(), faces.end(), std::mt19937(1));
  const ZEORawCollint orientations = OrientationsOf(faces, skin);

  // The list starts with one entry, so a size of 1 after the call proves that it was replaced and
  // not added to.
  ZEOListPtrZEODomain domains{nullptr};
  const ZEOBody* body = kit.CreateBodyFromListOfCells(faces, &orientations, &domains, 0, 0);
  ASSERT_TRUE(body);
  ASSERT_EQ(domains.Size(), 1);
  EXPECT_TRUE(ZEOKVXCast<ZEOShell>(domains[1])->IsClosed());
  EXPECT_EQ(OrientationsOf(faces, *domains[1]), orientations);
  EXPECT_NEAR(support::GetTriangles(*body).GetVolume(), 216, 1e-9);

  // One face that contradicts the others.
  ZEORawCollint contradicting = orientations;
  contradicting[5] = -contradicting[5];
  // With the two trailing zeros a contradiction makes the call fail. With the default arguments it
  // succeeds, and the one flipped face is turned back to agree with the others.
  EXPECT_FALSE(kit.CreateBodyFromListOfCells(faces, &contradicting, nullptr, 0, 0));
  ASSERT_TRUE(kit.CreateBodyFromListOfCells(faces, &contradicting, &domains));
  EXPECT_EQ(OrientationsOf(faces, *domains[1]), orientations);

  // One orientation fewer than there are faces. The call must fail and also empty the domains left
  // by the success before.
  contradicting.SetSize(faces.Size() - 1);
  EXPECT_FALSE(kit.CreateBodyFromListOfCells(faces, &contradicting, &domains));
  EXPECT_EQ(domains.Size(), 0);
  EXPECT_FALSE(kit.CreateBodyFromListOfCells({}));
}

TEST_F(BasicToolKit, LabelsArePassedOnUnlessBad) {
  ZEOBody& body = *support::MakeBody(factory, support::MakeCube(1));
  const ZEOListPtrZEOCell faces = body.GetCells(2);
  // Starts at a value that isn't set on a body here, so reading 1 at the end proves that the label
  // was written. A label of 0 is treated like none at all and isn't passed on.
  unsigned char label = 7;
  EXPECT_FALSE(ZEOQDPolyTopoTools::HasBodyGeoLabel(*kit.CreateBodyFromListOfBodyCells(body, faces), &label));
  ZEOQDPolyTopoTools::SetBodyGeoLabel(body, 0);
  EXPECT_FALSE(ZEOQDPolyTopoTools::HasBodyGeoLabel(*kit.CreateBodyFromListOfBodyCells(body, faces), &label));
  ZEOQDPolyTopoTools::SetBodyGeoLabel(body, 1);
  EXPECT_TRUE(ZEOQDPolyTopoTools::HasBodyGeoLabel(*kit.CreateBodyFromListOfBodyCells(body, faces), &label));
  EXPECT_EQ(label, 1);
}

TEST_F(BasicToolKit, MergedBodiesShareTheirCells) {
  const ZEOListPtrZEOCell faces = support::MakeBody(factory, support::MakeCube(2))->GetCells(2);
  // The two bodies overlap in faces 3 and 4. After merging, each of the six faces must appear
  // exactly once, or the skin wouldn't be closed. The null entry between them is skipped.
  ZEOBody* left = kit.CreateBodyFromListOfCells({faces[1], faces[2], faces[3], faces[4]});
  ZEOBody* right = kit.CreateBodyFromListOfCells({faces[3], faces[4], faces[5], faces[6]});
  ZEOBody* merged = nullptr;
  ASSERT_EQ(kit.MergeBodiesSharingCells({left, nullptr, right}, merged), S_OK);
  EXPECT_THAT(merged->GetCells(2), testing::UnorderedElementsAreArray(faces));
  EXPECT_TRUE(support::GetTriangles(*merged).IsClosed());

  // One body leaves nothing to merge. S_FALSE is still a success code, so callers must look at the
  // null result too. Without a single body the answer is E_FAIL.
  EXPECT_EQ(kit.MergeBodiesSharingCells({left}, merged), S_FALSE);
  EXPECT_FALSE(merged);
  EXPECT_EQ(kit.MergeBodiesSharingCells({}, merged), E_FAIL);
  EXPECT_EQ(kit.MergeBodiesSharingCells({nullptr, nullptr}, merged), E_FAIL);
  ZEOBody* exact = support::MakeExactBody(factory, support::MakeCube(2));
  EXPECT_EQ(kit.MergeBodiesSharingCells({left, exact}, merged), E_FAIL);
}

TEST_F(BasicToolKit, LinearBody) {
  ZEOVertex* ends[2] = {At({0, 0, 0}), At({3, 4, 0})};
  ZEOBody* body = nullptr;
  ZEOEdge* edge = nullptr;
  ASSERT_EQ(kit.BuildLinearBodyBetweenPolyVertices(ends, body, &edge), S_OK);
  EXPECT_DOUBLE_EQ(edge->GetLength(), 5);
  EXPECT_THAT(body->GetCells(0), testing::ElementsAre(ends[0], ends[1]));

  // Refused are one vertex used twice, a missing vertex, and two vertices only 0.0009 apart. The
  // first pair also shows that the body and edge of the earlier success are cleared.
  ZEOVertex* const refused[][2] = {{ends[0], ends[0]}, {ends[0], nullptr}, {ends[0], At({0, 0, 0.0009})}};
  for (const auto& pair : refused) {
    EXPECT_EQ(kit.BuildLinearBodyBetweenPolyVertices(pair, body, &edge), E_FAIL);
    EXPECT_FALSE(body || edge);
  }
}

TEST_F(BasicToolKit, PlanarBodyIsInfinite) {
  ZEOPlane* plane = factory->CreatePlane(ZEOMathPlane({1, 2, 3}, {1, 1, 0}));
  ZEOBody* body = nullptr;
  ASSERT_EQ(kit.BuildPlanarBody(*plane, body), S_OK);
  EXPECT_EQ(ZEOTopBodyTools::GetInfinitePlanarBodySurface(body), plane);
}

TEST_F(BasicToolKit, ReversedShells) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2));
  const ZEOBody& reversed = *kit.CreateShellBodyWithReverseOrientation(cube);
  EXPECT_EQ(reversed.GetCells(2), cube.GetCells(2));
  // The faces are shared with the cube and only their use in the shell is turned, so the volume of
  // 2 * 2 * 2 comes out negative.
  EXPECT_DOUBLE_EQ(support::GetTriangles(reversed).GetVolume(), -8);
  EXPECT_FALSE(kit.CreateShellBodyWithReverseOrientation(*support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})));
}

}  // namespace
