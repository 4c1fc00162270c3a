/*
 * Tests the operator that lays wires and lone points onto a polyhedral skin, solid or plane. Most
 * tests build a body and a support and pass them to Lay, which runs the operator and puts the
 * outcome into one string: two codes, the word covers if nothing of the body is left out, and a
 * length for each domain of the result. The resulting body stays in the fixture, where ExpectLinks
 * or the tests check how its cells are linked to the support. The result and the journal belong to
 * the latest run, so these checks come before the next call of Lay.
 */
#include "public/ZEOQDPolyLayDownTopOper.h"

#include <cmath>
#include <sstream>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

using support::Kind;
using Points = std::vector<ZEOMathPoint>;

namespace {

constexpr ZEOKVXJournal::Type Creation = ZEOKVXJournal::Creation, Modification = ZEOKVXJournal::Modification;

// Makes two faces that meet at x = 2, in the square from (0, 0, 0) to (4, 4, 0).
support::Triangles MakePlate() {
  support::Triangles plate = support::MakeSquare(4, 4);
  for (std::size_t i = 0; i < plate.corners.size(); ++i) {
    double sum = 0;
    for (int corner : plate.corners[i]) sum += plate.points[corner].GetX();
    // The squares have a side of 1, so the x values of a triangle's corners add up to at most 1 +
    // 2 + 2 = 5 on the left and at least 2 + 2 + 3 = 7 on the right. The face number is thus 0 or
    // 1.
    plate.groups[i] = sum > 6;
  }
  return plate;
}

class ZEOQDPolyLayDownTopOperTest : public support::OperatorTest {
 protected:
  // Makes a wire of a single edge, which runs with the wire or against it.
  ZEOBody* MakeEdge(const Points& points, short orientation) {
    ZEOListValZEOMathPoint along;
    for (const ZEOMathPoint& point : points) along.Append(point);
    // The curve gets the points in reverse order, and the edge later enters the body with
    // orientation -1. Together, the wire still runs from the first point to the last, so both
    // orientations share their expected outcomes.
    if (orientation < 0) along.Reverse();
    ZEOGeoPolyFactory& polyFactory = *ZEOGeoPolyFactory::GetPolyFactory(factory.Get());
    const ZEOQDPolyBasicToolKit kit(polyFactory, nullptr);
    ZEOVertex* start = kit.BuildPolyVertexInSpace(along[1]);
    ZEOVertex* end = points.front() == points.back() ? start : kit.BuildPolyVertexInSpace(along.Last());
    ZEOGeoPolyCurve* curve = polyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(along)));
    const ZEORawCollint orientations{orientation};
    return kit.CreateBodyFromListOfCells({kit.CreateEdge(*start, *end, *curve, 1)}, &orientations);
  }

  // The plane is z = 0 and has no border, so points beside the plate, such as (5, 5, 0), still lie
  // on it.
  ZEOBody* MakePlane() { return MakeInfinitePlane(ZEOMathPlane({1, 1, 0}, ZEOMathK)); }

  struct Options {
    double tolerance = 0;  // 0: not set
    bool duplicates = true;
    ZEOKVXJournal::Type journalType = Creation;
  };
  // Returns the two codes, whether the result covers the whole body, and the length of each domain.
  std::string Lay(ZEOBody* body, ZEOBody* support, const Options& options) {
    ZEOQDPolyLayDownTopOper* oper = ZEOCreatePolyLayDownTopOper(factory.Get(), NewTopData(), body, support);
    // This returns before result is assigned, so after a refusal, result still holds what the call
    // before left there.
    if (!oper) return "refused";
    if (options.tolerance > 0) oper->SetTolerance(options.tolerance);
    oper->SetDuplicationMode(options.duplicates);
    oper->SetJournalType(options.journalType);
    std::ostringstream text;
    result = Run(oper, [&] {
      text << oper->GetDiagnostic() << " " << oper->GetAnalysis()
           << (oper->IsResultFullyCoveringInitialBody() ? " covers:" : ":");
    });
    for (int i = 1; result && i <= result->GetNbDomains(); ++i) {
      // A domain that is a lone point has no edges and gives 0. So "2 0" is a wire of length 2 and
      // a point.
      double length = 0;
      for (ZEOCell* edge : result->GetDomain(i)->GetCells(1)) length += static_cast<ZEOEdge*>(edge)->GetLength();
      text << " " << std::round(1000 * length) / 1000;
    }
    return text.str();
  }

  // Checks that all cells of the result lie on the support, and that the edges run like their curves there.
  void ExpectLinks(const ZEOBody& support, double tolerance = 0) const {
    for (ZEOCell* vertex : result->GetCells(0)) EXPECT_TRUE(vertex->IsLyingOn(support));
    for (ZEOCell* edge : result->GetCells(1)) {
      ZEOListPtrZEOGeometry curves;
      // A failed ASSERT leaves only this method, not the test that calls it.
      ASSERT_TRUE(edge->IsLyingOn(support, nullptr, &curves));
      const auto* onSupport = ZEOKVXCast<ZEOGeoPolyCurve>(curves[1]);
      ASSERT_TRUE(onSupport);
      const ZEOGeoPolyCurve& own = *static_cast<ZEOEdge*>(edge)->GetPolyCurve();
      // Moving the ends of a very short leg onto the support can turn it, so its direction isn't
      // compared. With the default tolerance of 0, this exempts no edge.
      EXPECT_TRUE(own.GetLength() < tolerance || own.RunsLike(*onSupport));
      EXPECT_NEAR(onSupport->GetLength(), own.GetLength(), tolerance + 1e-3);
    }
  }

  ZEOBody* result = nullptr;
};

}  // namespace

// Between two vertices of the support, a wire may run on the support or not.
TEST_F(ZEOQDPolyLayDownTopOperTest, LooksAtEdgesBetweenCommonVertices) {
  // The box is a skin, so its inside is no support. The edge to (3, 4, 0) crosses a side and is 5
  // long, the one to (3, 0, 0) runs along an edge, and the one to (3, 4, 12) passes through the
  // hollow inside.
  ZEOBody* cube = MakeBody(factory, support::MakeBox({0, 0, 0}, {3, 4, 12}), support::Kind::Skin);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  const auto getVertex = [&](const ZEOMathPoint& place) -> ZEOVertex* {
    for (ZEOCell* cell : cube->GetCells(0)) {
      auto* vertex = static_cast<ZEOVertex*>(cell);
      ZEOMathPoint point;
      vertex->GetPoint(point);
      if (point.DistanceTo(place) == 0) return vertex;
    }
    return nullptr;
  };
  for (const auto& [end, outcome] : {std::pair(ZEOMathPoint(3, 4, 0), "303 403 covers: 5"),
                                     {ZEOMathPoint(3, 0, 0), "303 403 covers: 3"},
                                     {ZEOMathPoint(3, 4, 12), "301 401:"}}) {
    ZEOVertex* const ends[] = {getVertex({0, 0, 0}), getVertex(end)};
    // The edge uses the cube's own vertices, so its ends tell nothing about whether the way
    // between them lies on the cube.
    ZEOBody* wire = kit.CreateBodyFromListOfCells({kit.BuildLinearEdgeBetweenPolyVertices(ends)});
    EXPECT_EQ(Lay(wire, cube, {}), outcome);
  }
}

TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresOnMeshes) {
  // The plate ends at x = 4, so the wire from 1 to 9 keeps a length of 3. The closed wire that is
  // partly beside loses 1 + 2 + 1 of its 12. What remains is joined over the wire's first point
  // into one piece, from (4, 3, 0) over (1, 3, 0) and (1, 1, 0) to (4, 1, 0): 3 + 2 + 3 = 8.
  const struct {
    const char* name;
    Points wire;
    // 0 leaves the operator's own tolerance in place. A height of 0.001003 still passes with it,
    // while heights of 0.01 to 0.02 pass only with the 0.03 set by a case.
    double tolerance;
    const char* outcome;
    // The place where the first piece must start. Its default is read from wire, so wire has to be
    // declared before it.
    ZEOMathPoint start = wire.front();
  } cases[] = {
      {"inside a face", {{0.3, 0.2, 0}, {1.3, 3.7, 0}}, 0, "303 403 covers: 3.64"},
      {"across the edge", {{1, 0.5, 0}, {3, 0.5, 0}}, 0, "303 403 covers: 2"},
      {"along the edge", {{2, 0.5, 0}, {2, 4, 0}}, 0, "303 403 covers: 3.5"},
      {"to the edge and along it", {{1, 1, 0}, {2, 1, 0}, {2, 3, 0}}, 0, "303 403 covers: 3"},
      {"partly beside", {{1, 1, 0}, {9, 1, 0}}, 0, "304 406: 3"},
      {"away and back again", {{3, 1, 0}, {5, 1, 0}, {5, 2, 0}, {3, 2, 0}}, 0, "304 404: 1 1"},
      {"closed", {{1, 1, 0}, {3, 1, 0}, {3, 3, 0}, {1, 3, 0}, {1, 1, 0}}, 0, "303 403 covers: 8"},
      {"closed, partly beside", {{1, 1, 0}, {5, 1, 0}, {5, 3, 0}, {1, 3, 0}, {1, 1, 0}}, 0, "304 406: 8", {4, 3, 0}},
      {"there and half back", {{1, 1, 0}, {3, 1, 0}, {2, 1, 0}}, 0, "303 403 covers: 3"},
      {"over its own end, then beside", {{1, 1, 0}, {5, 1, 0}, {4, 1, 0}}, 0, "304 406: 3"},
      {"a leg within the tolerance",
       {{1, 3, 0}, {1.99, 4, 0}, {2.01, 4, 0}, {2.01, 1, 0}},
       0.03,
       "303 403 covers: 4.427"},
      {"above, within the tolerance", {{1, 0.5, 0.01}, {3, 0.5, 0.02}}, 0.03, "303 403 covers: 2"},
      {"above, a hair more than the resolution", {{1, 0.5, 0.001003}, {3, 0.5, 0.001003}}, 0, "303 403 covers: 2"},
      {"above", {{1, 0.5, 0.01}, {3, 0.5, 0.02}}, 0, "301 401:"},
  };
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  for (const auto& each : cases) {
    for (const int form : {0, 1, -1}) {  // an edge for each leg, one for all, one that runs against the wire
      SCOPED_TRACE(testing::Message() << each.name << ", form " << form);
      ZEOBody* wire = form == 0 ? support::MakeWire(factory, each.wire) : MakeEdge(each.wire, form);
      const ZEOListPtrZEOCell sources = wire->GetCells(1);
      const int nbObjects = factory->GetNbObjects();
      EXPECT_EQ(Lay(wire, plate, {.tolerance = each.tolerance}), each.outcome);
      EXPECT_EQ(code, result ? S_OK : S_FALSE);
      EXPECT_TRUE(result || factory->GetNbObjects() == nbObjects);
      if (!result) continue;

      const auto& first = static_cast<ZEOWire&>(*result->GetDomain(1));
      ZEOMathPoint start;
      first.GetVertex(0)->GetPoint(start);
      // A closed wire has no distinct first vertex, so its start isn't compared.
      EXPECT_TRUE(first.IsClosed() || start.DistanceTo(each.start) < 1e-9);
      ExpectLinks(*plate, each.tolerance);
      for (ZEOCell* edge : result->GetCells(1)) {
        const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*edge);
        EXPECT_TRUE(std::any_of(sources.begin(), sources.end(), [&](ZEOCell* cell) { return origins.Locate(cell); }));
      }
    }
  }
}

// The wire touches corners and edges of posts. At these points, the floor has no vertices or edges.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresOnAFloorBetweenPosts) {
  // The wire past a corner follows x + y = 5 and meets two corners of the first post, (2, 3) and
  // (3, 2). The wire over the rim leaves the floor at y = 9 and keeps 9 - 3 = 6.
  support::Triangles mesh = support::MakeSquare(9);
  for (const double x : {2, 5}) mesh.Append(support::MakeBox({x, 2, 0}, {x + 1, 3, 4}));
  ZEOBody* body = support::MakeBody(factory, mesh, Kind::Skin);
  const struct {
    const char* name;
    Points wire;
    const char* outcome;
  } cases[] = {{"from corner to corner", {{3, 3, 0}, {5, 3, 0}}, "303 403 covers: 2"},
               {"from a corner to the floor", {{3, 3, 0}, {4, 5, 0}}, "303 403 covers: 2.236"},
               {"from edge to edge", {{3, 2.5, 0}, {5, 2.3, 0}}, "303 403 covers: 2.01"},
               {"past a corner", {{1, 4, 0}, {4, 1, 0}}, "303 403 covers: 4.243"},
               {"from a corner over the rim", {{6, 3, 0}, {6, 12, 0}}, "304 406: 6"},
               {"up a post", {{4, 2, 0}, {5, 2, 0}, {5, 2, 3}}, "303 403 covers: 4"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    EXPECT_EQ(Lay(support::MakeWire(factory, each.wire), body, {}), each.outcome);
    ExpectLinks(*body, 0);
  }
}

// Of many faces, only those around the wire are read. The box around the wire ends inside faces, on edges, or beside
// the skin.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresOnSkinsOfManyFaces) {
  // Here each unit square is a face of its own. The wire over the border keeps 12 - 10.5 = 1.5.
  ZEOBody* tiles = support::MakeBody(factory, support::MakeSquare(12, 12, 1), Kind::Skin);
  const struct {
    const char* name;
    Points wire;
    const char* outcome;
  } cases[] = {{"inside a face", {{1.2, 1.2, 0}, {1.7, 1.2, 0}}, "303 403 covers: 0.5"},
               {"across edges", {{1.5, 1.5, 0}, {4.5, 1.5, 0}, {4.5, 3.5, 0}}, "303 403 covers: 5"},
               {"along edges", {{1, 1, 0}, {4, 1, 0}, {4, 3, 0}}, "303 403 covers: 5"},
               {"over the border", {{10.5, 2, 0}, {14, 2, 0}}, "304 406: 1.5"},
               {"beside", {{13, 2, 0}, {14, 2, 0}}, "301 401:"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    EXPECT_EQ(Lay(support::MakeWire(factory, each.wire), tiles, {}), each.outcome);
    if (result) ExpectLinks(*tiles);
  }
}

// The wire runs from beside the plate over the left face, along the edge between the faces, and into the right face.
TEST_F(ZEOQDPolyLayDownTopOperTest, PiecesLieOnTheCellsUnderThem) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  for (const short orientation : {1, -1}) {
    // The part from x = -1 to 0 is lost. What remains is 2 up to the edge between the faces, 3
    // along it, 1 along the border y = 4, and 2 into the right face.
    EXPECT_EQ(Lay(MakeEdge({{-1, 1, 0}, {2, 1, 0}, {2, 4, 0}, {3, 4, 0}, {3, 2, 0}}, orientation), plate, {}),
              "304 406: 8");
    const auto& wire = static_cast<ZEOWire&>(*result->GetDomain(1));
    const auto getSupport = [&](const ZEOCell* cell) {
      ZEOListPtrZEOCell supports;
      cell->IsLyingOn(*plate, &supports);
      return supports.Size() == 1 ? supports[1] : nullptr;
    };
    ASSERT_EQ(wire.GetNbEdges(), 4);
    const ZEOCell *left = getSupport(wire.GetEdge(1)), *right = getSupport(wire.GetEdge(4));
    ZEOMathPoint inLeft;
    left->GetInnerPoint(inLeft);
    EXPECT_LT(inLeft.GetX(), 2);
    EXPECT_NE(left, right);
    // Even a piece along the common edge is linked to a face, not to that edge. Both faces contain
    // it, so either is right.
    EXPECT_THAT(getSupport(wire.GetEdge(2)), testing::AnyOf(left, right));
    EXPECT_EQ(getSupport(wire.GetEdge(3)), right);
    // A vertex is linked to the smallest cell at its place: (0, 1, 0) and (3, 4, 0) to border
    // edges, (2, 1, 0) to the edge between the faces, (2, 4, 0) to a vertex, and (3, 2, 0) to a
    // face.
    const short dimensions[] = {1, 1, 0, 1, 2};
    for (int rank = 0; rank <= 4; ++rank) EXPECT_EQ(getSupport(wire.GetVertex(rank))->GetDimension(), dimensions[rank]);
  }
}

// The wire enters over the border at x = 0 and cuts the plate in two only if it also leaves over a
// border. Otherwise its last vertex is a loose end, even on the edge between the faces.
TEST_F(ZEOQDPolyLayDownTopOperTest, TellsWhetherTheSupportIsCutThrough) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  for (const double end : {9.0, 3.0, 2.0}) {  // beyond the plate, in a face, on the edge between the faces
    ZEOBody* wire = support::MakeWire(factory, {{-1, 1, 0}, {end, 1, 0}});
    ZEOQDPolyLayDownTopOper* oper = ZEOCreatePolyLayDownTopOper(factory.Get(), NewTopData(), wire, plate);
    Run(oper, [&] {
      ZEOListPtrZEOCell looseEnds;
      ZEOListPtrZEODomain wires;
      EXPECT_EQ(oper->IsResultDisconnectingTargetBody(looseEnds, wires), end > 4);
      EXPECT_EQ(looseEnds.Size(), end < 4);
    });
  }
}

TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresOnSolids) {
  // The cube reaches from -5 to 5, so the wire runs over the top, down a side and back below: 5 +
  // 10 + 5 = 20.
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(10));
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 5}, {5, 0, 5}, {5, 0, -5}, {0, 0, -5}});
  EXPECT_EQ(Lay(wire, cube, {}), "303 403 covers: 20");
  ExpectLinks(*cube);

  // The third point is moved to the rim, over bars of the side that the wire doesn't come near.
  ZEOBody* cylinder = support::MakeBody(factory, support::MakeCylinder(5, 10, 122));
  // The points lie up to about 0.039 inside the radius of 5, which only the tolerance of 0.05
  // makes up for. The legs measure about 0.238 and 0.026.
  wire = MakeEdge({{-1.29886, -4.78998, 0.07594}, {-1.07302, -4.86216, 0.05265}, {-1.06562, -4.84553, 0.03343}}, 1);
  EXPECT_EQ(Lay(wire, cylinder, {.tolerance = 0.05}), "303 403 covers: 0.265");
}

// Two sheets of different heights end along one line. The ends of the wire lie on different ones.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresWhereSheetsMeet) {
  support::Triangles sheets;
  sheets.points = {{0, 0, 0}, {3, 0, 0}, {3, 0, 5}, {0, 0, 5}, {0, 0, 0}, {0, 3, 0}, {0, 3, 7}, {0, 0, 7}};
  sheets.AddQuad(0, 1, 2, 3, 0);
  sheets.AddQuad(4, 5, 6, 7, 1);
  // From z = 6 to 5, only the sheet of height 7 is under the wire. From 5 to 1, both sheets end
  // there, each with corners of its own.
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 6}, {0, 0, 1}});
  EXPECT_EQ(Lay(wire, support::MakeBody(factory, sheets, Kind::Skin), {}), "303 403 covers: 5");
}

// A plane has no bars, so wires are only cut at their points.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresOnPlanes) {
  // A height of 0.001 still counts as in the plane. The wire through the plane meets it only at
  // (1, 0, 0), and a single point of a wire gives no piece.
  const struct {
    const char* name;
    Points wire;
    const char* outcome;
  } cases[] = {
      {"in the plane", {{0, 0, 0}, {3, 0, 0}, {3, 4, 0.001}}, "303 403 covers: 7"},
      {"half in the plane", {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {3, 4, 1}}, "304 406: 3"},
      {"away and back again", {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {2, 0, 1}, {2, 0, 0}, {3, 0, 0}}, "304 404: 1 1"},
      {"through the plane", {{0, 0, -1}, {1, 0, 0}, {2, 0, 1}}, "301 401:"},
      {"beside", {{0, 0, 1}, {1, 0, 1}}, "301 401:"},
  };
  ZEOBody* plane = MakePlane();
  for (const auto& each : cases) {
    for (const int form : {0, 1, -1}) {
      SCOPED_TRACE(testing::Message() << each.name << ", form " << form);
      ZEOBody* wire = form == 0 ? support::MakeWire(factory, each.wire) : MakeEdge(each.wire, form);
      EXPECT_EQ(Lay(wire, plane, {}), each.outcome);
      if (!result) continue;
      ExpectLinks(*plane);
    }
  }
}

TEST_F(ZEOQDPolyLayDownTopOperTest, LaysPoints) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  // On the plate, these lie inside a face, on the edge between the faces, at a vertex, and beside
  // the border. On the plane, all four have a place.
  const Points points{{1, 1.5, 0}, {2, 1.5, 0.0005}, {2, 4, 0}, {5, 5, 0}};
  // The variable hides the namespace of the same name, but not in front of "::", where the
  // compiler ignores variables. So support::MakeLoneVertices still works below.
  for (ZEOBody* support : {plate, MakePlane()}) {
    ZEOBody* body = support::MakeLoneVertices(factory, points);
    EXPECT_EQ(Lay(body, support, {.journalType = Modification}),
              support == plate ? "304 405: 0 0 0" : "303 403 covers: 0 0 0 0");
    const ZEOListPtrZEOCell lost = body->GetCells(0);
    EXPECT_EQ(journal->IsDeleted(lost[4]), support == plate);
    const short dimensions[] = {2, 1, 0, 2};
    for (int i = 1; i <= result->GetNbDomains(); ++i) {
      ZEOListPtrZEOCell supports;
      EXPECT_TRUE(result->GetDomain(i)->GetCell(1)->IsLyingOn(*support, &supports));
      EXPECT_EQ(supports[1]->GetDimension(), support == plate ? dimensions[i - 1] : 2);
    }
  }
}

TEST_F(ZEOQDPolyLayDownTopOperTest, LaysWiresWithPoints) {
  for (ZEOBody* support : {support::MakeBody(factory, MakePlate(), Kind::Skin), MakePlane()}) {
    const struct {
      // These are the z values of the wire's last point and of the lone point. With an end of 1,
      // the second leg rises from the support and only the first, of length 1, remains. The second
      // code is 406 if just a part of the wire is lost, but 405 once the whole point is lost,
      // whether or not the wire is cut too.
      double end, height;
      const char* outcome;
    } cases[] = {{0, 0, "303 403 covers: 2 0"}, {0, 1, "304 405: 2"}, {1, 0, "304 406: 1 0"}, {1, 1, "304 405: 1"}};
    for (const auto& [end, height, outcome] : cases) {
      ZEOBody* body = support::MakeWire(factory, {{1, 1, 0}, {2, 1, 0}, {3, 1, end}});
      body->AddDomain(*support::MakeLoneVertices(factory, {{1, 2, height}})->GetDomain(1));
      EXPECT_EQ(Lay(body, support, {}), outcome);
      for (ZEOCell* cell : result->GetCells()) EXPECT_TRUE(cell->IsLyingOn(*support));
    }
  }
}

TEST_F(ZEOQDPolyLayDownTopOperTest, RefusesWhatItCannotLay) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  ZEOBody* wire = support::MakeWire(factory, {{1, 1, 0}, {2, 1, 0}});
  ZEOBody* exactWire = support::MakeExactWire(factory, {{1, 1, 0}, {2, 1, 0}});
  const std::pair<ZEOBody*, ZEOBody*> cases[] = {
      {nullptr, plate}, {wire, nullptr}, {plate, plate}, {exactWire, plate}, {wire, exactWire}};
  for (const auto& [body, support] : cases) EXPECT_EQ(Lay(body, support, {}), "refused");
  // There is nothing to lay.
  EXPECT_EQ(Lay(ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody(), plate, {}), "301 401:");
}

// Exact points are converted to polyhedral ones first.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysExactPoints) {
  ZEOBody* body = factory->CreateBody();
  ZEOVertexInVolume* domain = factory->CreateVertexInVolume();
  ZEOVertex* vertex = factory->CreateVertex();
  vertex->SetGeometry(factory->CreateCartesianPoint({1, 1.5, 0}));
  domain->AddCell(*vertex, 1);
  body->AddDomain(*domain);
  EXPECT_EQ(Lay(body, support::MakeBody(factory, MakePlate(), Kind::Skin), {}), "303 403 covers: 0");
  // The journal must lead from the exact vertex, which is the one the caller knows, straight to a
  // cell of the result.
  const ZEOListPtrZEOGeometry images = journal->GetLasts(*vertex);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*images[1])));
}

// Without copies, the wire itself is linked to the support, so the next run has nothing to do.
TEST_F(ZEOQDPolyLayDownTopOperTest, LaysTheBodyItself) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  ZEOBody* wire = support::MakeWire(factory, {{0.5, 1, 0}, {1.5, 1, 0}});
  EXPECT_EQ(Lay(wire, plate, {}), "303 403 covers: 1");
  // The first run works on copies, so the given wire gets no links. The second one links the cells
  // of the wire itself and returns it.
  EXPECT_NE(result, wire);
  EXPECT_FALSE(wire->GetCells(1)[1]->IsLyingOn(*plate));
  EXPECT_EQ(Lay(wire, plate, {.duplicates = false}), "303 403 covers: 1");
  EXPECT_EQ(result, wire);
  // Copies are allowed again, but a wire that already lies on the plate isn't copied. It comes
  // back itself, with codes of its own.
  EXPECT_EQ(Lay(wire, plate, {}), "302 402 covers: 1");
  EXPECT_EQ(result, wire);
  for (const Item& item : GetItems()) EXPECT_EQ(item.type, ZEOKVXJournal::Keeping);
  EXPECT_EQ(GetItems().size(), 3u);
}

// A wire that consists of edges of the support already lies on it.
TEST_F(ZEOQDPolyLayDownTopOperTest, CopiesWiresOfTheSupport) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOCell* edge = plate->GetCells(1)[1];
  // The wire holds the plate's own edge. So the result must be another body in both modes, with an
  // edge that lies on the plate's edge.
  ZEOBody* wire = kit.CreateBodyFromListOfCells({edge});
  for (const bool duplicates : {true, false}) {
    Lay(wire, plate, {.duplicates = duplicates});
    ASSERT_TRUE(result);
    EXPECT_NE(result, wire);
    EXPECT_TRUE(result->GetCells(1)[1]->IsLyingOn(*edge));
  }
}

// The journal leads from an edge to its pieces, whatever the type of its items.
TEST_F(ZEOQDPolyLayDownTopOperTest, TellsWhatBecameOfTheEdges) {
  ZEOBody* plate = support::MakeBody(factory, MakePlate(), Kind::Skin);
  // On the plate, the edge from x = 1 to 5 is cut between the faces at x = 2 and ends at the
  // border x = 4, which makes two pieces. Nothing cuts it on the plane. The second edge is beside
  // the plate, or touches the plane only with its start.
  const struct {
    ZEOBody* support;
    Points wire;  // two edges: pieces of the first one, nothing of the second
    int nbPieces;
  } cases[] = {{plate, {{1, 1, 0}, {5, 1, 0}, {6, 1, 0}}, 2}, {MakePlane(), {{1, 1, 0}, {5, 1, 0}, {6, 1, 1}}, 1}};
  for (const auto& [support, points, nbPieces] : cases) {
    for (const ZEOKVXJournal::Type type : {Creation, Modification}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", pieces " << nbPieces);
      ZEOBody* wire = support::MakeWire(factory, points);
      const ZEOListPtrZEOCell edges = wire->GetCells(1);
      Lay(wire, support, {.journalType = type});
      const ZEOListPtrZEOGeometry images = journal->GetLasts(*edges[1]);
      int nbEdges = 0;  // besides the vertex where the last piece ends
      for (ZEOGeometry* image : images) {
        EXPECT_TRUE(result->IsHolding(static_cast<ZEOCell&>(*image)));
        // The cast gives null for a vertex, so only edges are counted.
        nbEdges += ZEOKVXCast<ZEOEdge>(image) != nullptr;
      }
      EXPECT_EQ(nbEdges, nbPieces);
      EXPECT_EQ(journal->GetLasts(*edges[2]).Size(), 0);
    }
  }
}
