#pragma once

#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

class ZEOPolyEdge;
class ZEOPolyVertex;

namespace Arrangement {

// Divides an arrangement into layers if the surface that is cut overlaps itself. Its lumps may overlap, as the walls of
// skins side by side do, and so may faces of one lump. Each layer shows some of them, no two of which share a patch,
// and treats the others as removed. Layers use the numbers of `whole`, which has to outlive them. Returns nothing if
// nothing overlaps.
std::vector<std::unique_ptr<ZEOPolyArrangement::Core>> MakeLayers(const ZEOPolyArrangement::Core& whole);

// Where faces of different layers pass through each other, they need common edges, one for each bar. Otherwise the
// faces would cross in the result. The first layer makes these edges, and the others take them from here.
struct Passages {
  std::set<int> bars;
  std::map<int, ZEOPolyVertex*> vertices;  // at the ends of these bars
  std::map<std::pair<ZEOPolyVertex*, ZEOPolyVertex*>, ZEOPolyEdge*> edges;

  // Return null if there is none yet.
  ZEOPolyVertex* GetVertex(int vertex) const;
  ZEOPolyEdge* GetEdge(ZEOPolyVertex* start, ZEOPolyVertex* end) const;
  void Add(int start, int end, ZEOPolyEdge& edge);
};

}  // namespace Arrangement
