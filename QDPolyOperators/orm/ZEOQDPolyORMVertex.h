#pragma once

#include <span>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOQDPolyORMEdge;
class ZEOQDPolyORMElement;

// The objects of a working mesh belong to it. They aren't reference-counted, and what they refer to exists as long as
// they do.

// A point of the mesh. Computations use its position. The reference position of a node is the one that the model has or
// will receive. For an iso-node, it is the point on the bar, from which the iso-node may be moved onto the origin body.
class ZEOQDPolyORMVertex {
 public:
  const ZEOMathPoint& GetPosition() const { return _Position; }
  const ZEOMathPoint& GetReferencePosition() const { return _ReferencePosition; }
  void SetPosition(const ZEOMathPoint& position) { _Position = position; }
  void SetReferencePosition(const ZEOMathPoint& position) { _ReferencePosition = position; }
  bool IsIsoNode() const { return _IsIsoNode; }
  // The id in the model or, for an iso-node, the rank of its iso-value, which is 0 if there is only one.
  int GetId() const { return _Id; }

 protected:
  ZEOQDPolyORMVertex(const ZEOMathPoint& position, int id, bool isIsoNode)
      : _Position(position), _ReferencePosition(position), _Id(id), _IsIsoNode(isIsoNode) {}

 private:
  ZEOMathPoint _Position, _ReferencePosition;
  int _Id;
  bool _IsIsoNode;
};

// A node of the model, with its density.
class ZEOQDPolyORMNode : public ZEOQDPolyORMVertex {
 public:
  ZEOQDPolyORMNode(const ZEOMathPoint& position, int id) : ZEOQDPolyORMVertex(position, id, false) {}

  // The bars that end here, and the elements around.
  std::span<ZEOQDPolyORMEdge* const> GetEdges() const { return {_Edges.begin(), _Edges.size()}; }
  std::span<ZEOQDPolyORMElement* const> GetElements() const { return {_Elements.begin(), _Elements.size()}; }
  void AddEdge(ZEOQDPolyORMEdge* edge) { _Edges.push_back(edge); }
  // Adds the element once, even if it names the node twice.
  void AddElement(ZEOQDPolyORMElement* element) {
    if (_Elements.empty() || _Elements[_Elements.size() - 1] != element) _Elements.push_back(element);
  }
  void RemoveElement(ZEOQDPolyORMElement* element) { _Elements.Remove(element); }
  // Returns null if no edge joins the nodes.
  ZEOQDPolyORMEdge* FindEdgeTo(const ZEOQDPolyORMNode* other) const;

  // The tags of the cells of the origin body to which the model links the node.
  const ZEORawCollint& GetTags() const { return _Tags; }
  void SetTags(const ZEORawCollint& tags) { _Tags = tags; }
  void AddTag(int tag) { _Tags.Append(tag); }
  int GetFirstTag() const { return _Tags.Get(1); }

  float GetDensity() const { return _Density; }
  void SetDensity(float density) {
    _Density = density;
    _IsDensityComputed = true;
  }
  bool IsDensityComputed() const { return _IsDensityComputed; }
  // Computes the mean density of the elements around the node, weighted by their size with `weighted`. Frozen elements
  // have the density 1 or, with `ignoreFrozen`, are left out. An existing density is kept.
  HRESULT ComputeDensity(bool ignoreFrozen, bool weighted);

  // For nodes inside a frozen element that was divided.
  void SetFrozen() { _IsFrozen = true; }

  // The position among the nodes of the model, from 0. Nodes that were added follow them.
  int GetPositionInMesh() const { return _PositionInMesh; }
  void SetPositionInMesh(int position) { _PositionInMesh = position; }

 private:
  int _PositionInMesh = 0;
  float _Density = 0.0f;
  bool _IsDensityComputed = false;
  bool _IsFrozen = false;
  ZEORawCollint _Tags;
  ZEOSmallVector<ZEOQDPolyORMEdge*, 14> _Edges;
  ZEOSmallVector<ZEOQDPolyORMElement*, 24> _Elements;
};
using ZEOListPtrZEOQDPolyORMNode = ZEOColl<ZEOQDPolyORMNode*>;
using ZEOListPtrZEOQDPolyORMEdge = ZEOColl<ZEOQDPolyORMEdge*>;

// The point of a bar where the density has an iso-value.
class ZEOQDPolyORMIsoNode : public ZEOQDPolyORMVertex {
 public:
  enum Location { Inside = 0, AtFirstNode = 1, AtSecondNode = 2, AtBothNodes = 3 };

  // Without an edge, it stands for several merged iso-nodes.
  ZEOQDPolyORMIsoNode(int id, const ZEOMathPoint& position, ZEOQDPolyORMEdge* edge)
      : ZEOQDPolyORMVertex(position, id, true), _Edge(edge) {}

  int GetLocationOnEdge() const { return _Location; }
  void SetLocationOnEdge(int location) { _Location = location; }
  // Returns the bar to which this iso-node alone belongs. Null for a merged one, and for one that was replaced.
  const ZEOQDPolyORMEdge* GetOwnBar() const;
  // The node on which it lies, or null.
  ZEOQDPolyORMNode* GetCoincidentNode() const;

  bool IsMerged() const { return _IsMerged; }
  const ZEOListPtrZEOQDPolyORMEdge& GetMergedEdges() const { return _MergedEdges; }
  void SetMergedEdges(bool merged, const ZEOListPtrZEOQDPolyORMEdge& edges) {
    _IsMerged = merged;
    _MergedEdges.Append(edges);
  }
  // Returns its own bar or, for a merged iso-node, the first of its bars that the element has.
  ZEOQDPolyORMEdge* GetEdgeInElement(const ZEOQDPolyORMElement* element) const;

  // The cells of the origin body onto which the iso-node was projected, and whether it was moved there.
  bool IsMovedOntoOrigin() const { return _IsMovedOntoOrigin; }
  void SetMovedOntoOrigin(bool moved) { _IsMovedOntoOrigin = moved; }
  bool HasOriginCells() const { return _OriginCells.Size() > 0; }
  const ZEOListPtrZEOCell& GetOriginCells() const { return _OriginCells; }
  void AddOriginCells(const ZEOListPtrZEOCell& cells) {
    _OriginCells.Append(cells);
    _OriginCells.RemoveDuplicates();
  }

 private:
  ZEOQDPolyORMEdge* _Edge;
  ZEOListPtrZEOQDPolyORMEdge _MergedEdges;
  ZEOListPtrZEOCell _OriginCells;
  int _Location = Inside;
  bool _IsMerged = false;
  bool _IsMovedOntoOrigin = false;
};
