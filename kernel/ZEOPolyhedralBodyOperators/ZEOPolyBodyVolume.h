#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOTolerance;

// Measures what the faces of a body enclose.
class ZEO_KERNEL_API ZEOPolyBodyVolume {
 public:
  explicit ZEOPolyBodyVolume(int withInertia) : _withInertia(withInertia) {}

  // Voids don't count, nor do faces with the same on both sides. The volume of a body whose triangles face inwards is
  // above 0 too. A flat body has its centre amid its box. 1 and zeros without faces.
  HRESULT ComputeBodyVolumeAndInertia(const ZEOPolyBody& body, ZEOMathPoint& centre, double& volume,
                                      const ZEOTolerance&);

  // The sum over all that hangs together of what it encloses, whichever way each is turned.
  static double ComputeVolumeOfShells(const ZEOPolyBody& body);

  // About the centre of the last body, for density 1: the moments on the diagonal, the products of inertia with a minus
  // beside it. Null when it wasn't asked for, or there was nothing to measure.
  const ZEOMath3x3Matrix* GetInertiaMatrix() const { return _hasInertia ? &_inertia : nullptr; }

 private:
  int _withInertia;
  bool _hasInertia = false;
  ZEOMath3x3Matrix _inertia;
};
