#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Maps the cells and domains of one body to those that they became in another body.
//
//   ZEOQDPolyBodiesMapping toExact(*polyBody, *exactBody);
//   if (toExact.UpdateMappingFromJournal(*journal) < 0) return E_FAIL;
//   ZEOCell* image = toExact.GetSingleImageCell(cell);
class ZEO_OPERATORS_API ZEOQDPolyBodiesMapping {
 public:
  ZEOQDPolyBodiesMapping(ZEOBody& input, ZEOBody& result) : _Input(&input), _Result(&result) {}

  ZEOBody* GetSourceBody() const { return _Input; }
  ZEOBody* GetImageBody() const { return _Result; }

  // The list is empty for an unknown cell.
  void GetImageCells(const ZEOCell* cell, ZEOListPtrZEOCell& images) const;
  // Return null if there is no image, or several. A domain has an image if the images of all its cells are in that one
  // domain.
  ZEOCell* GetSingleImageCell(const ZEOCell* cell) const;
  ZEODomain* GetSingleImageDomain(const ZEODomain* domain) const;

  // Adds images: domain to domain, cell to cell, and cell to ZEOListPtrZEOCell. The lists are copied.
  void SetMapping(const ZEOMapOfPtrToPtr& domains, const ZEOMapOfPtrToPtr& cells, const ZEOMapOfPtrToPtr& cellLists);
  // Reads from the journal how the input became the result. Edges and vertices inside a shell or wire aren't in the
  // journal.
  HRESULT UpdateMappingFromJournal(const ZEOKVXJournalList& journal);
  // Reports every cell with its images. `type` must be `ZEOKVXJournal::Modification`.
  HRESULT UpdateJournalFromMapping(ZEOKVXJournalList& journal, int type) const;

  // Appends a mapping that starts at this result: this mapping then leads to the result of `next`. If a cell or domain
  // has no image there, returns E_FAIL and changes nothing.
  HRESULT ConcatenateWith(const ZEOQDPolyBodiesMapping& next);

 private:
  void AddImages(ZEOCell& cell, const ZEOListPtrZEOCell& images);
  HRESULT UpdateCellMappingFromJournal(ZEOCell& cell, const ZEOKVXJournalList& journal);
  void MapDomains();

  ZEOBody* _Input;
  ZEOBody* _Result;
  ZEOMapOfPtrToPtr _Domains;

  // A cell with its images, in the order in which they were found.
  struct CellImages {
    ZEOCell* cell;
    ZEOListPtrZEOCell images;
  };
  std::vector<CellImages> _Cells;
  ZEOMapOfPtrToInt _PositionOfCell;  // counts from 1
};
