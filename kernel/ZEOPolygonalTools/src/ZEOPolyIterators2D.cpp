#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

// Even for a constant polygon the elements aren't constant: callers attach attributes to them.
ZEOPolyFaceIter2D::ZEOPolyFaceIter2D(const ZEOPolyPolygon2D& polygon, unsigned char keptOnly)
    : _faces(&const_cast<ZEOPolyPolygon2D&>(polygon).GetFaces()), _keptOnly(keptOnly) {}

ZEOPolyFace2D* ZEOPolyFaceIter2D::Next() {
  while ((_rank = _faces->FindKept(_rank)) < _faces->GetNbRanks()) {
    ZEOPolyFace2D& face = (*_faces)[_rank++];
    if (!_keptOnly || !face.isHole) return &face;
  }
  return nullptr;
}

ZEOPolyLoop2D* ZEOPolyFaceLoopIter2D::Next() {
  ZEOPolyLoop2D* loop = _next;
  if (loop) _next = loop->next;
  return loop;
}

ZEOPolyBar2D* ZEOPolyLoopBarIter2D::Next(ZEOPolyVertex2D*& start) {
  start = _next ? _next->start : nullptr;
  if (!_next) return nullptr;
  ZEOPolyBar2D* bar = _next->bar;
  _next = _next->next == _loop->first ? nullptr : _next->next;
  return bar;
}

ZEOPolyBar2D* ZEOPolyVertexBarIter2D::Next() {
  if (!_next) return nullptr;
  ZEOPolyBar2D* bar = _next->bar;
  _next = _next->after == _vertex->first ? nullptr : _next->after;
  return bar;
}

ZEOPolyBar2D* ZEOPolyWireBarIter2D::Next(ZEOPolyVertex2D*& start) {
  const bool atEnd = !_wire || _next == _wire->bars.size();
  start = atEnd ? nullptr : _wire->bars[_next]->start;
  return atEnd ? nullptr : _wire->bars[_next++]->bar;
}

namespace {

// Returns the half-bar with which a chain continues after this one, or null at its end.
ZEOPolyHalfBar2D* GoOn(const ZEOPolyHalfBar2D& half) {
  const ZEOPolyHalfBar2D* back = half.GetTwin();
  const bool isPassed = back->after != back && back->after->after == back;
  return isPassed ? back->after : nullptr;
}

}  // namespace

ZEOPolyWireIter2D::ZEOPolyWireIter2D(const ZEOPolyPolygon2D& polygon)
    : _wires(std::make_shared<std::vector<ZEOPolyWire2D>>()) {
  ZEOPolyElements2D<ZEOPolyBar2D>& bars = const_cast<ZEOPolyPolygon2D&>(polygon).GetBars();
  std::vector<char> isUsed(bars.GetNbRanks());
  for (ZEOPolyBar2D& bar : bars) {
    if (isUsed[bar.rank]) continue;
    // Follow the chain forwards from the first bar; then, unless it is closed, backwards to where it starts.
    std::vector<ZEOPolyHalfBar2D*>& wire = _wires->emplace_back().bars;
    for (ZEOPolyHalfBar2D* half = &bar.half[0]; half && !isUsed[half->bar->rank]; half = GoOn(*half)) {
      isUsed[half->bar->rank] = 1;
      wire.push_back(half);
    }
    std::vector<ZEOPolyHalfBar2D*> before;
    for (ZEOPolyHalfBar2D* back = GoOn(bar.half[1]); back && !isUsed[back->bar->rank]; back = GoOn(*back)) {
      isUsed[back->bar->rank] = 1;
      before.push_back(back->GetTwin());
    }
    wire.insert(wire.begin(), before.rbegin(), before.rend());
  }
}
