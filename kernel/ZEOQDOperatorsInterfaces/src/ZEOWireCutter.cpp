/*
 * Splits the edges of a wire at given points and records which new edges stand for each old one.
 * Cut locates the points through ZEOWirePieces, notes those at end vertices directly, and leaves
 * the others to CutEdge, which creates vertices and edges between them. Nothing here puts the
 * pieces into a wire: GetChain lists them in wire order for the caller to build from.
 * RemoveLoosePieces comes last, once the pieces that are needed are in use.
 */
#include "ZEOWireCutter.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactCellBuilder.h"
#include "ZEOWirePieces.h"

namespace {

// Creates edges from stretches of one edge.
class StretchMaker {
 public:
  StretchMaker(ZEOGeoFactory& factory, const ZEOEdge& edge)
      : _Factory(factory),
        _Curve(ZEOKVXCast<ZEOCurve>(edge.GetGeometry())),
        _PolyCurve(edge.GetPolyCurve(&_Orientation)) {}

  // On an exact curve the vertex gets no geometry here, and the parameter goes unused. On a
  // polyline the parameter is a length, which must be converted before the point can be evaluated.
  ZEOVertex* MakeVertex(double param) {
    if (_Curve) return ZEOExactCellBuilder(_Factory).CreateVertex();
    ZEOMathPoint position;
    _PolyCurve->EvalPoint(_PolyCurve->ParamAtLength(param), position);
    ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(&_Factory);
    ZEOVertex* vertex = factory.CreateVertex();
    vertex->SetGeometry(factory.CreatePoint(*ZEORef(ZEOPolyPoint::New(position))));
    return vertex;
  }

  // The start may be greater than the end, if the edge runs against its curve.
  ZEOEdge* MakeEdge(double start, double end, ZEOVertex& startVertex, ZEOVertex& endVertex) {
    if (_Curve) return ZEOExactCellBuilder(_Factory).CreateEdge(*_Curve, start, end, startVertex, endVertex);
    ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(&_Factory);
    ZEOEdge* edge = factory.CreateEdge();
    // The stretch of the polyline is taken with rising parameters, and the orientation carries the
    // direction. From 7 to 3 it covers 3 to 7, while the vertices below still follow the direction
    // of the edge.
    edge->SetGeometry(factory.CreateCurveBetween(*_PolyCurve, _PolyCurve->ParamAtLength(std::min(start, end)),
                                                 _PolyCurve->ParamAtLength(std::max(start, end))),
                      _Orientation);
    edge->SetVertex(startVertex, 1);
    edge->SetVertex(endVertex, -1);
    return edge;
  }

  // Returns the length between two parameters along the edge.
  double GetLength(double from, double to) const {
    // One derivative is enough where the speed is constant, as on lines and arcs: at a speed of 5,
    // a step of 0.2 is a length of 1. Parameters on polylines are lengths already.
    return std::abs(to - from) * (_Curve ? _Curve->DerivativeAt(from).Norm() : 1);
  }

 private:
  ZEOGeoFactory& _Factory;
  // Must stay declared before _PolyCurve. Members are initialized in this order, and GetPolyCurve
  // writes the orientation while _PolyCurve is initialized; declared later, the default of 1 would
  // overwrite it.
  short _Orientation = 1;
  ZEOCurve* _Curve;
  ZEOGeoPolyCurve* _PolyCurve;
};

}  // namespace

bool ZEOWireCutter::Cut(ZEOGeoFactory& factory, const ZEOBody& wire, const std::vector<Point>& points,
                        ZEOWireCutter& result) {
  // Cleared first, so that a reused result holds nothing of an earlier cut, even when false is
  // returned.
  result = ZEOWireCutter();
  const ZEOWirePieces pieces(wire);
  if (!pieces.IsComplete()) return false;
  const double resolution = factory.GetTolerance().ResolutionForLengthTest();
  std::unordered_map<const ZEOEdge*, std::vector<Place>> placesOfEdge;
  for (const Point& point : points) {
    // A point can lie on several edges, for example where they share a vertex, and each of them is
    // handled.
    for (const ZEOWirePieces::Place& place : pieces.FindPlaces(point.position, resolution)) {
      bool isAtEnd = false;
      for (const ZEOVertex* vertex : {place.edge->GetStartVertex(), place.edge->GetEndVertex()}) {
        ZEOMathPoint end;
        vertex->GetPoint(end);
        if (end.DistanceTo(point.position) > resolution) continue;
        // Keeps the origin of the first point if several fall on the same vertex.
        result._OriginOfCut.try_emplace(vertex, point.origin);
        isAtEnd = true;
      }
      // Points within the resolution of an end are left out here, or CutEdge would make a tiny
      // piece next to that vertex.
      if (!isAtEnd) placesOfEdge[place.edge].push_back({place.param, point.origin});
    }
  }
  // Walks the body instead of the map, whose order depends on addresses, to keep _CutEdges in a
  // stable order.
  for (ZEOCell* edge : wire.GetCells(1)) {
    const auto places = placesOfEdge.find(ZEOKVXCast<ZEOEdge>(edge));
    if (places != placesOfEdge.end()) {
      result.CutEdge(factory, *ZEOKVXCast<ZEOEdge>(edge), places->second, resolution);
    }
  }
  return true;
}

void ZEOWireCutter::CutEdge(ZEOGeoFactory& factory, ZEOEdge& edge, std::vector<Place>& places, double resolution) {
  ZEOCrvParam startParam, endParam;
  edge.GetParams(startParam, endParam);
  double start = startParam.GetParam();
  const double end = endParam.GetParam();
  // Sorts along the direction of the edge: from 10 to 0, places at 3 and 8 become 8 and 3, which
  // gives the pieces 10 to 8, 8 to 3 and 3 to 0. The sort is stable, so of points at the same
  // parameter the first one supplies the origin.
  std::stable_sort(places.begin(), places.end(),
                   [&](const Place& a, const Place& b) { return start < end ? a.param < b.param : a.param > b.param; });

  StretchMaker maker(factory, edge);
  std::vector<ZEOEdge*>& pieces = _PiecesOfEdge[&edge];
  ZEOVertex* startVertex = edge.GetStartVertex();
  for (const Place& place : places) {
    // Measures from the last cut made, not from a skipped place. With a resolution of 1 and
    // lengths 5, 5.8 and 6.6, the second is skipped and the third still cuts. Before the first cut
    // there is nothing to compare, as Cut has filtered the points near the ends.
    const bool isAtLastCut = !pieces.empty() && maker.GetLength(start, place.param) <= resolution;
    if (isAtLastCut) continue;
    ZEOVertex* cut = maker.MakeVertex(place.param);
    _OriginOfCut.emplace(cut, place.origin);
    pieces.push_back(maker.MakeEdge(start, place.param, *startVertex, *cut));
    start = place.param;
    startVertex = cut;
  }
  // The outer pieces reuse the vertices of the old edge, so they still join its neighbours. Each
  // cut adds one piece, so two cuts give three.
  pieces.push_back(maker.MakeEdge(start, end, *startVertex, *edge.GetEndVertex()));
  _CutEdges.push_back(&edge);
}

void ZEOWireCutter::RemoveLoosePieces(ZEOGeoFactory& factory) const {
  for (const ZEOEdge* edge : _CutEdges) {
    // GetPieces can't return null here, because CutEdge fills both members together. The lists
    // keep their pointers afterwards, so a removed piece must not be used through them.
    for (ZEOEdge* piece : *GetPieces(*edge)) factory.Remove(piece, 1);
  }
}

const std::vector<ZEOEdge*>* ZEOWireCutter::GetPieces(const ZEOEdge& edge) const {
  const auto pieces = _PiecesOfEdge.find(&edge);
  return pieces != _PiecesOfEdge.end() ? &pieces->second : nullptr;
}

bool ZEOWireCutter::IsCut(const ZEOVertex& vertex, ZEOVertex** origin) const {
  const auto cut = _OriginOfCut.find(&vertex);
  if (cut == _OriginOfCut.end()) return false;
  if (origin) *origin = cut->second;
  return true;
}

ZEOWireCutter::Chain ZEOWireCutter::GetChain(const ZEOWire& wire) const {
  Chain chain;
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    if (const std::vector<ZEOEdge*>* pieces = GetPieces(*edge)) {
      const std::size_t first = chain.size();
      for (ZEOEdge* piece : *pieces) chain.emplace_back(piece, orientation);
      // Pieces are stored from the start of the edge to its end, so a wire that uses the edge
      // backwards meets them in reverse. Only the part just appended is turned: a, b, c becomes c,
      // b, a behind the earlier edges.
      if (orientation == -1) std::reverse(chain.begin() + first, chain.end());
    } else {
      chain.emplace_back(edge, orientation);
    }
  }
  return chain;
}

ZEOVertex* ZEOWireCutter::GetStart(const Chain::value_type& use) {
  return use.second == -1 ? use.first->GetEndVertex() : use.first->GetStartVertex();
}

ZEOVertex* ZEOWireCutter::GetEnd(const Chain::value_type& use) {
  return use.second == -1 ? use.first->GetStartVertex() : use.first->GetEndVertex();
}
