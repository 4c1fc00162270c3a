#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

// A matrix that stores only a few values a row. Rows and columns count from 0.
class ZEO_KERNEL_API ZEOMathSparseMxNMatrix {
 public:
  // Row r holds the values and columns from rowStarts[r] up to rowStarts[r + 1], in any order; values of one place add
  // up. The arrays are copied, and the caller deletes the matrix. Null when the arrays contradict each other.
  static ZEOMathSparseMxNMatrix* BuildFromArrays(int rows, int columns, int valueCount, const int* rowStarts,
                                                 const int* columnIndices, const double* values);

  int GetNbRows() const { return static_cast<int>(_rowStarts.size()) - 1; }
  // 0 where nothing is stored.
  double GetValue(int row, int column) const;
  // The vector has one number a column, the result one a row.
  void Multiply(const double* vector, double* result) const;

 private:
  ZEOMathSparseMxNMatrix() = default;

  std::vector<int> _rowStarts;
  std::vector<int> _columnIndices;
  std::vector<double> _values;
};
