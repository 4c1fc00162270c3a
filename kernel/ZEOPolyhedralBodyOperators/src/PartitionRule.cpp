#include "PartitionRule.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <unordered_map>

#include "SurfaceSenses.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Arrangement {

PartitionRule::PartitionRule(const ZEOPolyArrangement& arrangement, bool keepsExternal, int firstClosing)
    : _joinedTo(arrangement.GetNbRegions()), _matter(_joinedTo.size()) {
  const ZEOPolyBodyOverlayOptions& options = arrangement.GetOptions();
  for (int region = 1; region < arrangement.GetNbRegions(); ++region) {
    if (options.GetAllSpacePartitionAsVolume() || arrangement.IsCovered(region))
      _matter[region] = options.KeepsDividingFaces() ? region : 1;
  }
  std::iota(_joinedTo.begin(), _joinedTo.end(), 0);
  if (options.GetMinSpacePartitionValue() > 0 || options.GetMinSpacePartitionThickness() > 0)
    JoinSmallRegions(arrangement, firstClosing);
  if (keepsExternal) OrientFreeFaces(arrangement);
}

// A face on the skin of a volume is also free if that volume is so thin that it is removed. Such a face has no
// neighbours to agree with.
void PartitionRule::OrientFreeFaces(const ZEOPolyArrangement& arrangement) {
  _senseOfFree.resize(arrangement.GetNbPatches());
  std::vector<short> outside(_senseOfFree.size());
  for (int patch = 0; patch < std::ssize(outside); ++patch) {
    if (_matter[arrangement.GetRegionBehind(patch)] != 0) continue;
    _senseOfFree[patch] = GetSenseOfFree(arrangement, patch);
    if (_matter[arrangement.GetRegionInFront(patch)] == 0) outside[patch] = _senseOfFree[patch];
  }
  outside = GetAgreeingSenses(arrangement, std::move(outside));
  for (int patch = 0; patch < std::ssize(outside); ++patch)
    if (outside[patch] != 0) _senseOfFree[patch] = outside[patch];
}

// Returns 0 if the patch only bounded matter. A solid may also hold surfaces.
short PartitionRule::GetSenseOfFree(const ZEOPolyArrangement& arrangement, int patch) {
  const ZEOPolyArrangement::Sources sources = arrangement.GetPatchSources(patch);
  const bool isFree = std::ranges::any_of(sources, [&](const auto& source) {
    if (!arrangement.IsSolid(source.operand)) return true;
    return arrangement.GetOperand(source.operand).GetNbVolumes() > 0 &&
           ZEOPolyFaceVolumeIterator(source.cell->CastToFace()).End();
  });
  return isFree ? static_cast<short>(sources.front().orientation) : 0;
}

int PartitionRule::Find(int region) const {
  while (_joinedTo[region] != region) region = _joinedTo[region];
  return region;
}

// Merges small regions with a neighbour, beginning with the smallest: each with everything merged into it before, to
// the neighbour with the largest common area, matter first. Areas that only close openings count twice. So a splinter
// that they cut off a room along a wall stays in the room, and a slit between bodies is added to one of them. Air is
// merged with other air through a surface only as a last resort, because that would connect the rooms on both sides.
void PartitionRule::JoinSmallRegions(const ZEOPolyArrangement& arrangement, int firstClosing) {
  const ZEOPolyBodyOverlayOptions& options = arrangement.GetOptions();
  std::vector<std::pair<double, int>> small;
  std::unordered_map<int, std::vector<int>> patches;  // by small region
  for (int region = 1; region < arrangement.GetNbRegions(); ++region) {
    double area = 0;
    for (int patch : arrangement.GetPatches(region)) area += arrangement.GetArea(patch);
    const double volume = arrangement.GetVolume(region);
    if (volume < options.GetMinSpacePartitionValue() || 2 * volume < options.GetMinSpacePartitionThickness() * area) {
      small.emplace_back(volume, region);
      patches.emplace(region, arrangement.GetPatches(region));
    }
  }
  std::sort(small.begin(), small.end());
  const auto isAir = [&](int region) { return arrangement.GetRegionSources(region).empty(); };
  const auto isClosing = [&](const ZEOPolyArrangement::Source& source) { return source.operand >= firstClosing; };
  for (const auto& [volume, region] : small) {
    struct Neighbour {
      bool isBeside = false;
      double area = 0.0;
      auto operator<=>(const Neighbour&) const = default;
    };
    std::map<int, Neighbour> common;
    std::vector<int> border;
    for (int patch : patches[region]) {
      const int front = Find(arrangement.GetRegionInFront(patch)), behind = Find(arrangement.GetRegionBehind(patch));
      if (front == behind) continue;
      border.push_back(patch);
      const int other = front == region ? behind : front;
      const bool isOpen = firstClosing >= 0 && std::ranges::all_of(arrangement.GetPatchSources(patch), isClosing);
      common[other].isBeside |= isOpen || !isAir(region) || !isAir(other);
      common[other].area += (isOpen ? 2 : 1) * arrangement.GetArea(patch);
    }
    if (common.empty()) continue;
    const auto largest = std::max_element(common.begin(), common.end(), [this](const auto& one, const auto& two) {
      return std::pair(_matter[one.first] != 0, one.second) < std::pair(_matter[two.first] != 0, two.second);
    });
    _joinedTo[region] = largest->first;
    if (const auto next = patches.find(largest->first); next != patches.end())
      next->second.insert(next->second.end(), border.begin(), border.end());
  }
  std::vector<int> matter(_matter.size());
  for (std::size_t i = 0; i < matter.size(); ++i) matter[i] = _matter[Find(static_cast<int>(i))];
  _matter = std::move(matter);
}

short PartitionRule::KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const {
  const int front = arrangement.GetRegionInFront(patch), behind = arrangement.GetRegionBehind(patch);
  if (_matter[behind] == 0) return _senseOfFree.empty() ? 0 : _senseOfFree[patch];
  // Between merged regions, nothing is kept. Faces that end inside a region are, if that was requested.
  const bool isInside = front == behind && !arrangement.GetPatchSources(patch).empty();
  return isInside && arrangement.GetOptions().KeepsFullFaces() ? 2 : 0;
}

unsigned char PartitionRule::HasVolumes(const ZEOPolyArrangement& arrangement) const {
  const ZEOPolyBodyOverlayOptions& options = arrangement.GetOptions();
  return options.GetAllSpacePartitionAsVolume() || options.KeepsDividingFaces() ||
         ZEOPolyArrangementRule::HasVolumes(arrangement);
}

}  // namespace Arrangement
