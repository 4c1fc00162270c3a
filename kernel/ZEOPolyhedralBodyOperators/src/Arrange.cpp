/*
 * Runs the steps that make the operands conforming, and extracts the surface around the matter as
 * a mesh of its own. The band has to be selected first, because snapping and cutting work on it.
 * The extraction passes over the triangles twice, to count and then to write, so that each block
 * fills its own part of one array.
 */
#include "Arrange.h"

#include <tbb/parallel_for.h>

#include <atomic>

namespace Arrangement {

void Arrange(Mesh& mesh, double tolerance) {
  SelectBand(mesh.operands, tolerance, mesh.band, mesh.selection);
  mesh.SetTouched();
  Snap(mesh.band, mesh.operands);
  Cut(mesh.band, mesh.operands);
}

FlatMesh GetBoundary(const Mesh& mesh, const Regions& regions, const std::vector<unsigned char>& isMatter) {
  // By patch: 0 no boundary, 1 as it is, -1 turned round.
  std::vector<signed char> sense(regions.patch.size());
  for (std::size_t i = 0; i < sense.size(); ++i) {
    const Patch& patch = regions.patch[i];
    // `isMatter` must hold 0 or 1, so that equal sides give 0 and the patch is left out.
    if (patch.parts.empty()) sense[i] = static_cast<signed char>(isMatter[patch.region[1]] - isMatter[patch.region[0]]);
    // The parts must come earlier in the list than the patch that adds up their senses.
    for (const Patch::Part& part : patch.parts) sense[i] += static_cast<signed char>(part.sign * sense[part.patch]);
  }

  std::vector<int> number(mesh.GetNbVertices() + 1);
  std::vector<int> begin(mesh.GetNbBlocks() + 1);
  mesh.ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
    if (sense[regions.GetPatch(mesh, triangle)] == 0) return;
    ++begin[block + 1];
    for (int v : vertex)
      if (std::atomic_ref(number[v]).load(std::memory_order_relaxed) == 0)
        std::atomic_ref(number[v]).store(1, std::memory_order_relaxed);
  });
  // Turns counts into the first place of each block: 2, 0, 3 become 0, 2, 2, 5. The second pass
  // advances these places as it writes.
  for (std::size_t i = 1; i < begin.size(); ++i) begin[i] += begin[i - 1];
  int count = 0;
  for (int& n : number) n = n ? count++ : -1;

  FlatMesh flat;
  flat.position.resize(count);
  flat.triangle.resize(begin.back());
  tbb::parallel_for(0, mesh.GetNbVertices(), [&](int i) {
    if (number[i] >= 0) flat.position[number[i]] = mesh.GetPosition(i);
  });
  mesh.ForAllTriangles([&](int block, int triangle, const std::array<int, 3>& vertex) {
    const int turn = sense[regions.GetPatch(mesh, triangle)];
    if (turn == 0) return;
    flat.triangle[begin[block]++] = {number[vertex[0]], number[vertex[turn > 0 ? 1 : 2]],
                                     number[vertex[turn > 0 ? 2 : 1]]};
  });
  return flat;
}

}  // namespace Arrangement
