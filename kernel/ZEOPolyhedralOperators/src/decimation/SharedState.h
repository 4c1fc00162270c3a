#pragma once

#include <array>
#include <span>
#include <vector>

#include "History.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

namespace Decimation {

// A weighted sum of squared distances to planes, as a quadratic form.
struct Quadric {
  double xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0, x = 0, y = 0, z = 0, one = 0;

  void AddPlane(const ZEOMathVector& n, double d, double weight) {
    const double a = n.GetX(), b = n.GetY(), c = n.GetZ();
    xx += weight * a * a, xy += weight * a * b, xz += weight * a * c;
    yy += weight * b * b, yz += weight * b * c, zz += weight * c * c;
    x += weight * a * d, y += weight * b * d, z += weight * c * d, one += weight * d * d;
  }
  void Add(const Quadric& o, int sign = 1) {
    xx += sign * o.xx, xy += sign * o.xy, xz += sign * o.xz, yy += sign * o.yy, yz += sign * o.yz, zz += sign * o.zz;
    x += sign * o.x, y += sign * o.y, z += sign * o.z, one += sign * o.one;
  }
  double Evaluate(const ZEOMathVector& p) const {
    const double a = p.GetX(), b = p.GetY(), c = p.GetZ();
    return a * (a * xx + 2 * (b * xy + c * xz + x)) + b * (b * yy + 2 * (c * yz + y)) + c * (c * zz + 2 * z) + one;
  }
};

// The data used by all collapsers. In one part of the mesh, a collapser only changes triangles whose points all lie in
// this part, their old vertices, and their points.
struct SharedState {
  SharedState(ZEOPolyMeshComplex& complex, double maxDeviation, double height, const std::vector<char>& isKept,
              bool withOldBars);

  void DivideIntoParts();
  // Returns the points that can still be removed: all that may succeed now, or only those that weren't tried yet.
  std::vector<int> FindActivePoints(bool all) const;

  enum class Remedy {
    OtherPoint,     // undoes the last collapse that changed each triangle; its point stays from now on
    HalfDeviation,  // undoes all collapses that changed them, and halves the allowed deviation there
    Nothing         // like `HalfDeviation`, but the restored points stay from now on
  };
  // Undoes collapses that led to these triangles, and all later ones at the same place. All points around them may be
  // tried again. Returns false if there was nothing to undo.
  bool TakeBack(std::span<const int> triangles, Remedy remedy);

  int PointAt(int triangle, int corner) const { return mesh.pointOf[mesh.corner[triangle][corner]]; }
  const ZEOMathPoint& PlaceOf(int vertex) const { return mesh.PlaceOf(vertex); }
  bool IsRemoved(int triangle) const { return mesh.corner[triangle][0] < 0; }

  ZEOPolyMeshComplex& mesh;
  const double deviation, leastHeight;

  // Linked lists of the corners 3t + k at each point, including those of removed triangles.
  std::vector<int> first, next;
  std::vector<int> before, behind;         // for points on an edge, the neighbours along it; otherwise -1
  std::vector<char> isRemovable, hadTurn;  // by point
  std::vector<char> refusals;
  std::vector<char> isSettled;        // points that were rejected, and will be again until a neighbour changes
  std::vector<int> nbJoined;          // by point: how many points were merged into it in the present round
  ZEOMathPoint origin;                // origin of the quadrics, near the mesh to avoid rounding errors
  ZEOPolyRawVector<Quadric> quadric;  // by point
  double lengthWeight = 0;
  ZEOPolyRawVector<ZEOMathVector> normal;  // by triangle: unit normal, or null if it has no area

  // The old vertices: the triangle to which each is assigned, linked lists by triangle, and the distances.
  std::vector<int> triangleOf, firstOld, nextOld;
  std::vector<float> distance;
  std::vector<float> allowance;  // by old vertex: the fraction of the allowed deviation that it may use
  // The old neighbours of vertex v begin at barStart[v]. Empty if the old bars don't count.
  std::vector<int> barStart, bars;

  // The parts. An old vertex belongs to the part of its triangle, or to none (-1) if that lies between parts.
  int nbParts = 0;
  std::vector<int> partOf, ownerOf;

  History history;

  std::vector<int> mark, moveOf;  // temporary data of the collapsers, by point and by old vertex

 private:
  void LinkCorners();
  void LinkEdges();
  void LinkOldVertices();
  void LinkOldBars();
  double FindNormal(int triangle);
  void SumQuadrics();
  void Divide(std::span<int> points);
  void HalveDeviation(std::span<const int> triangles);
  void Undo(const History::Collapse& collapse);
  void FindOwners();
};

}  // namespace Decimation
