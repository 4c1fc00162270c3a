#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

// Tetrahedra that an iso-surface cuts, and that have neighbours of their kind on all sides: most of those that are cut.
// Nothing else is asked of them, so they don't become objects.
struct ZEOQDPolyORMPlainElements {
  struct Node {
    ZEOMathPoint place;
    float density;
  };
  struct Element {
    std::array<int, 4> nodes;
    int nbBefore;  // So many elements of the mesh stand in front of it.
  };
  std::vector<Node> nodes;  // All of the model, in its order.
  std::vector<Element> elements;
};
