// Loads both tessellation operators from their records.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyTessBodyTopExt.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyGeoTessBodyTopOper.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"

namespace {

// For debugging: a record without face groups is replayed with a group of one face.
void TestSpecFaces(ZEOQDPolyTessBodyTopExt& extension, const ZEOBody& body) {
  const ZEOListPtrZEOCell faces = body.GetCells(2);
  // Groups that came with the record take precedence, so the test never changes them.
  if (!ZEOQDPolyVariables::ZEOQDPolyTessBody_TestSpecFaces || extension.HasSpecFaces() || faces.Size() == 0) return;
  const ZEOQDPolyTessOptions& options = extension.options;
  const auto valueOf = [](const ZEOQDPolyTessOptions::Limit& limit, double otherwise) {
    return limit.isGiven ? limit.value : otherwise;
  };
  // Limits that the record doesn't give get substitutes: a sag of 0.1, an angle of 45 degrees and
  // a step of 1e12, which is so large that it hardly restricts anything.
  const double sag = valueOf(options._InputSAG, 0.1), angle = valueOf(options._MaxAngle, ZEOPI / 4);
  const double step = valueOf(options._MaxStep, 1e12);
  QDPOLYTRA("%s group %d %s(T%u)\n", "TestSpecFaces", 1, faces[1]->GetTypeName(), faces[1]->GetTag());
  QDPOLYTRA("%s group %d sag %f angle %f step %f\n", "TestSpecFaces", 1, sag, angle, step);
  // The group holds the first face of the body only.
  extension.AddListOfSpecFaces({static_cast<ZEOFace*>(faces[1])}, sag, angle, step);
}

// Both operators are loaded the same way up to the creator that is called. Each step that can fail
// returns null.
ZEOKVXOperator* SharedLoadPolyTessBody(ZEOKVXStream& stream, short level, short version, bool isGeoPoly) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody bodies = loader.Select<ZEOBody>(loader.GetReadInputs());
  // The operator takes exactly one body. A record with none or with several is refused.
  if (bodies.Size() != 1) return nullptr;
  ZEOGeoFactory* original = loader.GetFactory();
  const bool isCrossFactory = ZEOQDPolyVars::qdpolytessxfactory != 0;
  // For debugging, the result can be built in a separate factory that is modelled on the original
  // one, while the input stays where it was read.
  ZEOGeoFactory* factory = isCrossFactory ? ZEOQDPolyCrossFactory::CreateLike(*original) : original;
  ZEOQDPolyTopOperator* loaded = nullptr;
  if (isGeoPoly) {
    loaded = ZEOCreatePolyGeoTessBodyTopOper(factory, &loader.GetTopData(), bodies[1], nullptr);
  } else {
    loaded = ZEOCreatePolyTessBodyTopOper(factory, &loader.GetTopData(), bodies[1], nullptr);
  }
  if (!loaded) {
    // Nobody else knows the new factory yet, so it has to be closed here. Once the operator
    // exists, its extension is told which factory to close.
    if (isCrossFactory) ZEOCloseKVXContainer(factory);
    return nullptr;
  }
  // The cast relies on both creators giving their operator an extension of this type.
  auto& extension = static_cast<ZEOQDPolyTessBodyTopExt&>(loaded->GetPolyOperExtension());
  if (isCrossFactory) {
    extension.GetCrossFactory().SetOriginalBeforeCrossFactory(original);
    extension.GetCrossFactory().SetFactoryToClose(factory);
  }
  if (!isGeoPoly && ZEOQDPolyVariables::ZEOQDPolyTessBody_ForceCellTracker) loaded->EnableCellTracker();
  // The extension must have its recorded faces before the loader finishes the operator.
  extension.SetRecordedSpecFaces(loader.GetFurtherInputs());
  extension.EmptyBodyCacheAfterRun();
  ZEOKVXOperator* finished = loader.Finish(loaded);
  // Tested only now, because it must be known whether the record brought face groups and limits.
  // If finishing failed, the extension isn't touched.
  if (finished && isGeoPoly) TestSpecFaces(extension, *bodies[1]);
  return finished;
}

}  // namespace

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyTessBody(ZEOKVXStream& stream, short level, short version) {
  return SharedLoadPolyTessBody(stream, level, version, false);
}

// With true, the loader creates the geo operator. The debugging switch for face groups applies
// only to this one, and the switch that forces cell tracking only to the other.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadGeoTessBody(ZEOKVXStream& stream, short level, short version) {
  return SharedLoadPolyTessBody(stream, level, version, true);
}
