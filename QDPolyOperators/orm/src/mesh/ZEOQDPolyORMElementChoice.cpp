#include "ZEOQDPolyORMElementChoice.h"

#include <algorithm>
#include <cmath>

bool ZEOQDPolyORMElementChoice::Run() {
  ReadNodes();
  if (!ReadElements() || !ReadTags()) return false;
  const auto describe = [this](int element) {
    return ZEOQDPolyORMInnerFacets::Element{GetCorners(element), GetKind(element)};
  };
  if (!_InnerFacets.Find(_Model.GetNbElements(), _Nodes.size(), describe)) return false;
  if (_Model.HasElementDensities()) ComputeDensities();
  CutElements();
  ChooseElements();
  return true;
}

void ZEOQDPolyORMElementChoice::ReadNodes() {
  _Nodes.resize(_Model.GetNbNodes());
  for (int rank = 1; rank <= _Model.GetNbNodes(); ++rank) {
    Node& node = _Nodes[rank - 1];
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
      places[k] = &_Nodes[rank - 1].place;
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
  std::vector<std::pair<double, double>> sums(_Nodes.size());  // Of the weighted densities, and of the weights.
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const auto data = _Model.GetElementData(element + 1);
    if (data.isFrozen) continue;
    const Corners corners = GetCorners(element);
    const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Nodes[corners[k]].place; };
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
    if (!isStored) _Nodes[rank - 1].density = total != 0.0 ? static_cast<float>(sum / total) : 0.0f;
  }
}

// Iso-nodes that are near to each other around a node, or to the node, may be merged. That looks at all elements there.
void ZEOQDPolyORMElementChoice::CutElements() {
  const double low = _Needs.iso - _Needs.densityMargin, high = _Needs.iso + _Needs.densityMargin;
  _PlainCuts.Reserve(_Nodes.size(), _Model.GetNbElements() / 2);
  _Polygons.reserve(_Model.GetNbElements() / 2);
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    unsigned int areAbove = 0, areBelow = 0;
    for (int k = 0; k < 4; ++k) {
      const double density = _Nodes[corners[k]].density;
      areAbove |= (density > high) << k;
      areBelow |= (density < low) << k;
    }
    if (areAbove == 15 || areBelow == 15) continue;
    if ((areAbove | areBelow) == 15) {
      Cut(element, _Needs.reverses ? areBelow : areAbove);
      continue;
    }
    _StateOf[element] = Needed;
    for (const int node : corners) _NeedOfNode[node] = WithAllAround;
  }
}

void ZEOQDPolyORMElementChoice::Cut(int element, unsigned int areDense) {
  const Corners corners = GetCorners(element);
  const auto markNear = [&](int node, const ZEOMathPoint& place, const ZEOMathPoint& other) {
    if (place.DistanceTo(other) <= _Needs.mergeTolerance) _NeedOfNode[node] = WithAllAround;
  };
  const ZEOQDPolyORMCutBars& cut = ZEOQDPolyORMCutBars::Get(areDense, 1);
  Polygon polygon = {{-1, -1, -1, -1}, element};
  for (int k = 0; k < cut.size; ++k) {
    const int node = corners[cut.bars[k][0]], other = corners[cut.bars[k][1]];
    const auto getPlace = [&] {
      const bool isRising = _Nodes[node].density < _Nodes[other].density;
      const Node &low = _Nodes[isRising ? node : other], &high = _Nodes[isRising ? other : node];
      const ZEOMathPoint place =
          ZEOQDPolyORMEdge::GetIsoPlace(_Needs.iso, low.place, low.density, high.place, high.density);
      for (const int end : {node, other}) markNear(end, place, _Nodes[end].place);
      return place;
    };
    polygon.isoNodes[k] = _PlainCuts.GetOrAddIsoNode(node, other, getPlace, markNear);
  }
  _Polygons.push_back(polygon);
  if (_StateOf[element] == LeftOut) _StateOf[element] = IsCut;
}

void ZEOQDPolyORMElementChoice::ChooseElements() {
  const bool canBePlain = _Needs.mayBePlain && _Tags.empty(), areAllAlike = canBePlain && AreAllAlike();
  _PlainCuts.elements.reserve(_Polygons.size() + _InnerFacets.GetNbOpen());
  _PlainCuts.facets.reserve(_InnerFacets.GetNbOpen());
  auto polygon = _Polygons.begin();
  int nbNeeded = 0;
  for (int element = 0; element < _Model.GetNbElements(); ++element) {
    const Corners corners = GetCorners(element);
    const unsigned char innerFacets = _InnerFacets.GetMask(element);
    const bool isInside = innerFacets == ZEOQDPolyORMInnerFacets::AllFacets;
    const bool isAtMerged =
        std::ranges::any_of(corners, [this](int node) { return _NeedOfNode[node] == WithAllAround; });
    const Polygon* cut = polygon != _Polygons.end() && polygon->element == element ? &*polygon++ : nullptr;
    State& state = _StateOf[element];
    const bool isPlain = state == LeftOut || (canBePlain && !_Model.GetElementData(element + 1).isFrozen);
    if (state != Needed && !isAtMerged && isPlain && (isInside || areAllAlike)) {
      const std::size_t nbFormer = _PlainCuts.facets.size();
      for (int facet = 0; facet < 4 && !isInside; ++facet) {
        if (!(innerFacets >> facet & 1)) AddBorderFacet(element, facet);
      }
      const int nbFacets = static_cast<int>(_PlainCuts.facets.size() - nbFormer);
      if (!cut && nbFacets == 0) continue;
      _PlainCuts.elements.push_back({cut ? cut->isoNodes : std::array{-1, -1, -1, -1}, nbFacets, nbNeeded});
      continue;
    }
    state = Needed;
    ++nbNeeded;
    for (const int node : corners) _NeedOfNode[node] = std::max(_NeedOfNode[node], Alone);
  }
}

// Then a facet without a neighbour of its kind lies on the border.
bool ZEOQDPolyORMElementChoice::AreAllAlike() const {
  ZEORawCollint nodeTags, barTags, facetTags;
  _Model.GetNodeTags(nodeTags);
  _Model.GetBarTags(barTags);
  _Model.GetFacetTags(facetTags);
  if (nodeTags.Size() + barTags.Size() + facetTags.Size() > 0) return false;
  for (int rank = 1; rank <= _Model.GetNbElements(); ++rank) {
    if (_Model.GetElementData(rank).isFrozen) return false;
  }
  return true;
}

void ZEOQDPolyORMElementChoice::AddBorderFacet(int element, int facet) {
  const Corners corners = GetCorners(element);
  const std::array<int, 3> outward = ZEOQDPolyORMElement::GetOutwardFacet(facet, 1);
  ZEOQDPolyORMPlainCuts::Facet& added = _PlainCuts.facets.emplace_back();
  for (int k = 0; k < 3; ++k) {
    const int node = corners[outward[k]], next = corners[outward[(k + 1) % 3]];
    added.nodes[k] = _PlainCuts.GetOrAddIsoNode(
        node, node, [&] { return _Nodes[node].place; }, [](auto...) {});
    added.isoNodes[k] = _PlainCuts.FindIsoNode(node, next);
    added.areDense[k] = IsDense(node);
  }
}
