/*
 * Implements what a cell knows beyond its domains: its geometry, the cells it bounds, and links to
 * cells on which it lies. Cells are shared between bodies, so questions about one body walk upward
 * through the uses and keep only holders for which `ZEOBody::IsHolding` is true; most of these
 * walks go through `FindBoundedByUse`. A lying link is owned by the cell that lies and is also
 * chained into its support's list, so it has to be taken out of both sides together.
 */
#include "ZEOQDModelInterfaces/ZEOCell.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

ZEOCell::~ZEOCell() = default;

void ZEOCell::Empty(std::vector<ZEOIKVXObject*>& used) {
  if (_links) {
    // Cells that lay on this one no longer do. Nothing else uses the geometry of these links, unless it is a cell's own
    // geometry, which `Remove` keeps.
    while (ZEOLyingLink* link = _links->lying.GetLast()) {
      // Fetched before `RemoveLyingOn`, which destroys the link. That call also takes the link out
      // of `lying`, so the loop ends.
      ZEOGeometry* geometry = link->geometry.Get();
      link->cell->RemoveLyingOn(*this);
      GetContainer()->Remove(geometry, 1);
    }
    while (!_links->supports.empty()) {
      // Has to come before `RemoveLink`, which clears the geometry and destroys the link.
      _links->supports.back()->geometry.GiveUp(used);
      RemoveLink(_links->supports.size() - 1);
    }
    // Only now are both lists empty. `RemoveLink` of another cell reaches into `_links` of its
    // support, so this must exist as long as any cell lies on this one.
    _links.reset();
  }
  ZEOTopObject::Empty(used);
  _geometry.GiveUp(used);
}

void ZEOCell::ChangeHolders(bool structure) {
  for (const ZEOCellUse& use : _uses) use.domain->Changed(structure);
}

// Without geometry, `orientation` is left as it was, so callers should initialise it.
ZEOGeometry* ZEOCell::GetGeometry(short* orientation) const {
  if (orientation && _geometry) *orientation = _orientation;
  return _geometry.Get();
}

// Null takes the geometry away. Any other geometry must belong to the same container as the cell.
HRESULT ZEOCell::SetGeometry(ZEOGeometry* geometry, short orientation) {
  if (IsRemoved()) return E_FAIL;
  if (geometry && (geometry->IsRemoved() || geometry->GetContainer() != GetContainer())) return E_FAIL;
  _geometry.Set(geometry);
  _orientation = orientation;
  // Labels become outdated, but the tables of bodies record only cells and domains, so they stay
  // valid.
  Changed(false);
  return S_OK;
}

namespace {

// One use of a cell by a cell above it. For a vertex that ends an edge, `domain` and `geometry`
// are null and `side` tells which end it is.
struct Bounded {
  ZEOTopObject* object;
  short side;
  ZEODomain* domain;
  ZEOGeometry* geometry;
};

// Returns whether this is the cell's first use by that domain. An edge inside a face may be in its loop twice, once for
// each side.
bool IsFirstInDomain(const ZEOCell& cell, const ZEOCellUse& use) {
  // Uses are listed in the order in which they were made, so the first match decides.
  for (const ZEOCellUse& other : cell.GetUses()) {
    if (other.domain == use.domain) return &other == &use;
  }
  return false;
}

// Calls `visit` for each cell of this kind in the body that the cell bounds by this use, until `visit` returns true.
template <class F>
bool FindBoundedByUse(const ZEOCell& cell, const ZEOCellUse& use, ZEOKVXKind kind, const ZEOBody& body,
                      const F& visit) {
  for (const ZEODomainUse& holder : use.domain->GetHolders()) {
    if (holder.holder->GetKind() != kind || !body.IsHolding(*holder.holder)) continue;
    const bool isInside = holder.location == ZEOLocationInside;
    // A loop inside a face may contain an edge twice. Reporting both uses with an unknown side,
    // which `ZEOIsNonManifold` counts as 2 face sides, would give 4 instead of 2 and make the edge
    // non-manifold.
    if (isInside && !IsFirstInDomain(cell, use)) continue;
    const short side = isInside ? ZEOSideUnknown : use.orientation;
    if (visit(Bounded{holder.holder, side, use.domain, use.geometryOnFace.Get()})) return true;
  }
  return false;
}

// Calls `visit` for the uses of the cell by cells of the body, in the order in which they were made: those one
// dimension higher first.
template <class F>
void ForEachBounded(const ZEOCell& cell, const ZEOBody& body, F visit) {
  if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
    for (const ZEOVertexUse& end : vertex->GetEdgeUses()) {
      if (body.IsHolding(*end.edge)) visit(Bounded{end.edge, end.side, nullptr, nullptr});
    }
  }
  const auto visitAll = [&visit](const Bounded& bounded) {
    visit(bounded);
    return false;
  };
  // The kinds form the outer loop so that the faces of all uses come before any volume.
  for (const ZEOKVXKind kind : {ZEOKVXKind::Face, ZEOKVXKind::Volume}) {
    for (const ZEOCellUse& use : cell.GetUses()) FindBoundedByUse(cell, use, kind, body, visitAll);
  }
}

}  // namespace

// Returns the number of all uses, even if it exceeds `room`; only the first `room` entries are
// written. Callers must limit the result before they index the arrays with it. Each array may be
// null.
int ZEOCell::GetBoundedTopObjects(const ZEOBody* body, ZEOTopObject** objects, short* sides, int room,
                                  ZEODomain** domains, ZEOGeometry** geometries) const {
  if (!body) return 0;
  int count = 0;
  ForEachBounded(*this, *body, [&](const Bounded& bounded) {
    if (count < room) {
      if (objects) objects[count] = bounded.object;
      if (sides) sides[count] = bounded.side;
      if (domains) domains[count] = bounded.domain;
      if (geometries) geometries[count] = bounded.geometry;
    }
    ++count;
  });
  return count;
}

int ZEOCell::GetBoundedCells(const ZEOBody& body, ZEOListPtrZEOCell& cells, int dimension) const {
  cells.RemoveAll();
  std::vector<ZEOCell*> below;
  ForEachBounded(*this, body, [&](const Bounded& bounded) {
    auto* cell = static_cast<ZEOCell*>(bounded.object);
    if (cell->GetDimension() == dimension) cells.Append(cell);
    if (cell->GetDimension() < dimension) below.push_back(cell);
  });
  // Direct uses keep their duplicates here: a closed edge is listed twice for its vertex, once for
  // each end. Results gathered through cells in between are made unique below.
  if (dimension == GetDimension() + 1) return cells.Size();

  // For the faces at a vertex, `cells` already has those in which it is isolated, and `below` has
  // its edges, which are now asked for their faces.
  for (const ZEOCell* cell : below) {
    ZEOListPtrZEOCell above;
    cell->GetBoundedCells(body, above, dimension);
    cells.Append(above);
  }
  cells.RemoveDuplicates();
  return cells.Size();
}

// Returns how many uses bound something in the body. `orientation` is set only if it is
// unambiguous: by a single bounding use or, if there is none, by a single use in a domain of the
// body, such as an edge in a wire.
int ZEOCell::GetOrientationInBody(const ZEOBody& body, short& orientation) const {
  int count = 0;
  short side = ZEOSideUnknown;
  ForEachBounded(*this, body, [&](const Bounded& bounded) {
    side = bounded.side;
    ++count;
  });
  if (count == 1) orientation = side;
  if (count > 0) return count;

  const ZEOCellUse* single = nullptr;
  for (const ZEOCellUse& use : _uses) {
    if (!body.IsHolding(*use.domain)) continue;
    if (single) return 0;
    single = &use;
  }
  if (single) orientation = single->orientation;
  return 0;
}

unsigned char ZEOCell::IsBounding(const ZEOTopObject& upper, short& side) const {
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&upper)) {
    if (edge->GetStartVertex() != this && edge->GetEndVertex() != this) return 0;
    // The vertex of a closed edge is both start and end; it is reported as the start.
    side = edge->GetStartVertex() == this ? 1 : -1;
    return 1;
  }
  for (const ZEOCellUse& use : _uses) {
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      // A body can hold the domain as well, but a cell doesn't bound a body.
      if (holder.holder != &upper || upper.GetKind() == ZEOKVXKind::Body) continue;
      side = holder.location == ZEOLocationInside ? ZEOSideUnknown : use.orientation;
      return 1;
    }
  }
  return 0;
}

unsigned char ZEOCell::IsOnBorder(const ZEOBody& body) const {
  if (!body.IsHolding(*this)) return 0;
  if (GetDimension() >= 2) return 1;
  const auto hasFaces = [&body](const ZEOCell& cell, int least) {
    // Counts down over all uses of the cell and stops at the last one needed. `least` must be at
    // least 1, or the count would never hit 0.
    const auto isLast = [&least](const Bounded&) { return --least == 0; };
    return cell.GetUses().HasOne(
        [&](const ZEOCellUse& use) { return FindBoundedByUse(cell, use, ZEOKVXKind::Face, body, isLast); });
  };
  int nbWireEdges = 0;
  const auto* vertex = ZEOKVXCast<ZEOVertex>(this);
  // A vertex is ruled out as soon as one of its edges bounds a face, or when it has a second wire
  // edge end.
  const bool isInside = vertex && vertex->GetEdgeUses().HasOne([&](const ZEOVertexUse& end) {
    return body.IsHolding(*end.edge) && (hasFaces(*end.edge, 1) || ++nbWireEdges > 1);
  });
  // An edge needs 2 uses by faces to be off the border. For a vertex, one wire edge counts as one
  // of the 2. `nbWireEdges` is at most 1 here, as more would have set `isInside`.
  return !isInside && !hasFaces(*this, 2 - nbWireEdges);
}

void ZEOCell::Touch(const ZEOBody& body) { body._touchedCells.Append(this); }

unsigned char ZEOCell::IsLyingOn(const ZEOBody& support, ZEOListPtrZEOCell* cells,
                                 ZEOListPtrZEOGeometry* geometries) const {
  if (cells) cells->RemoveAll();
  if (geometries) geometries->RemoveAll();
  unsigned char isLying = 0;
  if (!_links) return isLying;
  for (const auto& link : _links->supports) {
    if (!support.IsHolding(*link->support)) continue;
    isLying = 1;
    if (cells) cells->Append(link->support);
    if (geometries) geometries->Append(link->geometry.Get());
  }
  return isLying;
}

// `geometry` is changed only if there is a link.
unsigned char ZEOCell::IsLyingOn(const ZEOCell& support, ZEOGeometry** geometry) const {
  const ZEOLyingLink* link = FindLink(support);
  if (link && geometry) *geometry = link->geometry.Get();
  return link ? 1 : 0;
}

void ZEOCell::GetSupports(ZEOListPtrZEOCell& cells, ZEOListPtrZEOGeometry& geometries) const {
  cells.RemoveAll();
  geometries.RemoveAll();
  if (!_links) return;
  for (const auto& link : _links->supports) {
    cells.Append(link->support);
    geometries.Append(link->geometry.Get());
  }
}

// There is at most one link for each pair of cells: a repeated call only replaces the geometry.
HRESULT ZEOCell::SetLyingOn(ZEOCell& support, ZEOGeometry* geometry) {
  if (IsRemoved() || support.IsRemoved() || &support == this) return E_FAIL;
  if (support.GetContainer() != GetContainer() || (geometry && geometry->IsRemoved())) return E_FAIL;
  ZEOLyingLink* link = FindLink(support);
  if (!link) {
    Links& links = RequireLinks();
    // Each link is allocated separately because the support's list points to it; its address must
    // not change when the vector grows.
    links.supports.push_back(std::make_unique<ZEOLyingLink>());
    link = links.supports.back().get();
    link->cell = this;
    link->support = &support;
    support.RequireLinks().lying.Append(*link);
  }
  link->geometry.Set(geometry);
  return S_OK;
}

HRESULT ZEOCell::RemoveLyingOn(const ZEOCell& support) {
  // Also guarantees that the search below, which has no bounds check, finds the support.
  if (!FindLink(support)) return S_FALSE;
  std::size_t position = 0;
  while (_links->supports[position]->support != &support) ++position;
  RemoveLink(position);
  return S_OK;
}

ZEOLyingLink* ZEOCell::FindLink(const ZEOCell& support) const {
  if (!_links) return nullptr;
  for (const auto& link : _links->supports) {
    if (link->support == &support) return link.get();
  }
  return nullptr;
}

ZEOCell::Links& ZEOCell::RequireLinks() {
  if (!_links) _links = std::make_unique<Links>();
  return *_links;
}

void ZEOCell::RemoveLink(std::size_t position) {
  ZEOLyingLink& link = *_links->supports[position];
  link.geometry.Set(nullptr);
  // The link contains its own list pointers, so it must leave the support's list before `erase`
  // destroys it.
  link.support->_links->lying.Remove(link);
  _links->supports.erase(_links->supports.begin() + position);
}
