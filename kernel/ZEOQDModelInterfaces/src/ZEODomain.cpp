/*
 * Maintains the ordered cells of a domain. Each use is entered both in the domain's _cells and in
 * the cell's _uses, and its rank is its position plus 1, which AddCell and Rearrange restore after
 * every move. Changes go on to the holders, and a shell drops its boxes on the way.
 */
#include "ZEOQDModelInterfaces/ZEODomain.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"

ZEODomain::~ZEODomain() = default;

short ZEODomain::GetDimension() const {
  switch (GetKind()) {
    case ZEOKVXKind::Loop:
    case ZEOKVXKind::Wire:
      return 1;
    case ZEOKVXKind::Shell:
      return 2;
    case ZEOKVXKind::Lump:
      return 3;
    default:
      return 0;
  }
}

void ZEODomain::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOTopology::Empty(used);
  for (ZEOCellUse* use : _cells) {
    // The use must leave the cell's list while its reference to the cell still stands, and can be
    // deleted only after both references are given up.
    use->cell->_uses.Remove(*use);
    use->geometryOnFace.GiveUp(used);
    use->cell.GiveUp(used);
    GetContainer()->DeleteUse(use);
  }
  _cells.Reset();
}

void ZEODomain::ChangeHolders(bool structure) {
  for (const ZEODomainUse& use : _holders) use.holder->Changed(structure);
}

HRESULT ZEODomain::AddCell(ZEOCell& cell, short orientation, int rank) {
  if (IsRemoved() || cell.IsRemoved() || cell.GetContainer() != GetContainer()) return E_FAIL;
  if (rank < 0 || rank > GetNbCells() + 1) return E_FAIL;
  // Rank 0 appends; with 3 cells, ranks 0 and 4 both give position 3, while rank 1 inserts in
  // front.
  const int position = rank == 0 ? GetNbCells() : rank - 1;

  ZEOCellUse* use = GetContainer()->NewUse<ZEOCellUse>();
  use->cell.Set(&cell);
  use->domain = this;
  use->orientation = orientation;
  cell._uses.Append(*use);
  _cells.insert(_cells.begin() + position, use);
  for (int k = position; k < GetNbCells(); ++k) _cells[k]->rank = k + 1;
  Changed(true);
  return S_OK;
}

int ZEODomain::Locate(const ZEOCell& cell, short* orientation) const {
  const ZEOCellUse* first = nullptr;
  for (const ZEOCellUse& use : cell._uses) {
    // A cell may occur several times in the domain; the lowest rank counts.
    if (use.domain == this && (!first || use.rank < first->rank)) first = &use;
  }
  if (!first) return 0;
  if (orientation) *orientation = first->orientation;
  return first->rank;
}

HRESULT ZEODomain::Complete() { return IsRemoved() ? E_FAIL : S_OK; }

void ZEODomain::SetLocation(int location) {
  _location = location;
  if (ZEODomainUse* use = _holders.GetLast()) use->location = location;
}

int ZEODomain::GetLocation() const {
  // Once the domain has a holder, the last holder determines the location, and _location serves
  // only without one.
  const ZEODomainUse* use = _holders.GetLast();
  return use ? use->holder->LocationOf(*use) : _location;
}

void ZEOShell::Empty(std::vector<ZEOIKVXObject*>& used) {
  _boxes.reset();
  ZEODomain::Empty(used);
}

void ZEOShell::ChangeHolders(bool structure) {
  _boxes.reset();
  ZEODomain::ChangeHolders(structure);
}

void ZEODomain::Rearrange(const std::vector<int>& ranks, const std::vector<short>& orientations) {
  // The copy is needed because _cells is overwritten in place. Ranks must be a permutation of the
  // former ranks: {3, 1, 2} puts the third cell first.
  const std::vector<ZEOCellUse*> former(_cells.begin(), _cells.end());
  for (std::size_t k = 0; k < ranks.size(); ++k) {
    _cells[k] = former[ranks[k] - 1];
    _cells[k]->rank = static_cast<int>(k) + 1;
    _cells[k]->orientation = orientations[k];
  }
  Changed(true);
}
