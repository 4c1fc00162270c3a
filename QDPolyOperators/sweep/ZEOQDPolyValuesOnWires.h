#pragma once

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"

class ZEOQDPolyPointOnWire;

// Interpolates along wires: finds the vertices with known values between which a point lies, and its share of the
// length between them.
class ZEO_OPERATORS_API ZEOQDPolyValuesOnWires {
 public:
  // Vertices that aren't on the wires are ignored.
  ZEOQDPolyValuesOnWires(const ZEOBody& wireBody, const ZEOListPtrZEOVertex& vertices);

  // Ranks in the list of vertices. Both are the same if a single vertex decides.
  struct Neighbours {
    int before, behind;
    double share;  // 0 at `before`, 1 at `behind`
  };
  // Returns nothing on a wire without any of the vertices.
  std::optional<Neighbours> Find(const ZEOQDPolyPointOnWire& point) const;

 private:
  struct Wire {
    ZEOQDPolyWireLayout layout;
    std::vector<std::pair<double, int>> places;  // in rising order, each with the rank of its vertex
  };
  std::unordered_map<const ZEOWire*, Wire> _Wires;
};
