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

// The directions from which a vertex is seen straight on: along the normals of its faces, and perpendicular to the
// wires that end there.
struct Sights {
  std::vector<ZEOMathDirection> normals = {}, tangents = {};
  bool Contains(const ZEOMathDirection& direction) const;
};

// Computes regions from which cells may be seen straight on. Much faster than finding out what a point really sees. The
// trees contain the elements of the cells.
class SightRegions {
 public:
  SightRegions(const ZEOTolerance& tolerance, ZEOTopMathEvalToolKit& evaluation)
      : _Tolerance(tolerance), _Evaluation(evaluation) {}

  // Returns a rough region for the face with everything that bounds it, very quickly. For large and exact faces it
  // contains all points.
  SightRegion GetOfFaceWithBorder(const ZEOFace& face) const;
  std::vector<SightRegion> GetOfVertex(const ZEOMathPoint& vertex, const Sights& sights) const;
  // `nbPoints` is the number of points to check, which decides how finely the cell is divided.
  std::vector<SightRegion> GetOfCell(const ZEOCell& cell, const ZEOBVHTree& tree, int nbPoints) const;
  std::vector<SightRegion> GetOfEdge(const ZEOQDPolyBodyEdgeNeighborhood& neighborhood, const ZEOBVHTree& tree);

 private:
  double GetShare(double unevenness) const;
  SightRegion GetRegion(const ZEOCell& cell, const ZEOBVHTree& tree, const std::vector<ZEOMathPoint>& part) const;

  const ZEOTolerance& _Tolerance;
  ZEOTopMathEvalToolKit& _Evaluation;
};
