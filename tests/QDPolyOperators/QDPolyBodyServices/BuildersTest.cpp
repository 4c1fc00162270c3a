/*
 * Checks four builders that make bodies of simple shape: a triangle that covers the section of a
 * box with a plane, an edge along a line through a box, wires drawn across a guide wire, and the
 * faces that cut a box into cells. Each builder is set up first, and its Run then returns the body
 * along with an HRESULT: S_OK with a body, S_FALSE when there is nothing to build, E_FAIL for
 * input that can't be used. The planar and linear builders can also produce polyhedral bodies,
 * which the tests hold in a ZEORef.
 */
#include "QDPolyBodyServices/ZEOQDPolyChipCutterBodyBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyLinearBodyBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarBodyBuilder.h"
#include "QDPolyBodyServices/ZEOQDPolyProfileBodyBuilder.h"
#include "ToolKitTest.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"

namespace {

using Builders = ToolKitTest<ZEOQDPolyBasicToolKit>;

// The margin by which boxes are inflated.
constexpr double margin = 0.01;

// Returns whether the point lies in the triangle, seen along its normal.
bool IsCovered(const support::Triangles& triangle, const ZEOMathPoint& point) {
  // Only the first triangle is looked at, as the planar builder makes a single one.
  const auto& [a, b, c] = triangle.corners[0];
  const ZEOMathPoint corners[3] = {triangle.points[a], triangle.points[b], triangle.points[c]};
  double weights[3];
  ZEOMathGetBarycentricWeights(point, corners, 3, weights);
  // A point on a side has a weight of 0, so the small negative limit keeps rounding from excluding
  // it.
  return weights[0] > -1e-9 && weights[1] > -1e-9 && weights[2] > -1e-9;
}

TEST_F(Builders, PlaneCoversItsSectionWithTheBox) {
  const ZEOMathPlane plane({0.5, 0.5, 3}, {1, 1, 2});
  const ZEOMathBox unit(0, 1, 0, 1, 2, 4);
  ZEOMathOBB oriented;
  const ZEOMathDirection axes[3] = {{1, 1, 0}, {-1, 1, 0}, {0, 0, 1}};
  const double halfLengths[3] = {3, 0.2, 0.2};
  oriented.SetElements({0.5, 0.5, 3}, axes, halfLengths);
  // The builder changes the box it is given, so the runs work on a copy and the original stays
  // available.
  ZEOMathBox box = unit;
  for (const short orientation : {1, -1}) {
    for (const bool isOriented : {false, true}) {
      ZEOQDPolyPlanarBodyBuilder builder = isOriented
                                               ? ZEOQDPolyPlanarBodyBuilder(plane, oriented, polyFactory, nullptr)
                                               : ZEOQDPolyPlanarBodyBuilder(plane, box, polyFactory, nullptr);
      builder.SetOutputOrientationVsInputOri(orientation);
      ZEOBody* body = nullptr;
      ZEOFace* face = nullptr;
      ASSERT_EQ(builder.Run(body, face, nullptr), S_OK);
      EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(body), S_OK);
      // The face has the orientation 1 in the shell, so the triangle is returned facing against the normal.
      const support::Triangles triangle = support::GetTriangles(*body);
      const auto& [a, b, c] = triangle.corners.at(0);
      const ZEOMathVector normal =
          (triangle.points[b] - triangle.points[a]) ^ (triangle.points[c] - triangle.points[a]);
      EXPECT_LT(orientation * (normal * plane.GetNormal()), 0);
      // The triangle covers all points at which edges of the box pierce the plane.
      ZEOListValZEOMathPoint corners;
      // The corners are read after the run, so for the plain box they are those of the inflated
      // one that the triangle had to cover.
      isOriented ? oriented.GetCorners(corners) : box.GetCorners(corners);
      int nbPierced = 0;
      for (int i = 0; i < 8; ++i) {
        // The bits of i stand for the three directions of the box, and setting a clear bit leads
        // along an edge to the next corner. Skipping bits already set visits each of the 12 edges
        // once.
        for (int step = 1; step < 8; step *= 2) {
          if (i & step) continue;
          const ZEOMathPoint start = corners[i + 1], end = corners[i + step + 1];
          const double d0 = plane.GetSignedDistance(start), d1 = plane.GetSignedDistance(end);
          // Edges that lie on one side of the plane or just touch it have no crossing to test.
          if (d0 * d1 >= 0) continue;
          // The distances have opposite signs, so their ratio gives the crossing: 1 and -3 put it
          // at 1 / 4 of the edge.
          EXPECT_TRUE(IsCovered(triangle, start + d0 / (d0 - d1) * (end - start)));
          ++nbPierced;
        }
      }
      // A plane that cuts through a box crosses at least three edges; fewer would mean that the
      // loop had tested too little.
      EXPECT_GE(nbPierced, 3);

      ZEOPolyBody* polyBody = nullptr;
      ZEOPolyFace* polyFace = nullptr;
      ASSERT_EQ(builder.Run(polyBody, polyFace, 1), S_OK);
      const ZEORef<ZEOPolyBody> owner(polyBody);
      EXPECT_EQ(polyBody->GetNbEdges(), 3);
      EXPECT_EQ(polyBody->GetNbVertices(), 3);
      // The areas may differ, because the second run inflates the plain box once more.
      EXPECT_NEAR(support::GetTriangles(*polyBody).GetArea(), triangle.GetArea(), 0.2 * triangle.GetArea());
    }
  }
  // The plain box goes through two runs for each of two orientations and grows at both ends each
  // time: 1 + 4 * 2 * 0.01 = 1.08.
  EXPECT_NEAR(box.GetSize(0), 1 + 4 * 2 * margin, 1e-9);  // each run inflates the box

  ZEOBody* body = nullptr;
  ZEOFace* face = nullptr;
  box = unit;
  ZEOQDPolyPlanarBodyBuilder missing(ZEOMathPlane({0, 0, 5}, ZEOMathK), box, polyFactory, nullptr);
  // The plane z = 5 passes above the box, which ends at z = 4.
  EXPECT_EQ(missing.Run(body, face, nullptr), S_FALSE);
  EXPECT_FALSE(body || face);
  missing.ResetPlane(ZEOMathPlane({100, 0, 3}, ZEOMathK));
  ASSERT_EQ(missing.Run(body, face, factory->CreatePlane(ZEOMathPlane({100, 0, 3}, ZEOMathK))), S_OK);
  EXPECT_TRUE(IsCovered(support::GetTriangles(*body), {100, 0, 3}));  // the plane's origin, far from the box
  EXPECT_TRUE(IsCovered(support::GetTriangles(*body), {0, 1, 3}));
}

TEST_F(Builders, CheckOfCrossingPlanes) {
  ZEOMathBox box(0, 1, 0, 1, 0, 1);
  ZEOQDPolyPlanarBodyBuilder builder(ZEOMathPlane({0, 0, 0.5}, ZEOMathK), box, polyFactory, nullptr);
  ZEOPolyBody* body = nullptr;
  ZEOPolyFace* face = nullptr;
  ASSERT_EQ(builder.Run(body, face, 1), S_OK);
  const ZEORef<ZEOPolyBody> owner(body);
  // The body of the first run is passed in again, so the second face is added to it. The planes z
  // = 0.5 and x = 0.5 cross inside the box, which is reported by S_FALSE although the face is
  // added.
  builder.ResetPlane(ZEOMathPlane({0.5, 0, 0}, ZEOMathI));
  EXPECT_EQ(builder.Run(body, face, 1), S_FALSE);
  EXPECT_EQ(body->GetNbFaces(), 2);
}

TEST_F(Builders, LineThroughTheBox) {
  const ZEOMathBox box(0, 4, 0, 2, 0, 2);
  ZEOMathOBB turned;
  const ZEOMathDirection axes[3] = {ZEOMathJ, ZEOMathK, ZEOMathI};
  const double halfLengths[3] = {5, 1, 1};
  turned.SetElements({1, 1, 1}, axes, halfLengths);
  // The line is cut by the box inflated by the margin, then lengthened by the margin at both ends:
  // 4 + 2 * 0.01 + 2 * 0.01 = 4.04 along x. A line that only touches a corner of the inflated box
  // is cut to length 0 and still gives an edge of 0.02. A direction as short as 1e-7 is an error
  // rather than a miss.
  const struct {
    ZEOMathLine line;
    bool isTurned;
    HRESULT result;
    double length;
  } cases[] = {
      {{{9, 1, 1}, {-2, 0, 0}}, false, S_OK, 4 + 4 * margin},
      {{{1, 0, 1}, {0, 3, 0}}, true, S_OK, 10 + 4 * margin},
      {{{0, 0, -margin}, {1, -1, 0}}, false, S_OK, 2 * std::sqrt(2) * margin + 2 * margin},  // along a side
      {{{-margin, -margin, -margin}, {1, -1, 0}}, false, S_OK, 2 * margin},                  // touches a corner
      {{{0, 5, 0}, {1, 0, 0}}, false, S_FALSE, 0},
      {{{0, 0, 0}, {1e-7, 0, 0}}, false, E_FAIL, 0},
  };
  for (const auto& [line, isTurned, result, length] : cases) {
    SCOPED_TRACE(&line - &cases[0].line);
    ZEOQDPolyLinearBodyBuilder builder = isTurned ? ZEOQDPolyLinearBodyBuilder(line, turned, polyFactory, nullptr)
                                                  : ZEOQDPolyLinearBodyBuilder(line, box, polyFactory, nullptr);
    ZEOBody* body = nullptr;
    ASSERT_EQ(builder.Run(body), result);
    ASSERT_EQ(body != nullptr, result == S_OK);
    ZEOPolyBody* polyBody = nullptr;
    ZEOPolyEdge* polyEdge = nullptr;
    ASSERT_EQ(builder.Run(polyBody, polyEdge, 1), result);
    const ZEORef<ZEOPolyBody> owner(polyBody);
    EXPECT_EQ(polyEdge != nullptr, result == S_OK);
    if (!body) continue;
    const ZEOEdge& edge = static_cast<ZEOEdge&>(*body->GetCells(1)[1]);
    EXPECT_NEAR(edge.GetLength(), length, 1e-9);
    ZEOMathDirection tangent;
    ZEOTopMathEvalToolKit(factory->GetTolerance(), nullptr).EvalTangentOnEdge(edge, short{1}, tangent);
    // The edge must run the way the line does, also when it points towards negative x.
    EXPECT_NEAR(tangent * ZEOMathDirection(line.GetDirection()), 1, 1e-12);
  }
}

TEST_F(Builders, ProfilesAcrossAWire) {
  // The guide runs along x, then along y; the profiles start against z.
  const ZEOBody& guide = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  const ZEOWire& wire = *ZEOKVXCast<ZEOWire>(guide.GetDomain(1));
  const double right = std::acos(0);
  // Each angle is measured from the start direction, not from the previous segment. The first
  // profile goes 3 along -z, 1 along y, 1 along z and 0.5 along -y, and so ends at (0, 0.5, -2).
  const ZEORawColldouble angles{0, right, 2 * right, 3 * right}, lengths{3, 1, 1, 0.5};
  ZEOBody* body = nullptr;
  {
    ZEOQDPolyProfileBodyBuilder builder(guide, ZEOMathK, polyFactory, nullptr);
    // No profile has been appended yet. The builder can still be filled and run afterwards.
    EXPECT_EQ(builder.Run(body), S_FALSE);
    builder.AppendVertexProfile(*wire.GetVertex(0), angles, lengths);
    // At the corner of the guide, the profile is square to the mean of the two edge directions, so
    // a length of 2 moves it by the root of 2 along both -x and y.
    builder.AppendVertexProfile(*wire.GetVertex(1), right, 2);
    // Where a vector is passed, a right angle leads along it: from (1, 1, 0) by 2 along x to (3,
    // 1, 0). This also allows a vertex that isn't on the guide, like the next one.
    builder.AppendVertexProfile(*wire.GetVertex(2), right, 2, &ZEOMathI);
    builder.AppendVertexProfile(*At({5, 5, 5}), right, 2, &ZEOMathJ);
    ASSERT_EQ(builder.Run(body), S_OK);
    ASSERT_EQ(body->GetNbDomains(), 4);
    const double diagonal = std::sqrt(2);
    const ZEOMathPoint ends[] = {{0, 0.5, -2}, {1 - diagonal, diagonal, 0}, {3, 1, 0}, {5, 7, 5}};
    for (int i = 1; i <= 4; ++i) {
      const ZEOWire& profile = *ZEOKVXCast<ZEOWire>(body->GetDomain(i));
      ZEOMathPoint end;
      profile.GetVertex(profile.GetNbEdges())->GetPoint(end);
      EXPECT_THAT(end, IsNear(ends[i - 1].GetX(), ends[i - 1].GetY(), ends[i - 1].GetZ())) << i;
    }
  }
  // Closing adds one edge to the four segments. Ranks 4 and 256 leave the profile open, and so
  // does 257, which would act like 1 if it were cut to a byte. A first segment of length 0 or 1e-5
  // is dropped, which leaves 3 edges, or 4 when closed.
  const struct {
    int closingRank, nbEdges;
    double first;  // length
  } cases[] = {{0, 4, 3}, {1, 5, 3}, {2, 5, 3}, {4, 4, 3}, {256, 4, 3}, {257, 4, 3}, {0, 3, 0}, {1, 4, 1e-5}};
  for (const auto& [closingRank, nbEdges, first] : cases) {
    ZEOQDPolyProfileBodyBuilder builder(guide, ZEOMathK, polyFactory, nullptr);
    builder.AppendVertexProfile(*wire.GetVertex(0), angles, {first, 1, 1, 0.5});
    builder.CloseProfileAtRank(closingRank);
    ASSERT_EQ(builder.Run(body), S_OK);
    EXPECT_EQ(body->GetCells(1).Size(), nbEdges) << closingRank;
  }
  ZEOQDPolyProfileBodyBuilder foreign(guide, ZEOMathK, polyFactory, nullptr);
  // This vertex has the place of the guide's first one but is another object, and no vector is
  // given to replace the missing direction.
  foreign.AppendVertexProfile(*At({0, 0, 0}), right, 2);
  EXPECT_EQ(foreign.Run(body), E_FAIL);
}

TEST_F(Builders, ChipCutter) {
  const ZEOMathBox box(0, 10, 0, 6, 0, 0.002);
  const ZEOMathTransformation turn(ZEOMath3x3Matrix(ZEOMathK, 1), {7, 8, 9});
  // With 3 x 3 cells there are 2 + 2 cutting planes, each split into 3 faces, hence 12. Seen from
  // above they form 12 segments between 12 nodes, which gives 2 * 12 + 12 = 36 edges and 24
  // vertices. A single cell needs no cut. The last row would need about 5 billion faces, more than
  // an int can count.
  const struct {
    int x, y, z;
    HRESULT result;
    int nbFaces, nbEdges, nbVertices;
  } cases[] = {{2, 1, 1, S_OK, 1, 4, 4},          {3, 3, 1, S_OK, 12, 36, 24}, {1, 1, 1, S_FALSE, 0, 0, 0},
               {0, 2, 1, E_FAIL, 0, 0, 0},        {2, 1, 2, E_FAIL, 0, 0, 0},  // too thin
               {50000, 50000, 1, E_FAIL, 0, 0, 0}};
  for (const auto& [x, y, z, result, nbFaces, nbEdges, nbVertices] : cases) {
    for (const ZEOMathTransformation* transformation : {static_cast<const ZEOMathTransformation*>(nullptr), &turn}) {
      ZEOQDPolyChipCutterBodyBuilder builder(polyFactory, box, transformation, nullptr);
      builder.SetNbCellsAlongXAxis(x);
      builder.SetNbCellsAlongYAxis(y);
      builder.SetNbCellsAlongZAxis(z);
      ZEOBody* body = nullptr;
      ASSERT_EQ(builder.Run(body), result);
      ASSERT_EQ(body != nullptr, result == S_OK);
      if (!body) continue;
      EXPECT_EQ(body->GetNbDomains(), nbFaces);
      EXPECT_EQ(body->GetCells(1).Size(), nbEdges);
      EXPECT_EQ(body->GetCells(0).Size(), nbVertices);
      EXPECT_EQ(ZEOQDPolyCheckUp::CheckTopo(body), S_OK);
      const double height = 0.002 + margin;  // a single cell may be widened
      // The transformation must not change the area. For 3 x 3 cells it is (2 * 6 + 2 * 10) *
      // 0.012 = 0.384.
      EXPECT_NEAR(support::GetTriangles(*body).GetArea(), ((x - 1) * 6 + (y - 1) * 10) * height, 1e-9);
    }
  }
}

}  // namespace
