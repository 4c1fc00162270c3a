#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"

// Iterates over the edges that meet faces, in their order, each with these faces.
class ZEO_KERNEL_API ZEOPolyBodySimpleClashIterator {
 public:
  void Begin() { _position = 0; }
  unsigned char End() const { return _position >= _edges.size(); }
  ZEOPolyBodySimpleClashIterator& operator++() {
    ++_position;
    return *this;
  }

  // Returns the number of faces that the current edge meets.
  int GetNbPairs() const { return End() ? 0 : static_cast<int>(_edges[_position].size()); }
  // `i` counts from 1. The caller gets a reference to each id. The points are in their order along the edge: one for
  // each crossing or contact, and both ends where the edge runs in the face. Returns E_FAIL if `i` is out of range.
  HRESULT GetPair(int i, ZEOCellId*& edge, ZEOCellId*& face, ZEOListValZEOMathPoint& points) const;

 private:
  friend class ZEOPolyBodySimpleClashOper;

  struct Pair {
    ZEORef<ZEOCellId> edge, face;
    ZEOListValZEOMathPoint points;
  };
  std::vector<std::vector<Pair>> _edges;
  std::size_t _position = 0;
};

// Finds where the edges of one body meet the faces of another.
class ZEO_KERNEL_API ZEOPolyBodySimpleClashOper {
 public:
  explicit ZEOPolyBodySimpleClashOper(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // The edges come from tree 1 of the set, the faces from tree 2. The trees can't be moved.
  void SetOperands(const ZEOBVHTreeSet* set) { _set = set; }

  // Both `mode` and `entities` have only one valid value, 1. The caller deletes the iterator. Returns E_INVALIDARG and
  // null if a tree is missing, empty or moved.
  [[nodiscard]] HRESULT Run(int mode, int entities, ZEOPolyBodySimpleClashIterator*& meetings) const;

 private:
  const ZEOTolerance _tolerance;
  const ZEOBVHTreeSet* _set = nullptr;
};
