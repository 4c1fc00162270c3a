#pragma once

#include <memory>
#include <vector>

#include "ZEOMathematics/ZEOMathSetOfPoints.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"
#include "ZEOSysTS/ZEOExport.h"

// The hits of a ray on triangles, nearest first:
//   for (hits->Begin(); !hits->End(); ++*hits) hits->GetPoint();
class ZEO_KERNEL_API ZEOPolyBodyRayCastingIntersection {
 public:
  void Begin() { _position = 0; }
  unsigned char End() const { return _position >= _hits.size(); }
  ZEOPolyBodyRayCastingIntersection& operator++() {
    ++_position;
    return *this;
  }

  // Returns the number of the tree in its set.
  int GetBodyId() const { return _hits[_position].tree; }
  // Returns the number of the triangle in its mesh.
  int GetTriangleIndex() const { return _hits[_position].triangle; }
  const ZEOMathPoint& GetPoint() const { return _hits[_position].point; }

 private:
  friend class ZEOPolyBodyRayCastingOper;
  struct Hit {
    int tree, triangle;
    double distance;
    ZEOMathPoint point;
  };
  std::vector<Hit> _hits;
  std::size_t _position = 0;
};

// The hits of several rays, counted from 0; null for a ray without a hit.
class ZEO_KERNEL_API ZEOPolyBodyRayCastingIntersections {
 public:
  ZEOPolyBodyRayCastingIntersection* Get(int ray) const {
    return ray >= 0 && ray < static_cast<int>(_answers.size()) ? _answers[ray].get() : nullptr;
  }

 private:
  friend class ZEOPolyBodyRayCastingOper;
  std::vector<std::unique_ptr<ZEOPolyBodyRayCastingIntersection>> _answers;
};

// Casts rays at trees of triangles. Triangles are hit from both sides; bars and points are never hit.
//
// Where a ray passes through a bar or a vertex that several triangles of a tree share, exactly one of them is hit. Hits
// nearer to the origin than the resolution don't count, because rays start on the meshes themselves. A triangle along
// which the ray runs isn't hit itself, only its neighbours at its border.
class ZEO_KERNEL_API ZEOPolyBodyRayCastingOper {
 public:
  // The set is read at each cast, so it has to live as long as the operator. `nbThreads` is the largest number of
  // threads; -1 allows all.
  ZEOPolyBodyRayCastingOper(ZEOBVHTreeSet* trees, int nbThreads, const ZEOTolerance& tolerance)
      : _trees(trees), _nbThreads(nbThreads), _resolution(tolerance.ResolutionForLengthTest()) {}

  // `direction` may have any length; if that is zero, nothing is hit. A negative `length` means no limit. Returns 0 and
  // null if there is no hit, E_FAIL if there is no set. The caller deletes the hits.
  HRESULT CastRay(const ZEOMathPoint& origin, const ZEOMathVector& direction, ZEOPolyBodyRayCastingIntersection*& hits,
                  double length, int = 0) const;
  // Also returns E_FAIL if the numbers of directions and origins differ.
  HRESULT CastMultipleRays(const ZEOMathSetOfPoints& origins, const ZEOMathSetOfVectors& directions,
                           ZEOPolyBodyRayCastingIntersections*& hits, double length, int nbThreads) const;

 private:
  using Hit = ZEOPolyBodyRayCastingIntersection::Hit;
  std::unique_ptr<ZEOPolyBodyRayCastingIntersection> Cast(const ZEOMathPoint& origin, const ZEOMathVector& direction,
                                                          double length) const;

  const ZEOBVHTreeSet* _trees;
  int _nbThreads;
  double _resolution;
};
