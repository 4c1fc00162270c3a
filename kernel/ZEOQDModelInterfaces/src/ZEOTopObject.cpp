/*
 * Manages the links between topological objects and the domains they hold, and walks down these
 * links to list cells and domains. Each link is a use that is entered both in the holder's array
 * and in the domain's list of holders, so adding and removing must update both sides. Changes drop
 * the labels and are passed on to the holders. Whether a border loop is the outer one is worked
 * out when its location is asked for.
 */
#include "ZEOQDModelInterfaces/ZEOTopObject.h"

#include <atomic>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

// Walks down from an object and visits every cell and domain once.
class ZEOCellCollector {
 public:
  void CollectCells(const ZEOTopology& topology, int dimension, ZEOListPtrZEOCell& cells) const {
    if (!Visit(topology)) return;
    if (const auto* cell = ZEOKVXCast<ZEOCell>(&topology)) {
      if (cell->GetDimension() == dimension) cells.Append(const_cast<ZEOCell*>(cell));
      // Cells bound by lower dimensions only, so nothing below can match. When edges (1) are
      // wanted, a face (2) is searched, but an edge ends the walk before its vertices.
      if (cell->GetDimension() <= dimension) return;
    } else if (ZEOKVXCast<ZEODomain>(&topology) && topology.GetDimension() < dimension) {
      return;
    }
    ForEachBelow(topology, [&](const ZEOTopology& below) { CollectCells(below, dimension, cells); });
  }

  void CollectDomains(const ZEOTopology& topology, int dimension, ZEOListPtrZEODomain& domains) const {
    if (!Visit(topology)) return;
    if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
      if (domain->GetDimension() == dimension) domains.Append(const_cast<ZEODomain*>(domain));
      // Domains below dimension 3 are listed but not entered, and faces end the walk too. The
      // loops of a face are therefore listed by dimension -1 on the face itself, not by a search
      // from above.
      if (domain->GetDimension() < 3) return;
    }
    if (ZEOKVXCast<ZEOFace>(&topology)) return;
    ForEachBelow(topology, [&](const ZEOTopology& below) { CollectDomains(below, dimension, domains); });
  }

 private:
  // Stores this walk's number in the object and tells whether a different one was there, so an
  // object reached by two paths counts once. Walks must not interleave on the same objects,
  // because each overwrites the marks of the other.
  bool Visit(const ZEOTopology& topology) const { return std::exchange(topology._visit, _number) != _number; }

  template <class F>
  static void ForEachBelow(const ZEOTopology& topology, F visit) {
    if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
      for (int rank = 1; rank <= domain->GetNbCells(); ++rank) visit(*domain->GetCell(rank));
    } else if (const auto* edge = ZEOKVXCast<ZEOEdge>(&topology)) {
      if (edge->GetStartVertex()) visit(*edge->GetStartVertex());
      if (edge->GetEndVertex()) visit(*edge->GetEndVertex());
    } else if (const auto* holder = ZEOKVXCast<ZEOTopObject>(&topology)) {
      for (int rank = 1; rank <= holder->GetNbDomains(); ++rank) visit(*holder->GetDomain(rank));
    }
  }

  static std::uint64_t NextNumber() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
  }
  const std::uint64_t _number = NextNumber();
};

void ZEOTopology::GetCells(ZEOListPtrZEOCell& cells, int dimension) const {
  cells.RemoveAll();
  const int first = dimension == -1 ? 0 : dimension;
  const int last = dimension == -1 ? 3 : dimension;
  // Each dimension needs a collector with a new number, or the marks of one pass would hide the
  // objects from the next. The list is thus ordered by dimension, vertices first.
  for (int d = first; d <= last; ++d) ZEOCellCollector().CollectCells(*this, d, cells);
}

void ZEOTopology::GetDomains(ZEOListPtrZEODomain& domains, int dimension, int) const {
  domains.RemoveAll();
  if (dimension != -1) {
    ZEOCellCollector().CollectDomains(*this, dimension, domains);
  } else if (const auto* holder = ZEOKVXCast<ZEOTopObject>(this)) {
    for (int rank = 1; rank <= holder->GetNbDomains(); ++rank) domains.Append(holder->GetDomain(rank));
  }
}

ZEOListPtrZEOCell ZEOTopology::GetCells(int dimension) const {
  ZEOListPtrZEOCell cells;
  GetCells(cells, dimension);
  return cells;
}

ZEOListPtrZEODomain ZEOTopology::GetDomains(int dimension) const {
  ZEOListPtrZEODomain domains;
  GetDomains(domains, dimension);
  return domains;
}

unsigned char ZEOTopology::GetLabel(int kind, int& value) const {
  // Kinds are numbered from 1, hence the shift by one. On an unknown kind, a missing label or a
  // removed object, `value` keeps what the caller put there.
  const int label = kind == GeometricLabel || kind == TopologicalLabel ? _labels[kind - 1] : NoLabel;
  if (label == NoLabel || IsRemoved()) return 0;
  value = label;
  return 1;
}

void ZEOTopology::SetLabel(int kind, int value) {
  if (kind == GeometricLabel || kind == TopologicalLabel) _labels[kind - 1] = value != 0;
}

unsigned char ZEOTopology::IsInvalid() const {
  // Starting from 1 makes a topology without a label count as not invalid; only a stored 0 does
  // the opposite.
  int value = 1;
  GetLabel(TopologicalLabel, value);
  return value == 0;
}

void ZEOTopology::Changed(bool structure) {
  _labels[0] = _labels[1] = NoLabel;
  ChangeHolders(structure);
}

ZEOTopObject::~ZEOTopObject() = default;

void ZEOTopObject::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOTopology::Empty(used);
  for (ZEODomainUse* use : Domains()) {
    // The use must leave the domain's list first: afterwards `use->domain` is given up, and then
    // the use itself is deleted.
    use->domain->_holders.Remove(*use);
    use->domain.GiveUp(used);
    GetContainer()->DeleteUse(use);
  }
  _domains.Reset();
}

ZEODomain* ZEOTopObject::GetDomain(int rank, short* location) const {
  if (rank < 1 || rank > GetNbDomains()) return nullptr;
  const ZEODomainUse& use = *Domains()[rank - 1];
  // Asking for the location may settle the open border loops of the whole object, so it is
  // computed only on request.
  if (location) *location = static_cast<short>(LocationOf(use));
  return use.domain.Get();
}

std::vector<ZEOLocatedDomain> ZEOTopObject::GetLocatedDomains() const {
  std::vector<ZEOLocatedDomain> domains;
  domains.reserve(Domains().size());
  for (const ZEODomainUse* use : Domains()) {
    domains.push_back({use->domain.Get(), static_cast<short>(LocationOf(*use))});
  }
  return domains;
}

namespace {

// Returns whether it is a border loop that isn't classified as outer or hole until somebody queries it.
bool IsOpenLocation(int location) { return location == 4 || location == 10; }

double LengthOf(const ZEODomain& loop) {
  double length = 0;
  for (const ZEOCell* cell : loop.GetOrientedCells()) {
    if (const auto* edge = ZEOKVXCast<ZEOEdge>(cell)) length += edge->GetLength();
  }
  return length;
}

}  // namespace

HRESULT ZEOTopObject::AddDomain(ZEODomain& domain, int location) {
  if (IsRemoved() || domain.IsRemoved() || domain.GetContainer() != GetContainer()) return E_FAIL;
  // A domain can be held once by the same object. A second attempt returns S_FALSE and changes
  // neither the links nor the labels.
  for (const ZEODomainUse& use : domain._holders) {
    if (use.holder == this) return S_FALSE;
  }
  // In these combinations the location follows from the kinds alone and replaces the one that the
  // caller gave.
  if (GetKind() == ZEOKVXKind::Body) location = ZEOLocationInBody;
  if (GetKind() == ZEOKVXKind::Face && domain.GetKind() == ZEOKVXKind::VertexInFace) location = ZEOLocationInside;
  if (GetKind() == ZEOKVXKind::Volume && domain.GetKind() != ZEOKVXKind::Shell) location = ZEOLocationInside;

  _domains.push_back(GetContainer()->NewUse<ZEODomainUse>());
  ZEODomainUse& use = *_domains.back();
  use.domain.Set(&domain);
  use.holder = this;
  // The place lets RemoveDomain reach the slot without a search.
  use.place = _domains.size() - 1;
  use.location = location;
  domain._holders.Append(use);
  Changed(true);
  return S_OK;
}

HRESULT ZEOTopObject::RemoveDomain(ZEODomain& domain, int mode) {
  ZEODomainUse* found = nullptr;
  for (ZEODomainUse& use : domain._holders) {
    if (use.holder == this) found = &use;
  }
  if (!found) return S_FALSE;
  domain._holders.Remove(*found);
  found->domain.Set(nullptr);
  // The slot is cleared but not erased, so the places of the other uses stay right. After removing
  // place 1 of three, the last use keeps place 2 until CloseGaps moves it to 1.
  _domains[found->place] = nullptr;
  GetContainer()->DeleteUse(found);
  _hasGaps = true;
  Changed(true);
  // The domain itself is removed only after its link is gone, and only in mode 1.
  if (mode == 1) GetContainer()->Remove(&domain, 1);
  return S_OK;
}

void ZEOTopObject::CloseGaps() const {
  _domains.Remove(nullptr);
  for (std::size_t place = 0; place < _domains.size(); ++place) _domains[place]->place = place;
  _hasGaps = false;
}

// The longest border loop of a face is the outer one, unless the caller named one. This is fixed only once all loops
// have edges, since these are often added after the loop.
int ZEOTopObject::LocationOf(const ZEODomainUse& asked) const {
  if (!IsOpenLocation(asked.location)) return asked.location;
  ZEODomainUse* outer = nullptr;
  // Starting below zero lets a loop of length 0 become the outer one. With lengths 12 and 4 the
  // first is outer and the second void; on equal lengths the earlier loop wins.
  double longest = -1;
  bool isNamed = false, isFilled = true;
  for (ZEODomainUse* use : Domains()) {
    if (use->location == ZEOLocationOuter) isNamed = true;
    if (!IsOpenLocation(use->location)) continue;
    if (use->domain->GetNbCells() == 0) isFilled = false;
    const double length = GetNbDomains() > 1 ? LengthOf(*use->domain.Get()) : 0;  // a single loop needs no measuring
    if (length > longest) {
      longest = length;
      outer = use;
    }
  }
  if (isNamed) outer = nullptr;
  const int location = &asked == outer ? ZEOLocationOuter : ZEOLocationVoid;
  // While an open loop has no cells, the answer is provisional and nothing is stored, so a later
  // query can decide differently.
  if (isFilled) {
    for (ZEODomainUse* use : Domains()) {
      if (IsOpenLocation(use->location)) use->location = use == outer ? ZEOLocationOuter : ZEOLocationVoid;
    }
  }
  return location;
}

void ZEOQDPolyBodyFreeze(ZEOBody* body, ZEOSoftwareConfiguration*) {
  if (!body) return;
  body->SetFrozen(1);
  ZEOListPtrZEOCell cells;
  // The default dimension collects cells of all dimensions from 0 to 3, so a vertex is frozen as
  // well as a volume.
  body->GetCells(cells);
  for (ZEOCell* cell : cells) cell->SetFrozen(1);
}
