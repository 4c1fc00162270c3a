/*
 * Decides for each tetrahedron whether it is left out, handled in a plain way from its cut and
 * border facets, or needed as a full element. Tags and the densities at the corners give the first
 * states. Then the cut elements get polygons of iso-nodes, and nodes with near iso-nodes are
 * marked. ChooseElements builds on all these marks, so it must come after them.
 */
#include "ZEOQDPolyORMElementChoice.h"

#include <algorithm>
#include <atomic>

#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "orm/ZEOQDPolyORMUtilities.h"

bool ZEOQDPolyORMElementChoice::Run() {
  if (!_Tetrahedra.Read() || !ReadTags() || !ReadElements()) return false;
  // The iso-nodes must have their places before near ones can be found. The comparison of facets
  // works on other members, so both tasks can run at once.
  const auto makePolygons = [this] {
    MakePolygons();
    FindNearIsoNodes();
  };
  bool areSidesDifferent = false;
  const auto compareFacets = [&] {
    areSidesDifferent = _InnerFacets.Compare([this](int element) {
      return ZEOQDPolyORMInnerFacets::Element{_Tetrahedra.GetCorners(element), GetKind(element)};
    });
  };
  Parallel::RunBoth(_Tetrahedra.GetNbElements(), makePolygons, compareFacets);
  if (!areSidesDifferent) return false;
  ChooseElements();
  if (_Tetrahedra.GetNbParts() > 1) NeedAllNodes();
  return true;
}

// Nodes and bars with tags are needed for the origins of the surface's cells. Tags of volumes distinguish kinds of
// elements.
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
      // The parts of an element lie next to each other: with 6 parts, the element of rank 3 has
      // the states 12 to 17. A tag on a bar makes all of them needed.
      if (rank > 0) std::fill_n(_StateOf.begin() + nbParts * std::size_t(rank - 1), nbParts, Needed);
    }
  }
  _Model.GetElementTags(tags);
  // Stays empty without tags, which ChooseElements checks. There is one entry for each element of
  // the model, not for each part, and 0 means no tag.
  if (tags.Size() > 0) _Tags.resize(_Model.GetNbElements());
  for (const int tag : tags) {
    _Model.GetElementsOfTag(tag, ids);
    for (const int id : ids) {
      const int rank = _Model.GetElementRank(id);
      if (rank == 0) continue;
      int& known = _Tags[rank - 1];
      if (known != 0 && known != tag) return false;
      known = tag;
    }
  }
  return true;
}

// Returns six times the signed volume, as ReadElements looks just at the sign.
double ZEOQDPolyORMElementChoice::GetVolume(const Corners& corners) const {
  const auto getPlace = [&](int k) -> const ZEOMathPoint& { return _Tetrahedra.GetNode(corners[k]).place; };
  const ZEOMathVector bar = getPlace(1) - getPlace(0);
  return (getPlace(3) - getPlace(0)) * (bar ^ (getPlace(2) - getPlace(0)));
}

// All elements around a node are needed if its density is about the iso-value.
bool ZEOQDPolyORMElementChoice::ReadElements() {
  // The values 0, 1 and 2 matter: the `&` of the four sides below is nonzero only if all nodes are
  // above or all are below. Above and below together give 1 & 2 = 0, and a node at the surface
  // gives 0 as well.
  enum Side : unsigned char { AtSurface, Above, Below };
  const double low = _Needs.iso - _Needs.densityMargin, high = _Needs.iso + _Needs.densityMargin;
  const auto sideOf = Parallel::Tabulate(_Tetrahedra.GetNbNodes(), Parallel::LongBlock, [&](int node) {
    const double density = _Tetrahedra.GetNode(node).density;
    return density > high ? Above : density < low ? Below : AtSurface;
  });
  const Side dense = _Needs.reverses ? Below : Above;
  const int nbElements = _Tetrahedra.GetNbElements();
  _InnerFacets.Begin(nbElements, _Tetrahedra.GetNbNodes());
  // The first element sets the sense that the others must have, so there must be at least one.
  _Sense = GetVolume(_Tetrahedra.GetCorners(0)) < 0.0 ? -1 : 1;
  std::atomic<bool> isOneTurned = false;
  const auto read = [&](int element, std::vector<Cut>& cuts) {
    const Corners corners = _Tetrahedra.GetCorners(element);
    // Written so that a flat element or a NaN is refused too. Relaxed order is enough, because the
    // flag is read after Collect has returned.
    if (!(_Sense * GetVolume(corners) > 0.0)) isOneTurned.store(true, std::memory_order_relaxed);
    _InnerFacets.Add({corners, GetKind(element)});
    const std::array<Side, 4> sides = {sideOf[corners[0]], sideOf[corners[1]], sideOf[corners[2]], sideOf[corners[3]]};
    if (sides[0] & sides[1] & sides[2] & sides[3]) return;
    if (std::ranges::count(sides, AtSurface) == 0) {
      unsigned int areDense = 0;
      // Bit k stands for corner k: if corners 0 and 2 are dense, the value is 1 + 4 = 5.
      for (int k = 0; k < 4; ++k) areDense |= (sides[k] == dense) << k;
      cuts.push_back({element, areDense, corners});
      // An iso-surface doesn't cut frozen elements.
      if (_StateOf[element] == LeftOut && !_Tetrahedra.GetData(element).isFrozen) _StateOf[element] = IsCut;
      return;
    }
    _StateOf[element] = Needed;
    // Elements handled by other threads may share the node, hence the atomic store. The state
    // belongs to this element alone and needs none.
    for (const int node : corners) std::atomic_ref(_NeedOfNode[node]).store(WithAllAround, std::memory_order_relaxed);
  };
  _Cuts = Parallel::Collect<Cut>(nbElements, Parallel::LongBlock, read);
  return !isOneTurned;
}

void ZEOQDPolyORMElementChoice::MakePolygons() {
  _PlainCuts.Reserve(_Tetrahedra.GetNbNodes(), _Cuts.size());
  ZEOQDPolyORMReserve(_Polygons, _Cuts.size());
  for (const auto& [element, areDense, corners] : _Cuts) {
    ZEOQDPolyORMCheckForInterruption(_Polygons.size());
    const ZEOQDPolyORMCutBars& cut = ZEOQDPolyORMCutBars::Get(areDense, _Sense);
    Polygon& polygon = _Polygons.emplace_back(NoIsoNodes, element);
    for (int k = 0; k < cut.size; ++k) {
      polygon.isoNodes[k] = _PlainCuts.GetOrAddIsoNode(corners[cut.bars[k][0]], corners[cut.bars[k][1]]);
    }
  }
  _PlainCuts.PlaceIsoNodes([this](int node, int other) {
    // Going from low to high, as ZEOQDPolyORMEdge::ComputeIsoNodePosition does, gives the same
    // place whichever node comes first.
    const bool isRising = _Tetrahedra.GetNode(node).density < _Tetrahedra.GetNode(other).density;
    const Node &low = _Tetrahedra.GetNode(isRising ? node : other),
               &high = _Tetrahedra.GetNode(isRising ? other : node);
    return ZEOQDPolyORMEdge::GetIsoPlace(_Needs.iso, low.place, low.density, high.place, high.density);
  });
}

// Iso-nodes around a node that are near to each other, or to the node, may be merged. That needs all elements there.
void ZEOQDPolyORMElementChoice::FindNearIsoNodes() {
  // The factor is a margin for rounding: none may be missed.
  const double square = 1.000001 * _Needs.mergeTolerance * _Needs.mergeTolerance;
  // Each step writes the entry of its own node, so no atomic access is needed.
  Parallel::ForEach(_Tetrahedra.GetNbNodes(), Parallel::ShortBlock, [&](int node) {
    if (_PlainCuts.AreNear(node, _Tetrahedra.GetNode(node).place, square)) _NeedOfNode[node] = WithAllAround;
  });
}

bool ZEOQDPolyORMElementChoice::IsLeftOut(int element) const {
  return _StateOf[element] == LeftOut && IsInside(element) && !IsAtMerged(_Tetrahedra.GetCorners(element));
}

void ZEOQDPolyORMElementChoice::ChooseElements() {
  const auto chosen = Parallel::Select(_Tetrahedra.GetNbElements(), Parallel::LongBlock,
                                       [this](int element) { return !IsLeftOut(element); });
  const bool mayBePlain = _Needs.mayBePlain && (_Tags.empty() || _Needs.areTagsPlain);
  const bool areAllAlike = mayBePlain && AreAllAlike();
  // This is settled for all chosen elements before the loop below, which changes the states and
  // the needs of nodes.
  const auto arePlain = Parallel::Tabulate(chosen.size(), Parallel::LongBlock, [&](int k) -> unsigned char {
    const int element = chosen[k];
    return mayBePlain && _StateOf[element] != Needed && (areAllAlike || IsInside(element)) &&
           (_Tags.empty() || GetTag(element) != 0) && !_Tetrahedra.GetData(element).isFrozen &&
           !IsAtMerged(_Tetrahedra.GetCorners(element));
  });
  ZEOQDPolyORMReserve(_PlainCuts.elements, chosen.size());
  auto polygon = _Polygons.begin();
  int nbNeeded = 0;
  // The polygons and the chosen elements must both ascend by element, so that one pass over both
  // finds each polygon. `nbNeeded` tells a plain element how many needed ones come before it: in
  // the order needed, needed, plain, it is 2.
  for (int k = 0; k < std::ssize(chosen); ++k) {
    const int element = chosen[k];
    while (polygon != _Polygons.end() && polygon->element < element) ++polygon;
    const bool isCut = polygon != _Polygons.end() && polygon->element == element;
    if (arePlain[k]) {
      const int nbFacets = IsInside(element) ? 0 : AddBorderFacets(element);
      _PlainCuts.elements.push_back({isCut ? polygon->isoNodes : NoIsoNodes, nbFacets, nbNeeded, GetTag(element)});
      continue;
    }
    _StateOf[element] = Needed;
    ++nbNeeded;
    // The maximum keeps a stronger need, WithAllAround, where it is already set.
    for (const int node : _Tetrahedra.GetCorners(element)) _NeedOfNode[node] = std::max(_NeedOfNode[node], Alone);
  }
  // The iso-nodes that AddBorderFacets adds are given the same node twice, so they lie at the node
  // itself.
  _PlainCuts.PlaceIsoNodes([this](int node, int) { return _Tetrahedra.GetNode(node).place; });
}

// Hexahedra are first made as a whole, so they need all their nodes.
void ZEOQDPolyORMElementChoice::NeedAllNodes() {
  for (int element = 0; element < _Tetrahedra.GetNbElements(); ++element) {
    if (_StateOf[element] != Needed) continue;
    for (const int id : _Tetrahedra.GetData(element).nodeIds) {
      Need& need = _NeedOfNode[_Tetrahedra.GetNodeOfId(id)];
      need = std::max(need, Alone);
    }
  }
}

// Returns whether all elements are of one kind. A facet without a neighbour of its kind then lies on the border.
bool ZEOQDPolyORMElementChoice::AreAllAlike() const {
  if (HasTags()) return false;
  // Ranks in the model count from 1. One frozen element is enough for the answer to be no.
  const auto isFrozen = [this](int element) { return _Model.GetElementData(element + 1).isFrozen; };
  return Parallel::Select(_Model.GetNbElements(), Parallel::LongBlock, isFrozen).empty();
}

// Tags of facets count here too, although ReadTags doesn't collect them.
bool ZEOQDPolyORMElementChoice::HasTags() const {
  ZEORawCollint ofNodes, ofElements, ofBars, ofFacets;
  _Model.GetNodeTags(ofNodes);
  _Model.GetElementTags(ofElements);
  _Model.GetBarTags(ofBars);
  _Model.GetFacetTags(ofFacets);
  return ofNodes.Size() + ofElements.Size() + ofBars.Size() + ofFacets.Size() > 0;
}

// Returns the number of facets.
int ZEOQDPolyORMElementChoice::AddBorderFacets(int element) {
  const Corners corners = _Tetrahedra.GetCorners(element);
  int count = 0;
  for (int facet = 0; facet < 4; ++facet) {
    // A set bit marks a facet that isn't on the border. With the binary mask 1011, facet 2 is the
    // one to add.
    if (_InnerFacets.GetMask(element) >> facet & 1) continue;
    ++count;
    const std::array<int, 3> outward = ZEOQDPolyORMElement::GetOutwardFacet(facet, _Sense);
    ZEOQDPolyORMPlainCuts::Facet& added = _PlainCuts.facets.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const int node = corners[outward[k]], next = corners[outward[(k + 1) % 3]];
      added.nodes[k] = _PlainCuts.GetOrAddIsoNode(node, node);
      // Side k goes from corner k to the next, and the last side goes back to the first corner.
      // The iso-node is looked up, not added, since MakePolygons has already made those of the cut
      // bars.
      added.isoNodes[k] = _PlainCuts.FindIsoNode(node, next);
      added.areDense[k] = IsDense(node);
    }
  }
  return count;
}
