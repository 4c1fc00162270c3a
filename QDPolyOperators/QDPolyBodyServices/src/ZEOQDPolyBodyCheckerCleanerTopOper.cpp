/*
 * Checks a body and, if it is invalid, tries to deliver a corrected one. The run goes from the
 * cheapest step to the most costly: check, regroup the cells into new domains, repair the
 * polyhedral image and build a new body from it. S_FALSE from a step means that the body is still
 * invalid and hands over to the next one, while S_OK or a failure ends the chain. The error list
 * is shared by all steps, and a step that succeeds empties it. The operator class at the end sets
 * options and reads results, and the load function creates an operator again from a record.
 */
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

#include <algorithm>
#include <atomic>

#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"
#include "QDPolyBodyServices/ZEOQDPolyGeoPolyBodyHolder.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRepair.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyTransaction.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"
#include "public/ZEOQDPolyBodyChecker.h"

class ZEOQDPolyBodyCheckerCleanerTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyCheckerCleanerTopExt, "PolyBodyCheckerCleaner")

  ZEOQDPolyBodyCheckerCleanerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyWrappingOperTopExt(factory, topData), _Body(body) {}

  // The options survive Clear, which each run calls first, so they hold for repeated runs. The sag
  // is passed to the repair only while hasSag is set, and its initial -1.0 is never used there.
  struct Options {
    unsigned char heals = 1;
    unsigned char hasSag = 0;
    double sag = -1.0;
    unsigned char removesSolids = 0;
  };
  Options options;

  void EnableCanonicityOnPolyBody() { _CanonicityTransfer = 1; }
  void SetMeshOriVsSurfacicShell(short orientation) { _MeshOriVsSurfacicShell = orientation; }

  const ZEOListPtrZEOQDPolyAnomaly& GetErrors() const { return _Errors; }
  const ZEOListPtrZEOQDPolyAnomaly& GetWarnings() const { return _Warnings; }
  ZEOGeoPolyBody* GetGeoPolyBodyOperand() { return _Operand.HandOver(); }
  ZEOGeoPolyBody* GetGeoPolyBodyOutput() { return _Output.HandOver(); }
  void GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const;

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 protected:
  ~ZEOQDPolyBodyCheckerCleanerTopExt() override;

 private:
  // Return 0 if the body is valid now, 1 if it isn't, and E_FAIL if that can't be determined.
  HRESULT CheckBody();
  HRESULT CreateDomains();
  HRESULT HealBody();
  HRESULT RepairPolyBody(ZEOPolyBody& polyBody);
  void ReportCellsWithoutImage();

  ZEOBody& _Body;
  ZEOPolyBody* _PolyBody = nullptr;  // image of the body; owned by its operand journal
  // Filled while the operand is prepared. A cell of the body that doesn't appear among its values
  // has no polyhedral image.
  ZEOMapOfPtrToPtr _CellMap;         // from polyhedral cells to those of the body
  ZEOQDPolyGeoPolyBodyHolder _Operand;
  ZEOQDPolyGeoPolyBodyHolder _Output;
  // Holds a reference to each anomaly. It is emptied when the domains are created again or the
  // repair succeeds, so what is left after a run hasn't been corrected.
  ZEOListPtrZEOQDPolyAnomaly _Errors;
  ZEOListPtrZEOQDPolyAnomaly _Warnings;
};

// The lists hold references taken when the checker handed over its anomalies, and these must be
// given back.
ZEOQDPolyBodyCheckerCleanerTopExt::~ZEOQDPolyBodyCheckerCleanerTopExt() {
  ZEOQDPolyAnomaly::ReleaseList(_Errors);
  ZEOQDPolyAnomaly::ReleaseList(_Warnings);
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyCheckerCleanerTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyBodyCheckerCleanerTopExt::RunOperator");
  HRESULT code = CheckBody();
  // This step runs even with healing switched off, so such a run can still deliver a new body.
  if (code == S_FALSE) code = CreateDomains();
  if (code == S_FALSE && options.heals) code = HealBody();
  // If the domains could be created again, the list is empty and no error is raised. With healing
  // off and an error of another kind, the steps leave S_FALSE, the list is still filled and the
  // run ends with E_FAIL.
  if (!options.heals && _Errors.Size() > 0) {
    ZEOError* error = nullptr;
    ZEOQDPolyAnomaly::BuildError(_Errors, GetSoftwareConfiguration(), "QDPolyInPolyBodyCheckerCleaner_ERR_9209",
                                 "QDPolyInPolyBodyCheckerCleaner_InvalidInput_ERR_9229", error);
    SetPendingError(error);
  }
  // Only negative codes count as failure, so S_FALSE alone wouldn't fail the run. The pending
  // error does that.
  return GetPendingError() || code < 0 ? E_FAIL : S_OK;
}

void ZEOQDPolyBodyCheckerCleanerTopExt::Clear() {
  ZEOQDPolyWrappingOperTopExt::Clear();
  // The journal owns this body, so the pointer is only dropped, not released.
  _PolyBody = nullptr;
  _CellMap.RemoveAll();
  _Operand.Set(nullptr);
  _Output.Set(nullptr);
  ZEOQDPolyAnomaly::ReleaseList(_Errors);
  ZEOQDPolyAnomaly::ReleaseList(_Warnings);
}

HRESULT ZEOQDPolyBodyCheckerCleanerTopExt::CheckBody() {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyBodyCheckerCleanerTopExt::_CheckBody");
  // Results of an earlier run must go first, or old errors would mix with new ones and old cells
  // would stay in the map.
  Clear();
  ZEOQDPolyOperBodyJournal* journal = nullptr;
  // If no operand can be prepared, the operand holder stays empty and the checker still runs on
  // the body itself.
  if (PreparePolyBodyOperand(_Body, ReportsDeletions, ReportsModifications, _PolyBody, journal, nullptr, &_CellMap)) {
    _Operand.Set(ZEOQDPolyOperUtil::ConvertPolyBodyToGeoPolyBody(_PolyBody, &_PolyFactory, GetSoftwareConfiguration()));
  }
  const unsigned char freezeMode = GetTopOperator()->GetFreezeMode() == 1;
  QDPOLYTRA("FreezeMode %s\n", ZEOQDPolyTrueFalse(freezeMode));

  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(
      ZEOCreateQDPolyBodyChecker(&_PolyFactory, GetSoftwareConfiguration(), &_Body));
  if (!checker) return E_FAIL;
  // Meshes are checked only from a certain version level on and without the global switch.
  // Otherwise the check is confined to the topology, and a missing polyhedral body isn't a failure
  // at this stage.
  const bool areMeshesChecked =
      CheckVersioningLevel(ZEOKVXVersionLevel_PolyTessBody_IsZEOBodyReady) && !ZEOQDPolyVars::qdpolyforcek2;
  checker->SetFreezeMode(freezeMode);
  checker->SetCheckLevel(areMeshesChecked ? ZEOQDPolyBodyChecker::IsZEOBodyReady : ZEOQDPolyBodyChecker::CheckTopo);
  // The polyhedral body and the cell map belong together and must be set before the run.
  checker->SetGeoPolyBody(_Operand.Get(), &_CellMap);
  checker->Run();
  if (checker->IsBodyValid()) {
    // Without a polyhedral body, the meshes can't be checked.
    if (areMeshesChecked && !_PolyBody && _Body.GetNbDomains() > 0) return E_FAIL;
  } else {
    // Both calls add references, which the two lists keep until they are released. For a valid
    // body the lists stay empty, so its warnings aren't passed on.
    checker->GetErrors(_Errors);
    checker->GetWarnings(_Warnings);
  }
  // The error list decides, not the validity: an invalid body that only has warnings gives S_OK
  // and isn't corrected.
  return _Errors.Size() > 0 ? S_FALSE : S_OK;
}

// Creates lumps or shells again if they aren't connected, or if they are connected to others.
HRESULT ZEOQDPolyBodyCheckerCleanerTopExt::CreateDomains() {
  constexpr const char* Label = "ZEOQDPolyBodyCheckerCleanerTopExt::_CreateDomains";
  short dimension = -1;
  unsigned char isHomogeneous = 0;
  _Body.GetHighestDimension(dimension, isHomogeneous);
  // This runs only after the check has found errors, so the list isn't empty and the test can't
  // succeed by default. A single error of another kind leaves the body to the repair.
  const bool areDomainsWrong = std::all_of(_Errors.begin(), _Errors.end(), [](const ZEOQDPolyAnomaly* error) {
    return error->HasError(ZEOQDPolyAnomaly::DomainConnection);
  });
  // The regrouping needs cells of one dimension, so a mixed body is left to the repair as well.
  if (!isHomogeneous || !areDomainsWrong) {
    QDPOLYTRA("%s Some errors differ from high level domain invalid connection - Not CreateBodyFromListOfCells\n",
              Label);
    return S_FALSE;
  }
  QDPOLYTRA("%s All errors about high level domains invalid connection - Calling CreateBodyFromListOfCells\n", Label);
  ZEOQDPolyOrientedCells cells;
  for (const ZEODomain* domain : _Body.GetDomains()) cells.Append(*domain);
  // Holds the new body until it is released, so the early return below doesn't leak it.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(CreateBodyFromListOfBodyCells(_Body, cells));
  const int nbDomains = body ? body->GetNbDomains() : 0;
  // An unchanged number of domains counts as no progress. One shell made of two separate parts
  // gives 2 domains and is accepted, while a body that goes from 3 to 3 stays invalid and moves on
  // to the repair.
  if (nbDomains == 0 || nbDomains == _Body.GetNbDomains()) {
    QDPOLYTRA("%s CreateBodyFromListOfCells failure - CreateDomainsBody %s - CreatedDomains %d\n", Label,
              ZEOQDPolyTrueFalse(body != nullptr), nbDomains);
    return S_FALSE;
  }
  QDPOLYTRA("%s CreateBodyFromListOfCells succeeded in producing a body from %d to %d domains\n", Label,
            _Body.GetNbDomains(), nbDomains);
  SetResult(working.Release(body));
  // With the errors gone, RunOperator raises none. The new body isn't checked again.
  ZEOQDPolyAnomaly::ReleaseList(_Errors);
  return S_OK;
}

HRESULT ZEOQDPolyBodyCheckerCleanerTopExt::HealBody() {
  constexpr const char* Label = "ZEOQDPolyBodyCheckerCleanerTopExt::_HealBody";
  const ZEOQDPolyTransaction transaction(Label);
  QDPOLYTRA("%s qdpolyforcek2 %d\n", Label, ZEOQDPolyVars::qdpolyforcek2);
  // The order of the tests matters: the pointer must be known to be set before it is dereferenced,
  // and the switch prevents the repair from starting at all.
  if (!_PolyBody || ZEOQDPolyVars::qdpolyforcek2 || RepairPolyBody(*_PolyBody) < 0) return E_FAIL;
  ZEOQDPolyAnomaly::ReleaseList(_Errors);
  return S_OK;
}

HRESULT ZEOQDPolyBodyCheckerCleanerTopExt::RepairPolyBody(ZEOPolyBody& polyBody) {
  // Numbers the saved files across all operators of the process. It is atomic so that operators
  // running in parallel get different numbers.
  static std::atomic<int> nbHealings = 0;
  ZEOQDPolySaveAsPOLY(&polyBody, "HealingTest_iPolyBody", ++nbHealings);
  ZEOPolyBodyRepair::Options repairOptions(_Tolerance);
  repairOptions.SetSoftwareConfiguration(GetSoftwareConfiguration());
  if (options.hasSag) repairOptions.SetSag(options.sag);
  if (options.removesSolids) repairOptions.EnableSolidRemoval();
  ZEOPolyBodyRepair repair(repairOptions);
  QDPOLYTRA("Launch Healing operation\n");
  // The observer goes into the repair below, so what an earlier run left in it must be cleared.
  _Observer.Reset();
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(30.0, 90.0);
  repair.SetProgressCallback(progress.Get());
  HRESULT code = repair.Run(&polyBody, nullptr, &_Observer);
  // The child progress is closed right after the run, whatever its code. A negative answer here
  // ends the repair even if the run itself succeeded.
  if (EndChildProgressCallBack(progress) < 0) return E_FAIL;
  QDPOLYTRA("After Run : HealingHR %s\n", ZEOQDPolyCodeName(code));
  ZEORef<ZEOPolyBody> healed;
  // The result is only fetched after a successful run, and the code of the fetch then replaces
  // that of the run.
  if (code >= 0) {
    code = repair.GetResult(healed.Out());
    QDPOLYTRA("After GetResult : HealingHR %s\n", ZEOQDPolyCodeName(code));
  }
  QDPOLYTRA("Final HealingHR %s\n", ZEOQDPolyCodeName(code));
  QDPOLYTRA("ZEOPolyBodyRepair::Status GlobalTolerantUsed %s\n",
            ZEOQDPolyTrueFalse(repair.GetStatus().GlobalTolerantUsed));
  // Both tests are needed, as a code that isn't negative doesn't prove that there is a body.
  if (code < 0 || !healed) return E_FAIL;

  QDPOLYTRA("HealedPolyBody defined and HealingHR succeeded : BuildResultBody\n");
  // From here on GetMapsOfCellsToListOfCells takes its pairs from the journal, because it tests
  // whether this output is set.
  _Output.Set(ZEOQDPolyOperUtil::ConvertPolyBodyToGeoPolyBody(healed.Get(), &_PolyFactory, GetSoftwareConfiguration()));
  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = nullptr;
  code = BuildResultBody(*healed, result, nullptr);
  // The result is put under control before the code is tested, so a body built by a call that then
  // fails isn't leaked.
  working.Add(result);
  QDPOLYTRA("BuildResultBody rc = %s\n", ZEOQDPolyCodeName(code));
  if (code < 0 || !result) return E_FAIL;
  // Ownership passes from the working objects to the operator. The reference to the result stays
  // usable for the journal below, since the operator now holds the body.
  SetResult(working.Release(result));
  ManageJournaling(*result);
  ReportCellsWithoutImage();
  return S_OK;
}

// Reports faces and free cells without geometry as deleted. They are lost before the repair begins.
void ZEOQDPolyBodyCheckerCleanerTopExt::ReportCellsWithoutImage() {
  ZEOSetOfPtr known;
  // The values of the map are the cells of the body that reached the polyhedral side.
  for (ZEOMapOfPtrToPtr::Iterator it(_CellMap); !it.End(); ++it) known.Insert(it.GetData());
  // All faces are candidates, but only those edges and vertices that belong directly to a domain.
  // Border edges of a face aren't collected here.
  ZEOListPtrZEOCell cells = _Body.GetCells(2);
  for (const short dimension : {1, 0}) {
    for (const ZEODomain* domain : _Body.GetDomains(dimension)) {
      for (ZEOCell* cell : domain->GetOrientedCells()) cells.Append(cell);
    }
  }
  ZEOListPtrZEOGeometry lost;
  for (ZEOCell* cell : cells) {
    if (!known.Contains(cell)) lost.Append(cell);
  }
  // Without lost cells the journal isn't touched.
  if (lost.Size() == 0) return;
  ReportDeletion(lost);
}

// After a repair the pairs come from the journal. Otherwise, also when only the domains were
// created again, they come from the map of the operand. The helpers take the polyhedral map first,
// the reverse of the order here.
void ZEOQDPolyBodyCheckerCleanerTopExt::GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells,
                                                                    ZEOMapOfPtrToPtr& polyCells) const {
  if (_Output.Get()) {
    ZEOQDPolyCounterparts::FromJournal(*this, polyCells, cells);
  } else {
    ZEOQDPolyCounterparts::FromMap(_CellMap, polyCells, cells);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyCheckerCleanerTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // The highest number given with a field here is 5, the same as GetRecordVersion returns. Keep
  // the two in step when a field is added.
  record.Boolean("_DoCleaner", options.heals);
  record.Boolean("_SAGdefined", options.hasSag, 2);
  record.Length("_SAGvalue", options.sag, 2);
  record.Boolean("_CanonicityOnPolyBody", _CanonicityTransfer, 3);
  record.Short("_MeshOriVsSurfacicShell", _MeshOriVsSurfacicShell, 3);
  record.Boolean("_EnableSolidRemoval", options.removesSolids, 4);
  record.Boolean("_VolumeJournalMode", _VolumeJournalMode, 5);
}

void ZEOQDPolyBodyCheckerCleanerTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyWrappingOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "# ZEOQDPolyBodyCheckerCleanerTopExt::DumpExt", GetSoftwareConfiguration());
  out << "  * Body  = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  out << "  * _DoCleaner = " << ZEOQDPolyTrueFalse(options.heals) << "\n";
  out << "  * _SAGdefined = " << ZEOQDPolyTrueFalse(options.hasSag) << "\n";
  // Without a sag set by the caller the value is only the initial -1.0, so it isn't printed.
  if (options.hasSag) out << "  * _SAGvalue   = " << options.sag << "\n";
  out << " * _EnableSolidRemoval = " << ZEOQDPolyTrueFalse(options.removesSolids) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyCheckerCleanerTopOper)

using Oper = ZEOQDPolyBodyCheckerCleanerTopOper;

void Oper::DoCleaner(unsigned char on) { GetExtension().options.heals = on; }
// Sets the value and the flag together, since the repair ignores a sag without its flag. No range
// is checked here.
void Oper::SetConversionSAG(double sag) {
  GetExtension().options.sag = sag;
  GetExtension().options.hasSag = 1;
}
// This can be switched on but not off again through the operator.
void Oper::EnableSolidRemoval() { GetExtension().options.removesSolids = 1; }
void Oper::EnableVolumeJournalMode() { GetExtension().EnableVolumeJournalMode(); }
void Oper::EnableCanonicityOnPolyBody() { GetExtension().EnableCanonicityOnPolyBody(); }
void Oper::SetMeshOriVsSurfacicShell(short orientation) { GetExtension().SetMeshOriVsSurfacicShell(orientation); }

void Oper::GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const {
  errors = GetExtension().GetErrors();
  // The caller gets its own references, so its list stays valid when the operator is cleared or
  // deleted, and must be released.
  ZEOQDPolyAnomaly::AddRefList(errors);
}
void Oper::GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const {
  warnings = GetExtension().GetWarnings();
  ZEOQDPolyAnomaly::AddRefList(warnings);
}

ZEOGeoPolyBody* Oper::GetGeoPolyBodyOperand() { return GetExtension().GetGeoPolyBodyOperand(); }
ZEOGeoPolyBody* Oper::GetGeoPolyBodyOutput() { return GetExtension().GetGeoPolyBodyOutput(); }
void Oper::GetMapsOfCellsToListOfCells(ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCells) const {
  GetExtension().GetMapsOfCellsToListOfCells(cells, polyCells);
}

// Gives null if the body isn't polyhedral, so callers have to test the result before they set
// options.
ZEOQDPolyBodyCheckerCleanerTopOper* ZEOCreatePolyBodyCheckerCleanerTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  auto* created = ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body);
  if (created) created->SetPersistencyTransactionMode(0);
  return created;
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyCheckerCleaner(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The operator declares exactly one changed input, its body, so a record with any other number
  // doesn't fit and null is passed on in place of the body.
  auto* body = loader.GetChangedInputs().Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  return loader.Finish(ZEOCreatePolyBodyCheckerCleanerTopOper(loader.GetFactory(), &loader.GetTopData(), body));
}
