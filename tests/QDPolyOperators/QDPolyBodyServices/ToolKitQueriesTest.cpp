/*
 * Checks what the basic tool kit reports about existing bodies: orientations, free borders,
 * infinite planes, the ends of wires, and journals of deleted cells. Many of the bodies hold
 * several domains or share cells between them, because the answers depend on how often a cell is
 * used. The journal tests go through `GetDeleted`, which runs a writer on a new journal and
 * returns what the journal lists.
 */
#include "ToolKitTest.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "support/InnerCells.h"

namespace {

using testing::UnorderedElementsAreArray;

class Queries : public ToolKitTest<ZEOQDPolyBasicToolKit> {
 protected:
  // Returns the objects that the only item of a new journal reports as deleted.
  template <class Write>
  ZEOListPtrZEOGeometry GetDeleted(Write write) {
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(nullptr));
    write(*journal);
    ZEOListPtrZEOGeometry deleted;
    const ZEOKVXJournal* item = journal->Next(nullptr);
    // A writer must leave exactly one item, even if it has nothing to report.
    EXPECT_TRUE(item && item->GetType() == ZEOKVXJournal::Deletion && !journal->Next(item));
    if (item) item->GetFirstObjs(deleted);
    return deleted;
  }
};

TEST_F(Queries, OrientationsInBody) {
  // Two shells over one common face, and a wire.
  const ZEOListPtrZEOCell faces = support::MakeBody(factory, support::MakeCube(2))->GetCells(2);
  const ZEORawCollint inward{-1, -1};
  ZEOBody& body = *kit.CreateBodyFromListOfCells({faces[1], faces[3]}, &inward);
  // `faces[3]` is now in two shells, each with orientation -1.
  body.AddDomain(*kit.CreateBodyFromListOfCells({faces[3], faces[5]}, &inward)->GetDomain(1));
  body.AddDomain(*support::MakeWire(factory, {{9, 0, 0}, {9, 1, 0}})->GetDomain(1));
  ZEOMapOfPtrToInt orientations;
  kit.BuildMapOfHighCellsToOriInBody(body, orientations);
  // The four entries are faces 1, 3 and 5 and the edge of the wire. The face in two shells has one
  // entry, and its value is 0 since it has no single orientation in the body.
  EXPECT_EQ(orientations.Size(), 4);
  EXPECT_EQ(orientations.Get(faces[1]), -1);
  EXPECT_EQ(orientations.Get(faces[3]), 0);
  EXPECT_EQ(orientations.Get(body.GetDomain(3)->GetCells(1)[1]), 1);

  EXPECT_EQ(kit.RetrieveFaceSideInBody(*faces[1], body), -1);
  EXPECT_EQ(kit.RetrieveFaceSideInBody(*faces[2], body), 2);  // not in the body
}

TEST_F(Queries, FreeBorder) {
  const ZEOBody& tiles = *support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin);
  int nbEdges = 0, nbVertices = 0;
  for (const ZEOCell* edge : tiles.GetCells(1))
    nbEdges += kit.IsEdgeBoundingSupport(tiles, static_cast<const ZEOEdge&>(*edge));
  for (const ZEOCell* vertex : tiles.GetCells(0))
    nbVertices += kit.IsVertexBoundingSupport(tiles, static_cast<const ZEOVertex&>(*vertex));
  EXPECT_EQ(nbEdges, 4);
  EXPECT_EQ(nbVertices, 4);  // all except the one in the middle

  const support::FilledFace filled(factory);
  EXPECT_FALSE(kit.IsEdgeBoundingSupport(*filled.body, *filled.slit));
  EXPECT_FALSE(kit.IsVertexBoundingSupport(*filled.body, *filled.slit->GetStartVertex()));
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}});
  // An edge of a wire has no face that it could bound.
  EXPECT_FALSE(kit.IsEdgeBoundingSupport(wire, static_cast<ZEOEdge&>(*wire.GetCells(1)[1])));
}

TEST_F(Queries, InfinitePlane) {
  ZEOBody* infinite = nullptr;
  kit.BuildPlanarBody(*factory->CreatePlane(ZEOMathPlane({1, 2, 3}, {0, 1, 0})), infinite);
  ZEOMathPlane plane;
  // The 7 shows that the call writes the orientation. A call without a body must reset it to 0.
  int orientation = 7;
  EXPECT_TRUE(kit.IsInfinitePlanarSurface(infinite, &plane, &orientation));
  EXPECT_EQ(plane.GetOrigin(), ZEOMathPoint(1, 2, 3));
  EXPECT_EQ(std::abs(orientation), 1);
  EXPECT_FALSE(kit.IsInfinitePlanarSurface(nullptr, &plane, &orientation));
  EXPECT_EQ(orientation, 0);
}

TEST_F(Queries, EndsOfWires) {
  const ZEOListPtrZEOCell edges = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}})->GetCells(1);
  ZEOBody& body = *kit.CreateBodyFromListOfCells(edges);
  ZEOVertex* closing = ZEOKVXCast<ZEOWire>(body.GetDomain(1))->GetVertex(0);
  ZEOMapOfPtrToInt valences;
  unsigned char hasFreeEnd = 0;
  ASSERT_EQ(kit.GetWireExtremitiesValence(body, valences, &hasFreeEnd), S_OK);
  // The closed wire starts and ends at this vertex, so it counts twice. A free end is a vertex
  // that is counted once.
  EXPECT_EQ(valences.Get(closing), 2);
  EXPECT_FALSE(hasFreeEnd);

  // Two open wires that meet, beside the closed one.
  ZEOEdge* first = MakeEdge({{5, 0, 0}, {6, 0, 0}});
  ZEOVertex* end = At({7, 0, 0});
  ZEOEdge* second = MakeEdge({{6, 0, 0}, {7, 0, 0}}, first->GetEndVertex(), end);
  // Each edge becomes a wire of its own, so the vertex between them is an end of both and gets the
  // count 2.
  for (ZEOEdge* edge : {first, second}) body.AddDomain(*kit.CreateBodyFromListOfCells({edge})->GetDomain(1));
  ASSERT_EQ(kit.GetWireExtremitiesValence(body, valences, &hasFreeEnd), S_OK);
  // The map isn't cleared by the call. The closed wire is counted again, and 2 becomes 4.
  EXPECT_EQ(valences.Get(closing), 4);  // counts are added to the earlier ones
  EXPECT_EQ(valences.Get(first->GetEndVertex()), 2);
  EXPECT_EQ(valences.Get(end), 1);
  EXPECT_TRUE(hasFreeEnd);

  EXPECT_EQ(kit.GetWireExtremitiesValence(*support::MakeBody(factory, support::MakeCube(1)), valences), E_FAIL);
}

TEST_F(Queries, DeletedWorkingBodies) {
  const ZEOBody& square = *support::MakeBody(factory, support::MakeSquare(2, 2, 1), support::Kind::Skin);
  const ZEOBody& cube = *support::MakeBody(factory, support::MakeCube(1));
  const ZEOBody& wire = *support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  const int nbObjects = factory->GetNbObjects();
  const struct {
    const ZEOBody& body;
    // With dimension -1, the highest cells are reported together with their free border: 4 faces
    // and 4 edges for the square, and 2 edges and 2 ends for the wire. The cube has no free
    // border, so its 6 faces are left.
    int dimension, nbDeleted;
  } cases[] = {{square, -1, 4 + 4}, {square, 0, 5}, {cube, -1, 6}, {wire, -1, 2 + 2}};
  for (const auto& [body, dimension, nbDeleted] : cases) {
    const ZEOListPtrZEOGeometry deleted = GetDeleted([&](ZEOKVXJournalList& journal) {
      EXPECT_EQ(kit.DeleteReportingBodyCellsFromJournal(body, journal, dimension), S_OK);
    });
    EXPECT_EQ(deleted.Size(), nbDeleted) << dimension;
  }
  // The cells are reported as deleted, but they stay in the factory.
  EXPECT_EQ(factory->GetNbObjects(), nbObjects);

  const ZEOListPtrZEOCell edges = wire.GetCells(1), vertices = wire.GetCells(0);
  const auto deleteWire = [&](int keepVertices, int keepEdges) {
    return GetDeleted([&](ZEOKVXJournalList& journal) {
      kit.DeleteReportingWireCellsFromJournal(wire, journal, keepVertices, keepEdges);
    });
  };
  EXPECT_EQ(deleteWire(1, 0), ZEOListPtrZEOGeometry(edges));
  // Just the two ends of the wire are reported. The vertex between its edges is not, even though
  // vertices aren't kept.
  EXPECT_THAT(deleteWire(0, 1), UnorderedElementsAreArray({vertices[1], vertices[3]}));
  EXPECT_EQ(deleteWire(1, 1).Size(), 0);
}

}  // namespace
