/*
 * Checks tools that look at how the cells of a domain are connected. Two tests ask for the
 * bounding cells, with the adjacent cell and an orientation for each; the three lists run in
 * parallel and count from 1. The last one sorts loose edges into connected groups.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

// Seen from the tip of the oriented normal, the border runs counter-clockwise, whether the square faces up or down.
TEST(ZEOQDPolyDomainTools, BorderKeepsTheShellOnItsLeft) {
  Factory factory;
  ZEODomain& pointsDown = *MakeBody(factory, MakeSquare(2, 2, 1), Kind::Skin)->GetDomain(1);
  ZEOShell& pointsUp = *factory->CreateShell();
  // Both shells share the same faces, so the borders differ only in their orientations.
  for (ZEOCell* cell : pointsDown.GetOrientedCells()) pointsUp.AddCell(*cell, 1);
  for (ZEODomain* shell : {&pointsDown, static_cast<ZEODomain*>(&pointsUp)}) {
    ZEOListPtrZEOCell edges, faces;
    ZEORawCollint orientations;
    ASSERT_EQ(ZEOQDPolyDomainTools::GetBoundingCells(*shell, edges, faces, orientations), S_OK);
    ASSERT_EQ(edges.Size(), 4) << "from the middle of each side to the next one";
    double area = 0;
    for (int k = 1; k <= 4; ++k) {
      const auto* edge = ZEOKVXCast<ZEOEdge>(edges[k]);
      // The face listed next to an edge must really have that edge in one of its loops.
      EXPECT_TRUE(ZEOKVXCast<ZEOFace>(faces[k])->GetLoop(*edge));
      ZEOMathPoint from, to;
      edge->GetStartVertex()->GetPoint(from);
      edge->GetEndVertex()->GetPoint(to);
      // Sums the signed triangles between the origin and each edge, so the edges need not come in
      // order around the border. An edge from (1, 0) to (0, 1) adds 0.5, and four such edges give
      // 2; a border run clockwise gives -2.
      area += 0.5 * orientations[k] * (from.GetX() * to.GetY() - to.GetX() * from.GetY());
    }
    EXPECT_DOUBLE_EQ(area, shell == &pointsUp ? 2 : -2);
  }
}

// What bounds a domain depends on its kind: an open wire has its two end vertices with opposite
// signs, and a lump has its faces. Closed wires and closed shells have no bounding cells, which is
// still a success.
TEST(ZEOQDPolyDomainTools, EndsOfWiresAndSkinsOfLumps) {
  Factory factory;
  const struct {
    const char* name;
    ZEOBody* body;
    std::vector<int> orientations;
  } cases[] = {
      {"open wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}), {1, -1}},
      {"closed wire", MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 2, 0}, {0, 0, 0}}), {}},
      {"solid", MakeBody(factory, MakeCube(2)), {-1, -1, -1, -1, -1, -1}},
      {"closed shell", MakeBody(factory, MakeCube(2), Kind::Skin), {}},
  };
  for (const auto& test : cases) {
    ZEOListPtrZEOCell cells, adjacent;
    ZEORawCollint orientations;
    ASSERT_EQ(ZEOQDPolyDomainTools::GetBoundingCells(*test.body->GetDomain(1), cells, adjacent, orientations), S_OK);
    EXPECT_THAT(std::vector<int>(orientations.begin(), orientations.end()), ElementsAreArray(test.orientations))
        << test.name;
  }
}

TEST(ZEOQDPolyDomainTools, GroupsCells) {
  Factory factory;
  ZEOListPtrZEOCell legs, others;
  MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}})->GetCells(legs, 1);
  MakeWire(factory, {{0, 5, 0}, {1, 5, 0}})->GetCells(others, 1);
  ZEORawCollint sizes, orientations;
  ZEOListPtrZEOCell ordered;
  // One leg is listed twice and must be counted once. The groups follow the first listed cell of
  // each, but within the group the legs are put in order along the wire.
  const ZEOListPtrZEOCell listed = {legs[3], others[1], legs[1], legs[2], legs[3]};
  ASSERT_EQ(ZEOQDPolyDomainTools::GroupCellsIntoManifoldSets(listed, sizes, ordered, 1, &orientations), S_OK);
  EXPECT_EQ(sizes, ZEORawCollint({3, 1}));
  EXPECT_EQ(ordered, ZEOListPtrZEOCell({legs[1], legs[2], legs[3], others[1]}));
  EXPECT_EQ(orientations, ZEORawCollint({1, 1, 1, 1}));
}
