/*
 * Builds a closed volume from a surface, its offset and a ribbon between their borders. Run makes
 * up to two attempts through Try, which creates the ribbon, copies the input, checks the ribbon
 * for folds and closes the volume. Couples of points that face each other guide the ribbon; they
 * come from FindCouples at first and from FindTightCouples in the second attempt. S_FALSE stands
 * for a crossing that other couples may avoid, while a negative code ends the run. The steps share
 * the journal of the attempt and the last error as members.
 */
#include "ThickSurface.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "RibbonFolds.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"
#include "rough_offset/src/RoughOffsetCapture.h"

namespace {

// ReportCrossing puts these texts into the error. The first is for a ribbon that is wrong in
// itself, the second for a failure to copy the input or to close the volume.
constexpr const char* CrossingRibbon = "Intersection in the Ribbon between the offset and the input.";
constexpr const char* CrossingSurfaces = "Intersection between the Ribbon and the offset or the input surface.";

}  // namespace

ThickSurface::ThickSurface(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, const Input& input,
                           const MeshCurves& curves, FindBorder findBorder)
    : ZEOQDPolyBasicEngine(factory, configuration),
      _Input(input),
      _Curves(curves),
      _FindBorder(std::move(findBorder)) {}

ThickSurface::~ThickSurface() = default;

// Fewer couples give fewer faces. Only if these pass through each other or the surfaces, a ribbon of least area is
// made.
HRESULT ThickSurface::Run(ZEOBody& offset, ZEOBody*& volume) {
  for (const bool hasLeastArea : {false, true}) {
    _HasLeastArea = hasLeastArea;
    // Each attempt gets a fresh journal, so entries about a ribbon that was given up don't reach
    // the caller. Only the journal of a successful attempt is copied.
    _Journal.Reset(_Input.journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
    const HRESULT code = Try(offset, volume);
    if (code < 0 || HasBeenInterrupted()) return E_FAIL;
    // The error of the crossing stays in `_Error`. If the second attempt crosses too, its error
    // replaces this one; if it succeeds, the error is cleared below.
    if (code == S_FALSE) continue;
    if (hasLeastArea) ZEOTraceOtherWay("a ribbon of least area");
    if (_Input.journal) _Input.journal->InsertCopy(*_Journal);
    _Error.Reset();
    return S_OK;
  }
  return E_FAIL;
}

HRESULT ThickSurface::Try(ZEOBody& offset, ZEOBody*& volume) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* ribbon = nullptr;
  bool isUntouched = false;
  // S_FALSE also goes straight up, so a crossing that is found while the ribbon is made leads to
  // the second attempt as well.
  if (const HRESULT code = CreateRibbon(offset, ribbon, isUntouched); code != S_OK) return code;
  working.Add(ribbon);
  // The ribbon has been built on the border of the original shell. The copy fits it because it
  // keeps the edges and renews only the faces.
  ZEOBody* input = working.Add(CopyInput());
  if (!input) return ReportCrossing(CrossingSurfaces);
  if (IsRibbonFolded(*ribbon, {&offset, input}, _PolyFactory.GetTolerance())) {
    TraceRoughOffset("ERROR in the ribbon : it folds back on itself or on a surface.");
    return ReportCrossing(CrossingRibbon);
  }
  Capture("ribbonBody.poly", ribbon);

  return CloseVolume(*input, offset, *ribbon, isUntouched, volume);
}

// Returns a copy of the shell with new faces on the same edges.
ZEOBody* ThickSurface::CopyInput() const {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* source = working.Add(_PolyFactory.CreateBody());
  source->AddDomain(_Input.shell);
  const ZEOListPtrZEOCell faces = source->GetCells(2);
  // Only the faces are marked, not their edges, so that the copy gets new faces but shares the
  // edges.
  for (ZEOCell* face : faces) face->Touch(*source);
  ZEOBody* copy = working.Add(_PolyFactory.CreateBody());
  const ZEORef<ZEOBodyDuplicator> duplicator(copy->CreateDuplicator(*source, ZEOTopData(_Configuration.Get())));
  if (!duplicator->Run()) return nullptr;
  for (ZEOCell* face : faces) {
    auto* image = static_cast<ZEOGeometry*>(duplicator->GetImage(*face));
    // The later steps see only the copies, so this entry is what links them to the faces of the
    // input.
    if (_Journal && image) _Journal->ReportCreation({face}, image, new ZEOKVXJournalInfo(1));
  }
  return working.Release(copy);
}

// ---------------------------------------------------------------------------------------------------------------------
// The ribbon

HRESULT ThickSurface::CreateRibbon(ZEOBody& offset, ZEOBody*& ribbon, bool& isUntouched) {
  if (_Curves.borders.empty()) {
    ribbon = _PolyFactory.CreateBody();  // a closed surface needs no ribbon
    // The empty body counts as untouched, so CloseVolume takes the way without a join, where the
    // ribbon simply adds no faces.
    isUntouched = true;
    return S_OK;
  }
  const ZEOTopData silent(_Configuration.Get());
  const auto findBorder = [&](ZEOBody& body, ZEODomain* domain) {
    return ZEOQDPolySubOperator(silent, [&](ZEOTopData* topData) {
      return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &body, domain, nullptr, ZEOPropagateNone);
    });
  };
  auto ofInput = findBorder(_Input.body, &_Input.shell), ofOffset = findBorder(offset, nullptr);
  if (TrySubOperator(ofInput, 0, 5) != S_OK) {
    ZEOKVXOutput::GetOut() << "FAILED to retrieve the border of the input body, before creating the wire\n";
    return E_FAIL;
  }
  if (TrySubOperator(ofOffset, 5, 10) != S_OK) {
    ZEOKVXOutput::GetOut() << "FAILED to retrieve the border of the offset body, before creating the wire\n";
    return E_FAIL;
  }
  ZEOBody &inputBorder = *ofInput.GetResult(), &offsetBorder = *ofOffset.GetResult();
  short dimension = 0;
  unsigned char isHomogeneous = 0, isManifold = 0;
  inputBorder.GetHighestDimension(dimension, isHomogeneous, &isManifold);
  // If the border is manifold, one operator can pair all wires at once. Where borders touch, their
  // wires end at the common vertex and no longer stand for whole borders, so each border is
  // treated by itself. Only the border of the input is tested.
  if (isManifold) {
    std::vector<const MeshCurve*> curves;
    for (const MeshCurve& curve : _Curves.curves) curves.push_back(&curve);
    return BuildRibbon(inputBorder, offsetBorder, curves, ribbon, isUntouched);
  }

  return BuildRibbonsOfTouchingBorders(inputBorder, offsetBorder, ribbon, isUntouched);
}

// Makes a separate ribbon for each border.
HRESULT ThickSurface::BuildRibbonsOfTouchingBorders(ZEOBody& inputBorder, ZEOBody& offsetBorder, ZEOBody*& ribbon,
                                                    bool& isUntouched) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* all = working.Add(_PolyFactory.CreateBody());
  isUntouched = true;
  // The lists of facing edges don't tell in which direction a wire runs through each edge. This
  // map keeps the directions from both borders, so that the new wires run like the old ones.
  ZEOMapOfPtrToInt orientations;
  for (const ZEOBody* border : {&inputBorder, &offsetBorder}) {
    for (const ZEODomain* wire : border->GetDomains()) {
      for (const auto& [edge, orientation] : wire->GetOrientedCells()) orientations.Set(edge, orientation);
    }
  }
  const auto makeWire = [&](const ZEOListPtrZEOCell& edges) {
    ZEORawCollint ofEdges;
    for (const ZEOCell* edge : edges) ofEdges.Append(orientations.Get(edge));
    return working.Add(_ToolKit.CreateBodyFromListOfCells(edges, &ofEdges));
  };
  for (const FacingEdges& edges : FindFacingEdges(offsetBorder)) {
    ZEOBody *input = makeWire(edges.onInput), *target = makeWire(edges.onOffset);
    // Without both wires there is nothing to span. Other couples wouldn't change that, so this
    // ends the run instead of leading to a second attempt.
    if (!input || !target) return FailAsBordersDiffer();
    ZEOBody* part = nullptr;
    bool isPartUntouched = false;
    const HRESULT code = BuildRibbon(*input, *target, edges.curves, part, isPartUntouched);
    if (code != S_OK) return code;
    working.Add(part);
    for (ZEODomain* domain : part->GetDomains()) all->AddDomain(*domain);
    // A single part with changed edges is enough to require a join in CloseVolume.
    isUntouched = isUntouched && isPartUntouched;
  }
  ribbon = working.Release(all);
  return S_OK;
}

// Returns, for each border of the input, its edges and those that face them. It can't be done by wires, because the
// wires of touching borders end where these touch.
std::vector<ThickSurface::FacingEdges> ThickSurface::FindFacingEdges(const ZEOBody& offsetBorder) const {
  std::vector<FacingEdges> facing(_Curves.borders.size());
  for (int border = 0; border < std::ssize(facing); ++border) {
    for (int bar = 0; bar < std::ssize(_Curves.borders[border].vertices); ++bar) {
      ZEOListPtrZEOCell& edges = facing[border].onInput;
      ZEOEdge* edge = _Input.GetEdge(_Curves.borders[border], bar);
      // Several bars may lie on one edge, and the first bar may lie in the middle of its edge,
      // which then returns at the end. So the edge is compared with the last and the first of the
      // list: bars on e1, e1, e2, e2, e1 give just e1, e2.
      if (edge && (edges.Size() == 0 || (edges.Last() != edge && edges[1] != edge))) edges.Append(edge);
    }
  }
  for (const MeshCurve& curve : _Curves.curves) facing[_Curves.FindBorderBelow(curve)].curves.push_back(&curve);
  std::map<const ZEOCell*, int> borderOfEdge;
  std::map<const ZEOVertex*, std::vector<ZEOEdge*>> edgesAt;
  std::vector<ZEOEdge*> known;
  for (ZEOCell* cell : offsetBorder.GetCells(1)) {
    auto* edge = static_cast<ZEOEdge*>(cell);
    for (const ZEOVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) edgesAt[end].push_back(edge);
    // A negative number means that the edge wasn't recognized. It can still get its border from a
    // neighbour in the loop below.
    const int border = _FindBorder(*edge);
    if (border < 0) continue;
    borderOfEdge[edge] = border;
    known.push_back(edge);
  }
  // The split may take a shorter path than the wire, within a few tolerances. Such edges belong to the same border as
  // those beside them.
  for (std::size_t k = 0; k < known.size(); ++k) {
    // The list grows while it is read, so the loop goes by index; an iterator would become
    // invalid.
    ZEOEdge* edge = known[k];
    const int border = borderOfEdge[edge];
    facing[border].onOffset.Append(edge);
    for (const ZEOVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      const std::vector<ZEOEdge*>& edges = edgesAt[end];
      if (edges.size() != 2) continue;  // borders touch here
      ZEOEdge* next = edges[0] == edge ? edges[1] : edges[0];
      // This succeeds only for an edge without a border, so no edge is queued twice and the loop
      // ends. If e1 belongs to border 2 and is followed by the unknown e2 and e3, then e1 passes
      // the 2 to e2, and e2 to e3. An edge that is closed in itself is listed twice at its vertex
      // and finds only itself, which changes nothing.
      if (borderOfEdge.try_emplace(next, border).second) known.push_back(next);
    }
  }
  return facing;
}

// Returns 1 if the ribbon passes through itself, or if its couples cross.
HRESULT ThickSurface::BuildRibbon(ZEOBody& inputBorder, ZEOBody& offsetBorder,
                                  const std::vector<const MeshCurve*>& curves, ZEOBody*& ribbon, bool& isUntouched) {
  // The operator writes to a journal of its own, from which only the origins of the new faces are
  // passed on at the end.
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator oper(ZEOTopData(_Configuration.Get(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyRibbonWireWireTopOper(&_PolyFactory, topData, &inputBorder, &offsetBorder, 1);
  });
  if (!oper) return E_FAIL;
  oper->DoKeepUntouchedRefBoundaries();
  oper->DoKeepUntouchedTargetBoundaries();
  // The limit depends on the size of the offset, not on its side: 3 and -3 both give 6.
  oper->SetMaxDistForEdgePointParamShift(2 * std::abs(_Input.offsetValue));
  for (const Couple& couple : _HasLeastArea ? FindTightCouples(inputBorder, offsetBorder, curves)
                                            : FindCouples(inputBorder, offsetBorder, curves)) {
    oper->SetCouplingPoints(couple.onInput.Get(), couple.onOffset.Get());
  }
  if (TrySubOperator(oper, 10, 65) != S_OK) {
    const ZEORef<ZEOError> error(oper.TakeError());
    constexpr int WrongWires = 9243, SelfIntersecting = 9242, CrossingCouples = 9241;
    // Wires that don't match end the run, because no choice of couples can help. The two kinds of
    // crossing return S_FALSE, so that Run may try again with other couples. If there is no error
    // object, the number is 0 and the default case applies.
    switch (error ? error->GetId() : 0) {
      case WrongWires:
        TraceRoughOffset("InvalidCoupling : not the same number of wires between input and offset.");
        return FailAsBordersDiffer();
      case SelfIntersecting:
        TraceRoughOffset("ERROR in the ribbon : intersection in the result.");
        return ReportCrossing(CrossingRibbon);
      case CrossingCouples:
        TraceRoughOffset("ERROR in the ribbon : invalid coupling.");
        return ReportCrossing(CrossingRibbon);
      default:
        TraceRoughOffset("ERROR in the ribbon : unknown cause. Id = %d", error ? error->GetId() : 0);
        return E_FAIL;
    }
  }
  // Both wires must have kept their edges. If either was changed, the ribbon no longer ends
  // exactly at the edges of the surfaces, and CloseVolume has to join them.
  isUntouched = !oper->GetTouchedStatusForRefWireBody() && !oper->GetTouchedStatusForTargetWireBody();
  ribbon = oper.TakeResult();
  if (_Journal) {
    for (ZEOCell* face : ribbon->GetCells(2)) {
      _Journal->ReportCreation(journal->GetFirsts(*face), face);
    }
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Points of both borders that face each other

// The part of a mesh curve that faces a vertex of the input's border: a point, or a whole stretch at a convex corner.
struct ThickSurface::Facing {
  // It is never 0, because FindFacingPoints uses 0 for a point that faces no vertex.
  int vertex;       // of the input mesh
  // These are numbers in `_Curves.points`, not places in the curve. They are equal if a single
  // point faces the vertex.
  int first, last;  // points of the curve
  // Lengths from the start of the curve, on the input's border and on the curve.
  double onInput;
  // The whole stretch faces the vertex, so any place from begin to end counts as exact in
  // FindNeededPoints.
  double offsetBegin, offsetEnd;
  bool isNeeded = false;
};

std::vector<ThickSurface::Couple> ThickSurface::FindCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder,
                                                            const std::vector<const MeshCurve*>& curves) const {
  ZEOQDPolyCellsUVPartition onInput(inputBorder, _Configuration.Get()), onOffset(offsetBorder, _Configuration.Get());
  onInput.Compute();
  onOffset.Compute();
  constexpr double MaxError = 0.5;  // in voxels, of points that face each other between couples
  std::vector<Couple> couples;
  const auto addCouple = [&](int vertex, int point) {
    Couple couple;
    // A couple is kept only if both points are found on their borders. Otherwise the ribbon has to
    // do without it.
    if (onInput.RetrieveAContactWith(_Curves.input.GetPosition(vertex), &couple.onInput.Out()) &&
        onOffset.RetrieveAContactWith(_Curves.points[point].position, &couple.onOffset.Out())) {
      couples.push_back(std::move(couple));
    }
  };
  for (const MeshCurve* curve : curves) {
    std::vector<Facing> facing = FindFacingPoints(*curve);
    std::size_t before = 0;
    for (std::size_t k = 0; k < facing.size(); ++k) {
      // The first point and those at vertices of the border body always get couples. Other
      // vertices of the mesh get one only if FindNeededPoints asks for it.
      facing[k].isNeeded = k == 0 || onInput.RetrieveVertexInContactWith(_Curves.input.GetPosition(facing[k].vertex));
      // The last point also ends a stretch, so that the points before it are checked, but this
      // alone gives it no couple.
      if (!facing[k].isNeeded && k + 1 < facing.size()) continue;
      // For k = 0, both ends are the same and nothing is marked. With voxels of size 2, an error
      // of up to 1 is accepted.
      FindNeededPoints(facing, before, k, MaxError * _Input.voxelSize);
      before = k;
    }
    for (const Facing& point : facing) {
      if (point.isNeeded) addCouple(point.vertex, point.first);
      // A vertex that faces a whole stretch gets a couple at each end of it, so the ribbon fans
      // out from the vertex between them.
      if (point.isNeeded && point.last != point.first) addCouple(point.vertex, point.last);
    }
  }
  return couples;
}

// Between two couples, equal shares of both lengths face each other. This marks the points where another couple is
// needed, because the error would be larger than allowed.
void ThickSurface::FindNeededPoints(std::vector<Facing>& facing, std::size_t first, std::size_t last, double maxError) {
  double worst = maxError;
  std::size_t needed = first;
  const Facing &start = facing[first], &end = facing[last];
  // The length on the offset runs from the end of one stretch to the beginning of the next,
  // because the stretches themselves belong to the vertices at both ends.
  const double onInput = end.onInput - start.onInput, onOffset = end.offsetBegin - start.offsetEnd;
  for (std::size_t k = first + 1; k < last; ++k) {
    // Both ends may lie at the same place on the input's border. The share is 0 then, which avoids
    // a division by zero.
    const double share = onInput > 0 ? (facing[k].onInput - start.onInput) / onInput : 0;
    const double place = start.offsetEnd + share * onOffset;
    // The error is negative inside the stretch of the point. Let the ends lie at 0 and 10 on the
    // input, and at 0 and 20 on the offset. A point at 5 is then expected at 10. If its stretch
    // goes from 13 to 14, the error is 3; if it goes from 8 to 12, the error is -2 and no couple
    // is needed.
    const double error = std::max(facing[k].offsetBegin - place, place - facing[k].offsetEnd);
    if (error <= worst) continue;
    worst = error;
    needed = k;
  }
  if (needed == first) return;
  facing[needed].isNeeded = true;
  // The worst point lies strictly between the ends, so both parts are shorter and the recursion
  // ends. Only marks are set and the vector keeps its size, so the indices and references stay
  // valid.
  FindNeededPoints(facing, first, needed, maxError);
  FindNeededPoints(facing, needed, last, maxError);
}

// Makes couples for the ribbon of least area. It starts at the nearest pair of points; all vertices of both borders
// need couples.
std::vector<ThickSurface::Couple> ThickSurface::FindTightCouples(const ZEOBody& inputBorder,
                                                                 const ZEOBody& offsetBorder,
                                                                 const std::vector<const MeshCurve*>& curves) const {
  ZEOQDPolyCellsUVPartition onInput(inputBorder, _Configuration.Get()), onOffset(offsetBorder, _Configuration.Get());
  onInput.Compute();
  onOffset.Compute();
  std::vector<Couple> couples;
  for (const MeshCurve* found : curves) {
    const MeshCurve& curve = *found;
    const std::vector<Facing> facing = FindFacingPoints(curve);
    // Both lines get a new start below, which is only possible if the curve is closed. An open
    // curve gets no couples here.
    if (facing.empty() || curve.front() != curve.back()) continue;
    const Facing& nearest = *std::ranges::min_element(facing, {}, [&](const Facing& point) {
      return _Curves.input.GetPosition(point.vertex).DistanceTo(_Curves.points[point.first].position);
    });
    // Both lines begin there, and also end there.
    std::vector<int> vertices = _Curves.borders[_Curves.points[nearest.first].border].vertices;
    // The repeated last point has to go before the rotation, or it would end up in the middle. For
    // the curve 5 6 7 5 and a start at 7, the points 5 6 7 become 7 5 6, and the closing point
    // makes them 7 5 6 7.
    MeshCurve points(curve.begin(), curve.end() - 1);
    std::ranges::rotate(vertices, std::ranges::find(vertices, nearest.vertex));
    std::ranges::rotate(points, std::ranges::find(points, nearest.first));
    vertices.push_back(vertices.front());
    points.push_back(points.front());
    std::vector<ZEOMathPoint> onFirst, onSecond;
    for (const int vertex : vertices) onFirst.push_back(_Curves.input.GetPosition(vertex));
    for (const int point : points) onSecond.push_back(_Curves.points[point].position);

    // The triangles of the strip number the points of both lines in one row, those of the second
    // line after those of the first. Subtracting this count gives the place in the second line.
    const int nbFirst = static_cast<int>(onFirst.size());
    std::set<std::pair<int, int>> rungs;
    // In each triangle, `a` is on the first line and `c` on the second, while `b` may be on
    // either. So two sides are rungs between the lines. With 4 points on the first line, the
    // triangle 1, 2, 6 gives the rungs (1, 2) and (2, 2), and the triangle 1, 5, 6 gives (1, 2)
    // and (1, 1). Neighbouring triangles share a rung, which the set keeps only once, and it also
    // sorts the rungs along the lines.
    for (const auto& [a, b, c] : ZEOPolyCutStrip(onFirst, onSecond)) {
      rungs.emplace(a, c - nbFirst);
      rungs.emplace(b < nbFirst ? b : a, (b < nbFirst ? c : b) - nbFirst);
    }
    for (const auto& [first, second] : rungs) {
      const ZEOMathPoint &from = onFirst[first], &to = onSecond[second];
      if (first == nbFirst - 1 && second == std::ssize(onSecond) - 1) continue;  // this is the start again
      const bool isStart = first == 0 && second == 0;
      // A rung becomes a couple if at least one end is a vertex of its border body. Others are
      // left out, except for the start, which fixes where the two lines begin to face each other.
      if (!isStart && !onInput.RetrieveVertexInContactWith(from) && !onOffset.RetrieveVertexInContactWith(to)) continue;
      Couple couple;
      if (onInput.RetrieveAContactWith(from, &couple.onInput.Out()) &&
          onOffset.RetrieveAContactWith(to, &couple.onOffset.Out())) {
        couples.push_back(std::move(couple));
      }
    }
  }
  return couples;
}

namespace {

// Returns the longest subsequence whose values never decrease.
template <class Item, class Projection>
std::vector<Item> FindLongestRise(const std::vector<Item>& items, Projection getValue) {
  // Converted to an unsigned type, -1 is the largest value, which can't be the index of an item.
  constexpr std::size_t None = -1;
  std::vector<std::size_t> before(items.size(), None), ends;  // by length: the subsequence with the lowest last value
  for (std::size_t k = 0; k < items.size(); ++k) {
    // The search skips equal values, so an item may follow one of the same value. For 0 3 5 4 4,
    // the first 4 replaces the 5 as the lowest end of length three, and the second 4 extends that
    // to length four. The result is 0 3 4 4.
    const auto longer =
        std::ranges::upper_bound(ends, getValue(items[k]), {}, [&](std::size_t end) { return getValue(items[end]); });
    if (longer != ends.begin()) before[k] = *(longer - 1);
    if (longer == ends.end()) {
      ends.push_back(k);
    } else {
      *longer = k;
    }
  }
  std::vector<Item> rise;
  // Each item knows only the one before it, so the subsequence is collected from its end and then
  // reversed. Without items, the loop starts at None and the result is empty.
  for (std::size_t k = ends.empty() ? None : ends.back(); k != None; k = before[k]) rise.push_back(items[k]);
  std::ranges::reverse(rise);
  return rise;
}

}  // namespace

// The result is in the order of the border. Around round corners and dents, a curve may return to a vertex that it has
// already passed, so such points are left out.
std::vector<ThickSurface::Facing> ThickSurface::FindFacingPoints(const MeshCurve& curve) const {
  // Largest distance of a point from the vertex that it faces, in multiples of the least distance. Where the border of
  // the offset runs back and forth, points farther away also belong to the vertex, but don't face it.
  constexpr double MaxStray = 1.5;
  // A first pass over the curve finds the least distance for each vertex. The second needs all of
  // them to tell points that face a vertex from strays.
  std::map<int, double> leastDistances;
  const auto findVertex = [&](const MCPoint& point) {
    const InputBorder& border = _Curves.borders[point.border];
    // A point faces a vertex only if it lies exactly at the vertex's length along the border; any
    // other gives 0. The length must not be beyond the last entry, because the entry found is read
    // at once. An entry past the vertices stands for the first vertex again: with 4 vertices,
    // index 4 becomes 0.
    const auto along = std::ranges::lower_bound(border.along, point.along);
    return *along == point.along ? border.vertices[(along - border.along.begin()) % std::ssize(border.vertices)] : 0;
  };
  const auto getDistance = [&](const MCPoint& point, int vertex) {
    return point.position.DistanceTo(_Curves.input.GetPosition(vertex));
  };
  for (const int k : curve) {
    const MCPoint& point = _Curves.points[k];
    const int vertex = point.border < 0 ? 0 : findVertex(point);
    if (vertex == 0) continue;
    const double distance = getDistance(point, vertex);
    double& least = leastDistances.try_emplace(vertex, distance).first->second;
    least = std::min(least, distance);
  }

  std::vector<Facing> facing;
  double length = 0, onInput = 0;
  const MCPoint* before = nullptr;
  for (std::size_t k = 0; k < curve.size(); ++k) {
    const MCPoint& point = _Curves.points[curve[k]];
    // This comes before points are skipped, because those without a border are still part of the
    // curve's length.
    if (k > 0) length += point.position.DistanceTo(_Curves.points[curve[k - 1]].position);
    if (point.border < 0) continue;
    // `before` is the last point that has a border, so the way is also measured across points that
    // have none. Where the border changes, nothing is added.
    if (before && before->border == point.border) {
      onInput += _Curves.borders[point.border].GetWay(before->along, point.along);
    }
    before = &point;
    const int vertex = findVertex(point);
    // If the least distance from the vertex is 2, a point at 3 still counts, but one at 3.5
    // doesn't.
    if (vertex == 0 || getDistance(point, vertex) > MaxStray * leastDistances[vertex]) continue;
    // Points in between that face no vertex, or stray too far, don't end the stretch, because only
    // the last entry is compared.
    if (!facing.empty() && facing.back().vertex == vertex) {
      facing.back().last = curve[k];
      facing.back().offsetEnd = length;
    } else {
      facing.push_back({vertex, curve[k], curve[k], onInput, length, length});
    }
  }
  // FindNeededPoints and the couples rely on lengths on the input's border that never decrease.
  return FindLongestRise(facing, [](const Facing& point) { return point.onInput; });
}

// ---------------------------------------------------------------------------------------------------------------------
// The volume

// Makes the volume between the two surfaces and the ribbon. If the ribbon ends exactly at the edges of the surfaces,
// they needn't be joined.
HRESULT ThickSurface::CloseVolume(ZEOBody& input, ZEOBody& offset, ZEOBody& ribbon, bool isUntouched,
                                  ZEOBody*& volume) {
  // The entries go to a separate journal first, because ReportOriginsOf passes on only a part of
  // them. Without a journal for the attempt, none is made.
  const ZEORef<ZEOKVXJournalList> journal(_Journal ? new ZEOKVXJournalList(_Configuration.Get()) : nullptr);
  const ZEOTopData topData(_Configuration.Get(), journal.Get());
  const auto run = [&](auto& oper) -> HRESULT {
    // Neither operator checks a closed skin for crossings.
    if (TrySubOperator(oper, 65, 100) != S_OK || !_ToolKit.IsZEOBodyReady(*oper.GetResult())) {
      // Any failure here counts as a crossing, so after the first attempt Run tries the ribbon of
      // least area.
      return ReportCrossing(CrossingSurfaces);
    }
    volume = oper.TakeResult();
    Capture(_Input.domainIndex > 0 ? "ResThickSurface.poly" : "resThickSurface.poly", volume);
    if (journal) ReportOriginsOf(*volume, *journal, offset);
    return S_OK;
  };
  if (!isUntouched) {
    TraceRoughOffset(
        "WARNING : ribbon modified the input edges. Need to use the join operator to finalize the ThickSurface.");
    ZEOQDPolySubOperator join(topData, [&](ZEOTopData* data) {
      return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, data, {&input, &ribbon, &offset});
    });
    if (join) join->SetVolumeCreationMode(1, 1);
    return run(join);
  }
  TraceRoughOffset("Edges untouched ! We can use a simple CreateBodyFromListOfCells");
  ZEOQDPolyOrientedCells cells;
  // The input keeps its orientation, while the offset and the ribbon are reversed. Changing one of
  // these signs alone would turn that part against the rest of the skin.
  for (const auto& [body, orientation] : {std::pair{&input, 1}, std::pair{&offset, -1}, std::pair{&ribbon, -1}}) {
    for (ZEOCell* face : body->GetCells(2)) cells.Append(*face, orientation);
  }
  // This is declared before the operator that works on the skin, so it is destroyed after it.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* skin = working.Add(_ToolKit.CreateBodyFromListOfCells(cells));
  if (!skin) return ReportCrossing(CrossingSurfaces);
  ZEOQDPolySubOperator close(
      topData, [&](ZEOTopData* data) { return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, data, skin); });
  return run(close);
}

// Edges between faces need no entry of their own, because the faces have one.
void ThickSurface::ReportOriginsOf(const ZEOBody& volume, const ZEOKVXJournalList& journal, const ZEOBody& offset) {
  ZEOListPtrZEOCell cells = volume.GetCells(2);
  for (ZEOCell* edge : volume.GetCells(1)) {
    if (edge->IsOnBorder(volume)) cells.Append(edge);
  }
  for (ZEOCell* cell : cells) {
    ZEOListPtrZEOGeometry origins;
    // Cells whose origins the operator's journal doesn't know get no entry.
    if (journal.FindFirsts(cell, origins) == S_OK) {
      _Journal->Report(ZEOKVXJournal::Modification, origins, {cell});
    }
  }
  // What comes from the border of the offset is reported as coming from the input's border. Where the offset touches
  // itself, its edges are kept.
  ZEOListPtrZEOGeometry passed;
  for (ZEOCell* edge : offset.GetCells(1)) {
    if (!edge->IsOnBorder(volume)) passed.Append(edge);
  }
  _Journal->ReportDeletion(passed);
}

void ThickSurface::Capture(const char* file, ZEOBody* body) const {
  RoughOffsetCapture(file, _Input.domainIndex).Save(body, _Configuration.Get());
}

// ---------------------------------------------------------------------------------------------------------------------
// Errors

ZEOTopOpInError* ThickSurface::TakeError() { return _Error.Detach(); }

// An interruption also makes operators fail, but it must not pass for a crossing, or Run would
// start another attempt. Otherwise the new error replaces an earlier one, and S_FALSE asks for
// other couples.
HRESULT ThickSurface::ReportCrossing(const char* diagnosis) {
  if (HasBeenInterrupted()) return E_FAIL;
  _Error.Reset(MakeError("QDPolyInPolyRoughOffsetThickSurfaceIntersection_ERR_9245", diagnosis));
  return S_FALSE;
}

// Unlike ReportCrossing, this returns a failure, so Run stops at once. After an interruption no
// error is set, because the borders may not differ at all.
HRESULT ThickSurface::FailAsBordersDiffer() {
  if (!HasBeenInterrupted()) _Error.Reset(MakeErrorOfOtherBorders());
  return E_FAIL;
}

ZEOTopOpInError* ThickSurface::MakeErrorOfOtherBorders() {
  return MakeError("QDPolyInPolyRoughOffsetThickSurfaceImpossible_ERR_9244",
                   "The ThickSurface is impossible: not the same number of borders in the input and the offset "
                   "surface.",
                   "The offset must not close a hole or merge two.");
}

// The errors share the text of the request and differ in the diagnosis. The advice may be null and
// is left out then. The caller has to take over the new object.
ZEOTopOpInError* ThickSurface::MakeError(const char* messageId, const char* diagnosis, const char* advice) {
  auto* error = new ZEOTopOpInError(messageId, "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyBodyRoughOffset_ERR_9207"));
  error->SetNLSDiagnosticParams(diagnosis);
  if (advice) error->SetNLSAdviceParams(advice);
  return error;
}
