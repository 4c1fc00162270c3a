/*
 * Divides solids and surfaces by a cutter and checks the pieces on each side of it. The body is
 * the first operand and the cutter the second; after one Run, the results for side 1, side -1 and
 * all pieces (3) are fetched in turn. Fixed cases state sizes and cell counts by hand. The random
 * ones rely on relations instead: both sides add up to the whole, an intersection line cuts like
 * the surface it came from, and a closed cutter agrees with the Booleans. Random generators have
 * fixed seeds, so a failing case can be repeated by its number.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <set>

#include "Measures.h"
#include "Random.h"
#include "Reports.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "support/Bodies.h"

using support::Kind;
using support::MakeBox;
using support::MakePolyBody;
using support::MakePolyWire;
using support::Triangles;

namespace {

ZEORef<ZEOPolyBody> MakeSolid(const ZEOMathPoint& low, const ZEOMathPoint& high) {
  return MakePolyBody(MakeBox(low, high));
}
// Returns a square around the origin in the plane z = 0, facing up.
Triangles MakeFlat(double size) { return support::MakeSquare(size).Move(-size / 2, -size / 2, 0); }
ZEORef<ZEOPolyBody> MakeFlatSkin(double size, double z = 0) {
  return MakePolyBody(MakeFlat(size).Move(0, 0, z), Kind::Skin);
}

// Returns a body with the volumes into which the solids divide each other.
ZEORef<ZEOPolyBody> MakePartition(const std::vector<Triangles>& solids) {
  ZEOPolyBodyNaryCombine::Options options;
  options.SetKeepDividing(2, true);
  ZEOPolyBodyNaryCombine combine;
  combine.SetOptions(options);
  // AddOperand gets a bare pointer, so this vector holds the references until the result has been
  // fetched.
  std::vector<ZEORef<ZEOPolyBody>> bodies;
  for (const Triangles& solid : solids) {
    bodies.push_back(MakePolyBody(solid));
    combine.AddOperand(bodies.back().Get());
  }
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(combine.Run(), S_OK);
  EXPECT_EQ(combine.GetResult(result.Out()), S_OK);
  return result;
}

// The boxes touch in the plane x = 1 and share one face there, which makes 11 faces instead of 12.
// Each has a volume of 8.
ZEORef<ZEOPolyBody> MakeTwoVolumes() {
  return MakePartition({MakeBox({-1, -1, -1}, {1, 1, 1}), MakeBox({1, -1, -1}, {3, 1, 1})});
}

struct Piece {
  double size;  // volume or area, 0: null
  int volumes, faces, edges;
};

struct Case {
  const char* name;
  ZEORef<ZEOPolyBody> body, cutter;
  int status;  // of side 1
  Piece first, second, all;
};

// Side 1 is behind the cutter's faces, which is the inside of a closed cutter, and to the left of
// a wire as seen from the front of the face. The wire that comes up to the middle of the square
// and turns right thus leaves 12 on side 1 and the quarter of 4 on its right. Where a side is
// missing, the cases expect status 2 if the cutter reaches the body without parting it, and 3 if
// it stays outside or only lies on the top.
std::vector<Case> GetCases() {
  const ZEORef<ZEOPolyBody> cube = MakeSolid({-1, -1, -1}, {1, 1, 1}), square = MakeFlatSkin(4);
  Triangles standing = MakeFlat(4);
  standing.Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
  // Moved up by half its size, the wall only touches the square with its lower border, and this
  // has to divide it just as well.
  Triangles wall = standing;
  wall.Move(0, 0, 2);
  // The squares don't touch each other, and only the one that is cut comes back: all pieces
  // together have an area of 4, not 8. In the body with two volumes, which share a face, the
  // undivided volume is kept and counted to side 1.
  Triangles apart = MakeFlat(2);
  apart.Append(MakeFlat(2).Move(10, 0, 0));
  // The prism stands with one of its edges on the second square.
  Triangles wallAndPrism = standing;
  wallAndPrism.Append(support::MakePrism({{0, 0, 0}, {1, 1, 0}, {-1, 1, 0}}, 1)
                          .Turn(ZEOMathVector(1, 0, 0), std::numbers::pi / 2)
                          .Move(10, 0.5, 0));
  // The sheet crosses the plane z = 0, but is only some thousandths away from it everywhere.
  Triangles shallow = support::MakeSquare(4, 2).Move(-2, -2, 0);
  // There is one height for each point of the mesh, so this list has to change together with the
  // number of divisions above.
  const double heights[] = {-0.004, -0.006, 0.004, 0.004, 0, -0.006, -0.006, 0.002, 0.006};
  for (std::size_t i = 0; i < shallow.points.size(); ++i)
    shallow.points[i] = ZEOMathPoint(shallow.points[i].GetX(), shallow.points[i].GetY(), heights[i]);
  const Piece none{};
  // The counts follow from the cut. A plane through a cube splits four of its faces and adds one,
  // 6 + 4 + 1 = 11, and splits four edges and adds four, 12 + 4 + 4 = 20. The border of a square
  // starts with two edges. A cut across it splits both and adds one, which gives 5, while a wire
  // that ends inside splits one and stays as a slit, which gives 4 around a single face.
  return {
      {"cube by a square", cube, square, 0, {4, 1, 6, 12}, {4, 1, 6, 12}, {8, 2, 11, 20}},
      {"cube by a square that ends inside", cube, MakeFlatSkin(1), 2, none, none, none},
      {"cube by a square outside", cube, MakeFlatSkin(4, 3), 3, none, none, none},
      {"cube by a square on its top", cube, MakeFlatSkin(4, 1), 3, none, none, none},
      {"cube by a smaller one", cube, MakeSolid({0, 0, 0}, {1, 1, 1}), 0, {1, 1, 6, 12}, {7, 1, 9, 21}, {8, 2, 12, 24}},
      {"two volumes, one of them cut",
       MakeTwoVolumes(),
       MakePolyBody(MakeFlat(4).Move(-1, 0, 0), Kind::Skin),
       0,
       {12, 2, 12, 23},
       {4, 1, 6, 12},
       {16, 3, 16, 28}},
      {"square by a square", square, MakePolyBody(standing, Kind::Skin), 0, {8, 0, 1, 3}, {8, 0, 1, 3}, {16, 0, 2, 5}},
      {"square by a wall on it", square, MakePolyBody(wall, Kind::Skin), 0, {8, 0, 1, 3}, {8, 0, 1, 3}, {16, 0, 2, 5}},
      {"square by a cube", square, cube, 0, {4, 0, 1, 4}, {12, 0, 1, 6}, {16, 0, 2, 6}},
      {"square by one in its plane", square, MakeFlatSkin(2), 0, {4, 0, 1, 2}, {12, 0, 1, 4}, {16, 0, 2, 4}},
      {"square by a shallow sheet",
       MakeFlatSkin(2),
       MakePolyBody(shallow, Kind::Skin),
       0,
       {2, 0, 1, 3},
       {2, 0, 1, 3},
       {4, 0, 2, 5}},
      {"square by a wire",
       square,
       MakePolyWire({{0, -2, 0}, {0, 0, 0}, {2, 0, 0}}),
       0,
       {12, 0, 1, 4},
       {4, 0, 1, 4},
       {16, 0, 2, 6}},
      {"square by a wire that ends inside",
       square,
       MakePolyWire({{0, -2, 0}, {0, 0, 0}}),
       2,
       none,
       none,
       {16, 0, 1, 4}},
      {"square by a wire at its border", square, MakePolyWire({{-2, -2, 0}, {2, -2, 0}}), 2, none, none, {16, 0, 1, 3}},
      {"square by a wire above it", square, MakePolyWire({{-2, 0, 1}, {2, 0, 1}}), 3, none, none, none},
      {"the nearer of two squares",
       MakePolyBody(apart, Kind::Skin),
       MakePolyBody(standing, Kind::Skin),
       0,
       {2, 0, 1, 3},
       {2, 0, 1, 3},
       {4, 0, 2, 5}},
      {"the nearer of two squares, the other one touched",
       MakePolyBody(apart, Kind::Skin),
       MakePolyBody(wallAndPrism, Kind::Skin),
       0,
       {2, 0, 1, 3},
       {2, 0, 1, 3},
       {4, 0, 2, 5}},
  };
}

// The kind of the result decides what is measured, so one number in a case can stand for a volume
// or an area.
double GetSize(const ZEORef<ZEOPolyBody>& body) { return body->GetNbVolumes() > 0 ? GetVolume(body) : GetArea(body); }

void Check(const Case& test, ZEOPolyBodySplitter& splitter, int side, const Piece& wanted) {
  SCOPED_TRACE(std::string(test.name) + ", side " + std::to_string(side));
  ZEORef<ZEOPolyBody> result;
  Reports reports;
  int status = -1;
  ASSERT_EQ(splitter.GetResult(result.Out(), status, &reports, side), S_OK);
  // The status of the case only counts where no result comes back; with a result it has to be 0.
  // For the wire that ends inside, both sides are missing with status 2, while all pieces still
  // give the square with status 0. GetResult itself returns S_OK either way.
  EXPECT_EQ(status, result ? 0 : test.status);
  ASSERT_EQ(bool(result), wanted.size > 0);
  if (!result) return;
  EXPECT_NEAR(GetSize(result), wanted.size, 1e-9);
  EXPECT_EQ(result->GetNbVolumes(), wanted.volumes);
  EXPECT_EQ(result->GetNbFaces(), wanted.faces);
  EXPECT_EQ(result->GetNbEdges(), wanted.edges);
  EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
  CheckSources(*result, reports, {test.body.Get(), test.cutter.Get()});
}

TEST(ZEOPolyBodySplitter, GivesEachSide) {
  for (const Case& test : GetCases()) {
    ZEOPolyBodySplitter splitter;
    splitter.AddOperand(test.body.Get());
    splitter.AddOperand(test.cutter.Get());
    ASSERT_EQ(splitter.Run(), S_OK);
    Check(test, splitter, 1, test.first);
    Check(test, splitter, -1, test.second);
    Check(test, splitter, 3, test.all);
  }
}

// Cells are recognized by their address, so the set has to be filled from the very body that is
// given to the splitter, not from an equal one.
class Chosen : public ZEOPolyBodySplitter::CellTest {
 public:
  explicit Chosen(std::set<const ZEOPolyCell*> cells) : _cells(std::move(cells)) {}
  unsigned char IsToDivide(const ZEOPolyCell& cell) const override { return _cells.contains(&cell); }

 private:
  std::set<const ZEOPolyCell*> _cells;
};

// The cutter passes through the whole body, but only the chosen cells are divided.
TEST(ZEOPolyBodySplitter, DividesChosenCells) {
  const ZEORef<ZEOPolyBody> volumes = MakeTwoVolumes(),
                            faces = MakePolyBody(support::MakeSquare(4, 2, 1).Move(-2, -2, 0), Kind::Skin);
  std::set<const ZEOPolyCell*> skin;  // of the second volume
  // The face between the two volumes belongs to this skin too, so it is among the cells that may
  // be divided.
  for (ZEOPolyCellOrbitFaceIterator it(volumes->GetVolume(2)->GetFirstOrbit()); !it.End(); ++it)
    skin.insert(it.GetFace());
  const ZEORef<ZEOPolyBody> flat = MakeFlatSkin(10),
                            standing = MakePolyBody(
                                MakeFlat(6).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2).Move(-1, 0, 0),
                                Kind::Skin);
  // Dividing the second volume splits four of the 11 faces and adds one, which makes 16, and
  // choosing just its skin has to give the same. The standing cutter at x = -1 crosses two of the
  // four faces of the sheet, so one chosen face makes 5 and two make 6. With no cell chosen, Run
  // still succeeds but there is no result.
  const struct {
    const char* name;
    ZEORef<ZEOPolyBody> body, cutter;
    std::set<const ZEOPolyCell*> cells;
    double size;
    int volumes, faces;
  } cases[] = {{"one volume", volumes, flat, {volumes->GetVolume(2)}, 16, 3, 16},
               {"the skin of one volume", volumes, flat, skin, 16, 3, 16},
               {"no cell", volumes, flat, {}, 0, 0, 0},
               {"one face", faces, standing, {faces->GetFace(1)}, 16, 0, 5},
               {"two faces", faces, standing, {faces->GetFace(1), faces->GetFace(2)}, 16, 0, 6}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    // The splitter gets only the address of this object, which is therefore declared first and
    // destroyed last.
    const Chosen chosen(test.cells);
    ZEOPolyBodySplitter splitter;
    splitter.AddOperand(test.body.Get());
    splitter.AddOperand(test.cutter.Get());
    splitter.SetIsToDivide(&chosen);
    ASSERT_EQ(splitter.Run(), S_OK);
    ZEORef<ZEOPolyBody> result;
    Reports reports;
    ASSERT_EQ(splitter.GetResult(result.Out(), &reports, 3), S_OK);
    ASSERT_EQ(bool(result), test.size > 0);
    if (!result) continue;
    EXPECT_NEAR(GetSize(result), test.size, 1e-9);
    EXPECT_EQ(result->GetNbVolumes(), test.volumes);
    EXPECT_EQ(result->GetNbFaces(), test.faces);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    CheckSources(*result, reports, {test.body.Get(), test.cutter.Get()});
  }
}

// Returns the sizes of both sides and of all pieces, and checks that each result is ready for use.
std::array<double, 3> GetSizes(const ZEORef<ZEOPolyBody>& body, const ZEORef<ZEOPolyBody>& cutter,
                               double error = 1e-6) {
  ZEOPolyBodySplitter splitter;
  splitter.AddOperand(body.Get());
  splitter.AddOperand(cutter.Get());
  EXPECT_EQ(splitter.Run(), S_OK);
  // A missing result leaves its size at 0, and callers read that as not divided.
  std::array<double, 3> sizes{};
  for (int i = 0; i < 3; ++i) {
    ZEORef<ZEOPolyBody> result;
    EXPECT_EQ(splitter.GetResult(result.Out(), nullptr, std::array{1, -1, 3}[i]), S_OK);
    if (!result) continue;
    sizes[i] = GetSize(result);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
  }
  // If the cutter doesn't part the body, both sides are missing although all pieces may still give
  // the whole body, as with a wire that ends inside. The sum is therefore only compared when there
  // is at least one side.
  if (sizes[0] + sizes[1] > 0) {
    EXPECT_NEAR(sizes[0] + sizes[1], sizes[2], error);
  }
  return sizes;
}

// Both sides together are the whole body. The line in which two surfaces meet cuts one of them in the same way as the
// other surface.
TEST(ZEOPolyBodySplitter, MakesTheWholeOfBothSides) {
  Random random(11);
  for (int i = 0; i < GetNbCases(40, 2000) && !HasFailure(); ++i) {
    SCOPED_TRACE("pair " + std::to_string(i));
    const Triangles shape = random.Shape().Move(0.01, 0.02, 0.03);  // without common faces
    // Two of three cutters on average are closed shapes; the others are large squares that act as
    // planes.
    const Triangles other = random.Int(3) ? random.Shape() : MakeFlat(40).Turn(random.Direction(), random.Real(0, 6));
    const ZEORef<ZEOPolyBody> surface = MakePolyBody(shape, Kind::Skin), cutter = MakePolyBody(other, Kind::Skin);
    // The sizes aren't needed here, since GetSizes makes its own checks on the divided solid.
    GetSizes(MakePolyBody(shape), cutter);
    const std::array<double, 3> sizes = GetSizes(surface, cutter);

    ZEOPolyBodyIntersect intersect(0.001);
    intersect.AddOperand(surface.Get());
    intersect.AddOperand(cutter.Get());
    ASSERT_EQ(intersect.Run(), S_OK);
    ZEORef<ZEOPolyBody> wire;
    // Surfaces that don't meet have no line in common, which leaves no wire to cut with.
    if (intersect.GetResult(wire.Out(), nullptr) != S_OK) continue;
    const std::array<double, 3> byWire = GetSizes(surface, wire);
    // Sizes are compared side by side, so the wire also has to run in the direction that keeps
    // side 1 of the cutter on its left.
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(sizes[k], byWire[k], 0.01);
  }
}

// Where the bars are short, snapping leaves needles along the cut. Near a vertex of sheet 72, the wall gets a fold, and
// the intersection line passes over it.
TEST(ZEOPolyBodySplitter, PartsFineSheets) {
  // The sheet numbers depend on this seed and on the order of all draws in the loop. One more draw
  // would turn sheet 72 into another shape, and fewer than 73 cases would leave it out.
  Random random(3);
  for (int i = 0; i < GetNbCases(75, 600) && !HasFailure(); ++i) {
    SCOPED_TRACE("sheet " + std::to_string(i));
    const ZEORef<ZEOPolyBody> sheet = MakePolyBody(random.WavySheet(3), Kind::Skin);
    Triangles wall = MakeFlat(20).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
    wall.Turn(ZEOMathVector(0, 0, 1), random.Real(0, 6)).Move(random.Real(-1, 1), random.Real(-1, 1), 0);
    const ZEORef<ZEOPolyBody> cutter = MakePolyBody(wall, Kind::Skin);
    const std::array<double, 3> sizes = GetSizes(sheet, cutter);
    // The wall is much larger than the sheet and passes near its middle, so neither side may be
    // missing.
    EXPECT_GT(std::min(sizes[0], sizes[1]), 0);

    ZEOPolyBodyIntersect intersect(0.001);
    intersect.AddOperand(sheet.Get());
    intersect.AddOperand(cutter.Get());
    ASSERT_EQ(intersect.Run(), S_OK);
    ZEORef<ZEOPolyBody> wire;
    ASSERT_EQ(intersect.GetResult(wire.Out(), nullptr), S_OK);
    // The line has to come out as one open edge from border to border. A gap or a branch along it
    // would add edges or vertices.
    EXPECT_EQ(wire->GetNbEdges(), 1);
    EXPECT_EQ(wire->GetNbVertices(), 2);
    // Side 1 is enough here, because GetSizes has already checked that the other side makes up the
    // rest.
    EXPECT_NEAR(GetSizes(sheet, wire)[0], sizes[0], 0.001);
  }
}

// Returns the volume of the Boolean's result.
double Combine(const Triangles& one, const Triangles& two, int operation) {
  const ZEORef<ZEOPolyBody> first = MakePolyBody(one), second = MakePolyBody(two);
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.AddOperand(first.Get());
  boolean.AddOperand(second.Get());
  ZEORef<ZEOPolyBody> result;
  // Any success code will do, and a Boolean that leaves no body counts as a volume of 0.
  EXPECT_GE(boolean.Run(operation, result.Out(), nullptr), 0);
  return result ? GetSize(result) : 0;
}

// Coordinates are whole numbers, so that faces coincide completely or in part. A closed cutter divides a solid into its
// intersection and its removal.
TEST(ZEOPolyBodySplitter, TakesFacesThatCoincide) {
  Random random(5);
  for (int i = 0; i < GetNbCases(100, 5000) && !HasFailure(); ++i) {
    SCOPED_TRACE("pair " + std::to_string(i));
    const ZEOMathVector axis = random.Direction();
    // About a third of the pairs stay unturned and keep their whole coordinates. The others share
    // one axis and angle for all their boxes, so that their faces still coincide, but with rounded
    // coordinates.
    const double angle = random.Int(3) ? random.Real(0, 6) : 0;
    const auto make = [&](bool isFlat) {
      int low[3], high[3];
      for (int k = 0; k < 3; ++k) {
        low[k] = random.Int(4);
        // The upper bound is at least one above the lower and at most 4: for low = 3 it can only
        // be 4, for low = 0 it is 1 to 4. No box is flat, and all of them crowd into the same
        // small space.
        high[k] = low[k] + 1 + random.Int(4 - low[k]);
      }
      Triangles box = MakeBox(ZEOMathPoint(low[0], low[1], low[2]), ZEOMathPoint(high[0], high[1], high[2]));
      const int side = 2 * random.Int(6);
      // Two triangles in a row make up one side of the box, so an even index picks a whole side.
      // Both go into group 0 and become one face.
      if (isFlat) box = {box.points, {box.corners[side], box.corners[side + 1]}, {0, 0}};
      return box.Turn(axis, angle);
    };
    const bool isFlat = random.Int(2);
    const Triangles solid = make(false), mesh = make(isFlat);
    const ZEORef<ZEOPolyBody> cutter = MakePolyBody(mesh, Kind::Skin);
    const std::array<double, 3> sizes = GetSizes(MakePolyBody(solid), cutter);
    if (!isFlat) {
      const double inside = Combine(solid, mesh, 2), outside = Combine(solid, mesh, 3);
      // A cutter that misses the solid or encloses it divides nothing, and both sides are then
      // missing. If the solid lies within the cutter, the intersection is the full volume, but the
      // size expected for side 1 is still 0.
      const bool isDivided = inside > 0 && outside > 0;
      EXPECT_NEAR(sizes[0], isDivided ? inside : 0, 1e-6);
      EXPECT_NEAR(sizes[1], isDivided ? outside : 0, 1e-6);
    }
    GetSizes(MakePolyBody(make(true), Kind::Skin), cutter);
    // The three boxes may overlap, so the cutter also meets inner faces between volumes.
    GetSizes(MakePartition({make(false), make(false), make(false)}), cutter);
  }
}

// The cutter is the skin of a copy, turned or moved a little. Within the tolerance everything coincides, and above it
// the layers are thin.
TEST(ZEOPolyBodySplitter, CutsByNearCopies) {
  const Triangles shapes[] = {support::MakeCube(10), support::MakeTorus(10, 3, 16, 10)};
  for (const Triangles& shape : shapes)
    for (int exponent = -9; exponent < 0; exponent += GetNbCases(2, 1))
      for (int kind = 0; kind < 2; ++kind) {
        SCOPED_TRACE(std::to_string(shape.corners.size()) + " triangles, 1e" + std::to_string(exponent) + ", kind " +
                     std::to_string(kind));
        const double step = std::pow(10, exponent);
        Triangles copy = shape;
        kind == 0 ? copy.Turn(ZEOMathVector(0.3, 0.7, 1), step) : copy.Move(step, 0.3 * step, -0.7 * step);
        // The allowed error is that of a layer 1e-4 thick over the whole surface, for example 0.06
        // for an area of 600.
        GetSizes(MakePolyBody(shape), MakePolyBody(copy, Kind::Skin), 1e-4 * shape.GetArea());  // flakes are removed
        GetSizes(MakePolyBody(shape, Kind::Skin), MakePolyBody(copy, Kind::Skin));
      }
}

// Three planes that cross each other are one cutter. The sheet passes near the point or the lines where they meet.
TEST(ZEOPolyBodySplitter, CutsByJoinedPlanes) {
  ZEOPolyBodyNaryCombine combine;
  combine.SetSurfacicMode(true);
  std::vector<ZEORef<ZEOPolyBody>> planes;
  // The flat square faces along z. Turned by a right angle around z it stays in z = 0, around x it
  // comes to y = 0, and around y to x = 0, so the three are the coordinate planes.
  for (const ZEOMathVector& axis : {ZEOMathVector(0, 0, 1), ZEOMathVector(1, 0, 0), ZEOMathVector(0, 1, 0)}) {
    planes.push_back(MakePolyBody(MakeFlat(40).Turn(axis, std::numbers::pi / 2), Kind::Skin));
    combine.AddOperand(planes.back().Get());
  }
  ZEORef<ZEOPolyBody> joined;
  ASSERT_EQ(combine.Run(), S_OK);
  ASSERT_EQ(combine.GetResult(joined.Out()), S_OK);

  Random random(2);
  for (int i = 0; i < GetNbCases(60, 2000) && !HasFailure(); ++i) {
    SCOPED_TRACE("sheet " + std::to_string(i));
    Triangles sheet = i % 3 == 0 ? random.WavySheet(3) : MakeFlat(6);
    // Every third sheet is turned by 45 degrees around x and so contains the line where the planes
    // y = 0 and z = 0 meet. The others get a random direction.
    i % 3 == 1 ? sheet.Turn({1, 0, 0}, std::numbers::pi / 4) : sheet.Turn(random.Direction(), random.Real(0, 6));
    // Drawing the exponent spreads the shifts evenly over the magnitudes from 1e-6 to 1e-2, below
    // and above the tolerance.
    const double step = std::pow(10, random.Real(-6, -2));
    sheet.Move(random.Real(-step, step), random.Real(-step, step), random.Real(-step, step));
    ZEOPolyBodySplitter splitter;
    const ZEORef<ZEOPolyBody> body = MakePolyBody(sheet, Kind::Skin);
    splitter.AddOperand(body.Get());
    splitter.AddOperand(joined.Get());
    ZEORef<ZEOPolyBody> all;
    ASSERT_EQ(splitter.Run(), S_OK);
    ASSERT_EQ(splitter.GetResult(all.Out(), nullptr, ZEOPolyBodySplitter::AllPieces), S_OK);
    ASSERT_TRUE(all);
    const Triangles pieces = support::GetTriangles(*all);
    EXPECT_NEAR(pieces.GetArea(), sheet.GetArea(), 0.001);

    // No face lies on both sides of a plane.
    std::map<int, ZEOMathBox> boxes;
    // The group of a triangle is the face it belongs to, so each face gets a box around all its
    // corners.
    for (std::size_t k = 0; k < pieces.corners.size(); ++k)
      for (int corner : pieces.corners[k]) boxes[pieces.groups[k]].Add(pieces.points[corner]);
    for (const auto& [face, box] : boxes)
      for (int axis = 0; axis < 3; ++axis)
        EXPECT_LT(std::min(-box.GetLow().GetCoord(axis), box.GetHigh().GetCoord(axis)), 0.01);
  }
}

}  // namespace
