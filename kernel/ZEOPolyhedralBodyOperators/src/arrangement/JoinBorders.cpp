#include <tbb/parallel_for.h>

#include <algorithm>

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
    MergeEqualElements(_band, _mesh.operands);
  }

 private:
  // All around the vertices that took part.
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
      const int own = GetBandVertex(i), kept = GetBandVertex(_borders.Find(i));
      _band.mergedInto[own] = kept;
      _band.shared[own] = 1;
      isMoved[own] = own != kept;
      if (vertex.isMoved) move(own, vertex.place);
    }
    for (const Follower& follower : _followers) {
      const int vertex = _mesh.selection.bandVertex[follower.number];
      if (vertex >= 0) move(vertex, follower.place);  // Else no triangle has it.
    }
    for (Element& element : _band.element)
      for (int vertex : element.vertex) element.changed |= isMoved[vertex] != 0;
    RenameVertices(_band);
    _band.joined = _band.mergedInto;
    for (int& vertex : _band.joined) vertex = _band.Find(vertex);
    _band.beforeCut = _band.joined;
  }

  // The points of a bar have shares of it as of the way along them. Equal bars get the points of all.
  void DivideBars() {
    std::vector<BarDivisions::Entry> entries;
    std::vector<int> chain;
    for (const Borders::Line& line : _borders.GetLines()) {
      if (line.vertex.size() == 2) continue;
      chain.clear();
      for (int vertex : line.vertex) chain.push_back(GetBandVertex(vertex));
      if (chain.front() > chain.back()) std::reverse(chain.begin(), chain.end());
      // None is so near to the next that both get one share.
      double whole = 0, way = 0;
      for (std::size_t i = 1; i < chain.size(); ++i) whole += GetLength(chain[i - 1], chain[i]);
      const double least = std::max(whole, 1.0) / SharePlane::Whole * 0x1p10;
      whole += least * static_cast<double>(chain.size());
      for (std::size_t i = 1; i + 1 < chain.size(); ++i) {
        way += GetLength(chain[i - 1], chain[i]) + least;
        entries.push_back({Bar(chain.front(), chain.back()), {chain[i], std::rint(way / whole * SharePlane::Whole)}});
      }
    }
    SetSnapped(_band, entries);
  }
  double GetLength(int one, int two) const {
    const Real3 way = ToReal(_band.place[one] - _band.place[two]);
    return std::sqrt(Dot(way, way));
  }

  // A bar inside a face may have got the same ends as one of another border. It stays whole.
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

  Mesh& _mesh;
  Band& _band;
  const Borders& _borders;
  std::vector<Follower> _followers;
};

}  // namespace

void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance) {
  Borders borders(bars, mesh.operands, tolerance);
  borders.Run();
  const bool doMeetThemselves = std::ranges::any_of(mesh.operands, &Operand::inside);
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
