/*
 * Measures topology: bounding and oriented boxes, outer points, inner points and whether something
 * is infinite. Most measures share one walk, ForEachCover, which hands over the cells that cover
 * an object and stops when the callback returns false. Boxes and point lists use that stop to fail
 * on infinite cells. Inner points take a separate path that goes down to the first suitable cell.
 * Polyhedral geometry is measured from its mesh or points, exact geometry from parameter ranges.
 */
#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"
#include "ZEOQDModelInterfaces/ZEOOuterPoints.h"

// Boxes and inner points of bodies, domains and cells. Exact cells are points, lines, arcs, planar faces, and
// rectangles on canonical surfaces.

namespace {

// Number of chords that approximate an arc where only points are needed.
constexpr int chordsPerArc = 64;

// The base geometry decides, so a straight curve takes one chord, which is already exact.
int GetNbChords(const ZEOCurve& curve) { return ZEOKVXCast<ZEOLine>(curve.GetBaseGeometry()) ? 1 : chordsPerArc; }

bool IsInfiniteCell(const ZEOCell& cell) {
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    const auto* line = ZEOKVXCast<ZEOLine>(edge->GetGeometry());
    // An unbounded line is cut to finite length only by two vertices; with one or none it still
    // runs to infinity.
    return line && line->IsUnbounded() && !(edge->GetStartVertex() && edge->GetEndVertex());
  }
  const auto* face = ZEOKVXCast<ZEOFace>(&cell);
  const auto* plane = face ? ZEOKVXCast<ZEOPlane>(face->GetGeometry()) : nullptr;
  ZEOSurLimits ofFace, ofPlane;
  // A face without edges takes its limits from its surface, so equal limits mean that nothing cuts
  // the plane down.
  return plane && face->GetLimits(ofFace) == S_OK && plane->GetLimits(ofPlane) == S_OK && ofFace == ofPlane;
}

// Calls `visit` for the cells whose own geometry covers everything in the object: polyhedral faces, and rectangles on
// curved surfaces, include their edges, while planar exact faces are covered by their edges. Stops and returns false as
// soon as `visit` does.
template <class F>
bool ForEachCover(const ZEOTopology& topology, F& visit) {
  if (const auto* cell = ZEOKVXCast<ZEOCell>(&topology)) {
    const ZEOGeometry* geometry = cell->GetGeometry();
    const bool isPlanar = geometry && geometry->GetKind() == ZEOKVXKind::Plane;
    // Edges and vertices with geometry end here too, so an edge is visited without its vertices.
    // The walk keeps no marks: an edge shared by two planar faces is visited twice, and `visit`
    // must tolerate that.
    if (geometry && !isPlanar) return visit(*cell);
    // An infinite plane has no edges to stand for it, so the face itself has to be visited, or it
    // would go unnoticed.
    if (IsInfiniteCell(*cell)) return visit(*cell);
  }
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    for (ZEOCell* bound : domain->GetOrientedCells()) {
      if (!ForEachCover(*bound, visit)) return false;
    }
  } else if (const auto* holder = ZEOKVXCast<ZEOTopObject>(&topology)) {
    for (ZEODomain* held : holder->GetDomains()) {
      if (!ForEachCover(*held, visit)) return false;
    }
  }
  return true;
}

// Finds the range of an edge on its exact curve, in the direction of the curve.
bool GetStretch(const ZEOEdge& edge, const ZEOCurve*& curve, double& low, double& high) {
  ZEOCrvParam start, end;
  curve = ZEOKVXCast<ZEOCurve>(edge.GetGeometry());
  if (!curve || edge.GetParams(start, end) < 0) return false;
  // An edge may run against its curve, so its start can have the larger parameter: start 5 and end
  // 2 give low 2 and high 5.
  low = std::min(start.GetParam(), end.GetParam());
  high = std::max(start.GetParam(), end.GetParam());
  return true;
}

void AddToBox(const ZEOCell& cell, ZEOMathBox& box) {
  if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
    ZEOMathPoint point;
    if (vertex->GetPoint(point) == S_OK) box.Add(point);
  } else if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    const ZEOCurve* curve;
    double low, high;
    if (GetStretch(*edge, curve, low, high)) {
      curve->AddToBox(low, high, box);
    } else if (const ZEOGeoPolyCurve* polyCurve = edge->GetPolyCurve()) {
      ZEOListValZEOMathPoint points;
      polyCurve->GetPoints(&points);
      for (const ZEOMathPoint& point : points) box.Add(point);
    }
  } else if (const auto* face = ZEOKVXCast<ZEOFace>(&cell)) {
    ZEOSurLimits limits;
    if (const ZEOGeoPolySurface* polySurface = face->GetPolySurface()) {
      ZEOMathBox ofMesh;
      polySurface->GetMesh()->GetBoundingBox(ofMesh);
      box.Add(ofMesh);
    } else if (face->GetLimits(limits) == S_OK) {
      // The cast holds because GetLimits returns S_OK only for a face whose geometry is a
      // ZEOSurface.
      static_cast<const ZEOSurface*>(face->GetGeometry())->AddToBox(limits, box);
    }
  }
}

// Collects points on the cells that reach as far out as the cells do.
class OuterPoints {
 public:
  void Add(const ZEOCell& cell) {
    if (const auto* vertex = ZEOKVXCast<ZEOVertex>(&cell)) {
      ZEOMathPoint point;
      if (vertex->GetPoint(point) == S_OK) points.Append(point);
    } else if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
      AddEdge(*edge);
    } else if (const auto* face = ZEOKVXCast<ZEOFace>(&cell)) {
      ZEOSurLimits limits;
      if (const ZEOGeoPolySurface* polySurface = face->GetPolySurface()) {
        ZEOPolyAppendUsedPoints(*polySurface->GetMesh(), points);
      } else if (face->GetLimits(limits) == S_OK) {
        AddSurface(*static_cast<const ZEOSurface*>(face->GetGeometry()), limits);
      }
    }
  }

  ZEOListValZEOMathPoint points;

 private:
  void AddEdge(const ZEOEdge& edge) {
    const ZEOCurve* curve;
    double low, high;
    if (const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve()) {
      ZEOListValZEOMathPoint ofCurve;
      polyCurve->GetPoints(&ofCurve);
      points.Append(ofCurve);
    } else if (GetStretch(edge, curve, low, high)) {
      const int count = GetNbChords(*curve);
      // Both ends are included, so a line gives 2 points and an arc 65, evenly spaced in the
      // parameter.
      for (int k = 0; k <= count; ++k) points.Append(curve->PointAt(low + k * (high - low) / count));
    }
  }

  void AddSurface(const ZEOSurface& surface, const ZEOSurLimits& limits) {
    // Both borders of the rectangle are included in each direction, which makes a grid of 65 by 65
    // points.
    for (int i = 0; i <= chordsPerArc; ++i) {
      for (int j = 0; j <= chordsPerArc; ++j) {
        const double u = limits.umin + i * (limits.umax - limits.umin) / chordsPerArc;
        const double v = limits.vmin + j * (limits.vmax - limits.vmin) / chordsPerArc;
        ZEOMathPoint point;
        if (surface.EvalPoint(ZEOSurParam(u, v, &surface), point) == S_OK) points.Append(point);
      }
    }
  }
};

HRESULT GetPointInMesh(const ZEOIPolyMesh& mesh, ZEOMathPoint& point) {
  const ZEOPolyMeshView view = mesh.GetView();
  double largest = 0;
  for (int k = 0; k < view.count; ++k) {
    const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
    const ZEOMathPoint* position = view.position;
    // This is the square of twice the area, which orders triangles as the area does and needs no
    // root. Legs of 3 and 4 at a right angle give 144 for an area of 6.
    const double area = ((position[b] - position[a]) ^ (position[c] - position[a])).SquareNorm();
    // Triangles without area never pass, so a mesh made only of them fails and leaves the point as
    // it was. The centroid taken below lies inside its triangle, and so on the mesh.
    if (area <= largest) continue;
    largest = area;
    point = 1.0 / 3.0 * position[a] + 1.0 / 3.0 * position[b] + 1.0 / 3.0 * position[c];
  }
  return largest > 0 ? S_OK : E_FAIL;
}

// Returns the middle of the longest segment inside the face on a horizontal line, halfway across the widest gap between
// heights of outline points.
HRESULT GetPointInPlanarFace(const ZEOFace& face, const ZEOMathPlane& plane, ZEOMathPoint& point) {
  std::vector<std::pair<ZEOMathPoint2D, ZEOMathPoint2D>> outline;
  std::vector<double> heights;
  for (const ZEOCell* edge : face.GetCells(1)) {
    const ZEOCurve* curve;
    double low, high;
    // One edge without an exact curve makes the outline incomplete, and the crossings could no
    // longer be paired.
    if (!GetStretch(*static_cast<const ZEOEdge*>(edge), curve, low, high)) return E_FAIL;
    ZEOMathPoint2D last;
    const int count = GetNbChords(*curve);
    for (int k = 0; k <= count; ++k) {
      const ZEOMathPoint2D next = plane.Project(curve->PointAt(low + k * (high - low) / count));
      // The first point of an edge only starts its chain; segments begin with the second.
      if (k > 0) outline.emplace_back(last, next);
      heights.push_back(next.GetY());
      last = next;
    }
  }
  std::sort(heights.begin(), heights.end());
  double height = 0, widest = 0;
  // A line halfway across a gap touches no outline point, so it cuts each segment cleanly or
  // misses it. Sorted heights 0, 0, 1, 1, 4, 4 have their widest gap from 1 to 4 and give height
  // 2.5.
  for (std::size_t k = 1; k < heights.size(); ++k) {
    if (heights[k] - heights[k - 1] <= widest) continue;
    widest = heights[k] - heights[k - 1];
    height = 0.5 * (heights[k] + heights[k - 1]);
  }
  std::vector<double> crossings;
  for (const auto& [from, to] : outline) {
    // Skipping segments with both ends on the same side also drops horizontal ones, so the
    // division below never has a zero divisor. From (0, 0) to (4, 2) at height 0.5, the crossing
    // is at x = 0.5 / 2 * 4 = 1.
    if ((from.GetY() < height) == (to.GetY() < height)) continue;
    crossings.push_back(from.GetX() + (height - from.GetY()) / (to.GetY() - from.GetY()) * (to.GetX() - from.GetX()));
  }
  std::sort(crossings.begin(), crossings.end());
  double longest = 0;
  // Along the line, crossings alternately enter and leave the face, so the step of 2 skips holes
  // and notches. Crossings 0, 2, 5, 10 give the inner segments 0 to 2 and 5 to 10; the second is
  // longer and its middle is 7.5.
  for (std::size_t k = 1; k < crossings.size(); k += 2) {
    if (crossings[k] - crossings[k - 1] <= longest) continue;
    longest = crossings[k] - crossings[k - 1];
    plane.EvalPoint(0.5 * (crossings[k] + crossings[k - 1]), height, point);
  }
  return longest > 0 ? S_OK : E_FAIL;
}

HRESULT GetPointInFace(const ZEOFace& face, ZEOMathPoint& point) {
  if (const ZEOGeoPolySurface* polySurface = face.GetPolySurface()) {
    return GetPointInMesh(*polySurface->GetMesh(), point);
  }
  const auto* surface = ZEOKVXCast<ZEOSurface>(face.GetGeometry());
  const auto* plane = ZEOKVXCast<ZEOPlane>(surface);
  // A plane that is infinite has no outline to cut, so it goes on to the middle of its parameter
  // limits, as curved surfaces do.
  if (plane && !IsInfiniteCell(face)) return GetPointInPlanarFace(face, plane->GetPlane(), point);
  ZEOSurLimits limits;
  if (!surface || face.GetLimits(limits) < 0) return E_FAIL;
  const ZEOSurParam middle(0.5 * (limits.umin + limits.umax), 0.5 * (limits.vmin + limits.vmax), surface);
  return surface->EvalPoint(middle, point);
}

HRESULT GetPointInEdge(const ZEOEdge& edge, ZEOMathPoint& point) {
  if (const ZEOGeoPolyCurve* polyCurve = edge.GetPolyCurve()) {
    // Halving the length finds the middle even if the points of the curve are unevenly spaced.
    return polyCurve->EvalPoint(polyCurve->ParamAtLength(0.5 * polyCurve->GetLength()), point);
  }
  const ZEOCurve* curve;
  double low, high;
  if (!GetStretch(edge, curve, low, high)) return E_FAIL;
  point = curve->PointAt(0.5 * (low + high));
  return S_OK;
}

}  // namespace

unsigned char ZEOTopology::IsInfinite() const {
  auto isFinite = [](const ZEOCell& cell) { return !IsInfiniteCell(cell); };
  // The walk stops at the first infinite cell, and its false result is turned round here.
  return !ForEachCover(*this, isFinite);
}

HRESULT ZEOTopology::GetBoundingBox(ZEOMathBox& box) const {
  ZEOMathBox whole;
  auto add = [&whole](const ZEOCell& cell) {
    if (IsInfiniteCell(cell)) return false;
    AddToBox(cell, whole);
    return true;
  };
  if (!ForEachCover(*this, add)) return E_FAIL;
  // The caller's box is written only now, so it stays untouched on an infinite object. An object
  // without any extent gives an empty box and S_FALSE.
  box = whole;
  return box.IsEmpty() ? S_FALSE : S_OK;
}

// Boxes of meshes that can still be edited aren't kept: the shell isn't notified when a mesh changes.
ZEOShell::Boxes ZEOShell::GetBoxesOfFaces() const {
  if (_boxes) return _boxes;
  const auto boxes = std::make_shared<std::vector<ZEOMathBox>>(GetNbCells());
  // One exact face or one editable mesh is enough to have the boxes computed anew on each call. A
  // shell without faces keeps its empty list.
  bool areFixed = true;
  int i = 0;
  for (const ZEOFace* face : GetOrientedCells<ZEOFace>()) {
    // The boxes follow the order of the faces in this loop, and a face whose box can't be computed
    // still takes up its position.
    face->GetBoundingBox((*boxes)[i++]);
    const ZEOGeoPolySurface* surface = face->GetPolySurface();
    areFixed = areFixed && surface && !surface->GetMesh()->IsEditable();
  }
  if (areFixed) _boxes = boxes;
  return boxes;
}

unsigned char ZEOTopology::HasOrientedBox(int) const {
  ZEOMathBox box;
  // S_FALSE must count as no here, since an empty object has no points from which GetOrientedBox
  // could build a box.
  return GetBoundingBox(box) == S_OK;
}

HRESULT ZEOTopology::GetOrientedBox(ZEOMathOBB& box) const {
  ZEOListValZEOMathPoint points;
  if (ZEOGetOuterPoints(*this, points) < 0 || points.Size() == 0) return E_FAIL;
  box = ZEOMathOBB(points.Data(), points.Size());
  return S_OK;
}

HRESULT ZEOGetOuterPoints(const ZEOTopology& topology, ZEOListValZEOMathPoint& points) {
  // Cleared at the start, so a failure leaves an empty list and not the caller's old points.
  points.RemoveAll();
  OuterPoints outer;
  auto add = [&outer](const ZEOCell& cell) {
    if (IsInfiniteCell(cell)) return false;
    outer.Add(cell);
    return true;
  };
  if (!ForEachCover(topology, add)) return E_FAIL;
  points = std::move(outer.points);
  return S_OK;
}

HRESULT ZEOTopology::GetInnerPoint(ZEOMathPoint& point) const {
  if (const auto* vertex = ZEOKVXCast<ZEOVertex>(this)) return vertex->GetPoint(point);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(this)) return GetPointInEdge(*edge, point);
  if (const auto* face = ZEOKVXCast<ZEOFace>(this)) return GetPointInFace(*face, point);
  // A volume is answered by the center of its box, without a search through its shells.
  if (GetKind() == ZEOKVXKind::Volume) {
    ZEOMathBox box;
    return GetBoundingBox(box) == S_OK ? box.GetBoxCenter(point) : E_FAIL;
  }
  const auto* holder = ZEOKVXCast<ZEOBody>(this);
  const ZEODomain* domain = holder ? holder->GetDomain(1) : ZEOKVXCast<ZEODomain>(this);
  // Bodies and domains pass the question to their first cell, which may pass it on, until one of
  // the cases above answers. An empty body or domain fails.
  return domain && domain->GetNbCells() > 0 ? domain->GetCell(1)->GetInnerPoint(point) : E_FAIL;
}
