#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

class ZEOQDPolyExtractCellsTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyExtractCellsTopExt, "PolyExtractCells")

  ZEOQDPolyExtractCellsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                              const ZEOListPtrZEOCell& cells, unsigned char keep,
                              const ZEORawCollint& orientations = {});

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  // -1 when they differ.
  int GetDimensionOfCells() const;
  void FillJournal(ZEOKVXJournalList& journal, int dimension, const ZEOBody& result) const;
  void ReportFacesOfVolumes(ZEOKVXJournalList& journal, const ZEOBody& result) const;

  ZEOBody& _Body;
  const ZEOListPtrZEOCell _Cells;
  const unsigned char _Keep;
  ZEORawCollint _Orientations;  // The caller's. Unless there is one for each cell, those of the body hold.
};
