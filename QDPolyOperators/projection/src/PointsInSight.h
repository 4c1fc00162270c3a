#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

// The points from which something may be seen straight on: between pairs of parallel planes around it, which give way
// with the distance. No point outside sees it; a point inside need not.
class SightRegion {
 public:
  // What is seen lies within the radius of the centre. Points may stand outside the planes by the margin, and by that
  // share of their distance.
  SightRegion(const ZEOMathPoint& centre, double radius, double margin, double share)
      : _centre(centre), _radius(radius), _margin(margin), _share(share) {}
  // Two planes across the unit vector, at this distance from the centre.
  void AddPlanes(const ZEOMathVector& across, double distance) { _planes.push_back({across, distance}); }

  double GetShare() const { return _share; }
  bool Meets(const ZEOMathBox& box) const;

 private:
  struct Planes {
    ZEOMathVector across;
    double distance;
  };
  ZEOMathPoint _centre;
  double _radius, _margin, _share;
  std::vector<Planes> _planes;
};

// Finds those of many points that may see something.
class PointsInSight {
 public:
  explicit PointsInSight(const std::vector<ZEOMathPoint>& points);
  // The numbers of the points, from 0, in ascending order.
  std::vector<int> Find(const std::vector<SightRegion>& regions) const;

 private:
  ZEOBoxTree _tree;
  std::vector<int> _numbers;        // by the places in the tree
  std::vector<ZEOMathBox> _points;  // by their numbers
};
