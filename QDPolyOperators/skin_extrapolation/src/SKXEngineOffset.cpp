#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "skin_extrapolation/SKXEngine.h"

// Makes the border in its new position.

namespace {

// Finds the point at which the lines through two bars are nearest to each other. Returns false if they are parallel.
bool MeetLines(const ZEOMathPoint first[2], const ZEOMathPoint second[2], ZEOMathPoint& place) {
  const ZEOMathVector a = first[1] - first[0], b = second[1] - second[0], way = second[0] - first[0], normal = a ^ b;
  if (normal.Norm() <= 0.01 * a.Norm() * b.Norm()) return false;
  const double onFirst = (way ^ b) * normal / normal.SquareNorm(), onSecond = (way ^ a) * normal / normal.SquareNorm();
  place = first[0] + 0.5 * (onFirst * a + way + onSecond * b);
  return true;
}

}  // namespace

void SKXEngine::SetOffsetVI_VertexPerp(VertexInf& vertex, const ZEOMathPoint& place) {
  vertex._OffsetVertexPerp = _Working.Add(_ToolKit.BuildPolyVertexInSpace(place));
  vertex._PntOffsetVertexPerp = place;
}

// Merges neighbouring vertices that are too near to each other.
void SKXEngine::Resolve_Confusion_LVertex_OffsetVertexPerp() {
  const double resolution = _Tolerance.ResolutionForLengthTest();
  for (int k = 0; k < GetNbEdges(); ++k) {
    const bool isLast = k + 1 == std::ssize(_Vertices);
    const int first = isLast ? 0 : k, second = isLast ? k : k + 1;
    const VertexInf& kept = _Vertices[first];
    const ZEOVertex* const replaced = _Vertices[second]._OffsetVertexPerp;
    const double distance = kept._PntOffsetVertexPerp.DistanceTo(_Vertices[second]._PntOffsetVertexPerp);
    if (distance > resolution) continue;
    ZEOKVXOutput::GetOut().Print(
        "=== SKXEngine::%s : idxI [%d] : idxJ [%d] : distEndPntIJ %+13.6f <= %+13.6f ______________________\n",
        __func__, first + 1, second + 1, distance, resolution);
    // The last vertex of a closed border may already be merged with those before it.
    for (int other = second; other > 0 && _Vertices[other]._OffsetVertexPerp == replaced; --other) {
      _Vertices[other]._OffsetVertexPerp = kept._OffsetVertexPerp;
      _Vertices[other]._PntOffsetVertexPerp = kept._PntOffsetVertexPerp;
    }
  }
}

// Moves each point inside the edge out of the skin by the length, and farther at a corner. Where the ends move in
// another way, the difference is distributed along the edge. The part of it along the edge is excluded, so it only
// affects the first and the last bar. Returns false and changes nothing if the copy would run backwards.
bool SKXEngine::MovePoints(const EdgeInf& edge, const ZEOMathPoint ends[2], ZEOListValZEOMathPoint& points) const {
  const std::vector<ZEOMathPoint> from(points.begin(), points.end());
  const std::vector<ZEOMathDirection> tangents = GetTangents(edge), normals = GetNormals(edge);
  if (normals.empty()) return false;
  short onCurve = 1;
  edge._BordurEdgeCell->GetPolyCurve(&onCurve);
  const double sense = edge._orieEI * onCurve;
  const std::size_t last = from.size() - 1;
  std::vector<ZEOMathPoint> moved(last + 1);
  std::vector<double> passed(last + 1);
  for (std::size_t k = 0; k <= last; ++k) {
    const ZEOMathVector arriving = from[k > 0 ? k : 1] - from[k > 0 ? k - 1 : 0];
    const ZEOMathVector leaving = from[k < last ? k + 1 : last] - from[k < last ? k : last - 1];
    const ZEOMathVector out =
        ZEOMathDirection(sense * arriving ^ normals[k]) + ZEOMathDirection(sense * leaving ^ normals[k]);
    if (out.Norm() < 2 / LongestCorner) return false;
    moved[k] = from[k] + 2 * _ENG_ExtrapolLength / out.SquareNorm() * out;
    if (k > 0) passed[k] = passed[k - 1] + arriving.Norm();
  }

  ZEOMathVector besides[2];
  for (const int end : {0, 1}) {
    const std::size_t k = end == 0 ? 0 : last;
    const ZEOMathVector beside = ends[end] - moved[k];
    besides[end] = beside - (beside * tangents[k]) * tangents[k];
  }
  for (std::size_t k = 1; k < last; ++k) {
    const double ratio = passed[k] / passed[last];
    moved[k] = moved[k] + (1 - ratio) * besides[0] + ratio * besides[1];
  }
  moved.front() = ends[0];
  moved.back() = ends[1];
  for (std::size_t k = 0; k < last; ++k) {
    if ((moved[k + 1] - moved[k]) * (from[k + 1] - from[k]) <= 0) return false;
  }
  for (std::size_t k = 0; k <= last; ++k) points[static_cast<int>(k) + 1] = moved[k];
  return true;
}

// Copies the edge, so that its ends are at the new vertices. In a bend that is narrower than the length, its points
// would collide; there the edge is rotated and scaled as a whole.
unsigned char SKXEngine::MakeOffsetEdge(int edge) {
  EdgeInf& inf = GetEdge(edge);
  inf._OffsetEdgeCell = nullptr;
  const VertexInf* ends[2] = {&GetVertex(edge), &GetVertex(edge + 1)};
  if (ends[0]->_OffsetVertexPerp == ends[1]->_OffsetVertexPerp) {
    _HasDents = _HasDents || inf._BordurEdgeCell->GetPolyCurve()->GetNbPoints() > 2;
    return 1;
  }
  short onCurve = 1;
  const ZEOGeoPolyCurve& curve = *inf._BordurEdgeCell->GetPolyCurve(&onCurve);
  if (onCurve != inf._orieEI) std::swap(ends[0], ends[1]);
  const ZEOMathPoint from[2] = {ends[0]->_PntVI, ends[1]->_PntVI};
  const ZEOMathPoint to[2] = {ends[0]->_PntOffsetVertexPerp, ends[1]->_PntOffsetVertexPerp};
  ZEOMathTransformation move;
  if (!SKX_HOLDS(_ToolKit.ComputeTransfoMatrix(from, to, move) >= 0)) return 0;

  ZEOListValZEOMathPoint points;
  curve.GetPoints(&points);
  if (points.Size() > 2 && !MovePoints(inf, to, points)) {
    _HasDents = true;
    for (ZEOMathPoint& point : points) point = move * point;
  }
  points[1] = to[0];
  points.Last() = to[1];
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  ZEOMathVector start, end;
  ZEOGeoPolyCurve* moved =
      curve.GetEndTangents(start, end)
          ? _PolyFactory.CreateCurve(*line, ZEOMathDirection(move * start), ZEOMathDirection(move * end))
          : _PolyFactory.CreateCurve(*line);
  if (onCurve == -1) std::swap(ends[0], ends[1]);
  inf._OffsetEdgeCell =
      _Working.Add(_ToolKit.CreateEdge(*ends[0]->_OffsetVertexPerp, *ends[1]->_OffsetVertexPerp, *moved, onCurve));
  return 1;
}

unsigned char SKXEngine::DivideEdges() {
  ProblemPnts points(_Edges.size());
  for (std::size_t k = 0; k < _Edges.size(); ++k) {
    EdgeInf& edge = _Edges[k];
    edge.isTwisted = edge.isCorrected = false;
    edge.whole = edge._BordurEdgeCell;
    const int size = edge._BordurEdgeCell->GetPolyCurve()->GetNbPoints();
    for (int rank = 2; rank < size; ++rank) points[k].Append(rank);
  }
  return Disconnect_ProblemEdges(points);
}

// Each edge of the skin gets a single copy again. The copy has fewer points if some were cut out.
unsigned char SKXEngine::JoinPieces() {
  std::vector<EdgeInf> edges;
  std::vector<VertexInf> vertices;
  const int count = GetNbEdges();
  for (int first = 0, behind; first < count; first = behind) {
    EdgeInf& joined = edges.emplace_back(_Edges[first]);
    ZEOEdge& whole = *joined.whole;
    vertices.push_back(GetVertex(first));
    joined._BordurEdgeCell = &whole;
    joined._OffsetEdgeCell = nullptr;
    // In the direction of the border.
    ZEOListValZEOMathPoint copy = {GetVertex(first)._PntOffsetVertexPerp};
    int passed = 1;
    for (behind = first; behind < count && _Edges[behind].whole == &whole; ++behind) {
      const EdgeInf& piece = _Edges[behind];
      joined.firstRank = std::min(joined.firstRank, piece.firstRank);
      passed += piece._BordurEdgeCell->GetPolyCurve()->GetNbPoints() - 1;
      if (piece._OffsetEdgeCell) {
        const ZEOListValZEOMathPoint points = piece._OffsetEdgeCell->GetPolyPoints(piece._orieEI);
        for (int k = 2; k <= points.Size(); ++k) copy.Append(points[k]);
      }
      joined.ranks.Append(passed);
      joined.ranksOfCopy.Append(copy.Size());
    }
    if (copy.Size() == 1) {
      joined.ranks.RemoveAll();
      continue;
    }
    // Now change to the directions of the edge and its polyline.
    short onCurve = 1;
    const int size = whole.GetPolyCurve(&onCurve)->GetNbPoints();
    const VertexInf* ends[2] = {&GetVertex(first), &GetVertex(behind)};
    joined.ranks.RemoveAt(joined.ranks.Size());
    joined.ranksOfCopy.RemoveAt(joined.ranksOfCopy.Size());
    if (joined._orieEI == -1) {
      std::swap(ends[0], ends[1]);
      copy.Reverse();
      for (int& rank : joined.ranksOfCopy) rank = copy.Size() + 1 - rank;
    }
    if (joined._orieEI * onCurve == -1) {
      for (int& rank : joined.ranks) rank = size + 1 - rank;
    }
    const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(copy));
    joined._OffsetEdgeCell = _Working.Add(_ToolKit.CreateEdge(*ends[0]->_OffsetVertexPerp, *ends[1]->_OffsetVertexPerp,
                                                              *_PolyFactory.CreateCurve(*line), 1));
  }
  if (!_WireBodyIsClosed) vertices.push_back(_Vertices.back());
  _Edges = std::move(edges);
  _Vertices = std::move(vertices);
  return 1;
}

// ---------------------------------------------------------------------------------------------------------------------
// Twists

// Returns whether the ends of the edge exchange sides, or its vertices move towards each other and would meet on the
// way.
unsigned char SKXEngine::IsTwisted(int edge) const {
  const VertexInf* const ends[2] = {&GetVertex(edge), &GetVertex(edge + 1)};
  const ZEOMathVector moved = ends[1]->_PntOffsetVertexPerp - ends[0]->_PntOffsetVertexPerp;
  if (moved * (ends[1]->_PntVI - ends[0]->_PntVI) < 0) return 1;

  // Each vertex moves in a plane that contains its normal. Where both planes meet, the paths cross, seen along the
  // normals.
  ZEOMathPlane ways[2], levels[2];
  for (const int k : {0, 1}) {
    const VertexInf& end = *ends[k];
    const ZEOMathVector normal = end._NormalAve, direction = end._DirextFIELD;
    if (ways[k].Set(end._PntVI, normal, direction) < 0) return 0;
    levels[k] = ZEOMathPlane(end._PntVI, direction, normal ^ direction);
  }
  ZEOMathLine crossing;
  if (ways[0].Intersect(ways[1], crossing) != 1) return 0;
  ZEOMathVector sum;
  for (const ZEOMathPlane& level : levels) {
    double t = 0, u = 0, v = 0;
    if (level.Intersect(crossing, t, u, v, _Tolerance.EpsgForRelativeTest()) != 1) return 0;
    ZEOMathPoint point;
    crossing.EvalPoint(t, point);
    sum = sum + ZEOMathVector(point) / 2;
  }
  const ZEOMathPoint meeting = ZEOMathPoint() + sum;
  for (const VertexInf* end : ends) {
    const ZEOMathVector way = meeting - end->_PntVI;
    if (way.Norm() >= _ENG_ExtrapolLength || way * end->_DirextFIELD <= 0) return 0;
  }
  return 1;
}

// Joins the copies before and after the row at the vertex where they meet, and removes what lies between them.
unsigned char SKXEngine::CutOutTwistedRow(int first, int last) {
  int before = first, after = last;
  ZEOMathPoint meeting;
  if (!FindMeeting(before, after, meeting) && !CutByPlanes(before, after, meeting)) return 0;
  return CutOut(before, after, meeting);
}

// Removes spikes: where both sides of a notch just meet, the copy would run out of the notch and back.
unsigned char SKXEngine::CutOutSpikes() {
  for (int first = 0, last; first < GetNbEdges(); first = last + 1) {
    last = first;
    if (!IsLeftOut(GetEdge(first))) continue;
    while (IsOnBorder(last + 1) && last + 1 < first + GetNbEdges() && IsLeftOut(GetEdge(last + 1))) ++last;
    int before = first - 1, after = last + 1;
    while (IsOnBorder(before) && after - before < GetNbEdges() && IsLeftOut(GetEdge(before))) --before;
    if (!IsOnBorder(before) || !IsOnBorder(after) || after - before >= GetNbEdges()) continue;
    ZEOMathPoint arriving[2], leaving[2], meeting;
    GetEndOfCopy(GetEdge(before), 1, arriving);
    GetEndOfCopy(GetEdge(after), -1, leaving);
    const ZEOMathDirection in(arriving[1] - arriving[0]), out(leaving[1] - leaving[0]);
    if (in * out > 0 || (in ^ out).Norm() > _Tolerance.EpsgForAngleTest()) continue;
    if (!AreStraight()) return 0;
    before = first;
    after = last;
    if (FindMeeting(before, after, meeting) && !CutOut(before, after, meeting)) return 0;
  }
  return 1;
}

unsigned char SKXEngine::CutOut(int before, int after, const ZEOMathPoint& meeting) {
  if (!SKX_HOLDS(!IsBeyondBend(before, after, meeting))) return 0;
  JoinCopies(before, after, meeting);
  for (int edge = before; edge <= after; ++edge) {
    if (IsOnBorder(edge) && !MakeOffsetEdge(edge)) return 0;
  }
  Visu_LBodyProf(before + 1, after, STATICOLOR_green);
  Visu_OffsetEdges(before, after, STATICOLOR_blue);
  return 1;
}

// Returns whether new faces that meet there would leave the skin, because the removed part runs over a bend, as the
// sides of a slot may. In a round wall, the new faces turn as the wall does between the sides of a notch, half of it at
// each side. They can't turn around a corner.
bool SKXEngine::IsBeyondBend(int before, int after, const ZEOMathPoint& meeting) const {
  constexpr double Margin = 0.1;  // sine of the angle between new faces and a skin that is flat there
  const ZEOMathVector first = GetVertex(before + 1).sides.front().normal, last = GetVertex(after).sides.back().normal;
  ZEOMathVector normal = first;
  bool isRound = true;
  for (int vertex = before + 1; vertex <= after; ++vertex) {
    for (const Side& side : GetVertex(vertex).sides) {
      isRound = isRound && normal.GetAngleTo(side.normal) < ZEOMathSharpAngleInEdge + _Tolerance.EpsgForAngleTest();
      normal = side.normal;
    }
  }
  const double most = Margin + (isRound ? (last - first).Norm() / 2 : 0);
  for (int edge = before + 1; edge < after; ++edge) {
    const VertexInf& start = GetVertex(edge);
    const ZEOMathVector way = meeting - start._PntVI;
    if (std::abs(way * start.sides.back().normal) > most * way.Norm()) return true;
  }
  return false;
}

// Merges all vertices between the edges before and after the removed part.
void SKXEngine::JoinCopies(int before, int after, const ZEOMathPoint& meeting) {
  VertexInf& master = GetVertex(before + 1);
  SetOffsetVI_VertexPerp(master, meeting);
  for (int vertex = before + 2; vertex <= after; ++vertex) {
    VertexInf& other = GetVertex(vertex);
    other._OffsetVertexPerp = master._OffsetVertexPerp;
    other._PntOffsetVertexPerp = master._PntOffsetVertexPerp;
  }
  for (int edge = before + 1; edge < after; ++edge) {
    GetEdge(edge).isTwisted = false;
    GetEdge(edge).isCorrected = true;
  }
}

// Returns whether a copy runs against its edge, or is no longer than the resolution.
bool SKXEngine::RunsBack(int edge, const ZEOMathVector& copy) const {
  return copy.Norm() <= _Tolerance.ResolutionForLengthTest() ||
         copy * (GetVertex(edge + 1)._PntVI - GetVertex(edge)._PntVI) <= 0;
}

// Moves away from the row on both sides until the extended copies of two edges meet without running backwards. There,
// each copy has the right distance from its edge.
bool SKXEngine::FindMeeting(int& first, int& last, ZEOMathPoint& place) const {
  int before = first - 1, after = last + 1;
  while (IsOnBorder(before) && IsOnBorder(after) && after - before < GetNbEdges()) {
    if (IsLeftOut(GetEdge(before))) {
      --before;
      continue;
    }
    if (IsLeftOut(GetEdge(after))) {
      ++after;
      continue;
    }
    ZEOMathPoint arriving[2], leaving[2];
    GetEndOfCopy(GetEdge(before), 1, arriving);
    GetEndOfCopy(GetEdge(after), -1, leaving);
    const ZEOMathDirection in(arriving[1] - arriving[0]), out(leaving[1] - leaving[0]);
    if (!MeetLines(arriving, leaving, place)) {
      const double resolution = _Tolerance.ResolutionForLengthTest();
      if (in * out < 0) {
        // The sides of a notch have passed each other. The one that extends farther outwards is kept.
        const double rise = (GetVertex(before)._PntOffsetVertexPerp - GetVertex(after + 1)._PntOffsetVertexPerp) * out;
        if (rise < resolution) --before;
        if (rise > -resolution) ++after;
        continue;
      }
      // The copies on both sides of a filled notch continue each other.
      place = arriving[1] + 0.5 * (leaving[0] - arriving[1]);
      if (((leaving[0] - arriving[1]) ^ in).Norm() > resolution) return false;
    }
    if (RunsBack(before, place - GetVertex(before)._PntOffsetVertexPerp)) {
      --before;
    } else if (RunsBack(after, GetVertex(after + 1)._PntOffsetVertexPerp - place)) {
      ++after;
    } else {
      ComeCloser(first, last, before, after, place);
      const VertexInf &start = GetVertex(before + 1), &end = GetVertex(after);
      const double farthest = LongestCorner * _ENG_ExtrapolLength, resolution = _Tolerance.ResolutionForLengthTest();
      if ((place - start._PntVI) * in > farthest || (end._PntVI - place) * out > farthest) return false;
      // Beside a corner, longer copies would close notches that are wider than the new faces.
      const bool isAtCorner = end.sides.back().normal.GetAngleTo(start.sides.front().normal) > ZEOMathSharpAngleInEdge;
      if (isAtCorner && (place - start._PntOffsetVertexPerp) * in > resolution) return false;
      if (isAtCorner && (end._PntOffsetVertexPerp - place) * out > resolution) return false;
      first = before;
      last = after;
      return true;
    }
  }
  return false;
}

// One side may have moved on while the other one was still too far back. Then there may be a meeting point nearer to
// the row.
void SKXEngine::ComeCloser(int first, int last, int& before, int& after, ZEOMathPoint& place) const {
  const auto doMeet = [&](int one, int other) {
    if (one >= first || other <= last || IsLeftOut(GetEdge(one)) || IsLeftOut(GetEdge(other))) return false;
    ZEOMathPoint arriving[2], leaving[2], closer;
    GetEndOfCopy(GetEdge(one), 1, arriving);
    GetEndOfCopy(GetEdge(other), -1, leaving);
    if (!MeetLines(arriving, leaving, closer) || RunsBack(one, closer - GetVertex(one)._PntOffsetVertexPerp) ||
        RunsBack(other, GetVertex(other + 1)._PntOffsetVertexPerp - closer)) {
      return false;
    }
    place = closer;
    return true;
  };
  while (true) {
    if (doMeet(before + 1, after)) {
      ++before;
    } else if (doMeet(before, after - 1)) {
      --after;
    } else {
      return;
    }
  }
}

// Returns the last bar of the copy along the border, or the first one if `end` is -1.
void SKXEngine::GetEndOfCopy(const EdgeInf& edge, short end, ZEOMathPoint bar[2]) {
  const ZEOListValZEOMathPoint points = edge._OffsetEdgeCell->GetPolyPoints(edge._orieEI);
  const int start = end == 1 ? points.Size() - 1 : 1;
  bar[0] = points[start];
  bar[1] = points[start + 1];
}

// Cuts the copies on both sides with the end planes of the opposite side, and uses the point in the middle.
bool SKXEngine::CutByPlanes(int& first, int& last, ZEOMathPoint& place) const {
  int before = first, after = last;
  ZEOMathPoint cutBefore, cutAfter;
  if (!SKX_HOLDS(FindCut(GetVertex(last + 1), -1, before, cutBefore))) return false;
  if (!SKX_HOLDS(FindCut(GetVertex(first), 1, after, cutAfter))) return false;

  // Copies that would run backwards to this point are removed, too.
  place = cutBefore + (cutAfter - cutBefore) / 2;
  while (IsOnBorder(before) && before > after - GetNbEdges() &&
         RunsBack(before, place - GetVertex(before)._PntOffsetVertexPerp)) {
    --before;
  }
  while (IsOnBorder(after) && after < before + GetNbEdges() &&
         RunsBack(after, GetVertex(after + 1)._PntOffsetVertexPerp - place)) {
    ++after;
  }
  first = before;
  last = after;
  return true;
}

// Other twisted edges stop the search, unless an environment variable says that they are kept.
bool SKXEngine::StopsSearch(const EdgeInf& edge) const {
  return _Reject_TWI_Transitions && (edge.isTwisted || edge.isCorrected);
}

// Searches along the border from `position` in the direction `step`. Finds the first copy that is cut by the plane
// through the vertex's new position, perpendicular to the direction in which the vertex moves.
bool SKXEngine::FindCut(const VertexInf& vertex, int step, int& position, ZEOMathPoint& point) const {
  const ZEOMathPlane end(vertex._PntOffsetVertexPerp, vertex._DirextFIELD);
  for (int nbSeen = 1; nbSeen < GetNbEdges() && IsOnBorder(position + step); ++nbSeen) {
    position += step;
    const EdgeInf& edge = GetEdge(position);
    if (StopsSearch(edge)) return false;
    if (!edge._OffsetEdgeCell) continue;
    ZEOListValZEOMathPoint points;
    edge._OffsetEdgeCell->GetPolyCurve()->GetPoints(&points);
    for (int k = 1; k < points.Size(); ++k) {
      const double from = end.GetSignedDistance(points[k]), to = end.GetSignedDistance(points[k + 1]);
      if (from * to > 0 || from == to) continue;
      point = points[k] + from / (from - to) * (points[k + 1] - points[k]);
      return true;
    }
  }
  return false;
}
