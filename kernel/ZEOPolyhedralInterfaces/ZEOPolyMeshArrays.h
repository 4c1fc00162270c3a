#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

// The triangles around each vertex, by increasing number: those of vertex v stand in `triangle` from start[v] up to,
// but not including, start[v + 1].
class ZEOPolyMeshFans : public ZEOPolyRefCounted {
 public:
  std::vector<int> start;
  std::vector<int> triangle;
};

// What one mesh holds, and what all meshes share that show its triangles. Everything stands at its number; the entries
// at 0 are unused.
class ZEOPolyMeshArrays : public ZEOPolyRefCounted {
 public:
  using Corners = std::array<int, 3>;

  ZEOPolyRawVector<ZEOMathPoint> position = ZEOPolyRawVector<ZEOMathPoint>(1, ZEOMathPoint());
  std::vector<bool> hasVertex = std::vector<bool>(1);                          // False in gaps.
  ZEOPolyRawVector<Corners> corner = ZEOPolyRawVector<Corners>(1, Corners());  // Zeros where there is no triangle.
  std::vector<ZEOMathVector> normal;  // Layers are as long as `position`, or empty when the mesh hasn't them.
  ZEOIPolyMesh::ComputeNormals computeNormals = nullptr;  // Then `normal` is empty.
  std::vector<std::array<double, 2>> uv;
  int nbVertices = 0;
  int nbTriangles = 0;

  // Computed when asked for, dropped when triangles change.
  ZEOPolyLazy<std::vector<int>> triangles;  // The numbers in use.
  ZEOPolyLazy<ZEORef<const ZEOPolyMeshFans>> fans;
  ZEOPolyLazy<ZEOMathBox> box;
  ZEOPolyLazy<std::vector<ZEOMathBox>> boxesOfTriangles;
  ZEOPolyLazy<std::vector<ZEOMathVector>> computedNormals;

  bool HasNormals() const { return computeNormals || !normal.empty(); }
  const std::vector<ZEOMathVector>& GetNormals() const { return computeNormals ? GetComputedNormals() : normal; }
  const std::vector<ZEOMathVector>& GetComputedNormals() const;
  // Before anything changes from which they are computed, or one of them is set.
  void KeepNormals() {
    if (computeNormals) TakeComputedNormals();
  }
  void TakeComputedNormals();
  // The numbers of all triangles; null when they are 1 to their count.
  const int* GetTriangles() const;

  int GetMaxVertexId() const { return static_cast<int>(position.size()) - 1; }
  int GetMaxTriangleId() const { return static_cast<int>(corner.size()) - 1; }
  bool HasVertexGaps() const { return nbVertices != GetMaxVertexId(); }
  bool HasVertex(int v) const { return v > 0 && v <= GetMaxVertexId() && (!HasVertexGaps() || hasVertex[v]); }
  bool HasTriangle(int t) const { return t > 0 && t <= GetMaxTriangleId() && corner[t][0] != 0; }
  void TrianglesChanged() {
    triangles.Reset();
    fans.Reset();
    box.Reset();
    boxesOfTriangles.Reset();
  }
};

// Some triangles of a mesh, by increasing number.
class ZEOPolyMeshPart : public ZEOPolyRefCounted {
 public:
  // The numbers must be ascending, each once.
  explicit ZEOPolyMeshPart(std::vector<int> triangles);

  const std::vector<int>& GetTriangles() const { return _triangles; }
  bool IsIn(int triangle) const;
  // The vertices of these triangles, ascending.
  const std::vector<int>& GetVertices(const ZEOPolyMeshArrays& arrays) const;

  ZEOPolyLazy<std::vector<ZEOMathBox>> boxesOfTriangles;

 private:
  // Bit t % 32 of the block t / 32 says whether triangle t is in. Blocks without any triangle are not stored.
  struct Block {
    int number = -1;
    std::uint32_t bits = 0;
  };
  std::size_t FindBlock(int number) const;

  std::vector<int> _triangles;
  std::vector<Block> _blocks;  // Open addressing; a power of two of them, at least half of them free.
  ZEOPolyLazy<std::vector<int>> _vertices;
};
