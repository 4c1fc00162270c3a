#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <numeric>
#include <utility>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

ZEOPolyMeshBars::ZEOPolyMeshBars(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  _ids.resize(view.count);
  _corners.resize(view.count);
  tbb::parallel_for(tbb::blocked_range<int>(0, view.count, 1 << 13), [&](const tbb::blocked_range<int>& range) {
    for (int k = range.begin(); k < range.end(); ++k) {
      _ids[k] = view.GetTriangleId(k);
      _corners[k] = view.GetVertices(_ids[k]);
    }
  });
  LinkAround();
}

ZEOPolyMeshBars::ZEOPolyMeshBars(ZEOIPolyMeshTriangleIterator& triangles) {
  for (triangles.Begin(); !triangles.End(); ++triangles) {
    _ids.push_back(triangles.GetTriangleId());
    triangles.GetVertices(_corners.emplace_back().data());
  }
  LinkAround();
}

ZEOPolyMeshBars::ZEOPolyMeshBars(std::vector<std::array<int, 3>> corners)
    : _ids(corners.size()), _corners(std::move(corners)) {
  std::iota(_ids.begin(), _ids.end(), 0);
  LinkAround();
}

// Half-bars go into buckets by their lower vertex. Vertex numbers may be high and sparse, in a small part of a large
// mesh, so there are no more buckets than a closed mesh of this size has vertices, and several vertices may share one.
void ZEOPolyMeshBars::LinkAround() {
  struct Item {
    int low, high, half;
    bool operator<(const Item& other) const {
      return low != other.low ? low < other.low : high != other.high ? high < other.high : half < other.half;
    }
    bool IsOnSameBar(const Item& other) const { return low == other.low && high == other.high; }
  };
  const int nbHalves = GetNbHalves();
  const unsigned int nbBuckets = std::bit_ceil(static_cast<unsigned int>(nbHalves) / 4 + 1);

  // First each half-bar is followed by another one of its bucket, in any order.
  std::vector<int> first(nbBuckets, -1);
  _around.resize(nbHalves);
  tbb::parallel_for(tbb::blocked_range<int>(0, nbHalves, 1 << 13), [&](const tbb::blocked_range<int>& range) {
    for (int half = range.begin(); half < range.end(); ++half) {
      int& latest = first[std::min(GetStart(half), GetEnd(half)) & (nbBuckets - 1)];
      _around[half] = std::atomic_ref(latest).exchange(half, std::memory_order_relaxed);
    }
  });
  tbb::parallel_for(tbb::blocked_range<unsigned int>(0, nbBuckets, 1 << 11), [&](const auto& range) {
    std::vector<Item> items;
    for (unsigned int bucket = range.begin(); bucket < range.end(); ++bucket) {
      items.clear();
      for (int half = first[bucket]; half >= 0; half = _around[half]) {
        const auto [low, high] = std::minmax({GetStart(half), GetEnd(half)});
        items.push_back({low, high, half});
      }
      std::sort(items.begin(), items.end());
      for (auto begin = items.begin(); begin != items.end();) {
        auto item = begin;
        for (; item + 1 != items.end() && item[1].IsOnSameBar(*begin); ++item) _around[item->half] = item[1].half;
        _around[item->half] = begin->half;
        begin = item + 1;
      }
    }
  });
}

int ZEOPolyMeshBars::CountAround(int half) const {
  int count = 1;
  for (int other = _around[half]; other != half; other = _around[other]) ++count;
  return count;
}

int ZEOPolyMeshBars::GetOpposite(int half) const {
  // Half-bars follow each other by increasing number. Those in one sense are ranked, and the opposite one has the same
  // rank among the others.
  int last = half;
  while (_around[last] > last) last = _around[last];
  const int first = _around[last], start = GetStart(half);
  int rank = 0;
  for (int h = first; h != half; h = _around[h]) rank += GetStart(h) == start;
  for (int h = first;; h = _around[h]) {
    if (GetStart(h) != start && rank-- == 0) return h;
    if (h == last) return -1;
  }
}
