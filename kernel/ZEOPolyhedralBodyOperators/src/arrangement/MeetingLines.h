#pragma once

#include <algorithm>
#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Returns whether the order of the operands' triangles around a bar is unreliable: some of them are needles, or too
// near to each other, see Limits::LowTriangle.
bool IsDoubtful(const ZEOPolyArrangement::Core& core, int bar, const Cutter& one, const Cutter& two);
// Returns whether some of the operand's triangles around the bar are needles.
bool HasNeedles(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand);

// Finds the lines along which two operands cross. Snapping leaves needles, and narrow common areas where surfaces cross
// at a small angle. Their normals are unreliable, so the triangles around a bar don't show on which side of the other
// operand they lie. But a line can only end at a border. So lines are continued through such places along the shortest
// path, from where a line arrives to where one leaves.
class MeetingLines {
 public:
  MeetingLines(const ZEOPolyArrangement::Core& core, const Cutter& one, const Cutter& two);

  // Returns all bars that lie on both operands, ascending.
  const std::vector<int>& GetCommonBars() const { return _common; }
  // Returns whether the direction of the line at a bar was found here. At all other bars, the triangles around them
  // show it.
  bool HasBar(int bar) const {
    const FoundBar* found = Find(bar);
    return found && found->isFound;
  }
  // Returns the direction of the line at a bar for which `HasBar` is true: 1 along the bar, -1 against it, 0 if no line
  // runs there. The second operand sees the opposite direction, except along wires.
  int GetSense(int bar, bool isFirst) const {
    const FoundBar& found = *Find(bar);
    const int sense = (found.sense > 0) - (found.sense < 0);
    return isFirst || found.isOfWire ? sense : -sense;
  }
  // Returns whether lines pass through the unreliable place in which a bar lies. Then only these lines divide the
  // surfaces there.
  bool IsPassed(int bar) const {
    const FoundBar* found = Find(bar);
    return found && found->isPassed;
  }
  // Returns whether lines pass through the common area to which a patch belongs.
  bool IsPatchPassed(int patch) const { return std::ranges::binary_search(_passedPatch, patch); }

 private:
  class Finder;
  struct FoundBar {
    int number;
    bool isFound = true, isPassed = false, isOfWire = false;
    signed char sense = 0;
  };
  const FoundBar* Find(int bar) const {
    const auto found = std::ranges::lower_bound(_bar, bar, {}, &FoundBar::number);
    return found != _bar.end() && found->number == bar ? &*found : nullptr;
  }

  std::vector<int> _common;
  std::vector<FoundBar> _bar;     // sorted by number; only those whose triangles are unreliable
  std::vector<int> _passedPatch;  // sorted
};

}  // namespace Arrangement
