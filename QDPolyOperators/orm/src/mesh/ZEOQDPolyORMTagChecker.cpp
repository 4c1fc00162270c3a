/*
 * Transfers tags from the model to the nodes, elements, bars and facets of the working mesh, and
 * checks them against the cells of the origin body if there is one. The cells are collected first,
 * since both the neighbour search and the tag checks read that map. Each tag then passes through
 * CheckTag, and only S_OK leads on to the Link method of its kind. S_FALSE skips the tag and lets
 * the loop go on, while a negative result ends the whole check. The ignore flag decides in most
 * conflicts between skipping and failing.
 */
#include "ZEOQDPolyORMTagChecker.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

HRESULT ZEOQDPolyORMTagChecker::CheckTagsWithOriginBody(bool convergence) {
  if (_Mesh.HasOriginContext()) {
    if (CollectCells() < 0) return E_FAIL;
    // This has to follow CollectCells, because an empty cell map is its sign that the body was not
    // accepted.
    if (convergence) CollectNeighbours();
  }
  const int dimension = _Mesh.GetDimension();
  const Entity node = {"a node", "ERROR : a node is linked to an invalid tag", 0};
  // The expected cell has the dimension of the mesh, so in a 3D mesh an element's tag must belong
  // to a volume.
  const Entity element = {"an element", nullptr, dimension, true};
  const Entity bar = {"an edge", nullptr, 1}, facet = {"a facet", nullptr, 2};
  const auto linkAll = [this](const ZEORawCollint& tags, const Entity& entity, auto link) {
    HRESULT result = S_OK;
    for (int k = 1; k <= tags.Size() && result >= 0; ++k) {
      result = CheckTag(tags[k], entity);
      if (result == S_OK) result = (this->*link)(tags[k]);
    }
    return result;
  };
  ZEORawCollint tags;
  _Model.GetNodeTags(tags);
  if (linkAll(tags, node, &ZEOQDPolyORMTagChecker::LinkNodes) < 0) return E_FAIL;
  _Model.GetElementTags(tags);
  if (linkAll(tags, element, &ZEOQDPolyORMTagChecker::LinkElements) < 0) return E_FAIL;
  // With old tags, only nodes and elements are linked.
  if (_Model.AreOldTagsUsed()) return S_OK;
  _Model.GetBarTags(tags);
  if (linkAll(tags, bar, &ZEOQDPolyORMTagChecker::LinkBars) < 0) return E_FAIL;
  _Model.GetFacetTags(tags);
  return linkAll(tags, facet, &ZEOQDPolyORMTagChecker::LinkFacets) < 0 ? E_FAIL : S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The origin body

HRESULT ZEOQDPolyORMTagChecker::CollectCells() {
  const ZEORawCollint& bodyTags = _Mesh._BodyTags;
  if (bodyTags.Size() == 0) {
    Trace() << "ERROR : OriginContext set but no body are stored into the OrmModel\n";
    // When ignoring, an empty list goes on to the Locate test below, which finds nothing and
    // returns S_FALSE.
    if (!_Ignore) return E_FAIL;
  }
  if (bodyTags.Size() > 1) Trace() << "WARNING : more than one origin body tag is stored into the OrmModel.\n";
  if (bodyTags.Locate(_Mesh._OriginBody->GetTag()) == 0) {
    Trace() << "ERROR : the input body has a different tag than the ones stored into the OrmModel.\n";
    if (_Ignore) Trace() << "IgnoreInvalidTags activated : still continue the process.\n";
    // S_FALSE leaves _CellOfTag empty, so CheckTag later finds none of the model's tags and skips
    // them all.
    return _Ignore ? S_FALSE : E_FAIL;
  }
  for (ZEOCell* cell : _Mesh._OriginBody->GetCells()) _CellOfTag.Insert(cell->GetTag(), cell);
  return S_OK;
}

// Collects, for each face of a group, the faces of the group with which it shares an edge.
HRESULT ZEOQDPolyORMTagChecker::CollectNeighbours() {
  for (ZEOCell* face : _CellOfTag.IsEmpty() ? ZEOListPtrZEOCell() : _Mesh._OriginBody->GetCells(2)) {
    const int group = _Mesh._GroupOfFace.Get(face);
    // Group numbers start at 1, with 0 for a face without a group. A face alone in its group can
    // have no neighbours.
    if (group == 0 || _Mesh._Groups[group - 1].Size() < 2) continue;
    ZEOListPtrZEOFace neighbours;
    for (ZEOCell* edge : face->GetCells(1)) {
      ZEOListPtrZEOCell around;
      edge->GetBoundedCells(*_Mesh._OriginBody, around, 2);
      for (ZEOCell* other : around) {
        if (other != face && _Mesh._GroupOfFace.Get(other) == group) neighbours.Append(static_cast<ZEOFace*>(other));
      }
    }
    // Two faces that share several edges are met once per edge.
    neighbours.RemoveDuplicates();
    if (neighbours.Size() == 0) {
      if (ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface) {
        Trace() << "WARNING : fail to get the faces around another one\n";
      }
      continue;
    }
    _Mesh._NeighbourLists.push_back(neighbours);
    // The number is taken after the push, so it counts from 1: the first list gets 1 and sits at
    // index 0.
    _Mesh._NeighboursOfFace.Insert(face, static_cast<int>(_Mesh._NeighbourLists.size()));
  }
  return S_OK;
}

// Without an origin context there is nothing to compare with, so the tag is accepted and no cell
// is recorded for it.
HRESULT ZEOQDPolyORMTagChecker::CheckTag(int tag, const Entity& entity) {
  if (!_Mesh.HasOriginContext()) return S_OK;
  // A tag already found to be unknown is skipped here, so its warning appears once even if several
  // kinds of object use it.
  if (_InvalidTags.Contains(tag)) return S_FALSE;
  ZEOCell* cell = nullptr;
  if (!_CellOfTag.Locate(tag, cell)) {
    if (!_Ignore) {
      if (IsDebugging() && entity.unknown) Trace() << entity.unknown << "\n";
      return E_FAIL;
    }
    if (IsDebugging()) {
      Trace() << "WARNING : a tag linked to " << entity.name
              << " is not in the originBody. Ignored for now. Tag : " << tag << "\n";
    }
    // Only tags without a cell are remembered. One of the wrong kind is not, as it may be right
    // for another kind: an edge's tag refused for nodes can still be linked to bars.
    _InvalidTags.Insert(tag);
    return S_FALSE;
  }
  if (!_Model.AreOldTagsUsed() && cell->GetDimension() != entity.cellDimension) {
    const HRESULT result = RefuseKind(tag, entity);
    if (result != S_OK) return result;
  }
  // The mesh's map receives only accepted tags, unlike the checker's own map of the same name.
  _Mesh._CellOfTag.Insert(tag, cell);
  return S_OK;
}

// If invalid tags are ignored, an element's tag is used even if it is of the wrong kind.
HRESULT ZEOQDPolyORMTagChecker::RefuseKind(int tag, const Entity& entity) const {
  static constexpr const char* kinds[] = {"ZEOVertex", "ZEOEdge", "ZEOFace", "ZEOVolume"};
  const char* kind = kinds[entity.cellDimension];
  const bool isNode = entity.cellDimension == 0, isBar = entity.cellDimension == 1;
  // S_OK makes CheckTag go on and record the cell despite its dimension.
  if (entity.isElement && _Ignore) return S_OK;
  // When invalid tags are ignored, nodes and bars are reported only while debugging, but facets
  // still are in normal runs.
  if (!_Ignore || IsDebugging() || (!isNode && !isBar)) {
    Trace() << (_Ignore ? "WARNING : " : "ERROR : ") << (isBar ? "a bar" : entity.name) << " is linked to a "
            << (isNode ? "ZEOCell" : "tag") << " that is not a " << kind;
    if (isNode && _Ignore) Trace() << " : " << tag;
    Trace() << "\n";
  }
  return _Ignore ? S_FALSE : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Links

HRESULT ZEOQDPolyORMTagChecker::LinkNodes(int tag) {
  ZEORawCollint ids;
  if (_Model.GetNodesOfTag(tag, ids) < 0) return E_FAIL;
  for (const int id : ids) {
    ZEOQDPolyORMNode* node;
    if (_Mesh.GetNode(id, node) < 0) {
      Trace() << "WARNING : a node linked to a ZEOCell is not in the model : " << id << "\n";
      continue;
    }
    // A first tag of 0 means that the node has none yet. Without an origin context, several tags
    // on one node are accepted silently.
    if (_Mesh.HasOriginContext() && node->GetFirstTag() != 0 && node->GetFirstTag() != tag) {
      if (!_Ignore) {
        Trace() << "FAILED : a node is linked to more than one ZEOCell with a valid tag in the OrmModel.\n";
        return E_FAIL;
      }
      // There is no skip after this warning: the further tag is still added to the node below.
      if (IsDebugging()) {
        Trace() << "WARNING : a node is linked to more than one ZEOCell with a valid tag in the OrmModel.\n"
                << "     IgnoreInvalidTags => we still continue the process, but only the first one will be used.\n";
      }
    }
    // This test must come before AddTag. Afterwards the list is no longer empty, and the node's id
    // would not be recorded.
    if (node->GetTags().Size() == 0) _Mesh._TaggedNodeIds.Append(id);
    if (node->GetTags().Locate(tag) == 0) node->AddTag(tag);
  }
  return S_OK;
}

ZEOQDPolyORMElement* ZEOQDPolyORMTagChecker::FindElement(int id, const char* text, bool always) const {
  ZEOQDPolyORMElement* element;
  // The rank is asked only after the mesh lookup has failed; 0 means that the model has no such
  // element either.
  if (_Mesh.GetElementById(id, element) < 0 && (always || IsDebugging()) && _Model.GetElementRank(id) == 0) {
    Trace() << text << id << "\n";
  }
  return element;
}

HRESULT ZEOQDPolyORMTagChecker::LinkElements(int tag) {
  ZEORawCollint ids;
  if (_Model.GetElementsOfTag(tag, ids) < 0) return E_FAIL;
  const bool isOptimizable = _Mesh.IsTagToOptimize(tag);
  for (const int id : ids) {
    ZEOQDPolyORMElement* element =
        FindElement(id, "WARNING : an element linked to a ZEOCell is not in the model : ", true);
    if (!element) continue;
    // This comes before the conflict test, so one tag that is not to be optimized is enough. If an
    // element is listed under 5, to be optimized, and then under 8, which is not, ignoring keeps
    // tag 5 but the element is no longer optimizable.
    if (!isOptimizable) element->SetOptimizable(false);
    // An element holds a single tag, so a second one is a conflict even without an origin context,
    // unlike for nodes and edges.
    if (element->GetTag() == 0 || element->GetTag() == tag) {
      element->SetTag(tag);
      continue;
    }
    const char* text = " : an element is linked to more than one ZEOCell in the OrmModel. NOT IMPLEMENTED YET.\n";
    if (!_Ignore) {
      Trace() << "FAILED" << text;
      return E_FAIL;
    }
    if (IsDebugging()) {
      Trace() << "WARNING" << text << "     IgnoreInvalidTags => We take the first tag encountered.\n";
    }
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMTagChecker::LinkBars(int tag) {
  ZEORawCollint ids, bars;
  if (_Model.GetBarsOfTag(tag, ids, bars) < 0) return E_FAIL;
  for (int k = 1; k <= ids.Size(); ++k) {
    ZEOQDPolyORMElement* element =
        FindElement(ids[k], "WARNING : an element that has a bar linked to an edge is not in the model : ", false);
    if (!element) continue;
    // Bar numbers count from 0, whereas the lists are read from 1. With 6 bars, 0 to 5 are
    // accepted; another number is skipped even in strict mode.
    if (bars[k] < 0 || bars[k] >= element->GetNbBars()) {
      Trace() << "WARNING : invalid bar-id linked to a ZEOEdge in the OrmModel.\n idBar : " << bars[k]
              << "Element : " << ids[k] << " nbEdges : " << element->GetNbBars() << "\n";
      continue;
    }
    ZEOQDPolyORMEdge& edge = *element->GetBars()[bars[k]];
    if (_Mesh.HasOriginContext() && edge.GetFirstTag() != 0 && edge.GetFirstTag() != tag) {
      const char* text = " : an edge is linked to more than one ZEOCell with a valid tag in the OrmModel.\n";
      if (!_Ignore) {
        Trace() << "FAILED" << text;
        return E_FAIL;
      }
      Trace() << "WARNING" << text << "     IgnoreInvalidTags => we only take the first one.\n";
    }
    // An edge that already has the tag is left as it is, so reaching it twice changes nothing.
    if (std::ranges::find(edge.GetTags(), tag) == edge.GetTags().end()) edge.AddTag(tag);
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMTagChecker::LinkFacets(int tag) {
  ZEORawCollint ids, facets;
  if (_Model.GetFacetsOfTag(tag, ids, facets) < 0) return E_FAIL;
  const char* text = _Ignore ? "WARNING : an element that has a facet linked to a face is not in the model : "
                             : "ERROR : an element that has a facet linked to a face is not in the model : ";
  for (int k = 1; k <= ids.Size(); ++k) {
    ZEOQDPolyORMElement* element = FindElement(ids[k], text, true);
    // An element that the model has but the mesh lacks is skipped even in strict mode. One that
    // neither has is skipped only when ignoring, and otherwise fails below.
    if (!element && (_Ignore || _Model.GetElementRank(ids[k]) > 0)) continue;
    // A negative result from SetFacetTag ends the check even when invalid tags are ignored.
    if (!element || element->SetFacetTag(facets[k], tag, _Ignore) < 0) return E_FAIL;
  }
  return S_OK;
}
