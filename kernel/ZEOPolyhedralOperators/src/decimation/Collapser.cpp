#include "Collapser.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace Decimation {

using Distance = ZEOPolyMathGeoDistanceUtil;

namespace {

// Returns the squared height of a triangle over its longest side.
double GetSquareHeight(const ZEOMathVector& ab, const ZEOMathVector& ac) {
  const double longest = std::max({ab.SquareNorm(), ac.SquareNorm(), (ac - ab).SquareNorm()});
  return longest > 0 ? (ab ^ ac).SquareNorm() / longest : 0;
}

}  // namespace

// Each round processes the cheaper half of the points. A point that can't be collapsed is tried again once a neighbour
// has changed. One that has absorbed many others waits for the next round. Otherwise it would be moved on along an edge
// and collect thousands of triangles.
void Collapser::Run(std::vector<int> active) {
  constexpr int MaxRefusals = 3, ManyJoined = 256;
  constexpr std::size_t Many = 4096;
  std::vector<Candidate> round;
  while (!active.empty()) {
    if (active.size() > Many) ZEOBarOfRun::CheckForCancel();
    round.clear();
    for (const int point : active) {
      _shared.hadTurn[point] = FindCandidates(point);
      _shared.nbJoined[point] = 0;
      if (_shared.hadTurn[point] && !_candidates.empty()) round.push_back(_candidates.front());
    }
    const auto half = round.begin() + (round.size() + 1) / 2;
    std::nth_element(round.begin(), half, round.end());
    std::sort(round.begin(), half);
    active.clear();
    for (auto turn = round.begin(); turn != half; ++turn) {
      if (_shared.nbJoined[turn->from] >= ManyJoined) {
        active.push_back(turn->from);
        continue;
      }
      if (!TryToCollapse(turn->from)) {
        ++_shared.refusals[turn->from];
        _shared.isSettled[turn->from] = _isSettled;
        continue;
      }
      _shared.isRemovable[turn->from] = 0;
      for (const Wing& wing : _wings) {
        for (const int point : wing.points) {
          _shared.isSettled[point] = 0;
          if (_shared.isRemovable[point] && _shared.refusals[point] > 0 && _shared.refusals[point] < MaxRefusals)
            active.push_back(point);
        }
      }
    }
    for (auto rest = half; rest != round.end(); ++rest) active.push_back(rest->from);
    std::erase_if(active, [this](int point) { return !_shared.isRemovable[point]; });
    std::ranges::sort(active);
    active.erase(std::unique(active.begin(), active.end()), active.end());
  }
}

bool Collapser::TryToCollapse(int point) {
  constexpr std::size_t NbTrials = 3;
  _isSettled = true;
  if (!FindCandidates(point)) return false;
  GatherWings(point, _wings);
  for (std::size_t k = 0; k < std::min(_candidates.size(), NbTrials); ++k) {
    if (Collapse(point, _candidates[k].to)) return true;
  }
  return false;
}

// Finds the neighbours into which the point may be merged, the cheapest first.
bool Collapser::FindCandidates(int point) {
  _candidates.clear();
  const auto add = [&](int to) {
    const ZEOMathPoint& place = _mesh.position[to];
    const double length = (place - _mesh.position[point]).SquareNorm();
    _candidates.push_back(
        {_shared.quadric[point].Evaluate(place - _shared.origin) + _shared.lengthWeight * length, point, to});
  };
  const bool isOnEdge = _shared.before[point] >= 0;
  const int stamp = ++_stamp;
  for (int c = _shared.first[point]; c >= 0; c = _shared.next[c]) {
    const int t = c / 3;
    if (_shared.IsRemoved(t)) continue;
    for (const int k : {(c + 1) % 3, (c + 2) % 3}) {
      const int to = _shared.PointAt(t, k);
      if (!IsInPart(to)) return false;
      if (!isOnEdge && std::exchange(_shared.mark[to], stamp) != stamp) add(to);
    }
  }
  if (isOnEdge) {
    add(_shared.before[point]);
    if (_shared.behind[point] != _shared.before[point]) add(_shared.behind[point]);
  }
  std::ranges::sort(_candidates, [](const Candidate& a, const Candidate& b) {
    return a.cost != b.cost ? a.cost < b.cost : a.to < b.to;
  });
  return true;
}

void Collapser::GatherWings(int point, std::vector<Wing>& wings) {
  wings.clear();
  for (int* link = &_shared.first[point]; *link >= 0;) {
    const int c = *link, t = c / 3, k = c % 3;
    if (_shared.IsRemoved(t)) {
      *link = _shared.next[c];
      continue;
    }
    const std::array<int, 3>& corner = _mesh.corner[t];
    Wing& wing = wings.emplace_back();
    wing.triangle = t;
    wing.vertex = corner[k];
    for (int side = 0; side < 2; ++side) {
      wing.others[side] = corner[(k + 1 + side) % 3];
      wing.points[side] = _mesh.pointOf[wing.others[side]];
    }
    link = &_shared.next[c];
  }
}

bool Collapser::Collapse(int from, int to) {
  if (!KeepsManifold(from, to) || !KeepsShape(to) || !KeepsDistance(to)) return false;
  Commit(from, to);
  return true;
}

// The mesh stays manifold if the point and its neighbour have no common neighbours except the tips of the triangles
// between them, and no triangle appears twice.
bool Collapser::KeepsManifold(int from, int to) { return SortWings(to) && MeetsOnlyAtTips(from, to); }

// Separates the triangles that stay from those between the point and its neighbour, which are removed. The latter
// determine into which vertex each vertex at the point is merged. Returns false if that is ambiguous or missing for one
// of them.
bool Collapser::SortWings(int to) {
  _staying.clear();
  _vertexTo.clear();
  _neighbour = ++_stamp;
  _tip = ++_stamp;
  for (const Wing& wing : _wings) {
    for (const int point : wing.points) _shared.mark[point] = _neighbour;
  }
  for (std::size_t k = 0; k < _wings.size(); ++k) {
    const Wing& wing = _wings[k];
    const int side = wing.points[0] == to ? 0 : wing.points[1] == to ? 1 : -1;
    if (side < 0) {
      _staying.push_back(static_cast<int>(k));
      continue;
    }
    _shared.mark[wing.points[1 - side]] = _tip;
    const std::pair<int, int> pair(wing.vertex, wing.others[side]);
    const auto found = std::ranges::find(_vertexTo, wing.vertex, &std::pair<int, int>::first);
    if (found == _vertexTo.end()) {
      _vertexTo.push_back(pair);
    } else if (*found != pair) {
      return false;
    }
  }
  if (_staying.empty() || _vertexTo.empty()) return false;
  // On a face that doesn't contain the bar, the point can't be merged along it.
  return std::ranges::all_of(_staying, [this](int k) {
    return std::ranges::find(_vertexTo, _wings[k].vertex, &std::pair<int, int>::first) != _vertexTo.end();
  });
}

bool Collapser::MeetsOnlyAtTips(int from, int to) {
  GatherWings(to, _others);
  for (const Wing& other : _others) {
    bool isBeside = false;
    for (const int point : other.points) {
      if (point != from && IsInPart(point) && _shared.mark[point] == _neighbour) return false;
      isBeside = isBeside || point == from;
    }
    if (isBeside || !IsInPart(other.points[0]) || !IsInPart(other.points[1])) continue;
    if (_shared.mark[other.points[0]] != _tip || _shared.mark[other.points[1]] != _tip) continue;
    for (const int k : _staying) {
      const auto& [a, b] = _wings[k].points;
      if ((a == other.points[0] && b == other.points[1]) || (a == other.points[1] && b == other.points[0]))
        return false;
    }
  }
  return true;
}

// Returns the smallest squared height allowed for new triangles.
double Collapser::GetLeastSquareHeight() const {
  double least = _shared.leastHeight * _shared.leastHeight;
  for (const Wing& wing : _wings) {
    if (least == 0) break;
    const ZEOMathPoint& present = PlaceOf(wing.vertex);
    least = std::min(
        least, GetSquareHeight(_mesh.position[wing.points[0]] - present, _mesh.position[wing.points[1]] - present));
  }
  return least;
}

bool Collapser::KeepsShape(int to) {
  const ZEOMathPoint& target = _mesh.position[to];
  const double leastSquareHeight = GetLeastSquareHeight();
  for (const int k : _staying) {
    Wing& wing = _wings[k];
    const ZEOMathPoint &a = _mesh.position[wing.points[0]], &b = _mesh.position[wing.points[1]];
    wing.sides[0] = a - target;
    wing.sides[1] = b - target;
    wing.normal = wing.sides[0] ^ wing.sides[1];
    const double square = wing.normal.SquareNorm(),
                 longest = std::max(wing.sides[0].SquareNorm(), wing.sides[1].SquareNorm());
    if (square <= 1e-12 * longest * longest) return false;
    wing.normal = wing.normal / std::sqrt(square);
    const double cosine = wing.normal * _shared.normal[wing.triangle];
    if (cosine < _leastCosine) {
      if (cosine > 0) _isSettled = false;
      return false;
    }
    if (leastSquareHeight > 0 && GetSquareHeight(wing.sides[0], wing.sides[1]) < leastSquareHeight) return false;
  }
  return true;
}

// Assigns every old vertex of the triangles around the point to the nearest new triangle.
bool Collapser::KeepsDistance(int to) {
  const ZEOMathPoint& target = _mesh.position[to];
  _moves.clear();
  bool isNear = true;
  for (std::size_t k = 0; k < _wings.size() && isNear; ++k) {
    const int t = _wings[k].triangle;
    for (int old = _shared.firstOld[t]; old >= 0 && isNear; old = _shared.nextOld[old]) {
      Move move{old, static_cast<int>(k), 0};
      isNear = FindNearest(old, _mesh.face[t], target, move);
      _shared.moveOf[old] = static_cast<int>(_moves.size());
      _moves.push_back(move);
    }
  }
  if (isNear && !_shared.barStart.empty() && !KeepsOldBars(target)) isNear = _isSettled = false;
  for (const Move& move : _moves) _shared.moveOf[move.vertex] = -1;
  return isNear;
}

bool Collapser::FindNearest(int vertex, int face, const ZEOMathPoint& target, Move& move) const {
  const double deviation = _shared.deviation * _shared.allowance[vertex];
  const double limit = deviation * deviation, enough = 1e-12 * limit;
  double best = HUGE_VAL;
  const ZEOMathPoint& place = PlaceOf(vertex);
  // Starts with the triangle of the vertex: around a point with thousands of triangles, most vertices still lie on that
  // one or on one next to it.
  const std::size_t first = std::ranges::lower_bound(_staying, move.wing) - _staying.begin();
  for (std::size_t i = 0; i < _staying.size() && best > enough; ++i) {
    const int k = _staying[(first + i) % _staying.size()];
    const Wing& wing = _wings[k];
    if (_mesh.face[wing.triangle] != face) continue;
    // The distance to the plane may already be too large.
    const double height = (place - target) * wing.normal;
    if (height * height >= best) continue;
    const double square = Distance::SqDistanceMin_PointTriangle(place, target, wing.sides[0], wing.sides[1]);
    if (square >= best) continue;
    best = square;
    move.wing = k;
    // The vertex is directly above or below the triangle and near enough: no other triangle has to be tested.
    if (square <= limit && square <= 1.0001 * height * height) break;
  }
  move.distance = static_cast<float>(std::sqrt(best));
  return best <= limit;
}

// An old bar may leave the surface between two triangles, so on coarse meshes its ends aren't enough. It is near if its
// ends are and the triangles hardly turn; otherwise it is measured.
bool Collapser::KeepsOldBars(const ZEOMathPoint& target) {
  for (const Move& move : _moves) {
    const ZEOMathPoint& start = PlaceOf(move.vertex);
    const Wing& wingBelow = _wings[move.wing];
    for (int bar = _shared.barStart[move.vertex]; bar < _shared.barStart[move.vertex + 1]; ++bar) {
      const int other = _shared.bars[bar];
      // Data that another part may be changing can't be used.
      if (_part >= 0 && _shared.ownerOf[other] != _part && _shared.ownerOf[other] != -1) return false;
      const int moved = _part >= 0 && _shared.ownerOf[other] < 0 ? -1 : _shared.moveOf[other];
      const Wing* const wing = moved >= 0 ? &_wings[_moves[moved].wing] : nullptr;
      if (wing == &wingBelow || (moved >= 0 && &_moves[moved] < &move && HasBar(other, move.vertex))) continue;
      const int triangle = wing ? wing->triangle : _shared.triangleOf[other];
      const double distance = moved >= 0 ? _moves[moved].distance : _shared.distance[other];
      const ZEOMathVector way = PlaceOf(other) - start;
      const double deviation = _shared.deviation * std::min(_shared.allowance[move.vertex], _shared.allowance[other]);
      const double turn = ((wing ? wing->normal : _shared.normal[triangle]) - wingBelow.normal).Norm();
      if (std::max<double>(move.distance, distance) + 0.25 * way.Norm() * turn <= deviation) continue;
      for (const double share : {0.25, 0.5, 0.75}) {
        const ZEOMathPoint place = start + share * way;
        const double limit = deviation * deviation;
        // Usually one of the triangles at the ends is near enough.
        if (IsNear(place, wingBelow, target, limit)) continue;
        if (wing ? IsNear(place, *wing, target, limit) : IsNear(place, triangle, limit)) continue;
        if (!IsNearNew(place, _mesh.face[triangle], target, limit) && !IsNearOld(place, triangle, limit)) return false;
      }
    }
  }
  return true;
}

// A bar on the border of a face is only listed at one of its ends.
bool Collapser::HasBar(int vertex, int other) const {
  const auto bars = _shared.bars.begin();
  const auto end = bars + _shared.barStart[vertex + 1];
  return std::find(bars + _shared.barStart[vertex], end, other) != end;
}

bool Collapser::IsNear(const ZEOMathPoint& place, const Wing& wing, const ZEOMathPoint& target, double limit) const {
  return Distance::SqDistanceMin_PointTriangle(place, target, wing.sides[0], wing.sides[1]) <= limit;
}

bool Collapser::IsNear(const ZEOMathPoint& place, int triangle, double limit) const {
  const std::array<int, 3>& corner = _mesh.corner[triangle];
  const ZEOMathPoint& a = PlaceOf(corner[0]);
  return Distance::SqDistanceMin_PointTriangle(place, a, PlaceOf(corner[1]) - a, PlaceOf(corner[2]) - a) <= limit;
}

bool Collapser::IsNearNew(const ZEOMathPoint& place, int face, const ZEOMathPoint& target, double limit) const {
  return std::ranges::any_of(_staying, [&](int k) {
    return _mesh.face[_wings[k].triangle] == face && IsNear(place, _wings[k], target, limit);
  });
}

// Returns whether the place is near one of the triangles around this one that aren't about to change. A bar may pass
// over several.
bool Collapser::IsNearOld(const ZEOMathPoint& place, int triangle, double limit) const {
  for (int k = 0; k < 3; ++k) {
    const int point = _shared.PointAt(triangle, k);
    if (!IsInPart(point)) continue;
    for (int c = _shared.first[point]; c >= 0; c = _shared.next[c]) {
      const int t = c / 3;
      if (_shared.IsRemoved(t) || _mesh.face[t] != _mesh.face[triangle]) continue;
      if (std::ranges::find(_wings, t, &Wing::triangle) == _wings.end() && IsNear(place, t, limit)) return true;
    }
  }
  return false;
}

void Collapser::Commit(int from, int to) {
  _history.Begin(from, to);
  for (const Wing& wing : _wings) _shared.firstOld[wing.triangle] = -1;
  for (const Move& move : _moves) {
    const int triangle = _wings[move.wing].triangle;
    _shared.triangleOf[move.vertex] = triangle;
    _shared.distance[move.vertex] = move.distance;
    _shared.nextOld[move.vertex] = std::exchange(_shared.firstOld[triangle], move.vertex);
  }
  for (const int k : _staying) _shared.normal[_wings[k].triangle] = _wings[k].normal;
  // The corners at the point are moved to the neighbour.
  int last = -1;
  for (int c = _shared.first[from]; c >= 0; c = _shared.next[c]) {
    std::array<int, 3>& corner = _mesh.corner[c / 3];
    last = c;
    const bool isBetween = std::ranges::any_of(corner, [&](int vertex) { return _mesh.pointOf[vertex] == to; });
    if (isBetween) {
      _history.Add(c - c % 3, std::exchange(corner[0], -1));
    } else {
      int& vertex = corner[c % 3];
      _history.Add(c, vertex);
      vertex = std::ranges::find(_vertexTo, vertex, &std::pair<int, int>::first)->second;
    }
  }
  _shared.next[last] = _shared.first[to];
  _shared.first[to] = std::exchange(_shared.first[from], -1);
  _shared.quadric[to].Add(_shared.quadric[from]);
  _shared.nbJoined[to] += _shared.nbJoined[from] + 1;

  if (_shared.before[from] < 0) return;
  for (const int point : {_shared.before[from], _shared.behind[from]}) {
    if (_shared.before[point] == from)
      _shared.before[point] = _shared.before[from];
    else if (_shared.behind[point] == from)
      _shared.behind[point] = _shared.behind[from];
  }
}

}  // namespace Decimation
