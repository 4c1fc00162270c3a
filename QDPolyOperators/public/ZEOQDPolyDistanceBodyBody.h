#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOPoint;
class ZEOQDPolyDistanceBodyBodyGeoExt;

// Measures the smallest or the largest distance between two bodies, or between some of their cells, and finds the
// points where it is reached. A run returns 0 if it has a result.
//
//   const std::unique_ptr<ZEOQDPolyDistanceBodyBody> distance(
//       ZEOCreateQDPolyDistanceBodyBodyOp(factory, configuration, body1, body2));
//   distance->SetDistanceMode(ZEODistanceGeneral);
//   if (distance->Run() == 0 && distance->GetDistance() < gap) …
class ZEO_OPERATORS_API ZEOQDPolyDistanceBodyBody : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyDistanceBodyBody, ZEOQDPolyGeoOperator, ZEOQDPolyDistanceBodyBodyGeoExt)

  // The minimum can be measured in mode general or directional, the maximum in mode general or, from body 1 alone,
  // perpendicular. A run refuses all other combinations with an error, also the default, which is minimum and
  // perpendicular. The maximum is the distance of the point that lies farthest from the other body, not the distance
  // between the farthest two points.
  void SetDistanceType(ZEODistanceBodyBodyType type);
  void SetDistanceMode(ZEODistanceBodyBodyMode mode);
  ZEODistanceBodyBodyType GetDistanceType() const;
  ZEODistanceBodyBodyMode GetDistanceMode() const;
  // The direction of the mode directional; x by default.
  void SetReferenceDirection(const ZEOMathVector& direction);
  void GetReferenceDirection(ZEOMathVector& direction) const;

  // These check whether a result point lies inside a volume of the other body. If so, the distance is 0 or, if signed,
  // negative.
  void ActivateVolumeContainmentCheck(unsigned char activate);
  void ActivateSignedDistance(unsigned char activate);
  // 1 (the default) moves the result points onto the exact geometry of their cells. With 0, they stay on its
  // tessellation.
  void SetAccuracyMode(unsigned char mode);

  // These are recorded, but don't affect the result.
  void SetReferencePoint(const ZEOMathPoint& point);
  void GetReferencePoint(ZEOMathPoint& point) const;
  void ActivateMultipleUse(unsigned char activate);
  // These have no effect.
  void SetDistanceMax(double distance);
  void SetDistanceUpperBound(double distance);

  // These change the operands of the next run. A new body replaces the cells on its side. An operand that isn't changed
  // needs no new preparation.
  void ResetBody1(ZEOBody* body);
  void ResetBody2(ZEOBody* body);
  // An empty list stands for the whole body.
  void SetTargetCells(const ZEOListPtrZEOCell& cells1, const ZEOListPtrZEOCell& cells2);

  // Returns -1 before the first run.
  double GetDistance() const;
  // Leaves a point unchanged if the result point lies outside the model.
  void GetPoints(ZEOMathPoint& point1, ZEOMathPoint& point2) const;
  // Returns the points as objects of the factory, which then belong to the caller; null for a point outside the model.
  void GetPoints(ZEOPoint*& point1, ZEOPoint*& point2);
  // Returns the cells of lowest dimension at the two points.
  void GetSupportCells(ZEOCell*& cell1, ZEOCell*& cell2) const;
};

// Return null if one side has neither a body nor cells.
ZEO_OPERATORS_API ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               const ZEOListPtrZEOCell& cells1,
                                                                               const ZEOListPtrZEOCell& cells2);
ZEO_OPERATORS_API ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOBody* body1, ZEOBody* body2);
ZEO_OPERATORS_API ZEOQDPolyDistanceBodyBody* ZEOCreateQDPolyDistanceBodyBodyOp(ZEOGeoFactory* factory,
                                                                               ZEOSoftwareConfiguration* configuration,
                                                                               ZEOBody* body1, ZEOBody* body2,
                                                                               const ZEOListPtrZEOCell& cells1,
                                                                               const ZEOListPtrZEOCell& cells2);
