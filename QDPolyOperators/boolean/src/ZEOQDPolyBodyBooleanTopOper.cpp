/*
 * Creates, configures and reloads the operator that combines two bodies by a union, an
 * intersection or a removal, or that clips one body by another. Both public creators check their
 * operands and then meet in Create, which passes on the type and the clipping flag as one Kind.
 * The setters only forward to the extension. The loader reads the Kind first, since it decides
 * which creator gets the recorded bodies.
 */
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
// Passing 0 changes nothing: a mode that is already on stays on.
void ZEOQDPolyBodyBooleanTopOper::SetVolumeJournalMode(unsigned char on) {
  if (on) GetExtension().EnableVolumeJournalMode();
}
unsigned char ZEOQDPolyBodyBooleanTopOper::GetVolumeJournalMode() const {
  return GetExtension().GetVolumeJournalMode();
}

namespace {

ZEOQDPolyBodyBooleanTopOper* Create(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody& first, ZEOBody& second,
                                    const ZEOQDPolyBodyBooleanTopExt::Kind& kind) {
  // The first operand alone decides, so a shell that is clipped by a solid isn't volumic.
  const unsigned char isVolumic = first.GetDimension() == 3;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyBooleanTopOper>(factory, topData, first, second, isVolumic, kind);
}

}  // namespace

ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                         ZEODynBooleanType type, ZEOBody* first, ZEOBody* second) {
  if (!factory || !ZEOQDPolyBasicBooleanTopExt::AreOperands(topData, first, second)) return nullptr;
  if (!first->IsHomogeneous(3) || !second->IsHomogeneous(3)) {
    ZEOKVXOutput::GetOut() << "Unexpected surfacic operands as inputs of ZEOCreatePolyBooleanTopOper\n";
    return nullptr;
  }
  // The clipping flag stays 0, so both bodies are recorded as changed inputs.
  return Create(factory, topData, *first, *second, {type});
}

ZEOQDPolyBodyBooleanTopOper* ZEOCreatePolyClippingTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, short side,
                                                          ZEOBody* body, ZEOBody* clipping) {
  if (!ZEOQDPolyBasicBooleanTopExt::AreOperands(topData, body, clipping) || (side != 1 && side != -1)) return nullptr;
  for (const ZEOBody* operand : {body, clipping}) {
    // Domains of lower dimensions would be lost.
    if (!operand->IsHomogeneous(3) && !operand->IsHomogeneous(2)) return nullptr;
  }
  // Side 1 keeps what the clipping body has in common with the body, and -1 keeps the rest. The
  // loader inverts this mapping, so both must change together.
  const ZEODynBooleanType type = side == 1 ? ZEOBoolIntersection : ZEOBoolRemoval;
  return Create(factory, topData, *body, *clipping, {type, 1});
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyBoolean(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOQDPolyBodyBooleanTopExt::Kind kind;
  if (!loader.PeekFields(kind)) return nullptr;
  // For clipping, the second body was recorded as an input that is only read.
  ZEOListPtrZEOBody operands = loader.Select<ZEOBody>(loader.GetChangedInputs());
  // A boolean already has its two bodies here. Clipping has one, and the read input must come
  // second, because the order tells the clipped body from the clipping one.
  if (operands.Size() != 2) operands.Append(loader.Select<ZEOBody>(loader.GetReadInputs()));
  if (operands.Size() != 2) return nullptr;

  ZEOGeoFactory* factory = loader.GetFactory();
  ZEOTopData* topData = &loader.GetTopData();
  if (!kind._ClippingContext) {
    return loader.Finish(ZEOCreatePolyBooleanTopOper(factory, topData, kind._BooleanType, operands[1], operands[2]));
  }
  // Intersection gives side 1, which the creator turns into an intersection again; a removal makes
  // the same round trip through -1.
  const short side = kind._BooleanType == ZEOBoolIntersection ? 1 : -1;
  return loader.Finish(ZEOCreatePolyClippingTopOper(factory, topData, side, operands[1], operands[2]));
}
