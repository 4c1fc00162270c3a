/*
 * Finds points inside the border edges where an edge folds or its offset copy strays, and can cut
 * the edges there. Detection yields one list of point ranks for each entry of _Edges, in the same
 * order, and the cutting step replaces each affected edge by its pieces. The ranks refer to the
 * edges they were found on, so _Edges must not change between the two steps. MoveBorder follows
 * the cut and works on the new edges.
 */
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralOperators/ZEOPolyFoldsDetectionTool.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "skin_extrapolation/SKXEngine.h"

// Optionally reports corners and strong bends inside edges, or turns them into vertices.

namespace {

constexpr double AngularThresholdTangentPlane = ZEOPI / 4;

}  // namespace

// Having nothing to correct counts as success. The short circuit runs MoveBorder only after a
// successful cut.
unsigned char SKXEngine::CorrectProblemEdges() {
  ProblemPnts points;
  return !Eval_ProblemEdges(points) || (Disconnect_ProblemEdges(points) && MoveBorder());
}

ZEORawCollint SKXEngine::FindFolds(const EdgeInf& edge) const {
  const ZEOPolyFoldsDetectionTool tool(_Tolerance, _Configuration.Get());
  ZEORawCollint unused, folds;
  tool.DetectFoldPointsOnCurve(edge._BordurEdgeCell->GetPolyCurve()->GetPolyCurve(), unused, folds);
  return folds;
}

// Returns whether there is anything to correct.
bool SKXEngine::Eval_ProblemEdges(ProblemPnts& points) const {
  ProblemPnts folds(_Edges.size()), dispersion(_Edges.size());
  for (std::size_t k = 0; k < _Edges.size(); ++k) {
    if (_ENG_FoldEdgesType != FoldEdgesType_NONE) folds[k] = FindFolds(_Edges[k]);
    if (_ENG_OffsetDispersionType != OffsetDispersionType_NONE) dispersion[k] = FindDispersion(_Edges[k]);
  }
  if (_ENG_FoldEdgesType != FoldEdgesType_NONE) Trace_ProblemEdges("FoldEdges", folds);
  if (_ENG_OffsetDispersionType != OffsetDispersionType_NONE) Trace_ProblemEdges("OffsetDispersion", dispersion);
  Visu_LProblemPnt(folds, dispersion);

  // One of these three settings is enough. Without them, the points are only traced and shown, and
  // the caller's list stays untouched.
  const bool isToCorrect = _Build_niouBodyWireINP_ProblemXXX || _ENG_FoldEdgesType == FoldEdgesType_KORRECT ||
                           _ENG_OffsetDispersionType == OffsetDispersionType_KORRECT;
  if (!isToCorrect) return false;
  points = std::move(folds);
  bool isAny = false;
  for (std::size_t k = 0; k < _Edges.size(); ++k) {
    // Both detections can find the same rank, but the edge must be cut there only once.
    points[k].Append(dispersion[k]);
    points[k].RemoveDuplicates();
    isAny = isAny || points[k].Size() > 0;
  }
  return isAny;
}

// Returns all points whose copies are on the inner side, and the two with the largest angle to the tangent plane and
// with the largest lack of length.
ZEORawCollint SKXEngine::FindDispersion(const EdgeInf& edge) const {
  ZEORawCollint found;
  if (!edge._OffsetEdgeCell) return found;
  ZEOListValZEOMathPoint points, copies;
  ZEOListValZEOCrvParam params;
  edge._BordurEdgeCell->GetPolyCurve()->GetPoints(&points, &params);
  edge._OffsetEdgeCell->GetPolyCurve()->GetPoints(&copies);
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  const double epsilon = _Tolerance.ResolutionForLengthTest();
  double largestAngle = AngularThresholdTangentPlane, largestLack = epsilon;
  int offPlane = 0, tooNear = 0;
  // Ranks start at 1. Both end points are left out because they are vertices already.
  for (int rank = 2; rank < points.Size(); ++rank) {
    const ZEOMathVector move = copies[rank] - points[rank];
    ZEOMathPoint point;
    ZEOMathDirection tangent, normal;
    if (move.Norm() < epsilon ||
        evaluation.EvalOnFaceFromEdge(*edge._faceEI, *edge.rootEdge, params[rank], point, tangent, normal) < 0) {
      continue;
    }
    const ZEOMathVector perpendicular = edge._orieEI * edge.faceOrientation * (tangent ^ normal);
    // The angle is 0 if the move lies in the tangent plane. With 30 degrees between normal and
    // move it is 60, above the threshold of 45. With a length of 10 and a move of 9.5, the lack is
    // 0.5.
    const double angle = std::fabs(ZEOPI / 2 - normal.GetAngleTo(move)), lack = _ENG_ExtrapolLength - move.Norm();
    if (perpendicular * move <= 0) found.Append(rank);
    if (angle > largestAngle) largestAngle = angle, offPlane = rank;
    if (lack > largestLack) largestLack = lack, tooNear = rank;
  }
  // Rank 0 means that no point exceeded the threshold.
  for (const int rank : {offPlane, tooNear}) {
    if (rank > 0) found.Append(rank);
  }
  found.RemoveDuplicates();
  return found;
}

// Replaces edges by their pieces.
unsigned char SKXEngine::Disconnect_ProblemEdges(const ProblemPnts& points) {
  std::vector<EdgeInf> edges;
  for (std::size_t k = 0; k < _Edges.size(); ++k) {
    const EdgeInf& whole = _Edges[k];
    if (points[k].Size() == 0) {
      edges.push_back(whole);
      continue;
    }
    std::vector<ZEORef<ZEOQDPolyEdgePoint>> places;
    ZEORawCollPV list;
    for (const int rank : points[k]) {
      places.emplace_back(new ZEOQDPolyEdgePointPosition(*whole._BordurEdgeCell, rank));
      list.Append(places.back().Get());
    }
    ZEOListPtrZEOEdge pieces;
    if (!SKX_HOLDS(_ToolKit.DisconnectPolyEdgeByPoints(*whole._BordurEdgeCell, list, pieces) >= 0)) return 0;
    short onCurve = 1;
    const int size = whole._BordurEdgeCell->GetPolyCurve(&onCurve)->GetNbPoints();
    std::vector<EdgeInf> parts;
    int passed = 0;
    for (ZEOEdge* piece : pieces) {
      EdgeInf& part = parts.emplace_back(whole);
      part._BordurEdgeCell = _Working.Add(piece);
      const int nbBars = piece->GetPolyCurve()->GetNbPoints() - 1;
      // Ranks count along the curve, and neighbouring pieces share a point. If 10 points are cut
      // at the fourth, the pieces have 3 and 6 bars and start at offsets 0 and 3. On a reversed
      // curve the offsets are 10 - 1 - 0 - 3 = 6 and 10 - 1 - 3 - 6 = 0.
      part.firstRank = whole.firstRank + (onCurve == 1 ? passed : size - 1 - passed - nbBars);
      passed += nbBars;
    }
    // The border runs against such an edge, so its pieces must be listed the other way round.
    if (whole._orieEI == -1) std::ranges::reverse(parts);
    edges.insert(edges.end(), parts.begin(), parts.end());
  }
  // Replaced only at the end, so that a failed cut leaves _Edges as it was.
  _Edges = std::move(edges);
  return 1;
}
