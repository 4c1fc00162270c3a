#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"
#include "orm/ZEOQDPolyORMElement.h"

// Makes the nodes, bars, elements and iso-nodes of one working mesh. They end with it.
class ZEOQDPolyORMMemory {
 public:
  ZEOQDPolyORMMemory() = default;
  ~ZEOQDPolyORMMemory();
  ZEOQDPolyORMMemory(const ZEOQDPolyORMMemory&) = delete;
  ZEOQDPolyORMMemory& operator=(const ZEOQDPolyORMMemory&) = delete;

  // Room for the bars of so many tetrahedra.
  void Reserve(std::size_t nbNodes, std::size_t nbElements) { _Edges.reserve(nbNodes + nbElements + nbElements / 8); }
  ZEOQDPolyORMNode* MakeNode(const ZEOMathPoint& position, int id);
  // The bar between two nodes: the one that is there, or a new one with the next number.
  ZEOQDPolyORMEdge* GetOrMakeEdge(ZEOQDPolyORMNode* a, ZEOQDPolyORMNode* b);
  ZEOQDPolyORMIsoNode* MakeIsoNode(int id, const ZEOMathPoint& position, ZEOQDPolyORMEdge* edge);
  // With its bars, and known to them and to its nodes. Null when its kind needs more nodes.
  ZEOQDPolyORMElement* MakeElement(int id, int type, float density, std::span<ZEOQDPolyORMNode* const> nodes);
  // Nodes and bars forget the element, whose memory stays.
  static void Detach(ZEOQDPolyORMElement* element);

  // In the order of their creation.
  const std::vector<ZEOQDPolyORMEdge*>& GetEdges() const { return _Edges; }
  // Of all bars; another iso-value may follow.
  void ResetIsoNodes();

 private:
  ZEOPolyArena _Arena;
  std::vector<ZEOQDPolyORMNode*> _Nodes;
  std::vector<ZEOQDPolyORMEdge*> _Edges;
  std::vector<ZEOQDPolyORMIsoNode*> _IsoNodes;
};
