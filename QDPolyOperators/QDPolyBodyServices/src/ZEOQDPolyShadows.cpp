#include "QDPolyBodyServices/ZEOQDPolyShadows.h"

#include <algorithm>
#include <set>
#include <span>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

using Corners = std::array<ZEOMathPoint, 3>;

// Whether some side of the first one has all of the other one beyond it, or reaching over it by a resolution at most.
bool HasOutside(const Corners& corners, const Corners& other, double resolution) {
  for (int k = 0; k < 3; ++k) {
    const ZEOMathVector side = corners[(k + 1) % 3] - corners[k];
    const double limit = resolution * side.Norm();
    const auto isInside = [&](const ZEOMathPoint& point) { return (side ^ (point - corners[k])).GetZ() > limit; };
    if (std::ranges::none_of(other, isInside)) return true;
  }
  return false;
}

}  // namespace

ZEOQDPolyShadows::ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution)
    : _Resolution(resolution) {
  std::vector<Triangle> triangles;
  std::vector<ZEOMathBox> boxes;
  for (int number = 1; number <= faces.Size(); ++number) {
    const auto* face = ZEOKVXCast<ZEOFace>(faces[number]);
    const ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
    const ZEOPolyMeshView mesh = surface ? surface->GetMesh()->GetView() : ZEOPolyMeshView();
    for (int k = 0; k < mesh.count; ++k) {
      Corners corners;
      std::ranges::transform(mesh.GetVertices(mesh.GetTriangleId(k)), corners.begin(), [&](int vertex) {
        double u = 0, v = 0;
        plane.Project(mesh.position[vertex], u, v);
        return ZEOMathPoint(u, v, 0);
      });
      if (((corners[1] - corners[0]) ^ (corners[2] - corners[0])).GetZ() < 0) std::swap(corners[1], corners[2]);
      if (HasOutside(corners, corners, resolution)) continue;  // It is seen edgewise.
      triangles.push_back({corners, number});
      boxes.emplace_back(corners[0], corners[1]);
      boxes.back().Add(corners[2]);
    }
  }
  for (const int rank : _Tree.Build(boxes)) _Triangles.push_back(triangles[rank]);
  _Tree.AddSlantBoxes([this](int place) { return std::span<const ZEOMathPoint>(_Triangles[place].corners); });
}

bool ZEOQDPolyShadows::AreBeside(const Triangle& one, const Triangle& two) const {
  return HasOutside(one.corners, two.corners, _Resolution) || HasOutside(two.corners, one.corners, _Resolution);
}

void ZEOQDPolyShadows::ForEachOverlap(const ZEOQDPolyShadows& other, const std::function<void(int, int)>& visit) const {
  using Node = ZEOBoxTree::Node;
  const auto meet = [&](const Node& one, const Node& two) { return _Tree.GetSquareBound(one, other._Tree, two) == 0; };
  std::set<std::pair<int, int>> known;
  _Tree.ForEachPair(other._Tree, meet, [&](int one, int two) {
    const Triangle &own = _Triangles[one], &its = other._Triangles[two];
    if (known.contains({own.face, its.face}) || AreBeside(own, its)) return;
    known.emplace(own.face, its.face);
    visit(own.face, its.face);
  });
}

bool ZEOQDPolyShadows::IsOverlapping(const ZEOQDPolyShadows& other) const {
  bool isOverlapping = false;
  const auto meet = [&](const ZEOMathBox& one, const ZEOMathBox& two) {
    return !isOverlapping && one.IsIntersecting(two, 0.0);
  };
  _Tree.ForEachPair(other._Tree, meet, [&](int one, int two) {
    isOverlapping = isOverlapping || !AreBeside(_Triangles[one], other._Triangles[two]);
  });
  return isOverlapping;
}
