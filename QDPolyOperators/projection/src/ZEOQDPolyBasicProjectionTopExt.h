#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Options of every projection onto a body.
struct ZEOQDPolyProjectionOptions {
  bool liesOnTarget = false;
  bool computesDistances = false;
  bool hasMaxDistance = false;
  double maxDistance = -1.0;
  ZEOListPtrZEOFace coveredFaces;  // the only faces of the target to project onto; all if empty
};

// Base of the projections of a body onto another one. Holds both bodies, the common options, and the computed
// distances.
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

  // Returns the target, or a working body of its covered faces. If that can't be made, returns null and sets an error.
  ZEOBody* GetTargetBody(ZEOQDPolyWorkingObjects& working);
  // Has to be called before the result is set: the working body has new border cells where covered faces end.
  void ReportExtractedCellsDeletion();

  ZEOBody& _Body;
  ZEOBody& _TargetBody;

  // Parallel lists of the last run; empty unless distances were computed.
  ZEOListPtrZEODomain _ResultDomains;
  ZEORawColldouble _Distances;

 private:
  ZEOListPtrZEOGeometry _ExtractedCells;  // border cells that the journal reports as created
};
