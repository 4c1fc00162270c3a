// The reports of implementation objects: records, checks and dumps.

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyTopOpFactory.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyChecker.h"

namespace {

// Version of the block that WritePolyInputs writes and LoadPolyInputs reads. A changed layout
// needs a new number, since the reader rejects a block that carries a different one.
constexpr short CommonBlockVersion = 1;

// Developers may run an operator on inputs that failed the check.
int ReportFailedCheck(ZEOKVXOutput& out, int diagnostic) {
  // A static local is initialised once, so the environment is read at the first failed check and a
  // later change of the variable has no effect. The variable counts only while
  // ZEOKVXDebugAvailable() holds.
  static const bool isForced =
      ZEOKVXDebugAvailable() && ZEOMathDebug::_integerGetEnv("ZEOQDPolyOperTopExt_ForceRun") == 1;
  constexpr const char* Line = "*****************************************************************\n";
  out << Line << "*              ZEOQDPolyOperTopExt::CheckInputExt\n*              Check failed\n";
  if (isForced) {
    out << "*              set ZEODevelopmentStage=TRUE       [OK]\n"
           "*              set ZEOQDPolyOperTopExt_ForceRun=1 [OK]\n"
           "*              Forcing CheckOK to run operator\n";
  } else {
    out << "*              To force operator run, use variables below\n"
           "*              set ZEODevelopmentStage=TRUE\n"
           "*              set ZEOQDPolyOperTopExt_ForceRun=1\n";
  }
  out << Line;
  // Forcing turns a warning as well as an error into CheckOK, because the caller passes in any
  // diagnostic other than CheckOK.
  return isForced ? ZEOKVXOperator::CheckOK : diagnostic;
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Record

ZEOExtKVXReplay* ZEOQDPolyOperTopExt::IsRecordableExt(short& level, short& version) {
  level = 1;
  version = GetRecordVersion();
  return new ZEOQDPolyTopOpFactory;
}

// The base class data comes first in the stream, then the header, then the data of the operator.
// DescribeRecord is virtual, so the derived operator decides what follows the header.
void ZEOQDPolyOperTopExt::WriteInputExt(ZEOKVXStream& stream) {
  ZEOExtGeoOperator::WriteInputExt(stream);
  ZEOQDPolyRecord record(stream, GetRecordVersion());
  record.Header();
  DescribeRecord(record);
}

void ZEOQDPolyOperTopExt::WritePolyInputs(ZEOKVXStream& stream) const {
  stream.WriteShort("iVersion", CommonBlockVersion);
  stream.WriteShort("MaxDimOfResultToConvert", static_cast<short>(_ResultMaxDimConversionTrigger));
}

// The version is read first and decides whether a dimension follows. Version 1 with dimension 0
// gives 0 and S_OK. With a different version the dimension isn't read, maxDimension becomes -1 and
// the result is E_FAIL.
HRESULT ZEOQDPolyOperTopExt::LoadPolyInputs(ZEOKVXStream& stream, int& maxDimension) {
  short version = -1, dimension = -1;
  stream.ReadShort("iVersion", version);
  if (version == CommonBlockVersion) stream.ReadShort("MaxDimOfResultToConvert", dimension);
  maxDimension = dimension;
  return version == CommonBlockVersion ? S_OK : E_FAIL;
}

void ZEOQDPolyOperTopExt::DescribePolyInputs(ZEOQDPolyRecord& record) {
  if (record.IsReading()) {
    record.Require(LoadPolyInputs(record.GetStream(), _ResultMaxDimConversionTrigger) == S_OK);
  } else {
    WritePolyInputs(record.GetStream());
  }
}

// The cells to remove are declared before those to keep. DescribeSelectedCells depends on this
// order when it splits the recorded cells by their counts alone.
void ZEOQDPolyOperTopExt::AddSelectedCells() {
  AddInputObjects(ZEOListPtrZEOIKVXObject(_FirstSelectedCells), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_SecondSelectedCells), ZEOReadInput);
}

// Only the two counts are recorded here, the cells themselves being inputs. On reading,
// _FirstSelectedCells must already hold all the recorded cells. With 2 cells to remove and 3 to
// keep, writing stores 2 and 3; reading starts from 5 cells, puts the first 2 into toRemove and
// the other 3 into toKeep.
void ZEOQDPolyOperTopExt::DescribeSelectedCells(ZEOQDPolyRecord& record) {
  const int nbRecorded = record.IsReading() ? _FirstSelectedCells.Size() : 0;
  int nbToRemove = _FirstSelectedCells.Size() - nbRecorded, nbToKeep = _SecondSelectedCells.Size();
  // Without cells no counts are written, and a reader without cells skips them too. Both
  // directions must leave here in the same cases, or the stream gets out of step.
  if (nbRecorded + nbToRemove + nbToKeep == 0) return;
  record.UnsignedLong("NbCellsToRemove", nbToRemove);
  record.UnsignedLong("NbCellsToKeep", nbToKeep);
  if (!record.IsReading()) return;
  record.Require(nbToRemove >= 0 && nbToRemove <= nbRecorded && nbToKeep == nbRecorded - nbToRemove);
  ZEOListPtrZEOCell toRemove, toKeep;
  for (ZEOCell* cell : _FirstSelectedCells) (toRemove.Size() < nbToRemove ? toRemove : toKeep).Append(cell);
  SetSelectedCells(toRemove, toKeep);
}

// ---------------------------------------------------------------------------------------------------------------------
// Checks

int ZEOQDPolyOperTopExt::CheckInputExt(ZEOKVXOutput& out) {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyOperTopExt::CheckInputExt");
  int diagnostic = ZEOExtTopOperator::CheckInputExt(out);
  // The diagnostic is the index into this table, so the order of the names has to follow the
  // numeric values.
  constexpr const char* Names[] = {"CheckOK", "CheckWarning", "CheckError"};
  out << "ZEOQDPolyOperTopExt::CheckInputExt diagnostic " << Names[diagnostic] << " (" << diagnostic << ")\n";
  if (diagnostic != ZEOKVXOperator::CheckOK) diagnostic = ReportFailedCheck(out, diagnostic);
  out << "ZEOQDPolyOperTopExt::CheckInputExt WARNING : infra checks CX Inputs only.\n"
         "ZEOQDPolyOperTopExt::CheckInputExt WARNING : define qdpolychkinput=1 to check PH Inputs.\n";
  // This only prints a verdict for the bodies that have a checker; an invalid body doesn't alter
  // the diagnostic.
  if (ZEOQDPolyVars::qdpolychkinput) CheckPolyhedralInputs(out);
  return diagnostic;
}

void ZEOQDPolyOperTopExt::CheckPolyhedralInputs(ZEOKVXOutput& out) {
  if (!GetTopOperator()) return;
  for (ZEOBody* body : GetTopOperator()->GetInputBodies()) {
    const std::unique_ptr<ZEOQDPolyBodyChecker> checker(
        ZEOCreateQDPolyBodyChecker(&_PolyFactory, GetSoftwareConfiguration(), body));
    if (!checker) continue;  // the checker takes no exact bodies
    checker->Run();
    out << "ZEOQDPolyOperTopExt::CheckInputExt " << ZEOQDPolyNameAndTagInBrackets{body} << " is "
        << (checker->IsBodyValid() ? "valid" : "invalid") << "\n";
  }
}

int ZEOQDPolyOperTopExt::CheckOutputExt(ZEOKVXOutput& out) {
  out << QDPOLYTRAINDENT() << "ZEOQDPolyOperTopExt::CheckOutputExt\n";
  // Without a result the base class check is skipped and the output passes as CheckOK.
  return GetResult() ? ZEOExtTopOperator::CheckOutputExt(out) : ZEOKVXOperator::CheckOK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyOperTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOExtTopOperator::DumpExt(out);
  out << "ZEOQDPolyOperTopExt::DumpExt";
  const ZEOKVXTQBScaleManager* manager = GetKVXTQBScaleManager();
  if (!manager) {
    out << " No ScaleManager defined, ERROR\n";
    return;
  }
  // SetPrecision hands back the former precision, which is restored below so that later output on
  // this stream keeps its format.
  const int precision = out.SetPrecision(4);
  out << " ScaleManager Ratio " << manager->GetScaleRatio() << "\n";
  out.SetPrecision(precision);
  out << " ZEOQDPolyOperTopExt customized with _PersistencyTransactionMode == "
      << (_PersistencyTransactionMode ? "TRUE" : "FALSE");
  if (_PlanarModelingRequest) out << ", _PlanarModelingRequest == TRUE";
  // A negative trigger, such as the -1 that LoadPolyInputs sets for an unknown version, is left
  // out of the dump. IsToBeConverted compares the dimension of the result with this value, capped
  // at 1.
  if (_ResultMaxDimConversionTrigger >= 0) {
    out << ", _ResultMaxDimConversionTrigger == " << _ResultMaxDimConversionTrigger;
  }
  out << "\n\n";
}

void ZEOQDPolyOperTopExt::DumpSelectedCells(ZEOKVXOutput& out) const {
  const struct {
    const char* title;
    const ZEOListPtrZEOCell& cells;
  } selections[] = {{"Cells to Remove : \n", _FirstSelectedCells}, {"Cells to Keep : \n", _SecondSelectedCells}};
  for (const auto& [title, cells] : selections) {
    if (cells.Size() > 0) out << "\n" << kvxsetw(2) << cells.Size() << title;
    for (int rank = 1; rank <= cells.Size(); ++rank) {
      out << "  * Cell [" << kvxsetw(2) << rank << "] : " << ZEOQDPolyNameAndTag{cells[rank]} << "\n";
    }
  }
}

// The surface decides first. With one, the request flag selects ENABLE or DISABLE; without one, a
// request is reported as inconsistent; with neither, nothing is printed.
void ZEOQDPolyOperTopExt::DumpPlanarModeling(ZEOKVXOutput& out) const {
  if (_ReferencePlanarSurface) {
    out << (_PlanarModelingRequest ? " << ENABLE >>" : " >> DISABLE <<") << " Planar Modeling on "
        << ZEOQDPolyNameAndTag{_ReferencePlanarSurface} << "\n";
  } else if (_PlanarModelingRequest) {
    out << " Planar Modeling : REQUESTED BUT INCONSISTENT with the use of Create without any infinite planar body !\n";
  }
}

// Takes the same branches on the same two members as DumpPlanarModeling; only the wording differs.
void ZEOQDPolyOperTopExt::DumpScreenModeling(ZEOKVXOutput& out) const {
  if (_ReferencePlanarSurface) {
    out << (_PlanarModelingRequest ? " << ENABLE >>" : " >> DISABLE <<") << "  Planar Modeling on  "
        << ZEOQDPolyNameAndTag{_ReferencePlanarSurface} << "\n";
  } else if (_PlanarModelingRequest) {
    out << " Geometric Reference to infinite planar surface : REQUESTED BUT INCONSISTENT with the use of Create "
           "without any infinite planar body !\n";
  }
}

void ZEOQDPolyOperTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOExtTopOperator::DumpOutputExt(out);
  if (const ZEOBody* result = GetResult()) {
    out << "\n ZEOQDPolyOperTopExt::DumpOutputExt\n";
    out << " Tag(_Result) = " << kvxsetw(8) << result->GetTag() << "\n";
    out << " Number of domains = " << kvxsetw(4) << result->GetNbDomains() << "\n";
  }
  // The journal is dumped even when there is no result, but only if the variable asks for it and
  // IsJournalComplet() agrees.
  if (!ZEOQDPolyVariables::ZEOQDPolyOper_DumpCompleteJournal || !IsJournalComplet()) return;
  if (const ZEOKVXJournalList* journal = GetJournalForCellTracker()) {
    out << " Cell Tracker Journal : \n";
    journal->Dump(out);
  } else {
    out << "!!!!! no journal for celltracker !!!!!!\n";
  }
}
