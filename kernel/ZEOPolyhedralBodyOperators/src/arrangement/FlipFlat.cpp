#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "Directions.h"
#include "Regions.h"

namespace Arrangement {

namespace {

// Flips bars to remove two kinds of triangles that snapping and shortening leave: flat ones, whose corners lie in a
// row, so that they have no normal, and reversed ones. In these, a corner was moved across the opposite bar, so that
// they lie folded on their neighbours. Such a bar is flipped unless something other than their own surface ends or
// passes there.
class Flipper {
 public:
  Flipper(Mesh& mesh, Regions& regions, double resolution)
      : _mesh(mesh),
        _regions(regions),
        _band(mesh.band),
        _harmless(Limits::HarmlessMove * resolution / _band.grid.GetStep()) {}

  bool Run() {
    RawVector<int> open = Select(_band.element.size(), LongBlock / 2, [this](int i) { return HasToFlip(i); });
    if (open.empty()) return false;
    _elementsAt = ElementsAtVertices(_band);
    _outside = FindBarsOutside();
    bool isAny = false;
    for (bool isMore = true; isMore; isAny |= isMore) {
      isMore = false;
      for (std::size_t i = 0; i < open.size(); ++i)
        for (int other = Flip(open[i]); other >= 0; other = Flip(open[i])) {
          open.push_back(other);  // either of the two may lie on the next triangle now
          isMore = true;
        }
      std::erase_if(open, [this](int i) { return !HasToFlip(i); });
    }
    if (isAny) RemoveIf(_band.element, [this](int i) { return _band.element[i].IsDegenerate(); });
    return isAny;
  }

 private:
  // The two triangles that replace two others when their common bar is flipped. If there is a triangle with the same
  // corners that faces the other way, both are removed.
  struct BarFlip {
    int neighbour = -1;
    std::array<Element, 2> made;  // the last corner of each is new to it
    std::array<int, 2> reversed{-1, -1};
    double gain = 0;  // twice the area that no longer overlaps
  };

  RawVector<Bar> FindBarsOutside() const {
    auto bars = _mesh.CollectFromTriangles<Bar>([this](int triangle, std::vector<Bar>& list) {
      if (_mesh.IsInBand(triangle)) return;
      const auto vertex = _mesh.GetVertices(triangle);
      const auto isKnown = [&](int k) { return _mesh.FindInBand(vertex[k]) >= 0; };
      for (int k = 0; k < 3; ++k)
        if (isKnown(k) && isKnown((k + 1) % 3)) list.emplace_back(vertex[k], vertex[(k + 1) % 3]);
    });
    SortByKey(bars, [](Bar bar) { return bar.GetKey(); });
    return bars;
  }

  // Returns the vectors from each corner to the next one.
  std::array<Real3, 3> GetSides(const Element& element) const {
    const Real3 a = _band.GetPlace(element.vertex[0]), b = _band.GetPlace(element.vertex[1]),
                c = _band.GetPlace(element.vertex[2]);
    return {b - a, c - b, a - c};
  }
  static int FindLongest(const std::array<Real3, 3>& sides) {
    const auto getSquare = [](const Real3& side) { return Dot(side, side); };
    return static_cast<int>(std::ranges::max_element(sides, {}, getSquare) - sides.begin());
  }
  double GetArea(const Element& element) const { return GetLength(_band.GetNormal(element.vertex)); }  // twice the area

  bool HasToFlip(int number) const {
    const Element& element = _band.element[number];
    return element.GetNbCorners() == 3 && !element.IsDegenerate() && (IsFlat(element) || IsTurnedOver(element));
  }
  bool IsFlat(const Element& element) const {
    const auto sides = GetSides(element);
    const Real3 normal = Cross(sides[0], sides[1]), &longest = sides[FindLongest(sides)];
    return Dot(normal, normal) <= Limits::Flat * Limits::Flat * Dot(longest, longest);
  }
  // Returns whether an element faces against its operand's triangle.
  bool IsTurnedOver(const Element& element) const {
    const SourceTriangle& source = _band.sources[element.sources][0];
    const Operand& operand = _mesh.operands[source.operand];
    const auto& [a, b, c] = operand.corner[source.triangle];
    const ZEOMathPoint& origin = operand.position[a];
    const ZEOMathVector normal = (operand.position[b] - origin) ^ (operand.position[c] - origin);
    return source.sign * Dot(_band.GetNormal(element.vertex), ToReal(normal)) < 0;
  }

  // Returns the neighbour with which the triangle was flipped, or -1 if it stays.
  int Flip(int number) {
    if (!HasToFlip(number)) return -1;
    const BarFlip flip = FindFlip(number);
    if (flip.neighbour < 0) return -1;
    _regions.isBent.resize(_band.GetNbVertices());
    for (int k = 0; k < 2; ++k) {
      for (const int vertex : flip.made[k].vertex) _regions.isBent[vertex] = 1;
      const int changed = k == 0 ? number : flip.neighbour;
      _band.element[changed] = flip.made[k];
      if (flip.reversed[k] < 0)
        AddAt(flip.made[k].vertex[2], changed);
      else
        for (const int gone : {changed, flip.reversed[k]}) _band.element[gone].vertex.fill(flip.made[k].vertex[0]);
    }
    return flip.neighbour;
  }

  // Returns the best flip for a triangle: a flat one is flipped over its longest side, a folded one over the side that
  // removes most overlap.
  BarFlip FindFlip(int number) const {
    const Element& element = _band.element[number];
    if (IsFlat(element)) return MakeFlip(number, FindLongest(GetSides(element)), true);
    BarFlip best;
    for (int side = 0; side < 3; ++side)
      if (const BarFlip flip = MakeFlip(number, side, false); flip.gain > best.gain) best = flip;
    return best;
  }

  BarFlip MakeFlip(int number, int side, bool isFlat) const {
    const Element& element = _band.element[number];
    const int from = element.vertex[side], to = element.vertex[(side + 1) % 3], middle = element.vertex[(side + 2) % 3];
    const int other = FindNeighbour(number, to, from);
    if (other < 0) return {};
    const Element& neighbour = _band.element[other];
    const int apex = *std::find_if(neighbour.vertex.begin(), neighbour.vertex.end(),
                                   [&](int vertex) { return vertex != from && vertex != to; });
    if (!isFlat && !AreFolded(element, neighbour)) return {};
    // A sheet is connected around its unmarked vertices. Two triangles between marked vertices must not have a sheet in
    // common, since they may be separated.
    const bool isMiddleMarked = IsMarked(middle), isApexMarked = IsMarked(apex);
    if (!IsOnePatch(element, neighbour) || (element.sheet != neighbour.sheet && !isMiddleMarked && !isApexMarked))
      return {};
    BarFlip flip{.neighbour = other, .made = {neighbour, neighbour}};
    flip.made[0].vertex = {to, middle, apex};
    flip.made[1].vertex = {from, apex, middle};
    flip.made[0].sheet = isApexMarked ? element.sheet : neighbour.sheet;
    flip.made[1].sheet = isMiddleMarked ? neighbour.sheet : element.sheet;
    for (Element& made : flip.made) made.changed = true;
    flip.gain = GetArea(element) + GetArea(neighbour);
    if (!FindReversed(flip)) return {};
    const bool areNew = flip.reversed[0] < 0 && flip.reversed[1] < 0;
    if (areNew && (AreJoined(middle, apex) || IsEdge(middle, apex))) return {};
    return isFlat || flip.gain > Limits::Flat * GetLength(GetSides(element)[side]) ? flip : BarFlip();
  }

  // Finds existing triangles against which the new ones cancel. Returns false if a new triangle would be flat or exist
  // twice, or if the triangle against it has to stay.
  bool FindReversed(BarFlip& flip) const {
    for (int k = 0; k < 2; ++k) {
      const Element& made = flip.made[k];
      flip.reversed[k] = FindLike(made);
      if (flip.reversed[k] < 0) {
        if (IsFlat(made)) return false;
        flip.gain -= GetArea(made);
        continue;
      }
      const Element& reversed = _band.element[flip.reversed[k]];
      if (IsSameSense(reversed.vertex, made.vertex) || !IsOnePatch(made, reversed) || HasEdges(reversed) ||
          IsPassedAt(made.vertex[0], reversed))
        return false;
      flip.gain += GetArea(reversed);
    }
    return true;
  }

  // Returns whether two triangles lie on each other in one plane.
  bool AreFolded(const Element& one, const Element& two) const {
    const Real3 first = _band.GetNormal(one.vertex), second = _band.GetNormal(two.vertex);
    if (Dot(first, second) >= 0) return false;
    const bool isFirst = Dot(first, first) > Dot(second, second);
    const Real3& normal = isFirst ? first : second;
    const Real3 place = _band.GetPlace((isFirst ? one : two).vertex[0]);
    return std::ranges::all_of((isFirst ? two : one).vertex, [&](int vertex) {
      return std::fabs(Dot(normal, _band.GetPlace(vertex) - place)) <=
             std::max(Limits::Flat, _harmless) * GetLength(normal);
    });
  }

  void AddAt(int vertex, int element) {
    const auto known = _elementsAt[vertex];
    std::vector<int>& added = _addedAt[vertex];
    if (std::ranges::find(known, element) == known.end() && std::ranges::find(added, element) == added.end())
      added.push_back(element);
  }
  // Calls `visit(element)` for all elements that have both vertices.
  template <class Visit>
  void VisitBar(int one, int two, Visit&& visit) const {
    if (_elementsAt[one].size() > _elementsAt[two].size()) std::swap(one, two);
    const auto visitAmong = [&](std::span<const int> elements) {
      for (int i : elements)
        if (HasVertex(_band.element[i], one) && HasVertex(_band.element[i], two)) visit(i);
    };
    visitAmong(_elementsAt[one]);
    if (const auto added = _addedAt.find(one); added != _addedAt.end()) visitAmong(added->second);
  }
  static bool HasVertex(const Element& element, int vertex) {
    return std::ranges::find(element.vertex, vertex) != element.vertex.end();
  }
  bool AreJoined(int one, int two) const {
    bool isAny = false;
    VisitBar(one, two, [&](int) { isAny = true; });
    return isAny;
  }

  // Returns the triangle with the same corners, or -1.
  int FindLike(const Element& element) const {
    const auto& [a, b, c] = element.vertex;
    int like = -1;
    VisitBar(a, b, [&, c = c](int i) {
      if (HasVertex(_band.element[i], c)) like = i;
    });
    return like;
  }

  // Returns whether a bar lies on an edge, or is also a bar of triangles outside the band.
  bool IsEdge(int from, int to) const {
    const Bar bar(_mesh.GetBandVertex(from), _mesh.GetBandVertex(to));
    return std::ranges::binary_search(_regions.edgeBar, bar) || std::ranges::binary_search(_outside, bar);
  }
  bool HasEdges(const Element& element) const {
    const auto& [a, b, c] = element.vertex;
    return IsEdge(a, b) || IsEdge(b, c) || IsEdge(c, a);
  }

  // Returns whether a line along which other surfaces meet this one passes over the triangle's corner. If the triangle
  // were removed, the line would have a gap there. Patches don't show this, since a line may end inside one.
  bool IsPassedAt(int corner, const Element& element) const {
    return std::ranges::all_of(element.vertex, [&](int other) {
      int count = 0;
      if (other != corner) VisitBar(corner, other, [&count](int) { ++count; });
      return other == corner || count > 2;
    });
  }

  // Returns the triangle that runs from one vertex to the other, if it is the only one there besides `element` and no
  // edge lies there; otherwise -1.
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

  // Returns whether a cut, a fold or an edge passes through the vertex.
  bool IsMarked(int vertex) const { return _regions.isSpecial[_mesh.GetBandVertex(vertex)] != 0; }
  bool IsOnePatch(const Element& one, const Element& two) const {
    return _regions.patchOf[one.sheet] == _regions.patchOf[two.sheet];
  }

  Mesh& _mesh;
  Regions& _regions;
  Band& _band;
  const double _harmless;  // a move too short to make a crossing that counts
  // By vertex: the elements that were there in the beginning, even if they no longer are, and those that were added.
  ElementsAtVertices _elementsAt;
  std::unordered_map<int, std::vector<int>> _addedAt;
  RawVector<Bar> _outside;  // bars between vertices of the band that triangles outside it have, sorted
};

}  // namespace

bool FlipFlat(Mesh& mesh, Regions& regions, double resolution) { return Flipper(mesh, regions, resolution).Run(); }

}  // namespace Arrangement
