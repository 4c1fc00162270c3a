#pragma once

#include <compare>
#include <map>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "Regions.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace Arrangement {

class CutSides;
class MeetingLines;

// An operand or one of its leaves, wherever sides matter.
struct Cutter {
  int operand, leaf;
  Cutter(int number, int ofLeaf = -1) : operand(number), leaf(ofLeaf) {}  // leaf -1: the whole operand
  friend bool operator==(const Cutter&, const Cutter&) = default;
  friend auto operator<=>(const Cutter& one, const Cutter& two) {
    return std::pair(one.leaf, one.operand) <=> std::pair(two.leaf, two.operand);
  }
};

// Finds where the operands of an arrangement and their leaves lie, and how they divide each other.
class Cutters {
 public:
  explicit Cutters(const ZEOPolyArrangement::Core& core);
  ~Cutters();

  const std::vector<Cutter>& GetLeaves(int operand) const;      // the operand itself if it has none
  std::vector<Cutter> GetLeavesAt(int bar, int operand) const;  // the leaves around a bar

  // Returns 1 if the patch faces as the operand does, -1 if it faces against it, 0 if it doesn't lie on it. If the
  // operand has several layers there, it is the direction of most of them, or of the first one if there is no majority.
  int GetOrientationOn(int patch, const Cutter& on) const;
  std::vector<signed char> GetOrientationsOn(int operand) const;  // by patch
  // The patches of a cutter, and the bars around which they lie. If it has wires, these are all bars.
  struct Extent {
    std::vector<int> patch, bar;
    std::vector<std::pair<int, int>> use;  // for bars with many half-edges: bar, and a half-edge on the cutter
    bool hasWires = false;
    std::vector<std::pair<int, int>> end;  // vertices on its border, each with the bars of the border there
    std::vector<int> fold;                 // vertices of bars along which more than two triangles of the operand meet
    bool EndsAt(int vertex) const;
    bool EndsAlong(const Bar& bar, int number) const;
  };
  const Extent& GetExtent(const Cutter& cutter) const;
  // Returns the half-edges around a bar that lie on one of two cutters. Thousands of others may be there, too.
  using Uses = ZEOSmallVector<BarUse, 8>;
  Uses GetUsesOn(int bar, const Cutter& one, const Cutter& two) const;
  Uses GetUsesOn(int bar, const Cutter& cutter) const { return GetUsesOn(bar, cutter, cutter); }

  const MeetingLines& GetMeetingLines(const Cutter& one, const Cutter& two) const;  // the same for both orders
  const CutSides& GetSides(int operand, int cutter) const;

 private:
  struct Leaves {
    std::vector<int> ofCell;
    std::vector<Cutter> all;
  };
  std::vector<Extent> FindExtents(int operand) const;
  void AddBar(int bar, int operand, std::span<const std::pair<int, int>> around, std::vector<Extent>& extents) const;
  template <class Visit>
  void VisitExtents(int patch, int operand, Visit&& visit) const;

  const ZEOPolyArrangement::Core& _core;
  // Computed when needed.
  mutable std::map<int, Leaves> _leaves;                // by operand
  mutable std::map<int, std::vector<Extent>> _extents;  // by operand: the whole, then its leaves
  mutable std::map<std::pair<Cutter, Cutter>, std::unique_ptr<MeetingLines>> _meetingLines;
  mutable std::map<std::pair<int, int>, std::unique_ptr<CutSides>> _sides;
};

}  // namespace Arrangement
