#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNarySplitter.h"

#include <algorithm>
#include <cassert>
#include <optional>

#include "CutterInBox.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "arrangement/UnionFind.h"

namespace {

constexpr int Body = 0;  // the operand that is cut

using Cutters = std::map<const ZEOPolyCell*, std::set<int>>;  // by volume or face

// Each region of the body is a separate volume, unless only cutters that may not cut it divide it from the next region.
// If faces are cut, no cutter divides volumes: they only leave edges in the faces.
class NarySplitRule : public ZEOPolyArrangementRule {
 public:
  NarySplitRule(const ZEOPolyArrangement& arrangement, const Cutters& cutters, bool cutsFaces)
      : _arrangement(arrangement), _cutters(cutters), _cutsFaces(cutsFaces), _matter(arrangement.GetNbRegions()) {
    if (!arrangement.IsSolid(Body)) return;
    Arrangement::UnionFind volumes(arrangement.GetNbRegions());
    for (int patch = 0; patch < arrangement.GetNbPatches(); ++patch) {
      const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
      if (!arrangement.GetPatchSources(patch).empty() && IsInBody(arrangement, front) &&
          IsInBody(arrangement, behind) && !IsWall(arrangement, patch))
        volumes.Join(front, behind);
    }
    for (int region = 1; region < arrangement.GetNbRegions(); ++region)
      if (IsInBody(arrangement, region)) _matter[region] = volumes.Find(region);
  }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _matter[region]; }
  // A cutter isn't a source of faces if it may not cut the volumes beside them.
  bool IsSourceOfFace(const ZEOPolyArrangement& arrangement, int patch, int operand) const override {
    return operand == Body || _cutsFaces ||
           MayCutOneOf(arrangement.GetRegionSources(arrangement.GetRegionBehind(patch)), operand) ||
           MayCutOneOf(arrangement.GetRegionSources(arrangement.GetRegionInFront(patch)), operand);
  }
  bool IsSourceOfEdge(int bar, int operand) const override {
    if (operand == Body || _cutsFaces) return true;
    return std::ranges::any_of(_arrangement.GetPatchesAtBar(bar),
                               [&](const auto& at) { return IsSourceOfFace(_arrangement, at.patch, operand); });
  }
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    if (!arrangement.IsSolid(Body)) return static_cast<short>(arrangement.GetOrientationOn(patch, Body));
    return _matter[arrangement.GetRegionBehind(patch)] != 0 && IsWall(arrangement, patch) ? 2 : 0;
  }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    if (!_cutsFaces) return 0;
    return std::ranges::any_of(arrangement.GetBarSources(bar), [&](const auto& source) {
      return source.operand != Body && MayCutFaces(arrangement, bar, source.operand) &&
             !IsInCommonArea(arrangement, bar, source.operand);
    });
  }
  unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const override { return arrangement.IsSolid(Body); }

 private:
  static bool IsInBody(const ZEOPolyArrangement& arrangement, int region) {
    return region != 0 && arrangement.GetWindingNumber(region, Body) > 0;
  }

  // Returns whether the patch lies on the body, or on a cutter that may cut the volume around it.
  bool IsWall(const ZEOPolyArrangement& arrangement, int patch) const {
    const auto& volumes = arrangement.GetRegionSources(arrangement.GetRegionBehind(patch));
    return std::ranges::any_of(arrangement.GetPatchSources(patch), [&](const auto& source) {
      return source.operand == Body || (!_cutsFaces && MayCutOneOf(volumes, source.operand));
    });
  }
  // Returns whether the bar lies inside an area in which the cutter lies on faces. The cutter's triangles don't cut
  // faces there, but other parts of it that stand on them do.
  static bool IsInCommonArea(const ZEOPolyArrangement& arrangement, int bar, int cutter) {
    int nbCommon = 0;
    for (const auto& at : arrangement.GetPatchesAtBar(bar)) {
      if (arrangement.GetOrientationOn(at.patch, cutter) == 0) continue;
      if (arrangement.GetOrientationOn(at.patch, Body) == 0) return false;
      ++nbCommon;
    }
    return nbCommon > 1;
  }
  bool MayCutFaces(const ZEOPolyArrangement& arrangement, int bar, int cutter) const {
    return std::ranges::any_of(arrangement.GetPatchesAtBar(bar), [&](const auto& at) {
      return MayCutOneOf(arrangement.GetPatchSources(at.patch), cutter);
    });
  }
  bool MayCutOneOf(const ZEOPolyArrangement::Sources& cells, int cutter) const {
    return std::ranges::any_of(cells, [&](const auto& source) {
      if (source.operand != Body || _cutters.empty()) return source.operand == Body;
      const auto own = _cutters.find(source.cell);
      return own != _cutters.end() && own->second.contains(cutter);
    });
  }

  const ZEOPolyArrangement& _arrangement;
  const Cutters& _cutters;
  const bool _cutsFaces;
  std::vector<int> _matter;  // by region: the lowest region of its volume
};

}  // namespace

// The part of a cutter near the volumes that it may cut.
struct ZEOPolyBodyNarySplitter::Part {
  ZEORef<ZEOPolyBody> body;
  Arrangement::FirstStage stage;
};

ZEOPolyBodyNarySplitter::ZEOPolyBodyNarySplitter() : ZEOPolyBodyOverlayOperator(ZEOPolyBodyOverlayOptions()) {}
ZEOPolyBodyNarySplitter::~ZEOPolyBodyNarySplitter() = default;

void ZEOPolyBodyNarySplitter::SetOperandToSplit(ZEOPolyBody* body, [[maybe_unused]] int number) {
  assert(number == 1 && GetNbOperands() == 0);
  AddOperand(body);
}
void ZEOPolyBodyNarySplitter::AddSplitter(ZEOPolyBody* cutter, [[maybe_unused]] int number) {
  assert(GetNbOperands() == 1 && number == std::ssize(_splitters) + 2);
  _splitters.push_back(cutter);
}
// Callers and observers count operands from 1, the arrangement from 0.
void ZEOPolyBodyNarySplitter::AddCellToDivide(const ZEOPolyCell& cell, const ZEORawCollint& splitterNumbers) {
  std::set<int>& cutters = _cutters[&cell];
  for (const int number : splitterNumbers) cutters.insert(number - 1);
}

HRESULT ZEOPolyBodyNarySplitter::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  if (!_arrangement || !(_cutsFaces || _arrangement->IsSolid(Body)) || std::ranges::count(_splitters, nullptr) > 0)
    return E_FAIL;
  _parts.clear();
  if (!_cutsFaces) LimitCutters();
  for (ZEOPolyBody* cutter : _splitters) {
    const auto part = _parts.find(_arrangement->GetNbOperands());
    _arrangement->SetTool(_arrangement->AddOperand(part != _parts.end() ? *part->second.body : *cutter));
  }
  if (_arrangement->MakeRegions() != S_OK) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

// Reduces each cutter to the surroundings of the volumes that it cuts. Otherwise, cutters that extend over all volumes
// would all cross each other.
void ZEOPolyBodyNarySplitter::LimitCutters() {
  std::map<int, ZEOMathBox> places;  // by cutter
  for (const auto& [volume, cutters] : _cutters) {
    const ZEOMathBox box = Arrangement::GetBox(*volume->CastToVolume());
    for (const int cutter : cutters) places[cutter].Add(box);
  }
  for (auto& [number, place] : places) {
    ZEOPolyBody& cutter = *_splitters[number - 1];
    // The border of the part has to stay away from the volumes.
    place.Inflate(place.GetLow().DistanceTo(place.GetHigh()) / 10);
    if (place.IsContaining(Arrangement::GetBox(cutter))) continue;
    Part part{ZEORef<ZEOPolyBody>(), Arrangement::FirstStage(1, number + 1)};
    part.body = Arrangement::GetPartInBox(cutter, place, _arrangement->GetOptions(), part.stage);
    if (part.body) _parts.emplace(number, std::move(part));
  }
}

HRESULT ZEOPolyBodyNarySplitter::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  std::unordered_map<int, const Arrangement::FirstStage*> stages;
  for (const auto& [number, part] : _parts) stages.emplace(number + 1, &part.stage);
  std::optional<Arrangement::SecondStage> told;
  if (_observer) told.emplace(std::move(stages), *_observer);
  const NarySplitRule rule(*_arrangement, _cutters, _cutsFaces);
  return _arrangement->BuildBody(rule, result, told ? &*told : nullptr) == S_OK ? S_OK : E_FAIL;
}
