#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"

#include <algorithm>
#include <utility>

#include "SupportMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

using namespace Arrangement;

namespace {

using Observer = ZEOPolyBodyEdgeOverlaying::Observer;

// The part of an edge on one cell of the support.
struct Piece {
  ZEOPolyCell* support = nullptr;
  ZEOIPolyMesh* mesh = nullptr;
  std::vector<ZEOPolyMeshPointDef> places;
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
      if (TellVertex(_mesh.FindPlace(_wires.flat.position[vertex]), *cell) < 0) return E_FAIL;
    for (const OperandBody::Edge& edge : _wires.edge)
      if (LayEdge(edge) < 0) return E_FAIL;
    return _isLaid ? S_OK : S_FALSE;
  }

 private:
  HRESULT TellVertex(const Place& place, ZEOPolyCell& cell) {
    if (place.triangle < 0) return S_OK;
    _isLaid = true;
    if (place.on.a >= 0 && place.on.a == place.on.b) {
      const SupportMesh::View view = _mesh.GetFaceView(place.triangle);
      const int vertex = _mesh.GetDef(place, view).GetVertexId(0);
      const ZEORef point(ZEOPolySurfaceVertex::New(view.mesh, vertex));
      return _observer.OverlayVertex(cell, *point, *view.cell->CastToFace()->GetCellOfMeshVertex(vertex));
    }
    const SupportMesh::View view = _mesh.GetLowestView(place.triangle, place, place);
    const ZEORef point(ZEOPolyMeshPoint::New(view.mesh));
    if (point->SetDef(_mesh.GetDef(place, view)) < 0) return E_FAIL;
    return _observer.OverlayVertex(cell, *point, *view.cell);
  }

  HRESULT LayEdge(const OperandBody::Edge& edge) {
    Piece piece;
    SupportMesh::End from;
    const std::size_t count = edge.vertex.size();
    for (std::size_t i = 0; i < count; ++i) {
      const ZEOMathPoint& point = _wires.flat.position[edge.vertex[i]];
      SupportMesh::End to{point, _mesh.FindPlace(point)};
      if (i > 0 && i + 1 < count && IsNear(from.place, to.place)) to.place = from.place;
      if (i > 0)
        for (const SupportMesh::Step& step : _mesh.FindWay(from, to)) {
          if (Go(step, from.place, *edge.edge, piece) < 0) return E_FAIL;
          from.place = step.to;
        }
      from = to;
    }
    return TellPiece(*edge.edge, piece);
  }

  // Points that can't be told apart are one, lest a way across an edge seem to follow it.
  bool IsNear(const Place& one, const Place& other) const {
    return one.triangle >= 0 && other.triangle >= 0 && one.position.DistanceTo(other.position) <= _resolution;
  }

  // Goes on with the piece, or ends it and begins the next one.
  HRESULT Go(const SupportMesh::Step& step, const Place& from, ZEOPolyEdge& edge, Piece& piece) {
    if (step.triangle < 0) return TellPiece(edge, piece);
    const SupportMesh::View view = _mesh.GetLowestView(step.triangle, from, step.to);
    if (view.cell != piece.support && TellPiece(edge, piece) < 0) return E_FAIL;
    piece.support = view.cell;
    piece.mesh = view.mesh;
    for (const Place* place : {&from, &step.to}) {
      const ZEOPolyMeshPointDef def = _mesh.GetDef(*place, view);
      if (piece.places.empty() || !IsSame(piece.places.back(), def)) piece.places.push_back(def);
    }
    return S_OK;
  }

  HRESULT TellPiece(ZEOPolyEdge& edge, Piece& piece) {
    const Piece whole = std::exchange(piece, {});
    if (whole.places.size() < 2) return S_OK;
    _isLaid = true;
    if (IsAlongBars(whole)) {
      const ZEORef line(ZEOPolySurfaceVertexLine::New(whole.mesh));
      for (const ZEOPolyMeshPointDef& place : whole.places) line->Append(place.GetVertexId(0));
      return _observer.OverlayEdge(edge, *line, *whole.support);
    }
    const ZEORef curve(ZEOPolyMeshCurve::New(whole.mesh));
    for (const ZEOPolyMeshPointDef& place : whole.places) curve->Append(place);
    return _observer.OverlayEdge(edge, *curve, *whole.support);
  }

  // Two vertices of one triangle are joined by a bar.
  static bool IsAlongBars(const Piece& piece) {
    return std::all_of(piece.places.begin(), piece.places.end(),
                       [](const ZEOPolyMeshPointDef& place) { return place.GetType() == 1; });
  }

  const OperandBody& _wires;
  double _resolution;
  SupportMesh _mesh;
  Observer& _observer;
  bool _isLaid = false;
};

}  // namespace

ZEOPolyBodyEdgeOverlaying::Observer::~Observer() = default;

HRESULT ZEOPolyBodyEdgeOverlaying::Run(ZEOPolyBody* support, const ZEOMathTransformation* supportTransformation,
                                       ZEOPolyBody* wires, const ZEOMathTransformation* wiresTransformation,
                                       Observer& observer) {
  if (!support || !wires) return E_FAIL;
  const OperandBody ground(*support, supportTransformation), laid(*wires, wiresTransformation);
  return Overlay(ground, laid, _options.GetEffectiveTolerance(), _options.GetQDTolerance().GetResolution(), observer)
      .Run();
}
