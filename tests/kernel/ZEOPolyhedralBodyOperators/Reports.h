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

  void EndVertex(ZEOPolyVertex* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void EndEdge(ZEOPolyEdge* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void EndFace(ZEOPolyFace* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void EndVolume(ZEOPolyVolume* cell, ZEOPolyBodyOperandCellIterator* it) override;
  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                       int orientation, const ZEOMapOfIntToInt* vertexMap) override;
  void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand, int operandNumber,
                      int orientation) override;
  void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand, int operandNumber) override;
};

// Expects that every vertex, edge and face of the result was told once, with the lowest cell of each operand on which
// it lies and the right orientation, and with nothing else; and that just those cells are told as unedited that are
// copies of one.
void CheckSources(const ZEOPolyBody& result, const Reports& reports, const std::vector<const ZEOPolyBody*>& operands,
                  double tolerance = 1e-6);
