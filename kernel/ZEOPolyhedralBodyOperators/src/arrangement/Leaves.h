#pragma once

#include <vector>

#include "OperandBody.h"

namespace Arrangement {

// Divides a surface into leaves, since a surface has two sides only if no more than two of its faces meet along each
// edge. Where more of them meet, faces that go straight on over the edge stay in one leaf, as in planes that cross.
// Returns the leaf of each cell of the flat operand, counted from 0. Returns nothing if no edge has more than two
// faces.
std::vector<int> FindLeaves(const OperandBody& operand);

}  // namespace Arrangement
