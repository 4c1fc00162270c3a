#pragma once

#include <cstddef>

#include "ZEOGeometricObjects/ZEOGeometry.h"

class ZEOCell;
class ZEODomain;
class ZEOEdge;
class ZEOTopObject;
class ZEOVertex;

// How bodies, domains and cells hold each other. Every use is stored with its holder, and is also linked into the list
// of the object that it uses.

// All uses of one object, in the order in which they were made. The list is intrusive: each use contains its links.
template <class Use>
class ZEOUseList {
 public:
  class Iterator {
   public:
    explicit Iterator(Use* use) : _use(use) {}
    Use& operator*() const { return *_use; }
    Iterator& operator++() {
      _use = _use->next;
      return *this;
    }
    bool operator!=(const Iterator& other) const { return _use != other._use; }

   private:
    Use* _use;
  };

  Iterator begin() const { return Iterator(_first); }
  Iterator end() const { return Iterator(nullptr); }
  bool IsEmpty() const { return !_first; }
  Use* GetLast() const { return _last; }

  // Returns whether a use passes the test. Tests from both ends in turn: if many bodies share an object, nearly all
  // queries are about the first or the latest of them.
  template <class F>
  bool HasOne(F test) const {
    for (const Use *first = _first, *last = _last; first; first = first->next, last = last->previous) {
      if (test(*first)) return true;
      if (first == last) return false;
      if (test(*last)) return true;
      if (first->next == last) return false;
    }
    return false;
  }

  void Append(Use& use) {
    use.previous = _last;
    use.next = nullptr;
    (_last ? _last->next : _first) = &use;
    _last = &use;
  }
  void Remove(Use& use) {
    (use.previous ? use.previous->next : _first) = use.next;
    (use.next ? use.next->previous : _last) = use.previous;
  }

 private:
  Use* _first = nullptr;
  Use* _last = nullptr;
};

// The use of a domain by a body or cell.
struct ZEODomainUse {
  ZEODomainUse* previous;
  ZEODomainUse* next;
  ZEOKVXUse<ZEODomain> domain;
  ZEOTopObject* holder;
  std::size_t place;  // position among the holder's domains
  int location;
};

// The use of a cell by a domain, with the data that belongs to this use only.
struct ZEOCellUse {
  ZEOCellUse* previous;
  ZEOCellUse* next;
  ZEOKVXUse<ZEOCell> cell;
  ZEODomain* domain;
  int rank;  // in the domain, from 1
  short orientation;
  // The curve of an edge in a loop, or the point of an isolated vertex, on the face.
  ZEOKVXUse<ZEOGeometry> geometryOnFace;
};

// The use of a vertex as an end of an edge: side 1 is the start, -1 the end.
struct ZEOVertexUse {
  ZEOVertexUse* previous;
  ZEOVertexUse* next;
  ZEOKVXUse<ZEOVertex> vertex;
  ZEOEdge* edge;
  short side;
};

// A cell with its orientation in a domain. Converts to the plain pointer, for loops that need nothing else:
// for (ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()).
template <class Cell>
struct ZEOOriented {
  Cell* cell;
  short orientation;
  operator Cell*() const { return cell; }
};

// The cells of a domain in order, cast to the class that the caller names. Invalid once a cell is added.
template <class Cell>
class ZEOOrientedCells {
 public:
  class Iterator {
   public:
    explicit Iterator(ZEOCellUse* const* use) : _use(use) {}
    ZEOOriented<Cell> operator*() const { return {static_cast<Cell*>((*_use)->cell.Get()), (*_use)->orientation}; }
    Iterator& operator++() {
      ++_use;
      return *this;
    }
    bool operator!=(const Iterator& other) const { return _use != other._use; }

   private:
    ZEOCellUse* const* _use;
  };

  ZEOOrientedCells(ZEOCellUse* const* first, ZEOCellUse* const* end) : _first(first), _end(end) {}
  Iterator begin() const { return Iterator(_first); }
  Iterator end() const { return Iterator(_end); }

 private:
  ZEOCellUse* const* _first;
  ZEOCellUse* const* _end;
};

// A domain with its location in the queried body or cell.
struct ZEOLocatedDomain {
  ZEODomain* domain;
  short location;
};

// The link of a cell to a cell of another body on which it lies.
struct ZEOLyingLink {
  ZEOLyingLink* previous;
  ZEOLyingLink* next;
  ZEOCell* cell;
  ZEOCell* support;
  ZEOKVXUse<ZEOGeometry> geometry;  // on the support; may be null
};
