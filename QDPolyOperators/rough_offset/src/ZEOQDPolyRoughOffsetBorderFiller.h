#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// Smooths the ragged border of an open offset by filling its notches with triangles.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetBorderFiller {
 public:
  explicit ZEOQDPolyRoughOffsetBorderFiller(const ZEOTolerance& tolerance) : _Tolerance(tolerance) {}

  // Wider notches aren't filled.
  void SetMaxDistance(double distance) { _MaxDistance = distance; }
  // `output` becomes a copy of the mesh with more triangles. None of the added ones passes through another triangle.
  HRESULT AddTrianglesOnBorder(const ZEOIPolyMesh& input, ZEORef<ZEOIPolyMesh>& output) const;

 private:
  const ZEOTolerance& _Tolerance;
  double _MaxDistance = HUGE_VAL;
};
