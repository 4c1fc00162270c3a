/*
 * Splits the triangles of a face mesh into connected parts of equal value, and finds the loops
 * around the parts and the lines where parts meet. Vertices inside a part carry a label, so
 * triangles away from borders are settled by labels alone, and just those in `_near`, which touch
 * a border, need bars. `Run` keeps a fixed order, since later steps read what earlier ones left in
 * `_labels`, `_sets` and `_near`. Results are appended to members that are not cleared, so an
 * object serves one run.
 */
#include "ZEOPolyhedralObjects/ZEOPolyFaceSubdividor.h"

#include <algorithm>
#include <array>
#include <utility>

#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceBorderLoopsExtractor.h"

ZEOPolyFaceSubdividor::ZEOPolyFaceSubdividor(const ZEOIPolyMesh& mesh, const ZEOPolySilhouettePartition& partition)
    : _mesh(mesh), _view(mesh.GetView()), _values(partition.GetValues()) {
  _isUniform = std::ranges::all_of(_values, [this](int value) { return value == _values[0]; });
}

HRESULT ZEOPolyFaceSubdividor::Run(const std::vector<int>& borderVertices) {
  FindBorders(borderVertices);
  LabelVertices();
  std::vector<std::array<int, 3>> corners;
  corners.reserve(_near.size());
  for (const int k : _near) corners.push_back(_view.GetVertices(_view.GetTriangleId(k)));
  const ZEOPolyMeshBars bars(corners);
  // A bar with more than two triangles has no single other side, which parts and loops rely on.
  if (bars.IsBranched()) return E_FAIL;
  const std::vector<int> partOfNear = MakeParts(bars);
  if (FindLoops(bars, partOfNear) < 0) return E_FAIL;
  FindSplitEdges(bars, partOfNear);
  return S_OK;
}

// First collects the values that meet at each vertex, as bits.
void ZEOPolyFaceSubdividor::FindBorders(const std::vector<int>& borderVertices) {
  constexpr int All = 7;
  _labels = ZEOPolyVertexValues<int>(_mesh);
  for (const int vertex : borderVertices) _labels[vertex] = All;
  for (int k = 0; k < _view.count; ++k) {
    // Values -1, 0 and 1 become the bits 1, 2 and 4. A vertex between values 0 and 1 collects 6,
    // and 6 & 5 is not 0, so it is on a border; a single bit gives 0. The given border vertices
    // start with all bits and pass the test whatever meets there.
    const int value = 1 << (_values[k] + 1);
    for (const int vertex : _view.GetVertices(_view.GetTriangleId(k))) _labels[vertex] |= value;
  }
  for (int& label : _labels) label = (label & (label - 1)) != 0 ? OnBorder : Unlabelled;
}

// A triangle passes on the label that one of its vertices has. If it finds several labels, they are united.
void ZEOPolyFaceSubdividor::LabelVertices() {
  for (int k = 0; k < _view.count; ++k) {
    const std::array<int, 3> vertices = _view.GetVertices(_view.GetTriangleId(k));
    const int labels[] = {_labels[vertices[0]], _labels[vertices[1]], _labels[vertices[2]]};
    if (labels[0] >= 0 && labels[0] == labels[1] && labels[0] == labels[2]) continue;  // nearly always
    // With labels 3, `Unlabelled` and 5, the second vertex gets 5, and sets 3 and 5 are joined.
    // Border vertices keep their mark, as triangles of several parts share them; a triangle with
    // nothing but border vertices starts a label of its own.
    int label = std::max({labels[0], labels[1], labels[2]});
    if (label < 0) {
      label = _sets.Add();
      _firstTriangles.push_back(k);
    }
    for (int corner = 0; corner < 3; ++corner) {
      if (labels[corner] == label) continue;
      if (labels[corner] == Unlabelled) _labels[vertices[corner]] = label;
      if (labels[corner] >= 0) _sets.Join(labels[corner], label);
    }
    // This finds a border vertex beside unlabelled ones only because `OnBorder` is lower than
    // `Unlabelled`.
    if (std::min({labels[0], labels[1], labels[2]}) != OnBorder) continue;
    _near.push_back(k);
    _labelOfNear.push_back(label);
  }
}

// Triangles at borders are only connected through their bars. The lowest label of a part belongs to its lowest
// triangle. Returns the part of each triangle in `_near`.
std::vector<int> ZEOPolyFaceSubdividor::MakeParts(const ZEOPolyMeshBars& bars) {
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    const int triangle = ZEOPolyMeshBars::TriangleOf(half), other = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
    if (other > triangle && _values[_near[triangle]] == _values[_near[other]]) {
      _sets.Join(_labelOfNear[triangle], _labelOfNear[other]);
    }
  }
  for (int label = 0; label < std::ssize(_firstTriangles); ++label) {
    const int lowest = _sets.Find(label);
    // `Find` has to return the lowest label of a set, whose part is then known already. If label 2
    // was joined to 0 and label 1 stands alone, the labels 0, 1, 2 get the parts 0, 1, 0.
    _partOfLabel.push_back(lowest == label ? static_cast<int>(_parts.size()) : _partOfLabel[lowest]);
    if (lowest == label) _parts.push_back({_values[_firstTriangles[label]]});
  }
  std::vector<int> partOfNear;
  partOfNear.reserve(_near.size());
  for (const int label : _labelOfNear) partOfNear.push_back(_partOfLabel[label]);
  return partOfNear;
}

std::vector<std::vector<int>> ZEOPolyFaceSubdividor::CollectTriangles() const {
  std::vector<std::vector<int>> triangles(_parts.size());
  for (int k = 0, nextNear = 0; k < _view.count; ++k) {
    const int id = _view.GetTriangleId(k);
    // `_near` is in ascending order, so one cursor is enough. A triangle that is not in it has no
    // border vertex, and its first vertex tells the label.
    const bool isNear = nextNear < std::ssize(_near) && _near[nextNear] == k;
    const int label = isNear ? _labelOfNear[nextNear++] : _labels[_view.GetVertices(id)[0]];
    triangles[_partOfLabel[label]].push_back(id);
  }
  return triangles;
}

HRESULT ZEOPolyFaceSubdividor::FindLoops(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear) {
  ZEOPolySurfaceBorderLoopsExtractor extractor(bars, &partOfNear);
  // The bars cover near triangles only, so their rim also runs along the inner triangles. Vertices
  // there are not on a border, which tells these unwanted loops apart.
  extractor.SkipLoopsFrom([this](int vertex) { return !IsOnBorder(vertex); });
  if (extractor.Run() < 0) return E_FAIL;
  for (ZEOPolySurfaceBorderLoopsExtractor::LoopIterator it(extractor); !it.End(); ++it) {
    std::vector<int>& halves = _loops.emplace_back();
    std::vector<int>& loop = _parts[it.GetPart()].loops.emplace_back();
    for (ZEOPolySurfaceBorderLoopsExtractor::LoopVertexIterator pass(it); !pass.End(); ++pass) {
      halves.push_back(pass.GetHalf());
      loop.push_back(pass.GetVertexId());
      // Counts the passes below `OnBorder`; `FindSplitEdges` reads them.
      --_labels[pass.GetVertexId()];
    }
  }
  return S_OK;
}

// Two loops run along a line between parts, one on each side. The line has the direction of the loop with the lowest
// half-bar.
void ZEOPolyFaceSubdividor::FindSplitEdges(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear) {
  const auto getPartBeyond = [&](int half) {  // -1 on the border of the face
    return bars.IsBorder(half) ? -1 : partOfNear[ZEOPolyMeshBars::TriangleOf(bars.GetAround(half))];
  };
  const auto isEndBetween = [&](int half, int next) {
    // A line goes on through a vertex that was passed exactly twice, with the same part beyond
    // before and after it. Where three parts meet there are three passes; where a line reaches the
    // border of the face, the part beyond changes to or from -1.
    return _labels[bars.GetStart(next)] != OnBorder - 2 || getPartBeyond(half) != getPartBeyond(next);
  };
  std::vector<std::pair<int, ZEORawCollint>> found;  // each with its lowest half-bar
  for (std::vector<int>& loop : _loops) {
    // If the loop starts in the middle of a line, it is turned to start at an end, or that line
    // would be cut in two. A closed line without ends stays as it is and repeats its first vertex
    // at the end.
    if (!isEndBetween(loop.back(), loop.front())) {
      const auto last = std::ranges::adjacent_find(loop, isEndBetween);
      if (last != loop.end()) std::rotate(loop.begin(), last + 1, loop.end());
    }
    for (auto begin = loop.begin(), end = begin; begin != loop.end(); begin = end) {
      ZEORawCollint line{bars.GetStart(*begin)};
      int lowest = *begin, lowestBeyond = bars.GetAround(*begin);
      do {
        line.Append(bars.GetEnd(*end));
        lowest = std::min(lowest, *end);
        lowestBeyond = std::min(lowestBeyond, bars.GetAround(*end));
        ++end;
      } while (end != loop.end() && !isEndBetween(end[-1], *end));
      // On the border of the face, both are the same half-bar.
      if (lowest < lowestBeyond) found.emplace_back(lowest, std::move(line));
    }
  }
  // Makes the order of the lines depend on the half-bars, not on the order of the loops.
  std::ranges::sort(found, {}, &std::pair<int, ZEORawCollint>::first);
  for (auto& [lowest, line] : found) _splitEdges.push_back(std::move(line));
}
