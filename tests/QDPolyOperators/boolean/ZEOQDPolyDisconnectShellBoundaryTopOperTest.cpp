/*
 * Cuts the border of shells at given vertices, or at the ends of given edges, and asks which
 * border cells correspond to them. The tests build a square shell and a body of vertices or a
 * wire, run the operator and fetch the images in the callback passed to Run. If there is nothing
 * to cut, the shell itself is the result. Both directions of the border are tried, and edges may
 * continue from one panel to the next.
 */
#include "public/ZEOQDPolyDisconnectShellBoundaryTopOper.h"

#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "support/InnerCells.h"
#include "support/OperatorTest.h"
#include "support/Origins.h"

namespace {

using namespace support;

class DisconnectShellBoundary : public OperatorTest {
 protected:
  // Builds edges and wires by hand and checks that results are complete bodies. It depends on the
  // factory of the base class, which is constructed first.
  ZEOQDPolyExpertToolKit kit{*ZEOGeoPolyFactory::GetPolyFactory(factory.Get()), nullptr};
};

}  // namespace

// A square from -1 to 1, whole or in tiles.
TEST_F(DisconnectShellBoundary, VerticesCutTheBorder) {
  // Each vertex that isn't yet one of the border adds an edge, as it cuts one edge in two. Without
  // vertices in the list, the shell's own ones are used, and nothing is cut. New faces are those
  // whose border changed, so two vertices on two faces replace both, but four on one face replace
  // just one.
  const struct {
    const char* name;
    int divisions, tile;
    std::vector<ZEOMathPoint> vertices;
    int nbNewEdges, nbNewFaces;
  } cases[] = {
      {"at its own vertices", 1, 1, {}, 0, 0},
      {"in one bar", 1, 1, {{0.5, -1, 0}, {-0.3, -1, 0}}, 2, 1},
      {"around a corner", 1, 1, {{0.5, -1, 0}, {-0.2, -1, 0}, {1, 0.3, 0}, {1, -0.4, 0}}, 4, 1},
      {"on all sides", 1, 1, {{0.5, -1, 0}, {1, 0.3, 0}, {-0.5, 1, 0}, {-1, 0.1, 0}}, 4, 1},
      {"at points of the border", 2, 2, {{0, -1, 0}}, 1, 1},
      {"hardly beside a point of the border", 2, 2, {{-1.5e-4, -1, 0}}, 1, 1},
      {"at a point and beside it", 2, 2, {{0, -1, 0}, {0.2, -1, 0}, {-0.7, -1, 0}}, 3, 1},
      {"on two faces", 2, 1, {{0.5, -1, 0}, {-0.5, 1, 0}}, 2, 2},
  };
  for (const auto& test : cases) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << isTurned);
      Triangles mesh = MakeSquare(2, test.divisions, test.tile).Move(-1, -1, 0);
      ZEOBody* shell = MakeBody(factory, isTurned ? mesh.Invert() : mesh, Kind::Skin);
      std::vector<ZEOMathPoint> places = test.vertices;
      for (const ZEOCell* vertex : shell->GetCells(0)) {
        // This tests the list of the case and not the copy, which grows within the loop.
        // Otherwise, only the first vertex would be added.
        if (test.vertices.empty()) static_cast<const ZEOVertex*>(vertex)->GetPoint(places.emplace_back());
      }
      ZEOBody* vertices = MakeLoneVertices(factory, places);
      // The shell and the vertices already exist here, so the count covers what the operator adds.
      const int nbObjects = factory->GetNbObjects();
      auto* oper = ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), NewTopData(), shell, vertices);
      ZEOListPtrZEOVertex images;
      ZEOBody* result = Run(oper, [&] {
        // Images are collected in the order of the vertices, so that the two lists can be compared
        // by index below.
        for (ZEOCell* vertex : vertices->GetCells(0))
          images.Append(oper->GetImageOfDisconnectingVertex(static_cast<ZEOVertex*>(vertex)));
      });
      ASSERT_TRUE(result);
      EXPECT_EQ(result == shell, test.nbNewEdges == 0);
      EXPECT_EQ(result->GetCells(1).Size(), shell->GetCells(1).Size() + test.nbNewEdges);
      EXPECT_NEAR(GetTriangles(*result).GetArea(), 4, 1e-12);
      ExpectOrigins(*journal, {shell}, *result);
      EXPECT_TRUE(kit.IsZEOBodyReady(*result));
      const ZEOListPtrZEOCell inputs = vertices->GetCells(0);
      for (int k = 1; k <= inputs.Size(); ++k) {
        ASSERT_TRUE(images[k] && result->IsHolding(*images[k]));
        ZEOMathPoint expected, found;
        static_cast<ZEOVertex*>(inputs[k])->GetPoint(expected);
        images[k]->GetPoint(found);
        // A vertex 1.5e-4 beside a point of the border may be mapped to that point, so the limit
        // is a little larger.
        EXPECT_LT(found.DistanceTo(expected), 2e-4);
      }
      int nbNewFaces = 0;
      for (const ZEOCell* face : result->GetCells(2)) nbNewFaces += !shell->IsHolding(*face);
      EXPECT_EQ(nbNewFaces, test.nbNewFaces);
      // Here the result is the input itself, which must not be removed as if it were new.
      if (result == shell) continue;
      factory->Remove(result);
      EXPECT_EQ(factory->GetNbObjects(), nbObjects);
    }
  }
}

// Each edge of the wire is mapped to a sequence of border edges, whichever way the border runs.
TEST_F(DisconnectShellBoundary, EdgesFollowTheBorder) {
  // The last place repeats the first, so the three lines go around the whole square. Their lengths
  // are 1.8, 3.6 and 2.6, in total the perimeter of 8.
  const std::vector<ZEOMathPoint> places{{0.5, -1, 0}, {1, 0.3, 0}, {-1, 0.1, 0}, {0.5, -1, 0}};
  for (const bool isTurned : {false, true}) {
    Triangles mesh = MakeSquare(2, 2, 1).Move(-1, -1, 0);
    ZEOBody* shell = MakeBody(factory, isTurned ? mesh.Invert() : mesh, Kind::Skin);
    // Along the border from one of these points to the next, through the corners in between.
    const std::vector<std::vector<ZEOMathPoint>> lines{{places[0], {1, -1, 0}, places[1]},
                                                       {places[1], {1, 1, 0}, {-1, 1, 0}, places[2]},
                                                       {places[2], {-1, -1, 0}, places[3]}};
    ZEOListPtrZEOCell edges;
    ZEOVertex* const first = kit.BuildPolyVertexInSpace(places[0]);
    ZEOVertex* start = first;
    for (std::size_t k = 0; k < lines.size(); ++k) {
      // The last edge ends at the very vertex where the first one starts. Another vertex at the
      // same place would leave the wire open.
      ZEOVertex* end = k + 1 == lines.size() ? first : kit.BuildPolyVertexInSpace(places[k + 1]);
      ZEOListValZEOMathPoint points;
      for (const ZEOMathPoint& point : lines[k]) points.Append(point);
      edges.Append(kit.CreateEdge(
          *start, *end,
          *ZEOGeoPolyFactory::GetPolyFactory(factory.Get())->CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points))), 1));
      start = end;
    }
    ZEOBody* wire = kit.CreateBodyFromListOfCells(edges);
    auto* oper = ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), NewTopData(), shell, wire);
    Run(oper, [&] {
      for (ZEOCell* cell : edges) {
        auto* edge = static_cast<ZEOEdge*>(cell);
        ZEOListPtrZEOEdge images;
        oper->GetImageOfDisconnectingEdge(edge, images);
        double length = 0;
        for (const ZEOEdge* image : images) length += image->GetLength();
        // Equal lengths mean that the border edges cover the wire edge without gaps or overlaps.
        // Each line goes around a corner, so one image would be too few.
        EXPECT_NEAR(length, edge->GetLength(), 1e-9);
        EXPECT_GE(images.Size(), 2);
      }
    });
  }
}

// The border of a panel has vertices at its upper left and lower right corners. An edge continues along the next panel
// where both have a vertex. No border is cut for that.
TEST_F(DisconnectShellBoundary, EdgesGoOnAlongTheNextPanel) {
  // In the first case, the panels have the vertex (2, 0) in common, so the edge gives 1 along the
  // first and 2 along the next. In the last one, the edge passes (0, 0), where neither has a
  // vertex. The borders do get a common one at (0.5, 0), but this lies off the edge and must not
  // serve as a detour, so there is no image.
  const struct {
    const char* name;
    Triangles next;
    std::vector<ZEOMathPoint> wire;
    std::vector<double> images;  // of its first edge
    bool isCut;
  } cases[] = {
      {"over a common vertex", MakeSquare(3).Move(2, -3, 0), {{1, 0, 0}, {4, 0, 0}}, {1, 2}, true},
      {"where the other border goes on", MakeSquare(3).Move(2, 0, 0), {{2, 0, 0}, {2, 2, 0}}, {2}, true},
      {"from a vertex of one to one of the other", MakeSquare(3).Move(2, 0, 0), {{2, 0, 0}, {2, 3, 0}}, {3}, true},
      {"over a common vertex aside",
       MakeSquare(3).Turn(ZEOMathK, std::numbers::pi / 2).Move(3, -3, 0),
       {{0, 2, 0}, {0, -3, 0}, {0.5, 0, 0}},
       {},
       true},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Triangles panels = MakeSquare(2);
    panels.Append(test.next);
    ZEOBody* shells = MakeBody(factory, panels, Kind::Skin);
    ZEOBody* wire = MakeWire(factory, test.wire);
    auto* oper = ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), NewTopData(), shells, wire);
    std::vector<double> lengths;
    const ZEOBody* result = Run(oper, [&] {
      ZEOListPtrZEOEdge images;
      oper->GetImageOfDisconnectingEdge(static_cast<ZEOEdge*>(wire->GetCells(1)[1]), images);
      for (const ZEOEdge* image : images) lengths.push_back(image->GetLength());
    });
    EXPECT_EQ(result != shells, test.isCut);
    // Compares number and order too, so the images must follow the edge from its start.
    EXPECT_THAT(lengths, testing::Pointwise(testing::DoubleNear(1e-9), test.images));
  }
}

TEST_F(DisconnectShellBoundary, FailsOffTheBorder) {
  ZEOBody* shell = MakeBody(factory, MakeSquare(2).Move(-1, -1, 0), Kind::Skin);
  // The first vertex is on the border, but the second is in the middle of the square. One such
  // vertex makes the whole run fail.
  EXPECT_FALSE(Run(ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), NewTopData(), shell,
                                                               MakeLoneVertices(factory, {{0.5, -1, 0}, {0, 0, 0}}))));
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  // The first body must be a shell and not a solid, and a shell can't serve as the second one.
  EXPECT_FALSE(ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), nullptr, cube, shell));
  EXPECT_FALSE(ZEOCreatePolyDisconnectShellBoundaryTopOper(factory.Get(), nullptr, shell, shell));
}
