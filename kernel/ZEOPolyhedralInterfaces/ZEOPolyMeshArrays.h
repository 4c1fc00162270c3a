#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

// The triangles around each vertex, in ascending order: those of vertex v are in `triangle` from start[v] up to, but
// not including, start[v + 1].
class ZEOPolyMeshFans : public ZEOPolyRefCounted {
 public:
  std::vector<int> start;
  std::vector<int> triangle;
};

// The arrays of a mesh, shared by all meshes that present some of its triangles. They are indexed by vertex or triangle
// number; the entries at 0 aren't used.
class ZEOPolyMeshArrays : public ZEOPolyRefCounted {
 public:
  using Corners = std::array<int, 3>;

  ZEOPolyRawVector<ZEOMathPoint> position = ZEOPolyRawVector<ZEOMathPoint>(1, ZEOMathPoint());
  std::vector<bool> hasVertex = std::vector<bool>(1);                          // false in gaps
  ZEOPolyRawVector<Corners> corner = ZEOPolyRawVector<Corners>(1, Corners());  // zeros where there is no triangle
  // Layers are as long as `position`, or empty if the mesh doesn't have them.
  std::vector<ZEOMathVector> normal;
  ZEOIPolyMesh::ComputeNormals computeNormals = nullptr;  // if set, `normal` is empty
  std::vector<std::array<double, 2>> uv;
  int nbVertices = 0;
  int nbTriangles = 0;

  // Computed on first use, deleted when triangles change.
  ZEOPolyLazy<std::vector<int>> triangles;  // the existing numbers
  ZEOPolyLazy<ZEORef<const ZEOPolyMeshFans>> fans;
  ZEOPolyLazy<ZEOMathBox> box;
  ZEOPolyLazy<std::vector<ZEOMathBox>> boxesOfTriangles;
  ZEOPolyLazy<std::vector<ZEOMathVector>> computedNormals;

  bool HasNormals() const { return computeNormals || !normal.empty(); }
  const std::vector<ZEOMathVector>& GetNormals() const { return computeNormals ? GetComputedNormals() : normal; }
  const std::vector<ZEOMathVector>& GetComputedNormals() const;
  // To be called before a change of anything from which the normals are computed, and before one of them is set.
  void KeepNormals() {
    if (computeNormals) TakeComputedNormals();
  }
  void TakeComputedNormals();
  // Returns the numbers of all triangles, or null if these are 1 to their count.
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

// Some triangles of a mesh, in ascending order.
class ZEOPolyMeshPart : public ZEOPolyRefCounted {
 public:
  // The numbers must be ascending, each once.
  explicit ZEOPolyMeshPart(std::vector<int> triangles);

  const std::vector<int>& GetTriangles() const { return _triangles; }
  bool IsIn(int triangle) const;
  // Returns the vertices of these triangles, in ascending order.
  const std::vector<int>& GetVertices(const ZEOPolyMeshArrays& arrays) const;

  ZEOPolyLazy<std::vector<ZEOMathBox>> boxesOfTriangles;

 private:
  // Bit t % 32 of block t / 32 is set if triangle t belongs to the part. Blocks without triangles aren't stored.
  struct Block {
    int number = -1;
    std::uint32_t bits = 0;
  };
  std::size_t FindBlock(int number) const;

  std::vector<int> _triangles;
  // A hash table with open addressing. Its size is a power of two, and at least half of it is free.
  std::vector<Block> _blocks;
  ZEOPolyLazy<std::vector<int>> _vertices;
};
