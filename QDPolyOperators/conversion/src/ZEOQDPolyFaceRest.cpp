/*
 * Completes a face of which only an excerpt went through a run. Find traces the polyhedral face
 * back to its source face and matches the vertices where the excerpt ends. MakeWholeMesh then
 * appends the triangles beyond the excerpt to the mesh of the run, and AddLoops joins the
 * remaining source edges to those from the run. The steps share _NumberOf, which translates vertex
 * numbers of the source mesh into those of the completed mesh, with 0 for none. Each step relies
 * on the entries made before it, so this order has to be kept.
 */
#include "ZEOQDPolyFaceRest.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <unordered_map>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"

// A vertex of the polyhedral face where the excerpt ends. The run hasn't moved it.
struct ZEOQDPolyFaceRest::End {
  ZEOMathPoint place;
  // Number in the mesh of the run. Numbers start at 1, so 0 can mean that no vertex was found.
  int vertex = 0;

  // Coordinates are compared exactly, without a tolerance. A vertex that moved even slightly would
  // no longer match.
  auto GetKey() const { return std::tuple(place.GetX(), place.GetY(), place.GetZ()); }
};

// _NumberOf is indexed directly by vertex number, so it needs one entry more than the highest
// number: 9 entries for vertices 1 to 8.
ZEOQDPolyFaceRest::ZEOQDPolyFaceRest(const ZEOFace& source, const ZEOQDPolyFaceExcerpt& excerpt,
                                     const ZEOIPolyMesh& mesh, const ZEOIPolyMesh& ofRun)
    : _Source(source),
      _Excerpt(excerpt),
      _Mesh(mesh),
      _OfRun(ofRun),
      _NumberOf(mesh.GetMaxVertexId() + std::size_t(1)) {}

// Returns S_FALSE with a null `rest` if the face doesn't touch the end of an excerpt, and S_OK if
// all ends could be matched. After E_FAIL `rest` may still hold an object, which mustn't be used.
HRESULT ZEOQDPolyFaceRest::Find(const ZEOQDPolyImportCustomizer& customizer, const ZEOPolyFace& polyFace,
                                std::unique_ptr<ZEOQDPolyFaceRest>& rest) {
  rest.reset();
  const ZEOIPolyMesh& mesh = *polyFace.GetSurface()->GetMesh();
  std::vector<End> ends;
  for (ZEOPolyFaceCellIterator it(&polyFace); it.GetEdge(); ++it) {
    if (!customizer.IsEndOfExcerpt(*it.GetEdge())) continue;
    for (const int vertex : it.GetSurfaceVertexLine()->GetVertexIds()) {
      // A vertex shared by two neighbouring end edges is entered twice. MatchEnds counts on this,
      // since it expects two entries per bar.
      mesh.GetVertexPosition(vertex, ends.emplace_back(ZEOMathPoint(), vertex).place);
    }
  }
  if (ends.empty()) return S_FALSE;

  for (void* entry : *customizer.GetOperandJournals()) {
    const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(entry);
    if (!journal.GetPart()) continue;
    ZEORawCollint sources;
    journal.RetrieveAllCellsJournalIDFromImagePolyCell(polyFace, sources);
    for (const int source : sources) {
      const ZEOQDPolyOperCellJournal& ofFace = journal.GetCellJournal(source);
      const ZEOQDPolyFaceExcerpt* excerpt = journal.GetPart()->GetExcerpt(ofFace.GetInitialCell());
      if (!excerpt) continue;
      // A second excerpt means that the face comes from more than one source, and a single rest
      // can't complete it.
      if (rest) return E_FAIL;
      const ZEOIPolyMesh* shown = ofFace.GetInitialPolyCell()->CastToFace()->GetSurface()->GetMesh();
      // The run was shown a sub-mesh. Its parent is the whole mesh, which still has the triangles
      // beyond the excerpt.
      rest.reset(new ZEOQDPolyFaceRest(static_cast<const ZEOFace&>(ofFace.GetInitialCell()), *excerpt,
                                       *static_cast<const ZEOPolySubMesh*>(shown)->GetParent(), mesh));
    }
  }
  return rest && rest->MatchEnds(std::move(ends)) ? S_OK : E_FAIL;
}

// Looks up the ends of the excerpt by their position among the ends of the face, and enters the
// pairs found in _NumberOf. Returns false if an end of the face is left over or the parts can't be
// told apart.
bool ZEOQDPolyFaceRest::MatchEnds(std::vector<End> ends) {
  std::ranges::sort(ends, {}, &End::GetKey);
  const auto find = [&](int vertex) {
    End end;
    _Mesh.GetVertexPosition(vertex, end.place);
    const auto there = std::ranges::equal_range(ends, end.GetKey(), {}, &End::GetKey);
    // Several entries for the same vertex are fine. If the first and last entry at this place have
    // different vertices, the match is ambiguous and counts as not found.
    return there.empty() || there.front().vertex != there.back().vertex ? 0 : there.front().vertex;
  };
  std::vector<std::array<int, 2>> others;
  for (const std::array<int, 2>& bar : _Excerpt.GetEnds()) {
    const int start = find(bar[0]), end = find(bar[1]);
    // A bar counts only if both its vertices are found. Otherwise it may belong to another piece
    // of the face, which FindOwnParts looks into.
    if (start == 0 || end == 0) {
      others.push_back(bar);
      continue;
    }
    _NumberOf[bar[0]] = start;
    _NumberOf[bar[1]] = end;
    ++_NbEnds;
  }
  // Each matched bar accounts for two entries: 3 bars need exactly 6, and 8 would mean that an end
  // edge has no bar. If no bar is left over, _IsOwnPart stays empty, which stands for all parts.
  return ends.size() == 2 * std::size_t(_NbEnds) && (others.empty() || FindOwnParts(others));
}

// Finds the parts that belong to this piece of the original face, if the run divided the face: other pieces continue at
// the other ends. Returns false if a part belongs to both.
bool ZEOQDPolyFaceRest::FindOwnParts(const std::vector<std::array<int, 2>>& otherEnds) {
  // Gives the part for each vertex of the source mesh. The part numbers index _IsOwnPart, so they
  // must be smaller than the size of this list.
  const std::vector<int>& partOf = _Excerpt.GetPartsBeyond();
  _IsOwnPart.resize(partOf.size());
  for (const std::array<int, 2>& bar : _Excerpt.GetEnds()) {
    for (const int vertex : bar) {
      // A matched vertex lies on the seam to this piece, so the part beyond it belongs here.
      if (_NumberOf[vertex] != 0) _IsOwnPart[partOf[vertex]] = 1;
    }
  }
  return std::ranges::none_of(otherEnds, [&](const std::array<int, 2>& bar) {
    return _IsOwnPart[partOf[bar[0]]] || _IsOwnPart[partOf[bar[1]]];
  });
}

// Copies the mesh of the run first, so its vertices keep their numbers, and appends the rest
// behind it. It may run only once: a second call would find the numbers already assigned and leave
// out the positions.
ZEORef<ZEOIPolyMesh> ZEOQDPolyFaceRest::MakeWholeMesh() {
  const ZEOPolyMeshView ofRun = _OfRun.GetView(), whole = _Mesh.GetView();
  const int nbVerticesOfRun = _OfRun.GetMaxVertexId();
  ZEOPolyRawVector<ZEOMathPoint> positions;
  ZEOPolyRawVector<std::array<int, 3>> corners;
  const std::vector<int>* partOf = _IsOwnPart.empty() ? nullptr : &_Excerpt.GetPartsBeyond();
  // The final size is known only if all parts are taken. With 10 triangles from the run, 100 in
  // the whole mesh and 20 in the excerpt, 1 + 10 + 100 - 20 = 91 entries are reserved.
  if (!partOf) {
    positions.reserve(std::size_t(1) + nbVerticesOfRun + _Mesh.GetNbVertices());
    corners.reserve(std::size_t(1) + ofRun.count + whole.count - _Excerpt.GetTriangles().Size());
  }
  positions.assign(ofRun.position, ofRun.position + nbVerticesOfRun + 1);
  // Fills position 0, as triangles are numbered from 1 like the vertices.
  corners.push_back({});
  for (int i = 0; i < ofRun.count; ++i) corners.push_back(ofRun.GetVertices(ofRun.GetTriangleId(i)));

  std::vector<int> added;
  for (const int triangle : _Excerpt.GetTrianglesBeyond()) {
    std::array<int, 3> vertices = whole.GetVertices(triangle);
    // The first corner decides for the whole triangle.
    if (partOf && !_IsOwnPart[(*partOf)[vertices[0]]]) continue;
    for (int& vertex : vertices) {
      // A reference, so that the next triangle with this vertex finds the new number. Matched ends
      // already have the number from the run, which joins the two meshes without duplicate
      // vertices.
      int& number = _NumberOf[vertex];
      if (number == 0) {
        // The size is the next free number, because position 0 is occupied: after 50 vertices of
        // the run it is 51.
        number = static_cast<int>(positions.size());
        positions.push_back(whole.position[vertex]);
        added.push_back(vertex);
      }
      vertex = number;
    }
    corners.push_back(vertices);
  }

  const ZEORef mesh(ZEOPolyCompactMeshConst::New());
  // Normals are kept only if both meshes have them, or one portion of the new mesh would be
  // without.
  const bool hasNormals = _OfRun.HasVertexNormals() && _Mesh.HasVertexNormals();
  mesh->Initialize(1, 0, 0, hasNormals, 0);
  mesh->Fill(std::move(positions), std::move(corners));
  if (hasNormals) {
    ZEOMathVector normal;
    for (int vertex = 1; vertex <= nbVerticesOfRun; ++vertex) {
      if (_OfRun.GetVertexNormal(vertex, normal) == S_OK) mesh->SetVertexNormal(vertex, normal);
    }
    // Only the added vertices take their normal from the source. Those on the seam keep the one
    // from the run.
    for (const int vertex : added) {
      if (_Mesh.GetVertexNormal(vertex, normal) == S_OK) mesh->SetVertexNormal(_NumberOf[vertex], normal);
    }
  }
  mesh->Finalize();
  ZEOPolyCopySupport(_OfRun, nullptr, *mesh);
  return ZEORef<ZEOIPolyMesh>::Share(mesh.Get());
}

// ---------------------------------------------------------------------------------------------------------------------
// Loops

const ZEOVertex* ZEOQDPolyFaceRest::LoopEdge::GetStart() const {
  return orientation > 0 ? edge->GetStartVertex() : edge->GetEndVertex();
}
const ZEOVertex* ZEOQDPolyFaceRest::LoopEdge::GetEnd() const {
  return orientation > 0 ? edge->GetEndVertex() : edge->GetStartVertex();
}

// Returns false if loops touch at a vertex, since it isn't clear then how they continue.
bool ZEOQDPolyFaceRest::AddLoops(std::vector<LoopEdge>& edges, ZEOFace& face, ZEOGeoPolySurface& surface,
                                 ZEOGeoPolyFactory& factory) const {
  // `edges` arrives with the edges from the run and gets those of interrupted source loops.
  // Complete source loops are already on the face afterwards.
  if (!TakeOverLoops(edges, face, surface, factory)) return false;
  // Finds the edge that leaves a vertex. The pointers stay valid because `edges` doesn't change
  // from here on.
  std::unordered_map<const ZEOVertex*, const LoopEdge*> from;
  for (const LoopEdge& edge : edges) {
    if (!from.try_emplace(edge.GetStart(), &edge).second) return false;
  }
  for (const LoopEdge& first : edges) {
    // An edge that is no longer in the map is already part of an earlier loop.
    if (!from.contains(first.GetStart())) continue;
    ZEOLoop* loop = factory.CreateLoop();
    face.AddDomain(*loop, 4);
    const LoopEdge* edge = &first;
    do {
      face.AddEdge(*edge->edge, edge->orientation, *loop, edge->curve);
      const auto next = from.find(edge->GetEnd());
      // The chain breaks off, or it returns to an edge other than the first, which has been erased
      // by then. Loops added before this stay on the face, so the caller has to discard it.
      if (next == from.end()) return false;
      edge = next->second;
      // The first edge is erased last, when the chain comes back to it. With A to B, B to C and C
      // to A, the second and third go first, then the first, and the loop ends.
      from.erase(next);
    } while (edge != &first);
  }
  return true;
}

// If some edges of a loop were in the run, its other edges are added to `open`.
bool ZEOQDPolyFaceRest::TakeOverLoops(std::vector<LoopEdge>& open, ZEOFace& face, ZEOGeoPolySurface& surface,
                                      ZEOGeoPolyFactory& factory) const {
  short onSurface = 1;
  const ZEOIPolyMesh& ofSource = *_Source.GetPolySurface(&onSurface)->GetMesh();
  // Either a negative orientation or a difference in `flipped` turns the loops around. Both
  // together cancel out.
  const bool isTurned = (onSurface < 0) != (ofSource.GetView().flipped != _Mesh.GetView().flipped);
  for (int rank = 1; rank <= _Source.GetNbDomains(); ++rank) {
    short location = 0;
    const ZEODomain& former = *_Source.GetDomain(rank, &location);
    const std::size_t nbOpen = open.size();
    for (int i = 1; i <= former.GetNbCells(); ++i) {
      // A turned loop is read from its last edge to its first, and each orientation is negated
      // below. Doing only one of these would break the chain from end to start.
      const ZEOCellUse& use = former.GetUse(isTurned ? former.GetNbCells() + 1 - i : i);
      if (_Excerpt.HasEdge(*use.cell.Get())) continue;
      const std::optional<ZEORef<ZEOPolySurfaceVertexLine>> line = TakeOverLine(use, *surface.GetMesh());
      if (!line) return false;
      // The edge lies on another piece. Skipping it leaves the loop incomplete, so the edges that
      // were kept stay in `open`.
      if (!*line) continue;
      const auto orientation = static_cast<short>(isTurned ? -use.orientation : use.orientation);
      open.push_back(
          {static_cast<ZEOEdge*>(use.cell.Get()), orientation, factory.CreateCurveOnSurface(**line, surface)});
    }
    const std::span edges(open.begin() + nbOpen, open.end());
    // Fewer edges than before means that the loop was interrupted. What is left of it stays in
    // `open` for AddLoops to connect.
    if (static_cast<int>(edges.size()) < former.GetNbCells()) continue;
    ZEOLoop* loop = factory.CreateLoop();
    face.AddDomain(*loop, location);
    for (const LoopEdge& edge : edges) face.AddEdge(*edge.edge, edge.orientation, *loop, edge.curve);
    // The complete loop is on the face now, so its edges mustn't be chained a second time.
    open.resize(nbOpen);
  }
  return true;
}

// Returns null for an edge that belongs to another piece, and nothing for one that only ends here.
std::optional<ZEORef<ZEOPolySurfaceVertexLine>> ZEOQDPolyFaceRest::TakeOverLine(const ZEOCellUse& use,
                                                                                ZEOIPolyMesh& mesh) const {
  const auto* former = static_cast<const ZEOGeoPolyCurveOnSurface*>(use.geometryOnFace.Get());
  ZEOSmallVector<int, 32> vertices;
  int nbMissing = 0;
  for (const int vertex : former->GetVertexLine()->CastToSurfaceVertexLine()->GetVertexIds()) {
    // Translates the line of the source into the numbers of the completed mesh. Before
    // MakeWholeMesh, most vertices beyond the excerpt would still count as missing.
    vertices.push_back(_NumberOf[vertex]);
    nbMissing += _NumberOf[vertex] == 0;
  }
  if (nbMissing == 0) return ZEORef(ZEOPolySurfaceVertexLine::NewThrough(&mesh, {vertices.begin(), vertices.end()}));
  // With 4 vertices, 0 missing gives a line, 4 missing gives null, and 1 to 3 missing give
  // nothing, which makes TakeOverLoops fail.
  if (nbMissing == std::ssize(vertices)) return ZEORef<ZEOPolySurfaceVertexLine>();
  return std::nullopt;
}
