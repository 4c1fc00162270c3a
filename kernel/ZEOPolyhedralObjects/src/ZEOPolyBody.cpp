/*
 * Builds and edits a polyhedral body whose vertices, edges, faces and volumes live in the body's
 * own memory and refer to each other by plain pointers. Cells are made first, from vertices up to
 * volumes, and then linked through orbits, which hold curve uses on edges and bounds on volumes. A
 * link between a face and an edge or vertex is recorded on both sides, so the lists have to change
 * together, as they do in AddEdgeUse and FaceAddVertex. New cells and new links reset the
 * certificate in the attributes, so a certificate has to be put after the last edit.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

#include <algorithm>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Cells

ZEOPolyCellOrbit::ZEOPolyCellOrbit(ZEOPolyCell* cell, int location) : _cell(cell), _location(location) {}
ZEOPolyCellOrbit::~ZEOPolyCellOrbit() = default;

// Orbits are constructed in the memory of the body, so their destructors are called by hand and
// the storage is left to the body. The next pointer is read first, since an orbit can't be used
// after its destructor.
ZEOPolyCell::~ZEOPolyCell() {
  while (ZEOPolyCellOrbit* orbit = _firstOrbit) {
    _firstOrbit = orbit->_next;
    orbit->~ZEOPolyCellOrbit();
  }
}

// Appends at the end, so the orbit that MakeEdge or MakeFace creates stays the first one.
// FaceAddEdge and AddOwnCurve rely on this when they use _firstOrbit.
ZEOPolyCellOrbit* ZEOPolyCell::AddOrbit(int location) {
  ZEOPolyCellOrbit** end = &_firstOrbit;
  while (*end) end = &(*end)->_next;
  return *end = new (_body->_memory.Allocate(sizeof(ZEOPolyCellOrbit))) ZEOPolyCellOrbit(this, location);
}

// Keeps one orbit for each location, created on the first request, so asking for a location can
// change the cell. Edges call AddOrbit directly instead, as they may need several orbits with
// location 0.
ZEOPolyCellOrbit* ZEOPolyCell::GetOrbit(int location) {
  for (ZEOPolyCellOrbit* orbit = _firstOrbit; orbit; orbit = orbit->_next) {
    if (orbit->_location == location) return orbit;
  }
  return AddOrbit(location);
}

ZEOPolyVertex::ZEOPolyVertex(ZEOPolyBody* body, int tag) : ZEOPolyCell(body, 0, tag) {}
ZEOPolyVertex::~ZEOPolyVertex() = default;

ZEOPolyFace::ZEOPolyFace(ZEOPolyBody* body, int tag, ZEOIPolySurface* surface)
    : ZEOPolyCell(body, 2, tag), _surface(ZEORef<ZEOIPolySurface>::Share(surface)) {}
ZEOPolyFace::~ZEOPolyFace() = default;

// Finds the cell that a mesh vertex lies on: a vertex, an edge, or the face itself for the rest of
// the mesh. The map is built on demand and serves further calls until FaceChanged resets it.
ZEOPolyCell* ZEOPolyFace::GetCellOfMeshVertex(int vertex) const {
  const ZEOMapOfIntToPtr& cells = _cellsOnMesh.Get([this] {
    ZEOMapOfIntToPtr found;
    const auto insert = [&](int number, ZEOPolyCell* cell) { found.Insert(number, cell); };
    for (const IsolatedVertex& isolated : _vertices) insert(isolated.point->GetVertexId(), isolated.vertex);
    for (const EdgeUse& use : _edges) {
      insert(use.line->GetVertexId(1), use.edge->GetStartVertex());
      insert(use.line->GetVertexId(use.line->GetNbVertices()), use.edge->GetEndVertex());
    }
    // Inserted last, so that vertices aren't replaced by edges that pass them.
    for (const EdgeUse& use : _edges) {
      // The first and last rank are left out, as they belong to the end vertices. For a line over
      // mesh vertices 4, 7 and 9, only 7 is entered for the edge.
      for (int rank = 2; rank < use.line->GetNbVertices(); ++rank) insert(use.line->GetVertexId(rank), use.edge);
    }
    return found;
  });
  ZEOPolyCell* cell = nullptr;
  if (cells.Locate(vertex, cell)) return cell;
  // A number that isn't in the map lies inside the face if the mesh has it; otherwise there is no
  // cell to return.
  return _surface->GetMesh()->HasVertex(vertex) ? const_cast<ZEOPolyFace*>(this) : nullptr;
}

// The body

ZEOPolyBody* ZEOPolyBody::NewNative(unsigned char volumeMode) { return new ZEOPolyBody(1, volumeMode); }
ZEOPolyBody* ZEOPolyBody::New(unsigned char volumeMode) { return new ZEOPolyBody(0, volumeMode); }

ZEOPolyBody::ZEOPolyBody(unsigned char native, unsigned char volumeMode)
    : _attributes(new ZEOPolyBodyAttributes(this)), _native(native), _volumeMode(volumeMode) {}

// The attributes are reference counted and may outlive the body, so their pointer back is cleared;
// GetOpenness tests it. The cells were made with placement new, so nothing else would run their
// destructors.
ZEOPolyBody::~ZEOPolyBody() {
  _attributes->_body = nullptr;
  const auto destroyAll = [](const auto& cells) {
    for (ZEOPolyCell* cell : cells) cell->~ZEOPolyCell();
  };
  destroyAll(_vertices);
  destroyAll(_edges);
  destroyAll(_faces);
  destroyAll(_volumes);
}

HRESULT ZEOPolyBody::GetAttributes(ZEOPolyBodyAttributes*& attributes) const {
  // The caller receives a counted reference of its own and has to release it, which a ZEORef
  // filled through Out() does.
  attributes = ZEORef<ZEOPolyBodyAttributes>(_attributes).Detach();
  return S_OK;
}

// Places the cell in the body's memory, so the vectors hold only pointers and a cell doesn't move
// when they grow. One counter serves all kinds of cells, so a vertex and a face of the same body
// have different tags.
template <class T, class... Arguments>
T* ZEOPolyBody::MakeCell(std::vector<T*>& cells, Arguments... arguments) {
  _attributes->_certificate = 0;
  return cells.emplace_back(new (_memory.Allocate(sizeof(T))) T(this, ++_lastTag, arguments...));
}

// The point is optional. Without it, the vertex gets its points later from the curves and faces
// that are added around it.
ZEOPolyVertex* ZEOPolyBody::MakeVertex(ZEOIPolyPoint* point) {
  ZEOPolyVertex* vertex = MakeCell(_vertices);
  if (point) vertex->_points.push_back(ZEORef<ZEOIPolyPoint>::Share(point));
  return vertex;
}

// Both ends have to belong to this body. The edge gets its first orbit at once, because later
// calls use _firstOrbit without creating it.
ZEOPolyEdge* ZEOPolyBody::MakeEdge(ZEOPolyVertex* start, ZEOPolyVertex* end) {
  if (!Owns(start) || !Owns(end)) return nullptr;
  ZEOPolyEdge* edge = MakeCell(_edges, start, end);
  edge->AddOrbit(0);
  start->_edges.push_back(edge);
  // A closed edge has the same vertex at both ends and is listed there once.
  if (end != start) end->_edges.push_back(edge);
  return edge;
}

// The curve is checked before the edge is made, so a curve that is refused leaves no edge behind.
ZEOPolyEdge* ZEOPolyBody::MakeEdge(ZEOIPolyCurve* curve, ZEOPolyVertex* start, ZEOPolyVertex* end) {
  if (!curve || curve->GetNbVertices() < 2) return nullptr;
  ZEOPolyEdge* edge = MakeEdge(start, end);
  if (edge) AddOwnCurve(edge, curve);
  return edge;
}

// A surface without a mesh is refused, which is why other code can use the mesh of a face without
// testing it.
ZEOPolyFace* ZEOPolyBody::MakeFace(ZEOIPolySurface* surface) {
  ZEOIPolyMesh* mesh = surface ? surface->GetMesh() : nullptr;
  if (!mesh) return nullptr;
  if (auto* compact = dynamic_cast<ZEOPolyCompactMeshConst*>(mesh)) compact->Finalize();
  ZEOPolyFace* face = MakeCell(_faces, surface);
  face->AddOrbit(0);
  return face;
}

// Returns null for a body that isn't in volume mode, so callers have to be sure of the mode or
// test the result. Making a volume also sets the domain attribute of dimension 3.
ZEOPolyVolume* ZEOPolyBody::MakeVolume() {
  if (!_volumeMode) return nullptr;
  _attributes->SetDomainAttribute(3, 1);
  return MakeCell(_volumes);
}

// Curves of edges

void ZEOPolyBody::AddOwnCurve(ZEOPolyEdge* edge, ZEOIPolyCurve* curve) {
  // A null face orbit marks the curve as the edge's own, in the same list that holds the uses by
  // faces.
  edge->_firstOrbit->_curves.push_back({ZEORef<ZEOIPolyCurve>::Share(curve), nullptr});
  // Gives the end vertex a point that refers to the curve and rank. It is skipped if the vertex
  // has it already, as when the same curve is added twice.
  const auto addEnd = [curve](ZEOPolyVertex* vertex, int rank) {
    const bool isThere = std::any_of(vertex->_points.begin(), vertex->_points.end(), [&](const auto& point) {
      const ZEOPolyCurveVertex* end = point->CastToCurveVertex();
      return end && end->GetCurve() == curve && end->GetRank() == rank;
    });
    if (!isThere) vertex->_points.push_back(ZEORef<ZEOIPolyPoint>(ZEOPolyCurveVertex::New(curve, rank)));
  };
  // Ranks count from 1, so a curve with 5 vertices puts rank 1 at the start and rank 5 at the end.
  addEnd(edge->_start, 1);
  addEnd(edge->_end, curve->GetNbVertices());
}

namespace {

// Returns the sum of squared distances between corresponding positions on two curves, the second one in its own or in
// the opposite direction.
double GetMisfit(const ZEOIPolyCurve& first, const ZEOIPolyCurve& second, bool reversed) {
  const int last = first.GetNbVertices() - 1, lastOfSecond = second.GetNbVertices() - 1;
  double sum = 0;
  for (int k = 0; k <= last; ++k) {
    // Maps ranks of the first curve to the second in proportion, rounded to the nearest. With 4
    // and 6 vertices, last is 3 and lastOfSecond is 5, so k = 0, 1, 2, 3 gives steps 0, 2, 3, 5.
    // The product is taken in 64 bits because it can exceed an int. The first curve needs at least
    // two vertices, or this would divide by zero.
    const int step = static_cast<int>((static_cast<long long>(k) * lastOfSecond + last / 2) / last);
    ZEOMathPoint a, b;
    first.GetVertexPosition(k + 1, a);
    second.GetVertexPosition((reversed ? lastOfSecond - step : step) + 1, b);
    sum += a.SquareDistanceTo(b);
  }
  return sum;
}

// Returns whether two open curves start at the same position and end at the same position, as almost all curves of one
// edge do.
bool HaveSameEnds(const ZEOIPolyCurve& first, const ZEOIPolyCurve& second) {
  ZEOMathPoint start, end, otherStart, otherEnd;
  first.GetVertexPosition(1, start);
  first.GetVertexPosition(first.GetNbVertices(), end);
  second.GetVertexPosition(1, otherStart);
  second.GetVertexPosition(second.GetNbVertices(), otherEnd);
  // A closed curve gives false, since equal ends don't tell its direction. The comparison is
  // exact; ends that differ by rounding only lead to the slower GetMisfit.
  return start != end && start == otherStart && end == otherEnd;
}

// Returns the line, or a reversed copy if it runs against `direction`, the curve that defines the direction of an edge.
ZEORef<ZEOPolySurfaceVertexLine> RunAlong(const ZEOIPolyCurve* direction, ZEOPolySurfaceVertexLine* line) {
  // Without a direction the line is taken as it is and sets the direction itself. A tie also keeps
  // the line, so a copy is made only if reversing fits strictly better.
  if (!direction || HaveSameEnds(*direction, *line) ||
      GetMisfit(*direction, *line, false) <= GetMisfit(*direction, *line, true)) {
    return ZEORef<ZEOPolySurfaceVertexLine>::Share(line);
  }
  // The given line stays unchanged. The copy lists the same mesh vertices backwards, 4, 7, 9 as 9,
  // 7, 4, and takes over the mathematical support if there is one.
  ZEORef<ZEOPolySurfaceVertexLine> reversed(ZEOPolySurfaceVertexLine::New(line->GetMesh()));
  for (int rank = line->GetNbVertices(); rank >= 1; --rank) reversed->Append(line->GetVertexId(rank));
  ZEORef<ZEOPolyMathCurveSupport> support;
  if (line->GetMathSupport(support.Out()) == S_OK) reversed->SetMathSupport(support.Get());
  return reversed;
}

}  // namespace

// Adds the use to the first orbit of the edge. The qualifier becomes the location of the orbit on
// the face, and a null edge is passed on for AddEdgeUse to refuse.
HRESULT ZEOPolyBody::FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, int qualifier) {
  if (qualifier != 0 && qualifier != 3) return E_FAIL;
  return AddEdgeUse(face, edge, line, qualifier, edge ? edge->_firstOrbit : nullptr);
}

// Puts the use into the orbit where the partner already borders the edge. Without a partner, or if
// the partner has no use on this edge, the search ends with null and the use gets an orbit of its
// own.
HRESULT ZEOPolyBody::FaceAddEdge(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line,
                                 ZEOPolyFace* partner) {
  if (!Owns(edge) || (partner && !Owns(partner))) return E_FAIL;
  ZEOPolyCellOrbit* orbit = partner ? edge->_firstOrbit : nullptr;
  // Own curves of the edge have no face orbit, so that is tested first.
  const auto borders = [partner](const ZEOPolyCellOrbit::Curve& use) {
    return use.faceOrbit && use.faceOrbit->GetCell() == partner;
  };
  while (orbit && std::none_of(orbit->_curves.begin(), orbit->_curves.end(), borders)) orbit = orbit->_next;
  return AddEdgeUse(face, edge, line, 0, orbit);
}

// Without `edgeOrbit`, the use gets a new orbit.
HRESULT ZEOPolyBody::AddEdgeUse(ZEOPolyFace* face, ZEOPolyEdge* edge, ZEOIPolySurfaceVertexLine* line, int location,
                                ZEOPolyCellOrbit* edgeOrbit) {
  ZEOPolySurfaceVertexLine* given = line ? line->CastToSurfaceVertexLine() : nullptr;
  // Everything is checked before the first change, so a failed call leaves the body as it was.
  if (!Owns(face) || !Owns(edge) || !given || given->GetNbVertices() < 2) return E_FAIL;

  // The first curve found on the edge, whether its own or the line of a face, sets the direction
  // for later ones. Rank 1 then lies at the start vertex for each use. On an edge without curves,
  // the line has to run from start to end already.
  const ZEOIPolyCurve* direction = nullptr;
  for (ZEOPolyCellOrbit* orbit = edge->_firstOrbit; orbit && !direction; orbit = orbit->_next) {
    if (!orbit->_curves.empty()) direction = orbit->_curves.front().curve.Get();
  }
  ZEORef<ZEOPolySurfaceVertexLine> along = RunAlong(direction, given);

  if (!edgeOrbit) edgeOrbit = edge->AddOrbit(0);
  edgeOrbit->_curves.push_back({ZEORef<ZEOIPolyCurve>::Share(along.Get()), face->GetOrbit(location)});
  // The ends are entered while the face doesn't list the edge yet. At a closed edge, the second
  // call still finds the entry that the first one put at the back of the vertex's list.
  AddEdgeEnd(face, edge->_start, along.Get(), 1);
  AddEdgeEnd(face, edge->_end, along.Get(), along->GetNbVertices());
  // The line is moved into the list, so this has to follow its last use.
  face->_edges.push_back({edge, std::move(along)});
  FaceChanged(face);
  return S_OK;
}

// Vertices of faces

// Returns the entry of a face at a vertex, or null if the face doesn't contain the vertex.
ZEOPolyVertex::FaceUse* ZEOPolyBody::FindUse(ZEOPolyVertex* vertex, const ZEOPolyFace* face) {
  // Besides saving a search, this finds an entry made for an edge that the face doesn't list yet,
  // which the search of the face below would miss.
  if (!vertex->_faces.empty() && vertex->_faces.back().face == face) return &vertex->_faces.back();
  // At a vertex with many faces it is faster to search the face, which lists all its cells except the one being added.
  if (face->_edges.size() + face->_vertices.size() < vertex->_faces.size()) {
    const auto endsHere = [vertex](const auto& use) {
      return use.edge->GetStartVertex() == vertex || use.edge->GetEndVertex() == vertex;
    };
    const auto isHere = [vertex](const auto& isolated) { return isolated.vertex == vertex; };
    if (std::none_of(face->_edges.begin(), face->_edges.end(), endsHere) &&
        std::none_of(face->_vertices.begin(), face->_vertices.end(), isHere)) {
      return nullptr;
    }
  }
  const auto use =
      std::find_if(vertex->_faces.rbegin(), vertex->_faces.rend(), [face](const auto& u) { return u.face == face; });
  // The pointer refers into the vector and holds only until an entry is added to or removed from
  // the vertex's faces.
  return use == vertex->_faces.rend() ? nullptr : &*use;
}

// Called for each end of an edge of the face. The vertex receives a point for each mesh vertex where edges end.
void ZEOPolyBody::AddEdgeEnd(ZEOPolyFace* face, ZEOPolyVertex* vertex, ZEOPolySurfaceVertexLine* line, int rank) {
  const int number = line->GetVertexId(rank);
  const ZEOPolyVertex::FaceUse* use = FindUse(vertex, face);
  if (use) {
    // A vertex where an edge of the face ends is no longer isolated, so it leaves that list but
    // keeps its entry for the face.
    std::erase_if(face->_vertices, [vertex](const auto& isolated) { return isolated.vertex == vertex; });
    const auto isSame = [&](const auto& point) {
      const ZEOPolySurfaceVertex* known = point->CastToSurfaceVertex();
      return known && known->GetVertexId() == number && known->GetMesh() == line->GetMesh();
    };
    // Edges that end at the same mesh vertex share one point. If a face reaches the vertex at mesh
    // vertices 4 and 9, as at the two sides of a seam, there is a point for each.
    if (isSame(use->point) || std::any_of(vertex->_points.begin(), vertex->_points.end(), isSame)) return;
  }
  ZEORef<ZEOPolySurfaceVertex> point(ZEOPolySurfaceVertex::New(line->GetMesh(), number));
  vertex->_points.push_back(ZEORef<ZEOIPolyPoint>::Share(point.Get()));
  // A face is entered once for each vertex, with the first point found; further mesh vertices only
  // add points.
  if (!use) vertex->_faces.push_back({face, std::move(point)});
}

// Returns S_FALSE and changes nothing if the face already has the vertex, be it isolated or at the
// end of an edge. In the opposite order, AddEdgeEnd takes the vertex off the isolated list.
HRESULT ZEOPolyBody::FaceAddVertex(ZEOPolyFace* face, ZEOPolyVertex* vertex, ZEOPolySurfaceVertex* point) {
  if (!Owns(face) || !Owns(vertex) || !point) return E_FAIL;
  if (FindUse(vertex, face)) return S_FALSE;
  const ZEORef<ZEOPolySurfaceVertex> shared = ZEORef<ZEOPolySurfaceVertex>::Share(point);
  vertex->_points.push_back(ZEORef<ZEOIPolyPoint>::Share(point));
  vertex->_faces.push_back({face, shared});
  face->_vertices.push_back({vertex, shared});
  FaceChanged(face);
  return S_OK;
}

// The line is checked before the edge is made, so a null or too short line leaves no unused edge.
// It has to run from start to end, as the new edge has no curve to align it with.
ZEOPolyEdge* ZEOPolyBody::MakeFaceEdge(ZEOPolyFace* face, ZEOIPolySurfaceVertexLine* line, ZEOPolyVertex* start,
                                       ZEOPolyVertex* end) {
  if (!Owns(face) || !line || line->GetNbVertices() < 2) return nullptr;
  ZEOPolyEdge* edge = MakeEdge(start, end);
  if (edge) FaceAddEdge(face, edge, line, 0);
  return edge;
}

ZEOPolyVertex* ZEOPolyBody::MakeFaceVertex(ZEOPolyFace* face, ZEOPolySurfaceVertex* point) {
  if (!Owns(face) || !point) return nullptr;
  ZEOPolyVertex* vertex = MakeVertex();
  FaceAddVertex(face, vertex, point);
  return vertex;
}

// Has to follow each change to the edges or vertices of a face, or GetCellOfMeshVertex would go on
// answering from the old map.
void ZEOPolyBody::FaceChanged(ZEOPolyFace* face) {
  face->_cellsOnMesh.Reset();
  _attributes->_certificate = 0;
}

// Volumes

HRESULT ZEOPolyBody::VolumeAddFace(ZEOPolyVolume* volume, ZEOPolyFace* face, int orientation, int qualifier) {
  if (!Owns(volume) || !Owns(face) || qualifier < 0 || qualifier > 3) return E_FAIL;
  // The qualifier selects the orbit of the volume. For qualifier 3 the given orientation is
  // ignored and 1 is stored, as for edges and vertices.
  AddBound(volume, face, qualifier == 3 ? 1 : orientation, qualifier);
  // A face can be bound to the same volume more than once, for example with both orientations, but
  // it lists the volume once.
  if (std::find(face->_volumes.begin(), face->_volumes.end(), volume) == face->_volumes.end()) {
    face->_volumes.push_back(volume);
  }
  return S_OK;
}

// The optional curve is checked before anything changes. Unlike a face, the edge gets no pointer
// back to the volume.
HRESULT ZEOPolyBody::VolumeAddEdge(ZEOPolyVolume* volume, ZEOPolyEdge* edge, ZEOIPolyCurve* curve) {
  if (!Owns(volume) || !Owns(edge) || (curve && curve->GetNbVertices() < 2)) return E_FAIL;
  if (curve) AddOwnCurve(edge, curve);
  AddBound(volume, edge, 1, 3);
  return S_OK;
}

HRESULT ZEOPolyBody::VolumeAddVertex(ZEOPolyVolume* volume, ZEOPolyVertex* vertex, ZEOIPolyPoint* point) {
  if (!Owns(volume) || !Owns(vertex)) return E_FAIL;
  if (point) vertex->_points.push_back(ZEORef<ZEOIPolyPoint>::Share(point));
  AddBound(volume, vertex, 1, 3);
  return S_OK;
}

// Keeps cells of higher dimension in front.
void ZEOPolyBody::AddBound(ZEOPolyVolume* volume, ZEOPolyCell* cell, int orientation, int location) {
  std::vector<ZEOPolyCellOrbit::Bound>& bounds = volume->GetOrbit(location)->_bounds;
  // Walks back over cells of lower dimension only, so cells of equal dimension keep the order they
  // were added in. With dimensions 2, 2, 1, 0 in the list, a new edge goes between 1 and 0.
  auto place = bounds.end();
  while (place != bounds.begin() && place[-1].cell->GetDimension() < cell->GetDimension()) --place;
  bounds.insert(place, {cell, orientation});
  _attributes->_certificate = 0;
}

namespace {

HRESULT ExpectOnly(ZEOPolyBody* body, int dimension) {
  if (!body) return E_FAIL;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body->GetAttributes(attributes.Out());
  // Clears the other dimensions too, so the last call decides. For dimension 2 the attributes
  // become 0, 0, 1, 0.
  for (int k = 0; k <= 3; ++k) attributes->SetDomainAttribute(k, k == dimension);
  return S_OK;
}

}  // namespace

HRESULT Poly::SetPointType(ZEOPolyBody* body) { return ExpectOnly(body, 0); }
HRESULT Poly::SetWireType(ZEOPolyBody* body) { return ExpectOnly(body, 1); }
HRESULT Poly::SetSkinType(ZEOPolyBody* body) { return ExpectOnly(body, 2); }
HRESULT Poly::SetSolidType(ZEOPolyBody* body) { return ExpectOnly(body, 3); }

ZEOPolyVertex* Poly::MakeVertex(ZEOPolyBody* body, const ZEOMathPoint& position) {
  if (!body) return nullptr;
  // The vertex takes its own share of the point, so this reference can end with the call.
  const ZEORef<ZEOPolyPoint> point(ZEOPolyPoint::New(position));
  return body->MakeVertex(point.Get());
}
