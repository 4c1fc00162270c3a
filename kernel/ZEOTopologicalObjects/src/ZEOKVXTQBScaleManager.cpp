#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"

namespace {

thread_local double replayScale = 1.0;

// Copies all objects of the factory; an error when that is impossible.
ZEOError* Copy(ZEOGeoFactory& factory, ZEOTransfoManager& copier) {
  ZEOListPtrZEOIKVXObject objects;
  factory.GetObjects(objects);
  for (ZEOIKVXObject* object : objects) copier.Add(object);
  try {
    return copier.Run() == 0 ? nullptr : new ZEOError("TopOpIntNotImplemented", "ZEOTopologicalOperators");
  } catch (ZEOError* error) {
    return error;
  }
}

}  // namespace

ZEOKVXTQBScaleManager::ZEOKVXTQBScaleManager() : _Ratio(replayScale) {}

ZEOKVXTQBScaleManager::~ZEOKVXTQBScaleManager() { ForgetCopy(); }

void ZEOKVXTQBScaleManager::ForgetCopy() {
  _Copier.reset();
  if (_OwnsScaledFactory) ZEOCloseKVXContainer(_ScaledFactory);
  _ScaledFactory = nullptr;
  _OwnsScaledFactory = false;
}

void ZEOKVXTQBScaleManager::SetReplayScale(double ratio) { replayScale = ratio; }

void ZEOKVXTQBScaleManager::SetFactory(ZEOGeoFactory* factory) { _Factory = factory; }

unsigned char ZEOKVXTQBScaleManager::ApplyScale(ZEOError** error) {
  if (error) *error = nullptr;
  ForgetCopy();
  if (_Ratio == 1.0 || !_Factory) return 0;

  // The tolerances grow with the model: a replay at another size makes the same decisions.
  const ZEOTolerance& tolerance = _Factory->GetTolerance();
  const double resolution = _Ratio * tolerance.GetResolution();
  _ScaledFactory = ZEOCreateKVXContainer(resolution);
  _OwnsScaledFactory = true;
  ZEOGeoFactoryProtected::GetFactoryProtectedInterface(_ScaledFactory)
      ->SetTolerance(ZEOTolerance(resolution, _Ratio * tolerance.ModelSize()));
  _Copier =
      std::make_unique<ZEOTransfoManager>(ZEOMathTransformation(ZEOMathPoint(), _Ratio), _ScaledFactory, 10, nullptr);
  if (ZEOError* failure = Copy(*_Factory, *_Copier)) {
    ForgetCopy();
    if (!error) ZEOError::Throw(failure, __FILE__, __LINE__);
    *error = failure;
    return 0;
  }
  if (ZEOKVXStream::CloseTogether(_Factory, _ScaledFactory)) _OwnsScaledFactory = false;
  return 1;
}

HRESULT ZEOKVXTQBScaleManager::GetMathTransformation(ZEOMathTransformation& scaling) const {
  scaling = _Ratio == 1.0 ? ZEOMathTransformation() : ZEOMathTransformation(ZEOMathPoint(), _Ratio);
  return _Ratio == 1.0 ? S_FALSE : S_OK;
}

ZEOIKVXObject* ZEOKVXTQBScaleManager::ReadImage(ZEOIKVXObject* object) const {
  return _Copier && object ? _Copier->ReadImage(object) : object;
}
