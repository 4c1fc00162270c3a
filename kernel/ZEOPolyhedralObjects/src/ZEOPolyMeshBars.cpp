#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

ZEOPolyMeshBars::ZEOPolyMeshBars(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  _ids.resize(view.count);
  _corners.resize(view.count);
  for (int k = 0; k < view.count; ++k) {
    _ids[k] = view.GetTriangleId(k);
    _corners[k] = view.GetVertices(_ids[k]);
  }
  LinkAround();
}

ZEOPolyMeshBars::ZEOPolyMeshBars(ZEOIPolyMeshTriangleIterator& triangles) {
  for (triangles.Begin(); !triangles.End(); ++triangles) {
    _ids.push_back(triangles.GetTriangleId());
    triangles.GetVertices(_corners.emplace_back().data());
  }
  LinkAround();
}

// Half-bars go into buckets by their lower vertex. Vertex numbers may be high and sparse, in a small part of a large
// mesh, so there are about as many buckets as half-bars, and several vertices may share one.
void ZEOPolyMeshBars::LinkAround() {
  struct Item {
    int low, high, half;
    bool operator<(const Item& other) const {
      return low != other.low ? low < other.low : high != other.high ? high < other.high : half < other.half;
    }
    bool IsOnSameBar(const Item& other) const { return low == other.low && high == other.high; }
  };
  const int nbHalves = GetNbHalves();
  const unsigned int mask = std::bit_ceil(static_cast<unsigned int>(nbHalves) + 1) - 1;
  const auto bucketOf = [&](int half) { return std::min(GetStart(half), GetEnd(half)) & mask; };

  std::vector<int> begin(mask + std::size_t(2));
  for (int half = 0; half < nbHalves; ++half) ++begin[bucketOf(half) + 1];
  for (std::size_t bucket = 1; bucket < begin.size(); ++bucket) begin[bucket] += begin[bucket - 1];
  std::vector<Item> items(nbHalves);
  std::vector<int> end(begin.begin(), begin.end() - 1);
  for (int half = 0; half < nbHalves; ++half) {
    const auto [low, high] = std::minmax({GetStart(half), GetEnd(half)});
    items[end[bucketOf(half)]++] = {low, high, half};
  }

  _around.resize(nbHalves);
  tbb::parallel_for(0u, mask + 1, [&](unsigned int bucket) {
    const auto last = items.begin() + begin[bucket + 1];
    std::sort(items.begin() + begin[bucket], last);
    for (auto first = items.begin() + begin[bucket]; first != last;) {
      auto item = first;
      for (; item + 1 != last && item[1].IsOnSameBar(*first); ++item) _around[item->half] = item[1].half;
      _around[item->half] = first->half;
      first = item + 1;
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
