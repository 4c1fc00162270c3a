// Makes wires of the polygon of the projection engines. Each chain of bars between two branches becomes a wire, which
// is divided into edges where the sources change.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBarChain2D.h"
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

namespace {

using Sources = ZEOQDPolyPlanarSources;

// Returns whether an edge ends at the vertex. Edges end where their sources change, and at the vertices of the sources.
bool IsCut(const ZEOPolyBar2D* before, const ZEOPolyVertex2D* vertex, const ZEOPolyBar2D* after) {
  // A vertex whose set has the same members as the bars, as after a plain split of a bar, doesn't
  // end an edge. If a vertex or a crossing edge of the sources adds a number there, the sets
  // differ and the edge ends.
  const auto *arriving = Sources::GetSet(before), *leaving = Sources::GetSet(after);
  if (!leaving) return false;
  const auto* there = Sources::GetSet(vertex);
  return !arriving || !arriving->HasSameMembers(*leaving) || (there && !there->HasSameMembers(*leaving));
}

}  // namespace

// The edges must be complete, with their orientations, before the toolkit links them to domains.
// These domains are what the distances and the journal are computed from later.
void ZEOQDPolyPlanarProjectWiresEngine::BuildWires() {
  BuildEdges();
  ZEOQDPolyOrientedCells edges;
  for (const ResultEdge& edge : _Edges) edges.Append(*edge.edge, edge.orientation);
  SetResult(_ToolKit.CreateBodyFromListOfCells(edges, &_ResultDomains));
}

void ZEOQDPolyPlanarProjectWiresEngine::BuildEdges() {
  ZEOPolyWireIter2D wires(_Polygon);
  while (const ZEOPolyWire2D* wire = wires.Next()) {
    ZEOQDPolyBarChain2D chain(*wire);
    BuildChain(chain);
  }
  // Ranks count from 1, so the entry of an edge in _Edges is at its rank minus 1. They are
  // assigned after all chains are built, when the vector no longer changes.
  for (const ResultEdge& edge : _Edges) _RankOfEdge.Insert(edge.edge, _RankOfEdge.Size() + 1);
}

void ZEOQDPolyPlanarProjectWiresEngine::BuildChain(ZEOQDPolyBarChain2D& chain) {
  // The chain is remembered by an index because BuildEdge appends to the vector, which may move
  // its elements.
  const std::size_t firstEdge = _Edges.size();
  int from = 0;
  for (const int to : chain.FindEndsOfEdges(IsCut)) {
    BuildEdge(chain, from, to);
    from = to;
  }
  // If every edge of the chain was too far away, there is nothing to orient.
  if (_Edges.size() == firstEdge || !_OrientsWires) return;
  // The chain gets one orientation for all its edges, so that they form a consistent wire. It is
  // computed after the edges because the vote evaluates their geometry.
  const short orientation = OrientChain(chain, firstEdge);
  for (std::size_t i = firstEdge; i < _Edges.size(); ++i) _Edges[i].orientation = orientation;
}

// Creates the edge between two vertices of the chain. If there is a maximum distance, an edge with sources farther away
// is left out.
void ZEOQDPolyPlanarProjectWiresEngine::BuildEdge(const ZEOQDPolyBarChain2D& chain, int first, int last) {
  ResultEdge image;
  // An edge has one vertex more than bars: from 2 to 5 it takes the bars 2, 3 and 4 and the
  // vertices 2 to 5.
  image.bars.assign(chain.bars.begin() + first, chain.bars.begin() + last);
  image.vertices.assign(chain.vertices.begin() + first, chain.vertices.begin() + last + 1);
  for (const ZEOPolyVertex2D* vertex : image.vertices) {
    if (const auto* set = Sources::GetSet(vertex)) {
      // Depths vary linearly along a bar, so the largest absolute value is found at a vertex.
      image.distance = std::max(image.distance, set->GetMaxAbsoluteDepth());
    }
  }
  if (_Options.hasMaxDistance && image.distance > _Options.maxDistance + _Tolerance.ResolutionForLengthTest()) {
    _IsAnyTooFar = true;
    return;
  }

  image.edge = _PolyFactory.CreateEdge();
  image.edge->SetVertex(GetResultVertex(image.vertices.front()), 1);
  image.edge->SetVertex(GetResultVertex(image.vertices.back()), -1);
  SetGeometry(image);
  // The image has to be recorded before the edge is moved into the vector, since the move empties
  // its lists of bars and vertices.
  AddImage(image);
  _Edges.push_back(std::move(image));
}

ZEOVertex& ZEOQDPolyPlanarProjectWiresEngine::GetResultVertex(ZEOPolyVertex2D* vertex) {
  ZEOVertex* result = nullptr;
  // Edges that meet at a polygon vertex must share one result vertex, or the wire would fall apart
  // there. The inverse map leads the journal back from the result to the sources.
  if (_ResultVertexOf.Locate(vertex, result)) return *result;
  result = CreateResultVertex(vertex->position);
  _ResultVertexOf.Insert(vertex, result);
  _PolygonVertexOf.Insert(result, vertex);
  return *result;
}

// ---------------------------------------------------------------------------------------------------------------------
// Orientation

// Orients the chain like the greater part of the length of its sources. If they cancel each other, the topmost source
// decides. Otherwise a closed chain has the inside of its face on its left, and an open wire runs towards greater
// coordinates.
short ZEOQDPolyPlanarProjectWiresEngine::OrientChain(const ZEOQDPolyBarChain2D& chain, std::size_t firstEdge) const {
  double along = 0;
  for (int i = 0; i < chain.GetNbBars(); ++i) {
    const Set* set = Sources::GetSet(chain.bars[i]);
    const double length = chain.vertices[i]->position.DistanceTo(chain.vertices[i + 1]->position);
    // The total of a bar is relative to the bar's own direction and is turned into that of the
    // chain. A bar of length 3 with total 2 that runs along adds 6, one of length 4 with total 1
    // that runs against it subtracts 4, and the remaining 2 give orientation 1.
    if (set) along += set->GetTotal() * (chain.RunsAlong(i) ? length : -length);
  }
  const double tolerance = _Tolerance.ResolutionForLengthTest();
  if (std::abs(along) > tolerance) return along > 0 ? 1 : -1;
  if (const short vote = VoteOrientation(firstEdge)) return vote;

  ZEOKVXOutput::GetOut() << " WARNING in ZEOQDPolyPlanarProjectWiresEngine::BuildBodyFromPolygon2D : ambiguous "
                            "orientation for projected wire \n";
  if (chain.IsClosed()) {
    ZEOPolyLoop2D *left, *right, *outer = nullptr;
    ZEOPolyPolygonTools2D::GetLoops(chain.bars[0], left, right);
    // This is the loop to the left of the chain as it runs. If it is the outer loop of its face,
    // the inside is already on the left and the chain keeps its direction; otherwise it is
    // reversed.
    const ZEOPolyLoop2D* loop = chain.RunsAlong(0) ? left : right;
    Poly::GetOuterLoop(ZEOPolyPolygonTools2D::GetFace(loop), outer);
    if (loop && outer) return loop == outer ? 1 : -1;
  } else {
    const ZEOMathVector2D way = chain.vertices.back()->position - chain.vertices.front()->position;
    // The second coordinate is only considered if the first one hardly changes: a way of (-3, 10)
    // gives -1, and so does (0, -4).
    for (const double climb : {way.GetX(), way.GetY()}) {
      if (std::abs(climb) > tolerance) return climb > 0 ? 1 : -1;
    }
  }
  ZEOKVXOutput::GetOut() << " ERROR in ZEOQDPolyPlanarProjectWiresEngine::BuildBodyFromPolygon2D : arbitrary "
                            "orientation for projected wire \n";
  return 1;
}

// Returns 0 if that decides nothing.
short ZEOQDPolyPlanarProjectWiresEngine::VoteOrientation(std::size_t firstEdge) const {
  // Each edge votes with its length, for or against the direction of the chain, depending on how
  // its topmost source runs at the middle of the edge. Agreeing edges of length 5 and opposing
  // ones of length 2 leave 3, which gives 1.
  ZEOTopMathEvalToolKit evaluate(_Tolerance, _Configuration.Get());
  double along = 0;
  for (std::size_t i = firstEdge; i < _Edges.size(); ++i) {
    ZEOMathPoint point;
    ZEOMathDirection tangent, onSource;
    if (evaluate.EvalPointAndTangentOnEdge(*_Edges[i].edge, 0.5, point, tangent) < 0) continue;
    ZEOCrvParam param;
    ZEOEdge* top = FindTopSource(_Edges[i], point, param);
    if (!top || evaluate.EvalTangentOnEdge(*top, param, onSource) < 0) continue;
    short inBody = 0;
    // The direction of a source is only meaningful together with its orientation in the input
    // body, so a source without a definite one has no vote.
    if (top->GetOrientationInBody(GetInputBody(), inBody) > 1 || (inBody != 1 && inBody != -1)) continue;
    const double vote = inBody * (onSource * tangent);
    // If the source runs nearly at right angles to the image, the sign of the product would be
    // chance, so the edge abstains.
    if (std::abs(vote) > _Tolerance.LargeEpsgForAngleTest()) along += std::copysign(_Edges[i].edge->GetLength(), vote);
  }
  if (std::abs(along) <= _Tolerance.ResolutionForLengthTest()) return 0;
  return along > 0 ? 1 : -1;
}

// Returns the source that lies highest above the point of the image, and its parameter there.
ZEOEdge* ZEOQDPolyPlanarProjectWiresEngine::FindTopSource(const ResultEdge& image, const ZEOMathPoint& point,
                                                          ZEOCrvParam& param) const {
  const double tolerance = _Tolerance.ResolutionForLengthTest();
  // The plane is perpendicular to the projection direction at the point, so the heights of the
  // points found on the sources are comparable with each other.
  const ZEOMathPlane across(point, GetProjectionDirection(point));
  ZEOEdge* top = nullptr;
  double topHeight = 0;
  // The first bar stands for the whole edge, because edges are cut where the sources change.
  const Set* sources = Sources::GetSet(image.bars[0]);
  if (!sources) return nullptr;
  for (const auto& [number, count] : *sources) {
    ZEOEdge* edge = _Sources.GetEdge(number);
    ZEOListValZEOCrvParam params;
    ZEORawColldouble heights;
    ZEOQDPolyBasicGeoServices::RetrievePolyCrvPtsFromProjectedPt(_Configuration.Get(), across, {},
                                                                 *edge->GetPolyCurve(), tolerance, params, &heights);
    for (int i = 1; i <= params.Size(); ++i) {
      // A later point must be higher by more than the tolerance, so among sources at about the
      // same height the first one wins and rounding doesn't decide.
      if (top && heights[i] <= topHeight + tolerance) continue;
      top = edge;
      topHeight = heights[i];
      param = params[i];
    }
  }
  return top;
}

// ---------------------------------------------------------------------------------------------------------------------
// Geometry

void ZEOQDPolyPlanarProjectWiresEngine::SetGeometry(const ResultEdge& image) {
  ZEOListValZEOMathPoint points;
  ZEOListValZEOMathPoint2D places;
  for (const ZEOPolyVertex2D* vertex : image.vertices) {
    ZEOMathPoint point;
    _Plane.EvalPoint(vertex->position.GetX(), vertex->position.GetY(), point);
    points.Append(point);
    places.Append(vertex->position);
  }
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  // The first and last segments provide default directions, which ComputeTangent replaces only if
  // it finds something better. If just one end has a tangent, the curve still needs a direction
  // for the other. Both differences rely on an edge having at least two vertices.
  ZEOMathVector start = ZEOMathDirection(points[2] - points[1]);
  ZEOMathVector end = ZEOMathDirection(points.Last() - points[points.Size() - 1]);
  const bool hasStart = ComputeTangent(image.vertices.front(), image.bars.front(), 1, start);
  const bool hasEnd = ComputeTangent(image.vertices.back(), image.bars.back(), -1, end);
  ZEOGeoPolyCurve* curve =
      hasStart || hasEnd ? _PolyFactory.CreateCurve(*line, start, end) : _PolyFactory.CreateCurve(*line);
  if (_ReferenceSurface) {
    // If no curve can be made on the surface, the edge keeps the curve in space.
    if (ZEOGeoPolyCurve* onPlane = _PolyFactory.CreateCurveOnPlane(*curve, *_ReferenceSurface, places)) curve = onPlane;
  }
  image.edge->SetGeometry(curve);

  if (!_Options.liesOnReferenceFace || !_ReferenceFace) return;
  auto* surface = ZEOKVXCast<ZEOSurface>(_ReferenceFace->GetGeometry());
  if (!surface) return;
  // The curve made for the reference surface is reused if the face lies on the same one. Another
  // surface needs a curve of its own, and if that can't be made, the edge isn't attached to the
  // face.
  if (surface != _ReferenceSurface) curve = _PolyFactory.CreateCurveOnPlane(*curve, *surface, places);
  if (curve) image.edge->SetLyingOn(*_ReferenceFace, curve);
}

// Computes the tangent at an end that is the image of source vertices: the projected direction in which the sources
// that end there continue or, with side -1, from which they come. Returns false if there is none.
bool ZEOQDPolyPlanarProjectWiresEngine::ComputeTangent(const ZEOPolyVertex2D* vertex, const ZEOPolyBar2D* bar, int side,
                                                       ZEOMathVector& tangent) const {
  const auto* there = Sources::GetSet(vertex);
  const Set* sources = Sources::GetSet(bar);
  if (!there || !sources) return false;
  ZEOTopMathEvalToolKit evaluate(_Tolerance, _Configuration.Get());
  bool isFound = false;
  for (const auto& [number, depth] : *there) {
    const auto* end = ZEOKVXCast<ZEOVertex>(&_Sources.GetCell(number));
    if (!end) continue;
    ZEOMathVector sum;
    for (const auto& [source, count] : *sources) {
      double unused;
      const ZEOEdge& edge = *_Sources.GetEdge(source);
      // A source with its own entry at the vertex is skipped; the others are checked for starting
      // or ending at the source vertex.
      if (there->GetDepth(source, unused)) continue;
      ZEOMathDirection atEnd;
      // Both cases contribute a direction that follows the image. At the start of the image, with
      // side 1, an edge that ends there runs against it, so its tangent (1, 0, 0) counts as (-1,
      // 0, 0); with side -1 it is added unchanged.
      if (edge.GetStartVertex() == end && evaluate.EvalTangentOnEdge(edge, 1, atEnd) == S_OK) sum = sum + side * atEnd;
      if (edge.GetEndVertex() == end && evaluate.EvalTangentOnEdge(edge, -1, atEnd) == S_OK) sum = sum - side * atEnd;
    }
    // Tangents that cancel each other leave no direction.
    if (sum.Norm() <= _Tolerance.LargeEpsgForRelativeTest()) continue;

    ZEOMathPoint point, ahead;
    ZEOMathPoint2D image;
    _Plane.EvalPoint(vertex->position.GetX(), vertex->position.GetY(), point);
    const ZEOMathDirection direction(sum);
    const double angle = GetProjectionDirection(point).GetAngleTo(direction),
                 least = _Tolerance.LargeEpsgForAngleTest();
    // A direction parallel to the projection has a single point as its image and therefore no
    // tangent. Otherwise the direction is projected by means of a point one unit ahead. If several
    // source vertices give a tangent, the last one is kept.
    if (angle <= least || angle >= std::numbers::pi - least || !ProjectPoint2D(point + direction, image)) continue;
    _Plane.EvalPoint(image.GetX(), image.GetY(), ahead);
    tangent = ZEOMathDirection(ahead - point);
    isFound = true;
  }
  return isFound;
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources

void ZEOQDPolyPlanarProjectWiresEngine::AddImage(const ResultEdge& image) {
  ZEOQDPolyPlanarImages::Image record;
  const std::vector<int> visibility = RankSources(image);
  const Set* sources = Sources::GetSet(image.bars[0]);
  if (!sources) return;

  // The ranks in this list are positions in the set of the first bar. This relies on the sets of
  // all bars of the edge listing the same members in the same order.
  std::vector<int> runs(sources->Size());  // 1 if the source has the direction of the image
  for (std::size_t i = 0; i < image.bars.size(); ++i) {
    std::size_t rank = 0;
    for (const auto& [number, count] : *Sources::GetSet(image.bars[i])) {
      const int along = image.RunsAlong(i) ? count : -count;
      // A negative multiplicity means that the polygon runs against the source, which reverses the
      // meaning of the count. A count of -1 along the image with multiplicity -1 thus gives 1. If
      // the count is 0, the source runs both ways, which gives 2.
      const int run = along == 0 ? 2 : (along > 0) == (_Sources.GetMultiplicity(number) >= 0) ? 1 : -1;
      if (rank == runs.size()) return;
      // A source that changes its direction relative to the image from one bar to another also
      // gets 2.
      runs[rank] = i == 0 || runs[rank] == run ? run : 2;
      ++rank;
    }
  }

  // Lists the sources by visibility. The first level that has any sets the number in front: levels
  // 2, 0, 1 give the order second, third, first with 1 in front, and levels 1, 1, 2 give 2 in
  // front.
  for (int level = 0; level < 3; ++level) {
    std::size_t rank = 0;
    for (const auto& [number, count] : *sources) {
      const std::size_t at = rank++;
      if (visibility[at] != level) continue;
      record.sources.Append(_Sources.GetEdge(number));
      record.orientations.Append(runs[at]);
    }
    if (record.nbInFront == 0 && _Options.computesDistances) record.nbInFront = record.sources.Size();
  }
  images.all.push_back(std::move(record));
  images.rankOf.Insert(image.edge, static_cast<int>(images.all.size()));
}

// Returns for each source 0 if it is the only one in front somewhere, 1 if it is in front together with others, and 2
// if it is hidden.
std::vector<int> ZEOQDPolyPlanarProjectWiresEngine::RankSources(const ResultEdge& image) const {
  const Set* sources = Sources::GetSet(image.bars[0]);
  if (!sources) return {};
  // With a single source, or if distances aren't wanted, there is nothing to compare and all
  // sources count as visible. Otherwise each one starts as hidden and can only move forward.
  std::vector<int> levels(sources->Size(), sources->Size() > 1 && _Options.computesDistances ? 2 : 0);
  if (levels.empty() || levels[0] == 0) return levels;
  const double tolerance = _Tolerance.ResolutionForLengthTest();
  const std::size_t last = image.vertices.size() - 1;
  for (std::size_t i = 0; i <= last; ++i) {
    const auto* there = Sources::GetSet(image.vertices[i]);
    if (!there) continue;
    std::vector<std::size_t> front;
    double frontDepth = 0;
    std::size_t rank = 0;
    for (const auto& [number, count] : *sources) {
      const std::size_t at = rank++;
      double depth = 0;
      if (!_Sources.GetDepth(number, *there, depth)) continue;
      // Smaller depths are in front. A source that is nearer by more than the tolerance displaces
      // those collected so far, and one within the tolerance joins them.
      if (front.empty() || depth < frontDepth - tolerance) {
        front = {at};
        frontDepth = depth;
      } else if (depth <= frontDepth + tolerance) {
        front.push_back(at);
      }
    }
    // At the ends of their image, sources may meet without coinciding along it.
    const bool isEnd = last > 1 && (i == 0 || i == last);
    if (front.size() == 1) levels[front[0]] = 0;
    if (front.size() < 2 || isEnd) continue;
    // The minimum keeps a source at level 0 if it was alone in front at another vertex.
    for (const std::size_t at : front) levels[at] = std::min(levels[at], 1);
  }
  return levels;
}

void ZEOQDPolyPlanarProjectWiresEngine::ComputeDistances() {
  for (const ZEODomain* domain : _ResultDomains) {
    double distance = 0;
    for (ZEOCell* edge : domain->GetOrientedCells()) {
      // A domain is as far away as its farthest edge. The lookup needs the ranks from BuildEdges,
      // and the distances are appended in the order of the domains.
      distance = std::max(distance, _Edges[_RankOfEdge.Get(edge) - 1].distance);
    }
    _Distances.Append(distance);
  }
}

// A source vertex is named itself if it ends a single edge, and otherwise by its edges.
ZEOListPtrZEOGeometry ZEOQDPolyPlanarProjectWiresEngine::GetSourceCells(const ZEOPolyVertex2D* vertex) const {
  ZEOListPtrZEOGeometry cells;
  if (const auto* there = Sources::GetSet(vertex)) {
    for (const auto& [number, depth] : *there) {
      ZEOCell& cell = _Sources.GetCell(number);
      ZEOListPtrZEOCell edges;
      if (cell.GetDimension() == 0) cell.GetBoundedCells(GetInputBody(), edges, 1);
      if (edges.Size() < 2) {
        cells.Append(&cell);
      } else {
        cells.Append(edges);
      }
    }
  }
  // An edge can be found both by its own number and through its vertex, or through two merged
  // vertices.
  cells.RemoveDuplicates();
  return cells;
}

// Reports the edges and the free ends of the wires.
void ZEOQDPolyPlanarProjectWiresEngine::FillJournal() const {
  for (const ZEODomain* domain : _ResultDomains) {
    for (ZEOCell* edge : domain->GetOrientedCells()) {
      ZEOListPtrZEOGeometry sources;
      if (const Set* set = Sources::GetSet(_Edges[_RankOfEdge.Get(edge) - 1].bars[0])) {
        for (const auto& [number, count] : *set) sources.Append(&_Sources.GetCell(number));
      }
      Report(sources, *edge, GetJournalType(sources.Size()));
    }
  }

  ZEOMapOfPtrToInt valences;
  ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(_ResultDomains, valences);
  for (const ZEODomain* domain : _ResultDomains) {
    const auto& wire = static_cast<const ZEOWire&>(*domain);
    for (const int end : {1, 2}) {
      ZEOVertex* vertex = wire.GetVertex(end == 1 ? 0 : wire.GetNbEdges());
      // Wires that meet at a vertex, and closed wires, give it a higher valence, so only ends
      // where nothing continues are reported.
      if (valences.Get(vertex) != 1) continue;
      const ZEOListPtrZEOGeometry sources =
          GetSourceCells(static_cast<const ZEOPolyVertex2D*>(_PolygonVertexOf.Get(vertex)));
      const bool hasVertex = std::ranges::any_of(sources, [](auto* source) { return ZEOKVXCast<ZEOVertex>(source); });
      // An end without sources, or inside the image of a single edge, has no counterpart in the
      // input and is reported as created. Without a source vertex, the number of the end is added
      // to tell the two ends of a wire apart.
      const bool isNew = sources.Size() == 0 || (sources.Size() == 1 && !hasVertex);
      Report(sources, *vertex, isNew ? int(ZEOKVXJournal::Creation) : GetJournalType(sources.Size()),
             hasVertex ? nullptr : new ZEOKVXJournalInfo(end));
    }
  }
}

// Counts what happened to the sources, not the steps of the overlay, because one crossing may take several steps.
void ZEOQDPolyPlanarProjectWiresEngine::RefineEvents() {
  // The exchange sets all counters to zero. Those of the overlay then only tell whether there is
  // anything to count.
  const ZEOQDPolyPlanarEvents ofOverlay = std::exchange(_Events, {});
  if (ofOverlay.nbMergedVertices > 0 || ofOverlay.nbSplitBars > 0) {
    for (ZEOMapOfPtrToPtr::Iterator vertex(_ResultVertexOf); !vertex.End(); ++vertex) {
      const auto* sources = Sources::GetSet(static_cast<const ZEOPolyVertex2D*>(vertex.GetKey()));
      if (!sources) continue;
      int nbVertices = 0;
      for (const auto& [number, depth] : *sources) nbVertices += _Sources.GetCell(number).GetDimension() == 0;
      _Events.nbMergedVertices += std::max(nbVertices - 1, 0);
      // Source vertices that share a place count as one merge fewer than their number, and each
      // edge in the set counts as split there. Two vertices and one edge give one merge and one
      // split.
      _Events.nbSplitBars += sources->Size() - nbVertices;
    }
  }
  if (ofOverlay.nbMergedBars > 0) {
    for (const ResultEdge& edge : _Edges) {
      // Sources that coincide along an edge count once for the whole edge, however many bars it
      // has: three sources make two merges.
      if (const Set* sources = Sources::GetSet(edge.bars[0])) _Events.nbMergedBars += std::max(sources->Size() - 1, 0);
    }
  }
}
