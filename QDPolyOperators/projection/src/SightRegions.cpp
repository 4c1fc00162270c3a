#include "SightRegions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

namespace {

constexpr double MaxAngle = ZEOMathSharpAngle;  // accuracy of the normals of a mesh

bool AreParallel(const ZEOMathVector& one, const ZEOMathVector& other) {
  return std::fabs(one * other) >= std::cos(MaxAngle);
}
bool ArePerpendicular(const ZEOMathVector& one, const ZEOMathVector& other) {
  return std::fabs(one * other) <= std::sin(MaxAngle);
}

// Returns the normals of a face's triangles, with their areas as lengths, or the bars of an edge.
std::vector<ZEOMathVector> GetDirections(const ZEOCell& cell, const ZEOBVHTree& tree, const std::vector<int>& places) {
  std::vector<ZEOMathVector> found;
  for (const int place : places) {
    const auto& [kind, index, owner, support, p] = tree.GetElement(place);
    if (cell.GetDimension() == 1 && kind == ZEOBVHTree::Bar) found.push_back(p[1] - p[0]);
    if (cell.GetDimension() == 2 && kind == ZEOBVHTree::Triangle) found.push_back((p[1] - p[0]) ^ (p[2] - p[0]));
  }
  return found;
}

ZEOMathBox GetBox(std::span<const ZEOMathPoint> points) {
  ZEOMathBox box;
  for (const ZEOMathPoint& point : points) box.Add(point);
  return box;
}

// Divides a cell into the surroundings of each corner of its triangles or bars. Each part is given by points whose
// convex hull contains it; together, the parts cover the cell.
ZEOMathPointMap<std::vector<ZEOMathPoint>> GetParts(const ZEOCell& cell, const ZEOBVHTree& tree) {
  ZEOMathPointMap<std::vector<ZEOMathPoint>> parts;
  for (int place = 0; place < tree.GetNbElements(); ++place) {
    const auto& [kind, index, owner, support, p] = tree.GetElement(place);
    if (kind != cell.GetDimension()) continue;
    const ZEOMathPoint middle = p[0] + ((p[1] - p[0]) + (p[2] - p[0])) / 3;
    for (const ZEOMathPoint& corner : p) {
      std::vector<ZEOMathPoint>& part = parts[corner];
      part.push_back(middle);
      for (const ZEOMathPoint& other : p) part.push_back(corner + 0.5 * (other - corner));
    }
  }
  return parts;
}

}  // namespace

bool Sights::Contains(const ZEOMathDirection& direction) const {
  return std::ranges::any_of(normals, [&](const auto& normal) { return AreParallel(normal, direction); }) ||
         std::ranges::any_of(tangents, [&](const auto& tangent) { return ArePerpendicular(tangent, direction); });
}

SightRegion SightRegions::GetOfFaceWithBorder(const ZEOFace& face) const {
  constexpr int FewTriangles = 16;
  const SightRegion everywhere({}, 0, 0, 0);  // without planes, it contains all points
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  if (!surface || surface->GetMesh()->GetNbTriangles() > FewTriangles) return everywhere;
  std::vector<ZEOMathPoint> points;
  std::vector<ZEOMathVector> normals;
  ZEOMathVector sum;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    const std::array<int, 3> corners = mesh.GetVertices(mesh.GetTriangleId(k));
    const auto [a, b, c] = corners;
    normals.push_back((mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]));
    sum = sum + normals.back();
    for (const int corner : corners) {
      points.push_back(mesh.position[corner]);
      ZEOMathVector normal;
      if (surface->GetMesh()->GetVertexNormal(corner, normal) >= 0) normals.push_back(normal);
    }
  }
  if (!(sum.SquareNorm() > 0)) return everywhere;

  const ZEOMathPlane plane(points[0], sum);
  double bend = 0, radius = 0;
  for (const ZEOMathVector& normal : normals) {
    if (!(normal.SquareNorm() > 0)) return everywhere;
    bend = std::max(bend, (normal ^ plane.GetNormal()).Norm() / normal.Norm());
  }
  for (const ZEOMathPoint& point : points) radius = std::max(radius, point.DistanceTo(points[0]));
  SightRegion region(points[0], radius, 2 * _Tolerance.GetResolution(),
                     GetShare(_Tolerance.EpsilonForLengthTest()) + std::sin(MaxAngle) + bend);
  for (const ZEOMathVector& across : {plane.GetFirstDirection(), plane.GetSecondDirection()}) {
    double reach = 0;
    for (const ZEOMathPoint& point : points) reach = std::max(reach, std::abs((point - points[0]) * across));
    region.AddPlanes(across, reach);
  }
  return region;
}

std::vector<SightRegion> SightRegions::GetOfVertex(const ZEOMathPoint& vertex, const Sights& sights) const {
  const double margin = 2 * _Tolerance.GetResolution();
  std::vector<SightRegion> found{SightRegion(vertex, 0, margin, 0)};  // a point at the vertex needs no direction
  for (const ZEOMathVector& axis : {ZEOMathI, ZEOMathJ, ZEOMathK}) found.back().AddPlanes(axis, 0);
  for (const ZEOMathDirection& normal : sights.normals) {
    const ZEOMathPlane plane(vertex, normal);
    found.emplace_back(vertex, 0, margin, std::sin(MaxAngle));
    found.back().AddPlanes(plane.GetFirstDirection(), 0);
    found.back().AddPlanes(plane.GetSecondDirection(), 0);
  }
  for (const ZEOMathDirection& tangent : sights.tangents) {
    found.emplace_back(vertex, 0, margin, std::sin(MaxAngle));
    found.back().AddPlanes(tangent, 0);
  }
  return found;
}

// Nearly all points may see a strongly curved cell as a whole, but only few of them see the surroundings of any one
// corner. As long as there aren't too many corners, checking each is faster than measuring the points.
std::vector<SightRegion> SightRegions::GetOfCell(const ZEOCell& cell, const ZEOBVHTree& tree, int nbPoints) const {
  constexpr double SmallShare = 0.1;
  constexpr int MaxNbElements = 1000;
  std::vector<ZEOMathPoint> all;
  for (int place = 0; place < tree.GetNbElements(); ++place) {
    for (const ZEOMathPoint& point : tree.GetElement(place).p) all.push_back(point);
  }
  const SightRegion whole = GetRegion(cell, tree, all);
  const int limit = std::min(MaxNbElements, nbPoints);
  if (whole.GetShare() < SmallShare || tree.GetNbElements() > limit) return {whole};
  std::vector<SightRegion> found;
  for (const auto& [corner, part] : GetParts(cell, tree)) found.push_back(GetRegion(cell, tree, part));
  return found;
}

double SightRegions::GetShare(double unevenness) const {
  return 2 * (4 * unevenness / _Tolerance.GetResolution());  // doubled, to be safe
}

// Computes the region for a part of a cell. For a point beside a flat cell, the nearest position is on its border.
// Positions farther inside than the resolution r are only nearest to points that lie beside the cell by less than a
// fraction of their distance. That fraction is limited by 4 e / r, where e is the unevenness of the cell, and by the
// sine of the largest angle between the cell's directions and their mean. For a part of the cell, only what lies within
// r of it counts.
SightRegion SightRegions::GetRegion(const ZEOCell& cell, const ZEOBVHTree& tree,
                                    const std::vector<ZEOMathPoint>& part) const {
  const ZEOMathBox box = GetBox(part);
  std::vector<int> around;
  for (int place = 0; place < tree.GetNbElements(); ++place) {
    if (box.IsIntersecting(GetBox(tree.GetElement(place).p), _Tolerance.GetResolution())) around.push_back(place);
  }

  const std::vector<ZEOMathVector> directions = GetDirections(cell, tree, around);
  ZEOMathVector sum;
  for (const ZEOMathVector& direction : directions) sum = sum + direction;
  const ZEOMathPoint centre = part[0];
  const ZEOMathPlane plane(centre, sum.SquareNorm() > 0 ? sum : ZEOMathVector(0, 0, 1));
  double bend = 0;
  for (const ZEOMathVector& direction : directions) {
    const bool isAlong = direction * plane.GetNormal() > 0;
    bend = std::max(bend, isAlong ? (direction ^ plane.GetNormal()).Norm() / direction.Norm() : 1.0);
  }

  std::vector<ZEOMathVector> extent{plane.GetNormal()};
  if (cell.GetDimension() == 2) extent = {plane.GetFirstDirection(), plane.GetSecondDirection()};
  std::vector<double> reach(extent.size());
  double radius = 0, unevenness = 0;
  for (const ZEOMathPoint& point : part) {
    radius = std::max(radius, (point - centre).Norm());
    for (std::size_t k = 0; k < extent.size(); ++k) {
      reach[k] = std::max(reach[k], std::abs((point - centre) * extent[k]));
    }
  }
  for (const int place : around) {
    for (const ZEOMathPoint& point : tree.GetElement(place).p) {
      ZEOMathVector rest = point - centre;
      for (const ZEOMathVector& direction : extent) rest = rest - (rest * direction) * direction;
      unevenness = std::max(unevenness, rest.Norm());
    }
  }

  SightRegion region(centre, radius, 2 * _Tolerance.GetResolution(),
                     GetShare(_Tolerance.EpsilonForLengthTest()) + std::min(GetShare(unevenness), bend));
  for (std::size_t k = 0; k < extent.size(); ++k) region.AddPlanes(extent[k], reach[k]);
  return region;
}

// Normals may change along a bar, or jump at its ends.
std::vector<SightRegion> SightRegions::GetOfEdge(const ZEOQDPolyBodyEdgeNeighborhood& neighborhood,
                                                 const ZEOBVHTree& tree) {
  std::vector<SightRegion> found;
  for (int place = 0; place < tree.GetNbElements(); ++place) {
    const ZEOBVHTree::Element& bar = tree.GetElement(place);
    if (bar.kind != ZEOBVHTree::Bar) continue;
    const ZEOMathVector half = 0.5 * (bar.p[1] - bar.p[0]);
    const ZEOMathPoint centre = bar.p[0] + half;
    for (const ZEOFace* face : neighborhood.GetBoundedFaces()) {
      ZEOMathDirection normal, atEnd;
      double share = std::sin(MaxAngle);
      bool isKnown = _Evaluation.EvalNormalOnFace(*face, *neighborhood.GetEdge(), centre, normal) >= 0;
      for (const ZEOMathPoint& end : {bar.p[0], bar.p[1]}) {
        isKnown = isKnown && _Evaluation.EvalNormalOnFace(*face, *neighborhood.GetEdge(), end, atEnd) >= 0;
        share = std::max(share, std::sin(MaxAngle) + (atEnd - normal).Norm());
      }
      found.emplace_back(centre, half.Norm(), 2 * _Tolerance.GetResolution(), share);
      if (!isKnown) continue;  // without planes, it contains all points
      const ZEOMathPlane plane(centre, normal);
      for (const ZEOMathVector& across : {plane.GetFirstDirection(), plane.GetSecondDirection()}) {
        found.back().AddPlanes(across, std::abs(half * across));
      }
    }
  }
  return found;
}
