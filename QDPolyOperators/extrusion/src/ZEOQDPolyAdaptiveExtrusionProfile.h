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

// Consecutive edges, each with the orientation in which it is passed.
struct ZEOQDPolyEdgeChain : ZEOQDPolyOrientedCells {
  using ZEOQDPolyOrientedCells::ZEOQDPolyOrientedCells;
  static ZEOQDPolyEdgeChain FromWire(const ZEOWire& wire, short orientation);
  int GetNbEdges() const { return Size(); }
  // Returns the edges from `from` + 1 to `to`.
  ZEOQDPolyEdgeChain GetPart(int from, int to) const;
  ZEOQDPolyEdgeChain GetReversed() const;
  // Returns the vertex after the edge of this rank, or before the first edge for 0. The chain must have edges.
  ZEOVertex* GetVertex(int rank) const;
  // Prints the tags with their orientations in one line.
  void Dump(ZEOKVXOutput& out) const;
};

// Prints coupled vertices of two profiles, one couple per line. If the lists have different lengths, prints these with
// `names`, the names of the profiles.
void ZEOQDPolyDumpCouples(ZEOKVXOutput& out, const std::array<ZEOListPtrZEOVertex, 2>& couples,
                          const std::array<const char*, 2>& names);

// A profile of an adaptive extrusion, starting at the guide, with the data that determine where it matches the other
// one.
class ZEOQDPolyAdaptiveExtrusionProfile {
 public:
  // The direction of a segment between two vertices, compared with the reference direction.
  enum Sense { Against = -2, Down = -1, Perpendicular = 0, Up = 1, Along = 2 };
  struct Place {
    ZEOVertex* vertex;
    ZEOMathPoint position;
    double height, length;  // along the reference direction, and along the profile
    bool isSmooth;          // the profile has no corner there
    Sense next;             // direction of the next segment
  };

  // With `onlyCorners`, vertices at which the profile turns as little as inside an edge get no place. The ranks of the
  // others then differ from those in the chain.
  ZEOQDPolyAdaptiveExtrusionProfile(const ZEOQDPolyEdgeChain& chain, const ZEOMathDirection& direction,
                                    bool onlyCorners = false);

  const ZEOQDPolyEdgeChain& GetChain() const { return _Chain; }
  // Ranks are from 0, the first vertex, to the number of edges.
  const Place& GetPlace(int rank) const { return _Places[rank]; }
  int GetLast() const { return static_cast<int>(_Places.size()) - 1; }
  // Returns -1 if the vertex isn't on the profile.
  int Locate(const ZEOVertex* vertex) const;

 private:
  const ZEOQDPolyEdgeChain _Chain;
  std::vector<Place> _Places;
};

// Cuts a chain at these vertices, and replaces them by those of the new chain. Fails if one of them isn't on the chain.
HRESULT ZEOQDPolyCutChain(const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory, ZEOQDPolyEdgeChain& chain,
                          ZEOListPtrZEOVertex& vertices, ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made);
