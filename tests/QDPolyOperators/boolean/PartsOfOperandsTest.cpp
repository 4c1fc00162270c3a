// If a tool only touches a few of many faces, only these are processed. This must not change the result: the same
// operands, marked as never checked, are processed completely and must give the same.

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <set>
#include <tuple>

#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "support/OperatorTest.h"
#include "support/Traces.h"

using namespace support;

namespace {

constexpr int NbTries = 6;

class PartsOfOperands : public OperatorTest {
 protected:
  double Pick(double low, double high) { return low + (high - low) * (_random() / 4294967296.0); }

  Triangles PickBody() {
    const Triangles bodies[] = {
        MakeTiledCube(10, 10, 1),
        MakeTiledCube(10, 10, 1).Append(MakeTiledCube(5, 5, 1)),  // with a void
        MakeTiledCube(4, 8, 1).Append(MakeTiledCube(4, 8, 1).Move(5, 0, 0)),
        MakeSplitTorus(),
    };
    return Triangles(bodies[_random() % std::size(bodies)]).Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3));
  }
  // Makes a torus in which each quadrangle is a face.
  static Triangles MakeSplitTorus() {
    Triangles torus = MakeTorus(4, 1.5, 30, 15);
    for (std::size_t i = 0; i < torus.groups.size(); ++i) torus.groups[i] = static_cast<int>(i / 2);
    return torus;
  }
  // Makes a strip that is bent to a ring, so that its ends coincide.
  static Triangles MakeClip() {
    constexpr int NbPieces = 40;
    Triangles clip;
    for (int i = 0; i <= NbPieces; ++i) {
      const double angle = 2 * std::numbers::pi * (i % NbPieces) / NbPieces;
      for (const auto& [radius, height] : {std::pair{4, -3}, {7, -3}, {7, 3}, {4, 3}}) {
        const int corner = clip.AddPoint({radius * std::cos(angle), radius * std::sin(angle), double(height)});
        const int next = corner % 4 == 3 ? corner - 3 : corner + 1;
        if (i > 0) clip.AddQuad(corner - 4, corner, next, next - 4, corner);
      }
    }
    const int last = 4 * NbPieces;
    clip.AddQuad(0, 1, 2, 3, 0);
    clip.AddQuad(last + 3, last + 2, last + 1, last, 1);
    return clip;
  }
  Triangles PickLargeFaces() {
    const Triangles bodies[] = {
        MakeTiledCube(10, 30, 30), MakeTiledCube(10, 30, 30).Append(MakeTiledCube(5, 5, 1)),
        MakeSphere(6, 2000),       MakeTorus(4, 1.5, 60, 20),
        MakeCylinder(5, 10, 1200),
    };
    return Triangles(bodies[_random() % std::size(bodies)]).Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3));
  }
  // Returns a tool around a random point of the body.
  Triangles PickTool(const Triangles& body) {
    const Triangles tools[] = {MakeCube(1.5), MakeCylinder(0.5, 12, 12), MakeSphere(1, 60), MakeTiledCube(3, 10, 1),
                               MakeCube(1).Append(MakeCube(1).Move(2, 0, 0))};
    return Triangles(tools[_random() % std::size(tools)])
        .Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3))
        .Move(ZEOMathTransformation(body.points[_random() % body.points.size()] - ZEOMathPoint()))
        .Move(Pick(-0.5, 0.5), Pick(-0.5, 0.5), Pick(-0.5, 0.5));
  }

  // Returns a blade that divides some faces, or the whole body.
  Triangles PickBlade() {
    const double reach = Pick(2, 12), width = 0.01 * Pick(1, 50);
    return MakeBox({-12, -width, Pick(-12, 2)}, {reach, width, 12})
        .Move(Pick(-3, 3), Pick(-3, 3), Pick(-3, 3))
        .Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3));
  }

  // Identifies cells of the operands by their pointers, and new ones by dimension and position.
  using Name = std::tuple<const void*, int, std::array<long, 6>>;
  Name GetName(const ZEOGeometry* object) const {
    if (_ofOperands.contains(object)) return {object, 0, {}};
    const auto* cell = ZEOKVXCast<ZEOCell>(object);
    ZEOMathBox box;
    cell->GetBoundingBox(box);
    std::array<long, 6> place;
    for (const int axis : {0, 1, 2}) {
      place[axis] = std::lround(1e5 * box.GetLow().GetCoord(axis));
      place[axis + 3] = std::lround(1e5 * box.GetHigh().GetCoord(axis));
    }
    return {nullptr, cell->GetDimension(), place};
  }
  std::vector<Name> GetNames(const ZEOListPtrZEOGeometry& objects) const {
    std::vector<Name> names;
    for (const ZEOGeometry* object : objects) names.push_back(GetName(object));
    return names;
  }

  // Lists the shells with their faces in order, the volumes, and the items of the journal.
  using Told = std::multiset<std::tuple<int, std::vector<Name>, std::vector<Name>>>;
  Told Describe(const ZEOBody* result) const {
    Told told;
    for (const Item& item : GetItems()) told.insert({item.type, GetNames(item.firsts), GetNames(item.lasts)});
    if (!result) return told;
    const auto addShell = [&](const ZEODomain& shell, int location) {
      ZEOListPtrZEOGeometry sides[2];
      for (const auto& [face, orientation] : shell.GetOrientedCells()) sides[orientation > 0].Append(face);
      told.insert({1000 + location, GetNames(sides[0]), GetNames(sides[1])});
    };
    for (const ZEODomain* lump : result->GetDomains()) {
      if (lump->GetDimension() == 2) {
        addShell(*lump, ZEOLocationInBody);
        continue;
      }
      for (const ZEOVolume* volume : lump->GetOrientedCells<ZEOVolume>()) {
        ZEOListPtrZEOGeometry ofVolume;
        for (const auto& [shell, location] : volume->GetLocatedDomains()) {
          addShell(*shell, location);
          for (ZEOCell* face : shell->GetOrientedCells()) ofVolume.Append(face);
        }
        told.insert({2000, GetNames(ofVolume), {}});
      }
    }
    return told;
  }

  // Checks that a run on bodies that were never checked gives the same as one on the same bodies marked as checked.
  void ExpectTheSame(const std::vector<ZEOBody*>& operands, const std::function<ZEOQDPolyTopOperator*()>& create) {
    _ofOperands.clear();
    for (const ZEOBody* operand : operands) {
      for (const int dimension : {0, 1, 2, 3}) {
        for (const ZEOCell* cell : operand->GetCells(dimension)) _ofOperands.insert(cell);
      }
    }
    Told told[2];
    for (const int isChecked : {0, 1}) {
      for (ZEOBody* operand : operands) ZEOQDPolyTopoTools::SetBodyGeoLabel(*operand, isChecked);
      const int nbObjects = factory->GetNbObjects();
      ZEOBody* result = Run(create());
      EXPECT_GE(code, 0);
      unsigned char isSound = !result || !isChecked;
      if (result) ZEOQDPolyTopoTools::HasBodyGeoLabel(*result, &isSound);
      EXPECT_TRUE(isSound);
      told[isChecked] = Describe(result);
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
    EXPECT_TRUE(told[0] == told[1]);
  }

  void ExpectTheSame(int seed, const Triangles& ofBody, const Triangles& ofTool) {
    ZEOBody *body = MakeBody(factory, ofBody), *tool = MakeBody(factory, ofTool);
    for (const ZEODynBooleanType type : {ZEOBoolRemoval, ZEOBoolIntersection, ZEOBoolUnion}) {
      for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", operation " << type << ", turned " << isTurned);
        ExpectTheSame({body, tool}, [&] {
          auto* boolean = ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), type, isTurned ? tool : body,
                                                      isTurned ? body : tool);
          boolean->SetVolumeJournalMode(seed % 2);
          return boolean;
        });
      }
    }
  }

  void ExpectTheSameSplits(int seed, const Triangles& ofBody, const Triangles& ofSheet) {
    ZEOBody *body = MakeBody(factory, ofBody), *sheet = MakeBody(factory, ofSheet, Kind::Skin);
    for (const ZEODynSplitType side : {ZEOSplitBothSides, ZEOSplitPositiveSideOnly, ZEOSplitNegativeSideOnly}) {
      SCOPED_TRACE(testing::Message() << "seed " << seed << ", side " << side);
      ExpectTheSame({body, sheet}, [&] {
        auto* split = ZEOCreatePolySplitVolumeTopOper(factory.Get(), NewTopData(), body, sheet, side);
        if (seed % 2) split->DisableSimplifMode();
        return split;
      });
    }
  }

  void ExpectTheSameSheets(int seed, ZEOBody* sheet, ZEOBody* cutter) {
    for (const short side : {1, -1}) {
      SCOPED_TRACE(testing::Message() << "seed " << seed << ", side " << side);
      ExpectTheSame({sheet, cutter},
                    [&] { return ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), sheet, cutter, side); });
    }
  }

  std::mt19937 _random;
  std::set<const ZEOGeometry*> _ofOperands;
};

TEST_F(PartsOfOperands, GiveTheSame) {
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    const Triangles mesh = PickBody();
    ExpectTheSame(seed, mesh, PickTool(mesh));
  }
}

// Some of the parts that nothing touches lie inside the other body, and some outside.
TEST_F(PartsOfOperands, GiveTheSameWherePassedThrough) {
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    const Triangles body = PickBody(), other = PickBody().Move(Pick(-5, 5), Pick(-5, 5), Pick(-5, 5));
    ExpectTheSame(seed, body, other);
    const Triangles sheet = MakeSquare(40, 1 + seed % 2 * 19, 1).Move(-20, -20, Pick(-3, 3));
    ExpectTheSameSplits(seed, body, Triangles(sheet).Turn({Pick(-1, 1), 1, 0}, seed));
  }
}

TEST_F(PartsOfOperands, GiveTheSameWhereNothingMeets) {
  const Triangles cube = MakeTiledCube(10, 10, 1), hollow = Triangles(cube).Append(MakeTiledCube(8, 8, 1));
  ExpectTheSame(0, cube, MakeCube(1).Move(9, 0, 0));
  ExpectTheSame(1, cube, MakeCube(1));    // in the matter
  ExpectTheSame(2, hollow, MakeCube(1));  // in the void
  ExpectTheSame(3, hollow, Triangles(cube).Move(20, 0, 0));
  // First, the solid of the tool that doesn't cut lies far away, then that of the body that isn't cut.
  ExpectTheSame(4, cube, MakeCube(1).Append(MakeCube(1).Move(-15, 0, 0)));
  const Triangles two = MakeTiledCube(10, 10, 1).Append(MakeTiledCube(2, 5, 1).Move(10, 0, 0));
  ExpectTheSame(5, two, MakeTiledCube(4, 8, 1).Move(10, 0, 0).Append(MakeCube(1).Move(-5, 0, 0)));
  ExpectTheSameSplits(6, cube, MakeSquare(20).Move(-10, -10, 5.03));
  ExpectTheSameSplits(7, hollow, MakeSquare(20).Move(-10, -10, 4.5));
}

TEST_F(PartsOfOperands, GiveTheSameInPatternsOfSolids) {
  Triangles plates;
  for (int i = 0; i < 16; ++i) plates.Append(MakeTiledCube(4, 2, 1).Move(5 * (i % 4), 5 * (i / 4), 0));
  const Triangles wall = MakeSquare(40, 20, 1).Move(-20, -20, 0).Turn({0, 1, 0}, M_PI / 2);
  // The wall passes through some of the plates, along their tiles, flush with their sides, and between them.
  for (const double x : {5.3, 5.0, 7.0, 7.5}) ExpectTheSameSplits(0, plates, Triangles(wall).Move(x, 0, 0));
  // A plane cuts some, and removes others.
  ZEOBody *body = MakeBody(factory, plates), *plane = MakeInfinitePlane({{5.3, 0, 0}, ZEOMathI});
  ExpectTheSame({body, plane},
                [&] { return ZEOCreatePolyClippingTopOper(factory.Get(), NewTopData(), 1, body, plane); });
  // One solid of the tool crosses a plate, one lies inside a plate, and one lies beside all.
  ExpectTheSame(0, plates, MakeCube(2).Append(MakeCube(2).Move(5, 0, 2)).Append(MakeCube(2).Move(0, 0, 9)));

  const Triangles housed = MakeTiledCube(10, 10, 1).Append(MakeTiledCube(8, 8, 1)).Append(MakeTiledCube(4, 4, 1));
  for (const double x : {1.3, 4.5}) ExpectTheSameSplits(1, housed, Triangles(wall).Move(x, 0, 0));
  ExpectTheSame(2, housed, MakeBox({-1, -1, 1.5}, {1, 1, 9}));
}

// For a large face, only the surroundings of the tool are processed.
TEST_F(PartsOfOperands, GiveTheSameInLargeFaces) {
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    const Triangles mesh = PickLargeFaces();
    ExpectTheSame(seed, mesh, seed % 3 ? PickTool(mesh) : PickBlade());
  }
  // The outlines of the tool's ends touch at a vertex.
  ExpectTheSame(NbTries, MakeTiledCube(10, 30, 30),
                MakeBox({0, 0, 4}, {1, 1, 6}).Append(MakeBox({-1, -1, 4}, {0, 0, 6})));
}

// Each hole changes two faces, which become large. All others stay, and so do the loops of all former holes.
TEST_F(PartsOfOperands, DrillHolesOneAfterTheOther) {
  constexpr int NbHoles = 40;
  const Triangles block = MakeBox({0, 0, 0}, {100, 70, 5}), drill = MakeCylinder(3, 10, 24);
  ZEOBody* plate = MakeBody(factory, block);
  for (int hole = 0; hole < NbHoles; ++hole) {
    ZEOBody* tool = MakeBody(factory, Triangles(drill).Move(8 + 12 * (hole % 8), 8 + 12 * (hole / 8), -2));
    const ZEOListPtrZEOCell former = plate->GetCells(2);
    plate = Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, plate, tool));
    ASSERT_TRUE(plate);
    int nbKept = 0, nbLoops = 0;
    for (const ZEOCell* face : plate->GetCells(2)) {
      nbKept += std::ranges::count(former, face) > 0;
      nbLoops += face->GetNbDomains();
    }
    ASSERT_EQ(nbKept, 4 + hole);
    ASSERT_EQ(nbLoops, 6 + 4 * (hole + 1));
  }
  EXPECT_NEAR(GetTriangles(*plate).GetVolume(), block.GetVolume() - NbHoles * drill.GetVolume() / 2, 1e-3);
}

// Some of the faces that are taken only meet in vertices. The missing faces connect them.
TEST_F(PartsOfOperands, NeedOneRun) {
  const Triangles cube = MakeTiledCube(10, 10, 1);
  ZEOBody *body = MakeBody(factory, cube),
          *tool = MakeBody(factory, Triangles(cube).Turn({1, 2, 3}, 0.5).Move(3, 2, 1));
  for (ZEOBody* operand : {body, tool}) ZEOQDPolyTopoTools::SetBodyGeoLabel(*operand, 1);
  const Traces traces;
  EXPECT_TRUE(Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolUnion, body, tool)));
  EXPECT_THAT(traces.GetText(), testing::HasSubstr("of 600 faces"));
  EXPECT_THAT(traces.GetText(), testing::Not(testing::HasSubstr("takes all")));
}

TEST_F(PartsOfOperands, ShowProgress) {
  struct : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override { return percent < 20; }
  } bar;
  ZEOBody *body = MakeBody(factory, MakeTiledCube(10, 10, 1)), *tool = MakeBody(factory, MakeCube(3).Move(5, 5, 5));
  for (ZEOBody* operand : {body, tool}) ZEOQDPolyTopoTools::SetBodyGeoLabel(*operand, 1);
  const std::unique_ptr<ZEOQDPolyTopOperator> oper(
      ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, body, tool));
  oper->SetProgressBarCB(&bar, 0, 100);
  ZEOBody* result = nullptr;
  EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), E_FAIL);
  EXPECT_TRUE(ZEOKVXIsInterruptError(error.Get()));
}

TEST_F(PartsOfOperands, KeepVoidsInTheirVolumes) {
  // The void lies in the piece that has no missing faces.
  Triangles ball = MakeSphere(6, 2000);
  for (std::size_t i = 0; i < ball.groups.size(); ++i) {
    if (ball.points[ball.corners[i][0]].GetZ() < 0) ball.groups[i] = static_cast<int>(i) + 1;
  }
  ExpectTheSame(0, ball.Append(MakeCube(0.5).Move(0, 0, 4)), MakeBox({-7, -7, 1}, {7, 7, 1.1}));

  // The tool comes near the void without touching it.
  Triangles cube = MakeTiledCube(10, 30, 30).Append(MakeSphere(1.5, 1000).Move(3, 0, 0));
  ExpectTheSame(1, cube, MakeCube(2).Move(5, -5, 0).Append(MakeCube(2).Move(5, 5, 0)));

  // The sheet lies in the void except for one side, which cuts something out of the wall.
  ExpectTheSameSplits(2, MakeTiledCube(10, 10, 1).Append(MakeTiledCube(8, 8, 1)), MakeCube(4).Move(2.3, 0, 0));
}

TEST_F(PartsOfOperands, GiveTheSameWhereABodyTouchesItself) {
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    const Triangles tool = MakeCube(1).Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3)).Move(Pick(4, 7), 0, 2);
    ExpectTheSame(seed, MakeClip(), tool);
  }
  // A pocket and a void touch along an edge, and the tool comes near one of the four faces there.
  const auto expectTheSameCuts = [&](const Triangles& hollows, const Triangles& tool) {
    const auto remove = [&](ZEOBody* body, ZEOBody* other) {
      return ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, body, other);
    };
    ZEOBody* block = Run(remove(MakeBody(factory, MakeTiledCube(10, 10, 1)), MakeBody(factory, hollows)));
    ZEOBody* cutter = MakeBody(factory, tool);
    ExpectTheSame({block, cutter}, [&] { return remove(block, cutter); });
  };
  expectTheSameCuts(
      MakeBox({-2, -2, -3}, {0, 0, 9}).Append(MakeBox({0, 0, -2}, {2, 2, 2})),
      MakeCube(0.5).Move(1, 0, 0).Append(MakeCube(0.5).Move(5, 0, 0)).Append(MakeCube(0.5).Move(-5, 0, 0)));
  // Three voids touch each other along edges, and the cut adds a fourth one that touches all of them.
  expectTheSameCuts(MakeCube(1).Append(MakeCube(1).Move(1, 0, -1)).Append(MakeCube(1).Move(1, 1, 0)),
                    MakeCube(1).Move(0, 1, -1));
  // One corner of the tool coincides with another one. The flap there has no thickness, and only this flap reaches into
  // the body.
  Triangles flaps = MakeCube(2).Move(1, 1, 1);
  flaps.points[5] = flaps.points[2];
  for (const int seed : {28, 50, 56}) {
    _random.seed(seed);
    const Triangles tool = Triangles(flaps).Turn({Pick(-1, 1), Pick(-1, 1), 1}, Pick(0, 3)).Move(0.3, 0.4, 4.9);
    ExpectTheSame(seed, MakeTiledCube(10, 10, 1), tool);
  }
}

// Sheets are open, and the journal reports the cells on their borders.
TEST_F(PartsOfOperands, GiveTheSameOfSheets) {
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    Triangles mesh = seed % 2 ? MakeSplitTorus() : MakeSquare(20, 20, 1).Move(-10, -10, 0);
    for (int hole = 0; hole < 5; ++hole) {
      const auto first = 2 * (_random() % (mesh.corners.size() / 2));
      mesh.groups.erase(mesh.groups.begin() + first, mesh.groups.begin() + first + 2);
      mesh.corners.erase(mesh.corners.begin() + first, mesh.corners.begin() + first + 2);
    }
    ZEOBody* sheet = MakeBody(factory, mesh, Kind::Skin);
    ExpectTheSameSheets(seed, sheet, MakeBody(factory, MakeCube(1.5).Turn({1, 2, 3}, seed).Move(5.5, Pick(-1, 1), 0)));
    ExpectTheSameSheets(seed, sheet, MakeInfinitePlane(ZEOMathPlane({Pick(-2, 2), 0, 0}, {1, Pick(-1, 1), 0})));
    const Triangles wall = MakeSquare(40, 2, 1).Move(-20, -20, 0).Turn({0, 1, 0}, std::numbers::pi / 2);
    ExpectTheSameSheets(seed, sheet, MakeBody(factory, Triangles(wall).Move(Pick(-2, 2), 0, 0), Kind::Skin));
  }
}

// Faces of the tool lie in faces of the body, and its edges on their edges.
TEST_F(PartsOfOperands, GiveTheSameOnALattice) {
  const Triangles mesh = MakeTiledCube(10, 10, 1).Append(MakeTiledCube(5, 5, 1));
  const auto pick = [&](int low, int high) { return low + 0.5 * static_cast<int>(_random() % (2 * (high - low) + 1)); };
  for (int seed = 0; seed < NbTries; ++seed) {
    _random.seed(seed);
    const ZEOMathPoint low{pick(-6, 4), pick(-6, 4), pick(3, 5)};
    Triangles tool = MakeBox(low, low + ZEOMathVector{pick(1, 3), pick(1, 3), pick(1, 3)});
    const double angle = seed % 2 ? Pick(0, 3) : 0;
    ExpectTheSame(seed, Triangles(mesh).Turn({1, 2, 3}, angle), tool.Turn({1, 2, 3}, angle));
  }
  // The hole removes a third of the tiles around it. Measured from a corner, these tiles and its walls have no volume.
  const Triangles cube = MakeTiledCube(10, 10, 1);
  ExpectTheSame(NbTries, Triangles(cube).Append(Triangles(cube).Move(0, 0, 12)),
                MakeBox({0.25, 0.75, -6}, {1.25, 2.75, 8}));
}

}  // namespace
