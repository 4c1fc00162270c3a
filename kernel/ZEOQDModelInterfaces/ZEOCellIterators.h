#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOTopData;

// Base class of the iterators around a cell. They list the state at their creation, start at the first entry, and are
// deleted by the caller.
class ZEO_KERNEL_API ZEOCellIterator {
 public:
  struct Entry {
    ZEOCell* cell;
    short side;
    ZEODomain* domain;
    ZEOGeometry* geometry;
  };

  void Begin() { _position = 0; }
  void Next() { ++_position; }
  unsigned char IsEnd() const { return _position >= _entries.size(); }
  // Returns null after the last entry.
  ZEOCell* GetCell(short* side = nullptr) const;

 protected:
  ~ZEOCellIterator() = default;
  const Entry* Current() const { return IsEnd() ? nullptr : &_entries[_position]; }

  std::vector<Entry> _entries;

 private:
  std::size_t _position = 0;
};

// Iterates over the entries of `ZEOCell::GetBoundedTopObjects`.
class ZEO_KERNEL_API ZEOBoundedCellsIterator : public ZEOCellIterator {
 public:
  // Returns null if the cell isn't in the body.
  static ZEOBoundedCellsIterator* New(const ZEOCell& cell, const ZEOBody& body);
  ZEODomain* GetDomain() const { return Current() ? Current()->domain : nullptr; }
  ZEOGeometry* GetGeometry() const { return Current() ? Current()->geometry : nullptr; }
};

// Iterates over the cells one dimension lower: the start and end vertex of an edge; the edges of a face, loop by loop,
// then its isolated vertices; the faces of a volume.
class ZEO_KERNEL_API ZEOBoundingCellsIterator : public ZEOCellIterator {
 public:
  static ZEOBoundingCellsIterator* New(const ZEOCell& cell);
};

// Iterates over the cells around a vertex in circular order, with edges and faces alternating. Sides are those of the
// vertex on the edges, and 2 for faces. A closed fan starts with an edge and ends with a face; if there is anything
// else around the vertex, its first edge is repeated at its end. An open fan starts and ends with a border edge. Wire
// edges come last, each by itself.
class ZEO_KERNEL_API ZEOVertexNeighborhood : public ZEOCellIterator {
 public:
  // Returns null if the vertex isn't in the body.
  static ZEOVertexNeighborhood* New(const ZEOVertex& vertex, const ZEOBody& body, const ZEOTopData*);

  // Goes one step around the vertex, from an edge through `face`. Returns the other edge of the face at the vertex, and
  // the face beyond that edge, or null at a border.
  HRESULT Turn(const ZEOEdge& edge, const ZEOFace& face, ZEOEdge*& nextEdge, ZEOFace*& nextFace) const;

 private:
  // An edge end at the vertex: a closed edge has two.
  struct End {
    ZEOEdge* edge;
    short side;
    std::vector<int> corners;  // corners that begin or end at this edge
  };
  // The corner of a face at the vertex, where the face's loop arrives by `ends[1]` and leaves by `ends[0]`.
  struct Corner {
    ZEOFace* face;
    int ends[2];
  };
  void FindCorners(const ZEOBody& body);
  void SortFans();
  // Returns whether the surface continues across this edge: exactly two corners meet here.
  bool IsInner(int end) const { return _ends[end].corners.size() == 2; }
  int OtherCorner(int end, int corner) const;

  std::vector<End> _ends;
  std::vector<Corner> _corners;
};
