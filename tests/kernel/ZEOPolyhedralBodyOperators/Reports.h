#pragma once

#include <map>
#include <set>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOPolyCell;

// What an observer hears of an operator on polyhedral bodies.
class Reports : public ZEOPolyBodyNaryObserver {
 public:
  struct Source {
    int operand;  // From 1.
    const ZEOPolyCell* cell;
    int orientation;
  };
  std::map<const ZEOPolyCell*, std::vector<Source>> sources;  // By result cell.
  std::set<const ZEOPolyCell*> unedited;

  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void UneditedCell(ZEOPolyCell& image, ZEOPolyCell&, ZEOPolyBody&, int, int) override { unedited.insert(&image); }
};

// Expects that every vertex, edge and face of the result was told once, with the lowest cell of each operand on which
// it lies and the right orientation, and with nothing else; and that just those cells are told as unedited that are
// copies of one.
void CheckSources(const ZEOPolyBody& result, const Reports& reports, const std::vector<const ZEOPolyBody*>& operands,
                  double tolerance = 1e-6);
