#pragma once

#include <memory>

#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyCheckerCleanerTopOper.h"

// What a check found, and the operator that made it, which can also heal the body.
struct ZEOQDPolyTessBodyTopExt::Check {
  Check(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : cleaner(topData,
                [&](ZEOTopData* data) { return ZEOCreatePolyBodyCheckerCleanerTopOper(&factory, data, &body); }) {}
  Check(const Check&) = delete;
  Check& operator=(const Check&) = delete;
  ~Check() { ZEOQDPolyAnomaly::ReleaseList(anomalies); }

  bool IsValid() const { return anomalies.Size() == 0; }

  ZEOQDPolySubOperator<ZEOQDPolyBodyCheckerCleanerTopOper> cleaner;
  ZEOBody* rebuilt = nullptr;  // the body with new domains, if only these were wrong
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  std::vector<FacePair> crossingFaces;  // faces of the source
  bool isSourceValid = true;
};

// The data of one run.
struct ZEOQDPolyTessBodyTopExt::Work {
  // Makes a body of this run the working body.
  void Replace(ZEOBody* body) { _WorkingBody = _BodiesToRemove.Add(body); }
  Check& GetCheck() const { return *_chkclnope[_ChkIndex]; }

  ZEOQDPolyWorkingObjects _BodiesToRemove;  // all bodies of the run; the result is released in the end
  ZEOBody* _WorkingBody = nullptr;

  // The checks of the first body and of the one that was meshed again, and the index of the working body's check.
  std::unique_ptr<Check> _chkclnope[2];
  int _ChkIndex = 0;
  bool _Healed = false;

  ZEORef<ZEOKVXJournalList> _DuplicateJournal;  // for traces only
  ZEORef<ZEOKVXJournalList> _HealingCellTrackerJournal;
};
