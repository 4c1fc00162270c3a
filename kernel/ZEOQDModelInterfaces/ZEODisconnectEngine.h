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

// A region of space with the skins around it, in groups: 0 is the outer boundary, k > 0 an inner one.
class ZEO_KERNEL_API ZEODisconnectCell {
 public:
  // Group of the skins that lie inside the region, which touches both of their sides.
  static constexpr int Inside = -1;

  int GetNumberOfSkinCells() const { return static_cast<int>(_Skins.size()); }
  // By position from 0. `side` receives the side on which the region lies.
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

// Finds the regions into which skins divide space. Skins are surfaces that may touch but not cross each other, and also
// wires and points. The engine only knows how the skins meet; a derived class finds where they are and what lies inside
// what. Side 1 of a skin is where its oriented normal points, side 0 is the other one.
//
//   const int roof = engine.AddSkinCell(), wall = engine.AddSkinCell(), …
//   for (edges where skins end or meet) engine.AddConnection({{roof, 1}, {wall, 0}, …});
//   const int nbRegions = engine.Disconnect();
class ZEO_KERNEL_API ZEODisconnectEngine : public ZEOKVXVirtual {
  ZEO_META_CLASS(ZEODisconnectEngine, ZEOKVXVirtual)

  // Skins touch if their distance doesn't exceed the tolerance.
  ZEODisconnectEngine(ZEOSoftwareConfiguration* configuration, double tolerance);
  ~ZEODisconnectEngine() override;

  // Returns the number of the new skin, from 0.
  int AddSkinCell() { return _NbSkins++; }
  // The sheets around an edge where skins end or meet, in circular order: each with its skin and the side that is met
  // first. A skin that passes through the edge has one entry for each of its sheets. A single sheet has a free border
  // there.
  using Sheets = std::vector<std::pair<int, int>>;
  // `areClear` has an entry for each sheet: whether its order with the next one is certain. By default all are.
  // Uncertain sheets are put into the order that fits the other edges best, since every boundary must be closed.
  HRESULT AddConnection(const Sheets& sheets, const std::vector<unsigned char>& areClear = {});

  // Returns the number of bounded regions.
  int Disconnect();
  // By number from 0, in the order of the skins around the regions.
  ZEODisconnectCell* GetDisconnectCell(int region) const { return _Regions[region].get(); }
  ZEODisconnectCell* GetExteriorDisconnectCell() const { return _Exterior.get(); }

 protected:
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }

  using SkinCells = std::vector<int>;  // in ascending order

  // The callbacks get a closed set of skins. Orientation 1 stands for side 1 of a skin, -1 for side 0.

  // Returns a value above 0 if these sides face the space that the set encloses.
  virtual int IsMatterInsideCB(const SkinCells& set, const std::vector<int>& orientations) = 0;
  // Returns the enclosed volume, negative if these sides face away from it.
  virtual double GetVolumeInsideCB(const SkinCells& set, const std::vector<int>& orientations) = 0;
  // Returns a value above 0 if the other skins lie inside. None of them is in the set.
  virtual int IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                        const SkinCells& others) = 0;
  virtual ZEOMathBox GetBoxCB(int skin) = 0;

 private:
  // Connected sides of skins: a closed boundary of a region, or only skins that lie inside one.
  struct Boundary {
    SkinCells skins;                // with one side in this boundary
    std::vector<int> orientations;  // by position in `skins`
    SkinCells inside;               // with both sides in this boundary
    ZEOMathBox box;
    ZEODisconnectCell* region = nullptr;  // region whose outer boundary this is; otherwise null
  };
  // Side s of skin k has the number 2 k + s.
  void CollectBoundaries();
  std::vector<unsigned char> FindOuterBoundaries();
  ZEODisconnectCell& FindRegionAround(const Boundary& boundary, const ZEOBoxNesting& outerBoxes);
  static void AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region);

  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  const double _Tolerance;
  int _NbSkins = 0;
  std::vector<std::pair<int, int>> _Joints;  // pairs of sides that bound the same region
  std::vector<DoubtfulEdge> _DoubtfulEdges;

  std::vector<Boundary> _Boundaries;
  std::vector<const Boundary*> _OuterBoundaries;  // by region
  std::vector<std::unique_ptr<ZEODisconnectCell>> _Regions;
  std::unique_ptr<ZEODisconnectCell> _Exterior;
};
