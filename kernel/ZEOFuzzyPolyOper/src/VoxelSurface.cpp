#include "VoxelSurface.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <tuple>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"

namespace {

using Key = std::uint64_t;

// Number of cells or triangles per task.
constexpr int BlockSize = 4096;

// Interleaves the bits of the coordinates (Morton order), so that points close in space have close keys.
Key Spread(int coordinate) {
  Key key = coordinate;
  key = (key | key << 32) & 0x1f00000000ffff;
  key = (key | key << 16) & 0x1f0000ff0000ff;
  key = (key | key << 8) & 0x100f00f00f00f00f;
  key = (key | key << 4) & 0x10c30c30c30c30c3;
  return (key | key << 2) & 0x1249249249249249;
}
int Collect(Key key) {
  key &= 0x1249249249249249;
  key = (key | key >> 2) & 0x10c30c30c30c30c3;
  key = (key | key >> 4) & 0x100f00f00f00f00f;
  key = (key | key >> 8) & 0x1f0000ff0000ff;
  key = (key | key >> 16) & 0x1f00000000ffff;
  return static_cast<int>((key | key >> 32) & 0x1fffff);
}
Key GetKey(const LatticePoint& p) { return Spread(p.x) << 2 | Spread(p.y) << 1 | Spread(p.z); }
LatticePoint GetPoint(Key key) { return {Collect(key >> 2), Collect(key >> 1), Collect(key)}; }

template <class T>
void SortOnce(std::vector<T>& list) {
  tbb::parallel_sort(list.begin(), list.end());
  list.erase(std::unique(list.begin(), list.end()), list.end());
}

// A value for each lattice point that the tetrahedra of a cell may have: corners and middles.
template <class T>
class PointsOfCell {
 public:
  PointsOfCell(const VoxelTree::Cell& cell, T value)
      : _low(cell.low), _size(cell.size), _level(std::countr_zero(static_cast<unsigned>(cell.size))) {
    _values.fill(value);
  }
  T& operator[](const LatticePoint& point) {
    const auto getHalves = [this](int length) { return 2 * length >> _level; };
    return _values[getHalves(point.x - _low.x) + 3 * getHalves(point.y - _low.y) + 9 * getHalves(point.z - _low.z)];
  }
  // Calls `visit(point, value)` for each point.
  template <class Visit>
  void ForEach(Visit&& visit) const {
    for (int k = 0; k < std::ssize(_values); ++k) {
      const LatticePoint halves{k % 3, k / 3 % 3, k / 9};
      visit(_low + LatticePoint{halves.x * _size / 2, halves.y * _size / 2, halves.z * _size / 2}, _values[k]);
    }
  }

 private:
  LatticePoint _low;
  int _size, _level;
  std::array<T, 27> _values;
};

// Returns half the smallest distance between two parallel planes that enclose the tetrahedron. If its corners move less
// than this, it isn't inverted.
double GetHalfWidth(const VoxelTree::Tetrahedron& tetrahedron) {
  const auto getSide = [&](int from, int to) {
    const LatticePoint &p = tetrahedron[from], &q = tetrahedron[to];
    return ZEOMathVector(q.x - p.x, q.y - p.y, q.z - p.z);
  };
  const ZEOMathVector ab = getSide(0, 1), ac = getSide(0, 2), ad = getSide(0, 3);
  const ZEOMathVector bc = getSide(1, 2), bd = getSide(1, 3), cd = getSide(2, 3);
  const double largest =
      std::max({(ab ^ ac).SquareNorm(), (ac ^ ad).SquareNorm(), (ad ^ ab).SquareNorm(), (bc ^ bd).SquareNorm(),
                (ab ^ cd).SquareNorm(), (ac ^ bd).SquareNorm(), (ad ^ bc).SquareNorm()});
  return std::abs(ab * (ac ^ ad)) / std::sqrt(largest) / 2;
}

// The lattice points of all tetrahedra with their distances, each computed once.
class Lattice {
 public:
  Lattice(const VoxelTree& tree, const std::vector<VoxelTree::Cell>& cells, const DistanceField& field, double offset)
      : _tree(tree) {
    // A lattice point in a cell: how far it may move there, and a triangle as an initial guess.
    using Guess = std::tuple<Key, float, int>;
    auto guesses =
        Parallel::CollectBlocks<Guess>(cells.size(), BlockSize, [&](int from, int to, std::vector<Guess>& list) {
          std::vector<VoxelTree::Tetrahedron> tetrahedra;
          for (; from < to; ++from) {
            const VoxelTree::Cell& cell = cells[from];
            tree.GetTetrahedra(cell, tetrahedra);
            constexpr float NotThere = -1;
            PointsOfCell<float> reaches(cell, NotThere);
            for (const auto& tetrahedron : tetrahedra) {
              const auto reach = static_cast<float>(cell.flat.IsAny() ? 0 : GetHalfWidth(tetrahedron));
              for (const LatticePoint& p : tetrahedron) {
                float& least = reaches[p];
                least = least == NotThere ? reach : std::min(least, reach);
              }
            }
            reaches.ForEach([&](const LatticePoint& p, float reach) {
              if (reach != NotThere) list.emplace_back(GetKey(p), reach, cell.triangle);
            });
          }
        });
    tbb::parallel_sort(guesses.begin(), guesses.end());
    const auto isSamePoint = [](const Guess& a, const Guess& b) { return std::get<0>(a) == std::get<0>(b); };
    guesses.erase(std::unique(guesses.begin(), guesses.end(), isSamePoint), guesses.end());

    _keys.resize(guesses.size());
    _reaches.resize(guesses.size());
    _distances.resize(guesses.size());
    _triangles.resize(guesses.size());
    Parallel::ForEach(guesses.size(), DistanceField::BlockSize, [&](int k) {
      std::tie(_keys[k], _reaches[k], _triangles[k]) = guesses[k];
      const ZEOMathPoint point = GetPosition(k);
      _distances[k] = point.DistanceTo(field.GetPlace(point, _triangles[k]));
      // Well within the offset, the exact distance isn't needed.
      if (_reaches[k] == 0 || _distances[k] > offset - _reaches[k] * tree.GetVoxelSize()) {
        _distances[k] = field.GetDistance(point, _triangles[k]);
      }
    });
  }

  int GetSize() const { return static_cast<int>(_keys.size()); }
  int Find(const LatticePoint& point) const {
    return static_cast<int>(std::lower_bound(_keys.begin(), _keys.end(), GetKey(point)) - _keys.begin());
  }
  ZEOMathPoint GetPosition(int k) const { return _tree.GetPosition(GetPoint(_keys[k])); }
  double GetDistance(int k) const { return _distances[k]; }
  int GetTriangle(int k) const { return _triangles[k]; }
  // Returns how far the point may move, in voxels, without inverting a tetrahedron, even if all others move, too. It is
  // 0 where the mesh passes through the cell.
  double GetReach(int k) const { return _reaches[k]; }

 private:
  const VoxelTree& _tree;
  std::vector<Key> _keys;  // in ascending order
  std::vector<float> _reaches;
  std::vector<double> _distances;
  std::vector<int> _triangles;
};

// A point of the surface, identified by the bar on which it lies: the lattice point beyond the offset, then the one
// before it. Both are the same for a lattice point that was moved onto the surface.
Key GetBar(int far, int near) { return Key(far) << 32 | Key(near); }
int GetFar(Key bar) { return static_cast<int>(bar >> 32); }
int GetNear(Key bar) { return static_cast<int>(bar & 0xffffffff); }

using BarTriangle = std::array<Key, 3>;
using BarTriangles = Parallel::RawVector<BarTriangle>;

// Adds the triangles in which the surface cuts a tetrahedron of positive orientation (marching tetrahedra).
void Cut(const std::array<int, 4>& corner, const std::array<bool, 4>& isFar, std::vector<BarTriangle>& triangles) {
  // The near corners come first; the orientation is preserved.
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

// Returns the triangles of the surface in all tetrahedra.
BarTriangles CutCells(const VoxelTree& tree, const std::vector<VoxelTree::Cell>& cells, const Lattice& lattice,
                      const DistanceField& field, double offset) {
  // Tetrahedra share their corners, so each corner is looked up only once.
  const auto cut = [&](const VoxelTree::Cell& cell, const VoxelTree::Tetrahedron& tetrahedron,
                       PointsOfCell<int>& numbers, std::vector<BarTriangle>& list) {
    std::array<int, 4> corner;
    std::array<bool, 4> isFar, isBefore;
    for (int k = 0; k < 4; ++k) {
      int& number = numbers[tetrahedron[k]];
      if (number < 0) number = lattice.Find(tetrahedron[k]);
      corner[k] = number;
      isFar[k] = lattice.GetDistance(corner[k]) >= offset;
      isBefore[k] = cell.flat.IsAny() && field.IsBefore(cell.triangle, tree.GetPosition(tetrahedron[k]));
    }
    if (!cell.flat.IsAny()) {
      Cut(corner, isFar, list);
      return;
    }
    for (const bool before : {true, false}) {
      if (!(before ? cell.flat.before : cell.flat.behind)) continue;
      std::array<bool, 4> isFarThere;
      for (int k = 0; k < 4; ++k) isFarThere[k] = isFar[k] && isBefore[k] == before;
      Cut(corner, isFarThere, list);
    }
  };
  return Parallel::CollectBlocks<BarTriangle>(cells.size(), BlockSize,
                                              [&](int from, int to, std::vector<BarTriangle>& list) {
                                                std::vector<VoxelTree::Tetrahedron> tetrahedra;
                                                for (; from < to; ++from) {
                                                  tree.GetTetrahedra(cells[from], tetrahedra);
                                                  PointsOfCell<int> numbers(cells[from], -1);
                                                  for (const auto& tetrahedron : tetrahedra)
                                                    cut(cells[from], tetrahedron, numbers, list);
                                                }
                                              });
}

// Distance from the offset, in voxels, at which one more step without another search is accurate enough.
constexpr double Close = 0.03;

// Finds the point on the bar at the offset distance, by regula falsi (Illinois algorithm). It keeps off the ends, so
// that no triangle degenerates. `triangle` receives a triangle near this point.
ZEOMathPoint FindCrossing(const VoxelTree& tree, const Lattice& lattice, const DistanceField& field, double offset,
                          Key bar, int& triangle) {
  constexpr int MaxSteps = 10;
  constexpr double OffEnds = 0.001;
  const int far = GetFar(bar), near = GetNear(bar);
  const ZEOMathPoint end = lattice.GetPosition(far);
  const ZEOMathPoint start = lattice.GetPosition(near);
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
    if (std::abs(value) <= Close * tree.GetVoxelSize()) {
      share = std::clamp(share - value * (high - low) / (atHigh - atLow), low, high);
      break;
    }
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

// The points of triangles, each once, and the triangles as numbers of their points.
struct Connected {
  explicit Connected(const BarTriangles& triangles) : corners(triangles.size()) {
    points.reserve(3 * triangles.size());
    for (const BarTriangle& triangle : triangles) points.insert(points.end(), triangle.begin(), triangle.end());
    SortOnce(points);
    Parallel::ForEach(triangles.size(), BlockSize, [&](int t) {
      for (int k = 0; k < 3; ++k) {
        const auto found = std::lower_bound(points.begin(), points.end(), triangles[t][k]);
        corners[t][k] = static_cast<int>(found - points.begin());
      }
    });
  }

  std::vector<Key> points;  // in ascending order
  std::vector<std::array<int, 3>> corners;
};

// Marks the points at which the triangles don't form a single closed fan.
std::vector<char> FindPinchedPoints(const Connected& surface) {
  const std::size_t nbPoints = surface.points.size();
  const ZEOPolyMeshBars bars(surface.corners);
  std::vector<int> count(nbPoints), start(nbPoints);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    ++count[bars.GetStart(half)];
    start[bars.GetStart(half)] = half;
  }
  std::vector<char> isPinched(nbPoints);
  Parallel::ForEach(nbPoints, BlockSize, [&](int point) {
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

// Moves lattice points near the surface onto it, and merges the surface points on all their bars into them. This gives
// fewer and rounder triangles. No tetrahedron is inverted, so the surface still doesn't intersect itself.
class PointJoiner {
 public:
  explicit PointJoiner(const Lattice& lattice) : _lattice(lattice), _moved(lattice.GetSize()) {}

  void Move(const DistanceField& field, double offset, double voxelSize, const BarTriangles& triangles) {
    std::vector<ZEOMathVector> direction(_moved.size());  // away from the mesh
    Parallel::ForEach(_lattice.GetSize(), BlockSize, [&](int k) {
      const ZEOMathPoint place = _lattice.GetPosition(k);
      const ZEOMathVector away = place - field.GetPlace(place, _lattice.GetTriangle(k));
      direction[k] = away / std::max(away.Norm(), 1e-100);
      _moved[k] = Move(field, offset, voxelSize, k);
    });
    // Edges of the surface are cut off by triangles whose corners lie half a voxel beside them. Where that would remove
    // more than decimation may, the lattice points aren't moved.
    constexpr double HalfVoxel = 0.5, MostCutOff = 0.2;
    constexpr double LeastCosine = 1 - 2 * (MostCutOff / HalfVoxel) * (MostCutOff / HalfVoxel);
    const auto atEdges =
        Parallel::CollectBlocks<int>(triangles.size(), BlockSize, [&](int from, int to, std::vector<int>& list) {
          for (; from < to; ++from) {
            std::array<int, 6> ends;
            for (int k = 0; k < 3; ++k) {
              ends[2 * k] = GetFar(triangles[from][k]);
              ends[2 * k + 1] = GetNear(triangles[from][k]);
            }
            const bool isSharp =
                std::ranges::any_of(ends, [&](int end) { return direction[end] * direction[ends[0]] < LeastCosine; });
            if (isSharp) list.insert(list.end(), ends.begin(), ends.end());
          }
        });
    for (const int end : atEdges) _moved[end].isOnSurface = false;
  }

  // Returns the new position of a lattice point, and a triangle near it.
  std::pair<ZEOMathPoint, int> GetPlace(int k) const { return {_moved[k].position, _moved[k].triangle}; }

  // Returns the triangles with merged points, without those that degenerate.
  BarTriangles Join(const BarTriangles& triangles) const {
    return Parallel::CollectBlocks<BarTriangle>(
        triangles.size(), BlockSize, [&](int from, int to, std::vector<BarTriangle>& list) {
          for (; from < to; ++from) {
            const auto& [a, b, c] = triangles[from];
            const BarTriangle joined = {GetTarget(a), GetTarget(b), GetTarget(c)};
            if (joined[0] != joined[1] && joined[1] != joined[2] && joined[2] != joined[0]) list.push_back(joined);
          }
        });
  }

  // Undoes moves around thin sheets and necks, which would be closed. Returns false if there was nothing to undo.
  bool TakeBack(const Connected& surface) {
    const std::vector<char> isPinched = FindPinchedPoints(surface);
    bool isAny = false;
    for (const auto& corner : surface.corners) {
      if (std::ranges::none_of(corner, [&](int point) { return isPinched[point]; })) continue;
      for (const int point : corner) {
        for (const int end : {GetFar(surface.points[point]), GetNear(surface.points[point])}) {
          isAny |= std::exchange(_moved[end].isOnSurface, false);
        }
      }
    }
    return isAny;
  }

 private:
  struct Moved {
    bool isOnSurface = false;
    int triangle = 0;
    ZEOMathPoint position;
  };

  Moved Move(const DistanceField& field, double offset, double voxelSize, int k) const {
    const double reach = _lattice.GetReach(k) * voxelSize;
    double distance = _lattice.GetDistance(k);
    if (std::abs(distance - offset) >= reach) return {};
    const ZEOMathPoint start = _lattice.GetPosition(k);
    Moved moved = {true, _lattice.GetTriangle(k), start};
    const auto move = [&] {
      const ZEOMathPoint place = field.GetPlace(moved.position, moved.triangle);
      moved.position = place + offset / distance * (moved.position - place);
    };
    move();
    // Moving towards the mesh, nothing else comes nearer; moving away from it, something may.
    if (distance < offset) {
      distance = field.GetDistance(moved.position, moved.triangle);
      if (std::abs(distance - offset) > Close * voxelSize) return {};
      move();
    }
    moved.isOnSurface = moved.position.SquareDistanceTo(start) < reach * reach;
    return moved;
  }

  Key GetTarget(Key bar) const {
    const int far = GetFar(bar), near = GetNear(bar);
    return _moved[near].isOnSurface ? GetBar(near, near) : _moved[far].isOnSurface ? GetBar(far, far) : bar;
  }

  const Lattice& _lattice;
  std::vector<Moved> _moved;  // by lattice point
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
  const Lattice lattice(tree, cells, field, offset);
  const BarTriangles triangles = CutCells(tree, cells, lattice, field, offset);
  PointJoiner joiner(lattice);
  if (isJoined) joiner.Move(field, offset, tree.GetVoxelSize(), triangles);
  Connected connected(joiner.Join(triangles));
  while (isJoined && joiner.TakeBack(connected)) connected = Connected(joiner.Join(triangles));

  VoxelSurface surface;
  surface.corners = std::move(connected.corners);
  surface.points.resize(connected.points.size());
  surface.nearest.resize(connected.points.size());
  Parallel::ForEach(surface.points.size(), DistanceField::BlockSize, [&](int k) {
    const Key point = connected.points[k];
    if (GetFar(point) == GetNear(point)) {
      std::tie(surface.points[k], surface.nearest[k]) = joiner.GetPlace(GetNear(point));
    } else {
      surface.points[k] = FindCrossing(tree, lattice, field, offset, point, surface.nearest[k]);
    }
  });
  return surface;
}
