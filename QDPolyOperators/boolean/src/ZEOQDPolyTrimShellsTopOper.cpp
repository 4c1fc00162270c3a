/*
 * Trims two shells by each other and returns what is kept of both as one body. A run first checks
 * that both operands have dimension 2, then either hands them to one arrangement or splits each
 * operand by the other one and joins the pieces. The arrangement may itself fall back to splitting
 * once it has seen its result, so both ways share the sides, the options and the cleared state of
 * the extension. Without any result, an intersection is run only to find the reason for the error.
 * Sides, options and selected cells have to be set before the run; ambiguous cells can be asked
 * for after it.
 */
#include "public/ZEOQDPolyTrimShellsTopOper.h"

#include <algorithm>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCombine.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

class ZEOQDPolyTrimShellsTopExt : public ZEOQDPolyBasicBooleanTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyTrimShellsTopExt, "PolyTrimShells")

  ZEOQDPolyTrimShellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second,
                            short side1, short side2)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, first, second, 0), _Sides{side1, side2} {}

  // Settings made through the operator before the run. The array goes by operand, and a nonzero
  // entry removes the domains of that operand that the other one doesn't touch. isPartial and
  // isOnlyCombined are read only on the way through the arrangement; the splits get just
  // removesUntouched.
  struct Options {
    unsigned char removesUntouched[2] = {0, 0};
    unsigned char isPartial = 0, isOnlyCombined = 0;
  };
  Options options;
  ZEOListPtrZEOCell ambiguousCells;  // of the last run
  // Both flags get the same value here, which is why Combine looks only at the first one, while
  // Split reads the flag of its own operand.
  void SetExtrapolationMode(unsigned char on) { _ExtrapolOperand[0] = _ExtrapolOperand[1] = on; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyBasicBooleanTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched, ZEOListPtrZEODomain* unchanged,
                                ZEOListPtrZEODomain* clones) override;

 private:
  HRESULT Combine();
  // Numbers the four pairs of sides for the arrangement: (-1, -1) gives 1, (-1, 1) gives 2, (1,
  // -1) gives 3 and (1, 1) gives 4. Anything but 1 counts as -1, so Combine has to refuse other
  // values first.
  int GetMode() const { return 1 + 2 * (_Sides[0] == 1) + (_Sides[1] == 1); }
  HRESULT CombineOperands(ZEOPolyBodyCombine& combine, ZEORef<ZEOPolyBody>& polyResult);
  void FindTrimmedFaces(const ZEOPolyBodyCombine& combine);
  HRESULT TakeResultOf(ZEOPolyBody& polyResult);
  HRESULT FailWithoutTrim();
  HRESULT SplitAndJoin();
  HRESULT Split(int operand, bool isSelected, ZEOBody*& piece);
  ZEOListPtrZEOBody GetFaces(const ZEOBody& body, ZEOQDPolyWorkingObjects& working) const;
  ZEOBody* CopyReversed(const ZEOBody& body) const;

  // By operand, 1 or -1 for the arrangement. If cells are selected, the splits get 0 instead, but
  // SplitAndJoin still compares these values to decide on the orientation of the second piece.
  short _Sides[2];
  // By operand: whether some of its faces coincide, like the walls of boxes that touch.
  bool _HasDoubleFaces[2] = {false, false};
  // Faces that were cut, if operands have several domains. A domain with such a face isn't untouched, even if nothing
  // of it is left.
  ZEOSetOfPtr _TrimmedFaces;
};

// ---------------------------------------------------------------------------------------------------------------------
// Both operands together

// Trims both operands in one arrangement, unless cells are selected, a cut has to be made longer, or faces of one
// operand coincide: the arrangement would merge these.
int ZEOQDPolyTrimShellsTopExt::RunOperator() {
  Clear();
  // The results of an earlier run must not leak into this one: Clear is followed by the state that
  // this class adds. With the flags reset, a run that goes straight to SplitAndJoin joins whole
  // pieces instead of single faces.
  ambiguousCells.RemoveAll();
  _HasDoubleFaces[0] = _HasDoubleFaces[1] = false;
  for (const ZEOBody* operand : _Operands) {
    if (operand->GetDimension() != 2) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  // One selected cell on either operand is enough to send both through the splits.
  const bool isSelected = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  const bool isSplit = isSelected || ZEOQDPolyVariables::ZEOQDPolyTrimShells_ForceDecomposeOper;
  return isSplit ? SplitAndJoin() : Combine();
}

HRESULT ZEOQDPolyTrimShellsTopExt::Combine() {
  for (const short side : _Sides) {
    if (side != 1 && side != -1) return E_FAIL;
  }
  ZEOPolyBodyCombine combine(_OverlayOptions);
  ZEORef<ZEOPolyBody> polyResult;
  if (CombineOperands(combine, polyResult) < 0) return E_FAIL;
  // A cut that is too short shows up in two ways: there is no result at all, or cells remain whose
  // side can't be decided. Only with extrapolation is either a reason to start again; otherwise a
  // partial result with ambiguous cells is accepted as it is.
  const bool isToBeExtended = _ExtrapolOperand[0] && (!polyResult || ambiguousCells.Size() > 0);
  // Without a result the flags stay false, so the splits that follow are joined as whole pieces.
  for (const int operand : {0, 1}) _HasDoubleFaces[operand] = polyResult && combine.HasDoubleFaces(operand, GetMode());
  if (isToBeExtended || _HasDoubleFaces[0] || _HasDoubleFaces[1]) {
    // The arrangement has already filled the journals and maybe ambiguousCells. Both are emptied
    // before the splits, which report their own changes; otherwise cells from the abandoned
    // attempt would be listed as ambiguous.
    Clear();
    ambiguousCells.RemoveAll();
    return SplitAndJoin();
  }
  return polyResult ? TakeResultOf(*polyResult) : FailWithoutTrim();
}

// Runs the arrangement and asks for the faces of the chosen mode. The operands are added in the
// order 0, 1, since GetMode counts on it. A code that isn't negative doesn't promise a result:
// polyResult can still be null, which Combine has to check.
HRESULT ZEOQDPolyTrimShellsTopExt::CombineOperands(ZEOPolyBodyCombine& combine, ZEORef<ZEOPolyBody>& polyResult) {
  for (const int operand : {0, 1}) {
    ZEOPolyBody* polyBody = PrepareOperand(operand, ReportsDeletions, ReportsModifications);
    if (!polyBody) return E_FAIL;
    combine.AddOperand(polyBody);
  }
  if (RunAlgorithm(combine) < 0) return E_FAIL;
  FindTrimmedFaces(combine);
  if (!options.isPartial) return combine.GetResult(polyResult.Out(), &_Observer, GetMode());
  ZEORawCollPV undecided;
  const HRESULT partial = combine.GetPartialResult(polyResult.Out(), GetMode(), undecided, &_Observer);
  // An undecided face comes without its operand, so both journals are asked for the cell it stems
  // from. Several such faces can stem from one cell, hence AppendOnce.
  for (void* face : undecided) {
    for (const int operand : {0, 1}) {
      ZEOCell* cell = GetOperandJournal(operand)->GetInitCellFromPolyCell(*static_cast<ZEOPolyCell*>(face));
      if (cell) ambiguousCells.AppendOnce(cell);
    }
  }
  return partial;
}

// Must run after the algorithm and before the result is built, because RetrieveUntouchedDomains
// reads the set. If each operand has a single domain, the set stays empty and the search is saved.
void ZEOQDPolyTrimShellsTopExt::FindTrimmedFaces(const ZEOPolyBodyCombine& combine) {
  _TrimmedFaces.RemoveAll();
  if (_Operands[0]->GetNbDomains() == 1 && _Operands[1]->GetNbDomains() == 1) return;
  ZEORawCollPV trimmed;
  combine.GetTrimmedFaces(trimmed);
  for (void* face : trimmed) {
    for (const int operand : {0, 1}) {
      _TrimmedFaces.Insert(GetOperandJournal(operand)->GetInitCellFromPolyCell(*static_cast<ZEOPolyCell*>(face)));
    }
  }
}

// Corrects the answer of the base class: a domain that it takes for untouched is dropped if one of
// its faces is in _TrimmedFaces. Only the list of untouched domains is filtered; unchanged and
// clones stay as the base class filled them.
void ZEOQDPolyTrimShellsTopExt::RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched,
                                                         ZEOListPtrZEODomain* unchanged, ZEOListPtrZEODomain* clones) {
  ZEOQDPolyBasicBooleanTopExt::RetrieveUntouchedDomains(operand, untouched, unchanged, clones);
  const auto isTrimmed = [this](const ZEOCell* face) { return _TrimmedFaces.Contains(face); };
  // The list counts from 1 and is walked from its end, so that RemoveAt doesn't shift domains that
  // are still to be tested.
  for (int i = untouched.Size(); i > 0; --i) {
    if (std::ranges::any_of(untouched[i]->GetCells(2), isTrimmed)) untouched.RemoveAt(i);
  }
}

// The choice for untouched domains has to be in _Untouched before the result is built. With
// isOnlyCombined, at least one domain of the result must be classed as partial; if full and none
// take them all, the run fails although the body was built.
HRESULT ZEOQDPolyTrimShellsTopExt::TakeResultOf(ZEOPolyBody& polyResult) {
  for (const int operand : {0, 1}) {
    _Untouched[operand] = options.removesUntouched[operand] ? Untouched::Go : Untouched::Stay;
  }
  if (BuildAndSetResult(polyResult, NoSide) < 0) return E_FAIL;
  if (!options.isOnlyCombined) return S_OK;
  ZEOListPtrZEODomain full, partial, none;
  IdentifyResultDomainsByContributionLevel(0, full, partial, none);
  return partial.Size() > 0 ? S_OK : E_FAIL;
}

// Sets an error with the reason: the shells don't meet, or their common wires end inside one of them.
HRESULT ZEOQDPolyTrimShellsTopExt::FailWithoutTrim() {
  // This intersection only serves the diagnosis: it gets top data of its own instead of child
  // data, and neither its journal nor its result is taken over.
  ZEOQDPolySubOperator intersect(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, _Operands[0], _Operands[1]);
  });
  if (RunSubOperator(intersect, 90.0, 95.0) < 0) return E_FAIL;
  ZEOBody* common = intersect.GetResult();
  if (!common) return Fail("TopOpInHybOpBodyNotIntersecting_ERR_6601", "ZEOTopologicalOperators");
  std::vector<EndOfCut> ends[2];
  for (const int operand : {0, 1}) FindEndsInside(*common, operand, ends[operand]);
  // Where an end lies inside both shells, neither has to be longer.
  const std::vector<EndOfCut> inFirst = ends[0];
  std::erase_if(ends[0], [&](const EndOfCut& end) { return IsAmong(ends[1], end.place); });
  std::erase_if(ends[1], [&](const EndOfCut& end) { return IsAmong(inFirst, end.place); });
  ends[0].insert(ends[0].end(), ends[1].begin(), ends[1].end());
  return FailWhereCutsEnd("QDPolyInPolyBodyTrimShells_ERR_9204", ends[0]);
}

// ---------------------------------------------------------------------------------------------------------------------
// One operand after the other

// If one operand has faces that coincide, like boxes that touch, the faces of the other one are joined one by one: each
// box gets its own.
HRESULT ZEOQDPolyTrimShellsTopExt::SplitAndJoin() {
  const bool isSelected = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  // Holds the intermediate bodies, so it has to outlive the join that reads them.
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOBody pieces;
  for (const int operand : {0, 1}) {
    ZEOBody* piece = nullptr;
    if (Split(operand, isSelected, piece) != S_OK) return E_FAIL;
    working.Add(piece);
    // With different sides, one shell keeps the part in front of the other while the second keeps
    // the part behind, as in a subtraction. Turning the second piece lets the orientations agree
    // along the common wires.
    if (operand == 1 && _Sides[0] != _Sides[1]) piece = working.Add(CopyReversed(*piece));
    // The flag of the other operand counts: if the first one has coinciding faces, the piece of
    // the second is taken apart, and the other way round.
    pieces.Append(_HasDoubleFaces[1 - operand] ? GetFaces(*piece, working) : ZEOListPtrZEOBody{piece});
  }
  ZEOQDPolySubOperator join(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, pieces);
  });
  // Stricter than a test for a negative code: S_FALSE from the join is a failure too, since there
  // would be no result to take. The splits have used the progress up to 70.
  if (RunSubOperator(join, 70.0, 100.0) != S_OK) return E_FAIL;
  InsertJournalOf(join);
  SetResult(join.TakeResult());
  return S_OK;
}

// Splits one operand by the whole other operand, not by its piece, so the second split doesn't
// depend on the first. On success the caller gets the piece and has to put it among the working
// objects. The two splits fill the progress from 0 to 35 and from 35 to 70.
HRESULT ZEOQDPolyTrimShellsTopExt::Split(int operand, bool isSelected, ZEOBody*& piece) {
  ZEOListPtrZEOCell toRemove, toKeep;
  GetSelectedCellsOf(*_Operands[operand], toRemove, toKeep);
  ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, _Operands[operand], _Operands[1 - operand],
                                          isSelected ? short(0) : _Sides[operand]);
  });
  if (split) {
    split->SetSelectedCells(toRemove, toKeep);
    // If splitting is forced by the variable, the cut is extended even though extrapolation wasn't
    // asked for.
    split->SetExtrapolationMode(_ExtrapolOperand[operand] ||
                                ZEOQDPolyVariables::ZEOQDPolyTrimShells_ForceDecomposeOper);
    split->SetUntouchedDomainsRemoveMode(options.removesUntouched[operand]);
  }
  const HRESULT code = RunSubOperator(split, 35.0 * operand, 35.0 + 35.0 * operand);
  if (code != S_OK) return code;
  InsertJournalOf(split);
  piece = split.TakeResult();
  return S_OK;
}

// Returns a body for each face.
ZEOListPtrZEOBody ZEOQDPolyTrimShellsTopExt::GetFaces(const ZEOBody& body, ZEOQDPolyWorkingObjects& working) const {
  ZEOListPtrZEOBody faces;
  for (const ZEODomain* domain : body.GetDomains()) {
    // The orientation that the face has in its domain goes with it, so taking the piece apart
    // turns no face.
    for (const auto& [face, orientation] : domain->GetOrientedCells()) {
      ZEOQDPolyOrientedCells alone;
      alone.Append(*face, orientation);
      faces.Append(working.Add(CreateBodyFromListOfCells(alone)));
    }
  }
  return faces;
}

// Returns a body of the same cells with reversed orientations.
ZEOBody* ZEOQDPolyTrimShellsTopExt::CopyReversed(const ZEOBody& body) const {
  ZEOQDPolyOrientedCells turned;
  for (const ZEODomain* domain : body.GetDomains()) turned.Append(*domain, -1);
  return CreateBodyFromListOfCells(turned);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyTrimShellsTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* shell : _Operands) AddInputBody(shell, ZEOChangedInput);
  AddSelectedCells();
}

// Covers the settings of a run only. Ambiguous cells, trimmed faces and the flags for coinciding
// faces are worked out by the run itself.
void ZEOQDPolyTrimShellsTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 4);
  record.Short("SideToKeep1", _Sides[0]);
  record.Short("SideToKeep2", _Sides[1]);
  DescribeSelectedCells(record);
  record.Boolean("ExtrapolOperand0", _ExtrapolOperand[0], 2);
  record.Boolean("ExtrapolOperand1", _ExtrapolOperand[1], 2);
  record.Boolean("_UntouchedShellsRemoveMode0", options.removesUntouched[0], 3);
  record.Boolean("_UntouchedShellsRemoveMode1", options.removesUntouched[1], 3);
  record.Boolean("_PartialResultEnabled", options.isPartial, 4);
  record.Boolean("_KeepOnlyCombinedParts", options.isOnlyCombined, 4);
}

void ZEOQDPolyTrimShellsTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyTrimShells      ");
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  for (const int operand : {0, 1}) {
    out << " Side to Keep for Operand " << operand + 1 << " = ";
    ZEOQDPolyDumpSideToKeep(out, _Sides[operand]);
  }
  // TRUE needs both flags; if just one operand is extended, FALSE is printed.
  out << " Extrapolation Mode = " << (_ExtrapolOperand[0] && _ExtrapolOperand[1] ? " TRUE \n" : " FALSE \n")
      << " Keep/Remove Mode for Untouched domains = " << (options.removesUntouched[0] ? " REMOVE" : " KEEP")
      << " on Operand 1, " << (options.removesUntouched[1] ? " REMOVE" : " KEEP") << " on Operand 2. \n"
      << " Partial Result " << (options.isPartial ? "Enabled. \n" : "Disabled \n") << " Keep only combined parts "
      << (options.isOnlyCombined ? "Enabled. \n" : "Disabled \n");
}

// Ambiguous cells are listed only if there is a result, so a failed run prints none of them here.
void ZEOQDPolyTrimShellsTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyBasicBooleanTopExt::DumpOutputExt(out);
  const ZEOBody* result = GetResult();
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyTrimShellsTopExt", *result);
  if (ambiguousCells.Size() == 0) return;
  out << " There are " << ambiguousCells.Size() << " Ambiguous Cells :\n";
  for (const ZEOCell* cell : ambiguousCells) out << "  * " << ZEOQDPolyNameAndTag{cell} << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyTrimShellsTopOper)

using Oper = ZEOQDPolyTrimShellsTopOper;

void Oper::SetExtrapolationMode(unsigned char on) { GetExtension().SetExtrapolationMode(on); }
void Oper::SetUntouchedDomainsRemoveMode(unsigned char first, unsigned char second) {
  GetExtension().options.removesUntouched[0] = first;
  GetExtension().options.removesUntouched[1] = second;
}
// Switches the partial result on for good; there is no call to take it back. The argument only
// decides whether a result without combined domains is refused.
void Oper::EnablePartialResult(unsigned char onlyCombined) {
  GetExtension().options.isPartial = 1;
  GetExtension().options.isOnlyCombined = onlyCombined;
}
// Fails unless partial results were enabled. The cells are added to what the list already holds.
// After a run that ended with the splits nothing is added, yet the code is S_OK.
HRESULT Oper::GetAmbiguousCells(ZEOListPtrZEOCell& cells) const {
  if (!GetExtension().options.isPartial) return E_FAIL;
  cells.Append(GetExtension().ambiguousCells);
  return S_OK;
}
void Oper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}

// Returns null unless both bodies are polyhedral, so callers have to test the pointer. The
// dimension is checked only when the operator runs.
Oper* ZEOCreatePolyTrimShellsTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* first, ZEOBody* second,
                                     short side1, short side2) {
  if (!ZEOQDPolyArePolyhedral(first, second)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *first, *second, side1, side2);
}

// Rebuilds the operator from a stream with both sides at 0. The cells among the read inputs are
// all handed over as the first list, the one for cells to remove, before the loader finishes. A
// null operator is passed on to Finish as well.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyTrimShells(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* loaded =
      ZEOCreatePolyTrimShellsTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1),
                                     loader.GetChangedInput<ZEOBody>(2), 0, 0);
  if (loaded) loaded->GetPolyOperExtension().SetSelectedCells(loader.Select<ZEOCell>(loader.GetReadInputs()), {});
  return loader.Finish(loaded);
}
