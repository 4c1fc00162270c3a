#include "VoxelSurface.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <tuple>
#include <utility>

#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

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
    // A lattice point in a cell: the length of the shortest bars there, and a triangle that is a good first guess.
    using Guess = std::tuple<Key, int, int>;
    auto guesses = Gather<Guess>(cells.size(), [&](std::size_t from, std::size_t to, std::vector<Guess>& list) {
      std::vector<VoxelTree::Tetrahedron> tetrahedra;
      for (; from < to; ++from) {
        const std::size_t first = list.size();
        const VoxelTree::Cell& cell = cells[from];
        tree.GetTetrahedra(cell, tetrahedra);
        const int length = cell.isFlat ? 0 : tetrahedra.size() > 6 ? cell.size / 2 : cell.size;
        for (const auto& tetrahedron : tetrahedra) {
          for (const LatticePoint& p : tetrahedron) list.emplace_back(GetKey(p), length, cell.triangle);
        }
        std::sort(list.begin() + first, list.end());
        list.erase(std::unique(list.begin() + first, list.end()), list.end());
      }
    });
    tbb::parallel_sort(guesses.begin(), guesses.end());
    const auto isSamePoint = [](const Guess& a, const Guess& b) { return std::get<0>(a) == std::get<0>(b); };
    guesses.erase(std::unique(guesses.begin(), guesses.end(), isSamePoint), guesses.end());

    _keys.resize(guesses.size());
    _lengths.resize(guesses.size());
    _distances.resize(guesses.size());
    _triangles.resize(guesses.size());
    tbb::parallel_for(std::size_t(0), guesses.size(), [&](std::size_t k) {
      std::tie(_keys[k], _lengths[k], _triangles[k]) = guesses[k];
      _distances[k] = field.GetDistance(tree.GetPosition(GetPoint(_keys[k])), _triangles[k]);
    });
  }

  int Find(const LatticePoint& point) const {
    return static_cast<int>(std::lower_bound(_keys.begin(), _keys.end(), GetKey(point)) - _keys.begin());
  }
  LatticePoint GetLatticePoint(int k) const { return GetPoint(_keys[k]); }
  double GetDistance(int k) const { return _distances[k]; }
  int GetTriangle(int k) const { return _triangles[k]; }
  int GetSize() const { return static_cast<int>(_keys.size()); }
  // Of the shortest bars around the point, in voxels; 0 where the mesh passes.
  int GetLength(int k) const { return _lengths[k]; }

 private:
  std::vector<Key> _keys;  // Ascending.
  std::vector<int> _lengths;
  std::vector<double> _distances;
  std::vector<int> _triangles;
};

// Looks up each lattice point of a cell once: its tetrahedra share them.
class CornersOfCell {
 public:
  CornersOfCell(const Lattice& lattice, const VoxelTree::Cell& cell) : _lattice(lattice), _cell(cell) {
    _known.fill(-1);
  }
  int Find(const LatticePoint& point) {
    const auto getHalves = [this](int length) { return 2 * length / _cell.size; };
    const LatticePoint& low = _cell.low;
    int& known = _known[getHalves(point.x - low.x) + 3 * getHalves(point.y - low.y) + 9 * getHalves(point.z - low.z)];
    if (known < 0) known = _lattice.Find(point);
    return known;
  }

 private:
  const Lattice& _lattice;
  const VoxelTree::Cell& _cell;
  std::array<int, 27> _known;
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

// The points at which the triangles don't make one closed fan.
std::vector<char> FindPinchedPoints(const std::vector<std::array<int, 3>>& corners, std::size_t nbPoints) {
  const ZEOPolyMeshBars bars(corners);
  std::vector<int> count(nbPoints), start(nbPoints);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    ++count[bars.GetStart(half)];
    start[bars.GetStart(half)] = half;
  }
  std::vector<char> isPinched(nbPoints);
  tbb::parallel_for(std::size_t(0), nbPoints, [&](std::size_t point) {
    if (count[point] == 0) return;
    int half = start[point], nbInFan = 0;
    do {
      const int last = ZEOPolyMeshBars::Next(ZEOPolyMeshBars::Next(half));
      half = bars.CountAround(last) == 2 ? bars.GetOpposite(last) : -1;
      ++nbInFan;
    } while (half >= 0 && half != start[point]);
    isPinched[point] = half < 0 || nbInFan < 3 || nbInFan != count[point];
  });
  return isPinched;
}

// Joins all points on the bars of a lattice point that lies near the surface, as if it had moved there. It moves so
// little that no tetrahedron turns over; so the surface still doesn't pass through itself.
class PointJoiner {
 public:
  PointJoiner(const VoxelTree& tree, const Lattice& lattice, const DistanceField& field, const std::vector<Key>& bars,
              VoxelSurface& surface)
      : _bars(bars), _surface(surface), _nearest(lattice.GetSize()) {
    constexpr double Reach = 0.25, LeastCosine = 0.7;
    constexpr int MaxLength = 2;  // Large triangles already lie as far off the distance as they may.
    std::vector<ZEOMathVector> direction(lattice.GetSize());  // Away from the mesh.
    tbb::parallel_for(0, lattice.GetSize(), [&](int k) {
      const ZEOMathPoint place = tree.GetPosition(lattice.GetLatticePoint(k));
      const ZEOMathVector away = place - field.GetPlace(place, lattice.GetTriangle(k));
      direction[k] = away / std::max(away.Norm(), 1e-100);
    });
    for (int point = 0; point < std::ssize(bars); ++point) {
      for (const int end : GetEnds(point)) {
        const double distance = surface.points[point].DistanceTo(tree.GetPosition(lattice.GetLatticePoint(end)));
        if (lattice.GetLength(end) > MaxLength) continue;
        if (distance >= Reach * tree.GetVoxelSize() * lattice.GetLength(end)) continue;
        if (distance < _nearest[end].distance) _nearest[end] = {distance, point};
      }
    }
    // Sharp edges of the surface would be cut off.
    for (const auto& [a, b, c] : surface.corners) {
      const std::array<int, 2> ends[] = {GetEnds(a), GetEnds(b), GetEnds(c)};
      const ZEOMathVector& first = direction[ends[0][0]];
      const bool isFlat = std::ranges::all_of(ends, [&](const std::array<int, 2>& pair) {
        return direction[pair[0]] * first >= LeastCosine && direction[pair[1]] * first >= LeastCosine;
      });
      if (isFlat) continue;
      for (const auto& [far, near] : ends) _nearest[far].point = _nearest[near].point = -1;
    }
    // Of two on one bar the nearer one moves.
    std::vector<int> staying;
    for (int point = 0; point < std::ssize(bars); ++point) {
      const auto [far, near] = GetEnds(point);
      if (_nearest[far].point < 0 || _nearest[near].point < 0) continue;
      staying.push_back(_nearest[far].distance <= _nearest[near].distance ? near : far);
    }
    for (const int end : staying) _nearest[end].point = -1;
  }

  void Run() {
    std::vector<std::array<int, 3>> joined;
    do joined = GetJoined();
    while (TakeBack(FindPinchedPoints(joined, _surface.points.size())));
    _surface.corners = std::move(joined);
    _surface.Compact();
  }

 private:
  struct Nearest {
    double distance = HUGE_VAL;
    int point = -1;
  };

  std::array<int, 2> GetEnds(int point) const { return {int(_bars[point] >> 32), int(_bars[point] & 0xffffffff)}; }
  int GetTarget(int point) const {
    const auto [far, near] = GetEnds(point);
    return _nearest[far].point >= 0 ? _nearest[far].point : _nearest[near].point >= 0 ? _nearest[near].point : point;
  }

  std::vector<std::array<int, 3>> GetJoined() const {
    std::vector<std::array<int, 3>> joined;
    for (const auto& [a, b, c] : _surface.corners) {
      const std::array<int, 3> corner = {GetTarget(a), GetTarget(b), GetTarget(c)};
      if (corner[0] != corner[1] && corner[1] != corner[2] && corner[2] != corner[0]) joined.push_back(corner);
    }
    return joined;
  }

  // Thin sheets and necks would close: around them nothing is joined. No when there is nothing to take back.
  bool TakeBack(const std::vector<char>& isPinched) {
    std::vector<int> ends;
    for (const auto& corner : _surface.corners) {
      if (std::ranges::none_of(corner, [&](int point) { return isPinched[GetTarget(point)]; })) continue;
      for (const int point : corner) {
        for (const int end : GetEnds(point)) {
          if (_nearest[end].point >= 0) ends.push_back(end);
        }
      }
    }
    for (const int end : ends) _nearest[end].point = -1;
    return !ends.empty();
  }

  const std::vector<Key>& _bars;
  VoxelSurface& _surface;
  std::vector<Nearest> _nearest;  // By lattice point: the point to which it moves, if it does.
};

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

VoxelSurface FindVoxelSurface(const VoxelTree& tree, const DistanceField& field, double offset, bool isJoined) {
  const std::vector<VoxelTree::Cell> cells = tree.GetCells();
  const Lattice lattice(tree, cells, field);

  const auto cut = [&](const VoxelTree::Cell& cell, const VoxelTree::Tetrahedron& tetrahedron, CornersOfCell& corners,
                       std::vector<BarTriangle>& list) {
    std::array<int, 4> corner;
    std::array<bool, 4> isFar, isBefore;
    for (int k = 0; k < 4; ++k) {
      corner[k] = corners.Find(tetrahedron[k]);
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
          CornersOfCell corners(lattice, cells[from]);
          for (const auto& tetrahedron : tetrahedra) cut(cells[from], tetrahedron, corners, list);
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
  if (isJoined) PointJoiner(tree, lattice, field, bars, surface).Run();
  return surface;
}
