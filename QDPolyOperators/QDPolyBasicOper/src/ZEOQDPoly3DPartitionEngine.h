#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyDomainNesting.h"
#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"
#include "ZEOQDPoly3DPartCells.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyBodyEdgeNeighborhood;

// Finds the regions of space between skins, and makes volumes of those that are to be filled. Used for a single run.
// The options are explained in ZEOQDPoly3DPartitionTopOper.
class ZEOQDPoly3DPartitionEngine : public ZEODisconnectEngine {
 public:
  ZEOQDPoly3DPartitionEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPoly3DPartitionEngine() override;

  // Any other mode fills all regions.
  static constexpr int Alternating = 1, MatterSide = 2;
  void SetVolumeFilterMode(int mode) { _VolumeFilterMode = mode; }
  void SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies) { _SmartVolumeBodies = bodies; }
  void SetListOfFullDomains(const ZEOListPtrZEODomain& domains) { _FullDomains = domains; }

  // The skins may be shells, wires and single vertices.
  void AddDomains(const ZEOListPtrZEODomain& domains);
  // Adds an edge where shells may end or meet. Requires that all shells were added.
  void AddEdgeConnection(const ZEOQDPolyBodyEdgeNeighborhood& edge);

  // Returns null on failure, and if there is no volume.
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
  // Skins that form a closed surface, each with its orientation: 1, or -1 if it is reversed.
  using ZEOQDPoly3DPartClosedSet = ZEOPolySkinNesting::Surface;

  void DivideSkins();
  void DivideSkin(int skin, const std::vector<Connector*>& connectors);
  void RegisterSkins();
  void FindSmartShells();
  void CollectRegions();
  void SeparateBoundaries(Region& region) const;
  // Returns false if a region can't be reached.
  bool ComputeLevels();
  void SelectRegions();
  bool IsOnMatterSide(const Region& region) const;
  // Returns false if the region lies between faces that coincide completely.
  bool HasContent(const Region& region) const;
  std::vector<int> SortDiscoCells() const;

  ZEOBody* BuildResultBody();
  // Returns null if the boundary of the region isn't closed.
  ZEOVolume* BuildVolume(Region& region);
  ZEODomain* BuildShellFromGroup(const Region::Use* first, const Region::Use* end, CommonIndex& volumeIndex);
  ZEODomain* GetDomainInside(const Skin& skin, CommonIndex& volumeIndex) const;
  void TakeOverLumps(ZEOBody& body, const ZEOListPtrZEODomain& lumps) const;

  static ZEOQDPoly3DPartClosedSet MakeClosedSet(const SkinCells& skins, const std::vector<int>& orientations);
  bool IsClosedSetEnclosingSkins(const ZEOQDPoly3DPartClosedSet& set, const SkinCells& skins);
  // Returns 1 if the normals of the set point into the space that it encloses, -1 otherwise.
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
  ZEOQDPolyWorkingObjects _Made;  // shells and volumes; those in the result are kept when the others are removed
};
