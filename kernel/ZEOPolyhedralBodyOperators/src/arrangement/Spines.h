#pragma once

#include <array>
#include <span>
#include <vector>

#include "BoxTree.h"
#include "GridGeometry.h"

namespace Arrangement {

// A bar that many items of a tree have in common, with the positions of its ends.
struct BookBar {
  std::array<int, 2> vertex;
  std::array<Real3, 2> place;
};

// A row of book bars on a straight line, as there is where thousands of triangles around one bar were divided at the
// same points. The boxes of all these triangles overlap. But triangles without a common vertex begin at different
// places on the line, and come near each other beside it only if they leave it in the same direction.
class Spine {
 public:
  // Returns the rows of two bars or more.
  static std::vector<Spine> Find(std::span<const BookBar> books);

  // Returns its vertices, ascending.
  const std::vector<int>& GetVertices() const { return _vertex; }
  int CountVertices(const std::array<int, 3>& vertex) const {
    return static_cast<int>(std::ranges::count_if(vertex, [this](int corner) { return FindStop(corner) >= 0; }));
  }
  // Returns a box for an item with a vertex on the spine. It holds the directions of the item perpendicular to the
  // spine, and its extent along it. Items without a common vertex are apart if these boxes are.
  Box GetBox(const std::array<int, 3>& vertex, const Checks::Corners& corners, double gap) const;

 private:
  explicit Spine(std::span<const BookBar> bars);
  int FindStop(int vertex) const;

  std::vector<int> _vertex;  // sorted
  std::vector<int> _stop;    // by rank in `_vertex`: the vertex's number along the spine
  std::vector<double> _at;   // by number along the spine: distance from the start
  Real3 _start, _along;
  std::array<Real3, 2> _across;
  double _bend = 0;  // greatest distance of a vertex from the line
};

}  // namespace Arrangement
