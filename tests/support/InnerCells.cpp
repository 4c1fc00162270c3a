/*
 * Puts cells inside others: vertices, wires and walls in a volume, and edges and vertices in a
 * face. Each of them is wrapped in a domain, which is then added to the body or the enclosing
 * cell, with its location given as inside where a cell encloses it. In a face, the new cell also
 * needs geometry on the polyhedral surface, made from the mesh of that face, so mesh vertex
 * numbers are valid only for the face they were found in.
 */
#include "support/InnerCells.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "support/Bodies.h"

namespace support {

namespace {

ZEOVertex* MakeVertex(ZEOGeoFactory& factory, const ZEOMathPoint& position) {
  ZEOVertex* vertex = factory.CreateVertex();
  const ZEORef point(ZEOPolyPoint::New(position));
  vertex->SetGeometry(ZEOGeoPolyFactory::GetPolyFactory(&factory)->CreatePoint(*point));
  return vertex;
}

}  // namespace

ZEOBody* MakeLoneVertices(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points) {
  ZEOBody* body = factory.CreateBody();
  for (const ZEOMathPoint& point : points) {
    ZEOVertexInVolume* domain = factory.CreateVertexInVolume();
    domain->AddCell(*MakeVertex(factory, point), 1);
    body->AddDomain(*domain);
  }
  return body;
}

ZEOBody* MakeFilledCube(ZEOGeoFactory& factory) {
  ZEOBody* cube = MakeBody(factory, MakeCube(10));
  // The list counts from 1, and the cube has a single volume.
  const ZEOListPtrZEOCell volumes = cube->GetCells(3);
  // Wire, wall and vertex are each built in a body of their own, of which only the first domain is
  // used.
  volumes[1]->AddDomain(*MakeWire(factory, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}})->GetDomain(1), ZEOLocationInside);
  volumes[1]->AddDomain(*MakeBody(factory, MakeSquare(2), Kind::Skin)->GetDomain(1), ZEOLocationInside);
  volumes[1]->AddDomain(*MakeLoneVertices(factory, {{3, 3, 3}})->GetDomain(1), ZEOLocationInside);
  return cube;
}

ZEOVertex* AddLoneVertex(ZEOGeoFactory& factory, ZEOFace& face, const ZEOPolyMeshPointDef& place) {
  ZEOGeoPolySurface* surface = face.GetPolySurface();
  const ZEORef point(ZEOPolyMeshPoint::New(surface->GetMesh()));
  point->SetDef(place);
  // The position is computed from the place on the mesh, so the vertex in space and its point on
  // the surface agree.
  ZEOMathPoint position;
  point->GetPosition(position);
  ZEOVertex* lone = MakeVertex(factory, position);
  ZEOVertexInFace* domain = factory.CreateVertexInFace();
  face.AddVertex(*lone, *domain, ZEOGeoPolyFactory::GetPolyFactory(&factory)->CreatePointOnSurface(*point, *surface));
  face.AddDomain(*domain, ZEOLocationInside);
  return lone;
}

// The list must not be empty, and each two successive vertices should be joined by a bar of the
// mesh. The first becomes the start of the edge, with side 1, and the last its end, with side -1.
ZEOEdge* AddSlit(ZEOGeoFactory& factory, ZEOFace& face, const std::vector<int>& meshVertices) {
  ZEOGeoPolySurface* surface = face.GetPolySurface();
  const ZEORef line(ZEOPolySurfaceVertexLine::New(surface->GetMesh()));
  for (const int vertex : meshVertices) line->Append(vertex);
  const ZEOMathPoint* position = surface->GetMesh()->GetView().position;
  ZEOEdge* slit = factory.CreateEdge();
  slit->SetVertex(*MakeVertex(factory, position[meshVertices.front()]), 1);
  slit->SetVertex(*MakeVertex(factory, position[meshVertices.back()]), -1);
  ZEOGeometry* curve = ZEOGeoPolyFactory::GetPolyFactory(&factory)->CreateCurveOnSurface(*line, *surface);
  slit->SetGeometry(curve);
  ZEOLoop* loop = factory.CreateLoop();
  // The same curve serves as the geometry of the edge and as its curve on the face.
  face.AddEdge(*slit, 2, *loop, curve);
  face.AddDomain(*loop, ZEOLocationInside);
  return slit;
}

FilledFace::FilledFace(ZEOGeoFactory& factory) : body(MakeBody(factory, MakeSquare(4, 4), Kind::Skin)) {
  auto* face = static_cast<ZEOFace*>(body->GetDomain(1)->GetCell(1));
  const ZEOGeoPolySurface* surface = face->GetPolySurface();
  // Compares exactly and ends only on a match, so the point must be a mesh vertex. This holds for
  // whole coordinates from 0 to 4, as the square is divided into unit squares.
  const auto numberAt = [surface](const ZEOMathPoint& point) {
    const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
    int number = 1;
    while (!(mesh.position[number] == point)) ++number;
    return number;
  };

  slit = AddSlit(factory, *face, {numberAt({1, 1, 0}), numberAt({2, 1, 0}), numberAt({3, 1, 0})});

  ZEOPolyMeshPointDef place;
  place.SetVertex(numberAt({2, 3, 0}));
  lone = AddLoneVertex(factory, *face, place);
}

}  // namespace support
