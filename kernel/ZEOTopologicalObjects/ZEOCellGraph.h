#pragma once

#include <span>
#include <vector>

#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCell;

// Loose cells and their connections, for code that groups them into domains. Cells are numbered from 0 in the order in
// which they are added; add each only once. Only cells of one dimension are connected with each other.
class ZEO_KERNEL_API ZEOCellGraph {
 public:
  void AddCell(ZEOCell& cell);
  int GetNbCells() const { return static_cast<int>(_Cells.size()); }
  ZEOCell& GetCell(int cell) const { return *_Cells[cell].cell; }

  // Finds all cells connected with this one through lower cells that have exactly two uses, in ascending order. The
  // signs, taken as orientations, make them consistent; the first cell gets 1. Returns false if no signs do.
  bool CollectGroup(int first, std::vector<int>& group, std::vector<short>& signs) const;
  // Finds the cells without a sign that are connected with this one and whose given orientations are consistent. These
  // become their signs.
  void CollectFittingGroup(int first, std::span<const short> given, std::vector<int>& group,
                           std::vector<short>& signs) const;
  // Sorts edges along their chain: an open chain from its free end, a closed one from the first edge given.
  void SortChain(std::vector<int>& edges, const std::vector<short>& orientations) const;

  // Returns the groups of cells connected through any lower cells except the cuts, however many cells meet there.
  // Groups are in the order of their first cell; each is in ascending order.
  std::vector<std::vector<int>> GetConnectedGroups(const ZEOSetOfPtr& cuts = {}) const;

 private:
  struct Cell {
    ZEOCell* cell;
    int firstUse, endOfUses;  // range of its uses of lower cells in `_Uses`
  };
  struct Use {
    int cell;
    int joint;
    short side;
  };
  // A lower cell. It connects cells if it has exactly two uses.
  struct Joint {
    const ZEOCell* cell;
    int nbUses;
    int uses[2];
  };

  void AddUse(const ZEOCell& lower, short side);
  int GetOtherUse(int use) const;
  // Returns the sign of one of the two cells multiplied by that of the other one.
  int GetTurn(int use, int otherUse) const;
  int GetNeighbourAtEnd(int edge, short end) const;

  std::vector<Cell> _Cells;
  std::vector<Use> _Uses;
  std::vector<Joint> _Joints;
  ZEOObjectNumbers _JointOfCell;  // from lower cell to its joint, plus 1
};
