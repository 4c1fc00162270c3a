#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOMathPlane;
class ZEOQDPolyWorkingObjects;
class ZEOSoftwareConfiguration;

// Finds in which sense the border of a face, an open shell, a closed wire or loop, or a body of these turns about a
// direction. The object should be roughly planar.
class ZEO_OPERATORS_API ZEOQDPolyEvalTopoOriVsDir {
 public:
  ZEOQDPolyEvalTopoOriVsDir(ZEOTopology& topology, const ZEOMathDirection& direction,
                            ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyEvalTopoOriVsDir();

  // Areas below the square of this length count as 0. By default, the large resolution is used.
  void SetLengthToleranceValue(double tolerance) { _AreaTolerance = tolerance * tolerance; }

  // `orientation` receives 1 if the border turns counter-clockwise, seen from the tip of the direction, -1 for
  // clockwise, and 2 if that can't be determined. If parts turn both ways, the larger area decides, and `ratio`
  // receives that area divided by the difference of both; otherwise 0. Returns E_FAIL if there is no border.
  HRESULT Compute(short& orientation, int* ratio) const;

 private:
  // An edge of the border. `multiplicity` is the number of times that the border runs along it, minus those against it.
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
