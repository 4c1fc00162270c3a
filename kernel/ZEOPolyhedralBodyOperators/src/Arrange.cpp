#include "Arrange.h"

#include <tbb/parallel_for.h>

namespace Arrangement {

Mesh Arrange(std::span<const Operand> operands, double tolerance) {
  Mesh mesh;
  mesh.operands = operands;
  SelectBand(operands, tolerance, mesh.band, mesh.selection);
  mesh.isInBand.resize(operands.size());
  for (std::size_t k = 0; k < operands.size(); ++k) {
    if (mesh.selection.triangles[k].empty()) continue;
    mesh.isInBand[k].assign(operands[k].nbTriangles, 0);
    for (int triangle : mesh.selection.triangles[k]) mesh.isInBand[k][triangle] = 1;
  }
  Snap(mesh.band, operands);
  Cut(mesh.band, operands);
  return mesh;
}

FlatMesh GetBoundary(const Mesh& mesh, const Regions& regions, const std::vector<unsigned char>& isMatter) {
  FlatMesh flat;
  std::vector<int> number(mesh.GetNbVertices(), -1);
  const auto add = [&](int patch, std::array<int, 3> vertex) {
    if (patch < 0) return;
    const auto& region = regions.patch[patch].region;
    if (isMatter[region[0]] == isMatter[region[1]]) return;
    if (isMatter[region[0]]) std::swap(vertex[1], vertex[2]);
    for (int& v : vertex) {
      if (number[v] < 0) {
        number[v] = static_cast<int>(flat.position.size());
        flat.position.push_back(mesh.GetPosition(v));
      }
      v = number[v];
    }
    flat.triangle.push_back(vertex);
  };
  for (std::size_t k = 0; k < mesh.operands.size(); ++k)
    for (int i = 0; i < mesh.operands[k].nbTriangles; ++i) {
      if (regions.patchOf[k][i] < 0) continue;
      std::array<int, 3> vertex = mesh.operands[k].corner[i];
      for (int& v : vertex) v = mesh.GetOperandVertex(static_cast<int>(k), v);
      add(regions.patchOf[k][i], vertex);
    }
  for (std::size_t i = 0; i < mesh.band.element.size(); ++i) {
    std::array<int, 3> vertex = mesh.band.element[i].vertex;
    for (int& v : vertex) v = v < 0 ? -1 : mesh.GetBandVertex(v);
    add(regions.patchOfElement[i], vertex);
  }
  return flat;
}

}  // namespace Arrangement
