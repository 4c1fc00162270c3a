#include <algorithm>
#include <cmath>

#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "skin_extrapolation/SKXEngine.h"

// Determines in which direction the skin is extended at the vertices of its border, and how far.

namespace {

// Smallest angle to the border, in degrees, at which a line counts as a direction. The rest of a round border, or the
// line between two faces that other faces separate, may lead along the border or back into the skin.
constexpr double LeastAngleToBorder = 35;
// Angle in degrees; a border that turns by less is straight.
constexpr double LeastCorner = 0.01;

}  // namespace

unsigned char SKXEngine::MakeSides(int vertex) {
  VertexInf& inf = _Vertices[vertex];
  if (IsOnBorder(vertex - 1) && !AddSide(GetEdge(vertex - 1), -1, inf)) return 0;
  if (IsOnBorder(vertex) && !AddSide(GetEdge(vertex), 1, inf)) return 0;
  if (AverageSides(inf)) return 1;
  // One face leads up there and the other one down, as at the foot of a wall, so nothing fits between the new faces.
  _Reason = "QDPolyInFillRibbonBadPlanarTransition_ERR_9246";
  return 0;
}

unsigned char SKXEngine::AverageSides(VertexInf& vertex) const {
  if (!SKX_HOLDS(_NormalType != NormalType_UNK)) return 0;
  ZEOListValZEOMathDirection normals, perpendiculars;
  for (const Side& side : vertex.sides) normals.Append(side.normal);
  if (!SKX_HOLDS(_ToolKit.ComputeAverageOfNormals(normals, vertex._NormalAve) >= 0)) return 0;
  for (Side& side : vertex.sides) {
    const ZEOMathVector normal = _NormalType == NormalType_NVAV ? vertex._NormalAve : side.normal;
    side.perpendicular = ZEOMathDirection(side.tangent ^ normal);
    perpendiculars.Append(side.perpendicular);
  }
  return SKX_HOLDS(_ToolKit.ComputeAverageOfNormals(perpendiculars, vertex._PerpendsAVE) >= 0);
}

// `end` says at which end of the edge the vertex is: 1 where the edge begins along the border, -1 where it ends.
unsigned char SKXEngine::AddSide(const EdgeInf& edge, short end, VertexInf& vertex) {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  Side& side = vertex.sides.emplace_back();
  ZEOEdge& root = *edge.rootEdge;
  HRESULT hasTangent = S_OK, hasNormal = S_OK;
  if (vertex._vtx == root.GetStartVertex() || vertex._vtx == root.GetEndVertex()) {
    hasTangent = evaluation.EvalTangentOnEdge(root, static_cast<short>(end * edge._orieEI), side.tangent);
    if (edge._orieEI == -1) side.tangent.Reverse();
    hasNormal = evaluation.EvalNormalOnFace(*edge._faceEI, root, *vertex._vtx, side.normal);
  } else {
    // The tangent of the root edge would be the mean of both bars, and hide a corner.
    ZEOListValZEOMathPoint points;
    edge._BordurEdgeCell->GetPolyCurve()->GetPoints(&points);
    const bool isFirst = vertex._PntVI.SquareDistanceTo(points[1]) < vertex._PntVI.SquareDistanceTo(points.Last());
    const int next = isFirst ? 2 : points.Size() - 1;
    side.tangent = ZEOMathDirection(end * (points[next] - vertex._PntVI));
    ZEOCrvParam param;
    root.GetPolyCurve()->GetPointParam(edge.firstRank + (isFirst ? 0 : points.Size() - 1), param);
    hasNormal = evaluation.EvalNormalOnFace(*edge._faceEI, root, param, side.normal);
  }
  if (edge.faceOrientation == -1) side.normal.Reverse();
  TurnNormal(side.tangent, side.normal);
  return SKX_HOLDS(hasTangent >= 0 && hasNormal >= 0);
}

// Rotates the normal around the border by the angle from the settings.
void SKXEngine::TurnNormal(const ZEOMathDirection& tangent, ZEOMathDirection& normal) const {
  if (_NormalAngleRotationDeg == 0) return;
  const ZEOMath3x3Matrix rotation(tangent, _NormalAngleRotationDeg * ZEODegreeToRadian);
  normal = ZEOMathDirection(rotation * normal);
}

std::vector<ZEOMathDirection> SKXEngine::GetTangents(const EdgeInf& edge) {
  ZEOListValZEOMathPoint points;
  edge._BordurEdgeCell->GetPolyCurve()->GetPoints(&points);
  const int size = points.Size();
  std::vector<ZEOMathDirection> tangents;
  for (int k = 1; k <= size; ++k) {
    const ZEOMathDirection arriving(points[std::max(k, 2)] - points[std::max(k - 1, 1)]);
    const ZEOMathDirection leaving(points[std::min(k + 1, size)] - points[std::min(k, size - 1)]);
    tangents.emplace_back(arriving + leaving);
  }
  return tangents;
}

std::vector<ZEOMathDirection> SKXEngine::GetNormals(const EdgeInf& edge) const {
  short onCurve = 1;
  edge._BordurEdgeCell->GetPolyCurve(&onCurve);
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  std::vector<ZEOMathDirection> normals = GetTangents(edge);
  for (std::size_t k = 0; k < normals.size(); ++k) {
    const ZEOMathDirection tangent(edge._orieEI * onCurve * normals[k]);
    ZEOCrvParam param;
    edge.rootEdge->GetPolyCurve()->GetPointParam(edge.firstRank + static_cast<int>(k), param);
    const HRESULT code = evaluation.EvalNormalOnFace(*edge._faceEI, *edge.rootEdge, param, normals[k]);
    if (code < 0) return {};
    if (edge.faceOrientation == -1) normals[k].Reverse();
    TurnNormal(tangent, normals[k]);
  }
  return normals;
}

unsigned char SKXEngine::Make_VertexInf_ONE_DirextFIELD(VertexInf& vertex) {
  const CompDirextType_t type = _ENG_CompDirextType;
  if (!SKX_HOLDS(type != CompDirextType_UNK)) return 0;
  vertex._DirextFIELD = vertex._PerpendsAVE;
  if (type == CompDirextType_AVERAGELPERPEND) return 1;
  if (vertex.sides.size() == 1) {
    // Beyond a concave corner the skin continues, and its border limits the direction.
    if (type != CompDirextType_LINEPLUSEDGINC1 || FollowEdges(vertex, 1, true) == S_OK) return 1;
    const HRESULT inside = FollowEdges(vertex, 2);
    return SKX_HOLDS(inside >= 0) && (inside == S_OK || SKX_HOLDS(FollowEdges(vertex, 1) >= 0));
  }
  if (Eval_DIN(vertex) || type == CompDirextType_LINEINTERNORMAL) return 1;
  // At a corner of the border, only the bisector moves both sides by the length.
  const double turn = vertex.sides[0].tangent.GetAngleTo(vertex.sides[1].tangent);
  if (turn > LeastCorner * ZEODegreeToRadian || IsInCurve(vertex)) return 1;
  const HRESULT inside = FollowEdges(vertex, 2);
  return SKX_HOLDS(inside >= 0) && (inside != S_OK || !_korrTangEDNBAVE || StraightenDirection(vertex));
}

// Returns whether the vertex is in a curve. Where a curve changes from one side to the other, it is straight in one
// vertex, but not at its neighbours.
bool SKXEngine::IsInCurve(const VertexInf& vertex) const {
  constexpr double LargestTurn = 30;
  const int position = static_cast<int>(&vertex - _Vertices.data());
  for (const int beside : {position - 1, position + 1}) {
    if (!IsOnBorder(beside - 1) || !IsOnBorder(beside)) continue;
    const ZEOMathPoint& place = GetVertex(beside)._PntVI;
    const double turn = (place - GetVertex(beside - 1)._PntVI).GetAngleTo(GetVertex(beside + 1)._PntVI - place);
    if (turn > LeastCorner * ZEODegreeToRadian && turn < LargestTurn * ZEODegreeToRadian) return true;
  }
  return false;
}

// Replaces the direction by a perpendicular one, in the planes through each edge of the border and the old direction.
unsigned char SKXEngine::StraightenDirection(VertexInf& vertex) const {
  const double smallest = _CompDirextAngleMinDeg * ZEODegreeToRadian;
  const auto leadsAway = [&](const Side& side) {
    const double angle = vertex._DirextFIELD.GetAngleTo(side.tangent);
    return smallest < angle && angle < ZEOPI - smallest;
  };
  if (std::ranges::all_of(vertex.sides, leadsAway)) {
    for (Side& side : vertex.sides) side.normal = ZEOMathDirection(vertex._DirextFIELD ^ side.tangent);
    if (!AverageSides(vertex)) return 0;
  }
  vertex._DirextFIELD = vertex._PerpendsAVE;
  return 1;
}

// Uses the line in which the planes of both faces meet, if the border and the skin both have a corner at the vertex. If
// there are other faces between these two, the line may lead anywhere, so it has to be farther from the border.
unsigned char SKXEngine::Eval_DIN(VertexInf& vertex) const {
  const Side &before = vertex.sides[0], &after = vertex.sides[1];
  const double smallest = _CompDirextAngleMinDeg * ZEODegreeToRadian;
  if (before.tangent.GetAngleTo(after.tangent) <= smallest) return 0;
  if (before.normal.GetAngleTo(after.normal) <= smallest) return 0;
  ZEOMathDirection line(before.normal ^ after.normal);
  if (line * vertex._PerpendsAVE < 0) line.Reverse();
  ZEOListPtrZEOCell faces;
  vertex._vtx->GetBoundedCells(*_ShellBody, faces, 2);
  if (!LeadsOut(vertex, line, faces.Size() == 2 ? _CompDirextAngleMinDeg : LeastAngleToBorder)) return 0;
  vertex._DirextFIELD = line;
  return 1;
}

// Returns whether the line leads away from the border by more than the angle (in degrees), on both sides of the vertex.
bool SKXEngine::LeadsOut(const VertexInf& vertex, const ZEOMathDirection& line, double angle) {
  const double least = std::sin(angle * ZEODegreeToRadian);
  return std::ranges::all_of(vertex.sides, [&](const Side& side) { return side.perpendicular * line > least; });
}

HRESULT SKXEngine::FollowEdges(VertexInf& vertex, int nbFaces, bool isAhead) {
  const double least = nbFaces == 1 ? LeastAngleToBorder : _CompDirextAngleMinDeg;
  ZEOListPtrZEOCell edges;
  vertex._vtx->GetBoundedCells(*_ShellBody, edges, 1);
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  ZEOListValZEOMathDirection tangents;
  for (const ZEOCell* cell : edges) {
    const bool isExtended = cell == _Edges.front().rootEdge || cell == _Edges.back().rootEdge;
    if (cell->GetBoundedTopObjects(_ShellBody, nullptr, nullptr, 0) != nbFaces || (nbFaces == 1 && isExtended)) {
      continue;
    }
    ZEOMathDirection tangent;
    const ZEOEdge& edge = *ZEOKVXCast<ZEOEdge>(cell);
    if (evaluation.EvalTangentOnEdge(edge, *vertex._vtx, tangent) < 0) return E_FAIL;
    if (edge.GetEndVertex() == vertex._vtx) tangent.Reverse();
    if (!isAhead && tangent * vertex._PerpendsAVE < 0) tangent.Reverse();
    if (LeadsOut(vertex, tangent, least)) tangents.Append(tangent);
  }
  if (tangents.Size() == 0) return S_FALSE;
  // A border can only continue in one direction.
  if (nbFaces == 1 && tangents.Size() > 1) return E_FAIL;
  return _ToolKit.ComputeAverageOfNormals(tangents, vertex._DirextFIELD);
}

// At a corner, the vertex has to move farther than the length, so that the edges on both sides move by the length. At
// needles that point outwards it would be infinitely far, so that is limited. A concave corner needs no limit, because
// its sides surround it.
double SKXEngine::GetLength(const VertexInf& vertex) const {
  double most = 0;  // cosine of the smallest angle between the direction and a perpendicular of the border
  for (const Side& side : vertex.sides) most = std::max(most, side.perpendicular * vertex._DirextFIELD);
  if (most < _Tolerance.LargeEpsgForAngleTest()) return _ENG_ExtrapolLength;
  const bool isHollow = vertex.sides.size() == 2 && vertex.sides[0].perpendicular * vertex.sides[1].tangent > 0;
  return (isHollow ? 1 / most : std::min(1 / most, LongestCorner)) * _ENG_ExtrapolLength;
}
