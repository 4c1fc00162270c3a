#pragma once

#include <vector>

#include "PointsInSight.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOBVHTree;
class ZEOCell;
class ZEOFace;
class ZEOQDPolyBodyEdgeNeighborhood;
class ZEOTolerance;
class ZEOTopMathEvalToolKit;

// The directions in which a place is seen: along the normals of its faces, and across the wires that end there.
struct Sights {
  std::vector<ZEOMathDirection> normals = {}, tangents = {};
  bool Hold(const ZEOMathDirection& direction) const;
};

// From where cells may be seen so: much quicker to tell than what a point really sees. The trees hold the cells.
class SightRegions {
 public:
  SightRegions(const ZEOTolerance& tolerance, ZEOTopMathEvalToolKit& evaluation)
      : _Tolerance(tolerance), _Evaluation(evaluation) {}

  // Of the face with all that bounds it: rough, and told in no time. Large and exact faces may be seen from everywhere.
  SightRegion GetOfFaceWithBorder(const ZEOFace& face) const;
  std::vector<SightRegion> GetOfVertex(const ZEOMathPoint& vertex, const Sights& sights) const;
  // For so many points.
  std::vector<SightRegion> GetOfCell(const ZEOCell& cell, const ZEOBVHTree& tree, int nbPoints) const;
  std::vector<SightRegion> GetOfEdge(const ZEOQDPolyBodyEdgeNeighborhood& neighborhood, const ZEOBVHTree& tree);

 private:
  double GetShare(double unevenness) const;
  SightRegion GetRegion(const ZEOCell& cell, const ZEOBVHTree& tree, const std::vector<ZEOMathPoint>& part) const;

  const ZEOTolerance& _Tolerance;
  ZEOTopMathEvalToolKit& _Evaluation;
};
