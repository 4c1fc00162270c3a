#pragma once

#include <unordered_map>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBoundaryTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBoundaryTopExt, "PolyBoundary")

  ZEOQDPolyBoundaryTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEODomain* domain,
                          ZEOCell* cell, ZEOHybPropagateMode mode)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Domain(domain), _Cell(cell), _Mode(mode) {}

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  // Border cells that hang together: edges in walking order, or one vertex.
  struct Link {
    ZEOCell* cell;
    short sign;         // 1 or -1 as the chain runs through the edge.
    short orientation;  // 1 when the edge has its shell on the left, else -1.
  };
  using Chain = std::vector<Link>;
  // The border edges that meet at each vertex.
  using EdgesAtVertex = std::unordered_map<const ZEOCell*, ZEOListPtrZEOGeometry>;

  // 1 without border.
  HRESULT ComputeChains(int dimension, std::vector<Chain>& chains) const;
  HRESULT ComputeBoundingCells(int dimension, ZEOListPtrZEOCell& cells, ZEOMapOfPtrToInt& orientations) const;
  static EdgesAtVertex GetEdgesAtVertices(const std::vector<Chain>& chains);
  ZEOBody* BuildBoundaryBody(const std::vector<Chain>& chains, const EdgesAtVertex& edgesAt) const;
  // What is left around the edge at that position.
  static Chain CutAtCorners(const Chain& chain, int position, const EdgesAtVertex& edgesAt);
  ZEODomain* CreateDomain(const Chain& chain, const Link& reference) const;
  static void FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result, const EdgesAtVertex& edgesAt);

  ZEOBody& _Body;
  ZEODomain* const _Domain;
  ZEOCell* const _Cell;
  ZEOHybPropagateMode _Mode;
};
