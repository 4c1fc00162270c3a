#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <utility>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

// Constrained Delaunay triangulation of the inside of a triangle or convex quadrangle, by insertion and flips: point by
// point and bar by bar. Used by the arrangement of meshes and by the polygon tools. It creates no points itself.
//
// Points are numbers from 0 that the caller chooses. `Plane` provides two functions for them:
//   int Turn(int a, int b, int c)                 exact: 1 counter-clockwise, -1 clockwise, 0 collinear
//   bool IsInCircle(int a, int b, int c, int d)   whether d lies inside the circle of a, b, c
//
// `IsInCircle` only shapes the triangles, so it may be rounded, but must return false in doubt. If it is exact, a
// constant HasExactCircles in `Plane` saves a check.
//
// If a face is cut many times, lay each bar right after inserting its ends, in a shuffled but fixed order.
template <class Plane>
class ZEOPolyTriangulator {
 public:
  // Bar k runs from vertex k to the next one. The size of 32 bytes makes indexing faster.
  struct alignas(16) Triangle {
    std::array<int, 3> vertex;     // counter-clockwise
    std::array<int, 3> neighbour;  // triangle beyond bar k, -1 at the outline
    std::array<bool, 3> fixed;     // whether bar k was laid, or is part of the outline
  };

  // Restarts with one counter-clockwise triangle, which must contain all points.
  void Start(Plane& plane, int nbPoints, int a, int b, int c) {
    _plane = &plane;
    _random = 1;
    _last = 0;
    _triangles.reserve(2 * std::size_t(nbPoints));
    _triangles.assign(1, {{a, b, c}, {-1, -1, -1}, {true, true, true}});
    _triangleOf.assign(nbPoints, -1);
    _triangleOf[a] = _triangleOf[b] = _triangleOf[c] = 0;
  }
  // Restarts with a convex quadrangle, which must contain all points.
  void Start(Plane& plane, int nbPoints, int a, int b, int c, int d) {
    Start(plane, nbPoints, a, b, c);
    _triangles.resize(2);
    SetTriangle(0, a, b, c, {-1, true}, {-1, true}, {1});
    SetTriangle(1, c, d, a, {-1, true}, {-1, true}, {0});
  }

  // Returns the point that is at this position: the point itself, or one that was inserted there before.
  int Insert(int point) {
    if (_triangleOf[point] >= 0) return point;
    const Place place = Locate(point);
    if (place.kind == Place::AtVertex) return _triangles[place.triangle].vertex[place.k];
    if (place.kind == Place::Inside)
      SplitTriangle(place.triangle, point);
    else
      SplitBar(place.triangle, place.k, point);
    Legalise();
    return point;
  }

  // Fixes the bar between two inserted points, in pieces if it passes through others. Returns false if a fixed bar
  // crosses it; pieces before that one stay.
  bool Lay(int a, int b) {
    while (a != b) {
      a = LayToNextVertex(a, b);
      if (a < 0) return false;
    }
    return true;
  }

  const ZEOPolyRawVector<Triangle>& GetTriangles() const { return _triangles; }
  bool IsInserted(int point) const { return _triangleOf[point] >= 0; }

  // Numbers the regions between fixed bars from 0, with one entry per triangle. Returns their count.
  int GetRegions(std::vector<int>& region) {
    region.assign(_triangles.size(), -1);
    int count = 0;
    for (std::size_t seed = 0; seed < _triangles.size(); ++seed) {
      if (region[seed] >= 0) continue;
      _open.assign(1, static_cast<int>(seed));
      region[seed] = count;
      while (!_open.empty()) {
        const Triangle& triangle = _triangles[_open.back()];
        _open.pop_back();
        for (int k = 0; k < 3; ++k) {
          const int next = triangle.neighbour[k];
          if (triangle.fixed[k] || next < 0 || region[next] >= 0) continue;
          region[next] = count;
          _open.push_back(next);
        }
      }
      ++count;
    }
    return count;
  }

 private:
  static constexpr bool HasExactCircles = requires { Plane::HasExactCircles; };

  struct Place {
    enum Kind { Inside, OnBar, AtVertex } kind;
    int triangle, k;
  };
  struct Side {
    int triangle = -1, k = 0;
  };
  struct Border {
    int neighbour;
    bool fixed = false;
  };

  static int Next(int k) { return k == 2 ? 0 : k + 1; }
  static int Previous(int k) { return k == 0 ? 2 : k - 1; }

  int IndexOf(int triangle, int vertex) const {
    const auto& corner = _triangles[triangle].vertex;
    return corner[0] == vertex ? 0 : corner[1] == vertex ? 1 : 2;
  }

  // Returns the same bar, as a side of the triangle beyond it.
  Side Opposite(int triangle, int k) const {
    const int beyond = _triangles[triangle].neighbour[k];
    if (beyond < 0) return {};
    return {beyond, IndexOf(beyond, _triangles[triangle].vertex[Next(k)])};
  }

  // Walks towards the point. The side that is tried first is random: with fixed bars, a constant order could walk in
  // circles forever. All sides are tested before one is chosen, because branch prediction would mostly fail here.
  Place Locate(int point) {
    int from = -1;
    for (;;) {
      const Triangle& triangle = _triangles[_last];
      _random = _random * 1664525u + 1013904223u;
      unsigned onBars = 0, beyond = 0;  // sides, as bits
      for (int k = 0; k < 3; ++k) {
        if (from >= 0 && triangle.neighbour[k] == from) continue;
        const int turn = _plane->Turn(triangle.vertex[k], triangle.vertex[Next(k)], point);
        const bool isOutline = triangle.neighbour[k] < 0;
        beyond |= unsigned((turn < 0) & !isOutline) << k;
        onBars |= unsigned((turn == 0) | ((turn < 0) & isOutline)) << k;
      }
      if (beyond) {
        const int first = static_cast<int>((_random >> 16) % 3);
        from = _last;
        _last = triangle.neighbour[(first + std::countr_zero((beyond | beyond << 3) >> first)) % 3];
        continue;
      }
      switch (onBars) {
        case 0:
          return {Place::Inside, _last, 0};
        case 1:
          return {Place::OnBar, _last, 0};
        case 2:
          return {Place::OnBar, _last, 1};
        case 4:
          return {Place::OnBar, _last, 2};
        case 3:
          return {Place::AtVertex, _last, 1};
        case 6:
          return {Place::AtVertex, _last, 2};
        default:
          return {Place::AtVertex, _last, 0};
      }
    }
  }

  void SetTriangle(int t, int a, int b, int c, Border ab, Border bc, Border ca) {
    _triangles[t] = {{a, b, c}, {ab.neighbour, bc.neighbour, ca.neighbour}, {ab.fixed, bc.fixed, ca.fixed}};
    _triangleOf[a] = _triangleOf[b] = _triangleOf[c] = t;
  }
  static Border BorderOf(const Triangle& triangle, int k) { return {triangle.neighbour[k], triangle.fixed[k]}; }

  void Relink(int neighbour, int from, int to) {
    if (neighbour < 0) return;
    for (int& back : _triangles[neighbour].neighbour)
      if (back == from) {
        back = to;
        return;
      }
  }

  void Suspect(int t, int k) { _suspects.push_back(4 * t + k); }

  void SplitTriangle(int t, int p) {
    const int t1 = static_cast<int>(_triangles.size()), t2 = t1 + 1;
    _triangles.resize(_triangles.size() + 2);
    const Triangle& old = _triangles[t];
    const int a = old.vertex[0], b = old.vertex[1], c = old.vertex[2];
    const Border ab = BorderOf(old, 0), bc = BorderOf(old, 1), ca = BorderOf(old, 2);
    SetTriangle(t, a, b, p, ab, {t1}, {t2});
    SetTriangle(t1, b, c, p, bc, {t2}, {t});
    SetTriangle(t2, c, a, p, ca, {t}, {t1});
    Relink(bc.neighbour, t, t1);
    Relink(ca.neighbour, t, t2);
    Suspect(t, 0);
    Suspect(t1, 0);
    Suspect(t2, 0);
  }

  void SplitBar(int t, int k, int p) {
    const Triangle old = _triangles[t];
    const Side other = Opposite(t, k);
    const bool fixed = old.fixed[k];
    const int a = old.vertex[k], b = old.vertex[Next(k)], c = old.vertex[Previous(k)];
    const int t1 = static_cast<int>(_triangles.size());
    const int u = other.triangle, u1 = u < 0 ? -1 : t1 + 1;
    _triangles.resize(_triangles.size() + (u < 0 ? 1 : 2));
    SetTriangle(t, a, p, c, {u1, fixed}, {t1}, BorderOf(old, Previous(k)));
    SetTriangle(t1, p, b, c, {u, fixed}, BorderOf(old, Next(k)), {t});
    Relink(old.neighbour[Next(k)], t, t1);
    Suspect(t, 2);
    Suspect(t1, 1);
    if (u < 0) return;
    const Triangle oldOther = _triangles[u];
    const int d = oldOther.vertex[Previous(other.k)];
    SetTriangle(u, b, p, d, {t1, fixed}, {u1}, BorderOf(oldOther, Previous(other.k)));
    SetTriangle(u1, p, a, d, {t, fixed}, BorderOf(oldOther, Next(other.k)), {u});
    Relink(oldOther.neighbour[Next(other.k)], u, u1);
    Suspect(u, 2);
    Suspect(u1, 1);
  }

  // Flips the bar between two triangles: replaces it by the other diagonal of their quadrangle.
  void Flip(int t, int k) {
    const Side other = Opposite(t, k);
    const int u = other.triangle, j = other.k;
    const Triangle &one = _triangles[t], &two = _triangles[u];
    const int a = one.vertex[k], b = one.vertex[Next(k)], p = one.vertex[Previous(k)], d = two.vertex[Previous(j)];
    const Border pa = BorderOf(one, Previous(k)), bp = BorderOf(one, Next(k));
    const Border ad = BorderOf(two, Next(j)), db = BorderOf(two, Previous(j));
    SetTriangle(t, p, a, d, pa, ad, {u});
    SetTriangle(u, d, b, p, db, bp, {t});
    Relink(ad.neighbour, u, t);
    Relink(bp.neighbour, t, u);
  }

  bool IsConvexAcross(int t, int k) const {
    const Side other = Opposite(t, k);
    const auto& corner = _triangles[t].vertex;
    const int p = corner[Previous(k)], d = _triangles[other.triangle].vertex[Previous(other.k)];
    return _plane->Turn(p, corner[k], d) > 0 && _plane->Turn(d, corner[Next(k)], p) > 0;
  }

  bool IsBetterFlipped(int t, int k) const {
    if (_triangles[t].fixed[k] || _triangles[t].neighbour[k] < 0) return false;
    const Side other = Opposite(t, k);
    const auto& corner = _triangles[t].vertex;
    const int d = _triangles[other.triangle].vertex[Previous(other.k)];
    return _plane->IsInCircle(corner[0], corner[1], corner[2], d) && (HasExactCircles || IsConvexAcross(t, k));
  }

  // Each flip adds a bar at the new point, so this terminates even if circles are tested with rounded positions.
  void Legalise() {
    while (!_suspects.empty()) {
      const int t = _suspects.back() >> 2, k = _suspects.back() & 3;
      _suspects.pop_back();
      if (!IsBetterFlipped(t, k)) continue;
      const int u = _triangles[t].neighbour[k];
      Flip(t, k);
      Suspect(t, 1);
      Suspect(u, 0);
    }
  }

  // Visits the triangles around a vertex, each with the index of the vertex in it, until `visit` returns true. Returns
  // whether it did.
  template <class Visit>
  bool FindAround(int vertex, Visit&& visit) const {
    const int start = _triangleOf[vertex];
    int t = start;
    do {
      const int i = IndexOf(t, vertex);
      if (visit(t, i)) return true;
      t = _triangles[t].neighbour[Previous(i)];
    } while (t >= 0 && t != start);
    if (t == start) return false;
    for (t = _triangles[start].neighbour[IndexOf(start, vertex)]; t >= 0;) {
      const int i = IndexOf(t, vertex);
      if (visit(t, i)) return true;
      t = _triangles[t].neighbour[i];
    }
    return false;
  }

  Side FindBar(int a, int b) const {
    Side found;
    FindAround(a, [&](int t, int i) {
      const auto& corner = _triangles[t].vertex;
      if (corner[Next(i)] == b)
        found = {t, i};
      else if (corner[Previous(i)] == b)
        found = {t, Previous(i)};
      return found.triangle >= 0;
    });
    return found;
  }

  void Fix(Side side) {
    const Side other = Opposite(side.triangle, side.k);
    _triangles[side.triangle].fixed[side.k] = true;
    if (other.triangle >= 0) _triangles[other.triangle].fixed[other.k] = true;
  }

  // Fixes the bars from a towards b up to the next vertex on this line, and returns that vertex; -1 if a fixed bar is
  // in the way.
  int LayToNextVertex(int a, int b) {
    if (const Side bar = FindBar(a, b); bar.triangle >= 0) {
      Fix(bar);
      return b;
    }
    int reached = -1;
    Side crossed;
    FindAround(a, [&](int t, int i) {
      const int next = _triangles[t].vertex[Next(i)], previous = _triangles[t].vertex[Previous(i)];
      const int turnNext = _plane->Turn(a, next, b), turnPrevious = _plane->Turn(a, previous, b);
      if (turnNext < 0 || turnPrevious > 0 || (turnNext == 0 && turnPrevious == 0)) return false;
      if (turnNext == 0 || turnPrevious == 0) {
        Fix({t, turnNext == 0 ? i : Previous(i)});
        reached = turnNext == 0 ? next : previous;
      } else {
        crossed = {t, Next(i)};
      }
      return true;
    });
    if (reached >= 0 || crossed.triangle < 0) return reached;
    return ClearWay(a, b, crossed);
  }

  // Flips the bars between a and the next vertex towards b until none is in the way. `crossed` is the first of them.
  int ClearWay(int a, int b, Side crossed) {
    _crossed.clear();
    int end = -1;
    while (end < 0) {
      const Triangle& triangle = _triangles[crossed.triangle];
      if (triangle.fixed[crossed.k]) return -1;
      _crossed.emplace_back(triangle.vertex[crossed.k], triangle.vertex[Next(crossed.k)]);
      const Side beyond = Opposite(crossed.triangle, crossed.k);
      const int apex = _triangles[beyond.triangle].vertex[Previous(beyond.k)];
      const int turn = apex == b ? 0 : _plane->Turn(a, b, apex);
      if (turn == 0) end = apex;
      // Crossed bars run from the right of the line to its left.
      crossed = {beyond.triangle, turn > 0 ? Next(beyond.k) : Previous(beyond.k)};
    }
    _made.clear();
    for (std::size_t i = 0; i < _crossed.size(); ++i) {
      const auto bar = _crossed[i];
      const Side side = FindBar(bar.first, bar.second);
      if (!IsConvexAcross(side.triangle, side.k)) {
        _crossed.push_back(bar);
        continue;
      }
      Flip(side.triangle, side.k);
      const int p = _triangles[side.triangle].vertex[0], d = _triangles[side.triangle].vertex[2];
      const bool atEnd = p == a || p == end || d == a || d == end;
      if (!atEnd && _plane->Turn(a, end, p) * _plane->Turn(a, end, d) < 0)
        _crossed.emplace_back(p, d);
      else
        _made.emplace_back(p, d);
    }
    Fix(FindBar(a, end));
    ImproveBars();
    return end;
  }

  // A few rounds are enough; more would hardly improve the triangles.
  void ImproveBars() {
    for (int round = 0, flips = 1; round < 4 && flips > 0; ++round) {
      flips = 0;
      for (auto& bar : _made) {
        const Side side = FindBar(bar.first, bar.second);
        if (!IsBetterFlipped(side.triangle, side.k)) continue;
        Flip(side.triangle, side.k);
        bar = {_triangles[side.triangle].vertex[0], _triangles[side.triangle].vertex[2]};
        ++flips;
      }
    }
  }

  Plane* _plane = nullptr;
  ZEOPolyRawVector<Triangle> _triangles;
  std::vector<int> _triangleOf;  // one triangle around each point, -1 if it isn't inserted
  std::vector<int> _suspects;    // bars opposite the new point that have to be checked
  std::vector<std::pair<int, int>> _crossed, _made;
  std::vector<int> _open;  // triangles of a region whose neighbours have to be checked
  int _last = 0;
  unsigned int _random = 1;
};
