#include <algorithm>

#include "ArrangementCore.h"
#include "Meetings.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoServicesHelper.h"

// Points that were rounded, moved or joined can only have brought elements of the band across each other: all others
// are the operands' own, and far apart.
bool ZEOPolyArrangement::Core::HasCrossings() const {
  const Arrangement::Band& band = mesh->band;
  Checks::Elements elements;
  for (const Arrangement::Element& element : band.element) {
    if (element.vertex[0] < 0) continue;
    std::array<int, 3>& vertex = elements.vertex.emplace_back(element.vertex);
    for (int& v : vertex)
      if (v >= 0) v = band.Find(v);
  }
  std::partition(elements.vertex.begin(), elements.vertex.end(), [](const auto& vertex) { return vertex[2] >= 0; });
  elements.first = {0, static_cast<int>(elements.vertex.size())};
  for (int v = 0; v < band.GetNbVertices(); ++v) elements.position.push_back(mesh->GetPosition(mesh->GetBandVertex(v)));
  std::vector<Checks::Meeting> meetings;
  return !Checks::FindMeetings(elements, options.GetQDTolerance(), Checks::Search::Crossings, meetings) ||
         !meetings.empty();
}

void ZEOPolyArrangement::Core::Certify(ZEOPolyBody& result) const {
  ZEOPolyBodyGeoServicesHelper helper;
  const auto isChecked = [&](const auto& own) { return helper.GetCertificate(own->body.Get()) == Poly::eOriginReady; };
  // An operand may cross itself anywhere. To look at those that nobody checked is worth it when they are smaller.
  int nbUnchecked = 0, nbTriangles = 0;
  for (const auto& own : operand)
    if (!isChecked(own)) nbUnchecked += own->flat.nbTriangles;
  for (int i = 1; i <= result.GetNbFaces(); ++i)
    nbTriangles += result.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  if (nbUnchecked > nbTriangles) return;
  ZEOSoftwareConfiguration* configuration = options.GetSoftwareConfiguration();
  const ZEOTolerance& tolerance = options.GetQDTolerance();
  for (const auto& own : operand)
    if (ZEOPolyIsZEOBodyReady(own->body.Get(), tolerance, 0, configuration, nullptr) != S_OK) return;

  if (!_hasCrossings) _hasCrossings = HasCrossings();
  if (!*_hasCrossings)
    helper.UpdateOrPutCertificate(&result, configuration, Poly::eOriginReady, tolerance.GetScaleCategory());
}
