/*
 * Cuts the shells of one body by another body and keeps the pieces on one side, all pieces, or
 * those chosen by selected cells. Split prepares both operands, runs the polyhedral splitter and
 * hands the pieces to BuildResult, or to the variant for selected cells. BuildResult also settles
 * what becomes of shells that nothing cut. A run that cuts nothing can end with S_FALSE, which is
 * neither a result nor an error. The record and the dump are both fed from `options` and the
 * operand modes.
 */
#include "ZEOQDPolyBasicSplitShellTopExt.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyFullCellInBodyTools.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

HRESULT ZEOQDPolyBasicSplitShellTopExt::Split(short side) {
  ZEOPolyBody* operands[2];
  ZEOPolyBodyOverlayOptions overlay = _OverlayOptions;
  // Wires need at least their own reach as tolerance, even if the caller asks for less. With a
  // threshold of 0.01 and a reach of 0.1, the overlay works with 0.1; with any other cutter it
  // stays at 0.01.
  const double leastTolerance = _Operands[1]->IsHomogeneous(1) ? _Tolerance.ReachOfWiresOnShells() : 0.0;
  overlay.SetOverlayTolerance(std::max(GetContactThreshold(), leastTolerance));
  overlay.SetHalfSpace(options.keepsHalfSpace);
  operands[0] = PrepareOperand(0, ReportsDeletions, ReportsModifications);
  // Within a large threshold, points may be merged in different ways, depending on the numbers of all points. So all
  // faces of the cutter are needed then.
  if (!options.contactThreshold) SetCutter(*_Operands[1], *_Operands[0], overlay.GetEffectiveTolerance());
  // The zeros switch off the reports, so no deletions or modifications are noted for the cutter.
  operands[1] = PrepareOperand(1, 0, 0);
  // A missing first operand is a failure, while a missing second one only means that the cutter
  // doesn't meet the body. With a half space, the side then still decides what stays.
  if (GetPendingError() || !operands[0]) return E_FAIL;
  if (!operands[1]) return options.keepsHalfSpace ? ReportIfNothingStays(BuildResult(nullptr, side)) : S_FALSE;
  const bool isSelected = _Observer.HasKeepRemoveCellsSpecification(0);
  // For a half space, no side is needed if its plane cuts nothing.
  const bool isUndecided = side != 1 && side != -1 && side != 0 && !isSelected;
  if (isUndecided && !options.keepsHalfSpace) return E_FAIL;

  ZEOPolyBodySplitter splitter(overlay);
  for (ZEOPolyBody* operand : operands) splitter.AddOperand(operand);
  if (RunAlgorithm(splitter) < 0) return E_FAIL;
  const bool isOneSide = side == 1 || side == -1;
  // Pieces may be dropped by the splitter only if the side is 1 or -1. For a selection it must
  // deliver all of them, since the cells to keep are picked from them afterwards.
  const int kept = isOneSide ? ZEOQDPolyGetKernelSide(*_Operands[1], side) : int(ZEOPolyBodySplitter::AllPieces);
  ZEORef<ZEOPolyBody> polyResult;
  int status;
  if (splitter.GetResult(polyResult.Out(), status, &_Observer, kept) < 0) return E_FAIL;
  // Solids that touch have one inside, so a sheet in it isn't cut by their walls.
  if (isOneSide && _Operands[1]->GetDimension() == 2) _DividedCells = splitter.GetDividedCells();
  const bool isPlane = ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(_Operands[1]);
  // The order of these checks matters: a cutter that stays outside is no error, and only after
  // that do missing divided cells mean failure. A half space whose plane cuts nothing skips this
  // block and is settled by its side below.
  if (!polyResult && !(options.keepsHalfSpace && isPlane)) {
    if (status == ZEOPolyBodySplitter::StaysOutside) return S_FALSE;
    if (_DividedCells.empty() || isSelected || IsOnFastPath()) return E_FAIL;
    // What is cut lies on the other side as a whole. Other shells may be left.
    return BuildResult(nullptr, side) >= 0 && GetResult() ? S_OK : E_FAIL;
  }
  // An undecided side was let through above only in case the plane cuts nothing, so pieces make it
  // an error here. The fast path must not conclude from a null result that nothing is cut.
  if ((polyResult && isUndecided) || (!polyResult && IsOnFastPath())) return E_FAIL;
  if (IsOnFastPath()) polyResult->SetPart();
  return ReportIfNothingStays(isSelected ? BuildResultWithCellsPacks({1, 0}, polyResult.Get())
                                         : BuildResult(polyResult.Get(), side));
}

// If `polyResult` is null, the splitter is a plane that cuts nothing.
HRESULT ZEOQDPolyBasicSplitShellTopExt::BuildResult(ZEOPolyBody* polyResult, short side) {
  // Removal wins if both options are set.
  _Untouched[0] = options.removesUntouchedDomains ? Untouched::Go
                  : options.keepsHalfSpace        ? Untouched::BySide
                                                  : Untouched::Stay;
  // 0 and selections arrive here too; they become NoSide, so that just 1 and -1 filter anything.
  if (side != 1 && side != -1) side = NoSide;
  if (polyResult) return BuildAndSetResult(*polyResult, side);
  return RemoveUntouchedDomainsAndSetResult(side) < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyBasicSplitShellTopExt::ReportIfNothingStays(HRESULT code) {
  if (code < 0 || GetResult()) return code;
  // Reached only after a success without a result, so a failed run reports no deletions here.
  for (const short dimension : {2, 1}) ReportDeletion(_Operands[0]->GetCells(dimension));
  return code;
}

ZEOBody* ZEOQDPolyBasicSplitShellTopExt::CreateBodyOfFaces(ZEOListPtrZEOCell& innerFaces) {
  ZEOQDPolyFullCellInBodyTools::Faces faces, inner, free;
  ZEOQDPolyFullCellInBodyTools(*_Operands[0], GetSoftwareConfiguration()).GetAllFaces(faces, inner, free);
  // Taken before the lists are joined, because inner faces can't be told from the others in
  // `faces` afterwards.
  innerFaces = inner.cells;
  for (ZEOCell* face : inner.cells) faces.Append(*face, 2);
  faces.Append(free);
  return CreateBodyFromListOfCells(faces);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBasicSplitShellTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(_Operands[0], ZEOChangedInput);
  AddInputBody(_Operands[1], ZEOReadInput);
  AddSelectedCells();
}

void ZEOQDPolyBasicSplitShellTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Fields with a trailing number belong to records from that version on, so a new field needs a
  // version above 5.
  record.Version("iVersion", 5);
  record.Short("SideToKeep", options.side);
  DescribeSelectedCells(record);
  record.Boolean("ExtrapolMode", _ExtrapolOperand[0], 2);
  record.Boolean("LyingOnMode", _LyingOnOperand[1], 2);
  // The length is described only if a threshold is set. Otherwise GetContactThreshold falls back
  // to the overlay tolerance.
  if (record.Optional("SpecContactMode", options.contactThreshold, 2)) {
    record.Length("ContactTol", *options.contactThreshold, 2);
  }
  record.Boolean("SemiSpace", options.keepsHalfSpace, 3);
  DescribeOperandsPersistency(record, 4);
  record.Boolean("_UntouchedShellsRemoveMode", options.removesUntouchedDomains, 5);
}

void ZEOQDPolyBasicSplitShellTopExt::DumpExt(ZEOKVXOutput& out) {
  const auto yesNo = [](bool value) { return value ? " TRUE \n" : " FALSE \n"; };
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolySplitShell      ");
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  out << " Side to Keep for Operand 1 to Split = ";
  ZEOQDPolyDumpSideToKeep(out, options.side);
  out << " Extrapolation Mode = " << yesNo(_ExtrapolOperand[0]) << " LyingOnMode Mode = " << yesNo(_LyingOnOperand[1]);
  ZEOQDPolyDumpContactThreshold(out, options.contactThreshold, GetContactThreshold());
  out << " Half Space Mode = " << yesNo(options.keepsHalfSpace) << " Keep/Remove Mode for Untouched domains = "
      << (options.removesUntouchedDomains ? " REMOVE \n\n" : " KEEP \n\n");
}
