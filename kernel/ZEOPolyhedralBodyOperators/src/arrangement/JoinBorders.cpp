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
    for (int i = 0; i < static_cast<int>(_borders.GetVertices().size()); ++i) {
      const Borders::Vertex& vertex = _borders.GetVertices()[i];
      if (!vertex.isShared) continue;
      const int own = GetBandVertex(i), kept = GetBandVertex(_borders.Find(i));
      _band.mergedInto[own] = kept;
      _band.shared[own] = 1;
      isMoved[own] = own != kept || vertex.isMoved;
      if (!vertex.isMoved) continue;
      _band.place[own] = _band.grid.Round(vertex.place);
      _band.source[own] = -1;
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

  void DivideTriangles() {
    std::vector<int> divided;
    for (std::size_t i = 0; i < _band.element.size(); ++i)
      if (IsSnapped(_band, _band.element[i])) divided.push_back(static_cast<int>(i));
    ReplaceElements(_band, DivideAll<SharePlane>(divided, [&](int element, SharePlane& plane, Division& division) {
                      plane.Start(_band, _band.element[element], division);
                    }));
  }

  Mesh& _mesh;
  Band& _band;
  const Borders& _borders;
};

}  // namespace

void JoinBorders(Mesh& mesh, const std::vector<BorderBar>& bars, double tolerance) {
  Borders borders(bars, mesh.operands, tolerance);
  borders.Run();
  BorderJoiner(mesh, borders).Run(tolerance);
}

}  // namespace Arrangement
