#pragma once

#include <optional>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

// The implementation object of ZEOQDPolyExtractCellsTopOper. It lets the cell extractor make the body, and tells in the
// journal which cells are kept or deleted and which have become a border.
class ZEOQDPolyExtractCellsTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyExtractCellsTopExt, "PolyExtractCells")

  ZEOQDPolyExtractCellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                              const ZEOListPtrZEOCell& cells, unsigned char keep,
                              std::optional<ZEORawCollint> orientations = std::nullopt);

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // Answers 1 and no body when nothing is left.
  HRESULT Extract(int dimension, ZEOBody*& result) const;
  ZEORawCollint ChooseOrientations(int dimension) const;

  void FillJournal(ZEOKVXJournalList& journal, int dimension, const ZEOBody& result) const;
  void ReportKeptCells(ZEOKVXJournalList& journal) const;
  void ReportFacesOfVolumes(ZEOKVXJournalList& journal, const ZEOBody& result) const;

  ZEOBody& _Body;
  const ZEOListPtrZEOCell _Cells;
  const unsigned char _Keep;                   // Without it the cells are removed, and all others are kept.
  std::optional<ZEORawCollint> _Orientations;  // As the caller gave them, even if their number is wrong.
};
