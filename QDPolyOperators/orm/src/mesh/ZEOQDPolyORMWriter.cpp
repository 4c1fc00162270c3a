/*
 * Everything that can be checked is checked before the target is cleared, so unfit input leaves
 * the target as it was. Then nodes are written before the elements that refer to them by id, both
 * in runs that one call to the model can take. Frozen elements, body tags and the links from tags
 * to nodes, elements, bars and facets come last, as they name ids that must already be there.
 * Filtering works on copies of the lists, so the mesh keeps all its elements.
 */
#include <algorithm>
#include <cmath>

#include "orm/ZEOQDPolyORMMesh.h"
#include "orm/src/OrmTraces.h"

// Writes a working mesh into a model.

namespace {

// Tags with what is linked to them, in the order in which the tags first occur.
class TagLinks {
 public:
  // Tag 0 means that there is no link. `ids` and `numbers` grow together, so equal positions
  // belong together. Adding tag 7 with id 1, tag 3 with id 2 and tag 7 with id 4 gives two links:
  // 7 with ids 1 and 4, then 3 with id 2.
  void Add(int tag, int id, int number = 0) {
    if (tag == 0) return;
    if (_PositionOf.Insert(tag, static_cast<int>(_Links.size())) == S_OK) _Links.push_back({tag, {}, {}});
    Link& link = _Links[_PositionOf.Get(tag)];
    link.ids.Append(id);
    link.numbers.Append(number);
  }
  // Goes on after a failure, so that one refused tag doesn't cost the others their links.
  template <class Set>
  HRESULT Write(Set set) const {
    HRESULT result = S_OK;
    for (const Link& link : _Links) {
      if (set(link.tag, link.ids, link.numbers) < 0) result = E_FAIL;
    }
    return result;
  }

 private:
  struct Link {
    int tag;
    ZEORawCollint ids, numbers;
  };
  std::vector<Link> _Links;
  ZEOMapOfIntToInt _PositionOf;
};

// Calls `write` for the longest runs of consecutive entries that are alike.
template <class T, class AreAlike, class Write>
HRESULT WriteInRuns(const std::vector<T>& list, AreAlike areAlike, Write write) {
  // Compares neighbours only. Nodes 1, 2, 3, 7, 8 with equal density states give the runs 1 to 3
  // and 7 to 8. A run has at least one entry, so `write` may use the first one. An empty list
  // succeeds without a call.
  for (auto first = list.begin(), last = first; first != list.end(); first = last) {
    ++last;
    while (last != list.end() && areAlike(*std::prev(last), *last)) ++last;
    if (write(std::span<const T>(first, last)) < 0) return E_FAIL;
  }
  return S_OK;
}

// Only the first id is passed on, so the ids of a run must be consecutive. Its nodes must also
// agree on whether their densities are computed, because the model gets densities for all of them
// or for none.
HRESULT WriteNodes(ZEOKVXOrmModel& target, std::span<ZEOQDPolyORMNode* const> run) {
  std::vector<double> xyz;
  std::vector<float> densities;
  for (const ZEOQDPolyORMNode* node : run) {
    const ZEOMathPoint& place = node->GetReferencePosition();
    xyz.insert(xyz.end(), {place.GetX(), place.GetY(), place.GetZ()});
    densities.push_back(node->GetDensity());
  }
  return target.AddNodes(static_cast<int>(run.size()), run[0]->GetId(), xyz.data(),
                         run[0]->IsDensityComputed() ? densities.data() : nullptr);
}

// The node ids of all elements form one flat list without separators. It can only be divided
// correctly if each element has the number of nodes of the common type, which `CheckForWriting`
// ensures.
HRESULT WriteElements(ZEOKVXOrmModel& target, std::span<ZEOQDPolyORMElement* const> run, bool withDensities) {
  std::vector<int> ids, nodeIds;
  std::vector<float> densities;
  for (const ZEOQDPolyORMElement* element : run) {
    ids.push_back(element->GetId());
    densities.push_back(element->GetDensity());
    for (const ZEOQDPolyORMNode* node : element->GetNodes()) nodeIds.push_back(node->GetId());
  }
  return target.AddElements(static_cast<int>(run.size()), run[0]->GetType(), ids.data(), nodeIds.data(),
                            withDensities ? densities.data() : nullptr);
}

// Writes the links to cells of the body from which the model comes.
HRESULT WriteTags(ZEOKVXOrmModel& target, const std::vector<ZEOQDPolyORMNode*>& nodes,
                  const std::vector<ZEOQDPolyORMElement*>& elements) {
  TagLinks ofNodes, ofElements, ofBars, ofFacets;
  for (const ZEOQDPolyORMNode* node : nodes) {
    for (const int tag : node->GetTags()) ofNodes.Add(tag, node->GetId());
  }
  ZEOSetOfPtr writtenBars;  // each bar is written once, by its first element
  for (const ZEOQDPolyORMElement* element : elements) {
    ofElements.Add(element->GetTag(), element->GetId());
    for (int bar = 0; bar < element->GetNbBars(); ++bar) {
      const ZEOQDPolyORMEdge* edge = element->GetBars()[bar];
      // Elements share bars, but a link names a bar by one element and its number there. The set
      // rejects a bar that an earlier element has already written.
      if (edge->GetTags().empty() || writtenBars.Insert(edge) != S_OK) continue;
      for (const int tag : edge->GetTags()) ofBars.Add(tag, element->GetId(), bar);
    }
    for (int facet = 0; facet < element->GetNbFacets(); ++facet) {
      ofFacets.Add(element->GetFacetTag(facet), element->GetId(), facet);
    }
  }
  // All four kinds are written even if one fails. Failure codes are negative, and combining them
  // by bits keeps the sign, so a single failure remains visible in the result.
  HRESULT result = ofElements.Write([&](int tag, auto& ids, auto&) { return target.SetElementsOfTag(tag, ids); });
  result |= ofNodes.Write([&](int tag, auto& ids, auto&) { return target.SetNodesOfTag(tag, ids); });
  result |= ofFacets.Write([&](int tag, auto& ids, auto& facets) { return target.SetFacetsOfTag(tag, ids, facets); });
  result |= ofBars.Write([&](int tag, auto& ids, auto& bars) { return target.SetBarsOfTag(tag, ids, bars); });
  return result;
}

// Removes all other elements, and the nodes that only these have.
void KeepElements(const ZEORawCollint& ids, std::vector<ZEOQDPolyORMElement*>& elements,
                  std::vector<ZEOQDPolyORMNode*>& nodes) {
  // Elements must go first, since the nodes to keep are those of the remaining elements. Ids that
  // the mesh doesn't have are without effect, and an empty list removes everything.
  ZEOHTable_D kept;
  for (const int id : ids) kept.Insert(id);
  std::erase_if(elements, [&](const auto* element) { return !kept.Contains(element->GetId()); });
  ZEOSetOfPtr used;
  for (const ZEOQDPolyORMElement* element : elements) {
    for (const ZEOQDPolyORMNode* node : element->GetNodes()) used.Insert(node);
  }
  std::erase_if(nodes, [&](const auto* node) { return !used.Contains(node); });
}

}  // namespace

// Every element must have as many nodes as its kind. Models only accept finite numbers.
HRESULT ZEOQDPolyORMMesh::CheckForWriting(const std::vector<ZEOQDPolyORMNode*>& nodes,
                                          const std::vector<ZEOQDPolyORMElement*>& elements) const {
  const auto isFinite = [](const ZEOQDPolyORMNode* node) {
    const ZEOMathPoint& place = node->GetReferencePosition();
    // One test covers three coordinates: if one of them is infinite or not a number, so is the
    // sum.
    return std::isfinite(place.GetX() + place.GetY() + place.GetZ()) && std::isfinite(node->GetDensity());
  };
  const auto isWhole = [](const ZEOQDPolyORMElement* element) {
    return element->GetId() > 0 && std::isfinite(element->GetDensity()) &&
           std::ssize(element->GetNodes()) == ZEOKVXOrmModel::NbNodesOfKind[element->GetType()];
  };
  return std::ranges::all_of(nodes, isFinite) && std::ranges::all_of(elements, isWhole) ? S_OK : E_FAIL;
}

// Fails without touching the target if it is null, has another dimension or the mesh doesn't pass
// the check. A failure after clearing leaves the target empty or partly filled.
HRESULT ZEOQDPolyORMMesh::WriteIntoOrmModel(ZEOKVXOrmModel* target, const ZEORawCollint* elementsToKeep,
                                            bool dropElementDensities) {
  if (!target || target->GetDimension() != GetDimension()) return E_FAIL;
  std::vector<ZEOQDPolyORMNode*> nodes = _Nodes;
  std::vector<ZEOQDPolyORMElement*> elements = _Elements;
  // Brings consecutive ids next to each other, without which the runs of nodes would be needlessly
  // short.
  std::ranges::sort(nodes, {}, &ZEOQDPolyORMNode::GetId);
  if (CheckForWriting(nodes, elements) < 0) return E_FAIL;
  // Comes after the check, so an unfit element makes writing fail even if it isn't among those to
  // keep.
  if (elementsToKeep) KeepElements(*elementsToKeep, elements, nodes);

  // The mesh may itself hold the lock on this target, so it is opened before the data are cleared.
  // It isn't closed again here.
  if (_Lock.IsOn(target)) _Lock.Open();
  if (target->ClearData() < 0) {
    Trace() << "IMPOSSIBLE to clean the data of the OrmModel\n";
    return E_FAIL;
  }
  const auto areNodesAlike = [](const ZEOQDPolyORMNode* a, const ZEOQDPolyORMNode* b) {
    return b->GetId() == a->GetId() + 1 && a->IsDensityComputed() == b->IsDensityComputed();
  };
  // Ids don't matter here, as elements pass theirs one by one. They keep the order of the mesh, so
  // a new run begins wherever the type changes.
  const auto areElementsAlike = [](const auto* a, const auto* b) { return a->GetType() == b->GetType(); };
  const bool withDensities = _HasElementDensities && !dropElementDensities;
  if (WriteInRuns(nodes, areNodesAlike, [&](auto run) { return WriteNodes(*target, run); }) < 0) return E_FAIL;
  if (WriteInRuns(elements, areElementsAlike, [&](auto run) { return WriteElements(*target, run, withDensities); }) <
      0) {
    return E_FAIL;
  }

  // Collected from the remaining elements only, so that no id refers to an element that was left
  // out.
  ZEORawCollint frozen;
  for (const ZEOQDPolyORMElement* element : elements) {
    if (element->IsFrozen()) frozen.Append(element->GetId());
  }
  target->SetFrozenElements(frozen);
  target->SetBodyTags(_BodyTags);
  return WriteTags(*target, nodes, elements);
}
