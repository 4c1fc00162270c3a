#pragma once

#include <array>
#include <deque>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"

class ZEOPolyBodyNarySplitter;

// Divides volumes or faces by all dividing bodies at once.
class ZEOQDPolyPartitioningTopExt : public ZEOQDPolyWrappingOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPartitioningTopExt, "PolyPartitioning")
  static constexpr short DefaultLevel = 9899;

  // A volume with its own dividing bodies.
  struct ZEOQDPolyCellToDivide {
    ZEOCell* cell;
    ZEOListPtrZEOBody dividingBodies;
  };
  struct Options {
    ZEOListPtrZEOCell cellsToDivide;  // all if empty
    std::vector<ZEOQDPolyCellToDivide> cellsWithOwnBodies;
    bool wantsFiliation = false;
    ZEODynExtrapolationMode extrapolationMode = ZEODynNoExtrapolation;
    ZEODynExtrapolationLimit extrapolationLimit = ZEODynBodyBoundingBox;
    bool followsImprints = false;
    bool projects = false;
  };
  Options options;

  ZEOQDPolyPartitioningTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                              const ZEOListPtrZEOBody& dividingBodies)
      : ZEOQDPolyWrappingOperTopExt(factory, topData), _Body(body), _DividingBodies(dividingBodies) {}

  const ZEOQDPolyPartitioningCellFiliation* GetFiliation(const ZEOCell& resultCell) const;
  void GetFiliations(ZEOListPtrZEOCell& cells, ZEORawCollPV& filiations) const;

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 4; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  // Returns -1 if the cells have different dimensions, or don't fit the body.
  int GetDimensionOfCells() const;
  bool CanDivide(int dimensionOfCells) const;
  // Returns the bodies that were given to the factory, then those of single cells, each once.
  ZEOListPtrZEOBody GetAllDividingBodies() const;

  HRESULT RunNarySplit(bool dividesFaces);
  HRESULT PrepareDividingBody(ZEOBody& body, ZEOPolyBody*& polyBody);
  void AddSplitterInfos(ZEOPolyBodyNarySplitter& splitter, const ZEOMapOfPtrToInt& numbers) const;
  ZEOListPtrZEOCell GetCellsWithCommonBodies() const;
  HRESULT BuildResult(ZEOPolyBody& polyResult, bool dividesFaces);
  ZEOQDPolyPartitioningCellFiliation& AddFiliation(ZEOCell& resultCell);
  void ComputeResultVolumesFiliation(ZEOBody& result, ZEOKVXJournalList& journal);
  void ComputeResultFacesFiliation(const ZEOBody& result, const ZEOKVXJournalList& journal);
  void FindDividingBodiesOfFaces(const ZEOBody& result, const ZEOKVXJournalList& journal);

  // The number of cells on the positive, on the negative and on an unknown side of a dividing body.
  using SideCounts = std::array<int, 3>;
  std::vector<SideCounts> CountSides() const;

  ZEOBody& _Body;
  const ZEOListPtrZEOBody _DividingBodies;
  unsigned char _UsesOwnBodies = 0;

  // The results of the last run.
  std::deque<ZEOQDPolyPartitioningCellFiliation> _Filiations;
  ZEOMapOfPtrToPtr _FiliationOfCell;
};
