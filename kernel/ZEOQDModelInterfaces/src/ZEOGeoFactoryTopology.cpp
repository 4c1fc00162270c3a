/*
 * Creates the topology objects for exact and for polyhedral models. The polyhedral factory leaves
 * the construction to the base factory and then marks the result, so both produce the same types
 * and differ in one flag. A new kind of object therefore needs a creator in each factory.
 */
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOBody* ZEOGeoFactory::CreateBody() { return New<ZEOBody>(); }
ZEOLump* ZEOGeoFactory::CreateLump() { return New<ZEOLump>(); }
ZEOVolume* ZEOGeoFactory::CreateVolume() { return New<ZEOVolume>(); }
ZEOShell* ZEOGeoFactory::CreateShell() { return New<ZEOShell>(); }
ZEOFace* ZEOGeoFactory::CreateFace() { return New<ZEOFace>(); }
ZEOLoop* ZEOGeoFactory::CreateLoop() { return New<ZEOLoop>(); }
ZEOWire* ZEOGeoFactory::CreateWire() { return New<ZEOWire>(); }
ZEOEdge* ZEOGeoFactory::CreateEdge() { return New<ZEOEdge>(); }
ZEOVertex* ZEOGeoFactory::CreateVertex() { return New<ZEOVertex>(); }
ZEOVertexInVolume* ZEOGeoFactory::CreateVertexInVolume() { return New<ZEOVertexInVolume>(); }
ZEOVertexInFace* ZEOGeoFactory::CreateVertexInFace() { return New<ZEOVertexInFace>(); }

ZEOVertexInVolume* ZEOGeoFactory::CreateVertexInVolume(ZEOVertex& vertex) {
  ZEOVertexInVolume* domain = CreateVertexInVolume();
  domain->AddCell(vertex, 1);
  return domain;
}

// The dimension selects the domain that can stand without a face or volume around it: 1 gives a
// wire and not a loop. Values other than 0, 1 and 2, negative ones included, give a lump.
ZEODomain* ZEOGeoFactory::CreateDomain(int dimension) {
  switch (dimension) {
    case 0:
      return CreateVertexInVolume();
    case 1:
      return CreateWire();
    case 2:
      return CreateShell();
    default:
      return CreateLump();
  }
}

template <class T>
T* ZEOGeoPolyFactory::MakePolyhedral(T* topology) {
  // The topology is dereferenced without a test, so the base creator must return an object.
  // Returning the pointer with its own type lets each creator below wrap its base call in one
  // expression.
  topology->_madePolyhedral = true;
  return topology;
}

ZEOBody* ZEOGeoPolyFactory::CreateBody() { return MakePolyhedral(ZEOGeoFactory::CreateBody()); }
ZEOLump* ZEOGeoPolyFactory::CreateLump() { return MakePolyhedral(ZEOGeoFactory::CreateLump()); }
ZEOVolume* ZEOGeoPolyFactory::CreateVolume() { return MakePolyhedral(ZEOGeoFactory::CreateVolume()); }
ZEOShell* ZEOGeoPolyFactory::CreateShell() { return MakePolyhedral(ZEOGeoFactory::CreateShell()); }
ZEOFace* ZEOGeoPolyFactory::CreateFace() { return MakePolyhedral(ZEOGeoFactory::CreateFace()); }
ZEOLoop* ZEOGeoPolyFactory::CreateLoop() { return MakePolyhedral(ZEOGeoFactory::CreateLoop()); }
ZEOWire* ZEOGeoPolyFactory::CreateWire() { return MakePolyhedral(ZEOGeoFactory::CreateWire()); }
ZEOEdge* ZEOGeoPolyFactory::CreateEdge() { return MakePolyhedral(ZEOGeoFactory::CreateEdge()); }
ZEOVertex* ZEOGeoPolyFactory::CreateVertex() { return MakePolyhedral(ZEOGeoFactory::CreateVertex()); }
ZEOVertexInVolume* ZEOGeoPolyFactory::CreateVertexInVolume() {
  return MakePolyhedral(ZEOGeoFactory::CreateVertexInVolume());
}
ZEOVertexInVolume* ZEOGeoPolyFactory::CreateVertexInVolume(ZEOVertex& vertex) {
  return MakePolyhedral(ZEOGeoFactory::CreateVertexInVolume(vertex));
}
ZEODomain* ZEOGeoPolyFactory::CreateDomain(int dimension) {
  // The flag is set on the finished domain, whichever creator the base method called for it.
  // Setting it a second time changes nothing.
  return MakePolyhedral(ZEOGeoFactory::CreateDomain(dimension));
}
ZEOVertexInFace* ZEOGeoPolyFactory::CreateVertexInFace() { return MakePolyhedral(ZEOGeoFactory::CreateVertexInFace()); }
