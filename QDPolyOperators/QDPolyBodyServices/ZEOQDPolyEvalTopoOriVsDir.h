#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOMathPlane;
class ZEOQDPolyWorkingObjects;
class ZEOSoftwareConfiguration;

// Tells in which sense a face, an open shell, a closed wire or loop, or a body of these turns about a direction, if it
// is roughly planar.
class ZEO_OPERATORS_API ZEOQDPolyEvalTopoOriVsDir {
 public:
  ZEOQDPolyEvalTopoOriVsDir(ZEOTopology& topology, const ZEOMathDirection& direction,
                            ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyEvalTopoOriVsDir();

  // Areas below the square of this length count as none; the large resolution unless set.
  void SetLengthToleranceValue(double tolerance) { _AreaTolerance = tolerance * tolerance; }

  // 1 counter-clockwise seen from the tip of the direction, -1 clockwise, 2 undetermined. What turns both ways is
  // judged by the larger area; the ratio tells how many times that one contains the difference, 0 when all turns alike.
  // E_FAIL for what has no border.
  HRESULT Compute(short& orientation, int* ratio) const;

 private:
  // An edge of the border, and how often it runs along it, less how often against.
  struct BorderEdge {
    ZEOEdge* edge;
    int multiplicity;
  };
  class Border;

  HRESULT ComputeWorkingPlane(ZEOMathPlane& plane) const;
  HRESULT IdentifyEdgesWithMultiplicity(std::vector<BorderEdge>& border) const;
  HRESULT UpdateListOfEdgesWithMultiplicity(std::vector<BorderEdge>& border, ZEOQDPolyWorkingObjects& working) const;
  HRESULT ComputePlanarFacesFromEdgesWithMultiplicity(const std::vector<BorderEdge>& border, const ZEOMathPlane& plane,
                                                      double& positive, double& negative) const;

  ZEOTopology& _Topology;
  ZEOMathDirection _Direction;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  double _AreaTolerance;
};
