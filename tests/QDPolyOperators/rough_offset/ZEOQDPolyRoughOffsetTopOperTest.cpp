/*
 * Runs the rough offset operator on small bodies and compares volume, area, border length, number
 * of parts and source faces with values worked out by hand. Test bodies start as triangle lists,
 * from which sides are cut before a body is made. A common helper sets distance and accuracy, lets
 * a test change further options, runs the operator and stores the deviation it reports. Many tests
 * take their margin from this deviation, so it must be used before the next run replaces it. The
 * last tests ask the operator for its limits without running it.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <map>
#include <memory>
#include <numbers>
#include <random>
#include <string>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyRoughOffsetTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "support/Forced.h"
#include "support/Grid.h"
#include "support/OperatorTest.h"

using namespace support;

namespace {

// Returns the volume of a cube with a rounded layer of thickness `o` around it.
double GetMantledCube(double o, double size = 100) {
  // The terms are the cube, a slab on each of the 6 sides, a quarter cylinder along each of the 12
  // edges and an eighth of a ball at each of the 8 corners. For a thickness of 10 and a size of
  // 100 that is 1,000,000 + 600,000 + 94,248 + 4,189.
  return size * size * size + 6 * size * size * o + 3 * size * std::numbers::pi * o * o +
         4 * std::numbers::pi / 3 * o * o * o;
}

Triangles MakeHollowCube() { return MakeCube(100).Append(MakeCube(40)); }
Triangles MakeTwoCubes(double gap) { return MakeCube(100).Append(MakeCube(100).Move(100 + gap, 0, 0)); }

class RoughOffset : public OperatorTest {
 protected:
  ZEOBody* Offset(ZEOBody* body, double value, const std::function<void(ZEOQDPolyRoughOffsetTopOper&)>& set = nullptr) {
    auto* oper = ZEOCreatePolyRoughOffsetTopOper(factory.Get(), NewTopData(), body);
    oper->SetOffsetValue(value);
    oper->SetMinimumAccuracyLevel(1);
    // This comes last, so a test can replace the accuracy level chosen above.
    if (set) set(*oper);
    // The deviation is fetched by a callback during the run. Failed runs reach it, too, so
    // maxDeviationCode can be checked after them.
    return Run(oper, [&] { maxDeviationCode = oper->GetMaxDeviation(maxDeviation, nullptr); });
  }

  // Returns for each created face the number of faces from which it comes, in the order of creation.
  std::vector<int> CountSources() const {
    std::vector<int> counts;
    for (const Item& item : GetItems()) {
      if (item.type == ZEOKVXJournal::Creation) counts.push_back(item.firsts.Size());
    }
    return counts;
  }

  double maxDeviation = 0;
  HRESULT maxDeviationCode = S_OK;
};

struct VolumeCase {
  const char* name;
  Triangles input;
  double offset;
  double volume;
  int nbLumps;
  std::vector<int> sources;  // of each face
};

TEST_F(RoughOffset, OfVolumes) {
  // The void of side 40 grows by 10 with rounded edges: 40^3, 6 * 40^2 * 10, 3 * 40 * pi * 10^2
  // and a ball of radius 10.
  const double filledVoid = 64'000 + 6 * 16'000 + 120 * std::numbers::pi * 100 + 4 * std::numbers::pi / 3 * 1000;
  // Growing the solid by 10 shrinks its void from 40 to 20, with sharp edges, hence 8,000. At 25
  // the void is gone, since 2 * 25 > 40, and one face is left. Lumps merge if their gap is less
  // than twice the distance: 15 < 20 < 30. The merged pair is one face from 12; its volume of 0
  // means that it isn't checked. In the last case the void shrinks to 50 and the lump in it grows
  // to 42, so they stay apart.
  const VolumeCase cases[] = {
      {"outwards", MakeCube(100), 10, GetMantledCube(10), 1, {6}},
      {"inwards", MakeCube(100), -10, 512'000, 1, {6}},
      {"void, outwards", MakeHollowCube(), 10, GetMantledCube(10) - 8'000, 1, {6, 6}},
      {"void, inwards", MakeHollowCube(), -10, 512'000 - filledVoid, 1, {6, 6}},
      {"void that vanishes", MakeHollowCube(), 25, GetMantledCube(25), 1, {6}},
      {"near lumps", MakeTwoCubes(15), 10, 0, 1, {12}},
      {"far lumps", MakeTwoCubes(30), 10, 2 * GetMantledCube(10), 2, {6, 6}},
      {"near lumps, inwards", MakeTwoCubes(15), -10, 1'024'000, 2, {6, 6}},
      {"lump in a void",
       MakeCube(100).Append(MakeCube(70)).Append(MakeCube(22)),
       10,
       GetMantledCube(10, 100) - 125'000 + GetMantledCube(10, 22),
       2,
       {6, 6, 6}},
  };
  for (const VolumeCase& c : cases) {
    SCOPED_TRACE(c.name);
    const ZEOBody* result = Offset(MakeBody(factory, c.input), c.offset);
    ASSERT_TRUE(result);
    const Triangles triangles = GetTriangles(*result);
    EXPECT_TRUE(triangles.IsClosed());
    if (c.volume > 0) {
      // A surface that is off by d changes the volume by about area * d, so this allows an average
      // error of 0.3 times the largest deviation.
      EXPECT_NEAR(triangles.GetVolume(), c.volume, 0.3 * triangles.GetArea() * maxDeviation);
    }
    EXPECT_EQ(result->GetDomains().Size(), c.nbLumps);
    EXPECT_EQ(result->GetCells(2).Size(), static_cast<int>(c.sources.size()));
    EXPECT_EQ(CountSources(), c.sources);
  }
}

struct SurfaceCase {
  const char* name;
  Triangles input;
  double offset;
  double area, border;
  double volume;  // between the surface and its offset
  int nbShells;
};

TEST_F(RoughOffset, OfSurfaces) {
  Triangles frame = MakeSquare(100, 5);
  std::erase_if(frame.corners, [&](const std::array<int, 3>& corner) {
    // The corners of the middle tile are 14.1 away from (50, 50), so this removes just that tile
    // of 20 x 20.
    return std::ranges::all_of(corner, [&](int p) { return frame.points[p].DistanceTo({50, 50, 0}) < 15; });
  });
  frame.groups.resize(frame.corners.size());
  // The hole in the middle touches four others in its corners.
  Triangles grille = MakeSquare(100, 5);
  std::erase_if(grille.corners, [&](const std::array<int, 3>& corner) {
    const ZEOMathPoint middle =
        (1.0 / 3) * (grille.points[corner[0]] + grille.points[corner[1]] + grille.points[corner[2]]);
    const int column = static_cast<int>(middle.GetX() / 20), row = static_cast<int>(middle.GetY() / 20);
    // This picks the tiles (1, 1), (1, 3), (2, 2), (3, 1) and (3, 3). Five holes of 400 leave
    // 8,000, and 5 * 80 of border join the outer 400.
    return std::min(column, row) > 0 && std::max(column, row) < 4 && (column + row) % 2 == 0;
  });
  grille.groups.resize(grille.corners.size());
  // Two squares that touch in a corner and rise from there. Separate offsets of them would cross.
  Triangles wings = MakeSquare(100, 2);
  std::erase_if(wings.corners, [&](const std::array<int, 3>& corner) {
    const ZEOMathPoint middle =
        (1.0 / 3) * (wings.points[corner[0]] + wings.points[corner[1]] + wings.points[corner[2]]);
    return (middle.GetX() < 50) != (middle.GetY() < 50);
  });
  wings.groups.resize(wings.corners.size());
  for (ZEOMathPoint& point : wings.points) {
    // The height is 0 in the common corner (50, 50) and 5 in the far corners. The slope makes the
    // area 5,000 * sqrt(1 + 2 * 0.05^2) = 5,012.
    point = point + 0.05 * std::abs(point.GetX() + point.GetY() - 100) * ZEOMathK;
  }
  // For a skin, a positive distance leads into the cube, the other way than for a volume: 80^3 =
  // 512,000 stays inside, with sides of 6 * 6,400. Outwards, 12 quarter cylinders and a ball add
  // 6,000 * pi + 400 * pi to the area.
  const SurfaceCase cases[] = {
      {"sheet, in front", MakeSquare(100), 5, 10'000, 400, 50'000, 1},
      {"sheet, behind", MakeSquare(100), -5, 10'000, 400, 50'000, 1},
      {"with a hole", frame, 5, 9'600, 480, 48'000, 1},
      {"with holes that touch", grille, 5, 8'000, 800, 40'000, 1},
      {"wings", wings, -5, 5'012, 400, 25'000, 2},
      {"two sheets", MakeSquare(100).Append(MakeSquare(100).Move(0, 0, 40)), 5, 20'000, 800, 100'000, 2},
      {"two sheets at a right angle", MakeSquare(100).Append(MakeSquare(100).Turn({1, 0, 0}, std::numbers::pi / 2)), 5,
       20'000, 800, 100'000, 2},
      {"two sheets whose borders cross",
       MakeSquare(100).Append(MakeSquare(100).Turn({1, 0, 0}, std::numbers::pi / 2).Move(100, 50, -50)), 5, 20'000, 800,
       100'000, 2},
      {"closed, inwards", MakeCube(100), 10, 38'400, 0, 1'000'000 - 512'000, 1},
      {"closed, outwards", MakeCube(100), -10, 60'000 + 6'400 * std::numbers::pi, 0, GetMantledCube(10) - 1'000'000, 1},
  };
  for (const SurfaceCase& c : cases) {
    for (const bool isThick : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isThick ? ", thick" : ""));
      ZEOBody* input = MakeBody(factory, c.input, Kind::Skin);
      const ZEOBody* result = Offset(input, c.offset, [&](ZEOQDPolyRoughOffsetTopOper& oper) {
        if (isThick) oper.EnableThickSurfaceMode();
      });
      ASSERT_TRUE(result);
      const Triangles triangles = GetTriangles(*result);
      EXPECT_EQ(result->GetDomains().Size(), c.nbShells);
      for (const Item& item : GetItems()) {
        EXPECT_GE(item.firsts.Size(), 1);
        // The sources must be cells of the input body itself, so that a caller can find them
        // there.
        for (ZEOGeometry* source : item.firsts) EXPECT_TRUE(input->IsHolding(static_cast<ZEOCell&>(*source)));
      }
      if (isThick) {
        EXPECT_TRUE(triangles.IsClosed());
        EXPECT_NEAR(triangles.GetVolume(), c.volume, 0.3 * triangles.GetArea() * maxDeviation);
        continue;
      }
      EXPECT_EQ(triangles.IsClosed(), c.border == 0);
      EXPECT_NEAR(GetLength(*result), c.border, 0.5 * maxDeviation);
      EXPECT_NEAR(triangles.GetArea(), c.area, 0.01 * c.area);
    }
  }
}

// An edge that ends inside a face has the same face on both sides, so it can't be identified by its faces.
TEST_F(RoughOffset, ThickSurfacesTellOfEdgesInsideFaces) {
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4), Kind::Skin);
  // Turned and moved, the cutter stands in the plane y = 2 and spans x from -2 to 2. It slits the
  // sheet from one edge to the middle, so the sheet remains a single face, which is checked below
  // before the offset is made.
  ZEOBody* cutter = MakeBody(factory, MakeSquare(4).Turn({1, 0, 0}, std::numbers::pi / 2).Move(-2, 2, -2), Kind::Skin);
  ZEOBody* cut = Run(ZEOCreatePolySplitShellTopOper(factory.Get(), NewTopData(), sheet, cutter, 0));
  ASSERT_TRUE(cut);
  ASSERT_EQ(cut->GetCells(2).Size(), 1);
  const ZEOBody* result = Offset(cut, 0.5, [](ZEOQDPolyRoughOffsetTopOper& oper) { oper.EnableThickSurfaceMode(); });
  ASSERT_TRUE(result);
  const Triangles triangles = GetTriangles(*result);
  EXPECT_NEAR(triangles.GetVolume(), 8, 0.3 * triangles.GetArea() * maxDeviation);
}

// Returns whether two triangles overlap beside a common bar, by more than 0.01.
bool IsFolded(const Triangles& triangles) {
  std::map<std::pair<int, int>, int> apexes;  // by bar, in the direction of its triangle
  for (const auto& [a, b, c] : triangles.corners) {
    // A triangle enters its three bars in its own direction, so the neighbour across a bar is
    // found under the reversed pair.
    for (const auto& [from, to, apex] : {std::array{a, b, c}, {b, c, a}, {c, a, b}}) apexes[{from, to}] = apex;
  }
  return std::ranges::any_of(apexes, [&](const auto& entry) {
    const auto& [bar, apex] = entry;
    const ZEOMathPoint& start = triangles.points[bar.first];
    const ZEOMathDirection along(triangles.points[bar.second] - start);
    // The length of this product is the distance of the apex from the bar. Both products use the
    // same direction of the bar, so they point opposite ways if the triangles lie on different
    // sides of it, and the same way if one is folded over the other.
    const ZEOMathVector height = along ^ (triangles.points[apex] - start);
    const ZEOMathVector other = along ^ (triangles.points[apexes.at({bar.second, bar.first})] - start);
    const double least = std::min(height.Norm(), other.Norm());
    // The quotient is the smaller height times the sine of the angle between the triangles, that
    // is, how far the nearer apex lies off the plane of the other triangle. Triangles lower than
    // 0.01 are passed over.
    return least > 0.01 && height * other > 0 && (height ^ other).Norm() / std::max(height.Norm(), other.Norm()) < 1e-3;
  });
}

// Above the corners of the first sheet, the border of the offset runs back and forth. A ribbon of few faces around the
// hole of the second sheet would pass through the offset, and others would fold. The third sheet needs a finer grid.
TEST_F(RoughOffset, EnclosesThickSurfacesWithBumpyBorders) {
  const struct {
    double offset;
    bool hasHole;
    double heights[25];
  } cases[] = {
      {-9, false, {0, 15, 35, 25, 0, 35, 25, 10, 25, 20, 35, 15, 40, 20, 25, 25, 30, 30, 5, 30, 40, 5, 40, 30, 25}},
      {9, true, {20, 0, 5, 0, 0, 20, 25, 20, 10, 25, 20, 15, 5, 5, 0, 10, 5, 20, 30, 0, 15, 30, 25, 10, 10}},
      {-9, false, {35, 10, 5, 40, 10, 20, 40, 15, 15, 30, 40, 35, 0, 20, 0, 35, 30, 25, 5, 20, 5, 5, 20, 0, 20}}};
  for (const auto& [offset, hasHole, heights] : cases) {
    SCOPED_TRACE(offset);
    Triangles sheet = MakeSquare(100, 4);
    const auto isInHole = [&](int point) {
      const ZEOMathPoint& at = sheet.points[point];
      // The points lie at multiples of 25, so only those at 25 and 50 pass, and the hole is the
      // single tile between them.
      return std::min(at.GetX(), at.GetY()) > 20 && std::max(at.GetX(), at.GetY()) < 55;
    };
    if (hasHole) {
      std::erase_if(sheet.corners, [&](const std::array<int, 3>& c) { return std::ranges::all_of(c, isInHole); });
    }
    sheet.groups.resize(sheet.corners.size());
    for (std::size_t k = 0; k < sheet.points.size(); ++k) sheet.points[k] = sheet.points[k] + heights[k] * ZEOMathK;
    const ZEOBody* result = Offset(MakeBody(factory, sheet, Kind::Skin), offset,
                                   [](ZEOQDPolyRoughOffsetTopOper& oper) { oper.EnableThickSurfaceMode(); });
    ASSERT_TRUE(result);
    const Triangles triangles = GetTriangles(*result);
    // IsFolded looks up the reversed pair of each bar with at(), which throws if a bar has only
    // one triangle. An open result must therefore end the test here.
    ASSERT_TRUE(triangles.IsClosed());
    EXPECT_FALSE(IsFolded(triangles));
    EXPECT_NEAR(triangles.GetVolume(), 9 * sheet.GetArea(), 0.1 * 9 * sheet.GetArea());
  }
}

// A ribbon of few faces would cut a corner of the offset.
TEST_F(RoughOffset, ThickSurfacesNeverPassThroughThemselves) {
  Triangles cup = MakeBox({0, 0, 0}, {7, 2, 8}).Turn(ZEOMathJ, 0.7);
  cup.corners.resize(10);
  cup.groups.resize(10);
  ZEOBody* result = Offset(MakeBody(factory, cup, Kind::Skin), 0.6,
                           [](ZEOQDPolyRoughOffsetTopOper& oper) { oper.EnableThickSurfaceMode(); });
  const ZEOQDPolyExpertToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  EXPECT_TRUE(kit.IsZEOBodyReady(*result));
}

// On the hollow side of a bend, a flange that is shorter than the distance has no offset. The wall has one where the
// flange isn't nearer.
TEST_F(RoughOffset, PassesShortFlanges) {
  Triangles bend;
  // Corners 0 to 2 lie at y = 0 and 3 to 5 at y = 80. The first quad is the flange, 10 wide, and
  // the second one is the wall, 60 high.
  for (const double y : {0, 80}) {
    for (const ZEOMathPoint& corner : {ZEOMathPoint(10, y, 0), {0, y, 0}, {0, y, 60}}) bend.AddPoint(corner);
  }
  bend.AddQuad(0, 1, 4, 3, 0);
  bend.AddQuad(1, 2, 5, 4, 1);
  const ZEOBody* result = Offset(MakeBody(factory, bend, Kind::Skin), 12);
  ASSERT_TRUE(result);
  // The offset of the wall lies at x = 12, which is 2 beyond the flange's edge. At height z it is
  // sqrt(2^2 + z^2) away from that edge, and this reaches 12 at z = 11.83. The part above measures
  // 80 * 48.17 = 3,853.
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 80 * (60 - std::sqrt(12 * 12 - 2 * 2)), 150);
}

// A step without a riser. The offset of its tread ends where the edge of the floor below is nearer than the tread's own
// edge.
TEST_F(RoughOffset, EndsWhereAnotherBorderIsNearer) {
  // The offset lies 5 inside, so the walls keep 20 - 2 * 5 of their depth. For height 8, the
  // offset of the top lies at y = 23 and ends at x = 16, since (16, 23) is sqrt(4^2 + 3^2) = 5
  // from the edge at (20, 20). The outline is 40 + 10 + 25 + 11 + 18 = 104. For height 10 the
  // top's offset reaches x = 20, which gives 40 + 10 + 25 + 15 + 20 = 110. The ends leave out what
  // is within 5 of the edge: 400 + 120 - 33.7 = 486.3.
  const struct { double height, ofWalls, ofEnds; } cases[] = {{8, 104 * 10, 2 * 486.3}, {10, 110 * 10, 2 * 510.7}};
  for (const auto& [height, ofWalls, ofEnds] : cases) {
    SCOPED_TRACE(height);
    Triangles step =
        MakePrism({{0, 0, 0}, {50, 0, 0}, {50, 20, 0}, {20, 20, 0}, {20, 20 + height, 0}, {0, 20 + height, 0}}, 20);
    constexpr int Riser = 5;
    // There is one group entry for each triangle, so the place of the first riser entry is also
    // that of its first triangle. It must be found before the entries are erased, and the riser's
    // two triangles must follow each other.
    const auto riser = step.corners.begin() + (std::ranges::find(step.groups, Riser) - step.groups.begin());
    step.corners.erase(riser, riser + 2);
    std::erase(step.groups, Riser);
    const ZEOBody* result = Offset(MakeBody(factory, step, Kind::Skin), 5);
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), ofWalls + ofEnds, 0.04 * (ofWalls + ofEnds));
  }
}

// Because of the grid, the offset has bars one resolution beside the line above this border.
TEST_F(RoughOffset, CutsThickSurfacesBesideLinesOfTheGrid) {
  Triangles bend;
  bend.points = {{0, 0, 0}, {6, 0, 0}, {6, 0, -10}, {0, 0, -10}, {6, -8, -10}, {0, -8, -10}};
  bend.AddQuad(0, 1, 2, 3, 0);
  bend.AddQuad(3, 2, 4, 5, 1);
  bend.Invert();
  const ZEOBody* result = Offset(MakeBody(factory, bend, Kind::Skin), 0.5, [](ZEOQDPolyRoughOffsetTopOper& oper) {
    oper.EnableThickSurfaceMode();
    oper.SetMinimumAccuracyLevel(2);
  });
  ASSERT_TRUE(result);
  // The two layers have (60 + 48) * 0.5 = 54. The offset lies on the outer side of the bend, where
  // a quarter cylinder of radius 0.5 and length 6 joins them: 6 * pi * 0.25 / 4.
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 54 + 6 * std::numbers::pi / 16, 0.2);
}

// An L-shaped solid without a side at its hollow edge. The border of the offset has steps of a few tolerances.
TEST_F(RoughOffset, ThickensSkinsThatAreOpenAtAHollowEdge) {
  // The volume is that of the solid without what lies deeper than 0.5. The open side has no layer,
  // so the hollow reaches up to it. The second case gives 48 * 5 - 35 * 4 = 100, and the first one
  // about 40 * 3 - 27 * 2 = 66.
  const struct {
    double width, height;
    int level;
    double volume;
  } cases[] = {{2, 3, 2, 65.9}, {4, 5, 0, 100}};  // the second one needs a finer grid and a ribbon of least area
  for (const auto& [width, height, level, volume] : cases) {
    Triangles skin = MakePrism({{0, 0, 0}, {8, 0, 0}, {8, width, 0}, {4, width, 0}, {4, 8, 0}, {0, 8, 0}}, height);
    const auto isOpen = [&](int point) { return skin.points[point].GetY() == width; };
    std::erase_if(skin.corners, [&](const std::array<int, 3>& corner) { return std::ranges::all_of(corner, isOpen); });
    skin.groups.resize(skin.corners.size());
    const ZEOBody* result = Offset(MakeBody(factory, skin, Kind::Skin), 0.5, [&](ZEOQDPolyRoughOffsetTopOper& oper) {
      oper.EnableThickSurfaceMode();
      oper.SetMinimumAccuracyLevel(level);
    });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), volume, 1);
  }
}

// A step without a riser, which is open on the other sides, too. Above its tread, the offset ends where the upper edge
// is nearer. The outer border is nearer to what lies below, but continues elsewhere.
TEST_F(RoughOffset, ThickSurfacesKnowAboveWhichBorderTheyEnd) {
  std::mt19937 random(1);
  // The solid is one cell wider where cell[1] is at most 3, so the riser lies in the plane y = 4.
  // It is erased below together with the sides at x = 1, y = 1 and y = 6.
  Triangles step =
      Grid([](const Grid::Cell& cell) { return cell[0] <= (cell[1] <= 3 ? 5 : 4) && cell[2] <= 4; }).MakeWalls(random);
  std::erase_if(step.corners, [&](const std::array<int, 3>& corner) {
    const auto lieOn = [&](int axis, double place) {
      return std::ranges::all_of(corner, [&](int point) { return step.points[point].GetCoord(axis) == place; });
    };
    return lieOn(0, 1) || lieOn(1, 1) || lieOn(1, 4) || lieOn(1, 6);
  });
  step.groups.resize(step.corners.size());
  const ZEOBody* result = Offset(MakeBody(factory, step, Kind::Skin), 1.5,
                                 [](ZEOQDPolyRoughOffsetTopOper& oper) { oper.EnableThickSurfaceMode(); });
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 110, 2);
}

// Two walls are twice the distance apart, so nothing is left between them. Other sheets keep their offsets.
TEST_F(RoughOffset, LeavesOutSheetsOfWhichNothingIsLeft) {
  Triangles channel = MakeBox({0, 0, 0}, {20, 50, 50});
  std::erase_if(channel.corners, [&](const std::array<int, 3>& corner) {
    const auto isOnEnd = [&](int k) { return channel.points[k].GetY() == 0; };
    const auto isOnOtherEnd = [&](int k) { return channel.points[k].GetY() == 50; };
    return std::ranges::all_of(corner, isOnEnd) || std::ranges::all_of(corner, isOnOtherEnd);
  });
  channel.groups.resize(channel.corners.size());
  // The offsets of the walls at x = 0 and x = 20 would meet at x = 10. Alone, the channel makes
  // the operator fail; beside another sheet it is just left out, and the area is that sheet's 100
  // * 100.
  EXPECT_FALSE(Offset(MakeBody(factory, channel, Kind::Skin), 10));
  EXPECT_STREQ(error->GetNLSDiagnosticParams().CStr(), "the result of the offset is empty.");
  const ZEOBody* result = Offset(MakeBody(factory, channel.Append(MakeSquare(100).Move(100, 0, 0)), Kind::Skin), 10);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 10'000, 50);
}

// One side of the pocket is missing. The part of the offset inside the pocket isn't connected to the rest.
TEST_F(RoughOffset, KeepsWhatComesOutInAPocket) {
  // The first pocket is 3 wide, less than 2 * 1.7, but its side at x = 1 is missing, so the wall
  // at x = 4 has an offset at x = 2.3. The second pocket is 0.5 high, and the offset of its floor
  // at z = 1 + 0.6 passes the plane z = 1.5 of the missing side.
  const struct {
    const char* name;
    ZEOMathPoint size, low, high;  // the block's size and the pocket's corners
    int openTo, withoutSide;       // axes: of the opening, and of the missing side at `place`
    double place;
    std::array<int, 4> rim;  // corners of the block around the opening
    double offset, area;
  } cases[] = {
      {"walls that nearly meet", {5, 8, 7}, {1, 1, 1}, {4, 7, 7}, 2, 0, 1, {4, 5, 7, 6}, -1.7, 519},
      {"floor that passes the missing side", {8, 8, 2.5}, {1, 1, 1}, {7, 8, 1.5}, 1, 2, 1.5, {2, 6, 7, 3}, -0.6, 308},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Triangles block = MakeBox({0, 0, 0}, c.size).Append(MakeBox(c.low, c.high).Invert());
    // The plane of the opening holds a side of the block and one of the pocket, and both go. This
    // leaves a gap between the two boxes, which the quads below close.
    std::erase_if(block.corners, [&](const std::array<int, 3>& corner) {
      const auto isOn = [&](int axis, double place) {
        return std::ranges::all_of(corner, [&](int p) { return block.points[p].GetCoord(axis) == place; });
      };
      return isOn(c.openTo, c.size.GetCoord(c.openTo)) || isOn(c.withoutSide, c.place);
    });
    block.groups.resize(block.corners.size());
    for (int k = 0; k < 4; ++k) {
      const int a = c.rim[k], b = c.rim[(k + 1) % 4];
      // The pocket was appended after the 8 corners of the block, so its corners have the same
      // numbers plus 8.
      block.AddQuad(a, b, b + 8, a + 8, 20);
    }
    const ZEOBody* result = Offset(MakeBody(factory, block, Kind::Skin), c.offset);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->GetDomains().Size(), 2);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), c.area, 4);
  }
}

// Decimated offsets rarely need healing. If it is forced, it changes nothing.
TEST_F(RoughOffset, StaysTheSameWhenItIsHealed) {
  const Forced<int> healing(ZEOQDPolyVariables::PolyRoughOffset_ForceHealingWithOverlay, 1);
  const ZEOBody* hollow = Offset(MakeBody(factory, MakeHollowCube()), 10);
  ASSERT_TRUE(hollow);
  // The factor 1e5 is a rounded-up area: the offset measures about 80,100 outside and 6 * 400 in
  // the void.
  EXPECT_NEAR(GetTriangles(*hollow).GetVolume(), GetMantledCube(10) - 8'000, 0.3 * 1e5 * maxDeviation);
  EXPECT_EQ(CountSources(), (std::vector<int>{6, 6}));
  const ZEOBody* sheet = Offset(MakeBody(factory, MakeSquare(100), Kind::Skin), 5);
  ASSERT_TRUE(sheet);
  EXPECT_NEAR(GetTriangles(*sheet).GetArea(), 10'000, 50);
}

// The normal of the sheet points down. With an option for developers, the offset is cut out of the whole envelope.
TEST_F(RoughOffset, OfSurfacesLiesOnTheRightSideAndFacesAsTheyDo) {
  for (const int isFromEnvelope : {0, 1}) {
    const Forced<int> envelope(ZEOQDPolyVariables::PolyRoughOffset_EnvelopToSurface, isFromEnvelope);
    for (const double offset : {5.0, -5.0}) {
      SCOPED_TRACE(testing::Message() << offset << ", from envelope " << isFromEnvelope);
      const ZEOBody* result = Offset(MakeBody(factory, MakeSquare(100), Kind::Skin), offset);
      ASSERT_TRUE(result);
      const Triangles triangles = GetTriangles(*result);
      EXPECT_NEAR(triangles.GetArea(), 10'000, 50);
      for (const ZEOMathPoint& point : triangles.points) ASSERT_NEAR(point.GetZ(), -offset, maxDeviation);
      const auto& [a, b, c] = triangles.corners.front();
      const ZEOMathPoint& first = triangles.points[a];
      // Only the first triangle is looked at. It must face the same way for both signs of the
      // distance, although the offsets lie on opposite sides of the sheet.
      EXPECT_GT(((triangles.points[b] - first) ^ (triangles.points[c] - first)).GetZ(), 0);
    }
  }
}

TEST_F(RoughOffset, AroundEverything) {
  const auto envelop = [](ZEOQDPolyRoughOffsetTopOper& oper) { oper.EnableEnvelopMode(); };
  const ZEOBody* aroundSheet = Offset(MakeBody(factory, MakeSquare(100), Kind::Skin), -5, envelop);
  ASSERT_TRUE(aroundSheet);
  // These are two layers of 10,000 * 5, half cylinders along the border of 400 and a quarter of a
  // ball at each of the four corners.
  const double plate = 1e5 + 400 * std::numbers::pi * 25 / 2 + 4 * std::numbers::pi / 3 * 125;
  EXPECT_NEAR(GetTriangles(*aroundSheet).GetVolume(), plate, 0.3 * GetTriangles(*aroundSheet).GetArea() * maxDeviation);

  const ZEOBody* aroundSkin = Offset(MakeBody(factory, MakeCube(100)), 10, envelop);
  ASSERT_TRUE(aroundSkin);
  const Triangles triangles = GetTriangles(*aroundSkin);
  // The layer reaches 10 to both sides of the cube's surface, so a cube of 80^3 = 512,000 stays
  // empty inside. The outer and the inner face come from all six sides of the cube.
  EXPECT_NEAR(triangles.GetVolume(), GetMantledCube(10) - 512'000, 0.3 * triangles.GetArea() * maxDeviation);
  EXPECT_EQ(aroundSkin->GetDomains().Size(), 1);
  EXPECT_EQ(CountSources(), (std::vector<int>{6, 6}));
}

// These options change how the offset is computed, but not its position.
TEST_F(RoughOffset, LiesWhereItDidWithOtherOptions) {
  using Set = std::function<void(ZEOQDPolyRoughOffsetTopOper&)>;
  const std::pair<const char*, Set> cases[] = {
      {"without decimation", [](auto& oper) { oper.DisableDecimation(); }},
      {"without triangles on borders", [](auto& oper) { oper.SetAddTrianglesOnBorders(0); }},
      {"with smaller voxels allowed", [](auto& oper) { oper.AllowExtraFineMode(1); }}};
  const int nbTriangles =
      static_cast<int>(GetTriangles(*Offset(MakeBody(factory, MakeSquare(100), Kind::Skin), 5)).corners.size());
  for (const auto& [name, set] : cases) {
    SCOPED_TRACE(name);
    const ZEOBody* result = Offset(MakeBody(factory, MakeSquare(100), Kind::Skin), 5, set);
    ASSERT_TRUE(result);
    const Triangles triangles = GetTriangles(*result);
    EXPECT_NEAR(triangles.GetArea(), 10'000, 50);
    EXPECT_NEAR(GetLength(*result), 400, 0.5 * maxDeviation);
    // The name is a reference into the table, so comparing addresses tells whether this is the
    // first case. Only without decimation may there be more than twice as many triangles as with
    // the default options.
    EXPECT_EQ(std::ssize(triangles.corners) > 2 * nbTriangles, &name == &cases[0].first);
  }
}

// For developers, the operator can write files for each domain.
TEST_F(RoughOffset, ShowsItsStepsWhenTheEnvironmentAsks) {
  // The process id keeps simultaneous runs apart. The string must outlive the variable that is set
  // to its characters below, and does so because it is declared first.
  const std::string folder = std::filesystem::temp_directory_path() / ("Steps." + std::to_string(::getpid()) + "/");
  const Forced<int> debug(ZEOQDPolyVariables::PolyRoughOffset_DebugBorderSmoother, 1);
  const Forced<const char*> capture(ZEOQDPolyVariables::PolyRoughOffset_FolderToCaptureBorderSmoother, folder.c_str());
  const Forced<const char*> separator(ZEOQDPolyVariables::HBX_TQB_SLASH, "/");
  const Triangles sheet = MakeSquare(100);
  EXPECT_TRUE(Offset(MakeBody(factory, Triangles(sheet).Append(Triangles(sheet).Move(0, 0, 40)), Kind::Skin), 5,
                     [](auto& oper) { oper.EnableThickSurfaceMode(); }));
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    // Only names are kept, so it doesn't matter in which subfolder a file lies. Empty files count
    // as missing.
    if (entry.is_regular_file() && entry.file_size() > 0) files.push_back(entry.path().filename());
  }
  std::filesystem::remove_all(folder);
  std::vector<std::string> expected = {"inputBody.poly", "resultBody.poly", "trianglesAdded.obj"};
  // Each of the two sheets is a domain with 11 files of its own, so with the three common ones
  // there are 25.
  for (const char* domain : {"dom_1_", "dom_2_"}) {
    for (const char* step :
         {"outOffsetMesh.obj", "outCuttingQuads.obj", "MCsBeforeHealing.obj", "CouplingBeforeHealing.obj",
          "MCsHealed.obj", "CouplingAfterHealing.obj", "polyBeforeSplit.poly", "wireForSplit.poly",
          "resOffsetBody.poly", "ribbonBody.poly", "ResThickSurface.poly"}) {
      expected.push_back(std::string(domain) + step);
    }
  }
  EXPECT_THAT(files, testing::UnorderedElementsAreArray(expected));
}

TEST_F(RoughOffset, TellsWhyItFails) {
  ZEOBody* cube = MakeBody(factory, MakeCube(100));
  // The sides of the cube meet at a distance of 50, so nothing is left at 55.
  EXPECT_FALSE(Offset(cube, -55));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetInternalError_ERR_9227");

  for (const double tooSmall : {0.0, 0.01}) {
    EXPECT_FALSE(Offset(cube, tooSmall));
    EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetOffsetValue_ERR_9225");
    EXPECT_EQ(maxDeviationCode, E_FAIL);
  }
  // Of several shrinking lumps, the smallest one has the smallest voxels. These must be large enough, too.
  ZEOBody* lumps = MakeBody(factory, MakeCube(1).Append(MakeCube(0.2).Move(0.61, 0, 0)));
  EXPECT_FALSE(Offset(lumps, -1e-5));
  // The advice is a plain number without a sign, and the operator must accept exactly this
  // distance.
  EXPECT_TRUE(Offset(lumps, -std::stod(error->GetNLSAdviceParams().CStr())));

  // A distance that was never set and one far beyond the size of the cube both count as bad input,
  // with the same message.
  auto* unset = ZEOCreatePolyRoughOffsetTopOper(factory.Get(), NewTopData(), cube);
  EXPECT_FALSE(Run(unset));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetBadInput_ERR_9226");
  EXPECT_FALSE(Offset(cube, 1e7));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetBadInput_ERR_9226");

  EXPECT_FALSE(Offset(MakeBody(factory, MakeCube(100), Kind::Skin), 55));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetInternalError_ERR_9227");

  // The sheets touch, but aren't joined, so their offsets cross. On the other side, the offsets lie apart.
  const Triangles wall = MakeSquare(100).Turn({1, 0, 0}, std::numbers::pi / 2).Invert(),
                  angle = MakeSquare(100).Append(wall);
  EXPECT_FALSE(Offset(MakeBody(factory, angle, Kind::Skin), -5));
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyRoughOffsetSurfaceIntersection_ERR_9228");
  EXPECT_STREQ(error->GetNLSAdviceParams().CStr(), "Join shells that end on each other.");

  // A wire has no faces, so not even an operator is created for it.
  EXPECT_FALSE(ZEOCreatePolyRoughOffsetTopOper(factory.Get(), NewTopData(), MakeWire(factory, {{0, 0, 0}, {1, 0, 0}})));
}

TEST_F(RoughOffset, TellsBeforehandWhatIsPossible) {
  const std::unique_ptr<ZEOQDPolyRoughOffsetTopOper> oper(
      ZEOCreatePolyRoughOffsetTopOper(factory.Get(), NewTopData(), MakeBody(factory, MakeCube(10))));
  int level = -1, diagnosis = -1;
  // Without a distance, the question can't be answered. This has its own diagnosis, 3, unlike a
  // deviation that is out of reach, which gives 2 below.
  EXPECT_EQ(oper->GetAccuracyFromDeviation(1, level, diagnosis), E_FAIL);
  EXPECT_EQ(diagnosis, 3);

  oper->SetOffsetValue(1);
  // The smaller the deviation asked for, the higher the level: 0.25 is met by level 1, while 0.2
  // takes level 2 and 0.007 level 3. At 0.004 the call fails and sets the level to 0.
  const struct {
    double deviation;
    int level, diagnosis;
  } cases[] = {{0.25, 1, 0}, {0.2, 2, 0}, {0.007, 3, 0}, {0.004, 0, 2}};
  for (const auto& c : cases) {
    EXPECT_EQ(oper->GetAccuracyFromDeviation(c.deviation, level, diagnosis), c.diagnosis == 0 ? S_OK : E_FAIL);
    EXPECT_EQ(level, c.level) << c.deviation;
    EXPECT_EQ(diagnosis, c.diagnosis) << c.deviation;
  }
  double deviation = 0, least = 0;
  oper->SetMinimumAccuracyLevel(2);
  EXPECT_EQ(oper->GetApproximationOfMinMaxDeviation(deviation), S_OK);
  EXPECT_NEAR(deviation, 0.051265, 1e-6);
  // Before a run, this call succeeds but gives -1 in place of a deviation.
  EXPECT_EQ(oper->GetMaxDeviation(deviation, nullptr), S_OK);
  EXPECT_EQ(deviation, -1);

  // The smallest distance that the operator reports is accepted.
  ASSERT_EQ(oper->GetApproximationOfMinOffsetValue(least), S_OK);
  oper->SetOffsetValue(least);
  EXPECT_EQ(oper->GetApproximationOfMinMaxDeviation(deviation), S_OK);
  oper->SetOffsetValue(0.9 * least);
  EXPECT_EQ(oper->GetApproximationOfMinMaxDeviation(deviation), E_FAIL);
}

TEST_F(RoughOffset, TellsWhenItNeedsSmallerVoxels) {
  const std::unique_ptr<ZEOQDPolyRoughOffsetTopOper> oper(
      ZEOCreatePolyRoughOffsetTopOper(factory.Get(), NewTopData(), MakeBody(factory, MakeCube(1000))));
  // Starting with 1 shows that the failing call sets the answer to 0.
  unsigned char isNeeded = 1;
  EXPECT_EQ(oper->IsExtraFineModeNeeded(isNeeded), E_FAIL);
  EXPECT_FALSE(isNeeded);
  // For a cube of 1,000, a distance of 0.3 needs smaller voxels. At 0.1 even these don't suffice,
  // so the call fails and the answer is no again.
  for (const auto& [offset, isPossible, isFine] :
       {std::tuple(1.0, true, false), {0.3, true, true}, {0.1, false, false}}) {
    oper->SetOffsetValue(offset);
    EXPECT_EQ(oper->IsExtraFineModeNeeded(isNeeded), isPossible ? S_OK : E_FAIL) << offset;
    EXPECT_EQ(isNeeded, isFine) << offset;
    double deviation = 0;
    // Passing on the answer must be enough: where smaller voxels are needed and possible, allowing
    // them lets the estimate succeed.
    oper->AllowExtraFineMode(isNeeded);
    EXPECT_EQ(oper->GetApproximationOfMinMaxDeviation(deviation), isPossible ? S_OK : E_FAIL) << offset;
  }
}

}  // namespace
