#pragma once

#include <functional>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyOperCellJournal.h"
#include "framework/ZEOQDPolyWrappingNaryObserver.h"

class ZEOQDPolyBodyAdapter;
class ZEOQDPolyBodyPrivateImporter;
class ZEOQDPolyImportSmartBehavior;
class ZEOQDPolyOperBodyJournal;

// Base of the implementation objects that leave their whole work to a single algorithm on polyhedral bodies.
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

  // These set which cells the journal reports, whatever the bodies are. By default, it reports no volumes, and edges
  // and vertices only where shells are open or wires lie.
  void EnableVolumeJournalMode() { _VolumeJournalMode = 1; }
  void SetCellsJournalExpected(unsigned char volumes, unsigned char edges, unsigned char vertices);
  // Accepts a result that fails the check.
  void AuthorizeNotReadyBody(unsigned char authorize) { _AuthorizeNotReadyBody = authorize; }

  void DumpExt(ZEOKVXOutput& out) override;
  void Clear() override;
  void ManageVersioning() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }

  // These decide how the import makes the result: the orientation of wires relative to their polyhedral edges; whether
  // closed shells become volumes even if the polyhedral result doesn't say so; and the operands whose volumes may be
  // reused.
  virtual short GetSpecWireOriVsPolyEdge() { return 1; }
  virtual unsigned char GetVolumicMode() { return 0; }
  virtual void GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies);

 protected:
  ZEOQDPolyWrappingOperTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData);
  ~ZEOQDPolyWrappingOperTopExt() override;

  // The fast path: the algorithm doesn't get the faces of two bodies, or the parts of large faces, that are far from
  // the other body. It only gets parts of the bodies, see ZEOPolyBody::SetPart, and the result takes over what is
  // missing. If that isn't enough to determine the whole result, the run fails, and is repeated with all faces. The
  // second body may also be a sheet or an infinite plane.
  struct PartOperand {
    ZEOBody& body;
    ZEOQDPolyBodyPart::Turn untouched{};  // what happens to solids that the other body doesn't touch
    bool isOnlyRead = false;              // the result contains nothing of this body
    bool isCutSheet = false;  // the result takes over whole faces of this body, and nothing of the second one
  };
  // Returns false if nothing would be gained.
  bool TakeFastPath(const PartOperand& first, const PartOperand& second, double tolerance);
  bool IsOnFastPath() const { return !_Parts.empty(); }
  // Returns whether the bodies are so far from each other on the fast path that there is nothing to run. Then call
  // `FollowUntouchedBody` instead of preparing the operands.
  bool AreApart() const;
  // Runs a step on the fast path and, if that fails, again with all faces. The step must begin with `Clear`, and return
  // 0 on success.
  int RunFastPathFirst(const PartOperand& first, const PartOperand& second, double tolerance,
                       const std::function<int()>& step);

  // Flags of an operand: whether cells without an image are reported as deleted, and images as modifications.
  static constexpr unsigned char ReportsDeletions = 1, ReportsModifications = 1;

  // For a sheet that only cuts `other`, and whose cells aren't reported as deleted: the algorithm only gets the faces
  // near `other`. Call this before the sheet is prepared.
  void SetCutter(ZEOBody& cutter, const ZEOBody& other, double tolerance);

  // These prepare an operand for the algorithm. They return its number, or 0 and null outputs on failure. For the
  // flags, see ZEOQDPolyOperBodyJournal. With deletion reporting, the first selected cells are expected to be removed,
  // and the second ones to be kept. The observer owns the journal, and the journal owns the polyhedral body.
  //
  // `fullCells` receives the cells with matter on all sides. `cells` maps polyhedral cells to cells.
  unsigned int PreparePolyBodyOperand(ZEOBody& body, unsigned char deletionReporting, unsigned char modificationMode,
                                      ZEOPolyBody*& polyBody, ZEOQDPolyOperBodyJournal*& journal,
                                      ZEOListPtrZEOCell* fullCells = nullptr, ZEOMapOfPtrToPtr* cells = nullptr);
  void FollowUntouchedBody(ZEOBody& body, unsigned char deletionReporting, unsigned char modificationMode);
  // For a body with exact geometry, which is tessellated. The journal is about the exact cells.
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

  // Make a body from the algorithm's result, and record its cells in the journals of the operands. Cells of the
  // polyhedral result that come from no operand are created cells: those in `createdPolyCells`, or otherwise those that
  // the observer has found. A failure leaves no body. `anomalies` receives the reasons if a result can't become a body.
  [[nodiscard]] HRESULT BuildResultBody(ZEOPolyBody& polyResult, const ZEORawCollPV& createdPolyCells, ZEOBody*& result,
                                        ZEOListPtrZEOQDPolyAnomaly* anomalies);
  [[nodiscard]] HRESULT BuildResultBody(ZEOPolyBody& polyResult, ZEOBody*& result,
                                        ZEOListPtrZEOQDPolyAnomaly* anomalies);

  // Report the run in the existing journals.
  void ManageJournaling(ZEOBody& result);
  void FillOperJournal(ZEOBody& result, ZEOKVXJournalList& journal);
  void FillCellTrackerJournal(ZEOBody& result, ZEOKVXJournalList& journal);

  // Runs an algorithm of the kernel that has its operands already, from 5 to 90 percent of the progress.
  template <class Algorithm, class... Arguments>
  HRESULT RunAlgorithm(Algorithm& algorithm, Arguments&&... arguments) {
    ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(5.0, 90.0);
    algorithm.SetProgressCallback(progress.Get());
    const HRESULT code = algorithm.Run(arguments...);
    EndChildProgressCallBack(progress);
    return HasBeenInterrupted() ? E_FAIL : code < 0 ? FailOnOperands() : code;
  }
  // Sets the error of an algorithm that failed. It names the cells at fault, if an operand has some.
  HRESULT FailOnOperands();
  // Creates an error that names the invalid cells of the operands. Returns null if there are none.
  ZEOError* BuildErrorFromInvalidOpd(const ZEOString& messageId);
  // `anomalies` are those of an operand's polyhedral body, or of the result.
  ZEOError* BuildErrorFromPolyBody(ZEOPolyBody& polyBody, const ZEOListPtrZEOQDPolyAnomaly& anomalies,
                                   const ZEOString& messageId, unsigned char isResult);

  unsigned char _VolumeJournalMode = 0;
  unsigned char _EdgeInJournalExpected = 0;
  unsigned char _VtxInJournalExpected = 0;
  unsigned char _AuthorizeNotReadyBody = 0;
  // Orientation of the triangles of free shells relative to the oriented normals.
  short _MeshOriVsSurfacicShell = -1;
  // Whether the operands get canonical supports.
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
  // Returns what is expected of a cell: the first selected cells are to be removed, the second ones to be kept.
  ZEOQDPolyCellJournalExpectation GetExpectation(const ZEOCell& cell) const;
  // Runs an adapter on the body, and returns it for its pairs of cells. Returns null if it gives no image.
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

  // Returns null if the whole body is used in the run.
  std::shared_ptr<ZEOQDPolyBodyPart> FindPart(const ZEOBody& body) const;

  unsigned int _AttributeKey;                              // for the marks that all operands share
  std::vector<std::shared_ptr<ZEOQDPolyBodyPart>> _Parts;  // of both operands, on the fast path
  std::unique_ptr<ZEOQDPolyBodyPart> _Cutter;              // null if the whole cutter is used in the run
};

// Iterates over the operands of a run, from the first one.
//   for (ZEOQDPolyWrappingOperandJournalIterator it(wrapping); !it.IsEnd(); it.Next()) it.GetJournal()->…
class ZEO_OPERATORS_API ZEOQDPolyWrappingOperandJournalIterator {
 public:
  explicit ZEOQDPolyWrappingOperandJournalIterator(const ZEOQDPolyWrappingOperTopExt& wrapping)
      : _Journals(wrapping.GetObserver().GetListOfOperandJournal()) {}
  void Begin() { _Operand = 1; }
  void Next() { ++_Operand; }
  // Moves before the first operand.
  void Reset() { _Operand = 0; }
  unsigned char IsEnd() const { return _Operand > _Journals.Size(); }
  // Returns null before the first operand and after the last one.
  ZEOQDPolyOperBodyJournal* GetJournal() const {
    return static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(_Operand));
  }

 private:
  const ZEORawCollPV& _Journals;
  int _Operand = 1;
};
