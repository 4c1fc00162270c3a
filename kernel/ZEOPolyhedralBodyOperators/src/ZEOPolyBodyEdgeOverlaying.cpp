/*
 * Finds where the vertices and edges of one body, the wires, lie on another, the support, and
 * tells an observer. All vertices come first. Each edge is then followed from point to point
 * through the triangles of the support, and steps that stay on one cell are gathered into a piece.
 * A piece is reported with its curve and both ends as soon as the path moves to another cell or
 * leaves the support. The result is S_FALSE if nothing was reported, and E_FAIL if a body is null
 * or the observer fails.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"

#include <algorithm>
#include <utility>

#include "SupportMesh.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

using namespace Arrangement;

namespace {

using Observer = ZEOPolyBodyEdgeOverlaying::Observer;

// A point of an edge on the support, and its position along the edge as observers get it.
struct Spot {
  Place place;
  // Rank counts the points of the edge from 1; share is the part of the way covered from that
  // point to the next. A quarter of the way from point 2 to point 3, they are 2 and 0.25.
  int rank = 0;
  double share = 0;
};

// The part of an edge on one cell of the support.
struct EdgePart {
  ZEOPolyCell* support = nullptr;
  ZEOIPolyMesh* mesh = nullptr;
  std::vector<ZEOPolyMeshPointDef> places;
  Spot start, end;
};

struct PointOnSupport {
  ZEORef<ZEOIPolyPoint> onMesh;
  ZEOPolyCell* support;
};

bool IsSame(const ZEOPolyMeshPointDef& one, const ZEOPolyMeshPointDef& two) {
  for (int k = 0; k < 3; ++k)
    if (one.GetVertexId(k) != two.GetVertexId(k) || one.GetWeight(k) != two.GetWeight(k)) return false;
  return true;
}

ZEOMathBox GetBox(const Operand& operand) {
  ZEOMathBox box;
  for (int i = operand.firstVertex; i < operand.nbVertices; ++i) box.Add(operand.position[i]);
  return box;
}

class Overlay {
 public:
  Overlay(const OperandBody& support, const OperandBody& wires, double tolerance, double resolution, Observer& observer)
      : _wires(wires),
        _resolution(resolution),
        _mesh(support, GetBox(wires.flat), tolerance, resolution),
        _observer(observer) {}

  HRESULT Run() {
    for (const auto& [vertex, cell] : _wires.vertex)
      if (ReportVertex(FindPlace(_wires.flat.position[vertex]), *cell) < 0) return E_FAIL;
    for (const OperandBody::Edge& edge : _wires.edge)
      if (LayEdge(edge) < 0) return E_FAIL;
    return _isLaid ? S_OK : S_FALSE;
  }

 private:
  // Searches each point only once: thousands of wires may have a common end, at which thousands of sheets meet.
  const Place& FindPlace(const ZEOMathPoint& point) {
    const auto [known, isNew] = _placeOf.try_emplace(point);
    if (isNew) known->second = _mesh.FindPlace(point);
    return known->second;
  }

  HRESULT ReportVertex(const Place& place, ZEOPolyCell& cell) {
    if (place.triangle < 0) return S_OK;
    _isLaid = true;
    const PointOnSupport point = MakePoint(place);
    return _observer.OverlayVertex(cell, {*point.onMesh, *point.support});
  }

  PointOnSupport MakePoint(const Place& place) const {
    if (place.on.a >= 0 && place.on.a == place.on.b) {
      const SupportMesh::View view = _mesh.GetFaceView(place.triangle);
      const int vertex = _mesh.GetDef(place, view).GetVertexId(0);
      return {ZEORef<ZEOIPolyPoint>(ZEOPolySurfaceVertex::New(view.mesh, vertex)),
              view.cell->CastToFace()->GetCellOfMeshVertex(vertex)};
    }
    const SupportMesh::View view = _mesh.GetLowestView(place.triangle, place, place);
    ZEOPolyMeshPoint* point = ZEOPolyMeshPoint::New(view.mesh);
    point->SetDef(_mesh.GetDef(place, view));
    return {ZEORef<ZEOIPolyPoint>(point), view.cell};
  }

  HRESULT LayEdge(const OperandBody::Edge& edge) {
    const auto getPoint = [&](int rank) { return _wires.flat.position[edge.vertex[rank - 1]]; };
    const int count = static_cast<int>(edge.vertex.size());
    const Spot first{FindPlace(getPoint(1)), 1};
    Spot from = first;
    EdgePart piece;
    for (int rank = 2; rank <= count; ++rank) {
      const ZEOMathPoint former = getPoint(rank - 1), point = getPoint(rank);
      const Spot to{FindPlace(point), rank};
      // Points that fall into one place make no step, so `from` stays and the next distinct point
      // is reached from there. The last point is exempt, since it has to end the edge with its own
      // rank.
      if (rank < count && IsNear(from.place, to.place)) continue;
      const std::vector<SupportMesh::Step> steps = _mesh.FindWay({former, from.place}, {point, to.place});
      for (const SupportMesh::Step& step : steps) {
        // The last step ends in `to` itself, so that the point gets its own rank with share 0, not
        // the former rank with share 1. The test of from.rank after the loop relies on this.
        const Spot next =
            &step == &steps.back() ? to : Spot{step.to, rank - 1, GetShare(former, point, step.to.position)};
        if (Go(step.triangle, from, next, *edge.edge, piece) < 0) return E_FAIL;
        from = next;
      }
    }
    // Once a point has been reached by a step, from.rank is at least 2. So 1 means that FindWay
    // gave no step for the whole edge, and the piece is still empty.
    if (from.rank == 1 && first.place.triangle >= 0) piece = MakePieceInPlace(first, count);
    return ReportPiece(*edge.edge, piece);
  }

  // Makes the piece for an edge that has all its points in one place, which can happen if it is shorter than the
  // tolerance. Without this piece, its wire would have a gap.
  EdgePart MakePieceInPlace(const Spot& spot, int nbPoints) const {
    const SupportMesh::View view = _mesh.GetLowestView(spot.place.triangle, spot.place, spot.place);
    const ZEOPolyMeshPointDef place = _mesh.GetDef(spot.place, view);
    // The place is entered twice because ReportPiece drops pieces with fewer than two places.
    return {view.cell, view.mesh, {place, place}, spot, {spot.place, nbPoints}};
  }

  static double GetShare(const ZEOMathPoint& from, const ZEOMathPoint& to, const ZEOMathPoint& at) {
    const ZEOMathVector way = to - from;
    // Projects the position onto the segment: from x = 0 to x = 4, a position at x = 1 gives 4 /
    // 16 = 0.25. Clamping keeps the share valid if the position projects beyond an end.
    return std::clamp((at - from) * way / way.SquareNorm(), 0.0, 1.0);
  }

  // Returns whether two places count as one: they coincide within the resolution. Otherwise, a path across an edge
  // could seem to follow it.
  bool IsNear(const Place& one, const Place& other) const {
    return one.triangle >= 0 && other.triangle >= 0 && one.position.DistanceTo(other.position) <= _resolution;
  }

  // Continues the piece through a triangle, or ends it and begins the next one.
  HRESULT Go(int triangle, const Spot& from, const Spot& to, ZEOPolyEdge& edge, EdgePart& piece) {
    // The path is off the support here, so the piece ends at the spot reached before. When the
    // path returns, a later call begins a new piece at its own `from`.
    if (triangle < 0) return ReportPiece(edge, piece);
    const SupportMesh::View view = _mesh.GetLowestView(triangle, from.place, to.place);
    if (view.cell != piece.support && ReportPiece(edge, piece) < 0) return E_FAIL;
    const ZEOPolyMeshPointDef start = _mesh.GetDef(from.place, view), end = _mesh.GetDef(to.place, view);
    if (piece.places.empty()) piece = {view.cell, view.mesh, {start}, from, {}};
    // `start` is skipped if it repeats the last place: after A and B, a step from B to C adds just
    // C. Otherwise, the curve would get segments without length.
    for (const ZEOPolyMeshPointDef& place : {start, end})
      if (!IsSame(piece.places.back(), place)) piece.places.push_back(place);
    piece.end = to;
    return S_OK;
  }

  HRESULT ReportPiece(ZEOPolyEdge& edge, EdgePart& piece) {
    // Empties the piece even if it is too short to be reported, as Go takes an empty list of
    // places as the sign to begin a new one.
    const EdgePart whole = std::exchange(piece, {});
    if (whole.places.size() < 2) return S_OK;
    _isLaid = true;
    const ZEORef<ZEOIPolyCurve> curve = MakeCurve(whole);
    const PointOnSupport start = MakePoint(whole.start.place), end = MakePoint(whole.end.place);
    return _observer.OverlayEdge(edge, *curve, *whole.support,
                                 {*start.onMesh, *start.support, whole.start.rank, whole.start.share},
                                 {*end.onMesh, *end.support, whole.end.rank, whole.end.share});
  }

  static ZEORef<ZEOIPolyCurve> MakeCurve(const EdgePart& piece) {
    if (IsAlongBars(piece)) {
      ZEOPolySurfaceVertexLine* line = ZEOPolySurfaceVertexLine::New(piece.mesh);
      for (const ZEOPolyMeshPointDef& place : piece.places) line->Append(place.GetVertexId(0));
      return ZEORef<ZEOIPolyCurve>(line);
    }
    ZEOPolyMeshCurve* curve = ZEOPolyMeshCurve::New(piece.mesh);
    for (const ZEOPolyMeshPointDef& place : piece.places) curve->Append(place);
    return ZEORef<ZEOIPolyCurve>(curve);
  }

  // Returns whether the piece only follows bars: all its places are vertices. Two vertices of one triangle are always
  // joined by a bar.
  static bool IsAlongBars(const EdgePart& piece) {
    const auto isVertex = [](const ZEOPolyMeshPointDef& place) { return place.GetType() == 1; };
    // The first two places are equal in a piece from MakePieceInPlace. At a vertex, it would
    // otherwise become a line from that vertex to itself; so it gets a mesh curve.
    return !IsSame(piece.places[0], piece.places[1]) && std::all_of(piece.places.begin(), piece.places.end(), isVertex);
  }

  const OperandBody& _wires;
  double _resolution;
  SupportMesh _mesh;
  Observer& _observer;
  ZEOMathPointMap<Place> _placeOf;
  bool _isLaid = false;
};

}  // namespace

ZEOPolyBodyEdgeOverlaying::Observer::~Observer() = default;

HRESULT ZEOPolyBodyEdgeOverlaying::Run(ZEOPolyBody* support, const ZEOMathTransformation* supportTransformation,
                                       ZEOPolyBody* wires, const ZEOMathTransformation* wiresTransformation,
                                       Observer& observer) {
  if (!support || !wires) return E_FAIL;
  // Overlay keeps a reference to `laid`, so this operand has to live until the overlay has run.
  const OperandBody ground(*support, supportTransformation), laid(*wires, wiresTransformation);
  return Overlay(ground, laid, _options.GetEffectiveTolerance(), _options.GetQDTolerance().GetResolution(), observer)
      .Run();
}
