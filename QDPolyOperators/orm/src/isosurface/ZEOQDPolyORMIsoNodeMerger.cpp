/*
 * Merges iso-nodes that lie within a tolerance of each other around a mesh node. Densities too
 * near the iso-value are first moved off it. A pass over the nodes then computes the iso-nodes of
 * their bars, sorts the bars into connected groups and merges close iso-nodes group by group,
 * unless that would pinch the surface. The results stay in the mesh: bars get new iso-nodes, and a
 * bubble gets a new density. As a merged iso-node keeps the nodes around it from being treated
 * again, the outcome depends on the order of the nodes.
 */
#include "ZEOQDPolyORMIsoNodeMerger.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

namespace {

ZEOListPtrZEOQDPolyORMNode GetNodesOf(const std::vector<ZEOQDPolyORMEdge*>& edges) {
  ZEOListPtrZEOQDPolyORMNode nodes;
  for (const ZEOQDPolyORMEdge* edge : edges) {
    nodes.AppendOnce(edge->GetNode(1));
    nodes.AppendOnce(edge->GetNode(2));
  }
  return nodes;
}

// The link condition of edge contractions. When one vertex replaces several iso-nodes around a node, no edge between it
// and another vertex may have more than two polygons, neither on the border of the matter nor on that of the void.
// Otherwise the surface is pinched there, and may close off parts without extent. All polygons that count lie in the
// elements around the node.
class LinkCondition {
 public:
  LinkCondition(const std::vector<ZEOQDPolyORMEdge*>& cluster, double iso, bool reverses)
      : _Cluster(cluster), _Merged(cluster[0]->GetIsoNode()), _Iso(iso), _Reverses(reverses) {}

  bool IsMet() const { return _IsMet; }

  void AddElement(const ZEOQDPolyORMElement& element) {
    int nodes[2][4], count[2] = {};  // by side
    for (int k = 0; k < 4; ++k) {
      const bool side = IsDense(*element.GetNodes()[k]);
      nodes[side][count[side]++] = k;
    }
    if (count[0] == 0 || count[1] == 0) return;
    // If nodes 1 and 2 are dense and 0 and 3 aren't, count[0] is 2, so own is {1, 2} and others is
    // {0, 3}. If one node is alone on its side, own is that node and others holds the three
    // across.
    const int* own = nodes[count[0] != 1];  // a single one, or two
    const int* others = nodes[count[0] == 1];
    // Consecutive corners lie on bars with a common node, so they follow the outline: 1-0, 1-3,
    // 2-3, 2-0 in the example. Another order would give a quadrangle that crosses itself, with
    // edges that don't exist.
    Polygon cut = {GetVertex(element, own[0], others[0]), GetVertex(element, own[0], others[1])};
    if (count[0] == 2) {
      cut.insert(cut.end(), {GetVertex(element, own[1], others[1]), GetVertex(element, own[1], others[0])});
    } else {
      cut.push_back(GetVertex(element, own[0], others[2]));
    }
    for (const bool side : {false, true}) AddPolygon(cut, side);
    for (int facet = 0; facet < 4; ++facet) {
      const ZEOQDPolyORMElement* neighbour = element.GetNeighbour(facet);
      // Elements that aren't normal are left out of the count, so a facet towards one is border
      // just like a facet without a neighbour.
      if (!neighbour || !neighbour->IsNormal()) AddBorder(element, element.GetOutwardFacet(facet));
    }
  }

 private:
  using Vertex = const void;  // a node, an iso-node, or a bar whose iso-node isn't computed yet
  using Polygon = std::vector<Vertex*>;

  bool IsDense(const ZEOQDPolyORMNode& node) const {
    return _Reverses ? node.GetDensity() < _Iso : node.GetDensity() > _Iso;
  }
  Vertex* GetVertex(const ZEOQDPolyORMElement& element, int a, int b) const {
    const ZEOQDPolyORMEdge* bar = element.GetBarBetween(a, b);
    // This carries out the contraction: bars of the cluster give equal corners, which AddPolygon
    // then removes. Bars that were merged earlier share an iso-node and coincide likewise.
    if (std::ranges::count(_Cluster, bar) > 0) return _Merged;
    return bar->GetIsoNode() ? static_cast<Vertex*>(bar->GetIsoNode()) : bar;
  }

  // Adds the two parts of a facet that is cut.
  void AddBorder(const ZEOQDPolyORMElement& element, std::array<int, 3> facet) {
    const auto isDense = [&](int k) { return IsDense(*element.GetNodes()[k]); };
    const auto nbDense = std::ranges::count_if(facet, isDense);
    if (nbDense == 0 || nbDense == 3) return;
    while (isDense(facet[0]) != (nbDense == 1)) std::ranges::rotate(facet, facet.begin() + 1);
    const auto [lone, next, last] = facet;
    Vertex *first = GetVertex(element, lone, next), *second = GetVertex(element, lone, last);
    AddPolygon({element.GetNodes()[lone], first, second}, isDense(lone));
    AddPolygon({first, element.GetNodes()[next], element.GetNodes()[last], second}, isDense(next));
  }

  // Adds what is left of the polygon after the contraction.
  void AddPolygon(Polygon polygon, bool side) {
    // std::unique doesn't compare the last corner with the first, hence the next line. With M for
    // the merged vertex, M, M, a, b and M, a, b, M both end as a triangle.
    polygon.erase(std::unique(polygon.begin(), polygon.end()), polygon.end());
    if (polygon.front() == polygon.back()) polygon.pop_back();
    const std::size_t size = polygon.size();
    // A quadrangle M, a, M, b is folded onto itself and has no area, so its edges must not count.
    if (size < 3 || (size == 4 && (polygon[0] == polygon[2] || polygon[1] == polygon[3]))) return;
    for (std::size_t k = 0; k < size; ++k) {
      if (polygon[k] != _Merged) continue;
      for (Vertex* other : {polygon[(k + 1) % size], polygon[(k + size - 1) % size]}) {
        // A polygon has two edges at the merged vertex. Two polygons on one side share an edge
        // where the surface is whole; a third shows that sheets would meet there.
        if (++_NbPolygons[side][other] > 2) _IsMet = false;
      }
    }
  }

  const std::vector<ZEOQDPolyORMEdge*>& _Cluster;
  Vertex* const _Merged;
  const double _Iso;
  const bool _Reverses;
  std::map<Vertex*, int> _NbPolygons[2];  // at the edges to these vertices, in the void and in the matter
  bool _IsMet = true;
};

}  // namespace

// A node within the tolerance lands a full tolerance on the void side, even if it was slightly
// dense. With iso 0.3 and a tolerance of 0.01, a density of 0.305 becomes 0.29, or 0.31 if the
// sides are reversed.
void ZEOQDPolyORMIsoNodeMerger::MoveNodesOffIsoValue() {
  const double step = _Tolerance.EpsgForRelativeTest() * (_Reverses ? 1.0 : -1.0);
  const ZEORef<ZEOPolyBody> moved(ZEOPolyBody::NewNative(0));
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  const bool isCaptured = folder && IsDebugging();
  for (ZEOQDPolyORMNode* node : _Mesh.GetNodes()) {
    if (std::abs(_Iso - node->GetDensity()) >= _Tolerance.EpsgForRelativeTest()) continue;
    node->SetDensity(static_cast<float>(_Iso + step));
    if (isCaptured) Poly::MakeVertex(moved.Get(), node->GetReferencePosition());
  }
  // Vertices are made for the capture alone, so this also returns without a folder, before the
  // null pointer could reach the call below.
  if (moved->GetNbVertices() == 0) return;
  Trace() << "WARNING: " << moved->GetNbVertices() << " nodes are at the isoValue\n";
  ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, "visu_NodeAtIso.poly", moved.Get());
}

HRESULT ZEOQDPolyORMIsoNodeMerger::MergeIsoNodesTooClose(double mergeTolerance, ZEOMapOfPtrToPtr& mergedNodes) {
  _MergeTolerance = mergeTolerance;
  std::vector<ZEOQDPolyORMIsoNode*> isoNodes;
  for (ZEOQDPolyORMNode* node : _Mesh.GetNodes()) {
    isoNodes.clear();
    bool isFree = true;
    for (ZEOQDPolyORMEdge* edge : node->GetEdges()) {
      ZEOQDPolyORMIsoNode* isoNode;
      if (edge->ComputeIsoNode(_Iso, _Mesh.GetMemory(), isoNode) < 0) return E_FAIL;
      if (!isoNode) continue;
      // MergeCluster replaces iso-nodes just on bars of this node. Merging a merged one again
      // would tear it from its bars elsewhere, so a single one excludes the node.
      isFree = isFree && !isoNode->IsMerged() && isoNode->GetLocationOnEdge() == ZEOQDPolyORMIsoNode::Inside;
      isoNodes.push_back(isoNode);
    }
    if (!isFree || isoNodes.empty()) continue;
    if (isoNodes.size() == 1) {
      if (!IsAt(*node, *isoNodes[0]) || !IsNodeOnTaggedBorder(*node)) continue;
      TraceDetail("WARNING: a node is too close to its iso-node (only one). Merge them.");
      ReplaceNode(*node, *isoNodes[0], mergedNodes);
      continue;
    }
    bool areClose = false;
    for (std::size_t i = 1; i < isoNodes.size() && !areClose; ++i) {
      areClose = std::any_of(isoNodes.begin(), isoNodes.begin() + i, [&](const ZEOQDPolyORMIsoNode* other) {
        return other->GetPosition().DistanceTo(isoNodes[i]->GetPosition()) <= mergeTolerance;
      });
    }
    if (areClose) MergeIsoNodesAroundNode(*node, mergedNodes);
  }
  return S_OK;
}

// Several separate uncut parts stop the merge, and a node without uncut bars is a bubble. A single
// sheet is merged and projected at once. With more sheets, projection waits until they have been
// spread.
void ZEOQDPolyORMIsoNodeMerger::MergeIsoNodesAroundNode(ZEOQDPolyORMNode& node, ZEOMapOfPtrToPtr& mergedNodes) {
  ZEOQDPolyORMNode* const nodes[] = {&node};
  _Around.GenerateEdgeComponents(nodes, node.GetEdges());
  if (CountUncutParts() > 1) return TraceDetail("WARNING : Merging, case multi-holes.");
  if (_Around.GetNbUncut() == 0) return RemoveBubble(node);

  const std::vector<Edges> sheets = _Around.GetCut();
  if (sheets.size() == 1) {
    ZEOQDPolyORMIsoNode* isoNode = MergeIsoNodesOfComponent(sheets[0], node, true);
    if (isoNode && isoNode->IsMerged() && IsAt(node, *isoNode) && IsNodeOnTaggedBorder(node)) {
      ReplaceNode(node, *isoNode, mergedNodes);
      if (IsDebugging()) {
        Trace() << "Node too close to the merged iso-nodes:" << node.GetPosition() << "\n";
      }
    }
    return;
  }
  // Several sheets pass the node, and must stay apart.
  IsoNodes kept;
  for (const Edges& edges : sheets) {
    ZEOQDPolyORMIsoNode* isoNode = MergeIsoNodesOfComponent(edges, node, false);
    if (!isoNode) return;
    if (!isoNode->IsMerged()) isoNode->SetMergedEdges(true, {edges[0]});
    kept.Append(isoNode);
  }
  // Spreading comes before projection, as it would otherwise pull the iso-nodes off their origin
  // cells again. Until then MergeCluster keeps these cells in the iso-nodes.
  SpreadMergedIsoNodes(node, kept, sheets);
  for (int k = 1; k <= kept.Size(); ++k) {
    const Edges& edges = sheets[k - 1];
    const ZEOListPtrZEOCell cells = kept[k]->GetOriginCells();
    if (cells.Size() > 0) _Project({kept[k]}, cells, GetNodesOf(edges), edges[0]->GetLength());
  }
}

// Parts that touch the border of the model count as one, as they are connected outside.
int ZEOQDPolyORMIsoNodeMerger::CountUncutParts() const {
  // If two of three parts touch the border, nbInside is 1 and the result 2, so the caller gives
  // up. If both of two parts touch it, the result is 1 and merging goes on.
  if (_Around.GetNbUncut() < 2) return _Around.GetNbUncut();
  int nbInside = 0;
  for (const Edges& edges : _Around.GetUncut()) {
    nbInside += std::ranges::none_of(edges, [](const auto* edge) { return ZEOQDPolyORMIsBorderEdge(*edge, false); });
  }
  return nbInside < _Around.GetNbUncut() ? nbInside + 1 : nbInside;
}

// Moves a node that is alone on its side, with iso-nodes all around it, to the other side.
void ZEOQDPolyORMIsoNodeMerger::RemoveBubble(ZEOQDPolyORMNode& node) {
  TraceDetail("WARNING : Merging, case bubble.");
  const double step = _Tolerance.LargeEpsgForRelativeTest();
  // All bars of the node are cut, so its neighbours lie on the other side, and no bar is cut after
  // the switch. With iso 0.3 and a step of 0.05, 0.1 becomes 0.35.
  node.SetDensity(static_cast<float>(node.GetDensity() <= _Iso ? _Iso + step : _Iso - step));
  for (ZEOQDPolyORMEdge* edge : node.GetEdges()) edge->ReplaceIsoNode(nullptr);
}

// Clusters are fixed before the first merge, so a new middle can't draw in more iso-nodes. With a
// tolerance of 1, places at 0, 0.9 and 1.8 on a line form one cluster.
ZEOQDPolyORMIsoNode* ZEOQDPolyORMIsoNodeMerger::MergeIsoNodesOfComponent(const Edges& edges,
                                                                         const ZEOQDPolyORMNode& node, bool projects) {
  // Iso-nodes are merged if they are connected by steps within the tolerance, unless that would pinch the surface.
  const int count = static_cast<int>(edges.size());
  ZEODisjointSets clusters(count);
  const auto getPlace = [&](int k) -> const ZEOMathPoint& { return edges[k]->GetIsoNode()->GetPosition(); };
  for (int i = 0; i < count; ++i) {
    if (!edges[i]->GetIsoNode()) {
      Trace() << "WARNING : an edge without an isoValue is in a piece of surface.\n";
      return nullptr;
    }
    for (int j = 0; j < i; ++j) {
      if (getPlace(i).DistanceTo(getPlace(j)) <= _MergeTolerance) clusters.Join(i, j);
    }
  }
  for (int i = 0; i < count; ++i) {
    Edges cluster;
    for (int j = i; j < count; ++j) {
      // This needs Find to return the smallest index of a set, since members before i aren't
      // visited.
      if (clusters.Find(j) == i) cluster.push_back(edges[j]);
    }
    if (cluster.size() > 1 && KeepsSurfaceWhole(cluster, node)) MergeCluster(cluster, projects);
  }
  const auto getDistance = [&](const ZEOQDPolyORMEdge* edge) {
    return edge->GetIsoNode()->GetPosition().DistanceTo(node.GetPosition());
  };
  return (*std::ranges::min_element(edges, {}, getDistance))->GetIsoNode();
}

bool ZEOQDPolyORMIsoNodeMerger::KeepsSurfaceWhole(const Edges& cluster, const ZEOQDPolyORMNode& node) const {
  LinkCondition condition(cluster, _Iso, _Reverses);
  for (const ZEOQDPolyORMElement* element : node.GetElements()) {
    if (element->IsNormal()) condition.AddElement(*element);
  }
  return condition.IsMet();
}

ZEOQDPolyORMIsoNode* ZEOQDPolyORMIsoNodeMerger::MergeCluster(const Edges& edges, bool projects) {
  ZEOMathPoint middle;
  ZEOListPtrZEOCell originCells;
  ZEOListPtrZEOQDPolyORMEdge merged;
  for (ZEOQDPolyORMEdge* edge : edges) {
    const ZEOQDPolyORMIsoNode* isoNode = edge->GetIsoNode();
    middle = middle + 1.0 / edges.size() * isoNode->GetPosition();
    if (isoNode->IsMovedOntoOrigin()) originCells.Append(isoNode->GetOriginCells());
    merged.Append(edge);
  }
  ZEOQDPolyORMIsoNode* isoNode = _Mesh.GetMemory().MakeIsoNode(0, middle, nullptr);
  // The old places are read here, so the bars may get the new iso-node only at the end. Projection
  // comes later and doesn't count as a move.
  const bool isMoved = std::ranges::any_of(edges, [&](const ZEOQDPolyORMEdge* edge) {
    return edge->GetIsoNode()->GetPosition().DistanceTo(middle) > 0.5 * _Tolerance.GetResolution();
  });
  if (isMoved) _Moved.push_back(isoNode);
  isoNode->SetMergedEdges(true, merged);
  originCells.RemoveDuplicates();
  if (originCells.Size() > 0) {
    if (projects) {
      _Project({isoNode}, originCells, GetNodesOf(edges), edges[0]->GetLength());
    } else {
      isoNode->AddOriginCells(originCells);
    }
  }
  for (ZEOQDPolyORMEdge* edge : edges) edge->ReplaceIsoNode(isoNode);
  return isoNode;
}

void ZEOQDPolyORMIsoNodeMerger::ReplaceNode(ZEOQDPolyORMNode& node, ZEOQDPolyORMIsoNode& isoNode,
                                            ZEOMapOfPtrToPtr& mergedNodes) {
  mergedNodes.Set(static_cast<const ZEOQDPolyORMVertex*>(&node), static_cast<ZEOQDPolyORMVertex*>(&isoNode));
  _Moved.push_back(&isoNode);
  isoNode.SetPosition(node.GetPosition());
}

bool ZEOQDPolyORMIsoNodeMerger::IsAt(const ZEOQDPolyORMNode& node, const ZEOQDPolyORMIsoNode& isoNode) const {
  return node.GetPosition().SquareDistanceTo(isoNode.GetPosition()) <= _Tolerance.SquareResolutionForLengthTest();
}

bool ZEOQDPolyORMIsoNodeMerger::IsNodeOnTaggedBorder(const ZEOQDPolyORMNode& node) {
  if (node.GetFirstTag() != 0) return true;
  ZEORawCollint facets;
  for (const ZEOQDPolyORMEdge* edge : node.GetEdges()) {
    if (edge->GetFirstTag() != 0) return true;
    for (const ZEOQDPolyORMElement* element : edge->GetElements()) {
      facets.RemoveAll();
      element->GetFacetsOfBar(edge, facets);
      if (std::ranges::any_of(facets, [&](int facet) { return element->GetFacetTag(facet) != 0; })) return true;
    }
  }
  return false;
}

// Moves iso-nodes away from the node until the sheets are about as far apart as the tolerance. They stay on their bars.
// Iso-nodes that stand for several bars aren't moved, as the surface could intersect itself.
void ZEOQDPolyORMIsoNodeMerger::SpreadMergedIsoNodes(const ZEOQDPolyORMNode& node, const IsoNodes& isoNodes,
                                                     const std::vector<Edges>& sheets) const {
  double gap = _MergeTolerance;
  for (int i = 1; i <= isoNodes.Size(); ++i) {
    for (int j = 1; j < i; ++j) {
      const double distance = isoNodes[i]->GetPosition().DistanceTo(isoNodes[j]->GetPosition());
      // Iso-nodes in the same place are left out, as a gap of zero would make the factor below
      // infinite.
      if (distance > 0.0) gap = std::min(gap, distance);
    }
  }
  if (gap == _MergeTolerance) return;
  const ZEOMathPoint& centre = node.GetPosition();
  for (int k = 1; k <= isoNodes.Size(); ++k) {
    if (isoNodes[k]->GetMergedEdges().Size() > 1) continue;
    const double farthest = 0.5 * std::ranges::min(sheets[k - 1] | std::views::transform(&ZEOQDPolyORMEdge::GetLength));
    const ZEOMathVector arm = isoNodes[k]->GetPosition() - centre;
    // All arms grow by the same factor, which brings the gap to the tolerance unless a limit acts
    // or an iso-node has to stay. With a tolerance of 1, a gap of 0.25 and an arm of 0.5, the aim
    // is 2; if the shortest bar of the sheet measures 3, the arm stops at 1.5.
    const double length = arm.Norm(), aimed = std::min(_MergeTolerance / gap * length, farthest);
    if (aimed > length && length > 0.0) isoNodes[k]->SetPosition(centre + aimed / length * arm);
  }
}
