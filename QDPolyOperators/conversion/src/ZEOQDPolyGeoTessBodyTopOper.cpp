#include "public/ZEOQDPolyGeoTessBodyTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyGeoTessBodyTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyGeoTessBodyTopOper)

using Oper = ZEOQDPolyGeoTessBodyTopOper;

void Oper::SetAccuracyLevel(ZEOQDTessAccuracyLevel level) { GetExtension().SetAccuracyLevel(level); }
void Oper::SetSag(double sag) { GetExtension().GetOptions()._InputSAG.Set(sag); }
void Oper::SetMaxStep(double maxStep) { GetExtension().GetOptions()._MaxStep.Set(maxStep); }
void Oper::SetMaxAngle(double maxAngle) { GetExtension().GetOptions()._MaxAngle.Set(maxAngle); }
void Oper::EnableCanonicityTransfer() { GetExtension().EnableCanonicityTransfer(); }
void Oper::AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) {
  GetExtension().AddListOfSpecFaces(faces, sag, angle, step);
}
void Oper::EnableHealingVolumeFilter(unsigned char enable) { GetExtension().EnableHealingVolumeFilter(enable); }

ZEOGeoPolyBody* Oper::GetGeoPolyBody() { return GetExtension().GetGeoPolyBody(); }
HRESULT Oper::GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) {
  return GetExtension().GetImage(cell, images, sameDimension);
}
HRESULT Oper::GetSource(ZEOPolyCell& image, ZEOListPtrZEOCell& sources) {
  return GetExtension().GetSource(image, sources);
}

ZEOQDPolyGeoTessBodyTopOper* ZEOCreatePolyGeoTessBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             ZEOQDPolyTessBodyDriver* driver) {
  if (!ZEOTopTools::IsAKVXExactTopology(body) || body->IsRemoved()) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, driver);
}

ZEOConverterToGeoPolyBody* ZEOCreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                           ZEOSoftwareConfiguration* configuration, ZEOBody* body) {
  ZEOTopData topData(configuration);
  return ZEOCreatePolyGeoTessBodyTopOper(factory, &topData, body, nullptr);
}
