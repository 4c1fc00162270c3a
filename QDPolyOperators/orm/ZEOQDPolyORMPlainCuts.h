#pragma once

#include <array>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"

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
  std::vector<Element> elements;
  std::vector<Facet> facets;

  int GetNbIsoNodes() const { return static_cast<int>(_Places.size()); }
  const ZEOMathPoint& GetPlace(int isoNode) const { return _Places[isoNode]; }
  // That of the bar between two nodes, by their positions in the mesh. -1 when none is there.
  int FindIsoNode(int node, int other) const;

  // Before the first iso-node. What isn't used of the room costs nothing.
  void Reserve(std::size_t nbNodes, std::size_t nbIsoNodes) {
    _LastAt.assign(nbNodes, -1);
    _Places.reserve(nbIsoNodes);
    _Ends.reserve(2 * nbIsoNodes);
  }
  // Answers the iso-node. A new one is told of the others around both nodes with `meet(node, place of the other)`.
  template <class GetPlace, class Meet>
  int GetOrAddIsoNode(int node, int other, GetPlace&& getPlace, Meet&& meet) {
    if (const int known = FindIsoNode(node, other); known >= 0) return known;
    const ZEOMathPoint& place = _Places.emplace_back(getPlace());
    for (const auto& [from, to] : {std::array{node, other}, {other, node}}) {
      for (int end = _LastAt[from]; end >= 0; end = _Ends[end].former) meet(from, place, _Places[end / 2]);
      _Ends.push_back({to, _LastAt[from]});
      _LastAt[from] = static_cast<int>(_Ends.size()) - 1;
    }
    return GetNbIsoNodes() - 1;
  }

 private:
  // The two ends of a bar stand one behind the other, in the order of the iso-nodes. Those at one node are a chain.
  struct End {
    int otherNode, former;
  };
  std::vector<ZEOMathPoint> _Places;
  std::vector<End> _Ends;
  std::vector<int> _LastAt;  // By node, -1 for none.
};
