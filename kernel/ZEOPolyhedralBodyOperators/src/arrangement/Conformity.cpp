#include <algorithm>

#include "ArrangementCore.h"
#include "Crossings.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"

// Whether an element lies within the triangles of its operands as these are: nothing but the exact cut has divided it.
bool ZEOPolyArrangement::Core::IsInOwnPlace(const Arrangement::Element& element) const {
  const Arrangement::Band& band = mesh->band;
  const auto& plane = band.plane[element.plane];
  return std::ranges::all_of(band.sources[element.sources], [&](const Arrangement::SourceTriangle& source) {
    return std::ranges::all_of(flat[source.operand].corner[source.triangle], [&](int vertex) {
      if (vertex < 0) return true;
      const int own = mesh->selection.bandVertex[mesh->selection.vertexOffset[source.operand] + vertex];
      return std::ranges::count(plane, band.beforeCut[own]) > 0 && mesh->IsInPlace(source.operand, vertex);
    });
  });
}

// Only elements that were bent or whose corners moved can have come across others: all the rest are the operands' own,
// and were found not to meet, or pieces of these, which the cut leaves no crossings but for rounding.
bool ZEOPolyArrangement::Core::HasCrossings(const std::vector<bool>& isKept) const {
  using namespace Arrangement;
  const Band& band = mesh->band;
  const bool mayBeBent = _isBent || 1000 * band.grid.GetStep() > options.GetQDTolerance().GetResolution();
  const RawVector<int> kept = Select(band.element.size(), LongBlock, [&](int i) {
    return band.element[i].GetNbCorners() < 3 || isKept[band.element[i].sheet];
  });
  const auto suspects = Collect<int>(kept.size(), LongBlock, [&](int i, std::vector<int>& list) {
    const Element& element = band.element[kept[i]];
    const Arrangement::SourceTriangle source = band.sources[element.sources][0];
    const auto hasMoved = [&](int vertex) { return vertex >= 0 && !mesh->IsInPlace(source.operand, vertex); };
    if (element.changed ? mayBeBent || !IsInOwnPlace(element)
                        : std::ranges::any_of(flat[source.operand].corner[source.triangle], hasMoved))
      list.push_back(kept[i]);
  });
  return !FindCrossingElements(*mesh, suspects, kept, options.GetQDTolerance().GetResolution()).empty();
}

bool ZEOPolyArrangement::Core::Certify(ZEOPolyBody& result, const std::vector<bool>& isKept) const {
  if (!_isCut) return true;
  ZEOPolyBodyGeoServicesHelper helper;
  const auto isChecked = [&](const auto& own) { return helper.GetCertificate(own->body.Get()) == Poly::eOriginReady; };
  // An operand may cross itself anywhere. To look at those that nobody checked is worth it when they are smaller.
  int nbUnchecked = 0, nbTriangles = 0;
  for (const auto& own : operand)
    if (!isChecked(own)) nbUnchecked += own->flat.nbTriangles;
  for (int i = 1; i <= result.GetNbFaces(); ++i)
    nbTriangles += result.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  if (nbUnchecked > nbTriangles) return true;
  ZEOSoftwareConfiguration* configuration = options.GetSoftwareConfiguration();
  const ZEOTolerance& tolerance = options.GetQDTolerance();
  for (const auto& own : operand)
    if (ZEOPolyIsZEOBodyReady(own->body.Get(), tolerance, 0, configuration, nullptr) != S_OK) return true;

  if (HasCrossings(isKept)) return ZEOPolyIsZEOBodyReady(&result, tolerance, 0, configuration, nullptr) == S_OK;
  helper.UpdateOrPutCertificate(&result, configuration, Poly::eOriginReady, tolerance.GetScaleCategory());
  return true;
}
