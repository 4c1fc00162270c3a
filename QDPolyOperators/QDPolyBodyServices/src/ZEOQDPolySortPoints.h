#pragma once

#include "WQ2CLAMP/ZEOColl.h"

// Sorts points by a comparison of two of them that answers below 0, 0 or above 0. Equal ones keep their order; a null
// is equal to all. The ranks tell where each stood before.
template <class Compare>
void ZEOQDPolySortPoints(const ZEORawCollPV& points, ZEORawCollPV& sorted, ZEORawCollint* ranks, Compare compare) {
  ZEORawCollint order;
  for (int rank = 1; rank <= points.Size(); ++rank) order.Append(rank);
  order.Sort([&](int first, int second) {
    return points[first] && points[second] ? compare(points[first], points[second]) : 0;
  });
  ZEORawCollPV inOrder;
  for (const int rank : order) inOrder.Append(points[rank]);
  sorted = inOrder;
  if (ranks) *ranks = order;
}
