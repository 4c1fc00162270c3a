#include "Borders.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "BoxTree.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

constexpr int Many = 100;  // lines in one place; the pairs of more than these are too many to test

bool Has(const std::vector<int>& groups, int group) { return std::binary_search(groups.begin(), groups.end(), group); }
bool HaveCommon(const std::vector<int>& one, const std::vector<int>& two) {
  return std::any_of(one.begin(), one.end(), [&](int group) { return Has(two, group); });
}
void Add(std::vector<int>& groups, int group) {
  groups.insert(std::lower_bound(groups.begin(), groups.end(), group), group);
}

void AddPoint(Box& box, const ZEOMathPoint& point, double margin) {
  for (int axis = 0; axis < 3; ++axis) box.Add(axis, point.GetCoord(axis) - margin, point.GetCoord(axis) + margin);
}

// Returns whether lines with these directions can run along each other: they differ by less than 45 degrees, either way
// round.
bool AreParallel(const ZEOMathVector& one, const ZEOMathVector& two) {
  const double product = one * two;
  return 2 * product * product >= one.SquareNorm() * two.SquareNorm();
}

// Calls `visit` with the entries of each surface, in their order. Only entries of one surface can meet, and thousands
// of surfaces may have their borders in one place.
template <class T, class GetSurface, class Visit>
void ForEachSurface(std::vector<T> list, const GetSurface& getSurface, Visit&& visit) {
  std::ranges::stable_sort(list, {}, getSurface);
  for (auto first = list.begin(), last = first; first != list.end(); first = last) {
    while (last != list.end() && getSurface(*last) == getSurface(*first)) ++last;
    visit(std::span<const T>(first, last));
  }
}

// If more than `Many` lines meet, keeps only one of those with nearly the same direction.
void RemoveSimilarDirections(std::vector<ZEOMathVector>& directions) {
  if (directions.size() <= Many) return;
  const auto getKey = [](const ZEOMathVector& direction) {
    const auto round = [](double part) { return std::lround(8 * part); };
    return std::tuple(round(direction.GetX()), round(direction.GetY()), round(direction.GetZ()));
  };
  std::ranges::stable_sort(directions, {}, getKey);
  directions.erase(std::ranges::unique(directions, {}, getKey).begin(), directions.end());
}

}  // namespace

void DivideAtCorners(std::span<BorderBar> bars, const ZEOMathPoint* position, int offset) {
  std::vector<std::pair<int, int>> ends;  // vertex and bar
  for (int i = 0; i < static_cast<int>(bars.size()); ++i) ends.insert(ends.end(), {{bars[i].from, i}, {bars[i].to, i}});
  std::sort(ends.begin(), ends.end());
  const auto getDirection = [&](const std::pair<int, int>& end) {
    const BorderBar& bar = bars[end.second];
    const int other = end.first == bar.from ? bar.to : bar.from;
    return position[other - offset] - position[end.first - offset];
  };
  UnionFind groups(static_cast<int>(bars.size()));
  for (std::size_t i = 0, next; i < ends.size(); i = next) {
    for (next = i + 1; next < ends.size() && ends[next].first == ends[i].first;) ++next;
    if (next != i + 2) continue;
    const ZEOMathVector one = getDirection(ends[i]), two = getDirection(ends[i + 1]);
    if (one * two < 0 && AreParallel(one, two)) groups.Join(ends[i].second, ends[i + 1].second);
  }
  for (int i = 0; i < static_cast<int>(bars.size()); ++i) bars[i].group += groups.Find(i);
}

Borders::Borders(const std::vector<BorderBar>& bars, std::span<const Operand> operands, double tolerance)
    : _tolerance(tolerance) {
  SetVertices(bars, operands);
  const auto find = [this](int number) {
    const auto byNumber = [](const Vertex& vertex, int n) { return vertex.number < n; };
    return static_cast<int>(std::lower_bound(_vertex.begin(), _vertex.end(), number, byNumber) - _vertex.begin());
  };
  for (const BorderBar& bar : bars) {
    const int start = find(bar.from), end = find(bar.to);
    Line& line = _line.emplace_back(Line{bar.group, bar.surface, {start, end}, {start, end}, {}});
    Vertex &from = _vertex[start], &to = _vertex[end];
    line.direction = to.place - from.place;
    const double length = line.direction.Norm();
    line.direction.Normalize();
    for (Vertex* vertex : {&from, &to}) {
      vertex->shortestBar = std::min(vertex->shortestBar, length);
      if (vertex->nbBars == 0) vertex->surface = bar.surface;
      if (vertex->surface != bar.surface) _further.emplace_back(bar.surface, static_cast<int>(vertex - _vertex.data()));
      ++vertex->nbBars;
    }
    from.direction = line.direction;
    to.direction = -1 * line.direction;
    from.bend = from.bend + from.direction;
    to.bend = to.bend + to.direction;
  }
  SortPairs(_further);
  _further.erase(std::ranges::unique(_further).begin(), _further.end());
  for (const Line& line : _line)
    for (const int end : line.ends)
      if (_vertex[end].nbBars > 2) _vertex[end].directions.push_back(line.direction);
  for (Vertex& vertex : _vertex) RemoveSimilarDirections(vertex.directions);
}

void Borders::SetVertices(const std::vector<BorderBar>& bars, std::span<const Operand> operands) {
  std::vector<std::pair<int, int>> uses;  // vertex and group
  for (const BorderBar& bar : bars) uses.insert(uses.end(), {{bar.from, bar.group}, {bar.to, bar.group}});
  std::sort(uses.begin(), uses.end());
  uses.erase(std::unique(uses.begin(), uses.end()), uses.end());
  std::size_t operand = 0;
  int offset = 0;
  for (const auto& [number, group] : uses) {
    if (_vertex.empty() || _vertex.back().number != number) {
      for (; number >= offset + operands[operand].nbVertices; ++operand) offset += operands[operand].nbVertices;
      const int index = static_cast<int>(_vertex.size());
      const ZEOMathPoint& place = operands[operand].position[number - offset];
      _vertex.push_back({number, place, place, index, 0, {}, {0, 0, 0}, {0, 0, 0}, INFINITY});
    }
    _vertex.back().groups.push_back(group);
  }
}

void Borders::StartAt(const Borders& former) {
  for (int i = 0; i < static_cast<int>(_vertex.size()); ++i) {
    Vertex& vertex = _vertex[i];
    vertex.place = former._vertex[former.Find(i)].place;
    vertex.isShared = vertex.isMoved = !(vertex.place == vertex.origin);
  }
}

void Borders::Run() {
  MergeVertices(Merging::Corners);
  FollowCorners();
  MergeVertices(Merging::Others);
  for (Line& line : _line)
    for (int& vertex : line.vertex) vertex = Find(vertex);
  while (DivideLines()) {
  }
  while (CloseGaps()) {
  }
}

int Borders::Find(int vertex) const {
  while (_vertex[vertex].mergedInto != vertex) vertex = _vertex[vertex].mergedInto;
  return vertex;
}

bool Borders::Merge(int one, int two) {
  const auto [kept, merged] = std::minmax({Find(one), Find(two)});
  if (kept == merged) return true;
  if ((_vertex[kept].place - _vertex[merged].place).SquareNorm() > std::pow(Limits::FarthestMove * _tolerance, 2))
    return false;
  std::vector<int>& groups = _vertex[kept].groups;
  if (HaveCommon(_vertex[merged].groups, groups)) return false;
  for (const int group : _vertex[merged].groups) Add(groups, group);
  _vertex[merged].mergedInto = kept;
  _vertex[kept].isShared = _vertex[merged].isShared = true;
  return true;
}

// Returns whether two vertices of one surface may be merged.
bool Borders::MayMerge(int i, int j, Merging which) const {
  const Vertex &one = _vertex[i], &two = _vertex[j];
  if ((one.place - two.place).SquareNorm() > _tolerance * _tolerance || HaveCommon(one.groups, two.groups))
    return false;
  if (which == Merging::Corners) return true;
  return !(one.IsCorner() && two.IsCorner()) && DoRunAlong(one, two) && AreBeside(one, two);
}

// Merges vertices where more than `Many` have the same position, except for rounding: their pairs are too many to test.
void Borders::MergeCrowds(Merging which) {
  using Entry = std::pair<std::uint64_t, int>;  // hashed cell and vertex
  auto entries = Arrangement::Collect<Entry>(_vertex.size(), LongBlock, [&](int i, std::vector<Entry>& list) {
    const Vertex& vertex = _vertex[i];
    if (vertex.isInCrowd || (which == Merging::Corners && !vertex.IsCorner())) return;
    // The cells are so small that no two vertices of a line lie in the same one.
    const double size = std::exp2(std::floor(std::log2(std::min(0.5 * _tolerance, 0.25 * vertex.shortestBar))));
    std::uint64_t hash = Mix(vertex.surface);
    for (int axis = 0; axis < 3; ++axis)
      hash = Mix(hash + std::bit_cast<std::uint64_t>(std::floor(vertex.place.GetCoord(axis) / size) + 0.0));
    list.emplace_back(hash, i);
  });
  SortByKey(entries, [](const Entry& entry) { return entry.first; });
  const RawVector<int> run =
      FindRuns(entries, [](const Entry& one, const Entry& two) { return one.first == two.first; });
  for (std::size_t k = 1; k < run.size(); ++k) {
    if (run[k] - run[k - 1] <= Many) continue;
    std::vector<int> crowd;
    for (int i = run[k - 1]; i < run[k]; ++i) crowd.push_back(entries[i].second);
    MergeCrowd(crowd, which);
  }
}

// Merges each vertex into the first kept one that allows it and runs along it. That one stands for both from then on.
void Borders::MergeCrowd(std::span<const int> vertices, Merging which) {
  std::vector<int> kept;
  std::map<int, std::size_t> firstFree;  // by group: the first kept vertex that isn't known to lie on its border
  for (const int vertex : vertices) {
    const int group = _vertex[vertex].groups.front();
    std::size_t& first = firstFree[group];
    while (first < kept.size() && Has(_vertex[Find(kept[first])].groups, group)) ++first;
    const auto isTaken = [&](int other) {
      return MayMerge(vertex, other, which) && Merge(other, vertex) && DoRunAlong(_vertex[vertex], _vertex[other]);
    };
    _vertex[vertex].isInCrowd = std::any_of(kept.begin() + first, kept.end(), isTaken);
    if (!_vertex[vertex].isInCrowd) kept.push_back(vertex);
  }
}

// Adds the pairs of vertices of one surface that may be merged.
void Borders::AddPairs(std::span<const int> vertices, Merging which, std::vector<Pair>& pairs) const {
  constexpr int corners = -2;  // a common group for corners, which make no pairs when others are merged
  BoxTree tree;
  tree.Build(vertices.size(), [&](int i) {
    const Vertex& vertex = _vertex[vertices[i]];
    BoxTree::Item item{{}, which == Merging::Others && vertex.IsCorner() ? corners : vertex.groups.front()};
    AddPoint(item.box, vertex.place, 0.5 * _tolerance);
    return item;
  });
  const auto found = tree.Collect<Pair>([&](int i, int j, std::vector<Pair>& list) {
    const int one = vertices[i], two = vertices[j];
    if (MayMerge(one, two, which)) list.push_back({(_vertex[one].place - _vertex[two].place).SquareNorm(), one, two});
  });
  pairs.insert(pairs.end(), found.begin(), found.end());
}

// Merges the nearest vertices first.
void Borders::MergeVertices(Merging which) {
  MergeCrowds(which);
  std::vector<std::pair<int, int>> open;  // surface and vertex
  const auto add = [&](int surface, int i) {
    if (!_vertex[i].isInCrowd && (which == Merging::Others || _vertex[i].IsCorner())) open.emplace_back(surface, i);
  };
  for (int i = 0; i < static_cast<int>(_vertex.size()); ++i) add(_vertex[i].surface, i);
  for (const auto& [surface, i] : _further) add(surface, i);
  std::vector<Pair> pairs;
  std::vector<int> vertices;
  ForEachSurface(
      std::move(open), [](const auto& entry) { return entry.first; },
      [&](std::span<const std::pair<int, int>> entries) {
        vertices.clear();
        for (const auto& [surface, i] : entries) vertices.push_back(i);
        AddPairs(vertices, which, pairs);
      });
  std::sort(pairs.begin(), pairs.end());
  for (const Pair& pair : pairs) Merge(pair.one, pair.two);
}

// Moves the vertices beside a corner that was moved, so that the corner doesn't pass them: the less the farther away
// they are, down to nothing at the next corner.
void Borders::FollowCorners() {
  std::vector<std::pair<int, int>> lineAt;  // end and line
  for (int i = 0; i < static_cast<int>(_line.size()); ++i)
    for (int end : _line[i].vertex) lineAt.emplace_back(end, i);
  std::sort(lineAt.begin(), lineAt.end());
  const auto findLineAt = [&](int vertex) {
    return std::lower_bound(lineAt.begin(), lineAt.end(), std::pair(vertex, 0));
  };
  std::vector<std::pair<int, double>> passed;  // vertex, and its distance from the corner along the lines
  std::vector<ZEOMathVector> shift(_vertex.size(), ZEOMathVector(0, 0, 0));
  for (int corner = 0; corner < static_cast<int>(_vertex.size()); ++corner) {
    const ZEOMathVector move = _vertex[Find(corner)].place - _vertex[corner].place;
    double reach = 6 * move.Norm();
    if (!(reach > 0)) continue;
    for (auto first = findLineAt(corner); first != lineAt.end() && first->first == corner; ++first) {
      passed.clear();
      double distance = 0, end = reach;
      for (int vertex = corner, line = first->second; distance < end;) {
        const int next = _line[line].vertex[_line[line].vertex[0] == vertex ? 1 : 0];
        distance += (_vertex[next].place - _vertex[vertex].place).Norm();
        if (_vertex[next].IsCorner()) end = std::min(end, distance);
        passed.emplace_back(next, distance);
        vertex = next;
        const auto other = findLineAt(vertex);
        line = other->second != line ? other->second : (other + 1)->second;
      }
      for (const auto& [vertex, at] : passed)
        if (at < end) shift[vertex] = shift[vertex] + (1 - at / end) * move;
    }
  }
  for (std::size_t i = 0; i < _vertex.size(); ++i) {
    if (shift[i].SquareNorm() == 0) continue;
    _vertex[i].place = _vertex[i].place + shift[i];
    _vertex[i].isShared = _vertex[i].isMoved = true;
  }
}

bool Borders::AreBeside(const Vertex& one, const Vertex& two) const {
  return std::fabs((one.place - two.place) * one.direction) <= 0.3 * std::min(one.shortestBar, two.shortestBar);
}

// Returns whether a bar at one vertex is about parallel to a bar at the other one. Most vertices have two bars.
bool Borders::DoRunAlong(const Vertex& one, const Vertex& two) const {
  const std::array ofOne{one.direction, one.bend - one.direction}, ofTwo{two.direction, two.bend - two.direction};
  const auto getDirections = [](const Vertex& vertex, std::span<const ZEOMathVector> both) {
    return vertex.directions.empty() ? both : vertex.directions;
  };
  for (const ZEOMathVector& direction : getDirections(one, ofOne))
    for (const ZEOMathVector& other : getDirections(two, ofTwo))
      if (AreParallel(direction, other)) return true;
  return false;
}

// ---- Vertices on lines ----

std::vector<Borders::Stretch> Borders::GetPieces() const {
  std::vector<Stretch> pieces;
  for (int line = 0; line < static_cast<int>(_line.size()); ++line)
    for (int rank = 0; rank + 1 < static_cast<int>(_line[line].vertex.size()); ++rank) pieces.push_back({line, rank});
  return pieces;
}

// Returns the place on a piece that is nearest to a vertex, measured across `direction` or, without one, across the
// piece. It is the same for all lines that run along the piece, in either direction.
Borders::Foot Borders::GetFoot(int vertex, const Stretch& piece, const ZEOMathVector& direction) const {
  const int start = GetEnd(piece, 0), end = GetEnd(piece, 1);
  const ZEOMathPoint &from = _vertex[std::min(start, end)].place, &to = _vertex[std::max(start, end)].place;
  const ZEOMathVector along = to - from, toVertex = _vertex[vertex].place - from;
  const ZEOMathVector& across = direction * along == 0 ? along : direction;
  const double whole = across * along;
  const double share = whole == 0 ? 0 : std::clamp(across * toVertex / whole, 0.0, 1.0);
  return {vertex, piece, start < end ? share : 1 - share, (toVertex - share * along).SquareNorm()};
}

// Adds the feet on pieces of one surface.
void Borders::AddFeet(std::span<const Stretch> pieces, std::vector<Foot>& feet) const {
  const auto addEnd = [&](Box& box, int vertex) { AddPoint(box, _vertex[vertex].place, 0.5 * _tolerance); };
  BoxTree tree;
  tree.Build(pieces.size(), [&](int i) {
    BoxTree::Item item;
    for (int k = 0; k < 2; ++k) addEnd(item.box, GetEnd(pieces[i], k));
    return item;
  });
  std::vector<std::pair<int, int>> ends;  // vertex and piece
  for (int i = 0; i < static_cast<int>(pieces.size()); ++i)
    for (int k = 0; k < 2; ++k) ends.emplace_back(GetEnd(pieces[i], k), i);
  SortPairs(ends);
  const auto run = FindRuns(ends, [](const auto& one, const auto& two) { return one.first == two.first; });
  const auto found = Arrangement::Collect<Foot>(run.size() - 1, ShortBlock, [&](int k, std::vector<Foot>& list) {
    const int vertex = ends[run[k]].first;
    std::vector<ZEOMathVector> directions;
    for (int i = run[k]; i < run[k + 1]; ++i) directions.push_back(_line[pieces[ends[i].second].line].direction);
    RemoveSimilarDirections(directions);
    Box box;
    addEnd(box, vertex);
    tree.Find(box, [&](int i) {
      AddFeetOnPiece(vertex, directions, pieces[i], list);
      return false;
    });
  });
  feet.insert(feet.end(), found.begin(), found.end());
}

// Adds the foot of a vertex on a piece that runs along one of the vertex's lines, which have these `directions`.
void Borders::AddFeetOnPiece(int vertex, std::span<const ZEOMathVector> directions, const Stretch& piece,
                             std::vector<Foot>& feet) const {
  if (vertex == GetEnd(piece, 0) || vertex == GetEnd(piece, 1)) return;
  if (Has(_vertex[vertex].groups, GetGroup(piece))) return;
  const ZEOMathVector& other = _line[piece.line].direction;
  for (const ZEOMathVector& direction : directions) {
    if (!AreParallel(direction, other)) continue;
    // Both lines are measured along the same direction, so that the vertices of both get one order.
    const Foot foot = GetFoot(vertex, piece, direction * other < 0 ? direction - other : direction + other);
    if (foot.share > 0 && foot.share < 1 && foot.square <= _tolerance * _tolerance) feet.push_back(foot);
  }
}

// Finds vertices beside the inside of pieces that run along their own lines, if they don't lie on that border yet. The
// nearest ones come first.
std::vector<Borders::Foot> Borders::FindFeet() const {
  std::vector<Foot> feet;
  ForEachSurface(
      GetPieces(), [this](const Stretch& piece) { return _line[piece.line].surface; },
      [&](std::span<const Stretch> pieces) { AddFeet(pieces, feet); });
  const auto key = [](const Foot& foot) {
    return std::tuple(foot.square, foot.vertex, foot.piece.line, foot.piece.rank);
  };
  std::sort(feet.begin(), feet.end(), [&](const Foot& one, const Foot& two) { return key(one) < key(two); });
  return feet;
}

// Puts vertices onto the pieces beside them. If a vertex is already next to an end of the piece on another line, it
// stays on its side of that end. Returns whether there were any.
bool Borders::DivideLines() {
  BarMap<ZEOMathVector> directions;
  const auto setDirection = [&](int from, int to, const ZEOMathVector& direction) {
    directions[Bar(from, to)] = from < to ? direction : -1 * direction;
  };
  const auto isPassed = [&](int vertex, int near, const ZEOMathVector& direction) {
    const ZEOMathVector* there = directions.Find(Bar(vertex, near));
    return there && AreParallel(*there, direction) && (*there * direction > 0) == (vertex < near);
  };
  for (const Stretch& piece : GetPieces())
    setDirection(GetEnd(piece, 0), GetEnd(piece, 1), _line[piece.line].direction);
  std::vector<Foot> feet;
  for (const Foot& foot : FindFeet()) {
    const int group = GetGroup(foot.piece), start = GetEnd(foot.piece, 0), end = GetEnd(foot.piece, 1);
    const ZEOMathVector& direction = _line[foot.piece.line].direction;
    std::vector<int>& groups = _vertex[foot.vertex].groups;
    if (Has(groups, group) || isPassed(foot.vertex, start, direction) || isPassed(foot.vertex, end, -1 * direction))
      continue;
    Add(groups, group);
    feet.push_back(foot);
    setDirection(start, foot.vertex, direction);
    setDirection(foot.vertex, end, direction);
  }
  Insert(feet);
  return !feet.empty();
}

// Inserts vertices into their pieces. Doesn't change the groups of the vertices.
void Borders::Insert(std::vector<Foot>& feet) {
  for (const Foot& foot : feet) {
    Vertex& vertex = _vertex[foot.vertex];
    vertex.isShared = true;
    const int start = GetEnd(foot.piece, 0), end = GetEnd(foot.piece, 1);
    _vertex[start].isShared = _vertex[end].isShared = true;
    if (vertex.groups.front() != GetGroup(foot.piece)) continue;
    vertex.place = _vertex[start].place + foot.share * (_vertex[end].place - _vertex[start].place);
    vertex.isMoved = true;
  }
  std::stable_sort(feet.begin(), feet.end(), [](const Foot& one, const Foot& two) {
    return std::tuple(one.piece.line, one.piece.rank, one.share) <
           std::tuple(two.piece.line, two.piece.rank, two.share);
  });
  std::vector<int> longer;
  for (auto foot = feet.begin(); foot != feet.end();) {
    const int line = foot->piece.line;
    longer.clear();
    for (int rank = 0; rank < static_cast<int>(_line[line].vertex.size()); ++rank) {
      longer.push_back(_line[line].vertex[rank]);
      for (; foot != feet.end() && foot->piece.line == line && foot->piece.rank == rank; ++foot)
        longer.push_back(foot->vertex);
    }
    _line[line].vertex = longer;
  }
}

// Closes small gaps between lines. Around corners, near vertices may have a different order on two lines, or a vertex
// finds no free place on the other line. Then one line runs straight where the other one makes a small detour, and
// there is a gap between them. The vertices of the detour are put onto the straight piece as they are. Since what meets
// may have been moved before, they can be two tolerances away from it.
class Borders::DetourFinder {
 public:
  explicit DetourFinder(const Borders& borders)
      : _borders(borders), _pieces(borders.GetOpenPieces()), _isClosed(_pieces.size()), _searchOf(_pieces.size()) {
    for (int i = 0; i < std::ssize(_pieces); ++i)
      for (int k = 0; k < 2; ++k) _pieceAt.emplace_back(_borders.GetEnd(_pieces[i], k), i);
    std::sort(_pieceAt.begin(), _pieceAt.end());
  }

  // Returns the vertices of all detours, on their straight pieces.
  std::vector<Foot> Run() {
    std::vector<Foot> all;
    for (int i = 0; i < std::ssize(_pieces); ++i) {
      int start = _borders.GetEnd(_pieces[i], 0), end = _borders.GetEnd(_pieces[i], 1);
      const bool isReversed = GetPiecesAt(start).size() > Many;  // too many detours would begin there
      if (isReversed) std::swap(start, end);
      for (const auto& [unused, first] : GetPiecesAt(start)) {
        if (!Follow(first, start, end, i)) continue;
        for (Foot& foot : _feet) {
          foot.share /= std::max(_length, 1e-300);
          if (isReversed) foot.share = 1 - foot.share;
        }
        for (int piece : _detour) _isClosed[piece] = 1;
        all.insert(all.end(), _feet.begin(), _feet.end());
        break;
      }
    }
    return all;
  }

 private:
  std::span<const std::pair<int, int>> GetPiecesAt(int vertex) const {
    const auto first = std::lower_bound(_pieceAt.begin(), _pieceAt.end(), std::pair(vertex, 0));
    return {first, std::lower_bound(first, _pieceAt.end(), std::pair(vertex + 1, 0))};
  }

  // Follows the border from the first piece on. Returns whether it arrives at `end` without getting too far from the
  // straight piece.
  bool Follow(int first, int start, int end, int straight) {
    _feet.clear();
    _length = 0;
    _detour.assign(1, straight);
    ++_search;
    for (int vertex = start, piece = first; MayPass(piece, straight); piece = GetNext(piece, vertex)) {
      _searchOf[piece] = _search;
      _detour.push_back(piece);
      const int from = vertex;
      vertex = _borders.GetEnd(_pieces[piece], _borders.GetEnd(_pieces[piece], 0) == from ? 1 : 0);
      _length += _borders._vertex[from].place.DistanceTo(_borders._vertex[vertex].place);
      if (vertex == end) return true;
      Foot& foot = _feet.emplace_back(_borders.GetFoot(vertex, _pieces[straight]));
      foot.share = _length;  // its distance along the detour, which gives the order
      if (foot.square > std::pow(Limits::FarthestMove * _borders._tolerance, 2) || vertex == start) return false;
    }
    return false;
  }
  bool MayPass(int piece, int straight) const {
    return piece >= 0 && !_isClosed[piece] && !_isClosed[straight] && _searchOf[piece] != _search &&
           _borders.MayMeet(_pieces[piece], _pieces[straight]);
  }
  int GetNext(int piece, int vertex) const {
    int next = -1;
    for (const auto& [at, other] : GetPiecesAt(vertex))
      if (other != piece && _borders.GetGroup(_pieces[other]) == _borders.GetGroup(_pieces[piece])) next = other;
    return next;
  }

  const Borders& _borders;
  const std::vector<Stretch> _pieces;
  std::vector<std::pair<int, int>> _pieceAt;  // end and piece, sorted
  std::vector<unsigned char> _isClosed;
  // By piece: the last search that passed it. Without this a search could go in circles, since borders may branch.
  std::vector<int> _searchOf;
  int _search = 0;
  // Of the latest search:
  std::vector<Foot> _feet;
  std::vector<int> _detour;
  double _length;
};

bool Borders::CloseGaps() {
  std::vector<Foot> feet = DetourFinder(*this).Run();
  Insert(feet);
  return !feet.empty();
}

// Returns the pieces along which no other line runs.
std::vector<Borders::Stretch> Borders::GetOpenPieces() const {
  std::vector<std::pair<Bar, Stretch>> bars;
  for (const Stretch& piece : GetPieces()) bars.emplace_back(Bar(GetEnd(piece, 0), GetEnd(piece, 1)), piece);
  std::stable_sort(bars.begin(), bars.end(), [](const auto& one, const auto& two) { return one.first < two.first; });
  std::vector<Stretch> open;
  for (std::size_t i = 0; i < bars.size(); ++i)
    if ((i == 0 || bars[i - 1].first != bars[i].first) && (i + 1 == bars.size() || bars[i + 1].first != bars[i].first))
      open.push_back(bars[i].second);
  return open;
}

}  // namespace Arrangement
