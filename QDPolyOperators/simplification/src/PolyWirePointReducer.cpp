#include "PolyWirePointReducer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

PolyWirePointReducer::PolyWirePointReducer(const Settings& settings)
    : _settings(settings),
      _runTolerance(std::sqrt(settings.squareDeviation +
                              (ZEOQDPolyVars::qdpolywireoptimAAPUT == 1 ? settings.squareEpsilon : 0.0))) {}

void PolyWirePointReducer::Load(const ZEOGeoPolyCurve& curve) {
  _CurGeoPolyCurve = &curve;
  curve.GetPoints(&_points, &_params);
  _LCurEdgeStatus.RemoveAll();
  _LCurEdgeStatus.SetSize(_points.Size());
  _hasEndTangents = curve.GetEndTangents(_smoothedTangentSTA, _smoothedTangentEND);
  _smoothedTangentSTA.Normalize();
  _smoothedTangentEND.Normalize();
}

// ---------------------------------------------------------------------------------------------------------------------
// Bars without length

// Where points merge, the new one may be too near to its neighbours: hence several passes.
int PolyWirePointReducer::RemoveDegenerateBars() {
  int nbAll = 0;
  for (int pass = 0;; ++pass) {
    const int nbPtsRemoved = ProcessDegenerateBarGroups(pass);
    if (nbPtsRemoved == 0) return nbAll;
    nbAll += nbPtsRemoved;
  }
}

int PolyWirePointReducer::ProcessDegenerateBarGroups(int pass) {
  const int last = GetNbPoints();
  int nbPtsRemoved = 0;
  for (const auto& [id1, id2] : RegroupDegenerateBars(pass)) {
    _LargestDegenGroup = std::max(_LargestDegenGroup, GetNbPert(id1, id2) + 1);
    if (_points[id1].SquareDistanceTo(_points[id2]) > _settings.squareResolution) {
      nbPtsRemoved += RemovePointsAndParams(id1 + 1, id2 - 1);
    } else if (id1 == 1) {
      nbPtsRemoved += RemovePointsAndParams(2, std::min(id2, last - 1));
    } else if (id2 == last) {
      nbPtsRemoved += RemovePointsAndParams(id1, last - 1);
    } else {
      nbPtsRemoved += InsertPointAndParam(id1, id2, id1, id2);
    }
  }
  return nbPtsRemoved;
}

// From the first to the last point of each run of such bars. A run that reaches the end of the polyline ends one point
// before, unless it has one bar only.
std::vector<PolyWirePointReducer::Group> PolyWirePointReducer::RegroupDegenerateBars(int pass) const {
  std::vector<Group> groups;
  const int last = GetNbPoints();
  bool isOngoing = false;
  for (int a = 1, b; a < last; a = b) {
    b = GetPertInDirection(a, 1);
    // Later passes look at what the one before has moved.
    const bool isTested = pass == 0 || GetStatus(a) == Moved || GetStatus(b) == Moved;
    const bool isDegenerate = isTested && _points[a].SquareDistanceTo(_points[b]) <= _settings.squareResolution;
    if (isDegenerate && !isOngoing) groups.push_back({a, b});
    if (isDegenerate && isOngoing && b < last) groups.back().last = b;
    isOngoing = isDegenerate;
  }
  return groups;
}

// ---------------------------------------------------------------------------------------------------------------------
// Colinear bars

int PolyWirePointReducer::RemoveColinearBars() {
  int nbPtsRemoved = 0;
  for (const auto& [id1, id2] : RegroupColinearBars()) {
    _LargestColinGroup = std::max(_LargestColinGroup, GetNbPert(id1 - 1, id2 + 1));
    nbPtsRemoved += SimplifyGroup(id1, id2);
  }
  return nbPtsRemoved;
}

// The points in the middle of three colinear ones, run by run: all of them are candidates.
std::vector<PolyWirePointReducer::Group> PolyWirePointReducer::RegroupColinearBars() const {
  std::vector<Group> groups;
  const int last = GetNbPoints();
  const double tolerance = _settings.squareDeviation + _settings.squareEpsilon;
  bool isOngoing = false;
  for (int a = 1, b = GetPertInDirection(1, 1), c; b < last; a = b, b = c) {
    c = GetPertInDirection(b, 1);
    const bool isColinear = GetLine(a, c).SquareDistanceTo(_points[b]) <= tolerance;
    if (isColinear && !isOngoing) groups.push_back({b, b});
    if (isColinear) groups.back().last = b;
    isOngoing = isColinear;
  }
  return groups;
}

// Replaces the group by one bar if possible; else the longest runs from both ends, and then what is left between them.
int PolyWirePointReducer::SimplifyGroup(int id1, int id2) {
  int nbPtsRemoved = 0;
  while (id1 < id2) {
    if (AreAllPointsUnderTol(id1, id2)) return nbPtsRemoved + RemovePointsAndParams(id1, id2);

    const int g1 = FindBiggestColinearSubGroup(id1, id2, 1);
    const int g2 = FindBiggestColinearSubGroup(id2, id1, -1);
    QDPOLYTRA("FindBiggestColinearSubGroupsFromExtremities returned g1==%d g2==%d\n", g1, g2);
    const int afterFirst = g1 ? GetPertInDirection(g1, 1) : 0, beforeSecond = g2 ? GetPertInDirection(g2, -1) : 0;
    if (g1 && g2 && afterFirst >= g2) return nbPtsRemoved + CheckFarthestPoints(id1, id2, beforeSecond, afterFirst);

    if (g1) nbPtsRemoved += RemovePointsAndParams(id1, g1);
    if (g2) nbPtsRemoved += RemovePointsAndParams(g2, id2);
    if (!g1 || !g2 || afterFirst == beforeSecond) return nbPtsRemoved;
    // The points next to the two runs stay, as ends of the new bars.
    id1 = GetPertInDirection(afterFirst, 1);
    id2 = GetPertInDirection(beforeSecond, -1);
  }
  if (id1 == id2 && IsPointRemovable(id1)) nbPtsRemoved += RemovePointsAndParams(id1, id1);
  return nbPtsRemoved;
}

// The last point of the longest run that one bar can replace, from the start of a group towards its end; 0 when not
// even the start can go.
int PolyWirePointReducer::FindBiggestColinearSubGroup(int start, int end, int step) const {
  const int anchor = GetPertInDirection(start, -step);
  int last = start;
  bool isStopped = false;
  // From one point to the next, the new bar turns little about the anchor. Mostly the points that were near to the last
  // line tested are then still near enough, and the whole run takes few tests of all its points.
  ZEOMathLine tested;
  double play = -1.0;
  for (int id = GetPertInDirection(start, step); id != end && !isStopped; id = GetPertInDirection(id, step)) {
    const int after = GetPertInDirection(id, step);
    const ZEOMathLine line = GetLine(anchor, after);
    play = std::min(play, GetPlay(tested, id, id));
    if ((line.GetDirection() - tested.GetDirection()).Norm() >= play) {
      tested = line;
      play = GetPlay(tested, std::min(start, id), std::max(start, id));
    }
    isStopped = play < 0 || !AreEndsRemovable(anchor, start, id, after);
    if (!isStopped) last = id;
  }
  if (!isStopped && !_settings.isCrossingSimplifActive) last = start;
  return last != start || IsPointRemovable(start) ? last : 0;
}

// The runs from both ends of the group meet: of their common points, only the farthest from the new bar stays.
int PolyWirePointReducer::CheckFarthestPoints(int id1, int id2, int from, int to) {
  const ZEOMathLine line = GetLine(GetPertInDirection(id1, -1), GetPertInDirection(id2, 1));
  int first = 0, last = 0;
  double largest = 0.0;
  for (int id = from; id <= to; ++id) {
    if (!IsPertinent(id)) continue;
    const double squareDist = line.SquareDistanceTo(_points[id]);
    if (std::abs(squareDist - largest) < _settings.squareEpsilon) {
      if (!first) first = id;
      last = id;
    } else if (squareDist > largest) {
      first = last = id;
      largest = squareDist;
    }
  }
  if (first == last) return RemovePointsAndParams(id1, first - 1) + RemovePointsAndParams(first + 1, id2);

  const int nbPtsMerged = InsertPointAndParam(from, to, first, last);
  if (!_settings.isCrossingSimplifActive) return nbPtsMerged;
  return nbPtsMerged + RemovePointsAndParams(id1, from - 1) + RemovePointsAndParams(to + 1, id2);
}

// ---------------------------------------------------------------------------------------------------------------------
// Whether points can go

// One bar can replace the points from id1 to id2.
bool PolyWirePointReducer::AreAllPointsUnderTol(int id1, int id2) const {
  const int before = GetPertInDirection(id1, -1), after = GetPertInDirection(id2, 1);
  return GetPlay(GetLine(before, after), id1, id2) >= 0 && AreEndsRemovable(before, id1, id2, after);
}

// By how much the unit vector of the line may change before one of the points is too far from it; negative when one is.
double PolyWirePointReducer::GetPlay(const ZEOMathLine& line, int id1, int id2) const {
  double play = std::numeric_limits<double>::infinity();
  for (int id = id1; id <= id2 && play >= 0; ++id) {
    if (!IsPertinent(id)) continue;
    const double margin = _runTolerance - std::sqrt(line.SquareDistanceTo(_points[id]));
    play = std::min(play, margin / _points[id].DistanceTo(line.GetOrigin()));
  }
  return play;
}

bool PolyWirePointReducer::IsPointRemovable(int id) const {
  const int before = GetPertInDirection(id, -1), after = GetPertInDirection(id, 1);
  return CheckCritereAngulaire(id, before, after) && CheckCritereAngulaire(id, after, before);
}

// The bar in the place of a run does not turn too much at its ends.
bool PolyWirePointReducer::AreEndsRemovable(int before, int id1, int id2, int after) const {
  if (!_settings.hasAngularCriterion) return true;
  const ZEOMathLine line = GetLine(before, after);
  const double squareDist1 = line.SquareDistanceTo(_points[id1]), squareDist2 = line.SquareDistanceTo(_points[id2]);
  return CheckCritereAngulaire(id1, before, after, &squareDist1) &&
         CheckCritereAngulaire(id2, after, before, &squareDist2);
}

// The bar from point 2 to point 1 may turn towards point 3. At an end of the edge, the tangent stored there stands for
// the bar. The distance is that of point 1 from the line of the others, if known.
bool PolyWirePointReducer::CheckCritereAngulaire(int id1, int id2, int id3, const double* squareDist) const {
  if (!_settings.hasAngularCriterion) return true;
  const ZEOMathPoint& origin = _points[id2];
  const ZEOMathVector newBar = _points[id3] - origin;
  ZEOMathVector bar = _points[id1] - origin;
  if (_hasEndTangents && (id2 == 1 || id2 == GetNbPoints())) {
    const ZEOMathVector& tangent = id2 == 1 ? _smoothedTangentSTA : _smoothedTangentEND;
    const double side = tangent * newBar;
    if (side != 0) bar = std::copysign(bar.Norm(), side) * tangent;
  }
  if (bar * newBar <= 0) return false;
  const double opposite = squareDist ? *squareDist : ZEOMathLine(origin, newBar).SquareDistanceTo(origin + bar);
  return opposite <= _settings.squareMaxAngleSin * bar.SquareNorm();
}

// ---------------------------------------------------------------------------------------------------------------------
// Statuses

int PolyWirePointReducer::RemovePointsAndParams(int id1, int id2) {
  int nbPtsRemoved = 0;
  // What was merged into the last one goes with it.
  for (int id = id1; id <= id2 || (id < GetNbPoints() && GetStatus(id) == Merged); ++id) {
    if (GetStatus(id) == Removed) continue;
    _LCurEdgeStatus[id] = Removed;
    ++nbPtsRemoved;
  }
  QDPOLYTRA("RemovePointsAndParams id1=%d id2=%d\nnbPtsRemoved=%d\n", id1, id2, nbPtsRemoved);
  return nbPtsRemoved;
}

// The points from id1 to id2 become one, in the middle of the curve between two of them.
int PolyWirePointReducer::InsertPointAndParam(int id1, int id2, int first, int last) {
  ZEOCrvParam param;
  param.SetParam(0.5, _params[first], _params[last]);
  _CurGeoPolyCurve->EvalPoint(param, _points[id1]);
  _params[id1] = param;
  _LCurEdgeStatus[id1] = Moved;
  for (int id = id1 + 1; id <= id2; ++id) {
    if (IsPertinent(id) || !_settings.isCrossingSimplifActive) _LCurEdgeStatus[id] = Merged;
  }
  return id2 - id1;
}

// The next pertinent point, upwards or downwards. There is one, for both ends are.
int PolyWirePointReducer::GetPertInDirection(int from, int step) const {
  int id = from + step;
  while (!IsPertinent(id)) id += step;
  return id;
}

// Strictly between the two.
int PolyWirePointReducer::GetNbPert(int id1, int id2) const {
  int nbPert = 0;
  for (int id = id1 + 1; id < id2; ++id) nbPert += IsPertinent(id);
  return nbPert;
}

// With a unit vector; without one when both points are in the same place.
ZEOMathLine PolyWirePointReducer::GetLine(int from, int to) const {
  const ZEOMathVector vector = _points[to] - _points[from];
  const double length = vector.Norm();
  return ZEOMathLine(_points[from], length > 0 ? vector / length : vector);
}
