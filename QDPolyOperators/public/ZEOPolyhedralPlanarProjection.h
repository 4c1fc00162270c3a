#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOPlane;

// Projects polyhedral bodies, all of lone vertices or all of wires, onto a plane. The result lies in the plane. Its
// wires form a clean graph: they are cut where their images cross, and are one where these overlap; vertices with one
// image are one vertex. The run fails for other bodies, and when a point has no image in the plane.
class ZEO_OPERATORS_API ZEOPolyhedralPlanarProjection : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralPlanarProjection, ZEOQDPolyTopOperator)

 public:
  // Points travel along the normal, or along a direction, or on rays from a view point, which takes precedence.
  virtual void SetProjectionDirection(const ZEOMathDirection& direction) = 0;
  virtual void SetConicalProjection(const ZEOMathPoint& viewPoint) = 0;
  // Without it, points that carry no shape stay in the wires; on at first.
  virtual void SetOptimizerMode(unsigned char on) = 0;
  // What lies nearer is one in the plane.
  virtual void SetMergeToleranceValue(double tolerance) = 0;
  // The journal calls images modifications of their sources, not creations.
  virtual void EnableModificationJournalType() = 0;
  // The curves of the result lie on the screen.
  virtual void EnablePlanarModeling() = 0;
  // The cells of the result are linked to the face of the screen.
  virtual void SetLyingOnMode(unsigned char on) = 0;

  // After a run: the edges from which an edge of the result comes, each with its orientation against it: 1, -1, or 2
  // when that is unknown. With distances, those that are seen come first. Empty lists for other edges.
  void RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources, ZEORawCollint& orientations) const;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null unless all bodies are polyhedral. The plane may also be given as an object, or as an infinite planar body.
ZEO_OPERATORS_API ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     const ZEOListPtrZEOBody& bodies,
                                                                                     ZEOMathPlane& plane);
ZEO_OPERATORS_API ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     const ZEOListPtrZEOBody& bodies,
                                                                                     ZEOBody* screen);
ZEO_OPERATORS_API ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     const ZEOListPtrZEOBody& bodies,
                                                                                     ZEOPlane* plane);
