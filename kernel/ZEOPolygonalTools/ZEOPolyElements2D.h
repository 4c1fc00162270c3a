#pragma once

#include <bit>
#include <memory>
#include <type_traits>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

// The elements of a `ZEOPolyPolygon2D`. The algorithms of this library traverse and change them. Operators only store
// their addresses, and read them through the iterators, `ZEOPolyPolygonTools2D` and the functions in `Poly`.

struct ZEOPolyVertex2D;
struct ZEOPolyBar2D;
struct ZEOPolyLoop2D;
struct ZEOPolyFace2D;

// A half-edge: a bar in one direction. Loops, and the bars around a vertex, are linked lists of these.
struct ZEOPolyHalfBar2D {
  ZEOPolyBar2D* bar = nullptr;
  ZEOPolyVertex2D* start = nullptr;
  ZEOPolyHalfBar2D *after = nullptr, *before = nullptr;  // the ring of half-bars that start at the same vertex
  ZEOPolyLoop2D* loop = nullptr;                         // the loop that contains it, or null
  ZEOPolyHalfBar2D* next = nullptr;                      // next half-bar in the loop

  inline ZEOPolyHalfBar2D* GetTwin() const;  // the same bar in the opposite direction
  ZEOPolyVertex2D* GetEnd() const { return GetTwin()->start; }
  inline int GetWeight() const;
};

struct ZEOPolyVertex2D {
  ZEOMathPoint2D position;
  void* attribute = nullptr;
  ZEOPolyHalfBar2D* first = nullptr;  // of the ring around the vertex; null without bars
  int rank = 0;                       // in the polygon, from 0
  bool removed = false;
};

struct ZEOPolyBar2D {
  ZEOPolyHalfBar2D half[2];  // from start to end, and back
  void* attribute = nullptr;
  int weight = 1;  // increase of the winding number from the right of the bar to its left
  int rank = 0;
  bool removed = false;

  ZEOPolyVertex2D* GetStart() const { return half[0].start; }
  ZEOPolyVertex2D* GetEnd() const { return half[1].start; }
  // Returns the half-bar that starts at the vertex, or null.
  ZEOPolyHalfBar2D* GetHalfFrom(const ZEOPolyVertex2D* vertex) {
    return half[0].start == vertex ? &half[0] : half[1].start == vertex ? &half[1] : nullptr;
  }
};

struct ZEOPolyLoop2D {
  ZEOPolyHalfBar2D* first = nullptr;  // null for the outer loop of the unbounded face
  ZEOPolyFace2D* face = nullptr;
  ZEOPolyLoop2D* next = nullptr;  // next loop of the face
  int rank = 0;
  bool removed = false;
};

struct ZEOPolyFace2D {
  ZEOPolyLoop2D *first = nullptr, *last = nullptr;  // the first one is the outer loop
  int windingNumber = 0;
  bool isHole = false;  // the unbounded face, or a region rejected by a winding rule
  int rank = 0;
  bool removed = false;

  void Append(ZEOPolyLoop2D& loop) {
    (first ? last->next : first) = &loop;
    last = &loop;
    loop.face = this;
  }
};

inline ZEOPolyHalfBar2D* ZEOPolyHalfBar2D::GetTwin() const { return &bar->half[this == bar->half]; }
inline int ZEOPolyHalfBar2D::GetWeight() const { return this == bar->half ? bar->weight : -bar->weight; }

// All elements of one kind, in the order in which they were added. Removed elements are skipped but stay in memory:
// callers use addresses as keys, so these are never reused. Elements may be added while a loop iterates; it ends before
// them.
template <class Element>
class ZEOPolyElements2D {
 public:
  class Iterator {
   public:
    Iterator(ZEOPolyElements2D& elements, int rank) : _elements(&elements), _rank(rank) {}
    Element& operator*() const { return (*_elements)[_rank]; }
    Iterator& operator++() {
      _rank = _elements->FindKept(_rank + 1);
      return *this;
    }
    bool operator!=(const Iterator& other) const { return _rank < other._rank; }

   private:
    ZEOPolyElements2D* _elements;
    int _rank;
  };

  Iterator begin() { return {*this, FindKept(0)}; }
  Iterator end() { return {*this, GetNbRanks()}; }

  // All ranks are below this number; removed elements keep theirs.
  int GetNbRanks() const { return _nbRanks; }
  Element& operator[](int rank) {
    const unsigned place = rank + FirstSize, block = std::bit_width(place / FirstSize) - 1;
    return _blocks[block][place - (FirstSize << block)];
  }
  // Returns the rank of the first element from this rank on that isn't removed.
  int FindKept(int rank) {
    while (rank < GetNbRanks() && (*this)[rank].removed) ++rank;
    return rank;
  }

  Element& Add() {
    const std::size_t size = std::size_t{FirstSize} << _blocks.size();
    if (_nbRanks + FirstSize == size) _blocks.emplace_back(ZEOPolyRawAllocator<Element>().allocate(size), Free{size});
    Element& element = *std::construct_at(&(*this)[_nbRanks]);
    element.rank = _nbRanks++;
    return element;
  }

 private:
  static_assert(std::is_trivially_destructible_v<Element>);
  struct Free {
    std::size_t size;
    void operator()(Element* block) const { ZEOPolyRawAllocator<Element>().deallocate(block, size); }
  };

  // Each block is twice as large as the previous one.
  static constexpr unsigned FirstSize = 16;
  std::vector<std::unique_ptr<Element[], Free>> _blocks;
  int _nbRanks = 0;
};

// Numbers the vertices of a part of a polygon from 0, in the order in which they are added. One object can be used for
// many parts in turn; the cost of each depends only on its own size.
class ZEOPolyVertexNumbers2D {
 public:
  void Clear() {
    for (const ZEOPolyVertex2D* vertex : _vertices) _numberOf[vertex->rank] = None;
    _vertices.clear();
  }
  // Returns the number of the vertex, and assigns one if it has none.
  int Add(ZEOPolyVertex2D& vertex) {
    if (vertex.rank >= std::ssize(_numberOf)) _numberOf.resize(vertex.rank + 1, None);
    int& number = _numberOf[vertex.rank];
    if (number == None) {
      number = GetCount();
      _vertices.push_back(&vertex);
    }
    return number;
  }
  int Get(const ZEOPolyVertex2D& vertex) const { return _numberOf[vertex.rank]; }

  int GetCount() const { return static_cast<int>(_vertices.size()); }
  const std::vector<ZEOPolyVertex2D*>& GetVertices() const { return _vertices; }  // by number

 private:
  static constexpr int None = -1;
  std::vector<int> _numberOf;  // by rank
  std::vector<ZEOPolyVertex2D*> _vertices;
};
