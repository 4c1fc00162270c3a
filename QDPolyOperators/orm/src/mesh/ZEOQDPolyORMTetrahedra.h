#pragma once

#include <array>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"

// All elements of a model as tetrahedra, before any of them becomes an object: the model's own tetrahedra, or the parts
// of its hexahedra, which are the same as those of ZEOQDPolyORMHybridConverter. Nodes and elements are numbered from 0.
class ZEOQDPolyORMTetrahedra {
 public:
  struct Node {
    ZEOMathPoint place;
    float density;
  };
  using Corners = std::array<int, 4>;

  explicit ZEOQDPolyORMTetrahedra(const ZEOKVXOrmModel& model) : _Model(model) {}
  // Returns false for other elements, for both kinds together, and for unknown nodes.
  [[nodiscard]] bool Read();

  // The nodes of the model come first, then the centres of hexahedra.
  int GetNbNodes() const { return static_cast<int>(_Nodes.size()); }
  const Node& GetNode(int node) const { return _Nodes[node]; }
  int GetNodeId(int node) const {
    return node < _NbOwnNodes ? _Model.GetNodeId(node + 1) : _LastNodeId + 1 + node - _NbOwnNodes;
  }

  // Returns -1 if there is no such node.
  int GetNodeOfId(int id) const {
    if (!_AreIdsInSequence) return _Model.GetNodeRank(id) - 1;
    return id >= _FirstId && id - _FirstId < _NbOwnNodes ? id - _FirstId : -1;
  }

  int GetNbElements() const { return _NbParts * _Model.GetNbElements(); }
  int GetNbParts() const { return _NbParts; }  // of each element of the model
  int GetElementId(int element) const {
    return _NbParts > 1 ? _LastElementId + 1 + element : _Model.GetElementId(element + 1);
  }
  // Returns the rank of the element of the model that this element is, or of which it is a part. `GetFacetOfWhole`
  // returns the facet of that element on which facet 0 of a part lies.
  int GetRank(int element) const { return _NbParts == 1 ? element + 1 : element / _NbParts + 1; }
  ZEOKVXOrmModel::ElementData GetData(int element) const { return _Model.GetElementData(GetRank(element)); }
  static int GetFacetOfWhole(int part) { return part % 12 / 2; }
  Corners GetCorners(int element) const {
    if (_NbParts > 1 || !_AreIdsInSequence) return FindCorners(element);
    const int* ids = _Model.GetElementData(element + 1).nodeIds.data();
    return {ids[0] - _FirstId, ids[1] - _FirstId, ids[2] - _FirstId, ids[3] - _FirstId};
  }

 private:
  void ReadNodes();
  void ComputeDensities();
  void DivideHexahedra();
  Corners FindCorners(int element) const;
  Corners GetCornersOfPart(int hexahedron, int part) const;

  const ZEOKVXOrmModel& _Model;
  ZEOPolyRawVector<Node> _Nodes;
  int _NbOwnNodes = 0;  // number of nodes of the model
  int _FirstId = 0, _LastNodeId = 0, _LastElementId = 0;
  bool _AreIdsInSequence = true;  // ids of the nodes
  int _NbParts = 1;
  // By hexahedron: one bit for each facet, set if it is divided along its second diagonal.
  std::vector<unsigned char> _SecondDiagonals;
};
