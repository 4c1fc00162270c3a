#pragma once

#include "MeshCurves.h"

// Makes mesh curves that cross, touch or run along each other into curves that don't: the border of the union of what
// they enclose.
class ZEO_OPERATORS_API PolyRoughOffsetIntersectionSolver {
 public:
  explicit PolyRoughOffsetIntersectionSolver(MeshCurves& curves) : _Curves(curves) {}

  // Replaces the curves, adds points, and tells which open pieces of the offset mesh are useful.
  HRESULT HealIntersectionsInMC();

 private:
  MeshCurves& _Curves;
};
