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

// Finds the point on vertices, edges and faces, exact and polyhedral, that is nearest to a given one. What the first
// runs prepare is used for all further points, so the cells must not change in the meantime.
class ZEO_KERNEL_API ZEOIPQDDistancePointBody : public ZEOIPQDOperator {
 public:
  // Ignores what is farther away. `Run` returns 1 if nothing else is left. By default, there is no limit.
  virtual void SetMaxDistance(double distance) = 0;
  virtual void SetPoint(const ZEOMathPoint& point) = 0;

  virtual double GetDistance() const = 0;
  virtual void GetNearestPoint(ZEOMathPoint& point) const = 0;
  // Returns the lowest cell within the resolution of the nearest point. Of several, it is the one that is listed first.
  virtual ZEOCell* GetNearestCell() const = 0;
  // Creates a point on that cell's geometry, with its parameter, or a plain point on a vertex. Returns null if there is
  // no nearest cell. The caller removes the point with mode 1.
  virtual ZEOPoint* CreateNearestPoint() = 0;
};

// Returns null for an empty list, and for a body without cells. `Run` fails for cells that can't be tessellated.
ZEO_KERNEL_API ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(ZEOBody* body, ZEOTopData* topData);
ZEO_KERNEL_API ZEOIPQDDistancePointBody* ZEOPQDCreateDistancePointBody(const ZEOListPtrZEOCell& cells,
                                                                       ZEOTopData* topData);

// Finds the point of an exact curve that is nearest to a given one.
class ZEO_KERNEL_API ZEOIPQDDistanceMinCrv : public ZEOIPQDOperator {
 public:
  // By default, the whole curve is used.
  virtual void SetLimits(const ZEOCrvLimits& limits) = 0;
  virtual double GetDistance() const = 0;
  virtual void GetParam(ZEOCrvParam& param) const = 0;
  // Creates a point on the curve. Returns null if none was found. The caller removes the point with mode 1.
  virtual ZEOPoint* CreatePoint() = 0;
};

// Finds the point of an exact surface, within limits, that is nearest to a given one.
class ZEO_KERNEL_API ZEOIPQDDistanceMinSur : public ZEOIPQDOperator {
 public:
  virtual double GetDistance() const = 0;
  virtual void GetParam(ZEOSurParam& param) const = 0;
  virtual ZEOPoint* CreatePoint() = 0;
};

// `mode` and `skill` have no effect.
ZEO_KERNEL_API ZEOIPQDDistanceMinCrv* ZEOPQDCreateDistanceMin(ZEOGeoFactory* factory,
                                                              ZEOSoftwareConfiguration* configuration,
                                                              const ZEOMathPoint& point, ZEOCurve* curve, int skill);
ZEO_KERNEL_API ZEOIPQDDistanceMinSur* ZEOPQDCreateDistanceMinLim(ZEOGeoFactory* factory,
                                                                 ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOMathPoint& point, ZEOSurface* surface,
                                                                 const ZEOSurLimits& limits, int mode, int skill);
