// Writes the journals of wrapping operators.

#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

namespace {

// Result cells with several sources, as the operands collect them: each with the list of its parents.
struct CreatedObjects {
  // The keys are cells of the result. The data are lists on the heap, which this object owns and
  // deletes.
  ZEOMapOfPtrToPtr parents;

  CreatedObjects() = default;
  // A copy would delete the same lists a second time.
  CreatedObjects(const CreatedObjects&) = delete;
  CreatedObjects& operator=(const CreatedObjects&) = delete;
  ~CreatedObjects() {
    for (ZEOMapOfPtrToPtr::Iterator it(parents); !it.End(); ++it) {
      delete static_cast<ZEOListPtrZEOGeometry*>(it.GetData());
    }
  }

  // Reports each cell once, with all its parents together. A parent can have been collected more
  // than once, so duplicates go first.
  void Report(ZEOKVXJournalList& journal) const {
    for (ZEOMapOfPtrToPtr::Iterator it(parents); !it.End(); ++it) {
      auto& ofCell = *static_cast<ZEOListPtrZEOGeometry*>(it.GetData());
      ofCell.RemoveDuplicates();
      journal.Report(ZEOKVXJournal::Creation, ofCell, {static_cast<ZEOGeometry*>(it.GetKey())});
    }
  }
};

}  // namespace

// The two journals are independent, and each is filled only if the run has one.
void ZEOQDPolyWrappingOperTopExt::ManageJournaling(ZEOBody& result) {
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) FillOperJournal(result, *journal);
  if (ZEOKVXJournalList* journal = GetCellTrackerWorkingJournal()) FillCellTrackerJournal(result, *journal);
}

void ZEOQDPolyWrappingOperTopExt::FillOperJournal(ZEOBody& result, ZEOKVXJournalList& journal) {
  // The modes must be set on all operands before ReportOperands, which asks the same journals for
  // their entries.
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    if (_VolumeJournalMode) it.GetJournal()->EnableVolumeJournalMode();
    if (_EdgeInJournalExpected) it.GetJournal()->EnableEdgeJournalMode();
    if (_VtxInJournalExpected) it.GetJournal()->EnableVtxJournalMode();
  }
  ReportOperands(journal, CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyOper_MultiParentsSmartManagement), 0);
  ReportCellsWithoutParent(result, journal);
}

// Unlike the journal of the operator, the tracker gets several parents at any versioning level,
// and every created cell without the choice by dimension that ReportCellsWithoutParent makes.
void ZEOQDPolyWrappingOperTopExt::FillCellTrackerJournal(ZEOBody&, ZEOKVXJournalList& journal) {
  ReportOperands(journal, 1, 1);
  for (ZEOCell* cell : _CreatedCells) journal.ReportCreation({}, cell);
}

void ZEOQDPolyWrappingOperTopExt::ReportOperands(ZEOKVXJournalList& journal, unsigned char multiParents,
                                                 unsigned char cellTracker) const {
  // Two passes are needed. A cell of the result can have sources in several operands, so the map
  // must be complete before the first operand reports and consults it. The cells in the map are
  // reported after both passes.
  CreatedObjects created;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    it.GetJournal()->UpdateCreatedMap(created.parents, cellTracker);
  }
  // The free borders belong to the result, not to an operand, so they are found once, through the
  // first journal, and reused for the others. Without operands, the loop doesn't run and the empty
  // value isn't read.
  std::optional<ZEOQDPolyOperBodyJournal::FreeBorders> ofResult;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    if (!ofResult) ofResult = it.GetJournal()->FindFreeBordersOfResult();
    it.GetJournal()->UpdateJournal(journal, created.parents, multiParents, cellTracker, *ofResult);
  }
  created.Report(journal);
}

// Reports copies of cells that aren't followed, and cells that come from no operand.
void ZEOQDPolyWrappingOperTopExt::ReportCellsWithoutParent(const ZEOBody& result, ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOCell cells;
  for (ZEOQDPolyWrappingOperandJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    const ZEOMapOfPtrToPtr& transientCells = it.GetJournal()->GetMapOfTransientOutputPolyCellsToCells();
    for (ZEOMapOfPtrToPtr::Iterator cell(transientCells); !cell.End(); ++cell) {
      // Entries without a cell are skipped, as the loop below dereferences each one.
      if (cell.GetData()) cells.Append(static_cast<ZEOCell*>(cell.GetData()));
    }
  }
  cells.Append(_CreatedCells);
  if (cells.Size() == 0) return;

  // Indexed by dimension. Edges and faces are candidates in every run, volumes only in volume
  // mode, and vertices only if the result has a domain of dimension 0 or 1.
  bool isReported[4] = {false, true, true, _VolumeJournalMode != 0};
  for (ZEODomain* domain : result.GetDomains()) {
    if (domain->GetDimension() <= 1) isReported[0] = true;
  }
  for (ZEOCell* cell : cells) {
    const int dimension = cell->GetDimension();
    // Vertices and edges must also lie on the border of the result. An edge for which IsOnBorder
    // is false is left out although isReported[1] is true, whereas a face needs no such test.
    if (isReported[dimension] && (dimension >= 2 || cell->IsOnBorder(result))) journal.ReportCreation({}, cell);
  }
}
