#include "MeshGeodesic.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <queue>
#include <utility>

// An A* search over the vertices, and three points on each bar, finds the triangles that the path passes. Then each
// point is moved along its bar to where the path is shortest over the two unfolded triangles beside it, until nothing
// moves any more.

namespace {

using Place = ZEOPolyMeshPointDef;

class Search {
 public:
  Search(const ZEOQDPolyRoughOffsetUtils& mesh, const Place& from, const Place& to)
      : _Mesh(mesh), _From(from), _To(to), _Target(Locate(to)) {}

  HRESULT Run(std::vector<Place>& path);

 private:
  static constexpr int PointsPerBar = 3;
  // The name of a node. For a vertex: its number and two zeros. For a point on a bar: both vertices, the lower one
  // first, and the number of the point, from 1.
  using Name = std::array<int, 3>;
  static constexpr Name Start = {0, 0, 0}, Target = {0, 0, 1};
  struct Node {
    double length = std::numeric_limits<double>::infinity();  // length of the path from the start
    Name before{};
  };

  ZEOMathPoint Locate(const Place& place) const {
    ZEOMathPoint position;
    _Mesh.GetMesh().ComputePosition(place, position);
    return position;
  }
  Place GetPlace(const Name& name) const;
  void GoOn(const Name& from);
  void Reach(const Name& name, const Name& before, double length, const ZEOMathPoint& position);

  const ZEOQDPolyRoughOffsetUtils& _Mesh;
  const Place &_From, &_To;
  const ZEOMathPoint _Target;
  std::map<Name, Node> _Nodes;
  using Entry = std::pair<double, Name>;  // the least length of a path through the node, and its name
  std::priority_queue<Entry, std::vector<Entry>, std::greater<>> _Open;
};

HRESULT Search::Run(std::vector<Place>& path) {
  Reach(Start, Start, 0, Locate(_From));
  while (!_Open.empty() && _Open.top().second != Target) {
    const auto [estimate, name] = _Open.top();
    _Open.pop();
    GoOn(name);
  }
  if (_Open.empty()) return E_FAIL;
  path.clear();
  for (Name name = _Nodes[Target].before; name != Start; name = _Nodes[name].before) path.push_back(GetPlace(name));
  std::ranges::reverse(path);
  return S_OK;
}

void Search::Reach(const Name& name, const Name& before, double length, const ZEOMathPoint& position) {
  Node& node = _Nodes[name];
  if (length >= node.length) return;
  node = {length, before};
  _Open.emplace(length + position.DistanceTo(_Target), name);
}

// Extends the path to all nodes of the triangles around this node.
void Search::GoOn(const Name& from) {
  const Place place = GetPlace(from);
  const ZEOMathPoint position = Locate(place);
  const double length = _Nodes[from].length;
  const auto reach = [&](const Name& name, const ZEOMathPoint& at) {
    Reach(name, from, length + position.DistanceTo(at), at);
  };
  for (const int triangle : _Mesh.GetTrianglesAroundElement(place)) {
    if (_Mesh.IsElementOnTriangle(_To, triangle)) reach(Target, _Target);
    std::array<int, 3> vertices = _Mesh.GetVertices(triangle);
    std::ranges::sort(vertices);
    for (const int vertex : vertices) reach({vertex, 0, 0}, _Mesh.GetPosition(vertex));
    for (const auto& [a, b] : {std::pair{0, 1}, std::pair{0, 2}, std::pair{1, 2}}) {
      const ZEOMathPoint &start = _Mesh.GetPosition(vertices[a]), &end = _Mesh.GetPosition(vertices[b]);
      for (int k = 1; k <= PointsPerBar; ++k) {
        reach({vertices[a], vertices[b], k}, start + static_cast<double>(k) / (PointsPerBar + 1) * (end - start));
      }
    }
  }
}

Place Search::GetPlace(const Name& name) const {
  if (name == Start) return _From;
  if (name == Target) return _To;
  Place place;
  const double weight = static_cast<double>(name[2]) / (PointsPerBar + 1);
  if (name[1] == 0) {
    place.SetVertex(name[0]);
  } else {
    place.SetBar(name[0], name[1], 1 - weight, weight);
  }
  return place;
}

class Straightener {
 public:
  Straightener(const ZEOQDPolyRoughOffsetUtils& mesh, const Place& from, const Place& to, std::vector<Place>& path)
      : _Mesh(mesh), _From(from), _To(to), _Way(path) {}

  void Run() {
    constexpr int MaxSweeps = 50;
    constexpr double LeastMove = 1e-3;  // as a share of a bar
    for (int sweep = 0; sweep < MaxSweeps; ++sweep) {
      RemoveDetours();
      double move = 0;
      for (std::size_t k = 0; k < _Way.size(); ++k) move = std::max(move, MovePoint(k));
      if (move < LeastMove) break;
    }
    RemoveDetours();
  }

 private:
  const Place& GetBefore(std::size_t k) const { return k == 0 ? _From : _Way[k - 1]; }
  const Place& GetBehind(std::size_t k) const { return k + 1 == _Way.size() ? _To : _Way[k + 1]; }

  // Removes points from the path if it is straight without them: the points before and after them lie in one triangle.
  void RemoveDetours() {
    for (std::size_t k = 0; k < _Way.size();) {
      if (_Mesh.GetCommonTriangles(GetBefore(k), GetBehind(k)).empty()) {
        ++k;
      } else {
        _Way.erase(_Way.begin() + static_cast<std::ptrdiff_t>(k));
        if (k > 0) --k;
      }
    }
  }

  // Returns by which share of its bar the point was moved.
  double MovePoint(std::size_t k) {
    Place& place = _Way[k];
    if (place.GetType() != 2) return 0;
    const int a = place.GetVertexId(0), b = place.GetVertexId(1);
    const ZEOMathPoint& start = _Mesh.GetPosition(a);
    const ZEOMathVector bar = _Mesh.GetPosition(b) - start;
    double ratios[2], heights[2];
    for (int side = 0; side < 2; ++side) {
      ZEOMathPoint beside;
      _Mesh.GetMesh().ComputePosition(side == 0 ? GetBefore(k) : GetBehind(k), beside);
      ratios[side] = (beside - start) * bar / bar.SquareNorm();
      heights[side] = (beside - start - ratios[side] * bar).Norm();
    }
    const double sum = heights[0] + heights[1];
    if (sum == 0) return 0;
    constexpr double LeastWeight = 1e-6;
    const double former = place.GetWeight(1);
    const double ratio = std::clamp((ratios[0] * heights[1] + ratios[1] * heights[0]) / sum, 0.0, 1.0);
    if (ratio < LeastWeight || ratio > 1 - LeastWeight) {
      place.SetVertex(ratio < 0.5 ? a : b);
    } else {
      place.SetBar(a, b, 1 - ratio, ratio);
    }
    return std::abs(ratio - former);
  }

  const ZEOQDPolyRoughOffsetUtils& _Mesh;
  const Place &_From, &_To;
  std::vector<Place>& _Way;
};

}  // namespace

HRESULT FindGeodesic(const ZEOQDPolyRoughOffsetUtils& mesh, const Place& from, const Place& to,
                     std::vector<Place>& path) {
  path.clear();
  if (!mesh.GetCommonTriangles(from, to).empty()) return S_OK;
  if (Search(mesh, from, to).Run(path) < 0) return E_FAIL;
  Straightener(mesh, from, to, path).Run();
  for (Place& place : path) place.SetTriangleId(mesh.GetTrianglesAroundElement(place).front());
  return S_OK;
}
