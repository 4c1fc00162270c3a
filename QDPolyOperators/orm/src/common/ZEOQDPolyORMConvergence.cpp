/*
 * Pulls iso-nodes of the working mesh onto the nearest point of the origin body, and gives result
 * faces the exact canonical surface of the faces they come from. ConvergeIsoNodesOfEdge projects
 * the iso-nodes of one edge through ProjectIsoNodesOnOriginElement, then takes back the moves its
 * caller's test rejects. The projection gathers its targets once for a set of origin cells and
 * reuses them for each iso-node; the distance operators behind them stay cached in the class, so
 * later edges with the same cells find them again. The part on surfaces is independent of this:
 * AddCanonicityToFace compares the surfaces of the origin faces and rebuilds the geometry of the
 * result face on the common one.
 */
#include <limits>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMOperatorsTopExt.h"
#include "orm/src/OrmTraces.h"

// Links between the result and the origin body.

// A point on the origin body with its distance, which is infinite until one is found.
struct ZEOQDPolyORMOperatorsTopExt::Place {
  ZEOMathPoint point;
  double distance = std::numeric_limits<double>::infinity();

  // Stays false when the list was empty or when no operator ran with success.
  bool IsFound() const { return distance < std::numeric_limits<double>::infinity(); }
  // Keeps the nearest result over all operators. A later call on the same Place only improves on
  // what it already holds, and of two equally near points the first one wins.
  void FindNearest(const std::vector<ZEOIPQDDistancePointBody*>& distances, const ZEOMathPoint& from) {
    for (ZEOIPQDDistancePointBody* oper : distances) {
      oper->SetPoint(from);
      // An operator that fails on this point is passed over, so the others can still give a
      // result.
      if (oper->Run() != 0) continue;
      ZEOMathPoint found;
      oper->GetNearestPoint(found);
      if (found.DistanceTo(from) >= distance) continue;
      point = found;
      distance = found.DistanceTo(from);
      // Nothing can be nearer than 0, so the remaining operators need not run.
      if (distance == 0.0) return;
    }
  }
};

// The operators belong to the caches of the class, not to this struct. Its pointers hold only as
// long as the cache entries do.
struct ZEOQDPolyORMOperatorsTopExt::Targets {
  ZEOListPtrZEOCell cells;
  std::vector<ZEOIPQDDistancePointBody*> toCells;   // each cell with the merged faces around it
  std::vector<ZEOIPQDDistancePointBody*> toGroups;  // all merged faces of a group, for points farther away
};

// Builds the operator for a key at the first request and returns the cached one afterwards. The
// cells count only at that first request, so a key must stand for the same cells each time. If the
// creation gives null, the entry stays empty and the next request tries again.
ZEOIPQDDistancePointBody* ZEOQDPolyORMOperatorsTopExt::GetDistance(Distances& distances, const void* key,
                                                                   const ZEOListPtrZEOCell& cells) const {
  Distance& distance = distances[key];
  if (!distance) {
    ZEOTopData topData(GetSoftwareConfiguration());
    distance.Reset(ZEOPQDCreateDistancePointBody(cells, &topData));
  }
  return distance.Get();
}

// Fills the targets for one set of origin cells. Fails if an operator cannot be created or if
// there is no origin cell at all.
HRESULT ZEOQDPolyORMOperatorsTopExt::CollectTargets(const ZEOListPtrZEOCell& originCells, Targets& targets) {
  targets.cells = originCells;
  ZEORawCollint groups;
  for (ZEOCell* cell : originCells) {
    const ZEOListPtrZEOFace& neighbours = _Mesh->GetMergedNeighbourFaces(cell);
    ZEOListPtrZEOCell cells = {cell};
    cells.Append(neighbours);
    // Neighbours are appended once per cell, so two cells with a common neighbour list it twice.
    // The duplicates are removed at the end.
    targets.cells.Append(neighbours);
    ZEOIPQDDistancePointBody* distance = GetDistance(_DistancesToCell, cell, cells);
    if (!distance) return E_FAIL;
    targets.toCells.push_back(distance);
    int group = 0;
    // Only faces can belong to a group. Each group is noted once, even if several of the origin
    // cells are in it.
    auto* face = ZEOKVXCast<ZEOFace>(cell);
    if (face && _Mesh->GetGroupOfFace(face, group, false) == S_OK) groups.AppendOnce(group);
  }
  for (const int group : groups) {
    ZEOListPtrZEOGeometry faces;
    _Mesh->GetFacesOfGroup(group, faces);
    // A group of fewer than two faces gets no operator of its own.
    if (faces.Size() < 2) continue;
    ZEOListPtrZEOCell cells;
    for (ZEOGeometry* face : faces) cells.Append(static_cast<ZEOCell*>(face));
    targets.cells.Append(cells);
    // Lists count from 1, so the first face of the group is the key in the cache of groups.
    ZEOIPQDDistancePointBody* distance = GetDistance(_DistancesToGroup, cells[1], cells);
    if (!distance) return E_FAIL;
    targets.toGroups.push_back(distance);
  }
  targets.cells.RemoveDuplicates();
  return targets.toCells.empty() ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyORMOperatorsTopExt::ProjectIsoNodesOnOriginElement(const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                                                    const ZEOListPtrZEOCell& originCells,
                                                                    const ZEOListPtrZEOQDPolyORMNode& nodes,
                                                                    double referenceLength) {
  if (isoNodes.Size() == 0 || !_Mesh) return S_FALSE;
  Targets targets;
  if (CollectTargets(originCells, targets) < 0) return E_FAIL;
  HRESULT result = S_OK;
  for (ZEOQDPolyORMIsoNode* isoNode : isoNodes) {
    result = ProjectIsoNode(*isoNode, targets, nodes, referenceLength);
    // The iso-node is linked to the target cells even if it has not moved.
    isoNode->AddOriginCells(targets.cells);
  }
  return result;
}

// Projects the iso-nodes of an edge and checks the outcome with `isSound`. The two nodes of the
// edge are passed along so that no iso-node lands on them, and its length decides how far the
// search goes.
HRESULT ZEOQDPolyORMOperatorsTopExt::ConvergeIsoNodesOfEdge(const ZEOQDPolyORMEdge& edge,
                                                            const ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes,
                                                            const ZEOListPtrZEOCell& originCells, const char* elements,
                                                            const IsSound& isSound) {
  const HRESULT result =
      ProjectIsoNodesOnOriginElement(isoNodes, originCells, {edge.GetNode(1), edge.GetNode(2)}, edge.GetLength());
  if (result < 0 || ZEOQDPolyVariables::OrmModel_DeactivateChecksAfterConvergence) return result;
  for (ZEOQDPolyORMIsoNode* isoNode : isoNodes) {
    // Only iso-nodes that lie on the origin body are checked, including those moved by an earlier
    // call.
    if (!isoNode->IsMovedOntoOrigin() || isSound(*isoNode)) continue;
    if (IsDebugging()) {
      Trace() << "WARNING: a node is projected outside the " << elements
              << " around its edge => it can lead to self-intersections in the result\n    Initial position="
              << isoNode->GetReferencePosition() << " | projection=" << isoNode->GetPosition() << "\n";
    }
    // A rejected iso-node returns to its reference position and loses its mark, so a later
    // projection treats it as never moved.
    isoNode->SetPosition(isoNode->GetReferencePosition());
    isoNode->SetMovedOntoOrigin(false);
  }
  return result;
}

// Tries the cells near the iso-node first and the whole groups of merged faces only if these are
// too far away. Distances are measured from the reference position, not from the current one, so
// repeated calls do not drift. Returns S_OK if the last step tried has moved the iso-node,
// otherwise S_FALSE.
HRESULT ZEOQDPolyORMOperatorsTopExt::ProjectIsoNode(ZEOQDPolyORMIsoNode& isoNode, const Targets& targets,
                                                    const ZEOListPtrZEOQDPolyORMNode& nodes,
                                                    double referenceLength) const {
  const ZEOMathPoint origin = isoNode.GetReferencePosition();
  const bool wasMoved = isoNode.IsMovedOntoOrigin();
  const double formerDistance = wasMoved ? isoNode.GetPosition().DistanceTo(origin) : 0.0;
  // An iso-node must not coincide with a node of its bar. Squared lengths are compared with the
  // squared resolution.
  const auto isAtNode = [&](const ZEOMathPoint& point) {
    return std::ranges::any_of(nodes, [&](const ZEOQDPolyORMNode* node) {
      return node->GetPosition().SquareDistanceTo(point) < _Tolerance.SquareResolutionForLengthTest();
    });
  };
  // Moves the iso-node to the point unless it `stays`. One that stays is moved back onto its bar if `goesBack` is set.
  const auto settle = [&](const Place& place, bool stays, bool goesBack) {
    if (!stays) {
      isoNode.SetPosition(place.point);
      isoNode.SetMovedOntoOrigin(true);
    } else if (goesBack) {
      isoNode.SetPosition(origin);
      isoNode.SetMovedOntoOrigin(false);
    }
    return stays ? S_FALSE : S_OK;
  };

  Place near, far;
  near.FindNearest(targets.toCells, origin);
  HRESULT result = S_FALSE;
  if (near.IsFound()) {
    // A former projection is kept unless the new one is strictly nearer. With a former distance of
    // 0.5, a new 0.7 changes nothing and a new 0.3 moves the iso-node. If that nearer point is at
    // a node of the bar, the iso-node goes back to its reference position instead.
    const bool isWorse = wasMoved && formerDistance <= near.distance;
    result = settle(near, near.distance == 0.0 || isWorse || isAtNode(near.point),
                    wasMoved && near.distance < formerDistance);
  }
  // With a reference length of 10, a near point at 0.8 ends the search, while one at 1.5 is
  // followed by the search in the groups. There a point at 1.2 replaces it and one at 1.5 does
  // not. If no near point was found, its distance is infinite and the groups are searched too.
  if (near.distance <= 0.1 * referenceLength) return result;
  far.FindNearest(targets.toGroups, origin);
  if (!far.IsFound()) return result;
  // With no former move and no near point there is nothing to compare with, so the point of the
  // group is taken at whatever distance it lies.
  const bool isFresh = !wasMoved && !near.IsFound();
  return settle(far, far.distance == 0.0 || (!isFresh && near.distance <= far.distance) || isAtNode(far.point),
                !isFresh && far.distance < near.distance);
}

// ---------------------------------------------------------------------------------------------------------------------
// Canonical surfaces

namespace {

bool IsCanonical(const ZEOSurface& surface) {
  return surface.IsATypeOf(ZEOPlane::TypeId) || surface.IsATypeOf(ZEOCylinder::TypeId) ||
         surface.IsATypeOf(ZEOSphere::TypeId) || surface.IsATypeOf(ZEOCone::TypeId) ||
         surface.IsATypeOf(ZEOTorus::TypeId);
}

// Origin and all three directions must agree. The same plane described from another origin
// therefore counts as different.
bool CompareAxis(const ZEOSurface& first, const ZEOSurface& second) {
  ZEOMathAxis a, b;
  first.GetAxis(a);
  second.GetAxis(b);
  const auto isSame = [](const ZEOMathVector& v, const ZEOMathVector& w) { return v == w; };
  return a.GetOrigin() == b.GetOrigin() && isSame(a.GetFirstDirection(), b.GetFirstDirection()) &&
         isSame(a.GetSecondDirection(), b.GetSecondDirection()) && isSame(a.GetThirdDirection(), b.GetThirdDirection());
}

// Returns the exact surface on which a face lies, or null.
ZEOSurface* GetExactSurface(const ZEOCell& face) {
  ZEOGeometry* geometry = face.GetGeometry();
  if (const auto* polyhedral = ZEOKVXCast<ZEOGeoPolySurface>(geometry)) geometry = polyhedral->GetReferenceSurface();
  return ZEOKVXCast<ZEOSurface>(geometry);
}

// Puts the mesh of a face onto an exact surface. The curves of its edges then refer to the new geometry.
void SetReferenceSurface(ZEOGeoPolyFactory& factory, ZEOFace& face, ZEOSurface& reference) {
  short orientation = 1;
  ZEOGeoPolySurface* former = face.GetPolySurface(&orientation);
  ZEOGeoPolySurface* surface = former ? factory.CreateSurface(*former->GetMesh(), &reference, 0) : nullptr;
  if (!surface) return;
  // The orientation read from the former surface is handed on, so the face keeps its side.
  face.SetGeometry(surface, orientation);
  for (ZEODomain* domain : face.GetDomains()) {
    for (const auto& [edge, side] : domain->GetOrientedCells<ZEOEdge>()) {
      ZEOGeometry* curve = ZEOKVXCast<ZEOEdge>(edge) ? edge->GetCurveOnFace(face, side) : nullptr;
      ZEOGeometry* replaced = nullptr;
      if (const auto* line = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(curve)) {
        replaced = factory.CreateCurveOnSurface(*line->GetVertexLine(), *surface);
      } else if (const auto* meshCurve = ZEOKVXCast<ZEOGeoPolyMeshCurve>(curve)) {
        replaced = factory.CreateCurveOnSurface(*meshCurve->GetMeshCurve(), *surface);
      }
      // Curves of other kinds are left as they are.
      if (!replaced) continue;
      edge->SetCurveOnFace(face, side, *replaced);
      factory.Remove(curve);
    }
  }
  // The former surface is removed last, after the face and the rebuilt curves have been moved to
  // the new one.
  factory.Remove(former);
}

}  // namespace

// S_OK means equal, S_FALSE different, and E_FAIL a null surface or a kind not handled here. Since
// both surfaces have the same kind after the first test, the later branches only compare
// dimensions.
HRESULT ZEOQDPolyORMOperatorsTopExt::CompareCanonicalSurfaces(const ZEOSurface* first, const ZEOSurface* second) {
  if (!first || !second) return E_FAIL;
  if (first->GetKind() != second->GetKind()) return S_FALSE;
  const auto compare = [](bool isEqual) { return isEqual ? S_OK : S_FALSE; };
  const bool hasSameAxis = CompareAxis(*first, *second);
  if (ZEOKVXCast<ZEOPlane>(first)) return compare(hasSameAxis);
  if (const auto* a = ZEOKVXCast<ZEOCylinder>(first), *b = ZEOKVXCast<ZEOCylinder>(second); a && b) {
    return compare(hasSameAxis && a->GetRadius() == b->GetRadius());
  }
  if (const auto* a = ZEOKVXCast<ZEOSphere>(first), *b = ZEOKVXCast<ZEOSphere>(second); a && b) {
    return compare(hasSameAxis && a->GetRadius() == b->GetRadius());
  }
  if (const auto* a = ZEOKVXCast<ZEOCone>(first), *b = ZEOKVXCast<ZEOCone>(second); a && b) {
    return compare(hasSameAxis && a->GetRadius() == b->GetRadius() && a->GetAngle() == b->GetAngle());
  }
  if (const auto* a = ZEOKVXCast<ZEOTorus>(first), *b = ZEOKVXCast<ZEOTorus>(second); a && b) {
    return compare(hasSameAxis && a->GetMainRadius() == b->GetMainRadius() &&
                   a->GetSecondRadius() == b->GetSecondRadius());
  }
  Trace() << "ERROR : canonical surface with a type not implemented yet. Type : " << first->GetTypeName() << "\n";
  return E_FAIL;
}

// Succeeds only if the origin faces that have an exact surface all share one canonical surface. In
// the other cases the face keeps its geometry.
HRESULT ZEOQDPolyORMOperatorsTopExt::AddCanonicityToFace(ZEOFace* face,
                                                         const ZEOListPtrZEOGeometry& originFaces) const {
  if (!face) return E_FAIL;
  ZEOSurface* reference = nullptr;
  for (ZEOGeometry* origin : originFaces) {
    auto* cell = ZEOKVXCast<ZEOCell>(origin);
    if (!cell || (!IsConvergenceToOriginActivated() && !_Mesh->IsOriginCell(cell))) return S_FALSE;
    ZEOSurface* surface = GetExactSurface(*cell);
    // A face without exact surface is skipped and does not prevent the others from giving the
    // reference.
    if (!surface) continue;
    if (!IsCanonical(*surface)) return S_FALSE;
    if (reference && reference != surface && CompareCanonicalSurfaces(reference, surface) != S_OK) return S_FALSE;
    if (!reference) reference = surface;
  }
  if (!reference) return S_FALSE;
  SetReferenceSurface(_PolyFactory, *face, *reference);
  return S_OK;
}
