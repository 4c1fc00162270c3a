#include <algorithm>

#include "ArrangementCore.h"
#include "Meetings.h"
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

// Of operands that were checked. Others may cross themselves anywhere.
void ZEOPolyArrangement::Core::Certify(ZEOPolyBody& result) const {
  ZEOPolyBodyGeoServicesHelper helper;
  for (const auto& own : operand)
    if (helper.GetCertificate(own->body.Get()) != Poly::eOriginReady) return;
  if (!_hasCrossings) _hasCrossings = HasCrossings();
  if (*_hasCrossings) return;
  helper.UpdateOrPutCertificate(&result, options.GetSoftwareConfiguration(), Poly::eOriginReady,
                                options.GetQDTolerance().GetScaleCategory());
}
