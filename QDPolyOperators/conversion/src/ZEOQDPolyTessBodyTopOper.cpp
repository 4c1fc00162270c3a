#include "public/ZEOQDPolyTessBodyTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyTessBodyTopOper)

void ZEOQDPolyTessBodyTopOper::SetSag(double sag) { GetExtension().options._InputSAG.Set(sag); }
void ZEOQDPolyTessBodyTopOper::SetMaxStep(double maxStep) { GetExtension().options._MaxStep.Set(maxStep); }
void ZEOQDPolyTessBodyTopOper::SetMaxAngle(double maxAngle) { GetExtension().options._MaxAngle.Set(maxAngle); }
void ZEOQDPolyTessBodyTopOper::SetJournalType(ZEOKVXJournal::Type type) { GetExtension().options._JournalType = type; }
void ZEOQDPolyTessBodyTopOper::EnableVolumeJournalMode() { GetExtension().EnableVolumeJournalMode(); }
void ZEOQDPolyTessBodyTopOper::SetAccuracyLevel(ZEOQDTessAccuracyLevel level) {
  GetExtension().SetAccuracyLevel(level);
}
void ZEOQDPolyTessBodyTopOper::SetLevelOfReferenceToExactSurfaces(int level) {
  GetExtension().options._ExactSurfRefLevel = level;
}
void ZEOQDPolyTessBodyTopOper::SetLevelOfReferenceToExactCurves(int level) {
  GetExtension().options._ExactCurveRefLevel = level;
}
void ZEOQDPolyTessBodyTopOper::EnableVertexNormalsLayer(unsigned char enable) {
  GetExtension().options._EnabledVertexNormals = enable;
}
void ZEOQDPolyTessBodyTopOper::EnableVertexTangentsLayer(unsigned char enable) {
  GetExtension().options._EnabledVertexTangents = enable;
}
void ZEOQDPolyTessBodyTopOper::ForceHealOnInvalidResult() { GetExtension().ForceHealOnInvalidResult(); }
void ZEOQDPolyTessBodyTopOper::EnableHealingVolumeFilter() { GetExtension().EnableHealingVolumeFilter(); }
void ZEOQDPolyTessBodyTopOper::EnableCanonicityTransfer() { GetExtension().EnableCanonicityTransfer(); }
void ZEOQDPolyTessBodyTopOper::AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle,
                                                  double step) {
  GetExtension().AddListOfSpecFaces(faces, sag, angle, step);
}
void ZEOQDPolyTessBodyTopOper::SetOriginalBeforeCrossFactory(ZEOGeoFactory* factory) {
  GetExtension().GetCrossFactory().SetOriginalBeforeCrossFactory(factory);
}
void ZEOQDPolyTessBodyTopOper::SetFactoryToClose(ZEOGeoFactory* factory) {
  GetExtension().GetCrossFactory().SetFactoryToClose(factory);
}

ZEOQDPolyTessBodyTopOper* ZEOCreatePolyTessBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                       ZEOQDPolyTessBodyDriver* driver) {
  if (!body || body->IsRemoved()) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyTessBodyTopOper>(factory, topData, *body, driver);
}

ZEOConverterToPolyhedralBody* ZEOCreateConverterToPolyhedralBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* body) {
  return ZEOCreatePolyTessBodyTopOper(factory, topData, body, nullptr);
}
