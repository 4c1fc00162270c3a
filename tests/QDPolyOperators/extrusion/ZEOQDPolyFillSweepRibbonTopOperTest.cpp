/*
 * These tests drive the operator that joins separate sweep bodies along a guide into one ribbon
 * and fills the gaps between them. The fixture makes planar faces as sweeps, and Create adds them
 * in order, which gives them the numbers that transitions and patch queries use later.
 * Transitions, a reference direction or a target must be set before the run, because the operator
 * refuses additions afterwards. The tests then subtract or add up known areas to find out which
 * way the fill took, and ask the operator inside the callback of Run how its patches hang
 * together.
 */
#include "public/ZEOQDPolyFillSweepRibbonTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "public/ZEOQDPolyFillWireTopOper.h"
#include "support/ExactBodies.h"
#include "support/StripTest.h"

// The loader is declared here because ReadsOldRecords calls it directly with streams it has
// written itself.
extern "C" ZEOKVXOperator* ZEOLoadPolyFillSweepRibbon(ZEOKVXStream& stream, short level, short version);

namespace {

// The guide runs along the x axis, unless a test says otherwise.
class FillSweepRibbon : public StripTest {
 protected:
  // AddSweepBody needs the edges of a body along the guide and those opposite, so they travel with
  // the body. The cells belong to the body and are of use only as long as it exists.
  struct Sweep {
    ZEOBody* body;
    ZEOListPtrZEOCell onGuide, opposite;
  };

  // Makes one planar face. The first two corners lie on the guide, the others opposite.
  Sweep MakeSweep(const Points& corners) {
    ZEOBody* border = MakeLegs({corners[0], corners[1], corners[2], corners[3], corners[0]});
    const ZEOListPtrZEOCell edges = border->GetCells(1);
    auto* fill = ZEOCreatePolyFillWireTopOper(factory.Get(), NewTopData(), border);
    // The edges of the border are handed out below as cells of the filled body. This works only if
    // the fill keeps them instead of making its own.
    fill->EnableKeepEdges();
    ZEOBody* body = nullptr;
    EXPECT_EQ(fill->RunAndGetResult(body, error.Out()), S_OK);
    delete fill;
    // Lists count from 1, so edges[1] joins the first two corners and edges[3] the last two. The
    // opposite edge therefore runs against the one on the guide, which toGivenVertices has to
    // consider.
    return {body, {edges[1]}, {edges[3]}};
  }
  Sweep MakeUpright(double from, double to, double height = 2) {
    return MakeSweep({{from, 0, 0}, {to, 0, 0}, {to, 0, height}, {from, 0, height}});
  }

  ZEOBody* MakePlanarBody(const ZEOMathDirection& normal) {
    ZEOBody* body = nullptr;
    kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, 0}, normal)), body);
    return body;
  }

  // Checks that edges form a chain when each is passed in its given orientation. Vertices are
  // compared by identity, so two different vertices at the same point break the chain. A list with
  // fewer than two edges passes.
  static bool FollowEachOther(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations) {
    const auto getEnd = [&](int k, bool atEnd) {
      const auto& edge = static_cast<const ZEOEdge&>(*edges[k]);
      // For an edge with a negative orientation the ends change places: asked for its end, atEnd
      // is true but the comparison is false, and the start vertex is returned.
      return atEnd == (orientations[k] > 0) ? edge.GetEndVertex() : edge.GetStartVertex();
    };
    for (int k = 2; k <= edges.Size(); ++k) {
      if (getEnd(k - 1, true) != getEnd(k, false)) return false;
    }
    return true;
  }

  ZEOQDPolyFillSweepRibbonTopOper* Create(ZEOBody* guide, const std::vector<Sweep>& sweeps) {
    auto* oper = ZEOCreatePolyFillSweepRibbonTopOper(factory.Get(), NewTopData(), guide);
    int number = 0;
    for (const Sweep& sweep : sweeps) {
      // Numbers of sweeps begin with 1 and follow the order of the calls. A refused body returns 0
      // and fails here.
      EXPECT_EQ(oper->AddSweepBody(sweep.body, sweep.onGuide, sweep.opposite, nullptr), ++number);
    }
    return oper;
  }
};

TEST_F(FillSweepRibbon, FillsGapsAlongTheGuide) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {5, 0, 0}, {10, 0, 0}});
  // The sweeps leave a gap from 4 to 6, and the guide has a vertex in the middle of it. The fill
  // must pass this vertex and still count as one patch.
  auto* oper = Create(guide, {MakeUpright(0, 4), MakeUpright(6, 10)});
  const ZEOBody* result = Run(oper, [&] {
    ZEORawCollint patches, bodies, transitions, before, behind;
    // The sweeps are patches 1 and 2, and the fill follows as patch 3. Its transition is 0, since
    // none was given, and it leads from sweep 1 to sweep 2.
    EXPECT_EQ(oper->GetNbOutputPatches(), 3);
    EXPECT_EQ(oper->GetOutputSweepPatches(patches, &bodies), 2);
    EXPECT_EQ(bodies[1], 1);
    EXPECT_EQ(bodies[2], 2);
    EXPECT_EQ(oper->RetrieveInputBodyIDFromPatch(patches[2]), 2);
    ASSERT_EQ(oper->GetOutputFillPatches(patches, &transitions, &before, &behind), 1);
    EXPECT_EQ(patches[1], 3);
    EXPECT_EQ(transitions[1], 0);
    EXPECT_EQ(before[1], 1);
    EXPECT_EQ(behind[1], 2);
    ZEOListPtrZEOCell faces, fills, onGuide, opposite;
    oper->GetOutputPatchCells(3, faces, onGuide, opposite);
    oper->GetAllOutputFillFaces(fills);
    EXPECT_EQ(faces.Size(), fills.Size());
    EXPECT_NEAR(GetLength(onGuide), 2, 1e-9);
    EXPECT_NEAR(GetLength(opposite), 2, 1e-9);
    ZEORawCollint orientations;
    short side = 0;
    oper->GetOutputBoundaryEdgesOnGuide(onGuide, orientations, &side);
    EXPECT_NEAR(GetLength(onGuide), 10, 1e-9);
    EXPECT_EQ(side, 1);
    EXPECT_TRUE(FollowEachOther(onGuide, orientations));
    oper->GetOutputOppositeBoundaryEdges(opposite, orientations, &side);
    EXPECT_NEAR(GetLength(opposite), 10, 1e-9);
    EXPECT_EQ(side, -1);
    EXPECT_TRUE(FollowEachOther(opposite, orientations));
    // The first edge of the guide reaches from 0 to 5, so it runs along sweep 1 and into the fill.
    // With 0 as the last argument both patches are found, with 1 a single one.
    EXPECT_EQ(oper->RetrievePatchesFromGuideCell(guide->GetCells(1)[1], patches, 0), 2);
    EXPECT_EQ(oper->RetrievePatchesFromGuideCell(guide->GetCells(1)[1], patches, 1), 1);
  });
  ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
  EXPECT_EQ(result->GetDomains().Size(), 1);
  EXPECT_NEAR(GetArea(const_cast<ZEOBody*>(result)), 20, 1e-6);
}

TEST_F(FillSweepRibbon, GoesWhereItIsTold) {
  using Oper = ZEOQDPolyFillSweepRibbonTopOper;
  const auto byItself = [](Oper&) {};
  const auto alongReference = [](Oper& oper) { oper.SetRefDraftDirection(ZEOMathDirection(ZEOMathK)); };
  const auto alongDirection = [](Oper& oper) {
    EXPECT_EQ(oper.AddSweepTransition(1, 2, ZEOMathDirection(ZEOMathK)), 1);
  };
  const auto inPlane = [this](Oper& oper) {
    // With 1 as the last argument the shape must be an infinite plane, here the one that holds the
    // guide and both sweeps. With 0 a bounded face is accepted too. RefusesWhatItCannotUse shows
    // the combination that isn't.
    EXPECT_EQ(oper.AddShapeTransition(1, 2, MakePlanarBody(ZEOMathDirection(0, -1, 0)), 1), 1);
  };
  const auto withAnyShape = [this](Oper& oper) {
    EXPECT_EQ(oper.AddShapeTransition(1, 2, MakeUpright(0, 1).body, 0), 1);
  };
  // The functions in the table are called after the loop has filled this vector. It is declared
  // out here because toGivenVertices refers to the sweeps of the current case.
  std::vector<Sweep> sweeps;
  const auto toGivenVertices = [&](Oper& oper) {
    const auto getTop = [](const Sweep& sweep, bool isStart) {
      const auto& edge = static_cast<const ZEOEdge&>(*sweep.opposite[1]);  // it runs backwards
      return ZEOListPtrZEOVertex{isStart ? edge.GetStartVertex() : edge.GetEndVertex()};
    };
    // The vertices wanted are the two upper corners at the gap. As the opposite edges run
    // backwards, the first sweep has its corner at the start of the edge and the second one at the
    // end.
    const ZEOListPtrZEOVertex before = getTop(sweeps[0], true), behind = getTop(sweeps[1], false);
    EXPECT_EQ(oper.AddSweepTransition(1, 2, sweeps[0].body, sweeps[1].body, &before, &behind), 1);
  };
  const Points same = {{6, 0, 0}, {10, 0, 0}, {10, 0, 2}, {6, 0, 2}},
               higher = {{6, 0, 0}, {10, 0, 0}, {10, 0, 4}, {6, 0, 4}},
               oblique = {{6, 0, 0}, {10, 0, 0}, {10, 0, 2}, {7, 0, 2}},
               leaning = {{6, 0, 0}, {10, 0, 0}, {10, 1, 2}, {6, 1, 2}};
  const struct {
    const char* name;
    std::function<void(Oper&)> tell;
    Points next;
    // The gap is 2 wide and 2 high, which gives 4. If the next sweep is 4 high, the mean height is
    // 3 and the fill has 6. If it is oblique, the upper side is 3 wide and the fill has 5. Along
    // the reference, the leaning sweep leaves an upright part of 4 and a triangle of 1 beside the
    // sweep.
    double area;  // of the fill; 0 if there is no formula for it
  } cases[] = {
      {"by itself", byItself, same, 4},
      {"by itself, higher", byItself, higher, 6},
      {"by itself, oblique", byItself, oblique, 5},
      {"by itself, leaning", byItself, leaning, 0},
      {"along a reference", alongReference, same, 4},
      {"along a reference, higher", alongReference, higher, 6},
      {"along a reference, oblique", alongReference, oblique, 5},
      {"along a reference, leaning", alongReference, leaning, 5},
      {"along a direction", alongDirection, same, 4},
      {"along a direction, higher", alongDirection, higher, 6},
      {"along a direction, oblique", alongDirection, oblique, 5},
      {"along a direction, leaning", alongDirection, leaning, 0},
      {"in a plane", inPlane, same, 4},
      {"in a plane, higher", inPlane, higher, 6},
      {"in a plane, oblique", inPlane, oblique, 5},
      {"with any shape", withAnyShape, higher, 6},
      {"to given vertices, higher", toGivenVertices, higher, 6},
      {"to given vertices, oblique", toGivenVertices, oblique, 5},
  };
  for (const auto& tried : cases) {
    SCOPED_TRACE(tried.name);
    sweeps = {MakeUpright(0, 4), MakeSweep(tried.next)};
    Oper* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), sweeps);
    tried.tell(*oper);
    ZEOBody* result = Run(oper);
    EXPECT_TRUE(result) << error->GetNLSMessage().CStr();
    // A missing result ends the current case and not the test, so that one failure doesn't hide
    // the cases behind it.
    if (!result) continue;
    EXPECT_EQ(result->GetDomains().Size(), 1);
    // The result contains both sweeps, so their areas are subtracted to leave that of the fill.
    const double area = GetArea(result) - GetArea(sweeps[0].body) - GetArea(sweeps[1].body);
    if (tried.area > 0) {
      EXPECT_NEAR(area, tried.area, 1e-6);
    }
  }
}

// Next to a shell that leans away, newer configurations add a planar face between the shell and the straight
// continuation.
TEST_F(FillSweepRibbon, KnowsFewerWaysInOldConfigurations) {
  for (const auto& [level, nbFaces] : {std::pair(ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel2, 2),
                                       {ZEOKVXVersionLevel_PolyFillSweepRibbon_ApplyTransfoToGuide, 1}}) {
    const ZEORef configuration(GetKVXSoftwareConfiguration(level));
    ZEOTopData old(configuration.Get());
    // The operator is declared last and so destroyed first, before the data and the configuration
    // it was created with. The order of these three declarations matters for this reason.
    const std::unique_ptr<ZEOQDPolyFillSweepRibbonTopOper> oper(
        ZEOCreatePolyFillSweepRibbonTopOper(factory.Get(), &old, MakeLegs({{0, 0, 0}, {10, 0, 0}})));
    for (const Sweep& sweep : {MakeUpright(0, 4), MakeSweep({{6, 0, 0}, {10, 0, 0}, {10, 1, 2}, {6, 1, 2}})})
      oper->AddSweepBody(sweep.body, sweep.onGuide, sweep.opposite, nullptr);
    oper->SetRefDraftDirection(ZEOMathDirection(ZEOMathK));
    ZEOBody* result = nullptr;
    ASSERT_EQ(oper->RunAndGetResult(result, error.Out()), S_OK);
    ZEOListPtrZEOCell fills;
    oper->GetAllOutputFillFaces(fills);
    EXPECT_EQ(fills.Size(), nbFaces);
  }
}

TEST_F(FillSweepRibbon, TellsThatAPlaneDoesNotFit) {
  auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), {MakeUpright(0, 4), MakeUpright(6, 10)});
  // The plane contains the guide, but it leans by 45 degrees, while the sweeps stand upright at
  // the gap. It can't hold the upper corners.
  oper->AddShapeTransition(1, 2, MakePlanarBody(ZEOMathDirection(0, -1, 1)), 1);
  EXPECT_FALSE(Run(oper));
  ASSERT_TRUE(error);
  EXPECT_STREQ(error->GetMsgId().CStr(), "QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
  // The error only says that the operation failed. The reason is in its list of diagnoses, which
  // also names the places concerned.
  const auto& diagnoses = dynamic_cast<const ZEOTopOpInError&>(*error).GetDiagnosisList();
  ASSERT_EQ(diagnoses.Size(), 1);
  EXPECT_STREQ(diagnoses[1]->GetMsgId().CStr(), "QDPolyInFillRibbonBadPlanarTransition_ERR_9246");
  ZEOListPtrZEOBody borders, planes;
  diagnoses[1]->GetLocation(borders, planes);
  ASSERT_EQ(borders.Size(), 1);
  ASSERT_EQ(planes.Size(), 1);
  // The border reported is that of the gap: 2 along the guide, 2 opposite and 2 at each sweep.
  EXPECT_NEAR(GetLength(borders[1]->GetCells(1)), 8, 1e-9);
  EXPECT_TRUE(ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(planes[1]));
}

// The sweeps meet at 5. Where their edges lie on one line there is nothing to fill, even if one is
// higher. Otherwise a triangle of 1 fits between them: 10 + 1 + 5 * sqrt(5) for the leaning sweep,
// and 10 + 1 + 9 for the oblique one.
TEST_F(FillSweepRibbon, JoinsSweepsInContact) {
  const struct {
    const char* name;
    Points next;
    int nbFillFaces;
    double area;
  } cases[] = {
      {"alike", {{5, 0, 0}, {10, 0, 0}, {10, 0, 2}, {5, 0, 2}}, 0, 20},
      {"higher", {{5, 0, 0}, {10, 0, 0}, {10, 0, 4}, {5, 0, 4}}, 0, 30},
      {"leaning", {{5, 0, 0}, {10, 0, 0}, {10, 1, 2}, {5, 1, 2}}, 1, 11 + 5 * std::sqrt(5)},
      {"oblique", {{5, 0, 0}, {10, 0, 0}, {10, 0, 2}, {6, 0, 2}}, 1, 20},
  };
  for (const auto& tried : cases) {
    for (const bool hasDirection : {false, true}) {
      SCOPED_TRACE(testing::Message() << tried.name << (hasDirection ? ", along a reference" : ""));
      ZEOBody* guide = MakeLegs({{0, 0, 0}, {5, 0, 0}, {10, 0, 0}});
      auto* oper = Create(guide, {MakeUpright(0, 5), MakeSweep(tried.next)});
      if (hasDirection) oper->SetRefDraftDirection(ZEOMathDirection(ZEOMathK));
      ZEOBody* result = Run(oper, [&] {
        EXPECT_EQ(oper->GetNbOutputPatches(), 3);  // also if there is nothing to fill
        ZEORawCollint patches;
        // The vertex where the sweeps meet still finds a patch, so a caller can ask for the
        // transition there without knowing whether it has faces.
        EXPECT_EQ(oper->RetrievePatchesFromGuideCell(&GetVertex(*guide, 1), patches, 1), 1);
        ZEOListPtrZEOCell faces;
        oper->GetAllOutputFillFaces(faces);
        EXPECT_EQ(faces.Size(), tried.nbFillFaces);
      });
      EXPECT_TRUE(result) << error->GetNLSMessage().CStr();
      if (!result) continue;
      EXPECT_EQ(result->GetDomains().Size(), 1);
      EXPECT_NEAR(GetArea(result), tried.area, 1e-6);
    }
  }

  // The fill lies between them even if they overlap slightly.
  auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}),
                      {MakeUpright(0, 5.0002), MakeSweep({{4.9998, 0, 0}, {10, 0, 0}, {10, 1, 2}, {4.9998, 1, 2}})});
  // The sweeps overlap by 0.0004. The three opposite edges are those of the two sweeps and one of
  // the fill between them, and they must still form a chain.
  EXPECT_TRUE(Run(oper, [&] {
    ZEOListPtrZEOCell opposite;
    ZEORawCollint orientations;
    oper->GetOutputOppositeBoundaryEdges(opposite, orientations, nullptr);
    EXPECT_EQ(opposite.Size(), 3);
    EXPECT_TRUE(FollowEachOther(opposite, orientations));
  }));
}

TEST_F(FillSweepRibbon, ReachesToProfiles) {
  // The profile is drawn upwards, downwards and as an exact wire. The operator is told which
  // vertex stands on the guide: for the second profile this is its last vertex, hence the
  // comparison that yields index 1.
  ZEOBody* const profiles[] = {MakeLegs({{5, 0, 0}, {5, 0, 3}}), MakeLegs({{5, 0, 3}, {5, 0, 0}}),
                               support::MakeExactWire(factory, {{5, 0, 0}, {5, 0, 3}})};
  for (ZEOBody* profile : profiles) {
    auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), {MakeUpright(0, 4), MakeUpright(6, 10)});
    // Profiles are numbered together with the sweeps, so this one gets 3 although it stands
    // between 1 and 2. The fills below are ordered along the guide instead: from 1 to 3, then from
    // 3 to 2.
    EXPECT_EQ(oper->AddSweepProfileBody(profile, &GetVertex(*profile, profile == profiles[1])), 3);
    ZEOBody* result = Run(oper, [&] {
      ZEORawCollint patches, before, behind;
      EXPECT_EQ(oper->GetOutputFillPatches(patches, nullptr, &before, &behind), 2);
      EXPECT_EQ(behind[1], 3);
      EXPECT_EQ(before[2], 3);
      EXPECT_EQ(oper->GetNbInputSweepBodies(), 3);
    });
    ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
    EXPECT_EQ(result->GetDomains().Size(), 1);
    // The sweeps have 8 each. Each half of the gap is 1 wide and rises from 2 to 3, which adds 2.5
    // twice.
    EXPECT_NEAR(GetArea(result), 21, 1e-6);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// The faces on both sides of the step meet in a point.
TEST_F(FillSweepRibbon, PassesAStepAsHighAsItsProfiles) {
  // The step is 4 high, like the profiles. The face before it ends at height 4, where the face
  // behind it begins, so they share the point (3, 0, 4) and no edge. The area is 3 * 4 + 2 * 4 =
  // 20.
  const Points steps = {{0, 0, 0}, {3, 0, 0}, {3, 0, 4}, {5, 0, 4}};
  for (ZEOBody* guide : {MakeLegs(steps), MakeWire({steps})}) {
    auto* oper = Create(guide, {});
    for (const ZEOMathPoint& foot : {steps.front(), steps.back()}) {
      ZEOBody* profile = MakeLegs({foot, foot + ZEOMathVector(0, 0, 4)});
      oper->AddSweepProfileBody(profile, &GetVertex(*profile, 0));
    }
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
    EXPECT_NEAR(support::GetTriangles(*result).GetArea(), 20, 1e-6);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

TEST_F(FillSweepRibbon, ReachesFromProfileToProfile) {
  // The second guide ends with an edge of 0.0005. So short a leg must neither stop the fill nor
  // spoil the journal.
  const Points straight = {{0, 0, 0}, {4, 0, 0}}, withShortEnd = {{0, 0, 0}, {3.9995, 0, 0}, {4, 0, 0}};
  for (const Points& guide : {straight, withShortEnd}) {
    auto* oper = Create(MakeLegs(guide), {});
    oper->SetRefDraftDirection(ZEOMathDirection(ZEOMathK));
    for (const double foot : {0.0, 4.0}) {
      ZEOBody* profile = MakeLegs({{foot, 0, 0}, {foot, 0, 3}});
      oper->AddSweepProfileBody(profile, &GetVertex(*profile, 0));
    }
    ZEOBody* result = Run(oper);
    ASSERT_TRUE(result);
    EXPECT_FALSE(IsJournalWrong(*result));
  }
}

// There is nothing to fill between walls that meet over a step.
TEST_F(FillSweepRibbon, JoinsWallsOnAStep) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {8, 0, 1}});
  // At x = 4 the first wall reaches from 0 to 2 and the second from 1 to 4. They touch along the
  // part from 1 to 2, which is enough to make one domain of 8 + 12 = 20.
  ZEOBody* walls = Run(Create(guide, {MakeUpright(0, 4), MakeSweep({{4, 0, 1}, {8, 0, 1}, {8, 0, 4}, {4, 0, 4}})}));
  ASSERT_TRUE(walls);
  EXPECT_EQ(walls->GetDomains().Size(), 1);
  EXPECT_NEAR(GetArea(walls), 20, 1e-6);
}

TEST_F(FillSweepRibbon, FillsAGable) {
  auto* oper = Create(MakeLegs({{0, 0, 0}, {4, 0, 0}}), {});
  for (const double foot : {0.0, 4.0}) {
    // Both rafters end in the point (2, 0, 3), so the fill has no opposite edge. Three edges and
    // an area of 4 * 3 / 2 = 6 are left.
    ZEOBody* rafter = MakeLegs({{foot, 0, 0}, {2, 0, 3}});
    oper->AddSweepProfileBody(rafter, &GetVertex(*rafter, 0));
  }
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
  EXPECT_NEAR(GetArea(result), 6, 1e-6);
  EXPECT_EQ(result->GetCells(1).Size(), 3);
}

TEST_F(FillSweepRibbon, RefusesWhatItCannotUse) {
  auto* oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), {MakeUpright(0, 4), MakeUpright(6, 10)});
  // These four calls are refused: there is no body, no profile, no sweep with the number 3, and no
  // infinite plane. None of them spoils the operator, because the run below succeeds.
  EXPECT_EQ(oper->AddSweepBody(nullptr, {}, {}, nullptr), 0);
  EXPECT_EQ(oper->AddSweepProfileBody(nullptr, nullptr), 0);
  EXPECT_EQ(oper->AddSweepTransition(1, 3, ZEOMathDirection(ZEOMathK)), 0);
  EXPECT_EQ(oper->AddShapeTransition(1, 2, MakeUpright(0, 1).body, 1), 0);
  const Sweep late = MakeUpright(4, 6);
  EXPECT_TRUE(Run(oper, [&] {
    // Once the operator has run, its input is closed. The new sweep would fit into the gap, but it
    // is refused, and the number of sweeps stays 2.
    EXPECT_EQ(oper->AddSweepBody(late.body, late.onGuide, late.opposite, nullptr), 0);
    EXPECT_EQ(oper->AddSweepTransition(1, 2, ZEOMathDirection(ZEOMathK)), 0);
    EXPECT_EQ(oper->GetNbInputSweepBodies(), 2);
  }));
  // A body without opposite cells, and a guide with a wire that has no body along it.
  oper = Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), {MakeUpright(0, 10)});
  // Here the refusal has consequences: the next run is expected to fail, although the first body
  // covers the whole guide.
  EXPECT_EQ(oper->AddSweepBody(late.body, late.onGuide, {}, nullptr), 0);
  EXPECT_FALSE(Run(oper));
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  guide->AddDomain(GetWire(*MakeLegs({{0, 9, 0}, {10, 9, 0}})));
  EXPECT_FALSE(Run(Create(guide, {MakeUpright(0, 10)})));
}

TEST_F(FillSweepRibbon, LeavesFacesOut) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  const std::vector<Sweep> sweeps = {MakeUpright(0, 3), MakeUpright(4, 6), MakeUpright(7, 10)};
  auto* oper = Create(guide, {sweeps[0]});
  const ZEOListPtrZEOCell removed = sweeps[1].body->GetCells(2);
  // The only face of the middle sweep is left out, yet the body keeps its number, and the next one
  // gets 3. The gap then reaches from 3 to 7, and one fill closes it, so the result has three
  // faces.
  EXPECT_EQ(oper->AddSweepBody(sweeps[1].body, sweeps[1].onGuide, sweeps[1].opposite, &removed), 2);
  EXPECT_EQ(oper->AddSweepBody(sweeps[2].body, sweeps[2].onGuide, sweeps[2].opposite, nullptr), 3);
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
  EXPECT_NEAR(GetArea(result), 20, 1e-6);
  EXPECT_EQ(result->GetCells(2).Size(), 3);
  for (const ZEOCell* edge : sweeps[1].body->GetCells(1)) EXPECT_TRUE(journal->IsDeleted(edge));
  // Each face comes from the guide or from a sweep.
  for (const ZEOCell* face : result->GetCells(2)) {
    const ZEOListPtrZEOGeometry origins = journal->GetFirsts(*face);
    const auto isInput = [&](const ZEOGeometry* origin) {
      const auto& cell = static_cast<const ZEOCell&>(*origin);
      // The middle sweep is missing from this list on purpose of the test: a face that named it as
      // an origin would refer to something that was removed. The check for at least one origin is
      // needed because all_of accepts an empty list.
      return guide->IsHolding(cell) || sweeps[0].body->IsHolding(cell) || sweeps[2].body->IsHolding(cell);
    };
    EXPECT_GT(origins.Size(), 0);
    EXPECT_TRUE(std::ranges::all_of(origins, isInput)) << origins.Size();
  }
}

// The second shell is twice as high. Records contain transitions since version 4, and their directions since version 5.
// A record that announces one shell, but contains both, is damaged.
TEST_F(FillSweepRibbon, ReadsOldRecords) {
  for (const auto& [version, nbSweeps, area] :
       {std::tuple(1, 2, 30), {2, 2, 30}, {3, 2, 30}, {4, 2, 32}, {5, 2, 30}, {6, 2, 0}, {1, 1, 0}}) {
    // An area of 0 marks a record that must not be loaded. The sweeps have 8 + 16 = 24, and the
    // fill between heights 2 and 4 adds 6. In version 4, with a transition but no direction for
    // it, the fill has 8.
    SCOPED_TRACE(testing::Message() << version << " " << nbSweeps);
    const std::unique_ptr<ZEOQDPolyFillSweepRibbonTopOper> recorded(
        Create(MakeLegs({{0, 0, 0}, {10, 0, 0}}), {MakeUpright(0, 4), MakeUpright(6, 10, 4)}));
    ZEOQDPolyOperTopExt& extension = recorded->GetPolyOperExtension();
    extension.RequireDefinitionOfInputAndOutputObjects();
    ZEOKVXStream stream;
    int position = 0;
    short word = 0;
    // The qualified call writes just the part of the base class. What follows is written by hand,
    // since the layout depends on the version, and the order of the calls must be the one in which
    // the loader reads.
    extension.ZEOExtGeoOperator::WriteInputExt(stream);
    stream.OpenWriteStreamHeader(position, word, 1, "");
    stream.WriteLong("", nbSweeps);
    // From version 3 on, three numbers belong to a sweep instead of two. The record with one sweep
    // announces a single pair, although the operator above was given both bodies.
    stream.WriteLongs("", nbSweeps == 1 ? ZEORawCollint{1, 1}
                          : version < 3 ? ZEORawCollint{1, 1, 1, 1}
                                        : ZEORawCollint{1, 1, 0, 1, 1, 0});
    if (version >= 4) {
      stream.WriteLong("", 1);
      stream.WriteLongs("", {1, 2, 0, 0, 0});
    }
    if (version >= 5) stream.WriteLongs("", {1});
    if (version >= 2) {
      stream.WriteBoolean("", 1);
      stream.WriteVector("", ZEOMathK);
    }
    if (version >= 5) {
      stream.WriteLong("", 1);
      stream.WriteVector("", ZEOMathK);
    }
    // Position and word come from the call that opened the header and belong to it, so they are
    // passed on unchanged. The stream must be rewound before the loader can read from its
    // beginning.
    stream.CloseWriteStreamHeader(position, word);
    stream.Rewind();

    const std::unique_ptr<ZEOKVXOperator> loaded(ZEOLoadPolyFillSweepRibbon(stream, 1, static_cast<short>(version)));
    ASSERT_EQ(loaded != nullptr, area > 0);
    if (!loaded) continue;
    ASSERT_EQ(loaded->Run(), 0);
    EXPECT_NEAR(GetArea(loaded->IsTopological()->GetResult()), area, 1e-6);
  }
}

// Only the fill is extended, to a little beyond the target.
TEST_F(FillSweepRibbon, ReachesToATarget) {
  const struct {
    const char* name;
    double inGap, height;  // of the guide's corner in the gap, and of the target
    double width;          // of the gap, along the guide
  } cases[] = {{"straight", 0, 5, 2},
               {"bent", 1, 5, 2 * std::sqrt(2)},
               {"downwards", 1, -5, 2 * std::sqrt(2)},
               {"there already", 0, 1, 2}};
  for (const auto& [name, inGap, height, width] : cases) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(name);
      // For the target below the guide the sweeps hang down as well, so that the fill has to go on
      // in the direction in which they already point.
      const double top = height < 0 ? -2 : 2;
      Points first = {{0, 0, 0}, {4, 0, 0}, {4, 0, top}, {0, 0, top}},
             second = {{6, 0, 0}, {10, 0, 0}, {10, 0, top}, {6, 0, top}};
      Points guide = {{0, 0, 0}, {4, 0, 0}, {5, inGap, 0}, {6, 0, 0}, {10, 0, 0}};
      // The sweeps stay as they are while the guide is reversed, so the result must not depend on
      // whether both run the same way.
      if (isTurned) std::ranges::reverse(guide);
      auto* oper = Create(MakeLegs(guide), {MakeSweep(first), MakeSweep(second)});
      oper->SetRefDraftDirection(ZEOMathDirection(ZEOMathK));
      oper->EnableExtrapolationBeyondTarget(
          MakeSweep({{-1, -2, height}, {11, -2, height}, {11, 2, height}, {-1, 2, height}}).body);
      ZEOListPtrZEOCell opposite;
      ZEORawCollint orientations;
      ZEOBody* result = Run(oper, [&] { oper->GetOutputOppositeBoundaryEdges(opposite, orientations, nullptr); });
      ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
      EXPECT_EQ(result->GetDomains().Size(), 1);
      // The sweeps are 2 high, so a target at 5 or -5 leaves 3 to go, and one at 1 leaves nothing.
      // For the straight gap and the target at 5, the area is 16 + 2 * 5 = 26, and the opposite
      // side is 8 + 2 + 2 * 3 = 16 long, with both flanks of the fill. The tolerance leaves room
      // for the part beyond the target.
      const double rest = std::max(std::fabs(height) - 2, 0.);
      EXPECT_NEAR(GetArea(result), 16 + width * (2 + rest), 0.3);
      EXPECT_NEAR(GetLength(opposite), 8 + width + 2 * rest, 0.3);
      EXPECT_TRUE(FollowEachOther(opposite, orientations));
    }
  }
}

// Upright faces on all sides of a square, which end before its corners or at them.
TEST_F(FillSweepRibbon, ClosesAroundAGuide) {
  const Points square = {{0, 0, 0}, {10.4, 0, 0}, {10.4, 10.4, 0}, {0, 10.4, 0}, {0, 0, 0}};
  for (const auto& [isTurned, end] : {std::pair(false, 0.8), {true, 0.8}, {false, 1.0}, {true, 1.0}}) {
    std::vector<Sweep> sweeps;
    for (int k = 0; k < 4; ++k) {
      // A sweep begins 1.04 behind its corner and ends 2.08 before the next one, or exactly there.
      // The gaps of the first kind lead around the corners of the guide.
      ZEOMathPoint from = square[k] + 0.1 * (square[k + 1] - square[k]),
                   to = square[k] + end * (square[k + 1] - square[k]);
      // Turned sweeps run against the guide, but still cover the same part of their side.
      if (isTurned) std::swap(from, to);
      const ZEOMathVector up(0, 0, 2);
      sweeps.push_back(MakeSweep({from, to, to + up, from + up}));
    }
    auto* oper = Create(MakeLegs(square), sweeps);
    ZEOBody* result = Run(oper, [&] {
      ZEORawCollint patches, behind;
      // A closed guide has as many gaps as sweeps. The first fill leads into sweep 1, so it lies
      // across the point where the guide begins and ends.
      EXPECT_EQ(oper->GetOutputFillPatches(patches, nullptr, nullptr, &behind), 4);
      EXPECT_EQ(behind[1], 1);
    });
    ASSERT_TRUE(result) << error->GetNLSMessage().CStr();
    EXPECT_EQ(result->GetDomains().Size(), 1);
    // However the sides are shared between sweeps and fills, the walls stand on the whole square:
    // 4 * 10.4 * 2 = 83.2.
    EXPECT_NEAR(GetArea(result), 83.2, 1e-6);
  }
}

}  // namespace
