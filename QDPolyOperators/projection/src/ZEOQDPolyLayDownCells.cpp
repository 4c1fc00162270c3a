#include "projection/ZEOQDPolyLayDownCells.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

using Context = ZEOQDPolyLayDownContext;

// ---------------------------------------------------------------------------------------------------------------------
// Links to the support. Images show the meshes of the support's surfaces with the same numbers.

namespace {

// The face whose image has this mesh: the support itself, or one around it when that is an edge.
ZEOPolyFace* FindFaceWithMesh(const ZEOPolyCell& support, const ZEOIPolyMesh* mesh) {
  if (ZEOPolyFace* face = support.CastToFace()) return face;
  for (ZEOPolyCellOrbit* orbit = support.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyEdgeOrbitCurveIterator it(orbit); !it.End(); ++it) {
      ZEOPolyFace* face = it.GetFaceOrbit() ? it.GetFaceOrbit()->GetCell()->CastToFace() : nullptr;
      if (face && face->GetSurface()->GetMesh() == mesh) return face;
    }
  }
  return nullptr;
}

ZEOGeometry* CreatePointOnSurface(ZEOGeoPolyFactory& factory, ZEOIPolyPoint& onMesh, ZEOGeoPolySurface& surface) {
  if (const ZEOPolySurfaceVertex* vertex = onMesh.CastToSurfaceVertex()) {
    const ZEORef point(ZEOPolySurfaceVertex::New(surface.GetMesh(), vertex->GetVertexId()));
    return factory.CreatePointOnSurface(*point, surface);
  }
  const ZEORef point(ZEOPolyMeshPoint::New(surface.GetMesh()));
  return point->SetDef(onMesh.CastToMeshPoint()->GetDef()) < 0 ? nullptr
                                                               : factory.CreatePointOnSurface(*point, surface);
}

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

void Context::LayVertex(ZEOVertex& vertex, const Point& point) const {
  auto* cell = static_cast<ZEOCell*>(supportOf.Get(point.support));
  if (!cell || vertex.IsLyingOn(*cell)) return;
  ZEOGeometry* geometry = nullptr;
  if (const auto* face = ZEOKVXCast<ZEOFace>(cell)) {
    geometry = CreatePointOnSurface(factory, *point.onMesh, *face->GetPolySurface());
  }
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(cell)) {
    ZEOMathPoint position;
    point.onMesh->GetPosition(position);
    ZEOCrvParam param;
    ZEOGeoPolyCurve* curve = edge->GetPolyCurve();
    if (curve && ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(configuration, position, *curve, tolerance, param)) {
      geometry = toolKit.CreatePolyPointOnCurve(*curve, param);
    }
  }
  vertex.SetLyingOn(*cell, geometry);
}

HRESULT Context::LayEdge(ZEOEdge& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& on, bool isReversed) const {
  const ZEOPolyFace* image = FindFaceWithMesh(on, onMesh.GetMesh());
  auto* face = image ? static_cast<ZEOFace*>(static_cast<ZEOCell*>(supportOf.Get(image))) : nullptr;
  ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
  return surface ? edge.SetLyingOn(*face, CreateCurveOnSurface(factory, onMesh, *surface, isReversed)) : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices

void ZEOQDPolyLayDownVertex::CountPiece(ZEOEdge& edge) {
  if (++_NbPieces == 1) _FirstLaidEdge = &edge;
}

void ZEOQDPolyLayDownVertex::Compute(const Context& context) {
  if (_Point.support) context.LayVertex(_Source, _Point);
}

// Vertices between edges are told only where a wire of the result ends now.
void ZEOQDPolyLayDownVertex::FillJournal(ZEOKVXJournalList& journal, bool isForCellTracker) const {
  if (_NbEdges == 1) {
    if (_NbPieces == 0) journal.ReportDeletion(&_Source);
  } else if (_NbPieces == 1 || (_NbPieces > 1 && isForCellTracker)) {
    journal.ReportCreation({_FirstLaidEdge}, &_Source);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges

ZEOQDPolyLayDownEdge::ZEOQDPolyLayDownEdge(ZEOEdge& source, short orientation, ZEOQDPolyLayDownVertex& start,
                                           ZEOQDPolyLayDownVertex& end)
    : _Source(source), _Orientation(orientation), _Ends{&start, &end} {
  start.CountEdge();
  end.CountEdge();
}

void ZEOQDPolyLayDownEdge::Compute(const Context& context) {
  for (Piece& piece : _Pieces) {
    const auto* support = static_cast<ZEOCell*>(context.supportOf.Get(piece.support));
    if (!support) continue;
    if (_Source.IsLyingOn(*support)) {
      piece.result = &_Source;
      for (const int side : {0, 1}) ReachEnd(side);
      continue;
    }
    LayPiece(context, piece);
  }
  // A vertex that was made for nothing goes.
  for (const Cut& cut : _Cuts) {
    if (cut.nbPieces == 0) context.factory.Remove(cut.vertex);
  }
}

void ZEOQDPolyLayDownEdge::LayPiece(const Context& context, Piece& piece) {
  short curveOnEdge = 1;
  if (!_Source.GetPolyCurve(&curveOnEdge)) return;
  ZEOVertex* vertices[2];
  ZEOCrvParam params[2];
  End ends[2];
  for (const int rank : {0, 1}) {
    const int side = _Orientation == 1 ? rank : 1 - rank;
    ends[side] = FindEnd(context, piece.ends[rank], side);
    vertices[side] = ends[side].vertex;
    params[side] = ends[side].param;
    if (!vertices[side]) return;
  }

  const bool isClosed = _Source.GetStartVertex() == _Source.GetEndVertex();
  const bool isShort = piece.onMesh->GetVertexLength(piece.onMesh->GetNbVertices()) <= 2 * context.tolerance;
  if (ends[0].ofSource == 0 && ends[1].ofSource == 1 && !(isClosed && isShort)) {
    piece.result = &_Source;
  } else if (vertices[0] != vertices[1]) {
    piece.result = context.toolKit.CreateEdgeOfPiece(_Source, vertices, params);
  }
  if (!piece.result) return;
  if (context.LayEdge(*piece.result, *piece.onMesh, *piece.support, curveOnEdge != _Orientation) < 0) {
    if (piece.result != &_Source) context.factory.Remove(piece.result, 0);
    piece.result = nullptr;
    return;
  }
  for (const int side : {0, 1}) {
    if (ends[side].ofSource >= 0) ReachEnd(ends[side].ofSource);
    if (ends[side].cut < 0) continue;
    ++_Cuts[ends[side].cut].nbPieces;
    piece.cuts[_Orientation == 1 ? side : 1 - side] = ends[side].cut;
  }
}

void ZEOQDPolyLayDownEdge::ReachEnd(int side) {
  _IsReached[side] = true;
  _Ends[side]->CountPiece(_Source);
}

// The end of a piece on that side of the edge: a vertex of the edge, the one that the piece before left, or a new one.
ZEOQDPolyLayDownEdge::End ZEOQDPolyLayDownEdge::FindEnd(const Context& context, const Context::Point& point, int side) {
  const double square = context.tolerance * context.tolerance;
  ZEOMathPoint position;
  point.onMesh->GetPosition(position);
  ZEOVertex* const vertices[2] = {_Source.GetStartVertex(), _Source.GetEndVertex()};
  ZEOCrvParam params[2];
  _Source.GetParams(params[0], params[1]);
  double distances[2];
  for (const int end : {0, 1}) {
    ZEOMathPoint ofVertex;
    vertices[end]->GetPoint(ofVertex);
    distances[end] = position.SquareDistanceTo(ofVertex);
  }
  const int nearest = distances[side] <= distances[1 - side] ? side : 1 - side;
  if (distances[nearest] <= square) return {vertices[nearest], params[nearest], nearest, -1};

  ZEOMathPoint ofCut;
  const int last = static_cast<int>(_Cuts.size()) - 1;
  if (last >= 0 && _Cuts[last].vertex->GetPoint(ofCut) == S_OK && ofCut.SquareDistanceTo(position) <= square) {
    return {_Cuts[last].vertex, _Cuts[last].param, -1, last};
  }
  ZEOCrvParam param;
  if (!FindParam(point, param) || _Source.GetPolyCurve()->EvalPoint(param, ofCut) < 0 ||
      ofCut.SquareDistanceTo(position) > square) {
    ZEOKVXOutput::GetOut() << "#ZEOQDPolyLayDownEdge::Compute ERROR: MeshCurve extremity #" << kvxsetw(1) << side
                           << " too far from the edge to lay down\n    Edge  Tag = " << kvxsetw(6) << _Source.GetTag()
                           << "\n    MeshPoint = " << position << "\n";
    return {};
  }
  _Cuts.push_back({context.toolKit.BuildPolyVertexInSpace(ofCut), param, 0});
  context.LayVertex(*_Cuts.back().vertex, point);
  return {_Cuts.back().vertex, param, -1, last + 1};
}

// The image of the edge has the points of its curve, in the order of the wire.
bool ZEOQDPolyLayDownEdge::FindParam(const Context::Point& point, ZEOCrvParam& param) const {
  short curveOnEdge = 1;
  const ZEOGeoPolyCurve& curve = *_Source.GetPolyCurve(&curveOnEdge);
  const bool runsAlike = curveOnEdge == _Orientation;
  const int rank = runsAlike ? point.rank : curve.GetNbPoints() + 1 - point.rank;
  ZEOCrvParam before, after;
  if (curve.GetPointParam(rank, before) < 0) return false;
  if (curve.GetPointParam(runsAlike ? rank + 1 : rank - 1, after) < 0) after = before;
  param.SetParam(point.share, before, after);
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// What became of an edge

ZEOListPtrZEOCell ZEOQDPolyLayDownEdge::GetResults() const {
  ZEOListPtrZEOCell results;
  for (const Piece& piece : _Pieces) {
    const bool isKnown = piece.result == &_Source && results.Size() > 0 && results.Last() == &_Source;
    if (piece.result && !isKnown) results.Append(piece.result);
  }
  return results;
}

bool ZEOQDPolyLayDownEdge::IsUnchanged() const {
  const ZEOListPtrZEOCell results = GetResults();
  return results.Size() == 1 && results[1] == &_Source;
}

bool ZEOQDPolyLayDownEdge::IsCovered() const {
  return _IsReached[0] && _IsReached[1] &&
         std::all_of(_Cuts.begin(), _Cuts.end(), [](const Cut& cut) { return cut.nbPieces != 1; });
}

void ZEOQDPolyLayDownEdge::FillJournal(ZEOKVXJournalList& journal, const Context& context,
                                       bool isForCellTracker) const {
  const ZEOListPtrZEOCell results = GetResults();
  if (results.Size() == 0) {
    journal.ReportDeletion(&_Source);
    return;
  }
  // Vertices between pieces are told to cell trackers alone.
  std::vector<bool> isCutToTell;
  for (const Cut& cut : _Cuts) isCutToTell.push_back(cut.nbPieces == 1 || (isForCellTracker && cut.nbPieces > 1));
  if (!context.reportsModifications) {
    for (const Piece& piece : _Pieces) {
      if (piece.result) ReportPiece(journal, context, piece, isCutToTell);
    }
    if (!results.Locate(&_Source)) journal.ReportDeletion(&_Source);
  } else if (!IsUnchanged()) {
    journal.Report(results.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Subdivision, {&_Source},
                   ZEOListPtrZEOGeometry(results));
  }
  for (std::size_t i = 0; i < _Cuts.size(); ++i) {
    if (isCutToTell[i]) journal.ReportCreation({&_Source}, _Cuts[i].vertex);
  }
}

void ZEOQDPolyLayDownEdge::ReportPiece(ZEOKVXJournalList& journal, const Context& context, const Piece& piece,
                                       std::vector<bool>& isCutToTell) const {
  ZEOListPtrZEOGeometry parents;
  if (piece.result != &_Source) parents.Append(&_Source);
  if (context.reportsSupports && (piece.result != &_Source || context.isCopy)) {
    auto* support = static_cast<ZEOCell*>(context.supportOf.Get(piece.support));
    ZEOListPtrZEOCell faces;
    support->GetBoundedCells(context.support, faces, 2);
    faces.Size() >= 2 ? parents.Append(faces) : parents.Append({support});
  }
  if (parents.Size() > 0) journal.ReportCreation(parents, piece.result);
  if (!context.reportsSupports) return;
  for (const int rank : {0, 1}) {
    const int cut = piece.cuts[rank];
    if (cut < 0 || !isCutToTell[cut]) continue;
    const bool isFirst = (rank == 0) == (_Orientation == 1);
    journal.ReportCreation(parents, _Cuts[cut].vertex, new ZEOKVXJournalInfo(isFirst ? 1 : 2));
    isCutToTell[cut] = false;
  }
}
