/*
 * Intersects one body with several others at once, and checks both the common result and the
 * separate results by other body. The others are planes, meshes and exact bodies, which cross,
 * overlap, touch or miss. Each case runs twice, first without and then with separate results, and
 * both runs take the number of cells, the total length and the dimension from the same table row.
 * At the end of a run, the factory must hold as many objects as before it.
 */
#include "public/ZEOQDPolyIntersectByMultiBodiesTopOper.h"

#include <algorithm>

#include "TrackerTest.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "support/ExactBodies.h"

namespace {

using namespace support;

class IntersectByMultiBodies : public TrackerTest {
 protected:
  ZEOBody* MakePlane(double x) { return MakeInfinitePlane(ZEOMathPlane({x, 0, 0}, ZEOMathDirection(1, 0, 0))); }
};

// The sheet lies in z = 0, from 0 to 4.
TEST_F(IntersectByMultiBodies, TellsWhatComesFromWhom) {
  ZEOBody *sheet = MakeBody(factory, MakeSquare(4), Kind::Skin), *wire = MakeWire(factory, {{0, 1, 0}, {4, 1, 0}});
  const Triangles tower = MakeBox({2, -1, -1}, {3, 5, 1});
  ZEOBody *box = MakeBody(factory, tower), *skin = MakeBody(factory, tower, Kind::Skin);
  ZEOBody *cube = MakeBody(factory, MakeBox({0, 0, 0}, {2, 2, 2})),
          *top = MakeBody(factory, MakeSquare(8).Move(-3, -3, 2), Kind::Skin);
  ZEOBody *exact = MakeExactBody(factory, MakeBox({1, -1, -1}, {1.5, 5, 1}), Kind::Skin),
          *exactCube = MakeExactBody(factory, MakeBox({2, 1, -1}, {3, 3, 1})),
          *exactLump = MakeExactBody(factory, MakeBox({2.5, 2, -1}, {3.5, 3.5, 1}));
  ZEOBody* round = GetResultOf(ZEOPQDTopCreateSolidCylinder(factory.Get(), nullptr, {1, 2, 0}, {3, 2, 0}, {1, 3, 0}));
  // Nested boxes, and a board through all of them.
  ZEOListPtrZEOBody nested{MakeBody(factory, MakeBox({0.5, 1.95, -1}, {3.5, 2.05, 1}))};
  // The board is 0.1 wide and 3 long, and the boxes have half sides from 0.1 to 1.3. So each box
  // is wider than the board but shorter, and its outline crosses both long sides of the board.
  constexpr int nbNested = 31;
  for (int k = 1; k <= nbNested; ++k) {
    const double half = 0.06 + 0.04 * k;
    nested.Append(MakeBody(factory, MakeBox({2 - half, 2 - half, -half}, {2 + half, 2 + half, half})));
  }
  const ZEOListPtrZEOBody some{nested[1], nested[2], nested[3]};
  // In z = 0, the board cuts two sides of a box into three edges each: 3 + 3 + 2 = 8. Its own long
  // sides are each cut twice by each of the 31 boxes, into 63 edges, so with both ends it has 2 *
  // 63 + 2 = 128.
  std::vector<int> ofNested(1 + nbNested, 8);
  ofNested[0] = 4 + 4 * nbNested;
  const struct {
    const char* name;
    ZEOBody* body;
    ZEOListPtrZEOBody others;
    int dimension;
    // An edge that two others share counts for both of them but only once in the length: two unit
    // squares side by side give 4 and 4 edges, but a length of 7.
    std::vector<int> nbCells;  // by other; 0: nothing
    double length = 0;
  } cases[] = {
      {"shells", sheet, {MakePlane(0.5), box, MakePlane(7), MakePlane(1.5)}, 1, {1, 2, 0, 1}, 16},
      {"exact body among them", sheet, {MakePlane(0.5), exact, skin}, 1, {1, 2, 2}, 20},
      {"exact bodies that overlap", sheet, {exactCube, exactLump}, 1, {6, 6}, 11},
      {"one plane", sheet, {MakePlane(0.5)}, 1, {1}, 4},
      {"exact body and plane", exactCube, {MakePlane(2.5)}, 1, {4}, 8},
      {"plane and exact body", MakePlane(2.5), {exactCube}, 1, {4}, 8},
      {"one round body", sheet, {round}, 1, {4}, 8},
      {"boxes side by side",
       sheet,
       {MakeBody(factory, MakeBox({0.5, 1, 0}, {1.5, 2, 1})), MakeBody(factory, MakeBox({1.5, 1, 0}, {2.5, 2, 1})),
        MakeBody(factory, MakeBox({0, 3, 0}, {1, 5, 1}))},
       1,
       {4, 4, 4},
       7 + 4},
      {"some boxes that overlap", sheet, some, 1, {12, 8, 8}, 8.12},
      {"many boxes that overlap", sheet, nested, 1, ofNested, 179.8},
      {"boxes of which one only touches in a corner",
       cube,
       {MakeBody(factory, MakeBox({1, 1, 1}, {3, 3, 3})), MakeBody(factory, MakeBox({-1, -1, -1}, {0, 0, 0}))},
       1,
       {6, 0},
       6},
      {"wire", wire, {MakePlane(0.5), skin}, 0, {1, 2}},
      {"wire, skin and solid", wire, {skin, cube}, 0, {2, 2}},
      {"wire and exact body among others", wire, {MakePlane(0.5), exact}, 0, {1, 2}},
      {"along a face and through it", cube, {MakePlane(1), top}, 1, {4, 6}, 16},
      {"along two faces", cube, {MakePlane(0), top}, 1, {4, 4}, 14},
      {"planes side by side", cube, {MakePlane(0.5), MakePlane(7), MakePlane(1.5)}, 1, {4, 0, 4}, 16},
      {"planes side by side, one along a face", cube, {MakePlane(0.5), MakePlane(2)}, 1, {4, 4}, 16},
      {"nothing", sheet, {MakePlane(7), MakePlane(8)}, -1, {0, 0}},
  };
  for (auto test : cases) {
    SCOPED_TRACE(test.name);
    const int nbObjects = factory->GetNbObjects();
    for (const bool isTakenApart : {false, true}) {
      auto* oper = ZEOCreatePolyIntersectByMultiBodiesTopOper(factory.Get(), NewTopData(), test.body, test.others);
      if (isTakenApart) oper->EnableDisassembleResult();
      ZEOListPtrZEOBody bodies;
      ZEOListPtrZEOKVXJournalList journals;
      ZEOBody* result = RunWithTracker(oper, [&] { oper->GetAllSeparatedResults(bodies, journals); });
      EXPECT_FALSE(error);
      EXPECT_EQ(result ? result->GetDimension() : -1, test.dimension);
      EXPECT_NEAR(result ? GetLength(*result) : 0, test.length, 1e-6);
      std::vector<int> nbCells;
      for (int i = 1; i <= bodies.Size(); ++i) {
        // The list must have an entry for each other body even if nothing was asked for or found,
        // and then it is null. So the dimension -1 of the last case doesn't reach GetCells.
        nbCells.push_back(bodies[i] ? bodies[i]->GetCells(test.dimension).Size() : 0);
        EXPECT_EQ(bodies[i] != nullptr, journals[i] != nullptr);
        // Journals and separate bodies have to be given back here. The count of objects below only
        // fits once the bodies are removed.
        if (journals[i]) journals[i]->Release();
        if (bodies[i]) factory->Remove(bodies[i]);
      }
      EXPECT_EQ(nbCells, isTakenApart ? test.nbCells : std::vector<int>(test.nbCells.size()));
      for (int i = 1; result && i <= test.others.Size(); ++i) {
        const auto comesFromOther = [&](ZEOCell* cell) { return HasOrigin(cell, test.others[i], result); };
        EXPECT_EQ(std::ranges::count_if(result->GetCells(test.dimension), comesFromOther), test.nbCells[i - 1]);
      }
      if (result) factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

}  // namespace
