#pragma once

#include <functional>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Finds the innermost of many closed surfaces around something, with few questions about the surfaces themselves, also
// when thousands lie in each other. Of those around a thing the innermost has the lowest lid, the upper side of its
// box; so the search goes upwards through a tree of the lids.
class ZEO_KERNEL_API ZEOBoxNesting {
 public:
  static constexpr int None = -1;

  // The surfaces count from 0, as their boxes do. A box holds another one that juts out by no more than the tolerance.
  ZEOBoxNesting(std::vector<ZEOMathBox> boxes, double tolerance);

  // `isAround` tells whether a surface encloses the thing in the box. `isInside` tells of two such surfaces whether the
  // first lies in the second; it is asked where their boxes leave that open.
  using IsAround = std::function<bool(int surface)>;
  using IsInside = std::function<bool(int surface, int other)>;
  int FindInnermost(const ZEOMathBox& box, const IsAround& isAround, const IsInside& isInside) const;

 private:
  struct Search;
  const ZEOMathBox& CollectBoxes(int node);
  void SearchBelow(int node, Search& search) const;
  void Try(int surface, Search& search) const;

  const std::vector<ZEOMathBox> _boxes;
  const double _tolerance;
  ZEOBoxTree _lids;
  std::vector<int> _surfaceAt;        // by place in the tree
  std::vector<ZEOMathBox> _boxBelow;  // by node: around the whole boxes whose lids it holds
};
