/*
 * Gives triangles the integer values by which a mesh is split into parts: a constant, a value
 * looked up in a map, or the side a triangle turns to a viewer. The silhouette partition computes
 * its value from the corner positions in GetLook. A triangle with almost no area has no reliable
 * normal, so it takes its value from connected triangles instead, through a map that is filled on
 * first need and then kept.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyPartitionFromMap.h"
#include "ZEOPolyhedralObjects/ZEOPolySilhouettePartition.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

ZEOPolyTrianglePartitionDefiner::~ZEOPolyTrianglePartitionDefiner() = default;

// The same value for every triangle, so a split by this partition depends on connection alone.
int ZEOPolyTriangleConnection::GetValue(int) const { return 0; }

int ZEOPolyPartitionFromMap::GetValue(int triangle) const { return _valueOf.Get(triangle); }

// Silhouette

ZEOPolySilhouettePartition::ZEOPolySilhouettePartition(const ZEOIPolyMesh& mesh, const ZEOMathVector& reference,
                                                       unsigned char conical, double threshold)
    : _mesh(ZEORef<const ZEOIPolyMesh>::Share(&mesh)),
      _view(mesh.GetView()),
      _reference(reference),
      _referenceLength(reference.Norm()),
      _conical(conical),
      _threshold(threshold) {}

inline ZEOPolySilhouettePartition::Look ZEOPolySilhouettePartition::GetLook(int triangle) const {
  const std::array<int, 3> vertices = _view.GetVertices(triangle);
  const ZEOMathPoint &a = _view.position[vertices[0]], &b = _view.position[vertices[1]],
                     &c = _view.position[vertices[2]];
  const ZEOMathVector ab = b - a, ac = c - a, normal = ab ^ ac;
  const double length = normal.Norm();

  double product = normal * _reference, distance = _referenceLength;
  if (_conical) {
    // With a conical view the reference is a position, so the direction is taken from the
    // triangle's centroid to it and differs from triangle to triangle.
    const ZEOMathVector toViewer = _reference - (1.0 / 3.0) * ZEOMathVector(a + b + c);
    product = normal * toViewer;
    distance = toViewer.Norm();
  }
  // Compares the cosine of the angle with the threshold without dividing, so a zero length needs
  // no special case. With normal (0,0,2), reference (0,0,5) and threshold 0.1, the product 10
  // exceeds 0.1 * 2 * 5 = 1 and the value is 1.
  const bool isSeen = std::abs(product) > _threshold * length * distance;
  constexpr double Rounding = 1e-12;
  // Both sides of the area test grow with the square of the size, so the result does not depend on
  // the scale of the mesh.
  return {isSeen ? (product > 0 ? 1 : -1) : 0, length > Rounding * (ab.SquareNorm() + ac.SquareNorm())};
}

int ZEOPolySilhouettePartition::GetValue(int triangle) const {
  const Look look = GetLook(triangle);
  if (look.hasArea) return look.value;
  // The flag is set before the map is filled, so the spreading runs once however many flat
  // triangles are asked for. One that no value reached keeps its own look.
  if (!std::exchange(_isTaken, true)) TakeFromNeighbours();
  int value = 0;
  return _taken.Locate(triangle, value) ? value : look.value;
}

std::vector<signed char> ZEOPolySilhouettePartition::GetValues() const {
  constexpr signed char Open = 2;
  std::vector<signed char> values(_view.count);
  Parallel::ForRanges(_view.count, [&](int begin, int end) {
    for (int k = begin; k < end; ++k) {
      const Look found = GetLook(_view.GetTriangleId(k));
      values[k] = static_cast<signed char>(found.hasArea ? found.value : Open);
    }
  });
  // Flat triangles wait for this sequential loop because GetValue may fill the shared map, which
  // the parallel ranges above must not do.
  for (int k = 0; k < _view.count; ++k) {
    if (values[k] == Open) values[k] = static_cast<signed char>(GetValue(_view.GetTriangleId(k)));
  }
  return values;
}

// Spreads values from triangles with area to connected ones without.
void ZEOPolySilhouettePartition::TakeFromNeighbours() const {
  const ZEOPolyMeshBars bars(*_mesh);
  std::vector<int> open;
  const auto spread = [&](int triangle, int value) {
    for (int half = 3 * triangle; half < 3 * triangle + 3; ++half) {
      for (int other = bars.GetAround(half); other != half; other = bars.GetAround(other)) {
        const int neighbour = ZEOPolyMeshBars::TriangleOf(other), id = bars.GetTriangleId(neighbour);
        if (!GetLook(id).hasArea && _taken.Insert(id, value) == S_OK) open.push_back(neighbour);
      }
    }
  };
  for (int t = 0; t < bars.GetNbTriangles(); ++t) {
    const Look look = GetLook(bars.GetTriangleId(t));
    if (look.hasArea) spread(t, look.value);
  }
  // The list grows while it is walked, so it is indexed rather than iterated. Values thus travel
  // breadth first through whole groups of flat triangles.
  for (std::size_t i = 0; i < open.size(); ++i) spread(open[i], _taken.Get(bars.GetTriangleId(open[i])));
}
