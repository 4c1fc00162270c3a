/*
 * Runs boolean and clipping operators on simple bodies whose resulting volume, area, length or
 * number of cells can be worked out by hand, and compares. Combine and Run create a result in the
 * fixture's factory and leave its status in code, error and journal, so a test has to read these
 * before its next run. Several tests compare two ways to the same shape instead of fixed numbers.
 * Others check what is refused, what an interrupted run leaves behind, and whether repeated runs
 * reuse memory.
 */
#include "public/ZEOQDPolyBodyBooleanTopOper.h"

#include <set>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "support/ExactBodies.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"
#include "support/Row.h"
#include "support/Walls.h"

namespace {

constexpr double Pi = 3.14159265358979323846;

class Boolean : public support::OperatorTest {
 protected:
  ZEOBody* Combine(ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
    return Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, first, second));
  }

  // An operation that leaves no matter returns null, which counts as volume 0 here, so empty
  // results need no special case.
  static double GetVolume(const ZEOBody* body) { return body ? support::GetTriangles(*body).GetVolume() : 0.0; }
};

TEST_F(Boolean, OfTwoVolumes) {
  const support::Triangles cube = support::MakeCube(2.0);
  const auto moved = [&](double x, double y, double z) { return support::Triangles(cube).Move(x, y, z); };
  const struct {
    const char* name;
    support::Triangles second;
    // The cube reaches from -1 to 1. Moved by (1, 1, 1), it shares a cube of side 1; moved by (1,
    // 0, 0), it shares 1 x 2 x 2 = 4. The small turned box has its upper edge at 0.25 x sqrt(2) =
    // sqrt(0.125), and the move lifts this edge exactly to the side at z = 1, so the whole box of
    // 0.5 x 1 x 0.5 = 0.25 is common. Two squares turned by 45 degrees share an octagon of area 8
    // (sqrt(2) - 1), times the height 2.
    double common;  // volume
  } cases[] = {
      {"crossing", moved(1, 1, 1), 1.0},
      {"apart", moved(5, 0, 0), 0.0},
      {"touching in a vertex", moved(2, 2, 2), 0.0},
      {"touching in an edge", moved(2, 2, 0), 0.0},
      {"touching in a face", moved(2, 0, 0), 0.0},
      {"touching in a part of a face", moved(2, 1, 1), 0.0},
      {"with common sides", moved(1, 0, 0), 4.0},
      {"one inside the other", support::MakeCube(1.0), 1.0},
      {"inside, with an edge on a side",
       support::MakeBox({-0.25, -0.5, -0.25}, {0.25, 0.5, 0.25})
           .Turn(ZEOMathVector(0, 1, 0), Pi / 4)
           .Move(0, 0, 1 - std::sqrt(0.125)),
       0.25},
      {"equal", cube, 8.0},
      {"turned about the middle", support::Triangles(cube).Turn(ZEOMathVector(0, 0, 1), Pi / 4),
       16 * (std::sqrt(2.0) - 1)},
  };
  // Matches neither operand, so both become polyhedral bodies. No run has two exact operands,
  // since these are refused, as RefusedOperands shows.
  constexpr int None = -1;
  for (const auto& [name, second, common] : cases) {
    const double volumes[] = {cube.GetVolume(), second.GetVolume()};
    const struct {
      ZEODynBooleanType type;
      // For the crossing cubes, the union has 8 + 8 - 1 = 15, the intersection 1 and the removal 8
      // - 1 = 7.
      double volume;
    } runs[] = {{ZEOBoolUnion, volumes[0] + volumes[1] - common},
                {ZEOBoolIntersection, common},
                {ZEOBoolRemoval, volumes[0] - common}};
    for (const int exactOperand : {None, 0, 1}) {
      const auto make = [&](int operand, const support::Triangles& mesh) {
        return operand == exactOperand ? support::MakeExactBody(factory, mesh) : support::MakeBody(factory, mesh);
      };
      // The three operations share these bodies, so a run that changed its operands would spoil
      // the next one.
      ZEOBody* bodies[] = {make(0, cube), make(1, second)};
      for (const auto& [type, volume] : runs) {
        SCOPED_TRACE(testing::Message() << name << ", operation " << type << ", exact operand " << exactOperand);
        const ZEOBody* result = Combine(type, bodies[0], bodies[1]);
        // A run that leaves no matter succeeds with S_FALSE and a null result. Examples are the
        // intersection of cubes that only touch, and the removal of an equal cube, 8 - 8 = 0.
        ASSERT_EQ(code, volume > 0.0 ? S_OK : S_FALSE);
        EXPECT_NEAR(GetVolume(result), volume, 1e-9);
        if (!result) continue;
        EXPECT_TRUE(support::GetTriangles(*result).IsClosed());
        support::ExpectOrigins(*journal, {bodies[0], bodies[1]}, *result);
      }
    }
  }
}

// Two sides of the ramp have triangles of which two corners lie in one place, or differ by a rounding error. One of the
// other solids is far from it, one only touches it in a corner.
TEST_F(Boolean, TakesBodiesWithTrianglesWithoutArea) {
  for (const double error : {0.0, 1e-13}) {
    support::Triangles ramp = support::MakeBox({0, 0, 0}, {2, 2, 2});
    // Two upper corners drop onto the lower ones, which turns the box into a wedge with half its
    // volume, 4. With the other solid of volume 1, the union has 5. For 1e-13 the corners differ,
    // but by far less than any length that matters here.
    ramp.points[4] = ramp.points[0] + error * ZEOMathK;
    ramp.points[6] = ramp.points[2] + error * ZEOMathK;
    const ZEOBody* result = Combine(ZEOBoolUnion, support::MakeBody(factory, ramp),
                                    support::MakeBody(factory, support::MakeBox({5, 0, 0}, {6, 1, 1})));
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(result), 5, 1e-9);
    // The clipping box meets the ramp only at the origin. Side -1 keeps what is outside, so the
    // whole area has to remain, including triangles beside those without area.
    result = Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), -1,
                                              support::MakeBody(factory, ramp, support::Kind::Skin),
                                              support::MakeBody(factory, support::MakeBox({-1, -1, -1}, {0, 0, 0}))));
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), ramp.GetArea(), 1e-9);
  }
}

// A tool far away doesn't join the solids in the corner where they touch.
TEST_F(Boolean, LeavesCornersThatTouch) {
  const support::Triangles boxes =
      support::MakeBox({0, 0, 0}, {1, 2, 1}).Append(support::MakeBox({1, 2, 1}, {2, 4, 2}));
  const ZEOBody* result = Combine(ZEOBoolRemoval, support::MakeBody(factory, boxes),
                                  support::MakeBody(factory, support::MakeBox({20, 0, 0}, {21, 1, 1})));
  ASSERT_TRUE(result);
  // Each box has 8 vertices. The corner (1, 2, 1) belongs to both boxes and must be counted twice;
  // if the solids were joined there, 15 would remain.
  EXPECT_EQ(result->GetCells(0).Size(), 16);
}

// Hosts may repeat previews for days, while they hold a face of a body that was removed before.
TEST_F(Boolean, PreviewsDoNotFillTheMemory) {
  ZEOBody *cube = support::MakeBody(factory, support::MakeCube(2.0)),
          *former = support::MakeBody(factory, support::MakeCube(1.0));
  // This face is held although its body is removed next. Its tag is stored now, so that the end of
  // the test can tell whether the face is still the same object.
  const ZEOCell* picked = former->GetCells(2)[1];
  const unsigned int tag = picked->GetTag();
  factory->Remove(former);

  // Read after the setup, so objects with higher tags come from the previews below.
  const unsigned int last = factory->GetLastTag();
  std::set<const ZEOIKVXObject*> places;
  std::size_t nbPlaces = 0;
  ZEOBody* shown = nullptr;
  for (int step = 0; step < 20; ++step) {
    ZEOBody* tool = support::MakeBody(factory, support::MakeCube(2.0).Move(0.5 + 0.05 * step, 1, 1));
    ZEOBody* next = Combine(ZEOBoolRemoval, cube, tool);
    // The result of the step before goes away only after the next one exists, as in a host that
    // replaces what it shows.
    for (ZEOBody* body : {tool, shown}) factory->Remove(body);
    shown = next;
    EXPECT_EQ(factory->ForgetRemoved(last), S_OK);
    ZEOListPtrZEOIKVXObject objects;
    factory->GetObjects(objects);
    places.insert(objects.begin(), objects.end());
    // The first steps may still take new memory. By the fifth, the addresses in use should repeat,
    // so the set must not grow in the fifteen steps that follow. A leak, or memory that isn't
    // reused, would add addresses.
    if (step == 4) nbPlaces = places.size();
  }
  EXPECT_EQ(places.size(), nbPlaces);
  EXPECT_TRUE(picked->IsRemoved());
  EXPECT_EQ(picked->GetTag(), tag);
  // The last step is 19, which moves the tool by 0.5 + 0.95 = 1.45. It then overlaps the cube by
  // 0.55 x 1 x 1.
  EXPECT_NEAR(GetVolume(shown), 8 - 0.55, 1e-9);

  // An operator that merely exists, without having run, is enough to make ForgetRemoved decline.
  // It therefore has to stay alive during the next call.
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePolyBooleanTopOper(factory.Get(), nullptr, ZEOBoolRemoval, cube, shown));
  EXPECT_EQ(factory->ForgetRemoved(last), S_FALSE) << "it may hold some";
}

TEST_F(Boolean, Clipping) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2.0));
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4.0, 4).Move(-2, -2, 0), support::Kind::Skin);
  ZEOBody* tiles = support::MakeBody(factory, support::MakeSquare(4.0, 4, 2).Move(-2, -2, 0), support::Kind::Skin);
  ZEOBody* pair = support::MakeBody(factory, support::MakeCube(2.0).Append(support::MakeCube(2.0).Move(4, 0, 0)));
  ZEOBody* nested = support::MakeBody(factory, support::MakeCube(2.0));
  // Adding the domain directly bypasses the boolean operators, so the small cube really lies in
  // the matter of the large one. Its matter must not count twice: the table expects 8 in total and
  // not 9.
  nested->AddDomain(*support::MakeBody(factory, support::MakeCube(1.0))->GetDomain(1));
  // Two of their walls coincide.
  const support::Triangles boxes =
      support::MakeBox({0, 0, 0}, {1, 2, 2}).Append(support::MakeBox({1, 0, 0}, {3, 2, 2}));
  // The boxes have areas of 16 and 24, and the wall at x = 1 counts once for each, which gives 40.
  // The corner box holds 1 + 0.5 + 0.5 = 2 of the first skin and 1 + 1 + 1 = 3 of the second,
  // hence 5.
  ZEOBody *skins = support::MakeBody(factory, boxes, support::Kind::Skin),
          *corner = support::MakeBody(factory, support::MakeBox({0.5, 1, 1}, {2, 3, 3}));
  // They face outwards, so their inside is on side -1. A larger one far away faces inwards.
  support::Triangles rooms;
  for (int x = 0; x < 6; ++x) rooms.Append(support::MakeBox({double(x), 0, 0}, {x + 1.0, 2, 2}).Invert());
  rooms.Append(support::MakeBox({30, 0, 0}, {40, 9, 9}));
  const support::Triangles filled =
      support::MakeCube(4.0).Append(support::MakeCube(2.0).Invert()).Append(support::MakeCube(2.0));
  ZEOBody* ground = support::MakeBody(factory, support::MakeSquare(4.0).Invert().Move(-2, -2, -1), support::Kind::Skin);
  const auto makePlane = [&](const ZEOMathPoint& origin, const ZEOMathDirection& normal) {
    return MakeInfinitePlane(ZEOMathPlane(origin, normal));
  };
  const struct {
    const char* name;
    ZEOBody *body, *clipping;
    // What side 1 keeps; side -1 must give the rest. The sheet of 4 x 4 = 16 has 2 x 2 = 4 in the
    // cube. The plane at x = 0.5 takes from the skins a wall of 4 and half of the first box's
    // other sides that run along x, 8 x 0.5 = 4, so 32 of 40 stay. The wall between two rooms is 2
    // x 3 = 6, of which 2 x 1 rises above them.
    double area, inside;  // or volume
  } cases[] = {
      {"sheet in cube", sheet, cube, 16.0, 4.0},
      {"tiles in cube", tiles, cube, 16.0, 4.0},
      {"skins side by side", skins, corner, 40.0, 5.0},
      {"cube by plane", cube, makePlane({0, 0, 0.5}, ZEOMathK), 8.0, 2.0},
      {"sheet by plane", sheet, makePlane({1, 0, 0}, ZEOMathI), 16.0, 4.0},
      {"cube below plane", cube, makePlane({0, 0, 9}, ZEOMathK), 8.0, 0.0},
      {"cube above plane", cube, makePlane({0, 0, -9}, ZEOMathK), 8.0, 8.0},
      {"sheet above plane", sheet, makePlane({0, 0, -9}, ZEOMathK), 16.0, 16.0},
      {"cube on ground", cube, ground, 8.0, 8.0},
      {"bar through six rooms", support::MakeBody(factory, support::MakeBox({0, 0.5, 0.5}, {6, 1, 1})),
       support::MakeBody(factory, rooms, support::Kind::Skin), 1.5, 0.0},
      {"wall between two rooms, which goes on above them",
       support::MakeBody(factory, support::MakeWalls({{1, 0}, {1, 2}}, 0, 3), support::Kind::Skin),
       support::MakeBody(factory, rooms, support::Kind::Skin), 6.0, 2.0},
      {"floor with a wall under it, where a sheet that lies on the floor ends",
       support::MakeBody(factory, support::MakeSquare(4.0).Append(support::MakeWalls({{2, 0}, {2, 2}}, -3, 0)),
                         support::Kind::Skin),
       support::MakeBody(factory, support::MakeSquare(2.0), support::Kind::Skin), 22.0, 10.0},
      {"bar through a skin whose hollow is filled", support::MakeBody(factory, support::MakeBox({-3, 0, 0}, {3, 1, 1})),
       support::MakeBody(factory, filled, support::Kind::Skin), 6.0, 4.0},
      {"plane through one of two skins that touch", skins, makePlane({0.5, 0, 0}, ZEOMathI), 40.0, 32.0},
      {"skins on plane", skins, makePlane({0, 0, 0}, ZEOMathK), 40.0, 40.0},
      {"plane on the first of two cubes", pair, makePlane({1, 0, 0}, ZEOMathI), 16.0, 8.0},
      {"plane on the second of two cubes", pair, makePlane({3, 0, 0}, ZEOMathI), 16.0, 8.0},
      {"plane behind two cubes", pair, makePlane({-1, 0, 0}, ZEOMathI), 16.0, 16.0},
      {"plane before two cubes", pair, makePlane({5, 0, 0}, ZEOMathI), 16.0, 0.0},
      {"one of two cubes cut", pair, makePlane({0, 0, 0}, ZEOMathI), 16.0, 12.0},
      {"plane between cubes", pair, makePlane({2, 0, 0}, ZEOMathI), 16.0, 8.0},
      {"cube inside the matter of another one", nested, makePlane({0, 0, 0.75}, ZEOMathK), 8.0, 1.0},
      {"cube by cube", cube, support::MakeBody(factory, support::MakeCube(2.0).Move(1, 1, 1)), 8.0, 1.0},
  };
  for (const auto& [name, body, clipping, area, inside] : cases) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << name << ", side " << side);
      auto* oper = ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, body, clipping);
      ASSERT_TRUE(oper);
      // Without this mode the journal doesn't report volumes, and the checks below look at them.
      oper->SetVolumeJournalMode(1);
      const ZEOBody* result = Run(oper);
      const double expected = side == 1 ? inside : area - inside;
      EXPECT_EQ(result != nullptr, expected > 0);
      // If nothing is kept, each face of the body must be reported as deleted. Otherwise the first
      // condition already satisfies the check.
      for (const ZEOCell* face : body->GetCells(2)) EXPECT_TRUE(expected > 0 || journal->IsDeleted(face));
      if (!result) continue;
      for (const ZEOCell* volume : result->GetCells(3)) EXPECT_FALSE(journal->IsDeleted(volume));
      const support::Triangles triangles = support::GetTriangles(*result);
      // Solids are compared by volume and sheets by area, so both kinds can share one table.
      EXPECT_NEAR(body->GetDimension() == 3 ? triangles.GetVolume() : triangles.GetArea(), expected, 1e-9);
      support::ExpectOrigins(*journal, {body, clipping}, *result);
    }
  }
}

// A plane that misses a skin lies outside it as a whole.
TEST_F(Boolean, ClippingInfinitePlanes) {
  ZEOBody* skin = support::MakeBody(factory, support::MakeCube(2.0), support::Kind::Skin);
  for (const double height : {0.0, 5.0}) {
    ZEOBody* plane = MakeInfinitePlane(ZEOMathPlane({0, 0, height}, ZEOMathK));
    const ZEOBody* inside = Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), 1, plane, skin));
    EXPECT_FALSE(error);
    // At height 0 the plane crosses the cube's skin, and the square of 2 x 2 = 4 inside remains.
    // At height 5 it misses the skin, so nothing remains, which must not raise an error.
    EXPECT_NEAR(inside ? support::GetTriangles(*inside).GetArea() : 0, height == 0 ? 4 : 0, 1e-9);
    EXPECT_FALSE(Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), -1, plane, skin)));
    EXPECT_TRUE(error);  // the result would be infinite
  }
}

// Tiles that face the other way are separate shells, which share cells with the others.
TEST_F(Boolean, TilesThatFaceDifferentWaysKeepCommonEdges) {
  const auto clip = [&](const std::set<int>& turnedTiles, const support::Triangles& box, short side) {
    support::Triangles tiles = support::MakeSquare(4.0, 4, 2);
    for (std::size_t i = 0; i < tiles.corners.size(); ++i) {
      // Swapping two corners reverses the order around the triangle, and with it the side to which
      // its tile faces.
      if (turnedTiles.contains(tiles.groups[i])) std::swap(tiles.corners[i][1], tiles.corners[i][2]);
    }
    ZEOBody* sheet = support::MakeBody(factory, tiles, support::Kind::Skin);
    const ZEOBody* result =
        Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, sheet, support::MakeBody(factory, box)));
    double length = 0;  // of the edges with two faces
    for (ZEOCell* edge : result->GetCells(1)) {
      // Counts an edge only if two faces of the result share it. If tiles that face different ways
      // each got their own copy of a common edge, either copy would have one face, and the length
      // would fall.
      if (edge->GetBoundedTopObjects(result, nullptr, nullptr, 0) == 2) {
        length += static_cast<ZEOEdge*>(edge)->GetLength();
      }
    }
    return length;
  };
  for (const support::Triangles& box : {support::MakeBox({-1, -1, -1}, {1, 1, 1}),  // in one tile
                                        support::MakeBox({1, -1, -1}, {3, 1, 1}),   // over one edge
                                        support::MakeBox({1, 1, -1}, {3, 3, 1}),    // over all of them
                                        support::MakeBox({2, 1, 0}, {3, 3, 1})}) {  // along an edge
    for (const short side : {1, -1}) {
      // The sheet without turned tiles sets the measure. For the box over the middle, side 1 keeps
      // two common lines of length 2 each, so 4 is expected however the tiles face.
      const double expected = clip({}, box, side);
      EXPECT_NEAR(clip({1}, box, side), expected, 1e-9);
      EXPECT_NEAR(clip({1, 2}, box, side), expected, 1e-9);
    }
  }
}

// Two parts of a face that touch at a vertex are one face only as long as they are connected elsewhere, too.
TEST_F(Boolean, PinchedFaceFallsApart) {
  support::Triangles mesh = support::MakeSquare(4.0, 4, 1);
  // One face goes around the tile in the second row and third column, from one of its corners to the opposite one.
  for (std::size_t i = 0; i < mesh.corners.size(); ++i) {
    ZEOMathPoint middle;
    for (const int corner : mesh.corners[i]) middle = middle + (mesh.points[corner] - ZEOMathPoint()) / 3.0;
    // Rows and columns are counted from 0, so a middle at (2.3, 1.6) is in tile 4 x 1 + 2 = 6. The
    // middle lies inside its tile, so rounding down is unambiguous.
    const int tile = 4 * static_cast<int>(middle.GetY()) + static_cast<int>(middle.GetX());
    // The seven tiles share the number 100, which no single tile can have, as those go up to 15.
    // Tiles 5 and 10 of this face meet only in the vertex (2, 2).
    mesh.groups[i] = std::set{5, 4, 8, 12, 13, 14, 10}.contains(tile) ? 100 : tile;
  }
  ZEOBody* sheet = support::MakeBody(factory, mesh, support::Kind::Skin);
  // Nine single tiles and the large face.
  ASSERT_EQ(sheet->GetCells(2).Size(), 10);
  // Covers tile 12 completely, which is the link between 4, 5, 8 on one end and 10, 13, 14 on the
  // other. What remains of the large face hangs together only at (2, 2), so it becomes two faces,
  // and 10 turns into 11.
  ZEOBody* box = support::MakeBody(factory, support::MakeBox({-1, 2.8, -1}, {1.2, 5, 1}));
  const ZEOBody* result = Run(ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), -1, sheet, box));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 11);
}

// Two posts on squares with a common corner. The side of each is one face, whose seam stands on that corner, where the
// four sides meet. On a corner of the slab its lower edge is divided.
TEST_F(Boolean, SeamsThatTouch) {
  support::Triangles squares;
  for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}, {2, 1}, {2, 2}, {1, 2}}) {
    squares.AddPoint({double(x), double(y), 0});
  }
  squares.AddQuad(0, 1, 2, 3, 0);
  // Uses point 2 again, so the two squares share the vertex (1, 1) itself and not just its
  // position.
  squares.AddQuad(2, 4, 5, 6, 1);
  const double offsets[] = {0, 1};
  ZEOBody* posts = Run(ZEOCreatePolyLinearExtrusionTopOper(
      factory.Get(), NewTopData(), support::MakeBody(factory, squares, support::Kind::Skin), ZEOMathK, offsets));
  ASSERT_TRUE(posts);
  // Three for each post: bottom, top, and a single face around the sides.
  ASSERT_EQ(posts->GetCells(2).Size(), 6);
  ZEOBody* slab = support::MakeBody(factory, support::MakeBox({0, 0, -1}, {10, 10, 0}));
  // The slab has 10 x 10 x 1 = 100, and each post adds 1. The posts stand on the slab's upper side
  // at z = 0, the first one in its corner.
  EXPECT_NEAR(GetVolume(Combine(ZEOBoolUnion, slab, posts)), 102, 1e-9);
}

// A result without matter isn't an error. The journal reports that the faces were deleted, but nothing about a body
// that only clips.
TEST_F(Boolean, NothingLeft) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2.0));
  ZEOBody* larger = support::MakeBody(factory, support::MakeCube(3.0));
  const auto create = [&](short side) {
    // Side 0 stands for the removal, so both operators can go through the same checks below.
    return side ? ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, cube, larger)
                : ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, cube, larger);
  };
  for (const short side : {0, -1}) {
    EXPECT_FALSE(Run(create(side)));
    EXPECT_EQ(code, S_FALSE);
    for (const ZEOBody* body : {cube, larger}) {
      // A removal uses up both operands, so the faces of both are deleted. Clipping reports this
      // only for the cube, and must say nothing about the larger body.
      for (const ZEOCell* face : body->GetCells(2)) EXPECT_EQ(journal->IsDeleted(face), body == cube || side == 0);
    }
  }
}

// This holds wherever the other operand is, and for any rotation.
TEST_F(Boolean, SolidsOfOneBodyGrowTogetherWhereTheyTouch) {
  using support::MakeBox;
  // In most of these bodies the boxes touch or overlap without being joined when the body is made.
  // The operation has to join them even if the other operand is far away.
  const support::Triangles block = MakeBox({0, 0, 0}, {10, 10, 10}),
                           layers = MakeBox({0, 0, 0}, {9, 6, 1}).Append(MakeBox({0, 0, 1}, {9, 6, 2})),
                           atEdge = MakeBox({0, 0, 0}, {2, 2, 2}).Append(MakeBox({2, 0, -1}, {3, 3, 0})),
                           crossing = MakeBox({1, 6, 3}, {7, 8, 7}).Append(MakeBox({5, 2, 4}, {8, 7, 8})),
                           bore = MakeBox({4, 4, 5}, {6, 6, 8}).Append(MakeBox({3, 3, 8}, {7, 7, 11})),
                           post = MakeBox({4, 4, 10}, {6, 6, 12}).Append(MakeBox({4, 4, 12}, {6, 6, 15})),
                           slats = MakeBox({0, 2, 0}, {4, 2.01, 2}).Append(MakeBox({2, 0, 2}, {2.01, 4, 4}));
  const struct {
    const char* name;
    ZEODynBooleanType type;
    support::Triangles first, second;
    // The bore takes 2 x 2 x 3 = 12 and, below the block's top, 4 x 4 x 2 = 32. Its walls add 8 x
    // 3 = 24 and 16 x 2 = 32 to the area, while its floors replace the opening of 16. The crossing
    // boxes have 48 + 60 - 6 = 102, and the tool takes 1. The slats have 2 x 16.12 = 32.24, less
    // twice the contact of 0.01 x 0.01.
    double volume, area;
  } cases[] = {
      {"a hole in steps", ZEOBoolRemoval, block, bore, 1000 - 12 - 32, 600 + 24 + 32},
      {"a post of two parts", ZEOBoolUnion, block, post, 1000 + 20, 600 + 40},
      {"a corner off the upper layer", ZEOBoolRemoval, layers, MakeBox({8, 5, 1.5}, {10, 7, 3}), 107.5, 168},
      {"one of two boxes at an edge", ZEOBoolRemoval, atEdge, MakeBox({2, 0, -3}, {6, 4, 0}), 8, 24},
      {"a corner off one of two boxes that cross", ZEOBoolRemoval, crossing, MakeBox({3, 1, 4}, {6, 3, 5}), 101, 160},
      {"a tool beside the layers", ZEOBoolRemoval, layers, MakeBox({20, 0, 0}, {21, 1, 1}), 108, 168},
      {"a tool beside thin slats on edge that cross", ZEOBoolRemoval, slats, MakeBox({20, 0, 0}, {21, 1, 1}), 0.16,
       32.2398},
  };
  for (const auto& [name, type, first, second, volume, area] : cases) {
    // With the second angle no side is parallel to an axis, so coordinates that were equal now
    // differ by rounding.
    for (const double angle : {0.0, 0.4}) {
      SCOPED_TRACE(testing::Message() << name << ", turned by " << angle);
      // Takes a copy, since Turn changes the mesh and the table's entries are needed again for the
      // other angle. Both operands get the same rotation, so they keep their relative position.
      const auto make = [&](support::Triangles mesh) { return MakeBody(factory, mesh.Turn({1, 2, 3}, angle)); };
      const ZEOBody* result = Combine(type, make(first), make(second));
      ASSERT_TRUE(result);
      // Solids that stayed separate would still give the right volume, so their number is checked
      // too.
      EXPECT_EQ(result->GetCells(3).Size(), 1);
      EXPECT_NEAR(GetVolume(result), volume, 1e-6);
      EXPECT_NEAR(support::GetTriangles(*result).GetArea(), area, 1e-6);
    }
  }
}

// A plug in a blind hole has edges in common with the block, and a bore passes through both.
TEST_F(Boolean, SolidsWithCommonEdgesGrowTogether) {
  const auto makeCylinder = [&](double height) {
    return support::MakeBody(factory, support::MakeCylinder(5, height, 8).Move(20, 20, 15));
  };
  ZEOBody* block = support::MakeBody(factory, support::MakeBox({0, 0, 0}, {40, 40, 20}));
  // The hole goes from z = 15 to the top at 20, while the plug ends at 18. The plug thus touches
  // the floor and the wall of the hole, and the upper 2 stay open.
  ZEOBody *drilled = Combine(ZEOBoolRemoval, block, makeCylinder(5)), *plug = makeCylinder(3);
  const std::unique_ptr<ZEOQDPolyBodyJoinTopOper> join(
      ZEOCreatePolyBodyJoinTopOper(factory.Get(), nullptr, {drilled, plug}));
  join->EnableJoinInternalEdgesMode();  // isn't recorded, so this run isn't replayed
  ZEOBody* joined = nullptr;
  ASSERT_EQ(join->RunAndGetResult(joined, error.Out()), S_OK);
  ZEOBody* bore = support::MakeBody(factory, support::MakeCylinder(2, 50, 8).Turn({0, 1, 0}, Pi / 2).Move(-1, 20, 15));
  // The second result has the plug united with the block before the bore is made. The joined body
  // still has cells between its parts, and if the removal left any of them, it would have more
  // faces or more area.
  const ZEOBody *result = Combine(ZEOBoolRemoval, joined, bore),
                *ofOne = Combine(ZEOBoolRemoval, Combine(ZEOBoolUnion, drilled, plug), bore);
  ASSERT_TRUE(result && ofOne);
  EXPECT_EQ(result->GetCells(2).Size(), ofOne->GetCells(2).Size());
  EXPECT_NEAR(support::GetTriangles(*result).GetArea(), support::GetTriangles(*ofOne).GetArea(), 1e-6);
}

// The pieces of a ball and a bolt have the same triangles where they touch.
TEST_F(Boolean, PiecesOfTwoSolidsGrowTogether) {
  ZEOBody *ball = support::MakeBody(factory, support::MakeSphere(10, 4, 8)),
          *bolt = support::MakeBody(factory, support::MakeCylinder(4, 15, 8).Move(2, 0, 0)),
          *half = support::MakeBody(factory, support::MakeBox({0, -20, -20}, {20, 20, 20}));
  // The ball without the bolt, what both have in common, and the bolt without the ball. They don't
  // overlap and together fill the union of the two.
  const ZEOListPtrZEOBody pieces{Combine(ZEOBoolRemoval, ball, bolt), Combine(ZEOBoolIntersection, ball, bolt),
                                 Combine(ZEOBoolRemoval, bolt, ball)};
  ZEOBody* joined = Run(ZEOCreatePolyBodyJoinTopOper(factory.Get(), NewTopData(), pieces));
  ASSERT_TRUE(joined);
  // Removing the half at x > 0 makes the operator process the joined body. The same cut through
  // the real union gives the number of faces to expect, so divisions left between the pieces would
  // show.
  EXPECT_EQ(Combine(ZEOBoolRemoval, joined, half)->GetCells(2).Size(),
            Combine(ZEOBoolRemoval, Combine(ZEOBoolUnion, ball, bolt), half)->GetCells(2).Size());
}

TEST_F(Boolean, OptionsKeepDivisionsAndReportVolumes) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2.0));
  ZEOBody* moved = support::MakeBody(factory, support::MakeCube(2.0).Move(1, 1, 1));
  for (const bool isDivided : {false, true}) {
    auto* oper = ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, cube, moved);
    if (isDivided) oper->ForcePartitioningMode();
    oper->SetVolumeJournalMode(isDivided);
    EXPECT_EQ(oper->GetVolumeJournalMode(), isDivided);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The divided union consists of each cube without the common corner, and this corner, with
    // volumes of 7, 7 and 1.
    EXPECT_EQ(result->GetCells(3).Size(), isDivided ? 3 : 1);
    // These lists count from 1, so this is the cube's only volume. When divided, it ends up in two
    // pieces, its own remainder and the common corner. Without the volume journal, nothing is
    // reported for it.
    const ZEOListPtrZEOGeometry pieces = journal->GetLasts(*cube->GetCells(3)[1]);
    EXPECT_EQ(pieces.Size(), isDivided ? 2 : 0);
  }
}

// Faces between the volumes of an operand are kept on request, as far as they still divide the result.
TEST_F(Boolean, DividedOperand) {
  const support::Row row(factory);  // 0 to 3 along x, divided at 1 and 2
  // Reaches around a part of the first wall, so that this one no longer divides anything.
  ZEOBody* box = support::MakeBody(factory, support::MakeBox({0.5, 0.5, 0.5}, {1.5, 3, 3}));
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  const struct {
    ZEODynBooleanType type;
    bool isSimplified;
    // The box has 1 x 2.5 x 2.5 = 6.25 and shares 0.25 with the row of 3, so the union has 9. Its
    // last part from x = 2 to 3 stays divided off, which gives 8 and 1. The wall at x = 1 halves
    // the common part into 0.125 each, and the removal takes one of these from each of the first
    // two parts, leaving 0.875, 0.875 and 1.
    std::vector<double> volumes;
  } cases[] = {{ZEOBoolUnion, true, {9.0}},         {ZEOBoolUnion, false, {8.0, 1.0}},
               {ZEOBoolIntersection, true, {0.25}}, {ZEOBoolIntersection, false, {0.125, 0.125}},
               {ZEOBoolRemoval, true, {2.75}},      {ZEOBoolRemoval, false, {0.875, 0.875, 1.0}}};
  for (const auto& [type, isSimplified, expected] : cases) {
    SCOPED_TRACE(testing::Message() << "operation " << type << ", simplified " << isSimplified);
    auto* oper = ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, row.body, box);
    if (!isSimplified) oper->DisableSimplifyMode();
    oper->SetVolumeJournalMode(1);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    std::vector<double> volumes;
    for (ZEOCell* volume : result->GetCells(3)) {
      // Puts the volume into a body of its own, because GetVolume measures whole bodies.
      volumes.push_back(GetVolume(kit.CreateBodyFromListOfCells({volume})));
      const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*volume, ZEOKVXJournal::OrItself);
      EXPECT_GT(sources.Size(), 0);
      // The origin of a volume has to be a volume, even where faces of both operands bound it.
      for (const ZEOGeometry* source : sources) EXPECT_TRUE(ZEOKVXCast<ZEOVolume>(source));
    }
    // The order in which the result lists its volumes is not part of what is tested, so they are
    // compared without it.
    EXPECT_THAT(volumes, testing::UnorderedPointwise(testing::DoubleNear(1e-9), expected));
    support::ExpectOrigins(*journal, {row.body, box}, *result);
    // This is the wall at x = 1. A simplified result drops it in any operation. Otherwise it goes
    // only in the union, where the box connects both its sides; the intersection and the removal
    // keep the part that still divides them.
    EXPECT_EQ(journal->IsDeleted(row.faces[1]), isSimplified || type == ZEOBoolUnion);
  }
}

// A wall that ends inside the matter is removed. The edge on which it stood stays in its face, as far as the face is
// kept.
TEST_F(Boolean, EdgeThatEndsInsideAFace) {
  const struct {
    const char* name;
    support::Triangles cube, wall;
    ZEODynBooleanType type;
    support::Triangles second;
    // In the first case the wall stands on the upper side from x = -2 to 2, and the second cube
    // covers it from x = 0, so 2 remain. In the second case the wall at x = -2 meets the upper
    // side along 4, from y = -3 to 1, and the side y = -3 along 3, from z = 0 to 3. The tool
    // begins at x = -1 and doesn't reach it, so 4 + 3 = 7 remain.
    double length;
  } cases[] = {
      {"half covered", support::MakeCube(10),
       support::MakeSquare(4).Turn(ZEOMathVector(ZEOMathI), Pi / 2).Move(-2, 0, 2), ZEOBoolUnion,
       support::MakeCube(10).Move(5, 1, 2), 2},
      {"over a corner, beside the cut", support::MakeTiledCube(6, 6, 6),
       support::MakeSquare(6).Turn(ZEOMathVector(ZEOMathJ), -Pi / 2).Move(-2, -5, 0), ZEOBoolRemoval,
       support::MakeTiledCube(6, 6, 6).Move(2, 2, 0), 7},
  };
  for (const auto& [name, cube, wall, type, second, expected] : cases) {
    SCOPED_TRACE(name);
    const ZEOListPtrZEOBody walls{support::MakeBody(factory, wall, support::Kind::Skin)};
    ZEOBody* divided =
        Run(ZEOCreatePolyPartitioningTopOper(factory.Get(), NewTopData(), support::MakeBody(factory, cube), walls));
    ASSERT_TRUE(divided);
    const ZEOBody* result = Combine(type, divided, support::MakeBody(factory, second));
    ASSERT_TRUE(result);
    double length = 0;
    for (const ZEOCell* edge : result->GetCells(1)) {
      // The solid's usual edges, each between two faces, don't pass here; they would add far more
      // than the expected length. What counts is the edge that lies within a face.
      if (edge->IsOnBorder(*result)) length += static_cast<const ZEOEdge*>(edge)->GetLength();
    }
    EXPECT_NEAR(length, expected, 1e-6);
  }
}

TEST_F(Boolean, RefusedOperands) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2.0));
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4.0), support::Kind::Skin);
  ZEOBody* exact = support::MakeExactBody(factory, support::MakeCube(2.0));
  const auto isAccepted = [&](short side, ZEOBody* first, ZEOBody* second) {
    // Nothing is run: a refusal already shows when the operator is created, as a null pointer. An
    // accepted one is deleted at once.
    return std::unique_ptr<ZEOQDPolyTopOperator>(
               side ? ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), side, first, second)
                    : ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, first, second)) != nullptr;
  };
  ZEOBody* mixed = support::MakeBody(factory, support::MakeCube(2.0));
  // The body now has a volume and a sheet, and such a mixture can't be clipped.
  mixed->AddDomain(*sheet->GetDomain(1));
  // Unite is 0 and makes the lambda above create a union. The other two are passed on as the side
  // of a clipping, where 2 isn't a valid value.
  constexpr short Unite = 0, Inside = 1, NoSide = 2;
  const struct {
    short side;
    ZEOBody *first, *second;
    // One exact operand is fine in either place, but not two. A sheet can be clipped by a cube,
    // and an exact cube by a sheet, while a union of a cube and a sheet is refused.
    bool isAccepted;
  } cases[] = {{Unite, cube, cube, true},     {Unite, cube, exact, true},     {Unite, exact, cube, true},
               {Unite, exact, exact, false},  {Unite, cube, sheet, false},    {Unite, cube, nullptr, false},
               {Unite, nullptr, cube, false}, {Inside, sheet, cube, true},    {Inside, exact, sheet, true},
               {Inside, exact, exact, false}, {Inside, cube, nullptr, false}, {NoSide, cube, cube, false},
               {Inside, mixed, cube, false}};
  for (const auto& row : cases) EXPECT_EQ(isAccepted(row.side, row.first, row.second), row.isAccepted) << &row - cases;
}

// The model size is a million. There is no result if it would exceed the model, or if an operand is so far outside that
// positions can't be compared.
TEST_F(Boolean, TellsWhichInputExceedsTheModel) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeBox({0, 0, 0}, {10, 10, 10}));
  const struct {
    ZEODynBooleanType type;
    // Half the extent of a box that begins at x = 5. A removal with 2e6 leaves 5 x 10 x 10 = 500,
    // well inside the model, so the tool may exceed it. The union with the same box would be too
    // large itself. At 3e11 even the removal is refused, although its result would be just as
    // small.
    double size;
    bool hasResult;
  } cases[] = {{ZEOBoolRemoval, 2e6, true}, {ZEOBoolUnion, 2e6, false}, {ZEOBoolRemoval, 3e11, false}};
  for (const auto& [type, size, hasResult] : cases) {
    ZEOBody* large = support::MakeBody(factory, support::MakeBox({5, -size, -size}, {size, size, size}));
    const ZEOBody* result = Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, cube, large));
    ASSERT_EQ(result != nullptr, hasResult) << size;
    if (result) {
      EXPECT_NEAR(support::GetTriangles(*result).GetVolume(), 500, 1e-6);
    } else {
      EXPECT_EQ(error->GetMsgId(), "QDPolyInOutOfRange_Input_ERR_9248") << size;
    }
  }
}

TEST_F(Boolean, InterruptedRunLeavesNothing) {
  struct : ZEOKVXProgressBar {
    // A nonzero value lets the run go on, so it is stopped at the first report that reaches end.
    unsigned char SetProgress(double percent) override { return percent < end; }
    double end;
  } bar;
  ZEOBody* bodies[] = {support::MakeBody(factory, support::MakeSphere(2.0, 2000)),
                       support::MakeBody(factory, support::MakeSphere(2.0, 2000).Move(1, 0.5, 0))};
  // Counted after the operands are made, so that a difference can only come from the runs.
  const int nbObjects = factory->GetNbObjects();
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, bodies[0], bodies[1]));
  oper->SetProgressBarCB(&bar, 0, 100);
  // One operator runs four times, so each run must start afresh after an interrupted one. The last
  // limit lies beyond the range of 0 to 100 and lets the run finish. It has to come last, because
  // its result stays in the factory and changes the number of objects.
  for (const double end : {20.0, 60.0, 90.0, 101.0}) {
    bar.end = end;
    ZEOBody* result = nullptr;
    EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), end < 100 ? E_FAIL : S_OK);
    EXPECT_EQ(ZEOKVXIsInterruptError(error.Get()), end < 100);
    EXPECT_EQ(result == nullptr, end < 100);
    EXPECT_EQ(factory->GetNbObjects() == nbObjects, end < 100);
  }
}

}  // namespace
