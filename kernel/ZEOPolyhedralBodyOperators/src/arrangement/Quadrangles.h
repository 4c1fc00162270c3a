#pragma once

#include <array>
#include <span>
#include <vector>

#include "PairTest.h"

namespace Arrangement {

// Where two elements meet.
struct FoundLine {
  int element[2];
  int owner, bar;  // that bar of element `owner` lies on the other one; -1: both cross
  CommonLine line;
};

// A point of a found line that is no vertex.
struct LineEnd {
  PointName name;
  int number;  // 2 * line + point
};

// Two triangles that make a convex quadrangle of one plane are cut as one, unless something ends on their diagonal.
// Else each line over it would get a point there, which all later steps would carry along until straightening takes it
// out.
class Quadrangles {
 public:
  struct Quadrangle {
    std::array<int, 2> element;
    std::array<int, 4> corner;  // the diagonal runs from the first to the third
  };

  // Takes the ends sorted by name, and the triangles without area, which are no elements any more.
  void Find(const Band& band, std::span<const Operand> operands, std::span<const FoundLine> lines,
            std::span<const LineEnd> ends, std::span<const std::array<int, 3>> flat);

  std::span<const Quadrangle> GetAll() const { return _all; }
  // Null for an element that is cut by itself.
  const Quadrangle* Get(int element) const {
    return _all.empty() || _numberOf[element] < 0 ? nullptr : &_all[_numberOf[element]];
  }
  // The element that stands for both.
  int GetFirst(int element) const {
    const Quadrangle* own = Get(element);
    return own ? own->element[0] : element;
  }
  // The end of the line that goes on beyond the diagonal where this one ends; -1 where it ends indeed.
  int GetNext(int end) const { return _all.empty() ? -1 : _next[end]; }

 private:
  std::vector<Quadrangle> _all;
  RawVector<int> _numberOf;  // by element, -1 for none
  RawVector<int> _next;      // by end
};

}  // namespace Arrangement
