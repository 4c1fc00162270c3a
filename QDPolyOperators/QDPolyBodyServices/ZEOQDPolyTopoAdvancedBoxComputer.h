#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathOBB.h"

class ZEOGeoFactory;
class ZEOSoftwareConfiguration;

// Computes the tightest box around a body, domain or cell, like ZEOAdvancedBoundingBoxOper but without an operator.
class ZEO_OPERATORS_API ZEOQDPolyTopoAdvancedBoxComputer {
 public:
  ZEOQDPolyTopoAdvancedBoxComputer(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyTopoAdvancedBoxComputer();

  // Boxes along a given direction aren't supported: after this call, `Run` fails.
  void SetAdvancedModeDirection(const ZEOMathDirection& direction);

  [[nodiscard]] HRESULT Run();
  // Returns the box, which then belongs to the caller. Further calls return null.
  ZEOMathAdvancedBox* GetResult() { return _Result.release(); }
  // Returns by how much the box is wider than the topology's meshes.
  double GetResultBoxTolValue() const { return _BoxTolerance; }

  // Creates a solid for each part of the box, unless `GetResult` has returned it. Returns the number of solids.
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
