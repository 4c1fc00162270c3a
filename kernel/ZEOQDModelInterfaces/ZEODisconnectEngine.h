#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOKVXVirtual.h"
#include "ZEOMathematics/ZEOMathBox.h"

class ZEOBoxNesting;
struct DoubtfulEdge;

// A region of space, with the skins at it, group by group: 0 the outer boundary, k > 0 an inner one.
class ZEO_KERNEL_API ZEODisconnectCell {
 public:
  static constexpr int Inside = -1;  // Group of all skins that lie in the region, which sees both sides of them.

  int GetNumberOfSkinCells() const { return static_cast<int>(_Skins.size()); }
  // By position from 0. The side is the one on which the region lies.
  int GetSkinCell(int position, int& group, int& side) const;

 private:
  friend class ZEODisconnectEngine;
  struct Skin {
    int skin;
    int group;
    int side;
  };
  std::vector<Skin> _Skins;
  int _NbInnerBoundaries = 0;
};

// Finds the regions into which skins divide space: surfaces that may touch but not cross, and wires and points. It
// knows only how the skins meet; where they are, and what lies inside what, is asked of a derived class. Side 1 of a
// skin is where its oriented normal points, side 0 the other one.
//
//   const int roof = engine.AddSkinCell(), wall = engine.AddSkinCell(), …
//   for (edges where skins end or meet) engine.AddConnection({{roof, 1}, {wall, 0}, …});
//   const int nbRegions = engine.Disconnect();
class ZEO_KERNEL_API ZEODisconnectEngine : public ZEOKVXVirtual {
  ZEO_META_CLASS(ZEODisconnectEngine, ZEOKVXVirtual)

  // Skins touch where they are not farther apart than the tolerance.
  ZEODisconnectEngine(ZEOSoftwareConfiguration* configuration, double tolerance);
  ~ZEODisconnectEngine() override;

  // Answers the number of the new skin, from 0.
  int AddSkinCell() { return _NbSkins++; }
  // An edge at which skins end or meet: the sheets around it in their order, each with the side that is met first. A
  // skin that goes through the edge comes once for each of its sheets; a single sheet has its free border there.
  using Sheets = std::vector<std::pair<int, int>>;
  // The flags tell for each sheet whether its order with the next one is known; without them all is. Else the sheets
  // get the order that fits the other edges best, for every boundary closes.
  HRESULT AddConnection(const Sheets& sheets, const std::vector<unsigned char>& areClear = {});

  // Answers the number of bounded regions.
  int Disconnect();
  // From 0; they come in the order of the skins around them.
  ZEODisconnectCell* GetDisconnectCell(int region) const { return _Regions[region].get(); }
  ZEODisconnectCell* GetExteriorDisconnectCell() const { return _Exterior.get(); }

 protected:
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }

  using SkinCells = std::vector<int>;  // by rising number

  // The set is closed. Orientation 1 stands for side 1 of a skin, -1 for side 0.

  // Above 0 when these sides face what the set encloses.
  virtual int IsMatterInsideCB(const SkinCells& set, const std::vector<int>& orientations) = 0;
  // How much that is, below 0 when they face away from it.
  virtual double GetVolumeInsideCB(const SkinCells& set, const std::vector<int>& orientations) = 0;
  // Above 0 when the other skins, none of which is in the set, lie inside.
  virtual int IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                        const SkinCells& others) = 0;
  virtual ZEOMathBox GetBoxCB(int skin) = 0;

 private:
  // Sides of skins that hang together: a closed boundary of a region, or skins that only lie inside one.
  struct Boundary {
    SkinCells skins;                // with one side here
    std::vector<int> orientations;  // of these
    SkinCells inside;               // with both sides here
    ZEOMathBox box;
    ZEODisconnectCell* region = nullptr;  // which it bounds from outside; null for all other boundaries
  };
  // Side s of skin k has the number 2 k + s.
  void CollectBoundaries();
  std::vector<unsigned char> FindOuterBoundaries();
  ZEODisconnectCell& FindRegionAround(const Boundary& boundary, const ZEOBoxNesting& outerBoxes);
  static void AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region);

  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  const double _Tolerance;
  int _NbSkins = 0;
  std::vector<std::pair<int, int>> _Joints;  // Sides that see the same region.
  std::vector<DoubtfulEdge> _DoubtfulEdges;

  std::vector<Boundary> _Boundaries;
  std::vector<const Boundary*> _OuterBoundaries;  // One for each region.
  std::vector<std::unique_ptr<ZEODisconnectCell>> _Regions;
  std::unique_ptr<ZEODisconnectCell> _Exterior;
};
