/*
 * Divides the cells of bodies into packs, with connectors, cells of one dimension less, as the
 * borders between them. Bodies or domains are appended with their connectors, then ComputePacks
 * must run before packs are queried. Packs are numbered from 1, and 0 means that a cell is in no
 * pack. The same checks run on faces, edges and volumes, each time with a cut between the first
 * and the second half of the cells.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellsPackManager.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"
#include "support/Row.h"

namespace {

// Returns the cells between the first half and the second half of the cells of the given dimension.
ZEOListPtrZEOCell GetCut(const ZEOBody& body, int dimension) {
  const ZEOListPtrZEOCell cells = body.GetCells(dimension);
  ZEOListPtrZEOCell cut;
  for (ZEOCell* between : body.GetCells(dimension - 1)) {
    ZEOListPtrZEOCell around;
    between->GetBoundedCells(body, around, dimension);
    // Cells with a single neighbour lie on the border and separate nothing. Ranks start at 1 and
    // the half is rounded down: six faces are cut into 1 to 3 and 4 to 6, three volumes into 1 and
    // 2 to 3.
    if (around.Size() == 2 &&
        (cells.Locate(around[1]) <= cells.Size() / 2) != (cells.Locate(around[2]) <= cells.Size() / 2)) {
      cut.Append(between);
    }
  }
  return cut;
}

TEST(ZEOQDPolyCellsPackManager, ConnectorsDivide) {
  support::Factory factory;
  ZEOBody* wires = factory->CreateBody();  // the second one ends where the first one starts
  ZEOBody* chain = support::MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}});
  // Both wires reuse edges of the chain, first 3 and 4, then 1 and 2. They share the vertex at x =
  // 2, which becomes the cut.
  for (const int first : {3, 1}) {
    ZEOWire* wire = factory->CreateWire();
    for (const int rank : {first, first + 1}) wire->AddCell(*chain->GetDomain(1)->GetCell(rank), 1);
    wires->AddDomain(*wire);
  }
  const struct {
    const char* name;
    ZEOBody* body;
    std::vector<int> divided;  // cells of each pack
  } cases[] = {
      {"sheet", support::MakeBody(factory, support::MakeSquare(4, 4, 1), support::Kind::Skin), {8, 8}},
      {"closed shell", support::MakeBody(factory, support::MakeCube(1), support::Kind::Skin), {3, 3}},
      {"wire", chain, {2, 2}},
      {"two wires", wires, {2, 2}},
      {"volumes", support::Row(factory).body, {1, 2}},
  };
  for (const auto& [name, body, divided] : cases) {
    SCOPED_TRACE(name);
    const int dimension = body->GetDimension();
    const ZEOListPtrZEOCell cells = body->GetCells(dimension), cut = GetCut(*body, dimension);
    ZEOQDPolyCellsPackManager packs(nullptr);
    packs.AppendBody(*body, cut);
    ASSERT_EQ(packs.ComputePacks(), S_OK);
    ZEOListPtrZEOCell packed;
    ZEORawCollint orientations, sizes, sides;
    packs.GetCellsInPacks(packed, orientations, &sizes);
    // Which half becomes pack 1 is left open, so the sizes are compared in any order.
    EXPECT_THAT(sizes, testing::UnorderedElementsAreArray(divided));
    EXPECT_EQ(packed.Size(), cells.Size());
    ZEOMapOfPtrToInt packOfCell;
    packs.GetMapOfCellsToPacksID(packOfCell);
    for (ZEOCell* cell : cells) EXPECT_EQ(packOfCell.Get(cell), packs.RetrieveSinglePackIDFromCell(*cell));
    for (const int pack : {1, 2}) {
      ZEOBody* part = packs.ComputeBodyFromPackSelection({pack});
      ASSERT_TRUE(part);
      // The sizes are in the order of the pack numbers, so sizes[pack] belongs to the body made
      // from that pack.
      EXPECT_EQ(part->GetCells(dimension).Size(), sizes[pack]);
      for (const ZEOCell* cell : part->GetCells(dimension)) EXPECT_EQ(packs.RetrieveSinglePackIDFromCell(*cell), pack);
    }
    // A connector belongs to neither of the packs it divides.
    EXPECT_EQ(packs.RetrieveSinglePackIDFromCell(*cut[1]), 0);
    if (dimension < 3) {
      ZEORawCollint around;
      EXPECT_EQ(packs.GetPacksIDFromConnectorCell(*cut[1], around, &sides), S_OK);
      EXPECT_THAT(around, testing::UnorderedElementsAre(1, 2));
      // The two packs see the connector from opposite sides, one with 1, the other with -1.
      EXPECT_THAT(sides, testing::UnorderedElementsAre(1, -1));
    }
    // Pack 1 exists, but 0 is no pack, and one wrong number is enough to get no body.
    EXPECT_FALSE(packs.ComputeBodyFromPackSelection({1, 0}));

    // A connector that isn't in the body divides nothing. Without connectors, each domain is a pack.
    packs.Reset();
    packs.AppendBody(*body, {factory->CreateVertex()});
    packs.ComputePacks();
    // Two wires that meet at a vertex also count as one pack here.
    EXPECT_EQ(packs.GetNbPacks(), 1);
    packs.AppendDomain(*body->GetDomain(1), {});
    packs.ComputePacks();
    // There was no Reset, so the domain is added to what was there and becomes pack 2, although
    // its cells are in pack 1 already.
    EXPECT_EQ(packs.GetNbPacks(), 2);
    const ZEOBody* whole = packs.ComputeBodyFromPackSelection({2});
    EXPECT_EQ(whole->GetDomain(1), body->GetDomain(1));
  }
}

}  // namespace
