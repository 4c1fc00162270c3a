#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

using Distance = ZEOPolyMathGeoDistanceUtil;
using Complex = ZEOPolyMeshComplex;

// ---------------------------------------------------------------------------------------------------------------------
// Edges

// Chooses the points of an edge. Between two kept ones, the old points lie near the new bar.
class EdgeThinner {
 public:
  EdgeThinner(const Complex& mesh, double deviation, double maxAngle)
      : _mesh(mesh), _squareDeviation(deviation * deviation), _maxAngle(maxAngle) {}

  void Choose(const std::vector<int>& edge, std::vector<char>& isKept) const {
    const int last = static_cast<int>(edge.size()) - 1;
    // A closed edge keeps three points.
    const int reach = edge.front() == edge.back() ? std::max(last / 3, 1) : last;
    for (int from = 0; from < last;) {
      isKept[edge[from]] = 1;
      int to = from + 1;
      for (int step = 1; step > 0;) {
        const int farther = std::min({to + step, last, from + reach});
        if (farther > to && IsNear(edge, from, farther)) {
          to = farther;
          step *= 2;
        } else {
          step /= 2;
        }
      }
      from = to;
    }
    isKept[edge[last]] = 1;
  }

 private:
  const ZEOMathPoint& At(const std::vector<int>& edge, int rank) const { return _mesh.position[edge[rank]]; }

  bool IsNear(const std::vector<int>& edge, int from, int to) const {
    double turn = 0;
    for (int k = from + 1; k < to; ++k) {
      if (_mesh.isFixed[edge[k]]) return false;
      if (Distance::SqDistanceMin_PointSegment(At(edge, k), At(edge, from), At(edge, to), 0) > _squareDeviation) {
        return false;
      }
      if (_maxAngle < 0) continue;
      turn += (At(edge, k) - At(edge, k - 1)).GetAngleTo(At(edge, k + 1) - At(edge, k));
      if (turn > _maxAngle) return false;
    }
    return true;
  }

  const Complex& _mesh;
  const double _squareDeviation, _maxAngle;
};

// ---------------------------------------------------------------------------------------------------------------------
// Costs

// The sum of squared distances to planes, as a symmetric form.
struct Quadric {
  double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, x = 0, y = 0, z = 0, one = 0;

  void AddPlane(const ZEOMathVector& n, double d, double weight) {
    const double a = n.GetX(), b = n.GetY(), c = n.GetZ();
    xx += weight * a * a, xy += weight * a * b, xz += weight * a * c;
    yy += weight * b * b, yz += weight * b * c, zz += weight * c * c;
    x += weight * a * d, y += weight * b * d, z += weight * c * d, one += weight * d * d;
  }
  void Add(const Quadric& o) {
    xx += o.xx, xy += o.xy, xz += o.xz, yy += o.yy, yz += o.yz, zz += o.zz;
    x += o.x, y += o.y, z += o.z, one += o.one;
  }
  double Evaluate(const ZEOMathVector& p) const {
    const double a = p.GetX(), b = p.GetY(), c = p.GetZ();
    return a * (a * xx + 2 * (b * xy + c * xz + x)) + b * (b * yy + 2 * (c * yz + y)) + c * (c * zz + 2 * z) + one;
  }
};

// ---------------------------------------------------------------------------------------------------------------------
// Collapses

// What all workers share. In a part of the mesh, a worker changes nothing but triangles whose points all lie in the
// part, their old vertices, and their points.
struct Decimation {
  Decimation(Complex& complex, double maxDeviation, double height, const std::vector<char>& isKept);
  void Run();

  std::vector<int> FindActivePoints(bool all) const;
  int PointAt(int triangle, int corner) const { return mesh.pointOf[mesh.corner[triangle][corner]]; }
  const ZEOMathPoint& PlaceOf(int vertex) const { return mesh.position[mesh.pointOf[vertex]]; }
  bool IsGone(int triangle) const { return mesh.corner[triangle][0] < 0; }

  void LinkCorners();
  void LinkEdges();
  void LinkOldBars();
  void SumQuadrics();
  void Divide(std::span<int> points);
  void FindOwners();

  Complex& mesh;
  const double deviation, leastHeight;

  std::vector<int> first, next;      // Corners 3t + k at each point, as chains, also of triangles that have gone.
  std::vector<int> before, behind;   // On an edge, the neighbours along it; else -1.
  std::vector<char> canGo, hadTurn;  // Of points.
  std::vector<char> refusals;
  ZEOMathPoint origin;           // Of the quadrics: far from the mesh they would be rounded.
  std::vector<Quadric> quadric;  // Of points.
  double lengthWeight = 0;

  // Old vertices: the triangle of each, as chains, and how far it is.
  std::vector<int> triangleOf, firstOld, nextOld;
  std::vector<float> distance;
  std::vector<int> barStart, bars;  // The old neighbours of vertex v stand from barStart[v] on.

  // The parts. An old vertex belongs to the part of its triangle; between parts it belongs to none, -1.
  int nbParts = 0;
  std::vector<int> partOf, ownerOf;

  std::vector<int> mark, moveOf;  // Scratch of the workers: for points, and for old vertices.
};

// Collapses the points of one part, or, with part -1, of the whole mesh.
class Worker {
 public:
  Worker(Decimation& all, int part, double maxTurn)
      : _all(all), _mesh(all.mesh), _part(part), _leastCosine(std::cos(maxTurn)) {}
  void Run(std::vector<int> active);

 private:
  struct Candidate {
    double cost;
    int from, to;
    bool operator<(const Candidate& other) const { return cost != other.cost ? cost < other.cost : from < other.from; }
  };
  // A triangle around a point, with its other two corners in the order of the triangle.
  struct Wing {
    int triangle;
    int vertex;     // At the point.
    int others[2];  // Vertices.
    int points[2];
    // Of the triangle as it will be: the sides from the new corner, and the normal, not normalised.
    ZEOMathVector sides[2], normal;
  };
  // An old vertex that gets another triangle.
  struct Move {
    int vertex, triangle;
    float distance;
  };

  const ZEOMathPoint& PlaceOf(int vertex) const { return _all.PlaceOf(vertex); }
  bool IsInPart(int point) const { return _part < 0 || _all.partOf[point] == _part; }

  void GatherWings(int point, std::vector<Wing>& wings);
  // No for a point beside another part.
  bool FindCandidates(int point);
  bool TryToCollapse(int point);
  bool Collapse(int from, int to);
  bool KeepsManifold(int from, int to);
  double GetLeastSquareHeight() const;
  bool KeepsShape(int to);
  bool KeepsDistance(int to);
  bool FindNearest(int vertex, int face, const ZEOMathPoint& target, Move& move) const;
  bool KeepsOldBars(const ZEOMathPoint& target);
  double MeasureNew(const ZEOMathPoint& place, int face, const ZEOMathPoint& target) const;
  bool IsNearOld(const ZEOMathPoint& place, int triangle, double limit) const;
  void Commit(int from, int to);

  Decimation& _all;
  Complex& _mesh;
  const int _part;
  const double _leastCosine;  // Of the angle by which a triangle may turn.

  // Of the collapse that is tried.
  std::vector<Candidate> _candidates;
  std::vector<Wing> _wings, _others;
  std::vector<int> _staying;                   // Wings that stay, by number.
  std::vector<std::pair<int, int>> _vertexTo;  // Vertices at the point, with those to which they go.
  std::vector<Move> _moves;
  int _stamp = 0;
};

Decimation::Decimation(Complex& complex, double maxDeviation, double height, const std::vector<char>& isKept)
    : mesh(complex), deviation(maxDeviation), leastHeight(height) {
  const std::size_t nbPoints = mesh.position.size();
  canGo.resize(nbPoints);
  for (std::size_t p = 0; p < nbPoints; ++p) canGo[p] = !mesh.isFixed[p] && !isKept[p];
  hadTurn.resize(nbPoints);
  refusals.resize(nbPoints);
  moveOf.assign(mesh.pointOf.size(), -1);
  // Each fills arrays of its own.
  tbb::parallel_invoke([this] { LinkCorners(); }, [this] { LinkEdges(); }, [this] { LinkOldBars(); },
                       [this] { SumQuadrics(); });
}

void Decimation::LinkCorners() {
  const int nbTriangles = static_cast<int>(mesh.corner.size());
  first.assign(mesh.position.size(), -1);
  next.resize(3 * mesh.corner.size());
  triangleOf.assign(mesh.pointOf.size(), -1);
  firstOld.assign(mesh.corner.size(), -1);
  nextOld.assign(mesh.pointOf.size(), -1);
  distance.assign(mesh.pointOf.size(), 0);
  for (int t = 0; t < nbTriangles; ++t) {
    if (IsGone(t)) continue;
    for (int k = 0; k < 3; ++k) {
      const int vertex = mesh.corner[t][k], point = mesh.pointOf[vertex];
      next[3 * t + k] = std::exchange(first[point], 3 * t + k);
      if (triangleOf[vertex] >= 0) continue;
      triangleOf[vertex] = t;
      nextOld[vertex] = std::exchange(firstOld[t], vertex);
    }
  }
}

void Decimation::LinkEdges() {
  before.assign(mesh.position.size(), -1);
  behind.assign(mesh.position.size(), -1);
  for (const std::vector<int>& edge : mesh.edges) {
    for (std::size_t k = 1; k + 1 < edge.size(); ++k) {
      before[edge[k]] = edge[k - 1];
      behind[edge[k]] = edge[k + 1];
    }
  }
}

void Decimation::LinkOldBars() {
  // Each triangle names the bars from its corners to the next ones; the other way comes from the triangle beside it.
  barStart.assign(mesh.pointOf.size() + 1, 0);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (const int vertex : corner) ++barStart[vertex + 1];
  }
  for (std::size_t v = 1; v < barStart.size(); ++v) barStart[v] += barStart[v - 1];
  bars.resize(barStart.back());
  std::vector<int> filled(barStart.begin(), barStart.end() - 1);
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    for (int k = 0; k < 3; ++k) bars[filled[corner[k]]++] = corner[(k + 1) % 3];
  }
}

void Decimation::SumQuadrics() {
  quadric.resize(mesh.position.size());
  ZEOMathBox box;
  for (const ZEOMathPoint& place : mesh.position) box.Add(place);
  box.GetBoxCenter(origin);
  double area = 0;
  for (const auto& corner : mesh.corner) {
    if (corner[0] < 0) continue;
    const ZEOMathPoint &a = PlaceOf(corner[0]), &b = PlaceOf(corner[1]), &c = PlaceOf(corner[2]);
    const ZEOMathVector normal = (b - a) ^ (c - a);
    const double length = normal.Norm();
    if (length <= 0) continue;
    const ZEOMathVector unit = normal / length;
    for (const int vertex : corner) quadric[mesh.pointOf[vertex]].AddPlane(unit, -(unit * (a - origin)), length);
    area += length;
  }
  // Where planes don't tell, short bars go first.
  lengthWeight = 1e-6 * area / std::max<double>(1, static_cast<double>(mesh.corner.size()));
}

// Halves the points by place until the parts are small.
void Decimation::Divide(std::span<int> points) {
  constexpr std::size_t MaxSize = 16000;
  if (points.size() <= MaxSize) {
    for (const int point : points) partOf[point] = nbParts;
    ++nbParts;
    return;
  }
  ZEOMathBox box;
  for (const int point : points) box.Add(mesh.position[point]);
  const ZEOMathVector size = box.GetHigh() - box.GetLow();
  const int axis = size.GetX() >= std::max(size.GetY(), size.GetZ()) ? 0 : size.GetY() >= size.GetZ() ? 1 : 2;
  const auto half = points.begin() + points.size() / 2;
  std::nth_element(points.begin(), half, points.end(), [&](int a, int b) {
    const double x = mesh.position[a].GetCoord(axis), y = mesh.position[b].GetCoord(axis);
    return x != y ? x < y : a < b;
  });
  Divide({points.begin(), half});
  Divide({half, points.end()});
}

void Decimation::FindOwners() {
  ownerOf.assign(mesh.pointOf.size(), -1);
  for (std::size_t vertex = 0; vertex < ownerOf.size(); ++vertex) {
    const int t = triangleOf[vertex];
    if (t < 0) continue;
    const int part = partOf[PointAt(t, 0)];
    if (partOf[PointAt(t, 1)] == part && partOf[PointAt(t, 2)] == part) ownerOf[vertex] = part;
  }
}

// The points that are still to go, but for those that had their turn already.
std::vector<int> Decimation::FindActivePoints(bool all) const {
  std::vector<int> active;
  for (int point = 0; point < static_cast<int>(canGo.size()); ++point) {
    if (canGo[point] && first[point] >= 0 && (all || !hadTurn[point])) active.push_back(point);
  }
  return active;
}

// First each part by itself, then what is left between them. So the result doesn't depend on the number of threads, and
// what is near in space is near in time. Triangles that turn much make folds, so those collapses come last: rough
// surfaces need them.
void Decimation::Run() {
  constexpr double LittleTurn = 0.55, LargeTurn = 1.3;
  std::vector<int> points(mesh.position.size());
  std::iota(points.begin(), points.end(), 0);
  partOf.resize(points.size());
  Divide(points);
  mark.assign(points.size(), 0);
  if (nbParts > 1) {
    FindOwners();
    std::vector<std::vector<int>> ofPart(nbParts);
    for (const int point : FindActivePoints(true)) ofPart[partOf[point]].push_back(point);
    tbb::parallel_for(0, nbParts, [&](int part) { Worker(*this, part, LittleTurn).Run(std::move(ofPart[part])); });
  }
  for (const double maxTurn : {LittleTurn, LargeTurn}) {
    std::ranges::fill(mark, 0);
    Worker(*this, -1, maxTurn).Run(FindActivePoints(maxTurn == LargeTurn));
    std::ranges::fill(refusals, 0);
  }
}

// ---- The order ----

// The cheaper half of the points has its turn in each round. Who was refused waits until something changes beside it.
void Worker::Run(std::vector<int> active) {
  constexpr int MaxRefusals = 3;
  std::vector<Candidate> round;
  while (!active.empty()) {
    round.clear();
    for (const int point : active) {
      _all.hadTurn[point] = FindCandidates(point);
      if (_all.hadTurn[point] && !_candidates.empty()) round.push_back(_candidates.front());
    }
    const auto half = round.begin() + (round.size() + 1) / 2;
    std::nth_element(round.begin(), half, round.end());
    std::sort(round.begin(), half);
    active.clear();
    for (auto turn = round.begin(); turn != half; ++turn) {
      if (!TryToCollapse(turn->from)) {
        ++_all.refusals[turn->from];
        continue;
      }
      _all.canGo[turn->from] = 0;
      for (const Wing& wing : _wings) {
        for (const int point : wing.points) {
          if (_all.canGo[point] && _all.refusals[point] > 0 && _all.refusals[point] < MaxRefusals)
            active.push_back(point);
        }
      }
    }
    for (auto rest = half; rest != round.end(); ++rest) active.push_back(rest->from);
    std::erase_if(active, [this](int point) { return !_all.canGo[point]; });
    std::ranges::sort(active);
    active.erase(std::unique(active.begin(), active.end()), active.end());
  }
}

bool Worker::TryToCollapse(int point) {
  constexpr std::size_t NbTrials = 3;
  if (!FindCandidates(point)) return false;
  for (std::size_t k = 0; k < std::min(_candidates.size(), NbTrials); ++k) {
    if (Collapse(point, _candidates[k].to)) return true;
  }
  return false;
}

// The neighbours onto which the point may go, the cheapest first.
bool Worker::FindCandidates(int point) {
  _candidates.clear();
  const auto add = [&](int to) {
    const ZEOMathPoint& place = _mesh.position[to];
    const double length = (place - _mesh.position[point]).SquareNorm();
    _candidates.push_back({_all.quadric[point].Evaluate(place - _all.origin) + _all.lengthWeight * length, point, to});
  };
  const bool isOnEdge = _all.before[point] >= 0;
  const int stamp = ++_stamp;
  for (int c = _all.first[point]; c >= 0; c = _all.next[c]) {
    const int t = c / 3;
    if (_all.IsGone(t)) continue;
    for (const int k : {(c + 1) % 3, (c + 2) % 3}) {
      const int to = _all.PointAt(t, k);
      if (!IsInPart(to)) return false;
      if (!isOnEdge && std::exchange(_all.mark[to], stamp) != stamp) add(to);
    }
  }
  if (isOnEdge) {
    add(_all.before[point]);
    if (_all.behind[point] != _all.before[point]) add(_all.behind[point]);
  }
  std::ranges::sort(_candidates, [](const Candidate& a, const Candidate& b) {
    return a.cost != b.cost ? a.cost < b.cost : a.to < b.to;
  });
  return true;
}

// ---- One collapse ----

void Worker::GatherWings(int point, std::vector<Wing>& wings) {
  wings.clear();
  for (int* link = &_all.first[point]; *link >= 0;) {
    const int c = *link, t = c / 3, k = c % 3;
    if (_all.IsGone(t)) {
      *link = _all.next[c];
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
    link = &_all.next[c];
  }
}

bool Worker::Collapse(int from, int to) {
  GatherWings(from, _wings);
  if (!KeepsManifold(from, to) || !KeepsShape(to) || !KeepsDistance(to)) return false;
  Commit(from, to);
  return true;
}

// The point and its neighbour may have no neighbours in common but the tips of the triangles between them, and no
// triangle may come twice.
bool Worker::KeepsManifold(int from, int to) {
  _staying.clear();
  _vertexTo.clear();
  const int neighbour = ++_stamp, tip = ++_stamp;
  for (const Wing& wing : _wings) {
    for (const int point : wing.points) _all.mark[point] = neighbour;
  }
  for (std::size_t k = 0; k < _wings.size(); ++k) {
    const Wing& wing = _wings[k];
    const int side = wing.points[0] == to ? 0 : wing.points[1] == to ? 1 : -1;
    if (side < 0) {
      _staying.push_back(static_cast<int>(k));
      continue;
    }
    _all.mark[wing.points[1 - side]] = tip;
    const std::pair<int, int> pair(wing.vertex, wing.others[side]);
    const auto found = std::ranges::find(_vertexTo, wing.vertex, &std::pair<int, int>::first);
    if (found == _vertexTo.end()) {
      _vertexTo.push_back(pair);
    } else if (*found != pair) {
      return false;
    }
  }
  if (_staying.empty() || _vertexTo.empty()) return false;
  // On a face that doesn't hold the bar, the point cannot go along it.
  for (const int k : _staying) {
    if (std::ranges::find(_vertexTo, _wings[k].vertex, &std::pair<int, int>::first) == _vertexTo.end()) return false;
  }
  GatherWings(to, _others);
  for (const Wing& other : _others) {
    bool isBeside = false;
    for (const int point : other.points) {
      if (point != from && IsInPart(point) && _all.mark[point] == neighbour) return false;
      isBeside = isBeside || point == from;
    }
    if (isBeside || !IsInPart(other.points[0]) || !IsInPart(other.points[1])) continue;
    if (_all.mark[other.points[0]] != tip || _all.mark[other.points[1]] != tip) continue;
    for (const int k : _staying) {
      const auto& [a, b] = _wings[k].points;
      if ((a == other.points[0] && b == other.points[1]) || (a == other.points[1] && b == other.points[0]))
        return false;
    }
  }
  return true;
}

// The square of a triangle's height on its longest side.
double GetSquareHeight(const ZEOMathVector& ab, const ZEOMathVector& ac) {
  const double longest = std::max({ab.SquareNorm(), ac.SquareNorm(), (ac - ab).SquareNorm()});
  return longest > 0 ? (ab ^ ac).SquareNorm() / longest : 0;
}

// The lowest height that new triangles may have, squared.
double Worker::GetLeastSquareHeight() const {
  double least = _all.leastHeight * _all.leastHeight;
  for (const Wing& wing : _wings) {
    if (least == 0) break;
    const ZEOMathPoint& present = PlaceOf(wing.vertex);
    least = std::min(
        least, GetSquareHeight(_mesh.position[wing.points[0]] - present, _mesh.position[wing.points[1]] - present));
  }
  return least;
}

bool Worker::KeepsShape(int to) {
  const ZEOMathPoint& target = _mesh.position[to];
  const double leastSquareHeight = GetLeastSquareHeight();
  for (const int k : _staying) {
    Wing& wing = _wings[k];
    const ZEOMathPoint &a = _mesh.position[wing.points[0]], &b = _mesh.position[wing.points[1]];
    const ZEOMathPoint& present = PlaceOf(wing.vertex);
    wing.sides[0] = a - target;
    wing.sides[1] = b - target;
    wing.normal = wing.sides[0] ^ wing.sides[1];
    const ZEOMathVector before = (a - present) ^ (b - present);
    const double square = wing.normal.SquareNorm(),
                 longest = std::max(wing.sides[0].SquareNorm(), wing.sides[1].SquareNorm());
    if (square <= 1e-12 * longest * longest) return false;
    const double along = wing.normal * before;
    if (along <= 0 || along * along < _leastCosine * _leastCosine * square * before.SquareNorm()) return false;
    if (leastSquareHeight > 0 && GetSquareHeight(wing.sides[0], wing.sides[1]) < leastSquareHeight) return false;
  }
  return true;
}

// Every old vertex of the triangles around the point goes over to the nearest new one.
bool Worker::KeepsDistance(int to) {
  const ZEOMathPoint& target = _mesh.position[to];
  _moves.clear();
  bool isNear = true;
  for (std::size_t k = 0; k < _wings.size() && isNear; ++k) {
    const int t = _wings[k].triangle;
    for (int old = _all.firstOld[t]; old >= 0 && isNear; old = _all.nextOld[old]) {
      Move move{old, -1, 0};
      isNear = FindNearest(old, _mesh.face[t], target, move);
      _all.moveOf[old] = static_cast<int>(_moves.size());
      _moves.push_back(move);
    }
  }
  isNear = isNear && KeepsOldBars(target);
  for (const Move& move : _moves) _all.moveOf[move.vertex] = -1;
  return isNear;
}

bool Worker::FindNearest(int vertex, int face, const ZEOMathPoint& target, Move& move) const {
  double best = HUGE_VAL;
  const ZEOMathPoint& place = PlaceOf(vertex);
  for (const int k : _staying) {
    const Wing& wing = _wings[k];
    if (_mesh.face[wing.triangle] != face) continue;
    // The distance to the plane alone may already be too large.
    const double height = (place - target) * wing.normal;
    if (height * height >= best * wing.normal.SquareNorm()) continue;
    const double square = Distance::SqDistanceMin_PointTriangle(place, target, wing.sides[0], wing.sides[1]);
    if (square >= best) continue;
    best = square;
    move.triangle = wing.triangle;
  }
  move.distance = static_cast<float>(std::sqrt(best));
  const double limit = _mesh.allowance[vertex] * _all.deviation;
  return best <= limit * limit;
}

// Between two triangles an old bar may leave them both: its ends tell little about coarse meshes. It is near when its
// ends are and the triangles hardly turn, else it is measured.
bool Worker::KeepsOldBars(const ZEOMathPoint& target) {
  const auto getNormal = [this](int triangle) {
    const auto wing = std::ranges::find(_wings, triangle, &Wing::triangle);
    if (wing != _wings.end()) return wing->normal;
    const std::array<int, 3>& corner = _mesh.corner[triangle];
    return (PlaceOf(corner[1]) - PlaceOf(corner[0])) ^ (PlaceOf(corner[2]) - PlaceOf(corner[0]));
  };
  for (const Move& move : _moves) {
    const ZEOMathPoint& start = PlaceOf(move.vertex);
    ZEOMathVector normal;
    bool hasNormal = false;
    for (int bar = _all.barStart[move.vertex]; bar < _all.barStart[move.vertex + 1]; ++bar) {
      const int other = _all.bars[bar];
      // What another part may be changing tells nothing.
      if (_part >= 0 && _all.ownerOf[other] != _part && _all.ownerOf[other] != -1) return false;
      const int moved = _part >= 0 && _all.ownerOf[other] < 0 ? -1 : _all.moveOf[other];
      const int triangle = moved >= 0 ? _moves[moved].triangle : _all.triangleOf[other];
      if (triangle == move.triangle) continue;
      const double distance = moved >= 0 ? _moves[moved].distance : _all.distance[other];
      const double limit = _all.deviation * std::min(_mesh.allowance[move.vertex], _mesh.allowance[other]);
      const ZEOMathVector way = PlaceOf(other) - start;
      if (!hasNormal) {
        const ZEOMathVector own = getNormal(move.triangle);
        normal = own / own.Norm();
        hasNormal = true;
      }
      const ZEOMathVector beside = getNormal(triangle);
      const double turn = (beside / beside.Norm() - normal).Norm();
      if (std::max<double>(move.distance, distance) + 0.25 * way.Norm() * turn <= limit) continue;
      for (const double share : {0.25, 0.5, 0.75}) {
        const ZEOMathPoint place = start + share * way;
        if (MeasureNew(place, _mesh.face[triangle], target) <= limit * limit) continue;
        if (!IsNearOld(place, triangle, limit)) return false;
      }
    }
  }
  return true;
}

double Worker::MeasureNew(const ZEOMathPoint& place, int face, const ZEOMathPoint& target) const {
  double best = HUGE_VAL;
  for (const int k : _staying) {
    const Wing& wing = _wings[k];
    if (_mesh.face[wing.triangle] != face) continue;
    best = std::min(best, Distance::SqDistanceMin_PointTriangle(place, target, wing.sides[0], wing.sides[1]));
  }
  return best;
}

// Near the triangle, or one beside it, that isn't about to change? A bar may pass over several.
bool Worker::IsNearOld(const ZEOMathPoint& place, int triangle, double limit) const {
  const auto isNear = [&](int t) {
    if (_all.IsGone(t) || _mesh.face[t] != _mesh.face[triangle]) return false;
    if (std::ranges::find(_wings, t, &Wing::triangle) != _wings.end()) return false;
    const std::array<int, 3>& corner = _mesh.corner[t];
    const ZEOMathPoint& a = PlaceOf(corner[0]);
    return Distance::SqDistanceMin_PointTriangle(place, a, PlaceOf(corner[1]) - a, PlaceOf(corner[2]) - a) <=
           limit * limit;
  };
  if (isNear(triangle)) return true;
  for (int k = 0; k < 3; ++k) {
    const int point = _all.PointAt(triangle, k);
    if (!IsInPart(point)) continue;
    for (int c = _all.first[point]; c >= 0; c = _all.next[c]) {
      if (isNear(c / 3)) return true;
    }
  }
  return false;
}

void Worker::Commit(int from, int to) {
  for (const Wing& wing : _wings) _all.firstOld[wing.triangle] = -1;
  for (const Move& move : _moves) {
    _all.triangleOf[move.vertex] = move.triangle;
    _all.distance[move.vertex] = move.distance;
    _all.nextOld[move.vertex] = std::exchange(_all.firstOld[move.triangle], move.vertex);
  }
  // The corners at the point go over to the neighbour.
  int last = -1;
  for (int c = _all.first[from]; c >= 0; c = _all.next[c]) {
    std::array<int, 3>& corner = _mesh.corner[c / 3];
    last = c;
    const bool isBetween = std::ranges::any_of(corner, [&](int vertex) { return _mesh.pointOf[vertex] == to; });
    if (isBetween) {
      corner[0] = -1;
    } else {
      int& vertex = corner[c % 3];
      vertex = std::ranges::find(_vertexTo, vertex, &std::pair<int, int>::first)->second;
    }
  }
  _all.next[last] = _all.first[to];
  _all.first[to] = std::exchange(_all.first[from], -1);
  _all.quadric[to].Add(_all.quadric[from]);

  if (_all.before[from] < 0) return;
  for (const int point : {_all.before[from], _all.behind[from]}) {
    if (_all.before[point] == from)
      _all.before[point] = _all.before[from];
    else if (_all.behind[point] == from)
      _all.behind[point] = _all.behind[from];
  }
}

}  // namespace

int ZEOPolyMeshDecimator::Run(ZEOPolyMeshComplex& mesh) const {
  std::vector<char> isKept(mesh.position.size());
  const EdgeThinner thinner(mesh, _edgeDeviation, _maxAngle);
  for (const std::vector<int>& edge : mesh.edges) thinner.Choose(edge, isKept);
  const auto countGone = [&mesh] {
    return std::ranges::count_if(mesh.corner, [](const auto& corner) { return corner[0] < 0; });
  };
  const auto nbBefore = countGone();
  Decimation decimation(mesh, _faceDeviation, _leastHeight, isKept);
  decimation.Run();
  mesh.triangleOf = std::move(decimation.triangleOf);
  return static_cast<int>(countGone() - nbBefore);
}
