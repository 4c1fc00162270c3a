/*
 * Bounds the dense part of a tetrahedral mesh with triangles by walking through its elements,
 * cutting their facets and adding the iso-surface inside normal ones. Run has to come first: it
 * merges the precomputed plain cuts into the sequence of elements, passes both through the same
 * final AddPolygon and ends by removing coincident triangles. Vertices get their numbers in
 * _Positions when they first occur, and each triangle holds the number of a key in _Keys for what
 * lies on its two sides. A volume tag is 6 * group + type: group 2 with type 3 gives 15, and 15 %
 * 6 gives back 3. MakeMesh then moves the positions out, while the triangles stay for GetKey.
 */
#include "ZEOQDPolyORMIsoMesher.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

// ---------------------------------------------------------------------------------------------------------------------
// Types of faces

int ZEOQDPolyORMGetFaceType(int first, int second) {
  // Both indices are volume types and must be in 0 to 5. The table is symmetric, so the face type
  // doesn't depend on which volume is behind: (1, 2) and (2, 1) both give 7. An entry and its
  // mirror image have to be changed together.
  static constexpr int types[6][6] = {{0, 0, 0, 0, 0, 0}, {0, 8, 7, 1, 1, 4}, {0, 7, 5, 3, 5, 2},
                                      {0, 1, 3, 5, 5, 6}, {0, 1, 5, 5, 5, 5}, {0, 4, 2, 6, 5, 0}};
  return types[first][second];
}

int ZEOQDPolyORMGetPriorityOfType(int faceType) {
  // The ranks are 1 to 9, each used once. Type 4 has rank 1; type 0 shares rank 9 with values
  // outside the table.
  static constexpr int ranks[] = {9, 3, 5, 8, 1, 7, 6, 2, 4};
  return faceType >= 0 && faceType <= 8 ? ranks[faceType] : 9;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

HRESULT ZEOQDPolyORMIsoMesher::Run() {
  const ZEOQDPolyORMPlainCuts& plainCuts = _Mesh.GetPlainCuts();
  // The extra one is for the placeholder at position 0, which lets 0 mean "no vertex yet".
  ZEOQDPolyORMReserve(_Positions, plainCuts.GetNbIsoNodes() + 1);
  ZEOQDPolyORMReserve(_Triangles, 2 * plainCuts.elements.size() + 2 * plainCuts.facets.size());
  auto plain = plainCuts.elements.begin();
  auto facet = plainCuts.facets.begin();
  // Adds the plain elements whose nbBefore has been reached, so that both lists are worked through
  // in one common order. Before the element at position 3, for instance, come those with nbBefore
  // up to 2. The iterators live outside the lambda and go on where the last call stopped, which
  // needs plain elements sorted by nbBefore.
  const auto addPlainOnes = [&](int nbBefore) {
    for (; plain != plainCuts.elements.end() && plain->nbBefore <= nbBefore; ++plain) {
      ZEOQDPolyORMCheckForInterruption(plain - plainCuts.elements.begin());
      // The facets of all plain elements lie in one list, one element after the other. They have
      // to be consumed before the `continue` below, or later elements would get the wrong facets.
      for (int k = 0; k < plain->nbFacets; ++k) AddPlainFacet(*facet++);
      // Unused places at the end hold -1, so the polygon ends at the first of them. If that is the
      // first place, the element contributes facets but no surface.
      const auto end = std::ranges::find(plain->isoNodes, -1);
      if (end == plain->isoNodes.begin()) continue;
      const int tag = 6 * GetVolumeIndex(plain->tag);
      AddPolygon({plain->isoNodes.begin(), end}, 0, {ZEOORMOptimized, tag + ZEOORMInside, tag + ZEOORMOutside},
                 Shorter);
    }
  };
  for (Element* element : _Mesh.GetElements()) {
    addPlainOnes(element->GetPositionInMesh() - 1);
    if (element->GetType() != ZEOORMTetrahedron) {
      Trace() << "ERROR : still one non-tetrahedral element when generating the result. Should not happen.\n";
      return E_FAIL;
    }
    if (GenerateIsoSurface(*element) < 0) {
      Trace() << "ERROR while generating the triangles of an element (volumic case). idElemInList="
              << element->GetPositionInMesh() << "\n";
      return E_FAIL;
    }
  }
  // Adds the plain elements that come after the last tetrahedron, or all of them if there is none.
  addPlainOnes(static_cast<int>(_Mesh.GetElements().size()));
  // Has to be last: _MayBeTwice holds positions in _Triangles, and erasing triangles shifts them.
  RemoveLayers();
  return S_OK;
}

ZEORef<ZEOPolyCompactMeshConst> ZEOQDPolyORMIsoMesher::MakeMesh() {
  // An empty result gives null before the positions are touched. The triangles aren't moved,
  // because GetKey still reads them afterwards.
  return _Triangles.empty() ? ZEORef<ZEOPolyCompactMeshConst>()
                            : ZEOQDPolyORMMakeMesh(std::move(_Positions), _Triangles);
}

// Volumes without a group get one when they first occur.
int ZEOQDPolyORMIsoMesher::GetVolumeIndex(int tag) {
  // Tag 0 must not reach the map, since key 0 is the counter there. It stands for group 0, "no
  // origin volume".
  if (tag == 0) return 0;
  int group = 0;
  if (_GroupOfTag.Locate(tag, group)) return group;
  // If the counter is 3, a new tag gets group 3 and the counter becomes 4. The map belongs to the
  // caller, who must have set the counter; groups already in it are kept.
  group = _GroupOfTag.Get(0);
  _GroupOfTag.Set(0, group + 1);
  _GroupOfTag.Insert(tag, group);
  return group;
}

HRESULT ZEOQDPolyORMIsoMesher::GenerateIsoSurface(Element& element) {
  // S_FALSE isn't negative, so Run treats a skipped element as a success and goes on.
  if (IsIgnored(element) || (_Settings.boundaryMode == 2 && !element.IsNormal())) return S_FALSE;
  for (int facet = 0; facet < 4; ++facet) {
    if (AddFacet(element, facet) < 0) return E_FAIL;
  }
  return _Settings.boundaryMode == 0 && element.IsNormal() ? AddIsoSurface(element) : S_OK;
}

// Facets. Of two neighbours, one makes the face between them: the one that isn't normal, the frozen one, and among
// equals the one of the later group.

HRESULT ZEOQDPolyORMIsoMesher::AddFacet(Element& element, int facet) {
  if (element.IsFacetInside(facet)) return S_OK;
  const Element* neighbour = element.GetNeighbour(facet);
  // A neighbour that takes no part in the result counts as absent, so the facet becomes a border.
  // It is still handed over, because the type of that border depends on it.
  if (!neighbour || IsIgnored(*neighbour) || (_Settings.boundaryMode == 2 && !neighbour->IsNormal())) {
    return AddBorder(element, facet, neighbour);
  }
  const int own = GetKind(element), other = GetKind(*neighbour);
  if (_Settings.boundaryMode == 1 || own == other) return AddInternalFace(element, facet, *neighbour);
  // Both elements get here, and exactly one may make the face. Between a frozen and a
  // non-optimizable element it is the frozen one; next to a normal element it is the other one, as
  // the normal one is ruled out in the next line.
  const bool isMaker = other == ZEOORMInside || own == ZEOORMFrozenVolume;
  return isMaker && own != ZEOORMInside ? AddFaceBetweenKinds(element, facet, *neighbour) : S_OK;
}

HRESULT ZEOQDPolyORMIsoMesher::AddBorder(Element& element, int facet, const Element* neighbour) {
  const int mode = _Settings.boundaryMode, group = GetVolumeIndex(element), tag = element.GetFacetTag(facet);
  const bool isNextToFrozen = neighbour && neighbour->IsFrozen();
  if (element.IsNormal()) {
    if (mode == 3) return S_OK;
    int type = ZEOORMBorderDesign;
    if (isNextToFrozen) {
      type = _Settings.ignoresFrozen ? ZEOORMFrozenAndBorder : ZEOORMFrozenFace;
    } else if (neighbour && !_Settings.ignoresNonOptimizable) {
      type = ZEOORMBorderOfVolume;
    }
    const Sides ofDense = {type, 6 * group + ZEOORMInside, ZEOORMOutsideDesignSpace};
    const Sides ofLight = {ZEOORMBorderOfVoid, 6 * group + ZEOORMOutside, ZEOORMOutsideDesignSpace};
    const int opposite = Element::NodeOppositeToFacet[facet];
    // If the whole facet lies at the iso-value, its own nodes can't tell on which side the matter
    // is. The fourth node of the element decides then.
    const Pieces pieces = mode == 0 ? CutFacet(element, facet, IsDense(*element.GetNodes()[opposite]))
                                    : GetWholeFacet(element, facet, true);
    // Without partitions, light pieces have no sides and AddPieces drops them, so that only the
    // matter gets a border.
    return AddPieces(pieces, tag, &ofDense, _Settings.partitions ? &ofLight : nullptr, true);
  }
  int type = neighbour && !_Settings.ignoresFrozen ? ZEOORMFrozenFace : ZEOORMFrozenAndBorder;
  // Overrides the choice above: the frozen types are kept only if this element or its neighbour is
  // frozen.
  if (!element.IsFrozen() && !isNextToFrozen) type = ZEOORMBorderDesign;
  const Sides sides = {type, 6 * group + GetKind(element), ZEOORMOutsideDesignSpace};
  // The density doesn't matter for an element that isn't normal, so both pieces get the same
  // sides. It is cut all the same, to have the iso-nodes of its bars as vertices like the facets
  // that meet it there.
  const Pieces pieces = mode == 0 ? CutFacet(element, facet, true) : GetWholeFacet(element, facet, true);
  return AddPieces(pieces, tag, &sides, &sides, false);
}

// Adds a border facet of a normal element without tags.
void ZEOQDPolyORMIsoMesher::AddPlainFacet(const ZEOQDPolyORMPlainCuts::Facet& facet) {
  const Sides ofDense = {ZEOORMBorderDesign, ZEOORMInside, ZEOORMOutsideDesignSpace};
  const Sides ofLight = {ZEOORMBorderOfVoid, ZEOORMOutside, ZEOORMOutsideDesignSpace};
  // With 0 or 3 dense corners the facet stays whole, and the count alone says on which side it is.
  const auto nbDense = std::ranges::count(facet.areDense, true);
  const auto [a, b, c] = facet.nodes;
  PiecesOf<int> pieces = {{{{{a, b, c}, 3, nbDense == 3}}}, 1};
  if (nbDense == 1 || nbDense == 2) {
    // Looks for the dense corner if there is one, and for the light corner if there are two dense
    // ones. Iso-node k lies on the bar from corner k to the next. For dense, light, dense, the
    // lone corner is 1, and its bars have the iso-nodes 1 and 0.
    const int lone = static_cast<int>(std::ranges::find(facet.areDense, nbDense == 1) - facet.areDense.begin());
    pieces = Divide(facet.nodes, lone, nbDense == 1, facet.isoNodes[lone], facet.isoNodes[(lone + 2) % 3]);
  }
  // The result can be ignored: with origin tag 0, GetKeyOf has no cell to look up and can't fail.
  AddPieces(pieces, 0, &ofDense, _Settings.partitions ? &ofLight : nullptr, true);
}

HRESULT ZEOQDPolyORMIsoMesher::AddFaceBetweenKinds(Element& element, int facet, const Element& neighbour) {
  const int behind = 6 * GetVolumeIndex(element) + GetKind(element), front = 6 * GetVolumeIndex(neighbour);
  const int tag = element.GetFacetTag(facet);
  const bool isCut = _Settings.boundaryMode == 0;
  // Neither side can be cut away here, so the face lies within material that stays and matters
  // only for a partition.
  if (!neighbour.IsNormal()) {
    if (!_Settings.partitions) return S_OK;
    const Sides sides = {ZEOORMFrozenFace, behind, front + ZEOORMNotOptimizable};
    return AddPieces(isCut ? CutFacet(element, facet, true) : GetWholeFacet(element, facet, true), tag, &sides, &sides,
                     false);
  }
  const bool isFrozen = element.IsFrozen();
  const Sides ofLight = {isFrozen ? ZEOORMFrozenFace : ZEOORMBorderOfVolume, behind, front + ZEOORMOutside};
  const Sides ofDense = {isFrozen ? ZEOORMFrozenInMatter : ZEOORMBorderOfVolume, behind, front + ZEOORMInside};
  // The element behind the face is always there, so the face bounds the result where the normal
  // neighbour is light. Where that is dense, the face is internal and only wanted with partitions.
  // A whole facet is passed as light, so that it is added in either case.
  const Pieces pieces =
      isCut ? CutFacet(element, facet, IsDenseBehind(element, facet, neighbour)) : GetWholeFacet(element, facet, false);
  return AddPieces(pieces, tag, _Settings.partitions ? &ofDense : nullptr, &ofLight, false);
}

int ZEOQDPolyORMIsoMesher::GetTagOfInternalFace(const Element& element, int facet, const Element& neighbour) {
  // Different tags can share a group, so both are compared. The tags come first because they are
  // cheaper and GetVolumeIndex may create a group.
  if (!_Settings.partitions || !_Settings.hasInternalFaces || element.GetTag() == neighbour.GetTag() ||
      GetVolumeIndex(element) == GetVolumeIndex(neighbour)) {
    return 0;
  }
  // Only one of the two elements may have the tag.
  int tag = element.GetFacetTag(facet);
  for (int other = 0; other < 4 && tag == 0; ++other) {
    if (neighbour.GetNeighbour(other) == &element) tag = neighbour.GetFacetTag(other);
  }
  return tag;
}

HRESULT ZEOQDPolyORMIsoMesher::AddInternalFace(Element& element, int facet, const Element& neighbour) {
  const int mode = _Settings.boundaryMode;
  if (mode == 3 && element.IsNormal()) return S_OK;
  const int tag = GetTagOfInternalFace(element, facet, neighbour);
  // No face is made without a tag, but the two groups may still touch here, which NoteOpenPairs
  // records.
  if (tag == 0) {
    NoteOpenPairs(element, facet, neighbour);
    return S_OK;
  }
  const int group = GetVolumeIndex(element), other = GetVolumeIndex(neighbour);
  if (group == 0 || other == 0) {
    Trace() << "ERROR : an element is not linked to an origin ZEOVolume while generating the internal-faces.\n";
    return E_FAIL;
  }
  // Both elements get here, and their groups differ. The one with the larger group goes on, so the
  // face is made once.
  if (group < other) return S_OK;

  const int type = element.IsFrozen() ? ZEOORMFrozenInFrozen : ZEOORMBorderOfVolume;
  if (mode != 0 || !element.IsNormal()) {
    const Sides sides = {type, 6 * group + GetKind(element), 6 * other + GetKind(neighbour)};
    return AddPieces(mode != 0 ? GetWholeFacet(element, facet, true) : CutFacet(element, facet, true), tag, &sides,
                     &sides, false);
  }
  const bool isDense = IsDense(*element.GetNodes()[Element::NodeOppositeToFacet[facet]]);
  const bool isOtherDense = IsDenseBehind(element, facet, neighbour);
  Pieces pieces = CutFacet(element, facet, isDense);
  Sides ofDense = {type, 6 * group + ZEOORMInside, 6 * other + ZEOORMInside};
  Sides ofLight = {type, 6 * group + ZEOORMOutside, 6 * other + ZEOORMOutside};
  // Here one element is dense and the other light although the facet has no cut of its own. The
  // face then takes the place of the iso-surface, and AddIsoSurface leaves it out because of the
  // tag. There is just one piece, so just one of the two sides is used.
  if (isDense != isOtherDense && IsAtIso(pieces)) {
    // The iso-surface runs along the facet.
    ofDense = {ZEOORMOptimized, 6 * group + ZEOORMInside, 6 * other + ZEOORMOutside};
    ofLight = {ZEOORMOptimized, 6 * group + ZEOORMOutside, 6 * other + ZEOORMInside};
  }
  return AddPieces(pieces, tag, &ofDense, &ofLight, false);
}

bool ZEOQDPolyORMIsoMesher::IsAtIso(const Pieces& pieces) const {
  const auto& vertices = pieces.list[0].vertices;
  // The comparison has to be exact, like the one in CutFacet, so that both agree on which facets
  // are flat. Checking IsIsoNode first is what permits the cast to a node.
  return pieces.count == 1 && std::all_of(vertices.begin(), vertices.begin() + 3, [&](Vertex* vertex) {
           return !vertex->IsIsoNode() && static_cast<const ZEOQDPolyORMNode*>(vertex)->GetDensity() == _Settings.iso;
         });
}

void ZEOQDPolyORMIsoMesher::NoteOpenPairs(Element& element, int facet, const Element& neighbour) {
  if (!_Settings.partitions || element.GetTag() == neighbour.GetTag()) return;
  const int group = 6 * GetVolumeIndex(element), other = 6 * GetVolumeIndex(neighbour);
  if (group == other) return;
  if (_Settings.boundaryMode != 0 || !element.IsNormal()) {
    _OpenPairs.insert({group + GetKind(element), other + GetKind(neighbour)});
    return;
  }
  const bool isDense = IsDense(*element.GetNodes()[Element::NodeOppositeToFacet[facet]]);
  const Pieces pieces = CutFacet(element, facet, isDense);
  // Matter ends at this facet, and AddIsoSurface puts a face there, so the pair isn't open.
  if (isDense != IsDenseBehind(element, facet, neighbour) && IsAtIso(pieces)) return;
  for (int k = 0; k < pieces.count; ++k) {
    const int type = pieces.list[k].isDense ? ZEOORMInside : ZEOORMOutside;
    _OpenPairs.insert({group + type, other + type});
  }
}

bool ZEOQDPolyORMIsoMesher::IsDenseBehind(const Element& other, int facet, const Element& element) const {
  const ZEOQDPolyORMNode* opposite = other.GetNodes()[Element::NodeOppositeToFacet[facet]];
  for (const ZEOQDPolyORMNode* node : element.GetNodes()) {
    // The wanted node is the one that isn't in the other element. If the neighbour has the same
    // four nodes, none is missing, and the opposite node itself is taken.
    if (other.FindNode(node) < 0 || node == opposite) return IsDense(*node);
  }
  return false;
}

ZEOQDPolyORMIsoMesher::Pieces ZEOQDPolyORMIsoMesher::GetWholeFacet(const Element& element, int facet,
                                                                   bool isDense) const {
  const auto [a, b, c] = element.GetOutwardFacet(facet);
  const auto nodes = element.GetNodes();
  return {{{{{nodes[a], nodes[b], nodes[c]}, 3, isDense}}}, 1};
}

template <class V>
ZEOQDPolyORMIsoMesher::PiecesOf<V> ZEOQDPolyORMIsoMesher::Divide(const std::array<V, 3>& corners, int lone,
                                                                 bool isLoneDense, V first, V second) {
  const V corner = corners[lone], next = corners[(lone + 1) % 3], last = corners[(lone + 2) % 3];
  // With corners A, B, C and lone corner A, the vertices P on AB and Q on AC give the triangle A,
  // P, Q and the quadrangle P, B, C, Q. Both keep the direction of the facet, which the later
  // orientation of faces relies on. The quadrangle begins and ends with an iso-node, as
  // GetDiagonal expects.
  return {{{{{corner, first, second}, 3, isLoneDense, lone}, {{first, next, last, second}, 4, !isLoneDense, lone}}}, 2};
}

ZEOQDPolyORMIsoMesher::Pieces ZEOQDPolyORMIsoMesher::CutFacet(Element& element, int facet, bool isFlatOneDense) {
  const std::array<int, 3> corners = element.GetOutwardFacet(facet);
  const auto getNode = [&](int k) { return element.GetNodes()[corners[k % 3]]; };
  const auto isAtIso = [&](int k) { return getNode(k)->GetDensity() == _Settings.iso; };
  const bool isDense[3] = {IsDense(*getNode(0)), IsDense(*getNode(1)), IsDense(*getNode(2))};
  const int nbDense = isDense[0] + isDense[1] + isDense[2];
  if (nbDense == 0 || nbDense == 3) {
    // A node at the iso-value isn't dense, so a flat facet always arrives with no dense corner and
    // would count as light without this.
    const bool isFlat = isAtIso(0) && isAtIso(1) && isAtIso(2);
    return GetWholeFacet(element, facet, isFlat ? isFlatOneDense : nbDense == 3);
  }
  // The node that is alone on its side, and the iso-nodes on its two bars. Bars without a normal element have none. The
  // parts then needn't be distinguished.
  const int lone = std::find(isDense, isDense + 3, nbDense == 1) - isDense;
  // If a node lies at the iso-value, `first` or `second` is that node itself. With B at it, the
  // quadrangle becomes B, B, C, Q, and AddPolygon reduces it to B, C, Q.
  Vertex *corner = getNode(lone), *next = getNode(lone + 1), *last = getNode(lone + 2);
  Vertex* first = GetIsoVertex(element, corners[lone], corners[(lone + 1) % 3]);
  Vertex* second = GetIsoVertex(element, corners[lone], corners[(lone + 2) % 3]);
  const bool side = isDense[lone];
  if (first && second) return Divide<Vertex*>({getNode(0), getNode(1), getNode(2)}, lone, side, first, second);
  // With a vertex on one bar only, the facet is divided by the line from there to the corner
  // opposite to that bar. The order of the corners again follows the facet.
  if (first) return {{{{{last, corner, first}, 3, side}, {{last, first, next}, 3, !side}}}, 2};
  if (second) return {{{{{next, second, corner}, 3, side}, {{next, last, second}, 3, !side}}}, 2};
  return GetWholeFacet(element, facet, side);
}

// ---------------------------------------------------------------------------------------------------------------------
// The iso-surface

ZEOQDPolyORMIsoMesher::Vertex* ZEOQDPolyORMIsoMesher::GetIsoVertex(Element& element, int a, int b) {
  ZEOQDPolyORMIsoNode* isoNode;
  // Takes the local numbers of two nodes. The iso-node is kept in the memory of the mesh, and a
  // node that coincides with it is preferred, so that neighbouring cuts meet in one vertex.
  element.GetBarBetween(a, b)->ComputeIsoNode(_Settings.iso, _Mesh.GetMemory(), isoNode);
  Vertex* node = isoNode ? isoNode->GetCoincidentNode() : nullptr;
  return node ? node : isoNode;
}

// The normals point from the dense side to the other one.
HRESULT ZEOQDPolyORMIsoMesher::AddIsoSurface(Element& element) {
  unsigned int areDense = 0;
  // Bit k stands for node k: with nodes 0 and 2 dense, the mask is 5. It selects the bars to cut,
  // and the sense of the element their order.
  for (int k = 0; k < 4; ++k) areDense |= IsDense(*element.GetNodes()[k]) << k;
  const ZEOQDPolyORMCutBars& cut = ZEOQDPolyORMCutBars::Get(areDense, element.GetSense());
  if (cut.size == 0) return S_OK;
  const int tag = 6 * GetVolumeIndex(element);
  const Sides sides = {ZEOORMOptimized, tag + ZEOORMInside, tag + ZEOORMOutside};
  Vertex* polygon[4] = {};
  for (int k = 0; k < cut.size; ++k) polygon[k] = GetIsoVertex(element, cut.bars[k][0], cut.bars[k][1]);
  const std::span<Vertex* const> vertices(polygon, cut.size);
  if (std::ranges::count(vertices, nullptr) > 0) return E_FAIL;
  // A facet can only lie wholly at the iso-value if the fourth node is the single dense one. With
  // two or three dense nodes, at most two nodes can be vertices of the cut, and AddPolygon drops
  // what collapses onto them.
  const bool isOneDense = std::has_single_bit(areDense);
  if (std::ranges::any_of(vertices, &ZEOQDPolyORMVertex::IsIsoNode) || !isOneDense) {
    return AddPolygon(vertices, 0, sides, Shorter);
  }
  // The surface lies on a facet. It is only added between two normal elements, and unless there is another face.
  const int facet =
      std::ranges::find(Element::NodeOppositeToFacet, cut.bars[0][0]) - Element::NodeOppositeToFacet.begin();
  const Element* neighbour = element.GetNeighbour(facet);
  // With matter on the other side too, there is no surface. Otherwise the neighbour has no dense
  // node and makes none itself, so the facet isn't added twice. Beside an element that isn't
  // normal, or at the border, AddFacet has already dealt with it.
  if (!neighbour || !neighbour->IsNormal() || IsDenseBehind(element, facet, *neighbour) ||
      GetTagOfInternalFace(element, facet, *neighbour) != 0) {
    return S_OK;
  }
  return AddPolygon(vertices, element.GetFacetTag(facet), sides, Shorter);
}

// ---------------------------------------------------------------------------------------------------------------------
// Triangles

template <class V>
HRESULT ZEOQDPolyORMIsoMesher::AddPieces(const PiecesOf<V>& pieces, int originTag, const Sides* ofDense,
                                         const Sides* ofLight, bool isOnBorder) {
  for (int k = 0; k < pieces.count; ++k) {
    const PieceOf<V>& piece = pieces.list[k];
    const Sides* sides = piece.isDense ? ofDense : ofLight;
    const std::span<const V> vertices(piece.vertices.data(), piece.size);
    // The diagonal matters only for quadrangles; triangles ignore it.
    const Diagonal diagonal = GetDiagonal(piece.isDense, piece.corner, isOnBorder);
    if (sides && AddPolygon(vertices, originTag, *sides, diagonal) < 0) return E_FAIL;
  }
  return S_OK;
}

// Older versions chose it by the position of the quadrangle on its facet. The corners are (iso-node, node, node,
// iso-node).
ZEOQDPolyORMIsoMesher::Diagonal ZEOQDPolyORMIsoMesher::GetDiagonal(bool isDense, int corner, bool isOnBorder) const {
  if (!_Settings.hasFixedDiagonals) return WithLargerAngles;
  // On the border, a dense quadrangle whose facet has lone corner 1 gets the first diagonal, and
  // others get the second. Away from the border it is the first throughout.
  return isOnBorder && !(isDense && corner == 1) ? Second : First;
}

bool ZEOQDPolyORMIsoMesher::IsSecondDiagonal(const std::array<int, 4>& quad, Diagonal diagonal) const {
  const auto place = [&](int k) -> const ZEOMathPoint& { return _Positions[quad[k % 4]]; };
  // Squares are enough for comparing lengths. With Shorter, equal lengths give the first diagonal.
  const double first = place(0).SquareDistanceTo(place(2)), second = place(1).SquareDistanceTo(place(3));
  if (diagonal == Shorter) return second < first;
  if (diagonal != WithLargerAngles) return diagonal == Second;

  // Returns the smallest angle at the ends of the diagonal that begins at this corner.
  const auto getSmallestAngle = [&](int corner) {
    double smallest = ZEOPI;
    for (const int end : {corner, corner + 2}) {
      const ZEOMathVector along = place(end + 2) - place(end);
      smallest = std::min(
          {smallest, along.GetAngleTo(place(end + 1) - place(end)), along.GetAngleTo(place(end + 3) - place(end))});
    }
    return smallest;
  };
  const double atFirst = getSmallestAngle(0), atSecond = getSmallestAngle(1);
  // The diagonal whose smallest angle is larger wins, which avoids thin triangles. In a rhombus
  // with diagonals of 4 and 2, the long one leaves 26.6 degrees and the short one 63.4, so the
  // short one is taken. A rectangle ties here and in length and goes on to the corners.
  if (atFirst != atSecond) return atFirst < atSecond;
  if (first != second) return second < first;
  // If both are equally good, it is the one through the lowest corner, so that the order of the corners doesn't matter.
  int lowest = 0;
  const auto coordinates = [&](int k) { return std::tuple(place(k).GetX(), place(k).GetY(), place(k).GetZ()); };
  for (int k = 1; k < 4; ++k) {
    if (coordinates(k) < coordinates(lowest)) lowest = k;
  }
  return lowest % 2 == 1;
}

int ZEOQDPolyORMIsoMesher::GetOrCreatePlainVertex(int plainVertex, const ZEOMathPoint& place) {
  // 0 means that the vertex has no number yet. Real numbers start at 1, because _Positions begins
  // with a placeholder.
  int& number = _NumberOfPlain[plainVertex];
  if (number > 0) return number;
  _Positions.push_back(place);
  return number = static_cast<int>(_Positions.size()) - 1;
}

int ZEOQDPolyORMIsoMesher::GetOrCreateMeshVertex(Vertex* vertex) {
  if (!vertex->IsIsoNode()) {
    Vertex* merged = nullptr;
    // Has to happen before the search below, so that a node and the iso-node that replaced it end
    // up with one number.
    if (_MergedNodes.Locate(vertex, merged)) vertex = merged;
  }
  // Plain cuts may have the same vertex.
  int start = -1, end = -1;
  if (!vertex->IsIsoNode()) {
    // A node is searched as a bar from itself to itself, an iso-node by the two ends of its bar.
    // Without a bar, `start` stays -1 and the search is left out.
    start = end = static_cast<const ZEOQDPolyORMNode*>(vertex)->GetPositionInMesh();
  } else if (const ZEOQDPolyORMEdge* bar = static_cast<const ZEOQDPolyORMIsoNode*>(vertex)->GetOwnBar()) {
    start = bar->GetNode(1)->GetPositionInMesh();
    end = bar->GetNode(2)->GetPositionInMesh();
  }
  const int plain = start >= 0 ? _Mesh.GetPlainCuts().FindIsoNode(start, end) : -1;
  // Taking the number of the plain vertex joins triangles from both sources without a gap.
  if (plain >= 0) return GetOrCreatePlainVertex(plain, vertex->GetPosition());

  int number = static_cast<int>(_Positions.size());
  // The number is a proposal, equal to the position the vertex would get. It only becomes valid if
  // the vertex is new; otherwise nothing is appended and the earlier number is read.
  if (_NumberOf.Insert(vertex, number) == S_OK) {
    _Positions.push_back(vertex->GetPosition());
  } else {
    number = _NumberOf.Get(vertex);
  }
  return number;
}

HRESULT ZEOQDPolyORMIsoMesher::AddPolygon(std::span<Vertex* const> polygon, int originTag, const Sides& sides,
                                          Diagonal diagonal) {
  // Bars between merged vertices are left out.
  std::array<int, 4> corners = {};
  int size = 0;
  for (Vertex* vertex : polygon) {
    const int number = GetOrCreateMeshVertex(vertex);
    // Compares with the previous corner only, as merged neighbours follow each other; the loop
    // below does the same for the last and the first. The numbers 5, 5, 8, 5 leave 5, 8, which is
    // too few for a triangle.
    if (size == 0 || corners[size - 1] != number) corners[size++] = number;
  }
  while (size > 0 && corners[size - 1] == corners[0]) --size;
  const int first = static_cast<int>(_Triangles.size());
  const HRESULT result = AddPolygon(corners, size, originTag, sides, diagonal);
  // Covers none, one or two new triangles. RemoveLayers compares just these.
  for (int triangle = first; triangle < std::ssize(_Triangles); ++triangle) _MayBeTwice.push_back(triangle);
  return result;
}

HRESULT ZEOQDPolyORMIsoMesher::AddPolygon(std::span<const int> plainVertices, int originTag, const Sides& sides,
                                          Diagonal diagonal) {
  std::array<int, 4> corners = {};
  for (std::size_t k = 0; k < plainVertices.size(); ++k) {
    corners[k] = GetOrCreatePlainVertex(plainVertices[k], _Mesh.GetPlainCuts().GetPlace(plainVertices[k]));
  }
  return AddPolygon(corners, static_cast<int>(plainVertices.size()), originTag, sides, diagonal);
}

// A quadrangle that is folded onto itself is left out as a whole.
HRESULT ZEOQDPolyORMIsoMesher::AddPolygon(std::array<int, 4> corners, int size, int originTag, const Sides& sides,
                                          Diagonal diagonal) {
  if (size < 3 || (size == 4 && (corners[0] == corners[2] || corners[1] == corners[3]))) return S_FALSE;

  int key = 0;
  bool isTurned = false;
  // The key comes before any triangle is added, so a failure leaves the list as it was.
  if (GetKeyOf(originTag, sides, key, isTurned) < 0) return E_FAIL;
  const auto add = [&](int a, int b, int c) {
    // Exchanging two corners reverses the normal, to match a key whose sides were exchanged.
    _Triangles.push_back({{corners[a], corners[isTurned ? c : b], corners[isTurned ? b : c]}, key});
  };
  if (size == 3) {
    add(0, 1, 2);
  } else if (IsSecondDiagonal(corners, diagonal)) {
    // The second diagonal joins corners 1 and 3, the first one 0 and 2. Both divisions keep the
    // direction of the quadrangle.
    add(0, 1, 3);
    add(1, 2, 3);
  } else {
    add(0, 1, 2);
    add(2, 3, 0);
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoMesher::GetKeyOf(int originTag, const Sides& sides, int& number, bool& isTurned) {
  // Group 0 stands for a face without an origin, and it stays if there is no tag or no origin
  // context.
  ZEOQDPolyORMFaceKey key = {0, sides.type, sides.behind, sides.front};
  if (originTag != 0 && _Mesh.HasOriginContext()) {
    ZEOCell* cell = nullptr;
    _Mesh.GetCellOfTag(originTag, cell);
    if (_Mesh.GetGroupOfFace(ZEOKVXCast<ZEOFace>(cell), key.group, true) < 0) {
      if (IsDebugging()) {
        Trace() << "FAILED while looking for the cell linked to the tag : " << originTag << "\n";
      }
      return E_FAIL;
    }
  }
  isTurned = IsToBeTurned(key);
  number = _Keys.GetNumber(isTurned ? key.GetTurned() : key);
  return S_OK;
}

// In a partition, all faces between two volumes have the same orientation, whichever element made them.
bool ZEOQDPolyORMIsoMesher::IsToBeTurned(const ZEOQDPolyORMFaceKey& key) const {
  static constexpr int order[] = {5, 0, 2, 3, 1, 4};  // by volume type
  if (!_Settings.partitions) return false;
  // The type with the lower place in the order goes behind. Type 3 behind type 1 is turned, as 3 >
  // 0. For equal types the larger tag goes behind: 8 behind and 14 in front is turned.
  const int behind = order[key.behind % 6], front = order[key.front % 6];
  return behind != front ? behind > front : key.behind < key.front;
}

// Merged iso-nodes can leave two triangles on the same three vertices, with nothing between them. Triangles of plain
// cuts aren't checked: no other triangle has the same vertices.

bool ZEOQDPolyORMIsoMesher::MergeLayers(Triangle& first, Triangle& second) {
  const auto start = std::ranges::find(second.corners, first.corners[0]);
  // Both triangles have the same three corners, so the one after the shared corner tells whether
  // they run the same way. The second key is turned if they don't, and both then describe the
  // direction of the first triangle.
  const bool runsLike = second.corners[(start - second.corners.begin() + 1) % 3] == first.corners[1];
  const ZEOQDPolyORMFaceKey a = _Keys.Get(first.key);
  const ZEOQDPolyORMFaceKey b = runsLike ? _Keys.Get(second.key) : _Keys.Get(second.key).GetTurned();
  if (!_Settings.partitions) {
    _HasDoubles = _HasDoubles || runsLike;
    // Without partitions, two layers facing opposite ways enclose nothing and both go. Two that
    // face the same way are kept and only noted.
    if (runsLike) return false;
    first.key = second.key = 0;
    return true;
  }
  // The triangles can only be merged if one of them has the other's volume in front of it.
  _HasDoubles = _HasDoubles || (a.front != b.behind && a.behind != b.front);
  if (a.front != b.behind && a.behind != b.front) return false;
  // The volume between the layers has no thickness and drops out. If the first leads from 7 to 8
  // and the second from 8 to 10, the merged face leads from 7 to 10. Its type has to be found anew
  // from the two outer volumes.
  ZEOQDPolyORMFaceKey merged = a.front == b.behind ? ZEOQDPolyORMFaceKey{a.group, 0, a.behind, b.front}
                                                   : ZEOQDPolyORMFaceKey{a.group, 0, b.behind, a.front};
  if (merged.group == 0) merged.group = b.group;
  merged.type = ZEOQDPolyORMGetFaceType(merged.behind % 6, merged.front % 6);
  // Key 0 marks a triangle for removal, which requires that _Keys gives no such number to a real
  // key.
  second.key = 0;
  // The same volume on both sides needs no face, so the first triangle goes as well.
  if (merged.behind == merged.front) {
    first.key = 0;
  } else if (IsToBeTurned(merged)) {
    std::swap(first.corners[1], first.corners[2]);
    first.key = _Keys.GetNumber(merged.GetTurned());
  } else {
    first.key = _Keys.GetNumber(merged);
  }
  return true;
}

void ZEOQDPolyORMIsoMesher::RemoveLayers() {
  // Triangles by their lowest vertex, as chains through the list.
  std::vector<int> lastAt(_Positions.size(), -1), former(_MayBeTwice.size());
  const auto isSame = [](std::array<int, 3> a, std::array<int, 3> b) {
    std::ranges::sort(a);
    std::ranges::sort(b);
    return a == b;
  };
  bool isChanged = false;
  for (int k = 0; k < std::ssize(_MayBeTwice); ++k) {
    Triangle& triangle = _Triangles[_MayBeTwice[k]];
    // Equal triangles share their lowest vertex, so comparing within its chain is enough: 4, 9, 6
    // and 6, 4, 9 both belong to vertex 4. `former` leads from each entry to the one before it in
    // its chain.
    int& last = lastAt[std::ranges::min(triangle.corners)];
    former[k] = last;
    last = k;
    // Goes on after a merge, since the merged triangle may meet a third layer, and stops once the
    // triangle itself is marked. Merging may swap its corners but not change them, so the chain
    // stays valid.
    for (int i = former[k]; i >= 0 && triangle.key != 0; i = former[i]) {
      Triangle& other = _Triangles[_MayBeTwice[i]];
      if (other.key != 0 && isSame(triangle.corners, other.corners)) isChanged |= MergeLayers(triangle, other);
    }
  }
  // Erasing waits until the search is over, because the chains refer to positions in the list.
  // Vertices aren't removed, so their numbers in the remaining triangles still hold.
  if (isChanged) std::erase_if(_Triangles, [](const Triangle& triangle) { return triangle.key == 0; });
}
