#include "ZEOQDModelInterfaces/ZEOBody.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEOCellHashTable.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"
#include "ZEOQDModelInterfaces/ZEONonManifold.h"

// All cells and domains of the body, each with the rank of the direct domain in which it lies, or `Several`.
struct ZEOBody::Table {
  static constexpr int Several = -1;
  ZEOObjectNumbers rank;
  int size = 0;

  void Add(const ZEOTopology& topology, int domainRank) {
    int& known = rank[topology];
    if (known == Several || known == domainRank) return;
    if (known == 0) {
      ++size;
    } else {
      domainRank = Several;
    }
    known = domainRank;
    if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
      for (ZEOCell* cell : domain->GetOrientedCells()) Add(*cell, domainRank);
    } else if (const auto* edge = ZEOKVXCast<ZEOEdge>(&topology)) {
      if (edge->GetStartVertex()) Add(*edge->GetStartVertex(), domainRank);
      if (edge->GetEndVertex()) Add(*edge->GetEndVertex(), domainRank);
    } else if (const auto* cell = ZEOKVXCast<ZEOCell>(&topology)) {
      for (ZEODomain* held : cell->GetDomains()) Add(*held, domainRank);
    }
  }
};

namespace {

// Walks up from a cell or domain to the direct domains of the body above it. Stops and returns true as soon as
// `isFound` accepts one.
template <class F>
bool FindOwnDomain(const ZEOBody& body, const ZEOTopology& topology, F& isFound) {
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    return domain->GetHolders().HasOne([&](const ZEODomainUse& use) {
      if (use.holder == &body && isFound(*domain)) return true;
      return ZEOKVXCast<ZEOCell>(use.holder) && FindOwnDomain(body, *use.holder, isFound);
    });
  }
  const auto* vertex = ZEOKVXCast<ZEOVertex>(&topology);
  const auto isInEdge = [&](const ZEOVertexUse& use) { return FindOwnDomain(body, *use.edge, isFound); };
  if (vertex && vertex->GetEdgeUses().HasOne(isInEdge)) return true;
  const auto* cell = ZEOKVXCast<ZEOCell>(&topology);
  return cell &&
         cell->GetUses().HasOne([&](const ZEOCellUse& use) { return FindOwnDomain(body, *use.domain, isFound); });
}

// Returns the number of cells in the domains, faces of volumes included, but no other bounding cells.
int CountCells(const ZEOTopObject& holder) {
  int count = 0;
  for (const ZEODomain* domain : holder.GetDomains()) {
    count += domain->GetNbCells();
    if (domain->GetDimension() < 3) continue;
    for (const ZEOCell* volume : domain->GetOrientedCells()) count += CountCells(*volume);
  }
  return count;
}

int GetNbWireEdges(const ZEOCell& vertex, const ZEOBody& body) {
  int count = 0;
  ZEOListPtrZEOCell edges, faces;
  vertex.GetBoundedCells(body, edges, 1);
  for (const ZEOCell* edge : edges) {
    if (edges.Size() > 2 && edge->GetBoundedCells(body, faces, 2) == 0) ++count;
  }
  return count;
}

// Stops counting once there are more than two sides. An edge inside a face has that face on both sides.
int GetNbFaceSides(const ZEOCell& edge, const ZEOBody& body) {
  constexpr int room = 3;
  ZEOTopObject* objects[room];
  short sides[room];
  const int count = std::min(edge.GetBoundedTopObjects(&body, objects, sides, room), room);
  int faceSides = 0;
  for (int k = 0; k < count; ++k) {
    if (objects[k]->GetKind() == ZEOKVXKind::Face) faceSides += sides[k] == ZEOSideUnknown ? 2 : 1;
  }
  return faceSides;
}

}  // namespace

bool ZEOIsNonManifold(const ZEOCell& cell, const ZEOBody& body) {
  return cell.GetDimension() == 0 ? GetNbWireEdges(cell, body) > 2
                                  : cell.GetDimension() == 1 && GetNbFaceSides(cell, body) > 2;
}

ZEOBody::ZEOBody(ZEOGeoFactory& factory) : ZEOTopObject(factory, ZEOKVXKind::Body) {}

ZEOBody::~ZEOBody() = default;

void ZEOBody::Empty(std::vector<ZEOIKVXObject*>& used) {
  ZEOTopObject::Empty(used);
  ChangeHolders(true);
  _touchedCells = {};
  _name.Clear();
}

void ZEOBody::ChangeHolders(bool structure) {
  if (!structure) return;
  _table.reset();
  _nbQuestions = 0;
}

// Building the table costs as much as one upward walk for each of its entries, so it is built only once the number of
// queries since the latest change approaches that. Thus both many queries and many changes stay cheap. The size of the
// first table is estimated from the cells: a face has a loop, and shares some edges and vertices with its neighbours.
const ZEOBody::Table* ZEOBody::GetTable() const {
  constexpr int entriesPerQuestion = 8, few = 32, entriesPerCell = 5;
  if (_table || ++_nbQuestions <= few) return _table.get();
  if (_tableSize == 0) _tableSize = entriesPerCell * CountCells(*this);
  if (_nbQuestions > _tableSize / entriesPerQuestion) {
    _table = std::make_unique<Table>();
    for (int rank = 1; rank <= GetNbDomains(); ++rank) _table->Add(*GetDomain(rank), rank);
    _tableSize = _table->size;
  }
  return _table.get();
}

short ZEOBody::GetDimension() const {
  short highest = -1;
  for (int rank = 1; rank <= GetNbDomains(); ++rank) highest = std::max(highest, GetDomain(rank)->GetDimension());
  return highest;
}

unsigned char ZEOBody::IsHomogeneous(int dimension) const {
  short highest = -1;
  unsigned char homogeneous = 0;
  GetHighestDimension(highest, homogeneous);
  return homogeneous && highest == dimension;
}

HRESULT ZEOBody::GetHighestDimension(short& dimension, unsigned char& homogeneous, unsigned char* manifold,
                                     ZEOListPtrZEOCell* nonManifold) const {
  if (GetNbDomains() == 0) return S_FALSE;
  dimension = GetDimension();
  homogeneous = 1;
  for (int rank = 1; rank <= GetNbDomains(); ++rank) {
    if (GetDomain(rank)->GetDimension() != dimension) homogeneous = 0;
  }
  if (!manifold && !nonManifold) return S_OK;

  ZEOListPtrZEOCell offenders;
  for (const int lower : {0, 1}) {
    ZEOListPtrZEOCell cells;
    GetCells(cells, lower);
    for (ZEOCell* cell : cells) {
      if (ZEOIsNonManifold(*cell, *this)) offenders.Append(cell);
    }
  }
  if (manifold) *manifold = offenders.Size() == 0;
  if (nonManifold) *nonManifold = offenders;
  return S_OK;
}

unsigned char ZEOBody::IsUsable() const { return GetNbDomains() > 0; }

unsigned char ZEOBody::IsHolding(const ZEOTopology& topology) const {
  if (const Table* table = GetTable()) return table->rank.Get(topology) != 0;
  auto any = [](const ZEODomain&) { return true; };
  return FindOwnDomain(*this, topology, any);
}

int ZEOBody::GetNbUses(const ZEOCell& cell) const {
  int count = 0;
  for (const ZEOCellUse& use : cell.GetUses()) count += IsHolding(*use.domain);
  return count;
}

ZEODomain* ZEOBody::GetSingleDomain(const ZEOCell& cell) const {
  if (const Table* table = GetTable()) return GetDomain(table->rank.Get(cell));
  const ZEODomain* single = nullptr;
  auto isSecond = [&single](const ZEODomain& domain) {
    if (!single) single = &domain;
    return single != &domain;
  };
  return FindOwnDomain(*this, cell, isSecond) ? nullptr : const_cast<ZEODomain*>(single);
}

ZEOCellHashTable* ZEOBody::CreateCellTable(int dimension) const {
  ZEOListPtrZEOCell cells;
  GetCells(cells, dimension);
  if (cells.Size() == 0) return nullptr;
  auto* table = new ZEOCellHashTable;
  for (ZEOCell* cell : cells) table->Insert(cell);
  return table;
}

void ZEOBodyPutName(ZEOBody* body, const ZEOUnicodeString& name) {
  if (body && !body->IsRemoved()) body->SetName(name);
}

ZEOUnicodeString ZEOBodyGetName(const ZEOBody* body) { return body ? body->GetName() : ZEOUnicodeString(); }
