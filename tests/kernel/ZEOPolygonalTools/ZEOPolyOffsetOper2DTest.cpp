/*
 * Runs the offset operator on outlines whose results can be worked out by hand, and compares
 * areas, distances and reports with them. A rule object answers the operator's questions about
 * round corners, offsets of vertices and values of bars, while observers registered before the run
 * record the sources of new elements or count cuts. A successful run hands back a new polygon,
 * which the tests own and measure against the input.
 */
#include "ZEOPolygonalTools/ZEOPolyOffsetOper2D.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>

#include "Polygons.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetRule2D.h"

namespace {

const ZEOTolerance tolerance;
constexpr double Gap = 0.01;

// Records the source of each new element, and checks that no element is reported twice.
struct SourceObserver : ZEOPolyOffsetObserver2D {
  std::map<const void*, const void*> sources;
  int nbOddArcs = 0;

  HRESULT Enter(const void* element, const void* source) {
    // `emplace` returns false when the element is already a key, so a second report of it fails
    // here.
    EXPECT_TRUE(sources.emplace(element, source).second);
    return S_OK;
  }
  HRESULT ReactToAddBarFromBar(ZEOPolyBar2D* source, ZEOPolyBar2D* bar) override { return Enter(bar, source); }
  HRESULT ReactToAddBarFromVertex(ZEOPolyVertex2D* source, ZEOPolyBar2D* bar) override { return Enter(bar, source); }
  HRESULT ReactToAddVertexFromVertex(ZEOPolyVertex2D* source, ZEOPolyVertex2D* vertex) override {
    return Enter(vertex, source);
  }
  HRESULT ReactToCornerOffset(ZEOPolyVertex2D* source, ZEOPolyBar2D* before, ZEOPolyBar2D* after,
                              const ZEORawCollPV& cells, unsigned char* flag) override {
    EXPECT_TRUE(before && after && flag && !*flag);
    // The test wants this count to stay zero, so no corner may report 3 or 7 cells, for instance.
    nbOddArcs += cells.Size() % 4 == 3;
    for (const void* cell : cells) Enter(cell, source);
    return S_OK;
  }
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D*, ZEOPolyBar2D* newBar) override {
    // The new part inherits the source of the bar that was cut. `at` throws for an unknown bar, so
    // a bar has to be reported before it is cut.
    return Enter(newBar, sources.at(bar));
  }
  // Forgets the merged bar, since a later element at the same address would otherwise count as
  // reported twice.
  HRESULT PrepareToMergeBars(ZEOPolyBar2D*, ZEOPolyBar2D* merged) override { return sources.erase(merged), S_OK; }
};

struct Rule : ZEOPolyOffsetRule2D {
  bool isRound = true;
  Rule() : ZEOPolyOffsetRule2D(Gap) {}
  unsigned char ApplyRoundOffset(ZEOPolyVertex2D*) override { return isRound; }
};

double GetDistance(const ZEOMathPoint2D& p, ZEOPolyPolygon2D& polygon) {
  double nearest = HUGE_VAL;
  for (const ZEOPolyBar2D& bar : polygon.GetBars()) {
    const ZEOMathPoint2D& from = bar.GetStart()->position;
    const ZEOMathVector2D way = bar.GetEnd()->position - from;
    // The foot of the perpendicular, as a share of the bar and held between its ends. For a bar
    // from (0, 0) to (10, 0), the point (5, 3) gets 0.5 and distance 3, while (12, 0) gets 1.2,
    // cut to 1, and distance 2.
    const double share = std::clamp((p - from) * way / way.SquareNorm(), 0.0, 1.0);
    nearest = std::min(nearest, p.DistanceTo(from + share * way));
  }
  return nearest;
}

// Returns an outline that runs along the points and back, with separate vertices for the way back.
Points MakeSlit(Points points) {
  // Leaves out both end points, which the loop passes only once: the points 0, 1, 2 become 0, 1,
  // 2, 1, and two points stay as they are.
  for (int i = int(points.size()) - 2; i > 0; --i) points.push_back(points[i]);
  return points;
}
Points Mirrored(Points points) {
  for (ZEOMathPoint2D& p : points) p = {-p.GetX(), p.GetY()};
  return points;
}

TEST(ZEOPolyOffsetOper2D, MovesOutlines) {
  const Points box = MakeBox(0, 0, 10, 10), bent = {{0, 0}, {10, 0}, {10, 4}, {4, 4}, {4, 10}, {0, 10}};
  const Points hole = {{3, 3}, {3, 7}, {7, 7}, {7, 3}}, wire = MakeSlit({{0, 0}, {10, 0}, {10, 10}});
  const Points stick = MakeSlit({{3, 5}, {7, 5}});
  const double pi = M_PI;
  struct Case {
    const char* name;
    std::vector<Points> outlines;  // a hole follows the outline in which it lies
    double distance;
    bool isRound;
    std::vector<double> areas;  // signed, of all loops
  };
  // The L has area 64 and length 40. Moving it out by 1 adds 40 and a quarter disc at each of its
  // five convex corners, and takes away 1 for the overlap at the inner corner. A wire of length 20
  // gets a band of width 2, thus 40, and half discs at its ends, which stay round even in the
  // sharp case.
  const Case cases[] = {
      {"box out", {box}, 1, true, {140 + pi}},
      {"box out, sharp", {box}, 1, false, {144}},
      {"box in", {box}, -1, true, {64}},
      {"box gone", {box}, -6, true, {}},
      {"L out", {bent}, 1, true, {64 + 40 - 1 + 5 * pi / 4}},
      {"L out, sharp", {bent}, 1, false, {108}},
      {"L in", {bent}, -1, true, {29 - pi / 4}},
      {"L in two", {{{0, 0}, {10, 0}, {10, 10}, {6, 10}, {6, 2}, {4, 2}, {4, 10}, {0, 10}}}, -1.5, true, {7, 7}},
      {"ring out", {box, hole}, 1, true, {140 + pi, -4}},
      {"ring in", {box, hole}, -1, true, {64, -(32 + pi)}},
      {"ring filled", {box, hole}, 3, true, {220 + 9 * pi}},
      {"ring gone", {box, hole}, -2, true, {}},
      {"boxes join", {box, MakeBox(11, 0, 21, 10)}, 1, false, {23 * 12}},
      {"wire", {wire}, 1, true, {40 + pi + pi / 4 - 1}},
      {"wire, sharp", {wire}, 1, false, {40 + pi}},
      {"stick in a box", {box, stick}, -1, true, {64, -(8 + pi)}},
      {"two points", {MakeSlit({{0, 0}, {10, 0}})}, 2, true, {40 + 4 * pi}},
      {"a wire in one place", {MakeSlit({{2, 1}, {2, 1}, {2, 1}})}, -1, true, {}},
  };
  for (const Case& c : cases) {
    for (const int mark : {1, 2}) {
      SCOPED_TRACE(testing::Message() << c.name << ", mark " << mark);
      ZEOPolyPolygon2D polygon;
      polygon.SetOrientationMark(mark);
      // Mirroring makes the outline run the other way round for mark 2. The areas are negated to
      // match below, so one expected list serves both marks.
      for (const Points& outline : c.outlines) AddOutline(polygon, mark == 1 ? outline : Mirrored(outline));
      const int nbBars = polygon.GetBars().GetNbRanks();

      ZEOPolyOffsetOper2D oper(polygon, tolerance, nullptr);
      SourceObserver observer;
      Rule rule;
      rule.isRound = c.isRound;
      oper.RegisterObserver(&observer);
      ZEOPolyPolygon2D* offset = nullptr;
      ASSERT_EQ(oper.Run(c.distance, rule, offset), S_OK);
      const std::unique_ptr<ZEOPolyPolygon2D> owner(offset);

      EXPECT_EQ(polygon.GetBars().GetNbRanks(), nbBars);
      EXPECT_EQ(offset->GetOrientationMark(), mark);
      EXPECT_EQ(observer.nbOddArcs, 0);
      std::vector<double> areas;
      for (const ZEOPolyFace2D* face : GetFaces(*offset, 0)) {
        ZEOPolyFaceLoopIter2D loops(face);
        while (const ZEOPolyLoop2D* loop = loops.Next()) {
          double twice = 0;
          ZEOPolyLoopBarIter2D bars(loop);
          ZEOPolyVertex2D* start;
          while (const ZEOPolyBar2D* bar = bars.Next(start)) {
            // The loop may run along the bar in either direction. `start` is the end where it
            // enters, and the sum of cross products needs the corners in the order of the loop.
            const ZEOPolyVertex2D* end = bar->GetStart() == start ? bar->GetEnd() : bar->GetStart();
            twice += ZEOMathVector2D(start->position) ^ ZEOMathVector2D(end->position);
            EXPECT_TRUE(observer.sources.count(bar));
            const ZEOMathPoint2D middle = start->position + 0.5 * (end->position - start->position);
            // The tip of a sharp right angle is the far end of a square's diagonal. This bound
            // holds because the sharp cases have right angles only.
            const double far = c.isRound ? std::abs(c.distance) : std::abs(c.distance) * std::sqrt(2.0);
            // Round corners consist of chords, whose middles lie up to Gap inside the arc. So the
            // middle is tested for the least distance, and the start for the greatest.
            EXPECT_GT(GetDistance(middle, polygon), std::abs(c.distance) - Gap - 1e-3);
            EXPECT_LT(GetDistance(start->position, polygon), far + 1e-3);
          }
          areas.push_back(mark == 1 ? twice / 2 : -twice / 2);
        }
      }
      // ElementsAreArray compares in order, so each case has to list its areas from large to
      // small, regardless of sign.
      const auto isLarger = [](double a, double b) { return std::abs(a) > std::abs(b); };
      std::sort(areas.begin(), areas.end(), isLarger);
      std::vector<testing::Matcher<double>> expected;
      // Chords lose about two thirds of Gap times the length of the arc. For the four quarter
      // circles of radius 3, this is 0.0067 * 18.85 = 0.126.
      for (const double area : c.areas) expected.push_back(testing::DoubleNear(area, 0.15));
      EXPECT_THAT(areas, testing::ElementsAreArray(expected));
    }
  }
}

struct CutCounter : ZEOPolyOffsetObserver2D {
  int nbCuts = 0;
  HRESULT ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D*, ZEOPolyBar2D*) override { return ++nbCuts, S_OK; }
};

// All vertices have the same offset, but the operator has to ask for it at each vertex.
struct OwnOffsets : Rule {
  double offset = 0;
  unsigned char IsOffsetConstant() override { return 0; }
  unsigned char GetVertexOffset(ZEOPolyVertex2D*, double& own) override { return own = offset, 1; }
};

// Moves all bars obliquely to their normals.
struct Aside : Rule {
  unsigned char HasNoBarValues() override { return 0; }
  unsigned char GetBarValue(ZEOPolyBar2D*, double& value) override { return value = 0.3, 1; }
};

// One outline has bays that are narrower than the distance, each with hundreds of bars. The others are rough: each
// vertex has hundreds of others within the distance.
TEST(ZEOPolyOffsetOper2D, CutsFineOutlinesSeldom) {
  constexpr int NbPoints = 10000;
  Points smooth, rough, spiky;
  for (int k = 0; k < NbPoints; ++k) {
    // The smooth outline has seven bays, with radii from 50 to 70. On the rough one, the quadratic
    // angle makes the radii of neighbours jump about between 59 and 61.
    const double angle = 2 * M_PI * k / NbPoints, bay = 60 + 10 * std::sin(7 * angle),
                 wave = 60 + std::sin(1.7 * k * k);
    smooth.push_back({bay * std::cos(angle), bay * std::sin(angle)});
    rough.push_back({wave * std::cos(angle), wave * std::sin(angle)});
    const double spike = 3 + std::sin(1.7 * k * k);
    spiky.push_back({spike * std::cos(angle), spike * std::sin(angle)});
  }
  Rule constant;
  OwnOffsets own;
  Aside aside;
  const struct {
    const char* name;
    Points outline;
    double far;
    // A reference, so that the offset put into `own` before each run reaches the rule in use.
    ZEOPolyOffsetRule2D& rule;
  } cases[] = {{"smooth", smooth, 10, constant},
               {"rough", rough, 10, constant},
               {"spikes longer than the distance", spiky, 0.5, constant},
               {"rough, own offsets", rough, 10, own},
               {"rough, aside", rough, 10, aside}};
  for (const auto& [name, outline, far, rule] : cases) {
    for (const double distance : {-far, far}) {
      SCOPED_TRACE(testing::Message() << name << ", distance " << distance);
      ZEOPolyPolygon2D polygon;
      polygon.SetOrientationMark(1);
      AddOutline(polygon, outline);
      ZEOPolyOffsetOper2D oper(polygon, tolerance, nullptr);
      CutCounter counter;
      oper.RegisterObserver(&counter);
      own.offset = distance;
      ZEOPolyPolygon2D* offset = nullptr;
      ASSERT_EQ(oper.Run(distance, rule, offset), S_OK);
      const std::unique_ptr<ZEOPolyPolygon2D> owner(offset);
      // Some 500 vertices lie within distance 10 along the outline. A cut for each such pair would
      // give millions, against the 200000 allowed here.
      EXPECT_LT(counter.nbCuts, 20 * NbPoints);
      EXPECT_EQ(GetFaces(*offset).size(), 1u);
      for (const ZEOPolyVertex2D& vertex : offset->GetVertices()) {
        // GetDistance goes through the bars of the whole outline, so only one vertex in a hundred
        // is measured.
        if (vertex.rank % 100 != 0) continue;
        EXPECT_NEAR(GetDistance(vertex.position, polygon), far, Gap + 1e-3);
      }
    }
  }
}

// The whole wire lies within the distance of each of its points.
TEST(ZEOPolyOffsetOper2D, LeavesNothingNearAWire) {
  Points wire;
  // The arc has radius 3, so no two of its points are more than 6 apart, which is the distance
  // used below.
  for (int k = 0; k < 150; ++k) wire.push_back({3 * std::cos(0.03 * k), 3 * std::sin(0.03 * k)});
  ZEOPolyPolygon2D polygon;
  polygon.SetOrientationMark(1);
  AddOutline(polygon, MakeSlit(wire));
  Rule rule;
  ZEOPolyPolygon2D* offset = nullptr;
  ASSERT_EQ(ZEOPolyOffsetOper2D(polygon, tolerance, nullptr).Run(6, rule, offset), S_OK);
  const std::unique_ptr<ZEOPolyPolygon2D> owner(offset);
  int nbLoops = 0;
  // Removed loops can still be in the list, so they are not counted.
  for (const ZEOPolyLoop2D& loop : offset->GetLoops()) nbLoops += !loop.removed;
  EXPECT_EQ(nbLoops, 1);
}

// Looks up the offset of a vertex by its x and y. With `hasBarValues`, all bars have the value 0.
struct VariableRule : Rule {
  std::map<std::pair<double, double>, std::vector<double>> offsets;  // by position: the offsets of its vertices
  bool hasBarValues = false;

  unsigned char IsOffsetConstant() override { return 0; }
  unsigned char GetVertexOffset(ZEOPolyVertex2D* vertex, double& offset) override {
    std::vector<double>& values = offsets.at({vertex->position.GetX(), vertex->position.GetY()});
    offset = values.front();
    // Hands out the values of vertices in one place in the order of the calls. With {1, 2, 1}, the
    // second call gets 2, and after three calls the list is as before.
    std::rotate(values.begin(), values.begin() + 1, values.end());
    return 1;
  }
  unsigned char HasNoBarValues() override { return !hasBarValues; }
};

TEST(ZEOPolyOffsetOper2D, TakesOffsetsOfVertices) {
  const double pi = M_PI, slope = std::asin(0.15), steep = std::asin(0.2);
  struct Case {
    const char* name;
    Points outline;
    std::map<std::pair<double, double>, std::vector<double>> offsets;
    bool isRound, hasBarValues;
    double area;
  };
  // For the hull, the tangents have the length sqrt(10 * 10 - 1.5 * 1.5) = sqrt(97.75), and the
  // arcs differ from half circles by twice the slope. In the last case, the lower side runs
  // through (0, -1) and (10, -2), so it is at -0.9 and -2.2 where it meets x = -1 and x = 12. With
  // the upper side alike, the heights are 11.8 and 14.4.
  const Case cases[] = {
      {"hull of two circles",
       MakeSlit({{0, 0}, {10, 0}}),
       {{{0, 0}, {0.5}}, {{10, 0}, {2}}},
       true,
       false,
       2.5 * std::sqrt(97.75) + 2 * (pi + 2 * slope) + 0.125 * (pi - 2 * slope)},
      {"offset 0",
       MakeSlit({{0, 0}, {10, 0}}),
       {{{0, 0}, {0}}, {{10, 0}, {2}}},
       true,
       false,
       2 * std::sqrt(96.0) + 2 * (pi + 2 * steep)},
      {"one circle holds the other", MakeSlit({{0, 0}, {1, 0}}), {{{0, 0}, {1}}, {{1, 0}, {3}}}, true, false, 9 * pi},
      {"bar without length",
       MakeSlit({{0, 0}, {10, 0}, {10, 0}}),
       {{{0, 0}, {1}}, {{10, 0}, {1, 2, 1}}},
       true,
       false,
       20 + 4.5 * pi - std::sqrt(3.0) - 2 * pi / 3},
      {"along the normals",
       MakeBox(0, 0, 10, 10),
       {{{0, 0}, {1}}, {{10, 0}, {2}}, {{10, 10}, {2}}, {{0, 10}, {1}}},
       false,
       true,
       13 * (11.8 + 14.4) / 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    ZEOPolyPolygon2D polygon;
    polygon.SetOrientationMark(1);
    AddOutline(polygon, c.outline);
    VariableRule rule;
    rule.offsets = c.offsets;
    rule.isRound = c.isRound;
    rule.hasBarValues = c.hasBarValues;
    ZEOPolyPolygon2D* offset = nullptr;
    ASSERT_EQ(ZEOPolyOffsetOper2D(polygon, tolerance, nullptr).Run(2, rule, offset), S_OK);
    const std::unique_ptr<ZEOPolyPolygon2D> owner(offset);
    const std::vector<ZEOPolyFace2D*> faces = GetFaces(*offset);
    ASSERT_EQ(faces.size(), 1u);
    EXPECT_NEAR(ZEOPolyPolygonTools2D::GetArea(faces[0]), c.area, 0.15);
  }
}

}  // namespace
