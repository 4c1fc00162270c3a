/*
 * Compares two ORM models by exact values and stops at the first difference. The entry point at
 * the end checks the dimension, then hands both models to a helper object that checks nodes,
 * elements and five kinds of tags in turn, each step running only if the ones before it passed.
 * Nodes are paired by id, elements by rank, and lists of tags or linked ids without regard to
 * order. The helper returns false as soon as something differs, so later differences stay
 * unreported.
 */
#include <algorithm>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyORMModelEditorGeoExt.h"

namespace {

// Takes copies because it sorts them, so the callers' lists keep their order. Duplicates count:
// {3, 1, 1} matches {1, 3, 1} but not {1, 3}.
bool IsSameSet(ZEORawCollint a, ZEORawCollint b) {
  std::ranges::sort(a);
  std::ranges::sort(b);
  return std::ranges::equal(a, b);
}

// There is no tolerance, so a coordinate that differs only by rounding makes the points different.
bool IsSamePoint(const ZEOMathPoint& a, const ZEOMathPoint& b) {
  return a.GetX() == b.GetX() && a.GetY() == b.GetY() && a.GetZ() == b.GetZ();
}

// Holds references only, so both models and the output must outlive it.
class Comparison {
 public:
  Comparison(const ZEOKVXOrmModel& result, const ZEOKVXOrmModel& reference, ZEOKVXOutput& out)
      : _Result(result), _Reference(reference), _Out(out) {}

  bool AreNodesEqual() const {
    if (_Result.GetNbNodes() != _Reference.GetNbNodes()) {
      _Out << "Not the same number of nodes. Ref : " << _Reference.GetNbNodes()
           << " | result : " << _Result.GetNbNodes() << "\n";
      return false;
    }
    // Ranks start at 1, so the last one equals the number of nodes.
    for (int rank = 1; rank <= _Result.GetNbNodes(); ++rank) {
      const int id = _Result.GetNodeId(rank);
      ZEOMathPoint position, expectedPosition;
      // Looks the node up by id because the same node may have another rank in the reference. This
      // call also fills the expected position that is compared further down.
      if (_Reference.GetNodePositionById(id, expectedPosition) < 0) {
        _Out << "ERROR : the id " << id << " is in the result but not in the list of nodes of the reference\n";
        return false;
      }
      float density = 0.0f, expectedDensity = 0.0f;
      unsigned char isStored = 0, isExpectedStored = 0;
      _Result.GetNodeDensity(rank, density, isStored);
      _Reference.GetNodeDensityById(id, expectedDensity, isExpectedStored);
      if (density != expectedDensity || isStored != isExpectedStored) {
        return ReportDifference("Density of the node at position : ", rank, expectedDensity, density);
      }
      _Result.GetNodePosition(rank, position);
      if (!IsSamePoint(position, expectedPosition)) {
        return ReportDifference("Position of the node at position : ", rank, expectedPosition, position);
      }
    }
    return true;
  }

  bool AreElementsEqual() const {
    if (_Result.GetNbElements() != _Reference.GetNbElements()) {
      _Out << "Not the same number of elements. Ref : " << _Reference.GetNbElements()
           << " | result : " << _Result.GetNbElements() << "\n";
      return false;
    }
    // Values are compared only if both models store them. If just one does, the return at the end
    // of this method makes the models unequal.
    const bool haveDensities = _Result.HasElementDensities() && _Reference.HasElementDensities();
    ZEORawCollint nodes, expectedNodes;
    for (int rank = 1; rank <= _Result.GetNbElements(); ++rank) {
      const int id = _Result.GetElementNodes(rank, nodes), expected = _Reference.GetElementNodes(rank, expectedNodes);
      if (id != expected || nodes.Size() != expectedNodes.Size()) {
        return ReportDifference("Id of the element at position : ", rank, expected, id);
      }
      // The sizes are equal here, so both iterators reach their ends together and `other` can be
      // read whenever `own` can. For nodes 4 7 9 against 4 8 9, `own` is at offset 1 and the
      // message names node 2.
      const auto [own, other] = std::ranges::mismatch(nodes, expectedNodes);
      if (own != nodes.end()) {
        _Out << "Node " << static_cast<int>(own - nodes.begin()) + 1 << " of elem " << rank
             << " is not matching the reference\n   Ref : " << *other << " | in result : " << *own << "\n";
        return false;
      }
      float density = 0.0f, expectedDensity = 0.0f;
      _Result.GetElementId(rank, &density);
      _Reference.GetElementId(rank, &expectedDensity);
      if (haveDensities && density != expectedDensity) {
        return ReportDifference("Density of the element at position : ", rank, expectedDensity, density);
      }
    }
    return _Result.HasElementDensities() == _Reference.HasElementDensities();
  }

  // Compares the tags of one kind, and the one or two lists to which each tag leads.
  template <class GetTags, class GetLinks>
  bool AreTagsEqual(const char* kindOfTags, const char* kindOfLinks, GetTags getTags, GetLinks getLinks) const {
    ZEORawCollint tags, expected;
    getTags(_Result, tags);
    getTags(_Reference, expected);
    if (!IsSameSet(tags, expected)) {
      _Out << "Not the same list of " << kindOfTags << " tags.\n";
      return false;
    }
    for (const int tag : tags) {
      ZEORawCollint ids, numbers, expectedIds, expectedNumbers;
      // The order matters: the lists are compared only after both models have filled them. A
      // failed call on either side counts as a difference. For kinds with a single list, `numbers`
      // stays empty on both sides and so compares equal.
      if (getLinks(_Result, tag, ids, numbers) == S_OK &&
          getLinks(_Reference, tag, expectedIds, expectedNumbers) == S_OK && IsSameSet(ids, expectedIds) &&
          IsSameSet(numbers, expectedNumbers)) {
        continue;
      }
      _Out << "Not the same list of " << kindOfLinks << " linked to tag " << tag << "\n";
      return false;
    }
    return true;
  }

 private:
  template <class T>
  bool ReportDifference(const char* what, int rank, const T& expected, const T& found) const {
    // Returns false so that callers can report and leave in one statement. Both values must have
    // the same type, because `T` is deduced from each of them.
    _Out << what << rank << " is not matching the reference\n   Ref : " << expected << " | in result : " << found
         << "\n";
    return false;
  }

  const ZEOKVXOrmModel &_Result, &_Reference;
  ZEOKVXOutput& _Out;
};

}  // namespace

bool ZEOQDPolyORMCompareModels(const ZEOKVXOrmModel& result, const ZEOKVXOrmModel& reference, ZEOKVXOutput& out) {
  using Model = const ZEOKVXOrmModel&;
  using List = ZEORawCollint&;
  if (result.GetDimension() != reference.GetDimension()) return false;
  const Comparison comparison(result, reference, out);
  // Bodies have nothing linked to their tags here: their second function returns S_OK and leaves
  // the lists empty, so only the tags themselves are compared.
  return comparison.AreNodesEqual() && comparison.AreElementsEqual() &&
         comparison.AreTagsEqual(
             "bodies", "", [](Model model, List tags) { model.GetBodyTags(tags); },
             [](Model, int, List, List) { return S_OK; }) &&
         comparison.AreTagsEqual(
             "element", "elements", [](Model model, List tags) { model.GetElementTags(tags); },
             [](Model model, int tag, List ids, List) { return model.GetElementsOfTag(tag, ids); }) &&
         comparison.AreTagsEqual(
             "node", "nodes", [](Model model, List tags) { model.GetNodeTags(tags); },
             [](Model model, int tag, List ids, List) { return model.GetNodesOfTag(tag, ids); }) &&
         comparison.AreTagsEqual(
             "bar", "bars", [](Model model, List tags) { model.GetBarTags(tags); },
             [](Model model, int tag, List ids, List bars) { return model.GetBarsOfTag(tag, ids, bars); }) &&
         comparison.AreTagsEqual(
             "facet", "facets", [](Model model, List tags) { model.GetFacetTags(tags); },
             [](Model model, int tag, List ids, List facets) { return model.GetFacetsOfTag(tag, ids, facets); });
}
