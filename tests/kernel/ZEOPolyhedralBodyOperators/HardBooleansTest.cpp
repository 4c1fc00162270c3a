// Booleans whose operands nearly coincide, and Booleans of their results.

#include <gtest/gtest.h>
#include <tbb/task_arena.h>

#include <cmath>
#include <map>

#include "Measures.h"
#include "Random.h"
#include "Reports.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance1To2.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyBVHTreeBuilder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "support/Bodies.h"

using support::MakeBox;
using support::MakePolyBody;
using support::Triangles;

namespace {

using Body = ZEORef<ZEOPolyBody>;
constexpr double Resolution = 0.001;

// Counts the pairs of faces at edges that hold no volume between them.
int CountWrongPairs(const ZEOPolyBody& body) {
  int count = 0;
  for (int i = 1; body.GetNbVolumes() > 0 && i <= body.GetNbEdges(); ++i)
    for (ZEOPolyCellOrbit* orbit = body.GetEdge(i)->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
      std::map<ZEOPolyVolume*, int> nbFaces;
      int nbUses = 0;
      for (ZEOPolyEdgeOrbitCurveIterator use(orbit); !use.End(); ++use, ++nbUses)
        if (use.GetFaceOrbit())
          for (ZEOPolyFaceVolumeIterator it(use.GetFaceOrbit()->GetCell()->CastToFace()); !it.End(); ++it)
            ++nbFaces[it.GetVolume()];
      const auto isCommon = [](const auto& entry) { return entry.second > 1; };
      count += nbUses == 2 && std::ranges::none_of(nbFaces, isCommon);
    }
  return count;
}

// Runs a Boolean, and checks that its result is ready and that each of its cells has a source.
Body Combine(const Body& one, const Body& two, int operation, bool keepsWalls) {
  ZEOPolyBodyOverlayOptions options;
  options.SetKeepDividing(2, keepsWalls);
  ZEOPolyBodyBoolean boolean(Resolution);
  boolean.SetOptions(options);
  boolean.AddOperand(one.Get());
  boolean.AddOperand(two.Get());
  Body result;
  Reports reports;
  EXPECT_GE(boolean.Run(operation, result.Out(), &reports), 0);
  if (!result) return result;
  EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 1, nullptr, nullptr), S_OK);
  for (const auto& [cell, sources] : reports.sources) EXPECT_FALSE(sources.empty());
  EXPECT_EQ(CountWrongPairs(*result), 0);
  return result;
}

// Returns union, intersection and removal, and checks that their volumes fit those of the operands.
std::array<Body, 3> CombineAll(const Body& one, const Body& two, bool keepsWalls = false) {
  const std::array results{Combine(one, two, 1, keepsWalls), Combine(one, two, 2, keepsWalls),
                           Combine(one, two, 3, keepsWalls)};
  const double error = Resolution * (GetArea(one) + GetArea(two)), common = GetVolume(results[1]);
  EXPECT_NEAR(GetVolume(results[0]) + common, GetVolume(one) + GetVolume(two), error);
  EXPECT_NEAR(GetVolume(results[2]) + common, GetVolume(one), error);
  return results;
}

// Boxes whose coordinates are off whole numbers by about the resolution leave layers, folds and needles, which the next
// box meets.
TEST(HardBooleans, GoOnWithTheirOwnResults) {
  Random random(5);
  for (int i = 0; i < GetNbCases(40, 2000) && !HasFailure(); ++i) {
    const double miss = Resolution * std::pow(10, random.Real(-0.3, 0.7)), angle = random.Real(0, 6);
    const ZEOMathVector axis = random.Direction();
    const auto makeBox = [&] {
      const ZEOMathPoint low(random.Int(2), random.Int(2), random.Int(2));
      Triangles box = MakeBox(low, low + ZEOMathVector(1 + random.Int(2), 1 + random.Int(2), 1 + random.Int(2)));
      box.Turn(random.Direction(), random.Int(2) * miss / 3).Move(ZEOMathTransformation(miss * random.Direction()));
      return MakePolyBody(box.Turn(axis, angle));
    };
    Body body = makeBox();
    for (int step = 0; step < 6 && body; ++step) {
      SCOPED_TRACE("chain " + std::to_string(i) + ", step " + std::to_string(step));
      body = CombineAll(body, makeBox(), i % 4 == 0)[step % 3 == 2 ? 2 : 0];
    }
  }
}

// Near its edges, the result of the removal has faces of single triangles that are smaller than the resolution.
// Rounding may reverse them.
TEST(HardBooleans, PutPartsTogetherAgain) {
  const Triangles cube = support::MakeTiledCube(4, 4, 4).Move(2, 2, 1);
  Triangles angle = support::MakePrism({{0, 0, 0}, {0, -1, 0}, {3, -1, 0}, {3, -3, 0}, {4, -3, 0}, {4, 0, 0}}, 4);
  angle.Turn(ZEOMathI, -std::acos(0.0)).Move(0.003895, -2.00039, 1.998631);
  const auto parts = CombineAll(MakePolyBody(cube), MakePolyBody(angle));
  const Triangles whole = support::GetTriangles(*Combine(parts[2], parts[1], 1, false));
  EXPECT_TRUE(whole.IsClosed());
  EXPECT_NEAR(whole.GetVolume(), 64, 0.01);
}

// A sound body may have skins that overlap by less than the resolution. Neither lies inside the other. The large one
// may bend by the overlap.
TEST(HardBooleans, TakeSkinsThatTouch) {
  Random random(1);
  for (int i = 0; i < 20; ++i) {
    const double overlap = i % 2 * 0.5 * Resolution, angle = random.Real(0, 6);
    const ZEOMathVector axis = random.Direction();
    Triangles stack = MakeBox({1, 1, -1}, {2, 2, overlap}).Append(MakeBox({-9, -9, 0}, {9, 9, 1}));
    const auto results = CombineAll(MakePolyBody(stack.Turn(axis, angle)),
                                    MakePolyBody(MakeBox({-20, -20, 0.5}, {20, 20, 20}).Turn(axis, angle)));
    EXPECT_NEAR(GetVolume(results[2]), 163, 0.1) << i;
  }
}

// Two boxes side by side are merged along their whole contact, although the other body is only near a part of it.
TEST(HardBooleans, LeaveNoPartOfAContact) {
  Random random(1);
  for (int i = 0; i < 20; ++i) {
    const ZEOMathVector axis = random.Direction();
    const double angle = i % 2 * random.Real(0, 6), start = 1 + random.Int(1), end = 4 + random.Int(3),
                 y = random.Int(7);
    const Body boxes = MakePolyBody(
                   MakeBox({0, 0, 0}, {3, 10, 10}).Append(MakeBox({3, 0, 0}, {9, 10, 10})).Turn(axis, angle)),
               hole = MakePolyBody(MakeBox({start, 1 + y, 2}, {end, 2 + y, 3}).Turn(axis, angle));
    const Body result = CombineAll(boxes, hole)[2];
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 560 + 2 + 4 * (end - start), 1e-3) << i;
  }
  // If the sides coincide only in part, edges beside the contact get new points. Files with few digits leave small gaps
  // there.
  for (int i = 0; i < 20; ++i) {
    const ZEOMathVector axis = random.Direction();
    const double angle = random.Real(0, 6), stepsPerUnit = i % 4 == 1 ? 1e5 : 2e3;
    const auto make = [&](Triangles mesh) {
      for (ZEOMathPoint& point : mesh.Turn(axis, angle).points) {
        for (int k = 0; k < 3 && i % 2 == 1; ++k)
          point.SetCoord(k, std::round(stepsPerUnit * point.GetCoord(k)) / stepsPerUnit);
      }
      return MakePolyBody(mesh);
    };
    const Body boxes = make(MakeBox({0, 4, 2}, {4, 5, 5}).Append(MakeBox({1, 3, 4}, {3, 4, 5}))),
               other = make(MakeBox({2, 3, 2}, {5, 4, 4}));
    const Body result = CombineAll(boxes, other)[2];
    ASSERT_TRUE(result);
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 44, 0.02) << i;
  }
  // They also make the end of a thin board lean a little.
  const Body board = MakePolyBody(support::MakePrism({{0, 0, 0}, {3, 0, 0}, {3, 80.0001, 0}, {0, 80, 0}}, 60)),
             cover = MakePolyBody(MakeBox({0, 80, 1}, {150, 83, 59}));
  EXPECT_NEAR(support::GetTriangles(*Combine(board, cover, 1, false)).GetArea(), 28740, 0.1);
  // Points on an edge are off the line, so that needles lie beside it.
  Triangles bar =
      support::MakePrism({{0, 0, 0}, {8, 0.00025, 0}, {9, -0.0005, 0}, {10, 0, 0}, {10, 2, 0}, {0, 2, 0}}, 2);
  const Body upper = MakePolyBody(bar.Turn({1, 2, 3}, 2)),
             lower = MakePolyBody(MakeBox({-1, 0, -2}, {10, 2, 0}).Turn({1, 2, 3}, 2));
  EXPECT_NEAR(support::GetTriangles(*Combine(upper, lower, 1, false)).GetArea(), 144, 0.1);
}

TEST(HardBooleans, RefusePlacesThatAreNoNumbers) {
  for (const double x : {std::nan(""), HUGE_VAL}) {
    Triangles damaged = support::MakeCube(2);
    damaged.points[0] = ZEOMathPoint(x, 0, 0);
    const Body one = MakePolyBody(damaged), two = MakePolyBody(support::MakeSphere(1.2, 6, 9));
    ZEOPolyBodyBoolean boolean(Resolution);
    boolean.AddOperand(one.Get());
    boolean.AddOperand(two.Get());
    Body result;
    EXPECT_EQ(boolean.Run(1, result.Out(), nullptr), E_FAIL);
  }
}

TEST(HardBooleans, LeaveNoFlakes) {
  const Triangles torus = support::MakeTorus(10, 3, 16, 10), cylinder = support::MakeCylinder(5, 10, 24);
  const struct {
    const Triangles& mesh;
    ZEOMathVector axis;
    double angle;
  } cases[] = {{torus, {0.3, 0.7, 1}, 1e-4},
               {torus, {0.3, 0.7, 1}, 2e-4},
               {torus, {0.3, 0.7, 1}, 4e-4},
               {cylinder, {2, 3, 1}, 2e-4}};  // the flake breaks off from a face
  for (const auto& [mesh, axis, angle] : cases) {
    const Body one = MakePolyBody(mesh), two = MakePolyBody(Triangles(mesh).Turn(axis, angle));
    const auto results = CombineAll(one, two);
    for (const Body& result : {results[0], results[1]}) {
      ASSERT_EQ(result->GetNbVolumes(), 1) << angle;
      for (ZEOPolyCellOrbit* skin = result->GetVolume(1)->GetFirstOrbit(); skin; skin = skin->GetNextOrbit())
        EXPECT_NE(skin->GetLocation(), 2) << "a void, at " << angle;
    }
    // Between the walls of both bodies, only layers that are thicker than the resolution are volumes.
    const Body walled = Combine(one, two, 1, true);
    EXPECT_LT(walled->GetNbVolumes(), 8) << angle;
    EXPECT_NEAR(GetVolume(walled), GetVolume(results[0]), Resolution * GetArea(one)) << angle;
  }
}

// The diagonal of the first wall of the arc passes the edge of the board within the resolution.
TEST(HardBooleans, LeaveNoSliverWhereAnArcBegins) {
  std::vector<ZEOMathPoint> outline = {{0, 20, 0}, {0, 0, 0}};
  for (int k = 0; k <= 12; ++k)
    outline.emplace_back(35 + 5 * std::sin(k * M_PI / 24), 5 - 5 * std::cos(k * M_PI / 24), 0);
  outline.emplace_back(40, 20, 0);
  const Body board = MakePolyBody(MakeBox({0, 0, 1}, {40, 20, 11}));
  for (const double height : {20, 60, 110}) {
    const Body rounded = Combine(board, MakePolyBody(support::MakePrism(outline, height)), 2, false);
    ASSERT_TRUE(rounded);
    EXPECT_EQ(rounded->GetNbFaces(), 18) << height;
  }
}

Body MakeRounded(Triangles mesh, const ZEOMathVector& axis, int degrees, double stepsPerUnit) {
  for (ZEOMathPoint& point : mesh.Turn(axis, degrees * M_PI / 180).points) {
    for (int k = 0; k < 3; ++k) point.SetCoord(k, std::round(stepsPerUnit * point.GetCoord(k)) / stepsPerUnit);
  }
  return MakePolyBody(mesh);
}

// The side is narrow. With rounded coordinates, its plane passes the far end of the board at some distance.
TEST(HardBooleans, LeaveNoFilmAtTheEndsOfAGroove) {
  for (int angle = 1; angle < 90; ++angle) {
    const auto make = [angle](const Triangles& mesh) { return MakeRounded(mesh, {0, 0, 1}, angle, 1e4); };
    const Body grooved =
        Combine(make(MakeBox({0, 0, 0}, {20, 300, 320})), make(MakeBox({15, 0, 300}, {785, 300, 320})), 3, false);
    ASSERT_TRUE(grooved);
    EXPECT_NEAR(support::GetTriangles(*grooved).GetArea(), 216600, 1) << angle;
  }
}

int CountFolds(const Body& body) {
  ZEOPolyMeetingFinder finder{ZEOTolerance()};
  finder.SetWithContacts(1);
  finder.Run(*body);
  return std::ranges::count(finder.GetMeetings(), ZEOPolyMeeting::Overlap, &ZEOPolyMeeting::kind);
}

// A round boss touches a wall along a line. On the wall, triangles are narrow there, since the rib has left points on
// it: their planes don't tell exactly how far the sides of the boss lead away.
TEST(HardBooleans, LeaveNoFoldsWhereABossTouchesAWall) {
  for (int angle = 1; angle < 20; ++angle) {
    const auto make = [angle](const Triangles& mesh) { return MakeRounded(mesh, {1, 2, 3}, angle, 2e3); };
    Body tray = Combine(make(MakeBox({0, 0, 0}, {80, 110, 25})), make(MakeBox({2, 2, 2}, {78, 108, 25})), 3, false);
    tray = Combine(tray, make(MakeBox({2, 36, 2}, {78, 38, 22})), 1, false);
    tray = Combine(tray, make(support::MakeCylinder(3, 23, 32).Move(5, 5, 2)), 1, false);
    EXPECT_EQ(CountFolds(tray), 0) << angle;
  }
}

// Where the shelves end at the sides and at the back, triangles are narrow, too.
TEST(HardBooleans, LeaveNoFoldsWhereShelvesMeetACabinet) {
  for (int angle = 1; angle < 20; ++angle) {
    const auto make = [angle](const Triangles& mesh) { return MakeRounded(mesh, {0, 0, 1}, angle, 2e3); };
    Body cabinet = make(MakeBox({0, 10, 0}, {34, 11, 46}));
    for (const Triangles& board : {MakeBox({33, 0, 0}, {34, 10, 46}), MakeBox({0, 0, 0}, {1, 10, 46}),
                                   MakeBox({1, 0, 8}, {33, 10, 9}), MakeBox({1, 0, 17}, {33, 10, 18})}) {
      cabinet = Combine(cabinet, make(board), 1, false);
    }
    EXPECT_EQ(CountFolds(cabinet), 0) << angle;
  }
}

double GetLongestWay(const Triangles& from, const Triangles& to) {
  const auto makeTree = [](const Triangles& mesh) {
    ZEORef<ZEOBVHTree> tree;
    ZEOPolyBodyBVHTreeBuilder(1, 2, 100, 0.0)
        .Run(MakePolyBody(mesh, support::Kind::Skin).Get(), nullptr, 0, tree.Out(), 0);
    return tree;
  };
  const auto one = makeTree(from), two = makeTree(to);
  ZEOPolyBVHMaximalDistance1To2 distance((ZEOTolerance()));
  distance.SetOperands(one.Get(), two.Get());
  double square = HUGE_VAL;
  ZEOMathPoint on1, on2;
  int kind = 0;
  EXPECT_EQ(distance.Run(), S_OK);
  EXPECT_EQ(distance.GetResult(square, on1, on2, kind), S_OK);
  return std::sqrt(square);
}

// The cylinder's top is a fan of triangles. A wall near the tip of the fan crosses all its bars almost at the same
// point.
TEST(HardBooleans, LeaveCornersInTheirPlaces) {
  for (const double offset : {0.01, 0.02, 0.05}) {
    const Triangles cylinder = support::MakeCylinder(10, 5, 200);
    const Triangles box = MakeBox({-40, -40, 0}, {0, 40, 5}).Turn({0, 0, 1}, 1).Move(10 - offset, 0, 0);
    const Body common = Combine(MakePolyBody(cylinder), MakePolyBody(box), 2, false);
    ASSERT_TRUE(common);
    EXPECT_LT(GetLongestWay(support::GetTriangles(*common), Triangles(cylinder).Append(box)), 2 * Resolution);
  }
  // Two corners of this hole lie less than the resolution beside diagonals of the flat top.
  const Triangles sleeve = support::MakeCylinder(12, 10, 32), hole = support::MakeCylinder(10, 10, 12);
  const Body rest =
      Combine(MakePolyBody(sleeve), MakePolyBody(support::MakeCylinder(10, 20, 12).Move(0, 0, -5)), 3, false);
  EXPECT_NEAR(GetVolume(rest), sleeve.GetVolume() - hole.GetVolume(), 1e-6);
}

// Each groove puts points on the plate's edges. Fans from them would be cut by all other grooves.
TEST(HardBooleans, CutManyGroovesIntoFewPieces) {
  constexpr int count = 100;
  Triangles tools;
  for (int i = 0; i < count; ++i) tools.Append(MakeBox({1 + 0.1 * i, 0, 0}, {1.05 + 0.1 * i, 100, 3}));
  const Body plate = MakePolyBody(MakeBox({0, 0, -1}, {12, 100, 1})), tool = MakePolyBody(tools);
  ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
  arrangement.AddOperand(*plate);
  arrangement.AddOperand(*tool);
  ASSERT_EQ(arrangement.Arrange(), S_OK);
  EXPECT_LT(arrangement.GetNbVertices(), 150 * count);

  const Body grooved = Combine(plate, tool, 3, false);
  ASSERT_TRUE(grooved);
  EXPECT_NEAR(GetVolume(grooved), 2400 - 5 * count, 0.1);
  EXPECT_EQ(grooved->GetNbFaces(), 6 + 4 * count);
}

// The diagonals of the squares pass through only one edge of the beam. The rule that avoids needles there must not
// create them on the next sides.
TEST(HardBooleans, CutABeamIntoSlicesOfFewPieces) {
  constexpr int count = 200;
  Triangles squares;
  for (int i = 1; i <= count; ++i)
    squares.Append(support::MakeSquare(8).Move(-4, -4, 0).Turn({0, 1, 0}, M_PI / 2).Move(i, 1, 1));
  const Body beam = MakePolyBody(MakeBox({0, 0, 0}, {count + 1, 3, 2})),
             cutter = MakePolyBody(squares, support::Kind::Skin);
  ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
  arrangement.AddOperand(*beam);
  arrangement.AddOperand(*cutter);
  ASSERT_EQ(arrangement.Arrange(), S_OK);
  EXPECT_LT(arrangement.GetNbVertices(), 40 * count);
}

// Fins stand on a floor around a common line, and end at different heights there. A plate cuts all of them at one point
// of this line.
TEST(HardBooleans, CutFinsOfManyHeightsOnce) {
  constexpr int count = 300;
  Triangles fins;
  fins.AddPoint({0, 0, -1});
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * M_PI * i / count, x = 10 * std::cos(angle), y = 10 * std::sin(angle);
    const double top = 1 + 0.5 * std::fabs(std::cos(3.0 * i));
    for (const ZEOMathPoint& point : {ZEOMathPoint(x, y, -1), {x, y, top}, {0, 0, top}}) fins.AddPoint(point);
  }
  for (int i = 0; i < count; ++i) {
    const int corner = 3 * i + 1;
    fins.AddTriangle(0, corner, 3 * ((i + 1) % count) + 1, count);
    fins.AddQuad(0, corner, corner + 1, corner + 2, i);
  }
  Triangles plate = support::MakeSquare(60).Move(-31, -25, 0.1);
  const Body one = MakePolyBody(fins.Turn({1, 2, 3}, 0.7), support::Kind::Skin),
             two = MakePolyBody(plate.Turn({1, 2, 3}, 0.7), support::Kind::Skin);
  ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
  arrangement.AddOperand(*one);
  arrangement.AddOperand(*two);
  ASSERT_EQ(arrangement.MakeRegions(), S_OK);
  EXPECT_EQ(arrangement.GetNbPatches(), 3 * count + 1);  // floor, lower and upper fins, and the plate
}

// Each needle of the one cap would cross most needles of the other.
TEST(HardBooleans, CutFansThatLieOnEachOtherIntoFewPieces) {
  constexpr int count = 400;
  const Triangles cylinder = support::MakeCylinder(10, 20, count);
  const Triangles others[] = {Triangles(cylinder).Move(5, 3, -20),
                              support::MakeCylinder(5, 20, count).Move(0, 0, -20)};  // far from most of the cap's rim
  for (const Triangles& other : others) {
    const Body one = MakePolyBody(cylinder), two = MakePolyBody(other);
    ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
    arrangement.AddOperand(*one);
    arrangement.AddOperand(*two);
    ASSERT_EQ(arrangement.MakeRegions(), S_OK);
    EXPECT_LT(arrangement.GetNbVertices(), 10 * count);
    EXPECT_EQ(CombineAll(one, two)[0]->GetNbFaces(), &other == others ? 6 : 5);
  }
}

// Points on a straight edge make needles without any height. Cutting them by each other would take forever.
TEST(HardBooleans, TakeNeedlesOnOneLine) {
  constexpr int count = 300;
  std::vector<ZEOMathPoint> outline;
  for (int i = 0; i <= count; ++i) outline.emplace_back(10.0 * i / count, 0, 0);
  outline.emplace_back(10, 2, 0);
  outline.emplace_back(0, 2, 0);
  const Triangles prism = support::MakePrism(outline, 2);
  const Body bar = MakePolyBody(prism), box = MakePolyBody(MakeBox({-1, 0, -2}, {10, 2, 0})),
             same = MakePolyBody(Triangles(prism).Move(0, 0, -2));
  EXPECT_NEAR(support::GetTriangles(*Combine(bar, box, 1, false)).GetArea(), 144, 1e-3);
  EXPECT_NEAR(support::GetTriangles(*Combine(bar, same, 1, false)).GetArea(), 136, 1e-3);
}

// Where the outline is hollow by two resolutions, triangles of the caps are folded onto each other. Two of them form no
// convex quadrangle. Cutting them as one would never end.
TEST(HardBooleans, CutSmallFolds) {
  const std::vector<ZEOMathPoint> outline = {{0, 0, 0}, {10, 2.002, 0}, {9.7, 2.002, 0}, {9.7, 2, 0},
                                             {9, 2, 0}, {9, 1.998, 0},  {0, 2, 0}};
  const Triangles prism = support::MakePrism(outline, 2);
  EXPECT_TRUE(Combine(MakePolyBody(prism), MakePolyBody(Triangles(prism).Move(0, 0.002, 0.002)), 1, false));
}

// The first needles of both caps are nearer to each other than the tolerance, and start at the same corner.
TEST(HardBooleans, CutFinelyDividedCapsThatLieOnEachOtherIntoFewPieces) {
  constexpr int count = 1200;
  const Body fine = MakePolyBody(support::MakeCylinder(0.9, 2, count)),
             coarse = MakePolyBody(support::MakeCylinder(0.9, 2, count / 2 + 1));
  ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
  arrangement.AddOperand(*fine);
  arrangement.AddOperand(*coarse);
  ASSERT_EQ(arrangement.Arrange(), S_OK);
  EXPECT_LT(arrangement.GetNbVertices(), 20 * count);
}

// The long side of the gable is divided where the posts begin and end. The other two get spare vertices.
TEST(HardBooleans, SetGableOnManyPosts) {
  Triangles posts;
  for (int i = 0; i < 20; ++i) posts.Append(MakeBox({2.0 * i, -1, 0}, {2.0 * i + 1, 0, 4}));
  const auto gable = MakePolyBody(support::MakePrism({{0, 0, 0}, {40, 0, 0}, {28, 4, 0}}, 4));
  const Body result = Combine(gable, MakePolyBody(posts), 1, false);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetVolume(result), 400, 1e-6);
}

// Thin faces start at one corner. Their edges cross nearly all edges of a copy beside them.
TEST(HardBooleans, BundlesOfEdgesShareThePlacesWhereTheyPass) {
  constexpr int count = 100;
  std::vector<ZEOMathPoint> outline{{0, 0, 0}};
  for (int i = count; i > 0; --i) outline.emplace_back(10 * i, 1, 0);
  Triangles wedge = support::MakePrism(outline, 5);
  for (std::size_t i = 0; i < wedge.groups.size(); ++i) wedge.groups[i] = static_cast<int>(i);
  const Body one = MakePolyBody(wedge), two = MakePolyBody(Triangles(wedge).Move(0, 10 * Resolution, 0));
  ZEOPolyArrangement arrangement((ZEOPolyBodyOverlayOptions()));
  arrangement.AddOperand(*one);
  arrangement.AddOperand(*two);
  ASSERT_EQ(arrangement.Arrange(), S_OK);
  EXPECT_LT(arrangement.GetNbVertices(), 60 * count);
  CombineAll(one, two);
}

// Tilted needles are paired in a different way from upright ones. The second tool is nearer to the pipe than the
// tolerance.
TEST(HardBooleans, CutTiltedNeedlesLikeUprightOnes) {
  const Triangles pipe = support::MakeCylinder(10, 100, 300).Move(0, 0, -50);
  const Triangles others[] = {support::MakeCylinder(8, 100, 300).Move(0.3, 0.1, -50).Turn({1, 0, 0}, M_PI / 2),
                              Triangles(pipe).Move(0.3 * Resolution, 0, 40)};
  for (const Triangles& other : others) {
    const auto unite = [&](double tilt) {
      return Combine(MakePolyBody(Triangles(pipe).Turn({1, 2, 3}, tilt)),
                     MakePolyBody(Triangles(other).Turn({1, 2, 3}, tilt)), 1, false);
    };
    const Body upright = unite(0), tilted = unite(0.7);
    ASSERT_TRUE(upright && tilted);
    EXPECT_NEAR(GetVolume(tilted), GetVolume(upright), 0.1);
    EXPECT_EQ(tilted->GetNbFaces(), upright->GetNbFaces());
  }
}

TEST(HardBooleans, GiveTheSameOnAnyNumberOfThreads) {
  const Triangles torus = support::MakeTorus(10, 3, 120, 70);
  const Body one = MakePolyBody(torus), two = MakePolyBody(Triangles(torus).Turn(ZEOMathVector(0.1, 0.1, 1), 3e-4));
  const auto unite = [&](int nbThreads) {
    return tbb::task_arena(nbThreads).execute([&] { return support::GetTriangles(*Combine(one, two, 1, false)); });
  };
  const Triangles alone = unite(1), together = unite(tbb::task_arena::automatic);
  EXPECT_TRUE(alone.points == together.points && alone.corners == together.corners && alone.groups == together.groups);
}

}  // namespace
