#pragma once

#include <array>
#include <vector>

#include "ArrangementCore.h"
#include "WQ2CLAMP/ZEOSmallVector.h"

namespace Arrangement {

// What a rule chooses from an arrangement: the matter, its volumes, and the sheets around and between them. Whatever is
// too thin has been removed.
class Choice {
 public:
  Choice(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
         const ZEOPolyArrangementRule& rule);

  int GetNbVolumes() const { return _nbVolumes; }  // numbered from 1
  int GetVolume(int region) const { return _volumeOf[region]; }
  // Returns whether the region was part of a volume that was too thin, and was given to a neighbour.
  bool IsThin(int region) const { return !_isThin.empty() && _isThin[region]; }
  void DropVolumes();

  // How the result has a patch or sheet.
  struct Kept {
    short sense = 0;  // 0 if it is dropped, -1 if it is reversed
    bool isTwoSided = false;
    std::array<int, 2> volume{0, 0};  // in front and behind, after reversing
  };
  const Kept& Get(int sheet) const { return _kept[(_keptOf.empty() ? _core.regions.patchOf : _keptOf)[sheet]]; }
  const Kept& Get(const BarUse& use) const { return Get(_core.regions.GetSheet(*_core.mesh, use.triangle)); }
  void Set(int sheet, const Kept& kept);

  // Returns the half-edges of the kept triangles around a bar.
  using Uses = ZEOSmallVector<BarUse, 2>;
  Uses GetUses(const ZEOPolyArrangement::Core::BarRecord& record) const;
  bool RunsReversed(const BarUse& use) const { return use.isReversed != (Get(use).sense < 0); }

 private:
  void ChooseMatter();
  void ChoosePatches();
  void ChoosePatch(int patch);
  void MergeThinVolumes();
  void DropDust();
  void OrientWalls();

  const ZEOPolyArrangement& _arrangement;
  const ZEOPolyArrangement::Core& _core;
  const ZEOPolyArrangementRule& _rule;

  std::vector<int> _volumeOf;  // by region
  std::vector<bool> _isThin;   // by region; may be empty
  int _nbVolumes = 0;
  std::vector<Kept> _kept;   // by patch, then those of sheets that differ from their patches
  std::vector<int> _keptOf;  // by sheet: its entry there; empty if all sheets are as their patches
};

}  // namespace Arrangement
