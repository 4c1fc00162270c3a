#include "QDPolyAdvancedBool/ZEOQDPolyVolumeStepsTopExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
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
  if (error && error->GetId() == keptError) {
    SetPendingError(error.Detach());
  } else {
    RemoveLocations(error.Get());
  }
  return code;
}

// Some errors show their place by bodies that were made for it. These go with the error.
void Ext::RemoveLocations(const ZEOError* dropped) {
  constexpr int First = 9216, Last = 9218;
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(dropped);
  if (!error || error->GetId() < First || error->GetId() > Last) return;
  for (const ZEOKVXDiagnosis* diagnosis : error->GetDiagnosisList()) {
    ZEOListPtrZEOBody bodies, second;
    diagnosis->GetLocation(bodies, second);
    bodies.Append(second);
    for (ZEOBody* body : bodies) _PolyFactory.Remove(body);
  }
}

ZEOBody* Ext::ComputeBoundary(ZEOBody& body, ZEODomain* domain) {
  ZEOQDPolySubOperator compute(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &body, domain, nullptr, ZEOPropagateNone);
  });
  return TryStep(compute, 50.0, 50.0) == S_OK ? compute.TakeResult() : nullptr;
}
