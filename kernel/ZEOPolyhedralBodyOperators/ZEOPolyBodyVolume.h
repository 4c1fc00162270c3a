#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOTolerance;

// Measures the volume that the faces of a body enclose.
class ZEO_KERNEL_API ZEOPolyBodyVolume {
 public:
  explicit ZEOPolyBodyVolume(int withInertia) : _withInertia(withInertia) {}

  // Voids are subtracted, and faces with the same on both sides don't count. The volume is positive even if the
  // triangles face inwards. If the body is flat, its centre is the middle of its bounding box. Returns 1 and zeros if
  // there are no faces.
  HRESULT ComputeBodyVolumeAndInertia(const ZEOPolyBody& body, ZEOMathPoint& centre, double& volume,
                                      const ZEOTolerance&);

  // Returns the sum of the volumes that connected faces enclose, whichever way each such shell is oriented.
  static double ComputeVolumeOfShells(const ZEOPolyBody& body);

  // Returns the inertia matrix about the centre of the last body, for density 1: moments of inertia on the diagonal,
  // negative products of inertia beside it. Null if it wasn't requested, or there was nothing to measure.
  const ZEOMath3x3Matrix* GetInertiaMatrix() const { return _hasInertia ? &_inertia : nullptr; }

 private:
  int _withInertia;
  bool _hasInertia = false;
  ZEOMath3x3Matrix _inertia;
};
