#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

// Groups the bars at one or a few nodes: two bars of one element are connected if the iso-surface cuts both or neither.
// This shows how matter and void meet there. One object can be used for many nodes of a mesh.
class ZEOQDPolyORMEdgeComponents {
 public:
  using Component = std::vector<ZEOQDPolyORMEdge*>;

  explicit ZEOQDPolyORMEdgeComponents(const ZEOQDPolyORMMesh& mesh) : _PositionOf(mesh.GetEdges().size() + 1, None) {}

  // Each bar must end at one of the nodes, and be listed once.
  void GenerateEdgeComponents(std::span<ZEOQDPolyORMNode* const> nodes, std::span<ZEOQDPolyORMEdge* const> edges);

  int GetNbCut() const { return _NbCut; }
  int GetNbUncut() const { return _NbUncut; }
  // The components are in the order of their first bars.
  std::vector<Component> GetCut() const { return Collect(true); }
  std::vector<Component> GetUncut() const { return Collect(false); }

 private:
  static constexpr int None = -1;

  int FindFirst(int position) {
    while (_Former[position] != position) position = _Former[position] = _Former[_Former[position]];
    return position;
  }
  std::vector<Component> Collect(bool cut) const;

  std::vector<int> _PositionOf;  // by number of the bar; `None` between two calls
  std::vector<ZEOQDPolyORMEdge*> _Edges;
  std::vector<int> _Former;  // position of an earlier bar of the component, or its own for the first one
  int _NbCut = 0, _NbUncut = 0;
};

// Returns whether the bar lies on the border of the model, or of the part of it that is optimised.
bool ZEOQDPolyORMIsBorderEdge(const ZEOQDPolyORMEdge& edge, bool ofOptimizedPart);
