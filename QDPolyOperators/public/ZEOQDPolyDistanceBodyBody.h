#pragma once

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOPoint;
class ZEOQDPolyDistanceBodyBodyGeoExt;

// Measures how near two bodies, or some of their cells, come to each other, or how far they go away, and tells where.
// A run answers 0 with a result.
//
//   const std::unique_ptr<ZEOQDPolyDistanceBodyBody> distance(
//       ZEOCreateQDPolyDistanceBodyBodyOp(factory, configuration, body1, body2));
//   distance->SetDistanceMode(ZEODistanceGeneral);
//   if (distance->Run() == 0 && distance->GetDistance() < gap) …
class ZEO_OPERATORS_API ZEOQDPolyDistanceBodyBody : public ZEOQDPolyGeoOperator {
  ZEO_POLY_GEO_OPERATOR(ZEOQDPolyDistanceBodyBody, ZEOQDPolyGeoOperator, ZEOQDPolyDistanceBodyBodyGeoExt)

  // The minimum is measured in mode general or directional, the maximum in mode general or, from body 1 alone,
  // perpendicular. At first: minimum and perpendicular, which a run refuses with an error, like all others. The maximum
  // is the distance of the point that lies farthest from the other body, not that of the farthest two points.
  void SetDistanceType(ZEODistanceBodyBodyType type);
  void SetDistanceMode(ZEODistanceBodyBodyMode mode);
  ZEODistanceBodyBodyType GetDistanceType() const;
  ZEODistanceBodyBodyMode GetDistanceMode() const;
  // Of the mode directional; x at first.
  void SetReferenceDirection(const ZEOMathVector& direction);
  void GetReferenceDirection(ZEOMathVector& direction) const;

  // Asks whether a result point lies inside a volume of the other body. Then the distance is 0 or, when signed,
  // negative.
  void ActivateVolumeContainmentCheck(unsigned char activate);
  void ActivateSignedDistance(unsigned char activate);
  // 1, as at first: the result points are moved onto the geometry of their cells. 0: they stay on its tessellation.
  void SetAccuracyMode(unsigned char mode);

  // Kept for the record; they change no result.
  void SetReferencePoint(const ZEOMathPoint& point);
  void GetReferencePoint(ZEOMathPoint& point) const;
  void ActivateMultipleUse(unsigned char activate);
  // Change nothing.
  void SetDistanceMax(double distance);
  void SetDistanceUpperBound(double distance);

  // For the next run. A new body takes the place of the cells on its side; what stays needs no new preparation.
  void ResetBody1(ZEOBody* body);
  void ResetBody2(ZEOBody* body);
  // An empty list stands for the whole body.
  void SetTargetCells(const ZEOListPtrZEOCell& cells1, const ZEOListPtrZEOCell& cells2);

  // -1 before the first run.
  double GetDistance() const;
  // A point outside the model stays as it was.
  void GetPoints(ZEOMathPoint& point1, ZEOMathPoint& point2) const;
  // The points in the factory, which belong to the caller from now on; null outside the model.
  void GetPoints(ZEOPoint*& point1, ZEOPoint*& point2);
  // The lowest cells at the two points.
  void GetSupportCells(ZEOCell*& cell1, ZEOCell*& cell2) const;
};

// Null when a side has neither body nor cells.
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
