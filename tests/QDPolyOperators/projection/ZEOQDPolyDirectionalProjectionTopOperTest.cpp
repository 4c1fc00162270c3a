/*
 * Projects wires and points along a direction onto sheets, solids, wires and planes, and checks
 * the outcome as a short text. A helper creates the operator, turns distances on, applies the
 * options of the test, runs it and writes the length and distance of each resulting domain. The
 * resulting body stays in the fixture, where the tests look up its sources, its support on the
 * target and its direction. Where nothing results, several tests also check that the factory holds
 * as many objects as before.
 */
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"

#include <cmath>
#include <numbers>
#include <sstream>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Row.h"

using support::Kind;
using Points = std::vector<ZEOMathPoint>;

namespace {

class ZEOQDPolyDirectionalProjectionTopOperTest : public support::OperatorTest {
 protected:
  using Oper = ZEOQDPolyDirectionalProjectionTopOper;

  // Returns the length of each domain, which is 0 for points, and its distance; or the error.
  std::string Project(Oper* oper, const std::function<void(Oper&)>& set = nullptr) {
    // A null operator means that creation refused the input. This returns before the run, so the
    // result of an earlier call stays in place.
    if (!oper) return "refused";
    // Distances are turned on before the options are applied, so that a test can turn them off
    // again.
    oper->SetDistComputation(1);
    if (set) set(*oper);
    std::ostringstream text;
    // Three decimals keep the texts stable: 3 * sqrt(2) is written as 4.243.
    const auto round = [](double value) { return std::round(1000 * value) / 1000; };
    result = Run(oper, [&] {
      ZEOListPtrZEODomain domains;
      ZEORawColldouble distances;
      oper->GetResultDomainsAndDistances(domains, distances);
      EXPECT_EQ(domains.Size(), distances.Size());
      for (int rank = 1; rank <= domains.Size(); ++rank) {
        // A domain that is a lone vertex has no edges, so its length stays 0.
        double length = 0;
        for (ZEOCell* edge : domains[rank]->GetCells(1)) length += static_cast<ZEOEdge*>(edge)->GetLength();
        text << (rank > 1 ? ", " : "") << round(length) << " at " << round(distances[rank]);
      }
    });
    // An error wins over a missing result. "none" therefore means that the operator ended without
    // an error and without a body.
    if (error) return error->GetMsgId().CStr();
    return result ? text.str() : "none";
  }
  std::string Project(ZEOBody* body, ZEOBody* target, const ZEOMathVector& direction = {0, 0, -1},
                      const std::function<void(Oper&)>& set = nullptr) {
    // The vector becomes a unit direction, so distances are true lengths along it. From height 3
    // along (1, 0, -1) down to height 0 it is 4.243, not 3.
    return Project(ZEOCreatePolyDirectionalProjectionTopOper(factory.Get(), NewTopData(), body, target,
                                                             ZEOMathDirection(direction)),
                   set);
  }

  // Checks that the cells of the result come from cells of both bodies, and from nothing else.
  void ExpectSources(const ZEOBody& body, const ZEOBody& target) const {
    for (const ZEODomain* domain : result->GetDomains()) {
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        // The journal leads from a cell of the result back to the cells it came from. Each must
        // have a source in both bodies, and if the two counts add up to the whole list, there is
        // no source from elsewhere.
        const ZEOListPtrZEOGeometry firsts = journal->GetFirsts(*cell);
        int nbOfBody = 0, nbOfTarget = 0;
        for (const ZEOGeometry* first : firsts) {
          nbOfBody += body.IsHolding(static_cast<const ZEOCell&>(*first));
          nbOfTarget += target.IsHolding(static_cast<const ZEOCell&>(*first));
        }
        EXPECT_GT(nbOfBody, 0);
        EXPECT_GT(nbOfTarget, 0);
        EXPECT_EQ(nbOfBody + nbOfTarget, firsts.Size());
      }
    }
  }

  // Makes squares from (0, 0) to (4, 4), at z = 0 and at a height above it.
  ZEOBody* MakeSheets(double height) {
    // Both sheets end up in one body, so a single projection can meet two layers.
    support::Triangles sheets = support::MakeSquare(4, 4, 2);
    return support::MakeBody(factory, sheets.Append(support::MakeSquare(4, 2).Move(0, 0, height)), Kind::Skin);
  }
  ZEOBody* MakePlane(const ZEOMathPlane& at) { return MakeInfinitePlane(at); }

  // The body from the last run, or null if there was none. Each run overwrites it.
  ZEOBody* result = nullptr;
};

}  // namespace

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, ProjectsWires) {
  const struct {
    const char* name;
    Points wire;
    ZEOMathVector direction;
    // A domain gets its largest distance: the aslant wire rises from 5 to 7 and is listed at 7
    // and, over the sheet at height 3, at 4. Parts that fall onto each other count once, so the
    // way there and back is 2 long, not 4. A wire that only touches a corner or the border, or
    // runs along the direction, leaves a point of length 0.
    const char* outcome;
  } cases[] = {
      {"over both", {{1, 1, 5}, {3, 1, 5}}, {0, 0, -1}, "2 at 5, 2 at 2"},
      {"between both, to both sides", {{1, 1, 1}, {3, 1, 1}}, {0, 0, 1}, "2 at 1, 2 at 2"},
      {"aslant", {{1, 1, 5}, {3, 1, 7}}, {0, 0, -1}, "2 at 7, 2 at 4"},
      {"along a slanted direction", {{1, 1, 3}, {1, 3, 3}}, {1, 0, -1}, "2 at 4.243, 2 at 0"},
      {"partly beside", {{-1, 1, 5}, {1, 1, 5}}, {0, 0, -1}, "1 at 5, 1 at 2"},
      {"beside", {{5, 1, 5}, {7, 1, 5}}, {0, 0, -1}, "none"},
      {"over a corner", {{3, 5, 5}, {5, 3, 7}}, {0, 0, -1}, "0 at 6, 0 at 3"},
      {"with a corner over the border", {{5, 1, 5}, {4, 2, 5}, {5, 3, 5}}, {0, 0, -1}, "0 at 5, 0 at 2"},
      {"with a leg along the direction", {{1, 1, 5}, {1, 1, 7}, {3, 1, 7}}, {0, 0, -1}, "2 at 7, 2 at 4"},
      {"all along the direction", {{1, 1, 5}, {1, 1, 7}}, {0, 0, -1}, "0 at 7, 0 at 4"},
      {"there and back", {{1, 1, 5}, {3, 1, 5}, {1, 1, 5}}, {0, 0, -1}, "2 at 5, 2 at 2"},
      {"there and half back", {{1, 1, 5}, {3, 1, 5}, {2, 1, 5}}, {0, 0, -1}, "2 at 5, 2 at 2"},
      {"closed", {{1, 1, 5}, {3, 1, 5}, {3, 3, 5}, {1, 3, 6}, {1, 1, 5}}, {0, 0, -1}, "8 at 6, 8 at 3"},
  };
  ZEOBody* sheets = MakeSheets(3);
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* wire = support::MakeWire(factory, each.wire);
    // Counted after the wire is made, so that only what the operator leaves behind could change
    // the number.
    const int nbObjects = factory->GetNbObjects();
    EXPECT_EQ(Project(wire, sheets, each.direction), each.outcome);
    if (result) {
      ExpectSources(*wire, *sheets);
    } else {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, ProjectsPoints) {
  const support::Row row(factory);  // through three volumes and the walls between them
  const struct {
    const char* name;
    ZEOBody* target;
    Points points;
    ZEOMathVector direction;
    // The plane with normal (1, 0, 1) lies at z = -1 where x = 1, so the point at height 5 is 6
    // away. A plane parallel to the direction is never met. The walls of the row lie at x = 0 to
    // 3, which is 1 to 4 away from x = -1.
    const char* outcome;
  } cases[] = {
      {"on sheets", MakeSheets(3), {{1, 1, 5}}, {0, 0, -1}, "0 at 5, 0 at 2"},
      {"on sheets, one beside", MakeSheets(3), {{1, 1, 4}, {9, 1, 5}}, {0, 0, -1}, "0 at 4, 0 at 1"},
      {"through volumes", row.body, {{-1, 0.3, 0.4}}, {1, 0, 0}, "0 at 1, 0 at 2, 0 at 3, 0 at 4"},
      {"on a wire", support::MakeWire(factory, {{0, 0, 0}, {2, 2, 0}}), {{1, 1, 5}}, {0, 0, -1}, "0 at 5"},
      {"on a plane", MakePlane(ZEOMathPlane({0, 0, 0}, {1, 0, 1})), {{1, 1, 5}}, {0, 0, -1}, "0 at 6"},
      {"along a plane", MakePlane(ZEOMathPlane({0, 0, 0}, {1, 0, 0})), {{1, 1, 5}}, {0, 0, -1}, "none"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    EXPECT_EQ(Project(support::MakeLoneVertices(factory, each.points), each.target, each.direction), each.outcome);
  }
}

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, ProjectsOntoPlanesAndFromExactWires) {
  ZEOBody* wire = support::MakeWire(factory, {{1, 1, 5}, {3, 1, 5}});
  ZEOBody* plane = MakePlane(ZEOMathPlane({0, 0, 0}, {1, 0, 1}));
  // The plane falls to z = -1 at x = 1 and to z = -3 at x = 3. The image is thus 2 * sqrt(2) =
  // 2.828 long, and its farthest point is 5 + 3 = 8 away.
  EXPECT_EQ(Project(wire, plane, {0, 0, -1}, [](Oper& oper) { oper.EnablePlanarModeling(); }), "2.828 at 8");
  ZEOBody* exactWire = support::MakeExactWire(factory, {{1, 1, 5}, {3, 1, 5}});
  ZEOBody* sheets = MakeSheets(3);
  EXPECT_EQ(Project(exactWire, sheets), "2 at 5, 2 at 2");
  ExpectSources(*exactWire, *sheets);
  // The exact wire is accepted over sheets but not over a plane, and a body of faces cannot be
  // projected at all.
  EXPECT_EQ(Project(exactWire, plane), "refused");
  EXPECT_EQ(Project(sheets, sheets), "refused");
}

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, KeepsTheNearest) {
  ZEOBody* sheets = MakeSheets(3);
  const struct {
    const char* name;
    std::vector<Points> wires;
    // A wire halfway between the sheets is 1.5 from both and gives nothing, without an error,
    // whereas equally near images of two wires raise one. Equality matters only among the nearest:
    // a third wire at distance 1 settles it. The wire over itself is cut where its image crosses
    // at (2, 2), which leaves x = 0.5 to 2, 1.5 long; its start at height 2 is 1 below the upper
    // sheet.
    const char* outcome;
  } cases[] = {
      {"of one wire", {{{1, 1, 5}, {3, 1, 5}}}, "2 at 2"},
      {"of one wire in the middle", {{{1, 1, 1.5}, {3, 1, 1.5}}}, "none"},
      {"of one wire over itself", {{{0.5, 2, 2}, {3.5, 2, 5}, {3.5, 3.5, 6}, {2, 3.5, 6}, {2, 0.5, 7}}}, "1.5 at 1"},
      {"of one wire that crosses itself",
       {{{1, 1, 5}, {3, 3, 5}, {3, 1, 5}, {1, 3, 5}}},
       "1.414 at 2, 4.828 at 2, 1.414 at 2"},
      {"of two wires", {{{1, 1, 5}, {3, 1, 5}}, {{1, 2, 4}, {4, 2, 4}}}, "3 at 1"},
      {"of two wires, one beside", {{{9, 1, 1}, {9, 3, 1}}, {{1, 2, 4}, {4, 2, 4}}}, "3 at 1"},
      {"of equal ones", {{{1, 1, 5}, {3, 1, 5}}, {{1, 2, 5}, {4, 2, 5}}}, "TopObInSmartProjEqualSolution_ERR_4520"},
      {"with a nearer one after equal ones",
       {{{1, 1, 5}, {3, 1, 5}}, {{1, 2, 5}, {4, 2, 5}}, {{1, 3, 4}, {2, 3, 4}}},
       "1 at 1"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* body = ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateBody();
    // Gathers the domains of separate wires in one body, because the choice of the nearest is made
    // among all wires of a body.
    for (const Points& points : each.wires) body->AddDomain(*support::MakeWire(factory, points)->GetDomain(1));
    const int nbObjects = factory->GetNbObjects();
    EXPECT_EQ(Project(body, sheets, {0, 0, -1}, [](Oper& oper) { oper.SetNearestMode(1); }), each.outcome);
    if (result) {
      ExpectSources(*body, *sheets);
    } else {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
    if (each.wires.size() == 1) continue;
    // The choice is the same if no distances are requested.
    Project(body, sheets, {0, 0, -1}, [](Oper& oper) {
      oper.SetNearestMode(1);
      oper.SetDistComputation(0);
    });
    // With several wires, exactly one domain survives, or none if the run reports an error.
    EXPECT_EQ(result ? result->GetNbDomains() : 0, error ? 0 : 1);
  }
}

// Projections on the far side, and on walls between both sides, are dropped.
TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, KeepsTheNearSideOfSolids) {
  ZEOBody* blocks =
      support::MakeBody(factory, support::MakeBox({0, 0, 0}, {4, 9, 2}).Append(support::MakeBox({6, 0, 0}, {9, 9, 2})));
  const struct {
    const char* name;
    ZEOBody* target;
    Points wire;
    // The sharp corner has two legs of length 5, each with two thirds of its run over the block,
    // which makes 6.667. On the steps, the image is 4 on the upper tread, 2 down the riser and 4
    // on the lower tread; the distance 4 is that to the lower one. The ball is made of flat
    // facets, and its image has four chords of 45 degrees: 4 * 6 * sin(22.5 degrees) = 9.184.
    const char* outcome;
  } cases[] = {
      {"within a side", blocks, {{1, 1, 5}, {3, 1, 5}}, "2 at 3"},
      {"beyond the sides", blocks, {{-1, 1, 5}, {11, 1, 5}}, "4 at 3, 3 at 3"},
      {"from below", blocks, {{8, 3, -5}, {1, 3, -5}}, "3 at 5, 2 at 5"},
      {"up to a corner", blocks, {{-3, -3, 5}, {0, 0, 5}}, "0 at 3"},
      {"past a corner", blocks, {{-3, 3, 5}, {3, -3, 6}}, "0 at 3.5"},
      {"up to a wall", blocks, {{-3, 5, 5}, {0, 5, 5}}, "0 at 3"},
      {"with a sharp corner", blocks, {{-1, 1, 5}, {2, 5, 5}, {-1, 9, 5}}, "6.667 at 3"},
      {"on steps",
       support::MakeBody(factory,
                         support::MakePrism({{0, 0, 0}, {9, 0, 0}, {9, 1, 0}, {5, 1, 0}, {5, 3, 0}, {0, 3, 0}}, 2)
                             .Turn(ZEOMathI, std::numbers::pi / 2)),
       {{1, -1, 5}, {11, -1, 5}},
       "10 at 4"},
      {"on a ball", support::MakeBody(factory, support::MakeSphere(3, 4, 4)), {{-9, 0, 5}, {9, 0, 5}}, "9.184 at 5"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* wire = support::MakeWire(factory, each.wire);
    EXPECT_EQ(Project(wire, each.target, {0, 0, -1},
                      [](Oper& oper) {
                        // Both options are needed together here: one chooses the near side, the
                        // other ties each resulting cell to a cell of the target, which is checked
                        // below.
                        oper.SetNearestMode(1);
                        oper.SetLyingOnMode(1);
                      }),
              each.outcome);
    if (!result) continue;
    ExpectSources(*wire, *each.target);
    // Every cell, vertices included, must know the cell of the solid that carries it.
    for (ZEOCell* cell : result->GetCells()) EXPECT_TRUE(cell->IsLyingOn(*each.target));
  }
}

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, HeedsOptions) {
  // The result runs in the direction of its source, whatever the slope, and also if the source runs back.
  ZEOBody* roof = support::MakeBody(factory, support::MakeSquare(4, 1).Turn({0, 1, 0}, -1.4), Kind::Skin);
  for (const bool isBack : {false, true}) {
    // The wire falls steeply over a steep roof. Swapping its ends reverses the source only, so the
    // start of the result must follow it to the other x.
    Points points{{0.1, 1, 9}, {0.6, 1, 0}};
    if (isBack) std::swap(points[0], points[1]);
    Project(support::MakeWire(factory, points), roof, {0, 0, -1}, [](Oper& oper) { oper.SetOriginalOriMode(1); });
    ASSERT_TRUE(result);
    const auto& wire = static_cast<ZEOWire&>(*result->GetDomain(1));
    ZEOMathPoint start;
    wire.GetVertex(0)->GetPoint(start);
    EXPECT_NEAR(start.GetX(), points[0].GetX(), 1e-9);
  }

  ZEOBody* sheets = MakeSheets(3);
  ZEOBody* overCorner = support::MakeWire(factory, {{1, 1, 5}, {5, 1, 5}, {5, 3, 5}, {3, 5, 5}});
  // The first leg is over the sheets from x = 1 to 4, hence 3. The last leg touches only their
  // corner at (4, 4), which gives the two points.
  EXPECT_EQ(Project(overCorner, sheets, {0, 0, -1}, [](Oper& oper) { oper.SetLyingOnMode(1); }),
            "3 at 5, 3 at 2, 0 at 5, 0 at 2");
  for (ZEOCell* cell : result->GetCells()) EXPECT_TRUE(cell->IsLyingOn(*sheets));

  ZEOBody* wire = support::MakeWire(factory, {{1, 1, 5}, {3, 1, 5}});
  // The limit is inclusive: 5 still keeps the image at distance 5, 4 keeps only the one at 2, and
  // 1 keeps none.
  for (const auto& [largest, outcome] : {std::pair(5, "2 at 5, 2 at 2"), {4, "2 at 2"}, {1, "none"}}) {
    EXPECT_EQ(Project(wire, sheets, {0, 0, -1}, [&](Oper& oper) { oper.SetMaxDistanceValue(largest); }), outcome);
  }
  const ZEOListPtrZEOFace covered{static_cast<ZEOFace*>(sheets->GetCells(2)[1])};
  // Only the listed faces receive an image. This one carries half of the wire on the lower sheet,
  // and the upper sheet drops out.
  EXPECT_EQ(Project(wire, sheets, {0, 0, -1}, [&](Oper& oper) { oper.SetCoveredFaces(covered); }), "1 at 5");
  ExpectSources(*wire, *sheets);
}

TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, ProjectsAcrossThePlaneOfTheBody) {
  ZEOBody* sheets = MakeSheets(3);
  const ZEOMathPlane plane({0, 0, 5}, ZEOMathK);
  // The direction is taken from the plane, and the wire has to lie in it: with one end at 5.1
  // instead of 5 it is rejected with an error.
  const std::pair<double, const char*> cases[] = {{5, "2 at 5, 2 at 2"},
                                                  {5.1, "QDPolyInPolyBody_InvalidInput_ERR_9230"}};
  for (const auto& [height, outcome] : cases) {
    ZEOBody* wire = support::MakeWire(factory, {{1, 1, 5}, {3, 1, height}});
    EXPECT_EQ(Project(ZEOCreatePolyDirectionalProjectionTopOper(factory.Get(), NewTopData(), wire, sheets, plane)),
              outcome);
  }
}

// One wire ends inside the sheet at both ends, the other one continues beyond it.
TEST_F(ZEOQDPolyDirectionalProjectionTopOperTest, MakesWiresLongerThatEndInside) {
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4, 4, 2), Kind::Skin);
  ZEOBody* body = support::MakeWire(factory, {{1, 1, 5}, {3, 1, 5}});
  const auto extrapolate = [](Oper& oper) { oper.SetExtrapolationMode(1); };
  const int nbObjects = factory->GetNbObjects();
  // The image from x = 1 to 3 is extended at both ends to the borders at 0 and 4, so it is 4 long
  // instead of 2.
  EXPECT_EQ(Project(body, sheet, {0, 0, -1}, extrapolate), "4 at 5");
  ExpectSources(*body, *sheet);
  factory->Remove(result);
  // Once the result is removed, nothing of the extension may be left in the factory.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
  // The added wire passes over both borders already, so its image is cut to 4 and needs no
  // extension. It must not keep the first one from being extended.
  body->AddDomain(*support::MakeWire(factory, {{-1, 3, 4}, {9, 3, 4}})->GetDomain(1));
  EXPECT_EQ(Project(body, sheet, {0, 0, -1}, extrapolate), "4 at 5, 4 at 4");
}
