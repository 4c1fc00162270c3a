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

// The bars of a mesh with the triangles around them, as flat arrays over half-bars: side k of the t-th triangle, from
// its corner k to the next one, is half-bar 3 t + k. Triangles count from 0 here, in the order of the mesh; a bar is
// known by any of its half-bars. It is a snapshot: the mesh may change afterwards.
class ZEO_KERNEL_API ZEOPolyMeshBars {
 public:
  explicit ZEOPolyMeshBars(const ZEOIPolyMesh& mesh);
  // Of the triangles that the iterator gives.
  explicit ZEOPolyMeshBars(ZEOIPolyMeshTriangleIterator& triangles);
  // Of triangles without a mesh, given by their corners and numbered from 0.
  explicit ZEOPolyMeshBars(std::span<const std::array<int, 3>> corners);
  // Of some triangles of others, in ascending order, which hang together over bars. `placeOf` leads from each to its
  // place in the list; of triangles that aren't there it may say anything.
  ZEOPolyMeshBars(const ZEOPolyMeshBars& all, std::span<const int> triangles, std::span<const int> placeOf);

  int GetNbTriangles() const { return static_cast<int>(_corners.size()); }
  int GetNbHalves() const { return 3 * GetNbTriangles(); }
  // Number of the triangle in the mesh.
  int GetTriangleId(int triangle) const { return _ids.empty() ? triangle : _ids[triangle]; }

  static int TriangleOf(int half) { return half / 3; }
  static int Next(int half) { return half % 3 == 2 ? half - 2 : half + 1; }
  // Mesh vertices.
  const std::array<int, 3>& GetCorners(int triangle) const { return _corners[triangle]; }
  int GetStart(int half) const { return _corners[half / 3][half % 3]; }
  int GetEnd(int half) const { return GetStart(Next(half)); }

  // The next half-bar on the same bar, in either sense; behind the last comes the first.
  int GetAround(int half) const { return _around[half]; }
  int CountAround(int half) const;
  // Has the bar this triangle alone?
  bool IsBorder(int half) const { return _around[half] == half; }
  // The half-bar that runs against this one and belongs to the triangle on the other side; -1 when there is none. Where
  // more triangles meet, they are paired in order.
  int GetOpposite(int half) const;

  // Has any bar more than two triangles?
  bool IsBranched() const { return _isBranched; }
  // In how many parts the triangles hang together over bars.
  int CountParts() const;
  // In which part each triangle is, where those of one value hang together over bars with two triangles. Parts are
  // numbered from 0 by their lowest triangles.
  std::vector<int> FindParts(std::span<const int> values) const;

 private:
  template <class AreJoined>
  ZEODisjointSets JoinTriangles(AreJoined&& areJoined) const;
  void LinkAround();
  void LinkBucket(int first);
  void LinkBySorting(int first, std::span<const int> linked);
  // Both ends, the lower one first.
  std::uint64_t GetBar(int half) const {
    const int triangle = TriangleOf(half), side = half - 3 * triangle;
    const std::uint64_t start = static_cast<unsigned int>(_corners[triangle][side]),
                        end = static_cast<unsigned int>(_corners[triangle][side == 2 ? 0 : side + 1]);
    return std::min(start << 32 | end, end << 32 | start);
  }

  ZEOPolyRawVector<int> _ids;  // Empty without a mesh.
  ZEOPolyRawVector<std::array<int, 3>> _corners;
  ZEOPolyRawVector<int> _around;
  bool _isBranched = false;
  bool _isOnePart = false;  // Known from the beginning.
};
