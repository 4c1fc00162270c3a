/*
 * Projects wires into a polygon of vertices and bars, lets one or two overlays split and merge
 * these, and has wires built from what remains. `_Sources` accompanies the polygon through these
 * stages and records which source edges and vertices lie behind a vertex or bar. `_Edges` and
 * `_RankOfEdge` lead from a result edge back to its bars, which GetRegions needs after the run to
 * find the faces on both sides of a wire. The optimizer may replace the result edges, so it comes
 * last and renews these tables.
 */
#include "ZEOQDPolyPlanarProjectWiresEngine.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

HRESULT ZEOQDPolyPlanarProjectWiresEngine::Run() {
  if (FillPolygon() < 0 || Overlay(_Polygon) < 0 || SetProgressValue(50.0) < 0) return E_FAIL;
  BuildWires();
  // A missing result counts as success as soon as one edge was left out for its distance. If none
  // was, nothing explains the lack of wires, and the run fails.
  if (!_Result) return _IsAnyTooFar ? S_OK : E_FAIL;
  // These steps depend on their order: distances and journal are made for the edges as they were
  // built, and only then may OptimizeResult exchange them and add its own journal entries.
  if (_Options.computesDistances) ComputeDistances();
  if (_Journal) FillJournal();
  if (_Options.countsEvents) RefineEvents();
  return _Options.optimizes ? OptimizeResult() : S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The polygon

// Each end of an open wire, and each vertex of a closed one, becomes a single vertex of the polygon. Inner vertices of
// open wires get a new one at each pass: if a wire returns to one of them, the overlay has to find that, so that it
// counts as an event.
HRESULT ZEOQDPolyPlanarProjectWiresEngine::FillPolygon() {
  QDPOLYTRA("%s\n", "ZEOQDPolyPlanarProjectWiresEngine::ProjectWires");
  ZEOMapOfPtrToPtr vertexOf;
  // With `isCommon`, the vertex is first looked up by its source, so wires that share an end meet
  // in one polygon vertex, and a closed wire returns to the vertex it started from. Without it,
  // the new vertex isn't entered in the map, so later calls can't find it.
  const auto getVertex = [&](ZEOVertex& source, bool isCommon, ZEOPolyVertex2D*& vertex) -> HRESULT {
    if (isCommon && vertexOf.Locate(&source, vertex)) return S_OK;
    ZEOMathPoint point;
    source.GetPoint(point);
    if (AddVertex(_Polygon, point, _Sources.Add(source, 0), vertex) < 0) return E_FAIL;
    if (isCommon) vertexOf.Insert(&source, vertex);
    return S_OK;
  };

  ZEOSetOfPtr farEdges;
  if (ApplyMaxDistanceFilterOnInput(farEdges) < 0) return E_FAIL;
  _IsAnyTooFar = !farEdges.IsEmpty();
  for (const ZEODomain* domain : GetInputBody().GetDomains(1)) {
    const auto& wire = static_cast<const ZEOWire&>(*domain);
    const bool isClosed = wire.IsClosed();
    ZEOPolyVertex2D* previous = nullptr;  // end of the previous edge, if that was added
    for (int rank = 1; rank <= wire.GetNbEdges(); ++rank) {
      short orientation = 1, onCurve = 1;
      ZEOEdge* edge = wire.GetEdge(rank, &orientation);
      const ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&onCurve);
      ZEOVertex *start = wire.GetVertex(rank - 1), *end = wire.GetVertex(rank);
      if (!start || !end) return E_FAIL;
      // After a skipped edge there is no vertex to continue from, so the next edge makes its own
      // start. In an open wire of three edges whose second is too far, the first runs from the
      // common vertex 0 to a new vertex 1, and the third from a new vertex 2 to the common vertex
      // 3.
      if (!curve || farEdges.Contains(edge)) {
        previous = nullptr;
        continue;
      }
      ZEOPolyVertex2D *from = previous, *to = nullptr;
      if (!from && getVertex(*start, isClosed || rank == 1, from) < 0) return E_FAIL;
      if (getVertex(*end, isClosed || rank == wire.GetNbEdges(), to) < 0) return E_FAIL;
      if (AddBars(_Polygon, _Sources.Add(*edge, orientation), orientation, from, to, 1) < 0) return E_FAIL;
      previous = to;
    }
  }
  return S_OK;
}

// Finds the edges with points beyond the maximum distance.
HRESULT ZEOQDPolyPlanarProjectWiresEngine::ApplyMaxDistanceFilterOnInput(ZEOSetOfPtr& farEdges) const {
  constexpr const char* Name = "ZEOQDPolyPlanarProjectWiresEngine::ApplyMaxDistanceFilterOnInput";
  if (!_Options.hasMaxDistance) {
    QDPOLYTRA("%s _MaxDistFilter OFF, using input body\n", Name);
    return S_OK;
  }
  int nbKept = 0, domain = 0;
  const ZEOListPtrZEODomain wires = GetInputBody().GetDomains(1);
  for (const ZEODomain* wire : wires) {
    ++domain;
    int rank = 0;
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
      ++rank;
      const ZEOGeoPolyCurve* curve = edge->GetPolyCurve();
      if (!curve) continue;
      bool isTooFar = false;
      if (IsTooFar(*curve, isTooFar) < 0) return E_FAIL;
      if (isTooFar) farEdges.Insert(edge);
      nbKept += !isTooFar;
      QDPOLYTRA(isTooFar ? "%s dom %d/%d edg %d/%d skipping %s(T%d) with ori %d\n"
                         : "%s dom %d/%d edg %d/%d  keeping %s(T%d) with ori %d\n",
                Name, domain, wires.Size(), rank, wire->GetNbCells(), edge->GetTypeName(), edge->GetTag(), 2);
    }
  }
  QDPOLYTRA(farEdges.IsEmpty() ? "%s all edges are kept, using input body\n"
            : nbKept == 0      ? "%s all edges are ignored, returning null\n"
                               : "%s some edges are ignored, creating temp body\n",
            Name);
  return S_OK;
}

HRESULT ZEOQDPolyPlanarProjectWiresEngine::IsTooFar(const ZEOGeoPolyCurve& curve, bool& isTooFar) const {
  isTooFar = false;
  ZEOListValZEOMathPoint points;
  curve.GetPoints(&points);
  for (const ZEOMathPoint& point : points) {
    ZEOMathPoint2D image;
    double depth = 0;
    if (!ProjectPoint2D(point, image, &depth)) return E_FAIL;
    // One point at or beyond the limit is enough, on either side of the plane. With a maximum of
    // 10 and a resolution of 0.001, a depth of -10.002 is too far and 10.0005 isn't. The loop
    // doesn't stop there, so a later point that can't be projected still makes the call fail.
    if (std::abs(depth) >= _Options.maxDistance + _Tolerance.ResolutionForLengthTest()) isTooFar = true;
  }
  return S_OK;
}

HRESULT ZEOQDPolyPlanarProjectWiresEngine::AddVertex(ZEOPolyPolygon2D& polygon, const ZEOMathPoint& point, int source,
                                                     ZEOPolyVertex2D*& vertex) {
  ZEOMathPoint2D image;
  double depth = 0;
  if (!ProjectPoint2D(point, image, &depth)) return E_FAIL;
  polygon.AddVertex(image, vertex);
  _Sources.AddSet(vertex).Insert(source, depth);
  return S_OK;
}

HRESULT ZEOQDPolyPlanarProjectWiresEngine::AddBars(ZEOPolyPolygon2D& polygon, int edge, int direction,
                                                   ZEOPolyVertex2D* from, ZEOPolyVertex2D* to, int weight) {
  // The end points of the curve are skipped, because `from` and `to` already stand for them. Four
  // points give two new vertices and three bars: `from` to point 2, point 2 to point 3, and point
  // 3 to `to`.
  const ZEOListValZEOMathPoint points = _Sources.GetEdge(edge)->GetPolyPoints(static_cast<short>(direction));
  for (int rank = 2; rank <= points.Size(); ++rank) {
    ZEOPolyVertex2D* next = to;
    if (rank < points.Size() && AddVertex(polygon, points[rank], edge, next) < 0) return E_FAIL;
    ZEOPolyBar2D* bar = nullptr;
    if (polygon.AddBar(from, next, bar) < 0) return E_FAIL;
    Poly::SetWeight(bar, weight);
    // The set counts at least one occurrence, so an edge added with weight 0 or less still counts
    // as a source of the bar.
    _Sources.AddSet(bar).Insert(edge, std::max(weight, 1));
    from = next;
  }
  return S_OK;
}

ZEOPolyPolygonOverlayOptions2D ZEOQDPolyPlanarProjectWiresEngine::MakeOverlayOptions(bool isSweep) const {
  ZEOPolyPolygonOverlayOptions2D options;
  options.SetSoftwareConfiguration(_Configuration.Get());
  options.UpdateLevels();
  // A sweep gets only its own resolution, neither the model tolerance nor the merge tolerance.
  // `sweepFactor` must have a value here, which Overlay ensures by deriving `isSweep` from it. A
  // factor of 0.5 and a resolution of 0.001 give 0.0005.
  if (isSweep) {
    options._SweepMode = 1;
    options._SweepResolution = *_Options.sweepFactor * _Tolerance.ResolutionForLengthTest();
  } else if (!_Options.isNonTolerant) {
    options.SetQDTolerance(_Tolerance);
    if (_Options.mergeTolerance) options.SetOverlayingTolerance(*_Options.mergeTolerance);
  }
  return options;
}

// A sweep is followed by a tolerant pass over its result, unless the options exclude that.
HRESULT ZEOQDPolyPlanarProjectWiresEngine::Overlay(ZEOPolyPolygon2D& polygon) {
  // One observer serves both passes, so their events are added to `_Events` together, even if a
  // pass fails.
  ZEOQDPolyPlanarProjectObserver2D observer(_Sources);
  const bool isSweep = _Options.sweepFactor.has_value();
  HRESULT result = RunOverlay(polygon, MakeOverlayOptions(isSweep), observer);
  if (result >= 0 && isSweep && !_Options.isNonTolerant) {
    result = RunOverlay(polygon, MakeOverlayOptions(false), observer);
  }
  _Events += observer.GetEvents();
  return result;
}

HRESULT ZEOQDPolyPlanarProjectWiresEngine::RunOverlay(ZEOPolyPolygon2D& polygon,
                                                      const ZEOPolyPolygonOverlayOptions2D& options,
                                                      ZEOPolyPolygonObserver2D& observer) {
  ZEOPolyBooleanOper2D overlay(options);
  overlay.Set(polygon, 0);
  return overlay.Run(0, &observer);
}

// ---------------------------------------------------------------------------------------------------------------------
// After the run

ZEOQDPolyPlanarRegions ZEOQDPolyPlanarProjectWiresEngine::GetRegions() const {
  ZEOQDPolyPlanarRegions regions;
  struct Place {
    int face = 0, loop = 0;
  };
  // Entry 0 is the outside with loop 0. A loop that isn't in `placeOf` yields 0 and therefore ends
  // up here.
  std::vector<Place> places(1);
  ZEOMapOfPtrToInt placeOf;
  ZEOPolyFaceIter2D faces(_Polygon);
  while (const ZEOPolyFace2D* face = faces.Next()) {
    ZEOPolyLoop2D* outer = nullptr;
    Poly::GetOuterLoop(const_cast<ZEOPolyFace2D*>(face), outer);
    ZEOPolyVertex2D* start;
    // The outside is recognized by an outer loop without bars. It takes number 0 and uses up no
    // face number, so the others are numbered without a gap wherever it comes in the iteration.
    const bool isOutside = !ZEOPolyLoopBarIter2D(outer).Next(start);
    const int number = isOutside ? 0 : ++regions.nbFaces;
    ZEOPolyFaceLoopIter2D loops(face);
    for (int rank = 0; const ZEOPolyLoop2D* loop = loops.Next(); ++rank) {
      placeOf.Insert(loop, static_cast<int>(places.size()));
      places.push_back({number, rank});
      // Rank 0 is the empty outer loop, so the last rank is the number of loops that have bars.
      if (isOutside) regions.nbOutsideLoops = rank;
    }
  }

  for (const ZEODomain* domain : _ResultDomains) {
    short orientation = 1;
    const ResultEdge& edge = _Edges[_RankOfEdge.Get(domain->GetCell(1, &orientation)) - 1];
    ZEOPolyLoop2D *left, *right;
    ZEOPolyPolygonTools2D::GetLoops(edge.bars[0], left, right);
    // GetLoops gives the sides of the bar, but those of the wire are needed. If the bar runs
    // against the edge and the edge against the wire, the two reversals cancel out; a swap is due
    // only when exactly one of them is reversed.
    if (edge.RunsAlong(0) != (orientation == 1)) std::swap(left, right);
    const Place onLeft = places[placeOf.Get(left)], onRight = places[placeOf.Get(right)];
    regions.leftFaces.Append(onLeft.face);
    regions.leftLoops.Append(onLeft.loop);
    regions.rightFaces.Append(onRight.face);
    regions.rightLoops.Append(onRight.loop);
  }
  return regions;
}

// Returns 1 if nothing changed. An error in this step doesn't fail the run, because the result is usable without it.
HRESULT ZEOQDPolyPlanarProjectWiresEngine::OptimizeResult() {
  const ZEORef<ZEOKVXJournalList> journal(_Journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
  ZEOQDPolySubOperator optimize(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, _Result);
  });
  if (optimize.Run() != S_OK || optimize.GetResult() == _Result) return S_FALSE;

  for (ZEODomain*& domain : _ResultDomains) domain = optimize->ReadImage(static_cast<ZEOWire&>(*domain));
  for (ResultEdge& edge : _Edges) {
    ZEOCell* image = optimize->ReadImage(*edge.edge);
    const int rank = images.rankOf.Get(edge.edge);
    // Edges without a new image keep their entries. The rank found in `images` is also used for
    // `_RankOfEdge`, so both maps have to number the edges alike. Only the keys change;
    // `images.all` and `_Edges` keep their order.
    if (!image || image == edge.edge || rank == 0) continue;
    images.rankOf.Remove(edge.edge);
    images.rankOf.Insert(image, rank);
    _RankOfEdge.Remove(edge.edge);
    _RankOfEdge.Insert(image, rank);
    edge.edge = static_cast<ZEOEdge*>(image);
  }
  SetResult(optimize.TakeResult());
  if (_Journal) {
    _Journal->InsertCopy(*journal);
    _Journal->Tass();
  }
  return S_OK;
}
