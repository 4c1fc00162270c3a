/*
 * Answers questions of position about polyhedral bodies and meshes: which way a solid faces,
 * whether it encloses a point, on which side of a plane a domain lies, and how a body laid on a
 * support relates to the free border of that support. The queries that take both a body and a mesh
 * try the body first and fall back to the mesh, which is built on demand and handed to the caller.
 * Point queries answer S_FALSE for outside, so callers must not test for success alone.
 */
#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"

#include <cmath>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyInclusion.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySolidOrientationChecker.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyToPolyMeshConverter.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralOperators/ZEOPolyPointInPolyhedronOper.h"
#include "ZEOQDModelInterfaces/ZEOOuterPoints.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"

ZEOQDPolyExpertToolKit::ZEOQDPolyExpertToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyAdvancedToolKit(factory, configuration) {}

ZEOQDPolyExpertToolKit::~ZEOQDPolyExpertToolKit() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Inside and outside

namespace {

// Creates a mesh of the body, unless there is one already. Returns false on failure.
bool PrepareMesh(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh) {
  if (mesh) return true;
  // The reference holds the mesh until Detach, so it is released if the conversion fails, and the
  // caller's pointer then stays null. On success the caller owns the mesh and can pass it in again
  // to save the conversion.
  ZEORef<ZEOPolyMeshImpl> made(ZEOPolyMeshImpl::New(1, 0, 0));
  if (ZEOPolyBodyToPolyMeshConverter().Run(&polyBody, made.Get()) < 0) return false;
  mesh = made.Detach();
  return true;
}

}  // namespace

HRESULT ZEOQDPolyExpertToolKit::ComputePolyBodySolidOrientation(ZEOPolyBody& polyBody, short& orientation) const {
  orientation = 2;
  const HRESULT side = ZEOPolyBodySolidOrientationChecker(*_Tolerance).Run(polyBody);
  if (side < 0) {
    // At older levels, undecided bodies count as facing inwards.
    const short level = ZEOQDPolyVersioningHelp(_SoftwareConfig.Get()).GetLevel();
    // This failure is what sends ComputePolyDataSolidOrientation on to the mesh. At older levels
    // the method returns S_OK with -1 instead, so the mesh isn't tried.
    if (level >= ZEOKVXVersionLevel_QDPolyOper_ActivatePolyVolumeMode) return E_FAIL;
  }
  orientation = side == 0 ? 1 : -1;
  return S_OK;
}

HRESULT ZEOQDPolyExpertToolKit::IsPolyBodyEnclosingPoint(ZEOPolyBody& polyBody, const ZEOMathPoint& point,
                                                         const ZEOMathBox* box) const {
  // The box is a quick rejection and must enclose the body, otherwise points inside would be
  // reported as outside.
  if (box && !box->IsContaining(point, _Resolution)) return S_FALSE;
  return ZEOPolyBodyInclusion(*_Tolerance).Run(point, polyBody);
}

HRESULT ZEOQDPolyExpertToolKit::ComputePolyDataSolidOrientation(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh,
                                                                const ZEOMathPoint* reference,
                                                                short& orientation) const {
  const HRESULT result = ComputePolyBodySolidOrientation(polyBody, orientation);
  if (result >= 0 || !PrepareMesh(polyBody, mesh)) return result;
  return ComputeMeshSolidOrientation(*mesh, reference, orientation);
}

// S_FALSE is a clear answer and ends the query; the mesh is tried after a failure. The box isn't
// passed on, because a point outside it has already been answered.
HRESULT ZEOQDPolyExpertToolKit::IsPolyDataEnclosingPoint(ZEOPolyBody& polyBody, ZEOIPolyMesh*& mesh,
                                                         const ZEOMathPoint& point, const ZEOMathBox* box) const {
  const HRESULT result = IsPolyBodyEnclosingPoint(polyBody, point, box);
  if (result >= 0 || !PrepareMesh(polyBody, mesh)) return result;
  return IsMeshEnclosingPoint(*mesh, point);
}

// Adds up the signed volumes of the tetrahedra that the triangles form with the origin. About
// (0,0,0), the triangle (0,0,1), (1,0,1), (0,1,1) gives (0,0,1) * (0,0,1) / 6 = 1/6, positive as
// its normal points away from there. For a closed mesh the sum doesn't depend on the origin, for
// an open one it does.
HRESULT ZEOQDPolyExpertToolKit::ComputeMeshSolidOrientation(const ZEOIPolyMesh& mesh, const ZEOMathPoint* reference,
                                                            short& orientation) const {
  orientation = 2;
  const ZEOMathPoint origin = reference ? *reference : ZEOMathPoint();
  const ZEOPolyMeshView view = mesh.GetView();
  double volume = 0;
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> vertices = view.GetVertices(view.GetTriangleId(k));
    const ZEOMathPoint& corner = view.position[vertices[0]];
    volume += (corner - origin) * ((view.position[vertices[1]] - corner) ^ (view.position[vertices[2]] - corner)) / 6;
  }
  // A volume this small gives no reliable sign. S_FALSE isn't a failure code, so callers must look
  // at orientation, which is still 2.
  if (std::fabs(volume) <= _Resolution * _Resolution * _Resolution) return S_FALSE;
  orientation = volume > 0 ? 1 : -1;
  return S_OK;
}

HRESULT ZEOQDPolyExpertToolKit::IsMeshEnclosingPoint(const ZEOIPolyMesh& mesh, const ZEOMathPoint& point,
                                                     const ZEOMathBox* box,
                                                     ZEOIPolyMeshTriangleIterator* triangles) const {
  if (box && !box->IsContaining(point, _Resolution)) return S_FALSE;
  const ZEOPolyPointInPolyhedronOper inclusion(ZEOPolyExactArithmetic(2));
  const int side = triangles ? inclusion.Run(mesh, *triangles, point) : inclusion.Run(mesh, point);
  return side > 0 ? S_OK : side < 0 ? S_FALSE : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Positions of objects

HRESULT ZEOQDPolyExpertToolKit::EvaluateDomainLocationVsPlane(const ZEODomain& domain, const ZEOMathPoint& origin,
                                                              const ZEOMathDirection& normal, short& side) const {
  side = ZEOSideUnknown;
  ZEOListValZEOMathPoint points;
  if (ZEOGetOuterPoints(domain, points) < 0) {
    // For an infinite domain, any point will do.
    points = {ZEOMathPoint()};
    // The point is written into the entry of rank 1, so the list needs the placeholder put in
    // above.
    if (ComputeRefPointOnTopologicalObject(domain, points[1]) < 0) return E_FAIL;
  }
  // Keeps the signed distance of the largest size: -5, 2 and 3 give -5, hence ZEOSideRight. A
  // domain that crosses the plane is thus judged by its farthest point. If even that point lies
  // within the resolution, the domain is in the plane and has no side.
  double farthest = 0;
  for (const ZEOMathPoint& point : points) {
    const double distance = (point - origin) * normal;
    if (std::fabs(distance) > std::fabs(farthest)) farthest = distance;
  }
  if (std::fabs(farthest) < _Resolution) return E_FAIL;
  side = farthest > 0 ? ZEOSideLeft : ZEOSideRight;
  return S_OK;
}

HRESULT ZEOQDPolyExpertToolKit::EstimateCenterPointOnTopologicalObject(const ZEOTopology& topology,
                                                                       ZEOMathPoint& point) const {
  if (const auto* body = ZEOKVXCast<ZEOBody>(&topology)) {
    const ZEODomain* domain = body->GetDomain(1);
    return domain ? EstimateCenterPointOnTopologicalObject(*domain, point) : E_FAIL;
  }
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    // Ranks start at 1, so a single cell, where 1 / 2 is 0, needs the lower bound; 5 cells give
    // rank 2. The middle is meant by order in the domain, not in space.
    const ZEOCell* middle = domain->GetCell(std::max(domain->GetNbCells() / 2, 1));
    return middle ? middle->GetInnerPoint(point) : E_FAIL;
  }
  return topology.GetInnerPoint(point);
}

// Goes down through first domains, first cells and start vertices until it reaches a vertex. The
// result is null where the way down ends early, as for an edge without a start vertex.
ZEOCell* ZEOQDPolyExpertToolKit::FindLowestCell(const ZEOTopology& topology) {
  const ZEOTopology* object = &topology;
  while (object && !ZEOKVXCast<ZEOVertex>(object)) {
    if (const auto* edge = ZEOKVXCast<ZEOEdge>(object)) {
      object = edge->GetStartVertex();
    } else if (const auto* domain = ZEOKVXCast<ZEODomain>(object)) {
      object = domain->GetCell(1);
    } else {
      const auto* holder = static_cast<const ZEOTopObject*>(object);
      // A face without domains has nothing below it and is returned itself, so
      // ComputeRefPointOnTopologicalObject can still ask it for a point.
      if (holder->GetNbDomains() == 0 && ZEOKVXCast<ZEOFace>(holder)) break;
      object = holder->GetDomain(1);
    }
  }
  return const_cast<ZEOCell*>(static_cast<const ZEOCell*>(object));
}

HRESULT ZEOQDPolyExpertToolKit::ComputeRefPointOnTopologicalObject(const ZEOTopology& topology, ZEOMathPoint& point) {
  const ZEOCell* lowest = FindLowestCell(topology);
  return lowest ? lowest->GetInnerPoint(point) : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies that lie on a support

bool ZEOQDPolyExpertToolKit::LiesOnFreeBorder(const ZEOCell& cell, const ZEOBody& support, bool& isTouching) {
  // A cell for which no supports are listed passes the loop and gives true, so true alone doesn't
  // mean contact: callers have to read isTouching too. A support cell that is neither vertex nor
  // edge, such as a face, counts as not free.
  ZEOListPtrZEOCell cells;
  isTouching = ZEOQDPolyAdvancedToolKit::FindSupports(cell, support, cells);
  for (const ZEOCell* below : cells) {
    const auto* vertex = ZEOKVXCast<ZEOVertex>(below);
    const auto* edge = ZEOKVXCast<ZEOEdge>(below);
    const bool isFree = vertex ? ZEOQDPolyBasicToolKit::IsVertexBoundingSupport(support, *vertex)
                               : edge && ZEOQDPolyBasicToolKit::IsEdgeBoundingSupport(support, *edge);
    if (!isFree) return false;
  }
  return true;
}

unsigned char ZEOQDPolyExpertToolKit::IsOverlaidBodyBoundingSupport(const ZEOBody& overlaid, const ZEOBody& support,
                                                                    unsigned char& isTouching) const {
  isTouching = 0;
  const ZEOListPtrZEOCell cells = overlaid.GetCells();
  for (const ZEOCell* cell : cells) {
    bool isCellTouching = false;
    // Cells that don't touch the support don't count against the overlaid body. On this early
    // return isTouching covers just the cells before the failing one.
    if (!LiesOnFreeBorder(*cell, support, isCellTouching)) return 0;
    if (isCellTouching) isTouching = 1;
  }
  return cells.Size() > 0;
}

unsigned char ZEOQDPolyExpertToolKit::IsOverlaidBodyDisconnectingSupport(const ZEOBody& overlaid,
                                                                         const ZEOBody& support,
                                                                         ZEOListPtrZEOCell& faultyCells,
                                                                         ZEOListPtrZEODomain& faultyDomains) const {
  faultyCells.RemoveAll();
  faultyDomains.RemoveAll();
  const ZEOListPtrZEODomain wires = overlaid.GetDomains(1);
  // Starts as true if there are wires, and an open wire with an end off the free border clears it.
  // Closed wires have no ends to test and leave it as it is.
  unsigned char isDisconnecting = wires.Size() > 0;
  for (ZEODomain* domain : wires) {
    const auto* wire = static_cast<const ZEOWire*>(domain);
    if (wire->IsClosed()) continue;
    for (ZEOVertex* end : {wire->GetVertex(0), wire->GetVertex(wire->GetNbEdges())}) {
      bool isTouching = false;
      if (end && LiesOnFreeBorder(*end, support, isTouching) && isTouching) continue;
      // The loop goes on after a fault to collect the others. The two lists stay in step, so a
      // wire with two bad ends is listed twice; a missing end clears the result but isn't listed.
      isDisconnecting = 0;
      if (!end) continue;
      faultyCells.Append(end);
      faultyDomains.Append(domain);
    }
  }
  return isDisconnecting;
}
