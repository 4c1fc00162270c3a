#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

using Ext = ZEOQDPolyVolumeStepsTopExt;

int Ext::RunOperator() {
  Clear();
  try {
    const int code = RunSteps();
    _Working.RemoveAll();
    return code;
  } catch (...) {
    _Working.RemoveAll();
    throw;
  }
}

ZEOTopData Ext::MakeReportingTopData() const {
  return ZEOTopData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
}

HRESULT Ext::TryStep(ZEOQDPolySubOperatorBase& step, double start, double end, int keptError) {
  const HRESULT code = TrySubOperator(step, start, end);
  ZEORef<ZEOError> error(step.TakeError());
  if (error && keptError != 0 && error->GetId() == keptError) {
    SetPendingError(error.Detach());
  } else {
    ZEOQDPolyRemoveLocations(error.Get());
  }
  return code;
}

ZEOBody* Ext::ComputeBoundary(ZEOBody& body, ZEODomain* domain) {
  ZEOQDPolySubOperator compute(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &body, domain, nullptr, ZEOPropagateNone);
  });
  return TryStep(compute, 50.0, 50.0) == S_OK ? compute.TakeResult() : nullptr;
}
