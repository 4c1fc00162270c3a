/*
 * Passes the calls of the body checker on to its extension, which holds the inputs and results. A
 * checker is created for a polyhedral body, given its inputs, run, and then asked for validity,
 * errors and warnings. The load function rebuilds a checker from a recorded stream: it reads the
 * inputs, scales them, creates the checker on the scaled body and then overwrites its inputs with
 * the recorded ones.
 */
#include "public/ZEOQDPolyBodyChecker.h"

#include <utility>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyCheckerExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyBodyChecker)

void ZEOQDPolyBodyChecker::SetCheckLevel(Level level) { GetExtension().GetInputs().level = level; }
void ZEOQDPolyBodyChecker::SetFreezeMode(unsigned char freezeMode) {
  GetExtension().GetInputs().freezeMode = freezeMode;
}
void ZEOQDPolyBodyChecker::SetPolyBody(ZEOPolyBody* polyBody, const ZEOMapOfPtrToPtr* map) {
  GetExtension().SetPolyBody(polyBody, map);
}
void ZEOQDPolyBodyChecker::SetGeoPolyBody(ZEOGeoPolyBody* polyBody, const ZEOMapOfPtrToPtr* map) {
  GetExtension().SetGeoPolyBody(polyBody, map);
}

unsigned char ZEOQDPolyBodyChecker::IsBodyValid() const { return GetExtension().IsBodyValid(); }
ZEOPolyBody* ZEOQDPolyBodyChecker::GetPolyBody() const { return GetExtension().GetPolyBody(); }
void ZEOQDPolyBodyChecker::GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const {
  errors = GetExtension().GetErrors();
  // The caller gets its own reference to each anomaly and has to release the list.
  ZEOQDPolyAnomaly::AddRefList(errors);
}
void ZEOQDPolyBodyChecker::GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const {
  warnings = GetExtension().GetWarnings();
  ZEOQDPolyAnomaly::AddRefList(warnings);
}
// Takes no references, so nothing has to be released after this call.
void ZEOQDPolyBodyChecker::GetNbAnomalies(int& nbErrors, int& nbWarnings) const {
  nbErrors = GetExtension().GetErrors().Size();
  nbWarnings = GetExtension().GetWarnings().Size();
}

ZEOQDPolyBodyChecker* ZEOCreateQDPolyBodyChecker(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                                 ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyBodyChecker>(factory, configuration, *body);
}

namespace {

// Scales the inputs to the size of the replay. A body that cannot be scaled is checked in its recorded size.
void ScaleInputs(ZEOQDPolyGeoLoader& loader, ZEOQDPolyBodyCheckerExt::Inputs& inputs) {
  try {
    // GetScaled runs before the exchange assigns anything, so if it throws here, the recorded body
    // is still in place.
    const ZEOBody* recorded = std::exchange(inputs.body, loader.GetScaled(inputs.body));
    inputs.geoPolyBody = loader.GetScaled(inputs.geoPolyBody);
    // The same pointer coming back means that nothing was scaled, so there is no replacement to
    // announce.
    if (inputs.body == recorded) return;
    ZEOKVXOutput::GetOut() << "ZEOLoadPolyBodyChecker"
                           << " Replacing Factory with ScaledFactory\n";
  } catch (ZEOError* error) {
    ZEOError::Flush(error);
    ZEOKVXOutput::GetOut() << "ZEOLoadPolyBodyChecker"
                           << " ScaleError ! Keeping OldFactory\n";
  }
}

}  // namespace

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyChecker(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 8);
  ZEOQDPolyBodyCheckerExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  // Scaling has to come first, because the checker is created on the body that it leaves in the
  // inputs.
  ScaleInputs(loader, inputs);
  ZEOQDPolyBodyChecker* checker =
      ZEOCreateQDPolyBodyChecker(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), inputs.body);
  if (checker) {
    auto& checkerInputs = static_cast<ZEOQDPolyBodyCheckerExt&>(checker->GetPolyOperExtension()).GetInputs();
    // A recorded mode of 0 gives way to the one the new checker starts with. It must be read now,
    // since the next assignment replaces all the checker's inputs.
    if (inputs.compareMode == 0) inputs.compareMode = checkerInputs.compareMode;
    checkerInputs = inputs;
  }
  return loader.Finish(checker);
}
