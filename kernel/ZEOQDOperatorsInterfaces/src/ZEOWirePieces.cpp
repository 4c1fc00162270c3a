/*
 * Breaks the edges of a wire into small pieces and puts them in a box tree, so that searches look
 * only at pieces nearby. The constructor takes finite edges from a tessellation and cuts infinite
 * lines down to the given reach, then rearranges the pieces to match the tree. Each piece keeps
 * its exact curve, if there is one, so the chord serves for the search and the curve for the
 * result. An edge that can't be handled clears _IsComplete, which callers check before they rely
 * on the pieces.
 */
#include "ZEOWirePieces.h"

#include <algorithm>
#include <array>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"

ZEOMathPoint ZEOWirePiece::PointAt(double param) const {
  if (curve) return curve->PointAt(param);
  // The division holds because AddEdge drops pieces without a parameter range.
  return from + (param - fromParam) / (toParam - fromParam) * (to - from);
}

ZEOMathVector ZEOWirePiece::DerivativeAt(double param) const {
  return curve ? curve->DerivativeAt(param) : 1 / (toParam - fromParam) * (to - from);
}

double ZEOWirePiece::FootOf(const ZEOMathPoint& point) const {
  if (curve) return curve->FootOf(point, fromParam, toParam);
  const ZEOMathVector bar = to - from;
  const double ratio = (point - from) * bar / bar.SquareNorm();
  // A point beyond the bar gets the nearer end: with parameters 10 to 14, a ratio of 1.5 yields
  // 14.
  return fromParam + std::clamp(ratio, 0.0, 1.0) * (toParam - fromParam);
}

ZEOWirePieces::ZEOWirePieces(const ZEOBody& wire, const ZEOMathBox& reach)
    : _Sag(10 * wire.GetContainer()->GetTolerance().ResolutionForLengthTest()) {
  const ZEOListPtrZEOCell edges = wire.GetCells(1);
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(edges, ZEOKVXTessellateParam(_Sag)));
  for (ZEOCell* cell : edges) {
    ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    if (!edge.IsInfinite()) {
      AddEdge(edge, *tessellation);
    } else if (!reach.IsEmpty()) {
      AddInfiniteLine(edge, reach);
    } else {
      _IsComplete = false;
    }
  }
  std::vector<ZEOMathBox> boxes;
  // The boxes enclose only the chords, so searches have to add the sag to their reach.
  for (const ZEOWirePiece& piece : _Pieces) boxes.emplace_back(piece.from, piece.to);
  // Rank k tells where the piece at place k of the tree stood in the order of the edges. With
  // ranks 2, 0, 1 the first place holds the piece that was added third.
  _Ranks = _Boxes.Build(boxes);
  std::vector<ZEOWirePiece> sorted;
  std::vector<std::array<ZEOMathPoint, 2>> ends;
  for (const int rank : _Ranks) {
    sorted.push_back(_Pieces[rank]);
    ends.push_back({_Pieces[rank].from, _Pieces[rank].to});
  }
  // From here on the places that the tree reports index _Pieces directly.
  _Pieces = std::move(sorted);
  _Boxes.AddSlantBoxes([&](int place) { return std::span(ends[place]); });
}

void ZEOWirePieces::AddEdge(ZEOEdge& edge, ZEOKVXTessBody& tessellation) {
  ZEORef<ZEOIPolyCurve> line;
  short orientation;
  ZEOCrvParam start, end;
  if (tessellation.GetPolyCurve(edge, line.Out(), orientation) < 0 || edge.GetParams(start, end) < 0) {
    _IsComplete = false;
    return;
  }
  const auto* curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  const int nbBars = line->GetNbVertices() - 1;
  // Takes the vertices on a curve as evenly spaced in its parameter: 0 to 6 in three bars gives
  // steps of 2. Polylines use the length at each vertex instead.
  const double step = (end.GetParam() - start.GetParam()) / nbBars;
  for (int bar = 1; bar <= nbBars; ++bar) {
    ZEOWirePiece piece = {&edge, curve, 0, 0, {}, {}};
    line->GetVertexPosition(bar, piece.from);
    line->GetVertexPosition(bar + 1, piece.to);
    piece.fromParam = curve ? start.GetParam() + (bar - 1) * step : line->GetVertexLength(bar);
    piece.toParam = curve ? start.GetParam() + bar * step : line->GetVertexLength(bar + 1);
    // Edges against their curve have falling parameters. A bar from 6 to 4 is stored as 4 to 6
    // with its points swapped too, since clamping needs a rising range.
    if (piece.toParam < piece.fromParam) {
      std::swap(piece.fromParam, piece.toParam);
      std::swap(piece.from, piece.to);
    }
    if (piece.fromParam < piece.toParam) _Pieces.push_back(piece);
  }
}

void ZEOWirePieces::AddInfiniteLine(ZEOEdge& edge, const ZEOMathBox& reach) {
  const auto* line = ZEOKVXCast<ZEOLine>(edge.GetGeometry());
  ZEOListValZEOMathPoint corners;
  reach.GetCorners(corners);
  // Starts with the limits reversed, so that the corners alone determine the range.
  double low = line->GetEnd(), high = line->GetStart();
  for (const ZEOMathPoint& corner : corners) {
    const double foot = line->FootOf(corner, line->GetStart(), line->GetEnd());
    // The margin gives the piece a length even if all corners have the same foot.
    low = std::min(low, foot - _Sag);
    high = std::max(high, foot + _Sag);
  }
  _Pieces.push_back({&edge, line, low, high, line->PointAt(low), line->PointAt(high)});
}

std::vector<ZEOWirePieces::Place> ZEOWirePieces::FindPlaces(const ZEOMathPoint& point, double tolerance) const {
  std::vector<Place> places;
  // The chord may be farther from the point than its curve by the sag; the exact distance is then
  // held against the tolerance alone.
  const double reach = tolerance + _Sag;
  _Boxes.ForEach([&](const ZEOBoxTree::Node& node) { return _Boxes.GetSquareBound(node, point) <= reach * reach; },
                 [&](int k) {
                   const ZEOWirePiece& piece = _Pieces[k];
                   const double param = piece.FootOf(point), distance = piece.PointAt(param).DistanceTo(point);
                   if (distance > tolerance) return;
                   // Pieces that share a joint can both match there, so each edge keeps only its
                   // nearest place. At equal distances the one found first stays.
                   const auto known = std::find_if(places.begin(), places.end(),
                                                   [&](const Place& place) { return place.edge == piece.edge; });
                   if (known == places.end()) {
                     places.push_back({piece.edge, param, distance});
                   } else if (distance < known->distance) {
                     *known = {piece.edge, param, distance};
                   }
                 });
  return places;
}
