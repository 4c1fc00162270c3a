#pragma once

#include <algorithm>

#include "WQ2CLAMP/ZEOColl.h"

// Sorts points by an exact comparison, which returns a number below 0, 0, or above 0. Equal points keep their order,
// and so do points near the first one of them. A null is equal to all points. `ranks` receives the previous position of
// each point.
template <class Compare, class IsNear>
void ZEOQDPolySortPoints(const ZEORawCollPV& points, ZEORawCollPV& sorted, ZEORawCollint* ranks, Compare compare,
                         IsNear isNear) {
  ZEORawCollint order;
  for (int rank = 1; rank <= points.Size(); ++rank) order.Append(rank);
  order.Sort([&](int first, int second) {
    return points[first] && points[second] ? compare(points[first], points[second]) : 0;
  });
  // Nearness isn't transitive, so it can't be part of the comparison.
  for (int *first = order.begin(), *last = first; first != order.end(); first = last) {
    const auto isApart = [&](int rank) {
      return !points[*first] || !points[rank] || !isNear(points[*first], points[rank]);
    };
    last = std::find_if(first + 1, order.end(), isApart);
    std::sort(first, last);
  }
  ZEORawCollPV inOrder;
  for (const int rank : order) inOrder.Append(points[rank]);
  sorted = inOrder;
  if (ranks) *ranks = order;
}
