/*
 * Finds how a wire turns at its vertices, seen in a plane, and derives the bisector plane at a
 * single point. FindTurn is the shared core: it projects the ends of the two edges that meet at a
 * vertex, gets a mean direction along the wire and decides whether the vertex is a corner. The
 * first engine runs it over the vertices of the wires in the body. The second first locates its
 * vertex on exactly one wire, then turns the tangents there into a plane that contains the given
 * direction. The functions at the end wrap the second engine for callers.
 */
#include "sweep/ZEOQDPolyBisectorPlanesEngine.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "public/ZEOQDPolyBisectorPlane.h"

using Engine = ZEOQDPolyBisectorPlanesEngine;

Engine::ZEOQDPolyBisectorPlanesEngine(ZEOGeoPolyFactory& factory, ZEOBody& wireBody,
                                      ZEOSoftwareConfiguration* configuration, const ZEOMathPlane& plane)
    : ZEOQDPolyBodyBasicEngine(factory, wireBody, configuration), _Plane(plane) {}

std::vector<Engine::Bisector> Engine::ComputeBisectorDirections() const {
  std::vector<Bisector> bisectors;
  for (const ZEODomain* domain : GetInputBody().GetDomains(1)) {
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    // On a closed wire, ranks 0 and GetNbEdges() name the same vertex, so it is visited once: four
    // edges give ranks 1 to 4, while an open wire with four edges gives 0 to 4.
    for (int rank = wire->IsClosed() ? 1 : 0; rank <= wire->GetNbEdges(); ++rank) {
      const Turn turn = FindTurn(*wire, rank);
      // With _KeepCorners, a corner is reported even if it has no direction, as where the wire
      // turns straight back; a default vector then takes its place. Other vertices need a
      // direction.
      const bool isLeftOut = turn.isCorner ? !_KeepCorners : !turn.direction;
      if (isLeftOut) continue;
      ZEOMathVector2D direction = turn.direction.value_or(ZEOMathVector2D());
      // The turn's direction runs along the wire. For a side, it is rotated by a quarter turn:
      // arriving along (1, 0) and leaving along (0, 1) gives about (0.71, 0.71), whose left normal
      // (-0.71, 0.71) halves the corner.
      if (_Side == 1) direction = direction.GetLeftNormal();
      if (_Side == -1) direction = -1.0 * direction.GetLeftNormal();
      bisectors.push_back({wire->GetVertex(rank), direction, turn.isCorner});
    }
  }
  return bisectors;
}

// If only one of the edges is straight, a smooth wire continues along it.
Engine::Turn Engine::FindTurn(const ZEOWire& wire, int rank) const {
  const int nbEdges = wire.GetNbEdges();
  const bool isClosed = (rank == 0 || rank == nbEdges) && wire.IsClosed();  // IsClosed() visits the whole wire
  // Edge ranks count from 1, so 0 means that there is no edge on that side. With four edges, rank
  // 4 of a closed wire lies between edges 4 and 1; in an open wire it has nothing behind it.
  const int before = rank > 0 ? rank : isClosed ? nbEdges : 0, behind = rank < nbEdges ? rank + 1 : isClosed ? 1 : 0;
  Turn turn;
  // The end of an open wire takes the direction of its only edge and is never marked as a corner.
  if (before == 0 || behind == 0) {
    turn.direction = before == 0 ? GetEdgeDirections(wire, behind).atStart : GetEdgeDirections(wire, before).atEnd;
    return turn;
  }
  const EdgeDirections first = GetEdgeDirections(wire, before), second = GetEdgeDirections(wire, behind);
  const auto &arriving = first.atEnd, &leaving = second.atStart;
  // An edge end that runs along the normal of the plane has no direction there, so no angle can be
  // measured. The continuity of the edges in space decides about the corner, and the other edge
  // gives the direction, if it has one.
  if (!arriving || !leaving) {
    turn.isCorner = wire.GetVertex(rank)->GetContinuity(*wire.GetEdge(before), *wire.GetEdge(behind),
                                                        ZEOMathSharpAngle) != ZEOSmooth;
    turn.direction = arriving ? arriving : leaving;
    return turn;
  }
  turn.angle = arriving->GetAngleTo(*leaving);
  const bool isStraightOn = std::fabs(turn.angle) < _Tolerance.LargeEpsgForAngleTest();
  const bool isSmooth =
      isStraightOn ||
      wire.GetVertex(rank)->GetContinuity(*wire.GetEdge(before), *wire.GetEdge(behind), ZEOMathSharpAngle) == ZEOSmooth;
  // Two straight edges that meet at a measurable angle form a corner even if the continuity test
  // calls them smooth. If an edge has more than two points, the result of that test stands.
  turn.isCorner = !isSmooth || (!isStraightOn && first.isStraight && second.isStraight);
  // Both are unit vectors, so their sum halves the angle between them, however long the edges are.
  // It vanishes where the wire turns back on itself; the direction then stays empty instead of
  // being normalized from noise.
  const ZEOMathVector2D sum = *arriving + *leaving;
  if (isSmooth && first.isStraight != second.isStraight) {
    turn.direction = first.isStraight ? arriving : leaving;
  } else if (sum.Norm() > _Tolerance.LargeEpsgForRelativeTest()) {
    turn.direction = ZEOMathDirection2D(sum);
  }
  return turn;
}

// The points are read in the direction of the wire, not of the edge, so that atStart and atEnd fit
// the order in which FindTurn walks. Only an edge with exactly two points counts as straight.
Engine::EdgeDirections Engine::GetEdgeDirections(const ZEOWire& wire, int rank) const {
  short inWire = 1;
  const ZEOEdge* edge = wire.GetEdge(rank, &inWire);
  const ZEOListValZEOMathPoint points = edge ? edge->GetPolyPoints(inWire) : ZEOListValZEOMathPoint();
  const int count = points.Size();
  if (count < 2) return {};
  return {GetWay(points[1], points[2]), GetWay(points[count - 1], points[count]), count == 2};
}

// Returns the unit direction of the projection on the plane, or nothing if both of its coordinates
// are within the length tolerance.
std::optional<ZEOMathVector2D> Engine::GetWay(const ZEOMathPoint& from, const ZEOMathPoint& to) const {
  const ZEOMathVector way = to - from;
  const ZEOMathVector2D inPlane(way * _Plane.GetFirstDirection(), way * _Plane.GetSecondDirection());
  const double least = _Tolerance.LargeEpsgForLengthTest();
  if (std::fabs(inPlane.GetX()) <= least && std::fabs(inPlane.GetY()) <= least) return std::nullopt;
  return ZEOMathDirection2D(inPlane);
}

// ---------------------------------------------------------------------------------------------------------------------
// At one vertex

ZEOQDPolyVertexBisectorEngine::ZEOQDPolyVertexBisectorEngine(ZEOGeoPolyFactory& factory,
                                                             ZEOSoftwareConfiguration* configuration, ZEOBody& wireBody,
                                                             ZEOVertex& vertex, const ZEOMathDirection& direction)
    : ZEOQDPolyBisectorPlanesEngine(factory, wireBody, configuration, ZEOMathPlane({0, 0, 0}, direction)),
      _Vertex(vertex) {}

// FindTangents may already have set the half angle at a corner. It then returns a single tangent,
// so the computation for two tangents below doesn't overwrite it.
HRESULT ZEOQDPolyVertexBisectorEngine::ComputeBisectorPlane() {
  _HalfAngle = 0;
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&GetInputBody())) return E_FAIL;
  const ZEORef<ZEOQDPolyPointOnWire> point = FindPointOnWire();
  ZEOMathPoint origin;
  if (!point || !point->GetMathPoint(origin)) return E_FAIL;

  const double least = _Tolerance.EpsgForRelativeTest();
  const ZEOMathDirection& direction = _Plane.GetNormal();
  std::vector<ZEOMathVector> across;
  for (const ZEOMathVector& tangent : FindTangents(*point)) {
    // Perpendicular to both vectors: for direction z and tangent x this is y, and the plane
    // through y and z cuts the wire squarely. Tangents parallel to the direction give no normal
    // and are dropped.
    const ZEOMathVector normal = direction ^ tangent;
    if (normal.Norm() > least) across.push_back(ZEOMathDirection(normal));
  }
  if (across.empty()) return E_FAIL;
  if (across.size() == 2) _HalfAngle = across[0].GetAngleTo(across[1]) / 2;
  const ZEOMathVector mean = across.size() == 2 ? across[0] + across[1] : across[0];
  return mean.Norm() > least ? _BisectorPlane.Set(origin, mean, direction) : E_FAIL;
}

// Returns null if the vertex isn't on any wire, or is on several.
ZEORef<ZEOQDPolyPointOnWire> ZEOQDPolyVertexBisectorEngine::FindPointOnWire() const {
  ZEORef<ZEOQDPolyPointOnWire> found;
  // Returns true if exactly one wire contains the point. On false, `found` tells the cases apart:
  // it is empty if there was no wire, and still set if a second one turned up.
  const auto find = [&](ZEOQDPolyCellPoint& point) {
    const ZEOCell& cell = point.GetCell();
    for (ZEODomain* domain : GetInputBody().GetDomains(1)) {
      auto* wire = ZEOKVXCast<ZEOWire>(domain);
      if (!wire) continue;
      short orientation = 1;
      const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell);
      const int rank = vertex ? wire->LocateVertex(*vertex) : wire->Locate(cell, &orientation);
      // Vertices are ranked from 0 and edges from 1, hence the different limits for a cell that
      // isn't on the wire.
      if (vertex ? rank < 0 : rank < 1) continue;
      if (found) return false;
      found.Reset(ZEOQDPolyPointOnWire::CreatePointOnWireCell(*wire, point, rank, orientation));
    }
    return static_cast<bool>(found);
  };
  const ZEORef<ZEOQDPolyCellPoint> atVertex(new ZEOQDPolyVertexPoint(_Vertex));
  if (find(*atVertex)) return found;
  // Several wires share the vertex, so searching for a contact couldn't settle which one is meant.
  if (found) return ZEORef<ZEOQDPolyPointOnWire>();

  // The vertex may belong to none of the wires and still lie on one. The cell that it touches
  // within the coarse tolerance is then located in its place.
  ZEOQDPolyCellsUVPartition partition(GetInputBody(), _Configuration.Get());
  partition.SetTolValue(_Tolerance.CoarseResolutionForLengthTest());
  ZEOQDPolyCellPoint* touched = nullptr;
  if (partition.Compute() < 0 || !partition.RetrieveAContactWith(_Vertex, &touched)) return found;
  const ZEORef contact(touched);
  if (!find(*contact)) found.Reset();
  return found;
}

// Returns one direction, or two where the wire bends inside an edge.
std::vector<ZEOMathVector> ZEOQDPolyVertexBisectorEngine::FindTangents(const ZEOQDPolyPointOnWire& point) {
  // Inside an edge, or at a vertex where FindTurn gives no direction, the tangents of the point
  // itself are used instead.
  if (const ZEOVertex* vertex = point.GetCellPoint().GetEquivalentVertex()) {
    const Turn turn = FindTurn(point.GetWire(), point.GetWire().LocateVertex(*vertex));
    if (turn.direction) {
      if (turn.isCorner) _HalfAngle = turn.angle / 2;
      // Leads from the coordinates in the plane back to a vector in space.
      return {turn.direction->GetX() * _Plane.GetFirstDirection() +
              turn.direction->GetY() * _Plane.GetSecondDirection()};
    }
  }
  ZEOMathDirection tangents[2];
  int count = 0;
  if (point.RetrieveTangentDirections(1, tangents, count) < 0) return {};
  return {tangents, tangents + count};
}

// ---------------------------------------------------------------------------------------------------------------------
// The public functions

HRESULT ZEOComputeBisectorPlaneFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire, ZEOVertex* vertex,
                                              const ZEOMathDirection& direction, ZEOMathPlane& plane,
                                              double& halfAngle) {
  // Set before the checks, so that the caller gets 0 when the input is rejected. The plane is only
  // written on success.
  halfAngle = 0;
  if (!wire || !vertex) return E_FAIL;
  ZEOQDPolyVertexBisectorEngine engine(*ZEOGeoPolyFactory::GetPolyFactory(wire->GetContainer()), configuration, *wire,
                                       *vertex, direction);
  if (engine.ComputeBisectorPlane() < 0) return E_FAIL;
  plane = engine.GetBisectorPlane();
  halfAngle = engine.GetHalfAngle();
  return S_OK;
}

ZEOBody* ZEOCreateBisectorBodyFromQDPolyWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire, ZEOVertex* vertex,
                                             const ZEOMathDirection& direction, double& halfAngle) {
  ZEOMathPlane plane;
  if (ZEOComputeBisectorPlaneFromQDPolyWire(configuration, wire, vertex, direction, plane, halfAngle) < 0)
    return nullptr;
  // The plane and its body are created by the factory of the container in which the wire lives.
  ZEOGeoPolyFactory& factory = *ZEOGeoPolyFactory::GetPolyFactory(wire->GetContainer());
  ZEOBody* body = nullptr;
  ZEOQDPolyBasicToolKit(factory, configuration).BuildPlanarBody(*factory.CreatePlane(plane), body);
  return body;
}

ZEOBody* ZEOCreateBisectorBodyFromPolyhedralWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                 ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                 double& halfAngle) {
  return ZEOCreateBisectorBodyFromQDPolyWire(configuration, wire, vertex, direction, halfAngle);
}
