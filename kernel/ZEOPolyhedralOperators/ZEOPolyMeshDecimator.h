#pragma once

#include <array>
#include <functional>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

// Triangle meshes that hang together in common points, for ZEOPolyMeshDecimator. All numbers count from 0.
//
// Faces have vertices of their own; where they meet, these are one point. A vertex belongs to one face, and on a seam a
// point has two vertices of the same one.
struct ZEOPolyMeshComplex {
  std::vector<ZEOMathPoint> position;      // Of each point.
  std::vector<char> isFixed;               // Points that stay.
  std::vector<int> pointOf;                // Of each vertex.
  std::vector<std::array<int, 3>> corner;  // Vertices of each triangle; the first is -1 once the triangle has gone.
  std::vector<int> face;                   // Of each triangle.
  std::vector<std::vector<int>> edges;     // Points along each edge of the faces; a closed one repeats its first point.

  const ZEOMathPoint& PlaceOf(int vertex) const { return position[pointOf[vertex]]; }
};

// Thins out meshes: points move onto neighbours, on an edge along the edge, as long as the old mesh stays near the new
// one. Points never move elsewhere.
//
// First the edges choose the points that they keep: from each one the longest bar that all old points are near to. Then
// all others go, in the order of their quadric error (Garland and Heckbert). Each triangle answers for the old vertices
// that lie nearest to it; a point may go when the new triangles around its neighbour can answer for all of them, and
// for the old bars between them.
class ZEO_KERNEL_API ZEOPolyMeshDecimator {
 public:
  ZEOPolyMeshDecimator(double faceDeviation, double edgeDeviation)
      : _faceDeviation(faceDeviation), _edgeDeviation(edgeDeviation) {}
  // By how much the old bars in the place of a new one on an edge may turn in all.
  void SetEdgeBarAngleLimiter(double maxAngle) { _maxAngle = maxAngle; }

  // New triangles are no lower than that, or than the lowest one that they replace: no needles.
  void SetLeastHeight(double height) { _leastHeight = height; }

  // For a mesh of which the vertices are exact, the bars between them aren't: only the vertices must stay near the new
  // mesh. The caller's check has to see that no triangle strays between them.
  void SetVerticesOnly() { _isForVerticesOnly = true; }

  // Asked now and then. After a no the run ends early: the mesh is sound, but has more triangles than it needs.
  void SetContinues(std::function<bool()> continues) { _continues = std::move(continues); }

  // Must a triangle of the thinned mesh not stay as it is? Asked about each new one, by many threads.
  using TriangleCheck = std::function<bool(const ZEOPolyMeshComplex& thinned, int triangle)>;
  // Finds triangles that are too near to others. Asked when all can stay by themselves, and about the final mesh.
  using MeshCheck = std::function<std::vector<int>(const ZEOPolyMeshComplex& thinned)>;

  // What made unwanted triangles is taken back, and their surroundings are thinned out in another way, until there are
  // none, or only such as were there at first.
  void Run(ZEOPolyMeshComplex& mesh, const TriangleCheck& isUnwanted, const MeshCheck& findTooNear) const;

 private:
  double _faceDeviation, _edgeDeviation;
  double _maxAngle = -1;  // Below 0 there is no limit.
  double _leastHeight = 0;
  bool _isForVerticesOnly = false;
  std::function<bool()> _continues;
};
