#include "PolyWirePointReducer.h"

#include <algorithm>
#include <cmath>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "framework/ZEOQDPolyDump.h"

// ---------------------------------------------------------------------------------------------------------------------
// Bars without length

int PolyWirePointReducer::ProcessDegenerateBarGroups(int pass) {
  int nbPtsRemoved = 0;
  for (const auto& [id1, id2] : RegroupDegenerateBars(pass)) {
    _LargestDegenGroup = std::max(_LargestDegenGroup, _Points.GetNbPert(id1, id2) + 1);
    nbPtsRemoved += ProcessDegenerateGroup(id1, id2);
  }
  return nbPtsRemoved;
}

// Returns the first and the last point of each run of such bars. A run at the end of the polyline ends one point
// earlier, unless it has only one bar.
std::vector<PolyWirePointReducer::Group> PolyWirePointReducer::RegroupDegenerateBars(int pass) const {
  POLY_WIRE_TRACE(2, "ZEOQDPolyWireOptimizerTopExt::RegroupDegenerateBars\n");
  std::vector<Group> groups;
  const int last = _Points.Size();
  bool isOngoing = false;
  for (int a = 1, b; a < last; a = b) {
    b = _Points.GetPertInDirection(a, 1);
    // Later passes only check points that earlier ones have moved.
    const bool hasMoved =
        _Points.GetStatus(a) == PolyWirePoints::Moved || _Points.GetStatus(b) == PolyWirePoints::Moved;
    const bool isDegenerate = (pass == 0 || hasMoved) && IsDegenerate(a, b);
    if (isDegenerate && !isOngoing) {
      groups.push_back({a, b});
      POLY_WIRE_TRACE("starting group with point %d\n", a);
      if (b == last) POLY_WIRE_TRACE("ending group with point %d (last bar of the edge)\n", b);
    } else if (isDegenerate && b < last) {
      groups.back().last = b;
    } else if (isOngoing) {
      POLY_WIRE_TRACE(isDegenerate ? "ending group with point %d (last bar of edge)\n"
                                   : "ending group with point %d (was an ongoing group)\n",
                      a);
    }
    isOngoing = isDegenerate;
  }
  return groups;
}

bool PolyWirePointReducer::IsDegenerate(int id1, int id2) const {
  const double squareDist = _Points[id1].SquareDistanceTo(_Points[id2]);
  POLY_WIRE_TRACE(2, "degenerate ? squareDist = %f _SquareResForLengthTest = %f\n", squareDist,
                  _Settings._SquareResForLengthTest);
  return squareDist <= _Settings._SquareResForLengthTest;
}

int PolyWirePointReducer::ProcessDegenerateGroup(int id1, int id2) {
  const double squareDist = _Points[id1].SquareDistanceTo(_Points[id2]), squareRes = _Settings._SquareResForLengthTest;
  POLY_WIRE_TRACE("id1 = %d\nid2 = %d\n", id1, id2);
  POLY_WIRE_TRACE("Degenerate bar group : squareDist = %f _SquareResForLengthTest = %f\n", squareDist, squareRes);
  if (!_Points.AreNearTo(id1 + 1, id2 - 1, id1, id2, squareRes)) return ThinOut(id1, id2);
  const int last = _Points.Size();
  if (squareDist > squareRes) return _Points.RemovePointsAndParams(id1 + 1, id2 - 1);
  if (id1 == 1 && id2 == last) POLY_WIRE_TRACE("Edge degeneree\n");
  if (id1 == 1) return _Points.RemovePointsAndParams(2, std::min(id2, last - 1));
  if (id2 == last) return _Points.RemovePointsAndParams(id1, last - 1);
  return _Points.InsertPointAndParam(id1, id2, id1, id2);
}

// A chain of short bars with a shape of its own is a curve with too many points. Points are removed until the others
// are far enough from each other.
int PolyWirePointReducer::ThinOut(int id1, int id2) {
  // A chain at the end of the polyline has ended one point earlier.
  const int last = _Points.Size();
  const bool reachesEnd = id2 < last && _Points.GetPertInDirection(id2, 1) == last && IsDegenerate(id2, last);
  const int end = reachesEnd ? last : id2;
  int nbPtsRemoved = 0;
  for (int kept = id1, id = _Points.GetPertInDirection(id1, 1); id < end; id = _Points.GetPertInDirection(id, 1)) {
    if (IsDegenerate(kept, id) || IsDegenerate(id, end)) {
      nbPtsRemoved += _Points.RemovePointsAndParams(id, id);
    } else {
      kept = id;
    }
  }
  return nbPtsRemoved;
}

// ---------------------------------------------------------------------------------------------------------------------
// Colinear bars

int PolyWirePointReducer::RemoveColinearBars() {
  const std::vector<Group> groups = RegroupColinearBars();
  POLY_WIRE_TRACE("Looping on colinear bars' groups...\n");
  int nbPtsRemoved = 0;
  for (const auto& [id1, id2] : groups) {
    _LargestColinGroup = std::max(_LargestColinGroup, _Points.GetNbPert(id1 - 1, id2 + 1));
    nbPtsRemoved += SimplifyGroup(id1, id2);
    POLY_WIRE_TRACE("nbPtsRemoved=%d\n", nbPtsRemoved);
  }
  return nbPtsRemoved - KeepLoop();
}

// If a closed edge has lost all points but its ends, the farthest point is restored.
int PolyWirePointReducer::KeepLoop() {
  const int last = _Points.Size();
  const ZEOMathPoint& end = _Points[last];
  if (_Points.GetPertInDirection(1, 1) < last || _Points[1].SquareDistanceTo(end) > _Settings.squareEpsilon) return 0;
  int farthest = last;
  for (int id = 2; id < last; ++id) {
    if (_Points[id].SquareDistanceTo(end) > _Points[farthest].SquareDistanceTo(end)) farthest = id;
  }
  if (farthest == last) return 0;
  _Points.RestorePoint(farthest);
  return 1;
}

// Returns the runs of points that nearly lie on the bar between their neighbours. These are the candidates.
std::vector<PolyWirePointReducer::Group> PolyWirePointReducer::RegroupColinearBars() const {
  POLY_WIRE_TRACE(2, "ZEOQDPolyWireOptimizerTopExt::RegroupColinearBars\n");
  std::vector<Group> groups;
  const int last = _Points.Size();
  const double squareDev = _Settings._SquareDevForLengthTest;
  bool isOngoing = false;
  for (int a = 1, b = _Points.GetPertInDirection(1, 1), c; b < last; a = b, b = c) {
    c = _Points.GetPertInDirection(b, 1);
    const double squareDist =
        ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(_Points[b], _Points[a], _Points[c], 0);
    POLY_WIRE_TRACE(2, "colinear ? squareDist = %f _SquareDevForLengthTest = %f\n", squareDist, squareDev);
    const bool isColinear = squareDist <= squareDev + _Settings.squareEpsilon;
    if (isColinear && !isOngoing) {
      groups.push_back({b, b});
      POLY_WIRE_TRACE("starting group with point %d\n", b);
    }
    if (isColinear) groups.back().last = b;
    if (isColinear && c == last) POLY_WIRE_TRACE("ending group with point %d (last bar of the edge)\n", b);
    if (!isColinear && isOngoing) POLY_WIRE_TRACE("ending group with point %d (was an ongoing group)\n", a);
    if (!isColinear && !isOngoing) POLY_WIRE_TRACE(5, "BBBB\n");
    isOngoing = isColinear;
  }
  return groups;
}

// Replaces a run by one bar. But a straight side that makes up most of this bar keeps its ends at corners: otherwise,
// it would be rotated. The rest of the run is then simplified beside it.
int PolyWirePointReducer::ReplaceRun(int id1, int id2) {
  if (id1 > id2) return _Points.RemovePointsAndParams(id1, id2);  // only points that were merged into id2
  const auto getNext = [this](int id) { return _Points.GetPertInDirection(id, 1); };
  const auto getPrevious = [this](int id) { return _Points.GetPertInDirection(id, -1); };
  const int before = getPrevious(id1), after = getNext(id2);
  const auto [first, last] = FindSide(before, after);
  const bool keepsFirst = first > before && IsAtCorner(last, first),
             keepsLast = last < after && IsAtCorner(first, last);
  const int from = keepsFirst ? getNext(first) : id1, to = keepsLast ? getPrevious(last) : id2;
  int nbPtsRemoved = from <= to ? _Points.RemovePointsAndParams(from, to) : 0;
  if (keepsFirst) nbPtsRemoved += SimplifyGroup(getNext(before), getPrevious(first));
  if (keepsLast) nbPtsRemoved += SimplifyGroup(getNext(last), getPrevious(after));
  return nbPtsRemoved;
}

// Returns the ends of the straight part that is longer than all others between two points together, or else these
// points.
PolyWirePointReducer::Group PolyWirePointReducer::FindSide(int id1, int id2) const {
  Group side = {id1, id2};
  double longest = 0, length = 0;
  for (int first = id1, last; first < id2; first = last) {
    last = _Points.GetPertInDirection(first, 1);
    while (last < id2) {
      const int next = _Points.GetPertInDirection(last, 1);
      const double squareDist =
          ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(_Points[last], _Points[first], _Points[next], 0);
      if (squareDist > _Settings.squareInLine) break;
      last = next;
    }
    const double ofPart = _Points[first].DistanceTo(_Points[last]);
    length += ofPart;
    if (ofPart <= longest) continue;
    longest = ofPart;
    side = {first, last};
  }
  return 2 * longest > length ? side : Group{id1, id2};
}

// Returns whether the polyline turns by the angle of a corner behind a straight side, before it has gone as far again.
bool PolyWirePointReducer::IsAtCorner(int start, int end) const {
  const ZEOMathVector side = _Points[end] - _Points[start];
  const int step = start < end ? 1 : -1, last = start < end ? _Points.Size() : 1;
  double rest = side.Norm();
  for (int id = end, next; id != last && rest > 0; id = next) {
    next = _Points.GetPertInDirection(id, step);
    const ZEOMathVector bar = _Points[next] - _Points[id];
    if (side.GetAngleTo(bar) > ZEOMathSharpAngleInEdge) return true;
    rest -= bar.Norm();
  }
  return false;
}

// Replaces the group by one bar if possible. Otherwise replaces the longest runs at both ends, and then what is left
// between them.
int PolyWirePointReducer::SimplifyGroup(int id1, int id2) {
  int nbPtsRemoved = 0;
  for (Group group = {id1, id2}; group.first <= group.last;) {
    POLY_WIRE_TRACE("%s(id1 %d, id2 %d)\n", "ZEOQDPolyWireOptimizerTopExt::SimplifyGroup", group.first, group.last);
    if (group.first == group.last) return nbPtsRemoved + SimplifySinglePoint(group.first);
    if (AreAllPointsUnderTol(group.first, group.last)) {
      POLY_WIRE_TRACE(
          "SimplifyGroup : tous les points sont sous la tol, on tire un trait de prev_pert avant %d a next_pert apres "
          "%d\n",
          group.first - 1, group.last + 1);
      return nbPtsRemoved + ReplaceRun(group.first, group.last);
    }
    nbPtsRemoved += SimplifyEnds(group);
  }
  return nbPtsRemoved;
}

int PolyWirePointReducer::SimplifySinglePoint(int id) {
  if (!IsPointRemovable(id)) return 0;
  POLY_WIRE_TRACE("SimplifyGroup : point isole %d, suppression\n", id);
  return ReplaceRun(id, id);
}

// Used if the angular criterion doesn't allow a run at the other end, or at both.
int PolyWirePointReducer::SimplifyOneEnd(int id1, int id2, int g1, int g2) {
  if (g1) {
    POLY_WIRE_TRACE("ZEOQDPolyWireOptimizerTopExt::SimplifyGroup g1 to simplify\n");
    return ReplaceRun(id1, g1);
  }
  if (g2) {
    POLY_WIRE_TRACE("ZEOQDPolyWireOptimizerTopExt::SimplifyGroup g2 to simplify\n");
    return ReplaceRun(g2, id2);
  }
  POLY_WIRE_TRACE("ZEOQDPolyWireOptimizerTopExt::SimplifyGroup nothing to simplify\n");
  return 0;
}

// Removes the longest runs at both ends. `group` becomes what is left between them, which may be nothing.
int PolyWirePointReducer::SimplifyEnds(Group& group) {
  const auto [id1, id2] = std::exchange(group, {1, 0});
  const auto [g1, g2] = FindBiggestColinearSubGroupsFromExtremities(id1, id2);
  POLY_WIRE_TRACE("FindBiggestColinearSubGroupsFromExtremities returned g1==%d g2==%d\n", g1, g2);
  if (!g1 || !g2) return SimplifyOneEnd(id1, id2, g1, g2);
  // The points next to both runs stay, as ends of the new bars.
  const int afterFirst = _Points.GetPertInDirection(g1, 1), beforeSecond = _Points.GetPertInDirection(g2, -1);
  if (afterFirst >= g2) {
    POLY_WIRE_TRACE("SimplifyGroup : 0 points perts, g1 && g2, recherche du pt le plus eloigne\n");
    return CheckFarthestPoints(id1, id2, beforeSecond, afterFirst);
  }
  if (afterFirst == beforeSecond) {
    POLY_WIRE_TRACE("SimplifyGroup : 1 pert point, g1=%d, g2=%d\n", g1, g2);
    return ReplaceRun(id1, g1) + ReplaceRun(g2, id2);
  }
  group = {_Points.GetPertInDirection(afterFirst, 1), _Points.GetPertInDirection(beforeSecond, -1)};
  POLY_WIRE_TRACE("SimplifyGroup : 2+ perts between g1=%d and g2=%d, Calling RemovePoints(%d,%d)\n", g1, g2, id1, g1);
  int nbPtsRemoved = ReplaceRun(id1, g1);
  POLY_WIRE_TRACE("nbPtsRemoved=%d Calling RemovePoints(%d,%d)\n", nbPtsRemoved, g2, id2);
  nbPtsRemoved += ReplaceRun(g2, id2);
  POLY_WIRE_TRACE("nbPtsRemoved=%d Calling SimplifyGroup(%d,%d)\n", nbPtsRemoved, group.first, group.last);
  if (group.first > group.last) POLY_WIRE_TRACE("SimplifyGroup : id1 > id2 : %d > %d\n", group.first, group.last);
  return nbPtsRemoved;
}

namespace {

constexpr const char* FindLabel = "ZEOQDPolyWireOptimizerTopExt::FindBiggestColinearSubGroupsFromExtremities";
constexpr const char* FarthestLabel = "ZEOQDPolyWireOptimizerTopExt::CheckFarthestPoints";

}  // namespace

std::pair<int, int> PolyWirePointReducer::FindBiggestColinearSubGroupsFromExtremities(int id1, int id2) const {
  POLY_WIRE_TRACE("%s : searching for g1 from first point\n", FindLabel);
  const int g1 = FindBiggestColinearSubGroup(id1, id2, 1);
  POLY_WIRE_TRACE("%s : searching for g2 from last point\n", FindLabel);
  return {g1, FindBiggestColinearSubGroup(id2, id1, -1)};
}

// Returns the last point of the longest run that one bar can replace, from the start of a group towards its end.
// Returns 0 if not even the start can be removed.
int PolyWirePointReducer::FindBiggestColinearSubGroup(int start, int end, int step) const {
  int last = start, nbUnderTol = 0, id = start + step;
  for (; id != end; id += step) {
    if (!_Points.IsPertinent(id)) {
      POLY_WIRE_TRACE("%s pt not pertinent, skip to next\n", FindLabel);
    } else if (AreAllPointsUnderTol(std::min(start, id), std::max(start, id))) {
      last = id;
      ++nbUnderTol;
    } else {
      POLY_WIRE_TRACE("%s not all under tol\n", FindLabel);
      break;
    }
  }
  // In former versions, a run that isn't stopped before the end only consists of its first point.
  int found = id == end && !_Settings.isCrossingSimplifActive ? start : last;
  if (found == start && !IsPointRemovable(start)) found = 0;
  POLY_WIRE_TRACE("%s id1=%d id2=%d nb_under_tol=%d last_pertinent=%d g%d=%d\n", FindLabel, std::min(start, end),
                  std::max(start, end), nbUnderTol, last, step > 0 ? 1 : 2, found);
  return found;
}

// The runs from both ends meet. Of their common points, only the one farthest from the new bar stays.
int PolyWirePointReducer::CheckFarthestPoints(int id1, int id2, int from, int to) {
  const int before = _Points.GetPertInDirection(id1, -1), after = _Points.GetPertInDirection(id2, 1);
  POLY_WIRE_TRACE("%s prev_pert_id1 %d next_pert_id2 %d\n", FarthestLabel, before, after);
  const std::vector<int> farthest = FindFarthestPoints(GetLine(before, after), from, to);
  const auto removeAround = [&](int first, int last) { return ReplaceRun(id1, first - 1) + ReplaceRun(last + 1, id2); };
  if (farthest.size() == 1) {
    POLY_WIRE_TRACE("%s : 1 point est le plus eloigne, super\n", FarthestLabel);
    return removeAround(farthest[0], farthest[0]);
  }
  POLY_WIRE_TRACE(
      "%s(id1 %d, id2 %d, g1 %d, g2 %d) : deltaid%d deltag%d : %zu points sont les plus eloignes, barycentre "
      "parametrique\n",
      FarthestLabel, id1, id2, from, to, id2 - id1, to - from, farthest.size());
  const int nbPtsMerged = _Points.InsertPointAndParam(from, to, farthest.front(), farthest.back());
  POLY_WIRE_TRACE("%s Insert nbPtsRemoved=%d\n", FarthestLabel, nbPtsMerged);
  if (!_Settings.isCrossingSimplifActive) return nbPtsMerged;
  POLY_WIRE_TRACE("%s : KVX_Versionning_QDPolyWireOptimizer_CrossingSimplif activated\n", FarthestLabel);
  return nbPtsMerged + removeAround(from, to);
}

// Returns several points if they are equally far.
std::vector<int> PolyWirePointReducer::FindFarthestPoints(const ZEOMathLine& line, int from, int to) const {
  std::vector<int> farthest;
  double largest = 0.0;
  for (int id = from; id <= to; ++id) {
    const double squareDist = line.SquareDistanceTo(_Points[id]);
    if (!_Points.IsPertinent(id)) {
      POLY_WIRE_TRACE("skip curPt %d status %d\n", id, _Points.GetStatus(id));
    } else if (std::abs(squareDist - largest) < _Settings.squareEpsilon) {
      POLY_WIRE_TRACE("Pt %d est le plus eloigne (mais pas le premier !)\n", id);
      farthest.push_back(id);
    } else if (squareDist > largest || farthest.empty()) {
      POLY_WIRE_TRACE("Pt %d est le plus eloigne (new record !)\n", id);
      farthest = {id};
      largest = squareDist;
    }
  }
  return farthest;
}

// ---------------------------------------------------------------------------------------------------------------------
// Which points can be removed

// Returns whether one bar can replace the points from `id1` to `id2`.
bool PolyWirePointReducer::AreAllPointsUnderTol(int id1, int id2) const {
  const int before = _Points.GetPertInDirection(id1, -1), after = _Points.GetPertInDirection(id2, 1);
  POLY_WIRE_TRACE("checking if we can draw a line from %d to %d\n", before, after);
  const double margin = ZEOQDPolyVars::qdpolywireoptimAAPUT == 1 ? _Settings.squareEpsilon : 0.0;
  const bool allUnderTol = _Points.AreNearTo(id1, id2, before, after, _Settings._SquareDevForLengthTest + margin) &&
                           AreEndsRemovable(before, id1, id2, after);
  POLY_WIRE_TRACE("allUnderTol = %s\n", ZEOQDPolyTrueFalse(allUnderTol));
  return allUnderTol;
}

// Returns whether the bar that replaces a run doesn't turn too much at its ends.
bool PolyWirePointReducer::AreEndsRemovable(int before, int id1, int id2, int after) const {
  if (!_Settings.hasAngularCriterion) return true;
  const ZEOMathLine line = GetLine(before, after);
  const double squareDist1 = line.SquareDistanceTo(_Points[id1]), squareDist2 = line.SquareDistanceTo(_Points[id2]);
  return CheckCritereAngulaire(id1, before, after, &squareDist1) &&
         CheckCritereAngulaire(id2, after, before, &squareDist2);
}

bool PolyWirePointReducer::IsPointRemovable(int id) const {
  if (!_Settings.hasAngularCriterion) return true;
  const int before = _Points.GetPertInDirection(id, -1), after = _Points.GetPertInDirection(id, 1);
  return CheckCritereAngulaire(id, before, after) && CheckCritereAngulaire(id, after, before);
}

// Returns whether the bar from point 2 to point 1 may turn towards point 3. At an end of the edge, the tangent stored
// there replaces the bar. The distance is that of point 1 from the line through the others, if it is known.
bool PolyWirePointReducer::CheckCritereAngulaire(int id1, int id2, int id3, const double* squareDistP1vsP2P3) const {
  const bool p2IsExtremity = id2 == 1 || id2 == _Points.Size();
  POLY_WIRE_TRACE("%s ptid1 %d ptid2 %d ptid3 %d pt2isextremity %s\n",
                  "ZEOQDPolyWireOptimizerTopExt::CheckCritereAngulaire", id1, id2, id3,
                  ZEOQDPolyTrueFalse(p2IsExtremity));
  if (squareDistP1vsP2P3) POLY_WIRE_TRACE("iSquareDistP1vsP2P3 provided : %f\n", *squareDistP1vsP2P3);
  const ZEOMathVector newBar = _Points[id3] - _Points[id2];
  ZEOMathVector bar = _Points[id1] - _Points[id2];
  if (const ZEOMathDirection* tangent = _Points.GetStoredTangent(id2)) {
    const double side = *tangent * newBar;
    if (side == 0) POLY_WIRE_TRACE("error : prodscal tangent . v2 is null\n");
    if (side != 0) bar = std::copysign(bar.Norm(), side) * *tangent;
  }
  if (bar * newBar <= 0) {
    POLY_WIRE_TRACE("prodscal=%f critere angulaire non respecte\n", bar * newBar);
    return false;
  }
  const double opposite =
      squareDistP1vsP2P3 ? *squareDistP1vsP2P3 : GetLine(id2, id3).SquareDistanceTo(_Points[id2] + bar);
  const double squareSinAlpha = opposite / bar.SquareNorm();
  const bool holds = squareSinAlpha <= _Settings._SquareMaxAngleSin;
  POLY_WIRE_TRACE(holds ? "squareSinAlpha=%f _SquareMaxAngleSin=%f critere angulaire respecte\n"
                        : "squareSinAlpha=%f _SquareMaxAngleSin=%f critere angulaire non respecte\n",
                  squareSinAlpha, _Settings._SquareMaxAngleSin);
  return holds;
}
