#include <algorithm>
#include <cmath>

#include "Regions.h"

namespace Arrangement {

namespace {

// Triangles whose corners lie in a row have no normal. Where nothing but their own surface goes over the long bar, it
// is turned: the neighbour there and the flat triangle become two others.
class Flipper {
 public:
  Flipper(Mesh& mesh, const Regions& regions) : _mesh(mesh), _regions(regions), _band(mesh.band) {}

  bool Run() {
    RawVector<Flat> flat = FindFlat();
    FindSurroundings(flat);
    bool isAny = false;
    for (; !flat.empty() && Flip(flat); isAny = true) {
      // No others become flat.
      RemoveIf(flat, [&](int i) { return FindMiddle(_band.element[flat[i].element]) < 0; });
    }
    return isAny;
  }

 private:
  // The corner between the others is number `middle`.
  struct Flat {
    int element, middle;
  };

  RawVector<Flat> FindFlat() const {
    return Collect<Flat>(_band.element.size(), LongBlock / 2, [&](int i, std::vector<Flat>& list) {
      if (const int middle = FindMiddle(_band.element[i]); middle >= 0) list.push_back({i, middle});
    });
  }

  int FindMiddle(const Element& element) const {
    constexpr double rounding = 8;  // steps of the grid
    if (element.GetNbCorners() < 3) return -1;
    const Real3 a = _band.GetPlace(element.vertex[0]), b = _band.GetPlace(element.vertex[1]) - a,
                c = _band.GetPlace(element.vertex[2]) - a, normal = Cross(b, c), ways[3] = {c - b, c, b};
    double longest = 0;
    int middle = -1;
    for (int k = 0; k < 3; ++k)
      if (const double square = Dot(ways[k], ways[k]); square > longest) {
        longest = square;
        middle = k;
      }
    return Dot(normal, normal) <= rounding * rounding * longest ? middle : -1;
  }

  void FindSurroundings(std::span<const Flat> flat) {
    if (flat.empty()) return;
    std::vector<unsigned char> isCorner(_band.GetNbVertices());
    for (const Flat& own : flat)
      for (int vertex : _band.element[own.element].vertex) isCorner[vertex] = 1;
    _surroundings = Select(_band.element.size(), LongBlock, [&](int i) {
      return std::ranges::any_of(_band.element[i].vertex, [&](int vertex) { return vertex >= 0 && isCorner[vertex]; });
    });
  }

  bool Flip(std::span<const Flat> flat) {
    _elementsAt = ElementsAtVertices(_band, _surroundings);
    // Each sees its surroundings as they were, so neighbours wait for the next round.
    std::vector<unsigned char> isTouched(_band.GetNbVertices());
    bool isAny = false;
    for (const Flat& own : flat) {
      Element& element = _band.element[own.element];
      const int middle = element.vertex[own.middle], from = element.vertex[(own.middle + 2) % 3],
                to = element.vertex[(own.middle + 1) % 3];
      if (isTouched[middle] || isTouched[from] || isTouched[to]) continue;
      const int other = FindNeighbour(own.element, from, to);
      if (other < 0) continue;
      Element& neighbour = _band.element[other];
      const int apex = *std::find_if(neighbour.vertex.begin(), neighbour.vertex.end(),
                                     [&](int vertex) { return vertex != from && vertex != to; });
      if (isTouched[apex] || AreJoined(middle, apex) || !MaySwap(element, neighbour, {middle, from, to, apex}))
        continue;
      Element one = neighbour, two = neighbour;
      one.vertex = {from, middle, apex};
      two.vertex = {middle, to, apex};
      one.changed = two.changed = true;
      one.sheet = element.sheet;  // Two triangles between marked vertices must not share one: they may come apart.
      if (FindMiddle(one) >= 0 || FindMiddle(two) >= 0) continue;
      element = one;
      neighbour = two;
      for (int vertex : {middle, from, to, apex}) isTouched[vertex] = 1;
      isAny = true;
    }
    return isAny;
  }

  static bool HasVertex(const Element& element, int vertex) {
    return std::find(element.vertex.begin(), element.vertex.end(), vertex) != element.vertex.end();
  }
  bool AreJoined(int one, int two) const {
    return std::ranges::any_of(_elementsAt[one], [&](int i) { return HasVertex(_band.element[i], two); });
  }

  // The triangle that runs from one vertex to the other, when it is the only one beside the given one and no edge lies
  // there; else -1.
  int FindNeighbour(int element, int from, int to) const {
    const Bar bar(_mesh.GetBandVertex(from), _mesh.GetBandVertex(to));
    if (std::binary_search(_regions.edgeBar.begin(), _regions.edgeBar.end(), bar)) return -1;
    const auto byBar = [](const BarUse& use, Bar other) { return use.bar < other; };
    auto use = std::lower_bound(_regions.use.begin(), _regions.use.end(), bar, byBar);
    for (; use != _regions.use.end() && use->bar == bar; ++use)
      if (!_mesh.IsInBand(use->triangle)) return -1;
    int neighbour = -1;
    for (int i : _elementsAt[from]) {
      if (i == element || !HasVertex(_band.element[i], to)) continue;
      if (neighbour >= 0 || _band.element[i].GetNbCorners() < 3) return -1;
      neighbour = i;
    }
    if (neighbour < 0) return -1;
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
  RawVector<int> _surroundings;  // the elements at the corners of those that were flat at first
  ElementsAtVertices _elementsAt;
};

}  // namespace

bool FlipFlat(Mesh& mesh, const Regions& regions) { return Flipper(mesh, regions).Run(); }

}  // namespace Arrangement
