#include "ZEOQDPolyBodyBooleanTopExt.h"

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyBoolean.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

ZEOQDPolyBodyBooleanTopExt::ZEOQDPolyBodyBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                       ZEOBody& first, ZEOBody& second, unsigned char volumicMode,
                                                       const Kind& kind)
    : ZEOQDPolyBasicBooleanTopExt(factory, topData, first, second, volumicMode),
      _Kind(kind),
      _ForcePartitioning(ZEOQDPolyVariables::ZEOQDPolyBoolean_ForcePartitioning != 0) {}

// Most tools touch only a few of many faces. So the operation is tried with these alone first.
int ZEOQDPolyBodyBooleanTopExt::RunOperator() {
  if (!MayLeaveOutFaces()) return Combine();
  const ZEODynBooleanType type = _Kind._BooleanType;
  const bool isBySurface = _Operands[1]->GetDimension() == 2;  // on which side untouched solids lie is found later
  ZEOQDPolyBodyPart::Turn first, second;
  if (type == ZEOBoolUnion) first.outside = second.outside = 1;
  if (type == ZEOBoolIntersection && !isBySurface) first.inside = second.inside = 1;
  if (type == ZEOBoolRemoval && !isBySurface) first.outside = 1;
  if (type == ZEOBoolRemoval || isBySurface) second.inside = -1;  // both may cut something out
  if (_VolumeJournalMode || GetCellTrackerWorkingJournal()) {
    // If a solid lies inside another one, the run must contain both to find the sources of the resulting volume.
    second.inside = ZEOQDPolyBodyPart::Turn::Unknown;
    if (type != ZEOBoolRemoval) first.inside = second.inside;
  }
  return RunFastPathFirst({*_Operands[0], first}, {*_Operands[1], second}, _OverlayOptions.GetEffectiveTolerance(),
                          [this] { return Combine(); });
}

// Returns whether the run may use only the faces that the other body touches. It can't if inner walls or selected cells
// are requested.
bool ZEOQDPolyBodyBooleanTopExt::MayLeaveOutFaces() const {
  return _VolumicMode && _SimplifMode && !_ForcePartitioning && _FirstSelectedCells.Size() == 0 &&
         _SecondSelectedCells.Size() == 0;
}

int ZEOQDPolyBodyBooleanTopExt::Combine() {
  Clear();
  // A surface cuts off everything on its other side, touched or not.
  const bool isBySurface = _Operands[1]->GetDimension() == 2;
  _Untouched[0] = isBySurface ? Untouched::BySide : Untouched::Ignored;
  const short side = !isBySurface ? NoSide : _Kind._BooleanType == ZEOBoolIntersection ? ZEOSideLeft : ZEOSideRight;

  ZEOPolyBody* first = PrepareOperand(0, ReportsDeletions, ReportsModifications);
  ZEOPolyBody* second = PrepareOperand(1, ReportsDeletions && !_Kind._ClippingContext, ReportsModifications);
  if (AreApart()) {
    if (!isBySurface) _Untouched[0] = _Untouched[1] = Untouched::Stay;
    return RemoveUntouchedDomainsAndSetResult(side) < 0 ? E_FAIL : GetResult() ? S_OK : ReportEmptyResult();
  }
  // An infinite operand that misses the other one lies on one side of it. If that were kept, the result would be
  // infinite.
  if (!first && _Operands[0]->IsInfinite() && !GetPendingError()) {
    ZEOListPtrZEODomain kept = _Operands[0]->GetDomains();
    if (!isBySurface && _Kind._BooleanType == ZEOBoolIntersection) kept.RemoveAll();
    if (isBySurface && KeepDomainsOnSide(kept, side) < 0) return E_FAIL;
    if (kept.Size() == 0) return ReportEmptyResult();
  }
  if (GetPendingError() || !first || !(second || isBySurface)) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  ZEORef<ZEOPolyBody> polyResult;
  if (second && RunPolyhedralBoolean(first, second, polyResult) < 0) return E_FAIL;
  if (!polyResult && IsOnFastPath()) return E_FAIL;
  const HRESULT code = polyResult ? BuildAndSetResult(*polyResult, side) : RemoveUntouchedDomainsAndSetResult(side);
  if (code < 0) return E_FAIL;
  return GetResult() ? S_OK : ReportEmptyResult();
}

// Even if the surfaces don't meet, solids may lie inside the other body, and then some of them aren't kept.
void ZEOQDPolyBodyBooleanTopExt::RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched,
                                                          ZEOListPtrZEODomain* unchanged, ZEOListPtrZEODomain* clones) {
  ZEOQDPolyBasicBooleanTopExt::RetrieveUntouchedDomains(operand, untouched, unchanged, clones);
  const ZEOQDPolyOperBodyJournal* journal = GetOperandJournal(operand);
  if (AreApart() && !journal->GetPart()->IsBySurface()) untouched = journal->GetPart()->GetStayingSolids();
}

HRESULT ZEOQDPolyBodyBooleanTopExt::RunPolyhedralBoolean(ZEOPolyBody* first, ZEOPolyBody* second,
                                                         ZEORef<ZEOPolyBody>& result) {
  ZEOPolyBodyOverlayOptions options = _OverlayOptions;
  if (_ForcePartitioning) options.SetKeepDividing(2, true);
  ZEOPolyBodyBoolean boolean(GetOverlayTolerance());
  boolean.SetOptions(options);
  boolean.SetKeepOnlyWallsOfOperands(_KeepDividingSet && !_ForcePartitioning);
  boolean.AddOperand(first);
  boolean.AddOperand(second);
  const HRESULT code = RunAlgorithm(boolean, _Kind._BooleanType, result.Out(), &_Observer);
  _DividedCells = boolean.GetDividedCells();
  return boolean.EndsInside() ? Fail("TopObInBoolIncompleteSplit_ERR_4500", "ZEOTopologicalObjects") : code;
}

// An empty result is valid, except for a union.
HRESULT ZEOQDPolyBodyBooleanTopExt::ReportEmptyResult() {
  if (_Kind._BooleanType == ZEOBoolUnion || ZEOQDPolyVariables::ZEOQDPolyBoolean_ForceErrorIfNullResult) return E_FAIL;
  const int nbReported = _Kind._ClippingContext ? 1 : 2;
  for (int operand = 0; operand < nbReported; ++operand) {
    ReportDeletion(_Operands[operand]->GetCells(2));
  }
  return S_OK;
}

void ZEOQDPolyBodyBooleanTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(_Operands[0], ZEOChangedInput);
  AddInputBody(_Operands[1], _Kind._ClippingContext ? ZEOReadInput : ZEOChangedInput);
}

void ZEOQDPolyBodyBooleanTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 29, "#     ZEOQDPolyBodyBoolean     ");
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  out << " Boolean Operation Type = ";
  if (_Kind._BooleanType >= ZEOBoolUnion && _Kind._BooleanType <= ZEOBoolRemoval) {
    constexpr const char* names[] = {" UNION\n", " INTERSECTION\n", " REMOVAL\n"};
    out << names[_Kind._BooleanType - ZEOBoolUnion];
  } else {
    out << " UNEXPECTED VALUE :" << kvxsetw(2) << _Kind._BooleanType << "\n";
  }
  out << "Clipping Context = " << ZEOQDPolyTrueFalse(_Kind._ClippingContext) << "\n\n";
  out << "Simplification Mode = " << ZEOQDPolyTrueFalse(_SimplifMode) << "\n\n";
  out << "Partitioning Mode = " << ZEOQDPolyTrueFalse(_ForcePartitioning) << "\n\n";
  out << "Volume Journal Mode = " << ZEOQDPolyTrueFalse(_VolumeJournalMode) << "\n\n\n";
}

void ZEOQDPolyBodyBooleanTopExt::Kind::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 6);
  record.Short("BooleanOperationType", _BooleanType);
  record.Boolean("ClippingContext", _ClippingContext, 2);
}

void ZEOQDPolyBodyBooleanTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  _Kind.DescribeRecord(record);
  record.Boolean("SimplifMode", _SimplifMode, 3);
  DescribeOperandsPersistency(record, 4);
  record.Switch("ForcePartitioning", _ForcePartitioning, 5);
  record.Boolean("VolumeJournalMode", _VolumeJournalMode, 6);
}
