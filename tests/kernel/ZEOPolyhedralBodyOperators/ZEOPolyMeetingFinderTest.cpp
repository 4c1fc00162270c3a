#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"

#include <gmock/gmock.h>

#include <numbers>
#include <set>
#include <tuple>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "support/Bodies.h"
#include "support/Walls.h"

using support::Kind;
using support::Triangles;

TEST(ZEOPolyMeetingFinder, TellsHowDeep) {
  // A triangle whose tip hangs above, on or below a floor.
  const struct {
    double height;
    int kind;  // 0: no meeting
    double depth;
  } cases[] = {{0.3, 0, 0},
               {0.0004, ZEOPolyMeeting::Contact, -0.0004},
               {0, ZEOPolyMeeting::Contact, 0},
               {-0.0004, ZEOPolyMeeting::Contact, 0},
               {-0.3, ZEOPolyMeeting::Crossing, 0.3}};
  for (const auto& [height, kind, depth] : cases) {
    SCOPED_TRACE(height);
    Triangles scene;
    for (const ZEOMathPoint& p : {ZEOMathPoint(0, 0, 0), {9, 0, 0}, {0, 9, 0}, {2, 2, height}, {3, 2, 5}, {2, 3, 5}})
      scene.AddPoint(p);
    scene.AddTriangle(0, 1, 2, 0);
    scene.AddTriangle(3, 4, 5, 1);
    const ZEORef<ZEOPolyBody> body = support::MakePolyBody(scene.Turn(ZEOMathVector(1, 2, 3), 1), Kind::Skin);
    ZEOPolyMeetingFinder finder{ZEOTolerance()};
    finder.SetWithContacts(1);
    ASSERT_EQ(finder.Run(*body), kind ? S_FALSE : S_OK);
    if (!kind) continue;
    ASSERT_EQ(finder.GetMeetings().size(), 1);
    const ZEOPolyMeeting& meeting = finder.GetMeetings().front();
    EXPECT_EQ(meeting.cell[0], body->GetFace(1));
    EXPECT_EQ(meeting.cell[1], body->GetFace(2));
    EXPECT_EQ(std::pair(meeting.element[0], meeting.element[1]), std::pair(1, 1));
    EXPECT_EQ(meeting.kind, kind);
    EXPECT_NEAR(meeting.depth, depth, 1e-9);
    finder.SetWithContacts(0);
    EXPECT_EQ(finder.Run(*body), kind == ZEOPolyMeeting::Crossing ? S_FALSE : S_OK);
  }
}

// Two walls of columns, each with a bar where the other one passes. The second wall may be so short that it only meets
// the ends of the other's long bars.
TEST(ZEOPolyMeetingFinder, FindsWallsThatCrossAlongTheirBars) {
  const auto addWall = [](Triangles& scene, const ZEOMathVector& way, int nbColumns, double from, double low,
                          int group) {
    const int first = static_cast<int>(scene.points.size());
    for (int k = 0; k <= nbColumns; ++k)
      for (const double z : {low, 10.0})
        scene.AddPoint(ZEOMathPoint(0, 0, z) + (from + (2 - from) * k / nbColumns) * way);
    for (int k = first; k < first + 2 * nbColumns; k += 2) scene.AddQuad(k, k + 2, k + 3, k + 1, group);
  };
  for (const int nbColumns : {2, 4, 16})
    for (const double low : {0.0, 5.0, 9.0, 9.9})
      for (const double from : {-2.0, 0.0}) {  // from 0, the walls only touch
        SCOPED_TRACE(testing::Message() << nbColumns << " columns from " << low << " and " << from);
        Triangles scene;
        addWall(scene, {1, 0, 0}, nbColumns, -2, 0, 0);
        addWall(scene, {0, 1, 0}, nbColumns, from, low, 1);
        const ZEORef<ZEOPolyBody> body = support::MakePolyBody(scene.Turn(ZEOMathVector(1, 2, 3), 1), Kind::Skin);
        EXPECT_EQ(ZEOPolyMeetingFinder{ZEOTolerance()}.Run(*body), from < 0 ? S_FALSE : S_OK);
      }
}

// A wall stands on the border of a floor, beside a blunt corner of one of the floor's triangles.
TEST(ZEOPolyMeetingFinder, FindsNoCrossingAtABluntCorner) {
  Triangles floor;
  for (const ZEOMathPoint& p : {ZEOMathPoint(0, 0, 0), {-40, -1, 0}, {40, -1, 0}, {5, 1, 0}, {-5, 1, 0}})
    floor.AddPoint(p);
  floor.AddTriangle(0, 1, 2, 0);
  floor.AddTriangle(0, 2, 3, 0);
  floor.AddTriangle(0, 4, 1, 0);
  const Triangles scene = support::MakeWalls({{0, 0}, {5, 1}}, -5, 5).Append(floor);
  EXPECT_EQ(ZEOPolyMeetingFinder{ZEOTolerance()}.Run(*support::MakePolyBody(scene, Kind::Skin)), S_OK);
}

// The result doesn't depend on how the work is divided among threads.
TEST(ZEOPolyMeetingFinder, GivesTheSameEachTime) {
  Triangles spheres = support::MakeSphere(10, 20000);
  spheres.Append(Triangles(spheres).Move(3, 4, 5));
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(spheres, Kind::Skin);
  std::vector<std::tuple<int, int, double>> first;
  for (int run = 0; run < 5; ++run) {
    ZEOPolyMeetingFinder finder{ZEOTolerance()};
    ASSERT_EQ(finder.Run(*body), S_FALSE);
    std::vector<std::tuple<int, int, double>> meetings;
    for (const ZEOPolyMeeting& m : finder.GetMeetings()) meetings.emplace_back(m.element[0], m.element[1], m.depth);
    if (run == 0) first = meetings;
    EXPECT_GT(meetings.size(), 100);
    EXPECT_EQ(meetings, first);
  }
}

// Sheets that meet at an axis with vertices of their own are all in contact with each other. To keep the list short,
// each one is only reported with the next ones, and with all that overlap it.
TEST(ZEOPolyMeetingFinder, TellsNeighboursAroundAnAxis) {
  constexpr int NbSheets = 1000;
  Triangles sheets;
  for (int i = 0; i <= NbSheets; ++i) {
    const double angle = 2 * std::numbers::pi * (i % NbSheets) / NbSheets, x = 9 * std::cos(angle),
                 y = 9 * std::sin(angle);
    const int first = sheets.AddPoint({0, 0, 0});
    for (const ZEOMathPoint& p : {ZEOMathPoint(x, y, 0), {x, y, 5}, {0, 0, 5}}) sheets.AddPoint(p);
    sheets.AddQuad(first, first + 1, first + 2, first + 3, i);
  }
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(sheets.Turn(ZEOMathVector(1, 2, 3), 1), Kind::Skin);
  ZEOPolyMeetingFinder finder{ZEOTolerance()};
  finder.SetWithContacts(1);
  ASSERT_EQ(finder.Run(*body), S_FALSE);
  std::set<std::pair<int, int>> contacts, overlaps;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings())
    (meeting.kind == ZEOPolyMeeting::Contact ? contacts : overlaps)
        .emplace(meeting.cell[0]->GetCellTag(), meeting.cell[1]->GetCellTag());
  const int first = body->GetFace(1)->GetCellTag();
  EXPECT_THAT(overlaps, testing::ElementsAre(std::pair(first, first + NbSheets)));
  for (int i = 0; i < NbSheets; ++i) EXPECT_TRUE(contacts.contains({first + i, first + i + 1})) << i;
  EXPECT_LT(contacts.size(), 5u * NbSheets);
}

// The sheets have no common vertices, and each touches something. Two walls cross each other in the same axis.
TEST(ZEOPolyMeetingFinder, TellsWallsThroughAnAxisWithSheetsOfManyHeights) {
  constexpr int NbSheets = 300;
  Triangles mesh;
  const auto add = [&](double angle, double length, double low, double high, int group) {
    const double x = length * std::cos(angle), y = length * std::sin(angle);
    const int first = mesh.AddPoint({0, 0, low});
    for (const ZEOMathPoint& p : {ZEOMathPoint(x, y, low), {x, y, high}, {0, 0, high}}) mesh.AddPoint(p);
    mesh.AddQuad(first, first + 1, first + 2, first + 3, group);
  };
  for (int i = 0; i < NbSheets; ++i) add(2 * std::numbers::pi * i / NbSheets, 9, 0.003 * i, 5 + 0.01 * (i % 7), i);
  for (const double angle : {0.507, 1.907}) {
    const int group = angle < 1 ? NbSheets : NbSheets + 1, start = static_cast<int>(mesh.points.size());
    add(angle, 5, 1, 4, group);
    const double x = -5 * std::cos(angle), y = -5 * std::sin(angle);
    const int low = mesh.AddPoint({x, y, 1}), high = mesh.AddPoint({x, y, 4});
    mesh.AddQuad(low, start, start + 3, high, group);
  }
  const ZEORef<ZEOPolyBody> body = support::MakePolyBody(mesh.Turn(ZEOMathVector(1, 2, 3), 1), Kind::Skin);
  ZEOPolyMeetingFinder finder{ZEOTolerance()};
  finder.SetWithContacts(1);
  ASSERT_EQ(finder.Run(*body), S_FALSE);
  std::set<std::pair<int, int>> crossings;
  std::set<int> touching;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    const int one = meeting.cell[0]->GetCellTag(), two = meeting.cell[1]->GetCellTag();
    if (meeting.kind == ZEOPolyMeeting::Crossing) crossings.emplace(one, two);
    touching.insert({one, two});
  }
  const int first = body->GetFace(1)->GetCellTag();
  EXPECT_THAT(crossings, testing::ElementsAre(std::pair(first + NbSheets, first + NbSheets + 1)));
  EXPECT_EQ(touching.size(), NbSheets + 2u);
  EXPECT_LT(finder.GetMeetings().size(), 10u * NbSheets);
}

// The end of a wire touches a bar that the wire has passed several times before.
TEST(ZEOPolyMeetingFinder, TellsWhatEachRunOverABarTouches) {
  for (const int nbTurns : {3, 50}) {
    std::vector<ZEOMathPoint> points;
    for (int turn = 0; turn < nbTurns; ++turn) points.insert(points.end(), {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}});
    points.insert(points.end(), {{9, 9, 5}, {4, 0, 5}, {4, 0, 0}});
    ZEOPolyMeetingFinder finder{ZEOTolerance()};
    finder.SetWithContacts(1);
    const ZEORef<ZEOPolyBody> wire = support::MakePolyWire(points);
    finder.Run(*wire);
    const ZEOPolyCell* last = wire->GetEdge(static_cast<int>(points.size()) - 1);
    const auto isOfLast = [last](const ZEOPolyMeeting& meeting) { return meeting.cell[1] == last; };
    EXPECT_EQ(std::ranges::count_if(finder.GetMeetings(), isOfLast), nbTurns);
  }
}

// A wire that runs over the same bars several times, and once straight back.
TEST(ZEOPolyMeetingFinder, FindsAFoldAmongManyBars) {
  for (const auto& [nbTurns, end] : {std::pair(2, 5.0), std::pair(110, 0.0)}) {
    SCOPED_TRACE(nbTurns);
    std::vector<ZEOMathPoint> points;
    for (int turn = 0; turn < nbTurns; ++turn) points.insert(points.end(), {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}});
    points.insert(points.end(), {{0, 0, 0}, {9, 0, 0}, {end, 0, 0}, {end, 0, 9}});
    ZEOPolyMeetingFinder finder{ZEOTolerance()};
    finder.SetWithContacts(1);
    ASSERT_EQ(finder.Run(*support::MakePolyWire(points)), S_FALSE);
    EXPECT_EQ(std::ranges::count(finder.GetMeetings(), ZEOPolyMeeting::Overlap, &ZEOPolyMeeting::kind), 1);
    EXPECT_LT(finder.GetMeetings().size(), 1000u);  // each run is only reported with the next one
  }
}
