#pragma once

#include <array>
#include <span>
#include <vector>

#include "BoxTree.h"
#include "GridGeometry.h"

namespace Arrangement {

// A bar that many items of a tree have in common, with the places of its ends.
struct BookBar {
  std::array<int, 2> vertex;
  std::array<Real3, 2> place;
};

// Such bars that follow each other on a straight line. So it is where thousands of triangles around one bar got the
// same points there. Their boxes all meet; but those without a common vertex begin in different places on the line, and
// come near each other beside it only where they leave it in the same direction.
class Spine {
 public:
  // Those of two bars or more.
  static std::vector<Spine> Find(std::span<const BookBar> books);

  // In order.
  const std::vector<int>& GetVertices() const { return _vertex; }
  int CountVertices(const std::array<int, 3>& vertex) const {
    return static_cast<int>(std::ranges::count_if(vertex, [this](int own) { return FindStop(own) >= 0; }));
  }
  // For an item with a vertex on the spine: the directions square to it, and how far the item reaches along it. Items
  // without a common vertex are apart where these boxes are.
  Box GetBox(const std::array<int, 3>& vertex, const Checks::Corners& corners, double gap) const;

 private:
  explicit Spine(std::span<const BookBar> bars);
  int FindStop(int vertex) const;

  std::vector<int> _vertex;  // sorted
  std::vector<int> _stop;    // by rank among them: which one it is on the way along the spine
  std::vector<double> _at;   // by stop: how far on that way
  Real3 _start, _along;
  std::array<Real3, 2> _across;
  double _bend = 0;  // how far vertices lie beside the line
};

}  // namespace Arrangement
