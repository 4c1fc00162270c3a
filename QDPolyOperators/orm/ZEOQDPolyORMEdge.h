#pragma once

#include "orm/ZEOQDPolyORMVertex.h"

class ZEOQDPolyORMMemory;

// A bar between two nodes, shared by all elements around it. Its iso-nodes are computed once, so that all these
// elements get the same ones.
class ZEOQDPolyORMEdge {
 public:
  // The node with the lower id comes first.
  ZEOQDPolyORMEdge(ZEOQDPolyORMNode* first, ZEOQDPolyORMNode* second, int id) : _Nodes{first, second}, _Id(id) {}

  int GetId() const { return _Id; }
  // Returns null unless the rank is 1 or 2.
  ZEOQDPolyORMNode* GetNode(int rank) const { return rank == 1 || rank == 2 ? _Nodes[rank - 1] : nullptr; }
  ZEOQDPolyORMNode* GetOtherNode(const ZEOQDPolyORMVertex* node) const { return _Nodes[_Nodes[0] == node]; }
  bool HasNode(const ZEOQDPolyORMVertex* node) const { return _Nodes[0] == node || _Nodes[1] == node; }
  double GetLength() const { return _Nodes[0]->GetPosition().DistanceTo(_Nodes[1]->GetPosition()); }

  std::span<ZEOQDPolyORMElement* const> GetElements() const { return {_Elements.begin(), _Elements.size()}; }
  // Adds the element once, even if two of its bars are this one.
  void AddElement(ZEOQDPolyORMElement* element) {
    if (_Elements.empty() || _Elements[_Elements.size() - 1] != element) _Elements.push_back(element);
  }
  void RemoveElement(ZEOQDPolyORMElement* element) { _Elements.Remove(element); }

  // The tags of edges of the origin body; usually none or one.
  std::span<const int> GetTags() const { return {_Tags.begin(), _Tags.size()}; }
  int GetFirstTag() const { return _Tags.empty() ? 0 : _Tags[0]; }
  void AddTag(int tag) { _Tags.push_back(tag); }
  void SetTags(const ZEORawCollint& tags) {
    _Tags.clear();
    for (const int tag : tags) AddTag(tag);
  }
  void SetTag(int tag) { SetTags({tag}); }

  // Returns the point between two others at which the density, linear between them, has the iso-value.
  static ZEOMathPoint GetIsoPlace(double iso, const ZEOMathPoint& low, double lowDensity, const ZEOMathPoint& high,
                                  double highDensity) {
    return low + (iso - lowDensity) / (highDensity - lowDensity) * (high - low);
  }
  // Returns 1 if the iso-value isn't strictly between the densities of the nodes.
  HRESULT ComputeIsoNodePosition(double iso, ZEOMathPoint& position) const;
  // Computes the iso-node for one iso-value. It is null if there is none, and on bars all of whose elements are frozen
  // or not optimizable. Returns 1 if it was computed before, for whatever iso-value.
  HRESULT ComputeIsoNode(double iso, ZEOQDPolyORMMemory& memory, ZEOQDPolyORMIsoNode*& isoNode);
  // Appends the iso-nodes for a rising list of iso-values, from the first node to the second or, with `reverse`, from
  // the second to the first.
  HRESULT ComputeIsoNodes(const ZEORawColldouble& isoValues, ZEOQDPolyORMMemory& memory,
                          ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes, bool reverse);
  // Returns the computed iso-node, or null unless there is exactly one.
  ZEOQDPolyORMIsoNode* GetIsoNode() const { return _IsoNodes.size() == 1 ? _IsoNodes[0] : nullptr; }
  bool HasIsoNodes() const { return !_IsoNodes.empty(); }
  void ResetIsoNodes() {
    _AreIsoNodesComputed = false;
    _IsoNodes.clear();
  }
  // Replaces the first iso-node of a bar that has any. Null removes all.
  void ReplaceIsoNode(ZEOQDPolyORMIsoNode* isoNode) {
    if (HasIsoNodes() && isoNode) _IsoNodes[0] = isoNode;
    if (!isoNode) _IsoNodes.clear();
  }

 private:
  ZEOQDPolyORMIsoNode* MakeIsoNode(int rank, double iso, ZEOQDPolyORMMemory& memory);

  ZEOQDPolyORMNode* _Nodes[2];
  ZEOSmallVector<ZEOQDPolyORMElement*, 6> _Elements;
  ZEOSmallVector<ZEOQDPolyORMIsoNode*, 1> _IsoNodes;  // from the first node to the second
  ZEOSmallVector<int, 2> _Tags;
  int _Id;
  bool _AreIsoNodesComputed = false;
};
