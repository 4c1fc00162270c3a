#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyNormalProjectionTopExt;

// Projects along the normals of the target: wires or points onto an infinite plane, or points onto a body. On a body, a
// point has an image wherever it lies on a normal: in faces, on edges and at vertices.
class ZEO_OPERATORS_API ZEOQDPolyNormalProjectionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyNormalProjectionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyNormalProjectionTopExt)

  // The cells of the result lie on those of the target, and refer to them.
  void SetLyingOnMode(unsigned char on);
  // Projects only onto these faces of the target.
  void SetCoveredFaces(const ZEOListPtrZEOFace& faces);
  // The curves of a result in an infinite plane also store their positions in that plane (ZEOGeoPolyCurveOnPlane).
  void EnablePlanarModeling();
  // Points that are farther from the target than this have no image.
  void SetMaxDistanceValue(double distance);

  // Measures distances, for `GetResultDomainsAndDistances`.
  void SetDistComputation(unsigned char on);
  // After a run with distances, returns the largest distance of each domain of the result from its source.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;
};

// Returns null for wires on anything but an infinite plane, for a target that is neither polyhedral nor made of planes
// and lines, and unless at least one of the bodies is polyhedral, which an infinite plane isn't.
ZEO_OPERATORS_API ZEOQDPolyNormalProjectionTopOper* ZEOCreatePolyNormalProjectionTopOper(ZEOGeoFactory* factory,
                                                                                         ZEOTopData* topData,
                                                                                         ZEOBody* body,
                                                                                         ZEOBody* target);
