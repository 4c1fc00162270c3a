#pragma once

#include <array>
#include <span>
#include <vector>

#include "History.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshDecimator.h"

namespace Decimation {

// The sum of squared distances to planes, as a symmetric form.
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

// What all collapsers share. In a part of the mesh, one of them changes nothing but triangles whose points all lie in
// the part, their old vertices, and their points.
struct SharedState {
  SharedState(ZEOPolyMeshComplex& complex, double maxDeviation, double height, const std::vector<char>& isKept,
              bool withOldBars);

  void DivideIntoParts();
  // The points that are still to go: all that may succeed now, or only those that had no turn yet.
  std::vector<int> FindActivePoints(bool all) const;

  enum class Remedy {
    OtherPoint,     // The last collapse that changed each triangle is taken back, and its point stays from now on.
    HalfDeviation,  // All that ever changed them are taken back, and only half the deviation is left to these places.
    Nothing         // As before, but what was taken back stays.
  };
  // Takes back collapses of unwanted triangles, with what came later at the same place. All points around have a new
  // turn. No when there was nothing to take back.
  bool TakeBack(std::span<const int> triangles, Remedy remedy);

  int PointAt(int triangle, int corner) const { return mesh.pointOf[mesh.corner[triangle][corner]]; }
  const ZEOMathPoint& PlaceOf(int vertex) const { return mesh.PlaceOf(vertex); }
  bool IsGone(int triangle) const { return mesh.corner[triangle][0] < 0; }

  ZEOPolyMeshComplex& mesh;
  const double deviation, leastHeight;

  std::vector<int> first, next;      // Corners 3t + k at each point, as chains, also of triangles that have gone.
  std::vector<int> before, behind;   // On an edge, the neighbours along it; else -1.
  std::vector<char> canGo, hadTurn;  // Of points.
  std::vector<char> refusals;
  std::vector<char> isSettled;        // Points that were refused, and will be until something changes beside them.
  std::vector<int> nbJoined;          // How many points went onto each in the present round.
  ZEOMathPoint origin;                // Of the quadrics: far from the mesh they would be rounded.
  ZEOPolyRawVector<Quadric> quadric;  // Of points.
  double lengthWeight = 0;
  ZEOPolyRawVector<ZEOMathVector> normal;  // Of triangles, of length 1; null without area.

  // Old vertices: the triangle of each, as chains, and how far it is.
  std::vector<int> triangleOf, firstOld, nextOld;
  std::vector<float> distance;
  std::vector<float> allowance;  // The share of the deviation that each old vertex may use.
  // The old neighbours of vertex v stand from barStart[v] on. Empty when the old bars don't count.
  std::vector<int> barStart, bars;

  // The parts. An old vertex belongs to the part of its triangle; between parts it belongs to none, -1.
  int nbParts = 0;
  std::vector<int> partOf, ownerOf;

  History history;

  std::vector<int> mark, moveOf;  // Scratch of the collapsers: for points, and for old vertices.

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
