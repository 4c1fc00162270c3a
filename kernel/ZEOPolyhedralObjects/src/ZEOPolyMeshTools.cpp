/*
 * Answers questions about meshes, such as the triangles at a bar, the far side of an open fan and
 * the enclosing boxes, and passes on flips and flags. The walk around a fan is built on the lookup
 * of triangles at a bar, which filters the triangles around one end. The oriented box is fitted to
 * the points that triangles use, each taken once.
 */
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"

#include <algorithm>
#include <vector>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyFlipTrianglesOper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBoundingVolumeCompute.h"

HRESULT ZEOPolyMeshGetFacetNeighborsOfBar(const ZEOIPolyMesh& mesh,
                                          const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood, int a, int b,
                                          ZEORawCollint& triangles) {
  triangles.RemoveAll();
  // Otherwise all triangles around `a` would match, as they contain `b` too.
  if (a == b) return S_FALSE;
  ZEORawCollint around;
  neighborhood.GetTrianglesAroundVertex(a, around);
  for (const int triangle : around) {
    int corner[3];
    mesh.GetTriangle(triangle, corner);
    if (std::find(corner, corner + 3, b) != corner + 3) triangles.Append(triangle);
  }
  return triangles.Size() > 0 ? S_OK : S_FALSE;
}

// Starts at one border bar of `vertex` and finds the border bar at the other end of the fan.
// `other` is set only on success.
HRESULT Poly::OtherBarFromOpenFan(const ZEOIPolyMesh& mesh, const ZEOIPolySurfaceVertexFacetNeighborhood& neighborhood,
                                  int vertex, int barVertex, int& other) {
  ZEORawCollint around, atBar;
  if (!neighborhood.IsBorderBar(vertex, barVertex)) return S_FALSE;
  neighborhood.GetTrianglesAroundVertex(vertex, around);

  // Walk from triangle to triangle until the bar ahead has no other one. In a single fan, this passes all triangles.
  int bar = barVertex, last = 0, nbPassed = 0;
  while (true) {
    if (ZEOPolyMeshGetFacetNeighborsOfBar(mesh, neighborhood, vertex, bar, atBar) != S_OK || atBar.Size() > 2) {
      return S_FALSE;
    }
    // The list counts from 1, and `Get(2)` has to give 0 if there is one entry. In a fan of
    // triangles 7 and 8, the bars have {7}, {7, 8} and {8}: the walk takes 7, then 8, and then
    // stops.
    const int next = atBar[1] != last ? atBar[1] : atBar.Get(2);
    if (next == 0) break;
    int corner[3];
    mesh.GetTriangle(next, corner);
    bar = *std::find_if(corner, corner + 3, [&](int c) { return c != vertex && c != bar; });
    last = next;
    ++nbPassed;
  }
  // Triangles left over belong to another fan at the same vertex, so the answer would not be
  // unique.
  if (nbPassed != around.Size()) return S_FALSE;
  other = bar;
  return S_OK;
}

HRESULT ZEOPolyGetAABB(const ZEOIPolySurface& surface, const ZEOMathTransformation* transformation, ZEOMathBox& box) {
  box = ZEOMathBox();
  const ZEOIPolyMesh* mesh = surface.GetMesh();
  // A surface without a mesh gives an empty box and still `S_OK`.
  if (!mesh) return S_OK;
  if (!transformation) {
    mesh->GetBoundingBox(box);
    return S_OK;
  }
  const ZEOPolyMeshView view = mesh->GetView();
  for (int k = 0; k < view.count; ++k) {
    // The corners are moved one by one, as moving the finished box would give a looser one. Shared
    // vertices are added repeatedly, which does not change the result.
    for (const int vertex : view.corner[view.GetTriangleId(k)]) box.Add(*transformation * view.position[vertex]);
  }
  return S_OK;
}

void ZEOPolyAppendUsedPoints(const ZEOIPolyMesh& mesh, ZEOListValZEOMathPoint& points) {
  const ZEOPolyMeshView view = mesh.GetView();
  ZEOPolyVertexValues<char> isAppended(mesh);
  for (int k = 0; k < view.count; ++k) {
    for (const int vertex : view.GetVertices(view.GetTriangleId(k))) {
      // Marks the vertex and tells in the same step whether it was marked before.
      if (!std::exchange(isAppended[vertex], true)) points.Append(view.position[vertex]);
    }
  }
}

HRESULT ZEOPolyBoundingVolumeCompute::ComputeOBBFromPolyMesh(const ZEOIPolyMesh& mesh, ZEOPolyOBB& box,
                                                             const ZEOMathTransformation* transformation) {
  ZEOListValZEOMathPoint points;
  ZEOPolyAppendUsedPoints(mesh, points);
  if (transformation) {
    // The points are moved before the box is fitted, because a stretched box may no longer have
    // right angles.
    for (ZEOMathPoint& point : points) point = *transformation * point;
  }
  ZEOMathOBB smallest;
  if (smallest.DefineElements(points.Data(), points.Size()) < 0) return E_FAIL;
  // Half lengths 1, 2 and 3 give the sides 2, 4 and 6.
  box =
      ZEOPolyOBB(2.0 * ZEOMathVector(smallest.GetHalfLength(0), smallest.GetHalfLength(1), smallest.GetHalfLength(2)));
  return S_OK;
}

HRESULT ZEOPolyBodyFlipTrianglesOper::Run(ZEOIPolyMesh* mesh, int) { return mesh ? mesh->Flip(1) : E_FAIL; }

unsigned char Poly::IsNative(const ZEOIPolySurface* surface) { return surface && surface->GetMesh(); }

// Also 0 if there is no surface or mesh, so 0 alone does not mean that a mesh can be edited.
unsigned char Poly::IsNotEditable(const ZEOIPolySurface* surface) {
  return surface && surface->GetMesh() && !surface->GetMesh()->IsEditable();
}

void Poly::SetPersistencyInformation(ZEOIPolyMesh* mesh) {
  if (mesh) mesh->SetPersistent(1);
}

void Poly::UnsetPersistencyInformation(ZEOIPolyMesh* mesh) {
  if (mesh) mesh->SetPersistent(0);
}
