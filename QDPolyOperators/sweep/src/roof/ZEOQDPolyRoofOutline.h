#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"

// Closed wires and their parallel, seen along the normal of their planes. What rises from each bar of the wires to its
// parallel meets what rises from others, as the sides of a roof do.
struct ZEOQDPolyRoofOutline {
  using Loop = std::vector<int>;  // places one after the other, all around

  // Sets the width: how near the parallel comes to the wires. No when they touch.
  bool FindWidth();
  // No where each bar leads to its own parallel, or to a point of it, so that nothing meets before.
  bool IsRoof() const;

  std::vector<ZEOMathPoint2D> places;
  std::vector<char> isVertex;  // for each place: edges end there
  // The roof lies to the left of the wires. Bars are counted from 0, through all loops of the wires.
  std::vector<Loop> wires, parallel;
  double width = 0;
  bool isRounded = false;  // around corners
  double resolution = 0;

  // Arcs run inside the true ones, and curves may have lost points.
  double GetMargin() const { return 20 * resolution; }

 private:
  bool DoAllBarsArrive(const std::vector<Loop>& from, const std::vector<Loop>& to, int side) const;
};
