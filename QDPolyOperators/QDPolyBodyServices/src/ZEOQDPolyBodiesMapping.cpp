/*
 * Keeps track of which cells and domains of a result body stem from those of an input body. Cell
 * images lie in a vector, and a map gives the place of each cell in it, counted from 1 so that 0
 * can mean unknown. The mapping is filled from given maps or from a journal, and can be written
 * back to a journal or chained with the mapping of a following operation. The first images
 * recorded for a cell stay, so the order in which sources are read decides between them.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodiesMapping.h"

#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

void ZEOQDPolyBodiesMapping::GetImageCells(const ZEOCell* cell, ZEOListPtrZEOCell& images) const {
  const int position = _PositionOfCell.Get(cell);
  // Positions count from 1 and the vector from 0: the third cell recorded has position 3 and index
  // 2. An unknown cell gives an empty list, as does a cell recorded without images.
  images = position ? _Cells[position - 1].images : ZEOListPtrZEOCell();
}

// Gives null for an unknown cell, for one without images and for one that was split into several.
ZEOCell* ZEOQDPolyBodiesMapping::GetSingleImageCell(const ZEOCell* cell) const {
  const int position = _PositionOfCell.Get(cell);
  return position && _Cells[position - 1].images.Size() == 1 ? _Cells[position - 1].images[1] : nullptr;
}

ZEODomain* ZEOQDPolyBodiesMapping::GetSingleImageDomain(const ZEODomain* domain) const {
  return static_cast<ZEODomain*>(_Domains.Get(domain));
}

// Does nothing if the cell has images already.
void ZEOQDPolyBodiesMapping::AddImages(ZEOCell& cell, const ZEOListPtrZEOCell& images) {
  // The position is taken before the entry is added, so both must happen together: with 4 entries
  // the new cell gets position 5 and lands at index 4.
  if (_PositionOfCell.Insert(&cell, static_cast<int>(_Cells.size()) + 1) == S_OK) _Cells.push_back({&cell, images});
}

void ZEOQDPolyBodiesMapping::SetMapping(const ZEOMapOfPtrToPtr& domains, const ZEOMapOfPtrToPtr& cells,
                                        const ZEOMapOfPtrToPtr& cellLists) {
  for (ZEOMapOfPtrToPtr::Iterator it(domains); !it.End(); ++it) _Domains.Insert(it.GetKey(), it.GetData());
  // Lists go first: a cell found in both maps keeps its list, and its single image is ignored.
  for (ZEOMapOfPtrToPtr::Iterator it(cellLists); !it.End(); ++it) {
    const auto* images = static_cast<const ZEOListPtrZEOCell*>(it.GetData());
    AddImages(*static_cast<ZEOCell*>(it.GetKey()), images ? *images : ZEOListPtrZEOCell());
  }
  for (ZEOMapOfPtrToPtr::Iterator it(cells); !it.End(); ++it) {
    AddImages(*static_cast<ZEOCell*>(it.GetKey()), {static_cast<ZEOCell*>(it.GetData())});
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Journals

HRESULT ZEOQDPolyBodiesMapping::UpdateMappingFromJournal(const ZEOKVXJournalList& journal) {
  ZEOListPtrZEOCell cells;
  ZEORawCollPV ofVertices, ofEdges;
  const HRESULT code = ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(*_Input, cells, ofVertices, ofEdges);
  // The order matters: MapDomains reads the images of the cells found here. The edges and vertices
  // that follow don't influence the domains, and those already mapped as cells of a domain keep
  // their images.
  for (ZEOCell* cell : cells) UpdateCellMappingFromJournal(*cell, journal);
  MapDomains();
  for (const ZEORawCollPV* neighborhoods : {&ofVertices, &ofEdges}) {
    for (const void* entry : *neighborhoods) {
      const auto& neighborhood = *static_cast<const ZEOQDPolyBodyCellNeighborhood*>(entry);
      if (neighborhood.IsCandidateForReporting()) UpdateCellMappingFromJournal(*neighborhood.GetCell(), journal);
    }
  }
  // The neighbourhoods were allocated for this call and nothing else frees them.
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(ofVertices);
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(ofEdges);
  return code;
}

HRESULT ZEOQDPolyBodiesMapping::UpdateCellMappingFromJournal(ZEOCell& cell, const ZEOKVXJournalList& journal) {
  const ZEOListPtrZEOGeometry lasts = journal.GetLasts(cell);
  ZEOListPtrZEOCell images;
  for (ZEOGeometry* last : lasts) {
    auto* image = ZEOKVXCast<ZEOCell>(last);
    // A cell that is its own last descendant hasn't changed, so it isn't recorded as its own
    // image. If nothing else remains, the result is S_FALSE and the cell stays unknown.
    if (image && image != &cell) images.Append(image);
  }
  if (images.Size() == 0) return S_FALSE;
  AddImages(cell, images);
  return S_OK;
}

// Maps an input domain only if the images of its cells lie in exactly one result domain. A shell
// whose faces went to two shells stays unmapped, as does one whose cells have no images.
void ZEOQDPolyBodiesMapping::MapDomains() {
  ZEOMapOfPtrToPtr domainOfImage;
  for (ZEODomain* domain : _Result->GetDomains()) {
    for (ZEOCell* bound : domain->GetOrientedCells()) domainOfImage.Insert(bound, domain);
  }
  for (const ZEODomain* domain : _Input->GetDomains()) {
    ZEOListPtrZEODomain found;
    // Two different domains already settle that there is no single image, so the search stops
    // there.
    for (int rank = 1; rank <= domain->GetNbCells() && found.Size() < 2; ++rank) {
      ZEOListPtrZEOCell images;
      GetImageCells(domain->GetCell(rank), images);
      for (const ZEOCell* image : images) {
        ZEODomain* ofImage = nullptr;
        if (domainOfImage.Locate(image, ofImage)) found.AppendOnce(ofImage);
      }
    }
    if (found.Size() == 1) _Domains.Insert(domain, found[1]);
  }
}

HRESULT ZEOQDPolyBodiesMapping::UpdateJournalFromMapping(ZEOKVXJournalList& journal, int type) const {
  if (type != ZEOKVXJournal::Modification) return E_FAIL;
  for (const auto& [cell, images] : _Cells) {
    // Cells recorded with an empty list aren't reported, neither as modified nor as deleted.
    if (images.Size() > 0) journal.Report(type, {cell}, ZEOListPtrZEOGeometry(images));
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Composition

HRESULT ZEOQDPolyBodiesMapping::ConcatenateWith(const ZEOQDPolyBodiesMapping& next) {
  // The next mapping must start from the body where this one ends, and both must map the same
  // number of domains.
  if (next._Input != _Result || next._Domains.Size() != _Domains.Size()) return E_FAIL;
  // The result is built apart and moved in at the end, so a failure on the way leaves this mapping
  // unchanged.
  ZEOQDPolyBodiesMapping composed(*_Input, *next._Result);
  for (ZEOMapOfPtrToPtr::Iterator it(_Domains); !it.End(); ++it) {
    ZEODomain* image = next.GetSingleImageDomain(static_cast<ZEODomain*>(it.GetData()));
    if (!image) return E_FAIL;
    composed._Domains.Insert(it.GetKey(), image);
  }
  for (const auto& [cell, images] : _Cells) {
    if (images.Size() == 0) continue;
    ZEOListPtrZEOCell all;
    for (const ZEOCell* image : images) {
      ZEOListPtrZEOCell lasts;
      next.GetImageCells(image, lasts);
      all.Append(lasts);
    }
    // One surviving image is enough, but a cell that loses all its images in the next mapping
    // makes the whole composition fail.
    if (all.Size() == 0) return E_FAIL;
    composed.AddImages(*cell, all);
  }
  *this = std::move(composed);
  return S_OK;
}
