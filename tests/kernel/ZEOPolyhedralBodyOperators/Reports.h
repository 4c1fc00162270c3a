#pragma once

#include <map>
#include <set>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOPolyCell;

// Records what an operator on polyhedral bodies reports to its observer.
class Reports : public ZEOPolyBodyNaryObserver {
 public:
  struct Source {
    int operand;  // counted from 1
    const ZEOPolyCell* cell;
    int orientation;
  };
  std::map<const ZEOPolyCell*, std::vector<Source>> sources;  // by result cell
  std::set<const ZEOPolyCell*> unedited;

  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void UneditedCell(ZEOPolyCell& image, ZEOPolyCell&, ZEOPolyBody&, int, int) override { unedited.insert(&image); }
};

// Checks that each vertex, edge and face of the result was reported once: with the lowest cells of each operand on
// which it lies, with the right orientation, and with no other source. Cells that are copies of a single cell have to
// be reported as unedited, and no others.
void CheckSources(const ZEOPolyBody& result, const Reports& reports, const std::vector<const ZEOPolyBody*>& operands,
                  double tolerance = 1e-6);
