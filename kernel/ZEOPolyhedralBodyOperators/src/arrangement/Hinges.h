#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "BoxTree.h"
#include "GridGeometry.h"

namespace Arrangement {

struct Band;

// A straight line around which many elements stand like the pages of a book. Their bars on the line overlap, but end in
// different places, so that few have a vertex in common. All their boxes meet, but pages that stand in different
// directions only touch, and only on the line. All lengths are in steps of a grid.
class Hinge {
 public:
  struct Side {
    // The side of a triangle from corner k to the next one.
    Side(const std::array<int, 3>& vertices, const Checks::Corners& corners, int k)
        : vertex{vertices[k], vertices[(k + 1) % 3]},
          place{corners.at[k], corners.GetEnd(k)},
          apex(corners.at[(k + 2) % 3]) {}

    std::array<int, 2> vertex;
    std::array<ZEOMathPoint, 2> place;
    ZEOMathPoint apex;
  };
  // Finds hinges among numbered bars. `getSide` computes a bar from its number: none is stored, since nearly all are
  // looked at only once.
  static std::vector<Hinge> Find(std::span<const int> numbers, const std::function<Side(int)>& getSide,
                                 double resolution);
  static std::vector<Hinge> Find(const Band& band);  // among the sides of the band's triangles
  // Returns, by element, the number of a hinge on which it has a vertex, or -1.
  static RawVector<int> FindHingeOf(std::span<const Hinge> hinges, std::span<const std::array<int, 3>> elements);

  // Returns both ends of each bar on the hinge.
  std::span<const std::array<int, 2>> GetBars() const { return _bar; }
  // Returns the coordinates of a point: two across the line, then the one along it.
  Real3 GetPlace(const ZEOMathPoint& point) const;
  // Returns whether the line passes through the inside of a triangle, and where.
  bool IsThrough(const Checks::Corners& triangle, double& along, Real3& place) const;

  struct Stretch {
    double from, to;
  };
  // Returns the part of the line on which an element lies.
  Stretch GetStretch(const Checks::Corners& corners) const;
  bool IsOn(const ZEOMathPoint& point) const;
  // Returns the directions in which an element with a vertex on the line leaves it, and its extent along the line, as a
  // box. Two such elements can only pass through each other if these boxes meet. If they don't, the directions differ
  // by at least `slack`.
  Box GetBox(const Checks::WideOutline& outline, double slack) const;

 private:
  Hinge(const Side& longest, double resolution);
  bool TakeSides(std::span<const Side> sides);

  std::vector<std::array<int, 2>> _bar;
  Real3 _start;
  std::array<Real3, 3> _axis;  // the last one runs along the line
  double _length = 0;
  double _width;  // whatever is nearer to the line lies on it
};

}  // namespace Arrangement
