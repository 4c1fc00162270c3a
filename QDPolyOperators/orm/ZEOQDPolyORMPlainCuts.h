#pragma once

#include <array>
#include <cstring>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

// Room for a long list to which one thread appends. Where other threads worked last, it would wait for each line of the
// cache by itself; clearing gets them all at once.
template <class T>
void ZEOQDPolyORMReserve(ZEOPolyRawVector<T>& list, std::size_t count) {
  if (count <= list.capacity()) return;
  list.reserve(count);
  std::memset(static_cast<void*>(list.data() + list.size()), 0, (list.capacity() - list.size()) * sizeof(T));
}

// The bars of a tetrahedron that an iso-surface cuts, in the order in which its polygon runs around: counter-clockwise
// seen from the void.
struct ZEOQDPolyORMCutBars {
  int size = 0;                                 // 0, 3 or 4
  std::array<std::array<int, 2>, 4> bars = {};  // Their nodes, from 0.

  // `areDense` has one bit for each node that lies in the matter. The sense is that of ZEOQDPolyORMElement.
  static const ZEOQDPolyORMCutBars& Get(unsigned int areDense, int sense);
};

// What an iso-surface and the border of the model have of most tetrahedra: those beside which no other kind of element
// lies, and no iso-nodes are merged. Nothing else is asked of them, so they don't become objects.
class ZEOQDPolyORMPlainCuts {
 public:
  struct Element {
    std::array<int, 4> isoNodes;  // Around the polygon, from 0. -1 behind the last one of a triangle, and without any.
    int nbFacets;                 // On the border. They follow each other in the list.
    int nbBefore;                 // So many elements of the mesh stand in front of it.
    int tag;                      // Of its volume, 0 for none.
  };
  // A node of the border counts as an iso-node on the bar from itself to itself.
  struct Facet {
    std::array<int, 3> nodes;     // Turning counter-clockwise seen from outside.
    std::array<int, 3> isoNodes;  // On the bars to the next node, -1 for none.
    std::array<bool, 3> areDense;
  };
  ZEOPolyRawVector<Element> elements;
  ZEOPolyRawVector<Facet> facets;

  int GetNbIsoNodes() const { return static_cast<int>(_Ends.size()) / 2; }
  const ZEOMathPoint& GetPlace(int isoNode) const { return _Places[isoNode]; }
  // That of the bar between two nodes, by their positions in the mesh. -1 when none is there.
  int FindIsoNode(int node, int other) const {
    if (_LastAt.empty()) return -1;
    int end = _LastAt[node];
    while (end >= 0 && _Ends[end].otherNode != other) end = _Ends[end].former;
    return end >= 0 ? end / 2 : -1;
  }

  // Before the first iso-node.
  void Reserve(std::size_t nbNodes, std::size_t nbIsoNodes) {
    _LastAt.assign(nbNodes, -1);
    ZEOQDPolyORMReserve(_Ends, 2 * nbIsoNodes);
  }
  // A new one gets its place afterwards, from `getPlace(node, other)`.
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
  // Does any of them on the bars at a node lie so near to the node, or to another one there?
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
  // The two ends of a bar stand one behind the other, in the order of the iso-nodes. Those at one node are a chain.
  struct End {
    int otherNode, former;
  };
  ZEOPolyRawVector<ZEOMathPoint> _Places;
  ZEOPolyRawVector<End> _Ends;
  ZEOPolyRawVector<int> _LastAt;  // By node, -1 for none.
};
