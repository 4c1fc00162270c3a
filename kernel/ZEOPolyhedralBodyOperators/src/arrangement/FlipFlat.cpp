#include <algorithm>
#include <cmath>

#include "Regions.h"

namespace Arrangement {

namespace {

// Snapping and shortening leave triangles whose corners lie in a row, so that they have no normal, and others that are
// turned over: a corner went over the bar on its other side, and they lie folded on their neighbours. Where nothing but
// their own surface goes over that bar, it is turned: the triangle and its neighbour there become two others.
class Flipper {
 public:
  Flipper(Mesh& mesh, const Regions& regions, double resolution)
      : _mesh(mesh), _regions(regions), _band(mesh.band), _harmless(0.125 * resolution / _band.grid.GetStep()) {}

  bool Run() {
    bool isAny = false;
    while (RunOnce()) isAny = true;
    if (isAny) RemoveIf(_band.element, [this](int i) { return IsGone(_band.element[i]); });
    return isAny;
  }

 private:
  static constexpr double Rounding = 8;  // steps of the grid

  // What two triangles become. Where there is one already that runs the other way, both vanish.
  struct Turn {
    int neighbour = -1;
    std::array<Element, 2> made;
    std::array<int, 2> reversed{-1, -1};
    double gain = 0;  // twice the area that no longer lies on others
  };

  // Whether it turned any bar. Then more may lie on what was beside it.
  bool RunOnce() {
    RawVector<int> open = Select(_band.element.size(), LongBlock / 2, [&](int i) {
      const Element& element = _band.element[i];
      return element.GetNbCorners() == 3 && !IsGone(element) && (IsFlat(element) || IsTurnedOver(element));
    });
    FindSurroundings(open);
    bool isAny = false;
    for (; !open.empty() && Flip(open); isAny = true) {
      // No others become flat.
      RemoveIf(open, [&](int i) {
        const Element& element = _band.element[open[i]];
        return IsGone(element) || !(IsFlat(element) || IsTurnedOver(element));
      });
      RemoveIf(_surroundings, [&](int i) { return IsGone(_band.element[_surroundings[i]]); });
    }
    return isAny;
  }

  Real3 GetNormal(const Element& element) const {
    const Real3 a = _band.GetPlace(element.vertex[0]);
    return Cross(_band.GetPlace(element.vertex[1]) - a, _band.GetPlace(element.vertex[2]) - a);
  }
  static double GetLength(const Real3& way) { return std::sqrt(Dot(way, way)); }
  double GetArea(const Element& element) const { return GetLength(GetNormal(element)); }  // twice
  // From its corner number `side` to the next.
  double GetSquareLength(const Element& element, int side) const {
    const Real3 way = _band.GetPlace(element.vertex[(side + 1) % 3]) - _band.GetPlace(element.vertex[side]);
    return Dot(way, way);
  }
  int FindLongestSide(const Element& element) const {
    int longest = 0;
    for (int side : {1, 2})
      if (GetSquareLength(element, side) > GetSquareLength(element, longest)) longest = side;
    return longest;
  }
  bool IsFlat(const Element& element) const {
    const Real3 normal = GetNormal(element);
    return Dot(normal, normal) <= Rounding * Rounding * GetSquareLength(element, FindLongestSide(element));
  }
  // Against its operand's triangle.
  bool IsTurnedOver(const Element& element) const {
    const SourceTriangle& source = _band.sources[element.sources][0];
    const Operand& operand = _mesh.operands[source.operand];
    const auto& [a, b, c] = operand.corner[source.triangle];
    const ZEOMathPoint& origin = operand.position[a];
    const ZEOMathVector normal = (operand.position[b] - origin) ^ (operand.position[c] - origin);
    return source.sign * Dot(GetNormal(element), {normal.GetX(), normal.GetY(), normal.GetZ()}) < 0;
  }
  static bool IsGone(const Element& element) { return element.vertex[0] == element.vertex[1]; }

  void FindSurroundings(std::span<const int> elements) {
    _isCorner.assign(_band.GetNbVertices(), 0);
    for (int own : elements)
      for (int vertex : _band.element[own].vertex) _isCorner[vertex] = 1;
    _surroundings = Select(elements.empty() ? 0 : _band.element.size(), LongBlock, [&](int i) {
      return !IsGone(_band.element[i]) &&
             std::ranges::any_of(_band.element[i].vertex, [&](int vertex) { return vertex >= 0 && _isCorner[vertex]; });
    });
  }

  bool Flip(std::span<const int> open) {
    _elementsAt = ElementsAtVertices(_band, _surroundings);
    // Each sees its surroundings as they were, so neighbours wait for the next round.
    std::vector<unsigned char> isTouched(_band.GetNbVertices());
    const auto isAnyTouched = [&](const Element& element) {
      return std::ranges::any_of(element.vertex, [&](int vertex) { return isTouched[vertex] != 0; });
    };
    bool isAny = false;
    for (const int own : open) {
      if (isAnyTouched(_band.element[own])) continue;
      const Turn turn = FindTurn(own);
      if (turn.neighbour < 0 || isAnyTouched(_band.element[turn.neighbour])) continue;
      for (const int number : {own, turn.neighbour})
        for (int vertex : _band.element[number].vertex) isTouched[vertex] = 1;
      const std::array<int, 2> number{own, turn.neighbour};
      for (int k = 0; k < 2; ++k) {
        _band.element[number[k]] = turn.made[k];
        if (turn.reversed[k] >= 0)
          for (const int gone : {number[k], turn.reversed[k]}) _band.element[gone].vertex.fill(turn.made[k].vertex[0]);
      }
      isAny = true;
    }
    return isAny;
  }

  // A flat triangle gives way over its longest side, a folded one over that where most is won.
  Turn FindTurn(int number) const {
    const Element& element = _band.element[number];
    if (IsFlat(element)) return MakeTurn(number, FindLongestSide(element), true);
    Turn best;
    for (int side = 0; side < 3; ++side)
      if (const Turn turn = MakeTurn(number, side, false); turn.gain > best.gain) best = turn;
    return best;
  }

  Turn MakeTurn(int number, int side, bool isFlat) const {
    const Element& element = _band.element[number];
    const int from = element.vertex[side], to = element.vertex[(side + 1) % 3], middle = element.vertex[(side + 2) % 3];
    const int other = FindNeighbour(number, to, from);
    if (other < 0) return {};
    const Element& neighbour = _band.element[other];
    const int apex = *std::find_if(neighbour.vertex.begin(), neighbour.vertex.end(),
                                   [&](int vertex) { return vertex != from && vertex != to; });
    if ((!isFlat && !AreFolded(element, neighbour)) || !MaySwap(element, neighbour, {middle, from, to, apex}))
      return {};
    Turn turn{.neighbour = other, .made = {neighbour, neighbour}};
    turn.made[0].vertex = {to, middle, apex};
    turn.made[1].vertex = {middle, from, apex};
    // Two triangles between marked vertices must not share a sheet: they may come apart.
    turn.made[0].sheet = element.sheet;
    turn.gain = GetArea(element) + GetArea(neighbour);
    const bool areJoined = AreJoined(middle, apex);
    for (int k = 0; k < 2; ++k) {
      turn.made[k].changed = true;
      turn.reversed[k] = areJoined ? FindReversed(turn.made[k]) : -1;
      if (turn.reversed[k] >= 0) {
        const Element& reversed = _band.element[turn.reversed[k]];
        if (!MaySwap(element, reversed, {middle, from, to, apex}) || HasEdges(reversed)) return {};
        turn.gain += GetArea(reversed);
      } else {
        if (IsFlat(turn.made[k])) return {};
        turn.gain -= GetArea(turn.made[k]);
      }
    }
    if (areJoined && turn.reversed[0] < 0 && turn.reversed[1] < 0) return {};
    return isFlat || turn.gain > Rounding * std::sqrt(GetSquareLength(element, side)) ? turn : Turn();
  }

  // Whether they lie on each other in one plane.
  bool AreFolded(const Element& one, const Element& two) const {
    const Real3 first = GetNormal(one), second = GetNormal(two);
    if (Dot(first, second) >= 0) return false;
    const bool isFirst = Dot(first, first) > Dot(second, second);
    const Real3& normal = isFirst ? first : second;
    const Real3 place = _band.GetPlace((isFirst ? one : two).vertex[0]);
    return std::ranges::all_of((isFirst ? two : one).vertex, [&](int vertex) {
      return std::fabs(Dot(normal, _band.GetPlace(vertex) - place)) <=
             std::max(Rounding, _harmless) * GetLength(normal);
    });
  }

  static bool HasVertex(const Element& element, int vertex) {
    return std::find(element.vertex.begin(), element.vertex.end(), vertex) != element.vertex.end();
  }
  // Calls `visit(element)` for all at both vertices; false when they aren't known.
  template <class Visit>
  bool VisitBar(int one, int two, Visit&& visit) const {
    if (!_isCorner[one]) std::swap(one, two);
    if (!_isCorner[one]) return false;
    for (int i : _elementsAt[one])
      if (HasVertex(_band.element[i], two)) visit(i);
    return true;
  }
  bool AreJoined(int one, int two) const {
    bool isAny = false;
    return !VisitBar(one, two, [&](int) { isAny = true; }) || isAny;
  }

  // The triangle with the same corners that runs the other way; -1 when there is none.
  int FindReversed(const Element& element) const {
    const auto& [a, b, c] = element.vertex;
    int reversed = -1;
    VisitBar(a, b, [&](int i) {
      const auto& v = _band.element[i].vertex;
      for (int k = 0; k < 3; ++k)
        if (v[k] == b && v[(k + 1) % 3] == a && v[(k + 2) % 3] == c) reversed = i;
    });
    return reversed;
  }

  // Also where the operands' triangles outside the band end.
  bool IsEdge(int from, int to) const {
    const Bar bar(_mesh.GetBandVertex(from), _mesh.GetBandVertex(to));
    const auto uses = std::ranges::equal_range(_regions.use, bar, {}, &BarUse::bar);
    return std::ranges::binary_search(_regions.edgeBar, bar) ||
           std::ranges::any_of(uses, [this](const BarUse& use) { return !_mesh.IsInBand(use.triangle); });
  }
  bool HasEdges(const Element& element) const {
    const auto& [a, b, c] = element.vertex;
    return IsEdge(a, b) || IsEdge(b, c) || IsEdge(c, a);
  }

  // The triangle that runs from one vertex to the other, when it is the only one beside the given one and no edge lies
  // there; else -1.
  int FindNeighbour(int element, int from, int to) const {
    if (IsEdge(from, to)) return -1;
    int neighbour = -1, count = 0;
    VisitBar(from, to, [&](int i) {
      if (i == element) return;
      neighbour = i;
      ++count;
    });
    if (count != 1 || _band.element[neighbour].GetNbCorners() < 3) return -1;
    const auto& v = _band.element[neighbour].vertex;
    for (int k = 0; k < 3; ++k)
      if (v[k] == from && v[(k + 1) % 3] == to) return neighbour;
    return -1;
  }

  // Sheets hang together around vertices without mark, so there must be none of these between two sheets.
  bool MaySwap(const Element& one, const Element& two, std::array<int, 4> vertices) const {
    if (one.sheet == two.sheet) return true;
    return _regions.patchOf[one.sheet] == _regions.patchOf[two.sheet] &&
           std::all_of(vertices.begin(), vertices.end(),
                       [this](int vertex) { return _regions.isSpecial[_mesh.GetBandVertex(vertex)] != 0; });
  }

  Mesh& _mesh;
  const Regions& _regions;
  Band& _band;
  const double _harmless;                // a way too short to make a crossing that counts
  std::vector<unsigned char> _isCorner;  // by vertex: of those that were to be turned at first
  RawVector<int> _surroundings;          // all elements at such corners
  ElementsAtVertices _elementsAt;
};

}  // namespace

bool FlipFlat(Mesh& mesh, const Regions& regions, double resolution) {
  return Flipper(mesh, regions, resolution).Run();
}

}  // namespace Arrangement
