#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"
#include "orm/ZEOQDPolyORMElement.h"

// Creates and owns the nodes, bars, elements and iso-nodes of one working mesh.
class ZEOQDPolyORMMemory {
 public:
  ZEOQDPolyORMMemory() = default;
  ~ZEOQDPolyORMMemory();
  ZEOQDPolyORMMemory(const ZEOQDPolyORMMemory&) = delete;
  ZEOQDPolyORMMemory& operator=(const ZEOQDPolyORMMemory&) = delete;

  // Reserves memory for the bars of this many tetrahedra.
  void Reserve(std::size_t nbNodes, std::size_t nbElements) { _Edges.reserve(nbNodes + nbElements + nbElements / 8); }
  ZEOQDPolyORMNode* MakeNode(const ZEOMathPoint& position, int id);
  // Returns the existing bar between two nodes, or a new one with the next number.
  ZEOQDPolyORMEdge* GetOrMakeEdge(ZEOQDPolyORMNode* a, ZEOQDPolyORMNode* b);
  ZEOQDPolyORMIsoNode* MakeIsoNode(int id, const ZEOMathPoint& position, ZEOQDPolyORMEdge* edge);
  // Creates an element with its bars, and adds it to these and to its nodes. Returns null if its kind needs more nodes.
  ZEOQDPolyORMElement* MakeElement(int id, int type, float density, std::span<ZEOQDPolyORMNode* const> nodes);
  // Removes the element from its nodes and bars. Its memory stays.
  static void Detach(ZEOQDPolyORMElement* element);

  // Returns the bars in the order of their creation.
  const std::vector<ZEOQDPolyORMEdge*>& GetEdges() const { return _Edges; }
  // Removes the iso-nodes of all bars, so that another iso-value can follow.
  void ResetIsoNodes();

 private:
  ZEOPolyArena _Arena;
  std::vector<ZEOQDPolyORMNode*> _Nodes;
  std::vector<ZEOQDPolyORMEdge*> _Edges;
  std::vector<ZEOQDPolyORMIsoNode*> _IsoNodes;
};
