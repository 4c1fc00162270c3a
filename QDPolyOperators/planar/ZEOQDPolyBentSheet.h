#pragma once

#include <optional>
#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOQDPolyPlanarPartitionTopOper;

// A sheet that is bent along parallel lines, such as a strip of metal. Maps each of its points to a position in a
// plane: the sheet is unrolled, and stretched perpendicularly to its folds.
class ZEOQDPolyBentSheet {
 public:
  // Finds the sheet with this closed wire as its border and folds along legs of the wire. If there are several, returns
  // the one that is closest to a rectangle when unrolled, or else the smallest one.
  static std::optional<ZEOQDPolyBentSheet> FindInside(std::span<const ZEOMathPoint> border, double resolution);

  // Points on the same fold are closer to each other than to all others. Delaunay triangles therefore don't cross
  // folds.
  ZEOMathPoint2D GetPlace(const ZEOMathPoint& point, double* distance = nullptr) const;

 private:
  using Places = std::vector<ZEOMathPoint2D>;
  // A point of the border, moved along the folds to the same height as all others.
  struct Corner {
    double length;  // distance over the sheet from the first point of the border
    ZEOMathPoint place;
  };

  ZEOQDPolyBentSheet(const ZEOMathPoint& origin, const ZEOMathDirection& folds) : _AcrossFolds(origin, folds) {}
  Places Unroll(std::span<const ZEOMathPoint> border, double resolution) const;
  bool SetCorners(std::span<const ZEOMathPoint> border, const Places& unrolled, double resolution);
  bool IsFlat(double resolution) const;

  ZEOMathPlane _AcrossFolds;
  std::vector<Corner> _Corners;  // by `length`
  ZEOBoxTree _Boxes;             // of the bars between the corners
  std::vector<int> _Bars;        // by position in the tree
  double _Stretch = 1;
};

// For a step of another operator: the wires lie on this sheet, not in a plane. Isn't recorded.
void ZEOQDPolyCutSheet(ZEOQDPolyPlanarPartitionTopOper& partition, const ZEOQDPolyBentSheet& sheet);
