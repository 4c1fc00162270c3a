#pragma once

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOIPolyMeshTriangleIterator;

// Determines exactly on which side of a closed mesh a point lies. Everything that the mesh encloses is inside, whatever
// the orientation of its triangles; a void inside a reversed skin is outside.
class ZEO_KERNEL_API ZEOPolyPointInPolyhedronOper {
 public:
  explicit ZEOPolyPointInPolyhedronOper(const ZEOPolyExactArithmetic& arithmetic) : _arithmetic(arithmetic) {}

  // Returns a value above 0 inside, below 0 outside, and 0 on a triangle.
  int Run(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point) const;
  // Only uses the triangles of the iterator.
  int Run(const ZEOIPolyMesh& mesh, ZEOIPolyMeshTriangleIterator& triangles, const ZEOMathPoint& point) const;

 private:
  ZEOPolyExactArithmetic _arithmetic;
};
