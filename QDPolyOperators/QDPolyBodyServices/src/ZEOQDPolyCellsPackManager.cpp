/*
 * Splits the cells of bodies and domains into packs, which are groups of cells that can be reached
 * from each other without crossing a connector. AppendBody and AppendDomain register the
 * topologies, ComputePacks walks them and fills _Packs and the two maps keyed by cell, and the
 * queries read those results. Pack numbers start at 1, so pack id is _Packs[id - 1], and 0 stands
 * for no pack. A topology appended later has no packs until ComputePacks runs again.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellsPackManager.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// The object to be split: a body, or a domain in a body that is created for it.
class ZEOQDPolyCellsPackManager::ZEOQDTopoToSplitInPacks {
 public:
  ZEOQDTopoToSplitInPacks(ZEOBody& body, bool isOwnBody, const ZEOListPtrZEOCell& connectors)
      : _Body(body), _IsOwnBody(isOwnBody) {
    for (const ZEOCell* connector : connectors) _Connectors.Insert(connector);
  }
  ~ZEOQDTopoToSplitInPacks() {
    if (_IsOwnBody) _Body.GetContainer()->Remove(&_Body, 0);  // the domain belongs to the caller
  }

  void Prepare(ZEOSoftwareConfiguration* configuration) {
    // The toolkit is built once, and only if volumes have to be walked: without connectors the
    // domains become packs as they are. GetVolumesAround uses _Volumes unchecked, so this must run
    // before the walk.
    if (_Volumes || !HasConnectors() || _Body.GetDimension() < 3) return;
    _Volumes.reset(ZEOCreateVolumePartitionBodyToolKit(&_Body, configuration));
  }

  const ZEOBody& GetBody() const { return _Body; }
  bool HasConnectors() const { return !_Connectors.IsEmpty(); }

  // Returns the cells next to a member of a pack, with the orientations that fit it.
  std::vector<Member> GetNeighbours(const Member& member) const {
    // Volumes find their neighbours through the toolkit, cells of lower dimension through the
    // borders they share.
    const auto* volume = ZEOKVXCast<ZEOVolume>(member.cell);
    return volume ? GetVolumesAround(*volume) : GetCellsAround(member);
  }

  // Gets all cells that this cell bounds, in all dimensions. Returns false if the topology doesn't have the cell.
  bool RetrieveCellsAround(const ZEOCell& cell, ZEOListPtrZEOCell& around) const {
    if (!_Body.IsHolding(cell)) return false;
    // An edge, for example, collects the faces it bounds, then the volumes. A volume collects
    // nothing.
    for (int dimension = cell.GetDimension() + 1; dimension <= 3; ++dimension) {
      ZEOListPtrZEOCell bounded;
      cell.GetBoundedCells(_Body, bounded, dimension);
      around.Append(bounded);
    }
    return true;
  }

 private:
  std::vector<Member> GetVolumesAround(const ZEOVolume& volume) const {
    ZEOListPtrZEOVolume volumes;
    ZEOListPtrZEOFace faces;
    _Volumes->GetNeighbours(volume, volumes, faces);
    std::vector<Member> neighbours;
    for (int i = 1; i <= volumes.Size(); ++i) {
      // The two lists are parallel: volumes[i] lies behind faces[i]. A volume behind a connector
      // is left out here, but another face may still lead to it.
      if (!_Connectors.Contains(faces[i])) neighbours.push_back({volumes[i], 1});
    }
    return neighbours;
  }

  std::vector<Member> GetCellsAround(const Member& member) const {
    const auto& [cell, orientation] = member;
    std::vector<Member> neighbours;
    const std::unique_ptr<ZEOBoundingCellsIterator> border(ZEOBoundingCellsIterator::New(*cell));
    for (; !border->IsEnd(); border->Next()) {
      const ZEOCell& between = *border->GetCell();
      ZEOTopObject* cells[2];
      short sides[2];
      // A connector ends the walk at this border, which is what separates the packs.
      if (between.GetDimension() != cell->GetDimension() - 1 || _Connectors.Contains(&between)) continue;
      // The walk goes on only where exactly two bounded objects are reported. At a free border
      // there is nothing to go on to.
      if (between.GetBoundedTopObjects(&_Body, cells, sides, 2) != 2) continue;
      const int place = cells[0] == cell ? 0 : 1;
      auto* other = static_cast<ZEOCell*>(cells[1 - place]);
      // A wire is followed in one direction only, so that the members of its pack stay in order
      // from the seed onwards. Faces spread over all their borders.
      const bool isBehind = cell->GetDimension() == 1 && sides[place] == orientation;
      if (isBehind || other->GetDimension() != cell->GetDimension()) continue;
      // Coherent neighbours see their common border from opposite sides. With member orientation
      // 1, sides 1 and -1 give the neighbour 1, while sides 1 and 1 give it -1.
      neighbours.push_back({other, sides[0] == sides[1] ? -orientation : orientation});
    }
    return neighbours;
  }

  ZEOBody& _Body;
  const bool _IsOwnBody;
  ZEOSetOfPtr _Connectors;
  std::unique_ptr<ZEOVolumePartitionBodyToolKit> _Volumes;
};

void ZEOQDPolyCellsPackManager::Pack::AppendTo(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations) const {
  for (const auto& [cell, orientation] : members) {
    cells.Append(cell);
    orientations.Append(orientation);
  }
}

ZEOQDPolyCellsPackManager::ZEOQDPolyCellsPackManager(ZEOSoftwareConfiguration* configuration)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}
ZEOQDPolyCellsPackManager::~ZEOQDPolyCellsPackManager() = default;

void ZEOQDPolyCellsPackManager::AppendBody(ZEOBody& body, const ZEOListPtrZEOCell& connectors) {
  _Topologies.push_back(std::make_unique<ZEOQDTopoToSplitInPacks>(body, false, connectors));
}

void ZEOQDPolyCellsPackManager::AppendDomain(ZEODomain& domain, const ZEOListPtrZEOCell& connectors) {
  ZEOBody* body = ZEOTopTools::CreateBodyWithTheSameTypeOf(domain);
  body->AddDomain(domain);
  // The new body holds just this domain, so the walk can't leave it. Passing true makes the
  // topology remove the body when it is destroyed.
  _Topologies.push_back(std::make_unique<ZEOQDTopoToSplitInPacks>(*body, true, connectors));
}

void ZEOQDPolyCellsPackManager::Reset() {
  _Topologies.clear();
  Clear();
}

// Drops the results but keeps the topologies, so ComputePacks can start with it and be run
// repeatedly.
void ZEOQDPolyCellsPackManager::Clear() {
  _Packs.clear();
  _PackOfCell.RemoveAll();
  _OrientationInPack.RemoveAll();
}

// ---------------------------------------------------------------------------------------------------------------------
// Packs

HRESULT ZEOQDPolyCellsPackManager::ComputePacks() {
  Clear();
  HRESULT code = S_OK;
  for (const auto& topology : _Topologies) {
    topology->Prepare(_Configuration.Get());
    code = SplitTopoObjectInPacks(*topology);
    // A failure ends the splitting, but the packs made so far are still entered in the maps below.
    if (code < 0) break;
  }
  for (int id = 1; id <= GetNbPacks(); ++id) {
    for (const auto& [cell, orientation] : _Packs[id - 1].members) {
      // Insert gives S_OK only for a new key. A cell that is in several packs therefore keeps the
      // first one, and its orientation comes from that same pack.
      if (_PackOfCell.Insert(cell, id) == S_OK) _OrientationInPack.Insert(cell, orientation);
    }
  }
  return code;
}

HRESULT ZEOQDPolyCellsPackManager::SplitTopoObjectInPacks(const ZEOQDTopoToSplitInPacks& topology) {
  // Without connectors each domain becomes one pack, whether or not its cells hang together.
  if (!topology.HasConnectors()) return PutTopoObjectInPacks(topology.GetBody());
  SplitDomainsInPacks(topology);
  return S_OK;
}

HRESULT ZEOQDPolyCellsPackManager::PutTopoObjectInPacks(const ZEOBody& body) {
  for (ZEODomain* held : body.GetDomains()) {
    if (PutDomainInPack(*held) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyCellsPackManager::PutDomainInPack(ZEODomain& domain) {
  // An empty domain would give a pack without members, so it fails the computation instead.
  if (domain.GetNbCells() == 0) return E_FAIL;
  _Packs.push_back({{}, &domain});
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) {
    _Packs.back().members.push_back({cell, orientation});
  }
  return S_OK;
}

// A lump that no connector divides stays a whole domain.
void ZEOQDPolyCellsPackManager::SplitDomainsInPacks(const ZEOQDTopoToSplitInPacks& topology) {
  // Shared by all domains of the topology, so a cell that already has a pack is never used as a
  // seed again.
  ZEOMapOfPtrToInt packOfCell;
  for (ZEODomain* domain : topology.GetBody().GetDomains()) {
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      if (packOfCell.Contains(cell)) continue;
      GrowPack(topology, {cell, orientation}, packOfCell);
      Pack& pack = _Packs.back();
      // Example: a lump of 4 volumes that a connector cuts into 3 and 1 gives two packs, and
      // neither is marked as the whole domain.
      if (domain->GetDimension() == 3 && std::ssize(pack.members) == domain->GetNbCells()) pack.domain = domain;
    }
  }
}

void ZEOQDPolyCellsPackManager::GrowPack(const ZEOQDTopoToSplitInPacks& topology, const Member& seed,
                                         ZEOMapOfPtrToInt& packOfCell) {
  const int id = GetNbPacks() + 1;
  // The list must keep its iterators valid while the loop appends to it, which a vector wouldn't
  // do. It also lets the cells move to another pack by splicing.
  std::list<Member> members = {seed};
  packOfCell.Insert(seed.cell, id);
  for (const Member& member : members) {  // the list grows meanwhile
    for (const Member& neighbour : topology.GetNeighbours(member)) {
      // Insert claims a new neighbour and leaves a known one untouched. Get then tells who holds
      // it: this pack, or an earlier one.
      if (packOfCell.Insert(neighbour.cell, id) == S_OK) members.push_back(neighbour);
      const int other = packOfCell.Get(neighbour.cell);
      if (other == id) continue;
      // These cells of a wire end at the start of an earlier pack, and become its beginning.
      for (const Member& moved : members) packOfCell.Set(moved.cell, other);
      std::list<Member>& earlier = _Packs[other - 1].members;
      // Example: in a wire a, b, c the seed b gives pack 1 with b, c. The seed a then reaches b,
      // and pack 1 becomes a, b, c. No pack is added, so the number id stays free for the next
      // seed.
      return earlier.splice(earlier.begin(), members);
    }
  }
  _Packs.push_back({std::move(members)});
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

HRESULT ZEOQDPolyCellsPackManager::GetCellsInPacks(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations,
                                                   ZEORawCollint* sizes) const {
  cells.RemoveAll();
  orientations.RemoveAll();
  if (sizes) sizes->RemoveAll();
  for (const Pack& pack : _Packs) {
    pack.AppendTo(cells, orientations);
    // Sizes 3 and 2 mean that the first three cells are pack 1 and the next two are pack 2.
    if (sizes) sizes->Append(static_cast<int>(pack.members.size()));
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
  if (connector.GetDimension() > 1) return E_FAIL;
  for (const auto& topology : _Topologies) {
    const std::unique_ptr<ZEOBoundedCellsIterator> around(ZEOBoundedCellsIterator::New(connector, topology->GetBody()));
    // The first topology that gives an iterator for the connector supplies the whole answer. Later
    // ones aren't looked at.
    if (!around) continue;
    for (; !around->IsEnd(); around->Next()) {
      short ofConnector = 0;
      const ZEOCell* cell = around->GetCell(&ofConnector);
      const int pack = _PackOfCell.Get(cell);
      if (pack == 0) continue;
      // Side 1 means that the cell's orientation in its pack equals the one it has towards the
      // connector, and -1 that they differ.
      const int side = ofConnector == 2 ? 0 : _OrientationInPack.Get(cell) == ofConnector ? 1 : -1;
      const int position = packs.Locate(pack);
      if (position == 0) packs.Append(pack);
      if (sides && position == 0) sides->Append(side);
      // A pack that is met from both sides ends with 0: side 1 followed by -1 sets 0, and a
      // further 1 sets 0 again. This keeps one entry per pack in both lists.
      if (sides && position != 0 && sides->Get(position) != side) (*sides)[position] = 0;
    }
    return S_OK;
  }
  return E_FAIL;
}

int ZEOQDPolyCellsPackManager::RetrieveSinglePackIDFromCell(const ZEOCell& cell) const {
  if (const int pack = _PackOfCell.Get(&cell)) return pack;
  ZEOListPtrZEOCell around;
  for (const auto& topology : _Topologies) {
    if (topology->RetrieveCellsAround(cell, around)) break;
  }
  int single = 0;
  for (const ZEOCell* bounded : around) {
    const int pack = _PackOfCell.Get(bounded);
    // Cells around that lie in different packs make the answer ambiguous, which gives 0 just like
    // a cell with no pack around it.
    if (pack != 0 && single != 0 && pack != single) return 0;
    if (pack != 0) single = pack;
  }
  return single;
}

// Makes one body from the selected packs. An unknown pack number gives null, and so does an empty
// selection.
ZEOBody* ZEOQDPolyCellsPackManager::ComputeBodyFromPackSelection(const ZEORawCollint& packs) const {
  ZEOListPtrZEODomain domains;
  ZEOListPtrZEOCell cells;
  ZEORawCollint orientations;
  for (const int id : packs) {
    if (id < 1 || id > GetNbPacks()) return nullptr;
    const Pack& pack = _Packs[id - 1];
    // A whole domain is added as it is. The cells of all other packs are collected and go into a
    // body together.
    if (pack.domain) {
      domains.Append(pack.domain);
    } else {
      pack.AppendTo(cells, orientations);
    }
  }
  ZEOBody* body = nullptr;
  if (cells.Size() > 0) {
    ZEOGeoPolyFactory* factory = ZEOGeoPolyFactory::GetPolyFactory(cells[1]->GetContainer());
    body = ZEOQDPolyBasicToolKit(*factory, _Configuration.Get()).CreateBodyFromListOfCells(cells, &orientations);
    if (!body) return nullptr;
  }
  for (ZEODomain* domain : domains) {
    // The first domain decides the type of the body only if no loose cells have created one
    // already.
    if (!body) body = ZEOTopTools::CreateBodyWithTheSameTypeOf(*domain);
    body->AddDomain(*domain);
  }
  return body;
}
