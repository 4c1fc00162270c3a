/*
 * Keeps two maps in step, one from polyhedral cells to cells and one back. FromMap builds both
 * from a flat map, RemapCells replaces cells in both, and RemoveAll comes last. Each value is a
 * pointer to a list, because several polyhedral cells can share one cell.
 */
#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"

#include <gmock/gmock.h>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

TEST(ZEOQDPolyCounterparts, MapsLeadBothWaysAndToNewCells) {
  const support::Factory factory;
  const ZEORef<ZEOPolyBody> polyBody = support::MakePolyBody(support::MakeCube(1));
  ZEOPolyFace *p = polyBody->GetFace(1), *q = polyBody->GetFace(2), *r = polyBody->GetFace(3);
  ZEOCell *a = factory->CreateFace(), *b = factory->CreateFace(), *c = factory->CreateFace();
  ZEOMapOfPtrToPtr cells, ofPolyCell, ofCell;
  cells.Insert(p, a);
  cells.Insert(q, a);
  cells.Insert(r, b);
  cells.Insert(polyBody->GetFace(4), factory->CreateBody());
  ZEOQDPolyCounterparts::FromMap(cells, ofPolyCell, ofCell);

  // Both helpers return a copy of the list, and they need a key that is in the map, as the pointer
  // isn't checked.
  const auto cellsOf = [&](ZEOPolyFace* face) { return *static_cast<ZEOListPtrZEOCell*>(ofPolyCell.Get(face)); };
  const auto polyCellsOf = [&](ZEOCell* cell) { return *static_cast<ZEOListPtrZEOPolyCell*>(ofCell.Get(cell)); };
  EXPECT_EQ(ofPolyCell.Size(), 3) << "a body is no cell";
  EXPECT_EQ(cellsOf(q), ZEOListPtrZEOCell{a});
  EXPECT_EQ(polyCellsOf(a), (ZEOListPtrZEOPolyCell{p, q}));

  // a becomes b, b becomes c.
  ZEOMapOfPtrToPtr newCells;
  newCells.Insert(a, b);
  newCells.Insert(b, c);
  // All replacements happen in one step. Done one after the other, p and q would move from a to b
  // and then on to c.
  ZEOQDPolyCounterparts::RemapCells(newCells, ofPolyCell, ofCell);
  EXPECT_EQ(cellsOf(q), ZEOListPtrZEOCell{b});
  EXPECT_EQ(polyCellsOf(b), (ZEOListPtrZEOPolyCell{p, q}));
  EXPECT_EQ(polyCellsOf(c), ZEOListPtrZEOPolyCell{r});

  // b becomes c, c is not known.
  newCells.Remove(a);
  ZEOQDPolyCounterparts::RemapCells(newCells, ofPolyCell, ofCell);
  EXPECT_EQ(cellsOf(r), ZEOListPtrZEOCell());
  // p and q follow b to c, where r already is, so the two lists merge into one.
  EXPECT_EQ(ofCell.Size(), 1);
  EXPECT_EQ(polyCellsOf(c), (ZEOListPtrZEOPolyCell{p, q, r}));
  ZEOQDPolyCounterparts::RemoveAll(ofPolyCell, ofCell);
}
