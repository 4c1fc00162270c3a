#pragma once

#include "MeshCurves.h"

// Makes mesh curves that cross, touch or run along each other into curves that don't: the border of the union of what
// they enclose.
class ZEO_OPERATORS_API PolyRoughOffsetIntersectionSolver {
 public:
  explicit PolyRoughOffsetIntersectionSolver(MeshCurves& curves) : _Curves(curves) {}

  // Replaces the curves, adds points, and tells which open pieces of the offset mesh are useful.
  HRESULT HealIntersectionsInMC();
  // Then: does a piece lie above the input that no curve cuts? What rises from the border has cut another one.
  bool HasMissedPiece() const;

 private:
  // The curves on each piece, by their numbers.
  HRESULT DistributeMCsOnSubMeshes(std::vector<std::vector<int>>& curvesOfPieces) const;
  HRESULT HealPiece(const OffsetSubMesh& piece, const std::vector<int>& curves, std::vector<MeshCurve>& healed);
  bool IsReachingBorder(const std::vector<int>& curves) const;
  // Places of which most have the winding number 1.
  std::vector<MCPoint> InitializeAPointOfMesh(const OffsetSubMesh& piece) const;

  MeshCurves& _Curves;
};
