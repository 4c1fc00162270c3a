/*
 * Reads recorded operators back from a stream, with one loader for topological and one for
 * geometric operators. A constructor checks level and version and opens what is needed to read;
 * the fields are then read through _Record, and Finish comes last. Each loader creates a scale
 * manager, which its record uses while reading, and owns it until Finish passes it on to the
 * loaded operator.
 */
#include "framework/ZEOQDPolyLoader.h"

#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"
#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

void ZEOQDPolyEnableReplayCloneNoError() {
  if (ZEOQDPolyVars::qdpolyxscale) ZEOQDPolyVars::qdpolyxscale_clone_noerr = 1;
}

// The initialiser of _Record dereferences _ScaleManager, so the class must declare _ScaleManager
// first. LoadInOutput comes before Header because the general data of the operator precede the
// record in the stream.
ZEOQDPolyTopLoader::ZEOQDPolyTopLoader(ZEOKVXStream& stream, short level, short version)
    : _ScaleManager(std::make_unique<ZEOKVXTQBScaleManager>()),
      _Record(stream, version, *_ScaleManager),
      _Version(version) {
  ZEOQDPolyEnableReplayCloneNoError();
  ZEOBodyFreezeMode freezeMode = 0;
  ZEOBody* result = nullptr;
  ZEOTopOperator::LoadInOutput(stream, _Factory, _TopData, freezeMode, _Changed, _Read, result, &_Further,
                               _ScaleManager.get());
  _Record.Header();
  // The newest version isn't known yet, so only the lower bound is tested here. Finish tests the
  // upper one against the extension.
  _Record.Require(_Factory && level == 1 && version >= 1);
}

// Sets _FieldsRead so that Finish doesn't describe the fields a second time. Finish calls this
// again, which does no harm: the record closes its header once and then just repeats its checks.
bool ZEOQDPolyTopLoader::CloseFields() {
  _FieldsRead = true;
  return _Record.Close();
}

// Takes over the loaded operator. If the record turns out unsound, the operator is deleted and the
// result is null, while the scale manager stays with the loader, as it is released after the last
// check.
ZEOKVXOperator* ZEOQDPolyTopLoader::Finish(ZEOQDPolyTopOperator* loaded) {
  std::unique_ptr<ZEOQDPolyTopOperator> owned(loaded);
  if (!owned) return nullptr;
  ZEOQDPolyOperTopExt& extension = owned->GetPolyOperExtension();
  _Record.Require(_Version <= extension.GetRecordVersion());
  if (!_FieldsRead) extension.DescribeRecord(_Record);
  if (!CloseFields()) return nullptr;
  SetKVXTQBScaleManager(loaded, _ScaleManager.release());
  return owned.release();
}

ZEOQDPolyGeoLoader::ZEOQDPolyGeoLoader(ZEOKVXStream& stream, short level, short version, short newest)
    : _ScaleManager(std::make_unique<ZEOKVXTQBScaleManager>()), _Record(stream, version, *_ScaleManager) {
  ZEOQDPolyEnableReplayCloneNoError();
  const bool isKnown = level == 1 && version >= 1 && version <= newest;
  _Record.Require(isKnown);
  if (isKnown) return;
  ZEOKVXOutput::GetOut() << "Error: LevelOfRuntime (" << level << ") and VersionOfStream (" << version
                         << ") don't match expected values.\n";
}

// The first object that isn't null decides the factory for the whole load: its container, or the
// scaled factory if a scale applies. Later objects skip this step and are just replaced by their
// images.
ZEOIKVXObject* ZEOQDPolyGeoLoader::Scale(ZEOIKVXObject* object) {
  if (!object) return nullptr;
  if (!_Factory) {
    _Factory = object->GetContainer();
    _ScaleManager->SetFactory(_Factory);
    if (_ScaleManager->ApplyScale()) _Factory = _ScaleManager->GetScaledFactory();
  }
  return _ScaleManager->ReadImage(object);
}

ZEOKVXOperator* ZEOQDPolyGeoLoader::Finish(ZEOQDPolyGeoOperator* loaded) {
  if (loaded) loaded->SetKVXTQBScaleManager(_ScaleManager.release());
  return loaded;
}
