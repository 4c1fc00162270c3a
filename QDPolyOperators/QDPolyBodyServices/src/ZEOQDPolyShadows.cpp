#include "QDPolyBodyServices/ZEOQDPolyShadows.h"

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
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

ZEOMathBox GetBox(const Corners& corners) {
  ZEOMathBox box(corners[0], corners[1]);
  box.Add(corners[2]);
  return box;
}

// Tells which vertices of the face's mesh stand on edges that are wanted.
std::vector<char> FindVerticesOn(const ZEOFace& face, const ZEOQDPolyShadows::IsWanted& isWanted, int nbVertices) {
  std::vector<char> isOnEdge(nbVertices + 1);
  for (const ZEODomain* loop : face.GetDomains()) {
    for (int i = 1; i <= loop->GetNbCells(); ++i) {
      const ZEOCellUse& use = loop->GetUse(i);
      const auto* edge = ZEOKVXCast<ZEOEdge>(use.cell.Get());
      const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(use.geometryOnFace.Get());
      if (!edge || !curve || !isWanted(*edge)) continue;
      const ZEOIPolySurfaceVertexLine& line = *curve->GetVertexLine();
      for (int rank = 1; rank <= line.GetNbVertices(); ++rank) isOnEdge[line.GetVertexId(rank)] = 1;
    }
  }
  return isOnEdge;
}

}  // namespace

template <class Visit>
void ZEOQDPolyShadows::ForEachTriangle(const ZEOCell& cell, const IsWanted& isWanted, Visit&& visit) const {
  const auto* face = ZEOKVXCast<ZEOFace>(&cell);
  const ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
  if (!surface) return;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  std::vector<char> isOnEdge;
  if (isWanted) isOnEdge = FindVerticesOn(*face, isWanted, surface->GetMesh()->GetMaxVertexId());
  for (int k = 0; k < mesh.count; ++k) {
    const std::array<int, 3> vertices = mesh.GetVertices(mesh.GetTriangleId(k));
    // A flat triangle may lie between the edge and the next one; that has two corners on the edge, too.
    if (isWanted && isOnEdge[vertices[0]] + isOnEdge[vertices[1]] + isOnEdge[vertices[2]] < 2) continue;
    Corners corners;
    std::ranges::transform(vertices, corners.begin(), [&](int vertex) {
      double u = 0, v = 0;
      _Plane.Project(mesh.position[vertex], u, v);
      return ZEOMathPoint(u, v, 0);
    });
    if (((corners[1] - corners[0]) ^ (corners[2] - corners[0])).GetZ() < 0) std::swap(corners[1], corners[2]);
    if (!HasOutside(corners, corners, _Resolution)) visit(corners);
  }
}

ZEOQDPolyShadows::ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution,
                                   const IsWanted& isWanted)
    : _Plane(plane), _Resolution(resolution), _NbFaces(faces.Size()) {
  std::vector<Triangle> triangles;
  std::vector<ZEOMathBox> boxes;
  for (int number = 1; number <= _NbFaces; ++number) {
    ForEachTriangle(*faces[number], isWanted, [&](const Corners& corners) {
      triangles.push_back({corners, number});
      boxes.push_back(GetBox(corners));
    });
  }
  for (const int rank : _Tree.Build(boxes)) _Triangles.push_back(triangles[rank]);
}

bool ZEOQDPolyShadows::AreBeside(const Corners& one, const Corners& two) const {
  return HasOutside(one, two, _Resolution) || HasOutside(two, one, _Resolution);
}

void ZEOQDPolyShadows::ForEachOverlap(const ZEOListPtrZEOCell& others,
                                      const std::function<void(int, int)>& visit) const {
  if (_Triangles.empty()) return;
  std::vector<int> lastOther(_NbFaces + 1);  // that was found to overlap the face
  for (int other = 1; other <= others.Size(); ++other) {
    ForEachTriangle(*others[other], nullptr, [&](const Corners& corners) {
      const ZEOMathBox around = GetBox(corners);
      _Tree.ForEach([&](const ZEOMathBox& box) { return around.IsIntersecting(box, 0.0); },
                    [&](int place) {
                      const Triangle& own = _Triangles[place];
                      if (lastOther[own.face] == other || AreBeside(own.corners, corners)) return;
                      lastOther[own.face] = other;
                      visit(own.face, other);
                    });
    });
  }
}

bool ZEOQDPolyShadows::IsOverlapping(const ZEOQDPolyShadows& other) const {
  bool isOverlapping = false;
  const auto meet = [&](const ZEOMathBox& one, const ZEOMathBox& two) {
    return !isOverlapping && one.IsIntersecting(two, 0.0);
  };
  _Tree.ForEachPair(other._Tree, meet, [&](int one, int two) {
    isOverlapping = isOverlapping || !AreBeside(_Triangles[one].corners, other._Triangles[two].corners);
  });
  return isOverlapping;
}
