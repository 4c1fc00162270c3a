#include "public/ZEOQDPolyBodyChecker.h"

#include "QDPolyBodyServices/ZEOQDPolyBodyCheckerExt.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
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
  ZEOQDPolyAnomaly::AddRefList(errors);
}
void ZEOQDPolyBodyChecker::GetWarnings(ZEOListPtrZEOQDPolyAnomaly& warnings) const {
  warnings = GetExtension().GetWarnings();
  ZEOQDPolyAnomaly::AddRefList(warnings);
}
void ZEOQDPolyBodyChecker::GetNbAnomalies(int& nbErrors, int& nbWarnings) const {
  nbErrors = GetExtension().GetErrors().Size();
  nbWarnings = GetExtension().GetWarnings().Size();
}

ZEOQDPolyBodyChecker* ZEOCreateQDPolyBodyChecker(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                                 ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<ZEOQDPolyBodyChecker>(factory, configuration, *body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyChecker(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 8);
  ZEOQDPolyBodyCheckerExt::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  inputs.body = loader.GetScaled(inputs.body);
  inputs.geoPolyBody = loader.GetScaled(inputs.geoPolyBody);
  ZEOQDPolyBodyChecker* checker =
      ZEOCreateQDPolyBodyChecker(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(), inputs.body);
  if (checker) {
    auto& own = static_cast<ZEOQDPolyBodyCheckerExt&>(checker->GetPolyOperExtension()).GetInputs();
    if (inputs.compareMode == 0) inputs.compareMode = own.compareMode;
    own = inputs;
  }
  return loader.Finish(checker);
}
