/*
 * Checks which regions remain after a Boolean operation or a selection by winding number. Wires go
 * in with weights, the operation numbers the regions and drops those not wanted, and Describe
 * reads back area, loops and orientation of the kept faces. For ZEOPolyBooleanOper2D the
 * orientation found by Preprocess has to be set before Run. For ZEOPolyPolygonWNBuilder2D a rule
 * object decides on the regions, and a second run must find nothing left to change.
 */
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"

#include <gmock/gmock.h>

#include "Polygons.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonWNBuilder2D.h"

namespace {

// Returns the area and the number of loops of each face. Checks that the loops run as the polygon's orientation mark
// says.
std::vector<std::pair<double, int>> Describe(const ZEOPolyPolygon2D& polygon) {
  std::vector<std::pair<double, int>> faces;
  for (const ZEOPolyFace2D* face : GetFaces(polygon)) {
    faces.emplace_back(ZEOPolyPolygonTools2D::GetArea(face), 0);
    ZEOPolyFaceLoopIter2D loops(face);
    while (const ZEOPolyLoop2D* loop = loops.Next()) {
      Points points;
      ZEOPolyLoopBarIter2D bars(loop);
      for (ZEOPolyVertex2D* start; bars.Next(start);) points.push_back(start->position);
      // The first loop is the outer one and runs counterclockwise, later ones bound holes and run
      // clockwise. The orientation mark 2 swaps both.
      const int sense = faces.back().second++ == 0 ? 1 : -1;
      EXPECT_EQ(
          ZEOPolyPolygonTools2D::ArePointsTurningCCW(points.data(), int(points.size()), ZEOPolyExactArithmetic(2)),
          polygon.GetOrientationMark() == 2 ? -sense : sense);
    }
  }
  return faces;
}

Points Reversed(Points points) { return {points.rbegin(), points.rend()}; }

TEST(ZEOPolyBooleanOper2D, KeepsTheOutlineOfOneOrientation) {
  const Points big = MakeBox(0, 0, 6, 6), crossing = MakeBox(4, 4, 8, 8), hole = Reversed(MakeBox(1, 1, 3, 3));
  struct Case {
    const char* name;
    std::vector<Points> wires;
    int orientation;
    std::vector<std::pair<double, int>> faces;
  };
  // The boxes cover 36 + 16 - 4 = 48, and the hole takes away 4, which leaves 44. In the island
  // case the doubled hole lowers the number to 1 - 2 = -1, and the doubled island raises it to 1
  // again, so the island is kept. In the last case the lobes have the areas 4 and 1 and run
  // opposite ways; the greater one sets the orientation.
  const Case cases[] = {
      {"union with a hole", {big, crossing, hole}, 1, {{44, 2}}},
      {"clockwise", {Reversed(big), Reversed(crossing), Reversed(hole)}, -1, {{44, 2}}},
      {"apart", {big, MakeBox(7, 0, 8, 1)}, 1, {{36, 1}, {1, 1}}},
      {"island in a hole",
       {big, hole, hole, MakeBox(1.5, 1.5, 2, 2), MakeBox(1.5, 1.5, 2, 2)},
       1,
       {{32, 2}, {0.25, 1}}},
      {"the smaller lobe goes", {{{2, -2}, {2, 2}, {-1, -1}, {-1, 1}}}, 1, {{4, 1}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const ZEOPolyExactArithmetic exact(2);
    const ZEOPolyIntersectionPoint2D point(0.001);
    ZEOPolyBarDefaultIntersector2D intersector(exact, point);
    ZEOPolyBooleanOper2D boolean(exact, nullptr, intersector);
    ZEOPolyPolygon2D polygon;
    boolean.Set(polygon, 0);
    for (const Points& wire : c.wires) {
      std::vector<ZEOPolyVertex2D*> vertices(wire.size());
      // Every wire goes in under the index 0 that was passed to Set, so they all count as one
      // operand.
      for (std::size_t i = 0; i < wire.size(); ++i) boolean.AddVertex(0, wire[i], vertices[i]);
      ZEOPolyBar2D* bar;
      for (std::size_t i = 0; i < wire.size(); ++i) {
        boolean.AddBar(0, vertices[i], vertices[(i + 1) % wire.size()], bar, 1);
      }
    }
    int orientation = 0, unused;
    // Finds the prevailing orientation, 1 or -1, which decides below what Run keeps.
    EXPECT_EQ(boolean.Preprocess(orientation, unused), S_OK);
    EXPECT_EQ(orientation, c.orientation);
    boolean.SetOrientation(0, orientation);
    ASSERT_EQ(boolean.Run(3), S_OK);
    EXPECT_EQ(polygon.GetOrientationMark(), orientation == 1 ? 1 : 2);
    const auto faces = Describe(polygon);
    ASSERT_EQ(faces.size(), c.faces.size());
    for (std::size_t i = 0; i < faces.size(); ++i) {
      EXPECT_NEAR(faces[i].first, c.faces[i].first, 1e-9);
      EXPECT_EQ(faces[i].second, c.faces[i].second);
    }
    // Asking for all faces gives no more than the kept ones, so neither holes nor the unbounded
    // face are left as faces.
    EXPECT_EQ(GetFaces(polygon, 0).size(), faces.size());
  }
}

// Keeps the regions with a number from low to high, both included. It also sums up what it is
// shown, so each run needs a new object.
struct NumberRule : ZEOPolyPolygonWNBuilder2D::WindingRule {
  int low, high;
  double area = 0;  // sum of area times winding number over all regions

  NumberRule(int from, int to) : low(from), high(to) {}
  unsigned char Keep(ZEOPolyFace2D* region, int number) override {
    area += number * ZEOPolyPolygonTools2D::GetArea(region);
    return low <= number && number <= high;
  }
};

// Two boxes that overlap in a third of each, with a hole in the first and a bar of weight 0 across the second.
TEST(ZEOPolyPolygonWNBuilder2D, KeepsRegionsByTheirNumber) {
  struct Case {
    const char* name;
    int low, high, mode, keepHoles;
    std::vector<double> areas;  // of the kept faces
    int nbFaces;                // including the unbounded one and the holes
    int nbBars;
  };
  // The first box without overlap and hole has area 9 - 3 - 1 = 5, the overlap 3, and the rest of
  // the second box 6, which the bar at x = 4 divides into 3 and 3. The union has 10 bars outside
  // and 4 around the hole. Mode 3 also keeps the bars between kept regions, at x = 2, 3 and 4,
  // which makes 17.
  const Case cases[] = {
      {"union", 1, 9, 0, 0, {14}, 2, 14},
      {"union with holes", 1, 9, 0, 1, {14}, 3, 14},
      {"union, divided", 1, 9, 3, 0, {5, 3, 3, 3}, 5, 17},
      {"intersection", 2, 2, 0, 1, {3}, 2, 4},
      {"symmetric difference", 1, 1, 0, 1, {5, 6}, 4, 14},
      {"nothing", 5, 5, 3, 1, {}, 1, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    ZEOPolyPolygon2D polygon;
    polygon.SetKeepHoles(c.keepHoles);
    AddWire(polygon, MakeBox(0, 0, 3, 3));
    AddWire(polygon, MakeBox(2, 0, 5, 3));
    // With weight -1 a counterclockwise box lowers the number inside from 1 to 0, so it acts as a
    // hole.
    AddWire(polygon, MakeBox(0.5, 0.5, 1.5, 1.5), true, -1);
    AddWire(polygon, {{4, 0}, {4, 3}}, false, 0);
    // A second run on what the first one left finds the same regions.
    for (int run = 0; run < 2; ++run) {
      NumberRule rule(c.low, c.high);
      EventCounter events;
      ASSERT_EQ(ZEOPolyPolygonWNBuilder2D(ZEOPolyPolygonOverlayOptions2D(), &polygon, &events, c.mode).Run(rule), S_OK);
      if (run == 0) {
        // 5 * 1 + 3 * 2 + 6 * 1 = 17. The sum is not checked in the second run, as regions dropped
        // by the first no longer count.
        EXPECT_NEAR(rule.area, 17, 1e-9);
      } else {
        EXPECT_EQ(events.Get(), std::vector<int>(5, 0));
      }
      std::vector<double> areas;
      for (const auto& [area, nbLoops] : Describe(polygon)) areas.push_back(area);
      EXPECT_EQ(areas, c.areas);
      EXPECT_EQ(int(GetFaces(polygon, 0).size()), c.nbFaces);
      int nbBars = 0;
      // Removed bars can still turn up in the list and are told by their mark.
      for (const ZEOPolyBar2D& bar : polygon.GetBars()) nbBars += !bar.removed;
      EXPECT_EQ(nbBars, c.nbBars);
    }
  }
}

TEST(ZEOPolyPolygonWNBuilder2D, RefusesOpenOutlines) {
  ZEOPolyPolygon2D polygon;
  // Without its last side the box has two free ends. Going around such an end crosses one bar of
  // weight 1, so no consistent winding number exists and Run must fail.
  AddWire(polygon, MakeBox(0, 0, 1, 1), false);
  ZEOPolyPolygonWNBuilder2D::WindingRule rule;
  EXPECT_EQ(ZEOPolyPolygonWNBuilder2D(ZEOPolyPolygonOverlayOptions2D(), &polygon).Run(rule), E_FAIL);
}

}  // namespace
