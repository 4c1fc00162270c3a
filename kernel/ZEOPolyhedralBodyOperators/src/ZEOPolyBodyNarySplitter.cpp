#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyNarySplitter.h"

#include <algorithm>
#include <cassert>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "arrangement/UnionFind.h"

namespace {

using Cutters = std::map<const ZEOPolyCell*, std::set<int>>;

// Each region of the body is a volume of its own, unless only cutters that may not cut it keep it from the next one.
class NarySplitRule : public ZEOPolyArrangementRule {
 public:
  NarySplitRule(const ZEOPolyArrangement& arrangement, const Cutters& cutters)
      : _cutters(cutters), _matter(arrangement.GetNbRegions() + 1) {
    Arrangement::UnionFind volumes(arrangement.GetNbRegions() + 1);
    for (int patch = 1; patch <= arrangement.GetNbPatches(); ++patch) {
      const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
      if (!arrangement.GetPatchSources(patch).empty() && IsInBody(arrangement, front) &&
          IsInBody(arrangement, behind) && !IsWall(arrangement, patch))
        volumes.Join(front, behind);
    }
    for (int region = 1; region <= arrangement.GetNbRegions(); ++region)
      if (IsInBody(arrangement, region)) _matter[region] = volumes.Find(region);
  }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _matter[region]; }
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    return _matter[arrangement.GetRegionBehind(patch)] != 0 && IsWall(arrangement, patch) ? 2 : 0;
  }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 1; }

 private:
  static bool IsInBody(const ZEOPolyArrangement& arrangement, int region) {
    return region != 0 && arrangement.GetWindingNumber(region, 1) > 0;
  }

  // Whether the patch lies on the body, or on a cutter that may cut the volume around it.
  bool IsWall(const ZEOPolyArrangement& arrangement, int patch) const {
    const auto& volumes = arrangement.GetRegionSources(arrangement.GetRegionBehind(patch));
    return std::ranges::any_of(arrangement.GetPatchSources(patch), [&](const auto& source) {
      return source.operand == 1 || std::ranges::any_of(volumes, [&](const auto& volume) {
               return volume.operand == 1 && MayCut(source.operand, volume.cell);
             });
    });
  }
  bool MayCut(int cutter, const ZEOPolyCell* volume) const {
    if (_cutters.empty()) return true;
    const auto own = _cutters.find(volume);
    return own != _cutters.end() && own->second.contains(cutter);
  }

  const Cutters& _cutters;
  std::vector<int> _matter;  // by region: the lowest one of its volume
};

}  // namespace

ZEOPolyBodyNarySplitter::ZEOPolyBodyNarySplitter() : ZEOPolyBodyOverlayOperator(ZEOPolyBodyOverlayOptions()) {}
ZEOPolyBodyNarySplitter::~ZEOPolyBodyNarySplitter() = default;

void ZEOPolyBodyNarySplitter::SetOperandToSplit(ZEOPolyBody* body, [[maybe_unused]] int number) {
  assert(number == 1 && GetNbOperands() == 0);
  AddOperand(body);
}
void ZEOPolyBodyNarySplitter::AddSplitter(ZEOPolyBody* cutter, [[maybe_unused]] int number) {
  assert(number == GetNbOperands() + 1 && number > 1);
  AddOperand(cutter);
}
void ZEOPolyBodyNarySplitter::AddCellToDivide(const ZEOPolyCell& volume, const ZEORawCollint& splitterNumbers) {
  std::set<int>& cutters = _cutters[&volume];
  cutters.insert(splitterNumbers.begin(), splitterNumbers.end());
}

HRESULT ZEOPolyBodyNarySplitter::Run() {
  _arrangement = GetNbOperands() > 0 ? MakeArrangement() : nullptr;
  if (!_arrangement || !_arrangement->IsSolid(1)) return E_FAIL;
  for (int cutter = 2; cutter <= GetNbOperands(); ++cutter)
    _arrangement->SetInside(cutter, _arrangement->HasBranches(cutter));
  if (_arrangement->MakeRegions() != S_OK) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyNarySplitter::GetResult(ZEOPolyBody*& result) {
  result = nullptr;
  if (!_arrangement) return E_FAIL;
  return _arrangement->BuildBody(NarySplitRule(*_arrangement, _cutters), result, _observer) == S_OK ? S_OK : E_FAIL;
}
