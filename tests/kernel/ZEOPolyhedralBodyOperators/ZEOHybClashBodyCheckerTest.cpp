/*
 * Checks which pairs of faces of a body the clash checker reports. The scenes are triangle meshes
 * in which each group becomes a face, so clashes can be named by the ranks of the faces. A checker
 * is made for a body, may get groups of cells, and is then run; its clashes are read afterwards.
 * The argument of the run decides whether mere contacts count, and most cases lie on the border
 * between a contact, an overlap and a common corner.
 */
#include "ZEOPolyhedralBodyOperators/ZEOHybClashBodyChecker.h"

#include <gmock/gmock.h>

#include <array>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

using support::Kind;
using support::Triangles;
using testing::ElementsAre;
using testing::Pair;

namespace {

// Returns the pairs of clashing faces, by their ranks in the body.
std::vector<std::pair<int, int>> GetClashes(const ZEOBody& body, const ZEOHybClashBodyChecker& checker) {
  const ZEOListPtrZEOCell faces = body.GetCells(2);
  // Ranks count from 1, like the indices of the list, so the pairs can be compared with the order
  // in which a scene is put together.
  const auto rankOf = [&](ZEOFace* face) { return faces.Locate(face); };
  std::vector<std::pair<int, int>> clashes;
  for (int i = 1; i <= checker.GetNbClashes(); ++i) {
    ZEOFace *first, *second;
    checker.GetClash(i, first, second);
    clashes.emplace_back(rankOf(first), rankOf(second));
  }
  return clashes;
}

// A floor, a wall through it, a wall upon it, and a band that passes through itself.
Triangles MakeScene() {
  Triangles scene = support::MakeSquare(10);
  // An angle of 1.5 is a little less than a right angle, so the wall of height 2 reaches up by 2 *
  // sin(1.5), or about 1.995. Moved down by 1 it passes through the floor at z = 0; moved by 0 it
  // only touches the floor with its lower side.
  const Triangles wall = support::MakeSquare(2).Turn(ZEOMathI, 1.5);
  scene.Append(Triangles(wall).Move(3, 3, -1)).Append(Triangles(wall).Move(6, 3, 0));
  Triangles band;
  // The last strip goes down at x = 22 from z = 13 to z = 9, and so crosses the first one, which
  // lies at z = 11 between x = 20 and x = 24.
  for (const auto& [x, z] : {std::pair(0, 1), {4, 1}, {4, 3}, {2, 3}, {2, -1}}) {
    const int next = band.AddPoint({20.0 + x, 0, 10.0 + z});
    band.AddPoint({20.0 + x, 1, 10.0 + z});
    // Each step adds two points, so the strip joins points next - 2 and next - 1 to next and next
    // + 1. All strips have group 0 and form one face, which makes their crossing a clash of that
    // face with itself.
    if (next > 0) band.AddQuad(next - 2, next, next + 1, next - 1, 0);
  }
  return scene.Append(band);
}

}  // namespace

TEST(ZEOHybClashBodyChecker, FindsCrossingFaces) {
  const support::Factory factory;
  ZEOBody* body = support::MakeBody(factory, MakeScene(), Kind::Skin);
  const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(body, nullptr));
  unsigned char intersecting = 0;
  ASSERT_EQ(checker->Run(0, intersecting), S_OK);
  EXPECT_TRUE(intersecting);
  // Faces 1 to 4 are the floor, the wall through it, the wall upon it and the band. The wall upon
  // the floor is missing here because contacts don't count in this run.
  EXPECT_THAT(GetClashes(*body, *checker), ElementsAre(Pair(1, 2), Pair(4, 4)));
  ASSERT_EQ(checker->Run(1, intersecting), S_OK);
  EXPECT_THAT(GetClashes(*body, *checker), ElementsAre(Pair(1, 2), Pair(1, 3), Pair(4, 4)));
  // One checker is run three times, and each run has to replace the clashes of the one before.
  // Without the search for self-intersections, the pair of the band with itself disappears.
  checker->SetSelfIntersectionSearch(0);
  ASSERT_EQ(checker->Run(0, intersecting), S_OK);
  EXPECT_THAT(GetClashes(*body, *checker), ElementsAre(Pair(1, 2)));
}

// Two flat triangles that have their first corner in common.
TEST(ZEOHybClashBodyChecker, TellsOverlapsFromContacts) {
  // In the first case both triangles lie in one plane and overlap, which counts as a contact but
  // not as a crossing. In the second they lie apart in that plane, and in the third the second
  // triangle rises out of it. Both times only the corner is left in common, and that is never a
  // clash.
  const struct {
    std::array<ZEOMathPoint, 2> second;
    std::array<int, 3> clashes;  // without contacts, with all of them, and only with those that overlap
  } cases[] = {{{{{4, 1, 0}, {1, 4, 0}}}, {0, 1, 1}},
               {{{{-4, 1, 0}, {-1, 4, 0}}}, {0, 0, 0}},
               {{{{4, 1, 3}, {1, 4, 3}}}, {0, 0, 0}}};
  for (const auto& [second, clashes] : cases) {
    Triangles scene;
    for (const ZEOMathPoint& p : {ZEOMathPoint(0, 0, 0), {5, 0, 0}, {3, 3, 0}, second[0], second[1]}) scene.AddPoint(p);
    scene.AddTriangle(0, 1, 2, 0);
    scene.AddTriangle(0, 3, 4, 1);
    const support::Factory factory;
    ZEOBody* body = support::MakeBody(factory, scene.Turn(ZEOMathVector(1, 2, 3), 1), Kind::Skin);
    const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(body, nullptr));
    for (const int contacts : {0, 1, 2}) {
      SCOPED_TRACE(testing::Message() << second[0].GetX() << " " << second[0].GetZ() << ", contacts " << contacts);
      unsigned char intersecting = 0;
      ASSERT_EQ(checker->Run(static_cast<unsigned char>(contacts), intersecting), S_OK);
      // The mode of the run is also the index in the table: 0, 1 or 2.
      EXPECT_EQ(intersecting, clashes[contacts]);
    }
  }
}

// Between the first triangle and those below it lies a needle that is thinner than the resolution, or only a gap.
TEST(ZEOHybClashBodyChecker, TellsContactsFromNarrowPlaces) {
  for (const bool isGap : {false, true}) {
    Triangles scene;
    // The fourth point is the tip of the lower triangle, 0.0005 below the middle of the side from
    // (0, 0, 0) to (5, 0, 0).
    for (const ZEOMathPoint& p :
         {ZEOMathPoint(0, 0, 0), {5, 0, 0}, {3, 3, 0}, {2.5, -0.0005, 0}, {2, -3, 1}, {3, -3, 1}})
      scene.AddPoint(p);
    scene.AddTriangle(0, 1, 2, 0);
    scene.AddTriangle(3, 4, 5, 1);
    // These triangles join the tip to that side. The place is then narrow but connected, and must
    // not be reported. Without them the same distance is a contact between separate faces.
    if (!isGap) {
      scene.AddTriangle(0, 3, 1, 2);
      scene.AddTriangle(0, 4, 3, 3);
    }
    const support::Factory factory;
    ZEOBody* body = support::MakeBody(factory, scene, Kind::Skin);
    const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(body, nullptr));
    unsigned char intersecting = 0;
    ASSERT_EQ(checker->Run(1, intersecting), S_OK);
    EXPECT_EQ(intersecting, isGap);
  }
}

TEST(ZEOHybClashBodyChecker, TestsGroupsAgainstEachOther) {
  const support::Factory factory;
  ZEOBody* body = support::MakeBody(factory, MakeScene(), Kind::Skin);
  const ZEOListPtrZEOCell faces = body->GetCells(2);
  // Clashes are sought between the two groups, and within a group only if `inside` is set. Faces 1
  // and 2 clash, but go unnoticed when both are in the first group and `inside` is 0. The same
  // holds for face 4 with itself.
  const struct {
    std::vector<int> groups[2];
    unsigned char inside;
    std::vector<std::pair<int, int>> clashes;
  } cases[] = {{{{1}, {2, 3}}, 0, {{1, 2}}},
               {{{1, 2}, {3, 4}}, 0, {}},
               {{{1, 2}, {3, 4}}, 1, {{1, 2}, {4, 4}}},
               {{{3}, {4}}, 0, {}}};
  for (const auto& c : cases) {
    // Groups are added to a checker, so each case needs a new one.
    const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(body, nullptr));
    for (const std::vector<int>& group : c.groups) {
      ZEOListPtrZEOCell cells;
      for (const int rank : group) cells.Append(faces[rank]);
      checker->AddCellGroup(cells, c.inside);
    }
    unsigned char intersecting = 0;
    ASSERT_EQ(checker->Run(0, intersecting), S_OK);
    EXPECT_EQ(intersecting, !c.clashes.empty());
    EXPECT_EQ(GetClashes(*body, *checker), c.clashes);
  }
}

TEST(ZEOHybClashBodyChecker, LeavesSoundBodiesAlone) {
  const support::Factory factory;
  for (const Triangles& mesh : {support::MakeTiledCube(5, 6, 2), support::MakeCylinder(5, 10, 200)}) {
    ZEOBody* body = support::MakeBody(factory, mesh);
    const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(body, nullptr));
    // Starts as true, so the test fails if the run doesn't write the answer. Contacts count here,
    // and neighbouring faces still must not be taken for clashes along their common edges.
    unsigned char intersecting = 1;
    ASSERT_EQ(checker->Run(1, intersecting), S_OK);
    EXPECT_FALSE(intersecting);
  }
  // No checker is made for a body that consists of a wire only, or for no body at all.
  EXPECT_EQ(ZEOCreateHybClashBodyChecker(support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}}), nullptr), nullptr);
  EXPECT_EQ(ZEOCreateHybClashBodyChecker(nullptr, nullptr), nullptr);
}
