#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOMathPoint;
class ZEOIPolyCurve;
class ZEOIPolySurface;
class ZEOPolyCurvePoint;
class ZEOPolyCurveVertex;
class ZEOPolyMeshPoint;
class ZEOPolySurfaceVertex;

// Geometry of a polyhedral vertex: a free point, or a position on a curve or mesh.
class ZEO_KERNEL_API ZEOIPolyPoint : public ZEOPolyRefCounted {
 public:
  virtual HRESULT GetPosition(ZEOMathPoint& position) const = 0;

  // Return whether the point was created on exactly this object.
  virtual unsigned char IsOn(const ZEOIPolyCurve& curve) const;
  virtual unsigned char IsOn(const ZEOIPolySurface& surface) const;

  // Return the point itself, or null if it is of another kind.
  virtual ZEOPolyCurveVertex* CastToCurveVertex();
  virtual ZEOPolyCurvePoint* CastToCurvePoint();
  virtual ZEOPolySurfaceVertex* CastToSurfaceVertex();
  virtual ZEOPolyMeshPoint* CastToMeshPoint();

 protected:
  ~ZEOIPolyPoint() override;
};
