#pragma once

#include "ZEOPolyhedralMathematics/ZEOPolyExactArithmetic.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOIPolyMeshTriangleIterator;

// Tells exactly on which side of a closed mesh a point lies. What the mesh encloses is inside, whichever way its
// triangles face; a void inside a reversed skin is outside.
class ZEO_KERNEL_API ZEOPolyPointInPolyhedronOper {
 public:
  explicit ZEOPolyPointInPolyhedronOper(const ZEOPolyExactArithmetic& arithmetic) : _arithmetic(arithmetic) {}

  // Above 0 inside, below 0 outside, 0 on a triangle.
  int Run(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point) const;
  // Of the triangles that the iterator gives.
  int Run(const ZEOIPolyMesh& mesh, ZEOIPolyMeshTriangleIterator& triangles, const ZEOMathPoint& point) const;

 private:
  ZEOPolyExactArithmetic _arithmetic;
};
