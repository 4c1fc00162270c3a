#pragma once

#include <optional>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOQDPolyPlanarPartitionTopOper;

// A sheet that is bent along parallel lines, as a strip of metal, with a place in a plane for each of its points: the
// sheet unrolled, and stretched across its folds.
class ZEOQDPolyBentSheet {
 public:
  // The one that the closed wire bounds, with folds along legs of the wire. Where several have this border, the one
  // that is nearest to a rectangle when it is unrolled, then the smallest one.
  static std::optional<ZEOQDPolyBentSheet> FindInside(std::span<const ZEOMathPoint> border, double resolution);

  // Points on one fold are nearer to each other than to all others, so that Delaunay triangles cross no fold.
  ZEOMathPoint2D GetPlace(const ZEOMathPoint& point, double* distance = nullptr) const;

 private:
  using Places = std::vector<ZEOMathPoint2D>;
  // A point of the border, moved along the folds to one height with all others.
  struct Corner {
    double way;  // over the sheet, from the first point of the border
    ZEOMathPoint place;
  };

  ZEOQDPolyBentSheet(const ZEOMathPoint& origin, const ZEOMathDirection& folds) : _AcrossFolds(origin, folds) {}
  Places Unroll(std::span<const ZEOMathPoint> border, double resolution) const;
  bool SetCorners(std::span<const ZEOMathPoint> border, const Places& unrolled, double resolution);
  bool IsFlat(double resolution) const;

  ZEOMathPlane _AcrossFolds;
  std::vector<Corner> _Corners;  // by their way
  ZEOBoxTree _Boxes;             // of the bars between them
  std::vector<int> _Bars;        // by their place in the tree
  double _Stretch = 1;
};

// For a step of another operator: the wires lie on this sheet, not in a plane. Records don't keep it.
void ZEOQDPolyCutSheet(ZEOQDPolyPlanarPartitionTopOper& partition, const ZEOQDPolyBentSheet& sheet);
