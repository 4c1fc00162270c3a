#include <algorithm>
#include <atomic>
#include <cmath>
#include <compare>

#include "BoxTree.h"
#include "SharePlane.h"

// Snapping makes near things common. It may miss some: the exact cut after it leaves nothing open, whatever it is
// given.
namespace Arrangement {

namespace {

// ---- Vertices ----

// Hash grid over the vertices of the band; its cells are a few tolerances wide. Unlike ZEOPointGrid it is made on all
// threads at once, counts in whole steps, and lets the caller test what is near.
class VertexGrid {
 public:
  VertexGrid(const Band& band, double tolerance)
      : _band(band),
        _reach(std::min(tolerance, 0x1p41)),
        _shift(std::bit_width(static_cast<std::uint64_t>(8 * _reach))) {
    _first = Repeat(std::bit_ceil(2 * band.place.size()), -1);
    _next.resize(band.place.size());
    ForEach(band.place.size(), 4 * ShortBlock, [&](int i) {
      std::int64_t cell[3];
      for (int axis = 0; axis < 3; ++axis) cell[axis] = band.place[i][axis] >> _shift;
      _next[i] = std::atomic_ref(_first[GetSlot(cell)]).exchange(i);
    });
  }

  // The nearest vertex with a lower number that passes the test, or -1. Of equally near ones the lowest.
  template <class Test>
  int FindNearest(int vertex, Test&& test) const {
    const auto reach = static_cast<std::int64_t>(_reach);
    std::int64_t from[3], to[3], cell[3];
    for (int axis = 0; axis < 3; ++axis) {
      from[axis] = (_band.place[vertex][axis] - reach) >> _shift;
      to[axis] = (_band.place[vertex][axis] + reach) >> _shift;
    }
    int nearest = -1;
    double least = _reach * _reach;
    for (cell[0] = from[0]; cell[0] <= to[0]; ++cell[0])
      for (cell[1] = from[1]; cell[1] <= to[1]; ++cell[1])
        for (cell[2] = from[2]; cell[2] <= to[2]; ++cell[2])
          for (int other = _first[GetSlot(cell)]; other >= 0; other = _next[other]) {
            if (other >= vertex) continue;
            const Real3 way = ToReal(_band.place[other] - _band.place[vertex]);
            const double square = Dot(way, way);
            if (square > least || (square == least && nearest >= 0 && other > nearest)) continue;
            if (!test(other, square)) continue;
            least = square;
            nearest = other;
          }
    return nearest;
  }

 private:
  std::size_t GetSlot(const std::int64_t* cell) const {
    return Mix(Mix(Mix(std::uint64_t(cell[0])) + std::uint64_t(cell[1])) + std::uint64_t(cell[2])) &
           (_first.size() - 1);
  }

  const Band& _band;
  double _reach;
  int _shift;  // from coordinates to cells
  RawVector<int> _first, _next;
};

const Operand& GetOperand(std::span<const Operand> operands, int group) {
  return *std::prev(std::ranges::upper_bound(operands, group, {}, &Operand::firstGroup));
}

// The bars of operands that may meet themselves: their ends are never near.
std::vector<Bar> GetOwnBars(const Band& band, std::span<const Operand> operands) {
  std::vector<Bar> bars;
  if (std::ranges::none_of(operands, &Operand::inside)) return bars;
  for (const Element& element : band.element) {
    if (!operands[band.sources[element.sources][0].operand].inside) continue;
    for (int k = 0; k < element.GetNbCorners(); ++k)
      if (const int next = element.vertex[(k + 1) % 3]; next >= 0) bars.emplace_back(element.vertex[k], next);
  }
  SortBars(bars);
  bars.erase(std::unique(bars.begin(), bars.end()), bars.end());
  return bars;
}

// Each vertex goes to the nearest one of a lower group. Vertices in one place always become one.
void JoinVertices(Band& band, std::span<const Operand> operands, double tolerance) {
  const int count = static_cast<int>(band.place.size());
  const std::vector<Bar> ownBars = tolerance > 0 ? GetOwnBars(band, operands) : std::vector<Bar>();
  const double squareOfLumps = Band::ReachOfLumps * tolerance * Band::ReachOfLumps * tolerance;
  const VertexGrid grid(band, tolerance);
  const RawVector<int> target = Tabulate(count, ShortBlock, [&](int vertex) {
    return band.mergedInto[vertex] != vertex ? -1 : grid.FindNearest(vertex, [&](int other, double square) {
      if (band.mergedInto[other] != other) return false;
      const Operand& operand = GetOperand(operands, band.group[vertex]);
      if (square == 0 || band.group[other] < operand.firstGroup) return true;
      if (operand.inside) return !std::binary_search(ownBars.begin(), ownBars.end(), Bar(other, vertex));
      return band.group[other] < band.group[vertex] && square <= squareOfLumps;
    });
  });
  for (int vertex = 0; vertex < count; ++vertex) {
    if (target[vertex] < 0) continue;
    const int place = band.Find(target[vertex]);
    const Real3 way = ToReal(band.place[place] - band.place[vertex]);
    if (Dot(way, way) > 4 * tolerance * tolerance) continue;
    band.mergedInto[vertex] = place;
    band.shared[vertex] = band.shared[place] = 1;
  }
  RenameVertices(band);
}

// ---- Near vertices, bars and triangles ----

constexpr double Whole = SharePlane::Whole;

struct Near {
  enum Kind { VertexOnBar, BarsPass, VertexInTriangle, Partners } kind;
  int vertex = -1;                   // of the first and third kind
  Bar bar{}, other{};                // of the first two kinds
  int element = -1, partner = -1;    // that pass, hold the vertex, or are partners
  double share = 0, otherShare = 0;  // on the two bars from their lower ends; of the triangle's second and third corner
  double squareDistance = 0;
};

struct Foot {
  double share, squareDistance;
};

// The foot on the line of a bar. It depends on nothing but the three points, so all triangles of a bar agree on it.
Foot GetFoot(const Band& band, int vertex, Bar bar) {
  const Real3 along = ToReal(band.place[bar.b] - band.place[bar.a]),
              to = ToReal(band.place[vertex] - band.place[bar.a]);
  const double square = Dot(along, along);
  const double share = square > 0 ? std::rint(Dot(along, to) / square * Whole) : 0;
  const Real3 gap = to - share / Whole * along;
  return {share, Dot(gap, gap)};
}

class NearFinder {
 public:
  NearFinder(const Band& band, std::span<const Operand> operands, double reach)
      : _band(band), _operands(operands), _reach(reach), _square(reach * reach) {}

  void operator()(int i, int j, std::vector<Near>& list) const {
    const Element &one = _band.element[i], &two = _band.element[j];
    if (AreNeighbours(one, two)) return;
    const int operand = GetOperand(one);
    const bool areLumps = operand == GetOperand(two) && !_operands[operand].inside;
    if (const double reach = Band::ReachOfLumps * _band.tolerance; areLumps && _reach > reach)
      return NearFinder(_band, _operands, reach)(i, j, list);
    if (_band.AreApart(one, two, _reach)) return;
    const std::size_t before = list.size();
    FindVertices(j, i, list);
    FindVertices(i, j, list);
    FindBars(i, j, list);
    if (list.size() > before) list.push_back({.kind = Near::Partners, .element = i, .partner = j});
  }

  int GetOperand(const Element& element) const { return _band.sources[element.sources][0].operand; }

  // A vertex new on two bars may lie inside a third triangle.
  void FindNewVertex(int vertex, int to, std::vector<Near>& list) const {
    const Element& element = _band.element[to];
    if (element.GetNbCorners() < 3) return;
    for (int k = 0; k < 3; ++k)
      if (IsNearBar(vertex, Bar(element.vertex[k], element.vertex[(k + 1) % 3]))) return;
    FindInside(vertex, to, list);
  }

 private:
  static bool IsCorner(int vertex, const std::array<int, 3>& corner) {
    return corner[0] == vertex || corner[1] == vertex || corner[2] == vertex;
  }
  static bool DoShareVertex(const std::array<int, 3>& one, const std::array<int, 3>& two) {
    return std::ranges::any_of(one, [&](int vertex) { return vertex >= 0 && IsCorner(vertex, two); });
  }
  // Parts of an operand that touch may share vertices only since these were joined: then they are no neighbours.
  bool AreNeighbours(const Element& one, const Element& two) const {
    if (GetOperand(one) != GetOperand(two) || !DoShareVertex(one.vertex, two.vertex)) return false;
    for (const SourceTriangle& first : _band.sources[one.sources])
      for (const SourceTriangle& second : _band.sources[two.sources])
        if (const auto* corner = _operands[first.operand].corner;
            first.operand == second.operand && DoShareVertex(corner[first.triangle], corner[second.triangle]))
          return true;
    return false;
  }

  void FindVertices(int from, int to, std::vector<Near>& list) const {
    const Element &element = _band.element[to], &other = _band.element[from];
    for (int k = 0; k < other.GetNbCorners(); ++k)
      if (!IsCorner(other.vertex[k], element.vertex)) FindVertex(other.vertex[k], to, list);
  }

  // A vertex near a bar divides it; else, near the inside, it becomes a vertex of the triangle.
  void FindVertex(int vertex, int to, std::vector<Near>& list) const {
    const Element& element = _band.element[to];
    bool isNearBar = false;
    for (int k = 0; k < 3; ++k) {
      const int next = element.vertex[(k + 1) % 3];
      if (element.vertex[k] < 0 || next < 0) continue;
      const Bar bar(element.vertex[k], next);
      const Foot foot = GetFoot(_band, vertex, bar);
      if (foot.squareDistance > _square) continue;
      const double length = std::sqrt(GetSquareLength(bar));
      if (foot.share > 0 && foot.share < Whole) {
        list.push_back({.kind = Near::VertexOnBar,
                        .vertex = vertex,
                        .bar = bar,
                        .share = foot.share,
                        .squareDistance = foot.squareDistance});
        isNearBar = true;
      } else if (std::max(-foot.share, foot.share - Whole) / Whole * length <= _reach) {
        isNearBar = true;
      }
    }
    if (!isNearBar && element.GetNbCorners() == 3) FindInside(vertex, to, list);
  }

  void FindInside(int vertex, int to, std::vector<Near>& list) const {
    const Element& element = _band.element[to];
    const GridPoint& origin = _band.place[element.vertex[0]];
    const Real3 u = ToReal(_band.place[element.vertex[1]] - origin),
                v = ToReal(_band.place[element.vertex[2]] - origin);
    const Real3 way = ToReal(_band.place[vertex] - origin), normal = Cross(u, v);
    const double square = Dot(normal, normal), height = Dot(normal, way);
    if (square == 0 || height * height > _square * square) return;
    const double second = std::rint(Dot(Cross(way, v), normal) / square * Whole);
    const double third = std::rint(Dot(Cross(u, way), normal) / square * Whole);
    if (second < 1 || third < 1 || second + third > Whole - 1) return;
    list.push_back({.kind = Near::VertexInTriangle,
                    .vertex = vertex,
                    .element = to,
                    .share = second,
                    .otherShare = third,
                    .squareDistance = height * height / square});
  }

  void FindBars(int numberOne, int numberTwo, std::vector<Near>& list) const {
    const Element &one = _band.element[numberOne], &two = _band.element[numberTwo];
    const std::size_t before = list.size();
    for (int i = 0; i < 3; ++i) {
      const int a = one.vertex[i], b = one.vertex[(i + 1) % 3];
      if (a < 0 || b < 0) continue;
      for (int j = 0; j < 3; ++j) {
        const int c = two.vertex[j], d = two.vertex[(j + 1) % 3];
        if (c < 0 || d < 0 || a == c || a == d || b == c || b == d) continue;
        const Bar first(a, b), second(c, d);
        FindPassing(std::min(first, second), std::max(first, second), list);
      }
    }
    for (std::size_t i = before; i < list.size(); ++i) {
      list[i].element = numberOne;
      list[i].partner = numberTwo;
    }
  }

  // Bars that pass each other with all ends farther off.
  void FindPassing(Bar bar, Bar other, std::vector<Near>& list) const {
    const Real3 u = ToReal(_band.place[bar.b] - _band.place[bar.a]),
                v = ToReal(_band.place[other.b] - _band.place[other.a]);
    const Real3 way = ToReal(_band.place[bar.a] - _band.place[other.a]);
    const double uu = Dot(u, u), vv = Dot(v, v), uv = Dot(u, v), uw = Dot(u, way), vw = Dot(v, way);
    const double area = uu * vv - uv * uv;
    if (area <= 1e-14 * uu * vv) return;
    const double share = std::rint((uv * vw - uw * vv) / area * Whole),
                 otherShare = std::rint((uu * vw - uv * uw) / area * Whole);
    if (share < 1 || share > Whole - 1 || otherShare < 1 || otherShare > Whole - 1) return;
    const Real3 gap = way + (share / Whole) * u - (otherShare / Whole) * v;
    if (Dot(gap, gap) > _square) return;
    if (IsNearBar(bar.a, other) || IsNearBar(bar.b, other) || IsNearBar(other.a, bar) || IsNearBar(other.b, bar))
      return;
    list.push_back({.kind = Near::BarsPass,
                    .bar = bar,
                    .other = other,
                    .share = share,
                    .otherShare = otherShare,
                    .squareDistance = Dot(gap, gap)});
  }

  bool IsNearBar(int vertex, Bar bar) const {
    const Foot foot = GetFoot(_band, vertex, bar);
    if (foot.share > 0 && foot.share < Whole) return foot.squareDistance <= _square;
    const Real3 way = ToReal(_band.place[vertex] - _band.place[foot.share > 0 ? bar.b : bar.a]);
    return Dot(way, way) <= _square;
  }
  double GetSquareLength(Bar bar) const {
    const Real3 way = ToReal(_band.place[bar.b] - _band.place[bar.a]);
    return Dot(way, way);
  }

  const Band& _band;
  std::span<const Operand> _operands;
  double _reach, _square;
};

BoxTree MakeTree(const Band& band, std::span<const Operand> operands) {
  return band.MakeTree(band.tolerance, [&](const Element& element) {
    const int operand = band.sources[element.sources][0].operand;
    return operands[operand].inside ? BoxTree::Everyone : band.GetGroup(element, operands);
  });
}

// ---- Dividing ----

// Places inside a triangle above every fourth point on its bar k, every sixteenth and so on, each about as high as its
// row is wide.
std::vector<GridPoint> GetSparePlaces(const Band& band, const Element& element, int k) {
  const Bar bar(element.vertex[k], element.vertex[(k + 1) % 3]);
  const auto points = band.snapped[bar];
  const Real3 start = ToReal(band.place[bar.a]), along = ToReal(band.place[bar.b]) - start;
  const Real3 toApex = ToReal(band.place[element.vertex[(k + 2) % 3]]) - start;
  const double square = Dot(along, along), apexShare = Dot(toApex, along) / square;
  const Real3 up = toApex - apexShare * along;
  std::vector<GridPoint> places;
  for (std::size_t stride = 4; 2 * stride < points.size(); stride *= 4)
    for (std::size_t i = stride; i < points.size(); i += stride) {
      // Odd ratios keep the places off the faces of regular bodies.
      const double from = points[i - stride].share / Whole, width = points[i].share / Whole - from;
      const double share = from + 0.4371 * width, height = 0.8293 * width * std::sqrt(square);
      const double rise = height / std::sqrt(Dot(up, up)), room = 1.25 * rise;
      if (height < 100 * band.tolerance ||
          !(share > room * apexShare && 1 - share > room * (1 - apexShare) && room < 1))
        continue;
      const Real3 place = start + share * along + rise * up;
      places.push_back({std::llrint(place[0]), std::llrint(place[1]), std::llrint(place[2])});
    }
  return places;
}

// All that divides bars and triangles, each list sorted.
class Snapper {
 public:
  Snapper(Band& band, std::span<const Operand> operands)
      : _band(band), _operands(operands), _finder(band, operands, band.tolerance), _tree(MakeTree(band, operands)) {}

  void Run() {
    const RawVector<Near> near = _tree.Collect<Near>(_finder);
    if (near.empty()) return;
    _firstNew = static_cast<int>(_band.place.size());
    MakeVertices(near);
    DivideBars(near);
    if (_operands.size() > 2 || std::ranges::any_of(_operands, &Operand::inside)) FindNewVerticesInside();
    AddSpareVertices();
    for (const Near& found : near) {
      if (found.kind == Near::VertexInTriangle) _inside.push_back(found);
      if (found.kind != Near::Partners) continue;
      _partners.emplace_back(found.element, found.partner);
      _partners.emplace_back(found.partner, found.element);
    }
    SortByKey(_inside, [](const Near& found) { return MakeKey(found.element, found.vertex); });
    SortPairs(_partners);
    const Targets targets = GetTargets(near);
    DivideElements();
    MoveVertices(targets);
  }

 private:
  using Targets = std::vector<std::pair<int, GridPoint>>;  // vertex and its new place

  int GetOperand(int element) const { return _finder.GetOperand(_band.element[element]); }
  int GetGroup(Bar bar) const { return std::max(_band.group[bar.a], _band.group[bar.b]); }
  int GetGroup(int element) const { return _band.GetGroup(_band.element[element], _operands); }

  // Bars that pass each other get one vertex, on the lower operand's.
  void MakeVertices(std::span<const Near> near) {
    RawVector<int> passing = Select(near.size(), LongBlock, [&](int i) { return near[i].kind == Near::BarsPass; });
    const auto bars = [&](int i) { return std::pair(near[i].bar, near[i].other); };
    SortByKey(
        passing, [&](int i) { return near[i].bar.GetKey(); },
        [&](int i, int j) { return std::pair(bars(i), i) < std::pair(bars(j), j); });
    RemoveIf(passing, [&](int k) { return k > 0 && bars(passing[k]) == bars(passing[k - 1]); });
    for (const int number : passing) {
      const Near& found = near[number];
      const bool isOnOther = GetGroup(found.other) < GetGroup(found.bar);
      const int vertex =
          _band.AddVertex(isOnOther ? GetPlace(found.other, found.otherShare) : GetPlace(found.bar, found.share),
                          std::min(GetGroup(found.bar), GetGroup(found.other)));
      _entries.push_back({found.bar, {vertex, found.share}});
      _entries.push_back({found.other, {vertex, found.otherShare}});
      _passing.push_back({found.element, found.partner});
    }
  }

  // A bar with many points would become a fan of needles, and each surface that ends at one of the points would cut
  // most of them. Rows of spare vertices, ever fewer away from the bar, keep the triangles round. Straightening takes
  // them out again.
  void AddSpareVertices() {
    constexpr std::size_t many = 24;
    const auto crowded = Select(3 * _band.element.size(), LongBlock, [&](int half) {
      const auto& corner = _band.element[half / 3].vertex;
      return corner[2] >= 0 && _band.snapped[Bar(corner[half % 3], corner[(half + 1) % 3])].size() >= many;
    });
    for (const int half : crowded)
      for (const GridPoint& place : GetSparePlaces(_band, _band.element[half / 3], half % 3))
        _finder.FindNewVertex(_band.AddVertex(place, GetGroup(half / 3)), half / 3, _inside);
  }

  void FindNewVerticesInside() {
    const auto found = Collect<Near>(_passing.size(), ShortBlock, [&](int i, std::vector<Near>& list) {
      const int vertex = _firstNew + i;
      if (_band.mergedInto[vertex] != vertex) return;
      const int one = GetOperand(_passing[i][0]), two = GetOperand(_passing[i][1]);
      Box box;
      for (int axis = 0; axis < 3; ++axis) {
        const double place = double(_band.place[vertex][axis]);
        box.Add(axis, place - 0.5 * _band.tolerance, place + 0.5 * _band.tolerance);
      }
      _tree.Find(box, [&](int element) {
        if (const int operand = GetOperand(element); _operands[operand].inside || (operand != one && operand != two))
          _finder.FindNewVertex(vertex, element, list);
        return false;
      });
    });
    _inside.insert(_inside.end(), found.begin(), found.end());
  }

  GridPoint GetPlace(Bar bar, double share) const {
    const Real3 way = share / Whole * ToReal(_band.place[bar.b] - _band.place[bar.a]);
    GridPoint place = _band.place[bar.a];
    for (int axis = 0; axis < 3; ++axis) place[axis] += std::llrint(way[axis]);
    return place;
  }

  void DivideBars(std::span<const Near> near) {
    for (const Near& found : near)
      if (found.kind == Near::VertexOnBar) {
        _entries.push_back({found.bar, {found.vertex, found.share}});
        _band.shared[found.vertex] = 1;
      }
    SortAlongBars(_entries);
    JoinNewVertices();
    for (auto& entry : _entries) entry.point.vertex = _band.Find(entry.point.vertex);
    SetSnapped(_band, _entries);
  }

  // New vertices nearer than the tolerance along a bar become one, or the old one there. No vertex goes farther than
  // the tolerance, also with others on the way: else a row of near ones would carry a corner away.
  void JoinNewVertices() {
    std::vector<double> way(_band.place.size());  // by vertex: the longest one of all that went there
    for (std::size_t i = 1; i < _entries.size(); ++i) {
      const auto &one = _entries[i - 1], &two = _entries[i];
      if (one.bar != two.bar) continue;
      const Real3 gap =
          (two.point.share - one.point.share) / Whole * ToReal(_band.place[one.bar.b] - _band.place[one.bar.a]);
      if (Dot(gap, gap) > _band.tolerance * _band.tolerance) continue;
      const auto [older, newer] = std::minmax({_band.Find(one.point.vertex), _band.Find(two.point.vertex)});
      if (newer < _firstNew || older == newer) continue;
      const Real3 step = ToReal(_band.place[newer] - _band.place[older]);
      const double farthest = std::max(way[older], way[newer] + std::sqrt(Dot(step, step)));
      if (farthest > _band.tolerance) continue;
      _band.mergedInto[newer] = older;
      way[older] = farthest;
    }
  }

  std::span<const Near> GetInside(int element) const {
    const auto first = std::lower_bound(_inside.begin(), _inside.end(), element,
                                        [](const Near& found, int number) { return found.element < number; });
    auto last = first;
    while (last != _inside.end() && last->element == element) ++last;
    return {first, last};
  }

  void DivideElements() {
    std::vector<unsigned char> divided(_band.element.size());
    for (const Near& found : _inside) {
      divided[found.element] = 1;
      _band.shared[found.vertex] = 1;
    }
    const RawVector<int> triangles = Select(divided.size(), 4 * ShortBlock, [&](int i) {
      return _band.element[i].GetNbCorners() == 3 && (divided[i] || IsSnapped(_band, _band.element[i]));
    });
    const auto points = _band.snapped.GetAll();
    _placesOnBars = Tabulate(points.size(), LongBlock, [&](int i) { return std::pair(points[i].vertex, i); });
    SortPairs(_placesOnBars);
    Pieces pieces = DivideAll<SharePlane>(
        triangles, [&](int element, SharePlane& plane, Division& division) { Prepare(element, plane, division); });
    pieces.ShareTriangles();
    ReplaceElements(_band, pieces);
    DivideWires(_band, _band.snapped);
  }

  void Prepare(int number, SharePlane& plane, Division& division) const {
    plane.Start(_band, _band.element[number], division);
    std::vector<int> known = division.vertex;
    std::sort(known.begin(), known.end());
    int last = -1;
    for (const Near& found : GetInside(number)) {
      if (found.vertex == last || std::binary_search(known.begin(), known.end(), found.vertex)) continue;
      last = found.vertex;
      division.vertex.push_back(found.vertex);
      plane.share.push_back({found.share, found.otherShare});
    }
    if (division.vertex.size() > 4 || !GetInside(number).empty()) AddOutlines(number, division);
  }

  // Pieces of the partners' outlines with both ends here stay bars.
  void AddOutlines(int element, Division& division) const {
    std::vector<std::pair<int, int>> local;
    for (std::size_t i = 0; i < division.vertex.size(); ++i)
      local.emplace_back(division.vertex[i], static_cast<int>(i));
    std::sort(local.begin(), local.end());
    const auto find = [&](int vertex) {
      const auto place = std::lower_bound(local.begin(), local.end(), std::pair(vertex, 0));
      return place != local.end() && place->first == vertex ? place->second : -1;
    };
    auto pair = std::lower_bound(_partners.begin(), _partners.end(), std::pair(element, 0));
    for (; pair != _partners.end() && pair->first == element; ++pair) {
      const auto& corner = _band.element[pair->second].vertex;
      for (int k = 0; k < 3; ++k)
        if (corner[k] >= 0 && corner[(k + 1) % 3] >= 0)
          ForEachPiece(Bar(corner[k], corner[(k + 1) % 3]), local, [&](int one, int two) {
            const int from = find(one), to = find(two);
            if (from >= 0 && to >= 0) division.bars.push_back({from, to});
          });
    }
    std::sort(division.bars.begin(), division.bars.end());
    division.bars.erase(std::unique(division.bars.begin(), division.bars.end()), division.bars.end());
  }

  // Calls `visit(from, to)` for the pieces of a bar, but not for all that end at none of the given vertices: thousands
  // of elements may have such a bar beside them, each with few of its points.
  template <class Visit>
  void ForEachPiece(Bar bar, std::span<const std::pair<int, int>> vertices, Visit&& visit) const {
    const auto points = _band.snapped[bar];
    const int count = static_cast<int>(points.size());
    const auto getVertex = [&](int i) { return i < 0 ? bar.a : i < count ? points[i].vertex : bar.b; };
    if (points.size() < 8 * vertices.size() + 8) {
      for (int i = -1; i < count; ++i) visit(getVertex(i), getVertex(i + 1));
      return;
    }
    visit(getVertex(-1), getVertex(0));
    const int first = static_cast<int>(points.data() - _band.snapped.GetAll().data());
    for (const auto& [vertex, own] : vertices) {
      const auto begin = std::ranges::lower_bound(_placesOnBars, std::pair(vertex, first));
      if (begin != _placesOnBars.end() && begin->first == vertex && begin->second < first + count)
        visit(vertex, getVertex(begin->second - first + 1));
    }
  }

  // Vertices near a lower group's bar or triangle go there.
  Targets GetTargets(std::span<const Near> near) const {
    std::vector<const Near*> moves;
    for (const Near& found : near)
      if (found.vertex >= 0 && IsLower(found)) moves.push_back(&found);
    const auto getVertex = [](const Near* found) { return found->vertex; };
    SortByKey(moves, getVertex, [](const Near* one, const Near* two) {
      return std::tuple(one->vertex, one->kind, one->squareDistance, one->bar, one->element) <
             std::tuple(two->vertex, two->kind, two->squareDistance, two->bar, two->element);
    });
    Targets targets;
    for (std::size_t i = 0; i < moves.size(); ++i)
      if (i == 0 || moves[i]->vertex != moves[i - 1]->vertex)
        targets.emplace_back(moves[i]->vertex, GetFoot(*moves[i]));
    return targets;
  }

  bool IsLower(const Near& found) const {
    const int group = _band.group[found.vertex];
    if (found.kind == Near::VertexOnBar) {
      const int other = GetGroup(found.bar);
      return other < group || (other == group && found.bar.b < found.vertex);
    }
    const Element& element = _band.element[found.element];
    const int other = GetGroup(found.element);
    return other < group ||
           (other == group && *std::max_element(element.vertex.begin(), element.vertex.end()) < found.vertex);
  }

  GridPoint GetFoot(const Near& found) const {
    if (found.kind == Near::VertexOnBar) return GetPlace(found.bar, found.share);
    const auto& corner = _band.element[found.element].vertex;
    GridPoint place = _band.place[corner[0]];
    const Real3 way = found.share / Whole * ToReal(_band.place[corner[1]] - place) +
                      found.otherShare / Whole * ToReal(_band.place[corner[2]] - place);
    for (int axis = 0; axis < 3; ++axis) place[axis] += std::llrint(way[axis]);
    return place;
  }

  void MoveVertices(const Targets& targets) {
    std::vector<unsigned char> moved(_band.place.size());
    for (const auto& [vertex, place] : targets) {
      if (_band.place[vertex] == place) continue;
      _band.place[vertex] = place;
      _band.source[vertex] = -1;
      moved[vertex] = 1;
    }
    for (Element& element : _band.element)
      for (int vertex : element.vertex)
        if (vertex >= 0 && moved[vertex]) element.changed = true;
  }

  Band& _band;
  std::span<const Operand> _operands;
  NearFinder _finder;
  BoxTree _tree;
  int _firstNew = 0;
  std::vector<std::array<int, 2>> _passing;  // the elements whose bars made each new vertex
  std::vector<BarDivisions::Entry> _entries;
  std::vector<Near> _inside;                     // by element
  std::vector<std::pair<int, int>> _partners;    // both ways
  RawVector<std::pair<int, int>> _placesOnBars;  // vertex, and place among all points that divide bars
};

}  // namespace

void Snap(Band& band, std::span<const Operand> operands) {
  JoinVertices(band, operands, band.tolerance);
  band.joined = band.mergedInto;
  for (int& vertex : band.joined) vertex = band.Find(vertex);
  MergeEqualElements(band, operands);
  DivideFans(band, operands);
  Snapper(band, operands).Run();
  JoinVertices(band, operands, 0);
  MergeEqualElements(band, operands);
}

}  // namespace Arrangement
