#pragma once

#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

class ZEOPolyFace;

// Learns from a check of a body which triangles meet.
class ZEO_KERNEL_API ZEOPolyBodyGeoCheckerObserver : public ZEOPolyRefCounted {
 public:
  virtual void AddIntersection(ZEOPolyFace* face1, int triangle1, ZEOPolyFace* face2, int triangle2);
  // 1 to go on.
  virtual unsigned char Progress(double percent);
};
