#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyDirectionalProjectionTopExt;

// Projects wires or points onto a body along a direction, to both sides: the result is what lies on the target over or
// under them.
class ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDirectionalProjectionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDirectionalProjectionTopExt)

  // The cells of the result lie on those of the target.
  void SetLyingOnMode(unsigned char on);
  // Keeps of each domain the nearest image, and of all these the nearest one. Two that are equally near make an error.
  // Pieces of one image that lie side by side, equally near, all stay; where they lie over each other, none does.
  void SetNearestMode(unsigned char on);
  // Wires run like their sources.
  void SetOriginalOriMode(unsigned char on);
  // Makes wires that end inside the target longer, until they cut it through.
  void SetExtrapolationMode(unsigned char on);
  // Only on these faces of the target.
  void SetCoveredFaces(const ZEOListPtrZEOFace& faces);
  // The curves of a result in an infinite plane know their places in it.
  void EnablePlanarModeling();
  // Domains of the result that are farther from their source anywhere are left out.
  void SetMaxDistanceValue(double distance);

  // The run measures distances, for the call below.
  void SetDistComputation(unsigned char on);
  // After a run with distances: how far each domain of the result is from its source at most.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;

  // Wires or points, and a target of a higher dimension. Wires are polyhedral or straight; they need a polyhedral
  // target, polyhedral ones also take an infinite plane.
  static unsigned char CheckIfOperandsAreBothCompliant(ZEOBody& body, ZEOBody& target,
                                                       ZEOSoftwareConfiguration* configuration);
};

// Null for bodies that are missing or not compliant.
ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper* ZEOCreatePolyDirectionalProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOBody* target, const ZEOMathDirection& direction);
// Along the normal of a plane in which the body lies; the run fails when it doesn't.
ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper* ZEOCreatePolyDirectionalProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOBody* target, const ZEOMathPlane& plane);
