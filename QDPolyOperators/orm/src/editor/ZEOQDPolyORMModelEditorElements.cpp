// Calls about single elements.

#include <algorithm>

#include "ZEOQDPolyORMModelEditorCalls.h"

using namespace ORMModelEditor;

namespace {

// Shared by the facet and bar queries so that both report the same codes. Triangles and
// quadrangles have fixed codes, and other types are shifted by one, so a type with value 6 would
// give 7.
int GetTypeCode(const Element& element) {
  const int type = element.GetType();
  return type == ZEOORMTriangle ? 1 : type == ZEOORMQuadrangle ? 2 : type + 1;
}

}  // namespace

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetListElementsIdx(ZEORawCollint& elements) {
  elements.RemoveAll();
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  // Once the mesh exists it may hold edits that the model lacks, so it must be the source. Before
  // that the model is read directly, which spares making a mesh for a plain query.
  if (GetExtension().IsPrepared()) {
    // The comma expression runs the call and then yields S_OK as the result of the lambda. A mesh
    // whose initialization failed is null, and `OnMesh` turns that into E_FAIL.
    return OnMesh(GetExtension().GetMesh(), [&](Mesh& mesh) { return mesh.GetElementIds(elements), S_OK; });
  }
  if (model.IsLocked()) return E_FAIL;
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) elements.Append(model.GetElementId(rank));
  return S_OK;
}

// Appends to `nodes` without emptying it first, so the caller decides whether to collect the nodes
// of several elements in one list.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementNodes(int id, ZEORawCollint& nodes) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) {
    // Reading into a local list leaves the caller's list as it was if the element can't be read.
    ZEORawCollint nodesOfElement;
    if (model.IsLocked() || model.GetElementNodes(model.GetElementRank(id), nodesOfElement) < 0) return E_FAIL;
    return nodes.Append(nodesOfElement), S_OK;
  }
  return OnElement(GetExtension().GetMesh(), id,
                   [&](Element& element) { return AppendIds(element.GetNodes(), nodes), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementTypeAndNbFacet(int id, int& nbFacets, int& type) {
  nbFacets = type = 0;
  // Unlike the queries that can read the model, this one makes the mesh if there is none yet. From
  // then on the editor counts as prepared, and a locked model gives E_FAIL with both outputs at 0.
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    nbFacets = element.GetNbFacets();
    type = GetTypeCode(element);
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementTypeAndNbBars(int id, int& nbBars, int& type) {
  nbBars = type = 0;
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    nbBars = element.GetNbBars();
    type = GetTypeCode(element);
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetFacetAroundBarInElement(int id, int node1, int node2,
                                                                   ZEORawCollint& facets) {
  facets.RemoveAll();
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    const auto joinsThem = [&](const ZEOQDPolyORMEdge* bar) {
      // The search expects a bar to start at its node with the lower id, so the arguments may come
      // in either order: 9 and 4 look for a bar from 4 to 9.
      return bar->GetNode(1)->GetId() == std::min(node1, node2) && bar->GetNode(2)->GetId() == std::max(node1, node2);
    };
    const auto bar = std::ranges::find_if(element.GetBars(), joinsThem);
    // S_FALSE means that the element exists but has no such bar. It is a success code, so callers
    // who need facets must compare with S_OK.
    return bar == element.GetBars().end() ? S_FALSE : element.GetFacetsOfBar(*bar, facets);
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodesOfFacet(int id, int facet, ZEORawCollint& nodes) {
  nodes.RemoveAll();
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    ZEOListPtrZEOQDPolyORMNode found;
    const HRESULT result = element.GetFacetNodes(facet, found);
    AppendIds(found, nodes);
    return result;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodesOfBar(int id, int bar, int& node1, int& node2) {
  node1 = node2 = 0;
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    Node *first, *second;
    // The two pointers have no initial value and may be read only after this check. On failure the
    // ids stay 0.
    if (element.GetBarNodes(bar, first, second) < 0) return E_FAIL;
    node1 = first->GetId();
    node2 = second->GetId();
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetElementDensity(int id, float density) {
  // The call is recorded before anything is checked, so calls that end in S_FALSE or E_FAIL are in
  // the record too.
  Mesh* mesh = GetExtension().Begin({.type = Input::SetElementDensity, .numbers = {id}, .single = density});
  // Without element densities nothing is changed, whatever the id. A null mesh skips this test and
  // gets E_FAIL from `OnElement`.
  if (mesh && !DoElementsHaveDensities()) return S_FALSE;
  return OnElement(mesh, id, [&](Element& element) { return element.SetDensity(density), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementDensity(int id, float& density) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) {
    // `GetElementId` is used here for its second argument, which receives the density; its return
    // value only tells whether it failed.
    return model.IsLocked() || model.GetElementId(model.GetElementRank(id), &density) < 0 ? E_FAIL : S_OK;
  }
  return OnElement(GetExtension().GetMesh(), id,
                   [&](Element& element) { return density = element.GetDensity(), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementNeighbors(int id, ZEORawCollint& neighbors) {
  // Recorded although it changes nothing in the element. The ids are appended to `neighbors`,
  // which isn't emptied first.
  return OnElement(GetExtension().Begin({.type = Input::GetElementNeighbors, .numbers = {id}}), id,
                   [&](Element& element) {
                     ZEOColl<Element*> found;
                     element.GetNeighbours(found);
                     return AppendIds(found, neighbors), S_OK;
                   });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::IsElementFrozen(int id, unsigned char& frozen) {
  frozen = 0;
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) {
    // Rank 0 stands for an id that the model doesn't have.
    if (model.IsLocked() || model.GetElementRank(id) == 0) return E_FAIL;
    return frozen = model.IsElementFrozen(id), S_OK;
  }
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) { return frozen = element.IsFrozen(), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetElementFrozen(int id, unsigned char frozen) {
  return OnElement(GetExtension().Begin({.type = Input::SetElementFrozen, .numbers = {id}, .flags = {frozen != 0}}), id,
                   [&](Element& element) { return element.SetFrozen(frozen), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementFacetsTags(int id, ZEORawCollint& tags) {
  tags.RemoveAll();
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    for (int facet = 0; facet < element.GetNbFacets(); ++facet) tags.Append(element.GetFacetTag(facet));
    // The list has one tag per facet in either case. S_FALSE tells that at least one of them is 0,
    // as with 5, 0, 7.
    return std::ranges::count(tags, 0) > 0 ? S_FALSE : S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementBarsTags(int id, ZEORawCollint& tags, ZEORawCollint& counts) {
  tags.RemoveAll();
  counts.RemoveAll();
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
    // The tags of all bars go into one flat list, and `counts` tells how to split it. Bars with
    // tags {7}, {} and {3, 4} give tags 7 3 4 and counts 1 0 2.
    for (const ZEOQDPolyORMEdge* bar : element.GetBars()) {
      for (const int tag : bar->GetTags()) tags.Append(tag);
      counts.Append(static_cast<int>(bar->GetTags().size()));
    }
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetElementFacetTag(int id, int facet, int tag) {
  return OnElement(GetExtension().Begin({.type = Input::SetElementFacetTag, .numbers = {id, facet, tag}}), id,
                   [&](Element& element) { return element.SetFacetTag(facet, tag, false); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetElementBarTags(int id, int bar, ZEORawCollint tags) {
  return OnElement(GetExtension().Begin({.type = Input::SetElementBarTags, .numbers = {id, bar}, .list = tags}), id,
                   [&](Element& element) {
                     // Bars are numbered from 0 here. The range must be checked first because the
                     // next line indexes the list directly.
                     if (bar < 0 || bar >= element.GetNbBars()) return E_FAIL;
                     return element.GetBars()[bar]->SetTags(tags), S_OK;
                   });
}
