/*
 * Divides a solid by a surface or by another solid, and keeps both sides or one. The two operands
 * are prepared as poly bodies, a splitter on that level cuts them, and the result body is built
 * from its pieces, while the selection mode decides about solids that weren't touched. If a
 * surface cuts a solid and no cells are chosen, the run first tries the faces near the cut.
 * Afterwards, walls left inside the matter are removed and the journals are brought in line with
 * that. In a record, the chosen cells form one flat list, which is shared out again on reading.
 */
#include "public/ZEOQDPolySplitVolumeTopOper.h"

#include <algorithm>
#include <set>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

class ZEOQDPolySplitVolumeTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySplitVolumeTopExt, "PolySplitVolume")

  ZEOQDPolySplitVolumeTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& volume, ZEOBody& splitter,
                             ZEODynSplitType side)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, volume, splitter, 1) {
    options.side = side;
  }

  struct Options {
    ZEODynSplitType side = ZEOSplitBothSides;
    // Says what becomes of domains that the splitter doesn't touch: they stay, go, or are judged
    // by their side.
    ZEODynSelectionMode selectionMode = ZEODynKeepMode;
    // If set, deletions and modifications of the splitter's cells are reported too, and no
    // separate cutter is set.
    unsigned char followsSplitter = 0;
    ZEOListPtrZEOCell cellsToDivide;  // if empty: all
  };
  Options options;
  ZEOListPtrZEOCell recordedCells;  // the cells to divide, to remove and to keep, in this order, while a record is read

  unsigned char GetCutVolumeDiagnosis();
  const ZEOListPtrZEODomain& GetUntouchedDomains() const { return _UntouchedDomains; }

  int RunOperator() override;
  short GetRecordVersion() const override { return 2; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched, ZEOListPtrZEODomain* unchanged,
                                ZEOListPtrZEODomain* clones) override;

 private:
  HRESULT Cut(ZEOPolyBody& volume, ZEOPolyBody& splitter, ZEORef<ZEOPolyBody>& result, int& status);
  HRESULT FailAsSplitterEndsInside();
  double GetTolerance() const;
  bool MayLeaveOutFaces() const;
  int Split();
  short GetSide() const;
  HRESULT BuildResult(ZEOPolyBody* polyResult);
  void CleanFullCells();
  void ReportNewFreeEdges(const ZEOBody& former, const ZEOBody& cleaned, const ZEOMapOfPtrToPtr& originals,
                          ZEOKVXJournalList& journal) const;

  // Whether the last cut gave any pieces. GetCutVolumeDiagnosis reads it after the run.
  unsigned char _IsCut = 0;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySplitVolumeTopExt::RunOperator() {
  if (!MayLeaveOutFaces()) return Split();
  // A cutter inside a solid may cut something out of it.
  return RunFastPathFirst({*_Operands[0]}, {*_Operands[1], {.inside = -1}}, GetTolerance(), [this] { return Split(); });
}

double ZEOQDPolySplitVolumeTopExt::GetTolerance() const {
  // The larger of the two, so that the faces picked for the fast path and the cutter allow for
  // either tolerance.
  return std::max(_OverlayOptions.GetEffectiveTolerance(), GetOverlayTolerance());
}

// Returns whether the run may do without faces that are far from the cut: only if the caller hasn't selected cells, and
// a surface cuts a solid. Otherwise, the result depends on whole pieces.
bool ZEOQDPolySplitVolumeTopExt::MayLeaveOutFaces() const {
  return options.cellsToDivide.Size() == 0 && _FirstSelectedCells.Size() == 0 && _SecondSelectedCells.Size() == 0 &&
         _Operands[0]->GetDimension() == 3 && _Operands[1]->GetDimension() == 2;
}

int ZEOQDPolySplitVolumeTopExt::Split() {
  // RunOperator may call this twice, first for the nearby faces and then for the whole bodies, so
  // each call starts afresh.
  Clear();
  _IsCut = 0;
  // Only solids can be split here, and only by something with faces. A wire is refused.
  if (_Operands[0]->GetDimension() != 3 || _Operands[1]->GetDimension() < 2) {
    return Fail("TopOpIntNotImplemented", "ZEOTopologicalOperators");
  }
  ZEOPolyBody* volume = PrepareOperand(0, ReportsDeletions, ReportsModifications);
  if (!options.followsSplitter) SetCutter(*_Operands[1], *_Operands[0], GetTolerance());
  ZEOPolyBody* splitter = PrepareOperand(1, options.followsSplitter, options.followsSplitter);
  if (SetProgressionValue(5.0) == E_FAIL || GetPendingError()) return E_FAIL;
  if (!volume && !AreApart()) return S_OK;

  ZEORef<ZEOPolyBody> polyResult;
  // Also holds if there is no splitter left after the preparation: no cut runs then, and
  // BuildResult only decides about untouched domains.
  int status = ZEOPolyBodySplitter::StaysOutside;  // as a splitter that misses the volume
  if (splitter && Cut(*volume, *splitter, polyResult, status) < 0) return E_FAIL;
  // The cut went well but left no piece on the wanted side, unlike a miss, where the status is
  // StaysOutside.
  const bool isNothingLeft = !polyResult && status == ZEOPolyBodySplitter::Normal;
  // A cut that ends inside the matter doesn't divide it, so it has no sides to choose from.
  const bool isInVain = status == ZEOPolyBodySplitter::DividesNothing && options.side != ZEOSplitBothSides;
  if (IsOnFastPath() && (isNothingLeft || isInVain)) return E_FAIL;  // only certain with the whole bodies
  if (isInVain) return FailAsSplitterEndsInside();
  _IsCut = static_cast<bool>(polyResult);
  // The divided cells are only noted for a volume with several domains. If one of two solids is
  // cut away completely, the run goes on here, and BuildResult can still keep the other. With a
  // single solid it ends without a result.
  if (isNothingLeft && _DividedCells.empty()) return S_OK;  // otherwise other solids may be left
  return BuildResult(polyResult.Get());
}

namespace {

// Restricts the cut to the cells that the caller has chosen. The splitter asks it for each poly
// cell.
class ChosenCells : public ZEOPolyBodySplitter::CellTest {
 public:
  ChosenCells(const ZEOListPtrZEOCell& cells, const ZEOQDPolyOperBodyJournal& journal) {
    for (const ZEOCell* cell : cells) {
      // A chosen cell that the operand's journal doesn't know has no poly cell to divide and is
      // passed over.
      if (const ZEOQDPolyOperCellJournal* cellJournal = journal.GetPolyOperCellJournal(*cell)) {
        _Cells.insert(cellJournal->GetInitialPolyCell());
      }
    }
  }
  unsigned char IsToDivide(const ZEOPolyCell& cell) const override { return _Cells.contains(&cell); }

 private:
  std::set<const ZEOPolyCell*> _Cells;
};

}  // namespace

HRESULT ZEOQDPolySplitVolumeTopExt::Cut(ZEOPolyBody& volume, ZEOPolyBody& cutter, ZEORef<ZEOPolyBody>& result,
                                        int& status) {
  // Works on a copy, so the settings for this cut don't change the options of the operator.
  ZEOPolyBodyOverlayOptions splitOptions = _OverlayOptions;
  splitOptions.SetOverlayTolerance(GetOverlayTolerance());
  // If both sides are kept, the pieces meet in the new faces, which therefore have to stay as
  // walls between them. They also stay if the caller has switched off simplification.
  if (!_SimplifMode || options.side == ZEOSplitBothSides) splitOptions.SetKeepDividing(2, true);
  ZEOPolyBodySplitter splitter(splitOptions);
  splitter.AddOperand(&volume);
  splitter.AddOperand(&cutter);
  const ChosenCells chosen(options.cellsToDivide, *GetOperandJournal(0));
  // The splitter only gets the address, so the test has to live until the cut is done. It isn't
  // set for an empty list, because it would then refuse every cell.
  if (options.cellsToDivide.Size() > 0) splitter.SetIsToDivide(&chosen);
  if (RunAlgorithm(splitter) < 0) return E_FAIL;
  // The caller's side refers to the splitter body and is translated into the side that the
  // splitter on poly bodies understands.
  const int side = options.side == ZEOSplitBothSides ? int(ZEOPolyBodySplitter::AllPieces)
                                                     : ZEOQDPolyGetKernelSide(*_Operands[1], GetSide());
  if (splitter.GetResult(result.Out(), status, &_Observer, side) < 0) return E_FAIL;
  // Split uses this to find out whether other solids may be left when no piece remains.
  if (_Operands[0]->GetNbDomains() > 1) _DividedCells = splitter.GetDividedCells();
  // The last five percent are for building the result or for looking for the ends of the splitter.
  return SetProgressionValue(95.0) == E_FAIL ? E_FAIL : S_OK;
}

// Returns 0 unless one single side is chosen.
short ZEOQDPolySplitVolumeTopExt::GetSide() const {
  return options.side == ZEOSplitPositiveSideOnly ? 1 : options.side == ZEOSplitNegativeSideOnly ? -1 : 0;
}

HRESULT ZEOQDPolySplitVolumeTopExt::BuildResult(ZEOPolyBody* polyResult) {
  // Both sides are passed on as a value of their own, not as the 0 that GetSide returns for them.
  const short side = options.side == ZEOSplitBothSides ? NoSide : GetSide();
  _Untouched[0] = options.selectionMode == ZEODynRemoveMode            ? Untouched::Go
                  : options.selectionMode == ZEODynPositionVsPlaneMode ? Untouched::BySide
                                                                       : Untouched::Stay;
  HRESULT code = S_OK;
  // Without pieces, only the untouched domains decide what is left. With cells selected to keep or
  // remove, the selection decides about the pieces, and otherwise the side does.
  if (!polyResult) {
    code = RemoveUntouchedDomainsAndSetResult(side);
  } else if (_Observer.HasKeepRemoveCellsSpecification(0)) {
    code = BuildResultWithCellsPacks({1, 0}, polyResult);
  } else {
    code = BuildAndSetResult(*polyResult, side);
  }
  if (code < 0) return E_FAIL;
  // If nothing is left, the faces of the volume have no successors, so all of them are reported as
  // deleted.
  if (!GetResult()) ReportDeletion(_Operands[0]->GetCells(2));
  // Nothing is cleaned without a cut, as no new walls can have come in then, nor on the fast path.
  if (polyResult && GetResult() && !IsOnFastPath()) CleanFullCells();
  return S_OK;
}

// Removes walls inside the matter, and cells inside faces, unless the volume itself already has them.
void ZEOQDPolySplitVolumeTopExt::CleanFullCells() {
  ZEOBody *result = GetResult(), *cleaned = nullptr;
  ZEOQDPolyFullCellInBodyTools tools(*result, GetSoftwareConfiguration());
  tools.AddSourceBodyOfBodyToCheck(_Operands[0]);
  ZEOListPtrZEODomain removed;
  ZEOMapOfPtrToPtr originals;
  // Without a new body there is nothing to exchange, and the result stays as it is.
  if (!tools.CleanFullCellsInBody(cleaned, removed, originals) || !cleaned || cleaned == result) return;
  ZEOListPtrZEOGeometry gone;
  for (const ZEODomain* domain : removed) {
    for (ZEOCell* cell : domain->GetCells()) {
      const int dimension = cell->GetDimension();
      // Only faces and edges on the border are told as gone. Vertices and edges inside the body
      // disappear without an entry.
      const bool isTold = dimension == 2 || (dimension == 1 && cell->IsOnBorder(*result));
      if (isTold && !cleaned->IsHolding(*cell)) gone.Append(cell);
    }
  }
  // The cell tracker's journal needs the same entries as the working journal. Either may be
  // missing.
  for (ZEOKVXJournalList* journal : {GetWorkingJournal(), GetCellTrackerWorkingJournal()}) {
    if (!journal) continue;
    for (ZEOMapOfPtrToPtr::Iterator it(originals); !it.End(); ++it) {
      // In this map, the key is the cell of the cleaned body and the data is the cell it replaces.
      auto* original = static_cast<ZEOCell*>(it.GetData());
      // Only the cell tracker reports where volumes come from.
      if (original->GetDimension() == 3 && journal != GetCellTrackerWorkingJournal()) continue;
      journal->Report(ZEOKVXJournal::Modification, {original}, {static_cast<ZEOCell*>(it.GetKey())});
    }
    // Has to follow the modifications, because it looks up the sources of faces that may be new in
    // the cleaned body.
    ReportNewFreeEdges(*result, *cleaned, originals, *journal);
    if (gone.Size() > 0) journal->ReportDeletion(gone);
  }
  // The former result is removed only now, since the reports above still ask which of its cells
  // are on the border.
  _PolyFactory.Remove(result);
  SetResult(cleaned);
}

// Where a face inside the matter has been removed, an edge may be left with one other face only. It is reported as
// created from the sources of that face.
void ZEOQDPolySplitVolumeTopExt::ReportNewFreeEdges(const ZEOBody& former, const ZEOBody& cleaned,
                                                    const ZEOMapOfPtrToPtr& originals,
                                                    ZEOKVXJournalList& journal) const {
  for (ZEOCell* edge : cleaned.GetCells(1)) {
    ZEOCell* original = edge;
    // A cell that the cleaning didn't replace isn't in the map, so the edge then stands for
    // itself.
    originals.Locate(edge, original);
    const bool isNew = edge->IsOnBorder(cleaned) && !original->IsOnBorder(former);
    // Edges that were on the border before, or that the volume itself holds, aren't new and need
    // no report.
    if (!isNew || _Operands[0]->IsHolding(*edge)) continue;
    ZEOListPtrZEOCell faces;
    ZEOListPtrZEOGeometry sources;
    edge->GetBoundedCells(cleaned, faces, 2);
    // An edge on the border has one face left, so the first one is enough. A face without sources
    // counts as its own source.
    if (faces.Size() > 0) journal.FindFirsts(faces[1], sources, ZEOKVXJournal::OrItself);
    journal.ReportCreation(sources, edge);
  }
}

// The error shows the open wires along which the splitter enters the matter, and their ends.
HRESULT ZEOQDPolySplitVolumeTopExt::FailAsSplitterEndsInside() {
  constexpr const char* failure = "QDPolyInPolySolidSplitBadSplitter_ERR_9233";
  // Gets no journal, as the intersection only illustrates the error and isn't a step of the
  // result.
  ZEOQDPolySubOperator intersect(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, _Operands[0], _Operands[1]);
  });
  // If the places can't be found, the error is still given, only without them. An interruption
  // sets no such error.
  if (TrySubOperator(intersect, 95.0, 99.0) != S_OK) return HasBeenInterrupted() ? E_FAIL : Fail(failure);
  ZEOListPtrZEOBody ends;
  for (ZEODomain* wire : intersect.GetResult()->GetDomains(1)) {
    ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, intersect.GetResult(), wire, nullptr,
                                          ZEOHybPropagateMode(0));
    });
    // A wire whose boundary can't be built adds no ends, but the search goes on with the next one.
    if (TrySubOperator(boundary, 95.0, 99.0) == S_OK) ends.Append(boundary.TakeResult());
  }
  // Without a single end there is nothing to show, so the plain error has to do.
  if (ends.Size() == 0) return Fail(failure);
  // The error takes over the intersection as well, so this comes after the loop that still reads
  // its wires.
  SetPendingError(ZEOQDPolyCreateError({.id = failure}, {{ends, {intersect.TakeResult()}}}));
  return E_FAIL;
}

// If the splitter is closed and lies inside a lump, the piece it cuts out has no cell of the volume's skin. Its lump
// still isn't untouched, so it is taken off that list. Clones that don't copy a whole lump are taken off theirs.
void ZEOQDPolySplitVolumeTopExt::RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched,
                                                          ZEOListPtrZEODomain* unchanged, ZEOListPtrZEODomain* clones) {
  ZEOQDPolyBasicBooleanTopExt::RetrieveUntouchedDomains(operand, untouched, unchanged, clones);
  // Only the volume's list needs this correction; the lists of the splitter stay as the base class
  // fills them.
  if (operand != 0) return;
  // Spares the search through the result if neither list has anything to correct.
  if (untouched.Size() == 0 && !(clones && clones->Size() > 0)) return;
  ZEOListPtrZEODomain full, partial, none;
  // The last list gets the pieces to which the volume contributed no cell, such as one cut out by
  // a closed splitter inside a lump.
  IdentifyResultDomainsByContributionLevel(operand, full, partial, none);
  if (none.Size() > 0 && untouched.Size() > 0) {
    ZEOListPtrZEODomain lumps;
    const ZEOQDPolyFullCellInBodyTools tools(*_Operands[0], GetSoftwareConfiguration());
    tools.RetrieveLumpsContainingForeignDomains(none, lumps);
    for (ZEODomain* lump : lumps) {
      // Positions count from 1, so 0 means that the lump isn't in the list. A lump that holds two
      // such pieces is removed only once.
      if (const int position = untouched.Locate(lump)) untouched.RemoveAt(position);
    }
  }
  // Runs backwards, so a removal doesn't shift the entries still to be checked. Clones and
  // unchanged domains belong together by position and have to be removed in pairs.
  for (int i = clones ? clones->Size() : 0; i > 0; --i) {
    if (full.Locate((*clones)[i])) continue;
    clones->RemoveAt(i);
    if (unchanged) unchanged->RemoveAt(i);
  }
}

// Returns 1 if the cut gave pieces, if nothing is left, or if domains are missing. If a splitter
// misses a volume of three lumps and one lump is removed because of its side, 2 is less than 3 and
// the answer is 1; if all three stay, it is 0.
unsigned char ZEOQDPolySplitVolumeTopExt::GetCutVolumeDiagnosis() {
  const ZEOBody* result = GetResult();
  return _IsCut || !result || result->GetNbDomains() < _Operands[0]->GetNbDomains();
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolySplitVolumeTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(_Operands[0], ZEOChangedInput);
  AddInputBody(_Operands[1], ZEOReadInput);
  // The order has to match the one in which DescribeRecord shares out the cells: to divide, to
  // remove, to keep.
  for (const ZEOListPtrZEOCell* cells : {&options.cellsToDivide, &_FirstSelectedCells, &_SecondSelectedCells}) {
    AddInputObjects(ZEOListPtrZEOIKVXObject(*cells), ZEOFurtherInput);
  }
}

void ZEOQDPolySplitVolumeTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 4);
  record.Short("SplitSide", options.side);
  record.Short("SelectionMode", options.selectionMode);
  record.Boolean("SimplifMode", _SimplifMode, 2);
  DescribeOperandsPersistency(record, 3);
  // Older records only hold cells to divide.
  std::uint64_t nbLeft = recordedCells.Size();
  // On reading, all cells first count as cells to divide. A record of version 3 with five cells
  // has no counts, so it keeps 5, 0 and 0, which adds up to the five cells.
  unsigned int nbToDivide = record.IsReading() ? recordedCells.Size() : options.cellsToDivide.Size(),
               nbToRemove = _FirstSelectedCells.Size(), nbToKeep = _SecondSelectedCells.Size();
  record.UnsignedLong("NbSpecCellsToDivide", nbToDivide, 4);
  record.UnsignedLong("NbCellsToRemove", nbToRemove, 4);
  record.UnsignedLong("NbCellsToKeep", nbToKeep, 4);
  // Adds in 64 bits so that the sum can't wrap around. With two cells and the counts 4294967295, 2
  // and 1, a sum in 32 bits would be 2 and pass, but here it is 4294967298 and doesn't.
  record.Require(std::uint64_t(nbToDivide) + nbToRemove + nbToKeep == nbLeft);
  // The loop below takes cells by position without a check of its own, so it may only run once the
  // counts are known to fit.
  if (!record.IsReading() || !record.IsSound()) return;
  ZEOListPtrZEOCell lists[3];
  int i = 1;
  for (const auto& [list, count] : {std::pair(0, nbToDivide), std::pair(1, nbToRemove), std::pair(2, nbToKeep)}) {
    // With the counts 2, 1 and 1, cells 1 and 2 are to divide, cell 3 is to remove and cell 4 is
    // to keep.
    for (unsigned int k = 0; k < count; ++k) lists[list].Append(recordedCells[i++]);
  }
  options.cellsToDivide = lists[0];
  if (nbToRemove + nbToKeep > 0) SetSelectedCells(lists[1], lists[2]);
}

void ZEOQDPolySplitVolumeTopExt::DumpExt(ZEOKVXOutput& out) {
  // The value is the position in the list of names, so the names have to be in the order of the
  // enum. Other values are printed as numbers.
  const auto writeName = [&](int value, std::initializer_list<const char*> names) {
    if (value >= 0 && value < int(names.size())) {
      out << names.begin()[value] << "\n";
    } else {
      out << kvxsetw(2) << value << " unexpected value !!!\n";
    }
  };
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolySplitVolume      ");
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  out << " Split Side = ";
  writeName(options.side, {" ZEOSplitBothSides", " ZEOSplitPositiveSideOnly", " ZEOSplitNegativeSideOnly"});
  out << " Selection Mode = ";
  writeName(options.selectionMode, {" ZEODynKeepMode", " ZEODynRemoveMode", " ZEODynPositionVsPlaneMode"});
  out << "Simplification Mode = " << ZEOQDPolyTrueFalse(_SimplifMode) << "\n\n";
  const int count = options.cellsToDivide.Size();
  // An empty list means that all cells may be divided, so there is no local mode to describe.
  if (count == 0) return;
  out << "Local Mode : " << count << " input cells to divide have been specified \n\n";
  for (int i = 1; i <= count; ++i) {
    out << "  * Spec Cell to divide [" << i << "]     = " << ZEOQDPolyNameAndTag{options.cellsToDivide[i]} << "\n\n";
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolySplitVolumeTopOper)

using Oper = ZEOQDPolySplitVolumeTopOper;

void Oper::EnableCopyModeForCutting() { GetExtension().options.followsSplitter = 1; }
void Oper::SetListOfSpecCellsToDivide(const ZEOListPtrZEOCell& cells) {
  GetExtension().options.cellsToDivide = cells;
  // ChosenCells reads each entry without a test for null, so nulls have to go here.
  GetExtension().options.cellsToDivide.RemoveNulls();
}
void Oper::SetSelectionMode(ZEODynSelectionMode mode) { GetExtension().options.selectionMode = mode; }
void Oper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}
void Oper::DisableSimplifMode() { GetExtension().DisableSimplifyMode(); }
void Oper::DisableOperandsPersistency() { GetExtension().DisableOperandsPersistency(); }
unsigned char Oper::GetCutVolumeDiagnosis() const { return GetExtension().GetCutVolumeDiagnosis(); }
void Oper::GetUnknownPositionCells(ZEOListPtrZEOCell& cells) const {
  // Adds to the caller's list without emptying it first.
  for (const ZEODomain* domain : GetExtension().GetUntouchedDomains()) cells.Append(domain->GetCells());
}

ZEOQDPolySplitVolumeTopOper* ZEOCreatePolySplitVolumeTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* volume, ZEOBody* splitter, ZEODynSplitType side) {
  if (!factory || !volume || !splitter) return nullptr;
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  const auto isUsable = [&](const ZEOBody* body) {
    return ZEOQDPolyArePolyhedral(body) || ZEOTopBodyTools::IsAStraightBody(configuration, body);
  };
  // The splitter may also be an infinite plane, which the volume can't be. Either body may be
  // straight without being polyhedral.
  if (!isUsable(volume) || !(isUsable(splitter) || ZEOTopBodyTools::GetInfinitePlanarBodySurface(splitter))) {
    return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolySplitVolumeTopOper>(factory, topData, *volume, *splitter, side);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolySplitVolume(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // There must be exactly one volume and one splitter. The chosen cells are in a third list, so
  // they don't disturb this count.
  if (loader.GetChangedInputs().Size() != 1 || loader.GetReadInputs().Size() != 1) return nullptr;
  auto* loaded =
      ZEOCreatePolySplitVolumeTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1),
                                      loader.GetReadInput<ZEOBody>(1), ZEOSplitBothSides);
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolySplitVolumeTopExt&>(loaded->GetPolyOperExtension());
    // Has to be filled before the fields are read, because DescribeRecord checks its counts
    // against this list and takes the cells from it.
    extension.recordedCells = ZEOQDPolyTopLoader::Select<ZEOCell>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
