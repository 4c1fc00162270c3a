#pragma once

#include <list>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Cuts bodies and domains into packs: sets of cells that are connected without crossing a connector. Faces are
// connected over edges with two faces, edges over vertices with two edges in the direction of their wire, and volumes
// over faces.
//
//   ZEOQDPolyCellsPackManager packs(configuration);
//   packs.AppendBody(*body, cutEdges);
//   if (packs.ComputePacks() < 0) return E_FAIL;
//   ZEOBody* part = packs.ComputeBodyFromPackSelection({packs.RetrieveSinglePackIDFromCell(*face)});
//
// Packs count from 1.
class ZEO_OPERATORS_API ZEOQDPolyCellsPackManager {
 public:
  explicit ZEOQDPolyCellsPackManager(ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyCellsPackManager();

  // If there are no connectors, every domain is a pack.
  void AppendBody(ZEOBody& body, const ZEOListPtrZEOCell& connectors);
  void AppendDomain(ZEODomain& domain, const ZEOListPtrZEOCell& connectors);
  HRESULT ComputePacks();
  // Removes all bodies, domains and packs.
  void Reset();

  int GetNbPacks() const { return static_cast<int>(_Packs.size()); }
  // Lists the cells pack by pack, with their orientations in the pack.
  HRESULT GetCellsInPacks(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint* sizes = nullptr) const;
  HRESULT GetMapOfCellsToPacksID(ZEOMapOfPtrToInt& packOfCell) const;
  // Finds the packs at an edge or vertex. `sides` receives 1 if the cells of the pack have the orientation in which the
  // connector bounds them, -1 if they have the opposite one, and 0 for both. Returns E_FAIL for cells of other
  // dimensions, and if no topology has the connector.
  HRESULT GetPacksIDFromConnectorCell(const ZEOCell& connector, ZEORawCollint& packs,
                                      ZEORawCollint* sides = nullptr) const;
  // Returns the pack of the cell, or the one of all cells that it bounds. Returns 0 if there is none, or if there are
  // several.
  int RetrieveSinglePackIDFromCell(const ZEOCell& cell) const;

  // Creates a body of these packs, which shares their cells. Whole domains are kept as they are. Returns null if a pack
  // is unknown.
  ZEOBody* ComputeBodyFromPackSelection(const ZEORawCollint& packs) const;

 private:
  class ZEOQDTopoToSplitInPacks;
  struct Member {
    ZEOCell* cell;
    int orientation;
  };
  struct Pack {
    std::list<Member> members;
    ZEODomain* domain = nullptr;  // set if the pack is a whole domain

    void AppendTo(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations) const;
  };

  void Clear();
  HRESULT SplitTopoObjectInPacks(const ZEOQDTopoToSplitInPacks& topology);
  HRESULT PutTopoObjectInPacks(const ZEOBody& body);
  HRESULT PutDomainInPack(ZEODomain& domain);
  void SplitDomainsInPacks(const ZEOQDTopoToSplitInPacks& topology);
  // `packOfCell` has only the cells of this topology.
  void GrowPack(const ZEOQDTopoToSplitInPacks& topology, const Member& seed, ZEOMapOfPtrToInt& packOfCell);

  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<std::unique_ptr<ZEOQDTopoToSplitInPacks>> _Topologies;
  std::vector<Pack> _Packs;
  // If several topologies have a cell, its first pack is listed.
  ZEOMapOfPtrToInt _PackOfCell;
  ZEOMapOfPtrToInt _OrientationInPack;
};
