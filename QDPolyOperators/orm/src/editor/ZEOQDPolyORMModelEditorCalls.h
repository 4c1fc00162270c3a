#pragma once

#include "ZEOQDPolyORMModelEditorGeoExt.h"
#include "public/ZEOQDPolyORMModelEditorGeoOper.h"

// What the sources of the editor's calls share.
namespace ORMModelEditor {

using Extension = ZEOQDPolyORMModelEditorGeoExt;
using Input = ZEOQDPolyORMModelEditorInput;
using Mesh = ZEOQDPolyORMMesh;
using Node = ZEOQDPolyORMNode;
using Element = ZEOQDPolyORMElement;

// Every call goes on with the mesh, with one of its nodes or with one of its elements, when there is one.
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
