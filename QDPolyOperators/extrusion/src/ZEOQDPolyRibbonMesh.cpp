#include "ZEOQDPolyRibbonMesh.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "ZEOPolygonalTools/ZEOPolyOutline2D.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOPolyhedralOperators/ZEOPolyStripCutter.h"

namespace {

using Line = std::span<const ZEOMathPoint>;
using Triangles = std::vector<std::array<int, 3>>;  // Corners count from 0.

// The points, and the border around them: along the first line, and back along the second one.
struct Outline {
  Outline(Line first, Line second) : points(first.begin(), first.end()) {
    points.insert(points.end(), second.begin(), second.end());
    for (std::size_t k = 0; k < first.size(); ++k) border.push_back(static_cast<int>(k));
    for (std::size_t k = points.size(); k > first.size(); --k) border.push_back(static_cast<int>(k) - 1);
  }

  // Newell's normal: its length is twice the area.
  ZEOMathVector GetNormal() const {
    ZEOMathVector normal;
    for (std::size_t k = 1; k + 1 < border.size(); ++k) {
      normal = normal + ((points[border[k]] - points[border[0]]) ^ (points[border[k + 1]] - points[border[0]]));
    }
    return normal;
  }

  std::vector<ZEOMathPoint> points;
  std::vector<int> border;
};

std::optional<ZEOMathPlane> FindPlane(const Outline& outline, double tolerance) {
  const ZEOMathVector normal = outline.GetNormal();
  if (normal.Norm() <= tolerance * tolerance) return std::nullopt;
  const ZEOMathPlane plane(outline.points[0], normal);
  const auto isOnPlane = [&](const ZEOMathPoint& p) { return std::fabs(plane.GetSignedDistance(p)) <= tolerance; };
  if (!std::ranges::all_of(outline.points, isOnPlane)) return std::nullopt;
  return plane;
}

// No when the outline crosses itself.
bool CutFlatStrip(const Outline& outline, const ZEOMathPlane& plane, Triangles& triangles) {
  ZEOPolyOutline2D flat;
  for (const ZEOMathPoint& point : outline.points) {
    double u = 0, v = 0;
    plane.Project(point, u, v);
    flat.places.emplace_back(u, v);
  }
  for (std::size_t k = 0; k < outline.border.size(); ++k) {
    flat.bars.push_back({outline.border[k], outline.border[(k + 1) % outline.border.size()], true});
  }
  return ZEOPolyTriangulateOutline(flat, triangles);
}

// Corners a and b on the first line, d and c on the second one.
Triangles CutFourPoints(const std::vector<ZEOMathPoint>& points, bool minConvexity, double tolerance) {
  const ZEOMathPoint &a = points[0], &b = points[1], &c = points[3], &d = points[2];
  const auto getNormal = [](const ZEOMathPoint& p, const ZEOMathPoint& q, const ZEOMathPoint& r) {
    return (q - p) ^ (r - q);
  };
  const ZEOMathVector abd = getNormal(a, b, d), dbc = getNormal(d, b, c);
  const ZEOMathVector dac = getNormal(d, a, c), abc = getNormal(a, b, c);
  const double alongBD = abd * dbc, alongAC = dac * abc;
  bool takesAC = alongBD < 0 && alongAC > alongBD;
  if (minConvexity) {
    takesAC =
        (alongBD < 0) != (alongAC < 0) ? alongBD < 0 : dac.Norm() + abc.Norm() - abd.Norm() - dbc.Norm() < -tolerance;
  }
  return takesAC ? Triangles{{0, 1, 3}, {0, 3, 2}} : Triangles{{0, 1, 2}, {2, 1, 3}};
}

// Where a line goes on, the normal stands upright on its tangent.
void SetNormals(ZEOPolyCompactMeshConst& mesh, Line first, Line second, const std::optional<ZEOMathPlane>& plane) {
  if (plane) {
    const int count = static_cast<int>(first.size() + second.size());
    for (int vertex = 1; vertex <= count; ++vertex) mesh.SetVertexNormal(vertex, plane->GetNormal());
    return;
  }
  ZEOPolyMeshNormalComputer::ComputeVertexNormals(&mesh);
  int vertex = 0;
  for (const Line& line : {first, second}) {
    for (std::size_t k = 0; k < line.size(); ++k) {
      ++vertex;
      ZEOMathVector normal;
      if (line.size() < 2 || mesh.GetVertexNormal(vertex, normal) < 0) continue;
      const ZEOMathPoint &before = line[k > 0 ? k - 1 : 0], &behind = line[std::min(k + 1, line.size() - 1)];
      const ZEOMathDirection tangent(behind - before);
      const ZEOMathVector upright = normal - (normal * tangent) * tangent;
      if (upright.Norm() > 0.1) mesh.SetVertexNormal(vertex, ZEOMathDirection(upright));
    }
  }
}

}  // namespace

ZEOQDPolyRibbonMesh ZEOQDPolyCreateRibbonMesh(Line first, Line second, unsigned char minConvexityMode,
                                              double tolerance) {
  if (first.empty() || second.empty() || first.size() + second.size() < 3)
    return {ZEORef<ZEOPolyCompactMeshConst>(), {}};
  const Outline outline(first, second);
  std::optional<ZEOMathPlane> plane = FindPlane(outline, tolerance);
  Triangles triangles;
  if (first.size() == 2 && second.size() == 2) {
    triangles = CutFourPoints(outline.points, minConvexityMode, tolerance);
  } else if (!plane || !CutFlatStrip(outline, *plane, triangles)) {
    triangles = ZEOPolyCutStrip(first, second);
  }

  ZEOQDPolyRibbonMesh result{ZEORef<ZEOPolyCompactMeshConst>(ZEOPolyCompactMeshConst::New()), plane};
  result.mesh->Initialize(1, static_cast<int>(outline.points.size()), static_cast<int>(triangles.size()), 1, 0);
  for (const ZEOMathPoint& point : outline.points) result.mesh->AddVertex(point);
  for (const auto& [a, b, c] : triangles) result.mesh->AddTriangle(a + 1, b + 1, c + 1);
  SetNormals(*result.mesh, first, second, plane);
  result.mesh->Finalize();
  return result;
}
