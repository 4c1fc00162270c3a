#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

// The options, as they are recorded.
struct ZEOQDPolyLayDownOptions {
  double tolerance = 0;
  bool hasClientTolerance = false;
  bool duplicatesCells = true;
  bool simplifiesCells = false;  // recorded only
  int journalType = ZEOKVXJournal::Creation;
  short recordVersion = 2;

  void DescribeRecord(ZEOQDPolyRecord& record);
};

// Base of the lay-down operators: prepares the body, and reports cells that are copied or already lie on the support.
// The derived classes handle the different kinds of support.
class ZEOQDPolyLayDownTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyLayDownTopExt, "PolyLayDown")

  ZEOQDPolyLayDownTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& support);

  ZEOQDPolyLayDownOptions options;
  ZEOLayDownDiagnostic GetDiagnostic() const { return _Diagnostic; }
  ZEOLayDownAnalysis GetAnalysis() const { return _Analysis; }
  unsigned char IsResultFullyCoveringInitialBody() const { return _IsFullyCovering; }
  unsigned char IsResultDisconnectingTargetBody(ZEOListPtrZEOCell& cells, ZEOListPtrZEODomain& domains);

  int RunOperator() override;
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override { options.DescribeRecord(record); }
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void Clear() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }
  void ManageVersioning() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }

 protected:
  // How the journal reports where laid cells come from. In the advanced mode, it also names the cells of the support.
  enum JournalMode { ModificationJournal, CreationJournal, AdvancedCreationJournal };

  virtual void PrepareRun() { Clear(); }
  // Lays down the wires of the prepared body. Returns this body, a new body of the laid pieces, or null.
  virtual ZEOBody* LayDownWires(ZEOBody& prepared) = 0;
  // Makes the vertex refer to the support cell under it. Returns false if there is none.
  virtual bool LayDownVertex(ZEOVertex& vertex) = 0;

  void SetOutcome(ZEOLayDownDiagnostic diagnostic, ZEOLayDownAnalysis analysis, bool isFullyCovering);
  // Makes a result of laid edges that aren't those of the prepared body. Returns null if there are none.
  ZEOBody* BuildResultOfPieces(const ZEOQDPolyOrientedCells& pieces, bool isFullyCovering);
  // Returns whether the prepared body is a copy of the caller's.
  bool IsCopy(const ZEOBody& prepared) const { return &prepared != &_Body; }

  ZEOBody& _Body;
  ZEOBody& _Support;
  JournalMode _JournalMode = CreationJournal;

 private:
  ZEOBody* PrepareBody(const ZEOListPtrZEOCell& cells, bool& isLaid);
  ZEOBody* ConvertBody();
  ZEOBody* DuplicateBody(const ZEOListPtrZEOCell& cells, bool isLyingOn);
  ZEOBody* LayDownPoints(ZEOBody& prepared);
  template <class Function>
  void ReportCells(Function&& report);

  bool _IsFullyCovering = false;
  ZEOLayDownDiagnostic _Diagnostic = NoLayDown;
  ZEOLayDownAnalysis _Analysis = EmptyResult;
};
