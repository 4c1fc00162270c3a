#include <cmath>
#include <numeric>

#include "Directions.h"
#include "DividedElements.h"
#include "Regions.h"
#include "ZEOMathStream/ZEOBarOfRun.h"

namespace Arrangement {

namespace {

// Removes points of the cut on straight lines between flat pieces. They only show where a former mesh had a bar, and
// bodies that are cut again and again would fill with them.
class Straightener {
 public:
  Straightener(Mesh& mesh, Regions& regions) : _mesh(mesh), _regions(regions), _band(mesh.band) {}

  bool Run() {
    _elementsAt = ElementsAtVertices(_band);
    _next.assign(_band.GetNbVertices(), -1);
    _nbElements = Tabulate(_next.size(), LongBlock, [&](int i) { return static_cast<int>(_elementsAt[i].size()); });
    _isOnEdge.assign(_band.GetNbVertices(), 0);
    MarkEdgeBars();
    _normal = Tabulate(_band.plane.size(), LongBlock / 4, [&](int plane) {
      const std::array<int, 3>& corner = _band.plane[plane];
      return corner[2] < 0 ? Real3{} : GetUnit(_band.GetNormal(corner));  // none for a bar or point
    });
    _changedIn.assign(_band.GetNbVertices(), 0);
    RawVector<int> open = Select(_band.GetNbVertices(), LongBlock, [&](int vertex) { return IsNew(vertex); });
    for (int round = 1; !open.empty(); ++round) open = TakeOut(FindTargets(open), round);
    if (std::ranges::count(_changedIn, 0) == _band.GetNbVertices()) return false;
    ShapeTriangles();
    RemoveIf(_band.element, [&](int i) { return _band.element[i].IsDegenerate(); });
    RenameEdgeBars(_mesh, _regions);
    return true;
  }

 private:
  // What surrounds a vertex. Each thread uses the same lists again and again.
  struct Star {
    std::vector<const Element*> elements;
    std::vector<std::uint64_t> patchAt;  // keys made of a neighbour and an element's patch there; NoPatch for a bar
    std::vector<int> neighbours;
    std::vector<int> edges;  // neighbours along bars that don't lie inside a single surface
    std::vector<int> vanishing, remaining;
  };
  static constexpr int NoPatch = -1;

  bool IsNew(int vertex) const { return vertex >= static_cast<int>(_band.joined.size()); }

  // Returns the vertices that can be removed, each with the neighbour into which it will be merged.
  RawVector<std::pair<int, int>> FindTargets(std::span<const int> vertices) const {
    return CollectBlocks<std::pair<int, int>>(vertices.size(), ShortBlock / 4, [&](int begin, int end, auto& list) {
      Star star;
      for (int i = begin; i < end; ++i)
        if (const int target = FindTarget(vertices[i], star); target >= 0) list.emplace_back(vertices[i], target);
    });
  }

  // Merges vertices into their neighbours. This changes the surroundings of other vertices, which are returned, to be
  // tried again on many threads. Later rounds try them at once, since around a vertex with many bars only one would be
  // removed in each round. Vertices into which much was merged still wait: along a row, each would hand on everything
  // from those before it.
  RawVector<int> TakeOut(std::span<const std::pair<int, int>> moves, int round) {
    const auto nbBefore = Tabulate(moves.size(), LongBlock, [&](int i) { return _nbElements[moves[i].first]; });
    RawVector<int> open;
    Star star;
    for (std::size_t i = 0; i < moves.size(); ++i) {
      const auto& move = moves[i];
      const int vertex = move.first;
      const bool isStale = _changedIn[vertex] == round || _changedIn[move.second] == round;
      if (isStale && (round < 3 || _nbElements[vertex] > 2 * nbBefore[i])) {
        open.push_back(vertex);
        continue;
      }
      const int target = isStale ? FindTarget(vertex, star) : move.second;
      if (target < 0) continue;
      ForEachNeighbour(vertex, [&](int other) {
        if (other != target && IsEdgeBar(vertex, other)) AddEdgeBar(target, other);
        if (std::exchange(_changedIn[other], round) != round && IsNew(other)) open.push_back(other);
      });
      Join(vertex, target);
    }
    SortByKey(open, [](int vertex) { return vertex; });
    RemoveRepeats(open);
    return open;
  }

  template <class Visit>
  void ForEachElement(int vertex, Visit&& visit) const {
    for (int merged = vertex; merged >= 0; merged = _next[merged])
      for (int i : _elementsAt[merged])
        if (const Element& element = _band.element[i]; !element.IsDegenerate()) visit(element);
  }
  template <class Visit>
  void ForEachNeighbour(int vertex, Visit&& visit) const {
    ForEachElement(vertex, [&](const Element& element) {
      for (int other : element.vertex)
        if (other >= 0 && other != vertex) visit(other);
    });
  }

  void Join(int vertex, int target) {
    int last = vertex;
    for (int merged = vertex; merged >= 0; merged = _next[merged]) {
      for (int i : _elementsAt[merged]) Rename(_band.element[i], vertex, target);
      last = merged;
    }
    _next[last] = _next[target];
    _next[target] = vertex;
    _nbElements[target] += _nbElements[vertex];
    _band.mergedInto[vertex] = target;
  }
  static void Rename(Element& element, int from, int to) {
    std::replace(element.vertex.begin(), element.vertex.end(), from, to);
  }

  // Returns the neighbour into which the vertex can be merged without any change of shape, or -1.
  int FindTarget(int vertex, Star& star) const {
    if (_band.mergedInto[vertex] != vertex) return -1;
    star.elements.clear();
    ForEachElement(vertex, [&](const Element& element) { star.elements.push_back(&element); });
    if (!IsBetweenTwoPlanes(star)) return -1;
    FindNeighbours(vertex, star);
    if (star.edges.size() != 0 && star.edges.size() != 2) return -1;
    for (int other : star.edges.empty() ? star.neighbours : star.edges)
      if (IsFlat(vertex, other, star) && IsSound(vertex, other, star)) return other;
    return -1;
  }

  // Returns whether the triangles at the vertex lie in at most two planes. This quick test sorts out most vertices on
  // curved surfaces.
  bool IsBetweenTwoPlanes(const Star& star) const {
    Real3 known[2];
    int count = 0, last = -1;
    for (const Element* element : star.elements) {
      if (element->GetNbCorners() < 3 || element->plane == last) continue;
      last = element->plane;
      const Real3& normal = _normal[last];
      const auto isLike = [&](const Real3& other) {
        const Real3 cross = Cross(normal, other);
        return Dot(cross, cross) <= 1e-10;
      };
      if (std::any_of(known, known + count, isLike)) continue;
      if (count == 2) return false;
      known[count++] = normal;
    }
    return true;
  }

  void FindNeighbours(int vertex, Star& star) const {
    star.patchAt.clear();
    for (const Element* element : star.elements) {
      const int patch = element->GetNbCorners() < 3 ? NoPatch : _regions.patchOf[element->sheet];
      for (int other : element->vertex)
        if (other >= 0 && other != vertex) star.patchAt.push_back(MakeKey(other, patch));
    }
    std::ranges::sort(star.patchAt);
    star.neighbours.clear();
    star.edges.clear();
    for (auto first = star.patchAt.begin(), last = first; first != star.patchAt.end(); first = last) {
      const int other = static_cast<int>(*first >> 32);
      while (last != star.patchAt.end() && static_cast<int>(*last >> 32) == other) ++last;
      star.neighbours.push_back(other);
      if (last - first != 2 || first[0] == MakeKey(other, NoPatch) || first[0] != first[1] || IsEdgeBar(vertex, other))
        star.edges.push_back(other);
    }
  }
  // Returns whether an edge of an operand runs there. Includes bars that straightening has just made.
  bool IsEdgeBar(int vertex, int other) const {
    return _isOnEdge[vertex] && _isOnEdge[other] && _edgeBar.Find(Bar(vertex, other));
  }
  void AddEdgeBar(int vertex, int other) {
    _edgeBar[Bar(vertex, other)] = true;
    _isOnEdge[vertex] = _isOnEdge[other] = 1;
  }
  void MarkEdgeBars() {
    _edgeBar = BarMap<bool>(_regions.edgeBar.size());
    for (const Bar& bar : _regions.edgeBar)
      if (const int a = _mesh.FindInBand(bar.a), b = _mesh.FindInBand(bar.b); a >= 0 && b >= 0) AddEdgeBar(a, b);
  }
  static bool HasVertex(const Element& element, int vertex) {
    return std::find(element.vertex.begin(), element.vertex.end(), vertex) != element.vertex.end();
  }

  // Returns whether all elements keep their planes and orientations if the vertex is merged into the other one.
  bool IsFlat(int vertex, int other, const Star& star) const {
    const Real3 place = _band.GetPlace(vertex), move = _band.GetPlace(other) - place;
    return std::ranges::all_of(star.elements, [&](const Element* element) {
      return HasVertex(*element, other) || IsFlat(*element, vertex, place, move);
    });
  }
  bool IsFlat(const Element& element, int vertex, const Real3& place, const Real3& move) const {
    const auto& v = element.vertex;
    const int k = v[0] == vertex ? 0 : v[1] == vertex ? 1 : 2;
    if (element.GetNbCorners() == 1) return false;
    if (element.GetNbCorners() == 2) {
      const Real3 along = _band.GetPlace(v[1 - k]) - place, gap = Cross(along, move);
      return Dot(gap, gap) <= Limits::Flat * Limits::Flat * Dot(along, along) && Dot(along, move) <= 0;
    }
    const Real3 b = _band.GetPlace(v[(k + 1) % 3]) - place, c = _band.GetPlace(v[(k + 2) % 3]) - place, bar = c - b;
    const Real3 normal = Cross(b, c), moved = Cross(b - move, c - move);
    const double size = std::sqrt(Dot(normal, normal));
    // The triangle must neither be bent nor turned over, nor become a needle.
    return std::fabs(Dot(normal, move)) <= Limits::Flat * size &&
           Dot(normal, moved) > Limits::Needle * size * std::sqrt(Dot(bar, bar));
  }

  // Returns whether the vertex can be merged into its neighbour such that no surface is pinched, and no triangle comes
  // to lie on another (the link condition of the edge collapse). All common neighbours have to be corners of the
  // triangles that are removed. A remaining triangle with two of them must not exist already where it comes to lie.
  bool IsSound(int vertex, int other, Star& star) const {
    std::vector<int>& vanishing = star.vanishing;
    vanishing.clear();
    for (const Element* element : star.elements)
      if (HasVertex(*element, other))
        for (int corner : element->vertex)
          if (corner >= 0 && corner != vertex && corner != other) vanishing.push_back(corner);
    const auto isVanishing = [&](int corner) { return std::ranges::find(vanishing, corner) != vanishing.end(); };
    for (const Element* element : star.elements) {
      const auto& corner = element->vertex;
      if (!HasVertex(*element, other) &&
          std::ranges::all_of(corner,
                              [&](int number) { return number == vertex || (number >= 0 && isVanishing(number)); }) &&
          IsTriangle(other, *element, vertex))
        return false;
    }
    star.remaining.clear();
    for (int neighbour : star.neighbours)
      if (neighbour != other && !isVanishing(neighbour)) star.remaining.push_back(neighbour);
    return !IsNeighbourOfAny(other, star.remaining);
  }

  // Returns whether there is already a triangle where this one comes to lie if the vertex is merged into the other one.
  bool IsTriangle(int other, const Element& element, int vertex) const {
    Element moved = element;
    Rename(moved, vertex, other);
    const auto fewest = std::ranges::min(moved.vertex, {}, [&](int corner) { return _nbElements[corner]; });
    bool isKnown = false;
    ForEachElement(fewest, [&](const Element& known) {
      isKnown |= std::ranges::all_of(moved.vertex, [&](int corner) { return HasVertex(known, corner); });
    });
    return isKnown;
  }

  // Looks where there are fewer elements, since one of the vertices may be the hub of thousands.
  bool IsNeighbourOfAny(int vertex, std::span<const int> others) const {
    long around = 0;
    for (int other : others) around += _nbElements[other];
    bool isAny = false;
    if (around < _nbElements[vertex])
      for (int other : others)
        ForEachElement(other, [&](const Element& element) { isAny |= HasVertex(element, vertex); });
    else
      ForEachNeighbour(vertex, [&](int corner) { isAny |= std::ranges::binary_search(others, corner); });
    return isAny;
  }

  // ---- Better shapes ----

  // The two triangles at a bar inside a piece; -1 if the bar was flipped.
  using Pair = std::array<int, 2>;
  // Pairs by bar. The first ones are a sorted list, since often only few of them are ever looked up.
  class Pairs {
   public:
    Pairs(RawVector<std::pair<Bar, Pair>> sorted, int nbVertices) : _known(std::move(sorted)), _first(nbVertices + 1) {
      for (const auto& [bar, pair] : _known) ++_first[bar.a + 1];
      std::partial_sum(_first.begin(), _first.end(), _first.begin());
    }

    std::size_t GetCount() const { return _known.size(); }
    const std::pair<Bar, Pair>& operator[](int i) const { return _known[i]; }
    Pair* Find(Bar bar) {
      const auto from = _known.begin() + _first[bar.a], to = _known.begin() + _first[bar.a + 1];
      const auto known =
          std::lower_bound(from, to, bar, [](const auto& entry, Bar other) { return entry.first < other; });
      return known != to && known->first == bar ? &known->second : _made.Find(bar);
    }
    bool Has(Bar bar) { return Find(bar) && (*Find(bar))[0] >= 0; }
    void Set(Bar bar, const Pair& pair) { (Find(bar) ? *Find(bar) : _made[bar]) = pair; }

   private:
    RawVector<std::pair<Bar, Pair>> _known;
    std::vector<int> _first;  // by lower end of the bar: its first entry in `_known`; one more entry for the end
    BarMap<Pair> _made;
  };

  // Flips bars between two triangles of a flat piece until the triangles are as round as possible (Delaunay). Removed
  // vertices leave needles, which the next cut would meet far from where it is.
  void ShapeTriangles() {
    Pairs pairs(FindPairs(), _band.GetNbVertices());
    const auto toFlip = Collect<Bar>(pairs.GetCount(), ShortBlock, [&](int i, std::vector<Bar>& list) {
      const auto& [bar, pair] = pairs[i];
      if (IsBetterFlipped(GetQuadrangle(bar, pair))) list.push_back(bar);
    });
    std::vector<Bar> open(toFlip.begin(), toFlip.end());
    for (std::size_t left = 20 * pairs.GetCount(); !open.empty() && left > 0; --left) {
      constexpr int Many = 65536;
      if (left % Many == 0) ZEOBarOfRun::CheckForCancel();
      const Bar bar = open.back();
      open.pop_back();
      if (pairs.Has(bar)) Flip(bar, pairs, open);
    }
  }

  // Returns the pairs of triangles at bars that can be flipped. Only triangles whose corners all lie on cuts or edges
  // count, since others are connected around their vertices. A third triangle at the bar, or one of another patch,
  // means that the bar stays. Where a vertex was removed, all corners around it are marked as changed.
  RawVector<std::pair<Bar, Pair>> FindPairs() const {
    auto uses = Collect<std::pair<Bar, int>>(_band.element.size(), LongBlock, [&](int i, auto& list) {
      const auto& v = _band.element[i].vertex;
      for (int k = 0; k < 3 && v[2] >= 0 && !_band.element[i].IsDegenerate(); ++k)
        if (const Bar bar(v[k], v[(k + 1) % 3]); _changedIn[bar.a] && _changedIn[bar.b]) list.emplace_back(bar, i);
    });
    SortByKey(uses, [](const auto& use) { return use.first.GetKey(); });
    const RawVector<int> run = FindRuns(uses, [](const auto& one, const auto& two) { return one.first == two.first; });
    return Collect<std::pair<Bar, Pair>>(run.size() - 1, 4 * ShortBlock, [&](int k, auto& list) {
      const auto [bar, one] = uses[run[k]];
      const int two = uses[run[k + 1] - 1].second;
      if (run[k + 1] == run[k] + 2 && IsOnePiece(one, two) && !IsEdgeBar(bar.a, bar.b))
        list.push_back({bar, {one, two}});
    });
  }

  bool IsOnePiece(int one, int two) const {
    const Element &first = _band.element[one], &second = _band.element[two];
    const auto isSpecial = [&](int vertex) { return _regions.isSpecial[_mesh.GetBandVertex(vertex)]; };
    return _regions.patchOf[first.sheet] == _regions.patchOf[second.sheet] &&
           std::all_of(first.vertex.begin(), first.vertex.end(), isSpecial) &&
           std::all_of(second.vertex.begin(), second.vertex.end(), isSpecial);
  }

  // Two triangles a, b, p and b, a, d. If they have opposite orientations, d is -1.
  struct Quadrangle {
    int p, a, b, d;
  };
  Quadrangle GetQuadrangle(Bar bar, const Pair& pair) const {
    const auto &first = _band.element[pair[0]].vertex, &second = _band.element[pair[1]].vertex;
    const auto findApex = [&](const std::array<int, 3>& vertex) {
      int k = 0;
      while (vertex[k] == bar.a || vertex[k] == bar.b) ++k;
      return k;
    };
    const int i = findApex(first), j = findApex(second), b = first[(i + 2) % 3];
    return {first[i], first[(i + 1) % 3], b, second[(j + 1) % 3] == b ? second[j] : -1};
  }

  void Flip(Bar bar, Pairs& pairs, std::vector<Bar>& open) {
    const auto [one, two] = *pairs.Find(bar);
    const Quadrangle quadrangle = GetQuadrangle(bar, {one, two});
    if (!IsBetterFlipped(quadrangle)) return;
    const int p = quadrangle.p, a = quadrangle.a, b = quadrangle.b, d = quadrangle.d;
    bool isKnown = pairs.Has(Bar(p, d)) || IsUsedOutside(p, d);
    ForEachNeighbour(p, [&](int other) { isKnown |= other == d; });
    if (isKnown) return;
    _band.element[one].vertex = {p, a, d};
    _band.element[two].vertex = {d, b, p};
    pairs.Set(bar, {-1, -1});
    pairs.Set(Bar(p, d), {one, two});
    const auto move = [&](Bar side, int from, int to) {
      if (Pair* pair = pairs.Find(side)) std::replace(pair->begin(), pair->end(), from, to);
    };
    move(Bar(a, d), two, one);
    move(Bar(b, p), one, two);
    for (const Bar side : {Bar(p, a), Bar(a, d), Bar(d, b), Bar(b, p)})
      if (pairs.Has(side)) open.push_back(side);
  }

  // Returns whether a triangle outside the band has this bar. Such a bar has no new ends, and both ends lie on cuts or
  // edges, so its uses are known.
  bool IsUsedOutside(int one, int two) const {
    if (IsNew(one) || IsNew(two)) return false;
    const Bar bar(_mesh.GetBandVertex(one), _mesh.GetBandVertex(two));
    const auto uses = std::ranges::equal_range(_regions.use, bar, {}, &BarUse::bar);
    return std::ranges::any_of(uses, [this](const BarUse& use) { return !_mesh.IsInBand(use.triangle); });
  }

  bool IsBetterFlipped(const Quadrangle& quadrangle) const {
    const auto [p, a, b, d] = quadrangle;
    if (d < 0) return false;
    const Real3 origin = _band.GetPlace(a), along = _band.GetPlace(b) - origin;
    const Real3 normal = Cross(along, _band.GetPlace(p) - origin);
    const double length = std::sqrt(Dot(along, along)), size = std::sqrt(Dot(normal, normal));
    const Real3 up = (1 / (length * size)) * Cross(normal, along);
    const auto getPlace = [&](int vertex) {
      const Real3 offset = _band.GetPlace(vertex) - origin;
      return std::array{Dot(offset, along) / length, Dot(offset, up)};
    };
    if (std::fabs(Dot(_band.GetPlace(d) - origin, normal)) > Limits::Flat * size) return false;
    const auto one = getPlace(p), two = getPlace(d), end = getPlace(b);
    const auto isLeft = [&](const std::array<double, 2>& u, const std::array<double, 2>& v,
                            const std::array<double, 2>& w) {
      const double x = v[0] - u[0], y = v[1] - u[1];
      return x * (w[1] - u[1]) - y * (w[0] - u[0]) > Limits::Needle * std::sqrt(x * x + y * y);
    };
    return IsClearlyInCircle({0, 0}, end, one, two) && isLeft(one, {0, 0}, two) && isLeft(two, end, one);
  }

  Mesh& _mesh;
  Regions& _regions;
  Band& _band;
  // The elements that each vertex had at first, and a linked list of the vertices that were merged into it.
  ElementsAtVertices _elementsAt;
  std::vector<int> _next;
  RawVector<Real3> _normal;              // by plane before the cut
  RawVector<int> _nbElements;            // by vertex, with those of all that were merged into it
  std::vector<int> _changedIn;           // by vertex: last round in which a neighbour was removed, otherwise 0
  BarMap<bool> _edgeBar;                 // by vertices of the band
  std::vector<unsigned char> _isOnEdge;  // by vertex: is an end of such a bar
};

}  // namespace

bool Straighten(Mesh& mesh, Regions& regions) { return Straightener(mesh, regions).Run(); }

}  // namespace Arrangement
