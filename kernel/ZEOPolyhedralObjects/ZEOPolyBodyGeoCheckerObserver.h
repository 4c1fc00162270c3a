#pragma once

#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOPolyFace;

// Receives the pairs of intersecting triangles that a check of a body finds.
class ZEO_KERNEL_API ZEOPolyBodyGeoCheckerObserver : public ZEOPolyRefCounted {
 public:
  virtual void AddIntersection(ZEOPolyFace* face1, int triangle1, ZEOPolyFace* face2, int triangle2);
  // Returns 1 to continue.
  virtual unsigned char Progress(double percent);
};
