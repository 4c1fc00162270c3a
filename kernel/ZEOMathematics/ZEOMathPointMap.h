#pragma once

#include <map>

#include "ZEOMathematics/ZEOMathPoint.h"

// Sorts points by x, then by y, then by z.
struct ZEOMathPointOrder {
  constexpr bool operator()(const ZEOMathPoint& a, const ZEOMathPoint& b) const {
    for (const int axis : {0, 1}) {
      if (a.GetCoord(axis) != b.GetCoord(axis)) return a.GetCoord(axis) < b.GetCoord(axis);
    }
    return a.GetZ() < b.GetZ();
  }
};

// A map with points as keys. Only points with equal coordinates are the same key; ZEOPointGrid also finds near ones.
template <class T>
using ZEOMathPointMap = std::map<ZEOMathPoint, T, ZEOMathPointOrder>;
