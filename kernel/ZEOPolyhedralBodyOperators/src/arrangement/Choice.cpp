/*
 * Turns a rule's answers about matter into numbered volumes, and these into an entry in _kept for
 * each patch. Volume 0 means no matter. Later steps correct the entries: thin volumes pass to
 * neighbours, dust is dropped, and faces that may look either way are aligned. A sheet that
 * departs from its patch gets its own entry behind those of the patches, found through _keptOf.
 */
#include "Choice.h"

#include <algorithm>

#include "Dust.h"
#include "UnionFind.h"

namespace Arrangement {

// The order matters. ChoosePatches cuts _kept back to one entry per patch, so it must not run once
// DropDust has appended entries for sheets. OrientWalls counts the kept triangles around bars, so
// dust has to be gone by then.
Choice::Choice(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
               const ZEOPolyArrangementRule& rule)
    : _arrangement(arrangement), _core(core), _rule(rule) {
  ChooseMatter();
  ChoosePatches();
  MergeThinVolumes();
  DropDust();
  OrientWalls();
}

// Makes volumes of neighbouring regions with equal matter. Regions that only touch stay apart.
void Choice::ChooseMatter() {
  const Regions& regions = _core.regions;
  std::vector<int> matter(regions.nbRegions);
  for (int i = 1; i < regions.nbRegions; ++i) matter[i] = _rule.GetMatter(_arrangement, i);
  UnionFind sets(regions.nbRegions);
  const auto join = [&](int front, int behind) {
    // Two regions without matter count as alike, so that they use each other up below, but they
    // get no volume.
    const bool isAlike = matter[front] == matter[behind];
    if (isAlike && matter[front] != 0) sets.Join(front, behind);
    return isAlike;
  };
  for (const Patch& patch : regions.patch) {
    if (patch.parts.empty()) {
      join(patch.region[0], patch.region[1]);
      continue;
    }
    // Where layers have vanished, the regions that they separated meet each other.
    std::vector<int> behind;
    for (const Patch::Part& part : patch.parts) behind.push_back(regions.GetRegion(part, 1));
    for (const Patch::Part& part : patch.parts) {
      // Each region behind is matched once at most. With parts 1|2 and 2|3, where 1 and 3 have
      // matter 7 and 2 has none, 1 finds 3 and joins it across the vanished gap, then 2 finds
      // itself.
      const int front = regions.GetRegion(part, 0);
      const auto same = std::find_if(behind.begin(), behind.end(), [&](int region) { return join(front, region); });
      if (same != behind.end()) behind.erase(same);
    }
  }
  _volumeOf.assign(regions.nbRegions, 0);
  // Relies on Find returning the lowest region of a set: its volume must be numbered before the
  // others read it.
  for (int i = 1; i < regions.nbRegions; ++i)
    if (matter[i] != 0) _volumeOf[i] = sets.Find(i) == i ? ++_nbVolumes : _volumeOf[sets.Find(i)];
}

// Leaves _kept alone, so patches stay chosen and oriented, and their entries still hold the old
// volume numbers.
void Choice::DropVolumes() {
  std::ranges::fill(_volumeOf, 0);
  _nbVolumes = 0;
}

void Choice::ChoosePatches() {
  _kept.assign(_core.regions.patch.size(), {});
  for (std::size_t i = 0; i < _kept.size(); ++i)
    if (_core.regions.patch[i].triangle >= 0) ChoosePatch(static_cast<int>(i));
}

void Choice::MergeThinVolumes() {
  std::vector<std::array<int, 2>> volumeAt;
  for (const Kept& kept : _kept) {
    const auto [front, behind] = kept.volume;
    // Undoes the swap of reversed patches, to give the volumes as the patch itself faces.
    volumeAt.push_back(kept.sense < 0 ? std::array{behind, front} : kept.volume);
  }
  const auto getVolumes = [&](int sheet) { return volumeAt[_core.regions.patchOf[sheet]]; };
  const std::vector<int> mergedInto = FindVolumesToMergeInto(_core, getVolumes, _nbVolumes + 1);
  if (mergedInto.empty()) return;
  _isThin.resize(_volumeOf.size());
  for (std::size_t region = 0; region < _volumeOf.size(); ++region) {
    int& volume = _volumeOf[region];
    _isThin[region] = mergedInto[volume] != volume;
    volume = mergedInto[volume];
  }
  ChoosePatches();
  // A patch between volumes 1 and 2 has 1 on both sides once 2 is merged into 1. It is dropped
  // here even if the rule would keep it.
  for (std::size_t i = 0; i < _kept.size(); ++i) {
    const bool isWithin = _kept[i].volume[0] == _kept[i].volume[1];
    if (isWithin && volumeAt[i][0] != volumeAt[i][1]) _kept[i] = {};
  }
}

// Keeps a patch if the matter on its two sides differs, so that it faces out of the matter. Otherwise the rule decides.
// In a patch that was merged from several, sides with the same matter cancel.
void Choice::ChoosePatch(int number) {
  const Patch& patch = _core.regions.patch[number];
  Kept& kept = _kept[number];
  bool isLayer = false;  // a layer has vanished that had the same volume on both sides
  if (patch.parts.empty()) {
    kept.volume = {_volumeOf[patch.region[0]], _volumeOf[patch.region[1]]};
  } else {
    std::vector<int> front, behind;
    for (const Patch::Part& part : patch.parts) {
      front.push_back(_volumeOf[_core.regions.GetRegion(part, 0)]);
      behind.push_back(_volumeOf[_core.regions.GetRegion(part, 1)]);
    }
    kept.volume = {front[0], front[0]};
    // Must be read before Cancel, which may empty the list.
    const auto [lowest, highest] = std::ranges::minmax(front);
    Cancel(front, behind);
    if (!front.empty()) kept.volume[0] = front.back();
    if (!behind.empty()) kept.volume[1] = behind[0];
    isLayer = behind.empty() && lowest != highest;
    if (isLayer) kept.volume = {0, 0};
  }
  if (kept.volume[0] != kept.volume[1]) {
    // With volume 3 in front and 0 behind, the patch is reversed and ends up with {0, 3}, so
    // matter lies behind it. Between two volumes it stays as it is for now.
    kept.sense = kept.volume[1] == 0 ? -1 : 1;
  } else {
    const short answer = _rule.KeepPatch(_arrangement, number);
    kept.isTwoSided = answer == 2;
    kept.sense = kept.isTwoSided ? !isLayer : answer;
  }
  if (kept.sense < 0) std::swap(kept.volume[0], kept.volume[1]);
}

void Choice::DropDust() {
  std::vector<int> sense;
  // The product doesn't depend on reversal: it is positive if the higher volume lies behind the
  // unreversed patch, and 0 if the patch is dropped or has one volume on both sides.
  for (const Kept& kept : _kept)
    sense.push_back(kept.sense * ((kept.volume[1] > kept.volume[0]) - (kept.volume[1] < kept.volume[0])));
  for (int sheet : FindDust(_core, sense)) Set(sheet, {});
}

// Appends an entry instead of changing the patch's, which other sheets may share. References from
// Get may dangle afterwards, since _kept can grow.
void Choice::Set(int sheet, const Kept& kept) {
  if (_keptOf.empty()) _keptOf = _core.regions.patchOf;
  _keptOf[sheet] = static_cast<int>(_kept.size());
  _kept.push_back(kept);
}

Choice::Uses Choice::GetUses(const ZEOPolyArrangement::Core::BarRecord& record) const {
  Uses kept;
  for (const BarUse& use : _core.GetUses(record))
    if (Get(use).sense != 0) kept.push_back(use);
  return kept;
}

// Orients two-sided faces and walls between volumes like their neighbours, since they may face either way.
void Choice::OrientWalls() {
  const auto isFree = [](const Kept& kept) {
    return kept.sense != 0 && (kept.isTwoSided || (kept.volume[0] != 0 && kept.volume[1] != 0));
  };
  if (std::none_of(_kept.begin(), _kept.end(), isFree)) return;
  struct Link {
    int to;
    bool isTurned;  // it faces against this one at first
  };
  std::vector<std::vector<Link>> links(_kept.size());
  for (const auto& record : _core.bar) {
    const Uses uses = GetUses(record);
    if (uses.size() != 2 || !isFree(Get(uses[0])) || !isFree(Get(uses[1]))) continue;
    const int one = _core.GetPatch(uses[0]), two = _core.GetPatch(uses[1]);
    // Neighbours that face alike run along their common bar in opposite directions. This reads the
    // senses, so all links must be complete before any patch is turned below.
    const bool isTurned = RunsReversed(uses[0]) == RunsReversed(uses[1]);
    links[one].push_back({two, isTurned});
    links[two].push_back({one, isTurned});
  }
  std::vector<unsigned char> isDone(_kept.size()), isTurned(_kept.size());
  std::vector<int> open;
  for (std::size_t first = 0; first < _kept.size(); ++first) {
    if (isDone[first]) continue;
    isDone[first] = 1;
    open.assign(1, static_cast<int>(first));
    while (!open.empty()) {
      const int patch = open.back();
      open.pop_back();
      for (const Link& link : links[patch]) {
        if (isDone[link.to]) continue;
        isDone[link.to] = 1;
        open.push_back(link.to);
        // If both the link and this patch are turned, the two cancel and the neighbour stays. The
        // first patch of a connected group keeps its direction, and a patch already reached isn't
        // turned again, even if another link disagrees.
        if (link.isTurned == static_cast<bool>(isTurned[patch])) continue;
        isTurned[link.to] = 1;
        Kept& kept = _kept[link.to];
        kept.sense = static_cast<short>(-kept.sense);
        std::swap(kept.volume[0], kept.volume[1]);
      }
    }
  }
}

}  // namespace Arrangement
