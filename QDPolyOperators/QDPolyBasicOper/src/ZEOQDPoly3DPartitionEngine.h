#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"
#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"
#include "ZEOQDPoly3DPartCells.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyBodyEdgeNeighborhood;

// Finds the regions of space between skins, and makes volumes of those that are to be filled. Made for one run; see
// ZEOQDPoly3DPartitionTopOper for the options.
class ZEOQDPoly3DPartitionEngine : public ZEODisconnectEngine {
 public:
  ZEOQDPoly3DPartitionEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPoly3DPartitionEngine() override;

  // Any other mode fills all regions.
  static constexpr int Alternating = 1, MatterSide = 2;
  void SetVolumeFilterMode(int mode) { _VolumeFilterMode = mode; }
  void SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies) { _SmartVolumeBodies = bodies; }
  void SetListOfFullDomains(const ZEOListPtrZEODomain& domains) { _FullDomains = domains; }

  // The skins: shells, wires and single vertices.
  void AddDomains(const ZEOListPtrZEODomain& domains);
  // An edge where shells may end or meet, once they are all added.
  void AddEdgeConnection(const ZEOQDPolyBodyEdgeNeighborhood& edge);

  // Null on failure, and when there is no volume.
  ZEOBody* Run();

 protected:
  int IsMatterInsideCB(const SkinCells& set, const std::vector<int>& orientations) override;
  double GetVolumeInsideCB(const SkinCells& set, const std::vector<int>& orientations) override;
  int IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                const SkinCells& others) override;
  ZEOMathBox GetBoxCB(int skin) override { return _Nesting.GetBox(skin); }

 private:
  using CommonIndex = ZEOQDPoly3DPartSmartData::CommonIndex;

  using Skin = ZEOQDPoly3DPartSkinCell;
  using Connector = ZEOQDPoly3DPartConnectorCell;
  using Region = ZEOQDPoly3DPartDiscoCell;
  // Skins that close, each with 1 or, when turned round, -1.
  using ZEOQDPoly3DPartClosedSet = ZEOPolySkinNesting::Surface;

  void DivideSkins();
  void DivideSkin(int skin, const std::vector<Connector*>& connectors);
  void RegisterSkins();
  void FindSmartShells();
  void CollectRegions();
  void SeparateBoundaries(Region& region) const;
  // No when a region cannot be reached.
  bool ComputeLevels();
  void SelectRegions();
  bool IsOnMatterSide(const Region& region) const;
  // No between faces that lie on each other all over.
  bool HasContent(const Region& region) const;
  std::vector<int> SortDiscoCells() const;

  ZEOBody* BuildResultBody();
  // Null when the boundary of the region does not close.
  ZEOVolume* BuildVolume(Region& region);
  ZEODomain* BuildShellFromGroup(const Region::Use* first, const Region::Use* end, CommonIndex& volumeIndex);
  ZEODomain* GetDomainInside(const Skin& skin, CommonIndex& volumeIndex) const;
  void TakeOverLumps(ZEOBody& body, const ZEOListPtrZEODomain& lumps) const;

  static ZEOQDPoly3DPartClosedSet MakeClosedSet(const SkinCells& skins, const std::vector<int>& orientations);
  bool IsClosedSetEnclosingSkins(const ZEOQDPoly3DPartClosedSet& set, const SkinCells& skins);
  // 1 when the set faces what it encloses, else -1.
  int RetrieveBoundedPartOrientation(const ZEOQDPoly3DPartClosedSet& set) const;
  void DumpSet(ZEOKVXOutput& out, const ZEOQDPoly3DPartClosedSet& set) const;
  void DumpCells(ZEOKVXOutput& out) const;

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyBasicToolKit _ToolKit;
  int _VolumeFilterMode = 0;
  ZEOListPtrZEODomain _FullDomains;
  ZEOListPtrZEOBody _SmartVolumeBodies;
  ZEOQDPoly3DPartSmartData _SmartData{_SmartVolumeBodies};

  std::vector<Skin> _Skins;
  ZEOMapOfPtrToInt _SkinOfDomain;
  std::vector<Connector> _Connectors;
  ZEOQDPolyDomainNesting _Nesting;
  std::vector<Region> _Regions;
  bool _HasFailed = false;
  ZEOQDPolyWorkingObjects _Made;  // Shells and volumes. Those in the result stay when the others go.
};
