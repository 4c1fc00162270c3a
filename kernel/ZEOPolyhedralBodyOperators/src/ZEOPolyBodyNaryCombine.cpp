#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"

#include "PartitionRule.h"

namespace {

// All faces, each as its first operand has it whose layers there don't cancel.
class SurfaceRule : public ZEOPolyArrangementRule {
 public:
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch);
    for (const ZEOPolyArrangement::Source& source : sources) {
      const int sum = arrangement.GetOrientationOfLayers(patch, source.operand);
      if (sum != 0) return sum > 0 ? 1 : -1;
    }
    return sources.empty() ? 0 : static_cast<short>(sources.front().orientation);
  }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }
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
      _isSurfacic ? _arrangement->BuildBody(SurfaceRule(), result, _observer)
                  : _arrangement->BuildBody(Arrangement::PartitionRule(*_arrangement, true), result, _observer);
  return code == S_OK ? S_OK : E_FAIL;
}
