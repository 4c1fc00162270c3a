#pragma once

#include <unordered_map>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"

class ZEOPolyCell;

// Records from which cells the cells of a healed body come.
class ZEOQDPolyORMHealingObserver : public ZEOPolyBodyNaryObserver {
 public:
  struct Source {
    ZEOPolyCell* cell;
    int orientation;  // orientation of the new cell relative to it: 1 or -1
  };
  using Sources = std::vector<Source>;

  // Only faces count as sources of a face.
  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) override;
  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                       int orientation, const ZEOMapOfIntToInt* vertexMap) override;

  // Returns null for a cell that wasn't reported.
  const Sources* GetSources(const ZEOPolyCell* cell) const;
  // Returns whether the face is an unchanged copy of one face.
  bool IsUnedited(const ZEOPolyFace* face) const;

 private:
  std::unordered_map<const ZEOPolyCell*, Sources> _SourcesOf;
  std::unordered_map<const ZEOPolyCell*, bool> _Unedited;
};
