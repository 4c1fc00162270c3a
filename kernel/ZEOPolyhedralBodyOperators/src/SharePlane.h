#pragma once

#include "Pieces.h"

namespace Arrangement {

// A triangle that snapping divides, in shares of its own sides: there a needle is as good as any.
struct SharePlane {
  static constexpr double Whole = 0x1p40;  // shares of bars and triangles are whole numbers of this

  std::vector<std::array<double, 2>> share;  // of the second and the third corner
  std::array<double, 2> second, third;       // these corners in the plane, for the shapes of the triangles

  // Begins a division with the corners of an element and the points that snapping laid on its bars.
  void Start(const Band& band, const Element& element, Division& division) {
    division.vertex.assign(element.vertex.begin(), element.vertex.end());
    share = {{0, 0}, {Whole, 0}, {0, Whole}};
    for (int k = 0; k < 3; ++k) {
      const int from = element.vertex[k], to = element.vertex[(k + 1) % 3];
      for (const BarDivisions::Point& point : band.snapped[Bar(from, to)]) {
        const double way = from < to ? point.share : Whole - point.share;
        division.vertex.push_back(point.vertex);
        share.push_back(k == 0   ? std::array<double, 2>{way, 0}
                        : k == 1 ? std::array<double, 2>{Whole - way, way}
                                 : std::array<double, 2>{0, Whole - way});
      }
    }
    const GridPoint& origin = band.place[element.vertex[0]];
    const Real3 u = ToReal(band.place[element.vertex[1]] - origin), v = ToReal(band.place[element.vertex[2]] - origin);
    const double length = std::sqrt(Dot(u, u)), along = length > 0 ? Dot(u, v) / length : 0;
    second = {length, 0};
    third = {along, std::sqrt(std::max(0.0, Dot(v, v) - along * along))};
  }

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

// Whether snapping divided a bar of the element.
inline bool IsSnapped(const Band& band, const Element& element) {
  const auto& v = element.vertex;
  for (int k = 0; k < 3; ++k)
    if (v[k] >= 0 && v[(k + 1) % 3] >= 0 && !band.snapped[Bar(v[k], v[(k + 1) % 3])].empty()) return true;
  return false;
}

}  // namespace Arrangement
