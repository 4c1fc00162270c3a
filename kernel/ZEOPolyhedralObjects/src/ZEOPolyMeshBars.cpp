#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

constexpr int SmallBucketSize = 16;

}  // namespace

ZEOPolyMeshBars::ZEOPolyMeshBars(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshView view = mesh.GetView();
  _ids.resize(view.count);
  _corners.resize(view.count);
  Parallel::ForRanges(view.count, [&](int begin, int end) {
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
  Parallel::ForRanges(GetNbTriangles(), [&](int begin, int end) {
    std::copy(corners.begin() + begin, corners.begin() + end, _corners.begin() + begin);
  });
  LinkAround();
}

ZEOPolyMeshBars::ZEOPolyMeshBars(const ZEOPolyMeshBars& all, std::span<const int> triangles,
                                 std::span<const int> placeOf)
    : _ids(triangles.size()), _corners(triangles.size()), _around(3 * triangles.size()), _isOnePart(true) {
  const auto isIn = [&](int triangle) {
    const int place = placeOf[triangle];
    return place < std::ssize(triangles) && triangles[place] == triangle;
  };
  Parallel::ForRanges(GetNbTriangles(), [&](int begin, int end) {
    for (int place = begin; place < end; ++place) {
      _ids[place] = all.GetTriangleId(triangles[place]);
      _corners[place] = all._corners[triangles[place]];
      for (int side = 0; side < 3; ++side) {
        int next = all._around[3 * triangles[place] + side];
        while (!isIn(TriangleOf(next))) next = all._around[next];
        _around[3 * place + side] = 3 * placeOf[TriangleOf(next)] + next % 3;
      }
    }
  });
  for (int half = 0; half < GetNbHalves() && all._isBranched; ++half) _isBranched |= _around[_around[half]] != half;
}

// Half-bars are put into buckets by their lower vertex. In a small part of a large mesh, vertex numbers may be high and
// sparse. So there are only as many buckets as a closed mesh of this size has vertices, and several vertices may share
// one.
void ZEOPolyMeshBars::LinkAround() {
  const int nbBuckets = static_cast<int>(std::bit_ceil(static_cast<unsigned int>(GetNbHalves()) / 4 + 1));
  ZEOPolyRawVector<int> first(nbBuckets);
  Parallel::ForRanges(nbBuckets, [&](int begin, int end) { std::fill(first.data() + begin, first.data() + end, -1); });

  // First, each half-bar is linked to another one of its bucket, in any order. A single thread is as fast here as
  // several, which would need atomic operations.
  _around.resize(GetNbHalves());
  const auto enter = [&](int half, int start, int stop) {
    _around[half] = std::exchange(first[std::min(start, stop) & (nbBuckets - 1)], half);
  };
  for (int t = 0; t < GetNbTriangles(); ++t) {
    const auto [a, b, c] = _corners[t];
    enter(3 * t, a, b);
    enter(3 * t + 1, b, c);
    enter(3 * t + 2, c, a);
  }
  Parallel::ForRanges(nbBuckets, [&](int begin, int end) {
    for (int bucket = begin; bucket < end; ++bucket) LinkBucket(first[bucket]);
  });
}

// Almost all buckets contain few bars, and none of these more than twice. There, a linear search is faster than
// sorting.
void ZEOPolyMeshBars::LinkBucket(int first) {
  std::array<std::uint64_t, SmallBucketSize> bars;
  std::array<int, SmallBucketSize> halves;  // one of each bar
  int count = 0;
  for (int half = first, next; half >= 0; half = next) {
    next = _around[half];
    const std::uint64_t bar = GetBar(half);
    int place = 0;
    while (place < count && bars[place] != bar) ++place;
    if (place < count && _around[halves[place]] == halves[place]) {
      _around[half] = std::exchange(_around[halves[place]], half);
    } else if (place == count && count < SmallBucketSize) {
      bars[count] = bar;
      halves[count++] = _around[half] = half;
    } else {
      return LinkBySorting(half, {halves.data(), std::size_t(count)});
    }
  }
}

// Links the rest of a bucket, together with the bars that are linked already.
void ZEOPolyMeshBars::LinkBySorting(int first, std::span<const int> linked) {
  std::vector<std::pair<std::uint64_t, int>> entries;  // by bar and half-bar
  for (const int half : linked) {
    entries.emplace_back(GetBar(half), half);
    if (_around[half] != half) entries.emplace_back(GetBar(half), _around[half]);
  }
  for (int half = first; half >= 0; half = _around[half]) entries.emplace_back(GetBar(half), half);
  std::sort(entries.begin(), entries.end());
  for (auto begin = entries.begin(); begin != entries.end();) {
    auto last = begin;
    for (; last + 1 != entries.end() && last[1].first == begin->first; ++last) _around[last->second] = last[1].second;
    _around[last->second] = begin->second;
    if (last - begin > 1) std::atomic_ref(_isBranched).store(true, std::memory_order_relaxed);
    begin = last + 1;
  }
}

// First joins the triangles inside each range, then those of different ranges.
template <class AreJoined>
ZEODisjointSets ZEOPolyMeshBars::JoinTriangles(AreJoined&& areJoined) const {
  ZEODisjointSets sets(GetNbTriangles());
  const auto leaving =
      Parallel::CollectFromRanges<int>(GetNbTriangles(), [&](int begin, int end, std::vector<int>& halves) {
        for (int half = 3 * begin; half < 3 * end; ++half) {
          if (_around[half] <= half || !areJoined(half)) continue;
          if (_around[half] >= 3 * end)
            halves.push_back(half);
          else
            sets.Join(TriangleOf(half), TriangleOf(_around[half]));
        }
      });
  for (const int half : leaving) sets.Join(TriangleOf(half), TriangleOf(_around[half]));
  return sets;
}

int ZEOPolyMeshBars::CountParts() const {
  if (_isOnePart) return 1;
  ZEODisjointSets parts = JoinTriangles([](int) { return true; });
  int count = 0;
  for (int triangle = 0; triangle < GetNbTriangles(); ++triangle) count += parts.Find(triangle) == triangle;
  return count;
}

std::vector<int> ZEOPolyMeshBars::FindParts(std::span<const int> values) const {
  return JoinTriangles([&](int half) {
           const int other = _around[half];
           return _around[other] == half && values[TriangleOf(other)] == values[TriangleOf(half)];
         })
      .NumberSets();
}

int ZEOPolyMeshBars::CountAround(int half) const {
  int count = 1;
  for (int other = _around[half]; other != half; other = _around[other]) ++count;
  return count;
}

int ZEOPolyMeshBars::GetOpposite(int half) const {
  // Half-bars are linked in ascending order. The half-bar has a rank among those of its direction; the opposite one has
  // the same rank among the others.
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
