#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOGeoFactory;

// The polyhedral bodies that represent a body, domain or cell for the computation of its box, one for each domain.
// Exact ones are tessellated.
class ZEOQDPolyBoxBodies {
 public:
  ZEOQDPolyBoxBodies(ZEOTopology& topology, ZEOSoftwareConfiguration* configuration);

  const ZEOListPtrZEOBody& Get() const { return _Bodies; }
  // Returns how far the tessellation may deviate from the exact geometry.
  double GetSag() const { return _Sag; }

 private:
  template <class... Arguments>
  void Hold(Arguments&&... arguments);
  void Tessellate(ZEOGeoFactory& factory, ZEOSoftwareConfiguration* configuration);

  ZEOListPtrZEOBody _Bodies;
  double _Sag = 0.0;
  std::vector<std::unique_ptr<ZEOQDPolyTemporaryBody>> _Holders;
  ZEOQDPolyWorkingObjects _Images;
};
