#pragma once

#include <cstddef>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyCell;

// Iterates over the sources of one result cell, as passed by an algorithm to its observer. Only valid during the call.
class ZEO_KERNEL_API ZEOPolyBodyOperandCellIterator {
 public:
  void Begin() { _position = 0; }
  unsigned char End() const { return _position >= _sources.size(); }
  ZEOPolyBodyOperandCellIterator& operator++() {
    ++_position;
    return *this;
  }

  ZEOPolyCell* GetCell() const { return _sources[_position].cell; }
  ZEOPolyBody* GetOperand() const { return _sources[_position].operand; }
  int GetOperandNumber() const { return _sources[_position].operandNumber; }
  // Orientation of the result relative to the source: 1 or -1; 0 if their dimensions differ.
  int GetOrientation() const { return _sources[_position].orientation; }

  // For the algorithms. A source that is listed already is ignored.
  void Append(int operandNumber, ZEOPolyBody* operand, ZEOPolyCell* cell, int orientation);
  void RemoveAll();

 private:
  struct Source {
    int operandNumber;
    ZEOPolyBody* operand;
    ZEOPolyCell* cell;
    int orientation;
  };

  std::vector<Source> _sources;
  std::size_t _position = 0;
};
