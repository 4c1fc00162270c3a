#pragma once

#include <memory>
#include <vector>

#include "ZEOMathematics/ZEOMathSetOfPoints.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"
#include "ZEOSysTS/ZEOExport.h"

// Where a ray goes through triangles, the nearest place first:
//   for (hits->Begin(); !hits->End(); ++*hits) hits->GetPoint();
class ZEO_KERNEL_API ZEOPolyBodyRayCastingIntersection {
 public:
  void Begin() { _position = 0; }
  unsigned char End() const { return _position >= _hits.size(); }
  ZEOPolyBodyRayCastingIntersection& operator++() {
    ++_position;
    return *this;
  }

  // Number of the tree in the set.
  int GetBodyId() const { return _hits[_position].tree; }
  // Number of the triangle in its mesh.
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

// The answers to many rays, counted from 0; null for a ray without a hit.
class ZEO_KERNEL_API ZEOPolyBodyRayCastingIntersections {
 public:
  ZEOPolyBodyRayCastingIntersection* Get(int ray) const {
    return ray >= 0 && ray < static_cast<int>(_answers.size()) ? _answers[ray].get() : nullptr;
  }

 private:
  friend class ZEOPolyBodyRayCastingOper;
  std::vector<std::unique_ptr<ZEOPolyBodyRayCastingIntersection>> _answers;
};

// Sends half-lines through trees of triangles, which are hit from both sides; bars and points are not.
//
// Where a ray goes through a bar or a vertex that triangles of a tree have in common, exactly one of them is hit.
// Places nearer to the origin than the resolution don't count, as rays start on the meshes themselves. A triangle that
// the ray runs along is hit by its neighbours' borders alone.
class ZEO_KERNEL_API ZEOPolyBodyRayCastingOper {
 public:
  // The set is read anew at each cast and must live as long. Thread counts are permissions; -1 asks for all.
  ZEOPolyBodyRayCastingOper(ZEOBVHTreeSet* trees, int nbThreads, const ZEOTolerance& tolerance)
      : _trees(trees), _nbThreads(nbThreads), _resolution(tolerance.ResolutionForLengthTest()) {}

  // The direction has any length; without one nothing is hit. A length below 0 is no limit. Answers 0 also without a
  // hit, with null; else the caller deletes the hits. E_FAIL without a set.
  HRESULT CastRay(const ZEOMathPoint& origin, const ZEOMathVector& direction, ZEOPolyBodyRayCastingIntersection*& hits,
                  double length, int = 0) const;
  // E_FAIL when there are not as many directions as origins.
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
