#pragma once

#include <vector>

#include "ZEOQDPolyORMInnerFacets.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Chooses the elements of a model of tetrahedra of which an iso-surface can need something, before any of them becomes
// an object: those that it may cut, those with a facet on the border or at an element of another kind, and all around
// nodes where iso-nodes may be merged. What the others hold between them is matter or void as a whole.
class ZEOQDPolyORMElementChoice {
 public:
  ZEOQDPolyORMElementChoice(const ZEOKVXOrmModel& model, const ZEOQDPolyORMSurfaceNeeds& needs)
      : _Model(model), _Needs(needs) {}

  // No when all elements are needed to tell how they lie: unless all are tetrahedra with their nodes in the usual
  // order, and neighbours lie side by side.
  [[nodiscard]] bool Run();

  // By the ranks of the model.
  bool IsNodeNeeded(int rank) const { return _NeedOfNode[rank - 1] != 0; }
  bool IsElementNeeded(int rank) const { return _StateOf[rank - 1] == Needed; }
  unsigned char GetInnerFacets(int rank) const { return _InnerFacets.GetMask(rank - 1); }
  // That of the model, or the mean over all elements around.
  float GetNodeDensity(int rank) const { return _Nodes[rank - 1].density; }

  ZEOQDPolyORMPlainCuts TakePlainCuts() { return std::move(_PlainCuts); }

 private:
  using Corners = std::array<int, 4>;  // Positions of nodes.
  struct Node {
    ZEOMathPoint place;
    float density;
  };
  bool IsDense(int node) const {
    const double density = _Nodes[node].density;
    return _Needs.reverses ? density < _Needs.iso : density > _Needs.iso;
  }
  enum State : char { LeftOut, IsCut, Needed };
  enum Need : char { NotNeeded, Alone, WithAllAround };

  void ReadNodes();
  bool ReadTags();
  bool ComputeDensities();
  bool ReadElements();
  void Cut(int element, unsigned int areDense);
  void ChooseElements();
  bool AreAllAlike() const;
  void AddBorderFacet(int element, int facet);

  bool IsTetrahedron(int element) const;
  Corners GetCorners(int element) const {
    const std::span<const int> ids = _Model.GetElementData(element + 1).nodeIds;
    Corners corners;
    for (int k = 0; k < 4; ++k) corners[k] = _AreIdsInSequence ? ids[k] - _FirstId : _Model.GetNodeRank(ids[k]) - 1;
    return corners;
  }
  ZEOQDPolyORMInnerFacets::Element Describe(int element) const {
    const std::uint64_t tag = _Tags.empty() ? 0 : static_cast<std::uint32_t>(_Tags[element]);
    return {GetCorners(element), 2 * tag + _Model.GetElementData(element + 1).isFrozen};
  }

  const ZEOKVXOrmModel& _Model;
  const ZEOQDPolyORMSurfaceNeeds _Needs;
  ZEOQDPolyORMPlainCuts _PlainCuts;
  struct Polygon {
    std::array<int, 4> isoNodes;
    int element;
  };
  std::vector<Polygon> _Polygons;
  std::vector<Node> _Nodes;
  int _FirstId = 0;
  bool _AreIdsInSequence = true;  // Those of the nodes.
  std::vector<int> _Tags;         // Of the elements; empty when there are none.
  std::vector<State> _StateOf;    // The elements.
  std::vector<Need> _NeedOfNode;
  ZEOQDPolyORMInnerFacets _InnerFacets;
};
