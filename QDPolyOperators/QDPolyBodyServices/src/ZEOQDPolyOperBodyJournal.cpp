/*
 * Follows the cells of one operand through an algorithm on polyhedral bodies and records which
 * result cells came from them. Cells are registered first; their numbers are stored on them as
 * attributes and in a map from their poly cells. Image poly cells are then filed under the numbers
 * of their sources, and the cells of the result are attached through the same numbers. Detaching
 * the images keeps the registered cells, so the operand can enter another run.
 */
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"

#include "ZEOQDGeometricInterfaces/ZEOGiveUniqueAttributeKey.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

ZEOQDPolyOperBodyJournal::ZEOQDPolyOperBodyJournal(ZEOBody& body, ZEOPolyBody* polyBody,
                                                   unsigned char deletionReporting, unsigned char modificationMode)
    : _Body(ZEORef<ZEOBody>::Share(&body)),
      _PolyBody(ZEORef<ZEOPolyBody>::Share(polyBody)),
      _DeletionReporting(deletionReporting),
      _ModificationMode(modificationMode),
      _OwnKey(ZEOGiveUniqueAttributeKey()) {}

// The numbers sit on the cells of the body, not in the journal, so they would stay behind if they
// weren't taken off here.
ZEOQDPolyOperBodyJournal::~ZEOQDPolyOperBodyJournal() { CleanAllCellJournalAttributes(); }

void ZEOQDPolyOperBodyJournal::CleanAllCellJournalAttributes() {
  for (ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    journal.GetInitialCell().RemoveAttribute(_OwnKey);
    journal.GetInitialCell().RemoveAttribute(_GlobalKey);
  }
  _CellJournals.clear();
  _IdOfSource.RemoveAll();
  _IdsOfImage.RemoveAll();
  _IdLists.clear();
  _ToKeep.clear();
  _ToRemove.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// Preparation of the operand

void ZEOQDPolyOperBodyJournal::AppendCellToFollow(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation,
                                                  ZEOQDPolyCellJournalExpectation expectation) {
  int id = 0;
  if (cell.GetAttribute(_OwnKey, &id, sizeof(id)) != S_OK) {
    _CellJournals.emplace_back(cell, polyCell, orientation);
    // Read after the new journal was added, so the first cell gets 1. The number 0 is left for
    // "unknown" in the maps.
    id = GetNbCellJournals();
    cell.SetAttribute(_OwnKey, &id, sizeof(id));
  } else {
    // A cell that is followed again keeps its number and orientation but gets a new poly cell.
    // Without this removal the former poly cell would still lead to it.
    _IdOfSource.Remove(GetCellJournal(id).GetInitialPolyCell());
    GetCellJournal(id).SetInputPolyCell(polyCell);
  }
  _IdOfSource.Set(polyCell, id);
  // Stores the address of an element, so _CellJournals must not move its elements when it grows.
  if (expectation == ZEOQDPolyExpectKeep) _ToKeep.push_back(&GetCellJournal(id));
  if (expectation == ZEOQDPolyExpectRemove) _ToRemove.push_back(&GetCellJournal(id));
}

void ZEOQDPolyOperBodyJournal::AppendFurtherPolyCell(const ZEOCell& cell, const ZEOPolyCell& polyCell) {
  int id = 0;
  if (cell.GetAttribute(_OwnKey, &id, sizeof(id)) == S_OK) _IdOfSource.Set(&polyCell, id);
}

// ---------------------------------------------------------------------------------------------------------------------
// The algorithm

void ZEOQDPolyOperBodyJournal::AppendImagePolyCell(ZEOPolyCell& image, ZEOPolyCell& source, int orientation,
                                                   unsigned char severalSources, unsigned char severalDistinctSources,
                                                   unsigned char dimensionDiffers) {
  const int id = _IdOfSource.Get(&source);
  if (!id) {
    // The source has no number. A report without orientation adds nothing then. Otherwise the
    // image is noted apart, in the transient map with a null cell until
    // UpdateTransientMapWithZEOCell() enters one.
    if (!orientation) return;
    if (_Part) {
      _EndsOfExcerpts.Insert(&image);
      return;
    }
    _ClonedPolyCellsWithNoCell.Insert(&source);
    _TransientCells.Insert(&image, nullptr);
    return;
  }

  ZEOQDPolyOperCellJournal& journal = GetCellJournal(id);
  // Asked before the image is appended below; afterwards the answer would be true for new images,
  // too.
  const bool isKnown = journal.HasImage(image);
  AddSourceOfImage(image, id, isKnown);
  if (!isKnown) {
    journal.AppendImagePolyCell(image, orientation, severalSources, severalDistinctSources, dimensionDiffers);
    return;
  }
  // Copies are reported twice: once with their orientation, once with their sources.
  if (orientation) journal.UpdateCloneImageOrientation(image, orientation);
  if (severalSources || severalDistinctSources || dimensionDiffers) {
    journal.UpdateImageSourceInformation(image, severalSources, severalDistinctSources, dimensionDiffers);
  }
}

void ZEOQDPolyOperBodyJournal::AddSourceOfImage(const ZEOPolyCell& image, int id, bool isKnown) {
  // A positive entry is the number of the single source, a negative one refers to a list in
  // _IdLists. Example: source 4 is stored as 4. When source 7 follows, the first list {4} is made,
  // the entry becomes -1, and 7 is appended to _IdLists[0], giving {4, 7}.
  int recorded = id;
  if (!_IdsOfImage.Locate(&image, recorded)) _IdsOfImage.Insert(&image, id);
  if (recorded == id) return;

  const ZEOCell& cell = GetCellJournal(id).GetInitialCell();
  QDPOLYTRA(
      " WARNING in ZEOQDPolyOperBodyJournal::AppendImagePolyCell : current source ZEOCell = %s#%u => Image PolyCell "
      "with at least 2 parent source cells in a same operand, CellJournalID = { %d, %d }\n",
      cell.GetTypeName(), cell.GetTag(), recorded, id);
  // The number was recorded when the journal got this image; going on would enter it twice.
  if (isKnown) return;
  if (recorded > 0) {
    _IdLists.push_back({recorded});
    recorded = -static_cast<int>(_IdLists.size());
    _IdsOfImage.Set(&image, recorded);
  }
  _IdLists[-recorded - 1].Append(id);
}

void ZEOQDPolyOperBodyJournal::LeaveOut(const ZEOPolyFace& source) {
  if (const ZEOCell* face = GetInitCellFromPolyCell(source)) _Part->LeaveOut(*face);
}

void ZEOQDPolyOperBodyJournal::AppendImageCellForIntactDomains(const ZEOListPtrZEODomain& domains) {
  if (_CellJournals.empty()) return;
  for (const ZEODomain* domain : domains) {
    for (ZEOCell* cell : domain->GetCells()) AppendImageCell(*cell, *cell);
  }
}

void ZEOQDPolyOperBodyJournal::AppendImageCell(const ZEOCell& source, ZEOCell& image) {
  const int highestDimension = _PolyBody && _PolyBody->GetNbVolumes() > 0 ? 3 : 2;
  ZEOQDPolyOperCellJournal* journal = GetPolyOperCellJournal(source);
  if (journal && image.GetDimension() <= highestDimension) journal->AttachImageCell(image, _GlobalKey);
}

void ZEOQDPolyOperBodyJournal::DetachAllImages() {
  for (ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    journal.ResetImages();
    journal.GetInitialCell().RemoveAttribute(_GlobalKey);
  }
  // Both are emptied together, because negative entries of the map are positions in the lists.
  _IdsOfImage.RemoveAll();
  _IdLists.clear();
  // The cells of the next result may get the addresses of those that are removed now.
  _ClonedPolyCellsWithNoCell.RemoveAll();
  _EndsOfExcerpts.RemoveAll();
  _TransientCells.RemoveAll();
  _PolyCellOfImage.RemoveAll();
  _ImagePolyBody.Reset();
  _ImageBody.Reset();
}

void ZEOQDPolyOperBodyJournal::UpdateTransientMapWithZEOCell(ZEOMapOfPtrToPtr& map, const ZEOPolyCell& polyCell,
                                                             ZEOCell* cell) {
  if (map.Contains(&polyCell)) map.Set(&polyCell, cell);
}

// ---------------------------------------------------------------------------------------------------------------------
// The import

int ZEOQDPolyOperBodyJournal::UpdateImageBody(ZEOBody* body, const ZEOCellHashTable* cells) {
  SetImageBody(body);
  _LostFaces.reset();  // the new result may have lost more
  int nbRemoved = 0;
  for (ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    nbRemoved += journal.RemoveUnexpectedImageCells(_GlobalKey, cells);
  }
  return nbRemoved;
}

HRESULT ZEOQDPolyOperBodyJournal::SetImageCell(ZEOCell& cell, ZEOPolyCell& image) {
  ZEORawCollint ids;
  RetrieveAllCellsJournalIDFromImagePolyCell(image, ids);
  // An image with several sources is attached to the journal of each. A failure ends the loop, but
  // journals updated before it keep the cell.
  for (const int id : ids) {
    if (UpdateCellJournalImage(GetCellJournal(id), cell, image, _GlobalKey) < 0) return E_FAIL;
  }
  return ids.Size() ? S_OK : E_FAIL;
}

HRESULT ZEOQDPolyOperBodyJournal::UpdateCellJournalImage(ZEOQDPolyOperCellJournal& journal, ZEOCell& cell,
                                                         ZEOPolyCell& image, unsigned int key) {
  if (journal.UpdateImageCell(cell, image, key) < 0) return E_FAIL;
  if (_HasReverseFiliation) _PolyCellOfImage.Set(&cell, &image);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Iteration

void ZEOQDPolyOperCellJournalIterator::Begin() {
  // Next() makes two passes: first the journals with an initial poly cell, then those without. If
  // the second of three has none, the order is 1, 3, 2. Without journals, both passes end at once.
  _Id = 0;
  _WithPolyCell = true;
  Next();
}

void ZEOQDPolyOperCellJournalIterator::Next() {
  do {
    ++_Id;
    if (IsEnd() && _WithPolyCell) {
      _Id = 1;
      _WithPolyCell = false;
    }
  } while (!IsEnd() && (GetCellJournal().GetInitialPolyCell() != nullptr) != _WithPolyCell);
}
