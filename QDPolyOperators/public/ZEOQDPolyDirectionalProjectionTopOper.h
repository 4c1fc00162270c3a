#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyDirectionalProjectionTopExt;

// Projects wires or points onto a body along a direction, on both sides of them. The result lies on the target.
class ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyDirectionalProjectionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyDirectionalProjectionTopExt)

  // The cells of the result lie on those of the target, and refer to them.
  void SetLyingOnMode(unsigned char on);
  // Keeps only the nearest image of each domain, and of all these only the nearest one. The run fails if two are
  // equally near. If an image consists of several equally near pieces, they are all kept if they lie side by side, and
  // none is if they overlap.
  void SetNearestMode(unsigned char on);
  // Wires of the result have the orientation of their sources.
  void SetOriginalOriMode(unsigned char on);
  // Extends wires that end inside the target until they cut through it.
  void SetExtrapolationMode(unsigned char on);
  // Projects only onto these faces of the target.
  void SetCoveredFaces(const ZEOListPtrZEOFace& faces);
  // The curves of a result in an infinite plane also store their positions in that plane (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();
  // Leaves out domains of the result if any part of them is farther than this from its source.
  void SetMaxDistanceValue(double distance);

  // Measures distances, for `GetResultDomainsAndDistances`.
  void SetDistComputation(unsigned char on);
  // After a run with distances, returns the largest distance of each domain of the result from its source.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;

  // Returns whether the operator accepts the bodies: wires or points, and a target of a higher dimension. Wires have to
  // be polyhedral or straight, and need a polyhedral target; polyhedral wires can also be projected onto an infinite
  // plane.
  static unsigned char CheckIfOperandsAreBothCompliant(ZEOBody& body, ZEOBody& target,
                                                       ZEOSoftwareConfiguration* configuration);
};

// Returns null if a body is missing, or if the bodies aren't compliant.
ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper* ZEOCreatePolyDirectionalProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOBody* target, const ZEOMathDirection& direction);
// Projects along the normal of a plane in which the body lies. The run fails if it doesn't lie there.
ZEO_OPERATORS_API ZEOQDPolyDirectionalProjectionTopOper* ZEOCreatePolyDirectionalProjectionTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOBody* target, const ZEOMathPlane& plane);
