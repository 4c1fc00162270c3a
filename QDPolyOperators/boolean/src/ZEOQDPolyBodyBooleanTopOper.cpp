#include "public/ZEOQDPolyBodyBooleanTopOper.h"

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyBooleanTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyBooleanTopOper)

void ZEOQDPolyBodyBooleanTopOper::DisableOperandsPersistency() { GetExtension().DisableOperandsPersistency(); }
void ZEOQDPolyBodyBooleanTopOper::DisableSimplifyMode() { GetExtension().DisableSimplifyMode(); }
void ZEOQDPolyBodyBooleanTopOper::ForcePartitioningMode() { GetExtension().ForcePartitioningMode(); }
void ZEOQDPolyBodyBooleanTopOper::SetVolumeJournalMode(unsigned char on) {
  if (on) GetExtension().EnableVolumeJournalMode();
}
unsigned char ZEOQDPolyBodyBooleanTopOper::GetVolumeJournalMode() const {
  return GetExtension().GetVolumeJournalMode();
}

namespace {

// One is polyhedral at least. The other one may also consist of planes and lines.
bool AreOperands(const ZEOTopData* topData, const ZEOBody* first, const ZEOBody* second) {
  const auto isUsable = [&](const ZEOBody* body) {
    ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
    return ZEOQDPolyArePolyhedral(body) || ZEOTopBodyTools::IsAStraightBody(configuration, body);
  };
  return isUsable(first) && isUsable(second) && (ZEOQDPolyArePolyhedral(first) || ZEOQDPolyArePolyhedral(second));
}

}  // namespace

ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                         ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
  if (!factory || !AreOperands(topData, first, second)) return nullptr;
  if (!first->IsHomogeneous(3) || !second->IsHomogeneous(3)) {
    ZEOKVXOutput::GetOut() << "Unexpected surfacic operands as inputs of ZEOCreatePolyBooleanTopOper\n";
    return nullptr;
  }
  const unsigned char isVolumic = 1, isClipping = 0;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyBooleanTopOper>(factory, topData, type, *first, *second, isVolumic,
                                                                 isClipping);
}

ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyClippingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, short side,
                                                          ZEOBody* body, ZEOBody* clipping) {
  if (!AreOperands(topData, body, clipping) || (side != 1 && side != -1)) return nullptr;
  const ZEODynBooleanType type = side == 1 ? ZEOBoolIntersection : ZEOBoolRemoval;
  const unsigned char isVolumic = body->GetDimension() == 3, isClipping = 1;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyBooleanTopOper>(factory, topData, type, *body, *clipping, isVolumic,
                                                                 isClipping);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyBoolean(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyBodyBooleanTopExt::Options options;
  if (!loader.ReadFields(options)) return nullptr;
  // The body that clips was only read.
  ZEOListPtrZEOBody operands = loader.Select<ZEOBody>(loader.GetChangedInputs());
  if (operands.Size() != 2) operands.Append(loader.Select<ZEOBody>(loader.GetReadInputs()));
  if (operands.Size() != 2) return nullptr;

  ZEOQDPolyBodyBooleanTopOper* loaded =
      options.isClipping
          ? ZEOCreatePolyClippingTopOper(loader.GetFactory(), &loader.GetTopData(),
                                         options.type == ZEOBoolIntersection ? 1 : -1, operands[1], operands[2])
          : ZEOCreatePolyBooleanTopOper(loader.GetFactory(), &loader.GetTopData(), options.type, operands[1],
                                        operands[2]);
  if (loaded && !options.simplifies) loaded->DisableSimplifyMode();
  if (loaded && !options.hasPersistentOperands) loaded->DisableOperandsPersistency();
  if (loaded && options.partitions) loaded->ForcePartitioningMode();
  if (loaded && options.reportsVolumes) loaded->SetVolumeJournalMode(1);
  return loader.Finish(loaded);
}
