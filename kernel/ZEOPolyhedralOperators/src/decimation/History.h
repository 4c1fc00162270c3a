#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

namespace Decimation {

// The list of collapses in chronological order, so that some can be undone.
class History {
 public:
  struct Corner {
    int corner, vertex;  // the vertex that corner 3t + k had before
  };
  struct Collapse {
    int from, to;  // points
    std::span<const Corner> corners;
  };

  // Reserves memory for `count` collapses of ordinary points.
  void Reserve(std::size_t count);
  void Begin(int from, int to) { _entries.push_back({from, to, static_cast<int>(_corners.size())}); }
  // Adds a changed corner to the collapse that was begun last.
  void Add(int corner, int vertex) { _corners.push_back({corner, vertex}); }
  // Appends other histories. No two of them may have changed the same triangle.
  void Join(const std::vector<History>& others);

  int GetCount() const { return static_cast<int>(_entries.size()); }
  Collapse Get(int collapse) const;
  // Marks for each of these triangles the last collapse that changed it, if any.
  std::vector<char> MarkLast(std::span<const int> triangles, std::size_t nbTriangles) const;
  // Removes the marked collapses.
  void Remove(const std::vector<char>& isMarked);

 private:
  struct Entry {
    int from, to, firstCorner;
  };
  ZEOPolyRawVector<Entry> _entries;
  ZEOPolyRawVector<Corner> _corners;
};

}  // namespace Decimation
