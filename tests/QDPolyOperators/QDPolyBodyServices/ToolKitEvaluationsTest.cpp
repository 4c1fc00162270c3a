/*
 * Checks how the basic tool kit evaluates normals, tangents, averages, similarities, and points on
 * curves and surfaces. Normals and tangents are requested in a mode: 0 follows the geometry, 1 the
 * face or edge, and 2 the body that holds it. The tests give these levels opposite orientations,
 * so a mix-up of modes changes a sign. The fixture's result lists are reused from call to call,
 * and the expectations hold only if each call replaces what the lists held before.
 */
#include "ToolKitTest.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"

namespace {

using testing::ElementsAre;

class Evaluations : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOEdge edges;
  ZEOListValZEOMathDirection directions;

  // Its triangles point up, against the oriented normals of the shell.
  ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(1), support::Kind::Skin);
  // `GetCells` takes the dimension, and its lists count from 1. The body has a single face.
  ZEOFace& face = static_cast<ZEOFace&>(*square.GetCells(2)[1]);
};

TEST_F(Evaluations, NormalsInThreeModes) {
  face.SetGeometry(face.GetGeometry(), -1);  // against its surface, so that modes 0 and 1 differ
  const ZEOEdge& edge = static_cast<ZEOEdge&>(*square.GetCells(1)[1]);
  const ZEOVertex& vertex = static_cast<ZEOVertex&>(*square.GetCells(0)[1]);
  ZEOCrvParam param;
  edge.GetPolyCurve()->GetPointParam(1, param);
  // The triangles point up, which gives 1 for mode 0. The face is now against its surface, which
  // gives -1 for mode 1. The shell reverses the face once more, so mode 2 is back at 1.
  const double up[] = {1, -1, 1};
  for (int mode = 0; mode <= 2; ++mode) {
    ASSERT_EQ(kit.EvalNormalsAtParamOnEdge(edge, param, square, faces, directions, mode), S_OK);
    EXPECT_THAT(faces, ElementsAre(&face));
    EXPECT_THAT(directions, ElementsAre(IsNear(0, 0, up[mode]))) << mode;
    // At a vertex, any success code is accepted, not just S_OK.
    ASSERT_GE(kit.EvalNormalsAtVertex(vertex, square, faces, directions, mode), 0);
    EXPECT_THAT(faces, ElementsAre(&face));
    EXPECT_THAT(directions, ElementsAre(IsNear(0, 0, up[mode]))) << mode;
  }
}

TEST_F(Evaluations, NormalsAlongAnEdgeOfASkin) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2), support::Kind::Skin);
  for (const ZEOCell* cell : cube.GetCells(1)) {
    const ZEOEdge& edge = static_cast<const ZEOEdge&>(*cell);
    ZEOListValZEOCrvParam params;
    ASSERT_EQ(kit.AverageNormalsOnShellAlongEdge(edge, cube, &params, directions), S_OK);
    ASSERT_EQ(params.Size(), 2);
    ZEOMathPoint middle;
    edge.GetInnerPoint(middle);
    // Both faces at an edge contribute equally, so the mean of their normals lies on the line from
    // the middle of the edge to the centre of the cube. For a middle in direction (1, 1, 0), the
    // expected normal is about (-0.707, -0.707, 0), because the normals of this skin point inward.
    const ZEOMathDirection inward(-ZEOMathVector(middle));
    EXPECT_THAT(directions, testing::Each(IsNear(inward.GetX(), inward.GetY(), inward.GetZ())));
  }
  // An edge without faces.
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  const ZEOEdge& lonely = static_cast<ZEOEdge&>(*wire.GetCells(1)[1]);
  std::vector<ZEOListValZEOMathDirection> normals;
  // No faces is a valid answer for the evaluation, but there is nothing to average, so the average
  // fails. An edge that is not in the body is a failure for the evaluation too.
  EXPECT_EQ(kit.EvalNormalsAlongEdge(lonely, wire, nullptr, faces, normals, 1), S_FALSE);
  EXPECT_EQ(kit.AverageNormalsOnShellAlongEdge(lonely, wire, nullptr, directions), E_FAIL);
  EXPECT_EQ(kit.EvalNormalsAlongEdge(lonely, cube, nullptr, faces, normals, 1), E_FAIL);
}

TEST_F(Evaluations, NormalsAroundATouchingVertex) {
  // Two cubes that share one corner.
  support::Triangles cubes = support::MakeBox({0, 0, 0}, {1, 1, 1});
  const support::Triangles other = support::MakeBox({-1, -1, -1}, {0, 0, 0});
  std::vector<int> pointOf;
  // `pointOf` maps the point numbers of the second cube to those in `cubes`. A point that is
  // already there is reused, which joins the cubes at the origin. The exact comparison works
  // because both boxes are given the same whole-number corner.
  for (const ZEOMathPoint& point : other.points) {
    int known = -1;
    for (std::size_t i = 0; i < cubes.points.size(); ++i)
      if (cubes.points[i] == point) known = static_cast<int>(i);
    pointOf.push_back(known >= 0 ? known : cubes.AddPoint(point));
  }
  for (std::size_t t = 0; t < other.corners.size(); ++t) {
    const auto& [a, b, c] = other.corners[t];
    // The shift by 10 keeps the groups of the second cube apart from those of the first one.
    cubes.AddTriangle(pointOf[a], pointOf[b], pointOf[c], 10 + other.groups[t]);
  }
  const ZEOBody& body = *support::MakeBody(factory, cubes, support::Kind::Skin);
  for (const ZEOCell* cell : body.GetCells(0)) {
    const ZEOVertex& vertex = static_cast<const ZEOVertex&>(*cell);
    ZEOMathPoint point;
    vertex.GetPoint(point);
    // A default point is the origin. Three faces and three edges of each cube meet there, so the
    // shared vertex has six of both.
    const bool isCommon = point == ZEOMathPoint();
    ASSERT_EQ(kit.EvalNormalsAtVertex(vertex, body, faces, directions, 2), S_OK);
    EXPECT_EQ(faces.Size(), isCommon ? 6 : 3);
    ASSERT_EQ(kit.EvalTangentsAtVertex(vertex, body, edges, directions, 1), S_OK);
    EXPECT_EQ(edges.Size(), isCommon ? 6 : 3);
    // The failed call must also empty the list, which still holds the edges of the call before.
    EXPECT_EQ(kit.EvalTangentsAtVertex(vertex, body, edges, directions, 2), E_FAIL);  // edges have two faces
    EXPECT_EQ(edges.Size(), 0);
  }
}

TEST_F(Evaluations, TangentsInThreeModes) {
  ZEOEdge& edge = *MakeEdge({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, -1);
  ZEOListPtrZEOCell cells{&edge};
  // The wire uses the edge backwards. The curve is already against the edge, so curve and wire run
  // the same way and the edge runs against both.
  const ZEORawCollint against{-1};
  const ZEOBody& wire = *kit.CreateBodyFromListOfCells(cells, &against);
  ZEOCrvParam start, middle, end;
  // The parameters come in the order of the edge: `start` is at the origin, although the curve
  // ends there.
  edge.GetParams(start, end);
  edge.GetPolyCurve()->GetPointParam(2, middle);
  const double sign[] = {-1, 1, -1};  // along the curve, the edge, the wire
  for (int mode = 0; mode <= 2; ++mode) {
    const double s = sign[mode];
    ZEOMathDirection tangent, tangents[2];
    int count = 0;
    ASSERT_EQ(kit.EvalTangentAtParamOnEdge(edge, start, wire, tangent, mode), S_OK);
    EXPECT_THAT(tangent, IsNear(s, 0, 0)) << mode;
    // The middle point is a corner of the polyline, so the tangent jumps there and two values are
    // returned. The curve arrives along -y and leaves along -x. Another mode changes the signs,
    // but not the order of the two.
    ASSERT_EQ(kit.EvalDiscreteTangentsAtParamOnEdge(edge, middle, wire, count, tangents, mode), S_OK);
    ASSERT_EQ(count, 2);
    EXPECT_THAT(tangents[0], IsNear(0, s, 0)) << mode;  // before the point on the curve
    EXPECT_THAT(tangents[1], IsNear(s, 0, 0)) << mode;
    ASSERT_EQ(kit.EvalTangentsAtVertex(*edge.GetEndVertex(), wire, edges, directions, mode), S_OK);
    EXPECT_THAT(directions, ElementsAre(IsNear(0, s, 0))) << mode;
  }
}

TEST_F(Evaluations, ClosedEdgeHasTwoTangentsAtItsVertex) {
  ZEOVertex* vertex = At({0, 0, 0});
  ZEOListPtrZEOCell cells{MakeEdge({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0}}, vertex, vertex)};
  const ZEOBody& wire = *kit.CreateBodyFromListOfCells(cells);
  ASSERT_EQ(kit.EvalTangentsAtVertex(*vertex, wire, edges, directions, 2), S_OK);
  // The edge leaves its vertex along x and comes back from (0, 1, 0) along -y. Each end gives its
  // own entry, even though there is one edge and one vertex.
  EXPECT_THAT(directions, ElementsAre(IsNear(1, 0, 0), IsNear(0, -1, 0)));
}

TEST_F(Evaluations, AverageOfNormals) {
  ZEOMathDirection average;
  EXPECT_EQ(kit.ComputeAverageOfNormals({}, average), E_FAIL);
  // Opposite normals add up to zero, which has no direction.
  EXPECT_EQ(kit.ComputeAverageOfNormals({ZEOMathI, -ZEOMathI}, average), E_FAIL);
  EXPECT_EQ(kit.ComputeAverageOfNormals({ZEOMathI, ZEOMathJ, ZEOMathI, ZEOMathJ}, average), S_OK);
  EXPECT_THAT(average, IsNear(std::sqrt(0.5), std::sqrt(0.5), 0));
}

TEST_F(Evaluations, SimilarityOfSegments) {
  // The source segment has length 1, so the scale of the similarity equals the length of the
  // target. For the first case it is 2, and the determinant is 8.
  const ZEOMathPoint from[2] = {{0, 0, 0}, {1, 0, 0}};
  const struct {
    ZEOMathPoint to[2];
    const ZEOMathDirection* direction;
    bool isPossible;
  } cases[] = {
      {{{5, 1, 0}, {5, 3, 0}}, nullptr, true},
      {{{2, 0, 0}, {4, 0, 0}}, nullptr, true},      // the move runs along both segments
      {{{0.5, 1, 0}, {0.5, 4, 0}}, nullptr, true},  // along the target, which crosses the source
      {{{0.5, 0, 1}, {0.5, 0, 4}}, nullptr, true},
      {{{1, 0, 0}, {0, 0, 0}}, nullptr, true},  // the moves cancel
      {{{0, 0, 0}, {0, 2, 0}}, &ZEOMathK, true},
      {{{0, 0, 0}, {0, 0, 2}}, &ZEOMathK, false},      // the direction runs along the target
      {{{0, 0, 0}, {1, 0, 0}}, nullptr, false},        // no move
      {{{3, 0, 0}, {3, 0.00005, 0}}, nullptr, false},  // too short
  };
  for (const auto& [to, direction, isPossible] : cases) {
    SCOPED_TRACE(&to - &cases[0].to);
    ZEOMathTransformation similarity;
    ASSERT_EQ(kit.ComputeTransfoMatrix(from, to, similarity, direction), isPossible ? S_OK : E_FAIL);
    if (!isPossible) continue;
    for (int i = 0; i < 2; ++i) EXPECT_THAT(similarity * from[i], IsNear(to[i].GetX(), to[i].GetY(), to[i].GetZ()));
    const double ratio = to[0].DistanceTo(to[1]);
    // A positive determinant equal to the cube of the ratio rules out a mirrored result. The
    // length of a vector that is not along the segment then shows that the scale is the same off
    // the segment too.
    EXPECT_NEAR(similarity.GetMatrix().GetDeterminant(), ratio * ratio * ratio, 1e-9);
    EXPECT_NEAR((similarity * ZEOMathVector(1, 2, 3)).Norm(), ratio * std::sqrt(14), 1e-9);
    if (direction) {
      // The given direction must end up perpendicular to the target segment, which is impossible
      // if it runs along the target.
      EXPECT_NEAR((similarity * *direction) * ZEOMathDirection(to[1] - to[0]), 0, 1e-9);
    }
  }
}

TEST_F(Evaluations, PointsOnCurves) {
  ZEOGeoPolyCurve& curve = *MakeEdge({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}})->GetPolyCurve();
  // The bars have lengths 4 and 2. A parameter within 0.00005 of a polyline point gives that
  // point, so 3.99995 on bar 1 becomes the corner at x = 4. Length 1 on the same bar stays between
  // two points.
  const struct {
    ZEOCrvParam param;
    double x, y;
    bool isAtPolylinePoint;
  } cases[] = {{{&curve, 1, 0.00005}, 0, 0, true},
               {{&curve, 1, 1}, 1, 0, false},
               {{&curve, 1, 3.99995}, 4, 0, true},
               {{&curve, 3, 0}, 4, 2, true}};
  for (const auto& [param, x, y, isAtPolylinePoint] : cases) {
    ZEOGeoPolyPointOnCurve* point = kit.CreatePolyPointOnCurve(curve, param);
    ASSERT_TRUE(point);
    ZEOMathPoint position;
    point->GetPolyPoint()->GetPosition(position);
    EXPECT_THAT(position, IsNear(x, y, 0));
    EXPECT_EQ(point->GetPolyPoint()->CastToCurveVertex() != nullptr, isAtPolylinePoint);
    // The parameter is kept as it was given, even if the position has moved to a polyline point.
    // The way back may therefore differ slightly, which is why `found` is compared with a
    // tolerance.
    EXPECT_EQ(point->GetParam(), param);

    // And back from the point.
    ZEOCrvParam found;
    ASSERT_TRUE(kit.CreatePolyPointOnCurve(curve, *point->GetPolyPoint(), &found));
    EXPECT_EQ(kit.CompareTwoCrvParam(param, found, 0.001), 0);
  }
  ZEOGeoPolyCurve& other = *MakeEdge({{0, 0, 0}, {4, 0, 0}})->GetPolyCurve();
  const ZEOCrvParam onOther(&other, 1, 1);
  // A point that was made on another curve is refused, although it lies at (1, 0, 0), a place that
  // both curves pass through.
  EXPECT_FALSE(kit.CreatePolyPointOnCurve(curve, *kit.CreatePolyPointOnCurve(other, onOther)->GetPolyPoint()));

  // The result is 1 if the second parameter lies further along the curve, which is the reverse of
  // the usual sign of a comparison. The value 99 means that the curves differ and there is no
  // order.
  EXPECT_EQ(kit.CompareTwoCrvParam(cases[0].param, cases[1].param, 0.001), 1);
  EXPECT_EQ(kit.CompareTwoCrvParam(cases[1].param, cases[0].param, 0.001), -1);
  EXPECT_EQ(kit.CompareTwoCrvParam(cases[1].param, onOther, 0.001), 99);
}

TEST_F(Evaluations, PointsOnSurfaces) {
  // The type of a mesh point is the number of mesh vertices that it depends on: 3 inside a
  // triangle, 2 on a side and 1 at a vertex. The last point is off the square, and the nearest
  // place is the corner at the origin.
  const struct {
    ZEOMathPoint point;
    int nbMeshVertices;
  } cases[] = {{{0.3, 0.6, 1}, 3}, {{0.3, 0, 1}, 2}, {{-1, -1, 1}, 1}};
  for (const auto& [point, nbMeshVertices] : cases) {
    const ZEOGeoPolyPointOnSurface* onSurface = kit.CreatePolyPointOnSurface(*face.GetPolySurface(), point);
    ASSERT_TRUE(onSurface);
    EXPECT_EQ(onSurface->GetParam().GetMeshPoint().GetType(), nbMeshVertices);
    ZEOMathPoint position;
    onSurface->GetPoint(position);
    EXPECT_THAT(position, IsNear(std::max(point.GetX(), 0.0), std::max(point.GetY(), 0.0), 0));
  }
  // The point is at height 1 above the square, so a limit of 0.9 excludes it and 1.1 lets it
  // through.
  const double near = 0.9, far = 1.1;
  EXPECT_FALSE(kit.CreatePolyPointOnSurface(*face.GetPolySurface(), cases[0].point, &near));
  EXPECT_TRUE(kit.CreatePolyPointOnSurface(*face.GetPolySurface(), cases[0].point, &far));
}

}  // namespace
