#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXOutput;
class ZEOQDPolyBodyEdgeNeighborhood;

// Finds the regions of space between skins, and makes volumes of those that are to be filled. Made for one run; see
// ZEOQDPoly3DPartitionTopOper for the options.
class ZEOQDPoly3DPartitionEngine : public ZEODisconnectEngine {
 public:
  ZEOQDPoly3DPartitionEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPoly3DPartitionEngine() override;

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
  int IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                const SkinCells& others) override;
  ZEOMathBox GetBoxCB(int skin) override { return _Nesting.GetBox(skin); }

 private:
  using CommonIndex = ZEOQDPoly3DPartSmartData::CommonIndex;

  // Skins count from 0, in the order in which they were added. What stands at [side] belongs to that side of the skin:
  // 1 is where its oriented normals point, 0 the other one.
  struct Skin {
    ZEODomain* domain;
    bool isFull = false;
    int smartShell[2] = {0, 0};  // input shell that has all its faces, seen from that side
    int region[2] = {0, 0};
    int group[2] = {0, 0};  // there, as that of ZEODisconnectCell
  };
  // Regions count from 1; region 0 is the exterior.
  struct Region {
    struct Use {
      int skin;
      int group;
      int side;
    };
    std::vector<Use> uses;
    int level = -1;  // skins between the region and the exterior, full ones left out
    bool isSelected = false;
    ZEOVolume* volume = nullptr;
    int smartVolume = 0;  // input volume that was taken over
  };

  // As triangles that face away from where the oriented normals point.
  void AddToNesting(const ZEODomain& domain);
  void FindSmartShells();
  void CollectRegions();
  // No when a region cannot be reached.
  bool ComputeLevels();
  void SelectRegions();
  bool IsOnMatterSide(const Region& region) const;
  std::vector<int> SortDiscoCells() const;

  ZEOBody* BuildResultBody();
  // Null when the boundary of the region does not close.
  ZEOVolume* BuildVolume(Region& region);
  ZEODomain* BuildShellFromGroup(const Region::Use* first, const Region::Use* end, CommonIndex& volumeIndex);
  ZEODomain* GetDomainInside(const Skin& skin, CommonIndex& volumeIndex) const;
  void TakeOverLumps(ZEOBody& body, const ZEOListPtrZEODomain& lumps) const;

  ZEOPolySkinNesting::Surface MakeSurface(const SkinCells& set, const std::vector<int>& orientations) const;
  void DumpSet(ZEOKVXOutput& out, const SkinCells& set, const std::vector<int>& orientations) const;
  void DumpRegions(ZEOKVXOutput& out) const;

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyBasicToolKit _ToolKit;
  int _VolumeFilterMode = 0;
  ZEOListPtrZEODomain _FullDomains;
  ZEOListPtrZEOBody _SmartVolumeBodies;
  ZEOQDPoly3DPartSmartData _SmartData{_SmartVolumeBodies};

  std::vector<Skin> _Skins;
  ZEOMapOfPtrToInt _SkinOfDomain;
  ZEOPolySkinNesting _Nesting;
  std::vector<Region> _Regions;
  bool _HasFailed = false;
  ZEOQDPolyWorkingObjects _Made;  // Shells and volumes. Those in the result stay when the others go.
};
