#include "VoxelSurface.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <tuple>
#include <utility>

namespace {

using Key = std::uint64_t;

Key GetKey(const LatticePoint& p) { return Key(p.x) << 40 | Key(p.y) << 20 | Key(p.z); }
LatticePoint GetPoint(Key key) {
  constexpr Key Mask = (1 << 20) - 1;
  return {int(key >> 40), int(key >> 20 & Mask), int(key & Mask)};
}

// Runs visit(from, to, list) on parts of 0 to count, and puts the lists behind each other in the order of the parts.
template <class T, class Visit>
std::vector<T> Gather(std::size_t count, Visit&& visit) {
  constexpr std::size_t Part = 4096;
  std::vector<std::vector<T>> lists((count + Part - 1) / Part);
  tbb::parallel_for(std::size_t(0), lists.size(),
                    [&](std::size_t k) { visit(k * Part, std::min(count, (k + 1) * Part), lists[k]); });
  std::vector<T> all;
  std::size_t size = 0;
  for (const auto& list : lists) size += list.size();
  all.reserve(size);
  for (const auto& list : lists) all.insert(all.end(), list.begin(), list.end());
  return all;
}

template <class T>
void SortOnce(std::vector<T>& list) {
  tbb::parallel_sort(list.begin(), list.end());
  list.erase(std::unique(list.begin(), list.end()), list.end());
}

// The lattice points of all tetrahedra with their distances, each computed once.
class Lattice {
 public:
  Lattice(const VoxelTree& tree, const std::vector<VoxelTree::Cell>& cells, const DistanceField& field) {
    using Guess = std::pair<Key, int>;  // Its triangle is a good first guess.
    auto guesses = Gather<Guess>(cells.size(), [&](std::size_t from, std::size_t to, std::vector<Guess>& list) {
      std::vector<VoxelTree::Tetrahedron> tetrahedra;
      for (; from < to; ++from) {
        const std::size_t first = list.size();
        tree.GetTetrahedra(cells[from], tetrahedra);
        for (const auto& tetrahedron : tetrahedra) {
          for (const LatticePoint& p : tetrahedron) list.emplace_back(GetKey(p), cells[from].triangle);
        }
        std::sort(list.begin() + first, list.end());
        list.erase(std::unique(list.begin() + first, list.end()), list.end());
      }
    });
    tbb::parallel_sort(guesses.begin(), guesses.end());
    const auto isSamePoint = [](const Guess& a, const Guess& b) { return a.first == b.first; };
    guesses.erase(std::unique(guesses.begin(), guesses.end(), isSamePoint), guesses.end());

    _keys.resize(guesses.size());
    _distances.resize(guesses.size());
    _triangles.resize(guesses.size());
    tbb::parallel_for(std::size_t(0), guesses.size(), [&](std::size_t k) {
      std::tie(_keys[k], _triangles[k]) = guesses[k];
      _distances[k] = field.GetDistance(tree.GetPosition(GetPoint(_keys[k])), _triangles[k]);
    });
  }

  int Find(const LatticePoint& point) const {
    return static_cast<int>(std::lower_bound(_keys.begin(), _keys.end(), GetKey(point)) - _keys.begin());
  }
  LatticePoint GetLatticePoint(int k) const { return GetPoint(_keys[k]); }
  double GetDistance(int k) const { return _distances[k]; }
  int GetTriangle(int k) const { return _triangles[k]; }

 private:
  std::vector<Key> _keys;  // Ascending.
  std::vector<double> _distances;
  std::vector<int> _triangles;
};

// A point of the surface by the bar on which it lies: the lattice point beyond the offset, then the one before it.
Key GetBar(int far, int near) { return Key(far) << 32 | Key(near); }

using BarTriangle = std::array<Key, 3>;

// What the surface cuts out of a tetrahedron of positive orientation.
void Cut(const std::array<int, 4>& corner, const std::array<bool, 4>& isFar, std::vector<BarTriangle>& triangles) {
  // The near corners first, the orientation kept.
  std::array<int, 4> order;
  int count = 0, nbNear = 0, nbInversions = 0;
  for (int k = 0; k < 4; ++k) {
    if (!isFar[k]) order[count++] = k;
  }
  nbNear = count;
  if (nbNear == 0 || nbNear == 4) return;
  for (int k = 0; k < 4; ++k) {
    if (isFar[k]) order[count++] = k;
  }
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < i; ++j) nbInversions += order[j] > order[i];
  }
  if (nbInversions % 2) nbNear == 3 ? std::swap(order[0], order[1]) : std::swap(order[2], order[3]);

  const auto bar = [&](int near, int far) { return GetBar(corner[order[far]], corner[order[near]]); };
  if (nbNear == 1) triangles.push_back({bar(0, 1), bar(0, 2), bar(0, 3)});
  if (nbNear == 3) triangles.push_back({bar(0, 3), bar(1, 3), bar(2, 3)});
  if (nbNear == 2) {
    triangles.push_back({bar(0, 2), bar(0, 3), bar(1, 3)});
    triangles.push_back({bar(0, 2), bar(1, 3), bar(1, 2)});
  }
}

// The place on the bar with the true distance, by regula falsi (Illinois). It stays off the ends, so that no triangle
// collapses. `triangle` is then near it.
ZEOMathPoint FindCrossing(const VoxelTree& tree, const Lattice& lattice, const DistanceField& field, double offset,
                          Key bar, int& triangle) {
  constexpr int MaxSteps = 10;
  constexpr double OffEnds = 0.001, Exact = 0.01;
  const int far = static_cast<int>(bar >> 32), near = static_cast<int>(bar & 0xffffffff);
  const ZEOMathPoint end = tree.GetPosition(lattice.GetLatticePoint(far));
  const ZEOMathPoint start = tree.GetPosition(lattice.GetLatticePoint(near));
  // The near end may lie on the other side of the mesh.
  const ZEOMathVector fromMesh = end - field.GetPlace(end, lattice.GetTriangle(far));
  const bool isBeyond =
      lattice.GetDistance(near) >= offset || fromMesh * (start - field.GetPlace(start, lattice.GetTriangle(near))) < 0;
  double low = 0, high = 1;
  double atLow = (isBeyond ? -1 : 1) * lattice.GetDistance(near) - offset, atHigh = lattice.GetDistance(far) - offset;
  triangle = lattice.GetTriangle(far);
  double share = 1;
  for (int step = 0, side = 0; step < MaxSteps && atHigh > atLow; ++step) {
    share = low + (high - low) * -atLow / (atHigh - atLow);
    const double value = field.GetDistance(start + share * (end - start), triangle) - offset;
    if (std::abs(value) <= Exact * tree.GetVoxelSize()) break;
    if (value < 0) {
      low = share;
      atLow = value;
      if (side < 0) atHigh /= 2;
    } else {
      high = share;
      atHigh = value;
      if (side > 0) atLow /= 2;
    }
    side = value < 0 ? -1 : 1;
  }
  return start + std::clamp(share, OffEnds, 1 - OffEnds) * (end - start);
}

}  // namespace

std::vector<int> VoxelSurface::Compact() {
  std::vector<int> staying, moved(points.size(), -1);
  for (int t = 0; t < std::ssize(corners); ++t) {
    if (corners[t][0] >= 0) staying.push_back(t);
  }
  VoxelSurface rest;
  for (const int t : staying) {
    std::array<int, 3>& corner = rest.corners.emplace_back(corners[t]);
    for (int& point : corner) {
      if (moved[point] < 0) {
        moved[point] = static_cast<int>(rest.points.size());
        rest.points.push_back(points[point]);
        rest.nearest.push_back(nearest[point]);
      }
      point = moved[point];
    }
  }
  *this = std::move(rest);
  return staying;
}

VoxelSurface FindVoxelSurface(const VoxelTree& tree, const DistanceField& field, double offset) {
  const std::vector<VoxelTree::Cell> cells = tree.GetCells();
  const Lattice lattice(tree, cells, field);

  const auto cut = [&](const VoxelTree::Cell& cell, const VoxelTree::Tetrahedron& tetrahedron,
                       std::vector<BarTriangle>& list) {
    std::array<int, 4> corner;
    std::array<bool, 4> isFar, isBefore;
    for (int k = 0; k < 4; ++k) {
      corner[k] = lattice.Find(tetrahedron[k]);
      isFar[k] = lattice.GetDistance(corner[k]) >= offset;
      isBefore[k] = cell.isFlat && field.IsBefore(cell.triangle, tree.GetPosition(tetrahedron[k]));
    }
    if (!cell.isFlat) {
      Cut(corner, isFar, list);
      return;
    }
    for (const bool before : {true, false}) {
      if (tree.GetSide() == (before ? OffsetSide::Inside : OffsetSide::Outside)) continue;
      std::array<bool, 4> isFarThere;
      for (int k = 0; k < 4; ++k) isFarThere[k] = isFar[k] && isBefore[k] == before;
      Cut(corner, isFarThere, list);
    }
  };
  const auto triangles =
      Gather<BarTriangle>(cells.size(), [&](std::size_t from, std::size_t to, std::vector<BarTriangle>& list) {
        std::vector<VoxelTree::Tetrahedron> tetrahedra;
        for (; from < to; ++from) {
          tree.GetTetrahedra(cells[from], tetrahedra);
          for (const auto& tetrahedron : tetrahedra) cut(cells[from], tetrahedron, list);
        }
      });

  std::vector<Key> bars;
  bars.reserve(3 * triangles.size());
  for (const BarTriangle& triangle : triangles) bars.insert(bars.end(), triangle.begin(), triangle.end());
  SortOnce(bars);

  VoxelSurface surface;
  surface.points.resize(bars.size());
  surface.nearest.resize(bars.size());
  tbb::parallel_for(std::size_t(0), bars.size(), [&](std::size_t k) {
    surface.points[k] = FindCrossing(tree, lattice, field, offset, bars[k], surface.nearest[k]);
  });
  surface.corners.resize(triangles.size());
  tbb::parallel_for(std::size_t(0), triangles.size(), [&](std::size_t t) {
    for (int k = 0; k < 3; ++k) {
      const auto found = std::lower_bound(bars.begin(), bars.end(), triangles[t][k]);
      surface.corners[t][k] = static_cast<int>(found - bars.begin());
    }
  });
  return surface;
}
