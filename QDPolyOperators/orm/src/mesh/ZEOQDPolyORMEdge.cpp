/*
 * Finds where iso-surfaces cross a bar of the mesh and creates iso-nodes there. The place comes
 * from the densities at the two end nodes. A flag makes a bar do this once, either for one
 * iso-value or for a list of them, and later calls return the iso-nodes that the bar already
 * keeps.
 */
#include "orm/ZEOQDPolyORMEdge.h"

#include <algorithm>

#include "orm/ZEOQDPolyORMMemory.h"
#include "orm/src/OrmTraces.h"

// Interpolating from the lower to the higher density gives the same place whichever way the bar
// runs. An iso-value at or beyond an end gives S_FALSE and leaves `position` as it was.
HRESULT ZEOQDPolyORMEdge::ComputeIsoNodePosition(double iso, ZEOMathPoint& position) const {
  const bool isRising = _Nodes[0]->GetDensity() <= _Nodes[1]->GetDensity();
  const ZEOQDPolyORMNode &low = *_Nodes[isRising ? 0 : 1], &high = *_Nodes[isRising ? 1 : 0];
  const double lowDensity = low.GetDensity(), highDensity = high.GetDensity();
  if (!(lowDensity < iso && iso < highDensity)) return S_FALSE;
  position = GetIsoPlace(iso, low.GetPosition(), lowDensity, high.GetPosition(), highDensity);
  return S_OK;
}

// Creates the iso-node at a node that has this density, or otherwise between the nodes.
ZEOQDPolyORMIsoNode* ZEOQDPolyORMEdge::MakeIsoNode(int rank, double iso, ZEOQDPolyORMMemory& memory) {
  const bool isAtFirst = _Nodes[0]->GetDensity() == iso, isAtSecond = _Nodes[1]->GetDensity() == iso;
  ZEOMathPoint position = _Nodes[isAtFirst ? 0 : 1]->GetPosition();
  if (!isAtFirst && !isAtSecond && ComputeIsoNodePosition(iso, position) != S_OK) {
    Trace() << "FAILED to compute the position of an isoNode\n";
    return nullptr;
  }
  ZEOQDPolyORMIsoNode* isoNode = memory.MakeIsoNode(rank, position, this);
  isoNode->SetLocationOnEdge((isAtFirst ? ZEOQDPolyORMIsoNode::AtFirstNode : 0) +
                             (isAtSecond ? ZEOQDPolyORMIsoNode::AtSecondNode : 0));
  return isoNode;
}

HRESULT ZEOQDPolyORMEdge::ComputeIsoNode(double iso, ZEOQDPolyORMMemory& memory, ZEOQDPolyORMIsoNode*& isoNode) {
  isoNode = GetIsoNode();
  if (_AreIsoNodesComputed) return S_FALSE;
  // Set before the attempt, so a bar that gets no iso-node isn't tried again: the next call
  // returns S_FALSE.
  _AreIsoNodesComputed = true;
  const auto [low, high] = std::minmax({_Nodes[0]->GetDensity(), _Nodes[1]->GetDensity()});
  if (iso < low || iso > high) return S_OK;
  if (std::ranges::none_of(_Elements, [](const auto* element) { return element->IsNormal(); })) return S_OK;
  isoNode = MakeIsoNode(0, iso, memory);
  if (!isoNode) return E_FAIL;
  _IsoNodes.push_back(isoNode);
  return S_OK;
}

HRESULT ZEOQDPolyORMEdge::ComputeIsoNodes(const ZEORawColldouble& isoValues, ZEOQDPolyORMMemory& memory,
                                          ZEOColl<ZEOQDPolyORMIsoNode*>& isoNodes, bool reverse) {
  HRESULT result = _AreIsoNodesComputed ? S_FALSE : S_OK;
  if (!_AreIsoNodesComputed) {
    _AreIsoNodesComputed = true;
    const bool isRising = _Nodes[0]->GetDensity() <= _Nodes[1]->GetDensity();
    const auto [low, high] = std::minmax({_Nodes[0]->GetDensity(), _Nodes[1]->GetDensity()});
    for (int rank = 1; rank <= isoValues.Size() && result == S_OK; ++rank) {
      const double iso = isoValues[rank];
      if (iso < low || iso > high) continue;
      if (low == high) {
        // The whole bar has the iso-value: there is an iso-node at each end.
        for (const int end : {1, 2}) {
          _IsoNodes.push_back(memory.MakeIsoNode(rank, _Nodes[end - 1]->GetPosition(), this));
          _IsoNodes.back()->SetLocationOnEdge(end);
        }
        break;
      }
      ZEOQDPolyORMIsoNode* isoNode = MakeIsoNode(rank, iso, memory);
      isoNode ? _IsoNodes.push_back(isoNode) : void(result = E_FAIL);
    }
    // If the iso-values ascend, the iso-nodes run from the first node to the second. With
    // densities 0.8 and 0.2 and iso-values 0.3 and 0.5, they are made as 0.3, 0.5 and turned to
    // 0.5, 0.3.
    if (!isRising) std::reverse(_IsoNodes.begin(), _IsoNodes.end());
  }
  // Also done if the iso-nodes were computed earlier. `reverse` affects the output, not the order
  // that the bar keeps.
  for (std::size_t k = 0; k < _IsoNodes.size(); ++k) {
    isoNodes.Append(_IsoNodes[reverse ? _IsoNodes.size() - 1 - k : k]);
  }
  return result;
}
