/*
 * Repairs a body by arranging it on its own. Run first joins borders across gaps and fills holes,
 * if the options ask for it and the body is open, then has the arrangement make regions. GetResult
 * picks the rule that decides what stays of them: one for solids, one for partitions into volumes
 * and one for skins. It needs a successful Run before it, and makes its rule anew on each call. If
 * borders were closed, the observer is served through a translation that uses what was recorded
 * while closing them.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "Holes.h"
#include "PartitionRule.h"
#include "Shells.h"
#include "Stages.h"
#include "SurfaceSenses.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNaryJoin.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"

namespace {

// Keeps the matter that the faces enclose. The volumes of the body stay separate; a region in which they overlap
// belongs to the first one.
class SolidRule : public ZEOPolyArrangementRule {
 public:
  explicit SolidRule(const ZEOPolyArrangement& arrangement) : _matter(arrangement.GetNbRegions()) {
    // All faces may be reversed.
    double sum = 0;
    // A cube of volume 8 with all faces reversed has winding number -1, so the sum is -8 and the
    // sense -1. Multiplied by the sense, its winding number is 1 again, and the region counts as
    // matter. Region 0 is left out and keeps the number 0.
    for (int region = 1; region < arrangement.GetNbRegions(); ++region)
      sum += arrangement.GetWindingNumber(region, 0) * arrangement.GetVolume(region);
    const int sense = sum < 0 ? -1 : 1;
    for (int region = 1; region < arrangement.GetNbRegions(); ++region) {
      if (sense * arrangement.GetWindingNumber(region, 0) < 1) continue;
      // 1 stands for matter without a source volume; volumes get their tag plus 1. With tags 5 and
      // 3, the number goes from 1 to 6 and then to 4, so the lowest tag wins.
      _matter[region] = 1;
      for (const auto& volume : arrangement.GetRegionSources(region))
        if (const int number = 1 + volume.cell->GetCellTag(); _matter[region] == 1 || number < _matter[region])
          _matter[region] = number;
    }
  }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _matter[region]; }

  // Faces that bound nothing are kept if the options say so, except for those between layers of matter. Inside matter,
  // only those that bounded nothing before are kept.
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
    if (arrangement.GetWindingNumber(front, 0) != arrangement.GetWindingNumber(behind, 0)) return 0;
    const ZEOPolyBodyOverlayOptions& options = arrangement.GetOptions();
    // With equal winding numbers, either both sides are matter or neither is, so it is enough to
    // look at one.
    if (_matter[behind] != 0) return options.KeepsFullFaces() && IsOnFullFace(arrangement, patch) ? 2 : 0;
    return options.KeepsExternalFaces() ? static_cast<short>(arrangement.GetOrientationOn(patch, 0)) : 0;
  }

 private:
  static bool IsOnFullFace(const ZEOPolyArrangement& arrangement, int patch) {
    return std::ranges::any_of(arrangement.GetPatchSources(patch), [](const auto& source) {
      return source.cell->CastToFace()->GetRelativeOrientation() == 0;
    });
  }

  std::vector<int> _matter;  // by region
};

class PartitionIntoVolumes : public Arrangement::PartitionRule {
 public:
  PartitionIntoVolumes(const ZEOPolyArrangement& arrangement, double minFaceArea, bool onlyVoids)
      : PartitionRule(arrangement, arrangement.GetOptions().KeepsExternalFaces()),
        _minFaceArea(minFaceArea),
        _onlyVoids(onlyVoids) {
    // GetMatter looks up the sources of a piece by using its number as a region, which it is with
    // dividing faces.
    assert(!onlyVoids || arrangement.GetOptions().KeepsDividingFaces());
  }

  // With dividing faces, the number of a piece is that of its main region.
  int GetMatter(const ZEOPolyArrangement& arrangement, int region) const override {
    const int main = PartitionRule::GetMatter(arrangement, region);
    // A void is a piece whose main region lies in no volume of the body. If main region 3 has a
    // source volume, the piece becomes 0; if it has none, the piece keeps 3.
    return _onlyVoids && main > 0 && !arrangement.GetRegionSources(main).empty() ? 0 : main;
  }

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    return arrangement.GetArea(patch) < _minFaceArea ? 0 : PartitionRule::KeepPatch(arrangement, patch);
  }

 private:
  double _minFaceArea;
  bool _onlyVoids;
};

// Keeps every face once, oriented like its neighbours. Where equally many layers face both ways, as on the two sides of
// a flap, none is kept. But if different shells touch there, and full faces are kept, one layer stays.
class SkinRule : public ZEOPolyArrangementRule {
 public:
  explicit SkinRule(const ZEOPolyArrangement& arrangement) : _sense(arrangement.GetNbPatches()) {
    ZEOMapOfPtrToInt shellOf;  // empty if full faces aren't kept
    if (arrangement.GetOptions().KeepsFullFaces()) shellOf = Arrangement::NumberShells(arrangement.GetOperand(0));
    for (int patch = 0; patch < std::ssize(_sense); ++patch) _sense[patch] = GetOwnSense(arrangement, patch, shellOf);
    _sense = Arrangement::GetAgreeingSenses(arrangement, std::move(_sense));
  }

  short KeepPatch(const ZEOPolyArrangement&, int patch) const override { return _sense[patch]; }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    return Arrangement::GetSenseOfWire(arrangement, bar);
  }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return arrangement.IsLoneVertex(vertex);
  }
  // Even a closed skin gets no volumes.
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }

 private:
  static short GetOwnSense(const ZEOPolyArrangement& arrangement, int patch, const ZEOMapOfPtrToInt& shellOf) {
    const int sum = arrangement.GetOrientationOfLayers(patch, 0);
    // Layers of 1, 1 and -1 add up to 1, and two layers of 1 to 2, which is clamped to 1: one face
    // stays. Layers of 1 and -1 cancel out, and the patch goes unless the shells are numbered and
    // differ.
    if (sum != 0 || shellOf.IsEmpty()) return static_cast<short>(std::clamp(sum, -1, 1));
    const auto sources = arrangement.GetPatchSources(patch);
    const bool isContact = std::ranges::any_of(
        sources, [&](const auto& source) { return shellOf.Get(source.cell) != shellOf.Get(sources.front().cell); });
    return isContact ? static_cast<short>(sources.front().orientation) : 0;
  }

  std::vector<short> _sense;  // by patch
};

bool HasBorders(const ZEOPolyBody& body) {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  return body.GetNbFaces() > 0 && body.GetAttributes(attributes.Out()) == S_OK && attributes->GetOpenness() != 0;
}

}  // namespace

ZEOPolyBodyHealingWithOverlay::ZEOPolyBodyHealingWithOverlay(const ZEOPolyBodyHealingWithOverlayOptions& options)
    : _options(options) {}
ZEOPolyBodyHealingWithOverlay::~ZEOPolyBodyHealingWithOverlay() = default;

HRESULT ZEOPolyBodyHealingWithOverlay::Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, int) {
  // Drops the former state first, so that GetResult fails after a failed run and doesn't return an
  // old result.
  _arrangement.reset();
  _closing.reset();
  _closed.Reset();
  if (!body) return E_FAIL;
  // The arrangement itself closes gaps within its tolerance.
  const bool isToClose = _options.GetFillHoles() || _options.GetHealingGap() > _options.GetEffectiveTolerance();
  if (isToClose && HasBorders(*body)) {
    if (CloseBorders(*body, transformation) < 0) return E_FAIL;
    // The join has already applied the transformation; passing it on would apply it twice.
    body = _closed.Get();
    transformation = nullptr;
  }

  ZEOPolyBodyOverlayOptions options = _options;
  if (_options.GetVolumePartition()) options.SetAllSpacePartitionAsVolume(1);
  auto arrangement = std::make_unique<ZEOPolyArrangement>(options);
  arrangement->SetProgressCallback(_callback);
  arrangement->AddOperand(*body, transformation,
                          _options.IsVolumic() ? ZEOPolyArrangement::Solid : ZEOPolyArrangement::Skin);
  arrangement->SetInside(0, 1);
  const HRESULT code = arrangement->MakeRegions();
  // Skins and partitions accept any success code of MakeRegions. Plain solids insist on S_OK, as
  // SolidRule finds their matter from winding numbers alone.
  const bool mustBeClosed = _options.IsVolumic() && !_options.GetVolumePartition();
  if (code < 0 || (code != S_OK && mustBeClosed)) return E_FAIL;
  _arrangement = std::move(arrangement);
  return S_OK;
}

HRESULT ZEOPolyBodyHealingWithOverlay::CloseBorders(ZEOPolyBody& body, const ZEOMathTransformation* transformation) {
  ZEOPolyBodyJoinOptions options;
  options.SetSoftwareConfiguration(_options.GetSoftwareConfiguration());
  options.SetQDTolerance(_options.GetQDTolerance());
  // The effective tolerance can be the larger one if the step was only asked for to fill holes: a
  // gap of 0.1 and a tolerance of 0.5 give 0.5.
  options.SetOverlayTolerance(std::max(_options.GetHealingGap(), _options.GetEffectiveTolerance()));
  ZEOPolyBodyNaryJoin join;
  join.SetOptions(options);
  join.SetInside(1);
  join.AddOperand(&body, transformation);
  // Has to be set before the join runs, and is kept as a member because GetResult needs it later.
  _closing = std::make_unique<Arrangement::FirstStage>();
  join.SetObserver(_closing.get());
  if (join.Run() < 0 || join.GetResult(_closed.Out()) < 0) return E_FAIL;
  if (_options.GetFillHoles()) Arrangement::FillHoles(*_closed);
  return S_OK;
}

HRESULT ZEOPolyBodyHealingWithOverlay::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) const {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  const auto build = [&](const ZEOPolyArrangementRule& rule) {
    if (!_closing || !observer) return _arrangement->BuildBody(rule, result, observer);
    // The arrangement was made from the closed body, whose cells the caller doesn't know. This
    // observer stands in between and relates them to the body that was passed to Run.
    Arrangement::SecondStage translated(*_closing, 1, *observer);
    return _arrangement->BuildBody(rule, result, &translated);
  };
  return !_options.IsVolumic() ? build(SkinRule(*_arrangement))
         : _options.GetVolumePartition()
             ? build(PartitionIntoVolumes(*_arrangement, _options.GetMinFaceArea(), _options.GetOnlyVoids()))
             : build(SolidRule(*_arrangement));
}
