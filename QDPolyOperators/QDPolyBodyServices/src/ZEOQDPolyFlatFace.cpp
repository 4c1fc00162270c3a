#include "ZEOQDPolyFlatFace.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyCreateFlatMesh(const ZEOMathPoint* corners, int count,
                                                        const ZEOMathVector& normal) {
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, count, count - 2, 1, 0);
  for (int i = 0; i < count; ++i) mesh->SetVertexNormal(mesh->AddVertex(corners[i]), normal);
  for (int i = 3; i <= count; ++i) mesh->AddTriangle(1, i - 1, i);
  return mesh;
}

ZEORef<ZEOPolySurfaceVertexLine> ZEOQDPolyCreateFlatSide(ZEOPolyCompactMeshConst& mesh, int i, int count) {
  ZEORef<ZEOPolySurfaceVertexLine> side(ZEOPolySurfaceVertexLine::New(&mesh));
  side->Append(i + 1);
  side->Append((i + 1) % count + 1);
  return side;
}

ZEOFace* ZEOQDPolyCreateFlatFace(ZEOGeoPolyFactory& factory, ZEOPolyCompactMeshConst& mesh, ZEOEdge* const* edges,
                                 const short* orientations, int count, ZEOSurface* surface, short onSurface) {
  ZEOGeoPolySurface* polySurface = factory.CreateSurface(mesh, surface, surface ? onSurface : 0);
  ZEOFace* face = factory.CreateFace();
  face->SetGeometry(polySurface);
  ZEOLoop* loop = factory.CreateLoop();
  for (int i = 0; i < count; ++i) {
    ZEOGeometry* side = factory.CreateCurveOnSurface(*ZEOQDPolyCreateFlatSide(mesh, i, count), *polySurface);
    face->AddEdge(*edges[i], orientations[i], *loop, side);
  }
  face->AddDomain(*loop, ZEOLocationOuter);
  return face;
}
