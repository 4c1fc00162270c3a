#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"

#include <vector>

#include "PartitionRule.h"

namespace {

// All faces, each as its first operand has it whose layers there don't cancel, unless it must be turned to share edges.
class SurfaceRule : public ZEOPolyArrangementRule {
 public:
  explicit SurfaceRule(const ZEOPolyArrangement& arrangement) : _sense(arrangement.GetNbPatches() + 1) {
    std::vector<std::vector<std::pair<int, bool>>> neighbours(_sense.size());
    for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
      const std::vector<ZEOPolyArrangement::PatchAtBar> patches = arrangement.GetPatchesAtBar(bar);
      if (patches.size() != 2) continue;
      const bool isTurned = patches[0].isLeft == patches[1].isLeft;
      neighbours[patches[0].patch].push_back({patches[1].patch, isTurned});
      neighbours[patches[1].patch].push_back({patches[0].patch, isTurned});
    }
    for (int first = 1; first <= arrangement.GetNbPatches(); ++first) {
      if (_sense[first] != 0) continue;
      _sense[first] = GetOwnSense(arrangement, first);
      if (_sense[first] == 0) continue;
      std::vector<int> open{first};
      while (!open.empty()) {
        const int patch = open.back();
        open.pop_back();
        for (const auto& [other, isTurned] : neighbours[patch]) {
          if (_sense[other] != 0) continue;
          _sense[other] = static_cast<short>(isTurned ? -_sense[patch] : _sense[patch]);
          open.push_back(other);
        }
      }
    }
  }
  short KeepPatch(const ZEOPolyArrangement&, int patch) const override { return _sense[patch]; }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }

 private:
  static short GetOwnSense(const ZEOPolyArrangement& arrangement, int patch) {
    const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch);
    for (const ZEOPolyArrangement::Source& source : sources) {
      const int sum = arrangement.GetOrientationOfLayers(patch, source.operand);
      if (sum != 0) return sum > 0 ? 1 : -1;
    }
    return sources.empty() ? 0 : static_cast<short>(sources.front().orientation);
  }
  std::vector<short> _sense;  // by patch
};

}  // namespace

ZEOPolyBodyNaryCombine::ZEOPolyBodyNaryCombine() : ZEOPolyBodyOverlayOperator(Options()) {}
ZEOPolyBodyNaryCombine::~ZEOPolyBodyNaryCombine() = default;

HRESULT ZEOPolyBodyNaryCombine::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  if (!_arrangement) return E_FAIL;
  const HRESULT code = _arrangement->MakeRegions();
  if (code < 0 || (code != S_OK && !_isSurfacic)) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyNaryCombine::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  const HRESULT code =
      _isSurfacic ? _arrangement->BuildBody(SurfaceRule(*_arrangement), result, _observer)
                  : _arrangement->BuildBody(Arrangement::PartitionRule(*_arrangement, true), result, _observer);
  return code == S_OK ? S_OK : E_FAIL;
}
