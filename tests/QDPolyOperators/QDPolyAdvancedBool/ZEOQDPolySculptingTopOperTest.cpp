/*
 * Cuts pockets into bodies and builds pads on them with a tool, and compares volumes, areas and
 * journals with values worked out by hand. A tool is a floor to sew in, with walls that connect it
 * to the surface, upwards for a cut and downwards for a fill. Create starts the list of inputs
 * anew with the body in first place, so tools are made after it. RunAndCheck then runs the
 * operator and has Check look for the origin of the faces among those inputs. Tests of open
 * surfaces call Run and Check themselves.
 */
#include "public/ZEOQDPolySculptingTopOper.h"

#include <cmath>
#include <map>
#include <numbers>
#include <random>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/ExactBodies.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"
#include "support/Row.h"
#include "support/Tool.h"

namespace {

using namespace support;

// Its volume is 1000 and its top lies at z = 10, on which the heights of the tools below are
// based.
const Triangles block = MakeBox({0, 0, 0}, {10, 10, 10});

// Makes a body of square columns of width 1, with the given heights.
template <int Size>
Triangles MakeColumns(const int (&heights)[Size][Size], bool hasBottom = true) {
  Triangles mesh;
  std::map<std::array<int, 3>, int> numbers;
  const auto point = [&](int x, int y, int z) {
    // Each grid point gets one number, the size of the list just before it is added. Neighbouring
    // quads thereby share their points, and the mesh has no gaps between columns.
    const auto [found, isNew] = numbers.try_emplace({x, y, z}, static_cast<int>(mesh.points.size()));
    if (isNew) mesh.AddPoint(ZEOMathPoint(x, y, z));
    return found->second;
  };
  // Outside the grid the height is 0, so the outer walls reach down to the ground.
  const auto getHeight = [&](int x, int y) { return x < 0 || y < 0 || x == Size || y == Size ? 0 : heights[x][y]; };
  for (int x = 0; x < Size; ++x) {
    for (int y = 0; y < Size; ++y) {
      const int top = heights[x][y];
      if (hasBottom) mesh.AddQuad(point(x, y, 0), point(x, y + 1, 0), point(x + 1, y + 1, 0), point(x + 1, y, 0), 0);
      // The last argument keeps quads of one plane together: 0 for the bottom, the height for
      // tops, and numbers from 10 on for walls. Heights therefore have to stay between 1 and 9.
      mesh.AddQuad(point(x, y, top), point(x + 1, y, top), point(x + 1, y + 1, top), point(x, y + 1, top), top);
      const int corners[][2] = {{x, y}, {x + 1, y}, {x + 1, y + 1}, {x, y + 1}},
                beside[][2] = {{x, y - 1}, {x + 1, y}, {x, y + 1}, {x - 1, y}};
      // Side k runs from corner k to the next one and faces the column `beside[k]`.
      for (int side = 0; side < 4; ++side) {
        const auto& [ax, ay] = corners[side];
        const auto& [bx, by] = corners[(side + 1) % 4];
        // Walls that face the same way in the same plane get the same number. For side 1 of a
        // column at x = 2 it is 10 + 10 + 2 = 22. With more than ten columns in a row, the numbers
        // of different sides would overlap.
        const int group = 10 + 10 * side + (side % 2 == 0 ? y : x);
        // Just the higher of two columns makes the wall between them. A column of 4 beside one of
        // 2 gets quads at z = 2 and z = 3, and the lower one gets none there. Walls one unit high
        // meet those of other columns at common points.
        for (int z = getHeight(beside[side][0], beside[side][1]); z < top; ++z) {
          mesh.AddQuad(point(ax, ay, z), point(bx, by, z), point(bx, by, z + 1), point(ax, ay, z + 1), group);
        }
      }
    }
  }
  return mesh;
}

class Sculpting : public OperatorTest {
 protected:
  ZEOQDPolySculptingTopOper* Create(const Triangles& body, Kind kind = Kind::Solid) {
    // The old list is dropped here, so whatever a test made with MakeInput before this call is no
    // longer known to Check.
    inputs = {MakeBody(factory, body, kind)};
    return ZEOCreatePolySculptingTopOper(factory.Get(), NewTopData(), inputs[1]);
  }
  ZEOBody* MakeInput(const Triangles& mesh, Kind kind = Kind::Skin) {
    inputs.Append(MakeBody(factory, mesh, kind));
    return inputs.Last();
  }
  void AddTool(ZEOPolyhedralSculptingOper& oper, const Tool& tool, bool cuts = true, bool fills = true) {
    // The top of the block lies between the two ends, 7 and 13. A missing wall means that the tool
    // can't cut, or can't fill. The order of the inputs is floor, upper walls, lower walls, and
    // SplitsWithoutSewing relies on it.
    ZEOBody *floor = MakeInput(tool.MakeFloor()), *up = cuts ? MakeInput(tool.MakeWalls(13)) : nullptr;
    oper.AddBodyToSew(*floor, 1, up, fills ? MakeInput(tool.MakeWalls(7)) : nullptr);
  }

  // Runs the operator with all volumes requested. Checks the volumes, and that the journals explain them.
  void RunAndCheck(ZEOPolyhedralSculptingOper* oper, double volume, double cutVolume, double fillVolume,
                   bool ignoresUnconnected = false) {
    const ZEORef<ZEOKVXJournalList> journals[] = {ZEORef(new ZEOKVXJournalList(nullptr)),
                                                  ZEORef(new ZEOKVXJournalList(nullptr))};
    // This has to be counted after the inputs are made and before the run. At the end the three
    // results are removed, and an equal number shows that nothing else was left in the factory.
    const int nbObjects = factory->GetNbObjects();
    oper->RequestCutBody(journals[0].Get(), ignoresUnconnected);
    oper->RequestFillBody(journals[1].Get(), ignoresUnconnected);
    ZEOBody *cut = nullptr, *fill = nullptr;
    // The bodies cut out and filled in are fetched in the callback, while the operator can still
    // be asked.
    ZEOBody* result = Run(oper, [&] {
      cut = oper->GetCutBody();
      fill = oper->GetFillBody();
    });
    ASSERT_TRUE(result) << (error ? error->GetNLSMessage().CStr() : "");
    EXPECT_NEAR(GetTriangles(*result).GetVolume(), volume, 1e-3);
    // A missing body counts as volume 0, so a cut that takes away nothing may come without one.
    EXPECT_NEAR(cut ? GetTriangles(*cut).GetVolume() : 0, cutVolume, 1e-3);
    EXPECT_NEAR(fill ? GetTriangles(*fill).GetVolume() : 0, fillVolume, 1e-3);
    for (const ZEOBody* body : {result, cut, fill}) EXPECT_TRUE(!body || GetTriangles(*body).IsClosed());
    // The journals are checked before the bodies are removed, because Check walks through their
    // faces.
    Check(result, journal.Get(), "result");
    Check(cut, journals[0].Get(), "cut");
    Check(fill, journals[1].Get(), "fill");
    for (ZEOBody* body : {result, cut, fill}) factory->Remove(body);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  }
  // Checks that the journal explains the body, and what became of the parts of all inputs, or of `changed` alone.
  void Check(ZEOBody* body, ZEOKVXJournalList* told, const char* name, const ZEOBody* changed = nullptr) {
    if (!body) return;
    ZEOUnicodeString text;
    ZEOKVXOutput report(text);
    ZEOTopCheckJournal check(body, ZEOTopData(nullptr, told), report);
    for (ZEOBody* input : inputs) check.AddInput(input, !changed || input == changed ? 33 : 32);
    // The check throws if the journal doesn't explain the body. That is turned into an ordinary
    // failure with the text of the report, so the remaining bodies are still checked.
    try {
      check.Run();
    } catch (ZEOError* thrown) {
      ZEOError::Flush(thrown);
      ADD_FAILURE() << name << ": " << text.CStr();
    }
    // A face without a source has to be reported as new.
    for (ZEOCell* face : body->GetCells(2)) {
      ZEOListPtrZEOGeometry sources;
      EXPECT_TRUE(told->FindFirsts(face, sources, ZEOKVXJournal::OrItself) == S_OK || told->TrackObjectCreation(face))
          << name;
    }
    // No image of a face is an intermediate one.
    for (const ZEOBody* input : inputs) {
      // For a surface or a wire the list is empty and nothing is tested here. For a volume, the
      // last images of an input face have to be in the body itself.
      for (const ZEOCell* face : body->GetDimension() == 3 ? input->GetCells(2) : ZEOListPtrZEOCell()) {
        for (ZEOGeometry* image : told->GetLasts(*face))
          EXPECT_TRUE(body->IsHolding(static_cast<ZEOCell&>(*image))) << name;
      }
    }
  }

  // The body comes first, as number 1, and the parts of the tools follow in the order in which
  // they were made.
  ZEOListPtrZEOBody inputs;
};

// The tools cover 6 * 6 in the middle of the top, apart from the one whose walls lie in the sides
// of the body. The expected volumes follow from that area and the height.
TEST_F(Sculpting, GivesABodyTheShapeOfATool) {
  const struct {
    const char* name;
    Triangles body;
    Tool tool;
    // A pocket 1 deep takes away 36. A floor that rises from 9.1 to 10.9 passes the surface
    // halfway, so cut and fill are wedges of 3 * 0.9 / 2 * 6 = 8.1. Around a void with a lump, the
    // cut of 36 * 2.5 = 90 loses 6 for the void and gains 0.5 for the lump. Where the floor at 9
    // opens a void that reaches down to 7, the part below it is filled with 2 * 2 * 2 = 8.
    double cut, fill;
    bool cuts = true, fills = true;  // whether the tool has walls for it
  } cases[] = {
      {"pocket", block, Tool::Make(9, 9), 36, 0},
      {"pad", block, Tool::Make(11, 11), 0, 36},
      {"both", block, Tool::Make(9.1, 10.9), 8.1, 8.1},
      {"nothing", block, Tool::Make(10, 10), 0, 0},
      {"pocket alone", block, Tool::Make(9, 9), 36, 0, true, false},
      {"pad alone", block, Tool::Make(11, 11), 0, 36, false, true},
      {"pocket of both", block, Tool::Make(9.1, 10.9), 8.1, 0, true, false},
      {"walls in the sides of the body", block, {{{0, 1, 9}, {6, 1, 9}, {6, 9, 9}, {0, 9, 9}}}, 48, 0},
      {"pocket around a void that holds a lump",
       Triangles(block)
           .Append(MakeBox({4, 4, 8}, {6, 6, 9.5}).Invert())
           .Append(MakeBox({4.5, 4.5, 8.5}, {5.5, 5.5, 9})),
       Tool::Make(7.5, 7.5), 84.5, 0},
      {"pocket that opens a void in which a lump floats",
       Triangles(block)
           .Append(MakeBox({4, 4, 7}, {6, 6, 9.8}).Invert())
           .Append(MakeBox({4.5, 4.5, 9.2}, {5.5, 5.5, 9.6})),
       Tool::Make(9, 9), 33.2, 8},
      {"pad around a hollow lump",
       Triangles(block)
           .Append(MakeBox({4, 4, 10.5}, {6, 6, 11.5}))
           .Append(MakeBox({4.5, 4.5, 10.8}, {5.5, 5.5, 11.3}).Invert()),
       Tool::Make(12, 12), 0, 68.5},
      {"two bodies", MakeBox({0, 0, 0}, {4, 10, 10}).Append(MakeBox({6, 0, 0}, {10, 10, 10})), Tool::Make(9, 9), 24, 0,
       true, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body);
    ASSERT_TRUE(oper);
    AddTool(*oper, test.tool, test.cuts, test.fills);
    RunAndCheck(oper, test.body.GetVolume() - test.cut + test.fill, test.cut, test.fill);
  }
}

// In a wavy top, the seams of the new skin and of the old one never coincide exactly.
TEST_F(Sculpting, LeavesNothingButASolid) {
  Triangles hill = MakeTiledCube(10, 4, 0).Move(5, 5, 5);
  for (ZEOMathPoint& at : hill.points) {
    // Just the points of the top are moved, to heights between 9.5 and 10.5. The floor of the
    // drill at 8.5 stays below them, so it needs no walls for filling.
    if (at.GetZ() > 9.9) at.SetCoord(2, 10 + 0.5 * std::sin(0.4 * at.GetX()) * std::cos(0.8 * at.GetY()));
  }
  std::vector<ZEOMathPoint> outline;
  for (int k = 0; k < 13; ++k) {
    const double angle = 2.9 + 2 * std::numbers::pi * k / 13;
    outline.emplace_back(4.9 + 2.7 * std::cos(angle), 5.4 + 2.7 * std::sin(angle), 0);
  }
  const Triangles drill = MakePrism(outline, 4.5).Move(0, 0, 8.5);
  Triangles floor, walls;
  // Both parts take over the whole list of points, so the corner numbers of the drill remain valid
  // in them.
  floor.points = walls.points = drill.points;
  for (const auto& [a, b, c] : drill.corners) {
    // The sum of the three heights tells the parts apart. The lower cap has 3 * 8.5 = 25.5 and
    // becomes the floor, the upper cap has 39 and is left out, and triangles that join both ends
    // lie in between and become walls.
    const double height = drill.points[a].GetZ() + drill.points[b].GetZ() + drill.points[c].GetZ();
    if (height < 3 * 12.9) (height < 3 * 8.6 ? floor : walls).AddTriangle(a, b, c, 1);
  }
  auto* oper = Create(hill);
  oper->AddBodyToSew(*MakeInput(floor), 1, MakeInput(walls), nullptr);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_TRUE(result->IsHomogeneous(3));
}

// A body of 5 x 5 columns of different heights. The walls of the tool often coincide with theirs.
TEST_F(Sculpting, FitsIntoSteps) {
  constexpr int Size = 5, NbCases = 25;
  std::mt19937 random(1);
  // The remainder is used instead of a distribution, whose results may differ between libraries.
  // With the fixed seed, a failing case has the same number everywhere.
  const auto choose = [&](int from, int to) { return from + static_cast<int>(random() % (to - from + 1)); };
  for (int i = 0; i < NbCases && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    int heights[Size][Size];
    for (auto& row : heights) {
      for (int& height : row) height = choose(2, 4);
    }
    // The end is chosen from at least one column further, so the tool is never empty. Its floor
    // may lie below the lowest column of 2 or above the highest of 4.
    const int x = choose(0, Size - 1), endX = choose(x + 1, Size), y = choose(0, Size - 1), endY = choose(y + 1, Size),
              floor = choose(1, 5);
    double volume = 0, cut = 0, fill = 0;
    for (int column = 0; column < Size * Size; ++column) {
      const int cx = column / Size, cy = column % Size, height = heights[cx][cy];
      const bool isBelowTool = cx >= x && cx < endX && cy >= y && cy < endY;
      volume += height;
      // Over a floor of 2, a column of 4 loses 2. Under a floor of 5, a column of 2 gains 3. Equal
      // heights add nothing to either sum.
      if (isBelowTool) (height > floor ? cut : fill) += std::abs(height - floor);
    }
    const auto corner = [&](int cornerX, int cornerY) { return ZEOMathPoint(cornerX, cornerY, floor); };
    const Tool tool{{corner(x, y), corner(endX, y), corner(endX, endY), corner(x, endY)}};
    auto* oper = Create(MakeColumns(heights));
    ASSERT_TRUE(oper);
    // The upper walls end above the highest column, and the lower ones below the lowest floor of 1
    // but above the bottom of the body.
    oper->AddBodyToSew(*MakeInput(tool.MakeFloor()), 1, MakeInput(tool.MakeWalls(6)), MakeInput(tool.MakeWalls(0.5)));
    RunAndCheck(oper, volume - cut + fill, cut, fill);
  }
}

// The tool only touches a higher column of the sheet, so nothing is cut out.
TEST_F(Sculpting, BuildsAPadBesideAStepOfASheet) {
  const int heights[5][5] = {{2, 2, 2, 2, 2}, {2, 2, 2, 2, 2}, {2, 2, 4, 2, 2}, {2, 2, 2, 2, 2}, {2, 2, 2, 2, 2}};
  auto* oper = Create(MakeColumns(heights, false).Invert(), Kind::Skin);
  ASSERT_TRUE(oper);
  const Tool tool{{{3, 2, 3}, {4, 2, 3}, {4, 3, 3}, {3, 3, 3}}};
  oper->AddBodyToSew(*MakeInput(tool.MakeFloor()), 1, MakeInput(tool.MakeWalls(6)), MakeInput(tool.MakeWalls(0.5)));
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The sheet has 25 in its tops, 40 in its outer walls and 8 around the high column. The pad adds
  // three sides of 1 and hides 1 of the step, so 73 + 3 - 1 = 75.
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 75, 1e-6);
}

// Walls and floor of the tool are up to a few tolerances away from those of steps in the body. The void below stays.
// The result is the same with options that have no effect here, and with walls that end elsewhere.
TEST_F(Sculpting, EndsCloseToAStep) {
  // The expected values hold for the shifted tools. The first pad is 0.003 too far to the right,
  // where it stands on the higher step, so it comes to 3.9999. The last floor is 0.0006 below the
  // surface, and so thin a layer isn't cut out at all.
  const struct {
    const char* name;
    int heights[5][5];
    double corner[3], size[2];
    double cut, fill;
  } cases[] = {
      {"pad that ends behind the wall",
       {{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 4, 4, 4, 3}},
       {3.00336, 1.999975, 5.003325},
       {1, 2},
       0,
       4},
      {"pad that ends before the wall",
       {{3, 3, 3, 3, 3}, {2, 2, 2, 2, 2}, {2, 2, 2, 2, 2}, {2, 2, 2, 2, 2}, {2, 2, 2, 2, 2}},
       {1.000196, 0.998252, 2.998292},
       {2, 2},
       0,
       3.994},
      {"pocket that touches itself at the wall",
       {{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {4, 3, 3, 3, 3}, {4, 4, 4, 4, 3}, {3, 3, 3, 3, 3}},
       {2.999824, 1.998562, 1.998662},
       {1, 1},
       2.0013,
       0},
      {"floor just below the surface",
       {{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}},
       {0.998596, 0.999994, 2.999382},
       {1, 3},
       0,
       0},
  };
  for (const auto& test : cases) {
    for (const bool hasOptions : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << (hasOptions ? ", with options" : ""));
      const auto& [x, y, floor] = test.corner;
      const double endX = x + test.size[0], endY = y + test.size[1];
      const Tool tool{{{x, y, floor}, {endX, y, floor}, {endX, endY, floor}, {x, endY, floor}}};
      // The small box has its top at 1.2, below the lowest of the four floors, so it has to
      // survive unchanged.
      auto* oper = Create(MakeColumns(test.heights).Append(MakeBox({x + 0.3, y + 0.3, 0.8}, {x + 0.6, y + 0.6, 1.2})));
      ASSERT_TRUE(oper);
      Triangles up = tool.MakeWalls(6);
      if (hasOptions) up.points.back() = up.points.back() + 0.5 * ZEOMathK;  // their end isn't planar
      oper->AddBodyToSew(*MakeInput(tool.MakeFloor()), 1, MakeInput(up), MakeInput(tool.MakeWalls(0.5)));
      if (hasOptions) {
        oper->SetCuttingSpecification(1);
        oper->SetFillingSpecification(1);
        oper->EnableFootprintMinimization(ZEOMathK, {0}, {0}, nullptr);
        // The columns end at 5 in x and y, so this stopper is far from body and tool.
        oper->AddStopperBody(MakeInput(MakeBox({7, 7, 7}, {8, 8, 8}), Kind::Solid), 0);
      }
      // The volume is taken from the body and not from the mesh, because the inner box is appended
      // without turning it inside out.
      const double volume = GetTriangles(*inputs[1]).GetVolume();
      RunAndCheck(oper, volume - test.cut + test.fill, test.cut, test.fill, hasOptions);
    }
  }
}

// Where the wall of a pocket nearly coincides with that of a step, both may stay as a fold. Nothing else is lost, even
// where the fold would intersect itself, or where floor and wall both nearly coincide with an open surface. No slit is
// left along the seam.
TEST_F(Sculpting, KeepsTheRestOfASurface) {
  const struct {
    int heights[5][5];
    // In the fourth case, tops, outer walls and step have 25 + 60 + 10 = 95, and a pad 1 high on 2
    // * 2 adds 8, which gives 103.
    double x, y, floor, size, area;
    bool isOpen = false;  // at the bottom
    double width = 1;     // of a tool that isn't square, as a fraction of its size
  } cases[] = {
      {{{3, 3, 3, 3, 3}, {3, 3, 4, 4, 3}, {3, 3, 4, 4, 3}, {3, 3, 4, 4, 3}, {3, 3, 3, 3, 3}},
       1.99808,
       1.999028,
       2.001476,
       2,
       128},
      {{{3, 2, 2, 3, 3}, {3, 2, 2, 3, 3}, {3, 2, 2, 3, 4}, {3, 2, 2, 3, 4}, {3, 3, 3, 3, 2}},
       1.00182,
       3.001725,
       1.00148,
       1,
       132},
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {4, 4, 4, 4, 4}, {4, 4, 4, 4, 4}, {4, 4, 4, 4, 4}},
       1.0009,
       1,
       2.9993,
       1,
       101,
       true},
      {{{3, 3, 3, 3, 3}, {3, 4, 4, 3, 3}, {3, 4, 4, 3, 3}, {3, 4, 4, 3, 3}, {3, 3, 3, 3, 3}},
       1.00121,
       1.002395,
       5.000205,
       2,
       103,
       true},
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 4}},
       1.00121,
       2.002395,
       5.000205,
       2,
       130},
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 2, 3, 3}, {3, 3, 2, 3, 3}},
       3.000375,
       3.0013725,
       3.002235,
       1,
       114},
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 2, 2, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}},
       1.9996505,
       1.9988795,
       4.9995065,
       2,
       130},
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 2, 2, 3, 3}, {3, 3, 3, 3, 3}},
       3.00014,
       3.001236,
       3.001008,
       1,
       116},
      {{{3, 3, 3, 3, 2}, {3, 3, 3, 3, 2}, {3, 3, 3, 3, 2}, {3, 3, 3, 3, 2}, {3, 3, 3, 3, 3}},
       1.000732,
       3.00116,
       3.998376,
       3,
       118,
       false,
       1 / 3.0},
      // needs twice the tolerance
      {{{3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 3}, {3, 3, 3, 3, 2}, {3, 3, 3, 3, 3}},
       2.999244,
       1.99846,
       2.999845,
       2,
       110,
       false,
       1.5},
  };
  for (const auto& [heights, x, y, floor, size, area, isOpen, width] : cases) {
    // The width applies along y alone. A size of 3 with a width of 1 / 3 makes a tool of 3 by 1.
    const double endX = x + size, endY = y + width * size;
    const Tool tool{{{x, y, floor}, {endX, y, floor}, {endX, endY, floor}, {x, endY, floor}}};
    auto* oper = Create(MakeColumns(heights, !isOpen).Invert(), Kind::Skin);
    ASSERT_TRUE(oper);
    oper->AddBodyToSew(*MakeInput(tool.MakeFloor()), 1, MakeInput(tool.MakeWalls(9)), MakeInput(tool.MakeWalls(0.5)));
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    // The tolerance is wide because the walls lie slightly beside the grid. A lost face of more
    // than 1 is still noticed.
    EXPECT_NEAR(GetTriangles(*result).GetArea(), area, 1);
    const auto isOnBorder = [&](const ZEOCell* edge) { return edge->IsOnBorder(*result); };
    // A slit along the seam would have border edges. A surface with a bottom must have none, and
    // an open one has those around its lower end.
    EXPECT_EQ(std::ranges::any_of(result->GetCells(1), isOnBorder), isOpen);
    Check(result, journal.Get(), "result");
  }
}

// Beside the tool there is a cup that encloses another volume of 1. It belongs to the body to sew or to the connecting
// one.
TEST_F(Sculpting, ChoosesVolumesByTheirFaces) {
  const struct {
    const char* name;
    // The flags decide about the extra volume. A sewn cup counts unless volumes without connecting
    // faces are ignored. A connecting cup counts unless the specification restricts the operation
    // to volumes that the sewn body bounds.
    bool isCupSewn, isOnlyForInlay, ignoresUnconnected;
    double volume;
  } cases[] = {
      {"sewn cup", true, true, false, 37},
      {"which nothing connects", true, false, true, 36},
      {"connecting cup", false, false, true, 37},
      {"which bounds no inlay", false, true, false, 36},
  };
  for (const auto& test : cases) {
    for (const bool fills : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << (fills ? ", filled in" : ""));
      // Filling is the mirror image of cutting: the floor moves from 9 to 11, and the walls end at
      // 7 instead of 13. The tool encloses 36 and the cup 1 in both.
      const double height = fills ? 11 : 9, end = fills ? 7 : 13;
      const Tool tool = Tool::Make(height, height),
                 cup{{{0.5, 0.5, height}, {1.5, 0.5, height}, {1.5, 1.5, height}, {0.5, 1.5, height}}};
      Triangles floor = tool.MakeFloor(), walls = tool.MakeWalls(end);
      (test.isCupSewn ? floor : walls).Append(cup.MakeCup(end));
      ZEOQDPolySculptingTopOper* oper = Create(block);
      ASSERT_TRUE(oper);
      ZEOBody *sewn = MakeInput(floor), *connecting = MakeInput(walls);
      oper->AddBodyToSew(*sewn, 1, fills ? nullptr : connecting, fills ? connecting : nullptr);
      (fills ? oper->SetFillingSpecification(test.isOnlyForInlay) : oper->SetCuttingSpecification(test.isOnlyForInlay));
      RunAndCheck(oper, fills ? 1000 + test.volume : 1000 - test.volume, fills ? 0 : test.volume,
                  fills ? test.volume : 0, test.ignoresUnconnected);
    }
  }
}

// An imprint needs no connecting body. The result is the same whether its shape is a volume, a closed surface or an
// open one.
TEST_F(Sculpting, ImprintsBodies) {
  const Tool floor{{{4, 4, 8}, {6, 4, 8}, {6, 6, 8}, {4, 6, 8}}},
      ceiling{{{4, 4, 12}, {6, 4, 12}, {6, 6, 12}, {4, 6, 12}}};
  // The box reaches from 8 to 12, so the surface at 10 halves it. Cutting takes away the lower 8,
  // and filling adds the upper 8.
  const Triangles box = MakeBox({4, 4, 8}, {6, 6, 12});
  // The void reaches from 7 to 9.5, so 1.5 of it is in the way of the imprint, with a lump of 0.4
  // * 0.4 * 0.4 inside. The cut is therefore 8 - 1.5 + 0.064 = 6.564.
  const Triangles hollow = Triangles(block)
                               .Append(MakeBox({4.5, 4.5, 7}, {5.5, 5.5, 9.5}))
                               .Append(MakeBox({4.8, 4.8, 8.4}, {5.2, 5.2, 8.8}));
  const struct {
    const char* name;
    Triangles imprint;
    Kind kind;
    bool isFilling;
    // Of the volumes that fill, the one at 14 touches nothing and isn't added, so 8 + 2 = 10
    // remain. The hollow one is 4 high above the surface and gives 16 - 2 = 14.
    double cut, fill;
    Triangles body = block;
    bool isExact = false;
  } cases[] = {
      {"volume that cuts", box, Kind::Solid, false, 8, 0},
      {"volume that fills", box, Kind::Solid, true, 0, 8},
      {"volumes of which one lies in the matter", Triangles(box).Append(MakeBox({4, 4, 4}, {6, 6, 6})), Kind::Solid,
       false, 16, 0},
      {"volume that ends in the surface", MakeBox({4, 4, 8}, {6, 6, 10}), Kind::Solid, false, 8, 0},
      {"volume that stands on the surface", MakeBox({4, 4, 10}, {6, 6, 12}), Kind::Solid, true, 0, 8},
      {"volumes of which one stands on the surface, and one apart",
       Triangles(box).Append(MakeBox({1, 1, 10}, {2, 2, 12})).Append(MakeBox({1, 1, 14}, {2, 2, 15})), Kind::Solid,
       true, 0, 10},
      {"hollow volume that fills",
       MakeBox({4, 4, 8}, {6, 6, 14}).Append(MakeBox({4.5, 4.5, 11}, {5.5, 5.5, 13}).Invert()), Kind::Solid, true, 0,
       14},
      {"closed surface", box, Kind::Skin, false, 8, 0},
      {"volume that opens a void with a lump", box, Kind::Solid, false, 6.564, 0, hollow},
      {"open surface that opens it", floor.MakeCup(13), Kind::Skin, false, 6.564, 0, hollow},
      {"open surface that cuts", floor.MakeCup(13), Kind::Skin, false, 8, 0},
      {"open surface that fills", ceiling.MakeCup(7), Kind::Skin, true, 0, 8},
      {"exact surface", ceiling.MakeCup(7), Kind::Skin, true, 0, 8, block, true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body);
    ASSERT_TRUE(oper);
    inputs.Append((test.isExact ? MakeExactBody : MakeBody)(factory, test.imprint, test.kind));
    oper->AddBodyToImprint(inputs.Last(), 1, test.isFilling, 0);
    // The operator was made without a tool, so this body has no effect.
    oper->SetCuttingBody(MakeBody(factory, floor.MakeWalls(13), Kind::Skin), 0);
    RunAndCheck(oper, GetTriangles(*inputs[1]).GetVolume() - test.cut + test.fill, test.cut, test.fill);
  }
}

// A trough, 4 long, 1 deep, 16 wide above and 2 below. A part of one end is sewn, 6 wide above and 2 below. The rest
// only has to connect it to the surface. A volume that is filled in is the mirror image.
TEST_F(Sculpting, CutsNoMoreThanTheToolNeeds) {
  const struct {
    const char* name;
    ZEORawColldouble angles;
    // The slopes pass the surface halfway up, at y = 8 and -8, so the whole trough has (16 + 2) /
    // 2 * 1 * 4 = 36. With given angles less has to be taken away, and steep walls need less than
    // upright ones.
    double volume;
    int mode = 0;  // one that only other operators request
  } cases[] = {{"everything", {}, 36},
               {"upright walls", {0}, 21.714},
               {"steep walls", {30}, 20.430},
               {"steep walls in a mode", {30}, 20.430, 1}};
  for (const auto& test : cases) {
    for (const bool fills : {false, true}) {
      SCOPED_TRACE(test.name);
      SCOPED_TRACE(fills);
      Triangles sewn, connecting;
      for (const double x : {0.0, 4.0}) {
        for (const auto& [y, z] : {std::pair{-1, -1}, {1, -1}, {5, 1}, {15, 1}, {-15, 1}, {-5, 1}}) {
          // The points at 1 lie beyond the surface at 0, so the walls pass through it. For
          // filling, the height changes its sign.
          connecting.AddPoint({x, double(y), fills ? -double(z) : double(z)});
        }
      }
      // Both meshes use the same twelve points, 0 to 5 at x = 0 and 6 to 11 at x = 4. The borders
      // of the sewn and the connecting part thus coincide exactly.
      sewn.points = connecting.points;
      sewn.AddQuad(0, 1, 2, 5, 0);
      // Bottom, two slopes and the far end follow. The two triangles complete the near end on both
      // sides of the sewn part.
      connecting.AddQuad(0, 6, 7, 1, 0);
      connecting.AddQuad(1, 7, 9, 3, 1);
      connecting.AddQuad(6, 0, 4, 10, 2);
      connecting.AddQuad(7, 6, 10, 9, 3);
      connecting.AddTriangle(1, 3, 2, 4);
      connecting.AddTriangle(0, 5, 4, 5);
      auto* oper = Create(MakeBox({-10, -20, -10}, {20, 20, 0}));
      ASSERT_TRUE(oper);
      ZEOBody *tool = MakeInput(sewn), *walls = MakeInput(connecting);
      oper->AddBodyToSew(*tool, -1, fills ? nullptr : walls, fills ? walls : nullptr);
      // This way in takes single angles instead of lists. For the same angle it has to give the
      // same volume as the public one.
      if (test.mode > 0) {
        const double minLength = 0.25;
        oper->SetPrivateFootprintMinimization(ZEOMathK, test.mode, test.angles[1], test.angles[1], &minLength);
      } else if (test.angles.Size() > 0) {
        // The angles go to the list of the operation that is tested, and the other list stays
        // empty.
        const ZEORawColldouble none;
        oper->EnableFootprintMinimization(ZEOMathK, fills ? none : test.angles, fills ? test.angles : none, nullptr);
      }
      const double cut = fills ? 0 : test.volume, fill = fills ? test.volume : 0;
      RunAndCheck(oper, 12000 - cut + fill, cut, fill);
    }
  }
}

// Each shell of a tool finds the connecting bodies around it, even if there is another body to sew.
TEST_F(Sculpting, TakesAToolOfSeveralShells) {
  const Tool first{{{1, 1, 9}, {3, 1, 9}, {3, 3, 9}, {1, 3, 9}}},
      second{{{6, 6, 11}, {8, 6, 11}, {8, 8, 11}, {6, 8, 11}}}, other{{{1, 6, 9}, {3, 6, 9}, {3, 7, 9}, {1, 7, 9}}};
  for (const bool hasOther : {false, true}) {
    SCOPED_TRACE(hasOther);
    // This test doesn't use Create, because the operator takes the tool right away, so the list
    // has to be emptied here.
    inputs = {};
    ZEOBody* body = MakeInput(block, Kind::Solid);
    ZEOBody* tool = MakeInput(first.MakeFloor().Append(second.MakeFloor()));
    auto* oper = ZEOCreatePolyhedralSculptingOper(factory.Get(), NewTopData(), body, tool, 1);
    ASSERT_TRUE(oper);
    // The walls come in the opposite order of the floors. If shells were matched by their position
    // in the body, they would get the wrong walls.
    oper->SetCuttingBody(MakeInput(second.MakeWalls(13).Append(first.MakeWalls(13))), 0);
    oper->SetFillingBody(MakeInput(second.MakeWalls(7).Append(first.MakeWalls(7))), 0);
    if (hasOther) AddTool(*oper, other);
    // The shell at 9 cuts out 2 * 2 * 1 = 4 and the one at 11 fills in 4, so the volume stays
    // 1000. The other tool cuts out 2 more.
    RunAndCheck(oper, hasOther ? 998 : 1000, hasOther ? 6 : 4, 4);
  }
}

// In the first case, the floors meet at x = 5 with borders that cross at y = 3.2. Their mean
// heights above the surface are 0.65 and 0.5, each over 18, which gives 20.7. In the second, the
// cuts are 3.6 and 5.4, and the void of 4 * 4 * 2 = 32 below the floors is filled.
TEST_F(Sculpting, TakesToolsThatTouch) {
  const struct {
    const char* name;
    Triangles body;
    Tool first, second;
    double cut, fill;
  } cases[] = {
      {"their borders cross each other",
       block,
       {{{2, 2, 10.5}, {5, 2, 10.5}, {5, 8, 10.8}, {2, 8, 10.8}}},
       {{{5, 2, 10.6}, {8, 2, 10.6}, {8, 8, 10.4}, {5, 8, 10.4}}},
       0,
       20.7},
      {"walls through a void fill it",
       MakeBox({0, 0, 0}, {10, 10, 10}).Append(MakeBox({3, 3, 7.5}, {7, 7, 9.5})),
       {{{2, 2, 9.8}, {5, 2, 9.8}, {5, 8, 9.8}, {2, 8, 9.8}}},
       {{{5, 2, 9.7}, {8, 2, 9.7}, {8, 8, 9.7}, {5, 8, 9.7}}},
       9,
       32},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body);
    ASSERT_TRUE(oper);
    AddTool(*oper, test.first);
    AddTool(*oper, test.second);
    RunAndCheck(oper, GetTriangles(*inputs[1]).GetVolume() - test.cut + test.fill, test.cut, test.fill);
  }
}

// The floor of the pocket has a hole where the imprint is deeper.
TEST_F(Sculpting, ImprintsThroughATool) {
  auto* oper = Create(MakeSquare(10).Move(0, 0, 10).Invert(), Kind::Skin);
  ASSERT_TRUE(oper);
  AddTool(*oper, Tool::Make(9, 9));
  oper->AddBodyToImprint(MakeInput(MakeBox({4, 4, 8}, {6, 5, 12}), Kind::Solid), 1, 0, 0);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  // The pocket has 100 + 24 = 124. The imprint goes 1 deeper than its floor and adds walls around
  // 2 by 1, which is 6. Its bottom replaces the hole in the floor.
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 124 + 6, 1e-6);
  Check(result, journal.Get(), "result");
}

TEST_F(Sculpting, ReadsTheFootprintFromTheEnvironment) {
  const struct {
    const char *variable, *told;
  } cases[] = {
      {"7, Angle=10,min_length=2,dir=-3", "MODE 7"},
      {"cutting_angle=-5,3", "(degrees) = 0 along body to sew, 0 (along cutting body)"},
      {"2,filling_angle=100", "(degrees) = 87.5 along body to sew only !"},
      {"4,dir=4", "Direction = (0, 0, 1)"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.variable);
    // The variable has this value until the end of the iteration, so it is in force when the
    // operator is made and when it is asked to minimize.
    const Forced<const char*> isSet(ZEOQDPolyVariables::SculptingMinimization, test.variable);
    const std::unique_ptr<ZEOQDPolySculptingTopOper> oper(Create(block));
    // The values of the variable win over the arguments, and S_FALSE tells that. In the last case
    // the direction told is that of z, although the call asks for another one.
    EXPECT_EQ(oper->EnableFootprintMinimization(ZEOMathI, {1}, {1}, nullptr), S_FALSE);
    ZEOUnicodeString text;
    ZEOKVXOutput out(text);
    oper->GetPolyOperExtension().DumpExt(out);
    // Angles are limited: -5 is told as 0, and 100 as 87.5.
    EXPECT_THAT(text.CStr(), testing::HasSubstr(test.told));
  }
}

// The cut ends at the stoppers, and the matter that they have in common with the body is cut out, too.
TEST_F(Sculpting, CutsOutStoppers) {
  const Forced<int> isNotMinimized(ZEOQDPolyVariables::DisableZMinimizationFromStopper, 1);
  auto* oper = Create(block);
  ASSERT_TRUE(oper);
  AddTool(*oper, Tool::Make(9, 9));
  oper->AddStopperBody(MakeInput(MakeBox({4, 4, 8}, {6, 5, 12}), Kind::Solid), 0.5);
  inputs.Append(MakeExactBody(factory, MakeBox({2.5, 2.5, 8.5}, {3.5, 3.5, 11})));
  oper->AddBodyToImprint(inputs.Last(), 1, 0, 1);
  // Below the floor at 9, the box takes 2 * 1 * 1 = 2 and the exact body 1 * 1 * 0.5. Above it,
  // both lie in the pocket of 36 and take nothing more.
  RunAndCheck(oper, 1000 - 36 - 2 - 0.5, 38.5, 0);
}

TEST_F(Sculpting, TellsWhatDoesNotFitTogether) {
  const struct {
    const char* name;
    Tool tool;
    bool cuts;
    const char* reason;
  } cases[] = {
      {"walls that end inside the body", Tool::Make(7, 10.5), true,
       "QDPolyInPolySculptingOpInconsistentOperand_ERR_9213"},
      {"tool above the body", Tool::Make(12, 12), true, "TopOpInHybOpBodyNotIntersecting_ERR_6601"},
      {"no walls",
       {{{-2, -2, 5}, {12, -2, 5}, {12, 12, 5}, {-2, 12, 5}}},
       false,
       "QDPolyInSculptingWithoutConnectingBody"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(block);
    ASSERT_TRUE(oper);
    // The walls end 2 above the first point of the floor. For the tilted tool that is still below
    // the surface at 10, so they can't connect it.
    ZEOBody* walls = test.cuts ? MakeInput(test.tool.MakeWalls(test.tool.outline[0].GetZ() + 2)) : nullptr;
    oper->AddBodyToSew(*MakeInput(test.tool.MakeFloor()), 1, walls, nullptr);
    EXPECT_FALSE(Run(oper));
    const auto* found = dynamic_cast<const ZEOTopOpInError*>(error.Get());
    ASSERT_TRUE(found);
    // The general error is the same in all cases. The reason is in the one diagnosis attached to
    // it.
    EXPECT_EQ(found->GetId(), 9210);
    ASSERT_EQ(found->GetDiagnosisList().Size(), 1);
    EXPECT_EQ(found->GetDiagnosisList()[1]->GetMsgId(), test.reason);
  }
}

// A tool needs an orientation other than 2 here, and neither tool nor body may be exact. An
// imprint may be, as ImprintsBodies shows.
TEST_F(Sculpting, RefusesOtherInputs) {
  ZEOBody *body = MakeInput(block, Kind::Solid), *tool = MakeInput(Tool::Make(9, 9).MakeFloor()),
          *exact = MakeExactBody(factory, block);
  EXPECT_FALSE(ZEOCreatePolySculptingTopOper(factory.Get(), nullptr, body, tool, 2));
  EXPECT_FALSE(ZEOCreatePolySculptingTopOper(factory.Get(), nullptr, body, exact, 1));
  EXPECT_FALSE(ZEOCreatePolySculptingTopOper(factory.Get(), nullptr, exact));
}

// Without sewing, the result is what the cut leaves of a volume, or one part of a surface: the part outside the tool,
// or the new one.
TEST_F(Sculpting, SplitsWithoutSewing) {
  const Triangles plate = MakeSquare(10).Move(0, 0, 10).Invert();
  enum Mode { Sewn, BodyAlone, SkinAlone };
  const struct {
    const char* name;
    Triangles body;
    Kind kind;
    Mode mode;
    // The pocket takes 36 from the volume. Of the surface of 100, 64 stay outside the tool, and
    // the new part has 36 for the floor and 24 for the walls. Sewn together that is 124.
    double size;  // volume, or area of a surface
    double low = 9, high = 9;
  } cases[] = {
      {"volume", block, Kind::Solid, BodyAlone, 964},
      {"surface", plate, Kind::Skin, Sewn, 124},
      {"rest of a surface", plate, Kind::Skin, BodyAlone, 64},
      {"rest around a pocket and a pad", plate, Kind::Skin, BodyAlone, 64, 9.1, 10.9},
      {"new part of a surface", plate, Kind::Skin, SkinAlone, 60},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    auto* oper = Create(test.body, test.kind);
    ASSERT_TRUE(oper);
    AddTool(*oper, Tool::Make(test.low, test.high));
    if (test.mode != Sewn) oper->EnableSplitMode(test.mode == BodyAlone);
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result) << (error ? error->GetNLSMessage().CStr() : "");
    const Triangles mesh = GetTriangles(*result);
    EXPECT_NEAR(test.kind == Kind::Solid ? mesh.GetVolume() : mesh.GetArea(), test.size, 1e-6);
    Check(result, journal.Get(), "result");
    // Number 3 is the body of the upper walls. If just the rest of a surface is kept, none of the
    // tool is in the result, so the journal must call this face deleted. A volume needs the walls
    // to close its pocket even without sewing.
    const ZEOCell* wall = inputs[3]->GetCells(2)[1];
    EXPECT_EQ(journal->IsDeleted(wall), test.kind == Kind::Skin && test.mode == BodyAlone);
  }
}

// In this mode, the skin is divided first, and its pieces are chosen by their side.
TEST_F(Sculpting, ChoosesPiecesOfTheSkin) {
  const Forced<int> isDisconnected(ZEOQDPolyVariables::ZEOQDPolySculpting_ForceDisconnect, 1);
  auto* oper = Create(MakeBox({0, 0, 0}, {10, 10, 10}).Append(MakeBox({12, 0, 0}, {13, 1, 1})));
  ASSERT_TRUE(oper);
  AddTool(*oper, Tool::Make(9.1, 10.9));
  // The second box is apart from the tool and has to come through with its volume of 1. Cut and
  // fill cancel each other out, which leaves 1000 + 1.
  RunAndCheck(oper, 1001, 8.1, 8.1);
  oper = Create(MakeSquare(10).Move(0, 0, 10).Invert(), Kind::Skin);
  AddTool(*oper, Tool::Make(9, 9));
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetTriangles(*result).GetArea(), 124, 1e-6);
}

// A part that is filled in belongs to the volume on which it lies. It must not lie on two of them, because it would
// merge them. Only without sewing may a cut pass through their common face. Common faces don't divide a matter body
// inside. Solids that lie side by side are treated as volumes with common faces.
TEST_F(Sculpting, KeepsVolumesThatTouchApart) {
  const struct {
    const char* name;
    double start, end, low, high;  // of the tool, along x and z
    bool isSewn;
    // A volume of 0 marks a case that has to fail. The tool is 0.5 wide along y, so from 0.5 to
    // 2.5 and 0.5 deep it cuts out 0.5. The matter reaches up to 0.8 and is 0.4 wide, so it loses
    // 1.8 * 0.4 * 0.3 = 0.216.
    double volume, removed;  // of the matter
  } cases[] = {
      {"pocket across walls", 0.5, 2.5, 0.5, 0.5, true, 0, 0},
      {"without sewing", 0.5, 2.5, 0.5, 0.5, false, 2.5, 0.216},
      {"pocket between walls", 1, 2, 0.5, 0.5, true, 2.75, 0.12},
      {"pad between walls", 1, 2, 1.5, 1.5, true, 3.25, 0},
      {"pocket and pad that meet at a wall", 0.5, 1.5, 0.8, 1.2, true, 3, 0},
      {"floor in the surface", 0.5, 1.5, 1, 1, true, 3, 0},
      {"pad across a wall", 0.5, 1.5, 1.5, 1.5, true, 0, 0},
  };
  const Triangles boxes =
      MakeBox({0, 0, 0}, {1, 1, 1}).Append(MakeBox({1, 0, 0}, {2, 1, 1})).Append(MakeBox({2, 0, 0}, {3, 1, 1}));
  for (int run = 0; run < 2 * std::ssize(cases); ++run) {
    const auto& test = cases[run / 2];
    // Each case runs twice in a row, first with common faces and then with three separate boxes of
    // the same shape. The expected values are the same.
    const bool hasCommonFaces = run % 2 == 0;
    SCOPED_TRACE(testing::Message() << test.name << (hasCommonFaces ? "" : ", side by side"));
    const Tool tool{{{test.start, 0.25, test.low},
                     {test.end, 0.25, test.high},
                     {test.end, 0.75, test.high},
                     {test.start, 0.75, test.low}}};
    inputs = {hasCommonFaces ? Row(factory).body : MakeBody(factory, boxes)};
    auto* oper = ZEOCreatePolySculptingTopOper(factory.Get(), NewTopData(), inputs[1]);
    ASSERT_TRUE(oper);
    oper->AddBodyToSew(*MakeInput(tool.MakeFloor()), 1, MakeInput(tool.MakeWalls(2)), MakeInput(tool.MakeWalls(0.2)));
    if (!test.isSewn) oper->EnableSplitMode(1);
    oper->AddMatterBody(MakeBody(factory, MakeBox({0.6, 0.3, 0.2}, {2.4, 0.7, 0.8})), nullptr, nullptr);
    ZEOBody* matter[2] = {};
    ZEOBody* result = Run(oper, [&] { oper->GetMatterBodyResults(1, matter[0], matter[1]); });
    if (test.volume == 0) {
      EXPECT_FALSE(result);
      const auto* found = dynamic_cast<const ZEOTopOpInError*>(error.Get());
      ASSERT_TRUE(found && found->GetDiagnosisList().Size() == 1);
      EXPECT_EQ(found->GetDiagnosisList()[1]->GetId(), 9213);
      continue;
    }
    ASSERT_TRUE(result) << (error ? error->GetNLSMessage().CStr() : "");
    // The volumes must neither merge nor fall apart, even where the tool ends in their walls.
    EXPECT_EQ(result->GetCells(3).Size(), 3);
    const std::unique_ptr<ZEOQDPolyMassProperties3DGeoOper> measure(
        ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, result));
    EXPECT_NEAR(measure->GetVolume(), test.volume, 1e-6);
    Check(result, journal.Get(), "result");
    ASSERT_TRUE(matter[0]);
    // The matter measures 1.8 * 0.4 * 0.6 = 0.432. The second result is what was removed from it,
    // and there is no such body if nothing was.
    EXPECT_NEAR(GetTriangles(*matter[0]).GetVolume(), 0.432 - test.removed, 1e-6);
    EXPECT_EQ(matter[1] != nullptr, test.removed > 0);
  }
}

// However small the part of a common face is, it isn't cut.
TEST_F(Sculpting, CutsNoCommonFaceOfALargeBody) {
  auto* oper = Create(MakeBox({0, 0, 0}, {1000, 1000, 10}).Append(MakeBox({1000, 0, 0}, {2000, 1000, 10})));
  ASSERT_TRUE(oper);
  // The tool would take 0.5 * 0.5 out of a common face of 1000 * 10, one part in 40000. A limit
  // relative to the size of the face would overlook it.
  AddTool(*oper, {{{999, 5, 9.5}, {1001, 5, 9.5}, {1001, 5.5, 9.5}, {999, 5.5, 9.5}}}, true, false);
  EXPECT_FALSE(Run(oper));
}

// The seam runs around the pockets where they open.
TEST_F(Sculpting, TellsWhereTheNewSkinBegins) {
  const Tool pocket = Tool::Make(9, 9), deeper{{{6, 4, 8}, {9, 4, 8}, {9, 6, 8}, {6, 6, 8}}};
  const struct {
    const char* name;
    std::vector<Tool> tools;
    // The pocket opens with a border of 4 * 6 = 24. The deeper one reaches 1 beyond it at x = 8,
    // which adds two sides of 1, while its end replaces a piece of the same length.
    double length;
  } cases[] = {{"one", {pocket}, 24}, {"two of which one ends in the other", {pocket, deeper}, 26}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const ZEORef<ZEOKVXJournalList> told(new ZEOKVXJournalList(nullptr));
    auto* oper = Create(block);
    ASSERT_TRUE(oper);
    for (const Tool& tool : test.tools) AddTool(*oper, tool);
    // The seam has to be requested before the run, with a journal of its own.
    oper->RequestScarBody(told.Get());
    ZEOBody* scar = nullptr;
    short sides[2];
    ASSERT_TRUE(Run(oper, [&] { scar = oper->GetScarBody(sides[0], sides[1]); }));
    ASSERT_TRUE(scar);
    EXPECT_NEAR(GetLength(*scar), test.length, 1e-6);
    Check(scar, told.Get(), "scar");
  }
}

// Matter bodies inside the block lose the same parts as the block.
TEST_F(Sculpting, DividesMatterBodies) {
  const struct {
    const char* name;
    Triangles matter;
    // The matter bodies that are 4 by 4 lose 16 for each unit of height above the floor at 9. From
    // 8 to 9.5, that leaves 16 and removes 8. The layer of 10 * 10 * 2 loses the whole pocket of
    // 36.
    double kept, removed;
  } cases[] = {
      {"below the pocket", MakeBox({3, 3, 1}, {7, 7, 8}), 112, 0},
      {"in the pocket", MakeBox({3, 3, 9.2}, {7, 7, 9.8}), 0, 9.6},
      {"through its floor", MakeBox({3, 3, 8}, {7, 7, 9.5}), 16, 8},
      {"a layer of the block", MakeBox({0, 0, 8}, {10, 10, 10}), 164, 36},
      {"two bodies, of which one is apart", MakeBox({3, 3, 8}, {7, 7, 10}).Append(MakeBox({3, 3, 1}, {7, 7, 2})), 32,
       16},
  };
  const struct {
    const char* name;
    Triangles body;
    Kind kind;
    bool isSewn;
  } sculptings[] = {
      {"volume", block, Kind::Solid, true},
      {"volume without sewing", block, Kind::Solid, false},
      {"volume with a void in the pocket", Triangles(block).Append(MakeBox({2.5, 2.5, 9.1}, {7.5, 7.5, 9.9}).Invert()),
       Kind::Solid, true},
      {"volume with a void that the pocket opens",
       Triangles(block).Append(MakeBox({2.5, 2.5, 8.5}, {7.5, 7.5, 9.9}).Invert()), Kind::Solid, true},
      {"surface", MakeSquare(10).Move(0, 0, 10).Invert(), Kind::Skin, true},
      {"surface without sewing", MakeSquare(10).Move(0, 0, 10).Invert(), Kind::Skin, false},
  };
  // Each sculpting is combined with each matter body. The voids and the kind of the body must not
  // change what becomes of the matter.
  for (const auto& sculpting : sculptings) {
    for (const auto& test : cases) {
      SCOPED_TRACE(testing::Message() << sculpting.name << ", " << test.name);
      auto* oper = Create(sculpting.body, sculpting.kind);
      ASSERT_TRUE(oper);
      AddTool(*oper, Tool::Make(9, 9));
      if (!sculpting.isSewn) oper->EnableSplitMode(1);
      ZEOBody *matter = MakeBody(factory, test.matter), *results[2];
      const ZEORef<ZEOKVXJournalList> journals[] = {ZEORef(new ZEOKVXJournalList(nullptr)),
                                                    ZEORef(new ZEOKVXJournalList(nullptr))};
      oper->AddMatterBody(matter, journals[0].Get(), journals[1].Get());
      // The matter body is already counted here, so just the results have to be removed again for
      // the numbers to agree.
      const int nbObjects = factory->GetNbObjects();
      ZEOBody* result = Run(oper, [&] { oper->GetMatterBodyResults(1, results[0], results[1]); });
      ASSERT_TRUE(result);
      // The matter body is an input, too, and Check can't trace the faces of the parts back to it
      // unless it is in the list.
      inputs.Append(matter);
      for (const int i : {0, 1}) {
        EXPECT_NEAR(results[i] ? GetTriangles(*results[i]).GetVolume() : 0, i == 0 ? test.kept : test.removed, 1e-6);
        // These journals tell what became of the matter alone, so it is passed as the changed
        // body.
        Check(results[i], journals[i].Get(), i == 0 ? "kept" : "removed", matter);
      }
      for (ZEOBody* body : {result, results[0], results[1]}) factory->Remove(body);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

}  // namespace
