#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "Mesh.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Arrangement {

// A half-edge: a triangle along a bar at which something else may meet it.
struct BarUse {
  Bar bar;
  int triangle;
  bool isReversed;  // the triangle runs from b to a
};

// Connected triangles that come from the same cells, up to bars where something else meets them.
struct Patch {
  int triangle = -1;                  // one of them, -1 when none is left
  double area = -1;                   // of that triangle, seen from above
  std::array<int, 2> region{-1, -1};  // in front, where the normals point, and behind
  // If triangles were merged when bars were shortened: their former patches. The sum of these parts bounds matter, so
  // the skin of any set of regions stays closed. Such a patch has no regions of its own.
  struct Part {
    int patch, sign;
  };
  std::vector<Part> parts;
};
// Removes what occurs both in front of merged parts and behind them, one for one.
inline void Cancel(std::vector<int>& front, std::vector<int>& behind) {
  std::erase_if(front, [&behind](int number) {
    const auto same = std::ranges::find(behind, number);
    const bool isAny = same != behind.end();
    if (isAny) behind.erase(same);
    return isAny;
  });
}

// The regions into which the triangles divide space, with the patches between them.
struct Regions {
  // A sheet is a set of triangles of one cell that are connected around vertices, away from cuts; or a single triangle.
  // Patches consist of sheets.
  RawVector<int> label;                // by node: the sheet around it, or -1
  RawVector<unsigned char> isSpecial;  // by vertex: lies on a cut, a fold or an edge
  RawVector<int> sheet;                // by triangle outside the band
  std::vector<int> patchOf;            // by sheet
  std::vector<Patch> patch;
  RawVector<BarUse> use;  // sorted by bar
  // Ranges in `use`, from and to, for the bars at which patches end. Not kept up to date after the patches are made.
  RawVector<std::pair<int, int>> border;
  std::vector<Bar> edgeBar;  // pieces of the operands' edges, sorted
  int nbRegions = 1;         // region 0 is the unbounded one
  // The number of times that an operand covers a region: its winding number.
  struct Cover {
    int operand, times;
    friend bool operator==(const Cover&, const Cover&) = default;
  };
  std::vector<std::vector<Cover>> covers;  // by region, then operand; without those that are 0
  // If operands are parts of bodies: the volumes that contain each region, by operand.
  struct VolumeOfPart {
    int region, operand, volume;
  };
  std::vector<VolumeOfPart> volumesOfParts;
  // Cells of parts that meet no other operand. The regions beside them are unknown, and have no volumes.
  std::vector<std::pair<int, int>> unmet;  // operand and cell
  bool isConsistent = true;                // false if an operand intersects itself, or is a part that is too small
  // By vertex of the band: shortening or flipping may have bent the surface around it. Empty if they changed nothing.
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

// Finds what each region holds, from the unbounded one on. `pass(patch, side, held)` changes what is held on the other
// side of a patch into what is held on this side. Returns false if two paths to a region disagree, or if none leads
// there.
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
    if (nbDone % Many == 0) ZEOBarOfRun::CheckForCancel();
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

// Step 5: collapses bars that are shorter than `length` and have a new end. The newer end is merged into the older one.
// Triangles that coincide then are merged, and the layers between them are removed. A bar stays if elements would
// otherwise pass through each other by anything like the resolution. Returns false if there are no such bars.
bool Shorten(Mesh& mesh, Regions& regions, double length, double resolution);
// Removes triangles without height inside surfaces, and triangles that are folded onto their neighbours, by flipping
// bars. Returns whether there were any.
bool FlipFlat(Mesh& mesh, Regions& regions, double resolution);
// Removes points of the cut on straight lines between flat pieces. Returns whether there were any.
bool Straighten(Mesh& mesh, Regions& regions);
void RenameEdgeBars(const Mesh& mesh, Regions& regions);
// Updates the uses of bars and the triangles of patches, which the three steps above leave as they were.
void Renew(Mesh& mesh, Regions& regions);

// Returns the bars of the operands' edges, sorted. If nothing touches an edge, its first bar stands for all.
std::vector<Bar> FindEdgeBars(const Mesh& mesh);
void SortUses(RawVector<BarUse>& uses);

}  // namespace Arrangement
