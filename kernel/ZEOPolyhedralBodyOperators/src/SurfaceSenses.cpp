/*
 * Turns the kept patches of an arrangement so that neighbours agree, and finds the direction of
 * bars that belong to wires. Bars at which two kept patches meet become links, which tell whether
 * the patches need equal or opposite signs. If the wishes break a link, new signs are spread along
 * the links, starting from the patches of the lowest operands.
 */
#include "SurfaceSenses.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Arrangement {

namespace {

struct Link {
  int from, to;
  bool isTurned;  // whether the patches are wound in opposite ways
};

std::vector<Link> FindLinks(const ZEOPolyArrangement& arrangement, const std::vector<short>& wished) {
  std::vector<Link> links;
  for (int bar = 0; bar < arrangement.GetNbBars(); ++bar) {
    std::vector<ZEOPolyArrangement::PatchAtBar> patches = arrangement.GetPatchesAtBar(bar);
    // Unkept patches go before counting, so a bar where three patches meet still links the two
    // that are kept.
    std::erase_if(patches, [&](const auto& at) { return wished[at.patch] == 0; });
    if (patches.size() != 2 || patches[0].patch == patches[1].patch) continue;
    // Two patches on the same side of the bar are wound in opposite ways, so their senses have to
    // differ.
    links.push_back({patches[0].patch, patches[1].patch, patches[0].isLeft == patches[1].isLeft});
  }
  return links;
}

bool IsOnFace(const ZEOPolyArrangement::Source& source) {
  ZEOPolyEdgeCurveIterator curve(source.cell->CastToEdge());
  while (!curve.End() && !curve.GetFace()) ++curve;
  return !curve.End();
}

}  // namespace

std::vector<short> GetAgreeingSenses(const ZEOPolyArrangement& arrangement, std::vector<short> wished) {
  if (std::ranges::count(wished, 0) == std::ssize(wished)) return wished;
  const std::vector<Link> links = FindLinks(arrangement, wished);
  // Wishes 1 and -1 agree over a turned link, as false != true.
  const auto agree = [&](const Link& link) { return (wished[link.from] == wished[link.to]) != link.isTurned; };
  if (std::ranges::all_of(links, agree)) return wished;

  std::vector<std::vector<Link>> linksOf(wished.size());
  for (const Link& link : links) {
    linksOf[link.from].push_back(link);
    // The link is stored from both ends, so `from` is the patch already reached whichever way it
    // is followed.
    linksOf[link.to].push_back({link.to, link.from, link.isTurned});
  }
  std::vector<std::pair<int, int>> order;  // operand and patch
  for (int patch = 0; patch < std::ssize(wished); ++patch)
    if (wished[patch] != 0) order.emplace_back(arrangement.GetPatchSources(patch).front().operand, patch);
  std::ranges::sort(order);
  std::vector<short> sense(wished.size());
  for (const auto& [operand, first] : order) {
    if (sense[first] != 0) continue;
    sense[first] = wished[first];
    std::vector<int> reached{first};
    // The list grows during the loop, so it is read by index.
    for (std::size_t i = 0; i < reached.size(); ++i)
      for (const Link& link : linksOf[reached[i]]) {
        // The first sense stays, even if a ring of patches closes with a contradiction.
        if (sense[link.to] != 0) continue;
        sense[link.to] = static_cast<short>(link.isTurned ? -sense[link.from] : sense[link.from]);
        reached.push_back(link.to);
      }
  }
  return sense;
}

short GetSenseOfWire(const ZEOPolyArrangement& arrangement, int bar) {
  if (!arrangement.GetPatchesAtBar(bar).empty()) return 0;
  const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
  const auto wire = std::ranges::find_if_not(sources, IsOnFace);
  return wire == sources.end() ? 0 : static_cast<short>(wire->orientation);
}

}  // namespace Arrangement
