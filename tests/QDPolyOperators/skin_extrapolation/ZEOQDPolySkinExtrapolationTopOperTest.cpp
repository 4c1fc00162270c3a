/*
 * Extends skins along chosen border edges and compares the area of the new faces with a value
 * worked out by hand. The fixture builds a skin from triangles, GetBorder picks the edges, and
 * Extend runs the operator and leaves the new body in `result`, where a test may look at its
 * points, faces or edges until the next run replaces it. Some tests drive the engine beneath the
 * operator directly: they give it the skin, the length and the edges, and then run it. Settings
 * shared by all engines are changed through Forced objects.
 */
#include "public/ZEOQDPolySkinExtrapolationTopOper.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <map>
#include <numeric>
#include <set>
#include <sstream>

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "skin_extrapolation/SKXEngine.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;
using IsAsked = bool (*)(const ZEOMathPoint& middle);

// Holds the builders for skins and the state that follows a run: `result` and, after a failure,
// `error`.
class SkinExtrapolation : public OperatorTest {
 protected:
  SkinExtrapolation() { checksJournal = false; }  // the operator keeps none

  // Returns the border edges for whose middle `isAsked` is true.
  static ZEOListPtrZEOEdge GetBorder(const ZEOBody& skin, IsAsked isAsked) {
    ZEOListPtrZEOEdge edges;
    for (ZEOCell* edge : skin.GetCells(1)) {
      ZEOMathPoint middle;
      edge->GetInnerPoint(middle);
      // An edge that bounds just one object in the skin lies on its border. Between two faces the
      // count is 2.
      const bool isOnBorder = edge->GetBoundedTopObjects(&skin, nullptr, nullptr, 0) == 1;
      if (isOnBorder && isAsked(middle)) edges.Append(ZEOKVXCast<ZEOEdge>(edge));
    }
    return edges;
  }

  // Returns the area of the new faces, or 0 after a failure. Checks that they neither cross nor overlap.
  template <class Border>
  double Extend(ZEOBody& skin, const Border& border, double length, int mode = BorderModeType_UNK) {
    // `Border` may be a list of edges or a body that contains a wire, since the function that
    // creates the operator accepts both.
    auto* oper = ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), NewTopData(), &skin, length, border);
    // BorderModeType_UNK stands for not calling the setter, so that the operator's own default is
    // tested.
    if (mode != BorderModeType_UNK) oper->SetBorderMode(mode);
    result = Run(oper);
    // A failure gives exactly 0, which tests use to expect a refusal. A test that merely compares
    // two areas must therefore also check that they're above 0.
    if (!result) return 0;
    EXPECT_FALSE(kit.IsSelfIntersecting(*result, 2));
    return GetTriangles(*result).GetArea();
  }

  ZEOBody* MakeSkin(const Triangles& mesh) { return MakeBody(factory, mesh, Kind::Skin); }
  // Makes a wall between two rings around z. Each of its groups has one edge on each ring.
  ZEOBody* MakeWall(double lowRadius, double highRadius, double height, int nbGroups) {
    // With 64 bars, a ring of radius 5 is 640 sin(pi / 64) = 31.40 long instead of 31.42. Expected
    // areas of tubes follow the polygon: 31.40 * 3 = 94.21.
    constexpr int size = 64;
    Triangles mesh;
    for (int i = 0; i < size; ++i) {
      const double x = std::cos(2 * ZEOPI * i / size), y = std::sin(2 * ZEOPI * i / size);
      mesh.AddPoint({lowRadius * x, lowRadius * y, 0});
      mesh.AddPoint({highRadius * x, highRadius * y, height});
    }
    for (int i = 0; i < size; ++i) {
      // Points alternate between the rings: 2i is low and 2i + 1 is high. The remainder joins the
      // last side to the first.
      const int from = 2 * i, to = 2 * ((i + 1) % size);
      // Consecutive sides share a group. With 4 groups, sides 0 to 15 form the first one, 16 to 31
      // the second.
      mesh.AddQuad(from, to, to + 1, from + 1, i * nbGroups / size);
    }
    return MakeSkin(mesh);
  }
  // Makes one triangle between the origin and each bar of the outline.
  static Triangles MakeFan(const std::vector<ZEOMathPoint>& outline, bool isClosed) {
    Triangles mesh;
    mesh.points = outline;
    // The origin is added last, so the points of the outline keep their own numbers, and tests can
    // refer to them when they add triangles.
    const int size = static_cast<int>(outline.size()), centre = mesh.AddPoint({0, 0, 0});
    // Each triangle has its own group and so becomes its own face, whose sides towards the origin
    // meet the border. An open outline gets one triangle fewer.
    for (int i = 0; i < size - !isClosed; ++i) mesh.AddTriangle(centre, i, (i + 1) % size, i);
    return mesh;
  }
  // Makes the face z = 0 of a prism, with one edge for each group of bars.
  ZEOBody* MakePlate(const std::vector<ZEOMathPoint>& outline, const std::vector<int>& groups) {
    Triangles mesh;
    const int size = static_cast<int>(outline.size());
    // The points at z = 0 come first, and the point below point i has the number size + i.
    for (const double z : {0, -1}) {
      for (const ZEOMathPoint& point : outline) mesh.AddPoint({point.GetX(), point.GetY(), z});
    }
    for (int i = 0; i < size; ++i) {
      const int next = (i + 1) % size;
      // Bars with the same group make one side face, so the kept face has one edge along them. The
      // group of bar i is the one from point i to the next.
      mesh.AddQuad(i, size + i, size + next, next, groups[i]);
      // Both caps are fans around the first point, and the two bars that touch it get no triangle.
      // The outline must therefore start at a point from which the whole outline can be seen, and
      // which isn't in line with a bar elsewhere.
      if (i > 0 && next > 0) mesh.AddTriangle(0, i, next, -1);
      if (i > 0 && next > 0) mesh.AddTriangle(size, size + next, size + i, -2);
    }
    return MakePart(mesh, [](const ZEOMathPoint& middle) { return middle.GetZ() == 0; });
  }
  // Makes a skin from those faces of a closed one for whose middle `isAsked` is true. So its edges end at the corners.
  ZEOBody* MakePart(const Triangles& mesh, IsAsked isAsked) {
    ZEOListPtrZEOCell faces;
    ZEORawCollint orientations;
    // Faces and orientations are collected in parallel, so each kept face is turned as it was in
    // the closed skin.
    for (const auto& [face, orientation] : MakeSkin(mesh)->GetDomain(1)->GetOrientedCells()) {
      ZEOMathPoint middle;
      face->GetInnerPoint(middle);
      if (!isAsked(middle)) continue;
      faces.Append(face);
      orientations.Append(orientation);
    }
    return kit.CreateBodyFromListOfCells(faces, &orientations);
  }

  // Builds bodies in the fixture's factory, the same one in which the operators work.
  ZEOQDPolyAdvancedToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
  // The body from the latest run, or null if it failed.
  ZEOBody* result = nullptr;
};

constexpr IsAsked All = [](const ZEOMathPoint&) { return true; };
constexpr IsAsked High = [](const ZEOMathPoint& p) { return p.GetZ() > 0; };

// The plate is a square of side 10, extended by 3. Two adjacent sides give 30 + 30 and a corner of
// 9, and all sides give 16 * 16 - 100 = 156. In a flat skin the mode and the orientation must not
// matter.
TEST_F(SkinExtrapolation, OfAPlate) {
  // The outline starts at (10, 10) because of the points at x = 3 and 7. A fan from (0, 0) would
  // have flat triangles along that side.
  ZEOBody* plate =
      MakePlate({{10, 10, 0}, {0, 10, 0}, {0, 0, 0}, {3, 0, 0}, {7, 0, 0}, {10, 0, 0}}, {0, 1, 2, 3, 4, 5});
  ZEOBody* turned = kit.CreateShellBodyWithReverseOrientation(*plate);
  const struct {
    const char* name;
    IsAsked isAsked;
    double area;
  } cases[] = {{"one side", [](const ZEOMathPoint& p) { return p.GetX() == 0; }, 30},
               {"middle of a side", [](const ZEOMathPoint& p) { return p == ZEOMathPoint(5, 0, 0); }, 12},
               {"two sides", [](const ZEOMathPoint& p) { return p.GetX() == 0 || p.GetY() == 10; }, 69},
               {"all sides", All, 156}};
  for (ZEOBody* skin : {plate, turned}) {
    for (const auto& [name, isAsked, area] : cases) {
      for (const int mode : {BorderModeType_UNK, BorderModeType_TANGEN, BorderModeType_NORMAL}) {
        SCOPED_TRACE(testing::Message() << name << ", mode " << mode << (skin == turned ? ", turned" : ""));
        EXPECT_NEAR(Extend(*skin, GetBorder(*skin, isAsked), 3, mode), area, 1e-9);
      }
    }
  }

  ZEOListPtrZEOEdge withGaps = GetBorder(*plate, All);
  // A null entry in the list is passed over, and the result is the same as without it.
  withGaps.Insert(2, nullptr);
  EXPECT_NEAR(Extend(*plate, withGaps, 3), 156, 1e-9);

  // A wire around the plate, in either direction.
  ZEOBody* border = kit.CreateBodyFromListOfCells(ZEOListPtrZEOCell(GetBorder(*plate, All)));
  for (int sense = 0; sense < 2; ++sense) {
    EXPECT_NEAR(Extend(*plate, border, 3), 156, 1e-9);
    // The second pass runs with the wire reversed.
    static_cast<ZEOWire*>(border->GetDomain(1))->Invert();
  }
}

// This holds however the sheet is divided into faces, and its border into edges.
TEST_F(SkinExtrapolation, GoesOnAroundAnyOutline) {
  // The expected area is that of the outline grown by `length`, with square corners, less the skin
  // and what stays open. In the first case the box is 68 by 38, the notch keeps a width of 10 - 2
  // * 4 = 2 over a depth of 10, and the skin has 17 tiles.
  const struct {
    const char* name;
    std::vector<std::string> tiles;  // squares of side 10, the lowest row first
    double length, area;
  } cases[] = {{"notch that becomes narrower", {"###.##", "######", "######"}, 4, 68 * 38 - 2 * 10 - 1700},
               {"notch that is filled", {"###.##", "######", "######"}, 6, 72 * 42 - 1700},
               {"notch in a corner", {"..##", "####"}, 12, 64 * 44 - 20 * 10 - 600},
               {"notch in a notch", {"#...##", "##.###", "######"}, 6, 72 * 42 - 18 * 10 - 1400},
               {"flat notch, whose floor passes its sides", {"#####", "#...#"}, 20, 4700},
               {"deep notch beside a step", {"######", "##...#", "##...#", "##...#", "##...#", "#....."}, 20, 7600},
               {"tooth beside a step", {"...###", ".#.###", "######"}, 15, 3700},
               {"crooked pocket that is filled", {"..##", "#..#", "####"}, 10, 2000},
               {"crooked pocket with a wide mouth", {"###.", "####", "#..#", "..##"}, 7.5, 1625}};
  for (const auto& [name, tiles, length, area] : cases) {
    // One group gives a single face, two divide the sheet into a left and a right part, and with
    // 100 each tile is a face. The area must be the same.
    for (const int nbFaces : {1, 2, 100}) {
      SCOPED_TRACE(testing::Message() << name << ", " << nbFaces);
      Triangles sheet;
      const int width = static_cast<int>(tiles[0].size()), height = static_cast<int>(tiles.size());
      // Points lie on a grid, row by row, with one more in each direction than there are tiles.
      // Points that no tile uses are added as well.
      for (int k = 0; k < (width + 1) * (height + 1); ++k) {
        sheet.AddPoint({10.0 * (k % (width + 1)), 10.0 * (k / (width + 1)), 0});
      }
      for (int k = 0; k < width * height; ++k) {
        const int x = k % width, y = k / width, corner = y * (width + 1) + x;
        if (tiles[y][x] != '#') continue;
        sheet.AddQuad(corner, corner + 1, corner + width + 2, corner + width + 1,
                      nbFaces < 3 ? x * nbFaces / width : k);
      }
      ZEOBody* skin = MakeSkin(sheet);
      EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), length), area, 1e-6);
    }
  }
  // Two triangles, whose common edge ends in two corners, oblique to the border.
  Triangles halves;
  // The diagonal from (0, 0) to (10, 5) divides a rectangle, which grows to 14 by 9.
  halves.points = {{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {0, 5, 0}};
  halves.AddTriangle(0, 1, 2, 0);
  halves.AddTriangle(0, 2, 3, 1);
  ZEOBody* skin = MakeSkin(halves);
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), 2), 14 * 9 - 50, 1e-9);

  // One edge around the whole face, as in faces that fill a wire of one edge.
  const ZEOListValZEOMathPoint corners = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
  // This list counts from 1, so corners[1] is the first point. The curve ends there too, and one
  // vertex serves as both ends of the edge.
  ZEOVertex* vertex = kit.BuildPolyVertexInSpace(corners[1]);
  ZEOGeoPolyCurve* curve =
      ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(corners)));
  ZEOBody* wire = kit.CreateBodyFromListOfCells({kit.CreateEdge(*vertex, *vertex, *curve, 1)});
  const std::unique_ptr<ZEOQDPolyFillWireTopOper> fill(ZEOCreatePolyFillWireTopOper(factory.Get(), nullptr, wire));
  ASSERT_EQ(fill->RunAndGetResult(skin, error.Out()), S_OK);
  // Makes sure that the face really has a single border edge, since the check below would
  // otherwise test an ordinary square.
  ASSERT_EQ(GetBorder(*skin, All).Size(), 1);
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), 3), 156, 1e-9);
}

TEST_F(SkinExtrapolation, GoesOnAsTheSkinDoes) {
  const double slant = 3 / std::sqrt(2.0);
  for (const int nbGroups : {2, 4, 16}) {
    SCOPED_TRACE(nbGroups);
    // The setting is on only in the pass with four groups, and the expected values are the same as
    // in the others.
    const Forced coupling(STATIC_WWR_IsoTopoCoupling, nbGroups == 4);
    ZEOBody* tube = MakeWall(5, 5, 4, nbGroups);
    EXPECT_NEAR(Extend(*tube, GetBorder(*tube, High), 3), 94.21, 0.01);
    ZEOBody* cone = MakeWall(5, 8, 3, nbGroups);
    // The wall rises at 45 degrees. Going on by 3 takes the radius from 8 to 8 + slant, and the
    // area of that ring is pi * 3 * (8 + 8 + slant).
    EXPECT_NEAR(Extend(*cone, GetBorder(*cone, High), 3), ZEOPI * 3 * (16 + slant), 0.1);
    for (const ZEOMathPoint& point : GetTriangles(*result).points) {
      // The radius grows with z as in the original wall, from 5 at z = 0. The tolerance covers the
      // bars, whose middles lie a little inside the circle.
      EXPECT_NEAR(std::hypot(point.GetX(), point.GetY()), 5 + point.GetZ(), 1e-2);
    }
  }
  // The ridges of a flat pyramid over the origin are very oblique to its border. Still, the pyramid is extended in its
  // planes.
  const Triangles pyramid = MakeFan({{3, 0, -1}, {-3, 1, -1}, {-3, -1, -1}}, true);
  ZEOBody* roof = MakeSkin(pyramid);
  EXPECT_GT(Extend(*roof, GetBorder(*roof, All), 1), 0);
  const auto getVector = [](const ZEOMathPoint& point) { return point - ZEOMathPoint(0, 0, 0); };
  for (const ZEOMathPoint& point : GetTriangles(*result).points) {
    // Each side of the pyramid contains the origin, so a point lies in its plane if the triple
    // product with the side's two other corners is 0. One matching plane is enough.
    EXPECT_TRUE(std::ranges::any_of(pyramid.corners, [&](const auto& corner) {
      const ZEOMathVector a = getVector(pyramid.points[corner[1]]), b = getVector(pyramid.points[corner[2]]);
      return std::fabs((a ^ b) * getVector(point)) < 1e-9;
    }));
  }
  // Edges that meet the border from all directions don't shift it.
  Triangles fan = MakeFan({{10, 0, 0},
                           {10, 10, 0},
                           {6, 10, 0},
                           {3, 10, 0},
                           {0, 10, 0},
                           {-3, 10, 0},
                           {-6, 10, 0},
                           {-10, 10, 0},
                           {-10, 0, 0}},
                          false);
  // The two added triangles put a face beyond each end of the chosen border. There the edges run
  // straight along x = 10 and x = -10, so the new strip keeps the width 20 and has the area 60.
  fan.AddTriangle(0, fan.AddPoint({12, 0, 0}), 1, 100);
  fan.AddTriangle(8, 7, fan.AddPoint({-12, 0, 0}), 101);
  ZEOBody* skin = MakeSkin(fan);
  // Takes the two edges from the origin to x = 10 and -10. Those of the added triangles, with
  // middles at x = 11 and -11, stay out.
  const auto isBelow = [](const ZEOMathPoint& p) { return p.GetY() == 0 && std::fabs(p.GetX()) < 10; };
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, isBelow), 3), 60, 1e-9);
  const std::vector<ZEOMathPoint> points = GetTriangles(*result).points;
  // Many edges end at the origin, yet it moves straight down by the full length.
  EXPECT_TRUE(std::ranges::any_of(points, [](const ZEOMathPoint& p) { return p.DistanceTo({0, -3, 0}) < 1e-9; }));

  // Edges that diverge continue in their own directions, also at the ends.
  std::vector<ZEOMathPoint> side;
  for (int x = 3; x <= 20; ++x) side.emplace_back(x, 6, 0);
  skin = MakeSkin(MakeFan(side, false));
  EXPECT_GT(Extend(*skin, GetBorder(*skin, [](const ZEOMathPoint& p) { return p.GetY() == 6; }), 3), 0);
  for (const ZEOMathPoint& point : GetTriangles(*result).points) {
    // `start` is where the line from the origin through the new point crosses y = 6. The old
    // vertices have whole numbers there: (3, 6) moves to (4.5, 9), and 6 * 4.5 / 9 = 3.
    const double height = point.GetY(), start = 6 * point.GetX() / height;
    EXPECT_NEAR(height, height == 6 ? 6 : 9, 1e-9);
    EXPECT_NEAR(start, std::round(start), 1e-9);
  }

  // In the corners of a hole, the edges would continue along its border and back into the skin.
  Triangles frame = MakeSquare(12, 3);
  // Takes out the two triangles of the fifth of nine tiles, the middle one. That leaves a hole of
  // 4 by 4.
  frame.corners.erase(frame.corners.begin() + 8, frame.corners.begin() + 10);
  frame.groups.resize(frame.corners.size());
  // With one group per triangle, the diagonals of the tiles become edges too, and some of them end
  // in the corners of the hole.
  std::iota(frame.groups.begin(), frame.groups.end(), 0);
  skin = MakeSkin(frame);
  const auto isOfHole = [](const ZEOMathPoint& p) {
    return std::max(std::fabs(p.GetX() - 6), std::fabs(p.GetY() - 6)) < 3;
  };
  // The hole shrinks from 4 * 4 to 2 * 2. A single side on its own, below, gives the full strip of
  // 4 * 1.
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, isOfHole), 1), 12, 1e-9);
  for (ZEOEdge* side : GetBorder(*skin, isOfHole)) {
    EXPECT_NEAR(Extend(*skin, ZEOListPtrZEOEdge{side}, 1), 4, 1e-9);
  }

  // Where half of a round border ends, the edge beside it is the other half, which continues it.
  std::vector<ZEOMathPoint> circle;
  std::vector<int> halves;
  for (int i = 0; i < 120; ++i) {
    circle.emplace_back(10 * std::cos(ZEOPI * i / 60), 10 * std::sin(ZEOPI * i / 60), 0);
    // Bars 0 to 59 form the upper half and the rest the lower one, so the border has two edges.
    halves.push_back(i / 60);
  }
  skin = MakePlate(circle, halves);
  const auto isBehind = [](const ZEOMathPoint& p) { return p.GetY() > 0; };
  // Half a ring between the radii 10 and 12 has the area pi / 2 * (144 - 100).
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, isBehind), 2), 22 * ZEOPI, 2);
}

// Between the faces of a rough skin, edges meet the border in any direction. Border edges in its corners have corners
// inside them. What is extended obliquely is narrower.
TEST_F(SkinExtrapolation, OfARoughSkin) {
  for (const int wave : {1, 4, 7}) {
    Triangles mesh = MakeSquare(12, 3);
    for (ZEOMathPoint& point : mesh.points) {
      // The shift depends on the position alone, and a larger `wave` makes neighbouring points
      // move more differently.
      const double place = wave * (point.GetX() + 0.3 * point.GetY());
      point = point + 0.5 * ZEOMathVector(std::sin(place), std::cos(place), 0.2 * std::sin(2 * place));
    }
    std::iota(mesh.groups.begin(), mesh.groups.end(), 0);
    ZEOBody* skin = MakeSkin(mesh);
    const ZEOListPtrZEOEdge border = GetBorder(*skin, All);
    // The border is measured after the points have moved, as its bars are no longer 4 long.
    const double length = GetLength(*kit.CreateBodyFromListOfCells(ZEOListPtrZEOCell(border)));
    for (const int mode : {BorderModeType_TANGEN, BorderModeType_NORMAL}) {
      SCOPED_TRACE(testing::Message() << "wave " << wave << ", mode " << mode);
      // The divisor is what a flat skin would give: a strip along the border and four corner
      // squares of 0.3 by 0.3. A share of 1 means that nothing was lost.
      const double share = Extend(*skin, border, 0.3, mode) / (0.3 * (length + 4 * 0.3));
      EXPECT_GT(share, mode == BorderModeType_NORMAL ? 0.97 : 0.85);
      EXPECT_LT(share, 1.03);
    }
  }
}

// Where the border bends inwards, its moved copies would run back. If it is extended by the radius of the bend, they
// end in the bend's centre.
TEST_F(SkinExtrapolation, CutsOutTwists) {
  // The bend has nbBars bars, divided into nbGroups edges. So the twists lie inside one edge,
  // across several, or at vertices between single bars.
  for (const auto& [nbBars, nbGroups] : {std::pair(12, 1), {12, 2}, {12, 3}, {12, 6}, {12, 12}, {60, 60}}) {
    std::vector<ZEOMathPoint> outline = {{-10, -10, 0}, {10, -10, 0}, {10, 0, 0}};
    std::vector<int> groups = {0, 1, 2};
    for (int i = 0; i <= nbBars; ++i) {
      // The angle falls from 270 to 180 degrees, which leads from (2, 0) to (0, 2) around the
      // centre (2, 2).
      const double angle = ZEOPI * (1.5 - 0.5 * i / nbBars);
      outline.emplace_back(2 + 2 * std::cos(angle), 2 + 2 * std::sin(angle), 0);
      // The last point of the bend starts the straight bar to (0, 10), so it gets a group of its
      // own.
      groups.push_back(i < nbBars ? 3 + i * nbGroups / nbBars : 100);
    }
    outline.insert(outline.end(), {{0, 10, 0}, {-10, 10, 0}});
    groups.insert(groups.end(), {101, 102});
    ZEOBody* plate = MakePlate(outline, groups);
    const auto isInTheBend = [](const ZEOMathPoint& p) {
      return std::min(p.GetX(), p.GetY()) > -1e-9 && p.GetX() < 10;
    };
    // Finds edges near (0, 2), where the bend ends. With a single edge around the bend there may
    // be none.
    const auto isAtItsEnd = [](const ZEOMathPoint& p) {
      return p.DistanceTo({2, 2, 0}) < 2.1 && p.GetY() > p.GetX() + 0.7;
    };
    ZEOListPtrZEOEdge around = GetBorder(*plate, isAtItsEnd);  // it starts there
    // Edges found above are now in the list twice. They must not be extended twice, and the start
    // inside the bend must not matter.
    around.Append(GetBorder(*plate, All));
    for (const double length : {2, 3}) {
      SCOPED_TRACE(testing::Message() << nbGroups << " edges, length " << length);
      // Two sides of 10 that meet at a sharp inner corner would give 20 * length - length *
      // length. The rounding already covers 4 - pi of that, a square of side 2 less a quarter of a
      // circle. For length 2 this leaves 35.14.
      const double inTheBend = length * (20 - length) - 4 + ZEOPI;
      EXPECT_NEAR(Extend(*plate, GetBorder(*plate, isInTheBend), length), inTheBend, 0.01);
      // The outer sides are 60 long together and have five corners: 60 * length + 5 * length *
      // length.
      EXPECT_NEAR(Extend(*plate, around, length), inTheBend + 5 * length * (12 + length), 0.01);
    }
  }
}

// Two tiles lean to the side, and two sides of a pyramid meet at an edge. Each way to compute directions moves the
// vertices of a border to other positions.
TEST_F(SkinExtrapolation, GoesOnInEachDirection) {
  // The upper points are 0 to 5: three along y = 0, then three back along y = 10, shifted by 10.
  // The lower ones follow in the same order, 6 higher in number.
  Triangles block;
  for (const double z : {0, -1}) {
    for (const double x : {0, 10, 20}) block.AddPoint({x, 0, z});
    for (const double x : {30, 20, 10}) block.AddPoint({x, 10, z});
  }
  block.AddQuad(0, 1, 4, 5, 0);
  block.AddQuad(1, 2, 3, 4, 1);
  for (int i = 0; i < 6; ++i) block.AddQuad(i, i + 6, (i + 1) % 6 + 6, (i + 1) % 6, 2 + i);
  block.AddQuad(7, 6, 11, 10, 8);
  block.AddQuad(8, 7, 10, 9, 8);
  ZEOBody* tiles = MakePart(block, [](const ZEOMathPoint& middle) { return middle.GetZ() == 0; });
  Triangles pyramid;
  pyramid.points = {{10, 10, 0}, {-10, 10, 0}, {-10, -10, 0}, {10, -10, 0}, {0, 0, 10}};
  for (int i = 0; i < 4; ++i) pyramid.AddTriangle(i, (i + 1) % 4, 4, i);
  pyramid.AddQuad(3, 2, 1, 0, 4);
  // Keeps the two sides that meet at the edge from (10, 10, 0) to the top.
  ZEOBody* walls = MakePart(
      pyramid, [](const ZEOMathPoint& middle) { return middle.GetZ() > 0 && middle.GetX() + middle.GetY() > 0; });

  const double root2 = std::sqrt(2.0);
  const ZEOMathPoint acrossStart(0, -root2, 0), acrossMiddle(10, -root2, 0), acrossEnd(20, -root2, 0);
  // The joints run at 45 degrees to the border. To get root2 away from it, a vertex that follows a
  // joint must move by 2, hence by root2 in both x and y.
  const ZEOMathPoint alongStart(-root2, -root2, 0), alongMiddle(10 - root2, -root2, 0), alongEnd(20 - root2, -root2, 0);
  // At the pyramid's corner both sides move by that length.
  const ZEOMathPoint acrossEdge(10 + 2.0 / 3, 10 + 2.0 / 3, -4.0 / 3);
  // Here the corner follows the edge between the sides, (1, 1, -1), which also measures root2
  // along both directions.
  const ZEOMathPoint alongEdge(11, 11, -1);
  const struct {
    CompDirextType_t type;
    ZEOMathPoint start, middle, end, corner;
  } cases[] = {{CompDirextType_AVERAGELPERPEND, acrossStart, acrossMiddle, acrossEnd, acrossEdge},
               {CompDirextType_LINEINTERNORMAL, acrossStart, acrossMiddle, acrossEnd, alongEdge},
               {CompDirextType_LINEPLUSEDGINC1, alongStart, alongMiddle, alongEnd, alongEdge},
               {CompDirextType_LINEPLUSEDGINC2, acrossStart, alongMiddle, acrossEnd, alongEdge}};
  // Stops the engine after the analysis and returns the vertices of the moved border, before there
  // are any faces to look at.
  const auto extend = [&](ZEOBody* skin, IsAsked isAsked, CompDirextType_t type) {
    SKXEngine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    engine.Set_ENG_CompDirextType(type);
    EXPECT_EQ(engine.ENG_SetShellBody(skin), S_OK);
    EXPECT_EQ(engine.ENG_SetLength(root2), S_OK);
    EXPECT_EQ(engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(GetBorder(*skin, isAsked)), S_OK);
    EXPECT_TRUE(engine.AnaEXTRAPOL());
    std::vector<ZEOMathPoint> points;
    for (ZEOCell* vertex : engine.Get_WWR_WireBodyOffEnd()->GetCells(0)) {
      // The new element is made first and then filled in place through the reference that
      // emplace_back returns.
      vertex->GetInnerPoint(points.emplace_back());
    }
    return points;
  };
  const IsAsked isInFront = [](const ZEOMathPoint& p) { return p.GetY() == 0; };
  const IsAsked isLow = [](const ZEOMathPoint& p) { return p.GetZ() == 0; };
  const auto isAt = [](const ZEOMathPoint& place) {
    // The place is captured by value because the matcher is used after this function has returned.
    return testing::Truly([place](const ZEOMathPoint& point) { return point.DistanceTo(place) < 1e-9; });
  };
  for (const auto& [type, start, middle, end, corner] : cases) {
    SCOPED_TRACE(type);
    // The front border has three vertices, so the moved ones must match completely. For the walls,
    // only the common corner is compared.
    EXPECT_THAT(extend(tiles, isInFront, type), testing::UnorderedElementsAre(isAt(start), isAt(middle), isAt(end)));
    EXPECT_THAT(extend(walls, isLow, type), testing::Contains(isAt(corner)));
  }

  // The defaults of all engines.
  const Forced straight(STATIC_korrTangEDNBAVE, 1);
  EXPECT_THAT(extend(tiles, isInFront, CompDirextType_LINEPLUSEDGINC1),
              testing::UnorderedElementsAre(isAt(alongStart), isAt(acrossMiddle), isAt(alongEnd)));
  const Forced smallest(STATIC_CompDirextAngleMinDeg, 100.0);
  // With a limit of 100 degrees the corner no longer follows the edge between the sides, and ends
  // where the averaged direction leads.
  EXPECT_THAT(extend(walls, isLow, CompDirextType_LINEINTERNORMAL), testing::Contains(isAt(acrossEdge)));
  const Forced normals(STATIC_NormalType, NormalType_NVAV);
  const double move = std::sqrt(10.0) / 3;
  EXPECT_THAT(extend(walls, isLow, CompDirextType_AVERAGELPERPEND),
              testing::Contains(isAt({10 + move, 10 + move, -move})));
}

// Makes walls on the border of a plate, on either side.
TEST_F(SkinExtrapolation, TurnsAroundTheBorder) {
  ZEOBody* plate = MakePlate({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, {0, 1, 2, 3});
  std::set<double> heights;
  for (const double angle : {-90.0, 90.0}) {
    const Forced rotation(STATIC_NormalAngleRotationDegCUR, angle);
    // The new faces stand upright on the border, 40 long and 3 high, and therefore don't meet in
    // corner squares.
    EXPECT_NEAR(Extend(*plate, GetBorder(*plate, All), 3, BorderModeType_NORMAL), 120, 1e-9);
    // Rounding lets values that differ by tiny errors become one entry in the set.
    for (const ZEOMathPoint& point : GetTriangles(*result).points) heights.insert(std::round(point.GetZ() * 1e9) / 1e9);
  }
  EXPECT_EQ(heights, (std::set<double>{-3, 0, 3}));

  const Forced skeleton(STATIC_WWR_SkeletonMode, 1);
  Extend(*plate, GetBorder(*plate, All), 3);
  // A skeleton has no faces, so the area returned by Extend can't tell success from failure. The
  // body itself must be checked.
  ASSERT_TRUE(result);
  EXPECT_EQ(result->GetCells(2).Size(), 0);
  // Twelve is what four border edges, four moved ones and four between their ends amount to.
  EXPECT_EQ(result->GetCells(1).Size(), 12);
}

// In a jagged border, a twist may only be cut by another twist. The environment decides whether this is allowed.
TEST_F(SkinExtrapolation, CutsTwistsByOthers) {
  // The first point lies far below so that the fan of MakePlate sees the whole jagged line. The
  // two long sides that lead to it have their middles at y = -49.5, and the filter below leaves
  // them out.
  const std::vector<ZEOMathPoint> outline = {{0, -99, 0},     {20, 0, 0},      {4, -3.1, 0},
                                             {3.8, -3.6, 0},  {1.2, -2.2, 0},  {-0.8, -3.3, 0},
                                             {-1.3, -1.2, 0}, {-4.1, -0.1, 0}, {-20, 0, 0}};
  ZEOBody* plate = MakePlate(outline, {0, 1, 2, 3, 4, 5, 6, 7, 8});
  const ZEOListPtrZEOEdge border = GetBorder(*plate, [](const ZEOMathPoint& p) { return p.GetY() > -9; });
  for (const char* keeps : {"0", "1"}) {
    const Forced twists(ZEOQDPolyVariables::SKXkeeptwi, keeps);
    // The area is the same with either value of the variable.
    EXPECT_NEAR(Extend(*plate, border, 3, BorderModeType_NORMAL), 124.69, 0.01);
  }
}

TEST_F(SkinExtrapolation, KeepsTheDistance) {
  // Both functions return an angle and a radius. The first outline swings smoothly between 9 and
  // 11, and the second jumps between radii from 9 to 10.2 at uneven angles.
  const auto wave = [](int i) { return std::pair(2 * ZEOPI * i / 96, 10 + std::cos(5 * 2 * ZEOPI * i / 96)); };
  const auto jagged = [](int i) { return std::pair(2 * ZEOPI * (i + 0.2 * (i % 3)) / 60, 9 + 0.3 * (7 * i % 5)); };
  // Neither lambda captures anything, so both convert to the same type of function pointer.
  for (const auto& [size, getPlace] : {std::pair<int, std::pair<double, double> (*)(int)>(96, wave), {60, jagged}}) {
    std::vector<ZEOMathPoint> outline;
    for (int i = 0; i < size; ++i) {
      const auto [angle, radius] = getPlace(i);
      outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    ZEOBody* skin = MakeSkin(MakeFan(outline, true));
    EXPECT_GT(Extend(*skin, GetBorder(*skin, All), 2, BorderModeType_NORMAL), 0);
    for (const ZEOMathPoint& point : GetTriangles(*result).points) {
      double distance = ZEOMathInfinite;
      for (int i = 0; i < size; ++i) {
        const ZEOMathVector bar = outline[(i + 1) % size] - outline[i];
        // Finds the nearest point of the bar. Without the limits 0 and 1, the distance would be
        // taken from the endless line through it.
        const double ratio = std::clamp((point - outline[i]) * bar / bar.SquareNorm(), 0.0, 1.0);
        distance = std::min(distance, point.DistanceTo(outline[i] + ratio * bar));
      }
      // New faces contain the old border as well as the new one, so a point is either on the
      // outline or at least 2 away. Anything between means that two parts of the border came too
      // close.
      EXPECT_TRUE(distance < 1e-9 || distance > 2 - 1e-9) << size << ": " << distance;
    }
  }
}

// The edges between the faces of a flat skin may meet the border at any angle. This changes nothing.
TEST_F(SkinExtrapolation, KeepsTheDistanceWhereJointsMeetTheBorderAslant) {
  constexpr int size = 1000;
  std::vector<ZEOMathPoint> outline;
  for (int i = 0; i < size; ++i) {
    const double angle = 2 * ZEOPI * i / size, radius = 10 + std::cos(5 * angle);
    outline.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  ZEOBody* skin = MakeSkin(MakeFan(outline, true));
  const double area = Extend(*skin, GetBorder(*skin, All), 1, BorderModeType_NORMAL);
  // Two failures would both give 0 and pass the comparison below. The outline is more than 60
  // long, so a strip of width 1 must exceed this.
  EXPECT_GT(area, 60);
  EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), 1, BorderModeType_TANGEN), area, 1e-3);
}

// Each of two tiles has one edge on the border, around three of its sides. The corners inside these edges move like
// vertices, and may become vertices.
TEST_F(SkinExtrapolation, CornersInsideEdges) {
  // The sheet is 20 by 10 and grows to 26 by 16, which leaves 216 for the new faces.
  Triangles tiles;
  for (const double y : {0, 10}) {
    for (const double x : {0, 10, 20}) tiles.AddPoint({x, y, 0});
  }
  tiles.AddQuad(0, 1, 4, 3, 0);
  tiles.AddQuad(1, 2, 5, 4, 1);
  ZEOBody* sheet = MakeSkin(tiles);
  ZEOBody* turned = kit.CreateShellBodyWithReverseOrientation(*sheet);
  const int nbObjects = factory->GetNbObjects();
  for (ZEOBody* skin : {sheet, turned}) {
    // If the corners had vertices already, the cases below would show nothing.
    ASSERT_EQ(GetBorder(*skin, All).Size(), 2);
    const struct {
      const char *treatment, *corrects;
      int nbFaces;
    } cases[] = {{"0", "1", 2}, {"1", "0", 2}, {"1", "1", 6}, {"2", "0", 6}, {"3", "1", 2}};
    for (const auto& [treatment, corrects, nbFaces] : cases) {
      SCOPED_TRACE(testing::Message() << treatment << corrects);
      const Forced fold(ZEOQDPolyVariables::SKXfold, treatment), build(ZEOQDPolyVariables::SKXniou, corrects);
      EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), 3), 216, 1e-9);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetCells(2).Size(), nbFaces);
      // After the result is gone, the count must be as before. This also covers edges that were
      // divided for the run.
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }

  // The same can be set for a single engine.
  SKXEngine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  engine.Set_ENG_FoldEdgesType(FoldEdgesType_KORRECT);
  engine.Set_ENG_OffsetDispersionType(OffsetDispersionType_ANALYZE);
  engine.ENG_SetShellBody(sheet);
  engine.ENG_SetLength(3);
  engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(GetBorder(*sheet, All));
  ASSERT_TRUE(engine.RunEXTRAPOL());
  // The starting wire shows the division directly: four corners and two ends of the joint give six
  // edges.
  EXPECT_EQ(engine.Get_WWR_WireBodyWirIni()->GetCells(1).Size(), 6);
  EXPECT_NEAR(GetTriangles(*engine.TakeResultBody()).GetArea(), 216, 1e-9);
}

// A flat arch also moves by the full length in its middle, whatever the treatment.
TEST_F(SkinExtrapolation, OffsetDispersion) {
  std::vector<ZEOMathPoint> outline;
  // Half an ellipse, 20 wide and 2 high, made of 24 bars. The bar that closes it along y = 0 has
  // another group and isn't extended.
  for (int i = 0; i <= 24; ++i) outline.emplace_back(10 * std::cos(ZEOPI * i / 24), 2 * std::sin(ZEOPI * i / 24), 0);
  std::vector<int> groups(24, 0);
  groups.push_back(1);
  ZEOBody* arch = MakePlate(outline, groups);
  ZEOBody* tube = MakeWall(5, 5, 4, 4);
  for (const char* treatment : {"0", "1", "2"}) {
    SCOPED_TRACE(treatment);
    const Forced dispersion(ZEOQDPolyVariables::SKXdisp, treatment);
    EXPECT_GT(Extend(*arch, GetBorder(*arch, [](const ZEOMathPoint& p) { return p.GetY() > 1; }), 1), 0);
    double highest = 0;
    for (const ZEOMathPoint& point : GetTriangles(*result).points) highest = std::max(highest, point.GetY());
    // The top at (0, 2) moves up by 1. Less than 3 would mean that the offset had been spread
    // along the edge.
    EXPECT_NEAR(highest, 3, 0.01);
    EXPECT_NEAR(Extend(*tube, GetBorder(*tube, High), 3), 94.21, 0.01);
    EXPECT_EQ(result->GetCells(2).Size(), 4);
  }
}

// The sides of a slot end where they meet.
TEST_F(SkinExtrapolation, ClosesSlots) {
  Triangles tiles;
  for (int y = 0; y <= 4; ++y) {
    for (int x = 0; x <= 3; ++x) tiles.AddPoint({x * 10.0, y * 10.0, 0});
  }
  for (int y = 0; y < 4; ++y) {
    for (int x = 0; x < 3; ++x) {
      const int corner = 4 * y + x;
      // Leaves out the middle column above the first row, so the slot reaches from y = 10 to 40
      // and is open at the top.
      if (y == 0 || x != 1) tiles.AddQuad(corner, corner + 1, corner + 5, corner + 4, corner);
    }
  }
  ZEOBody* skin = MakeSkin(tiles);
  const ZEOListPtrZEOEdge slot = GetBorder(
      *skin, [](const ZEOMathPoint& p) { return std::fabs(p.GetX() - 15) <= 5 && p.GetY() >= 10 && p.GetY() < 30; });
  // The floor and two edges on each side. The uppermost tiles, with middles at y = 35, are left
  // out.
  ASSERT_EQ(slot.Size(), 5);
  // With length 4, the sides give 2 * 20 * 4 and the floor fills the remaining width of 2 by 4, in
  // all 168. From 5 on the sides meet, and the area stays at 10 * 20 however long the extension.
  for (const auto& [length, area] : {std::pair(4, 168.0), {5, 200.0}, {6, 200.0}, {30, 200.0}}) {
    SCOPED_TRACE(length);
    EXPECT_NEAR(Extend(*skin, slot, length), area, 1e-9);
  }

  // A slot isn't closed if it continues between two aprons, upright or at 12 degrees, because the new faces would leave
  // the skin.
  for (const double angle : {std::numbers::pi / 2, std::numbers::pi / 15}) {
    Triangles withAprons = tiles;
    // The aprons are 10 long and bent down from the plane by `angle`, at the top of the left and
    // right columns.
    const double y = 40 + 10 * std::cos(angle), z = -10 * std::sin(angle);
    for (const int left : {0, 2}) {
      const int low = withAprons.AddPoint({left * 10.0, y, z});
      withAprons.AddPoint({left * 10.0 + 10, y, z});
      withAprons.AddQuad(16 + left, 17 + left, low + 1, low, 100 + left);
    }
    skin = MakeSkin(withAprons);
    // Laid flat, the outline grows to 38 by 58. The slot keeps 2 * 40, and the skin has 900 + 200,
    // so 1024 remain.
    EXPECT_NEAR(Extend(*skin, GetBorder(*skin, All), 4), 1024, 1e-9);
    // With 6 the sides of the slot would meet, also between the aprons, and the run must fail.
    EXPECT_EQ(Extend(*skin, GetBorder(*skin, All), 6), 0);
  }
}

// In a box, the new faces would meet beside the walls. Beside a corner, only one side of a notch leads into it, so the
// notch in the wedge is too wide. At a gentle bend, both sides together close it.
TEST_F(SkinExtrapolation, ClosesNotchesInRoundWalls) {
  constexpr double Depth = 5;
  std::vector<ZEOMathPoint> circle;
  for (int side = 0; side < 24; ++side) {
    const double angle = 2 * ZEOPI * side / 24;
    circle.emplace_back(10 * std::cos(angle), 10 * std::sin(angle), 0);
  }
  const std::vector<ZEOMathPoint> square = {{10, 0, 0},  {5, 5, 0},   {0, 10, 0},  {-5, 5, 0},
                                            {-10, 0, 0}, {-5, -5, 0}, {0, -10, 0}, {5, -5, 0}},
                                  wedge = {{0, 0, 0}, {20, 0, 0}, {26, 8, 0}, {32, 16, 0}, {0, 16, 0}},
                                  bent = {{0, 0, 0},  {3, 0, 0},  {4, 0, 0}, {9, 1, 0},
                                          {14, 2, 0}, {14, 5, 0}, {0, 5, 0}};
  // In the circle the notch is about 7.8 wide and each side leads 6 into it, so it closes. In
  // `bent` it is about 6.1 wide and each side leads 4 into it.
  const struct {
    const std::vector<ZEOMathPoint>& outline;
    int first, last;  // sides with a notch
    double length;
    bool isClosed;
  } cases[] = {{circle, 0, 2, 6, true}, {square, 1, 2, 12, false}, {wedge, 1, 1, 7, false}, {bent, 1, 2, 4, true}};
  for (const auto& [outline, first, last, length, isClosed] : cases) {
    const int size = static_cast<int>(outline.size());
    Triangles tube;
    double right = 0;
    for (const ZEOMathPoint& point : outline) {
      // Each point of the outline gives three points, one above the other, so point k of a side
      // has the number 3 * side + k.
      for (const double z : {0.0, Depth, 2 * Depth}) tube.AddPoint(point + ZEOMathVector(0, 0, z));
    }
    for (int side = 0; side < size; ++side) {
      const int low = 3 * side, next = 3 * ((side + 1) % size);
      tube.AddQuad(low, next, next + 1, low + 1, low);
      const bool isInNotch = first <= side && side <= last;
      if (!isInNotch) tube.AddQuad(low + 1, next + 1, next + 2, low + 2, low + 1);
      // Where the notch closes, the new faces reach the same height everywhere. A side with a
      // notch has Depth more to fill. Otherwise `right` stays 0.
      if (isClosed) right += outline[side].DistanceTo(outline[(side + 1) % size]) * (length + (isInNotch ? Depth : 0));
    }
    ZEOBody* skin = MakeSkin(tube);
    // For the cases that must fail the tolerance is 0 as well, so exactly the 0 of a failed run is
    // accepted.
    EXPECT_NEAR(Extend(*skin, GetBorder(*skin, High), length), right, 0.02 * right);
  }
}

// A hook whose end points down to the floor.
TEST_F(SkinExtrapolation, StaysOutOfTheSkin) {
  Triangles hook;
  // The profile goes along the floor, up, back, and down again to z = 1. Each part is a face, 10
  // wide in y.
  for (const auto& [x, z] : {std::pair(0, 0), {10, 0}, {10, 4}, {5, 4}, {5, 1}}) {
    for (const double y : {0, 10}) hook.AddPoint({double(x), y, double(z)});
  }
  for (int k = 0; k < 4; ++k) hook.AddQuad(2 * k, 2 * k + 2, 2 * k + 3, 2 * k + 1, k);
  ZEOBody* skin = MakeSkin(hook);
  const ZEOListPtrZEOEdge end = GetBorder(*skin, [](const ZEOMathPoint& p) { return p.GetZ() == 1; });
  // Two sides of 3 and the end of 10 make 16 * 0.5 = 8, and two corners add 0.25 each.
  EXPECT_NEAR(Extend(*skin, end, 0.5), 8.5, 1e-9);  // around three sides of the last face
  // The end is 1 above the floor, so by 3 it would go through it.
  EXPECT_EQ(Extend(*skin, end, 3), 0);
}

TEST_F(SkinExtrapolation, Failures) {
  Triangles tiles = MakeSquare(30, 3, 1), mesh;  // without the one in the middle
  mesh.points = tiles.points;
  for (std::size_t k = 0; k < tiles.corners.size(); ++k) {
    // The corners of the middle tile are about 7.1 from the centre, and all other points are
    // further away than 8. Only triangles with all three corners there are dropped.
    const auto isInTheMiddle = [&](int corner) { return tiles.points[corner].DistanceTo({15, 15, 0}) < 8; };
    if (std::ranges::all_of(tiles.corners[k], isInTheMiddle)) continue;
    mesh.corners.push_back(tiles.corners[k]);
    mesh.groups.push_back(tiles.groups[k]);
  }
  ZEOBody* skin = MakeSkin(mesh);
  const ZEOListPtrZEOEdge hole = GetBorder(*skin, [](const ZEOMathPoint& p) { return p.DistanceTo({15, 15, 0}) < 8; });
  // The hole shrinks from 10 * 10 to 4 * 4. This shows that the hole itself is valid input for the
  // failures below.
  EXPECT_NEAR(Extend(*skin, hole, 3), 84, 1e-9);

  ZEOListPtrZEOEdge both = hole;
  both.Append(GetBorder(*skin, All));
  // A copy with a name, since the iterator found in it is still used in the table below.
  const ZEOListPtrZEOCell edges = skin->GetCells(1);
  const auto inner = std::ranges::find_if(
      edges, [&](const ZEOCell* edge) { return edge->GetBoundedTopObjects(skin, nullptr, nullptr, 0) == 2; });
  const char internal[] = "QDPolyInternalError", noBorder[] = "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243",
             crossing[] = "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242";
  const struct {
    const char* name;
    ZEOListPtrZEOEdge border;
    double length;
    const char* reason;
  } cases[] = {
      {"hole that closes", hole, 6, crossing},
      {"two borders", both, 1, noBorder},
      {"two sides", GetBorder(*skin, [](const ZEOMathPoint& p) { return p.GetX() == 0 || p.GetX() == 30; }), 1,
       noBorder},
      {"inner edge", {ZEOKVXCast<ZEOEdge>(*inner)}, 1, noBorder},
      {"no edge", {}, 1, internal},
      {"no length", hole, 0, internal},
      {"length below 0", hole, -1, internal},
      {"out of the model", GetBorder(*skin, [](const ZEOMathPoint& p) { return p.GetX() == 0; }), 1e7, internal}};
  const int nbObjects = factory->GetNbObjects();
  for (const auto& [name, border, length, reason] : cases) {
    EXPECT_EQ(Extend(*skin, border, length), 0) << name;
    // A failure must come with an error, which the next line reads.
    ASSERT_TRUE(error) << name;
    EXPECT_EQ(error->GetMsgId(), reason) << name;
    // A failed run must leave no objects behind.
    EXPECT_EQ(factory->GetNbObjects(), nbObjects) << name;
  }
  Extend(*skin, hole, 3);
  factory->Remove(result);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  // An unknown treatment makes even the input fail that succeeded before.
  const Forced unknown(STATIC_FoldEdgesTypeCUR, FoldEdgesType_UNK);
  EXPECT_EQ(Extend(*skin, hole, 3), 0);

  ZEOBody* cube = MakeBody(factory, MakeCube(1));
  // A cube has no border to extend, and in the next line it isn't a wire that could serve as one.
  // In both cases no operator is created.
  EXPECT_FALSE(ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), nullptr, cube, 1, hole));
  EXPECT_FALSE(ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), nullptr, skin, 1, cube));
}

// Beside the open tread of a step one wall goes up, and the others go down.
TEST_F(SkinExtrapolation, FailsAtTheFootOfAWall) {
  const Triangles step = MakePrism({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {2, 2, 0}, {2, 4, 0}, {0, 4, 0}}, 3);
  Triangles open;
  open.points = step.points;
  for (std::size_t t = 0; t < step.corners.size(); ++t) {
    const auto& [a, b, c] = step.corners[t];
    const auto isOnTread = [&](int corner) { return step.points[corner].GetY() == 2; };
    // The tread is the face at y = 2. Its triangles have all corners there, while those of the
    // other faces share at most two with it.
    if (!isOnTread(a) || !isOnTread(b) || !isOnTread(c)) open.AddTriangle(a, b, c, step.groups[t]);
  }
  ZEOBody* skin = MakeSkin(open);
  EXPECT_EQ(Extend(*skin, GetBorder(*skin, All), 1), 0);
  EXPECT_EQ(error->GetMsgId(), "QDPolyInFillRibbonBadPlanarTransition_ERR_9246");
}

TEST_F(SkinExtrapolation, RunsAgainWithOtherOptions) {
  ZEOBody* cone = MakeWall(5, 8, 3, 4);
  const std::unique_ptr<ZEOQDPolySkinExtrapolationTopOper> oper(
      ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), NewTopData(), cone, 1, GetBorder(*cone, High)));
  // The same operator runs twice. The length given at its creation is replaced before the first
  // run, and the mode changes from 2 to 1.
  for (const double length : {3, 2}) {
    oper->SetLength(length);
    EXPECT_EQ(oper->SetBorderMode(static_cast<int>(length) - 1), S_OK);
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    // The ring starts at the radius 8 and widens by length / root 2, as the wall leans by 45
    // degrees.
    EXPECT_NEAR(GetTriangles(*result).GetArea(), ZEOPI * length * (16 + length / std::sqrt(2.0)), 0.2);
  }
  EXPECT_TRUE(GetItems().empty());
}

// A caller may prepare an engine, and let the operator finish its work.
TEST_F(SkinExtrapolation, ExternalEngine) {
  ZEOBody* tube = MakeWall(5, 5, 4, 4);
  const ZEOListPtrZEOEdge border = GetBorder(*tube, High);
  // The operator has the length 1, the engine gets 3. The area below shows that the engine's own
  // input counts.
  const std::unique_ptr<ZEOQDPolySkinExtrapolationTopOper> oper(
      ZEOCreatePolySkinExtrapolationTopOper(factory.Get(), NewTopData(), tube, 1, border));
  for (const bool isPrepared : {true, false}) {
    SKXEngine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
    engine.ENG_SetShellBody(tube);
    engine.ENG_SetLength(3);
    engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(border);
    // An empty list is refused, and the run below shows that the border set before is still in
    // place.
    EXPECT_EQ(engine.ENG_Set_ENG_EdgeListINP_and_TypeSKXInput({}), E_FAIL);
    if (isPrepared) {
      // The operator must continue after this step if it has been done, and do it itself if not.
      ASSERT_TRUE(engine.PreEXTRAPOL());
    }
    oper->Set_External_SKXEngine(&engine);
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    EXPECT_NEAR(GetTriangles(*result).GetArea(), 94.21, 0.01);
  }
  EXPECT_EQ(oper->SetBorderMode(3), E_FAIL);
  // A refused mode leaves the old one unchanged.
  EXPECT_EQ(oper->GetBorderMode(), BorderModeType_UNK);
}

// What the displays of this thread have shown, by names without numbers: positions of points, and ends of arrows.
using Places = std::set<std::pair<double, double>>;
// Kept outside the Recorder because the adapters are created through the maker, out of the test's
// reach.
thread_local std::map<std::string, Places> SeenPlaces;
thread_local std::map<std::string, int> SeenObjects;

// Stores what is shown instead of drawing it.
class Recorder : public SKXVisuAdapterXXX {
 public:
  Recorder() : SKXVisuAdapterXXX({true, true, true, true, true, true, true, true, true, true, true, true}) {}
  void Create_Arrow_On_ArrowData(const SKXArrowData& arrow) override {
    // Stores the tip of the arrow, its start moved along its direction by its length.
    Add(arrow._Nam_ARD, arrow._Pnt_ARD + arrow._Len_ARD * arrow._Dir_ARD);
  }
  void Make_Annot(const ANNBODPNT_DataXXX& point) override { Add(point._Nam_ANNBODPNT, point._Pnt_ANNBODPNT); }
  void Visu_Object(ZEOIKVXObject&, const ZEOUnicodeString& name, const C3_t&) override { ++SeenObjects[name.CStr()]; }

 private:
  static void Add(const ZEOUnicodeString& name, const ZEOMathPoint& point) {
    const std::string text = name.CStr();
    const auto round = [](double value) { return std::round(value * 1e6) / 1e6; };
    // Cuts the name at its first digit, so that numbered items of one kind share an entry. A name
    // without digits is kept whole. The height is dropped, because the tiles lie in z = 0.
    SeenPlaces[text.substr(0, text.find_first_of("0123456789"))].emplace(round(point.GetX()), round(point.GetY()));
  }
};

// A host displays how two tiles are extended, each with one edge around three sides. This doesn't change the result:
// the whole factory is saved as the same bytes.
TEST_F(SkinExtrapolation, Display) {
  Triangles tiles;
  for (const double y : {0, 10}) {
    for (const double x : {0, 10, 20}) tiles.AddPoint({x, y, 0});
  }
  tiles.AddQuad(0, 1, 4, 3, 0);
  tiles.AddQuad(1, 2, 5, 4, 1);
  const Forced fold(ZEOQDPolyVariables::SKXfold, "2");
  const auto extend = [&] {
    // A new factory for each run makes the saved bytes comparable, since nothing from earlier runs
    // is in it.
    const Factory own;
    ZEOBody* skin = MakeBody(own, tiles, Kind::Skin);
    ZEOTopData data(nullptr, nullptr);
    const std::unique_ptr<ZEOQDPolySkinExtrapolationTopOper> oper(
        ZEOCreatePolySkinExtrapolationTopOper(own.Get(), &data, skin, 3, GetBorder(*skin, All)));
    EXPECT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("Display." + std::to_string(::getpid()));
    ZEOKVXDebug::Save(own.Get(), path.c_str(), 0, 0);
    std::ostringstream bytes;
    bytes << own->GetNbObjects() << std::ifstream(path, std::ios::binary).rdbuf();
    std::filesystem::remove(path);
    return bytes.str();
  };
  const std::string unseen = extend();
  // Two empty files would also be equal, so the size is checked first.
  EXPECT_GT(unseen.size(), 1000u);
  // The run without a display came first, since from here on adapters are made by this function.
  SKXVisuAdapterXXX::Set_SKXVisuAdapterMaker(
      []() -> std::unique_ptr<SKXVisuAdapterXXX> { return std::make_unique<Recorder>(); });
  // Compared in this form, a difference doesn't print the whole file.
  EXPECT_TRUE(extend() == unseen);
  // Takes the maker away again, so that later tests run without a Recorder.
  SKXVisuAdapterXXX::Set_SKXVisuAdapterMaker(nullptr);
  const Places corners = {{0, 0}, {20, 0}, {20, 10}, {0, 10}};
  // The four corners move by 3 in both directions, and the ends of the joint at x = 10 straight
  // out. The border has six vertices after the corners have been added.
  const Places moved = {{-3, -3}, {10, -3}, {23, -3}, {23, 13}, {10, 13}, {-3, 13}};
  EXPECT_EQ(SeenPlaces["FOLD_E"], corners);
  EXPECT_EQ(SeenPlaces["PerVA"], moved);
  EXPECT_EQ(SeenPlaces["BP_"], moved);
  EXPECT_EQ(SeenPlaces["TRend_"], moved);
  EXPECT_EQ(SeenPlaces["NoF"].size(), 2u);
  // The whole map is compared, so an object shown under another name, or twice, would be noticed.
  // The six edges match the six moved positions.
  const std::map<std::string, int> objects = {{"WireBodyWirIni", 1}, {"OffsetEdge", 6}, {"WireBodyOffEnd", 1}};
  EXPECT_EQ(SeenObjects, objects);
}

}  // namespace
