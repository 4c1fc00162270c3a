#include "public/ZEOQDPolyORMModelEditorGeoOper.h"

#include <algorithm>

#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMModelEditorGeoExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyORMModelEditorGeoOper)

namespace {

using Extension = ZEOQDPolyORMModelEditorGeoExt;
using Input = ZEOQDPolyORMModelEditorInput;
using Mesh = ZEOQDPolyORMMesh;
using Node = ZEOQDPolyORMNode;
using Element = ZEOQDPolyORMElement;

// Every call below goes on with the mesh, with one of its nodes or with one of its elements, when there is one.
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

int GetTypeCode(const Element& element) {
  const int type = element.GetType();
  return type == ZEOORMTriangle ? 1 : type == ZEOORMQuadrangle ? 2 : type + 1;
}

// Null stands for no list.
std::optional<ZEORawCollint> GetTags(const ZEOListPtrZEOCell* cells) {
  if (!cells) return {};
  ZEORawCollint tags;
  for (const ZEOCell* cell : *cells) {
    if (cell) tags.Append(cell->GetTag());
  }
  return tags;
}
const ZEORawCollint* GetPointer(const std::optional<ZEORawCollint>& tags) { return tags ? &*tags : nullptr; }

// Records a measure that may depend on a list of volumes.
Mesh* Begin(Extension& extension, int type, double value, const std::optional<ZEORawCollint>& tags) {
  return extension.Begin(
      {.type = type, .real = value, .list = tags.value_or(ZEORawCollint()), .flags = {tags.has_value()}});
}

HRESULT MeasureVolume(Extension& extension, double iso, const std::optional<ZEORawCollint>& tags, double& volume) {
  volume = 0.0;
  if (!Begin(extension, Input::ComputeVolumeAtIsoValue, iso, tags)) return E_FAIL;
  return extension.ComputeVolumeAtIsoValue(iso, GetPointer(tags), volume);
}
HRESULT MeasureBounds(Extension& extension, const std::optional<ZEORawCollint>& tags, double& lowest, double& highest) {
  lowest = highest = 0.0;
  if (!Begin(extension, Input::GetLowerAndUpperBoundOfVolume, 0.0, tags)) return E_FAIL;
  return extension.GetLowerAndUpperBoundOfVolume(GetPointer(tags), lowest, highest);
}
HRESULT SearchVolume(Extension& extension, double aimed, const std::optional<ZEORawCollint>& tags, double& iso,
                     double& reached) {
  iso = reached = 0.0;
  if (!Begin(extension, Input::ComputeIsoValueForAimedVolume, aimed, tags)) return E_FAIL;
  return extension.ComputeIsoValueForAimedVolume(aimed, GetPointer(tags), iso, reached);
}

}  // namespace

int ZEOQDPolyORMModelEditorGeoOper::GetModelDimension() { return GetExtension().GetModel().GetDimension(); }
unsigned char ZEOQDPolyORMModelEditorGeoOper::DoElementsHaveDensities() {
  return GetExtension().GetModel().HasElementDensities();
}
ZEOKVXOrmModel* ZEOQDPolyORMModelEditorGeoOper::GetOrmModelResult() {
  return ZEORef<ZEOKVXOrmModel>::Share(GetExtension().GetResultModel()).Detach();
}

// Nodes. As long as nothing was prepared, the model itself tells what it can.

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetListNodesIdx(ZEORawCollint& nodes) {
  nodes.RemoveAll();
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (GetExtension().IsPrepared()) {
    return OnMesh(GetExtension().GetMesh(), [&](Mesh& mesh) { return mesh.GetNodeIds(nodes), S_OK; });
  }
  if (model.IsLocked()) return E_FAIL;
  for (int rank = 1; rank <= model.GetNbNodes(); ++rank) nodes.Append(model.GetNodeId(rank));
  return S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNodePosition(int id, ZEOMathPoint& position) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) return model.IsLocked() ? E_FAIL : model.GetNodePositionById(id, position);
  return OnNode(GetExtension().GetMesh(), id, [&](Node& node) { return position = node.GetReferencePosition(), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetNodePosition(int id, const ZEOMathPoint& position) {
  return OnMesh(GetExtension().Begin({.type = Input::SetNodePosition, .numbers = {id}, .point = position}),
                [&](Mesh& mesh) { return mesh.SetNodePosition(id, position); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weighted,
                                                            unsigned char keepElementDensities) {
  return OnMesh(GetExtension().Begin({.type = Input::ComputeNodesDensity,
                                      .flags = {ignoreFrozen != 0, weighted != 0, keepElementDensities != 0}}),
                [&](Mesh& mesh) {
                  if (!mesh.HasElementDensities()) return S_FALSE;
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
  if (!GetExtension().IsPrepared()) {
    const ZEOKVXOrmModel& model = GetExtension().GetModel();
    unsigned char isStored = 0;
    if (model.IsLocked()) return E_FAIL;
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
  if (tags.Size() == 0) return mesh ? S_OK : E_FAIL;
  return OnNode(mesh, id, [&](Node& node) { return node.SetTags(tags), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNeighborsOfNode(int id, ZEORawCollint& nodes) {
  return OnNode(GetExtension().Begin({.type = Input::GetNeighborsOfNode, .numbers = {id}}), id, [&](Node& node) {
    for (const ZEOQDPolyORMEdge* edge : node.GetEdges()) nodes.Append(edge->GetOtherNode(&node)->GetId());
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementsAroundNode(int id, ZEORawCollint& elements) {
  elements.RemoveAll();
  return OnNode(GetExtension().GetMesh(), id,
                [&](Node& node) { return AppendIds(node.GetElements(), elements), S_OK; });
}

// Elements

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetListElementsIdx(ZEORawCollint& elements) {
  elements.RemoveAll();
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (GetExtension().IsPrepared()) {
    return OnMesh(GetExtension().GetMesh(), [&](Mesh& mesh) { return mesh.GetElementIds(elements), S_OK; });
  }
  if (model.IsLocked()) return E_FAIL;
  for (int rank = 1; rank <= model.GetNbElements(); ++rank) elements.Append(model.GetElementId(rank));
  return S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementNodes(int id, ZEORawCollint& nodes) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) {
    ZEORawCollint own;
    if (model.IsLocked() || model.GetElementNodes(model.GetElementRank(id), own) < 0) return E_FAIL;
    return nodes.Append(own), S_OK;
  }
  return OnElement(GetExtension().GetMesh(), id,
                   [&](Element& element) { return AppendIds(element.GetNodes(), nodes), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementTypeAndNbFacet(int id, int& nbFacets, int& type) {
  nbFacets = type = 0;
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
      return bar->GetNode(1)->GetId() == std::min(node1, node2) && bar->GetNode(2)->GetId() == std::max(node1, node2);
    };
    const auto bar = std::ranges::find_if(element.GetBars(), joinsThem);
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
    if (element.GetBarNodes(bar, first, second) < 0) return E_FAIL;
    node1 = first->GetId();
    node2 = second->GetId();
    return S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::SetElementDensity(int id, float density) {
  Mesh* mesh = GetExtension().Begin({.type = Input::SetElementDensity, .numbers = {id}, .single = density});
  if (mesh && !DoElementsHaveDensities()) return S_FALSE;
  return OnElement(mesh, id, [&](Element& element) { return element.SetDensity(density), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementDensity(int id, float& density) {
  const ZEOKVXOrmModel& model = GetExtension().GetModel();
  if (!GetExtension().IsPrepared()) {
    return model.IsLocked() || model.GetElementId(model.GetElementRank(id), &density) < 0 ? E_FAIL : S_OK;
  }
  return OnElement(GetExtension().GetMesh(), id,
                   [&](Element& element) { return density = element.GetDensity(), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementNeighbors(int id, ZEORawCollint& neighbors) {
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
    return std::ranges::count(tags, 0) > 0 ? S_FALSE : S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementBarsTags(int id, ZEORawCollint& tags, ZEORawCollint& counts) {
  tags.RemoveAll();
  counts.RemoveAll();
  return OnElement(GetExtension().GetMesh(), id, [&](Element& element) {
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
                     if (bar < 0 || bar >= element.GetNbBars()) return E_FAIL;
                     return element.GetBars()[bar]->SetTags(tags), S_OK;
                   });
}

// The whole model

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetIdxOfHybridElements(ZEORawCollint& elements) {
  elements.RemoveAll();
  return OnMesh(GetExtension().Begin({.type = Input::GetIdxOfHybridElements}),
                [&](Mesh& mesh) { return mesh.GetHybridElementIds(elements), S_OK; });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ConvertHybridElements() {
  return OnMesh(GetExtension().Begin({.type = Input::ConvertHybridElements}), [&](Mesh& mesh) {
    Extension::Edition& edition = GetExtension().GetEdition();
    std::vector<std::pair<int, ZEORawCollint>> newElements;
    const HRESULT result = mesh.ConvertHybridElements(&newElements);
    if (!edition.newElements) edition.newElements.emplace();
    edition.newElements->insert(newElements.begin(), newElements.end());
    if (result < 0) edition.mesh.reset();
    return result;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNewElementsAfterConversion(int id, ZEORawCollint& newElements) {
  const auto& known = GetExtension().GetEdition().newElements;
  if (!known || !GetExtension().GetMesh()) return E_FAIL;
  const auto found = known->find(id);
  if (found == known->end()) return S_FALSE;
  return newElements.Append(found->second), S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::KeepOnlyElements(ZEORawCollint elements, unsigned char keepAlsoFrozen) {
  return OnMesh(
      GetExtension().Begin({.type = Input::KeepOnlyElements, .list = elements, .flags = {keepAlsoFrozen != 0}}),
      [&](Mesh& mesh) {
        Extension::Edition& edition = GetExtension().GetEdition();
        auto& kept = edition.elementsToKeep;
        if (!kept) kept.emplace();
        kept->Append(elements);
        if (!keepAlsoFrozen || edition.keepsFrozen) return S_OK;
        edition.keepsFrozen = true;
        for (const Element* element : mesh.GetElements()) {
          if (element->IsFrozen()) kept->Append(element->GetId());
        }
        return S_OK;
      });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix,
                                                                   ZEORawCollint& nodesWithoutElement,
                                                                   unsigned char weighted) {
  matrix = nullptr;
  nodesWithoutElement.RemoveAll();
  return OnMesh(
      GetExtension().Begin({.type = Input::GetSparseMatrixForNodesDen, .flags = {weighted != 0}}), [&](Mesh& mesh) {
        std::vector<int> rowStarts = {0}, columns;
        std::vector<double> values;
        for (const Node* node : mesh.GetNodes()) {
          const std::size_t start = values.size();
          double total = 0.0;
          for (const Element* element : node->GetElements()) {
            if (element->IsFrozen()) continue;
            columns.push_back(element->GetPositionInMesh() - 1);
            values.push_back(weighted ? element->GetMeasure() : 1.0);
            total += values.back();
          }
          if (total > 0.0) {
            for (std::size_t k = start; k < values.size(); ++k) values[k] /= total;
          } else {
            values.resize(start);
            columns.resize(start);
            nodesWithoutElement.Append(static_cast<int>(rowStarts.size()));
          }
          rowStarts.push_back(static_cast<int>(values.size()));
        }
        matrix = ZEOMathSparseMxNMatrix::BuildFromArrays(static_cast<int>(mesh.GetNodes().size()),
                                                         static_cast<int>(mesh.GetElements().size()), rowStarts.back(),
                                                         rowStarts.data(), columns.data(), values.data());
        return matrix ? S_OK : E_FAIL;
      });
}

// Measures

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes) {
  result = 0.0;
  if (sumOfVolumes) *sumOfVolumes = 0.0;
  return OnMesh(
      GetExtension().Begin({.type = Input::ComputeSumVolumePonderatedByDensity, .flags = {sumOfVolumes != nullptr}}),
      [&](Mesh& mesh) {
        for (const Element* element : mesh.GetElements()) {
          if (element->IsFrozen()) continue;
          const double size = element->GetMeasure();
          if (sumOfVolumes) *sumOfVolumes += size;
          if (mesh.HasElementDensities()) result += element->GetDensity() * size;
        }
        return S_OK;
      });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeVolumeAtIsoValue(double iso, double& volume,
                                                                ZEORawCollint tagsToOptimize) {
  return MeasureVolume(GetExtension(), iso, tagsToOptimize, volume);
}
HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeVolumeAtIsoValue(double iso, double& volume,
                                                                const ZEOListPtrZEOCell* volumesToOptimize) {
  return MeasureVolume(GetExtension(), iso, GetTags(volumesToOptimize), volume);
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetLowerAndUpperBoundOfVolume(double& lowest, double& highest,
                                                                      ZEORawCollint tagsToOptimize) {
  return MeasureBounds(GetExtension(), tagsToOptimize, lowest, highest);
}
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetLowerAndUpperBoundOfVolume(double& lowest, double& highest,
                                                                      const ZEOListPtrZEOCell* volumesToOptimize) {
  return MeasureBounds(GetExtension(), GetTags(volumesToOptimize), lowest, highest);
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                                      ZEORawCollint tagsToOptimize) {
  return SearchVolume(GetExtension(), aimed, tagsToOptimize, iso, reached);
}
HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeIsoValueForAimedVolume(double aimed, double& iso, double& reached,
                                                                      const ZEOListPtrZEOCell* volumesToOptimize) {
  return SearchVolume(GetExtension(), aimed, GetTags(volumesToOptimize), iso, reached);
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeAreaAtIsoValue(double iso, unsigned char above, double& area) {
  area = 0.0;
  return OnMesh(GetExtension().Begin({.type = Input::ComputeAreaAtIsoValue, .real = iso, .flags = {above != 0}}),
                [&](Mesh&) { return GetExtension().ComputeAreaAtIsoValue(iso, above, area); });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& iso,
                                                                    double& reached) {
  iso = reached = 0.0;
  return OnMesh(
      GetExtension().Begin({.type = Input::ComputeIsoValueForAimedArea, .real = aimed, .flags = {above != 0}}),
      [&](Mesh&) { return GetExtension().ComputeIsoValueForAimedArea(aimed, above, iso, reached); });
}

// Elements by iso-value

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementsAroundIsoValue(float iso, int nbRings, ZEORawCollint& elements) {
  ZEOQDPolyORMMesh* mesh =
      GetExtension().Begin({.type = Input::GetElementsAroundIsoValue, .numbers = {nbRings}, .single = iso});
  if (nbRings > 10) return E_FAIL;
  return OnMesh(mesh, [&](Mesh& mesh) {
    if (mesh.ComputeNodesDensity(true, true) < 0) return E_FAIL;
    const auto getDensity = [](const Node* node) { return node->GetDensity(); };
    std::vector<Element*> found;
    ZEOSetOfPtr isFound;
    for (Element* element : mesh.GetElements()) {
      const auto [least, greatest] = std::ranges::minmax_element(element->GetNodes(), {}, getDensity);
      if (getDensity(*least) > iso || getDensity(*greatest) < iso) continue;
      found.push_back(element);
      isFound.Insert(element);
    }
    ZEOColl<Element*> neighbours;
    for (std::size_t ring = 0, start = 0; ring < std::size_t(std::max(nbRings, 0)); ++ring) {
      for (const std::size_t end = found.size(); start < end; ++start) {
        neighbours.RemoveAll();
        found[start]->GetNeighbours(neighbours);
        for (Element* next : neighbours) {
          if (next && isFound.Insert(next) == S_OK) found.push_back(next);
        }
      }
    }
    return AppendIds(found, elements), S_OK;
  });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetInternalElements(float iso, unsigned char reverse, ZEORawCollint& elements) {
  return OnMesh(GetExtension().Begin({.type = Input::GetInternalElements, .single = iso, .flags = {reverse != 0}}),
                [&](Mesh& mesh) {
                  if (mesh.ComputeNodesDensity(true, true) < 0) return E_FAIL;
                  const auto isInside = [&](const Node* node) {
                    return reverse ? node->GetDensity() <= iso : node->GetDensity() >= iso;
                  };
                  for (const Element* element : mesh.GetElements()) {
                    if (std::ranges::all_of(element->GetNodes(), isInside)) elements.Append(element->GetId());
                  }
                  return S_OK;
                });
}

// Factories and loader

ZEOQDPolyORMModelEditorGeoOper* ZEOCreatePolyORMModelEditorGeoOper(ZEOGeoFactory* factory,
                                                                   ZEOSoftwareConfiguration* configuration,
                                                                   ZEOKVXOrmModel* model, unsigned char duplicate) {
  if (!model) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyORMModelEditorGeoOper>(factory, configuration, *model, duplicate != 0);
}

ZEOPolyhedralORMModelEditor* ZEOCreatePolyhedralORMModelEditor(ZEOGeoFactory* factory,
                                                               ZEOSoftwareConfiguration* configuration,
                                                               ZEOKVXOrmModel* model, unsigned char duplicate) {
  return ZEOCreatePolyORMModelEditorGeoOper(factory, configuration, model, duplicate);
}

namespace {

// Repeats a recorded call. What it answers is of no interest.
void Replay(const Input& input, ZEOPolyhedralORMModelEditor& editor) {
  const int* numbers = input.numbers;
  const bool* flags = input.flags;
  double a = 0.0, b = 0.0;
  float density = 0.0f;
  ZEORawCollint ids;
  switch (input.type) {
    case Input::ComputeNodesDensity:
      editor.ComputeNodesDensity(flags[0], flags[1], flags[2]);
      break;
    case Input::SetNodeDensity:
      editor.SetNodeDensity(numbers[0], input.single);
      break;
    case Input::GetNodeDensity:
      editor.GetNodeDensity(numbers[0], density, flags[0], flags[1]);
      break;
    case Input::SetNodeTags:
      editor.SetNodeTags(numbers[0], input.list);
      break;
    case Input::GetNeighborsOfNode:
      editor.GetNeighborsOfNode(numbers[0], ids);
      break;
    case Input::SetElementDensity:
      editor.SetElementDensity(numbers[0], input.single);
      break;
    case Input::GetElementNeighbors:
      editor.GetElementNeighbors(numbers[0], ids);
      break;
    case Input::SetElementFrozen:
      editor.SetElementFrozen(numbers[0], flags[0]);
      break;
    case Input::GetIdxOfHybridElements:
      editor.GetIdxOfHybridElements(ids);
      break;
    case Input::ConvertHybridElements:
      editor.ConvertHybridElements();
      break;
    case Input::InitializeOrmMesh:
      editor.GetNodeTags(1, ids);  // Any call that needs the mesh.
      break;
    case Input::GetElementsAroundIsoValue:
      editor.GetElementsAroundIsoValue(input.single, numbers[0], ids);
      break;
    case Input::KeepOnlyElements:
      editor.KeepOnlyElements(input.list, flags[0]);
      break;
    case Input::GetInternalElements:
      editor.GetInternalElements(input.single, flags[0], ids);
      break;
    case Input::SubdivideListOfTetra:
      break;
    case Input::SetElementFacetTag:
      editor.SetElementFacetTag(numbers[0], numbers[1], numbers[2]);
      break;
    case Input::SetElementBarTags:
      editor.SetElementBarTags(numbers[0], numbers[1], input.list);
      break;
    case Input::ComputeSumVolumePonderatedByDensity:
      editor.ComputeSumVolumePonderatedByDensity(a, flags[0] ? &b : nullptr);
      break;
    case Input::ComputeVolumeAtIsoValue:
      flags[0] ? editor.ComputeVolumeAtIsoValue(input.real, a, input.list)
               : editor.ComputeVolumeAtIsoValue(input.real, a);
      break;
    case Input::ComputeIsoValueForAimedVolume:
      flags[0] ? editor.ComputeIsoValueForAimedVolume(input.real, a, b, input.list)
               : editor.ComputeIsoValueForAimedVolume(input.real, a, b);
      break;
    case Input::GetSparseMatrixForNodesDen: {
      ZEOMathSparseMxNMatrix* matrix = nullptr;
      editor.GetSparseMatrixForNodesDen(matrix, ids, flags[0]);
      delete matrix;
      break;
    }
    case Input::GetLowerAndUpperBoundOfVolume:
      flags[0] ? editor.GetLowerAndUpperBoundOfVolume(a, b, input.list) : editor.GetLowerAndUpperBoundOfVolume(a, b);
      break;
    case Input::ComputeAreaAtIsoValue:
      editor.ComputeAreaAtIsoValue(input.real, flags[0], a);
      break;
    case Input::ComputeIsoValueForAimedArea:
      editor.ComputeIsoValueForAimedArea(input.real, flags[0], a, b);
      break;
    case Input::SetNodePosition:
      editor.SetNodePosition(numbers[0], input.point);
      break;
    default:
      ZEOKVXOutput::GetOut() << "WARNING : INPUT NOT MANAGED in ZEOLoad, type : " << input.type << "\n";
  }
}

}  // namespace

// Replays are never scaled: outputs must be the same to the last bit.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyORMModelEditor(ZEOKVXStream& stream, short, short version) {
  const ZEOKVXTQBScaleManager unscaled(1.0);
  ZEOQDPolyRecord record(stream, version, unscaled);
  Extension::Options options;
  record.Require(version == 1 || version == 2);
  options.DescribeRecord(record);
  if (!record.Close()) return nullptr;
  ZEOQDPolyORMModelEditorGeoOper* loaded = ZEOCreatePolyORMModelEditorGeoOper(
      options.factory, options.topData.GetSoftwareConfiguration(), options.model.Get(), options.isDuplicating);
  for (const Input& input : options.inputs) {
    if (!loaded) break;
    Replay(input, *loaded);
    if (ZEOQDPolyVariables::OrmModelEditor_DisplayInputs) input.Dump(ZEOKVXOutput::GetOut());
  }
  return loaded;
}
