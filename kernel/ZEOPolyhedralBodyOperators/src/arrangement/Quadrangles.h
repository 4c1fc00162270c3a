#pragma once

#include <array>
#include <span>
#include <vector>

#include "PairTest.h"

namespace Arrangement {

// A line along which two elements meet.
struct FoundLine {
  int element[2];
  int owner, bar;  // this bar of element `owner` lies on the other one; -1 if the elements cross
  CommonLine line;
};

// An end of a found line that isn't a vertex.
struct LineEnd {
  PointName name;
  int number;  // 2 * line + point
};

// Finds pairs of triangles that form a convex quadrangle in one plane. These are cut as one, unless something ends on
// their diagonal. Otherwise each line across the diagonal would get a point there, and all later steps would carry that
// along until straightening removes it.
class Quadrangles {
 public:
  struct Quadrangle {
    std::array<int, 2> element;
    std::array<int, 4> corner;  // the diagonal runs from the first to the third
  };

  // `ends` has to be sorted by name. `flat` are the triangles without area, which are no longer elements.
  void Find(const Band& band, std::span<const Operand> operands, std::span<const FoundLine> lines,
            std::span<const LineEnd> ends, std::span<const std::array<int, 3>> flat);

  std::span<const Quadrangle> GetAll() const { return _all; }
  // Returns null if the element is cut by itself.
  const Quadrangle* Get(int element) const {
    return _all.empty() || _numberOf[element] < 0 ? nullptr : &_all[_numberOf[element]];
  }
  // Returns the element that stands for both triangles.
  int GetFirst(int element) const {
    const Quadrangle* quadrangle = Get(element);
    return quadrangle ? quadrangle->element[0] : element;
  }
  // Returns the end at which the line continues beyond the diagonal, or -1 if it really ends.
  int GetNext(int end) const { return _all.empty() ? -1 : _next[end]; }

 private:
  std::vector<Quadrangle> _all;
  RawVector<int> _numberOf;  // by element, -1 for none
  RawVector<int> _next;      // by end
};

}  // namespace Arrangement
