/*
 * Combines all operands into one body, either as surfaces or as solids, depending on _isSurfacic.
 * Run overlays the operands and divides space into regions; GetResult then builds the body from
 * that arrangement, with SurfaceRule or SolidRule deciding what is kept. Run has to succeed first,
 * and _isSurfacic should not change in between, because it also decides which outcomes Run
 * accepts.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryCombine.h"

#include <vector>

#include "PartitionRule.h"
#include "SurfaceSenses.h"

namespace {

// Keeps all faces, oriented to agree with their neighbours. Where several faces coincide, the first operand whose
// layers there don't cancel decides the orientation.
class SurfaceRule : public ZEOPolyArrangementRule {
 public:
  // Each patch first gets a sense from its own sources alone; only then are neighbours made to
  // agree, which needs the senses of all patches.
  explicit SurfaceRule(const ZEOPolyArrangement& arrangement) : _sense(arrangement.GetNbPatches()) {
    for (int patch = 0; patch < std::ssize(_sense); ++patch) _sense[patch] = GetOwnSense(arrangement, patch);
    _sense = Arrangement::GetAgreeingSenses(arrangement, std::move(_sense));
  }
  short KeepPatch(const ZEOPolyArrangement&, int patch) const override { return _sense[patch]; }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    return Arrangement::GetSenseOfWire(arrangement, bar);
  }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }

 private:
  static short GetOwnSense(const ZEOPolyArrangement& arrangement, int patch) {
    const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch);
    for (const ZEOPolyArrangement::Source& source : sources) {
      // Opposite layers of one operand add up to 0 and leave the choice to the next source. Sums
      // of 0 and then -2 give -1.
      const int sum = arrangement.GetOrientationOfLayers(patch, source.operand);
      if (sum != 0) return sum > 0 ? 1 : -1;
    }
    // If the layers cancel in every operand, the first source still gives the patch a direction,
    // so it isn't lost as 0.
    return sources.empty() ? 0 : static_cast<short>(sources.front().orientation);
  }

  std::vector<short> _sense;  // by patch
};

// Keeps the matter of all operands, and everything else that they have.
class SolidRule : public Arrangement::PartitionRule {
 public:
  explicit SolidRule(const ZEOPolyArrangement& arrangement) : PartitionRule(arrangement, true) {}
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    return Arrangement::GetSenseOfWire(arrangement, bar);
  }
};

}  // namespace

ZEOPolyBodyNaryCombine::ZEOPolyBodyNaryCombine() : ZEOPolyBodyOverlayOperator(Options()) {}
ZEOPolyBodyNaryCombine::~ZEOPolyBodyNaryCombine() = default;

HRESULT ZEOPolyBodyNaryCombine::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  if (!_arrangement) return E_FAIL;
  for (int i = 0; i < GetNbOperands(); ++i) _arrangement->SetTool(i);  // its parts are joined as different operands are
  const HRESULT code = _arrangement->MakeRegions();
  // Surfaces tolerate a success code other than S_OK, but solids don't. Dropping the arrangement
  // makes a later GetResult fail too.
  if (code < 0 || (code != S_OK && !_isSurfacic)) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyNaryCombine::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  const HRESULT code = _isSurfacic ? _arrangement->BuildBody(SurfaceRule(*_arrangement), result, _observer)
                                   : _arrangement->BuildBody(SolidRule(*_arrangement), result, _observer);
  // Any code but S_OK counts as failure here, even a success code such as S_FALSE.
  return code == S_OK ? S_OK : E_FAIL;
}
