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

// Lumps of a surface that is cut may lie on each other, as the walls of skins side by side do, or faces of one lump
// may. Each layer shows some of them, of which no two have a patch in common; the others have vanished there. All
// numbers are those of the whole, which has to live as long. None: a single layer shows all.
std::vector<std::unique_ptr<ZEOPolyArrangement::Core>> MakeLayers(const ZEOPolyArrangement::Core& whole);

// Where faces of different layers pass through each other they have edges in common, one for each bar, or they would
// cross. The first layer makes them.
struct Passages {
  std::set<int> bars;
  std::map<int, ZEOPolyVertex*> vertices;  // at the ends of these
  std::map<std::pair<ZEOPolyVertex*, ZEOPolyVertex*>, ZEOPolyEdge*> edges;

  ZEOPolyVertex* GetVertex(int vertex) const;
  ZEOPolyEdge* GetEdge(ZEOPolyVertex* start, ZEOPolyVertex* end) const;
  void Add(int start, int end, ZEOPolyEdge& edge);
};

}  // namespace Arrangement
