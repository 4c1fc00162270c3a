#include "RibbonFolds.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// All faces of the ribbon as one mesh, with the adjacent triangles of other surfaces.
class JoinedMesh {
 public:
  // Adds the triangles of a body. The ribbon has to come first. Of other bodies, only triangles are added that have two
  // corners in common with the mesh so far.
  void Add(const ZEOBody& body) {
    for (const ZEOCell* cell : body.GetCells(2)) {
      const ZEOGeoPolySurface* surface = static_cast<const ZEOFace*>(cell)->GetPolySurface();
      if (surface) Add(*surface->GetMesh());
    }
    if (_nbOfRibbon == 0) _nbOfRibbon = static_cast<int>(_triangles.size());
  }

  bool IsFolded(double resolution) const {
    const ZEOPolyMeshBars bars(_triangles);
    for (int half = 0; half < 3 * _nbOfRibbon; ++half) {
      if (IsNeedle(ZEOPolyMeshBars::TriangleOf(half), resolution)) continue;
      for (const int vertex : {bars.GetStart(half), bars.GetEnd(half)}) {
        const int apex = GetNextApex(bars, half, vertex, resolution);
        if (apex >= 0 && IsFolded(bars, half, apex, resolution)) return true;
      }
    }
    return false;
  }

 private:
  // Looks up each vertex only once, not for each of its triangles.
  void Add(const ZEOIPolyMesh& mesh) {
    constexpr int Unasked = -2, Unknown = -1;
    const ZEOPolyMeshView view = mesh.GetView();
    std::vector<int> numbers(mesh.GetMaxVertexId() + 1, Unasked);
    const auto isKnown = [&](int vertex) {
      int& number = numbers[vertex];
      if (number == Unasked) {
        const auto found = _numbers.find(view.position[vertex]);
        number = found != _numbers.end() ? found->second : Unknown;
      }
      return number != Unknown;
    };
    for (int k = 0; k < view.count; ++k) {
      const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
      if (_nbOfRibbon > 0 && std::ranges::count_if(vertices, isKnown) < 2) continue;
      std::array<int, 3>& corners = _triangles.emplace_back();
      std::ranges::transform(vertices, corners.begin(), [&](int vertex) {
        if (numbers[vertex] < 0) numbers[vertex] = GetNumber(view.position[vertex]);
        return numbers[vertex];
      });
    }
  }

  int GetNumber(const ZEOMathPoint& point) {
    const auto [found, isNew] = _numbers.try_emplace(point, static_cast<int>(_points.size()));
    if (isNew) _points.push_back(point);
    return found->second;
  }

  // Returns whether the triangle is too narrow to count as a fold.
  bool IsNeedle(int triangle, double resolution) const {
    const auto& [a, b, c] = _triangles[triangle];
    const ZEOMathVector ab = _points[b] - _points[a], ac = _points[c] - _points[a], bc = _points[c] - _points[b];
    return (ab ^ ac).Norm() <= 2 * resolution * std::max({ab.Norm(), ac.Norm(), bc.Norm()});
  }

  // Returns the far corner of the triangle on the other side of a bar, or -1 if there is none. Skips needles that lie
  // along the bar from this end on.
  int GetNextApex(const ZEOPolyMeshBars& bars, int half, int end, double resolution) const {
    const ZEOMathPoint& start = _points[end];
    const ZEOMathDirection along(_points[bars.GetStart(half) + bars.GetEnd(half) - end] - start);
    constexpr int MostNeedles = 100;
    int side = half;
    for (int count = 0; count < MostNeedles; ++count) {
      side = bars.GetAround(side);
      const int triangle = ZEOPolyMeshBars::TriangleOf(side), next = ZEOPolyMeshBars::Next(side);
      if (triangle == ZEOPolyMeshBars::TriangleOf(half)) return -1;
      const int apex = bars.GetEnd(next);
      if (!IsNeedle(triangle, resolution)) return apex;
      const ZEOMathVector toApex = _points[apex] - start;
      if (toApex * along <= 0 || (toApex ^ along).Norm() > 2 * resolution) return -1;
      side = bars.GetStart(side) == end ? ZEOPolyMeshBars::Next(next) : next;
    }
    return -1;
  }

  // Returns whether the triangle on a bar, and the one between the bar and an apex, lie on the same side of the bar and
  // overlap. Their common part is a triangle on the bar, too.
  bool IsFolded(const ZEOPolyMeshBars& bars, int half, int apex, double resolution) const {
    const ZEOMathPoint& start = _points[bars.GetStart(half)];
    const ZEOMathVector bar = _points[bars.GetEnd(half)] - start;
    const double length = bar.Norm();
    if (length <= resolution) return false;
    ZEOMathVector heights[2];
    double least = std::numeric_limits<double>::infinity(), left = -least, right = least;  // slopes of the sides
    for (const int side : {0, 1}) {
      const ZEOMathVector toApex = _points[side == 0 ? bars.GetEnd(ZEOPolyMeshBars::Next(half)) : apex] - start;
      const double along = toApex * bar / length;
      heights[side] = toApex - (along / length) * bar;
      const double height = heights[side].Norm();
      if (height <= resolution) return false;
      least = std::min(least, height);
      left = std::max(left, along / height);
      right = std::min(right, (along - length) / height);
    }
    const double product = heights[0].Norm() * heights[1].Norm();
    // The border of an offset may have steps of four resolutions.
    constexpr double CosOfNeedle = 0.9, MostResolutionsApart = 3, LeastResolutionsWide = 5;
    if (heights[0] * heights[1] < CosOfNeedle * product) return false;
    const double height = left > right ? std::min(least, length / (left - right)) : least;
    const double border = length + height * (std::hypot(1, left) + std::hypot(1, right));
    const double width = 2 * length * height / border;
    return width > LeastResolutionsWide * resolution &&
           (heights[0] ^ heights[1]).Norm() / product * height < MostResolutionsApart * resolution;
  }

  std::vector<ZEOMathPoint> _points;
  ZEOMathPointMap<int> _numbers;
  std::vector<std::array<int, 3>> _triangles;  // the ribbon's first
  int _nbOfRibbon = 0;
};

}  // namespace

bool IsRibbonFolded(const ZEOBody& ribbon, const std::vector<const ZEOBody*>& surfaces, const ZEOTolerance& tolerance) {
  if (ribbon.GetCells(2).Size() == 0) return false;  // closed surfaces have no ribbon
  JoinedMesh mesh;
  mesh.Add(ribbon);
  for (const ZEOBody* surface : surfaces) mesh.Add(*surface);
  return mesh.IsFolded(tolerance.ResolutionForLengthTest());
}
