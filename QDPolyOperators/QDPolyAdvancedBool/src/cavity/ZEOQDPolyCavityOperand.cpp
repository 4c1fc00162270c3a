// The operand that consists of all containers and lids, and the bodies that replace it during a run.

#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCellContactOperator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"

// Makes a body the only operand of the run, and replaces it by bodies made from it, such as the
// imprinted one. Setting an operand clears the observer with its journal and the lists of created
// cells. A replacement therefore first uses the old journal to carry the lid faces, the followed
// volumes and the recorded sources over to the new body, and only then sets the new operand. The
// imprint has to fill that journal before.
HRESULT ZEOQDPolyCavityExtractTopExt::SetWorkingOperand(ZEOBody& body) {
  _Observer.Clear();
  _CreatedCells.RemoveAll();
  _CreatedPolyCells.RemoveAll();
  _Run.workingOperand = &body;
  ZEOPolyBody* polyBody = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  if (!PreparePolyBodyOperand(body, ReportsDeletions, ReportsModifications, polyBody, journal)) return E_FAIL;
  if (_HasReverseFiliation) journal->EnableReverseFiliation();
  return S_OK;
}

// Replaces the operand by a body that was made from it. What the run has stored for its cells is transferred to their
// images.
HRESULT ZEOQDPolyCavityExtractTopExt::ReplaceWorkingOperand(ZEOBody& body) {
  const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);
  const auto follow = [&](auto& cells) {
    auto old = std::move(cells);
    // A list that was moved from has no guaranteed content, so it is emptied before the images are
    // added.
    cells.RemoveAll();
    for (auto* cell : old) {
      const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*cell);
      // Cells that the journal doesn't know are dropped. The others are replaced by all their
      // images, so a list can grow if cells were split, or shrink if they vanished.
      if (!cellJournal) continue;
      ZEOListPtrZEOCell images;
      cellJournal->GetImageCells(images, 1, 0);
      for (ZEOCell* image : images) cells.Append(static_cast<decltype(cell)>(image));
    }
  };
  follow(_Run.lidFaces);
  for (ZEOQDPolyCavityVolumeFollowUp& followUp : _Answers.followUps) follow(followUp.current);

  if (_HasReverseFiliation) {
    // The keys are cells of the previous body, so the map is rebuilt for the images instead of
    // being extended.
    const auto old = std::move(_Run.sources);
    _Run.sources.clear();
    for (ZEOQDPolyOperCellJournalIterator it(journal); !it.IsEnd(); it.Next()) {
      ZEOCell& cell = it.GetCellJournal().GetInitialCell();
      const auto found = old.find(&cell);
      ZEOListPtrZEOCell images;
      it.GetCellJournal().GetImageCells(images, 1, 0);
      for (const ZEOCell* image : images) {
        // A cell without recorded sources is a source itself; otherwise its sources are handed on.
        // The map thus leads to the origin in one step: if A became B and B now becomes C, C gets
        // A, not B. Cells that share an image add their sources to the same entry.
        found == old.end() ? _Run.sources[image].Append(&cell) : _Run.sources[image].Append(found->second);
      }
    }
  }
  return SetWorkingOperand(body);
}

// Imprints the outlines of near shells on each other. If that is impossible, the operand stays as it is.
HRESULT ZEOQDPolyCavityExtractTopExt::ImprintContactZonesInOperand() {
  constexpr char function[] = "ZEOQDPolyCavityExtractTopExt::ImprintContactZonesInOperand";
  const StepTimer timer(function);
  if (_Observer.GetNbOperands() != 1) return S_FALSE;
  const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);
  ZEOPolyBodyCellContactOptions contactOptions;
  contactOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  contactOptions.SetQDTolerance(_Tolerance);
  // Both surfaces may deviate from the exact shape by the sag, hence twice its value, plus the gap
  // to be closed. A sag of 0.1 and a gap of 0.5 give 0.7.
  contactOptions.SetContactTolerance(2.0 * _Sag + options.internalGapSize.value_or(0.0));
  ZEOPolyBodyCellContactOperator contact(*journal.GetInputPolyBody(), contactOptions);
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  // Up to here, the observer hasn't been passed on, so the operand can stay without a reset.
  // S_FALSE is returned like a failure code, and the imprint is skipped.
  if (const HRESULT code = contact.ComputeContacts(); code != S_OK) {
    out << (code == S_FALSE ? "S_FALSE" : "E_FAIL") << " returned by ComputeContacts in " << function << "\n";
    return code;
  }

  HRESULT code = E_FAIL;
  const ZEORef<ZEOPolyBody> polyResult(contact.ComputeImprint(&_Observer, code));
  // Set only for this import; the previous value is restored directly after it.
  const unsigned char authorized = std::exchange(_AuthorizeNotReadyBody, 1);
  ZEOBody* imprinted = polyResult ? ImportPartition(*polyResult, "ImprintContactZonesInOperand") : nullptr;
  _AuthorizeNotReadyBody = authorized;
  // The import must keep every volume of the polyhedral result, otherwise the imprint is rejected.
  // If there is no polyhedral result, the null body ends the test before it is dereferenced.
  if (imprinted && imprinted->GetCells(3).Size() == polyResult->GetNbVolumes()) {
    ManageJournaling(*imprinted);
    code = ReplaceWorkingOperand(*imprinted);
  } else {
    code = E_FAIL;
    // The imprint was computed with the observer, which may now hold entries for the rejected
    // body. Setting the same operand again starts with a fresh journal.
    SetWorkingOperand(*_Run.workingOperand);
  }
  out << (code < 0 ? ">>> KO <<<" : "<<< OK >>>") << " after ComputeImprint in " << function << "\n";
  return code;
}
