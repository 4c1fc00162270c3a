/*
 * Checks the polygon structure and some tools on it: loops built bar by bar, wires found among
 * loose bars, the turning sense of points and the smallest circle around vertices. The structural
 * tests build a polygon with the shared helpers and then compare what the iterators return with
 * the bars that went in. The numeric tests go through tables that include degenerate input, such
 * as no points, repeated points and points nearly in line.
 */
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

#include <gmock/gmock.h>

#include <cmath>

#include "Polygons.h"
#include "ZEOPolygonalTools/ZEOPolyMinimumEnclosingCircle2D.h"

using testing::ElementsAre;

namespace {

// An open wire is a loop that runs there and back, with separate vertices for the way back.
TEST(ZEOPolyPolygon2D, GrowsLoopsByHand) {
  ZEOPolyPolygon2D polygon;
  ZEOPolyFace2D* face = AddOutline(polygon, {{0, 0}, {1, 0}, {2, 0}, {1, 0}});
  ZEOPolyLoop2D* loop = nullptr;
  ASSERT_EQ(Poly::GetOuterLoop(face, loop), S_OK);
  EXPECT_EQ(ZEOPolyPolygonTools2D::GetFace(loop), face);

  ZEOPolyLoopBarIter2D bars(loop);
  std::vector<double> places;
  ZEOPolyVertex2D *start, *from, *to;
  ZEOPolyBar2D* before = nullptr;
  while (ZEOPolyBar2D* bar = bars.Next(start)) {
    places.push_back(start->position.GetX());
    ZEOPolyBar2D* previous = nullptr;
    EXPECT_EQ(ZEOPolyPolygonTools2D::PreviousBar(loop, bar, start, previous), S_OK);
    // The first bar has no predecessor in this walk yet, so only the later ones are compared.
    if (before) {
      EXPECT_EQ(previous, before);
    }
    before = bar;
  }
  EXPECT_THAT(places, ElementsAre(0, 1, 2, 1));
  bars.Reset();
  ZEOPolyBar2D* first = bars.Next(start);
  ZEOPolyPolygonTools2D::GetVertices(first, from, to);
  EXPECT_EQ(start, from);

  // Loops can use a bar once in each direction, and only from one of its ends.
  ZEOPolyLoop2D *back, *refused;
  // The outer loop already uses this bar from its start, so a second loop is refused there. From
  // the other end it is accepted, and it then lies on the right of the bar, with the outer loop on
  // the left.
  EXPECT_EQ(polygon.AddLoop(from, first, refused), E_FAIL);
  EXPECT_EQ(polygon.AddLoop(nullptr, first, refused), E_FAIL);
  EXPECT_EQ(polygon.AddLoop(to, first, back), S_OK);
  ZEOPolyLoop2D *left, *right;
  ZEOPolyPolygonTools2D::GetLoops(first, left, right);
  EXPECT_EQ(left, loop);
  EXPECT_EQ(right, back);
}

// A box with a bar that dangles from a corner, and a closed ring beside it.
TEST(ZEOPolyPolygon2D, WalksWires) {
  ZEOPolyPolygon2D polygon;
  const auto box = AddWire(polygon, MakeBox(0, 0, 1, 1));
  const auto tail = AddWire(polygon, {{-2, 0}, {-1, 0}}, false);
  const auto ring = AddWire(polygon, MakeBox(5, 0, 6, 1));
  ZEOPolyBar2D* link;
  // Makes three bars meet at this corner, so wires end there. The box stays a closed wire of its
  // own that now starts at the corner, and the link continues the tail as an open wire.
  polygon.AddBar(box[2]->GetStart(), tail[0]->GetEnd(), link);
  ZEOPolyWireIter2D wires(polygon);
  std::vector<std::vector<ZEOPolyBar2D*>> found;
  std::vector<int> isClosed;
  while (ZEOPolyWire2D* wire = wires.Next()) {
    isClosed.push_back(Poly::IsClosed(wire));
    found.emplace_back();
    ZEOPolyWireBarIter2D bars(wire);
    ZEOPolyVertex2D* start;
    while (ZEOPolyBar2D* bar = bars.Next(start)) found.back().push_back(bar);
  }
  EXPECT_THAT(isClosed, ElementsAre(1, 0, 1));
  EXPECT_THAT(found, ElementsAre(ElementsAre(box[2], box[3], box[0], box[1]), ElementsAre(tail[0], link),
                                 testing::ElementsAreArray(ring)));
}

TEST(ZEOPolyPolygonTools2D, TellsTheTurningSense) {
  const ZEOPolyExactArithmetic exact(2);
  struct Case {
    Points points;
    int sense;
  };
  // The fourth case has a point just one rounding step above the diagonal through the other two,
  // and still has to count as a left turn. Points that run there and back, or fewer than three,
  // have no sense and give 0.
  const Case cases[] = {
      {MakeBox(1e6, 0, 1e6 + 1e-3, 1), 1},
      {{{0, 0}, {0, 1}, {1, 1}, {1, 0}}, -1},
      {{{0, 0}, {1, 1}, {2, 2}, {1, 1}}, 0},
      {{{0.1, 0.1}, {0.3, 0.3}, {0.2, std::nextafter(0.2, 1)}}, 1},
      {{{0, 0}, {1, 0}}, 0},
      {{}, 0},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(ZEOPolyPolygonTools2D::ArePointsTurningCCW(c.points.data(), int(c.points.size()), exact), c.sense);
  }
}

TEST(ZEOPolyMinimumEnclosingCircle2D, HoldsAllVertices) {
  struct Case {
    Points points;
    ZEOMathPoint2D centre;
    double radius;
  };
  Points disc;
  for (int i = 0; i < 1000; ++i) {
    // Every third point lies on the circle of radius 2 and the others inside it, so the expected
    // circle is known. The centre is far from the origin, where coordinates have fewer digits left
    // for the small differences.
    const double radius = i % 3 ? 2.0 * i / 1000 : 2;
    disc.emplace_back(1e5 + radius * std::cos(i), radius * std::sin(i));
  }
  const Case cases[] = {
      {{{3, 4}}, {3, 4}, 0},
      {{{0, 0}, {4, 0}, {1, 0}, {4, 0}}, {2, 0}, 2},
      {{{0, 0}, {4, 0}, {2, 1}}, {2, 0}, 2},
      {{{-1, 0}, {1, 0}, {0, 1}, {0, -1}, {0.5, 0.5}}, {0, 0}, 1},
      {disc, {1e5, 0}, 2},
  };
  ZEOMathPoint2D centre;
  double radius = 0;
  for (const Case& c : cases) {
    ZEOPolyPolygon2D polygon;
    for (const ZEOMathPoint2D& point : c.points) {
      ZEOPolyVertex2D* vertex;
      polygon.AddVertex(point, vertex);
    }
    ASSERT_EQ(ZEOPolyMinimumEnclosingCircle2D(polygon).Run(1e-9, centre, radius), S_OK);
    EXPECT_NEAR(radius, c.radius, 1e-4);
    EXPECT_LT(centre.DistanceTo(c.centre), 1e-3);
    // There is no tolerance here: the radius has to include the rounding errors, so that no vertex
    // is left outside.
    for (const ZEOMathPoint2D& point : c.points) EXPECT_LE(centre.DistanceTo(point), radius);
  }
  // Without vertices there is no circle, and the run has to fail.
  EXPECT_EQ(ZEOPolyMinimumEnclosingCircle2D(ZEOPolyPolygon2D()).Run(1e-9, centre, radius), E_FAIL);
}

}  // namespace
