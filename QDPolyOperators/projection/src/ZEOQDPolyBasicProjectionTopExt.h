#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// What callers can set for every projection onto a body.
struct ZEOQDPolyProjectionOptions {
  bool liesOnTarget = false;
  bool computesDistances = false;
  bool hasMaxDistance = false;
  double maxDistance = -1.0;
  ZEOListPtrZEOFace coveredFaces;  // of the target, on which alone it is projected; empty: on all
};

// Base of the projections of a body onto another one: both bodies, the common options, and the distances that were
// found.
class ZEOQDPolyBasicProjectionTopExt : public ZEOQDPolyOperTopExt {
 public:
  ZEOQDPolyProjectionOptions options;

  void SetMaxDistanceValue(double distance) {
    options.maxDistance = distance;
    options.hasMaxDistance = true;
  }
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const {
    domains = _ResultDomains;
    distances = _Distances;
  }

  void DumpExt(ZEOKVXOutput& out) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) override;
  void Clear() override;
  void ReactToConvertResultBody(const ZEOQDPolyBodiesMapping& mapping) override;

 protected:
  ZEOQDPolyBasicProjectionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& target)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _TargetBody(target) {}

  // The target, or a working body of its covered faces. Null and an error when that cannot be made.
  ZEOBody* GetTargetBody(ZEOQDPolyWorkingObjects& working);
  // To be called before the result is set: where covered faces end, the working body has borders of its own.
  void ReportExtractedCellsDeletion();

  ZEOBody& _Body;
  ZEOBody& _TargetBody;

  // Of the last run, in parallel; empty unless distances were computed.
  ZEOListPtrZEODomain _ResultDomains;
  ZEORawColldouble _Distances;

 private:
  ZEOListPtrZEOGeometry _ExtractedCells;  // borders that the journal calls new
};
