/*
 * Splits a triangle mesh into faces, shells, edges and border loops, by joining sets across the
 * bars that triangles share. The constructor runs its steps in a fixed order, because they read
 * what earlier ones stored: faces decide which bars lie on edges, these bars decide the vertices,
 * and walks between vertices give the edges that the loops refer to. JoinOpenShells is a separate
 * step for afterwards; it only renumbers shells and leaves faces, edges and loops alone.
 * Throughout, half-bar h belongs to triangle h / 3.
 */
#include "support/MeshCells.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>

namespace support {

MeshCells::MeshCells(const Triangles& mesh) : _bars(mesh) {
  FindFaces(mesh);
  CollectBarsOnEdges(static_cast<int>(mesh.points.size()));
  FindVertices(static_cast<int>(mesh.points.size()));
  FindEdges();
  FindLoops();
}

void MeshCells::FindFaces(const Triangles& mesh) {
  const int nbTriangles = static_cast<int>(mesh.corners.size());
  ZEODisjointSets triangles(nbTriangles);
  for (int bar = 0; bar < _bars.GetCount(); ++bar) {
    const int t = _bars.GetHalf(bar, 0) / 3;
    if (!_bars.IsRegular(bar)) continue;
    const int u = _bars.GetHalf(bar, 1) / 3;
    if (mesh.groups[t] == mesh.groups[u]) triangles.Join(t, u);
  }
  nbFaces = NumberSets(triangles, nbTriangles, faceOf);

  // Shells are sets of faces: a regular bar joins the faces on its two sides even if their groups
  // differ. For a bar inside a face, both numbers are equal and the join changes nothing.
  ZEODisjointSets faces(nbFaces);
  for (int bar = 0; bar < _bars.GetCount(); ++bar)
    if (_bars.IsRegular(bar)) faces.Join(faceOf[_bars.GetHalf(bar, 0) / 3], faceOf[_bars.GetHalf(bar, 1) / 3]);
  nbShells = NumberSets(faces, nbFaces, shellOf);
}

// A triangle at a bar.
struct MeshCells::Side {
  double angle;
  bool isEnd;  // whether matter ends there, counter-clockwise; otherwise, it begins
  int shell;
};

// Returns the triangles at a bar whose shells are open there, counter-clockwise seen from its end.
std::vector<MeshCells::Side> MeshCells::GetOpenSides(int bar, const Triangles& mesh, ZEODisjointSets& shells) const {
  constexpr double Overlap = 0.01;  // angle by which solids that touch may overlap if their coordinates have few digits
  const auto [start, end] = GetEnds(bar);
  const ZEOMathVector axis = mesh.points[end] - mesh.points[start];
  // The axis is the same whichever way the half-bar runs, so this isn't the triangle's own normal.
  // It is the triangle's direction away from the bar, turned by 90 degrees, and angles between
  // such vectors are angles between the triangles around the bar.
  const auto getNormal = [&](int half) {
    return axis ^ (mesh.points[_bars.EndOf(Bars::NextInTriangle(half))] - mesh.points[_bars.StartOf(half)]);
  };
  const ZEOMathVector first = getNormal(_bars.GetHalf(bar, 0));
  std::vector<Side> sides;
  std::map<int, int> excessOf;  // by shell: how many more times matter ends there than begins
  for (int i = 0; i < _bars.CountHalves(bar); ++i) {
    const int half = _bars.GetHalf(bar, i);
    const bool isEnd = _bars.StartOf(half) == start;
    // Where solids touch, the first one ends before the next one begins.
    const double angle = first.GetAngleTo(getNormal(half), axis) + (isEnd ? 0 : Overlap);
    const int shell = shells.Find(shellOf[faceOf[half / 3]]);
    // The overlap can push an angle past a full turn, which has to wrap to the front of the order:
    // 6.28 + 0.01 becomes about 0.007.
    sides.push_back({std::fmod(angle, 2 * std::numbers::pi), isEnd, shell});
    excessOf[shell] += isEnd ? 1 : -1;
  }
  // A shell with as many ends as beginnings is closed at this bar and takes no part in joining.
  std::erase_if(sides, [&](const Side& side) { return excessOf[side.shell] == 0; });
  std::ranges::sort(sides, {}, &Side::angle);
  return sides;
}

void MeshCells::JoinOpenShells(const Triangles& mesh) {
  ZEODisjointSets shells(nbShells);
  std::vector<int> foldedBars;
  for (int bar = 0; bar < _bars.GetCount(); ++bar) {
    if (_bars.IsRegular(bar)) continue;
    const std::vector<Side> sides = GetOpenSides(bar, mesh, shells);
    // Two neighbours of the same kind don't show which sides enclose a solid. Such bars wait until
    // the clear ones have joined their shells.
    if (std::ranges::adjacent_find(sides, {}, &Side::isEnd) != sides.end()) {
      foldedBars.push_back(bar);
      continue;
    }
    // Between a beginning and the next end lies one solid.
    for (std::size_t i = 0; i < sides.size(); ++i)
      if (!sides[i].isEnd) shells.Join(sides[i].shell, sides[(i + 1) % sides.size()].shell);
  }
  // Where triangles are folded, beginnings and ends don't alternate. All shells that are still open there are joined.
  for (const int bar : foldedBars) {
    // The sides are determined again, since joins made in the meantime may have closed some of
    // these shells here. If none is left, the loop doesn't run and sides[0] isn't read.
    const std::vector<Side> sides = GetOpenSides(bar, mesh, shells);
    for (const Side& side : sides) shells.Join(sides[0].shell, side.shell);
  }
  std::vector<int> joined;
  nbShells = NumberSets(shells, nbShells, joined);
  for (int& shell : shellOf) shell = joined[shell];
}

bool MeshCells::IsOnEdge(int bar) const {
  // Regularity is tested first, because a bar at a free border has no second half to look up.
  return !_bars.IsRegular(bar) || faceOf[_bars.GetHalf(bar, 0) / 3] != faceOf[_bars.GetHalf(bar, 1) / 3];
}

std::vector<int> MeshCells::GetFacesAround(int bar) const {
  std::vector<int> faces;
  for (int i = 0; i < _bars.CountHalves(bar); ++i) faces.push_back(faceOf[_bars.GetHalf(bar, i) / 3]);
  // Sorting lets FindVertices compare two bars whatever the order of their halves.
  std::sort(faces.begin(), faces.end());
  return faces;
}

std::pair<int, int> MeshCells::GetEnds(int bar) const {
  const int half = _bars.GetHalf(bar, 0);
  return {_bars.StartOf(half), _bars.EndOf(half)};
}

void MeshCells::CollectBarsOnEdges(int nbPoints) {
  // Counts the bars at each point, turns the counts into first positions, then fills _barsAt.
  // Counts of 2, 0 and 3, with the additional 0 at the end, become 0, 2, 2, 5, so the last point
  // has an upper limit, too.
  _firstAt.assign(nbPoints + 1, 0);
  for (int bar = 0; bar < _bars.GetCount(); ++bar) {
    if (!IsOnEdge(bar)) continue;
    _onEdge.push_back(bar);
    const auto [a, b] = GetEnds(bar);
    ++_firstAt[a];
    ++_firstAt[b];
  }
  std::exclusive_scan(_firstAt.begin(), _firstAt.end(), _firstAt.begin(), 0);
  _barsAt.resize(2 * _onEdge.size());
  std::vector<int> next(_firstAt.begin(), _firstAt.end() - 1);
  for (const int bar : _onEdge) {
    const auto [a, b] = GetEnds(bar);
    _barsAt[next[a]++] = bar;
    _barsAt[next[b]++] = bar;
  }
}

void MeshCells::FindVertices(int nbPoints) {
  _isVertex.assign(nbPoints, false);
  for (int point = 0; point < nbPoints; ++point) {
    const int first = _firstAt[point], count = _firstAt[point + 1] - first;
    // Walk relies on this: a point on an edge that is no vertex has exactly two such bars.
    _isVertex[point] =
        count > 0 && (count != 2 || GetFacesAround(_barsAt[first]) != GetFacesAround(_barsAt[first + 1]));
  }
}

template <class Visit>
void MeshCells::Walk(int bar, int start, Visit visit) const {
  for (int point = start;;) {
    const auto [a, b] = GetEnds(bar);
    const int end = point == a ? b : a;
    visit(bar, point, end);
    point = end;
    // The second condition ends the walk around a border that has no vertex yet.
    if (_isVertex[point] || point == start) return;
    const int first = _firstAt[point];
    bar = _barsAt[first] == bar ? _barsAt[first + 1] : _barsAt[first];
  }
}

void MeshCells::FindEdges() {
  _edgeOf.assign(_bars.GetCount(), -1);
  _startOf.assign(_bars.GetCount(), -1);
  for (int point = 0; point < std::ssize(_isVertex); ++point) {
    if (_isVertex[point]) AddEdgesFrom(point);
  }
  // The remaining bars are borders without corners. Each gets two vertices, on opposite sides.
  for (const int bar : _onEdge) {
    if (_edgeOf[bar] >= 0) continue;
    std::vector<int> border;
    Walk(bar, GetEnds(bar).first, [&](int, int from, int) { border.push_back(from); });
    // On a border of six points, those at positions 0 and 3 become vertices. The next call then
    // finds both edges between them, which also numbers the border's other bars, so this loop
    // skips them.
    _isVertex[border[0]] = _isVertex[border[border.size() / 2]] = true;
    AddEdgesFrom(border[0]);
  }
}

void MeshCells::AddEdgesFrom(int vertex) {
  for (int i = _firstAt[vertex]; i < _firstAt[vertex + 1]; ++i) {
    // The edge may have been walked from its other end already. If it returns to this vertex, both
    // its first and its last bar are in this list, and the second one is skipped here.
    if (_edgeOf[_barsAt[i]] >= 0) continue;
    std::vector<int> points{vertex};
    Walk(_barsAt[i], vertex, [&](int bar, int from, int to) {
      _edgeOf[bar] = static_cast<int>(edges.size());
      _startOf[bar] = from;
      points.push_back(to);
    });
    edges.push_back(std::move(points));
  }
}

void MeshCells::FindLoops() {
  loopsOf.resize(nbFaces);
  const int nbHalves = 3 * static_cast<int>(faceOf.size());
  std::vector<bool> done(nbHalves);
  for (int start = 0; start < nbHalves; ++start) {
    // Loops begin only at a vertex, so that their first entry stands for a whole edge.
    if (done[start] || _edgeOf[_bars.GetBar(start)] < 0 || !_isVertex[_bars.StartOf(start)]) continue;
    Loop loop;
    int half = start;
    do {
      done[half] = true;
      const int bar = _bars.GetBar(half);
      // An edge is entered once, where the border leaves a vertex; its further bars add nothing.
      // It is used along its direction if the half-bar starts at the end that the edge passes
      // first.
      if (_isVertex[_bars.StartOf(half)]) loop.push_back({_edgeOf[bar], _startOf[bar] == _bars.StartOf(half)});
      // Rotate around the end of the half-bar, through the face, to its next border.
      half = Bars::NextInTriangle(half);
      while (_edgeOf[_bars.GetBar(half)] < 0) half = Bars::NextInTriangle(_bars.GetOther(half));
    } while (half != start);
    loopsOf[faceOf[start / 3]].push_back(std::move(loop));
  }
}

}  // namespace support
