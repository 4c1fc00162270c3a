#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

// Everything stays. Surfaces are turned to agree with their neighbours.
class JoinRule : public ZEOPolyArrangementRule {
 public:
  explicit JoinRule(const ZEOPolyArrangement& arrangement) : _sense(arrangement.GetNbPatches() + 1) {
    FindNeighbours(arrangement);
    std::vector<std::pair<int, int>> order;  // by lowest operand
    for (int patch = 1; patch <= arrangement.GetNbPatches(); ++patch)
      if (const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch); !sources.empty())
        order.emplace_back(sources.front().operand, patch);
    std::sort(order.begin(), order.end());
    for (const auto& [operand, patch] : order)
      if (_sense[patch] == 0) Orient(patch, static_cast<short>(arrangement.GetOrientationOn(patch, operand)));
  }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return region; }
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    return arrangement.GetRegionBehind(patch) != 0 ? 2 : _sense[patch];
  }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
    return arrangement.GetPatchesAtBar(bar).empty() ? static_cast<short>(sources.front().orientation) : 0;
  }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return arrangement.IsLoneVertex(vertex);
  }

 private:
  struct Neighbour {
    int patch;
    bool isTurned;  // wound against this one
  };

  void FindNeighbours(const ZEOPolyArrangement& arrangement) {
    _neighbours.resize(_sense.size());
    for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
      const std::vector<ZEOPolyArrangement::PatchAtBar> patches = arrangement.GetPatchesAtBar(bar);
      if (patches.size() != 2) continue;
      const bool isTurned = patches[0].isLeft == patches[1].isLeft;
      _neighbours[patches[0].patch].push_back({patches[1].patch, isTurned});
      _neighbours[patches[1].patch].push_back({patches[0].patch, isTurned});
    }
  }

  void Orient(int first, short sense) {
    _sense[first] = sense;
    std::vector<int> open{first};
    while (!open.empty()) {
      const int patch = open.back();
      open.pop_back();
      for (const Neighbour& neighbour : _neighbours[patch]) {
        short& other = _sense[neighbour.patch];
        if (other != 0) continue;
        other = static_cast<short>(neighbour.isTurned ? -_sense[patch] : _sense[patch]);
        open.push_back(neighbour.patch);
      }
    }
  }

  std::vector<short> _sense;  // by patch
  std::vector<std::vector<Neighbour>> _neighbours;
};

}  // namespace

ZEOPolyBodyNaryJoin::ZEOPolyBodyNaryJoin() : ZEOPolyBodyOverlayOperator(ZEOPolyBodyOverlayOptions()) {}
ZEOPolyBodyNaryJoin::~ZEOPolyBodyNaryJoin() = default;

void ZEOPolyBodyNaryJoin::SetOptions(const ZEOPolyBodyJoinOptions& options) {
  ZEOPolyBodyOverlayOperator::SetOptions(options);
  _joinInternalEdges = options.GetJoinInternalEdges();
}

HRESULT ZEOPolyBodyNaryJoin::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  for (int i = 1; _arrangement && i <= GetNbOperands(); ++i) _arrangement->SetInside(i, _isInside);
  if (_arrangement && _arrangement->JoinBorders(_joinInternalEdges) < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyNaryJoin::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  return _arrangement->BuildBody(JoinRule(*_arrangement), result, _observer) == S_OK ? S_OK : E_FAIL;
}
