#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"

#include <gtest/gtest.h>

#include <numbers>
#include <set>

#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyVolume.h"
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
// Around the origin, in the plane z = 0; it points up.
Triangles MakeFlat(double size) { return support::MakeSquare(size).Move(-size / 2, -size / 2, 0); }
ZEORef<ZEOPolyBody> MakeFlatSkin(double size, double z = 0) {
  return MakePolyBody(MakeFlat(size).Move(0, 0, z), Kind::Skin);
}

// Two cubes with a wall between them.
ZEORef<ZEOPolyBody> MakeTwoVolumes() {
  const ZEORef<ZEOPolyBody> one = MakeSolid({-1, -1, -1}, {1, 1, 1}), two = MakeSolid({1, -1, -1}, {3, 1, 1});
  ZEOPolyBodyOverlayOptions options;
  options.SetKeepDividing(2, true);
  ZEOPolyBodyBoolean boolean(0.001);
  boolean.SetOptions(options);
  boolean.AddOperand(one.Get());
  boolean.AddOperand(two.Get());
  ZEORef<ZEOPolyBody> result;
  EXPECT_EQ(boolean.Run(1, result.Out(), nullptr), S_OK);
  return result;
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

std::vector<Case> GetCases() {
  const ZEORef<ZEOPolyBody> cube = MakeSolid({-1, -1, -1}, {1, 1, 1}), square = MakeFlatSkin(4);
  Triangles standing = MakeFlat(4);
  standing.Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2);
  Triangles wall = standing;
  wall.Move(0, 0, 2);
  Triangles apart = MakeFlat(2);
  apart.Append(MakeFlat(2).Move(10, 0, 0));
  const Piece none{};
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
  };
}

double GetSize(ZEOPolyBody& body) {
  ZEOMathPoint centre;
  double size = 0;
  if (body.GetNbVolumes() > 0)
    ZEOPolyBodyVolume(0).ComputeBodyVolumeAndInertia(body, centre, size, ZEOTolerance());
  else
    ZEOPolyBodyArea().ComputeBodyArea(body, centre, size);
  return size;
}

void Check(const Case& test, ZEOPolyBodySplitter& splitter, int side, const Piece& wanted) {
  SCOPED_TRACE(std::string(test.name) + ", side " + std::to_string(side));
  ZEORef<ZEOPolyBody> result;
  Reports reports;
  int status = -1;
  ASSERT_EQ(splitter.GetResult(result.Out(), status, &reports, side), S_OK);
  EXPECT_EQ(status, result ? 0 : test.status);
  ASSERT_EQ(bool(result), wanted.size > 0);
  if (!result) return;
  EXPECT_NEAR(GetSize(*result), wanted.size, 1e-9);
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

class Chosen : public ZEOPolyBodySplitter::CellTest {
 public:
  explicit Chosen(std::set<const ZEOPolyCell*> cells) : _cells(std::move(cells)) {}
  unsigned char IsToDivide(const ZEOPolyCell& cell) const override { return _cells.contains(&cell); }

 private:
  std::set<const ZEOPolyCell*> _cells;
};

// The cutter would go through all of the body.
TEST(ZEOPolyBodySplitter, DividesChosenCells) {
  const ZEORef<ZEOPolyBody> volumes = MakeTwoVolumes(),
                            faces = MakePolyBody(support::MakeSquare(4, 2, 1).Move(-2, -2, 0), Kind::Skin);
  std::set<const ZEOPolyCell*> skin;  // of the second volume
  for (ZEOPolyCellOrbitFaceIterator it(volumes->GetVolume(2)->GetFirstOrbit()); !it.End(); ++it)
    skin.insert(it.GetFace());
  const ZEORef<ZEOPolyBody> flat = MakeFlatSkin(10),
                            standing = MakePolyBody(
                                MakeFlat(6).Turn(ZEOMathVector(0, 1, 0), std::numbers::pi / 2).Move(-1, 0, 0),
                                Kind::Skin);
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
    EXPECT_NEAR(GetSize(*result), test.size, 1e-9);
    EXPECT_EQ(result->GetNbVolumes(), test.volumes);
    EXPECT_EQ(result->GetNbFaces(), test.faces);
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
    CheckSources(*result, reports, {test.body.Get(), test.cutter.Get()});
  }
}

}  // namespace
