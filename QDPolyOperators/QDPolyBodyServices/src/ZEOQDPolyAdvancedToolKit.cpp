/*
 * Makes new polyhedral curves, edges and wire bodies from existing ones, computes boxes of
 * transformed bodies, and checks bodies. To run a wire between other vertices, ReadChain checks
 * the edges and puts the new vertices at both ends, CreateEdgeOfPiece cuts the curves of the edges
 * that change, and CompleteWire assembles the result or removes what was made. The cut itself is
 * done by CutCurveBetweenParams, and PutOnPlaneOf keeps a new curve on the plane of the one it
 * replaces. The box methods extend the box they are given and don't reset it, so one box can
 * gather several calls.
 */
#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "WQ2CLAMP/ZEOSystem.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralBodyOperators/ZEOHybClashBodyChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyChecker.h"

ZEOQDPolyAdvancedToolKit::ZEOQDPolyAdvancedToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBasicToolKit(factory, configuration) {}

ZEOQDPolyAdvancedToolKit::~ZEOQDPolyAdvancedToolKit() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Polyhedral curves

ZEOGeoPolyCurve* ZEOQDPolyAdvancedToolKit::CutCurveBetweenParams(ZEOGeoPolyCurve& curve, const ZEOMathPoint& first,
                                                                 const ZEOMathPoint& last,
                                                                 const ZEOCrvParam* firstParam,
                                                                 const ZEOCrvParam* lastParam, int* nbRemoved) const {
  if (nbRemoved) *nbRemoved = 0;
  // Without parameters there is nothing to cut: the curve itself is returned, and the two points
  // aren't looked at. Otherwise the result is a new curve from `first` to `last` through the
  // points in between.
  if (!firstParam && !lastParam) return &curve;
  ZEOCrvParam start, end;
  if (curve.GetEndParams(start, end) < 0) return nullptr;
  if (firstParam) start = *firstParam;
  if (lastParam) end = *lastParam;

  // Only the bars in between are looked at: a long curve may be cut into many pieces.
  ZEOListValZEOMathPoint kept{first};
  // The points before the arc of the start lie before the cut, so they are skipped and counted at
  // once. With the start in arc 5, points 2, 3 and 4 count as 3 removed, and point 5 is the first
  // one compared. Point 1 is never counted, as `first` takes its place.
  const int firstInner = std::max(2, start.GetArcNumber());
  if (nbRemoved) *nbRemoved = firstInner - 2;
  for (int i = firstInner; i < curve.GetNbPoints(); ++i) {
    ZEOCrvParam param;
    curve.GetPointParam(i, param);
    // A point just behind the cut is dropped too; otherwise the new curve would begin with a bar
    // of almost no length.
    if (firstParam && param.GetParam() < start.GetParam() + _LargeEpsgForLengthTest) {
      if (nbRemoved) ++*nbRemoved;
      continue;
    }
    // This relies on parameters that ascend along the curve. The points dropped at this end aren't
    // counted in `nbRemoved`, which covers the start only.
    if (lastParam && param.GetParam() > end.GetParam() - _LargeEpsgForLengthTest) break;
    ZEOMathPoint point;
    curve.EvalPoint(param, point);
    kept.Append(point);
  }
  kept.Append(last);

  // Uses the curve's own tangent, unless the new curve ends at another point.
  const auto getTangent = [&](const ZEOCrvParam& param, const ZEOMathPoint& at, const ZEOMathVector& alongBar) {
    ZEOMathPoint point;
    ZEOMathDirection tangent;
    const bool isOnCurve = curve.EvalPoint(param, point) == S_OK &&
                           point.SquareDistanceTo(at) <= _Tolerance->SquareLargeResolutionForLengthTest();
    return isOnCurve && curve.EvalTangent(param, tangent) == S_OK ? tangent : ZEOMathDirection(alongBar);
  };
  const int nbPoints = kept.Size();
  // `kept` holds at least `first` and `last`, so both bars exist even if no inner point remains.
  const ZEOMathDirection startTangent = getTangent(start, first, kept[2] - kept[1]);
  const ZEOMathDirection endTangent = getTangent(end, last, kept[nbPoints] - kept[nbPoints - 1]);
  return CreateCurveInPlaceOf(curve, kept, startTangent, endTangent);
}

ZEOGeoPolyCurve* ZEOQDPolyAdvancedToolKit::CreateCurveInPlaceOf(const ZEOGeoPolyCurve& replaced,
                                                                const ZEOListValZEOMathPoint& points,
                                                                const ZEOMathVector& startTangent,
                                                                const ZEOMathVector& endTangent) const {
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  return PutOnPlaneOf(replaced, *_GeoPolyFactory.CreateCurve(*line, startTangent, endTangent));
}

// Returns the curve unchanged if the replaced one isn't on a plane. Otherwise makes a curve on the
// same planar support, with the points projected to its plane, so that an edge doesn't lose its
// plane when its curve is replaced.
ZEOGeoPolyCurve* ZEOQDPolyAdvancedToolKit::PutOnPlaneOf(const ZEOGeoPolyCurve& replaced, ZEOGeoPolyCurve& curve) const {
  const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(&replaced);
  if (!onPlane) return &curve;
  ZEOSurface* planar = nullptr;
  ZEOPlane* plane = nullptr;
  onPlane->GetSupports(planar, plane);
  return plane ? ProjectCurveOnPlane(curve, *planar, plane->GetPlane()) : &curve;
}

ZEOGeoPolyCurve* ZEOQDPolyAdvancedToolKit::ProjectCurveOnPlane(ZEOGeoPolyCurve& curve, ZEOSurface& planar,
                                                               const ZEOMathPlane& plane) const {
  ZEOListValZEOMathPoint points;
  curve.GetPoints(&points);
  ZEOListValZEOMathPoint2D uv;
  for (const ZEOMathPoint& point : points) uv.Append(plane.Project(point));
  return _GeoPolyFactory.CreateCurveOnPlane(curve, planar, uv);
}

// Copies the positions without converting them, so they must mean the same on `mesh` as on the
// mesh of `curve`. The caller gets the reference to the copy; after a failure it is released here.
// Reversed, a curve of 4 positions is read as 4, 3, 2, 1.
ZEOIPolyMeshCurve* ZEOQDPolyAdvancedToolKit::ClonePolyCurveOnMesh(const ZEOIPolyMeshCurve& curve, ZEOIPolyMesh& mesh,
                                                                  unsigned char reverse) {
  const int count = curve.GetNbVertices();
  ZEORef<ZEOPolyMeshCurve> clone(ZEOPolyMeshCurve::New(&mesh));
  for (int i = 1; i <= count; ++i) {
    ZEOPolyMeshPointDef place;
    if (curve.GetMeshPoint(reverse ? count + 1 - i : i, place) < 0 || clone->Append(place) < 0) return nullptr;
  }
  return clone.Detach();
}

ZEOPolySurfaceVertexLine* ZEOQDPolyAdvancedToolKit::ClonePolyCurveOnMesh(const ZEOPolySurfaceVertexLine& line,
                                                                         ZEOIPolyMesh& mesh, unsigned char reverse) {
  const int count = line.GetNbVertices();
  ZEORef<ZEOPolySurfaceVertexLine> clone(ZEOPolySurfaceVertexLine::New(&mesh));
  for (int i = 1; i <= count; ++i) {
    if (clone->Append(line.GetVertexId(reverse ? count + 1 - i : i)) < 0) return nullptr;
  }
  return clone.Detach();
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires between other vertices

bool ZEOQDPolyAdvancedToolKit::ChainEdge::KeepsVertices() const {
  return vertices[0] == edge->GetStartVertex() && vertices[1] == edge->GetEndVertex();
}

// Checks that the edges follow each other and gets each one with the vertices it is to have. Only
// the entry of the first edge and the exit of the last are replaced; a single edge gets both new
// vertices.
HRESULT ZEOQDPolyAdvancedToolKit::ReadChain(const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations,
                                            ZEOVertex* const vertices[2], std::vector<ChainEdge>& chain) {
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(vertices[0]) || !ZEOTopTools::IsAKVXPolyhedralTopology(vertices[1])) {
    return E_FAIL;
  }
  if (edges.Size() == 0 || orientations.Size() < edges.Size()) return E_FAIL;
  const ZEOVertex* end = nullptr;
  for (int i = 1; i <= edges.Size(); ++i) {
    ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(edges[i]);
    if (!edge || !edge->GetPolyCurve()) return E_FAIL;
    ChainEdge link{edge, {edge->GetStartVertex(), edge->GetEndVertex()}};
    // The vertices are in the direction of the edge. An edge used with -1 is entered at its end,
    // so its entry is 1 and its exit is 0.
    const int entry = orientations[i] < 1 ? 1 : 0, exit = 1 - entry;
    if (i > 1 && link.vertices[entry] != end) return E_FAIL;
    // Taken before the new vertices are set, so that neighbours are compared by the vertices they
    // have in the input.
    end = link.vertices[exit];
    if (i == 1) link.vertices[entry] = vertices[0];
    if (i == edges.Size()) link.vertices[exit] = vertices[1];
    chain.push_back(link);
  }
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::CompleteWire(const std::vector<ChainEdge>& chain, const ZEOListPtrZEOEdge& made,
                                               const ZEORawCollint& orientations, ZEOBody*& body,
                                               ZEOListPtrZEOCell* cells) const {
  // A null in `made` stands for an edge that couldn't be made. The new edges are then removed,
  // while edges taken over from the input stay.
  if (made.Locate(nullptr)) {
    for (int i = 1; i <= made.Size(); ++i) {
      if (!made[i] || made[i] == chain[i - 1].edge) continue;
      // The vertices belong to the caller, so they stay. A curve that another edge uses stays, too.
      ZEOGeometry* curve = made[i]->GetGeometry();
      _GeoPolyFactory.Remove(made[i], 0);
      _GeoPolyFactory.Remove(curve);
    }
    return E_FAIL;
  }
  ZEOWire* wire = _GeoPolyFactory.CreateWire();
  for (int i = 1; i <= made.Size(); ++i) wire->AddCell(*made[i], orientations[i] < 1 ? -1 : 1);
  // The wire is added to the caller's body if there is one.
  if (!body) body = _GeoPolyFactory.CreateBody();
  if (cells) cells->Append(made);
  return body->AddDomain(*wire);
}

namespace {

// Gets the parameter at which an edge is cut. Leaves it unchanged if the point isn't inside an edge. Returns false if
// the point is on another edge.
bool TakeParamOfPoint(ZEOQDPolyCellPoint* point, const ZEOEdge& edge, ZEOCrvParam& param) {
  return !point || !point->SafeCastToEdgePoint() || point->GetEdgePointSupport(param) == &edge;
}

}  // namespace

// Edges that keep both vertices are used as they are, or made anew on the same curve if
// `duplicate` is set. Only edges with a new vertex are cut, and only for them do the points
// matter. An edge that fails is stored as null instead of ending the loop, so that CompleteWire
// can clean up in one place.
HRESULT ZEOQDPolyAdvancedToolKit::BuildWireBodyBetweenPolyVertices(
    const ZEOListPtrZEOCell& edges, const ZEORawCollint& orientations, ZEOVertex* const vertices[2],
    ZEOQDPolyCellPoint* const points[2], unsigned char duplicate, ZEOBody*& body, ZEOListPtrZEOCell* cells) const {
  if (cells) cells->RemoveAll();
  std::vector<ChainEdge> chain;
  if (ReadChain(edges, orientations, vertices, chain) < 0) return E_FAIL;
  ZEOListPtrZEOEdge made;
  for (int i = 1; i <= edges.Size(); ++i) {
    const ChainEdge& link = chain[i - 1];
    short orientation = 1;
    ZEOGeoPolyCurve* curve = link.edge->GetPolyCurve(&orientation);
    if (!link.KeepsVertices()) {
      ZEOCrvParam params[2];
      link.edge->GetParams(params[0], params[1]);
      // The parameters are in the direction of the edge, but the points are in that of the wire.
      // For a single edge used with -1, points[0] sets params[1], and points[1] sets params[0].
      const int entry = orientations[i] < 1 ? 1 : 0, exit = 1 - entry;
      ZEOQDPolyCellPoint* first = points && i == 1 ? points[0] : nullptr;
      ZEOQDPolyCellPoint* last = points && i == edges.Size() ? points[1] : nullptr;
      const bool canBeCut =
          TakeParamOfPoint(first, *link.edge, params[entry]) && TakeParamOfPoint(last, *link.edge, params[exit]);
      made.Append(canBeCut ? CreateEdgeOfPiece(*link.edge, link.vertices, params) : nullptr);
    } else if (duplicate) {
      made.Append(CreateEdge(*link.vertices[0], *link.vertices[1], *curve, orientation));
    } else {
      made.Append(link.edge);
    }
  }
  return CompleteWire(chain, made, orientations, body, cells);
}

// The wire needs two ends, so a closed one gives null. A null entry in `vertices` keeps the wire's
// own vertex at that end. Edges aren't duplicated here: those whose vertices don't change are
// shared with `wireBody`.
ZEOBody* ZEOQDPolyAdvancedToolKit::ClonePolyWireBodyWithSpecVertices(const ZEOBody& wireBody,
                                                                     ZEOVertex* const vertices[2]) const {
  const ZEOWire* wire = wireBody.GetNbDomains() == 1 ? ZEOKVXCast<ZEOWire>(wireBody.GetDomain(1)) : nullptr;
  ZEOVertex* ends[2];
  if (!wire || wire->GetExtremities(ends[0], ends[1]) != 2) return nullptr;
  for (int i = 0; i < 2; ++i) {
    if (vertices[i]) ends[i] = vertices[i];
  }
  ZEOQDPolyOrientedCells edges;
  edges.Append(*wire);
  ZEOBody* clone = nullptr;
  BuildWireBodyBetweenPolyVertices(edges.cells, edges.orientations, ends, nullptr, 0, clone);
  return clone;
}

ZEOEdge* ZEOQDPolyAdvancedToolKit::DuplicateEdgeBetweenPolyVertices(const ZEOEdge& edge,
                                                                    ZEOVertex* const vertices[2]) const {
  short orientation = 1;
  ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation);
  const ZEOVertex *start = edge.GetStartVertex(), *end = edge.GetEndVertex();
  if (!curve || !start || !end || !vertices[0] || !vertices[1]) return nullptr;
  // If the vertices have the same point geometry as the old ones, the curve still fits and is
  // shared. Otherwise it is rebuilt over the whole range of the edge, so that it ends at the new
  // points.
  if (vertices[0]->GetGeometry() == start->GetGeometry() && vertices[1]->GetGeometry() == end->GetGeometry()) {
    return CreateEdge(*vertices[0], *vertices[1], *curve, orientation);
  }
  ZEOCrvParam params[2];
  edge.GetParams(params[0], params[1]);
  return CreateEdgeOfPiece(edge, vertices, params);
}

// The points run along the edge's curve, not along the edge: with orientation -1, they begin at
// its end vertex. The edge must have a polyhedral curve.
ZEOEdge* ZEOQDPolyAdvancedToolKit::CreateEdgeThroughPoints(const ZEOEdge& edge,
                                                           const ZEOListValZEOMathPoint& points) const {
  short orientation = 1;
  const ZEOGeoPolyCurve& replaced = *edge.GetPolyCurve(&orientation);
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine(points));
  ZEOGeoPolyCurve* curve = PutOnPlaneOf(replaced, *_GeoPolyFactory.CreateCurve(*line));
  return CreateEdge(*edge.GetStartVertex(), *edge.GetEndVertex(), *curve, orientation);
}

ZEOEdge* ZEOQDPolyAdvancedToolKit::CreateEdgeOfPiece(const ZEOEdge& edge, ZEOVertex* const vertices[2],
                                                     const ZEOCrvParam params[2], int* nbRemoved) const {
  short orientation = 1;
  ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation);
  ZEOMathPoint points[2];
  if (!curve || vertices[0]->GetPoint(points[0]) < 0 || vertices[1]->GetPoint(points[1]) < 0) return nullptr;
  // The vertices and parameters are in the direction of the edge, but the cut needs that of the
  // curve. With orientation -1, `first` is 1 and `last` is 0: the piece runs from vertices[1] to
  // vertices[0], and the new edge uses it with the same orientation.
  const int first = orientation == 1 ? 0 : 1, last = 1 - first;
  ZEOGeoPolyCurve* piece =
      CutCurveBetweenParams(*curve, points[first], points[last], &params[first], &params[last], nbRemoved);
  return piece ? CreateEdge(*vertices[0], *vertices[1], *piece, orientation) : nullptr;
}

// Changes the edges in place. An edge that has no curve or is too far away is left as it is and
// the loop goes on, so other edges may have been updated even if the result is E_FAIL. S_FALSE
// means that there was nothing to do. Without `maxDistance`, any distance is accepted.
HRESULT ZEOQDPolyAdvancedToolKit::UpdateBodyEdgesOnReferencePlane(ZEOBody& body, const ZEOSurface& reference,
                                                                  const double* maxDistance) const {
  const ZEOPlane* plane = ZEOKVXCast<ZEOPlane>(reference.GetBaseGeometry());
  if (!plane || !ZEOTopTools::IsAKVXPolyhedralTopology(&body)) return E_FAIL;
  const ZEOListPtrZEOCell edges = body.GetCells(1);
  int nbUpdated = 0, nbFailed = 0;
  for (ZEOCell* cell : edges) {
    ZEOEdge& edge = static_cast<ZEOEdge&>(*cell);
    short orientation = 1;
    ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation);
    if (const auto* onPlane = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(curve)) {
      ZEOSurface* planar = nullptr;
      ZEOPlane* support = nullptr;
      onPlane->GetSupports(planar, support);
      if (planar == &reference || support == &reference) continue;
      // Starts from the 3D curve below the old curve on a plane, so that such curves don't pile up
      // on each other.
      curve = onPlane->GetReferenceCurve3D();
    }
    ZEOListValZEOMathPoint points;
    if (curve) curve->GetPoints(&points);
    bool isNear = points.Size() > 0;
    for (const ZEOMathPoint& point : points) {
      if (maxDistance && std::fabs(plane->GetPlane().GetSignedDistance(point)) > *maxDistance) isNear = false;
    }
    if (!isNear) {
      ++nbFailed;
      continue;
    }
    edge.SetGeometry(ProjectCurveOnPlane(*curve, const_cast<ZEOSurface&>(reference), plane->GetPlane()), orientation);
    ++nbUpdated;
  }
  return nbFailed > 0 ? E_FAIL : nbUpdated > 0 ? S_OK : S_FALSE;
}

// ---------------------------------------------------------------------------------------------------------------------
// Boxes

HRESULT ZEOQDPolyAdvancedToolKit::UpdateBoxTransfoAABB(const ZEOMathBox& added,
                                                       const ZEOMathTransformation& transformation,
                                                       ZEOMathBox& box) const {
  ZEOListValZEOMathPoint corners;
  if (added.GetCorners(corners) < 0) return S_FALSE;
  // The box around the transformed corners holds the content but can be too wide. A square of side
  // 1 turned by 45 degrees gives a width of 1.41, though a circle of diameter 1 inside it needs
  // only 1.
  for (const ZEOMathPoint& corner : corners) box.Add(transformation * corner);
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::ComputeEdgeTransfoAABB(const ZEOEdge& edge,
                                                         const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                                         unsigned char exact) const {
  ZEOMathBox ownBox;
  // The edge's own box is quick but can make the result wider. With `exact`, or if there is no
  // such box, each point of the curve is transformed instead. This is tight, because a polyline is
  // straight between its points.
  if (!exact && edge.GetBoundingBox(ownBox) >= 0) return UpdateBoxTransfoAABB(ownBox, transformation, box);
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  if (!curve) return E_FAIL;
  ZEOListValZEOMathPoint points;
  curve->GetPoints(&points);
  for (const ZEOMathPoint& point : points) box.Add(transformation * point);
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::ComputeWireTransfoAABB(const ZEODomain& wire,
                                                         const ZEOMathTransformation& transformation,
                                                         ZEOMathBox& box) const {
  for (const ZEOCell* cell : wire.GetOrientedCells()) {
    const auto* edge = ZEOKVXCast<ZEOEdge>(cell);
    if (!edge || ComputeEdgeTransfoAABB(*edge, transformation, box, 1) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::ComputeShellTransfoAABB(const ZEODomain& shell,
                                                          const ZEOMathTransformation& transformation,
                                                          ZEOMathBox& box) const {
  for (ZEOCell* bound : shell.GetOrientedCells()) {
    const ZEOFace& face = static_cast<const ZEOFace&>(*bound);
    const ZEOGeoPolySurface* surface = face.GetPolySurface();
    ZEOMathBox boxOfMesh;
    // Transforms the mesh itself for a tight box. A face whose mesh gives no box falls back to the
    // corners of its oriented box, which can be wider.
    if (surface && ZEOPolyGetAABB(*surface->GetPolySurface(), &transformation, boxOfMesh) >= 0) {
      box.Add(boxOfMesh);
      continue;
    }
    ZEOMathOBB orientedBox;
    ZEOListValZEOMathPoint corners;
    if (face.GetOrientedBox(orientedBox) < 0 || orientedBox.GetCorners(corners) < 0) return E_FAIL;
    for (const ZEOMathPoint& corner : corners) box.Add(transformation * corner);
  }
  return S_OK;
}

HRESULT ZEOQDPolyAdvancedToolKit::ComputeBodyTransfoAABB(const ZEOBody& body,
                                                         const ZEOMathTransformation& transformation, ZEOMathBox& box,
                                                         unsigned char exact) const {
  ZEOMathBox ownBox;
  if (!exact && body.GetBoundingBox(ownBox) >= 0) return UpdateBoxTransfoAABB(ownBox, transformation, box);

  // The vertices are added besides the shells and wires, as a body can have vertices that belong
  // to neither.
  ZEOListPtrZEODomain shells, wires;
  ZEOListPtrZEOCell cells;
  body.GetDomains(shells, 2);
  body.GetDomains(wires, 1);
  body.GetCells(cells, 0);
  for (const ZEODomain* shell : shells) {
    if (ComputeShellTransfoAABB(*shell, transformation, box) < 0) return E_FAIL;
  }
  for (const ZEODomain* wire : wires) {
    if (ComputeWireTransfoAABB(*wire, transformation, box) < 0) return E_FAIL;
  }
  for (const ZEOCell* vertex : cells) {
    ZEOMathPoint point;
    if (static_cast<const ZEOVertex*>(vertex)->GetPoint(point) < 0) return E_FAIL;
    box.Add(transformation * point);
  }
  return cells.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyAdvancedToolKit::ComputeBodyAABBVsPlane(const ZEOBody& body, const ZEOMathPlane& plane,
                                                         ZEOMathBox& box, ZEOMathTransformation& transformation,
                                                         int& axis) const {
  transformation = ZEOMathTransformation(plane.GetAxis(), ZEOMathOIJK);
  axis = 0;
  int nbAxes = 0;
  for (int i = 0; i < 3; ++i) {
    if (std::fabs(plane.GetNormal().GetCoord(i)) < ZEOGetDefaultTolerance().EpsgForRelativeTest()) continue;
    axis = i + 1;
    ++nbAxes;
  }
  // Exactly one coordinate above the tolerance means that the normal runs along a coordinate axis.
  // The normal (0, 0, -1) gives axis 3, without its sign, while (0.6, 0, 0.8) has two such
  // coordinates and gives 0.
  if (nbAxes != 1) axis = 0;
  // If the normal runs along a coordinate axis, the body's own box has the same extent along it
  // after the transformation, so the quick way is enough. Within the plane, the box can still be
  // wider if the plane's own directions are turned. A tilted plane needs the exact way.
  return ComputeBodyTransfoAABB(body, transformation, box, axis == 0);
}

// ---------------------------------------------------------------------------------------------------------------------
// Checks

unsigned char ZEOQDPolyAdvancedToolKit::IsZEOBodyReady(ZEOBody& body) const {
  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(
      ZEOCreateQDPolyBodyChecker(body.GetContainer(), _SoftwareConfig.Get(), &body));
  // Without a checker, the body counts as ready.
  if (!checker) return 1;
  checker->SetCheckLevel(ZEOQDPolyBodyChecker::IsZEOBodyReady);
  checker->Run();
  return checker->IsBodyValid();
}

// Returns the answer of the clash checker, or that of the full body check if the variable below is
// 1. `groups` and `flags` are read in parallel and need `nbGroups` entries each.
unsigned char ZEOQDPolyAdvancedToolKit::IsSelfIntersecting(ZEOBody& body, unsigned char contacts, int nbGroups,
                                                           const ZEOListPtrZEOCell* groups,
                                                           const unsigned char* flags) const {
  constexpr const char* name = "ZEOQDPolyAdvancedToolKit::IsSelfIntersecting";
  const auto toText = [](unsigned char answer) { return answer ? "TRUE" : "FALSE"; };
  ZEOCGATimer timer;
  if (ZEOQDPolyVars::qdpolytracesactive > 0) timer.Start();
  unsigned char isIntersecting = 0;
  const std::unique_ptr<ZEOHybClashBodyChecker> checker(ZEOCreateHybClashBodyChecker(&body, _SoftwareConfig.Get()));
  for (int i = 0; checker && i < nbGroups; ++i) checker->AddCellGroup(groups[i], flags[i]);
  // Faces that can't be checked, such as exact ones, count as valid.
  if (checker && checker->Run(contacts, isIntersecting) < 0) isIntersecting = 0;
  timer.Stop();
  const double time = timer.GetCPUTime();

  // The full check gets only the body, so `contacts` and the groups have no effect on it. Both
  // answers and times are traced for comparison, then the full answer replaces the other: a body
  // that isn't ready counts as intersecting.
  if (ZEOQDPolyVariables::ZEOQDPolyAdvancedToolKit_IsSelfIntersecting_ICBR == 1) {
    timer.Reset();
    timer.Start();
    const unsigned char isNotReady = !IsZEOBodyReady(body);
    timer.Stop();
    const double fullTime = timer.GetCPUTime();
    QDPOLYTRA("%s full %s cpu %f auto %s cpu %f nlist %d compare %s perf %f\n", name, toText(isNotReady), fullTime,
              toText(isIntersecting), time, nbGroups, isNotReady == isIntersecting ? "SAME" : "DIFF", fullTime - time);
    isIntersecting = isNotReady;
  } else {
    QDPOLYTRA("%s auto %s cpu %f nlist %d\n", name, toText(isIntersecting), time, nbGroups);
  }
  QDPOLYTRA("%s returning %s\n", name, toText(isIntersecting));
  return isIntersecting;
}
