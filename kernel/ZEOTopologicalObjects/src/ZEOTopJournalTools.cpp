/*
 * Completes, queries and checks a journal that tells how the cells of a result body come from
 * those of the input bodies. What must be accounted for are the faces, edges and vertices on the
 * border. Completion adds items for cells that no item explains, the tracker answers questions
 * about origins and images from a journal of its own, and the check reports unexplained cells and
 * sources outside the inputs. Completion and check both need the inputs beforehand, since an
 * unreported result cell that an input holds counts as kept.
 */
#include "ZEOTopologicalObjects/ZEOTopJournalTools.h"

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Returns the cells that a complete journal has to explain: faces, border edges and border vertices.
ZEOListPtrZEOCell GetCellsToExplain(const ZEOBody& body) {
  ZEOListPtrZEOCell explained;
  for (int dimension = 2; dimension >= 0; --dimension) {
    for (ZEOCell* cell : body.GetCells(dimension)) {
      if (cell->IsOnBorder(body)) explained.Append(cell);
    }
  }
  return explained;
}

// Returns whether an item reports where the cell comes from.
bool IsExplained(const ZEOKVXJournalList& journal, const ZEOCell* cell) {
  ZEOListPtrZEOGeometry firsts;
  // Either is enough: a source found by going back through the items, or a creation, which may
  // have no source.
  return journal.FindFirsts(cell, firsts) == S_OK || journal.TrackObjectCreation(cell);
}

bool IsInOneOf(const ZEOListPtrZEOBody& bodies, const ZEOTopology& topology) {
  for (const ZEOBody* body : bodies) {
    if (body->IsHolding(topology)) return true;
  }
  return false;
}

// Selects the objects that are cells of the body.
HRESULT SelectCells(const ZEOListPtrZEOGeometry& objects, const ZEOBody& body, ZEOListPtrZEOCell& cells) {
  for (ZEOGeometry* object : objects) {
    ZEOCell* cell = ZEOKVXCast<ZEOCell>(object);
    if (cell && body.IsHolding(*cell)) cells.Append(cell);
  }
  return cells.Size() > 0 ? S_OK : S_FALSE;
}

}  // namespace

ZEOKVXCellTracker::ZEOKVXCellTracker() : _Journal(new ZEOKVXJournalList(nullptr)) {}

ZEOKVXCellTracker::~ZEOKVXCellTracker() = default;

ZEOKVXCellTracker* ZEOKVXCellTracker::New(const ZEOKVXJournalList& journal) {
  ZEOKVXCellTracker* tracker = new ZEOKVXCellTracker;
  tracker->_Journal->InsertCopy(journal);
  return tracker;
}

HRESULT ZEOKVXCellTracker::GetOrigins(ZEOCell* resultCell, ZEOBody* source, ZEOBody* result,
                                      ZEOListPtrZEOCell& origins) const {
  origins.RemoveAll();
  if (!resultCell || !source || !result) return E_FAIL;
  // OrItself matters for a cell that both bodies share: it can be its own origin without any item
  // about it. The result body is only checked for null.
  return SelectCells(_Journal->GetFirsts(*resultCell, ZEOKVXJournal::OrItself), *source, origins);
}

HRESULT ZEOKVXCellTracker::GetImages(ZEOCell* sourceCell, ZEOBody* source, ZEOBody* result, ZEOListPtrZEOCell& images,
                                     int, int) const {
  images.RemoveAll();
  if (!sourceCell || !source || !result) return E_FAIL;
  return SelectCells(_Journal->GetLasts(*sourceCell, ZEOKVXJournal::OrItself), *result, images);
}

ZEOPQDTopJournalTools::ZEOPQDTopJournalTools(ZEOKVXJournalList& journal, ZEOBody* result)
    : _Journal(ZEORef<ZEOKVXJournalList>::Share(&journal)), _Result(result) {}

ZEOPQDTopJournalTools::~ZEOPQDTopJournalTools() = default;

void ZEOPQDTopJournalTools::GetAllGeometries(const ZEOKVXJournalList& journal, ZEOListPtrZEOGeometry& objects) {
  objects.RemoveAll();
  ZEOSetOfPtr known;
  for (const ZEOKVXJournal* item = journal.Next(nullptr); item; item = journal.Next(item)) {
    ZEOListPtrZEOGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    firsts.Append(lasts);
    for (ZEOGeometry* object : firsts) {
      // Only the first insertion gives S_OK, so the items A to B and B to C yield A, B, C.
      if (known.Insert(object) == S_OK) objects.Append(object);
    }
  }
}

HRESULT ZEOPQDTopJournalTools::Complete() {
  // Without a result the list is empty, and below each border cell of the inputs counts as deleted
  // unless the journal has images or a deletion for it.
  const ZEOListPtrZEOCell resultCells = _Result ? GetCellsToExplain(*_Result) : ZEOListPtrZEOCell();
  for (ZEOCell* cell : resultCells) {
    if (IsExplained(*_Journal, cell)) continue;
    if (IsInOneOf(_Inputs, *cell)) {
      _Journal->ReportKeeping(cell);
    } else {
      _Journal->ReportCreation({}, cell);
    }
  }

  ZEOListPtrZEOGeometry deleted;
  for (const ZEOBody* input : _Inputs) {
    for (ZEOCell* cell : GetCellsToExplain(*input)) {
      ZEOListPtrZEOGeometry images;
      const bool isInResult = _Result && _Result->IsHolding(*cell);
      // A cell is gone only if all three fail: it is not in the result, nothing came from it, and
      // no item deletes it yet.
      if (isInResult || _Journal->FindLasts(cell, images) == S_OK || _Journal->IsDeleted(cell)) continue;
      deleted.Append(cell);
    }
  }
  // A cell shared by two inputs was appended twice, but must be reported once.
  deleted.RemoveDuplicates();
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);
  return S_OK;
}

ZEOPQDTopJournalTools* ZEOPQDCreateTopJournalTools(ZEOKVXJournalList* journal, ZEOBody* result) {
  return journal ? new ZEOPQDTopJournalTools(*journal, result) : nullptr;
}

ZEOTopCheckJournal::ZEOTopCheckJournal(ZEOBody* result, const ZEOTopData& topData, ZEOKVXOutput& report)
    : _Result(result), _TopData(topData), _Report(report) {}

void ZEOTopCheckJournal::AddInput(ZEOBody* body, ZEOTopCheckJournalType) {
  if (body) _Inputs.Append(body);
}

// Does nothing without a result or a journal. Faults are collected to the end, so that the report
// holds all of them before the error is thrown.
void ZEOTopCheckJournal::Run() {
  const ZEOKVXJournalList* journal = _TopData.GetJournal();
  if (!_Result || !journal) return;
  int nbFaults = 0;
  const auto reportFault = [&](const ZEOGeometry& object, const char* fault) {
    _Report << object.GetTypeName() << "#" << object.GetTag() << fault << "\n";
    ++nbFaults;
  };
  for (const ZEOCell* cell : GetCellsToExplain(*_Result)) {
    if (!IsExplained(*journal, cell) && !IsInOneOf(_Inputs, *cell)) reportFault(*cell, " of the result is in no item");
    for (const ZEOGeometry* first : journal->GetFirsts(*cell)) {
      // Sources that are not topology give null here and are not checked, as only topology is
      // looked up in the input bodies.
      const ZEOTopology* source = ZEOKVXCast<ZEOTopology>(first);
      if (source && !IsInOneOf(_Inputs, *source)) reportFault(*source, " is a source, but in no input");
    }
  }
  if (nbFaults == 0) return;
  ZEOError::Throw(new ZEOError("TopObInCheckJournal", "ZEOTopologicalObjects"), __FILE__, __LINE__);
}
