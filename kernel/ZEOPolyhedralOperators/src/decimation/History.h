#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

namespace Decimation {

// The collapses in their order, so that some can be taken back.
class History {
 public:
  struct Corner {
    int corner, vertex;  // The vertex that corner 3t + k had before.
  };
  struct Collapse {
    int from, to;  // Points.
    std::span<const Corner> corners;
  };

  // For so many collapses of ordinary points.
  void Reserve(std::size_t count);
  void Begin(int from, int to) { _entries.push_back({from, to, static_cast<int>(_corners.size())}); }
  // Of the collapse that has begun.
  void Add(int corner, int vertex) { _corners.push_back({corner, vertex}); }
  // Puts them one behind the other. Those of each touched other triangles than all others.
  void Join(const std::vector<History>& others);

  int GetCount() const { return static_cast<int>(_entries.size()); }
  Collapse Get(int collapse) const;
  // Marks the last one that changed each of these triangles, if any did.
  std::vector<char> MarkLast(std::span<const int> triangles, std::size_t nbTriangles) const;
  // Leaves out those that are marked.
  void Remove(const std::vector<char>& isMarked);

 private:
  struct Entry {
    int from, to, firstCorner;
  };
  ZEOPolyRawVector<Entry> _entries;
  ZEOPolyRawVector<Corner> _corners;
};

}  // namespace Decimation
