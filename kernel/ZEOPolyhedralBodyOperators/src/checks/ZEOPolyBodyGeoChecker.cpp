/*
 * Finds the places where a body meets itself and reports those between two faces to the registered
 * observers. The result is S_FALSE if there is such a place, S_OK if not, and E_FAIL if the search
 * fails or an observer stops it.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"

#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"

ZEOPolyBodyGeoChecker::ZEOPolyBodyGeoChecker() = default;
ZEOPolyBodyGeoChecker::~ZEOPolyBodyGeoChecker() = default;

void ZEOPolyBodyGeoChecker::RegisterObserver(ZEOPolyBodyGeoCheckerObserver* observer) {
  if (observer) _observers.push_back(ZEORef<ZEOPolyBodyGeoCheckerObserver>::Share(observer));
}

void ZEOPolyBodyGeoChecker::UnregisterObserver(ZEOPolyBodyGeoCheckerObserver* observer) {
  std::erase_if(_observers, [observer](const auto& known) { return known.Get() == observer; });
}

HRESULT ZEOPolyBodyGeoChecker::FullCheck(ZEOPolyBody* body, double, const ZEOTolerance& tolerance) {
  const auto goesOn = [this](double percent) {
    bool all = true;
    // No short circuit here: every observer hears of the progress, even after another one has
    // asked to stop.
    for (const auto& observer : _observers) all &= observer->Progress(percent) == 1;
    return all;
  };
  if (!body || !goesOn(0)) return E_FAIL;
  ZEOPolyMeetingFinder finder(tolerance);
  if (finder.Run(*body) < 0 || !goesOn(100)) return E_FAIL;

  HRESULT result = S_OK;
  for (const ZEOPolyMeeting& meeting : finder.GetMeetings()) {
    ZEOPolyFace *one = meeting.cell[0]->CastToFace(), *two = meeting.cell[1]->CastToFace();
    // Meetings that involve an edge or a vertex are neither reported nor counted in the result.
    if (!one || !two) continue;
    result = S_FALSE;
    for (const auto& observer : _observers) observer->AddIntersection(one, meeting.element[0], two, meeting.element[1]);
  }
  return result;
}
