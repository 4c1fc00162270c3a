#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOIPolyMesh;
class ZEOMathTransformation;

// The size of a mesh's oriented box.
class ZEOPolyOBB {
 public:
  ZEOPolyOBB() = default;
  explicit ZEOPolyOBB(const ZEOMathVector& diagonal) : _diagonal(diagonal) {}

  // Returns the three full side lengths.
  ZEOMathVector Diagonal() const { return _diagonal; }

 private:
  ZEOMathVector _diagonal;
};

class ZEO_KERNEL_API ZEOPolyBoundingVolumeCompute {
 public:
  // Computes the smallest oriented box of the transformed mesh. Returns E_FAIL for a mesh without triangles.
  static HRESULT ComputeOBBFromPolyMesh(const ZEOIPolyMesh& mesh, ZEOPolyOBB& box,
                                        const ZEOMathTransformation* transformation);
};
