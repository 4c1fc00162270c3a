#pragma once

#include <unordered_map>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

// The implementation object of ZEOQDPolyBoundaryTopOper. It collects the border cells, puts them into chains, and makes
// a domain of each chain that was asked for.
class ZEOQDPolyBoundaryTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBoundaryTopExt, "PolyBoundary")

  ZEOQDPolyBoundaryTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEODomain* domain,
                          ZEOCell* cell, ZEOHybPropagateMode mode)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Domain(domain), _Cell(cell), _Mode(mode) {}

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  struct Link {
    ZEOCell* cell;
    short sign;         // 1 when the chain runs through the edge from its start to its end, else -1.
    short orientation;  // 1 when the edge has its shell on the left, else -1.
  };
  // Border cells that hang together: edges in walking order, or one vertex.
  using Chain = std::vector<Link>;
  // The border edges that meet at each vertex.
  using EdgesAtVertex = std::unordered_map<const ZEOCell*, ZEOListPtrZEOGeometry>;

  int GetDimensionOfBorder() const;
  // There are no chains when there is no border.
  HRESULT ComputeChains(int dimension, std::vector<Chain>& chains) const;
  HRESULT ComputeBoundingCells(int dimension, ZEOListPtrZEOCell& cells, ZEOMapOfPtrToInt& orientations) const;
  static EdgesAtVertex GetEdgesAtVertices(const std::vector<Chain>& chains);
  ZEOBody* BuildBoundaryBody(const std::vector<Chain>& chains, const EdgesAtVertex& edgesAt) const;
  // The piece of the chain that goes on without a corner on both sides of the edge at that position.
  static Chain CutAtCorners(const Chain& chain, int position, const EdgesAtVertex& edgesAt);
  ZEODomain* CreateDomain(const Chain& chain, const Link& reference) const;
  static void FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result, const EdgesAtVertex& edgesAt);

  ZEOBody& _Body;
  ZEODomain* const _Domain;
  ZEOCell* const _Cell;
  ZEOHybPropagateMode _Mode;
};
