/*
 * Finds the faces of two sets that overlap when projected to a plane. The constructor projects the
 * mesh triangles of the faces and stores each with the number of its face. VisitOverlaps puts the
 * triangles of one set in a box tree, looks up those of the other, and tests the pairs that remain
 * with AreBeside. ForEachOverlap reports pairs of faces, while IsOverlapping stops at the first.
 * Both sets must be made with the same plane, because their 2D coordinates are compared directly.
 */
#include "QDPolyBodyServices/ZEOQDPolyShadows.h"

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

using Corners = std::array<ZEOMathPoint2D, 3>;

// Returns whether the other triangle lies completely outside some side of the first one, or is inside it by at most
// `resolution`.
bool HasOutside(const Corners& corners, const Corners& other, double resolution) {
  // The corners must run counterclockwise, so that the inside is on the left of each side and
  // gives a positive cross product.
  for (int k = 0; k < 3; ++k) {
    const ZEOMathVector2D side = corners[(k + 1) % 3] - corners[k];
    // The cross product is the distance from the side times its length, so the limit is scaled in
    // the same way. For a side of 10 and a resolution of 0.01 the limit is 0.1, and a point 0.005
    // inside gives 0.05, which counts as outside.
    const double limit = resolution * side.Norm();
    const auto isInside = [&](const ZEOMathPoint2D& point) { return (side ^ (point - corners[k])) > limit; };
    if (std::ranges::none_of(other, isInside)) return true;
  }
  return false;
}

ZEOMathBox GetBox(const Corners& corners) {
  ZEOMathBox box;
  for (const ZEOMathPoint2D& corner : corners) box.Add(ZEOMathPoint(corner.GetX(), corner.GetY(), 0));
  return box;
}

// Marks the vertices of the face's mesh that are on wanted edges.
std::vector<char> FindVerticesOn(const ZEOFace& face, const ZEOQDPolyShadows::IsWanted& isWanted, int nbVertices) {
  // The extra entry makes the largest vertex id, which the caller passes, a valid index.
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

ZEOQDPolyShadows::ZEOQDPolyShadows(const ZEOListPtrZEOCell& faces, const ZEOMathPlane& plane, double resolution,
                                   const IsWanted& isWanted)
    : _Resolution(resolution), _NbFaces(faces.Size()) {
  _Triangles.reserve(2 * faces.Size());  // small faces usually have two
  // Cells that aren't faces are skipped but still use up a number, so the reported numbers are
  // ranks in `faces`.
  for (int number = 1; number <= faces.Size(); ++number) {
    if (const auto* face = ZEOKVXCast<ZEOFace>(faces[number])) AddFace(*face, number, plane, isWanted);
  }
}

void ZEOQDPolyShadows::AddFace(const ZEOFace& face, int number, const ZEOMathPlane& plane, const IsWanted& isWanted) {
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  if (!surface) return;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  constexpr int Few = 8;  // using all of them is faster than selecting some
  std::vector<char> isOnEdge;
  // An empty `isOnEdge` means that all triangles are used. So a face with few triangles can also
  // report overlaps away from its wanted edges.
  if (isWanted && mesh.count > Few) isOnEdge = FindVerticesOn(face, isWanted, surface->GetMesh()->GetMaxVertexId());
  for (int k = 0; k < mesh.count; ++k) {
    const std::array<int, 3> vertices = mesh.GetVertices(mesh.GetTriangleId(k));
    // A degenerate triangle may lie between the edge and the next triangle. That one has two corners on the edge, too.
    if (!isOnEdge.empty() && isOnEdge[vertices[0]] + isOnEdge[vertices[1]] + isOnEdge[vertices[2]] < 2) continue;
    Corners corners;
    std::ranges::transform(vertices, corners.begin(), [&](int vertex) { return plane.Project(mesh.position[vertex]); });
    // A triangle seen from behind runs clockwise. Swapping two corners restores the order that
    // HasOutside needs.
    if (((corners[1] - corners[0]) ^ (corners[2] - corners[0])) < 0) std::swap(corners[1], corners[2]);
    // Tested against itself, a triangle has an outside if a corner is within the resolution of the
    // opposite side, so narrow slivers are dropped, too.
    if (HasOutside(corners, corners, _Resolution)) continue;  // seen edgewise
    _Triangles.push_back({corners, number});
    _Box.Add(GetBox(corners));
  }
}

// If two triangles are apart, a side of one of them separates them, so the sides of both must be
// tried. Triangles that overlap by no more than the resolution count as beside each other.
bool ZEOQDPolyShadows::AreBeside(const Corners& one, const Corners& two) const {
  return HasOutside(one, two, _Resolution) || HasOutside(two, one, _Resolution);
}

template <class Visit>
void ZEOQDPolyShadows::VisitOverlaps(const ZEOQDPolyShadows& other, Visit&& visit) const {
  if (!_Box.IsIntersecting(other._Box, 0.0)) return;
  std::vector<ZEOMathBox> boxes;
  for (const Triangle& triangle : _Triangles) boxes.push_back(GetBox(triangle.corners));
  ZEOBoxTree tree;
  const std::vector<int> order = tree.Build(boxes);
  std::vector<int> lastOther(_NbFaces + 1);  // by face: the last face of `other` known to overlap it
  bool isDone = false;
  for (const Triangle& its : other._Triangles) {
    if (isDone) return;
    const ZEOMathBox around = GetBox(its.corners);
    tree.ForEach([&](const ZEOMathBox& box) { return !isDone && box.IsIntersecting(around, 0.0); },
                 [&](int place) {
                   const Triangle& own = _Triangles[order[place]];
                   // AddFace stores the triangles of a face one after another, so remembering the
                   // last face is enough to visit each pair once. The initial 0 matches no face,
                   // as the numbers start at 1.
                   if (isDone || lastOther[own.face] == its.face || AreBeside(own.corners, its.corners)) return;
                   lastOther[own.face] = its.face;
                   // The tree search may go on after this, so both callbacks and the outer loop
                   // check `isDone`.
                   isDone = !visit(own.face, its.face);
                 });
  }
}

void ZEOQDPolyShadows::ForEachOverlap(const ZEOQDPolyShadows& other, const std::function<void(int, int)>& visit) const {
  // The tree is made from the set with fewer triangles. If that is the other set, the two numbers
  // are swapped back for `visit`, but the order of the pairs differs.
  if (_Triangles.size() <= other._Triangles.size()) {
    VisitOverlaps(other, [&](int face, int faceOfOther) { return visit(face, faceOfOther), true; });
  } else {
    other.VisitOverlaps(*this, [&](int faceOfOther, int face) { return visit(face, faceOfOther), true; });
  }
}

bool ZEOQDPolyShadows::IsOverlapping(const ZEOQDPolyShadows& other) const {
  const bool isSmaller = _Triangles.size() <= other._Triangles.size();
  bool isOverlapping = false;
  (isSmaller ? *this : other).VisitOverlaps(isSmaller ? other : *this, [&](int, int) {
    isOverlapping = true;
    return false;
  });
  return isOverlapping;
}
