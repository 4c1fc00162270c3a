/*
 * Projects a body of wires or points along a direction onto a target by sweeping it and
 * intersecting the sweep with the target. The source is converted to a polyhedral body if
 * necessary and flattened onto a plane across the direction, then swept through the target.
 * `_Journal` links the cells of all steps, and the distances, the folds and the orientations are
 * derived from these links, so it has to stay complete until the end. If only the nearest image is
 * wanted, the result is divided into separate pieces, and those further away are removed.
 * Intermediate bodies belong to `_Working`, which releases only the final result.
 */
#include "ZEOQDPolyDirProjectTopElement.h"

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyReach.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOOuterPoints.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"
#include "projection/ZEOQDPolyDirProjectEdgeMatching.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyDisconnectWireTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

using Element = ZEOQDPolyDirProjectTopElement;

namespace {

void TraceMatching(const char* warning) {
  QDPOLYTRA("ZEOQDPolyDirectionalProjectionTopExt::ComputeDistDomain *** WARNING *** %s\n", warning);
}

}  // namespace

// Returns S_OK with a body that the caller takes over. S_FALSE means that no domain is left or
// that no nearest one can be chosen, and `result` is null then, as it is after an error.
HRESULT Element::Run(ZEOBody*& result, ZEOKVXJournalList* journal) {
  result = nullptr;
  _Journal.Reset(new ZEOKVXJournalList(_Configuration.Get()));
  _Sources = &GetInputBody();
  ZEOTopData conversion(_Configuration.Get(), ZEORef(new ZEOKVXJournalList(_Configuration.Get())).Get());
  const bool isConverted = !ZEOTopTools::IsAKVXPolyhedralTopology(_Sources);
  if (isConverted) {
    _Sources = _Working.Add(
        ZEOQDPolyOperUtil::ConvertExactBodyToPolyBody(&_PolyFactory, conversion, _Sources, ZEOKVXJournal::Creation));
    if (!_Sources) return E_FAIL;
  }

  HRESULT code = FlattenBody();
  if (code == S_OK) code = ExtrudeAlongDirection();
  // A flat wire may overlap itself, so that it can't be swept. The planar projection merges the overlapping parts.
  if (code < 0 && _IsProfileFlat && _Profile == _Sources && !HasBeenInterrupted()) {
    // This retry is made only if the profile is still the source itself, that is, if it hasn't
    // been projected yet. The error of the failed sweep is dropped so that it doesn't outlive a
    // successful second attempt.
    _Error.Reset();
    code = ProjectOntoPlane();
    if (code == S_OK) code = ExtrudeAlongDirection();
  }
  if (code == S_OK) code = EnsureShellBody();
  // The folds have to be separated before the domains are listed, because distances are computed
  // for each domain as a whole.
  if (code == S_OK && _Options.keepsNearestOnly && _Result->GetDimension() == 1) code = SeparateFolds();
  if (code != S_OK) return code;
  if (_Options.keepsNearestOnly) TakeWallsAsPoints();

  if (_Options.keepsOriginalOrientation) UpdateXWireOrientations();
  _Domains = _Result->GetDomains();
  _Distances = ZEORawColldouble();
  // Gives each domain an entry of 0, since ComputeDistDomain raises these values by rank and
  // doesn't append any.
  for (int rank = 1; rank <= _Domains.Size(); ++rank) _Distances.Append(0.0);
  const bool isToChoose = _Options.keepsNearestOnly && _Domains.Size() > 1;
  if (_Options.computesDistances || _Options.maxDistance || isToChoose) ComputeDistDomain();
  if (_Options.maxDistance) KeepDomainsWithin(*_Options.maxDistance);
  // `_MinimumDistance` was computed over all domains, before the maximum distance removed some. If
  // even the nearest one is too far away, nothing is left and the run ends with S_FALSE.
  if (isToChoose) KeepDomainsWithin(_MinimumDistance);
  // Pieces that are equally near may remain together if they lie side by side. If they overlap as
  // seen along the direction, the choice is ambiguous.
  if (_Domains.Size() == 0 || (isToChoose && LieOverEachOther())) return S_FALSE;
  ForgetInnerVertices();

  if (journal) {
    // The caller's journal first gets the step from the input to the converted body, then the
    // steps from there to the result. The converted body is only a working body, so its cells are
    // taken out again at the end.
    if (isConverted) journal->InsertCopy(*conversion.GetJournal());
    journal->InsertCopy(*_Journal);
    if (isConverted) _ToolKit.DeleteReportingBodyCellsFromJournal(*_Sources, *journal);
  }
  result = _Working.Release(_Result);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The steps

// Takes over the result and the error of the step.
HRESULT Element::RunStep(ZEOQDPolySubOperatorBase& step, double start, double end, ZEOBody*& made) {
  // The body made is handed to `_Working` whatever the code is, so it has an owner even if the
  // step failed. An error is taken over only for negative codes, not for S_FALSE.
  const HRESULT code = TrySubOperator(step, start, end);
  if (code < 0) _Error.Reset(step.TakeError());
  made = _Working.Add(step.TakeResult());
  return code;
}

// Chooses the plane and decides whether the body already lies in it. A plane given in the options
// has to contain the body, otherwise the step fails, while without one the body may be projected.
HRESULT Element::FlattenBody() {
  _Profile = _Sources;
  ZEOListValZEOMathPoint points;
  if (ZEOGetOuterPoints(*_Sources, points) < 0 || points.Size() == 0) return E_FAIL;
  _Plane = _Options.plane ? *_Options.plane : ZEOMathPlane(points[1], _Direction);
  double low = ZEOMathInfinite, high = -ZEOMathInfinite;
  for (const ZEOMathPoint& point : points) {
    low = std::min(low, _Plane.GetSignedDistance(point));
    high = std::max(high, _Plane.GetSignedDistance(point));
  }
  if (!_Options.plane) {  // the plane lies in the middle of the body
    // The distances were measured from a plane through the first point. If they range from -2 to
    // 6, the origin moves by 2 along the normal, and the range becomes -4 to 4.
    _Plane.SetOrigin(points[1] + (low + high) / 2 * _Plane.GetNormal());
    high = (high - low) / 2;
    low = -high;
  }
  _IsProfileFlat = std::max(-low, high) < _Tolerance.GetResolution();
  if (_IsProfileFlat) return S_OK;
  if (_Options.plane) return E_FAIL;
  // If the variable is set, the body stays as it is and is swept along the direction without a
  // flat profile.
  return ZEOQDPolyVariables::ZEOQDPolyDirProjectTopElement_DoNotForcePlanarStep ? S_OK : ProjectOntoPlane();
}

HRESULT Element::ProjectOntoPlane() {
  ZEOQDPolySubOperator flatten(MakeTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, _Sources, _Plane);
  });
  _IsProfileFlat = true;
  const HRESULT code = RunStep(flatten, 0.0, 20.0, _Profile);
  // The planar projection may fail because the wires shrink to points. If this is true of all
  // wires, the points replace the profile and the step still succeeds.
  return code < 0 && !HasBeenInterrupted() && TakeWiresAsPoints() ? S_OK : code;
}

// Wires that run along the direction are seen as points. Each is represented by its first vertex.
bool Element::TakeWiresAsPoints() {
  ZEOBody* points = _Working.Add(_PolyFactory.CreateBody());
  for (const ZEODomain* wire : _Sources->GetDomains(1)) {
    ZEOVertex* first = static_cast<const ZEOWire*>(wire)->GetVertex(0);
    ZEOMathPoint start;
    first->GetPoint(start);
    for (const auto& [edge, orientation] : wire->GetOrientedCells()) {
      for (const ZEOMathPoint& point : ZEOQDPolyGetPointsAlong({edge}, {orientation})) {
        // The norm of the cross product is the distance from the line through `start` along the
        // direction. An offset of (3, 0, 4) with the direction (0, 0, 1) gives 3. One point too
        // far aside is enough to give up, and the profile and the flags are still unchanged then.
        if (((point - start) ^ _Direction).Norm() > _Tolerance.GetResolution()) return false;
      }
    }
    // Uses the vertex of the source itself, so that the journal leads from the images straight
    // back to the source.
    points->AddDomain(*_PolyFactory.CreateVertexInVolume(*first));
  }
  _Error.Reset();
  _Profile = points;
  _IsProfileFlat = false;
  _AreWiresPoints = true;
  return true;
}

// Sweeps well past the target, because narrow ribbons of long triangles don't intersect it in clean lines.
HRESULT Element::ExtrudeAlongDirection() {
  ZEOMathBox box;
  ZEOMathPoint low, high;
  if (_Profile->GetBoundingBox(box) < 0 || box.GetExtremities(low, high) < 0) return E_FAIL;
  // The margin is at least the diagonal of the profile's box, so it grows with the size of the
  // body.
  const double margin = std::max(_Tolerance.LargeResolutionForLengthTest(), low.DistanceTo(high));
  double offsets[2];
  const HRESULT code = ZEOQDPolyReach(*_Profile, _Direction).GetRange(_Target, margin, offsets[0], offsets[1]);
  if (code != S_OK) return code;
  ZEOQDPolySubOperator extrude(MakeTopData(), [&](ZEOTopData* topData) {
    return _IsProfileFlat ? ZEOCreatePolyLinearExtrusionTopOper(&_PolyFactory, topData, _Profile, _Plane, offsets)
                          : ZEOCreatePolyLinearExtrusionTopOper(&_PolyFactory, topData, _Profile, _Direction, offsets);
  });
  const HRESULT swept = RunStep(extrude, 20.0, 40.0, _Sweep);
  // The edges have to be in the journal before the intersection runs, so that points made on them
  // can be traced back to the faces, and from there to the source.
  if (swept == S_OK) ReportInnerEdges();
  return swept;
}

// The sweep of a corner may be the only part that touches the target. The extrusion doesn't report where such edges
// come from.
void Element::ReportInnerEdges() {
  for (ZEOCell* edge : _Sweep->GetCells(1)) {
    ZEOListPtrZEOCell faces;
    edge->GetBoundedCells(*_Sweep, faces, 2);
    // An edge with a single face is on the border of the sweep. Only those between two or more
    // faces come from corners of the profile.
    if (faces.Size() < 2) continue;
    _Journal->ReportCreation(ZEOListPtrZEOGeometry(faces), edge);
    // Remembered because the entry is temporary: EnsureShellBody reports these edges as deleted
    // once the intersection is done.
    _InnerEdges.Append(edge);
  }
}

// Wires were swept into shells, which intersect the target in wires, and points into lines, which intersect it in
// points.
HRESULT Element::EnsureShellBody() {
  // Chooses the intersection by the dimension of the sweep. Afterwards the journal is rid of the
  // sweep and the flattened profile, so that it leads from the source to the image directly.
  HRESULT code = S_FALSE;
  if (_Sweep->GetDimension() == 2) {
    ZEOQDPolySubOperator intersect(MakeTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, &_Target, _Sweep);
    });
    if (intersect) {
      // Otherwise the journal names no sources of points where a wire only touches the target, as seen along the
      // direction.
      static_cast<ZEOQDPolyWrappingOperTopExt&>(intersect->GetPolyOperExtension()).SetCellsJournalExpected(0, 1, 1);
      intersect->SetDirectAxisSystem(1);
      // The target is the first operand here and the second one in the other branch, so the rank
      // that goes with `liesOnTarget` differs.
      intersect->SetLyingOnOperand(_Options.liesOnTarget, 1);
      if (_Options.isPlanarModeling) intersect->EnablePlanarModeling();
    }
    code = RunStep(intersect, 40.0, 90.0, _Result);
  } else {
    ZEOQDPolySubOperator intersect(MakeTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyIntersectWireTopOper(&_PolyFactory, topData, _Sweep, &_Target);
    });
    if (intersect) {
      intersect->SetLyingOnOperand(0, 1);
      intersect->SetLyingOnOperand(_Options.liesOnTarget, 2);
    }
    code = RunStep(intersect, 40.0, 90.0, _Result);
  }
  if (code != S_OK) return code;
  // The inner edges are reported as deleted before the cells of the sweep are taken out of the
  // journal.
  if (_InnerEdges.Size() > 0) _Journal->ReportDeletion(_InnerEdges);
  _ToolKit.DeleteReportingBodyCellsFromJournal(*_Sweep, *_Journal);
  // If the profile is the source, or consists of its vertices, its cells have to stay in the
  // journal, because the distances and orientations are looked up by them.
  const bool isOwnProfile = _Profile != _Sources && !_AreWiresPoints;
  if (isOwnProfile) _ToolKit.DeleteReportingBodyCellsFromJournal(*_Profile, *_Journal);
  return S_OK;
}

// The image runs around a solid: along the near side, back along the far side, and between them down the walls that are
// parallel to the direction. The two sides become separate wires, so that each has its own distance. The parts on the
// walls are removed.
HRESULT Element::SeparateFolds() {
  ZEOBody* folds = _Working.Add(_PolyFactory.CreateBody());
  ZEOMapOfPtrToPtr edgeAt;  // by vertex: the edge there
  const auto addFold = [&](const ZEOMathPoint& place, ZEOEdge* edge) {
    ZEOVertex* vertex = _ToolKit.BuildPolyVertexInSpace(place);
    folds->AddDomain(*_PolyFactory.CreateVertexInVolume(*vertex));
    edgeAt.Insert(vertex, edge);
  };
  for (const ZEODomain* wire : _Result->GetDomains(1)) {
    const std::vector<Bar> bars = GetBars(*wire);
    // An open wire has one joint fewer than bars, while a closed one also joins the last bar to
    // the first. Four bars have 3 joints or 4. Without bars the unsigned difference may wrap
    // around, but the loop condition on `bars.size()` keeps that from mattering.
    const std::size_t nbJoints = bars.size() - !static_cast<const ZEOWire*>(wire)->IsClosed();
    for (std::size_t k = 0; bars.size() > 1 && k < nbJoints; ++k) {
      const Bar &bar = bars[k], &next = bars[(k + 1) % bars.size()];
      if (!IsFold(bar, next)) continue;
      addFold(bar.end, bar.edge);
      // GetBars leaves out the walls, so two neighbouring bars may end and begin at different
      // heights. The wire is then cut at both ends of the wall, which makes the wall a piece of
      // its own that AddPieces can drop.
      if (bar.end.DistanceTo(next.start) > _Tolerance.GetResolution()) addFold(next.start, next.edge);
    }
  }
  if (edgeAt.Size() == 0) return S_OK;

  ZEOQDPolySubOperator disconnect(MakeTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDisconnectWireByVtx(&_PolyFactory, topData, _Result, folds);
  });
  ZEOBody* cut = nullptr;
  if (RunStep(disconnect, 90.0, 95.0, cut) != S_OK) return E_FAIL;
  // The map leads from each new vertex to the fold vertex that caused the cut. `edgeAt` then leads
  // from there to the edge of the image.
  ZEOMapOfPtrToPtr foldAt;
  disconnect->GetMapOfNewVertices(foldAt);
  _Result = _Working.Add(_PolyFactory.CreateBody());
  for (const ZEODomain* wire : cut->GetDomains(1)) AddPieces(static_cast<const ZEOWire&>(*wire), foldAt, *_Result);
  for (ZEOMapOfPtrToPtr::Iterator it(foldAt); !it.End(); ++it) {
    auto* vertex = static_cast<ZEOVertex*>(it.GetKey());
    ZEOListPtrZEOGeometry sources;
    // Vertices that already have a source keep it. The others get the sources of the edge that was
    // cut, because their distances could not be traced otherwise.
    if (_Journal->FindFirsts(vertex, sources) == S_OK) continue;
    _Journal->FindFirsts(static_cast<ZEOEdge*>(edgeAt.Get(it.GetData())), sources);
    _Journal->ReportCreation(sources, vertex);
  }
  // `_Result` already holds only the pieces that were kept, so this reports the cells of the walls
  // that were dropped.
  ReportDeletion(cut->GetCells());
  if (!_Options.liesOnTarget) return S_OK;

  // Edges that were cut have lost the reference to their support.
  ZEOQDPolySubOperator layDown(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, _Result, &_Target);
  });
  if (!layDown) return E_FAIL;
  layDown->SetDuplicationMode(0);
  // Works on `_Result` in place, so no new body is taken over, unlike in RunStep.
  return TrySubOperator(layDown, 95.0, 100.0);
}

// If a wire ends over a corner of a solid, its sweep only intersects the upright edge there. Both ends of that edge are
// images.
void Element::TakeWallsAsPoints() {
  const ZEOListPtrZEODomain walls = _Result->GetDomains(1);
  // Does nothing if at least one wire has a bar, since the image can then be seen as a line.
  if (!std::ranges::all_of(walls, [this](const ZEODomain* wire) { return GetBars(*wire).empty(); })) return;
  const ZEOListPtrZEOCell former = _Result->GetCells();
  for (ZEODomain* domain : walls) {
    const auto* wall = static_cast<const ZEOWire*>(domain);
    // Vertex 0 is the start of the wire and the vertex with the number of edges is its end.
    for (const int rank : {0, wall->GetNbEdges()}) {
      ZEOVertex* end = wall->GetVertex(rank);
      _Result->AddDomain(*_PolyFactory.CreateVertexInVolume(*end));
      if (_Journal->GetFirsts(*end).Size() > 0) continue;
      // Edges count from 1, so both vertex 0 and vertex 1 would belong to edge 1. In a wire of 3
      // edges, the ends 0 and 3 take their sources from the edges 1 and 3.
      _Journal->ReportCreation(_Journal->GetFirsts(*wall->GetCell(std::max(rank, 1))), end);
    }
    _Result->RemoveDomain(*domain, 1);
  }
  ReportDeletion(former);
}

// Takes into account that a closed wire may begin inside a piece.
void Element::AddPieces(const ZEOWire& wire, const ZEOMapOfPtrToPtr& cuts, ZEOBody& body) {
  const int nbEdges = wire.GetNbEdges();
  int first = 0;
  while (wire.IsClosed() && first < nbEdges && !cuts.Contains(wire.GetVertex(first))) ++first;
  ZEOListPtrZEOCell edges;
  ZEORawCollint orientations;
  // A closed wire is walked from its first cut vertex on, past its end. With 5 edges and cuts at
  // the vertices 2 and 4, `first` is 2 and the pieces are the edges 3, 4 and 5, 1, 2. Starting at
  // vertex 0 would split the second piece. Without any cut, `first` is 5, and the remainder brings
  // the walk back to edge 1.
  for (int k = first; k < first + nbEdges; ++k) {
    short orientation = 1;
    edges.Append(wire.GetEdge(k % nbEdges + 1, &orientation));
    orientations.Append(orientation);
    if (k + 1 < first + nbEdges && !cuts.Contains(wire.GetVertex((k + 1) % nbEdges))) continue;
    const ZEOBody* piece = _Working.Add(_ToolKit.CreateBodyFromListOfCells(edges, &orientations));
    // A piece without bars runs along the direction, so it is a wall and is left out.
    if (piece && !GetBars(*piece->GetDomain(1)).empty()) body.AddDomain(*piece->GetDomain(1));
    edges.RemoveAll();
    orientations.RemoveAll();
  }
}

// Leaves out bars that are seen as points.
std::vector<Element::Bar> Element::GetBars(const ZEODomain& wire) const {
  std::vector<Bar> bars;
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    // The points are taken in the direction of the wire, so that the bars of all its edges follow
    // one another.
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints(static_cast<short>(orientation));
    for (int rank = 2; rank <= points.Size(); ++rank) {
      // Compares the points as seen along the direction, but the bars that are kept store the
      // positions in space.
      if (Flatten(points[rank] - points[rank - 1]).Norm() <= _Tolerance.GetResolution()) continue;
      bars.push_back({edge, points[rank - 1], points[rank]});
    }
  }
  return bars;
}

// Returns whether the image turns back here although its source doesn't.
bool Element::IsFold(const Bar& bar, const Bar& next) const {
  const ZEOMathVector way = bar.end - bar.start, nextWay = next.end - next.start;
  // Within one edge, a turn of up to 90 degrees isn't a fold, which saves looking up the sources.
  // Bars of different edges are always compared with them.
  if (bar.edge == next.edge && Flatten(way) * Flatten(nextWay) >= 0) return false;
  const double agreement = GetAgreement(*bar.edge, bar.start + 0.5 * way, way);
  // The product is negative only if one bar runs along its source and the other against it. If one
  // of them can't be decided, it is 0 and the wire isn't cut. A corner that the source has too
  // gives equal signs.
  return agreement * GetAgreement(*next.edge, next.start + 0.5 * nextWay, nextWay) < 0;
}

// Journals don't report vertices between the edges of a wire.
void Element::ForgetInnerVertices() {
  for (ZEOKVXJournal* item = _Journal->Next(nullptr); item; item = _Journal->Next(item)) {
    ZEOListPtrZEOGeometry created;
    item->GetLastObjs(created);
    const auto* vertex = created.Size() == 1 ? ZEOKVXCast<ZEOVertex>(created[1]) : nullptr;
    if (!vertex || !_Result->IsHolding(*vertex) || vertex->IsOnBorder(*_Result)) continue;
    // Goes on from the item that the removal returns, because the removed one can't be used to
    // find the next.
    item = _Journal->RemoveItem(item);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Distances

void Element::ComputeDistDomain() {
  // The distance of a domain is the largest one of its cells, and `_MinimumDistance` is the
  // smallest one of the domains. Cells without a source in the journal add nothing.
  for (int rank = 1; rank <= _Domains.Size(); ++rank) {
    double& distance = _Distances[rank];
    for (const auto& [cell, orientation] : _Domains[rank]->GetOrientedCells()) {
      for (ZEOGeometry* first : _Journal->GetFirsts(*cell)) {
        auto* source = ZEOKVXCast<ZEOCell>(first);
        // The journal may name geometry that isn't part of the source body, such as faces of the
        // target, so this is checked first.
        if (source && _Sources->IsHolding(*source)) distance = std::max(distance, GetDistance(*source, *cell));
      }
    }
    _MinimumDistance = rank == 1 ? distance : std::min(distance, _MinimumDistance);
  }
}

// Edges are matched with their source edge, and points are compared with the source point or with
// the heights at which the source edge passes over them. An edge whose source is no edge counts as
// 0.
double Element::GetDistance(ZEOCell& source, ZEOCell& image) const {
  auto* edge = ZEOKVXCast<ZEOEdge>(&source);
  if (auto* imageEdge = ZEOKVXCast<ZEOEdge>(&image)) {
    if (!edge) return 0;
    ZEOQDPolyDirProjectEdgeMatching matching(*edge, *imageEdge, _Direction, _Configuration.Get());
    double min = 0, max = 0;
    if (matching.Run() < 0 || matching.GetProjectionDistances(min, max) < 0) {
      TraceMatching("EdgeMatchingOper failed");
    } else if (matching.GetImageEdgeMatchingDiag() != ZEOQDPolyEdgeMatchingFull) {
      TraceMatching("ImageEdge not Full Matching");
    } else if (matching.GetSourceEdgeMatchingDiag() < ZEOQDPolyEdgeMatchingPartial) {
      TraceMatching("SourceEdge not matching");
    }
    // The warnings don't stop the computation. After a failed matching this is 0, and after a
    // partial one it is the largest distance of the parts that were matched.
    return max;
  }
  ZEOMathPoint place, of;
  static_cast<ZEOVertex&>(image).GetPoint(place);
  if (!edge) {
    double distance = 0;
    // A wire seen as a point is represented by its first vertex only, so all vertices of the wire
    // are compared with the image and the farthest one counts. For images of single points, the
    // list has just the source itself.
    for (const ZEOCell* end :
         _AreWiresPoints ? _Sources->GetSingleDomain(source)->GetCells(0) : ZEOListPtrZEOCell{&source}) {
      static_cast<const ZEOVertex*>(end)->GetPoint(of);
      distance = std::max(distance, of.DistanceTo(place));
    }
    return distance;
  }
  // The wire passes over a tip of the target.
  double distance = 0;
  ZEORawColldouble heights;
  // The edge may pass over the place more than once, so the largest difference in height is taken.
  // Both heights are measured from `_Plane`.
  FindPassages(*edge, place, &heights);
  for (const double height : heights) {
    distance = std::max(distance, std::fabs(height - _Plane.GetSignedDistance(place)));
  }
  return distance;
}

ZEOListValZEOCrvParam Element::FindPassages(const ZEOEdge& edge, const ZEOMathPoint& place,
                                            ZEORawColldouble* heights) const {
  ZEOListValZEOCrvParam params;
  // The place is projected onto the plane first, so it is compared with the edge as seen from
  // there, whatever its height.
  ZEOQDPolyBasicGeoServices::RetrievePolyCrvPtsFromProjectedPt(_Configuration.Get(), _Plane, _Plane.Project(place),
                                                               *edge.GetPolyCurve(), _Tolerance.GetResolution(), params,
                                                               heights);
  return params;
}

void Element::KeepDomainsWithin(double distance) {
  const ZEOListPtrZEOCell all = _Result->GetCells();
  // Runs backward, so that removing an entry doesn't shift the ranks still to be visited. Each
  // domain is removed together with its distance, which keeps both lists parallel.
  for (int rank = _Domains.Size(); rank > 0; --rank) {
    // Within the resolution, a domain still counts as near enough. With a limit of 5 and a
    // resolution of 0.1, a distance of 5.05 is kept and 5.2 is removed.
    if (_Distances[rank] <= distance + _Tolerance.GetResolution()) continue;
    _Result->RemoveDomain(*_Domains[rank], 1);
    _Domains.RemoveAt(rank);
    _Distances.RemoveAt(rank);
  }
  ReportDeletion(all);
}

// Reports those of the former cells that are no longer in the result.
void Element::ReportDeletion(const ZEOListPtrZEOCell& former) {
  ZEOListPtrZEOGeometry deleted;
  for (ZEOCell* cell : former) {
    // Cells shared with a remaining domain are still in the result, so they aren't reported.
    if (!_Result->IsHolding(*cell)) deleted.Append(cell);
  }
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);
}

// Pieces side by side have at most single points in common, as seen along the direction.
bool Element::LieOverEachOther() {
  if (_Domains.Size() < 2) return false;
  ZEOQDPolySubOperator flatten(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, _Result, _Plane);
  });
  if (!flatten) return false;
  flatten->SetProjectionDirection(_Direction);
  // The counter has to be switched on before the run, since the numbers are read from it
  // afterwards.
  flatten->EnableEventsCounter();
  if (TrySubOperator(flatten, 90.0, 95.0) != S_OK) return false;
  // Points overlap if vertices merge. For wires only merged edges count, because wires side by
  // side may well meet in a point.
  return (_Result->GetDimension() == 0 ? flatten->GetNbMergedVertices() : flatten->GetNbMergedEdges()) > 0;
}

void Element::CopyResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const {
  domains = _Domains;
  distances = _Distances;
}

// ---------------------------------------------------------------------------------------------------------------------
// Orientation

void Element::UpdateXWireOrientations() {
  for (ZEODomain* domain : _Result->GetDomains(1)) {
    double agreement = 0;  // length of the edges that run like their sources, minus that of the others
    for (const auto& [edge, orientation] : domain->GetOrientedCells<ZEOEdge>()) {
      agreement += orientation * GetAgreement(*edge);
    }
    auto* wire = static_cast<ZEOWire*>(domain);
    if (agreement < -_Tolerance.GetResolution()) {
      wire->Invert();
    } else if (agreement < _Tolerance.GetResolution()) {
      QDPOLYTRA(
          "ZEOQDPolyDirProjectTopElement::UpdateXWireOrientations : ambiguous orientation for result wire, Tag = %d\n",
          wire->GetTag());
    }
  }
}

// Returns the length of the edge, which is negative if it runs against its sources, as seen along the projection.
double Element::GetAgreement(const ZEOEdge& image) const {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  ZEOMathPoint place;
  ZEOMathDirection tangent;
  // The middle of the edge stands for all of it. If it can't be evaluated or gives no decision,
  // the edge has no say.
  if (evaluation.EvalPointAndTangentOnEdge(image, 0.5, place, tangent) < 0) return 0;
  const double cosine = GetAgreement(image, place, tangent);
  return cosine == 0 ? 0 : std::copysign(image.GetLength(), cosine);
}

// Returns a positive value if the vector `direction` along the edge points in the direction of the edge's sources, as
// seen along the projection, and 0 if that can't be decided.
double Element::GetAgreement(const ZEOEdge& image, const ZEOMathPoint& place, const ZEOMathVector& direction) const {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  ZEOMathVector sum;
  for (const ZEOGeometry* first : _Journal->GetFirsts(image)) {
    const auto* source = ZEOKVXCast<ZEOEdge>(first);
    short orientation = 1;
    // The orientation in the body counts, not that of the edge alone, so that the image follows
    // the way the source wire runs.
    if (!source || !_Sources->IsHolding(*source) || source->GetOrientationInBody(*_Sources, orientation) != 0) continue;
    for (const ZEOCrvParam& param : FindPassages(*source, place)) {
      ZEOMathDirection along;
      // All passages of the sources over the place are added up as flattened tangents. If the
      // source runs there both ways, they cancel out and the result is undecided.
      if (evaluation.EvalTangentOnEdge(*source, param, along) >= 0) sum = sum + orientation * Flatten(along);
    }
  }
  // Dividing by the length makes the value independent of how long the vector is. A vector nearly
  // parallel to the projection has almost no flat part, so it comes close to 0 and counts as
  // undecided. The vector must not be zero, which holds for bars because they are longer than the
  // resolution.
  const double cosine = sum * Flatten(direction) / direction.Norm();
  return std::fabs(cosine) < _Tolerance.EpsgForAngleTest() ? 0 : cosine;
}
