#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOMathPoint;
class ZEOPlane;

// Projects polyhedral bodies, all of lone vertices or all of wires, onto a plane. The images form a clean graph: wires
// are cut where their images cross, and merged where these overlap; vertices with the same image are merged. The run
// fails for other bodies, and if a point has no image in the plane.
class ZEO_OPERATORS_API ZEOPolyhedralPlanarProjection : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOPolyhedralPlanarProjection, ZEOQDPolyTopOperator)

 public:
  // Points are projected along the normal of the plane, unless these set another direction, or a view point from which
  // rays are cast. A view point takes precedence.
  virtual void SetProjectionDirection(const ZEOMathDirection& direction) = 0;
  virtual void SetConicalProjection(const ZEOMathPoint& viewPoint) = 0;
  // Removes points that carry no shape from the wires. On by default.
  virtual void SetOptimizerMode(unsigned char on) = 0;
  // Images that are closer to each other than this are merged.
  virtual void SetMergeToleranceValue(double tolerance) = 0;
  // The journal reports images as modifications of their sources, not as creations.
  virtual void EnableModificationJournalType() = 0;
  // The curves of the result also store their positions in the plane (ZEOGeoPolyCurveOnPlane).
  virtual void EnablePlanarModeling() = 0;
  // The cells of the result lie on the face of the screen, and refer to it.
  virtual void SetLyingOnMode(unsigned char on) = 0;

  // After a run, returns the edges from which an edge of the result comes, each with its orientation relative to it: 1,
  // -1, or 2 if that is unknown. If distances were computed, the visible ones come first. The lists are empty for other
  // edges.
  void RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources, ZEORawCollint& orientations) const;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Return null unless all bodies are polyhedral. The plane can also be given as an object, or as an infinite planar
// body.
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
