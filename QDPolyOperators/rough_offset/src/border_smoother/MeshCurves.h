#pragma once

#include <cmath>
#include <vector>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDPolyRoughOffsetQuadBox.h"
#include "ZEOQDPolyRoughOffsetUtils.h"

// What the steps of the border smoother and the solver of its intersections work on. All vectors and all numbers into
// them count from 0; numbers of vertices and triangles are those of the meshes.
//
// A mesh curve (MC) is a polyline on the offset mesh along which that is cut. The surface to keep lies on its left,
// seen from where the normals of the offset mesh point. It is closed when its last point is its first one again.

// A point of mesh curves. Points are only added, so their numbers stay good.
struct MCPoint {
  ZEOMathPoint position;
  ZEOPolyMeshPointDef place;  // On the offset mesh. Always names a triangle.
  // Where on the input's border it comes from; border -1 for a crossing of two curves, which comes from both.
  int border = -1;
  double along = 0;  // Length on the border from its first vertex.
};
using MeshCurve = std::vector<int>;  // Numbers of its points.

// One bar of a mesh curve, from point idPt1 to idPt2: the idBar-th of curve idMC.
struct MCBar {
  int idMC, idBar;
  int idPt1, idPt2;
};

// A closed line along the free border of the input, with the surface on its left, and what stands on it. It passes no
// vertex twice; where the input touches itself in a vertex, several borders pass there.
struct InputBorder {
  std::vector<int> vertices;  // Of the input mesh.
  std::vector<double> along;  // Length up to each of them, and that of the whole border at the end.
  std::vector<ZEOQDPolyRoughOffsetQuadBox> quads;  // In order; each begins where the one before ends.

  // The bar at a length along it, by the position of its start.
  int FindBar(double length) const;
  // Between two lengths along it, the shorter way round: below 0 against its direction.
  double GetWay(double from, double to) const { return std::remainder(to - from, along.back()); }
  // The length along it behind such a way.
  double GetEndOfWay(double from, double way) const;
};

// A piece of the offset mesh that hangs together over bars.
struct OffsetSubMesh {
  ZEORef<ZEOIPolyMesh> mesh;                  // With the numbers of the whole.
  std::vector<std::vector<int>> borderLoops;  // The vertices of each, with the surface on the left.
  bool isUseful = false;                      // Stays in the result: closed, or cut by a mesh curve.

  bool IsClosed() const { return borderLoops.empty(); }
};

struct ZEO_OPERATORS_API MeshCurves {
  MeshCurves(const ZEOIPolyMesh& inputMesh, ZEOIPolyMesh& offsetMesh, double offset, const ZEOTolerance& lengths)
      : input(inputMesh), offset(offsetMesh), offsetValue(offset), tolerance(lengths), _OffsetMesh(offsetMesh) {}

  ZEOQDPolyRoughOffsetUtils input, offset;
  double offsetValue;  // Above 0 on the side to which the input's normals point.
  ZEOTolerance tolerance;
  double voxelSize = 0;  // Of the grid on which the offset was made.
  std::vector<InputBorder> borders;
  std::vector<OffsetSubMesh> subMeshes;
  std::vector<MCPoint> points;
  std::vector<MeshCurve> curves;

  // Adds a point between two others that lie in one triangle and answers its number, -1 when they don't. It comes from
  // between them on the border, too, when both come from the same one.
  int AddPointBetween(int a, int b, const ZEOMathPoint& position, int triangle = 0);
  // Appends the points of a short way over the offset mesh from one point to another one, without both. They come from
  // a way along the border of the first one. E_FAIL when the mesh doesn't connect them.
  HRESULT AppendPath(int from, int to, double wayOnBorder, MeshCurve& path);
  // Appends a point that lies in one triangle with the last one, and before it what faces the vertices of the border
  // between them.
  void AppendWithVertices(int point, MeshCurve& way);
  double GetLength(const MeshCurve& curve) const;
  // Above which most of a curve runs: where borders touch, curves may go over from one to the other.
  int FindBorderBelow(const MeshCurve& curve) const;
  // The place on the input that a point comes from.
  ZEOMathPoint GetPlaceOnBorder(const MCPoint& point) const;
  // Finds the pieces of the offset mesh, in the order of their first triangles, with their border loops. Those that are
  // closed are useful.
  void ExtractBorderLoops();

 private:
  ZEOIPolyMesh& _OffsetMesh;  // Its pieces are views on it.
};
