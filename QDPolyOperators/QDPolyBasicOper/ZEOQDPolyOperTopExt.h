#pragma once

#include <functional>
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
// A run consists of `PreRun`, the operator's own `RunOperator`, `PostRun`, and finally `FinalizeOutputResult` or
// `FinalizeOutputError`. `RunOperator` calls `Clear`, does its work, sets the body with `SetResult`, reports to
// `GetWorkingJournal`, and returns S_OK, even if there is nothing to make a body of. If it fails, it sets an error with
// `Fail` or `SetPendingError` and returns E_FAIL. The framework then removes the result, if there is one, and throws
// that error, or an internal one if the operator set none.
class ZEO_OPERATORS_API ZEOQDPolyOperTopExt : public ZEOExtTopOperator {
 public:
  // The level of the configuration that a factory uses if its caller gives none. Operators that need another one
  // declare a constant of the same name.
  static constexpr short DefaultLevel = 8711;

  // Returns the top data for implementation object and operator: those of the caller if they have a configuration.
  // Otherwise they are copied to `local`, with the configuration of this level (a new default one if the level is below
  // 1).
  static const ZEOTopData& MakeTopDataConformToPolyExtensible(const ZEOTopData* caller, ZEOTopData& local, short level);

  // Options of all operators.
  void EnablePlanarModeling() { _PlanarModelingRequest = 1; }
  void SetReferencePlanarSurface(ZEOSurface& surface) { _ReferencePlanarSurface = &surface; }
  void SetPersistencyTransactionMode(unsigned char on) { _PersistencyTransactionMode = on; }
  unsigned char SetConversionToExactResult(int maxDimension);
  void SetSelectedCells(const ZEOListPtrZEOCell& first, const ZEOListPtrZEOCell& second);

  // Runs all the steps described above. Returns 0 or throws the error.
  int RunAllSteps();

  // Returns the pending error, which then belongs to the caller.
  ZEOError* CatchOutputError() { return _PendingError.Detach(); }

  unsigned char CheckVersioningLevel(int featureLevel) const { return _VersioningHelp.GetLevel() >= featureLevel; }
  // For features that a configuration variable can force, see ZEOQDPolyVersioningHelp.
  unsigned char CheckVersioningLevel(int featureLevel, int forcingValue) const {
    unsigned char isOn = CheckVersioningLevel(featureLevel);
    _VersioningHelp.ForceUpdateActivationStatus(forcingValue, isOn);
    return isOn;
  }

  // The run is interrupted when the caller's progress bar refuses a value. The pending error is then an interrupt
  // error.
  void Interrupt();
  unsigned char HasBeenInterrupted();

  // Returns the journal in which the run reports what it did. It is null if the caller wants none, unless `create` is
  // set.
  ZEOKVXJournalList* GetWorkingJournal(unsigned char create = 0);
  ZEOKVXJournalList* GetCellTrackerWorkingJournal() const { return _CellTrackerJournal.Get(); }

  // Shortcuts to functions of the tool kit.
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

  // Returns whether the result is a valid body. At old configuration levels, it only must not intersect itself.
  unsigned char IsResultZEOBodyReady(ZEOBody& result) const;

  // Returns E_FAIL if an edge doesn't lie on the surface; with `trace`, the trace names such edges. Returns 1 for a
  // body without edges.
  static HRESULT CheckBodyCurvesOnReferenceSurface(const ZEOBody& body, const ZEOSurface& surface,
                                                   unsigned char trace = 1);

  // Runs an operator that is given by its interface. Results are returned as in ZEOQDPolyTopOperator::RunAndGetResult.
  static HRESULT RunOperAndGetResult(ZEOIPQDTopOperator& oper, ZEOBody*& body, ZEOError*& error,
                                     ZEOBodyFreezeMode freezeMode);

  // These write and load the block that many records have in common: its version, and the dimension up to which results
  // are converted. For an unknown version, loading returns E_FAIL, and -1 as the dimension.
  void WritePolyInputs(ZEOKVXStream& stream) const;
  static HRESULT LoadPolyInputs(ZEOKVXStream& stream, int& maxDimension);

  // The functions that the kernel calls on every operator.
  unsigned char IsPolyOperator() override;
  ZEOExtKVXReplay* IsRecordableExt(short& level, short& version) override;
  void WriteInputExt(ZEOKVXStream& stream) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOExtTopOperator::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

  // Every operator declares its inputs here with `AddInputBody`, `AddInputObject` and `AddInputObjects`. They are
  // written to its record.
  void RequireDefinitionOfInputAndOutputObjects() override = 0;
  // Every operator describes the other fields of its record here in their order, both for writing and for loading.
  virtual void DescribeRecord(ZEOQDPolyRecord& record) = 0;

  // An operator may override the functions below. By default they do nothing, unless a comment says otherwise.

  // Returns the newest version of the operator's record.
  virtual short GetRecordVersion() const { return 1; }
  // Returns the exact bodies on which the result lies. A converted result is laid down on them with this tolerance.
  virtual unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance);
  virtual void GetResultConversionStatus(unsigned char& converted);
  // Return objects that the trace of the run shows.
  virtual void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects);
  virtual void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects);
  // Removes what the last run or attempt left behind. The base removes the pending error and empties the journals.
  virtual void Clear();
  virtual unsigned char AuthorizeConversionToExactResult();
  virtual void ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping);
  // Sets the flags of versioned features, once for each run.
  virtual void ManageVersioning();
  // Returns inputs whose meshes are marked as persistent during the run.
  virtual void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies);
  virtual unsigned char IsOperatorCellTrackerCompliant();

 protected:
  ZEOQDPolyOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData);
  ~ZEOQDPolyOperTopExt() override;

  virtual void PostRun();
  [[noreturn]] virtual void FinalizeOutputError();

  // Returns E_FAIL, and sets a ZEOTopOpInError with this message unless there is an error already: the first failure
  // counts.
  HRESULT Fail(const char* messageId, const char* catalogue = "QDPolyOperators");
  // Returns E_FAIL, and sets an error that also shows these cells.
  HRESULT Fail(const char* messageId, const ZEOListPtrZEOCell& cells, const char* catalogue = "QDPolyOperators");
  // Rewords the pending error, which a step has set, with a message of this operator, see ZEOQDPolyExplainError.
  HRESULT ExplainError(const char* messageId, const char* catalogue = "QDPolyOperators");
  // Takes over the error, which replaces the present one. Once there was an interrupt error, the run always ends with
  // one.
  void SetPendingError(ZEOError* error);
  ZEOError* GetPendingError() const { return _PendingError.Get(); }

  // Sets the progress in percent. Returns 0 if it was accepted, 1 without a progress bar, and E_FAIL if the run was
  // interrupted and has to end.
  HRESULT SetProgressionValue(double percent);
  // These reserve a share of the progress for an engine, a sub-operator or a polyhedral algorithm. They return null or
  // 0 without a progress bar.
  ZEOKVXProgressBar* CreateChildProgressBar(double start, double end);
  unsigned char PrepareChildProgressBar(ZEOTopOperator& child, double start, double end);
  unsigned char PrepareChildProgressBar(ZEOIPQDTopOperator& child, double start, double end);
  ZEORef<ZEOProgressCallbackAdapter> StartChildProgressCallback(double start, double end);
  HRESULT EndChildProgressCallBack(ZEORef<ZEOProgressCallbackAdapter>& callback);

  // Runs a step that is repeated in another way if it fails. Leaves no error except for interruptions. Progress never
  // goes back, so the step shows the first half of it, and the repetition the second one.
  int RunTrial(const std::function<int()>& step);

  // These report what the run did to the working journal and to that of the cell tracker, as far as these exist.
  // Deleting nothing is not reported.
  void Report(int type, const ZEOListPtrZEOGeometry& sources, const ZEOListPtrZEOGeometry& results);
  void ReportCreation(const ZEOListPtrZEOGeometry& sources, ZEOGeometry* created);
  void ReportKeeping(ZEOGeometry* kept);
  void ReportDeletion(ZEOGeometry* deleted) { ReportDeletion(ZEOListPtrZEOGeometry{deleted}); }
  void ReportDeletion(const ZEOListPtrZEOGeometry& deleted);
  template <class Cell>
  void ReportDeletion(const ZEOColl<Cell*>& deleted) {
    ReportDeletion(ZEOListPtrZEOGeometry(deleted));
  }

  // These run another operator as a step of this one, see ZEOQDPolySubOperator.
  // Returns top data for the step: the configuration, and a new journal if this run reports anything.
  ZEOTopData MakeChildTopData() const;
  // Runs the step over a share of the progress. It tracks cells if this run does. Its error becomes the pending one;
  // with `messageId`, it is reworded as by `ExplainError`.
  [[nodiscard]] HRESULT RunSubOperator(ZEOQDPolySubOperatorBase& child, double start, double end,
                                       const char* messageId = nullptr, const char* catalogue = "QDPolyOperators");
  // Runs a step that may fail. Its error is dropped together with it, and the run continues without the step, or fails
  // with an error of its own. Engines have the same function.
  HRESULT TrySubOperator(ZEOQDPolySubOperatorBase& child, double start, double end);
  // Inserts the journal of the step into the working journal, and its cell tracking into that of the cell tracker.
  void InsertJournalOf(const ZEOQDPolySubOperatorBase& child);
  // Inserts the journal of another step into both journals. Does nothing for null.
  void InsertJournal(const ZEOKVXJournalList* journal);

  // Writes or loads the common block, in operators whose record has one.
  void DescribePolyInputs(ZEOQDPolyRecord& record);

  // Selected cells: the first ones are to be removed, the second ones to be kept. These functions find those of one
  // body, declare them as inputs, and write them to records and dumps. A record holds the number of each; a loader
  // first selects all recorded cells as the first ones.
  void GetSelectedCellsOf(const ZEOBody& body, ZEOListPtrZEOCell& toRemove, ZEOListPtrZEOCell& toKeep) const;
  void AddSelectedCells();
  void DescribeSelectedCells(ZEOQDPolyRecord& record);
  void DumpSelectedCells(ZEOKVXOutput& out) const;
  void DumpPlanarModeling(ZEOKVXOutput& out) const;
  void DumpScreenModeling(ZEOKVXOutput& out) const;  // with the texts of operators that project onto a screen

  ZEOGeoPolyFactory& _PolyFactory;
  const ZEOTolerance& _Tolerance;
  ZEOQDPolyExpertToolKit _ToolKit;
  ZEOTopMathEvalToolKit _EvalToolKit;
  ZEOQDPolyVersioningHelp _VersioningHelp;

  // The cells that the caller selected, as lists and as sets.
  ZEOListPtrZEOCell _FirstSelectedCells;
  ZEOListPtrZEOCell _SecondSelectedCells;
  ZEOSetOfPtr _SetOfFirstSelectedCells;
  ZEOSetOfPtr _SetOfSecondSelectedCells;

  // With planar modeling, the curves of the result must lie on the reference surface, if there is one.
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
  // If it returns 0 without an exact body, the result stays polyhedral.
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
