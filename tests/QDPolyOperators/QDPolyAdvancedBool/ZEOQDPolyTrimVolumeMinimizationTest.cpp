/*
 * Tests how an engine trims a volume back to what its faces to keep need, by comparing what is
 * left with volumes worked out by hand. A case gives a mesh, or an outline raised to a prism, and
 * a function that sorts each face by a point in it. The Run overloads pass these down to the
 * private one, which builds a tilted body, hands the sorted faces to the engine, checks journal
 * and factory, and returns the signed volume. One test drives the engine directly, as it also
 * looks at the domains of the result.
 */
#include "QDPolyAdvancedBool/ZEOQDPolyTrimVolumeMinimization.h"

#include <cmath>
#include <functional>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "support/Forced.h"
#include "support/OperatorTest.h"

namespace {

using namespace support;
using Engine = ZEOQDPolyTrimVolumeMinimization;

// The values index the array of face lists in Run, so a further value needs a larger array there.
// Skin faces are sorted out, but aren't handed to the engine.
enum Kind { Skin, Keep, Minimize, Minim, Stopper };

// A wall of a pocket, from here to the next corner.
struct Corner {
  double x, y;
  Kind kind;
};
using Outline = std::vector<Corner>;

// Volumes 1 deep under a skin in z = 0.
class TrimVolumeMinimization : public OperatorTest {
 protected:
  using TellKind = std::function<Kind(const ZEOMathPoint&)>;
  using Set = std::function<void(Engine&)>;

  // Returns what is left of a volume that is cut out. Checks that as much is left of its mirror image that is filled
  // in. Both are turned, so that nothing runs along the axes. The value is negative if the result is the body itself.
  double Run(const Triangles& mesh, const TellKind& tellKind, const Set& set, double anchoringLength = 0) {
    const double cut = Run(mesh, tellKind, set, anchoringLength, false);
    EXPECT_NEAR(cut, Run(mesh, tellKind, set, anchoringLength, true), 1e-3);
    return cut;
  }

  // Runs with a prism that has the given walls. Faces on the skin and at the bottom aren't walls.
  double Run(const Outline& outline, const Set& set) {
    std::vector<ZEOMathPoint> corners;
    for (const Corner& corner : outline) corners.emplace_back(corner.x, corner.y, 0);
    const auto tellKind = [&](const ZEOMathPoint& point) {
      if (point.GetZ() > -1e-6) return Skin;
      for (std::size_t k = 0; k < outline.size(); ++k) {
        const ZEOMathVector wall = corners[(k + 1) % corners.size()] - corners[k], way = point - corners[k];
        // The place along the wall as a fraction of its length, which tells walls in one line
        // apart. With corners at x = 0, 2 and 8 on y = 0, a point at x = 5 has 0.5 on the wall
        // from 2 to 8, but 2.5 on the one from 0 to 2.
        const double along = way * wall / wall.SquareNorm();
        const bool isOnWall = std::abs((wall ^ way).GetZ()) < 1e-6 && along > 0 && along < 1;
        if (isOnWall && point.GetZ() > -1 + 1e-6) return outline[k].kind;
      }
      return Minimize;
    };
    return Run(MakePrism(corners, 1).Move(0, 0, -1), tellKind, set);
  }

  // Makes a pocket, 10 x 8, around a stopper. The wall at y = 0 is to be kept.
  Triangles MakeRing(const std::vector<ZEOMathPoint>& stopper) {
    ZEOBody* pocket = MakeBody(factory, MakeBox({0, 0, -1}, {10, 8, 0}));
    // Reaches from z = -2 to 2, past the bottom at -1 and the skin at 0, so that the removal goes
    // right through the pocket.
    ZEOBody* removed = MakeBody(factory, MakePrism(stopper, 4).Move(0, 0, -2));
    const ZEOBody* ring =
        OperatorTest::Run(ZEOCreatePolyBooleanTopOper(factory.Get(), NewTopData(), ZEOBoolRemoval, pocket, removed));
    return GetTriangles(*ring);
  }
  static Kind TellKindInRing(const ZEOMathPoint& point) {
    if (point.GetZ() > -1e-6) return Skin;
    if (point.GetY() < 1e-6) return Keep;
    // The stoppers in use stay more than 1 away from the sides at x = 0, x = 10 and y = 8, so
    // these bounds hold their faces and no outer wall.
    const bool isInside = point.GetX() > 1 && point.GetX() < 9 && point.GetY() < 7 && point.GetZ() > -1 + 1e-6;
    return isInside ? Stopper : Minimize;
  }

 private:
  double Run(const Triangles& mesh, const TellKind& tellKind, const Set& set, double anchoringLength, bool fills) {
    ZEOMath3x3Matrix matrix(ZEOMathVector(1, 2, 3), 0.7);
    // Taken before the column is reversed, so that it is the same in both runs. Reversed, z from
    // -1 to 0 becomes a height from 1 to 0 along it, and the same mesh stands on the skin.
    const ZEOMathDirection up(matrix.GetThirdColumn());
    if (fills) matrix.SetThirdColumn(-up);
    const ZEOMathTransformation position(matrix, {5, 6, 7});
    ZEOMathTransformation back;
    position.ComputeInverse(back);
    ZEOBody* body = MakeBody(factory, Triangles(mesh).Move(position));
    ZEOListPtrZEOCell faces[5];
    for (ZEOCell* face : body->GetCells(2)) {
      ZEOMathPoint point;
      face->GetInnerPoint(point);
      // The functions that tell kinds only know the upright layout, so the point is taken back to
      // it first.
      faces[tellKind(back * point)].Append(face);
    }
    ZEORawColldouble lengths;
    for (int k = 0; k < faces[Stopper].Size(); ++k) lengths.Append(anchoringLength);

    // Counted when the body is already there. Once the engine is destroyed and the result removed,
    // the number has to be the same again.
    const int nbObjects = factory->GetNbObjects();
    journal.Reset(new ZEOKVXJournalList(nullptr));
    ZEOBody* result = nullptr;
    {
      Engine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get(), 1), nullptr, *body, up, fills);
      engine.SetSpecFaces(faces[Keep], faces[Minimize], &faces[Stopper], &lengths);
      engine.SetMinimFaces(faces[Minim]);
      if (set) set(engine);
      result = engine.Compute(journal.Get());
    }
    if (!result) return 0;
    const double volume = std::abs(GetTriangles(*result).GetVolume());
    // The engine returns the body itself if it trims nothing. The sign tells this from a new body
    // of equal volume, and returning here keeps the input from being removed as a result.
    if (result == body) return -volume;
    EXPECT_EQ(result->GetCells(3).Size(), result->GetNbDomains());
    CheckJournal(*body, *result);
    factory->Remove(result);
    EXPECT_EQ(factory->GetNbObjects(), nbObjects) << "Working bodies stay in the factory.";
    return volume;
  }

  // Checks that every face of the result is new or has a source, and that every former face is deleted or has images.
  void CheckJournal(const ZEOBody& before, const ZEOBody& result) const {
    int nbNew = 0;
    for (const ZEOCell* face : result.GetCells(2)) {
      const ZEOListPtrZEOGeometry firsts = journal->GetFirsts(*face, ZEOKVXJournal::OrItself);
      if (firsts.Size() == 0) nbNew += journal->TrackObjectCreation(face);
      EXPECT_TRUE(firsts.Size() > 0 || journal->TrackObjectCreation(face));
      for (const ZEOGeometry* first : firsts) EXPECT_TRUE(before.IsHolding(*ZEOKVXCast<ZEOCell>(first)));
    }
    EXPECT_GT(nbNew, 0);
    for (const ZEOCell* face : before.GetCells(2)) {
      const ZEOListPtrZEOGeometry lasts = journal->GetLasts(*face, ZEOKVXJournal::OrItself);
      EXPECT_TRUE(lasts.Size() > 0 || journal->IsDeleted(face));
      for (const ZEOGeometry* last : lasts) EXPECT_TRUE(result.IsHolding(*ZEOKVXCast<ZEOCell>(last)));
    }
  }
};

// A trough, 4 long, 16 wide above and 2 below. At one end, a part that is 6 wide above and 2 below is a separate face.
TEST_F(TrimVolumeMinimization, KeepsWhatStandsOnFacesToKeep) {
  // Points 0 to 5 go round the end at x = 0 and 6 to 11 round the other in the same order, so a +
  // 6 lies opposite a. Points 0 to 3 are in the skin, 4 and 5 at the bottom.
  Triangles trough;
  for (const double x : {0.0, 4.0}) {
    for (const double y : {8.0, 3.0, -3.0, -8.0}) trough.AddPoint({x, y, 0});
    for (const double y : {-1.0, 1.0}) trough.AddPoint({x, y, -1});
  }
  for (const auto& [a, b, group] : {std::array{0, 1, 0}, {1, 2, 0}, {2, 3, 0}, {3, 4, 1}, {4, 5, 2}, {5, 0, 3}}) {
    trough.AddQuad(a, a + 6, b + 6, b, group);
  }
  trough.AddQuad(1, 2, 4, 5, 4);
  trough.AddTriangle(0, 1, 5, 5);
  trough.AddTriangle(2, 3, 4, 6);
  trough.AddQuad(6, 11, 10, 7, 7);
  trough.AddQuad(7, 10, 9, 8, 7);
  const auto tellKind = [](const ZEOMathPoint& point) {
    if (point.GetZ() > -1e-6) return Skin;
    // The part to keep narrows from 3 on either side at z = 0 to 1 at z = -1, hence 3 + 2z. The
    // triangles beside it fall outside.
    return point.GetX() < 1e-6 && std::abs(point.GetY()) < 3 + 2 * point.GetZ() ? Keep : Minimize;
  };
  const auto setAngle = [](double angle) { return [=](Engine& engine) { engine.SetDraftAngle(angle); }; };
  // Upright planes at y = 3 and y = -3 leave a section of 2 + 2 * 12 / 7 = 5.4286, and times the
  // length of 4 this is 21.714.
  EXPECT_NEAR(Run(trough, tellKind, setAngle(0)), 21.714, 1e-3);
  // Planes that lean inwards by 30 degrees from the same edges take a further 0.1605 from the
  // section on either side: 21.714 - 4 * 0.321 = 20.430.
  EXPECT_NEAR(Run(trough, tellKind, setAngle(30)), 20.430, 1e-3);
  EXPECT_NEAR(Run(trough, tellKind, setAngle(-5)), 21.714, 1e-3);
  EXPECT_NEAR(Run(trough, tellKind, nullptr), -36, 1e-3);
}

TEST_F(TrimVolumeMinimization, CutsWhereFacesToKeepEnd) {
  const Outline part = {{10, 8, Minimize}, {0, 8, Minimize}, {0, 0, Minimize},
                        {2, 0, Keep},      {8, 0, Minimize}, {10, 0, Minimize}};
  const Outline level = {{10, 2, Minimize}, {10, 4, Minimize}, {8, 4, Keep},     {2, 4, Minimize}, {0, 4, Minimize},
                         {0, 0, Minimize},  {2, 0, Keep},      {8, 0, Minimize}, {10, 0, Minimize}};
  // The strips behind the two walls, 4 x 8 and 10 x 3, share 4 x 3, so 32 + 30 - 12 = 50 is left.
  const Outline corner = {{10, 8, Minimize}, {0, 8, Minimize}, {0, 3, Keep},
                          {0, 0, Keep},      {4, 0, Minimize}, {10, 0, Minimize}};
  // Strips 3 and 2.5 wide make 5.5 * 8 = 44. With a least length of 0.5, the gap of 0.5 between
  // them stays filled, which makes 6 * 8 = 48.
  const Outline parts = {{10, 8, Minimize}, {0, 8, Minimize}, {0, 0, Minimize}, {2, 0, Keep},
                         {5, 0, Minimize},  {5.5, 0, Keep},   {8, 0, Minimize}, {10, 0, Minimize}};
  const Outline most = {{10, 8, Keep}, {0, 8, Keep}, {0, 0, Keep}, {10, 0, Minimize}};
  const struct {
    const char* name;
    const Outline& outline;
    Set set;
    double volume;
  } cases[] = {
      {"part of a wall", part, [](Engine&) {}, 48},
      {"ends face each other", level, [](Engine&) {}, 24},
      {"planes meet", corner, [](Engine&) {}, 50},
      {"planes that meet don't count", corner, [](Engine& engine) { engine.DisablePlanesInClash(); }, -80},
      {"two parts", parts, [](Engine&) {}, 44},
      {"two parts near to each other", parts, [](Engine& engine) { engine.SetMinLength(0.5); }, 48},
      {"nothing lies behind", most, [](Engine&) {}, -80},
  };
  for (const auto& [name, outline, set, volume] : cases) {
    SCOPED_TRACE(name);
    const auto setAll = [&](Engine& engine) {
      engine.SetDraftAngle(0);
      set(engine);
    };
    EXPECT_NEAR(Run(outline, setAll), volume, 1e-3);
  }
}

// A part of the volume projects beside the wall to keep.
TEST_F(TrimVolumeMinimization, CutsOverhangsOffWhenAllIsMinimized) {
  const auto setFull = [](Engine& engine) { engine.SetFullMinimizationBehavior(1, 0); };
  // The piece beyond x = 4 reaches down to y = 1, below the inner corner at y = 2. Of 16 + 7.5 =
  // 23.5, a cut at y = 2 takes the triangle of 3 * 1 / 2, which leaves 22.
  Outline right = {{0, 4, Minimize}, {0, 0, Keep},     {4, 0, Minimize},
                   {4, 2, Minimize}, {7, 1, Minimize}, {7, 4, Minimize}};
  const Outline left = {{4, 4, Minimize}, {-3, 4, Minimize}, {-3, 1, Minimize},
                        {0, 2, Minimize}, {0, 0, Keep},      {4, 0, Minimize}};
  EXPECT_NEAR(Run(right, setFull), 22, 1e-3);
  EXPECT_NEAR(Run(left, setFull), 22, 1e-3);
  EXPECT_NEAR(Run(right, nullptr), -23.5, 1e-3);
  // This is the underside of the overhang, from (4, 2) to (7, 1). Given as a face of this kind, it
  // keeps the overhang from being cut.
  right[3].kind = Minim;
  EXPECT_NEAR(Run(right, setFull), -23.5, 1e-3);
}

TEST_F(TrimVolumeMinimization, LeavesOutWhatStoppersHide) {
  // Of 80, the first stopper takes 4 * 3 and hides as much behind it, seen from y = 0, which
  // leaves 56. Anchoring by 0.5 narrows the hidden strip at both sides to 3 * 3, hence 59. With
  // the triangle, all behind its front edge from (5, 3) to (7, 2.5) is lost: 2 * 5.25 = 10.5.
  const struct {
    std::vector<ZEOMathPoint> outline;
    double anchoringLength, volume;
  } cases[] = {
      {{{3, 2, 0}, {7, 2, 0}, {7, 5, 0}, {3, 5, 0}}, 0, 56},
      {{{3, 2, 0}, {7, 2, 0}, {7, 5, 0}, {3, 5, 0}}, 0.5, 59},
      {{{6.5, 5, 0}, {5, 3, 0}, {7, 2.5, 0}}, 0, 69.5},
  };
  for (const auto& [outline, anchoringLength, volume] : cases) {
    EXPECT_NEAR(Run(MakeRing(outline), TellKindInRing, nullptr, anchoringLength), volume, 1e-3);
  }
}

// The older algorithm depends on the slope of the bottom, which rises here, away from the wall to keep.
TEST_F(TrimVolumeMinimization, LeavesOutWhatStoppersHideAsBefore) {
  const Forced isForced(ZEOQDPolyVariables::ForceStopperFirstMinimVersion, 1);
  ZEOMath3x3Matrix slope = ZEOMathTransformation().GetMatrix();
  // A shear changes no volume, so the result has to be the 69.5 that this stopper leaves over a
  // level bottom.
  slope.SetCoef(2, 1, 0.05);
  const ZEOMathTransformation rise(slope, {0, 0, 0});
  ZEOMathTransformation back;
  rise.ComputeInverse(back);
  const Triangles ring = MakeRing({{6.5, 5, 0}, {5, 3, 0}, {7, 2.5, 0}});
  const auto tellKind = [&](const ZEOMathPoint& point) { return TellKindInRing(back * point); };
  EXPECT_NEAR(Run(Triangles(ring).Move(rise), tellKind, nullptr), 69.5, 1e-3);
}

// Only the first of two boxes stands on a face to keep, which is only a part of a wall.
TEST_F(TrimVolumeMinimization, LeavesOtherVolumesAlone) {
  const std::vector<ZEOMathPoint> outline = {{10, 8, 0}, {0, 8, 0}, {0, 0, 0}, {2, 0, 0}, {8, 0, 0}, {10, 0, 0}};
  ZEOBody* body = MakeBody(factory, MakePrism(outline, 1).Append(MakeBox({20, 0, 0}, {30, 8, 1})));
  ZEOListPtrZEOCell toKeep, toMinimize;
  for (ZEOCell* face : body->GetCells(2)) {
    ZEOMathPoint point;
    face->GetInnerPoint(point);
    // The top is the skin here and goes into neither list.
    if (point.GetZ() > 1 - 1e-6) continue;
    const bool isKept = point.GetY() < 1e-6 && point.GetX() > 2 && point.GetX() < 8;
    (isKept ? toKeep : toMinimize).Append(face);
  }
  Engine engine(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get(), 1), nullptr, *body, ZEOMathK, 0);
  engine.SetSpecFaces(toKeep, toMinimize, nullptr, nullptr);
  engine.SetDraftAngle(0);
  const ZEOBody* result = engine.Compute(nullptr);
  ASSERT_TRUE(result && result != body);
  EXPECT_NEAR(GetTriangles(*result).GetVolume(), 48 + 80, 1e-6);
  EXPECT_EQ(result->GetNbDomains(), 2);
  // The trimmed box gets a new domain, while the domain of the other is taken over as it is. The
  // input must stay whole, which the 160 below checks.
  EXPECT_FALSE(result->IsHolding(*body->GetDomain(1)));
  EXPECT_TRUE(result->IsHolding(*body->GetDomain(2)));
  EXPECT_NEAR(GetTriangles(*body).GetVolume(), 160, 1e-6);
}

TEST_F(TrimVolumeMinimization, SavesItsPlanesForDevelopers) {
  // The process number keeps test runs at the same time out of each other's folder.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("Planes." + std::to_string(::getpid()));
  std::filesystem::create_directories(folder);
  // The setting points into the string of `folder`, which is declared first and so outlives it.
  const Forced<const char*> isNamed(ZEOQDPolyVariables::ZEOQDPolyTrimVolMinim_StreamAllBodies, folder.c_str());
  EXPECT_NEAR(Run(MakeRing({{6.5, 5, 0}, {5, 3, 0}, {7, 2.5, 0}}), TellKindInRing, nullptr), 69.5, 1e-3);
  EXPECT_FALSE(std::filesystem::is_empty(folder));
  std::filesystem::remove_all(folder);
}

}  // namespace
