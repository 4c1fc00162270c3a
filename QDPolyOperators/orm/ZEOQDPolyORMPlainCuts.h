#pragma once

#include <array>
#include <cstring>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// Reserves memory for a long list to which one thread appends, and clears it. If other threads used that memory last,
// the thread would otherwise wait for each cache line separately. Clearing fetches them all at once.
template <class T>
void ZEOQDPolyORMReserve(ZEOPolyRawVector<T>& list, std::size_t count) {
  if (count <= list.capacity()) return;
  list.reserve(count);
  std::memset(static_cast<void*>(list.data() + list.size()), 0, (list.capacity() - list.size()) * sizeof(T));
}

// The bars of a tetrahedron that an iso-surface cuts, in the order of the polygon between them: counter-clockwise seen
// from the void.
struct ZEOQDPolyORMCutBars {
  int size = 0;                                 // 0, 3 or 4
  std::array<std::array<int, 2>, 4> bars = {};  // their nodes, from 0

  // `areDense` has one bit for each node that lies in the matter. `sense` is that of ZEOQDPolyORMElement.
  static const ZEOQDPolyORMCutBars& Get(unsigned int areDense, int sense);
};

// What an iso-surface and the border of the model need of most tetrahedra: those that have no element of another kind
// beside them, and no merged iso-nodes. Nothing else of them is used, so they don't become objects.
class ZEOQDPolyORMPlainCuts {
 public:
  struct Element {
    std::array<int, 4> isoNodes;  // around the polygon, from 0; -1 where there is none
    int nbFacets;                 // number of facets on the border, which are consecutive in the list
    int nbBefore;                 // number of elements of the mesh that stand before it
    int tag;                      // of its volume, 0 for none
  };
  // A node of the border counts as an iso-node on the bar from the node to itself.
  struct Facet {
    std::array<int, 3> nodes;     // counter-clockwise seen from outside
    std::array<int, 3> isoNodes;  // on the bars to the next node, -1 for none
    std::array<bool, 3> areDense;
  };
  ZEOPolyRawVector<Element> elements;
  ZEOPolyRawVector<Facet> facets;

  int GetNbIsoNodes() const { return static_cast<int>(_Ends.size()) / 2; }
  const ZEOMathPoint& GetPlace(int isoNode) const { return _Places[isoNode]; }
  // Returns the iso-node of the bar between two nodes, given by their positions in the mesh, or -1 if there is none.
  int FindIsoNode(int node, int other) const {
    if (_LastAt.empty()) return -1;
    int end = _LastAt[node];
    while (end >= 0 && _Ends[end].otherNode != other) end = _Ends[end].former;
    return end >= 0 ? end / 2 : -1;
  }

  // Must be called before the first iso-node is added.
  void Reserve(std::size_t nbNodes, std::size_t nbIsoNodes) {
    _LastAt.assign(nbNodes, -1);
    ZEOQDPolyORMReserve(_Ends, 2 * nbIsoNodes);
  }
  // New iso-nodes get their positions later from `PlaceIsoNodes`, which calls `getPlace(node, other)`.
  int GetOrAddIsoNode(int node, int other) {
    if (const int known = FindIsoNode(node, other); known >= 0) return known;
    for (const auto& [from, to] : {std::array{node, other}, {other, node}}) {
      _Ends.push_back({to, _LastAt[from]});
      _LastAt[from] = static_cast<int>(_Ends.size()) - 1;
    }
    return GetNbIsoNodes() - 1;
  }
  template <class GetPlace>
  void PlaceIsoNodes(GetPlace&& getPlace) {
    const std::size_t nbPlaced = _Places.size();
    _Places.resize(GetNbIsoNodes());
    Parallel::ForEach(_Places.size() - nbPlaced, Parallel::LongBlock, [&](int k) {
      const std::size_t isoNode = nbPlaced + k;
      _Places[isoNode] = getPlace(_Ends[2 * isoNode + 1].otherNode, _Ends[2 * isoNode].otherNode);
    });
  }
  // Returns whether an iso-node on the bars at a node is this near to the node, or to another iso-node there.
  bool AreNear(int node, const ZEOMathPoint& placeOfNode, double squareDistance) const {
    for (int end = _LastAt[node]; end >= 0; end = _Ends[end].former) {
      const ZEOMathPoint& place = _Places[end / 2];
      if (place.SquareDistanceTo(placeOfNode) <= squareDistance) return true;
      for (int other = _Ends[end].former; other >= 0; other = _Ends[other].former) {
        if (place.SquareDistanceTo(_Places[other / 2]) <= squareDistance) return true;
      }
    }
    return false;
  }

 private:
  // The two ends of a bar are stored one after the other, in the order of the iso-nodes. The ends at one node form a
  // chain.
  struct End {
    int otherNode, former;
  };
  ZEOPolyRawVector<ZEOMathPoint> _Places;
  ZEOPolyRawVector<End> _Ends;
  ZEOPolyRawVector<int> _LastAt;  // by node, -1 for none
};
