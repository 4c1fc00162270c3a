#pragma once

#include "MeshCurves.h"

// Replaces mesh curves that cross, touch or overlap by curves that don't: the border of the union of what they enclose.
class ZEO_OPERATORS_API PolyRoughOffsetIntersectionSolver {
 public:
  explicit PolyRoughOffsetIntersectionSolver(MeshCurves& curves) : _Curves(curves) {}

  // Replaces the curves, adds points, and marks the useful open pieces of the offset mesh.
  HRESULT HealIntersectionsInMC();
  // To be called afterwards. Returns whether a piece that no curve cuts lies above the input. If so, the cutting
  // surface has cut another piece instead.
  bool HasMissedPiece() const;

 private:
  // Collects the curves on each piece, by their numbers.
  HRESULT DistributeMCsOnSubMeshes(std::vector<std::vector<int>>& curvesOfPieces) const;
  HRESULT HealPiece(const OffsetSubMesh& piece, const std::vector<int>& curves, std::vector<MeshCurve>& healed);
  bool IsReachingBorder(const std::vector<int>& curves) const;
  // Returns points of which most must have the winding number 1.
  std::vector<MCPoint> InitializeAPointOfMesh(const OffsetSubMesh& piece) const;

  MeshCurves& _Curves;
};
