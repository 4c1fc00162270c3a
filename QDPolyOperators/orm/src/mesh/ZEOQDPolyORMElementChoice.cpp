#include "ZEOQDPolyORMElementChoice.h"

#include <algorithm>

#include "orm/ZEOQDPolyORMUtilities.h"

bool ZEOQDPolyORMElementChoice::Run() {
  if (!_Tetrahedra.Read() || !ReadTags() || !ReadElements()) return false;
  for (int element = 0; element < _Tetrahedra.GetNbElements(); ++element) {
    ZEOQDPolyORMAskNowAndThen(element);
    if (!_InnerFacets.Compare(element, {_Tetrahedra.GetCorners(element), GetKind(element)})) return false;
  }
  ChooseElements();
  if (_Tetrahedra.GetNbParts() > 1) NeedWholes();
  return true;
}

// Nodes and bars with tags are needed for the origins of what the surface gets. Volumes tell kinds of elements apart.
bool ZEOQDPolyORMElementChoice::ReadTags() {
  _StateOf.assign(_Tetrahedra.GetNbElements(), LeftOut);
  _NeedOfNode.assign(_Tetrahedra.GetNbNodes(), NotNeeded);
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
      const int rank = _Model.GetElementRank(id), nbParts = _Tetrahedra.GetNbParts();
      if (rank > 0) std::fill_n(_StateOf.begin() + nbParts * std::size_t(rank - 1), nbParts, Needed);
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

// Iso-nodes that are near to each other around a node, or to the node, may be merged. That looks at all elements there.
bool ZEOQDPolyORMElementChoice::ReadElements() {
  enum Side : unsigned char { AtSurface, Above, Below };
  const double low = _Needs.iso - _Needs.densityMargin, high = _Needs.iso + _Needs.densityMargin;
  std::vector<Side> sideOf(_Tetrahedra.GetNbNodes());
  for (int node = 0; node < _Tetrahedra.GetNbNodes(); ++node) {
    const double density = _Tetrahedra.GetNode(node).density;
    sideOf[node] = density > high ? Above : density < low ? Below : AtSurface;
  }
  const std::size_t nbElements = _Tetrahedra.GetNbElements();
  _InnerFacets.Begin(nbElements, _Tetrahedra.GetNbNodes());
  _PlainCuts.Reserve(_Tetrahedra.GetNbNodes(), nbElements / 2);
  _Polygons.reserve(nbElements / 2);
  for (int element = 0; element < _Tetrahedra.GetNbElements(); ++element) {
    ZEOQDPolyORMAskNowAndThen(element);
    const Corners corners = _Tetrahedra.GetCorners(element);
    const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Tetrahedra.GetNode(corners[k]).place; };
    const ZEOMathVector bar = getPlace(1) - getPlace(0);
    const double volume = (getPlace(3) - getPlace(0)) * (bar ^ (getPlace(2) - getPlace(0)));
    if (element == 0 && volume < 0.0) _Sense = -1;
    if (!(_Sense * volume > 0.0)) return false;
    _InnerFacets.Add({corners, GetKind(element)});

    const std::array<Side, 4> sides = {sideOf[corners[0]], sideOf[corners[1]], sideOf[corners[2]], sideOf[corners[3]]};
    if (sides[0] & sides[1] & sides[2] & sides[3]) continue;
    if (std::ranges::count(sides, AtSurface) == 0) {
      const Side dense = _Needs.reverses ? Below : Above;
      unsigned int areDense = 0;
      for (int k = 0; k < 4; ++k) areDense |= (sides[k] == dense) << k;
      Cut(element, areDense);
      continue;
    }
    _StateOf[element] = Needed;
    for (const int node : corners) _NeedOfNode[node] = WithAllAround;
  }
  return true;
}

void ZEOQDPolyORMElementChoice::Cut(int element, unsigned int areDense) {
  const Corners corners = _Tetrahedra.GetCorners(element);
  const double square = 1.000001 * _Needs.mergeTolerance * _Needs.mergeTolerance;  // Rounding must leave none out.
  const auto markNear = [&](int node, const ZEOMathPoint& place, const ZEOMathPoint& other) {
    if (place.SquareDistanceTo(other) <= square) _NeedOfNode[node] = WithAllAround;
  };
  const ZEOQDPolyORMCutBars& cut = ZEOQDPolyORMCutBars::Get(areDense, _Sense);
  Polygon polygon = {NoIsoNodes, element};
  for (int k = 0; k < cut.size; ++k) {
    const int node = corners[cut.bars[k][0]], other = corners[cut.bars[k][1]];
    const auto getPlace = [&] {
      const bool isRising = _Tetrahedra.GetNode(node).density < _Tetrahedra.GetNode(other).density;
      const Node &low = _Tetrahedra.GetNode(isRising ? node : other),
                 &high = _Tetrahedra.GetNode(isRising ? other : node);
      const ZEOMathPoint place =
          ZEOQDPolyORMEdge::GetIsoPlace(_Needs.iso, low.place, low.density, high.place, high.density);
      for (const int end : {node, other}) markNear(end, place, _Tetrahedra.GetNode(end).place);
      return place;
    };
    polygon.isoNodes[k] = _PlainCuts.GetOrAddIsoNode(node, other, getPlace, markNear);
  }
  _Polygons.push_back(polygon);
  if (_StateOf[element] == LeftOut) _StateOf[element] = IsCut;
}

void ZEOQDPolyORMElementChoice::ChooseElements() {
  const bool areTagsPlain = _Tags.empty() || _Needs.areTagsPlain, areAllAlike = _Needs.mayBePlain && AreAllAlike();
  _PlainCuts.elements.reserve(_Polygons.size() + _InnerFacets.GetNbOpen());
  _PlainCuts.facets.reserve(_InnerFacets.GetNbOpen());
  auto polygon = _Polygons.begin();
  int nbNeeded = 0;
  for (int element = 0; element < _Tetrahedra.GetNbElements(); ++element) {
    ZEOQDPolyORMAskNowAndThen(element);
    const Corners corners = _Tetrahedra.GetCorners(element);
    const bool isInside = _InnerFacets.GetMask(element) == ZEOQDPolyORMInnerFacets::AllFacets;
    const bool isAtMerged =
        std::ranges::any_of(corners, [this](int node) { return _NeedOfNode[node] == WithAllAround; });
    const bool isFrozen = _Tetrahedra.GetData(element).isFrozen;  // Then no iso-surface cuts it.
    State& state = _StateOf[element];
    if (state == IsCut && isFrozen) state = LeftOut;
    if (state == LeftOut && isInside && !isAtMerged) continue;
    while (polygon != _Polygons.end() && polygon->element < element) ++polygon;
    const Polygon* cut = polygon != _Polygons.end() && polygon->element == element ? &*polygon : nullptr;
    const int tag = GetTag(element);
    const bool isPlain =
        _Needs.mayBePlain && areTagsPlain && (tag != 0 || _Tags.empty()) && (isInside || areAllAlike) && !isFrozen;
    if (state != Needed && !isAtMerged && isPlain) {
      _PlainCuts.elements.push_back({cut ? cut->isoNodes : NoIsoNodes, AddBorderFacets(element), nbNeeded, tag});
      continue;
    }
    state = Needed;
    ++nbNeeded;
    for (const int node : corners) _NeedOfNode[node] = std::max(_NeedOfNode[node], Alone);
  }
}

// Hexahedra are made as a whole first.
void ZEOQDPolyORMElementChoice::NeedWholes() {
  for (int element = 0; element < _Tetrahedra.GetNbElements(); ++element) {
    if (_StateOf[element] != Needed) continue;
    for (const int id : _Tetrahedra.GetData(element).nodeIds) {
      Need& need = _NeedOfNode[_Tetrahedra.GetNodeOfId(id)];
      need = std::max(need, Alone);
    }
  }
}

// Then a facet without a neighbour of its kind lies on the border.
bool ZEOQDPolyORMElementChoice::AreAllAlike() const {
  if (HasTags()) return false;
  for (int rank = 1; rank <= _Model.GetNbElements(); ++rank) {
    if (_Model.GetElementData(rank).isFrozen) return false;
  }
  return true;
}

bool ZEOQDPolyORMElementChoice::HasTags() const {
  ZEORawCollint ofNodes, ofElements, ofBars, ofFacets;
  _Model.GetNodeTags(ofNodes);
  _Model.GetElementTags(ofElements);
  _Model.GetBarTags(ofBars);
  _Model.GetFacetTags(ofFacets);
  return ofNodes.Size() + ofElements.Size() + ofBars.Size() + ofFacets.Size() > 0;
}

// Answers how many there are.
int ZEOQDPolyORMElementChoice::AddBorderFacets(int element) {
  const Corners corners = _Tetrahedra.GetCorners(element);
  int count = 0;
  for (int facet = 0; facet < 4; ++facet) {
    if (_InnerFacets.GetMask(element) >> facet & 1) continue;
    ++count;
    const std::array<int, 3> outward = ZEOQDPolyORMElement::GetOutwardFacet(facet, _Sense);
    ZEOQDPolyORMPlainCuts::Facet& added = _PlainCuts.facets.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const int node = corners[outward[k]], next = corners[outward[(k + 1) % 3]];
      const auto getPlace = [&] { return _Tetrahedra.GetNode(node).place; };
      added.nodes[k] = _PlainCuts.GetOrAddIsoNode(node, node, getPlace, [](auto...) {});
      added.isoNodes[k] = _PlainCuts.FindIsoNode(node, next);
      added.areDense[k] = IsDense(node);
    }
  }
  return count;
}
