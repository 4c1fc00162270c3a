#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"

// Finds which faces continue each other across an edge where more than two sides of faces meet.
class ZEOQDPolyNonManifoldEdgeData {
 public:
  using Side = ZEOQDPolyBodyCellNeighborhood::NonManifoldEdge::Side;

  explicit ZEOQDPolyNonManifoldEdgeData(std::vector<Side> sides) : _Sides(std::move(sides)) { ComputeCoupling(); }

  // Returns null if no face continues this one, as part of this shell.
  ZEOFace* GetPartner(const ZEOFace& face, const ZEODomain& shell) const;

 private:
  void ComputeCoupling();
  void Couple(int first, int second);

  static constexpr int Ambiguous = -1;  // while the coupling is computed

  std::vector<Side> _Sides;
  std::vector<int> _Coupling;  // for each side the number of its partner; sides count from 1, 0 is none
};
