/*
 * Cuts pyramids, pentahedra and hexahedra into tetrahedra, and quadrangles into triangles.
 * ConvertElements calls Divide for each hybrid element, which hands it to the Split method for its
 * type; these pass corner lists to MakePart, where the parts are built. The parts are gathered in
 * _Parts while the mesh keeps its former elements. They replace these only after all divisions
 * have succeeded; otherwise the destructor undoes what was linked to the mesh.
 */
#include "ZEOQDPolyORMHybridConverter.h"

#include <algorithm>
#include <cmath>

#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

ZEOQDPolyORMHybridConverter::ZEOQDPolyORMHybridConverter(ZEOQDPolyORMMesh& mesh, NewIds* newIds)
    : _Mesh(mesh),
      _NewIds(newIds),
      _TakesOverFacetTags(!mesh._AreOldTagsUsed || ZEOQDPolyVariables::QOLMEX_ENABLE_ZEOBODY_EDGE_TAGS != 0),
      _NbFormerNodes(mesh._Nodes.size()) {
  for (const ZEOQDPolyORMElement* element : mesh._Elements) _LastElementId = std::max(_LastElementId, element->GetId());
  for (const ZEOQDPolyORMNode* node : mesh._Nodes) _LastNodeId = std::max(_LastNodeId, node->GetId());
}

ZEOQDPolyORMHybridConverter::~ZEOQDPolyORMHybridConverter() {
  if (_IsDone) return;
  // The parts were linked to nodes and bars as they were made, though the mesh doesn't list them
  // yet. The centres stand behind the former nodes, so cutting the list back removes just them.
  for (ZEOQDPolyORMElement* part : _Parts) ZEOQDPolyORMMemory::Detach(part);
  for (std::size_t k = _NbFormerNodes; k < _Mesh._Nodes.size(); ++k) _Mesh._NodeOfId.Remove(_Mesh._Nodes[k]->GetId());
  _Mesh._Nodes.resize(_NbFormerNodes);
}

HRESULT ZEOQDPolyORMHybridConverter::ConvertElements() {
  ZEOKVXOutput& out = Trace();
  out << "Beginning of the conversion into a tetrahedral/triangular mesh\n";
  // Each division must yield at least one part, so that all freed positions are filled. With
  // hexahedra at positions 2 and 5 and 12 parts from each, two parts go there and PutElement
  // appends the other 22.
  for (int k = 1; k <= _Mesh._HybridPositions.Size(); ++k) {
    ZEOQDPolyORMCheckForInterruption(k);
    if (Divide(*_Mesh._Elements[_Mesh._HybridPositions[k] - 1]) < 0) return E_FAIL;
  }
  for (const int position : _Mesh._HybridPositions) ZEOQDPolyORMMemory::Detach(_Mesh._Elements[position - 1]);
  // The first parts take the positions of the divided elements.
  for (int k = 0; k < std::ssize(_Parts); ++k) _Mesh.PutElement(_Parts[k], _Mesh._HybridPositions.Get(k + 1));
  _IsDone = true;

  out << "End of the conversion\nThe model has ";
  if (_Mesh.GetDimension() == 3) {
    out << _NbOfType[ZEOORMPyramid] << " pyramids, " << _NbOfType[ZEOORMPentahedron] << " pentas and "
        << _NbOfType[ZEOORMHexahedron] << " cubes.\n";
  } else {
    out << _NbOfType[ZEOORMQuadrangle] << " quads\n";
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMHybridConverter::Divide(ZEOQDPolyORMElement& element) {
  const std::size_t nbFormer = _Parts.size();
  ++_NbOfType[element.GetType()];
  // MakePart adds ids to the last entry, so this must come before any splitting.
  if (_NewIds) _NewIds->push_back({element.GetId(), {}});
  switch (element.GetType()) {
    case ZEOORMPyramid:
      SplitPyramid(element);
      break;
    case ZEOORMPentahedron:
    case ZEOORMHexahedron:
      SplitAroundCentre(element);
      break;
    case ZEOORMQuadrangle:
      SplitQuadrangle(element);
      break;
    default:
      Trace() << "ERROR : an element has a wrong number of nodes. Element : " << element.GetId() << "\n";
      return E_FAIL;
  }
  if (_Parts.size() > nbFormer) return S_OK;
  Trace() << "ERROR : an element names so many nodes twice that nothing is left of it. Element : " << element.GetId()
          << "\n";
  return E_FAIL;
}

void ZEOQDPolyORMHybridConverter::MakePart(const ZEOQDPolyORMElement& element, int type,
                                           std::span<ZEOQDPolyORMNode* const> nodes, const Corners& facets) {
  // A part with a repeated node would be flat. It is dropped before an id is used up, so the new
  // ids have no gaps.
  for (auto node = nodes.begin(); node != nodes.end(); ++node) {
    if (std::find(nodes.begin(), node, *node) != node) return;
  }
  ZEOQDPolyORMElement* part = _Mesh._Memory.MakeElement(++_LastElementId, type, element.GetDensity(), nodes);
  part->SetFrozen(element.IsFrozen());
  part->SetOptimizable(element.IsOptimizable());
  part->SetTag(element.GetTag());
  _Parts.push_back(part);
  if (_NewIds) _NewIds->back().second.Append(part->GetId());
  for (int k = 0; k < 4 && _TakesOverFacetTags; ++k) {
    if (facets[k] >= 0) part->SetFacetTag(k, element.GetFacetTag(facets[k]), true);
  }
}

// Divides a pyramid into two tetrahedra, along a diagonal of the base. Facet 0 of both lies on the base.
void ZEOQDPolyORMHybridConverter::SplitPyramid(ZEOQDPolyORMElement& element) {
  const auto nodes = element.GetNodes();
  const auto makePart = [&](const Corners& corners, const Corners& facets) {
    ZEOQDPolyORMNode* nodesOfPart[4];
    for (int k = 0; k < 4; ++k) nodesOfPart[k] = nodes[corners[k] - 1];
    MakePart(element, ZEOORMTetrahedron, nodesOfPart, facets);
  };
  // A neighbour that was divided earlier has left its diagonal as a bar between its nodes. Without
  // a bar from 2 to 4, the cut runs from 1 to 3, which also fits a neighbour that chose that one.
  if (HasEdge(nodes[1], nodes[3])) {
    // The second list names facets of the pyramid. Part 1, 4, 2, 5 has facet 0 on the base, facet
    // 1 (nodes 1, 4, 5) on facet 4, facet 2 on the cut between the parts, hence -1, and facet 3
    // (nodes 1, 5, 2) on facet 1.
    makePart({1, 4, 2, 5}, {0, 4, -1, 1});
    makePart({2, 4, 3, 5}, {0, -1, 3, 2});
  } else {
    makePart({1, 4, 3, 5}, {0, 4, 3, -1});
    makePart({1, 3, 2, 5}, {0, -1, 2, 1});
  }
}

// Creates a node in the middle of the element's nodes. Nodes that the element names twice count once.
ZEOQDPolyORMNode* ZEOQDPolyORMHybridConverter::MakeCentre(const ZEOQDPolyORMElement& element) {
  const auto nodes = element.GetNodes();
  ZEOMathPoint place;
  double density = 0.0;
  int count = 0;
  for (auto node = nodes.begin(); node != nodes.end(); ++node) {
    // A wedge written as a hexahedron names 8 nodes, 6 of them different; counting the double ones
    // twice would pull the centre towards them.
    if (std::find(nodes.begin(), node, *node) != node) continue;
    place = place + (*node)->GetReferencePosition();
    density += (*node)->GetDensity();
    ++count;
  }
  ZEOQDPolyORMNode* centre = _Mesh._Memory.MakeNode(1.0 / count * place, ++_LastNodeId);
  centre->SetDensity(element.IsFrozen() ? 1.0f : static_cast<float>(density / count));
  if (element.IsFrozen()) centre->SetFrozen();
  _Mesh.AddNode(centre, _Mesh.GetNbPositions());
  return centre;
}

// Divides pentahedra and hexahedra: each facet forms one or two tetrahedra with the centre. Facet 0 of these lies on
// it.
void ZEOQDPolyORMHybridConverter::SplitAroundCentre(ZEOQDPolyORMElement& element) {
  // Quadrangles are listed as seen from outside and triangles in the opposite direction, because
  // the cuts below turn the quadrangles round. So all parts name their base in the same direction
  // towards the centre.
  static constexpr Facet ofPentahedron[] = {
      {2, {0, 1, 4, 3}}, {3, {1, 2, 5, 4}}, {4, {2, 0, 3, 5}}, {0, {0, 1, 2, -1}}, {1, {3, 5, 4, -1}}};
  const bool isHexahedron = element.GetType() == ZEOORMHexahedron;
  ZEOQDPolyORMNode* centre = MakeCentre(element);
  for (const Facet& facet : isHexahedron ? std::span(FacetsOfHexahedron) : std::span<const Facet>(ofPentahedron)) {
    ZEOQDPolyORMNode* corner[4];
    for (int k = 0; k < 4; ++k) corner[k] = facet.corners[k] >= 0 ? element.GetNodes()[facet.corners[k]] : nullptr;
    const auto makePart = [&](int a, int b, int c) {
      ZEOQDPolyORMNode* const nodesOfPart[] = {corner[a], corner[b], corner[c], centre};
      MakePart(element, ZEOORMTetrahedron, nodesOfPart, {facet.number, -1, -1, -1});
    };
    if (!corner[3]) {
      makePart(0, 1, 2);
    } else if (HasEdge(corner[1], corner[3])) {
      // Where a quadrangle has shrunk to a triangle, one half names a node twice and MakePart
      // drops it. A wedge written as a hexahedron thus gives 8 parts instead of 12.
      makePart(0, 3, 1);
      makePart(1, 3, 2);
    } else {
      makePart(0, 3, 2);
      makePart(0, 2, 1);
    }
  }
}

// Divides a quadrangle along the diagonal with the smaller difference of densities or, if both are equal, along the
// shorter one.
void ZEOQDPolyORMHybridConverter::SplitQuadrangle(ZEOQDPolyORMElement& element) {
  // Smaller differences are due to rounding. Densities lie between 0 and 1; lengths are compared relatively.
  constexpr double SameDensity = 1e-6, SameLength = 1e-9;
  const auto nodes = element.GetNodes();
  const auto getJump = [&](int a, int b) { return std::abs(nodes[a]->GetDensity() - nodes[b]->GetDensity()); };
  const auto getLength = [&](int a, int b) { return nodes[a]->GetPosition().DistanceTo(nodes[b]->GetPosition()); };
  // Densities 0.2, 0.9, 0.4, 0.1 differ by 0.8 between nodes 1 and 3 and by 0.2 between 0 and 2,
  // so the result is 0.6 and the cut runs from 0 to 2. If the lengths are equal too, it runs from
  // 1 to 3.
  const double more = getJump(1, 3) - getJump(0, 2);
  const bool isSecond = std::abs(more) > SameDensity ? more < 0 : getLength(1, 3) <= (1 + SameLength) * getLength(0, 2);
  if (isSecond ? HasEdge(nodes[1], nodes[3]) : HasEdge(nodes[0], nodes[2])) {
    Trace() << "WARNING : the diagonal of a quad was already created in the PolyORMMesh, should not be "
               "possible\n";
  }
  ZEOQDPolyORMNode* const parts[2][2][3] = {{{nodes[0], nodes[1], nodes[2]}, {nodes[0], nodes[2], nodes[3]}},
                                            {{nodes[0], nodes[1], nodes[3]}, {nodes[1], nodes[2], nodes[3]}}};
  for (const auto& part : parts[isSecond]) MakePart(element, ZEOORMTriangle, part, {-1, -1, -1, -1});
}
