/*
 * Tests triangles of two meshes, or of one mesh against itself, for intersections. Each mesh
 * becomes a tree of triangle boxes; only pairs whose boxes meet reach the exact test in DoCross,
 * and the first hit settles the answer.
 */
#include "ZEOTessCrossing.h"

#include <array>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyTriangleIntersector.h"

namespace {

using Corners = std::array<ZEOMathPoint, 3>;

struct TriangleTree {
  explicit TriangleTree(const ZEOIPolyMesh& mesh) {
    const ZEOPolyMeshView view = mesh.GetView();
    std::vector<Corners> corners;
    std::vector<ZEOMathBox> triangleBoxes;
    for (int k = 0; k < view.count; ++k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      corners.push_back({view.position[a], view.position[b], view.position[c]});
      ZEOMathBox& box = triangleBoxes.emplace_back(view.position[a], view.position[b]);
      box.Add(view.position[c]);
    }
    // Build returns the triangle numbers in tree order. Storing the corners in that order lets the
    // indices that the tree hands out be used here directly.
    for (const int triangle : boxes.Build(triangleBoxes)) triangles.push_back(corners[triangle]);
  }

  ZEOBoxTree boxes;
  std::vector<Corners> triangles;  // by place in the tree
};

bool DoCross(const Corners& a, const Corners& b) {
  ZEOPolyTriangleIntersector intersector(ZEOPolyExactArithmetic(2));
  if (intersector.Run(a.data(), b.data()) < 2) return false;
  constexpr int atCorner = 1;
  for (int point = 1; point <= intersector.GetNbPoints(); ++point) {
    int index;
    for (const int triangle : {1, 2}) {
      // One common point away from a corner of either triangle is enough. A short bar lying on
      // part of a longer one therefore counts as crossing, although the triangles only touch.
      if (intersector.GetFeature(point, triangle, index) != atCorner) return true;
    }
  }
  // All common points are corners of both triangles: two of them are a common bar, three the same triangle twice.
  return intersector.GetNbPoints() > 2;
}

}  // namespace

bool ZEOTessDoCross(const ZEOIPolyMesh& a, const ZEOIPolyMesh& b) {
  bool isFound = false;
  // After a hit this refuses further box pairs, which cuts the search short. The callbacks still
  // check isFound, so that a later pair can't reset it.
  const auto meet = [&isFound](const ZEOMathBox& x, const ZEOMathBox& y) { return !isFound && x.IsIntersecting(y); };
  const TriangleTree first(a);
  if (&a == &b) {
    first.boxes.ForEachOwnPair(
        meet, [&](int k, int m) { isFound = isFound || DoCross(first.triangles[k], first.triangles[m]); });
    return isFound;
  }
  const TriangleTree second(b);
  first.boxes.ForEachPair(second.boxes, meet,
                          [&](int k, int m) { isFound = isFound || DoCross(first.triangles[k], second.triangles[m]); });
  return isFound;
}
