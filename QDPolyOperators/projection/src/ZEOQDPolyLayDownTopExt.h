#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

// What callers can set, as records hold it.
struct ZEOQDPolyLayDownOptions {
  double tolerance = 0;
  bool hasClientTolerance = false;
  bool duplicatesCells = true;
  bool simplifiesCells = false;  // recorded only
  int journalType = ZEOKVXJournal::Creation;
  short recordVersion = 2;

  void DescribeRecord(ZEOQDPolyRecord& record);
};

// Base of the lay-downs: prepares the body, journals what is copied or lies on the support already. The derived classes
// know their kind of support.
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
  // How the journal tells where laid cells come from. The advanced form names the support cells too.
  enum JournalMode { ModificationJournal, CreationJournal, AdvancedCreationJournal };

  virtual void PrepareRun() { Clear(); }
  // Lays the wires of the prepared body. Answers it, a new body of the laid pieces, or null.
  virtual ZEOBody* LayDownWires(ZEOBody& prepared) = 0;
  // Links the vertex to the support cell under it.
  virtual bool LayDownVertex(ZEOVertex& vertex) = 0;

  void SetOutcome(ZEOLayDownDiagnostic diagnostic, ZEOLayDownAnalysis analysis, bool isFullyCovering);
  // Makes the result of laid edges that are not those of the prepared body; null without any.
  ZEOBody* BuildResultOfPieces(const ZEOQDPolyOrientedCells& pieces, bool isFullyCovering);
  // The prepared body is a copy of the caller's.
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
