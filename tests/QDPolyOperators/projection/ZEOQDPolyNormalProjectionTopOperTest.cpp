/*
 * Tests the operator that projects points and wires along the normals of a target, which may be a
 * solid, a sheet, a wire or a plane. The tests call Project, which creates the operator, lets the
 * caller set options, runs it, and returns the sorted distances, or a word if there are none. The
 * body of the last run stays in result, so that tests can follow its vertices through the journal
 * to the points and faces they come from.
 */
#include "public/ZEOQDPolyNormalProjectionTopOper.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "support/ExactBodies.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"

using support::Kind;
using Points = std::vector<ZEOMathPoint>;

namespace {

class ZEOQDPolyNormalProjectionTopOperTest : public support::OperatorTest {
 protected:
  using Oper = ZEOQDPolyNormalProjectionTopOper;

  // Returns the distances in ascending order, or the error.
  std::string Project(ZEOBody* body, ZEOBody* target, const std::function<void(Oper&)>& set = nullptr) {
    Oper* oper = ZEOCreatePolyNormalProjectionTopOper(factory.Get(), NewTopData(), body, target);
    if (!oper) return "refused";
    oper->SetDistComputation(1);
    if (set) set(*oper);
    ZEORawColldouble distances;
    ZEOListPtrZEODomain domains;
    result = Run(oper, [&] { oper->GetResultDomainsAndDistances(domains, distances); });
    if (error) return error->GetMsgId().CStr();
    if (!result) return "none";
    EXPECT_EQ(domains.Size(), distances.Size());
    EXPECT_EQ(domains.Size(), result->GetNbDomains());
    // Sorting makes the text independent of the order of the domains. It also breaks the pairing
    // of distances and domains, so only their numbers can be compared, and this happens before.
    std::sort(distances.begin(), distances.end());
    std::ostringstream text;
    for (const double distance : distances) text << (text.tellp() > 0 ? " " : "") << std::round(1000 * distance) / 1000;
    return text.str();
  }

  ZEOBody* result = nullptr;
};

}  // namespace

TEST_F(ZEOQDPolyNormalProjectionTopOperTest, FindsWherePointsAreSeenAlongTheNormal) {
  ZEOBody* cube = support::MakeBody(factory, support::MakeCube(2));
  ZEOBody* exactCube = support::MakeExactBody(factory, support::MakeCube(2));
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}});
  ZEOBody* seam =
      support::MakeBody(factory, support::MakeSquare(2).Append(support::MakeSquare(2).Move(2, 0, 0)), Kind::Skin);
  // The cube reaches from -1 to 1, so a point at z = 5 is 4 above the top and 6 above the bottom.
  // The limit itself is allowed: 4 keeps the top, 3.9 nothing. If two points fall on one place, it
  // gets one vertex with the larger distance: from z = 5 and 3, the top has 4 rather than 2.
  // Beside the wire's second leg, the foot is its end (2, 0, 0), at sqrt(1 + 9) = 3.162.
  const struct {
    const char* name;
    ZEOBody* target;
    Points points;
    const char* outcome;
    double maxDistance = 0;
  } cases[] = {
      {"over a side", cube, {{0.3, 0.4, 5}}, "4 6"},
      {"over a side, exact", exactCube, {{0.3, 0.4, 5}}, "4 6"},
      {"over a side, not too far", cube, {{0.3, 0.4, 5}}, "4", 4},
      {"nearer than allowed by less than nothing", cube, {{0.3, 0.4, 5}}, "none", 3.9},
      {"over an edge", cube, {{1, 0.4, 3}}, "2 4"},
      {"beside all normals", cube, {{3, 3, 3}}, "none"},
      {"at a vertex", cube, {{1, 1, 1}}, "0 2 2 2"},
      {"inside", cube, {{0.1, 0, 0}}, "0.9 1 1 1 1 1.1"},
      {"two over one place", cube, {{0.3, 0.4, 5}, {0.3, 0.4, 3}}, "4 6"},
      {"over a seam of sheets that share no edge", seam, {{2, 1, 3}}, "3"},
      {"over the end of the seam, from both sides", seam, {{2, 2, 3}, {2, 2, -1}}, "3"},
      {"over a wire, and across its other leg", wire, {{1, 0, 3}}, "3 3.162"},
      {"over the corner of a wire", wire, {{2, 0, 3}}, "3"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZEOBody* points = support::MakeLoneVertices(factory, each.points);
    const int nbObjects = factory->GetNbObjects();
    EXPECT_EQ(Project(points, each.target,
                      [&](Oper& oper) {
                        if (each.maxDistance > 0) oper.SetMaxDistanceValue(each.maxDistance);
                      }),
              each.outcome);
    // A run without a result must leave no objects in the factory.
    EXPECT_TRUE(result || factory->GetNbObjects() == nbObjects);
  }
}

// Two points have the same projection. The journal names both, and the faces there.
TEST_F(ZEOQDPolyNormalProjectionTopOperTest, TellsSourcesAndHeedsOptions) {
  ZEOBody* sheet = support::MakeBody(factory, support::MakeSquare(4, 4, 2), Kind::Skin);  // four faces
  ZEOBody* points = support::MakeLoneVertices(factory, {{1, 2, 1}, {1, 2, -2}});
  // The points are 1 above and 2 below the same place on an edge between two faces, and the larger
  // distance is kept. The four sources expected below are the two points and these two faces.
  EXPECT_EQ(Project(points, sheet, [](Oper& oper) { oper.SetLyingOnMode(1); }), "2");
  ZEOCell* image = result->GetCells(0)[1];
  ZEOListPtrZEOCell supports;
  EXPECT_TRUE(image->IsLyingOn(*sheet, &supports));
  EXPECT_EQ(supports[1]->GetDimension(), 1);
  const ZEOListPtrZEOGeometry sources = journal->GetFirsts(*image);
  EXPECT_EQ(sources.Size(), 4);
  for (const ZEOCell* point : points->GetCells(0)) EXPECT_TRUE(sources.Locate(const_cast<ZEOCell*>(point)));

  // Projects only onto one of the faces. Its border doesn't count as a border of the sheet.
  const ZEOListPtrZEOFace covered{static_cast<ZEOFace*>(sheet->GetCells(2)[1])};
  // The points are over the inside of the covered face, over its border, and over the face next to
  // it. Only the last one finds nothing. The sources may be points and faces, but no edge, even
  // for the point on the border.
  points = support::MakeLoneVertices(factory, {{1, 1, 1}, {2, 1, 3}, {3, 1, 1}});
  EXPECT_EQ(Project(points, sheet, [&](Oper& oper) { oper.SetCoveredFaces(covered); }), "1 3");
  for (ZEOCell* each : result->GetCells(0)) {
    for (ZEOGeometry* source : journal->GetFirsts(*each)) {
      EXPECT_TRUE(sheet->IsHolding(static_cast<ZEOCell&>(*source)) ||
                  points->IsHolding(static_cast<ZEOCell&>(*source)));
      EXPECT_EQ(static_cast<ZEOCell*>(source)->GetDimension() == 1, false);
    }
  }
}

TEST_F(ZEOQDPolyNormalProjectionTopOperTest, ProjectsWiresOntoPlanesOnly) {
  const ZEOQDPolyBasicToolKit kit(*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr);
  ZEOBody* plane = nullptr;
  kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathK)), plane);
  ZEOBody* wire = support::MakeWire(factory, {{0, 0, 1}, {2, 0, 3}});
  // The wire rises from 1 to 3 above the plane, and its single domain has the largest distance. As
  // lone points, its ends give one distance each.
  EXPECT_EQ(Project(wire, plane), "3");
  EXPECT_EQ(Project(support::MakeLoneVertices(factory, {{0, 0, 1}, {2, 0, 3}}), plane), "1 3");
  EXPECT_EQ(Project(wire, support::MakeBody(factory, support::MakeCube(2))), "refused");
  EXPECT_EQ(Project(support::MakeExactWire(factory, {{0, 0, 1}, {2, 0, 3}}), plane), "refused");
}
