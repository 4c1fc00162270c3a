#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <cmath>

#include "Regions.h"

namespace Arrangement {

namespace {

// Takes out points of the cut that lie on straight stretches between flat pieces: they only tell where a mesh of before
// had a bar. Without this, bodies cut again and again would fill with points.
class Straightener {
 public:
  Straightener(Mesh& mesh, Regions& regions) : _mesh(mesh), _regions(regions), _band(mesh.band) {}

  bool Run() {
    ListElements();
    const int first = static_cast<int>(_band.joined.size()), count = _band.GetNbVertices();
    std::vector<int> target(count, -1);
    tbb::parallel_for(tbb::blocked_range<int>(first, count, 64), [&](const tbb::blocked_range<int>& range) {
      for (int v = range.begin(); v < range.end(); ++v)
        if (_band.mergedInto[v] == v) target[v] = FindTarget(v);
    });
    // Each was judged by its surroundings as they are, so neighbours wait for the next round.
    std::vector<unsigned char> isTouched(count);
    bool isAny = false;
    for (int v = first; v < count; ++v) {
      if (target[v] < 0) continue;
      bool isFree = true;
      ForEachNeighbour(v, [&](int other) { isFree &= !isTouched[other]; });
      if (!isFree || isTouched[v]) continue;
      ForEachNeighbour(v, [&](int other) { isTouched[other] = 1; });
      _band.mergedInto[v] = target[v];
      isAny = true;
    }
    return isAny;
  }

 private:
  std::span<const int> GetElements(int vertex) const {
    return {_element.data() + _begin[vertex], _element.data() + _begin[vertex + 1]};
  }
  template <class Visit>
  void ForEachNeighbour(int vertex, Visit&& visit) const {
    for (int i : GetElements(vertex))
      for (int other : _band.element[i].vertex)
        if (other >= 0 && other != vertex) visit(other);
  }

  // The elements around each vertex.
  void ListElements() {
    _begin.assign(_band.GetNbVertices() + 2, 0);
    for (const Element& element : _band.element)
      for (int k = 0; k < element.GetNbCorners(); ++k) ++_begin[element.vertex[k] + 2];
    for (std::size_t i = 1; i < _begin.size(); ++i) _begin[i] += _begin[i - 1];
    _element.resize(_begin.back());
    for (std::size_t i = 0; i < _band.element.size(); ++i)
      for (int k = 0; k < _band.element[i].GetNbCorners(); ++k)
        _element[_begin[_band.element[i].vertex[k] + 1]++] = static_cast<int>(i);
  }

  // The neighbour into which the vertex can go without any change of shape, or -1.
  int FindTarget(int vertex) const {
    if (!IsBetweenTwoPlanes(vertex)) return -1;
    std::vector<int> neighbours;
    ForEachNeighbour(vertex, [&](int other) { neighbours.push_back(other); });
    std::sort(neighbours.begin(), neighbours.end());
    neighbours.erase(std::unique(neighbours.begin(), neighbours.end()), neighbours.end());
    std::vector<int> edges;  // neighbours on bars where more than one surface ends or passes
    for (int other : neighbours)
      if (IsOnEdge(vertex, other)) edges.push_back(other);
    if (edges.size() != 0 && edges.size() != 2) return -1;
    for (int other : edges.empty() ? neighbours : edges)
      if (IsFlat(vertex, other) && IsSound(vertex, other, neighbours)) return other;
    return -1;
  }

  // A quick test that most vertices on curved surfaces don't pass.
  bool IsBetweenTwoPlanes(int vertex) const {
    Real3 known[2];
    int count = 0, last = -1;
    for (int i : GetElements(vertex)) {
      const Element& element = _band.element[i];
      if (element.GetNbCorners() < 3 || element.plane == last) continue;
      last = element.plane;
      const auto& corner = _band.plane[last];
      const Real3 origin = _band.GetPlace(corner[0]);
      const Real3 normal = Cross(_band.GetPlace(corner[1]) - origin, _band.GetPlace(corner[2]) - origin);
      const auto isLike = [&](const Real3& other) {
        const Real3 cross = Cross(normal, other);
        return Dot(cross, cross) <= 1e-10 * Dot(normal, normal) * Dot(other, other);
      };
      if (std::any_of(known, known + count, isLike)) continue;
      if (count == 2) return false;
      known[count++] = normal;
    }
    return true;
  }

  bool IsOnEdge(int vertex, int other) const {
    int count = 0, patch = -1;
    for (int i : GetElements(vertex)) {
      const Element& element = _band.element[i];
      if (std::find(element.vertex.begin(), element.vertex.end(), other) == element.vertex.end()) continue;
      if (element.GetNbCorners() < 3) return true;
      const int own = _regions.patchOf[element.sheet];
      if (count++ > 0 && own != patch) return true;
      patch = own;
    }
    const Bar bar(_mesh.GetBandVertex(vertex), _mesh.GetBandVertex(other));
    return count != 2 || std::binary_search(_regions.edgeBar.begin(), _regions.edgeBar.end(), bar);
  }

  // All elements keep their planes and senses when the vertex goes to the other one.
  bool IsFlat(int vertex, int other) const {
    constexpr double rounding = 8;  // steps of the grid
    const Real3 place = _band.GetPlace(vertex), way = _band.GetPlace(other) - place;
    for (int i : GetElements(vertex)) {
      const Element& element = _band.element[i];
      const auto& v = element.vertex;
      if (element.GetNbCorners() == 1) return false;
      if (v[0] == other || v[1] == other || v[2] == other) continue;
      const int k = v[0] == vertex ? 0 : v[1] == vertex ? 1 : 2;
      if (element.GetNbCorners() == 2) {
        const Real3 along = _band.GetPlace(v[1 - k]) - place, gap = Cross(along, way);
        if (Dot(gap, gap) > rounding * rounding * Dot(along, along) || Dot(along, way) > 0) return false;
        continue;
      }
      const Real3 b = _band.GetPlace(v[(k + 1) % 3]) - place, c = _band.GetPlace(v[(k + 2) % 3]) - place;
      const Real3 normal = Cross(b, c), moved = Cross(b - way, c - way);
      const double size = std::sqrt(Dot(normal, normal)), height = std::fabs(Dot(normal, way));
      if (height > rounding * size) return false;
      // Neither turned over nor a needle.
      const Real3 bar = c - b;
      if (Dot(normal, moved) <= 100 * rounding * size * std::sqrt(Dot(bar, bar))) return false;
    }
    return true;
  }

  // No surface is pinched, and no triangle comes to lie on another: common neighbours lie in the triangles that vanish,
  // and at most one in each of the others.
  bool IsSound(int vertex, int other, const std::vector<int>& neighbours) const {
    std::vector<int> common, vanishing;
    ForEachNeighbour(other, [&](int corner) {
      if (std::binary_search(neighbours.begin(), neighbours.end(), corner)) common.push_back(corner);
    });
    const auto isCommon = [&](int corner) { return std::find(common.begin(), common.end(), corner) != common.end(); };
    for (int i : GetElements(vertex)) {
      const auto& v = _band.element[i].vertex;
      const bool isVanishing = v[0] == other || v[1] == other || v[2] == other;
      int nbCommon = 0;
      for (int corner : v) {
        if (corner < 0 || corner == vertex || corner == other) continue;
        if (isVanishing) vanishing.push_back(corner);
        nbCommon += isCommon(corner);
      }
      if (!isVanishing && nbCommon > 1) return false;
    }
    return std::all_of(common.begin(), common.end(), [&](int corner) {
      return std::find(vanishing.begin(), vanishing.end(), corner) != vanishing.end();
    });
  }

  Mesh& _mesh;
  Regions& _regions;
  Band& _band;
  std::vector<int> _begin, _element;
};

}  // namespace

bool Straighten(Mesh& mesh, Regions& regions) {
  bool isAny = false;
  for (int round = 0; round < 16; ++round) {
    if (!Straightener(mesh, regions).Run()) break;
    isAny = true;
    RenameVertices(mesh.band);
    MergeEqualElements(mesh.band, mesh.operands);
    RenameEdgeBars(mesh, regions);
  }
  return isAny;
}

}  // namespace Arrangement
