/*
 * Finds out which wires of two bodies face each other and which places along them correspond. Find
 * assigns to each reference wire the target wire to which most of its couples lead, and hands
 * these couples to the object for that pair. SetInputCoupling translates a couple into places on
 * the two wire layouts and keeps it as a pair, an unclear pair or a pair of curves.
 * CompleteCoupling has to come after all couples, as it merges the three kinds and completes the
 * pairs.
 */
#include "extrusion/ZEOQDPolyFacingWires.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// A relative orientation other than 1 is treated as -1. The wires are kept as pointers and have to
// outlive the object.
ZEOQDPolyFacingWires::ZEOQDPolyFacingWires(const ZEOWire& reference, const ZEOWire& target,
                                           const ZEOQDPolyCouplingOptions& options)
    : _Wires{&reference, &target},
      _Options(options),
      _Layouts{ZEOQDPolyWireLayout(reference),
               ZEOQDPolyWireLayout(target, options.relativeOrientation == 1 ? short{1} : short{-1})} {}

// ---------------------------------------------------------------------------------------------------------------------
// Wires that face each other

namespace {

// The wires on which a cell lies. These are several for a common vertex. Wires are numbered from 1.
class WiresAtCells {
 public:
  explicit WiresAtCells(const ZEOListPtrZEOWire& wires) : _Wires(1) {
    int number = 0;
    for (const ZEOWire* wire : wires) {
      ++number;
      const int nbEdges = wire->GetNbEdges();
      for (int rank = 0; rank <= nbEdges; ++rank) {
        // The last vertex of a closed wire is its first one. Adding it again would list the wire
        // twice there, and its couples would be counted twice.
        if (rank < nbEdges || !wire->IsClosed()) Add(wire->GetVertex(rank), number);
        if (rank < nbEdges) Add(wire->GetEdge(rank + 1), number);
      }
    }
  }
  const ZEOSmallVector<int, 1>& Get(const ZEOCell& cell) const { return _Wires[_ListOf.Get(&cell)]; }

 private:
  void Add(const ZEOCell* cell, int wire) {
    // A new cell gets the index of the list that is appended right after. The first cell gets 1,
    // as list 0 is already there.
    if (_ListOf.Insert(cell, static_cast<int>(_Wires.size())) == S_OK) _Wires.emplace_back();
    _Wires[_ListOf.Get(cell)].push_back(wire);
  }

  ZEOMapOfPtrToInt _ListOf;
  std::vector<ZEOSmallVector<int, 1>> _Wires;  // the first list, for all other cells, is empty
};

}  // namespace

// The order of this list defines the numbers of the wires in Find.
ZEOListPtrZEOWire ZEOQDPolyFacingWires::GetWires(const ZEOBody& body) {
  ZEOListPtrZEOWire wires;
  for (ZEODomain* domain : body.GetDomains(1)) {
    if (auto* wire = ZEOKVXCast<ZEOWire>(domain)) wires.Append(wire);
  }
  return wires;
}

// Fails if a reference wire has no counterpart, if one wire is closed and the other open, or if
// couples contradict the choice. The list may already contain pairs by then.
HRESULT ZEOQDPolyFacingWires::Find(const ZEOBody& referenceBody, const ZEOBody& targetBody,
                                   const std::vector<ZEOQDPolyCouple>& couples, const ZEOQDPolyCouplingOptions& options,
                                   std::deque<ZEOQDPolyFacingWires>& facing) {
  const std::array<ZEOListPtrZEOWire, 2> wires{GetWires(referenceBody), GetWires(targetBody)};
  const WiresAtCells references(wires[0]), targets(wires[1]);
  std::vector<std::vector<const ZEOQDPolyCouple*>> couplesOn(wires[0].Size() + 1);
  for (const ZEOQDPolyCouple& couple : couples) {
    if (!couple[0] || !couple[1]) continue;
    // A couple at a common vertex is noted for all the wires that meet there.
    for (const int reference : references.Get(couple[0]->GetCell())) couplesOn[reference].push_back(&couple);
  }
  std::vector<char> isTaken(wires[1].Size() + 1);
  for (int reference = 1; reference <= wires[0].Size(); ++reference) {
    const std::vector<const ZEOQDPolyCouple*>& onReference = couplesOn[reference];
    // Couples of common vertices may also lead to the counterparts of other wires.
    std::map<int, int> nbCouplesTo;
    for (const ZEOQDPolyCouple* couple : onReference) {
      for (const int target : targets.Get((*couple)[1]->GetCell())) ++nbCouplesTo[target];
    }
    // Without couples, the first target wire is taken, but only if there is a single reference
    // wire. Otherwise the choice would be arbitrary, and 0 leads to failure.
    int target = onReference.empty() && wires[0].Size() == 1 ? 1 : 0;
    for (const auto& [candidate, count] : nbCouplesTo) {
      // More couples win, and with equal counts a wire that isn't taken yet. If wires 1 and 2 both
      // have two couples and 1 is taken, 2 is chosen. If this is equal, too, the lower number
      // stays.
      if (target == 0 || std::pair(count, !isTaken[candidate]) > std::pair(nbCouplesTo[target], !isTaken[target]))
        target = candidate;
    }
    if (target == 0 || wires[1][target]->IsClosed() != wires[0][reference]->IsClosed()) return E_FAIL;
    isTaken[target] = 1;
    ZEOQDPolyFacingWires& pair = facing.emplace_back(*wires[0][reference], *wires[1][target], options);
    for (const ZEOQDPolyCouple* couple : onReference) {
      const auto& faced = targets.Get((*couple)[1]->GetCell());
      const bool leadsThere = std::ranges::find(faced, target) != faced.end();
      // A couple that leads elsewhere is tolerated only at a vertex common to several reference
      // wires, since it may belong to one of the others.
      if (!leadsThere && references.Get((*couple)[0]->GetCell()).size() == 1) return E_FAIL;
      if (leadsThere && pair.SetInputCoupling(*couple) < 0) return E_FAIL;
    }
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Points that face each other

HRESULT ZEOQDPolyFacingWires::SetInputCoupling(const ZEOQDPolyCouple& couple) {
  const auto& [reference, target] = couple;
  if (!reference || !target) return S_OK;
  const ZEOQDPolyCellPoint* const points[] = {reference->SafeCastToCellPoint(), target->SafeCastToCellPoint()};
  // A point can't be coupled with a curve.
  if (!points[0] != !points[1]) return E_FAIL;
  if (points[0]) {
    double places[2];
    // Couples that can't be located on both wires are skipped without an error.
    if (LocatePoint(0, *points[0], places[0]) && LocatePoint(1, *points[1], places[1])) {
      // If a wire passes a cell more than once, its place is ambiguous. Such a pair is set aside,
      // and CompleteCoupling uses it only if there are no others.
      const bool isUnclear =
          _Layouts[0].ComesAgainTo(points[0]->GetCell()) || _Layouts[1].ComesAgainTo(points[1]->GetCell());
      (isUnclear ? _UnclearPairs : _Pairs).Add(places[0], places[1]);
    }
    return S_OK;
  }
  std::array<Curve, 2> curves;
  if (LocateCurve(0, *reference->SafeCastToSetOfEdgePoints(), curves[0]) &&
      LocateCurve(1, *target->SafeCastToSetOfEdgePoints(), curves[1])) {
    _Curves.push_back(curves);
  }
  return S_OK;
}

// Uses a point of the polyline if one is near enough.
bool ZEOQDPolyFacingWires::LocatePoint(int side, const ZEOQDPolyCellPoint& point, double& place) const {
  ZEOCrvParam param;
  const ZEOEdge* edge = point.GetEdgePointSupport(param);
  // Vertices have no edge parameter to shift, and without a maximum shift points stay where they
  // are.
  if (!edge || !_Options.maxShift) return _Layouts[side].Locate(point, place);
  ZEOCrvParam nearest = param;
  double least = *_Options.maxShift;
  // Tries both ends of the arc. With a maximum shift of 0.1 and corners at 2 and 3, a point at
  // 2.95 moves to 3, while one at 2.5 stays.
  for (const int rank : {param.GetArcNumber(), param.GetArcNumber() + 1}) {
    ZEOCrvParam corner;
    if (edge->GetPolyCurve()->GetPointParam(rank, corner) < 0) continue;
    const double distance = std::fabs(corner.GetParam() - param.GetParam());
    if (distance > least) continue;
    least = distance;
    nearest = corner;
  }
  return _Layouts[side].Locate(*edge, nearest, place);
}

// The ends keep the order of the given parameters, so they may run against the layout. Returns
// false if there is no edge, no parameter or no place for the edge on this wire.
bool ZEOQDPolyFacingWires::LocateCurve(int side, const ZEOQDPolySetOfEdgePoints& points, Curve& curve) const {
  ZEOListValZEOCrvParam params;
  const ZEOEdge* edge = points.GetEdgeSupport(&params);
  if (!edge || params.Size() == 0 || !_Layouts[side].GetEdgePlaces(*edge, curve.edge)) return false;
  const ZEOQDPolyWireLayout::Stretch whole = _Layouts[side].GetStretch(curve.edge[0], curve.edge[1]);
  for (const int end : {0, 1}) {
    const ZEOCrvParam& param = params[end == 0 ? 1 : params.Size()];
    // If the last edge of a closed wire covers the places 3 to 4, its end could be located at 0.
    // It is then set to 4, or else the curve would run backwards over the whole wire.
    _Layouts[side].Locate(*edge, param, curve.ends[end]);
    // The end of a closed wire is its start.
    if (std::fabs(param.GetParam() - whole.to.GetParam()) < _Layouts[side].GetResolution()) {
      curve.ends[end] = curve.edge[1];
    }
  }
  return true;
}

// Extends coupled parts to the ends of their edges, unless there is another part in between.
void ZEOQDPolyFacingWires::ExtendCurves(int side) {
  std::vector<Curve*> curves;
  for (auto& pair : _Curves) curves.push_back(&pair[side]);
  // Sorted by the lower end, so that parts on the same edge become neighbours and it is enough to
  // look at k - 1 and k + 1.
  std::ranges::stable_sort(curves, {}, [](const Curve* c) { return std::min(c->ends[0], c->ends[1]); });
  for (std::size_t k = 0; k < curves.size(); ++k) {
    const auto isAlone = [&](std::size_t other) {
      // For the first curve, k - 1 wraps around to the largest value, which counts as no
      // neighbour.
      return other >= curves.size() || curves[other]->edge[0] != curves[k]->edge[0];
    };
    auto& [ends, edge] = *curves[k];
    // Keeps the direction of the curve. On an edge from 2 to 3, a lone part from 2.8 to 2.3
    // becomes 3 to 2.
    const int low = ends[0] <= ends[1] ? 0 : 1;
    if (isAlone(k - 1)) ends[low] = edge[0];
    if (isAlone(k + 1)) ends[1 - low] = edge[1];
  }
}

HRESULT ZEOQDPolyFacingWires::CompleteCoupling() {
  // Has to happen before the ends are turned into pairs, because pairs aren't extended any more.
  for (const int side : {0, 1}) ExtendCurves(side);
  for (const auto& [reference, target] : _Curves) {
    for (const int end : {0, 1}) _Pairs.Add(reference.ends[end], target.ends[end]);
  }
  if (_Pairs.GetPairs().empty()) _Pairs = _UnclearPairs;
  if (_Pairs.Complete(_Layouts[0], _Layouts[1], _Options.topologicalCoupling) < 0) return E_FAIL;
  // Comes after the completion, so that added pairs are restricted to vertices as well.
  if (_Options.verticesOnly[0]) _Pairs.KeepToVertices(&ZEOQDPolyWirePairs::Pair::reference, _Layouts[0]);
  if (_Options.verticesOnly[1]) _Pairs.KeepToVertices(&ZEOQDPolyWirePairs::Pair::target, _Layouts[1]);
  return S_OK;
}
