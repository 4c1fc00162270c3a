/*
 * Keeps a sparse matrix as compressed rows, to look up single values and multiply by a vector. The
 * checks made while building keep the stored indices in range, so the other methods use them
 * unchecked.
 */
#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"

#include <algorithm>

ZEOMathSparseMxNMatrix* ZEOMathSparseMxNMatrix::BuildFromArrays(int rows, int columns, int valueCount,
                                                                const int* rowStarts, const int* columnIndices,
                                                                const double* values) {
  if (rows < 0 || columns < 0 || valueCount < 0 || !rowStarts) return nullptr;
  if (valueCount > 0 && (!columnIndices || !values)) return nullptr;
  // With the ends fixed and the order ascending, every start lies between 0 and the count. Starts
  // 0, 2, 3 give row 0 the values 0 and 1, and row 1 the value 2.
  if (rowStarts[0] != 0 || rowStarts[rows] != valueCount || !std::is_sorted(rowStarts, rowStarts + rows + 1)) {
    return nullptr;
  }
  const auto isColumn = [columns](int column) { return column >= 0 && column < columns; };
  if (!std::all_of(columnIndices, columnIndices + valueCount, isColumn)) return nullptr;

  auto* matrix = new ZEOMathSparseMxNMatrix;
  matrix->_rowStarts.assign(rowStarts, rowStarts + rows + 1);
  matrix->_columnIndices.assign(columnIndices, columnIndices + valueCount);
  matrix->_values.assign(values, values + valueCount);
  return matrix;
}

double ZEOMathSparseMxNMatrix::GetValue(int row, int column) const {
  double sum = 0;
  // Columns may be unsorted or repeated, so the search can't stop at the first match.
  for (int k = _rowStarts[row]; k < _rowStarts[row + 1]; ++k) {
    if (_columnIndices[k] == column) sum += _values[k];
  }
  return sum;
}

void ZEOMathSparseMxNMatrix::Multiply(const double* vector, double* result) const {
  for (int row = 0; row < GetNbRows(); ++row) {
    // Overwritten before the vector is read, so the two arrays must not overlap.
    result[row] = 0;
    for (int k = _rowStarts[row]; k < _rowStarts[row + 1]; ++k) result[row] += _values[k] * vector[_columnIndices[k]];
  }
}
