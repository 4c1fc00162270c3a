#pragma once

#include <vector>

#include "Regions.h"

// The arrangement of flat meshes, from operands to regions.
namespace Arrangement {

// Makes the operands conforming. What lies nearer than the tolerance becomes common.
void Arrange(Mesh& mesh, double tolerance);

struct FlatMesh {
  std::vector<ZEOMathPoint> position;
  std::vector<std::array<int, 3>> triangle;
};
// The triangles between regions with matter and regions without, facing out of the matter.
FlatMesh GetBoundary(const Mesh& mesh, const Regions& regions, const std::vector<unsigned char>& isMatter);

}  // namespace Arrangement
