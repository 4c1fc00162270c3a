/*
 * Checks how wires, vertices and face borders are projected onto a plane and joined there into a
 * graph, with crossings split and overlapping parts merged. Create makes the operator, a test sets
 * its options, and Run carries it out. Counters, distances and sources are asked for in the
 * callback that is given to Run, not after it. Describe turns the graph into a short text, and the
 * journal or the operator itself must lead from its edges back to the input.
 */
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

#include "PlanarTest.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

namespace {

using Oper = ZEOQDPolyPlanarProjectionTopOper;

class ZEOQDPolyPlanarProjectionTopOperTest : public PlanarTest {
 protected:
  // Returns an operator that has not run yet. Options and loops have to be set between this call
  // and Run.
  Oper* Create(const ZEOListPtrZEOBody& bodies) {
    return ZEOCreatePolyPlanarProjectionTopOper(factory.Get(), NewTopData(), bodies, ground);
  }

  // Returns the numbers of wires, edges and vertices, and the length of all edges.
  static std::string Describe(const ZEOBody* body) {
    // A missing result gets a text too, so tables can expect it like any other outcome.
    if (!body) return "nothing";
    double length = 0;
    for (ZEOCell* edge : body->GetCells(1)) length += static_cast<ZEOEdge*>(edge)->GetLength();
    std::ostringstream text;
    // Rounding to four decimals lets a table hold lengths such as 4 + 4 * sqrt(2) as 9.6569.
    text << body->GetNbDomains() << " " << body->GetCells(1).Size() << " " << body->GetCells(0).Size() << ": "
         << std::round(1e4 * length) / 1e4;
    return text.str();
  }

  // Makes one vertex for each place, even if two places are equal, whereas MakeWires shares them.
  ZEOBody* MakeVertices(const Points& places) {
    ZEOListPtrZEOCell vertices;
    for (const ZEOMathPoint& place : places) vertices.Append(kit.BuildPolyVertexInSpace(place));
    return kit.CreateBodyFromListOfCells(vertices);
  }

  // Lies at z = 0, so the height of a point is its distance as long as no other direction is set.
  ZEOMathPlane ground{{0, 0, 0}, ZEOMathK};
};

}  // namespace

TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, MakesAPlanarGraphOfWires) {
  // The ramp climbs from 1 to 2 over a length of 4, so it measures 4 when projected straight down.
  // Along (-1, 0, 1) a point moves to x + z, which puts the ends at 1 and 6 and gives a length of
  // 5.
  const Points ramp = {{0, 0, 1}, {4, 0, 2}}, square = Rectangle(0, 0, 2, 2, 3);
  const struct {
    const char* name;
    std::vector<Points> wires;
    // The text of Describe. A wire ends where more than two edges meet, so two lines that cross
    // give 4 wires, 4 edges and 5 vertices.
    const char* result;
    // Compared only if there is a result. For the ramp below the line from 3 to 6, both edges are
    // split, at 3 and at 4, and the doubled piece between is merged once.
    const char* events;  // split edges, merged vertices, merged edges
    // Sets the options of a case just before the run. The default does nothing, so the loop can
    // call it without a check.
    std::function<void(Oper&)> prepare = [](Oper&) {};
  } cases[] = {
      {"one", {ramp}, "1 1 2: 4", "0 0 0"},
      {"crossing", {ramp, {{1, -1, 5}, {1, 1, 5}}}, "4 4 5: 6", "2 0 0"},
      {"one over the other", {ramp, {{0, 0, 5}, {4, 0, 5}}}, "1 1 2: 4", "0 2 1"},
      {"partly over the other", {ramp, {{3, 0, 5}, {6, 0, 5}}}, "1 3 4: 6", "2 0 1"},
      {"closed", {square}, "1 4 4: 8", "0 0 0"},
      {"closed over itself", {{{0, 0, 0}, {2, 0, 0}, {0, 2, 1}, {2, 2, 1}, {0, 0, 0}}}, "2 6 5: 9.6569", "2 0 0"},
      {"along a direction",
       {ramp},
       "1 1 2: 5",
       "0 0 0",
       [](Oper& oper) { oper.SetProjectionDirection(ZEOMathDirection(-1, 0, 1)); }},
      {"from a view point",
       {square},
       "1 4 4: 16",
       "0 0 0",
       [](Oper& oper) {
         // From a height of 6, a square at height 3 appears enlarged by 6 / (6 - 3) = 2, so its
         // border grows from 8 to 16. The direction set next lies in the plane but has no effect
         // on a conical projection.
         oper.SetConicalProjection({0, 0, 6});
         oper.SetProjectionDirection(ZEOMathI);
       }},
      {"behind the view point",
       {square},
       "nothing",
       "0 0 0",
       [](Oper& oper) {
         // The view point is now below the square, so no ray through it reaches the plane.
         oper.SetConicalProjection({0, 0, 2});
       }},
      {"along the plane", {ramp}, "nothing", "0 0 0", [](Oper& oper) { oper.SetProjectionDirection(ZEOMathI); }},
      {"near wires only",
       {ramp, {{1, -1, 5}, {1, 1, 5}}},
       "1 1 2: 4",
       "0 0 0",
       [](Oper& oper) { oper.SetMaxDistanceValue(2); }},
      {"all too far", {square}, "nothing", "0 0 0", [](Oper& oper) { oper.SetMaxDistanceValue(2); }},
      {"with a tolerance",
       {ramp, {{4.1, 0, 0}, {4.1, 3, 0}}},
       "1 2 3: 7.0017",
       "0 1 0",
       [](Oper& oper) { oper.SetMergeToleranceValue(0.2); }},
      {"near each other", {ramp, {{4.0005, 0, 0}, {4.0005, 3, 0}}}, "1 2 3: 7", "0 1 0"},
      {"near each other, without tolerance",
       {ramp, {{4.0005, 0, 0}, {4.0005, 3, 0}}},
       "2 2 4: 7",
       "0 0 0",
       [](Oper& oper) { oper.SetNonTolerantMode(1); }},
      {"swept first",
       {ramp, {{1, -1, 5}, {1, 1, 5}}},
       "4 4 5: 6",
       "2 0 0",
       [](Oper& oper) { oper.EnableBentleyOttmannMode(10); }},
      {"not swept after all",
       {ramp, {{4.005, 0, 0}, {4.005, 3, 0}}},
       "2 2 4: 7",
       "0 0 0",
       [](Oper& oper) {
         // Switching the mode on and off again must leave the usual behaviour: the gap of 0.005
         // stays open, while one of 0.0005 is closed by default.
         oper.EnableBentleyOttmannMode(10);
         oper.DisableBentleyOttmannMode();
       }},
      {"points in line", {{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}}, "1 2 3: 2", "0 0 0"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* wires = MakeWires(each.wires);
    const int nbObjects = factory->GetNbObjects();
    Oper* oper = Create({wires});
    // Has to precede the run for the numbers asked for in the callback.
    oper->EnableEventsCounter();
    each.prepare(*oper);
    std::ostringstream events;
    ZEOListPtrZEOCell sources;
    const ZEOBody* result = Run(oper, [&] {
      events << oper->GetNbSplitEdges() << " " << oper->GetNbMergedVertices() << " " << oper->GetNbMergedEdges();
    });
    EXPECT_EQ(Describe(result), each.result);
    // Wires beyond the distance limit leave an empty result, which is no failure. The other cases
    // without a result must return another code.
    EXPECT_EQ(code == S_FALSE, each.name == std::string("all too far"));
    if (!result) {
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
      continue;
    }
    EXPECT_EQ(events.str(), each.events);
    EXPECT_TRUE(kit.IsZEOBodyReady(const_cast<ZEOBody&>(*result)));
    // Split and merged edges are new cells, and still each must lead back to a leg of the input.
    for (ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ComesFrom(*edge, wires->GetCells(1)));
  }
}

// Points that were only necessary because of their height are removed, unless this is disabled.
TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, LeavesOutPointsInLine) {
  // The second point lands at (1, 0), on the line between its neighbours, and can go. The third is
  // a real corner in the plane and must stay, which leaves 3 of 4 points.
  ZEOBody* roof = kit.CreateBodyFromListOfCells({Connect({{0, 0, 0}, {1, 0, 1}, {2, 0, 0}, {2, 1, 0}})});
  for (const bool isOptimized : {true, false}) {
    Oper* oper = Create({roof});
    oper->SetOptimizerMode(isOptimized);
    const ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_EQ(static_cast<ZEOEdge*>(result->GetCells(1)[1])->GetPolyCurve()->GetNbPoints(), isOptimized ? 3 : 4);
  }
}

TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, NamesTheSourcesOfAnEdge) {
  // The first pair puts one wire at height 5 above another at 1, so a single edge is in front. In
  // the second pair both lie at 1 and share that place.
  for (const auto& [height, nbInFrontExpected] : {std::pair(5.0, 1), std::pair(1.0, 2)}) {
    ZEOBody* wires = MakeWires({{{4, 0, height}, {0, 0, height}}, {{0, 0, 1}, {4, 0, 1}}});
    // Wires of the same height must not share their vertices.
    if (height == 1)
      wires = kit.CreateBodyFromListOfCells(ZEOListPtrZEOCell(
          {MakeWires({{{4, 0, 1}, {0, 0, 1}}})->GetCells(1)[1], MakeWires({{{0, 0, 1}, {4, 0, 1}}})->GetCells(1)[1]}));
    Oper* oper = Create({wires});
    oper->SetDistComputation(1);
    oper->EnableModificationJournalType();
    ZEOListPtrZEOEdge sources;
    ZEORawCollint orientations;
    int nbInFront = 0;
    ZEOListPtrZEODomain domains;
    ZEORawColldouble distances;
    ZEOBody* result = nullptr;
    result = Run(oper, [&] {
      oper->GetResultDomainsAndDistances(domains, distances);
      // This assertion leaves only the callback. The sources then stay empty, and the check of
      // their number below ends the test.
      ASSERT_EQ(domains.Size(), 1);
      oper->RetrieveSourceEdgesFromImage(static_cast<ZEOEdge*>(domains[1]->GetCell(1)), sources, orientations,
                                         &nbInFront);
    });
    ASSERT_TRUE(result);
    // One distance belongs to the merged wire, and it is that of the farther source: 5 for the
    // heights 5 and 1.
    EXPECT_EQ(distances, ZEORawColldouble({height}));
    EXPECT_EQ(nbInFront, nbInFrontExpected);
    ASSERT_EQ(sources.Size(), 2);
    // The two wires run in opposite directions, so one of them must be reported as reversed
    // against the image.
    EXPECT_EQ(orientations[1] * orientations[2], -1);
    const ZEOListPtrZEOCell edges = wires->GetCells(1);
    EXPECT_EQ(sources[1], edges[height == 1 ? 1 : 2]) << "the nearer one first";
    const std::vector<Item> items = GetItems();
    // Two edges that become one are recorded as a single absorption with both as origins.
    EXPECT_EQ(items.front().type, ZEOKVXJournal::Absorption);
    EXPECT_EQ(items.front().firsts.Size(), 2);
  }
}

TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, ProjectsVertices) {
  // The first three points lie 0.3 apart, and the first and third 0.6. A tolerance of 0.4 joins
  // them only through the middle one.
  const Points row = {{0, 0, 1}, {0.3, 0, 2}, {0.6, 0, 3}, {5, 0, 4}};
  const struct {
    const char* name;
    // Zero leaves the setting of the operator untouched.
    double tolerance, limit;
    int nbVertices;
    // Joined vertices move to their mean: 0, 0.3 and 0.6 give 0.3. If the limit of 2.5 first drops
    // the point at height 3, 0 and 0.3 give 0.15.
    double firstU;
    // One value for each vertex of the result. A joined vertex has the largest distance of its
    // sources, so heights 1, 2 and 3 give 3.
    std::vector<double> distances;
  } cases[] = {
      {"apart", 0, 0, 4, 0, {1, 2, 3, 4}},
      {"a chain of near ones", 0.4, 0, 2, 0.3, {3, 4}},
      {"within a limit", 0.4, 2.5, 1, 0.15, {2}},
      {"all too far", 0, 0.5, 0, 0, {}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    Oper* oper = Create({MakeVertices(row)});
    oper->SetDistComputation(1);
    if (each.tolerance > 0) oper->SetMergeToleranceValue(each.tolerance);
    if (each.limit > 0) oper->SetMaxDistanceValue(each.limit);
    ZEOListPtrZEODomain domains;
    ZEORawColldouble distances;
    const ZEOBody* result = Run(oper, [&] { oper->GetResultDomainsAndDistances(domains, distances); });
    EXPECT_EQ(code, result ? S_OK : S_FALSE);
    EXPECT_EQ(std::vector<double>(distances.begin(), distances.end()), each.distances);
    ASSERT_EQ(result ? result->GetNbDomains() : 0, each.nbVertices);
    if (!result) continue;
    ZEOMathPoint first;
    static_cast<ZEOVertex*>(result->GetCells(0)[1])->GetPoint(first);
    EXPECT_NEAR(first.GetX(), each.firstU, 1e-12);
    EXPECT_EQ(first.GetZ(), 0);
  }
}

// Each wire is the border of a face, counter-clockwise or clockwise.
TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, OutlinesFaces) {
  const struct {
    const char* name;
    std::vector<Points> borders;
    const char* outline;
    const char* area;
    // Holds one number for each wire, where 0 is the outside. The hole is enclosed as well and
    // counts as face 2, to the right of the inner wire.
    ZEORawCollint left, right;  // faces beside the wires of the outline
  } cases[] = {
      {"overlapping",
       {Rectangle(0, 0, 4, 4, 1), Rectangle(2, 2, 4, 4, 2), Rectangle(3, 3, 0.5, 0.5, 5)},
       "1 8 8: 24",
       "28",
       {1},
       {0}},
      {"around a hole",
       {Rectangle(0, 0, 4, 4, 1), Reversed(Rectangle(1, 1, 2, 2, 1))},
       "2 8 8: 24",
       "12 4",
       {1, 1},
       {0, 2}},
  };
  for (const auto& each : cases) {
    for (const bool isCounterClockwise : {true, false}) {
      SCOPED_TRACE(testing::Message() << each.name << (isCounterClockwise ? "" : ", the other way round"));
      ZEOBody* wires = MakeWires(each.borders);
      Oper* oper = Create({wires});
      oper->EnablePartitionMode();
      for (ZEODomain* wire : wires->GetDomains()) {
        ZEOListPtrZEOEdge edges;
        ZEORawCollint orientations;
        for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
          edges.Append(edge);
          // Turning the orientations and the flag together describes the same face, so both rounds
          // expect the same outline.
          orientations.Append(isCounterClockwise ? orientation : -orientation);
        }
        oper->DefineFaceLoopsToProject(1, isCounterClockwise, edges, orientations, {1});
        oper->DefineFaceLoopsToProject(1, 1, {edges[1]}, {1}, {1});  // open: left out
      }
      int nbFaces = 0, nbLoops = 0;
      ZEOListPtrZEODomain domains;
      ZEORawCollint left, right;
      // The large squares share 4, so their union has 32 - 4 = 28 and a border of 32 - 8 = 24. The
      // small square lies within both and leaves no trace.
      ZEOBody* result = Run(oper, [&] {
        EXPECT_EQ(oper->GetFullPartitionFromResultWires(nbFaces, nbLoops, domains, left, right), S_OK);
      });
      EXPECT_EQ(Describe(result), each.outline);
      EXPECT_EQ(nbFaces, each.left.Size());
      EXPECT_EQ(nbLoops, 1);
      EXPECT_EQ(left, each.left);
      EXPECT_EQ(right, each.right);
      // Feeding the outline to the partition operator proves that its wires are closed and joined
      // at common vertices, and checks the enclosed areas.
      const ZEOBody* faces = Run(ZEOCreatePolyPlanarPartitionTopOper(factory.Get(), NewTopData(), result, ground));
      EXPECT_EQ(DescribeFaces(faces), each.area);
    }
  }
}

TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, TakesSeveralBodiesOfOneKind) {
  ZEOBody* one = MakeWires({Rectangle(0, 0, 2, 2, 1)});
  // Holds the same edge as the first body, so its projection doubles a side of the square. This
  // accounts for both merged vertices and the merged edge.
  ZEOBody* same = kit.CreateBodyFromListOfCells({one->GetCells(1)[1]});
  ZEOBody* other = MakeWires({{{1, 1, 7}, {5, 1, 7}}});
  Oper* oper = Create({one, same});
  // Returns the number of bodies after the addition, or 0 if nothing was added.
  EXPECT_EQ(oper->AddBody(other), 3);
  EXPECT_EQ(oper->AddBody(nullptr), 0);
  oper->EnableEventsCounter();
  std::vector<int> events;
  const ZEOBody* result = Run(oper, [&] {
    events = {oper->GetNbSplitEdges(), oper->GetNbMergedVertices(), oper->GetNbMergedEdges()};
  });
  // The line from x = 1 to 5 crosses the side at x = 2. This splits two edges and gives 5 + 2
  // edges, 4 + 3 vertices and a length of 8 + 4.
  EXPECT_EQ(Describe(result), "3 7 7: 12");
  EXPECT_EQ(events, std::vector({2, 2, 1}));

  // Wires and vertices cannot be mixed, and neither faces nor an empty list can be projected.
  // These inputs give no result, whereas a null body already prevents the creation.
  EXPECT_FALSE(Run(Create({one, MakeVertices({{0, 0, 0}})})));
  EXPECT_FALSE(Run(Create({support::MakeBody(factory, support::MakeSquare(2), support::Kind::Skin)})));
  EXPECT_FALSE(Run(Create({})));
  EXPECT_FALSE(std::unique_ptr<Oper>(Create({nullptr})));
}

TEST_F(ZEOQDPolyPlanarProjectionTopOperTest, LaysTheResultOnTheScreen) {
  // The plane is tilted and away from the origin, so a result left in the plane of the wires would
  // not pass.
  ZEOBody* screen = MakeInfinitePlane(ZEOMathPlane({1, 2, 3}, ZEOMathDirection(1, 1, 1)));
  ZEOBody* wires = MakeWires({Rectangle(0, 0, 2, 2)});
  Oper* oper = ZEOCreatePolyPlanarProjectionTopOper(factory.Get(), NewTopData(), {wires}, screen);
  // Both options must be set before the run. The last two checks cover them: each cell refers to
  // the screen, and each edge has a curve defined on a plane instead of one in space.
  oper->EnablePlanarModeling();
  oper->SetLyingOnMode(1);
  const ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  for (ZEOCell* cell : result->GetCells()) EXPECT_TRUE(cell->IsLyingOn(*screen));
  for (ZEOCell* edge : result->GetCells(1)) EXPECT_TRUE(ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(edge->GetGeometry()));
}
