/*
 * Classifies the points of a closed surface, derives a flag for each triangle from them, and cuts
 * the surface down to the flagged triangles. The flags are corrected in place, first by group size
 * and then around pinches. Both steps use one table of bars built from the corners, so the corners
 * stay unchanged until the flags are final.
 */
#include "SkinSide.h"

#include <algorithm>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

namespace {

std::vector<char> FindPointsWithin(const VoxelSurface& surface, const DistanceField& field, const SkinBorder& border,
                                   bool front) {
  std::vector<char> isWithin(surface.points.size());
  Parallel::ForEach(surface.points.size(), DistanceField::BlockSize, [&](int k) {
    const ZEOMathPoint& point = surface.points[k];
    int triangle = surface.nearest[k];
    const double distance = field.GetDistance(point, triangle);
    // The border decides only where it is as near as the skin itself; elsewhere, the side of the
    // nearest triangle does.
    isWithin[k] =
        border.IsNearest(point, distance) ? border.IsWithin(point) : field.IsBeforeSkin(triangle, point) == front;
  });
  return isWithin;
}

// Inverts the choice for small connected groups of triangles that are all kept (with `kept`), or all removed.
void InvertSmallGroups(const VoxelSurface& surface, const ZEOPolyMeshBars& bars, bool kept, double smallest,
                       std::vector<char>& isKept) {
  const int count = bars.GetNbTriangles();
  ZEODisjointSets groups(count);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int one = ZEOPolyMeshBars::TriangleOf(half), other = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
    if (isKept[one] == isKept[other]) groups.Join(one, other);
  }
  std::vector<ZEOMathBox> boxes(count);
  for (int t = 0; t < count; ++t) {
    // Only the box of a group's representative grows; the others stay empty and aren't read.
    for (const int point : surface.corners[t]) boxes[groups.Find(t)].Add(surface.points[point]);
  }
  for (int t = 0; t < count; ++t) {
    const ZEOMathBox& box = boxes[groups.Find(t)];
    const bool isSmall = std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)}) < smallest;
    if (isSmall && static_cast<bool>(isKept[t]) == kept) isKept[t] = !kept;
  }
}

// Where kept triangles only touch each other at a point, keeps all triangles around this point.
void FillPinches(const VoxelSurface& surface, const ZEOPolyMeshBars& bars, std::vector<char>& isKept) {
  // Filling around one point can create a pinch at another, so this repeats until nothing changes.
  // It ends because triangles are only added.
  for (bool isAnyFilled = true; isAnyFilled;) {
    isAnyFilled = false;
    // The border of the kept triangles leaves each of its points once, except at such points.
    std::vector<char> nbLeaving(surface.points.size(), 0);
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      const int one = ZEOPolyMeshBars::TriangleOf(half), other = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
      // If only the first and fourth of six triangles around a point are kept, two such bars leave
      // it; with the first and second, just one does.
      if (isKept[one] && !isKept[other]) ++nbLeaving[bars.GetStart(half)];
    }
    for (int t = 0; t < bars.GetNbTriangles(); ++t) {
      const auto isPinch = [&](int point) { return nbLeaving[point] > 1; };
      if (isKept[t] || std::ranges::none_of(surface.corners[t], isPinch)) continue;
      isKept[t] = isAnyFilled = true;
    }
  }
}

}  // namespace

void KeepSkinSide(VoxelSurface& surface, const DistanceField& field, const SkinBorder& border, bool front,
                  double voxelSize) {
  constexpr double SmallestGroup = 8;  // in voxels
  const std::vector<char> isWithin = FindPointsWithin(surface, field, border, front);
  std::vector<char> isKept;
  for (const auto& [a, b, c] : surface.corners) isKept.push_back(isWithin[a] || isWithin[b] || isWithin[c]);
  const ZEOPolyMeshBars bars(surface.corners);
  // Holes are filled first, so pieces that this connects are then measured as one group. With
  // voxels of 0.5, groups smaller than 4 along all three axes are inverted.
  for (const bool kept : {false, true}) InvertSmallGroups(surface, bars, kept, SmallestGroup * voxelSize, isKept);
  FillPinches(surface, bars, isKept);

  for (std::size_t t = 0; t < surface.corners.size(); ++t) {
    // Compact drops triangles with a negative first corner, and the points that only they used.
    if (!isKept[t]) surface.corners[t][0] = -1;
  }
  surface.Compact();
}
