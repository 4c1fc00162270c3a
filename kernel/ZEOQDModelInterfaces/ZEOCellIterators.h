#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOTopData;

// Base of the iterators around a cell. They show the state at their creation, stand on the first entry then, and are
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
  // Null behind the last entry.
  ZEOCell* GetCell(short* side = nullptr) const;

 protected:
  ~ZEOCellIterator() = default;
  const Entry* Current() const { return IsEnd() ? nullptr : &_entries[_position]; }

  std::vector<Entry> _entries;

 private:
  std::size_t _position = 0;
};

// The entries of ZEOCell::GetBoundedTopObjects.
class ZEO_KERNEL_API ZEOBoundedCellsIterator : public ZEOCellIterator {
 public:
  // Null when the cell is not in the body.
  static ZEOBoundedCellsIterator* New(const ZEOCell& cell, const ZEOBody& body);
  ZEODomain* GetDomain() const { return Current() ? Current()->domain : nullptr; }
  ZEOGeometry* GetGeometry() const { return Current() ? Current()->geometry : nullptr; }
};

// One dimension down: start and end vertex of an edge; edges, then isolated vertices of a face, loop by loop; faces of
// a volume.
class ZEO_KERNEL_API ZEOBoundingCellsIterator : public ZEOCellIterator {
 public:
  static ZEOBoundingCellsIterator* New(const ZEOCell& cell);
};

// The cells around a vertex in circular order, edges and faces alternating, with the vertex's side on each edge and 2
// on faces. A closed fan starts with an edge and ends with a face; when there is anything else around the vertex, it
// also repeats its first edge at its end. An open fan starts and ends with a border edge. Wire edges stand alone, last.
class ZEO_KERNEL_API ZEOVertexNeighborhood : public ZEOCellIterator {
 public:
  // Null when the vertex is not in the body.
  static ZEOVertexNeighborhood* New(const ZEOVertex& vertex, const ZEOBody& body, const ZEOTopData*);

  // One step on: the other edge of the face at the vertex, and the face beyond it, null at a border.
  HRESULT Turn(const ZEOEdge& edge, const ZEOFace& face, ZEOEdge*& nextEdge, ZEOFace*& nextFace) const;

 private:
  // An end of an edge at the vertex: a closed edge has two.
  struct End {
    ZEOEdge* edge;
    short side;
    std::vector<int> corners;  // Those that begin or end here.
  };
  // Where a face turns about the vertex: the face's loop leaves with the first end and arrived with the second one.
  struct Corner {
    ZEOFace* face;
    int ends[2];
  };
  void FindCorners(const ZEOBody& body);
  void SortFans();
  // The face goes on behind it: exactly two corners meet here.
  bool IsInner(int end) const { return _ends[end].corners.size() == 2; }
  int OtherCorner(int end, int corner) const;

  std::vector<End> _ends;
  std::vector<Corner> _corners;
};
