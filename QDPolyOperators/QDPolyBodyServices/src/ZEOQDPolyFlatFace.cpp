/*
 * Builds the mesh, the side lines and the face of a convex polygon. All three functions rely on
 * the same numbering, in which corner i, counted from 0, is vertex i + 1.
 */
#include "ZEOQDPolyFlatFace.h"

#include "QDPolyBodyServices/ZEOQDPolyMeshFace.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyCreateFlatMesh(const ZEOMathPoint* corners, int count,
                                                        const ZEOMathVector& normal) {
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, count, count - 2, 1, 0);
  for (int i = 0; i < count; ++i) mesh->SetVertexNormal(mesh->AddVertex(corners[i]), normal);
  // Spreads a fan from vertex 1: four corners give 1 2 3 and 1 3 4, hence the count - 2 triangles
  // announced to Initialize.
  for (int i = 3; i <= count; ++i) mesh->AddTriangle(1, i - 1, i);
  return mesh;
}

ZEORef<ZEOPolySurfaceVertexLine> ZEOQDPolyCreateFlatSide(ZEOPolyCompactMeshConst& mesh, int i, int count) {
  ZEORef<ZEOPolySurfaceVertexLine> side(ZEOPolySurfaceVertexLine::New(&mesh));
  side->Append(i + 1);
  // The modulo closes the polygon: with four corners, side 3 runs from vertex 4 to vertex 1.
  side->Append((i + 1) % count + 1);
  return side;
}

ZEOFace* ZEOQDPolyCreateFlatFace(ZEOGeoPolyFactory& factory, ZEOPolyCompactMeshConst& mesh, ZEOEdge* const* edges,
                                 const short* orientations, int count, ZEOSurface* surface, short onSurface) {
  std::vector<ZEOQDPolyFaceSide> loop;
  for (int i = 0; i < count; ++i) loop.push_back({edges[i], orientations[i], {i + 1, (i + 1) % count + 1}});
  return ZEOQDPolyCreateMeshFace(factory, mesh, loop, surface, onSurface);
}
