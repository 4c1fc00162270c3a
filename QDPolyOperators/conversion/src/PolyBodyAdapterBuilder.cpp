/*
 * Builds a polyhedral body from the domains of a source topology and records which image stands
 * for which cell. Run goes from free vertices, wires and shells to volumes, and ends with the
 * domains that need images of their own. A face brings its mesh first, then its edges and
 * vertices, which later faces look up in _Cells and use again. Volumes collect faces that exist by
 * then, and add their own wires and vertices. _Cells keeps the pairs by dimension in order of
 * creation; rankOf holds a cell's place there, counted from 1, so that 0 means no image.
 */
#include "PolyBodyAdapterBuilder.h"

#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyFlipTrianglesOper.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOFetchAhead.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

constexpr int TraceLevel = 10;
constexpr const char* FacesStep = "CreatePolyFacesFromShells";

// Reports a call that the polyhedral body refused, and without which the image would be wrong.
HRESULT Fail(const char* call, const ZEOCell& cell) {
  ZEOKVXOutput::GetOut() << " ZEOQDPolyBodyAdapter FAILED in ZEOPolyBody::" << call << " from " << cell.GetTypeName()
                         << "#" << cell.GetTag() << "\n";
  return E_FAIL;
}

}  // namespace

// For a cell that the polyhedral body refused: strict runs fail, others leave the cell without an image.
HRESULT PolyBodyAdapterBuilder::Refuse(const char* call, const ZEOCell& cell) const {
  // S_FALSE isn't negative, so callers that test for `< 0` go on with the next cell. Only E_FAIL
  // ends the run.
  return _Options.isStrict ? Fail(call, cell) : S_FALSE;
}

HRESULT PolyBodyAdapterBuilder::Run(const Adapter::Domains& domains, ZEOTopology& source) {
  const bool hasShells = domains.shells.Size() + domains.fullShells.Size() > 0;
  if (hasShells || !_Options.makeVolumes) RetrieveNonManifoldEdges(source);
  // The conditions below still test `domains`, so the body gets its type even if all vertices or
  // wires were set apart. Only `others` is converted here; CreateDomainsApart does the rest.
  const Adapter::Domains others = SeparateDomains(ZEOKVXCast<ZEOBody>(&source), domains);

  // Each call replaces the body's type, so that it ends with the type of its highest domains.
  if (domains.vertices.Size() > 0) {
    Poly::SetPointType(&_Body);
    if (CreatePolyVerticesInSpace(others.vertices, nullptr) < 0) return E_FAIL;
  }
  if (domains.wires.Size() > 0) {
    Poly::SetWireType(&_Body);
    if (CreatePolyEdgesFromWires(others.wires, nullptr) < 0) return E_FAIL;
  }
  if (hasShells) {
    Poly::SetSkinType(&_Body);
    // If no domain was taken out, no edge has lost faces, and the search isn't needed.
    if (_DomainsApart.Size() > 0) FindTornEdges(others.shells);
    if (CreatePolyFacesFromShells(others.shells, _Options.meshOrientation) < 0) return E_FAIL;
    // The torn edges were found among the free shells alone. Full shells and volumes must find the
    // images of their edges again, so the set is emptied before them.
    _TornEdges = {};
    if (CreatePolyFacesFromShells(domains.fullShells, _Options.meshOrientation) < 0) return E_FAIL;
  }
  if (domains.volumes.Size() > 0) {
    Poly::SetSolidType(&_Body);
    if (_Options.part) _Body.SetPart();
    // The oriented normals of these shells point into the matter, so -1 makes the triangles face
    // outwards. AddShell relies on these images when it fills the volumes.
    if (CreatePolyFacesFromShells(domains.volumeShells, -1) < 0) return E_FAIL;
    for (ZEOFace* face : domains.facesMetTwice) {
      if (!_Cells.Find(face)) return E_FAIL;
      // Ranks count from 1, but the vector from 0. An orientation of 2 replaces the one from the
      // shell that came first, since the face is met twice.
      _Cells.pairs[2][_Cells.rankOf.Get(*face) - 1].sourceOrientation = 2;
    }
    if (_Options.makeVolumes && CreatePolyVolumes(domains.volumes) < 0) return E_FAIL;
  }
  // This must come last, since it replaces _Cells.rankOf for a while and compares the new images
  // with all earlier ones.
  return CreateDomainsApart();
}

namespace {

// Edges where two free shells touch with one face each, and are wound against each other. There are none at volumes,
// since more faces meet there.
class OpposedEdges {
 public:
  OpposedEdges(const ZEOListPtrZEODomain& freeShells, const ZEOListPtrZEODomain& volumeShells) {
    // With fewer than two free shells, nothing is counted, and IsAt finds no edge.
    if (freeShells.Size() < 2) return;
    for (const ZEOListPtrZEODomain* shells : {&freeShells, &volumeShells}) {
      for (const ZEODomain* shell : *shells) {
        ZEOForEachLowerUse(*shell, [this](const ZEOCell& edge, int side, const ZEOCell&) {
          // A side of 0 counts as two uses and adds nothing to the sum. Two faces with sides 1 and
          // -1 give 2 uses and sum 0, which fits; sides 1 and 1 give 2 uses and sum 2, which is
          // opposed. Uses by volume shells raise the count above 2 and so rule the edge out.
          _nbUses[edge] += side == 0 ? 2 : 1;
          _sumOfSides[edge] += side;
        });
      }
    }
  }
  bool IsAt(const ZEODomain& shell) const {
    bool isFound = false;
    ZEOForEachLowerUse(shell, [&](const ZEOCell& edge, int, const ZEOCell&) {
      isFound |= _nbUses.Get(edge) == 2 && _sumOfSides.Get(edge) != 0;
    });
    return isFound;
  }

 private:
  ZEOObjectNumbers _nbUses, _sumOfSides;
};

}  // namespace

// Takes out the free domains that need images of their own, and returns the others. The polyhedral body has no domains:
// of two that share a cell, one would be lost, and shells that touch would become one with wrong orientations.
auto PolyBodyAdapterBuilder::SeparateDomains(const ZEOBody* body, const Adapter::Domains& domains) -> Adapter::Domains {
  Adapter::Domains others = domains;
  // A source that isn't a body, or has a single domain, has nothing to separate.
  if (!body || body->GetNbDomains() < 2) return others;
  const OpposedEdges opposed(domains.shells, domains.volumeShells);
  // The answer is the same for both partners: if two domains share a cell, or two shells are
  // opposed at an edge, both go apart, not just the second one.
  const auto isSharing = [&](const ZEODomain& domain) {
    if (domain.GetDimension() == 2 && opposed.IsAt(domain)) return true;
    for (const ZEOCell* cell : domain.GetOrientedCells()) {
      if (body->GetNbUses(*cell) > 1) return true;
    }
    return false;
  };
  // Only free vertices, wires and shells are sorted. Full shells and volumes stay in `others` as
  // they were, and Run takes them from `domains`. The exchange empties each list before the
  // domains that may stay are appended again.
  for (ZEOListPtrZEODomain* list : {&others.vertices, &others.wires, &others.shells}) {
    for (ZEODomain* domain : std::exchange(*list, {})) {
      (isSharing(*domain) ? _DomainsApart : *list).Append(domain);
    }
  }
  return others;
}

// Finds edges at which more faces met before, and where two are left that are wound against each other. Each of these
// faces gets its own edge.
void PolyBodyAdapterBuilder::FindTornEdges(const ZEOListPtrZEODomain& shells) {
  _TornEdges = {};
  ZEOObjectNumbers nbUses, sumOfSides;
  for (const ZEODomain* shell : shells) {
    ZEOForEachLowerUse(*shell, [&](const ZEOCell& edge, int side, const ZEOCell&) {
      // Counts as in OpposedEdges, but during a single pass: sides 1 and 1 put the edge into the
      // set at the second use, and a third use takes it out again. Counts only grow, so a later
      // use can't put it back.
      nbUses[edge] += side == 0 ? 2 : 1;
      sumOfSides[edge] += side;
      if (nbUses[edge] == 2 && sumOfSides[edge] != 0) _TornEdges.Insert(&edge);
      if (nbUses[edge] == 3) _TornEdges.Remove(&edge);
    });
  }
}

HRESULT PolyBodyAdapterBuilder::CreateDomainsApart() {
  for (ZEODomain* domain : _DomainsApart) {
    std::size_t nbFormer[3];
    // Pairs are only appended, so these sizes separate the earlier images from those that the
    // domain is about to get.
    for (const int dimension : {0, 1, 2}) nbFormer[dimension] = _Cells.pairs[dimension].size();
    // With an empty rankOf, the conversion finds no earlier images and makes new ones. The former
    // ranks stay available to GetSenseOfImages, so that new edges run in the same direction as the
    // earlier images.
    _RankOfFormer = std::exchange(_Cells.rankOf, {});
    const short dimension = domain->GetDimension();
    // The domain is converted alone, so only its own faces count here. An edge that two of them
    // use in opposed ways gets one image for each.
    if (dimension == 2) FindTornEdges({domain});
    const HRESULT status = dimension == 2   ? CreatePolyFacesFromShells({domain}, _Options.meshOrientation)
                           : dimension == 1 ? CreatePolyEdgesFromWires({domain}, nullptr)
                                            : CreatePolyVerticesInSpace({domain}, nullptr);
    if (status < 0) return E_FAIL;
    _Cells.rankOf = std::exchange(_RankOfFormer, {});
    for (const int dimension : {0, 1, 2}) {
      std::vector<Adapter::Pair>& pairs = _Cells.pairs[dimension];
      for (std::size_t k = nbFormer[dimension]; k < pairs.size(); ++k) {
        // The first image of a cell keeps its rank, and later ones are marked as further. If there
        // were 5 pairs before, the first new one has index 5 and gets rank 6, unless its source
        // already has a rank.
        int& rank = _Cells.rankOf[*pairs[k].source];
        pairs[k].isFurther = rank != 0;
        if (rank == 0) rank = static_cast<int>(k + 1);
      }
    }
  }
  return S_OK;
}

void PolyBodyAdapterBuilder::RetrieveNonManifoldEdges(ZEOTopology& source) {
  // With the variable at 0, the map stays empty, and AddEdge treats each edge as manifold.
  if (ZEOQDPolyVariables::ZEOQDPolyBodyAdapter_NonManifoldCoupling == 0) return;
  std::vector<ZEOQDPolyBodyCellNeighborhood::NonManifoldEdge> edges;
  ZEOQDPolyBodyCellNeighborhood::RetrieveNonManifoldEdgesInTopo(source, edges);
  for (auto& [edge, sides] : edges) _NonManifoldEdges.try_emplace(edge, std::move(sides));
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices and edges

// A vertex without a point gets one from each of its edges.
ZEOPolyVertex* PolyBodyAdapterBuilder::GetOrMakeVertex(ZEOVertex* vertex, ZEOIPolyPoint* point) {
  // An edge may lack vertices, so null is passed through. If the vertex has an image already,
  // `point` isn't used.
  if (!vertex) return nullptr;
  auto* image = _Cells.GetImage<ZEOPolyVertex>(vertex);
  if (image) return image;
  image = _Body.MakeVertex(point);
  _Cells.Add({vertex, image});
  return image;
}

// With `sense` 1, the image runs from the edge's start to its end. An edge without a curve gets one from each of its
// faces.
ZEOPolyEdge* PolyBodyAdapterBuilder::MakeEdge(ZEOEdge& edge, short sense, ZEOIPolyCurve* curve) {
  // The vertices are made before the edge and may already come from another edge, which is how
  // neighbouring images become connected.
  ZEOPolyVertex* start = GetOrMakeVertex(edge.GetStartVertex());
  ZEOPolyVertex* end = GetOrMakeVertex(edge.GetEndVertex());
  if (sense != 1) std::swap(start, end);
  ZEOPolyEdge* image = curve ? _Body.MakeEdge(curve, start, end) : _Body.MakeEdge(start, end);
  if (!image) return nullptr;
  // Edges that CreatePolyEdge has entered get their orientation in the wire; 2 is the value for
  // the others.
  int inWire = 2;
  _OrientationsInWires.Locate(&edge, inWire);
  _Cells.Add({&edge, image, static_cast<short>(inWire), sense});
  return image;
}

HRESULT PolyBodyAdapterBuilder::CreatePolyVerticesInSpace(const ZEOListPtrZEODomain& domains, ZEOPolyVolume* volume) {
  for (const ZEODomain* domain : domains) {
    for (ZEOVertex* vertex : domain->GetOrientedCells<ZEOVertex>()) {
      const auto* point = ZEOKVXCast<ZEOPoint>(vertex->GetGeometry());
      // A vertex without a point is skipped, while a point without a polyhedral one ends the run.
      if (!point) continue;
      ZEOMathPoint position;
      if (!point->GetPolyPoint() || point->GetPoint(position) < 0) return E_FAIL;
      if (_Options.position) position = *_Options.position * position;
      const ZEORef<ZEOPolyPoint> polyPoint(ZEOPolyPoint::New(position));
      ZEOPolyVertex* image = GetOrMakeVertex(vertex, polyPoint.Get());
      if (volume && _Body.VolumeAddVertex(volume, image, nullptr) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT PolyBodyAdapterBuilder::CreatePolyEdgesFromWires(const ZEOListPtrZEODomain& wires, ZEOPolyVolume* volume) {
  for (const ZEODomain* wire : wires) {
    for (const auto& [edge, inWire] : wire->GetOrientedCells<ZEOEdge>()) {
      if (CreatePolyEdge(*edge, inWire, volume) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

// The image runs in the direction of the wire.
HRESULT PolyBodyAdapterBuilder::CreatePolyEdge(ZEOEdge& edge, short inWire, ZEOPolyVolume* volume) {
  // An edge that already has an image, for example from a face, isn't converted again; it is only
  // added to the volume.
  auto* image = _Cells.GetImage<ZEOPolyEdge>(&edge);
  if (!image) {
    _OrientationsInWires.Insert(&edge, inWire);
    short onCurve = 1;
    const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
    if (!curve) return S_OK;
    // The points must follow the wire. If the edge runs with its curve (1) but against the wire
    // (-1), they are read backwards. MakeEdge gets the same `inWire` as sense and swaps the
    // vertices, so that line and vertices agree.
    const ZEORef<ZEOPolyLine> line = MakePolyLine(*curve->GetPolyCurve(), onCurve == inWire);
    if (!line) return E_FAIL;
    if (TransfersCanonicity()) {
      line->SetMathSupport(ZEORef(_ToolKit.RetrieveMathSupportAssociatedToKVXEdge(edge, 1)).Get());
    }
    image = MakeEdge(edge, inWire, line.Get());
    if (!image) return Refuse("MakeEdge", edge);
  }
  return volume ? _Body.VolumeAddEdge(volume, image, nullptr) : S_OK;
}

ZEORef<ZEOPolyLine> PolyBodyAdapterBuilder::MakePolyLine(const ZEOIPolyCurve& curve, bool forward) const {
  const int nbPoints = curve.GetNbVertices();
  ZEOListValZEOMathPoint points;
  points.SetSize(nbPoints);
  for (int rank = 1; rank <= nbPoints; ++rank) {
    // Ranks count from 1. Of 4 points read backwards, rank 1 takes point 4 and rank 4 takes point
    // 1.
    ZEOMathPoint& point = points[forward ? rank : nbPoints + 1 - rank];
    if (curve.GetVertexPosition(rank, point) < 0) return ZEORef<ZEOPolyLine>();
    if (_Options.position) point = *_Options.position * point;
  }
  return ZEORef(ZEOPolyCreatePolyLine(points));
}

// ---------------------------------------------------------------------------------------------------------------------
// Faces

// Returns all faces of the shell, or those of the part.
std::vector<ZEOOriented<ZEOFace>> PolyBodyAdapterBuilder::GetFaces(const ZEODomain& shell) const {
  // AddShell calls this again for the same shell, so faces outside the part are left out both when
  // images are made and when volumes are filled.
  std::vector<ZEOOriented<ZEOFace>> faces;
  if (!_Options.part) {
    for (const auto& face : shell.GetOrientedCells<ZEOFace>()) faces.push_back(face);
    return faces;
  }
  for (const int rank : _Options.part->GetNearFaces(shell)) {
    short orientation = 1;
    auto* face = static_cast<ZEOFace*>(shell.GetCell(rank, &orientation));
    faces.push_back({face, orientation});
  }
  return faces;
}

HRESULT PolyBodyAdapterBuilder::CreatePolyFacesFromShells(const ZEOListPtrZEODomain& shells, short meshOrientation) {
  for (const ZEODomain* shell : shells) {
    QDPOLYTRA(TraceLevel, "###################################### %s ####################################\n",
              FacesStep);
    QDPOLYTRA(TraceLevel, "%s %s(T%d)\n", FacesStep, shell->GetTypeName(), shell->GetTag());
    std::vector<ZEOOriented<ZEOFace>> faces = GetFaces(*shell);
    // Repeats the faces as a list for ZEOFetchAhead. `cells` counts from 1 and `faces` from 0,
    // hence `i - 1` below.
    ZEOListPtrZEOCell cells;
    for (ZEOFace* face : faces) cells.Append(face);
    for (int i = 1; i <= cells.Size(); ++i) {
      ZEOFetchAhead(cells, i, ZEOFetched::BordersWithCellsAndLines);
      // A face that several shells share has one image.
      if (_Cells.Find(cells[i])) continue;
      if (CreatePolyFace(*faces[i - 1].cell, *shell, faces[i - 1].orientation, meshOrientation) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT PolyBodyAdapterBuilder::CreatePolyFace(ZEOFace& source, const ZEODomain& shell, short inShell,
                                               short meshOrientation) {
  QDPOLYTRA(TraceLevel, "%s %s(T%d) OriFaceVsShell=%d\n", FacesStep, source.GetTypeName(), source.GetTag(), inShell);
  short onSurface = 1;
  const ZEOGeoPolySurface* surface = source.GetPolySurface(&onSurface);
  // A face without a polyhedral surface is left out without an error. AddShell later skips it,
  // since it has no image.
  if (!surface) return S_OK;
  // This is the orientation of the source's triangles relative to the shell. With `inShell` 1 and
  // `onSurface` -1 it is -1: the triangles are turned for a free shell with mesh orientation 1,
  // but stay as they are for a volume, where -1 is wanted.
  const short presentOrientation = inShell == onSurface ? 1 : -1;
  const bool turned = presentOrientation != meshOrientation;
  QDPOLYTRA(TraceLevel, "%s SameOrientation=%s OriMeshVsShell=%d OriGlobalMeshVsShell=%d\n", FacesStep,
            turned ? "FALSE" : "TRUE", presentOrientation, meshOrientation);

  Face face{source, shell, nullptr, ZEORef<ZEOIPolyMesh>(), {}, nullptr};
  // If meshes are copied, the excerpt stays null: the whole mesh is taken, and AddLoop leaves out
  // no edges.
  if (_Options.part && !CopiesMeshes()) face.excerpt = _Options.part->GetExcerpt(source);
  face.mesh = MakeMesh(*surface, turned, face.numbers);
  if (face.excerpt) face.mesh.Reset(ZEOPolySubMesh::New(face.mesh.Get(), face.excerpt->GetTriangles()));
  if (!face.mesh) return E_FAIL;
  if (TransfersCanonicity()) TransferSupport(*surface, turned, *face.mesh);
  face.image = _Body.MakeFace(face.mesh.Get());
  // A refused face returns before its loops are read, so it makes no edges or vertices.
  if (!face.image) return Refuse("MakeFace", source);
  if (_Cells.full[2].Contains(&source)) face.image->SetRelativeOrientation(0);
  // This is the orientation of the image's triangles relative to the source face, not to the
  // shell. With mesh orientation -1 and `inShell` 1 it is -1. AddShell derives the orientation in
  // the volume from it.
  const short imageOrientation = meshOrientation == inShell ? 1 : -1;
  // The pair is entered before the loops, and later faces find this image when they look for their
  // partner at a non-manifold edge.
  _Cells.Add({&source, face.image, inShell, imageOrientation});

  for (const auto& [domain, side] : source.GetLocatedDomains()) {
    const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
    if ((loop ? AddLoop(face, *loop, side == 2) : AddIsolatedVertex(face, *domain)) < 0) return E_FAIL;
  }
  // The ends join the edges that the loops have just added, so they must come after them.
  return face.excerpt ? AddEndsOfExcerpt(face) : S_OK;
}

ZEORef<ZEOIPolyMesh> PolyBodyAdapterBuilder::MakeMesh(const ZEOGeoPolySurface& surface, bool turned,
                                                      ZEOMapOfIntToInt& numbers) const {
  // A copy has its own vertex numbers, and `numbers` leads from those of the source to them. It
  // can be turned itself, since nothing else uses it.
  if (CopiesMeshes()) {
    const ZEOMathTransformation* position = _Options.position ? &*_Options.position : nullptr;
    ZEOPolyCompactMeshConst* copy = ZEOPolyMeshCopier::MakeCopy(*surface.GetMesh(), position, &numbers);
    if (copy && turned) ZEOPolyBodyFlipTrianglesOper().Run(copy, 1);
    return ZEORef<ZEOIPolyMesh>(copy);
  }
  // The proxy refers to the source's mesh, which stays unchanged: turning is only set on the
  // proxy. Vertex numbers remain those of the source, so `numbers` stays empty.
  ZEOPolyProxyMesh* proxy = ZEOPolyProxyMesh::New(surface.GetMesh());
  proxy->SetFlipped(turned, turned);
  return ZEORef<ZEOIPolyMesh>(proxy);
}

// The support gets the orientation of the source's exact surface relative to the triangles of the image.
void PolyBodyAdapterBuilder::TransferSupport(const ZEOGeoPolySurface& from, bool turned, ZEOIPolyMesh& to) const {
  short onReference = 0;
  ZEOSurface* reference = from.GetReferenceSurface(&onReference);
  const ZEORef support(_ToolKit.RetrieveMathSupportAssociatedToPolySurface(*from.GetMesh(), reference));
  // Turning the triangles reverses their relation to the surface, so 1 becomes -1.
  if (support) support->SetOrientation(turned ? -onReference : onReference);
  to.SetMathSupport(support.Get());
}

HRESULT PolyBodyAdapterBuilder::AddLoop(const Face& face, const ZEOLoop& loop, bool isInside) {
  for (const auto& [edge, inLoop] : loop.GetOrientedCells<ZEOEdge>()) {
    // Edges of the source that lie outside the excerpt get no image from this face.
    // AddEndsOfExcerpt closes the border there.
    if (face.excerpt && !face.excerpt->HasEdge(*edge)) continue;
    QDPOLYTRA(TraceLevel, "%s %s(T%d)\n", FacesStep, edge->GetTypeName(), edge->GetTag());
    if (isInside) _Cells.full[1].Insert(edge);
    if (AddEdge(face, *edge, inLoop, isInside) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT PolyBodyAdapterBuilder::AddEdge(const Face& face, ZEOEdge& edge, short inLoop, bool isInside) {
  short curveOnEdge = 1;
  const ZEOGeometry* curve = edge.GetCurveOnFace(face.source, inLoop, &curveOnEdge);
  if (!ZEOKVXCast<ZEOGeoPolyCurve>(curve)) return S_OK;
  // For the first face, the sense is that of its own curve, so its line is read forwards. If the
  // image then has sense 1 and the curve of a second face has -1, that face's line is read
  // backwards, so that both follow the image.
  const short sense = GetSenseOfImages(edge, curveOnEdge);
  const ZEORef<ZEOPolySurfaceVertexLine> line = MakeVertexLine(face, *curve, sense == curveOnEdge);
  if (!line) return E_FAIL;

  // A torn edge is treated as if it had no image, so that each of its faces makes one.
  auto* image = _TornEdges.Contains(&edge) ? nullptr : _Cells.GetImage<ZEOPolyEdge>(&edge);
  if (TransfersCanonicity()) {
    const ZEORef support(image ? _ToolKit.RetrieveMathSupportAssociatedToPolyEdge(*image)
                               : _ToolKit.RetrieveMathSupportAssociatedToKVXEdge(edge, 1));
    line->SetMathSupport(support.Get());
  }

  const bool isNew = !image;
  if (isNew) {
    QDPOLYTRA(TraceLevel, "%s !curPolyEdge => MakeEdge\n", FacesStep);
    image = MakeEdge(edge, sense, nullptr);
    if (!image) {
      QDPOLYTRA(2, "curPolyEdge NULL !\n");
      // Unlike a refused face, a refused edge ends the run even if it isn't strict.
      return Fail("MakeEdge", edge);
    }
  }
  const auto nonManifold = _NonManifoldEdges.find(&edge);
  // A new edge has no other face to be coupled with yet, and one inside the face belongs to that
  // face on both sides. These, and manifold edges, are added without a partner.
  if (isNew || isInside || nonManifold == _NonManifoldEdges.end()) {
    QDPOLYTRA(TraceLevel, "%s Manifold edge => FaceAddEdge\n", FacesStep);
    return _Body.FaceAddEdge(face.image, image, line.Get(), isInside ? 3 : 0) < 0 ? Fail("FaceAddEdge", edge) : S_OK;
  }

  QDPOLYTRA("%s Non manifold edge => complex things + FaceAddEdge\n", FacesStep);
  // With volumes, it is clear which faces belong together.
  const ZEOFace* partner = _Options.makeVolumes ? nullptr : nonManifold->second.GetPartner(face.source, face.shell);
  // A partner that is converted later has no image at this point.
  auto* partnerImage = _Cells.GetImage<ZEOPolyFace>(partner);
  if (_Body.FaceAddEdge(face.image, image, line.Get(), partnerImage) >= 0) return S_OK;
  QDPOLYTRA("Adapter E_FAIL non manifold edge\n");
  return Fail("FaceAddEdge", edge);
}

// All images of an edge run in the same direction, so that the edge can replace each of them.
short PolyBodyAdapterBuilder::GetSenseOfImages(const ZEOEdge& edge, short inFirst) const {
  // The former ranks are filled only while CreateDomainsApart runs. Both maps refer to the same
  // list of pairs, so the larger rank is simply the later image, and its sense is that of the
  // earlier ones.
  const int rank = std::max(_Cells.rankOf.Get(edge), _RankOfFormer.Get(edge));
  return rank == 0 ? inFirst : _Cells.pairs[1][rank - 1].imageOrientation;
}

// Returns the line through the same vertices on the image's mesh. Returns null for a curve that leaves the bars.
ZEORef<ZEOPolySurfaceVertexLine> PolyBodyAdapterBuilder::MakeVertexLine(const Face& face, const ZEOGeometry& curve,
                                                                        bool forward) const {
  const auto* onSurface = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(&curve);
  if (!onSurface) return ZEORef<ZEOPolySurfaceVertexLine>();
  const ZEOIPolySurfaceVertexLine& source = *onSurface->GetVertexLine();
  ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(face.mesh.Get()));
  const int nbVertices = source.GetNbVertices();
  for (int rank = 1; rank <= nbVertices; ++rank) {
    int vertex = source.GetVertexId(forward ? rank : nbVertices + 1 - rank);
    // On a copied mesh, the vertex number is replaced by the copy's. If the copy lacks the vertex,
    // the result is null, and AddEdge fails.
    if (CopiesMeshes() && !face.numbers.Locate(vertex, vertex)) return ZEORef<ZEOPolySurfaceVertexLine>();
    line->Append(vertex);
  }
  return line;
}

HRESULT PolyBodyAdapterBuilder::AddIsolatedVertex(const Face& face, const ZEODomain& domain) {
  auto* vertex = domain.GetNbCells() == 1 ? ZEOKVXCast<ZEOVertex>(domain.GetCell(1)) : nullptr;
  if (!vertex) return S_OK;
  // The vertex is noted as lying inside a face even if it gets no image below.
  _Cells.full[0].Insert(vertex);

  // Only a mesh vertex can become a vertex of the image.
  const auto* point = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(vertex->GetPointOnFace(face.source));
  if (!point || point->GetParam().GetMeshPoint().GetType() != 1) return S_OK;
  int number = point->GetParam().GetMeshPoint().GetVertexId(0);
  if (CopiesMeshes() && !face.numbers.Locate(number, number)) return E_FAIL;
  const ZEORef<ZEOPolySurfaceVertex> onMesh(ZEOPolySurfaceVertex::New(face.mesh.Get(), number));
  if (_Body.FaceAddVertex(face.image, GetOrMakeVertex(vertex), onMesh.Get()) >= 0) return S_OK;
  // The refusal is reported in each case, but only a strict run ends with it.
  const HRESULT refusal = Fail("FaceAddVertex", *vertex);
  return _Options.isStrict ? refusal : S_OK;
}

// Adds edges that represent no cell, where the face continues.
HRESULT PolyBodyAdapterBuilder::AddEndsOfExcerpt(const Face& face) {
  // Starts with the vertices of the edges that the face already has, so that the new edges connect
  // to them.
  ZEOMapOfIntToPtr vertexAt;  // by mesh vertex
  for (ZEOPolyFaceCellIterator it(face.image); it.GetEdge(); ++it) {
    const std::span<const int> line = it.GetSurfaceVertexLine()->GetVertexIds();
    vertexAt.Insert(line.front(), it.GetEdge()->GetStartVertex());
    vertexAt.Insert(line.back(), it.GetEdge()->GetEndVertex());
  }
  const auto getVertex = [&](int meshVertex) {
    // A vertex made here is remembered: the bars {4, 7} and {7, 9} share the one at 7. It isn't
    // entered in _Cells, since no cell of the source stands behind it.
    if (!vertexAt.Contains(meshVertex)) vertexAt.Insert(meshVertex, _Body.MakeVertex());
    return static_cast<ZEOPolyVertex*>(vertexAt.Get(meshVertex));
  };
  for (const std::array<int, 2>& bar : face.excerpt->GetEnds()) {
    const ZEORef line(ZEOPolySurfaceVertexLine::NewThrough(face.mesh.Get(), bar));
    if (!_Body.MakeFaceEdge(face.image, line.Get(), getVertex(bar[0]), getVertex(bar[1]))) return E_FAIL;
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Volumes

HRESULT PolyBodyAdapterBuilder::CreatePolyVolumes(const ZEOListPtrZEOVolume& volumes) {
  for (ZEOVolume* volume : volumes) {
    ZEOPolyVolume* image = _Body.MakeVolume();
    if (!image) return Fail("MakeVolume", *volume);
    _Cells.Add({volume, image});

    // Wires and vertices are collected first and added after all shells of the volume.
    ZEOListPtrZEODomain wires, vertices;
    for (const auto& [domain, side] : volume->GetLocatedDomains()) {
      if (domain->GetDimension() == 0) vertices.Append(domain);
      if (domain->GetDimension() == 1) wires.Append(domain);
      if (domain->GetDimension() == 2 && AddShell(image, *domain, side) < 0) return E_FAIL;
    }
    if (CreatePolyEdgesFromWires(wires, image) < 0) return E_FAIL;
    if (CreatePolyVerticesInSpace(vertices, image) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT PolyBodyAdapterBuilder::AddShell(ZEOPolyVolume* volume, const ZEODomain& shell, short side) {
  const bool isFull = side == 2;
  // The qualifier tells the kinds of shell apart: 3 for a full one with side 2, 2 for side -1, and
  // 1 for the rest.
  const int qualifier = isFull ? 3 : side == -1 ? 2 : 1;
  for (const auto& [face, inShell] : GetFaces(shell)) {
    const Adapter::Pair* pair = _Cells.Find(face);
    if (!pair) continue;
    ZEOPolyFace* image = pair->image->CastToFace();
    // The face's oriented normal points into the matter, while the triangles must face out of it.
    const int onFace = pair->imageOrientation;
    // Take a face between two volumes, whose image has orientation -1 from a first shell with
    // `inShell` 1. There the result is 1, so the triangles face out of that volume. In the second
    // shell `inShell` is -1, and the result is -1: the same triangles face into the second volume.
    const int orientation = isFull ? 0 : inShell == -1 ? onFace : -onFace;
    if (_Body.VolumeAddFace(volume, image, orientation, qualifier) < 0) return Fail("VolumeAddFace", *face);
  }
  return S_OK;
}
