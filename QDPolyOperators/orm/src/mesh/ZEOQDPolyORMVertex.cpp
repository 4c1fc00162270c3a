/*
 * Answers questions about how nodes, edges and elements of the working mesh are connected, and
 * derives the density of a node from the elements around it.
 */
#include "orm/ZEOQDPolyORMVertex.h"

#include <algorithm>

#include "orm/ZEOQDPolyORMElement.h"

ZEOQDPolyORMEdge* ZEOQDPolyORMNode::FindEdgeTo(const ZEOQDPolyORMNode* other) const {
  const auto found = std::ranges::find_if(_Edges, [&](auto* edge) { return edge->GetOtherNode(this) == other; });
  return found != _Edges.end() ? *found : nullptr;
}

// A density that is already computed stays, whatever the flags. Frozen elements count as density 1
// unless ignored: with measures 2 and 1, density 0.5 and a frozen element give (1 + 1) / 3 = 0.67.
// Without any weight, the result is 0.
HRESULT ZEOQDPolyORMNode::ComputeDensity(bool ignoreFrozen, bool weighted) {
  if (_IsDensityComputed) return S_OK;
  double sum = 0.0, total = 0.0;
  for (const ZEOQDPolyORMElement* element : _Elements) {
    if (element->IsFrozen() && ignoreFrozen) continue;
    const double weight = weighted ? element->GetMeasure() : 1.0;
    sum += weight * (element->IsFrozen() ? 1.0 : element->GetDensity());
    total += weight;
  }
  SetDensity(total != 0.0 ? static_cast<float>(sum / total) : 0.0f);
  return S_OK;
}

// The edge may have another node as its iso node; then this returns null.
const ZEOQDPolyORMEdge* ZEOQDPolyORMIsoNode::GetOwnBar() const {
  return _Edge && _Edge->GetIsoNode() == this ? _Edge : nullptr;
}

ZEOQDPolyORMNode* ZEOQDPolyORMIsoNode::GetCoincidentNode() const {
  const bool isAtNode = _Location == AtFirstNode || _Location == AtSecondNode;
  return _Edge && isAtNode ? _Edge->GetNode(_Location) : nullptr;
}

// A single merged edge is returned without a check that the element has it. Among several, null
// means that none belongs to the element.
ZEOQDPolyORMEdge* ZEOQDPolyORMIsoNode::GetEdgeInElement(const ZEOQDPolyORMElement* element) const {
  if (!element || !_IsMerged) return _Edge;
  if (_MergedEdges.Size() == 1) return _MergedEdges[1];
  const auto found = std::ranges::find_if(_MergedEdges, [&](auto* edge) { return element->FindBar(edge) >= 0; });
  return found != _MergedEdges.end() ? *found : nullptr;
}
