/*
 * Turns the body that contains all areas into the operator's result, either a surface of the kept
 * areas or wires along the iso-curves. BuildFullAreas must run first, since it makes that body and
 * records which faces meet at each edge. The chosen mode then sorts faces or edges, reports them
 * to the journal and sets the result, and the edges of each curve are chained for the queries at
 * the end. Area k lies below iso-value k and area k + 1 above it, so curve k runs between them;
 * frozen faces have an area number of their own.
 */
#include <algorithm>
#include <deque>
#include <set>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMIsoCurvesTopExt.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "orm/src/OrmTraces.h"

// Makes the result, its lists and its journal from the body of all areas.

namespace {

// Journal entries without a number get no info, so 0 can't be passed on as one.
ZEOKVXJournalInfo* MakeInfo(int number) { return number != 0 ? new ZEOKVXJournalInfo(number) : nullptr; }

}  // namespace

HRESULT ZEOQDPolyORMIsoCurvesTopExt::BuildResult() {
  ZEOQDPolyWorkingObjects working;
  HRESULT code = BuildFullAreas();
  // The full body is a temporary object of this run, unless it is released below because it became
  // the result.
  working.Add(_FullAreas);
  // A negative answer stops the run before the result is made.
  if (SetProgressionValue(95) < 0) return E_FAIL;
  if (code >= 0) code = options.isInWireMode ? BuildWireResult() : BuildAreasResult();
  ZEOBody* result = GetResult();
  // BuildAreasResult returns the full body itself if all faces are kept. It must then outlive the
  // working objects.
  if (result == _FullAreas) working.Release(_FullAreas);
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (result && folder && IsDebugging()) {
    ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(folder, "visu_FinalResult_Surf.poly", result,
                                                        GetSoftwareConfiguration());
  }
  return code;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::BuildFullAreas() {
  // Maps the cells of the polyhedral body to those of the new one.
  ZEOMapOfPtrToPtr imageOf;
  if (GenerateBodyPH(_PolyBody.Get(), _KeyOfPolyFace, _FullAreas, _KeyOfFace, &imageOf) < 0) {
    Trace() << "FAILED to generate the intermediate BodyPH with all the areas\n";
    return E_FAIL;
  }
  // The origins were stored under cells of the polyhedral body but are looked up by cells of the
  // new one. The old map is emptied before it is refilled, so that the two kinds of key don't mix;
  // cells without an image are dropped.
  for (const auto& [cell, origins] : std::exchange(_OriginsOf, {})) {
    if (const void* image = imageOf.Get(cell)) _OriginsOf[image] = origins;
  }
  CollectFacesOfEdges();
  // Curve k has its edges at position k - 1, also if it stays empty.
  _EdgesOfCurve.resize(options.isoValues.Size());
  return S_OK;
}

// The faces are reached through their shells, because the orientation of an edge depends on that
// of the face in its shell.
void ZEOQDPolyORMIsoCurvesTopExt::CollectFacesOfEdges() {
  for (const ZEODomain* shell : _FullAreas->GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      for (ZEODomain* domain : face->GetDomains()) {
        if (!ZEOKVXCast<ZEOLoop>(domain)) continue;
        for (const auto& [edge, side] : domain->GetOrientedCells<ZEOEdge>()) {
          // The stored orientation is that of the edge seen from the shell: a side of 1 in a face
          // that is reversed in the shell becomes -1. A face that uses an edge twice is entered
          // twice.
          _FacesOfEdge[edge].push_back({face, static_cast<short>(orientation == 1 ? side : -side)});
        }
      }
    }
  }
  for (ZEOCell* cell : _FullAreas->GetCells(1)) {
    auto* edge = static_cast<ZEOEdge*>(cell);
    _Edges.Append(edge);
    ++_NbEdgesAt[edge->GetStartVertex()];
    // A closed edge has one vertex and counts there once. EdgeChainer ends chains by these
    // numbers, which cover all edges of the body and not only those of curves.
    if (edge->GetEndVertex() != edge->GetStartVertex()) ++_NbEdgesAt[edge->GetEndVertex()];
  }
}

// Frozen faces follow their own option. If the areas are defaulted, the surface mode keeps all
// others and the wire mode none.
bool ZEOQDPolyORMIsoCurvesTopExt::IsKept(int area) const {
  if (area == FrozenArea) return !_Common.ignoresFrozenElements;
  if (AreAreasDefaulted()) return !options.isInWireMode;
  // The first two tests also guard the access to areasToKeep, which has nothing to offer for area
  // 0 or without iso-values.
  return area == 0 || options.isoValues.Size() == 0 || options.areasToKeep[area] != 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Journal

ZEOListPtrZEOGeometry ZEOQDPolyORMIsoCurvesTopExt::GetOriginFaces(const std::vector<FaceAtEdge>& around) const {
  ZEOListPtrZEOGeometry origins, faces;
  int former = 0;
  for (const FaceAtEdge& use : around) {
    const int group = GetKey(use.face).group;
    // Group 0 stands for no origin. A group is skipped if the face before it had the same one, so
    // groups 3, 3, 5 give the faces of 3 once and then those of 5.
    if (group != 0 && group != former && _Mesh->GetFacesOfGroup(group, faces) == S_OK) origins.Append(faces);
    former = group;
  }
  return origins;
}

// The origins must be known even if no journal is kept; a missing entry fails in both cases.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::ReportBorderEdge(ZEOEdge* edge) {
  const auto origins = _OriginsOf.find(edge);
  if (origins == _OriginsOf.end()) {
    Trace() << "ERROR : a border-edge has no origin in the map\n";
    return E_FAIL;
  }
  return GetWorkingJournal() ? ReportBorderCell(edge, origins->second) : S_OK;
}

// Needs a working journal, which the callers check. A cell with origins is reported as their
// modification, one without as a creation.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::ReportBorderCell(ZEOCell* cell, const ZEOListPtrZEOGeometry& origins) {
  ZEOListPtrZEOGeometry cells;
  if (RetrieveOriginCellsForJournal(origins, cells) < 0) return E_FAIL;
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (cells.Size() > 0) return journal->Report(ZEOKVXJournal::Modification, cells, {cell});
  return journal->ReportCreation(cells, cell);
}

// The journal only names faces of the origin body, and cells on its border.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::RetrieveOriginCellsForJournal(const ZEOListPtrZEOGeometry& origins,
                                                                   ZEOListPtrZEOGeometry& cells) const {
  // Without an origin body the list stays empty, so the cell is reported as a creation and not as
  // an error.
  if (!GetOriginBody()) return S_FALSE;
  const ZEOBody& body = *GetOriginBody();
  for (ZEOGeometry* origin : origins) {
    auto* cell = static_cast<ZEOCell*>(origin);
    HRESULT code = S_OK;
    // Vertices and inner edges can't be named in the journal, so they are replaced by nearby cells
    // that can. Border edges and faces are taken as they are.
    if (cell->GetDimension() == 0) {
      code = AppendCellsAround(*cell, cells);
    } else if (cell->GetDimension() == 1 && !cell->IsOnBorder(body)) {
      code = AppendFacesAround(*cell, "CASE3", cells);
    } else {
      cells.Append(cell);
    }
    if (code < 0) return E_FAIL;
  }
  return S_OK;
}

// Appends the border edges at the vertex or, if it lies inside the body, the faces around it.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::AppendCellsAround(const ZEOCell& vertex, ZEOListPtrZEOGeometry& cells) const {
  const ZEOBody& body = *GetOriginBody();
  ZEOListPtrZEOCell edges;
  vertex.GetBoundedCells(body, edges, 1);
  const int nbFormer = cells.Size();
  for (ZEOCell* edge : edges) {
    if (edge->IsOnBorder(body)) cells.Append(edge);
  }
  // Nothing was added, so no edge at this vertex is on the border and the faces have to stand in.
  if (cells.Size() == nbFormer) {
    for (const ZEOCell* edge : edges) {
      if (AppendFacesAround(*edge, "CASE4", cells) < 0) return E_FAIL;
    }
  }
  // Neighbouring edges share a face: an inner vertex with four edges and four faces gives eight
  // entries, of which four stay.
  cells.RemoveDuplicates();
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::AppendFacesAround(const ZEOCell& edge, const char* text,
                                                       ZEOListPtrZEOGeometry& cells) const {
  ZEOListPtrZEOCell faces;
  edge.GetBoundedCells(*GetOriginBody(), faces, 2);
  // An edge inside the origin body must have exactly two faces; fewer is refused as well as more.
  if (faces.Size() != 2) {
    Trace() << "ERROR : more than two faces around a non-border edge [" << text << "], nb faces : " << faces.Size()
            << "\n";
    return E_FAIL;
  }
  return cells.Append(faces);
}

// ---------------------------------------------------------------------------------------------------------------------
// Areas

HRESULT ZEOQDPolyORMIsoCurvesTopExt::BuildAreasResult() {
  if (IsDebugging()) Trace() << "Surfacic mode\n";
  // n iso-values make n + 1 areas, and the last slot is for frozen faces. With three values, areas
  // 1 to 4 use slots 0 to 3 and frozen faces slot 4. Area 0 shares the first slot with area 1.
  std::vector<ZEOListPtrZEOFace> facesOfArea(options.isoValues.Size() + 2);
  ZEOQDPolyOrientedCells kept;
  int nbFaces = 0;
  for (const ZEODomain* shell : _FullAreas->GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells<ZEOFace>()) {
      ++nbFaces;
      const int area = GetKey(face).area;
      if (!IsKept(area)) continue;
      // The orientation in the shell is kept, so that a new body has its faces turned the same
      // way.
      kept.Append(*face, orientation);
      (area == FrozenArea ? facesOfArea.back() : facesOfArea[std::max(area, 1) - 1]).Append(face);
      if (ReportFace(face) < 0) return E_FAIL;
    }
  }
  Trace() << "Initial nb Faces = " << nbFaces << "\nNb faces to keep = " << kept.Size() << "\n";
  // Has to run before ChainIsoCurveEdges, since ReportInnerEdge fills the edge lists of the
  // curves.
  for (ZEOEdge* edge : _Edges) {
    if (ReportInnerEdge(edge, _FacesOfEdge[edge]) < 0) {
      Trace() << "ERROR while building the result from the body containing all the areas.\n";
      return E_FAIL;
    }
  }
  // Empty areas get an entry too, or the numbers of the later ones would shift in the queries.
  for (const ZEOListPtrZEOFace& faces : facesOfArea) GroupFaces(faces, _Areas.emplace_back());
  if (ChainIsoCurveEdges() < 0) return E_FAIL;
  if (IsDebugging()) DisplayGroups();

  // An empty result is a success with no body set.
  if (kept.Size() == 0) {
    Trace() << "WARNING : empty result, the result will be NULL.\n";
    return S_OK;
  }
  // With all faces kept, the full body is used directly and no copy is needed.
  ZEOBody* result = kept.Size() == nbFaces ? _FullAreas : CreateBodyFromListOfCells(kept);
  SetResult(result);
  return result ? S_OK : E_FAIL;
}

// A face with origins is a modification of them, any other a creation. The area goes along as the
// info number, so area 0 has none.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::ReportFace(ZEOFace* face) {
  const FaceKey key = GetKey(face);
  ZEOListPtrZEOGeometry origins;
  if (key.group != 0 && _Mesh->GetFacesOfGroup(key.group, origins) < 0) return E_FAIL;
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    if (origins.Size() > 0) {
      journal->Report(ZEOKVXJournal::Modification, origins, {face}, MakeInfo(key.area));
    } else {
      journal->ReportCreation(origins, face, MakeInfo(key.area));
    }
  }
  // Done with or without a journal, since it concerns the face itself.
  return AddCanonicityToFace(face, origins);
}

// Returns the faces with the lowest and the highest area around an edge: a curve runs between them. Frozen faces only
// count if fewer than two others meet there.
std::array<ZEOQDPolyORMIsoCurvesTopExt::FaceAtEdge, 2> ZEOQDPolyORMIsoCurvesTopExt::GetSides(
    const std::vector<FaceAtEdge>& around) const {
  const auto getArea = [this](const FaceAtEdge& use) { return GetKey(use.face).area; };
  std::vector<FaceAtEdge> sides;
  std::ranges::copy_if(around, std::back_inserter(sides),
                       [&](const FaceAtEdge& use) { return getArea(use) != FrozenArea; });
  // Both callers make sure that at least two faces meet here, so the list isn't empty. Faces of
  // areas 2 and 3 and a frozen one give 2 and 3; area 2 and a frozen one give these two. Callers
  // test the lower side for FrozenArea.
  const auto [lower, higher] = std::ranges::minmax_element(sides.size() < 2 ? around : sides, {}, getArea);
  return {*lower, *higher};
}

// Collects the edges of iso-curves between kept and removed areas, and reports new edges on the border of the result.
HRESULT ZEOQDPolyORMIsoCurvesTopExt::ReportInnerEdge(ZEOEdge* edge, const std::vector<FaceAtEdge>& around) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  const int nbValues = options.isoValues.Size();
  if (edge->IsOnBorder(*_FullAreas)) {
    if (around.size() != 1) {
      Trace() << "ERROR : a border edge with more than one face or 0 face\n";
      return E_FAIL;
    }
    // A border edge matters only if its single face stays in the result.
    return journal && IsKept(GetKey(around[0].face).area) ? ReportBorderEdge(edge) : S_OK;
  }
  // Such an edge is passed over here, while AddWireEdge treats it as an error.
  if (around.size() < 2) {
    if (IsDebugging()) {
      Trace() << "ERROR : an edge has less than 2 face(s) around it but is not on a border of the model.\n";
    }
    return S_OK;
  }
  if (around.size() > 2) Trace() << "WARNING : non-manifold edge in the result.\n";
  const auto [lower, higher] = GetSides(around);
  const int area = GetKey(lower.face).area, other = GetKey(higher.face).area;
  // No curve runs inside an area.
  if (area == other) return S_OK;
  bool isNew = false;
  if (area != FrozenArea) {
    // An edge between two groups existed before and isn't new. If both areas are kept or both
    // removed, the curve is no border of the result. With area 2 kept and 3 removed, the edge
    // joins curve 2, at position 1.
    if (GetKey(lower.face).group != GetKey(higher.face).group || IsKept(area) == IsKept(area + 1)) return S_OK;
    _EdgesOfCurve[area - 1].Append(edge);
    isNew = true;
  } else if (_Common.ignoresFrozenElements) {
    // Ignored frozen faces are missing from the result, so the edge is a new border wherever the
    // other face stays.
    isNew = nbValues == 0 || IsKept(other);
  } else {
    // Here the frozen faces stay, so the edge is a border only if the other area is removed.
    isNew = nbValues > 0 && !IsKept(other);
  }
  if (isNew && journal) {
    // Curve edges carry the number of their iso-value; edges along frozen faces carry none.
    journal->ReportCreation(GetOriginFaces(around), edge, area != FrozenArea ? MakeInfo(area) : nullptr);
  }
  return S_OK;
}

// Groups the faces that are connected by edges with exactly two faces. The groups follow each other in the list.
void ZEOQDPolyORMIsoCurvesTopExt::GroupFaces(const ZEOListPtrZEOFace& faces, Group& group) const {
  ZEOSetOfPtr placed;
  for (ZEOFace* seed : faces) {
    if (placed.Insert(seed) != S_OK) continue;
    group.faces.Append(seed);
    // The seed has just been added, so the size is its rank. Groups of 5 and 3 faces start at 1
    // and 6.
    group.starts.Append(group.faces.Size());
    // The list is also the queue: faces added in the loop raise the size, and the loop goes on
    // until no neighbour is left.
    for (int k = group.faces.Size(); k <= group.faces.Size(); ++k) {
      const int area = GetKey(group.faces[k]).area;
      for (const ZEOCell* edge : group.faces[k]->GetCells(1)) {
        const std::vector<FaceAtEdge>& around = _FacesOfEdge.at(edge);
        // Border edges and edges with more than two faces connect nothing.
        if (around.size() != 2) continue;
        for (const FaceAtEdge& use : around) {
          // The area is compared because areas 0 and 1 share a list, and because the other face
          // may belong to an area that isn't kept.
          if (GetKey(use.face).area == area && placed.Insert(use.face) == S_OK) group.faces.Append(use.face);
        }
      }
    }
  }
}

void ZEOQDPolyORMIsoCurvesTopExt::DisplayGroups() const {
  const auto display = [](const auto& cells, const ZEORawCollint& starts, const char* name) {
    Trace() << " : " << cells.Size() << " " << name;
    if (cells.Size() == 0) return;
    Trace() << "s. Nb Groups : " << starts.Size() << "\nDisplay of the groups of " << name << "s : ";
    int group = 0;
    for (int k = 1; k <= cells.Size(); ++k) {
      // A heading is printed when the rank reaches the start of the next group.
      if (starts.Get(group + 1) == k) Trace() << "\nGrp " << ++group << " : ";
      Trace() << cells[k]->GetTag() << " | ";
    }
  };
  Trace() << "Nb Faces per area :";
  for (std::size_t k = 0; k < _Areas.size(); ++k) {
    Trace() << "\n\nArea : " << static_cast<int>(k) + 1;
    display(_Areas[k].faces, _Areas[k].starts, "face");
  }
  Trace() << "\nNb Edges per isoValue :";
  for (std::size_t k = 0; k < _Curves.size(); ++k) {
    Trace() << "\n\nIsoValue : " << static_cast<int>(k) + 1;
    display(_Curves[k].edges, _Curves[k].starts, "edge");
  }
  Trace() << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Chains

HRESULT ZEOQDPolyORMIsoCurvesTopExt::ChainIsoCurveEdges() {
  for (int rank = 1; rank <= options.isoValues.Size(); ++rank) {
    // Added before the curve may be skipped, so that curve k stays at position k - 1.
    Curve& curve = _Curves.emplace_back();
    // In surface mode, a curve with both sides removed has no edges in the result.
    if (!options.isInWireMode && !IsKept(rank) && !IsKept(rank + 1)) continue;
    const ZEOListPtrZEOEdge& edges = _EdgesOfCurve[rank - 1];
    // Each chain is seen from the face above the iso-value, or otherwise from a frozen one.
    for (const ZEOEdge* edge : edges) {
      const auto isBeside = [&](const FaceAtEdge& use) {
        return GetKey(use.face).area == rank + 1 || GetKey(use.face).area == FrozenArea;
      };
      // ChainEdges relies on this check: it uses the face it finds without testing for a missing
      // one.
      if (std::ranges::any_of(_FacesOfEdge.at(edge), isBeside)) continue;
      Trace() << "ERROR : an edge associated to an isoValue as not face around it of each area\n";
      return E_FAIL;
    }
    ChainEdges(edges, rank, curve);
  }
  return S_OK;
}

namespace {

// Puts edges into chains, which end where they close, or where three edges meet.
class EdgeChainer {
 public:
  // Both arguments are kept by reference and must outlive the chainer. Ranks start at 1, hence the
  // extra entry for the placed ones.
  EdgeChainer(const ZEOListPtrZEOEdge& edges, const std::map<const ZEOVertex*, int>& nbEdgesAt)
      : _Edges(edges), _NbEdgesAt(nbEdgesAt), _IsPlaced(edges.Size() + 1) {
    for (int k = 1; k <= edges.Size(); ++k) {
      _OpenAt[edges[k]->GetStartVertex()].insert(k);
      _OpenAt[edges[k]->GetEndVertex()].insert(k);
    }
  }

  bool IsPlaced(int k) const { return _IsPlaced[k]; }

  // Returns the chain around the edge with the rank `seed`, which runs along the chain (1) or against it. The chain is
  // extended at both ends, each time by the first edge in the list that fits.
  std::deque<ZEOEdge*> Grow(int seed, short orientation) {
    // The seed is closed first, or it would be found again at its own ends.
    Place(seed);
    std::deque<ZEOEdge*> chain = {_Edges[seed]};
    const ZEOVertex *start = _Edges[seed]->GetStartVertex(), *end = _Edges[seed]->GetEndVertex();
    // A closed edge is a chain by itself.
    if (start == end) return chain;
    // Against the edge's direction the ends change places, so that adding at the back always
    // follows the chain.
    if (orientation != 1) std::swap(start, end);
    start = EndIfCrossing(start);
    end = EndIfCrossing(end);
    while (start || end) {
      // The lower rank goes first, whichever end it is at, so the result depends on the order of
      // the list and not on addresses.
      const int atStart = GetNext(start), atEnd = GetNext(end), next = std::min(atStart, atEnd);
      // Neither end has an open edge left.
      if (next > _Edges.Size()) break;
      Place(next);
      if (next == atEnd) {
        chain.push_back(_Edges[next]);
        // One edge fits both ends, so it closes the loop. For edges a-b, b-c, c-a from seed 1,
        // edge 2 is added at the back, then edge 3 fits at a and at c and ends the chain.
        if (atStart == atEnd) break;
        end = EndIfCrossing(GetOther(*_Edges[next], end));
      } else {
        chain.push_front(_Edges[next]);
        start = EndIfCrossing(GetOther(*_Edges[next], start));
      }
    }
    return chain;
  }

 private:
  // An edge is listed at both its vertices and must leave both, or the other end could take it
  // again.
  void Place(int k) {
    _IsPlaced[k] = 1;
    _OpenAt[_Edges[k]->GetStartVertex()].erase(k);
    _OpenAt[_Edges[k]->GetEndVertex()].erase(k);
  }
  // A null vertex stops the growth at that end. The count includes edges that aren't on the curve,
  // so a curve also ends where it meets the border edges of the model.
  const ZEOVertex* EndIfCrossing(const ZEOVertex* vertex) const { return _NbEdgesAt.at(vertex) > 2 ? nullptr : vertex; }
  // Returns a rank behind the last edge if there is none.
  int GetNext(const ZEOVertex* vertex) {
    // The set is sorted, so its first entry is the lowest open rank at the vertex.
    return vertex && !_OpenAt[vertex].empty() ? *_OpenAt[vertex].begin() : _Edges.Size() + 1;
  }
  static const ZEOVertex* GetOther(const ZEOEdge& edge, const ZEOVertex* vertex) {
    return edge.GetStartVertex() == vertex ? edge.GetEndVertex() : edge.GetStartVertex();
  }

  const ZEOListPtrZEOEdge& _Edges;
  const std::map<const ZEOVertex*, int>& _NbEdgesAt;
  std::vector<char> _IsPlaced;                        // by rank
  std::map<const ZEOVertex*, std::set<int>> _OpenAt;  // ranks of edges that are in no chain yet
};

}  // namespace

void ZEOQDPolyORMIsoCurvesTopExt::ChainEdges(const ZEOListPtrZEOEdge& edges, int rank, Curve& curve) const {
  const auto isAbove = [&](const FaceAtEdge& use) { return GetKey(use.face).area == rank + 1; };
  const auto isFrozen = [&](const FaceAtEdge& use) { return GetKey(use.face).area == FrozenArea; };
  EdgeChainer chainer(edges, _NbEdgesAt);
  for (int seed = 1; seed <= edges.Size(); ++seed) {
    if (chainer.IsPlaced(seed)) continue;
    const std::vector<FaceAtEdge>& around = _FacesOfEdge.at(edges[seed]);
    // The face above the iso-value decides first, and a frozen one stands in for it.
    auto beside = std::ranges::find_if(around, isAbove);
    if (beside == around.end()) beside = std::ranges::find_if(around, isFrozen);
    // The start is noted before the chain is added, so it is the rank of the chain's first edge.
    curve.starts.Append(curve.edges.Size() + 1);
    // One orientation is stored for each chain, taken at the seed. The seed need not be the first
    // edge, as Grow may put others before it.
    curve.orientations.Append(beside->orientation);
    for (ZEOEdge* edge : chainer.Grow(seed, beside->orientation)) curve.edges.Append(edge);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires

HRESULT ZEOQDPolyORMIsoCurvesTopExt::BuildWireResult() {
  if (IsDebugging()) Trace() << "Wire Mode is activated\n";
  for (ZEOEdge* edge : _Edges) {
    if (AddWireEdge(edge, _FacesOfEdge[edge]) < 0) return E_FAIL;
  }
  if (_WireEdges.Size() == 0) {
    Trace() << "WARNING : empty result, the result will be NULL.\n";
    // Chaining still runs, so that each iso-value has an entry and the queries can answer with an
    // empty list.
    return ChainIsoCurveEdges();
  }
  ZEOBody* result = CreateBodyFromListOfCells(_WireEdges);
  if (!result) return E_FAIL;
  SetResult(result);
  // Only after the body exists is it known which vertices are ends of its wires.
  if (GetWorkingJournal() && ReportWireVertices(*result) < 0) return E_FAIL;
  return CollectWires(*result) < 0 ? E_FAIL : ChainIsoCurveEdges();
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::AddWireEdge(ZEOEdge* edge, const std::vector<FaceAtEdge>& around) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  const auto add = [&](const FaceAtEdge& side) { _WireEdges.Append(*edge, side.orientation); };
  if (edge->IsOnBorder(*_FullAreas)) {
    if (around.size() != 1) {
      Trace() << "ERROR : a border edge with " << static_cast<int>(around.size()) << " faces around\n";
      return E_FAIL;
    }
    const int area = GetKey(around[0].face).area;
    // With defaulted areas none counts as kept in this mode, so border edges drop out and just the
    // curves remain.
    if (area == FrozenArea || !IsKept(area)) return S_OK;
    add(around[0]);
    // CollectWires uses this to find the area of edges that are on no curve.
    _AreaOfBorderEdge[edge] = area;
    return ReportBorderEdge(edge);
  }
  if (around.size() < 2) {
    Trace() << "ERROR : an edge has " << static_cast<int>(around.size())
            << " face(s) around it. NOT IMPLEMENTED FOR NOW\n";
    return E_FAIL;
  }
  const auto [lower, higher] = GetSides(around);
  const FaceKey above = GetKey(higher.face), below = GetKey(lower.face);
  if (above.area == below.area) return S_OK;
  if (below.area != FrozenArea) {
    // The edge is normally seen from the higher area. If only the lower one is kept, it is seen
    // from there: with area 2 kept and 3 removed, the orientation comes from the face of area 2.
    const bool isOtherSide = !AreAreasDefaulted() && IsKept(below.area) && !IsKept(above.area);
    add(isOtherSide ? lower : higher);
    // Unlike in surface mode, a curve edge between different groups is an error here.
    if (above.group != below.group) {
      Trace() << "ERROR : an edge of an isoValue is  between two faces with different origin\n";
      return E_FAIL;
    }
    _EdgesOfCurve[below.area - 1].Append(edge);
    // Both faces have the same group at this point, so the origins of one side are enough.
    if (journal) journal->ReportCreation(GetOriginFaces({higher}), edge, MakeInfo(below.area));
    return S_OK;
  }
  const ZEOListPtrZEOGeometry origins = GetOriginFaces(around);
  // An edge along frozen faces bounds a kept area, but belongs to no curve. It is recorded with
  // its area and without a number in the journal.
  if (!AreAreasDefaulted() && !_Common.ignoresFrozenElements && IsKept(above.area)) {
    add(higher);
    _AreaOfBorderEdge[edge] = above.area;
    if (journal) journal->ReportCreation(origins, edge);
  }
  // Curves may end here. A vertex on the border of the model already has its origins.
  for (const ZEOVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    if (vertex->IsOnBorder(*_FullAreas)) continue;
    ZEOListPtrZEOGeometry& ofVertex = _OriginsOf[vertex];
    // Several edges at a vertex can bring the same faces. ReportWireVertices later looks these
    // origins up.
    for (ZEOGeometry* face : origins) ofVertex.AppendOnce(face);
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::ReportWireVertices(const ZEOBody& result) {
  for (ZEOCell* vertex : result.GetCells(0)) {
    // Only the ends of wires are reported; vertices inside a wire are passed over.
    if (!vertex->IsOnBorder(result)) continue;
    const auto origins = _OriginsOf.find(vertex);
    if (origins == _OriginsOf.end()) {
      Trace() << "ERROR : a vertex candidate to be reported is no in the map : " << vertex->GetTag() << "\n";
      return E_FAIL;
    }
    if (ReportBorderCell(vertex, origins->second) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::CollectWires(const ZEOBody& result) {
  const int nbValues = options.isoValues.Size();
  _WiresOfCurve.resize(nbValues);
  // One slot more than there are iso-values for the areas, and a last one for frozen elements, as
  // in surface mode.
  _WiresOfArea.resize(nbValues + 2);
  ZEOMapOfPtrToInt curveOfEdge;
  for (int curve = 1; curve <= nbValues; ++curve) {
    // Curves are numbered from 1 here, so that a lookup result of 0 can mean that the edge is on
    // no curve.
    for (const ZEOEdge* edge : _EdgesOfCurve[curve - 1]) curveOfEdge.Insert(edge, curve);
  }
  for (ZEODomain* domain : result.GetDomains(1)) {
    auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) {
      Trace() << "ERROR : a domain is not a Wire in the final result\n";
      return E_FAIL;
    }
    for (const ZEOEdge* edge : wire->GetOrientedCells<ZEOEdge>()) {
      if (const int curve = curveOfEdge.Get(edge)) {
        _WiresOfCurve[curve - 1].AppendOnce(wire);
        // Curve k bounds areas k and k + 1, so a wire along curve 2 is listed for areas 2 and 3,
        // if they are kept.
        for (const int area : {curve, curve + 1}) {
          if (IsKept(area)) _WiresOfArea[area - 1].AppendOnce(wire);
        }
      } else if (const auto border = _AreaOfBorderEdge.find(edge); border != _AreaOfBorderEdge.end()) {
        // A wire can run along curves and border edges, so it may be listed for several areas, but
        // once in each.
        _WiresOfArea[border->second - 1].AppendOnce(wire);
      } else {
        Trace() << "ERROR : a border edge of the result is not in the map border-edge -> idArea surounding\n";
        return E_FAIL;
      }
    }
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

HRESULT ZEOQDPolyORMIsoCurvesTopExt::GetFacesOfArea(int area, ZEOListPtrZEOFace& faces,
                                                    ZEORawCollint& groupStarts) const {
  faces.RemoveAll();
  groupStarts.RemoveAll();
  const int nbAreas = static_cast<int>(_Areas.size());
  // -1 asks for the frozen faces, which have the last slot: with three iso-values, 5 and -1 are
  // the same.
  if (area == -1) area = nbAreas;
  if (!_HasRun || area < 1 || area > nbAreas) return E_FAIL;
  faces = _Areas[area - 1].faces;
  groupStarts = _Areas[area - 1].starts;
  // S_FALSE marks a valid area without faces, while a number out of range fails.
  return faces.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::GetEdgesOfIsoCurve(int curve, ZEOListPtrZEOEdge& edges, ZEORawCollint& groupStarts,
                                                        ZEORawCollint* orientations) const {
  edges.RemoveAll();
  groupStarts.RemoveAll();
  // The orientations are optional. There is one for each group, in the same order as the starts.
  if (orientations) orientations->RemoveAll();
  if (!_HasRun || curve < 1 || curve > std::ssize(_Curves)) return E_FAIL;
  const Curve& found = _Curves[curve - 1];
  edges = found.edges;
  groupStarts = found.starts;
  if (orientations) *orientations = found.orientations;
  return edges.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::GetWireContaingIsoCurve(int curve, ZEOListPtrZEOWire& wires) const {
  wires.RemoveAll();
  // The lists are filled only by CollectWires, so in surface mode their size is 0 and each curve
  // number is refused.
  if (curve < 1 || curve > std::ssize(_WiresOfCurve)) return E_FAIL;
  wires = _WiresOfCurve[curve - 1];
  return wires.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyORMIsoCurvesTopExt::GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) const {
  wires.RemoveAll();
  const int nbAreas = static_cast<int>(_WiresOfArea.size());
  // As for the faces, -1 stands for the last slot. With no wires collected it becomes 0 and is
  // refused by the next check.
  if (area == -1) area = nbAreas;
  if (area < 1 || area > nbAreas) return E_FAIL;
  wires = _WiresOfArea[area - 1];
  return wires.Size() > 0 ? S_OK : S_FALSE;
}
