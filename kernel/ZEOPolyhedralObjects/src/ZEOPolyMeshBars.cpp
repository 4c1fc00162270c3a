#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

#include <tbb/global_control.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

namespace {

constexpr int RangeSize = 1 << 13;
constexpr int Few = 4 * RangeSize;  // One thread is done with them before others have woken up.
constexpr std::size_t SmallBucketSize = 16;

// Calls `visit(begin, end)` for ranges of the numbers below the count, on many threads when there are several.
template <class Visit>
void ForRanges(int count, Visit&& visit) {
  if (count <= Few) return visit(0, count);
  tbb::parallel_for(0, count, RangeSize, [&](int begin) { visit(begin, std::min(begin + RangeSize, count)); });
}

}  // namespace

ZEOPolyMeshBars::ZEOPolyMeshBars(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  _ids.resize(view.count);
  _corners.resize(view.count);
  ForRanges(view.count, [&](int begin, int end) {
    for (int k = begin; k < end; ++k) {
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

ZEOPolyMeshBars::ZEOPolyMeshBars(std::span<const std::array<int, 3>> corners) : _corners(corners.size()) {
  ForRanges(GetNbTriangles(), [&](int begin, int end) {
    std::copy(corners.begin() + begin, corners.begin() + end, _corners.begin() + begin);
  });
  LinkAround();
}

// Half-bars go into buckets by their lower vertex. Vertex numbers may be high and sparse, in a small part of a large
// mesh, so there are no more buckets than a closed mesh of this size has vertices, and several vertices may share one.
void ZEOPolyMeshBars::LinkAround() {
  const int nbBuckets = static_cast<int>(std::bit_ceil(static_cast<unsigned int>(GetNbHalves()) / 4 + 1));
  ZEOPolyRawVector<int> first(nbBuckets);
  ForRanges(nbBuckets, [&](int begin, int end) { std::fill(first.data() + begin, first.data() + end, -1); });

  // First each half-bar is followed by another one of its bucket, in any order. A thread that is alone needs no atomic
  // steps, which take a quarter of the time.
  using Control = tbb::global_control;
  const bool isAlone = GetNbTriangles() <= Few || Control::active_value(Control::max_allowed_parallelism) == 1;
  _around.resize(GetNbHalves());
  ForRanges(GetNbTriangles(), [&](int begin, int end) {
    const auto enter = [&](int half, int start, int stop) {
      int& latest = first[std::min(start, stop) & (nbBuckets - 1)];
      _around[half] =
          isAlone ? std::exchange(latest, half) : std::atomic_ref(latest).exchange(half, std::memory_order_relaxed);
    };
    for (int t = begin; t < end; ++t) {
      const auto [a, b, c] = _corners[t];
      enter(3 * t, a, b);
      enter(3 * t + 1, b, c);
      enter(3 * t + 2, c, a);
    }
  });
  ForRanges(nbBuckets, [&](int begin, int end) {
    std::vector<Entry> entries;
    entries.reserve(SmallBucketSize);
    for (int bucket = begin; bucket < end; ++bucket) LinkBucket(first[bucket], entries);
  });
}

// The list is only room to work in.
void ZEOPolyMeshBars::LinkBucket(int first, std::vector<Entry>& entries) {
  entries.clear();
  for (int half = first; half >= 0; half = _around[half]) {
    const int triangle = TriangleOf(half), side = half - 3 * triangle;
    const std::uint64_t start = static_cast<unsigned int>(_corners[triangle][side]),
                        end = static_cast<unsigned int>(_corners[triangle][side == 2 ? 0 : side + 1]);
    entries.emplace_back(std::min(start << 32 | end, end << 32 | start), half);
  }
  if (LinkPairs(entries)) return;
  std::sort(entries.begin(), entries.end());
  for (auto begin = entries.begin(); begin != entries.end();) {
    auto last = begin;
    for (; last + 1 != entries.end() && last[1].first == begin->first; ++last) _around[last->second] = last[1].second;
    _around[last->second] = begin->second;
    if (last - begin > 1) std::atomic_ref(_isBranched).store(true, std::memory_order_relaxed);
    begin = last + 1;
  }
}

// Nearly all buckets are small and have no bar more than twice. Comparing all with all is quicker there than sorting.
bool ZEOPolyMeshBars::LinkPairs(std::span<const Entry> entries) {
  if (entries.size() > SmallBucketSize) return false;
  for (std::size_t i = 0; i < entries.size(); ++i) _around[entries[i].second] = entries[i].second;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const auto [bar, half] = entries[i];
    int count = 0, other = half;
    for (std::size_t j = i + 1; j < entries.size(); ++j) {
      count += entries[j].first == bar;
      other = entries[j].first == bar ? entries[j].second : other;
    }
    if (count > 1) return false;
    if (count > 0) std::swap(_around[half], _around[other]);
  }
  return true;
}

// Each range of triangles is joined by itself, and then to the others.
int ZEOPolyMeshBars::CountParts() const {
  ZEODisjointSets parts(GetNbTriangles());
  std::vector<std::vector<int>> leaving(GetNbTriangles() / RangeSize + 1);  // By range: half-bars.
  ForRanges(GetNbTriangles(), [&](int begin, int end) {
    for (int half = 3 * begin; half < 3 * end; ++half) {
      if (_around[half] >= 3 * end)
        leaving[begin / RangeSize].push_back(half);
      else if (_around[half] > half)
        parts.Join(TriangleOf(half), TriangleOf(_around[half]));
    }
  });
  for (const std::vector<int>& halves : leaving)
    for (const int half : halves) parts.Join(TriangleOf(half), TriangleOf(_around[half]));
  int count = 0;
  for (int triangle = 0; triangle < GetNbTriangles(); ++triangle) count += parts.Find(triangle) == triangle;
  return count;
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
