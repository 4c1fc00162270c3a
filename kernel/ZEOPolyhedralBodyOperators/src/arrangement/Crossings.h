#pragma once

#include <vector>

#include "Mesh.h"

namespace Arrangement {

// Returns the elements around some suspects of the band that pass through each other by more than `depth`. Only
// candidates are tested; all suspects have to be among them.
std::vector<int> FindCrossingElements(const Mesh& mesh, std::span<const int> suspects, std::span<const int> candidates,
                                      double depth);

}  // namespace Arrangement
