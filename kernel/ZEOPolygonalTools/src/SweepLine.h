#pragma once

#include <cstdint>
#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// The direction of a sweep: along x with y as height, or along y with -x as height. Both preserve orientation.
struct SweepWay {
  bool isAlongY = false;

  double GetAlong(const ZEOMathPoint2D& p) const { return isAlongY ? p.GetY() : p.GetX(); }
  double GetHeight(const ZEOMathPoint2D& p) const { return isAlongY ? -p.GetX() : p.GetY(); }
  // On a vertical bar, the lower end comes first.
  bool IsBefore(const ZEOMathPoint2D& a, const ZEOMathPoint2D& b) const {
    const double alongA = GetAlong(a), alongB = GetAlong(b);
    return alongA < alongB || (alongA == alongB && GetHeight(a) < GetHeight(b));
  }
};

// A line that sweeps over a polygon, with the bars that it currently crosses. These are in slots, linked from the
// lowest to the highest. Slot 0 is both ends of this list and holds no bar. A search tree over the slots finds the
// position of a vertex.
//
// The order isn't recomputed: where bars cross, the caller has to exchange them.
class SweepLine {
 public:
  // Sorts the vertices, and the bars around each of them counter-clockwise: first those that start there, from the
  // lowest to the highest, then those that end there.
  SweepLine(ZEOPolyPolygon2D& polygon, SweepWay way);
  // Only sorts the bars around each vertex.
  static void SortBars(ZEOPolyPolygon2D& polygon, SweepWay way);

  const std::vector<ZEOPolyVertex2D*>& GetVertices() const { return _vertices; }

  // Moves the line across the vertex, and replaces the bars that end there by those that start there. They are between
  // the two slots that are returned.
  struct Gap {
    int below, above;
    bool isFirst;  // whether no bar ended at the vertex
  };
  Gap Pass(const ZEOPolyVertex2D& vertex);

  // Returns the bar in the direction of the sweep.
  ZEOPolyHalfBar2D* GetBar(int slot) const { return _slots[slot].bar; }
  int GetAbove(int slot) const { return _slots[slot].above; }
  int GetBelow(int slot) const { return _slots[slot].below; }
  // Returns 0 if the line doesn't cross the bar.
  int GetSlot(const ZEOPolyBar2D& bar) const { return _slotOf[bar.rank]; }
  void Exchange(int slot, int other);

 private:
  struct Slot {
    ZEOPolyHalfBar2D* bar = nullptr;
    int below = 0, above = 0;
    // The search tree is a treap: a heap by random weights. Its root is the right child of slot 0.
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
  const std::vector<ZEOPolyVertex2D*>& _vertices;  // owned by the polygon
  std::vector<Slot> _slots;
  std::vector<int> _freeSlots, _slotOf, _ending;
  std::uint32_t _random = 1;
};

}  // namespace Planar
