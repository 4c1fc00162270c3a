/*
 * Converts between the plain triangle lists of the test support, whose corners count from 0, and
 * meshes, whose vertices count from 1.
 */
#pragma once

#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "support/Triangles.h"

// Makes an editable mesh with the same numbers as the given one, but counted from 1.
inline ZEORef<ZEOPolyMeshImpl> MakeMesh(const support::Triangles& triangles, unsigned char vertexNormals = 0) {
  ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, vertexNormals, 0));
  for (const ZEOMathPoint& point : triangles.points) mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles.corners) mesh->AddTriangle(a + 1, b + 1, c + 1);
  return mesh;
}

inline support::Triangles GetTriangles(const ZEOIPolyMesh& mesh) {
  support::Triangles triangles;
  const ZEOPolyMeshView view = mesh.GetView();
  // Goes through all numbers up to the highest, so that point v - 1 belongs to vertex v even if
  // numbers are missing. Triangles are listed in the order of the view, so their numbers close up
  // after a removal.
  for (int v = 1; v <= mesh.GetMaxVertexId(); ++v) triangles.AddPoint(view.position[v]);
  for (int k = 0; k < view.count; ++k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    triangles.AddTriangle(a - 1, b - 1, c - 1, 1);
  }
  return triangles;
}

inline std::vector<int> ToVector(const ZEORawCollint& list) { return {list.begin(), list.end()}; }
