/*
 * Records what became of one cell. Each entry of the image list pairs a polyhedral cell with the
 * result cell later made from it, and adds an orientation and flags about its sources. Polyhedral
 * images are appended first; UpdateImageCell then finds their entries and fills in the result
 * cells, while AttachImageCell serves a result cell that has no polyhedral image. The queries
 * filter this one list. A table of positions backs the search once the list is long and has to
 * follow each change of it. A mark in an attribute of the cell tells that a result cell of equal
 * dimension was set.
 */
#include "QDPolyBodyServices/ZEOQDPolyOperCellJournal.h"

#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Up to this number, images are searched one by one. For more of them, a table is faster.
constexpr std::size_t MaxSearchedImages = 16;

}  // namespace

// An unknown orientation is stored as 0, so that the other values can be kept as they are in a
// signed char.
ZEOQDPolyOperCellJournal::ZEOQDPolyOperCellJournal(ZEOCell& cell, ZEOPolyCell* polyCell, short orientation)
    : _Cell(cell),
      _PolyCell(polyCell),
      _Orientation(orientation == ZEOOrientationUnknown ? 0 : static_cast<signed char>(orientation)) {}

ZEOQDPolyOperCellJournal::~ZEOQDPolyOperCellJournal() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Images

void ZEOQDPolyOperCellJournal::AppendImagePolyCell(ZEOPolyCell& image, int orientation, unsigned char severalSources,
                                                   unsigned char severalDistinctSources,
                                                   unsigned char dimensionDiffers) {
  // The entry starts without a result cell. It keeps the address of the image, which must stay
  // valid until ResetImages or the end of the journal.
  AppendImage({&image, nullptr, static_cast<signed char>(orientation),
               MakeFlags(severalSources, severalDistinctSources, dimensionDiffers)});
}

// Changes nothing if the image was not appended before.
void ZEOQDPolyOperCellJournal::UpdateCloneImageOrientation(const ZEOPolyCell& image, int orientation) {
  const int position = FindImage(image);
  if (position >= 0) _Images[position].orientation = static_cast<signed char>(orientation);
}

void ZEOQDPolyOperCellJournal::UpdateImageSourceInformation(const ZEOPolyCell& image, unsigned char severalSources,
                                                            unsigned char severalDistinctSources,
                                                            unsigned char dimensionDiffers) {
  const int position = FindImage(image);
  if (position >= 0) _Images[position].flags = MakeFlags(severalSources, severalDistinctSources, dimensionDiffers);
}

// The table must go along with the list: FindImage prefers it and would otherwise return positions
// in a list that is now empty.
void ZEOQDPolyOperCellJournal::ResetImages() {
  _Images.clear();
  _Positions.reset();
}

// Any non-zero argument sets its bit, whatever its value: (1, 0, 1) gives SeveralSources |
// DimensionDiffers.
unsigned char ZEOQDPolyOperCellJournal::MakeFlags(unsigned char severalSources, unsigned char severalDistinctSources,
                                                  unsigned char dimensionDiffers) {
  return (severalSources ? SeveralSources : 0) | (severalDistinctSources ? SeveralDistinctSources : 0) |
         (dimensionDiffers ? DimensionDiffers : 0);
}

// Returns the position from 0 in _Images, or -1 if the image is unknown. The position holds only
// until entries are removed.
int ZEOQDPolyOperCellJournal::FindImage(const ZEOPolyCell& polyCell) const {
  if (_Positions) {
    int position = -1;
    _Positions->Locate(&polyCell, position);
    return position;
  }
  const auto found = std::ranges::find(_Images, &polyCell, &Image::polyCell);
  return found != _Images.end() ? static_cast<int>(found - _Images.begin()) : -1;
}

// The 17th image creates the table, which then covers all entries so far. Later images are added
// to it one at a time, under the position they have just taken at the end of the list.
void ZEOQDPolyOperCellJournal::AppendImage(const Image& image) {
  _Images.push_back(image);
  if (_Positions) {
    _Positions->Insert(image.polyCell, static_cast<int>(_Images.size()) - 1);
  } else if (_Images.size() > MaxSearchedImages) {
    IndexImages();
  }
}

// Starts from a new table, so it also serves after a removal, when the old positions no longer
// match the list.
void ZEOQDPolyOperCellJournal::IndexImages() {
  _Positions = std::make_unique<ZEOMapOfPtrToInt>();
  for (std::size_t position = 0; position < _Images.size(); ++position) {
    _Positions->Insert(_Images[position].polyCell, static_cast<int>(position));
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Result cells

HRESULT ZEOQDPolyOperCellJournal::UpdateImageCell(ZEOCell& cell, const ZEOPolyCell& image, unsigned int key) {
  // Only an image that was appended before can receive a cell; for others the call fails and sets
  // no mark.
  const int position = FindImage(image);
  return position >= 0 ? SetImageCell(_Images[position], cell, key) : E_FAIL;
}

// Uses the entry without a polyhedral cell if there is one, and so replaces the cell it held. The
// list is searched directly because FindImage takes a reference and can't look for null.
HRESULT ZEOQDPolyOperCellJournal::AttachImageCell(ZEOCell& cell, unsigned int key) {
  const auto attached = std::ranges::find(_Images, nullptr, &Image::polyCell);
  if (attached != _Images.end()) return SetImageCell(*attached, cell, key);
  AppendImage({nullptr, nullptr, 0, 0});
  return SetImageCell(_Images.back(), cell, key);
}

// The mark goes to the journal's own cell, not to the result cell. A key of 0 means that no
// attribute is written.
HRESULT ZEOQDPolyOperCellJournal::SetImageCell(Image& image, ZEOCell& cell, unsigned int key) {
  image.cell = &cell;
  const int mark = 1;
  if (key && cell.GetDimension() == _Cell.GetDimension()) _Cell.SetAttribute(key, &mark, sizeof(mark));
  return S_OK;
}

// Takes the result cells that are not in the table out of their entries, or all of them if the
// table is null. Returns how many were taken out.
int ZEOQDPolyOperCellJournal::RemoveUnexpectedImageCells(unsigned int key, const ZEOCellHashTable* table) {
  int nbRemoved = 0;
  for (Image& image : _Images) {
    if (!image.cell || (table && table->Locate(image.cell))) continue;
    image.cell = nullptr;
    ++nbRemoved;
  }
  // An entry with a polyhedral cell stays even without its result cell. One made by
  // AttachImageCell has nothing left and is removed, which shifts the entries behind it, so the
  // table is built again.
  const auto isEmpty = [](const Image& image) { return !image.polyCell && !image.cell; };
  if (_Images.RemoveIf(isEmpty) && _Positions) IndexImages();
  if (nbRemoved && key) {
    // One mark stands for all images, so it can't be corrected for a single one. It is removed,
    // and the cells that remain set it again if one of them has the right dimension.
    _Cell.RemoveAttribute(key);
    UpdateImageInfoAttribute(key);
  }
  return nbRemoved;
}

// Sets each result cell to itself just for the mark. This can add the mark but not clear it, so an
// outdated one must be removed first.
void ZEOQDPolyOperCellJournal::UpdateImageInfoAttribute(unsigned int key) {
  for (Image& image : _Images) {
    if (image.cell) SetImageCell(image, *image.cell, key);
  }
}

// The mark starts at 0, which is the answer if the attribute gives no other value.
unsigned char ZEOQDPolyOperCellJournal::HasResultCellWithSameDim(unsigned int key) const {
  int mark = 0;
  _Cell.GetAttribute(key, &mark, sizeof(mark));
  return mark != 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

ZEOPolyCell* ZEOQDPolyOperCellJournal::GetClonedPolyCell(int& orientation,
                                                         unsigned char excludeSeveralDistinctSources) const {
  // An image counts as a copy if it has no result cell yet, and a known orientation equal to that
  // of the first image.
  const auto isCopy = [&](const Image& image) {
    return image.polyCell && !image.cell && image.orientation != 0 &&
           image.orientation == _Images.front().orientation &&
           !(excludeSeveralDistinctSources && image.flags & SeveralDistinctSources);
  };
  // One image that isn't a copy spoils the answer for all. Orientations 1 and 1 return the first
  // polyhedral cell with 1; orientations 1 and -1 return null with 0, as does an empty list.
  const bool isCopied = !_Images.empty() && std::ranges::all_of(_Images, isCopy);
  orientation = isCopied ? _Images.front().orientation : 0;
  return isCopied ? _Images.front().polyCell : nullptr;
}

void ZEOQDPolyOperCellJournal::GetImageCells(ZEOListPtrZEOCell& cells, unsigned char sameDimensionOnly,
                                             unsigned char excludeSeveralDistinctSources) const {
  cells.RemoveAll();
  for (const Image& image : _Images) {
    if (!image.cell || (excludeSeveralDistinctSources && image.flags & SeveralDistinctSources)) continue;
    if (!sameDimensionOnly || image.cell->GetDimension() == _Cell.GetDimension()) cells.Append(image.cell);
  }
}

void ZEOQDPolyOperCellJournal::GetImagePolyCells(ZEORawCollPV& polyCells, unsigned char sameDimensionOnly,
                                                 unsigned char excludeSeveralDistinctSources) const {
  polyCells.RemoveAll();
  for (const Image& image : _Images) {
    if (!image.polyCell || (excludeSeveralDistinctSources && image.flags & SeveralDistinctSources)) continue;
    if (!sameDimensionOnly || image.polyCell->GetDimension() == _Cell.GetDimension()) polyCells.Append(image.polyCell);
  }
}

unsigned char ZEOQDPolyOperCellJournal::HasMergedImage() const {
  return std::ranges::any_of(_Images, [](const Image& image) { return (image.flags & SeveralSources) != 0; });
}

void ZEOQDPolyOperCellJournal::GetListsOfImageCells(ZEOListPtrZEOCell& own, ZEOListPtrZEOCell& shared,
                                                    ZEOListPtrZEOCell& ownOtherDimension,
                                                    ZEOListPtrZEOCell& sharedOtherDimension) const {
  // The order matters, since the index below is computed from the flags: 1 for several distinct
  // sources plus 2 for another dimension. An image with both flags goes to lists[3],
  // sharedOtherDimension.
  ZEOListPtrZEOCell* const lists[] = {&own, &shared, &ownOtherDimension, &sharedOtherDimension};
  for (ZEOListPtrZEOCell* list : lists) list->RemoveAll();
  for (const Image& image : _Images) {
    const int list = (image.flags & SeveralDistinctSources ? 1 : 0) + (image.flags & DimensionDiffers ? 2 : 0);
    if (image.cell) lists[list]->Append(image.cell);
  }
  // A run with parts of the operands may have taken one volume for several.
  if (_Cell.GetDimension() < 3) return;
  for (ZEOListPtrZEOCell* list : lists) list->RemoveDuplicates();
}

ZEOCell* ZEOQDPolyOperCellJournal::RetrieveImageCellFromPolyCell(const ZEOPolyCell& image) const {
  const int position = FindImage(image);
  return position >= 0 ? _Images[position].cell : nullptr;
}

// Only polyhedral images of the cell's own dimension count. If removal is expected, one such image
// is enough to return 0. For other expectations, the answer is 1 as soon as one of them has a
// non-zero orientation, and 0 if none has.
unsigned char ZEOQDPolyOperCellJournal::CheckCellExpectation(ZEOQDPolyCellJournalExpectation expectation) const {
  const bool isToBeRemoved = expectation == ZEOQDPolyExpectRemove;
  for (const Image& image : _Images) {
    if (!image.polyCell || image.polyCell->GetDimension() != _Cell.GetDimension()) continue;
    if (isToBeRemoved) return 0;
    if (image.orientation) return 1;
  }
  return isToBeRemoved;
}
