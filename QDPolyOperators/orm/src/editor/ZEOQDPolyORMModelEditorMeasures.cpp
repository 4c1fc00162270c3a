/*
 * Measures the part of a mesh whose density reaches an iso-value, as a volume or as an area, and
 * searches for the iso-value that gives a wanted measure. The extension's methods do the computing
 * on the mesh under edition. The operator's methods further down set their outputs to zero, pass
 * the input to Begin, which records it and supplies the mesh, and only then ask the extension. The
 * searches call the extension's measurements directly, so a whole search counts as one recorded
 * input. Node densities are read as they stand; nothing here computes them.
 */
#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyORMModelEditorCalls.h"
#include "orm/src/OrmTraces.h"

// Volumes and areas at an iso-value, and the iso-value for a volume or an area.

namespace {

// Elements that are full at any iso-value: frozen ones, and those of volumes that aren't optimised.
class FullElements {
 public:
  // Without a list, only frozen elements are full. With an empty list, so are all elements whose
  // tag isn't 0.
  explicit FullElements(const ZEORawCollint* tagsToOptimize) : _HasTags(tagsToOptimize != nullptr) {
    if (!tagsToOptimize) return;
    for (const int tag : *tagsToOptimize) _TagsToOptimize.Insert(tag);
  }
  // Elements with tag 0 follow the iso-value even if the list doesn't name them. With the list
  // {5}, elements tagged 5 or 0 are cut at the iso-value, while those tagged 7 count whole.
  bool Contain(const ZEOQDPolyORMElement& element) const {
    return element.IsFrozen() || (_HasTags && element.GetTag() != 0 && !_TagsToOptimize.Contains(element.GetTag()));
  }

 private:
  ZEOHTable_D _TagsToOptimize;
  // Tells an empty list from a missing one, as the table is empty in both cases.
  bool _HasTags;
};

// Returns the area in which the density, linear between the nodes, is at least the iso-value.
double GetAreaAbove(const ZEOQDPolyORMElement& triangle, double iso) {
  // The cut-off corner is a smaller triangle, whose share of the area is the product of the cut
  // fractions of its two sides. Densities 1, 0, 0 at 0.5 leave corner 0 alone above: 0.5 * 0.5
  // gives a quarter of the area. With 0, 1, 1 the corner is alone below, and the result is 1 -
  // 0.25, three quarters.
  const auto nodes = triangle.GetNodes();
  // A node exactly at the iso-value counts as above. The search for the corner must use the same
  // test as the count, or it could run past the third node.
  const auto isAbove = [&](const ZEOQDPolyORMNode* node) { return node->GetDensity() >= iso; };
  const std::ptrdiff_t nbAbove = std::ranges::count_if(nodes, isAbove);
  // With all nodes on one side nothing is cut, and there would be no lone corner to find below.
  if (nbAbove == 0 || nbAbove == 3) return nbAbove == 0 ? 0.0 : triangle.GetMeasure();
  // The iso-value cuts off the corner that is alone on its side.
  int corner = 0;
  while (isAbove(nodes[corner]) != (nbAbove == 1)) ++corner;
  double part = 1.0;
  for (const int other : {(corner + 1) % 3, (corner + 2) % 3}) {
    const double density = nodes[corner]->GetDensity();
    // The divisor can't be zero: the corner and the other node lie on different sides of the
    // iso-value, so their densities differ.
    part *= (iso - density) / (nodes[other]->GetDensity() - density);
  }
  return triangle.GetMeasure() * (nbAbove == 1 ? part : 1.0 - part);
}

// Finds the iso-value for a measure by bisection between 0 and 1, with nine measurements. Set `falls` if the measure
// falls when the iso-value rises.
template <class Measure>
HRESULT FindIsoValue(double aimed, bool falls, const char* current, const char* aim, Measure measure, double& iso,
                     double& reached) {
  // The wanted iso-value is kept between low and high. If it is 0.3, the measurements are at 0.5,
  // 0.25, 0.375, 0.3125, 0.28125 and so on. The first one and the eight of the loop make nine,
  // after which the iso-value is at most 1/512 off, provided that the measure only rises or only
  // falls.
  double low = 0.0, high = 1.0;
  iso = 0.5;
  HRESULT result = measure(iso, reached);
  // A failed measurement ends the search, and its code is returned.
  for (int counter = 1; counter < 9 && result >= 0; ++counter) {
    if (IsDebugging()) {
      Trace() << "CurIdDicho = " << counter << "   CurIsoValue = " << iso << current << reached << aim << aimed << "\n";
    }
    ((reached > aimed) == falls ? low : high) = iso;
    // The new middle is measured at once, so that iso and reached belong together when the loop
    // ends. The bounds 0 and 1 themselves are not measured.
    iso = (low + high) / 2.0;
    result = measure(iso, reached);
  }
  return result;
}

}  // namespace

// Areas need dimension 2 and volumes dimension 3. Hybrid elements have to be converted first;
// GetAreaAbove, for one, relies on elements with three nodes.
bool ZEOQDPolyORMModelEditorGeoExt::IsMeasurable(int dimension) const {
  return _Edition.mesh && _Edition.mesh->GetDimension() == dimension && !_Edition.mesh->HasHybridElements();
}

// On a failure at an element, volume holds only the sum of those before it, so it may be used only
// after a success.
HRESULT ZEOQDPolyORMModelEditorGeoExt::ComputeVolumeAtIsoValue(double iso, const ZEORawCollint* tags,
                                                               double& volume) const {
  volume = 0.0;
  // The range test is written as a negation so that a NaN is refused too.
  if (!(iso >= 0.0 && iso <= 1.0) || !IsMeasurable(3)) return E_FAIL;
  const FullElements full(tags);
  const double smallNumber = _PolyFactory.GetTolerance().EpsgForRelativeTest();
  for (const ZEOQDPolyORMElement* element : _Edition.mesh->GetElements()) {
    double part = 0.0;
    // Full elements are measured at 0 instead of the iso-value, so that their share stays the same
    // while a search moves the iso-value.
    if (element->ComputeVolumeAtIsoValue(full.Contain(*element) ? 0.0 : iso, smallNumber, part) < 0) return E_FAIL;
    volume += part;
  }
  return S_OK;
}

// The lowest volume takes the elements whose nodes all have at least density 1, the highest those
// with a node above 0.001; full elements count in both. An element of volume 2 with densities of 1
// throughout and one of volume 3 with densities from 0 to 0.5 give the bounds 2 and 5.
HRESULT ZEOQDPolyORMModelEditorGeoExt::GetLowerAndUpperBoundOfVolume(const ZEORawCollint* tags, double& lowest,
                                                                     double& highest) const {
  lowest = highest = 0.0;
  if (!IsMeasurable(3)) return E_FAIL;
  const FullElements full(tags);
  for (const ZEOQDPolyORMElement* element : _Edition.mesh->GetElements()) {
    const bool isFull = full.Contain(*element);
    const double volume = element->GetMeasure();
    const auto getDensity = [](const ZEOQDPolyORMNode* node) { return node->GetDensity(); };
    // The nodes are pointers and the results are iterators to them, hence the double access below.
    const auto [least, greatest] = std::ranges::minmax_element(element->GetNodes(), {}, getDensity);
    if (isFull || (*least)->GetDensity() >= 1.0f) lowest += volume;
    if (isFull || (*greatest)->GetDensity() > 0.001f) highest += volume;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoExt::ComputeIsoValueForAimedVolume(double aimed, const ZEORawCollint* tags,
                                                                     double& iso, double& reached) const {
  iso = reached = 0.0;
  double lowest, highest;
  // Fails without a usable mesh, so the measurements of the search find one.
  if (GetLowerAndUpperBoundOfVolume(tags, lowest, highest) < 0) return E_FAIL;
  if (IsDebugging()) Trace() << "Min volume = " << lowest << "  |  Max volume = " << highest << "\n";
  // An aimed volume equal to a bound needs no search either. With bounds 2 and 5, aiming at 6
  // gives the iso-value 0 and the volume 5, and aiming at 2 gives 1 and 2.
  const bool isTooLow = lowest >= aimed;
  if (isTooLow || aimed >= highest) {
    iso = isTooLow ? 1.0 : 0.0;
    reached = isTooLow ? lowest : highest;
    Trace() << "WARNING : Impossible to find an isoValue that lead to the volume " << aimed << " it is "
            << (isTooLow ? "below or equal to the minimum volume : " : "above or equal to the maximum volume : ")
            << reached << "\n";
    // S_FALSE tells the caller that the nearest end was taken and the search left out.
    return S_FALSE;
  }
  const auto measure = [&](double at, double& volume) { return ComputeVolumeAtIsoValue(at, tags, volume); };
  // The volume falls as the iso-value rises, hence true.
  const HRESULT result = FindIsoValue(aimed, true, "  |  curVol = ", "  |  Aimed vol = ", measure, iso, reached);
  if (IsDebugging()) {
    Trace() << "NbDichotomie used = 9  |  curVol = " << reached << "  |  Aimed vol = " << aimed << "\n";
  }
  return result;
}

// A frozen element counts whole on either side. A triangle of area 4 with 1 above the iso-value
// adds 1 or 3, depending on the side asked for, but 4 in both cases if it is frozen.
HRESULT ZEOQDPolyORMModelEditorGeoExt::ComputeAreaAtIsoValue(double iso, bool above, double& area) const {
  area = 0.0;
  if (!IsMeasurable(2)) return E_FAIL;
  for (const ZEOQDPolyORMElement* element : _Edition.mesh->GetElements()) {
    // At 0, everything lies above the iso-value, and at 1 nothing.
    const double whole = element->GetMeasure();
    // Without the case for 1, a triangle with density 1 at all nodes would count as above, since
    // GetAreaAbove includes equal densities. ComputeIsoValueForAimedArea takes its extreme areas
    // from these two ends.
    const double partAbove = iso == 0.0 ? whole : iso == 1.0 ? 0.0 : GetAreaAbove(*element, iso);
    area += element->IsFrozen() ? whole : above ? partAbove : whole - partAbove;
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMModelEditorGeoExt::ComputeIsoValueForAimedArea(double aimed, bool above, double& iso,
                                                                   double& reached) const {
  iso = reached = 0.0;
  double lowest, highest;
  // The area above is smallest at 1 and the area below at 0, so the ends swap with the side.
  if (ComputeAreaAtIsoValue(above ? 1.0 : 0.0, above, lowest) < 0) return E_FAIL;
  // The code needn't be checked again, because this measurement fails only for an unsuitable mesh,
  // which the previous line has ruled out.
  ComputeAreaAtIsoValue(above ? 0.0 : 1.0, above, highest);
  // Unlike the volume search, this one fails outside the bounds. An area equal to a bound is
  // searched for, though the iso-value then gets no nearer to the end than 1/512.
  if (lowest > aimed || aimed > highest) {
    Trace() << "ERROR : the aimed area is below the minimal area or above the maximal.\n     MinArea = " << lowest
            << "   |   MaxArea = " << highest << "\n";
    return E_FAIL;
  }
  const auto measure = [&](double at, double& area) { return ComputeAreaAtIsoValue(at, above, area); };
  // The area above falls when the iso-value rises and the area below grows, so the side also
  // serves as the direction of the search.
  const HRESULT result = FindIsoValue(aimed, above, "  |  curArea = ", "  |  Aimed area = ", measure, iso, reached);
  if (IsDebugging()) {
    Trace() << "IsoValue to reach the area " << aimed << "  is " << iso << " and allowed to reach : " << reached
            << "\n";
  }
  return result;
}

// ---------------------------------------------------------------------------------------------------------------------
// The calls

using namespace ORMModelEditor;

namespace {

// Returns nothing if there is no list.
std::optional<ZEORawCollint> GetTags(const ZEOListPtrZEOCell* cells) {
  // A null list means that no choice was made, which is different from an empty list.
  if (!cells) return {};
  ZEORawCollint tags;
  for (const ZEOCell* cell : *cells) {
    // Null cells are skipped. A list with nothing else still counts as a list, an empty one.
    if (cell) tags.Append(cell->GetTag());
  }
  return tags;
}
// The pointer leads into the optional, so it is valid only as long as that lives.
const ZEORawCollint* GetPointer(const std::optional<ZEORawCollint>& tags) { return tags ? &*tags : nullptr; }

// Records a measure that may depend on a list of volumes.
Mesh* Begin(Extension& extension, int type, double value, const std::optional<ZEORawCollint>& tags) {
  // The list is stored empty whether it was empty or missing; flag 0 keeps the difference for the
  // replay.
  return extension.Begin(
      {.type = type, .real = value, .list = tags.value_or(ZEORawCollint()), .flags = {tags.has_value()}});
}

HRESULT MeasureVolume(Extension& extension, double iso, const std::optional<ZEORawCollint>& tags, double& volume) {
  volume = 0.0;
  // Begin has to come before the measurement, which works on the mesh that it supplies.
  if (!Begin(extension, Input::ComputeVolumeAtIsoValue, iso, tags)) return E_FAIL;
  return extension.ComputeVolumeAtIsoValue(iso, GetPointer(tags), volume);
}
HRESULT MeasureBounds(Extension& extension, const std::optional<ZEORawCollint>& tags, double& lowest, double& highest) {
  lowest = highest = 0.0;
  // The bounds depend on no iso-value, so 0 is recorded in its place.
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

// Together the two sums give a mean density: volumes 2 and 3 with densities 0.5 and 1 result in 4
// and 5, so 0.8. The second sum is optional and may be null.
HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes) {
  result = 0.0;
  if (sumOfVolumes) *sumOfVolumes = 0.0;
  return OnMesh(
      GetExtension().Begin({.type = Input::ComputeSumVolumePonderatedByDensity, .flags = {sumOfVolumes != nullptr}}),
      [&](Mesh& mesh) {
        for (const Element* element : mesh.GetElements()) {
          // Frozen elements are left out of both sums, or a mean made from them would mix in parts
          // that aren't optimised.
          if (element->IsFrozen()) continue;
          const double size = element->GetMeasure();
          if (sumOfVolumes) *sumOfVolumes += size;
          // Without element densities the result stays 0, but the volumes are still summed.
          if (mesh.HasElementDensities()) result += element->GetDensity() * size;
        }
        return S_OK;
      });
}

HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeVolumeAtIsoValue(double iso, double& volume,
                                                                ZEORawCollint tagsToOptimize) {
  // Turned into an optional, the list always counts as given, even when it is empty.
  return MeasureVolume(GetExtension(), iso, tagsToOptimize, volume);
}
HRESULT ZEOQDPolyORMModelEditorGeoOper::ComputeVolumeAtIsoValue(double iso, double& volume,
                                                                const ZEOListPtrZEOCell* volumesToOptimize) {
  // Here a null list leads to the measurement without tags, in which only frozen elements are
  // full.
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
  // The side is recorded as a bool, so each value other than 0 is replayed as 1.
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
