#include <cmath>
#include <utility>

#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyPartitionFromMap.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

ZEOPolyTrianglePartitionDefiner::~ZEOPolyTrianglePartitionDefiner() = default;

int ZEOPolyTriangleConnection::GetValue(int) const { return 0; }

int ZEOPolyPartitionFromMap::GetValue(int triangle) const { return _valueOf.Get(triangle); }

// Silhouette

ZEOPolySilhouettePartition::ZEOPolySilhouettePartition(const ZEOIPolyMesh& mesh, const ZEOMathVector& reference,
                                                       unsigned char conical, double threshold)
    : _mesh(ZEORef<const ZEOIPolyMesh>::Share(&mesh)),
      _view(mesh.GetView()),
      _reference(reference),
      _conical(conical),
      _threshold(threshold) {}

ZEOMathVector ZEOPolySilhouettePartition::GetNormal(int triangle) const {
  const auto [a, b, c] = _view.GetVertices(triangle);
  return (_view.position[b] - _view.position[a]) ^ (_view.position[c] - _view.position[a]);
}

bool ZEOPolySilhouettePartition::HasArea(int triangle, double length) const {
  const auto& [a, b, c] = _view.corner[triangle];
  const double size =
      _view.position[a].SquareDistanceTo(_view.position[b]) + _view.position[a].SquareDistanceTo(_view.position[c]);
  constexpr double Rounding = 1e-12;
  return length > Rounding * size;
}

int ZEOPolySilhouettePartition::GetOwnValue(int triangle, const ZEOMathVector& normal, double length) const {
  ZEOMathVector toViewer = _reference;
  if (_conical) {
    const auto& [a, b, c] = _view.corner[triangle];
    const ZEOMathPoint sum = _view.position[a] + _view.position[b] + _view.position[c];
    toViewer = _reference - (1.0 / 3.0) * ZEOMathVector(sum);
  }
  const double product = normal * toViewer;
  if (std::abs(product) <= _threshold * length * toViewer.Norm()) return 0;
  return product > 0 ? 1 : -1;
}

int ZEOPolySilhouettePartition::GetValue(int triangle) const {
  const ZEOMathVector normal = GetNormal(triangle);
  const double length = normal.Norm();
  if (HasArea(triangle, length)) return GetOwnValue(triangle, normal, length);
  if (!std::exchange(_isTaken, true)) TakeFromNeighbours();
  int value = 0;
  return _taken.Locate(triangle, value) ? value : GetOwnValue(triangle, normal, length);
}

// Values spread from triangles with area over those without.
void ZEOPolySilhouettePartition::TakeFromNeighbours() const {
  const ZEOPolyMeshBars bars(*_mesh);
  std::vector<int> open;
  const auto spread = [&](int triangle, int value) {
    for (int half = 3 * triangle; half < 3 * triangle + 3; ++half) {
      for (int other = bars.GetAround(half); other != half; other = bars.GetAround(other)) {
        const int neighbour = ZEOPolyMeshBars::TriangleOf(other), id = bars.GetTriangleId(neighbour);
        if (!HasArea(id) && _taken.Insert(id, value) == S_OK) open.push_back(neighbour);
      }
    }
  };
  for (int t = 0; t < bars.GetNbTriangles(); ++t) {
    const int id = bars.GetTriangleId(t);
    const ZEOMathVector normal = GetNormal(id);
    const double length = normal.Norm();
    if (HasArea(id, length)) spread(t, GetOwnValue(id, normal, length));
  }
  for (std::size_t i = 0; i < open.size(); ++i) spread(open[i], _taken.Get(bars.GetTriangleId(open[i])));
}
