#include "public/ZEOQDPolySweepDraftTopOper.h"

#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/StripTest.h"

namespace {

using std::numbers::pi;

class SweepDraft : public StripTest {
 protected:
  ZEOQDPolySweepDraftTopOper* Create(ZEOBody* guide, bool isByPlane = false) {
    const ZEOMathPlane ground({0, 0, 0}, ZEOMathK);
    const ZEOMathDirection up(ZEOMathK);
    return isByPlane ? ZEOCreatePolySweepDraftTopOper(factory.Get(), NewTopData(), guide, ground)
                     : ZEOCreatePolySweepDraftTopOper(factory.Get(), NewTopData(), guide, up);
  }
  double GetVolume(const ZEOBody& body) {
    double volume = 0;
    const support::Triangles mesh = support::GetTriangles(body);
    for (const auto& [a, b, c] : mesh.corners) {
      const ZEOMathVector p(mesh.points[a]), q(mesh.points[b]), r(mesh.points[c]);
      volume += p * (q ^ r) / 6;
    }
    return std::fabs(volume);
  }

  const Points square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
};

TEST_F(SweepDraft, BuildsStripAfterStrip) {
  const Points line = {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}};
  const struct {
    const char* name;
    Points guide;
    ZEORawColldouble angles, lengths;
    bool isRounded;
    double area, tolerance;
    int nbBorders;  // edges
  } cases[] = {
      {"inwards and up", square, {pi / 2, pi}, {2, 3}, true, 64 + 72, 1e-6, 8},
      {"outwards and up", square, {-pi / 2, pi}, {2, 3}, true, 80 + 4 * pi + 3 * (40 + 4 * pi), 0.5, 12},
      {"outwards with corners", square, {-pi / 2, pi}, {2, 3}, false, 96 + 3 * 56, 1e-6, 8},
      {"open, a slope", line, {pi / 4}, {2}, true, 20, 1e-6, 6},
  };
  for (const auto& tried : cases) {
    for (const bool isByPlane : {false, true}) {
      SCOPED_TRACE(tried.name);
      ZEOBody* guide = MakeLegs(tried.guide);
      auto* oper = Create(guide, isByPlane);
      EXPECT_EQ(oper->SetGlobalProfile(tried.angles, tried.lengths), S_OK);
      oper->SetRoundedMode(tried.isRounded);
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_NEAR(GetArea(result), tried.area, tried.tolerance);
      EXPECT_EQ(result->GetDomains(2).Size(), 1);
      EXPECT_EQ(GetBorder(*result).Size(), tried.nbBorders);
      for (const ZEOCell* face : result->GetCells(2)) {
        ZEOListPtrZEOGeometry origins;
        journal->FindFirsts(face, origins);
        EXPECT_TRUE(std::ranges::any_of(origins, [&](auto* o) { return guide->IsHolding(static_cast<ZEOCell&>(*o)); }));
      }
    }
  }
}

TEST_F(SweepDraft, ClosesVolumes) {
  for (const bool isByPlane : {false, true}) {
    for (const auto& [angle, volume] : {std::pair(pi / 2, 88.0), std::pair(-pi / 2, 120 + 8 * pi)}) {
      auto* oper = Create(MakeLegs(square), isByPlane);
      oper->SetGlobalProfile({angle, pi}, {2, 3});
      oper->EnableVolumeClosure();
      ZEOBody* result = Run(oper);
      ASSERT_TRUE(result);
      EXPECT_EQ(result->GetCells(3).Size(), 1);
      EXPECT_EQ(GetBorder(*result).Size(), 0);
      EXPECT_NEAR(GetVolume(*result), volume, angle > 0 ? 1e-6 : 0.3);
    }

    auto* open = Create(MakeLegs({{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}), isByPlane);
    open->SetGlobalProfile({pi / 2, pi}, {2, 3});
    open->EnableVolumeClosure();
    ZEOListPtrZEOVertex vertices;
    ZEOListPtrZEOFace faces;
    ZEORawCollint kinds;
    ZEOBody* result = Run(open, [&] { open->GetOutputClosureFacesFromGuideExtremities(vertices, faces, &kinds); });
    ASSERT_TRUE(result);
    EXPECT_NEAR(GetVolume(*result), 30, 1e-6);
    EXPECT_EQ(kinds, (ZEORawCollint{0, 1}));
  }
}

TEST_F(SweepDraft, VariesBetweenLocalProfiles) {
  ZEOBody* guide = MakeLegs({{0, 0, 0}, {10, 0, 0}});
  auto* oper = Create(guide);
  oper->SetLocalProfileAtVertex(&GetVertex(*guide, 0), {pi / 2, pi}, {1, 2});
  oper->SetLocalProfileAtVertex(&GetVertex(*guide, 1), {pi / 2, pi}, {3, 2});
  ZEOBody* result = Run(oper);
  ASSERT_TRUE(result);
  EXPECT_NEAR(GetArea(result), 20 + 2 * std::hypot(10, 2), 1e-3);
}

}  // namespace
