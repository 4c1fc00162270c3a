/*
 * Compares, sorts and locates points on edges, which are given either by a curve parameter or by
 * the position of a polyline vertex. Both kinds answer through GetCrvParam, so a mixed pair is
 * compared by parameter, while two positions are compared as whole numbers. Order follows the
 * direction of the edge, not that of its curve. Points on different edges are equivalent only if
 * both fall on the same end vertex.
 */
#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolySortPoints.h"
#include "framework/ZEOQDPolyRecord.h"

namespace {

// Without a tolerance, only equal parameters match.
bool IsSameParam(const ZEOCrvParam& first, const ZEOCrvParam& second, const double* tolerance) {
  return first == second || (tolerance && std::fabs(first.GetParam() - second.GetParam()) < *tolerance);
}

// Returns 1 if the edge runs along its curve, otherwise -1.
short GetCurveOrientation(const ZEOEdge& edge) {
  short orientation = 1;
  edge.GetGeometry(&orientation);
  return orientation == 1 ? 1 : -1;
}

// Compares along the edge, without a tolerance.
int CompareEdgePointsInList(const ZEOQDPolyEdgePoint& first, const ZEOQDPolyEdgePoint& second) {
  ZEOCrvParam param, otherParam;
  // Points on different edges, or without a parameter, have no order and count as equal here.
  if (&first.GetEdge() != &second.GetEdge() || !first.GetCrvParam(param) || !second.GetCrvParam(otherParam)) return 0;
  const int alongEdge = GetCurveOrientation(first.GetEdge());
  // On an edge that runs against its curve, the smaller parameter comes later, so the signs are
  // swapped.
  return param < otherParam ? -alongEdge : otherParam < param ? alongEdge : 0;
}

}  // namespace

HRESULT ZEOQDPolyEdgePoint::SortListOfEdgePoints(const ZEORawCollPV& points, ZEORawCollPV& sorted,
                                                 const double* tolerance, ZEORawCollint* ranks) {
  const auto get = [](void* point) -> ZEOQDPolyEdgePoint& { return *static_cast<ZEOQDPolyEdgePoint*>(point); };
  // Sorting needs an exact comparison, because one with a tolerance isn't transitive: with
  // tolerance 1, 0 equals 0.6 and 0.6 equals 1.2, but 0 is less than 1.2. The tolerance only
  // serves to find equal points.
  ZEOQDPolySortPoints(
      points, sorted, ranks,
      [&](void* first, void* second) { return CompareEdgePointsInList(get(first), get(second)); },
      [&](void* first, void* second) {
        // The edges are checked first, since CompareTo also returns 0 for points that can't be
        // compared.
        return &get(first).GetEdge() == &get(second).GetEdge() && get(first).CompareTo(get(second), tolerance) == 0;
      });
  return S_OK;
}

ZEOEdge* ZEOQDPolyEdgePoint::GetEdgeSupport(ZEOListValZEOCrvParam* params) const {
  ZEOCrvParam param;
  // Cleared even if there is no parameter to add, so an empty list tells the caller that none was
  // found.
  if (params) params->RemoveAll();
  if (params && GetCrvParam(param)) params->Append(param);
  return &GetEdge();
}

// Unlike GetEdgeSupport, returns null if the point has no parameter, and then the output has no
// meaning.
ZEOEdge* ZEOQDPolyEdgePoint::GetEdgePointSupport(ZEOCrvParam& param) const {
  return GetCrvParam(param) ? &GetEdge() : nullptr;
}

unsigned char ZEOQDPolyEdgePoint::GetMathPoint(ZEOMathPoint& point) const {
  const ZEOGeoPolyCurve* curve = GetEdge().GetPolyCurve();
  ZEOCrvParam param;
  return curve && GetCrvParam(param) && curve->EvalPoint(param, point) == S_OK;
}

bool ZEOQDPolyEdgePoint::IsAtSameVertex(const ZEOQDPolyCellPoint& other, const double* tolerance) const {
  const ZEOVertex* vertex = GetEquivalentVertex(tolerance);
  // Two points that aren't at a vertex both yield null, which must not count as the same vertex.
  return vertex && vertex == other.GetEquivalentVertex(tolerance);
}

// ---------------------------------------------------------------------------------------------------------------------
// By parameter

unsigned char ZEOQDPolyEdgePointParameter::GetCrvParam(ZEOCrvParam& param) const {
  param = _Param;
  return 1;
}

ZEOVertex* ZEOQDPolyEdgePointParameter::GetEquivalentVertex(const double* tolerance) const {
  ZEOCrvParam start, end;
  const bool isClosed = GetEdge().GetStartVertex() == GetEdge().GetEndVertex();
  // On a closed edge both ends are one vertex, so the parameter can't tell start from end, and no
  // vertex is returned.
  if (isClosed || GetEdge().GetParams(start, end) < 0) return nullptr;
  const bool isAtStart = IsSameParam(_Param, start, tolerance), isAtEnd = IsSameParam(_Param, end, tolerance);
  // Equal answers mean neither end or both. On an edge from 0 to 0.0001 with tolerance 0.001, both
  // ends match and the choice would be arbitrary.
  if (isAtStart == isAtEnd) return nullptr;
  return isAtStart ? GetEdge().GetStartVertex() : GetEdge().GetEndVertex();
}

unsigned char ZEOQDPolyEdgePointParameter::IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance) {
  const ZEOQDPolyEdgePoint* onEdge = other.SafeCastToEdgePoint();
  // Points that aren't on an edge know better how to compare themselves with one that is.
  if (!onEdge) return other.IsEquivalentTo(*this);
  if (&onEdge->GetEdge() != &GetEdge()) return IsAtSameVertex(other, tolerance);
  ZEOCrvParam param;
  return onEdge->GetCrvParam(param) && IsSameParam(_Param, param, tolerance);
}

int ZEOQDPolyEdgePointParameter::CompareTo(ZEOQDPolyEdgePoint& other, const double* tolerance) {
  ZEOCrvParam param;
  if (&other.GetEdge() != &GetEdge() || !other.GetCrvParam(param)) return 0;
  const int alongEdge = GetCurveOrientation(GetEdge());
  // Local parameters are comparable only within one arc, so the arc number decides first, without
  // a tolerance.
  if (_Param.GetArcNumber() != param.GetArcNumber()) {
    return _Param.GetArcNumber() < param.GetArcNumber() ? -alongEdge : alongEdge;
  }
  const double distance = _Param.GetLocalParam() - param.GetLocalParam();
  const double least = tolerance ? *tolerance : GetEdge().GetContainer()->GetTolerance().EpsgForLengthTest();
  // Example: parameters 0.2 and 0.5 differ by -0.3, which gives -1 on an edge along its curve and
  // 1 on a reversed one. Differences up to the tolerance give 0.
  return distance < -least ? -alongEdge : distance > least ? alongEdge : 0;
}

void ZEOQDPolyEdgePointParameter::Dump(ZEOKVXOutput& out) const {
  ZEOQDPolyEdgePoint::Dump(out);
  out << " param=" << kvxsetw(6) << _Param.GetParam() << " ";
}

void ZEOQDPolyEdgePointParameter::StreamSpecData(ZEOQDPolyRecord& record) {
  StreamParam(record, "_EdgePtParam LocalParam", "_EdgePtParam ArcNumber", GetEdge(), _Param);
}

// ---------------------------------------------------------------------------------------------------------------------
// By position

unsigned char ZEOQDPolyEdgePointPosition::GetCrvParam(ZEOCrvParam& param) const {
  const ZEOGeoPolyCurve* curve = GetEdge().GetPolyCurve();
  // Fails if the edge has no polyline, whereas a point given by its parameter always has one.
  return curve && curve->GetPointParam(_Position, param) == S_OK;
}

ZEOVertex* ZEOQDPolyEdgePointPosition::GetEquivalentVertex(const double*) const {
  const ZEOGeoPolyCurve* curve = GetEdge().GetPolyCurve();
  const int nbPoints = curve ? curve->GetNbPoints() : 0;
  // Only the first and the last vertex of the polyline can be ends of the edge. The tolerance
  // plays no part, as positions are whole numbers.
  if (nbPoints < 2 || (_Position != 1 && _Position != nbPoints)) return nullptr;
  const bool isFirst = _Position == 1, isAlongCurve = GetCurveOrientation(GetEdge()) == 1;
  // On a reversed edge, position 1 is the end: isFirst is true and isAlongCurve false, so they
  // differ and the end vertex is returned.
  return isFirst == isAlongCurve ? GetEdge().GetStartVertex() : GetEdge().GetEndVertex();
}

unsigned char ZEOQDPolyEdgePointPosition::IsEquivalentTo(ZEOQDPolyCellPoint& other, const double* tolerance) {
  const ZEOQDPolyEdgePointPosition* position = other.SafeCastToEdgePointPosition();
  // A point given by its parameter takes over the comparison. It handles any point on an edge
  // itself, so the calls don't go back and forth.
  if (!position) return other.IsEquivalentTo(*this);
  if (&position->GetEdge() != &GetEdge()) return IsAtSameVertex(other, tolerance);
  return position->_Position == _Position;
}

int ZEOQDPolyEdgePointPosition::CompareTo(ZEOQDPolyEdgePoint& other, const double*) {
  const ZEOQDPolyEdgePointPosition* position = other.SafeCastToEdgePointPosition();
  // The other point compares from its own view, so the sign has to be turned round.
  if (!position) return -other.CompareTo(*this);
  if (&position->GetEdge() != &GetEdge() || position->_Position == _Position) return 0;
  return _Position < position->_Position ? -GetCurveOrientation(GetEdge()) : GetCurveOrientation(GetEdge());
}

void ZEOQDPolyEdgePointPosition::Dump(ZEOKVXOutput& out) const {
  ZEOQDPolyEdgePoint::Dump(out);
  out << " position=" << kvxsetw(2) << _Position << " ";
}

void ZEOQDPolyEdgePointPosition::StreamSpecData(ZEOQDPolyRecord& record) { record.Long("_EdgePtPosition", _Position); }
