#pragma once

#include <array>
#include <functional>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// Triangle meshes connected through common points, for `ZEOPolyMeshDecimator`. All numbers are counted from 0.
//
// Each face has its own vertices; where faces meet, several vertices refer to the same point. On a seam, a point has
// two vertices of the same face.
struct ZEOPolyMeshComplex {
  std::vector<ZEOMathPoint> position;  // by point
  std::vector<char> isFixed;           // by point: whether it has to stay
  std::vector<int> pointOf;            // by vertex
  // Vertices of each triangle; the first is -1 once the triangle is removed.
  std::vector<std::array<int, 3>> corner;
  std::vector<int> face;                // by triangle
  std::vector<std::vector<int>> edges;  // points along each edge of the faces; a closed edge repeats its first point

  const ZEOMathPoint& PlaceOf(int vertex) const { return position[pointOf[vertex]]; }
};

// Simplifies meshes by collapsing bars: a point is merged into one of its neighbours (for a point on an edge, into one
// along the edge) if the old mesh stays near the new one. Points are never moved to new positions.
//
// First the points to keep on edges are chosen: from each one, the longest bar that is near all old points in between.
// Then the other points are removed in the order of their quadric error (Garland and Heckbert). Each old vertex is
// assigned to the new triangle nearest to it. A point may only be removed if all old vertices assigned to the triangles
// around it, and the old bars between them, are near the new triangles.
class ZEO_KERNEL_API ZEOPolyMeshDecimator {
 public:
  ZEOPolyMeshDecimator(double faceDeviation, double edgeDeviation)
      : _faceDeviation(faceDeviation), _edgeDeviation(edgeDeviation) {}
  // Limits the sum of the angles between those old bars on an edge that are replaced by one new bar.
  void SetEdgeBarAngleLimiter(double maxAngle) { _maxAngle = maxAngle; }

  // New triangles must not be lower than this, or than the lowest one that they replace. Avoids needles.
  void SetLeastHeight(double height) { _leastHeight = height; }

  // For meshes whose vertices are exact, but not the bars between them: only the vertices have to stay near the new
  // mesh. The caller's check must then make sure that triangles don't deviate too much between them.
  void SetVerticesOnly() { _isForVerticesOnly = true; }

  // `continues` is called from time to time. Once it returns false, the run ends early: the mesh is valid, but has more
  // triangles than necessary.
  void SetContinues(std::function<bool()> continues) { _continues = std::move(continues); }

  // Returns whether a triangle of the simplified mesh is unacceptable. Called for each new triangle, by many threads.
  using TriangleCheck = std::function<bool(const ZEOPolyMeshComplex& thinned, int triangle)>;
  // Returns triangles that are too near to others. Called when all triangles are acceptable by themselves, and thus for
  // the final mesh, too.
  using MeshCheck = std::function<std::vector<int>(const ZEOPolyMeshComplex& thinned)>;

  // Collapses that led to unacceptable triangles are undone, and the mesh is simplified in another way there. This is
  // repeated until no such triangles are left, except those that existed from the beginning.
  void Run(ZEOPolyMeshComplex& mesh, const TriangleCheck& isUnwanted, const MeshCheck& findTooNear) const;

 private:
  double _faceDeviation, _edgeDeviation;
  double _maxAngle = -1;  // below 0 there is no limit
  double _leastHeight = 0;
  bool _isForVerticesOnly = false;
  std::function<bool()> _continues;
};
