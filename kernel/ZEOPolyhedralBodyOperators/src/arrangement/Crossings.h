#pragma once

#include <vector>

#include "Mesh.h"

namespace Arrangement {

// Looks around some elements of the band for those that pass through each other by more than the depth, and gives them.
// Only elements count that are among the candidates, as all suspects are.
std::vector<int> FindCrossingElements(const Mesh& mesh, std::span<const int> suspects, std::span<const int> candidates,
                                      double depth);

}  // namespace Arrangement
