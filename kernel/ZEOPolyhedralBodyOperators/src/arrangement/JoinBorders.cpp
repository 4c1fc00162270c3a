#include <algorithm>
#include <numeric>

#include "Arrange.h"
#include "Borders.h"
#include "SharePlane.h"

namespace Arrangement {

namespace {

class BorderJoiner {
 public:
  BorderJoiner(Mesh& mesh, const Borders& borders) : _mesh(mesh), _band(mesh.band), _borders(borders) {}

  void Run(double tolerance) {
    _followers = GetFollowers(_mesh.operands, _borders);
    SelectTriangles();
    FillBand(_mesh.operands, tolerance, _band, _mesh.selection);
    _mesh.SetTouched();
    MoveVertices();
    DivideBars();
    DivideTriangles();
    RemoveIf(_band.element, [this](int i) { return _band.element[i].IsDegenerate(); });
    FindEdges();
    while (SeparateInnerBars()) {
    }
  }

 private:
  // Selects all triangles around the vertices that were joined or moved.
  void SelectTriangles() {
    std::vector<int> shared;
    for (const Borders::Vertex& vertex : _borders.GetVertices())
      if (vertex.isShared) shared.push_back(vertex.number);
    for (const Follower& follower : _followers) shared.push_back(follower.number);
    std::sort(shared.begin(), shared.end());
    int offset = 0;
    for (const Operand& operand : _mesh.operands) {
      std::vector<unsigned char> isShared(operand.nbVertices);
      auto number = std::lower_bound(shared.begin(), shared.end(), offset);
      for (; number != shared.end() && *number < offset + operand.nbVertices; ++number) isShared[*number - offset] = 1;
      auto& triangles = _mesh.selection.triangles.emplace_back();
      for (int i = 0; i < operand.nbTriangles; ++i)
        if (const auto& v = operand.corner[i]; v[2] >= 0 && (isShared[v[0]] || isShared[v[1]] || isShared[v[2]]))
          triangles.push_back(i);
      offset += operand.nbVertices;
    }
  }

  int GetBandVertex(int borderVertex) const {
    return _mesh.selection.bandVertex[_borders.GetVertices()[borderVertex].number];
  }

  void MoveVertices() {
    std::vector<unsigned char> isMoved(_band.place.size());
    const auto move = [&](int vertex, const ZEOMathPoint& place) {
      _band.shared[vertex] = isMoved[vertex] = 1;
      _band.place[vertex] = _band.grid.Round(place);
      _band.source[vertex] = -1;
    };
    for (int i = 0; i < static_cast<int>(_borders.GetVertices().size()); ++i) {
      const Borders::Vertex& vertex = _borders.GetVertices()[i];
      if (!vertex.isShared) continue;
      const int merged = GetBandVertex(i), kept = GetBandVertex(_borders.Find(i));
      _band.mergedInto[merged] = kept;
      _band.shared[merged] = 1;
      isMoved[merged] = merged != kept;
      if (vertex.isMoved) move(merged, vertex.place);
    }
    for (const Follower& follower : _followers) {
      const int vertex = _mesh.selection.bandVertex[follower.number];
      if (vertex >= 0) move(vertex, follower.place);  // -1: no triangle has it
    }
    for (Element& element : _band.element)
      for (int vertex : element.vertex) element.changed |= isMoved[vertex] != 0;
    RenameVertices(_band);
    _band.joined = _band.mergedInto;
    for (int& vertex : _band.joined) vertex = _band.Find(vertex);
    _band.beforeCut = _band.joined;
  }

  // Divides bars at the vertices that have come to lie on them. The share of a vertex is its share of the path along
  // all of them. Bars with the same ends get the vertices of all.
  void DivideBars() {
    std::vector<BarDivisions::Entry> entries;
    std::vector<int> chain;
    for (const Borders::Line& line : _borders.GetLines()) {
      if (line.vertex.size() == 2) continue;
      chain.clear();
      for (int vertex : line.vertex) chain.push_back(GetBandVertex(vertex));
      if (chain.front() > chain.back()) std::reverse(chain.begin(), chain.end());
      // Each step counts as longer by `least`, so that no two vertices get the same share.
      double whole = 0, covered = 0;
      for (std::size_t i = 1; i < chain.size(); ++i) whole += GetLength(chain[i - 1], chain[i]);
      const double least = std::max(whole, 1.0) / SharePlane::Whole * 0x1p10;
      whole += least * static_cast<double>(chain.size());
      for (std::size_t i = 1; i + 1 < chain.size(); ++i) {
        covered += GetLength(chain[i - 1], chain[i]) + least;
        entries.push_back(
            {Bar(chain.front(), chain.back()), {chain[i], std::rint(covered / whole * SharePlane::Whole)}});
      }
    }
    SetSnapped(_band, entries);
  }
  double GetLength(int one, int two) const {
    const Real3 gap = ToReal(_band.place[one] - _band.place[two]);
    return std::sqrt(Dot(gap, gap));
  }

  // Divides the triangles beside borders. A bar inside a face may have got the same ends as a border: it stays whole.
  void DivideTriangles() {
    std::vector<Bar> borders;
    for (const Borders::Line& line : _borders.GetLines())
      borders.emplace_back(_borders.GetVertices()[line.ends[0]].number, _borders.GetVertices()[line.ends[1]].number);
    SortBars(borders);
    const auto getSides = [&](const Element& element) {
      const SourceTriangle source = _band.sources[element.sources].front();
      const auto& corner = _mesh.operands[source.operand].corner[source.triangle];
      const int offset = _mesh.selection.vertexOffset[source.operand];
      unsigned int sides = 0;
      for (int k = 0; k < 3; ++k) {
        const Bar bar(offset + corner[k], offset + corner[(k + 1) % 3]);
        if (std::binary_search(borders.begin(), borders.end(), bar)) sides |= 1u << k;
      }
      return sides;
    };
    std::vector<int> divided;
    for (std::size_t i = 0; i < _band.element.size(); ++i)
      if (IsSnapped(_band, _band.element[i]) && IsSnapped(_band, _band.element[i], getSides(_band.element[i])))
        divided.push_back(static_cast<int>(i));
    ReplaceElements(_band, DivideAll<SharePlane>(divided, [&](int element, SharePlane& plane, Division& division) {
                      plane.Start(_band, _band.element[element], division, getSides(_band.element[element]));
                    }));
  }

  // ---- Bars inside faces ----

  // A side of a triangle, with the operand and the number of its face there.
  struct Side {
    Bar bar;
    int operand, cell, element;
    friend auto operator<=>(const Side&, const Side&) = default;
    bool IsOfSameFace(const Side& other) const {
      return bar == other.bar && operand == other.operand && cell == other.cell;
    }
  };

  void FindEdges() {
    for (int k = 0; k < std::ssize(_mesh.operands); ++k) {
      const int* bandVertex = _mesh.selection.bandVertex.data() + _mesh.selection.vertexOffset[k];
      for (const std::span<const int> edge : _mesh.operands[k].edge)
        for (std::size_t i = 1; i < edge.size(); ++i) {
          const int from = bandVertex[edge[i - 1]], to = bandVertex[edge[i]];
          if (from >= 0 && to >= 0) _edgeBar.emplace_back(Bar(_band.Find(from), _band.Find(to)), k);
        }
    }
    std::ranges::sort(_edgeBar);
  }

  // Only borders are joined. Elsewhere faces may coincide or pass through each other, however they are triangulated. So
  // a bar inside a face that has got the same ends as a bar of another face is divided by a new vertex in its middle.
  // Each call divides a triangle once at most. Returns false if there was nothing to divide.
  bool SeparateInnerBars() {
    const auto sides = Collect<Side>(_band.element.size(), LongBlock, [&](int i, std::vector<Side>& list) {
      const Element& element = _band.element[i];
      const SourceTriangle& source = _band.sources[element.sources].front();
      for (int k = 0; k < 3 && element.vertex[2] >= 0; ++k) {
        const Bar bar(element.vertex[k], element.vertex[(k + 1) % 3]);
        if (!_band.shared[bar.a] || !_band.shared[bar.b]) continue;
        list.push_back({bar, source.operand, _mesh.operands[source.operand].GetCell(source.triangle), i});
      }
    });
    std::vector<Side> sorted(sides.begin(), sides.end());
    std::ranges::sort(sorted);
    std::vector<unsigned char> isDivided(_band.element.size());
    bool isAny = false;
    for (std::size_t first = 0, last; first < sorted.size(); first = last) {
      for (last = first + 1; last < sorted.size() && sorted[last].bar == sorted[first].bar;) ++last;
      const std::span around(sorted.begin() + first, sorted.begin() + last);
      if (!around.front().IsOfSameFace(around.back())) isAny |= SeparateInnerBar(around, isDivided);
    }
    return isAny;
  }

  // Divides the inner bars that coincide at one bar. `around` holds the sides of all triangles there, sorted by face.
  bool SeparateInnerBar(std::span<const Side> around, std::vector<unsigned char>& isDivided) {
    std::vector<std::span<const Side>> inner;
    std::vector<int> ending;  // operands with a face that ends there, sorted
    for (std::size_t first = 0, last; first < around.size(); first = last) {
      for (last = first + 1; last < around.size() && around[last].IsOfSameFace(around[first]);) ++last;
      if (last - first == 2) inner.push_back(around.subspan(first, 2));
      if (last - first == 1) ending.push_back(around[first].operand);
    }
    const auto isTaken = [&](const Side& side) { return isDivided[side.element] != 0; };
    bool isAny = false;
    for (const std::span<const Side> sides : inner) {
      // A bar on an edge stays whole. Edges may also run inside a face, or along its seam.
      const int operand = sides[0].operand;
      if (std::ranges::binary_search(_edgeBar, std::pair(sides[0].bar, operand)) &&
          !std::ranges::binary_search(ending, operand))
        continue;
      isAny = true;
      if (std::ranges::any_of(sides, isTaken)) continue;  // divided by the next call
      DivideAt(sides);
      for (const Side& side : sides) isDivided[side.element] = 1;
    }
    return isAny;
  }
  void DivideAt(std::span<const Side> sides) {
    const auto [a, b] = sides[0].bar;
    GridPoint middle;
    for (int axis = 0; axis < 3; ++axis) middle[axis] = std::midpoint(_band.place[a][axis], _band.place[b][axis]);
    const int vertex = _band.AddVertex(middle, _band.GetGroup(_band.element[sides[0].element], _mesh.operands));
    for (const Side& side : sides) {
      Element& element = _band.element[side.element];
      element.changed = true;
      Element other = element;
      std::ranges::replace(element.vertex, a, vertex);
      std::ranges::replace(other.vertex, b, vertex);
      _band.element.push_back(other);
    }
  }

  Mesh& _mesh;
  Band& _band;
  const Borders& _borders;
  std::vector<Follower> _followers;
  std::vector<std::pair<Bar, int>> _edgeBar;  // bars on edges, each with its operand; sorted
};

}  // namespace

void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance) {
  Borders borders(bars, mesh.operands, tolerance);
  borders.Run();
  const bool doMeetThemselves = std::ranges::any_of(mesh.operands, &Operand::mayMeetItself);
  const std::vector<int> surfaces = doMeetThemselves ? std::vector<int>() : borders.FindClosedSurfaces(mesh.operands);
  if (!surfaces.empty()) {
    std::vector<BorderBar> apart = bars;
    for (std::size_t i = 0; i < bars.size(); ++i) apart[i].surface = surfaces[i];
    Borders separated(apart, mesh.operands, tolerance);
    separated.StartAt(borders);
    separated.Run();
    borders = std::move(separated);
  }
  BorderJoiner(mesh, borders).Run(tolerance);
}

}  // namespace Arrangement
