/*
 * Copies a graph of cells and domains depth first into objects of a target factory. CopyCell and
 * CopyDomain call each other: a cell takes its domains with it, and a domain its cells. Both ask
 * FindImage first and report to SetImage last, so a derived class that remembers the reported
 * pairs gets one copy of an object that several paths reach. Since a copy is reported only once
 * everything below it is in place, the recursion relies on finding no way back to an object that
 * is still being copied.
 */
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

template <class Factory>
ZEOTopology* Create(Factory& factory, ZEOKVXKind kind) {
  switch (kind) {
    case ZEOKVXKind::Body:
      return factory.CreateBody();
    case ZEOKVXKind::Vertex:
      return factory.CreateVertex();
    case ZEOKVXKind::Edge:
      return factory.CreateEdge();
    case ZEOKVXKind::Face:
      return factory.CreateFace();
    case ZEOKVXKind::Volume:
      return factory.CreateVolume();
    case ZEOKVXKind::VertexInVolume:
      return factory.CreateVertexInVolume();
    case ZEOKVXKind::VertexInFace:
      return factory.CreateVertexInFace();
    case ZEOKVXKind::Loop:
      return factory.CreateLoop();
    case ZEOKVXKind::Wire:
      return factory.CreateWire();
    case ZEOKVXKind::Shell:
      return factory.CreateShell();
    case ZEOKVXKind::Lump:
      return factory.CreateLump();
    default:
      return nullptr;
  }
}

}  // namespace

ZEOTopology* ZEOCreateTopology(ZEOKVXKind kind, bool isPolyhedral, ZEOGeoFactory& factory) {
  return isPolyhedral ? Create(*ZEOGeoPolyFactory::GetPolyFactory(&factory), kind) : Create(factory, kind);
}

ZEOTopology* ZEOCreateLike(const ZEOTopology& model, ZEOGeoFactory& factory) {
  return ZEOCreateTopology(model.GetKind(), model.IsMadePolyhedral(), factory);
}

void ZEOCopyLabels(const ZEOTopology& from, ZEOTopology& to) {
  for (const int kind : {ZEOTopology::GeometricLabel, ZEOTopology::TopologicalLabel}) {
    int label = 0;
    if (from.GetLabel(kind, label)) to.SetLabel(kind, label);
  }
}

ZEOCell* ZEOTopologyCopier::CopyCell(ZEOCell& cell) {
  if (ZEOTopology* known = FindImage(cell)) return static_cast<ZEOCell*>(known);
  ZEOCell* copy = static_cast<ZEOCell*>(ZEOCreateLike(cell, _Target));
  short orientation = 1;
  // The orientation of the geometry relative to the cell is read in the same step and passed on.
  // Without geometry the copy stays bare.
  if (ZEOGeometry* geometry = CopyGeometry(cell.GetGeometry(&orientation))) copy->SetGeometry(geometry, orientation);
  if (const ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    for (const short side : {1, -1}) {
      ZEOVertex* vertex = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      // The start is side 1 and the end is side -1. Both go through CopyCell, so edges that share
      // a vertex can share its copy. A missing end is skipped.
      if (vertex) static_cast<ZEOEdge*>(copy)->SetVertex(static_cast<ZEOVertex&>(*CopyCell(*vertex)), side);
    }
  }
  CopyDomains(cell, *copy);
  SetImage(cell, *copy);
  return copy;
}

void ZEOTopologyCopier::CopyDomains(const ZEOTopObject& from, ZEOTopObject& to) {
  for (const auto& [domain, location] : from.GetLocatedDomains()) {
    to.AddDomain(*CopyDomain(*domain), location);
  }
}

ZEODomain* ZEOTopologyCopier::CopyDomain(ZEODomain& domain) {
  if (ZEOTopology* known = FindImage(domain)) return static_cast<ZEODomain*>(known);
  ZEODomain* copy = static_cast<ZEODomain*>(ZEOCreateLike(domain, _Target));
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
    const ZEOCellUse& use = domain.GetUse(rank);
    ZEOCell& cell = *CopyCell(*use.cell.Get());
    copy->AddCell(cell, use.orientation);
    // The use that AddCell has just made is taken to be the last one of the cell, so nothing may
    // add another use of this cell in between.
    cell.GetUses().GetLast()->geometryOnFace.Set(CopyGeometry(use.geometryOnFace.Get()));
  }
  SetImage(domain, *copy);
  return copy;
}
