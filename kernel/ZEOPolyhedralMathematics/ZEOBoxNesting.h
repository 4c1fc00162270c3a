#pragma once

#include <functional>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Finds the innermost of many closed surfaces around an object, with few queries to the surfaces themselves, even if
// thousands are nested. Among the surfaces around an object, the innermost one has the lowest lid (the upper side of
// its box). So the search goes upwards through a tree of these lids.
class ZEO_KERNEL_API ZEOBoxNesting {
 public:
  static constexpr int None = -1;

  // Surfaces are numbered from 0, like their boxes. A box counts as inside another one if it protrudes by no more than
  // the tolerance.
  ZEOBoxNesting(std::vector<ZEOMathBox> boxes, double tolerance);

  // `isAround` returns whether a surface encloses the object in the box. `isInside` returns whether the first of two
  // such surfaces lies in the second one; it is only called if their boxes don't decide that.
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
  std::vector<ZEOMathBox> _boxBelow;  // by node: box around all surfaces whose lids are below it
};
