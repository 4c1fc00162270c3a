/*
 * Checks the union, intersection, removal and delta of bodies made of faces in one plane. Each
 * test builds square skins, hands them with a mode to Combine, which sets up one operator and runs
 * it, and compares the areas of the resulting faces as text. The journal, the return code and the
 * error are read from the fixture right after a run, before the next one starts. The journal
 * checks go both ways, from an input to its images and from a result back to its sources.
 */
#include "public/ZEOQDPolyPlanarBooleanTopOper.h"

#include "PlanarTest.h"
#include "framework/ZEOQDPolyErrorLocations.h"

namespace {

using Oper = ZEOQDPolyPlanarBooleanTopOper;
using support::Kind;

class ZEOQDPolyPlanarBooleanTopOperTest : public PlanarTest {
 protected:
  // Delta continues the operator's own types so that a case table can hold one mode value. It has
  // a meaning in this fixture only and must not reach SetBooleanType.
  enum Mode { Union = ZEOBoolUnion, Intersection = ZEOBoolIntersection, Removal = ZEOBoolRemoval, Delta };

  // Sets either the delta mode or a boolean type, not both. The operator is used right after its
  // creation, so this suits only inputs for which one is created. Refusal at creation has to be
  // tested with the create function itself, as in the last test.
  ZEOBody* Combine(const ZEOListPtrZEOBody& bodies, int mode, bool simplifies = true) {
    Oper* oper = ZEOCreatePolyPlanarBooleanTopOper(factory.Get(), NewTopData(), bodies);
    if (mode == Delta) oper->EnableDeltaMode();
    if (mode != Delta) oper->SetBooleanType(mode);
    if (simplifies) oper->EnableSimplificationMode();
    return Run(oper);
  }

  // nbTiles counts the tiles along one side, so size 4 with 2 tiles gives four faces of area 4.
  // Turning the faces down changes their sense, not the area they cover.
  ZEOBody* MakeSquare(double size, double x, double y, double z = 0, bool facesDown = false, int nbTiles = 1) {
    support::Triangles mesh = support::MakeSquare(size, nbTiles, 1);
    if (facesDown) mesh.Invert();
    return support::MakeBody(factory, mesh.Move(x, y, z), Kind::Skin);
  }
};

}  // namespace

// The squares share the area from 2 to 4 in both directions, which is 4. So the union is 16 + 16 -
// 4 = 28, and each square has 12 to itself. The four combinations of up and down must not change
// these numbers.
TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, CombinesFacesHoweverTheyLook) {
  for (const bool firstDown : {false, true}) {
    for (const bool secondDown : {false, true}) {
      SCOPED_TRACE(testing::Message() << firstDown << secondDown);
      ZEOBody* first = MakeSquare(4, 0, 0, 0, firstDown);
      ZEOBody* second = MakeSquare(4, 2, 2, 0, secondDown);
      EXPECT_EQ(DescribeFaces(Combine({first, second}, Union)), "28");
      EXPECT_EQ(DescribeFaces(Combine({first, second}, Removal)), "12");
      EXPECT_EQ(DescribeFaces(Combine({first, second}, Intersection)), "4");
      EXPECT_EQ(DescribeFaces(Combine({first, second}, Delta)), "12 12");
      // Without simplification the shared square stays a face of its own, so the union of 28 comes
      // as 12, 12 and 4.
      const ZEOBody* parts = Combine({first, second}, Union, false);
      EXPECT_EQ(DescribeFaces(parts), "12 12 4");
      // The first body decides which way the result faces, even if the second is turned over.
      EXPECT_EQ(GetSense(*parts, ZEOMathK), GetSense(*first, ZEOMathK));
    }
  }
}

TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, TakesAnyNumberOfBodiesAndFaces) {
  ZEOBody* tiles = MakeSquare(4, 0, 0, 0, false, 2);
  ZEOBody* plate = MakeSquare(4, 0, 0);
  ZEOBody* core = MakeSquare(2, 1, 1);
  ZEOBody* corner = MakeSquare(3, 2, 2);
  ZEOBody* away = MakeSquare(1, 9, 9);
  ZEOBody* twice = MakeSquare(4, 0, 0);  // two faces that overlap by 8
  // The added square lies face down and covers x from 2 to 6, so both cover x from 2 to 4.
  // Together they cover 24, not 32, and the shared strip must count once.
  twice->AddDomain(*MakeSquare(4, 2, 0, 0, true)->GetDomain(1));
  // The ring has the area 1 - 0.25 = 0.75 and leaves its middle open. Taking it from the plate
  // leaves 15.25, as a face of 15 around the ring and an island of 0.25 within it.
  ZEOBody* ring = Combine({MakeSquare(1, 0.5, 0.5), MakeSquare(0.5, 0.75, 0.75)}, Removal);
  const struct {
    const char* name;
    ZEOListPtrZEOBody bodies;
    int mode;
    // The areas with simplification, where neighbouring faces become one.
    const char* whole;
    // The areas without it, where the borders of the input faces still divide the result. For the
    // double body less the corner, 8 + 6 + 4 gives the same 18 as the whole.
    const char* parts;
  } cases[] = {
      {"one", {tiles}, Union, "16", "4 4 4 4"},
      {"apart", {plate, away}, Union, "16 1", "16 1"},
      {"a hole", {plate, core}, Removal, "12", "12"},
      {"a hole in tiles", {tiles, core}, Removal, "12", "3 3 3 3"},
      {"an island in a ring", {plate, ring}, Removal, "15 0.25", "15 0.25"},
      {"an island in a ring, of tiles", {tiles, ring}, Removal, "15 0.25", "4 4 4 3 0.25"},
      {"two taken away", {plate, core, corner}, Removal, "9", "9"},
      {"what three have in common", {plate, core, corner}, Intersection, "1", "1"},
      {"itself", {tiles, tiles}, Removal, "nothing", "nothing"},
      {"nothing in common", {plate, away}, Intersection, "nothing", "nothing"},
      {"the same", {plate, plate}, Delta, "nothing", "nothing"},
      {"what lies double", {twice, away}, Removal, "24", "8 8 8"},
      {"from what lies double", {twice, corner}, Removal, "18", "8 6 4"},
      {"less what lies double", {MakeSquare(8, 0, 0), twice}, Removal, "40", "40"},
      {"in common with what lies double", {twice, corner}, Intersection, "6", "4 2"},
      {"in common beside what lies double", {twice, away}, Intersection, "nothing", "nothing"},
      {"covered once by what lies double", {twice, corner}, Delta, "18 3", "8 6 4 3"},
  };
  // All bodies after the first act together: the core and the corner each cover 4 of the plate and
  // share 1, so 16 - 7 = 9 remains. Faces that overlap within one body count as one cover. That is
  // why the delta of the double body and the corner keeps 24 - 6 = 18 of the one and 9 - 6 = 3 of
  // the other.
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    for (const bool simplifies : {true, false}) {
      const int nbObjects = factory->GetNbObjects();
      const ZEOBody* result = Combine(each.bodies, each.mode, simplifies);
      EXPECT_EQ(code, result ? S_OK : S_FALSE);
      // An empty result is no failure: there is no body, the code is S_FALSE, and the factory
      // holds as many objects as before.
      EXPECT_TRUE(result || factory->GetNbObjects() == nbObjects);
      EXPECT_EQ(DescribeFaces(result), simplifies ? each.whole : each.parts);
      if (!result) continue;
      // A face may stem from any of the bodies, so the faces of all of them are allowed as
      // origins.
      ZEOListPtrZEOCell sources;
      for (const ZEOBody* body : each.bodies) sources.Append(body->GetCells(2));
      for (ZEOCell* face : result->GetCells(2)) EXPECT_TRUE(ComesFrom(*face, sources));
    }
  }
}

TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, ReportsWhatBecameOfFacesAndEdges) {
  ZEOBody* plate = MakeSquare(4, 0, 0);
  ZEOBody* corner = MakeSquare(4, 2, 2);
  const ZEOBody* result = Combine({plate, corner}, Removal);
  ASSERT_TRUE(result);
  // Lists count from 1, so this is the only face of the plate. Its last images must be exactly the
  // faces of the result.
  const ZEOListPtrZEOGeometry images = journal->GetLasts(*plate->GetCells(2)[1]);
  EXPECT_EQ(images, ZEOListPtrZEOGeometry(result->GetCells(2)));
  EXPECT_TRUE(journal->IsDeleted(corner->GetCells(2)[1]));
  // The corner covers 2 to 6 in both directions. Its sides at x = 2 and y = 2 border the notch in
  // the plate, while those at x = 6 and y = 6 lie outside it and vanish. Each edge must be either
  // deleted or the origin of a border edge, not both and not neither.
  for (ZEOCell* edge : corner->GetCells(1)) {
    const ZEOListPtrZEOCell border = result->GetCells(1);
    const bool isUsed = std::ranges::any_of(border, [&](ZEOCell* image) { return ComesFrom(*image, {edge}); });
    EXPECT_NE(journal->IsDeleted(edge), isUsed);
  }
}

// This also holds for tiles that end inside the new face, or have a hole in their middle.
TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, LeadsToAllThatCoversAFace) {
  // Gives 25 tiles with a side of 1, so the tiles that a case removes can be counted by hand.
  ZEOBody* tiles = MakeSquare(5, 0, 0, 0, false, 5);
  const struct {
    const char* name;
    ZEOBody* other;
    // Counts the deleted faces of both bodies. A removed plate counts itself, and the one from 0.9
    // to 2.1 also swallows the tile from 1 to 2, which makes 2. The common part with the plate
    // from 1 to 4 keeps 9 of the 25 tiles, so 16 go.
    int mode, nbDeleted;
  } cases[] = {{"with a hole in the middle tile", MakeSquare(0.6, 2.2, 2.2), Removal, 1},
               {"without most of three tiles", MakeSquare(1.9, 2.05, 2.05), Removal, 1},
               {"without a tile", MakeSquare(1.2, 0.9, 0.9), Removal, 2},
               {"in common with a plate", MakeSquare(3, 1, 1), Intersection, 16},
               {"in common with a plate across the tiles", MakeSquare(3.2, 0.9, 0.9), Intersection, 0},
               {"united with a plate in them", MakeSquare(1, 2, 2), Union, 0}};
  for (const auto& each : cases) {
    for (const bool simplifies : {true, false}) {
      SCOPED_TRACE(std::string(each.name) + (simplifies ? ", as one face" : ""));
      const ZEOBody* result = Combine({tiles, each.other}, each.mode, simplifies);
      ASSERT_TRUE(result);
      int nbDeleted = 0;
      for (const ZEOBody* body : {tiles, each.other}) {
        for (const ZEOCell* face : body->GetCells(2)) nbDeleted += journal->IsDeleted(face);
      }
      EXPECT_EQ(nbDeleted, each.nbDeleted);
      for (const ZEOCell* face : result->GetCells(2)) {
        EXPECT_TRUE(ComesFrom(*face, tiles->GetCells(2)));
        // What is common to both bodies must lead back to both, not just to the tiles.
        EXPECT_TRUE(each.mode != Intersection || ComesFrom(*face, each.other->GetCells(2)));
      }
    }
  }
}

TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, LeadsFromWhatOneBodyCoversToThatBody) {
  ZEOBody* plate = MakeSquare(4, 0, 0);
  ZEOBody* core = MakeSquare(2, 1, 1);
  const struct {
    const char* name;
    ZEOBody *first, *second;
    // Faces of different bodies that meet along an edge are joined by the simplification, and the
    // joined face then has two sources. Squares that cross leave two separate faces with one
    // source each.
    int nbFaces, nbSources;
  } cases[] = {{"across each other", plate, MakeSquare(4, 2, 2), 2, 1},
               {"side by side", plate, MakeSquare(4, 4, 0), 1, 2},
               {"one in a hole of the other", Combine({plate, core}, Removal), core, 1, 2}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const ZEOBody* result = Combine({each.first, each.second}, Delta);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetCells(2).Size(), each.nbFaces);
    for (const ZEOBody* body : {each.first, each.second}) {
      // Each input face must have a single image, also where it was joined with another.
      EXPECT_EQ(journal->GetLasts(*body->GetCells(2)[1]).Size(), 1);
    }
    for (const ZEOCell* face : result->GetCells(2)) EXPECT_EQ(journal->GetFirsts(*face).Size(), each.nbSources);
  }

  // A shift of 0.0015 leaves two strips of that width, one on each side. They must neither get
  // lost nor be traced to the wrong body.
  const ZEOBody* narrow = Combine({plate, MakeSquare(4, 0.0015, 0)}, Delta, false);
  ASSERT_TRUE(narrow);
  EXPECT_EQ(narrow->GetCells(2).Size(), 2);
  for (const ZEOCell* face : narrow->GetCells(2)) EXPECT_EQ(journal->GetFirsts(*face).Size(), 1);
}

TEST_F(ZEOQDPolyPlanarBooleanTopOperTest, RefusesWhatLiesInNoCommonPlane) {
  ZEOBody* plate = MakeSquare(4, 0, 0);
  ZEOBody* tilted = support::MakeBody(factory, support::MakeSquare(4).Turn(ZEOMathI, 0.1), Kind::Skin);
  // A parallel plane, a slight tilt and a solid each have to fail, since no single plane holds
  // both bodies.
  for (ZEOBody* other :
       {MakeSquare(4, 0, 0, 1), tilted, support::MakeBody(factory, support::MakeCube(1), Kind::Skin)}) {
    const int nbObjects = factory->GetNbObjects();
    EXPECT_FALSE(Combine({plate, other}, Union));
    EXPECT_EQ(code, E_FAIL);
    // The locations attached to the error are removed first, so that the count shows only what the
    // operator itself left behind.
    ZEOQDPolyRemoveLocations(error.Get());
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  EXPECT_FALSE(Combine({}, Union));
  // A body of wires is refused at creation, before anything runs. A second body that is null is
  // accepted here.
  EXPECT_FALSE(std::unique_ptr<Oper>(
      ZEOCreatePolyPlanarBooleanTopOper(factory.Get(), NewTopData(), plate, MakeWires({Rectangle(0, 0, 1, 1)}))));
  EXPECT_TRUE(std::unique_ptr<Oper>(ZEOCreatePolyPlanarBooleanTopOper(factory.Get(), NewTopData(), plate, nullptr)));
}
