/*
 * Lays out a wire along a number line, where each edge takes up the length of its parameter range.
 * The constructor walks the wire in the given sense and stores in `_Places` where each step begins
 * and ends. The other methods convert between places, edges, parameters and vertices by searching
 * that sorted list. For a closed wire it holds a second turn, so a stretch can run on past the
 * start. CanLayOut tells beforehand whether the edges have the curves and vertices this needs.
 */
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"

unsigned char ZEOQDPolyWireLayout::CanLayOut(const ZEOEdgeDomain& wire) {
  const int nbEdges = wire.GetNbEdges();
  for (int k = 1; k <= nbEdges; ++k) {
    const ZEOEdge* edge = wire.GetEdge(k);
    if (!edge->GetPolyCurve() || !edge->GetStartVertex() || !edge->GetEndVertex()) return 0;
  }
  // A wire without edges is refused, because `_Places` would hold a single 0, and FindStep needs
  // two places.
  return nbEdges > 0;
}

ZEOQDPolyWireLayout::ZEOQDPolyWireLayout(const ZEOEdgeDomain& wire, short sense)
    : _Resolution(wire.GetContainer()->GetTolerance().ResolutionForLengthTest()), _IsClosed(wire.IsClosed()) {
  const int nbEdges = wire.GetNbEdges();
  _Places.push_back(0);
  for (int k = 1; k <= nbEdges; ++k) {
    // With 4 edges and a negative sense, the steps take the ranks 4, 3, 2, 1, and each orientation
    // is turned.
    Step step{nullptr, 1, sense > 0 ? k : nbEdges + 1 - k, {}, {}};
    step.edge = wire.GetEdge(step.rank, &step.orientation);
    if (sense < 0) step.orientation = static_cast<short>(-step.orientation);
    step.edge->GetParams(step.start, step.end);
    // From here on, `start` and `end` follow the walk, so `start` can have the larger parameter.
    // That is why lengths are absolute differences.
    if (step.orientation < 0) std::swap(step.start, step.end);
    _StepOf.Insert(step.edge, k - 1);
    const ZEOVertex* start = step.orientation > 0 ? step.edge->GetStartVertex() : step.edge->GetEndVertex();
    const ZEOVertex* end = step.orientation > 0 ? step.edge->GetEndVertex() : step.edge->GetStartVertex();
    const auto pass = [this](const ZEOVertex* vertex, int place) {
      // A vertex between two steps is passed twice at the same place, which is normal. Only a
      // different place marks it as passed again.
      if (_PlaceOf.Insert(vertex, place) != S_OK && _PlaceOf.Get(vertex) != place) _PassedAgain.Insert(vertex);
    };
    pass(start, k - 1);
    // The last vertex of a closed wire is also its first. Passing it at the end would wrongly mark
    // it as passed again.
    if (k < nbEdges || !_IsClosed) pass(end, k);
    _Places.push_back(_Places.back() + std::fabs(step.end.GetParam() - step.start.GetParam()));
    _Steps.push_back(step);
  }
  _Length = _Places.back();
  // Edges of length 2, 3 and 4 give 0, 2, 5, 9, and a closed wire adds 11, 14, 18.
  for (int k = 1; _IsClosed && k <= nbEdges; ++k) _Places.push_back(_Places[k] + _Length);
}

unsigned char ZEOQDPolyWireLayout::Locate(const ZEOQDPolyCellPoint& point, double& place) const {
  ZEOCrvParam param;
  if (const ZEOEdge* edge = point.GetEdgePointSupport(param)) return Locate(*edge, param, place);
  int rank = 0;
  if (!_PlaceOf.Locate(&point.GetCell(), rank)) return 0;
  place = _Places[rank];
  return 1;
}

unsigned char ZEOQDPolyWireLayout::Locate(const ZEOEdge& edge, const ZEOCrvParam& param, double& place) const {
  int position = 0;
  if (!_StepOf.Locate(&edge, position)) return 0;
  const double start = _Places[position], end = _Places[position + 1];
  place = start + std::fabs(param.GetParam() - _Steps[position].start.GetParam());
  // Places near an end take exactly the stored value, because GetVertexAt and GetStretch compare
  // with ==. The end of a closed wire becomes 0, the place of its first vertex.
  if (place - start < _Resolution) {
    place = start;
  } else if (end - place < _Resolution) {
    place = _IsClosed && position + 1 == std::ssize(_Steps) ? 0 : end;
  }
  return 1;
}

unsigned char ZEOQDPolyWireLayout::GetEdgePlaces(const ZEOEdge& edge, double places[2]) const {
  int position = 0;
  if (!_StepOf.Locate(&edge, position)) return 0;
  for (const int end : {0, 1}) places[end] = _Places[position + end];
  return 1;
}

std::size_t ZEOQDPolyWireLayout::FindStep(double place) const {
  const auto behind = std::ranges::upper_bound(_Places, place);
  // A place at a vertex belongs to the step that starts there. With the places 0, 2, 5, the place
  // 2 gives step 1; 5 would give 2 and is clamped to 1, the last step.
  const std::ptrdiff_t position = behind - _Places.begin() - 1;
  return static_cast<std::size_t>(std::clamp<std::ptrdiff_t>(position, 0, std::ssize(_Places) - 2));
}

ZEOCrvParam ZEOQDPolyWireLayout::GetParam(std::size_t position, double place) const {
  const Step& step = GetStep(position);
  if (place <= _Places[position]) return step.start;
  if (place >= _Places[position + 1]) return step.end;
  ZEOCrvParam param;
  // A step of length 0 has returned above, so the divisor is positive.
  param.SetParam((place - _Places[position]) / (_Places[position + 1] - _Places[position]), step.start, step.end);
  return param;
}

ZEOVertex* ZEOQDPolyWireLayout::GetVertexAt(double place) const {
  const auto found = std::ranges::lower_bound(_Places, place);
  if (found == _Places.end() || *found != place) return nullptr;
  const std::size_t position = found - _Places.begin();
  const bool isStart = position == 0;
  const Step& step = GetStep(isStart ? 0 : position - 1);
  // Place 0 is the start of the first step, and other places are the end of the step before them.
  // A reversed edge has these two vertices swapped.
  return isStart == (step.orientation > 0) ? step.edge->GetStartVertex() : step.edge->GetEndVertex();
}

// Returns exactly the place of the vertex, if there is one.
double ZEOQDPolyWireLayout::GetInFirstTurn(double place) const {
  if (!_IsClosed || place < _Length) return place;
  const auto secondTurn = _Places.begin() + std::ssize(_Steps);
  const auto found = std::lower_bound(secondTurn, _Places.end(), place);
  const bool isVertex = found != _Places.end() && *found == place;
  // Subtracting the length could be off by rounding, and then GetVertexAt would miss the vertex.
  return isVertex ? _Places[found - secondTurn] : place - _Length;
}

ZEOEdge* ZEOQDPolyWireLayout::GetEdgeAt(double place, ZEOCrvParam& param) const {
  const std::size_t position = FindStep(place);
  param = GetParam(position, place);
  return GetStep(position).edge;
}

ZEOQDPolyWireLayout::Stretch ZEOQDPolyWireLayout::GetStretch(double from, double to) const {
  const std::size_t position = FindStep(from);
  const Step& step = GetStep(position);
  // A stretch must stay within one step; GetStretches cuts longer ranges.
  assert(from < to && to <= _Places[position + 1]);
  const bool isWhole = from == _Places[position] && to == _Places[position + 1];
  return {step.edge, step.orientation, step.rank, isWhole, GetParam(position, from), GetParam(position, to)};
}

ZEOQDPolyWireLayout::Stretches ZEOQDPolyWireLayout::GetStretches(double from, double to) const {
  Stretches stretches;
  while (from < to) {
    // With the places 0, 2, 5, the range from 1 to 4 gives 1 to 2 and 2 to 4. Each cut is exactly
    // a stored place, so FindStep moves on to the next step. `to` must not lie beyond the last
    // place.
    const double end = std::min(to, _Places[FindStep(from) + 1]);
    stretches.push_back(GetStretch(from, end));
    from = end;
  }
  return stretches;
}
