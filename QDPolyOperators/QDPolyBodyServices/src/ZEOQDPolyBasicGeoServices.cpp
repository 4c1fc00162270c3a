/*
 * Decides whether a topology is, within a tolerance, a point, a line, a plane or a solid, and
 * finds that point, line or plane. Single polyhedral cells of simple shape are answered from their
 * geometry; the rest is reduced to outer points and their oriented box, whose sides longer than
 * the tolerance are counted. The RetrieveEquivalent methods each ask for one dimension. Separate
 * from this, a medial axis or median plane can be taken from a given box, and a topology can be
 * tested against a given plane.
 */
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOOuterPoints.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

ZEOMathPoint GetCenter(const ZEOMathOBB& box) {
  ZEOMathPoint centre;
  box.GetCenter(centre);
  return centre;
}

void SetAlongAxis(const ZEOMathOBB& box, int axis, ZEOMathLine& line) {
  // Half the side to either way, so the line is as long as the box: a half length of 5 gives a
  // line from -5 to 5 around the centre.
  const ZEOMathVector half = box.GetHalfLength(axis) * box.GetAxis(axis);
  line.Set(GetCenter(box) - half, GetCenter(box) + half);
}

void SetAcrossAxis(const ZEOMathOBB& box, int axis, ZEOMathPlane& plane) {
  // Taking the other axes in cyclic order, such as 0 and 1 for axis 2, makes the plane's normal
  // point along `axis` if the box axes are right-handed.
  plane.SetVectors(GetCenter(box), box.GetAxis((axis + 1) % 3), box.GetAxis((axis + 2) % 3));
}

// Returns the only longest axis, or with `sign` -1 the only shortest one. Returns -1 if there are several.
int FindSingleAxis(const ZEOMathOBB& box, int sign, double tolerance) {
  int single = -1;
  for (int axis = 0; axis < 3; ++axis) {
    bool isExceeded = false;
    for (const int other : {(axis + 1) % 3, (axis + 2) % 3}) {
      // Compares full side lengths, hence the factor 2. Take sides of 10, 9.95 and 3 with sign 1:
      // at a tolerance of 0.1 neither of the first two is exceeded, so the result is -1, while at
      // 0.01 only axis 0 is left.
      const double excess = 2 * (box.GetHalfLength(other) - box.GetHalfLength(axis));
      isExceeded = isExceeded || sign * excess > tolerance;
    }
    if (isExceeded) continue;
    if (single >= 0) return -1;
    single = axis;
  }
  return single;
}

// Returns the cell itself, or the only cell of the body, with its orientation there. Returns null if there are several.
const ZEOCell* GetSingleCell(const ZEOTopology& topology, short& orientation) {
  orientation = 1;
  if (const ZEOCell* cell = ZEOKVXCast<ZEOCell>(&topology)) return cell;
  const ZEOBody* body = ZEOKVXCast<ZEOBody>(&topology);
  // Domains and cells count from 1. The body must have exactly one domain with exactly one cell;
  // otherwise the caller works with the whole topology.
  const ZEODomain* domain = body && body->GetNbDomains() == 1 ? body->GetDomain(1) : nullptr;
  return domain && domain->GetNbCells() == 1 ? domain->GetCell(1, &orientation) : nullptr;
}

// Returns the dimension of a polyhedral point, straight edge or planar face, which is known without any box. Returns -1
// for other cells.
int GetDimensionOfGeometry(const ZEOCell& cell, short orientation, ZEOMathPoint* point, ZEOMathLine* line,
                           ZEOMathPlane* plane) {
  // The outputs are written only together with a result of 0, 1 or 2, so after -1 the caller can
  // still fill them from a box. The tolerance plays no part, so a straight edge has dimension 1
  // however short it is.
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&cell)) return -1;
  if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
    ZEOMathPoint position;
    if (vertex->GetPoint(position) < 0) return -1;
    if (point) *point = position;
    return 0;
  }
  short onGeometry = ZEOOrientationUnknown;
  const ZEOGeometry* geometry = cell.GetGeometry(&onGeometry);
  if (const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) {
    ZEOListValZEOMathPoint points;
    // A polyline with more than two points may still be straight, but that is left to the box.
    if (curve->GetPoints(&points) != 2) return -1;
    // Makes the line run in the direction in which the cell is used. If the edge is against its
    // curve (-1) and used with 1, the points are swapped; if both are -1, they stay.
    if (onGeometry != orientation) points.Reverse();
    if (line) line->Set(points[1], points[2]);
    return 1;
  }
  // The base geometry is examined because a face may have a mesh that itself lies on a plane.
  const ZEOPlane* support = geometry ? ZEOKVXCast<ZEOPlane>(geometry->GetBaseGeometry()) : nullptr;
  if (!support) return -1;
  if (plane) *plane = support->GetPlane();
  return 2;
}

bool IsNear(const ZEOMathPlane& plane, const ZEOMathPoint& point, double tolerance) {
  return std::fabs(plane.GetSignedDistance(point)) <= tolerance;
}

bool IsCellOnPlane(const ZEOCell& cell, double tolerance, const ZEOMathPlane& plane) {
  // Only a point measured too far away gives false. A cell that isn't polyhedral or a vertex
  // without a position is not measured and gives true.
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&cell)) return true;
  if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
    ZEOMathPoint point;
    return vertex->GetPoint(point) < 0 || IsNear(plane, point, tolerance);
  }
  if (const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(cell.GetGeometry())) {
    ZEOListValZEOMathPoint points;
    curve->GetPoints(&points);
    // The distance to a plane varies linearly along a bar or over a triangle, so it is largest at
    // a corner. Checking the corners is therefore enough.
    for (const ZEOMathPoint& point : points) {
      if (!IsNear(plane, point, tolerance)) return false;
    }
  }
  if (const auto* surface = ZEOKVXCast<ZEOGeoPolySurface>(cell.GetGeometry())) {
    const ZEOPolyMeshView view = surface->GetMesh()->GetView();
    for (int k = 0; k < view.count; ++k) {
      for (const int vertex : view.GetVertices(view.GetTriangleId(k))) {
        if (!IsNear(plane, view.position[vertex], tolerance)) return false;
      }
    }
  }
  return true;
}

// Returns whether some tetrahedron between these points is thicker than `thickness` in all directions. Then every box
// around them is, too, and the smallest box, which takes long to find, isn't needed.
bool AreThickerThan(double thickness, const ZEOListValZEOMathPoint& points) {
  // Equal distances keep the earlier point, and the point is returned by value. If all points
  // coincide, this gives points[1].
  const auto findFarthest = [&](auto&& getDistance) {
    const ZEOMathPoint* farthest = &points[1];
    double largest = getDistance(points[1]);
    for (const ZEOMathPoint& point : points) {
      const double distance = getDistance(point);
      if (distance <= largest) continue;
      farthest = &point;
      largest = distance;
    }
    return *farthest;
  };
  const auto findFarthestFrom = [&](const ZEOMathPoint& from) {
    return findFarthest([&](const ZEOMathPoint& point) { return from.SquareDistanceTo(point); });
  };
  // Builds a large tetrahedron greedily: a far pair, the point farthest from their line, then the
  // point farthest from that plane. It needn't be the thickest one, so a result of false proves
  // nothing and the box decides.
  const ZEOMathPoint a = findFarthestFrom(points[1]), b = findFarthestFrom(a);
  const ZEOMathPoint c = findFarthest([&](const ZEOMathPoint& p) { return ((b - a) ^ (p - a)).SquareNorm(); });
  const ZEOMathVector across = (b - a) ^ (c - a);
  const ZEOMathPoint d = findFarthest([&](const ZEOMathPoint& p) { return std::fabs(across * (p - a)); });
  // A tetrahedron is thinnest perpendicular to a side, or to two opposite edges.
  double largest = 0;
  for (const ZEOMathVector& area : {across, (b - a) ^ (d - a), (c - a) ^ (d - a), (c - b) ^ (d - b), (b - a) ^ (d - c),
                                    (c - a) ^ (d - b), (d - a) ^ (c - b)}) {
    largest = std::max(largest, area.Norm());
  }
  // The left side is six times the volume; divided by the largest area it gives the smallest
  // width. For corners at 0 and at 1 on the three axes, this is 1 / 1.732 = 0.577, so a thickness
  // of 0.5 passes (1 > 0.875) and 0.6 doesn't. Flat sets have volume 0 and fail. The factor 1.01
  // leaves close cases to the box.
  return std::fabs(across * (d - a)) > 1.01 * thickness * largest;
}

}  // namespace

// Returns -1 for an undefined box and otherwise the number of sides longer than the tolerance.
// Only the output that matches the dimension is written.
int ZEOQDPolyBasicGeoServices::ComputeMinimalBoxDimension(ZEOSoftwareConfiguration*, const ZEOMathOBB& box,
                                                          double tolerance, ZEOMathPoint* point, ZEOMathLine* line,
                                                          ZEOMathPlane* plane) {
  if (!box.IsDefined()) return -1;
  int dimension = 0, longAxis = 0, shortAxis = 0;
  for (int axis = 2; axis >= 0; --axis) {
    // With sides of 10, 4 and 0.001 and a tolerance of 0.01, two are long and shortAxis is 2, so
    // the plane spans axes 0 and 1. The remembered axis is used only where it is the only one of
    // its kind.
    const bool isLong = 2 * box.GetHalfLength(axis) > tolerance;
    (isLong ? longAxis : shortAxis) = axis;
    if (isLong) ++dimension;
  }
  if (dimension == 0 && point) *point = GetCenter(box);
  if (dimension == 1 && line) SetAlongAxis(box, longAxis, *line);
  if (dimension == 2 && plane) SetAcrossAxis(box, shortAxis, *plane);
  return dimension;
}

int ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration,
                                                              const ZEOTopology& topology, double tolerance,
                                                              ZEOMathPoint* point, ZEOMathLine* line,
                                                              ZEOMathPlane* plane, ZEOMathOBB* box) {
  short orientation = 1;
  if (const ZEOCell* cell = GetSingleCell(topology, orientation)) {
    // Tried first because it gives exact geometry and spares the search for a box. On -1 the outer
    // points are used instead.
    const int dimension = GetDimensionOfGeometry(*cell, orientation, point, line, plane);
    if (dimension >= 0 && box) cell->GetOrientedBox(*box);
    if (dimension >= 0) return dimension;
  }
  ZEOListValZEOMathPoint points;
  if (ZEOGetOuterPoints(topology, points) < 0 || points.Size() == 0) return -1;
  // This shortcut gives no box, so it is taken only if the caller doesn't want one. No other
  // output is lost, since dimension 3 has none.
  if (!box && AreThickerThan(tolerance, points)) return 3;
  const ZEOMathOBB ownBox(points.Data(), points.Size());
  const int dimension = ComputeMinimalBoxDimension(configuration, ownBox, tolerance, point, line, plane);
  // `box` is written only on success, so the caller's box survives a failure.
  if (dimension >= 0 && box) *box = ownBox;
  return dimension;
}

int ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(ZEOSoftwareConfiguration* configuration,
                                                              const ZEOListPtrZEOCell& cells,
                                                              const ZEORawCollint& orientations, double tolerance,
                                                              ZEOMathPoint* point, ZEOMathLine* line,
                                                              ZEOMathPlane* plane, ZEOMathOBB* box) {
  // An empty list or a null first cell has no dimension.
  if (!cells.Get(1)) return -1;
  // A single cell needs no temporary body. Its entry in `orientations` isn't used, so a line
  // follows the cell's own direction.
  if (cells.Size() == 1) {
    return ComputeMinimalTopoBoxDimension(configuration, *cells[1], tolerance, point, line, plane, box);
  }
  // The temporary body must live until the evaluation below has returned, as the topology passed
  // there belongs to it.
  const ZEOQDPolyTemporaryBody body(cells, &orientations, configuration);
  if (!body.Get()) return -1;
  return ComputeMinimalTopoBoxDimension(configuration, *body.Get(), tolerance, point, line, plane, box);
}

unsigned char ZEOQDPolyBasicGeoServices::RetrieveEquivalentPoint(ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOTopology& topology, double tolerance,
                                                                 ZEOMathPoint& point) {
  // `point` is written only if the dimension is 0, so it is unchanged when this returns 0. The
  // line and plane variants below work likewise.
  return ComputeMinimalTopoBoxDimension(configuration, topology, tolerance, &point, nullptr, nullptr) == 0;
}

unsigned char ZEOQDPolyBasicGeoServices::RetrieveEquivalentLine(ZEOSoftwareConfiguration* configuration,
                                                                const ZEOTopology& topology, double tolerance,
                                                                ZEOMathLine& line) {
  return ComputeMinimalTopoBoxDimension(configuration, topology, tolerance, nullptr, &line, nullptr) == 1;
}

unsigned char ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(ZEOSoftwareConfiguration* configuration,
                                                                 const ZEOTopology& topology, double tolerance,
                                                                 ZEOMathPlane& plane) {
  return ComputeMinimalTopoBoxDimension(configuration, topology, tolerance, nullptr, nullptr, &plane) == 2;
}

unsigned char ZEOQDPolyBasicGeoServices::ComputeMedialAxis(ZEOSoftwareConfiguration*, const ZEOMathOBB& box,
                                                           double tolerance, ZEOMathLine& line) {
  // No axis is found if two sides are longest within the tolerance, as in a cube, or if the box is
  // undefined. Then `line` is left alone.
  const int longest = box.IsDefined() ? FindSingleAxis(box, 1, tolerance) : -1;
  if (longest >= 0) SetAlongAxis(box, longest, line);
  return longest >= 0;
}

unsigned char ZEOQDPolyBasicGeoServices::ComputeMedianPlane(ZEOSoftwareConfiguration*, const ZEOMathOBB& box,
                                                            double tolerance, ZEOMathPlane& plane) {
  const int shortest = box.IsDefined() ? FindSingleAxis(box, -1, tolerance) : -1;
  if (shortest >= 0) SetAcrossAxis(box, shortest, plane);
  return shortest >= 0;
}

unsigned char ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(ZEOSoftwareConfiguration*, const ZEOTopology& topology,
                                                           double tolerance, const ZEOMathPlane& plane) {
  short dimension = topology.GetDimension();
  unsigned char isHomogeneous = 1;
  if (const auto* body = ZEOKVXCast<ZEOBody>(&topology)) body->GetHighestDimension(dimension, isHomogeneous);
  // Of the domains only shells and wires are accepted. Bodies must have cells of one dimension, at
  // most 2, because only cells of the highest dimension are examined below.
  const bool isOtherDomain =
      ZEOKVXCast<ZEODomain>(&topology) && !ZEOKVXCast<ZEOShell>(&topology) && !ZEOKVXCast<ZEOWire>(&topology);
  if (dimension < 0 || dimension > 2 || !isHomogeneous || isOtherDomain) return 0;
  const ZEOListPtrZEOCell cells = topology.GetCells(dimension);
  for (const ZEOCell* cell : cells) {
    if (!IsCellOnPlane(*cell, tolerance, plane)) return 0;
  }
  // A topology without cells is not on the plane, although no cell contradicted it.
  return cells.Size() > 0;
}
