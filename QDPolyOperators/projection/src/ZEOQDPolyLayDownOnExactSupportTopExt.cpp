/*
 * Lays points and wires down on a support that is one infinite plane, by measuring the distance of
 * points from it. PrepareRun() has to find the plane and its face first; without the face nothing
 * is laid. Each edge is split into runs of polyline points near the plane, and each run becomes an
 * edge that refers to the face, with its curve projected if needed. Edges are reported to the
 * journals one by one, but vertices just after all wires, when it is known how many pieces meet at
 * each. If every cell was laid as a whole, the prepared body itself is the result.
 */
#include "ZEOQDPolyLayDownOnExactSupportTopExt.h"

#include <cmath>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

void ZEOQDPolyLayDownOnExactSupportTopExt::Clear() {
  ZEOQDPolyLayDownTopExt::Clear();
  _Plane = nullptr;
  _Face = nullptr;
}

void ZEOQDPolyLayDownOnExactSupportTopExt::PrepareRun() {
  Clear();
  _Plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(&_Support);
  const ZEOListPtrZEOCell faces = _Support.GetCells(2);
  // The face is set just if there is a plane too, so the other methods can test `_Face` alone
  // before they use both.
  if (_Plane && faces.Size() == 1) _Face = ZEOKVXCast<ZEOFace>(faces[1]);
}

// Needs `_Plane`. A distance equal to the tolerance still counts as on the plane.
bool ZEOQDPolyLayDownOnExactSupportTopExt::IsOnPlane(const ZEOMathPoint& point) const {
  return std::fabs(_Plane->GetPlane().GetSignedDistance(point)) <= options.tolerance;
}

// Returns whether the curve was made on the plane. It then lies on it, whatever the tolerance.
bool ZEOQDPolyLayDownOnExactSupportTopExt::IsOnPlane(const ZEOGeoPolyCurve& curve) const {
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  // For other kinds of curves both pointers stay null and can't match, provided that `_Plane` is
  // set.
  if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(&curve)) onPlane->GetSupports(planar, plane);
  return planar == _Plane || plane == _Plane;
}

bool ZEOQDPolyLayDownOnExactSupportTopExt::LayDownVertex(ZEOVertex& vertex) {
  ZEOMathPoint point;
  return _Face && vertex.GetPoint(point) == S_OK && IsOnPlane(point) && AttachVertex(vertex) == S_OK;
}

// Gives the vertex a point with the parameters of its projection onto the plane. A vertex that
// already lies on the face is left as it is. The distance isn't checked here, so callers have to
// do that before.
HRESULT ZEOQDPolyLayDownOnExactSupportTopExt::AttachVertex(ZEOVertex& vertex) const {
  if (vertex.IsLyingOn(*_Face)) return S_OK;
  ZEOMathPoint point;
  vertex.GetPoint(point);
  double u, v;
  _Plane->GetPlane().Project(point, u, v);
  return vertex.SetLyingOn(*_Face, _PolyFactory.CreatePointOnSurface(ZEOSurParam(u, v, _Plane)));
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires

namespace {

// Collects what happens to the vertices of the wires, in their order.
class WireVertices {
 public:
  void Add(const ZEOWire& wire) {
    // Vertices count from 0. An open wire with 4 edges has vertices 0 to 4, a closed one 0 to 3,
    // since its last edge returns to vertex 0.
    for (int rank = 0; rank <= wire.GetNbEdges() - wire.IsClosed(); ++rank) {
      const bool isFree = !wire.IsClosed() && (rank == 0 || rank == wire.GetNbEdges());
      Find(*wire.GetVertex(rank)).isFree = isFree;
    }
  }

  // Notes that a laid piece of the edge begins or ends at the vertex, in the direction of the wire. Where two pieces
  // meet, the wire continues.
  void Mark(ZEOVertex& vertex, ZEOEdge& edge, bool isBegin) {
    Entry& entry = Find(vertex);
    // The keeper is the source edge, not the piece. It is dropped as soon as a second piece
    // arrives, because the vertex is then no end of the result.
    entry.keeper = ++entry.nbPieces == 1 ? &edge : nullptr;
    entry.isBegin = isBegin;
  }

  void Report(ZEOKVXJournalList& journal, ZEOFace* support) const {
    for (const Entry& entry : _Entries) {
      // A free end is reported if it was lost. Any other vertex is reported if exactly one piece
      // ends there, which includes the vertices made at cuts. With no piece or with several,
      // nothing is reported.
      if (entry.isFree && entry.nbPieces == 0) journal.ReportDeletion(entry.vertex);
      if (entry.isFree || !entry.keeper) continue;
      ZEOListPtrZEOGeometry parents{entry.keeper};
      if (support) parents.Append(support);
      journal.ReportCreation(parents, entry.vertex, support ? new ZEOKVXJournalInfo(entry.isBegin ? 1 : 2) : nullptr);
    }
  }

 private:
  struct Entry {
    ZEOVertex* vertex;
    bool isFree = false;  // at the end of an open wire
    int nbPieces = 0;
    ZEOEdge* keeper = nullptr;  // the edge of the piece, if it is the only one there
    bool isBegin = false;
  };

  // Adds unknown vertices, such as those made at cuts, as not free. The reference holds just until
  // the next call, because adding an entry may move the others in memory.
  Entry& Find(ZEOVertex& vertex) {
    int number = 0;
    if (!_NumberOf.Locate(&vertex, number)) {
      number = static_cast<int>(_Entries.size());
      _NumberOf.Insert(&vertex, number);
      _Entries.push_back({&vertex});
    }
    return _Entries[number];
  }

  std::vector<Entry> _Entries;
  ZEOMapOfPtrToInt _NumberOf;
};

}  // namespace

ZEOBody* ZEOQDPolyLayDownOnExactSupportTopExt::LayDownWires(ZEOBody& prepared) {
  if (!_Face) return nullptr;
  ZEOKVXJournalList* const journals[] = {GetWorkingJournal(), GetCellTrackerWorkingJournal()};
  WireVertices vertices;
  ZEOQDPolyOrientedCells pieces;
  // Stays true as long as each point is laid and each edge comes back as itself, not cut or
  // dropped.
  bool isWhole = true;
  for (const ZEODomain* domain : prepared.GetDomains()) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) {
      // A domain that isn't a wire is a single point, held by its first cell.
      auto* point = static_cast<ZEOVertex*>(domain->GetCell(1));
      const bool isLaid = LayDownVertex(*point);
      isLaid ? pieces.Append(*point, 1) : ReportDeletion(point);
      isWhole = isWhole && isLaid;
      continue;
    }
    vertices.Add(*wire);
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      const ZEOListPtrZEOCell laid = LayDownEdge(*edge);
      isWhole = isWhole && laid.Size() == 1 && laid[1] == edge;
      for (ZEOCell* piece : laid) {
        pieces.Append(*piece, orientation);
        const auto& pieceEdge = static_cast<ZEOEdge&>(*piece);
        // Pieces have the direction of the source edge. Where the wire runs through it backwards,
        // the piece begins at its end vertex.
        vertices.Mark(*pieceEdge.GetStartVertex(), *edge, orientation == 1);
        vertices.Mark(*pieceEdge.GetEndVertex(), *edge, orientation != 1);
      }
      for (ZEOKVXJournalList* journal : journals) {
        if (journal) ReportEdge(*journal, *edge, laid, IsCopy(prepared));
      }
    }
  }
  // This has to wait for the last wire, because a later piece may still meet at a vertex and take
  // its keeper away.
  for (ZEOKVXJournalList* journal : journals) {
    if (journal) vertices.Report(*journal, _JournalMode == AdvancedCreationJournal ? _Face : nullptr);
  }
  if (!isWhole) return BuildResultOfPieces(pieces, false);
  SetOutcome(BodyHasBeenLaidDown, AfterComputationResultIsLayDown, true);
  return &prepared;
}

ZEOListPtrZEOCell ZEOQDPolyLayDownOnExactSupportTopExt::LayDownEdge(ZEOEdge& edge) {
  ZEOListPtrZEOCell pieces;
  ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  if (!curve) return pieces;
  // A curve made on the plane is taken from its first to its last point without measuring, which
  // gives the edge itself.
  if (IsOnPlane(*curve)) return {LayDownPiece(edge, 1, curve->GetNbPoints())};
  ZEOListValZEOMathPoint points;
  const int count = curve->GetPoints(&points);
  // Finds runs of points on the plane; `last` ends up one behind the run. If of 8 points just 4
  // and 6 are off, the runs are 1 to 3, 5 alone and 7 to 8. The single point has no length and is
  // skipped. Testing points is enough, as a straight segment is nowhere farther from the plane
  // than its ends.
  for (int first = 1, last; first <= count; first = last + 1) {
    for (last = first; last <= count && IsOnPlane(points[last]);) ++last;
    if (last - first < 2) continue;
    if (ZEOEdge* piece = LayDownPiece(edge, first, last - 1)) pieces.Append(piece);
  }
  return pieces;
}

// Lays down the part of the edge between two points of its polyline.
ZEOEdge* ZEOQDPolyLayDownOnExactSupportTopExt::LayDownPiece(ZEOEdge& edge, int first, int last) {
  short orientation = 1;
  const ZEOGeoPolyCurve& curve = *edge.GetPolyCurve(&orientation);
  ZEOVertex* vertices[2] = {edge.GetStartVertex(), edge.GetEndVertex()};
  ZEOEdge* piece = &edge;
  if (first > 1 || last < curve.GetNbPoints()) {
    ZEOCrvParam params[2];
    edge.GetParams(params[0], params[1]);
    // Vertices and parameters are in the direction of the edge. For points 3 to 7 of a curve that
    // runs against it, the piece starts at point 7.
    const int ranks[2] = {orientation == 1 ? first : last, orientation == 1 ? last : first};
    for (const int side : {0, 1}) {
      // At an end of the curve, the piece keeps the edge's own vertex and parameter, so it stays
      // connected to its neighbor in the wire.
      if (ranks[side] == 1 || ranks[side] == curve.GetNbPoints()) continue;
      ZEOMathPoint point;
      curve.GetPointParam(ranks[side], params[side]);
      curve.EvalPoint(params[side], point);
      vertices[side] = _ToolKit.BuildPolyVertexInSpace(point);
    }
    piece = _ToolKit.CreateEdgeOfPiece(edge, vertices, params);
    if (!piece) return nullptr;
  }
  for (ZEOVertex* vertex : vertices) AttachVertex(*vertex);
  ZEOGeoPolyCurve* pieceCurve = piece->GetPolyCurve();
  // A curve already made on the plane is used as it is; others are projected onto it.
  piece->SetLyingOn(*_Face, IsOnPlane(*pieceCurve)
                                ? pieceCurve
                                : _ToolKit.ProjectCurveOnPlane(*pieceCurve, *_Plane, _Plane->GetPlane()));
  return piece;
}

void ZEOQDPolyLayDownOnExactSupportTopExt::ReportEdge(ZEOKVXJournalList& journal, ZEOEdge& edge,
                                                      const ZEOListPtrZEOCell& pieces, bool isCopy) const {
  // An edge that was kept as a whole is no change. It is reported just as a creation from the
  // support, if the wire is a copy and the journal names supports.
  if (pieces.Size() == 1 && pieces[1] == &edge) {
    if (_JournalMode == AdvancedCreationJournal && isCopy) journal.ReportCreation({_Face}, &edge);
    return;
  }
  if (pieces.Size() > 0 && _JournalMode == ModificationJournal) {
    journal.Report(pieces.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Subdivision, {&edge},
                   ZEOListPtrZEOGeometry(pieces));
  } else {
    ZEOListPtrZEOGeometry parents{&edge};
    if (_JournalMode == AdvancedCreationJournal) parents.Append(_Face);
    for (ZEOCell* piece : pieces) journal.ReportCreation(parents, piece);
  }
  journal.ReportDeletion(&edge);
}
