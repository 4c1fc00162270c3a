#pragma once

#include <functional>

#include "orm/ZEOQDPolyORMEdgeComponents.h"

class ZEOTolerance;

// Merges iso-nodes around a node that lie too close to each other: triangles between them would be needles.
class ZEOQDPolyORMIsoNodeMerger {
 public:
  using IsoNodes = ZEOColl<ZEOQDPolyORMIsoNode*>;
  // Projects iso-nodes onto cells of the origin body. The nodes around them and a length limit the movement.
  using Project = std::function<HRESULT(const IsoNodes& isoNodes, const ZEOListPtrZEOCell& cells,
                                        const ZEOListPtrZEOQDPolyORMNode& nodes, double referenceLength)>;

  ZEOQDPolyORMIsoNodeMerger(ZEOQDPolyORMMesh& mesh, const ZEOTolerance& tolerance, double iso, bool reverses,
                            Project project)
      : _Mesh(mesh),
        _Tolerance(tolerance),
        _Iso(iso),
        _Reverses(reverses),
        _Project(std::move(project)),
        _Around(mesh) {}

  // Moves the density of nodes at the iso-value a little towards the void. Must be called before iso-nodes are
  // computed.
  void MoveNodesOffIsoValue();
  // `mergedNodes` receives nodes with the iso-nodes that replaced them.
  HRESULT MergeIsoNodesTooClose(double mergeTolerance, ZEOMapOfPtrToPtr& mergedNodes);
  // Returns the iso-nodes that were moved off their bars by more than half the resolution.
  const std::vector<const ZEOQDPolyORMIsoNode*>& GetMoved() const { return _Moved; }

 private:
  using Edges = std::vector<ZEOQDPolyORMEdge*>;

  void MergeIsoNodesAroundNode(ZEOQDPolyORMNode& node, ZEOMapOfPtrToPtr& mergedNodes);
  int CountUncutParts() const;
  void RemoveBubble(ZEOQDPolyORMNode& node);
  // Returns the iso-node nearest to the node, which represents the component, or null if a bar has none.
  ZEOQDPolyORMIsoNode* MergeIsoNodesOfComponent(const Edges& edges, const ZEOQDPolyORMNode& node, bool projects);
  bool KeepsSurfaceWhole(const Edges& cluster, const ZEOQDPolyORMNode& node) const;
  ZEOQDPolyORMIsoNode* MergeCluster(const Edges& edges, bool projects);
  void ReplaceNode(ZEOQDPolyORMNode& node, ZEOQDPolyORMIsoNode& isoNode, ZEOMapOfPtrToPtr& mergedNodes);
  bool IsAt(const ZEOQDPolyORMNode& node, const ZEOQDPolyORMIsoNode& isoNode) const;
  static bool IsNodeOnTaggedBorder(const ZEOQDPolyORMNode& node);
  void SpreadMergedIsoNodes(const ZEOQDPolyORMNode& node, const IsoNodes& isoNodes,
                            const std::vector<Edges>& sheets) const;

  ZEOQDPolyORMMesh& _Mesh;
  const ZEOTolerance& _Tolerance;
  const double _Iso;
  const bool _Reverses;
  const Project _Project;
  double _MergeTolerance = 0.0;
  std::vector<const ZEOQDPolyORMIsoNode*> _Moved;
  ZEOQDPolyORMEdgeComponents _Around;  // the bars of the node
};
