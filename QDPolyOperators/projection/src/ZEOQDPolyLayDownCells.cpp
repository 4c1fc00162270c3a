/*
 * Attaches the vertices and edges of a wire to the cells of a polyhedral support, and cuts an edge
 * where just parts of it were found there. Each edge turns its pieces, which must have been added
 * in their order, into result edges between stops, and tells its end vertices which pieces arrive
 * there. That is why vertices are computed after edges. The shared context translates images of
 * support cells to the cells themselves and keeps the distance finders. The journals are filled
 * last, from the number of pieces at each vertex and cut: one piece marks a new end, two a place
 * where the wire goes on.
 */
#include "ZEOQDPolyLayDownCells.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

using Context = ZEOQDPolyLayDownContext;

// ---------------------------------------------------------------------------------------------------------------------
// Links to the support. Images show the meshes of the support's surfaces with the same numbers.

namespace {

// Returns the face whose image has this mesh: the support itself or, if that is an edge, one of the faces around it.
ZEOPolyFace* FindFaceWithMesh(const ZEOPolyCell& support, const ZEOIPolyMesh* mesh) {
  if (ZEOPolyFace* face = support.CastToFace()) return face;
  for (ZEOPolyEdgeCurveIterator it(support.CastToEdge()); !it.End(); ++it) {
    if (it.GetFace() && it.GetFace()->GetSurface()->GetMesh() == mesh) return it.GetFace();
  }
  return nullptr;
}

// A point on the image's mesh has to be rebuilt on the surface's own mesh. Because of the equal
// numbering, the vertex number or the definition within the mesh can be taken over as it is. Gives
// null if the surface's mesh rejects the definition.
ZEOGeometry* CreatePointOnSurface(ZEOGeoPolyFactory& factory, ZEOIPolyPoint& onMesh, ZEOGeoPolySurface& surface) {
  if (const ZEOPolySurfaceVertex* vertex = onMesh.CastToSurfaceVertex()) {
    const ZEORef point(ZEOPolySurfaceVertex::New(surface.GetMesh(), vertex->GetVertexId()));
    return factory.CreatePointOnSurface(*point, surface);
  }
  const ZEORef point(ZEOPolyMeshPoint::New(surface.GetMesh()));
  return point->SetDef(onMesh.CastToMeshPoint()->GetDef()) < 0 ? nullptr
                                                               : factory.CreatePointOnSurface(*point, surface);
}

// Copies the curve to the surface's own mesh, for both kinds of mesh curves. With `isReversed` the
// copy is turned round, so that it can run like the curve of the edge that gets it.
ZEOGeometry* CreateCurveOnSurface(ZEOGeoPolyFactory& factory, ZEOIPolyCurve& onMesh, ZEOGeoPolySurface& surface,
                                  bool isReversed) {
  if (const ZEOPolySurfaceVertexLine* line = onMesh.CastToSurfaceVertexLine()) {
    const ZEORef clone(ZEOQDPolyAdvancedToolKit::ClonePolyCurveOnMesh(*line, *surface.GetMesh(), isReversed));
    return factory.CreateCurveOnSurface(*clone, surface);
  }
  const ZEORef clone(
      ZEOQDPolyAdvancedToolKit::ClonePolyCurveOnMesh(*onMesh.CastToMeshCurve(), *surface.GetMesh(), isReversed));
  return factory.CreateCurveOnSurface(*clone, surface);
}

}  // namespace

bool ZEOQDPolyLayOnNearestCell(ZEOVertex& vertex, const ZEOMathPoint& point, ZEOIPQDDistancePointBody& finder) {
  finder.SetPoint(point);
  if (finder.Run() != S_OK) return false;
  ZEOCell* support = finder.GetNearestCell();
  // A vertex of the support fixes the position by itself, so a point geometry is made just for
  // edges and faces.
  ZEOPoint* onSupport = support->GetDimension() > 0 ? finder.CreateNearestPoint() : nullptr;
  return vertex.SetLyingOn(*support, onSupport) == S_OK;
}

ZEOMathPoint Context::Point::GetPosition() const {
  ZEOMathPoint position;
  onMesh->GetPosition(position);
  return position;
}

// Leaves the vertex alone if the image has no known cell or if the vertex already lies there. On a
// face, the mesh point is taken over directly; on an edge, the position is searched again on the
// edge itself.
void Context::LayVertex(ZEOVertex& vertex, const Point& point) {
  ZEOCell* cell = GetSupport(point.support);
  if (!cell || vertex.IsLyingOn(*cell)) return;
  if (const auto* face = ZEOKVXCast<ZEOFace>(cell)) {
    vertex.SetLyingOn(*cell, CreatePointOnSurface(factory, *point.onMesh, *face->GetPolySurface()));
  } else if (cell->GetDimension() == 0) {
    vertex.SetLyingOn(*cell, nullptr);
  } else {
    // The finder is kept, because a long edge may get many vertices.
    ZEORef<ZEOIPQDDistancePointBody>& finder = finderOfEdge[cell];
    ZEOTopData topData(configuration);
    if (!finder) finder.Reset(ZEOPQDCreateDistancePointBody({cell}, &topData));
    ZEOQDPolyLayOnNearestCell(vertex, point.GetPosition(), *finder);
  }
}

// The edge is attached to a face even where the piece was found along an edge of the support,
// because its curve needs a surface. Fails if no face fits the mesh of the curve or if the face
// has no polyhedral surface.
HRESULT Context::LayEdge(ZEOEdge& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& on, bool isReversed) const {
  auto* face = ZEOKVXCast<ZEOFace>(GetSupport(FindFaceWithMesh(on, onMesh.GetMesh())));
  ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
  return surface ? edge.SetLyingOn(*face, CreateCurveOnSurface(factory, onMesh, *surface, isReversed)) : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices

void ZEOQDPolyLayDownVertex::CountPiece(ZEOEdge& edge, const Context::Point& point) {
  if (++_NbPieces == 1) _FirstLaidEdge = &edge;
  // The first point wins: one that SetPoint() has stored or else the end of the first laid piece.
  // Later pieces just raise the count.
  if (!_Point.support) _Point = point;
}

void ZEOQDPolyLayDownVertex::Compute(Context& context) {
  if (_Point.support) context.LayVertex(_Source, _Point);
}

// Vertices between edges are only reported if a wire of the result ends there now.
void ZEOQDPolyLayDownVertex::FillJournal(ZEOKVXJournalList& journal, const Context&, bool isForCellTracker) const {
  // The vertex at the end of an open wire has one edge, a lone one has none. The vertex of a
  // closed edge counts as two, because the edge counts it as start and as end.
  if (_NbEdges <= 1) {
    if (IsLone() ? !IsLaid() : _NbPieces == 0) journal.ReportDeletion(&_Source);
  } else if (_NbPieces == 1 || (_NbPieces > 1 && isForCellTracker)) {
    journal.ReportCreation({_FirstLaidEdge}, &_Source);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges

ZEOQDPolyLayDownEdge::ZEOQDPolyLayDownEdge(ZEOEdge& source, short orientation, ZEOQDPolyLayDownVertex& start,
                                           ZEOQDPolyLayDownVertex& end)
    : _Source(source),
      _Orientation(orientation),
      _Ends{orientation == 1 ? &start : &end, orientation == 1 ? &end : &start} {
  short curveOnEdge = 1;
  _Curve = source.GetPolyCurve(&curveOnEdge);
  // Both values are relative to the source. If its curve and its image both run against it (-1 and
  // -1), they run alike.
  _RunsLikeCurve = curveOnEdge == orientation;
  start.CountEdge();
  end.CountEdge();
}

void ZEOQDPolyLayDownEdge::Compute(Context& context) {
  // Without a curve there are no results, and FillJournal() reports the edge as deleted.
  if (!_Curve) return;
  AddEndStops();
  for (Piece& piece : _Pieces) {
    // Once a piece has reached the last vertex, the edge is complete and the remaining pieces are
    // skipped.
    if (_Stops[Last].nbPieces == 0) LayPiece(context, piece);
  }
  // Removes cut vertices that no piece uses.
  for (std::size_t cut = FirstCut; cut < _Stops.size(); ++cut) {
    // Such a cut is left when its piece was given up after the vertex had been made. Its stop
    // stays in the list with a count of 0, which IsCovered() and FillJournal() pass over.
    if (_Stops[cut].nbPieces == 0) context.factory.Remove(_Stops[cut].vertex);
  }
}

void ZEOQDPolyLayDownEdge::AddEndStops() {
  // These two stops must come before any cut, since First and Last are their indices. Points count
  // from 1, so an edge with 10 points gets stops at ranks 1 and 10.
  for (const int end : {First, Last}) {
    const int rank = end == First ? 1 : _Curve->GetNbPoints();
    _Stops.push_back({&_Ends[end]->GetSource(), GetParam(rank), rank, GetPoint(GetParam(rank))});
  }
}

// Gives no result for a piece that is too short to get away from its stop.
void ZEOQDPolyLayDownEdge::LayPiece(Context& context, Piece& piece) {
  const ZEOCell* support = context.GetSupport(piece.support);
  if (!support) return;
  // An edge that already refers to this support keeps its geometry and counts as laid over its
  // whole length.
  const bool isLaid = _Source.IsLyingOn(*support);
  // The begin has to be searched first. If it makes a cut, that is the latest stop when the end is
  // searched, so an end close to it gives the same index and the piece is dropped below.
  const int from = isLaid ? First : FindStop(context, piece, 0), to = isLaid ? Last : FindStop(context, piece, 1);
  if (from == None || to == None || from == to || from == Last) return;

  // A piece from end to end reuses the source, so the cell keeps its identity and IsUnchanged()
  // can recognize it.
  ZEOEdge* result = from == First && to == Last ? &_Source : CreateEdgeBetween(context, _Stops[from], _Stops[to]);
  if (!result) return;
  if (!isLaid && context.LayEdge(*result, *piece.onMesh, *piece.support, !_RunsLikeCurve) < 0) {
    if (result != &_Source) context.factory.Remove(result, 0);
    return;
  }
  piece.result = result;
  // Stops are counted after the piece has succeeded, so that a failed one leaves no trace. End
  // vertices remember the position for their own Compute(), whereas cut vertices were already laid
  // in AddCut().
  for (const int end : {0, 1}) {
    const int stop = piece.stops[end] = end == 0 ? from : to;
    ++_Stops[stop].nbPieces;
    if (stop < FirstCut) _Ends[stop]->CountPiece(_Source, piece.ends[end]);
  }
}

// The new edge has the direction of the source.
ZEOEdge* ZEOQDPolyLayDownEdge::CreateEdgeBetween(const Context& context, const Stop& from, const Stop& to) const {
  // Stops are in the order of the wire. With orientation -1, a piece from stop 2 to stop 3 gives
  // an edge that starts at stop 3.
  const Stop &start = _Orientation == 1 ? from : to, &end = _Orientation == 1 ? to : from;
  ZEOVertex* const vertices[2] = {start.vertex, end.vertex};
  const ZEOCrvParam params[2] = {start.param, end.param};
  return context.toolKit.CreateEdgeOfPiece(_Source, vertices, params);
}

// Returns where the piece begins or ends: at the latest stop, at the last vertex of the edge, or at a new cut. If both
// stops are near, the longest possible piece is chosen.
int ZEOQDPolyLayDownEdge::FindStop(Context& context, const Piece& piece, int end) {
  // Without cuts, the latest stop is the first vertex. Earlier cuts needn't be tried, as pieces
  // come in order.
  const int latest = _Stops.size() > FirstCut ? static_cast<int>(_Stops.size()) - 1 : First;
  for (const int stop : {end == 0 ? latest : Last, end == 0 ? Last : latest}) {
    if (IsAt(_Stops[stop], piece.ends[end], context.tolerance)) return stop;
  }
  return AddCut(context, piece, end);
}

int ZEOQDPolyLayDownEdge::AddCut(Context& context, const Piece& piece, int end) {
  const Context::Point& point = piece.ends[end];
  ZEOCrvParam param;
  // At rank 3 with share 0.25, the parameter is taken between those of points 3 and 4. At the last
  // point there is no next one, so both limits are the same.
  param.SetParam(point.share, GetParam(point.rank), GetParam(std::min(point.rank + 1, _Stops[Last].rank)));
  const ZEOMathPoint onEdge = GetPoint(param), onMesh = point.GetPosition();
  // With a tolerance of 0.01, the two positions may be up to 0.02 apart. Beyond that no stop is
  // added, and None makes LayPiece() drop the piece.
  if (onEdge.DistanceTo(onMesh) > 2 * context.tolerance) {
    ZEOKVXOutput::GetOut() << "#ZEOQDPolyLayDownEdge::Compute ERROR: MeshCurve extremity #" << kvxsetw(1) << end
                           << " too far from the edge to lay down\n    Edge  Tag = " << kvxsetw(6) << _Source.GetTag()
                           << "\n    MeshPoint = " << onMesh << "\n";
    return None;
  }
  // The vertex is built on the edge, but the stop remembers the position on the support, because
  // IsAt() compares it with other positions there.
  _Stops.push_back({context.toolKit.BuildPolyVertexInSpace(onEdge), param, point.rank, onMesh});
  context.LayVertex(*_Stops.back().vertex, point);
  return static_cast<int>(_Stops.size()) - 1;
}

// Being near isn't enough, because an edge may return to a former position: it also has to stay near in between.
bool ZEOQDPolyLayDownEdge::IsAt(const Stop& stop, const Context::Point& point, double tolerance) const {
  const ZEOMathPoint position = point.GetPosition();
  if (position.DistanceTo(stop.position) > tolerance) return false;
  // From rank 2 to rank 5, points 3, 4 and 5 are checked. On a closed edge, this keeps a piece
  // that begins at the first vertex from being taken for one at the last. With equal ranks no
  // point lies between, and the distance above decides.
  for (int rank = std::min(stop.rank, point.rank) + 1; rank <= std::max(stop.rank, point.rank); ++rank) {
    if (position.DistanceTo(GetPoint(GetParam(rank))) > 2 * tolerance) return false;
  }
  return true;
}

ZEOCrvParam ZEOQDPolyLayDownEdge::GetParam(int rank) const {
  ZEOCrvParam param;
  // If the curve runs against the image, the numbers are mirrored: with 10 points, rank 1 is point
  // 10 of the curve and rank 3 is point 8.
  _Curve->GetPointParam(_RunsLikeCurve ? rank : _Curve->GetNbPoints() + 1 - rank, param);
  return param;
}

ZEOMathPoint ZEOQDPolyLayDownEdge::GetPoint(const ZEOCrvParam& param) const {
  ZEOMathPoint point;
  _Curve->EvalPoint(param, point);
  return point;
}

// ---------------------------------------------------------------------------------------------------------------------
// The result for an edge

ZEOListPtrZEOCell ZEOQDPolyLayDownEdge::GetResults() const {
  ZEOListPtrZEOCell results;
  for (const Piece& piece : _Pieces) {
    if (piece.result) results.Append(piece.result);
  }
  return results;
}

bool ZEOQDPolyLayDownEdge::IsUnchanged() const {
  const ZEOListPtrZEOCell results = GetResults();
  return results.Size() == 1 && results[1] == &_Source;
}

// Two pieces that share cut 2 give it a count of 2, which is no gap. If the second begins at a cut
// 3 instead, both cuts have a count of 1, and the edge isn't covered.
bool ZEOQDPolyLayDownEdge::IsCovered() const {
  const auto isAtGap = [](const Stop& cut) { return cut.nbPieces == 1; };
  return _Curve && _Stops[First].nbPieces > 0 && _Stops[Last].nbPieces > 0 &&
         std::none_of(_Stops.begin() + FirstCut, _Stops.end(), isAtGap);
}

void ZEOQDPolyLayDownEdge::FillJournal(ZEOKVXJournalList& journal, const Context& context,
                                       bool isForCellTracker) const {
  const ZEOListPtrZEOCell results = GetResults();
  if (results.Size() == 0) {
    journal.ReportDeletion(&_Source);
    return;
  }
  // Vertices between pieces are only reported to the cell tracker.
  std::vector<bool> isStopToReport(_Stops.size());
  // The entries of the two end vertices stay false, because those report themselves in
  // ZEOQDPolyLayDownVertex::FillJournal().
  for (std::size_t cut = FirstCut; cut < _Stops.size(); ++cut) {
    isStopToReport[cut] = _Stops[cut].nbPieces == 1 || (isForCellTracker && _Stops[cut].nbPieces > 1);
  }
  if (!context.reportsModifications) {
    for (const Piece& piece : _Pieces) {
      if (piece.result) ReportPiece(journal, context, piece, isStopToReport);
    }
    if (!results.Locate(&_Source)) journal.ReportDeletion(&_Source);
  } else if (!IsUnchanged()) {
    journal.Report(results.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Subdivision, {&_Source},
                   ZEOListPtrZEOGeometry(results));
  }
  // Reports the cuts that are left. With `reportsSupports`, ReportPiece() has already handled its
  // cuts together with the support cells and cleared their flags.
  for (std::size_t stop = 0; stop < _Stops.size(); ++stop) {
    if (isStopToReport[stop]) journal.ReportCreation({&_Source}, _Stops[stop].vertex);
  }
}

void ZEOQDPolyLayDownEdge::ReportPiece(ZEOKVXJournalList& journal, const Context& context, const Piece& piece,
                                       std::vector<bool>& isStopToReport) const {
  ZEOListPtrZEOGeometry parents;
  if (piece.result != &_Source) parents.Append(&_Source);
  // The source can't be its own parent. If it was laid as it is, it is reported as coming from the
  // support, but just when the wire is a copy; otherwise the parents stay empty and nothing is
  // reported.
  if (context.reportsSupports && (piece.result != &_Source || context.isCopy)) {
    ZEOCell* support = context.GetSupport(piece.support);
    ZEOListPtrZEOCell faces;
    support->GetBoundedCells(context.support, faces, 2);
    // Where the piece runs along an edge between faces, these faces are named instead of the edge.
    faces.Size() >= 2 ? parents.Append(faces) : parents.Append({support});
  }
  if (parents.Size() > 0) journal.ReportCreation(parents, piece.result);
  if (!context.reportsSupports) return;
  for (const int end : {0, 1}) {
    const int stop = piece.stops[end];
    if (!isStopToReport[stop]) continue;
    // The number tells which end of the new edge the vertex is, in the direction of the source.
    // With orientation -1, the begin of the piece (end 0) is the end of the edge and gets 2.
    const bool isFirst = (end == 0) == (_Orientation == 1);
    journal.ReportCreation(parents, _Stops[stop].vertex, new ZEOKVXJournalInfo(isFirst ? 1 : 2));
    // Keeps the next piece at this cut and the final loop of FillJournal() from reporting the
    // vertex again.
    isStopToReport[stop] = false;
  }
}
