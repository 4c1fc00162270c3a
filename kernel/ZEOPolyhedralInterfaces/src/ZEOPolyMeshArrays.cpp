/*
 * Computes on demand what can be derived from the arrays of a mesh: normals, the list of used
 * triangles, and the vertices of a part. A part keeps its triangles as a sorted list and also as
 * blocks of 32 bits in a hash table, so that testing for a triangle doesn't search the list.
 */
#include "ZEOPolyhedralInterfaces/ZEOPolyMeshArrays.h"

#include <tbb/task_arena.h>

#include <algorithm>
#include <bit>
#include <cassert>

// `isolate` keeps a thread that waits for others meanwhile from taking a task that could request the same normals.
const std::vector<ZEOMathVector>& ZEOPolyMeshArrays::GetComputedNormals() const {
  return computedNormals.Get([this] {
    return tbb::this_task_arena::isolate([this] {
      return computeNormals({position.data(), corner.data(), GetTriangles(), nbTriangles, 0}, position.size());
    });
  });
}

void ZEOPolyMeshArrays::TakeComputedNormals() {
  // The copy must come first: the reference leads into the cache that is reset below, and
  // computing needs the function that is cleared next.
  normal = GetComputedNormals();
  computeNormals = nullptr;
  computedNormals.Reset();
}

const int* ZEOPolyMeshArrays::GetTriangles() const {
  // Null stands for all numbers from 1 to the highest, so a mesh without gaps needs no list.
  if (nbTriangles == GetMaxTriangleId()) return nullptr;
  const auto collect = [this] {
    std::vector<int> used;
    used.reserve(nbTriangles);
    for (int t = 1; t <= GetMaxTriangleId(); ++t) {
      if (HasTriangle(t)) used.push_back(t);
    }
    return used;
  };
  return triangles.Get(collect).data();
}

ZEOPolyMeshPart::ZEOPolyMeshPart(std::vector<int> triangles) : _triangles(std::move(triangles)) {
  assert(std::ranges::adjacent_find(_triangles, std::ranges::greater_equal()) == _triangles.end());
  std::size_t nbBlocks = 0;
  for (int last = -1; const int triangle : _triangles) {
    nbBlocks += triangle / 32 != last;
    last = triangle / 32;
  }
  // A power of two lets FindBlock() wrap with a mask, and more than half of the entries stay free,
  // so its search ends. Triangles 5, 40 and 100 lie in blocks 0, 1 and 3, which gives 7, rounded
  // up to 8 entries.
  _blocks.resize(std::bit_ceil(2 * nbBlocks + 1));
  for (Block* block = nullptr; const int triangle : _triangles) {
    if (!block || block->number != triangle / 32) {
      block = &_blocks[FindBlock(triangle / 32)];
      block->number = triangle / 32;
    }
    block->bits |= 1u << triangle % 32;
  }
}

// Returns the position of the block, or the free one for it.
std::size_t ZEOPolyMeshPart::FindBlock(int number) const {
  const std::size_t last = _blocks.size() - 1;
  const std::uint64_t hash = static_cast<std::uint64_t>(number) * 0x9E3779B97F4A7C15u;
  std::size_t position = (hash >> 32) & last;
  while (_blocks[position].number != number && _blocks[position].number >= 0) position = (position + 1) & last;
  return position;
}

bool ZEOPolyMeshPart::IsIn(int triangle) const {
  // A negative number would give a negative shift, so it is turned away first. A block that isn't
  // there leads to a free entry, which has no bits set.
  return triangle > 0 && _blocks[FindBlock(triangle / 32)].bits >> triangle % 32 & 1;
}

const std::vector<int>& ZEOPolyMeshPart::GetVertices(const ZEOPolyMeshArrays& arrays) const {
  // The list is kept after the first call, so later calls must pass the same arrays.
  return _vertices.Get([&] {
    std::vector<int> vertices;
    // Marking needs a pass over all vertices of the mesh, while the cost of sorting depends only
    // on the part. With 6400 vertices, parts of 100 triangles or more are marked.
    if (std::size_t(arrays.GetMaxVertexId()) / 64 <= _triangles.size()) {
      // For a large part of the mesh, marking the vertices is faster.
      std::vector<char> isIn(arrays.position.size());
      for (const int triangle : _triangles) {
        for (const int vertex : arrays.corner[triangle]) isIn[vertex] = 1;
      }
      vertices.reserve(std::ranges::count(isIn, 1));
      for (std::size_t vertex = 0; vertex < isIn.size(); ++vertex) {
        if (isIn[vertex]) vertices.push_back(static_cast<int>(vertex));
      }
      return vertices;
    }
    vertices.reserve(3 * _triangles.size());
    for (const int triangle : _triangles) {
      vertices.insert(vertices.end(), arrays.corner[triangle].begin(), arrays.corner[triangle].end());
    }
    std::sort(vertices.begin(), vertices.end());
    vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
    vertices.shrink_to_fit();
    return vertices;
  });
}
