#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyNormalProjectionTopExt;

// Projects along the normals of the target: wires or points onto an infinite plane, and points onto all places of a
// body that see them along their normal: in faces, on edges and at vertices.
class ZEO_OPERATORS_API ZEOQDPolyNormalProjectionTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyNormalProjectionTopOper, ZEOQDPolyTopOperator, ZEOQDPolyNormalProjectionTopExt)

  // The cells of the result lie on those of the target.
  void SetLyingOnMode(unsigned char on);
  // Only on these faces of the target.
  void SetCoveredFaces(const ZEOListPtrZEOFace& faces);
  // The curves of a result in an infinite plane know their places in it.
  void EnablePlanarModeling();
  // What is farther from the target has no image.
  void SetMaxDistanceValue(double distance);

  // The run measures distances, for the call below.
  void SetDistComputation(unsigned char on);
  // After a run with distances: how far each domain of the result is from its source at most.
  void GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const;
};

// Null for wires on anything but an infinite plane, for a target that is neither polyhedral nor made of planes and
// lines, and unless one of both is polyhedral: an infinite plane isn't.
ZEO_OPERATORS_API ZEOQDPolyNormalProjectionTopOper* ZEOCreatePolyNormalProjectionTopOper(ZEOGeoFactory* factory,
                                                                                         ZEOTopData* topData,
                                                                                         ZEOBody* body,
                                                                                         ZEOBody* target);
