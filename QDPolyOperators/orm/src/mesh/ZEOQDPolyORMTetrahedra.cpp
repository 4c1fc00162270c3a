/*
 * Presents a model made only of tetrahedra, or only of hexahedra, as a plain set of tetrahedra.
 * Read loads the nodes, refuses other models, fills in node densities and divides hexahedra around
 * an added centre node. Only the centres and one byte of diagonal choices per hexahedron are
 * stored. FindCorners works out the corners on demand from the model, which must therefore stay
 * unchanged after Read.
 */
#include "ZEOQDPolyORMTetrahedra.h"

#include <algorithm>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOQDPolyORMHybridConverter.h"
#include "orm/ZEOQDPolyORMElement.h"
#include "orm/ZEOQDPolyORMUtilities.h"

bool ZEOQDPolyORMTetrahedra::Read() {
  ReadNodes();
  const std::size_t size = _Model.GetElementData(1).nodeIds.size();
  if (size != 4 && size != 8) return false;
  // Indices count from 0 here, but model ranks count from 1. One element of another size, or with
  // an unknown node, makes Read return false.
  const auto isOther = [&](int element) {
    const std::span<const int> ids = _Model.GetElementData(element + 1).nodeIds;
    return ids.size() != size || std::ranges::any_of(ids, [this](int id) { return GetNodeOfId(id) < 0; });
  };
  if (!Parallel::Select(_Model.GetNbElements(), Parallel::LongBlock, isOther).empty()) return false;
  // Densities come before the division, which averages them to get those of the centres.
  if (_Model.HasElementDensities()) ComputeDensities();
  if (size == 8) DivideHexahedra();
  return true;
}

ZEOQDPolyORMTetrahedra::Corners ZEOQDPolyORMTetrahedra::FindCorners(int element) const {
  // With 12 parts per hexahedron, tetrahedron 30 is part 6 of hexahedron 2.
  if (_NbParts > 1) return GetCornersOfPart(element / _NbParts, element % _NbParts);
  Corners corners;
  std::ranges::transform(GetData(element).nodeIds, corners.begin(), [this](int id) { return GetNodeOfId(id); });
  return corners;
}

void ZEOQDPolyORMTetrahedra::ReadNodes() {
  _NbOwnNodes = _Model.GetNbNodes();
  _Nodes = Parallel::Tabulate(_NbOwnNodes, Parallel::LongBlock, [this](int k) {
    Node node;
    unsigned char isStored;
    _Model.GetNodePosition(k + 1, node.place);
    _Model.GetNodeDensity(k + 1, node.density, isStored);
    return node;
  });
  _FirstId = _Model.GetNodeId(1);
  for (int rank = 1; rank <= _NbOwnNodes; ++rank) {
    const int id = _Model.GetNodeId(rank);
    // One id out of step clears the flag for good. Ids 10, 11, 12 keep it set, while 10, 12 clear
    // it at rank 2.
    _AreIdsInSequence = _AreIdsInSequence && id == _FirstId + rank - 1;
    _LastNodeId = std::max(_LastNodeId, id);
  }
}

// Computes the same densities as ZEOQDPolyORMNode::ComputeDensity, weighted and without frozen elements.
void ZEOQDPolyORMTetrahedra::ComputeDensities() {
  std::vector<std::pair<double, double>> sums(_Nodes.size());  // sums of the weighted densities and of the weights
  for (int rank = 1; rank <= _Model.GetNbElements(); ++rank) {
    const ZEOKVXOrmModel::ElementData element = _Model.GetElementData(rank);
    if (element.isFrozen) continue;
    std::array<const ZEOMathPoint*, 8> places;
    // These pointers into _Nodes hold because the vector does not grow during this loop.
    std::ranges::transform(element.nodeIds, places.begin(), [this](int id) { return &_Nodes[GetNodeOfId(id)].place; });
    const int type = element.nodeIds.size() == 4 ? ZEOORMTetrahedron : ZEOORMHexahedron;
    const double weight = ZEOQDPolyORMElement::ComputeMeasure(type, {places.data(), element.nodeIds.size()});
    for (const int id : element.nodeIds) {
      auto& [sum, total] = sums[GetNodeOfId(id)];
      // Measures 2 and 1 with densities 1 and 0.4 give 2.4 / 3 = 0.8 at a shared node.
      sum += weight * element.density;
      total += weight;
    }
  }
  for (int rank = 1; rank <= _Model.GetNbNodes(); ++rank) {
    const auto [sum, total] = sums[rank - 1];
    float stored;
    unsigned char isStored;
    _Model.GetNodeDensity(rank, stored, isStored);
    // A density stored in the model is kept. A node with no unfrozen element around it has no
    // weight and gets 0.
    if (!isStored) _Nodes[rank - 1].density = total != 0.0 ? static_cast<float>(sum / total) : 0.0f;
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Hexahedra

namespace {

constexpr auto& Facets = ZEOQDPolyORMHybridConverter::FacetsOfHexahedron;
constexpr int NbFacets = std::size(Facets);
// The corners of half a facet, by the facet's diagonal and the half.
constexpr int Halves[2][2][3] = {{{0, 3, 2}, {0, 2, 1}}, {{0, 3, 1}, {1, 3, 2}}};

// The diagonals along which facets are divided.
class Diagonals {
 public:
  explicit Diagonals(int nbNodes) : _LastAt(nbNodes, -1) {}
  bool Has(int a, int b) const {
    int k = _LastAt[std::min(a, b)];
    while (k >= 0 && _All[k].higherNode != std::max(a, b)) k = _All[k].former;
    return k >= 0;
  }
  void Add(int a, int b) {
    int& last = _LastAt[std::min(a, b)];
    _All.push_back({std::max(a, b), last});
    last = static_cast<int>(_All.size()) - 1;
  }

 private:
  struct Diagonal {
    int higherNode, former;
  };
  std::vector<Diagonal> _All;
  std::vector<int> _LastAt;  // by the lower node, -1 for none
};

}  // namespace

// The first element with a facet divides it along its first diagonal, and the other one along the same.
void ZEOQDPolyORMTetrahedra::DivideHexahedra() {
  _NbParts = 2 * NbFacets;
  _Nodes.reserve(_Nodes.size() + _Model.GetNbElements());
  Diagonals diagonals(_NbOwnNodes);
  for (int rank = 1; rank <= _Model.GetNbElements(); ++rank) {
    ZEOQDPolyORMCheckForInterruption(rank);
    const ZEOKVXOrmModel::ElementData element = _Model.GetElementData(rank);
    _LastElementId = std::max(_LastElementId, element.id);
    std::array<int, 8> nodes;
    ZEOMathPoint place;
    double density = 0.0;
    for (int k = 0; k < 8; ++k) {
      nodes[k] = GetNodeOfId(element.nodeIds[k]);
      place = place + _Nodes[nodes[k]].place;
      density += _Nodes[nodes[k]].density;
    }
    unsigned char seconds = 0;
    for (int facet = 0; facet < NbFacets; ++facet) {
      const auto& [a, b, c, d] = Facets[facet].corners;
      // If one hexahedron has a facet as 4, 5, 6, 7, it adds 4-6. A neighbour that has it as 5, 4,
      // 7, 6 finds 4-6 as its second diagonal and sets the facet's bit, so both divide it alike.
      const bool isSecond = diagonals.Has(nodes[b], nodes[d]);
      if (!isSecond && !diagonals.Has(nodes[a], nodes[c])) diagonals.Add(nodes[a], nodes[c]);
      seconds |= isSecond << facet;
    }
    _SecondDiagonals.push_back(seconds);
    // Exactly one centre is added per element, in rank order, because GetCornersOfPart finds it by
    // position: with 100 model nodes, hexahedron 0 has centre 100.
    _Nodes.push_back({1.0 / 8 * place, element.isFrozen ? 1.0f : static_cast<float>(density / 8)});
  }
}

ZEOQDPolyORMTetrahedra::Corners ZEOQDPolyORMTetrahedra::GetCornersOfPart(int hexahedron, int part) const {
  const std::span<const int> ids = _Model.GetElementData(hexahedron + 1).nodeIds;
  // Each facet gives two successive parts, so part 7 is the second half of facet 3.
  const int facet = part / 2, isSecond = _SecondDiagonals[hexahedron] >> facet & 1;
  const auto& [a, b, c] = Halves[isSecond][part % 2];
  const auto getNode = [&](int corner) { return GetNodeOfId(ids[Facets[facet].corners[corner]]); };
  return {getNode(a), getNode(b), getNode(c), _Model.GetNbNodes() + hexahedron};
}
