/*
 * Turns the meetings found between the elements of a body into records that name the two cells and
 * the element within each. Run starts by clearing the earlier result, so after E_FAIL the list is
 * empty. S_OK means that nothing meets, S_FALSE that there are meetings.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"

#include "Meetings.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

HRESULT ZEOPolyMeetingFinder::Run(const ZEOPolyBody& body) {
  _meetings.clear();
  const Checks::BodyElements elements = Checks::GetElements(body);
  const Checks::Search search = _withContacts ? Checks::Search::AlsoContacts : Checks::Search::Crossings;
  std::vector<Checks::Meeting> found;
  if (!Checks::FindMeetings(elements, _tolerance, search, found)) return E_FAIL;

  _meetings.reserve(found.size());
  for (const Checks::Meeting& one : found) {
    ZEOPolyMeeting& meeting = _meetings.emplace_back();
    meeting.kind = one.kind;
    meeting.depth = one.depth;
    for (int k = 0; k < 2; ++k) {
      // Elements are numbered through all cells. If a cell starts at 10, element 12 has rank 2 in
      // it.
      const int number = elements.GetCell(one.element[k]), rank = one.element[k] - elements.first[number];
      ZEOPolyCell* cell = meeting.cell[k] = elements.cell[number];
      const ZEOPolyFace* face = cell->CastToFace();
      // A face gives the id of its triangle, an edge a rank from 1 (rank 2 becomes 3), other cells
      // 0.
      meeting.element[k] = face                 ? face->GetSurface()->GetMesh()->GetView().GetTriangleId(rank)
                           : cell->CastToEdge() ? rank + 1
                                                : 0;
    }
  }
  return _meetings.empty() ? S_OK : S_FALSE;
}
