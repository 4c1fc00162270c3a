// The queries of operators about the record of an operand.

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

// Returns the vertices, edges or faces of the domain; for a lump the faces of its shells.
ZEOListPtrZEOCell GetCellsOfDomain(const ZEODomain& domain) {
  ZEOListPtrZEOCell cells;
  domain.GetCells(cells, domain.GetDimension() < 3 ? domain.GetDimension() : 2);
  return cells;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Sources and images

ZEOQDPolyOperCellJournal* ZEOQDPolyOperBodyJournal::GetPolyOperCellJournal(const ZEOCell& cell) const {
  int id = 0;
  // Reads the number that AppendCellToFollow() left under the key of this journal. Cells that
  // aren't followed give null, which callers use as the test for it.
  return cell.GetAttribute(_OwnKey, &id, sizeof(id)) == S_OK ? &GetCellJournal(id) : nullptr;
}

ZEOCell* ZEOQDPolyOperBodyJournal::GetInitCellFromPolyCell(const ZEOPolyCell& source) const {
  const int id = _IdOfSource.Get(&source);
  return id ? &GetCellJournal(id).GetInitialCell() : nullptr;
}

void ZEOQDPolyOperBodyJournal::RetrieveAllCellsJournalIDFromImagePolyCell(const ZEOPolyCell& image,
                                                                          ZEORawCollint& ids) const {
  // Reverses the encoding of AddSourceOfImage(): 0 means no source, 4 means source 4 alone, and -1
  // means the whole first list, _IdLists[0].
  const int id = _IdsOfImage.Get(&image);
  ids.RemoveAll();
  if (id > 0) ids.Append(id);
  if (id < 0) ids = _IdLists[-id - 1];
}

void ZEOQDPolyOperBodyJournal::RetrieveSourceAndImageCellsFromOutputPolyCells(const ZEORawCollPV& images,
                                                                              ZEOListPtrZEOCell& sources,
                                                                              ZEOListPtrZEOCell& cells) const {
  sources.RemoveAll();
  cells.RemoveAll();
  for (void* entry : images) {
    const ZEOPolyCell& image = *static_cast<ZEOPolyCell*>(entry);
    ZEORawCollint ids;
    RetrieveAllCellsJournalIDFromImagePolyCell(image, ids);
    ZEOCell* previous = nullptr;
    for (const int id : ids) {
      // The two output lists don't run in parallel. There is one source per number but no repeated
      // cell: an image with two sources that share one result cell adds two sources and one cell.
      sources.Append(&GetCellJournal(id).GetInitialCell());
      ZEOCell* cell = GetCellJournal(id).RetrieveImageCellFromPolyCell(image);
      // Compares with the last cell of the same image only, so a cell that comes back after a
      // different one is listed again.
      if (cell && cell != previous) cells.Append(previous = cell);
    }
  }
}

HRESULT ZEOQDPolyOperBodyJournal::RetrieveSourceCellsFromImageCell(const ZEOCell& cell,
                                                                   ZEOListPtrZEOCell& sources) const {
  sources.RemoveAll();
  if (!_HasReverseFiliation) {
    ZEOKVXOutput::GetOut() << " ZEOQDPolyOperBodyJournal::RetrieveSourceCellsFromImageCell FAILED : Please call "
                              "EnableReverseFiliation() as an option prior to call SetImageCell()\n";
    return E_FAIL;
  }
  ZEOPolyCell* image = nullptr;
  // A cell without an entry is no error: it wasn't set as the image of a followed cell while the
  // option was on.
  if (!_PolyCellOfImage.Locate(&cell, image)) return S_FALSE;
  ZEOListPtrZEOCell cells;
  RetrieveSourceAndImageCellsFromOutputPolyCells({image}, sources, cells);
  // Goes back from the poly cell to check that it leads to this cell and no other. List positions
  // start at 1. On failure the sources found so far remain in the list.
  return cells.Size() == 1 && cells[1] == &cell ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Reuse of cells in the result

void ZEOQDPolyOperBodyJournal::RetrieveUntouchedCellsToReuse(ZEORawCollPV& polyCells, ZEOListPtrZEOCell& cells,
                                                             ZEORawCollint& orientations,
                                                             unsigned char excludeSeveralDistinctSources) const {
  const auto append = [&](const ZEOQDPolyOperCellJournal& journal) {
    // Has no value until GetClonedPolyCell() fills it. The callers below pass just journals for
    // which IsModified() was false, so there is a copy.
    int ofCopies;
    journal.GetClonedPolyCell(ofCopies, excludeSeveralDistinctSources);
    const int ofSource = journal.GetInitialRelativeOrientation();
    ZEORawCollPV copies;
    journal.GetImagePolyCells(copies, 0, 0);
    for (void* copy : copies) {
      polyCells.Append(copy);
      cells.Append(&journal.GetInitialCell());
      // Combines the orientation of the source's poly cell relative to the cell with that of the
      // copy: -1 and -1 give 1. If the first is 0, nothing can be derived, and the result is
      // unknown.
      orientations.Append(ofSource ? ofSource * ofCopies : ZEOOrientationUnknown);
    }
  };

  // A cell can only be reused together with all cells that bound it.
  std::vector<const ZEOQDPolyOperCellJournal*> faces;
  ZEOSetOfPtr reusedEdges;
  for (const ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    const ZEOCell& cell = journal.GetInitialCell();
    if (IsModified(cell, excludeSeveralDistinctSources)) continue;
    if (cell.GetDimension() == 2) {
      // Faces wait until the loop is over, as an edge that bounds them may come later in the
      // journals and its reuse must be decided first.
      faces.push_back(&journal);
      continue;
    }
    if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
      // An unmodified edge is given up if one of its vertices changed. It then isn't in
      // reusedEdges, so the faces that it bounds are given up as well.
      if (!HasReusableVertices(*edge, excludeSeveralDistinctSources)) continue;
      reusedEdges.Insert(edge);
    }
    append(journal);
  }
  for (const ZEOQDPolyOperCellJournal* face : faces) {
    if (HasReusedBorder(face->GetInitialCell(), reusedEdges)) append(*face);
  }
}

// Returns whether a followed cell wasn't copied, or was merged with others.
bool ZEOQDPolyOperBodyJournal::IsModified(const ZEOCell& cell, unsigned char excludeSeveralDistinctSources) const {
  const ZEOQDPolyOperCellJournal* journal = GetPolyOperCellJournal(cell);
  int orientation;
  // Cells that aren't followed count as not modified, since nothing was reported about them.
  return journal && !journal->GetClonedPolyCell(orientation, excludeSeveralDistinctSources);
}

// Returns whether an algorithm copied a cell but not this one, which bounds it. That is an error of the algorithm, and
// worth a warning. Nothing is wrong if several operands share the bounding cell: then its copy is reported only for the
// first of them, or for all as merged.
bool ZEOQDPolyOperBodyJournal::ContradictsCopy(const ZEOCell& border) const {
  if (!IsModified(border, 0)) return false;
  ZEORawCollPV images, ownImages;
  // The first list has all images, the second leaves out those with several distinct sources.
  GetPolyOperCellJournal(border)->GetImagePolyCells(images, 1, 0);
  GetPolyOperCellJournal(border)->GetImagePolyCells(ownImages, 1, 1);
  // With no image or several, the bounding cell vanished or was split, which contradicts the copy.
  // A single image does so only if it belongs to this source alone and wasn't merged; a single
  // image shared with another source is accepted.
  return images.Size() != 1 || (ownImages.Size() == 1 && !GetPolyOperCellJournal(border)->HasMergedImage());
}

bool ZEOQDPolyOperBodyJournal::HasReusableVertices(const ZEOEdge& edge,
                                                   unsigned char excludeSeveralDistinctSources) const {
  for (const ZEOVertex* vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    // An edge may lack a vertex, and a missing one is no obstacle to reuse.
    if (!vertex || !IsModified(*vertex, excludeSeveralDistinctSources)) continue;
    if (ContradictsCopy(*vertex)) {
      ZEOKVXOutput::GetOut() << " ZEOQDPolyOperBodyJournal::RetrieveUntouchedCellsToReuse"
                             << " WARNING : Ignore inconsistent declaration of untouched Cell for "
                             << ZEOQDPolyNameAndTagInBrackets{&edge}
                             << (vertex == edge.GetStartVertex() ? " Start" : " End  ") << " Vertex (T"
                             << vertex->GetTag() << ") has been modified !!!\n";
    }
    // A modified vertex rules out the edge whether or not there was a warning; ContradictsCopy()
    // decides about the message alone.
    return false;
  }
  return true;
}

// If only a part of the operand was in the run, cells outside it are ignored.
bool ZEOQDPolyOperBodyJournal::HasReusedBorder(const ZEOCell& face, const ZEOSetOfPtr& reusedEdges) const {
  for (const ZEODomain* loop : face.GetDomains()) {
    for (ZEOCell* cell : loop->GetOrientedCells()) {
      if (reusedEdges.Contains(cell)) continue;
      // With the whole operand in the run, an edge without a journal isn't skipped: it isn't in
      // reusedEdges either, so the face is refused, without a warning because IsModified() is
      // false for it.
      if (_Part && !GetPolyOperCellJournal(*cell)) continue;
      if (ContradictsCopy(*cell)) {
        ZEOKVXOutput::GetOut() << " WARNING : Ignore inconsistent declaration of untouched face (T" << face.GetTag()
                               << ")\n";
      }
      return false;
    }
  }
  // Also reached by a face without loops, which has no border that could have changed.
  return true;
}

void ZEOQDPolyOperBodyJournal::RetrieveTouchedCells(ZEORawCollPV& polyCells,
                                                    unsigned char excludeSeveralDistinctSources) const {
  for (const ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    // Looks at the cell itself and not at its border. An unmodified edge with a modified vertex is
    // thus neither here nor among the cells to reuse.
    if (!IsModified(journal.GetInitialCell(), excludeSeveralDistinctSources)) continue;
    ZEORawCollPV images;
    journal.GetImagePolyCells(images, 1, excludeSeveralDistinctSources);
    polyCells.Append(images);
  }
}

void ZEOQDPolyOperBodyJournal::RetrieveOriginalCellsFromPolyEdges(ZEORawCollPV& polyEdges,
                                                                  ZEOListPtrZEOCell& sources) const {
  // Goes through the images instead of the journals, so the order is that of the map. Results are
  // added to what the lists contain already.
  for (ZEOMapOfPtrToInt::Iterator it(_IdsOfImage); !it.End(); ++it) {
    auto* image = static_cast<ZEOPolyCell*>(it.GetKey());
    if (image->GetDimension() != 1) continue;
    ZEORawCollint ids;
    RetrieveAllCellsJournalIDFromImagePolyCell(*image, ids);
    for (const int id : ids) {
      // The lists run in parallel: an edge with two sources is entered twice, once beside each
      // source.
      polyEdges.Append(image);
      sources.Append(&GetCellJournal(id).GetInitialCell());
    }
  }
}

void ZEOQDPolyOperBodyJournal::RetrieveExactGeometryToReference(ZEORawCollPV& polyCells,
                                                                ZEOListPtrZEOGeometry& geometries) const {
  for (const ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    const ZEOCell& cell = journal.GetInitialCell();
    // Vertices are passed over, as are cells without a geometry or whose geometry has no base
    // geometry.
    const ZEOGeometry* geometry = cell.GetDimension() > 0 ? cell.GetGeometry() : nullptr;
    ZEOGeometry* exactGeometry = geometry ? geometry->GetBaseGeometry() : nullptr;
    if (!exactGeometry) continue;
    ZEORawCollPV images;
    journal.GetImagePolyCells(images, 1, 0);
    for (void* image : images) {
      // Both lists grow together, so images of one source that was split refer to the same
      // geometry.
      polyCells.Append(image);
      geometries.Append(exactGeometry);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains

void ZEOQDPolyOperBodyJournal::RetrieveUntouchedDomains(ZEOListPtrZEODomain& vanished, ZEOListPtrZEODomain* intact,
                                                        ZEOListPtrZEODomain* clones) const {
  vanished.RemoveAll();
  if (intact) intact->RemoveAll();
  if (clones) clones->RemoveAll();
  // With no followed cells, nothing can have an image, so all domains count as vanished.
  if (_CellJournals.empty()) {
    vanished = _Body->GetDomains();
    return;
  }
  for (ZEODomain* domain : _Body->GetDomains()) {
    // Starts as false if the caller doesn't ask for intact domains, which lets the loop below stop
    // at the first image it finds.
    bool isVanished = true, isIntact = intact != nullptr;
    for (ZEOCell* cell : GetCellsOfDomain(*domain)) {
      ZEOListPtrZEOCell images;
      // A cell that isn't followed leaves the list empty. It speaks for a vanished domain and
      // against an intact one.
      if (const ZEOQDPolyOperCellJournal* journal = GetPolyOperCellJournal(*cell)) journal->GetImageCells(images, 1, 0);
      isVanished = isVanished && images.Size() == 0;
      // Intact means that each cell has itself as its single image. If five faces of a lump are
      // kept and the sixth is split, the lump is neither intact nor vanished and appears in no
      // list.
      isIntact = isIntact && images.Size() == 1 && images[1] == cell;
      if (!isVanished && !isIntact) break;
    }
    // Asked first, so a domain without any cells, for which both flags can still be true, counts
    // as vanished.
    if (isVanished) {
      vanished.Append(domain);
    } else if (isIntact) {
      intact->Append(domain);
      ZEODomain* clone = nullptr;
      RetrieveCloneDomain(*domain, clone);
      // Appended even if it is null, so that the clones stay in step with the intact domains.
      if (clones) clones->Append(clone);
    }
  }
}

void ZEOQDPolyOperBodyJournal::RetrieveCloneDomain(const ZEODomain& domain, ZEODomain*& clone) const {
  const ZEOListPtrZEOCell cells = GetCellsOfDomain(domain);
  // The first cell stands for the whole domain, which is enough for intact domains because their
  // cells are themselves in the result.
  ZEODomain* holder = _ImageBody && cells.Size() ? _ImageBody->GetSingleDomain(*cells[1]) : nullptr;
  // Without a match the argument keeps its value, so callers have to set it beforehand.
  if (holder) clone = holder;
}

void ZEOQDPolyOperBodyJournal::IdentifyResultDomainsByContributionLevel(ZEOListPtrZEODomain& full,
                                                                        ZEOListPtrZEODomain& partial,
                                                                        ZEOListPtrZEODomain& none) const {
  full.RemoveAll();
  partial.RemoveAll();
  none.RemoveAll();
  if (!_ImageBody) return;

  ZEOSetOfPtr fromOperand;
  for (const ZEOQDPolyOperCellJournal& journal : _CellJournals) {
    ZEOListPtrZEOCell images;
    journal.GetImageCells(images, 0, 0);
    // A set, because one result cell can be the image of several sources and must count once.
    for (const ZEOCell* image : images) fromOperand.Insert(image);
  }
  for (ZEODomain* domain : _ImageBody->GetDomains()) {
    const ZEOListPtrZEOCell cells = GetCellsOfDomain(*domain);
    // The cells that come from this operand are counted per domain: 0 of 6 gives none, 4 of 6
    // partial, 6 of 6 full. As zero is tested first, a domain without cells counts as none.
    int nbFromOperand = 0;
    for (const ZEOCell* cell : cells) nbFromOperand += fromOperand.Contains(cell);
    (nbFromOperand == 0 ? none : nbFromOperand == cells.Size() ? full : partial).Append(domain);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Cells that the caller wants to keep or remove

unsigned char ZEOQDPolyOperBodyJournal::HasKeepRemoveCellsSpecification(ZEOListPtrZEOCell* keep,
                                                                        ZEOListPtrZEOCell* remove) const {
  // Both lists are optional. The return value doesn't depend on them, so passing null for both
  // just asks whether there are expectations.
  if (keep) keep->RemoveAll();
  if (remove) remove->RemoveAll();
  for (const ZEOQDPolyOperCellJournal* journal : _ToKeep) {
    if (keep) keep->Append(&journal->GetInitialCell());
  }
  for (const ZEOQDPolyOperCellJournal* journal : _ToRemove) {
    if (remove) remove->Append(&journal->GetInitialCell());
  }
  return !_ToKeep.empty() || !_ToRemove.empty();
}

unsigned char ZEOQDPolyOperBodyJournal::CheckCellsExpectations() const {
  // Makes a test for one expectation, so that both lists can be checked the same way. An empty
  // list passes, so without expectations the answer is true.
  const auto isMet = [](ZEOQDPolyCellJournalExpectation expectation) {
    return [expectation](const ZEOQDPolyOperCellJournal* journal) {
      return journal->CheckCellExpectation(expectation) != 0;
    };
  };
  return std::ranges::all_of(_ToRemove, isMet(ZEOQDPolyExpectRemove)) &&
         std::ranges::all_of(_ToKeep, isMet(ZEOQDPolyExpectKeep));
}
