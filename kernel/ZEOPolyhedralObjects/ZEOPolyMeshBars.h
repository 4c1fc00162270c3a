#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEODisjointSets;
class ZEOIPolyMesh;
class ZEOIPolyMeshTriangleIterator;

// The bars of a mesh and the triangles around them, as flat arrays over half-bars (half-edges): side k of triangle t,
// from its corner k to the next one, is half-bar 3 t + k. In this class, triangles are counted from 0, in the order of
// the mesh; a bar is identified by any of its half-bars. Later changes of the mesh have no effect on this object.
class ZEO_KERNEL_API ZEOPolyMeshBars {
 public:
  explicit ZEOPolyMeshBars(const ZEOIPolyMesh& mesh);
  // Only for the triangles of the iterator.
  explicit ZEOPolyMeshBars(ZEOIPolyMeshTriangleIterator& triangles);
  // For triangles without a mesh, given by their corners and numbered from 0.
  explicit ZEOPolyMeshBars(std::span<const std::array<int, 3>> corners);
  // For some triangles of `all`, in ascending order, which must be connected through bars. `placeOf` maps each of them
  // to its position in the list; for other triangles it may contain anything.
  ZEOPolyMeshBars(const ZEOPolyMeshBars& all, std::span<const int> triangles, std::span<const int> placeOf);

  int GetNbTriangles() const { return static_cast<int>(_corners.size()); }
  int GetNbHalves() const { return 3 * GetNbTriangles(); }
  // Returns the number of the triangle in the mesh.
  int GetTriangleId(int triangle) const { return _ids.empty() ? triangle : _ids[triangle]; }

  static int TriangleOf(int half) { return half / 3; }
  static int Next(int half) { return half % 3 == 2 ? half - 2 : half + 1; }
  // Return mesh vertices.
  const std::array<int, 3>& GetCorners(int triangle) const { return _corners[triangle]; }
  int GetStart(int half) const { return _corners[half / 3][half % 3]; }
  int GetEnd(int half) const { return GetStart(Next(half)); }

  // Returns the next half-bar on the same bar, in either direction; after the last one comes the first.
  int GetAround(int half) const { return _around[half]; }
  int CountAround(int half) const;
  // Returns whether the bar belongs to this triangle only.
  bool IsBorder(int half) const { return _around[half] == half; }
  // Returns the half-bar in the opposite direction that belongs to the triangle on the other side, or -1 if there is
  // none. If more triangles meet, they are paired in order.
  int GetOpposite(int half) const;

  // Returns whether any bar has more than two triangles.
  bool IsBranched() const { return _isBranched; }
  // Returns the number of parts that are connected through bars.
  int CountParts() const;
  // Returns the part of each triangle. Triangles are in the same part if they have the same value and are connected
  // through bars with two triangles. Parts are numbered from 0 by their lowest triangles.
  std::vector<int> FindParts(std::span<const int> values) const;

 private:
  template <class AreJoined>
  ZEODisjointSets JoinTriangles(AreJoined&& areJoined) const;
  void LinkAround();
  void LinkBucket(int first);
  void LinkBySorting(int first, std::span<const int> linked);
  // Returns both ends, the lower one first.
  std::uint64_t GetBar(int half) const {
    const int triangle = TriangleOf(half), side = half - 3 * triangle;
    const std::uint64_t start = static_cast<unsigned int>(_corners[triangle][side]),
                        end = static_cast<unsigned int>(_corners[triangle][side == 2 ? 0 : side + 1]);
    return std::min(start << 32 | end, end << 32 | start);
  }

  ZEOPolyRawVector<int> _ids;  // empty if there is no mesh
  ZEOPolyRawVector<std::array<int, 3>> _corners;
  ZEOPolyRawVector<int> _around;
  bool _isBranched = false;
  bool _isOnePart = false;  // whether this is known from the beginning
};
