#pragma once

#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"

class ZEOCrvLimits;
class ZEOCrvParam;
class ZEOCurve;
class ZEOMathPoint;
class ZEOPoint;
class ZEOSurParam;
class ZEOSurface;
struct ZEOSurLimits;

// The nearest place of a point on vertices, edges and faces, exact and polyhedral. The first run builds a search tree,
// which serves all further points; the cells must not change meanwhile.
class ZEO_KERNEL_API ZEOIPQDDistancePointBody : public ZEOIPQDOperator {
 public:
  // Nothing farther away counts; `Run` answers 1 when there is nothing else. No limit at first.
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetPoint(const ZEOMathPoint& point) = 0;

  virtual double GetDistance() const = 0;
  virtual void GetNearestPoint(ZEOMathPoint& point) const = 0;
  // The lowest cell within the resolution of the nearest point; among equals the one listed first.
  virtual ZEOCell* GetNearestCell() const = 0;
  // A new point on that cell's geometry, with its parameter; on a vertex a plain one. Null without an answer. The
  // caller removes it with mode 1.
  virtual ZEOPoint* CreateNearestPoint() = 0;
};

// Null for an empty list and for a body without cells. `Run` fails for cells that cannot be tessellated.
ZEO_KERNEL_API ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(ZEOBody* body, ZEOTopData* topData);
ZEO_KERNEL_API ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(const ZEOListPtrZEOCell& cells,
                                                                       ZEOTopData* topData);

// The nearest place of one point on one exact curve.
class ZEO_KERNEL_API ZEOIPQDDistanceMinCrv : public ZEOIPQDOperator {
 public:
  // The whole curve at first.
  virtual void SetLimits(const ZEOCrvLimits& limits) = 0;
  virtual double GetDistance() const = 0;
  virtual void GetParam(ZEOCrvParam& param) const = 0;
  // A new point on the curve; null without an answer. The caller removes it with mode 1.
  virtual ZEOPoint* CreatePoint() = 0;
};

// The nearest place of one point on one exact surface within limits.
class ZEO_KERNEL_API ZEOIPQDDistanceMinSur : public ZEOIPQDOperator {
 public:
  virtual double GetDistance() const = 0;
  virtual void GetParam(ZEOSurParam& param) const = 0;
  virtual ZEOPoint* CreatePoint() = 0;
};

// The last numbers change nothing.
ZEO_KERNEL_API ZEOIPQDDistanceMinCrv* ZEOPQDCreateDistanceMin(ZEOGeoFactory* factory,
                                                              ZEOSoftwareConfiguration* configuration,
                                                              const ZEOMathPoint& point, ZEOCurve* curve, int skill);
ZEO_KERNEL_API ZEOIPQDDistanceMinSur* ZEOPQDCreateDistanceMinLim(ZEOGeoFactory* factory,
                                                                 ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOMathPoint& point, ZEOSurface* surface,
                                                                 const ZEOSurLimits& limits, int mode, int skill);
