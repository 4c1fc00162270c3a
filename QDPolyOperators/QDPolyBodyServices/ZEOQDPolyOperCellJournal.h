#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCellHashTable;
class ZEOMapOfPtrToInt;

// What the caller of an operator wants of a followed cell.
enum ZEOQDPolyCellJournalExpectation { ZEOQDPolyExpectNothing = 0, ZEOQDPolyExpectKeep = 1, ZEOQDPolyExpectRemove = 2 };

// What became of one cell of an operand: its images in the polyhedral result, and the result cells made of them.
//
// A followed cell is marked, under a key that all operands of a run share, when one of its result cells has its own
// dimension.
class ZEO_OPERATORS_API ZEOQDPolyOperCellJournal {
 public:
  // The polyhedral cell that stands for the cell may be missing. Its orientation against the cell is 2 when unknown.
  ZEOQDPolyOperCellJournal(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation);
  ~ZEOQDPolyOperCellJournal();

  ZEOCell& GetInitialCell() const { return _Cell; }
  ZEOPolyCell* GetInitialPolyCell() const { return _PolyCell; }
  void SetInputPolyCell(ZEOPolyCell* polyCell) { _PolyCell = polyCell; }
  // 1 or -1, 0 when unknown.
  int GetInitialRelativeOrientation() const { return _Orientation; }

  // ---- Images, as the algorithm tells them ----

  // The orientation is 1 or -1 for a copy of the cell, else 0. The flags say: the image comes from more than one
  // polyhedral cell; from more than one cell; from one of another dimension.
  void AppendImagePolyCell(ZEOPolyCell& image, int orientation, unsigned char severalSources,
                           unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  unsigned char HasImage(const ZEOPolyCell& image) const { return FindImage(image) >= 0; }
  // Both change an image that is there.
  void UpdateCloneImageOrientation(const ZEOPolyCell& image, int orientation);
  void UpdateImageSourceInformation(const ZEOPolyCell& image, unsigned char severalSources,
                                    unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  void ResetImages();

  // ---- Result cells, as the import tells them. With a key that is not 0 they may mark the followed cell ----

  // E_FAIL when there is no such image.
  HRESULT UpdateImageCell(ZEOCell& cell, const ZEOPolyCell& image, unsigned int key);
  // A result cell that comes from no polyhedral cell; there is one at most, the last.
  HRESULT AttachImageCell(ZEOCell& cell, unsigned int key);
  // Forgets the result cells that are not in the table, or all without one, and answers how many there were.
  int RemoveUnexpectedImageCells(unsigned int key, const ZEOCellHashTable* table);
  // Marks the followed cell when its result cells are a reason to.
  void UpdateImageInfoAttribute(unsigned int key);
  unsigned char HasResultCellWithSameDim(unsigned int key) const;

  // ---- Questions. Lists are emptied first ----

  // The image, when it is a copy that has no result cell yet; else null and 0. Of several, as there are where surfaces
  // touch that are wound against each other, the first one when all are such copies and run the same way.
  ZEOPolyCell* GetClonedPolyCell(int& orientation, unsigned char excludeSeveralDistinctSources) const;
  void GetImageCells(ZEOListPtrZEOCell& cells, unsigned char sameDimensionOnly,
                     unsigned char excludeSeveralDistinctSources) const;
  void GetImagePolyCells(ZEORawCollPV& polyCells, unsigned char sameDimensionOnly,
                         unsigned char excludeSeveralDistinctSources) const;
  // Some image has several sources. They are one cell where operands share it.
  unsigned char HasMergedImage() const;
  // The result cells that come from this cell alone, and those that come from others too; then the same two for result
  // cells that have a source of another dimension.
  void GetListsOfImageCells(ZEOListPtrZEOCell& own, ZEOListPtrZEOCell& shared, ZEOListPtrZEOCell& ownOtherDimension,
                            ZEOListPtrZEOCell& sharedOtherDimension) const;
  ZEOCell* RetrieveImageCellFromPolyCell(const ZEOPolyCell& image) const;
  // A cell is kept when it has a copy, and removed when it has no image of its own dimension.
  unsigned char CheckCellExpectation(ZEOQDPolyCellJournalExpectation expectation) const;

 private:
  enum Flag : unsigned char { SeveralSources = 8, SeveralDistinctSources = 16, DimensionDiffers = 32 };
  struct Image {
    ZEOPolyCell* polyCell;  // null for an attached cell
    ZEOCell* cell;          // null until the import
    signed char orientation;
    unsigned char flags;
  };

  static unsigned char MakeFlags(unsigned char severalSources, unsigned char severalDistinctSources,
                                 unsigned char dimensionDiffers);
  int FindImage(const ZEOPolyCell& polyCell) const;  // -1 when there is none.
  void AppendImage(const Image& image);
  void IndexImages();
  HRESULT SetImageCell(Image& image, ZEOCell& cell, unsigned int key);

  ZEOCell& _Cell;
  ZEOPolyCell* _PolyCell;
  signed char _Orientation;
  ZEOSmallVector<Image, 1> _Images;
  // Where the images of a cell with many of them stand.
  std::unique_ptr<ZEOMapOfPtrToInt> _Positions;
};
