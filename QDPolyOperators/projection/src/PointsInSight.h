#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

// The region in which a point has to lie to see something straight on, which means along its normal: the space between
// pairs of parallel planes around it, which widens with the distance. Points outside can't see it; points inside may.
class SightRegion {
 public:
  // The object seen lies within `radius` of `centre`. Points may lie outside the planes by `margin`, plus the fraction
  // `share` of their distance.
  SightRegion(const ZEOMathPoint& centre, double radius, double margin, double share)
      : _centre(centre), _radius(radius), _margin(margin), _share(share) {}
  // Adds two planes perpendicular to the unit vector, at this distance from the centre on either side.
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

// Finds out which of many points may see something.
class PointsInSight {
 public:
  explicit PointsInSight(const std::vector<ZEOMathPoint>& points);
  // Returns the numbers of the points, from 0, in ascending order.
  std::vector<int> Find(const std::vector<SightRegion>& regions) const;

 private:
  ZEOBoxTree _tree;
  std::vector<int> _numbers;        // by position in the tree
  std::vector<ZEOMathBox> _points;  // by number
};
