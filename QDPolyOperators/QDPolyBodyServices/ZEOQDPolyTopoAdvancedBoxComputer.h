#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOGeoFactory;
class ZEOSoftwareConfiguration;

// The box that encloses a body, domain or cell most tightly, as ZEOAdvancedBoundingBoxOper gives it, without an
// operator.
class ZEO_OPERATORS_API ZEOQDPolyTopoAdvancedBoxComputer {
 public:
  ZEOQDPolyTopoAdvancedBoxComputer(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyTopoAdvancedBoxComputer();

  // There is no computation along a direction: a run fails then.
  void SetAdvancedModeDirection(const ZEOMathDirection& direction);

  [[nodiscard]] HRESULT Run();
  // Belongs to the caller from then on: the next answer is null.
  ZEOMathAdvancedBox* GetResult() { return _Result.release(); }
  // By how much the box is wider than the topology's meshes.
  double GetResultBoxTolValue() const { return _BoxTolerance; }

  // A solid for each part of a result that was not handed over; answers how many there are.
  int CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOListPtrZEOBody& cuboids) const;

 private:
  HRESULT BasicRun();
  void StreamTopObject(const char* folder, const char* status) const;

  ZEOTopology& _Topology;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  bool _IsAdvancedMode = false;
  double _BoxTolerance;
  std::unique_ptr<ZEOMathAdvancedBox> _Result;
};
