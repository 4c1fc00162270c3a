#pragma once

#include <cmath>
#include <vector>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDPolyRoughOffsetQuadBox.h"
#include "ZEOQDPolyRoughOffsetUtils.h"

// The data for the steps of the border smoother, and for the solver of its intersections. All vectors and indices count
// from 0; numbers of vertices and triangles are those of the meshes.
//
// A mesh curve (MC) is a polyline on the offset mesh along which the mesh is cut. The surface to keep lies on its left,
// seen from where the normals of the offset mesh point. A curve is closed if its last point is also its first one.

// A point of mesh curves. Points are only added, never removed, so their numbers stay valid.
struct MCPoint {
  ZEOMathPoint position;
  ZEOPolyMeshPointDef place;  // on the offset mesh; always has a triangle
  // The border of the input to which the point belongs; -1 for a crossing of two curves, which belongs to both.
  int border = -1;
  double along = 0;  // length on the border from its first vertex
};
using MeshCurve = std::vector<int>;  // numbers of its points

// A bar of a mesh curve, from point idPt1 to idPt2: the bar number idBar of the curve idMC.
struct MCBar {
  int idMC, idBar;
  int idPt1, idPt2;
};

// A closed line along the free border of the input, with the surface on its left, and the quads that stand on it. It
// passes no vertex twice; where the input touches itself in a vertex, several borders pass.
struct InputBorder {
  std::vector<int> vertices;                       // of the input mesh
  std::vector<double> along;                       // length up to each vertex, and finally that of the whole border
  std::vector<ZEOQDPolyRoughOffsetQuadBox> quads;  // in order; each begins where the previous one ends

  // Returns the bar that contains the position `length` on the border, by the index of its start.
  int FindBar(double length) const;
  // Returns the shorter way around between two positions on the border; negative if it leads against the border's
  // direction.
  double GetWay(double from, double to) const { return std::remainder(to - from, along.back()); }
  // Returns the position on the border that is reached by such a way.
  double GetEndOfWay(double from, double distance) const;
};

// A piece of the offset mesh, connected by bars.
struct OffsetSubMesh {
  ZEORef<ZEOIPolyMesh> mesh;                  // with the numbers of the whole mesh
  std::vector<std::vector<int>> borderLoops;  // vertices of each border, with the surface on the left
  bool isUseful = false;                      // whether it is kept in the result: it is closed, or cut by a mesh curve

  bool IsClosed() const { return borderLoops.empty(); }
};

struct ZEO_OPERATORS_API MeshCurves {
  MeshCurves(const ZEOIPolyMesh& inputMesh, ZEOIPolyMesh& offsetMesh, double offset, const ZEOTolerance& lengths)
      : input(inputMesh), offset(offsetMesh), offsetValue(offset), tolerance(lengths), _OffsetMesh(offsetMesh) {}

  ZEOQDPolyRoughOffsetUtils input, offset;
  double offsetValue;  // positive on the side to which the input's normals point
  ZEOTolerance tolerance;
  double voxelSize = 0;  // of the grid on which the offset was made
  std::vector<InputBorder> borders;
  std::vector<OffsetSubMesh> subMeshes;
  std::vector<MCPoint> points;
  std::vector<MeshCurve> curves;

  // Adds a point between two others that lie in the same triangle, and returns its number, or -1 if they don't. If both
  // belong to the same border, the new point belongs to a position between theirs.
  int AddPointBetween(int a, int b, const ZEOMathPoint& position, int triangle = 0);
  // Appends the points of a short path over the offset mesh between two points, without the two themselves. The added
  // points belong to positions on the border of the first point, up to the distance `wayOnBorder` from it. Returns
  // E_FAIL if the mesh doesn't connect the points.
  HRESULT AppendPath(int from, int to, double wayOnBorder, MeshCurve& path);
  // Appends a point that lies in the same triangle as the last one. Before it, adds points that face the vertices of
  // the border between the two.
  void AppendWithVertices(int point, MeshCurve& curve);
  double GetLength(const MeshCurve& curve) const;
  // Returns the border below the largest part of a curve. Where borders touch, a curve may change from one to the
  // other.
  int FindBorderBelow(const MeshCurve& curve) const;
  // Returns the position on the input's border to which a point belongs.
  ZEOMathPoint GetPlaceOnBorder(const MCPoint& point) const;
  // Finds the pieces of the offset mesh, in the order of their first triangles, with their borders. Closed ones are
  // marked as useful.
  void ExtractBorderLoops();

 private:
  ZEOIPolyMesh& _OffsetMesh;  // the pieces are views of it
};
