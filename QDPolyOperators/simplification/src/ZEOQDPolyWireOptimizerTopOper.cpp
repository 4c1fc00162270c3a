/*
 * Passes the public calls of the operator on to its extension, where the options and the results
 * are kept, and creates the operator either for a caller or from a recorded stream. Options have
 * to be set before the run, since the extension reads them while it thins the edges.
 */
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyWireOptimizerTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyWireOptimizerTopOper)

void ZEOQDPolyWireOptimizerTopOper::SetChordalDeviation(double deviation) {
  // A value of zero or less counts as no deviation, and the resolution applies instead.
  GetExtension().options.chordalDeviation = deviation;
}
void ZEOQDPolyWireOptimizerTopOper::EnableHighTolerance() { GetExtension().options.hasHighTolerance = true; }
void ZEOQDPolyWireOptimizerTopOper::SetAngularCriterion(unsigned char on) {
  GetExtension().options.hasAngularCriterion = on;
}
void ZEOQDPolyWireOptimizerTopOper::EnableGeometryMapping() { GetExtension().options.mapsGeometry = true; }

ZEOCell* ZEOQDPolyWireOptimizerTopOper::ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks,
                                                  ZEORawCollint* outputRanks) const {
  return GetExtension().ReadImage(cell, inputRanks, outputRanks);
}
ZEOWire* ZEOQDPolyWireOptimizerTopOper::ReadImage(ZEOWire& wire) const { return GetExtension().ReadImage(wire); }

ZEOQDPolyWireOptimizerTopOper* ZEOCreatePolyWireOptimizerTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* wireBody) {
  // A body that fails either test gets no operator, so callers must expect null.
  if (!ZEOQDPolyArePolyhedral(wireBody) || !wireBody->IsHomogeneous(1)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyWireOptimizerTopOper>(factory, topData, *wireBody);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyWireOptimizer(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOIKVXObject& inputs = loader.GetChangedInputs();
  // Exactly one input is expected. With any other number, the body is null when it reaches the
  // create function.
  ZEOBody* body = inputs.Size() == 1 ? loader.GetChangedInput<ZEOBody>(1) : nullptr;
  return loader.Finish(ZEOCreatePolyWireOptimizerTopOper(loader.GetFactory(), &loader.GetTopData(), body));
}
