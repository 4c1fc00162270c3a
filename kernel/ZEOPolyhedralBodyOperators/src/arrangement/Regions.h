#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "Mesh.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Arrangement {

// A triangle along a bar at which something else may meet it.
struct BarUse {
  Bar bar;
  int triangle;
  bool isReversed;  // it runs from b to a
};

// Triangles that come from the same cells and hang together over bars where nothing else meets them.
struct Patch {
  int triangle = -1;                  // one of them, -1 when none is left
  double area = -1;                   // of that one, seen from above
  std::array<int, 2> region{-1, -1};  // in front, where the normals point, and behind
  // Of triangles that fell together when bars were shortened: the patches from before. What bounds matter is their sum;
  // so the skin of any set of regions stays closed. They have no regions of their own.
  struct Part {
    int patch, sign;
  };
  std::vector<Part> parts;
};
// What is the same in front of parts that fell together and behind them cancels, one for one.
inline void Cancel(std::vector<int>& front, std::vector<int>& behind) {
  std::erase_if(front, [&behind](int own) {
    const auto same = std::ranges::find(behind, own);
    const bool isAny = same != behind.end();
    if (isAny) behind.erase(same);
    return isAny;
  });
}

// Into what the triangles divide space.
struct Regions {
  // A sheet is all that hangs together around vertices within a cell, away from cuts; or a single triangle. Patches
  // consist of sheets.
  RawVector<int> label;                // by node: the sheet around it, or -1
  RawVector<unsigned char> isSpecial;  // by vertex: lies on a cut, a fold or an edge
  RawVector<int> sheet;                // by triangle outside the band
  std::vector<int> patchOf;            // by sheet
  std::vector<Patch> patch;
  RawVector<BarUse> use;  // sorted by bar
  // Groups in `use`, from and to, of the bars at which patches end; as the patches were made.
  RawVector<std::pair<int, int>> border;
  std::vector<Bar> edgeBar;  // pieces of the operands' edges, sorted
  int nbRegions = 1;         // region 0 is the unbounded one
  // How often an operand covers a region: its winding number.
  struct Cover {
    int operand, times;
    friend bool operator==(const Cover&, const Cover&) = default;
  };
  std::vector<std::vector<Cover>> covers;  // by region, then operand; those that are 0 are left out
  // Where operands are parts: the volumes that hold each region, by operand.
  struct Known {
    int region, operand, volume;
  };
  std::vector<Known> known;
  // Cells of parts that meet no other operand. The regions beside them are not known, and hold nothing.
  std::vector<std::pair<int, int>> unmet;  // with their operands before them
  bool isConsistent = true;                // false: an operand crosses itself, or is a part that is too small
  // By vertex of the band: shortening or flipping may have bent what is around it. Empty when they did nothing.
  std::vector<unsigned char> isBent;

  int GetSheet(const Mesh& mesh, int triangle) const {
    return mesh.IsInBand(triangle) ? mesh.GetElement(triangle).sheet : sheet[triangle];
  }
  int GetPatch(const Mesh& mesh, int triangle) const { return patchOf[GetSheet(mesh, triangle)]; }
  int GetRegion(const Patch::Part& part, int side) const {  // 0 in front, 1 behind
    return patch[part.patch].region[part.sign > 0 ? side : 1 - side];
  }
  int GetWinding(int region, int operand) const {
    const auto cover = std::ranges::lower_bound(covers[region], operand, {}, &Cover::operand);
    return cover != covers[region].end() && cover->operand == operand ? cover->times : 0;
  }
};

// Tells what each region holds, from the unbounded one on: pass(patch, side, held) makes what is held on the other side
// of a patch into what is held on this one. False when two ways to a region disagree, or none leads there.
template <class Held, class Pass>
bool SpreadOverRegions(const Regions& regions, std::vector<Held>& all, const Pass& pass) {
  std::vector<std::vector<int>> patchesOf(regions.nbRegions);
  for (std::size_t i = 0; i < regions.patch.size(); ++i)
    for (const int region : regions.patch[i].region) patchesOf[region].push_back(static_cast<int>(i));
  std::vector<unsigned char> isKnown(regions.nbRegions);
  std::vector<int> open{0};
  isKnown[0] = 1;
  bool doAgree = true;
  Held beyond;
  constexpr int Many = 4096;
  for (int nbDone = 1; !open.empty(); ++nbDone) {
    if (nbDone % Many == 0) ZEOBarOfRun::Ask();
    const int region = open.back();
    open.pop_back();
    for (const int number : patchesOf[region]) {
      const Patch& patch = regions.patch[number];
      const int side = patch.region[0] == region ? 1 : 0, other = patch.region[side];
      beyond = all[region];
      pass(patch, side, beyond);
      if (std::exchange(isKnown[other], 1)) {
        doAgree &= beyond == all[other];
        continue;
      }
      all[other] = beyond;
      open.push_back(other);
    }
  }
  return doAgree && std::ranges::find(isKnown, 0) == isKnown.end();
}

// Divides the triangles into patches at cuts, folds and the operands' edges.
void FindPatches(Mesh& mesh, Regions& regions);
// Finds the patches, the regions on both sides of each, and the winding numbers.
void FindRegions(Mesh& mesh, Regions& regions, double resolution);

// Step 5: bars below the length vanish when one of their ends is new; the newer end goes to the older one. Triangles
// that fall together become one, and the layers between them are gone. A bar stays where elements would else pass
// through each other by anything like the resolution.
bool Shorten(Mesh& mesh, Regions& regions, double length, double resolution);
// Flat triangles inside surfaces go, and those that lie folded on their neighbours in one plane, by other bars between
// the same vertices.
bool FlipFlat(Mesh& mesh, Regions& regions, double resolution);
// Points of the cut on straight stretches between flat pieces vanish too.
bool Straighten(Mesh& mesh, Regions& regions);
void RenameEdgeBars(const Mesh& mesh, Regions& regions);
// Both leave the uses of bars and the triangles of patches to this, which makes them anew.
void Renew(Mesh& mesh, Regions& regions);

// The bars of the operands' edges, sorted. Of an edge that nothing touches the first one stands for all.
std::vector<Bar> FindEdgeBars(const Mesh& mesh);
void SortUses(RawVector<BarUse>& uses);

}  // namespace Arrangement
