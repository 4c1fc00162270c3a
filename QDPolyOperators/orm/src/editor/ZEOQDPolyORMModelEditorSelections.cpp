// Calls about the whole model, and calls that select elements.

#include <algorithm>

#include "ZEOAdvancedMathematics/ZEOMathSparseMxNMatrix.h"
#include "ZEOQDPolyORMModelEditorCalls.h"

using namespace ORMModelEditor;

HRESULT ZEOQDPolyORMModelEditorGeoOper::GetIdxOfHybridElements(ZEORawCollint& elements) {
  elements.RemoveAll();
  return OnMesh(GetExtension().Begin({.type = Input::GetIdxOfHybridElements}),
                [&](Mesh& mesh) { return mesh.GetHybridElementIds(elements), S_OK; });
}

// Replaces the hybrid elements and remembers which new elements each old one became. The entries
// of repeated conversions are gathered in one map, which GetNewElementsAfterConversion reads.
HRESULT ZEOQDPolyORMModelEditorGeoOper::ConvertHybridElements() {
  return OnMesh(GetExtension().Begin({.type = Input::ConvertHybridElements}), [&](Mesh& mesh) {
    Extension::Edition& edition = GetExtension().GetEdition();
    std::vector<std::pair<int, ZEORawCollint>> newElements;
    const HRESULT result = mesh.ConvertHybridElements(&newElements);
    // The map is created even if nothing was converted, as its presence shows that a conversion
    // has run.
    if (!edition.newElements) edition.newElements.emplace();
    edition.newElements->insert(newElements.begin(), newElements.end());
    // A failed conversion may leave the mesh half changed, so it is dropped. The reference `mesh`
    // is invalid from here on, and only the code may still be used.
    if (result < 0) edition.mesh.reset();
    return result;
  });
}

// Fails if no conversion has run or there is no mesh. S_FALSE means that this id has no entry, so
// the element wasn't replaced.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetNewElementsAfterConversion(int id, ZEORawCollint& newElements) {
  const auto& known = GetExtension().GetEdition().newElements;
  if (!known || !GetExtension().GetMesh()) return E_FAIL;
  const auto found = known->find(id);
  if (found == known->end()) return S_FALSE;
  return newElements.Append(found->second), S_OK;
}

// Nothing is removed from the mesh here. The ids are gathered in the edition, and those of several
// calls add up.
HRESULT ZEOQDPolyORMModelEditorGeoOper::KeepOnlyElements(ZEORawCollint elements, unsigned char keepAlsoFrozen) {
  return OnMesh(
      GetExtension().Begin({.type = Input::KeepOnlyElements, .list = elements, .flags = {keepAlsoFrozen != 0}}),
      [&](Mesh& mesh) {
        Extension::Edition& edition = GetExtension().GetEdition();
        auto& kept = edition.elementsToKeep;
        if (!kept) kept.emplace();
        kept->Append(elements);
        // The frozen elements are added by the first call that asks for them; keepsFrozen stops
        // later calls from adding them again.
        if (!keepAlsoFrozen || edition.keepsFrozen) return S_OK;
        edition.keepsFrozen = true;
        for (const Element* element : mesh.GetElements()) {
          if (element->IsFrozen()) kept->Append(element->GetId());
        }
        return S_OK;
      });
}

// Builds a matrix with a row for each node and a column for each element. Multiplied by the
// element densities, it gives each node the mean over its elements that aren't frozen. The matrix
// passes to the caller, who has to delete it.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix,
                                                                   ZEORawCollint& nodesWithoutElement,
                                                                   unsigned char weighted) {
  matrix = nullptr;
  nodesWithoutElement.RemoveAll();
  return OnMesh(
      GetExtension().Begin({.type = Input::GetSparseMatrixForNodesDen, .flags = {weighted != 0}}), [&](Mesh& mesh) {
        // Row k takes the values from rowStarts[k] up to rowStarts[k + 1], so there is one start
        // more than there are rows.
        std::vector<int> rowStarts = {0}, columns;
        std::vector<double> values;
        for (const Node* node : mesh.GetNodes()) {
          const std::size_t start = values.size();
          double total = 0.0;
          for (const Element* element : node->GetElements()) {
            if (element->IsFrozen()) continue;
            // Positions in the mesh start at 1, columns at 0. Frozen elements keep their column,
            // though it stays empty.
            columns.push_back(element->GetPositionInMesh() - 1);
            values.push_back(weighted ? element->GetMeasure() : 1.0);
            total += values.back();
          }
          // The weights of a row are scaled to the sum 1: elements of measure 1 and 3 get 0.25 and
          // 0.75.
          if (total > 0.0) {
            for (std::size_t k = start; k < values.size(); ++k) values[k] /= total;
          } else {
            // Elements of measure 0 may have left entries although the total is 0. They are taken
            // back, so the row stays empty and nothing is divided by 0.
            values.resize(start);
            columns.resize(start);
            // As the row's end isn't stored yet, the size is the rank of the node counted from 1:
            // 1 for the first node.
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

// Finds the elements that the iso-value passes through and adds nbRings layers of neighbours
// around them.
HRESULT ZEOQDPolyORMModelEditorGeoOper::GetElementsAroundIsoValue(float iso, int nbRings, ZEORawCollint& elements) {
  ZEOQDPolyORMMesh* mesh =
      GetExtension().Begin({.type = Input::GetElementsAroundIsoValue, .numbers = {nbRings}, .single = iso});
  // The call is recorded before the limit is checked, so a refused one is refused again in a
  // replay.
  if (nbRings > 10) return E_FAIL;
  return OnMesh(mesh, [&](Mesh& mesh) {
    if (mesh.ComputeNodesDensity(true, true) < 0) return E_FAIL;
    const auto getDensity = [](const Node* node) { return node->GetDensity(); };
    std::vector<Element*> found;
    ZEOSetOfPtr isFound;
    for (Element* element : mesh.GetElements()) {
      const auto [least, greatest] = std::ranges::minmax_element(element->GetNodes(), {}, getDensity);
      // An element counts if the iso-value lies within its node densities, ends included. With
      // densities from 0.2 to 0.6, it is found for 0.5 and for 0.6, but not for 0.7.
      if (getDensity(*least) > iso || getDensity(*greatest) < iso) continue;
      found.push_back(element);
      isFound.Insert(element);
    }
    ZEOColl<Element*> neighbours;
    // `start` isn't reset between rings, so each ring only visits what the previous one added. If
    // 4 elements are found and the first ring adds 6, the second visits positions 4 to 9. A
    // negative number of rings counts as none.
    for (std::size_t ring = 0, start = 0; ring < std::size_t(std::max(nbRings, 0)); ++ring) {
      for (const std::size_t end = found.size(); start < end; ++start) {
        neighbours.RemoveAll();
        // Access is by position, because the vector grows in this loop and iterators could become
        // invalid.
        found[start]->GetNeighbours(neighbours);
        for (Element* next : neighbours) {
          // Insert answers S_OK only for an element that is new, which keeps each element to one
          // entry.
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
                  // The node densities are derived anew from the elements, without the frozen ones
                  // and weighted.
                  if (mesh.ComputeNodesDensity(true, true) < 0) return E_FAIL;
                  // Equal densities count as inside in both directions. An element with some nodes
                  // above and some below the iso-value is in neither selection, as all its nodes
                  // have to pass.
                  const auto isInside = [&](const Node* node) {
                    return reverse ? node->GetDensity() <= iso : node->GetDensity() >= iso;
                  };
                  for (const Element* element : mesh.GetElements()) {
                    if (std::ranges::all_of(element->GetNodes(), isInside)) elements.Append(element->GetId());
                  }
                  return S_OK;
                });
}
