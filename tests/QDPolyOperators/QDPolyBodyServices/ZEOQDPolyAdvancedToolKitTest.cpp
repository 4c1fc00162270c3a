/*
 * Checks the advanced tool kit: cutting and copying curves, building and cloning wires between
 * given vertices, boxes in the frame of a plane, self-intersection, and normals or tangents of
 * cells that lie on another body. The wire tests mix edges and curves that run for and against the
 * chain, since cuts and moved ends must land on the right side. Several tests count the objects in
 * the factory to show that a failed call cleans up. The `LyingOn` tests first link a cell to its
 * support and then evaluate through that link.
 */
#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "ToolKitTest.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "support/ExactBodies.h"

namespace {

using testing::ElementsAre;

class AdvancedToolKit : public ToolKitTest<ZEOQDPolyAdvancedToolKit> {
 protected:
  // The points come in the order of the curve, which is the reverse of the edge's order if its
  // orientation is -1.
  static ZEOListValZEOMathPoint PointsOf(const ZEOEdge& edge) {
    ZEOListValZEOMathPoint points;
    edge.GetPolyCurve()->GetPoints(&points);
    return points;
  }
};

TEST_F(AdvancedToolKit, CutCurveKeepsThePointsBetween) {
  ZEOGeoPolyCurve& curve = *MakeEdge({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}})->GetPolyCurve();
  // `inside` is at x = 1.5, and `atPoint` is the fourth polyline point at x = 3.
  const ZEOCrvParam inside(&curve, 2, 0.5), atPoint(&curve, 4, 0);
  const ZEOMathPoint first(1.5, 0, 0), last(3, 0, 0), beside(1.5, 2, 0);
  ZEOListValZEOMathPoint points;
  int nbRemoved = 7;
  // Without parameters there is nothing to cut, so the curve itself comes back, not a copy. The 7
  // above shows that the count is written.
  EXPECT_EQ(kit.CutCurveBetweenParams(curve, first, last, nullptr, nullptr, &nbRemoved), &curve);
  EXPECT_EQ(nbRemoved, 0);

  kit.CutCurveBetweenParams(curve, first, last, &inside, &atPoint, &nbRemoved)->GetPoints(&points);
  EXPECT_EQ(points, ZEOListValZEOMathPoint({first, {2, 0, 0}, last}));
  // The count covers the start of the curve. The new first point takes the place of x = 0, and x =
  // 1 is dropped. In the next call, x = 4 is cut off at the far end and the count stays 0.
  EXPECT_EQ(nbRemoved, 1);
  kit.CutCurveBetweenParams(curve, {0, 0, 0}, last, nullptr, &atPoint, &nbRemoved)->GetPoints(&points);
  EXPECT_EQ(points.Size(), 4);
  EXPECT_EQ(nbRemoved, 0);

  // If an end is at a new position, the new curve has the tangent of its first bar there. A curve on a plane stays on
  // it.
  ZEOPlane& plane = *factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI, ZEOMathJ));
  ZEOListValZEOMathPoint2D uv;
  for (int i = 0; i < 5; ++i) uv.Append(ZEOMathPoint2D(i, 0));
  ZEOGeoPolyCurve& onPlane = *polyFactory.CreateCurveOnPlane(curve, plane, uv);
  const ZEOCrvParam start(&onPlane, 2, 0.5);
  // The start moves from (1.5, 0, 0) to (1.5, 2, 0), while the end keeps its place.
  const auto* piece =
      ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(kit.CutCurveBetweenParams(onPlane, beside, {4, 0, 0}, &start, nullptr));
  ASSERT_TRUE(piece);
  piece->GetPoints2D(&uv);
  // The coordinates on the plane must follow the moved end, not just the points in space.
  EXPECT_EQ(uv[1].GetY(), 2);
  ZEOMathDirection tangent;
  ZEOCrvParam from, to;
  piece->GetEndParams(from, to);
  piece->EvalTangent(from, tangent);
  // The first bar now runs from (1.5, 2) to (2, 0), so its direction is about (0.24, -0.97).
  EXPECT_LT(tangent.GetY(), -0.9);
  piece->EvalTangent(to, tangent);
  EXPECT_THAT(tangent, IsNear(1, 0, 0));
}

TEST_F(AdvancedToolKit, CurvesOnOtherMeshes) {
  const auto meshOf = [&](double size) {
    const ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(size), support::Kind::Skin);
    return ZEORef<ZEOIPolyMesh>::Share(static_cast<ZEOFace*>(square.GetCells(2)[1])->GetPolySurface()->GetMesh());
  };
  const auto from = meshOf(1), to = meshOf(3);
  const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(from.Get()));
  for (int vertex : {1, 2, 3}) line->Append(vertex);
  // The clone uses the same vertex numbers on the other mesh, so that mesh must have matching
  // vertices. The second square is three times as large, which makes the line three times as long.
  const ZEORef<ZEOPolySurfaceVertexLine> clone(kit.ClonePolyCurveOnMesh(*line, *to));
  ASSERT_TRUE(clone);
  EXPECT_EQ(clone->GetMesh(), to.Get());
  EXPECT_DOUBLE_EQ(clone->GetVertexLength(3), 3 * line->GetVertexLength(3));
}

TEST_F(AdvancedToolKit, WireBetweenOtherVertices) {
  // The second edge runs against the chain, the third one against its curve.
  ZEOEdge* first = MakeEdge({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
  ZEOVertex* end = At({9, 0, 0});
  ZEOEdge* second = MakeEdge({{5, 0, 0}, {2, 0, 0}}, At({5, 0, 0}), first->GetEndVertex());
  ZEOEdge* third = MakeEdge({{5, 0, 0}, {8, 0, 0}, {9, 0, 0}}, second->GetStartVertex(), end, -1);
  const ZEOListPtrZEOCell chain{first, second, third};
  // The second edge starts at x = 5 and ends at x = 2, so -1 makes the chain run on from x = 2 to
  // x = 5.
  const ZEORawCollint orientations{1, -1, 1};
  ZEOVertex* const ends[2] = {At({0, 3, 0}), At({9, 3, 0})};

  ZEOBody* body = nullptr;
  ZEOListPtrZEOCell cells;
  ASSERT_EQ(kit.BuildWireBodyBetweenPolyVertices(chain, orientations, ends, nullptr, 0, body, &cells), S_OK);
  const ZEOWire& wire = *ZEOKVXCast<ZEOWire>(body->GetDomain(1));
  EXPECT_EQ(wire.GetCells(1), cells);
  // Both vertices of the middle edge stay the same, so the edge is reused. Just the first and last
  // edges are made anew.
  EXPECT_EQ(cells[2], second);
  EXPECT_EQ(wire.GetVertex(0), ends[0]);
  // The vertices of a wire count from 0, so three edges end at vertex 3.
  EXPECT_EQ(wire.GetVertex(3), ends[1]);
  EXPECT_EQ(PointsOf(static_cast<ZEOEdge&>(*cells[1])), ZEOListValZEOMathPoint({{0, 3, 0}, {1, 0, 0}, {2, 0, 0}}));
  // The curve of the third edge starts where the edge ends, so the moved vertex is the first point
  // here.
  EXPECT_EQ(PointsOf(static_cast<ZEOEdge&>(*cells[3])), ZEOListValZEOMathPoint({{9, 3, 0}, {8, 0, 0}, {5, 0, 0}}));

  // With the same vertices, the edges are reused unless copies are requested.
  ZEOVertex* const ownEnds[2] = {first->GetStartVertex(), end};
  body = nullptr;
  kit.BuildWireBodyBetweenPolyVertices(chain, orientations, ownEnds, nullptr, 0, body, &cells);
  EXPECT_EQ(cells, chain);
  kit.BuildWireBodyBetweenPolyVertices(chain, orientations, ownEnds, nullptr, 1, body, &cells);
  // `body` is not null this time, so the new wire is added to it as a second domain. To get a
  // separate body, the pointer must be reset before the call.
  EXPECT_EQ(body->GetNbDomains(), 2);
  for (int i = 1; i <= 3; ++i) {
    EXPECT_NE(cells[i], chain[i]);
    // The copies are new edges, but they share the curves of the old ones.
    EXPECT_EQ(cells[i]->GetGeometry(), chain[i]->GetGeometry());
  }

  // A failure leaves no objects behind, even if only the last edge can't be made.
  const int nbObjects = factory->GetNbObjects();
  body = nullptr;
  // With orientation 1, the second edge starts at x = 5 and doesn't connect to the first one,
  // which ends at x = 2.
  EXPECT_EQ(kit.BuildWireBodyBetweenPolyVertices(chain, {1, 1, 1}, ends, nullptr, 0, body, &cells), E_FAIL);
  EXPECT_EQ(cells.Size(), 0);
  // A vertex without a point gives the last edge no place to end. By then the earlier edges may
  // have been made, and they must be removed again.
  ZEOVertex* const withoutPoint[2] = {ends[0], polyFactory.CreateVertex()};
  EXPECT_EQ(kit.BuildWireBodyBetweenPolyVertices(chain, orientations, withoutPoint, nullptr, 1, body), E_FAIL);
  EXPECT_FALSE(body);
  // The one extra object is the vertex that the test made itself.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects + 1);
}

TEST_F(AdvancedToolKit, WireBetweenPoints) {
  // From the middle of the first edge to the middle of the second one, which runs against the chain.
  ZEOEdge* first = MakeEdge({{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {4, 0, 0}});
  ZEOEdge* second = MakeEdge({{4, 9, 0}, {4, 5, 0}, {4, 0, 0}}, At({4, 9, 0}), first->GetEndVertex());
  const auto at = [](ZEOEdge& edge, int bar, double length) {
    return ZEORef<ZEOQDPolyCellPoint>(
        new ZEOQDPolyEdgePointParameter(edge, ZEOCrvParam(edge.GetPolyCurve(), bar, length)));
  };
  // `from` is at x = 1 + 1 = 2 on the first edge. `to` is at y = 5 - 3 = 2 on the second edge,
  // whose curve runs down from y = 9. `elsewhere` is also on the second edge.
  const auto from = at(*first, 2, 1), to = at(*second, 2, 3), elsewhere = at(*second, 1, 1);
  ZEOVertex* const ends[2] = {At({2, 0, 0}), At({4, 2, 0})};
  ZEOQDPolyCellPoint* points[2] = {from.Get(), to.Get()};
  ZEOBody* body = nullptr;
  ZEOListPtrZEOCell cells;
  ASSERT_EQ(kit.BuildWireBodyBetweenPolyVertices({first, second}, {1, -1}, ends, points, 1, body, &cells), S_OK);
  EXPECT_EQ(PointsOf(static_cast<ZEOEdge&>(*cells[1])), ZEOListValZEOMathPoint({{2, 0, 0}, {3, 0, 0}, {4, 0, 0}}));
  // The chain enters the second edge at y = 0, so the part from y = 2 down to y = 0 is kept. Its
  // curve still runs downwards.
  EXPECT_EQ(PointsOf(static_cast<ZEOEdge&>(*cells[2])), ZEOListValZEOMathPoint({{4, 2, 0}, {4, 0, 0}}));

  const int nbObjects = factory->GetNbObjects();
  // The first point must lie on the first edge of the chain.
  points[0] = elsewhere.Get();
  body = nullptr;
  EXPECT_EQ(kit.BuildWireBodyBetweenPolyVertices({first, second}, {1, -1}, ends, points, 0, body), E_FAIL);
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);
}

TEST_F(AdvancedToolKit, ClonedWires) {
  const ZEOBody& line = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
  const ZEOListPtrZEOCell edges = line.GetCells(1);
  // A null entry keeps the vertex of that end, so the first edge can be reused as it is.
  ZEOVertex* const ends[2] = {nullptr, At({2, 1, 0})};
  const ZEOBody* clone = kit.ClonePolyWireBodyWithSpecVertices(line, ends);
  ASSERT_TRUE(clone);
  const ZEOListPtrZEOCell cloned = clone->GetCells(1);
  EXPECT_EQ(cloned[1], edges[1]);
  EXPECT_EQ(static_cast<ZEOEdge*>(cloned[2])->GetEndVertex(), ends[1]);
  const ZEOBody& closed = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}});
  // A closed wire has no ends that could be replaced.
  EXPECT_FALSE(kit.ClonePolyWireBodyWithSpecVertices(closed, ends));

  const ZEOEdge& edge = static_cast<ZEOEdge&>(*edges[1]);
  ZEOVertex* twins[2] = {polyFactory.CreateVertex(), edge.GetEndVertex()};
  // The twin is another vertex with the same point, so the edge can share the curve. Once the
  // vertex is at another place, a new curve is needed whose first point has moved there.
  twins[0]->SetGeometry(edge.GetStartVertex()->GetGeometry());
  EXPECT_EQ(kit.DuplicateEdgeBetweenPolyVertices(edge, twins)->GetGeometry(), edge.GetGeometry());
  twins[0] = At({0, 1, 0});
  EXPECT_EQ(PointsOf(*kit.DuplicateEdgeBetweenPolyVertices(edge, twins))[1], ZEOMathPoint(0, 1, 0));
}

TEST_F(AdvancedToolKit, EdgesOnReferencePlane) {
  ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0.5}});
  const ZEOPlane& plane = *factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI, ZEOMathJ));
  // The last point is 0.5 above the plane, which is between the two limits.
  const double near = 0.1, far = 1;
  EXPECT_EQ(kit.UpdateBodyEdgesOnReferencePlane(wire, plane, &near), E_FAIL);  // the second edge is too far away
  EXPECT_EQ(kit.UpdateBodyEdgesOnReferencePlane(wire, plane, &far), S_OK);
  // The edges have curves on the plane by now, so there is nothing left to do. The small limit no
  // longer matters.
  EXPECT_EQ(kit.UpdateBodyEdgesOnReferencePlane(wire, plane, &near), S_FALSE);
  for (const ZEOCell* edge : wire.GetCells(1)) EXPECT_TRUE(ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(edge->GetGeometry()));
  const ZEOSphere& sphere = *factory->CreateSphere(ZEOMathOIJK, 1);
  // The reference surface has to be a plane.
  EXPECT_EQ(kit.UpdateBodyEdgesOnReferencePlane(wire, sphere), E_FAIL);
}

TEST_F(AdvancedToolKit, BoxInFrameOfPlane) {
  // The sphere covers x from 3 to 7 and z from -2 to 2, and the wire covers z from 0 to 9. Neither
  // gives all the expected bounds alone, so both domains must be included.
  ZEOBody& body = *support::MakeBody(factory, support::MakeSphere(2, 400).Move(5, 0, 0));
  body.AddDomain(*support::MakeWire(factory, {{0, 0, 0}, {0, 0, 9}})->GetDomain(1));
  const struct {
    ZEOMathPlane plane;
    int axis;
    double low, high;
  } cases[] = {{{{0, 0, 1}, ZEOMathK}, 3, -3, 8},
               {{{0, 0, 0}, -ZEOMathI}, 1, -7, 0},
               {{{0, 0, 0}, {1, 0, 1}}, 0, 0, 9 / std::sqrt(2)}};
  for (const auto& [plane, expectedAxis, low, high] : cases) {
    ZEOMathBox box;
    ZEOMathTransformation toPlane;
    int axis = 7;
    ASSERT_EQ(kit.ComputeBodyAABBVsPlane(body, plane, box, toPlane, axis), S_OK);
    EXPECT_EQ(axis, expectedAxis);
    EXPECT_NEAR(box.GetLow().GetZ(), low, 0.1);
    // The sphere is made of flat triangles, so its bounds are slightly inside the true ones.
    EXPECT_NEAR(box.GetHigh().GetZ(), high, 0.1);
    // After the transformation, z is the signed distance to the plane. For the first plane, the
    // point (1, 2, 3) has distance 2.
    EXPECT_NEAR((toPlane * ZEOMathPoint(1, 2, 3)).GetZ(), plane.GetSignedDistance({1, 2, 3}), 1e-9);
  }
  ZEOMathBox box;
  EXPECT_EQ(kit.UpdateBoxTransfoAABB(ZEOMathBox(), ZEOMathTransformation(), box), S_FALSE);
  // A body without content is not an error, but the box stays empty.
  EXPECT_EQ(kit.ComputeBodyTransfoAABB(*factory->CreateBody(), ZEOMathTransformation(), box, 1), S_FALSE);
  EXPECT_TRUE(box.IsEmpty());
}

TEST_F(AdvancedToolKit, SelfIntersection) {
  const support::Triangles cube = support::MakeCube(2);
  ZEOBody& sound = *support::MakeBody(factory, cube);
  ZEOBody& crossing = *support::MakeBody(
      factory, support::Triangles(cube).Append(support::MakeCube(2).Move(1, 0.3, 0.4)), support::Kind::Skin);
  EXPECT_FALSE(kit.IsSelfIntersecting(sound));
  EXPECT_TRUE(kit.IsZEOBodyReady(sound));
  EXPECT_TRUE(kit.IsSelfIntersecting(crossing));
  EXPECT_FALSE(kit.IsZEOBodyReady(crossing));
  EXPECT_TRUE(kit.IsZEOBodyReady(*support::MakeExactBody(factory, cube)));  // nothing to check

  // Only the faces of the groups are checked.
  const ZEOListPtrZEOCell groups[2] = {crossing.GetDomain(1)->GetCells(2), crossing.GetDomain(2)->GetCells(2)};
  const unsigned char flags[2] = {1, 1};
  EXPECT_TRUE(kit.IsSelfIntersecting(crossing, 0, 2, groups, flags));
  EXPECT_FALSE(kit.IsSelfIntersecting(crossing, 0, 1, groups, flags));
}

// An edge and a vertex that lie on other bodies.
class LyingOn : public AdvancedToolKit {
 protected:
  // There is one list of normals for each face, with one normal for each parameter. The values are
  // checked for the first face. A failed ASSERT leaves this helper, but the calling test goes on.
  void ExpectNormals(const ZEOEdge& edge, const ZEOBody& body, int mode, int nbFaces, const ZEOMathVector& expected) {
    ZEOListValZEOCrvParam params;
    ZEOListPtrZEOFace faces;
    std::vector<ZEOListValZEOMathDirection> normals;
    ASSERT_EQ(kit.RetrieveNormalsAlongEdgeLyingOn(edge, body, &params, faces, normals, mode), S_OK);
    ASSERT_EQ(faces.Size(), nbFaces);
    ASSERT_EQ(normals.size(), nbFaces);
    EXPECT_EQ(normals[0].Size(), params.Size());
    EXPECT_THAT(normals[0], testing::Each(IsNear(expected.GetX(), expected.GetY(), expected.GetZ())));
  }

  // One face of 2 x 2 squares; its triangles point up, against the oriented normals of the shell.
  ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(2, 2), support::Kind::Skin);
  ZEOFace& face = static_cast<ZEOFace&>(*square.GetCells(2)[1]);
  ZEOEdge& edge = *MakeEdge({{0, 1, 0}, {1, 1, 0}, {2, 1, 0}});
};

TEST_F(LyingOn, EdgeOnFace) {
  ZEOListPtrZEOFace faces;
  std::vector<ZEOListValZEOMathDirection> normals;
  // The edge lies on the face in space, but it has no link to it yet. Position alone is not
  // enough.
  EXPECT_EQ(kit.RetrieveNormalsAlongEdgeLyingOn(edge, square, nullptr, faces, normals, 2), E_FAIL);

  ZEOIPolyMesh& mesh = *face.GetPolySurface()->GetMesh();
  const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
  // The vertices are appended by increasing x, since the line has to run through them in the order
  // of the edge. The order of the mesh vertices themselves may be different.
  for (const double x : {0, 1, 2}) {
    for (int vertex = 1; vertex <= mesh.GetNbVertices(); ++vertex) {
      ZEOMathPoint position;
      mesh.GetVertexPosition(vertex, position);
      if (position == ZEOMathPoint(x, 1, 0)) line->Append(vertex);
    }
  }
  ZEOGeoPolyCurve& onFace = *polyFactory.CreateCurveOnSurface(*line, *face.GetPolySurface());
  edge.SetLyingOn(face, &onFace);
  // The face has the orientation of its surface, so modes 0 and 1 agree. Mode 2 adds the reversal
  // by the shell and points down.
  ExpectNormals(edge, square, 0, 1, {0, 0, 1});
  ExpectNormals(edge, square, 1, 1, {0, 0, 1});
  ExpectNormals(edge, square, 2, 1, {0, 0, -1});
  ZEOListValZEOMathDirection means;
  ASSERT_EQ(kit.AverageNormalsOnShellAlongEdgeLyingOn(edge, square, nullptr, means), S_OK);
  // There is one mean for each point of the curve, as no parameter list was given.
  EXPECT_EQ(means.Size(), 3);

  // An edge with fewer points is coupled with the curve that follows the triangles.
  ZEOEdge& thinned = *MakeEdge({{0, 1, 0}, {2, 1, 0}});
  // The edge has two points and the curve on the face has three, so their parameters don't match
  // one to one. The coupling relates them.
  thinned.SetLyingOn(face, polyFactory.CreateCouplingCurve(*thinned.GetPolyCurve(), onFace, 1, {}, {}));
  ExpectNormals(thinned, square, 2, 1, {0, 0, -1});

  // An unbounded face has no mesh.
  ZEOPlane& plane = *factory->CreatePlane(ZEOMathPlane({0, 0, 0}, ZEOMathI, ZEOMathJ));
  ZEOBody* infinite = nullptr;
  kit.BuildPlanarBody(plane, infinite);
  // The coordinates on the plane have to match the three points of the edge in number and order.
  const ZEOListValZEOMathPoint2D uv{{0, 1}, {1, 1}, {2, 1}};
  edge.SetLyingOn(*infinite->GetCells(2)[1], polyFactory.CreateCurveOnPlane(*edge.GetPolyCurve(), plane, uv));
  ExpectNormals(edge, *infinite, 0, 1, {0, 0, 1});
}

// For the lay-down, the triangles of a face are reversed if its shell reverses the face.
TEST_F(LyingOn, WireLaidOnEitherSide) {
  for (ZEOBody* support : {&square, kit.CreateShellBodyWithReverseOrientation(square)}) {
    // The original shell reverses its face, so the oriented normal points down. The reversed copy
    // turns it up.
    const double side = support == &square ? -1 : 1;
    ZEOBody* wire = support::MakeWire(factory, {{0.2, 0.1, 0}, {1.7, 1.2, 0}});
    ZEOQDPolySubOperator layDown(ZEOTopData(nullptr), [&](ZEOTopData* own) {
      return ZEOCreatePolyLayDownTopOper(factory.Get(), own, wire, support);
    });
    ASSERT_EQ(layDown.Run(), S_OK);
    const auto& laid = static_cast<const ZEOEdge&>(*layDown.GetResult()->GetCells(1)[1]);
    // Mode 1 ignores the shell, so the result is the same for both bodies. The mode 2 result
    // depends on the side.
    ExpectNormals(laid, *support, 1, 1, {0, 0, 1});
    ExpectNormals(laid, *support, 2, 1, {0, 0, side});

    ZEOListPtrZEOFace faces;
    ZEOListValZEOMathDirection normals;
    // The parameter is a short way into the first bar and inside the face, so one normal is
    // expected.
    kit.RetrieveNormalsAtParamOnEdgeLyingOn(laid, ZEOCrvParam(laid.GetPolyCurve(), 1, 0.1), *support, faces, normals,
                                            2);
    EXPECT_THAT(normals, ElementsAre(IsNear(0, 0, side)));
    kit.RetrieveNormalsAtVertexLyingOn(*laid.GetStartVertex(), *support, faces, normals, 2);
    EXPECT_THAT(normals, ElementsAre(IsNear(0, 0, side)));
  }
}

TEST_F(LyingOn, EdgeOnEdge) {
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(2), support::Kind::Skin);
  ZEOEdge& support = static_cast<ZEOEdge&>(*cube.GetCells(1)[1]);
  ZEOListValZEOCrvParam params;
  ZEOListPtrZEOFace faces;
  std::vector<ZEOListValZEOMathDirection> expected;
  // The support edge is evaluated directly to get the reference values. The outer vector counts
  // from 0 and the lists from 1, so `expected[0][1]` is the first normal on the first face.
  kit.EvalNormalsAlongEdge(support, cube, &params, faces, expected, 2);

  // The same curve, and one coupled with it.
  ZEOEdge& twin = *polyFactory.CreateEdge();
  twin.SetGeometry(support.GetGeometry());
  // Both edges have the same curve, so no second curve is needed for the link.
  twin.SetLyingOn(support, nullptr);
  ExpectNormals(twin, cube, 2, 2, expected[0][1]);
  const ZEOListValZEOMathPoint ends = PointsOf(support);
  // The extra point in the middle gives three parameters on an edge whose support has two.
  ZEOEdge& finer = *MakeEdge({ends[1], 0.5 * ends[1] + 0.5 * ends[2], ends[2]});
  finer.SetLyingOn(support, polyFactory.CreateCouplingCurve(*finer.GetPolyCurve(), *support.GetPolyCurve(), 1, {}, {}));
  ExpectNormals(finer, cube, 2, 2, expected[0][1]);
}

TEST_F(LyingOn, Vertex) {
  ZEOEdge& support = static_cast<ZEOEdge&>(*square.GetCells(1)[1]);
  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOEdge edges;
  ZEOListValZEOMathDirection normals, tangents;
  ZEOVertex *inside = At({1, 0.5, 0}), *onEdge = At({0, 0, 0}), *onVertex = At({0, 0, 0});
  inside->SetLyingOn(face, kit.CreatePolyPointOnSurface(*face.GetPolySurface(), {1, 0.5, 0}));
  const ZEOCrvParam param(support.GetPolyCurve(), 1, 0.5);
  onEdge->SetLyingOn(support, kit.CreatePolyPointOnCurve(*support.GetPolyCurve(), param));
  onVertex->SetLyingOn(*support.GetStartVertex(), nullptr);
  const struct {
    const ZEOVertex& vertex;
    int nbTangents;
  } cases[] = {{*inside, 0}, {*onEdge, 1}, {*onVertex, 2}, {*support.GetStartVertex(), 2}};
  // The number of tangents is the number of edges at the supporting cell: none inside a face, one
  // on an edge and two at a vertex of the border. The last case is a vertex of the body itself and
  // needs no link. Without edges, the tangent call fails, although the normals are still found.
  for (const auto& [vertex, nbTangents] : cases) {
    ASSERT_GE(kit.RetrieveNormalsAtVertexLyingOn(vertex, square, faces, normals, 2), 0);
    EXPECT_THAT(faces, ElementsAre(&face));
    EXPECT_THAT(normals, ElementsAre(IsNear(0, 0, -1)));
    EXPECT_EQ(kit.RetrieveTangentsAtVertexLyingOn(vertex, square, edges, tangents, 1), nbTangents ? S_OK : E_FAIL);
    EXPECT_EQ(edges.Size(), nbTangents);
  }
  // The vertex is at a corner of the square but has no link to it and is not a cell of the body,
  // so it has no support.
  EXPECT_EQ(kit.RetrieveNormalsAtVertexLyingOn(*At({0, 0, 0}), square, faces, normals, 2), E_FAIL);
}

}  // namespace
