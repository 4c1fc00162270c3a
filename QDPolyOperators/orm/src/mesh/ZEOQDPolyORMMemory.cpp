/*
 * Builds the objects of a mesh in place in an arena, which holds their storage, while the lists of
 * nodes, edges and iso-nodes serve to run their destructors. MakeElement links a new element to
 * its nodes and bars and shares bars through GetOrMakeEdge; Detach cuts these links again but
 * frees nothing.
 */
#include "orm/ZEOQDPolyORMMemory.h"

#include <algorithm>
#include <memory>

#include "ZEOGeometricObjects/ZEOKVXOrmModel.h"

ZEOQDPolyORMMemory::~ZEOQDPolyORMMemory() {
  // Comes first because it still walks the edges.
  ResetIsoNodes();
  std::ranges::for_each(_Edges, [](auto* edge) { std::destroy_at(edge); });
  std::ranges::for_each(_Nodes, [](auto* node) { std::destroy_at(node); });
}

ZEOQDPolyORMNode* ZEOQDPolyORMMemory::MakeNode(const ZEOMathPoint& position, int id) {
  _Nodes.push_back(new (_Arena.Allocate(sizeof(ZEOQDPolyORMNode))) ZEOQDPolyORMNode(position, id));
  return _Nodes.back();
}

ZEOQDPolyORMEdge* ZEOQDPolyORMMemory::GetOrMakeEdge(ZEOQDPolyORMNode* a, ZEOQDPolyORMNode* b) {
  // The node with the lower id comes first, so an edge has the same direction whichever element
  // asks for it.
  if (b->GetId() < a->GetId()) std::swap(a, b);
  if (ZEOQDPolyORMEdge* known = a->FindEdgeTo(b)) return known;
  const int id = static_cast<int>(_Edges.size()) + 1;
  _Edges.push_back(new (_Arena.Allocate(sizeof(ZEOQDPolyORMEdge))) ZEOQDPolyORMEdge(a, b, id));
  if (a != b) {  // an element that names a node twice has a bar from the node to itself
    a->AddEdge(_Edges.back());
    b->AddEdge(_Edges.back());
  }
  return _Edges.back();
}

ZEOQDPolyORMIsoNode* ZEOQDPolyORMMemory::MakeIsoNode(int id, const ZEOMathPoint& position, ZEOQDPolyORMEdge* edge) {
  _IsoNodes.push_back(new (_Arena.Allocate(sizeof(ZEOQDPolyORMIsoNode))) ZEOQDPolyORMIsoNode(id, position, edge));
  return _IsoNodes.back();
}

ZEOQDPolyORMElement* ZEOQDPolyORMMemory::MakeElement(int id, int type, float density,
                                                     std::span<ZEOQDPolyORMNode* const> nodes) {
  static_assert(sizeof(ZEOQDPolyORMElement) % alignof(void*) == 0, "the lists stand behind the element");
  const int nbNodes = static_cast<int>(nodes.size()), nbBars = ZEOQDPolyORMElement::GetNbBars(type);
  const int nbFacets = ZEOQDPolyORMElement::GetNbFacets(type);
  if (nbBars == 0 || nbNodes < ZEOKVXOrmModel::NbNodesOfKind[type]) return nullptr;
  // One block holds the element, its pointers and its facet tags. The number of tags is rounded up
  // to an even one, 5 to 6 for a pentahedron, so that the block stays a multiple of a pointer's
  // size.
  void* memory = _Arena.Allocate(sizeof(ZEOQDPolyORMElement) + (nbNodes + nbBars) * sizeof(void*) +
                                 (nbFacets + 1) / 2 * 2 * sizeof(int));
  auto* element = new (memory) ZEOQDPolyORMElement(id, type, nbNodes, density);
  std::ranges::copy(nodes, element->Nodes());
  std::fill_n(element->FacetTags(), nbFacets, 0);
  for (ZEOQDPolyORMNode* node : nodes) node->AddElement(element);
  for (int bar = 0; bar < nbBars; ++bar) {
    const auto ranks = element->GetRanksOfBar(bar);
    element->Bars()[bar] = GetOrMakeEdge(nodes[ranks[0] - 1], nodes[ranks[1] - 1]);
    element->Bars()[bar]->AddElement(element);
  }
  return element;
}

void ZEOQDPolyORMMemory::Detach(ZEOQDPolyORMElement* element) {
  // Nodes and bars stay in their lists even if no element is left at them, so code that walks the
  // edges must expect bars without elements.
  for (ZEOQDPolyORMNode* node : element->GetNodes()) node->RemoveElement(element);
  for (ZEOQDPolyORMEdge* bar : element->GetBars()) bar->RemoveElement(element);
}

void ZEOQDPolyORMMemory::ResetIsoNodes() {
  for (ZEOQDPolyORMEdge* edge : _Edges) edge->ResetIsoNodes();
  std::ranges::for_each(_IsoNodes, [](auto* isoNode) { std::destroy_at(isoNode); });
  _IsoNodes.clear();
}
