/*
 * A journal records which polyhedral cells of a result come from which cells of an operand, and is
 * then asked what can be reused, what became of cells and domains, and whether expectations were
 * met. Most tests let `Follow` build the operand and its journal, report images with `Copy` or
 * `AppendImagePolyCell`, and compare the answers. To get from polyhedral images to real cells,
 * `SetImageCell` must come after the report of the polyhedral cell. `DetachAllImages` drops the
 * images for another run.
 */
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"

#include <gmock/gmock.h>

#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "support/Bodies.h"
#include "support/Forced.h"
#include "support/Traces.h"

using namespace support;
using testing::HasSubstr;

namespace {

// A body with its polyhedral image.
struct Shown {
  // The adapter lives only in this constructor. It makes the polyhedral body first and then hands
  // out the map from cells to polyhedral cells.
  explicit Shown(ZEOBody* source) : body(source) {
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(body, nullptr));
    adapter->Run(polyBody.Out(), 0);
    adapter->GetMapOfQDCellToPolyCell(polyCells, -1);
  }
  // The cell must belong to `body`, because the entry of the map is dereferenced without a test.
  ZEOPolyCell& operator[](const ZEOCell* cell) const { return *static_cast<ZEOPolyCell*>(polyCells.Get(cell)); }

  ZEOBody* body;
  ZEORef<ZEOPolyBody> polyBody;
  ZEOMapOfPtrToPtr polyCells;
};

// A journal that follows all cells of the operand.
class BodyJournal : public testing::Test {
 protected:
  void Follow(ZEOBody* body) {
    // The operand comes first, as the journal is built on its polyhedral body and the loop looks
    // up its cells.
    operand = std::make_unique<Shown>(body);
    journal = std::make_unique<ZEOQDPolyOperBodyJournal>(*body, operand->polyBody.Get(), 1, 1);
    for (ZEOCell* cell : body->GetCells()) journal->AppendCellToFollow(*cell, &(*operand)[cell], 1);
  }
  // Reports that the result has an equal cell. With `orientation` 0, it is a new one.
  void Copy(ZEOCell* cell, const Shown& result, int orientation) {
    journal->AppendImagePolyCell(result[cell], (*operand)[cell], orientation, 0, 0, 0);
  }

  // Members are destroyed from the last to the first, so the journal goes before the operand, and
  // both go before the factory.
  Factory factory;
  Traces traces;
  std::unique_ptr<Shown> operand;
  std::unique_ptr<ZEOQDPolyOperBodyJournal> journal;
};

}  // namespace

TEST_F(BodyJournal, CellsAreOnlyReusedWithTheirBorder) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  Follow(cube);
  const Shown result(cube);
  ZEOCell* corner = cube->GetCells(0)[1];
  // All cells are reported as reversed copies except one vertex, which is reported as new.
  for (ZEOCell* cell : cube->GetCells()) Copy(cell, result, cell == corner ? 0 : -1);

  ZEORawCollPV polyCells, touched;
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  journal->RetrieveUntouchedCellsToReuse(polyCells, cells, orientations, 0);
  // A cube has 8 vertices, 12 edges and 6 faces. The corner takes itself, 3 edges and 3 faces
  // away, which leaves 7, 9 and 3. The volume is still listed.
  int nbOfDimension[4] = {};
  for (int i = 1; i <= cells.Size(); ++i) {
    // The three lists run in parallel, so one index gives a polyhedral cell, its source cell and
    // its orientation.
    EXPECT_EQ(polyCells[i], &result[cells[i]]);
    EXPECT_EQ(orientations[i], -1);
    ++nbOfDimension[cells[i]->GetDimension()];
  }
  EXPECT_THAT(nbOfDimension, testing::ElementsAre(7, 9, 3, 1)) << "without the corner and what it bounds";
  EXPECT_THAT(traces.Take(), HasSubstr("has been modified !!!"));

  // The edges and faces at the corner cannot be reused either, but they were reported as copies
  // and don't count as touched.
  journal->RetrieveTouchedCells(touched, 0);
  EXPECT_EQ(touched, ZEORawCollPV{&result[corner]});
}

TEST_F(BodyJournal, ImageOfSeveralCellsBelongsToEach) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  Follow(cube);
  const Shown result(cube);
  const ZEOListPtrZEOCell faces = cube->GetCells(2);
  {
    const Forced areTraced(ZEOQDPolyVars::qdpolytracesactive, 1);
    // One polyhedral face is reported as the image of three source faces. Face 1 is reported twice
    // and must still appear once in the answers.
    for (int i : {1, 2, 3, 1}) journal->AppendImagePolyCell(result[faces[1]], (*operand)[faces[i]], 0, 1, 1, 0);
  }
  EXPECT_THAT(traces.Take(), HasSubstr("Image PolyCell with at least 2 parent source cells in a same operand"));

  ZEOListPtrZEOCell sources, images;
  // Sources can be asked for only after reverse filiation is enabled, and this is done before the
  // image cells are set.
  EXPECT_EQ(journal->RetrieveSourceCellsFromImageCell(*faces[6], sources), E_FAIL) << "not asked for";
  journal->EnableReverseFiliation();
  // Faces of the cube itself serve as cells of the result here. The polyhedral face of `faces[2]`
  // was never reported as an image, so the second call fails and leaves the first entry as it is.
  EXPECT_EQ(journal->SetImageCell(*faces[6], result[faces[1]]), S_OK);
  EXPECT_EQ(journal->SetImageCell(*faces[6], result[faces[2]]), E_FAIL) << "no image";
  EXPECT_EQ(journal->RetrieveSourceCellsFromImageCell(*faces[6], sources), S_OK);
  EXPECT_EQ(sources, (ZEOListPtrZEOCell{faces[1], faces[2], faces[3]}));
  // A cell that was never set as an image gives S_FALSE, which is no failure.
  EXPECT_EQ(journal->RetrieveSourceCellsFromImageCell(*faces[5], sources), S_FALSE);
  for (int i : {1, 2, 3}) {
    journal->GetPolyOperCellJournal(*faces[i])->GetImageCells(images, 1, 0);
    EXPECT_EQ(images, ZEOListPtrZEOCell{faces[6]});
  }

  // Another run of the algorithm.
  journal->DetachAllImages();
  // The same call succeeded before the images were detached. The link from the operand's
  // polyhedral cells to its cells remains.
  EXPECT_EQ(journal->SetImageCell(*faces[6], result[faces[1]]), E_FAIL);
  EXPECT_EQ(journal->GetInitCellFromPolyCell((*operand)[faces[2]]), faces[2]);
}

TEST_F(BodyJournal, FaceMayHaveThousandsOfImages) {
  Follow(MakeBody(factory, MakeCube(2)));
  const Shown result(MakeBody(factory, MakeTiledCube(2, 20, 1)));
  ZEOCell* face = operand->body->GetCells(2)[1];
  const ZEOListPtrZEOCell tiles = result.body->GetCells(2);
  // The first round reports each tile as new with orientation 0, the second one again with
  // orientation 1. The face must still list each tile once.
  for (int round : {1, 2}) {
    for (ZEOCell* tile : tiles) journal->AppendImagePolyCell(result[tile], (*operand)[face], round - 1, 0, 0, 0);
  }
  for (ZEOCell* tile : tiles) EXPECT_EQ(journal->SetImageCell(*tile, result[tile]), S_OK);
  ZEOListPtrZEOCell images;
  journal->GetPolyOperCellJournal(*face)->GetImageCells(images, 1, 1);
  EXPECT_EQ(images, tiles);

  // Half of them are cut off afterwards.
  const ZEORef<ZEOCellHashTable> kept(new ZEOCellHashTable);
  // The tiles with odd numbers are kept. For an odd total the division below rounds down, which is
  // the number of tiles dropped.
  for (int i = 1; i <= tiles.Size(); i += 2) kept->Insert(tiles[i]);
  EXPECT_EQ(journal->UpdateImageBody(result.body, kept.Get()), tiles.Size() / 2);
}

TEST_F(BodyJournal, DomainsByWhatBecameOfThem) {
  ZEOBody* lumps = MakeBody(factory, MakeCube(1).Append(MakeCube(1).Move(3, 0, 0)).Append(MakeCube(1).Move(6, 0, 0)));
  Follow(lumps);
  ZEODomain *first = lumps->GetDomain(1), *second = lumps->GetDomain(2), *third = lumps->GetDomain(3);
  ZEOBody* other = MakeBody(factory, MakeCube(1).Move(9, 0, 0));
  ZEOBody* result = factory->CreateBody();
  // The result takes over two of the three lumps and one foreign lump. The third lump is left out
  // and has to be told as vanished.
  result->AddDomain(*first);
  result->AddDomain(*other->GetDomain(1));
  result->AddDomain(*second);
  journal->SetImageBody(result);
  journal->AppendImageCellForIntactDomains({first});
  // One face of the second lump gets another face of this lump as its image. The lump thus
  // contributes to the result without being intact.
  journal->GetPolyOperCellJournal(*second->GetCells(2)[1])->AttachImageCell(*second->GetCells(2)[3], 0);

  ZEOListPtrZEODomain vanished, intact, clones, full, partial, none;
  journal->RetrieveUntouchedDomains(vanished, &intact, &clones);
  EXPECT_EQ(vanished, ZEOListPtrZEODomain{third});
  EXPECT_EQ(intact, ZEOListPtrZEODomain{first});
  EXPECT_EQ(clones, ZEOListPtrZEODomain{first});
  // Sorts the domains of the result by their origin: the first comes wholly from the operand, the
  // second in part, and the foreign one not at all.
  journal->IdentifyResultDomainsByContributionLevel(full, partial, none);
  EXPECT_EQ(full, ZEOListPtrZEODomain{first});
  EXPECT_EQ(partial, ZEOListPtrZEODomain{second});
  EXPECT_EQ(none, ZEOListPtrZEODomain{other->GetDomain(1)});
}

TEST_F(BodyJournal, ExpectationsOfTheCaller) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  Follow(cube);
  const Shown result(cube);
  const ZEOListPtrZEOCell faces = cube->GetCells(2);
  // `Follow` states no expectations, and both lists may be null when just the answer is wanted.
  EXPECT_FALSE(journal->HasKeepRemoveCellsSpecification(nullptr, nullptr));
  // These cells are followed already. Following them again adds the expectation.
  journal->AppendCellToFollow(*faces[1], &(*operand)[faces[1]], 1, ZEOQDPolyExpectKeep);
  journal->AppendCellToFollow(*faces[2], &(*operand)[faces[2]], 1, ZEOQDPolyExpectRemove);
  ZEOListPtrZEOCell keep, remove;
  EXPECT_TRUE(journal->HasKeepRemoveCellsSpecification(&keep, &remove));
  EXPECT_EQ(keep, ZEOListPtrZEOCell{faces[1]});
  EXPECT_EQ(remove, ZEOListPtrZEOCell{faces[2]});

  // The second face has no image either, but this is what is expected of it. From here on each
  // report changes one condition.
  EXPECT_FALSE(journal->CheckCellsExpectations()) << "the first face has no image";
  Copy(faces[1], result, 0);
  EXPECT_FALSE(journal->CheckCellsExpectations()) << "its image is no copy";
  // The earlier report as new stays in the journal, and the copy is enough to fulfil the
  // expectation.
  Copy(faces[1], result, 1);
  EXPECT_TRUE(journal->CheckCellsExpectations());
  Copy(faces[2], result, 0);
  EXPECT_FALSE(journal->CheckCellsExpectations()) << "the second face is still there";
}

TEST_F(BodyJournal, UnfollowedCopiesAreRemembered) {
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  operand = std::make_unique<Shown>(cube);
  // The journal is made without `Follow`, so it knows the operand but follows none of its cells.
  journal = std::make_unique<ZEOQDPolyOperBodyJournal>(*cube, operand->polyBody.Get(), 1, 1);
  const Shown result(cube);
  const ZEOListPtrZEOCell faces = cube->GetCells(2);
  // Only the first face is reported as a copy. The second one is new and must not be remembered,
  // so both counts are 1.
  Copy(faces[1], result, 1);
  Copy(faces[2], result, 0);
  EXPECT_EQ(journal->GetListOfClonedPolyCellsWithNoCell().Size(), 1);
  EXPECT_TRUE(journal->GetListOfClonedPolyCellsWithNoCell().Contains(&(*operand)[faces[1]]));
  EXPECT_EQ(journal->GetMapOfTransientOutputPolyCellsToCells().Size(), 1);
  journal->DetachAllImages();
  EXPECT_EQ(journal->GetMapOfTransientOutputPolyCellsToCells().Size(), 0) << "cells of a result that is gone";
}
