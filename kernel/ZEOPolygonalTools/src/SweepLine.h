#pragma once

#include <cstdint>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// The way of a sweep: along x with y as height, or along y with -x as height. Both keep the turning sense.
struct SweepWay {
  bool isAlongY = false;

  double GetAlong(const ZEOMathPoint2D& p) const { return isAlongY ? p.GetY() : p.GetX(); }
  double GetHeight(const ZEOMathPoint2D& p) const { return isAlongY ? -p.GetX() : p.GetY(); }
  // On an upright bar the lower end comes first.
  bool IsBefore(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) const {
    const double alongA = GetAlong(a), alongB = GetAlong(b);
    return alongA < alongB || (alongA == alongB && GetHeight(a) < GetHeight(b));
  }
};

// A line that sweeps over a polygon, with the bars that it passes. They stand in slots, from the lowest to the highest;
// slot 0 is both ends of this chain and holds none. A search tree over the slots finds the place of a vertex.
//
// Slots keep what the line was told. Where bars cross, the caller exchanges them.
class SweepLine {
 public:
  // Puts the vertices in order, and the bars around each one counter-clockwise: first those that start there, from the
  // lowest to the highest, then those that end there.
  SweepLine(ZEOPolyPolygon2D& polygon, SweepWay way);
  // The second half of this alone.
  static void SortBars(ZEOPolyPolygon2D& polygon, SweepWay way);

  const std::vector<ZEOPolyVertex2D*>& GetVertices() const { return _vertices; }

  // The line moves over the vertex: bars that end there make room for those that start. These stand between the slots
  // given.
  struct Gap {
    int below, above;
    bool isFirst;  // no bar ended at the vertex
  };
  Gap Pass(const ZEOPolyVertex2D& vertex);

  // Walked along the way.
  ZEOPolyHalfBar2D* GetBar(int slot) const { return _slots[slot].bar; }
  int GetAbove(int slot) const { return _slots[slot].above; }
  int GetBelow(int slot) const { return _slots[slot].below; }
  // 0 when the line is not on the bar.
  int GetSlot(const ZEOPolyBar2D& bar) const { return _slotOf[bar.rank]; }
  void Exchange(int slot, int other);

 private:
  struct Slot {
    ZEOPolyHalfBar2D* bar = nullptr;
    int below = 0, above = 0;
    // The tree is a heap by weight; weights are random. Its root is the right child of slot 0.
    int parent = 0, child[2] = {0, 0};
    std::uint32_t weight = 0;
  };

  void SortVertices(ZEOPolyPolygon2D& polygon);

  void SetBar(int slot, ZEOPolyHalfBar2D* bar);
  int FindBelow(const ZEOPolyVertex2D& vertex) const;
  int AddAbove(int slot);
  void Remove(int slot);
  void Rise(int slot);

  const SweepWay _way;
  const std::vector<ZEOPolyVertex2D*>& _vertices;  // in the polygon
  std::vector<Slot> _slots;
  std::vector<int> _freeSlots, _slotOf, _ending;
  std::uint32_t _random = 1;
};

}  // namespace Planar
