/*
 * Measures in both directions and keeps the larger distance. The points of the reverse run are
 * swapped, so that on1 stays on tree 1.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMaximalDistance.h"

bool ZEOPolyBVHMaximalDistance::Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const {
  Result reverse;
  ZEOPolyBVHMaximalDistance1To2::Measure(tree1, tree2, result);
  ZEOPolyBVHMaximalDistance1To2::Measure(tree2, tree1, reverse);
  if (reverse.squareDistance > result.squareDistance) result = {reverse.squareDistance, reverse.on2, reverse.on1};
  return true;
}
