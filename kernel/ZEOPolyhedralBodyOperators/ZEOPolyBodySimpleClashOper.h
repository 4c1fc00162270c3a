#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"

// The edges that meet faces, in their order, each with these faces.
class ZEO_KERNEL_API ZEOPolyBodySimpleClashIterator {
 public:
  void Begin() { _position = 0; }
  unsigned char End() const { return _position >= _edges.size(); }
  ZEOPolyBodySimpleClashIterator& operator++() {
    ++_position;
    return *this;
  }

  // The faces that the present edge meets.
  int GetNbPairs() const { return End() ? 0 : static_cast<int>(_edges[_position].size()); }
  // From 1, with references for the caller on the ids. The points follow the edge: one for each crossing and contact,
  // the two ends where the edge runs in the face. E_FAIL outside.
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

  // Edges come from tree 1 of the set, faces from tree 2. Trees stand where they were built.
  void SetOperands(const ZEOBVHTreeSet* set) { _set = set; }

  // The only mode, and the only kind of entities, is 1. The iterator belongs to the caller. E_INVALIDARG and null when
  // a tree is missing, empty or moved.
  [[nodiscard]] HRESULT Run(int mode, int entities, ZEOPolyBodySimpleClashIterator*& meetings) const;

 private:
  const ZEOTolerance _tolerance;
  const ZEOBVHTreeSet* _set = nullptr;
};
