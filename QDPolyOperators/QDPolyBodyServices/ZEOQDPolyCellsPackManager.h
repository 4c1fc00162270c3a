#pragma once

#include <list>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Cuts bodies and domains into packs: cells that hang together without crossing a connector. Faces hang together over
// edges with two faces, edges over vertices with two edges in the direction of their wire, volumes over faces.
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

  // Without connectors every domain is a pack.
  void AppendBody(ZEOBody& body, const ZEOListPtrZEOCell& connectors);
  void AppendDomain(ZEODomain& domain, const ZEOListPtrZEOCell& connectors);
  HRESULT ComputePacks();
  // Forgets everything.
  void Reset();

  int GetNbPacks() const { return static_cast<int>(_Packs.size()); }
  // Pack by pack, each cell with its orientation there.
  HRESULT GetCellsInPacks(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint* sizes = nullptr) const;
  HRESULT GetMapOfCellsToPacksID(ZEOMapOfPtrToInt& packOfCell) const;
  // The packs at an edge or vertex. Sides: 1 when the cells of the pack run there as the connector bounds them, -1
  // against it, 0 both ways. E_FAIL for other cells, and for one that is nowhere.
  HRESULT GetPacksIDFromConnectorCell(const ZEOCell& connector, ZEORawCollint& packs,
                                      ZEORawCollint* sides = nullptr) const;
  // The pack of the cell, or of all that it bounds; 0 when there are none or several.
  int RetrieveSinglePackIDFromCell(const ZEOCell& cell) const;

  // A new body of these packs, which shares their cells; whole domains stay. Null for an unknown pack.
  ZEOBody* ComputeBodyFromPackSelection(const ZEORawCollint& packs) const;

 private:
  class ZEOQDTopoToSplitInPacks;
  struct Member {
    ZEOCell* cell;
    int orientation;
  };
  struct Pack {
    std::list<Member> members;
    ZEODomain* domain = nullptr;  // When it is a whole one.

    void AppendTo(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations) const;
  };

  void Clear();
  HRESULT SplitTopoObjectInPacks(const ZEOQDTopoToSplitInPacks& topology);
  HRESULT PutTopoObjectInPacks(const ZEOBody& body);
  HRESULT PutDomainInPack(ZEODomain& domain);
  void SplitDomainsInPacks(const ZEOQDTopoToSplitInPacks& topology);
  // The map knows the cells of that topology alone.
  void GrowPack(const ZEOQDTopoToSplitInPacks& topology, const Member& seed, ZEOMapOfPtrToInt& packOfCell);

  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<std::unique_ptr<ZEOQDTopoToSplitInPacks>> _Topologies;
  std::vector<Pack> _Packs;
  // Of a cell that several topologies have, the first pack counts.
  ZEOMapOfPtrToInt _PackOfCell;
  ZEOMapOfPtrToInt _OrientationInPack;
};
