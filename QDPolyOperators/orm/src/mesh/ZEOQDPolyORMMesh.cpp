/*
 * Builds a mesh of linked nodes, edges and elements from a locked model and answers queries on it.
 * InitializeFromOrmModel reads either the whole model or, when surface needs are given and the
 * choice succeeds, just the elements these need. Then it has the tags checked and settles the
 * senses of the elements. If elements other than tetrahedra and triangles were read, that last
 * step waits for ConvertHybridElements. Nodes and elements enter through AddNode and PutElement,
 * which keep positions and lookup tables in step; node positions count from 0, element positions
 * from 1.
 */
#include "orm/ZEOQDPolyORMMesh.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMElementChoice.h"
#include "ZEOQDPolyORMHybridConverter.h"
#include "ZEOQDPolyORMTagChecker.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMUtilities.h"
#include "orm/src/OrmTraces.h"

std::unique_ptr<ZEOQDPolyORMMesh> ZEOQDPolyORMMesh::Create(int dimension) {
  if (dimension == 2) return std::make_unique<ZEOQDPolyORMSurfaceMesh>();
  if (dimension == 3) return std::make_unique<ZEOQDPolyORMVolumeMesh>();
  return nullptr;
}

HRESULT ZEOQDPolyORMLock::Close(ZEOKVXOrmModel& model) {
  // Any lock held before is released first. The model is kept only if locking succeeded, so Open
  // never unlocks a model that this object didn't lock.
  Open();
  const HRESULT code = model.Lock(_Key);
  if (code >= 0) _Model = ZEORef<ZEOKVXOrmModel>::Share(&model);
  return code;
}

void ZEOQDPolyORMLock::Open() {
  if (_Model) _Model->Unlock(_Key);
  _Model.Reset();
}

int ZEOQDPolyORMSurfaceMesh::GetTypeOfElement(int nbNodes) const {
  return nbNodes == 3 ? ZEOORMTriangle : nbNodes == 4 ? ZEOORMQuadrangle : -1;
}

int ZEOQDPolyORMVolumeMesh::GetTypeOfElement(int nbNodes) const {
  switch (nbNodes) {
    case 4:
    case 7:  // no kind of the model has 7 nodes; functions on elements refuse it
      return ZEOORMTetrahedron;
    case 5:
      return ZEOORMPyramid;
    case 6:
      return ZEOORMPentahedron;
    case 8:
      return ZEOORMHexahedron;
  }
  Trace() << "ERROR : an element has less than 4 nodes or more than 8, not supported.\n";
  return -1;
}

void ZEOQDPolyORMVolumeMesh::SetTagsToOptimize(const ZEORawCollint& tags) {
  // Replaces any earlier set. An empty list still leaves a set behind, though an empty one, which
  // differs from no call at all.
  _TagsToOptimize.emplace();
  for (const int tag : tags) _TagsToOptimize->Insert(tag);
}

// ---------------------------------------------------------------------------------------------------------------------
// From the model

HRESULT ZEOQDPolyORMMesh::InitializeFromOrmModel(ZEOKVXOrmModel& model, bool ignoreInvalidTags, bool convergence,
                                                 const ZEOQDPolyORMSurfaceNeeds* needs) {
  if (_Lock.Close(model) < 0) {
    if (IsDebugging()) {
      Trace() << "ERROR : impossible to build a PolyORMMesh from a locked OrmModel\n";
    }
    return E_FAIL;
  }
  _AreOldTagsUsed = model.AreOldTagsUsed();
  _HasElementDensities = model.HasElementDensities();
  model.GetBodyTags(_BodyTags);
  if (ZEOQDPolyVariables::ZEOOrmSaveModel != 0) ZEOQDPolyORMSaveModel(model, "ExportedModel.Model");

  if (model.GetNbNodes() == 0 || model.GetNbElements() == 0) return E_FAIL;
  std::optional<ZEOQDPolyORMElementChoice> choice;
  if (needs && !choice.emplace(model, *needs).Run()) choice.reset();
  if (choice) {
    ReadNeeded(*choice);
  } else if (ReadNodes(model) < 0 || ReadElements(model) < 0) {
    return E_FAIL;
  }
  // Hexahedra must still be whole here: ReadNeeded sets no tags, and DivideNeeded later copies
  // those of each hexahedron to its parts.
  const HRESULT result = ZEOQDPolyORMTagChecker(*this, model, ignoreInvalidTags).CheckTagsWithOriginBody(convergence);
  if (result < 0) {
    Trace() << "FAILED while checking the tags about the originBody of the OrmModel\n";
    return result;
  }
  _IsNumberedAlike = choice.has_value();
  if (choice) {
    if (choice->GetTetrahedra().GetNbParts() > 1) DivideNeeded(*choice);
    // k counts the tetrahedra of the model and position the elements made, which stand in the same
    // order. If 2, 5 and 6 are needed, they are _Elements[0], [1] and [2].
    for (int k = 0, position = 0; k < choice->GetTetrahedra().GetNbElements(); ++k) {
      if (!choice->IsElementNeeded(k)) continue;
      ZEOQDPolyORMElement& element = *_Elements[position++];
      element.SetInnerFacets(choice->GetInnerFacets(k));
      element.SetSense(choice->GetSense());
    }
    _PlainCuts = choice->TakePlainCuts();
  } else if (!HasHybridElements()) {
    // With hybrid elements, this is left to ConvertHybridElements, as the walk over neighbours
    // starts only from tetrahedra or triangles.
    SetSenses();
  }
  return S_OK;
}

// Creates the nodes and elements of the model that are needed; hexahedra as a whole.
void ZEOQDPolyORMMesh::ReadNeeded(const ZEOQDPolyORMElementChoice& choice) {
  const ZEOQDPolyORMTetrahedra& tetrahedra = choice.GetTetrahedra();
  // Slots of nodes that aren't needed stay null. Every corner of a needed element must have its
  // node, because MakeElement links them without a check.
  std::vector<ZEOQDPolyORMNode*> nodes(tetrahedra.GetNbNodes());
  for (int k = 0; k < tetrahedra.GetNbNodes(); ++k) {
    if (!choice.IsNodeNeeded(k)) continue;
    nodes[k] = _Memory.MakeNode(tetrahedra.GetNode(k).place, tetrahedra.GetNodeId(k));
    nodes[k]->SetDensity(tetrahedra.GetNode(k).density);
    // The node keeps its number among the tetrahedra's nodes as its position, so positions may
    // have gaps. MakeBorder uses this number to look for a plain iso-node at the node.
    AddNode(nodes[k], k);
  }
  const int type = tetrahedra.GetNbParts() > 1 ? ZEOORMHexahedron : ZEOORMTetrahedron;
  int last = 0;  // rank of the last one
  for (int k = 0; k < tetrahedra.GetNbElements(); ++k) {
    const int rank = tetrahedra.GetRank(k);
    // Parts of a hexahedron follow each other with the same rank, so comparing with the last rank
    // is enough to make it once. Ranks count from 1, so 0 matches none.
    if (!choice.IsElementNeeded(k) || rank == last) continue;
    last = rank;
    const ZEOKVXOrmModel::ElementData data = tetrahedra.GetData(k);
    ZEOQDPolyORMNode* corners[8];
    std::ranges::transform(data.nodeIds, corners, [&](int id) { return nodes[tetrahedra.GetNodeOfId(id)]; });
    ZEOQDPolyORMElement* element =
        _Memory.MakeElement(data.id, type, data.density, std::span(corners, data.nodeIds.size()));
    element->SetFrozen(data.isFrozen);
    PutElement(element, 0);
  }
}

// Replaces the hexahedra by those of their parts that are needed, as ZEOQDPolyORMHybridConverter does with all.
void ZEOQDPolyORMMesh::DivideNeeded(const ZEOQDPolyORMElementChoice& choice) {
  const ZEOQDPolyORMTetrahedra& tetrahedra = choice.GetTetrahedra();
  std::vector<ZEOQDPolyORMNode*> nodes(tetrahedra.GetNbNodes());
  for (ZEOQDPolyORMNode* node : _Nodes) nodes[node->GetPositionInMesh()] = node;
  const std::vector<ZEOQDPolyORMElement*> wholes = std::move(_Elements);
  _Elements.clear();
  // ReadNeeded made the hexahedra in the order of their parts, so this iterator moves only
  // forward. Each needed part must have its hexahedron in the list, as the search has no other
  // end.
  auto whole = wholes.begin();
  for (int k = 0; k < tetrahedra.GetNbElements(); ++k) {
    if (!choice.IsElementNeeded(k)) continue;
    while ((*whole)->GetId() != tetrahedra.GetData(k).id) ++whole;
    const auto [a, b, c, d] = tetrahedra.GetCorners(k);
    ZEOQDPolyORMNode* const corners[] = {nodes[a], nodes[b], nodes[c], nodes[d]};
    ZEOQDPolyORMElement* part =
        _Memory.MakeElement(tetrahedra.GetElementId(k), ZEOORMTetrahedron, (*whole)->GetDensity(), corners);
    part->SetFrozen((*whole)->IsFrozen());
    part->SetOptimizable((*whole)->IsOptimizable());
    part->SetTag((*whole)->GetTag());
    // Facet 0 of a part lies on the hexahedron; the others lie inside it and keep the 0 from
    // MakeElement.
    part->SetFacetTag(0, (*whole)->GetFacetTag(tetrahedra.GetFacetOfWhole(k)), true);
    PutElement(part, 0);
  }
  for (ZEOQDPolyORMElement* each : wholes) ZEOQDPolyORMMemory::Detach(each);
}

HRESULT ZEOQDPolyORMMesh::ReadNodes(const ZEOKVXOrmModel& model) {
  _Nodes.reserve(model.GetNbNodes());
  for (int rank = 1; rank <= model.GetNbNodes(); ++rank) {
    ZEOMathPoint position;
    float density = 0.0f;
    unsigned char isStored = 0;
    if (model.GetNodePosition(rank, position) < 0 || model.GetNodeDensity(rank, density, isStored) < 0) return E_FAIL;
    // Position rank - 1 is also the index in _Nodes, on which CreateElement relies when it turns a
    // node's rank into the node.
    AddNode(_Memory.MakeNode(position, model.GetNodeId(rank)), rank - 1);
    if (isStored) _Nodes.back()->SetDensity(density);
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::ReadElements(const ZEOKVXOrmModel& model) {
  _Elements.reserve(model.GetNbElements());
  _Memory.Reserve(model.GetNbNodes(), model.GetNbElements());
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) {
    ZEOQDPolyORMCheckForInterruption(rank);
    if (CreateElement(model, rank) < 0) return E_FAIL;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::CreateElement(const ZEOKVXOrmModel& model, int rank) {
  const auto [id, density, isFrozen, nodeIds] = model.GetElementData(rank);
  const int nbNodes = static_cast<int>(nodeIds.size()), type = GetTypeOfElement(nbNodes);
  if (type < 0) return E_FAIL;
  ZEOQDPolyORMNode* nodes[8];
  int nbDifferent = 0;  // wedges may be written as hexahedra that name two nodes twice
  for (int k = 0; k < nbNodes; ++k) {
    const int node = model.GetNodeRank(nodeIds[k]);
    if (node == 0) {
      Trace() << "ERROR : an element has an unknown node. Element : " << id << "\n";
      return E_FAIL;
    }
    nodes[k] = _Nodes[node - 1];
    // Counts a node at its first place only. A wedge written as a hexahedron has 6 and passes,
    // while a tetrahedron with 3 different nodes fails, since a solid needs more than 3.
    nbDifferent += std::find(nodes, nodes + k, nodes[k]) == nodes + k;
  }
  if (nbDifferent <= GetDimension()) {
    Trace() << "ERROR : an element has too few different nodes. Element : " << id << "\n";
    return E_FAIL;
  }
  ZEOQDPolyORMElement* element = _Memory.MakeElement(id, type, density, std::span(nodes, nbNodes));
  if (!element) return E_FAIL;
  element->SetFrozen(isFrozen);
  PutElement(element, 0);
  // Compares the number of nodes, not the type: an element with 7 nodes has the type of a
  // tetrahedron, yet goes to the hybrid list, where the converter's Divide refuses it.
  const bool isSimplex = nbNodes == GetDimension() + 1;
  if (!isSimplex) {
    _HybridPositions.Append(element->GetPositionInMesh());
    _HybridIds.Append(id);
  }
  return S_OK;
}

void ZEOQDPolyORMMesh::AddNode(ZEOQDPolyORMNode* node, int position) {
  node->SetPositionInMesh(position);
  // Nodes must be added with rising positions, as this follows the last one added, not the
  // highest.
  _NbPositions = position + 1;
  _Nodes.push_back(node);
  _NodeOfId.Insert(node->GetId(), node);
}

void ZEOQDPolyORMMesh::PutElement(ZEOQDPolyORMElement* element, int position) {
  if (position == 0) {
    _Elements.push_back(element);
    position = static_cast<int>(_Elements.size());
  } else {
    _Elements[position - 1] = element;
  }
  element->SetPositionInMesh(position);
  _PositionOfElement.RemoveAll();
}

namespace {

// Returns whether two triangles run along their common bar in the same direction, given their senses. They should run
// in opposite directions.
bool RunsLikeOverBar(const ZEOQDPolyORMElement& element, int bar, const ZEOQDPolyORMElement& other) {
  const int otherBar = other.FindBar(element.GetBars()[bar]);
  const bool runsAlong = element.IsBarReversed(bar) == other.IsBarReversed(otherBar);
  // Triangles 1-2-3 and 1-2-4 both run from 1 to 2. With equal senses this gives true and one must
  // be turned; with different senses that is already settled and it gives false.
  return runsAlong == (element.GetSense() == other.GetSense());
}

// Returns whether two tetrahedra name the nodes of their common facet in the same order, given their senses. They
// should name them in opposite orders.
bool RunsLikeOverFacet(const ZEOQDPolyORMElement& element, int facet, const ZEOQDPolyORMElement& other) {
  // The positions of the facet's nodes in the other element.
  std::array<int, 3> places;
  const std::array<int, 3> nodes = element.GetOutwardFacet(facet);
  for (int k = 0; k < 3; ++k) places[k] = other.FindNode(element.GetNodes()[nodes[k]]);
  for (int otherFacet = 0; otherFacet < 4; ++otherFacet) {
    const std::array<int, 3> ring = other.GetOutwardFacet(otherFacet);
    const auto first = std::ranges::find(ring, places[0]);
    if (std::ranges::find(ring, places[1]) == ring.end() || std::ranges::find(ring, places[2]) == ring.end()) continue;
    // The ring may start at any node, so only the one after the first node is compared. With
    // places 0, 3, 2 and ring 2, 0, 3, node 0 is followed by 3 in both: same order, so true.
    if (first != ring.end()) return ring[(first - ring.begin() + 1) % 3] == places[1];
  }
  return false;
}

}  // namespace

bool ZEOQDPolyORMMesh::IsNumberedAsUsual() {
  const auto isUsual = [](const auto* element) {
    return element->GetType() == ZEOORMTetrahedron && element->GetNodes().size() == 4 && element->GetSense() > 0 &&
           element->GetSignedVolume() > 0.0;
  };
  if (!std::ranges::all_of(_Elements, isUsual)) return false;
  ZEOQDPolyORMInnerFacets inner;
  const auto describe = [this](int position) {
    const ZEOQDPolyORMElement& element = *_Elements[position];
    const std::uint64_t tag = static_cast<std::uint32_t>(element.GetTag());
    // Packs tag and marks so that they can't overlap: tag 5, frozen and not optimizable, gives 4 *
    // 5 + 2 = 22. Facets between elements that differ in any of these aren't marked as inside.
    ZEOQDPolyORMInnerFacets::Element described = {{}, 4 * tag + 2 * element.IsFrozen() + element.IsOptimizable()};
    for (int k = 0; k < 4; ++k) described.nodes[k] = element.GetNodes()[k]->GetPositionInMesh();
    return described;
  };
  inner.Begin(_Elements.size(), _NbPositions);
  for (int k = 0; k < std::ssize(_Elements); ++k) inner.Add(describe(k));
  // Positive volumes alone don't suffice: two elements may still lie on the same side of a common
  // facet. All elements must be added before, since Compare passes over nodes whose sum is 0.
  if (!inner.Compare(describe)) return false;
  for (std::size_t k = 0; k < _Elements.size(); ++k) _Elements[k]->SetInnerFacets(inner.GetMask(static_cast<int>(k)));
  return true;
}

ZEORef<ZEOPolyMeshImpl> ZEOQDPolyORMMesh::MakeBorder() const {
  ZEORef<ZEOPolyMeshImpl> border(ZEOPolyMeshImpl::New(1, 0, 0));
  std::vector<int> numberOf(_NbPositions), numberOfPlain(_PlainCuts.GetNbIsoNodes());
  const auto getPlainNumber = [&](int node) {
    int& number = numberOfPlain[node];
    if (number == 0) number = border->AddVertex(_PlainCuts.GetPlace(node));
    return number;
  };
  const auto getNumber = [&](const ZEOQDPolyORMNode& node) {
    // Where a plain iso-node lies at this node, both share one vertex; otherwise the border would
    // come apart between plain facets and elements.
    const int position = node.GetPositionInMesh(), plain = _PlainCuts.FindIsoNode(position, position);
    if (plain >= 0) return getPlainNumber(plain);
    int& number = numberOf[position];
    if (number == 0) number = border->AddVertex(node.GetPosition());
    return number;
  };
  for (const ZEOQDPolyORMPlainCuts::Facet& facet : _PlainCuts.facets) {
    const auto [a, b, c] = facet.nodes;
    border->AddTriangle(getPlainNumber(a), getPlainNumber(b), getPlainNumber(c));
  }
  for (const ZEOQDPolyORMElement* element : _Elements) {
    for (int facet = 0; facet < 4; ++facet) {
      // The mark is asked first as it spares the search for a neighbour. Facets between elements
      // of different kinds have no mark and are found by the second test.
      if (element->IsFacetInside(facet) || element->GetNeighbour(facet)) continue;
      std::array<int, 3> corners = element->GetOutwardFacet(facet);
      for (int& corner : corners) corner = getNumber(*element->GetNodes()[corner]);
      border->AddTriangle(corners[0], corners[1], corners[2]);
    }
  }
  return border;
}

// Elements may be numbered in either orientation, and some may be folded. Connected tetrahedra get the sense in which
// their volumes add up to more than 0, and connected triangles the sense in which most of their area is numbered. Where
// more than two triangles meet, the sense isn't passed on.
void ZEOQDPolyORMMesh::SetSenses() {
  const bool isSurface = GetDimension() == 2;
  _IsNumberedAlike = !isSurface && IsNumberedAsUsual();
  if (_IsNumberedAlike) return;
  const int type = isSurface ? ZEOORMTriangle : ZEOORMTetrahedron, nbSides = isSurface ? 3 : 4;
  std::vector<char> isReached(_Elements.size() + 1);
  std::vector<ZEOQDPolyORMElement*> part;
  for (ZEOQDPolyORMElement* seed : _Elements) {
    if (isReached[seed->GetPositionInMesh()] || seed->GetType() != type) continue;
    // part serves as queue and as record: the loop appends neighbours while it runs, hence the
    // index, and the whole part may be turned afterwards.
    part.assign(1, seed);
    isReached[seed->GetPositionInMesh()] = 1;
    double measure = 0.0;
    for (std::size_t i = 0; i < part.size(); ++i) {
      ZEOQDPolyORMCheckForInterruption(i);
      ZEOQDPolyORMElement& element = *part[i];
      measure += element.GetSense() * (isSurface ? element.GetMeasure() : element.GetSignedVolume());
      for (int side = 0; side < nbSides; ++side) {
        if (isSurface && element.GetBars()[side]->GetElements().size() != 2) continue;
        ZEOQDPolyORMElement* next = element.GetNeighbour(side);
        if (!next || isReached[next->GetPositionInMesh()]) continue;
        isReached[next->GetPositionInMesh()] = 1;
        const bool runsLike =
            isSurface ? RunsLikeOverBar(element, side, *next) : RunsLikeOverFacet(element, side, *next);
        // Must happen before next has its turn in the loop, since its own neighbours are compared
        // with its sense.
        if (runsLike) next->SetSense(-next->GetSense());
        part.push_back(next);
      }
    }
    // Say a seed of area 1 meets a triangle of area 3 that runs alike. That one gets sense -1,
    // measure is 1 - 3 = -2, and turning both gives the larger one its numbered direction.
    if (measure >= 0.0) continue;
    for (ZEOQDPolyORMElement* element : part) element->SetSense(-element->GetSense());
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Nodes and elements

HRESULT ZEOQDPolyORMMesh::GetNode(int id, ZEOQDPolyORMNode*& node) const {
  node = nullptr;
  return _NodeOfId.Locate(id, node) ? S_OK : E_FAIL;
}

void ZEOQDPolyORMMesh::GetNodeIds(ZEORawCollint& ids) const {
  ids.RemoveAll();
  for (const ZEOQDPolyORMNode* node : _Nodes) ids.Append(node->GetId());
}

HRESULT ZEOQDPolyORMMesh::GetElementById(int id, ZEOQDPolyORMElement*& element) const {
  // PutElement empties this table, and the next call fills it again. It does so although the
  // method is const, so that call must not run beside others.
  if (_PositionOfElement.IsEmpty()) {
    for (const ZEOQDPolyORMElement* each : _Elements) _PositionOfElement.Set(each->GetId(), each->GetPositionInMesh());
  }
  const int position = _PositionOfElement.Get(id);
  element = position > 0 ? _Elements[position - 1] : nullptr;
  return element ? S_OK : E_FAIL;
}

void ZEOQDPolyORMMesh::GetElementIds(ZEORawCollint& ids) const {
  ids.RemoveAll();
  for (const ZEOQDPolyORMElement* element : _Elements) ids.Append(element->GetId());
}

bool ZEOQDPolyORMMesh::AreAllElementsTagged() const {
  return std::ranges::all_of(_Elements, [](const auto* element) { return element->GetTag() != 0; });
}

HRESULT ZEOQDPolyORMMesh::ComputeNodesDensity(bool ignoreFrozen, bool weighted) {
  // Later calls do nothing, even with other flags.
  if (_AreNodesDensityComputed) return S_OK;
  if (!_HasElementDensities) return S_FALSE;
  for (ZEOQDPolyORMNode* node : _Nodes) node->ComputeDensity(ignoreFrozen, weighted);
  _AreNodesDensityComputed = true;
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::GetNodeDensity(int id, float& density, bool ignoreFrozen, bool weighted) {
  ZEOQDPolyORMNode* node;
  if (GetNode(id, node) < 0) return E_FAIL;
  // Computes this node anew at each call, with the flags of this call, even if ComputeNodesDensity
  // has run.
  node->ComputeDensity(ignoreFrozen, weighted);
  density = node->GetDensity();
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::SetNodeDensity(int id, float density) {
  ZEOQDPolyORMNode* node;
  if (GetNode(id, node) < 0) return E_FAIL;
  node->SetDensity(density);
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::SetNodePosition(int id, const ZEOMathPoint& position) {
  ZEOQDPolyORMNode* node;
  if (GetNode(id, node) < 0) return E_FAIL;
  node->SetReferencePosition(position);
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::ConvertHybridElements(std::vector<std::pair<int, ZEORawCollint>>* newIds) {
  if (!HasHybridElements()) return S_FALSE;
  // The converter averages node densities for centres and compares them to choose diagonals, so
  // they must be there first.
  ComputeNodesDensity(true, true);
  // The converter is a temporary: its destructor, which undoes a failed conversion, has run before
  // the next line.
  const HRESULT result = ZEOQDPolyORMHybridConverter(*this, newIds).ConvertElements();
  _HybridPositions.RemoveAll();
  if (result == S_OK) SetSenses();
  return result;
}

HRESULT ZEOQDPolyORMMesh::ComputeIsoNodes(double iso) {
  for (ZEOQDPolyORMEdge* edge : GetEdges()) {
    ZEOQDPolyORMIsoNode* isoNode;
    // A failure stops here and leaves the iso-nodes of earlier edges in place.
    if (edge->ComputeIsoNode(iso, _Memory, isoNode) < 0) return E_FAIL;
  }
  return S_OK;
}

double ZEOQDPolyORMMesh::ComputeEdgeLengthStatistics(bool force, double* smallest, double* largest) {
  // The lengths are kept after the first call, so later changes to the mesh show only with force.
  if (!_EdgeLengths || force) {
    // Without any edge, these values come back as they are: mean 0, smallest infinite and largest
    // -1.
    EdgeLengths lengths = {0.0, std::numeric_limits<double>::infinity(), -1.0};
    int count = 0;
    const auto add = [&](double length) {
      lengths.mean += length;
      lengths.smallest = std::min(lengths.smallest, length);
      lengths.largest = std::max(lengths.largest, length);
      ++count;
    };
    for (const ZEOQDPolyORMEdge* edge : _Memory.GetEdges()) {
      // Divided elements leave bars that no element uses any more, and a bar from a node to itself
      // would make the smallest length 0.
      if (!edge->GetElements().empty() && edge->GetNode(1) != edge->GetNode(2)) add(edge->GetLength());
    }
    for (const ZEOQDPolyORMPlainCuts::Facet& facet : _PlainCuts.facets) {
      for (int k = 0; k < 3; ++k) {
        // A side shared by two plain facets counts twice, unlike an edge of the mesh.
        add(_PlainCuts.GetPlace(facet.nodes[k]).DistanceTo(_PlainCuts.GetPlace(facet.nodes[(k + 1) % 3])));
      }
    }
    if (count > 0) lengths.mean /= count;
    _EdgeLengths = lengths;
  }
  if (smallest) *smallest = _EdgeLengths->smallest;
  if (largest) *largest = _EdgeLengths->largest;
  return _EdgeLengths->mean;
}

// ---------------------------------------------------------------------------------------------------------------------
// The origin body

HRESULT ZEOQDPolyORMMesh::SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) {
  if (bodies.Size() != 1 || !bodies[1]) {
    Trace() << "ERROR : more than one body OR a body NULL in the origin context\n";
    return E_FAIL;
  }
  _OriginBody = bodies[1];
  for (const ZEOCell* cell : cells) _OriginCells.Insert(cell);
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::GetCellOfTag(int tag, ZEOCell*& cell) const {
  cell = nullptr;
  if (!HasOriginContext()) return S_FALSE;
  return _CellOfTag.Locate(tag, cell) ? S_OK : E_FAIL;
}

HRESULT ZEOQDPolyORMMesh::GetCellOfElement(const ZEOQDPolyORMElement& element, ZEOCell*& cell) const {
  cell = nullptr;
  return _CellOfTag.Locate(element.GetTag(), cell) && cell ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyORMMesh::SetGroupsOfMergedFaces(const std::vector<ZEOListPtrZEOFace>& groups) {
  for (const ZEOListPtrZEOFace& group : groups) {
    _Groups.push_back(group);
    for (const ZEOFace* face : group) {
      // Groups count from 1, and this one was appended before, so the size of the list is its
      // number. A face met twice, even in the same group, ends the call; groups added so far
      // remain.
      if (_GroupOfFace.Insert(face, GetNbGroupsOfMergedFaces()) == S_OK) continue;
      if (IsDebugging()) {
        Trace() << "ERROR : a face is into two different group of merged faces !\n";
      }
      return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMMesh::GetFacesOfGroup(int group, ZEOListPtrZEOGeometry& faces) const {
  faces.RemoveAll();
  // With 3 groups, 4 gives S_FALSE and an empty list, while 0 and 5 give E_FAIL.
  if (group == GetNbGroupsOfMergedFaces() + 1) return S_FALSE;
  if (group < 1 || group > GetNbGroupsOfMergedFaces()) return E_FAIL;
  return faces.Append(_Groups[group - 1]);
}

HRESULT ZEOQDPolyORMMesh::GetGroupOfFace(ZEOFace* face, int& group, bool create) {
  group = 0;
  if (!face) return E_FAIL;
  if (_GroupOfFace.Locate(face, group)) return S_OK;
  // The caller gets 0 for a null face, -1 for one without a group, and otherwise a number from 1.
  // With create, the face gets a group of its own.
  group = -1;
  if (!create) return S_FALSE;
  _Groups.push_back({face});
  group = GetNbGroupsOfMergedFaces();
  return _GroupOfFace.Insert(face, group);
}

const ZEOListPtrZEOFace& ZEOQDPolyORMMesh::GetMergedNeighbourFaces(const ZEOCell* face) const {
  // Lets the method return a reference even for a face without neighbours.
  static const ZEOListPtrZEOFace none;
  const int position = _NeighboursOfFace.Get(face);
  return position > 0 ? _NeighbourLists[position - 1] : none;
}
