#include "ZEOPolyhedralObjects/ZEOPolyFaceSubdividor.h"

#include <algorithm>
#include <array>
#include <utility>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralObjects/ZEOPolyBarChains.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

ZEOPolyFaceSubdividor::ZEOPolyFaceSubdividor(const ZEOIPolyMesh& mesh, const ZEOPolySilhouettePartition& partition)
    : _mesh(mesh), _view(mesh.GetView()), _values(_view.count) {
  for (int k = 0; k < _view.count; ++k) {
    _values[k] = static_cast<signed char>(partition.GetValue(_view.GetTriangleId(k)));
    _isUniform = _isUniform && _values[k] == _values[0];
  }
}

HRESULT ZEOPolyFaceSubdividor::Run(const std::vector<int>& borderVertices) {
  MarkVertices(borderVertices);
  std::vector<int> near;  // triangles with a vertex on a border
  std::vector<std::array<int, 3>> corners;
  for (int k = 0; k < _view.count; ++k) {
    const std::array<int, 3> vertices = _view.GetVertices(_view.GetTriangleId(k));
    if (!IsOnBorder(vertices[0]) && !IsOnBorder(vertices[1]) && !IsOnBorder(vertices[2])) continue;
    near.push_back(k);
    corners.push_back(vertices);
  }
  const ZEOPolyMeshBars bars(corners);
  if (bars.IsBranched()) return E_FAIL;
  const std::vector<int> partOf = MakeParts(near, bars);
  FindSplitEdges(bars, partOf);
  return FindLoops(bars, partOf);
}

void ZEOPolyFaceSubdividor::MarkVertices(const std::vector<int>& borderVertices) {
  constexpr unsigned char All = 7;
  _marks = ZEOPolyVertexValues<unsigned char>(_mesh);
  for (const int vertex : borderVertices) _marks[vertex] = All;
  for (int k = 0; k < _view.count; ++k) {
    for (const int vertex : _view.GetVertices(_view.GetTriangleId(k))) _marks[vertex] |= 1 << (_values[k] + 1);
  }
}

// Answers the parts of the near triangles.
std::vector<int> ZEOPolyFaceSubdividor::MakeParts(const std::vector<int>& near, const ZEOPolyMeshBars& bars) {
  // Sets are made of the near triangles, then of the vertices inside parts, numbered as they come.
  const int nbNear = static_cast<int>(near.size());
  ZEODisjointSets sets(nbNear + _mesh.GetNbVertices());
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int triangle = ZEOPolyMeshBars::TriangleOf(half), other = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
    if (other > triangle && _values[near[triangle]] == _values[near[other]]) sets.Join(triangle, other);
  }
  ZEOPolyVertexValues<int> numberOf(_mesh);
  std::vector<int> memberOf(_view.count);  // of the set of each triangle
  for (int k = 0, nextNear = 0, last = nbNear; k < _view.count; ++k) {
    const bool isNear = nextNear < nbNear && near[nextNear] == k;
    int member = isNear ? nextNear++ : -1;
    for (const int vertex : _view.GetVertices(_view.GetTriangleId(k))) {
      if (isNear && IsOnBorder(vertex)) continue;
      int& number = numberOf[vertex];
      if (number == 0) number = last++;
      if (member >= 0) sets.Join(member, number);
      member = number;
    }
    memberOf[k] = member;
  }

  std::vector<int> partOfSet(nbNear + _mesh.GetNbVertices(), -1), partOf;
  partOf.reserve(nbNear);
  for (int k = 0; k < _view.count; ++k) {
    int& part = partOfSet[sets.Find(memberOf[k])];
    if (part < 0) {
      part = static_cast<int>(_parts.size());
      _parts.push_back({_values[k]});
    }
    _parts[part].triangles.push_back(_view.GetTriangleId(k));
    if (std::ssize(partOf) < nbNear && near[partOf.size()] == k) partOf.push_back(part);
  }
  return partOf;
}

void ZEOPolyFaceSubdividor::FindSplitEdges(const ZEOPolyMeshBars& bars, const std::vector<int>& partOf) {
  std::vector<ZEOPolyBarSide> sides;
  ZEOHTable_D ends;
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int start = bars.GetStart(half), end = bars.GetEnd(half), part = partOf[ZEOPolyMeshBars::TriangleOf(half)];
    if (partOf[ZEOPolyMeshBars::TriangleOf(bars.GetAround(half))] != part) sides.push_back({start, end, part});
    // Beyond other bars without a neighbour the part goes on.
    if (!bars.IsBorder(half) || !IsOnBorder(start) || !IsOnBorder(end)) continue;
    ends.Insert(start);
    ends.Insert(end);
  }
  for (ZEOPolyBarChain& chain : ZEOPolyJoinBars(sides, ends)) _splitEdges.push_back(std::move(chain.vertices));
}

HRESULT ZEOPolyFaceSubdividor::FindLoops(const ZEOPolyMeshBars& bars, const std::vector<int>& partOf) {
  ZEOPolySurfaceBorderLoopsExtractor extractor(bars, &partOf);
  if (extractor.Run() < 0) return E_FAIL;
  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator it(extractor); !it.End(); ++it) {
    std::vector<int> loop;
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator pass(it); !pass.End(); ++pass) {
      loop.push_back(pass.GetVertexId());
    }
    // Others only lead around the near triangles.
    const bool isBorder = std::ranges::any_of(loop, [this](int vertex) { return IsOnBorder(vertex); });
    if (isBorder) _parts[it.GetPart()].loops.push_back(std::move(loop));
  }
  return S_OK;
}
