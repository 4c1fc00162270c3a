#include "ZEOQDPolyORMElementChoice.h"

#include <algorithm>
#include <cmath>

bool ZEOQDPolyORMElementChoice::Run() {
  ReadNodes();
  if (!ReadElements() || !ReadTags()) return false;
  const int nbElements = _Model.GetNbElements();
  if (!_InnerFacets.Find(nbElements, _Nodes.size(), [this](int element) {
        return ZEOQDPolyORMInnerFacets::Element{GetCorners(element), GetKind(element)};
      })) {
    return false;
  }
  if (_Model.HasElementDensities()) ComputeDensities();
  ChooseCutElements();
  ChooseOthers();
  return true;
}

void ZEOQDPolyORMElementChoice::ReadNodes() {
  _Nodes.resize(_Model.GetNbNodes());
  for (int rank = 1; rank <= _Model.GetNbNodes(); ++rank) {
    Node& node = _Nodes[rank - 1];
    unsigned char hasOwnDensity = 0;
    _Model.GetNodePosition(rank, node.place);
    _Model.GetNodeDensity(rank, node.density, hasOwnDensity);
    node.hasOwnDensity = hasOwnDensity != 0;
  }
}

bool ZEOQDPolyORMElementChoice::ReadElements() {
  _Corners.resize(4 * std::size_t(_Model.GetNbElements()));
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const std::span<const int> ids = _Model.GetElementData(element + 1).nodeIds;
    if (ids.size() != 4) return false;
    const ZEOMathPoint* places[4];
    for (int k = 0; k < 4; ++k) {
      const int rank = _Model.GetNodeRank(ids[k]);
      if (rank == 0) return false;
      _Corners[4 * std::size_t(element) + k] = rank - 1;
      places[k] = &_Nodes[rank - 1].place;
    }
    const ZEOMathPoint& a = *places[0];
    if (!((*places[3] - a) * ((*places[1] - a) ^ (*places[2] - a)) > 0.0)) return false;
  }
  return true;
}

// Nodes and bars with tags are needed for the origins of what the surface gets. Volumes tell kinds of elements apart.
bool ZEOQDPolyORMElementChoice::ReadTags() {
  _AreNeeded.assign(_Model.GetNbElements(), false);
  ZEORawCollint tags, ids, bars;
  _Model.GetNodeTags(tags);
  for (const int tag : tags) {
    _Model.GetNodesOfTag(tag, ids);
    for (const int id : ids) {
      if (const int rank = _Model.GetNodeRank(id)) _Nodes[rank - 1].isNeeded = true;
    }
  }
  _Model.GetBarTags(tags);
  for (const int tag : tags) {
    _Model.GetBarsOfTag(tag, ids, bars);
    for (const int id : ids) {
      if (const int rank = _Model.GetElementRank(id)) _AreNeeded[rank - 1] = true;
    }
  }
  _Model.GetElementTags(tags);
  if (tags.Size() > 0) _Tags.resize(_Model.GetNbElements());
  for (const int tag : tags) {
    _Model.GetElementsOfTag(tag, ids);
    for (const int id : ids) {
      const int rank = _Model.GetElementRank(id);
      if (rank == 0) continue;
      int& own = _Tags[rank - 1];
      if (own != 0 && own != tag) return false;
      own = tag;
    }
  }
  return true;
}

// As ZEOQDPolyORMNode::ComputeDensity does, without frozen elements and weighted.
void ZEOQDPolyORMElementChoice::ComputeDensities() {
  std::vector<std::pair<double, double>> sums(_Nodes.size());  // Of the weighted densities, and of the weights.
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const auto data = _Model.GetElementData(element + 1);
    if (data.isFrozen) continue;
    const auto [a, b, c, d] = GetCorners(element);
    const double weight = ZEOQDPolyORMElement::ComputeTetrahedronVolume(_Nodes[a].place, _Nodes[b].place,
                                                                        _Nodes[c].place, _Nodes[d].place);
    for (const int node : {a, b, c, d}) {
      sums[node].first += weight * data.density;
      sums[node].second += weight;
    }
  }
  for (std::size_t k = 0; k < _Nodes.size(); ++k) {
    const auto [sum, total] = sums[k];
    if (!_Nodes[k].hasOwnDensity) _Nodes[k].density = total != 0.0 ? static_cast<float>(sum / total) : 0.0f;
  }
}

void ZEOQDPolyORMElementChoice::ChooseCutElements() {
  const double low = _Needs.iso - _Needs.densityMargin, high = _Needs.iso + _Needs.densityMargin;
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    bool isBelow = false, isAbove = false;
    for (const int node : corners) {
      isBelow = isBelow || _Nodes[node].density <= high;
      isAbove = isAbove || _Nodes[node].density >= low;
    }
    if (!isBelow || !isAbove) continue;
    _AreNeeded[element] = true;
    if (_Needs.mergeTolerance <= 0.0 || !MayIsoNodesMeet(corners)) continue;
    for (const int node : corners) _Nodes[node].needsAllAround = true;
  }
}

// Could one on a bar of this element come within the tolerance of one on a bar that isn't? Then it lies as near to a
// facet that doesn't hold its bar.
bool ZEOQDPolyORMElementChoice::MayIsoNodesMeet(const Corners& corners) const {
  const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Nodes[corners[k]].place; };
  double aboveIso[4], heights[4];
  for (int k = 0; k < 4; ++k) {
    aboveIso[k] = _Nodes[corners[k]].density - _Needs.iso;
    if (std::abs(aboveIso[k]) <= _Needs.densityMargin) return true;
    const ZEOMathPoint& a = getPlace((k + 1) % 4);
    const ZEOMathVector normal = (getPlace((k + 2) % 4) - a) ^ (getPlace((k + 3) % 4) - a);
    heights[k] = std::abs((getPlace(k) - a) * normal) / normal.Norm();
  }
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < i; ++j) {
      if ((aboveIso[i] > 0) == (aboveIso[j] > 0)) continue;
      const double part = aboveIso[i] / (aboveIso[i] - aboveIso[j]);  // Of the bar from i to j.
      if (std::min(part * heights[j], (1 - part) * heights[i]) <= _Needs.mergeTolerance) return true;
    }
  }
  return false;
}

void ZEOQDPolyORMElementChoice::ChooseOthers() {
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    if (_InnerFacets.GetMask(element) == ZEOQDPolyORMInnerFacets::AllFacets) continue;
    // At the border iso-nodes may lie on both sides of a slit.
    if (_AreNeeded[element]) {
      for (const int node : GetCorners(element)) _Nodes[node].needsAllAround = true;
    }
    _AreNeeded[element] = true;
  }
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    if (!_AreNeeded[element] &&
        std::ranges::none_of(corners, [this](int node) { return _Nodes[node].needsAllAround; })) {
      continue;
    }
    _AreNeeded[element] = true;
    for (const int node : corners) _Nodes[node].isNeeded = true;
  }
}
