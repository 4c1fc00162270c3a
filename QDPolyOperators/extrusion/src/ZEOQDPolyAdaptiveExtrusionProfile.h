#pragma once

#include <array>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXJournalList;
class ZEOKVXOutput;
class ZEOWire;

// Edges one after the other, each with the orientation in which it is walked.
struct ZEOQDPolyEdgeChain : ZEOQDPolyOrientedCells {
  using ZEOQDPolyOrientedCells::ZEOQDPolyOrientedCells;
  static ZEOQDPolyEdgeChain FromWire(const ZEOWire& wire, short orientation);
  int GetNbEdges() const { return Size(); }
  // Edges from + 1 to `to`.
  ZEOQDPolyEdgeChain GetPart(int from, int to) const;
  ZEOQDPolyEdgeChain GetReversed() const;
  // Before the first edge, and behind each of them. Of a chain with edges.
  ZEOVertex* GetVertex(int rank) const;
  // Tags with the orientations, in one line.
  void Dump(ZEOKVXOutput& out) const;
};

// Vertices of two profiles that belong together, a line for each couple. The names are those of the profiles, for lists
// that don't fit.
void ZEOQDPolyDumpCouples(ZEOKVXOutput& out, const std::array<ZEOListPtrZEOVertex, 2>& couples,
                          const std::array<const char*, 2>& names);

// A profile of an adaptive extrusion, as it leaves the guide, with what decides where it fits the other one.
class ZEOQDPolyAdaptiveExtrusionProfile {
 public:
  // How a segment between two vertices runs against the reference direction.
  enum Sense { Against = -2, Down = -1, Perpendicular = 0, Up = 1, Along = 2 };
  struct Place {
    ZEOVertex* vertex;
    ZEOMathPoint position;
    double height, length;  // Along the reference direction, and along the profile.
    bool isSmooth;          // The profile has no corner there.
    Sense next;             // Of the segment behind.
  };

  ZEOQDPolyAdaptiveExtrusionProfile(const ZEOQDPolyEdgeChain& chain, const ZEOMathDirection& direction);

  const ZEOQDPolyEdgeChain& GetChain() const { return _Chain; }
  // From 0, the first vertex, to the number of edges.
  const Place& GetPlace(int rank) const { return _Places[rank]; }
  int GetLast() const { return static_cast<int>(_Places.size()) - 1; }
  // -1 for a vertex that is not on the profile.
  int Locate(const ZEOVertex* vertex) const;

 private:
  const ZEOQDPolyEdgeChain _Chain;
  std::vector<Place> _Places;
};

// Cuts a chain where vertices lie on it, which are replaced by those of the new chain. E_FAIL when one lies elsewhere.
HRESULT ZEOQDPolyCutChain(const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory, ZEOQDPolyEdgeChain& chain,
                          ZEOListPtrZEOVertex& vertices, ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made);
