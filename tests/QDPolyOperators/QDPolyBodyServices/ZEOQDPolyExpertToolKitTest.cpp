/*
 * Runs the tool kit's queries and wire operations on small shapes whose answers can be worked out
 * by hand. The first tests ask for orientation, enclosure and position relative to a plane or a
 * supporting sheet, on meshes, polyhedral bodies and topology. The later ones deform and cut edges
 * and wires, and compare the new cells with the old ones by position, length and identity. Edges
 * are tried with their curve running both ways, because positions and points are counted along the
 * curve while the results follow the edge.
 */
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "ToolKitTest.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"

namespace {

using testing::ElementsAre;

class ExpertToolKit : public ToolKitTest<ZEOQDPolyExpertToolKit> {
 protected:
  // The triangles count their points from 0, the mesh counts its vertices from 1, so each corner
  // is raised by one.
  static ZEORef<ZEOIPolyMesh> MakeMesh(const support::Triangles& triangles) {
    ZEORef<ZEOIPolyMesh> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
    for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
    for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
    return mesh;
  }
  // Gives the points in the order of the curve, which is the reverse of the edge's own direction
  // if its orientation is -1. The cell must be an edge, as the cast isn't checked.
  static ZEOListValZEOMathPoint PointsOf(const ZEOCell& edge) {
    ZEOListValZEOMathPoint points;
    static_cast<const ZEOEdge&>(edge).GetPolyCurve()->GetPoints(&points);
    return points;
  }
};

TEST_F(ExpertToolKit, MeshOrientationAndInside) {
  const ZEOMathPoint reference(101, 0, 0);
  const struct {
    support::Triangles triangles;
    HRESULT result;
    int orientation;
  } cases[] = {{support::MakeCube(2).Move(100, 0, 0), S_OK, 1},
               {support::MakeCube(2).Move(100, 0, 0).Invert(), S_OK, -1},
               {support::MakeSquare(2), S_FALSE, 2}};
  // Turning the cube inside out flips the sign. The flat square encloses nothing, so the call
  // returns S_FALSE and sets the orientation to 2.
  for (const auto& [triangles, result, expected] : cases) {
    short orientation = 0;
    EXPECT_EQ(kit.ComputeMeshSolidOrientation(*MakeMesh(triangles), nullptr, orientation), result);
    EXPECT_EQ(orientation, expected);
  }
  const ZEORef<ZEOIPolyMesh> cube = MakeMesh(cases[0].triangles);
  // The cube reaches from x = 99 to 101, but this box only to 99.5. The point at 100.1 is inside
  // the cube and outside the box, and the box alone is enough for S_FALSE.
  const ZEOMathBox left(99, 99.5, -1, 1, -1, 1);
  EXPECT_EQ(kit.IsMeshEnclosingPoint(*cube, {100.1, 0, 0}), S_OK);
  EXPECT_EQ(kit.IsMeshEnclosingPoint(*cube, {100.1, 0, 0}, &left), S_FALSE);
  EXPECT_EQ(kit.IsMeshEnclosingPoint(*cube, {101.1, 0, 0}), S_FALSE);
  // The reference point lies on the side x = 101 of the cube, so it is neither inside nor outside
  // and the query fails.
  EXPECT_EQ(kit.IsMeshEnclosingPoint(*cube, reference), E_FAIL);
}

TEST_F(ExpertToolKit, BodyOrientationAndInside) {
  support::Triangles open = support::MakeCube(2);
  // Dropping the last triangles leaves a gap in the cube. Its orientation can still be found, but
  // a mesh is handed out along with it, which doesn't happen for the closed cubes.
  open.corners.resize(10);
  open.groups.resize(10);
  const struct {
    support::Triangles triangles;
    int orientation;
    HRESULT inside;
    bool needsMesh;
  } cases[] = {
      {support::MakeCube(2), 1, S_OK, false}, {support::MakeCube(2).Invert(), -1, S_OK, false}, {open, 1, S_OK, true}};
  for (const auto& [triangles, expected, inside, needsMesh] : cases) {
    const ZEORef<ZEOPolyBody> body = support::MakePolyBody(triangles, support::Kind::Skin);
    ZEORef<ZEOIPolyMesh> mesh;
    short orientation = 0;
    EXPECT_EQ(kit.ComputePolyDataSolidOrientation(*body, mesh.Out(), nullptr, orientation), S_OK);
    EXPECT_EQ(orientation, expected);
    EXPECT_EQ(mesh.Get() != nullptr, needsMesh);
    // The point queries run just for the bodies that needed no mesh.
    if (needsMesh) continue;
    const ZEOMathBox box(-1, 1, -1, 1, -1, 1);
    EXPECT_EQ(kit.IsPolyDataEnclosingPoint(*body, mesh.Out(), {0.1, 0.2, 0.3}, &box), inside);
    EXPECT_EQ(kit.IsPolyDataEnclosingPoint(*body, mesh.Out(), {2, 0, 0}, &box), S_FALSE);
  }
}

TEST_F(ExpertToolKit, LocationVsPlane) {
  const ZEOBody& solid = *support::MakeBody(factory, support::MakeBox({0, 0, 0}, {1, 1, 3}));
  const ZEOBody& skin = *support::MakeBody(factory, support::MakeSquare(1), support::Kind::Skin);
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 2}, {0, 0, 5}});
  const struct {
    const ZEOBody& body;
    double height;
    HRESULT result;
    int side;
  } cases[] = {{solid, 1, S_OK, 1}, {solid, 2, S_OK, -1}, {skin, -1, S_OK, 1}, {skin, 0.0005, E_FAIL, 2},
               {wire, 3, S_OK, 1},  {wire, 4, S_OK, -1},  {wire, 2, S_OK, 1}};  // its first vertex touches the plane
  // The side is that of the larger part. The solid reaches from z = 0 to 3, so a plane at 1 leaves
  // 2 above it and gives 1, while a plane at 2 gives -1. The wire from 2 to 5 changes sides
  // between 3 and 4 in the same way. The skin at z = 0 is too close to the plane at 0.0005 to be
  // on either side, which fails with 2.
  for (const auto& [body, height, result, expected] : cases) {
    short side = 0;
    EXPECT_EQ(kit.EvaluateDomainLocationVsPlane(*body.GetDomain(1), {9, 9, height}, ZEOMathK, side), result);
    EXPECT_EQ(side, expected);
  }
  ZEOMathPoint centre;
  ASSERT_EQ(kit.EstimateCenterPointOnTopologicalObject(solid, centre), S_OK);
  EXPECT_THAT(centre, IsNear(0.5, 0.5, 1.5));
  EXPECT_EQ(kit.EstimateCenterPointOnTopologicalObject(*factory->CreateBody(), centre), E_FAIL);
}

TEST_F(ExpertToolKit, OverlaidBodies) {
  const ZEOBody& tiles = *support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin);
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 1, 0}, {1, 1, 0}, {2, 1, 0}});
  ZEOVertex* vertices[3];
  // A wire counts its vertices from 0, so these are the start, the middle and the end.
  for (int i = 0; i < 3; ++i) vertices[i] = ZEOKVXCast<ZEOWire>(wire.GetDomain(1))->GetVertex(i);
  ZEOListPtrZEOCell cells;
  ZEOListPtrZEODomain domains;
  // Starts as neither 0 nor 1, so the check below fails if the call leaves it alone.
  unsigned char isTouching = 7;
  EXPECT_TRUE(kit.IsOverlaidBodyBoundingSupport(wire, tiles, isTouching));
  EXPECT_FALSE(isTouching);
  EXPECT_FALSE(kit.IsOverlaidBodyDisconnectingSupport(wire, tiles, cells, domains));
  // The ends aren't linked to the sheet yet, so they are reported as the cells that keep the wire
  // from dividing it.
  EXPECT_THAT(cells, ElementsAre(vertices[0], vertices[2]));

  // The ends lie on the border, then the middle lies inside.
  ZEOCell* middle = nullptr;
  // Contact is read from these links and not from the positions: the wire hasn't moved since the
  // calls above, yet the answers change once its ends lie on vertices of the sheet.
  for (ZEOCell* cell : tiles.GetCells(0)) {
    ZEOMathPoint point, end;
    static_cast<ZEOVertex*>(cell)->GetPoint(point);
    for (ZEOVertex* vertex : {vertices[0], vertices[2]}) {
      vertex->GetPoint(end);
      if (point == end) vertex->SetLyingOn(*cell, nullptr);
    }
    if (point == ZEOMathPoint(1, 1, 0)) middle = cell;
  }
  EXPECT_TRUE(kit.IsOverlaidBodyBoundingSupport(wire, tiles, isTouching));
  EXPECT_TRUE(isTouching);
  EXPECT_TRUE(kit.IsOverlaidBodyDisconnectingSupport(wire, tiles, cells, domains));
  EXPECT_EQ(cells.Size(), 0);
  // With its middle linked to an inner vertex of the sheet, the wire no longer counts as running
  // along the border.
  vertices[1]->SetLyingOn(*middle, nullptr);
  EXPECT_FALSE(kit.IsOverlaidBodyBoundingSupport(wire, tiles, isTouching));
}

TEST_F(ExpertToolKit, DeformedWires) {
  // One edge along x, whose end is moved up. Its curve runs along the edge or against it.
  const ZEOListValZEOMathPoint line{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {4, 0, 0}};
  const double zone = 1, wide = 9;
  const struct {
    unsigned char spread;
    const double* zoneLength;
    ZEOMathPoint start, end;
    std::vector<ZEOMathPoint> expected;
  } cases[] = {
      // As a whole: turned and stretched.
      {0, nullptr, {0, 0, 0}, {4, 4, 0}, {{0, 0, 0}, {1, 1, 0}, {2, 2, 0}, {4, 4, 0}}},
      {1, nullptr, {0, 0, 0}, {4, 4, 0}, {{0, 0, 0}, {1, 0.25, 0}, {2, 1, 0}, {4, 4, 0}}},
      {1, &wide, {0, 0, 0}, {4, 4, 0}, {{0, 0, 0}, {1, 0.25, 0}, {2, 1, 0}, {4, 4, 0}}},
      {0, &zone, {0, 0, 0}, {4, 4, 0}, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 4, 0}}},
      // Both ends; in the middle nothing moves.
      {1, nullptr, {0, 2, 0}, {4, 2, 0}, {{0, 2, 0}, {1, 1, 0}, {2, 0, 0}, {4, 2, 0}}},
      {0, &zone, {0, 2, 0}, {4, 2, 0}, {{0, 2, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 2, 0}}},
      // New vertices at the old places.
      {0, nullptr, {0, 0, 0}, {4, 0, 0}, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {4, 0, 0}}},
  };
  for (const short orientation : {1, -1}) {
    // With spread 1 the expected shift fades with the distance from the moved end. Turning as a
    // whole would lift x = 2 by 2, and halfway along that counts half, which gives 1; x = 1 is
    // lifted by a quarter of 1, which gives 0.25. A zone of 1 adds a point at x = 3 and leaves
    // what lies before it in place, while a zone of 9, longer than the edge, acts like none.
    for (const auto& [spread, zoneLength, start, end, expected] : cases) {
      SCOPED_TRACE(&spread - &cases[0].spread);
      ZEOEdge* edge = MakeEdge(line, orientation);
      // The edge's own start vertex is used if just the end moves. Otherwise both ends are new
      // vertices, even where they have the old positions.
      ZEOVertex* const ends[2] = {start == line[1] && !(end == line[4]) ? edge->GetStartVertex() : At(start), At(end)};
      ZEOBody* body = nullptr;
      ZEOListPtrZEOCell cells;
      ASSERT_EQ(kit.TransformAndBuildWireBodyBetweenPolyVertices({edge}, {1}, ends, body, spread, zoneLength, nullptr,
                                                                 &cells),
                S_OK);
      ZEOListValZEOMathPoint points = PointsOf(*cells[1]);
      // The new curve keeps running against its edge, so its points are reversed to be compared
      // from the start of the edge.
      if (orientation == -1) points.Reverse();
      ASSERT_EQ(points.Size(), static_cast<int>(expected.size()));
      for (int i = 1; i <= points.Size(); ++i) {
        EXPECT_NEAR(points[i].DistanceTo(expected[i - 1]), 0, 1e-9) << i;
      }
      EXPECT_EQ(static_cast<ZEOEdge*>(cells[1])->GetStartVertex(), ends[0]);
    }
  }
  // A closed edge can't be transformed.
  ZEOVertex* vertex = At({0, 0, 0});
  // Both ends are the same vertex, which makes the edge closed.
  ZEOEdge* closed = MakeEdge({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 0}}, vertex, vertex);
  ZEOVertex* const ends[2] = {vertex, At({1, 1, 1})};
  ZEOBody* body = nullptr;
  EXPECT_EQ(kit.TransformAndBuildWireBodyBetweenPolyVertices({closed}, {1}, ends, body, 0), E_FAIL);
  EXPECT_FALSE(body);
}

TEST_F(ExpertToolKit, CutEdge) {
  for (const short orientation : {1, -1}) {
    // The curve runs along the edge or against it.
    ZEOEdge& edge = *MakeEdge({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {4, 0, 0}}, orientation);
    const auto at = [&](double x) {
      // Here x is measured from the start of the edge, but the parameter needs the length along
      // the curve. If the curve runs backwards, x = 3 is found at length 1.
      const double length = orientation == 1 ? x : 4 - x;
      const ZEOCrvParam param = edge.GetPolyCurve()->ParamAtLength(length);
      return ZEORef<ZEOQDPolyEdgePoint>(new ZEOQDPolyEdgePointParameter(edge, param));
    };
    // One inside a bar, two at nearly the same position, one at a point of the polyline, one at each end.
    const ZEORef<ZEOQDPolyEdgePoint> points[] = {at(3), at(0.5), at(3.0001), at(2), at(4), at(0)};
    // The list holds plain pointers, so the array of references has to outlive its use.
    ZEORawCollPV list;
    for (const auto& point : points) list.Append(point.Get());
    ZEOListPtrZEOEdge pieces;
    ZEOListPtrZEOVertex vertices;
    ZEORawCollint nbsRemoved;
    ASSERT_EQ(kit.DisconnectPolyEdgeByPoints(edge, list, pieces, &vertices, &nbsRemoved), S_OK);
    // Six points give three cuts: 3 and 3.0001 fall together, and those at 0 and 4 are the ends of
    // the edge. The vertices come back in the order of the points given, not in that along the
    // edge, so the first and the third are the same one.
    ASSERT_EQ(pieces.Size(), 4);
    EXPECT_THAT(vertices, ElementsAre(pieces[3]->GetEndVertex(), pieces[1]->GetEndVertex(), pieces[4]->GetStartVertex(),
                                      pieces[2]->GetEndVertex(), edge.GetEndVertex(), edge.GetStartVertex()));
    EXPECT_EQ(pieces[1]->GetStartVertex(), edge.GetStartVertex());
    EXPECT_EQ(pieces[4]->GetEndVertex(), edge.GetEndVertex());
    double lengths[] = {0.5, 1.5, 1, 1};
    for (int i = 1; i <= 4; ++i) EXPECT_NEAR(pieces[i]->GetLength(), lengths[i - 1], 1e-3);
    // The numbers match the whole bars of the curve that lie before each piece. Along the edge,
    // the bars end at 1, 2 and 4, so the pieces from 2 and from 3 have two bars before them.
    // Against it, the piece from 0 to 0.5 comes last on the curve, after two bars.
    EXPECT_THAT(nbsRemoved, orientation == 1 ? ElementsAre(0, 0, 2, 2) : ElementsAre(2, 1, 0, 0));

    // Each point is near its neighbours, but not all are near each other. No piece runs back.
    const ZEORef<ZEOQDPolyEdgePoint> row[] = {at(0.5014), at(0.5036), at(0.5027), at(0.502)};
    list.RemoveAll();
    for (const auto& point : row) list.Append(point.Get());
    ASSERT_EQ(kit.DisconnectPolyEdgeByPoints(edge, list, pieces, &vertices, &nbsRemoved), S_OK);
    double length = 0;
    for (const ZEOEdge* piece : pieces) length += piece->GetLength();
    // A piece that ran back would be counted on top of the others and make the sum larger than 4.
    EXPECT_NEAR(length, 4, 1e-9);
  }
  ZEOListPtrZEOEdge pieces;
  EXPECT_EQ(kit.DisconnectPolyEdgeByPoints(*MakeEdge({{0, 0, 0}, {1, 0, 0}}), {}, pieces), E_FAIL);
}

TEST_F(ExpertToolKit, CutWires) {
  ZEOBody& body = *support::MakeWire(factory, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 0, 0}});
  body.AddDomain(*support::MakeWire(factory, {{0, 0, 9}, {4, 0, 9}})->GetDomain(1));
  const ZEOListPtrZEOCell edges = body.GetCells(1), corners = body.GetCells(0);
  ZEOVertex *onEdge = At({4, 1, 0}), *onCorner = At({4, 0, 0.005}), *behind = At({4, 3, 0});

  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
  ZEOBody* cut = nullptr;
  ZEOListPtrZEOVertex images;
  // The vertices are given out of order along the wire. Two of them cut the second edge into
  // three, which makes 5 edges out of 3, while the one that is 0.005 from a corner is mapped to
  // that corner.
  ASSERT_EQ(kit.DisconnectPolyWireBodyByVertices(body, {behind, onCorner, onEdge}, cut, journal.Get(), &images), S_OK);
  ASSERT_EQ(cut->GetNbDomains(), 2);
  const ZEOWire& wire = *ZEOKVXCast<ZEOWire>(cut->GetDomain(1));
  EXPECT_TRUE(wire.IsClosed());
  EXPECT_EQ(wire.GetNbEdges(), 5);
  // The wire that no vertex touches is taken over as it is, not copied.
  EXPECT_EQ(cut->GetDomain(2), body.GetDomain(2));
  EXPECT_THAT(images, ElementsAre(wire.GetVertex(3), corners[2], wire.GetVertex(2)));
  const ZEOKVXJournal* item = journal->Next(nullptr);
  ASSERT_TRUE(item);
  ZEOListPtrZEOGeometry firsts, lasts;
  item->GetFirstObjs(firsts);
  item->GetLastObjs(lasts);
  EXPECT_EQ(item->GetType(), ZEOKVXJournal::Subdivision);
  EXPECT_THAT(firsts, ElementsAre(edges[2]));
  EXPECT_THAT(lasts, ElementsAre(wire.GetEdge(2), wire.GetEdge(3), wire.GetEdge(4)));
  EXPECT_FALSE(journal->Next(item));

  // Edges that could be chained in another way keep their order: out and back over a common vertex.
  const ZEOListPtrZEOCell spokes = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}})->GetCells(1);
  auto *in = static_cast<ZEOEdge*>(spokes[1]), *out = static_cast<ZEOEdge*>(spokes[2]);
  ZEOEdge* loop = MakeEdge({{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {1, 0, 0}}, in->GetEndVertex(), in->GetEndVertex());
  ZEOBody& crossing = *factory->CreateBody();
  ZEOWire& through = *polyFactory.CreateWire();
  // All three edges meet at (1, 0, 0), so the loop could be left out or taken last when chaining
  // by vertices. Cutting it has to give one wire of 4 edges.
  for (ZEOEdge* edge : {in, loop, out}) through.AddCell(*edge, 1);
  crossing.AddDomain(through);
  ASSERT_EQ(kit.DisconnectPolyWireBodyByVertices(crossing, {At({1, 0.5, 0})}, cut), S_OK);
  EXPECT_EQ(cut->GetNbDomains(), 1);
  EXPECT_EQ(cut->GetCells(1).Size(), 4);

  EXPECT_EQ(kit.DisconnectPolyWireBodyByVertices(body, {onCorner}, cut), S_OK);
  // Nothing had to be cut, so the result is the given body itself and not a new one.
  EXPECT_EQ(cut, &body);
  EXPECT_EQ(kit.DisconnectPolyWireBodyByVertices(body, {onEdge, At({9, 9, 9}), behind}, cut), E_FAIL);
  // The failure at the far vertex doesn't discard the result. The triangle cut once has 4 edges
  // and the second wire has 1, so the cut before the far vertex is there and the one listed after
  // it is not.
  EXPECT_EQ(cut->GetCells(1).Size(), 5);
  EXPECT_EQ(kit.DisconnectPolyWireBodyByVertices(body, {}, cut), E_FAIL);
  EXPECT_FALSE(cut);
}

}  // namespace
