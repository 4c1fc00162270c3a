#include "QDPolyBodyServices/ZEOQDPolyCellsPackManager.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// What is to be split: a body, or a domain in a body of its own.
class ZEOQDPolyCellsPackManager::Topology {
 public:
  Topology(ZEOBody& body, ZEODomain* domain, const ZEOListPtrZEOCell& connectors,
           ZEOSoftwareConfiguration* configuration)
      : _Body(body), _Domain(domain) {
    for (const ZEOCell* connector : connectors) _Connectors.Insert(connector);
    if (body.GetDimension() == 3) _Volumes.reset(ZEOCreateVolumePartitionBodyToolKit(&body, configuration));
  }
  ~Topology() {
    if (_Domain) _Body.GetContainer()->Remove(&_Body, 0);  // The domain is the caller's.
  }

  const ZEOBody& GetBody() const { return _Body; }
  bool HasConnectors() const { return !_Connectors.IsEmpty(); }

  struct Neighbour {
    ZEOCell* cell;
    bool isTurned;
  };
  // The cells next to one that has that orientation. Those that face or run the other way are turned.
  std::vector<Neighbour> GetNeighbours(const ZEOCell& cell, int orientation) const {
    std::vector<Neighbour> neighbours;
    if (const auto* volume = ZEOKVXCast<ZEOVolume>(&cell)) {
      ZEOListPtrZEOVolume volumes;
      ZEOListPtrZEOFace faces;
      _Volumes->GetNeighbours(*volume, volumes, faces);
      for (int i = 1; i <= volumes.Size(); ++i) {
        if (!_Connectors.Contains(faces[i])) neighbours.push_back({volumes[i], false});
      }
      return neighbours;
    }
    const std::unique_ptr<ZEOBoundingCellsIterator> border(ZEOBoundingCellsIterator::New(cell));
    for (; !border->IsEnd(); border->Next()) {
      const ZEOCell& between = *border->GetCell();
      ZEOTopObject* cells[2];
      short sides[2];
      if (between.GetDimension() != cell.GetDimension() - 1 || _Connectors.Contains(&between) ||
          between.GetBoundedTopObjects(&_Body, cells, sides, 2) != 2) {
        continue;
      }
      const int own = cells[0] == &cell ? 0 : 1;
      if (cell.GetDimension() == 1 && sides[own] == orientation) continue;  // It starts here.
      neighbours.push_back({static_cast<ZEOCell*>(cells[1 - own]), sides[0] == sides[1]});
    }
    return neighbours;
  }

 private:
  ZEOBody& _Body;
  ZEODomain* const _Domain;
  ZEOSetOfPtr _Connectors;
  std::unique_ptr<ZEOVolumePartitionBodyToolKit> _Volumes;
};

ZEOQDPolyCellsPackManager::ZEOQDPolyCellsPackManager(ZEOSoftwareConfiguration* configuration)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}
ZEOQDPolyCellsPackManager::~ZEOQDPolyCellsPackManager() = default;

void ZEOQDPolyCellsPackManager::AppendBody(ZEOBody& body, const ZEOListPtrZEOCell& connectors) {
  _Topologies.push_back(std::make_unique<Topology>(body, nullptr, connectors, _Configuration.Get()));
}

void ZEOQDPolyCellsPackManager::AppendDomain(ZEODomain& domain, const ZEOListPtrZEOCell& connectors) {
  ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(domain);
  body->AddDomain(domain, 3);
  _Topologies.push_back(std::make_unique<Topology>(*body, &domain, connectors, _Configuration.Get()));
}

void ZEOQDPolyCellsPackManager::Reset() {
  _Topologies.clear();
  _Packs.clear();
  _PackOfCell.RemoveAll();
  _OrientationInPack.RemoveAll();
}

// ---------------------------------------------------------------------------------------------------------------------
// Packs

HRESULT ZEOQDPolyCellsPackManager::ComputePacks() {
  _Packs.clear();
  _PackOfCell.RemoveAll();
  _OrientationInPack.RemoveAll();
  for (const auto& topology : _Topologies) {
    const ZEOBody& body = topology->GetBody();
    for (int rank = 1; rank <= body.GetNbDomains(); ++rank) {
      ZEODomain& domain = *body.GetDomain(rank);
      if (domain.GetNbCells() == 0) return E_FAIL;
      if (!topology->HasConnectors()) _Packs.emplace_back();
      for (int i = 1; i <= domain.GetNbCells(); ++i) {
        short orientation = 0;
        ZEOCell& cell = *domain.GetCell(i, &orientation);
        if (!topology->HasConnectors()) {
          AddToLastPack(cell, orientation);
        } else if (!_PackOfCell.Contains(&cell)) {
          GrowPack(*topology, cell, orientation);
        }
      }
      const bool isWhole = !topology->HasConnectors() || domain.GetDimension() == 3;
      if (isWhole && _Packs.back().cells.Size() == domain.GetNbCells()) _Packs.back().domain = &domain;
    }
  }
  return S_OK;
}

void ZEOQDPolyCellsPackManager::AddToLastPack(ZEOCell& cell, int orientation) {
  _Packs.back().cells.Append(&cell);
  _Packs.back().orientations.Append(orientation);
  _PackOfCell.Set(&cell, GetNbPacks());
  _OrientationInPack.Set(&cell, orientation);
}

void ZEOQDPolyCellsPackManager::GrowPack(const Topology& topology, ZEOCell& first, int orientation) {
  _Packs.emplace_back();
  AddToLastPack(first, orientation);
  for (int i = 1; i <= _Packs.back().cells.Size(); ++i) {
    const int ofCell = _Packs.back().orientations[i];
    for (const auto& [cell, isTurned] : topology.GetNeighbours(*_Packs.back().cells[i], ofCell)) {
      const int known = _PackOfCell.Get(cell);
      if (known == 0) AddToLastPack(*cell, isTurned ? -ofCell : ofCell);
      if (known != 0 && known != GetNbPacks())
        return PutLastPackBefore(known);  // A wire runs into the start of another.
    }
  }
}

void ZEOQDPolyCellsPackManager::PutLastPackBefore(int id) {
  Pack joined = std::move(_Packs.back());
  _Packs.pop_back();
  for (const ZEOCell* cell : joined.cells) _PackOfCell.Set(cell, id);
  joined.cells.Append(_Packs[id - 1].cells);
  joined.orientations.Append(_Packs[id - 1].orientations);
  _Packs[id - 1] = std::move(joined);
}

// ---------------------------------------------------------------------------------------------------------------------
// Questions

HRESULT ZEOQDPolyCellsPackManager::GetCellsInPacks(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations,
                                                   ZEORawCollint* sizes) const {
  cells.RemoveAll();
  orientations.RemoveAll();
  if (sizes) sizes->RemoveAll();
  for (const Pack& pack : _Packs) {
    cells.Append(pack.cells);
    orientations.Append(pack.orientations);
    if (sizes) sizes->Append(pack.cells.Size());
  }
  return S_OK;
}

HRESULT ZEOQDPolyCellsPackManager::GetMapOfCellsToPacksID(ZEOMapOfPtrToInt& packOfCell) const {
  packOfCell = _PackOfCell;
  return S_OK;
}

HRESULT ZEOQDPolyCellsPackManager::GetPacksIDFromConnectorCell(const ZEOCell& connector, ZEORawCollint& packs,
                                                               ZEORawCollint* sides) const {
  packs.RemoveAll();
  if (sides) sides->RemoveAll();
  for (const auto& topology : _Topologies) {
    const std::unique_ptr<ZEOBoundedCellsIterator> around(ZEOBoundedCellsIterator::New(connector, topology->GetBody()));
    if (!around) continue;
    for (; !around->IsEnd(); around->Next()) {
      short ofConnector = 0;
      const ZEOCell* cell = around->GetCell(&ofConnector);
      const int pack = _PackOfCell.Get(cell);
      if (pack == 0) continue;
      const int side = _OrientationInPack.Get(cell) == ofConnector ? 1 : -1;
      const int position = packs.Locate(pack);
      if (position == 0) packs.Append(pack);
      if (sides && position == 0) sides->Append(side);
      if (sides && position != 0 && sides->Get(position) != side) (*sides)[position] = 0;
    }
    return S_OK;
  }
  return E_FAIL;
}

int ZEOQDPolyCellsPackManager::RetrieveSinglePackIDFromCell(const ZEOCell& cell) const {
  if (const int pack = _PackOfCell.Get(&cell)) return pack;
  for (const auto& topology : _Topologies) {
    if (!topology->GetBody().IsHolding(cell)) continue;
    int single = 0;
    for (int dimension = cell.GetDimension() + 1; dimension <= 3 && single == 0; ++dimension) {
      ZEOListPtrZEOCell around;
      cell.GetBoundedCells(topology->GetBody(), around, dimension);
      for (const ZEOCell* bounded : around) {
        const int pack = _PackOfCell.Get(bounded);
        if (pack != 0 && single != 0 && pack != single) return 0;
        if (pack != 0) single = pack;
      }
    }
    return single;
  }
  return 0;
}

ZEOBody* ZEOQDPolyCellsPackManager::ComputeBodyFromPackSelection(const ZEORawCollint& packs) const {
  ZEOListPtrZEODomain domains;
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  for (const int id : packs) {
    if (id < 1 || id > GetNbPacks()) return nullptr;
    const Pack& pack = _Packs[id - 1];
    if (pack.domain) {
      domains.Append(pack.domain);
    } else {
      cells.Append(pack.cells);
      orientations.Append(pack.orientations);
    }
  }
  ZEOBody* body = nullptr;
  if (cells.Size() > 0) {
    ZEOGeoPolyFactory* factory = ZEOGeoPolyFactory::GetPolyFactory(cells[1]->GetContainer());
    body = ZEOQDPolyBasicToolKit(*factory, _Configuration.Get()).CreateBodyFromListOfCells(cells, &orientations);
    if (!body) return nullptr;
  }
  for (ZEODomain* domain : domains) {
    if (!body) body = ZEOTopTools::CreateBodyWithTheSameTypeOf(*domain);
    body->AddDomain(*domain, 3);
  }
  return body;
}
