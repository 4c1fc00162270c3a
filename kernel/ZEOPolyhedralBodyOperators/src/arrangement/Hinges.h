#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "BoxTree.h"
#include "GridGeometry.h"

namespace Arrangement {

struct Band;

// A straight line around which many elements stand like the pages of a book. Their bars there overlap, but end in
// different places, so that few have a vertex in common. The boxes of all meet; but pages that stand in different
// directions only touch, and only on the line. All lengths are in steps of a grid.
class Hinge {
 public:
  struct Side {
    // From corner k of a triangle to the next one.
    Side(const std::array<int, 3>& vertices, const Checks::Corners& corners, int k)
        : vertex{vertices[k], vertices[(k + 1) % 3]},
          place{corners.at[k], corners.GetEnd(k)},
          apex(corners.at[(k + 2) % 3]) {}

    std::array<int, 2> vertex;
    std::array<ZEOMathPoint, 2> place;
    ZEOMathPoint apex;
  };
  // Among bars that have numbers. Nearly all of them are looked at once, so none is stored.
  static std::vector<Hinge> Find(std::span<const int> numbers, const std::function<Side(int)>& getSide,
                                 double resolution);
  static std::vector<Hinge> Find(const Band& band);  // among the sides of its triangles
  // By element: the number of a hinge on which it has a vertex, or -1.
  static RawVector<int> FindHingeOf(std::span<const Hinge> hinges, std::span<const std::array<int, 3>> elements);

  // Both ends of each bar on it.
  std::span<const std::array<int, 2>> GetBars() const { return _bar; }
  // Across the line, and along it.
  Real3 GetPlace(const ZEOMathPoint& point) const;
  // Whether it passes through the inside of a triangle, and where.
  bool IsThrough(const Checks::Corners& triangle, double& along, Real3& place) const;

  struct Stretch {
    double from, to;
  };
  // The part of the line on which an element lies.
  Stretch GetStretch(const Checks::Corners& corners) const;
  bool IsOn(const ZEOMathPoint& point) const;
  // The directions in which an element with a vertex on the line leaves it, and how far it reaches along it. Two such
  // elements pass through each other only where these boxes meet; and only there their directions differ by less than
  // the slack.
  Box GetBox(const Checks::WideOutline& outline, double slack) const;

 private:
  Hinge(const Side& longest, double resolution);
  bool TakeSides(std::span<const Side> sides);

  std::vector<std::array<int, 2>> _bar;
  Real3 _start;
  std::array<Real3, 3> _axis;  // the last one runs along the line
  double _length = 0;
  double _width;  // what is nearer to the line lies on it
};

}  // namespace Arrangement
