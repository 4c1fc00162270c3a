/*
 * Learns from the events of an algorithm which cells of its result come from which cells of the
 * operands. Operands are appended first, each with a journal that is owned here; an event is then
 * passed to the journal found by the polyhedral body of its source. Beside that, lists gather the
 * cells without a source, those with several, and those that connect the operands to check. Reset
 * prepares for another run with the same operands, while Clear drops the operands as well.
 */
#include "framework/ZEOQDPolyWrappingNaryObserver.h"

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

ZEOQDPolyWrappingNaryObserver::ZEOQDPolyWrappingNaryObserver() = default;
ZEOQDPolyWrappingNaryObserver::~ZEOQDPolyWrappingNaryObserver() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Operands

int ZEOQDPolyWrappingNaryObserver::AppendOperandData(std::unique_ptr<ZEOQDPolyOperBodyJournal> journal) {
  // The lists keep plain pointers, which must be taken before the journal is moved into _Operands.
  // It stays at the same address there.
  _OperandJournals.Append(journal.get());
  _InputPolyBodies.Append(journal->GetInputPolyBody());
  _OperandNumbers.Set(journal->GetInputPolyBody(), GetNbOperands());
  _Operands.push_back(std::move(journal));
  return GetNbOperands();
}

// Operands are numbered from 1, so number 2 is _Operands[1], and 0 stands for a body that isn't an
// operand.
ZEOQDPolyOperBodyJournal* ZEOQDPolyWrappingNaryObserver::GetOperandJournal(const ZEOPolyBody& polyBody) const {
  const int number = _OperandNumbers.Get(&polyBody);
  return number ? _Operands[number - 1].get() : nullptr;
}

// The index starts at 0, unlike the numbers of AppendOperandData. From the third operand on, the
// answer is 0 without asking the journal.
unsigned char ZEOQDPolyWrappingNaryObserver::HasKeepRemoveCellsSpecification(unsigned int operandIndex) const {
  return operandIndex < 2 && operandIndex < _Operands.size() &&
         _Operands[operandIndex]->HasKeepRemoveCellsSpecification(nullptr, nullptr);
}

// Takes a number as AppendOperandData returns it, so the operand must have been appended before.
void ZEOQDPolyWrappingNaryObserver::AppendOperandToCheck(int operandNumber) {
  _CheckedOperands.Insert(_InputPolyBodies.Get(operandNumber));
}

// Takes the images of the last run out of the journals, which go on following the same source
// cells.
void ZEOQDPolyWrappingNaryObserver::Reset() {
  for (const auto& journal : _Operands) journal->DetachAllImages();
  ForgetLists();
}

void ZEOQDPolyWrappingNaryObserver::ForgetLists() {
  _OrphanPolyCells.RemoveAll();
  _ConnectedPolyCells.RemoveAll();
  _BothOperandImageCells.RemoveAll();
}

// The journals are destroyed last, after the lists that point to them have been emptied.
void ZEOQDPolyWrappingNaryObserver::Clear() {
  ForgetLists();
  _OperandJournals.RemoveAll();
  _InputPolyBodies.RemoveAll();
  _OperandNumbers.RemoveAll();
  _CheckedOperands.RemoveAll();
  _CheckConnectivity = 0;
  _Operands.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// Events of the algorithm

void ZEOQDPolyWrappingNaryObserver::EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) {
  // A null iterator means that the cell has no source. One that turns out empty leads to the same
  // list through ReportImageCell.
  if (!cell) return;
  if (sources) {
    ReportImageCell(*cell, *sources);
  } else {
    _OrphanPolyCells.Append(cell);
  }
}

// Goes through the sources twice, because what each journal is told depends on all of them: their
// number, their dimensions and the cells they stand for.
void ZEOQDPolyWrappingNaryObserver::ReportImageCell(ZEOPolyCell& image, ZEOPolyBodyOperandCellIterator& sources) {
  int nbSources = 0;
  bool isOfCheckedOperands = true, hasOtherDimension = false, hasSeveralCells = false;
  const ZEOCell* firstCell = nullptr;
  for (sources.Begin(); !sources.End(); ++sources) {
    ++nbSources;
    if (!_CheckedOperands.Contains(sources.GetOperand())) isOfCheckedOperands = false;
    if (sources.GetCell()->GetDimension() != image.GetDimension()) hasOtherDimension = true;
    const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(*sources.GetOperand());
    const ZEOCell* cell = journal ? journal->GetInitCellFromPolyCell(*sources.GetCell()) : nullptr;
    if (!firstCell) firstCell = cell;
    // Compares the cells of the input bodies, not the polyhedral ones. Two polyhedral faces made
    // from one face count as two sources but as one cell. Sources without a followed cell are
    // ignored here.
    if (cell && cell != firstCell) hasSeveralCells = true;
  }
  if (nbSources == 0) _OrphanPolyCells.Append(&image);
  if (nbSources > 1) _BothOperandImageCells.Append(&image);
  // A cell without any source passes this test too, since the loop then finds nothing outside the
  // checked operands.
  if (_CheckConnectivity && isOfCheckedOperands && nbSources != 1) _ConnectedPolyCells.Append(&image);

  for (sources.Begin(); !sources.End(); ++sources) {
    if (ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(*sources.GetOperand())) {
      journal->AppendImagePolyCell(image, *sources.GetCell(), 0, nbSources > 1, hasSeveralCells, hasOtherDimension);
    }
  }
}

// An unedited cell has one source, so the three flags for several sources, several cells and
// another dimension are 0. The orientation, which ReportImageCell passes as 0, is given by the
// algorithm here.
void ZEOQDPolyWrappingNaryObserver::UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int,
                                                 int orientation) {
  if (ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand)) {
    journal->AppendImagePolyCell(image, source, orientation, 0, 0, 0);
  }
}

void ZEOQDPolyWrappingNaryObserver::LeftOut(ZEOPolyFace& source, ZEOPolyBody& operand) {
  if (ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand)) journal->LeaveOut(source);
}

// ---------------------------------------------------------------------------------------------------------------------
// Connections

HRESULT ZEOQDPolyWrappingNaryObserver::GetListOfConnectedCells(ZEOListPtrZEOCell& images,
                                                               ZEOListPtrZEOCell& sources) const {
  images.RemoveAll();
  sources.RemoveAll();
  // Tells a run without connections from one with them; both lists are empty then.
  if (_ConnectedPolyCells.Size() == 0) return S_FALSE;
  for (ZEOSetOfPtr::Iterator it(_CheckedOperands); !it.End(); ++it) {
    ZEOListPtrZEOCell ofOperand, cells;
    // There is a journal for each checked operand, since AppendOperandToCheck takes them from the
    // appended bodies.
    GetOperandJournal(*static_cast<ZEOPolyBody*>(it.GetKey()))
        ->RetrieveSourceAndImageCellsFromOutputPolyCells(_ConnectedPolyCells, ofOperand, cells);
    sources.Append(ofOperand);
    // Each operand is asked about the same output cells, so one answer that isn't empty is enough.
    // The sources differ by operand and are collected from all.
    if (images.Size() == 0) images = cells;
  }
  sources.RemoveDuplicates();
  return S_OK;
}
