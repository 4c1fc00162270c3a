#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// A matrix that stores only a few values per row. Rows and columns count from 0.
class ZEO_KERNEL_API ZEOMathSparseMxNMatrix {
 public:
  // Row r has the values and columns from rowStarts[r] to the one before rowStarts[r + 1], in any order. Values at the
  // same position are added. The arrays are copied, and the caller deletes the matrix. Returns null if the arrays
  // contradict each other.
  static ZEOMathSparseMxNMatrix* BuildFromArrays(int rows, int columns, int valueCount, const int* rowStarts,
                                                 const int* columnIndices, const double* values);

  int GetNbRows() const { return static_cast<int>(_rowStarts.size()) - 1; }
  // Returns 0 if no value is stored there.
  double GetValue(int row, int column) const;
  // `vector` has one number per column, `result` one per row.
  void Multiply(const double* vector, double* result) const;

 private:
  ZEOMathSparseMxNMatrix() = default;

  std::vector<int> _rowStarts;
  std::vector<int> _columnIndices;
  std::vector<double> _values;
};
