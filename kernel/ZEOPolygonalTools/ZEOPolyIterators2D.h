#pragma once

#include <memory>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyElements2D.h"
#include "ZEOSysTS/ZEOExport.h"

// Iterators over the elements of a polygon, in a fixed order. Each is constructed from the element that it iterates
// over, which may be null, and can be assigned. `Next` returns null at the end.

class ZEOPolyPolygon2D;

class ZEO_KERNEL_API ZEOPolyFaceIter2D {
 public:
  // With `keptOnly`, the unbounded face and rejected regions are skipped.
  explicit ZEOPolyFaceIter2D(const ZEOPolyPolygon2D& polygon, unsigned char keptOnly = 0);
  ZEOPolyFace2D* Next();
  void Reset() { _rank = 0; }

 private:
  ZEOPolyElements2D<ZEOPolyFace2D>* _faces;
  unsigned char _keptOnly;
  int _rank = 0;
};

// Returns the outer loop first.
class ZEO_KERNEL_API ZEOPolyFaceLoopIter2D {
 public:
  explicit ZEOPolyFaceLoopIter2D(const ZEOPolyFace2D* face = nullptr) : _face(face) { Reset(); }
  ZEOPolyLoop2D* Next();
  void Reset() { _next = _face ? _face->first : nullptr; }

 private:
  const ZEOPolyFace2D* _face;
  ZEOPolyLoop2D* _next;
};

class ZEO_KERNEL_API ZEOPolyLoopBarIter2D {
 public:
  explicit ZEOPolyLoopBarIter2D(const ZEOPolyLoop2D* loop = nullptr) : _loop(loop) { Reset(); }
  // `start` receives the vertex at which the loop enters the bar, or null at the end.
  ZEOPolyBar2D* Next(ZEOPolyVertex2D*& start);
  void Reset() { _next = _loop ? _loop->first : nullptr; }

 private:
  const ZEOPolyLoop2D* _loop;
  ZEOPolyHalfBar2D* _next;
};

class ZEO_KERNEL_API ZEOPolyVertexBarIter2D {
 public:
  explicit ZEOPolyVertexBarIter2D(const ZEOPolyVertex2D* vertex = nullptr) : _vertex(vertex) { Reset(); }
  ZEOPolyBar2D* Next();
  void Reset() { _next = _vertex ? _vertex->first : nullptr; }

 private:
  const ZEOPolyVertex2D* _vertex;
  ZEOPolyHalfBar2D* _next;
};

// A maximal chain of bars without branches, in the direction of its first bar. It ends at vertices whose number of bars
// isn't 2, or where it starts.
struct ZEOPolyWire2D {
  std::vector<ZEOPolyHalfBar2D*> bars;
};

// The wires are valid as long as the iterator or a copy of it.
class ZEO_KERNEL_API ZEOPolyWireIter2D {
 public:
  explicit ZEOPolyWireIter2D(const ZEOPolyPolygon2D& polygon);
  ZEOPolyWire2D* Next() { return _next < _wires->size() ? &(*_wires)[_next++] : nullptr; }
  void Reset() { _next = 0; }

 private:
  std::shared_ptr<std::vector<ZEOPolyWire2D>> _wires;
  std::size_t _next = 0;
};

class ZEO_KERNEL_API ZEOPolyWireBarIter2D {
 public:
  explicit ZEOPolyWireBarIter2D(const ZEOPolyWire2D* wire = nullptr) : _wire(wire) {}
  // `start` receives the vertex at which the wire enters the bar, or null at the end.
  ZEOPolyBar2D* Next(ZEOPolyVertex2D*& start);
  void Reset() { _next = 0; }

 private:
  const ZEOPolyWire2D* _wire;
  std::size_t _next = 0;
};
