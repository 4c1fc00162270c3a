/*
 * Answers questions about the cells of a polyhedral body and reports its cells to a journal as
 * deleted. The queries read the body and keep no state between calls. The vertex test rests on the
 * edge test, and the valence count for a body checks its domains before it passes them to the
 * count for a list. The two deletion methods differ in scope: one takes the cells of a chosen
 * dimension with their free borders, the other just the edges and end vertices of wires.
 */
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Wires join in only for a body of dimension 1 or a mixed one. A body of dimension 3 is still read
// through its domains of dimension 2, so the map holds faces, not volumes.
void ZEOQDPolyBasicToolKit::BuildMapOfHighCellsToOriInBody(const ZEOBody& body, ZEOMapOfPtrToInt& orientations) {
  orientations = {};
  short dimension = 0;
  unsigned char isHomogeneous = 1;
  body.GetHighestDimension(dimension, isHomogeneous);
  ZEOListPtrZEODomain domains, wires;
  if (dimension >= 2) body.GetDomains(domains, 2);
  if (dimension == 1 || (dimension >= 2 && !isHomogeneous)) body.GetDomains(wires, 1);
  domains.Append(wires);
  for (const ZEODomain* domain : domains) {
    for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
      // Insert refuses a key that is present, so a cell met twice ends with 0. A face used with 1
      // in one shell and -1 in another gets 0, and a third use leaves it at 0.
      if (orientations.Insert(cell, orientation) != S_OK) orientations.Set(cell, 0);
    }
  }
}

short ZEOQDPolyBasicToolKit::RetrieveFaceSideInBody(const ZEOCell& face, const ZEOBody& body) {
  short side = ZEOSideUnknown;
  return face.GetOrientationInBody(body, side) > 1 ? ZEOSideFull : side;
}

unsigned char ZEOQDPolyBasicToolKit::IsEdgeBoundingSupport(const ZEOBody& body, const ZEOEdge& edge) {
  if (!edge.IsOnBorder(body)) return 0;  // fast even where thousands of faces meet
  ZEOTopObject* bounded = nullptr;
  short side = ZEOSideUnknown;  // stays unknown for an edge inside a face
  // The edge must bound exactly one object, on a known side, and that object must be a face. The
  // end of a wire edge or an edge between two faces fails one of these tests.
  return edge.GetBoundedTopObjects(&body, &bounded, &side, 1) == 1 && side != ZEOSideUnknown &&
         ZEOKVXCast<ZEOFace>(bounded);
}

unsigned char ZEOQDPolyBasicToolKit::IsVertexBoundingSupport(const ZEOBody& body, const ZEOVertex& vertex) {
  ZEOListPtrZEOCell edges;
  vertex.GetBoundedCells(body, edges, 1);
  for (const ZEOCell* edge : edges) {
    if (IsEdgeBoundingSupport(body, static_cast<const ZEOEdge&>(*edge))) return 1;
  }
  return 0;
}

// Both outputs are optional. Without an infinite plane, the caller's plane stays untouched, while
// orientation is still written.
unsigned char ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(const ZEOBody* body, ZEOMathPlane* plane,
                                                             int* orientation) {
  short onPlane = 0;
  const ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(body, &onPlane);
  if (surface && plane) *plane = surface->GetPlane();
  if (orientation) *orientation = onPlane;
  return surface != nullptr;
}

HRESULT ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(const ZEOBody& body, ZEOMapOfPtrToInt& valences,
                                                         unsigned char* hasFreeEnd) {
  const ZEOListPtrZEODomain domains = body.GetDomains();
  // All domains are tested before the count starts, so on failure the caller's valences are
  // unchanged. The overload for lists skips other domains instead.
  for (const ZEODomain* domain : domains) {
    if (!ZEOKVXCast<ZEOWire>(domain)) return E_FAIL;
  }
  return GetWireExtremitiesValence(domains, valences, hasFreeEnd);
}

// Adds to the valences already in the map, and sets hasFreeEnd only to 1, so the caller must
// initialise both.
HRESULT ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(const ZEOListPtrZEODomain& domains, ZEOMapOfPtrToInt& valences,
                                                         unsigned char* hasFreeEnd) {
  int nbFreeEnds = 0;
  for (const ZEODomain* domain : domains) {
    const ZEOWire* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    for (const ZEOVertex* end : {wire->GetVertex(0), wire->GetVertex(wire->GetNbEdges())}) {
      const int valence = valences.Get(end) + 1;
      valences.Set(end, valence);
      // The first use of a vertex adds a free end, the second takes it back, and later ones change
      // nothing. A closed wire meets its vertex twice, so it gives 1 - 1 = 0.
      if (valence <= 2) nbFreeEnds += valence == 1 ? 1 : -1;
    }
  }
  if (nbFreeEnds > 0 && hasFreeEnd) *hasFreeEnd = 1;
  return S_OK;
}

HRESULT ZEOQDPolyBasicToolKit::DeleteReportingBodyCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                                                   int dimension) const {
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&body)) return E_FAIL;
  // A negative dimension stands for the body's own, which is only defined if the body is
  // homogeneous.
  if (dimension < 0) {
    short ownDimension = -1;
    unsigned char isHomogeneous = 0;
    body.GetHighestDimension(ownDimension, isHomogeneous);
    if (!isHomogeneous) return E_FAIL;
    dimension = ownDimension;
  }
  ZEOListPtrZEOCell cells = body.GetCells(dimension == 3 ? 2 : dimension);
  if (dimension == 1 || dimension == 2) {
    ZEOBody* boundary = nullptr;
    ZEOQDPolyBodyExtractCells extract(_GeoPolyFactory, body, 1, _SoftwareConfig.Get());
    if (extract.Run(boundary) < 0) return E_FAIL;
    ZEOQDPolyWorkingObjects working;
    if (working.Add(boundary)) {
      // The cells one dimension lower in the extracted body are reported too: edges for dimension
      // 2, vertices for dimension 1.
      const ZEOListPtrZEOCell free = boundary->GetCells(dimension - 1);
      cells.Append(free);
    }
  }
  return cells.Size() > 0 ? journal.ReportDeletion(ZEOListPtrZEOGeometry(cells)) : S_OK;
}

void ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(const ZEOBody& body, ZEOKVXJournalList& journal,
                                                                unsigned char keepVertices, unsigned char keepEdges) {
  ZEOListPtrZEOGeometry deleted;
  for (const ZEODomain* domain : body.GetDomains()) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    for (int k = 1; k <= wire->GetNbEdges() && !keepEdges; ++k) deleted.Append(wire->GetEdge(k));
    // A closed wire has no ends, so its vertex isn't reported. Vertices between two edges of a
    // wire aren't reported either.
    if (keepVertices || wire->IsClosed()) continue;
    deleted.Append(wire->GetVertex(0));
    deleted.Append(wire->GetVertex(wire->GetNbEdges()));
  }
  journal.ReportDeletion(deleted);
}
