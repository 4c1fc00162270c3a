#pragma once

#include "DividedElements.h"

namespace Arrangement {

// A triangle that snapping divides, in barycentric coordinates. In these, a needle is as good as any other triangle.
struct SharePlane {
  static constexpr double Whole = 0x1p40;  // shares of bars and triangles are whole numbers from 0 to this

  std::vector<std::array<double, 2>> share;  // by point: coordinates for the second and the third corner
  std::array<double, 2> second, third;       // positions of these corners in the plane, for the shapes of the triangles

  // Begins a division with the corners of an element and the points that snapping put on its bars. The bar from corner
  // k on is only divided if bit k of `sides` is set.
  void Start(const Band& band, const Element& element, Division& division, unsigned int sides = 7);

  int Turn(int a, int b, int c) const {
    const auto difference = [&](int p, int axis) { return Int128(std::int64_t(share[p][axis] - share[a][axis])); };
    return SignOf(difference(b, 0) * difference(c, 1) - difference(b, 1) * difference(c, 0));
  }
  std::array<double, 2> GetPlace(int p) const {
    return {share[p][0] * second[0] + share[p][1] * third[0], share[p][0] * second[1] + share[p][1] * third[1]};
  }
  bool IsInCircle(int a, int b, int c, int d) const {
    return IsClearlyInCircle(GetPlace(a), GetPlace(b), GetPlace(c), GetPlace(d));
  }
};

void SortAlongBars(std::vector<BarDivisions::Entry>& entries);
// Sets how snapping divided the bars of the band. Each bar gets a point only once, and each point a share of its own.
void SetSnapped(Band& band, std::vector<BarDivisions::Entry>& entries);
// Returns whether snapping divided a bar of the element.
bool IsSnapped(const Band& band, const Element& element, unsigned int sides = 7);

}  // namespace Arrangement
