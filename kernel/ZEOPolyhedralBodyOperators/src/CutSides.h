#pragma once

#include "ArrangementCore.h"

namespace Arrangement {

// On which side of a cutter the pieces of another operand lie: patches of a surface or regions of a solid that hang
// together where the cutter doesn't pass.
class CutSides {
 public:
  CutSides(const ZEOPolyArrangement::Core& core, int operand, int cutter);

  // 1 behind the cutter's faces or left of its wires, -1 the other side, 0 for a piece without cut, 2 for one with cuts
  // that put it on both sides. `decide`: then the longer or larger part of the cuts says where.
  short GetSide(int patchOrRegion, bool decide) const;
  // The lowest patch or region of its piece.
  int GetPiece(int patchOrRegion) const { return _piece[patchOrRegion]; }

 private:
  struct Vote {
    int cut;  // bar or patch at which it was given
    int part;
    double first, second;  // size of the cut on side 1 and on the other one
  };
  void LookAtBars(int operand, int cutter);
  void LookAtPatches(int operand, int cutter);
  void Count();

  const ZEOPolyArrangement::Core& _core;
  std::vector<int> _piece;
  std::vector<Vote> _vote;
  std::vector<std::array<double, 2>> _size;  // by piece: how much of its cuts puts it on each side
};

}  // namespace Arrangement
