/*
 * Builds the result body from a partition that `_parted` already holds. Faces come first: a
 * divided face is replaced by one new face for each part, and an undivided face with cut edges
 * gets a copy that refers to the pieces. Both are entered in `_newFaces` and `_changedFaces`,
 * which the rebuilding of shells then reads, so the faces have to be complete before a domain is
 * touched. Lumps are rebuilt through their volumes and shells, and a changed address tells each
 * level above that it needs a new object as well.
 */
#include "ZEOQDPolyPartedBodyBuilder.h"

#include <algorithm>
#include <span>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyDeltaMeshRemove.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

namespace {

// The location of a loop on the border of a face. The longest loop is the outer one.
constexpr int BorderLoop = 4;

}  // namespace

// The lists of new faces are sized here, one for each parted face, so the faces have to be
// partitioned before the builder is constructed.
ZEOQDPolyPartedBodyBuilder::ZEOQDPolyPartedBodyBuilder(ZEOGeoPolyFactory& factory, ZEOQDPolyPartedFaces& parted,
                                                       ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& working)
    : _factory(factory), _parted(parted), _journal(journal), _working(working), _newFaces(parted.GetFaces().size()) {}

ZEOBody* ZEOQDPolyPartedBodyBuilder::BuildBodyWithPartingEdges(ZEOBody& body) {
  ReportFreeEdges(body);
  const std::vector<ZEOQDPolyPartedFaces::Face>& faces = _parted.GetFaces();
  for (int k = 0; k < std::ssize(faces); ++k) {
    for (const ZEOQDPolyPartedFaces::Part& part : faces[k].parts) _newFaces[k].Append(CreateFace(faces[k], part));
    if (faces[k].parts.empty()) continue;
    // The position is stored plus one, because 0 is what RebuildShell reads as unchanged. The face
    // at position 0 is entered as 1.
    _changedFaces[*faces[k].face] = k + 1;
    if (_journal) _journal->Report(ZEOKVXJournal::Subdivision, {faces[k].face}, ZEOListPtrZEOGeometry(_newFaces[k]));
  }
  for (int k = 0; k < std::ssize(faces); ++k) {
    // An undivided face still needs a copy if one of its edges was cut. Otherwise it would keep
    // the whole edge while its neighbour uses the pieces, and the two would no longer be joined.
    if (!faces[k].parts.empty() || !HasCutEdges(*faces[k].face)) continue;
    ZEOFace* copy = CopyFace(*faces[k].face);
    if (!copy) return nullptr;
    _newFaces[k].Append(copy);
    _changedFaces[*faces[k].face] = k + 1;
    if (_journal) _journal->Report(ZEOKVXJournal::Modification, {faces[k].face}, {copy});
  }

  ZEOColl<ZEODomain*> domains;
  bool isChanged = false;
  for (ZEODomain* domain : body.GetDomains()) {
    // Domains of points and wires aren't taken over into a rebuilt body. If nothing has changed,
    // the old body is returned and still has them.
    if (domain->GetDimension() < 2) continue;
    domains.Append(&RebuildDomain(*domain));
    isChanged = isChanged || domains.Last() != domain;
  }
  if (!isChanged) return &body;
  ZEOBody* rebuilt = _working.Add(_factory.CreateBody());
  for (ZEODomain* domain : domains) rebuilt->AddDomain(*domain);
  return rebuilt;
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges and faces

// Journals report the edges of free borders in addition to the faces.
void ZEOQDPolyPartedBodyBuilder::ReportFreeEdges(const ZEOBody& body) {
  for (int edge = 0; _journal && edge < _parted.GetNbEdges(); ++edge) {
    // Only cut edges are reported, because only they are replaced by pieces. The pieces of an edge
    // lie in a row, up to the first piece of the next edge.
    if (!_parted.IsCut(edge) || !_parted.GetEdge(edge).IsOnBorder(body)) continue;
    ZEOListPtrZEOGeometry pieces;
    for (int k = _parted.GetFirstPiece(edge); k < _parted.GetFirstPiece(edge + 1); ++k) {
      pieces.Append(_parted.GetPieces()[k].created);
    }
    _journal->Report(ZEOKVXJournal::Subdivision, {&_parted.GetEdge(edge)}, pieces);
  }
}

// Where a face folds back, the normals at the fold may point away from a part of it. That part gets its own normals, in
// a mesh with the same numbers.
ZEORef<ZEOIPolyMesh> ZEOQDPolyPartedBodyBuilder::GetMeshWithNormals(ZEOPolySubMesh& part) const {
  // The part's own mesh is shared if its normals are usable, so the caller holds a reference in
  // both cases.
  if (!ZEOPolyMeshNormalComputer::ArePointingBack(part, _factory.GetTolerance().GetResolution())) {
    return ZEORef<ZEOIPolyMesh>::Share(&part);
  }
  const ZEORef edited(ZEOPolyDeltaMeshRemove::New(&part, 0, 1 + 2));
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(edited.Get());
  return ZEORef<ZEOIPolyMesh>(ZEOPolyDeltaMeshConst::New(*edited));
}

ZEOFace* ZEOQDPolyPartedBodyBuilder::CreateFace(const ZEOQDPolyPartedFaces::Face& face,
                                                const ZEOQDPolyPartedFaces::Part& part) {
  short ofReference = 0;
  ZEOSurface* reference = face.face->GetPolySurface()->GetReferenceSurface(&ofReference);
  const ZEORef<ZEOIPolyMesh> mesh = GetMeshWithNormals(*part.mesh);
  // The surface is made from the mesh with the final normals. The lines and points below have to
  // be made on that same mesh, not on `part.mesh`.
  ZEOGeoPolySurface* surface = _factory.CreateSurface(*mesh, reference, ofReference);
  ZEOFace* created = _working.Add(_factory.CreateFace());
  created->SetGeometry(surface, face.onSurface);
  for (const std::vector<ZEOQDPolyPartedFaces::Stretch>& border : part.loops) {
    ZEOLoop* loop = _factory.CreateLoop();
    for (std::size_t k = 0; k < border.size(); ++k) {
      // The loops follow the orientation of the mesh. If the face is opposite to its surface, the
      // stretches are taken from the last to the first: of three, 2, 1, 0.
      const ZEOQDPolyPartedFaces::Stretch& stretch = border[face.onSurface == 1 ? k : border.size() - 1 - k];
      ZEOEdge& edge = _parted.GetEdgeInResult(stretch);
      std::vector<int> along = stretch.vertices;
      // The vertices are stored in the order of the loop, but the curve has to run along the edge.
      // With direction -1, the vertices 3, 5, 8 become 8, 5, 3.
      if (stretch.direction == -1) std::ranges::reverse(along);
      const ZEORef line(ZEOPolySurfaceVertexLine::NewThrough(mesh.Get(), along));
      // The direction is relative to the mesh, the orientation in the loop relative to the face.
      // Direction 1 on a face opposite to its surface gives -1.
      created->AddEdge(edge, stretch.direction * face.onSurface, *loop, _factory.CreateCurveOnSurface(*line, *surface));
    }
    loop->Complete();
    created->AddDomain(*loop, BorderLoop);
  }
  // An edge inside gets a loop of its own. Its vertices already run along the edge, so nothing is
  // reversed here.
  for (const ZEOQDPolyPartedFaces::Stretch& stretch : part.inside) {
    ZEOLoop* loop = _factory.CreateLoop();
    const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::NewThrough(mesh.Get(), stretch.vertices));
    created->AddEdge(_parted.GetEdgeInResult(stretch), 2, *loop, _factory.CreateCurveOnSurface(*line, *surface));
    loop->Complete();
    created->AddDomain(*loop, ZEOLocationInside);
  }
  for (const auto& [vertex, place] : part.loneVertices) {
    ZEOVertexInFace* lone = _factory.CreateVertexInFace();
    const ZEORef point(ZEOPolyMeshPoint::New(mesh.Get()));
    // A place that can't be set on this mesh is left out, and the face is created without that
    // vertex.
    if (point->SetDef(place) < 0) continue;
    created->AddVertex(*vertex, *lone, _factory.CreatePointOnSurface(*point, *surface));
    created->AddDomain(*lone, ZEOLocationInside);
  }
  return created;
}

bool ZEOQDPolyPartedBodyBuilder::HasCutEdges(const ZEOFace& face) const {
  for (const auto& [domain, location] : face.GetLocatedDomains()) {
    if (domain->GetDimension() != 1) continue;
    for (const ZEOCell* edge : domain->GetOrientedCells()) {
      if (_parted.IsCut(_parted.GetNumber(*edge))) return true;
    }
  }
  return false;
}

// Makes a copy on the same surface, with the new edges. It includes what lies inside the face.
ZEOFace* ZEOQDPolyPartedBodyBuilder::CopyFace(const ZEOFace& face) {
  short onSurface = 1;
  ZEOGeometry* surface = face.GetGeometry(&onSurface);
  ZEOFace* copy = _working.Add(_factory.CreateFace());
  copy->SetGeometry(surface, onSurface);
  for (const auto& [domain, location] : face.GetLocatedDomains()) {
    if (domain->GetDimension() == 0) {
      ZEOVertexInFace* lone = _factory.CreateVertexInFace();
      for (ZEOVertex* vertex : domain->GetOrientedCells<ZEOVertex>()) {
        // The copy lies on the same surface, so the existing point on the surface can be used
        // again.
        copy->AddVertex(*vertex, *lone, vertex->GetPointOnFace(face));
      }
      copy->AddDomain(*lone, location);
      continue;
    }
    ZEOLoop* loop = _factory.CreateLoop();
    HRESULT result = S_OK;
    for (const auto& [edge, orientation] : domain->GetOrientedCells<ZEOEdge>()) {
      // A failure is only noted here. The loop is still completed and added to the copy before
      // null is returned.
      if (AddPieces(*copy, *loop, face, *edge, orientation) < 0) result = E_FAIL;
    }
    loop->Complete();
    copy->AddDomain(*loop, location);
    if (result < 0) return nullptr;
  }
  return copy;
}

HRESULT ZEOQDPolyPartedBodyBuilder::AddPieces(ZEOFace& copy, ZEOLoop& loop, const ZEOFace& face, ZEOEdge& edge,
                                              short orientation) {
  const int number = _parted.GetNumber(edge), first = _parted.GetFirstPiece(number);
  // An edge without cuts stays the same object and keeps its curve on the face.
  if (!_parted.IsCut(number)) return copy.AddEdge(edge, orientation, loop, edge.GetCurveOnFace(face, orientation));
  const std::vector<int> line = ZEOQDPolyGetMeshVerticesOnFace(edge, face, orientation);
  if (line.empty()) return E_FAIL;
  ZEOGeoPolySurface& surface = *face.GetPolySurface();
  const int count = _parted.GetFirstPiece(number + 1) - first;
  for (int k = 0; k < count; ++k) {
    // The pieces are numbered along the edge, but are added in the order of the loop. With first
    // piece 7 and three pieces, orientation -1 gives 9, 8, 7.
    const int position = first + (orientation == -1 ? count - 1 - k : k);
    const ZEOQDPolyPartedFaces::Piece& piece = _parted.GetPieces()[position];
    // Ranks count from 1 and include both ends. A piece from 3 to 5 takes the elements 2 to 4 of
    // the line, and the next piece begins with element 4 again.
    const std::span<const int> vertices(line.data() + piece.first - 1, line.data() + piece.last);
    const ZEORef onMesh(ZEOPolySurfaceVertexLine::NewThrough(surface.GetMesh(), vertices));
    copy.AddEdge(*piece.created, orientation, loop, _factory.CreateCurveOnSurface(*onMesh, surface));
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains, which are reused if nothing in them has changed

ZEODomain& ZEOQDPolyPartedBodyBuilder::RebuildDomain(ZEODomain& domain) {
  // Only shells and lumps can contain changed faces here. Other domains are returned as they are,
  // which the callers read as unchanged.
  if (auto* shell = ZEOKVXCast<ZEOShell>(&domain)) return RebuildShell(*shell);
  if (auto* lump = ZEOKVXCast<ZEOLump>(&domain)) return RebuildLump(*lump);
  return domain;
}

ZEOShell& ZEOQDPolyPartedBodyBuilder::RebuildShell(ZEOShell& shell) {
  bool isChanged = false;
  // The number is 0 for a face that was neither divided nor copied. A single other number is
  // enough to need a new shell.
  for (const ZEOCell* face : shell.GetOrientedCells()) isChanged = isChanged || _changedFaces.Get(*face);
  if (!isChanged) return shell;
  ZEOShell* rebuilt = _working.Add(_factory.CreateShell());
  for (const auto& [face, orientation] : shell.GetOrientedCells()) {
    const int changed = _changedFaces.Get(*face);
    if (!changed) rebuilt->AddCell(*face, orientation);
    // The new faces take the place and the orientation of the old one. For a kept face the list is
    // empty, so it is added just once, by the line above.
    for (ZEOFace* created : changed ? _newFaces[changed - 1] : ZEOListPtrZEOFace()) {
      rebuilt->AddCell(*created, orientation);
    }
  }
  return *rebuilt;
}

ZEOLump& ZEOQDPolyPartedBodyBuilder::RebuildLump(ZEOLump& lump) {
  bool isChanged = false;
  ZEOListPtrZEOCell volumes;
  for (ZEOCell* volume : lump.GetOrientedCells()) {
    volumes.Append(volume);
    // This is a copy of the list, in which the domains are exchanged. The old volume isn't
    // modified, since the old body still uses it.
    std::vector<ZEOLocatedDomain> domains = volume->GetLocatedDomains();
    bool isVolumeChanged = false;
    for (ZEOLocatedDomain& located : domains) {
      ZEODomain& rebuilt = RebuildDomain(*located.domain);
      isVolumeChanged = isVolumeChanged || &rebuilt != located.domain;
      located.domain = &rebuilt;
    }
    if (!isVolumeChanged) continue;
    isChanged = true;
    // Only a changed volume is exchanged in the list. The others go into the new lump as the same
    // objects.
    volumes.Last() = _working.Add(_factory.CreateVolume());
    for (const auto& [domain, location] : domains) volumes.Last()->AddDomain(*domain, location);
  }
  if (!isChanged) return lump;
  ZEOLump* rebuilt = _working.Add(_factory.CreateLump());
  for (ZEOCell* volume : volumes) rebuilt->AddCell(*volume, 1);
  return *rebuilt;
}
