#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCellHashTable;
class ZEOMapOfPtrToInt;

// What the caller of an operator expects to happen to a followed cell.
enum ZEOQDPolyCellJournalExpectation { ZEOQDPolyExpectNothing = 0, ZEOQDPolyExpectKeep = 1, ZEOQDPolyExpectRemove = 2 };

// What became of one cell of an operand: its images in the polyhedral result, and the result cells made of them.
//
// A followed cell is marked if one of its result cells has its own dimension. The mark is an attribute, whose key all
// operands of a run share.
class ZEO_OPERATORS_API ZEOQDPolyOperCellJournal {
 public:
  // `polyCell` represents the cell, and may be null. `orientation` is that of the polyhedral cell relative to the cell,
  // or 2 if unknown.
  ZEOQDPolyOperCellJournal(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation);
  ~ZEOQDPolyOperCellJournal();

  ZEOCell& GetInitialCell() const { return _Cell; }
  ZEOPolyCell* GetInitialPolyCell() const { return _PolyCell; }
  void SetInputPolyCell(ZEOPolyCell* polyCell) { _PolyCell = polyCell; }
  // Returns 1 or -1, or 0 if unknown.
  int GetInitialRelativeOrientation() const { return _Orientation; }

  // ---- Images, as the algorithm reports them ----

  // `orientation` is 1 or -1 for a copy of the cell, otherwise 0. The flags say whether the image comes from several
  // polyhedral cells, from several cells, and from a cell of another dimension.
  void AppendImagePolyCell(ZEOPolyCell& image, int orientation, unsigned char severalSources,
                           unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  unsigned char HasImage(const ZEOPolyCell& image) const { return FindImage(image) >= 0; }
  // Change an image that was added before.
  void UpdateCloneImageOrientation(const ZEOPolyCell& image, int orientation);
  void UpdateImageSourceInformation(const ZEOPolyCell& image, unsigned char severalSources,
                                    unsigned char severalDistinctSources, unsigned char dimensionDiffers);
  void ResetImages();

  // ---- Result cells, as the import reports them. With a key that is not 0 they may mark the followed cell ----

  // Returns E_FAIL if there is no such image.
  HRESULT UpdateImageCell(ZEOCell& cell, const ZEOPolyCell& image, unsigned int key);
  // Sets the result cell that comes from no polyhedral cell. There is at most one: a further call replaces it.
  HRESULT AttachImageCell(ZEOCell& cell, unsigned int key);
  // Removes the result cells that aren't in the table, or all if `table` is null. Returns their number.
  int RemoveUnexpectedImageCells(unsigned int key, const ZEOCellHashTable* table);
  // Marks the followed cell if one of its result cells has its dimension.
  void UpdateImageInfoAttribute(unsigned int key);
  unsigned char HasResultCellWithSameDim(unsigned int key) const;

  // ---- Queries. They empty the lists first ----

  // Returns the image if it is a copy that has no result cell yet, otherwise null and orientation 0. There are several
  // copies where surfaces touch that are wound against each other. Then returns the first one, if all are such copies
  // with the same orientation.
  ZEOPolyCell* GetClonedPolyCell(int& orientation, unsigned char excludeSeveralDistinctSources) const;
  void GetImageCells(ZEOListPtrZEOCell& cells, unsigned char sameDimensionOnly,
                     unsigned char excludeSeveralDistinctSources) const;
  void GetImagePolyCells(ZEORawCollPV& polyCells, unsigned char sameDimensionOnly,
                         unsigned char excludeSeveralDistinctSources) const;
  // Returns whether an image has several sources. These are one cell if operands share it.
  unsigned char HasMergedImage() const;
  // Gets the result cells that come from this cell alone, and those that come from others, too; then the same two lists
  // for result cells that have a source of another dimension.
  void GetListsOfImageCells(ZEOListPtrZEOCell& own, ZEOListPtrZEOCell& shared, ZEOListPtrZEOCell& ownOtherDimension,
                            ZEOListPtrZEOCell& sharedOtherDimension) const;
  ZEOCell* RetrieveImageCellFromPolyCell(const ZEOPolyCell& image) const;
  // A cell is kept if it has a copy, and removed if it has no image of its own dimension.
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
  int FindImage(const ZEOPolyCell& polyCell) const;  // -1 if there is none
  void AppendImage(const Image& image);
  void IndexImages();
  HRESULT SetImageCell(Image& image, ZEOCell& cell, unsigned int key);

  ZEOCell& _Cell;
  ZEOPolyCell* _PolyCell;
  signed char _Orientation;
  ZEOSmallVector<Image, 1> _Images;
  // Positions in `_Images`, by polyhedral cell; null unless there are many.
  std::unique_ptr<ZEOMapOfPtrToInt> _Positions;
};
