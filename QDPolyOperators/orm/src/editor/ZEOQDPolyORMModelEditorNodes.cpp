// Calls about nodes. As long as no mesh was prepared, they read the model itself if it has the data.

#include "ZEOQDPolyORMModelEditorCalls.h"

using namespace ORMModelEditor;

// Once a mesh is prepared it must be the source, because the edits are made on it and not on the
// model.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetListNodesIdx(ZEORawCollint& nodes) {
  nodes.RemoveAll();
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (GetExtension().IsPrepared()) {
    return OnMesh(GetExtension().GetMesh(), [&](Mesh& mesh) { return mesh.GetNodeIds(nodes), S_OK; });
  }
  // A locked model refuses to be read, so the caller gets an empty list and a failure.
  if (model.IsLocked()) return E_FAIL;
  // Ranks in the model start at 1 and include the last one. They aren't ids, hence the call for
  // each.
  for (int rank = 1; rank <= model.GetNbNodes(); ++rank) nodes.Append(model.GetNodeId(rank));
  return S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodePosition(int id, ZEOMathPoint& position) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) return model.IsLocked() ? E_FAIL : model.GetNodePositionById(id, position);
  // Goes through GetMesh instead of Begin: nothing is changed, so there is nothing to record for a
  // replay.
  return OnNode(GetExtension().GetMesh(), id, [&](Node& node) { return position = node.GetReferencePosition(), S_OK; });
}

// Recorded, as the later measurements depend on where the nodes are.
HRESULT ZEOQDPolyORMModelEditorGeoOper::SetNodePosition(int id, const ZEOMathPoint& position) {
  return OnMesh(GetExtension().Begin({.type = Input::SetNodePosition, .numbers = {id}, .point = position}),
                [&](Mesh& mesh) { return mesh.SetNodePosition(id, position); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weighted,
                                                            unsigned char keepElementDensities) {
  return OnMesh(GetExtension().Begin({.type = Input::ComputeNodesDensity,
                                      .flags = {ignoreFrozen != 0, weighted != 0, keepElementDensities != 0}}),
                [&](Mesh& mesh) {
                  // With no element densities there is nothing to derive node densities from.
                  // S_FALSE says so, and the edition stays as it was.
                  if (!mesh.HasElementDensities()) return S_FALSE;
                  // The wish is only noted in the edition here. It is set and not cleared, so a
                  // later call that keeps the densities doesn't take it back.
                  if (!keepElementDensities) GetExtension().GetEdition().dropsElementDensities = true;
                  return mesh.ComputeNodesDensity(ignoreFrozen, weighted);
                });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetNodeDensity(int id, float density) {
  return OnMesh(GetExtension().Begin({.type = Input::SetNodeDensity, .numbers = {id}, .single = density}),
                [&](Mesh& mesh) { return mesh.SetNodeDensity(id, density); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodeDensity(int id, float& density, unsigned char ignoreFrozen,
                                                       unsigned char weighted) {
  // Before a mesh is prepared, a density stored in the model is returned as it is, and
  // ignoreFrozen and weighted play no part. This avoids building a mesh for a plain read.
  if (!GetExtension().IsPrepared()) {
    const ZEOKVXOrmModel& model = GetExtension().GetModel();
    unsigned char isStored = 0;
    if (model.IsLocked()) return E_FAIL;
    // If the model has no density for the node, the call goes on to Begin and has the mesh supply
    // it.
    if (model.GetNodeDensityById(id, density, isStored) == S_OK && isStored) return S_OK;
  }
  return OnMesh(GetExtension().Begin(
                    {.type = Input::GetNodeDensity, .numbers = {id}, .flags = {ignoreFrozen != 0, weighted != 0}}),
                [&](Mesh& mesh) { return mesh.GetNodeDensity(id, density, ignoreFrozen, weighted); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodeTags(int id, ZEORawCollint& tags) {
  tags.RemoveAll();
  return OnNode(GetExtension().GetMesh(), id, [&](Node& node) { return tags.Append(node.GetTags()), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetNodeTags(int id, ZEORawCollint tags) {
  Mesh* mesh = GetExtension().Begin({.type = Input::SetNodeTags, .numbers = {id}, .list = tags});
  // An empty list leaves the tags alone and succeeds without looking for the node, so the id isn't
  // checked. The call has been recorded by then all the same.
  if (tags.Size() == 0) return mesh ? S_OK : E_FAIL;
  return OnNode(mesh, id, [&](Node& node) { return node.SetTags(tags), S_OK; });
}

// The neighbours are the nodes at the other ends of the node's edges. Their ids are added to what
// the list already holds.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNeighborsOfNode(int id, ZEORawCollint& nodes) {
  return OnNode(GetExtension().Begin({.type = Input::GetNeighborsOfNode, .numbers = {id}}), id, [&](Node& node) {
    for (const ZEOQDPolyORMEdge* edge : node.GetEdges()) nodes.Append(edge->GetOtherNode(&node)->GetId());
    return S_OK;
  });
}

// The list is emptied first, so after a failure it doesn't show the elements of a former call.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementsAroundNode(int id, ZEORawCollint& elements) {
  elements.RemoveAll();
  return OnNode(GetExtension().GetMesh(), id,
                [&](Node& node) { return AppendIds(node.GetElements(), elements), S_OK; });
}
