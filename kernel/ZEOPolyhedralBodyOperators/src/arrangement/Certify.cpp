#include <algorithm>
#include <cmath>

#include "ArrangementCore.h"
#include "Crossings.h"
#include "Directions.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"

namespace {

using namespace Arrangement;

// Returns whether all points lie in a triangle, except for rounding.
bool AreIn(const std::array<Real3, 3>& points, const std::array<Real3, 3>& triangle) {
  const Real3 normal = GetUnit(Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]));
  const bool hasArea = Dot(normal, normal) > 0;
  return hasArea && std::ranges::all_of(points, [&](const Real3& point) {
           bool isIn = std::fabs(Dot(normal, point - triangle[0])) <= Limits::Flat;
           for (int k = 0; k < 3; ++k) {
             const Real3 inwards = Cross(normal, GetUnit(triangle[(k + 1) % 3] - triangle[k]));
             isIn = isIn && Dot(inwards, point - triangle[k]) >= -Limits::Flat;
           }
           return isIn;
         });
}

// Returns whether the triangle of which the cut made the element lies in the triangles of its operands.
bool IsInOwnPlace(const ZEOPolyArrangement::Core& core, const Element& element) {
  const Band& band = core.mesh->band;
  const auto& [a, b, c] = band.plane[element.plane];
  if (c < 0) return false;
  const std::array uncut{band.GetPlace(a), band.GetPlace(b), band.GetPlace(c)};
  return std::ranges::all_of(band.sources[element.sources], [&](const SourceTriangle& source) {
    const auto getCorner = [&](int k) {
      const Operand& operand = core.flat[source.operand];
      return ToReal(band.grid.Round(operand.position[operand.corner[source.triangle][k]]));
    };
    return AreIn(uncut, {getCorner(0), getCorner(1), getCorner(2)});
  });
}

// Returns whether elements of the result pass through each other. Only those that were bent or whose corners were moved
// can do so. All others are elements of the operands, which were found not to meet, or pieces of these, between which
// the cut leaves no crossings except for rounding.
bool HasCrossings(const ZEOPolyArrangement::Core& core, const std::vector<bool>& isKept) {
  const Band& band = core.mesh->band;
  const bool mayBeBent = Limits::Bent * band.grid.GetStep() > core.options.GetQDTolerance().GetResolution();
  std::vector<unsigned char> isBent(core.regions.isBent.size());  // by vertex that is left after straightening
  for (std::size_t vertex = 0; vertex < isBent.size(); ++vertex)
    if (core.regions.isBent[vertex]) isBent[band.Find(static_cast<int>(vertex))] = 1;
  const auto isBentAt = [&](int vertex) { return vertex >= 0 && isBent[vertex]; };
  const RawVector<int> kept = Select(band.element.size(), LongBlock, [&](int i) {
    return band.element[i].GetNbCorners() < 3 || isKept[band.element[i].sheet];
  });
  const auto suspects = Collect<int>(kept.size(), LongBlock, [&](int i, std::vector<int>& list) {
    const Element& element = band.element[kept[i]];
    const SourceTriangle source = band.sources[element.sources][0];
    const auto hasMoved = [&](int vertex) { return vertex >= 0 && !core.mesh->IsInPlace(source.operand, vertex); };
    if (!isBent.empty() && std::ranges::any_of(element.vertex, isBentAt)) return list.push_back(kept[i]);
    if (element.changed ? mayBeBent || !IsInOwnPlace(core, element)
                        : std::ranges::any_of(core.flat[source.operand].corner[source.triangle], hasMoved))
      list.push_back(kept[i]);
  });
  return !FindCrossingElements(*core.mesh, suspects, kept, core.options.GetQDTolerance().GetResolution()).empty();
}

}  // namespace

bool ZEOPolyArrangement::Core::Certify(ZEOPolyBody& result, const std::vector<bool>& isKept) const {
  if (!_isCut) return true;
  ZEOPolyBodyGeoServicesHelper helper;
  const auto isChecked = [&](const auto& input) {
    return helper.GetCertificate(input->body.Get()) == Poly::eOriginReady;
  };
  // An operand may intersect itself anywhere. Checking those that nobody has checked is only worth it if they are
  // smaller than the result.
  int nbUnchecked = 0, nbTriangles = 0;
  for (const auto& input : operand)
    if (!isChecked(input)) nbUnchecked += input->flat.nbTriangles;
  for (int i = 1; i <= result.GetNbFaces(); ++i)
    nbTriangles += result.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  // A part is checked in any case: nothing else can do that for an open result.
  if (nbUnchecked > nbTriangles && !HasParts()) return true;
  ZEOSoftwareConfiguration* configuration = options.GetSoftwareConfiguration();
  const ZEOTolerance& tolerance = options.GetQDTolerance();
  // In parts, each face alone shows where matter is, so all faces have to be right.
  for (const auto& input : operand)
    if (ZEOPolyIsZEOBodyReady(input->body.Get(), tolerance, 0, configuration, nullptr) != S_OK) return !HasParts();

  if (HasCrossings(*this, isKept)) return ZEOPolyIsZEOBodyReady(&result, tolerance, 0, configuration, nullptr) == S_OK;
  helper.UpdateOrPutCertificate(&result, configuration, Poly::eOriginReady, tolerance.GetScaleCategory());
  return true;
}
