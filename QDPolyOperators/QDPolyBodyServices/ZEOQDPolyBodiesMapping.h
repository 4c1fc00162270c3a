#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// What the cells and domains of one body became in another one.
//
//   ZEOQDPolyBodiesMapping toExact(*polyBody, *exactBody);
//   if (toExact.UpdateMappingFromJournal(*journal) < 0) return E_FAIL;
//   ZEOCell* image = toExact.GetSingleImageCell(cell);
class ZEO_OPERATORS_API ZEOQDPolyBodiesMapping {
 public:
  ZEOQDPolyBodiesMapping(ZEOBody& input, ZEOBody& result) : _Input(&input), _Result(&result) {}

  ZEOBody* GetSourceBody() const { return _Input; }
  ZEOBody* GetImageBody() const { return _Result; }

  // No images at all for a cell that is unknown.
  void GetImageCells(const ZEOCell* cell, ZEOListPtrZEOCell& images) const;
  // Null when there are none or several. A domain has an image when all its cells went into that one.
  ZEOCell* GetSingleImageCell(const ZEOCell* cell) const;
  ZEODomain* GetSingleImageDomain(const ZEODomain* domain) const;

  // Adds images: domain to domain, cell to cell, and cell to ZEOListPtrZEOCell, which is copied.
  void SetMapping(const ZEOMapOfPtrToPtr& domains, const ZEOMapOfPtrToPtr& cells, const ZEOMapOfPtrToPtr& cellLists);
  // The journal tells how the input became the result. Of edges and vertices inside a shell or wire it says nothing.
  HRESULT UpdateMappingFromJournal(const ZEOKVXJournalList& journal);
  // Reports every cell with its images. The only type is a modification.
  HRESULT UpdateJournalFromMapping(ZEOKVXJournalList& journal, int type) const;

  // This mapping then leads to the result of the next one, which starts where this one ends. E_FAIL, and nothing
  // changes, when a cell or domain has no image there.
  HRESULT ConcatenateWith(const ZEOQDPolyBodiesMapping& next);

 private:
  void AddImages(ZEOCell& cell, const ZEOListPtrZEOCell& images);
  HRESULT UpdateCellMappingFromJournal(ZEOCell& cell, const ZEOKVXJournalList& journal);
  void MapDomains();

  ZEOBody* _Input;
  ZEOBody* _Result;
  ZEOMapOfPtrToPtr _Domains;

  // Each cell with its images, in the order in which they were found.
  struct CellImages {
    ZEOCell* cell;
    ZEOListPtrZEOCell images;
  };
  std::vector<CellImages> _Cells;
  ZEOMapOfPtrToInt _PositionOfCell;  // From 1.
};
