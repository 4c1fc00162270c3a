#pragma once

#include <memory>

#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

// What a check found out, and the operator that made it, which can heal the body.
struct ZEOQDPolyTessBodyTopExt::Check {
  Check(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : cleaner(topData,
                [&](ZEOTopData* own) { return ZEOCreatePolyBodyCheckerCleanerTopOper(&factory, own, &body); }) {}
  Check(const Check&) = delete;
  Check& operator=(const Check&) = delete;
  ~Check() { ZEOQDPolyAnomaly::ReleaseList(anomalies); }

  bool IsValid() const { return anomalies.Size() == 0; }

  ZEOQDPolySubOperator<ZEOQDPolyBodyCheckerCleanerTopOper> cleaner;
  ZEOBody* rebuilt = nullptr;  // The body with new domains, when only these were wrong.
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  std::vector<FacePair> crossingFaces;  // Of the source.
  bool isSourceValid = true;
};

// What lives as long as one run.
struct ZEOQDPolyTessBodyTopExt::Work {
  // Makes a body of this run the one that is worked on.
  void Replace(ZEOBody* body) { _WorkingBody = _BodiesToRemove.Add(body); }
  Check& GetCheck() const { return *_chkclnope[_ChkIndex]; }

  ZEOQDPolyWorkingObjects _BodiesToRemove;  // All that the run made; the result is released in the end.
  ZEOBody* _WorkingBody = nullptr;

  // The checks of the first body and of the one that was meshed again, and which of them is that of the working body.
  std::unique_ptr<Check> _chkclnope[2];
  int _ChkIndex = 0;
  bool _Healed = false;

  ZEORef<ZEOKVXJournalList> _DuplicateJournal;  // For traces only.
  ZEORef<ZEOKVXJournalList> _HealingCellTrackerJournal;
};
