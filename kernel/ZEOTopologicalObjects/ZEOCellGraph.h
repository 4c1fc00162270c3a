#pragma once

#include <span>
#include <vector>

#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCell;

// Loose cells and how they meet, for those who make domains of them. Cells are numbered from 0 in the order in which
// they are added, each once. Only cells of one dimension meet each other.
class ZEO_KERNEL_API ZEOCellGraph {
 public:
  void AddCell(ZEOCell& cell);
  int GetNbCells() const { return static_cast<int>(_Cells.size()); }
  ZEOCell& GetCell(int cell) const { return *_Cells[cell].cell; }

  // The cells that hang together with this one across lower cells with exactly two uses, by rising number. Taking their
  // signs as orientations they fit together; the first one gets 1. No when they do not fit whatever the signs.
  bool CollectGroup(int first, std::vector<int>& group, std::vector<short>& signs) const;
  // Those of the cells without sign that hang together with this one, and whose given orientations fit together. They
  // become the signs.
  void CollectFittingGroup(int first, std::span<const short> given, std::vector<int>& group,
                           std::vector<short>& signs) const;
  // Brings edges into the order in which they follow each other: an open chain from its free end, a closed one from the
  // first edge given.
  void SortChain(std::vector<int>& edges, const std::vector<short>& orientations) const;

  // The cells that hang together across any lower cells but the cuts, however many meet there. Groups come in the order
  // of their first cell, each by rising number.
  std::vector<std::vector<int>> GetConnectedGroups(const ZEOSetOfPtr& cuts = {}) const;

 private:
  struct Cell {
    ZEOCell* cell;
    int firstUse, endOfUses;  // Its uses of lower cells stand together.
  };
  struct Use {
    int cell;
    int joint;
    short side;
  };
  // A lower cell. It joins cells when it has exactly two uses.
  struct Joint {
    const ZEOCell* cell;
    int nbUses;
    int uses[2];
  };

  void AddUse(const ZEOCell& lower, short side);
  int GetOtherUse(int use) const;
  // What the sign of one of the cells at two uses is times that of the other one.
  int GetTurn(int use, int otherUse) const;
  int GetNeighbourAtEnd(int edge, short end) const;

  std::vector<Cell> _Cells;
  std::vector<Use> _Uses;
  std::vector<Joint> _Joints;
  ZEOObjectNumbers _JointOfCell;  // Its number plus 1.
};
