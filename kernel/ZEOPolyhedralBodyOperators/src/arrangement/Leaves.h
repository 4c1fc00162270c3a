#pragma once

#include <vector>

#include "OperandBody.h"

namespace Arrangement {

// A surface has two sides only where no more than two of its faces meet along an edge. Others are taken for several
// surfaces, their leaves: faces that go straight on over an edge stay together, as in planes that cross.
// By cell of the flat operand: its leaf, counted from 0. Empty when there is no such edge.
std::vector<int> FindLeaves(const OperandBody& operand);

}  // namespace Arrangement
