/*
 * Finds the edges and vertices of a topology that a point or a vertex touches. Compute cuts the
 * edges into pieces of a few bars and builds a box tree over all pieces; the queries see only what
 * it has stored. A query first collects the pieces whose boxes are near, then measures the real
 * distances and keeps the best vertex and edge in a Nearest. _Pieces is indexed by piece number,
 * and _PieceAt turns a place in the tree into that number.
 */
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

constexpr int BarsOfAPiece = 16;

// The vertex and the edge nearest to a point, if they are closer than the tolerance.
struct Nearest {
  // Both distances start at the tolerance, so a candidate has to be strictly closer than that to
  // be taken.
  explicit Nearest(double tolerance) : toVertex(tolerance), toEdge(tolerance) {}

  ZEOVertex* vertex = nullptr;
  double toVertex;
  ZEOEdge* edge = nullptr;
  double toEdge;
  ZEOCrvParam param;

  void TryVertex(ZEOVertex* candidate, double distance) {
    if (!candidate || distance >= toVertex) return;
    vertex = candidate;
    toVertex = distance;
  }

  void TryEdge(ZEOEdge* candidate, int firstBar, int lastBar, const ZEOMathPoint& point, bool endsAreVertices) {
    short orientation = 1;
    const ZEOGeoPolyCurve* curve = candidate->GetPolyCurve(&orientation);
    ZEOListValZEOCrvParam places;
    ZEORawCollint ends;
    double distance = 0;
    // Without a projection on these bars, the candidates found so far stay as they are.
    if (!ZEOQDPolyBasicGeoServices::ProjectPointOnBars(point, *curve, firstBar, lastBar, distance, places, &ends)) {
      return;
    }
    // Inside a bend, and at the vertex of a closed edge, several points are equally near. The first one is used.
    if (endsAreVertices && ends[1] != 0) {
      // The end is given along the curve, and a reversed edge swaps its vertices. With orientation
      // 1 an end of -1 is the start vertex, with orientation -1 it is the end vertex.
      TryVertex(ends[1] == -orientation ? candidate->GetStartVertex() : candidate->GetEndVertex(), distance);
    } else if (distance < toEdge) {
      edge = candidate;
      toEdge = distance;
      param = places[1];
    }
  }
};

}  // namespace

ZEOQDPolyCellsUVPartition::ZEOQDPolyCellsUVPartition(const ZEOTopology& topology, ZEOSoftwareConfiguration*)
    : _Topology(topology),
      _Tolerance(topology.GetContainer()->GetTolerance().GetResolution()),
      _VertexTolerance(_Tolerance) {}

void ZEOQDPolyCellsUVPartition::SetTolValue(double tolerance, unsigned char extremityMode) {
  // Only the search tolerance changes. _VertexTolerance keeps the resolution of the container, so
  // a wide search doesn't widen what counts as lying at a vertex.
  _Tolerance = tolerance;
  _ExtremityMode = extremityMode;
}

HRESULT ZEOQDPolyCellsUVPartition::Compute() {
  // The tree doesn't depend on the tolerance, so SetTolValue still takes effect after this.
  if (_IsComputed) return S_FALSE;
  const ZEOListPtrZEOCell cells = _Topology.GetCells(_Dimension);
  if (cells.Size() == 0) return S_FALSE;
  ZEOMathBox whole;
  if (_Topology.GetBoundingBox(whole) < 0) return E_FAIL;

  // points[i] belongs to _Pieces[i], so both must be extended together. The tree construction
  // below relies on the equal numbering.
  std::vector<std::vector<ZEOMathPoint>> points;
  for (ZEOCell* cell : cells) {
    ZEOMathPoint position;
    if (auto* edge = ZEOKVXCast<ZEOEdge>(cell)) {
      AddPiecesOfEdge(*edge, points);
    } else if (auto* vertex = ZEOKVXCast<ZEOVertex>(cell); vertex && vertex->GetPoint(position) == S_OK) {
      _Pieces.push_back({vertex, 0, 0});
      points.push_back({position});
    }
  }
  std::vector<ZEOMathBox> boxes(points.size());
  for (std::size_t piece = 0; piece < points.size(); ++piece) {
    for (const ZEOMathPoint& point : points[piece]) boxes[piece].Add(point);
  }
  // The tree has its own order, and _PieceAt records which piece ended up at each place. It must
  // be set before the slant boxes, whose callback reads it.
  _PieceAt = _Boxes.Build(boxes);
  _Boxes.AddSlantBoxes([&](int place) { return std::span(points[_PieceAt[place]]); });
  _IsComputed = true;
  return S_OK;
}

// Edges that aren't polyhedral are ignored.
void ZEOQDPolyCellsUVPartition::AddPiecesOfEdge(ZEOEdge& edge, std::vector<std::vector<ZEOMathPoint>>& pointsOfPieces) {
  ZEOListValZEOMathPoint points;
  const int nbBars = edge.GetPolyCurve() ? edge.GetPolyCurve()->GetPoints(&points) - 1 : 0;
  // 40 bars give the pieces 1 to 16, 17 to 32 and 33 to 40.
  for (int first = 1; first <= nbBars; first += BarsOfAPiece) {
    const int last = std::min(first + BarsOfAPiece - 1, nbBars);
    _Pieces.push_back({&edge, first, last});
    // Bar n joins the points n and n + 1, so bars 17 to 32 need points 17 to 33. Adjacent pieces
    // share a point, which leaves no gap between their boxes.
    pointsOfPieces.emplace_back(points.begin() + (first - 1), points.begin() + (last + 1));
  }
}

// Returns one piece for each cell near the point, in the order of the cells. For an edge, it reaches from the first
// near bars to the last ones.
auto ZEOQDPolyCellsUVPartition::FindPiecesNear(const ZEOMathPoint& point) const -> std::vector<Piece> {
  const double square = _Tolerance * _Tolerance;
  std::vector<int> numbers;
  // A near box doesn't prove that the cell is near, so the callers still measure the distance.
  _Boxes.ForEach([&](const ZEOBoxTree::Node& node) { return _Boxes.GetSquareBound(node, point) <= square; },
                 [&](int place) { numbers.push_back(_PieceAt[place]); });
  // The tree visits the pieces in its own order. Sorting restores the order of the cells and puts
  // the pieces of an edge side by side, as the merging below needs.
  std::sort(numbers.begin(), numbers.end());
  std::vector<Piece> near;
  for (const int number : numbers) {
    if (near.empty() || near.back().cell != _Pieces[number].cell) near.push_back(_Pieces[number]);
    // If pieces 1 to 16 and 33 to 40 are near, the result spans bars 1 to 40. The bars between are
    // projected on too.
    near.back().lastBar = _Pieces[number].lastBar;
  }
  return near;
}

// If several cells are equally near, the first one is used.
ZEOQDPolyCellPoint* ZEOQDPolyCellsUVPartition::RetrieveCellInContactWith(const ZEOMathPoint& point) const {
  Nearest nearest(_Tolerance);
  for (const auto& [cell, firstBar, lastBar] : FindPiecesNear(point)) {
    ZEOMathPoint position;
    if (auto* edge = ZEOKVXCast<ZEOEdge>(cell)) {
      nearest.TryEdge(edge, firstBar, lastBar, point, _ExtremityMode);
    } else if (auto* vertex = ZEOKVXCast<ZEOVertex>(cell); vertex->GetPoint(position) == S_OK) {
      nearest.TryVertex(vertex, position.DistanceTo(point));
    }
  }
  // In extremity mode an edge wins if it is within the vertex tolerance and the vertex isn't. With
  // a vertex tolerance of 0.001 and a search tolerance of 0.1, an edge at 0.0005 beats a vertex at
  // 0.05. In all other cases a vertex that was found goes first, even if an edge is nearer.
  const bool isEdgeFirst = _ExtremityMode && nearest.toEdge < _VertexTolerance && nearest.toVertex > _VertexTolerance;
  // toEdge starts at the search tolerance, so a small value alone doesn't show that an edge was
  // found. Hence the test of the pointer.
  if (nearest.vertex && !(nearest.edge && isEdgeFirst)) return new ZEOQDPolyVertexPoint(*nearest.vertex);
  return nearest.edge ? new ZEOQDPolyEdgePointParameter(*nearest.edge, nearest.param) : nullptr;
}

unsigned char ZEOQDPolyCellsUVPartition::RetrieveAContactWith(const ZEOMathPoint& point,
                                                              ZEOQDPolyCellPoint** contact) const {
  ZEORef<ZEOQDPolyCellPoint> found(RetrieveCellInContactWith(point));
  const bool isTouching = found.Get() != nullptr;
  // The caller receives the reference. If no contact was asked for, it is released on return.
  if (contact) *contact = found.Detach();
  return isTouching;
}

unsigned char ZEOQDPolyCellsUVPartition::RetrieveAContactWith(const ZEOVertex& vertex,
                                                              ZEOQDPolyCellPoint** contact) const {
  if (contact) *contact = nullptr;
  ZEOMathPoint point;
  return vertex.GetPoint(point) == S_OK && RetrieveAContactWith(point, contact);
}

// Leaves out edges that end there, since the contact is their vertex.
std::vector<ZEORef<ZEOQDPolyCellPoint>> ZEOQDPolyCellsUVPartition::RetrieveAllContactsWith(
    const ZEOVertex& vertex) const {
  // Slot 0 is for the main contact, which the rest of the method relies on. If there is none, the
  // result is empty.
  std::vector<ZEORef<ZEOQDPolyCellPoint>> contacts(1);
  if (!RetrieveAContactWith(vertex, &contacts[0].Out())) return {};
  ZEOMathPoint place;
  contacts[0]->GetMathPoint(place);
  const auto isThere = [&](const ZEOVertex* end) {
    ZEOMathPoint point;
    return end && end->GetPoint(point) == S_OK && point.DistanceTo(place) < _Tolerance;
  };
  // The search starts again at the place of the main contact, which can differ from the position
  // of the vertex by up to the tolerance.
  for (const auto& [cell, firstBar, lastBar] : FindPiecesNear(place)) {
    auto* edge = ZEOKVXCast<ZEOEdge>(cell);
    if (!edge || edge == &contacts[0]->GetCell() || isThere(edge->GetStartVertex()) || isThere(edge->GetEndVertex())) {
      continue;
    }
    // Further edges must pass within the vertex tolerance, which can be stricter than the one used
    // to collect the pieces.
    Nearest passing(_VertexTolerance);
    passing.TryEdge(edge, firstBar, lastBar, place, false);
    if (passing.edge) contacts.emplace_back(new ZEOQDPolyEdgePointParameter(*edge, passing.param));
  }
  return contacts;
}

ZEOVertex* ZEOQDPolyCellsUVPartition::RetrieveVertexInContactWith(const ZEOMathPoint& point) const {
  const ZEORef<ZEOQDPolyCellPoint> contact(RetrieveCellInContactWith(point));
  return contact ? contact->GetEquivalentVertex(_ExtremityMode ? &_VertexTolerance : &_Tolerance) : nullptr;
}

ZEOVertex* ZEOQDPolyCellsUVPartition::RetrieveVertexInContactWith(const ZEOVertex& vertex) const {
  ZEOMathPoint point;
  return vertex.GetPoint(point) == S_OK ? RetrieveVertexInContactWith(point) : nullptr;
}
