#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

// Finds how the bars at one node or a few hang together: those of one element that are alike, cut by the iso-surface or
// not. That tells how matter and void meet there. One object serves many questions on one mesh.
class ZEOQDPolyORMEdgeComponents {
 public:
  using Component = std::vector<ZEOQDPolyORMEdge*>;

  explicit ZEOQDPolyORMEdgeComponents(const ZEOQDPolyORMMesh& mesh) : _PositionOf(mesh.GetEdges().size() + 1, None) {}

  // Each bar ends at one of the nodes at least, and is given once.
  void GenerateEdgeComponents(std::span<ZEOQDPolyORMNode* const> nodes, std::span<ZEOQDPolyORMEdge* const> edges);

  int GetNbCut() const { return _NbCut; }
  int GetNbUncut() const { return _NbUncut; }
  // In the order of their first bars.
  std::vector<Component> GetCut() const { return Collect(true); }
  std::vector<Component> GetUncut() const { return Collect(false); }

 private:
  static constexpr int None = -1;

  int FindFirst(int position) {
    while (_Former[position] != position) position = _Former[position] = _Former[_Former[position]];
    return position;
  }
  std::vector<Component> Collect(bool cut) const;

  std::vector<int> _PositionOf;  // By the number of the bar; none between two questions.
  std::vector<ZEOQDPolyORMEdge*> _Edges;
  std::vector<int> _Former;  // Leads to a bar further in front of the same component, at last to the first.
  int _NbCut = 0, _NbUncut = 0;
};

// Does the bar lie on the border of the model, or of the part of it that is optimised?
bool ZEOQDPolyORMIsBorderEdge(const ZEOQDPolyORMEdge& edge, bool ofOptimizedPart);
