// The operand in which all containers and lids stand together, and what takes its place in the course of a run.

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"

HRESULT ZEOQDPolyCavityExtractTopExt::SetWorkingOperand(ZEOBody& body) {
  _Observer.Clear();
  _CreatedCells.RemoveAll();
  _CreatedPolyCells.RemoveAll();
  _WorkingOperand = &body;
  ZEOPolyBody* polyBody = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  if (!PreparePolyBodyOperand(body, 1, 1, polyBody, journal)) return E_FAIL;
  if (_HasReverseFiliation) journal->EnableReverseFiliation();
  return S_OK;
}

// By a body that was made of it. What the run knows of its cells holds for their images.
HRESULT ZEOQDPolyCavityExtractTopExt::ReplaceWorkingOperand(ZEOBody& body) {
  const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);
  const auto follow = [&](auto& cells) {
    auto old = std::move(cells);
    cells.RemoveAll();
    for (auto* cell : old) {
      const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*cell);
      if (!cellJournal) continue;
      ZEOListPtrZEOCell images;
      cellJournal->GetImageCells(images, 1, 0);
      for (ZEOCell* image : images) cells.Append(static_cast<decltype(cell)>(image));
    }
  };
  follow(_LidFaces);
  for (ZEOQDPolyCavityVolumeFollowUp& followUp : _FollowUps) follow(followUp.current);

  if (_HasReverseFiliation) {
    const auto old = std::move(_Sources);
    _Sources.clear();
    for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
      ZEOCell& cell = it.GetCellJournal().GetInitialCell();
      const auto found = old.find(&cell);
      ZEOListPtrZEOCell images;
      it.GetCellJournal().GetImageCells(images, 1, 0);
      for (const ZEOCell* image : images) {
        found == old.end() ? _Sources[image].Append(&cell) : _Sources[image].Append(found->second);
      }
    }
  }
  return SetWorkingOperand(body);
}
