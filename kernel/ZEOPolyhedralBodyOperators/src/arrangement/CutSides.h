#pragma once

#include <array>
#include <map>

#include "ArrangementCore.h"
#include "PieceFinder.h"

namespace Arrangement {

// How a cutter and another operand meet along a bar.
struct BarCut {
  // The operand's patches around the bar. The sides of the cutter: 1 or -1, 0 in its plane where it ends.
  struct Side {
    int patch;
    bool isLeft;
    int side;
    bool isCommon = false;  // lies on the cutter
    bool isHint = false;    // on no side, so it got one that is free
  };
  std::vector<Side> own;
  int wire = 0;  // 1 or -1: a wire of the cutter runs along the bar or against it

  // Patches on different sides: the cutter passes here. Else it only touches.
  bool IsPassing() const;
};
BarCut FindCut(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand, const Cutter& cutter);

// The direction in which operand and cutter meet along a bar, as `ZEOPolyArrangement::GetMeetingSense` tells.
int GetMeetingSense(const ZEOPolyArrangement::Core& core, int bar, int operand, int cutter);
// The same as the triangles around the bar tell, which may be needles.
int FindMeetingSense(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand, const Cutter& cutter);

// What a cutter makes of another operand: pieces of a surface consist of patches, those of a solid of regions.
//
// On which side does a piece lie? Each cut at its border votes for the side on which it has the piece: with its length,
// in a solid with its area. The larger part decides, and side 1 when both are alike. Cuts with the same piece on both
// sides don't count. Surfaces on the cutter are on side 1, unless all that is beside them is there, too. Volumes
// that no cut touches go with a neighbour. Where two solids or closed skins of the cutter touch, both sides are inside.
class CutSides {
 public:
  CutSides(const ZEOPolyArrangement::Core& core, int operand, int cutter);

  ZEOPolyArrangement::Piece GetPiece(int patchOrRegion) const;

 private:
  // A piece that touches a cut, and how much of the cut puts it on side 1 and on the other one.
  struct Vote {
    int cut;  // joint or patch
    int part;
    double first, second;
  };
  // Two pieces with a face of the operand between them.
  struct Wall {
    double area;
    int one, two;
  };
  void LookAtBars(int operand, int cutter);
  void FindLumps(int operand);
  std::vector<std::pair<int, BarCut>> GetJoints(int bar, BarCut cut);
  std::vector<PatchAtBar> CutByLeaf(int operand, const Cutter& leaf, std::vector<int>& touched);
  bool IsInside(const Patch& patch, int cutter) const;  // in the matter of a solid, on both sides
  bool IsBetweenSkins(int patch, int cutter) const;
  bool AreSkinsTouching(int bar, const Cutter& cutter) const;
  double GetLength(int bar) const;
  bool IsShort(int bar) const;
  static bool IsInsidePatch(const BarCut& cut);
  BarCut GetUncut(int bar, int operand) const;
  BarCut LookAtBar(int bar, int operand, const Cutter& cutter) const;
  void LookAtPatches(int operand, int cutter);
  void SetPieces(UnionFind& pieces, UnionFind& parts);
  void SetSidesOfCommon(bool isSolid);
  void Count();
  void JoinOverWalls(const std::vector<Wall>& patches);
  void SetCuts(const std::vector<int>& touched);
  short GetMainSide(int piece) const;
  void TraceVotes(int operand, int cutter) const;

  const ZEOPolyArrangement::Core& _core;
  const Cutters& _cutters;
  const int _insideOfSkins;             // the side that several closed skins of the cutter enclose, or 0
  std::vector<signed char> _onOperand;  // by patch: its orientation there
  std::vector<int> _lump;               // by patch; empty when there is only one
  // Numbers for what hangs together at a bar, by bar and lump. They follow those of the bars, which stand for all that
  // is there where a bar has a single lump.
  std::map<std::pair<int, int>, int> _joint;
  std::vector<int> _piece, _part;  // by patch or region: the lowest one of its piece and of all that hangs together
  std::vector<Vote> _vote;
  std::vector<int> _common;                        // patches of a surface on the cutter
  std::vector<std::pair<int, int>> _besideCommon;  // such a patch, and another one at its border
  std::vector<std::array<double, 2>> _size;        // by piece: how much of its cuts puts it on each side
  std::vector<ZEOPolyArrangement::Cut> _cut;       // by part
};

}  // namespace Arrangement
