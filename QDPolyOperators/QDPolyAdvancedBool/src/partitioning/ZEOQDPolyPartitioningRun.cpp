// The run of the partitioning.

#include <algorithm>

#include "QDPolyAdvancedBool/ZEOQDPolyVolumePartitionJournaling.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNarySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartitioningTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Ext = ZEOQDPolyPartitioningTopExt;

void Ext::Clear() {
  ZEOQDPolyWrappingOperTopExt::Clear();
  // The map holds pointers into `_Filiations`, so both are emptied together. Pointers that
  // GetFiliation or GetFiliations gave out earlier dangle from here on.
  _FiliationOfCell.RemoveAll();
  _Filiations.clear();
}

void Ext::ManageVersioning() {
  ZEOQDPolyWrappingOperTopExt::ManageVersioning();
  _PolyVolumeMode = 1;  // the splitter cuts volumes, at all levels
  // `_UsesOwnBodies` starts at 0, so the bodies of single cells are ignored unless this method is
  // called before the run.
  _UsesOwnBodies = CheckVersioningLevel(ZEOKVXVersionLevel_QDPolyPartitioning_DOCOByNarySplitter,
                                        ZEOQDPolyVariables::ZEOQDPolyPartitioning_NarySplit);
}

int Ext::RunOperator() {
  Clear();
  const int dimension = GetDimensionOfCells();
  if (dimension < 0 || !CanDivide(dimension)) return Fail("TopOpIntNotImplemented", "ZEOTopologicalOperators");
  const bool dividesFaces = dimension == 2;
  // Cleared here, the flag keeps the bodies of single cells out of GetAllDividingBodies below. It
  // stays 0 after the run, until ManageVersioning sets it again.
  if (dividesFaces) _UsesOwnBodies = 0;
  if (GetAllDividingBodies().Size() > 0 || _UsesOwnBodies) return RunNarySplit(dividesFaces);
  // With nothing to cut by, a run on faces hands back the input body itself, not a copy.
  if (dividesFaces) SetResult(&_Body);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cells and their dividing bodies

int Ext::GetDimensionOfCells() const {
  ZEOListPtrZEOCell cells = options.cellsToDivide;
  if (cells.Size() == 0) {
    for (const ZEOQDPolyCellToDivide& entry : options.cellsWithOwnBodies) cells.Append(entry.cell);
  }
  // Named cells decide, otherwise the body does. In a body of dimension 3, faces give 2 and pass,
  // as 2 >= 3 - 1, but edges give 1 and end as -1. Lists count from 1, so `cells[1]` is the first
  // cell.
  const int ofBody = _Body.GetDimension(), dimension = cells.Size() > 0 ? cells[1]->GetDimension() : ofBody;
  const bool isSame =
      std::ranges::all_of(cells, [&](const ZEOCell* cell) { return cell->GetDimension() == dimension; });
  return isSame && dimension >= ofBody - 1 ? dimension : -1;
}

// Surfaces can divide volumes and faces, wires only faces.
bool Ext::CanDivide(int dimensionOfCells) const {
  return std::ranges::all_of(_DividingBodies, [&](const ZEOBody* body) {
    return body->GetDimension() == 2 || (body->GetDimension() == 1 && dimensionOfCells == 2);
  });
}

ZEOListPtrZEOBody Ext::GetAllDividingBodies() const {
  ZEOListPtrZEOBody bodies = _DividingBodies;
  for (const ZEOQDPolyCellToDivide& entry : options.cellsWithOwnBodies) {
    if (_UsesOwnBodies) bodies.Append(entry.dividingBodies);
  }
  // The position in this list matters: ComputeResultVolumesFiliation gives the list to the
  // journaling and uses the numbers that come back as indexes into it. A body that was given for
  // several cells must therefore appear once.
  bodies.RemoveDuplicates();
  return bodies;
}

// ---------------------------------------------------------------------------------------------------------------------
// The division

HRESULT Ext::RunNarySplit(bool dividesFaces) {
  ZEOPolyBody* polyBody = nullptr;
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  // The operand has to be prepared before AddSplitterInfos runs, which looks up the cells of
  // `_Body` in the first operand journal of the observer.
  if (!PreparePolyBodyOperand(_Body, ReportsDeletions, ReportsModifications, polyBody, journal)) return E_FAIL;
  ZEOPolyBodyOverlayOptions splitOptions;
  splitOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  splitOptions.SetQDTolerance(_Tolerance);
  if (dividesFaces) splitOptions.SetOverlayTolerance(_Tolerance.ReachOfWiresOnShells());
  ZEOPolyBodyNarySplitter splitter;
  splitter.SetOptions(splitOptions);
  splitter.SetObserver(&_Observer);
  // The operand has number 1, so the cutters count from 2.
  splitter.SetOperandToSplit(polyBody, 1);
  if (dividesFaces) splitter.CutFaces();

  ZEOMapOfPtrToInt numbers;
  int number = 1;
  for (ZEOBody* body : GetAllDividingBodies()) {
    ZEOPolyBody* cutter = nullptr;
    if (PrepareDividingBody(*body, cutter) < 0) return E_FAIL;
    // A skipped body uses up no number and gets no entry in `numbers`. With bodies A, B and C, of
    // which B gives no cutter, A gets 2 and C gets 3. These are numbers of the splitter, not
    // positions in GetAllDividingBodies.
    if (!cutter) continue;
    splitter.AddSplitter(cutter, ++number);
    numbers.Insert(body, number);
  }
  AddSplitterInfos(splitter, numbers);

  if (SetProgressionValue(5.0) < 0) return E_FAIL;
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(5.0, 90.0);
  splitter.SetProgressCallback(progress.Get());
  ZEORef<ZEOPolyBody> polyResult;
  // The result is fetched only if the split succeeded. The child progress is ended in both cases,
  // before the checks that may leave.
  const HRESULT code = splitter.Run() < 0 ? E_FAIL : splitter.GetResult(polyResult.Out());
  EndChildProgressCallBack(progress);
  if (code < 0 || !polyResult || SetProgressionValue(95.0) < 0) return E_FAIL;
  return BuildResult(*polyResult, dividesFaces);
}

// `polyBody` is null without a failure if an infinite body misses the other one.
HRESULT Ext::PrepareDividingBody(ZEOBody& body, ZEOPolyBody*& polyBody) {
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  if (ZEOTopTools::IsAKVXPolyhedralTopology(&body)) {
    PreparePolyBodyOperand(body, 0, 0, polyBody, journal);
  } else if (body.IsInfinite()) {
    // An infinite body is prepared against `_Body` and may give no cutter. S_OK with a null
    // `polyBody` makes RunNarySplit skip it, whereas null counts as a failure in the other two
    // branches.
    const auto prepare =
        body.GetDimension() == 2 ? &Ext::PrepareInfinitePolyBodyOperand : &Ext::PrepareInfiniteLinearPolyBodyOperand;
    (this->*prepare)(body, _Body, 0, 0, polyBody, journal);
    return S_OK;
  } else {
    PreparePolyBodyOperandFromCxBody(body, 0, 0, polyBody, journal);
  }
  return polyBody ? S_OK : E_FAIL;
}

// Sets which bodies cut which cells. If nothing is set, all bodies cut each cell.
void Ext::AddSplitterInfos(ZEOPolyBodyNarySplitter& splitter, const ZEOMapOfPtrToInt& numbers) const {
  const auto& cells = *static_cast<ZEOQDPolyOperBodyJournal*>(_Observer.GetListOfOperandJournal()[1]);
  const auto add = [&](const ZEOCell& cell, const ZEOListPtrZEOBody& bodies) {
    const ZEOQDPolyOperCellJournal* journal = cells.GetPolyOperCellJournal(cell);
    // A cell without a counterpart in the prepared operand is left out.
    if (!journal || !journal->GetInitialPolyCell()) return;
    ZEORawCollint dividing;
    for (const ZEOBody* body : bodies) {
      // `numbers` gives 0 for a skipped body, and as cutters count from 2, this can't be mistaken
      // for one. If all bodies of a cell were skipped, the cell is still added, with an empty
      // list.
      if (const int number = numbers.Get(body)) dividing.Append(number);
    }
    splitter.AddCellToDivide(*journal->GetInitialPolyCell(), dividing);
  };
  for (const auto& [cell, dividingBodies] : options.cellsWithOwnBodies) {
    if (_UsesOwnBodies) add(*cell, dividingBodies);
  }
  for (const ZEOCell* cell : GetCellsWithCommonBodies()) add(*cell, _DividingBodies);
}

// Returns the cells that the caller has named. If only some volumes have their own bodies, the common bodies divide the
// others.
ZEOListPtrZEOCell Ext::GetCellsWithCommonBodies() const {
  // Named cells take precedence. If there are none and no volume uses bodies of its own, the empty
  // list makes AddSplitterInfos set nothing.
  if (options.cellsToDivide.Size() > 0 || !_UsesOwnBodies || options.cellsWithOwnBodies.empty()) {
    return options.cellsToDivide;
  }
  ZEOSetOfPtr hasOwnBodies;
  for (const ZEOQDPolyCellToDivide& entry : options.cellsWithOwnBodies) hasOwnBodies.Insert(entry.cell);
  ZEOListPtrZEOCell others;
  for (ZEOCell* volume : _Body.GetCells(3)) {
    // With volumes 1, 2 and 3, of which 2 has its own bodies, this collects 1 and 3.
    if (!hasOwnBodies.Contains(volume)) others.Append(volume);
  }
  return others;
}

HRESULT Ext::BuildResult(ZEOPolyBody& polyResult, bool dividesFaces) {
  ZEOBody* result = nullptr;
  const HRESULT code = BuildResultBody(polyResult, result, nullptr);
  ZEOQDPolyWorkingObjects working;
  // `working` holds the new body until Release at the end, so the failure return below doesn't
  // have to deal with it.
  working.Add(result);
  if (code < 0 || !result) return E_FAIL;
  if (options.wantsFiliation) {
    // The filiation needs to know from which cells those of the result come. This journal is
    // filled for that purpose alone and dropped at the end of the block.
    const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
    FillCellTrackerJournal(*result, *journal);
    if (dividesFaces) {
      ComputeResultFacesFiliation(*result, *journal);
    } else {
      ComputeResultVolumesFiliation(*result, *journal);
    }
  }
  ManageJournaling(*result);
  SetResult(working.Release(result));
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Filiation of volumes

ZEOQDPolyPartitioningCellFiliation& Ext::AddFiliation(ZEOCell& resultCell) {
  // A deque keeps its elements in place when it grows at the end, so the pointers in
  // `_FiliationOfCell` and the returned reference stay valid while more cells are added. A vector
  // would break both.
  ZEOQDPolyPartitioningCellFiliation& filiation = _Filiations.emplace_back();
  filiation.resultCell = &resultCell;
  _FiliationOfCell.Insert(&resultCell, &filiation);
  return filiation;
}

void Ext::ComputeResultVolumesFiliation(ZEOBody& result, ZEOKVXJournalList& journal) {
  const ZEOListPtrZEOBody bodies = GetAllDividingBodies();
  ZEOQDPolyVolumePartitionJournaling journaling(_Body, result, journal, GetSoftwareConfiguration());
  journaling.SetListOfPartitioningBodies(bodies);
  journaling.Compute();
  for (int i = 1; i <= journaling.GetNbImageVolumes(); ++i) {
    ZEOVolume* source = nullptr;
    ZEOListPtrZEOFace faces;
    ZEORawCollint numbers, sides;
    ZEOQDPolyPartitioningCellFiliation& filiation =
        AddFiliation(*journaling.GetImageVolumePartitioningInfo(i, source, faces, numbers, sides, nullptr));
    // `source` is filled by the call above, so it can be read only now. It is null if no source
    // was found.
    filiation.sourceCell = source;

    // A face that comes from a single body determines its side better than one on which several bodies lie.
    ZEOMapOfIntToInt positions;
    std::vector<int> nbBodiesOnFace;  // by position: number of bodies on the face that determined the side
    // GetImageVolumePartitioningInfo repeats a face once per body on it, in a row. The length of
    // the row is therefore the number of bodies: faces F, F, G give 2 for F and 1 for G.
    for (int first = 1, next; first <= faces.Size(); first = next) {
      for (next = first + 1; next <= faces.Size() && faces[next] == faces[first];) ++next;
      const int nbBodies = next - first;
      for (int k = first; k < next; ++k) {
        // `positions` and the lists of the filiation count from 1 but `nbBodiesOnFace` from 0,
        // hence the `- 1` below.
        if (positions.Insert(numbers[k], filiation.sides.Size() + 1) == S_OK) {
          filiation.dividingBodies.Append(bodies[numbers[k]]);
          filiation.sides.Append(sides[k]);
          nbBodiesOnFace.push_back(nbBodies);
          continue;
        }
        const int position = positions.Get(numbers[k]);
        int& known = nbBodiesOnFace[position - 1];
        int& side = filiation.sides[position];
        // Suppose body 1 first gets side 1 from a face shared by 2 bodies. A later face with body
        // 1 alone and side -1 wins, as 1 < 2. Another lone face with side 1 contradicts it at the
        // same count, so the side becomes 2, for unknown. It then stays 2 unless a face with fewer
        // bodies follows.
        if (nbBodies < known) {
          side = sides[k];
          known = nbBodies;
        } else if (nbBodies == known && side != sides[k]) {
          side = 2;
        }
      }
    }
  }
}
