/*
 * Trims two wires by each other and joins what is kept of them to one wire body. Without a
 * support, the common points of the wires are computed once and both wires are split at them; with
 * a support, each wire is split directly by the other one on that body. Both ways gather the
 * pieces in the same list and end in the same join, which sets a result only if there are two
 * pieces. Progress runs from 0 to 30 for the points, to 50 and 70 for the splits and to 100 for
 * the join. The journal of each successful step is inserted in that order, so that changes can be
 * followed from the input wires to the result.
 */
#include "public/ZEOQDPolyTrimWiresTopOper.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"
#include "public/ZEOQDPolySplitWireTopOper.h"

namespace {

// What is left of the wires. The bodies are removed at the end of the run.
struct Pieces {
  ZEOListPtrZEOBody bodies;
  ZEOQDPolyWorkingObjects working;
  // Registers the body for removal and lists it in one step, so no piece can be joined without
  // being cleaned up later.
  void Append(ZEOBody* body) { bodies.Append(working.Add(body)); }
};

// Base of both operators.
class TrimWires : public ZEOQDPolyOperTopExt {
 public:
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 protected:
  TrimWires(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second, ZEOBody* support,
            short side1, short side2)
      : ZEOQDPolyOperTopExt(factory, topData), _Wires{&first, &second}, _Support(support), _Sides{side1, side2} {}

  // Takes over the result of the split. Returns 1 if there is none.
  HRESULT TakePiece(ZEOQDPolySubOperator<ZEOQDPolySplitWireTopOper>& split, int wire, Pieces& pieces);
  // Joins both pieces to the result. Does nothing if there is only one piece.
  void Join(const Pieces& pieces);

  ZEOBody* const _Wires[2];
  // Null for the operator without a support. The inputs and the dump depend on this.
  ZEOBody* const _Support;
  short _Sides[2];
};

}  // namespace

// Accepts exact wires beside polyhedral ones, and selected cells in place of sides.
class ZEOQDPolyTrimWiresTopExt : public TrimWires {
  ZEO_POLY_EXTENSION(ZEOQDPolyTrimWiresTopExt, "PolyTrimWires")

  ZEOQDPolyTrimWiresTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second,
                           short side1, short side2)
      : TrimWires(factory, topData, first, second, nullptr, side1, side2) {}

  int RunOperator() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  HRESULT Split(int wire, ZEOBody& points, Pieces& pieces);
  HRESULT SplitExactWire(ZEOBody& wire, ZEOBody& points, short side, const ZEOListPtrZEOCell (&selected)[2],
                         Pieces& pieces);
};

// Needs no separate intersection, as the split on the support takes the other wire itself.
class ZEOQDPolyTrimWiresOnSupportTopExt : public TrimWires {
  ZEO_POLY_EXTENSION(ZEOQDPolyTrimWiresOnSupportTopExt, "PolyTrimWiresOnSupport")

  ZEOQDPolyTrimWiresOnSupportTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first,
                                    ZEOBody& second, ZEOBody& support, short side1, short side2)
      : TrimWires(factory, topData, first, second, &support, side1, side2) {}

  int RunOperator() override;
};

// ---------------------------------------------------------------------------------------------------------------------
// The runs

HRESULT TrimWires::TakePiece(ZEOQDPolySubOperator<ZEOQDPolySplitWireTopOper>& split, int wire, Pieces& pieces) {
  const HRESULT code = RunSubOperator(split, 30.0 + 20 * wire, 50.0 + 20 * wire);
  if (code < 0 || !split.GetResult()) return code;
  InsertJournalOf(split);
  pieces.Append(split.TakeResult());
  return S_OK;
}

// Has no return code: if the join fails, no result is set here, and the callers notice only an
// interruption.
void TrimWires::Join(const Pieces& pieces) {
  if (pieces.bodies.Size() < 2) return;
  ZEOQDPolySubOperator join(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinWiresTopOper(&_PolyFactory, topData, pieces.bodies);
  });
  if (TrySubOperator(join, 70.0, 100.0) != S_OK) return;
  InsertJournalOf(join);
  SetResult(join.TakeResult());
  // Wires may share edges: an edge that one wire lost may still belong to the other one.
  for (ZEOKVXJournalList* journal : {GetWorkingJournal(), GetCellTrackerWorkingJournal()}) {
    if (journal) journal->ForgetObjects(ZEOListPtrZEOGeometry(GetResult()->GetCells(1)));
  }
}

int ZEOQDPolyTrimWiresTopExt::RunOperator() {
  Clear();
  for (const ZEOBody* wire : _Wires) {
    if (wire->GetDimension() != 1) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  // This operator also finds the ends of the parts that the wires have in common.
  ZEOQDPolySubOperator intersect(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyIntersectWiresByShellTopOper(&_PolyFactory, topData, _Wires[0], _Wires[1]);
  });
  // Both wires are set in turn, as the loop runs over operand numbers 1 and 2 while the arrays
  // here count from 0.
  for (const int operand : {1, 2}) {
    if (intersect) intersect->SetLyingOnOperand(0, operand);
  }
  if (TrySubOperator(intersect, 0.0, 30.0) != S_OK) {
    // An interrupted run also ends up here, so this is tested first; otherwise the user's stop
    // would be reported as invalid input.
    if (HasBeenInterrupted()) return E_FAIL;
    return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  }
  InsertJournalOf(intersect);
  // The body stays with the intersect operator, since its result is read and not taken. That
  // operator must therefore live until both splits are done.
  ZEOBody& points = *intersect.GetResult();
  Pieces pieces;
  HRESULT code = S_OK;
  for (const int wire : {0, 1}) {
    // Only a negative code stops the loop. S_FALSE from the first wire means that its piece is
    // missing, and the second wire is still split.
    if (code >= 0) code = Split(wire, points, pieces);
  }
  if (code >= 0) Join(pieces);
  // The points are an intermediate body, but the inserted journal of the intersection mentions
  // them. Reporting their vertices as deleted closes these entries, and this happens after a
  // failed split too.
  ReportDeletion(points.GetCells(0));
  return code < 0 || HasBeenInterrupted() ? E_FAIL : S_OK;
}

// Chooses the split by the kind of wire, as the one at vertices is used for polyhedral wires only.
// Both kinds get the same points, side and selection.
HRESULT ZEOQDPolyTrimWiresTopExt::Split(int wire, ZEOBody& points, Pieces& pieces) {
  ZEOListPtrZEOCell selected[2];  // selected cells of this wire: to remove, to keep
  GetSelectedCellsOf(*_Wires[wire], selected[0], selected[1]);
  // The selection on either wire counts: if only the first has selected cells, the second is split
  // with side 0 as well and its own two lists are empty.
  const bool isSelected = _FirstSelectedCells.Size() + _SecondSelectedCells.Size() > 0;
  const short side = isSelected ? short(0) : _Sides[wire];
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(_Wires[wire])) {
    return SplitExactWire(*_Wires[wire], points, side, selected, pieces);
  }
  ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitWireByVtxTopOper(&_PolyFactory, topData, _Wires[wire], &points, side);
  });
  if (split) split->SetSelectedCells(selected[0], selected[1]);
  return TakePiece(split, wire, pieces);
}

// Splits an exact wire, for which the sides have the opposite sign. If the split fails, the piece is only left out.
HRESULT ZEOQDPolyTrimWiresTopExt::SplitExactWire(ZEOBody& wire, ZEOBody& points, short side,
                                                 const ZEOListPtrZEOCell (&selected)[2], Pieces& pieces) {
  // A local object, because the split writes to its journal and that is read after the run. On the
  // early returns this journal is dropped and the main one stays unchanged.
  ZEOTopData topData = MakeChildTopData();
  // Side 0 uses the overload without a side, so the selected cells decide. Otherwise the sign is
  // turned: to keep side 1, this split is given -1.
  const ZEORef split(side == 0 ? ZEOPQDCreateTopSplit(&_PolyFactory, &topData, &wire, &points, nullptr)
                               : ZEOPQDCreateTopSplit(&_PolyFactory, &topData, &wire, -side, &points, nullptr));
  if (!split) return S_FALSE;
  if (selected[0].Size() + selected[1].Size() > 0) split->SetSelectedCells(selected[0], selected[1]);
  ZEOBody* piece = nullptr;
  ZEORef<ZEOError> error;
  // The error stays in the local variable and isn't passed on. S_FALSE lets the run go on, but
  // Join then finds fewer than two pieces and sets no result.
  if (RunOperAndGetResult(*split, piece, error.Out(), 0) != S_OK) return S_FALSE;
  InsertJournal(topData.GetJournal());
  pieces.Append(piece);
  return S_OK;
}

// If the wires don't cross, the first split sets the error.
int ZEOQDPolyTrimWiresOnSupportTopExt::RunOperator() {
  Clear();
  Pieces pieces;
  for (const int wire : {0, 1}) {
    ZEOQDPolySubOperator split(MakeChildTopData(), [&](ZEOTopData* topData) {
      // Each wire is split by the other input wire and not by its piece, so the second split still
      // sees the full first wire.
      return ZEOCreatePolySplitWireOnSupportTopOper(&_PolyFactory, topData, _Wires[wire], _Wires[1 - wire], _Support,
                                                    _Sides[wire]);
    });
    // A negative code ends the run before the second split or the join. S_FALSE passes, and Join
    // then does nothing for lack of a second piece.
    if (TakePiece(split, wire, pieces) < 0) return E_FAIL;
  }
  Join(pieces);
  return HasBeenInterrupted() ? E_FAIL : S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Records and dumps

void TrimWires::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* wire : _Wires) AddInputBody(wire, ZEOChangedInput);
  AddSelectedCells();
  if (_Support) AddInputBody(_Support, ZEOReadInput);
}

void TrimWires::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  record.Short("SideToKeep1", _Sides[0]);
  record.Short("SideToKeep2", _Sides[1]);
}

// Adds the selected cells to the common part; the operator on a support records just the version
// and the sides.
void ZEOQDPolyTrimWiresTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  TrimWires::DescribeRecord(record);
  DescribeSelectedCells(record);
}

void TrimWires::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, _Support ? "#     ZEOQDPolyTrimWiresOnSupport      " : "#     ZEOQDPolyTrimWires      ",
                       GetSoftwareConfiguration());
  out << "  * WireBody 1 = " << ZEOQDPolyNameAndTag{_Wires[0]}
      << "\n  * WireBody 2 = " << ZEOQDPolyNameAndTag{_Wires[1]} << "\n";
  if (_Support) out << "  * SupportBody = " << ZEOQDPolyNameAndTag{_Support} << "\n";
  // Pairs each title with a reference to its list, so that one loop prints both without copying
  // them. An empty list prints no title.
  const struct {
    const char* title;
    const ZEOListPtrZEOCell& cells;
  } selections[] = {{" Cells to Remove : \n", _FirstSelectedCells}, {" Cells to Keep : \n", _SecondSelectedCells}};
  for (const auto& [title, cells] : selections) {
    if (cells.Size() > 0) out << title;
    // Ranks start at 1, as the lists do.
    for (int rank = 1; rank <= cells.Size(); ++rank) {
      out << "  * Cell [" << kvxsetw(2) << rank << "] : " << ZEOQDPolyNameAndTag{cells[rank]} << "\n";
    }
  }
  for (const int wire : {0, 1}) {
    out << (wire == 0 ? " Side to Keep for Operand 1 = " : " Side to Keep for Operand 2 = ");
    ZEOQDPolyDumpSideToKeep(out, _Sides[wire]);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operators

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyTrimWiresTopOper)
ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyTrimWiresOnSupportTopOper)

void ZEOQDPolyTrimWiresTopOper::SetSelectedCells(ZEOListPtrZEOCell& cellsToRemove, ZEOListPtrZEOCell& cellsToKeep) {
  GetExtension().SetSelectedCells(cellsToRemove, cellsToKeep);
}

ZEOQDPolyTrimWiresTopOper* ZEOCreatePolyTrimWiresTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* first,
                                                         ZEOBody* second, short side1, short side2) {
  // At least one wire has to be polyhedral; two exact wires are refused here.
  if (!ZEOQDPolyArePolyhedral(first) && !ZEOQDPolyArePolyhedral(second)) return nullptr;
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  for (const ZEOBody* wire : {first, second}) {
    unsigned char isInfinite = 0;
    if (!wire) return nullptr;
    if (ZEOQDPolyArePolyhedral(wire)) continue;
    // The exact wire must be suitable for the polyhedral operators and finite. For a polyhedral
    // first and an exact second wire, the loop skips the first and tests only the second; an
    // infinite line gives null even if it is compliant.
    if (!ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, wire, &isInfinite) || isInfinite) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyTrimWiresTopOper>(factory, topData, *first, *second, side1, side2);
}

// Stricter than the operator without a support: all three bodies have to be polyhedral, so an
// exact wire gives null here.
ZEOQDPolyTrimWiresOnSupportTopOper* ZEOCreatePolyTrimWiresOnSupportTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* first, ZEOBody* second,
                                                                           ZEOBody* support, short side1, short side2) {
  for (const ZEOBody* body : {first, second, support}) {
    if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyTrimWiresOnSupportTopOper>(factory, topData, *first, *second, *support,
                                                                        side1, side2);
}

// Both sides are passed as 0 and the cells among the read inputs as cells to remove. The selection
// is set only if the operator could be created, and Finish gets the pointer in either case.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyTrimWires(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* loaded =
      ZEOCreatePolyTrimWiresTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1),
                                    loader.GetChangedInput<ZEOBody>(2), 0, 0);
  if (loaded) loaded->GetPolyOperExtension().SetSelectedCells(loader.Select<ZEOCell>(loader.GetReadInputs()), {});
  return loader.Finish(loaded);
}
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyTrimWiresOnSupport(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyTrimWiresOnSupportTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1), loader.GetChangedInput<ZEOBody>(2),
      loader.GetReadInput<ZEOBody>(1), 0, 0));
}
