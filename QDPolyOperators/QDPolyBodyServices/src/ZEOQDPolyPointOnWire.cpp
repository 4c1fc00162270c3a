/*
 * Places a point on a wire by a cell point, on an edge or a vertex, and a rank whose sign carries
 * the orientation of the edge in the wire. From these it orders points along the wire, measures
 * lengths and gives tangents. Everything is expressed in the direction of the wire, so the
 * orientation of the edge in the wire and that of the curve on the edge are combined wherever
 * parameters or tangents are used.
 */
#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyEdgePoint.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySortPoints.h"

namespace {

// Returns the length of the edges from rank `first` to rank `last`.
double GetLengthOfEdges(const ZEOWire& wire, int first, int last) {
  // An empty range, as before the first edge or after the last, gives 0.
  double length = 0;
  for (int rank = first; rank <= last && rank <= wire.GetNbEdges(); ++rank) length += wire.GetEdge(rank)->GetLength();
  return length;
}

// Appends the tangents of an edge at a parameter, in the direction of the wire that uses the edge with that
// orientation. Appends nothing if there isn't room for all of them.
void AppendTangents(const ZEOEdge& edge, short orientation, const ZEOCrvParam& param, bool bothSides,
                    ZEOMathDirection directions[2], int& count) {
  short onCurve = 1;
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
  if (!curve) return;
  ZEOMathDirection tangents[2];
  int nbTangents = 1;
  const HRESULT result =
      bothSides ? curve->EvalTangents(param, nbTangents, tangents) : curve->EvalTangent(param, tangents[0]);
  // Either all tangents of the edge fit in the two places or none is added, so the caller never
  // gets half of a pair.
  if (result < 0 || count + nbTangents > 2) return;
  for (int i = 0; i < nbTangents; ++i) {
    // If the curve runs against the wire, each tangent is negated and the order reversed as well,
    // because the side met last on the curve comes first on the wire: a, b becomes -b, -a.
    directions[count++] = onCurve == orientation ? tangents[i] : -tangents[nbTangents - 1 - i];
  }
}

}  // namespace

ZEOQDPolyPointOnWire::ZEOQDPolyPointOnWire(ZEOWire& wire, ZEORef<ZEOQDPolyCellPoint> point, int signedRank)
    : _Wire(wire), _CellPoint(std::move(point)), _SignedRank(signedRank) {}

ZEOQDPolyPointOnWire::~ZEOQDPolyPointOnWire() = default;

ZEOQDPolyPointOnWire* ZEOQDPolyPointOnWire::CreatePointOnWireCell(ZEOWire& wire, ZEOQDPolyCellPoint& point, int rank,
                                                                  short orientation) {
  // Rank 3 used backwards becomes -3. Rank 0, the start of the wire, has no sign to carry and
  // stays 0.
  const int signedRank = orientation == -1 && rank >= 1 ? -rank : rank;
  return new ZEOQDPolyPointOnWire(wire, ZEORef<ZEOQDPolyCellPoint>::Share(&point), signedRank);
}

ZEOQDPolyPointOnWire* ZEOQDPolyPointOnWire::CreatePointOnWireEdge(ZEOWire& wire, ZEOEdge& edge,
                                                                  const ZEOCrvParam& param, int rank,
                                                                  short orientation) {
  // This reference keeps the new cell point alive until the point on the wire holds its own.
  const ZEORef<ZEOQDPolyCellPoint> point(new ZEOQDPolyEdgePointParameter(edge, param));
  return CreatePointOnWireCell(wire, *point, rank, orientation);
}

ZEOQDPolyPointOnWire* ZEOQDPolyPointOnWire::CreatePointOnWireEdge(ZEOWire& wire, ZEOEdge& edge, int position, int rank,
                                                                  short orientation) {
  const ZEORef<ZEOQDPolyCellPoint> point(new ZEOQDPolyEdgePointPosition(edge, position));
  return CreatePointOnWireCell(wire, *point, rank, orientation);
}

// The rank of a vertex is the number of edges before it, so 0 is the start of the wire.
ZEOQDPolyPointOnWire* ZEOQDPolyPointOnWire::CreatePointOnWireVertex(ZEOWire& wire, ZEOVertex& vertex, int rank) {
  const ZEORef<ZEOQDPolyCellPoint> point(new ZEOQDPolyVertexPoint(vertex));
  return CreatePointOnWireCell(wire, *point, rank, 1);
}

// Orders like CompareWirePointsInList, but two points on the same edge within the resolution count
// as equal. A vertex and the end of an edge next to it stay distinct.
int ZEOQDPolyPointOnWire::CompareLocationsOfPointsOnWire(const ZEOQDPolyPointOnWire& first,
                                                         const ZEOQDPolyPointOnWire& second) {
  const double resolution = first._Wire.GetContainer()->GetTolerance().GetResolution();
  const bool areOnOneEdge = first.GetCellRank() == second.GetCellRank() && first.GetEdge() && second.GetEdge();
  if (areOnOneEdge && first._CellPoint->IsEquivalentTo(*second._CellPoint, &resolution)) return 0;
  return CompareWirePointsInList(first, second);
}

// Returns -1 if the first point comes earlier on the wire, 1 if later, and 0 if they are equal or
// can't be ordered. No tolerance is used.
int ZEOQDPolyPointOnWire::CompareWirePointsInList(const ZEOQDPolyPointOnWire& first,
                                                  const ZEOQDPolyPointOnWire& second) {
  if (first.GetCellRank() != second.GetCellRank()) return first.GetCellRank() < second.GetCellRank() ? -1 : 1;
  // A vertex comes after the edge with its rank.
  const ZEOEdge *edge = first.GetEdge(), *otherEdge = second.GetEdge();
  if (!edge || !otherEdge) return edge ? -1 : otherEdge ? 1 : 0;

  ZEOCrvParam param, otherParam;
  if (edge != otherEdge || !first._CellPoint->GetEdgePointSupport(param) ||
      !second._CellPoint->GetEdgePointSupport(otherParam)) {
    return 0;
  }
  short alongEdge = 1;
  edge->GetPolyCurve(&alongEdge);
  // Growing parameters follow the wire only if both orientations agree. With the curve reversed on
  // its edge and the edge forward in the wire, alongWire is -1, so parameters 2 and 5 give 1: the
  // first point comes later.
  const int alongWire = alongEdge == -1 ? -first.GetCellOriInWire() : first.GetCellOriInWire();
  return param < otherParam ? -alongWire : otherParam < param ? alongWire : 0;
}

// The collection must hold nothing but points on wires, as the cast doesn't check. One comparison
// gives the order, the other, with tolerance, tells which points coincide.
HRESULT ZEOQDPolyPointOnWire::SortListOfPointsOnWire(const ZEORawCollPV& points, ZEORawCollPV& sorted) {
  const auto get = [](const void* point) -> const ZEOQDPolyPointOnWire& {
    return *static_cast<const ZEOQDPolyPointOnWire*>(point);
  };
  ZEOQDPolySortPoints(
      points, sorted, nullptr,
      [&](void* first, void* second) { return CompareWirePointsInList(get(first), get(second)); },
      [&](void* first, void* second) { return CompareLocationsOfPointsOnWire(get(first), get(second)) == 0; });
  return S_OK;
}

// Takes the difference of parameters as the length from the point to the start (1) or the end (-1)
// of its edge, seen along the wire. For parameters 0 to 10, a point at 3 and a reversed edge, the
// start is at 10 and the length 7. A vertex gives 0.
double ZEOQDPolyPointOnWire::ComputeLengthOnEdge(short end) const {
  const ZEOEdge* edge = GetEdge();
  ZEOCrvParam param, ends[2];
  if (!edge || !_CellPoint->GetEdgePointSupport(param) || edge->GetParams(ends[0], ends[1]) < 0) return 0;
  return std::fabs(param.GetParam() - ends[end == GetCellOriInWire() ? 0 : 1].GetParam());
}

double ZEOQDPolyPointOnWire::ComputeLengthFromStart() const {
  // A vertex has as many whole edges before it as its rank; a point on an edge has one fewer, plus
  // the part of its own edge.
  const int nbBefore = GetEdge() ? GetCellRank() - 1 : GetCellRank();
  return GetLengthOfEdges(_Wire, 1, nbBefore) + ComputeLengthOnEdge(1);
}

double ZEOQDPolyPointOnWire::ComputeLengthToEnd() const {
  return ComputeLengthOnEdge(-1) + GetLengthOfEdges(_Wire, GetCellRank() + 1, _Wire.GetNbEdges());
}

// Measures forward along the wire from `left` to this point; coinciding points give 0. If `left`
// comes later, the way leads through the end of the wire, which only a closed one allows: on a
// length of 10, from 8 to 1 is 2 + 1 = 3.
HRESULT ZEOQDPolyPointOnWire::ComputeLengthFromLeftPointOnWire(const ZEOQDPolyPointOnWire& left, double& length) const {
  length = 0;
  if (&left._Wire != &_Wire) return E_FAIL;
  const int order = CompareLocationsOfPointsOnWire(left, *this);
  if (order < 0) length = ComputeLengthFromStart() - left.ComputeLengthFromStart();
  if (order > 0) {
    if (!_Wire.IsClosed()) return E_FAIL;
    length = left.ComputeLengthToEnd() + ComputeLengthFromStart();
  }
  return S_OK;
}

HRESULT ZEOQDPolyPointOnWire::RetrieveTangentDirections(unsigned char bothSides, ZEOMathDirection directions[2],
                                                        int& count) const {
  count = 0;
  ZEOCrvParam param;
  if (const ZEOEdge* edge = GetEdge()) {
    if (_CellPoint->GetEdgePointSupport(param)) {
      AppendTangents(*edge, GetCellOriInWire(), param, bothSides, directions, count);
    }
    return count > 0 ? S_OK : E_FAIL;
  }
  const int rank = GetCellRank(), nbEdges = _Wire.GetNbEdges();
  // On a closed wire, the first and last vertex are one place. The edge before rank 0 is then the
  // last one, and the edge after the last rank is the first.
  const int before = rank == 0 && _Wire.IsClosed() ? nbEdges : rank;
  const int after = rank == nbEdges && _Wire.IsClosed() ? 1 : rank + 1;
  for (const bool isAfter : {false, true}) {
    short orientation = 1;
    const ZEOEdge* edge = _Wire.GetEdge(isAfter ? after : before, &orientation);
    ZEOCrvParam start, end;
    if (!edge || edge->GetParams(start, end) < 0) continue;
    // The vertex is at the start of the following edge and at the end of the preceding one, or the
    // other way round if the wire uses that edge reversed.
    AppendTangents(*edge, orientation, isAfter == (orientation == 1) ? start : end, bothSides, directions, count);
  }
  return count > 0 ? S_OK : E_FAIL;
}
