#include "ZEOQDPolyORMElementChoice.h"

#include <algorithm>
#include <cmath>

bool ZEOQDPolyORMElementChoice::Run() {
  ReadNodes();
  if (!ReadElements() || !ReadTags()) return false;
  const auto describe = [this](int element) {
    return ZEOQDPolyORMInnerFacets::Element{GetCorners(element), GetKind(element)};
  };
  if (!_InnerFacets.Find(_Model.GetNbElements(), _Plain.nodes.size(), describe)) return false;
  if (_Model.HasElementDensities()) ComputeDensities();
  FindCutElements();
  ChooseElements();
  return true;
}

void ZEOQDPolyORMElementChoice::ReadNodes() {
  _Plain.nodes.resize(_Model.GetNbNodes());
  for (int rank = 1; rank <= _Model.GetNbNodes(); ++rank) {
    ZEOQDPolyORMPlainElements::Node& node = _Plain.nodes[rank - 1];
    unsigned char isStored;
    _Model.GetNodePosition(rank, node.place);
    _Model.GetNodeDensity(rank, node.density, isStored);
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
      places[k] = &_Plain.nodes[rank - 1].place;
    }
    const ZEOMathPoint& a = *places[0];
    if (!((*places[3] - a) * ((*places[1] - a) ^ (*places[2] - a)) > 0.0)) return false;
  }
  return true;
}

// Nodes and bars with tags are needed for the origins of what the surface gets. Volumes tell kinds of elements apart.
bool ZEOQDPolyORMElementChoice::ReadTags() {
  _StateOf.assign(_Model.GetNbElements(), LeftOut);
  _NeedOfNode.assign(_Model.GetNbNodes(), NotNeeded);
  ZEORawCollint tags, ids, bars;
  _Model.GetNodeTags(tags);
  for (const int tag : tags) {
    _Model.GetNodesOfTag(tag, ids);
    for (const int id : ids) {
      if (const int rank = _Model.GetNodeRank(id)) _NeedOfNode[rank - 1] = Alone;
    }
  }
  _Model.GetBarTags(tags);
  for (const int tag : tags) {
    _Model.GetBarsOfTag(tag, ids, bars);
    for (const int id : ids) {
      if (const int rank = _Model.GetElementRank(id)) _StateOf[rank - 1] = Needed;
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
  std::vector<std::pair<double, double>> sums(_Plain.nodes.size());  // Of the weighted densities, and of the weights.
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const auto data = _Model.GetElementData(element + 1);
    if (data.isFrozen) continue;
    const Corners corners = GetCorners(element);
    const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Plain.nodes[corners[k]].place; };
    const double weight =
        ZEOQDPolyORMElement::ComputeTetrahedronVolume(getPlace(0), getPlace(1), getPlace(2), getPlace(3));
    for (const int node : corners) {
      sums[node].first += weight * data.density;
      sums[node].second += weight;
    }
  }
  for (int rank = 1; rank <= _Model.GetNbNodes(); ++rank) {
    const auto [sum, total] = sums[rank - 1];
    float own;
    unsigned char isStored;
    _Model.GetNodeDensity(rank, own, isStored);
    if (!isStored) _Plain.nodes[rank - 1].density = total != 0.0 ? static_cast<float>(sum / total) : 0.0f;
  }
}

void ZEOQDPolyORMElementChoice::FindCutElements() {
  const double low = _Needs.iso - _Needs.densityMargin, high = _Needs.iso + _Needs.densityMargin;
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    bool isBelow = false, isAbove = false, isAtIso = false;
    for (const int node : corners) {
      const double density = _Plain.nodes[node].density;
      isBelow |= density <= high;
      isAbove |= density >= low;
      isAtIso |= density <= high && density >= low;
    }
    if (!isBelow || !isAbove) continue;
    if (_StateOf[element] == LeftOut) _StateOf[element] = isAtIso ? Needed : Cut;
    if (_Needs.mergeTolerance <= 0.0 || (!isAtIso && !MayIsoNodesMeet(corners))) continue;
    for (const int node : corners) _NeedOfNode[node] = WithAllAround;
  }
}

// Could one on a bar of this element come within the tolerance of one on a bar that isn't? Then it lies as near to a
// facet that doesn't hold its bar.
bool ZEOQDPolyORMElementChoice::MayIsoNodesMeet(const Corners& corners) const {
  const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Plain.nodes[corners[k % 4]].place; };
  double aboveIso[4], heights[4];
  for (int k = 0; k < 4; ++k) {
    aboveIso[k] = _Plain.nodes[corners[k]].density - _Needs.iso;
    const ZEOMathVector normal = (getPlace(k + 2) - getPlace(k + 1)) ^ (getPlace(k + 3) - getPlace(k + 1));
    heights[k] = std::abs((getPlace(k) - getPlace(k + 1)) * normal) / normal.Norm();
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

void ZEOQDPolyORMElementChoice::ChooseElements() {
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    if (_InnerFacets.GetMask(element) == ZEOQDPolyORMInnerFacets::AllFacets) continue;
    // At the border iso-nodes may lie on both sides of a slit.
    if (_StateOf[element] == Cut) {
      for (const int node : GetCorners(element)) _NeedOfNode[node] = WithAllAround;
    }
    _StateOf[element] = Needed;
  }
  const bool canBePlain = _Needs.mayBePlain && _Tags.empty();
  int nbNeeded = 0;
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    State& state = _StateOf[element];
    if (std::ranges::any_of(corners, [this](int node) { return _NeedOfNode[node] == WithAllAround; })) state = Needed;
    if (state == LeftOut) continue;
    if (state == Cut && canBePlain && !_Model.GetElementData(element + 1).isFrozen) {
      _Plain.elements.push_back({corners, nbNeeded});
      continue;
    }
    state = Needed;
    ++nbNeeded;
    for (const int node : corners) _NeedOfNode[node] = std::max(_NeedOfNode[node], Alone);
  }
}
