#pragma once

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"

class ZEOQDPolyPointOnWire;

// Vertices of wires at which something is known, and which of them tell what holds at other places: the neighbours
// before and behind, in the shares of the lengths to them.
class ZEO_OPERATORS_API ZEOQDPolyValuesOnWires {
 public:
  // Vertices that are not on the wires count for nothing.
  ZEOQDPolyValuesOnWires(const ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices);

  // Ranks in the list of vertices; the same one twice where a single one decides.
  struct Neighbours {
    int before, behind;
    double share;  // 0 at the one before, 1 at the one behind.
  };
  // None on a wire without known places.
  std::optional<Neighbours> Find(const ZEOQDPolyPointOnWire& point) const;

 private:
  struct Wire {
    ZEOQDPolyWireLayout layout;
    std::vector<std::pair<double, int>> places;  // Rising, with the rank of the vertex.
  };
  std::unordered_map<const ZEOWire*, Wire> _Wires;
};
