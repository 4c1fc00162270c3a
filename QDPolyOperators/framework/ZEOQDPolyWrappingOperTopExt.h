#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "framework/ZEOQDPolyWrappingNaryObserver.h"

class ZEOQDPolyBodyAdapter;
class ZEOQDPolyBodyPrivateImporter;
class ZEOQDPolyImportSmartBehavior;
class ZEOQDPolyOperBodyJournal;

// Base of the implementation objects that leave their whole job to one algorithm on polyhedral bodies.
//
//   int ZEOQDPolyCombineTopExt::RunOperator() {
//     Clear();
//     ZEOPolyBody* operand = nullptr;
//     ZEOQDPolyOperBodyJournal* journal = nullptr;
//     if (!PreparePolyBodyOperand(_Body, ReportsDeletions, ReportsModifications, operand, journal)) return Fail("…");
//     …
//     ZEORef<ZEOPolyBody> polyResult;
//     if (algorithm.Run(polyResult.Out(), &_Observer) != S_OK) {
//       if (ZEOError* error = BuildErrorFromInvalidOpd("…")) SetPendingError(error);
//       return E_FAIL;
//     }
//     ZEOBody* result = nullptr;
//     if (BuildResultBody(*polyResult, result, nullptr) < 0) return Fail("…");
//     SetResult(result);
//     ManageJournaling(*result);
//     return S_OK;
//   }
class ZEO_OPERATORS_API ZEOQDPolyWrappingOperTopExt : public ZEOQDPolyOperTopExt {
 public:
  const ZEOQDPolyWrappingNaryObserver& GetObserver() const { return _Observer; }

  // Cells that the journal names whatever the bodies are; without, it names volumes never, and edges and vertices where
  // shells are open or wires lie.
  void EnableVolumeJournalMode() { _VolumeJournalMode = 1; }
  void SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices);
  // Accepts a result that fails the check.
  void AuthorizeNotReadyBody(unsigned char authorize) { _AuthorizeNotReadyBody = authorize; }

  void DumpExt(ZEOKVXOutput& out) override;
  void Clear() override;
  void ManageVersioning() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }

  // How the import makes the result: the orientation of wires against their polyhedral edges; whether closed shells
  // become volumes whatever the polyhedral result says; the operands whose volumes it may use again.
  virtual short GetSpecWireOriVsPolyEdge() { return 1; }
  virtual unsigned char GetVolumicMode() { return 0; }
  virtual void GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies);

 protected:
  ZEOQDPolyWrappingOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData);
  ~ZEOQDPolyWrappingOperTopExt() override;

  // The short way: the algorithm doesn't get the faces, and the parts of large faces, that two bodies have far from
  // each other. It only sees parts of the bodies, see ZEOPolyBody::SetPart, and the result takes over what is missing.
  // Wherever that doesn't tell the whole result the run fails, and is done anew with all faces. The second body may
  // also be a sheet or an infinite plane.
  struct PartOperand {
    ZEOBody& body;
    ZEOQDPolyBodyPart::Turn untouched{};  // what becomes of solids that the other body doesn't touch
    bool isOnlyRead = false;              // The result holds nothing of it.
    bool isCutSheet = false;              // The result takes over whole faces of it, and nothing of the second body.
  };
  // No when nothing would be gained.
  bool TakeShortWay(const PartOperand& first, const PartOperand& second, double tolerance);
  bool IsOnShortWay() const { return !_Parts.empty(); }
  // Then the bodies may also be so far from each other that there is nothing to run. FollowUntouchedBody takes the
  // place of what makes them ready.
  bool AreApart() const;
  // A step that begins with Clear and answers 0 when it is done: the short way, and where that doesn't do, the long
  // one.
  template <class Step>
  int RunShortWayFirst(const PartOperand& first, const PartOperand& second, double tolerance, Step&& step) {
    if (TakeShortWay(first, second, tolerance)) {
      const int code = step();
      _Parts.clear();
      if (code == S_OK || HasBeenInterrupted()) return code;
    }
    return step();
  }

  // Whether an operand's cells without image are reported deleted, and its images as modifications.
  static constexpr unsigned char ReportsDeletions = 1, ReportsModifications = 1;

  // Of a sheet that only cuts the other body, and that the journal doesn't tell deleted, the algorithm gets what lies
  // near that. To be called before the sheet is made ready.
  void SetCutter(ZEOBody& cutter, const ZEOBody& other, double tolerance);

  // Make an operand ready for the algorithm. They answer its number, or 0 with null outputs. The flags are those of
  // ZEOQDPolyOperBodyJournal; with deletion reporting the first selected cells are expected to go, the second ones to
  // stay. The observer owns the journal, and the journal the polyhedral body.
  //
  // Full cells: those with matter on all sides. The map leads from polyhedral cells to cells.
  unsigned int PreparePolyBodyOperand(ZEOBody& body, unsigned char deletionReporting, unsigned char modificationMode,
                                      ZEOPolyBody*& polyBody, ZEOQDPolyOperBodyJournal*& journal,
                                      ZEOListPtrZEOCell* fullCells = nullptr, ZEOMapOfPtrToPtr* cells = nullptr);
  void FollowUntouchedBody(ZEOBody& body, unsigned char deletionReporting, unsigned char modificationMode);
  // For a body with exact geometry, which is tessellated. Its own cells are followed.
  unsigned int PreparePolyBodyOperandFromCxBody(ZEOBody& body, unsigned char deletionReporting,
                                                unsigned char modificationMode, ZEOPolyBody*& polyBody,
                                                ZEOQDPolyOperBodyJournal*& journal);
  // For infinite planes and lines, which are cut off around the other operand. Each domain must be a single cell.
  unsigned int PrepareInfinitePolyBodyOperand(ZEOBody& body, ZEOBody& other, unsigned char deletionReporting,
                                              unsigned char modificationMode, ZEOPolyBody*& polyBody,
                                              ZEOQDPolyOperBodyJournal*& journal);
  unsigned int PrepareInfiniteLinearPolyBodyOperand(ZEOBody& body, ZEOBody& other, unsigned char deletionReporting,
                                                    unsigned char modificationMode, ZEOPolyBody*& polyBody,
                                                    ZEOQDPolyOperBodyJournal*& journal);

  // Makes a body of the algorithm's result and tells the operands' journals its cells. Cells of the polyhedral result
  // that come from no operand are created cells: those that are given, else those that the observer knows.
  // A failure leaves no body. The anomalies tell why a result is not fit to become one.
  [[nodiscard]] HRESULT BuildResultBody(ZEOPolyBody& polyResult, const ZEORawCollPV& createdPolyCells, ZEOBody*& result,
                                        ZEOListPtrZEOQDPolyAnomaly* anomalies);
  [[nodiscard]] HRESULT BuildResultBody(ZEOPolyBody& polyResult, ZEOBody*& result,
                                        ZEOListPtrZEOQDPolyAnomaly* anomalies);

  // Report the run in the journals that there are.
  void ManageJournaling(ZEOBody& result);
  void FillOperJournal(ZEOBody& result, ZEOKVXJournalList& journal);
  void FillCellTrackerJournal(ZEOBody& result, ZEOKVXJournalList& journal);

  // Runs an algorithm of the kernel that has its operands, from 5 to 90 percent of the progress.
  template <class Algorithm>
  HRESULT RunAlgorithm(Algorithm& algorithm) {
    if (IsOnShortWay()) return algorithm.Run();  // Progress never goes back, and the long way may follow.
    ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(5.0, 90.0);
    algorithm.SetProgressCallback(progress.Get());
    const HRESULT code = algorithm.Run();
    EndChildProgressCallBack(progress);
    return HasBeenInterrupted() ? E_FAIL : code < 0 ? FailOnOperands() : code;
  }
  // The error of an algorithm that failed. It names the cells at fault, if an operand has some.
  HRESULT FailOnOperands();
  // The error that names the cells of the operands with which something is wrong; null when there is nothing to say.
  ZEOError* BuildErrorFromInvalidOpd(const ZEOString& messageId);
  // The anomalies are those of an operand's polyhedral body, or of the result.
  ZEOError* BuildErrorFromPolyBody(ZEOPolyBody& polyBody, const ZEOListPtrZEOQDPolyAnomaly& anomalies,
                                   const ZEOString& messageId, unsigned char isResult);

  unsigned char _VolumeJournalMode = 0;
  unsigned char _EdgeInJournalExpected = 0;
  unsigned char _VtxInJournalExpected = 0;
  unsigned char _AuthorizeNotReadyBody = 0;
  // How the triangles of free shells face against the oriented normals.
  short _MeshOriVsSurfacicShell = -1;
  // Gives the operands canonical supports.
  short _CanonicityTransfer = 0;
  unsigned char _PolyVolumeMode = 0;

  ZEOQDPolyWrappingNaryObserver _Observer;
  // Result cells that come from no operand, and their polyhedral cells.
  ZEOListPtrZEOCell _CreatedCells;
  ZEORawCollPV _CreatedPolyCells;

 private:
  std::unique_ptr<ZEOQDPolyOperBodyJournal> CreateOperandJournal(ZEOBody& body, ZEOPolyBody* polyBody,
                                                                 unsigned char deletionReporting,
                                                                 unsigned char modificationMode) const;
  // Runs an adapter on the body, and answers it for its pairs of cells. Null when it gives no image.
  std::unique_ptr<ZEOQDPolyBodyAdapter> RunAdapter(ZEOBody& body, ZEORef<ZEOPolyBody>& image) const;
  template <class CutOff>
  unsigned int PrepareInfiniteOperand(ZEOBody& body, unsigned char deletionReporting, unsigned char modificationMode,
                                      ZEOPolyBody*& polyBody, ZEOQDPolyOperBodyJournal*& journal, CutOff cutOff);
  unsigned int AppendOperand(std::unique_ptr<ZEOQDPolyOperBodyJournal> operand, ZEOPolyBody*& polyBody,
                             ZEOQDPolyOperBodyJournal*& journal);

  bool IsReady(ZEOPolyBody& polyBody, ZEOListPtrZEOQDPolyAnomaly* anomalies);
  int GetSmartLevel() const;
  void PrepareImport(const ZEOPolyBody& polyResult, ZEOQDPolyImportSmartBehavior& behavior);
  void CollectImageCells(const ZEOQDPolyBodyPrivateImporter& importer, ZEOQDPolyOperBodyJournal& journal) const;
  void ReportOperands(ZEOKVXJournalList& journal, unsigned char multiParents, unsigned char cellTracker) const;
  void ReportCellsWithoutParent(const ZEOBody& result, ZEOKVXJournalList& journal) const;

  // Null when the whole body goes into the run.
  std::shared_ptr<ZEOQDPolyBodyPart> FindPart(const ZEOBody& body) const;

  unsigned int _AttributeKey;                              // of the marks that all operands share
  std::vector<std::shared_ptr<ZEOQDPolyBodyPart>> _Parts;  // of both operands, on the short way
  std::unique_ptr<ZEOQDPolyBodyPart> _Cutter;              // null when all of it goes into the run
};

// The operands of a run, the first one first.
//   for (ZEOQDPolyWrappingOperandJournalIterator it(wrapping); !it.IsEnd(); it.Next()) it.GetJournal()->…
class ZEO_OPERATORS_API ZEOQDPolyWrappingOperandJournalIterator {
 public:
  explicit ZEOQDPolyWrappingOperandJournalIterator(const ZEOQDPolyWrappingOperTopExt& wrapping)
      : _Journals(wrapping.GetObserver().GetListOfOperandJournal()) {}
  void Begin() { _Operand = 1; }
  void Next() { ++_Operand; }
  // Stands before the first.
  void Reset() { _Operand = 0; }
  unsigned char IsEnd() const { return _Operand > _Journals.Size(); }
  // Null outside.
  ZEOQDPolyOperBodyJournal* GetJournal() const {
    return static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(_Operand));
  }

 private:
  const ZEORawCollPV& _Journals;
  int _Operand = 1;
};
