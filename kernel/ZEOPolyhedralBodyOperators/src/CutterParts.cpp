/*
 * Chooses which pieces of a cutter take part when only selected cells are to be divided. For a
 * solid, the constructor decides on all patches at once and KeepPatch looks the answer up.
 * Otherwise `_isPart` stays empty, which makes KeepPatch drop everything, and KeepBar decides bar
 * by bar.
 */
#include "CutterParts.h"

#include <algorithm>

#include "arrangement/UnionFind.h"

namespace Arrangement {

// The test is held by reference, so it must outlive the rule.
CutterPartsRule::CutterPartsRule(const ZEOPolyArrangement& arrangement, const ZEOPolyBodySplitter::CellTest& test)
    : _test(test) {
  if (arrangement.IsSolid(Body)) ChooseParts(arrangement);
}

short CutterPartsRule::KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const {
  return !_isPart.empty() && _isPart[patch] ? static_cast<short>(arrangement.GetOrientationOn(patch, Cutter)) : 0;
}
short CutterPartsRule::KeepBar(const ZEOPolyArrangement& arrangement, int bar) const {
  if (!_isPart.empty() || !MayCutFaces(arrangement, bar)) return 0;
  return static_cast<short>(arrangement.GetMeetingSense(Body, Cutter, bar));
}

// On an edge, it is enough if one of its faces is selected.
bool CutterPartsRule::MayCutFaces(const ZEOPolyArrangement& arrangement, int bar) const {
  for (const auto& at : arrangement.GetPatchesAtBar(bar))
    for (const auto& source : arrangement.GetPatchSources(at.patch))
      if (source.operand == Body && _test.IsToDivide(*source.cell)) return true;
  return false;
}

// A connected part of the cutter inside the solid cuts as a whole or not at all.
void CutterPartsRule::ChooseParts(const ZEOPolyArrangement& arrangement) {
  const int count = arrangement.GetNbPatches();
  // A patch that isn't on the skin of the body has the same winding number on both sides, so a
  // look at the front is enough.
  const auto isInside = [&](int patch) {
    return arrangement.GetOrientationOn(patch, Body) == 0 && arrangement.GetOrientationOn(patch, Cutter) != 0 &&
           arrangement.GetWindingNumber(arrangement.GetRegionInFront(patch), Body) > 0;
  };
  UnionFind parts(count);
  std::vector<int> inside;
  std::vector<std::pair<int, bool>> contact;  // patch, and whether it may cut the faces that it meets there
  for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
    inside.clear();
    bool meetsSolid = false;
    for (const auto& at : arrangement.GetPatchesAtBar(bar)) {
      if (isInside(at.patch)) inside.push_back(at.patch);
      meetsSolid |= arrangement.GetOrientationOn(at.patch, Body) != 0;
    }
    if (inside.empty()) continue;
    // Bars on the skin don't join patches: parts that meet only there are chosen separately.
    if (meetsSolid)
      for (int patch : inside) contact.emplace_back(patch, MayCutFaces(arrangement, bar));
    else
      for (int patch : inside) parts.Join(inside[0], patch);
  }
  enum : unsigned char { Unknown, Yes, No };
  // Answers are gathered after all joins, since the representative of a part may change until
  // then.
  std::vector<unsigned char> mayCut(count);
  for (const auto& [patch, may] : contact) {
    unsigned char& answer = mayCut[parts.Find(patch)];
    // One refusal is final: yes, no, yes gives No. A part without contact stays Unknown and can
    // only cut inside a selected volume.
    answer = may && answer != No ? Yes : No;
  }
  _isPart.resize(count);
  for (int patch = 0; patch < count; ++patch) {
    if (!isInside(patch)) continue;
    const auto& volumes = arrangement.GetRegionSources(arrangement.GetRegionInFront(patch));
    const bool isChosen = std::any_of(volumes.begin(), volumes.end(), [this](const auto& source) {
      return source.operand == Body && _test.IsToDivide(*source.cell);
    });
    _isPart[patch] = isChosen || mayCut[parts.Find(patch)] == Yes;
  }
}

}  // namespace Arrangement
