#pragma once

#include "ZEOQDPolyORMModelEditorGeoExt.h"
#include "public/ZEOQDPolyORMModelEditorGeoOper.h"

// Helpers for the sources of the editor's calls.
namespace ORMModelEditor {

using Extension = ZEOQDPolyORMModelEditorGeoExt;
using Input = ZEOQDPolyORMModelEditorInput;
using Mesh = ZEOQDPolyORMMesh;
using Node = ZEOQDPolyORMNode;
using Element = ZEOQDPolyORMElement;

// These pass on the mesh, one of its nodes or one of its elements to `call`. They return E_FAIL if it doesn't exist.
template <class Call>
HRESULT OnMesh(Mesh* mesh, Call call) {
  return mesh ? call(*mesh) : E_FAIL;
}
template <class Call>
HRESULT OnNode(Mesh* mesh, int id, Call call) {
  Node* node = nullptr;
  return mesh && mesh->GetNode(id, node) == S_OK ? call(*node) : E_FAIL;
}
template <class Call>
HRESULT OnElement(Mesh* mesh, int id, Call call) {
  Element* element = nullptr;
  return mesh && mesh->GetElementById(id, element) == S_OK ? call(*element) : E_FAIL;
}

template <class T>
void AppendIds(const T& objects, ZEORawCollint& ids) {
  for (const auto* object : objects) ids.Append(object ? object->GetId() : -1);
}

}  // namespace ORMModelEditor
