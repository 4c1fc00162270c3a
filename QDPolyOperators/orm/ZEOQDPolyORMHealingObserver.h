#pragma once

#include <unordered_map>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOPolyCell;

// Keeps where the cells of a healed body come from.
class ZEOQDPolyORMHealingObserver : public ZEOPolyBodyNaryObserver {
 public:
  struct Source {
    ZEOPolyCell* cell;
    int orientation;  // 1 or -1: the new cell against it.
  };
  using Sources = std::vector<Source>;

  // Only faces count as sources of a face.
  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) override;
  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                       int orientation, const ZEOMapOfIntToInt* vertexMap) override;

  // Null for a cell that was not told.
  const Sources* GetSources(const ZEOPolyCell* cell) const;
  // Is it an unchanged copy of one face?
  bool IsUnedited(const ZEOPolyFace* face) const;

 private:
  std::unordered_map<const ZEOPolyCell*, Sources> _SourcesOf;
  std::unordered_map<const ZEOPolyCell*, bool> _Unedited;
};
