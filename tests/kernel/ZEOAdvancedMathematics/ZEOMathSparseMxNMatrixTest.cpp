/*
 * Builds a small sparse matrix from row starts, column indices and values, multiplies it with a
 * vector, and checks that contradictory arrays give null instead of a matrix.
 */
#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

// (2 0 1)
// (0 0 0)
// (0 3 0)
const int Starts[] = {0, 2, 2, 3}, Columns[] = {2, 0, 1};
// The entries of row r are those from Starts[r] up to, but not including, Starts[r + 1]. Row 0 has
// entries 0 and 1, in columns 2 and 0, so columns needn't be sorted; row 1 is empty.
const double Values[] = {1, 2, 3};

TEST(ZEOMathSparseMxNMatrix, MapsVectors) {
  const std::unique_ptr<ZEOMathSparseMxNMatrix> matrix(
      ZEOMathSparseMxNMatrix::BuildFromArrays(3, 3, 3, Starts, Columns, Values));
  ASSERT_TRUE(matrix);
  const double vector[] = {10, 20, 30};
  double result[3];
  matrix->Multiply(vector, result);
  // 2 * 10 + 1 * 30.
  EXPECT_EQ(result[0], 50);
  EXPECT_EQ(result[1], 0);
  EXPECT_EQ(result[2], 60);
  EXPECT_EQ(matrix->GetValue(0, 0), 2);
  EXPECT_EQ(matrix->GetValue(0, 1), 0);
}

TEST(ZEOMathSparseMxNMatrix, RefusesArraysThatContradictEachOther) {
  // `falling` has a start below the one before it, `late` doesn't begin at 0, and `negative` has a
  // column below 0. The other cases have a count that differs from the last start, a column beyond
  // the matrix, a negative number of rows, and no columns at all.
  const int falling[] = {0, 2, 1, 3}, late[] = {1, 2, 2, 3}, negative[] = {2, -1, 1};
  const struct {
    int rows, columns, count;
    const int *starts, *indices;
  } cases[] = {{3, 3, 4, Starts, Columns}, {3, 2, 3, Starts, Columns},  {3, 3, 3, falling, Columns},
               {3, 3, 3, late, Columns},   {3, 3, 3, Starts, negative}, {-1, 3, 3, Starts, Columns},
               {3, 3, 3, Starts, nullptr}};
  for (const auto& c : cases) {
    EXPECT_EQ(ZEOMathSparseMxNMatrix::BuildFromArrays(c.rows, c.columns, c.count, c.starts, c.indices, Values), nullptr)
        << &c - cases;
  }
}

}  // namespace
