#pragma once

#include <array>
#include <map>

#include "ArrangementCore.h"
#include "PieceFinder.h"

namespace Arrangement {

// How a cutter and another operand meet along a bar.
struct BarCut {
  // A patch of the operand at the bar, and the side of the cutter on which it lies: 1 or -1, or 0 in the cutter's plane
  // where the cutter ends.
  struct Side {
    int patch;
    bool isLeft;
    int side;
    bool isCommon = false;  // lies on the cutter
    bool isHint = false;    // lies on no side, and got the one that is free
  };
  std::vector<Side> blades;
  int wire = 0;  // 1 or -1: a wire of the cutter runs along the bar or against it

  // Returns whether the cutter passes through here: patches lie on different sides. Otherwise it only touches.
  bool IsPassing() const;
};
BarCut FindCut(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand, const Cutter& cutter);

// Returns the direction in which operand and cutter meet along a bar, see `ZEOPolyArrangement::GetMeetingSense`.
int GetMeetingSense(const ZEOPolyArrangement::Core& core, int bar, int operand, int cutter);
// Derives that direction from the triangles around the bar, which may be needles.
int FindMeetingSense(const ZEOPolyArrangement::Core& core, int bar, const Cutter& operand, const Cutter& cutter);

// Finds the pieces into which a cutter divides another operand, and the sides of the cutter on which they lie. Pieces
// of a surface consist of patches, those of a solid of regions.
//
// Each cut at the border of a piece votes for the side on which it has the piece, with its length, or in a solid with
// its area. The larger part decides, and side 1 if both are equal. Cuts with the same piece on both sides don't count.
// Surfaces on the cutter are on side 1, unless everything beside them is there, too. On solids and half spaces, they
// always are. Volumes that no cut touches go with a neighbour. Where two solids or closed skins of the cutter touch,
// both sides are inside, and so is what lies between them.
class CutSides {
 public:
  CutSides(const ZEOPolyArrangement::Core& core, int operand, int cutter);

  ZEOPolyArrangement::Piece GetPiece(int patchOrRegion) const;

 private:
  // A piece at a cut, and how much of the cut puts it on side 1 and on the other side.
  struct Vote {
    int cut;   // number of a joint or patch
    int part;  // patch or region; once the votes are counted, its piece
    double first, second;
  };
  // Two pieces with a face of the operand between them.
  struct Wall {
    double area;
    int one, two;
  };
  void DivideSurface(int operand, int cutter);
  void FindLumps(int operand);
  std::vector<std::pair<int, BarCut>> GetJoints(int bar, BarCut cut);
  std::vector<PatchAtBar> CutByLeaf(int operand, const Cutter& leaf, std::vector<int>& touched);
  bool IsInside(const Patch& patch, int cutter) const;  // in the matter of the cutter on both sides
  int GetSideBetweenSkins(int patch, int cutter) const;
  int GetSideAtBarBetweenSkins(int bar, const Cutter& cutter) const;
  int GetSideOnSkin(int patch, int cutter) const;
  double GetLength(int bar) const;
  bool IsShort(int bar) const;
  static bool IsInsidePatch(const BarCut& cut);
  BarCut GetUncut(int bar, int operand) const;
  BarCut InspectBar(int bar, int operand, const Cutter& cutter) const;
  void DivideSolid(int operand, int cutter);
  void SetPieces(UnionFind& pieces, UnionFind& parts);
  void SetSidesOfCommon(int cutter);
  void Count();
  void JoinOverWalls(const std::vector<Wall>& patches);
  void SetCuts(const std::vector<int>& touched);
  short GetMainSide(int piece) const;
  void TraceVotes(int operand, int cutter) const;

  const ZEOPolyArrangement::Core& _core;
  const Cutters& _cutters;
  const std::vector<double> _volumeOfLump;  // of the cutter, if it is a surface of several lumps
  std::vector<signed char> _onOperand;      // by patch: its orientation on the operand, 0 if it isn't there
  std::vector<int> _lump;                   // by patch; empty when there is only one
  // A joint is a set of the operand's patches that are connected at a bar. If a bar has a single lump, its joint has
  // the number of the bar. Others have the numbers given here, by bar and lump, which follow those of the bars.
  std::map<std::pair<int, int>, int> _joint;
  // By patch or region: the lowest one of its piece, and of the connected part that the cutter divides.
  std::vector<int> _piece, _part;
  std::vector<Vote> _vote;
  std::vector<int> _common;                        // patches of a surface on the cutter
  std::vector<std::pair<int, int>> _besideCommon;  // such a patch, and another one at its border
  std::vector<std::array<double, 2>> _size;        // by piece: how much of its cuts puts it on each side
  std::vector<ZEOPolyArrangement::Cut> _cut;       // by part
};

}  // namespace Arrangement
