/*
 * Picks cells of a body or of a given list and builds a new body from them. The constructors fix
 * the choice: the listed cells, what is left after removing cells, or the cells that bound just
 * one domain. Run has IdentifyPolyCellsToKeep refill _Kept, which sorts oriented cells by
 * dimension, then hands them to the tool kit from dimension 3 down to 0. A _Dimension of 0 or more
 * restricts the result to that dimension; a negative one lets cells of different dimensions
 * through.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"

#include <algorithm>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

ZEOQDPolyBodyExtractCells::ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body,
                                                     const ZEOListPtrZEOCell& removed,
                                                     ZEOSoftwareConfiguration* configuration)
    : _Factory(factory),
      _Body(&body),
      _Cells(removed),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Selection(Selection::OtherCells) {}

// If freeBoundary is zero, _Cells stays empty here, and IdentifyPolyCellsToKeep lists the body's
// cells of _Dimension instead.
ZEOQDPolyBodyExtractCells::ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOBody& body,
                                                     unsigned char freeBoundary,
                                                     ZEOSoftwareConfiguration* configuration)
    : _Factory(factory),
      _Body(&body),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Selection(freeBoundary ? Selection::FreeBoundary : Selection::GivenCells) {}

// Null orientations become an empty collection, which leads to unknown orientations unless the
// list of cells is empty, too.
ZEOQDPolyBodyExtractCells::ZEOQDPolyBodyExtractCells(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOCell& cells,
                                                     const ZEORawCollint* orientations,
                                                     ZEOSoftwareConfiguration* configuration)
    : _Factory(factory),
      _Cells(cells),
      _Orientations(orientations ? *orientations : ZEORawCollint()),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Selection(Selection::GivenCells) {}

HRESULT ZEOQDPolyBodyExtractCells::Run(ZEOBody*& result) {
  result = nullptr;
  if (IdentifyPolyCellsToKeep() < 0) return E_FAIL;

  ZEOQDPolyOrientedCells cells;
  for (int dimension = 3; dimension >= 0; --dimension) cells.Append(_Kept[dimension]);
  // Having nothing to keep is not a failure: the result stays null and the caller gets S_FALSE.
  if (cells.Size() == 0) return S_FALSE;
  result = ZEOQDPolyBasicToolKit(_Factory, _SoftwareConfig.Get()).CreateBodyFromListOfCells(cells);
  return result ? S_OK : E_FAIL;
}

HRESULT ZEOQDPolyBodyExtractCells::IdentifyPolyCellsToKeep() {
  for (ZEOQDPolyOrientedCells& kept : _Kept) kept = {};
  ZEOListPtrZEOCell cells = _Cells;
  const bool isWholeBody = _Selection == Selection::GivenCells && _Body && _Dimension >= 0;
  if (isWholeBody) _Body->GetCells(cells, _Dimension);
  // A single cell that isn't polyhedral fails the whole run before anything is kept.
  for (const ZEOCell* cell : cells) {
    if (!ZEOTopTools::IsAKVXPolyhedralTopology(cell)) return E_FAIL;
  }
  switch (_Selection) {
    case Selection::OtherCells:
      return KeepOtherCells();
    case Selection::FreeBoundary:
      return KeepFreeBoundary();
    default:
      // Orientations belong to cells by position, so a collection of another length is ignored as
      // a whole.
      KeepHighestCells(cells, _Orientations.Size() == cells.Size() ? &_Orientations : nullptr);
      return S_OK;
  }
}

HRESULT ZEOQDPolyBodyExtractCells::KeepOtherCells() {
  // Cells that a removed cell bounds are removed, too. The list grows while it is read.
  ZEOListPtrZEOCell removed = _Cells;
  ZEOSetOfPtr isRemoved;
  for (const ZEOCell* cell : removed) isRemoved.Insert(cell);
  for (int i = 1; i <= removed.Size(); ++i) {
    const std::unique_ptr<ZEOBoundedCellsIterator> upper(ZEOBoundedCellsIterator::New(*removed[i], *_Body));
    for (; upper && !upper->IsEnd(); upper->Next()) {
      // The test on Insert keeps a cell that is reached by two paths from being listed twice.
      if (isRemoved.Insert(upper->GetCell()) == S_OK) removed.Append(upper->GetCell());
    }
  }

  for (const ZEODomain* domain : _Body->GetDomains()) {
    // A domain of higher dimension than the wanted one is opened, so that the cells bounding its
    // cells are offered instead.
    const bool goesWhole = _Dimension < 0 || domain->GetDimension() <= _Dimension;
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      if (goesWhole && !isRemoved.Contains(cell)) {
        Keep(*cell, orientation);
        continue;
      }
      // A removed cell leaves its remaining boundary. If one face of a cube is removed, the volume
      // goes with it, and the other five faces are kept.
      const std::unique_ptr<ZEOBoundingCellsIterator> lower(ZEOBoundingCellsIterator::New(*cell));
      for (; !lower->IsEnd(); lower->Next()) {
        short side = 1;
        ZEOCell& bounding = *lower->GetCell(&side);
        // The signs multiply: a face with side -1 in a cell of orientation -1 is kept with 1.
        if (!isRemoved.Contains(&bounding)) Keep(bounding, side * orientation);
      }
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyBodyExtractCells::KeepFreeBoundary() {
  ZEOMapOfPtrToInt nbDomainsAt;
  ZEOListPtrZEOCell bounding, free;
  for (ZEODomain* held : _Body->GetDomains()) {
    if (ZEOQDPolyDomainTools::GetBoundingCells(*held, bounding) < 0) return E_FAIL;
    for (const ZEOCell* cell : bounding) nbDomainsAt.Set(cell, nbDomainsAt.Get(cell) + 1);
  }
  // A face between two lumps is counted twice and is not free; a count of 1 means that a single
  // domain has the cell on its boundary.
  for (ZEOMapOfPtrToInt::Iterator it(nbDomainsAt); !it.End(); ++it) {
    if (it.GetData() == 1) free.Append(static_cast<ZEOCell*>(it.GetKey()));
  }
  KeepHighestCells(free, nullptr);
  return S_OK;
}

// Keeps the wanted cells that don't already belong to a higher wanted cell. Given a face, one of
// its edges and a loose edge, it keeps the face and the loose edge.
void ZEOQDPolyBodyExtractCells::KeepHighestCells(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations) {
  int lowest = 3;
  for (const ZEOCell* cell : cells) {
    if (IsWanted(*cell)) lowest = std::min<int>(lowest, cell->GetDimension());
  }
  ZEOSetOfPtr isInHigherCell;
  ZEOListPtrZEOCell lower;
  for (const ZEOCell* cell : cells) {
    if (!IsWanted(*cell)) continue;
    // Starting at the lowest wanted dimension avoids collecting cells that can't be in the list.
    // With a fixed _Dimension this loop doesn't run at all.
    for (int dimension = lowest; dimension < cell->GetDimension(); ++dimension) {
      cell->GetCells(lower, dimension);
      for (const ZEOCell* bounding : lower) isInHigherCell.Insert(bounding);
    }
  }
  for (int i = 1; i <= cells.Size(); ++i) {
    if (!isInHigherCell.Contains(cells[i])) Keep(*cells[i], orientations ? (*orientations)[i] : ZEOOrientationUnknown);
  }
}

unsigned char ZEOQDPolyBodyExtractCells::IsWanted(const ZEOCell& cell) const {
  return _Dimension < 0 || cell.GetDimension() == _Dimension;
}

// The dimension serves as index into _Kept, so it has to be between 0 and 3.
void ZEOQDPolyBodyExtractCells::Keep(ZEOCell& cell, int orientation) {
  if (IsWanted(cell)) _Kept[cell.GetDimension()].Append(cell, orientation);
}
