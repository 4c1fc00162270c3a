/*
 * Joins all operands into one body without dropping the walls between their volumes. Run overlays
 * the operands and joins their borders; GetResult builds the body, asking JoinRule about each
 * region, patch, bar and vertex. If Run fails, no arrangement is left and GetResult returns
 * E_FAIL.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"

#include <vector>

#include "SurfaceSenses.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace {

// Keeps everything. Surfaces are oriented to agree with their neighbours.
class JoinRule : public ZEOPolyArrangementRule {
 public:
  explicit JoinRule(const ZEOPolyArrangement& arrangement) : _sense(arrangement.GetNbPatches()) {
    for (int patch = 0; patch < std::ssize(_sense); ++patch) {
      // Patches beside a region border a volume and start with sense 0. Only loose sheets, with
      // region 0 on both sides, take the orientation of their first source.
      if (arrangement.GetRegionInFront(patch) != 0 || arrangement.GetRegionBehind(patch) != 0) continue;
      const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch);
      if (sources.empty()) continue;
      _sense[patch] = static_cast<short>(arrangement.GetOrientationOn(patch, sources.front().operand));
    }
    _sense = Arrangement::GetAgreeingSenses(arrangement, std::move(_sense));
  }

  // Each region is its own matter, so adjoining volumes aren't merged.
  int GetMatter(const ZEOPolyArrangement&, int region) const override { return region; }
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    // A patch with region 3 behind it gives 2, whatever lies in front; with region 0 behind, its
    // sense from the constructor counts.
    return arrangement.GetRegionBehind(patch) != 0 ? 2 : _sense[patch];
  }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    return Arrangement::GetSenseOfWire(arrangement, bar);
  }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return arrangement.IsLoneVertex(vertex);
  }

 private:
  std::vector<short> _sense;  // by patch, of surfaces
};

}  // namespace

ZEOPolyBodyNaryJoin::ZEOPolyBodyNaryJoin() : ZEOPolyBodyOverlayOperator(ZEOPolyBodyOverlayOptions()) {}
ZEOPolyBodyNaryJoin::~ZEOPolyBodyNaryJoin() = default;

void ZEOPolyBodyNaryJoin::SetOptions(const ZEOPolyBodyJoinOptions& options) {
  ZEOPolyBodyOverlayOperator::SetOptions(options);
  // Run reads this flag, so options must be set before it.
  _joinInternalEdges = options.GetJoinInternalEdges();
}

HRESULT ZEOPolyBodyNaryJoin::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  // The loop condition also covers a null arrangement, which MakeArrangement returns if an operand
  // has no body.
  for (int i = 0; _arrangement && i < GetNbOperands(); ++i) _arrangement->SetInside(i, _isInside);
  if (_arrangement && _arrangement->JoinBorders(_joinInternalEdges) < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyNaryJoin::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  return _arrangement->BuildBody(JoinRule(*_arrangement), result, _observer) == S_OK ? S_OK : E_FAIL;
}
