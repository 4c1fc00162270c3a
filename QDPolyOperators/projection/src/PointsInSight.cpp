/*
 * Collects the points that lie in at least one of several regions, using a box tree to pass over
 * groups of points outside.
 */
#include "PointsInSight.h"

#include <algorithm>
#include <cmath>

bool SightRegion::Meets(const ZEOMathBox& box) const {
  const ZEOMathVector half = 0.5 * (box.GetHigh() - box.GetLow());
  const ZEOMathVector offset = box.GetLow() + half - _centre;
  // The three norms together are at least the distance from any point of the box to the object, so
  // a box isn't rejected while a point in it would pass.
  const double margin = _margin + _share * (offset.Norm() + half.Norm() + _radius);
  return std::ranges::all_of(_planes, [&](const Planes& planes) {
    double reach = planes.distance + margin;
    // Adds the half width of the box across the planes: 0.6 + 1.6 = 2.2 for across (0.6, 0.8, 0)
    // and half (1, 2, 0).
    for (int axis = 0; axis < 3; ++axis) reach += std::abs(planes.across.GetCoord(axis)) * half.GetCoord(axis);
    return std::abs(offset * planes.across) <= reach;
  });
}

PointsInSight::PointsInSight(const std::vector<ZEOMathPoint>& points) {
  for (const ZEOMathPoint& point : points) _points.emplace_back(point, point);
  _numbers = _tree.Build(_points);
}

std::vector<int> PointsInSight::Find(const std::vector<SightRegion>& regions) const {
  std::vector<int> found;
  std::vector<bool> isFound(_points.size());
  for (const SightRegion& region : regions) {
    if (found.size() == _points.size()) break;
    _tree.ForEach([&](const ZEOMathBox& box) { return region.Meets(box); },
                  [&](int place) {
                    const int number = _numbers[place];
                    // Regions may overlap, so a point counts once.
                    if (isFound[number] || !region.Meets(_points[number])) return;
                    isFound[number] = true;
                    found.push_back(number);
                  });
  }
  std::ranges::sort(found);
  return found;
}
