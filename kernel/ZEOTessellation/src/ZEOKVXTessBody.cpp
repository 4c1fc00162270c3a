/*
 * Tessellates cells on demand and caches the results. A query for an exact face first gets the
 * polylines of its edges from the cache and then meshes the face between them, which is why
 * neighbouring faces meet in the same points. New parameters for a face move the affected
 * polylines and meshes aside; Update creates them again and compares old with new to find the
 * cells to edit. Pairs of faces are set first, separated by Update through finer sags, and only
 * then have meaningful statuses.
 */
#include "ZEOTessellation/ZEOKVXTessBody.h"

#include <algorithm>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTessChords.h"
#include "ZEOTessCrossing.h"
#include "ZEOTessFace.h"
#include "ZEOTessPlane.h"
#include "ZEOTessRectangle.h"

namespace {

// Calls `visit` for all faces that contain the edge, in any body.
template <class Visit>
void ForEachFace(const ZEOEdge& edge, Visit&& visit) {
  // A face that uses the edge twice, such as one closed along a seam, may be visited twice, so
  // `visit` must tolerate repeats.
  for (const ZEOCellUse& use : edge.GetUses()) {
    for (const ZEODomainUse& holder : use.domain->GetHolders()) {
      if (auto* face = ZEOKVXCast<ZEOFace>(holder.holder)) visit(*face);
    }
  }
}

// Limits the sag from below: a sag below the accuracy of the model would give an endless number of chords.
ZEOKVXTessellateParam WithSoundSag(const ZEOKVXTessellateParam& parameters, const ZEOTopology& topology) {
  const double smallest = topology.GetContainer()->GetTolerance().EpsgForLengthTest();
  // A sag of 0 or less is raised to the tolerance as well.
  return parameters.WithSag(std::max(smallest, parameters.GetSag()));
}

// Returns the vertex line of an edge on a polyhedral face, in the direction of the edge's polyline.
ZEORef<ZEOPolySurfaceVertexLine> GetOwnLine(const ZEOEdge& edge, const ZEOFace& face) {
  const auto* onFace = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, ZEOSideUnknown));
  ZEOPolySurfaceVertexLine* line = onFace ? onFace->GetVertexLine()->CastToSurfaceVertexLine() : nullptr;
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  // `line` must be tested first: only if it exists is `onFace` known to be non-null. Without a
  // polyline to compare with, the line keeps its own direction.
  if (!line || !curve || curve->RunsLike(*onFace)) return ZEORef<ZEOPolySurfaceVertexLine>::Share(line);
  ZEORef<ZEOPolySurfaceVertexLine> reversed(ZEOPolySurfaceVertexLine::New(line->GetMesh()));
  // Ranks start at 1. Mesh vertices 4, 7, 9 become 9, 7, 4.
  for (int rank = line->GetNbVertices(); rank > 0; --rank) reversed->Append(line->GetVertexId(rank));
  return reversed;
}

}  // namespace

// Keeps one result per cell. The references it returns survive later insertions, because an
// unordered_map doesn't move its elements when it grows; Separate relies on this when it holds two
// meshes at once. They end when the entry is emptied or moved aside.
class ZEOKVXTessBody::Cache {
 public:
  explicit Cache(const ZEOKVXTessellateParam& parameters) : _Parameters(parameters) {}

  struct Edge {
    ZEORef<ZEOIPolyCurve> curve;  // null for an edge that can't be tessellated
    // Orientation of the curve relative to the edge: with -1, the polyline starts at the end
    // vertex of the edge.
    short orientation;
  };
  const Edge& GetEdge(ZEOEdge& edge);
  // The surface is null for a face that can't be tessellated.
  const ZEOTessFaceMesh& GetFace(ZEOFace& face);
  ZEOPolyPoint* GetPoint(ZEOVertex& vertex);
  // Keeps the parameters set for single faces, so that meshes created afterwards are as fine as
  // before.
  void Empty() {
    _Edges.clear();
    _Faces.clear();
    _Points.clear();
    _Outlines.clear();
  }

  // Sets the parameters of a face. Its edges satisfy those of all their faces.
  void SetParameters(ZEOFace& face, const ZEOKVXTessellateParam& parameters);
  const ZEOKVXTessellateParam& GetParameters(const ZEOFace& face) const;
  // Returns the cells that were returned to the caller and whose points have changed since the last call.
  ZEOSetOfPtr TakeChangedCells();

 private:
  Edge MakeEdge(const ZEOEdge& edge);
  int CountChords(const ZEOTessStretch& stretch) const;
  int MakeRoom(const ZEOTessStretch& arc, int nbChords);
  ZEOTessFaceMesh TakeOwnMesh(const ZEOFace& face) const;
  ZEOTessFaceMesh MakeMesh(const ZEOFace& face);

  // Applies to faces without parameters of their own and to edges without faces.
  const ZEOKVXTessellateParam _Parameters;
  std::unordered_map<const ZEOFace*, ZEOKVXTessellateParam> _OwnParameters;
  std::unordered_map<const ZEOEdge*, Edge> _Edges;
  std::unordered_map<const ZEOFace*, ZEOTessFaceMesh> _Faces;
  std::unordered_map<const ZEOVertex*, ZEORef<ZEOPolyPoint>> _Points;
  std::unordered_map<const ZEOFace*, ZEOTessOutline> _Outlines;  // of planar faces with arcs
  // Meshes and polylines returned to the caller before the parameters changed.
  std::unordered_map<ZEOEdge*, Edge> _FormerEdges;
  std::unordered_map<ZEOFace*, ZEOTessFaceMesh> _FormerFaces;
};

ZEOPolyPoint* ZEOKVXTessBody::Cache::GetPoint(ZEOVertex& vertex) {
  ZEORef<ZEOPolyPoint>& known = _Points[&vertex];
  ZEOMathPoint position;
  // A vertex without a position leaves a null entry, and the next call tries again. Edges and
  // faces, in contrast, also keep their failures.
  if (!known && vertex.GetPoint(position) == S_OK) known.Reset(ZEOPolyPoint::New(position));
  return known.Get();
}

const ZEOKVXTessBody::Cache::Edge& ZEOKVXTessBody::Cache::GetEdge(ZEOEdge& edge) {
  const auto [entry, isNew] = _Edges.try_emplace(&edge);
  if (isNew) entry->second = MakeEdge(edge);
  return entry->second;
}

ZEOKVXTessBody::Cache::Edge ZEOKVXTessBody::Cache::MakeEdge(const ZEOEdge& edge) {
  short orientation = 1;
  if (const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation)) {
    return {ZEORef<ZEOIPolyCurve>::Share(curve->GetPolyCurve()), orientation};
  }
  const std::optional<ZEOTessStretch> stretch = ZEOTessStretch::Of(edge);
  if (!stretch) return Edge();
  // Only arcs need room: the chords of a line lie on the line itself, so more of them wouldn't
  // change its course.
  const int nbChords = stretch->circle ? MakeRoom(*stretch, CountChords(*stretch)) : CountChords(*stretch);
  return {ZEORef<ZEOIPolyCurve>(stretch->CreatePolyLine(nbChords, _Parameters.HasVertexTangents())), 1};
}

// Returns the number required by the most demanding face of the edge. As faces in all bodies count, all bodies with
// this edge get the same points.
int ZEOKVXTessBody::Cache::CountChords(const ZEOTessStretch& stretch) const {
  // If one face needs 6 chords and another 9, the edge gets 9. The count stays 0 only if no face
  // uses the edge, and then the common parameters decide.
  int nbChords = 0;
  ForEachFace(*stretch.edge, [&](const ZEOFace& face) {
    const ZEOKVXTessellateParam& ofFace = GetParameters(face);
    const std::optional<ZEOTessRectangle> rectangle = ZEOTessRectangle::Of(face);
    nbChords = std::max(nbChords, stretch.CountChords(rectangle ? rectangle->GetChordParameters(ofFace) : ofFace));
  });
  return nbChords > 0 ? nbChords : stretch.CountChords(_Parameters);
}

// Doubles the number of chords until they don't touch anything else in the outlines of the arc's planar faces. If
// another arc touches this one from inside, they always do; then stops when finer chords make no difference.
int ZEOKVXTessBody::Cache::MakeRoom(const ZEOTessStretch& arc, int nbChords) {
  const double finestSag = arc.edge->GetContainer()->GetTolerance().LargeEpsgForLengthTest();
  // Doubling can overshoot this limit, but stays below twice its value: from 3 chords with a limit
  // of 20, it goes to 6, 12 and at most 24. The lower bound of 2 lets an arc with a single chord
  // be doubled once. `nbChords` must be at least 1, because doubling 0 would never end.
  const int enough = std::max(2, arc.CountChords(ZEOKVXTessellateParam(finestSag)));
  ForEachFace(*arc.edge, [&](const ZEOFace& face) {
    if (!ZEOKVXCast<ZEOPlane>(face.GetGeometry())) return;
    // The outline is made from the face alone, without parameters, so it stays valid when
    // SetParameters discards meshes.
    const ZEOTessOutline& outline = _Outlines.try_emplace(&face, face).first->second;
    while (nbChords < enough && outline.IsInTheWay(arc, nbChords)) nbChords *= 2;
  });
  return nbChords;
}

const ZEOTessFaceMesh& ZEOKVXTessBody::Cache::GetFace(ZEOFace& face) {
  const auto [entry, isNew] = _Faces.try_emplace(&face);
  // MakeMesh adds edges to the cache, but must not add faces: if `_Faces` grew meanwhile, `entry`
  // could become invalid.
  if (isNew) entry->second = face.GetPolySurface() ? TakeOwnMesh(face) : MakeMesh(face);
  return entry->second;
}

ZEOTessFaceMesh ZEOKVXTessBody::Cache::TakeOwnMesh(const ZEOFace& face) const {
  ZEOTessFaceMesh faceMesh;
  faceMesh.surface = ZEORef<ZEOIPolySurface>::Share(face.GetPolySurface()->GetPolySurface());
  ZEOIPolyMesh* mesh = faceMesh.surface->GetMesh();
  const ZEOListPtrZEOCell edges = face.GetCells(1);
  const auto addVertex = [&](const ZEOVertex* vertex, int meshVertex) {
    faceMesh.vertices.emplace_back(vertex, ZEORef(ZEOPolySurfaceVertex::New(mesh, meshVertex)));
  };
  for (const ZEOCell* cell : edges) {
    const ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    short orientation = 1;
    edge.GetPolyCurve(&orientation);
    ZEORef<ZEOPolySurfaceVertexLine> line = GetOwnLine(edge, face);
    if (!line) continue;
    const int first = line->GetVertexId(1), last = line->GetVertexId(line->GetNbVertices());
    // The line follows the polyline, not the edge. If it runs from mesh vertex 5 to 9 and the
    // orientation is -1, the start vertex of the edge is 9 and its end vertex 5. A corner shared
    // by two edges is added for each of them.
    addVertex(edge.GetStartVertex(), orientation == -1 ? last : first);
    addVertex(edge.GetEndVertex(), orientation == -1 ? first : last);
    faceMesh.lines.emplace_back(&edge, std::move(line));
  }
  for (const ZEOCell* cell : face.GetCells(0)) {
    const ZEOVertex& vertex = *ZEOKVXCast<ZEOVertex>(cell);
    // Finds vertices through their own point on the face, which also reaches those that no edge of
    // the face ends in.
    const auto* onFace = ZEOKVXCast<ZEOPoint>(vertex.GetPointOnFace(face));
    ZEOIPolyPoint* point = onFace ? onFace->GetPolyPoint() : nullptr;
    if (ZEOPolySurfaceVertex* surfaceVertex = point ? point->CastToSurfaceVertex() : nullptr)
      addVertex(&vertex, surfaceVertex->GetVertexId());
  }
  return faceMesh;
}

ZEOTessFaceMesh ZEOKVXTessBody::Cache::MakeMesh(const ZEOFace& face) {
  std::vector<ZEOTessLoopEdge> edges;
  std::vector<const ZEOVertex*> isolatedVertices;
  for (const auto& [domain, location] : face.GetLocatedDomains()) {
    for (const auto& [cell, inLoop] : domain->GetOrientedCells()) {
      if (const ZEOVertex* vertex = ZEOKVXCast<ZEOVertex>(cell)) {
        isolatedVertices.push_back(vertex);
        continue;
      }
      ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
      const Edge& line = GetEdge(edge);
      // A single edge without a polyline makes the whole face fail, since its loop would have a
      // gap.
      if (!line.curve) return ZEOTessFaceMesh();
      // Direction of the polyline in the loop. Edge and polyline both reversed (-1 and -1) give 1;
      // if only one of them is reversed, the result is -1.
      const short sense = inLoop == -line.orientation ? -1 : 1;
      edges.push_back({&edge, line.curve.Get(), line.orientation, sense, location != ZEOLocationInside});
    }
  }
  return ZEOTessellateFace(face, edges, isolatedVertices, GetParameters(face));
}

const ZEOKVXTessellateParam& ZEOKVXTessBody::Cache::GetParameters(const ZEOFace& face) const {
  const auto found = _OwnParameters.find(&face);
  return found != _OwnParameters.end() ? found->second : _Parameters;
}

void ZEOKVXTessBody::Cache::SetParameters(ZEOFace& face, const ZEOKVXTessellateParam& parameters) {
  _OwnParameters.insert_or_assign(&face, parameters);
  const auto forget = [](auto& present, auto& former, auto& cell) {
    // If the parameters change several times before the next TakeChangedCells, try_emplace keeps
    // the oldest result and drops those in between, so the comparison starts from the state before
    // the first change. Cells that weren't in the cache have nothing to compare and are left out.
    if (auto node = present.extract(&cell)) former.try_emplace(&cell, std::move(node.mapped()));
  };
  forget(_Faces, _FormerFaces, face);
  for (ZEOCell* cell : face.GetCells(1)) {
    ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    forget(_Edges, _FormerEdges, edge);
    // The meshes of the neighbours contain the points of this edge, so they are outdated too, even
    // in other bodies. Their other edges keep their points.
    ForEachFace(edge, [&](ZEOFace& neighbour) { forget(_Faces, _FormerFaces, neighbour); });
  }
}

// The points of a cell follow from their number, so it is enough to compare numbers.
ZEOSetOfPtr ZEOKVXTessBody::Cache::TakeChangedCells() {
  ZEOSetOfPtr changed;
  for (auto& [edge, former] : _FormerEdges) {
    // Creates the polyline with the present parameters. This fills `_Edges` but leaves
    // `_FormerEdges` alone, so the loop over it stays valid.
    const Edge& present = GetEdge(*edge);
    const bool hasCurves = former.curve && present.curve;
    if (hasCurves && former.curve->GetNbVertices() == present.curve->GetNbVertices()) continue;
    changed.Insert(edge);
    ForEachFace(*edge, [&](const ZEOFace& face) { changed.Insert(&face); });
  }
  // A face can change although its edges don't, because a finer sag may only add inner points.
  for (auto& [face, former] : _FormerFaces) {
    const ZEOTessFaceMesh& present = GetFace(*face);
    const bool hasMeshes = former.surface && present.surface;
    const auto nbVertices = [](const ZEOTessFaceMesh& mesh) { return mesh.surface->GetMesh()->GetNbVertices(); };
    if (!hasMeshes || nbVertices(former) != nbVertices(present)) changed.Insert(face);
  }
  _FormerEdges.clear();
  _FormerFaces.clear();
  return changed;
}

ZEOKVXTessBody::ZEOKVXTessBody(const ZEOBody* body, const ZEOListPtrZEOCell& cells,
                               const ZEOKVXTessellateParam& parameters)
    : _Body(body), _LooseCells(cells), _Cache(std::make_unique<Cache>(parameters)) {}

// Defined here because the unique_ptr can only delete a Cache where that class is complete.
ZEOKVXTessBody::~ZEOKVXTessBody() = default;

HRESULT ZEOKVXTessBody::GetPolyPoint(ZEOVertex& vertex, ZEOPolyPoint*& point) {
  point = _Cache->GetPoint(vertex);
  if (!point) return E_FAIL;
  // The cache keeps its own reference, so the caller needs another one to release. The same holds
  // for curves and surfaces.
  point->AddRef();
  return S_OK;
}

HRESULT ZEOKVXTessBody::GetPolyCurve(ZEOEdge& edge, ZEOIPolyCurve*& curve, short& orientation) {
  const Cache::Edge& line = _Cache->GetEdge(edge);
  curve = line.curve.Get();
  if (!curve) return E_FAIL;
  curve->AddRef();
  orientation = line.orientation;
  return S_OK;
}

HRESULT ZEOKVXTessBody::GetPolySurface(ZEOFace& face, ZEOIPolySurface*& surface, short& orientation,
                                       ZEOMapOfEdgeToPolySurfaceVertexLine& lines,
                                       ZEOMapOfVertexToPolySurfaceVertex& vertices) {
  // The maps are emptied even if the face then fails, so no entries of an earlier face remain.
  lines.RemoveAll();
  vertices.RemoveAll();
  const ZEOTessFaceMesh& mesh = _Cache->GetFace(face);
  surface = mesh.surface.Get();
  if (!surface) return E_FAIL;
  surface->AddRef();
  face.GetGeometry(&orientation);
  for (const auto& [edge, line] : mesh.lines) lines.Insert(edge, line.Get());
  for (const auto& [vertex, meshVertex] : mesh.vertices) vertices.Insert(vertex, meshVertex.Get());
  return S_OK;
}

void ZEOKVXTessBody::EmptyBodyCache() { _Cache->Empty(); }

HRESULT ZEOKVXTessBody::AddFaceGroup(const std::vector<ZEOFace*>& faces, double sag, double angle, double step) {
  for (ZEOFace* face : faces) {
    if (!face) return E_FAIL;
    // Starts from the parameters the face already has, so settings for normals and tangents
    // survive. Nothing is meshed here; that happens in Update or in the next query.
    ZEOKVXTessellateParam parameters = WithSoundSag(_Cache->GetParameters(*face).WithSag(sag), *face);
    parameters.SetAngle(angle);
    parameters.SetStep(step);
    _Cache->SetParameters(*face, parameters);
  }
  return S_OK;
}

HRESULT ZEOKVXTessBody::SetPairsToSeparate(const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs) {
  // All pairs are checked before anything is stored, so a failing call leaves the former pairs and
  // statuses in place.
  for (const auto& [first, second] : pairs) {
    if (!first || !second) return E_FAIL;
  }
  _PairsToSeparate = pairs;
  // Pairs count as intersecting until Update has handled them.
  _PairStatuses.assign(pairs.size(), 1);
  return S_OK;
}

HRESULT ZEOKVXTessBody::Update(std::vector<ZEOCell*>& cellsToEdit) {
  for (std::size_t k = 0; k < _PairsToSeparate.size(); ++k) {
    const auto& [first, second] = _PairsToSeparate[k];
    _PairStatuses[k] = Separate(*first, *second) ? 0 : 1;
  }
  // Each pair is tried in one Update only; its status remains available afterwards.
  _PairsToSeparate.clear();
  cellsToEdit.clear();
  // Must follow the separation, which changes parameters itself. The set can contain faces of
  // other bodies, so the loop below picks out the cells of this tessellation and keeps their
  // order.
  const ZEOSetOfPtr changed = _Cache->TakeChangedCells();
  ZEOListPtrZEOCell cells;
  GetCells(cells);
  for (ZEOCell* cell : cells) {
    if (changed.Contains(cell)) cellsToEdit.push_back(cell);
  }
  return cellsToEdit.empty() ? S_FALSE : S_OK;
}

// Halves the sag of both faces until their meshes no longer intersect.
bool ZEOKVXTessBody::Separate(ZEOFace& first, ZEOFace& second) {
  // Four halvings mean up to five tests: a sag of 0.8 goes through 0.4, 0.2 and 0.1 to 0.05,
  // unless the tolerance stops it earlier.
  constexpr int mostHalvings = 4;
  for (int halvings = 0;; ++halvings) {
    const ZEOTessFaceMesh &a = _Cache->GetFace(first), &b = _Cache->GetFace(second);
    // Faces that can't be meshed count as not separated.
    if (!a.surface || !b.surface) return false;
    if (!ZEOTessDoCross(*a.surface->GetMesh(), *b.surface->GetMesh())) return true;
    if (halvings == mostHalvings) return false;
    for (ZEOFace* face : {&first, &second}) {
      const ZEOKVXTessellateParam& parameters = _Cache->GetParameters(*face);
      // Passes a new object, since `parameters` may refer to the very entry that SetParameters
      // overwrites.
      _Cache->SetParameters(*face, WithSoundSag(parameters.WithSag(0.5 * parameters.GetSag()), *face));
      // If a face is paired with itself, its sag must be halved only once per round.
      if (&first == &second) break;
    }
  }
}

HRESULT ZEOKVXTessBody::GetPairStatuses(std::vector<int>& statuses) const {
  statuses = _PairStatuses;
  return S_OK;
}

void ZEOKVXTessBody::GetCells(ZEOListPtrZEOCell& cells) const {
  if (_Body) return _Body->GetCells(cells);
  cells.RemoveAll();
  ZEOSetOfPtr known;
  // Going by dimension puts the vertices first, whatever the order of the loose cells. An edge
  // shared by two loose faces is reached twice, but `known` lets it in once.
  for (int dimension = 0; dimension <= 3; ++dimension) {
    for (const ZEOCell* loose : _LooseCells) {
      if (loose->GetDimension() < dimension) continue;
      for (ZEOCell* cell : loose->GetCells(dimension)) {
        if (known.Insert(cell) == S_OK) cells.Append(cell);
      }
    }
  }
}

ZEOKVXTessBody* ZEOKVXCreateTessBody(ZEOBody* body, ZEOSoftwareConfiguration*, const ZEOKVXTessellateParam& parameters,
                                     unsigned char, int, QDTessContext) {
  return body ? new ZEOKVXTessBody(body, {}, WithSoundSag(parameters, *body)) : nullptr;
}

ZEOKVXTessBody* ZEOKVXCreateTessBody(const ZEOListPtrZEOCell& cells, const ZEOKVXTessellateParam& parameters) {
  ZEOListPtrZEOCell present = cells;
  present.RemoveNulls();
  // List positions start at 1. The first cell supplies the tolerance for all of them, which is why
  // nulls are removed beforehand.
  return present.Size() > 0 ? new ZEOKVXTessBody(nullptr, present, WithSoundSag(parameters, *present[1])) : nullptr;
}
