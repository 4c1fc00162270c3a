#pragma once

#include <algorithm>
#include <vector>

#include "ArrangementCore.h"

namespace Arrangement {

// Whether the order of the operands' triangles around a bar means nothing: some of them are needles, or nearer to each
// other than the tolerance.
bool IsDoubtful(const ZEOPolyArrangement::Core& core, int bar, const Cutter& one, const Cutter& two);
// Whether some of the operand's triangles there are needles.
bool HasNeedles(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand);

// The lines along which two operands cross. Snapping leaves needles, and narrow areas where surfaces cross at a small
// angle: their planes mean nothing, so the triangles around a bar there don't tell on which side of the other operand
// they lie. But lines end at borders only. Here the shortest ways are found that lead through such places, from where a
// line arrives to where one leaves.
class MeetingLines {
 public:
  MeetingLines(const ZEOPolyArrangement::Core& core, const Cutter& one, const Cutter& two);

  // All bars at which both operands are, in order.
  const std::vector<int>& GetCommonBars() const { return _common; }
  // Whether the sense of a bar is found here.
  bool HasBar(int bar) const {
    const FoundBar* found = Find(bar);
    return found && found->isFound;
  }
  // Of such a bar: 1 or -1 when the line runs along it or against it, as the operand sees it; 0 when it doesn't. Wires
  // look the same from both.
  int GetSense(int bar, bool isFirst) const {
    const FoundBar& found = *Find(bar);
    const int sense = (found.sense > 0) - (found.sense < 0);
    return isFirst || found.isOfWire ? sense : -sense;
  }
  // Whether lines lead through the place at a bar: then they alone divide the surfaces there.
  bool IsPassed(int bar) const {
    const FoundBar* found = Find(bar);
    return found && found->isPassed;
  }
  // The same for a patch that lies on both operands.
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
  std::vector<FoundBar> _bar;     // by number; all others speak for themselves
  std::vector<int> _passedPatch;  // in order
};

}  // namespace Arrangement
