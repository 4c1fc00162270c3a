#pragma once

#include <cstddef>

#include "ZEOGeometricObjects/ZEOGeometry.h"

class ZEOCell;
class ZEODomain;
class ZEOEdge;
class ZEOTopObject;
class ZEOVertex;

// How bodies, domains and cells hold each other. Every use stands with its holder, and in the list of what it uses.

// All uses of one object, in the order in which they were made. A use stands in the list by its own links.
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

  // Whether a use passes the test. They are asked from both ends in turn: where many bodies share an object, nearly all
  // questions are about the first of them or about the latest.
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

// A domain in a body or cell that holds it.
struct ZEODomainUse {
  ZEODomainUse* previous;
  ZEODomainUse* next;
  ZEOKVXUse<ZEODomain> domain;
  ZEOTopObject* holder;
  std::size_t place;  // Among the holder's domains.
  int location;
};

// A cell in a domain, with what only this use knows.
struct ZEOCellUse {
  ZEOCellUse* previous;
  ZEOCellUse* next;
  ZEOKVXUse<ZEOCell> cell;
  ZEODomain* domain;
  int rank;  // In the domain, from 1.
  short orientation;
  ZEOKVXUse<ZEOGeometry> geometryOnFace;  // Of an edge in a loop, of an isolated vertex in its face.
};

// A vertex at an end of an edge: side 1 the start, -1 the end.
struct ZEOVertexUse {
  ZEOVertexUse* previous;
  ZEOVertexUse* next;
  ZEOKVXUse<ZEOVertex> vertex;
  ZEOEdge* edge;
  short side;
};

// A cell with its orientation in a domain. It is also the plain pointer, for loops that need no more:
// for (ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()).
template <class Cell>
struct ZEOOriented {
  Cell* cell;
  short orientation;
  operator Cell*() const { return cell; }
};

// The cells of a domain in their order, all of the kind that the caller names. To be used while none is added.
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

// A domain with its location in the body or cell that was asked.
struct ZEOLocatedDomain {
  ZEODomain* domain;
  short location;
};

// A cell that lies on a cell of another body.
struct ZEOLyingLink {
  ZEOLyingLink* previous;
  ZEOLyingLink* next;
  ZEOCell* cell;
  ZEOCell* support;
  ZEOKVXUse<ZEOGeometry> geometry;  // On the support; may be empty.
};
