/*
 * Lists the neighbours of a cell, either the cells it bounds within a body or the cells that bound
 * it. Each New fills the entries before it returns the iterator, and GetCell then only reads the
 * current one.
 */
#include "ZEOQDModelInterfaces/ZEOCellIterators.h"

#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

ZEOCell* ZEOCellIterator::GetCell(short* side) const {
  if (IsEnd()) return nullptr;
  if (side) *side = Current()->side;
  return Current()->cell;
}

// Null means that the body doesn't hold the cell; a held cell that bounds nothing gives an empty
// iterator instead.
ZEOBoundedCellsIterator* ZEOBoundedCellsIterator::New(const ZEOCell& cell, const ZEOBody& body) {
  if (!body.IsHolding(cell)) return nullptr;
  // This call passes no arrays and yields just the count, which sizes the arrays for the second
  // call.
  const int count = cell.GetBoundedTopObjects(&body, nullptr, nullptr, 0);
  std::vector<ZEOTopObject*> objects(count);
  std::vector<short> sides(count);
  std::vector<ZEODomain*> domains(count);
  std::vector<ZEOGeometry*> geometries(count);
  cell.GetBoundedTopObjects(&body, objects.data(), sides.data(), count, domains.data(), geometries.data());

  auto* iterator = new ZEOBoundedCellsIterator;
  for (int k = 0; k < count; ++k) {
    iterator->_entries.push_back({static_cast<ZEOCell*>(objects[k]), sides[k], domains[k], geometries[k]});
  }
  return iterator;
}

ZEOBoundingCellsIterator* ZEOBoundingCellsIterator::New(const ZEOCell& cell) {
  auto* iterator = new ZEOBoundingCellsIterator;
  const auto append = [iterator](ZEOCell* bounding, short side, ZEODomain* domain, ZEOGeometry* geometry) {
    iterator->_entries.push_back({bounding, side, domain, geometry});
  };
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    if (edge->GetStartVertex()) append(edge->GetStartVertex(), 1, nullptr, nullptr);
    if (edge->GetEndVertex()) append(edge->GetEndVertex(), -1, nullptr, nullptr);
  }
  // Domains of a volume other than shells are skipped: cells inside a volume are no faces.
  for (int dimension = cell.GetDimension() - 1; dimension >= 0; --dimension) {
    for (ZEODomain* domain : cell.GetDomains()) {
      if (domain->GetDimension() != dimension) continue;
      for (int k = 1; k <= domain->GetNbCells(); ++k) {
        const ZEOCellUse& use = domain->GetUse(k);
        append(use.cell.Get(), use.orientation, domain, use.geometryOnFace.Get());
      }
    }
    // A volume stops after its first pass, dimension 2, so only its shells contribute. A face goes
    // on from its domains of dimension 1 to those of dimension 0.
    if (cell.GetKind() == ZEOKVXKind::Volume) break;
  }
  return iterator;
}
