#pragma once

#include <memory>

#include "QDPolyBasicOper/ZEOQDPolyExtension.h"
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"

class ZEOIPQDTopOperator;
class ZEOQDPolyBodiesMapping;
class ZEOQDPolyRecord;
class ZEOQDPolySubOperatorBase;
class ZEOSurface;
class ZEOlsoProgressBarManager;

// Base of the implementation objects of topological operators.
//
// A run is PreRun, the operator's own RunOperator, PostRun, and then FinalizeOutputResult or FinalizeOutputError.
// RunOperator calls Clear, does its work, hands the body over with SetResult, reports into GetWorkingJournal, and
// answers S_OK, also without a body where there is nothing. When it fails, it leaves an error with Fail or
// SetPendingError and answers E_FAIL. The framework then removes the result, if there is one, and throws that error, or
// an internal one when the operator left none.
class ZEO_OPERATORS_API ZEOQDPolyOperTopExt : public ZEOExtTopOperator {
 public:
  // The level of the configuration that a factory assumes when its caller gives none. Operators that want another one
  // declare a constant of the same name.
  static constexpr short DefaultLevel = 8711;

  // The top data for implementation object and operator: the caller's when it has a configuration, else `local`,
  // completed with the configuration of that level (below 1: a new default one).
  static const ZEOTopData& MakeTopDataConformToPolyExtensible(const ZEOTopData* caller, ZEOTopData& local, short level);

  // Options that all operators have.
  void EnablePlanarModeling() { _PlanarModelingRequest = 1; }
  void SetReferencePlanarSurface(ZEOSurface& surface) { _ReferencePlanarSurface = &surface; }
  void SetPersistencyTransactionMode(unsigned char on) { _PersistencyTransactionMode = on; }
  unsigned char SetConversionToExactResult(int maxDimension);
  void SetSelectedCells(const ZEOListPtrZEOCell& first, const ZEOListPtrZEOCell& second);

  // The whole run as described above. It answers 0 or throws the error.
  int RunAllSteps();

  // Hands the pending error over to the caller, who owns it.
  ZEOError* CatchOutputError() { return _PendingError.Detach(); }

  unsigned char CheckVersioningLevel(int featureLevel) const { return _VersioningHelp.GetLevel() >= featureLevel; }
  // The same for a feature that a configuration variable can force, see ZEOQDPolyVersioningHelp.
  unsigned char CheckVersioningLevel(int featureLevel, int forcingValue) const {
    unsigned char isOn = CheckVersioningLevel(featureLevel);
    _VersioningHelp.ForceUpdateActivationStatus(forcingValue, isOn);
    return isOn;
  }

  // A progress value that the caller's bar refuses interrupts the run. The pending error is then an interrupt error.
  void Interrupt();
  unsigned char HasBeenInterrupted();

  // The journal in which the run reports what it did. It is null when the caller wants none, unless `create` is set.
  ZEOKVXJournalList* GetWorkingJournal(unsigned char create = 0);
  ZEOKVXJournalList* GetCellTrackerWorkingJournal() const { return _CellTrackerJournal.Get(); }

  // Short cuts to the tool kit.
  ZEOBody* CreateBodyFromListOfCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations = nullptr,
                                     ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                     unsigned char freeze = 0) const {
    return _ToolKit.CreateBodyFromListOfCells(cells, orientations, domains, check, freeze);
  }
  ZEOBody* CreateBodyFromListOfCells(const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                     ZEOListPtrZEODomain* domains = nullptr) const {
    return _ToolKit.CreateBodyFromListOfCells(cells, domains);
  }
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source, const ZEOListPtrZEOCell& cells,
                                         const ZEORawCollint* orientations = nullptr,
                                         ZEOListPtrZEODomain* domains = nullptr, unsigned char check = 1,
                                         unsigned char freeze = 0) const {
    return _ToolKit.CreateBodyFromListOfBodyCells(source, cells, orientations, domains, check, freeze);
  }
  ZEOBody* CreateBodyFromListOfBodyCells(const ZEOBody& source,
                                         const std::derived_from<ZEOQDPolyOrientedCells> auto& cells,
                                         ZEOListPtrZEODomain* domains = nullptr) const {
    return _ToolKit.CreateBodyFromListOfBodyCells(source, cells, domains);
  }
  HRESULT PropagateBodyCertificate(const ZEOBody& from, ZEOBody& to) const {
    return _ToolKit.PropagateBodyGeoLabel(from, to);
  }

  // Whether the result is a sound body. At old levels it is enough that it does not cross itself.
  unsigned char IsResultZEOBodyReady(ZEOBody& result) const;

  // Answers 1 for a body without edges, and E_FAIL when an edge does not lie on the surface; the trace tells which.
  static HRESULT CheckBodyCurvesOnReferenceSurface(const ZEOBody& body, const ZEOSurface& surface,
                                                   unsigned char trace = 1);

  // Runs an operator that is given through its interface. Results as those of ZEOQDPolyTopOperator::RunAndGetResult.
  static HRESULT RunOperAndGetResult(ZEOIPQDTopOperator& oper, ZEOBody*& body, ZEOError*& error,
                                     ZEOBodyFreezeMode freezeMode);

  // The common block of records: its own version, and the dimension up to which results are converted. Loading answers
  // E_FAIL and the dimension -1 for a version that it does not know.
  void WritePolyInputs(ZEOKVXStream& stream) const;
  static HRESULT LoadPolyInputs(ZEOKVXStream& stream, int& maxDimension);

  // What the kernel asks of every operator.
  unsigned char IsPolyOperator() override;
  ZEOExtKVXReplay* IsRecordableExt(short& level, short& version) override;
  void WriteInputExt(ZEOKVXStream& stream) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOExtTopOperator::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

  // Every operator declares its inputs with AddInputBody, AddInputObject and AddInputObjects. They go into its record.
  void RequireDefinitionOfInputAndOutputObjects() override = 0;
  // Every operator lists the other fields of its record in order, for writing and for loading alike.
  virtual void DescribeRecord(ZEOQDPolyRecord& record) = 0;

  // An operator may override what follows. The base does nothing unless a comment says more.

  // The newest version of the operator's record.
  virtual short GetRecordVersion() const { return 1; }
  // The exact bodies on which the result lies. A result that was converted is laid down on them with that tolerance.
  virtual unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance);
  virtual void GetResultConversionStatus(unsigned char& converted);
  // Objects that the trace of the run shows.
  virtual void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects);
  virtual void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects);
  // Forgets what a former run or attempt left; the base discards the pending error and empties the journals.
  virtual void Clear();
  virtual unsigned char AuthorizeConversionToExactResult();
  virtual void ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping);
  // Sets the flags of versioned features, once a run.
  virtual void ManageVersioning();
  // Inputs whose meshes are marked persistent during the run.
  virtual void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies);
  virtual unsigned char IsOperatorCellTrackerCompliant();

 protected:
  ZEOQDPolyOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData);
  ~ZEOQDPolyOperTopExt() override;

  virtual void PostRun();
  [[noreturn]] virtual void FinalizeOutputError();

  // Answers E_FAIL, and leaves a ZEOTopOpInError with this message when there is no error yet: the first failure
  // counts.
  HRESULT Fail(const char* messageId, const char* catalogue = "QDPolyOperators");
  // The same, and the error shows these cells.
  HRESULT Fail(const char* messageId, const ZEOListPtrZEOCell& cells, const char* catalogue = "QDPolyOperators");
  // Tells the pending error, which a step has left, in words of this operator, see ZEOQDPolyExplainError.
  HRESULT ExplainError(const char* messageId, const char* catalogue = "QDPolyOperators");
  // Takes the error over in place of the one that is there. Once an interrupt error was there, the run ends with one.
  void SetPendingError(ZEOError* error);
  ZEOError* GetPendingError() const { return _PendingError.Get(); }

  // Progress, in percent. 0 accepted, 1 no progress bar, E_FAIL interrupted: end the run.
  HRESULT SetProgressionValue(double percent);
  // Shares of the progress: for an engine, a sub-operator, a polyhedral algorithm. Null or no without a bar.
  ZEOKVXProgressBar* CreateChildProgressBar(double start, double end);
  unsigned char PrepareChildProgressBar(ZEOTopOperator& child, double start, double end);
  unsigned char PrepareChildProgressBar(ZEOIPQDTopOperator& child, double start, double end);
  ZEORef<ZEOProgressCallbackAdapter> StartChildProgressCallback(double start, double end);
  HRESULT EndChildProgressCallBack(ZEORef<ZEOProgressCallbackAdapter>& callback);

  // What the run did, for all journals that there are: the working one and the cell tracker's. Deleting nothing is no
  // item.
  void Report(int type, const ZEOListPtrZEOGeometry& sources, const ZEOListPtrZEOGeometry& results);
  void ReportCreation(const ZEOListPtrZEOGeometry& sources, ZEOGeometry* created);
  void ReportKeeping(ZEOGeometry* kept);
  void ReportDeletion(ZEOGeometry* deleted) { ReportDeletion(ZEOListPtrZEOGeometry{deleted}); }
  void ReportDeletion(const ZEOListPtrZEOGeometry& deleted);
  template <class Cell>
  void ReportDeletion(const ZEOColl<Cell*>& deleted) {
    ReportDeletion(ZEOListPtrZEOGeometry(deleted));
  }

  // Another operator as a step of this one, see ZEOQDPolySubOperator. Top data for it: the configuration, and a new
  // journal when this run reports.
  ZEOTopData MakeChildTopData() const;
  // Runs it over that share of the progress; it tracks cells if this run does. Its error becomes the pending one, and
  // speaks for this operator when there is a message for it.
  [[nodiscard]] HRESULT RunSubOperator(ZEOQDPolySubOperatorBase& child, double start, double end,
                                       const char* messageId = nullptr, const char* catalogue = "QDPolyOperators");
  // The same for a step that may fail: its error is dropped with it, and the run goes on without the step or fails with
  // an error of its own. Engines have it, too.
  HRESULT TrySubOperator(ZEOQDPolySubOperatorBase& child, double start, double end);
  // What it reported becomes part of the working journal, and of the cell tracker's.
  void InsertJournalOf(const ZEOQDPolySubOperatorBase& child);
  // The same for the journal of another step; nothing for null.
  void InsertJournal(const ZEOKVXJournalList* journal);

  // Writes or loads the common block, for the operators whose record has one.
  void DescribePolyInputs(ZEOQDPolyRecord& record);

  // Selected cells, where the first ones are to go and the second ones to stay: those of one body, what declares them
  // as inputs, and what records and dumps say of them. The record has how many of each there are; a loader first
  // selects all recorded cells as the first ones.
  void GetSelectedCellsOf(const ZEOBody& body, ZEOListPtrZEOCell& toRemove, ZEOListPtrZEOCell& toKeep) const;
  void AddSelectedCells();
  void DescribeSelectedCells(ZEOQDPolyRecord& record);
  void DumpSelectedCells(ZEOKVXOutput& out) const;
  void DumpPlanarModeling(ZEOKVXOutput& out) const;
  void DumpScreenModeling(ZEOKVXOutput& out) const;  // In the words of those who project onto a screen.

  ZEOGeoPolyFactory& _PolyFactory;
  const ZEOTolerance& _Tolerance;
  ZEOQDPolyExpertToolKit _ToolKit;
  ZEOTopMathEvalToolKit _EvalToolKit;
  ZEOQDPolyVersioningHelp _VersioningHelp;

  // Cells that the caller selected, also as sets.
  ZEOListPtrZEOCell _FirstSelectedCells;
  ZEOListPtrZEOCell _SecondSelectedCells;
  ZEOSetOfPtr _SetOfFirstSelectedCells;
  ZEOSetOfPtr _SetOfSecondSelectedCells;

  // Planar modeling: the curves of the result must lie on the reference surface, when there is one.
  unsigned char _PlanarModelingRequest;
  ZEOSurface* _ReferencePlanarSurface = nullptr;

 private:
  int RunAndFinalize();
  HRESULT CheckOptions();
  ZEOUnicodeString ListNumbers(bool (*isWanted)(double));
  void PreRun();
  int FinalizeOutputResult();
  void RemoveResult();
  [[noreturn]] void QDPolyThrow();

  void PrepareProgressBar();
  void PrepareJournaling();
  void FinalizeJournaling();
  void StartPersistencyTransaction();
  void EndPersistencyTransaction();
  static void ManageMeshPersistency(const ZEOListPtrZEOBody& bodies, unsigned char set);

  bool IsToBeConverted(const ZEOBody& result);
  // When it answers 0 without an exact body, the result stays polyhedral.
  int ConvertPolyResultBodyIntoExact(ZEOBody& polyBody, ZEOBody*& exactBody);

  void CheckPolyhedralInputs(ZEOKVXOutput& out);

  unsigned char _PersistencyTransactionMode = 1;
  int _ResultMaxDimConversionTrigger = -1;

  ZEORef<ZEOError> _PendingError;
  ZEORef<ZEOKVXJournalList> _WorkingJournal;
  ZEORef<ZEOKVXJournalList> _CellTrackerJournal;
  std::unique_ptr<ZEOlsoProgressBarManager> _ProgressBarManager;
  unsigned char _Interrupted = 0;
  unsigned char _ResultConverted = 0;
  unsigned char _PersistencyActive = 0;
};
