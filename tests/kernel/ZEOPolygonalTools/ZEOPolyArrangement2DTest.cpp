/*
 * Runs the arrangement on overlapping, touching and nearly equal outlines and checks that no bars
 * cross or coincide afterwards. Run cuts and merges the bars, then BuildFaces makes faces with
 * winding numbers, whose areas are compared with known values. Where no result is known
 * beforehand, the tests use relations that must hold: sums of areas, Euler's formula, or equality
 * with a second way to the result. The random inputs come from fixed seeds, so every run sees the
 * same trials.
 */
#include "ZEOPolygonalTools/ZEOPolyArrangement2D.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "Polygons.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"

using testing::DoubleNear;
using testing::Pair;
using testing::UnorderedElementsAreArray;

namespace {

const ZEOPolyPolygonOverlayOptions2D plain;

void AddAll(ZEOPolyPolygon2D& polygon, const std::vector<Points>& outlines) {
  for (const Points& outline : outlines) AddWire(polygon, outline);
}

TEST(ZEOPolyArrangement2D, TellsChangesAndNumbersRegions) {
  const Points box = MakeBox(0, 0, 2, 2);
  const auto add = [](std::vector<Points> outlines) {
    // The outlines are captured by value, since the parameter is gone by the time a case is
    // filled.
    return [outlines](ZEOPolyPolygon2D& polygon) { AddAll(polygon, outlines); };
  };
  struct Case {
    const char* name;
    std::function<void(ZEOPolyPolygon2D&)> fill;
    std::vector<int> events;  // merged vertices, split bars, merged bars, removed bars, removed vertices
    std::map<int, double> areas;
  };
  // Nested boxes have the areas 64, 4 and 0.25, which leaves 64 - 4 = 60 for number 1 and 4 - 0.25
  // = 3.75 for number 2. Crossing boxes meet at two points, and each point splits both bars, hence
  // four splits. Equal boxes merge into bars of weight 2, so the number jumps from 0 to 2. In the
  // figure eight one lobe runs clockwise and gets -1.
  const Case cases[] = {
      {"one box", add({box}), {0, 0, 0, 0, 0}, {{1, 4}}},
      {"nested",
       add({MakeBox(-3, -3, 5, 5), box, MakeBox(0.5, 0.5, 1, 1)}),
       {0, 0, 0, 0, 0},
       {{1, 60}, {2, 3.75}, {3, 0.25}}},
      {"crossing", add({box, MakeBox(1, 1, 3, 3)}), {0, 4, 0, 0, 0}, {{1, 6}, {2, 1}}},
      {"equal", add({box, box}), {4, 0, 4, 0, 0}, {{2, 4}}},
      {"shared side", add({box, MakeBox(2, 0, 4, 2)}), {2, 0, 1, 0, 0}, {{1, 8}}},
      {"part of a side", add({box, MakeBox(2, 0.5, 4, 1)}), {0, 2, 1, 0, 0}, {{1, 5}}},
      // Rounding keeps the corner off the slanted side.
      {"corner on a side",
       add({{{0, 0}, {3, 1}, {0, 1}}, {{0.3, 0.1}, {2, 0}, {2, 0.1}}}),
       {0, 1, 0, 0, 0},
       {{1, 1.585}}},
      {"touching tips", add({{{0, 0}, {2, -2}, {2, -1}}, {{0, 0}, {2, 1}, {2, 2}}}), {1, 0, 0, 0, 0}, {{1, 2}}},
      {"figure eight", add({{{0, 0}, {2, 2}, {2, 0}, {0, 2}}}), {0, 2, 0, 0, 0}, {{-1, 1}, {1, 1}}},
      {"near copy", add({box, MakeBox(1e-14, 0, 2, 2 + 1e-13)}), {4, 0, 4, 0, 0}, {{2, 4}}},
      {"short bar", add({{{0, 0}, {2, 0}, {2, 1e-14}, {2, 2}, {0, 2}}}), {1, 0, 0, 1, 0}, {{1, 4}}},
      {"dangling bar",
       [&](auto& polygon) {
         const auto bars = AddWire(polygon, box);
         ZEOPolyVertex2D* end;
         ZEOPolyBar2D* bar;
         polygon.AddVertex({1, 1}, end);
         polygon.AddBar(bars[0]->GetStart(), end, bar);
         // A bar with a free end has the same region on both sides, so it must not change the
         // winding number.
         bar->weight = 0;
       },
       {0, 0, 0, 0, 0},
       {{1, 4}}},
      {"weight 0",
       [&](auto& polygon) {
         AddWire(polygon, box);
         // The line crosses two sides of the box, which makes four splits. With weight 0 both
         // halves keep number 1, and their areas add up to 4.
         AddWire(polygon, {{1, -1}, {1, 3}}, false, 0);
       },
       {0, 4, 0, 0, 0},
       {{1, 4}}},
      {"lone vertex on a bar",
       [&](auto& polygon) {
         AddWire(polygon, box);
         // An open wire of one point adds just the vertex, which must still split the side it lies
         // on.
         AddWire(polygon, {{1, 0}}, false);
       },
       {0, 1, 0, 0, 0},
       {{1, 4}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    ZEOPolyPolygon2D polygon;
    c.fill(polygon);
    // The observer is registered after filling and read before BuildFaces, so the counts are those
    // of Run alone.
    EventCounter events;
    polygon.RegisterObserver(&events);
    const ZEOPolyArrangement2D arrangement(plain);
    EXPECT_EQ(arrangement.Run(polygon), S_OK);
    EXPECT_EQ(events.Get(), c.events);
    EXPECT_EQ(arrangement.BuildFaces(polygon), S_OK);
    std::vector<testing::Matcher<std::pair<const int, double>>> areas;
    for (const auto& [number, area] : c.areas) areas.push_back(Pair(number, DoubleNear(area, 1e-9)));
    EXPECT_THAT(GetAreaByNumber(polygon), UnorderedElementsAreArray(areas));
    EXPECT_EQ(CountMeetings(polygon), 0);
  }
}

// For an outline and a slightly moved copy, union and intersection together have the area of both operands. A second
// run on the result changes nothing.
TEST(ZEOPolyArrangement2D, KeepsAreasOfNearCopies) {
  std::mt19937 random(7);
  // The generator yields 32 bits; dividing by 2 to the 32nd gives a number from 0 up to, but not
  // including, 1.
  const auto draw = [&] { return random() / 4294967296.0; };
  for (int trial = 0; trial < 300; ++trial) {
    SCOPED_TRACE(trial);
    const int count = 3 + random() % 50;
    // The shift goes from 0.1 down to 1e-9, so it passes from clearly above the tolerance to far
    // below it. Odd trials also turn the copy, by as many radians.
    const double shift = std::pow(10.0, -1 - trial % 9), turn = trial % 2 ? shift : 0;
    Points outline, copy;
    for (int i = 0; i < count; ++i) {
      // Every fourth trial has a regular outline; the others pull points inwards by up to 25, 50
      // or 75 percent.
      const double angle = 2 * M_PI * i / count, radius = 10 * (1 - 0.25 * (trial % 4) * draw());
      // The centre at x = 500 makes coordinates large compared with the shift, so that rounding
      // matters. The outline reaches 510, the size from which the tolerance is computed below.
      outline.emplace_back(500 + radius * std::cos(angle), radius * std::sin(angle));
      copy.emplace_back(500 + shift + radius * std::cos(angle + turn), radius * std::sin(angle + turn));
    }
    ZEOPolyPolygonOverlayOptions2D options;
    if (trial % 3) options.SetQDTolerance(ZEOTolerance());
    const double tolerance = options.GetEffectiveTolerance(510);
    double area = 0, length = 0;
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      // The cross products add up to twice the area of the outline, which is the area of outline
      // and copy together.
      area += (outline[i] - outline[0]) ^ (outline[next] - outline[0]);
      length += outline[i].DistanceTo(outline[next]);
    }

    ZEOPolyPolygon2D polygon;
    AddAll(polygon, {outline, copy});
    const ZEOPolyArrangement2D arrangement(options);
    ASSERT_EQ(arrangement.Run(polygon), S_OK);
    ASSERT_EQ(arrangement.BuildFaces(polygon), S_OK);
    double sum = 0;
    // A region with number 2 counts twice, as union and intersection both contain it. Moving the
    // bars by the tolerance can change the area by about tolerance times length, hence the bound.
    for (const auto& [number, regions] : GetAreaByNumber(polygon)) sum += number * regions;
    EXPECT_NEAR(sum, area, tolerance * length);
    EXPECT_EQ(CountMeetings(polygon), 0);

    EventCounter events;
    polygon.RegisterObserver(&events);
    EXPECT_EQ(arrangement.Run(polygon), S_OK);
    EXPECT_EQ(events.Get(), std::vector<int>(5, 0));
  }
}

// Circles of many points, and boxes on whole numbers, whose sides overlap. Where the orientation matters, some outlines
// run clockwise.
TEST(ZEOPolyArrangement2D, CoversTheSameWithoutHiddenBars) {
  using Cover = ZEOPolyArrangement2D::Cover;
  std::mt19937 random(5);
  const auto draw = [&] { return random() / 4294967296.0; };
  int nbReduced = 0;
  for (int trial = 0; trial < 200; ++trial) {
    SCOPED_TRACE(trial);
    // Together with trial % 4 below, this pairs both kinds of cover with both boxes and circles.
    const Cover cover = trial % 2 ? Cover::Counterclockwise : Cover::AnyWay;
    std::vector<Points> outlines;
    for (int k = 0; k < 12; ++k) {
      // The reference holds until the next outline is appended, which may move the vector's
      // elements.
      Points& outline = outlines.emplace_back();
      if (trial % 4 < 2) {
        const double x = random() % 6, y = random() % 6;
        outline = MakeBox(x, y, x + 1 + random() % 4, y + 1 + random() % 4);
      } else {
        const double x = 6 * draw(), y = 6 * draw(), radius = 1 + draw();
        for (int i = 0; i < 40; ++i) {
          outline.emplace_back(x + radius * std::cos(M_PI * i / 20), y + radius * std::sin(M_PI * i / 20));
        }
      }
      if (cover == Cover::Counterclockwise && k % 3 == 0) std::ranges::reverse(outline);
    }
    const ZEOPolyArrangement2D arrangement(plain);
    // The index is isReduced: first the area from all bars, then the area after covered bars were
    // removed.
    double areas[2] = {0, 0};
    for (const bool isReduced : {false, true}) {
      ZEOPolyPolygon2D polygon;
      AddAll(polygon, outlines);
      if (isReduced) nbReduced += arrangement.RemoveCoveredBars(polygon, 1e-3, cover) == S_OK;
      ASSERT_EQ(arrangement.Run(polygon), S_OK);
      ASSERT_EQ(arrangement.BuildFaces(polygon), S_OK);
      // Only the sign of the number matters here. Dropping bars inside the covered area may change
      // how often a region is counted, but not whether it is covered.
      for (const auto& [number, area] : GetAreaByNumber(polygon)) areas[isReduced] += number > 0 ? area : 0;
    }
    EXPECT_NEAR(areas[0], areas[1], 1e-9);
  }
  // Without this check the test would also pass if RemoveCoveredBars never found anything to do.
  EXPECT_GT(nbReduced, 90);
}

// Euler's formula: vertices + faces - bars = connected parts + 1.
TEST(ZEOPolyArrangement2D, CutsManyBars) {
  std::mt19937 random(3);
  const auto draw = [&] { return random() / 4294967296.0; };
  struct Case {
    const char* name;
    // The share is i / 120, so it stays below 1.
    std::function<Points(double share)> makeBar;
    int nbFaces;  // 0: not checked
  };
  // The last three kinds enclose no region, so the unbounded face must be the only one. A second
  // face would mean that rounding opened a sliver, for example where the bars should share one
  // point.
  const Case cases[] = {
      {"random",
       [&](double) {
         return Points{{draw(), draw()}, {draw(), draw()}};
       },
       0},
      {"through one point",
       [](double share) {
         const ZEOMathVector2D way(std::cos(M_PI * share), std::sin(M_PI * share));
         return Points{ZEOMathPoint2D(3, 7) - way, ZEOMathPoint2D(3, 7) + way};
       },
       1},
      {"parallel",
       [](double share) {
         return Points{{share, 0}, {share + 1, 1}};
       },
       1},
      {"on one line",
       [](double share) {
         return Points{{share, 3 * share}, {share + 1, 3 * share + 3}};
       },
       1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const int count = 120;
    ZEOPolyPolygon2D polygon;
    for (int i = 0; i < count; ++i) AddWire(polygon, c.makeBar(double(i) / count), false);
    ZEOPolyBooleanOper2D boolean(plain);
    boolean.Set(polygon, 0);
    ASSERT_EQ(boolean.Run(0), S_OK);
    EXPECT_EQ(CountMeetings(polygon), 0);
    int nbVertices = 0, nbBars = 0, nbParts = 0;
    // Vertices without bars and bars of weight 0 do not belong to the graph that the formula is
    // about.
    for (const ZEOPolyVertex2D& vertex : polygon.GetVertices()) nbVertices += vertex.first != nullptr;
    for (const ZEOPolyBar2D& bar : polygon.GetBars()) nbBars += bar.weight != 0;
    const std::vector<ZEOPolyFace2D*> faces = GetFaces(polygon, 0);
    for (const ZEOPolyFace2D* face : faces) {
      ZEOPolyFaceLoopIter2D loops(face);
      // The first Next passes over the outer loop. Each further loop surrounds one connected part
      // inside the face. If the 120 bars through one point meet in a single vertex, there are 241
      // vertices, 240 bars, one face and one part: 241 + 1 = 240 + 1 + 1.
      for (loops.Next(); loops.Next();) ++nbParts;
    }
    EXPECT_EQ(nbVertices + int(faces.size()), nbBars + 1 + nbParts);
    if (c.nbFaces) {
      EXPECT_EQ(int(faces.size()), c.nbFaces);
    }
  }
}

TEST(ZEOPolyArrangement2D, StopsWhenAnObserverRefuses) {
  // Counts the split and then refuses it. Run must hand on the error and stop at once, so the
  // count stays at 1 although these boxes need four splits.
  struct Refusal : EventCounter {
    HRESULT ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D*, ZEOPolyBar2D*) override { return ++splitBars, E_FAIL; }
  } observer;
  ZEOPolyPolygon2D polygon;
  AddAll(polygon, {MakeBox(0, 0, 2, 2), MakeBox(1, 1, 3, 3)});
  polygon.RegisterObserver(&observer);
  EXPECT_EQ(ZEOPolyArrangement2D(plain).Run(polygon), E_FAIL);
  EXPECT_EQ(observer.splitBars, 1);
}

}  // namespace
